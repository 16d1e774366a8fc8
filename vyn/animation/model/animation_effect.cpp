/*
 * Reads and writes the markup of one slide animation through typed getters and setters. Getters
 * look things up in the element tree and setters change it in place, so markup that no method
 * knows stays as it is. Copies of an effect share the tree until one of them asks for write
 * access; the non-const markup() then gives it a tree of its own and drops the cached shape id and
 * path. Timing sits on the main p:cTn, which the constructor guarantees, and on the behaviours in
 * its p:childTnLst, while after effects live apart in p:subTnLst.
 */
#include "vyn/animation/model/animation_effect.h"

#include "core/base/file_units.h"
#include "core/drawing/angle.h"
#include "vyn/animation/presets/presets.h"

#include <QtMath>

#include <algorithm>
#include <cmath>

namespace {

constexpr double Thousand = 1000; ///< how they count repetitions

// In the order of KEzuEffect::Kind, which starts at 1: kind() adds 1 to the index, so "path" at
// index 3 becomes MotionPath, 4.
constexpr const char *kKinds[] = { "entr", "exit", "emph", "path", "verb", "mediacall" };
// In the order of KEzuEffect::Start. start() and setStart() convert with OnClick as the offset, so
// entries and enumerators have to change together.
constexpr const char *kStarts[] = { "clickEffect", "withEffect", "afterEffect" };
// The index is the value of KEzuEffect::TextUnit, without an offset.
constexpr const char *kUnits[] = { "el", "lt", "wd" };

// Compares exactly, with case. An unknown name gives -1, which kind() turns into 0, while start()
// and textUnit() fall back to their first value.
template <size_t N> int indexOf(const char *const (&names)[N], const QString &name)
{
    for (size_t i = 0; i < N; ++i) {
        if (name == QLatin1String(names[i]))
            return int(i);
    }
    return -1;
}

// Halves go up: 2.5 becomes 3, and -2.5 becomes -2. It goes by way of an integer because
// QString::number() would write a double such as 1500000 as "1.5e+06".
QString numberOf(double value) { return QString::number(qint64(std::floor(value + 0.5))); }

MarkupElement *conditionOf(MarkupElement &time)
{
    MarkupElement *list = time.child("p:stCondLst");
    return list ? list->child("p:cond") : nullptr;
}

// No condition means no delay, and a negative one counts as 0. The cast is there because
// conditionOf() takes a mutable element; nothing is written.
double delayOf(const MarkupElement &time)
{
    const MarkupElement *condition = conditionOf(const_cast<MarkupElement &>(time));
    return condition ? qMax(0.0, condition->number("delay")) : 0;
}

// True implies that the behaviour has a time node. afterEffect() relies on that when it uses
// timeOfBehaviour() without a check.
bool isAfterEffect(const MarkupElement &behaviour)
{
    const MarkupElement *time = timeOfBehaviour(const_cast<MarkupElement &>(behaviour));
    return time && time->isOn("afterEffect");
}

/// All elements that name what the effect moves; not those of conditions.
template <class Element, class Visit> void visitTargets(Element &element, Visit &&visit)
{
    // A template over Element, so that setTarget() can write through it and setAfterEffect() can
    // read a const tree with the same walk. The visitor may replace the children of the p:spTgt
    // that it gets, since the walk doesn't enter p:tgtEl.
    auto *target = element.name == "p:cBhvr" || element.name == "p:cMediaNode" ? element.child("p:tgtEl") : nullptr;
    if (auto *shape = target ? target->child("p:spTgt") : nullptr)
        visit(*shape);
    for (auto &inner : element.children) {
        if (inner.name != "p:tgtEl") // what is named holds no others, though files may say so
            visitTargets(inner, visit);
    }
}

// Outlives all effects, because the const behaviours() returns a reference to it when there is no
// list.
const std::vector<MarkupElement> kNothing;

}

