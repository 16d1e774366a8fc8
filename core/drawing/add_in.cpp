#include "core/drawing/add_in.h"

#include "core/drawing/shape.h"

#include <algorithm>

namespace drawing {

template <class Test>
static const zav::RawParts::Part *findPart(const AbstractShape *shape, Test test)
{
    const std::vector<zav::RawParts::Part> &parts = shape->rawParts().parts();
    const auto found = std::find_if(parts.begin(), parts.end(), test);
    return found == parts.end() ? nullptr : &*found;
}

const zav::RawParts::Part *addInOf(const AbstractShape *shape)
{
    return findPart(shape, [](const zav::RawParts::Part &part) { return part.name.endsWith(QLatin1String("/relationships/webextension")); });
}

zpt::VariantImage snapshotOfAddIn(const AbstractShape *shape)
{
    const zav::RawParts::Part *addIn = addInOf(shape);
    const zav::RawParts::Part *picture = addIn ? findPart(shape, [&](const zav::RawParts::Part &part) {
        return part.owner.startsWith(addIn->owner + QLatin1Char('#')) && part.name.endsWith(QLatin1String("/relationships/image"));
    }) : nullptr;
    return picture ? zpt::VariantImage::fromRawData(picture->bytes->read()) : zpt::VariantImage();
}

}
