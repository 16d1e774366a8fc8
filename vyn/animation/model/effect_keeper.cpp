// Effects follow the shapes and paragraphs that they move.
#include "core/chart/parts_listener.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/group_shape.h"
#include "core/edit/grouping.h"
#include "core/smartart/diagram.h"
#include "vyn/animation/model/shape_effects.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/presets/inherited_effects.h"
#include "vyn/animation/presets/media_playback.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/registration.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"

#include <algorithm>
#include <map>
#include <memory>
#include <set>

namespace {

/// To know a slide again. A later presentation may have one at the same address.
class KnownSlide {
public:
    // Implicit on purpose of its use: comparing a KnownSlide with a slide pointer builds one on
    // the spot. Holding the document weakly doesn't keep it alive. Without a document the address
    // alone tells slides apart.
    KnownSlide(ISlideBase *slide)
        : m_slide(slide)
    {
        if (const VynDocumentLayer *document = getDocumentLayer(slide->getSlideLayer()))
            m_document = document->life();
    }
    bool operator<(const KnownSlide &other) const
    {
        // Orders by the document first and then by address. owner_before() still works when the
        // document is gone, and as the weak pointer keeps the control block in memory, a later
        // document can't be taken for the former one.
        return m_document.owner_before(other.m_document) || (!other.m_document.owner_before(m_document) && m_slide < other.m_slide);
    }
    bool operator==(const KnownSlide &other) const { return !(*this < other) && !(other < *this); }

private:
    std::weak_ptr<const void> m_document;
    // Only compared, so it may outlive the slide.
    const void *m_slide;
};

bool isEmpty(const QString &paragraph)
{
    return paragraph.trimmed().isEmpty();
}

/// The diagram is there, and what moved in it is not.
bool hasLostPoint(ISlideBase *slide, const EffectTarget &target)
{
    // Null for effects that don't move a part of a diagram; those leave with false below.
    const QString point = target.point();
    drawing::AbstractShape *shape = point.isNull() ? nullptr : slide->getShapeTree()->find(target.shape);
    // False also when the whole shape is gone, which shapesRemoved() deals with by itself, or when
    // the point still has its shape.
    drawing::GroupShape *group = shape && !shapeOfPoint(shape, point) ? drawing::smartart::diagramAround(shape) : nullptr;
    if (!group)
        return false;
    // Some programs name what is said instead of what shows it.
    drawing::smartart::Diagram diagram(group);
    const auto &shown = diagram.model.shapes;
    // A diagram that can't be read proves nothing, so its effects stay. Otherwise the point has to
    // be missing both from the model and from the ids that the shown shapes carry.
    return diagram.isValid() && !diagram.model.find(point)
        && std::none_of(shown.begin(), shown.end(), [&](const auto &element) { return element.attribute("modelId") == point; });
}

/// What is left of effects that were made together begins as their first one did. False when nothing goes.
template <class Goes> bool removeEffects(KEzuSequence *sequence, Goes &&goes)
{
    auto &effects = sequence->effects;
    // The start of the first effect by shape and group; emplace() ignores the later ones. It has
    // to be noted before std::remove_if() moves the effects about.
    std::map<std::pair<unsigned, int>, KEzuEffect::Start> starts;
    const auto keyOf = [](const KEzuEffect &effect) { return std::make_pair(effect.shape(), effect.group()); };
    for (const KEzuEffect &effect : effects) {
        // Effects without a group begin for themselves and hand nothing on.
        if (effect.group() >= 0)
            starts.emplace(keyOf(effect), effect.start());
    }
    const auto gone = std::remove_if(effects.begin(), effects.end(), goes);
    if (gone == effects.end())
        return false;
    effects.erase(gone, effects.end());
    // The first one left of each group takes the noted start, then the entry goes so that the rest
    // keep theirs. Of click, after, after without the first, there remain click, after.
    for (KEzuEffect &effect : effects) {
        const auto start = starts.find(keyOf(effect));
        if (start == starts.end())
            continue;
        // Asked before it is set, because setStart() would separate the effect from its copies
        // even when nothing changes.
        if (std::as_const(effect).start() != start->second)
            effect.setStart(start->second);
        starts.erase(start);
    }
    return true;
}

/// The numbers of sounds and videos, also in groups.
void findMedia(const drawing::AbstractShape *shape, std::vector<const drawing::AbstractShape *> *found)
{
    // A shape comes before what it contains, and groups are searched to any depth.
    if (shape->hasMedia())
        found->push_back(shape);
    if (const auto *group = dynamic_cast<const drawing::GroupShape *>(shape)) {
        for (int i = 0; i < group->childCount(); ++i)
            findMedia(group->childAt(i), found);
    }
}

/// In milliseconds.
double lengthOfMedium(const drawing::AbstractShape *shape)
{
    // Needs a shape for which hasMedia() is true, as media() is used unchecked. The length starts
    // at 0 and stays so if the property isn't delivered.
    ZVALUE length = 0;
    shape->media()->GetProperty(MediaLength, &length);
    return double(length);
}

// Answers what happens to slides, shapes and texts by changing the timing of the slide. The
// methods that change something open a KEzuOperation, alter its sequences and end with store();
// without that call the change is lost with the operation. One instance serves all presentations,
// so what it remembers between calls, the slide orders and the lines that came or went, is kept
// together with its document or slide.
class EffectKeeper final : public AnimationKeeper {
public:
    void shapesAdded(ISlideBase *slide, const std::vector<unsigned> &shapes) override
    {
        std::vector<const drawing::AbstractShape *> media;
        for (const unsigned id : shapes) {
            if (const drawing::AbstractShape *shape = slide->getShapeTree()->find(id))
                findMedia(shape, &media);
        }
        // Left before the operation is opened, so that adding ordinary shapes doesn't touch the
        // timing.
        if (media.empty())
            return;
        constexpr size_t Most = 1000; // each is looked for among all others, and nobody means so many
        media.resize(std::min(media.size(), Most));
        KEzuOperation timing(slide);
        for (const drawing::AbstractShape *shape : media) {
            // A medium that already has its entry in the timing keeps it with its settings.
            if (timing.medium(shape->id()))
                continue;
            setMediaPlayback(timing, shape->id(), shape->media()->mediaKind() == MediaVideo, {}, lengthOfMedium(shape));
        }
        timing.store();
    }

