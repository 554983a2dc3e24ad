#include "Core/Variables/Namespace.h"

#include "Core/ExpressionExpander.h"
#include "Core/Interfaces.h"
#include "Core/Messaging/Channel.h"
#include "Core/Messaging/Messages.h"
#include "Core/Variables/Variable.h"
#include "Platform/Guid.h"
#include "Platform/Strings.h"

namespace Brantex {

void TVariableNamespace::Init() {
  TSerializableObject::Init();
  FNamespaceID = NewGUIDString();
}

void TVariableNamespace::GetChildren(const TSerializeChildProc& proc) {
  for (const PVariable& variable : Variables()) proc(std::dynamic_pointer_cast<TSerializableObject>(variable));
}

void TVariableNamespace::AddChildObject(const TSerializable& child) {
  if (auto variable = Supports<IVariable>(child)) AddVariable(variable);
}

// ---- Links -----------------------------------------------------------------------------------------------------------------------------

std::string TVariableNamespace::GetName() {
  std::lock_guard lock(FLock);
  return FName;
}

void TVariableNamespace::SetName(const std::string& value) {
  std::lock_guard lock(FLock);
  FName = value;
}

void TVariableNamespace::SetMessageChannel(const std::shared_ptr<IMessageChannel>& value) {
  std::lock_guard lock(FLock);
  FMessageChannel = value;
}

std::shared_ptr<IMessageChannel> TVariableNamespace::GetMessageChannel() {
  {
    std::lock_guard lock(FLock);
    if (FMessageChannel) return FMessageChannel;
  }
  PVariableNameSpace parent = GetParentNamespace();
  return parent ? parent->GetMessageChannel() : nullptr;
}

PVariableNameSpace TVariableNamespace::GetParentNamespace() {
  std::lock_guard lock(FLock);
  return FParentNamespace.lock();
}

void TVariableNamespace::SetParentNamespace(const PVariableNameSpace& value) {
  Assert(!value || value->GetID() != GetID(), "Variable Namespace assigned as it's own parent!");
  std::shared_ptr<IMessageChannel> channel = value ? value->GetMessageChannel() : nullptr;
  std::lock_guard lock(FLock);
  FParentNamespace = value;
  FMessageChannel = channel;
}

PVariableNameSpace TVariableNamespace::GetRootVariableNamespace() {
  PVariableNameSpace parent = GetParentNamespace();
  return parent ? parent->GetRootVariableNamespace() : Self<TVariableNamespace>();
}

std::shared_ptr<IMwProject> TVariableNamespace::GetProject() {
  {
    std::lock_guard lock(FLock);
    if (auto project = FProject.lock()) return project;
  }
  PVariableNameSpace parent = GetParentNamespace();
  return parent ? parent->GetProject() : nullptr;
}

void TVariableNamespace::SetProject(const std::shared_ptr<IMwProject>& project) {
  std::lock_guard lock(FLock);
  FProject = project;
}

// ---- Finding ---------------------------------------------------------------------------------------------------------------------------

int TVariableNamespace::GetCount() {
  std::lock_guard lock(FLock);
  return int(FVariables.size());
}

PVariable TVariableNamespace::GetVariable(const std::string& name) {
  std::lock_guard lock(FLock);
  auto it = FVariables.find(name);
  return it == FVariables.end() ? nullptr : it->second;
}

PVariable TVariableNamespace::ResolveVariable(const std::string& name) {
  PVariableNameSpace parent;
  {
    std::lock_guard lock(FLock);
    if (auto it = FVariables.find(name); it != FVariables.end()) return it->second;
    parent = FParentNamespace.lock();
  }
  return parent ? parent->ResolveVariable(name) : nullptr;
}

PVariable TVariableNamespace::ResolveVariable(const std::string& nameSpace, const std::string& name) {
  PVariableNameSpace start = ResolveNamespace(nameSpace);
  return start ? start->ResolveVariable(name) : nullptr;
}

PVariable TVariableNamespace::ResolveVariable(TVariableScope scope, const std::string& name) {
  PVariableNameSpace start = ResolveNamespace(scope);
  return start ? start->ResolveVariable(name) : nullptr;
}

PVariableNameSpace TVariableNamespace::ResolveNamespace(const std::string& name) {
  PVariableNameSpace parent;
  {
    std::lock_guard lock(FLock);
    if (Text::Same(FName, name)) return Self<TVariableNamespace>();
    parent = FParentNamespace.lock();
  }
  return parent ? parent->ResolveNamespace(name) : nullptr;
}

PVariableNameSpace TVariableNamespace::ResolveNamespace(TVariableScope scope) {
  if (FNameSpaceScope == scope) return Self<TVariableNamespace>();
  PVariableNameSpace parent = GetParentNamespace();
  return parent ? parent->ResolveNamespace(scope) : nullptr;
}

bool TVariableNamespace::TryFindOverridden(const PVariable& variable, PVariable& overridden) {
  overridden = nullptr;
  std::string name = variable->GetName();
  for (PVariableNameSpace level = Self<TVariableNamespace>(); level; level = level->GetParentNamespace()) {
    if (!level->ContainsVariable(name)) continue;
    PVariableNameSpace parent = level->GetParentNamespace();
    return parent && parent->TryResolveVariable(name, overridden);
  }
  return false;
}

bool TVariableNamespace::IsVariableOverriding(const std::string& name) {
  PVariableNameSpace parent = GetParentNamespace();
  return parent && parent->IsVariableDefined(name);
}

bool TVariableNamespace::IsVariableOverridden(const PVariableNameSpace& root, const std::string& name) {
  Assert(root != nullptr, "A root namespace is needed to tell whether a variable is overridden");
  if (!ContainsVariable(name)) return false;
  for (PVariableNameSpace level = root; level && level->GetID() != GetID(); level = level->GetParentNamespace()) {
    if (level->ContainsVariable(name)) return true;
  }
  return false;
}

std::vector<PVariable> TVariableNamespace::OwnVariables(bool macrosOnly) {
  std::vector<PVariable> found;
  {
    std::lock_guard lock(FLock);
    found.reserve(FVariables.size());
    for (auto& [name, variable] : FVariables) found.push_back(variable);
  }
  if (macrosOnly) std::erase_if(found, [](const PVariable& variable) { return !variable->GetIsMacro(); });
  std::vector<std::pair<std::string, PVariable>> named;
  named.reserve(found.size());
  for (PVariable& variable : found) named.emplace_back(variable->GetName(), std::move(variable));
  std::sort(named.begin(), named.end(), [](auto& a, auto& b) { return Text::Compare(a.first, b.first) < 0; });
  std::transform(named.begin(), named.end(), found.begin(), [](auto& entry) { return std::move(entry.second); });
  return found;
}

std::vector<PVariable> TVariableNamespace::AllVariables(TVariableScopes scopeFilter) {
  std::vector<PVariable> found;
  std::unordered_set<std::string> taken;
  for (PVariableNameSpace level = Self<TVariableNamespace>(); level; level = level->GetParentNamespace()) {
    if (!scopeFilter.Empty() && !scopeFilter.Has(level->GetNameSpaceScope())) continue;
    for (PVariable& variable : level->Variables()) {
      if (taken.insert(Text::Lower(variable->GetName())).second) found.push_back(std::move(variable));
    }
  }
  return found;
}

void TVariableNamespace::GetVariableGroupNames(TStrings& list) {
  list.Clear();
  for (const PVariable& variable : Variables()) {
    std::string group = variable->GetGroupName();
    if (!group.empty() && list.IndexOf(group) < 0) list.Add(group);
  }
}

// ---- Values ----------------------------------------------------------------------------------------------------------------------------

TVariableType TVariableNamespace::GetVariableType(const std::string& variableName) {
  PVariable variable = ResolveVariable(variableName);
  return variable ? variable->GetVariableType() : TVariableType::btVariant;
}

bool TVariableNamespace::CanConvertToString(const std::string& variableName) {
  PVariable variable = ResolveVariable(variableName);
  return variable && variable->CanConvertToString();
}

TVariant TVariableNamespace::GetVariableValue(const std::string& variableName) {
  PVariable variable = ResolveVariable(variableName);
  TVariant value = variable ? variable->GetAsVariant() : TVariant();
  return value.IsEmptyOrNull() ? TVariant("") : value;
}

void TVariableNamespace::SetVariableValue(const std::string& variableName, const TVariant& value) {
  PVariable variable = ResolveVariable(variableName);
  if (!variable) return;
  variable->SetAsVariant(value);
  ReportChange(variable, value);
}

void TVariableNamespace::AppendToVariable(const std::string& variableName, const std::string& separator, const TVariant& value) {
  PVariable variable = ResolveVariable(variableName);
  if (!variable) return;
  std::string text = variable->Append(separator, value.ToText());
  ReportChange(variable, text);
}

namespace {

void Post(IMessageChannel& channel, const PVariable& variable, const TVariant& value, bool isReset) {
  channel.Send(TCoreVariableChangeMessage{variable->GetName(), value, variable->GetVariableScope(), isReset, channel.GetOwnerID()});
}

TVariant ValueToShow(const PVariable& variable) {
  if (variable->GetIsPassword()) return "****";
  try {
    return variable->GetAsVariant();
  } catch (const std::exception& e) {
    return std::string("Error : ") + e.what();
  }
}

}  // namespace

void TVariableNamespace::ReportChange(const PVariable& variable, const TVariant& value) {
  std::shared_ptr<IMessageChannel> channel = GetMessageChannel();
  if (!channel || !channel->GetEnabled()) return;
  Post(*channel, variable, variable->GetIsPassword() ? TVariant("*****") : value, false);
  if (variable->GetVariableScope() != TVariableScope::vtSystem) RefreshMacros(*channel);
}

// A change may show in any macro in sight.
void TVariableNamespace::RefreshMacros(IMessageChannel& channel) {
  for (PVariableNameSpace level = Self<TVariableNamespace>(); level; level = level->GetParentNamespace()) {
    TVariableScope scope = level->GetNameSpaceScope();
    if (scope == TVariableScope::vtSystem || scope == TVariableScope::vtEnvironment) continue;
    for (const PVariable& variable : level->Macros()) {
      if (ResolveVariable(variable->GetName()) == variable) Post(channel, variable, ValueToShow(variable), false);
    }
  }
}

// ---- Adding and removing ---------------------------------------------------------------------------------------------------------------

TVariableExpanderFunc TVariableNamespace::ExpandExpressionFunc() {
  // Always in the namespace that holds the variable, whatever the caller names: a proxy sees what its own level knows.
  return [weak = std::weak_ptr(Self<TVariableNamespace>())](bool useDefaults, const PVariableNameSpace&,
                                                            IVariableAntiRecursion& antiRecursion, const std::string& value,
                                                            bool raiseExceptions) -> std::string {
    auto self = weak.lock();
    if (!self) return value;
    return useDefaults ? TExpressionExpander::ExpandExpressionDefault(self->GetProject(), self, value, antiRecursion, raiseExceptions)
                       : TExpressionExpander::ExpandExpression(self->GetProject(), self, value, antiRecursion, raiseExceptions);
  };
}

void TVariableNamespace::AddVariable(const PVariable& variable) {
  Assert(variable != nullptr, "No variable to add");
  variable->SetVariableScope(FNameSpaceScope);
  variable->SetExpander(ExpandExpressionFunc());
  variable->SetVariableNamespace(Self<TVariableNamespace>());
  variable->SetNamespace(GetName());
  std::string name = variable->GetName();
  std::lock_guard lock(FLock);
  FVariables[name] = variable;
}

PVariable TVariableNamespace::AddVariable(const std::string& name, const std::string& groupName, TVariableType type,
                                          const std::string& formatString, const std::string& defaultValue, bool makeEnv, bool isMacro,
                                          bool isPersistent, const std::string& xmlID, const std::string& comment) {
  auto variable = New<TVariable>();
  variable->SetName(name);
  variable->SetVariableScope(FNameSpaceScope);
  variable->SetGroupName(groupName);
  variable->SetVariableType(type);
  variable->SetFormatString(formatString);
  variable->SetDefaultValue(defaultValue);
  variable->SetMakeEnv(makeEnv);
  variable->SetIsMacro(isMacro);
  variable->SetAsVariant(FNameSpaceScope == TVariableScope::vtEnvironment ? TVariant(defaultValue) : CreateDefaultValue(defaultValue));
  variable->SetIsPersistent(isPersistent);
  if (!xmlID.empty()) variable->SetObjectID(xmlID);
  variable->SetComment(comment);
  AddVariable(variable);
  return variable;
}

void TVariableNamespace::AddSystemVariable(const std::string& name, const std::string& groupName, TVariableType type,
                                           const std::string& defaultValue, const std::string& comment) {
  PVariableNameSpace system = ResolveNamespace(TVariableScope::vtSystem);
  if (!system) throw Exception("Application Variable Namespace not found");
  system->AddVariable(name, groupName, type, {}, defaultValue, false, false, false, {}, comment);
}

void TVariableNamespace::AddSystemVariable(const std::string& name, const std::string& defaultValue, const std::string& comment) {
  AddSystemVariable(name, {}, TVariableType::btVariant, defaultValue, comment);
}

PVariable TVariableNamespace::InsertProxyOf(const PVariable& variable, TVariableScope overrideScope) {
  PVariableNameSpace target = ResolveNamespace(overrideScope);
  if (!target) throw Exception("Invalid namespace was choosen for overriding proxy variable into.");
  PVariable displaced = GetVariable(variable->GetName());
  if (displaced) {
    PVariableNameSpace holder = target->ResolveNamespace(displaced->GetVariableScope());
    Assert(holder != nullptr, "The resolved namespace for inserting variable was not located even though it was defined.");
    displaced = holder->GetVariable(variable->GetName());
    holder->RemoveVariable(variable->GetName());
  }
  target->AddVariable(variable->Proxify());
  return displaced;
}

void TVariableNamespace::RemoveProxies() {
  for (const PVariable& variable : Variables()) {
    if (!variable->GetIsProxy()) continue;
    variable->SetExpander(nullptr);
    RemoveVariable(variable->GetName());
  }
}

void TVariableNamespace::RemoveVariable(const std::string& variableName) {
  std::lock_guard lock(FLock);
  FVariables.erase(variableName);
}

void TVariableNamespace::Clear() {
  std::lock_guard lock(FLock);
  FVariables.clear();
}

// ---- Copies ----------------------------------------------------------------------------------------------------------------------------

PVariableNameSpace TVariableNamespace::DoThreadSafeClone() {
  auto clone = New<TVariableNamespace>();
  clone->SetNameSpaceScope(FNameSpaceScope);
  clone->SetName(GetName());
  clone->SetParentNamespace(GetParentNamespace());
  clone->SetMessageChannel(GetMessageChannel());
  for (const PVariable& variable : Variables()) clone->AddVariable(variable->Clone());
  return clone;
}

PVariableNameSpace TVariableNamespace::Copy() {
  auto copy = New<TVariableNamespace>();
  copy->SetParentNamespace(GetParentNamespace());
  copy->SetProject(GetProject());
  copy->Assign(Self<TVariableNamespace>());
  return copy;
}

void TVariableNamespace::Assign(const PVariableNameSpace& value) {
  SetName(value->GetName());
  SetNameSpaceScope(value->GetNameSpaceScope());
  SetMessageChannel(value->GetMessageChannel());
  std::vector<PVariable> variables = value->Variables();
  Clear();
  for (const PVariable& variable : variables) AddVariable(variable);
}

// ---- Resetting -------------------------------------------------------------------------------------------------------------------------

namespace {

// "$(NAME)" written as "%NAME%", and the literal "$$(" as "$(".
std::string FixDollarReferences(std::string text) {
  for (size_t at = text.find("$("); at != text.npos; at = text.find("$(", at + 1)) {
    if (at > 0 && text[at - 1] == '$') {
      text.erase(at, 1);
      continue;
    }
    text.replace(at, 2, "%");
    int open = 1;
    size_t end = at + 1;
    while (end < text.size() && (open += (text[end] == '(') - (text[end] == ')')) > 0) ++end;
    if (end == text.size()) throw EVariableException("Missing end ) after : " + Text::SubString(text.substr(at + 1), 1, 20));
    text[end] = '%';
  }
  return text;
}

// Adds the reference that begins at a place behind its "%", and those in the arguments of its calls; the place behind it.
size_t AddReference(const std::string& text, size_t start, std::vector<std::string>& references) {
  size_t at = start;
  for (int open = 0; at < text.size(); ++at) {
    if (text[at] == '(') ++open;
    else if (text[at] == ')') --open;
    else if (text[at] != '%') continue;
    else if (open <= 0) break;
    else at = AddReference(text, at + 1, references) - 1;
  }
  references.emplace_back(Text::TrimLeft(std::string_view(text).substr(start, at - start)));
  return at + 1;
}

std::vector<std::string> ReferencesIn(const std::string& text) {
  std::vector<std::string> references;
  for (size_t at = text.find('%'); at < text.size(); at = text.find('%', at)) {
    at = text.compare(at, 2, "%%") == 0 ? at + 2 : AddReference(text, at + 1, references);
  }
  return references;
}

}  // namespace

// The names that a reference may begin with: "Project.Name.Length", "!Name", and names that have a dot or parentheses themselves.
std::vector<std::string> TVariableNamespace::NamesIn(std::string_view reference) {
  if (reference.starts_with('!')) reference.remove_prefix(1);
  std::vector<std::string> names{std::string(reference)};
  size_t end = reference.find_first_of(".(");
  if (end == reference.npos) return names;
  names.emplace_back(reference.substr(0, end));
  if (reference[end] == '.' && ResolveNamespace(names.back())) {
    for (std::string& name : NamesIn(reference.substr(end + 1))) names.push_back(std::move(name));
  }
  return names;
}

// Each variable after those that its default text refers to.
std::vector<PVariable> TVariableNamespace::InResetOrder(const std::vector<PVariable>& variables) {
  enum TState { Waiting, Entered, Done };
  std::unordered_map<std::string, size_t, Text::HashNoCase, Text::EqualNoCase> places;
  for (size_t i = 0; i < variables.size(); ++i) places[variables[i]->GetName()] = i;
  std::vector<TState> states(variables.size(), Waiting);
  std::vector<PVariable> order;

  std::function<void(size_t)> add = [&](size_t i) {
    states[i] = Entered;
    if (!variables[i]->GetIsPassword()) {
      for (const std::string& reference : ReferencesIn(FixDollarReferences(variables[i]->GetDefaultValue()))) {
        for (const std::string& name : NamesIn(reference)) {
          auto place = places.find(name);
          if (place == places.end() || place->second == i || states[place->second] == Done) continue;
          if (states[place->second] == Entered) {
            throw EMwVariableRecursionException(
                "Infinite loop in TMwVariablesNameSpace.ResetVariables - probably a recursive variable reference!");
          }
          add(place->second);
        }
      }
    }
    states[i] = Done;
    order.push_back(variables[i]);
  };
  for (size_t i = 0; i < variables.size(); ++i) {
    if (states[i] == Waiting) add(i);
  }
  return order;
}

void TVariableNamespace::ResetVariables(const TVariableExpanderFunc& expander, IVariableAntiRecursion& antiRecursion, bool raiseExceptions,
                                        TVariableScopes scopeFilter, bool thisNameSpaceOnly) {
  PVariableNameSpace parent = thisNameSpaceOnly ? nullptr : GetParentNamespace();
  if (parent) parent->ResetVariables(expander, antiRecursion, raiseExceptions, scopeFilter, false);
  ResetOwnVariables(expander, antiRecursion, raiseExceptions, scopeFilter, true);
}

void TVariableNamespace::ResetNonProxyVariables(const TVariableExpanderFunc& expander, IVariableAntiRecursion& antiRecursion,
                                                bool raiseExceptions, TVariableScopes scopeFilter, bool thisNameSpaceOnly) {
  PVariableNameSpace parent = thisNameSpaceOnly ? nullptr : GetParentNamespace();
  if (parent) parent->ResetNonProxyVariables(expander, antiRecursion, raiseExceptions, scopeFilter, false);
  ResetOwnVariables(expander, antiRecursion, raiseExceptions, scopeFilter, false);
}

void TVariableNamespace::ResetOwnVariables(const TVariableExpanderFunc& expander, IVariableAntiRecursion& antiRecursion,
                                           bool raiseExceptions, TVariableScopes skipped, bool withProxies) {
  skipped.Include(TVariableScope::vtSystem);
  if (skipped.Has(FNameSpaceScope)) return;
  std::vector<PVariable> variables = Variables();
  std::erase_if(variables, [&](const PVariable& variable) {
    return skipped.Has(variable->GetVariableScope()) || (!withProxies && variable->GetIsProxy());
  });
  std::shared_ptr<IMessageChannel> channel = GetMessageChannel();
  for (const PVariable& variable : InResetOrder(variables)) {
    variable->Reset(expander, antiRecursion, raiseExceptions);
    if (channel) Post(*channel, variable, ValueToShow(variable), true);
  }
}

const TClass& TVariableNamespace::Class() {
  static const TClass& info = Describe<TVariableNamespace, TSerializableObject>("TVariableNamespace")
      .StoredAs("variables")
      .OldClassName("TMwVariablesCollection")
      .Published<&TVariableNamespace::GetName, &TVariableNamespace::SetName>("Name");
  return info;
}

void TVariableNamespace::RegisterTypes() { TSerializationRegistry::RegisterClass(Class()); }

}  // namespace Brantex
