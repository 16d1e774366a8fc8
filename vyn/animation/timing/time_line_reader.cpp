#include "core/drawing/color.h"
#include "core/drawing/theme_agent.h"
#include "core/markup/dml.h"
#include "core/markup/xml_reader.h"
#include "core/store/raw_parts.h"
#include "vyn/animation/model/motion_path.h"
#include "vyn/animation/timing/time_line_nodes.h"

#include <algorithm>
#include <cmath>

static double timeOf(const MarkupElement &element, const char *attribute, double missing)
{
    if (!element.has(attribute))
        return missing;
    constexpr double Longest = 1e9;
    return element.is(attribute, "indefinite") ? Endless : qBound(0.0, element.number(attribute, missing), Longest);
}

class TimingReader {
public:
    using Node = SlideTimeLine::Node;

    /// The theme may be null.
    TimingReader(SlideTimeLine &line, const zav::RawParts &parts, drawing::IThemeAgent *theme)
        : m_line(line)
        , m_parts(parts)
        , m_theme(theme)
    {
    }

    /// All sequences in the element.
    void readSequences(const MarkupElement &element)
    {
        for (const MarkupElement &child : element.children) {
            if (child.name == "p:cTn" && (child.is("nodeType", "mainSeq") || child.is("nodeType", "interactiveSeq")))
                readSequence(child);
            else if (child.name == "p:cMediaNode")
                readMediaUse(child);
            else
                readSequences(child);
        }
    }

    bool readNode(const MarkupElement &element, Node *node)
    {
        if (element.name == "p:par" || element.name == "p:seq" || element.name == "p:excl") {
            if (const MarkupElement *time = element.child("p:cTn"))
                readTime(*time, node);
        } else if (element.name == "p:set" || element.name == "p:anim") {
            readBehaviour(element, node, Node::Value);
        } else if (element.name == "p:animEffect") {
            node->isOut = element.is("transition", "out");
            readFilter(element.value("filter"), node);
            readBehaviour(element, node, Node::Filter);
        } else if (element.name == "p:animMotion") {
            node->path = motionPathOf(element.value("path"));
            readBehaviour(element, node, Node::Motion);
        } else if (element.name == "p:animRot") {
            constexpr double Degree = 60000;
            node->from = { element.number("from") / Degree, 0 };
            node->to = { element.has("by") ? node->from.x() + element.number("by") / Degree : element.number("to") / Degree, 0 };
            readBehaviour(element, node, Node::Rotation);
        } else if (element.name == "p:animClr") {
            readBehaviour(element, node, Node::Color);
        } else if (element.name == "p:animScale") {
            node->from = node->to = { 1, 1 };
            readBehaviour(element, node, Node::Scale);
        } else if (element.name == "p:cmd") {
            node->kind = Node::Command;
            node->command = element.value("cmd");
            node->shape = findShape(element);
        } else if (element.name == "p:audio") {
            node->kind = Node::Sound;
            if (const MarkupElement *time = element.find("p:cTn"))
                readTime(*time, node);
            if (const MarkupElement *file = element.find("p:sndTgt"))
                node->sound = keptSound(*file, m_parts);
        } else {
            return false;
        }
        finish(node);
        return true;
    }

private:
    void readSequence(const MarkupElement &time)
    {
        SlideTimeLine::Sequence sequence;
        const bool isMain = time.is("nodeType", "mainSeq");
        const MarkupElement *conditions = time.child("p:stCondLst");
        sequence.trigger = conditions && !isMain ? findShape(*conditions) : 0;
        if (const MarkupElement *steps = time.child("p:childTnLst")) {
            for (const MarkupElement &step : steps->children) {
                m_beginsWithOther = false;
                Node node;
                if (!readNode(step, &node))
                    continue;
                node.delay = 0; // until the click
                node.holds = true;
                if (isMain && sequence.steps.empty())
                    m_line.m_beginsByItself = m_beginsWithOther;
                sequence.steps.push_back(std::move(node));
            }
        }
        if (isMain)
            m_line.m_sequences.front() = std::move(sequence);
        else if (sequence.trigger)
            m_line.m_sequences.push_back(std::move(sequence));
    }

    static unsigned findShape(const MarkupElement &element)
    {
        const MarkupElement *shape = element.find("p:spTgt");
        return shape ? unsigned(shape->number("spid")) : 0;
    }

