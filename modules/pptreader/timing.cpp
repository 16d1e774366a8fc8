/*
 * Turns the animations of a page into timing markup, or, for pages without an animation tree, into
 * effects that are added once the presentation exists. writeTiming prefers the markup that a newer
 * program left in the file, then what KAnimateImporter converts from the records, and only without
 * a tree collects the old entry of each shape. The importer walks the tree recursively, numbers
 * its nodes and drops those whose targets are gone. Both ways of making markup look shapes up in
 * the part's shapeIds, so the shapes have to be numbered before. addOldAnimations later takes the
 * collected entries slide by slide.
 */
#include "modules/pptreader/timing.h"

#include "core/base/file_units.h"
#include "core/drawing/angle.h"
#include "core/drawing/shape.h"
#include "core/markup/xml_reader.h"
#include "modules/pptreader/kept_packages.h"
#include "modules/pptreader/time_records.h"
#include "vyn/animation/presets/entry_effects.h"
#include "vyn/animation/presets/media_playback.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/timing/sounds.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"

#include <QRegularExpression>

#include <algorithm>
#include <tuple>

namespace ppt {

namespace {

// The size comes from the array, so the bound follows the table. The number is unsigned: a
// negative one from the file turns into a huge one and gives the empty word, as does 4 for the
// four entries of Restarts.
template <size_t Count> const char *word(const char *const (&words)[Count], uint32_t number)
{
    return number < Count ? words[number] : "";
}

// A number is also kept as text, so callers may write the text whatever the kind. For a text the
// number stays 0.
struct Value {
    // The order is that of the leading byte in the record, 0 to 3.
    enum Kind { Bool, Int, Float, Text };
    explicit Value(const Record &record)
    {
        Cursor c = record.cursor();
        kind = c.u8();
        if (kind == Text) {
            // Two bytes make one UTF-16 unit; an odd byte at the end is left over.
            text = QString(c.left() / 2, Qt::Uninitialized);
            memcpy(text.data(), c.data(), size_t(text.size()) * 2);
            // The text ends at its first null, or at the end of the record when there is none.
            text.truncate(text.indexOf(QChar(0)) < 0 ? text.size() : text.indexOf(QChar(0)));
        } else {
            // Kinds other than these fall to the last branch and are read as one byte.
            number = kind == Float ? double(c.read<float>()) : kind == Int ? c.i32() : c.u8();
            text = QString::number(number);
        }
    }
    int kind = 0;
    double number = 0;
    QString text;
};

/// What a property becomes: a word, or a colour that is written "#1f497d" or, of the theme, "#1f497d [3]".
MarkupElement heldValue(const QString &text)
{
    // The second group is filled only when an index from 0 to 7 stands in brackets; whatever
    // follows the bracket is ignored.
    static const QRegularExpression form(QStringLiteral("^#([0-9A-Fa-f]{6})(?: \\[([0-7])\\].*)?$"));
    const QRegularExpressionMatch match = form.match(text);
    if (!match.hasMatch()) {
        MarkupElement word { "p:strVal" };
        word.set("val", text);
        return word;
    }
    MarkupElement color { "p:clrVal" };
    // The index wins over the digits beside it, so that the colour goes on following the theme.
    if (match.capturedLength(2) > 0)
        color.add({ "a:schemeClr" }).set("val", kSchemeNames[match.captured(2).toInt()]);
    else
        color.add({ "a:srgbClr" }).set("val", match.captured(1).toUpper());
    return color;
}

class KAnimateImporter {
public:
    explicit KAnimateImporter(Part &part)
        : m_part(part)
    {
    }

    // The tree goes first: node() counts what survives and hands out the numbers that the
    // templates of the builds continue. One importer serves one page, as neither count is reset.
    MarkupElement timing(const Record &tree, const Record &builds)
    {
        MarkupElement root = node(tree, 0);
        // Zero means that no behaviour or medium survived. The nameless element tells writeTiming
        // that there is no markup.
        if (!m_behaviors)
            return {};
        MarkupElement timing { "p:timing" };
        timing.add({ "p:tnLst" }).add(std::move(root));
        MarkupElement list { "p:bldLst" };
        for (const Record &build : builds.children()) {
            if (build.type == RtTextBuild)
                addBuild(list, build);
            else if (build.type == RtChartBuild || build.type == RtDiagramBuild)
                addObjectBuild(list, build);
        }
        // The list is left out rather than written empty.
        if (!list.children.empty())
            timing.add(std::move(list));
        return timing;
    }

private:
    // The values are those stored in the node atom. 2 is a gap, which node() turns away with other
    // unknown kinds.
    enum NodeKind { Parallel, Sequence, Behavior = 3, Medium = 4 };

