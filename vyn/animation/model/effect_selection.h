#pragma once
#include "core/runtime/texts.h"
#include "vyn/animation/model/slide_timing.h"

class SlideSelection;
namespace drawing {
class AbstractShape;
}

/// Steps of undo that change animations.
inline constexpr NamedText animationStep { "Custom Animation" };

/// What is selected on a slide in one window, as far as it can be animated.
struct AnimationTargets {
    std::vector<drawing::AbstractShape *> shapes {}; ///< groups and diagrams stand for what lies in them
    std::vector<QString> points {}; ///< of a diagram, when parts of it are selected
    drawing::AbstractShape *edited = nullptr; ///< its text has the caret
    std::vector<int> paragraphs {}; ///< the selected ones of that text that say something

    /// The effect moves one of them.
    bool has(const KEzuEffect &effect) const;
};

/// Null when that window has nothing to do with the slide. window: AbstractContext::getSelDescriptor.
SlideSelection *slideSelection(ISlideBase *slide, int window);
AnimationTargets animationTargets(const SlideSelection &selection);

/// Those that were chosen in a list, else all of what is selected on the slide. Ids.
std::vector<int> selectedEffects(SlideSelection &selection);
/// It counts until something else is selected on the slide.
void chooseEffects(SlideSelection *selection, const std::vector<int> &ids);
/// They were chosen, and nothing is selected on the slide: what is picked next changes them, and keys are theirs.
bool areChosenAlone(SlideSelection &selection);

/// Texts whose effects a list shows one by one: shape and group.
using UnfoldedTexts = std::set<std::pair<unsigned, int>>;
/// On layouts and masters a text goes with all that moves it. Gives what to choose next: the effects of one line of the list.
std::vector<int> removeEffects(KEzuOperation *timing, const std::vector<int> &ids, const UnfoldedTexts &unfolded);
