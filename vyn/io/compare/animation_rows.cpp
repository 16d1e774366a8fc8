// What moves on slides, how texts come, and how the slides themselves do.
#include "vyn/io/compare/comparers.h"

#include "vyn/animation/model/markup_element.h"
#include "vyn/animation/model/node_properties.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/model/animation/timing_root.h"
#include "vyn/model/slides/slide.h"

using zbase::tv_stdptr;

namespace {

// ------------------------------------------------------------------------------------------------------------ time line

using Nodes = std::vector<tv_stdptr<IKTimeNode>>;

// Asks for the count first, then fetches each child of that list by its index. The count starts at
// 0, so a call that leaves it alone gives no nodes, and a negative one is raised to 0 before it
// becomes a size.
Nodes nodesOf(IKTimeNode &owner, int list = 0)
{
    int count = 0;
    owner.GetChildCount(&count, list);
    Nodes nodes(size_t(std::max(0, count)));
    for (size_t i = 0; i < nodes.size(); ++i)
        owner.GetChild(nodes[i].put(), int(i), list);
    return nodes;
}

// Goes through the table of nodeProperties and takes the ids within the two bounds, both included,
// so the caller picks a group by the order of the ids. Entries with an empty name are passed over.
KCmpDiffNode compareProperties(IKTimeNode &first, IKTimeNode &second, int from, int to, const QString &name)
{
    KCmpDiffNode node(name);
    for (const NodeProperty &property : nodeProperties()) {
        if (property.id < from || property.id > to || !*property.name)
            continue;
        QVariant one, other;
        // A missing text is handed on as a null string, which compareWString tells apart from an
        // empty one. Numbers make no such difference: a QVariant left without a value gives 0, the
        // same as a property set to 0.
        const bool isFirst = first.GetProperty(property.id, &one) == S_OK, isSecond = second.GetProperty(property.id, &other) == S_OK;
        const QString key = QString::fromLatin1(property.name);
        // Text on one side is enough: read as numbers, a word and a missing value would both be 0
        // and look alike.
        const bool isText = one.type() == QVariant::String || other.type() == QVariant::String;
        node.addIfDiffers(isText ? compareWString(isFirst ? one.toString() : QString(), isSecond ? other.toString() : QString(), key)
                                 : compareInt(one.toInt(), other.toInt(), key));
    }
    return node;
}

/// Points and conditions, which are values without parts of their own. item: the number of each goes into its name.
KCmpDiffNode compareValues(IKTimeNode &first, IKTimeNode &second, int list, const char *name, const char *missing, const char *item, int from, int to)
{
    const Nodes one = nodesOf(first, list), other = nodesOf(second, list);
    if (one.empty() || other.empty())
        return compareBool(!one.empty(), !other.empty(), QLatin1String(missing));
    KCmpDiffNode values(QString::fromLatin1(name));
    values.addIfDiffers(compareInt(int(one.size()), int(other.size()), QStringLiteral("itemCount")));
    // Pairs are made by position, so the loop runs only for equal counts; otherwise indexing the
    // shorter list would run past its end. Names count from 1: the first condition is condition_1.
    for (size_t i = 0; i < one.size() && one.size() == other.size(); ++i)
        values.addIfDiffers(compareProperties(*one[i], *other[i], from, to, QString::fromLatin1(item).arg(i + 1)));
    return values;
}

KCmpDiffNode compareNodes(IKTimeNode &first, IKTimeNode &second, const char *name);

/// One after the other; where their number differs, only that is told.
KCmpDiffNode compareLists(const Nodes &first, const Nodes &second, const char *name, const char *count, const char *item)
{
    KCmpDiffNode node(QString::fromLatin1(name));
    node.addIfDiffers(compareInt(int(first.size()), int(second.size()), QLatin1String(count)));
    for (size_t i = 0; i < first.size() && first.size() == second.size(); ++i)
        node.addIfDiffers(compareNodes(*first[i], *second[i], item));
    return node;
}

// Compares two nodes with all that hangs below them. Properties, conditions, target and points are
// gathered under one part; then compareLists comes back here for each pair of children and
// enhancements, until a node has none.
KCmpDiffNode compareNodes(IKTimeNode &first, IKTimeNode &second, const char *name)
{
    constexpr struct {
        int list;
        const char *name, *missing;
    } conditions[] = { { propAnimBegin, "propAnimBegin", "haspropAnimBegin" }, { propAnimEnd, "propAnimEnd", "haspropAnimEnd" },
        { propAnimPrev, "propAnimPrev", "haspropAnimPrev" }, { propAnimNext, "propAnimNext", "haspropAnimNext" } };
    KCmpDiffNode node(QString::fromLatin1(name));
    // Stops one id before the target, which is read apart below because it needs a comparison of
    // its own. The range relies on the numeric order of these ids.
    KCmpDiffNode properties = compareProperties(first, second, propAnimRestart, propAnimTargetElement - 1, QStringLiteral("properties"));
    for (const auto &[list, condition, missing] : conditions)
        properties.addIfDiffers(compareValues(first, second, list, condition, missing, "condition_%1", propConditionEvent, propConditionShape));
    QVariant one, other;
    first.GetProperty(propAnimTargetElement, &one);
    second.GetProperty(propAnimTargetElement, &other);
    // Two targets are compared by number, while a target on one side only is told as there or not.
    // For example 5 and 7 give shapeID 5->7, but 5 and 0 give hasPropAnimTargetElement
    // true->false, since 0 counts as no target.
    properties.addIfDiffers(one.toInt() && other.toInt() ? compareInt(one.toInt(), other.toInt(), QStringLiteral("shapeID"))
                                                         : compareBool(one.toInt(), other.toInt(), QStringLiteral("hasPropAnimTargetElement")));
    properties.addIfDiffers(compareValues(first, second, propAnimPoints, "propAnimPoints", "hasPropAnimPoints", "pointItem_%1", propPointTime, propPointFormula));
    node.addIfDiffers(properties);
    node.addIfDiffers(compareLists(nodesOf(first), nodesOf(second), "SubNode", "subNodeCount", "subNode"));
    node.addIfDiffers(compareLists(nodesOf(first, propAnimEnhancements), nodesOf(second, propAnimEnhancements), "enhancements", "enhancementCount", "enhancement"));
    return node;
}

/// The sequences and media of a slide; all lists are empty when nothing moves.
struct TimeLine {
    explicit TimeLine(ISlideBase &slide)
    {
        tv_stdptr<ITimingRoot> root;
        tv_stdptr<IKTimeNode> line;
        // The order counts: the root is asked for only when the slide has timing, and used only
        // when it was got. A failure at either step leaves the three lists empty, as on a slide
        // without timing.
        if (!timingBytes(&slide) || FAILED(slide.getTimingRoot(root.put())) || FAILED(root->GetTimeLine(line.put())))
            return;
        for (const auto &node : nodesOf(*line)) {
            QVariant kind;
            node->GetProperty(propAnimNodeType, &kind);
            // The main sequence is opened at once, so main holds its effects. Interactive
            // sequences stay whole, as there may be several and compareTimeLine opens each by
            // itself; what has another kind goes to media.
            if (kind == NodeMainSequence)
                main = nodesOf(*node);
            else
                (kind == NodeInteractiveSequence ? interactive : media).push_back(node);
        }
    }
    bool isEmpty() const { return main.empty() && interactive.empty() && media.empty(); }

