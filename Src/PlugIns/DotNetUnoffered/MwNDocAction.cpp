/*
 * Builds the command line of the NDoc console in one of three modes: from a project file, from a
 * list of assemblies, or from a folder to search. A table describes the documenters; it gives the
 * tool's name for each, the list on the action that holds its properties, and the names that
 * belong in that list. Init and Loaded fill the lists with these names, and GetCommandLine later
 * passes on the ones that got a value. The table is indexed by the Documenter property less one,
 * so its order is tied to that enumeration.
 */
#include "PlugIns/DotNetUnoffered/MwNDocAction.h"

#include "Core/Actions/Helpers.h"
#include "Core/Actions/Validation.h"
#include "Core/Options/Service.h"
#include "Core/Utils/Path.h"
#include "PlugIns/DotNetFrameWork/ToolArguments.h"

namespace Brantex {
namespace {

// Properties that every documenter has.
constexpr const char* kCommonNames =
    "ShowMissingSummaries ShowMissingRemarks ShowMissingParams ShowMissingReturns ShowMissingValues DocumentInternals DocumentProtected "
    "DocumentPrivates DocumentProtectedInternalAsProtected DocumentEmptyNamespaces CopyrightText CopyrightHref "
    "SkipNamespacesWithoutSummaries UseNamespaceDocSummaries AutoPropertyBackerSummaries AutoDocumentConstructors DocumentAttributes "
    "ShowTypeIdInAttributes DocumentedAttributes EditorBrowsableFilter UseNDocXmlFile";

// One documenter the tool knows. A new one needs an enumerator and a row at matching positions, a
// list on the action, and an entry for that list in Class.
struct TDocumenterRow {
  const char* Name;  // for the tool
  // Points to a member and not to an object, so one constant table serves all actions; it is
  // applied with this->*.
  std::shared_ptr<TStrings> TMwNDocAction::*Properties;
  // Names are parted by blanks. Adjacent literals are joined without one, so each piece but the
  // last has to end in a blank, or two names would melt into one.
  const char* OwnNames;
};

// In the order of TDocumenter, after the first.
const TDocumenterRow kDocumenters[] = {
    {"HtmlHelp2", &TMwNDocAction::HtmlHelp2Props,
     "CharacterSet LangID DeleteCHM AugmentXmlDataIslands RegisterTitleWithNamespace ParentCollectionNamespace "
     "RegisterTitleAsCollection OutputDirectory HtmlHelpName IncludeFavorites Title SplitTOCs DefaulTOC IncludeHierarchy "
     "ShowVisualBasic RootPageContainsNamespaces SortTOCByNamespace OutputTarget HeaderHtml FooterHtml FilesToInclude "
     "LinkToSdkDocVersion IncludeAssemblyVersion ReferencesPath GetExternalSummaries"},
    {"JavaDoc", &TMwNDocAction::JavaDocProps,
     "OutputDirectory HtmlHelpName IncludeFavorites Title SplitTOCs DefaulTOC IncludeHierarchy ShowVisualBasic "
     "RootPageContainsNamespaces SortTOCByNamespace OutputTarget HeaderHtml FooterHtml FilesToInclude LinkToSdkDocVersion "
     "IncludeAssemblyVersion ReferencesPath GetExternalSummaries DocumentInheritedMembers DocumentInheritedFrameworkMembers "
     "DocumentExplicitInterfaceImplementations DocumentSealedProtected FeedbackEmailAddress Preliminary SdkDocVersion SdkDocLanguage "
     "DocumentInheritedAttributes IncludeDefaultThreadSafety StaticMembersDefaultToSafe InstanceMembersDefaultToSafe CleanIntermediates"},
    {"LaTeX", &TMwNDocAction::LaTeXProps,
     "Title OutputDirectory IncludeAssemblyVersion ReferencesPath GetExternalSummaries TextFileFullName TexFileBaseName LatexCompiler "
     "TexFileFullPath DocumentInheritedMembers DocumentInheritedFrameworkMembers DocumentExplicitInterfaceImplementations "
     "DocumentSealedProtected AssemblyVersionInfo FeedbackEmailAddress Preliminary SdkDocVersion SdkDocLanguage "
     "DocumentInheritedAttributes IncludeDefaultThreadSafety StaticMembersDefaultToSafe InstanceMembersDefaultToSafe CleanIntermediates"},
    {"LinearHtml", &TMwNDocAction::LinearHtmlProps,
     "IncludeTypeMemberDetails OutputDirectory MethodParametersInTable TypeIncludeRegexp NamespaceExcludeRegexp Title IncludeHierarchy "
     "SortTOCByNamespace HeaderHtml FooterHtml FilesToInclude IncludeAssemblyVersion ReferencesPath GetExternalSummaries "
     "DocumentExplicitInterfaceImplementations DocumentSealedProtected AssemblyVersionInfo SdkDocVersion SdkDocLanguage "
     "DocumentInheritedAttributes IncludeDefaultThreadSafety StaticMembersDefaultToSafe InstanceMembersDefaultToSafe CleanIntermediates"},
    {"MSDN", &TMwNDocAction::MSDNProps,
     "OutputDirectory TextFileFullName TexFileBaseName LatexCompiler TexFileFullPath IncludeAssemblyVersion ReferencesPath "
     "GetExternalSummaries HtmlHelpName Title ShowVisualBasic OutputTarget SdkLinksOnWeb IncludeFavorites RootPageTOCName "
     "RootPageFileName RootPageContainsNamespaces BinaryTOC HeaderHtml FooterHtml FilesToInclude AdditionalContentResourceDirectory "
     "ExtensibilityStylesheet LangID DocumentInheritedMembers DocumentInheritedFrameworkMembers "
     "DocumentExplicitInterfaceImplementations DocumentSealedProtected AssemblyVersionInfo FeedbackEmailAddress Preliminary "
     "SdkDocVersion SdkDocLanguage DocumentInheritedAttributes IncludeDefaultThreadSafety StaticMembersDefaultToSafe "
     "InstanceMembersDefaultToSafe CleanIntermediates"},
    {"MSDN_2003", &TMwNDocAction::MSDN2003Props,
     "OutputDirectory HtmlHelpName Title OutputTarget SdkLinksOnWeb IncludeFavorites RootPageTOCName RootPageFileName "
     "RootPageContainsNamespaces BinaryTOC HeaderHtml FooterHtml FilesToInclude AdditionalContentResourceDirectory "
     "ExtensibilityStylesheet LangID DocumentInheritedMembers DocumentInheritedFrameworkMembers "
     "DocumentExplicitInterfaceImplementations DocumentSealedProtected AssemblyVersionInfo FeedbackEmailAddress Preliminary "
     "SdkDocVersion SdkDocLanguage DocumentInheritedAttributes IncludeDefaultThreadSafety StaticMembersDefaultToSafe "
     "InstanceMembersDefaultToSafe CleanIntermediates"},
    {"XML", &TMwNDocAction::XMLProps,
     "OutputFile IncludeAssemblyVersion ReferencesPath GetExternalSummaries DocumentInheritedMembers DocumentInheritedFrameworkMembers "
     "DocumentExplicitInterfaceImplementations DocumentSealedProtected AssemblyVersionInfo FeedbackEmailAddress Preliminary "
     "SdkDocVersion SdkDocLanguage DocumentInheritedAttributes IncludeDefaultThreadSafety StaticMembersDefaultToSafe "
     "InstanceMembersDefaultToSafe CleanIntermediates"},
    {"VS.NET_2003", &TMwNDocAction::VSDotNet2003Props,
     "OutputDirectory HtmlHelpName Title IncludeHierarchy RegisterTitleWithNamespace CollectionNamespace RegisterTitleAsCollection "
     "GenerateCollectionFiles PlugInNamespace CollectionTOCStyle LinkToSdkDocVersion CharacterSet LangID BuildSeparateIndexFile "
     "DocSetList Version CreateFullTextIndex IncludeDefaultStopWordList UseHelpNamespaceMappingFile HeaderHtml FooterHtml "
     "OmitSyntaxSection IntroductionPage AboutPageInfo EmptyIndexTermPage NavFailPage AboutPageIconPage "
     "AdditionalContentResourceDirectory ExtensibilityStylesheet DocumentExplicitInterfaceImplementations DocumentSealedProtected "
     "IncludeAssemblyVersion ReferencesPath FeedbackEmailAddress GetExternalSummaries Preliminary CleanIntermediates "
     "InheritPlatformSupport DefaultOSSupport SupportCompactFrameworkByDefault SupportMONOFrameworkByDefault AdditionalFrameworkList "
     "AdditionalOSList AssemblyVersionInfo DocumentInheritedAttributes DocumentInheritedFrameworkMembers DocumentInheritedMembers "
     "IncludeDefaultThreadSafety InstanceMembersDefaultToSafe SdkDocLanguage SdkDocVersion StaticMembersDefaultToSafe"},
};

}  // namespace

// clang-format off
const TClass& TMwNDocOptions::Class() {
  static const TClass& info = Describe<TMwNDocOptions, TMwOptionsObject>("TMwNDocOptions")
      .Published<&TMwNDocOptions::NDocLocation>("NDocLocation")
      .Published<&TMwNDocOptions::NDoc13Location>("NDoc13Location")
      .Published<&TMwNDocOptions::DefaultVersion>("DefaultVersion");
  return info;
}
// clang-format on

void TMwNDocAction::Init() {
  TMwExecuteAbstractAction::Init();
  // Gives a new action its full set of names, so that they can be seen and filled in.
  AddPropertyNames();
}

void TMwNDocAction::Loaded() {
  TMwExecuteAbstractAction::Loaded();
  // Fills the lists once more, for names that are missing by now. Names already there are skipped,
  // so the second pass makes no duplicates.
  AddPropertyNames();
}

// Brings the list of each documenter up to date, not just the chosen one's, so a later change of
// Documenter finds its names in place.
void TMwNDocAction::AddPropertyNames() {
  for (const TDocumenterRow& documenter : kDocumenters) {
    TStrings& list = *(this->*documenter.Properties);
    // The blank between the two parts is needed, as the common names don't end in one.
    for (const std::string& name : Text::Split(std::string(kCommonNames) + " " + documenter.OwnNames, ' ')) {
      // Adds only what is missing, with an empty value. An entry "Title=My Library" keeps its
      // value and gets no second "Title=" beside it.
      if (list.IndexOfName(name) < 0) list.Add(name + "=");
    }
  }
}

// Shows the input that the current mode works from; for a list of assemblies that is their number,
// as the names could be long.
std::string TMwNDocAction::GetFormattedDescription() {
  switch (NDocMode) {
    case TNDocMode::ndocUseProjectFile: return GetActionName() + " [ Project File: " + ProjectFile + " ]";
    case TNDocMode::ndocAssemblies: return GetActionName() + " [ Assemblies: " + std::to_string(Assemblies->Count()) + " ]";
    default: return GetActionName() + " [ Search Dir: " + FindDirectory + " ]";
  }
}

bool TMwNDocAction::Validate(TMwActionValidationError& error) {
  // Kept aside so that a missing program and a missing input are both reported: Require runs first
  // in each case and hasProgram is joined on afterwards.
  const bool hasProgram = !GetExecutable().empty();
  if (!hasProgram) error.AddError("NDoc Options", "Path to NDocConsole.exe not defined", "NDoc");
  // Only the input of the chosen mode is checked, so leftovers or gaps in the other modes'
  // properties don't matter.
  switch (NDocMode) {
    case TNDocMode::ndocUseProjectFile: return Require(error, ProjectFile, "ProjectFile", "Project file has not been set") && hasProgram;
    case TNDocMode::ndocAssemblies:
      return Require(error, Assemblies->GetText(), "Assemblies", "Please specify at least one assembly") && hasProgram;
    default: return Require(error, FindDirectory, "FindDirectory", "Search directory has not been set") && hasProgram;
  }
}

// The action's own NDocVersion decides between the two locations. The result is empty when the
// options aren't found or the location isn't set, and Validate reports either as a missing path.
std::string TMwNDocAction::GetExecutable() {
  const auto options = OptionsService().Find<TMwNDocOptions>();
  if (!options) return {};
  return NDocVersion == TNDocVersion::NDoc12 ? options->NDocLocation : options->NDoc13Location;
}

std::string TMwNDocAction::GetStartingDir(const std::string& exe) {
  TFullPath path;
  if (NDocMode == TNDocMode::ndocUseProjectFile) Expand("Project File", ProjectFile, path, MayBeEmpty);
  if (NDocMode == TNDocMode::ndocFindAssemblies) Expand("Starting Directory", FindDirectory, path, MayBeEmpty);
  // For a list of assemblies neither line above applies, so the path stays empty and the base
  // class chooses the folder, as it does for an empty property.
  return path.empty() ? TMwExecuteAbstractAction::GetStartingDir(exe) : FileOps::FolderOf(path);
}

// ---- The command line ------------------------------------------------------------------------------------------------------------------

bool TMwNDocAction::GetCommandLine(TCommandLine& builder) {
  // The names below end in their own "=", so the builder must not add a separator.
  builder.DefaultValueSeparator = "";
  if (NDocMode == TNDocMode::ndocUseProjectFile) {
    AddDocumenter(builder);
    // With a project file only the documenter's name is passed beside it; the property lists on
    // the action are left out.
    if (!AddFullValues(*this, builder, qtDouble, {{"-project=", ProjectFile, "ProjectFile", true}})) return false;
  } else if (!(NDocMode == TNDocMode::ndocAssemblies ? AddAssemblies(builder) : AddFolder(builder)) || !AddDocumenterProperties(builder)) {
    // Reached when the inputs or the documenter's properties couldn't be added. The inputs go
    // first, and after a failure there the properties aren't tried.
    return false;
  }
  AddSwitches(builder, {{Verbose, "-verbose"}});
  // The summaries file, too, goes only with assemblies or a folder, not with a project file.
  const bool hasSummaries = NDocMode != TNDocMode::ndocUseProjectFile;
  if (hasSummaries && !AddFullValues(*this, builder, qtDouble, {{"-namespacesummaries=", NamespaceSummFile, "Namespace summaries file"}}))
    return false;
  return true;
}

// An assembly may have a file with its documentation behind it.
bool TMwNDocAction::AddAssemblies(TCommandLine& builder) {
  // Ends the run here, since without a single line there is nothing to document.
  if (Assemblies->Empty()) return FailWith(*this, {"No assemblies found"});
  for (const std::string& line : *Assemblies) {
    // Only the first "=" parts assembly and documentation. Without one, find gives npos, and min
    // turns that into the length, so the whole line is the assembly.
    const size_t equals = std::min(line.find('='), line.size());
    TFullPath assembly, documentation;
    if (!Expand("Assembly File", TFileName(line.substr(0, equals)), assembly, MayBeEmpty)) return false;
    // Blank lines, and expressions that come out empty, are passed over without an error.
    if (assembly.empty()) continue;
    // The second min keeps substr within the text: for "A.dll" equals is 5, and starting at 6
    // would throw, whereas starting at 5 gives an empty name.
    if (!Expand("XML Doc File", TFileName(line.substr(std::min(equals + 1, line.size()))), documentation, MayBeEmpty)) return false;
    // "A.dll=A.xml" becomes the one argument "A.dll,A.xml"; without documentation the comma goes
    // as well.
    builder.AddArgument({}, assembly + (documentation.empty() ? "" : "," + documentation), qtDouble);
  }
  return true;
}

bool TMwNDocAction::AddFolder(TCommandLine& builder) {
  TFullPath folder;
  std::string depth;
  if (!Expand("Starting Directory", FindDirectory, folder)) return false;
  if (!Expand("Maximum Depth", MaximumDepth, depth, MayBeEmpty)) return false;
  // The trailing delimiter is taken off because a backslash right before a closing quote is read
  // as escaping it under the usual Windows rules.
  builder.AddArgument("-recurse=", TPathUtils::RemoveTrailingPathDelimiter(folder) + (depth.empty() ? "" : "," + depth), qtDouble);
  return true;
}

void TMwNDocAction::AddDocumenter(TCommandLine& builder) {
  // docDefault has no row in the table, so it must be caught before the index is formed. It adds
  // no switch and leaves the choice to NDoc; the enumerator after it takes row 0 and gives
  // "-documenter=HtmlHelp2".
  if (Documenter != TDocumenter::docDefault)
    builder.AddArgument(std::string("-documenter=") + kDocumenters[int(Documenter) - 1].Name, {}, qtNone);
}

// Names the documenter and then adds the properties from its own list; the lists of the others
// stay unused. Returns false as soon as one entry can't be expanded.
bool TMwNDocAction::AddDocumenterProperties(TCommandLine& builder) {
  AddDocumenter(builder);
  // Without a chosen documenter there is no list to take properties from, which isn't an error.
  // This also keeps the index below from becoming -1.
  if (Documenter == TDocumenter::docDefault) return true;
  const TStrings& properties = *(this->*kDocumenters[int(Documenter) - 1].Properties);
  for (int i = 0; i < properties.Count(); ++i) {
    std::string property;
    // Most names added by AddPropertyNames may stay without a value; leaving them out means NDoc
    // isn't handed empty settings.
    if (properties.GetValueFromIndex(i).empty()) continue;
    // The whole "name=value" entry is expanded in one go, and the caption repeats it so that a
    // failure can be traced to its line.
    if (!Expand("Documenter Property: " + properties[i], properties[i], property, MayBeEmpty)) return false;
    // Passed as a single quoted text, so a value with blanks stays together: "Title=My Library"
    // becomes "-Title=My Library".
    builder.AddArgument({}, "-" + property, qtDouble);
  }
  return true;
}

// clang-format off
const TClass& TMwNDocAction::Class() {
  using T = TMwNDocAction;
  // Each documenter's list is published on its own, so values entered for one remain when another
  // is chosen.
  static const TClass& info = Describe<T, TMwExecuteAbstractAction>("TMwNDocAction")
      .Title("NDoc").HelpPage(-1, "Plugins\\NDoc.html")
      .StoredAs("action.ndoc.execute")
      .Summary("Makes the documentation of .NET assemblies with the NDoc console.")
      .Published<&T::NDocMode>("NDocMode").Default(TNDocMode::ndocUseProjectFile)
      .Published<&T::HtmlHelp2Props>("HtmlHelp2Props")
      .Published<&T::JavaDocProps>("JavaDocProps")
      .Published<&T::VSDotNet2003Props>("VSDotNet2003Props")
      .Published<&T::LaTeXProps>("LaTeXProps")
      .Published<&T::LinearHtmlProps>("LinearHtmlProps")
      .Published<&T::MSDNProps>("MSDNProps")
      .Published<&T::MSDN2003Props>("MSDN2003Props")
      .Published<&T::XMLProps>("XMLProps")
      .Published<&T::Documenter>("Documenter").Default(TDocumenter::docDefault)
      .Published<&T::ProjectFile>("ProjectFile")
      .Published<&T::FindDirectory>("FindDirectory")
      .Published<&T::MaximumDepth>("MaximumDepth")
      .Published<&T::Verbose>("Verbose").Default(false)
      .Published<&T::NamespaceSummFile>("NamespaceSummFile")
      .Published<&T::Assemblies>("Assemblies")
      .Published<&T::NDocVersion>("NDocVersion").Default(TNDocVersion::NDoc12);
  return info;
}

}  // namespace Brantex
