#include "core/drawing/color.h"
#include "core/drawing/theme_agent.h"
#include "core/markup/dml.h"
#include "core/markup/xml_reader.h"
#include "core/store/raw_parts.h"
#include "vyn/animation/timing/time_line_nodes.h"

#include <algorithm>
#include <cmath>

using namespace xml::literals;

static double timeOf(const xml::Reader &reader, uint64_t attribute, double missing)
{
    if (!reader.has(attribute))
        return missing;
    constexpr double Longest = 1e9;
    return reader.raw(attribute) == "indefinite" ? Endless : qBound(0.0, reader.number(attribute), Longest);
}

class TimingReader {
public:
    /// The theme may be null.
    TimingReader(SlideTimeLine &line, const zav::RawParts &parts, drawing::IThemeAgent *theme)
        : m_line(line)
        , m_parts(parts)
        , m_theme(theme)
    {
    }

    /// Of the element that the reader stands on: all sequences in it.
    void readSequences(xml::Reader &reader)
    {
        for (xml::Children child(reader); child.next();) {
            if (reader.name() == "cTn"_x && isSequence(reader))
                readSequence(reader);
            else if (reader.name() == "cMediaNode"_x)
                readMediaUse(reader);
            else
                readSequences(reader);
        }
    }

private:
    using Node = SlideTimeLine::Node;

    static bool isSequence(const xml::Reader &reader)
    {
        const uint64_t type = reader.code("nodeType"_x);
        return type == "mainSeq"_x || type == "interactiveSeq"_x;
    }

    void readSequence(xml::Reader &reader)
    {
        SlideTimeLine::Sequence sequence;
        const bool isMain = reader.code("nodeType"_x) == "mainSeq"_x;
        for (xml::Children child(reader); child.next();) {
            if (reader.name() == "stCondLst"_x && !isMain) {
                for (xml::Children condition(reader); condition.next();)
                    sequence.trigger = findShape(reader);
            } else if (reader.name() == "childTnLst"_x) {
                for (xml::Children step(reader); step.next();) {
                    m_beginsWithOther = false;
                    Node node;
                    if (!readNode(reader, &node))
                        continue;
                    node.delay = 0; // until the click
                    node.holds = true;
                    if (isMain && sequence.steps.empty())
                        m_line.m_beginsByItself = m_beginsWithOther;
                    sequence.steps.push_back(std::move(node));
                }
            }
        }
        if (isMain)
            m_line.m_sequences.front() = std::move(sequence);
        else if (sequence.trigger)
            m_line.m_sequences.push_back(std::move(sequence));
    }

    static unsigned findShape(xml::Reader &reader)
    {
        unsigned found = 0;
        for (xml::Children child(reader); child.next();) {
            const unsigned id = reader.name() == "spTgt"_x ? unsigned(reader.integer("spid"_x)) : findShape(reader);
            found = found ? found : id;
        }
        return found;
    }

    bool readNode(xml::Reader &reader, Node *node)
    {
        switch (reader.name()) {
        case "par"_x:
        case "seq"_x:
        case "excl"_x:
            for (xml::Children child(reader); child.next();) {
                if (reader.name() == "cTn"_x)
                    readTime(reader, node);
            }
            break;
        case "set"_x: readBehaviour(reader, node, Node::Value); break;
        case "anim"_x: readBehaviour(reader, node, Node::Value); break;
        case "animEffect"_x:
            node->isOut = reader.code("transition"_x) == "out"_x;
            readFilter(reader.string("filter"_x), node);
            readBehaviour(reader, node, Node::Filter);
            break;
        case "animMotion"_x:
            node->path = pathOf(reader.string("path"_x));
            readBehaviour(reader, node, Node::Motion);
            break;
        case "animRot"_x: {
            constexpr double Degree = 60000;
            node->from = { reader.number("from"_x) / Degree, 0 };
            node->to = { reader.has("by"_x) ? node->from.x() + reader.number("by"_x) / Degree : reader.number("to"_x) / Degree, 0 };
            readBehaviour(reader, node, Node::Rotation);
            break;
        }
        case "animClr"_x: readBehaviour(reader, node, Node::Color); break;
        case "animScale"_x:
            node->from = node->to = { 1, 1 };
            readBehaviour(reader, node, Node::Scale);
            break;
        case "cmd"_x:
            node->kind = Node::Command;
            node->command = reader.string("cmd"_x);
            node->shape = findShape(reader);
            break;
        case "audio"_x:
            node->kind = Node::Sound;
            readSound(reader, node);
            break;
        default: return false;
        }
        finish(node);
        return true;
    }

