/*
 * Builds effects from the entries of the catalogue and reshapes them later on: other presets and
 * variants, texts taken apart into paragraphs, other shapes as targets, and options such as size
 * or colour. A new effect goes from buildEffectFromPreset through insertBuilt, which splits it if
 * wanted, inserts the pieces and notes in the timing how they were built. Pieces of one effect
 * share a group number, by which later functions find them together. Most functions change a
 * KEzuOperation or an effect in memory and leave storing to the caller; handOverEffects for a page
 * stores by itself.
 */
#include "vyn/animation/presets/preset_effects.h"

#include "core/base/file_units.h"
#include "core/drawing/angle.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape.h"
#include "core/markup/dml.h"
#include "core/smartart/diagram.h"
#include "core/store/raw_parts.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "vyn/animation/model/shape_effects.h"
#include "vyn/animation/presets/color_mode.h"
#include "vyn/animation/presets/preset_steps.h"
#include "vyn/animation/presets/text_units.h"
#include "vyn/animation/timing/sounds.h"
#include "vyn/model/animation/effect_types.h"
#include "vyn/model/shapes/individual_shape.h"

#include <QCoreApplication>
#include <QRandomGenerator>

#include <algorithm>
#include <map>

namespace {

constexpr double Thousandths = 1000;

bool isSeen(const QString &text)
{
    return !text.trimmed().isEmpty();
}

const EffectCatalogueEntry::Variant *findVariant(const EffectCatalogueEntry &preset, int number)
{
    for (const EffectCatalogueEntry::Variant &variant : preset.variants) {
        // Number 0 stands for the preset's own variant. Null is returned when the preset has no
        // variant with the number.
        if (variant.number == (number ? number : preset.variant))
            return &variant;
    }
    return nullptr;
}

/// Writes preset and behaviours into the effect; its id, target, start and delay stay.
void fill(KEzuEffect *effect, const EffectCatalogueEntry &preset, int variantNumber, const EffectTarget &target)
{
    static constexpr const char *kinds[] = { "entr", "exit", "emph", "path", "verb", "mediacall" };
    MarkupElement &time = *effect->markup().child("p:cTn");
    const EffectCatalogueEntry::Variant *variant = findVariant(preset, variantNumber);
    // The kind is kept between 1 and 6 before it picks a name, so 1 gives "entr" and 6 gives
    // "mediacall", and no other number reaches beyond the list.
    time.set("presetID", preset.inFiles).set("presetClass", kinds[qBound(1, preset.kind, 6) - 1]);
    // A preset without a fitting variant brings a subtype of its own.
    time.set("presetSubtype", variant ? variant->inFiles : preset.subtype);
    time.set("fill", preset.passes ? QString() : QStringLiteral("hold"));
    effect->setAcceleration(preset.accelerates);
    effect->setDeceleration(preset.decelerates);
    effect->behaviours() = behavioursOf(preset, variant, target.shape);
    effect->setTarget(target);
    // Other letters need another font, so translations say which.
    if (preset.option == EffectCatalogueEntry::Font)
        setEffectFont(effect, QCoreApplication::translate("EffectCatalogueEntry", effectFont(*effect).toUtf8().constData()));
    time.set("dur", preset.length ? QString::number(preset.length) : QString());
    // One of the three is set in either case, so a former text unit doesn't outlive a change of
    // the preset. Negative numbers mean that the preset says nothing; letters goes before
    // letterDelay.
    if (preset.letters >= 0)
        effect->setTextUnit(KEzuEffect::ByLetter, preset.letters);
    else if (preset.letterDelay >= 0)
        effect->setTextDelay(KEzuEffect::ByLetter, preset.letterDelay);
    else
        effect->setTextUnit(KEzuEffect::AllAtOnce);
}

/// What a behaviour changes, and which of several that change the same.
using BehaviourKey = std::pair<QByteArray, int>;

// The key is the name of the element with the attributes that it changes, then a count. Two p:set
// behaviours for style.opacity give "p:set style.opacity" with 0 and with 1, so they can be told
// apart although they change the same.
std::vector<BehaviourKey> keysOf(const std::vector<MarkupElement> &behaviours)
{
    std::vector<BehaviourKey> keys;
    for (const MarkupElement &behaviour : behaviours) {
        QByteArray name = behaviour.name;
        if (const MarkupElement *list = behaviour.find("p:attrNameLst")) {
            for (const MarkupElement &attribute : list->children)
                name += ' ' + attribute.text.toUtf8();
        }
        const auto isSame = [&](const BehaviourKey &key) { return key.first == name; };
        keys.emplace_back(name, int(std::count_if(keys.begin(), keys.end(), isSame)));
    }
    return keys;
}

/// Gives the element what differs between the two others.
void carryOver(const MarkupElement &was, const MarkupElement &is, MarkupElement *own)
{
    // Both sides are gone through, so that an attribute which only one of them has is noticed as
    // well. Where the two agree, own isn't touched: if both say 500 and people made it 800, it
    // stays 800.
    for (const auto *side : { &was, &is }) {
        for (const auto &attribute : side->attributes) {
            const char *name = attribute.first.constData();
            if (was.value(name) != is.value(name))
                own->set(name, is.has(name) ? is.value(name) : QString());
        }
    }
    for (const auto *side : { &was, &is }) {
        for (const MarkupElement &child : side->children) {
            const char *name = child.name.constData();
            const MarkupElement *before = was.child(name), *after = is.child(name);
            if (before && after && *before == *after)
                continue;
            // Elements that hold timing are entered, so that single values which people changed
            // inside them survive. Others are replaced as a whole. A target that is present stays
            // as it is, because the effect goes on moving the same shape.
            MarkupElement *present = own->child(name);
            if (!after)
                own->removeChildren(name);
            else if (!present)
                own->add(*after);
            else if (child.name == "p:cBhvr" || child.name == "p:cTn" || child.name == "p:stCondLst" || child.name == "p:cond")
                carryOver(before ? *before : MarkupElement(), *after, present);
            else if (child.name != "p:tgtEl")
                *present = *after;
        }
    }
}

/// The same for lists of behaviours. Those that people or other programs added stay, and so do changed times and points.
/// False when one that would change is gone.
bool carryOver(const std::vector<MarkupElement> &was, const std::vector<MarkupElement> &is, std::vector<MarkupElement> *own)
{
    const std::vector<BehaviourKey> before = keysOf(was), after = keysOf(is);
    const auto indexOf = [](const std::vector<BehaviourKey> &keys, const BehaviourKey &key) {
        const auto found = std::find(keys.begin(), keys.end(), key);
        return found == keys.end() ? -1 : int(found - keys.begin());
    };
    size_t place = 0; // behind the last one that was met
    for (size_t i = 0; i < is.size(); ++i) {
        // The keys of own are made again in each round, since behaviours may have been inserted
        // before.
        const int former = indexOf(before, after[i]), present = indexOf(keysOf(*own), after[i]);
        // A behaviour that both variants know and own still has takes over the difference. One
        // that is new goes behind the last that was met, which keeps the order of the new variant.
        // One that is missing in own matters only if it would have changed.
        if (former >= 0 && present >= 0) {
            carryOver(was[size_t(former)], is[i], &(*own)[size_t(present)]);
            place = size_t(present) + 1;
        } else if (former < 0) {
            own->insert(own->begin() + int(std::min(place, own->size())), is[i]);
            ++place;
        } else if (!(was[size_t(former)] == is[i])) {
            return false;
        }
    }
    for (size_t i = 0; i < was.size(); ++i) {
        const int present = indexOf(after, before[i]) < 0 ? indexOf(keysOf(*own), before[i]) : -1;
        if (present >= 0)
            own->erase(own->begin() + present);
    }
    return true;
}

/// Finds behaviours by what they change, in the order of the effect.
template <class Effect, class Visit> void visitBehaviours(Effect &effect, Visit &&visit)
{
    for (auto &behaviour : effect.behaviours()) {
        // The first attribute name decides. Behaviours without one are visited, too, with an empty
        // name.
        const MarkupElement *name = behaviour.find("p:attrName");
        visit(behaviour, name ? name->text : QString());
    }
}

void setText(KEzuEffect *effect, const char *attribute, const QString &value)
{
    // Only behaviours that have a text value already are changed. Nothing is added, so an effect
    // without the attribute stays as it is.
    visitBehaviours(*effect, [&](auto &behaviour, const QString &name) {
        auto *text = behaviour.find("p:strVal");
        if (name == QLatin1String(attribute) && text)
            text->set("val", value);
    });
}

QString textOf(const KEzuEffect &effect, const char *attribute)
{
    QString found;
    visitBehaviours(effect, [&](auto &behaviour, const QString &name) {
        const MarkupElement *text = behaviour.find("p:strVal");
        // The first value that isn't null is kept, even if later behaviours change the same
        // attribute.
        if (found.isNull() && name == QLatin1String(attribute) && text)
            found = text->value("val");
    });
    return found;
}

}

