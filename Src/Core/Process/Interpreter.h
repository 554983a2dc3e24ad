#pragma once
#include <string>
#include <vector>

namespace Brantex {

// What runs a file that the system can't start itself: the words before the file's name, as its first line says, /bin/sh for a text without such a line.
// None for a program of this machine. Raises an Exception for a script of another language that doesn't say what runs it.
std::vector<std::string> InterpreterOf(const std::string& file);

}  // namespace Brantex
