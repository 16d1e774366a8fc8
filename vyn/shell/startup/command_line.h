#pragma once

/// Answers what needs no window, such as --help, and refuses what can't work, on the terminal. True: the program ends
/// with this exit code.
bool answerCommandLine(int argc, char **argv, int *exitCode);
