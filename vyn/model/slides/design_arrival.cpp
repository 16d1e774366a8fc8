#include "vyn/model/slides/design_arrival.h"

#include "core/base/files_beside.h"
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape_place.h"
#include "core/runtime/dirs.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/animation_keeper.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"

#include <QBuffer>
#include <QImageReader>

using drawing::AbstractShape;
using zbase::tv_stdptr;

static const drawing::LinkFolder *placesOf(IPresentation *presentation)
{
    tv_stdptr<IKDrawingDataMgr> data;
    return presentation && SUCCEEDED(presentation->getDrawingDataManager(data.put())) ? &drawing::linkFolderOf(data->pictureStore()) : nullptr;
}

bool isPlaceOfStrangers(const QString &folder)
{
    return isForArrivals(folder) && !(folder + QLatin1Char('/')).startsWith(zrt::dirs::templates());
}

bool isFromStrangers(IPresentation *source, IPresentation *target)
{
    const drawing::LinkFolder *from = placesOf(source), *to = placesOf(target);
    return (from && (from->isOfStrangers() || isPlaceOfStrangers(from->path()))) || (to && to->isTakingInStrangers());
}

/// Its picture may be clear.
static bool isFilm(const AbstractShape *shape) { return shape->media() && shape->media()->mediaKind() == MediaVideo; }

/// Whether a moving picture has frames that come when nobody at home looks at it any more. Unpacks none of them: they may be thousands.
static bool hidesFrames(const zpt::VariantImage &moving)
{
    constexpr int Least = 20, Usual = 100, Longest = 10000; // milliseconds, as shows take them
    constexpr int Length = 8; // of what says how long a frame is seen
    static const QByteArray begin("\x21\xF9\x04", 3);
    const QByteArray bytes = moving.rawData();
    QBuffer buffer;
    buffer.setData(bytes);
    int untimed = moving.format() == "gif" ? QImageReader(&buffer, "gif").imageCount() : Longest, time = 0;
    for (int at = bytes.indexOf(begin); at >= 0 && at + Length <= bytes.size() && time <= Longest; at = bytes.indexOf(begin, at + 1)) {
        const int delay = 10 * (quint8(bytes[at + 4]) | quint8(bytes[at + 5]) << 8);
        time += delay < Least ? Usual : delay;
        --untimed;
    }
    return time + qMax(0, qMin(untimed, Longest)) * Usual > Longest;
}

/// People write under the first frame, and the audience would see the others.
static void makeStill(AbstractShape *shape, IKPictureStore *store)
{
    const zpt::VariantImage moving = drawing::movingPicture(shape);
    tv_stdptr<IKBlipAtom> first;
    if (moving.isNull() || !hidesFrames(moving) || FAILED(store->createFromImage(BlipPng, moving.toImage(), first.put())))
        return;
    drawing::Fill picture = drawing::pictureOf(shape);
    drawing::Blip blip = picture.blip();
    blip.setBlipAtom(first.get());
    picture.setBlip(blip);
    drawing::setPictureOf(shape, picture);
}

/// Buttons are smaller. A pane over the page may be nearly clear, or as white as what lies below it.
static bool isPane(const AbstractShape *shape, const QSizeF &page)
{
    constexpr double Part = 0.25;
    const QSizeF size = drawing::parentToPage(*shape).mapRect(drawing::placeOf(*shape)).size();
    return size.width() * size.height() > Part * page.width() * page.height();
}

void designArrived(ISlideBase *page, bool isOfStrangers)
{
    if (animationKeeper())
        animationKeeper()->designArrived(page, isOfStrangers);
    tv_stdptr<IKDrawingDataMgr> data;
    if (!isOfStrangers || FAILED(page->getPresentation()->getDrawingDataManager(data.put())))
        return;
    const QSizeF size = slideSize(page->getPresentation()) * EmuPerTwip;
    visitShapes(page->getShapeTree(), [&](AbstractShape *shape) {
        makeStill(shape, data->pictureStore());
        if (!shape->isPlaceholder() && !isFilm(shape) && !showsNothing(shape) && !isPane(shape, size))
            return;
        shape->setMedia(nullptr);
        if (const auto kept = zbase::queryInterface<IKPresClientData>(shape->GetClientData()))
            kept->setActionSettings(nullptr);
    });
}