KEzuEffect buildEffectFromPreset(const EffectCatalogueEntry &preset, const EffectTarget &target, int variant)
{
    KEzuEffect effect({ "p:par" });
    fill(&effect, preset, variant, target);
    // Media begin after what comes before them, other effects wait for a click until the caller
    // says otherwise.
    effect.setStart(preset.kind == KEzuEffect::Media ? KEzuEffect::AfterPrevious : KEzuEffect::OnClick);
    effect.setDelay(0);
    return effect;
}

void changePreset(KEzuEffect *effect, const EffectCatalogueEntry &preset, int variant)
{
    // fill() writes the attribute for what happens at the end anew, so whether the effect rewinds
    // is noted before and set again afterwards.
    const bool rewinds = effect->rewinds();
    if (preset.kind != KEzuEffect::MotionPath)
        effect->setTurnsBack(false);
    fill(effect, preset, variant, effect->target());
    if (rewinds)
        effect->setRewinds(true);
}

void changePreset(KEzuOperation *timing, int id, const EffectCatalogueEntry &preset)
{
    // The id has to belong to an effect of this timing, as the result of find is used unchecked.
    changePreset(timing->find(id), preset);
    SyncTextUnit(timing, id);
}

static bool isRandom(const KEzuEffect &effect)
{
    constexpr int InFiles = 24;
    // Compared with the number used in files, not with that of the catalogue. Other kinds of
    // effect may have the same number for something else.
    return effect.preset() == InFiles && (effect.kind() == KEzuEffect::Entrance || effect.kind() == KEzuEffect::Exit);
}

// Returns a copy in which each random entrance or exit has become a certain one, and null when
// there is none, so the given timing can be used as it is. The original keeps its random effects,
// which lets a later call draw others.
std::unique_ptr<KEzuOperation> withRandomPresets(const KEzuOperation &timing)
{
    const auto hasRandom = [](const KEzuSequence &sequence) { return std::any_of(sequence.effects.begin(), sequence.effects.end(), isRandom); };
    if (std::none_of(timing.sequences.begin(), timing.sequences.end(), hasRandom))
        return nullptr;
    static constexpr int presets[] = { 3, 22, 2, 4, 18, 8, 21, 16, 5, 12, 20, 13, 14, 9, 6, 10, 48, 50, 31, 44, 29, 39, 17, 34, 23, 42, 45, 40, 26, 46,
        25, 30, 32, 49, 15, 47, 43, 33, 36, 19, 53, 28 };
    auto settled = std::make_unique<KEzuOperation>(timing);
    for (KEzuSequence &sequence : settled->sequences) {
        for (KEzuEffect &effect : sequence.effects) {
            const int number = presets[QRandomGenerator::global()->bounded(int(std::size(presets)))];
            if (!isRandom(effect))
                continue;
            // Copied before changePreset writes over acceleration, deceleration and the steps of
            // the text, which are put back from here.
            const KEzuEffect own = effect;
            changePreset(&effect, *findEffectCatalogueEntry(effect.kind(), number));
            // Only what it does is a matter of chance.
            effect.setAcceleration(own.acceleration());
            effect.setDeceleration(own.deceleration());
            const TextDelay delay = textDelay(own);
            // The delay between parts of a text is either a time or a share, and each has its own
            // function to set it.
            delay.isTime ? effect.setTextDelay(own.textUnit(), delay.value) : effect.setTextUnit(own.textUnit(), delay.value);
        }
    }
    return settled;
}

// Gives the effect another variant of its preset without losing what people changed in it. False
// when the preset is unknown, the number is 0 or isn't among its variants, or the behaviours that
// would have to change are gone.
bool setVariant(KEzuEffect *effect, int number)
{
    const EffectCatalogueEntry *preset = presetOf(*effect);
    const EffectCatalogueEntry::Variant *variant = preset && number ? findVariant(*preset, number) : nullptr;
    if (!variant)
        return false;
    const EffectCatalogueEntry::Variant *former = findVariant(*preset, variantOf(*effect));
    if (former == variant)
        return true;
    // What comes along moves the same, for as long.
    const auto made = [&](const EffectCatalogueEntry::Variant *own) {
        KEzuEffect other = buildEffectFromPreset(*preset, effect->target(), own->number);
        other.setDuration(effect->duration());
        return other;
    };
    // Two fresh effects, one for each variant, show what the variant alone makes different. Both
    // get the duration of the real one, so that lengths don't count as a difference.
    const KEzuEffect was = made(former), is = made(variant);
    // Worked on as a copy: carryOver may have changed a part before it returns false, and the
    // effect must then stay as it was.
    std::vector<MarkupElement> behaviours = effect->behaviours();
    if (!carryOver(was.behaviours(), is.behaviours(), &behaviours))
        return false;
    effect->behaviours() = std::move(behaviours);
    effect->markup().child("p:cTn")->set("presetSubtype", variant->inFiles);
    return true;
}

bool canLastOn(const EffectCatalogueEntry *preset)
{
    // Builds an effect without a target just to ask it, since the entry itself doesn't say so.
    return preset && !preset->isRandom && buildEffectFromPreset(*preset, {}).lastsOn();
}

bool canLastOn(const KEzuEffect &effect)
{
    constexpr int StyleEmphasis = 79; // takes a moment at first, but changes the text at once
    const EffectCatalogueEntry *preset = presetOf(effect);
    // Three ways to last on: the preset does so by nature, it is the one named above, or a change
    // of colour that was set to happen at once.
    return canLastOn(preset) || (preset && preset->number == StyleEmphasis) || (hasColorMode(effect) && GetColorMode(effect) == ColorMode::AtOnce);
}

// ---- Paragraphs ----

AnimatedParagraphs paragraphsOf(const drawing::AbstractShape *shape)
{
    // Stays empty for shapes without a text frame or without text, which callers take as the sign
    // that there is nothing to split.
    std::vector<AnimatedParagraph> found;
    drawing::AbstractTextFrame *frame = shape && shape->hasTextFrame() ? const_cast<drawing::AbstractShape *>(shape)->textFrame() : nullptr;
    const auto *text = frame && frame->hasText() ? dynamic_cast<const KTextStreamBase *>(frame->textstream()) : nullptr;
    if (!text)
        return found;
    int start = 0;
    for (const TxPara &paragraph : text->data().paras) {
        // The length of a paragraph includes the mark that ends it, which is left out of the text
        // but counted for the next start. With lengths 3 and 4 the texts are 2 characters from 0
        // and 3 characters from 3.
        found.push_back({ int(getPropBagValue(paragraph.pap.get(), Pap::Level)), text->data().text.mid(start, paragraph.length - 1) });
        start += paragraph.length;
    }
    return found;
}