    void shapesChanged(ISlideBase *slide, const std::vector<unsigned> &shapes) override
    {
        if (!timingBytes(slide))
            return;
        KEzuOperation timing(slide);
        std::set<unsigned> moved;
        // Starts at 1 because Most is divided by it.
        size_t effects = 1;
        for (const KEzuSequence &sequence : std::as_const(timing.sequences)) {
            effects += sequence.effects.size();
            for (const KEzuEffect &effect : sequence.effects)
                moved.insert(effect.shape());
        }
        constexpr size_t Most = 2000000; // each is held against all effects, and nobody moves so many
        // The budget is shared out among shapes: with 1999 effects the divisor is 2000, which
        // leaves 1000 shapes.
        size_t left = Most / effects;
        for (const unsigned id : shapes) {
            // The set lookup comes before the search in the shape tree, so shapes without effects
            // cost little. Once the budget is used up, the remaining ones are passed over.
            const drawing::AbstractShape *shape = left && moved.count(id) ? slide->getShapeTree()->find(id) : nullptr;
            if (!shape)
                continue;
            // Counts just the shapes that are worked on, not those passed over.
            --left;
            keepBackgroundEffects(&timing, shape, hasVisibleFormat(shape));
            completeEffects(&timing, shape);
        }
        timing.store();
    }

    void slidesChanged(const VynDocumentLayer *document, const std::vector<int> &before, const std::set<int> &moved) override
    {
        SlideOrder now;
        std::map<int, MusicOfSlide> found; ///< as the slides say it
        for (int i = 0; i < document->getSlideCount(CategorySlide); ++i) {
            ISlideBase *slide = document->getSlide(CategorySlide, i)->getSlide();
            const int id = document->getSlide(CategorySlide, i)->getSlideId();
            now.slides.push_back(id);
            if (!timingBytes(slide)) // most slides, and each change comes by all of them
                continue;
            std::vector<const drawing::AbstractShape *> media;
            for (int shape = 0; shape < slide->getShapeTree()->childCount(); ++shape)
                findMedia(slide->getShapeTree()->childAt(shape), &media);
            // A cheap look for the text in the stored bytes, before the timing is parsed: without
            // "numSld" no medium goes on over several slides.
            if (media.empty() || !timingBytes(slide)->read().contains("numSld"))
                continue;
            KEzuOperation timing(slide);
            for (const drawing::AbstractShape *shape : media) {
                // Only spans of more than one slide are noted. In all these maps a missing entry
                // means that the music stays on its own slide.
                if (const int slides = mediaPlayback(timing, shape->id()).slides; slides > 1)
                    found[id][shape->id()] = slides;
            }
        }
        const std::set<int> there(now.slides.begin(), now.slides.end());
        // Slides that are there now but weren't before: new ones, pasted ones, or ones that an
        // undo brings back.
        std::set<int> come = there;
        for (const int id : before)
            come.erase(id);
        // The remembered order that this change starts from. It must have the same slides, and the
        // music on those still there must be as remembered; if someone changed a span in between,
        // the history no longer holds. Another document voids it as well.
        const auto last = m_document.lock() != document->life().lock() ? m_orders.end() : std::find_if(m_orders.begin(), m_orders.end(), [&](const SlideOrder &own) {
            return own.slides == before && std::all_of(before.begin(), before.end(), [&](int id) { return !there.count(id) || musicOf(id, own.music) == musicOf(id, found); });
        });
        if (last != m_orders.end()) {
            // What came after this order was undone and can't be reached any more.
            m_orders.erase(last + 1, m_orders.end());
        } else {
            // A fresh start from what the slides say now. The slides that have just come are taken
            // out again, as they weren't part of the former order.
            m_orders = { { before, found, {} } };
            for (const int id : come)
                m_orders.back().music.erase(id);
        }
        m_document = document->life();
        const auto known = std::find_if(m_orders.begin(), m_orders.end(), [&now](const SlideOrder &own) { return own.slides == now.slides; });
        // The same order was there before, so its spans come back exactly as they were instead of
        // being worked out again. After moving a slide away and back, nothing is lost.
        if (known != m_orders.end()) {
            now = *known;
            // emplace() leaves remembered music alone and adds what the slide says itself only
            // where there is no entry.
            for (const int id : come) // cut before anybody looked
                now.music.emplace(id, musicOf(id, found));
            // It is appended again at the end as the newest, so the old entry goes with those
            // behind it.
            m_orders.erase(known, m_orders.end());
        } else {
            now.moved = moved;
            keepSpans(&now, found, come);
        }
        for (const int id : now.slides) {
            // Slides whose music is already right are left out, which spares a parse and a store
            // for each.
            if (musicOf(id, found) != musicOf(id, now.music))
                setMusic(document->getSlideById(id)->getSlide(), musicOf(id, found), musicOf(id, now.music));
        }
        constexpr size_t Most = 100; // steps of a slide on its way
        // One order is added for each call, so removing the oldest one at the limit is enough.
        if (m_orders.size() == Most)
            m_orders.erase(m_orders.begin());
        m_orders.push_back(std::move(now));
    }

    void shapesRemoved(ISlideBase *slide) override
    {
        if (!timingBytes(slide))
            return;
        KEzuOperation timing(slide);
        // Gathered first and removed later, because removing changes the sequences that are being
        // walked. Being a set, it names a shape once however many effects it has.
        std::set<unsigned> gone;
        const auto check = [&](unsigned shape) {
            // 0 stands for no shape, as for a sequence without a trigger.
            if (shape && !slide->getShapeTree()->find(shape))
                gone.insert(shape);
        };
        for (const KEzuSequence &sequence : timing.sequences) {
            // A sequence that waits for a click on a shape depends on it as much as the effects
            // that move it.
            check(sequence.trigger);
            for (const KEzuEffect &effect : sequence.effects)
                check(effect.shape());
        }
        for (const unsigned shape : gone)
            timing.RemoveShapeAnimations(shape);
        bool isAnyPointGone = false;
        // The operator doesn't stop at the first true, so removeEffects() runs for each sequence.
        for (KEzuSequence &sequence : timing.sequences)
            isAnyPointGone |= removeEffects(&sequence, [slide](const KEzuEffect &effect) { return hasLostPoint(slide, effect.target()); });
        if (!gone.empty() || isAnyPointGone)
            timing.store();
    }

    void designArrived(ISlideBase *page) override
    {
        if (timingBytes(page))
            withoutEffectsShownBelow(page).store();
    }

    void keepInPlace(ISlideBase *slide, const std::set<unsigned> &films) override
    {
        if (!timingBytes(slide))
            return;
        KEzuOperation timing(slide);
        timing.keepInPlace(films);
        timing.store();
    }

