#pragma once
#include <string_view>
#include <vector>

#include "Platform/ClassTable.h"

namespace Brantex {

// An object that is made for scripts: they reach what the table of its class names. A method that takes the raw argument list may leave out
// its last arguments; an argument that the script left out between others is of the type Error.
class TScriptObject : public TObject, public IDispatch {
 public:
  int GetIDOfName(std::string_view name) override;
  TVariant Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) override;
  std::vector<std::string> MemberNames() override;

 protected:
  // The property that stands for the object where a value is needed; an indexed property that is declared as default comes first.
  virtual std::string_view DefaultProperty() const { return {}; }
};

}  // namespace Brantex