KEzuEffect::Start startOfLevel(TextBuild build, int level)
{
    // ByParagraph lets level 0 wait for clicks, and each build after it one level more. With the
    // build right behind ByParagraph, levels 0 and 1 wait and level 2 comes along with the one
    // before.
    return build >= TextBuild::ByParagraph && level <= int(build) - int(TextBuild::ByParagraph) ? KEzuEffect::OnClick : KEzuEffect::WithPrevious;
}

/// Effects for the paragraphs of a text, made like the given one. withBody: the shape behind the text comes first, and goes
/// last.
static std::vector<KEzuEffect> takeApart(const KEzuEffect &whole, const std::vector<AnimatedParagraph> &paragraphs, TextBuild build,
    bool withBody)
{
    std::vector<KEzuEffect> effects;
    for (int i = 0; i < int(paragraphs.size()); ++i) {
        // Blank paragraphs get no effect but keep their number, since targets count them. For A, a
        // blank one and B, the effects aim at 0 and 2.
        if (!isSeen(paragraphs[size_t(i)].text))
            continue;
        KEzuEffect effect = whole;
        effect.setTarget({ whole.shape(), i, i });
        // The body takes the start of the whole effect, and the first paragraph behind it then
        // begins as its level says. Without a body the first paragraph keeps the start of the
        // whole.
        if (effects.empty() && withBody && whole.kind() != KEzuEffect::Exit) {
            effects.push_back(whole);
            effects.back().setTarget({ whole.shape(), -1, -1, true });
        }
        if (!effects.empty())
            effect.setStart(startOfLevel(build, paragraphs[size_t(i)].level));
        effects.push_back(std::move(effect));
    }
    // Here every paragraph is blank, as loops above would have made an effect otherwise. The first
    // paragraph stands in for the text.
    if (effects.empty() && !paragraphs.empty()) {
        if (withBody && whole.kind() != KEzuEffect::Exit) {
            effects.push_back(whole);
            effects.back().setTarget({ whole.shape(), -1, -1, true });
        }
        effects.push_back(whole);
        effects.back().setTarget({ whole.shape(), 0, 0 }); // the text is still to come
        if (effects.size() > 1)
            effects.back().setStart(startOfLevel(build, paragraphs.front().level));
    }
    // On the way out the text goes first, so the body is added last and begins like a paragraph of
    // level 0.
    if (!effects.empty() && withBody && whole.kind() == KEzuEffect::Exit) {
        effects.push_back(whole);
        effects.back().setTarget({ whole.shape(), -1, -1, true });
        effects.back().setStart(startOfLevel(build, 0));
    }
    return effects;
}

static EffectTarget shapeOfDiagram(const drawing::AbstractShape *diagram, const QString &point)
{
    EffectTarget target { diagram->id() };
    target.graphic.name = "p:graphicEl";
    target.graphic.add({ "a:dgm" }).set("id", point).set("bldStep", "sp");
    return target;
}

/// The same for the shapes of a diagram, which come one with the other.
static std::vector<KEzuEffect> splitSmartArtEffect(const KEzuEffect &whole, const drawing::AbstractShape *diagram)
{
    std::vector<KEzuEffect> effects;
    // The first shape keeps the start of the whole effect. The result is empty when the diagram
    // shows no points, and insertBuilt then falls back to one effect.
    for (const QString &point : pointsOfDiagram(diagram)) {
        effects.push_back(whole);
        effects.back().setTarget(shapeOfDiagram(diagram, point));
        if (effects.size() > 1)
            effects.back().setStart(KEzuEffect::WithPrevious);
    }
    return effects;
}

void writeBuild(MarkupElement *element, TextBuild build)
{
    if (element->name == "p:bldGraphic") {
        const bool isWhole = build == TextBuild::AsOneObject;
        // Left alone when it says so already, as clearing would lose the details of how the
        // diagram is built.
        if (isWhole == bool(element->child("p:bldAsOne")))
            return;
        element->children.clear();
        isWhole ? element->add({ "p:bldAsOne" }) : element->add({ "p:bldSub" }).add({ "a:bldDgm" }).set("bld", "one");
        return;
    }
    element->unset("bldLvl");
    // Deeper levels are written as "p" with a bldLvl, which textBuild turns back into the same
    // build. The level was removed above, so none is left over from a deeper build.
    element->set("build", build == TextBuild::AsOneObject ? QString() : build == TextBuild::AllAtOnce ? QStringLiteral("allAtOnce") : QStringLiteral("p"));
    if (build > TextBuild::ByParagraph)
        element->set("bldLvl", int(build) - 1);
}

/// Such effects do nothing to what lies behind the text.
static bool isOfTextOnly(const EffectCatalogueEntry *preset)
{
    return preset && GetAnimationTypeByEffect(preset->number) == EffectClass::Text;
}

void completeNewEffect(KEzuOperation *timing, int id, const drawing::AbstractShape *shape)
{
    const KEzuEffect *effect = std::as_const(*timing).find(id);
    const auto *own = dynamic_cast<const VynIndividualShape *>(shape);
    // Only a placeholder without paragraphs counts as empty. An effect for the whole shape counts
    // as well only if nothing of the shape can be seen, since otherwise there is a fill or line to
    // move.
    const bool isEmpty = own && own->isPlaceholder() && own->hasTextFrame() && paragraphsOf(shape).empty()
        && (effect->target().firstParagraph >= 0 || !hasVisibleFormat(shape));
    if (isEmpty == effect->waitsForContent())
        return;
    MarkupElement &time = *timing->find(id)->markup().child("p:cTn");
    time.set("nodePh", isEmpty ? QStringLiteral("1") : QString());
    auto &ends = partOfTimeNode(time, "p:endCondLst").children;
    const auto isOwnBegin = [id](const MarkupElement &condition) {
        const MarkupElement *node = condition.child("p:tn");
        return condition.is("evt", "begin") && node && int(node->number("val")) == id;
    };
    // Taken out in either case, so that it isn't there twice when it is added again below.
    // Conditions of other kinds stay.
    ends.erase(std::remove_if(ends.begin(), ends.end(), isOwnBegin), ends.end());
    if (isEmpty) {
        ends.push_back({ "p:cond" });
        // The effect ends at the event of its own beginning. It refers to its own id, which is why
        // the effect must be in the timing before this is called.
        ends.back().set("evt", "begin").set("delay", 0).add({ "p:tn" }).set("val", id);
    } else if (ends.empty()) {
        // No empty list is left in the markup once the condition is gone.
        time.removeChildren("p:endCondLst");
    }
}

/// Takes an effect of a whole shape apart, if that is wanted and it has text, and puts the pieces in its place.
static std::vector<int> insertBuilt(KEzuOperation *timing, KEzuEffect effect, const drawing::AbstractShape *shape, TextBuild build,
    int sequence, int index)
{
    const std::vector<AnimatedParagraph> paragraphs = paragraphsOf(shape);
    const bool hasLook = hasVisibleFormat(shape);
    std::vector<KEzuEffect> effects;
    // A shape without paragraphs is treated as a diagram. The body gets an effect of its own only
    // if there is something to see and the preset reaches beyond the text.
    if (build != TextBuild::AsOneObject)
        effects = paragraphs.empty() ? splitSmartArtEffect(effect, shape) : takeApart(effect, paragraphs, build, hasLook && !isOfTextOnly(presetOf(effect)));
    // An effect that belongs to a group already keeps it; otherwise its pieces get a free one.
    // Later changes find the pieces by this number.
    const int group = effect.group() >= 0 ? effect.group() : timing->freeGroup(shape->id());
    for (KEzuEffect &piece : effects)
        piece.setGroup(group);
    // Nothing to split, or no wish to: the effect goes in whole, and the build is noted as such.
    // So at least one id is returned, and callers may use the first.
    if (effects.empty()) {
        build = TextBuild::AsOneObject;
        effects.push_back(std::move(effect));
    }
    std::vector<int> ids;
    for (KEzuEffect &piece : effects) {
        // A build entry is needed for texts and for split effects. For others it is written only
        // if there is one already, so that it doesn't say something else.
        if (!paragraphs.empty() || build != TextBuild::AsOneObject || std::as_const(*timing).build(piece)) {
            MarkupElement &element = timing->ensureBuild(piece);
            writeBuild(&element, build);
            if (element.name == "p:bldP")
                element.set("animBg", hasLook ? QStringLiteral("1") : QString());
        }
        // The index moves on with each piece and keeps them in order, while a negative one appends
        // them one after the other. What follows needs the id, which is known only after the
        // insertion.
        ids.push_back(timing->insert(std::move(piece), sequence, index < 0 ? -1 : index++).id());
        SyncTextUnit(timing, ids.back());
        completeNewEffect(timing, ids.back(), shape);
    }
    return ids;
}

