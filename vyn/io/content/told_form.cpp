/*
 * Works out how a shape is told to programs whose letters can't turn within it. The constructor
 * finds the old type and its adjustments first, then moves any turn of the text into the shape's
 * rotation and turns the outline back by as much. After that it compares the room for text here
 * with the room that others leave, and the difference becomes the insets. turn() later uses the
 * finished outline to correct gradients.
 */
#include "vyn/io/content/told_form.h"

#include "core/drawing/fill.h"
#include "core/drawing/geometry_program.h"
#include "core/drawing/old_adjustments.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_types.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream_face.h"
#include "vyn/io/content/text_room.h"
#include "vyn/model/shapes/individual_shape.h"

#include <algorithm>
#include <cmath>

using namespace drawing;
using zbase::tv_stdptr;

/// Degrees, from 0.
static double turnOf(const VynIndividualShape *shape, const AbstractTextFrame *text)
{
    constexpr double Whole = 360, Rounding = 0.01;
    if (!text || !text->hasText() || text->verticalType() != TextVerticalType::Horizontal)
        return 0;
    // Upright text doesn't follow its shape, so the shape's turn on the page is taken off: 0 for
    // the text in a shape at 30 gives -30, which the next line makes 330.
    const double turn = text->textFrameRotation().degree() - (text->upRight() ? turnOnPage(*shape) : 0);
    const double own = std::fmod(std::fmod(turn, Whole) + Whole, Whole);
    return own < Rounding || own > Whole - Rounding ? 0 : own;
}

bool isTextTurned(const VynIndividualShape *shape, const AbstractTextFrame *text)
{
    return turnOf(shape, text) != 0;
}

/// For programs that know the form but have other usual ones, so also those that nobody has touched.
static std::vector<double> adjustmentsOf(const Geometry2D &geometry)
{
    // Values count by their place in defaults(), so this order leads and stated values are only
    // looked up in it. The geometry mustn't be null.
    const auto form = geometry.data()->program();
    std::vector<double> all;
    for (const auto &[name, usual] : form->defaults()) {
        double value = usual;
        for (const auto &[own, stated] : geometry.data()->adjustValues())
            value = form->adjustName(own.value()) == name.value() ? stated : value;
        all.push_back(value);
    }
    return all;
}

/// On its side it is the same form again.
static bool isEvenForm(PresetShapeType type)
{
    // After a quarter turn, swapping width and height is enough for these.
    return type == ShapeRect || type == ShapeRoundRect || type == ShapeEllipse;
}

/// On the sides where nobody sees it: letters stay where they are.
static void widen(QRectF &space, const QRectF &others, const AbstractTextFrame *text, bool isInForm)
{
    // The first paragraph decides for the whole text. Centred text with 10 free on the left and 30
    // on the right may grow by 20, 10 on each side, so that its middle stays. Text that is neither
    // centred nor right-aligned grows only to the right.
    constexpr double OtherFont = 1.25, OtherForm = 2; // where others leave less room
    const double left = std::max(0.0, space.left() - others.left()), right = std::max(0.0, others.right() - space.right());
    tv_stdptr<KTextParaBase> first;
    text->textstream()->GetCurTextPara(0, first.put(), nullptr);
    const int align = first ? int(first->GetPropA(Pap::Alignment, nullptr, nullptr)) : int(TxAlignLeft);
    const double room = align == TxAlignCenter ? 2 * std::min(left, right) : align == TxAlignRight ? left : right;
    const double more = missingRoom(text, space.width(), room, isInForm ? OtherForm : OtherFont);
    const double before = align == TxAlignCenter ? more / 2 : align == TxAlignRight ? more : 0;
    space.adjust(-before, 0, more - before, 0);
}

