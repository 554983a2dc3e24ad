#pragma once
#include "Core/Actions/Base.h"
#include "Core/Utils/Registry.h"

namespace Brantex {

enum TRegValueType { rtInteger, rtString, rtDWord, rtBoolean, rtExpandString };
CORVANE_ENUM(TRegValueType, "rtInteger: Whole number", "rtString: Text", "rtDWord: Whole number", "rtBoolean: True or false",
             "rtExpandString: Text")

// Does one thing with a key of the registry or a value in it.
class TCustomRegAction : public TMwAction {
 public:
  CORVANE_CLASS(TCustomRegAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override;

  uint32_t RegRoot = HKEY_LOCAL_MACHINE;
  std::string RegKey, RegValueName;
  TRegValueType RegValType = rtString;
  bool Read64BitKey = false;  // there is one view of the registry only

 protected:
  virtual bool InternalDoRegAction(TRegistry& registry, const std::string& valueName) = 0;
  virtual std::string GetExtraDescription() = 0;
  virtual TNeed GetKeyNeed() const { return MayBeEmpty; }
  bool AllowCreateKey = false;
};

class TReadRegValueAction : public TCustomRegAction {
 public:
  CORVANE_CLASS(TReadRegValueAction)

  TVariableName MwVariable;

 protected:
  bool InternalDoRegAction(TRegistry& registry, const std::string& valueName) override;
  std::string GetExtraDescription() override { return " " + RegValueName + " into " + MwVariable; }

 private:
  TVariant Read(const TRegistry& registry, const std::string& valueName) const;
};

class TSetRegValueAction : public TCustomRegAction {
 public:
  CORVANE_CLASS(TSetRegValueAction)

  std::string RegValue;

 protected:
  bool InternalDoRegAction(TRegistry& registry, const std::string& valueName) override;
  std::string GetExtraDescription() override { return " " + RegValueName + " => " + RegValue; }
};

class TDeleteRegValueAction : public TCustomRegAction {
 public:
  CORVANE_CLASS(TDeleteRegValueAction)
  bool Validate(TMwActionValidationError& error) override;

  bool DeleteKey = false;  // the whole key, not one value
  bool Recursive = false;  // also a key that has others below it

 protected:
  bool InternalDoRegAction(TRegistry& registry, const std::string& valueName) override;
  std::string GetExtraDescription() override { return DeleteKey ? "" : " - " + RegValueName; }
  TNeed GetKeyNeed() const override { return DeleteKey ? Vanishes : MayBeEmpty; }

 private:
  bool DeleteWholeKey(const TRegistry& registry);
};

void RegisterRegistryConstants();  // for scripts

}  // namespace Brantex