// Called with whether the shape itself, apart from its text, can be seen. If it can, each group of
// paragraph effects gets an effect for the body unless it has one; if not, the effects for the
// body are removed.
void keepBackgroundEffects(KEzuOperation *timing, const drawing::AbstractShape *shape, bool isSeen)
{
    const unsigned id = shape->id();
    for (size_t s = 0; s < timing->sequences.size(); ++s) {
        auto &effects = timing->sequences[s].effects;
        std::set<int> done;
        for (int i = 0; i < int(effects.size()); ++i) {
            if (std::as_const(effects[size_t(i)]).shape() != id)
                continue;
            // A copy, because the list is changed below while values of this effect are still
            // needed.
            const KEzuEffect effect = effects[size_t(i)];
            const EffectTarget target = effect.target();
            MarkupElement *build = timing->build(effect);
            if (!build || build->name != "p:bldP" || isOfTextOnly(presetOf(effect)))
                continue;
            if (isSeen)
                build->set("animBg", 1);
            // Effects that move shape and text as one need no separate effect for the body.
            if (!build->has("build") || build->is("build", "whole"))
                continue;
            if (target.isBackground && !isSeen) {
                // The next one waits for the click instead.
                if (i + 1 < int(effects.size()) && std::as_const(effects[size_t(i) + 1]).group() == effect.group())
                    effects[size_t(i) + 1].setStart(effect.start());
                // The index steps back, so that the loop goes on with the effect that has moved
                // up. The check for a background below then ends this round.
                effects.erase(effects.begin() + i--);
            }
            const auto isBody = [&](const KEzuEffect &other) {
                return other.shape() == id && other.group() == effect.group() && other.target().isBackground;
            };
            // done lets each group through once. Paragraphs that come later in the same group
            // would otherwise each ask for a body.
            if (target.isBackground || !isSeen || !done.insert(effect.group()).second || std::any_of(effects.begin(), effects.end(), isBody))
                continue;
            // Looks for the end of the unbroken run of this group, behind which the body of an
            // exit goes.
            int last = i;
            while (last + 1 < int(effects.size()) && std::as_const(effects[size_t(last) + 1]).group() == effect.group()
                && std::as_const(effects[size_t(last) + 1]).shape() == id)
                ++last;
            const bool isExit = effect.kind() == KEzuEffect::Exit;
            KEzuEffect body = effect;
            // For an exit the body goes last and begins like a paragraph of level 0. For others it
            // takes the place and the start of the first paragraph, and that paragraph then begins
            // by its level.
            body.setTarget({ id, -1, -1, true });
            (isExit ? body : effects[size_t(i)]).setStart(startOfLevel(textBuild(*timing, effect), 0));
            timing->insert(std::move(body), int(s), isExit ? last + 1 : i);
            // With the body added, a run from 2 to 4 reaches to 5. The index is set to 5, so the
            // loop continues behind it.
            i = last + 1;
        }
    }
}

bool isTextReversed(const KEzuOperation &timing, const KEzuEffect &effect)
{
    const MarkupElement *build = timing.build(effect);
    return build && build->isOn("rev");
}

// Turns the order of the paragraphs round by exchanging effects among the places that they hold
// now. Effects of other shapes between them, and that of the body, don't move. Nothing happens
// when the order is already the wanted one.
void setTextReversed(KEzuOperation *timing, int id, bool on)
{
    const KEzuOperation::EffectPos chosen = timing->placeOf(id);
    if (chosen.index < 0 || isTextReversed(*timing, *timing->find(id)) == on)
        return;
    timing->ensureBuild(*timing->find(id)).set("rev", on ? QStringLiteral("1") : QString());
    auto &effects = timing->sequences[size_t(chosen.sequence)].effects;
    const KEzuEffect own = effects[size_t(chosen.index)];
    // What comes along with the paragraph before it goes on doing so.
    std::vector<size_t> places;
    std::vector<std::vector<KEzuEffect>> steps;
    std::vector<KEzuEffect::Start> starts;
    for (size_t i = 0; i < effects.size(); ++i) {
        const KEzuEffect &effect = effects[i];
        if (effect.shape() != own.shape() || effect.group() != own.group() || effect.target().firstParagraph < 0)
            continue;
        places.push_back(i);
        // A step is what begins together: an effect that doesn't come with the previous one opens
        // a new step, and those that do are added to it.
        if (steps.empty() || effect.start() != KEzuEffect::WithPrevious) {
            steps.emplace_back();
            starts.push_back(effect.start());
        }
        steps.back().push_back(effect);
    }
    // Only what moves changes its place; the clicks stay.
    std::reverse(steps.begin(), steps.end());
    auto place = places.cbegin();
    for (size_t i = 0; i < steps.size(); ++i) {
        // The starts stay in their order while the steps change theirs. From A on click, B with it
        // and C after the previous come C on click, then A after the previous with B still along.
        steps[i].front().setStart(starts[i]);
        for (KEzuEffect &effect : steps[i])
            effects[*place++] = std::move(effect);
    }
}

/// Large numbers take longer to count up.
static void setTextEffectDuration(KEzuEffect *effect, const drawing::AbstractShape *shape)
{
    QString text;
    // The line break keeps numbers at the end of one paragraph from running into those of the
    // next.
    for (const AnimatedParagraph &paragraph : paragraphsOf(shape))
        text += paragraph.text + QLatin1Char('\n');
    int digits = 0, count = 0;
    for (const TextNumber &number : ScanNumbers(text)) {
        digits += number.digits;
        ++count;
    }
    // Whole division: numbers with 1 and 4 digits give 5 / 2 = 2 and so 2 seconds. Averages of 3
    // to 5 give 3 seconds, larger ones 5. A text without numbers keeps the duration of the preset.
    const int average = count ? digits / count : 0;
    if (average)
        effect->setDuration((average <= 2 ? average : average <= 5 ? 3 : 5) * MsPerSecond);
}

// Adds a new effect for the shape and returns the ids of what it became: several when it is split,
// and one when it moves the shape as a whole. A negative index puts it at the end.
std::vector<int> addPreset(KEzuOperation *timing, drawing::AbstractShape *shape, const EffectCatalogueEntry &preset, TextBuild build,
    int sequence, int index)
{
    // In files the shapes of a diagram are none of the slide's, and other programs would find nothing to move.
    if (drawing::GroupShape *diagram = drawing::smartart::diagramAround(shape))
        shape = diagram;
    KEzuEffect effect = buildEffectFromPreset(preset, { shape->id() });
    const bool hasText = !paragraphsOf(shape).empty();
    if (preset.number == DynamicNumberEffect)
        setTextEffectDuration(&effect, shape);
    // Such an effect goes to the body alone, whatever build was asked for, and gets neither a
    // group nor a build entry.
    if (hasText && GetAnimationTypeByEffect(preset.number) == EffectClass::FillAndLineColor) {
        effect.setTarget({ shape->id(), -1, -1, true }); // a text has neither
        return { timing->insert(std::move(effect), sequence, index).id() };
    }
    if (hasText || build != TextBuild::AsOneObject)
        effect.setGroup(timing->freeGroup(shape->id()));
    return insertBuilt(timing, std::move(effect), shape, build, sequence, index);
}

