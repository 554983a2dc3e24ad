#pragma once
#include "Core/Serialization/Common.h"

namespace Brantex {
// A deep copy with all children, under the given root. The copy carries the identities of its source until they are reset.
TSerializable CopySerializable(const TSerializable& source, const TSerializable& newRoot);
}  // namespace Brantex
