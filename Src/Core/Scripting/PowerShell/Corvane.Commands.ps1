# Looks at what scripts do while they run: which variables they read, and which paths they give to PowerShell's commands, however they have made them.
# Where scripts delete, an empty variable never means another folder. And a name that is there is no mask: film [2020].mkv.
using namespace Microsoft.PowerShell.Commands
using namespace System.Management.Automation
using namespace System.Management.Automation.Language

# ---- What scripts read ---------------------------------------------------------------------------------------------------------------------

# Called when a script reads a variable of the run that it compares, or that may not be empty there (`Find-Comparisons`); answers what is wrong with its text.
# PowerShell compares texts letter by letter: 10 is less than 3, and 0 with the line break that a program has left isn't 0. And the text False counts as yes.
# All guards work out parts of the script, and see its variables: their own begin with CV, since $path is everybody's.
$Run::Guard = New-Block {
  param($CVName, $CVText)
  $CVAt = (Get-PSCallStack)[1].Position
  foreach ($CVComparison in [Corvane.Host.Scripts]::Comparisons) {
    $CVPlace = $CVComparison.Extent
    if ($CVComparison.Name -ne $CVName -or $CVPlace.File -cne $CVAt.File) { continue }
    if ($CVComparison.Operator -eq 'is empty') {  # a part of the path may be worked out by itself
      if ($CVText.Trim() -or $CVPlace.StartOffset -ge $CVAt.EndOffset -or $CVPlace.EndOffset -le $CVAt.StartOffset) { continue }
      return "`$CVVariables.$CVName is empty, and another folder would be meant: $CVPlace"
    }
    if ($CVComparison.Operator -match '^is (0|any name)$') {
      if ($CVText.Trim() -or $CVPlace.StartOffset -gt $CVAt.StartOffset -or $CVPlace.EndOffset -lt $CVAt.EndOffset) { continue }
      return "`$CVVariables.$CVName is empty, and $($Matches[1]) would be meant"
    }
    if ($CVPlace.StartOffset -lt $CVAt.StartOffset -or $CVPlace.EndOffset -gt $CVAt.EndOffset) { continue }
    if (-not $CVComparison.Operator) {
      if ($CVText.Trim() -ne 'false') { continue }
      return "$CVName is the text $($CVText.Trim()) here, which counts as true. In a btBoolean it doesn't"
    }
    $CVCompare = [scriptblock]::Create("param(`$CVLeft) `$CVLeft $($CVComparison.Operator) ($($CVComparison.Right))")
    if ($CVText -match '\n\z' -and [bool] $CVCompare.InvokeReturnAsIs($CVText) -ne [bool] $CVCompare.InvokeReturnAsIs($CVText.TrimEnd())) {
      return "$CVName ends with a line break: `$CVVariables.$CVName.Trim() compares without it"
    }
    $CVRight = [scriptblock]::Create($CVComparison.Right).InvokeReturnAsIs()
    if ($CVRight -isnot [valuetype] -or $CVText -notmatch '^\s*[-+]?\d+(\.\d+)?\s*$') { continue }
    if ($CVComparison.Operator -match 'eq|ne' -and $CVText -match '\A-?(0|[1-9]\d*)(\.\d*[1-9])?\z') { continue }
    $CVType = if ($CVText.Contains('.')) { 'double' } elseif ($CVText.Trim().Length -gt 9) { 'long' } else { 'int' }
    return "$CVName is a text here: [$CVType]`$CVVariables.$CVName compares it as a number"
  }
}

# Called where a script that deletes calls what isn't there, perhaps a program that was to save the files: one that passes over errors ends there.
$Run::MissingGuard = New-Block {
  if ($ErrorActionPreference -ne 'Stop') {
    {
      $call = $MyInvocation
      [Corvane.Host.Scripts]::Refuse(@("There is no command $([Corvane.Host.Scripts]::Missing)", $call.ScriptName, $call.ScriptLineNumber, $call.OffsetInLine))
      for ($i = 0; $i -lt 500; ++$i) { [Threading.Thread]::Sleep(1) }
      throw [Management.Automation.PipelineStoppedException]::new()  # a finally isn't stopped again
    }
  }
}