TextBuild textBuild(const KEzuOperation &timing, const KEzuEffect &effect)
{
    const MarkupElement *build = timing.build(effect);
    if (build && build->name == "p:bldGraphic")
        return build->child("p:bldAsOne") ? TextBuild::AsOneObject : TextBuild::AllAtOnce;
    // Without an entry, the target tells: a whole shape moves as one object, a single paragraph by
    // paragraphs. An entry that doesn't name a build means one object, too.
    if (!build || !build->has("build") || build->is("build", "whole"))
        return effect.target().isWhole() || build ? TextBuild::AsOneObject : TextBuild::ByParagraph;
    return build->is("build", "allAtOnce") ? TextBuild::AllAtOnce : TextBuild(int(TextBuild::ByParagraph) + int(build->number("bldLvl", 1)) - 1);
}

static bool isMadeWith(const KEzuEffect &own, const KEzuEffect &effect)
{
    // An effect without a group, whose number is negative, is made with nothing but itself. The
    // kind is compared as well, so an exit isn't mixed up with an entrance of the same group.
    return effect.id() == own.id()
        || (own.group() >= 0 && effect.group() == own.group() && effect.shape() == own.shape() && effect.kind() == own.kind());
}

/// Effects of paragraphs stay what people made of them; only what begins them changes.
static std::vector<int> setLevel(KEzuOperation *timing, std::vector<KEzuEffect> *effects, const KEzuEffect &own,
    const std::vector<AnimatedParagraph> &paragraphs, TextBuild build)
{
    const bool isOther = !timing->build(own) || textBuild(*timing, own) != build; // marked lines come together, and say nothing of it
    std::vector<int> ids;
    for (KEzuEffect &effect : *effects) {
        if (!isMadeWith(own, effect))
            continue;
        const int paragraph = std::as_const(effect).target().firstParagraph;
        const int level = paragraph >= 0 && paragraph < int(paragraphs.size()) ? paragraphs[size_t(paragraph)].level : 0;
        // The first effect keeps its start, since that begins the whole; it is used to write the
        // build instead. Those after it begin as their level says.
        if (isOther && ids.empty())
            writeBuild(&timing->ensureBuild(effect), build);
        else if (isOther)
            effect.setStart(startOfLevel(build, level));
        ids.push_back(std::as_const(effect).id());
    }
    return ids;
}

/// Scripts and panes know an effect by its number.
static void setNumber(KEzuEffect *effect, int id)
{
    const int former = std::as_const(*effect).id();
    // Conditions inside the effect may name its own number, as those of empty placeholders do.
    // They have to follow before the number itself is changed.
    effect->markup().visit([=](MarkupElement &element) {
        if (element.name == "p:tn" && int(element.number("val")) == former)
            element.set("val", id);
    });
    effect->markup().child("p:cTn")->set("id", id);
}

/// Of all that were made together with the effect, which lives on as the first of the new ones.
static std::vector<int> makeAnew(KEzuOperation *timing, int id, drawing::AbstractShape *shape, TextBuild build)
{
    const KEzuOperation::EffectPos place = timing->placeOf(id);
    if (place.index < 0)
        return {}; // it was made together with the last one
    auto &effects = timing->sequences[size_t(place.sequence)].effects;
    // A copy that outlives the removal below; isOfGroup compares with it while effects are being
    // erased.
    const KEzuEffect own = effects[size_t(place.index)];
    const auto isOfGroup = [&own](const KEzuEffect &effect) { return isMadeWith(own, effect); };
    const int first = int(std::find_if(effects.begin(), effects.end(), isOfGroup) - effects.begin());
    // The first of the group is the model for the new ones, so changes that people made to later
    // ones don't go on.
    KEzuEffect whole = effects[size_t(first)];
    whole.setTarget({ own.shape() });
    effects.erase(std::remove_if(effects.begin(), effects.end(), isOfGroup), effects.end());
    std::vector<int> made = insertBuilt(timing, std::move(whole), shape, build, place.sequence, first);
    // The old effects are gone by now, so the first new one can take the number that callers still
    // hold.
    setNumber(timing->find(made.front()), id);
    made.front() = id;
    return made;
}

// Changes how the text of an effect is split and returns the ids of the effects that belong to it
// afterwards. From whole to paragraphs and back the effects are made anew; from one kind of
// paragraphs to another they stay, and only their starts change.
std::vector<int> applyBuildLevel(KEzuOperation *timing, int id, drawing::AbstractShape *shape, TextBuild build)
{
    const KEzuOperation::EffectPos place = timing->placeOf(id);
    if (place.index < 0)
        return {};
    auto &effects = timing->sequences[size_t(place.sequence)].effects;
    const KEzuEffect own = effects[size_t(place.index)];
    const EffectTarget target = own.target();
    const bool joinsPoints = build == TextBuild::AsOneObject && !target.point().isNull();
    const bool hasNoText = !target.graphic.name.isEmpty() || (target.isBackground && own.group() < 0);
    // An effect of a diagram's shapes, or of the body alone, has no text to split. It goes on only
    // if the points of a diagram are to be joined into one object.
    if ((hasNoText && !joinsPoints) || (build == TextBuild::AsOneObject && target.isWhole()))
        return { id };
    if (build != TextBuild::AsOneObject && !target.isWhole())
        return setLevel(timing, &effects, own, paragraphsOf(shape), build);
    const std::vector<int> made = makeAnew(timing, id, shape, build);
    // Others can't move the text as a whole any longer.
    const bool isApart = !std::as_const(*timing).find(made.front())->target().isWhole();
    // The ids are gathered first, because makeAnew changes the lists that are being walked through
    // here.
    std::vector<int> others;
    for (const KEzuSequence &sequence : timing->sequences) {
        for (const KEzuEffect &effect : sequence.effects) {
            if (isApart && effect.target() == EffectTarget { target.shape } && effect.group() >= 0)
                others.push_back(effect.id());
        }
    }
    // The other effects of the same shape still move their text in one go, but as paragraphs. When
    // two of them were made together, the first call deals with both and the second finds nothing.
    for (const int other : others)
        makeAnew(timing, other, shape, TextBuild::AllAtOnce);
    return made;
}

static bool suits(const KEzuEffect &effect, drawing::AbstractShape *shape)
{
    if (effect.kind() == KEzuEffect::Media)
        return shape->media();
    const EffectCatalogueEntry *preset = presetOf(effect);
    // A preset that the catalogue doesn't know is let through, as nothing speaks against it. A
    // shape that takes no animation is asked for with type 0.
    return !preset || CanApplyEffect(preset->number, AllowAddAnimation(shape) ? GetShapeAnimationType(shape) : 0);
}

