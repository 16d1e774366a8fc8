// What a slide plays: its time line node by node, how texts are taken apart, and its transition.
#include "vyn/io/compare/comparers.h"

#include "vyn/animation/model/node_properties.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/model/animation/timing_root.h"
#include "vyn/model/slides/slide_base.h"

using zbase::tv_stdptr;

namespace {

constexpr int FirstText = 100, FirstObject = 200;

QVariant valueOf(IKTimeNode &node, int id)
{
    QVariant value;
    node.GetProperty(id, &value);
    return value;
}

int countOf(IKTimeNode &node, int list = 0)
{
    int count = 0;
    node.GetChildCount(&count, list);
    return count;
}

tv_stdptr<IKTimeNode> childOf(IKTimeNode &node, int index, int list = 0)
{
    tv_stdptr<IKTimeNode> child;
    node.GetChild(child.put(), index, list);
    return child;
}

QString has(const char *name)
{
    return QLatin1String("has") + QLatin1String(name);
}

KCmpDiffNode compareMembers(IKTimeNode &first, IKTimeNode &second, const char *count, const char *item, const QString &name);

/// Points are numbered in the report: they move an object along its way.
KCmpDiffNode comparePoints(IKTimeNode &first, IKTimeNode &second)
{
    KCmpDiffNode points(QStringLiteral("propAnimPoints"));
    const int count = countOf(first, propAnimPoints);
    points.addIfDiffers(compareInt(count, countOf(second, propAnimPoints), QStringLiteral("itemCount")));
    for (int i = 0; i < count && !points.differs; ++i) {
        const auto one = childOf(first, i, propAnimPoints), other = childOf(second, i, propAnimPoints);
        if (!one || !other)
            continue;
        KCmpDiffNode point(QStringLiteral("pointItem_%1").arg(i + 1));
        point.addIfDiffers(compareWString(valueOf(*one, propPointFormula).toString(), valueOf(*other, propPointFormula).toString(), QStringLiteral("formulas")));
        point.addIfDiffers(compareWString(valueOf(*one, propPointValue).toString(), valueOf(*other, propPointValue).toString(), QStringLiteral("value")));
        point.addIfDiffers(compareDouble(valueOf(*one, propPointTime).toDouble(), valueOf(*other, propPointTime).toDouble(), QStringLiteral("time")));
        points.addIfDiffers(point);
    }
    return points;
}

KCmpDiffNode compareProperties(IKTimeNode &first, IKTimeNode &second)
{
    KCmpDiffNode node(QStringLiteral("properties"));
    for (const NodeProperty &property : nodeProperties()) {
        const QVariant one = valueOf(first, property.id), other = valueOf(second, property.id);
        if (property.id < FirstText)
            node.addIfDiffers(compareInt(one.toInt(), other.toInt(), QLatin1String(property.name)));
        else if (property.id < FirstObject)
            node.addIfDiffers(compareWString(one.toString(), other.toString(), QLatin1String(property.name)));
    }
    node.addIfDiffers(compareInt(valueOf(first, propAnimTargetElement).toInt(), valueOf(second, propAnimTargetElement).toInt(), QStringLiteral("shapeID")));
    static constexpr std::pair<int, const char *> conditions[] = { { propAnimBegin, "propAnimBegin" }, { propAnimEnd, "propAnimEnd" },
        { propAnimPrev, "propAnimPrev" }, { propAnimNext, "propAnimNext" } };
    for (const auto &[list, name] : conditions) {
        const int one = countOf(first, list), other = countOf(second, list);
        if (!one != !other) {
            node.addIfDiffers(makeBoolDiff(one, other, has(name)));
            continue;
        }
        KCmpDiffNode times(QString::fromLatin1(name));
        times.addIfDiffers(compareInt(one, other, QStringLiteral("triggerTimeCount")));
        node.addIfDiffers(times);
    }
    node.addIfDiffers(comparePoints(first, second));
    return node;
}

KCmpDiffNode compareNode(IKTimeNode &first, IKTimeNode &second, const QString &name)
{
    KCmpDiffNode node(name);
    node.addIfDiffers(compareProperties(first, second));
    node.addIfDiffers(compareMembers(first, second, "subNodeCount", "subNode", QStringLiteral("SubNode")));
    return node;
}

KCmpDiffNode compareMembers(IKTimeNode &first, IKTimeNode &second, const char *count, const char *item, const QString &name)
{
    KCmpDiffNode all(name);
    const int members = countOf(first);
    all.addIfDiffers(compareInt(members, countOf(second), QLatin1String(count)));
    for (int i = 0, pairs = all.differs ? 0 : members; i < pairs; ++i) {
        const auto one = childOf(first, i), other = childOf(second, i);
        if (one && other)
            all.addIfDiffers(compareNode(*one, *other, QLatin1String(item)));
    }
    return all;
}

/// The slide's own sequence, those that a click on a shape begins, and media.
struct Parts {
    tv_stdptr<IKTimeNode> main;
    std::vector<tv_stdptr<IKTimeNode>> interactive, media;

