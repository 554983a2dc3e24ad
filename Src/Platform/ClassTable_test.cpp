#include "Platform/ClassTable.h"

#include "Platform/Strings.h"

namespace Brantex {
namespace {

enum class TColor { Red, Green, Blue };
CORVANE_ENUM(TColor, "Red", "Green", "Blue")

class TBase : public TObject {
 public:
  CORVANE_CLASS(TBase)
  std::string Id = "1";
  int Port = 21;
  TColor Color = TColor::Green;
  TSet<TColor> Colors{TColor::Red, TColor::Blue};
  bool On = false;
  double Rate = 1.5;
  std::shared_ptr<TStrings> Lines = New<TStrings>();
  int GetTwice() { return Port * 2; }
  int Sum(int a, std::string_view b) { return a + int(b.size()); }
};
const TClass& TBase::Class() {
  static const TClass& info = Describe<TBase>("TBase")
      .StoredAs("Base.Thing")
      .Published<&TBase::Id>("ID")
      .Published<&TBase::Port>("Port").Default(21)
      .Published<&TBase::GetTwice>("Twice")
      .Published<&TBase::Color>("Color")
      .Published<&TBase::Colors>("Colors")
      .Published<&TBase::On>("On")
      .Published<&TBase::Rate>("Rate")
      .Published<&TBase::Lines>("Lines")
      .Method<&TBase::Sum>("Sum", {"a", "b"});
  return info;
}
class TDerived : public TBase {
 public:
  CORVANE_CLASS(TDerived)
};
const TClass& TDerived::Class() {
  static const TClass& info = Describe<TDerived, TBase>("TDerived").Redeclare("ID").NotStored();
  return info;
}

TEST(ClassTable, TheMostDerivedDeclarationHoldsAndNamesIgnoreCase) {
  auto base = New<TBase>();
  auto derived = TDerived::Class().Create();
  EXPECT_TRUE(base->ClassType().FindProperty("id")->Stored(*base));
  EXPECT_FALSE(derived->ClassType().FindProperty("Id")->Stored(*derived));
  EXPECT_EQ(base->ClassType().Properties().size(), derived->ClassType().Properties().size());
  EXPECT_TRUE(derived->ClassType().IsA(TBase::Class()));
  EXPECT_FALSE(base->ClassType().IsA(TDerived::Class()));
}

TEST(ClassTable, PropertiesGoThroughTheirTextForm) {
  auto o = New<TBase>();
  auto text = [&](const char* name) { return GetPropAsString(*o, *o->ClassType().FindProperty(name)); };
  auto set = [&](const char* name, const char* value) { SetPropAsString(*o, *o->ClassType().FindProperty(name), value); };
  struct { const char* name; const char* write; const char* read; } cases[] = {
      {"Port", "8080", "8080"}, {"Port", "abc", "0"}, {"Color", "blue", "Blue"}, {"Color", "pink", "Blue"}, {"Colors", "[green, blue]", "[Green,Blue]"},
      {"Colors", "", "[]"}, {"On", "1", "True"}, {"On", "yes", "True"}, {"On", "FALSE", "False"}, {"Rate", "2.25", "2.25"}, {"Rate", "NAN", "0"},
      {"Lines", "a\nb", "a\r\nb\r\n"}, {"Twice", "7", "0"}};
  for (auto& c : cases) {
    set(c.name, c.write);
    EXPECT_EQ(text(c.name), c.read) << c.name << " = " << c.write;
  }
  EXPECT_THROW(set("Rate", "fast"), EConvertError);
  EXPECT_THROW(set("Colors", "[pink]"), EConvertError);
}

TEST(ClassTable, CallsMethodsWithConvertedArguments) {
  auto o = New<TBase>();
  std::vector<TVariant> arguments{2, "abc"};
  EXPECT_EQ(o->ClassType().FindMethod("sum")->Call(*o, arguments).ToInt(), 5);
  arguments.pop_back();
  EXPECT_THROW(o->ClassType().FindMethod("Sum")->Call(*o, arguments), EDispatchError);
}

TEST(Strings, CommaTextQuotesWhatItMust) {
  TStrings list({"a", "b c", "d\"e", ""});
  EXPECT_EQ(list.GetCommaText(), "a,\"b c\",\"d\"\"e\",");
  TStrings back;
  back.SetCommaText(list.GetCommaText());
  EXPECT_EQ(back.Lines(), list.Lines());
  back.SetText("x=1\ny=2");
  back.SetValue("X", "3");
  EXPECT_EQ(back.GetValue("x"), "3");
  EXPECT_THROW(back.Get(9), Exception);
}

}  // namespace
}  // namespace Brantex