    /// Without a name when nothing is left of it.
    MarkupElement node(const Record &record, int depth)
    {
        // The nesting comes from the file, so the recursion needs a bound of its own: depth 30 is
        // still read, 31 gives nothing.
        constexpr int MaxDepth = 30;
        Cursor atom = record.find(RtNodeAtom).cursor();
        atom.skip(8);
        const int kind = atom.i32();
        if (depth > MaxDepth || (kind != Parallel && kind != Sequence && kind != Behavior && kind != Medium))
            return {};
        // Others refer to it by its place in the tree, as newer files do.
        const int id = ++m_lastId;
        // The number is taken before the children are read and isn't given back if the node is
        // dropped. Parents thus have lower numbers than their children, and gaps may stay; closing
        // them would shift the nodes that p:tn refers to.
        MarkupElement time = timeOf(record, id);
        MarkupElement children { "p:childTnLst" }, more { "p:subTnLst" };
        for (const Record &child : record.children()) {
            if (child.type != RtNode && child.type != RtSubNode)
                continue;
            constexpr size_t Effect = 20;
            // When the part says no, the loop ends, but the children converted so far are kept.
            if (!m_part.goesOn(Effect))
                break;
            MarkupElement inner = node(child, depth + 1);
            // The two types of child records go to separate lists, which are written one after the
            // other.
            if (!inner.name.isEmpty())
                (child.type == RtNode ? children : more).add(std::move(inner));
        }
        // Behaviours and media take no child lists; what the loop gathered is for the two
        // containers below.
        if (kind == Behavior)
            return behavior(record, std::move(time));
        if (kind == Medium)
            return medium(record, std::move(time));
        // Containers vanish from the bottom up: one whose children all fell away is itself
        // nameless to its parent. Sub-nodes alone don't keep it.
        if (children.children.empty())
            return {};
        time.add(std::move(children));
        if (!more.children.empty())
            time.add(std::move(more));
        if (kind == Parallel) {
            MarkupElement parallel { "p:par" };
            parallel.add(std::move(time));
            return parallel;
        }
        MarkupElement sequence { "p:seq" };
        Cursor how = record.find(RtSequenceAtom).cursor();
        // Each read moves the cursor on, so the first number decides on concurrent and the second
        // on nextAc.
        sequence.set("concurrent", how.i32() ? 1 : 0);
        if (how.i32())
            sequence.set("nextAc", "seek");
        sequence.add(std::move(time));
        // The schema wants the conditions for going back before those for going on, though their
        // instances, 4 and 3, run the other way.
        addConditions(sequence, record, 4, "p:prevCondLst");
        addConditions(sequence, record, 3, "p:nextCondLst");
        return sequence;
    }

    // Builds the p:cTn that every kind of node carries: attributes from the atom, the properties
    // and the modifiers, then the conditions. node() adds the child lists afterwards, as the
    // schema wants them last.
    MarkupElement timeOf(const Record &record, int id) const
    {
        // Bits of the last number of the atom. A field whose bit is missing is not written,
        // whatever it holds.
        enum Has { Fill = 0x1, Restart = 0x2, Duration = 0x10 };
        MarkupElement time { "p:cTn" };
        time.set("id", id);
        Cursor atom = record.find(RtNodeAtom).cursor();
        // Counted in bytes, the atom has restart at 4, the kind of node at 8, fill at 12, the
        // duration at 24 and the mask at 28. The skips keep the reads on these places.
        atom.skip(4);
        const uint32_t restart = atom.u32();
        atom.skip(4);
        const uint32_t fill = atom.u32();
        atom.skip(8);
        const int duration = atom.i32(), has = atom.i32();
        // A negative duration means without end; 500 is written as it is.
        if (has & Duration)
            time.set("dur", duration < 0 ? QStringLiteral("indefinite") : QString::number(duration));
        if (has & Restart)
            setWord(time, "restart", word(words::Restarts, restart));
        if (has & Fill)
            setWord(time, "fill", word(words::Fills, fill));
        // The instance of a property record says which property it is; the value follows in the
        // record.
        for (const Record &property : record.find(RtProperties).children())
            setProperty(time, property.instance, Value(property));
        for (const Record &modifier : record.children()) {
            if (modifier.type == RtModifier)
                setModifier(time, modifier.cursor());
        }
        // The children have a fixed order in the schema: start, end, endSync, iterate. Moving
        // these calls would make the markup invalid.
        addConditions(time, record, 1, "p:stCondLst");
        addConditions(time, record, 2, "p:endCondLst");
        // This instance marks the condition that makes the node end with others; it has an element
        // of its own instead of a list.
        constexpr int EndsTogether = 5;
        if (const Record sync = record.find(RtCondition, EndsTogether))
            importCondition(time, sync, "p:endSync");
        addIteration(time, record.find(RtIterate));
        return time;
    }

    // Leaves the attribute out for an empty word, which covers both numbers that state nothing and
    // numbers beyond their table.
    static void setWord(MarkupElement &element, const char *attribute, const char *word)
    {
        if (*word)
            element.set(attribute, word);
    }

    // Maps the instance of a property to an attribute of the node. The numbers hold for nodes
    // only: 5 is masterRel here, but override among the properties of a behaviour.
    static void setProperty(MarkupElement &time, int property, const Value &value)
    {
        // Converting a negative or too large double to an unsigned integer is undefined, so it is
        // bounded first: -1 becomes 0. Text properties have 0 here and use the text instead.
        const auto number = uint32_t(qBound(0.0, value.number, 1e9));
        switch (property) {
        case 2:
            time.set("display", int(number));
            break;
        case 5:
            setWord(time, "masterRel", word(words::Masters, number));
            break;
        case 9:
            time.set("presetID", number);
            break;
        case 10:
            time.set("presetSubtype", number);
            break;
        case 11:
            setWord(time, "presetClass", word(words::Classes, number));
            break;
        case 13:
            time.set("afterEffect", int(number));
            break;
        case 16:
            time.set("tmFilter", value.text);
            break;
        case 17:
            time.set("evtFilter", value.text);
            break;
        case 19:
            time.set("grpId", number);
            break;
        case 20:
            setWord(time, "nodeType", word(words::Kinds, number));
            break;
        // Properties of films and sounds, such as the volume, also end here; medium() reads them
        // itself.
        default:
            break;
        }
    }

