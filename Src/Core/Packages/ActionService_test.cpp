#include "Core/Packages/ActionService.h"

#include "Core/Actions/Base.h"

namespace Brantex {
namespace {

template <int n>
class TCatalogued : public TMwAction {
 public:
  CORVANE_CLASS(TCatalogued)
};
template <int n>
const TClass& TCatalogued<n>::Class() {
  static const std::string number = std::to_string(n), title = "Number " + number;
  static const TClass& info = Describe<TCatalogued, TMwAction>("TCatalogued" + number).Title(title.c_str());
  return info;
}

struct TCatalogueTest : ::testing::Test, IActionRegistrationNotifier {
  void BeginUpdate() override { Told += "("; }
  void ActionRegistered(const TMwActionTypeData& type) override { Told += "+" + type.Name; }
  void ActionUnregistered(const std::string& customActionID) override { Told += "-" + customActionID; }
  void EndUpdate() override { Told += ")"; }
  std::string Types() const {
    std::string types;
    for (auto& category : Service.GetCategories()) {
      types += category->Name + ":";
      for (auto& type : category->Types) types += " " + type->Name;
      types += "; ";
    }
    return types;
  }
  void AddCustom(const std::string& name, const std::string& id) {
    Service.RegisterCustomAction({name, "B", "P", &TCatalogued<3>::Class(), id, "custom." + id, {}});
  }
  TCoreActionService Service;
  std::string Told;
};

TEST_F(TCatalogueTest, ATypeStandsWhereItWasRegisteredFirst) {
  Service.RegisterAction<TCatalogued<1>>("b");
  Service.SetCurrentPackage("Pack");
  Service.RegisterAction<TCatalogued<2>>("A");
  Service.RegisterAction<TCatalogued<3>>("B");
  Service.RegisterAction<TCatalogued<1>>("A");
  EXPECT_EQ(Types(), "A: Number 2; b: Number 1 Number 3; ");
  EXPECT_EQ(Service.GetPackageByName("number 1") + Service.GetPackageByTypeKey("TCATALOGUED2"), "CorePack");
  Service.AddNotifier(this, true);
  EXPECT_EQ(Told, "(+Number 2+Number 1+Number 3)");
}

TEST_F(TCatalogueTest, OnlyCustomTypesGo) {
  Service.RegisterAction<TCatalogued<1>>("B");
  AddCustom("Mine", "id1");
  AddCustom("Mine", "id2");
  AddCustom("Number 1", "id3");
  Service.AddNotifier(this, false);
  Service.UnregisterCustomAction("Mine", "B", "ID1");
  EXPECT_EQ(Types(), "B: Number 1 Mine Number 1; ");
  EXPECT_EQ(Service.GetNameByTypeKey("id2"), "Mine");
  EXPECT_EQ(Service.GetActionClassByName("Mine"), &TCatalogued<3>::Class());  // the other one's name
  Service.UnregisterCustomAction("Mine", "B", "");
  Service.UnregisterCustomAction("Number 1", "B", "id3");
  Service.UnregisterCustomAction("Number 1", "B", "");
  Service.UnregisterCustomAction("", "B", "TCatalogued1");
  EXPECT_EQ(Types(), "B: Number 1; ");
  EXPECT_EQ(Told, "(-ID1)(-)(-id3)(-)(-TCatalogued1)");
  EXPECT_THROW(Service.RegisterCustomAction({"Bare", "B", "P", &TCatalogued<3>::Class(), "id4", "", {}}), Exception);
}

}  // namespace
}  // namespace Brantex
