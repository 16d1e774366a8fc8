#pragma once
// Sizes of slides and pages.
#include "core/base/types.h"

class QSizeF;
enum class ScaleSlideMode;
struct IPresentation;

/// Its object is the presentation; what it changes belongs to the caller's step.
constexpr int PageSetupDialog = 32779;
constexpr int ScaleSlidesDialog = 32819;
/// What is to become of the content of slides that get another size. False: nothing, the user changed their mind.
bool askScaleMode(ScaleSlideMode *mode);
/// Within the caller's step: windows show the slides as they were, and after a moment a box with Cancel comes. S_FALSE: nothing
/// changed, or people pressed that.
HRESULT resizeSlidesWithBox(IPresentation *presentation, const QSizeF &size, ScaleSlideMode mode);
