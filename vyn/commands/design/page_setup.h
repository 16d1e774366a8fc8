#pragma once
// Sizes of slides and pages.

enum class ScaleSlideMode;

/// Its object is the presentation; what it changes belongs to the caller's step.
constexpr int PageSetupDialog = 32779;
constexpr int ScaleSlidesDialog = 32819;
/// What is to become of the content of slides that get another size. False: nothing, the user changed their mind.
bool askScaleMode(ScaleSlideMode *mode);