MarkupElement &partOfTimeNode(MarkupElement &time, const char *name)
{
    if (MarkupElement *found = time.child(name))
        return *found;
    // The place in this list is the rank of a part. A name that isn't here ranks behind the last
    // one, so known parts are put before it.
    static constexpr const char *order[]
        = { "p:stCondLst", "p:endCondLst", "p:endSync", "p:iterate", "p:childTnLst", "p:subTnLst", "p:extLst" };
    const auto rank = [](const QByteArray &part) {
        return std::find_if(std::begin(order), std::end(order), [&](const char *own) { return part == own; }) - std::begin(order);
    };
    // The new part goes before the first one of a higher rank. With p:stCondLst (0) and
    // p:childTnLst (4) there, p:iterate (3) lands between them; without a higher one it goes to
    // the end.
    const auto place = std::find_if(time.children.begin(), time.children.end(),
        [&](const MarkupElement &part) { return rank(part.name) > rank(name); });
    // Inserting may move the siblings, so pointers to other parts of this time node have to be
    // fetched again afterwards.
    return *time.children.insert(place, MarkupElement { name });
}

// Media nodes and ordinary behaviours keep their time node one level down, containers have it as a
// direct child. Once one of the two wrappers is found its answer counts, even when it is null.
MarkupElement *timeOfBehaviour(MarkupElement &behaviour)
{
    for (const char *common : { "p:cMediaNode", "p:cBhvr" }) {
        if (MarkupElement *found = behaviour.child(common))
            return found->child("p:cTn");
    }
    return behaviour.child("p:cTn");
}

KEzuEffect::KEzuEffect(MarkupElement markup)
    : m_markup(std::make_shared<MarkupElement>(std::move(markup)))
{
    // Both versions of time() dereference this child without a check, so it has to exist from the
    // start.
    if (!m_markup->child("p:cTn"))
        m_markup->add({ "p:cTn" });
}

// The gate for all changes. It copies the tree if others hold it too, and forgets the cached
// values even if the caller then changes nothing. Don't keep the reference while the effect is
// copied: writing through it afterwards would change the copy as well.
MarkupElement &KEzuEffect::markup()
{
    m_shape = 0;
    m_path.reset();
    if (m_markup.use_count() > 1)
        m_markup = std::make_shared<MarkupElement>(*m_markup);
    return *m_markup;
}

// Goes through the non-const markup(), so merely reading by way of this overload already separates
// the effect from its copies.
MarkupElement &KEzuEffect::time()
{
    return *markup().child("p:cTn");
}

const MarkupElement &KEzuEffect::time() const
{
    return *markup().child("p:cTn");
}

MarkupElement &KEzuEffect::part(const char *name)
{
    return partOfTimeNode(time(), name);
}

const std::vector<MarkupElement> &KEzuEffect::behaviours() const
{
    const MarkupElement *list = time().child("p:childTnLst");
    return list ? list->children : kNothing;
}

// Makes an empty p:childTnLst when there is none, unlike the const overload. Use std::as_const()
// for a mere question.
std::vector<MarkupElement> &KEzuEffect::behaviours()
{
    return part("p:childTnLst").children;
}

const MarkupElement *KEzuEffect::findBehaviour(int id) const
{
    for (const MarkupElement &behaviour : behaviours()) {
        const MarkupElement *inner = timeOfBehaviour(const_cast<MarkupElement &>(behaviour));
        if (inner && int(inner->number("id")) == id)
            return &behaviour;
    }
    return nullptr;
}

// The tree has to be separated first: the const search then runs in this effect's own tree, and
// only therefore may the cast take the const away from what it finds.
MarkupElement *KEzuEffect::findBehaviour(int id)
{
    markup(); // no longer shared with copies
    return const_cast<MarkupElement *>(std::as_const(*this).findBehaviour(id));
}

int KEzuEffect::id() const
{
    return int(time().number("id"));
}

/// Also some that call themselves entrances: people wouldn't expect that their words go.
static bool hidesShape(const MarkupElement &behaviour)
{
    // Such a behaviour sets a property to the text "hidden". The search goes down through nested
    // behaviours too, as containers may hold the p:set.
    const MarkupElement *value = behaviour.name == "p:set" ? behaviour.find("p:strVal") : nullptr;
    return (value && value->is("val", "hidden")) || std::any_of(behaviour.children.begin(), behaviour.children.end(), hidesShape);
}

