#pragma once
#include <vector>

/// The command line as it is meant, ended by null. "--preview FILE PICTURE SIZE" shuts the process into a closed room and becomes
/// that of the script which paints. Before anything else runs.
std::vector<char *> commandLine(int argc, char **argv);
