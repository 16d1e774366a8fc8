/*
 * Turns drags on a picture into a new source rectangle for its fill, and into a new place for its
 * shape where the frame has changed. Two rectangles in the shape's coordinates carry the state:
 * the frame, which is what shows, and the whole uncropped picture, which read derives from the
 * model. beginDrag keeps a copy of both, drag works out new ones from the copies, and apply
 * converts their distances back into fractions. Painting and hit testing use the same two
 * rectangles, so read has to come first, and beginDrag before drag and apply.
 */
#include "core/drawing/effect.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_mode.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/change_hints.h"
#include "core/layer/reach.h"
#include "core/paint/painter_ext.h"
#include "core/paint/variant_image.h"
#include "core/runtime/texts.h"

#include <cmath>

namespace drawing {

namespace {

constexpr double Grab = 90, HandleLength = 240, HandleWidth = 45, Smallest = 60; // twips at a zoom of 1
constexpr int Picture = 8; // grabbed beside the eight handles

/// The frame shows a part of the picture. Handles move the frame's sides, the picture itself can be pushed about below
/// it.
class CropMode : public ShapeMode {
public:
    using ShapeMode::ShapeMode;
    ShapeModeKind kind() const override { return ShapeModeKind::Crop; }

protected:
    void read() override
    {
        const ShapeVisual *v = visual();
        if (!v)
            return;
        const RelativeRectangle crop = fill().sourceRectangle();
        m_frame = v->rect();
        // A frame 1000 wide with a quarter cut off left and right shows 0.5 of the picture, so the
        // whole is 2000 wide and starts at -500. Negative crops give a part above 1 and a picture
        // smaller than the frame. The lower bound keeps the division finite when the crops add up
        // to 1 or more.
        const double partX = qMax(1e-3, 1 - crop.left - crop.right), partY = qMax(1e-3, 1 - crop.top - crop.bottom);
        const QSizeF whole(m_frame.width() / partX, m_frame.height() / partY);
        m_picture = { QPointF(-crop.left * whole.width(), -crop.top * whole.height()), whole };
    }

    int grabAt(const QPointF &point) override
    {
        if (m_frame.isEmpty())
            return None; // it shows no part of the picture
        const double near = onScreen(Grab) * reachOfPointer();
        // Handles are asked before the picture, which would otherwise cover them. In a small frame
        // their areas overlap and the lowest number wins.
        for (int i = 0; i < 8; ++i) {
            const QPointF away = handle(i) - point;
            if (std::abs(away.x()) <= near && std::abs(away.y()) <= near)
                return i;
        }
        return (m_picture | m_frame).contains(point) ? Picture : None;
    }

    int cursorFor(int grab) const override
    {
        constexpr int cursors[] = { CursorSizeFalling, CursorSizeVertical, CursorSizeRising, CursorSizeHorizontal };
        // Opposite handles are four numbers apart and share a cursor: 0 and 4, the top left and
        // bottom right corners, both give the falling one.
        return grab == Picture ? int(CursorMove) : cursors[grab % 4];
    }

    void beginDrag(int grab, const QPointF &from, ZAV_ShiftState) override
    {
        m_grab = grab;
        m_from = from;
        m_oldFrame = m_frame;
        m_oldPicture = m_picture;
    }

    void drag(const QPointF &point, ZAV_ShiftState shift) override
    {
        // The way counts from the press and is added to the copies, so a side stopped at its
        // smallest distance follows again once the pointer comes back.
        const QPointF way = point - m_from;
        if (m_grab == Picture) {
            m_picture = m_oldPicture.translated(way);
            return;
        }
        QRectF frame = m_oldFrame;
        const double least = onScreen(Smallest);
        const int across = Across[m_grab], down = Down[m_grab];
        if (across < 0)
            frame.setLeft(qMin(frame.left() + way.x(), frame.right() - least));
        else if (across > 0)
            frame.setRight(qMax(frame.right() + way.x(), frame.left() + least));
        if (down < 0)
            frame.setTop(qMin(frame.top() + way.y(), frame.bottom() - least));
        else if (down > 0)
            frame.setBottom(qMax(frame.bottom() + way.y(), frame.top() + least));
        if (shift & ShiftKey && across && down) {
            // Corners keep the proportions.
            const double height = frame.width() * m_oldFrame.height() / m_oldFrame.width();
            down < 0 ? frame.setTop(frame.bottom() - height) : frame.setBottom(frame.top() + height);
        }
        m_frame = frame;
    }