# Called before a program of this machine deletes or moves; answers what runs in its place. Its arguments are known only by the text.
$Run::ProgramGuard = New-Block {
  $CVAt = (Get-PSCallStack)[1].Position
  foreach ($CVPath in [Corvane.Host.Scripts]::PathsOfPrograms) {
    $CVPlace = $CVPath.Text.Parent.Parent.Extent  # a part of which may have been worked out last
    if ($CVPlace.File -cne $CVAt.File -or $CVPlace.StartOffset -ge $CVAt.EndOffset -or $CVPlace.EndOffset -le $CVAt.StartOffset) { continue }
    if ("$([scriptblock]::Create($CVPath.Variable).InvokeReturnAsIs())".Trim()) { continue }
    $CVFault = "$($CVPath.Variable) is empty, and another folder would be meant: $($CVPath.Text.Parent)"
    return [scriptblock]::Create("throw '$([Management.Automation.Language.CodeGeneration]::EscapeSingleQuotedStringContent($CVFault))'")
  }
}

# ---- Commands ----------------------------------------------------------------------------------------------------------------------------

[NoRunspaceAffinity()]
class Paths {
  # Of the scripts that run, as WrittenPaths has them
  static [object[]] $Behind = @()
  static [string[]] $Numbers = @()
  static [object[]] $Calls = @()
  static [string[]] $Named = @()   # but for those that a command has got
  static [bool] $Writes            # it changes files
  static [string[]] $Files = @()   # of which this is known
  static [string] $Missed          # the folder to which it wanted to go
  static [string] $LastTarget      # to which it has copied or moved

  # `$known`: the texts that run now
  static [void] Begin([object] $known) {
    [Paths]::Behind, [Paths]::Numbers, [Paths]::Calls, [Paths]::Files = $known.Behind, $known.Numbers, $known.Calls, $known.Files
    [Paths]::Named = @($known.Texts.ForEach{ $_.Paths.Named })
    [Paths]::Writes = $known.Texts.Paths.AreWritten -contains $true
    [Paths]::Missed = [Paths]::LastTarget = ''
  }
  static [void] AddFile([string] $file) {
    if (-not $file -or $file -in [Paths]::Files) { return }
    $read = [WrittenPaths]::new([Parser]::ParseFile($file, [ref] $null, [ref] $null))
    [Corvane.Host.Scripts]::Deletes = [Corvane.Host.Scripts]::Deletes -or $read.AreDeleted
    [Paths]::Files += $file
    [Paths]::Behind += $read.Behind
    [Paths]::Numbers += $read.Numbers
    [Paths]::Calls += $read.Calls
  }
  # What functions take for a number, also without the parameter's name: Clear-Old $dir $days. They are there when the script runs.
  static [string[]] NumbersGiven([PSCmdlet] $command) {
    $new, [Paths]::Calls = [Paths]::Calls, @()
    return @(foreach ($call in $new) {
      if (-not $command.SessionState.InvokeCommand.GetCommands("$($call.Command.GetCommandName())", 'Function', $false)) { continue }
      $parameters = [StaticParameterBinder]::BindCommand($call.Command, $true).BoundParameters.Values
      $parameters.Where{ $_.Parameter.ParameterType -in [int], [long], [double], [decimal] -or "`$$($_.Parameter.Name)" -in [Paths]::Numbers }.ForEach{ "$($_.Value)" }.Where{ $_ -in $call.Given }
    })
  }