    void readTime(const MarkupElement &time, Node *node)
    {
        const int depth = m_depth++;
        constexpr double Thousand = 1000, Whole = 100000;
        node->length = timeOf(time, "dur", -1);
        node->repeats = timeOf(time, "repeatCount", Thousand) / Thousand;
        if (time.has("repeatDur") && node->length > 0)
            node->repeats = timeOf(time, "repeatDur", node->length) / node->length;
        node->accelerates = qBound(0.0, time.number("accel") / Whole, 1.0);
        node->decelerates = qBound(0.0, time.number("decel") / Whole, 1 - node->accelerates);
        node->reverses = time.isOn("autoRev");
        for (const QString &pair : time.value("tmFilter").split(QLatin1Char(';'), Qt::SkipEmptyParts))
            node->pace.emplace_back(pair.section(QLatin1Char(','), 0, 0).toDouble(), pair.section(QLatin1Char(','), 1).toDouble());
        if (time.isOn("afterEffect"))
            node->begin = time.is("masterRel", "nextClick") ? Node::WithNextStep : Node::AfterParent;
        node->holds = time.is("fill", "hold") || time.is("fill", "freeze");
        for (const MarkupElement &part : time.children) {
            if (part.name == "p:stCondLst") {
                for (const MarkupElement &condition : part.children) {
                    const double delay = timeOf(condition, "delay", 0);
                    node->delay = std::isinf(delay) ? node->delay : delay;
                    m_beginsWithOther |= !depth && condition.is("evt", "onBegin");
                }
            } else if (part.name == "p:childTnLst" || part.name == "p:subTnLst") {
                for (const MarkupElement &inner : part.children) {
                    Node read;
                    if (readNode(inner, &read))
                        node->children.push_back(std::move(read));
                }
            }
        }
        --m_depth;
    }

