#include "PlugIns/Internet/FTP/FTPOptions.h"

#include "Core/Options/Service.h"

namespace Brantex {

std::shared_ptr<TMwFTPOptions> FTPOptions() { return OptionsService().Find<TMwFTPOptions>(); }

// clang-format off
const TClass& TMwFTPOptions::Class() {
  using T = TMwFTPOptions;
  static const TClass& info = Describe<T, TMwOptionsObject>("TMwFTPOptions")
      .Published<&T::FTPPort>("FTPPort")
      .Published<&T::FTPPassword>("FTPPassword").Encrypted()
      .Published<&T::FTPServer>("FTPServer")
      .Published<&T::FTPUser>("FTPUser")
      .Public<&T::FTPPassword>("FTPPass").ScriptMember();
  return info;
}

}  // namespace Brantex
