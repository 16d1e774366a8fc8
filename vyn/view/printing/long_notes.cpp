/*
 * Measures the notes of a slide on their page, cuts them into stretches when they are too long for
 * it, and helps to paint words and surroundings separately. Places are found through the visuals
 * and mapped into the coordinates of the page's visual, so that they can be compared with each
 * other. stretchesOf fits the lines into the room that endOfRoom and topOfFurtherNotes leave.
 * showParts installs a filter that the painting asks about each visual, while drawPlainly paints
 * the words directly.
 */
#include "vyn/view/printing/long_notes.h"

#include "core/base/units.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_place.h"
#include "core/layer/draw_env.h"
#include "core/layer/visual.h"
#include "core/paint/painter_ext.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_layout.h"
#include "core/text/text_stream.h"
#include "vyn/model/design/shapes_below.h"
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

QRectF placeOfSlide(INotesPage *notes, AbstractVisual *page)
{
    return placeOn(page, GetPlaceholderShape(notes, PlaceholderSlideImage));
}

QRectF placeOfFrame(INotesPage *notes, AbstractVisual *page)
{
    return placeOn(page, GetPlaceholderShape(notes, PlaceholderBody));
}

double topOfFurtherNotes(INotesPage *notes, AbstractVisual *page)
{
    const QRectF place = placeOfSlide(notes, page);
    // A slide image at 900 gives 900, one at 200 gives 360, and so does a page without one.
    return place.isEmpty() ? kEdge : std::max(place.top(), kEdge);
}

static drawing::AbstractTextframeVisual *wordsOf(drawing::AbstractShape *shape, AbstractVisual *page)
{
    drawing::AbstractTextFrame *frame = shape ? shape->textFrame() : nullptr;
    return frame && frame->hasText() ? dynamic_cast<drawing::AbstractTextframeVisual *>(frame->getVisual(page->getContext())) : nullptr;
}

std::vector<QRectF> linesOf(drawing::AbstractShape *shape, AbstractVisual *page, double beside)
{
    const drawing::AbstractTextframeVisual *words = wordsOf(shape, page);
    const ZavRenderCache *text = words && words->viewHit() ? words->viewHit()->upToDateCache() : nullptr;
    // QTransform products apply the left factor first: from the layout into the text's visual,
    // then on to the page.
    const QTransform toPage = text ? words->renderMatrix() * words->calcTransFromCurrent2AncestorVisual(page) : QTransform();
    std::vector<QRectF> found;
    for (int i = 0; text && i < int(text->lines().size()); ++i) {
        const ZavRenderCache::Line &line = text->lines()[size_t(i)];
        const TxParagraph::Line &box = text->lineBox(i);
        const QString &letters = text->paragraphs()[size_t(line.paragraph)].layout->source().text;
        // Blank lines are left out. The others grow by beside at both ends, so 300 makes them 600
        // wider and lets them begin 300 earlier.
        if (!letters.midRef(box.start, box.length).trimmed().isEmpty())
            found.push_back(toPage.mapRect(QRectF(line.x + box.x - beside, line.top, box.width + 2 * beside, box.height)));
    }
    return found;
}

static bool isOutline(const AbstractModel *model)
{
    constexpr double Least = 36 * EmuPerPoint; // shorter ones would be read as a dash or a figure
    const auto *shape = dynamic_cast<const VynIndividualShape *>(model);
    if (!shape || shape->picID() || shape->hasGraphicData() || shape->fillFetcher().isVisible())
        return false;
    const QSizeF size = drawing::placeOf(*shape).size();
    // The longer side counts, because a straight horizontal line has no height.
    return std::max(size.width(), size.height()) >= Least;
}

bool areNotesCovered(INotesPage *notes)
{
    const drawing::AbstractShape *body = GetPlaceholderShape(notes, PlaceholderBody);
    VynShapeTree *shapes = notes->getShapeTree();
    // Later children lie in front, so the walk starts at the last one and stops at the body: what
    // lies behind it can't cover it.
    for (int i = shapes->childCount() - 1; i >= 0 && shapes->childAt(i) != body; --i) {
        if (body && !isOutline(shapes->childAt(i)) && coveredBy(*shapes->childAt(i)).intersects(coveredBy(*body)))
            return true;
    }
    return false;
}

