#pragma once
#include "PlugIns/Internet/FTP/DiffBaseAction.h"

namespace Brantex {

// Says what a mirror would do, and succeeds when that is nothing.
class TFTPDiffAction : public TFTPDiffBaseAction {
 public:
  CORVANE_CLASS(TFTPDiffAction)
  std::string Differences;  // in projects, and without a meaning

 protected:
  TTexts Texts() const override { return {"FTP Mirror Complete", "FTP Mirror Aborted"}; }
  bool IsReadOnly() const override { return true; }
  bool Finish(TComparison& run, const TMirrorPlan& plan) override;
};

}  // namespace Brantex