/// Which shapes of a diagram say what the paragraphs of a text said. Arrows and lines come with what they lead to.
static std::map<int, std::vector<QString>> shapesOfParagraphs(const drawing::AbstractShape *text, drawing::GroupShape *group)
{
    const drawing::smartart::Diagram diagram(group);
    QHash<QString, int> paragraphs; // by what a diagram calls them
    int paragraph = 0;
    const AnimatedParagraphs said = paragraphsOf(text);
    for (const drawing::smartart::OutlineLine &line : diagram.model.outline()) {
        // Blank paragraphs are passed over, so that lines of the outline meet those that say
        // something. With A, a blank one and B, two lines get the numbers 0 and 2.
        while (paragraph < int(said.size()) && !isSeen(said[size_t(paragraph)].text))
            ++paragraph;
        paragraphs.insert(line.id, paragraph++);
    }
    std::map<int, std::vector<QString>> shapes;
    const std::vector<QString> seen = pointsOfDiagram(group);
    for (const drawing::smartart::ShownPoint &own : diagram.playOrder()) {
        // A point with a negative level stays with the paragraph of the point before it. At the
        // very start there is none, so it is looked up, and an unknown one gets 0.
        paragraph = own.level < 0 && !shapes.empty() ? paragraph : paragraphs.value(own.point);
        if (std::find(seen.begin(), seen.end(), own.shape) != seen.end())
            shapes[paragraph].push_back(own.shape);
    }
    return shapes;
}

/// What moved the paragraphs of a text moves the shapes that say the same now. False when these effects move no paragraphs.
static bool handOverParagraphs(KEzuOperation *timing, int sequence, const KEzuEffect &first, drawing::AbstractShape *content,
    const std::map<int, std::vector<QString>> &shapes)
{
    auto &effects = timing->sequences[size_t(sequence)].effects;
    // People may have given some of them another kind since.
    const auto isOfGroup = [&first](const KEzuEffect &effect) { return effect.shape() == first.shape() && effect.group() == first.group(); };
    const auto movesParagraph = [&](const KEzuEffect &effect) { return isOfGroup(effect) && effect.target().firstParagraph >= 0; };
    // Without a group, without shapes to move or without effects of paragraphs there is nothing to
    // hand over here. The caller then gives the new content the effect as a whole.
    if (first.group() < 0 || shapes.empty() || std::none_of(effects.begin(), effects.end(), movesParagraph))
        return false;
    const int group = timing->freeGroup(content->id());
    bool isFirst = true;
    // The index isn't raised by the loop itself: an effect that is removed brings the next one to
    // the same place, and each one that is inserted moves it on by one.
    for (size_t i = 0; i < effects.size();) {
        const KEzuEffect own = effects[i];
        if (!isOfGroup(own)) {
            ++i;
            continue;
        }
        // Asked for before the effect is removed from the timing.
        const KEzuSoundEffect sound = timing->soundOf(own);
        const EffectTarget target = own.target();
        timing->remove(own.id());
        std::vector<QString> moved;
        if (suits(own, content)) {
            // The shapes of each paragraph in the target's range, in their order. An effect for
            // the body has the range -1 to -1, finds none and so goes without a successor.
            for (auto said = shapes.lower_bound(target.firstParagraph); said != shapes.end() && said->first <= target.lastParagraph; ++said)
                moved.insert(moved.end(), said->second.begin(), said->second.end());
        }
        for (const QString &name : moved) {
            const bool isLeader = name == moved.front();
            KEzuEffect effect = own;
            effect.setTarget(shapeOfDiagram(content, name));
            effect.setGroup(group);
            // The very first new effect takes the start of the old group, even if the effect that
            // had it left no successor. Further shapes of the same paragraph come with the first
            // one.
            effect.setStart(!isLeader ? KEzuEffect::WithPrevious : isFirst ? first.start() : own.start());
            timing->ensureBuild(effect);
            const int id = timing->insert(std::move(effect), sequence, int(i++)).id();
            // Of the shapes that come together, only the first makes the sound.
            if (!isLeader && sound.kind != KEzuSoundEffect::None)
                timing->setSound(*timing->find(id), {});
            isFirst = false;
        }
    }
    return true;
}

static void passTrigger(KEzuSequence *sequence, unsigned heir)
{
    sequence->markup.visit([=](MarkupElement &element) {
        if (unsigned(element.number("spid")) == sequence->trigger)
            element.set("spid", heir);
    });
    // Changed last, since the visit above compares with the former id.
    sequence->trigger = heir;
}

// Gives new content the effects of the shape that it replaces, and stores the timing itself. A
// page without timing is left as it is. Effects that don't suit the content aren't handed over.
void handOverEffects(ISlideBase *page, const drawing::AbstractShape *former, drawing::AbstractShape *content)
{
    if (!timingBytes(page))
        return;
    const unsigned from = former->id();
    auto *diagram = dynamic_cast<drawing::GroupShape *>(content);
    const auto shapes = diagram && diagram->hasSmartArt() ? shapesOfParagraphs(former, diagram) : std::map<int, std::vector<QString>>();
    KEzuOperation timing(page);
    for (int s = 0; s < int(timing.sequences.size()); ++s) {
        KEzuSequence &sequence = timing.sequences[size_t(s)];
        if (sequence.trigger == from)
            passTrigger(&sequence, content->id());
        std::set<int> groups; ///< where nothing shows the paragraphs, the first of them moves all
        for (int i = 0; i < int(sequence.effects.size()); ++i) {
            const KEzuEffect effect = sequence.effects[size_t(i)];
            // Of a group only the first effect gets through. It then either hands over the
            // paragraphs of the group one by one or stands for all of them.
            if (effect.shape() != from || !suits(effect, content) || (effect.group() >= 0 && !groups.insert(effect.group()).second))
                continue;
            // The list has changed at this place, so the same index is looked at again.
            if (handOverParagraphs(&timing, s, effect, content, shapes)) {
                --i;
                continue;
            }
            KEzuEffect &own = sequence.effects[size_t(i)];
            // Now for the whole shape and without a group, as the new content has no paragraphs
            // that the old numbers would fit.
            own.setTarget({ content->id() });
            own.setGroup(-1);
            completeNewEffect(&timing, effect.id(), content);
        }
    }
    timing.store();
}

static void handOverEffect(KEzuOperation *timing, int sequence, int index, const QList<drawing::AbstractShape *> &members)
{
    const KEzuEffect whole = timing->sequences[size_t(sequence)].effects[size_t(index)];
    const KEzuSoundEffect sound = timing->soundOf(whole);
    // The copies go behind the original, which is removed only at the end, so the index stays
    // valid throughout. The first member begins as the whole did and the others come with it; the
    // sound stays with the first.
    for (drawing::AbstractShape *member : members) {
        const bool isFirst = member == members.first();
        KEzuEffect own = whole;
        own.setTarget({ member->id() });
        own.setGroup(paragraphsOf(member).empty() ? -1 : timing->freeGroup(member->id()));
        if (!isFirst)
            own.setStart(KEzuEffect::WithPrevious);
        for (const int id : insertBuilt(timing, std::move(own), member, TextBuild::AsOneObject, sequence, ++index)) {
            if (sound.kind != KEzuSoundEffect::None)
                timing->setSound(*timing->find(id), isFirst ? sound : KEzuSoundEffect());
        }
    }
    timing->remove(whole.id());
}

// Hands the effects of one shape to those that it was broken up into. The list of heirs must not
// be empty. Returns the id that a click goes to from now on, or 0 when nothing was triggered by
// the former shape.
unsigned handOverEffects(KEzuOperation *timing, unsigned former, const QList<drawing::AbstractShape *> &heirs)
{
    const auto isSmaller = [](const drawing::AbstractShape *a, const drawing::AbstractShape *b) {
        return a->extents().width() * a->extents().height() < b->extents().width() * b->extents().height();
    };
    // A sequence can have only one trigger, so the heir that covers the most area gets the clicks.
    const unsigned largest = (*std::max_element(heirs.begin(), heirs.end(), isSmaller))->id();
    unsigned trigger = 0;
    for (size_t s = 0; s < timing->sequences.size(); ++s) {
        KEzuSequence &sequence = timing->sequences[s];
        if (sequence.trigger == former) {
            passTrigger(&sequence, largest);
            trigger = largest;
        }
        // Backwards, so that what is inserted behind an effect doesn't shift those that are still
        // to come.
        for (int i = int(sequence.effects.size()); i-- > 0;) {
            const KEzuEffect &effect = std::as_const(sequence.effects[size_t(i)]);
            if (effect.shape() != former)
                continue;
            // Of a diagram single shapes may move.
            const QString point = effect.target().point();
            const auto isMoved = [&point](const drawing::AbstractShape *member) {
                const zav::RawParts::Part *origin = dml::diagramOrigin(member);
                return origin && origin->name == point;
            };
            const auto own = point.isNull() ? heirs.end() : std::find_if(heirs.begin(), heirs.end(), isMoved);
            // Effects of the whole go to each heir, and one for a point of a diagram goes to the
            // heir that came from it. Effects of single paragraphs aren't passed on.
            if (effect.target().isWhole() || own != heirs.end())
                handOverEffect(timing, int(s), i, own == heirs.end() ? heirs : QList<drawing::AbstractShape *> { *own });
        }
    }
    return trigger;
}

