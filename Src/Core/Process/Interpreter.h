#pragma once
#include <string>
#include <vector>

namespace Brantex {

// What runs a file that the system can't start itself: the words before the file's name, as its first line says, /bin/sh for a text without such a line.
// None for a program of this machine. Raises an Exception for a script of another language that doesn't say what runs it.
std::vector<std::string> InterpreterOf(const std::string& file);

// Whether its first line names what runs it, while it isn't marked as a program.
bool IsUnmarkedScript(const std::string& file);

// Why the system doesn't start a file that is there, as a sentence: it isn't marked as a program, or its first line names none. Empty when neither is so.
std::string WhyNotStarted(const std::string& file);

}  // namespace Brantex