    // A modifier is a kind and a float. Each kind sets one attribute, in the unit which that
    // attribute has.
    static void setModifier(MarkupElement &time, Cursor modifier)
    {
        constexpr double Thousandth = 1000, Forever = 1e6;
        const int kind = modifier.i32();
        const auto value = double(modifier.read<float>());
        // From a million on the value counts as endless. Zero, negative values and the usual value
        // write nothing. A repeat count of 2.5 becomes 2500, one of 1 is left out.
        const auto times = [&](const char *attribute, double unit, double usual) {
            if (value >= Forever)
                time.set(attribute, "indefinite");
            else if (value > 0 && value != usual)
                time.set(attribute, qRound(value * unit));
        };
        switch (kind) {
        case 0:
            times("repeatCount", Thousandth, 1);
            break;
        case 1:
            times("repeatDur", 1, 0);
            break;
        case 2:
            times("spd", PartsPerWhole, 1);
            break;
        case 3:
            times("accel", PartsPerWhole, 0);
            break;
        case 4:
            times("decel", PartsPerWhole, 0);
            break;
        case 5:
            // Works as a switch: any value but zero turns it on.
            if (value != 0)
                time.set("autoRev", 1);
            break;
        default:
            break;
        }
    }

    /// False when the shape that it waits for isn't there.
    bool importCondition(MarkupElement &to, const Record &condition, const char *name) const
    {
        // What the condition refers to, and so how its id is read: a shape or page through the
        // target record, a node by its number, or a choice among the running nodes. Another number
        // adds no child.
        enum Object { Visual = 1, Node, Running };
        Cursor atom = condition.find(RtConditionAtom).cursor();
        // The atom is read in the order object, event, id, delay.
        const int object = atom.i32();
        const uint32_t event = atom.u32(), id = atom.u32();
        const int delay = atom.i32();
        // The element is built apart and added only at the end, so that a failed target leaves the
        // parent as it was.
        MarkupElement element { name };
        setWord(element, "evt", word(words::Events, event));
        // A negative delay means that the condition waits for its event without a time limit of
        // its own, written as "indefinite".
        element.set("delay", delay < 0 ? QStringLiteral("indefinite") : QString::number(delay));
        if ((object == Visual || condition.find(RtTarget)) && !importTarget(element, condition)) // LibreOffice names no kind
            return false;
        if (object == Node)
            element.add({ "p:tn" }).set("val", id);
        // Here the id is an index into first, last and all; beyond the table it counts as all.
        if (object == Running)
            element.add({ "p:rtn" }).set("val", *word(words::Nodes, id) ? word(words::Nodes, id) : "all");
        to.add(std::move(element));
        return true;
    }

    // Gathers the conditions of one instance: 1 start, 2 end, 3 next, 4 previous. Those whose
    // target is gone fall out one by one, and a list that ends up empty isn't written.
    void addConditions(MarkupElement &to, const Record &record, int instance, const char *name) const
    {
        MarkupElement list { name };
        for (const Record &condition : record.children()) {
            if (condition.type == RtCondition && condition.instance == instance)
                importCondition(list, condition, "p:cond");
        }
        if (!list.children.empty())
            to.add(std::move(list));
    }

    static void addIteration(MarkupElement &time, const Record &record)
    {
        Cursor c = record.cursor();
        // The reads run from left to right, as each declarator is finished before the next.
        const uint32_t interval = c.u32(), unit = c.u32(), forwards = c.u32(), isPart = c.u32();
        // Unit 0 is the element as a whole, which is what the markup means without p:iterate.
        if (!record || unit == 0 || !*word(words::Units, unit))
            return;
        MarkupElement &iterate = time.add({ "p:iterate" }).set("type", word(words::Units, unit));
        if (!forwards)
            iterate.set("backwards", 1);
        // The markup counts in thousandths of a per cent: 10 becomes 10000, and 250 is first cut
        // to 100.
        constexpr uint32_t Percent = 1000, Most = 100;
        if (isPart)
            iterate.add({ "p:tmPct" }).set("val", qMin(interval, Most) * Percent);
        else
            iterate.add({ "p:tmAbs" }).set("val", interval);
    }

