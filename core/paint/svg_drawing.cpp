/*
 * Loads an SVG drawing within a limit of work, and adds the clips, masks and patterns that its
 * renderer leaves out. The constructor estimates the work, simplifies markup that costs too much,
 * and cuts the drawing into pieces if anything in it is clipped; otherwise the whole is rendered
 * at once. Painting goes from render through paintAll to paint for each piece, and on to fill for
 * patterns. Raster painters get layers with soft edges; others get vectors, or a picture where a
 * piece has masks or a pattern. Since fill sets the view box of renderers that pieces share,
 * painting changes state.
 */
#include "core/paint/svg_drawing.h"

#include "core/base/budget.h"
#include "core/paint/clear_image.h"
#include "core/paint/painter_ext.h"
#include "core/paint/svg_outline.h"

#include <QPaintEngine>
#include <QPainter>
#include <QRegularExpression>
#include <QXmlStreamReader>

#include <cmath>
#include <functional>

namespace zpt {

namespace {

// One curve is enough. On raster painters paint gives the first such clip a layer with smooth
// edges, while outlines of straight lines stay plain clip paths.
bool isRound(const QPainterPath &path)
{
    for (int i = 0; i < path.elementCount(); ++i) {
        if (path.elementAt(i).isCurveTo())
            return true;
    }
    return false;
}

/// Clips have hard edges, areas that are filled with a picture don't. The layer is cut by what is done to it in the end.
void paintWithin(QPainter *painter, const QPainterPath &clip, const std::function<void(QPainter *)> &paint, const std::function<void(QImage &, const QTransform &)> &finish)
{
    const QTransform toPixels = painter->combinedTransform();
    const QPaintDevice *device = painter->device();
    const QRect whole(0, 0, int(device->width() * device->devicePixelRatioF()), int(device->height() * device->devicePixelRatioF()));
    const QPainterPath shown = toPixels.map(clip);
    // Cut to the device, so that a huge clip can't ask for a layer larger than what can be seen.
    const QRect area = shown.boundingRect().toAlignedRect() & whole;
    if (area.isEmpty())
        return;
    QImage layer(area.size(), QImage::Format_ARGB32_Premultiplied);
    // A new image holds arbitrary memory until it is filled.
    layer.fill(0);
    QPainter onLayer(&layer);
    onLayer.setRenderHints(painter->renderHints());
    // The same pixels as on the device, only moved: with the area at (30, 20), device pixel (35,
    // 22) is (5, 2) of the layer.
    const QTransform toLayer = toPixels * QTransform::fromTranslate(-area.x(), -area.y());
    onLayer.setWorldTransform(toLayer);
    paint(&onLayer);
    // Must end before finish, which opens a painter of its own on the layer.
    onLayer.end();
    finish(layer, toLayer);
    QBrush picture(layer);
    picture.setTransform(QTransform::fromTranslate(area.x(), area.y()));
    painter->resetTransform();
    // The path and the picture are in device pixels already, so the scale that is left has to be
    // cancelled. The painter isn't put back afterwards: callers save and restore it, as paintAll
    // does.
    painter->setWorldTransform(painter->combinedTransform().inverted()); // on scaled screens a unit is several pixels
    painter->setRenderHint(QPainter::Antialiasing);
    const EdgesInTime edges(painter, shown);
    painter->fillPath(shown, picture);
}

/// Files and printers get pixels where they don't know how to paint it.
void paintAsPicture(QPainter *painter, const QRectF &area, const std::function<void(QPainter *)> &paint, double mostPixels = 4096)
{
    constexpr double GoodDpi = 300;
    if (area.isEmpty())
        return;
    const QTransform toDevice = painter->combinedTransform();
    const double dots = GoodDpi / qMax(1, painter->device()->logicalDpiX());
    // The lengths of the transformed unit vectors, so a turned painter gets as many pixels as an
    // upright one. At 96 dpi, dots is 300 / 96 = 3.125 pixels for each unit of the device.
    const QSizeF wanted(area.width() * std::hypot(toDevice.m11(), toDevice.m12()) * dots, area.height() * std::hypot(toDevice.m21(), toDevice.m22()) * dots);
    QImage layer = clearImage(wanted, mostPixels);
    QPainter onLayer(&layer);
    onLayer.setRenderHints(painter->renderHints());
    // Points are moved first and then scaled: for an area 200 wide from x = 10 and a layer of 400
    // pixels, x = 110 becomes 100, then 200.
    onLayer.scale(layer.width() / area.width(), layer.height() / area.height());
    onLayer.translate(-area.topLeft());
    paint(&onLayer);
    onLayer.end();
    const QPainter::RenderHints hints = painter->renderHints();
    painter->setRenderHint(QPainter::SmoothPixmapTransform);
    painter->drawImage(area, layer);
    // Turns off just the hints that were added here. If smooth pictures were on before, nothing is
    // left to turn off.
    painter->setRenderHints(painter->renderHints() & ~hints, false);
}

}

/// Pixels at 96 to the inch; 0 for none, and for shares of a page.
static double pixelsOf(const QStringRef &length)
{
    constexpr double Inch = 96, Most = 1e6;
    // The empty unit has to stay last, because a given text of any kind ends with it. It takes
    // plain numbers; "50%" and "2em" get there too, fail as numbers and give 0.
    constexpr std::pair<const char *, double> Units[]
        = { { "px", 1 }, { "in", Inch }, { "cm", Inch / 2.54 }, { "mm", Inch / 25.4 }, { "pt", Inch / 72 }, { "pc", Inch / 6 }, { "", 1 } };
    const QStringRef given = length.trimmed();
    for (const auto &[unit, pixels] : Units) {
        if (!given.endsWith(QLatin1String(unit)))
            continue;
        const double size = given.chopped(int(qstrlen(unit))).toDouble() * pixels;
        return size > 0 && size < Most ? size : 0;
    }
    return 0;
}

/// Plans are to scale. The toolkit counts some units at 90 pixels to the inch, others at 72.
static QSizeF sizeOf(const QByteArray &svg, const QSizeF &otherwise)
{
    QXmlStreamReader reader(svg);
    if (!reader.readNextStartElement())
        return otherwise;
    const QXmlStreamAttributes root = reader.attributes();
    const QSizeF size(pixelsOf(root.value(QLatin1String("width"))), pixelsOf(root.value(QLatin1String("height"))));
    // One missing side drops both: 210mm by 100% gives the other size, not a mix of the two.
    return size.isEmpty() ? otherwise : size;
}

constexpr int Tag = 5; // steps

/// The renderer asks each rule for each element, and each selector of it. It finds what stands beside an element by going through all, after a '~' for each
/// one anew.
static int64_t workToLoad(const QByteArray &svg)
{
    constexpr int RulesOfStep = 10, SelectorsOfStep = 100, LooksOfSelector = 10;
    constexpr double Endless = 1e15;
    const double elements = svg.count('<');
    double selectors = 0, ofRule = 0;
    for (const char c : svg) {
        // Counts what was gathered since the last brace or tag. The first selector of a rule is
        // counted with its brace, so "a, b, c {" adds 2. Commas in path data don't count, as the
        // next tag resets them.
        if (c == '{')
            selectors += ofRule;
        if (c == '<' || c == '{' || c == '}')
            ofRule = 0;
        else if (c == ',')
            ++ofRule;
        else if (c == '+' || c == '~')
            ofRule += (c == '+' ? elements : elements * elements) / LooksOfSelector;
    }
    // With 2000 tags, 300 rules and 50 more selectors: 2000 * (5 + 30 + 0.5) = 71000 steps. The
    // bound comes before the conversion, since a double too large for the integer has no defined
    // result.
    return int64_t(std::min(Endless, elements * (Tag + svg.count('{') / RulesOfStep + selectors / SelectorsOfStep)));
}

/// Of completed markup: there the elements say themselves what style sheets make of them.
static QByteArray withoutStyleSheets(const QByteArray &svg)
{
    // The look-behind passes over an empty <style/>, which would otherwise take everything up to
    // the next end tag with it. Sheets with a '<' in their text don't match.
    static const QRegularExpression sheet(QStringLiteral("<([\\w.-]+:)?style(\\s[^<>]*)?(?<!/)>[^<]*</[^>]*>"));
    return QString::fromUtf8(svg).remove(sheet).toUtf8();
}

SvgDrawing::SvgDrawing(const QByteArray &file)
{
    constexpr int64_t Most = 3000000;
    constexpr double MostDashes = 500000; // so many take a second
    Budget budget(Most);
    const Budget::Use measured(&budget);
    constexpr int LettersOfStep = 20;
    int64_t letters = file.size();
    // Takes embedded data up to its closing quote off the count: 9000000 letters with a photo of
    // 8900000 count as 100000, or 5000 steps.
    for (int at = file.indexOf("base64,"); at >= 0; at = file.indexOf("base64,", at)) { // photos are no markup
        const int begin = at;
        while (at < file.size() && file[at] != '"' && file[at] != '\'')
            ++at;
        letters -= at - begin;
    }
    if (letters / LettersOfStep + int64_t(file.count('<')) * Tag > Most)
        return; // before trees are made of it
    // The pieces are cut from svg, while whole is painted in one. Each later change is made to
    // both, or clipped and unclipped drawings would look different.
    QByteArray svg = completedSvg(file), whole = selfContainedSvg(svg);
    // What completing the markup has taken counts against the same limit as the loading to come.
    if (budget.taken() + workToLoad(whole) > Most) { // sites put the sheets of a whole page into a drawing
        svg = withoutStyleSheets(svg);
        whole = withoutStyleSheets(whole);
    }
    if (Budget::take(workToLoad(whole)))
        m_whole.load(whole);
    m_size = sizeOf(whole, m_whole.defaultSize());
    double dashes = 0;
    m_mostPixels = mostPixelsOfSvg(m_whole, &dashes);
    // Renaming the property makes the renderer ignore it, in attributes and in styles alike, and
    // leaves the markup well formed. The lines become solid. It has to be loaded again, because
    // the renderer keeps what it parsed before.
    if (dashes > MostDashes) {
        whole.replace("stroke-dasharray", "data-dashes");
        svg.replace("stroke-dasharray", "data-dashes");
        m_whole.load(whole);
    }
    if (!m_mostPixels) {
        // Lines as thin as a pixel are painted without working out where their edges cross.
        constexpr int Most = 64;
        m_mostPixels = Most;
        // The old names go first; otherwise the vector-effect that is put into the root would be
        // renamed as well.
        for (QByteArray *markup : { &whole, &svg }) {
            markup->replace("stroke-width", "data-width").replace("vector-effect", "data-effect");
            markup->replace("<svg ", "<svg vector-effect=\"non-scaling-stroke\" ");
        }
        m_whole.load(whole);
    }
    // A cheap look for the words, before the costly cutting. Without pieces paintAll renders the
    // whole.
    if (!m_whole.isValid() || !(svg.contains("clip-path") || svg.contains("mask") || svg.contains("pattern")))
        return;
    const QRectF viewBox = m_whole.viewBoxF();
    const std::vector<ClippedSvg> pieces = clippedPieces(svg);
    if (std::all_of(pieces.begin(), pieces.end(), [](const ClippedSvg &piece) { return piece.clips.isEmpty(); }))
        return;
    QHash<QByteArray, QPainterPath> known;
    QHash<QByteArray, std::shared_ptr<Mask>> masks;
    QHash<QByteArray, std::shared_ptr<QSvgRenderer>> patterns;
    for (const ClippedSvg &piece : pieces) {
        if (piece.markup.isEmpty()) // there was no room for it
            continue;
        // Just the renderers of patterns are kept for reuse, by their markup. A null area is the
        // sign of a piece without a pattern.
        std::shared_ptr<QSvgRenderer> renderer = patterns.value(piece.markup);
        if (!renderer)
            renderer = std::make_shared<QSvgRenderer>(piece.markup);
        if (!piece.pattern.area.isNull())
            patterns.insert(piece.markup, renderer);
        Piece made { renderer, {}, {}, piece.pattern };
        // Pieces take the view box of the whole drawing so that they lie exactly over each other.
        // It belongs to the loaded document and so is set after loading.
        made.renderer->setViewBox(viewBox);
        for (const SvgClip &clip : piece.clips) {
            // A null answer of maskOf is stored too, so the comparison isn't made again. Such a
            // clip goes on below and is cut by its outline.
            if (!clip.mask.isEmpty() && !masks.contains(clip.mask))
                masks.insert(clip.mask, maskOf(clip, viewBox));
            if (const auto mask = masks.value(clip.mask)) {
                made.masks.push_back(mask);
                continue;
            }
            if (!known.contains(clip.outline))
                known.insert(clip.outline, svgOutline(clip.outline, viewBox));
            made.clips.push_back(known.value(clip.outline));
        }
        m_pieces.push_back(std::move(made));
    }
    constexpr double LayersNoticed = 50, MostFilled = 4e8; // pixels: some seconds
    double layers = 0;
    for (const Piece &piece : m_pieces) {
        if (piece.pattern.area.isNull())
            continue;
        // For a pattern the last clip is the area to fill. The sum counts how many times the view
        // box is covered by filled areas and by the copies painted for them.
        const QRectF filled = piece.clips.back().controlPointRect() & viewBox;
        const QRectF copied = piece.pattern.isShareOfBox ? filled : (piece.pattern.own * piece.pattern.around).mapRect(piece.pattern.area);
        layers += (filled.width() * filled.height() + copied.width() * copied.height()) / (viewBox.width() * viewBox.height());
    }
    // A side of n pixels costs about n * n * layers: 100 layers allow sqrt(4e8 / 100) = 2000
    // pixels. At least 1 is kept.
    if (layers > LayersNoticed)
        m_mostPixels = std::min(m_mostPixels, std::max(1, int(std::sqrt(MostFilled / layers))));
}

QImage SvgDrawing::Mask::image(const QSize &size, const QTransform &toPixels, const QRectF &place)
{
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    image.fill(0);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setWorldTransform(toPixels);
    shades.render(&painter, place);
    painter.end();
    // Turns brightness into opacity, unless the mask goes by alpha already. Colours are
    // premultiplied here, so half transparent white counts as half. The weights add up to 1: white
    // gives 255, pure red 54.
    for (int y = 0; y < image.height() && !isByAlpha; ++y) {
        auto *line = reinterpret_cast<QRgb *>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x)
            line[x] = qRgba(0, 0, 0, qRound(0.2125 * qRed(line[x]) + 0.7154 * qGreen(line[x]) + 0.0721 * qBlue(line[x])));
    }
    return image;
}