    HRESULT apply() override
    {
        if (m_frame == m_oldFrame && m_picture == m_oldPicture)
            return S_FALSE;
        // Fractions of the whole picture, the reverse of read: a frame from 0 to 1000 on a picture
        // from -500 to 1500 gives 500 / 2000 = 0.25 on both sides. A frame reaching past the
        // picture gives negative values.
        const RelativeRectangle crop((m_frame.left() - m_picture.left()) / m_picture.width(),
            (m_frame.top() - m_picture.top()) / m_picture.height(),
            (m_picture.right() - m_frame.right()) / m_picture.width(),
            (m_picture.bottom() - m_frame.bottom()) / m_picture.height());
        Fill changed = fill();
        changed.setSourceRectangle(crop);
        AbstractShape *s = shape();
        s->notifyModelChanging(ChangeHint::Fill);
        s->hasPictureProp() ? s->setPicture(changed) : s->setFill(changed);
        s->notifyModelChanged(ChangeHint::Fill);
        if (m_frame != m_oldFrame)
            place(m_frame);
        return S_OK;
    }

    void paint(zpt::PainterExt *painter) override
    {
        // All of the picture, dim where it is cut off.
        Fill whole(FillPicture);
        whole.setBlip(fill().blip());
        whole.mutableBlip().mutableEffects().removeAll(AlphaModulateFixedEffect::TypeCode); // or the shape below shows through
        whole.setStretched(true);
        FillArea area;
        area.rect = m_picture;
        QPainterPath all;
        all.addRect(m_picture);
        fillPath(*painter, all, { shape()->colorScheme(), whole }, area);
        QPainterPath outside; // a hole: sides that nearly coincide can't be told apart by subtraction
        outside.addRect(m_picture);
        outside.addRect(m_picture & m_frame);
        QPainterPath inside;
        inside.addRect(m_frame);
        painter->fillPath(outside, QColor(0, 0, 0, 128));
        const QPen rim = zpt::PainterFactory::hairLinePen(Qt::white); // seen on black pictures, too
        painter->strokePath(inside, rim);

        const QPainterPathStroker bar(QPen(Qt::black, onScreen(HandleWidth), Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin));
        // Along a side lie two corner marks and one in the middle, so a third of the side for each
        // keeps them from running into one another.
        const QSizeF room = m_frame.size() / 3;
        const double x = qMin(onScreen(HandleLength), room.width()), y = qMin(onScreen(HandleLength), room.height());
        for (int i = 0; i < 8; ++i) {
            const QPointF p = handle(i), alongX(x, 0), alongY(0, y);
            QPainterPath mark;
            if (Across[i] && Down[i]) {
                mark.moveTo(p - alongX * Across[i]);
                mark.lineTo(p);
                mark.lineTo(p - alongY * Down[i]);
            } else {
                const QPointF half = (Across[i] ? alongY : alongX) / 2;
                mark.moveTo(p - half);
                mark.lineTo(p + half);
            }
            const QPainterPath shown = bar.createStroke(mark).simplified();
            painter->fillPath(shown, Qt::black);
            painter->strokePath(shown, rim);
        }
    }

    QRectF area() const override
    {
        const double more = onScreen(HandleWidth);
        return (m_picture | m_frame).adjusted(-more, -more, more, more);
    }
    const WCHAR *stepName() const override { return NamedText("Crop Picture").characters(); }

private:
    // Numbered clockwise from the top left corner. -1 stands for the left or top side, 1 for the
    // right or bottom, 0 for a direction in which the handle moves nothing.
    static constexpr int Across[] = { -1, 0, 1, 1, 1, 0, -1, -1 }, Down[] = { -1, -1, -1, 0, 1, 1, 1, 0 };

    Fill fill() const { return shape()->hasPictureProp() ? shape()->picture() : shape()->fill(); }
    QPointF handle(int i) const
    {
        return m_frame.center() + QPointF(Across[i] * m_frame.width(), Down[i] * m_frame.height()) / 2;
    }

    int m_grab = None;
    QPointF m_from;
    QRectF m_frame, m_picture, m_oldFrame, m_oldPicture;
};

}

zbase::tv_stdptr<ShapeMode> createCropMode(ShapeTreeControl *control, AbstractShape *picture)
{
    return zbase::adoptPtr<ShapeMode>(zbase::KComObject<CropMode>::create(control, picture));
}

}
