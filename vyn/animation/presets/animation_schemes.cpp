/*
 * Applies ready-made animation schemes to a page and finds out which one a page shows. The schemes
 * come from a text table, parsed once on first use, with entry 0 standing for no animation.
 * Applying drops the effects on title and text from the main sequence, puts the scheme's in front
 * of what is left, stores the timing and then sets the transition. Recognizing builds each scheme
 * whose transition fits in an operation that is not stored, with the same code, and compares the
 * markup with that of the page.
 */
#include "vyn/animation/presets/animation_schemes.h"

#include "core/runtime/resource_file.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/presets/text_units.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/animation/timing/transition_choices.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/titles.h"

#include <QCoreApplication>
#include <QFile>

#include <algorithm>
#include <optional>

namespace {

/// One line of a scheme: an effect for some placeholders.
struct SchemeEffect {
    // Bits, so that one line of the table can serve several places: "heading" is 1 | 4 = 5. A
    // shape has just one of them, see roleOf().
    enum Role { Title = 1, Body = 2, Cover = 4, Subtitle = 8 }; ///< a cover is the title of a title slide
    unsigned roles = 0;
    const EffectCatalogueEntry *preset = nullptr;
    QStringList settings {};

    bool has(const char *word) const { return settings.contains(QLatin1String(word)); }
    // Reads a setting written as name=value: "amount=1.5" gives 1.5 for "amount". A missing
    // setting gives nullopt, which callers keep apart from 0; a value that is no number reads as
    // 0.
    std::optional<double> number(const char *name) const
    {
        const QString begin = QLatin1String(name) + QLatin1Char('=');
        for (const QString &word : settings) {
            if (word.startsWith(begin))
                return word.mid(begin.size()).toDouble();
        }
        return std::nullopt;
    }
};

struct Scheme {
    QString name {};
    // Unset means that the scheme names no transition. It is applied as None, but
    // applyAnimationScheme() fails when such a scheme finds nothing to move either.
    std::optional<int> transitions[2] {}; ///< of title slides, and of the rest
    bool isReversed = false;
    std::vector<SchemeEffect> effects {};
};

// Turns "exit 2" into entry 2 of kind 2. The order of the kinds gives their numbers, from entrance
// as 1 to path as 4, so it must not change. Null for an unknown kind.
const EffectCatalogueEntry *presetNamed(const QString &text)
{
    static constexpr const char *kinds[] = { "entrance", "exit", "emphasis", "path" };
    const QString kind = text.section(QLatin1Char(' '), 0, 0);
    const int number = text.section(QLatin1Char(' '), 1).toInt();
    for (int i = 0; i < int(std::size(kinds)); ++i) {
        if (kind != QLatin1String(kinds[i]))
            continue;
        // The lookup with true goes first; the plain one is only asked when that finds nothing.
        const EffectCatalogueEntry *own = findEffectCatalogueEntry(i + 1, number, true);
        return own ? own : findEffectCatalogueEntry(i + 1, number);
    }
    return nullptr;
}

std::vector<Scheme> readTable()
{
    // Entry 0 is there before the file is read, so the first "scheme" line makes number 1. Other
    // lines belong to the scheme last begun.
    std::vector<Scheme> schemes(1);
    schemes.front().name = QCoreApplication::translate("AnimationScheme", "No Animation");
    QFile file(appResourceFile(QStringLiteral("res/tables/animation_schemes.txt")));
    // Without the file only entry 0 exists, and since schemes() keeps the result, that lasts until
    // the program ends.
    if (!file.open(QFile::ReadOnly))
        return schemes;
    static constexpr std::pair<const char *, unsigned> roles[] = { { "title", SchemeEffect::Title }, { "cover", SchemeEffect::Cover },
        { "body", SchemeEffect::Body }, { "subtitle", SchemeEffect::Subtitle }, { "heading", SchemeEffect::Title | SchemeEffect::Cover },
        { "text", SchemeEffect::Body | SchemeEffect::Subtitle } };
    for (const QString &line : QString::fromUtf8(file.readAll()).split(QLatin1Char('\n'))) {
        // A line such as "title | entrance 2 | delay=5 with" falls into the word "title", the
        // effect "entrance 2" and the settings "delay=5" and "with". Parts left out read as empty.
        const QStringList parts = line.trimmed().split(QLatin1String(" |"));
        const QString word = parts[0].section(QLatin1Char(' '), 0, 0), value = parts[0].section(QLatin1Char(' '), 1);
        if (line.startsWith(QLatin1Char('#')) || word.isEmpty())
            continue;
        if (word == QLatin1String("scheme")) {
            schemes.push_back({ QCoreApplication::translate("AnimationScheme", parts.value(1).trimmed().toUtf8().constData()) });
            continue;
        }
        Scheme &scheme = schemes.back();
        // "transition" sets both places, "titles" and "others" one each; a later line overrides an
        // earlier one.
        if (word == QLatin1String("transition") || word == QLatin1String("titles"))
            scheme.transitions[0] = value.toInt();
        if (word == QLatin1String("transition") || word == QLatin1String("others"))
            scheme.transitions[1] = value.toInt();
        scheme.isReversed |= word == QLatin1String("reversed");
        for (const auto &role : roles) {
            // Lines with another word, or with an effect that isn't in the catalogue, add nothing.
            const EffectCatalogueEntry *preset = word == QLatin1String(role.first) ? presetNamed(parts.value(1).trimmed()) : nullptr;
            if (preset)
                scheme.effects.push_back({ role.second, preset, parts.value(2).split(QLatin1Char(' '), Qt::SkipEmptyParts) });
        }
    }
    return schemes;
}

const std::vector<Scheme> &schemes()
{
    // Names are translated during this one reading, so they keep the language of that moment.
    // Indexes and preset pointers stay valid from then on.
    static const std::vector<Scheme> all = readTable();
    return all;
}

bool isTitlePage(ISlideBase *page)
{
    auto *slide = dynamic_cast<ISlide *>(page);
    int type = 0;
    // A slide is asked for its own layout type; other pages, and slides that can't tell, go by
    // their layer.
    return slide && SUCCEEDED(slide->getLayoutType(&type)) ? type == LayoutTitle : page->getSlideLayer()->getLayoutType() == LayoutTitle;
}

// Title and text placeholders among the direct children of the shape tree; those inside groups are
// not looked for. Their order in the tree becomes the order in which a scheme moves them. The tree
// keeps ownership.
std::vector<VynIndividualShape *> collectSchemeShapes(ISlideBase *page)
{
    std::vector<VynIndividualShape *> found;
    const VynShapeTree *tree = page->getShapeTree();
    for (int i = 0; tree && i < tree->childCount(); ++i) {
        auto *shape = dynamic_cast<VynIndividualShape *>(tree->childAt(i));
        if (!shape || !shape->isPlaceholder())
            continue;
        // A place for any content is the body of most layouts, as long as it holds text.
        const bool isText = shape->placeholderType() == PlaceholderObject && !shape->hasGraphicData();
        // Compares by order: each type up to PlaceholderSubtitle counts, so a type inserted before
        // it would be animated too.
        if (shape->placeholderType() <= PlaceholderSubtitle || isText)
            found.push_back(shape);
    }
    return found;
}

/// By what it is on that kind of page, whatever the file calls it.
unsigned roleOf(const VynIndividualShape *shape, bool onTitlePage)
{
    // Text on a title page is always Subtitle, even in a body placeholder. A "body" line (2)
    // therefore passes it by, while a "text" line (2 | 8) catches it.
    const bool isTitle = isTitleType(shape->placeholderType());
    return isTitle ? (onTitlePage ? SchemeEffect::Cover : SchemeEffect::Title) : onTitlePage ? SchemeEffect::Subtitle : SchemeEffect::Body;
}

// Passes the settings of a line on to the effects just made from it. There must be at least one
// id, and each must still be in the operation.
void adjust(KEzuOperation *timing, const std::vector<int> &ids, const SchemeEffect &wanted)
{
    for (const int id : ids) {
        KEzuEffect &effect = *timing->find(id);
        if (const auto variant = wanted.number("variant"))
            setVariant(&effect, int(*variant));
        if (const auto duration = wanted.number("duration"))
            effect.setDuration(*duration);
        if (const auto amount = wanted.number("amount"))
            setEffectAmount(&effect, wanted.preset->option, *amount);
        if (const auto letters = wanted.number("letters"))
            effect.setTextUnit(KEzuEffect::ByLetter, *letters);
        if (wanted.has("dims"))
            effect.setAfterEffect(KEzuEffect::Dims);
        if (wanted.has("back"))
            effect.setTurnsBack(true);
        if (wanted.has("clicked"))
            effect.setLastsOn(true);
    }
    // Start and delay go to the first effect alone; the further ones keep what addPreset() gave
    // them. Without a delay setting the first one's delay is set to 0, whatever the preset came
    // with.
    KEzuEffect &first = *timing->find(ids.front());
    if (wanted.has("with"))
        first.setStart(KEzuEffect::WithPrevious);
    first.setDelay(wanted.number("delay").value_or(0));
}

/// Before all other effects; exits come after the rest. False when nothing on the page is meant.
bool applySchemeEffects(KEzuOperation *timing, const Scheme &scheme)
{
    const bool onTitlePage = isTitlePage(timing->slide());
    // The scheme's effects fill the places from 0 to end, and the last of them, as many as exits,
    // are exits. Both counts must grow with each insertion or later effects land in the wrong
    // place.
    int end = 0, exits = 0;
    for (VynIndividualShape *shape : collectSchemeShapes(timing->slide())) {
        for (const SchemeEffect &wanted : scheme.effects) {
            if (!(wanted.roles & roleOf(shape, onTitlePage)))
                continue;
            const bool isExit = wanted.preset->kind == KEzuEffect::Exit;
            const TextBuild build = wanted.has("paragraphs") ? TextBuild::ByParagraph : wanted.has("together") ? TextBuild::AllAtOnce : TextBuild::AsOneObject;
            // After one entrance and three exits, end is 4 and exits is 3: the next entrance goes
            // to place 1, before the exits, and the next exit to place 4.
            const std::vector<int> made = addPreset(timing, shape, *wanted.preset, build, 0, isExit ? end : end - exits);
            adjust(timing, made, wanted);
            if (scheme.isReversed && build == TextBuild::ByParagraph)
                setTextReversed(timing, made.front(), true);
            // One line can make several effects for a shape, so it is their number that counts.
            end += int(made.size());
            exits += isExit ? int(made.size()) : 0;
        }
    }
    return end > 0;
}

// Touches the main sequence only. Effects of other shapes keep their order there.
void clearSchemeAnimation(KEzuOperation *timing)
{
    const auto shapes = collectSchemeShapes(timing->slide());
    const auto isOfScheme = [&](const KEzuEffect &effect) {
        return std::any_of(shapes.begin(), shapes.end(), [&](const VynIndividualShape *shape) { return shape->id() == effect.shape(); });
    };
    auto &effects = timing->sequences.front().effects;
    effects.erase(std::remove_if(effects.begin(), effects.end(), isOfScheme), effects.end());
}

/// What the effects on title and text do, without the numbers that tell them apart.
std::vector<MarkupElement> schemeEffects(const KEzuOperation &timing)
{
    const auto shapes = collectSchemeShapes(timing.slide());
    std::vector<MarkupElement> found;
    for (const KEzuEffect &effect : timing.sequences.front().effects) {
        if (std::none_of(shapes.begin(), shapes.end(), [&](const VynIndividualShape *shape) { return shape->id() == effect.shape(); }))
            continue;
        // A copy, so stripping the numbers below leaves the page's own effect as it is.
        found.push_back(effect.markup());
        found.back().visit([](MarkupElement &element) {
            // Equal effects differ in their time node ids and group ids. In p:tn, val refers to
            // such an id and goes as well; in other elements it is content and has to be compared.
            for (const char *name : { "id", "grpId", "val" }) {
                if (element.name == "p:cTn" || (element.name == "p:tn" && qstrcmp(name, "val") == 0))
                    element.unset(name);
            }
        });
    }
    return found;
}

bool matchSchemeTransition(const std::optional<int> &wanted, const KEzuSlideTransition &own)
{
    // A transition with a sound never matches, since applying a scheme removes the sound. Speed is
    // not compared here.
    return own.effect == wanted.value_or(TransitionEffect::None) && own.sound.kind == KEzuSoundEffect::None;
}

// An index into the table, so it has to move along when schemes are inserted before it.
constexpr int FadeInAll = 3; ///< slower than all others

/// The scheme that a page without title and text shows; -1 for others' transitions.
int schemeOfTransition(const KEzuSlideTransition &transition)
{
    // Without a transition the speed decides: Fast, as applyAnimationScheme() sets it for scheme
    // 0, against any other speed.
    if (matchSchemeTransition({}, transition))
        return transition.speed == KEzuSlideTransition::Fast ? 0 : FadeInAll;
    // Several schemes may share a transition; the first in the table wins.
    const auto found = std::find_if(schemes().begin(), schemes().end(),
        [&](const Scheme &scheme) { return scheme.transitions[1] && matchSchemeTransition(scheme.transitions[1], transition); });
    return found == schemes().end() ? -1 : int(found - schemes().begin());
}

}

