/*
 * Turns the animation markup of a slide into sequences of effects that can be changed, and back
 * again. timingOf() shares one reading of a slide; a KEzuOperation is a copy of it to be edited,
 * and store() puts the result among the parts of the slide's record. On the way in, readMarkup()
 * takes the nested groups apart into flat lists of effects by trigger and leaves the rest in
 * m_rest; on the way out, SequenceWriter builds the groups anew from the starts and lengths of the
 * effects. The first sequence is the slide's own, and much code relies on its place. Nodes refer
 * to each other by ids, so reading, inserting and storing take care that these are there and
 * differ.
 */
#include "vyn/animation/model/slide_timing.h"

#include "core/base/file_units.h"
#include "core/drawing/shape.h"
#include "core/store/atom.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/animation/model/shape_effects.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/animation/timing/sounds.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <mutex>
#include <set>

namespace {

constexpr char TimingPlace[] = "timing";
constexpr char SoundRelation[] = "http://schemas.openxmlformats.org/officeDocument/2006/relationships/audio";

// The owner under which a sound is kept: "rIdSound1" becomes "timing#rIdSound1". With an empty id
// it gives the prefix "timing#", by which sounds are told from other parts.
QString partPlace(const QString &id)
{
    return QLatin1String(TimingPlace) + QLatin1Char('#') + id;
}

const zav::RawParts::Part *keptTiming(const zav::RawParts &parts)
{
    for (const zav::RawParts::Part &part : parts.parts()) {
        if (part.owner == QLatin1String(TimingPlace) && part.contentType.isEmpty() && part.bytes)
            return &part;
    }
    return nullptr;
}

// A "p:seq" of another node type is no sequence of effects; readMarkup() leaves it among the rest,
// and it is written back from there.
bool isSequence(const MarkupElement &element)
{
    const MarkupElement *time = element.name == "p:seq" ? element.child("p:cTn") : nullptr;
    return time && (time->is("nodeType", "mainSeq") || time->is("nodeType", "interactiveSeq"));
}

// A target that is a shape goes before one that is a bookmark in a film; both name the shape in
// "spid". 0 when the start conditions name neither.
unsigned triggerOf(const MarkupElement &sequence)
{
    const MarkupElement *time = sequence.child("p:cTn"), *conditions = time ? time->child("p:stCondLst") : nullptr;
    const MarkupElement *shape = conditions ? conditions->find("p:spTgt") : nullptr;
    if (conditions && !shape)
        shape = conditions->find("p14:bmkTgt");
    return shape ? unsigned(shape->number("spid")) : 0;
}

/// Groups of effects that begin together, or after each other, are elements of the same kind as effects.
bool isGroup(const MarkupElement &element)
{
    // A preset, or a node type that ends in "Effect", marks an effect. What remains is a group
    // only if its list holds nothing but "p:par", as the list of an effect holds behaviours. An
    // empty list counts as a group, too, and yields no effects.
    const MarkupElement *time = element.name == "p:par" ? element.child("p:cTn") : nullptr;
    if (!time || time->has("presetClass") || time->has("presetID") || time->value("nodeType").endsWith(QLatin1String("Effect")))
        return false;
    const MarkupElement *list = time->child("p:childTnLst");
    return list
        && std::all_of(list->children.begin(), list->children.end(), [](const MarkupElement &inner) { return inner.name == "p:par"; });
}

/// A click, or something like it.
MarkupElement condition(const char *event, unsigned shape = 0)
{
    MarkupElement made { "p:cond" };
    made.set("evt", event).set("delay", 0);
    MarkupElement &target = made.add({ "p:tgtEl" });
    if (shape)
        target.add({ "p:spTgt" }).set("spid", shape);
    else
        target.add({ "p:sldTgt" });
    return made;
}

// Leaves the id of the time node out. numberNodes() gives it one, or SequenceWriter when the
// sequence is written before that.
MarkupElement newSequence(unsigned trigger)
{
    MarkupElement sequence { "p:seq" };
    sequence.set("concurrent", 1).set("nextAc", "seek");
    MarkupElement &time = sequence.add({ "p:cTn" });
    if (!trigger) {
        time.set("dur", "indefinite").set("nodeType", "mainSeq");
        sequence.add({ "p:prevCondLst" }).add(condition("onPrev"));
        sequence.add({ "p:nextCondLst" }).add(condition("onNext"));
        return sequence;
    }
    time.set("restart", "whenNotActive").set("fill", "hold").set("evtFilter", "cancelBubble").set("nodeType", "interactiveSeq");
    time.add({ "p:stCondLst" }).add(condition("onClick", trigger));
    MarkupElement &end = time.add({ "p:endSync" });
    end.set("evt", "end").set("delay", 0);
    end.add({ "p:rtn" }).set("val", "all");
    // The same click stands in the start conditions and here: the first click starts the sequence,
    // and further ones lead to its next step.
    sequence.add({ "p:nextCondLst" }).add(condition("onClick", trigger));
    return sequence;
}

/// Puts the effects into the groups that files have: what a click begins, and in it what begins at one moment.
class SequenceWriter {
public:
    /// ids: all that are taken.
    SequenceWriter(const KEzuSequence &sequence, std::set<int> *ids, const std::function<double(const KEzuEffect &)> &lengthOfPass)
        : m_sequence(sequence)
        , m_lengthOfPass(lengthOfPass)
        , m_ids(*ids)
    {
    }

    // Two levels of groups: a step for what a click begins, and in it one group for each moment.
    // Take A on a click with 500 ms, B with it and 1000 ms long, then C after them with 300 ms. A
    // and B share the group with delay 0, and m_end grows to 500 and then to 1000. C opens a group
    // with delay 1000, and m_end becomes 1300. The next click starts again from 0.
    MarkupElement write()
    {
        MarkupElement out = m_sequence.markup;
        MarkupElement &time = *out.child("p:cTn");
        // The id must be there before the loop, as the first step may refer to it.
        if (!time.has("id"))
            time.set("id", nextId());
        MarkupElement steps { "p:childTnLst" };
        for (size_t i = 0; i < m_sequence.effects.size(); ++i) {
            const KEzuEffect &effect = m_sequence.effects[i];
            if (i == 0 || effect.start() == KEzuEffect::OnClick) {
                m_begin = m_end = 0;
                MarkupElement &step = steps.add({ "p:par" });
                // On the slide's own sequence a step waits without end until a click moves on to
                // it. Where there is a trigger, the click on that shape has started the sequence
                // already, so the step needs no further wait.
                m_step = &addGroup(step, m_sequence.trigger ? 0 : Endless);
                // The first effect of the slide wants no click, but its step would wait for one. A
                // second condition lets the step begin together with the sequence itself.
                if (i == 0 && !m_sequence.trigger && effect.start() != KEzuEffect::OnClick) {
                    MarkupElement &begin = step.child("p:cTn")->child("p:stCondLst")->add({ "p:cond" });
                    begin.set("evt", "onBegin").set("delay", 0).add({ "p:tn" }).set("val", time.value("id"));
                }
                m_group = &addGroup(m_step->add({ "p:par" }), 0);
            } else if (effect.start() == KEzuEffect::AfterPrevious) {
                // The new group starts where the longest effect of the former group ends, which
                // need not be the last one in it.
                m_begin = m_end;
                m_group = &addGroup(m_step->add({ "p:par" }), m_begin);
            }
            // Effects that begin with the previous one reach this line without a new group, and so
            // share its delay.
            m_group->add(effect.markup());
            m_end = qMax(m_end, m_begin + m_lengthOfPass(effect));
        }
        partOfTimeNode(time, "p:childTnLst") = std::move(steps);
        return out;
    }

private:
    /// Groups take the numbers that effects leave, so that these stay known by theirs.
    int nextId()
    {
        // insert() fails for numbers that are taken, so this finds the lowest free one. With 1, 2
        // and 5 taken it gives 3, 4 and 6. Writers start again at 1 for each sequence but share
        // the set, so their numbers don't meet.
        while (!m_ids.insert(m_next).second)
            ++m_next;
        return m_next;
    }

