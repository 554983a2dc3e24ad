#pragma once
#include "Forms/PropertyPage.h"

namespace Brantex {

// The pages of the core's own action types that hold more than fields can show; null for all others.
std::unique_ptr<TPropertyPage> NewBuiltInPage(const TClass& actionClass);

}  // namespace Brantex
