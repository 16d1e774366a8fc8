#pragma once
// What tools draw over a view while something is dragged.
#include "core/base/unknown.h"

#include <QRect>

namespace zpt {
class PainterExt;
}

struct IKRubberBand;

/// Draws the picture of a drag in twips of the pane. Called within every paint of the view while attached. Whichever of
/// the two dies first lets go of the other.
struct IRubberDrawer : IUnknown {
    virtual HRESULT draw(zpt::PainterExt *painter) = 0;
    /// Where it draws, in device pixels, so that a drag repaints no more. Empty: anywhere.
    virtual QRect bounds() { return {}; }

    IKRubberBand *band = nullptr; ///< that it is attached to; only that one writes here

protected:
    ~IRubberDrawer();
};
Z_NAMED_IID(IRubberDrawer)

/// Argument of an invalidation that concerns what lies above the view's own painting.
constexpr ZVALUE InvalidateBandOnly = 1;

/// One for each view. Drawers are not counted.
struct IKRubberBand : IUnknown {
    /// Away from another view.
    virtual void attach(IRubberDrawer *drawer) = 0;
    /// Shows what the drawers draw now and removes what they drew before.
    virtual void repaint() = 0;
    virtual void detach(IRubberDrawer *drawer) = 0;
    /// The view's widget calls this last in its paint, in the order of attaching.
    virtual void paint(zpt::PainterExt *painter) = 0;
    virtual bool isEmpty() const = 0;
};
Z_NAMED_IID(IKRubberBand)

inline IRubberDrawer::~IRubberDrawer()
{
    if (band)
        band->detach(this);
}
