#pragma once
#include "core/base/ptr.h"
#include "vyn/animation/model/effect_selection.h"
#include "vyn/animation/presets/preset_effects.h"
#include "core/base/types.h"
#include "vyn/model/slides/slide_base.h"

#include <functional>
#include <set>

/// What the Animations tab, the animation pane and their menus work with.
namespace animations {
/// What can be animated of the selection in the active window.
AnimationTargets targets();
/// The slide, layout or master that is shown; null where nothing can be animated.
zbase::tv_stdptr<ISlideBase> slide();
/// Somebody may change its animations.
bool canChange();

/// The effects that commands change, by id: those chosen in a list, else all of the selected shapes.
std::vector<int> selected();
/// Somebody chose these in a list. It counts until other shapes are selected.
void choose(const std::vector<int> &ids);

/// The same, and no shape stays selected: what is chosen next changes these effects and adds none.
void chooseAlone(const std::vector<int> &ids);
/// Effects are chosen, and no shapes.
bool areChosenAlone();
/// Texts whose paragraphs this window lists one by one, by shape and group. The others move up and down as one.
std::set<std::pair<unsigned, int>> unfoldedTexts();
void setUnfoldedTexts(const std::set<std::pair<unsigned, int>> &texts);

/// One undo step. False takes it back.
HRESULT change(const std::function<bool(KEzuOperation &timing)> &change);
/// The same for each selected effect.
HRESULT changeSelected(const std::function<void(KEzuOperation &timing, KEzuEffect &effect)> &change);

/// On layouts and masters slides take the first effect of each level of a text: it changes with the others.
void addLevelTemplates(const KEzuOperation &timing, std::vector<int> *ids);

/// Which effects suit all selected shapes, as EffectClass bits; 0 when one of them can't be animated.
unsigned suitableEffects();

/// Some of the selected paragraphs move alone, and the others don't.
bool areMovedInPart();
/// Each selected text has some, so that they can count up.
bool haveNumbers();

enum class Others { Go, Stay };
/// Gives the selected shapes, or the selected paragraphs of a text, an effect; null only takes away what they have.
/// The new effects are selected then. Effects that are chosen alone change into it.
HRESULT apply(const EffectCatalogueEntry *preset, Others others);
/// The animations as they would be then, to be played; null when nothing can be animated.
std::unique_ptr<KEzuOperation> preview(const EffectCatalogueEntry &preset);

/// The selected shapes, or effects that are chosen alone, go a way that is drawn on the slide next. tool: PathDrawing::Tool
void drawPath(int tool, Others others, const std::function<void()> &drawn = {});
HRESULT remove();
/// What layout and master animate becomes the slide's own, to be changed like any other.
HRESULT copyInherited();
/// The effects come before the one at that place, whose number is that before the move.
HRESULT moveTo(const std::vector<int> &ids, int sequence, int index);
/// One place earlier or later among the others of their sequence.
bool canMove(int by);
HRESULT move(int by);

/// What people use of the tab goes into the operation log. kind: which of the element's variants.
void logUse(const char *element, int kind);

/// Plays the selected effects, where the user wants to see what changed. Set by the window.
extern void (*playSelected)();

/// What all have in common, else the other value.
template <class T, class Get> T common(T none, Get &&get)
{
    const auto shown = slide();
    if (!shown)
        return none;
    const auto timing = timingOf(shown.get());
    bool isFirst = true;
    T found = none;
    for (const int id : selected()) {
        const KEzuEffect *effect = timing->find(id);
        if (!effect)
            continue;
        const T own = get(*effect);
        if (!isFirst && !(own == found))
            return none;
        found = own;
        isFirst = false;
    }
    return found;
}

/// When all of them start, as KEzuEffect::Start; 0 when they differ. Lines that come along with the one above them in
/// their text don't count.
int commonStart();
}
