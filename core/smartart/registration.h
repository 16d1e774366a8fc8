#pragma once

/// Files show their diagrams. Once, by registerParts().
void registerDiagrams();