    MarkupElement &addGroup(MarkupElement &par, double delay)
    {
        MarkupElement &time = par.add({ "p:cTn" });
        time.set("id", nextId()).set("fill", "hold");
        // An infinite delay is written as "indefinite", others as whole milliseconds.
        time.add({ "p:stCondLst" }).add({ "p:cond" }).set("delay", std::isinf(delay) ? QStringLiteral("indefinite") : QString::number(qRound64(delay)));
        return time.add({ "p:childTnLst" });
    }

    const KEzuSequence &m_sequence;
    const std::function<double(const KEzuEffect &)> &m_lengthOfPass;
    std::set<int> &m_ids;
    int m_next = 1;
    MarkupElement *m_step = nullptr, *m_group = nullptr;
    double m_begin = 0, m_end = 0; ///< of the group
};

/// The list that holds the sequences and the videos and sounds.
MarkupElement *rootList(MarkupElement &timing)
{
    // Null when the path down to the root's time node is broken. emptyTiming() has no
    // "p:childTnLst", so partOfTimeNode() has to supply the list. readMarkup() goes through here
    // first, so const methods that cast m_rest find it in place.
    MarkupElement *nodes = timing.child("p:tnLst"), *root = nodes ? nodes->child("p:par") : nullptr;
    MarkupElement *time = root ? root->child("p:cTn") : nullptr;
    return time ? &partOfTimeNode(*time, "p:childTnLst") : nullptr;
}

MarkupElement emptyTiming()
{
    MarkupElement timing { "p:timing" };
    MarkupElement &time = timing.add({ "p:tnLst" }).add({ "p:par" }).add({ "p:cTn" });
    time.set("id", 1).set("dur", "indefinite").set("restart", "never").set("nodeType", "tmRoot");
    return timing;
}

/// 0 for what can't be one, and for those that leave too few above them.
int idOfTime(const MarkupElement &time)
{
    // What isn't from 1 to 1,000,000,000 gives 0. The upper bound leaves more than a thousand
    // million numbers of an int for new nodes.
    const double id = time.number("id");
    return id >= 1 && id <= 1e9 ? int(id) : 0;
}

/// The highest one.
int lastId(const MarkupElement &element)
{
    // Goes by idOfTime(), so one absurdly high number in a file doesn't raise the count for new
    // ids.
    int last = 0;
    element.visit([&](const MarkupElement &inner) {
        if (inner.name == "p:cTn")
            last = std::max(last, idOfTime(inner));
    });
    return last;
}

void collectIds(const MarkupElement &element, std::set<int> *ids)
{
    element.visit([&](const MarkupElement &inner) {
        if (inner.name == "p:cTn" && inner.has("id"))
            ids->insert(int(inner.number("id")));
    });
}

}

namespace {

/// What was read or written last, by the bytes that hold it: ribbon, pane and show ask for the same few slides again and again.
struct KnownMarkup {
    // Held weakly, so this list keeps no bytes alive. When they are gone, lock() gives null, which
    // equals none of the bytes that timingMarkup() looks for.
    std::weak_ptr<const zbase::ByteSource> bytes;
    std::shared_ptr<const MarkupElement> markup;
};
std::vector<KnownMarkup> s_known;

void remember(const zbase::ByteSourcePtr &bytes, std::shared_ptr<const MarkupElement> markup)
{
    constexpr size_t MostKnown = 8;
    // At most eight stay. The one that was remembered first goes, however often it was asked for
    // since.
    if (s_known.size() >= MostKnown)
        s_known.erase(s_known.begin());
    s_known.push_back({ bytes, std::move(markup) });
}

}

/// Nodes that lack what the format requires of them, or stand where it has none: nothing could play them, and nobody who changes effects expects that.
static void removeOddNodes(MarkupElement *element)
{
    using Names = std::set<QByteArray>;
    // Where a node may stand, and which children it must have. Nodes whose name has no rule are
    // left alone.
    struct Rule {
        Names parents, parts;
    };
    static const Names lists { "p:timing", "p:tnLst", "p:childTnLst", "p:subTnLst" }, changes { "p:anim", "p:animClr", "p:animEffect", "p:animMotion", "p:animRot", "p:animScale", "p:cmd", "p:set" };
    static const std::map<QByteArray, Rule> rules = [] {
        std::map<QByteArray, Rule> all { { "p:cBhvr", { changes, { "p:cTn", "p:tgtEl" } } }, { "p:cMediaNode", { { "p:audio", "p:video" }, { "p:cTn", "p:tgtEl" } } },
            { "p:tgtEl", { { "p:cBhvr", "p:cMediaNode", "p:cond", "p:endSync" }, {} } }, { "p:audio", { lists, { "p:cMediaNode" } } }, { "p:video", { lists, { "p:cMediaNode" } } } };
        for (const QByteArray &change : changes)
            all[change] = { lists, { "p:cBhvr" } };
        for (const char *group : { "p:par", "p:seq", "p:excl" })
            all[group] = { lists, { "p:cTn" } };
        return all;
    }();
    // Inner nodes go first, as losing a part can make the outer one odd. A "p:cBhvr" without
    // "p:tgtEl" is removed, and then the "p:anim" around it lacks its "p:cBhvr" and goes as well.
    // The element that was passed in isn't judged itself.
    for (MarkupElement &inner : element->children)
        removeOddNodes(&inner);
    const auto isOdd = [element](const MarkupElement &node) {
        const auto rule = rules.find(node.name);
        return rule != rules.end()
            && (!rule->second.parents.count(element->name)
                || !std::all_of(rule->second.parts.begin(), rule->second.parts.end(), [&node](const QByteArray &part) { return node.child(part.constData()); }));
    };
    element->children.erase(std::remove_if(element->children.begin(), element->children.end(), isOdd), element->children.end());
}

/// Some programs count characters where others name paragraphs, which are easier to follow.
static void bindToParagraphs(MarkupElement *markup, ISlideBase *slide)
{
    markup->visit([slide](MarkupElement &target) {
        MarkupElement *place = target.name == "p:spTgt" ? target.child("p:txEl") : nullptr;
        const MarkupElement *range = place ? place->child("p:charRg") : nullptr;
        drawing::AbstractShape *shape = range ? slide->getShapeTree()->find(unsigned(target.number("spid"))) : nullptr;
        const auto *text = shape && shape->hasTextFrame() ? dynamic_cast<const KTextStreamBase *>(shape->textFrame()->textstream()) : nullptr;
        if (!text)
            return;
        // An empty range counts as one character, so that it still meets a paragraph.
        const double from = range->number("st"), to = std::max(range->number("end"), from + 1);
        int start = 0, number = 0, first = -1, last = -1;
        for (const TxPara &paragraph : text->data().paras) {
            // A paragraph counts as soon as one of its characters is in the range. With lengths of
            // 6, 4 and 5, the range 6 to 10 meets only the second paragraph and becomes 1 to 1,
            // while 3 to 7 becomes 0 to 1.
            if (start < to && start + paragraph.length > from) {
                first = first < 0 ? number : first;
                last = number;
            }
            start += paragraph.length;
            ++number;
        }
        // A range behind the end of the text meets nothing and stays as it was read.
        if (first < 0)
            return;
        place->children.clear();
        place->add({ "p:pRg" }).set("st", first).set("end", last);
    });
}

