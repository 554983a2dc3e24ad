#include "PlugIns/DotNetTools/Pages/CompilerFrames.h"

namespace Brantex {
namespace {

class TCSharpCompilerMainFrame : public TCompilerMainFrame {
 public:
  TCSharpCompilerMainFrame()
      : TCompilerMainFrame({.Caption = "Files to compile", .Title = "Files", .Separator = ';'},
                           "Text Files (*.txt)|*.txt|All Files (*.*)|*.*") {
    Edit("edtDocFile", "Documentation file:", "DocFile").SaveFile("Select File", std::string("XML Files (*.xml)|*.xml|") + kAllFiles);
    AddOutput();
  }
};

class TCSharpCompilerDebuggingFrame : public TCompilerFrame {
 public:
  TCSharpCompilerDebuggingFrame() : TCompilerFrame("Debugging") {
    AddDebugOptions();
    Check("chkChecked", "Check integer arithmetic at run time", "Checked");
    Check("chkFullPaths", "Specify the absolute path to the file in compiler output", "FullPaths");
    AddWarnings(true);
  }
};

class TCSharpCompilerAssembliesFrame : public TCompilerFrame {
 public:
  TCSharpCompilerAssembliesFrame() : TCompilerFrame("Assemblies") {
    Check("chkNoSTDLib", "Do not import standard library (mscorlib.dll)", "NoSTDLib");
    AddModules();
    AddReferences();
  }
};

class TCSharpCompilerOptionsFrame : public TCompilerFrame {
 public:
  TCSharpCompilerOptionsFrame() : TCompilerFrame("Options") {
    DropDown("cbFileAlign", "File alignment:", "FileAlign").WithItems({"Default", "512", "1024", "2048", "4096", "8192"});
    AddSymbols();
    AddCodePage();
    Edit("edtMainClass", "Main method:", "MainClass");
    Check("chkIncremental", "Enable incremental compilation", "Incremental");
    Check("chkNoConfig", "Do not compile with the csc.rsp file (/noconfig)", "NoConfig");
    Check("chkCompileUnsafe", "Enable unsafe mode", "CompileUnsafe");
    AddOutputOptions();
  }
};

class TCSharpCompilerResourcesFrame : public TCompilerFrame {
 public:
  TCSharpCompilerResourcesFrame() : TCompilerFrame("Resources") {
    AddResources();
    PathList("edtIcon", "Icons:", "Icon", Files("Insert ico file into output file", "Add Icons", ',', "*.ico"));
    PathList("edtWin32Resources", "Win32 resources:", "Win32Resources",
             Files("Insert Resource Files into output file", "Resource Files", ',', "*.res"));
  }
};

const TPageClasses kCompilerPages = {Page<TCSharpCompilerMainFrame>(),       Page<TCSharpCompilerDebuggingFrame>(),
                                     Page<TCSharpCompilerAssembliesFrame>(), Page<TCSharpCompilerOptionsFrame>(),
                                     Page<TCSharpCompilerResourcesFrame>(),  Page<TProjectCompilerFrame>()};

}  // namespace
}  // namespace Brantex
