/*
 * Turns what a QPainter draws into the XML of one OFD page. The painter works in device dots, 1200
 * to the inch; the page's engine maps them to millimetres and writes paths, images and text as
 * objects, each with its lengths counted from the corner of its own box. The constructor opens the
 * page and its layer, painting appends objects to the same writer, and content() finishes the XML,
 * so it belongs after the last painter. Identifiers, pictures and fonts come from an OfdResources
 * shared between pages, which the engine holds by plain pointer and which must outlive the
 * painting.
 */
#include "core/markup/ofd_page.h"

#include "core/markup/xml_writer.h"
#include "core/paint/path_engine.h"
#include "core/paint/picture_formats.h"

#include <QCryptographicHash>
#include <QPainter>
#include <QtMath>

#include <private/qfontengine_p.h>
#include <private/qtextengine_p.h>

namespace zpt {

namespace {

// Dots exist only between painter and engine: metric() multiplies by this and toPage() divides by
// it, so both must use the same value. One millimetre is about 47.24 dots.
constexpr double kDotsPerInch = 1200, kDotsPerMm = kDotsPerInch / 25.4;

// Rounds to thousandths, so 12.34567 becomes 12.346. Infinity and NaN become 0, since neither is a
// number a reader of the XML could parse.
QByteArray number(double value)
{
    return std::isfinite(value) ? QByteArray::number(qRound64(value * 1000) / 1000.0, 'g', 10) : QByteArray("0");
}

QByteArray numbers(std::initializer_list<double> values)
{
    QByteArray text;
    for (const double value : values)
        text += (text.isEmpty() ? "" : " ") + number(value);
    return text;
}

// The four factors keep six significant digits instead of going through number(): a factor such as
// 0.000123 would be rounded to 0 there and the object would vanish. The offsets are millimetres,
// for which thousandths are enough.
QByteArray matrix(const QTransform &t)
{
    QByteArray text;
    for (const double value : { t.m11(), t.m12(), t.m21(), t.m22() })
        text += QByteArray::number(value, 'g', 6) + ' ';
    return text + numbers({ t.dx(), t.dy() });
}

// Writes M, L and B for move, line and cubic curve, and C where a figure ends at the point it
// began. A triangle from 0,0 gives "M 0 0 L 10 0 L 10 10 L 0 0 C".
QByteArray pathData(const QPainterPath &path)
{
    QByteArray text;
    QPointF start, last;
    // QPainterPath has no element for closing, so it is told from the last point meeting the
    // first. It runs before each new move and once after the loop; before the very first move the
    // text is still empty and nothing is written.
    const auto close = [&] {
        if (!text.isEmpty() && last == start)
            text += "C ";
    };
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element e = path.elementAt(i);
        if (e.isMoveTo()) {
            close();
            start = e;
        }
        // A curve takes three elements: this one holds the first control point, the next two the
        // second control point and the end. Hence the extra step of two below.
        if (e.isCurveTo() && i + 2 < path.elementCount()) {
            const QPointF second = path.elementAt(i + 1), end = path.elementAt(i + 2);
            text += "B " + numbers({ e.x, e.y, second.x(), second.y(), end.x(), end.y() }) + ' ';
            last = end;
            i += 2;
        } else {
            text += (e.isMoveTo() ? "M " : "L ") + numbers({ e.x, e.y }) + ' ';
            last = e;
        }
    }
    close();
    return text.trimmed();
}

/// Black has no need to be told.
void writeColor(xml::Writer &w, const char *name, const QColor &color)
{
    // The writer still takes attributes for an empty element after this call, which is what lets
    // Alpha follow only for colours that aren't opaque.
    w.empty(name).attribute("Value", numbers({ double(color.red()), double(color.green()), double(color.blue()) }));
    if (color.alpha() < 255)
        w.attribute("Alpha", color.alpha());
}

}

