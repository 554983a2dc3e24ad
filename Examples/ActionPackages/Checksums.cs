// The work of the action that Checksums.pkg defines: it writes the checksums of all files of a folder as `sha256sum -c` reads them.
// "corvane actions classes" says how it is built, and what else a class may have.
using System;
using System.IO;
using System.Linq;
using System.Security.Cryptography;
using Corvane.CustomActions;

public class Checksums : ICustomAction {
  volatile bool isStopped;

  // Says itself what is wrong. The context has all that the scripts of packages reach.
  public bool Validate(ICustomActionValidateContext context) {
    return context.TryExpandExpressionValidate("Folder", (string)context.Properties["Folder"], true) != null;
  }

  public bool Execute(ICustomActionExecuteContext context) {
    isStopped = false;  // one object serves all passes of a loop
    string folder = context.ExpandExpression((string)context.Properties["Folder"]);
    string list = Path.Combine(folder, (string)context.Properties["List"]);
    var files = Directory.GetFiles(folder, "*", SearchOption.AllDirectories).Where(file => file != list).OrderBy(file => file, StringComparer.Ordinal);
    using (var writer = new StreamWriter(list))
    using (var sha = SHA256.Create())
      foreach (string file in files) {
        if (isStopped) return false;
        using (Stream content = File.OpenRead(file))
          writer.WriteLine(BitConverter.ToString(sha.ComputeHash(content)).Replace("-", "").ToLower() + "  " + file.Substring(folder.TrimEnd('/').Length + 1));
      }
    context.SendLogMessage(File.ReadLines(list).Count() + " files are in " + list, Status.Success);
    return true;
  }

  public bool CanTerminate { get { return true; } }
  public void Terminate(ICustomActionExecuteContext context) { isStopped = true; }
}