/// What was stored, written when somebody wants it: hundreds of effects may come one by one. Knows no slide.
class KEzuOperation::Stored : public zbase::ByteSource {
public:
    // Takes a copy, so later changes to the operation don't reach what was stored. Without the
    // slide, markup() needs the lengths in m_letters, which store() has measured before.
    explicit Stored(const KEzuOperation &stored)
        : timing(stored)
    {
        timing.m_slide = nullptr;
        timing.m_parts = {}; // which hold what was stored before
        auto &all = timing.sequences; // the slide's own stays without effects, too
        // The first sequence is skipped, so there must be one; readMarkup() sees to that.
        all.erase(std::remove_if(all.begin() + 1, all.end(), [](const KEzuSequence &one) { return one.effects.empty(); }), all.end());
    }
    int64_t size() const override { return written().bytes->size(); }
    uint32_t checksum() const override { return written().bytes->checksum(); }
    QByteArray read() const override { return written().bytes->read(); }
    std::shared_ptr<const MarkupElement> markup() const { return written().markup; }

    // A new operation on the slide copies this instead of reading markup, so nothing need be
    // written while effects are only edited.
    KEzuOperation timing;

private:
    struct Written {
        std::shared_ptr<const MarkupElement> markup;
        zbase::ByteSourcePtr bytes;
    };
    // Whoever asks first for size, checksum, bytes or markup causes the writing. call_once lets it
    // happen one time even when several threads ask, and bytes and markup come from the same run.
    const Written &written() const
    {
        std::call_once(m_isWritten, [this] {
            m_written.markup = std::make_shared<const MarkupElement>(timing.markup());
            m_written.bytes = zbase::byteSource(m_written.markup->write());
        });
        return m_written;
    }
    mutable std::once_flag m_isWritten;
    mutable Written m_written;
};

// Reading turns characters into paragraphs, but the bytes still have the old form, and store()
// must know. What was stored by an operation has been through this already, and asking it would
// force it to be written.
bool countsCharacters(ISlideBase *slide)
{
    const zbase::ByteSourcePtr bytes = timingBytes(slide);
    return bytes && !dynamic_cast<const KEzuOperation::Stored *>(bytes.get()) && bytes->read().contains(":charRg");
}

// Null when there is no slide, no record, or no timing among its parts.
zbase::ByteSourcePtr timingBytes(ISlideBase *slide)
{
    const zav::KDTDAtom *record = slide ? slide->getRecord() : nullptr;
    const zav::RawParts::Part *part = record && !record->rawParts().isEmpty() ? keptTiming(record->rawParts()) : nullptr;
    return part ? part->bytes : nullptr;
}

// Asks what costs least first: stored operations have their markup, then come the last few known
// ones, and only then is something parsed.
std::shared_ptr<const MarkupElement> timingMarkup(ISlideBase *slide)
{
    const zbase::ByteSourcePtr bytes = timingBytes(slide);
    if (!bytes)
        return nullptr;
    if (const auto *stored = dynamic_cast<const KEzuOperation::Stored *>(bytes.get()))
        return stored->markup();
    for (const KnownMarkup &one : s_known) {
        // Compares which object holds the bytes, not what is in them. New bytes with the same
        // content are parsed again.
        if (one.bytes.lock() == bytes)
            return one.markup;
    }
    auto read = std::make_shared<MarkupElement>(MarkupElement::parse(bytes->read()));
    if (read->name.isEmpty())
        return nullptr;
    // What is remembered has been cleared of odd nodes and bound to paragraphs, so it can differ
    // from the bytes it belongs to.
    removeOddNodes(read.get());
    if (slide->getShapeTree())
        bindToParagraphs(read.get(), slide);
    remember(bytes, read);
    return read;
}

// Keeps the last reading as long as slide and bytes are the same. Holding the bytes keeps them
// alive, so other ones can't turn up at their address and be taken for them. Callers that still
// hold an older reading keep it when this one is replaced.
std::shared_ptr<const KEzuOperation> timingOf(ISlideBase *slide)
{
    struct Last {
        const ISlideBase *slide = nullptr; ///< only compared
        zbase::ByteSourcePtr bytes {};
        std::shared_ptr<const KEzuOperation> timing {};
    };
    static Last last;
    const zbase::ByteSourcePtr bytes = timingBytes(slide);
    // Slides without animations are read at once.
    if (!bytes || last.slide != slide || last.bytes != bytes)
        last = { slide, bytes, std::shared_ptr<const KEzuOperation>(new KEzuOperation(slide, KEzuOperation::Read())) };
    return last.timing;
}

// Starts from the shared reading but is a copy: changes stay in it until store().
KEzuOperation::KEzuOperation(ISlideBase *slide)
    : KEzuOperation(*timingOf(slide))
{
}

KEzuOperation::KEzuOperation(ISlideBase *slide, Read)
{
    const zbase::ByteSourcePtr bytes = timingBytes(slide);
    const auto *stored = dynamic_cast<const Stored *>(bytes.get());
    // This overwrites all members, with a null slide and without parts, so both have to be set
    // after it.
    if (stored)
        *this = stored->timing;
    m_slide = slide;
    if (const zav::KDTDAtom *record = slide ? slide->getRecord() : nullptr)
        m_parts = record->rawParts();
    if (!stored)
        readMarkup(timingMarkup(slide).get());
}

// Splits the root list into sequences and the rest, then puts the ids in order. Without markup, or
// with one that has no usable root, the slide starts from an empty time line.
void KEzuOperation::readMarkup(const MarkupElement *markup)
{
    m_rest = markup ? *markup : emptyTiming();
    m_lastId = std::max(lastId(m_rest), 1); // the root's
    // The slide's own sequence takes the first place before anything is read; readSequence() fills
    // it, and other sequences go behind it.
    sequences.push_back({});
    if (!rootList(m_rest))
        m_rest = emptyTiming();
    std::vector<MarkupElement> rest;
    for (MarkupElement &element : rootList(m_rest)->children) {
        if (isSequence(element))
            readSequence(std::move(element));
        else
            rest.push_back(std::move(element));
    }
    // The list was emptied by moving its elements out. Only those that are no sequences, such as
    // videos and sounds, go back.
    rootList(m_rest)->children = std::move(rest);
    if (sequences.front().markup.name.isEmpty())
        sequences.front().markup = newSequence(0);

    // Effects are known by their ids, and what they do is, too. Some programs leave them out or use them twice.
    std::set<int> ids;
    // Takes the id away when it is out of range or was seen before. The first node that comes here
    // with a number keeps it, so the order of the loops below decides who wins.
    const auto keepFirst = [&ids](MarkupElement &time) {
        if (time.name == "p:cTn" && time.has("id") && (!idOfTime(time) || !ids.insert(idOfTime(time)).second))
            time.unset("id");
    };
    // The effects' own time nodes come first: if a behaviour or a sequence uses the same number,
    // the effect keeps it. One that lost its id gets a new one right away.
    for (KEzuSequence &sequence : sequences) {
        for (KEzuEffect &effect : sequence.effects) {
            MarkupElement &time = *effect.markup().child("p:cTn");
            keepFirst(time);
            if (!time.has("id"))
                time.set("id", newId());
        }
    }
    for (KEzuSequence &sequence : sequences) {
        for (KEzuEffect &effect : sequence.effects) {
            // Visits what is below the time node and not the node itself. Its id is already in the
            // set, so it would be taken for a second use and removed.
            for (MarkupElement &part : effect.markup().child("p:cTn")->children)
                part.visit(keepFirst);
        }
        sequence.markup.visit(keepFirst);
    }
    // Only the node list: the ids in the build list belong to templates.
    m_rest.child("p:tnLst")->visit(keepFirst);
    numberNodes(nullptr);
}