/// Null for white shapes: most masks are, and cut as clips do, which stay sharp in files.
std::shared_ptr<SvgDrawing::Mask> SvgDrawing::maskOf(const SvgClip &clip, const QRectF &viewBox)
{
    constexpr int Side = 128, Unseen = 16;
    const QRectF place(0, 0, Side, Side);
    const auto load = [&](const QByteArray &markup, bool isByAlpha) {
        auto mask = std::make_shared<Mask>();
        mask->shades.load(markup);
        mask->shades.setViewBox(viewBox);
        mask->isByAlpha = isByAlpha;
        return mask;
    };
    auto mask = load(clip.mask, clip.isByAlpha);
    // Compares the mask with its bare outline on a small grid. Grey of 240 differs from 255 by 15
    // and still passes as white; one sample that differs by more than 16 keeps the mask.
    const QImage shades = mask->image(place.size().toSize(), {}, place), outline = load(clip.outline, true)->image(place.size().toSize(), {}, place);
    for (int y = 0; y < Side; ++y) {
        for (int x = 0; x < Side; ++x) {
            if (std::abs(qAlpha(shades.pixel(x, y)) - qAlpha(outline.pixel(x, y))) > Unseen)
                return mask;
        }
    }
    return nullptr;
}

static bool hasPixels(const QPainter *painter)
{
    return painter->paintEngine() && painter->paintEngine()->type() == QPaintEngine::Raster;
}

