# What the scripts of a project say, and what is wrong with it, before they run. A part of `Corvane.Host.ps1`.
using namespace System.Management.Automation.Language

# Variables that PowerShell itself makes while a script runs.
$OfPowerShell = '_', 'PSItem', 'args', 'input', 'this', 'matches', 'foreach', 'switch', 'LASTEXITCODE', 'PSBoundParameters', 'PSCmdlet', 'MyInvocation',
                'PSScriptRoot', 'PSCommandPath', 'StackTrace', 'OFS', 'Event', 'EventArgs', 'EventSubscriber', 'Sender', 'SourceArgs', 'SourceEventArgs'

function Get-NameOf([VariableExpressionAst] $variable) {
  if (-not $variable.VariablePath.IsDriveQualified) { $variable.VariablePath.UserPath -replace '^(global|script|local|private|using):' }
}

# Whether it is one of the function in which it stands, and so of no other.
function Test-IsParameter([VariableExpressionAst] $variable, [string] $name) {
  if (-not $variable.VariablePath.IsUnqualified) { return $false }
  for ($node = $variable.Parent; $node; $node = $node.Parent) {
    if ($node -is [ParameterAst]) { return $node.Name -eq $variable }
    $parameters = if ($node -is [FunctionDefinitionAst]) { $node.Parameters } elseif ($node -is [ScriptBlockAst]) { $node.ParamBlock.Parameters }
    if ($name -in $parameters.ForEach{ $_.Name.VariablePath.UserPath }) { return $true }
  }
  $false
}

function Get-NamesIn($nodes) {
  foreach ($node in $nodes) { if ($node -is [VariableExpressionAst]) { Get-NameOf $node } }
}

# What is wrong there: its text, line and column.
function New-Fault([string] $text, $node) {
  if ($node) { , @($text, $node.Extent.StartLineNumber, $node.Extent.StartColumnNumber) }
}

# What a text consists of.
function Read-Text([string] $name, [string] $text, [bool] $isCondition, [bool] $hasResult) {
  $file = "$Folder/" + $name.Replace('/', '-')  # $PSScriptRoot is its folder
  $key = "$isCondition $hasResult $file`n$text"
  if ($KnownTexts.ContainsKey($key)) { return $KnownTexts[$key] }
  $errors = $null
  $tree = [Parser]::ParseInput($text, $file, [ref] $null, [ref] $errors)
  $known = [pscustomobject] @{
    Name = $name; File = $file; Block = $null  # which runs it
    Fault = $null; Foreign = $null  # why it doesn't run; the second one counts unless the scripts give names of programs another meaning
    Reads = @(); Makes = @(); Takes = @(); Needs = @()  # variables: `Takes` for a while, and `Needs` where nothing would mean something else
    Calls = @(); Functions = @()
    Comparisons = @(); Paths = [WrittenPaths]::new($tree)  # what is looked at while it runs
    Shared = $null; Others = $null; WithOthers = $null; CallsOthers = $false  # for a condition: what the project's scripts share
    StaysInPlace = [bool] ((Get-WholeText $text) -match '(?im)^\s*(class|enum|using)\s|-StackName\b|\bStart-Transcript\b|\.\w+Action\s*=')  # which nobody can ask for there
  }
  $known.Fault = if ($errors) { New-Fault $errors[0].Message $errors[0] }
                 elseif ($isCondition) { Find-FaultOfCondition $tree }
                 elseif ($hasResult) { Find-LostResult $tree }
  if (-not $known.Fault) {
    $nodes, $deletes = $tree.FindAll({ $true }, $true), $known.Paths.AreDeleted
    Read-Names $known $nodes
    $known.Comparisons = @(Find-Comparisons $tree $nodes $known.Paths ($deletes -or $isCondition))
    $known.Fault = Find-Faults $nodes $deletes $isCondition | Select-Object -First 1
    $foreign = @(Find-Foreign $nodes $text $deletes $isCondition)
    if ($foreign) { $known.Foreign = @((@($foreign.ForEach{ $_[0] } | Select-Object -Unique) -join '; '), $foreign[0][1], $foreign[0][2]) }  # all at once
  }
  if (-not $known.Fault) { $known.Block = $tree.GetScriptBlock() }
  if ($KnownTexts.Count -ge 200) { $KnownTexts.Clear() }
  $KnownTexts[$key] = $known
  $known
}

