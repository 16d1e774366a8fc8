// Pictures that stand for a medium may have a button and words drawn on them. Tags of the shape say where.
#include "core/drawing/data_mgr.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/edit/uil_base.h"
#include "core/layer/msg_handler.h"
#include "vyn/commands/media/playback.h"
#include "vyn/model/units/unit_tags.h"

#include <QCoreApplication>
#include <QTimer>

using drawing::AbstractShape;

namespace {

constexpr char ButtonTag[] = "ZAV_WM_UNIT_MEDIACOVER_BTNRECT", TextTag[] = "ZAV_WM_UNIT_MEDIACOVER_TEXTRECT";

/// A press also reaches those who select shapes.
class KSelectMediaFilter : public KFilterUil, public KUilBase {
public:
    explicit KSelectMediaFilter(AbstractLayerControl *shapes)
    {
        setLayerControl(shapes);
        InitShapeTreeCtrl(shapes);
    }
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState, int x, int y) override
    {
        if (event != MouseMove && event != MousePress)
            return NotHandled;
        ZavHitTest hit;
        HitTest(x, y, &hit);
        AbstractShape *shape = hit.kind == HitShape ? drawing::shapeOf(static_cast<IKShape *>(hit.object)) : nullptr;
        if (!shape || !shape->media())
            return NotHandled;
        const bool onButton = isIn(shape, ButtonTag, { double(x), double(y) });
        if (event == MouseMove && (onButton || isIn(shape, TextTag, { double(x), double(y) }))) {
            SetCursor(CursorHand);
            return S_OK;
        }
        // The shape has to be selected first.
        if (event == MousePress && onButton)
            QTimer::singleShot(0, qApp, &media::togglePlay);
        return NotHandled;
    }

private:
    /// A tag holds left, top, width and height in the shape, joined by asterisks.
    bool isIn(AbstractShape *shape, const char *tag, const QPointF &point) const
    {
        const drawing::ShapeVisual *visual = m_drawing->visualOf(shape);
        const QStringList parts = beautify::ShapeTags(shape).value(tag).split(QLatin1Char('*'));
        if (!visual || parts.size() != 4)
            return false;
        const QRectF area(parts[0].toInt(), parts[1].toInt(), parts[2].toInt(), parts[3].toInt());
        return area.contains(visual->calcTransFromCurrent2Layer().inverted().map(point));
    }
};

}

IKMsgHandler *createMediaCovers(AbstractLayerControl *shapes)
{
    return zbase::KComObject<KSelectMediaFilter>::create(shapes);
}
