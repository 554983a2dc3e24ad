using System.Collections.Generic;
using System.Reflection;
using System.Runtime.CompilerServices;

[assembly: AssemblyTitle("What a class implements to be an action of Corvane")]
[assembly: AssemblyVersion("1.0.0.0")]  // stays: classes that were built with it refer to this one

namespace Corvane.CustomActions {

  // ---- The work: a class has one of these three, by the base of its action -------------------------------------------------------------

  /// <summary>base="Standard Action", or base="Decision Action", which runs the actions below it when Execute answers true.</summary>
  public interface ICustomAction {
    /// <summary>Whether the action is valid; AddError says what is wrong.</summary>
    bool Validate(ICustomActionValidateContext context);
    /// <summary>Does the work. False: it failed.</summary>
    bool Execute(ICustomActionExecuteContext context);
    /// <summary>Whether a stop of the run may end Execute: by Terminate, and three seconds later by force.</summary>
    bool CanTerminate { get; }
    /// <summary>Called on another thread while Execute works, which should end then.</summary>
    void Terminate(ICustomActionExecuteContext context);
  }

  /// <summary>base="Execute Program Action": describes a program, which the action runs, and judges its end.</summary>
  public interface ICustomExecuteAction {
    /// <summary>Whether the action is valid; AddError says what is wrong.</summary>
    bool Validate(ICustomActionValidateContext context);
    /// <summary>The program: a path, or a name that is looked up in PATH.</summary>
    string GetExecutablePath(ICustomActionExecuteContext context);
    /// <summary>The folder in which it starts; empty: its own.</summary>
    string GetStartDir(ICustomActionExecuteContext context);
    /// <summary>Adds its arguments. False: the action fails.</summary>
    bool GetCommandLine(ICustomActionExecuteContext context, ICommandLineBuilder commandLine);
    /// <summary>The last word before it starts. With liveCapture OnStdOut and OnStdErr get each line at once. False: the action fails.</summary>
    bool BeforeExecute(ICustomActionExecuteContext context, ICommandLineBuilder commandLine, ref bool captureOutput, ref bool captureErrors,
                       ref bool liveCapture, ref bool hideWindow, ref bool waitForCompletion);
    /// <summary>Gets the whole output after the end, or with liveCapture line after line.</summary>
    void OnStdOut(ICustomActionExecuteContext context, string text);
    /// <summary>With liveCapture: a line of the error output.</summary>
    void OnStdErr(ICustomActionExecuteContext context, string text);
    /// <summary>Whether the program has succeeded; the code of one that isn't waited for is 259. OnSuccess or OnFailure follows.</summary>
    bool OnInterpretResult(ICustomActionExecuteContext context, int exitCode);
    /// <summary>Whether the action succeeds.</summary>
    bool OnSuccess(ICustomActionExecuteContext context, int exitCode);
    /// <summary>Whether the action succeeds all the same.</summary>
    bool OnFailure(ICustomActionExecuteContext context, int exitCode);
  }

  /// <summary>base="Iterator Action": the items of a loop. Its package has a property "Variable" and a property "FailIfNoIterations" of the type boolean.</summary>
  public interface ICustomIteratorAction {
    /// <summary>Whether the action is valid; AddError says what is wrong.</summary>
    bool Validate(ICustomActionValidateContext context);
    /// <summary>Adds the items. False: the action fails.</summary>
    bool OnInitialiseIterator(ICustomActionExecuteContext context, IStringsObject items);
    /// <summary>What the variable gets in this pass; the first is 1.</summary>
    string OnGetCurrentValue(ICustomActionExecuteContext context, IStringsObject items, int iteration);
    /// <summary>Whether the action fails without a variable.</summary>
    bool IsVariableCompulsory(ICustomActionExecuteContext context);
  }

  // ---- What a class may have as well --------------------------------------------------------------------------------------------------

  /// <summary>Hears of it when a project is opened and when somebody changes the settings of the action.</summary>
  public interface ICustomActionDesignTime {
    void OnLoaded(ICustomActionDesignTimeContext context);
    void OnPropertiesChanged(ICustomActionDesignTimeContext context);
  }

  /// <summary>Hears of it when the action is no longer needed.</summary>
  public interface ICustomActionDesignTimeCleanup {
    void Cleanup(ICustomActionDesignTimeContext context);
  }

  /// <summary>Hears of it when variables get other names.</summary>
  public interface ICustomActionRenameVariables {
    /// <summary>Each line of the list is old=new.</summary>
    void RenameVariables(ICustomActionDesignTimeContext context, IStringsObject renames);
  }

  /// <summary>Hears what the classes of other actions have sent by SendMail, before it works.</summary>
  public interface ICustomActionMailbox {
    /// <summary>Called for each message of the run that it hasn't had yet, in their order.</summary>
    void ReceiveMail(ICustomActionContext context, string name, string text);
  }

  // ---- What a class gets --------------------------------------------------------------------------------------------------------------

  /// <summary>What a line of the log is.</summary>
  public enum Status { Information, Success, Warning, Error, Debug }

