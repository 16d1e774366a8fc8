#pragma once
// One pass through a visual tree: each visual gets its transform, paints itself, then its children.
#include "core/base/types.h"
#include "core/layer/draw_env.h"

#include <QPolygonF>
#include <QStack>

class AbstractVisual;

namespace zpt {
class PainterExt;
}

class VisualEvent {
public:
    enum Type { Paint = 1 };

    explicit VisualEvent(int type, zpt::PainterExt *painter)
        : m_type(type)
        , m_painter(painter)
    {
    }
    virtual ~VisualEvent() = default;

    int type() const { return m_type; }
    zpt::PainterExt *painter() const { return m_painter; }
    /// World transforms. A visual sets the top one, replacing the painter's; whoever routes pushes the first.
    QStack<QTransform> &transStack() { return m_transforms; }

private:
    int m_type;
    zpt::PainterExt *m_painter;
    QStack<QTransform> m_transforms;
};

class VisualPaintEvent : public VisualEvent {
public:
    /// Area in the coordinates of the first transform on the stack; empty means everything.
    VisualPaintEvent(zpt::PainterExt *painter, const QPolygonF &area);

    const KDrawingEnvParam &getDrawEnvParam() const { return m_environment; }
    void setDrawEnvParam(const KDrawingEnvParam &environment) { m_environment = environment; }

    /// The visual's transform lies on the stack already. NotHandled means: go on with the next sibling.
    virtual HRESULT routeTo(AbstractVisual *visual);
    /// 0: visible, and its transform lies on the stack until leave.
    virtual HRESULT enter(AbstractVisual *visual);
    virtual void leave(AbstractVisual *visual);
    /// Whether anything of it can show in the area.
    virtual bool accepts(AbstractVisual *visual);

protected:
    /// Paints the visual. 0: go on into its children; NotHandled: it is complete.
    virtual HRESULT arriveVisual(AbstractVisual *visual);

private:
    void frame(AbstractVisual *visual);
    bool isAsked(AbstractVisual *visual) const; ///< itself, not only what lies in it
    bool isSeen(const QRectF &part); ///< of the visual that has its turn

    QPolygonF m_area;
    QRectF m_deviceArea;
    KDrawingEnvParam m_environment;
};
