#pragma once
#include "core/layer/input.h"

#include <QPointF>

#include <optional>
#include <vector>

class KVynGuideLines;
class SlideVisual;
class VynAbstractDocumentControl;
struct KGuideLine;
namespace drawing {
class ShapeVisual;
}
namespace zpt {
class PainterExt;
}

/// Lets people drag the guides of a pane: to another place, out of the slide to remove them, with Ctrl to copy them.
/// Points are twips of the pane.
class KVynGuideMove {
public:
    explicit KVynGuideMove(VynAbstractDocumentControl *control)
        : m_control(control)
    {
    }

    HRESULT onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point);
    /// Ctrl copies as long as it is pressed, Escape leaves everything as it was.
    HRESULT onKeyboard(ZAV_KeyEvent event, ULONG key);
    /// Tells how far from the middle the dragged guide is; a copy, how far from where it began.
    void paint(zpt::PainterExt *painter);

private:
    KVynGuideLines *guides() const;
    SlideVisual *slide() const;
    /// -1 where none is, or where a shape lies above it.
    int guideAt(const QPointF &point) const;
    /// Keys and macros may take its slide, or the guide itself, away while it is dragged.
    bool isThere() const { return slide() && hasGuides(); }
    bool hasGuides() const;
    HRESULT start(int guide, bool copy);
    void setCopying(bool copy);
    bool mustCopy() const;
    HRESULT cancel();
    HRESULT move(const QPointF &point, bool free);
    HRESULT drop();
    /// Twips of the slide, from the left or from the top.
    double startOf(bool vertical) const;
    QPointF wayOf(const KGuideLine &guide) const;
    /// Shapes with a line there, or all others.
    std::vector<drawing::ShapeVisual *> shapesAt(bool vertical, double at, bool on) const;
    std::optional<double> lineNear(bool vertical, double at) const;
    std::vector<drawing::ShapeVisual *> followers(const KGuideLine &guide) const;
    void moveShapes(const KGuideLine &guide) const;
    void repaint() const;

    VynAbstractDocumentControl *m_control;
    int m_dragged = -1;
    int m_original = -1; ///< while a copy is dragged
    bool m_copying = false;
    double m_start = 0; ///< part of the slide
    QPointF m_pointer;
};
