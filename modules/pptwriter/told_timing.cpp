/*
 * Turns a told animation tree into PresentationML p:timing markup and packs it as bytes into a
 * content::Timing node. ownTiming runs one TimingTeller, which walks from the root node down:
 * group, sequence and effect build the nested time nodes, behavior builds the leaves, and timeOf
 * and condition supply what these have in common. Tree nodes take their ids from one running
 * counter as they are visited, and conditions refer to nodes by number, so the order of the walk
 * is part of the result. Sounds met on the way are also entered in the own node, under the name by
 * which the markup embeds them.
 */
#include "modules/pptwriter/told_timing.h"

#include "core/base/file_units.h"
#include "core/drawing/angle.h"
#include "modules/pptreader/time_records.h"
#include "vyn/animation/model/markup_element.h"
#include "vyn/io/content/content_tags.h"

#include <QRegularExpression>

#include <algorithm>

namespace ppt {

namespace {

/// Lists: nodes, what they wait for and what they move.
enum List : uint32_t {
    Node = 0x0B000002,
    Sequence = 0x0B010005,
    // isEffect, effect and addPart test for the range from Set to Command, so a list added with a
    // value in between counts as a behaviour there. Medium lies inside this range, Sequence just
    // below it.
    Set = 0x0B010006,
    Animate = 0x0B010007,
    Motion = 0x0B010008,
    Scale = 0x0B010009,
    Rotation = 0x0B01000A,
    Filter = 0x0B01000B,
    Medium = 0x0B01000D,
    Color = 0x0B01000E,
    Command = 0x0B01000F,
    Starts = 0x0BFF0002,
    Ends = 0x0BFF0003,
    Previous = 0x0B020001,
    Next = 0x0B020002,
    EndsTogether = 0x0B020005,
    Target = 0x0B0C0000,
    Builds = 0x0B0F0001,
    TextBuild = 0x0B0F0002,
    ChartBuild = 0x0B0F0003,
};

// Values inside those lists. Some ids mean different things depending on the list that holds them,
// so look at the reader of a value before changing its id.
enum Attribute : uint32_t {
    Sound = 0x00000002,
    Fill = 0x0BFF0001,
    Duration = 0x0BFF0004,
    Restart = 0x0BFF0005,
    // A sequence compares it with 24 for the main sequence, a medium with 10 for a film.
    NodeType = 0x0BFF0006,
    Preset = 0x0BFF0007,
    PresetClass = 0x0BFF0008,
    PresetSubtype = 0x0BFF0009,
    PropertyName = 0x0BFF000A,
    // Holds the target value of Set and Animate, but the name of the filter in Filter.
    ToText = 0x0BFF000B,
    FromText = 0x0BFF000C,
    ByText = 0x0BFF0012,
    Repeats = 0x0BFF000D,
    IsMuted = 0x0BFF0016,
    // In an effect the same id tells how it starts: 1 on a click, 2 with the one before, 3 after
    // it.
    Start = 0x0B0B0002, ///< of a condition: its event
    Group = 0x0B060001,
    Acceleration = 0x0B010001,
    Deceleration = 0x0B010002,
    Reverses = 0x0B010003,
    IsConcurrent = 0x0B020003,
    NextAction = 0x0B020004,
    Unit = 0x0B060004,
    UnitDelay = 0x0B060003,
    IsBackwards = 0x0B060005,
    Volume = 0x0B070004,
    Slides = 0x0B070005,
    Master = 0x0B080002,
    IsAfterEffect = 0x0B080001,
    Additive = 0x0B030008,
    Steps = 0x0B030002,
    ValueType = 0x0B030007,
    KeyTimes = 0x0B030004,
    KeyValues = 0x0B030005,
    KeyFormulas = 0x0B030006,
    Path = 0x0B040002,
    Leaves = 0x0B050001,
    ColorSpace = 0x0B080009,
    ColorDirection = 0x0B08000A,
    CommandType = 0x0B090001,
    CommandText = 0x0B090002,
    SetText = 0x0B100002,
    Reference = 0x0B0B0001,
    ReferredNode = 0x0B0B0003,
    Delay = 0x0B0B0004,
    TargetShape = 0x0B0C0001,
    FirstLetter = 0x0B0C0002,
    LetterEnd = 0x0B0C0003,
    BuildType = 0x0B0F0005,
    BuildsBackwards = 0x0B0F0008,
    BuildsShape = 0x0B0F0009,
    BuildLevel = 0x0B0F000A,
    BuildTime = 0x0B0F000B,
};

// Told fractions are in thousandths and the markup wants parts of Whole, hence the factor Whole /
// Thousandth. Repeat counts are written in thousandths themselves, so they are multiplied by
// Thousandth alone.
constexpr int Thousandth = 1000, Whole = int(PartsPerWhole);
// The order matters: Scale, Rotation and Color in behavior use the index 0 to 2 both for these
// names and for finding the matching values.
constexpr const char *kSources[] = { "by", "from", "to" };

// Looks the number up in a table of words. A number outside the table, or one whose word is empty,
// leaves the attribute out, so unknown values never reach the markup.
template <size_t Count> void setWord(MarkupElement &element, const char *attribute, const char *const (&words)[Count], int number)
{
    if (number >= 0 && number < int(Count) && *words[number])
        element.set(attribute, words[number]);
}

QString timeText(int milliseconds) { return milliseconds < 0 ? QStringLiteral("indefinite") : QString::number(milliseconds); }

MarkupElement schemeColor(int index)
{
    // The mask keeps the index within the eight names and lets callers pass a value with higher
    // bits set: 0x80005 gives index 5, "accent2".
    constexpr const char *names[] = { "bg1", "tx1", "bg2", "tx2", "accent1", "accent2", "hlink", "folHlink" };
    MarkupElement color { "a:schemeClr" };
    return color.set("val", names[index & 7]);
}

/// A word, or a colour: "#1f497d", of the theme "#1f497d [3]".
MarkupElement valueOf(const QString &text)
{
    // The second capture is the theme index, 0 to 7. "#1f497d" becomes an a:srgbClr of 1F497D,
    // "#1f497d [3]" the scheme colour "tx2", and "#1f497d [9]" does not match and stays a plain
    // string.
    static const QRegularExpression form(QStringLiteral("^#([0-9A-Fa-f]{6})(?: \\[([0-7])\\].*)?$"));
    const QRegularExpressionMatch match = form.match(text);
    MarkupElement value { match.hasMatch() ? "p:clrVal" : "p:strVal" };
    if (!match.hasMatch())
        return value.set("val", text);
    value.add(match.capturedLength(2) > 0 ? schemeColor(match.captured(2).toInt()) : MarkupElement { "a:srgbClr" }.set("val", match.captured(1).toUpper()));
    return value;
}

MarkupElement colorOf(int model, int value)
{
    // A value from 0x80000 to 0x80007 names a theme colour whatever the model says, so this is
    // tested before the other models.
    constexpr int Hsl = 1, Scheme = 2, OfScheme = 0x80000, Most = 255;
    if (model == Scheme || (value & ~7) == OfScheme)
        return schemeColor(value);
    // For HSL the three parts are eight bits wide but start ten bits apart, at 20, 10 and 0. Each
    // runs from 0 to 255 and is scaled so that 255 gives a full turn or Whole.
    const auto part = [value](int shift) { return value >> shift & 0xFF; };
    if (model == Hsl) {
        MarkupElement color { "p:hsl" };
        return color.set("h", int(int64_t(part(20)) * drawing::Angle::Turn / Most)).set("s", part(10) * Whole / Most).set("l", part(0) * Whole / Most);
    }
    // Padding to six digits keeps leading zeros: 0xFF is written as "0000FF".
    return MarkupElement { "a:srgbClr" }.set("val", QStringLiteral("%1").arg(value & 0xFFFFFF, 6, 16, QLatin1Char('0')).toUpper());
}

class TimingTeller {
public:
    TimingTeller(const QMap<int, int> &media, ContentNode *own)
        : m_media(media)
        , m_own(*own)
    {
    }
    MarkupElement timing(const ContentNode &told)
    {
        MarkupElement timing { "p:timing" };
        // Without a node there is nothing to play. The element returned has no name, and ownTiming
        // recognizes the case by that.
        if (!told.has(Node))
            return {};
        timing.add({ "p:tnLst" }).add(group(told.list(Node), "tmRoot"));
        MarkupElement builds { "p:bldLst" };
        told.list(Builds).forEachAnyList([&](const ContentNode &build) { addBuild(builds, build); });
        if (!builds.children.empty())
            timing.add(std::move(builds));
        return timing;
    }

private:
    // Builds the p:cTn with what the kinds of node share. The duration is left to the callers,
    // since they treat a missing or negative one differently. The schema fixes the order of the
    // children: conditions first, then p:iterate, p:childTnLst and p:subTnLst, which is why
    // callers add theirs afterwards.
    static MarkupElement timeOf(const ContentNode &told, int id)
    {
        MarkupElement time { "p:cTn" };
        time.set("id", id);
        setWord(time, "restart", words::Restarts, told.number(Restart));
        setWord(time, "fill", words::Fills, told.number(Fill));
        // Once is the default, and 0 counts as not told, so neither is written. Three repeats give
        // "3000", a negative count gives "indefinite".
        if (const int repeats = told.number(Repeats, 1); repeats != 1 && repeats != 0)
            time.set("repeatCount", timeText(repeats < 0 ? -1 : repeats * Thousandth));
        for (const auto &[part, name] : { std::pair { Acceleration, "accel" }, { Deceleration, "decel" } }) {
            if (const int parts = told.number(part); parts > 0)
                time.set(name, parts * (Whole / Thousandth));
        }
        if (told.number(Reverses) > 0)
            time.set("autoRev", 1);
        addConditions(time, told, Starts, "p:stCondLst");
        addConditions(time, told, Ends, "p:endCondLst");
        if (told.has(EndsTogether))
            time.add(condition(told.list(EndsTogether), "p:endSync"));
        return time;
    }

