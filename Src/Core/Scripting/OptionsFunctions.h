#pragma once

namespace Brantex {

void RegisterOptionsFunctions();  // GetOptionsObject(name): the settings of a name or section, or Null

}  // namespace Brantex
