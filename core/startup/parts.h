#pragma once

/// Tells each library of the core what those above it make. Once, before anything else of the core is used.
void registerCoreParts();
