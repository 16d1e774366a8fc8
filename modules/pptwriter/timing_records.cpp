/*
 * Turns the animation markup of a page, a tree of elements around p:cTn, into the nested binary
 * records of old presentations. A writer made for one call first numbers the time nodes of the
 * markup and then walks the tree recursively, writing each node with its properties, effect,
 * conditions and children. The numbering has to be complete before anything is written, because
 * conditions refer to nodes by number. Ids of shapes go through a shared map from the ids in the
 * markup to those in the file. The markup can also be stored whole as a small package, with shape
 * ids renumbered and a checksum of the older records beside it.
 */
#include "modules/pptwriter/timing_records.h"

#include "core/base/file_units.h"
#include "core/drawing/angle.h"
#include "core/markup/package.h"
#include "modules/pptreader/records.h"
#include "modules/pptreader/time_records.h"
#include "vyn/animation/model/markup_element.h"
#include "vyn/io/content/content_tags.h"
#include "vyn/model/animation/effect_types.h"

#include <algorithm>
#include <cstring>

#include <QBuffer>

namespace ppt {

namespace {

/// Its number; -1 for a word that old files don't know.
template <size_t Count> int numberOf(const char *const (&words)[Count], const QString &word)
{
    // The position in the table is itself the number that gets stored, so the order of the words
    // is part of the format. Many callers turn -1 into 0 with std::max, which makes an unknown
    // word count as the first one of its table.
    for (size_t i = 0; i < Count; ++i) {
        if (word == QLatin1String(words[i]))
            return int(i);
    }
    return -1;
}

template <size_t Count> int numberOf(const char *const (&words)[Count], const MarkupElement &element, const char *attribute)
{
    return numberOf(words, element.value(attribute));
}

// "indefinite" becomes -1, and "2500" stays 2500. toInt() gives 0 for a text that is empty or no
// number, so a time that was left out is stored as 0; writeNode and writeBuilds store a flag
// beside it to tell the two apart.
int duration(const QString &value)
{
    return value == QLatin1String("indefinite") ? -1 : value.toInt();
}

// The first byte of a value record, telling how to read the bytes behind it. The numbers 0 to 3 go
// into the file, so the order must stay.
enum ValueKind { BoolValue, IntValue, FloatValue, TextValue };
// The instance tells what the value is for: a property, a place among by, from and to, or a part
// of a key. The two zero bytes end the text.
void addValue(RecordWriter &out, int instance, const QString &text)
{
    out.add(RtValue, Bytes().u8(TextValue).text(text).u16(0), instance);
}
void addInt(RecordWriter &out, int instance, int value)
{
    out.add(RtValue, Bytes().u8(IntValue).i32(value), instance);
}
void addBool(RecordWriter &out, int instance, bool value)
{
    out.add(RtValue, Bytes().u8(BoolValue).u8(value), instance);
}
void addFloat(RecordWriter &out, int instance, double value)
{
    out.add(RtValue, Bytes().u8(FloatValue).put(float(value)), instance);
}

// The record type serves twice: it opens the container of the effect, and with kAtomOf added it is
// the type of the atom inside for all effects but RtAnimate, which has RtAnimateAtom.
constexpr std::pair<const char *, int> kBehaviors[] = { { "p:anim", RtAnimate }, { "p:animClr", RtAnimateColor },
    { "p:animEffect", RtFilter }, { "p:animMotion", RtMotion }, { "p:animRot", RtRotation }, { "p:animScale", RtScale },
    { "p:set", RtSet }, { "p:cmd", RtCommand } };

// Compares the whole name with the table. 0 stands for an element that is no effect, and writeNode
// uses it as false, so no effect may have the record type 0.
int behaviorOf(const MarkupElement &node)
{
    for (const auto &[name, type] : kBehaviors) {
        if (node.name == name)
            return type;
    }
    return 0;
}

/// Old files know eight colours of a theme.
int slotOf(const MarkupElement &schemeColor)
{
    // Six accents have to share two slots: the odd ones go to 4 and the even ones to 5, so accent6
    // ends up as 5. Both names of a background or text colour lead to the same slot.
    static constexpr std::pair<const char *, int> names[] = { { "bg1", 0 }, { "lt1", 0 }, { "tx1", 1 }, { "dk1", 1 }, { "bg2", 2 }, { "lt2", 2 },
        { "tx2", 3 }, { "dk2", 3 }, { "accent1", 4 }, { "accent2", 5 }, { "accent3", 4 }, { "accent4", 5 }, { "accent5", 4 }, { "accent6", 5 },
        { "hlink", 6 }, { "folHlink", 7 } };
    const QString name = schemeColor.value("val");
    const auto found = std::find_if(std::begin(names), std::end(names), [&](const auto &known) { return name == QLatin1String(known.first); });
    // A name that is not in the table is taken for the text colour, slot 1.
    return found == std::end(names) ? 1 : found->second;
}

bool isGroup(const MarkupElement &node)
{
    return node.name == "p:par" || node.name == "p:seq" || node.name == "p:excl";
}

bool isMedium(const MarkupElement &node)
{
    return node.name == "p:audio" || node.name == "p:video";
}

/// Nothing is copied: trees of effects may be deep.
const std::vector<MarkupElement> &childrenOf(const MarkupElement *element)
{
    static const std::vector<MarkupElement> none;
    return element ? element->children : none;
}

// Groups hold their p:cTn directly, media inside p:cMediaNode and effects inside p:cBhvr. Null
// means that the element is no time node; writeNodes leaves such elements out, and writeNode
// relies on that when it dereferences the result. The pointer leads into the tree and is valid
// only as long as the tree is.
const MarkupElement *timeOf(const MarkupElement &node)
{
    const MarkupElement *common = node.child(isMedium(node) ? "p:cMediaNode" : "p:cBhvr");
    return isGroup(node) ? node.child("p:cTn") : common ? common->child("p:cTn") : nullptr;
}

// Keeps references to the shapes, the parts and the colours of the page, so it must not outlive
// them. write() fills m_places and nothing clears it again, so each tree needs a writer of its
// own.
class TimingWriter {
public:
    TimingWriter(const ContentNode &page, const QHash<int, uint32_t> &shapes, DeckParts &parts)
        : m_colors(page.list(content::ColorScheme))
        , m_shapes(shapes)
        , m_parts(parts)
    {
        // Sounds are collected under the names by which r:embed refers to them in the markup, so
        // that writeTarget can find the index of a sound by its name.
        page.child(content::Timing).forEachList(content::TimingSound, [this](const ContentNode &sound) {
            m_sounds.insert(sound.string(content::Name), sound.number(content::Index));
        });
    }
    QByteArray write(const MarkupElement &timing);

private:
    void countNodes(const MarkupElement &nodes);
    void writeNodes(RecordWriter &out, const MarkupElement *nodes, int type);
    void writeNode(RecordWriter &out, const MarkupElement &node, int type);
    void writeProperties(RecordWriter &out, const MarkupElement &node, const MarkupElement &time) const;
    void writeModifiers(RecordWriter &out, const MarkupElement &time) const;
    void writeConditions(RecordWriter &out, const MarkupElement *list, int instance) const;
    void writeTarget(RecordWriter &out, const MarkupElement &owner, bool isVideo = false) const;
    void writeBehavior(RecordWriter &out, const MarkupElement &node, int type) const;
    void writeCommon(RecordWriter &out, const MarkupElement &node, int type) const;
    void writeKeys(RecordWriter &out, const MarkupElement &node) const;
    void writeBuilds(RecordWriter &out, const MarkupElement &builds);

