using System;
using System.Collections.Generic;

// What the logger uses of MSBuild's own assembly, which takes the place of this one in a build: so Corvane is built without it.
namespace Microsoft.Build.Framework
{
    public enum LoggerVerbosity { Quiet, Minimal, Normal, Detailed, Diagnostic }
    public enum MessageImportance { High, Normal, Low }

    public interface ILogger
    {
        LoggerVerbosity Verbosity { get; set; }
        string Parameters { get; set; }
        void Initialize(IEventSource source);
        void Shutdown();
    }

    public delegate void BuildErrorEventHandler(object sender, BuildErrorEventArgs e);
    public delegate void BuildWarningEventHandler(object sender, BuildWarningEventArgs e);
    public delegate void BuildMessageEventHandler(object sender, BuildMessageEventArgs e);
    public delegate void ProjectStartedEventHandler(object sender, ProjectStartedEventArgs e);
    public delegate void ProjectFinishedEventHandler(object sender, ProjectFinishedEventArgs e);
    public delegate void TargetStartedEventHandler(object sender, TargetStartedEventArgs e);
    public delegate void TargetFinishedEventHandler(object sender, TargetFinishedEventArgs e);

    public interface IEventSource
    {
        event BuildErrorEventHandler ErrorRaised;
        event BuildWarningEventHandler WarningRaised;
        event BuildMessageEventHandler MessageRaised;
        event ProjectStartedEventHandler ProjectStarted;
        event ProjectFinishedEventHandler ProjectFinished;
        event TargetStartedEventHandler TargetStarted;
        event TargetFinishedEventHandler TargetFinished;
    }

    public abstract class BuildEventContext { public abstract int ProjectContextId { get; } }

    public abstract class BuildEventArgs : EventArgs
    {
        public abstract string Message { get; }
        public abstract string SenderName { get; }
        public abstract BuildEventContext BuildEventContext { get; }
    }

    public abstract class BuildErrorEventArgs : BuildEventArgs
    {
        public abstract string File { get; }
        public abstract string Code { get; }
        public abstract int LineNumber { get; }
        public abstract int ColumnNumber { get; }
    }

    public abstract class BuildWarningEventArgs : BuildEventArgs
    {
        public abstract string File { get; }
        public abstract string Code { get; }
        public abstract int LineNumber { get; }
        public abstract int ColumnNumber { get; }
    }

    public abstract class BuildMessageEventArgs : BuildEventArgs { public abstract MessageImportance Importance { get; } }
    public abstract class TaskCommandLineEventArgs : BuildMessageEventArgs { }
    public abstract class ProjectStartedEventArgs : BuildEventArgs
    {
        public abstract string ProjectFile { get; }
        public abstract IDictionary<string, string> GlobalProperties { get; }
    }
    public abstract class ProjectFinishedEventArgs : BuildEventArgs { }
    public abstract class TargetStartedEventArgs : BuildEventArgs { public abstract string TargetName { get; } }
    public abstract class TargetFinishedEventArgs : BuildEventArgs { }
}