  /// <summary>The action and its run, as long as the call lasts that brings it. All of its threads may use it.</summary>
  public interface ICustomActionContext {
    /// <summary>The settings of the action, which its package defines.</summary>
    IPropertyStore Properties { get; }
    /// <summary>The action: Enabled, IgnoreFailure, Description, its settings by name, and more that scripts reach so.</summary>
    dynamic ActionInfo { get; }
    /// <summary>The property sets of the project by name or number: PropertySets.Item("Server").</summary>
    dynamic PropertySets { get; }
    /// <summary>The property sets and the file sets of the project, in the same way.</summary>
    dynamic ProjectObjects { get; }
    /// <summary>The file sets of the project, in the same way; foreach gives the files of one.</summary>
    dynamic FileSets { get; }

    /// <summary>Writes a line to the log.</summary>
    void SendLogMessage(string text, Status status = Status.Information);
    /// <summary>Shows how far the action is.</summary>
    void SendProgressMessage(string text, int percent);
    /// <summary>Gives the line of the action in the log another text.</summary>
    void SetLogTitle(string title);
    /// <summary>What follows stands below this heading, until EndMessageGroup.</summary>
    void StartMessageGroup(string name);
    void EndMessageGroup();

    /// <summary>The text with the values of its variables. Settings that may hold expressions are expanded so.</summary>
    string ExpandExpression(string text, bool raiseExceptions = true);
    /// <summary>The same for a setting: null after a failure, which the log has then, also when it is empty and must not be.</summary>
    string TryExpandExpression(string property, string text, bool failIfEmpty);
    /// <summary>The same while the action is validated: the failure is an error of the validation.</summary>
    string TryExpandExpressionValidate(string property, string text, bool failIfEmpty);
    object GetVariable(string name);
    /// <summary>Gives a variable a value; the log warns when there is none of that name. What looks like an expression in a text stays as it is, unless it is that of a setting.</summary>
    void SetVariable(string name, object value);
    /// <summary>The names of all variables, or of those that may be changed.</summary>
    IStringsObject GetVariablesList(bool editableOnly);

    /// <summary>Runs what the project has for an event that the package defines. True also when it has nothing.</summary>
    bool ExecuteScriptEvent(string name);
    /// <summary>The events, with their parameters: GetScriptEvents().ActionEventsByName("OnDone").ParameterValues["File"] = name.</summary>
    dynamic GetScriptEvents();
    /// <summary>The options of a package, by their category and title, such as GetOptionsObject("Tools", "Greetings").Properties.Server; null when there are none.</summary>
    dynamic GetOptionsObject(string category, string title);
    /// <summary>The text as the project's file holds its secrets.</summary>
    string EncryptString(string text);
    string DecryptString(string text);
    /// <summary>Whether the run was told to end.</summary>
    bool IsStopSignalled { get; }
    /// <summary>Reports a text about the run to the log, as Set Metrics does.</summary>
    void SendStringMetric(string category, string name, string value);
    /// <summary>The same for a figure.</summary>
    void SendIntegerMetric(string category, string name, int value);
    /// <summary>Sends a message to the classes of all other actions of the project that have an ICustomActionMailbox. They get it when they next work.</summary>
    void SendMail(string name, string text);
  }

  public interface ICustomActionExecuteContext : ICustomActionContext {}

  public interface ICustomActionValidateContext : ICustomActionContext {
    /// <summary>Says what is wrong with a setting.</summary>
    void AddError(string property, string message);
    /// <summary>The same of the options of the package.</summary>
    void SendOptionsValidationError(string message);
  }

  public interface ICustomActionDesignTimeContext : ICustomActionContext {}

  /// <summary>Settings by name, which has no case: texts, int, bool, double or DateTime, as the package defines them.</summary>
  public interface IPropertyStore {
    [IndexerName("Value")]
    object this[string name] { get; set; }
    int Count { get; }
    /// <summary>Name, Value, Description and more of the one with this number; the first is 0.</summary>
    dynamic Item(int index);
  }

  /// <summary>A list of lines. The first is 0.</summary>
  public interface IStringsObject : IEnumerable<string> {
    string this[int index] { get; set; }
    int Count { get; }
    int Add(string line);
    void Clear();
    /// <summary>All lines in one text.</summary>
    string Text { get; set; }
  }

  /// <summary>How an argument is quoted where a text holds the command line.</summary>
  public enum Quoted { None, Single, Double, AutoSingle, AutoDouble }

  /// <summary>The arguments of a program.</summary>
  public interface ICommandLineBuilder {
    /// <summary>Adds one argument, whatever it holds.</summary>
    void AddArgument(string argument);
    /// <summary>Adds two, a name and its value: AddArgument("-o", path). With Quoted.None the value may be several.</summary>
    void AddArgument(string name, string value, Quoted quoted = Quoted.AutoDouble);
    /// <summary>The same for a value that the log never shows. --token=VALUE is one argument: AddArgument("--token=" + value).</summary>
    void AddPasswordArgument(string name, string value, Quoted quoted = Quoted.AutoDouble);
    /// <summary>All arguments as one text. Setting it replaces them.</summary>
    string CommandLine { get; set; }
  }
}
