#pragma once

/// Pictures are painted with their effects. Once, by registerParts().
void registerPictureEffects();