    bool hasLockedPath(ISlideBase *slide, unsigned shape) override
    {
        if (!timingBytes(slide))
            return false;
        // Reading needs no operation of its own, so it asks for the shared timing.
        const auto timing = timingOf(slide);
        return std::any_of(timing->sequences.begin(), timing->sequences.end(), [shape](const KEzuSequence &sequence) {
            return std::any_of(sequence.effects.begin(), sequence.effects.end(),
                [shape](const KEzuEffect &effect) { return effect.shape() == shape && effect.isPathLocked(); });
        });
    }

    void shapeMoved(ISlideBase *slide, unsigned shape, const QPointF &by) override
    {
        KEzuOperation timing(slide);
        for (KEzuSequence &sequence : timing.sequences) {
            for (KEzuEffect &effect : sequence.effects) {
                // The way is counted from where the shape lies. To stay in place on the slide it
                // moves the opposite way: a shape that goes 0.1 to the right gets a path that lies
                // 0.1 further left.
                if (effect.shape() == shape && effect.isPathLocked())
                    effect.setTurnedPath(effect.turnedPath().mapped(QTransform::fromTranslate(-by.x(), -by.y())));
            }
        }
        timing.store();
    }

    bool followsText(ISlideBase *slide, unsigned shape) override
    {
        // Perhaps the only line that moved comes back.
        if (std::any_of(m_gone.begin(), m_gone.end(), [=](const Line &line) { return line.shape == shape && line.slide == slide; }))
            return true;
        if (!timingBytes(slide))
            return false;
        // Who formats all texts of a slide asks for each.
        if (const auto timing = timingOf(slide); m_moved.timing != timing) {
            m_moved = { timing, {} };
            for (const KEzuSequence &sequence : timing->sequences) {
                for (const KEzuEffect &effect : sequence.effects) {
                    const EffectTarget target = effect.target();
                    bool &byParagraph = m_moved.shapes[target.shape];
                    // One effect on a paragraph is enough; effects on the whole shape don't undo
                    // it.
                    byParagraph = byParagraph || target.firstParagraph >= 0;
                }
            }
        }
        const auto moved = m_moved.shapes.find(shape);
        // Text matters to a shape whose paragraphs move by themselves, and to a placeholder that
        // has an effect of whatever sort.
        return moved != m_moved.shapes.end() && (moved->second || asPlaceholder(slide->getShapeTree()->find(shape)));
    }

    // Compares the text before and after, renumbers the paragraphs that effects name, and gives
    // new lines effects from their neighbours. The order counts: effects of vanished lines are
    // saved under their old numbers, then all are renumbered, then new lines copy, and at last
    // lines that came back get their saved effects in place of the copies.
    void textChanged(ISlideBase *slide, unsigned shape, const AnimatedParagraphs &former, const AnimatedParagraphs &after) override
    {
        AnimatedParagraphs before = former;
        size_t first = 0, last = 0; // how many stay at the begin and at the end
        const size_t common = qMin(before.size(), after.size());
        while (first < common && before[first].text == after[first].text)
            ++first;
        // Bounded by common - first, so that begin and end don't share a line. From A B C to A X B
        // C, first is 1 and last is 2, which leaves nothing removed and one line added.
        while (last < common - first && before[before.size() - 1 - last].text == after[after.size() - 1 - last].text)
            ++last;
        // Blank lines that came before a changed one pushed it down.
        const int start = int(first);
        while (first + last < before.size() && before.size() < after.size() && isEmpty(after[first].text) && !isEmpty(before[first].text)) {
            // A blank line is put into the former text as well, so that the changed line is
            // compared with itself. From "A" to "", "A2" the former text becomes "", "A": pushed
            // is 1, and one line was replaced by one.
            before.insert(before.begin() + int(first), after[first]);
            ++first;
        }
        const int pushed = int(first) - start;
        const int removed = int(before.size() - first - last), added = int(after.size() - first - last);
        constexpr size_t Most = 1000; // each is held against all effects, and nobody moves so many lines
        std::vector<int> fresh; ///< what has text now and hadn't
        for (int i = 0; i < added && fresh.size() < Most; ++i) {
            // Lines inside the change are compared by their place in it. One that had text is the
            // same line with other words and keeps its effects; one that was blank counts as new.
            const bool wasThere = i < removed && !isEmpty(before[first + size_t(i)].text);
            if (!wasThere && !isEmpty(after[first + size_t(i)].text))
                fresh.push_back(int(first) + i);
        }
        std::vector<int> shifted; ///< to another level
        for (size_t i = 0; i < after.size() && shifted.size() < Most; ++i) {
            const size_t former = i < first ? i : i >= first + size_t(added) ? i + size_t(removed) - size_t(added) : before.size();
            if ((former < before.size() && before[former].level != after[i].level) || std::find(fresh.begin(), fresh.end(), int(i)) != fresh.end())
                shifted.push_back(int(i));
        }
        const auto hasText = [](const AnimatedParagraphs &text) {
            return std::any_of(text.begin(), text.end(), [](const AnimatedParagraph &own) { return !isEmpty(own.text); });
        };
        // Plain typing within a line ends here, before the timing is parsed. It goes on if lines
        // or levels changed, if the text became empty or stopped being so, or if the slide counts
        // characters.
        if (!pushed && removed == added && shifted.empty() && hasText(before) == hasText(after) && !countsCharacters(slide))
            return;
        std::vector<int> neighbours; ///< of the fresh ones; -1 where the text has nothing else
        for (const int paragraph : fresh) {
            neighbours.push_back(findNeighbourParagraph(after, fresh, paragraph));
            // The neighbour lies behind, so it was the first line with text until now and began
            // the whole group. From now on it starts as the others of its level.
            if (neighbours.back() > paragraph)
                shifted.push_back(neighbours.back()); // it is no longer the first
        }
        const auto seen = std::find_if(after.begin(), after.end(), [](const AnimatedParagraph &own) { return !isEmpty(own.text); });
        // The first line with text keeps the start that people gave it. If there is none, the
        // number lies behind the last line and nothing is removed.
        shifted.erase(std::remove(shifted.begin(), shifted.end(), int(seen - after.begin())), shifted.end());
        KEzuOperation timing(slide);
        // Makes room for the blank lines first. From here on the effects count as `before` does,
        // which the next steps rely on.
        for (KEzuSequence &sequence : timing.sequences)
            moveEffects(sequence, shape, start, 0, pushed);
        std::vector<Line> gone;
        // Has to be read before the lines are renumbered, as it is looked up with the old numbers.
        const auto effects = removed ? effectsByParagraph(timing, shape) : std::map<int, EffectsOfLine>();
        for (int i = int(first); i < int(first) + removed && gone.size() < Most; ++i) {
            const QString &text = before[size_t(i)].text;
            // A line found again inside the change isn't gone. One without effects is noted with
            // an empty list for each sequence, so that it also comes back without any.
            if (!isEmpty(text) && std::none_of(after.begin() + first, after.begin() + first + added, [&](const AnimatedParagraph &own) { return own.text == text; }))
                gone.push_back({ slide, shape, text, effects.count(i) ? effects.at(i) : EffectsOfLine(timing.sequences.size()) });
        }
        for (KEzuSequence &sequence : timing.sequences) {
            moveEffects(sequence, shape, int(first), removed, added);
            // The new lines are in ascending order, so the second one can copy what the first one
            // has just got. -1 means that no other line has text, and effects left from a deleted
            // text are taken over.
            for (size_t i = 0; i < fresh.size(); ++i)
                neighbours[i] < 0 ? adoptTextEffects(sequence, shape, fresh[i]) : copyNeighbourEffects(timing, sequence, shape, fresh[i], neighbours[i]);
            for (const int paragraph : shifted)
                startWithLevel(timing, sequence, shape, paragraph, after);
        }
        // A line that comes back elsewhere was moved. Those that are dragged come before they go.
        std::vector<Line> come;
        for (const int paragraph : fresh) {
            come.push_back({ slide, shape, after[size_t(paragraph)].text, {} });
            // Cut and pasted: the line went with an earlier change of this text and now replaces
            // the copied effects with its own.
            if (const Line *line = findLine(m_gone, come.back()))
                setEffects(timing, shape, paragraph, line->effects);
        }
        for (const Line &line : gone) {
            const auto now = std::find_if(after.begin(), after.end(), [&](const AnimatedParagraph &own) { return own.text == line.text; });
            // Dragged: the line was inserted with the last change and now disappears from its old
            // place. Its effects go to where the text stands now.
            if (now != after.end() && findLine(m_come, line))
                setEffects(timing, shape, int(now - after.begin()), line.effects);
        }
        // Replaced only now, since both lists of the last change were still needed above.
        m_gone = std::move(gone);
        m_come = std::move(come);
        if (const drawing::AbstractShape *own = slide->getShapeTree()->find(shape))
            completeEffects(&timing, own);
        timing.store();
    }

private:
    using MusicOfSlide = std::map<unsigned, int>; ///< by medium: how many slides it goes on for, where that's more than its own
    // One state of the slide list: the ids in their order, and the music as it was then.
    struct SlideOrder {
        std::vector<int> slides;
        std::map<int, MusicOfSlide> music;
        std::set<int> moved; ///< since the order before
    };
    // An unknown slide and one without long music give the same empty map, so the two compare as
    // equal.
    static MusicOfSlide musicOf(int slide, const std::map<int, MusicOfSlide> &music) { return music.count(slide) ? music.at(slide) : MusicOfSlide(); }

