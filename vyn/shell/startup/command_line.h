#pragma once
#include <vector>

/// As it is meant, ended by null. "--preview FILE PICTURE SIZE" shuts the process in, and becomes the command line of the script that
/// paints. Before anything else runs.
std::vector<char *> commandLine(int argc, char **argv);

/// Answers what needs no window, such as --help, and refuses what can't work, on the terminal. True: the program ends
/// with this exit code.
bool answerCommandLine(int argc, char **argv, int *exitCode);
