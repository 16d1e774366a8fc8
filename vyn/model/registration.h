#pragma once

/// Texts of slides take input. Once, by registerParts().
void registerSlideTextControl();
