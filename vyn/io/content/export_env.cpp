/*
 * Collects what one write refers to, such as pictures, media and links, and paints shapes into
 * pictures where asked. Callers register an object and get its zero-based place in a list, or -1
 * when a sound or picture can't be made. Painted shapes end in the list of registerPicture, charts
 * directly as vector drawings where possible, the rest by way of registerImage. setCurrentSlide
 * comes first for each page, since colours, text styles and the dots left for painting depend on
 * it.
 */
#include "vyn/io/content/export_env.h"

#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/shape.h"
#include "core/paint/picture_formats.h"
#include "core/paint/vector_file.h"
#include "vyn/io/export/draw_util.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/view/images/slide_image_generator.h"

#include <QCryptographicHash>

#include <algorithm>
#include <cmath>
#include <vector>

using namespace drawing;
using zbase::tv_stdptr;

KVynExportEnv::KVynExportEnv(KPresentation *presentation)
    : m_presentation(presentation)
{
    presentation->getFontTable(m_fonts.put());
}

KVynExportEnv::~KVynExportEnv() = default;

void KVynExportEnv::setCurrentSlide(ISlideBase *page)
{
    m_page = page;
}

IThemeAgent *KVynExportEnv::theme() const
{
    return m_page ? m_page->getThemeAgent() : nullptr;
}

SchemeColorInterpreter KVynExportEnv::colors() const
{
    IThemeAgent *agent = theme();
    return agent ? agent->colorInterpreter() : SchemeColorInterpreter();
}

const FlatTextStyles &KVynExportEnv::textStyles()
{
    // Climbs until a page follows no other, so that pages under one master share one entry.
    // Without a current page the key is null.
    ISlideBase *master = m_page;
    while (master && master->getFollowedSlide())
        master = master->getFollowedSlide();
    const auto known = m_styles.find(master);
    if (known != m_styles.end())
        return known->second;
    // flatTextStyles gets this whole object, so the master stands in as current page while it
    // runs. Otherwise theme() and colors() would answer for the slide that asked first, and the
    // kept styles would pass that on to others.
    ISlideBase *const page = std::exchange(m_page, master);
    const FlatTextStyles styles = flatTextStyles(*this, master);
    m_page = page;
    return m_styles.emplace(master, styles).first->second;
}

/// The place of what is equal to it, which is added when there is none.
template <class I, class Same> static int placeIn(std::vector<tv_stdptr<I>> &list, I *object, Same &&isSame)
{
    for (size_t i = 0; i < list.size(); ++i) {
        if (list[i].get() == object || isSame(list[i].get()))
            return int(i);
    }
    list.emplace_back(object);
    return int(list.size()) - 1;
}

int KVynExportEnv::registerMedia(IKExObjAtom *medium)
{
    // Two objects count as one medium when they have the same data; one without data matches only
    // itself.
    return placeIn(m_media, medium, [medium](IKExObjAtom *other) { return medium->data() && other->data() == medium->data(); });
}

int KVynExportEnv::registerSound(const zbase::ByteSourcePtr &data, const QString &name)
{
    tv_stdptr<IKDrawingDataMgr> store;
    tv_stdptr<IKExObjAtom> sound;
    if (FAILED(m_presentation->getDrawingDataManager(store.put())) || FAILED(store->createMedia(MediaSound, sound.put())))
        return -1;
    // The object is new on each call, so only its data can match an earlier one. Then that one's
    // place is returned and this name is dropped.
    sound->setData(data);
    sound->setText(MediaName, name);
    return registerMedia(sound.get());
}

int KVynExportEnv::registerHyperlink(IKHyperlink *link)
{
    return placeIn(m_links, link, [](IKHyperlink *) { return false; });
}

/// As this document has it, whichever it comes from.
static drawing::BlipAtomPtr pictureOf(KPresentation *presentation, IKBlipAtom *picture)
{
    tv_stdptr<IKDrawingDataMgr> data;
    presentation->getDrawingDataManager(data.put());
    return drawing::pictureFor(data ? data->pictureStore() : nullptr, picture);
}

int KVynExportEnv::registerPicBullet(IKBlipAtom *picture)
{
    return placeIn(m_bullets, pictureOf(m_presentation, picture).get(), [](IKBlipAtom *) { return false; });
}

int KVynExportEnv::registerPicture(IKBlipAtom *picture)
{
    return placeIn(m_pictures, pictureOf(m_presentation, picture).get(), [](IKBlipAtom *) { return false; });
}

/// Programs that scale colours apart from opacity mix in what clear pixels hold, black as a rule, and draw dark seams around all
/// that the picture shows. So those near to something take its colour.
static QImage withoutSeams(const QImage &shown)
{
    constexpr int Reach = 8; // pixels: as much as pictures are made smaller on usual displays
    QImage image = shown.convertToFormat(QImage::Format_ARGB32);
    const int width = image.width(), height = image.height();
    std::vector<uint8_t> distances(size_t(width) * size_t(height));
    auto *const pixels = reinterpret_cast<QRgb *>(image.bits());
    // Steps along rows and columns to the nearest pixel that shows. Those that show have 0, so
    // take never changes them.
    for (size_t i = 0; i < distances.size(); ++i)
        distances[i] = qAlpha(pixels[i]) ? 0 : Reach;
    // Only a shorter way wins, and the mask keeps the pixel clear while its colour changes. Away
    // from a visible pixel the distances become 1, 2 and so on to 7; the next would be 8, not less
    // than Reach, and keeps its colour.
    const auto take = [&](size_t to, size_t from) {
        if (distances[from] + 1 >= distances[to])
            return;
        distances[to] = uint8_t(distances[from] + 1);
        pixels[to] = pixels[from] & RGB_MASK;
    };
    const auto row = size_t(width);
    for (size_t i = 0; i < distances.size(); ++i) {
        if (i % row)
            take(i, i - 1);
        if (i >= row)
            take(i, i - row);
    }
    // The first pass carries colours right and down, this one left and up. It runs backwards so
    // that right and lower neighbours are finished first.
    for (size_t i = distances.size(); i-- > 0;) {
        if ((i + 1) % row)
            take(i, i + 1);
        if (i + row < distances.size())
            take(i, i + row);
    }
    return image;
}

