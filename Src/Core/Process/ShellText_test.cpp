#include "Core/Process/ShellText.h"

#include "Core/Process/MwProcess.h"
#include "Platform/Strings.h"

namespace Brantex {
namespace {

using T = TShellText;

TEST(ShellText, KnowsWhereTheNextPieceWillStand) {
  const std::pair<const char*, T::TPlace> cases[] = {
      {"rm ", T::Bare},
      {"rm \"", T::InDouble},
      {"rm \"a\" ", T::Bare},
      {"rm '", T::InSingle},
      {"rm it\\'s ", T::Bare},
      {"rm \"it's \\\"", T::InDouble},
      {"rm 'C:\\' ", T::Bare},
      {"rm $'it\\'s ", T::InSingle},
      {"rm \"$(dirname ", T::Bare},
      {"rm \"$(dirname \"", T::InDouble},
      {"rm \"$(dirname x)", T::InDouble},
      {"rm \"`dirname '", T::InSingle},
      {"rm \"`dirname x`", T::InDouble},
      {"rm \"${A:-'", T::InDouble},
      {"rm ${A:-'x'} ", T::Bare},
      {"ls # it's ", T::InComment},
      {"ls # it's\n", T::Bare},
      {"ls a#b \"", T::InDouble},
      {"echo $# '", T::InSingle},
      {"cat << END\nit's ", T::InHereText},
      {"cat <<- 'END'\n", T::InRawHereText},
      {"cat <<A <<'B'\nA\n", T::InRawHereText},
      {"cat <<A <<'B'\nA\nB\n", T::Bare},
      {"cat <<END\n$(echo \"", T::InDouble},
      {"cat <<END\nit's\nEND\n", T::Bare},
      {"cat <<-END\n\tEND\n", T::Bare},
      {"cat <<<x\n\"", T::InDouble},
      {"echo $((1 << 2))\n'", T::InSingle},
      {"((a = 1 << 2))\n'", T::InSingle},
      {"((cd a; ls 'b)') | wc); '", T::InSingle},
      {"x=$((ls; ls) | wc -l; '", T::InSingle},
      {"x=$(case $y in a) ls;; (b) ls;; esac; '", T::InSingle},
      {"x=$(case $y in a) ls;; esac) '", T::InSingle},
      {"x=$(case $y in @(a|b)) ls;; (c) ls; esac) '", T::InSingle},
      {"x=\"$(echo case)'", T::InDouble},
      {"echo \"\\$(it's \" '", T::InSingle},
      {"echo \"${A%'\"'*} ${A[1]//'\"'/}\" '", T::InSingle},
  };
  for (const auto& [text, place] : cases) EXPECT_EQ(T(text).Place(), place) << text;
}

TEST(ShellText, PartsWordsAndNamesPrograms) {
  const std::pair<const char*, const char*> cases[] = {
      {"cd a\\ b && rm -f \"$(cat x y)\"", "[cd] a\\ b && [rm] -f \"$(cat x y)\" [cat] x y"},
      {"if ! A=1 b; then c>d 2>&1; fi # e", "[if] [!] [A=1] [b] ; [then] [c] > d 2 >& 1 ; [fi]"},
      {"case x in copy) a;; esac\nb|c", "[case] x in copy ) [a] ;; [esac] $ [b] | [c]"},
      {"case x in (a|copy) a;; start | @(b|c)) d; esac; e", "[case] x in ( a | copy ) [a] ;; start | @ ( b | c ) ) [d] ; [esac] ; [e]"},
      {"A=(b c); f() { d; }; if(e) then g; fi", "[A=] ( b c ) ; [f] ( ) [{] [d] ; [}] ; [if] ( [e] ) [then] [g] ; [fi]"},
      {"a <<E\ncopy x\nE\nb", "[a] << E $ [b]"},
  };
  for (const auto& [text, expected] : cases) {
    const T shell(text);
    std::string found;
    for (const T::TToken& token : shell.Tokens()) {
      const std::string word = token.Kind == T::TToken::LineEnd ? "$" : std::string(shell.TextOf(token));
      found += (found.empty() ? "" : " ") + (token.IsFirst ? "[" + word + "]" : word);
    }
    EXPECT_EQ(found, expected);
  }
}

// "@" stands for the value.
TEST(ShellText, AReferenceGivesTheValueAsItIs) {
  const std::string value = "a  \"b\" 'c' $(echo d) `echo e` $HOME \\ * %s";
  const std::pair<const char*, std::string> cases[] = {
      {"printf '<%s>' @", "<" + value + ">"},
      {"printf '<%s>' \"x @\" '@ y'", "<x " + value + "><" + value + " y>"},
      {"printf '<%s>' \"$(printf %s \"@\")\"", "<" + value + ">"},
      {"printf '<%s>' \"`printf %s \"@\"`\"", "<" + value + ">"},
      {"printf '<%s>' \"\\$@\"", "<$" + value + ">"},
      {"printf '<%s>' \"in\\@\" in\\@ \"$@\"", "<in\\" + value + "><in" + value + "><$" + value + ">"},
      {"cat <<E | tr -d '\\n'\n\"@\"\nE", "\"" + value + "\""},
      {"cat <<E | tr -d '\\n'\n$(printf %s \"@\")\nE", value},
      {"printf '<%s>' \"${NONE:-@}\" # @\n", "<" + value + ">"},
  };
  for (const char* shell : {"/bin/sh", "/bin/bash"}) {
    for (const auto& [text, expected] : cases) {
      T command;
      for (const char* c = text; *c; ++c) *c == '@' ? command.AddReference("VALUE") : command.Add({c, 1});
      TMwProcess process;
      process.Executable = shell;
      process.Arguments = {"-c", command.Text()};
      process.EnvironmentVariables = {"VALUE=" + value};
      TStrings output;
      process.Execute(output);
      EXPECT_EQ(Text::Join(output.Lines(), "|"), expected) << shell << ": " << command.Text();
    }
  }
}

}  // namespace
}  // namespace Brantex
