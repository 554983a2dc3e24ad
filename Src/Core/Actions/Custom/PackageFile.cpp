/*
 * Reads a package of custom actions from XML into a TMwUserActionPackageDef and writes it back.
 * Loading parses the bytes, compares a password where the caller has one, and hands the root to
 * TPackageReader, which checks name and version, fills the package part by part and then walks the
 * tree again to warn of names it doesn't know. Saving builds a new document from the package and
 * raises the version of actions that count their savings. The encrypted form wraps the same XML
 * bytes. The reader appends to the package's lists, so it expects a package that holds nothing
 * yet.
 */
#include "Core/Actions/Custom/Types.h"
#include "Core/Serialization/DSL.h"
#include "Core/Serialization/Problems.h"
#include "Core/Utils/Crypto.h"
#include "Core/Utils/FileOps.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/RegularExpressions.h"
#include "Core/Utils/XmlTexts.h"
#include "Platform/Files.h"
#include "Platform/Guid.h"

// The file of a package. Attributes and texts are escaped once more than XML asks for; texts lie in CDATA sections, and nothing else is
// read.
namespace Brantex {
namespace {

using TPage = TMwUserActionPropertyPageDef;

std::string CDataOf(const TXmlNode& element) {
  // Only the first child counts: with a comment or plain text before the CDATA section the result
  // is empty, and FindUnknown warns of that.
  const TXmlNode first = element.FirstChild();
  return first.Kind() == TXmlKind::CData ? first.Value() : std::string();
}
std::string TextOf(const TXmlNode& parent, std::string_view name) { return UnEscapeForXML(CDataOf(parent.Child(name))); }
std::string AttributeOf(const TXmlNode& element, std::string_view name, std::string_view missing = {}) {
  return UnEscapeForXML(element.Attribute(name, missing));
}
int NumberOf(const TXmlNode& element, std::string_view name, int missing = 0) {
  // A text that is no number gives the same result as a missing attribute. Where that must stop
  // the loading, as in ReadScript, the caller uses TryStrToInt itself.
  return int(TryStrToInt(element.Attribute(name), false).value_or(missing));
}
bool FlagOf(const TXmlNode& element, std::string_view name, bool missing = false) {
  return TryStrToBool(element.Attribute(name)).value_or(missing);
}

// Without the attribute the definition keeps its default, while an attribute that is there but
// empty replaces it. The value is not unescaped a second time, so what is read with Set must be
// written with plain SetAttribute and not with Put.
void Set(const TXmlNode& element, std::string_view name, std::string& value) {
  if (element.HasAttribute(name)) value = element.Attribute(name);
}

// ---- What a file may hold --------------------------------------------------------------------------------------------------------------

struct TElementRow {
  // Attributes and Children are lists of words with one space between them, in the form that Lists
  // searches.
  std::string_view Name, Attributes, Children;
};
// Elements that hold just text, such as "description" or "scriptcode", have no row, and
// FindUnknown takes a missing row as the sign of that. The first row must stay the root, because
// Read compares the root's name with it. A new attribute or element that the reader learns needs
// its word here, or files that use it get a warning.
constexpr TElementRow kElements[] = {
    {"mwactionpackage", "name author copyright mwversion Password",
     "description CommonScript CommonVBScript CommonJScript AssociatedBPL propertypages action propertyset options"},
    {"CommonScript", "", "Script"},
    {"action",
     "name category id serialize-as progid typeenabled searchkeywords codepage propertypagefactory assembly descriptionformat type base "
     "version author "
     "copyright autoincver language uilanguage quickhelpfilename helptopicid",
     "description bitmap properties events propertypages scripts"},
    {"properties", "", "property"},
    {"property", "name type required encrypted stringsubtype ishidden isdesigntimereadonly",
     "filefilter description defaultvalue category alias"},
    {"events", "", "event"},
    {"event", "name", "description parameter"},
    {"parameter", "name type", ""},
    {"scripts", "", "script"},
    {"script", "name scripttype", "scriptcode"},
    {"propertypages", "", "propertypage"},
    {"optionpages", "", "propertypage"},
    {"propertypage", "name language sharedpageproxy", "controls controlevents scripts"},
    {"controlevents", "", "controlevent"},
    {"controlevent", "name controlname parameters", "scriptcode"},
    {"propertyset", "typename id", "description properties"},
    {"options", "title guid category optionkeyname framehelptopic optionslocation searchkeywords", "bitmap properties optionpages"},
    {"Script", "Language", ""},
};

bool Lists(std::string_view words, std::string_view word) {
  // The spaces at both ends let whole words match and nothing less: "id" is found in "typename id"
  // but not in "guid".
  const std::string list = " " + std::string(words) + " ";
  return list.find(" " + std::string(word) + " ") != std::string::npos;
}

// What an editor writes has no quotes of its own, so that these texts were typed: their &amp; will be &.
void FindLostEntities(const TXmlNode& script, std::vector<std::string>& warnings) {
  // The first expression finds a text between two equal quotes on one line; the other kind of
  // quote may stand inside it. The second finds an entity within such a text.
  static const TRegularExpression literals(R"re((["'])(?:(?!\1)[^\n])*\1)re"), entities("&(amp|lt|gt|quot|#39);");
  const std::string text = CDataOf(script);
  for (const TMatch& literal : literals.Matches(text)) {
    const TMatch lost = entities.Match(literal.Value());
    if (!lost.Success()) continue;
    const auto line = script.Line() + std::count(text.begin(), text.begin() + std::ptrdiff_t(literal.Groups()[0].ByteStart()), '\n');
    // Returns at the first find, so that a script gets at most one such warning. For a typed &lt;
    // it says that the script gets "<" and that &amp;lt; would keep the entity.
    return warnings.push_back("line " + std::to_string(line) + ": the script gets \"" + UnEscapeForXML(lost.Value()) + "\" for \"" +
                              lost.Value() + "\", which it keeps as &amp;" + lost.Value().substr(1));
  }
}

// A name that is typed wrong would be passed over in silence.
void FindUnknown(const TXmlNode& element, std::vector<std::string>& warnings) {
  const std::string name = element.Name(), place = "line " + std::to_string(element.Line()) + ": ";
  // The controls are kept as XML and not interpreted here, so no row could say what they may hold.
  if (name == "controls") return;
  auto row = std::ranges::find(kElements, name, &TElementRow::Name);
  // "Script" is the exception: it has a row because of its Language attribute, and yet it holds
  // text.
  const bool isText = row == std::end(kElements) || name == "Script";
  if (isText && element.FirstChild() && element.FirstChild().Kind() != TXmlKind::CData)
    warnings.push_back(place + "the text of \"" + name + "\" must stand in a CDATA section, and nothing before it");
  if (name == "scriptcode" || name == "Script") FindLostEntities(element, warnings);
  if (row == std::end(kElements)) return;
  for (const auto& [attribute, value] : element.Attributes()) {
    if (!Lists(row->Attributes, attribute)) warnings.push_back(place + "\"" + name + "\" has no attribute \"" + attribute + "\"");
  }
  for (const TXmlNode& child : element.Elements()) {
    // Goes down only into children that the row lists. An unknown element is reported once, and
    // what lies inside it is not looked at.
    if (Lists(row->Children, child.Name())) FindUnknown(child, warnings);
    else if (!isText) warnings.push_back("line " + std::to_string(child.Line()) + ": \"" + name + "\" holds no \"" + child.Name() + "\"");
  }
}

// ---- Reading ---------------------------------------------------------------------------------------------------------------------------

class TPackageReader {
 public:
  explicit TPackageReader(TMwUserActionPackageDef& package) : FPackage(package) {}

  // Raises for a value that its place can't have, with the line.
  bool Read(const TXmlNode& root, std::string& error, bool checkVersion, bool includeDisabled) {
    // The comma stores the message first and then makes false the result. Faults of the package as
    // a whole are returned like this, while a bad value deeper down throws.
    if (!root.HasAttribute("name")) return error = "Missing action package name attribute", false;
    // A file that doesn't state its version counts as version 3.
    const int version = root.HasAttribute("mwversion") ? NumberOf(root, "mwversion") : 3;
    // The package's own version is the newest that it can read: if that were 5, a file of version
    // 5 would pass and one of version 6 would be refused.
    if (checkVersion && FPackage.PackageVersion < version)
      return error = "Invalid Action Package Version: " + std::to_string(version), false;
    try {
      ReadPackage(root, includeDisabled);
    } catch (const std::exception& e) {
      throw Exception(std::string(e.what()) + " (line " + std::to_string(FLine) + ")");
    }
    const bool isOlder = root.HasAttribute("mwversion") && version < FPackage.PackageVersion;  // and may hold what has gone since
    // This also drops the warnings that ReadPackage has already gathered, such as those of
    // CheckName, and not just those about unknown names.
    if (isOlder) FPackage.Warnings.clear();
    else if (root.Name() == kElements[0].Name) FindUnknown(root, FPackage.Warnings);
    else FPackage.Warnings.push_back("A package begins with \"" + std::string(kElements[0].Name) + "\", not with \"" + root.Name() + "\"");
    FPackage.LastLoaded = Now();
    return true;
  }

 private:
  void ReadPackage(const TXmlNode& root, bool includeDisabled) {
    FPackage.Name = AttributeOf(root, "name");
    FPackage.Description = TextOf(root, "description");
    // The two elements with a fixed language come before the CommonScript entries, so that an
    // entry for the same language replaces their text in the map. WritePackage knows only the
    // CommonScript form, so a saved package has moved to it.
    ReadCommonScript("VBScript", TextOf(root, "CommonVBScript"));
    ReadCommonScript("JavaScript", TextOf(root, "CommonJScript"));
    for (const TXmlNode& scripts : root.Elements("CommonScript")) {
      for (const TXmlNode& script : scripts.Elements()) {
        if (script.HasAttribute("Language")) ReadCommonScript(script.Attribute("Language"), UnEscapeForXML(CDataOf(script)));
      }
    }
    FPackage.AssociatedBPL = TextOf(root, "AssociatedBPL");
    if (root.HasAttribute("author")) FPackage.Author = AttributeOf(root, "author");
    if (root.HasAttribute("copyright")) FPackage.Copyright = AttributeOf(root, "copyright");
    for (const TXmlNode& page : root.Child("propertypages").Elements("propertypage"))
      FPackage.PropertyPages.push_back(ReadPage(page, TPage::Shared));
    for (const TXmlNode& element : root.Elements("action")) {
      auto action = ReadAction(element);
      // The action has been read in full by now, so that a fault in a disabled one still stops the
      // loading. Once left out here it is missing from the next saving too: whoever means to save
      // the package again has to ask for the disabled ones.
      if (includeDisabled || action->Enabled) FPackage.Actions.push_back(std::move(action));
    }
    for (const TXmlNode& element : root.Elements("propertyset")) FPackage.PropertySets.push_back(ReadPropertySet(element));
    if (const TXmlNode options = root.Child("options")) ReadOptions(options);
  }

  void ReadCommonScript(const std::string& language, const std::string& text) {
    // An empty text adds no entry and doesn't wipe out an earlier one. The lower case makes
    // "VBScript" and "vbscript" one key.
    if (!text.empty()) FPackage.CommonScripts[Text::Lower(language)] = text;
  }

  std::shared_ptr<TMwUserActionDef> ReadAction(const TXmlNode& element) {
    auto action = std::make_shared<TMwUserActionDef>();
    FLine = element.Line();
    action->ActionName = AttributeOf(element, "name");
    action->Category = AttributeOf(element, "category", "Custom");
    action->CodePage = NumberOf(element, "codepage", 1);
    action->SearchKeyWords = AttributeOf(element, "searchkeywords");
    action->Enabled = FlagOf(element, "typeenabled", true);
    action->AutoIncVer = FlagOf(element, "autoincver");
    Set(element, "id", action->ActionID);
    Set(element, "serialize-as", action->SerializeAs);
    // An empty name is not tested. This name is stored as it is, so both arguments are the same,
    // unlike those for a property.
    if (!action->SerializeAs.empty()) CheckName(action->SerializeAs, action->SerializeAs);
    Set(element, "progid", action->ProgID);
    Set(element, "assembly", action->Assembly);
    Set(element, "language", action->ScriptLanguage);
    Set(element, "uilanguage", action->UIScriptLanguage);
    Set(element, "propertypagefactory", action->PropertyPageFactory);
    Set(element, "descriptionformat", action->DescriptionFormat);
    if (element.HasAttribute("base")) action->BaseType = MwUserActionStringToBaseType(element.Attribute("base"));
    if (element.HasAttribute("type")) action->ActionImplType = MwUserActionStringToType(element.Attribute("type"));
    // Has to follow the reading of the type. The attribute itself is asked for, and not whether
    // ScriptLanguage is empty, because the definition may come with a default language.
    if (action->ActionImplType == TMwUserActionImplType::atRuntimeScript && !element.HasAttribute("language"))
      action->ScriptLanguage = "PowerShell";
    action->ActionDescription = TextOf(element, "description");
    // The bitmap is the one text that is not unescaped; WriteAction and WriteOptions add it
    // without escaping to match.
    action->IconString = CDataOf(element.Child("bitmap"));
    action->ActionVersion = NumberOf(element, "version");
    action->Author = AttributeOf(element, "author");
    action->Copyright = AttributeOf(element, "copyright");
    action->QuickHelpFilename = AttributeOf(element, "quickhelpfilename");
    action->HelpTopicID = NumberOf(element, "helptopicid");
    action->Properties = ReadProperties(element);
    for (const TXmlNode& event : element.Child("events").Elements("event")) action->Events.push_back(ReadEvent(event));
    for (const TXmlNode& page : element.Child("propertypages").Elements("propertypage")) {
      // The presence of the attribute decides, not its value: sharedpageproxy="False" makes a
      // proxy as well.
      action->PropertyPages.push_back(ReadPage(page, page.HasAttribute("sharedpageproxy") ? TPage::SharedPageProxy : TPage::OfAction));
    }
    std::vector<TMwUserScriptDef> scripts;
    for (const TXmlNode& script : element.Child("scripts").Elements("script")) scripts.push_back(ReadScript(script));
    // The pages, properties and scripts have moved FLine on. Setting it back makes an exception
    // from SetScripts name the line of the action.
    FLine = element.Line();
    action->SetScripts(std::move(scripts));
    // Must come after SetScripts, because FindUncalled looks the scripts up in the action and asks
    // for their parameters.
    FindUncalled(*action, element.Child("scripts"));
    return action;
  }

  // `stored`: as a project would hold it.
  void CheckName(const std::string& name, const std::string& stored) {
    // Tests the stored form but shows the plain one: a property "Size" is tested as "as.Size", and
    // a warning would name "Size". The name is kept either way, so the package still loads.
    if (IsNameForText(stored)) return;
    FPackage.Warnings.push_back("line " + std::to_string(FLine) + ": a project can't hold the name \"" + name +
                                "\", which must be one word: projects that use it can't be saved");
  }

  // Each script that an action of scripts calls has parameters.
  void FindUncalled(const TMwUserActionDef& action, const TXmlNode& scripts) {
    // The names of the scripts that do get called, from which the warning at the end offers a
    // guess for a name typed wrong.
    std::vector<std::string> called;
    for (const TMwUserScriptDef& script : action.Scripts) {
      if (!script.Params.empty()) called.push_back(script.Name);
    }
    for (const TXmlNode& element : scripts.Elements("script")) {
      const TMwUserScriptDef* script = action.FindScript(element.Attribute("name"));
      const std::string line = "line " + std::to_string(element.Line()) + ": \"" + action.ActionName + "\" ";
      if (!action.IsScripted() && !script->Params.empty() && !Text::IsBlank(script->Script)) {
        FPackage.Warnings.push_back(line + "never runs its scripts, since its type is " +
                                    MwUserActionTypeToString[size_t(action.ActionImplType)] + ": one that does has type=\"Script\"");
        // The fault lies in the type of the action and not in one script, so one warning is enough
        // for all its scripts.
        return;
      }
      // What gets past this line is a function or procedure of a scripted action that has no
      // parameters. A stand-alone script may do without them.
      if (!action.IsScripted() || script->ScriptType == TMwScriptType::stStandalone || !script->Params.empty()) continue;
      FPackage.Warnings.push_back(line + "never runs a script" + QuotedWithGuess(script->Name, called));
    }
  }

  std::vector<PropertyDefinition> ReadProperties(const TXmlNode& parent) {
    std::vector<PropertyDefinition> properties;
    for (const TXmlNode& element : parent.Child("properties").Elements("property")) {
      // The reference holds until the next emplace_back moves the elements, so it must not be kept
      // beyond this round of the loop.
      PropertyDefinition& property = properties.emplace_back();
      FLine = element.Line();
      property.Name = AttributeOf(element, "name");
      CheckName(property.Name, "as." + property.Name);
      if (element.HasAttribute("type")) property.PropertyType = MwUserPropertyStringToType(element.Attribute("type"));
      property.Description = TextOf(element, "description");
      property.DefaultValue = TextOf(element, "defaultvalue");
      property.Category = TextOf(element, "category");
      property.Alias = TextOf(element, "alias");
      property.IsRequired = FlagOf(element, "required");
      property.IsEncrypted = FlagOf(element, "encrypted");
      property.IsHidden = FlagOf(element, "ishidden");
      property.IsDesignTimeReadOnly = FlagOf(element, "isdesigntimereadonly");
      // Other types than strings get subtype 0 whatever the file says, in line with
      // WriteProperties, which writes no subtype for them.
      const int subtype = property.PropertyType == TMwUserActionPropertyType::ptString ? NumberOf(element, "stringsubtype") : 0;
      // The range is tested before the cast, so that the enum never gets a value without a name. A
      // number outside it, such as -1, is passed over and the default stays.
      if (subtype >= 0 && subtype <= int(TMwStringPropertySubtype::stMwVariable))
        property.StringPropertySubType = TMwStringPropertySubtype(subtype);
      // Relies on the subtype set just above. The filter is read for file paths only, and
      // WriteProperties writes it under the same condition.
      if (property.StringPropertySubType == TMwStringPropertySubtype::stFilePath) property.FileFilter = TextOf(element, "filefilter");
    }
    return properties;
  }

  TMwUserActionEventDef ReadEvent(const TXmlNode& element) {
    TMwUserActionEventDef event{AttributeOf(element, "name"), TextOf(element, "description"), {}};
    for (const TXmlNode& parameter : element.Elements("parameter")) {
      FLine = parameter.Line();
      // A parameter that lacks its name or its type is left out, and the others are still read.
      if (!parameter.HasAttribute("name") || !parameter.HasAttribute("type")) continue;
      const std::string name = AttributeOf(parameter, "name");
      if (std::ranges::any_of(event.Parameters, [&](const auto& p) { return Text::Same(p.Name, name); })) {
        throw Exception("Parameter : " + name + " - already exists!");
      }
      event.Parameters.push_back({name, MwUserEventStringToType(parameter.Attribute("type"))});
    }
    return event;
  }

  TMwUserScriptDef ReadScript(const TXmlNode& element) {
    FLine = element.Line();
    TMwUserScriptDef script{element.Attribute("name"), TextOf(element, "scriptcode"), {}};
    const std::string type = element.Attribute("scripttype");
    const auto number = TryStrToInt(type, false);
    // Stricter than the other numbers: a type that is no number or out of range stops the loading,
    // since it decides how the script is treated. 2 passes and 3 throws.
    if (!number || *number < 0 || *number > int(TMwScriptType::stStandalone)) {
      throw Exception("\"" + type + "\" is no script type of \"" + script.Name +
                      "\": 0 is a function, 1 a procedure, 2 a stand-alone script");
    }
    script.ScriptType = TMwScriptType(*number);
    return script;
  }

  TPage ReadPage(const TXmlNode& element, TPage::TKind kind) {
    TPage page(kind);
    page.Name = AttributeOf(element, "name");
    // A proxy is no more than the name of a shared page, so the rest of the element is not read.
    // WritePage stops at the same point.
    if (kind == TPage::SharedPageProxy) return page;
    // A page of an action takes no language from the file; shared pages and option pages do.
    // WritePage must keep to the same rule.
    if (kind != TPage::OfAction) Set(element, "language", page.ScriptLanguage);
    // Keeps the whole element as XML text, with "controls" as its root, which WritePage parses
    // again when it saves.
    if (const TXmlNode controls = element.Child("controls")) page.ControlsXMLSource = controls.Xml();
    for (const TXmlNode& event : element.Child("controlevents").Elements("controlevent")) {
      TStrings parameters;
      parameters.SetCommaText(event.Attribute("parameters"));
      page.ControlEvents.push_back(
          {event.Attribute("name"), event.Attribute("controlname"), TextOf(event, "scriptcode"), parameters.Lines()});
    }
    // A new page already has the names of its three scripts, and the file's scripts are matched
    // against these. One with another name is not taken over, and of two with the same name the
    // later wins.
    for (TMwUserScriptDef* script : {&page.ReadDataScript, &page.WriteDataScript, &page.ValidateScript}) {
      for (const TXmlNode& code : element.Child("scripts").Elements("script")) {
        if (code.Attribute("name") == script->Name) script->Script = TextOf(code, "scriptcode");
      }
    }
    return page;
  }

  TMwUserPropertySetDef ReadPropertySet(const TXmlNode& element) {
    TMwUserPropertySetDef set;
    if (element.HasAttribute("typename")) set.TypeName = AttributeOf(element, "typename");
    Set(element, "id", set.ID);
    set.Description = TextOf(element, "description");
    set.Properties = ReadProperties(element);
    for (const PropertyDefinition& property : set.Properties) {
      if (!property.IsEncrypted) continue;
      FPackage.Warnings.push_back("line " + std::to_string(element.Line()) + ": projects hold the values of property sets as they are: \"" +
                                  property.Name + "\" is no secret");
    }
    return set;
  }

  void ReadOptions(const TXmlNode& element) {
    TMwUserOptionsDef& options = FPackage.Options;
    FLine = element.Line();
    options.IconString = CDataOf(element.Child("bitmap"));
    Set(element, "title", options.OptionTitle);
    Set(element, "guid", options.OptionGUID);
    Set(element, "category", options.Category);
    Set(element, "optionkeyname", options.OptionsKeyName);
    options.SearchKeyWords = AttributeOf(element, "searchkeywords");
    // NumberOf would turn a text that is no number into 0; here it throws, and an absent attribute
    // leaves the default.
    if (const std::string topic = element.Attribute("framehelptopic"); element.HasAttribute("framehelptopic")) {
      const auto number = TryStrToInt(topic, false);
      if (!number) throw Exception("'" + topic + "' is not a valid integer value");
      options.OptionsFrameHelpTopic = int(*number);
    }
    // Only the exact text "USER" means the user's options. Anything else, an absent attribute
    // included, means those of the machine.
    options.OptionsLocation = element.Attribute("optionslocation") == "USER" ? TMwOptionType::ktUser : TMwOptionType::ktMachine;
    for (PropertyDefinition& property : ReadProperties(element)) options.Properties.push_back(std::move(property));
    for (const TXmlNode& page : element.Child("optionpages").Elements("propertypage"))
      options.OptionPages.push_back(ReadPage(page, TPage::OfOptions));
  }

  // Held by reference and filled as the reading goes on, so that after an exception the package
  // holds what was read up to then. Such a package should be thrown away.
  TMwUserActionPackageDef& FPackage;
  // The line for exceptions and for the warnings of CheckName. It is a note that the methods
  // update by hand, so a new one that can throw has to set it first, or the message names the
  // element before.
  int FLine = 1;
};

// ---- Writing ---------------------------------------------------------------------------------------------------------------------------

void Put(TXmlNode element, std::string_view name, const std::string& value) { element.SetAttribute(name, EscapeForXML(value, true)); }
void PutText(TXmlNode parent, std::string_view name, const std::string& value) {
  // An empty text writes no element, and TextOf reads an absent element as empty, so nothing is
  // lost.
  if (!value.empty()) parent.AddElement(name).AddCData(EscapeForXML(value, true));
}

// Rebuilds a node and all below it in another document. Names and values go over as they are,
// without the additional escaping of Put, because the controls were not unescaped when they were
// read. Kinds other than text, CDATA, comment and element are dropped.
void CopyInto(TXmlNode parent, const TXmlNode& source) {
  switch (source.Kind()) {
    case TXmlKind::Text: parent.AddText(source.Value()); return;
    case TXmlKind::CData: parent.AddCData(source.Value()); return;
    case TXmlKind::Comment: parent.AddComment(source.Value()); return;
    case TXmlKind::Element: break;
    default: return;
  }
  TXmlNode copy = parent.AddElement(source.Name());
  for (const auto& [name, value] : source.Attributes()) copy.SetAttribute(name, value);
  for (const TXmlNode& child : source.Children()) CopyInto(copy, child);
}

void WriteProperties(TXmlNode parent, const std::vector<PropertyDefinition>& properties) {
  TXmlNode list = parent.AddElement("properties");
  for (const PropertyDefinition& property : properties) {
    TXmlNode element = list.AddElement("property");
    // Zero stands for no subtype and is not written, so a string subtype left over from a change
    // of type doesn't reach the file.
    const int subtype = property.PropertyType == TMwUserActionPropertyType::ptString ? int(property.StringPropertySubType) : 0;
    Put(element, "name", property.Name);
    // The enum's value is the index into the table of names, here and in WriteAction, so a new
    // value needs its name at the same position.
    element.SetAttribute("type", MwUserActionPropertyTypeToString[size_t(property.PropertyType)]);
    // The flags are written only when they are set, because FlagOf reads an absent one as false.
    if (property.IsRequired) element.SetAttribute("required", "True");
    if (property.IsEncrypted) element.SetAttribute("encrypted", "True");
    if (subtype != 0) element.SetAttribute("stringsubtype", std::to_string(subtype));
    if (property.IsHidden) element.SetAttribute("ishidden", "True");
    if (property.IsDesignTimeReadOnly) element.SetAttribute("isdesigntimereadonly", "True");
    if (subtype == int(TMwStringPropertySubtype::stFilePath)) PutText(element, "filefilter", property.FileFilter);
    PutText(element, "description", property.Description);
    PutText(element, "defaultvalue", property.DefaultValue);
    PutText(element, "category", property.Category);
    PutText(element, "alias", property.Alias);
  }
}

void WriteScript(TXmlNode parent, const TMwUserScriptDef& script) {
  TXmlNode element = parent.AddElement("script");
  element.SetAttribute("name", script.Name);
  element.SetAttribute("scripttype", std::to_string(int(script.ScriptType)));
  PutText(element, "scriptcode", script.Script);
}

void WritePage(TXmlNode parent, const TPage& page) {
  TXmlNode element = parent.AddElement("propertypage");
  Put(element, "name", page.Name);
  if (page.Kind == TPage::SharedPageProxy) return element.SetAttribute("sharedpageproxy", "True");
  if (page.Kind != TPage::OfAction) element.SetAttribute("language", page.ScriptLanguage);
  // The page holds its controls as text, so they are parsed into a document of their own and then
  // copied into this one.
  CopyInto(element, TXmlDocument::FromText(page.ControlsXMLSource).Root());
  if (!page.ControlEvents.empty()) {
    TXmlNode events = element.AddElement("controlevents");
    for (const TMwUserActionControlEventDef& event : page.ControlEvents) {
      TXmlNode child = events.AddElement("controlevent");
      child.SetAttribute("name", event.Name);
      child.SetAttribute("controlname", event.ControlName);
      child.SetAttribute("parameters", TStrings(event.Parameters).GetCommaText());
      PutText(child, "scriptcode", event.Script);
    }
  }
  TXmlNode scripts = element.AddElement("scripts");
  // All three are written, even when they are empty, and then without a "scriptcode". Their names
  // are what ReadPage finds them by.
  for (const TMwUserScriptDef* script : {&page.ReadDataScript, &page.WriteDataScript, &page.ValidateScript}) WriteScript(scripts, *script);
}

void WriteAction(TXmlNode parent, TMwUserActionDef& action) {
  // Changes the action itself and not just the file: an action without scripts takes over the
  // language of its pages, which the "language" attribute below then repeats.
  if (!action.IsScripted()) action.ScriptLanguage = action.GetUIScriptLanguage();
  TXmlNode element = parent.AddElement("action");
  Put(element, "name", action.ActionName);
  Put(element, "category", action.Category);
  element.SetAttribute("id", action.ActionID);
  element.SetAttribute("serialize-as", action.SerializeAs);
  element.SetAttribute("progid", action.ProgID);
  // Written as -1 or 0, while "autoincver" has True or False; ReadAction takes both through
  // FlagOf.
  element.SetAttribute("typeenabled", action.Enabled ? "-1" : "0");
  Put(element, "searchkeywords", action.SearchKeyWords);
  // 1 is what ReadAction assumes without the attribute, so the two numbers must change together.
  if (action.CodePage != 1) element.SetAttribute("codepage", std::to_string(action.CodePage));
  if (!action.PropertyPageFactory.empty()) element.SetAttribute("propertypagefactory", action.PropertyPageFactory);
  if (!action.Assembly.empty()) element.SetAttribute("assembly", action.Assembly);
  element.SetAttribute("descriptionformat", action.DescriptionFormat);
  element.SetAttribute("type", MwUserActionTypeToString[size_t(action.ActionImplType)]);
  element.SetAttribute("base", MwUserActionBaseTypeToString[size_t(action.BaseType)]);
  element.SetAttribute("version", std::to_string(action.ActionVersion));
  Put(element, "author", action.Author);
  Put(element, "copyright", action.Copyright);
  element.SetAttribute("autoincver", action.AutoIncVer ? "True" : "False");
  element.SetAttribute("language", action.ScriptLanguage);
  element.SetAttribute("uilanguage", action.GetUIScriptLanguage());
  Put(element, "quickhelpfilename", action.QuickHelpFilename);
  element.SetAttribute("helptopicid", std::to_string(action.HelpTopicID));
  PutText(element, "description", action.ActionDescription);
  if (!action.IconString.empty()) element.AddElement("bitmap").AddCData(action.IconString);
  WriteProperties(element, action.Properties);
  TXmlNode events = element.AddElement("events");
  for (const TMwUserActionEventDef& event : action.Events) {
    TXmlNode child = events.AddElement("event");
    Put(child, "name", event.Name);
    PutText(child, "description", event.EventDescription);
    for (const TMwUserActionScriptParamDef& parameter : event.Parameters) {
      TXmlNode node = child.AddElement("parameter");
      Put(node, "name", parameter.Name);
      node.SetAttribute("type", MwEventParamTypeToString[size_t(parameter.ParamType)]);
    }
  }
  TXmlNode pages = element.AddElement("propertypages");
  for (const TPage& page : action.PropertyPages) WritePage(pages, page);
  // Leaves early when there are no scripts, so anything new that is written for each action
  // belongs above this line.
  if (action.Scripts.empty()) return;
  TXmlNode scripts = element.AddElement("scripts");
  for (const TMwUserScriptDef& script : action.Scripts) WriteScript(scripts, script);
}

void WriteOptions(TXmlNode parent, const TMwUserOptionsDef& options) {
  TXmlNode element = parent.AddElement("options");
  if (!options.IconString.empty()) element.AddElement("bitmap").AddCData(options.IconString);
  element.SetAttribute("title", options.OptionTitle);
  element.SetAttribute("guid", options.OptionGUID);
  element.SetAttribute("category", options.Category);
  element.SetAttribute("optionkeyname", options.OptionsKeyName);
  element.SetAttribute("framehelptopic", std::to_string(options.OptionsFrameHelpTopic));
  element.SetAttribute("optionslocation", options.OptionsLocation == TMwOptionType::ktUser ? "USER" : "MACHINE");
  Put(element, "searchkeywords", options.SearchKeyWords);
  if (!options.Properties.empty()) WriteProperties(element, options.Properties);
  // The same early end as in WriteAction: further parts of the options must be written before it.
  if (options.OptionPages.empty()) return;
  TXmlNode pages = element.AddElement("optionpages");
  for (const TPage& page : options.OptionPages) WritePage(pages, page);
}

// Counts the versions up: each saving is one.
TXmlDocument WritePackage(TMwUserActionPackageDef& package, bool newIDs) {
  TXmlDocument document;
  TXmlNode root = document.SetRoot("mwactionpackage");
  Put(root, "name", package.Name);
  Put(root, "author", package.Author);
  Put(root, "copyright", package.Copyright);
  root.SetAttribute("mwversion", std::to_string(package.PackageVersion));
  PutText(root, "description", package.Description);
  if (!package.CommonScripts.empty()) {
    TXmlNode scripts = root.AddElement("CommonScript");
    for (const auto& [language, text] : package.CommonScripts) {
      TXmlNode script = scripts.AddElement("Script");
      script.SetAttribute("Language", Text::Lower(language));
      script.AddCData(EscapeForXML(text, true));
    }
  }
  PutText(root, "AssociatedBPL", package.AssociatedBPL);
  TXmlNode pages = root.AddElement("propertypages");
  for (const TPage& page : package.PropertyPages) WritePage(pages, page);
  for (const auto& action : package.Actions) {
    // Has to come before WriteAction, which writes the number. It changes the package in memory as
    // well: version 4 goes into the file as 5 and stays 5 afterwards, so a second saving writes 6.
    // SaveToBytes and an export count in the same way.
    if (action->AutoIncVer) ++action->ActionVersion;
    // The new ID replaces the one in memory too, so that package and file agree after the saving.
    if (newIDs) action->ActionID = NewGUIDString();
    WriteAction(root, *action);
  }
  for (const TMwUserPropertySetDef& set : package.PropertySets) {
    TXmlNode element = root.AddElement("propertyset");
    Put(element, "typename", set.TypeName);
    element.SetAttribute("id", set.ID);
    PutText(element, "description", set.Description);
    WriteProperties(element, set.Properties);
  }
  // Written even when the package has no options, so a saved file has this element and the next
  // loading goes through ReadOptions.
  WriteOptions(root, package.Options);
  return document;
}

}  // namespace

// ---- The package -----------------------------------------------------------------------------------------------------------------------

static bool Load(TMwUserActionPackageDef& package, const std::string& bytes, std::string& error, bool checkVersion, bool includeDisabled,
                 const std::string* password = nullptr) {
  TXmlDocument document;
  // Only the parsing is guarded: broken XML becomes an error text and false, while a bad value
  // found by the reader leaves as an exception. Callers have to deal with both.
  try {
    document = TXmlDocument::FromBytes(bytes);
  } catch (const EXmlError& e) {
    error = e.what();
    return false;
  }
  const TXmlNode root = document.Root();
  const std::string stored = root.Attribute("Password");
  // Compared before the reader starts, so that a wrong password leaves the package untouched. A
  // null pointer means that the caller has no password to compare.
  if (password && root.HasAttribute("Password") && !TCryptoUtils::IsPassword(*password, stored)) return error = "Incorrect password", false;
  return TPackageReader(package).Read(root, error, checkVersion, includeDisabled);
}

bool TMwUserActionPackageDef::LoadFromXMLFile(const std::string& fileName, std::string& error, bool checkVersion, bool includeDisabled) {
  error.clear();
  // A file that isn't there counts as success: nothing is read, and the package and its FileName
  // stay as they were.
  if (!TPathUtils::FileExists(fileName)) return true;
  if (!Load(*this, ReadFile(fileName), error, checkVersion, includeDisabled)) return false;
  // Set only after a complete loading, so that a failed one doesn't tie the package to that file.
  FileName = fileName;
  return true;
}

bool TMwUserActionPackageDef::LoadFromFile(const std::string& fileName, std::string& error) {
  error.clear();
  // Cleared first, so that a failed loading leaves no old name behind. With a plain XML file, a
  // true result and a FileName that is still empty mean that the file didn't exist.
  FileName.clear();
  if (!Text::EndsWith(fileName, ".pkgx")) return LoadFromXMLFile(fileName, error, true, false);
  if (!Load(*this, DecryptActionPackage(ReadFile(fileName)), error, true, false)) return false;
  Warnings.clear();  // nobody can mend them there
  FileName = fileName;
  return true;
}

bool TMwUserActionPackageDef::LoadFromBytes(const std::string& bytes, std::string& error, const std::string& password,
                                            const std::string& fileName) {
  error.clear();
  if (!Load(*this, bytes, error, true, false, &password)) return false;
  // The name is only noted, for whoever needs the package's folder later; the bytes come from the
  // caller.
  FileName = fileName;
  return true;
}

// The result can only be true: a failure shows itself as an exception, and FileName then keeps its
// old value.
bool TMwUserActionPackageDef::SaveToFile(const std::string& fileName, bool newIDs) {
  SaveFile(fileName, WritePackage(*this, newIDs).ToBytes(true, "UTF-8"));
  FileName = fileName;
  return true;
}

std::string TMwUserActionPackageDef::SaveToBytes(const std::string& password) {
  TXmlDocument document = WritePackage(*this, false);
  // The root gets a hash and not the password itself, and Load compares against that. An empty
  // password adds no attribute, so Load has nothing to compare.
  if (!password.empty()) document.Root().SetAttribute("Password", TCryptoUtils::HashPassword(password));
  return document.ToBytes(true, "UTF-8");
}

void ExportActionPackage(TMwUserActionPackageDef& package, const std::string& password, const std::string& fileName) {
  // Must come before SaveToBytes, which raises the versions: a refused export then leaves the
  // package as it was.
  if (FileOps::IsReadOnly(fileName)) throw Exception("Cannot overwrite read only file!");
  // DecryptActionPackage undoes this step and must use the same key text. The package's FileName
  // stays, since the export is a copy and not its own file.
  SaveFile(fileName, TCryptoUtils::EncryptBytes(package.SaveToBytes(password), TCryptoUtils::KeyText("ActionPackage")));
}

std::string DecryptActionPackage(const std::string& bytes) {
  return TCryptoUtils::DecryptBytes(bytes, TCryptoUtils::KeyText("ActionPackage"));
}

}  // namespace Brantex