KEzuOperation::~KEzuOperation() = default;

// Gives an id to each time node that lacks one. Effects that are the same as in `former` are
// passed over; null makes it look at them all.
void KEzuOperation::numberNodes(const KEzuOperation *former)
{
    const auto lacksId = [](const MarkupElement &element) {
        bool isAny = false;
        element.visit([&](const MarkupElement &inner) { isAny |= inner.name == "p:cTn" && !inner.has("id"); });
        return isAny;
    };
    const auto number = [&](MarkupElement &element) {
        element.visit([&](MarkupElement &inner) {
            if (inner.name == "p:cTn" && !inner.has("id"))
                inner.set("id", newId());
        });
    };
    // Those of the build list stand for others, which have their own.
    if (MarkupElement *nodes = m_rest.child("p:tnLst"); nodes && lacksId(*nodes))
        number(*nodes);
    for (size_t i = 0; i < sequences.size(); ++i) {
        if (lacksId(sequences[i].markup))
            number(sequences[i].markup);
        for (size_t j = 0; j < sequences[i].effects.size(); ++j) {
            KEzuEffect &effect = sequences[i].effects[j];
            // Asks through the const markup() first. The other one separates the effect from its
            // copies, and isKept() would then no longer know it.
            if (!isKept(former, i, j) && lacksId(std::as_const(effect).markup()))
                number(effect.markup());
        }
    }
}

/// Hundreds of effects may come one by one: those that are as they were needn't be looked at.
bool KEzuOperation::isKept(const KEzuOperation *former, size_t sequence, size_t index) const
{
    // Compares by position: after something was put in the middle, those behind it count as
    // changed and are looked at again.
    return former && sequence < former->sequences.size() && index < former->sequences[sequence].effects.size()
        && sequences[sequence].effects[index].isCopyOf(former->sequences[sequence].effects[index]);
}

static int idOf(const MarkupElement &element)
{
    const MarkupElement *time = timeOfBehaviour(const_cast<MarkupElement &>(element));
    return time ? int(time->number("id")) : 0;
}

/// The effect itself, what it does, or what follows it.
static const MarkupElement *nodeIn(const MarkupElement &effect, int id)
{
    // Looks at the effect and at the direct entries of its two lists, no deeper.
    if (idOf(effect) == id)
        return &effect;
    const MarkupElement *time = effect.child("p:cTn");
    for (const char *name : { "p:childTnLst", "p:subTnLst" }) {
        const MarkupElement *list = time ? time->child(name) : nullptr;
        if (!list)
            continue;
        for (const MarkupElement &behaviour : list->children) {
            if (idOf(behaviour) == id)
                return &behaviour;
        }
    }
    return nullptr;
}

// Remembers where it found something, as callers tend to go through the nodes in order. It tries
// the same place, the effect after it and the start of the next sequence before it searches
// everything.
const MarkupElement *KEzuOperation::findNode(int id) const
{
    const auto findAt = [&](size_t sequence, size_t index) -> const MarkupElement * {
        if (sequence >= sequences.size())
            return nullptr;
        const KEzuSequence &all = sequences[sequence];
        // Asks the sequence's own node before the effect, so an index behind the last effect can
        // still find the sequence.
        const MarkupElement *found = idOf(all.markup) == id ? &all.markup : index < all.effects.size() ? nodeIn(all.effects[index].markup(), id) : nullptr;
        if (found)
            m_lastFound = { int(sequence), int(index) };
        return found;
    };
    const size_t sequence = size_t(std::max(0, m_lastFound.sequence)), index = size_t(std::max(0, m_lastFound.index));
    for (const auto &[s, i] : { std::pair(sequence, index), std::pair(sequence, index + 1), std::pair(sequence + 1, size_t(0)) }) {
        if (const MarkupElement *found = findAt(s, i))
            return found;
    }
    for (size_t s = 0; s < sequences.size(); ++s) {
        // A sequence without effects gets one round, too, or its own node would be missed.
        for (size_t i = 0; i < std::max<size_t>(1, sequences[s].effects.size()); ++i) {
            if (const MarkupElement *found = findAt(s, i))
                return found;
        }
    }
    for (const MarkupElement &element : rootList(const_cast<MarkupElement &>(m_rest))->children) {
        if (idOf(element) == id)
            return &element;
    }
    return nullptr;
}

// Searches through const access, so that only the effect that has the node is separated from its
// copies. It then searches that one again, as the separated markup is another object.
MarkupElement *KEzuOperation::findNode(int id)
{
    for (KEzuSequence &sequence : sequences) {
        for (KEzuEffect &effect : sequence.effects) {
            if (nodeIn(std::as_const(effect).markup(), id))
                return const_cast<MarkupElement *>(nodeIn(effect.markup(), id)); // no longer shared with copies
        }
    }
    return const_cast<MarkupElement *>(std::as_const(*this).findNode(id));
}

std::vector<int> KEzuOperation::media() const
{
    std::vector<int> ids;
    for (const MarkupElement &element : rootList(const_cast<MarkupElement &>(m_rest))->children) {
        if (element.name == "p:video" || element.name == "p:audio")
            ids.push_back(idOf(element));
    }
    return ids;
}

// Keeps the sequence's own markup and its effects apart. The list of steps is removed from the
// markup, as SequenceWriter makes a new one.
void KEzuOperation::readSequence(MarkupElement element)
{
    KEzuSequence sequence;
    MarkupElement &time = *element.child("p:cTn");
    const bool isMain = time.is("nodeType", "mainSeq");
    sequence.trigger = isMain ? 0 : triggerOf(element);
    if (MarkupElement *steps = time.child("p:childTnLst")) {
        for (MarkupElement &step : steps->children)
            addEffects(std::move(step), sequence.effects);
    }
    time.removeChildren("p:childTnLst");
    sequence.markup = std::move(element);
    // A main sequence replaces the first one as long as that has no effects, so of several the
    // first with effects stays.
    if (!isMain)
        sequences.push_back(std::move(sequence));
    else if (sequences.front().effects.empty())
        sequences.front() = std::move(sequence);
}

// Goes down through the groups and appends the effects in their order. The delays of the groups
// are dropped; when an effect begins is known from its own markup.
void KEzuOperation::addEffects(MarkupElement element, std::vector<KEzuEffect> &effects)
{
    if (!isGroup(element)) {
        // Some writers leave the groups out. The one that it gets waits for the click; both would wait for ever.
        MarkupElement *time = element.child("p:cTn"), *conditions = time ? time->child("p:stCondLst") : nullptr;
        MarkupElement *begin = conditions ? conditions->child("p:cond") : nullptr;
        if (begin && begin->is("delay", "indefinite"))
            begin->set("delay", 0);
        effects.emplace_back(std::move(element));
        return;
    }
    for (MarkupElement &inner : element.child("p:cTn")->child("p:childTnLst")->children)
        addEffects(std::move(inner), effects);
}

