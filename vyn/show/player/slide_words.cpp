/*
 * Gathers the places on a slide where people read something, as polygons in twips. slideWords
 * climbs from the slide through the pages it follows, and addWords descends from each top shape
 * through its groups, adding an entry per seen line of text or one for a whole table, chart, ink
 * or foreign frame. Entries keep the ids by which isOf matches them to animated objects.
 */
#include "vyn/show/player/slide_words.h"

#include "core/base/units.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_visual.h"
#include "core/text/seen_lines.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/images/slide_links.h"
#include "vyn/view/panes/pane_lookups.h"

#include <algorithm>

using drawing::AbstractShape;

bool SlideWords::isOf(const AnimatedObject &object) const
{
    // A paragraph of -1, as tables and charts have, fails here, so only an animation of the whole
    // object can concern them.
    const bool hasParagraph = paragraph >= 0 && object.firstParagraph <= paragraph && paragraph <= object.lastParagraph;
    return object.pagesAbove == pagesAbove && object.whole < 0 && (object.isWhole() || hasParagraph)
        && std::find(shapes.begin(), shapes.end(), object.shape) != shapes.end();
}

static bool isShown(const AbstractShape *shape, int pagesAbove)
{
    const VynIndividualShape *placeholder = asPlaceholder(shape);
    // Placeholders count only on the slide itself, and there all but the slide number.
    return !shape->isHidden() && (!placeholder || (!pagesAbove && placeholder->placeholderType() != PlaceholderSlideNumber));
}

static void addWords(AbstractShape *shape, AbstractVisual *page, std::vector<unsigned> around, int pagesAbove, std::vector<SlideWords> *found)
{
    if (!isShown(shape, pagesAbove))
        return;
    // The list is a copy, so siblings don't get each other's ids; shape 7 in group 3 gives 7, 3.
    around.insert(around.begin(), shape->id());
    if (shape->hasTable() || shape->hasChart() || shape->isInk() || shape->isForeignFrame()) {
        const QRectF points = pageRectOf(shape);
        found->push_back({ QRectF(points.topLeft() * TwipsPerPoint, points.size() * TwipsPerPoint), around, pagesAbove, -1 });
        return;
    }
    drawing::AbstractTextFrame *frame = shape->textFrame();
    auto *text = frame && frame->hasText() ? dynamic_cast<drawing::AbstractTextframeVisual *>(frame->getVisual(page->getContext())) : nullptr;
    if (text) {
        const QTransform toPage = turnedTextToPage(text, dynamic_cast<const drawing::ShapeVisual *>(shape->getVisual(page->getContext())), page);
        for (const SeenLine &line : seenLines(text)) {
            // The room is added before the line is turned onto the page, so it turns along: 400 by
            // 20 becomes 440 by 20.
            const double beside = qMin(line.place.width(), line.place.height());
            found->push_back({ toPage.map(QPolygonF(line.place.adjusted(-beside, 0, beside, 0))), around, pagesAbove, line.paragraph });
        }
    }
    for (AbstractModel *child : shape->children()) {
        if (auto *inner = dynamic_cast<AbstractShape *>(child))
            addWords(inner, page, around, pagesAbove, found);
    }
}

std::vector<SlideWords> slideWords(ISlideBase *slide, SlideImgGenerator *generator)
{
    std::vector<SlideWords> found;
    const QRectF area(QPointF(), getSlideSizeF(slide->getPresentation()));
    int pagesAbove = 0;
    // A page that doesn't display its master's shapes ends the climb, so nothing above it is
    // found.
    for (ISlideBase *page = slide; page; page = page->displayMasterShapes() ? page->getFollowedSlide() : nullptr, ++pagesAbove) {
        generator->withVisual(page, area, [&](AbstractVisual *visual) {
            for (AbstractModel *child : page->getShapeTree()->children()) {
                if (auto *shape = dynamic_cast<AbstractShape *>(child))
                    addWords(shape, visual, {}, pagesAbove, &found);
            }
        });
    }
    return found;
}