    Nodes main, interactive, media;
};

}

/// Most slides are: that shows much sooner than by reading value after value.
static bool moveAlike(ISlideBase &first, ISlideBase &second)
{
    const auto one = timingMarkup(&first), other = timingMarkup(&second);
    return one && other ? *one == *other : !one == !other;
}

/// Colours, sounds and what ends together, which nodes have no number for.
static QString otherValues(ISlideBase &slide)
{
    // Collected in the order of the markup and joined to one text, so that compareTimeLine can
    // report them as a single value. Sounds go in by name, the rest as written markup.
    QStringList all;
    const auto markup = timingMarkup(&slide);
    if (!markup)
        return {};
    markup->visit([&all](const MarkupElement &element) {
        if (element.name == "p:sndTgt")
            all.append(element.value("name"));
        if (element.name == "p:endSync")
            all.append(QString::fromUtf8(element.write()));
        for (const char *end : { "p:by", "p:from", "p:to" }) {
            if (const MarkupElement *color = element.name == "p:animClr" ? element.child(end) : nullptr)
                all.append(QString::fromUtf8(color->write()));
        }
    });
    return all.join(QLatin1Char(' '));
}

// Equal markup ends it before nodes are built. Otherwise the lists of both TimeLines are compared
// one by one, and last the values from otherValues. When just one slide has a time line, only its
// presence is told, under row.missing.
KCmpDiffNode compareTimeLine(ISlideBase &first, ISlideBase &second, const CmpRow<ISlideBase> &row)
{
    if (moveAlike(first, second))
        return {};
    const TimeLine one(first), other(second);
    if (one.isEmpty() || other.isEmpty())
        return compareBool(!one.isEmpty(), !other.isEmpty(), QLatin1String(row.missing));
    KCmpDiffNode node(QLatin1String(row.name));
    node.addIfDiffers(one.main.empty() || other.main.empty()
            ? compareBool(!one.main.empty(), !other.main.empty(), QStringLiteral("hasMainSequence"))
            : compareLists(one.main, other.main, "mainSequence", "effectsCount", "effect"));
    KCmpDiffNode sequences(QStringLiteral("interactiveSeqs"));
    // A differing number of sequences skips the loop and leaves this node without differences, so
    // only interactiveSeqCount is told about them.
    for (size_t i = 0; i < one.interactive.size() && one.interactive.size() == other.interactive.size(); ++i)
        sequences.addIfDiffers(compareLists(nodesOf(*one.interactive[i]), nodesOf(*other.interactive[i]), "sequence", "effectsCount", "effect"));
    node.addIfDiffers(compareInt(int(one.interactive.size()), int(other.interactive.size()), QStringLiteral("interactiveSeqCount")));
    node.addIfDiffers(sequences);
    node.addIfDiffers(compareLists(one.media, other.media, "media", "mediaCount", "medium"));
    node.addIfDiffers(compareWString(otherValues(first), otherValues(second), QStringLiteral("colorsAndSounds")));
    return node;
}