function Read-Names($known, $nodes) {
  $parameters = @()
  foreach ($node in $nodes) {
    switch ($node.GetType().Name) {
      'VariableExpressionAst' {
        $variable = Get-NameOf $node
        if (-not $variable -or $variable -in $OfPowerShell -or $variable -in $known.Reads) { break }
        if (Test-IsParameter $node $variable) { $parameters += $variable } else { $known.Reads += $variable }
      }
      'AssignmentStatementAst' {
        if (("$($node.Right)" -replace '^\[\w+\]') -eq ("$($node.Left)" -replace '^\[\w+\]')) { break }  # `[int]$days = $DAYS`: both are one here
        $known.Makes += foreach ($left in $node.Left.FindAll({ $args[0] -is [VariableExpressionAst] }, $true)) { Get-NameOf $left }
      }
      'UnaryExpressionAst' { if ($node.TokenKind -match 'PlusPlus$' -and $node.Child -is [VariableExpressionAst]) { $known.Makes += Get-NameOf $node.Child } }
      'ParameterAst' { $known.Takes += Get-NameOf $node.Name }
      'ForEachStatementAst' { $known.Takes += Get-NameOf $node.Variable }
      'CommandAst' {
        $known.Calls += $node.GetCommandName()
        if ($node.GetCommandName() -in 'New-Variable', 'nv') { $known.Makes += $node.CommandElements.Value }
        $known.Needs += Get-NamesIn $node.CommandElements
      }
      'ExpandableStringExpressionAst' { if ("$node" -match '[/\\]') { $known.Needs += Get-NamesIn $node.NestedExpressions } }
      'FunctionDefinitionAst' { $known.Functions += $node.Name }
    }
  }
  $known.Reads += $parameters | Select-Object -Unique | Where-Object { $_ -in $known.Needs -and $_ -notin $known.Reads }
}

# ---- What is looked at when a script reads a variable of the run (`Guard`) -----------------------------------------------------------------