// A class that isn't known gives 0, which is no Kind. An after effect that hides the shape doesn't
// make an entrance an exit, since it stands in p:subTnLst and behaviours() doesn't contain it.
int KEzuEffect::kind() const
{
    const int named = indexOf(kKinds, time().value("presetClass")) + 1;
    return named == Entrance && std::any_of(behaviours().begin(), behaviours().end(), hidesShape) ? Exit : named;
}

int KEzuEffect::preset() const
{
    return int(time().number("presetID"));
}

int KEzuEffect::variant() const
{
    return int(time().number("presetSubtype"));
}

// ---- What it moves ----

/// What the first behaviour moves. Whoever edits a text asks for it thousands of times.
static const MarkupElement *findTarget(const MarkupElement &element)
{
    if (element.name == "p:cBhvr" || element.name == "p:cMediaNode") {
        const MarkupElement *target = element.child("p:tgtEl"), *shape = target ? target->child("p:spTgt") : nullptr;
        // An id of 0 counts as no target, and the search goes on behind it.
        if (shape && unsigned(shape->number("spid")))
            return shape;
    }
    for (const MarkupElement &inner : element.children) {
        if (const MarkupElement *found = findTarget(inner))
            return found;
    }
    return nullptr;
}

EffectTarget KEzuEffect::target() const
{
    EffectTarget target;
    const MarkupElement *element = findTarget(markup());
    if (!element)
        return target;
    target.shape = unsigned(element->number("spid"));
    target.isBackground = element->child("p:bg");
    if (const MarkupElement *graphic = element->child("p:graphicEl"))
        target.graphic = *graphic;
    if (const MarkupElement *range = element->find("p:pRg")) {
        target.firstParagraph = int(range->number("st"));
        // A range that ends before it starts shrinks to its first paragraph: 3 to 1 is read as 3
        // to 3. Without p:pRg both stay -1, which means the whole text.
        target.lastParagraph = qMax(target.firstParagraph, int(range->number("end")));
    }
    return target;
}

unsigned KEzuEffect::shape() const
{
    // 0 stands for "not asked yet", so an effect without a target is searched again each time.
    const MarkupElement *element = m_shape ? nullptr : findTarget(markup());
    if (element)
        m_shape = unsigned(element->number("spid"));
    return m_shape;
}

void KEzuEffect::setTarget(const EffectTarget &target)
{
    const EffectTarget former = this->target();
    // The content of p:spTgt is replaced only when another part of the shape is meant. With a new
    // shape id alone, whatever else stands in it is kept.
    const bool isOtherPart = former.firstParagraph != target.firstParagraph || former.lastParagraph != target.lastParagraph
        || former.isBackground != target.isBackground || !(former.graphic == target.graphic);
    visitTargets(markup(), [&](MarkupElement &element) {
        element.set("spid", target.shape);
        if (!isOtherPart)
            return;
        // A diagram or chart part wins over the background, and that over paragraphs. For the
        // whole shape the element stays empty. Paragraph 2 alone becomes p:txEl with a p:pRg from
        // 2 to 2.
        element.children.clear();
        if (!target.graphic.name.isEmpty())
            element.add(target.graphic);
        else if (target.isBackground)
            element.add({ "p:bg" });
        else if (!target.isWhole())
            element.add({ "p:txEl" }).add({ "p:pRg" }).set("st", target.firstParagraph).set("end", target.lastParagraph);
    });
}

int KEzuEffect::group() const
{
    return int(time().number("grpId", -1));
}

void KEzuEffect::setGroup(int group)
{
    time().set("grpId", group < 0 ? QString() : QString::number(group));
}

// ---- When ----

KEzuEffect::Start KEzuEffect::start() const
{
    // An unknown node type has index -1, is raised to 0 and so counts as OnClick. "afterEffect"
    // has index 2 and gives AfterPrevious, 3.
    return Start(qMax(0, indexOf(kStarts, time().value("nodeType"))) + OnClick);
}