ToldForm::ToldForm(const VynIndividualShape *shape, const QSizeF &own, const AbstractTextFrame *text)
    : size(own)
    , rotation(shape->rotation().degree())
{
    const Geometry2D form = shape->geometryFetcher();
    const PresetShapeType preset = form.isNull() ? ShapeRect : form.type();
    // Types below OldFreeform are raised to it. A text box of another form than a rectangle is
    // told by its form.
    type = std::max(shape->isTextBox() && preset == ShapeRect ? int(OldTextBox) : oldShapeType(preset), int(OldFreeform));
    if (type > OldFreeform && !form.isNull()) {
        // Without a result the shape becomes a freeform, and adjustments stay empty.
        const auto told = oldAdjustments(type, adjustmentsOf(form), own);
        type = told ? type : int(OldFreeform);
        adjustments = told.value_or(adjustments);
    }
    const auto spaceIn = [&form](const QSizeF &size) { return form.isNull() ? QRectF({}, size) : form.textRect(size); };
    const QRectF usual = spaceIn(own);
    const QMargins inner = text ? text->textInset() : QMargins();
    QRectF space = usual - QMarginsF(inner);
    if (const double turn = turnOf(shape, text); turn != 0) {
        constexpr double Quarter = 90, Half = 180;
        const QPointF middle(own.width() / 2, own.height() / 2);
        // Letters are never mirrored, but those of a shape that is upside down stand on their head.
        const double more = turn + (shape->verticalFlipped() ? Half : 0);
        // What is called last acts first on a point: it is mirrored, then turned back. A shape of
        // 200 by 100 with text at 90 becomes 100 by 200, and its rotation grows by 90.
        QTransform around;
        around.rotate(-std::fmod(more, 2 * Half));
        around.scale(shape->horizontalFlipped() ? -1 : 1, shape->verticalFlipped() ? -1 : 1);
        size = around.mapRect(QRectF(-middle, own)).size();
        const QPointF now(size.width() / 2, size.height() / 2);
        // Turns around the middle, then moves to the new one. In that example the corner 0, 0
        // arrives at 0, 200.
        outline = QTransform::fromTranslate(-middle.x(), -middle.y()) * around * QTransform::fromTranslate(now.x(), now.y());
        rotation = std::fmod(rotation + more, 2 * Half);
        isTurned = true;
        // Compared exactly, so even a turn of 90.01 makes a freeform.
        if (!isEvenForm(preset) || std::fmod(turn, Quarter) != 0)
            type = OldFreeform;
        // Only the middle of the text space follows the outline. Its width and height stay, as the
        // letters now lie straight.
        space.translate(around.map(usual.center() - middle) + now - usual.center());
    }
    // Others put words also where an old chevron has its notch.
    const QRectF others = type == OldFreeform || type == OldChevron ? QRectF({}, size) : spaceIn(size);
    if (text && text->hasText())
        widen(space, others, text, others.width() < size.width());
    const QMargins told = QMarginsF(space.left() - others.left(), space.top() - others.top(), others.right() - space.right(),
        others.bottom() - space.bottom()).toMargins();
    // Texts of diagrams may reach over their shape. Other programs take a length below zero for a huge one, so the text keeps its
    // width then and moves.
    const auto within = [](int own, int opposite) { return std::max(0, own + std::min(0, opposite)); };
    // What is missing on one side is taken from the other: -300 on the left and 1000 on the right
    // become 0 and 700.
    insets = { within(told.left(), told.right()), within(told.top(), told.bottom()), within(told.right(), told.left()),
        within(told.bottom(), told.top()) };
}

void ToldForm::turn(Fill &fill) const
{
    if (!isTurned || fill.type() != FillGradient || !fill.hasLinearAngle() || !fill.rotateWithShape())
        return;
    // Polar angles run against the clock and those of the fill with it, hence the minus here and
    // the 360 below. With the outline turned back by 90, a fill at 0 becomes 270, which the
    // greater rotation makes up for on the page.
    const QLineF before = QLineF::fromPolar(1, -fill.linearAngle().degree()), after = outline.map(before);
    fill.setLinearAngle(Angle::fromDegree(std::fmod(360 - after.angle(), 360)));
}