// Collects what is taken anywhere in the timing, also by videos and sounds, before groups get
// numbers.
std::set<int> KEzuOperation::ids() const
{
    std::set<int> ids;
    collectIds(m_rest, &ids);
    for (const KEzuSequence &sequence : sequences) {
        collectIds(sequence.markup, &ids);
        for (const KEzuEffect &effect : sequence.effects)
            collectIds(effect.markup(), &ids);
    }
    return ids;
}

// m_places is a hint and may be out of date after effects came or went. So a known place counts
// only if the effect there still has the id; otherwise the search fills in the places that it
// passes. An index below 0 means that there is no such effect.
KEzuOperation::EffectPos KEzuOperation::placeOf(int id) const
{
    const EffectPos known = m_places.value(id);
    const auto *effects = known.index >= 0 && known.sequence < int(sequences.size()) ? &sequences[size_t(known.sequence)].effects : nullptr;
    if (effects && known.index < int(effects->size()) && (*effects)[size_t(known.index)].id() == id)
        return known;
    for (size_t i = 0; i < sequences.size(); ++i) {
        for (size_t j = sequences[i].effects.size(); j-- > 0;) { // mostly it is a new one
            const int other = sequences[i].effects[j].id();
            m_places.insert(other, { int(i), int(j) });
            if (other == id)
                return { int(i), int(j) };
        }
    }
    return {};
}

const KEzuEffect *KEzuOperation::find(int id) const
{
    const auto place = placeOf(id);
    return place.index < 0 ? nullptr : &sequences[size_t(place.sequence)].effects[size_t(place.index)];
}

// May append to `sequences`, so references to sequences that were taken earlier may no longer
// hold.
KEzuSequence &KEzuOperation::getOrCreateTriggerSequence(unsigned trigger)
{
    for (KEzuSequence &sequence : sequences) {
        // Those that wait for a bookmark of the film wait for no click on it.
        if (sequence.trigger == trigger && !sequence.markup.find("p14:bmkTgt"))
            return sequence;
    }
    sequences.push_back({ trigger, {}, newSequence(trigger) });
    return sequences.back();
}

void KEzuOperation::setTriggerShape(int id, unsigned trigger)
{
    const EffectPos place = placeOf(id);
    if (place.index < 0)
        return;
    // Kept as an index and asked for before `from` is taken, since a new sequence can move the
    // others in memory.
    const size_t wanted = size_t(&getOrCreateTriggerSequence(trigger) - sequences.data());
    if (wanted == size_t(place.sequence))
        return;
    auto &from = sequences[size_t(place.sequence)].effects;
    const unsigned shape = from[size_t(place.index)].shape();
    const int group = from[size_t(place.index)].group();
    std::vector<KEzuEffect> moved;
    // Effects of the same shape and group, such as the paragraphs of one text, move together. A
    // group below 0 stands for none, and then the effect moves alone.
    const auto isMade = [=](const KEzuEffect &effect) {
        return effect.id() == id || (group >= 0 && effect.group() == group && effect.shape() == shape);
    };
    std::copy_if(from.begin(), from.end(), std::back_inserter(moved), isMade);
    from.erase(std::remove_if(from.begin(), from.end(), isMade), from.end());
    auto &to = sequences[wanted].effects;
    // The first effect of a sequence with a trigger has nothing before it that it could begin with
    // or after. `moved` has at least the effect that was asked for.
    if (to.empty())
        moved.front().setStart(KEzuEffect::OnClick);
    to.insert(to.end(), moved.begin(), moved.end());
}

// The effect comes as a copy and gets new ids throughout, so it may stem from the same timing. An
// index of -1, or one behind the end, appends it. The reference holds until the list changes.
KEzuEffect &KEzuOperation::insert(KEzuEffect effect, int sequence, int index)
{
    // Behaviours have ids, too, and conditions refer to them.
    std::vector<std::pair<QString, int>> renamed;
    effect.markup().visit([&](MarkupElement &element) {
        if (element.name == "p:cTn") {
            renamed.emplace_back(element.value("id"), newId());
            element.set("id", renamed.back().second);
        }
    });
    // A second round, as a condition may name a node that comes after it. If 5 became 12, a "p:tn"
    // with 5 now says 12; numbers of nodes outside the effect stay as they are.
    effect.markup().visit([&](MarkupElement &element) {
        if (element.name != "p:tn")
            return;
        const QString old = element.value("val");
        for (const auto &pair : renamed) {
            if (pair.first == old) {
                element.set("val", pair.second);
                return;
            }
        }
    });
    auto &effects = sequences[size_t(sequence)].effects;
    const int place = index < 0 || index > int(effects.size()) ? int(effects.size()) : index;
    return *effects.insert(effects.begin() + place, std::move(effect));
}

// Keeps the old ids, unlike insert(), so nothing else may use them. If no effect of the sequence
// has the id `former`, it goes to the front.
KEzuEffect &KEzuOperation::putBack(KEzuEffect effect, KEzuSequence *sequence, int former)
{
    // The count for new ids must not fall behind the numbers that come back.
    m_lastId = std::max(m_lastId, lastId(std::as_const(effect).markup()));
    auto &effects = sequence->effects;
    const auto found = std::find_if(effects.begin(), effects.end(), [former](const KEzuEffect &other) { return other.id() == former; });
    return *effects.insert(found == effects.end() ? effects.begin() : found + 1, std::move(effect));
}

// Leaves the starts of the effects behind it alone; removeEffectsOf() is the one that passes them
// on.
void KEzuOperation::remove(int id)
{
    const auto place = placeOf(id);
    if (place.index < 0)
        return;
    auto &effects = sequences[size_t(place.sequence)].effects;
    effects.erase(effects.begin() + place.index);
}

/// What began with one of them comes no earlier than before.
static void removeEffectsOf(unsigned shape, std::vector<KEzuEffect> *effects)
{
    // The start that removed effects leave to the next one that stays. If A on a click goes and B
    // began with A, B now waits for the click, and C, which begins with B, stays as it is.
    KEzuEffect::Start owed = KEzuEffect::WithPrevious;
    for (KEzuEffect &effect : *effects) {
        const bool goes = effect.shape() == shape;
        if (!goes && owed == KEzuEffect::WithPrevious)
            continue;
        const KEzuEffect::Start own = std::as_const(effect).start();
        // A click outweighs the rest. Between the other two the later one counts: if one that came
        // after the previous goes, its follower comes after the previous as well.
        const KEzuEffect::Start later = own == KEzuEffect::OnClick || owed == KEzuEffect::OnClick ? KEzuEffect::OnClick : std::max(own, owed);
        if (!goes && later != own)
            effect.setStart(later);
        owed = goes ? later : KEzuEffect::WithPrevious;
    }
    effects->erase(std::remove_if(effects->begin(), effects->end(), [=](const KEzuEffect &effect) { return effect.shape() == shape; }), effects->end());
}

// Takes away the shape's effects, the sequence that waits for a click on it, and its video or
// sound. Entries of the build list stay until markup() drops the unused ones.
void KEzuOperation::RemoveShapeAnimations(unsigned shape)
{
    // Backwards, as sequences are erased on the way. The first one is the slide's own and stays in
    // any case.
    for (size_t i = sequences.size(); i-- > 0;) {
        auto &effects = sequences[i].effects;
        removeEffectsOf(shape, &effects);
        if (i > 0 && sequences[i].trigger == shape) {
            // One "Wrong!" may come by many buttons: without one of them, it still waits for the others.
            effects.erase(std::remove_if(effects.begin(), effects.end(), [&](const KEzuEffect &effect) { return comesOtherwise(*this, effect, shape); }), effects.end());
            // What is left of the sequence moves to the end of the slide's own. It needs a click
            // there, or it would run on with whatever comes before it.
            if (!effects.empty())
                effects.front().setStart(KEzuEffect::OnClick);
            auto &main = sequences.front().effects;
            main.insert(main.end(), effects.begin(), effects.end());
            sequences.erase(sequences.begin() + int(i));
        }
    }
    auto &others = rootList(m_rest)->children;
    others.erase(std::remove_if(others.begin(), others.end(),
                     [shape](const MarkupElement &element) {
                         const MarkupElement *target = element.find("p:spTgt");
                         return target && unsigned(target->number("spid")) == shape;
                     }),
        others.end());
}

