/*
 * Turns what a QPainter draws into SVG elements, as text with coordinates in page pixels. The
 * painter calls drawPath and drawImage on the engine, and both append to one string, which
 * elements() hands out without an svg element around it. Gradients, clips and pictures go into the
 * same string as definitions, ahead of the first element that refers to them. Their ids come from
 * a Definitions object that several engines can share, so it has to stay alive while anything is
 * painted.
 */
#include "core/paint/svg_device.h"

#include "core/paint/path_engine.h"
#include "core/paint/picture_formats.h"
#include "core/paint/vector_file.h"

#include <QCryptographicHash>
#include <QImage>
#include <QPainter>
#include <QPainterPath>

#include <cmath>

namespace zpt {

namespace {


QByteArray number(double value)
{
    // Infinities and NaN become 0, since SVG has no way to write them.
    return std::isfinite(value) ? QByteArray::number(value, 'g', 6) : QByteArray("0");
}

/// Outlines in tenths of a pixel, each point relative to the last: most of a page consists of them.
class PathData {
public:
    explicit PathData(const QPainterPath &path)
    {
        for (int i = 0; i < path.elementCount(); ++i) {
            const QPainterPath::Element e = path.elementAt(i);
            if (e.type == QPainterPath::CurveToElement && i + 2 < path.elementCount()) {
                command('c');
                // The letter c measures all three points from where the curve begins, not from one
                // another, so that place is kept while m_at moves on. Afterwards m_at is the end
                // of the curve, as the next command expects.
                const QPoint from = m_at;
                for (int k = 0; k < 3; ++k)
                    point(path.elementAt(i + k), from);
                i += 2;
            } else {
                if (e.type == QPainterPath::MoveToElement)
                    close();
                command(e.type == QPainterPath::MoveToElement ? 'm' : 'l');
                point(e, m_at);
                // A move alone leaves nothing open, so a lone point gets no z.
                if (e.type == QPainterPath::MoveToElement)
                    m_start = m_at, m_isOpen = false;
            }
        }
        close();
    }
    QByteArray text;

private:
    void command(char letter)
    {
        text += letter;
        m_isFirst = m_isOpen = true;
    }
    /// Outlines that end where they begin have a corner there, not two ends.
    void close()
    {
        // Compared in whole tenths, so ends that differ by less than the rounding still join.
        // After z an SVG reader stands at the start again; that equals m_at here, so the next
        // relative move stays right.
        if (m_isOpen && m_at == m_start)
            text += 'z';
    }
    void point(const QPointF &to, QPoint from)
    {
        // Rounds half away from zero: 1.26 gives 12.6 + 0.5, cut to 13. The bounds keep both the
        // int and the difference of two such values from overflowing. Rounding the place on the
        // page, not the step, keeps errors from adding up along an outline.
        const auto tenths = [](double value) { return std::isfinite(value) ? int(qBound(-1e8, value * 10, 1e8) + (value < 0 ? -0.5 : 0.5)) : 0; };
        m_at = { tenths(to.x()), tenths(to.y()) };
        write(m_at.x() - from.x());
        write(m_at.y() - from.y());
    }
    void write(int tenths)
    {
        // A number needs a space before it only when neither the command letter nor a minus sets
        // it apart. A line from (1.26, 2) to (3, 2) becomes "m1.3 2l1.7 0".
        if (tenths < 0)
            text += '-';
        else if (!m_isFirst)
            text += ' ';
        m_isFirst = false;
        tenths = std::abs(tenths);
        // The zero before the point is dropped, so -5 gives "-.5", but 0 itself must still be
        // written as "0".
        if (tenths >= 10 || tenths % 10 == 0)
            text += QByteArray::number(tenths / 10);
        if (tenths % 10)
            (text += '.') += char('0' + tenths % 10);
    }

    QPoint m_at, m_start;
    bool m_isFirst = true, m_isOpen = false;
};

QByteArray matrix(const QTransform &t)
{
    return "matrix(" + number(t.m11()) + ' ' + number(t.m12()) + ' ' + number(t.m21()) + ' ' + number(t.m22()) + ' '
        + number(t.dx()) + ' ' + number(t.dy()) + ')';
}

QByteArray attribute(const QByteArray &name, const QByteArray &value)
{
    return ' ' + name + "=\"" + value + '"';
}

QByteArray colour(const QByteArray &name, const QByteArray &opacity, const QColor &color)
{
    // name() gives only red, green and blue, so transparency needs an attribute of its own.
    return attribute(name, color.name().toLatin1())
        + (color.alpha() < 255 ? attribute(opacity, number(color.alphaF())) : QByteArray());
}

}

/// What it does not declare, the painter hands over as pictures.
class SvgDevice::Engine : public PathEngine {
public:
    explicit Engine(const QSize &size, Definitions *definitions)
        : PathEngine(PrimitiveTransform | PixmapTransform | AlphaBlend | PainterPaths | Antialiasing | ConstantOpacity
            | LinearGradientFill | RadialGradientFill | BrushStroke)
        , m_page(QRectF(QPointF(), size))
        , m_definitions(definitions)
    {
    }