    static MarkupElement condition(const ContentNode &told, const char *name)
    {
        enum Kind { OfTarget = 1, OfNode, OfRunning };
        MarkupElement element { name };
        setWord(element, "evt", words::Events, told.number(Start));
        element.set("delay", timeText(told.number(Delay)));
        const int kind = told.number(Reference);
        // A Target list wins over the told kind of reference. For OfNode the number is written as
        // it is, which is right only while m_lastId counts nodes in the order in which they were
        // told.
        if (told.has(Target) || kind == OfTarget)
            addTarget(element, told.list(Target));
        else if (kind == OfNode)
            element.add({ "p:tn" }).set("val", told.number(ReferredNode));
        else if (kind == OfRunning)
            element.add({ "p:rtn" }).set("val", "all");
        return element;
    }

    static void addConditions(MarkupElement &to, const ContentNode &told, uint32_t id, const char *name)
    {
        // The list is built apart and added only when it has a condition, because the schema does
        // not allow an empty one.
        MarkupElement list { name };
        told.forEachList(id, [&list](const ContentNode &one) { list.add(condition(one, "p:cond")); });
        if (!list.children.empty())
            to.add(std::move(list));
    }

    static void addTarget(MarkupElement &to, const ContentNode &told)
    {
        MarkupElement &target = to.add({ "p:tgtEl" });
        // Without a shape the target is the slide itself.
        if (!told.has(TargetShape)) {
            target.add({ "p:sldTgt" });
            return;
        }
        MarkupElement &shape = target.add({ "p:spTgt" }).set("spid", told.number(TargetShape));
        // A range of letters needs both ends in order. With 0 and 4 the text range is written;
        // with 5 and 3, or one end missing, the whole shape is the target.
        if (const int first = told.number(FirstLetter, -1), end = told.number(LetterEnd, -1); first >= 0 && end >= first)
            shape.add({ "p:txEl" }).add({ "p:charRg" }).set("st", first).set("end", end);
    }