void KEzuEffect::setStart(Start start)
{
    time().set("nodeType", kStarts[qBound<int>(OnClick, start, AfterPrevious) - OnClick]);
}

double KEzuEffect::delay() const
{
    return delayOf(time());
}

static void setDelayOf(MarkupElement &time, double delay)
{
    // Changes the first condition and leaves others in the list alone; list and condition are made
    // when they are missing.
    MarkupElement &list = partOfTimeNode(time, "p:stCondLst");
    MarkupElement *condition = list.child("p:cond");
    (condition ? *condition : list.add({ "p:cond" })).set("delay", numberOf(delay));
}

void KEzuEffect::setDelay(double delay)
{
    setDelayOf(time(), qMax(0.0, delay));
}

/// Some presets count the way back, or a rest behind what they do.
static double lengthened(const KEzuEffect &effect)
{
    const EffectCatalogueEntry *preset = presetOf(effect);
    return preset ? preset->times : 1;
}

double KEzuEffect::duration() const
{
    // setDuration() divides by the same factor. With a factor of 2, an own duration of 500 is
    // reported as 1000, and setting 1000 writes 500 again.
    return ownDuration() * lengthened(*this);
}

double KEzuEffect::ownDuration() const
{
    // A positive duration on the effect itself decides. Otherwise it is the latest end among the
    // behaviours: one of 500 and one of 1 that is delayed by 499 both end at 500.
    const double own = time().number("dur", -1);
    if (own > 0)
        return own;
    double longest = 0;
    for (const MarkupElement &behaviour : behaviours()) {
        if (const MarkupElement *inner = timeOfBehaviour(const_cast<MarkupElement &>(behaviour)))
            longest = qMax(longest, qMax(0.0, inner->number("dur")) + delayOf(*inner));
    }
    return longest;
}

void KEzuEffect::setDuration(double duration)
{
    // The effect gets an end of its own, so the next click must no longer be what ends it.
    if (lastsOn())
        setEndsWithNextClick(false);
    duration = qMax(1.0, duration / lengthened(std::as_const(*this)));
    // Asked by way of std::as_const() so that no empty p:childTnLst comes into being.
    if (time().number("dur", -1) > 0 || std::as_const(*this).behaviours().empty()) {
        time().set("dur", numberOf(duration));
        return;
    }
    // At least 1, as it is a divisor.
    const double old = qMax(1.0, ownDuration()), ratio = duration / old;
    std::vector<MarkupElement *> times;
    for (MarkupElement &behaviour : behaviours()) {
        if (MarkupElement *inner = timeOfBehaviour(behaviour))
            times.push_back(inner);
    }
    // Steps of 1 ms or less switch something rather than run, so they keep their length while the
    // others are stretched. If all are like that and none is delayed, they get the duration after
    // all, or it would be stored nowhere.
    const auto isInstant = [](const MarkupElement *inner) { return inner->number("dur") <= 1; };
    const bool areInstant = std::all_of(times.begin(), times.end(), isInstant);
    const bool areDelayed = std::any_of(times.begin(), times.end(), [](const MarkupElement *inner) { return delayOf(*inner) > 0; });
    for (MarkupElement *inner : times) {
        const double delay = delayOf(*inner), length = inner->number("dur");
        // Without delays each running behaviour gets the full duration; with delays lengths keep
        // their proportions. From 1000 to 2000, a part of 500 behind a delay of 500 becomes 1000
        // behind 1000, and a switch at 999 goes to 1999, not to 1998.
        if (!isInstant(inner) || (areInstant && !areDelayed))
            inner->set("dur", numberOf(areDelayed ? length * ratio : duration));
        // What ends an effect stays in its last moment.
        if (delay > 0)
            setDelayOf(*inner, isInstant(inner) && delay + 1 >= old ? duration - 1 : delay * ratio);
    }
}