    /// False when the shape isn't there.
    bool importTarget(MarkupElement &to, const Record &owner) const
    {
        // Two values of the first number in the target record that narrow the target; with others
        // it is the whole shape.
        enum Kind { TextRange = 2, ShapeOnly = 6 };
        const Record visual = owner.find(RtTarget), shape = visual.find(RtTargetShape);
        // Without a shape the target is the page, but it only counts if the record says so. The
        // element has been added by then, so callers must throw away what they passed in when they
        // get false.
        if (!shape) {
            to.add({ "p:tgtEl" }).add({ "p:sldTgt" });
            return bool(visual.find(RtTargetPage));
        }
        Cursor c = shape.cursor();
        // The second number is 1 for shapes; anything else is taken as a sound, and the next
        // number then names a sound instead of a shape.
        const int kind = c.i32(), isSound = c.i32() != 1;
        const uint32_t number = c.u32();
        if (isSound) {
            QString name;
            // An empty answer means that there is no sound to relate to, so the target fails like
            // a missing shape.
            const QString sound = m_part.relateSound(number, &name);
            if (!sound.isEmpty())
                to.add({ "p:tgtEl" }).add({ "p:sndTgt" }).set("r:embed", sound).set("name", name);
            return !sound.isEmpty();
        }
        // The file's number for the shape is exchanged for the one it has in the new markup; 0
        // means that there is none.
        const int id = m_part.shapeIds.value(number);
        const int first = c.i32(), last = c.i32();
        if (!id)
            return false;
        MarkupElement &target = to.add({ "p:tgtEl" }).add({ "p:spTgt" }).set("spid", id);
        // A range that is negative or runs backwards is ignored, and the effect applies to the
        // whole shape.
        if (kind == TextRange && first >= 0 && last >= first)
            target.add({ "p:txEl" }).add({ "p:charRg" }).set("st", first).set("end", last);
        // Limits the effect to the shape's background, without its text.
        if (kind == ShapeOnly)
            target.add({ "p:bg" });
        return true;
    }

    /// A film or sound while it plays.
    MarkupElement medium(const Record &record, MarkupElement time)
    {
        // Instances among the node's own properties.
        enum Property { Slides = 15, Hides = 18, Volume = 22, Mute = 23, FullScreen = 26 };
        constexpr int IsVideo = 4;
        // This is the same number that importTarget reads as the kind of target; anything but 4
        // becomes a sound.
        const bool isVideo = record.find(RtTarget).find(RtTargetShape).cursor().i32() == IsVideo;
        // The fallback is used only when the property isn't there; a stored 0 stays 0.
        const auto value = [properties = record.find(RtProperties)](int property, double missing) {
            const Record found = properties.find(RtValue, property);
            return found ? Value(found).number : missing;
        };
        MarkupElement element { isVideo ? "p:video" : "p:audio" };
        if (isVideo && value(FullScreen, 0) != 0)
            element.set("fullScrn", 1);
        MarkupElement &common = element.add({ "p:cMediaNode" });
        // The volume is a share from 0 to 1, half when not stated, and is bounded before it is
        // scaled.
        common.set("vol", qRound(qBound(0.0, value(Volume, 0.5), 1.0) * PartsPerWhole));
        if (value(Mute, 0) != 0)
            common.set("mute", 1);
        // One slide is the usual case and isn't written.
        if (const int slides = int(value(Slides, 1)); slides > 1)
            common.set("numSld", slides);
        // The property says that it hides, the attribute that it shows, hence the 0.
        if (value(Hides, 0) != 0)
            common.set("showWhenStopped", 0);
        // The schema wants the time before the target.
        common.add(std::move(time));
        if (!importTarget(common, record))
            return {};
        // Counted only once the target is found, as timing() takes the count for what really
        // plays.
        ++m_behaviors;
        return element;
    }

    // ---- What they do ----

    MarkupElement behavior(const Record &record, MarkupElement time)
    {
        // Pairs the record types with their elements. The first type found decides, and each path
        // from there returns, which is why the time may be moved inside the loop.
        static constexpr std::pair<int, const char *> names[] = { { RtAnimate, "p:anim" },
            { RtAnimateColor, "p:animClr" }, { RtFilter, "p:animEffect" }, { RtMotion, "p:animMotion" },
            { RtRotation, "p:animRot" }, { RtScale, "p:animScale" }, { RtSet, "p:set" }, { RtCommand, "p:cmd" } };
        for (const auto &[type, name] : names) {
            const Record found = record.find(type);
            if (!found)
                continue;
            MarkupElement element { name };
            const Record common = found.find(RtBehavior);
            // Without its target the behaviour does nothing, so all of it is dropped.
            if (!addCommon(element, common, std::move(time)))
                return {};
            // The distance between a behaviour and its atom is the same for all eight: 0xF12B
            // leads to 0xF134, 0xF131 to 0xF13A.
            Cursor atom = found.find(type + kAtomOf).cursor();
            const int has = atom.i32();
            switch (type) {
            case RtAnimate:
                fillAnimation(element, found);
                break;
            case RtAnimateColor:
                fillColors(element, common, has, atom);
                break;
            case RtFilter:
                // Any number but zero plays the filter on the way out.
                element.set("transition", atom.i32() ? "out" : "in");
                element.set("filter", Value(found.find(RtValue, 1)).text);
                break;
            case RtMotion:
                element.set("origin", "layout")
                    .set("path", Value(found.find(RtValue, 1)).text)
                    .set("pathEditMode", "relative");
                addPairs(element, has, atom);
                break;
            case RtRotation: {
                // The atom has room for all three angles, so each is read even if its bit is
                // missing; skipping one would shift the next. Adding 2 to the name steps over
                // "p:".
                for (const auto &[flag, attribute] : kSources) {
                    const auto angle = double(atom.read<float>());
                    if (has & flag)
                        element.set(attribute + 2, qRound(angle * drawing::Angle::PerDegree));
                }
                break;
            }
            case RtScale:
                addPairs(element, has, atom);
                break;
            case RtSet: {
                const QString text = Value(found.find(RtValue, 1)).text;
                if (text != QLatin1String("ERROR")) // some writers didn't know better
                    element.add({ "p:to" }).add(heldValue(text));
                break;
            }
            case RtCommand: {
                setWord(element, "type", word(words::Commands, atom.u32()));
                element.set("cmd", Value(found.find(RtValue, 1)).text);
                break;
            }
            default:
                break;
            }
            ++m_behaviors;
            return element;
        }
        // No known behaviour is in the record; the nameless element makes node()'s caller leave it
        // out.
        return {};
    }

