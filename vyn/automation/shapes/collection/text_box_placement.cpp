/*
 * Finds the place of a typed text box on a slide and scales its text to the height of the slide. A
 * box takes the starting corner of a layout placeholder that the slide has not used yet, or else
 * the middle of the page, and is then moved aside while another text shape starts at the same
 * corner. Placement works in EMU and just returns a rectangle, whereas the scaling works from
 * twips and changes the text of the box itself. The two share no state.
 */
#include "vyn/automation/shapes/collection/text_box_placement.h"

#include "core/base/units.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/text_face.h"
#include "core/text/text_format.h"
#include "core/text/text_target.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/titles.h"
#include "vyn/model/text/text_frame.h"
#include "vyn/view/panes/pane_lookups.h"

using namespace drawing;

namespace {

/// What of a box makes it like another: its kind and the way its text runs.
struct BoxKind {
    TextBoxType type;
    bool vertical;

    // A placeholder without a type counts as body, so it can serve a body box but not a title or
    // subtitle.
    bool fits(PlaceholderType placeholder, bool hasType) const
    {
        switch (type) {
        case TextBoxType::Title:
            return isTitleType(placeholder);
        case TextBoxType::Subtitle:
            return placeholder == PlaceholderSubtitle;
        default:
            return placeholder == PlaceholderBody || !hasType;
        }
    }
    /// The corner that text starts from.
    QPointF anchor(const QRectF &rect) const { return vertical ? rect.topRight() : rect.topLeft(); }
};

// Other vertical types count as horizontal, as does a shape without text properties, so they are
// anchored at the top left.
bool isVertical(const AbstractShape *shape)
{
    const AbstractTextFrameProperty *text = shape->textFrameProperty();
    return text && text->verticalType() == TextVerticalType::EastAsian;
}

// Placeholders give None even if their frame has a type; freePlaceholder matches them separately
// from boxes.
TextBoxType typeOf(const AbstractShape *shape)
{
    const auto *frame = shape->isPlaceholder() ? nullptr : dynamic_cast<const VynTextFrame *>(shape->textFrame());
    return frame ? frame->textBoxType() : TextBoxType::None;
}

QVector<VynIndividualShape *> placeholdersFor(ISlideBase *page, const BoxKind &kind)
{
    QVector<VynIndividualShape *> found;
    for (VynIndividualShape *shape : slidePlaceholders(page)) {
        const Placeholder &value = shape->placeholderValue();
        if (kind.fits(value.type(), value.hasType()) && isVertical(shape) == kind.vertical)
            found.append(shape);
    }
    return found;
}

QRectF rectOf(const AbstractShape *shape)
{
    return { shape->offset(), shape->extents() };
}

/// The layout's placeholder that the slide has no counterpart of yet, neither as placeholder nor as box.
const VynIndividualShape *freePlaceholder(ISlideBase *slide, const BoxKind &kind, const QVector<QRectF> &boxes)
{
    ISlideBase *layout = slide->getFollowedSlide();
    if (!layout)
        return nullptr;
    QVector<VynIndividualShape *> used = placeholdersFor(slide, kind);
    for (VynIndividualShape *offered : placeholdersFor(layout, kind)) {
        // A body placeholder is used up just by the shape that follows it, while for titles and
        // subtitles one of the fitting kind is enough.
        const auto same = std::find_if(used.begin(), used.end(), [&](const VynIndividualShape *shape) {
            return kind.type != TextBoxType::Body || shape->follow() == offered;
        });
        if (same != used.end()) {
            // Each slide placeholder cancels one offer. With two bodies in the layout and one on
            // the slide that follows the first, the second is still offered.
            used.erase(same);
            continue;
        }
        const QPointF anchor = kind.anchor(rectOf(offered));
        const bool isTaken = std::any_of(
            boxes.begin(), boxes.end(), [&](const QRectF &box) { return kind.anchor(box) == anchor; });
        if (!isTaken)
            return offered;
    }
    return nullptr;
}

// The type is the index into the table, so its order must match the enum; negative values take the
// first row. On a page of 9144000 by 6858000 the third row gives 3048000 by 367200, or 460800 by
// 4572000 for vertical text.
QSizeF usualSize(const BoxKind &kind, const QSizeF &page)
{
    // Of the page's length along the text, and EMU across it.
    constexpr struct {
        double share, verticalShare, height, width;
    } sizes[] = { { 2 / 3., 2 / 3., 860400, 950400 }, { 0.5, 0.5, 460800, 550800 }, { 1 / 3., 2 / 3., 367200, 460800 } };
    const auto &size = sizes[std::max(0, int(kind.type))];
    return kind.vertical ? QSizeF(size.width, page.height() * size.verticalShare)
                         : QSizeF(page.width() * size.share, size.height);
}

/// Down and on; from a centre that has reached an edge of the page, around along the edges.
QPointF wayAside(const QPointF &centre, const QSizeF &page, double step)
{
    const auto at = [](double a, double b) { return std::abs(a - b) < 1; };
    const double x = centre.x(), y = centre.y(), right = page.width() - x, down = page.height() - y;
    // Top and bottom are tested before the sides, which settles the corners. The path runs left
    // along the top, down the left side, right along the bottom and up the right side, and stops
    // at each corner because the step is cut to what remains.
    if (at(y, 0))
        return at(x, 0) ? QPointF(0, step) : QPointF(-std::min(step, x), 0);
    if (at(down, 0))
        return at(right, 0) ? QPointF(0, -step) : QPointF(std::min(step, right), 0);
    if (at(x, 0))
        return { 0, std::min(step, down) };
    if (at(right, 0))
        return { 0, -std::min(step, y) };
    return { std::min(step, right), std::min(step, down) };
}

}