  # What follows works out variables of the script, as the guards do.
  static [void] Check([PSCmdlet] $CVCommand) {
    $CVCall = $CVCommand.MyInvocation
    [Paths]::AddFile($CVCall.ScriptName)
    if ($CVCommand -is [RemoveItemCommand] -or $CVCommand -is [MoveItemCommand]) { [Paths]::CheckNumbers($CVCommand) }
    foreach ($CVName in 'Path', 'LiteralPath') {
      if (-not $CVCall.BoundParameters.ContainsKey($CVName)) { continue }
      $CVPaths = @($CVCall.BoundParameters[$CVName])
      foreach ($CVPath in $CVPaths) {
        if ([Corvane.Host.Scripts]::Deletes -or ([Paths]::Writes -and -not "$CVPath".Trim())) { [Paths]::CheckPath($CVCommand, $CVPath) }
      }
      if ($CVName -eq 'Path' -and "$CVPaths".Contains('[')) {
        $CVCommand.Path = $CVPaths.ForEach{ if ([Paths]::Exists($CVCommand, $_, $true)) { [WildcardPattern]::Escape($_) } else { $_ } }
      }
    }
  }
  static [void] CheckNumbers([PSCmdlet] $CVCommand) {
    if ([Paths]::Calls) { [Paths]::Numbers += [Paths]::NumbersGiven($CVCommand) }
    foreach ($CVNumber in [Paths]::Numbers) {
      if ([Paths]::IsEmpty($CVCommand, $CVNumber, $false)) { [Paths]::Refuse($CVCommand, "$CVNumber is empty, and 0 would be meant") }
    }
  }
  static [void] CheckPath([PSCmdlet] $CVCommand, [string] $CVPath) {
    $CVName = $CVCommand.MyInvocation.InvocationName
    [Paths]::CheckPlace($CVCommand, $CVPath)
    if ([Paths]::Named) { [Paths]::CheckNamed($CVCommand, [Paths]::Plain($CVPath)) }
    if (-not $CVPath.Trim()) { [Paths]::Refuse($CVCommand, "The path of $CVName is empty, and another folder would be meant") }
    [Paths]::CheckVariables($CVCommand, $CVPath, $false)
    if ([Paths]::Plain($CVPath) -match '^[/\\]+[^/\\]*[*?]') { [Paths]::Refuse($CVCommand, "${CVName}: $CVPath lies in / itself") }  # 'x' + '/*' is no text of the script
    # Where a script passes over errors, what follows would delete in the folder in which it is.
    if ($CVCommand -is [SetLocationCommand] -or $CVCommand -is [PushLocationCommand]) {
      $CVIsHeard = $CVCommand.SessionState.PSVariable.GetValue('ErrorActionPreference') -eq 'Stop' -or $CVCommand.MyInvocation.BoundParameters.ContainsKey('ErrorAction')
      [Paths]::Missed = if ($CVPath -notin '-', '+' -and -not [Paths]::Exists($CVCommand, $CVPath, $false)) { $CVPath }
      if ([Paths]::Missed -and -not $CVIsHeard) { [Paths]::Refuse($CVCommand, "${CVName}: there is no folder '$CVPath'") }
    } elseif ([Paths]::Missed -and $CVPath -match '^[^/\\]*\*') {
      [Paths]::Refuse($CVCommand, "There is no folder '$([Paths]::Missed)', and $CVPath would be meant elsewhere")
    }
    if ($CVCommand -is [MoveItemCommand] -and $CVPath -ceq $CVCommand.Destination) { [Paths]::Refuse($CVCommand, "${CVName}: $CVPath would stay where it is") }
  }
  # `$keep = "$root\keep"` spares nothing: the paths that PowerShell finds have / here.
  static [void] CheckNamed([PSCmdlet] $command, [string] $path) {
    $isTaken = $command -is [RemoveItemCommand] -or $command -is [MoveItemCommand]
    foreach ($name in $path.Split([char[]] '/\').Where{ $_ -in [Paths]::Named }) {
      if ($path.Contains("\$name")) { [Paths]::Named = [Paths]::Named -ne $name }  # it means the place itself
      elseif ($isTaken) { [Paths]::Refuse($command, "The script names \$name, which is /$name here: $path") }
    }
  }
  static [void] CheckVariables([PSCmdlet] $CVCommand, [string] $CVPath, [bool] $CVIsTarget) {
    $CVPlain = [Paths]::Plain($CVPath).Replace('\', '/')
    foreach ($CVEach in [Paths]::Behind) {
      if ($CVIsTarget -and $CVEach.Path[0] -ne '^') { continue }  # it deletes nothing
      if ($CVPlain -match $CVEach.Path -and [Paths]::IsEmpty($CVCommand, $CVEach.Variable, $CVEach.IsName)) {
        [Paths]::Refuse($CVCommand, "$($CVEach.Variable) is empty, and another folder would be meant: $($CVEach.Text)")
      }
    }
  }
  # Who passes over a drive that isn't there mostly deletes the source.
  static [void] CheckPlace([PSCmdlet] $command, [string] $path) {
    $place = [regex]::Match($path, '^(?:[A-Za-z]:|\\\\[^\\]+\\[^\\]+)(?=[\\/]|$)').Value
    if ($place -and -not [Paths]::Exists($command, "$place\", $true)) { [Paths]::Refuse($command, "$($command.MyInvocation.InvocationName): there is no $place on this machine") }
  }
  # What a script reads as UTF-8 though it is none it writes without its umlauts.
  static [void] CheckLetters([PSCmdlet] $command) {
    $isPart = $command.MyInvocation.BoundParameters.Keys -match '^(Encoding|AsByteStream|Stream|Tail|TotalCount|Wait)$'
    if (-not [Paths]::Writes -or $isPart) { return }
    $letters = [char[]]::new(65536)
    foreach ($path in $command.Path) {
      $isWrong = $false
      try {
        foreach ($file in $command.SessionState.Path.GetResolvedPSPathFromPSPath($path).ProviderPath) {
          if (-not [IO.FileInfo]::new($file).Length) { continue }  # a pipe can be read only once
          $reader = [IO.StreamReader]::new($file, [Text.UTF8Encoding]::new($false, $true), $true)
          try { while ($reader.Read($letters, 0, $letters.Length)) {} } catch [Text.DecoderFallbackException] { $isWrong = $true } finally { $reader.Dispose() }
        }
      } catch {}  # the command says by itself what is wrong
      if ($isWrong) { [Paths]::Refuse($command, "$path isn't in UTF-8, and would lose its umlauts: -Encoding 1252 reads and writes older texts") }
    }
  }
  # Several files that go to a name become one, of which the last is left.
  static [void] CheckTarget([PSCmdlet] $command) {
    $target, $before, $session, $isMany = $command.Destination, $command.Before, $command.SessionState, $false
    if ([Corvane.Host.Scripts]::Deletes -and -not [IO.Path]::HasExtension($target)) { $before ??= [Paths]::LastTarget }  # one by one, in a loop
    [Paths]::LastTarget = $target
    [Paths]::CheckPlace($command, $target)
    if ([Corvane.Host.Scripts]::Deletes -and $target) { [Paths]::CheckVariables($command, $target, $true) }
    $command.Before = $target
    try {
      if (-not $target -or $session.InvokeProvider.Item.IsContainer($target)) { return }
      $isMany = $target -ceq $before -or $command.Path.Count -gt 1
      if (-not $isMany -and "$($command.Path)" -match '[*?[]') {
        $found = $session.Path.GetResolvedPSPathFromPSPath("$($command.Path)")
        $isMany = $found.Count -gt 1 -and -not $session.InvokeProvider.Item.IsContainer($found[0].Path)
      }
    } catch { return }  # the command says by itself what is wrong
    if ($isMany) { [Paths]::Refuse($command, "$($command.MyInvocation.InvocationName): there is no folder '$target' for several files") }
  }
  # `Remove-Item * -Exclude keep -Recurse` would leave keep, and nothing in it.
  static [void] CheckSpared([PSCmdlet] $command) {
    $masks = $command.Exclude.ForEach{ [WildcardPattern]::new($_, 'IgnoreCase') }
    foreach ($path in $command.Path -match '[*?[]') {
      foreach ($found in $command.SessionState.Path.GetResolvedPSPathFromPSPath($path)) {
        $name = [IO.Path]::GetFileName($found.ProviderPath)
        if ($masks.IsMatch($name) -contains $true -and [IO.Directory]::Exists($found.ProviderPath)) {
          [Paths]::Refuse($command, "-Recurse would empty $name, which -Exclude names: Get-ChildItem -Exclude finds all others")
        }
      }
    }
  }
  # PowerShell deletes links to folders also where it should only tell what it would do.
  static [bool] IsOnlyTold([PSCmdlet] $command) {
    $call = $command.MyInvocation.BoundParameters
    if (-not ($call['WhatIf'] ?? $command.SessionState.PSVariable.GetValue('WhatIfPreference'))) { return $false }
    try {
      $items = $command.SessionState.InvokeProvider.Item.Get($command.Path, $true, $call.ContainsKey('LiteralPath'))
    } catch { throw $_.Exception.GetBaseException() }
    foreach ($item in $items) {
      [void] $command.ShouldProcess([Paths]::Plain($item.PSPath), 'Remove')
    }
    return $true
  }
  # In "$to/$below/$name" a variable of the script may well be '': for the files that lie at the top.
  static [bool] IsEmpty([PSCmdlet] $CVCommand, [string] $CVVariable, [bool] $CVMayBeBlank) {
    $CVName = [regex]::Match($CVVariable, '\$\(?\$?\{?([\w:]+)').Groups[1].Value
    if ($CVName -notmatch '^env:' -and -not $CVCommand.SessionState.PSVariable.Get(($CVName -replace '^\w+:'))) { return $false }  # it is one of a function
    try {
      $CVValue = $CVCommand.SessionState.InvokeCommand.InvokeScript($false, [scriptblock]::Create($CVVariable), $null, $null)
      return -not "$CVValue".Trim() -and -not ($CVMayBeBlank -and $CVValue.Count -and $null -ne $CVValue[0] -and $CVVariable -notmatch '^\$\(?\$?(CV|Mw)Variables')
    } catch { return $false }
  }
  static [string] Plain([string] $path) { return $path.Replace('Microsoft.PowerShell.Core\FileSystem::', '') }  # as a file's PSPath begins
  static [bool] Exists([PSCmdlet] $command, [string] $path, [bool] $isName) {
    try { return $command.SessionState.InvokeProvider.Item.Exists($path, $false, $isName) } catch { return $false }  # there is no such drive
  }

  # Ends the script, whatever it does with errors.
  static [void] Refuse([PSCmdlet] $command, [string] $why) {
    $call = $command.MyInvocation
    [Corvane.Host.Scripts]::Refuse(@($why, $call.ScriptName, $call.ScriptLineNumber, $call.OffsetInLine))
    for ($i = 0; $i -lt 500 -and -not $command.Stopping; ++$i) { [Threading.Thread]::Sleep(1) }  # a finally isn't stopped again
    throw [PipelineStoppedException]::new()
  }
}

[Cmdlet('Get', 'ChildItem', DefaultParameterSetName = 'Items')] [NoRunspaceAffinity()]
class ChildItems : GetChildItemCommand {
  [void] ProcessRecord() {
    [Paths]::Check($this)
    # With -Recurse the name of a folder that isn't there finds all of that name below the folder beside it.
    $missing = @(if ($this.Recurse -and [Corvane.Host.Scripts]::Deletes) { @($this.Path).Where{ $_ -match '^/[^*?[]*$' -and -not [IO.Path]::HasExtension($_) -and -not [Paths]::Exists($this, $_, $true) } })
    foreach ($path in $missing) {
      $this.WriteError([ErrorRecord]::new([ItemNotFoundException]::new("There is no '$path'. -Filter finds a name in all folders"), 'PathNotFound', 'ObjectNotFound', $path))
    }
    if ($missing) { $this.Path = @($this.Path).Where{ $_ -notin $missing } }
    if (-not $missing -or $this.Path) { ([GetChildItemCommand] $this).ProcessRecord() }
  }
}
[Cmdlet('Get', 'Item', DefaultParameterSetName = 'Path')] [NoRunspaceAffinity()]
class Items : GetItemCommand { [void] ProcessRecord() { [Paths]::Check($this); ([GetItemCommand] $this).ProcessRecord() } }
[Cmdlet('New', 'Item', DefaultParameterSetName = 'pathSet', SupportsShouldProcess)] [NoRunspaceAffinity()]
class NewItems : NewItemCommand { [void] ProcessRecord() { foreach ($path in $this.Path) { [Paths]::CheckPlace($this, $path) }; ([NewItemCommand] $this).ProcessRecord() } }
[Cmdlet('Get', 'Content', DefaultParameterSetName = 'Path')] [NoRunspaceAffinity()]
class Contents : GetContentCommand { [void] ProcessRecord() { [Paths]::CheckLetters($this); ([GetContentCommand] $this).ProcessRecord() } }
[Cmdlet('Resolve', 'Path', DefaultParameterSetName = 'Path')] [NoRunspaceAffinity()]
class ResolvedPaths : ResolvePathCommand { [void] ProcessRecord() { [Paths]::Check($this); ([ResolvePathCommand] $this).ProcessRecord() } }
[Cmdlet('Test', 'Path', DefaultParameterSetName = 'Path')] [OutputType([bool])] [NoRunspaceAffinity()]
class Test : TestPathCommand {
  [void] ProcessRecord() {
    if ([Corvane.Host.Scripts]::Deletes) { foreach ($path in $this.Path -match '^\w:(?!/)') { [Paths]::CheckPlace($this, $path) } }  # a share may be away
    ([TestPathCommand] $this).ProcessRecord()
  }
}
[Cmdlet('Set', 'Location', DefaultParameterSetName = 'Path')] [NoRunspaceAffinity()]
class Location : SetLocationCommand { [void] ProcessRecord() { [Paths]::Check($this); ([SetLocationCommand] $this).ProcessRecord() } }
[Cmdlet('Push', 'Location', DefaultParameterSetName = 'Path')] [NoRunspaceAffinity()]
class PushedLocation : PushLocationCommand { [void] ProcessRecord() { [Paths]::Check($this); ([PushLocationCommand] $this).ProcessRecord() } }
[Cmdlet('Remove', 'Item', DefaultParameterSetName = 'Path', SupportsShouldProcess)] [NoRunspaceAffinity()]
class Removal : RemoveItemCommand {
  [void] ProcessRecord() {
    if ([Corvane.Host.Scripts]::Refusal) { return }  # what its finally deletes may not be saved
    [Paths]::Check($this)
    if ($this.Recurse -and $this.Exclude) { [Paths]::CheckSpared($this) }
    if (-not [Paths]::IsOnlyTold($this)) { ([RemoveItemCommand] $this).ProcessRecord() }
  }
}
[Cmdlet('Move', 'Item', DefaultParameterSetName = 'Path', SupportsShouldProcess)] [NoRunspaceAffinity()]
class Move : MoveItemCommand { [string] $Before; [void] ProcessRecord() { if ([Corvane.Host.Scripts]::Refusal) { return }; [Paths]::Check($this); [Paths]::CheckTarget($this); ([MoveItemCommand] $this).ProcessRecord() } }
[Cmdlet('Copy', 'Item', DefaultParameterSetName = 'Path', SupportsShouldProcess)] [NoRunspaceAffinity()]
class Copy : CopyItemCommand { [string] $Before; [void] ProcessRecord() { [Paths]::Check($this); [Paths]::CheckTarget($this); ([CopyItemCommand] $this).ProcessRecord() } }

[Paths], [ChildItems], [Items], [NewItems], [Contents], [ResolvedPaths], [Test], [Location], [PushedLocation], [Removal], [Move], [Copy]