// Looks in two tables: first by the image's cache key, part and size, which costs no look at the
// pixels, then by a hash of the finished pixels, which also finds equal pictures from different
// QImages. Only when both fail is a file packed and a new number taken.
int OfdResources::addPicture(const QImage &image, const QRect &part, const QSize &size)
{
    QByteArray wanted = QByteArray::number(image.cacheKey());
    for (const int number : { part.x(), part.y(), part.width(), part.height(), size.width(), size.height() })
        wanted += ' ' + QByteArray::number(number);
    // Zero stands for "not there": nextId() counts upwards from above the font numbers and so
    // doesn't hand it out.
    if (const int id = m_knownImages.value(wanted))
        return id;
    const QImage whole = part == image.rect() ? image : image.copy(part), shown = size == whole.size() ? whole : whole.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    // Equal pixels must give equal bytes to be found again, so there are just two formats here.
    // Both have 32 bits a pixel, so rows have no padding that could differ.
    const QImage pixels = shown.convertToFormat(shown.hasAlphaChannel() ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    QCryptographicHash sum(QCryptographicHash::Sha1);
    // The width is part of the sum because bytes alone don't tell the shape: 2 by 8 and 4 by 4
    // pixels of one colour are the same 64 bytes.
    sum.addData(QByteArray::number(pixels.width()));
    sum.addData(reinterpret_cast<const char *>(pixels.constBits()), int(pixels.sizeInBytes()));
    // A reference into m_known, which inserts 0 for a new sum. It stays valid while only
    // m_knownImages changes; nothing may be inserted into m_known before the number is set.
    int &id = m_known[sum.result()];
    if (id)
        return m_knownImages[wanted] = id;
    const zpt::PackedPicture file = zpt::packedPicture(pixels);
    id = nextId();
    m_knownImages[wanted] = id;
    m_pictures.push_back({ id, QStringLiteral("image_%1.%2").arg(id).arg(QLatin1String(file.suffix)), file.bytes });
    return id;
}

/// What it does not declare, the painter hands over as pictures.
class OfdPage::Engine : public PathEngine {
public:
    Engine(const QSizeF &size, OfdResources *resources)
        : PathEngine(PrimitiveTransform | PixmapTransform | AlphaBlend | PainterPaths | Antialiasing | ConstantOpacity
            | LinearGradientFill | RadialGradientFill | BrushStroke)
        , m_page(QPointF(), size)
        , m_resources(resources)
    {
    }

    // Nothing is opened or closed here, because the page element belongs to OfdPage. Several
    // painters, one after another, thus add to the same layer.
    bool begin(QPaintDevice *) override { return true; }
    bool end() override { return true; }
    Type type() const override { return User; }

    void drawPath(const QPainterPath &path) override;
    void drawImage(const QRectF &target, const QImage &image, const QRectF &source, Qt::ImageConversionFlags) override;
    void drawTextItem(const QPointF &position, const QTextItem &item) override;

    // Public since OfdPage writes the head of the page into it and takes the finished bytes from
    // it.
    xml::Writer w;

private:
    // From the painter's coordinates to dots, then to millimetres. Qt applies the left factor
    // first, so the order matters.
    QTransform toPage() const { return state->transform() * QTransform::fromScale(1 / kDotsPerMm, 1 / kDotsPerMm); }
    /// Begins an object that fills the box, in whose corner its own lengths begin.
    void start(const char *name, const QRectF &box);
    void writeClip(const QRectF &box);
    void writeBrush(const char *name, const QBrush &brush, const QTransform &toBox);
    void writeStroke(const QPen &pen, double scale);

    const QRectF m_page;
    OfdResources *m_resources;
};

// Leaves the element open: the caller adds its own attributes first, then children, and ends it.
// The painter's opacity is written here for all kinds of object, 0.5 as 128 of 255.
void OfdPage::Engine::start(const char *name, const QRectF &box)
{
    w.start(name).attribute("ID", m_resources->nextId());
    w.attribute("Boundary", numbers({ box.x(), box.y(), box.width(), box.height() }));
    if (const double opacity = painter()->opacity(); opacity < 1)
        w.attribute("Alpha", qRound(opacity * 255));
}

// Must come after the last attribute of the object, as it may start a child element.
void OfdPage::Engine::writeClip(const QRectF &box)
{
    if (!painter()->hasClipping())
        return;
    std::vector<QPainterPath> clips;
    for (const QPainterPath &clip : this->clips()) {
        // Clips are scaled only, not put through the painter's transform: they are already in dots
        // of the device. A clip that holds the whole box hides nothing and is left out.
        const QPainterPath area = QTransform::fromScale(1 / kDotsPerMm, 1 / kDotsPerMm).map(clip);
        if (!area.contains(box))
            clips.push_back(area);
    }
    if (clips.empty())
        return;
    // What they have in common is seen.
    w.start("ofd:Clips");
    for (const QPainterPath &clip : clips) {
        w.start("ofd:Clip").start("ofd:Area");
        w.start("ofd:Path").attribute("Boundary", numbers({ 0, 0, box.width(), box.height() })).attribute("Fill", "true");
        if (clip.fillRule() == Qt::OddEvenFill)
            w.attribute("Rule", "Even-Odd");
        w.start("ofd:AbbreviatedData");
        // Like the object's own data, the clip is counted from the corner of the box, not of the
        // page.
        w.text(QString::fromLatin1(pathData(clip.translated(-box.topLeft()))));
        // Ends the data, the path, the area and the clip.
        for (int i = 0; i < 4; ++i)
            w.end();
    }
    w.end();
}

// A brush without a gradient becomes a plain colour. For a gradient, toBox must lead from the
// painter's coordinates to millimetres within the box, and the brush's own transform goes before
// it.
void OfdPage::Engine::writeBrush(const char *name, const QBrush &brush, const QTransform &toBox)
{
    const QGradient *gradient = brush.gradient();
    if (!gradient)
        return writeColor(w, name, brush.color());
    const QTransform place = brush.transform() * toBox;
    const auto point = [&place](const QPointF &p) {
        const QPointF at = place.map(p);
        return numbers({ at.x(), at.y() });
    };
    constexpr int BothWays = 3;
    w.start(name);
    if (gradient->type() == QGradient::RadialGradient) {
        const auto *g = static_cast<const QRadialGradient *>(gradient);
        w.start("ofd:RadialShd").attribute("StartPoint", point(g->focalPoint())).attribute("EndPoint", point(g->center()));
        // A radius is one number, so an uneven stretch is averaged through the area: factors of 2
        // and 8 have the determinant 16 and scale the radius by 4.
        w.attribute("EndRadius", number(g->radius() * std::sqrt(std::abs(place.determinant()))));
    } else {
        const auto *g = static_cast<const QLinearGradient *>(gradient);
        w.start("ofd:AxialShd").attribute("StartPoint", point(g->start())).attribute("EndPoint", point(g->finalStop()));
    }
    // Padding carries the end colours on beyond both ends; the other two spreads repeat the run of
    // colours, plain or mirrored.
    if (gradient->spread() == QGradient::PadSpread)
        w.attribute("Extend", BothWays);
    else
        w.attribute("MapType", gradient->spread() == QGradient::RepeatSpread ? "Repeat" : "Reflect");
    for (const QGradientStop &stop : gradient->stops()) {
        w.start("ofd:Segment").attribute("Position", number(stop.first));
        writeColor(w, "ofd:Color", stop.second);
        w.end();
    }
    w.end();
    w.end();
}

void OfdPage::Engine::writeStroke(const QPen &pen, double scale)
{
    // A cosmetic pen, or one of width 0, is one dot wide whatever the scale, about 0.02 mm.
    const double width = pen.isCosmetic() || pen.widthF() <= 0 ? 1 / kDotsPerMm : pen.widthF() * scale;
    w.attribute("LineWidth", number(width));
    if (pen.capStyle() != Qt::FlatCap)
        w.attribute("Cap", pen.capStyle() == Qt::RoundCap ? "Round" : "Square");
    if (pen.joinStyle() == Qt::RoundJoin || pen.joinStyle() == Qt::BevelJoin)
        w.attribute("Join", pen.joinStyle() == Qt::RoundJoin ? "Round" : "Bevel");
    if (pen.style() == Qt::SolidLine)
        return;
    QByteArray dashes;
    // Qt counts dashes and their offset in pen widths, the document in millimetres: a dash of 3
    // with a line of 0.5 mm becomes 1.5.
    for (const double dash : pen.dashPattern())
        dashes += number(dash * width) + ' ';
    w.attribute("DashPattern", dashes.trimmed()).attribute("DashOffset", number(pen.dashOffset() * width));
}

void OfdPage::Engine::drawPath(const QPainterPath &path)
{
    const QPen pen = painter()->pen();
    const QBrush brush = painter()->brush();
    const bool strokes = isSeen(pen), fills = brush.style() != Qt::NoBrush;
    const QTransform place = toPage();
    const QPainterPath outline = place.map(path);
    const double scale = std::sqrt(std::abs(place.determinant()));
    // Lines reach beyond the outline, and pointed corners furthest, so the box grows by the width
    // times the miter limit: 1 mm and a limit of 2 add 2 mm on each side. It also gives a level
    // line, whose outline has no height, a box that isn't empty.
    const double edge = strokes ? std::max(pen.widthF() * scale, 1 / kDotsPerMm) * std::max(1.0, pen.miterLimit()) : 0;
    const QRectF box = outline.controlPointRect().adjusted(-edge, -edge, edge, edge) & m_page;
    if (path.isEmpty() || (!strokes && !fills) || box.isEmpty())
        return;
    start("ofd:PathObject", box);
    if (strokes)
        writeStroke(pen, scale);
    else
        w.attribute("Stroke", "false");
    if (fills)
        w.attribute("Fill", "true");
    if (fills && path.fillRule() == Qt::OddEvenFill)
        w.attribute("Rule", "Even-Odd");
    writeClip(box);
    // The outline is already in millimetres, but brushes are still in the painter's coordinates
    // and need the whole way to the box.
    const QTransform toBox = place * QTransform::fromTranslate(-box.x(), -box.y());
    if (strokes)
        writeBrush("ofd:StrokeColor", pen.brush(), toBox);
    if (fills)
        writeBrush("ofd:FillColor", brush, toBox);
    w.start("ofd:AbbreviatedData");
    w.text(QString::fromLatin1(pathData(outline.translated(-box.topLeft()))));
    w.end();
    w.end();
}

void OfdPage::Engine::drawImage(const QRectF &target, const QImage &image, const QRectF &source, Qt::ImageConversionFlags)
{
    constexpr double MostDotsPerMm = 300 / 25.4;
    // addPicture() takes whole pixels, so the source grows to the pixels it touches and is then
    // cut to the image.
    const QRect part = source.toAlignedRect() & image.rect();
    const QTransform place = toPage();
    const QRectF box = place.mapRect(target);
    if (part.isEmpty() || target.isEmpty() || !box.intersects(m_page))
        return;
    QSize size = part.size();
    // Measured along the edges of the target after mapping, so that a turned picture counts with
    // its true lengths and not with those of the box around it.
    const double width = QLineF(place.map(target.topLeft()), place.map(target.topRight())).length() * MostDotsPerMm;
    const double height = QLineF(place.map(target.topLeft()), place.map(target.bottomLeft())).length() * MostDotsPerMm;
    // Stores no more than about 300 pixels to the inch. 3000 by 2000 pixels shown at 100 by 66.7
    // mm need only 1182 by 788. Both directions must exceed the need by a quarter, or the pixels
    // stay as they are.
    if (size.width() > 1.25 * width && size.height() > 1.25 * height)
        size = { std::max(1, qCeil(width)), std::max(1, qCeil(height)) };
    start("ofd:ImageObject", box);
    // A picture fills the square from 0,0 to 1,1. The matrix takes that square to the target, on
    // to the page and then to the box.
    w.attribute("CTM", matrix(QTransform::fromScale(target.width(), target.height()) * QTransform::fromTranslate(target.x(), target.y())
                           * place * QTransform::fromTranslate(-box.x(), -box.y())));
    w.attribute("ResourceID", m_resources->addPicture(image, part, size));
    writeClip(box);
    w.end();
}

void OfdPage::Engine::drawTextItem(const QPointF &position, const QTextItem &item)
{
    const auto &text = static_cast<const QTextItemInt &>(item);
    const QPen pen = painter()->pen();
    QFontEngine *const engine = text.fontEngine;
    // Text objects get a single colour and need a font that the document can hold. A pen with a
    // pattern or gradient, or a font that isn't found, goes the other way.
    OfdFonts::Face *const face = engine && pen.brush().style() == Qt::SolidPattern ? m_resources->fonts.find(engine) : nullptr;
    if (!face)
        return QPaintEngine::drawTextItem(position, item); // as outlines
    QVarLengthArray<glyph_t> glyphs;
    QVarLengthArray<QFixedPoint> places;
    engine->getGlyphPositions(text.glyphs, QTransform::fromTranslate(position.x(), position.y()), text.flags, glyphs, places);
    if (glyphs.isEmpty())
        return;

    const QTransform place = toPage();
    const double scale = std::sqrt(std::abs(place.determinant())), size = engine->fontDef.pixelSize;
    QRectF local;
    // A generous guess instead of measured glyphs: for size 10 at 100,50 it covers 95 to 120
    // across and 35 to 60 down.
    for (const QFixedPoint &at : places)
        local |= QRectF(at.x.toReal() - size / 2, at.y.toReal() - size * 1.5, size * 2.5, size * 2.5);
    const QRectF box = place.mapRect(local);
    if (scale <= 0 || !box.intersects(m_page))
        return;
    // Letters are as large as they look; what turns or stretches them is left for the matrix.
    const QTransform rest = QTransform::fromScale(1 / scale, 1 / scale) * place * QTransform::fromTranslate(-box.x(), -box.y());
    // Without turn or stretch only an offset is left, which goes into X and Y below and saves the
    // matrix. Otherwise the matrix holds the offset too and origin must stay zero, or it would
    // count twice.
    const bool isPlain = rest.type() <= QTransform::TxTranslate;
    const QPointF origin = isPlain ? QPointF(rest.dx(), rest.dy()) : QPointF();
    QString letters;
    QByteArray numbersOfGlyphs, across, down;
    bool isLevel = true;
    for (int i = 0; i < glyphs.size(); ++i) {
        letters += OfdFonts::characterOf(face, glyphs[i]);
        numbersOfGlyphs += QByteArray::number(glyphs[i]) + ' ';
        // The first glyph is placed by X and Y, the others by their distance from the one before.
        // With x at 10, 16 and 25 and a scale of 0.5, across becomes "3 4.5".
        if (!i)
            continue;
        across += number((places[i].x - places[i - 1].x).toReal() * scale) + ' ';
        down += number((places[i].y - places[i - 1].y).toReal() * scale) + ' ';
        isLevel = isLevel && places[i].y == places[i - 1].y;
    }
    start("ofd:TextObject", box);
    if (!isPlain)
        w.attribute("CTM", matrix(rest));
    w.attribute("Font", m_resources->idOf(face)).attribute("Size", number(size * scale));
    writeClip(box);
    writeColor(w, "ofd:FillColor", pen.color());
    // The transform covers all characters from the first one and names a glyph for each. So the
    // glyphs drawn are those the painter chose, while the characters in TextCode are what can be
    // searched and copied.
    w.start("ofd:CGTransform").attribute("CodePosition", 0).attribute("CodeCount", glyphs.size()).attribute("GlyphCount", glyphs.size());
    w.start("ofd:Glyphs");
    w.text(QString::fromLatin1(numbersOfGlyphs.trimmed()));
    w.end();
    w.end();
    w.start("ofd:TextCode").attribute("X", number(places[0].x.toReal() * scale + origin.x()));
    w.attribute("Y", number(places[0].y.toReal() * scale + origin.y()));
    if (glyphs.size() > 1)
        w.attribute("DeltaX", across.trimmed());
    // Distances down are left out while all glyphs share one baseline.
    if (!isLevel)
        w.attribute("DeltaY", down.trimmed());
    w.text(letters);
    w.end();
    w.end();
}

// ---- The page ----

OfdPage::OfdPage(const QSizeF &size, OfdResources *resources)
    : m_size(size)
    , m_engine(std::make_unique<Engine>(size, resources))
{
    // Page, content and layer stay open at the end of this constructor, so that whatever is
    // painted later lands inside the layer.
    xml::Writer &w = m_engine->w;
    w.start("ofd:Page").attribute("xmlns:ofd", "http://www.ofdspec.org/2016");
    w.start("ofd:Area").start("ofd:PhysicalBox");
    w.text(QString::fromLatin1(numbers({ 0, 0, size.width(), size.height() })));
    w.end();
    w.end();
    w.start("ofd:Content").start("ofd:Layer").attribute("ID", resources->nextId());
}

// Defined here because the unique_ptr needs the whole Engine to delete it, and the header only
// declares that class.
OfdPage::~OfdPage() = default;

QByteArray OfdPage::content() const
{
    // Finishing changes the writer although this method is const: the constness covers the
    // pointer, not the engine behind it.
    return m_engine->w.finish();
}

QPaintEngine *OfdPage::paintEngine() const
{
    return m_engine.get();
}

int OfdPage::metric(PaintDeviceMetric metric) const
{
    switch (metric) {
    // A painter takes its coordinates from these. A4, 210 by 297 mm, is 9921 by 14031 dots.
    case PdmWidth: return qRound(m_size.width() * kDotsPerMm);
    case PdmHeight: return qRound(m_size.height() * kDotsPerMm);
    case PdmWidthMM: return qRound(m_size.width());
    case PdmHeightMM: return qRound(m_size.height());
    case PdmNumColors: return INT_MAX;
    case PdmDepth: return 32;
    case PdmDpiX:
    case PdmDpiY:
    case PdmPhysicalDpiX:
    case PdmPhysicalDpiY: return int(kDotsPerInch);
    case PdmDevicePixelRatio: return 1;
    case PdmDevicePixelRatioScaled: return int(devicePixelRatioFScale());
    default: return QPaintDevice::metric(metric);
    }
}

}