// ---- Builds ----

static bool isBuildOf(const MarkupElement &build, unsigned shape, int group)
{
    return unsigned(build.number("spid")) == shape && int(build.number("grpId")) == group;
}

MarkupElement *KEzuOperation::build(const KEzuEffect &effect)
{
    return const_cast<MarkupElement *>(std::as_const(*this).build(effect));
}

// Looks from the end, so of several entries for the same shape and group the last one counts.
const MarkupElement *KEzuOperation::build(const KEzuEffect &effect) const
{
    const MarkupElement *list = m_rest.child("p:bldLst");
    if (!list || effect.group() < 0)
        return nullptr;
    const unsigned shape = effect.shape();
    const int group = effect.group();
    const auto found = std::find_if(list->children.rbegin(), list->children.rend(), [=](const MarkupElement &build) { return isBuildOf(build, shape, group); });
    return found == list->children.rend() ? nullptr : &*found;
}

// Gives the effect a group if it has none, since entries are found by shape and group. The
// reference holds until the build list changes.
MarkupElement &KEzuOperation::ensureBuild(KEzuEffect &effect)
{
    if (effect.group() < 0)
        effect.setGroup(freeGroup(effect.shape()));
    if (MarkupElement *found = build(effect))
        return *found;
    MarkupElement *list = m_rest.child("p:bldLst");
    if (!list) {
        // Extensions come last.
        const auto place = std::find_if(m_rest.children.begin(), m_rest.children.end(),
            [](const MarkupElement &part) { return part.name == "p:extLst"; });
        list = &*m_rest.children.insert(place, MarkupElement { "p:bldLst" });
    }
    const bool isGraphic = !std::as_const(effect).target().graphic.name.isEmpty();
    MarkupElement &made = list->add({ isGraphic ? "p:bldGraphic" : "p:bldP" });
    made.set("spid", effect.shape()).set("grpId", effect.group());
    if (isGraphic) {
        // Among graphics, one whose target has a point is a diagram; others are treated as charts.
        const bool isDiagram = !std::as_const(effect).target().point().isNull();
        made.add({ "p:bldSub" }).add({ isDiagram ? "a:bldDgm" : "a:bldChart" }).set("bld", isDiagram ? "one" : "series");
    }
    return made;
}

// One above the highest in use, even if lower ones are free. With groups 0 and 2 on effects and 3
// in the build list it gives 4, and 0 for a shape that has none. Without a look at the build list,
// a new effect could take over an entry that was left behind.
int KEzuOperation::freeGroup(unsigned shape) const
{
    int largest = -1;
    for (const KEzuSequence &sequence : sequences) {
        for (const KEzuEffect &effect : sequence.effects) {
            if (effect.shape() == shape)
                largest = qMax(largest, effect.group());
        }
    }
    // What is told of groups that are gone goes when the timing is stored.
    if (const MarkupElement *builds = m_rest.child("p:bldLst")) {
        for (const MarkupElement &build : builds->children)
            largest = unsigned(build.number("spid")) == shape ? qMax(largest, int(build.number("grpId"))) : largest;
    }
    return largest + 1;
}

// ---- Videos and sounds on the slide ----

MarkupElement *KEzuOperation::medium(unsigned shape)
{
    // Gives the "p:cMediaNode" inside, not the "p:video" or "p:audio" around it.
    for (MarkupElement &element : rootList(m_rest)->children) {
        MarkupElement *use = element.name == "p:video" || element.name == "p:audio" ? element.child("p:cMediaNode") : nullptr;
        const MarkupElement *target = use ? use->find("p:spTgt") : nullptr;
        if (target && unsigned(target->number("spid")) == shape)
            return use;
    }
    return nullptr;
}

MarkupElement &KEzuOperation::ensureMedium(unsigned shape, bool isVideo)
{
    if (MarkupElement *found = medium(shape)) {
        // A node that was found may lack its time node, which goes in front of the other children.
        // `isVideo` matters only for new nodes.
        if (!found->child("p:cTn"))
            found->children.insert(found->children.begin(), MarkupElement { "p:cTn" }.set("id", newId()));
        return *found;
    }
    const int id = newId();
    MarkupElement &use = rootList(m_rest)->add({ isVideo ? "p:video" : "p:audio" }).add({ "p:cMediaNode" });
    MarkupElement &time = use.add({ "p:cTn" });
    time.set("id", id).set("fill", "hold").set("display", 0);
    // The medium waits until something starts it. A sound also ends when sounds are stopped, which
    // the condition below sees to.
    time.add({ "p:stCondLst" }).add({ "p:cond" }).set("delay", "indefinite");
    if (!isVideo)
        time.add({ "p:endCondLst" }).add(condition("onStopAudio"));
    use.add({ "p:tgtEl" }).add({ "p:spTgt" }).set("spid", shape);
    return use;
}

void KEzuOperation::copyMedium(const KEzuOperation &from, unsigned shape, unsigned copy)
{
    // Adding to m_rest while walking through it would move the elements, so the walk goes over a
    // copy.
    MarkupElement all = from.m_rest; // it may be the same
    for (MarkupElement &element : rootList(all)->children) {
        MarkupElement *target = element.name == "p:video" || element.name == "p:audio" ? element.find("p:spTgt") : nullptr;
        // A copy that has a medium already gets no second one, which also lets just the first
        // match come over.
        if (!target || unsigned(target->number("spid")) != shape || medium(copy))
            continue;
        target->set("spid", copy);
        if (MarkupElement *time = element.find("p:cTn"))
            time->set("id", newId());
        rootList(m_rest)->add(std::move(element));
    }
}

// Removes "fullScrn" from nodes that have one of the films as a target somewhere inside. Nodes for
// other shapes keep it.
void KEzuOperation::keepInPlace(const std::set<unsigned> &films)
{
    const auto keep = [&films](MarkupElement &element) {
        bool isMeant = false;
        if (element.has("fullScrn"))
            std::as_const(element).visit([&](const MarkupElement &inner) { isMeant |= inner.name == "p:spTgt" && films.count(unsigned(inner.number("spid"))); });
        if (isMeant)
            element.unset("fullScrn");
    };
    m_rest.visit(keep);
    for (KEzuSequence &sequence : sequences)
        sequence.markup.visit(keep);
}

// ---- What comes from layout and master ----

constexpr char RootExtension[] = "{6F0C1E0B-3C8C-4E3B-9E0D-5B6C0B5B7A11}";

static const MarkupElement *rootExtension(const MarkupElement &timing)
{
    const MarkupElement *list = timing.child("p:extLst");
    if (!list)
        return nullptr;
    const auto found = std::find_if(list->children.begin(), list->children.end(), [](const MarkupElement &own) { return own.is("uri", RootExtension); });
    return found == list->children.end() ? nullptr : &*found;
}