    /// found: the music that there is. come: slides that the last order hasn't. One that was cut comes back as if it had been moved.
    void keepSpans(SlideOrder *now, std::map<int, MusicOfSlide> found, const std::set<int> &come) const
    {
        // Works out how far music goes in a new order. It looks for the former order to compare
        // with, collects what was moved since, and asks keptSpan() for each medium; spans of one
        // slide aren't written down.
        std::set<int> moved = now->moved;
        auto former = m_orders.rbegin();
        const auto hasAll = [&come](const SlideOrder &own) {
            return std::all_of(come.begin(), come.end(), [&own](int id) { return std::find(own.slides.begin(), own.slides.end(), id) != own.slides.end(); });
        };
        // The latest order that had all the slides that came. If there is one, they were cut and
        // are now pasted, and the steps in between count as one move. For really new slides none
        // is found, and the last order serves.
        if (const auto cut = std::find_if(former, m_orders.rend(), hasAll); cut != m_orders.rend()) {
            moved.insert(come.begin(), come.end());
            for (; former != cut; ++former)
                moved.insert(former->moved.begin(), former->moved.end());
        }
        // Slides that people drag one after the other belong together.
        const auto sorted = [](std::vector<int> slides) { return std::sort(slides.begin(), slides.end()), slides; };
        // Goes back as long as the step was a move and the slides are the same ones in another
        // order, so several drags are judged from the order before the first of them. That keeps
        // small changes from adding up.
        for (auto earlier = std::next(former); come.empty() && !former->moved.empty() && earlier != m_orders.rend() && sorted(earlier->slides) == sorted(former->slides); ++earlier) {
            moved.insert(former->moved.begin(), former->moved.end());
            former = earlier;
        }
        for (const auto &[id, music] : former->music) {
            if (std::find(now->slides.begin(), now->slides.end(), id) != now->slides.end())
                found[id] = music;
        }
        // The slides at which music begins, which keptSpan() gets beside the two orders and the
        // moved slides.
        std::set<int> starts;
        for (const auto &[id, music] : found)
            starts.insert(id);
        for (const auto &[id, music] : found) {
            for (const auto &[shape, slides] : music) {
                if (const int kept = keptSpan(slides, id, former->slides, now->slides, moved, starts); kept > 1)
                    now->music[id][shape] = kept;
            }
        }
    }

    // The newest one is last. slidesChanged() keeps at most 100 of them.
    std::vector<SlideOrder> m_orders; ///< one after another: music is as it was when people take a slide back to its place
    std::weak_ptr<const void> m_document; ///< whose they are

    static void setMusic(ISlideBase *slide, const MusicOfSlide &former, const MusicOfSlide &now)
    {
        MusicOfSlide all = now;
        // A medium that no longer goes on goes back to one slide; emplace() doesn't touch those
        // that have a new number. With 3 slides for a medium before and no entry now, it gets 1.
        for (const auto &[shape, slides] : former)
            all.emplace(shape, 1);
        KEzuOperation timing(slide);
        for (const auto &[id, slides] : all) {
            const drawing::AbstractShape *shape = slide->getShapeTree()->find(id);
            KMovieInformation playback = mediaPlayback(timing, id);
            // std::exchange() puts the new number into the playback and returns the old one for
            // the comparison, so the call below already gets the changed settings.
            if (shape && shape->hasMedia() && slides != std::exchange(playback.slides, slides))
                setMediaPlayback(timing, id, shape->media()->mediaKind() == MediaVideo, playback, lengthOfMedium(shape));
        }
        timing.store();
    }