    void readTime(xml::Reader &reader, Node *node)
    {
        const int depth = m_depth++;
        constexpr double Thousand = 1000, Whole = 100000;
        node->length = timeOf(reader, "dur"_x, -1);
        node->repeats = timeOf(reader, "repeatCount"_x, Thousand) / Thousand;
        if (reader.has("repeatDur"_x) && node->length > 0)
            node->repeats = timeOf(reader, "repeatDur"_x, node->length) / node->length;
        node->accelerates = qBound(0.0, reader.number("accel"_x) / Whole, 1.0);
        node->decelerates = qBound(0.0, reader.number("decel"_x) / Whole, 1 - node->accelerates);
        node->reverses = reader.boolean("autoRev"_x);
        if (reader.boolean("afterEffect"_x))
            node->begin = reader.code("masterRel"_x) == "nextClick"_x ? Node::WithNextStep : Node::AfterParent;
        node->holds = reader.code("fill"_x) == "hold"_x || reader.code("fill"_x) == "freeze"_x;
        for (xml::Children child(reader); child.next();) {
            if (reader.name() == "stCondLst"_x) {
                for (xml::Children condition(reader); condition.next();) {
                    const double delay = timeOf(reader, "delay"_x, 0);
                    node->delay = std::isinf(delay) ? node->delay : delay;
                    m_beginsWithOther |= !depth && reader.code("evt"_x) == "onBegin"_x;
                }
            } else if (reader.name() == "childTnLst"_x || reader.name() == "subTnLst"_x) {
                for (xml::Children inner(reader); inner.next();) {
                    Node read;
                    if (readNode(reader, &read))
                        node->children.push_back(std::move(read));
                }
            }
        }
        --m_depth;
    }

    void readBehaviour(xml::Reader &reader, Node *node, Node::Kind kind)
    {
        const bool isSet = reader.name() == "set"_x;
        node->isStepwise = reader.code("calcmode"_x) == "discrete"_x;
        if (reader.has("from"_x) && kind == Node::Value)
            node->keys.push_back({ 0, valueOf(reader.string("from"_x)), {} });
        if (reader.has("to"_x) && kind == Node::Value)
            node->keys.push_back({ 1, valueOf(reader.string("to"_x)), {} });
        for (xml::Children child(reader); child.next();) {
            switch (reader.name()) {
            case "cBhvr"_x:
                for (xml::Children common(reader); common.next();) {
                    if (reader.name() == "cTn"_x)
                        readTime(reader, node);
                    else if (reader.name() == "tgtEl"_x)
                        node->object = readObject(reader);
                    else if (reader.name() == "attrNameLst"_x)
                        node->property = readProperty(reader);
                }
                break;
            case "to"_x:
                if (kind == Node::Color || node->property == Node::BodyColor || node->property == Node::TextColor)
                    node->color = readColor(reader);
                else if (isSet)
                    node->keys.push_back({ 0, readValue(reader), {} });
                else
                    node->to = pairOf(reader);
                break;
            case "from"_x: node->from = pairOf(reader); break;
            case "by"_x: node->to = pairOf(reader); break;
            case "tavLst"_x:
                for (xml::Children key(reader); key.next();) {
                    constexpr double Whole = 100000;
                    Node::Key read { qBound(0.0, reader.number("tm"_x) / Whole, 1.0), {}, {} };
                    if (reader.has("fmla"_x))
                        read.formula = AnimationFormula(std::string_view(reader.string("fmla"_x).toStdString()));
                    read.value = readValue(reader);
                    node->keys.push_back(std::move(read));
                }
                break;
            }
        }
        node->kind = node->color.isValid() ? Node::Color : kind;
        if (node->color.isValid() && node->object >= 0)
            m_line.m_objects[size_t(node->object)].isRecolored = true;
        if (isSet && node->property == Node::Shown)
            noteVisibility(*node);
    }

    /// What appears later isn't there at first.
    void noteVisibility(const Node &node)
    {
        if (node.object < 0 || node.keys.empty() || m_known[size_t(node.object)])
            return;
        m_known[size_t(node.object)] = true;
        m_line.m_objects[size_t(node.object)].isHiddenAtFirst = node.keys.front().value.value({}) > 0;
    }

    /// Of the element, or of a value in it.
    QColor readColor(xml::Reader &reader) const
    {
        QColor found;
        for (xml::Children child(reader); child.next();) {
            if (!dml::isColor(reader)) {
                const QColor inner = readColor(reader);
                found = inner.isValid() ? inner : found;
                continue;
            }
            dml::ReadContext context { reader };
            const drawing::Color color = dml::readColor(context);
            found = m_theme ? color.toRgb(m_theme->colorInterpreter()) : color.toRgb();
        }
        return found;
    }