/// Down to what stands below the text, such as the page's number.
static double endOfRoom(INotesPage *notes, drawing::AbstractShape *body, AbstractVisual *page)
{
    const QRectF own = placeOn(page, body);
    // On a page 15840 high, a frame from 7200 to 14000 gives 15480 at first. A page number at
    // 15100 begins below the frame's middle, 10600, and lowers the end to 15100.
    double end = std::max(page->rect().bottom() - kEdge, own.bottom());
    VynShapeTree *shapes = notes->getShapeTree();
    for (int i = 0; i < shapes->childCount(); ++i) {
        drawing::AbstractShape *other = shapes->childAt(i);
        QRectF place = other == body || other->isHidden() ? QRectF() : placeOn(page, other);
        for (const QRectF &line : place.isEmpty() ? std::vector<QRectF>() : linesOf(other, page, 0))
            place |= line; // long footers begin above their box
        if (!place.isEmpty() && place.top() >= own.center().y() && place.top() < page->rect().bottom())
            end = std::min(end, std::max(place.top(), own.top()));
    }
    return end;
}

std::vector<NotesStretch> stretchesOf(INotesPage *notes, AbstractVisual *page)
{
    drawing::AbstractShape *body = GetPlaceholderShape(notes, PlaceholderBody);
    drawing::AbstractTextframeVisual *text = wordsOf(body, page);
    KTextViewHitBase *layout = text ? text->viewHit() : nullptr;
    const QTransform toPage = text ? text->calcTransFromCurrent2AncestorVisual(page) : QTransform();
    // Types above TxScale rotate, shear or distort. Pages are cut at horizontal lines, which suits
    // neither such text nor vertical text, so both stay in one piece.
    if (!layout || text->isVertical() || toPage.type() > QTransform::TxScale)
        return {};

    const int count = layout->GetLineCount(), length = text->getTextStream()->GetLength();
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
            // The line that has no room moves on as a whole: the stretch before it ends at its top
            // and the next begins there.
            found.back().second = place.top();
            found.emplace_back(place.top(), place.bottom());
            // Stretches are measured in the uncut text, so the end moves along with it. If the
            // room ends at 15100 and further pages begin at 900, each has 14200 twips, and a line
            // at 15000 sets the next end to 29200.
            end = place.top() + endOfRoom(notes, body, page) - topOfFurtherNotes(notes, page);
        }
        found.back().second = std::max(found.back().second, place.bottom()); // an empty last line has no place
    }
    // A single stretch means that nothing has to be cut, which callers are told by an empty list.
    return found.size() > 1 ? found : std::vector<NotesStretch>();
}

static bool isWithin(const AbstractModel *model, const AbstractModel *outer)
{
    // With a null outer the walk runs off the root and the answer is false, so a placeholder that
    // doesn't exist claims no visual.
    while (model && model != outer)
        model = model->getParent();
    return model;
}

void showParts(INotesPage *notes, int parts, KDrawingEnvParam *environment)
{
    const drawing::AbstractShape *slide = GetPlaceholderShape(notes, PlaceholderSlideImage);
    drawing::AbstractShape *body = GetPlaceholderShape(notes, PlaceholderBody);
    const AbstractModel *words = body ? body->textFrame() : nullptr;
    // The filter outlives this call and holds plain pointers to the shapes, so they must exist for
    // as long as the environment is used.
    environment->share = [=](const AbstractVisual *visual) {
        const AbstractModel *model = visual->getModel();
        // Asked from the inside out, because the words lie within the body and would otherwise
        // count as its frame.
        const int part = isWithin(model, words) ? NotesWords : isWithin(model, body) ? NotesFrame : isWithin(model, slide) ? NotesSlide : NotesSurroundings;
        if (parts & part && (parts & NotesOutlines || !isOutline(model)))
            return PaintShare::Whole;
        // The words lie inside the frame, and both lie inside what counts as surroundings. Leaving
        // out an outer part therefore mustn't stop the painting from looking within it.
        return part == NotesWords ? PaintShare::Nothing : PaintShare::OnlyWithin;
    };
}

void drawPlainly(INotesPage *notes, AbstractVisual *page, zpt::PainterExt *painter)
{
    constexpr double Figure = 300; // beside the words
    drawing::AbstractShape *body = GetPlaceholderShape(notes, PlaceholderBody);
    for (const QRectF &line : linesOf(body, page, Figure))
        (*painter)->fillRect(line, Qt::white);
    drawing::AbstractTextframeVisual *words = wordsOf(body, page);
    DrawContent content;
    words->prepareDrawContent(content, DrawContent::UseTextColor);
    // Set only after the white boxes, whose places are in page coordinates. Transform and hint
    // aren't restored here, so whoever goes on drawing has to save the painter first.
    painter->setTransform(words->calcTransFromCurrent2AncestorVisual(page), true);
    painter->setRenderHints(QPainter::Antialiasing);
    words->draw(painter, &content);
}