/// What an effect does, whatever it moves and whenever it begins.
static MarkupElement deedOf(KEzuEffect effect)
{
    // The effect came in as a copy, so it can be stripped. Target, group, start and ids are made
    // the same, and what is left can be compared as markup.
    effect.setTarget({ 0 });
    effect.setGroup(-1);
    effect.setStart(KEzuEffect::WithPrevious);
    effect.markup().visit([](MarkupElement &element) {
        MarkupElement *also = element.child("p:subTnLst");
        if (element.name == "p:cTn")
            element.unset("id");
        else if (element.name == "p:tn")
            element.unset("val");
        if (!also)
            return;
        for (const char *sound : { "p:audio", "p:cmd" }) // the first one makes it for all
            also->removeChildren(sound);
        if (also->children.empty())
            element.removeChildren("p:subTnLst");
    });
    return std::as_const(effect).markup();
}

// The counterpart for shapes that are put into a group: where neighbouring effects do the same to
// each member, one effect for the group takes their place. If the given trigger begins a sequence,
// the group takes that over as well.
void joinEffects(KEzuOperation *timing, const std::set<unsigned> &members, unsigned trigger, unsigned group)
{
    for (KEzuSequence &sequence : timing->sequences) {
        if (trigger && sequence.trigger == trigger)
            passTrigger(&sequence, group);
        auto &effects = sequence.effects;
        for (size_t i = 0; i + members.size() <= effects.size(); ++i) {
            const auto first = effects.begin() + int(i), end = first + int(members.size());
            std::set<unsigned> moved;
            // A run counts only if it has each member exactly once, moves them as wholes, and
            // begins together behind the first. For members 4, 5 and 6, a fade of 4 on click with
            // the same fade of 5 and 6 along becomes one fade of the group on click. If 6 differs,
            // all three stay.
            const bool areAlike = std::all_of(first, end, [&](const KEzuEffect &effect) {
                return members.count(effect.shape()) && moved.insert(effect.shape()).second && effect.target().isWhole()
                    && (effect.id() == std::as_const(*first).id() || effect.start() == KEzuEffect::WithPrevious)
                    && deedOf(effect) == deedOf(*first);
            });
            if (!areAlike)
                continue;
            first->setTarget({ group });
            first->setGroup(-1);
            effects.erase(first + 1, end);
        }
    }
}

// Copies the effects of the source to the shape, drops those that don't suit it, fits the others
// to its paragraphs and lets them replace what the shape had. Returns how many copies were kept;
// with 0 the shape's former effects remain.
int paintEffects(const KEzuOperation &from, unsigned source, KEzuOperation *to, drawing::AbstractShape *shape)
{
    const auto idsOf = [&] {
        std::set<int> ids;
        for (const KEzuSequence &sequence : to->sequences) {
            for (const KEzuEffect &effect : sequence.effects)
                ids.insert(effect.id());
        }
        return ids;
    };
    // Ids that were there already. Whatever isn't among them later is new, also after effects were
    // made anew.
    const std::set<int> before = idsOf();
    int count = CopyShapeAnimations(from, { { source, shape->id() } }, to, from.slide() == to->slide());
    for (const int id : idsOf()) {
        const KEzuEffect *effect = before.count(id) ? nullptr : std::as_const(*to).find(id);
        if (!effect || suits(*effect, shape))
            continue;
        to->remove(id);
        --count;
    }
    const std::vector<AnimatedParagraph> paragraphs = paragraphsOf(shape);
    // The last paragraph with something to see, or -1 when there is none.
    int last = int(paragraphs.size()) - 1;
    while (last >= 0 && paragraphs[size_t(last)].text.trimmed().isEmpty())
        --last;
    std::map<int, int> lastOfGroup;
    for (const int id : idsOf()) {
        const KEzuEffect *effect = before.count(id) ? nullptr : std::as_const(*to).find(id);
        // The furthest paragraph that each new group reaches.
        if (effect && effect->target().firstParagraph >= 0)
            lastOfGroup[effect->group()] = std::max(lastOfGroup[effect->group()], effect->target().lastParagraph);
    }
    for (const int id : idsOf()) {
        const KEzuEffect *effect = before.count(id) ? nullptr : std::as_const(*to).find(id);
        const auto group = effect ? lastOfGroup.find(effect->group()) : lastOfGroup.end();
        // A group that ends with the last visible paragraph fits. One taken from a text of three
        // paragraphs ends with 2, while a text of five needs 4, so the group is made anew from its
        // first effect.
        if (group == lastOfGroup.end() || group->second == last)
            continue;
        makeAnew(to, id, shape, textBuild(*to, *effect));
        // Once is enough for a group, so its further effects find nothing here.
        lastOfGroup.erase(group);
    }
    // In the place of the former ones, or what comes with those would come too early.
    const auto isNew = [&](const KEzuEffect &effect) { return !before.count(effect.id()); };
    // Verbs and media keep their place, as painted animations don't replace them.
    const auto isFormer = [&](const KEzuEffect &effect) { return !isNew(effect) && effect.shape() == shape->id() && effect.kind() < KEzuEffect::Verb; };
    for (size_t i = 0; count && i < to->sequences.size(); ++i) {
        auto &effects = to->sequences[i].effects;
        const auto added = std::find_if(effects.begin(), effects.end(), isNew);
        // Turns f, x, f, n, n into n, n, f, x, f: the new ones come to the place of the first
        // former one, and the former ones are then erased, which leaves n, n, x. If there were
        // none before, nothing moves.
        std::rotate(std::find_if(effects.begin(), added, isFormer), added, effects.end());
        effects.erase(std::remove_if(effects.begin(), effects.end(), isFormer), effects.end());
    }
    return count;
}

// ---- Options ----

drawing::Color schemeColor(const char *name)
{
    MarkupElement element { "a:schemeClr" };
    element.set("val", name);
    return colorOf(element);
}

void setAfterEffect(KEzuEffect *effect, KEzuEffect::AfterEffect after, const drawing::Color &color)
{
    effect->setAfterEffect(after, markupOf(color));
}

drawing::Color dimColor(const KEzuEffect &effect)
{
    const MarkupElement element = effect.dimColor();
    return element.name.isEmpty() ? drawing::Color() : colorOf(element);
}

drawing::Color effectColor(const KEzuEffect &effect)
{
    drawing::Color color;
    bool isFound = false;
    effect.markup().visit([&](const MarkupElement &element) {
        // The first colour in the order of the markup counts, whatever kind of colour element it
        // is.
        if (!isFound && element.name.startsWith("a:") && element.name.endsWith("Clr")) {
            color = colorOf(element);
            isFound = true;
        }
    });
    return color;
}