QString animationSchemeName(int scheme)
{
    return scheme >= 0 && scheme < int(schemes().size()) ? schemes()[size_t(scheme)].name : QString();
}

QString animationSchemeTip(int scheme)
{
    // Scheme 0 has nothing to describe and shows its name; numbers out of range give an empty
    // string.
    if (scheme < 1 || scheme >= int(schemes().size()))
        return animationSchemeName(scheme);
    const Scheme &own = schemes()[size_t(scheme)];
    const auto translated = [](const char *text) { return QCoreApplication::translate("AnimationScheme", text); };
    QStringList lines;
    if (const TransitionChoice *transition = own.transitions[1] ? findTransition(*own.transitions[1]) : nullptr)
        lines.append(translated("Slide Transition: %1").arg(transition->shownDetail()));
    // Roles are tested as bits, so "heading" and "text" lines are found too, while lines for
    // "cover" or "subtitle" alone are not shown. Only the first effect for each role is named.
    for (const auto &[role, text] :
        { std::pair(SchemeEffect::Title, "Title: %1"), { SchemeEffect::Body, "Body: %1" } }) {
        const auto effect = std::find_if(own.effects.begin(), own.effects.end(),
            [role = role](const SchemeEffect &one) { return one.roles & role; });
        if (effect != own.effects.end())
            lines.append(translated(text).arg(effect->preset->name));
    }
    return lines.join(QLatin1Char('\n'));
}

