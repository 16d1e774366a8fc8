/*
 * Looks through the shapes of each slide for a control whose raw parts name the Flash class, and
 * stops at the first slide that has one.
 */
#include "vyn/model/slides/flash_objects.h"

#include "core/drawing/shape.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"

#include <algorithm>

static bool isFlashObject(drawing::AbstractShape *shape)
{
    constexpr int64_t Most = 0x10000; // what says which program an object belongs to is short
    const std::vector<zav::RawParts::Part> &parts = shape->rawParts().parts();
    return shape->isControlShape() && std::any_of(parts.begin(), parts.end(), [=](const zav::RawParts::Part &part) {
        // The size is asked first, so that long parts are never read. Upper case makes an id in
        // small letters match too.
        return part.bytes && part.bytes->size() < Most
            && part.bytes->read().toUpper().contains("D27CDB6E-AE6D-11CF-96B8-444553540000");
    });
}

bool hasFlashObjects(IPresentation *presentation)
{
    // The null after the last slide ends the loop.
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i) {
        if (!collectSlideShapes(slide, isFlashObject).empty())
            return true;
    }
    return false;
}
