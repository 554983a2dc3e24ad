/*
 * Builds the help page on writing an action as a .NET class, as a list of parts that run from a
 * first example to the interfaces. The fixed texts are raw string constants that tell one
 * continuous example, so names in one recur in the others. HelpOnClasses strings them together and
 * fills in the folders of this installation. AddInterfaces then reads the C# source of the
 * interfaces line by line and appends an object for each type it recognizes, so that this last
 * part of the page follows the source.
 */
#include "Core/Help/HelpOnClasses.h"

#include "Core/Actions/Custom/Service.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/RegularExpressions.h"
#include "Platform/Files.h"

namespace Brantex {
namespace {

// The names here are tied to the other samples: Greet is the progid in kPackage, Name its property
// and as.name in kProject, and TIMES the variable declared there. As times is raised before it is
// handed over, the first Execute sets TIMES to 1 and the second to 2. In this and the other raw
// strings a closing parenthesis directly followed by a double quote would end the text.
constexpr const char* kClass = R"(using Corvane.CustomActions;

public class Greet : ICustomAction {
  int times;  // lasts from one pass of a loop to the next
  public bool CanTerminate { get { return false; } }
  public bool Validate(ICustomActionValidateContext context) {
    if ((string)context.Properties["Name"] != "") return true;
    context.AddError("Name", "Who is greeted?");
    return false;
  }
  public bool Execute(ICustomActionExecuteContext context) {
    context.SendLogMessage("Hello, " + context.ExpandExpression((string)context.Properties["Name"]));
    context.SetVariable("TIMES", ++times);
    return true;
  }
  public void Terminate(ICustomActionExecuteContext context) {}
})";

// The assembly is named without .dll and has to agree with -out:Greeting.dll in the mcs command of
// HelpOnClasses. The serialize-as is what kProject writes as the name of the action. {Name} stays
// as it is, since only kBuiltBySdk has a placeholder replaced.
constexpr const char* kPackage = R"(<mwactionpackage name="Greetings">
  <action name="Greet" category="Greetings" id="{5F0B6C52-7C3B-4B0E-9E55-6B0E2C0B2001}" serialize-as="action.greet"
          type="DotNet" assembly="Greeting" progid="Greet" base="Standard Action" descriptionformat="Greet {Name}">
    <properties>
      <property name="Name" type="string"/>
    </properties>
  </action>
</mwactionpackage>)";

// Only an excerpt, with the attributes of the action left out. kOnSecrets refers to its names:
// Token, the category Tools and the title Greetings, which is also the section of the ini file.
constexpr const char* kSecrets = R"(<mwactionpackage name="Greetings">
  <action ...>
    <properties>
      <property name="Token" type="string" encrypted="True"/>
    </properties>
  </action>
  <options title="Greetings" category="Tools" guid="{5F0B6C52-7C3B-4B0E-9E55-6B0E2C0B2002}" optionslocation="USER">
    <properties>
      <property name="Server" type="string"/>
      <property name="Password" type="string" encrypted="True"/>
    </properties>
  </options>
</mwactionpackage>)";

constexpr const char* kProject = R"(project
begin
  target
  begin
    name = Default
    rootaction
    begin
      action.greet
      begin
        as.name = Ann
      end
    end
  end
  variable
  begin
    name = TIMES
  end
end)";

// {interfaces} is replaced by the full path of the interface assembly when the page is built.
// LangVersion is set because the compiler otherwise takes C# 7.3 for netstandard2.0. Newer syntax
// may still need types which that target lacks, hence the hint at PolySharp on the page.
constexpr const char* kBuiltBySdk = R"(<Project Sdk="Microsoft.NET.Sdk">
  <PropertyGroup>
    <TargetFramework>netstandard2.0</TargetFramework>
    <LangVersion>latest</LangVersion>
  </PropertyGroup>
  <ItemGroup>
    <Reference Include="{interfaces}"/>
    <PackageReference Include="Microsoft.CSharp" Version="4.7.0"/>
  </ItemGroup>
</Project>)";

constexpr const char* kOnSecrets =
    R"(The class gets both in the clear, as context.Properties["Token"] and context.GetOptionsObject("Tools", "Greetings").Properties.Password, and the log shows **** in their place.
"corvane encrypt Build.cvp5 action.greet.token" makes the line for a project. The editor sets options, for optionslocation="MACHINE" those of all users.
Where there is no editor, they stand below a line [Greetings] in ~/.config/Corvane5/Corvane5.ini or /var/lib/Brantex/Corvane5/Corvane5.ini: Server=build, and Password= with what "corvane encrypt Build.cvp5" shows as encryptedvalue.)";

constexpr const char* kRules =
    R"(A property whose type is string, integer, boolean, datetime or double is a string, int, bool, DateTime or double in the class; strings is one text of several lines.
An assembly that is built anew counts from the next run on. What lies beside it the class finds there: other assemblies, libraries written in C, and by AppContext.BaseDirectory its files.
An exception fails the action, and the log says where it came from. What a class prints is in the log, too; what its programs print follows at its end.
Parallel branches use classes at the same time, each action its own object. What is static, all classes of a folder share in a run, but for a branch that has variables with makeenv of its own.
Relative paths begin in the current folder of the run. Its variables with makeenv are in the environment of a class and of the programs that it starts. What a class changes there itself stays for those that follow.
The settings of an action may hold expressions, which ExpandExpression replaces. While a project is only checked, variables that a step sets are still empty there.
Another class is Examples/ActionPackages/Checksums.cs. "corvane actions packages" says what else a package may have.)";

