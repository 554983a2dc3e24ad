#include "Core/Utils/IoC.h"

namespace Brantex {
namespace {

struct IThing {
  virtual ~IThing() = default;
};
struct TOther {
  int x = 7;
};
struct TThing : TOther, IThing {};  // the interface does not lie first in the object

TEST(IoC, ResolvesSingletonsAndNewObjects) {
  TCoreIoCRegister::RegisterSingleton<IThing, TThing>();
  TCoreIoCRegister::RegisterType<IThing, TThing>("Fresh");
  EXPECT_THROW((TCoreIoCRegister::RegisterType<IThing, TThing>("fresh")), EIoCException);
  auto one = TCoreIoC::Resolve<IThing>();
  EXPECT_EQ(one, TCoreIoC::Resolve<IThing>());
  EXPECT_EQ(dynamic_cast<TThing*>(one.get())->x, 7);
  EXPECT_NE(TCoreIoC::Resolve<IThing>("FRESH"), TCoreIoC::Resolve<IThing>("Fresh"));
  TCoreIoC::ReleaseSingleton<IThing>();
  EXPECT_NE(one, TCoreIoC::Resolve<IThing>());
  TCoreIoC::ReleaseSingletons();
  EXPECT_THROW(TCoreIoC::Resolve<IThing>(), EIoCResolutionException);
}

}  // namespace
}  // namespace Brantex