    /// What holds others: the whole, what one click starts, what runs together.
    MarkupElement group(const ContentNode &told, const char *type = nullptr)
    {
        // The id is taken before the children are visited, so a parent has a lower number than
        // what it holds: the root gets 1, a sequence first inside it 2, that sequence's first
        // click 3.
        MarkupElement element { "p:par" }, time = timeOf(told, ++m_lastId);
        // Only the root comes with a type. The type also decides below whether a medium is a node
        // of its own or a sound belonging to an effect.
        if (type)
            time.set("dur", "indefinite").set("nodeType", type);
        // This refers into time, so the children must be filled in before time is moved into the
        // element.
        MarkupElement &children = time.add({ "p:childTnLst" });
        // Below the root, lists that are neither sequence nor node are handed to addPart with the
        // child added last. The order of telling therefore decides which effect they join, and one
        // that comes before any child is dropped.
        told.forEachAnyList([&](const ContentNode &one) {
            if (one.tag == Sequence)
                children.add(sequence(one));
            else if (one.tag == Medium && type)
                children.add(medium(one));
            else if (one.tag == Node)
                children.add(isEffect(one) ? effect(one) : group(one));
            else if (!type && !children.children.empty())
                addPart(children.children.back(), one);
        });
        element.add(std::move(time));
        return element;
    }

