// How wide and how dashed the lines of shapes are, and how they end.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/format_helper.h"
#include "core/app/gallery/preview_gallery.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/base/units.h"
#include "core/drawing/shape.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/ui/galleries/tables/border_samples.h"

#include <QPainter>

#include <algorithm>
#include <array>

namespace {

// The common part of the three line galleries. The samples fill the model once, beforePopup()
// marks the one in use, and apply() writes the chosen one. Subclasses translate between a line and
// a table position with indexOf() and choose(), so the samples must be added in the order of the
// table.
class ShapeLineCommand : public KPreviewGalleryCommand {
public:
    ShapeLineCommand(QObject *host, QObject *parent, QVector<BorderSampleItem *> (*samples)(KGalleryAbstractModel *))
        : KPreviewGalleryCommand(host, parent)
    {
        auto *model = new KGalleryAbstractModel(nullptr, this);
        model->setColumns(1);
        for (BorderSampleItem *item : samples(model))
            model->addElement(item);
        // The list does not change after this, so the model is marked as complete instead of
        // waiting to be filled again.
        model->setDirty(false);
        setPreviewedSource(model);
    }
    void update() override { setEnabled(!selection::shapes().isEmpty() && selection::mayChange()); }
    void beforePopup() override
    {
        // Stays -1 if there is no target or if the line matches no entry of the table, and then no
        // sample is marked as current.
        int current = -1;
        // The comma expression stores the position first and then hands back false as the result
        // of the callback.
        if (const FormatTargetPtr target = KxFormatGetter::active().target(FormatOptionShape))
            target->read(FormatReach::Members, [&](FormatItem &item) { return current = indexOf(item.line()), false; });
        dataSource()->setCurrentIndex(current);
        KPreviewGalleryCommand::beforePopup();
    }

protected:
    void apply(int index) override
    {
        // The items are changed under one named step, so the choice carries a single name however
        // many shapes are selected.
        KxFormatGetter::active().change(FormatOptionShape, step(), FormatReach::Members, [&](FormatItem &item) {
            // The edit starts from the item's own line, while the test for visibility below asks
            // line(). An invisible line gets the text colour before the choice is applied, as a
            // new width or dash alone would show nothing.
            drawing::Outline line = item.ownLine();
            // Who chooses a line wants to see one.
            if (item.line().fill().type() == drawing::FillNone)
                line.setFill(drawing::Fill(drawing::Color(drawing::Color::Text1)));
            choose(line, size_t(index));
            return item.setLine(line);
        });
    }
    // Gives the table position of what the line has now, or -1 if the table does not hold it.
    virtual int indexOf(const drawing::Outline &line) const = 0;
    // Writes the entry at this position into the line. The index must lie within the table, since
    // it is used without a check.
    virtual void choose(drawing::Outline &line, size_t index) const = 0;
};

// Finds the first equal entry. The comparison is exact, so a value between two entries gives -1
// and not the nearest one.
template <class List, class Value> int placeIn(const List &list, const Value &value)
{
    const auto found = std::find(list.begin(), list.end(), value);
    return found == list.end() ? -1 : int(found - list.begin());
}

class KxVynSAShapesLineStyleCommand : public ShapeLineCommand {
public:
    KxVynSAShapesLineStyleCommand(QObject *host, QObject *parent)
        : ShapeLineCommand(host, parent, addBorderWidths)
    {
    }

private:
    // The three galleries look up their step names in this one translation context, although no
    // class here bears its name.
    QString step() const override { return QCoreApplication::translate("KxVynLineColorCommand", "Line Width"); }
    // Lines are measured in EMU and the table in points: 38100 EMU are looked up as 3 points.
    // choose() multiplies by the same factor, so a chosen width is found again when the gallery
    // opens next.
    int indexOf(const drawing::Outline &line) const override { return placeIn(kBorderPoints, line.width() / EmuPerPoint); }
    void choose(drawing::Outline &line, size_t index) const override { line.setWidth(kBorderPoints[index] * EmuPerPoint); }
};

class KxVynSAShapesDashStyleCommand : public ShapeLineCommand {
public:
    KxVynSAShapesDashStyleCommand(QObject *host, QObject *parent)
        : ShapeLineCommand(host, parent, addBorderDashes)
    {
    }

private:
    QString step() const override { return QCoreApplication::translate("KxVynLineColorCommand", "Dash Style"); }
    int indexOf(const drawing::Outline &line) const override { return placeIn(kBorderDashes, line.dashType()); }
    void choose(drawing::Outline &line, size_t index) const override
    {
        line.setDashType(kBorderDashes[index]);
        // A custom pattern left in the line would stand beside the preset just chosen, so it is
        // taken out.
        line.removeCustomDash();
    }
};

// Both ends are compared in order, so an arrow that points left differs from one that points
// right.
struct LineEnds {
    drawing::LineEndType begin, end;
    bool operator==(const LineEnds &other) const { return begin == other.begin && end == other.end; }
};

// The order here is the order in the gallery, and addLineEnds(), indexOf() and choose() all rely
// on it. The size must follow the number of rows: with too few rows the rest would be filled with
// zero values without any complaint from the compiler.
constexpr std::array<LineEnds, 11> kLineEnds { {
    { drawing::EndNone, drawing::EndNone },
    { drawing::EndNone, drawing::EndTriangle },
    { drawing::EndTriangle, drawing::EndNone },
    { drawing::EndTriangle, drawing::EndTriangle },
    { drawing::EndNone, drawing::EndArrow },
    { drawing::EndArrow, drawing::EndArrow },
    { drawing::EndNone, drawing::EndStealth },
    { drawing::EndNone, drawing::EndOval },
    { drawing::EndOval, drawing::EndTriangle },
    { drawing::EndOval, drawing::EndOval },
    { drawing::EndDiamond, drawing::EndDiamond },
} };

/// A line from left to right with its ends.
class LineEndsItem : public BorderSampleItem {
public:
    // The base class gets a plain solid line of width 1, but drawContent() paints the sample from
    // m_ends instead.
    LineEndsItem(KGalleryAbstractModel *model, const LineEnds &ends)
        : BorderSampleItem(model, drawing::DashSolid, 1)
        , m_ends(ends)
    {
    }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const QColor ink = KAppSkin::instance()->colors().text;
        // Half a pixel moves the line from the edge of a pixel row to its middle.
        const double size = px(8), y = rect.center().y() + 0.5;
        // The inset leaves room for ovals and diamonds, which are centred on the tip and so reach
        // beyond the line.
        const QPointF left(rect.left() + px(14), y), right(rect.right() - px(14), y);
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        painter->setPen(QPen(ink, KQIVStyle::dpiScaled(1.5)));
        painter->drawLine(left, right);
        drawEnd(painter, m_ends.begin, left, size, ink);
        // The negative size mirrors the same drawing, so that the right end reaches back to the
        // left.
        drawEnd(painter, m_ends.end, right, -size, ink);
        painter->restore();
    }

private:
    /// size: how far it reaches back into the line, negative to the left.
    static void drawEnd(QPainter *painter, drawing::LineEndType type, const QPointF &tip, double size, const QColor &ink)
    {
        // Height comes from the absolute size, so both directions are equally tall. With size 8
        // the corners lie 8 to the right of the tip and 4 above and below it; with -8 they lie 8
        // to the left.
        const double half = qAbs(size) / 2;
        const QPointF up = tip + QPointF(size, -half), down = tip + QPointF(size, half);
        painter->setBrush(type == drawing::EndArrow ? QBrush(Qt::NoBrush) : QBrush(ink));
        switch (type) {
        case drawing::EndNone: break;
        case drawing::EndTriangle: painter->drawPolygon(QVector<QPointF> { tip, up, down }); break;
        // The fourth point notches the back of the triangle at six tenths of its length, 4.8
        // behind the tip for a size of 8.
        case drawing::EndStealth: painter->drawPolygon(QVector<QPointF> { tip, up, tip + QPointF(size * 0.6, 0), down }); break;
        case drawing::EndDiamond: painter->drawPolygon(QVector<QPointF> { tip - QPointF(half, 0), tip - QPointF(0, half), tip + QPointF(half, 0), tip + QPointF(0, half) }); break;
        case drawing::EndOval: painter->drawEllipse(tip, half * 0.8, half * 0.8); break;
        case drawing::EndArrow: painter->drawPolyline(QVector<QPointF> { up, tip, down }); break;
        }
    }
    LineEnds m_ends;
};