function Find-Comparisons($tree, $nodes, $paths, [bool] $mayDelete) {
  $copies = @{}  # `$branch = $CVVariables.BRANCH`, where the script gives $branch nothing else
  $found = @(
    foreach ($node in $nodes) {
      switch ($node.GetType().Name) {
        'AssignmentStatementAst' {
          $copies["$($node.Left)"] = if ($node.Right -match $OfRun -and -not $copies.Contains("$($node.Left)")) { $Matches[2], $node.Extent }
        }
        'UnaryExpressionAst' { if ($node.TokenKind -in 'Not', 'Exclaim') { Get-Comparison $node.Extent $node.Child } }
        'IfStatementAst' { $node.Clauses.ForEach{ Get-Comparison $_.Item1.Extent $_.Item1 } }
        'SwitchStatementAst' {
          $cases = $node.Clauses.ForEach{ $_.Item1 -is [StringConstantExpressionAst] ? "'$($_.Item1.Value -replace "'", "''")'" : "$($_.Item1)" }
          Get-Comparison $node.Condition.Extent $node.Condition '-in' ($cases -join ', ')
        }
        'IndexExpressionAst' { Get-Comparison $node.Extent $node.Index '-in' "$($node.Target).Keys" }
        'BinaryExpressionAst' {
          switch -Regex ($node.Operator) {
            '^[IC](lt|le|gt|ge|eq|ne|(not)?(in|like|match))$' { Get-Comparison $node.Extent $node.Left $node.ErrorPosition $node.Right }
            '^[IC](eq|ne)$' { Get-Comparison $node.Extent $node.Right $node.ErrorPosition $node.Left }
            '^[IC](not)?contains$' { Get-Comparison $node.Extent $node.Right '-in' $node.Left }
            '^(And|Or)$' { $node.Left, $node.Right | ForEach-Object { Get-Comparison $node.Extent $_ } }
          }
        }
        'InvokeMemberExpressionAst' {
          if ($node.Member -match '^Contains(Key)?$') { Get-Comparison $node.Extent @($node.Arguments)[0] '-in' "$($node.Expression)$(if ($Matches[1]) { '.Keys' })" }
          if ($node.Member -match '^(Delete|Move)$') { Get-Emptied $node $paths }
        }
        'CommandAst' { if ($node -match '\s--?(delete|exec rm)|^(git|svn)\b.*\sclean\b|\s-Parallel\b|^Start-(Thread)?Job\b') { Get-Emptied $node $paths } }
      }
    }
    if ($mayDelete) {  # by whatever it deletes then
      foreach ($number in $paths.Numbers) { Get-Comparison $tree.Extent $number 'is 0' }
      foreach ($name in $paths.Masks) { Get-Comparison $tree.Extent $name 'is any name' }
    }
  )
  foreach ($comparison in $found) {
    if ($copies[$comparison.Name]) { $comparison.Name, $comparison.Extent = $copies[$comparison.Name] }  # it is known where the copy is made
    if ($comparison.Name -notmatch '^\$') { $comparison }
  }
}

# What a variable of the run, or a copy of it, is compared with, if that can be looked at without doing anything. Without an operator: it is a yes or a no.
$OfRun = '^\$(CV|Mw)Variables\.(\w+)$'
function Get-Comparison($extent, [string] $left, [string] $operator, [string] $right) {
  $name = if ($left -match $OfRun) { $Matches[2] } elseif ($left -match '^\$\w+$' -and $right -notmatch '\$') { $left } else { return }
  if ($right -match '[({]|\+\+|--' -and $right -notmatch '^(''[^'']*''|"[^"$]*"|@\([^$({]*\))$') { return }
  [pscustomobject] @{ Extent = $extent; Name = $name; Operator = $operator; Right = $right }
}

# The same for a variable in a path that something else than PowerShell's own commands takes away.
function Get-Emptied($node, $paths) {
  foreach ($path in $paths.Behind) {
    $text = $path.Text.Extent
    if ($text.StartOffset -ge $node.Extent.StartOffset -and $text.EndOffset -le $node.Extent.EndOffset) {
      Get-Comparison $node.Extent ($path.Variable -replace '^\$\((.*)\)$', '$1' -replace '^\$using:', '$') 'is empty'
    }
  }
}

# ---- What can't run here, or would do something else than it says --------------------------------------------------------------------------

function Find-Faults($nodes, [bool] $deletes, [bool] $isCondition) {
  foreach ($node in $nodes) {
    switch ($node.GetType().Name) {
      'AssignmentStatementAst' { if ($node.Left -match '\bRawUI\.') { New-Fault "There is no window here: take $($node.Left) out" $node } }
      'CommandAst' {
        Find-SplitPath $node
        if ($deletes) {
          Find-LostVariable $node
          Find-LostProperty $node
        }
      }
      'ExpandableStringExpressionAst' { Find-LostName $node }
      'FileRedirectionAst' { Find-LostComparison $node $isCondition }
    }
  }
}

# `rm -r "$folder"/old`, as shells know it, is two folders for PowerShell: the second one is /old.
function Find-SplitPath([CommandAst] $command) {
  $before = $null
  foreach ($element in $command.CommandElements) {
    if ($before.Extent.EndOffset -eq $element.Extent.StartOffset -and $element -match '^[/\\*]') {
      $begin = if ($before -match '^(["''])(.*)\1$') { $Matches[2] } elseif ($before -is [ParenExpressionAst]) { "`$$before" } else { "`$($before)" }
      return New-Fault "$element would be an argument of its own here: one text is `"$begin$element`"" $element
    }
    $before = $element
  }
}

# What runs beside the script has none of its variables: `-Parallel { Remove-Item "$dir/*" }` goes for /*.
function Find-LostVariable([CommandAst] $command) {
  $beside = "$($command.CommandElements -match '^-Parallel$')$($command.GetCommandName() -match '^(Start-(Thread)?Job|sajb)$' ? $command.GetCommandName() : '')"
  $block = if ($beside) { $command.CommandElements | Where-Object { $_ -is [ScriptBlockExpressionAst] } | Select-Object -Last 1 }
  if (-not $block) { return }
  for ($all = $command; $all.Parent; $all = $all.Parent) {}
  foreach ($variable in $block.FindAll({ $args[0] -is [VariableExpressionAst] }, $true)) {
    $name = Get-NameOf $variable
    $isMade = "\`$$name\s*(,|([-+*/?]|\?\?)?=(?!=)|\+\+|--|in\b)"
    $isSaved = "(Variable|\b[eopw]v)\s+\+?$name\b|^\s*\.\s|[;{]\s*\.\s|param\s*\([^)]*\`$$name\b"
    if (-not $name -or $variable -match '^[$@]\{?using:' -or $block -match $isMade -or $block -match $isSaved -or "$all".Replace("$block", '') -notmatch $isMade) { continue }
    return New-Fault "`$$name is nothing in ${beside}: write `$using:$name" $variable
  }
}

# Each file is older than anything by a date that files don't have: `dir | where LastModified -lt …`.
$FileProperties = ([IO.FileInfo].GetProperties() + [IO.DirectoryInfo].GetProperties()).Name + 'Mode', 'ModeWithoutHardLink', 'BaseName', 'VersionInfo', 'Target', 'ResolvedTarget', 'LinkType',
                  'Count', 'Name' + @('Path', 'ParentPath', 'ChildName', 'Drive', 'Provider', 'IsContainer').ForEach{ "PS$_" } + 'User', 'Group', 'Size', 'UnixMode', 'UnixStat'
function Find-LostProperty([CommandAst] $command) {
  $all, $name = $command.Parent.PipelineElements, $command.GetCommandName()
  if ($name -notmatch '^(Where-Object|where|\?|Sort-Object)$' -or $all[0].GetCommandName -isnot [Management.Automation.PSMethod]) { return }
  $before = @($all | Select-Object -First ([array]::IndexOf(@($all), $command)))
  if (-not $before -or $before[0].GetCommandName() -notmatch '^(Get-ChildItem|gci|dir)$' -or $before.CommandElements -match '^-Name$' -or
      @($before | Select-Object -Skip 1).Where{ "$($_.GetCommandName())" -notmatch '^(Where-Object|where|\?|Sort-Object)$' }) { return }
  $used = @($command.CommandElements[1]).Where{ $_.StringConstantType -eq 'BareWord' } +
          @($command.FindAll({ $args[0] -is [MemberExpressionAst] -and $args[0] -isnot [InvokeMemberExpressionAst] -and "$($args[0].Expression)" -in '$_', '$PSItem' }, $true).Member)
  foreach ($property in $used) { if ("$property" -notin $FileProperties) { return New-Fault "Files have no $property" $property } }
}

# In a text `$CVVariables.FOLDER` is $CVVariables, which is nothing there, and .FOLDER.
function Find-LostName([ExpandableStringExpressionAst] $text) {
  foreach ($part in $text.NestedExpressions) {
    $behind = $text.Extent.Text.Substring($part.Extent.EndOffset - $text.Extent.StartOffset)
    if ($part -match '^\$(CV|Mw)Variables$' -and $behind -match '^\.\w+') { return New-Fault "In a text it is written `$($part$($Matches[0]))" $part }
  }
}

# `if ($count > 3)` writes a file called 3, and is never true.
function Find-LostComparison([FileRedirectionAst] $redirection, [bool] $isCondition) {
  $asker = $redirection.Parent.Parent.Parent
  $isAsked = $asker -is [IfStatementAst] -or $asker -is [LoopStatementAst] -or ($isCondition -and -not $asker.Parent.Parent) -or
             ($asker -is [ParenExpressionAst] -and $redirection.Parent -is [CommandExpressionAst])
  if ($isAsked -and $redirection.FromStream -eq 'Output') {
    New-Fault "$redirection writes a file: -gt compares" $redirection
  }
}

# It guards what follows: only an expression may say yes.
function Find-FaultOfCondition([ScriptBlockAst] $tree) {
  $statements = $tree.EndBlock.Statements
  $first = $statements | Select-Object -First 1
  $place = if ($statements.Count -gt 1) { $statements[1] } elseif ($first -is [AssignmentStatementAst]) { $first }
  if ($tree.ParamBlock -or $tree.BeginBlock -or $tree.ProcessBlock -or -not $first) { $place = $tree }
  New-Fault 'A condition is one expression, as in: $CVVariables.COUNT -gt 3' $place
}

# `1 -eq 2` would only be printed, and `return 1` answers nobody.
function Find-LostResult([ScriptBlockAst] $tree) {
  $last = $tree.EndBlock.Statements | Select-Object -Last 1
  $isPrinted = $last.PipelineElements.Expression.Operator -match '^(And|Or|Xor|Is|IsNot|[IC](eq|ne|lt|le|gt|ge|(not)?(like|match|contains|in)))$' -and
               "$tree" -notmatch '\$Result\b'
  $return = $tree.Find({ $args[0] -is [ReturnStatementAst] -and $args[0].Pipeline }, $false)
  New-Fault '$Result = … gives the answer' ($return ?? $(if ($isPrinted) { $last }))
}

# ---- What has another meaning on Windows ---------------------------------------------------------------------------------------------------

$SignsOfFolder = @{ eq = '\\\w'; ne = '\\\w'; in = '\\\w'; like = '\\[\w$]'; match = '\\\\[\w$]'; split = '\\\\' }  # by the operator
function Find-Foreign($nodes, [string] $text, [bool] $deletes, [bool] $isCondition) {
  foreach ($node in $nodes) {
    switch ($node.GetType().Name) {
      'CommandAst' {
        Find-ForeignOption $node
        if ($node.GetCommandName() -match '^(Where-Object|where|\?)$' -and $node.CommandElements[1] -match '^(FullName|DirectoryName)$') {
          Find-ForeignPath '.FullName' $node.CommandElements[3] $text
        }
      }
      'InvokeMemberExpressionAst' {
        $first = @($node.Arguments)[0]
        $targets = $node.Member -match '^(Copy|Move|CreateFromDirectory|ExtractToDirectory)$' ? $node.Arguments[0..1] : $node.Member -match '^(Save|CopyTo|MoveTo)$' ? $first : @()
        foreach ($path in $targets) { Find-ForeignPath '[' $path $text }
        $isCut = $deletes -and $node.Member -match '^(Split|LastIndexOf)$'
        if ($isCut -or $node.Expression -match '^\[(System\.)?IO\.' -or ($deletes -and $node.Member -match '^(Replace|StartsWith)$')) {
          Find-ForeignPath $node.Expression $first $text ($isCut ? '\\' : '\\[\w$]')
        }
      }
      'BinaryExpressionAst' {
        if (-not $deletes) { break }
        if ($node.Operator -match '(eq|ne|in|like|match|split)$') { Find-ForeignPath $node.Left $node.Right $text $SignsOfFolder[$Matches[1]] }
        if ($node.Operator -match '^[IC](not)?contains$') { Find-ForeignPath $node.Right $node.Left $text }
      }
      'StringConstantExpressionAst' {
        if (($deletes -or $isCondition) -and $node.Value -match '^\*?\\[\w .-]{2,}\\\*?$') { New-Fault "Paths have / here, and no \: $node" $node }
      }
    }
  }
}

# On Windows these are commands of PowerShell. Here programs refuse their parameters and folders, and the script goes on as if they had copied.
$Savers = '^(cp|mv|tar|7z\w*|zip|gzip|bzip2|xz|rsync|scp)$'
$Programs = @{ cp = 'Copy-Item'; mv = 'Move-Item'; rm = 'Remove-Item'; rmdir = 'Remove-Item'; ls = 'Get-ChildItem'; cat = 'Get-Content'; sort = 'Sort-Object'
               mkdir = 'New-Item'; md = 'New-Item'; sleep = 'Start-Sleep'; curl = 'Invoke-WebRequest'; wget = 'Invoke-WebRequest' }
function Find-ForeignOption([CommandAst] $command) {
  $name = "$($command.GetCommandName())"
  $elements = @($command.CommandElements)
  for ($i = 1; $i -lt $elements.Count; ++$i) {
    if ($elements[$i] -match '^["'']?Default["'']?$' -and $elements[$i - 1] -match '^-Encoding$') {
      return New-Fault 'Default is UTF-8 here: older texts need -Encoding 1252' $elements[$i]
    }
  }
  $path = if ($name -match $Savers) { $command.CommandElements.Where{ $_.StringConstantType -and $_ -match '^"?(\$|/)[^\\]*\\[\w*$]' }[0] }
  if ($path) { return New-Fault "$name is a program here, and takes \ for a letter: $path" $path }
  $mask = if ($name -in 'cp', 'mv', 'rm') { $command.CommandElements.Where{ $_ -match '^"[^"]*/[^"/]*\*[^"/]*"$' }[0] }
  if ($mask) { return New-Fault "$name is a program here, and takes * in quotes for a letter: $($Programs[$name]) doesn't" $mask }
  if (-not $Programs[$name]) { return }
  $first = $command.CommandElements[1]
  if ($name -eq 'sort' -and $command.Parent.PipelineElements[0] -ne $command -and $first -and $first -notmatch '^-') {
    return New-Fault "sort is a program here, and would read the file ${first}: Sort-Object sorts by it" $first
  }
  if ($name -eq 'rm' -and $command.Parent.PipelineElements[0] -ne $command) { return New-Fault 'rm is a program here, and takes no files from others: Remove-Item does' $command }
  if ($name -eq 'ls' -and $command.Parent -match '\b(LastWriteTime|CreationTime|FullName|DirectoryName)\b') {
    return New-Fault "ls is a program here, and gives texts without a $($Matches[1]): Get-ChildItem gives files" $command
  }
  foreach ($option in $command.CommandElements) {
    if ($option.StringConstantType -and $option -match '\\\w' -and $name -in 'cp', 'mv', 'rm', 'rmdir', 'ls', 'cat') {
      return New-Fault "$name is a program here, and takes \ for a letter: $($Programs[$name]) doesn't" $option
    }
    if ($option -is [CommandParameterAst] -and (Get-Command $Programs[$name]).Parameters.ContainsKey($option.ParameterName)) {
      return New-Fault "$name is a program here, and takes no ${option}: $($Programs[$name]) does" $option
    }
  }
}

# Paths have / here: `-notlike "*\old\*"` spares nothing, and `.Replace("$dir\data", …)` gives the same path.
function Find-ForeignPath($path, $with, [string] $text, [string] $sign = '\\[\w$]') {
  if ($path -notmatch '\.(FullName|DirectoryName)$|^\[') { return }
  $meant = if ($with -is [VariableExpressionAst] -and $text -match "$([regex]::Escape($with))\s*=\s*([^;\n]+)") { $Matches[1] } else { "$with" }
  if ($meant -match $sign) { New-Fault "Paths have / here, and no \: $meant" $with }
}

# A text with those of the files that it takes in.
function Get-WholeText([string] $text) {
  $text
  foreach ($file in [regex]::Matches($text, '(?m)^\s*(\.|Import-Module|using module)\s+"?([^"\r\n;|]+)')) {
    $path = $file.Groups[2].Value.Trim() -replace '\$PSScriptRoot|\$\(\$CVVariables\.PROJECTDIR\)', $Folder.Replace('$', '$$')
    try { [IO.File]::ReadAllText([IO.Path]::Combine("$Folder/", $path)) } catch { "Set-Alias`nclass " }  # who knows
  }
}
# Whether names of programs have got another meaning.
function Test-OwnCommands([string] $text) {
  "$(Get-WholeText $text)" -match "-Alias\b|\bsal\s|\balias:|\bfunction\s+($($Programs.Keys -join '|'))\b|\`$Is(Windows|Linux)\b"
}

# ---- What paths it makes -------------------------------------------------------------------------------------------------------------------

# The commands look at them while it runs (`Corvane.Commands.ps1`): then it is known which variables are empty.
[NoRunspaceAffinity()]
class WrittenPaths {
  [bool] $AreDeleted  # or moved
  [bool] $AreWritten
  [object[]] $Behind   # texts such as "$folder/*" and "/srv/$name/x": the variable, and what paths look like where it is empty
  [string[]] $Numbers  # variables that would be 0 where they are empty
  [string[]] $Masks    # and those that would mean any name
  [object[]] $Calls    # which variables they give: perhaps to a parameter that is a number
  [string[]] $Named = @()  # with \, as in "$root\keep"

  WrittenPaths([Ast] $tree) {
    $deletions = $tree.FindAll({
      ($args[0] -is [CommandAst] -and "$($args[0].GetCommandName())" -match '(^|\\)(Remove-Item|ri|rd|del|erase|rm|rmdir|Move-Item|mi|move|mv|Clear-Content|clc)$') -or
      ($args[0] -is [InvokeMemberExpressionAst] -and $args[0].Member -match '^(Delete|Move|MoveTo)$')
    }, $true)
    $this.AreDeleted = [bool] $deletions
    $this.AreWritten = "$tree" -match '\b((Set|Add|Clear)-Content|Out-File|Rename-Item)\b'
    $this.Behind = [WrittenPaths]::BehindIn($tree)
    $this.Numbers = [WrittenPaths]::NumbersIn($tree)
    $this.Masks = [WrittenPaths]::MasksIn($tree, $deletions)
    $this.Calls = @(foreach ($call in $tree.FindAll({ $args[0] -is [CommandAst] }, $true)) {
      $given = [WrittenPaths]::Unasked($call.CommandElements, $tree)
      if ($given) { [pscustomobject] @{ Command = $call; Given = $given } }
    })
    if ("$tree" -match "'\\{1,2}',\s*'/'") { return }  # it turns them itself
    $this.Named = @(foreach ($text in $tree.FindAll({ $args[0] -is [ExpandableStringExpressionAst] -or $args[0] -is [StringConstantExpressionAst] }, $true)) {
      $isOfCommand = $text.Parent -is [CommandAst] -and $text.Parent.GetCommandName() -notmatch '^(Where-Object|where|\?)$'
      if (-not $isOfCommand -and $text.Parent.Operator -notmatch 'match|replace|split') { [regex]::Matches($text, '\\([\w.-][\w .-]+)(?=[\\"''])').ForEach{ $_.Groups[1].Value } }
    })
  }
  static [object[]] BehindIn([Ast] $tree) {
    $member = '(\.Trim\w*\([^()]*\)|\.\w+|\[[^]()]*\])*'
    $variable = "^\`$(?!PS)(\{[\w:]+\}|[\w:]+$member|\(\`$[\w:]+$member\))$"  # which can be looked at without doing anything
    $texts = $tree.FindAll({ $args[0] -is [ExpandableStringExpressionAst] -or "$($args[0].Operator)" -in 'Plus', 'Format' -or [WrittenPaths]::Joined($args[0]) }, $true)
    return @(foreach ($text in $texts) {
      $parts = @([WrittenPaths]::PartsOf($text) -ne '')
      for ($i = 0; $i -lt $parts.Count; ++$i) {
        $isAlone = $parts.Count -gt 1 -and (-not $i -or $parts[$i - 1] -match '[/\\]$') -and ($i + 1 -eq $parts.Count -or $parts[$i + 1] -match '^[/\\*]')
        if (-not $isAlone -or $parts[$i] -is [string] -or $parts[$i] -notmatch $variable) { continue }
        if ($i -and "$tree" -match "$([regex]::Escape($parts[$i]))\s*(=|in\b)[^;\n]*(''|`"`")") { continue }  # function Copy-Part($sub = ''): it is meant so
        $rest = -join ($parts | Select-Object -Skip ($i + 1) | ForEach-Object { $_ -is [string] ? [regex]::Escape($_.Replace('\', '/')) : '[^/]*' })
        $path = if (-not $i) { "^$rest[^/]*$" } elseif ($rest) { "./$rest" } else { './(/|$)' }
        [pscustomobject] @{ Text = $text; Variable = "$($parts[$i])"; Path = $path; IsEnd = -not $rest; IsName = $i -and $rest -match '[^/]$' -and $rest -notmatch '\\\*' }
      }
    })
  }
  # Of `Join-Path $dir $name` and `[IO.Path]::Combine($dir, $name)`
  static [object[]] Joined([Ast] $node) {
    if ($node -is [InvokeMemberExpressionAst] -and $node.Member -eq 'Combine') { return $node.Arguments }
    if ($node -isnot [CommandAst] -or $node.GetCommandName() -ne 'Join-Path') { return @() }
    return @($node.CommandElements | Select-Object -Skip 1 | Where-Object { $_ -isnot [CommandParameterAst] })
  }
  # Strings and what stands between them, however a script puts a text together: "$dir/x", $dir + '/x', '{0}/x' -f $dir
  static [object[]] PartsOf([Ast] $text) {
    $paths = [WrittenPaths]::Joined($text)
    if ($paths) { return @($paths | ForEach-Object { '/'; [WrittenPaths]::PartsOf($_) } | Select-Object -Skip 1) }
    if ($text -is [StringConstantExpressionAst]) { return $text.Value }
    if ($text.Operator -eq 'Plus') { return [WrittenPaths]::PartsOf($text.Left) + [WrittenPaths]::PartsOf($text.Right) }
    if ($text.Operator -eq 'Format' -and $text.Left -is [StringConstantExpressionAst]) {
      $values, $at = @($text.Right.Elements ?? $text.Right), 0
      return [regex]::Split($text.Left.Value, '\{(\d+)[^}]*\}').ForEach{ ($at++ % 2) ? $values[$_] : $_ }
    }
    if ($text -isnot [ExpandableStringExpressionAst]) { return $text }
    $whole, $at = $text.Extent.Text, 0
    return @(foreach ($part in $text.NestedExpressions) {
      $begin = $part.Extent.StartOffset - $text.Extent.StartOffset
      $whole.Substring($at, $begin - $at) -replace '^"'
      $part
      $at = $part.Extent.EndOffset - $text.Extent.StartOffset
    }) + ($whole.Substring($at) -replace '"$')
  }
  # What counts as 0 where it is empty, so that more is old or too much: -$days, [int]$days, -Skip $keep, $free -lt 5GB.
  static [string[]] NumbersIn([Ast] $tree) {
    $number = '^\[(int|long|double|decimal)\]'
    $count = '^[\d.]+\w*$|\+\+$|\.((Total)?(Days|Hours|Minutes)|Length|Count)$'
    $found = foreach ($node in $tree.FindAll({ $true }, $true)) {
      switch ($node.GetType().Name) {
        'UnaryExpressionAst' { if ($node.TokenKind -eq 'Minus') { $node.Child } }
        'InvokeMemberExpressionAst' { if ($node.Member -match '^(Add|From)(Days|Hours|Minutes)$') { $node.Arguments } }
        'ConvertExpressionAst' { if ($node -match $number) { $node.Child } }
        'AssignmentStatementAst' { if ($node.Left -match $number) { $node.Right } }
        'BinaryExpressionAst' {
          if ($node.Operator -eq 'Multiply' -or ($node.Operator -in 'Ilt', 'Ile' -and $node.Right -match $count)) { $node.Left }
          if ($node.Operator -eq 'Multiply' -or ($node.Operator -in 'Igt', 'Ige', 'Minus' -and $node.Left -match $count)) { $node.Right }
        }
        'CommandParameterAst' {
          $all = $node.Parent.CommandElements
          $given = $node.Argument ?? $all[$all.IndexOf($node) + 1]
          if ($node.ParameterName -match '^(Skip|Keep|Days|Hours|[lg][te]$)') { $given }
        }
      }
    }
    return [WrittenPaths]::Unasked($found, $tree)
  }
  # What means any name where it is empty, in a statement that deletes: -Filter $mask, -like "$name*", -match $name
  static [string[]] MasksIn([Ast] $tree, [object[]] $deletions) {
    $found = foreach ($deletion in $deletions) {
      for ($all = $node = $deletion; $node; $node = $node.Parent) { if ($node -is [PipelineAst] -or $node -is [ForEachStatementAst]) { $all = $node } }
      foreach ($node in $all.FindAll({ $true }, $true)) {
        switch ($node.GetType().Name) {
          'ExpandableStringExpressionAst' { if ($node -match '^"(?:\$\()?(\$[\w:.]+)\)?\*') { $Matches[1] } }
          'BinaryExpressionAst' { if ($node.Operator -eq 'Imatch') { $node.Right } }
          'InvokeMemberExpressionAst' { if ($node.Member -match '^(StartsWith|EndsWith|Contains)$' -and $node.Expression -match '\.(Base|Full)?Name$') { $node.Arguments } }
          'CommandParameterAst' {
            $elements = $node.Parent.CommandElements
            if ($node.ParameterName -in 'Filter', 'Include', 'Match') { $node.Argument ?? $elements[$elements.IndexOf($node) + 1] }
          }
        }
      }
    }
    return [WrittenPaths]::Unasked($found, $tree)
  }
  # The variables among them. What the script asks for, as in `if ($days)`, it knows, and the sum of no files is 0.
  static [string[]] Unasked([object[]] $values, [Ast] $tree) {
    return @($values.ForEach{ "$_" } -match '^\$(?!(_|PSItem|this|null)\b)[\w:]+(\.\w+)*$' | Select-Object -Unique |
             Where-Object { $name = [regex]::Escape($_); "$tree" -notmatch "(\b(if|while|and|or|not|IsNullOr\w+)|!)[\s(]*$name\s*(\)|-and|-or)|$name\s*\?|$name\s*=[^;\n]*\.Sum\b" })
  }
}