/// Fills the last clip with copies of the piece.
void SvgDrawing::fill(QPainter *painter, const Piece &piece, const QTransform &toPlace)
{
    constexpr double MostPixels = 4096;
    const SvgPattern &pattern = piece.pattern;
    const QPainterPath &filled = piece.clips.back();
    // The second call gets a painter on an image, which has pixels, so it goes no deeper.
    if (!hasPixels(painter)) {
        // They lay pictures in areas as they like, neither turned nor scaled.
        return paintAsPicture(painter, toPlace.map(filled).boundingRect(), [&](QPainter *p) { fill(p, piece, toPlace); });
    }
    // The box is measured before the surrounding transform, as shares of it are meant in the
    // area's own units. For a box from x = 10 that is 200 wide, a share from .25 with width .5
    // starts at 60 and is 100 wide.
    const QRectF box = pattern.around.inverted().map(filled).boundingRect();
    const auto inBox = [&box](const QRectF &shares) {
        return QRectF(box.x() + shares.x() * box.width(), box.y() + shares.y() * box.height(), shares.width() * box.width(), shares.height() * box.height());
    };
    const QRectF area = pattern.isShareOfBox ? inBox(pattern.area) : pattern.area;
    if (area.isEmpty() || box.isEmpty())
        return;
    // The leftmost transform is applied first: the pattern's own, then that around the area, then
    // the way to the place.
    const QTransform toUnits = pattern.own * pattern.around * toPlace, toPixels = toUnits * painter->combinedTransform();
    const auto pixels = [&](double length, double x, double y) { return int(qBound(1.0, std::round(length * std::hypot(x, y)), MostPixels)); };
    QImage copy(pixels(area.width(), toPixels.m11(), toPixels.m12()), pixels(area.height(), toPixels.m21(), toPixels.m22()), QImage::Format_ARGB32_Premultiplied);
    copy.fill(0);
    // What is in it counts from the corner of each copy.
    const QSizeF unit = pattern.hasContentInBox ? box.size() : QSizeF(1, 1);
    const QRectF own(0, 0, area.width() / unit.width(), area.height() / unit.height());
    // Set anew each time, because areas with the same pattern share the renderer but may have
    // boxes of different sizes.
    piece.renderer->setViewBox(pattern.viewBox.isEmpty() ? own : pattern.viewBox);
    QPainter onCopy(&copy);
    onCopy.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    piece.renderer->render(&onCopy, QRectF(copy.rect()));
    onCopy.end();
    QBrush brush(copy);
    // Scales the pixels back to the size of the area, since the copy was rounded to whole pixels:
    // 100 pixels for a width of 25 give .25. The brush repeats the copy by itself.
    brush.setTransform(QTransform::fromScale(area.width() / copy.width(), area.height() / copy.height()) * QTransform::fromTranslate(area.x(), area.y()) * toUnits);
    painter->setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter->setOpacity(painter->opacity() * pattern.opacity);
    painter->fillPath(toPlace.map(filled), brush);
}