    // An effect has a preset class or at least one behaviour, and no nodes inside. A node that
    // holds further nodes is a group even if it tells a preset class.
    static bool isEffect(const ContentNode &told)
    {
        bool moves = told.has(PresetClass);
        told.forEachAnyList([&moves](const ContentNode &one) { moves = moves || (one.tag >= Set && one.tag <= Command); });
        return moves && !told.has(Node);
    }

    MarkupElement sequence(const ContentNode &told)
    {
        // A sequence that tells no type is taken for the main one.
        constexpr int Main = 24;
        MarkupElement element { "p:seq" }, time = timeOf(told, ++m_lastId);
        time.set("dur", "indefinite").set("nodeType", told.number(NodeType, Main) == Main ? "mainSeq" : "interactiveSeq");
        MarkupElement &children = time.add({ "p:childTnLst" });
        // What lies directly in a sequence is always a group, one per click, without asking
        // isEffect.
        told.forEachList(Node, [&](const ContentNode &click) { children.add(group(click)); });
        element.set("concurrent", told.number(IsConcurrent, 1) > 0);
        if (told.number(NextAction, 1) > 0)
            element.set("nextAc", "seek");
        element.add(std::move(time));
        // The conditions for going back and forward belong to p:seq, not to its p:cTn, and the
        // schema wants them after it.
        addConditions(element, told, Previous, "p:prevCondLst");
        addConditions(element, told, Next, "p:nextCondLst");
        return element;
    }

    MarkupElement effect(const ContentNode &told)
    {
        MarkupElement element { "p:par" }, time = timeOf(told, ++m_lastId);
        if (const int duration = told.number(Duration); duration > 0)
            time.set("dur", duration);
        // The default of -1 marks what was not told, since 0 is a valid number here and has to be
        // written.
        for (const auto &[id, name] : { std::pair { Preset, "presetID" }, { PresetSubtype, "presetSubtype" }, { Group, "grpId" } }) {
            if (const int number = told.number(id, -1); number >= 0)
                time.set(name, number);
        }
        setWord(time, "presetClass", words::Classes, told.number(PresetClass));
        constexpr int Click = 1, With = 2, After = 3;
        // Any start other than Click or After is written as With, so an effect always gets one of
        // these three kinds.
        const int start = told.number(Start, With);
        setWord(time, "nodeType", words::Kinds, start == Click || start == After ? start : With);
        // Unit 0 means that the shape moves as one piece, and then no p:iterate is written. It has
        // to stand before p:childTnLst.
        if (const int unit = told.number(Unit); unit > 0) {
            MarkupElement &iterate = time.add({ "p:iterate" });
            setWord(iterate, "type", words::Units, unit);
            if (told.number(IsBackwards))
                iterate.set("backwards", 1);
            iterate.add({ "p:tmPct" }).set("val", told.number(UnitDelay));
        }
        MarkupElement &children = time.add({ "p:childTnLst" });
        told.forEachAnyList([&](const ContentNode &one) {
            if (one.tag >= Set && one.tag <= Command)
                children.add(behavior(one, ++m_lastId));
        });
        element.add(std::move(time));
        return element;
    }