HRESULT applyAnimationScheme(ISlideBase *page, int scheme)
{
    if (!page || scheme < 0 || scheme >= int(schemes().size()))
        return E_INVALIDARG;
    const Scheme &wanted = schemes()[size_t(scheme)];
    const std::optional<int> effect = wanted.transitions[isTitlePage(page) ? 0 : 1];
    KEzuOperation timing(page);
    clearSchemeAnimation(&timing);
    // Returns before anything is stored, so a refused scheme leaves the page as it was. Scheme 0
    // and schemes with a transition for this kind of page pass even when there is nothing to move.
    if (!applySchemeEffects(&timing, wanted) && scheme && !effect)
        return E_FAIL;
    const HRESULT hr = timing.store();
    KEzuSlideTransition transition = slideTransition(page);
    transition.effect = effect.value_or(TransitionEffect::None);
    // Recognizing relies on this speed to tell FadeInAll from scheme 0 on pages without a
    // transition.
    transition.speed = scheme == FadeInAll ? KEzuSlideTransition::Medium : KEzuSlideTransition::Fast;
    transition.duration = -1;
    transition.sound = {};
    // The transition is left alone when the timing could not be stored.
    return FAILED(hr) ? hr : setSlideTransition(page, transition);
}

int recognizeAnimationScheme(ISlideBase *page)
{
    if (!page)
        return -1;
    const KEzuSlideTransition transition = slideTransition(page);
    const int byTransition = schemeOfTransition(transition);
    // With neither timing nor title and text, the transition is all there is to go by. Result 0
    // goes on, because a followed page may still bring animations.
    if (byTransition != 0 && !timingBytes(page) && collectSchemeShapes(page).empty())
        return byTransition;
    // From here on page can be the layout or master that the timing comes from, while transition
    // is still that of the page asked about.
    while (!timingBytes(page) && page->getFollowedSlide())
        page = page->getFollowedSlide();
    const int kind = isTitlePage(page) ? 0 : 1;
    const std::vector<MarkupElement> own = schemeEffects(*timingOf(page));
    if (collectSchemeShapes(page).empty())
        return byTransition;
    // Title and text are there but stand still, which is scheme 0 only if there is no transition
    // either.
    if (own.empty())
        return matchSchemeTransition({}, transition) ? 0 : -1;
    for (int i = 1; i < int(schemes().size()); ++i) {
        const Scheme &scheme = schemes()[size_t(i)];
        if (!matchSchemeTransition(scheme.transitions[kind], transition))
            continue;
        KEzuOperation candidate(page);
        // Starts from an empty main sequence, so that only the scheme's effects are compared. The
        // candidate is never stored and the page stays unchanged.
        candidate.sequences.front().effects.clear();
        // The order of the effects counts as well as their content; a single changed delay is
        // enough to miss.
        if (applySchemeEffects(&candidate, scheme) && schemeEffects(candidate) == own)
            return i;
    }
    return -1;
}
