#pragma once
#include "Hosts/Editor/FileRoom.h"
#include "Hosts/Editor/RunRoom.h"

namespace Brantex {

// The window: one project, or the start page. It only puts its rooms together.
class TEditorWindow : public QMainWindow {
 public:
  TEditorWindow();
  ~TEditorWindow() override { hide(); }  // a field that is left now still finds its document
  void New() { FFile->New(); }
  void Open(const QString& fileName) { FFile->Open(fileName); }
  bool Save(bool underNewName) { return FFile->Save(underNewName); }
  void Run(TEditorRunStart start = {}) { FRun->Run(std::move(start)); }
  // That an editor left when it was killed; without a name: of any project.
  void OfferUnsaved(const std::string& fileName = {}) { FFile->OfferUnsaved(fileName); }
  const TDocument* Document() const { return FSpace.Document.get(); }
  bool IsTyping() const { return FRun->IsTyping(); }

 protected:
  void closeEvent(QCloseEvent* event) override;
  void changeEvent(QEvent* event) override;

 private:
  void AddDark();

  TWorkspace FSpace{*this};
  TFileRoom* FFile = nullptr;
  TRunRoom* FRun = nullptr;
};

}  // namespace Brantex