    /// Elements of that name; attributes lack the prefix.
    static constexpr std::pair<int, const char *> kSources[] = { { 1, "p:by" }, { 2, "p:from" }, { 4, "p:to" } };

    // For motions and scales: by, from and to as pairs of x and y in per cent, written in
    // thousandths of it, so 150 becomes 150000. The cursor is a copy and must stand at the first
    // pair.
    static void addPairs(MarkupElement &element, int has, Cursor atom)
    {
        constexpr double Percent = 1000;
        for (const auto &[flag, child] : kSources) {
            // Read before the bit is tested, as the places in the atom are fixed.
            const auto x = double(atom.read<float>()), y = double(atom.read<float>());
            if (has & flag)
                element.add({ child }).set("x", qRound(x * Percent)).set("y", qRound(y * Percent));
        }
    }

    // Builds the p:cBhvr that has to be the first child of each behaviour. On false the element is
    // untouched, but the time has been used up.
    bool addCommon(MarkupElement &element, const Record &record, MarkupElement time) const
    {
        MarkupElement common { "p:cBhvr" };
        Cursor atom = record.find(RtBehaviorAtom).cursor();
        // The lowest bit says whether the next number, the additive mode, is stated.
        if (atom.i32() & 1)
            setWord(common, "additive", word(words::Additives, atom.u32()));
        constexpr int Override = 5;
        if (Value(record.find(RtProperties).find(RtValue, Override)).number == 1)
            common.set("override", "childStyle");
        // Time, target and attribute names have to follow each other in this order in the schema.
        common.add(std::move(time));
        if (!importTarget(common, record))
            return false;
        MarkupElement names { "p:attrNameLst" };
        for (const Record &name : record.find(RtNames).children())
            names.add({ "p:attrName" }).text = Value(name).text;
        if (!names.children.empty())
            common.add(std::move(names));
        element.add(std::move(common));
        return true;
    }

    static void fillAnimation(MarkupElement &element, const Record &record)
    {
        enum Has { Steps = 0x8, Kind = 0x20 };
        Cursor atom = record.find(RtAnimateAtom).cursor();
        // This atom begins with the mode and has its mask second, unlike the others, so it is read
        // again from the start here.
        const uint32_t mode = atom.u32();
        const int has = atom.i32();
        if (has & Steps)
            setWord(element, "calcmode", word(words::Modes, mode));
        if (has & Kind)
            setWord(element, "valueType", word(words::Values, atom.u32()));
        // The bits are 1, 2 and 4, but the records with the values have the instances 1, 2 and 3.
        // For "to" that is bit 4 and instance 3.
        for (size_t i = 0; i < std::size(kSources); ++i) {
            if (has & kSources[i].first)
                element.set(kSources[i].second + 2, Value(record.find(RtValue, int(i) + 1)).text);
        }
        // Keys and values lie side by side in the record: each value belongs to the last key
        // before it, and values ahead of the first key are passed over.
        MarkupElement keys { "p:tavLst" };
        for (const Record &child : record.find(RtKeys).children()) {
            if (child.type == RtKey) {
                // The time runs from 0 to 1000 and is written up to 100000: 500 becomes 50000, and
                // a negative one 0.
                constexpr int Whole = 1000, Percent = 100;
                keys.add({ "p:tav" }).set("tm", qBound(0, child.cursor().i32(), Whole) * Percent);
            } else if (child.type == RtValue && !keys.children.empty()) {
                const Value value(child);
                MarkupElement &key = keys.children.back();
                // Instance 0 is the value at that time, and text may turn out to be a colour. An
                // integer goes out as a string of its digits. Another instance holds the formula.
                if (child.instance == 0 && value.kind == Value::Text)
                    key.add({ "p:val" }).add(heldValue(value.text));
                else if (child.instance == 0)
                    key.add({ "p:val" })
                        .add({ value.kind == Value::Float   ? "p:fltVal"
                                : value.kind == Value::Bool ? "p:boolVal"
                                                            : "p:strVal" })
                        .set("val", value.text);
                else if (!value.text.isEmpty())
                    key.set("fmla", value.text);
            }
        }
        if (!keys.children.empty())
            element.add(std::move(keys));
    }