// The interfaces as their source has them: a comment stands above each of their members.
void AddInterfaces(THelp& help, const std::string& source) {
  // Both outlive a single line: about waits for the type or member below its comment, and
  // declaration gathers a member that is spread over several lines.
  std::string about, declaration;
  for (const std::string& written : Text::SplitLines(source)) {
    const std::string line(Text::Trim(written));
    // Only a summary that opens and closes on one line is taken. Other lines that begin with a
    // slash match no branch, unless they are headings, and are dropped.
    if (const TMatch comment = RegEx::Match(line, "^/// <summary>(.*)</summary>$"); comment.Success()) {
      about = comment.GroupValue(1);
    } else if (const TMatch heading = RegEx::Match(line, "^// -+ (.*?) -+$"); heading.Success()) {
      // "// ---- Running ----" becomes "Running:". As the last part is then no Object, lines after
      // it are passed over until the next type begins.
      help.push_back({THelpPart::Heading, heading.GroupValue(1) + ":"});
    } else if (const TMatch type = RegEx::Match(line, "^public (interface|enum) ([^{]*?) *\\{ *(.*?) *\\}?$"); type.Success()) {
      // The opening brace must be on the line of the declaration. Bases stay in the name: "public
      // interface IA : IB {" gives "IA : IB". Taking about by exchange empties it, so that the
      // first member can't inherit the text of its type.
      help.push_back({THelpPart::Object, type.GroupValue(2), {}, std::exchange(about, {})});
      // "public enum Level { Low, High }" gives a single row, "Low, High", without a description.
      // This needs the whole enum on one line.
      if (type.GroupValue(1) == "enum") help.back().Names = {{type.GroupValue(3), ""}};
    } else if (!line.empty() && !line.starts_with('[') && !line.starts_with('/') && !help.empty() &&
               help.back().Kind == THelpPart::Object) {
      // Lines are joined by one space: "void Log(string text," and "int level);" become "void
      // Log(string text, int level);".
      declaration += (declaration.empty() ? "" : " ") + line;
      // A semicolon or closing brace at the end of a line completes a member, so a property has to
      // keep its accessors on one line, as in "string Name { get; }".
      if (line.ends_with(';') || line.ends_with('}')) {
        // A brace alone closes a type or namespace and makes no row. A member without a summary
        // gets an empty description, because the one before it has already taken its own.
        if (declaration != "}") help.back().Names.emplace_back(declaration, std::exchange(about, {}));
        declaration.clear();
      }
    }
  }
}

}  // namespace

THelp HelpOnClasses() {
  // File and folder names are appended to these paths without a separator, so both must end in
  // one. The last package folder is the one that the commands below write to; the list must not be
  // empty.
  const std::string interfaces = TPathUtils::GetAppPath() + "Corvane.CustomActions.dll", folder = GetActionPackageFolders().back();
  // The order matters to the reader, as later parts build on files made in earlier ones. The
  // publish command writes to a folder Greeting within the package folder, which is why the
  // package then says Greeting/Greeting.
  THelp help = {
      {THelpPart::Text,
       "A .NET class can do the work of an action. It needs Mono: apt install mono-devel. Its part mono-mcs alone has no HTTP, zip or databases "
       "and runs nothing that the .NET SDK has built. This one works as it stands, as Greet.cs:"},
      {THelpPart::Sample, kClass},
      {THelpPart::Text, "A package makes an action of it, such as Greetings.pkg:"},
      {THelpPart::Sample, kPackage},
      {THelpPart::Text,
       "Both go where packages lie, and so does what the assembly refers to. A further -r:System.Net.Http.dll and the like names what a class "
       "uses of Mono:"},
      {THelpPart::Sample, "mcs -target:library -r:" + interfaces + " -r:Microsoft.CSharp.dll Greet.cs -out:Greeting.dll\nmkdir -p " +
                              folder + "\ncp Greeting.dll Greetings.pkg " + folder + "\ncorvane check Greetings.pkg"},
      {THelpPart::Text, "A project uses it by its serialize-as, and \"corvane actions action.greet\" tells all about it:"},
      {THelpPart::Sample, kProject},
      {THelpPart::Text,
       "The .NET SDK builds a class as well, with all that it takes from NuGet. It needs this project, as Greeting.csproj beside Greet.cs:"},
      {THelpPart::Sample, Text::Replace(kBuiltBySdk, "{interfaces}", interfaces)},
      {THelpPart::Text, "Then the package says assembly=\"Greeting/Greeting\", which is Greeting.dll in a folder of its own beside it:"},
      {THelpPart::Sample, "dotnet publish Greeting.csproj -r linux-x64 -o " + folder + "Greeting"},
      {THelpPart::Text, "Records, init and required also need the NuGet package PolySharp."},
      {THelpPart::Text, "Secrets of an action are encrypted properties, and what all actions share are options of their package:"},
      {THelpPart::Sample, kSecrets},
      {THelpPart::Text, kOnSecrets},
      {THelpPart::Text, kRules}};
  // Has to come after the list above, whose last part is a Text: that makes AddInterfaces skip the
  // lines before the first type, such as using directives, instead of taking them for members.
  AddInterfaces(help, ReadFile(TPathUtils::GetAppPath() + "CustomActions.cs"));
  return help;
}

}  // namespace Brantex