    using EffectsOfLine = std::vector<std::vector<KEzuEffect>>; ///< by sequence
    // A line of text with the effects that it had, recognised by its slide, shape and words. The
    // outer index of its effects is the number of the sequence.
    struct Line {
        KnownSlide slide;
        unsigned shape;
        QString text;
        EffectsOfLine effects;
    };
    std::vector<Line> m_gone, m_come; ///< with the last change of a text
    struct {
        std::shared_ptr<const KEzuOperation> timing;
        std::map<unsigned, bool> shapes; ///< whether some of its paragraphs move alone
    } m_moved; ///< on the slide that was last asked for

    static const Line *findLine(const std::vector<Line> &lines, const Line &wanted)
    {
        // The first match counts, so equal lines of a shape aren't told apart. The pointer holds
        // until the list is replaced.
        const auto found = std::find_if(lines.begin(), lines.end(), [&](const Line &own) { return own.slide == wanted.slide && own.shape == wanted.shape && own.text == wanted.text; });
        return found == lines.end() ? nullptr : &*found;
    }

    static bool isOfParagraph(const KEzuEffect &effect, unsigned shape, int paragraph)
    {
        const EffectTarget target = effect.target();
        // The effect has to move this paragraph alone; one on a range that contains it doesn't
        // count.
        return target.shape == shape && target.firstParagraph == paragraph && target.lastParagraph == paragraph;
    }

    static std::map<int, EffectsOfLine> effectsByParagraph(const KEzuOperation &timing, unsigned shape)
    {
        std::map<int, EffectsOfLine> found;
        for (size_t i = 0; i < timing.sequences.size(); ++i) {
            for (const KEzuEffect &effect : timing.sequences[i].effects) {
                const EffectTarget target = effect.target();
                // Skips effects on several paragraphs. Those on the whole shape pass as -1 and -1
                // and land under -1, which textChanged() doesn't look up.
                if (target.shape != shape || target.firstParagraph != target.lastParagraph)
                    continue;
                EffectsOfLine &own = found[target.firstParagraph];
                // Each list gets a place for every sequence, so an index means the same one in
                // both.
                own.resize(timing.sequences.size());
                own[i].push_back(effect);
            }
        }
        return found;
    }

    /// In place of those that it has, among those of the lines around it. What began them all begins with the first line.
    static void setEffects(KEzuOperation &timing, unsigned shape, int paragraph, const EffectsOfLine &wanted)
    {
        // The number of sequences may have changed since the line was noted; those without a
        // counterpart are left alone.
        for (size_t s = 0; s < std::min(wanted.size(), timing.sequences.size()); ++s) {
            std::map<int, KEzuEffect::Start> starts; ///< by group
            for (const KEzuEffect &effect : std::as_const(timing.sequences[s]).effects) {
                // Noted before the old effects go: a returning effect of the same group takes this
                // start, so the group begins as it did with the copy.
                if (effect.group() >= 0 && isOfParagraph(effect, shape, paragraph))
                    starts.emplace(effect.group(), effect.start());
            }
            auto &old = timing.sequences[s].effects;
            old.erase(std::remove_if(old.begin(), old.end(), [=](const KEzuEffect &effect) { return isOfParagraph(effect, shape, paragraph); }), old.end());
            const auto &effects = std::as_const(timing.sequences[s]).effects;
            const auto next = std::find_if(effects.begin(), effects.end(), [=](const KEzuEffect &effect) { return isOfText(effect, shape) && effect.target().firstParagraph > paragraph; });
            const auto last = std::find_if(effects.rbegin(), effects.rend(), [=](const KEzuEffect &effect) { return isOfText(effect, shape) && effect.target().firstParagraph < paragraph; });
            int place = int((last == effects.rend() ? next : last.base()) - effects.begin());
            for (KEzuEffect effect : wanted[s]) {
                effect.setTarget({ shape, paragraph, paragraph });
                if (const auto start = starts.find(std::as_const(effect).group()); start != starts.end())
                    effect.setStart(start->second);
                // place goes on by one, which keeps the order in which the effects were noted.
                timing.insert(std::move(effect), int(s), place++);
            }
        }
    }

    static void completeEffects(KEzuOperation *timing, const drawing::AbstractShape *shape)
    {
        // The loop runs over the very lists that completeNewEffect() gets through timing, so it
        // counts on their number of effects staying the same.
        for (const KEzuSequence &sequence : std::as_const(timing->sequences)) {
            for (const KEzuEffect &effect : sequence.effects) {
                if (effect.shape() == shape->id())
                    completeNewEffect(timing, effect.id(), shape);
            }
        }
    }

    /// The first effect of a text begins as people told it, the others as those of their level do.
    static void startWithLevel(const KEzuOperation &timing, KEzuSequence &sequence, unsigned shape, int paragraph, const AnimatedParagraphs &text)
    {
        const int level = text[size_t(paragraph)].level;
        // What other lines of this level wait for, taken from the first suitable effect of each
        // group. The one that begins the group is left out: its click belongs to the whole text,
        // not to its level.
        std::map<int, KEzuEffect::Start> usual; ///< by group
        std::set<int> begun;
        for (const KEzuEffect &effect : std::as_const(sequence.effects)) {
            const EffectTarget target = effect.target();
            // insert() reports whether the group is met for the first time, which marks its first
            // effect on this shape.
            const bool isFirst = target.shape == shape && effect.group() >= 0 && begun.insert(effect.group()).second;
            const int own = target.shape == shape ? target.firstParagraph : -1;
            if (!isFirst && own >= 0 && own != paragraph && own < int(text.size()) && text[size_t(own)].level == level)
                usual.emplace(effect.group(), effect.start());
        }
        begun.clear();
        for (KEzuEffect &effect : sequence.effects) {
            const EffectTarget target = std::as_const(effect).target();
            const int group = std::as_const(effect).group();
            if (target.shape != shape || group < 0)
                continue;
            const bool isFirst = begun.insert(group).second;
            const TextBuild build = textBuild(timing, effect);
            // The group's first effect and texts that move as one object stay as they are. With no
            // other line of the level to follow, the build and the level decide.
            if (!isFirst && target.firstParagraph == paragraph && build != TextBuild::AsOneObject)
                effect.setStart(usual.count(group) ? usual[group] : startOfLevel(build, level));
        }
    }

    static bool isOfText(const KEzuEffect &effect, unsigned shape)
    {
        const EffectTarget target = effect.target();
        return target.shape == shape && target.firstParagraph >= 0;
    }