// 0 stands for no value; setRootValue() writes no extension for it.
int KEzuOperation::rootValue() const
{
    const MarkupElement *extension = rootExtension(m_rest);
    return extension && !extension->children.empty() ? int(extension->children.front().number("value")) : 0;
}

void KEzuOperation::setRootValue(int value)
{
    if (value == rootValue())
        return;
    MarkupElement *list = m_rest.child("p:extLst");
    if (!list)
        list = &m_rest.add({ "p:extLst" });
    auto &all = list->children;
    // Takes out the own extension and leaves those of others. If nothing remains after this, the
    // whole list goes.
    all.erase(std::remove_if(all.begin(), all.end(), [](const MarkupElement &own) { return own.is("uri", RootExtension); }), all.end());
    if (value) {
        MarkupElement &extension = list->add({ "p:ext" });
        extension.set("uri", RootExtension);
        extension.add({ "vyn:root" }).set("xmlns:vyn", "urn:vyn:animation").set("value", value);
    }
    if (all.empty())
        m_rest.removeChildren("p:extLst");
}

// ---- Sounds ----


KEzuSoundEffect keptSound(const MarkupElement &audio, const zav::RawParts &parts)
{
    KEzuSoundEffect sound;
    const MarkupElement *file = audio.find("p:sndTgt"), *use = audio.child("p:cMediaNode");
    if (!file || !use)
        return sound;
    // Without "vol" it is half of the full volume. Values outside the range are brought to 0 or 1.
    sound.volume = qBound(0.0, use->number("vol", PartsPerWhole / 2) / PartsPerWhole, 1.0);
    sound.isMuted = use->isOn("mute");
    const QString owner = partPlace(file->value("r:embed"));
    for (const zav::RawParts::Part &part : parts.parts()) {
        if (part.owner == owner && !part.isLink)
            sound.data = part.bytes;
    }
    // A sound whose bytes aren't among the parts can't play, so it counts as none, though it keeps
    // its name.
    sound.kind = sound.data ? KEzuSoundEffect::Plays : KEzuSoundEffect::None;
    sound.name = file->value("name");
    // Falls back to what comes after the last slash: "media/ding.wav" gives "ding.wav".
    if (sound.name.isEmpty() && sound.data)
        sound.name = sound.data->name().section(QLatin1Char('/'), -1);
    return sound;
}

KEzuSoundEffect KEzuOperation::soundOf(const KEzuEffect &effect) const
{
    const MarkupElement *time = effect.markup().child("p:cTn"), *list = time ? time->child("p:subTnLst") : nullptr;
    const MarkupElement *audio = list ? list->child("p:audio") : nullptr;
    if (!audio) {
        KEzuSoundEffect sound;
        // A command without a target silences what plays.
        const MarkupElement *command = list ? list->find("p:cmd") : nullptr;
        if (command && command->is("cmd", "onstopaudio"))
            sound.kind = KEzuSoundEffect::StopsPrevious;
        return sound;
    }
    return keptSound(*audio, m_parts);
}

// Replaces what the effect had, be it a sound or the command that stops one, so that at most one
// of them is there. A kind that plays but has no bytes leaves the effect silent.
void KEzuOperation::setSound(KEzuEffect &effect, const KEzuSoundEffect &sound)
{
    MarkupElement &time = *effect.markup().child("p:cTn");
    MarkupElement &list = partOfTimeNode(time, "p:subTnLst");
    list.removeChildren("p:audio");
    list.removeChildren("p:cmd");
    // Sound and command begin with the effect itself, whose number they name. insert() changes
    // this reference when it gives the effect a new id.
    const auto addStart = [&](MarkupElement &inner) {
        inner.set("display", 0).set("masterRel", "sameClick");
        MarkupElement &begin = inner.add({ "p:stCondLst" }).add({ "p:cond" });
        begin.set("evt", "begin").set("delay", 0).add({ "p:tn" }).set("val", effect.id());
    };
    if (sound.kind == KEzuSoundEffect::Plays && sound.data) {
        QString id;
        const zbase::ByteSourcePtr bytes = partOfSound(sound);
        // The same bytes are kept once: if a sound has them already, its name is used and the loop
        // below doesn't run.
        for (const zav::RawParts::Part &part : m_parts.parts()) {
            if (part.owner.startsWith(partPlace({})) && part.bytes == bytes)
                id = part.owner.mid(partPlace({}).size());
        }
        const auto isTaken = [this](const QString &name) {
            return std::any_of(m_parts.parts().begin(), m_parts.parts().end(),
                [&](const zav::RawParts::Part &part) { return part.owner == partPlace(name); });
        };
        // Looks for the first free name: with rIdSound1 and rIdSound2 taken it is rIdSound3.
        for (int i = 1; id.isEmpty(); ++i) {
            const QString name = QStringLiteral("rIdSound%1").arg(i);
            if (isTaken(name))
                continue;
            id = name;
            m_parts.append({ partPlace(id), QLatin1String(SoundRelation), QStringLiteral("audio/wav"), bytes });
        }
        MarkupElement &common = list.add({ "p:audio" }).add({ "p:cMediaNode" });
        if (sound.volume != KEzuSoundEffect().volume)
            common.set("vol", int64_t(std::lround(sound.volume * PartsPerWhole)));
        common.set("mute", sound.isMuted ? QStringLiteral("1") : QString());
        addStart(common.add({ "p:cTn" }));
        MarkupElement &end = common.child("p:cTn")->add({ "p:endCondLst" });
        end.add(condition("onStopAudio"));
        common.add({ "p:tgtEl" }).add({ "p:sndTgt" }).set("r:embed", id).set("name", sound.name);
    } else if (sound.kind == KEzuSoundEffect::StopsPrevious) {
        MarkupElement &command = list.add({ "p:cmd" });
        command.set("type", "evt").set("cmd", "onstopaudio");
        MarkupElement &common = command.add({ "p:cBhvr" });
        addStart(common.add({ "p:cTn" }));
        common.add({ "p:tgtEl" }).add({ "p:sldTgt" });
    }
    if (list.children.empty())
        time.removeChildren("p:subTnLst");
}

// ---- Writing ----

/// Until the next one may begin.
static double passOf(const KEzuEffect &effect, ISlideBase *slide)
{
    // An effect without an end would hold up what comes after it for ever, so its first pass
    // counts instead.
    const double length = lengthOf(effect, slide);
    return std::isfinite(length) ? length : firstPassOf(effect, slide);
}

/// Only the slide knows how many letters there are. Others ask for it where they begin after these.
void KEzuOperation::measureLetters(const KEzuOperation &former)
{
    // Fills in what a copy without a slide can't find out. It needs m_slide, and store() calls it
    // before it makes such a copy.
    m_letters.clear();
    for (size_t i = 0; i < sequences.size(); ++i) {
        bool isAwaited = false;
        for (size_t j = sequences[i].effects.size(); j-- > 0;) {
            const KEzuEffect &effect = sequences[i].effects[j];
            if (isAwaited && effect.textUnit() != KEzuEffect::AllAtOnce) {
                const drawing::AbstractShape *shape = m_slide->getShapeTree()->find(effect.shape());
                const auto *stream = shape && shape->hasTextFrame() ? dynamic_cast<const KTextStreamBase *>(shape->textFrame()->textstream()) : nullptr;
                const QString text = stream ? stream->data().text : QString();
                // A length that was measured before is used again if effect and text are the same.
                const Letters before = isKept(&former, i, j) ? former.m_letters.value(effect.id()) : Letters();
                m_letters.insert(effect.id(), { text, before.length >= 0 && before.text == text ? before.length : passOf(effect, m_slide) });
            }
            // Going backwards, this says whether something begins after the group that the next
            // effect belongs to. If A starts on a click, B with it and C after them, then A and B
            // are awaited; A's click ends the group, so what is before A isn't.
            isAwaited = effect.start() == KEzuEffect::AfterPrevious || (isAwaited && effect.start() != KEzuEffect::OnClick);
        }
    }
}

