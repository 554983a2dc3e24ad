#pragma once
#include <span>

#include "Platform/ClassTable.h"

namespace Brantex {

// One action type that the core or a package offers. A table of them registers all; lists of action types show its order:
//
//   static const TActionTypeRow kActionTypes[] = {
//       Row<TConcatAction>("Files & Directories", "HCONCAT", "TConcatFilesFrame"),
//   };
struct TActionTypeRow {
  const TClass& (*Class)();
  const char *Category, *Icon;
  const char* Pages;  // of the editor, separated by blanks, in the order of their tabs
};

template <class T>
constexpr TActionTypeRow Row(const char* category, const char* icon, const char* pages = "") {
  return {&T::Class, category, icon, pages};
}

// The names of the pages are only kept for an editor host.
void RegisterActionTypes(std::span<const TActionTypeRow> rows, bool isIDE);

}  // namespace Brantex