int KVynExportEnv::registerImage(const QImage &image, bool isPhoto)
{
    // Masters of many layouts have the same background, which takes long to pack.
    QCryptographicHash sum(QCryptographicHash::Md5);
    // Bytes alone don't tell the shape: 2 by 8 and 4 by 4 pixels of 32 bits both take 64 bytes.
    sum.addData(QByteArray::number(image.width()) + 'x' + QByteArray::number(image.format()) + '/' + QByteArray::number(image.dotsPerMeterX()));
    sum.addData(reinterpret_cast<const char *>(image.constBits()), int(image.sizeInBytes()));
    const auto known = m_images.constFind(sum.result());
    if (known != m_images.constEnd())
        return *known;
    tv_stdptr<IKDrawingDataMgr> store;
    BlipAtomPtr picture;
    constexpr int Good = 90;
    const bool hasClearParts = zpt::hasClearParts(image);
    const BlipType type = isPhoto && !hasClearParts ? BlipJpeg : BlipPng;
    if (FAILED(m_presentation->getDrawingDataManager(store.put()))
        || FAILED(store->pictureStore()->createFromImage(type, hasClearParts ? withoutSeams(image) : image, picture.put(), type == BlipJpeg ? Good : -1)))
        return -1;
    return *m_images.insert(sum.result(), registerPicture(picture.get()));
}

AbstractContext *KVynExportEnv::context()
{
    if (!m_view)
        m_view = std::make_unique<SlideImgGenerator>(m_presentation, ImageView);
    return m_view->context();
}

/// Metafiles hold photos pixel by pixel, which hardly packs.
static bool isPhotoInside(const QByteArray &metafile)
{
    constexpr int Large = 1 << 20, Fast = 1;
    // Size is tested first, so small files aren't packed for nothing. A file of 5 MB that packs to
    // 300 KB counts as a drawing, one that stays above 1 MB as a photo.
    return metafile.size() > Large && qCompress(metafile, Fast).size() > Large;
}

int KVynExportEnv::registerImageOf(AbstractShape *shape, QSizeF *growth)
{
    constexpr double DotsPerTwip = zpt::kVectorDotsPerInch / 1440.0, MostDots = 4096;
    // Charts come back from other programs, and would be larger each time.
    const KDrawUtil4IO picture(shape, context(), shape->hasChart() ? KDrawUtil4IO::Fitted : growth ? KDrawUtil4IO::Whole : KDrawUtil4IO::Frame);
    if (picture.size().isEmpty())
        return -1;
    if (growth)
        *growth = picture.growth();
    // The longer side gets at most 4096 dots, so a length of 8192 limits scale to 0.5. The lambda
    // below reads scale by reference and follows when it is lowered later.
    double scale = std::min(DotsPerTwip, MostDots / std::max(picture.size().width(), picture.size().height()));
    const auto dots = [&] { return (picture.size() * scale).toSize().expandedTo({ 1, 1 }); };
    // Lines and letters stay sharp.
    if (shape->hasChart()) {
        tv_stdptr<IKDrawingDataMgr> store;
        BlipAtomPtr drawing;
        const QByteArray file = picture.drawing("emf", dots());
        if (!file.isEmpty() && !isPhotoInside(file) && SUCCEEDED(m_presentation->getDrawingDataManager(store.put()))
            && SUCCEEDED(store->pictureStore()->create(BlipEmf, zbase::byteSource(file), drawing.put())))
            return registerPicture(drawing.get());
    }
    // Hundreds over each other get coarser, as nobody would wait for them all.
    constexpr double DotsOfPage = 24 << 20, LeastDots = 1 << 15;
    if (std::exchange(m_paintedPage, m_page) != m_page)
        m_dotsLeft = DotsOfPage;
    // Each picture may take half of what is left: the first up to 12,582,912 dots, the next up to
    // 6,291,456 if that was used up. LeastDots still grants 32,768 when m_dotsLeft is low or below
    // zero. The root turns this area into a scale for both sides.
    scale = std::min(scale, std::sqrt(std::max(LeastDots, m_dotsLeft / 2) / (picture.size().width() * picture.size().height())));
    const QImage image = picture.image(dots(), Qt::transparent);
    m_dotsLeft -= double(image.width()) * image.height();
    return image.isNull() ? -1 : registerImage(image, shape->hasChart());
}

QByteArray KVynExportEnv::storageOf(const KVynOleCoreObject &object)
{
    const zbase::ByteSourcePtr content = object.content();
    const QString program = object.progId();
    // Only the last storage is kept, so for objects A, A, B, A it is built three times.
    if (m_lastObject.content != content || m_lastObject.program != program)
        m_lastObject = { content, program, object.storage() };
    return m_lastObject.storage;
}