    /// After `removed` paragraphs became `added` ones.
    static void moveEffects(KEzuSequence &sequence, unsigned shape, int first, int removed, int added)
    {
        const auto moved = [=](int paragraph) {
            // Lines before the change keep their number, those behind it move by the difference,
            // and those within it are held to the last new one. With first 2, three removed and
            // one added, 3 becomes 2 and 5 becomes 3.
            return paragraph < first ? paragraph : paragraph >= first + removed ? paragraph + added - removed : qMin(paragraph, first + added - 1);
        };
        removeEffects(&sequence, [&](const KEzuEffect &effect) {
            const EffectTarget target = effect.target();
            // Goes if its whole range lies in lines that have no counterpart; in the example above
            // those are 3 and 4. A range that reaches beyond them shrinks instead.
            return isOfText(effect, shape) && target.firstParagraph >= first + added && target.lastParagraph < first + removed;
        });
        for (KEzuEffect &effect : sequence.effects) {
            EffectTarget target = std::as_const(effect).target();
            // Effects whose numbers stay are passed over, because setTarget() would separate their
            // markup from copies for nothing.
            if (!isOfText(effect, shape) || (moved(target.firstParagraph) == target.firstParagraph && moved(target.lastParagraph) == target.lastParagraph))
                continue;
            // With the first line removed and nothing added, the start of a range from 0 to 2
            // would become -1, the mark for the whole text. It is raised to 0, which gives 0 to 1.
            target.firstParagraph = qMax(0, moved(target.firstParagraph));
            target.lastParagraph = qMax(target.firstParagraph, moved(target.lastParagraph));
            effect.setTarget(target);
        }
    }

    /// The nearest one with text before it, or else behind it. Fresh ones count once they are behind us.
    static int findNeighbourParagraph(const AnimatedParagraphs &text, const std::vector<int> &fresh, int paragraph)
    {
        // May find a new line too: textChanged() works through them from the top, so that one
        // already has its effects.
        for (int i = paragraph - 1; i >= 0; --i) {
            if (!isEmpty(text[size_t(i)].text))
                return i;
        }
        for (int i = paragraph + 1; i < int(text.size()); ++i) {
            // New lines behind this one have no effects yet and would give nothing to copy.
            if (!isEmpty(text[size_t(i)].text) && std::find(fresh.begin(), fresh.end(), i) == fresh.end())
                return i;
        }
        return -1;
    }

    static bool isMoved(const KEzuSequence &sequence, unsigned shape, int paragraph)
    {
        // Ranges count as well, so a line within one needs no effect of its own.
        return std::any_of(sequence.effects.begin(), sequence.effects.end(), [=](const KEzuEffect &effect) {
            const EffectTarget target = effect.target();
            return target.shape == shape && target.firstParagraph >= 0 && target.firstParagraph <= paragraph && target.lastParagraph >= paragraph;
        });
    }

    /// What moved a text that was deleted moves the first that is written in its place.
    static void adoptTextEffects(KEzuSequence &sequence, unsigned shape, int paragraph)
    {
        for (KEzuEffect &effect : sequence.effects) {
            // All effects of the text shrink to this one line. Further new lines then find it as
            // their neighbour and copy from it.
            if (isOfText(effect, shape))
                effect.setTarget({ shape, paragraph, paragraph });
        }
    }