// --------------------------------------------------------------------------------------------------------- texts in parts

namespace {

// Picks the p:bldP entries and leaves out other kinds. The pointers lead into timing, so they hold
// only as long as that markup lives. Without markup or list the result is empty.
std::vector<const MarkupElement *> buildsOf(const MarkupElement *timing)
{
    std::vector<const MarkupElement *> builds;
    const MarkupElement *list = timing ? timing->child("p:bldLst") : nullptr;
    for (size_t i = 0; list && i < list->children.size(); ++i) {
        if (list->children[i].name == "p:bldP")
            builds.push_back(&list->children[i]);
    }
    return builds;
}

// Goes from coarse to fine: whether both have templates, then how many, then each pair by
// position. A difference in one of the first two steps ends it there.
KCmpDiffNode compareAnimTemplates(const MarkupElement &first, const MarkupElement &second)
{
    const MarkupElement *one = first.child("p:tmplLst"), *other = second.child("p:tmplLst");
    if (!one || !other)
        return compareBool(one, other, QStringLiteral("hasAnimTemplates"));
    if (one->children.size() != other->children.size())
        return compareInt(int(one->children.size()), int(other->children.size()), QStringLiteral("itemCount"));
    KCmpDiffNode list;
    for (size_t i = 0; i < one->children.size(); ++i) {
        const MarkupElement &a = one->children[i], &b = other->children[i];
        KCmpDiffNode part(QStringLiteral("animTemplate"));
        part.addIfDiffers(compareInt(int(a.number("lvl")), int(b.number("lvl")), QStringLiteral("buildLevel")));
        if (!(a.children == b.children))
            part.addIfDiffers(compareWString(QString::fromUtf8(a.write()), QString::fromUtf8(b.write()), QStringLiteral("effect")));
        list.addIfDiffers(part);
    }
    return list;
}

}

