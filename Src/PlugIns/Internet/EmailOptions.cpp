#include "PlugIns/Internet/EmailOptions.h"

#include "Core/Options/Service.h"

namespace Brantex {

std::shared_ptr<TMwEmailOptions> EmailOptions() { return OptionsService().Find<TMwEmailOptions>(); }

// clang-format off
const TClass& TMwEmailOptions::Class() {
  using T = TMwEmailOptions;
  static const TClass& info = Describe<T, TMwOptionsObject>("TMwEmailOptions")
      .Published<&T::SMTPHost>("SMTPHost")
      .Published<&T::SMTPPort>("SMTPPort")
      .Published<&T::SMTPAuth>("SMTPAuth")
      .Published<&T::SMTPEHLO>("SMTPEHLO")
      .Published<&T::SMTPUser>("SMTPUser")
      .Published<&T::SMTPPass>("SMTPPass").Encrypted()
      .Published<&T::SMTPSSL>("SMTPSSL")
      .Published<&T::SMTPUseTLS>("SMTPUseTLS")
      .Published<&T::DefaultEncoding>("DefaultEncoding");
  return info;
}

}  // namespace Brantex