// Adds one item for each row of kLineEnds, in the same order, so an index in the gallery is also
// an index in the table.
QVector<BorderSampleItem *> addLineEnds(KGalleryAbstractModel *model)
{
    QVector<BorderSampleItem *> items;
    for (const LineEnds &ends : kLineEnds)
        items.append(new LineEndsItem(model, ends));
    return items;
}

/// Closed forms have no ends.
bool canHaveEnds(const drawing::AbstractShape *shape)
{
    // A custom form counts as open without a look at its path; of the presets that are not
    // connectors, only lines and arcs do.
    const drawing::PresetShapeType form = shape->geometryType();
    return shape->isConnector() || form == drawing::ShapeLine || form == drawing::ShapeLineInv || form == drawing::ShapeArc
        || form == drawing::ShapeCustom;
}

class KxVynSAShapesArrowStyleCommand : public ShapeLineCommand {
public:
    KxVynSAShapesArrowStyleCommand(QObject *host, QObject *parent)
        : ShapeLineCommand(host, parent, addLineEnds)
    {
    }
    void update() override
    {
        const auto shapes = selection::shapes();
        // One suitable shape is enough, and an empty selection has none, so it disables the
        // gallery. apply() does not filter by canHaveEnds().
        setEnabled(std::any_of(shapes.begin(), shapes.end(), canHaveEnds) && selection::mayChange());
    }

private:
    QString step() const override { return QCoreApplication::translate("KxVynLineColorCommand", "Arrows"); }
    int indexOf(const drawing::Outline &line) const override
    {
        // The head belongs to the begin of the line and the tail to its end. choose() must keep
        // the same pairing, or the gallery would mark the mirrored sample.
        return placeIn(kLineEnds, LineEnds { line.headEndType(), line.tailEndType() });
    }
    void choose(drawing::Outline &line, size_t index) const override
    {
        line.setHeadEndType(kLineEnds[index].begin);
        line.setTailEndType(kLineEnds[index].end);
    }
};

const KCommandRegistration<KxVynSAShapesLineStyleCommand, KxMainWindow> widths(u"KxVynSAShapesLineStyleCommand");
const KCommandRegistration<KxVynSAShapesDashStyleCommand, KxMainWindow> dashes(u"KxVynSAShapesDashStyleCommand");
const KCommandRegistration<KxVynSAShapesArrowStyleCommand, KxMainWindow> arrows(u"KxVynSAShapesArrowStyleCommand");

}
