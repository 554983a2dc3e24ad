#include "Hosts/Editor/UnsavedCopy.h"

#include <QtCore>

#include "Platform/Files.h"

namespace Brantex {
namespace {

QString Folder() { return QFileInfo(QSettings().fileName()).path() + "/Unsaved"; }

QString LockOf(const QString& path) { return path + ".lock"; }

}  // namespace

void TUnsavedCopy::Keep(const std::string& fileName, const std::string& text) {
  if (!FLock) {
    ForceDirectories(Folder().toStdString());
    FPath = Folder() + "/" + QUuid::createUuid().toString(QUuid::WithoutBraces) + ".cvp5";
    FLock = std::make_unique<QLockFile>(LockOf(FPath));
    FLock->tryLock(0);
  }
  ReplaceFile(FPath.toStdString(), fileName + "\n" + text, 0600);
}

void TUnsavedCopy::Forget() {
  if (!FLock) return;
  QFile::remove(FPath);
  FLock.reset();
}

std::optional<TUnsavedCopy::TLeft> TUnsavedCopy::Find(const std::string& fileName) {
  for (const QFileInfo& file : QDir(Folder()).entryInfoList({"*.cvp5"}, QDir::Files, QDir::Time)) {
    if (!QLockFile(LockOf(file.filePath())).tryLock(0)) continue;
    const std::string content = ReadFile(file.filePath().toStdString());
    const size_t line = std::min(content.find('\n'), content.size() - 1);
    TLeft left{file.filePath(), content.substr(0, line), content.substr(line + 1)};
    if (fileName.empty() || left.FileName == fileName) return left;
  }
  return {};
}

void TUnsavedCopy::Remove(const TLeft& left) { QFile::remove(left.Path); }

}  // namespace Brantex
