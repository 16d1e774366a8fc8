#pragma once

/// Texts get equations. Once, by registerParts().
void registerMaths();