    void fillColors(MarkupElement &element, const Record &common, int has, Cursor atom) const
    {
        // Instances among the properties of the behaviour, not of the node; 1 selects hsl and the
        // counterclockwise way round.
        constexpr int Space = 3, Direction = 4;
        const Record properties = common.find(RtProperties);
        element.set("clrSpc", Value(properties.find(RtValue, Space)).number == 1 ? "hsl" : "rgb");
        element.set("dir", Value(properties.find(RtValue, Direction)).number == 1 ? "ccw" : "cw");
        for (const auto &[flag, name] : kSources) {
            enum Model { Rgb, Hsl, Scheme };
            // Each colour takes four numbers, the model and three parts. They are read before the
            // bit is tested, so that the next colour starts at its place.
            const int model = atom.i32(), a = atom.i32(), b = atom.i32(), c = atom.i32();
            if (!(has & flag))
                continue;
            MarkupElement &color = element.add({ name });
            constexpr double Most = 255;
            // Scales a part from 0 to 255 to the unit given: 255 is the whole unit, 51 a fifth of
            // it.
            const auto part = [&](int value, double unit) { return qRound(value / Most * unit); };
            // The colour for "by" is a difference, with elements of its own whose parts may be
            // negative. The others are colours proper: 31, 73 and 125 are written as "1F497D".
            if (flag == 1 && model == Hsl)
                color.add({ "p:hsl" }).set("h", part(a, drawing::Angle::Turn)).set("s", part(b, PartsPerWhole)).set("l", part(c, PartsPerWhole));
            else if (flag == 1)
                color.add({ "p:rgb" }).set("r", part(a, PartsPerWhole)).set("g", part(b, PartsPerWhole)).set("b", part(c, PartsPerWhole));
            else if (model == Scheme && a >= 0 && a < int(std::size(kSchemeNames)))
                color.add({ "a:schemeClr" }).set("val", kSchemeNames[a]);
            else
                color.add({ "a:srgbClr" })
                    .set("val",
                        QStringLiteral("%1")
                            .arg((a & 0xFF) << 16 | (b & 0xFF) << 8 | (c & 0xFF), 6, 16, QLatin1Char('0'))
                            .toUpper());
        }
    }

    // Writes how the text of a shape is built. The group ties it to the nodes whose grpId is the
    // same.
    void addBuild(MarkupElement &list, const Record &record)
    {
        Cursor atom = record.find(RtBuildAtom).cursor(), text = record.find(RtTextBuildAtom).cursor();
        atom.skip(4);
        const uint32_t group = atom.u32();
        const int shape = m_part.shapeIds.value(atom.u32());
        const uint32_t kind = text.u32();
        const int level = text.i32();
        // Kind 0 is all at once. The other kinds need text to go through, so they are dropped for
        // placeholders without any.
        if (!shape || (kind && m_part.emptyPlaceholders.contains(shape)))
            return;
        MarkupElement &build = list.add({ "p:bldP" }).set("spid", shape).set("grpId", group);
        setWord(build, "build", word(words::Builds, kind));
        // Kind 1 goes by paragraphs, and only there does a level say anything; level 1 is the
        // usual one.
        if (kind == 1 && level > 1)
            build.set("bldLvl", level);
        // Each test consumes its byte, so the order is the layout: background, reverse, one byte
        // passed over, then the flag for advancing, with its time behind it.
        if (text.u8())
            build.set("animBg", 1);
        if (text.u8())
            build.set("rev", 1);
        text.skip(1);
        if (text.u8())
            build.set("advAuto", text.u32());
        // What each level does that is built later.
        MarkupElement templates { "p:tmplLst" };
        // A level record holds for the nodes after it until the next one comes, so the depth
        // outlives a single turn of the loop.
        int depth = 0;
        for (const Record &child : record.children()) {
            if (child.type == RtBuildLevel)
                depth = child.cursor().i32();
            // Starts again at depth 0, but the numbers go on from those of the main tree and stay
            // unique on the page.
            MarkupElement effect = child.type == RtNode ? node(child, 0) : MarkupElement();
            if (!effect.name.isEmpty())
                templates.add({ "p:tmpl" }).set("lvl", depth).add({ "p:tnLst" }).add(std::move(effect));
        }
        if (!templates.children.empty())
            build.add(std::move(templates));
    }

    /// Charts and diagrams, piece by piece.
    void addObjectBuild(MarkupElement &list, const Record &record) const
    {
        // In the order of the stored numbers, like the lists in words.
        static constexpr const char *ofDiagrams[] = { "whole", "depthByNode", "depthByBranch", "breadthByNode", "breadthByLvl",
            "cw", "cwIn", "cwOut", "ccw", "ccwIn", "ccwOut", "inByRing", "outByRing", "up", "down", "allAtOnce", "cust" };
        const bool isChart = record.type == RtChartBuild;
        // The atom with the kind has the number after that of its build: 0x2B05 for charts, 0x2B07
        // for diagrams.
        Cursor atom = record.find(RtBuildAtom).cursor(), how = record.find(record.type + 1).cursor();
        atom.skip(4);
        const uint32_t group = atom.u32(), kind = how.u32();
        const int shape = m_part.shapeIds.value(atom.u32());
        if (!shape)
            return;
        MarkupElement &build = list.add({ isChart ? "p:bldOleChart" : "p:bldDgm" }).set("spid", shape).set("grpId", group);
        setWord(build, "bld", isChart ? word(words::ChartBuilds, kind) : word(ofDiagrams, kind));
        // Only charts have this byte, and only its absence of a background is written, since
        // animated is the usual case.
        if (isChart && !how.u8())
            build.set("animBg", 0);
    }

