#include "Hosts/Editor/UnsavedCopy.h"

#include <QtCore>

#include "Platform/Files.h"

namespace Brantex {
namespace {

QString Folder() { return QFileInfo(QSettings().fileName()).path() + "/Unsaved"; }

QString LockOf(const QString& path) { return path + ".lock"; }

}  // namespace

void TUnsavedCopy::Keep(const std::string& fileName, int64_t fileTime, const std::string& text) {
  Finish();
  if (!FLock) {
    QDir().mkpath(Folder());
    FPath = Folder() + "/" + QUuid::createUuid().toString(QUuid::WithoutBraces) + ".cvp5";
    FLock = std::make_unique<QLockFile>(LockOf(FPath));
    FLock->tryLock(0);
  }
  FWriter = std::thread([path = FPath.toStdString(), content = fileName + '\0' + std::to_string(fileTime) + "\n" + text] {
    try {
      ReplaceFile(path, content, 0600);
    } catch (const std::exception&) {
      // Nobody has asked for it: a full disc stops no work.
    }
  });
}

void TUnsavedCopy::Forget() {
  if (!FLock) return;
  Finish();
  QFile::remove(FPath);
  FLock.reset();
}

std::optional<TUnsavedCopy::TLeft> TUnsavedCopy::Find(const std::string& fileName) {
  for (const QFileInfo& file : QDir(Folder()).entryInfoList({"*.cvp5"}, QDir::Files, QDir::Time)) {
    if (!QLockFile(LockOf(file.filePath())).tryLock(0)) continue;
    QFile kept(file.filePath());
    if (!kept.open(QIODevice::ReadOnly)) continue;
    const std::string content = kept.readAll().toStdString();
    const size_t line = content.find('\n');
    if (line == content.npos) continue;  // a power cut came before its content
    const size_t name = std::min(content.find('\0'), line);
    TLeft left{file.filePath(), content.substr(0, name), content.substr(line + 1)};
    if (name < line) left.FileTime = std::strtoll(content.c_str() + name + 1, nullptr, 10);
    if (fileName.empty() || left.FileName == fileName) return left;
  }
  return {};
}

void TUnsavedCopy::Remove(const TLeft& left) { QFile::remove(left.Path); }

}  // namespace Brantex