bool KEzuEffect::lastsOn() const
{
    const auto isEndless = [](const MarkupElement &behaviour) {
        const MarkupElement *inner = timeOfBehaviour(const_cast<MarkupElement &>(behaviour));
        return inner && inner->is("dur", "indefinite");
    };
    // The check for an empty list is needed because std::all_of() is true for one.
    return !behaviours().empty() && std::all_of(behaviours().begin(), behaviours().end(), isEndless);
}

static bool isNextClick(const MarkupElement &condition) { return condition.is("evt", "onNext") || condition.is("evt", "onClick"); }

bool KEzuEffect::endsWithNextClick() const
{
    const MarkupElement *ends = time().child("p:endCondLst");
    return ends && std::any_of(ends->children.begin(), ends->children.end(), isNextClick);
}

// Shared by setLastsOn(), setRepeatCount() and setDuration(), so the later call decides. Former
// next-click conditions go first, which avoids doubles; other end conditions stay.
void KEzuEffect::setEndsWithNextClick(bool on)
{
    if (MarkupElement *ends = time().child("p:endCondLst")) {
        ends->children.erase(std::remove_if(ends->children.begin(), ends->children.end(), isNextClick), ends->children.end());
        if (ends->children.empty())
            time().removeChildren("p:endCondLst");
    }
    if (!on)
        return;
    MarkupElement &condition = part("p:endCondLst").add({ "p:cond" });
    condition.set("evt", "onNext").set("delay", 0);
    condition.add({ "p:tgtEl" }).add({ "p:sldTgt" });
}

void KEzuEffect::setLastsOn(bool untilNextClick)
{
    setEndsWithNextClick(untilNextClick);
    for (MarkupElement &behaviour : behaviours()) {
        if (MarkupElement *inner = timeOfBehaviour(behaviour))
            inner->set("dur", "indefinite");
    }
}

double KEzuEffect::repeatCount() const
{
    // The file counts in thousandths: "3000" is three times, and no attribute is once. An endless
    // effect is told apart by its end condition.
    if (!time().is("repeatCount", "indefinite"))
        return time().number("repeatCount", Thousand) / Thousand;
    return endsWithNextClick() ? UntilNextClick : UntilSlideEnds;
}

void KEzuEffect::setRepeatCount(double count)
{
    setEndsWithNextClick(int(count) == UntilNextClick);
    // Negative counts, both values of Repeats, become "indefinite". 1 is handed on as a null
    // string, being what a missing attribute means, and 2.5 becomes "2500".
    time().set("repeatCount", count < 0 ? QStringLiteral("indefinite") : count == 1 ? QString() : numberOf(count * Thousand));
}

bool KEzuEffect::turnsBack() const
{
    return time().isOn("autoRev");
}

void KEzuEffect::setTurnsBack(bool on)
{
    time().set("autoRev", on ? QStringLiteral("1") : QString());
}

bool KEzuEffect::rewinds() const
{
    return time().is("fill", "remove");
}

void KEzuEffect::setRewinds(bool on)
{
    time().set("fill", on ? "remove" : "hold");
}

static QString partText(double part)
{
    // Values above 1 are cut to the whole; 0 and less give a null string.
    return part > 0 ? numberOf(qMin(part, 1.0) * PartsPerWhole) : QString();
}

double KEzuEffect::acceleration() const
{
    return time().number("accel") / PartsPerWhole;
}

double KEzuEffect::deceleration() const
{
    return time().number("decel") / PartsPerWhole;
}

void KEzuEffect::setAcceleration(double part)
{
    time().set("accel", partText(part));
}

void KEzuEffect::setDeceleration(double part)
{
    time().set("decel", partText(part));
}

// ---- What follows ----

KEzuEffect::AfterEffect KEzuEffect::afterEffect() const
{
    const MarkupElement *list = time().child("p:subTnLst");
    for (const MarkupElement &behaviour : list ? list->children : kNothing) {
        if (!isAfterEffect(behaviour))
            continue;
        // The first behaviour marked as an after effect decides. Other entries of p:subTnLst are
        // passed over, and setAfterEffect() keeps them too.
        if (behaviour.name == "p:animClr")
            return Dims;
        return timeOfBehaviour(const_cast<MarkupElement &>(behaviour))->is("masterRel", "nextClick") ? HidesOnNextClick : Hides;
    }
    return Stays;
}

