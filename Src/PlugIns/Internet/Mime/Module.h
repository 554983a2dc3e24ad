#pragma once
#include "PlugIns/Internet/MailMessage.h"

namespace Brantex {

// What calls gmime.
struct TMimeModule {
  static constexpr const char* kName = "Mime";
  decltype(&ComposeContent) Content;
  decltype(&ComposeHead) Head;
};

}  // namespace Brantex