    /// A new paragraph moves as the one beside it, if that moves at all.
    static void copyNeighbourEffects(KEzuOperation &timing, KEzuSequence &sequence, unsigned shape, int paragraph, int neighbour)
    {
        if (isMoved(sequence, shape, paragraph))
            return;
        // The distance from the first element gives the number, so sequence has to be an element
        // of timing.sequences and not a copy.
        const int number = int(&sequence - timing.sequences.data());
        // Runs from the back, so that an insertion doesn't shift the places still to be looked at.
        for (int i = int(sequence.effects.size()) - 1; i >= 0; --i) {
            const EffectTarget target = std::as_const(sequence.effects[size_t(i)]).target();
            if (!isOfText(sequence.effects[size_t(i)], shape) || target.firstParagraph > neighbour || target.lastParagraph < neighbour)
                continue;
            // Copied before the insertion, which may move the effects in memory.
            KEzuEffect copy = sequence.effects[size_t(i)];
            copy.setTarget({ shape, paragraph, paragraph });
            // Right behind the neighbour's effect if the new line follows it, otherwise right
            // before it, so that lines play in reading order.
            timing.insert(std::move(copy), number, neighbour < paragraph ? i + 1 : i);
        }
    }
};

using drawing::smartart::ShownPoint;

const ShownPoint *findPoint(const std::vector<ShownPoint> &points, const QString &shape)
{
    // Points into the vector. The callers use the distance from its start as the place of the
    // shape, so the vector must not change meanwhile.
    const auto found = std::find_if(points.begin(), points.end(), [&](const ShownPoint &own) { return own.shape == shape; });
    return found == points.end() ? nullptr : &*found;
}

/// The shape that shows now what the former one showed; null when nothing does.
QString successor(const std::vector<ShownPoint> &before, const std::vector<ShownPoint> &after, const QString &shape)
{
    // A shape that is still shown follows itself, whatever happened around it.
    if (findPoint(after, shape))
        return shape;
    const ShownPoint *former = findPoint(before, shape);
    if (former && !former->point.isEmpty()) {
        // A point may have several shapes: the second one follows the second one.
        const auto isOfPoint = [former](const ShownPoint &own) { return own.point == former->point; };
        // Counts the shapes of the same point before the former one. For the second shape left is
        // 1: the first match uses it up, and the second one is returned.
        auto left = std::count_if(before.data(), former, isOfPoint);
        for (const ShownPoint &own : after) {
            if (isOfPoint(own) && left-- == 0)
                return own.shape;
        }
    }
    // The only one of now shows what another one did, unless it was there before.
    const ShownPoint *only = former && after.size() == 1 ? &after.front() : nullptr;
    // Known by its shape or by its point; either means that it has a history of its own and
    // replaces nothing.
    const bool wasThere = only && std::any_of(before.begin(), before.end(),
        [only](const ShownPoint &own) { return own.shape == only->shape || (!own.point.isEmpty() && own.point == only->point); });
    return only && !wasThere ? only->shape : QString();
}

void setPoint(KEzuEffect *effect, const QString &point)
{
    // Changes a copy of the target and writes it back, so that setTarget() brings the new id to
    // all behaviours and not just to the first. Without "a:dgm" the target is written back as it
    // was.
    EffectTarget target = std::as_const(*effect).target();
    if (MarkupElement *own = target.graphic.child("a:dgm"))
        own->set("id", point);
    effect->setTarget(target);
}

/// Something of each group that moves `previous` comes again for a new shape; without a previous one it comes before the rest.
/// start: of the later one of the two.
void copyNodeEffects(KEzuOperation &timing, size_t sequence, const QString &previous, const QString &added, unsigned diagram,
    KEzuEffect::Start start)
{
    auto &effects = timing.sequences[sequence].effects;
    std::set<int> groups;
    for (int i = 0; i < int(effects.size()); ++i) {
        KEzuEffect copy = effects[size_t(i)];
        const EffectTarget target = std::as_const(copy).target();
        const bool isSource = target.shape == diagram && !target.point().isNull() && (previous.isNull() || target.point() == previous);
        // One effect of each group is copied. Effects without a group all have -1, so together
        // they give one copy.
        if (!isSource || !groups.insert(std::as_const(copy).group()).second)
            continue;
        // Without a previous shape the new one comes first: the copy keeps the start of the effect
        // that it goes before, and that effect gets `start`. Otherwise the copy gets it.
        setPoint(&copy, added);
        (previous.isNull() ? effects[size_t(i)] : copy).setStart(start);
        timing.insert(std::move(copy), int(sequence), previous.isNull() ? i : i + 1);
        // Steps over the pair, or the loop would meet the effect that was pushed on.
        ++i;
    }
}

/// Shapes that were made to move together do it in the order in which the diagram shows them. What began them all begins
/// with the new first one.
void reorderGroupByPlayOrder(KEzuOperation &timing, size_t sequence, unsigned diagram, int group, const std::vector<ShownPoint> &order)
{
    auto &effects = timing.sequences[sequence].effects;
    std::vector<std::pair<int, KEzuEffect>> ranked;
    // The places that the group holds now. Its effects are handed out among these alone, so others
    // in between stay where they are.
    std::vector<size_t> places;
    bool isReversed = false;
    for (size_t i = 0; i < effects.size(); ++i) {
        const KEzuEffect &effect = effects[i];
        const EffectTarget target = effect.target();
        const ShownPoint *point = target.shape == diagram && effect.group() == group ? findPoint(order, target.point()) : nullptr;
        if (!point)
            continue;
        const MarkupElement *build = std::as_const(timing).build(effect), *way = build ? build->find("a:bldDgm") : nullptr;
        // One effect whose build runs in reverse is enough to turn the order for the whole group.
        isReversed |= way && way->isOn("rev");
        places.push_back(i);
        ranked.emplace_back(int(point - order.data()), effect);
    }
    if (ranked.empty())
        return;
    // Who came first and how it started, before the sorting.
    const int former = ranked.front().second.id();
    const KEzuEffect::Start start = ranked.front().second.start();
    // Stable, so that several effects on one shape keep their order among themselves.
    std::stable_sort(ranked.begin(), ranked.end(),
        [isReversed](const auto &a, const auto &b) { return isReversed ? a.first > b.first : a.first < b.first; });
    KEzuEffect &first = ranked.front().second;
    // The old first one and the new first one swap their starts. If A began with a click and B
    // with the previous one, and B now leads, B gets the click and A goes with it.
    if (std::as_const(first).id() != former) {
        const auto old = std::find_if(ranked.begin(), ranked.end(), [former](const auto &own) { return own.second.id() == former; });
        old->second.setStart(std::as_const(first).start());
        first.setStart(start);
    }
    for (size_t i = 0; i < places.size(); ++i)
        effects[places[i]] = std::move(ranked[i].second);
}

/// What points of that level wait for. The first effect tells nothing: it begins all of them.
KEzuEffect::Start startOfPoints(const std::vector<KEzuEffect> &effects, unsigned diagram, const std::vector<ShownPoint> &order, int level)
{
    bool isFirst = true;
    for (const KEzuEffect &effect : effects) {
        const ShownPoint *point = effect.shape() == diagram ? findPoint(order, effect.target().point()) : nullptr;
        // WithPrevious is passed over, since shapes that accompany another one say nothing about
        // what the level waits for. It is the answer only when nothing else is found.
        if (point && !isFirst && point->level == level && effect.start() != KEzuEffect::WithPrevious)
            return effect.start();
        // Turns false with the first effect on a shown point and stays so.
        isFirst &= !point;
    }
    return KEzuEffect::WithPrevious;
}

/// Shapes that a diagram got move as those before them do.
void OnSmartArtChanged(drawing::GroupShape *diagram, const std::vector<ShownPoint> &before, const std::vector<ShownPoint> &after)
{
    ISlideBase *slide = getSlideBase(diagram);
    // Without a former list there is nothing to tell new shapes from old ones by.
    if (!slide || !timingBytes(slide) || before.empty())
        return;
    const unsigned id = diagram->id();
    const auto isOfDiagram = [id](const KEzuEffect &effect) {
        const EffectTarget target = effect.target();
        return target.shape == id && !target.point().isNull();
    };
    KEzuOperation timing(slide);
    for (size_t s = 0; s < timing.sequences.size(); ++s) {
        auto &effects = timing.sequences[s].effects;
        if (std::none_of(effects.begin(), effects.end(), isOfDiagram))
            continue;
        // Effects first go over to the shapes that replace theirs. Otherwise such a shape would
        // look unanimated below and might get copies as well.
        for (KEzuEffect &effect : effects) {
            const QString now = isOfDiagram(effect) ? successor(before, after, std::as_const(effect).target().point()) : QString();
            if (!now.isNull() && now != std::as_const(effect).target().point())
                setPoint(&effect, now);
        }
        QString previous; // that has effects
        for (const ShownPoint &own : after) {
            const auto isOn = [&](const KEzuEffect &effect, const QString &point) { return isOfDiagram(effect) && effect.target().point() == point; };
            const bool isAnimated = std::any_of(effects.begin(), effects.end(), [&](const KEzuEffect &effect) { return isOn(effect, own.shape); });
            // Asks successor() the other way round: a shape that took the place of a former one
            // isn't new, even though its id is.
            const bool isNew = !findPoint(before, own.shape) && successor(after, before, own.shape).isNull();
            if (!isAnimated && isNew) {
                // The first shape of its point waits as its level does; further shapes of the same
                // point accompany it. Stepping back by one is possible because &own points into
                // the vector, and front() is checked first.
                const bool isLeader = own.level >= 0 && (&own == &after.front() || (&own - 1)->point != own.point);
                copyNodeEffects(timing, s, previous, own.shape, id, isLeader ? startOfPoints(effects, id, after, own.level) : KEzuEffect::WithPrevious);
            }
            // A new shape becomes the previous one at once, so that several in a row follow each
            // other and don't all land behind the same one.
            if (isAnimated || isNew)
                previous = own.shape;
        }
        // Gathered beforehand, because reordering replaces the effects that this loop reads.
        std::set<int> groups;
        for (const KEzuEffect &effect : effects) {
            if (isOfDiagram(effect) && effect.group() >= 0)
                groups.insert(effect.group());
        }
        for (const int group : groups)
            reorderGroupByPlayOrder(timing, s, id, group, after);
    }
    timing.store();
}

/// The members of groups that were taken apart, by their slide, and which of them took over clicks on the group.
/// Others that move alike go each their own way when they are grouped, such as the wheels of a car.
std::map<std::pair<KnownSlide, std::set<unsigned>>, unsigned> s_loose;

/// A group that was taken apart to change something in it moves as one again.
void onGrouped(ISlideBase *slide, const QList<drawing::AbstractShape *> &members, unsigned group)
{
    std::set<unsigned> inside;
    for (const drawing::AbstractShape *member : members)
        inside.insert(member->id());
    KEzuOperation timing(slide);
    for (const auto &[loose, trigger] : s_loose) {
        std::set<unsigned> left;
        // Members that were deleted in the meantime don't stand in the way; what counts is those
        // still on the slide.
        if (loose.first == slide)
            std::copy_if(loose.second.begin(), loose.second.end(), std::inserter(left, left.end()), [=](unsigned id) { return slide->getShapeTree()->find(id); });
        // All that is left of the old group has to be in the new one, which may hold further
        // shapes. std::includes() needs sorted ranges, which sets are.
        if (!left.empty() && std::includes(inside.begin(), inside.end(), left.begin(), left.end()))
            joinEffects(&timing, left, trigger, group);
    }
    timing.store();
}

void onInherited(const QList<drawing::AbstractShape *> &former, const QList<drawing::AbstractShape *> &heirs)
{
    ISlideBase *slide = former.isEmpty() ? nullptr : getSlideBase(former.first());
    if (!slide || !timingBytes(slide) || heirs.isEmpty())
        return;
    // Several former shapes with an heir are a grouping. A single one was taken apart or replaced
    // by what follows.
    if (former.size() > 1)
        return onGrouped(slide, former, heirs.first()->id());
    KEzuOperation timing(slide);
    const unsigned trigger = handOverEffects(&timing, former.first()->id(), heirs);
    timing.store();
    std::set<unsigned> members;
    for (const drawing::AbstractShape *heir : heirs)
        members.insert(heir->id());
    // Only groups are remembered, to be joined again by onGrouped(). If the same members come
    // apart once more, the new trigger replaces the old one.
    if (former.first()->isGroupShape())
        s_loose.insert_or_assign({ slide, std::move(members) }, trigger);
}

/// The "seriesIdx" or "categoryIdx" of what an effect moves: below 0 for all of them.
int partOfChart(const KEzuEffect &effect, unsigned chart, const char *index)
{
    const EffectTarget target = effect.target();
    const MarkupElement *part = target.shape == chart ? target.graphic.child("a:chart") : nullptr;
    // -1 for other shapes and for effects that name no part of the chart, so these match no series
    // or category.
    return part ? int(part->number(index, -1)) : -1;
}

/// A new part moves as the one beside it, if that moves at all: each time behind or before it.
bool copyPartEffects(KEzuOperation &timing, size_t sequence, unsigned chart, const char *index, int neighbour, int added, bool isBehind)
{
    bool isChanged = false;
    const auto &effects = timing.sequences[sequence].effects;
    for (int i = 0; neighbour >= 0 && i < int(effects.size()); ++i) {
        std::vector<KEzuEffect> copies;
        // Takes a whole run of adjacent effects on the neighbour, so that the copies stay together
        // as one block, too.
        for (int next = i; next < int(effects.size()) && partOfChart(effects[size_t(next)], chart, index) == neighbour; ++next) {
            copies.push_back(effects[size_t(next)]);
            EffectTarget target = std::as_const(copies.back()).target();
            // "a:chart" is there: partOfChart() has just read the neighbour's index from it, and
            // that isn't negative.
            target.graphic.child("a:chart")->set(index, added);
            copies.back().setTarget(target);
        }
        if (copies.empty())
            continue;
        const int count = int(copies.size());
        int place = isBehind ? i + count : i;
        for (KEzuEffect &copy : copies)
            timing.insert(std::move(copy), int(sequence), place++);
        // Steps over the run and its copies, together with the loop's own step. With two effects
        // at 3, i becomes 6 and then 7, wherever the copies went.
        i += 2 * count - 1;
        isChanged = true;
    }
    return isChanged;
}

/// Other programs' effects that show a chart part by part.
void onChartChanged(drawing::AbstractShape *frame, const chart::ShownParts &before, const chart::ShownParts &after)
{
    ISlideBase *slide = getSlideBase(frame);
    if (!slide || !timingBytes(slide))
        return;
    const unsigned id = frame->id();
    const auto has = [](const std::vector<int> &all, int series) { return std::find(all.begin(), all.end(), series) != all.end(); };
    const int points = qMax(1, after.points); // those of an emptied chart come back as the first one
    KEzuOperation timing(slide);
    bool isChanged = false;
    for (size_t s = 0; s < timing.sequences.size(); ++s) {
        // A new series moves as the one before it, the first one as the second, and therefore at
        // least two are needed.
        for (size_t i = 0; after.series.size() > 1 && i < after.series.size(); ++i) {
            if (!has(before.series, after.series[i]))
                isChanged |= copyPartEffects(timing, s, id, "seriesIdx", after.series[i ? i - 1 : 1], after.series[i], i > 0);
        }
        // Each new category copies the one before it, which may itself be new: from 3 to 5 points,
        // 3 copies 2, and then 4 copies 3.
        for (int point = qMax(1, before.points); point < points; ++point)
            isChanged |= copyPartEffects(timing, s, id, "categoryIdx", point - 1, point, true);
        isChanged |= removeEffects(&timing.sequences[s], [&](const KEzuEffect &effect) {
            const int series = partOfChart(effect, id, "seriesIdx");
            // A series has to have been shown before to count as removed; an index that was
            // unknown even then is left alone. Categories go by their number.
            return (has(before.series, series) && !has(after.series, series)) || partOfChart(effect, id, "categoryIdx") >= points;
        });
    }
    if (isChanged)
        timing.store();
}

// Static because setAnimationKeeper() gets its address, and because it remembers things from one
// call to the next.
EffectKeeper s_keeper;

}

void registerEffectKeeper()
{
    // From here on the core calls in: the keeper for slides, shapes and texts, and the three
    // listeners for diagrams, for shapes that take the place of others, and for charts.
    setAnimationKeeper(&s_keeper);
    drawing::smartart::setDiagramListener(OnSmartArtChanged);
    drawing::setHeirListener(onInherited);
    chart::setPartsListener(onChartChanged);
}