    bool begin(QPaintDevice *) override { return true; }
    bool end() override { return true; }
    Type type() const override { return User; }

    void drawPath(const QPainterPath &path) override
    {
        const QPen pen = painter()->pen();
        const QBrush brush = painter()->brush();
        const QTransform toPage = state->transform(); // not the painter's own, which stays while it hands over pictures
        const QPainterPath outline = toPage.map(path);
        const bool strokes = isSeen(pen), fills = brush.style() != Qt::NoBrush;
        // The margin leaves room for strokes that reach into the page from outside, and gives
        // level or upright lines, whose bounds have no area, something to intersect with.
        if (path.isEmpty() || (!strokes && !fills)
            || !outline.controlPointRect().adjusted(-99, -99, 99, 99).intersects(m_page))
            return;
        // Worked out before the path is appended, because painted() and common() may add
        // definitions to elements, and these must not land inside the tag.
        const QByteArray look = (fills ? painted("fill", brush, toPage) : attribute("fill", "none"))
            + (fills && path.fillRule() == Qt::OddEvenFill ? attribute("fill-rule", "evenodd") : QByteArray())
            + (strokes ? stroke(pen, toPage) : QByteArray()) + common();
        elements += "<path" + look + attribute("d", PathData(outline).text) + "/>\n";
    }

