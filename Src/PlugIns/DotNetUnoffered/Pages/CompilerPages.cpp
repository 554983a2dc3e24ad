#include "PlugIns/DotNetTools/Pages/CompilerFrames.h"

namespace Brantex {
namespace {

// ---- VB.NET ----------------------------------------------------------------------------------------------------------------------------

class TVBDOTNETCompilerMainFrame : public TCompilerMainFrame {
 public:
  TVBDOTNETCompilerMainFrame() : TCompilerMainFrame(Files("Files to compile", "Files", ';'), kAllFiles) {
    Check("chkTargetCF", "Target the .NET Compact Framework", "TargetCF");
    AddOutput();
  }
};

class TVBDotNetCompilerAssembliesFrame : public TCompilerFrame {
 public:
  TVBDotNetCompilerAssembliesFrame() : TCompilerFrame("Assemblies") {
    AddModules();
    AddReferences();
    TPathEdit namespaces = Files("Edit Namespaces Import", "Namespaces");
    namespaces.NoBrowseButton = true;
    PathList("edtImports", "Imports:", "Imports", namespaces);
    Heading("Strong name");
    Edit("edtKeyContainer", "Key container:", "KeyContainer").File("Select File", kAllFiles);
    Edit("edtKeyFile", "Key file:", "KeyFile").File("Select File", kAllFiles);
    Check("chkDelaySign", "Partially sign the assembly (/delaysign)", "DelaySign");
  }
};

class TVBDotNetDebuggingFrame : public TCompilerFrame {
 public:
  TVBDotNetDebuggingFrame() : TCompilerFrame("Debugging") {
    AddDebugOptions();
    Check("chkQuiet", "Prevent compiler from displaying code for syntax-related errors and warnings", "Quiet");
    Check("chkRemoveIntChecks", "Disable interger overflow checking", "RemoveIntChecks");
    AddWarnings(false);
  }
};

class TVBDotNetCompilerOptionsFrame : public TCompilerFrame {
 public:
  TVBDotNetCompilerOptionsFrame() : TCompilerFrame("Options") {
    AddSymbols();
    Edit("edtMainClass", "Main class:", "MainClass");
    Edit("edtRootNameSpace", "Root namespace:", "RootNameSpace");
    Edit("edtSDKPath", "SDK path:", "SDKPath").Folder("Select the SDK directory");
    AddOutputOptions();
    Check("chkVerbose", "Output extra information during compilation", "Verbose");
  }
};

class TVBDotNetCompilerResourcesFrame : public TCompilerFrame {
 public:
  TVBDotNetCompilerResourcesFrame() : TCompilerFrame("Resources && Language") {
    Heading("Resources");
    AddResources();
    Edit("edtIcon", "Icon:", "Icon").File("Select File", std::string("Icon Files (*.ico)|*.ico|") + kAllFiles);
    Edit("edtWin32Resources", "Win32 resources:", "Win32Resources").File("Select File", kResourceFiles);
    Heading("Language");
    Check("chkOptionExplicit", "Require explicit declaration of variables", "OptionExplicit");
    Check("chkOptionStrict", "Enforce strict type sematics", "OptionStrict");
    DropDown("cbOptionCompare", "String comparisons:", "OptionCompare")
        .WithItems({"Binary (default)", "Use Locale-specific text semantics"});
  }
};

// ---- J# --------------------------------------------------------------------------------------------------------------------------------

class TJSharpCompilerMainFrame : public TCompilerMainFrame {
 public:
  TJSharpCompilerMainFrame() : TCompilerMainFrame(Files("Files to compile", "Files", ';'), kAllFiles) { AddOutput(); }
};

class TJSharpCompilerDebuggingFrame : public TCompilerFrame {
 public:
  TJSharpCompilerDebuggingFrame() : TCompilerFrame("Debugging") {
    AddDebugOptions();
    AddWarnings(true);
  }
};

class TJSharpCompilerAssembliesFrame : public TCompilerFrame {
 public:
  TJSharpCompilerAssembliesFrame() : TCompilerFrame("Assemblies") {
    Check("chkSecureScoping", "Make package-scoped members internal to the assembly", "SecureScoping");
    AddReferences();
  }
};

class TJSharpCompilerOptionsFrame : public TCompilerFrame {
 public:
  TJSharpCompilerOptionsFrame() : TCompilerFrame("Options") {
    AddSymbols();
    AddCodePage();
    Edit("edtMainClass", "Main method:", "MainClass");
    AddOutputOptions();
    Check("chkDisableLangExt", "Disable language extensions", "DisableLangExt");
    Heading("Java/COM");
    Table("grdJCPA", "JCPA", "Package", "Namespace");
  }
};

class TJSharpCompilerResourcesFrame : public TCompilerFrame {
 public:
  TJSharpCompilerResourcesFrame() : TCompilerFrame("Resources") {
    AddResources();
    Edit("edtWin32Resources", "Win32 resources:", "Win32Resources").File("Select File", kResourceFiles);
  }
};

// ---- Projects --------------------------------------------------------------------------------------------------------------------------

class TVBProjPropertyPage : public TProjectCompilerFrame {
 public:
  TVBProjPropertyPage() : TProjectCompilerFrame("VB.NET Project") {}
};

class TJSharpPropertyPage : public TProjectCompilerFrame {
 public:
  TJSharpPropertyPage() : TProjectCompilerFrame("J# Project") {}
};

class TCSharpBuilderPropertyPage : public TProjectCompilerFrame {
 public:
  TCSharpBuilderPropertyPage() : TProjectCompilerFrame("C# Builder Project") {}
};

const TPageClasses kUnofferedCompilerPages = {Page<TVBDOTNETCompilerMainFrame>(),
                                              Page<TVBDotNetCompilerAssembliesFrame>(),
                                              Page<TVBDotNetDebuggingFrame>(),
                                              Page<TVBDotNetCompilerOptionsFrame>(),
                                              Page<TVBDotNetCompilerResourcesFrame>(),
                                              Page<TJSharpCompilerMainFrame>(),
                                              Page<TJSharpCompilerDebuggingFrame>(),
                                              Page<TJSharpCompilerAssembliesFrame>(),
                                              Page<TJSharpCompilerOptionsFrame>(),
                                              Page<TJSharpCompilerResourcesFrame>(),
                                              Page<TVBProjPropertyPage>(),
                                              Page<TJSharpPropertyPage>(),
                                              Page<TCSharpBuilderPropertyPage>()};

}  // namespace
}  // namespace Brantex
