// Lines drawn by hand, as files keep them: numbers of a pen's channels.
#include "core/markup/ink_markup.h"

#include "core/base/budget.h"
#include "core/base/units.h"
#include "core/markup/xml_reader.h"
#include "core/markup/xml_writer.h"

#include <QHash>

#include <algorithm>
#include <charconv>
#include <cmath>

namespace dml {

using namespace drawing::ink;
using namespace xml::literals;

namespace {

// Coordinates are written as whole thousandths of a centimeter, 360 EMU each. MostForce is the
// full pressure in what we write, and is assumed where a force channel names no maximum.
constexpr double UnitsPerCentimeter = 1000, MostForce = 32767;

// Looks at what follows the last slash, so that "1/cm" of a resolution and "cm" of a width give
// the same 360000. An unknown or absent unit counts as centimeters.
double emuOf(const QString &unit)
{
    static const QHash<QString, double> units { { QStringLiteral("cm"), EmuPerCentimeter }, { QStringLiteral("mm"), EmuPerCentimeter / 10 },
        { QStringLiteral("in"), EmuPerInch }, { QStringLiteral("pt"), EmuPerPoint }, { QStringLiteral("m"), EmuPerCentimeter * 100 } };
    return units.value(unit.section(QLatin1Char('/'), -1), EmuPerCentimeter);
}

struct Channel {
    // Code of the channel's name, to be compared with _x literals.
    uint64_t name;
    double scale = 1; ///< EMU of a unit; for force the part of the most
};

/// Numbers stand alone, as differences to the one before ('), or as differences of those (").
class ChannelValue {
public:
    double next(char mark, double number)
    {
        // A mark holds for later numbers of this channel until another comes; 0 means that none
        // stood before the number.
        if (mark)
            m_mark = mark;
        const double before = m_value;
        switch (m_mark) {
        case '\'': m_value += number; break;
        // After 1000 and '10 the value is 1010 and the step 10; "10 then makes the step 20 and the
        // value 1030.
        case '"': m_value += m_step + number; break;
        default: m_value = number;
        }
        // Kept up in all modes, since a second difference may follow a plain number or a first
        // difference.
        m_step = m_value - before;
        return m_value;
    }

private:
    char m_mark = '!';
    double m_value = 0, m_step = 0;
};

// Commas part the points, and the numbers within a point belong to the channels in their order.
// Each channel keeps its own mode and sum from point to point. The point itself isn't cleared in
// between, so a channel left out keeps its last value.
Trace readTrace(const QByteArray &text, const std::vector<Channel> &channels)
{
    Trace trace;
    std::vector<ChannelValue> values(channels.size());
    const char *at = text.constData(), *const end = at + text.size();
    InkPoint point;
    size_t channel = 0;
    char mark = 0;
    // With X and Y declared, a point needs two numbers at least; a comma at the end of the text
    // therefore adds no point.
    const auto finishPoint = [&] {
        if (channel >= std::min<size_t>(2, channels.size()))
            trace.append(point);
        channel = 0;
    };
    while (at < end) {
        if (*at == ',') {
            finishPoint();
            ++at;
        } else if (*at == '\'' || *at == '"' || *at == '!') {
            mark = *at++;
        } else {
            double number = 0;
            // Stops at the first character that can't belong to the number, so none needs a blank
            // after it: in 10'20 the next round finds the mark.
            const auto read = std::from_chars(at, end, number);
            if (read.ptr == at) {
                ++at; // a blank, or nothing that we know
                continue;
            }
            at = read.ptr;
            if (channel < channels.size()) {
                // The mark is used up by this number. Scaling comes after the summing, because
                // differences are in the file's units: with a resolution of 1000 per cm, 1010
                // becomes 363600 EMU.
                const double value = values[channel].next(std::exchange(mark, 0), number) * channels[channel].scale;
                switch (channels[channel].name) {
                case "X"_x: point.pos.setX(value); break;
                case "Y"_x: point.pos.setY(value); break;
                case "F"_x: point.pressure = qBound(0.0, value, 1.0); break;
                }
            }
            // Numbers beyond the known channels are counted too, but their values are dropped.
            ++channel;
        }
    }
    finishPoint();
    return trace;
}

/// False when the pen draws alike however hard it is pressed.
bool readBrush(xml::Reader &reader, Ink *ink)
{
    bool hasForce = true;
    for (xml::Children property(reader); property.next();) {
        const QString value = reader.string("value"_x);
        switch (reader.code("name"_x)) {
        // A width of 0.1 cm becomes 36000 EMU.
        case "width"_x: ink->setLineWidth(std::round(value.toDouble() * emuOf(reader.string("units"_x))), Emu); break;
        case "color"_x:
            // Otherwise the colour stays that the caller has set.
            if (QColor::isValidColor(value))
                ink->setColor(drawing::Color::fromQColor(QColor(value)));
            break;
        // The file counts from 0 to 255 and Ink the other way from 1 to 0: 51 becomes 0.8.
        case "transparency"_x: ink->setTransparency(1 - value.toDouble() / 255); break;
        case "rasterOp"_x: ink->setHighlighter(value == QLatin1String("maskPen")); break;
        case "ignorePressure"_x: hasForce = value != QLatin1String("1") && value != QLatin1String("true"); break;
        }
    }
    return hasForce;
}

void readFormat(xml::Reader &reader, std::vector<Channel> *channels)
{
    for (xml::Children part(reader); part.next();) {
        if (reader.name() == "traceFormat"_x) {
            // The file's list replaces the X and Y that readInk assumes, for its order decides
            // which number is which. Scales set here are first guesses, which channelProperties
            // after it may refine.
            channels->clear();
            for (xml::Children channel(reader); channel.next();) {
                const uint64_t name = reader.code("name"_x);
                const double most = reader.number("max"_x, MostForce);
                // Force becomes a part of its maximum: with 100, the number 50 gives 0.5. The
                // lower bound of 1 keeps a maximum of 0 from dividing by zero.
                channels->push_back({ name, name == "F"_x ? 1 / std::max(most, 1.0) : emuOf(reader.string("units"_x)) });
            }
        } else if (reader.name() == "channelProperties"_x) {
            for (xml::Children property(reader); property.next();) {
                const double value = reader.number("value"_x);
                for (Channel &channel : *channels) {
                    // A resolution of 1000 per cm makes a unit 360 EMU. Force is left out, as its
                    // scale is no length.
                    if (channel.name == reader.code("channel"_x) && channel.name != "F"_x && reader.code("name"_x) == "resolution"_x && value > 0)
                        channel.scale = emuOf(reader.string("units"_x)) / value;
                }
            }
        }
    }
}

/// On a line or on a group of them.
void readTraces(xml::Reader &reader, const std::vector<Channel> &channels, QVector<Trace> *traces)
{
    if (reader.name() == "trace"_x) {
        constexpr int LettersOfStep = 20;
        const auto text = [&reader] {
            const Budget::Use alone(nullptr);
            return reader.text();
        };
        const QByteArray points = text().toLatin1();
        // The text's length is charged before it is parsed, one for 20 characters. When the budget
        // refuses, the line is dropped.
        const Trace trace = Budget::take(points.size() / LettersOfStep) ? readTrace(points, channels) : Trace();
        // Empty traces must stay out: readInk takes the first point of the first trace unasked.
        if (!trace.isEmpty())
            traces->append(trace);
    } else if (reader.name() == "traceGroup"_x) {
        for (xml::Children child(reader); child.next();)
            readTraces(reader, channels, traces);
    }
}

}

Ink readInk(const QByteArray &part)
{
    Ink ink;
    ink.setColor(drawing::Color::fromQColor(Qt::black)); // what pens without a colour write in
    // For parts that declare no format: two channels, counted in EMU.
    std::vector<Channel> channels { { "X"_x, 1 }, { "Y"_x, 1 } };
    QVector<Trace> traces;
    bool hasBrush = false, hasForce = true;
    xml::Reader reader(part);
    if (!reader.readRoot())
        return {};
    // Traces are parsed as they are met, with the channels known by then, so definitions have to
    // stand before the lines that need them.
    for (xml::Children child(reader); child.next();) {
        if (reader.name() == "definitions"_x) {
            for (xml::Children definition(reader); definition.next();) {
                // One pen for all lines: the first.
                if (reader.name() == "brush"_x && !std::exchange(hasBrush, true))
                    hasForce = readBrush(reader, &ink);
                if (reader.name() != "context"_x)
                    continue;
                for (xml::Children source(reader); source.next();) {
                    if (reader.name() == "inkSource"_x)
                        readFormat(reader, &channels);
                }
            }
        } else {
            readTraces(reader, channels, &traces);
        }
    }
    if (traces.isEmpty())
        return {};
    // Starts from a real point rather than from zero, which would stretch the bounds of lines far
    // from the origin.
    QPointF least = traces.first().first().pos, most = least;
    for (const Trace &trace : traces) {
        for (const InkPoint &point : trace) {
            least = { std::min(least.x(), point.pos.x()), std::min(least.y(), point.pos.y()) };
            most = { std::max(most.x(), point.pos.x()), std::max(most.y(), point.pos.y()) };
        }
    }
    for (Trace &trace : traces) {
        // Moves the lines so that their bounds begin at 0, 0. Where pressure is ignored each point
        // gets 1, which writeInk takes as a sign to leave the force channel out.
        for (InkPoint &point : trace)
            point = { point.pos - least, hasForce ? point.pressure : 1 };
    }
    ink.setTraces(traces, { most.x() - least.x(), most.y() - least.y() });
    return ink;
}

QByteArray writeInk(const Ink &ink)
{
    // One point pressed less than fully is enough to give all lines a third number.
    const bool hasForce = std::any_of(ink.traces().begin(), ink.traces().end(), [](const Trace &trace) {
        return std::any_of(trace.begin(), trace.end(), [](const InkPoint &point) { return point.pressure != 1; });
    });
    xml::Writer out;
    out.start("inkml:ink").attribute("xmlns:inkml", "http://www.w3.org/2003/InkML");
    out.start("inkml:definitions");
    out.start("inkml:context").attribute("xml:id", "ctx0");
    out.start("inkml:inkSource").attribute("xml:id", "inkSrc0");
    out.start("inkml:traceFormat");
    // The order X, Y, F has to match the numbers of each point further down.
    for (const char *name : { "X", "Y" })
        out.empty("inkml:channel").attribute("name", name).attribute("type", "integer").attribute("units", "cm");
    if (hasForce)
        out.empty("inkml:channel").attribute("name", "F").attribute("type", "integer").attribute("max", int(MostForce)).attribute("units", "dev");
    out.end();
    out.start("inkml:channelProperties");
    // Tells readers the scale of the whole numbers below; without it readFormat would take each
    // for a full centimeter.
    for (const char *name : { "X", "Y" })
        out.empty("inkml:channelProperty").attribute("channel", name).attribute("name", "resolution").attribute("value", int(UnitsPerCentimeter)).attribute("units", "1/cm");
    out.end();
    out.end();
    out.end();
    out.start("inkml:brush").attribute("xml:id", "br0");
    const auto property = [&out](const char *name, const QString &value, const char *units = nullptr) {
        out.empty("inkml:brushProperty").attribute("name", name).attribute("value", value);
        if (units)
            out.attribute("units", units);
    };
    const QString width = QString::number(ink.getLineWidthBy(Centimeter), 'g', 8);
    const QColor color = ink.color().toRgb();
    property("width", width, "cm");
    property("height", width, "cm");
    property("color", color.isValid() ? color.name() : QStringLiteral("#000000"));
    if (ink.getTransparency() < 1)
        property("transparency", QString::number(qRound((1 - ink.getTransparency()) * 255)));
    if (ink.isHighlighter()) {
        property("tip", QStringLiteral("rectangle"));
        property("rasterOp", QStringLiteral("maskPen"));
    }
    // Makes readBrush return false, so that pressure comes back as 1 throughout.
    if (!hasForce)
        property("ignorePressure", QStringLiteral("1"));
    out.end();
    out.end();
    for (const Trace &trace : ink.traces()) {
        QStringList points;
        for (const InkPoint &point : trace) {
            // Plain numbers without marks: 3600 EMU become 10. Positions are rounded to 360 EMU,
            // so finer detail doesn't survive.
            QString text = QStringLiteral("%1 %2")
                               .arg(qRound64(point.pos.x() / EmuPerCentimeter * UnitsPerCentimeter))
                               .arg(qRound64(point.pos.y() / EmuPerCentimeter * UnitsPerCentimeter));
            if (hasForce)
                text += QLatin1Char(' ') + QString::number(qRound(point.pressure * MostForce));
            points.append(text);
        }
        out.start("inkml:trace").attribute("contextRef", "#ctx0").attribute("brushRef", "#br0");
        out.text(points.join(QLatin1String(", ")));
        out.end();
    }
    return out.finish();
}

}
