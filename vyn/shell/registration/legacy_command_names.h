#pragma once

/// Makes the program's core commands known by name: what a ribbon or menu entry calls "Bold" is number 42025.
/// Once per process; later calls do nothing.
void ensureLegacyCommandNames();