    /// Sounds and colours that come with the effect before them.
    void addPart(MarkupElement &effect, const ContentNode &told)
    {
        if (told.tag < Set || told.tag > Command || effect.children.empty())
            return;
        // A range of its own leaves m_lastId untouched, so the numbers by which conditions refer
        // to nodes still fit. Behaviours added here start at 1000000, sounds at 2000001.
        constexpr int FirstOfParts = 1000000; // nobody counts them
        MarkupElement part = told.tag == Medium ? sound(told) : behavior(told, FirstOfParts + m_parts++);
        // The first child of an effect is its p:cTn, which owns the list of parts. The part's own
        // p:cTn lies one level down, in p:cBhvr or p:cMediaNode; an element that came back empty
        // has none and is left out.
        MarkupElement *time = part.find("p:cTn"), &owner = effect.children.front();
        if (!time)
            return;
        setWord(*time, "masterRel", words::Masters, told.number(Master, told.tag == Medium ? 0 : 2));
        if (told.number(IsAfterEffect))
            time->set("afterEffect", 1);
        // Further parts of the same effect join the list that the first one created.
        MarkupElement *parts = owner.child("p:subTnLst");
        (parts ? *parts : owner.add({ "p:subTnLst" })).add(std::move(part));
    }

    MarkupElement sound(const ContentNode &told)
    {
        // A sound that m_media does not know gives an empty element, which addPart drops. No name
        // is used up and no entry is made for it.
        const auto found = m_media.constFind(told.list(Target).number(Sound, -1));
        if (found == m_media.constEnd())
            return {};
        // The same name goes into the TimingSound entry and into r:embed, which is how the markup
        // finds its sound. A sound used twice gets two entries with different names.
        const QString name = QStringLiteral("rId%1").arg(++m_sounds);
        ContentNode &entry = m_own.addList(content::TimingSound);
        entry.set(content::Name, name);
        entry.set(content::Index, *found);
        MarkupElement element { "p:audio" };
        MarkupElement &common = element.add({ "p:cMediaNode" });
        common.add(timeOf(told, 2000000 + m_sounds));
        common.add({ "p:tgtEl" }).add({ "p:sndTgt" }).set("r:embed", name);
        return element;
    }

    // A film or sound that is a node of its own right below the root, so unlike sound it takes its
    // id from the common counter and has a target on the slide.
    MarkupElement medium(const ContentNode &told)
    {
        constexpr int Film = 10, Loudest = 1000;
        MarkupElement element { told.number(NodeType) == Film ? "p:video" : "p:audio" };
        MarkupElement &common = element.add({ "p:cMediaNode" });
        // Volume is told from 0 to 1000 and is full when not told. Clamping comes before scaling,
        // so 1500 gives Whole and -5 gives 0.
        common.set("vol", qBound(0, told.number(Volume, Loudest), Loudest) * (Whole / Loudest));
        if (told.number(IsMuted) > 0)
            common.set("mute", 1);
        if (const int slides = told.number(Slides); slides > 1)
            common.set("numSld", slides);
        common.add(timeOf(told, ++m_lastId));
        addTarget(common, told.list(Target));
        return element;
    }

    MarkupElement behavior(const ContentNode &told, int id) const;
    static void addKeys(MarkupElement &element, const ContentNode &told);