    static QPointF pairOf(const xml::Reader &reader)
    {
        constexpr double Whole = 100000;
        return { reader.number("x"_x, Whole) / Whole, reader.number("y"_x, Whole) / Whole };
    }

    static AnimationFormula valueOf(const QString &text)
    {
        if (text == QLatin1String("visible") || text == QLatin1String("hidden"))
            return AnimationFormula(double(text == QLatin1String("visible")));
        return AnimationFormula(std::string_view(text.toStdString()));
    }

    /// Of the element's val, or of the element itself.
    static AnimationFormula readValue(xml::Reader &reader)
    {
        AnimationFormula found(0.0);
        for (xml::Children child(reader); child.next();) {
            if (reader.name() == "strVal"_x || reader.name() == "fltVal"_x || reader.name() == "intVal"_x)
                found = valueOf(reader.string("val"_x));
            else if (reader.name() == "boolVal"_x)
                found = AnimationFormula(double(reader.boolean("val"_x)));
            else
                found = readValue(reader);
        }
        return found;
    }

    int readObject(xml::Reader &reader)
    {
        AnimatedObject object;
        for (xml::Children target(reader); target.next();) {
            if (reader.name() != "spTgt"_x)
                continue;
            object.shape = unsigned(reader.integer("spid"_x));
            for (xml::Children part(reader); part.next();) {
                if (reader.name() != "txEl"_x)
                    continue;
                for (xml::Children range(reader); range.next();) {
                    if (reader.name() == "pRg"_x) {
                        object.firstParagraph = int(reader.integer("st"_x));
                        object.lastParagraph = int(reader.integer("end"_x));
                    }
                }
            }
        }
        if (!object.shape)
            return -1;
        auto &objects = m_line.m_objects;
        const auto found = std::find_if(objects.begin(), objects.end(), [&](const AnimatedObject &other) {
            return other.shape == object.shape && other.firstParagraph == object.firstParagraph
                && other.lastParagraph == object.lastParagraph;
        });
        if (found != objects.end())
            return int(found - objects.begin());
        objects.push_back(object);
        m_known.push_back(false);
        return int(objects.size()) - 1;
    }

    static Node::Property readProperty(xml::Reader &reader)
    {
        static constexpr std::pair<const char *, Node::Property> names[] = { { "ppt_x", Node::X }, { "ppt_y", Node::Y },
            { "ppt_w", Node::Width }, { "ppt_h", Node::Height }, { "ppt_r", Node::Angle }, { "r", Node::Angle },
            { "style.rotation", Node::Angle }, { "style.opacity", Node::Opacity }, { "style.visibility", Node::Shown },
            { "fillcolor", Node::BodyColor }, { "fill.color", Node::BodyColor }, { "style.color", Node::TextColor } };
        Node::Property found = Node::OtherProperty;
        for (xml::Children child(reader); child.next();) {
            const QString text = reader.text();
            for (const auto &name : names) {
                if (text == QLatin1String(name.first))
                    found = name.second;
            }
        }
        return found;
    }

    static void readFilter(const QString &text, Node *node)
    {
        // Where a filter is told by the side that it comes from, the transition is told by where it goes.
        static constexpr struct {
            const char *name;
            int effect;
            bool isInward = false;
        } filters[] = {
            { "wipe(left)", 2819 }, { "wipe(right)", 2817 }, { "wipe(up)", 2820 }, { "wipe(down)", 2818 },
            { "blinds(horizontal)", 769 }, { "blinds(vertical)", 770 },
            { "checkerboard(across)", 1025 }, { "checkerboard(down)", 1026 },
            { "box(in)", 3074 }, { "box(out)", 3073 },
            { "circle(in)", 3845, true }, { "circle(out)", 3845 },
            { "diamond(in)", 3846, true }, { "diamond(out)", 3846 },
            { "plus(in)", 3851, true }, { "plus(out)", 3851 },
            { "dissolve", 1537 }, { "randombar(horizontal)", 2305 }, { "randombar(vertical)", 2306 },
            { "barn(inHorizontal)", 3586 }, { "barn(inVertical)", 3588 },
            { "barn(outHorizontal)", 3585 }, { "barn(outVertical)", 3587 },
            { "strips(upLeft)", 2565 }, { "strips(upRight)", 2566 }, { "strips(downLeft)", 2567 }, { "strips(downRight)", 2568 },
            { "wedge", 3856 }, { "wheel(1)", 3857 }, { "wheel(2)", 3858 }, { "wheel(3)", 3859 }, { "wheel(4)", 3860 },
            { "wheel(8)", 3861 },
            { "slide(fromBottom)", 1282 }, { "slide(fromTop)", 1284 }, { "slide(fromLeft)", 1283 }, { "slide(fromRight)", 1281 },
        };
        for (const auto &filter : filters) {
            // Several may be given; the first that we know counts.
            if (text.section(QLatin1Char(';'), 0, 0).compare(QLatin1String(filter.name), Qt::CaseInsensitive))
                continue;
            node->filter.effect = filter.effect;
            node->filter.isRest = filter.isInward;
        }
    }

