/*
 * Repaints SVG pictures as a whole by streaming the document from an XML reader to a writer, with
 * no tree in between. getLatestBilpAtom() hands the stored bytes to recoloredSvg(), which has
 * paintOf() turn the settings into texts and puts these into presentation attributes, style
 * attributes and style sheets. Scheme colours are resolved anew on each call, and the stored
 * picture is not changed. withDrawnColors() builds on the result and adds a PNG of it, drawn by
 * standInOf(), to a copy of the fill.
 */
#include "core/drawing/svg.h"

#include "core/base/units.h"
#include "core/drawing/picture_store.h"
#include "core/paint/variant_image.h"

#include <QRegularExpression>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>

#include <array>
#include <cmath>

namespace drawing {

namespace {

/// What replaces the paints of a picture. Null texts leave a property alone.
struct Paint {
    QString fill, fillOpacity, stroke, strokeOpacity, strokeWidth;

    struct Entry {
        const char *property;
        const QString *value;
    };
    // The entries point into this Paint, so they are good only as long as it lives.
    std::array<Entry, 5> entries() const
    {
        return { { { "fill", &fill }, { "fill-opacity", &fillOpacity }, { "stroke", &stroke },
            { "stroke-opacity", &strokeOpacity }, { "stroke-width", &strokeWidth } } };
    }
};

/// In a style attribute or sheet. What is explicitly unpainted stays so.
QString recoloredStyle(QString style, const Paint &paint)
{
    for (const auto &entry : paint.entries()) {
        if (entry.value->isNull())
            continue;
        // The property must stand at the start or behind a separator and run up to its colon, so
        // fill does not match within fill-opacity. With a fill of #0000ff,
        // "fill:#f00;fill-opacity:0.5" becomes "fill:#0000ff;fill-opacity:0.5" as long as the
        // opacity text is null.
        const QRegularExpression expression(
            QStringLiteral("(^|[;{\\s])(%1\\s*:)\\s*(?!none|transparent)[^;}]+").arg(QLatin1String(entry.property)));
        style.replace(expression, QStringLiteral("\\1\\2") + *entry.value);
    }
    return style;
}

QXmlStreamAttributes recolored(const QXmlStreamAttributes &attributes, const Paint &paint)
{
    QXmlStreamAttributes answer;
    for (const QXmlStreamAttribute &a : attributes) {
        QString value = a.value().toString();
        if (a.qualifiedName() == QLatin1String("style"))
            value = recoloredStyle(value, paint);
        else if (value != QLatin1String("none")) {
            for (const auto &entry : paint.entries()) {
                if (a.qualifiedName() == QLatin1String(entry.property) && !entry.value->isNull())
                    value = *entry.value;
            }
        }
        answer.append(a.qualifiedName().toString(), value);
    }
    return answer;
}

QRectF viewBox(const QXmlStreamAttributes &svg)
{
    const QStringList numbers = svg.value(QLatin1String("viewBox"))
                                    .toString()
                                    .split(QRegularExpression(QStringLiteral("[\\s,]+")), Qt::SkipEmptyParts);
    if (numbers.size() == 4)
        return { numbers[0].toDouble(), numbers[1].toDouble(), numbers[2].toDouble(), numbers[3].toDouble() };
    const auto length = [&svg](const char *name) {
        const QString text = svg.value(QLatin1String(name)).toString();
        // "24px" is cut to 24. Without a unit indexOf() gives -1, for which left() returns the
        // whole text, and a missing attribute counts as 0.
        const int end = text.indexOf(QRegularExpression(QStringLiteral("[^0-9.]")));
        return text.left(end).toDouble();
    };
    return { 0, 0, length("width"), length("height") };
}

// paintOf() refers to this id and writeGradient() defines it, so both must use the same constant.
constexpr char GradientId[] = "recolored-fill";

/// One gradient over the whole picture.
void writeGradient(QXmlStreamWriter &out, const Svg &svg, const QRectF &box, const Color::InterpretingDelegation &scheme)
{
    const auto attribute = [&out](const char *name, double value) {
        out.writeAttribute(QLatin1String(name), QString::number(value, 'f', 4));
    };
    const bool linear = svg.getGradientShadeType() == ShadeLinear;
    out.writeStartElement(QStringLiteral("defs"));
    out.writeStartElement(linear ? QStringLiteral("linearGradient") : QStringLiteral("radialGradient"));
    out.writeAttribute(QStringLiteral("id"), QLatin1String(GradientId));
    // Coordinates in user space let the shapes share one run of colours; the default of SVG would
    // start it again in the box of each shape.
    out.writeAttribute(QStringLiteral("gradientUnits"), QStringLiteral("userSpaceOnUse"));
    if (linear) {
        const double angle = svg.getLinearAngle().degree() * 3.14159265358979323846 / 180;
        // Half the extent of the box along the angle, so that offsets 0 and 1 fall on its
        // outermost corners. A box of 100 by 50 gives 50 at 0 degrees, 25 at 90 and about 53 at
        // 45.
        const double half = (std::fabs(box.width() * std::cos(angle)) + std::fabs(box.height() * std::sin(angle))) / 2;
        const QPointF reach(half * std::cos(angle), half * std::sin(angle));
        attribute("x1", box.center().x() - reach.x());
        attribute("y1", box.center().y() - reach.y());
        attribute("x2", box.center().x() + reach.x());
        attribute("y2", box.center().y() + reach.y());
    } else {
        const QPointF focus = svg.getFocusRectangle().of(box).center();
        // The circle has to reach the farthest corner. With the focus in the middle of 100 by 50
        // the radius is hypot(50, 25), about 55.9.
        const double x = std::max(focus.x() - box.left(), box.right() - focus.x());
        const double y = std::max(focus.y() - box.top(), box.bottom() - focus.y());
        attribute("cx", focus.x());
        attribute("cy", focus.y());
        attribute("r", std::hypot(x, y));
    }
    for (const GradientStop &stop : svg.getGradientStopList()) {
        const QColor color = stop.color.toRgb(scheme);
        out.writeStartElement(QStringLiteral("stop"));
        attribute("offset", stop.pos);
        out.writeAttribute(QStringLiteral("stop-color"), color.name());
        attribute("stop-opacity", color.alphaF());
        out.writeEndElement();
    }
    out.writeEndElement();
    out.writeEndElement();
}

Paint paintOf(const Svg &svg, const Color::InterpretingDelegation &scheme)
{
    const auto number = [](double value) { return QString::number(value, 'f', 4); };
    const auto set = [&](const Color &color, QString &paint, QString &opacity) {
        // An invalid colour leaves both texts null, so the drawing keeps its own. An alpha of 128
        // gives the opacity 0.5020.
        const QColor rgb = color.toRgb(scheme);
        if (!rgb.isValid())
            return;
        paint = rgb.name();
        if (rgb.alpha() != 255)
            opacity = number(rgb.alphaF());
    };
    Paint paint;
    // A gradient without stops falls through to the plain fill colour.
    if (svg.getFillType() == FillGradient && !svg.getGradientStopList().isEmpty())
        paint.fill = QStringLiteral("url(#%1)").arg(QLatin1String(GradientId));
    else if (svg.getFillType() == FillNone)
        paint.fill = QStringLiteral("none");
    else
        set(svg.getFillColor(), paint.fill, paint.fillOpacity);
    if (svg.getFillOpacity() != 1)
        paint.fillOpacity = number(svg.getFillOpacity());
    set(svg.getStrokeColor(), paint.stroke, paint.strokeOpacity);
    if (svg.getStrokeOpacity() != 1)
        paint.strokeOpacity = number(svg.getStrokeOpacity());
    // A width of 0 is passed on as well; only negative ones leave the strokes as drawn. The unit
    // is needed because SVG reads a bare number in user units.
    if (svg.getStrokeWidth() >= 0)
        paint.strokeWidth = number(svg.getStrokeWidth()) + QLatin1String("pt");
    return paint;
}

QByteArray recoloredSvg(const QByteArray &source, const Svg &svg, const Color::InterpretingDelegation &scheme)
{
    const Paint paint = paintOf(svg, scheme);
    QByteArray answer;
    QXmlStreamReader in(source);
    // Otherwise the reader would keep xmlns declarations out of the attributes, and they would be
    // missing from the copy.
    in.setNamespaceProcessing(false);
    QXmlStreamWriter out(&answer);
    bool isRoot = true, isStyleSheet = false;
    while (!in.atEnd()) {
        switch (in.readNext()) {
        case QXmlStreamReader::StartElement: {
            out.writeStartElement(in.qualifiedName().toString());
            QXmlStreamAttributes attributes = recolored(in.attributes(), paint);
            // Only a fill is added: a stroke at the root would be inherited by shapes that are
            // drawn without one.
            if (isRoot) {
                // Shapes without a paint of their own inherit this one.
                if (!paint.fill.isNull() && !attributes.hasAttribute(QLatin1String("fill")))
                    attributes.append(QStringLiteral("fill"), paint.fill);
                if (!paint.fillOpacity.isNull() && !attributes.hasAttribute(QLatin1String("fill-opacity")))
                    attributes.append(QStringLiteral("fill-opacity"), paint.fillOpacity);
            }
            out.writeAttributes(attributes);
            if (isRoot && paint.fill.startsWith(QLatin1String("url")))
                writeGradient(out, svg, viewBox(in.attributes()), scheme);
            isRoot = false;
            isStyleSheet = in.name() == QLatin1String("style");
            break;
        }
        case QXmlStreamReader::EndElement:
            out.writeEndElement();
            isStyleSheet = false;
            break;
        case QXmlStreamReader::Characters:
            out.writeCharacters(isStyleSheet ? recoloredStyle(in.text().toString(), paint) : in.text().toString());
            break;
        // The XML declaration, doctype and comments are dropped. The writer puts out UTF-8, which
        // is what a document without a declaration is read as.
        default:
            break;
        }
    }
    // Broken input gives nothing rather than the part written so far; getLatestBilpAtom() then
    // falls back on the stored picture.
    return in.hasError() ? QByteArray() : answer;
}

}

bool SvgData::isEqual(const ZavAtomData *other) const
{
    return OptionalRecord::isEqual(other) && isSameBlip(atom.get(), static_cast<const SvgData *>(other)->atom.get());
}

Svg::Svg(IKBlipAtom *atom)
{
    setSvgBilpAtom(atom);
}

IKBlipAtom *Svg::getSvgBilpAtom() const
{
    return record().atom.get();
}

void Svg::setSvgBilpAtom(IKBlipAtom *atom)
{
    if (atom != getSvgBilpAtom())
        edit()->atom = atom;
}

// Gives back the very atom that is stored when there is nothing to recolour; withDrawnColors()
// tells by the pointer.
BlipAtomPtr Svg::getLatestBilpAtom(const Color::InterpretingDelegation &scheme) const
{
    IKBlipAtom *stored = getSvgBilpAtom();
    if (!stored || !isRecolored() || !stored->source())
        return stored;
    const QByteArray bytes = recoloredSvg(stored->source()->read(), *this, scheme);
    return bytes.isEmpty() ? BlipAtomPtr(stored) : createBlipAtom(BlipSvg, zbase::byteSource(bytes));
}

QImage standInOf(const zpt::VariantImage &drawing)
{
    constexpr double FineDpi = 220, Least = 1024, Most = 4096; // icons are shown larger than they are
    const QSize natural(drawing.orgWidth(), drawing.orgHeight());
    const double longest = qMax(natural.width(), natural.height());
    // Whole times as many pixels: plans keep their scale to the last digit.
    const int wanted = int(std::ceil(qMax(Least / longest, FineDpi / drawing.originalDpiX())));
    // An icon of 96 by 96 at 96 dpi wants the larger of 10.67 and 2.29, rounded up to 11, and
    // becomes 1056 pixels wide. One longer than 4096 gets factor 1, as pictures are never made
    // smaller.
    const int factor = qBound(1, wanted, qMax(1, int(Most / longest)));
    QImage image = drawing.toImage(natural * factor);
    // Rounded before it is multiplied, so that density and pixels grow by the same factor and the
    // natural size stays.
    image.setDotsPerMeterX(qRound(drawing.originalDpiX() / MetersPerInch) * factor);
    image.setDotsPerMeterY(qRound(drawing.originalDpiY() / MetersPerInch) * factor);
    return image;
}

Fill withDrawnColors(const Fill &picture, const Color::InterpretingDelegation &scheme)
{
    const Svg svg = picture.blip().blipSvg();
    const BlipAtomPtr drawn = svg.isRecolored() ? svg.getLatestBilpAtom(scheme) : nullptr;
    if (!drawn || drawn == svg.getSvgBilpAtom())
        return picture;
    const QByteArray pixels = packedPicture(BlipPng, standInOf(drawn->image()));
    // Starts from the repainted drawing, so widths, opacities and gradients are in it already.
    // Scheme colours are set once more to keep their tie to the theme.
    Svg shown(drawn.get());
    if (svg.getFillType() == FillSolid && svg.getFillColor().type() == Color::TypeScheme)
        shown.setFillColor(svg.getFillColor());
    if (svg.getStrokeColor().type() == Color::TypeScheme)
        shown.setStrokeColor(svg.getStrokeColor());
    Blip blip = picture.blip();
    blip.setBlipSvg(shown);
    // If no PNG could be made, the blip keeps the raster picture it had.
    if (!pixels.isEmpty())
        blip.setBlipAtom(createBlipAtom(BlipPng, zbase::byteSource(pixels)).get());
    Fill fill = picture;
    fill.setBlip(blip);
    return fill;
}

}
