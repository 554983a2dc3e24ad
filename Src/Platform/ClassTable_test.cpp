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
// clang-format off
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
// clang-format on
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
  // clang-format off
  struct { const char* name; const char* write; const char* read; } cases[] = {
      {"Port", "8080", "8080"}, {"Port", "abc", "0"}, {"Color", "blue", "Blue"}, {"Color", "pink", "Blue"}, {"Colors", "[green, blue]", "[Green,Blue]"},
      {"Colors", "", "[]"}, {"On", "1", "True"}, {"On", "yes", "True"}, {"On", "FALSE", "False"}, {"Rate", "2.25", "2.25"}, {"Rate", "NAN", "0"},
      {"Lines", "a\nb", "a\r\nb\r\n"}, {"Twice", "7", "0"}};
  // clang-format on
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

class TConnect : public TBase {
 public:
  CORVANE_CLASS(TConnect)
  TFileName KeyFile = "~/.ssh/id";
  TVariableName Result;
  std::string FFolder;
  std::string GetFolder() { return FFolder; }
  void SetFolder(const TFolderName& value) { FFolder = value + "/"; }
};
// clang-format off
const TClass& TConnect::Class() {
  static const TClass& info = Describe<TConnect, TBase>("TConnect")
      .Summary("Connects.")
      .Redeclare("On").NotStored()
      .Published<&TConnect::Result>("Result")
      .Section("Server")
      .Redeclare("Port").Caption("Port number").Help("Where it listens")
      .Published<&TConnect::KeyFile>("KeyFile").Caption("Key").Hidden()
      .Published<&TConnect::GetFolder, &TConnect::SetFolder>("Folder");
  return info;
}
// clang-format on

TEST(ClassTable, ShowsPropertiesInTheOrderOfTheTable) {
  std::string shown;
  for (const TProperty* p : TConnect::Class().PropertiesAsShown())
    shown += std::string(p->Section) + ":" + p->Name + (p->Caption.empty() ? " " : "=" + std::string(p->Caption) + " ");
  EXPECT_EQ(shown, ":ID :Twice :Color :Colors :On :Rate :Lines :Result Server:Port=Port number Server:KeyFile=Key Server:Folder ");
  EXPECT_EQ(TBase::Class().FindProperty("Port")->Caption, "");
  EXPECT_TRUE(TConnect::Class().FindProperty("KeyFile")->IsHidden);
}

TEST(ClassTable, KnowsWhatATextNames) {
  auto o = New<TConnect>();
  auto& table = o->ClassType();
  EXPECT_EQ(table.FindProperty("KeyFile")->Type.Text, TTextKind::File);
  EXPECT_EQ(table.FindProperty("KeyFile")->Type.Name, "string");
  EXPECT_EQ(table.FindProperty("Result")->Type.Text, TTextKind::Variable);
  EXPECT_EQ(table.FindProperty("Folder")->Type.Text, TTextKind::Folder);
  SetPropAsString(*o, *table.FindProperty("Folder"), "a");
  SetPropAsString(*o, *table.FindProperty("KeyFile"), "b");
  o->Result = o->KeyFile.empty() ? o->KeyFile : o->GetFolder();  // used like any text
  EXPECT_EQ(GetPropAsString(*o, *table.FindProperty("Result")), "a/");
  EXPECT_EQ(GetPropAsString(*o, *table.FindProperty("KeyFile")), "b");
}

TEST(ClassTable, AListTakesLinesAndStaysItself) {
  auto o = New<TBase>();
  const auto list = o->Lines;
  auto set = [&](const TVariant& value) {
    o->ClassType().FindProperty("Lines")->Set(*o, value);
    return o->Lines->GetCommaText();
  };
  EXPECT_EQ(set(New<TStrings>(std::vector<std::string>{"a", "b"})), "a,b");
  EXPECT_EQ(set(list), "a,b");
  EXPECT_EQ(set(TVariant::Array({1, "x"})), "1,x");
  EXPECT_EQ(set("c\nd"), "c,d");
  EXPECT_THROW(set(o), EDispatchError);
  EXPECT_THROW(set(5), EDispatchError);
  EXPECT_EQ(o->Lines, list);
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

TEST(Strings, TextIsWrittenAndReadWithTheSameLineBreak) {
  TStrings list;
  list.LineBreak = "; ";
  for (const char* text : {"a; b\nc; ", "; ", ""}) {
    list.SetText(text);
    EXPECT_EQ(list.GetText(), text);
  }
  list.SetText("a; b");
  EXPECT_EQ(list.Lines(), (std::vector<std::string>{"a", "b"}));
}

}  // namespace
}  // namespace Brantex