    static QPainterPath pathOf(const QString &text)
    {
        QPainterPath path;
        QString spaced;
        for (const QChar c : text) {
            const bool isCommand = c.isLetter() && c != QLatin1Char('e') && c != QLatin1Char('E');
            spaced += isCommand ? QLatin1Char(' ') + QString(c) + QLatin1Char(' ') : QString(c == QLatin1Char(',') ? QLatin1Char(' ') : c);
        }
        const QStringList words = spaced.simplified().split(QLatin1Char(' '));
        constexpr int MostWords = 50000;
        QChar command;
        std::vector<double> numbers;
        for (int i = 0; i < words.size() && i < MostWords; ++i) {
            const QString &word = words[i];
            bool isNumber = false;
            const double number = word.toDouble(&isNumber);
            if (!isNumber) {
                command = word.isEmpty() ? QChar() : word[0];
                numbers.clear();
                if (command.toUpper() == QLatin1Char('Z'))
                    path.closeSubpath();
                continue;
            }
            numbers.push_back(std::isfinite(number) ? number : 0);
            const bool isCurve = command.toUpper() == QLatin1Char('C');
            if (numbers.size() < (isCurve ? 6u : 2u))
                continue;
            const QPointF origin = command.isLower() ? path.currentPosition() : QPointF();
            const auto point = [&](size_t at) { return origin + QPointF(numbers[at], numbers[at + 1]); };
            if (isCurve)
                path.cubicTo(point(0), point(2), point(4));
            else if (command.toUpper() == QLatin1Char('M'))
                path.moveTo(point(0));
            else
                path.lineTo(point(0));
            numbers.clear();
        }
        return path;
    }

    void readMediaUse(xml::Reader &reader)
    {
        constexpr double Whole = 100000;
        constexpr int MostSlides = 1000000;
        MediaUse use;
        use.slides = int(qBound<int64_t>(1, reader.integer("numSld"_x, 1), MostSlides));
        use.volume = reader.boolean("mute"_x) ? 0 : qBound(0.0, reader.number("vol"_x, Whole / 2) / Whole, 1.0);
        for (xml::Children child(reader); child.next();) {
            if (reader.name() == "cTn"_x)
                use.loops = reader.raw("repeatCount"_x) == "indefinite";
            else if (reader.name() == "tgtEl"_x)
                use.shape = findShape(reader);
        }
        m_line.m_media.push_back(use);
    }

    void readSound(xml::Reader &reader, Node *node)
    {
        for (xml::Children child(reader); child.next();) {
            if (reader.name() == "cTn"_x) {
                readTime(reader, node);
            } else if (reader.name() == "sndTgt"_x) {
                node->sound = keptSound(reader, m_parts, "timing");
            } else {
                readSound(reader, node);
            }
        }
    }

    static void finish(Node *node)
    {
        if (node->kind == Node::Group && node->length < 0) {
            for (const Node &child : node->children) {
                if (child.begin == Node::WithParent)
                    node->once = qMax(node->once, child.delay + child.whole);
            }
        } else {
            node->once = qMax(0.0, node->length);
        }
        node->whole = node->once == 0 ? 0 : node->once * (node->reverses ? 2 : 1) * node->repeats;
        if (!node->keys.empty())
            std::stable_sort(node->keys.begin(), node->keys.end(), [](const auto &a, const auto &b) { return a.time < b.time; });
    }

    SlideTimeLine &m_line;
    const zav::RawParts &m_parts;
    drawing::IThemeAgent *m_theme;
    std::vector<bool> m_known; ///< of each object, whether it is there at first
    bool m_beginsWithOther = false; ///< the present step
    int m_depth = 0;
};

void readTimeLine(SlideTimeLine *line, const QByteArray &markup, const zav::RawParts &parts, drawing::IThemeAgent *theme)
{
    xml::Reader reader("<x>" + markup + "</x>");
    if (reader.readRoot())
        TimingReader(*line, parts, theme).readSequences(reader);
}
