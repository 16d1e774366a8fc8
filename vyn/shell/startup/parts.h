#pragma once

/// Tells each library of the program what those above it make. Once, before anything else of the program is used.
void registerParts();