    void drawImage(const QRectF &target, const QImage &image, const QRectF &source, Qt::ImageConversionFlags) override
    {
        const QRect part = source.toAlignedRect() & image.rect();
        const QTransform toPage = state->transform();
        if (part.isEmpty() || target.isEmpty())
            return;
        QImage shown = part == image.rect() ? image : image.copy(part);
        // Measured along the mapped edges, so turned pictures count with their true size. A
        // picture of 1000 by 800 points shown at 400 by 320 is above 1.25 times both, and is
        // reduced to 400 by 320.
        const double width = QLineF(toPage.map(target.topLeft()), toPage.map(target.topRight())).length();
        const double height = QLineF(toPage.map(target.topLeft()), toPage.map(target.bottomLeft())).length();
        // No screen shows more points than these.
        if (shown.width() > 1.25 * width && shown.height() > 1.25 * height)
            shown = shown.scaled(std::max(1, int(std::ceil(width))), std::max(1, int(std::ceil(height))),
                Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        const QByteArray name = picture(shown);
        // The picture is defined with one unit per point, so it is first scaled from its points to
        // the target, then moved there, then taken to the page. Qt applies the left factor first.
        const QTransform place = QTransform::fromScale(target.width() / shown.width(), target.height() / shown.height())
            * QTransform::fromTranslate(target.x(), target.y()) * toPage;
        // A clip on the picture itself would be moved with it.
        elements += "<g" + common() + "><use xlink:href=\"#" + name + '"' + attribute("transform", matrix(place)) + "/></g>\n";
    }

    QByteArray elements;

private:
    // The counter lives in the shared definitions, so engines that use the same ones never give
    // out an id twice.
    QByteArray newName() { return 'd' + QByteArray::number(++m_definitions->count); }

    QByteArray picture(const QImage &image)
    {
        // With four bytes to a point the rows have no padding, so the sum below covers nothing but
        // the picture.
        const QImage pixels = image.convertToFormat(image.hasAlphaChannel() ? QImage::Format_ARGB32 : QImage::Format_RGB32);
        QCryptographicHash sum(QCryptographicHash::Sha1);
        // The width tells apart pictures with equal bytes but another shape, such as 2 by 3 and 3
        // by 2 points of one colour.
        sum.addData(number(pixels.width()));
        sum.addData(reinterpret_cast<const char *>(pixels.constBits()), int(pixels.sizeInBytes()));
        // An empty name means the picture is new. Otherwise only the id is returned, and the
        // definition may stand in the elements of another engine with the same definitions; such
        // elements must end up in one document.
        QByteArray &name = m_definitions->pictures[sum.result()];
        if (!name.isEmpty())
            return name;
        name = newName();
        const PackedPicture file = packedPicture(pixels);
        elements += "<defs><image id=\"" + name + '"' + attribute("width", number(pixels.width()))
            + attribute("height", number(pixels.height())) + " preserveAspectRatio=\"none\""
            + attribute("xlink:href", m_definitions->store(file.bytes, file.suffix.constData())) + "/></defs>\n";
        return name;
    }

    /// kind: "fill" or "stroke".
    QByteArray painted(const QByteArray &kind, const QBrush &brush, const QTransform &toPage)
    {
        const QGradient *gradient = brush.gradient();
        if (!gradient)
            return colour(kind, kind + "-opacity", brush.color());
        const QByteArray name = newName();
        const auto points = [](std::initializer_list<std::pair<const char *, double>> values) {
            QByteArray text;
            for (const auto &[key, value] : values)
                text += attribute(key, number(value));
            return text;
        };
        QByteArray element = "linearGradient", place;
        if (gradient->type() == QGradient::RadialGradient) {
            const auto *g = static_cast<const QRadialGradient *>(gradient);
            element = "radialGradient";
            place = points({ { "cx", g->center().x() }, { "cy", g->center().y() }, { "r", g->radius() },
                { "fx", g->focalPoint().x() }, { "fy", g->focalPoint().y() } });
        } else {
            // The cast holds because linear and radial are the only gradients the engine declares.
            const auto *g = static_cast<const QLinearGradient *>(gradient);
            place = points({ { "x1", g->start().x() }, { "y1", g->start().y() }, { "x2", g->finalStop().x() },
                { "y2", g->finalStop().y() } });
        }
        const char *spread = gradient->spread() == QGradient::RepeatSpread ? "repeat"
            : gradient->spread() == QGradient::ReflectSpread               ? "reflect"
                                                                           : "pad";
        // The outline is already in page coordinates, but the gradient's points are still in those
        // of the brush. The transform takes them through the brush's own matrix and then to the
        // page.
        elements += "<defs><" + element + attribute("id", name) + " gradientUnits=\"userSpaceOnUse\"" + place
            + attribute("spreadMethod", spread) + attribute("gradientTransform", matrix(brush.transform() * toPage)) + '>';
        for (const QGradientStop &stop : gradient->stops())
            elements += "<stop" + attribute("offset", number(stop.first)) + colour("stop-color", "stop-opacity", stop.second) + "/>";
        elements += "</" + element + "></defs>\n";
        return attribute(kind, "url(#" + name + ')');
    }

    QByteArray stroke(const QPen &pen, const QTransform &toPage)
    {
        // The root of the area's growth stands for the scale, since an SVG stroke has one width:
        // stretching by 2 and 8 gives 4. Cosmetic pens keep their width whatever the transform.
        const double scale = pen.isCosmetic() ? 1 : std::sqrt(std::abs(toPage.determinant()));
        // Width 0 is Qt's hairline, drawn one pixel wide.
        const double width = pen.widthF() > 0 ? pen.widthF() * scale : 1;
        QByteArray text = painted("stroke", pen.brush(), toPage) + attribute("stroke-width", number(width));
        if (pen.capStyle() != Qt::FlatCap)
            text += attribute("stroke-linecap", pen.capStyle() == Qt::RoundCap ? "round" : "square");
        if (pen.joinStyle() == Qt::RoundJoin || pen.joinStyle() == Qt::BevelJoin)
            text += attribute("stroke-linejoin", pen.joinStyle() == Qt::RoundJoin ? "round" : "bevel");
        if (pen.style() == Qt::SolidLine)
            return text;
        QByteArray dashes;
        // Qt counts dashes in pen widths, SVG in units of the page: a dash of 3 with a pen 2 wide
        // becomes 6. The offset is converted likewise.
        for (const double dash : pen.dashPattern())
            dashes += number(dash * width) + ' ';
        return text + attribute("stroke-dasharray", dashes.trimmed())
            + attribute("stroke-dashoffset", number(pen.dashOffset() * width));
    }

    /// Clip and transparency.
    QByteArray common()
    {
        const double opacity = painter()->opacity();
        QByteArray text = opacity < 1 ? attribute("opacity", number(opacity)) : QByteArray();
        if (!painter()->hasClipping())
            return text;
        // Written without a transform, so the clip has to be in page coordinates, like the
        // outlines.
        const QPainterPath &clip = this->clip();
        const QByteArray data = PathData(clip).text;
        QByteArray &name = m_clips[data];
        // The lookup has already added an empty entry if there was none, and filling it through
        // the reference records the id for later elements. The table belongs to this engine,
        // unlike that of the pictures.
        if (name.isEmpty()) {
            name = newName();
            elements += "<defs><clipPath" + attribute("id", name) + "><path"
                + (clip.fillRule() == Qt::OddEvenFill ? attribute("clip-rule", "evenodd") : QByteArray())
                + attribute("d", data) + "/></clipPath></defs>\n";
        }
        return text + attribute("clip-path", "url(#" + name + ')');
    }

    QRectF m_page;
    Definitions *m_definitions;
    QHash<QByteArray, QByteArray> m_clips;
};

SvgDevice::SvgDevice(const QSize &size, Definitions *definitions)
    : VectorDevice(size)
    , m_engine(std::make_unique<Engine>(size, definitions))
{
}

// Defined here because destroying the engine needs its full type, which only this place knows.
SvgDevice::~SvgDevice() = default;

QByteArray SvgDevice::elements() const
{
    // The text uses xlink:href, so whoever wraps it in an svg element has to declare that
    // namespace.
    return m_engine->elements;
}

QPaintEngine *SvgDevice::paintEngine() const
{
    // The same engine serves every painter on this device, and begin() clears nothing, so later
    // paintings are added on top of earlier ones.
    return m_engine.get();
}

}