void SvgDrawing::render(QPainter *painter, const QRectF &place)
{
    // Only raster painters are held to the limit; others take the drawing as vectors at any size.
    const QRectF pixels = painter->combinedTransform().mapRect(place);
    if (hasPixels(painter) && qMax(pixels.width(), pixels.height()) > m_mostPixels)
        paintAsPicture(painter, place, [&](QPainter *p) { paintAll(p, place); }, m_mostPixels);
    else
        paintAll(painter, place);
}

void SvgDrawing::paintAll(QPainter *painter, const QRectF &place)
{
    if (m_pieces.empty())
        return m_whole.render(painter, place);
    const QRectF viewBox = m_whole.viewBoxF();
    // Brings the view box onto the place: with a box of 100 by 50 from 0 and a place of 200 by 100
    // at (10, 10), the point (50, 25) becomes (110, 60).
    const QTransform toPlace = QTransform::fromTranslate(-viewBox.x(), -viewBox.y())
        * QTransform::fromScale(place.width() / viewBox.width(), place.height() / viewBox.height())
        * QTransform::fromTranslate(place.x(), place.y());
    for (const Piece &piece : m_pieces) {
        // Clips, opacity and transform that a piece leaves behind must not reach the next one.
        painter->save();
        if (piece.masks.empty() || hasPixels(painter))
            paint(painter, piece, toPlace, place);
        else
            paintAsPicture(painter, place, [&](QPainter *p) { paint(p, piece, toPlace, place); });
        painter->restore();
    }
}

