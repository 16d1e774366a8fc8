/*
 * Turns the animations of a page into markup that old programs can follow, and writes it with the
 * sounds that it names. Effects are first reduced to whole shapes, while they are still effects
 * and not yet markup. Then the markup is built, its paragraph ranges become character ranges, and
 * only then are its bytes taken. Sounds are looked up last, in the same markup, so that their
 * names match those in the bytes.
 */
#include "vyn/io/content/timing_source.h"

#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/timing/sounds.h"
#include "vyn/io/compatibility/animation_compatibility.h"
#include "vyn/io/content/content_tags.h"
#include "vyn/io/content/export_client.h"
#include "vyn/io/content/export_env.h"
#include "vyn/io/content/page_source.h"
#include "vyn/io/content/text_source.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

#include <map>
#include <set>
#include <utility>
#include <vector>

/// Old files count characters where ours name paragraphs.
static void bindToCharacters(MarkupElement *timing, ISlideBase *page)
{
    // Both ends of the range count, from 0. With paragraphs of 5, 3 and 4 characters, the range 1
    // to 2 becomes 5 to 12. An end past the last paragraph gives the end of the text.
    timing->visit([page](MarkupElement &target) {
        MarkupElement *place = target.name == "p:spTgt" ? target.child("p:txEl") : nullptr;
        const MarkupElement *range = place ? place->child("p:pRg") : nullptr;
        drawing::AbstractShape *shape = range ? page->getShapeTree()->find(unsigned(target.number("spid"))) : nullptr;
        auto *text = shape && shape->hasTextFrame() ? dynamic_cast<KTextStreamBase *>(shape->textFrame()->textstream()) : nullptr;
        if (!text)
            return;
        const int first = int(range->number("st")), last = int(range->number("end"));
        int start = 0, number = 0, from = 0, to = 0;
        for (const TxPara &paragraph : text->data().paras) {
            from = number == first ? start : from;
            start += paragraph.length;
            to = number++ <= last ? start : to;
        }
        // This also removes the element behind range, so its numbers are read before.
        place->children.clear();
        ToldPositions positions(text);
        place->add({ "p:charRg" }).set("st", positions.of(from)).set("end", positions.of(to));
    });
}

/// Old programs know no parts of diagrams and charts, and no paragraphs of what they see as a picture. The whole comes with the
/// first part that comes and goes with the last that goes: a solution mustn't be seen before its time.
static void aimAtWholes(KEzuOperation *timing, ISlideBase *page)
{
    // Filled from all sequences before the loop below empties them. An effect without paragraphs
    // counts as a part, too, if it shares shape and group with one that has some.
    std::set<std::pair<unsigned, int>> builds; ///< of texts in pictures
    for (const KEzuSequence &sequence : timing->sequences) {
        for (const KEzuEffect &effect : sequence.effects) {
            const EffectTarget target = effect.target();
            const drawing::AbstractShape *shape = target.firstParagraph < 0 ? nullptr : page->getShapeTree()->find(target.shape);
            if (shape && isShownAsPicture(shape))
                builds.emplace(target.shape, effect.group());
        }
    }
    for (KEzuSequence &sequence : timing->sequences) {
        // The pointers in ofWholes lead into this list, so it stays unchanged while
        // sequence.effects is filled anew.
        const std::vector<KEzuEffect> effects = std::exchange(sequence.effects, {});
        const auto isOfPart = [&](const KEzuEffect &effect) {
            return !effect.target().graphic.name.isEmpty() || builds.count({ effect.shape(), effect.group() });
        };
        std::map<std::pair<unsigned, int>, const KEzuEffect *> ofWholes; ///< for each shape and kind of effect
        for (const KEzuEffect &effect : effects) {
            const std::pair<unsigned, int> key(effect.shape(), effect.kind());
            const bool isExit = effect.kind() == KEzuEffect::Exit;
            // The first entrance stays, but each exit replaces the one before. If three parts come
            // and go, the entrance of the first and the exit of the third remain. Other kinds
            // never get in here, so such effects of parts are dropped below.
            if (isOfPart(effect) && (isExit || (effect.kind() == KEzuEffect::Entrance && !ofWholes.count(key))))
                ofWholes[key] = &effect;
        }
        bool isClickLeft = false; ///< by an effect that is gone; the next one has it
        for (const KEzuEffect &effect : effects) {
            const bool isPart = isOfPart(effect);
            const auto whole = ofWholes.find({ effect.shape(), effect.kind() });
            isClickLeft = isClickLeft || effect.start() == KEzuEffect::OnClick;
            // Effects without a shape pass the first test; those whose shape isn't on the page go.
            if ((effect.shape() && !page->getShapeTree()->find(effect.shape())) || (isPart && (whole == ofWholes.end() || whole->second != &effect)))
                continue;
            sequence.effects.push_back(effect);
            KEzuEffect &kept = sequence.effects.back();
            // The exchange stands first so that the click is used up even if the effect starts on
            // click by itself. Several clicks lost in a row become one.
            if (std::exchange(isClickLeft, false) && kept.start() != KEzuEffect::OnClick)
                kept.setStart(KEzuEffect::OnClick);
            if (isPart) {
                kept.setTarget({ effect.shape() });
                kept.setGroup(-1);
            }
        }
    }
}

// The kept piece comes in addition to the simplified markup, not instead of it.
void writeSlideTiming(KVynExportEnv &env, KContentWriter &out, ISlideBase *page)
{
    // Layouts are kept as a whole.
    if (page->getCategory() != CategoryLayout
        && (KAnimCompatibilityHelper::hasP14Anim(page) || KAnimCompatibilityHelper::needExportAnimation12(page, isShownAsPicture)))
        writePiece(out, content::KeptTiming, page, PresentationPiece::Timing);
    KEzuOperation timing(page);
    aimAtWholes(&timing, page);
    MarkupElement markup = timing.markup();
    if (markup.name.isEmpty())
        return;
    bindToCharacters(&markup, page);
    KAttributes list;
    list.addBytes(content::Bytes, markup.write());
    markup.visit([&](const MarkupElement &element) {
        if (element.name != "p:audio")
            return;
        const MarkupElement *file = element.find("p:sndTgt");
        const KEzuSoundEffect sound = file ? keptSound(element, timing.parts()) : KEzuSoundEffect();
        if (sound.kind != KEzuSoundEffect::Plays)
            return;
        // Joins the name used in the bytes to the index of the registered sound. The list only
        // points to this entry, and is itself written once all sounds are in.
        KAttributes *entry = out.appendNewAttributes();
        entry->addString(content::Name, file->value("r:embed")).addInt(content::Index, env.registerSound(sound.data, sound.name));
        list.addPointer(content::TimingSound, entry);
    });
    out.element(content::Timing, list);
}