    explicit Parts(IKTimeNode &line)
    {
        for (int i = 0, count = countOf(line); i < count; ++i) {
            const auto child = childOf(line, i);
            const int kind = child ? valueOf(*child, propAnimNodeType).toInt() : 0;
            if (kind == NodeMainSequence)
                main = child;
            else if (child)
                (kind == NodeInteractiveSequence ? interactive : media).push_back(child);
        }
    }
};

KCmpDiffNode compareTimeLines(IKTimeNode &first, IKTimeNode &second, const QString &name)
{
    const Parts one(first), other(second);
    KCmpDiffNode line(name);
    if (!one.main != !other.main)
        line.addIfDiffers(makeBoolDiff(one.main.get(), other.main.get(), QStringLiteral("hasMainSequence")));
    else if (one.main)
        line.addIfDiffers(compareMembers(*one.main, *other.main, "effectsCount", "effect", QStringLiteral("mainSequence")));
    const auto compareLists = [&line](const auto &a, const auto &b, const char *count, const char *list, auto &&compare) {
        KCmpDiffNode all(QString::fromLatin1(list));
        const KCmpDiffNode counts = compareInt(int(a.size()), int(b.size()), QLatin1String(count));
        line.addIfDiffers(counts);
        for (size_t i = 0; i < a.size() && !counts.differs; ++i)
            all.addIfDiffers(compare(*a[i], *b[i]));
        line.addIfDiffers(all);
    };
    compareLists(one.interactive, other.interactive, "interactiveSeqCount", "interactiveSeqs", [](IKTimeNode &a, IKTimeNode &b) {
        return compareMembers(a, b, "effectsCount", "effect", QStringLiteral("sequence"));
    });
    compareLists(one.media, other.media, "mediaCount", "media", [](IKTimeNode &a, IKTimeNode &b) { return compareNode(a, b, QStringLiteral("medium")); });
    return line;
}

std::vector<MarkupElement> buildsOf(ISlideBase *slide)
{
    const MarkupElement all = SlideTiming(slide).markup();
    const MarkupElement *list = all.find("p:bldLst");
    return list ? list->children : std::vector<MarkupElement>();
}

KCmpDiffNode compareBuilds(ISlideBase &first, ISlideBase &second)
{
    const std::vector<MarkupElement> one = buildsOf(&first), other = buildsOf(&second);
    KCmpDiffNode builds(QStringLiteral("buildParagraphs"));
    builds.addIfDiffers(compareInt(int(one.size()), int(other.size()), QStringLiteral("itemCount")));
    static constexpr std::pair<const char *, const char *> values[] = { { "spid", "shapeID" }, { "grpId", "groupID" }, { "build", "buildType" },
        { "bldLvl", "buildLevel" }, { "animBg", "alsoAnimate" }, { "advAuto", "delayTime" }, { "rev", "reserve" }, { "uiExpand", "groupExpanded" } };
    for (size_t i = 0; i < one.size() && one.size() == other.size(); ++i) {
        KCmpDiffNode build(QStringLiteral("buildParagraph")), attributes(QStringLiteral("attributes"));
        for (const auto &[attribute, name] : values)
            attributes.addIfDiffers(compareWString(one[i].value(attribute), other[i].value(attribute), QLatin1String(name)));
        build.addIfDiffers(attributes);
        const MarkupElement *templates1 = one[i].find("p:tmplLst"), *templates2 = other[i].find("p:tmplLst");
        build.addIfDiffers(compareInt(templates1 ? int(templates1->children.size()) : 0, templates2 ? int(templates2->children.size()) : 0, QStringLiteral("animTemplateCount")));
        builds.addIfDiffers(build);
    }
    return builds;
}

KCmpDiffNode compareTransitions(ISlideBase &first, ISlideBase &second)
{
    const SlideTransition one = slideTransition(&first), other = slideTransition(&second);
    KCmpDiffNode transition(QStringLiteral("transition")), sound(QStringLiteral("soundEffect"));
    sound.addIfDiffers(compareInt(one.sound.kind, other.sound.kind, QStringLiteral("soundType")));
    sound.addIfDiffers(compareWString(one.sound.name, other.sound.name, QStringLiteral("name")));
    const auto size = [](const SlideSound &own) { return own.data ? int(own.data->read().size()) : 0; };
    sound.addIfDiffers(compareInt(size(one.sound), size(other.sound), QStringLiteral("mediaAtom")));
    transition.addIfDiffers(sound);
    const std::pair<int SlideTransition::*, const char *> numbers[] = { { &SlideTransition::effect, "type" }, { &SlideTransition::speed, "speed" },
        { &SlideTransition::duration, "duration" }, { &SlideTransition::advanceTime, "onTime" } };
    for (const auto &[member, name] : numbers)
        transition.addIfDiffers(compareInt(one.*member, other.*member, QLatin1String(name)));
    transition.addIfDiffers(compareInt(one.advanceOnClick, other.advanceOnClick, QStringLiteral("onClick")));
    transition.addIfDiffers(compareInt(one.timeToAdvance(), other.timeToAdvance(), QStringLiteral("deplayTime")));
    transition.addIfDiffers(compareInt(one.sound.loops, other.sound.loops, QStringLiteral("loopSound")));
    return transition;
}

}

KCmpDiffNode compareAnimations(ISlideBase &first, ISlideBase &second)
{
    KCmpDiffNode all;
    tv_stdptr<ITimingRoot> roots[2];
    tv_stdptr<IKTimeNode> lines[2];
    ISlideBase *const pages[] = { &first, &second };
    for (int i = 0; i < 2; ++i) {
        if (SUCCEEDED(pages[i]->getTimingRoot(roots[i].put())) && roots[i])
            roots[i]->GetTimeLine(lines[i].put());
    }
    if (!lines[0] != !lines[1])
        all.addIfDiffers(makeBoolDiff(lines[0].get(), lines[1].get(), QStringLiteral("hasTimeLine")));
    else if (lines[0])
        all.addIfDiffers(compareTimeLines(*lines[0], *lines[1], QStringLiteral("timeLine")));
    all.addIfDiffers(compareBuilds(first, second));
    all.addIfDiffers(compareTransitions(first, second));
    return all;
}
