#pragma once
// What tools draw over a view while something is dragged.
#include "core/base/unknown.h"

#include <QRect>

namespace zpt {
class PainterExt;
class GraphicsContext;
}

/// Draws the picture of a drag in twips of the pane. Called within every paint of the view while attached.
struct IRubberDrawer : IUnknown {
    virtual HRESULT draw(zpt::PainterExt *painter) = 0;
    /// Where it draws, in device pixels, so that a drag repaints no more. Empty: anywhere.
    virtual QRect bounds() { return {}; }
};
Z_NAMED_IID(IRubberDrawer)

struct IGuideLineRubberDrawer : IRubberDrawer {
    /// Runs before the view paints grid and guides; anything but NotHandled keeps other drawers from it.
    virtual HRESULT drawGuideLine(zpt::GraphicsContext *context) = 0;
};
Z_IID(IGuideLineRubberDrawer, "4F346DB8-E795-4165-A6A5-BE2F3C9A2397")

/// Argument of an invalidation that concerns what lies above the view's own painting.
constexpr ZVALUE InvalidateBandOnly = 1;

/// One for each view. Drawers are not counted: detach them before they die.
struct IKRubberBand : IUnknown {
    virtual void attach(IRubberDrawer *drawer) = 0;
    /// Shows what the drawers draw now and removes what they drew before.
    virtual void repaint() = 0;
    virtual void detach(IRubberDrawer *drawer) = 0;
    /// The view's widget calls this last in its paint, in the order of attaching.
    virtual void paint(zpt::PainterExt *painter) = 0;
    virtual void paintGuideLines(zpt::GraphicsContext *context) = 0;
    virtual bool isEmpty() const = 0;
};
Z_NAMED_IID(IKRubberBand)