void setEffectColor(KEzuEffect *effect, const drawing::Color &color)
{
    const MarkupElement element = markupOf(color);
    visitBehaviours(*effect, [&](auto &behaviour, const QString &) {
        behaviour.visit([&](MarkupElement &inner) {
            // The whole element is exchanged in its parent, because colours of different kinds
            // have elements with different names.
            for (MarkupElement &child : inner.children) {
                if (child.name.startsWith("a:") && child.name.endsWith("Clr"))
                    child = element;
            }
        });
    });
}

/// Each property goes through both, one after the other.
template <class Effect, class Visit> static void visitPoints(Effect &effect, size_t which, Visit &&visit)
{
    for (auto &behaviour : effect.behaviours()) {
        auto *points = behaviour.child("p:tavLst");
        // Behaviours without a list of points, or with too few of them, are passed over.
        auto *held = points && which < points->children.size() ? points->children[which].find("p:clrVal") : nullptr;
        if (held && !held->children.empty())
            visit(held->children.front());
    }
}

drawing::Color effectColor(const KEzuEffect &effect, int which)
{
    drawing::Color color;
    // When several behaviours hold a colour at this point, the last one is returned;
    // setEffectColor writes to each of them.
    visitPoints(effect, size_t(which), [&](const MarkupElement &own) { color = colorOf(own); });
    return color;
}

void setEffectColor(KEzuEffect *effect, int which, const drawing::Color &color)
{
    const MarkupElement element = markupOf(color);
    visitPoints(*effect, size_t(which), [&](MarkupElement &own) { own = element; });
}

// Reads the option as people see it, in percent or degrees. An effect without the needed markup
// gives 100 for sizes and 0 for the others.
double effectAmount(const KEzuEffect &effect, EffectCatalogueEntry::Option option)
{
    const MarkupElement &markup = effect.markup();
    constexpr double Percent = 100;
    switch (option) {
    case EffectCatalogueEntry::Size: {
        const MarkupElement *scale = markup.find("p:animScale"), *by = scale ? scale->child("p:by") : nullptr;
        if (!by)
            return Percent;
        const double x = by->number("x") / Thousandths, y = by->number("y") / Thousandths;
        // When the width stays at 100, the height is what changes. So 100 by 150 gives 150, and so
        // does 150 by 100.
        return x == Percent ? y : x;
    }
    case EffectCatalogueEntry::Angle: {
        const MarkupElement *turn = markup.find("p:animRot");
        return turn ? turn->number("by") / drawing::Angle::PerDegree : 0;
    }
    case EffectCatalogueEntry::Opacity: return textOf(effect, "style.opacity").toDouble() * Percent;
    case EffectCatalogueEntry::FontSize: {
        double factor = 1;
        visitBehaviours(effect, [&](auto &behaviour, const QString &name) {
            // A change at once holds its value inside a p:set, as a number or as text, while a
            // gradual one has it in the attribute "to". A factor of 1.5 is returned as 150.
            const MarkupElement *atOnce = behaviour.name == "p:set" ? behaviour.find("p:strVal") : nullptr;
            const MarkupElement *number = behaviour.name == "p:set" ? behaviour.find("p:fltVal") : nullptr;
            if (name == QLatin1String("style.fontSize"))
                factor = number ? number->number("val", 1) : atOnce ? atOnce->number("val", 1) : behaviour.number("to", 1);
        });
        return factor * Percent;
    }
    default: return 0;
    }
}

void setEffectAmount(KEzuEffect *effect, EffectCatalogueEntry::Option option, double amount)
{
    constexpr double Percent = 100;
    MarkupElement &markup = effect->markup();
    const QString part = QString::number(amount / Percent);
    switch (option) {
    case EffectCatalogueEntry::Size: {
        // Derived from the two numbers that are written next, so it has to be read before them.
        const Growth growth = effectGrowth(*effect);
        if (MarkupElement *scale = markup.find("p:animScale"); scale && scale->child("p:by")) {
            // For 150 with growth in width only, x becomes 150000 and y stays at 100000.
            const int64_t size = qRound64(amount * Thousandths), same = qRound64(Percent * Thousandths);
            scale->child("p:by")->set("x", growth == Growth::Height ? same : size).set("y", growth == Growth::Width ? same : size);
        }
        break;
    }
    case EffectCatalogueEntry::Angle:
        if (MarkupElement *turn = markup.find("p:animRot"))
            turn->set("by", int64_t(qRound64(amount * drawing::Angle::PerDegree)));
        break;
    case EffectCatalogueEntry::Opacity:
        setText(effect, "style.opacity", part);
        // The same value is also written in a second form in this attribute, and both have to
        // agree: 50 gives 0.5 and "opacity: 0.5".
        for (MarkupElement &behaviour : effect->behaviours()) {
            if (behaviour.has("prLst"))
                behaviour.set("prLst", QStringLiteral("opacity: ") + part);
        }
        break;
    case EffectCatalogueEntry::FontSize:
        visitBehaviours(*effect, [&](auto &behaviour, const QString &name) {
            if (name != QLatin1String("style.fontSize"))
                return;
            if (behaviour.name != "p:set") {
                behaviour.set("to", part);
                return;
            }
            behaviour.removeChildren("p:to"); // it changes at once
            // Written as text in a fresh element, so a number that was there before is gone and
            // can't win over it when the value is read.
            behaviour.add({ "p:to" }).add({ "p:strVal" }).set("val", part);
        });
        break;
    default: break;
    }
}

Growth effectGrowth(const KEzuEffect &effect)
{
    const MarkupElement *scale = effect.markup().find("p:animScale"), *by = scale ? scale->child("p:by") : nullptr;
    constexpr double Same = 100000;
    // Equal numbers mean both directions, and so does a pair in which neither is 100 percent.
    // 150000 by 100000 is growth in width.
    if (!by || by->number("x") == by->number("y"))
        return Growth::Both;
    return by->number("x") == Same ? Growth::Height : by->number("y") == Same ? Growth::Width : Growth::Both;
}

void setEffectGrowth(KEzuEffect *effect, Growth growth)
{
    // The size is read before the direction changes, so an effect of 150 in width becomes 150 in
    // height and not something between.
    const double size = effectAmount(*effect, EffectCatalogueEntry::Size);
    MarkupElement *scale = effect->markup().find("p:animScale"), *by = scale ? scale->child("p:by") : nullptr;
    if (!by)
        return;
    const int64_t changed = qRound64(size * Thousandths), same = 100000;
    by->set("x", growth == Growth::Height ? same : changed).set("y", growth == Growth::Width ? same : changed);
}

QString effectFont(const KEzuEffect &effect)
{
    return textOf(effect, "style.fontFamily");
}

void setEffectFont(KEzuEffect *effect, const QString &family)
{
    setText(effect, "style.fontFamily", family);
}

EffectFontStyle effectFontStyle(const KEzuEffect &effect)
{
    // Compared with the exact words that setEffectFontStyle writes; a missing value counts as off.
    return { textOf(effect, "style.fontWeight") == QLatin1String("bold"), textOf(effect, "style.fontStyle") == QLatin1String("italic"),
        textOf(effect, "style.textDecorationUnderline") == QLatin1String("true") };
}

void setEffectFontStyle(KEzuEffect *effect, const EffectFontStyle &style)
{
    setText(effect, "style.fontWeight", style.isBold ? QStringLiteral("bold") : QStringLiteral("normal"));
    setText(effect, "style.fontStyle", style.isItalic ? QStringLiteral("italic") : QStringLiteral("normal"));
    setText(effect, "style.textDecorationUnderline", style.isUnderlined ? QStringLiteral("true") : QStringLiteral("false"));
    // The subtype repeats the three flags as bits: 1 for bold, 2 for italic, 4 for underlined.
    // Bold and underlined together give 5.
    effect->markup().child("p:cTn")->set("presetSubtype", int(style.isBold) | int(style.isItalic) << 1 | int(style.isUnderlined) << 2);
}