    QString textOf(const MarkupElement &value) const;

    const ContentNode &m_colors;
    const QHash<int, uint32_t> &m_shapes;
    DeckParts &m_parts;
    QHash<QString, int> m_sounds;
    QHash<QString, uint32_t> m_places; ///< of nodes in the tree, by their ids
};

/// Old files know nodes by the order in which they come.
void TimingWriter::countNodes(const MarkupElement &nodes)
{
    // The first node gets 1, as the size is read before the insertion. That leaves 0 for ids that
    // are not in the map, which is what value() returns for them. The visit covers the whole
    // markup, so nodes in the templates of builds are numbered, too.
    nodes.visit([this](const MarkupElement &element) {
        if (element.name == "p:cTn")
            m_places.insert(element.value("id"), uint32_t(m_places.size()) + 1);
    });
}

QByteArray TimingWriter::write(const MarkupElement &timing)
{
    RecordWriter out;
    // Has to come first: a condition may name a node that is written only later.
    countNodes(timing);
    writeNodes(out, timing.child("p:tnLst"), RtNode);
    if (const MarkupElement *builds = timing.child("p:bldLst"))
        writeBuilds(out, *builds);
    return out.records();
}

// The list may be null, which writes nothing. The type is that of the container for each node and
// tells children from subordinate nodes.
void TimingWriter::writeNodes(RecordWriter &out, const MarkupElement *nodes, int type)
{
    for (const MarkupElement &node : childrenOf(nodes)) {
        if (timeOf(node))
            writeNode(out, node, type);
    }
}

void TimingWriter::writeNode(RecordWriter &out, const MarkupElement &node, int type)
{
    // These numbers are stored. p:excl has none of its own and is written as Parallel.
    enum Kind { Parallel, Sequence, Behavior = 3, Medium = 4 };
    enum Has { HasFill = 1, HasRestart = 2, HasKind = 8, HasDuration = 0x10 };
    constexpr int OfGroup = 1;
    const MarkupElement &time = *timeOf(node);
    const int behavior = behaviorOf(node), kind = behavior ? Behavior : isMedium(node) ? Medium : node.name == "p:seq" ? Sequence : Parallel;
    int has = HasKind; // without it others take every node for an empty group
    // The bits tell which fields were really given, since a missing one is stored as 0 as well. A
    // node with fill and dur but no restart gets 8 + 1 + 0x10 = 0x19.
    for (const auto &[attribute, bit] : { std::pair { "fill", HasFill }, { "restart", HasRestart }, { "dur", HasDuration } })
        has |= time.has(attribute) ? bit : 0;
    out.start(type, OfGroup);
    Bytes atom;
    atom.u32(0).i32(std::max(0, numberOf(words::Restarts, time, "restart"))).i32(kind).i32(std::max(0, numberOf(words::Fills, time, "fill")));
    out.add(RtNodeAtom, atom.zeros(8).i32(duration(time.value("dur"))).i32(has));
    writeProperties(out, node, time);
    if (behavior)
        writeBehavior(out, node, behavior);
    if (kind == Medium)
        writeTarget(out, *node.child("p:cMediaNode"), node.name == "p:video");
    if (const MarkupElement *iterate = time.child("p:iterate")) {
        // A share comes in thousandths of a percent and is stored in percent, so 10000 becomes 10;
        // an absolute time is stored as it is. The fourth field tells which of the two it is. The
        // direction is turned round: 1 means forwards, 0 backwards.
        constexpr int Percent = 1000, All = 0xF;
        const MarkupElement *part = iterate->child("p:tmPct"), *length = iterate->child("p:tmAbs");
        const double interval = part ? part->number("val") / Percent : length ? length->number("val") : 0;
        out.add(RtIterate, Bytes().i32(interval).i32(std::max(0, numberOf(words::Units, *iterate, "type")))
                               .u32(!iterate->isOn("backwards")).u32(part != nullptr).u32(All));
    }
    if (kind == Sequence) {
        enum { HasConcurrency = 1, HasNext = 2 };
        const bool isConcurrent = node.isOn("concurrent");
        // Both bits are set in any case, so an attribute that is missing counts as given with the
        // value 0.
        out.add(RtSequenceAtom, Bytes().u32(isConcurrent).u32(node.is("nextAc", "seek")).u32(0).u32(0).u32(HasConcurrency | HasNext));
    }
    // All four lists use the same record type, and only the instance tells them apart. Begin and
    // end belong to the p:cTn, next and previous to the element around it. A list that is missing
    // writes nothing.
    enum Conditions { Begin = 1, End, Next, Previous };
    writeConditions(out, time.child("p:stCondLst"), Begin);
    writeConditions(out, time.child("p:endCondLst"), End);
    writeConditions(out, node.child("p:nextCondLst"), Next);
    writeConditions(out, node.child("p:prevCondLst"), Previous);
    writeModifiers(out, time);
    // Here the recursion goes down, inside the container that is still open, so records nest just
    // as the elements do.
    writeNodes(out, time.child("p:childTnLst"), RtNode);
    writeNodes(out, time.child("p:subTnLst"), RtSubNode);
    out.end();
}

void TimingWriter::writeProperties(RecordWriter &out, const MarkupElement &node, const MarkupElement &time) const
{
    // Each number is the instance of a value record and says which property it holds. The values
    // are gathered in a writer of their own, because the container is written only if there is at
    // least one.
    enum Property { Display = 2, MasterRelation = 5, PresetId = 9, PresetSubtype = 10, PresetClass = 11, AfterEffect = 13,
        Slides = 15, TimeFilter = 16, EventFilter = 17, Hides = 18, Group = 19, Kind = 20, Volume = 22, Mute = 23, FullScreen = 26 };
    RecordWriter list;
    const auto number = [&](const MarkupElement &of, const char *attribute, int property) {
        if (of.has(attribute))
            addInt(list, property, int(of.number(attribute)));
    };
    // Leaves out 0 as well as -1, so neither an unknown word nor the first word of a table is
    // written. The relation to the master below does without this and is written even when it is
    // 0.
    const auto word = [&](int value, int property) {
        if (value > 0)
            addInt(list, property, value);
    };
    number(time, "display", Display);
    if (time.has("masterRel"))
        addInt(list, MasterRelation, std::max(0, numberOf(words::Masters, time, "masterRel")));
    if (time.has("presetID")) {
        constexpr int Appear = 1; // all that old programs see of a number that counts
        const int preset = int(time.number("presetID"));
        addInt(list, PresetId, preset == DynamicNumberEffect ? Appear : preset);
    }
    number(time, "presetSubtype", PresetSubtype);
    word(numberOf(words::Classes, time, "presetClass"), PresetClass);
    if (time.isOn("afterEffect"))
        addBool(list, AfterEffect, true);
    for (const auto &[attribute, property] : { std::pair { "tmFilter", TimeFilter }, { "evtFilter", EventFilter } }) {
        if (time.has(attribute))
            addValue(list, property, time.value(attribute));
    }
    number(time, "grpId", Group);
    word(numberOf(words::Kinds, time, "nodeType"), Kind);
    if (const MarkupElement *medium = node.child("p:cMediaNode")) {
        number(*medium, "numSld", Slides);
        // The markup says whether the medium is shown when stopped, the record whether it hides,
        // so the value is negated. Without the attribute it is shown, and false is written.
        addBool(list, Hides, !medium->isOn("showWhenStopped", true));
        // Stored as a fraction of one; a medium without a volume gets one half.
        addFloat(list, Volume, medium->number("vol", PartsPerWhole / 2) / PartsPerWhole);
        addBool(list, Mute, medium->isOn("mute"));
        addBool(list, FullScreen, node.isOn("fullScrn"));
    }
    if (list.isEmpty())
        return;
    out.start(RtProperties);
    out.addRaw(list.records());
    out.end();
}

void TimingWriter::writeModifiers(RecordWriter &out, const MarkupElement &time) const
{
    // The index in this table is the number of the modifier in the file, so rows must not be
    // moved. The unit brings the value to plain numbers: a repeatCount of 2000 becomes 2, an accel
    // of 50000 becomes 0.5.
    constexpr struct {
        const char *attribute;
        double unit;
    } modifiers[] = { { "repeatCount", 1000 }, { "repeatDur", 1 }, { "spd", 100000 }, { "accel", 100000 }, { "decel", 100000 }, { "autoRev", 1 } };
    constexpr double Forever = 1e9;
    for (size_t i = 0; i < std::size(modifiers); ++i) {
        const auto &[attribute, unit] = modifiers[i];
        if (!time.has(attribute))
            continue;
        // The words have to be caught before the division, as they are no numbers. An endless
        // repetition is stored as the very large number 1e9.
        const double value = time.is(attribute, "indefinite") ? Forever : time.is(attribute, "true") ? 1 : time.number(attribute) / unit;
        out.add(RtModifier, Bytes().i32(double(i)).put(float(value)));
    }
}

void TimingWriter::writeConditions(RecordWriter &out, const MarkupElement *list, int instance) const
{
    enum Object { None, Visual, Node, Running };
    for (const MarkupElement &condition : childrenOf(list)) {
        const MarkupElement *target = condition.child("p:tgtEl"), *node = condition.child("p:tn"), *running = condition.child("p:rtn");
        // What the id means depends on the object written before it: the place of a node in the
        // tree, the number of the word in p:rtn, or 0 if the condition names neither. A node that
        // was not counted gives 0.
        const uint32_t id = node ? m_places.value(node->value("val")) : running ? uint32_t(std::max(0, numberOf(words::Nodes, *running, "val"))) : 0;
        out.start(RtCondition, instance);
        out.add(RtConditionAtom, Bytes().i32(target ? Visual : node ? Node : running ? Running : None)
                                     .i32(std::max(0, numberOf(words::Events, condition, "evt"))).u32(id).i32(duration(condition.value("delay"))));
        if (target)
            writeTarget(out, condition);
        out.end();
    }
}

// The owner is a condition, a p:cBhvr or a p:cMediaNode. The target lies deeper than its direct
// children, hence find(). One container is written whatever is found: a shape goes before a sound,
// and without either the target is the page.
void TimingWriter::writeTarget(RecordWriter &out, const MarkupElement &owner, bool isVideo) const
{
    enum Kind { Shape, Page, TextRange, Audio, Video, ShapeOnly = 6 };
    enum Reference { ToShape = 1, ToSound = 2 };
    const MarkupElement *shape = owner.find("p:spTgt"), *sound = owner.find("p:sndTgt");
    out.start(RtTarget);
    if (shape) {
        const MarkupElement *range = shape->find("p:charRg");
        const bool isText = range != nullptr, isOnlyShape = shape->child("p:bg");
        // The order counts: for a medium the shape is what plays, so audio or video wins over text
        // and background.
        const int kind = owner.name == "p:cMediaNode" ? (isVideo ? Video : Audio) : isText ? TextRange : isOnlyShape ? ShapeOnly : Shape;
        Bytes atom;
        atom.i32(kind).u32(ToShape).u32(m_shapes.value(int(shape->number("spid"))));
        // The range is given in characters; -1 for both ends means that no piece of text is meant.
        out.add(RtTargetShape, atom.i32(isText ? range->number("st") : -1).i32(isText ? range->number("end") : -1));
    } else if (sound) {
        // A sound that the page doesn't list is passed on as -1.
        const int number = m_parts.soundNumber(m_sounds.value(sound->value("r:embed"), -1));
        out.add(RtTargetShape, Bytes().i32(Audio).u32(ToSound).i32(number).i32(-1).i32(-1));
    } else {
        out.add(RtTargetPage, Bytes().u32(Page));
    }
    out.end();
}

// ---- What effects do ----

/// "from" and its sisters: an attribute or a child, in the order of their bits.
constexpr const char *kSources[] = { "by", "from", "to" };

// The order inside the container is fixed: first the atom, then for RtAnimate the keys, then the
// texts, and last the part that all effects share. The texts are known before the atom is
// complete, so they wait in a writer of their own.
void TimingWriter::writeBehavior(RecordWriter &out, const MarkupElement &node, int type) const
{
    enum Has { Filter = 1, Transition = 2, Text = 1, Path = 0x10 };
    out.start(type);
    Bytes values;
    int has = 0;
    RecordWriter texts;
    // Writes three pairs in any case, with zeros for a missing one, so that the atom keeps its
    // size; the bits tell which pairs count. With only p:to at x and y 150000, has becomes 4 and
    // the pairs are 0 0, 0 0 and 150 150.
    const auto addPairs = [&] {
        constexpr double Percent = 1000;
        for (int i = 0; i < 3; ++i) {
            const MarkupElement *pair = node.child((QByteArray("p:") + kSources[i]).constData());
            has |= pair ? 1 << i : 0;
            values.put(float(pair ? pair->number("x") / Percent : 0)).put(float(pair ? pair->number("y") / Percent : 0));
        }
    };
    switch (type) {
    case RtAnimate: {
        enum { Steps = 0x8, Keys = 0x10, Kind = 0x20 };
        // -1 clears the flag further down and is stored as 0. With from, to and a known calcmode,
        // but neither valueType nor keys, the flags are 2 + 4 + 8 = 0xE.
        const int mode = numberOf(words::Modes, node, "calcmode"), kind = numberOf(words::Values, node, "valueType");
        for (int i = 0; i < 3; ++i) {
            if (!node.has(kSources[i]))
                continue;
            has |= 1 << i;
            addValue(texts, i + 1, node.value(kSources[i]));
        }
        has |= (mode >= 0 ? Steps : 0) | (kind >= 0 ? Kind : 0) | (node.child("p:tavLst") ? Keys : 0);
        out.add(RtAnimateAtom, Bytes().i32(std::max(0, mode)).i32(has).i32(std::max(0, kind)));
        writeKeys(out, node);
        break;
    }
    case RtAnimateColor: {
        enum Model { Rgb, Hsl, Scheme };
        constexpr double Most = 255;
        for (int i = 0; i < 3; ++i) {
            // Each of the three colours takes 16 bytes, a model and three numbers, and a missing
            // one is filled with zeros to keep the places of the others. Parts of rgb and hsl are
            // scaled to 0 to 255, so a full turn of the hue becomes 255.
            const MarkupElement *source = node.child((QByteArray("p:") + kSources[i]).constData());
            const MarkupElement *color = source && !source->children.empty() ? &source->children.front() : nullptr;
            has |= color ? 1 << i : 0;
            const auto part = [&](const char *name, double unit) { return color->number(name) / unit * Most; };
            if (!color)
                values.zeros(16);
            else if (color->name == "p:hsl")
                values.i32(Hsl).i32(part("h", drawing::Angle::Turn)).i32(part("s", PartsPerWhole)).i32(part("l", PartsPerWhole));
            else if (color->name == "p:rgb")
                values.i32(Rgb).i32(part("r", PartsPerWhole)).i32(part("g", PartsPerWhole)).i32(part("b", PartsPerWhole));
            else if (color->name == "a:schemeClr")
                values.i32(Scheme).i32(slotOf(*color)).i32(0).i32(0);
            else if (const uint rgb = color->value("val").toUInt(nullptr, 16); true)
                values.i32(Rgb).i32(rgb >> 16 & 0xFF).i32(rgb >> 8 & 0xFF).i32(rgb & 0xFF);
        }
        out.add(type + kAtomOf, Bytes().i32(has).bytes(values));
        break;
    }
    case RtFilter:
        addValue(texts, 1, node.value("filter"));
        out.add(type + kAtomOf, Bytes().i32(Filter | Transition).i32(node.is("transition", "out")));
        break;
    case RtMotion:
        addValue(texts, 1, node.value("path"));
        addPairs();
        out.add(type + kAtomOf, Bytes().i32(has | Path).bytes(values).i32(1)); // from where the shape lies
        break;
    // Unlike the pairs of motion and scale, the angles are attributes of the node itself. They are
    // stored in degrees, and again all three are written.
    case RtRotation:
        for (int i = 0; i < 3; ++i) {
            has |= node.has(kSources[i]) ? 1 << i : 0;
            values.put(float(node.number(kSources[i]) / drawing::Angle::PerDegree));
        }
        out.add(type + kAtomOf, Bytes().i32(has).bytes(values).i32(0));
        break;
    case RtScale:
        addPairs();
        out.add(type + kAtomOf, Bytes().i32(has).bytes(values).u32(0));
        break;
    case RtSet: {
        // Whatever its type, the new value is stored as text. Without a value the text is empty,
        // but its record is still written.
        const MarkupElement *value = node.child("p:to");
        addValue(texts, 1, value && !value->children.empty() ? textOf(value->children.front()) : QString());
        out.add(type + kAtomOf, Bytes().i32(Text).i32(0));
        break;
    }
    case RtCommand:
        addValue(texts, 1, node.value("cmd"));
        out.add(type + kAtomOf, Bytes().i32(3).i32(std::max(0, numberOf(words::Commands, node, "type"))));
        break;
    default:
        break;
    }
    out.addRaw(texts.records());
    writeCommon(out, node, type);
    out.end();
}

/// Colours are texts, too: "#1f497d", and what the theme calls them now behind that.
QString TimingWriter::textOf(const MarkupElement &value) const
{
    const MarkupElement *color = value.name == "p:clrVal" && !value.children.empty() ? &value.children.front() : nullptr;
    if (!color)
        return value.value("val");
    const int slot = color->name == "a:schemeClr" ? slotOf(*color) : -1;
    // A theme colour is looked up in the scheme of the page, and the mask keeps only its 24 bits
    // of colour. If accent1, slot 4, is 0x4F81BD there, the text is "#4f81bd [4]". Shorter numbers
    // are filled up with zeros, so 0xFF becomes "#0000ff".
    const int rgb = slot < 0 ? color->value("val").toInt(nullptr, 16) : m_colors.number(content::SchemeColor0 + uint32_t(slot)) & 0xFFFFFF;
    const QString text = QStringLiteral("#%1").arg(rgb, 6, 16, QLatin1Char('0'));
    return slot < 0 ? text : text + QStringLiteral(" [%1]").arg(slot);
}

void TimingWriter::writeKeys(RecordWriter &out, const MarkupElement &node) const
{
    enum Part { KeyValue, Formula };
    constexpr double Percent = 100;
    const MarkupElement *keys = node.child("p:tavLst");
    if (!keys)
        return;
    // Keys have no container of their own: a key record is followed by its value, if it has one,
    // and then by its formula, and only this order shows what belongs together.
    out.start(RtKeys);
    for (const MarkupElement &key : keys->children) {
        // 100000, the end of the effect, is stored as 1000, and 50000 as 500.
        out.add(RtKey, Bytes().i32(key.number("tm") / Percent));
        const MarkupElement *holder = key.child("p:val");
        if (const MarkupElement *value = holder && !holder->children.empty() ? &holder->children.front() : nullptr) {
            if (value->name == "p:fltVal")
                addFloat(out, KeyValue, value->number("val"));
            else if (value->name == "p:boolVal")
                addBool(out, KeyValue, value->isOn("val"));
            else
                addValue(out, KeyValue, textOf(*value));
        }
        // Written even when it is empty, so each key is closed by a text with the instance
        // Formula.
        addValue(out, Formula, key.value("fmla"));
    }
    out.end();
}

// Called for effects only. Their p:cBhvr is there for certain, since timeOf has found the p:cTn
// inside it before writeNode got this far.
void TimingWriter::writeCommon(RecordWriter &out, const MarkupElement &node, int type) const
{
    enum Property { Space = 3, Direction = 4, Override = 5 };
    enum Has { Additive = 1, Names = 4 };
    constexpr int ListOfTexts = 1;
    const MarkupElement *common = node.child("p:cBhvr"), *names = common->child("p:attrNameLst");
    const int additive = numberOf(words::Additives, *common, "additive");
    out.start(RtBehavior);
    // Again the bits tell a value that was given from a 0 that only fills the field.
    out.add(RtBehaviorAtom, Bytes().i32((additive >= 0 ? Additive : 0) | (names ? Names : 0)).i32(std::max(0, additive)).zeros(8));
    if (names) {
        out.start(RtNames, ListOfTexts);
        for (const MarkupElement &name : names->children)
            addValue(out, 0, name.text);
        out.end();
    }
    RecordWriter properties;
    // Only colours have a space and a direction. Both are written even when they are 0, which
    // means rgb and clockwise.
    if (type == RtAnimateColor) {
        addInt(properties, Space, node.is("clrSpc", "hsl"));
        addInt(properties, Direction, node.is("dir", "ccw"));
    }
    if (common->is("override", "childStyle"))
        addInt(properties, Override, 1);
    if (!properties.isEmpty()) {
        out.start(RtProperties);
        out.addRaw(properties.records());
        out.end();
    }
    writeTarget(out, *common);
    out.end();
}

// ---- How texts are built ----

void TimingWriter::writeBuilds(RecordWriter &out, const MarkupElement &builds)
{
    enum Kind { OfText = 1, OfChart = 2 };
    constexpr int ByParagraph = 1;
    out.start(RtBuildList);
    for (const MarkupElement &build : builds.children) {
        const bool isText = build.name == "p:bldP";
        const uint32_t shape = m_shapes.value(int(build.number("spid")));
        // A build whose shape has no number in the file is dropped, as are kinds other than texts
        // and charts. This comes before the container is opened, so nothing is left half written.
        if (!shape || (!isText && build.name != "p:bldOleChart"))
            continue;
        out.start(isText ? RtTextBuild : RtChartBuild);
        out.add(RtBuildAtom, Bytes().i32(isText ? OfText : OfChart).i32(build.number("grpId")).u32(shape).u32(0));
        if (isText) {
            const int kind = std::max(0, numberOf(words::Builds, build.value("build", QStringLiteral("whole"))));
            Bytes atom;
            // Without bldLvl the level is 1 for texts built by paragraph and 0 for the others. The
            // three bytes here and the flag for advAuto in the next line make up four bytes, so
            // the time behind them stays aligned.
            atom.i32(kind).i32(build.number("bldLvl", kind == ByParagraph)).u8(build.isOn("animBg")).u8(build.isOn("rev")).u8(0);
            out.add(RtTextBuildAtom, atom.u8(build.has("advAuto")).i32(duration(build.value("advAuto"))));
            const MarkupElement *templates = build.child("p:tmplLst");
            // Each level of the templates brings a tree of time nodes of its own, written behind
            // its level record by the same code as the main tree.
            for (const MarkupElement &level : childrenOf(templates)) {
                out.add(RtBuildLevel, Bytes().i32(level.number("lvl")));
                writeNodes(out, level.child("p:tnLst"), RtNode);
            }
        } else {
            out.add(RtChartBuild + 1, Bytes().i32(std::max(0, numberOf(words::ChartBuilds, build, "bld"))).u8(build.isOn("animBg", true)).zeros(3));
        }
        out.end();
    }
    out.end();
}

}

QByteArray timingRecords(const ContentNode &page, const QHash<int, uint32_t> &shapes, DeckParts &parts)
{
    const ContentNode &timing = page.child(content::Timing);
    const MarkupElement markup = MarkupElement::parse(timing.bytes(content::Bytes));
    // Markup without a root element gives no records at all, not even an empty list.
    return markup.name.isEmpty() ? QByteArray() : TimingWriter(page, shapes, parts).write(markup);
}

/// Names shapes by their numbers in the file.
static QByteArray renumbered(const QByteArray &bytes, const QHash<int, uint32_t> &shapes)
{
    const std::unique_ptr<opc::Package> kept = opc::Package::fromBytes(bytes);
    // Bytes that are no package, or a package without a main part, end in an empty result, and so
    // does a main part that can't be parsed.
    const opc::Relationship *main = kept ? kept->relationships({}).first("officeDocument") : nullptr;
    MarkupElement timing = main ? MarkupElement::parse(kept->read(main->target)) : MarkupElement();
    if (timing.name.isEmpty())
        return {};
    timing.visit([&](MarkupElement &element) {
        if (element.has("spid"))
            element.set("spid", shapes.value(int(element.number("spid"))));
    });
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    opc::PackageWriter out(&file);
    out.add(main->target, kept->contentType(main->target), timing.write());
    opc::Relationships ways;
    for (opc::Relationship way : kept->relationships(main->target)) {
        // The copy may get another name in the new package, so the relationship takes the name
        // that copy() returns. The rest of the relationship stays as it was. External targets have
        // no part to copy.
        if (!way.external)
            way.target = out.copy(*kept, way.target);
        ways.append(way);
    }
    out.setRelationships(main->target, ways);
    // These can be taken over unchanged, because the main part was added under its old name.
    out.setRelationships({}, kept->relationships({}));
    return out.finish() ? file.data() : QByteArray();
}

QByteArray laterTimingRecords(const ContentNode &page, const QHash<int, uint32_t> &shapes, const QByteArray &older)
{
    const ContentNode &timing = page.child(content::KeptTiming);
    const QByteArray package = timing.tag ? renumbered(timing.bytes(content::Bytes), shapes) : QByteArray();
    if (package.isEmpty())
        return {};
    RecordWriter out;
    out.add(RtLaterTiming, package);
    // The checksum is taken over exactly these bytes, so older has to be in its final form when it
    // comes here; any change to it afterwards would leave the sum wrong. qChecksum gives 16 bits,
    // stored in a field of 32.
    out.add(RtTimingSum, Bytes().u32(qChecksum(older.constData(), uint(older.size()))));
    return out.records();
}

}