void KEzuEffect::setAfterEffect(AfterEffect after, const MarkupElement &color)
{
    if (MarkupElement *list = time().child("p:subTnLst")) {
        auto &all = list->children;
        all.erase(std::remove_if(all.begin(), all.end(), isAfterEffect), all.end());
        if (all.empty())
            time().removeChildren("p:subTnLst");
    }
    if (after == Stays)
        return;
    const bool dims = after == Dims;
    MarkupElement behaviour { dims ? "p:animClr" : "p:set" };
    if (dims)
        behaviour.set("clrSpc", "rgb").set("dir", "cw");
    // Adding a child may move those added before. So inner is finished before the target is added,
    // and common before p:to.
    MarkupElement &common = behaviour.add({ "p:cBhvr" });
    if (dims)
        common.set("override", "childStyle");
    MarkupElement &inner = common.add({ "p:cTn" });
    inner.set("dur", 1).set("fill", "hold").set("display", 0).set("masterRel", after == Hides ? "sameClick" : "nextClick").set("afterEffect", 1);
    // Hiding at once waits for the end of the effect's own time node, which it names by the id
    // that the effect has at this moment.
    if (after == Hides) {
        MarkupElement &condition = inner.add({ "p:stCondLst" }).add({ "p:cond" });
        condition.set("evt", "end").set("delay", 0);
        condition.add({ "p:tn" }).set("val", id());
    }
    MarkupElement &place = common.add({ "p:tgtEl" }).add({ "p:spTgt" });
    // Takes over the first target complete with its paragraphs or part, so that the after effect
    // concerns the same thing as the effect.
    visitTargets(std::as_const(*this).markup(), [&](const MarkupElement &element) {
        if (place.attributes.empty())
            place = element;
    });
    common.add({ "p:attrNameLst" }).add({ "p:attrName" }).text = QLatin1String(dims ? "ppt_c" : "style.visibility");
    MarkupElement &value = behaviour.add({ "p:to" });
    if (!dims)
        value.add({ "p:strVal" }).set("val", "hidden");
    else if (!color.name.isEmpty())
        value.add(color);
    else
        value.add({ "a:schemeClr" }).set("val", "bg2");
    part("p:subTnLst").add(std::move(behaviour));
}

MarkupElement KEzuEffect::dimColor() const
{
    const MarkupElement *list = time().child("p:subTnLst");
    for (const MarkupElement &behaviour : list ? list->children : kNothing) {
        const MarkupElement *value = behaviour.name == "p:animClr" && isAfterEffect(behaviour) ? behaviour.child("p:to") : nullptr;
        if (value && !value->children.empty())
            return value->children.front();
    }
    return {};
}

// ---- Text ----

KEzuEffect::TextUnit KEzuEffect::textUnit() const
{
    const MarkupElement *iterate = time().child("p:iterate");
    return iterate ? TextUnit(qMax(0, indexOf(kUnits, iterate->value("type")))) : AllAtOnce;
}

void KEzuEffect::setTextUnit(TextUnit unit, double interval)
{
    if (unit == AllAtOnce) {
        time().removeChildren("p:iterate");
        return;
    }
    MarkupElement &iterate = part("p:iterate");
    iterate.set("type", kUnits[unit]);
    // Removes the former interval, of whichever sort, but leaves attributes such as "backwards" on
    // the element.
    iterate.children.clear();
    iterate.add({ "p:tmPct" }).set("val", numberOf(qMax(0.0, interval) * PartsPerWhole));
}

void KEzuEffect::setTextDelay(TextUnit unit, double delay)
{
    // Makes the element, or removes it for AllAtOnce, in which case there is nothing left to
    // change.
    setTextUnit(unit);
    if (MarkupElement *iterate = time().child("p:iterate")) {
        iterate->children.clear();
        iterate->add({ "p:tmAbs" }).set("val", numberOf(qMax(0.0, delay)));
    }
}

