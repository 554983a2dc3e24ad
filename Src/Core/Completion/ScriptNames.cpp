#include "Core/Completion/ScriptNames.h"

#include "Core/Actions/ActionLog.h"
#include "Core/Context/TriggerFiles.h"
#include "Core/ProjectObjects/FileSets/Objects.h"
#include "Core/ProjectObjects/PropertySets/Registry.h"
#include "Core/Scripting/ActiveScriptingEngine.h"
#include "Core/Scripting/FileSystemObject.h"
#include "Core/Scripting/Functions.h"
#include "Core/Scripting/Provider.h"
#include "Core/Scripting/RuntimeObjects.h"
#include "Core/Scripting/ScriptRegExp.h"
#include "Core/Scripting/ScriptShell.h"
#include "Core/Scripting/Service.h"
#include "Core/Scripting/TextStream.h"
#include "Core/Scripting/VariablesCollection.h"
#include "Platform/MemberHelp.h"

namespace Brantex {
namespace {

// The objects that members give, where the type of the member doesn't tell.
struct TGivenObject {
  const TClass& (*Owner)();
  const char* Member;
  const TClass& (*Class)();
};

// clang-format off
constexpr TGivenObject kGiven[] = {
    {TMwAction::Class, "Parent", TMwAction::Class},
    {TMwAction::Class, "ChildActions", TMwAction::Class},
    {TMwFileSetObject::Class, "PatternList", TMwFileSetPatternList::Class},
    {TMwFileSetObject::Class, "ExcludePatternList", TMwFileSetPatternList::Class},
    {TMwFileSetObject::Class, "IncludePatterns", TMwFileSetPatternList::Class},
    {TMwFileSetObject::Class, "ExcludePatterns", TMwFileSetPatternList::Class},
    {TMwFileSetObject::Class, "FilterList", TMwFileSetFilterList::Class},
    {TMwFileSetObject::Class, "Filters", TMwFileSetFilterList::Class},
    {TMwFileSetPatternList::Class, "FileSetPatterns", TMwFileSetPattern::Class},
    {TMwFileSetPatternList::Class, "AddPattern", TMwFileSetPattern::Class},
    {TMwFileSetPatternList::Class, "GetPattern", TMwFileSetPattern::Class},
    {TMwFileSetFilterList::Class, "FileSetFilters", TMwFileSetFilter::Class},
    {TMwFileSetFilterList::Class, "AddFilter", TMwFileSetFilter::Class},
    {TMwFileSetFilterList::Class, "GetFilter", TMwFileSetFilter::Class},
    {TMwTriggerFiles::Class, "Item", TMwTriggerFileInfo::Class},
    {ScriptFunctionsClass, "CreateFileReader", ScriptFileReaderClass},
    {TFileSystemObject::Class, "GetFile", TScriptFile::Class},
    {TFileSystemObject::Class, "GetFolder", TScriptFolder::Class},
    {TFileSystemObject::Class, "GetSpecialFolder", TScriptFolder::Class},
    {TFileSystemObject::Class, "CreateFolder", TScriptFolder::Class},
    {TFileSystemObject::Class, "CreateTextFile", TTextStream::Class},
    {TFileSystemObject::Class, "OpenTextFile", TTextStream::Class},
    {TScriptPath::Class, "ParentFolder", TScriptFolder::Class},
    {TScriptFile::Class, "OpenAsTextStream", TTextStream::Class},
    {TScriptFolder::Class, "Files", TScriptPaths::Class},
    {TScriptFolder::Class, "SubFolders", TScriptPaths::Class},
    {TScriptFolder::Class, "CreateTextFile", TTextStream::Class},
    {TScriptPaths::Class, "Add", TScriptFolder::Class},
    {TScriptShell::Class, "Exec", TScriptProgram::Class},
    {TScriptShell::Class, "Environment", TScriptEnvironment::Class},
    {TScriptProgram::Class, "StdIn", TTextStream::Class},
    {TScriptProgram::Class, "StdOut", TTextStream::Class},
    {TScriptProgram::Class, "StdErr", TTextStream::Class},
    {TScriptRegExp::Class, "Execute", TScriptList::Class},
    {TScriptList::Class, "Item", TScriptMatch::Class},
    {TScriptMatch::Class, "SubMatches", TScriptList::Class},
};
// clang-format on

const TClass* ClassOf(const TClass& owner, std::string_view member, const TValueType& type) {
  if (type.Kind == TValueKind::Strings) return &TStrings::Class();
  for (const TGivenObject& given : kGiven) {
    if (Text::Same(given.Member, member) && owner.IsA(given.Owner())) return &given.Class();
  }
  return nullptr;
}

TScriptName DescribeMethod(const TClass& owner, const TMethod& method, TNameKind kind) {
  const TMemberHelp& help = HelpOf(method);
  return {kind, method.Name, help.Text, help.Parameters, ClassOf(owner, method.Name, method.Result)};
}

// With all objects that its members give.
void AddClass(const TClass& type, std::vector<const TClass*>& classes) {
  if (std::ranges::find(classes, &type) != classes.end()) return;
  classes.push_back(&type);
  for (const TScriptName& member : ScriptMembersOf(type)) {
    if (member.Class) AddClass(*member.Class, classes);
  }
}

}  // namespace

const TScriptEngineClass& EngineClassOf(TScriptLanguage language) {
  return *TCoreScripting::Provider().GetEngineClass(EnumInfoOf<TScriptLanguage>().Members[size_t(language)]);
}

std::vector<TScriptName> ScriptFunctions() {
  std::vector<TScriptName> functions;
  for (const auto maker : CoreScriptingService().GlobalWrappers()) {
    const TClass& type = maker({})->ClassType();
    for (const TMethod* method : type.Methods()) functions.push_back(DescribeMethod(type, *method, TNameKind::Function));
  }
  return functions;
}

std::vector<TScriptName> ScriptConstants() {
  std::vector<TScriptName> constants;
  for (auto& constant : CoreScriptingService().Constants())
    constants.push_back({TNameKind::Constant, std::move(constant.Name), std::move(constant.Help)});
  return constants;
}

std::vector<TScriptName> ScriptObjects(TScriptLanguage language) {
  std::vector<TScriptName> objects;
  const auto add = [&](const std::string& name, const TClass& type) {
    objects.push_back({TNameKind::Object, name, std::string(type.Summary), {}, &type});
  };
  add("CVVariables", EngineClassOf(language).RunsAsItStands() ? TScriptVariablesAccess::Class() : TMwVariablesScriptObject::Class());
  if (!EngineClassOf(language).RunsAsItStands()) add("WScript", TMwActiveScriptEngine::WScriptClass());
  add("MwTriggerFiles", TMwTriggerFiles::Class());
  for (const auto& [name, object] : CoreScriptingService().GlobalObjects()) add(name, object->ClassType());
  return objects;
}

std::vector<TScriptName> ScriptClasses(TScriptLanguage language) {
  std::vector<TScriptName> classes;
  const auto add = [&](const std::string& creation, const TClass& type) {
    classes.push_back({TNameKind::Object, creation, std::string(type.Summary), {}, &type});
  };
  for (const auto& [name, type] : CoreScriptingService().Classes()) add(name + ".Create()", *type);
  if (EngineClassOf(language).RunsAsItStands()) return classes;
  for (const TScriptObjectClass& one : ScriptObjectClasses())
    add((language == TScriptLanguage::VBScript ? "CreateObject(\"" : "new ActiveXObject(\"") + std::string(one.Name) + "\")", one.Class());
  return classes;
}

// What a filter has depends on its type, which no list tells.
std::vector<TScriptName> MembersOfAllFilters() {
  std::vector<TScriptName> members;
  for (const std::string& name : TMwFileSetFilterRegistry::GetFilterTypes()) {
    for (TScriptName& member : ScriptMembersOf(TMwFileSetFilterRegistry::CreateFilter(name)->ClassType())) {
      if (std::ranges::find(members, member.Name, &TScriptName::Name) == members.end()) members.push_back(std::move(member));
    }
  }
  return members;
}

std::vector<TScriptName> ScriptMembersOf(const TClass& type) {
  if (&type == &TMwFileSetFilter::Class()) return MembersOfAllFilters();
  std::vector<TScriptName> members;
  for (const std::string& name : ScriptMembers::Names(type)) {
    const int id = ScriptMembers::GetIDOfName(type, name);
    if (const TMethod* method = ScriptMembers::FindMethod(type, id)) {
      members.push_back(DescribeMethod(type, *method, TNameKind::Method));
    } else if (const TProperty* property = ScriptMembers::FindProperty(type, id)) {
      const bool isForScripts = !property->IsHidden || !property->Help.empty();
      if (isForScripts)
        members.push_back({TNameKind::Property, name, std::string(property->Help), {}, ClassOf(type, property->Name, property->Type)});
    } else if (const TIndexedProperty* indexed = ScriptMembers::FindIndexed(type, id)) {
      const TMemberHelp& help = HelpOf(*indexed);
      members.push_back({TNameKind::Property, name, help.Text, help.Parameters, ClassOf(type, name, {})});
    }
  }
  return members;
}

std::vector<const TClass*> ClassesForScripts() {
  std::vector<const TClass*> classes;
  AddClass(TMwAction::Class(), classes);
  for (const auto language : {TScriptLanguage::JavaScript, TScriptLanguage::Python}) {
    for (const auto& names : {ScriptObjects(language), ScriptClasses(language), ScriptFunctions()}) {
      for (const TScriptName& name : names) {
        if (name.Class) AddClass(*name.Class, classes);
      }
    }
  }
  for (const TClass* type : {&TActionStatusMessageScriptImpl::Class(), &TMwFileSetObject::Class()}) AddClass(*type, classes);
  for (const std::string& name : TMwPropertySetTypeRegistry::GetPropertySetTypeNames())
    AddClass(TMwPropertySetTypeRegistry::CreatePropertySet(name)->ClassType(), classes);
  return classes;
}

}  // namespace Brantex
