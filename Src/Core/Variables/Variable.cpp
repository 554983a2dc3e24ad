#include "Core/Variables/Variable.h"

#include "Core/Interfaces.h"
#include "Core/Serialization/Properties.h"
#include "Core/Utils/Crypto.h"
#include "Core/Utils/Path.h"
#include "Core/Variables/AntiRecursion.h"
#include "Core/Variables/Secrets.h"
#include "Platform/Format.h"
#include "Platform/Threads.h"

namespace Brantex {

TVariant CreateDefaultValue(const std::string& text) {
  // Stored projects rely on it that these two numbers, and only they, are read as a floating-point number and as a text.
  constexpr int64_t kNeverInteger = -989898999;
  constexpr double kNeverNumber = -0.989898999;

  if (text.empty() || std::strchr("xX$", text[0]) || Text::StartsWith(text, "0x")) return text;
  if (text.find('.') == text.npos) {
    auto number = TryStrToInt(text, false);
    if (number && *number != kNeverInteger && *number == int32_t(*number)) return int(*number);
  }
  if (auto number = TryStrToFloat(text); number && *number != kNeverNumber) return *number;
  if (Text::Same(text, "true")) return true;
  if (Text::Same(text, "false")) return false;
  return text;
}

namespace {

// A date as script engines hand it over.
std::optional<TDateTime> FromScriptDate(const TVariant& date) {
  auto part = [&](const char* method) { return DispatchCall(date, method).ToInt(); };
  try {
    return EncodeDateTime(part("getFullYear"), part("getMonth") + 1, part("getDate"), part("getHours"), part("getMinutes"),
                          part("getSeconds"), part("getMilliseconds"));
  } catch (const std::exception&) {
    return {};
  }
}

TVariant InitialValue(TVariableType type) {
  switch (type) {
    case TVariableType::btInteger: return int64_t(0);
    case TVariableType::btDouble: return 0.0;
    case TVariableType::btDateTime: return Now();
    case TVariableType::btBoolean: return false;
    default: return "";
  }
}

std::string TextOrNothing(const TVariant& value) { return value.CanConvertToString() ? value.ToText() : std::string(); }

}  // namespace

// ---- TCustomVariable -------------------------------------------------------------------------------------------------------------------

void TCustomVariable::InitEx(const TSerializable& parent, const std::string& originalClass) {
  TSerializableObject::InitEx(parent, originalClass);
  if (auto project = Supports<IMwProject>(parent)) SetVariableNamespace(project->GetVariables());
}

std::string TCustomVariable::GetRenamedProperty(const std::string& name) const {
  return Text::Same(name, "BasicType") ? "VariableType" : name;
}

void TCustomVariable::SetVariableType(TVariableType value) {
  if (ChangeType(value) != value) SetValue(InitialValue(value));
}

TVariableType TCustomVariable::ChangeType(TVariableType value) {
  if (value == TVariableType::btPassword) ++FPasswordCount;
  const TVariableType old = FVariableType.exchange(value);
  if (old == TVariableType::btPassword) --FPasswordCount;
  return old;
}

bool IsLiteralResult(std::string_view source, std::string_view text) {
  if (text.find_first_of("%$") == text.npos) return false;
  for (size_t at = 0; (at = source.find_first_of("%$", at)) != source.npos; ++at) {
    const std::string_view rest = source.substr(at);
    for (const char* deferring : {"%%", "$$(", "%!", "$(!"}) {
      if (rest.starts_with(deferring)) return false;
    }
    const char end = rest[0] == '%' ? '%' : rest.starts_with("$(") ? ')' : '\0';
    if (end) at = std::min(source.find(end, at + 1), source.size());
  }
  return true;
}

std::string TCustomVariable::GetVariableTypeName() { return EnumName(GetVariableType()).substr(2); }

PVariable TCustomVariable::Proxify() { return New<TVariableProxy>(Self<TCustomVariable>()); }

std::string TCustomVariable::GetFullName() {
  std::lock_guard lock(FLock);
  return FNameSpace + "." + FName;
}

void TCustomVariable::SetVariableNamespace(const PVariableNameSpace& value) {
  std::shared_ptr<IMwProject> project = value ? value->GetProject() : nullptr;
  SetRootObject(project ? project->AsSerializable() : nullptr);
  std::lock_guard lock(FLock);
  FVariableNamespace = value;
}

void TCustomVariable::SetExpander(const TVariableExpanderFunc& value) {
  std::lock_guard lock(FLock);
  FExpander = value;
}

TVariableExpanderFunc TCustomVariable::GetExpander() const {
  std::lock_guard lock(FLock);
  return FExpander;
}

TVariant TCustomVariable::GetValue() const {
  std::lock_guard lock(FLock);
  return FValue;
}

void TCustomVariable::SetValue(TVariant value, bool isLiteral) {
  std::lock_guard lock(FLock);
  if (GetIsPassword()) KeepSecret(TextOrNothing(FValue));
  FValue = std::move(value);
  FIsLiteral = isLiteral && FValue.IsText();
}

void TCustomVariable::KeepSecret(std::string secret) {
  constexpr size_t kMost = 1000;  // every line of a log is searched for them
  if (secret.empty() || std::ranges::count(FFormerSecrets, secret)) return;
  if (FFormerSecrets.size() == kMost) FFormerSecrets.erase(FFormerSecrets.begin());
  FFormerSecrets.push_back(std::move(secret));
}

void TCustomVariable::AddSecretsTo(std::vector<std::string>& secrets) {
  if (LivesInEnvironment() && !FIsMacro) ReadEnvironment();
  std::lock_guard lock(FLock);
  secrets.insert(secrets.end(), FFormerSecrets.begin(), FFormerSecrets.end());
  secrets.push_back(FValue.ToText());
  if (FDefaultValue != secrets.back()) secrets.push_back(FDefaultValue);
}

TVarType TCustomVariable::GetVariantType() { return GetValue().Type(); }

bool TCustomVariable::CanConvertToString() { return FVariableType != TVariableType::btVariant || GetValue().CanConvertToString(); }

TVariant TCustomVariable::ToOwnType(const TVariant& value) {
  try {
    switch (FVariableType) {
      case TVariableType::btVariant: return value;
      case TVariableType::btString: case TVariableType::btPassword: {
        if (!value.CanConvertToString()) throw EConvertError("Cannot convert value to string");
        std::string text = value.ToText();
        return FCanonicalizePath && !GetIsPassword() && !text.empty() ? TPathUtils::CompressRelativePath(text) : text;
      }
      case TVariableType::btInteger: return value.ToInt64();
      case TVariableType::btDouble: return value.ToDouble();
      case TVariableType::btDateTime: {
        if (!value.IsObject()) return value.ToDateTime();
        auto date = FromScriptDate(value);
        return date ? *date : StrToDateTime(value.ToText());
      }
      case TVariableType::btBoolean: return value.ToBool();
    }
    return value;
  } catch (const std::exception& e) {
    throw EVariableTypeException("Variable " + GetName() + " Is of Type " + GetVariableTypeName() +
                                 "\r\nFailed to set the value : " + e.what());
  }
}

std::string TCustomVariable::FormatValue(const TVariant& value) {
  std::string format = GetFormatString();
  switch (FVariableType) {
    case TVariableType::btString: case TVariableType::btInteger: case TVariableType::btDouble:
      return format.empty() ? value.ToText() : Format(format, {value});
    case TVariableType::btDateTime: return FormatDateTime(format, value.ToDateTime());
    default: return TextOrNothing(value);
  }
}

std::string TCustomVariable::GetAsString() {
  if (FIsMacro) return GetAsVariant().ToText();
  if (LivesInEnvironment()) return EnvironmentText();
  return GetIsPassword() ? GetDefaultValue() : FormatValue(GetValue());
}

std::string TCustomVariable::GetAsString(IVariableAntiRecursion& antiRecursion, bool raiseExceptions) {
  return GetAsString(FIsMacro ? GetExpander() : nullptr, antiRecursion, raiseExceptions);
}

std::string TCustomVariable::GetAsString(const TVariableExpanderFunc& expander, IVariableAntiRecursion& antiRecursion,
                                         bool raiseExceptions) {
  if (FIsMacro) return Evaluate(expander, antiRecursion, raiseExceptions).ToText();
  if (LivesInEnvironment()) return EnvironmentText();
  return FormatValue(GetValue());
}

TVariant TCustomVariable::GetAsVariant() {
  TVariableAntiRecursion guard;
  return FIsMacro ? EvaluateAndKeep(GetExpander(), guard, true) : GetAsVariant(nullptr, guard, true);
}

TVariant TCustomVariable::GetAsVariant(IVariableAntiRecursion& antiRecursion, bool raiseExceptions) {
  return GetAsVariant(FIsMacro ? GetExpander() : nullptr, antiRecursion, raiseExceptions);
}

TVariant TCustomVariable::GetAsVariant(const TVariableExpanderFunc& expander, IVariableAntiRecursion& antiRecursion, bool raiseExceptions) {
  if (FIsMacro) return Evaluate(expander, antiRecursion, raiseExceptions);
  return LivesInEnvironment() ? ReadEnvironment() : GetValue();
}

TVariant TCustomVariable::ReadEnvironment() {
  std::string text = EnvironmentText();
  TVariant value = text;
  if (Text::Same(text, "true") || Text::Same(text, "false")) value = Text::Same(text, "true");
  SetValue(ToOwnType(value), FIsLiteral);
  return value;
}

void TCustomVariable::WriteEnvironment(const std::string& text) {
  constexpr size_t kLongest = 128 * 1024;  // of one "NAME=value" with its end mark; with a longer one no program could be started any more
  std::string name = GetName();
  if (text.empty()) return Environment::Remove(name);
  bool isValid = !name.empty() && name.find_first_of(std::string_view("=\0", 2)) == name.npos && text.find('\0') == text.npos;
  if (!isValid || name.size() + text.size() + 2 > kLongest) {
    throw Exception("Unable to set environment variable " + name + "\r\n" + SystemMessage(isValid ? E2BIG : EINVAL) +
                    "\r\nNOTE : This may indicate that the value is too large to fit in an eviroment variable (the windows error message is uninformative!");
  }
  Environment::Set(name, text);
}

void TCustomVariable::Store(const TVariant& value, bool isLiteral) {
  SetValue(value, isLiteral);
  if (LivesInEnvironment()) WriteEnvironment(TextOrNothing(value));
}

void TCustomVariable::SetAsString(const std::string& value) {
  if (FIsMacro) return;
  bool isText = FVariableType == TVariableType::btString || GetIsPassword();
  TVariant typed = isText ? TVariant(value) : ToOwnType(value);
  std::lock_guard step(FWriteLock);
  Store(typed);
}

void TCustomVariable::SetAsVariant(const TVariant& value, bool isLiteral) {
  if (FIsMacro) return;
  TVariant typed = ToOwnType(value);
  std::lock_guard step(FWriteLock);
  Store(typed, isLiteral);
}

// The value as it is, not as its format shows it: the format would be applied once more with every change.
std::string TCustomVariable::PlainText() { return LivesInEnvironment() ? EnvironmentText() : TextOrNothing(GetValue()); }

std::string TCustomVariable::Append(const std::string& separator, const std::string& text, bool isLiteral) {
  if (FIsMacro) return GetAsString();
  std::lock_guard step(FWriteLock);
  std::string value = PlainText();
  if (!value.empty()) value += separator;
  value += text;
  Store(ToOwnType(value), FIsLiteral || isLiteral);
  return value;
}

int TCustomVariable::Add(int amount) {
  if (FIsMacro) return int(TryStrToInt(GetAsString()).value_or(0));
  std::lock_guard step(FWriteLock);
  const int number = int(TryStrToInt(PlainText()).value_or(0)) + amount;
  Store(ToOwnType(number));
  return number;
}

void TCustomVariable::Reset() {
  TVariableAntiRecursion guard;
  EvaluateAndKeep(GetExpander(), guard, true);
}

void TCustomVariable::Reset(const TVariableExpanderFunc& expandExpressionFunc, IVariableAntiRecursion& antiRecursion,
                            bool raiseExceptions) {
  EvaluateAndKeep(expandExpressionFunc, antiRecursion, raiseExceptions);
}

// What the default text means now. Leaves no trace: a macro may be read with masked passwords or by several branches at once.
TVariant TCustomVariable::Evaluate(const TVariableExpanderFunc& expander, IVariableAntiRecursion& antiRecursion, bool raiseExceptions,
                                   std::string* text) {
  std::string key = Text::Lower(GetFullName());
  if (!antiRecursion.TryPushVariable(key)) throw Exception("Reset variable caught recursive variable reference " + GetName());
  TFinally pop([&] { antiRecursion.TryPopVariable(key); });
  try {
    if (FVariableScope == TVariableScope::vtInvalid) throw Exception("Invalid variable scope.");
    std::string expanded = GetDefaultValue();
    // A secret is taken as it stands, whatever characters it has.
    if (expander && !GetIsPassword() && FVariableScope != TVariableScope::vtEnvironment) {
      expanded = expander(false, GetVariableNamespace(), antiRecursion, expanded, raiseExceptions);
    }
    if (text) *text = expanded;
    if (expanded.empty()) {  // a variable without a default starts at its type's own beginning
      if (FVariableType == TVariableType::btInteger) return int64_t(0);
      if (FVariableType == TVariableType::btDouble) return 0.0;
      if (FVariableType == TVariableType::btBoolean) return false;
      if (FVariableType == TVariableType::btDateTime) return Now();
    }
    return ToOwnType(FVariableType == TVariableType::btVariant ? CreateDefaultValue(expanded) : TVariant(expanded));
  } catch (const std::exception& e) {
    PVariableNameSpace names = GetVariableNamespace();  // the text that does not fit may be made of a password
    throw EVariableResetException(GetName(), names ? MaskSecrets(e.what(), names->GetSecrets()) : e.what());
  }
}

TVariant TCustomVariable::EvaluateAndKeep(const TVariableExpanderFunc& expander, IVariableAntiRecursion& antiRecursion,
                                          bool raiseExceptions) {
  std::string text;
  TVariant value = Evaluate(expander, antiRecursion, raiseExceptions, &text);
  const bool isLiteral = expander && !GetIsPassword() && IsLiteralResult(GetDefaultValue(), text);
  std::lock_guard step(FWriteLock);
  SetValue(value, isLiteral);
  if (LivesInEnvironment()) {
    try {
      WriteEnvironment(value.IsText() ? value.ToText() : text);
    } catch (const Exception&) {  // the value holds without it
    }
  }
  return value;
}

PVariableNameSpace TCustomVariable::GetVariableNamespace() const {
  std::lock_guard lock(FLock);
  return FVariableNamespace.lock();
}

TCryptoAlgorithm TCustomVariable::GetCryptoAlgorithm() const {
  PVariableNameSpace nameSpace = GetVariableNamespace();
  std::shared_ptr<IMwProject> project = nameSpace ? nameSpace->GetProject() : nullptr;
  if (!project) project = Supports<IMwProject>(GetRootObject());  // while the file is read
  return project ? project->GetCryptoAlgorithm() : TCryptoAlgorithm::Blowfish;
}

std::string TCustomVariable::GetEncryptedValue() { return TCryptoUtils::EncryptString(GetCryptoAlgorithm(), GetDefaultValue()); }

void TCustomVariable::SetEncryptedValue(const std::string& value) {
  try {
    SetDefaultValue(TCryptoUtils::DecryptString(GetCryptoAlgorithm(), value));
  } catch (const ECryptoError&) {
    TReadingForEditor::NoteUnreadable("EncryptedValue");
  }
}

void TCustomVariable::CopyFrom(TCustomVariable& source) {
  SetName(source.GetName());
  SetGroupName(source.GetGroupName());
  SetDefaultValue(source.GetDefaultValue());
  SetComment(source.GetComment());
  SetFormatString(source.GetFormatString());
  ChangeType(source.GetVariableType());
  FVariableScope = source.FVariableScope.load();
  FMakeEnv = source.GetMakeEnv();
  FIsMacro = source.GetIsMacro();
  FIsPersistent = source.GetIsPersistent();
  FCanonicalizePath = source.GetCanonicalizePath();
  SetValue(source.GetValue(), source.FIsLiteral);
  std::scoped_lock locks(FLock, source.FLock);
  FFormerSecrets = source.FFormerSecrets;
}

const TClass& TCustomVariable::Class() {
  static const TClass& info = Describe<TCustomVariable, TSerializableObject>("TCustomVariable").Abstract();
  return info;
}

// ---- TVariable -------------------------------------------------------------------------------------------------------------------------

PVariable TVariable::Clone() {
  auto clone = New<TVariable>();
  clone->CopyFrom(*this);
  return clone;
}

const TClass& TVariable::Class() {
  static const TClass& info = Describe<TVariable, TCustomVariable>("TVariable")
      .StoredAs("variable")
      .OldClassName("TMwVariable")
      .Published<&TVariable::GetName, &TVariable::SetName>("Name")
      .Published<&TVariable::GetGroupName, &TVariable::SetGroupName>("GroupName")
      .Published<&TVariable::GetDefaultValue, &TVariable::SetDefaultValue>("DefaultValue").StoredIf<&TVariable::GetDefaultStored>()
      .Published<&TVariable::GetEncryptedValue, &TVariable::SetEncryptedValue>("EncryptedValue").StoredIf<&TVariable::GetIsPassword>()
      .Published<&TVariable::GetVariableScope, &TVariable::SetVariableScope>("VariableScope")
      .Published<&TVariable::GetIsMacro, &TVariable::SetIsMacro>("IsMacro").Default(false)
      .Published<&TVariable::GetMakeEnv, &TVariable::SetMakeEnv>("MakeEnv").Default(false)
      .Published<&TVariable::GetIsPersistent, &TVariable::SetIsPersistent>("IsPersistent").Default(false)
      .Published<&TVariable::GetComment, &TVariable::SetComment>("Comment")
      .Published<&TVariable::GetVariableType, &TVariable::SetVariableType>("VariableType").Default(TVariableType::btVariant)
      .Published<&TVariable::GetFormatString, &TVariable::SetFormatString>("FormatString")
      .Published<&TVariable::GetCanonicalizePath, &TVariable::SetCanonicalizePath>("CanonicalizePath").Default(false);
  return info;
}

void TVariable::RegisterTypes() {
  TSerializationRegistry::RegisterClass(Class());
  auto asItIs = [](const std::string& value) { return value; };
  TSerializationRegistry::RegisterTypeConversion("TBasicType", "TVariableType", asItIs);
  TSerializationRegistry::RegisterTypeConversion("TMwVariableType", "TVariableType", asItIs);
  TSerializationRegistry::RegisterTypeConversion("TMwVariableScope", "TVariableScope", asItIs);
}

// ---- TVariableProxy --------------------------------------------------------------------------------------------------------------------

void TVariableProxy::SetExpander(const TVariableExpanderFunc& value) {
  std::lock_guard lock(FLock);
  FExpander = value;
}

TVariableExpanderFunc TVariableProxy::GetExpander() const {
  std::lock_guard lock(FLock);
  Assert(FExpander != nullptr, "ExpanderFunc not assigned");
  return FExpander;
}

PVariable TVariableProxy::Clone() {
  auto clone = New<TVariableProxy>(FVariable);
  clone->SetVariableScope(FVariableScope);
  std::lock_guard lock(FLock);
  clone->FExpander = FExpander;
  return clone;
}

PVariable TVariableProxy::Proxify() { return New<TVariableProxy>(std::dynamic_pointer_cast<IVariable>(shared_from_this())); }

TVariant TVariableProxy::GetAsVariant() {
  TVariableAntiRecursion guard;
  return GetAsVariant(guard, true);
}

TVariant TVariableProxy::GetAsVariant(IVariableAntiRecursion& antiRecursion, bool raiseExceptions) {
  return FVariable->GetIsMacro() ? FVariable->GetAsVariant(GetExpander(), antiRecursion, raiseExceptions) : FVariable->GetAsVariant();
}

void TVariableProxy::Reset() {
  TVariableAntiRecursion guard;
  FVariable->Reset(GetExpander(), guard, true);
}

}  // namespace Brantex
