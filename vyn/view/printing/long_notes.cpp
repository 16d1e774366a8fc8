#include "vyn/view/printing/long_notes.h"

#include "core/drawing/shape.h"
#include "core/layer/draw_env.h"
#include "core/layer/visual.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_stream.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QTransform>

#include <algorithm>

constexpr double kEdge = 360; ///< twips at the bottom of the page that stay free

static QRectF placeOn(const AbstractVisual *page, drawing::AbstractShape *shape)
{
    const AbstractVisual *visual = shape ? shape->getVisual(page->getContext()) : nullptr;
    return visual ? visual->calcTransFromCurrent2AncestorVisual(page).mapRect(visual->rect()) : QRectF();
}

/// Down to what stands below the text, such as the page's number.
static double endOfRoom(INotesPage *notes, drawing::AbstractShape *body, AbstractVisual *page)
{
    const QRectF own = placeOn(page, body);
    double end = std::max(page->rect().bottom() - kEdge, own.bottom());
    VynShapeTree *shapes = notes->getShapeTree();
    for (int i = 0; i < shapes->childCount(); ++i) {
        drawing::AbstractShape *other = shapes->childAt(i);
        const QRectF place = other == body || other->isHidden() ? QRectF() : placeOn(page, other);
        if (!place.isEmpty() && place.top() >= own.center().y() && place.top() < page->rect().bottom())
            end = std::min(end, std::max(place.top(), own.top()));
    }
    return end;
}

QRectF placeOfSlide(INotesPage *notes, AbstractVisual *page)
{
    return placeOn(page, GetPlaceholderShape(notes, PlaceholderSlideImage));
}

double topOfFurtherNotes(INotesPage *notes, AbstractVisual *page)
{
    const QRectF place = placeOfSlide(notes, page);
    return place.isEmpty() ? kEdge : std::max(place.top(), kEdge);
}

std::vector<NotesStretch> stretchesOf(INotesPage *notes, AbstractVisual *page)
{
    drawing::AbstractShape *body = GetPlaceholderShape(notes, PlaceholderBody);
    drawing::AbstractTextFrame *frame = body ? body->textFrame() : nullptr;
    auto *text = frame && frame->hasText() ? dynamic_cast<drawing::AbstractTextframeVisual *>(frame->getVisual(page->getContext())) : nullptr;
    KTextViewHitBase *layout = text ? text->viewHit() : nullptr;
    const QTransform toPage = text ? text->calcTransFromCurrent2AncestorVisual(page) : QTransform();
    if (!layout || text->isVertical() || toPage.type() > QTransform::TxScale)
        return {};

    const int count = layout->GetLineCount(), length = frame->textstream()->GetLength();
    double end = endOfRoom(notes, body, page);
    std::vector<NotesStretch> found;
    for (int line = 0; line < count; ++line) {
        const int first = layout->LocateLineFirstGcp(line), next = line + 1 < count ? layout->LocateLineFirstGcp(line + 1) : length;
        const TxBeanGCPRange range { first, next - first };
        RECT rect;
        if (FAILED(text->getTxtRangeRect(&range, false, &rect, 0, false)))
            return {};
        const QRectF place = toPage.mapRect(QRectF(rect.left, rect.top, rect.width(), rect.height()));
        if (found.empty()) {
            found.emplace_back(place.top(), place.bottom());
        } else if (place.bottom() > end) {
            found.back().second = place.top();
            found.emplace_back(place.top(), place.bottom());
            end = place.top() + endOfRoom(notes, body, page) - topOfFurtherNotes(notes, page);
        }
        found.back().second = std::max(found.back().second, place.bottom()); // an empty last line has no place
    }
    return found.size() > 1 ? found : std::vector<NotesStretch>();
}

static bool isWithin(const AbstractModel *model, const AbstractModel *outer)
{
    while (model && model != outer)
        model = model->getParent();
    return model;
}

void showWithoutNotes(INotesPage *notes, bool isFurther, KDrawingEnvParam *environment)
{
    const AbstractModel *body = GetPlaceholderShape(notes, PlaceholderBody);
    const AbstractModel *slide = isFurther ? GetPlaceholderShape(notes, PlaceholderSlideImage) : nullptr;
    environment->share = [=](const AbstractVisual *visual) {
        const AbstractModel *model = visual->getModel();
        return isWithin(model, body) || (slide && isWithin(model, slide)) ? PaintShare::Nothing : PaintShare::Whole;
    };
}

void showOnlyNotes(INotesPage *notes, KDrawingEnvParam *environment)
{
    const AbstractModel *body = GetPlaceholderShape(notes, PlaceholderBody);
    environment->share = [=](const AbstractVisual *visual) {
        const AbstractModel *model = visual->getModel();
        return isWithin(model, body) ? PaintShare::Whole : isWithin(body, model) ? PaintShare::OnlyWithin : PaintShare::Nothing;
    };
}