double KEzuEffect::textInterval() const
{
    const MarkupElement *iterate = time().child("p:iterate");
    if (!iterate)
        return 0;
    if (const MarkupElement *part = iterate->child("p:tmPct"))
        return part->number("val") / PartsPerWhole;
    const MarkupElement *absolute = iterate->child("p:tmAbs");
    // Milliseconds become a part of the duration: 50 of 500 give 0.1.
    return absolute ? absolute->number("val") / qMax(1.0, duration()) : 0;
}

void KEzuEffect::setTextRunsBackwards(bool on)
{
    // Has an effect only after a text unit was set, as AllAtOnce has no such element.
    if (MarkupElement *iterate = time().child("p:iterate"))
        iterate->set("backwards", on ? QStringLiteral("1") : QString());
}

// ---- Paths ----


/// Behaviours with a negative speed go from the end to the begin.
static bool runsBackwards(const MarkupElement &motion)
{
    const MarkupElement *time = motion.find("p:cTn");
    return time && time->value("spd").startsWith(QLatin1Char('-'));
}

static TurnedPath pathIn(const MarkupElement &effect)
{
    const MarkupElement *motion = effect.find("p:animMotion");
    if (!motion)
        return {};
    const QPainterPath way = motionPathOf(motion->value("path"));
    // Turned round here, so that callers get the way as the shape goes it; setTurnedPath() turns
    // it back before writing.
    TurnedPath path = TurnedPath::of(runsBackwards(*motion) ? way.toReversed() : way);
    path.pointTypes = motion->value("ptsTypes");
    const double angle = std::fmod(motion->number("rAng") / drawing::Angle::PerDegree, 360);
    // std::fmod() keeps the sign, so -90 comes out as 270 and the result lies from 0 up to 360.
    path.rotation = angle < 0 ? angle + 360 : angle;
    const MarkupElement *centre = motion->child("p:rCtr");
    // The file gives the centre as an offset from the first point of the way, which is why an
    // empty way can't have one.
    if (path.rotation != 0 && centre && !way.isEmpty())
        path.centre = QPointF(path.way.elementAt(0)) + QPointF(centre->number("x"), centre->number("y")) / PartsPerWhole;
    return path;
}

TurnedPath KEzuEffect::turnedPath() const
{
    if (!m_path)
        m_path = std::make_shared<const TurnedPath>(pathIn(markup()));
    return *m_path;
}

void KEzuEffect::setTurnedPath(const TurnedPath &path)
{
    MarkupElement *motion = markup().find("p:animMotion");
    if (!motion)
        return;
    motion->set("path", textOfMotionPath(runsBackwards(*motion) ? path.way.toReversed() : path.way));
    motion->set("ptsTypes", path.pointTypes);
    // What the file said about a rotation goes first, so an unturned path leaves neither attribute
    // nor centre behind.
    motion->removeChildren("p:rCtr");
    motion->unset("rAng");
    if (path.rotation == 0 || path.way.isEmpty())
        return;
    motion->set("rAng", qRound(path.rotation * drawing::Angle::PerDegree));
    const QPointF centre = (path.centre - QPointF(path.way.elementAt(0))) * PartsPerWhole;
    motion->add({ "p:rCtr" }).set("x", qRound(centre.x())).set("y", qRound(centre.y()));
}

bool KEzuEffect::hasOwnPath() const
{
    // The one emphasis preset whose path counts as its own.
    constexpr int Wave = 34;
    return kind() == MotionPath || (kind() == Emphasis && preset() == Wave);
}

bool KEzuEffect::isPathLocked() const
{
    const MarkupElement *motion = markup().find("p:animMotion");
    return motion && motion->is("pathEditMode", "fixed");
}

void KEzuEffect::setPathLocked(bool on)
{
    if (MarkupElement *motion = markup().find("p:animMotion"))
        motion->set("pathEditMode", on ? "fixed" : "relative");
}