KCmpDiffNode compareBuildParagraphs(ISlideBase &first, ISlideBase &second, const CmpRow<ISlideBase> &row)
{
    // The position in this list is the number reported as buildType, so its order matters: p is 2.
    // A word that is not listed ends up at 4, one past the last.
    constexpr const char *types[] = { "whole", "allAtOnce", "p", "cust" };
    // The last column is what an absent attribute counts as, so that leaving it out equals writing
    // the default: no bldLvl and a bldLvl of 1 are the same.
    constexpr struct {
        const char *name, *attribute;
        int missing;
    } values[] = { { "shapeID", "spid", 0 }, { "groupID", "grpId", 0 }, { "buildLevel", "bldLvl", 1 }, { "alsoAnimate", "animBg", 0 },
        { "userSetAnimBgd", "autoUpdateAnimBg", 1 }, { "reserve", "rev", 0 }, { "groupExpanded", "uiExpand", 0 } };
    // The builds are part of the same timing markup, so equal markup settles them too.
    if (moveAlike(first, second))
        return {};
    // Both must live until the end of the function, as the lists of builds point into them.
    const auto timing1 = timingMarkup(&first), timing2 = timingMarkup(&second);
    const auto one = buildsOf(timing1.get()), other = buildsOf(timing2.get());
    if (one.empty() || other.empty())
        return compareBool(!one.empty(), !other.empty(), QLatin1String(row.missing));
    KCmpDiffNode all(QLatin1String(row.name));
    all.addIfDiffers(compareInt(int(one.size()), int(other.size()), QStringLiteral("itemCount")));
    for (size_t i = 0; i < one.size() && one.size() == other.size(); ++i) {
        const MarkupElement &a = *one[i], &b = *other[i];
        const auto type = [&](const MarkupElement &build) { return int(std::find(types, std::end(types), build.value("build", QStringLiteral("whole"))) - types); };
        const auto number = [](const MarkupElement &build, const char *attribute, int missing) {
            const QString text = build.value(attribute);
            // Brings the ways of writing a value down to one number: indefinite becomes -1, a flag
            // that is on 1, and a word that toInt can't read 0. So an indefinite advAuto equals a
            // missing one, for which -1 is passed below.
            return text.isEmpty() ? missing : text == QLatin1String("indefinite") ? -1 : build.isOn(attribute) ? 1 : text.toInt();
        };
        KCmpDiffNode build(QStringLiteral("buildParagraph")), attributes(QStringLiteral("attributes"));
        attributes.addIfDiffers(compareInt(type(a), type(b), QStringLiteral("buildType")));
        for (const auto &value : values)
            attributes.addIfDiffers(compareInt(number(a, value.attribute, value.missing), number(b, value.attribute, value.missing), QLatin1String(value.name)));
        // Milliseconds until the next piece comes by itself; without a number it waits.
        const int wait1 = number(a, "advAuto", -1), wait2 = number(b, "advAuto", -1);
        attributes.addIfDiffers(compareInt(wait1 >= 0, wait2 >= 0, QStringLiteral("buildAdvance")));
        // A wait of -1 is raised to 0, so it never appears as a negative time. From -1 to 1500 the
        // report has both buildAdvance 0->1 and a delayTime that goes from 0 to 1.5 seconds; from
        // -1 to 0 only buildAdvance changes.
        attributes.addIfDiffers(compareDouble(std::max(wait1, 0) / 1000., std::max(wait2, 0) / 1000., QStringLiteral("delayTime")));
        build.addIfDiffers(attributes);
        build.addIfDiffers(compareAnimTemplates(a, b));
        all.addIfDiffers(build);
    }
    return all;
}

// ---------------------------------------------------------------------------------------------------------- transitions

namespace {

KCmpDiffNode compareSoundEffect(const KEzuSoundEffect &first, const KEzuSoundEffect &second)
{
    // The name counts only for a sound that plays; with another kind, a leftover name would be
    // told as a difference that nobody hears.
    const auto name = [](const KEzuSoundEffect &sound) { return sound.kind == KEzuSoundEffect::Plays ? sound.name : QString(); };
    KCmpDiffNode node(QStringLiteral("soundEffect"));
    node.addIfDiffers(compareInt(first.kind, second.kind, QStringLiteral("soundType")));
    node.addIfDiffers(compareWString(name(first), name(second), QStringLiteral("name")));
    if (!first.data || !second.data) {
        node.addIfDiffers(compareBool(bool(first.data), bool(second.data), QStringLiteral("hasMediaAtom")));
    } else {
        KCmpDiffNode media(QStringLiteral("mediaAtom"));
        media.addIfDiffers(compareData(first.data, second.data));
        node.addIfDiffers(media);
    }
    return node;
}

}

// Has no early way out through moveAlike, which looks only at the timing markup, while the
// transition is read on its own.
KCmpDiffNode compareTransition(ISlideBase &first, ISlideBase &second, const CmpRow<ISlideBase> &row)
{
    const KEzuSlideTransition one = slideTransition(&first), other = slideTransition(&second);
    // A base that is no ISlide gives null here and counts as not hidden below, so other kinds of
    // slide can be compared too.
    auto *slide1 = dynamic_cast<ISlide *>(&first), *slide2 = dynamic_cast<ISlide *>(&second);
    KCmpDiffNode node(QLatin1String(row.name));
    node.addIfDiffers(compareSoundEffect(one.sound, other.sound));
    node.addIfDiffers(compareInt(one.effect, other.effect, QStringLiteral("type")));
    node.addIfDiffers(compareInt(one.speed, other.speed, QStringLiteral("speed")));
    node.addIfDiffers(compareInt(one.advanceOnClick, other.advanceOnClick, QStringLiteral("onClick")));
    // A negative advanceTime counts as no time set, so going from -1 to 0 is told here as 0->1.
    node.addIfDiffers(compareInt(one.advanceTime >= 0, other.advanceTime >= 0, QStringLiteral("onTime")));
    node.addIfDiffers(compareInt(one.timeToAdvance(), other.timeToAdvance(), QStringLiteral("deplayTime")));
    node.addIfDiffers(compareInt(slide1 && slide1->isHidden(), slide2 && slide2->isHidden(), QStringLiteral("hidden")));
    node.addIfDiffers(compareInt(one.sound.loops, other.sound.loops, QStringLiteral("loopSound")));
    node.addIfDiffers(compareInt(one.length(), other.length(), QStringLiteral("duration")));
    return node;
}
