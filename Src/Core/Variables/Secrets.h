#pragma once
#include <string>
#include <vector>

namespace Brantex {

// The text with "****" in place of each secret in it, also of the single lines of a secret with several, since programs print them one by one.
// A secret of one or two characters counts only where it stands alone: nothing could be read otherwise.
std::string MaskSecrets(std::string text, const std::vector<std::string>& secrets);

}  // namespace Brantex