// Untyped boxes and placeholders come back unchanged. For the others a given size is kept, but the
// given position is always replaced.
QRectF placeOfTypedTextBox(ISlideBase *slide, const AbstractShape *box, QRectF rect)
{
    const BoxKind kind { typeOf(box), isVertical(box) };
    if (kind.type == TextBoxType::None)
        return rect;
    const QSizeF page = getSlideSizeF(slide->getPresentation()) * EmuPerTwip;
    QVector<QRectF> all, alike;
    for (const AbstractShape *shape : collectSlideShapes(slide, [](AbstractShape *one) { return one->hasTextFrame(); })) {
        // The box may already be on the slide and must not push itself aside.
        if (shape == box)
            continue;
        all.append(rectOf(shape));
        if (typeOf(shape) == kind.type && isVertical(shape) == kind.vertical)
            alike.append(all.last());
    }
    // The size has to be settled before the move, since the top right corner and the centre both
    // depend on it.
    if (rect.isEmpty())
        rect.setSize(usualSize(kind, page));
    if (const VynIndividualShape *model = freePlaceholder(slide, kind, alike)) {
        const QPointF anchor = kind.anchor(rectOf(model));
        kind.vertical ? rect.moveTopRight(anchor) : rect.moveTopLeft(anchor);
    } else {
        rect.moveCenter({ page.width() / 2, page.height() / 2 });
    }
    // Beside what starts at the same corner.
    for (int i = 0; i < all.size(); ++i) {
        if (kind.anchor(all[i]) != kind.anchor(rect))
            continue;
        // Half the other box across its lines: one 460800 high moves a horizontal box by 230400
        // right and down.
        const double step = (kind.vertical ? all[i].width() : all[i].height()) / 2;
        // For vertical text x is mirrored on the way in and the result negated, so the same steps
        // lead down and to the left.
        const QPointF way = wayAside({ kind.vertical ? page.width() - rect.center().x() : rect.center().x(), rect.center().y() }, page, step);
        rect.translate(kind.vertical ? -way.x() : way.x(), way.y());
        all.remove(i);
        // The search starts over because the new corner may match a box passed earlier. It ends
        // because each box is removed once it has pushed.
        i = -1;
    }
    return rect;
}

// Multiplies the present values, so a second call would scale them again. A slide 5400 twips high
// gives a ratio of 0.5, and size 18 becomes 9.
void fitLetters(AbstractShape *box, IPresentation *presentation)
{
    constexpr double UsualHeight = 10800, Unseen = 0.01; // twips
    const double ratio = slideSize(presentation).height() / UsualHeight;
    if (std::abs(ratio - 1) <= Unseen)
        return;
    const TextTarget text({ wholeText(box->makeTextFrame()) });
    text.changeRuns([ratio](IKTextFont *font, const TextPiece &run) {
        int size = 0;
        run.font()->GetSize(&size);
        return font->SetSize(qRound(size * ratio));
    });
    // Spaces in points too, or larger lines would lie on each other.
    text.changeParas([ratio](KTextParaBase *para, const TextPiece &) {
        // Stays S_FALSE when the paragraph has no spacing to change.
        HRESULT hr = S_FALSE;
        const auto fit = [&](auto get, auto set) {
            float amount = 0;
            int inLines = 1;
            // Spacing counted in lines is left alone, since it already grows and shrinks with the
            // letters.
            if (SUCCEEDED((para->*get)(&amount, &inLines)) && !inLines && amount > 0)
                hr = (para->*set)(float(amount * ratio), false);
        };
        fit(&KTextParaBase::GetLineSpacing, &KTextParaBase::SetLineSpacing);
        fit(&KTextParaBase::GetSpaceBefore, &KTextParaBase::SetSpaceBefore);
        fit(&KTextParaBase::GetSpaceAfter, &KTextParaBase::SetSpaceAfter);
        return hr;
    });
}