    Part &m_part;
    // The last number given to a node, and how many behaviours and media have been kept.
    int m_lastId = 0, m_behaviors = 0;
};

}

// Reads the entry of one shape from start to end; the fields have fixed places, so none may be
// left out or moved. Nothing is looked up in the presentation yet, which may not exist at this
// point.
static OldAnimation readOldAnimation(const Deck &deck, int slide, const Part::Animated &animated)
{
    enum Flag { ByItself = 0x4, HasSound = 0x10, StopsSound = 0x40, Hides = 0x1000, MovesBox = 0x4000 };
    Cursor c = animated.effect.cursor();
    OldAnimation animation;
    animation.slide = slide;
    animation.medium = animated.medium;
    animation.dimColor = c.u32();
    const int flags = c.i32();
    const uint32_t sound = c.u32();
    if (flags & HasSound)
        animation.sound = deck.soundById(sound);
    animation.stopsSound = flags & StopsSound;
    // A negative delay becomes none.
    animation.delay = qMax(0, c.i32());
    animation.order = c.u16();
    animation.slides = qBound(1, c.u16(), int(AllSlides));
    animation.isHidden = flags & Hides;
    animation.build = c.u8();
    const int family = c.u8(), variant = c.u8();
    // Both bytes are raised by one, so that 0 and 0 give 0x0101, the plain appearance, and 2 and 1
    // give 0x0302.
    animation.effect = (family + 1) << 8 | (variant + 1);
    animation.after = c.u8();
    animation.textUnit = c.u8();
    animation.startsByItself = flags & ByItself;
    // Objects of other programs have an entry, too, that says nothing.
    animation.shape = animation.build || flags & MovesBox || animation.medium.kind ? animated.shape : 0;
    return animation;
}

/// As newer programs left it, unless effects came or went since. Shapes go by the numbers of the records there.
static QByteArray keptTiming(Part &part, const Page &page, const QByteArray &converted, const QByteArray &older)
{
    // Counting the start tags of behaviours in both markups is a cheap way to see whether effects
    // were added or removed.
    constexpr char Behavior[] = "<p:cBhvr";
    const KAdditionImporter kept(page.record.find(RtLaterTiming));
    const Record sum = page.record.find(RtTimingSum);
    // The checksum is over the raw bytes of the tree and the builds. If it matches, the older
    // records are as they were when the sum was stored, and the count need not agree.
    const bool isUntouched = sum && sum.cursor().u32() == qChecksum(older.constData(), uint(older.size()));
    if (!kept || (!isUntouched && kept.markup().count(Behavior) != converted.count(Behavior)))
        return {};
    QByteArray markup = kept.adopted(part, kept.markup());
    constexpr const char *elements[] = { "spTgt", "bldP", "bldGraphic", "bldOleChart", "bldDgm", "inkTgt" };
    // One pass for each element name: the ids are views into the reader's document, and each pass
    // rebuilds the markup, so it has to be parsed anew.
    for (const char *element : elements) {
        xml::Reader reader(markup);
        if (!reader.readRoot())
            return {};
        const std::vector<std::string_view> ids = reader.valuesOf(xml::nameCode(element), xml::nameCode("spid"));
        // Holds on to the text that the ids point into while markup is being refilled.
        const QByteArray old = reader.document();
        markup.clear();
        const char *done = old.constData();
        for (const std::string_view id : ids) {
            const int shape = part.shapeIds.value(QByteArray(id.data(), int(id.size())).toUInt());
            // One unknown shape gives up the kept markup altogether; writeTiming then takes the
            // converted one.
            if (!shape)
                return {};
            // Copies what lies between the last id and this one, then the new number. This relies
            // on the ids coming in the order of the document.
            markup.append(done, int(id.data() - done)).append(QByteArray::number(shape));
            done = id.data() + id.size();
        }
        markup.append(done, int(old.constData() + old.size() - done));
    }
    // Cuts off an XML declaration by starting at the second "<", because the result goes into the
    // middle of another document.
    return markup.mid(markup.startsWith("<?") ? markup.indexOf('<', 1) : 0);
}

/// With its header.
static QByteArray wholeRecord(const Record &record)
{
    // The data of a record starts right behind its header, so stepping back includes it. The sum
    // is taken over headers, too.
    constexpr int Header = 8;
    return record ? QByteArray(record.data - Header, record.size + Header) : QByteArray();
}

// Writes at most one timing for the page; the number is that of the slide, by which the old
// entries are found again.
void writeTiming(Part &part, const Page &page, int number)
{
    const Record later = taggedRecord(page.record, "___PPT10"), tree = later.find(RtNode), builds = later.find(RtBuildList);
    const MarkupElement timing = tree ? KAnimateImporter(part).timing(tree, builds) : MarkupElement();
    const QByteArray markup = timing.name.isEmpty() ? QByteArray() : timing.write();
    // The tree has to come before the builds, as the checksum depends on the order of the bytes.
    const QByteArray kept = keptTiming(part, page, markup, wholeRecord(tree) + wholeRecord(builds));
    if (!kept.isEmpty() || !markup.isEmpty())
        part.w.raw(kept.isEmpty() ? markup : kept);
    else if (!tree) {
        // Only pages without a tree get here. If there is a tree of which nothing was left, the
        // old entries aren't used in its place.
        for (const Part::Animated &animated : part.animated)
            part.all.oldAnimations.push_back(readOldAnimation(part.deck, number, animated));
    }
}

// Turns one old entry into effects of the slide's timing. Films and sounds get their playback and
// nothing else; for others the entry effect is looked up and a preset added.
static void addOldAnimation(KEzuOperation &timing, drawing::AbstractShape *shape, const OldAnimation &animation)
{
    constexpr int Appears = 0x0101, ByFirstLevel = 2, ByLastLevel = 6;
    if (animation.medium.kind) {
        KMovieInformation playback;
        playback.startsByItself = animation.startsByItself;
        playback.loops = animation.medium.loops;
        playback.rewinds = animation.medium.rewinds;
        playback.isHidden = animation.isHidden;
        playback.slides = animation.slides;
        setMediaPlayback(timing, shape->id(), animation.medium.kind == Medium::Video, playback, 0);
        return;
    }
    const EntryEffect *entry = findEntryEffect(animation.effect);
    // The plain appearance needs no entry, as it uses preset 1 without a variant. Other unknown
    // effects are left out.
    if (!entry && animation.effect != Appears)
        return;
    // The result is dereferenced at once, so preset 1 and those that the entry effects name have
    // to be in the entrance catalogue.
    const EffectCatalogueEntry &preset = *findEffectCatalogueEntry(KEzuEffect::Entrance, entry ? entry->preset : 1);
    // Builds 2 to 6 go by paragraphs of the first to the fifth level: 2 gives ByParagraph, 4 the
    // value two after it. Others move the shape as one object.
    const bool isBuilt = animation.build >= ByFirstLevel && animation.build <= ByLastLevel;
    const auto build =
        isBuilt ? TextBuild(int(TextBuild::ByParagraph) + animation.build - ByFirstLevel) : TextBuild::AsOneObject;
    static constexpr KEzuEffect::TextUnit units[] = { KEzuEffect::AllAtOnce, KEzuEffect::ByWord,
        KEzuEffect::ByLetter };
    static constexpr KEzuEffect::AfterEffect afters[] = { KEzuEffect::Stays, KEzuEffect::Dims,
        KEzuEffect::HidesOnNextClick, KEzuEffect::Hides };
    // A build may give several effects, so variant, sound and colour are set on each.
    for (const int id : addPreset(&timing, shape, preset, build)) {
        KEzuEffect &effect = *timing.find(id);
        if (entry)
            setEntryVariant(&effect, *entry);
        // Effects that already follow another keep their start; only those waiting for a click are
        // changed, and the delay applies to them alone.
        if (animation.startsByItself && effect.start() == KEzuEffect::OnClick) {
            effect.setStart(KEzuEffect::AfterPrevious);
            effect.setDelay(animation.delay);
        }
        // A sound of its own goes before stopping the previous one.
        if (!animation.sound.bytes.isEmpty())
            timing.setSound(effect, { KEzuSoundEffect::Plays, animation.sound.name, zbase::byteSource(animation.sound.bytes) });
        else if (animation.stopsSound)
            timing.setSound(effect, { KEzuSoundEffect::StopsPrevious });
        // 0 is what a new effect does anyway, and numbers beyond the table are ignored; the same
        // holds for the after effects below.
        if (animation.textUnit > 0 && animation.textUnit < int(std::size(units)))
            effect.setTextUnit(units[animation.textUnit], 1);
        if (animation.after > 0 && animation.after < int(std::size(afters))) {
            constexpr int FirstOfScheme = 8;
            // A top byte below 8 is an index into the scheme. Otherwise red is in the lowest byte
            // and has to be swapped with blue: 0xFE7D491F becomes 0x1F497D.
            const int scheme = int(animation.dimColor >> 24);
            const uint32_t c = animation.dimColor;
            setAfterEffect(&effect, afters[animation.after],
                scheme < FirstOfScheme ? schemeColor(kSchemeNames[scheme])
                                       : drawing::Color::fromRgb((c & 0xFF) << 16 | (c & 0xFF00) | (c >> 16 & 0xFF)));
        }
    }
}

// Takes the list by value, because it is sorted here. The shapes must be in the presentation by
// now, as they are searched by their ids.
void addOldAnimations(IPresentation *presentation, std::vector<OldAnimation> animations)
{
    if (animations.empty())
        return;
    // Brings the entries of a slide together, which the loop below relies on. Being stable, it
    // leaves entries of equal order as they were collected.
    std::stable_sort(animations.begin(), animations.end(), [](const OldAnimation &a, const OldAnimation &b) {
        return std::tie(a.slide, a.order) < std::tie(b.slide, b.order);
    });
    for (size_t i = 0; i < animations.size();) {
        const int number = animations[i].slide;
        ISlide *slide = presentation->slides()->item(number);
        std::unique_ptr<KEzuOperation> timing = slide ? std::make_unique<KEzuOperation>(slide) : nullptr;
        // Moves on even when the slide isn't there; otherwise the outer loop would stay at the
        // same entry forever.
        for (; i < animations.size() && animations[i].slide == number; ++i) {
            drawing::AbstractShape *shape =
                timing ? slide->getShapeTree()->find(unsigned(animations[i].shape)) : nullptr;
            if (shape && animations[i].shape)
                addOldAnimation(*timing, shape, animations[i]);
        }
        // Stored once for each slide, after its last effect.
        if (timing)
            timing->store();
    }
}

}
