#include "vyn/model/design/word_places.h"

#include "core/base/units.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/shape_place.h"
#include "core/layer/visuals_for_now.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "vyn/model/shapes/fit_text.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"

#include <algorithm>

using drawing::AbstractShape;

/// On the page, in EMU. Empty without words.
static QRectF placeOfWords(AbstractShape *shape)
{
    drawing::AbstractTextFrame *frame = shape->textFrame();
    drawing::AbstractTextframeVisual *visual = frame && frame->hasText() ? frame->textVisual() : nullptr;
    if (!visual)
        return {};
    const QRectF place = visual->calcTransFromCurrent2Root().mapRect(visual->calcTextRegion(nullptr, true, 0));
    return { place.topLeft() * EmuPerTwip, place.size() * EmuPerTwip };
}

/// Empty where one sees through.
static QRectF seenPlace(AbstractShape *shape)
{
    const auto *single = dynamic_cast<VynIndividualShape *>(shape);
    const bool isClear = single && !single->picID() && !single->hasGraphicData() && !single->fillFetcher().isVisible();
    return isClear ? placeOfWords(shape) : drawing::placeOf(*shape);
}

WordPlaces::Shapes WordPlaces::touching(VynIndividualShape *words) const
{
    // Lines are higher than their letters.
    QRectF place = placeOfWords(words);
    const double air = place.height() / 8;
    place.adjust(0, air, 0, -air);
    Shapes found;
    for (AbstractShape *other : collectSlideShapes(m_slide, [words](AbstractShape *shape) { return shape != words && shape->hasTransform2D(); })) {
        if (place.intersects(seenPlace(other)))
            found.push_back(other);
    }
    return found;
}

WordPlaces::WordPlaces(ISlide *slide)
    : m_slide(slide)
{
    const VisualsForNow measured(slide->getSlideLayer());
    for (VynIndividualShape *shape : slidePlaceholders(slide)) {
        // Other programs write down the design's own place as well.
        const drawing::Transform2D *place = shape->transform2DFetcher(), *usual = shape->follow() ? shape->follow()->transform2DFetcher() : nullptr;
        if (place && usual && *place == *usual && !isHeaderFooterType(shape->placeholderType()) && !placeOfWords(shape).isEmpty())
            m_before.push_back({ shape, *place, touching(shape) });
    }
}

void WordPlaces::keepFree() const
{
    const VisualsForNow measured(m_slide->getSlideLayer());
    for (const Words &words : m_before) {
        if (!words.shape->getParent() || words.shape->hasTransform2D())
            continue;
        const Shapes now = touching(words.shape);
        const auto isNew = [&words](const AbstractShape *shape) { return std::find(words.touched.begin(), words.touched.end(), shape) == words.touched.end(); };
        if (std::none_of(now.begin(), now.end(), isNew))
            continue;
        words.shape->setTransform2D(words.place);
        fitText(words.shape);
    }
}