    void readBehaviour(const MarkupElement &element, Node *node, Node::Kind kind)
    {
        const bool isSet = element.name == "p:set";
        node->isStepwise = element.is("calcmode", "discrete");
        if (element.has("from") && kind == Node::Value)
            node->keys.push_back({ 0, valueOf(element.value("from")), {} });
        if (element.has("to") && kind == Node::Value)
            node->keys.push_back({ 1, valueOf(element.value("to")), {} });
        if (element.has("by") && kind == Node::Value) {
            node->keys.push_back({ 1, valueOf(element.value("by")), {} });
            node->isChange = true;
        }
        for (const MarkupElement &part : element.children) {
            if (part.name == "p:cBhvr") {
                if (const MarkupElement *time = part.child("p:cTn"))
                    readTime(*time, node);
                if (const MarkupElement *target = part.child("p:tgtEl"))
                    node->object = readObject(*target);
                if (const MarkupElement *names = part.child("p:attrNameLst"))
                    node->property = readProperty(*names);
            } else if (part.name == "p:to") {
                if (kind == Node::Color || isColor(node->property))
                    node->color = readColor(part);
                else if (isSet)
                    node->keys.push_back({ 0, readValue(part), {} });
                else
                    node->to = pairOf(part);
            } else if (part.name == "p:from") {
                node->from = pairOf(part);
            } else if (part.name == "p:by") {
                node->to = pairOf(part);
                if (const MarkupElement *shade = part.child("p:hsl")) {
                    constexpr double Turn = 21600000, Whole = 100000;
                    node->shade = { shade->number("h") / Turn, shade->number("s") / Whole, shade->number("l") / Whole };
                }
            } else if (part.name == "p:tavLst") {
                for (const MarkupElement &key : part.children) {
                    if (isColor(node->property))
                        node->color = readColor(key);
                    constexpr double Whole = 100000;
                    Node::Key read { qBound(0.0, key.number("tm") / Whole, 1.0), {}, {} };
                    if (key.has("fmla"))
                        read.formula = AnimationFormula(std::string_view(key.value("fmla").toStdString()));
                    read.value = readValue(key);
                    node->keys.push_back(std::move(read));
                }
            }
        }
        node->kind = node->color.isValid() ? Node::Color : kind;
        if (isSet)
            node->isStepwise = true;
        const bool changesText = node->property >= Node::FontSize && node->property <= Node::Underline;
        if ((node->kind == Node::Color || changesText) && node->object >= 0)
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

    /// The last one in the element.
    QColor readColor(const MarkupElement &element) const
    {
        QColor found;
        for (const MarkupElement &child : element.children) {
            if (!child.name.startsWith("a:")) {
                const QColor inner = readColor(child);
                found = inner.isValid() ? inner : found;
                continue;
            }
            xml::Reader reader(child.write());
            if (!reader.readRoot() || !dml::isColor(reader))
                continue;
            dml::ReadContext context { reader };
            const drawing::Color color = dml::readColor(context);
            found = m_theme ? color.toRgb(m_theme->colorInterpreter()) : color.toRgb();
        }
        return found;
    }

    static QPointF pairOf(const MarkupElement &element)
    {
        constexpr double Whole = 100000;
        return { element.number("x", Whole) / Whole, element.number("y", Whole) / Whole };
    }

    static AnimationFormula valueOf(const QString &text)
    {
        for (const char *on : { "visible", "bold", "italic", "true" }) {
            if (text == QLatin1String(on))
                return AnimationFormula(1.0);
        }
        return AnimationFormula(std::string_view(text.toStdString()));
    }

    /// Of the element's val, or of the element itself.
    static AnimationFormula readValue(const MarkupElement &element)
    {
        AnimationFormula found(0.0);
        for (const MarkupElement &child : element.children) {
            if (child.name == "p:strVal" || child.name == "p:fltVal" || child.name == "p:intVal")
                found = valueOf(child.value("val"));
            else if (child.name == "p:boolVal")
                found = AnimationFormula(double(child.isOn("val")));
            else
                found = readValue(child);
        }
        return found;
    }

    int readObject(const MarkupElement &target)
    {
        AnimatedObject object;
        const MarkupElement *shape = target.child("p:spTgt");
        if (!shape)
            return -1;
        object.shape = unsigned(shape->number("spid"));
        if (const MarkupElement *range = shape->find("p:pRg")) {
            object.firstParagraph = int(range->number("st"));
            object.lastParagraph = int(range->number("end"));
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

    static bool isColor(Node::Property property)
    {
        return property == Node::BodyColor || property == Node::TextColor || property == Node::LineColor || property == Node::AllColors;
    }

    static Node::Property readProperty(const MarkupElement &list)
    {
        static constexpr std::pair<const char *, Node::Property> names[] = { { "ppt_x", Node::X }, { "ppt_y", Node::Y },
            { "ppt_w", Node::Width }, { "ppt_h", Node::Height }, { "ppt_r", Node::Angle }, { "r", Node::Angle },
            { "style.rotation", Node::Angle }, { "style.opacity", Node::Opacity }, { "style.visibility", Node::Shown },
            { "fillcolor", Node::BodyColor }, { "fill.color", Node::BodyColor }, { "style.color", Node::TextColor }, { "stroke.color", Node::LineColor },
            { "ppt_c", Node::AllColors }, { "xshear", Node::Shear }, { "style.fontSize", Node::FontSize }, { "style.fontWeight", Node::Bold },
            { "style.fontStyle", Node::Italic }, { "style.textDecorationUnderline", Node::Underline } };
        Node::Property found = Node::OtherProperty;
        for (const MarkupElement &child : list.children) {
            for (const auto &name : names) {
                if (child.text == QLatin1String(name.first))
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

    void readMediaUse(const MarkupElement &element)
    {
        constexpr double Whole = 100000;
        constexpr double MostSlides = 1000000;
        MediaUse use;
        use.slides = int(qBound(1.0, element.number("numSld", 1), MostSlides));
        use.volume = element.isOn("mute") ? 0 : qBound(0.0, element.number("vol", Whole / 2) / Whole, 1.0);
        if (const MarkupElement *time = element.child("p:cTn"))
            use.loops = time->is("repeatCount", "indefinite");
        if (const MarkupElement *target = element.child("p:tgtEl"))
            use.shape = findShape(*target);
        m_line.m_media.push_back(use);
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

void readTimeLine(SlideTimeLine *line, const MarkupElement &markup, const zav::RawParts &parts, drawing::IThemeAgent *theme)
{
    TimingReader(*line, parts, theme).readSequences(markup);
}

double lengthOf(const AnimationEffect &effect)
{
    SlideTimeLine line(nullptr);
    TimingReader::Node node;
    TimingReader(line, {}, nullptr).readNode(effect.markup(), &node);
    return node.delay + node.whole;
}