    static void addBuild(MarkupElement &builds, const ContentNode &told)
    {
        constexpr int AtOnce = 3;
        if (told.tag != TextBuild && told.tag != ChartBuild)
            return;
        MarkupElement &build = builds.add({ told.tag == TextBuild ? "p:bldP" : "p:bldOleChart" });
        // A build is tied to effects by shape and group number; a negative group is written as 0.
        build.set("spid", told.number(TargetShape)).set("grpId", qMax(0, told.number(Group)));
        const int type = told.number(BuildType, AtOnce);
        // The attributes below belong to paragraphs of text, so a chart ends here.
        if (told.tag == ChartBuild) {
            setWord(build, "bld", words::ChartBuilds, type);
            return;
        }
        setWord(build, "build", words::Builds, type);
        if (const int level = told.number(BuildLevel); level > 0)
            build.set("bldLvl", level);
        if (told.number(BuildsShape))
            build.set("animBg", 1);
        if (told.number(BuildsBackwards))
            build.set("rev", 1);
        // Asks whether the time was told, not whether it is positive, so a told 0 is written too.
        if (told.has(BuildTime))
            build.set("advAuto", told.number(BuildTime));
    }

    // Only a reference, so the caller's map must outlive the teller.
    const QMap<int, int> &m_media;
    // Receives a TimingSound entry for each sound while the markup is being built.
    ContentNode &m_own;
    // Counters of the three ranges of ids: nodes of the tree, behaviours added by addPart, and
    // sounds. A teller is good for one timing, as they are not reset.
    int m_lastId = 0, m_parts = 0, m_sounds = 0;
};

/// What the nodes refer to by number are places in the order of telling, so ids are the same.
MarkupElement TimingTeller::behavior(const ContentNode &told, int id) const
{
    constexpr std::pair<uint32_t, const char *> names[] = { { Set, "p:set" }, { Animate, "p:anim" }, { Motion, "p:animMotion" }, { Scale, "p:animScale" },
        { Rotation, "p:animRot" }, { Filter, "p:animEffect" }, { Color, "p:animClr" }, { Command, "p:cmd" } };
    // Medium is missing from the table although it lies in the range that callers test, so it
    // gives an empty element.
    const auto known = std::find_if(std::begin(names), std::end(names), [&told](const auto &one) { return one.first == told.tag; });
    if (known == std::end(names))
        return {};
    MarkupElement element { known->second };
    MarkupElement common { "p:cBhvr" }, time = timeOf(told, id);
    // Unlike in effect, the duration is always written, and a negative one becomes "indefinite".
    time.set("dur", timeText(told.number(Duration)));
    common.add(std::move(time));
    addTarget(common, told.list(Target));
    if (const int additive = told.number(Additive); additive > 0)
        setWord(common, "additive", words::Additives, additive);
    // One string may name several properties: "ppt_x,ppt_y" gives two p:attrName elements.
    if (const QString properties = told.string(PropertyName); !properties.isEmpty()) {
        MarkupElement &list = common.add({ "p:attrNameLst" });
        for (const QString &name : properties.split(QLatin1Char(',')))
            list.add({ "p:attrName" }).text = name;
    }
    const auto number = [&told](uint32_t id, int i) { return told.number(id + uint32_t(i), -1); };
    // The common part must be complete by now and be added first, as the schema puts p:cBhvr
    // before the values that follow.
    element.add(std::move(common));
    switch (told.tag) {
    case Set:
        element.add({ "p:to" }).add(valueOf(told.string(told.has(ToText) ? ToText : SetText)));
        break;
    case Animate:
        for (const auto &[text, name] : { std::pair { ByText, "by" }, { FromText, "from" }, { ToText, "to" } }) {
            if (!told.string(text).isEmpty())
                element.set(name, told.string(text));
        }
        setWord(element, "calcmode", words::Modes, told.number(Steps, 1));
        setWord(element, "valueType", words::Values, told.number(ValueType, 1));
        addKeys(element, told);
        break;
    case Motion:
        element.set("origin", "layout").set("path", told.string(Path));
        break;
    case Scale: {
        constexpr uint32_t First = 0x0B0D0001;
        constexpr int Percent = 1000, Largest = 10000; // some tell them as files do
        for (int i = 0; i < 3; ++i) {
            // The larger of the pair decides the unit for both. Up to 10000 they are percent, so
            // 150 becomes 150000; above that they are already thousandths of a percent and stay.
            // Judging them together keeps x = 0 and y = 150000 in the same unit.
            const int x = number(First, i * 2), y = number(First, i * 2 + 1), unit = qMax(x, y) > Largest ? 1 : Percent;
            if (x >= 0 && y >= 0)
                element.add({ QByteArray("p:") + kSources[i] }).set("x", x * unit).set("y", y * unit);
        }
        break;
    }
    case Rotation: {
        constexpr uint32_t First = 0x0B0E0001;
        constexpr int MostDegrees = 36000;
        for (int i = 0; i < 3; ++i) {
            // Negative angles are valid, so -1 cannot stand for a missing one and the id itself is
            // looked up. Up to 36000 either way the number is in degrees and is converted, so 360
            // becomes 360 * PerDegree; beyond that it is written as it is.
            if (const int angle = told.number(First + uint32_t(i)); told.has(First + uint32_t(i)))
                element.set(kSources[i], qAbs(angle) > MostDegrees ? int64_t(angle) : int64_t(angle) * drawing::Angle::PerDegree);
        }
        break;
    }
    case Filter:
        element.set("transition", told.number(Leaves) > 0 ? "out" : "in").set("filter", told.string(ToText));
        break;
    case Color: {
        // Pairs of colour model and value, in the order of kSources: by, from, to. The ids do not
        // rise in that order, hence the table.
        constexpr std::pair<uint32_t, uint32_t> colors[] = { { 0x0B080005, 0x0B080006 }, { 0x0B080007, 0x0B080008 }, { 0x0B080003, 0x0B080004 } };
        element.set("clrSpc", told.number(ColorSpace) == 1 ? "hsl" : "rgb").set("dir", told.number(ColorDirection) == 1 ? "ccw" : "cw");
        for (int i = 0; i < 3; ++i) {
            if (told.has(colors[i].second))
                element.add({ QByteArray("p:") + kSources[i] }).add(colorOf(told.number(colors[i].first), told.number(colors[i].second)));
        }
        break;
    }
    case Command:
        setWord(element, "type", words::Commands, told.number(CommandType, 1));
        element.set("cmd", told.string(CommandText));
        break;
    default:
        break;
    }
    return element;
}

void TimingTeller::addKeys(MarkupElement &element, const ContentNode &told)
{
    // Three parallel lists, joined by their index. The times lead: the first index without a time
    // ends the loop, and values or formulas beyond it are not used. A key may lack a formula, a
    // value or both.
    const ContentNode &times = told.list(KeyTimes), &values = told.list(KeyValues), &formulas = told.list(KeyFormulas);
    MarkupElement keys { "p:tavLst" };
    for (uint32_t i = 0; times.has(i); ++i) {
        MarkupElement &key = keys.add({ "p:tav" });
        key.set("tm", times.number(i) * (Whole / Thousandth));
        if (!formulas.string(i).isEmpty())
            key.set("fmla", formulas.string(i));
        if (values.has(i))
            key.add({ "p:val" }).add(valueOf(values.string(i)));
    }
    if (!keys.children.empty())
        element.add(std::move(keys));
}

}

// The teller fills own with sounds while it builds the markup, and the bytes are added afterwards.
// If no node was told, an empty ContentNode is returned instead of own.
ContentNode ownTiming(const ContentNode &told, const QMap<int, int> &media)
{
    ContentNode own(content::Timing);
    const MarkupElement timing = TimingTeller(media, &own).timing(told);
    if (timing.name.isEmpty())
        return ContentNode();
    own.setBytes(content::Bytes, timing.write());
    return own;
}

}