/// The relationships that effects name, such as their sounds.
std::set<QString> KEzuOperation::namedParts() const
{
    std::set<QString> names;
    const auto collect = [&names](const MarkupElement &element) {
        for (const auto &attribute : element.attributes) {
            if (attribute.first.startsWith("r:"))
                names.insert(attribute.second);
        }
    };
    m_rest.visit(collect);
    for (const KEzuSequence &sequence : sequences) {
        sequence.markup.visit(collect);
        for (const KEzuEffect &effect : sequence.effects)
            effect.markup().visit(collect);
    }
    return names;
}

// Builds the whole timing from m_rest and the sequences, and changes neither. An element without a
// name means that there is nothing to write.
MarkupElement KEzuOperation::markup() const
{
    MarkupElement timing = m_rest;
    std::set<int> taken = ids();
    std::vector<MarkupElement> nodes;
    // With a slide it measures now. Without one it takes the stored length where there is one, and
    // else measures without the slide's help.
    const auto lengthOfPass = [this](const KEzuEffect &effect) { return m_slide || !m_letters.contains(effect.id()) ? passOf(effect, m_slide) : m_letters.value(effect.id()).length; };
    for (const KEzuSequence &sequence : sequences) {
        if (!sequence.effects.empty())
            nodes.push_back(SequenceWriter(sequence, &taken, lengthOfPass).write());
    }
    auto &others = rootList(timing)->children;
    // Sequences come first, then videos, sounds and the rest.
    nodes.insert(nodes.end(), others.begin(), others.end());
    if (nodes.empty() && !rootValue())
        return {};
    // Only the root value is left to write, so the empty list goes.
    if (nodes.empty())
        timing.child("p:tnLst")->child("p:par")->child("p:cTn")->removeChildren("p:childTnLst");
    else
        others = std::move(nodes);

    if (MarkupElement *builds = timing.child("p:bldLst")) {
        std::set<std::pair<unsigned, int>> used;
        for (const KEzuSequence &sequence : sequences) {
            // An effect without a group is looked up as group 0, so an entry with that number
            // stays for it.
            for (const KEzuEffect &effect : sequence.effects)
                used.insert({ effect.shape(), std::max(effect.group(), 0) });
        }
        const auto isUsed = [&used](const MarkupElement &build) {
            return used.count({ unsigned(build.number("spid")), int(build.number("grpId")) });
        };
        auto &all = builds->children;
        all.erase(std::remove_if(all.begin(), all.end(), [&](const MarkupElement &build) { return !isUsed(build); }), all.end());
        for (MarkupElement &build : all)
            m_slide && m_slide->isMasterKind() && build.name == "p:bldP" ? writeTemplates(&build) : void();
        if (all.empty())
            timing.removeChildren("p:bldLst");
    }
    return timing;
}

/// On layouts and masters a paragraph stands for its level: what moves it moves all such paragraphs of slides.
void KEzuOperation::writeTemplates(MarkupElement *build) const
{
    // Templates are made anew from the effects at each writing, so old ones must go first.
    build->removeChildren("p:tmplLst");
    const std::vector<AnimatedParagraph> paragraphs = paragraphsOf(m_slide->getShapeTree()->find(unsigned(build->number("spid"))));
    std::map<int, const KEzuEffect *> ofLevels;
    for (const KEzuEffect &effect : sequences.front().effects) {
        const int paragraph = effect.target().firstParagraph;
        // emplace() keeps what is there, so of several paragraphs with the same level the first
        // effect counts. Paragraphs that the text no longer has are skipped.
        if (isBuildOf(*build, effect.shape(), effect.group()) && paragraph >= 0 && paragraph < int(paragraphs.size()))
            ofLevels.emplace(paragraphs[size_t(paragraph)].level, &effect);
    }
    MarkupElement list { "p:tmplLst" };
    for (const auto &[level, effect] : ofLevels) {
        MarkupElement copy = effect->markup();
        // The effect itself is in the same timing, and its ids must not appear twice.
        copy.visit([](MarkupElement &inner) {
            if (inner.name == "p:cTn")
                inner.unset("id");
        });
        // Levels count from 0 here and from 1 in files, so level 0 is written as 1.
        list.add({ "p:tmpl" }).set("lvl", level + 1).add({ "p:tnLst" }).add(std::move(copy));
    }
    if (!list.children.empty())
        build->add(std::move(list));
}

// A root value alone is enough to be kept, in line with what markup() writes.
bool KEzuOperation::isEmpty() const
{
    return std::all_of(sequences.begin(), sequences.end(), [](const KEzuSequence &sequence) { return sequence.effects.empty(); })
        && rootList(const_cast<MarkupElement &>(m_rest))->children.empty() && !rootValue();
}

// Puts the timing back into the slide's record, or takes it out when it is empty. E_FAIL without a
// slide or a record.
HRESULT KEzuOperation::store()
{
    zav::KDTDAtom *record = m_slide ? m_slide->getRecord() : nullptr;
    if (!record)
        return E_FAIL;
    const auto former = timingOf(m_slide);
    // Nodes made since the last time get their ids before the comparison and the writing.
    numberNodes(former.get());
    // When nothing changed, nothing is written. Bytes that count characters are the exception:
    // they were converted while reading, so both sides look the same though the bytes are not.
    if (former->sequences == sequences && former->m_rest == m_rest && former->m_parts == m_parts && !countsCharacters(m_slide))
        return S_OK;
    // Sounds go with the last effect that plays them.
    const auto isSound = [](const zav::RawParts::Part &part) { return part.owner.startsWith(partPlace({})); };
    const bool hasSounds = std::any_of(m_parts.parts().begin(), m_parts.parts().end(), isSound);
    const std::set<QString> named = hasSounds ? namedParts() : std::set<QString>();
    // Must come before the copy for Stored is made, as that one has no slide to ask.
    measureLetters(*former);
    zav::RawParts parts;
    // Others may have changed the transition meanwhile.
    for (const zav::RawParts::Part &part : record->rawParts().parts()) {
        if (part.owner != QLatin1String(TimingPlace) && !isSound(part))
            parts.append(part);
    }
    for (const zav::RawParts::Part &part : m_parts.parts()) {
        if (isSound(part) && named.count(part.owner.section(QLatin1Char('#'), 1, 1)))
            parts.append(part);
    }
    if (!isEmpty()) {
        zbase::ByteSourcePtr bytes;
        // Templates need the slide's paragraphs, so here the markup is written at once. It is
        // remembered with its bytes, and the next reading needs no parsing.
        if (m_slide->isMasterKind()) { // only it knows which levels its paragraphs have
            const auto timing = std::make_shared<const MarkupElement>(markup());
            bytes = zbase::byteSource(timing->write());
            remember(bytes, timing);
        } else {
            bytes = std::make_shared<const Stored>(*this);
        }
        parts.append({ QLatin1String(TimingPlace), QLatin1String(TimingPlace), {}, bytes });
    }
    // The operation now has the same parts as the record, so storing it again without changes
    // finds nothing to do.
    m_parts = parts;
    return setKeptParts(m_slide, std::move(parts));
}