void SvgDrawing::paint(QPainter *painter, const Piece &piece, const QTransform &toPlace, const QRectF &place)
{
    const bool isPattern = !piece.pattern.area.isNull();
    QPainterPath soft;
    // The last clip of a pattern is left to fill. Such a piece must have at least one clip, or the
    // unsigned count would wrap around.
    for (size_t i = 0; i < piece.clips.size() - isPattern; ++i) {
        const QPainterPath &clip = piece.clips[i];
        // Just the first round clip gets the layer. Further ones are hard clips, which also hold
        // when the layer is painted.
        if (hasPixels(painter) && soft.isEmpty() && isRound(clip)) {
            soft = toPlace.map(clip);
        } else {
            const EdgesInTime edges(painter, toPlace.map(clip));
            painter->setClipPath(toPlace.map(clip), Qt::IntersectClip);
        }
    }
    // Masks need a layer to work on, so without a round clip the whole place becomes one.
    if (soft.isEmpty() && !piece.masks.empty())
        soft.addRect(place);
    const auto paintPiece = [&](QPainter *p) { isPattern ? fill(p, piece, toPlace) : piece.renderer->render(p, place); };
    if (soft.isEmpty())
        return paintPiece(painter);
    // Keeps the layer as far as each mask is opaque, so two masks of one half leave a quarter.
    // They are painted with the layer's size and transform to match it pixel by pixel.
    paintWithin(painter, soft, paintPiece, [&](QImage &layer, const QTransform &toLayer) {
        QPainter onLayer(&layer);
        onLayer.setCompositionMode(QPainter::CompositionMode_DestinationIn);
        for (const auto &mask : piece.masks)
            onLayer.drawImage(0, 0, mask->image(layer.size(), toLayer, place));
    });
}

}
