#include "Core/Scripting/DispatchWrapper.h"

#include "Core/Types.h"
#include "Platform/Strings.h"

namespace Brantex {
namespace {

struct TThing : TObject {
  CORVANE_CLASS(TThing)
  int GetSize() { return 3; }
  std::string Join(int number, const std::string& text, TStatusTag tag) { return std::to_string(number) + text + EnumName(tag); }
  int LengthOf(const std::shared_ptr<TStrings>& list) { return list ? list->Count() : -1; }
  int Half() { return Secret / 2; }
  void Break() { throw ECustom("broken"); }
  struct ECustom : Exception {
    using Exception::Exception;
  };
  bool Flag = true;
  TStatusTag Tag = TStatusTag::Warning;
  int Secret = 1;
  std::shared_ptr<TStrings> Lines = New<TStrings>();
};

const TClass& TThing::Class() {
  static const TClass& info = Describe<TThing>("TThing")
                                  .Published<&TThing::GetSize>("Size")
                                  .Published<&TThing::Flag>("Flag")
                                  .Published<&TThing::Tag>("Tag")
                                  .Published<&TThing::Lines>("Lines")
                                  .Public<&TThing::Secret>("Secret")
                                  .Method<&TThing::Join>("Join")
                                  .Method<&TThing::LengthOf>("LengthOf")
                                  .PublicMethod<&TThing::Half>("Half")
                                  .Method<&TThing::Break>("Break");
  return info;
}

// The value as text; a failure as its code.
std::string Call(const std::shared_ptr<IDispatch>& object, const std::string& name, TInvokeKind kind, std::vector<TVariant> arguments) {
  try {
    int id = name.empty() ? 0 : object->GetIDOfName(name);
    if (id == -1) return "unknown";
    return object->Invoke(id, kind, arguments).ToText();
  } catch (const EDispatchError& e) {
    return "error " + std::to_string(e.Code);
  } catch (const std::exception& e) {
    return ClassNameOf(e) + " " + e.what();
  }
}

TEST(DispatchWrapper, ShowsTheClassTableAndChecksArguments) {
  auto thing = New<TThing>();
  auto object = WrapForScript(thing).ToObject<IDispatch>();
  const TVariant list = WrapForScript(New<TStrings>(std::vector<std::string>{"a", "b"}));
  using E = EDispatchError;
  constexpr auto get = TInvokeKind::Get, call = TInvokeKind::Method, put = TInvokeKind::Put;
  struct {
    const char* name;
    TInvokeKind kind;
    std::vector<TVariant> arguments;
    std::string result;
  } cases[] = {{"SIZE", get, {}, "3"},
               {"flag", get, {}, "True"},
               {"Tag", get, {}, "2"},
               {"Secret", get, {}, "unknown"},
               {"Half", call, {}, "unknown"},
               {"Size", put, {5}, "error " + std::to_string(E::TypeMismatch)},
               {"Tag", put, {3}, ""},
               {"Tag", get, {}, "3"},
               {"Tag", put, {9}, "error " + std::to_string(E::TypeMismatch)},
               {"Join", call, {1, 5, 0}, "15Information"},
               {"Join", call, {"1", "x", 0}, "error " + std::to_string(E::TypeMismatch)},
               {"Join", call, {1, "x", 7}, "error " + std::to_string(E::TypeMismatch)},
               {"Join", call, {1, "x"}, "error " + std::to_string(E::BadParamCount)},
               {"LengthOf", call, {list}, "2"},
               {"LengthOf", call, {nullptr}, "-1"},
               {"Break", call, {}, "ECustom broken"},
               {"", get, {}, "error " + std::to_string(E::MemberNotFound)}};
  for (auto& c : cases) EXPECT_EQ(Call(object, c.name, c.kind, c.arguments), c.result) << c.name;
}

TEST(DispatchWrapper, StandsBeforeEveryObjectWhenAsked) {
  auto thing = New<TThing>();
  thing->Secret = 8;
  auto object = WrapObjectWithMethods(thing);
  EXPECT_EQ(Call(object.ToObject<IDispatch>(), "half", TInvokeKind::Method, {}), "4");
  EXPECT_THAT(object.ToObject<IDispatch>()->MemberNames(), testing::Contains("Half"));
  EXPECT_EQ(WrapForScript(object).ToObject(), object.ToObject());  // it is an IDispatch itself
  EXPECT_NE(WrapObjectUnchecked(object.ToObject()).ToObject(), object.ToObject());
  EXPECT_EQ(UnwrapFromScript(object).ToObject(), thing);
}

TEST(DispatchWrapper, ShowsListsWithTheirIndexes) {
  auto list = New<TStrings>(std::vector<std::string>{"a=1", "b"});
  auto object = WrapForScript(list).ToObject<IDispatch>();
  constexpr auto get = TInvokeKind::Get, call = TInvokeKind::Method, put = TInvokeKind::Put;
  struct {
    const char* name;
    TInvokeKind kind;
    std::vector<TVariant> arguments;
    const char *result, *text;
  } cases[] = {{"", get, {0}, "a=1", "a=1,b"},
               {"Strings", get, {0}, "a=1", "a=1,b"},
               {"", put, {1, "c"}, "", "a=1,c"},
               {"Values", get, {"a"}, "1", "a=1,c"},
               {"values", put, {"d", "2"}, "", "a=1,c,d=2"},
               {"Names", put, {0, "x"}, "", "a=1,c,d=2"},
               {"Names", get, {0}, "a", "a=1,c,d=2"},
               {"Strings", get, {}, "error 0", "a=1,c,d=2"},
               {"ValueFromIndex", get, {2}, "2", "a=1,c,d=2"},
               {"Delete", call, {1}, "", "a=1,d=2"},
               {"Count", get, {}, "2", "a=1,d=2"},
               {"Delimiter", put, {"|"}, "", "a=1,d=2"},
               {"DelimitedText", get, {}, "a=1|d=2", "a=1,d=2"},
               {"", get, {7}, "Exception List index out of bounds (7)", "a=1,d=2"}};
  for (auto& c : cases) {
    EXPECT_EQ(Call(object, c.name, c.kind, c.arguments), c.result) << c.name;
    EXPECT_EQ(list->GetCommaText(), c.text) << c.name;
  }
  std::vector<TVariant> items;
  EXPECT_TRUE(object->Enumerate(items));
  EXPECT_EQ(items.size(), 2u);
  EXPECT_EQ(UnwrapFromScript(std::dynamic_pointer_cast<TObject>(object)).ToObject(), list);
}

}  // namespace
}  // namespace Brantex
