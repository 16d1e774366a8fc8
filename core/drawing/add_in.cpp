/*
 * Picks a shape's add-in and its last picture out of the raw parts kept with the shape, and holds
 * decoded pictures in one cache for all callers.
 */
#include "core/drawing/add_in.h"

#include "core/drawing/shape.h"

#include <QCache>
#include <QMutex>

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
        // The picture must hang below the add-in's own owner. With owner "a", a part of "a#b"
        // fits, while one of "ab" does not.
        return part.owner.startsWith(addIn->owner + QLatin1Char('#')) && part.name.endsWith(QLatin1String("/relationships/image"));
    }) : nullptr;
    if (!picture)
        return {};
    // The same object for all views: they have pictures decoded aside, and ask again for what has come.
    constexpr int Most = 32;
    // Held during decoding too, as QCache does not lock by itself and even a lookup changes its
    // order of use.
    static QMutex lock;
    static QCache<QPair<uint32_t, qint64>, zpt::VariantImage> known(Most);
    const QMutexLocker guard(&lock);
    // Keyed by content, so shapes with equal bytes share one picture.
    const QPair<uint32_t, qint64> key(picture->bytes->checksum(), picture->bytes->size());
    if (!known.contains(key))
        known.insert(key, new zpt::VariantImage(zpt::VariantImage::fromRawData(picture->bytes->read())));
    // Copied out under the lock, since a later insert may delete the cached object.
    return *known.object(key);
}

}
