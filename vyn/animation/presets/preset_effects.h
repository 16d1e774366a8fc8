#pragma once
#include "core/drawing/color.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/presets/presets.h"
#include "vyn/model/document/animation_keeper.h"

#include <set>
#include <vector>

namespace drawing {
class AbstractShape;
}

/// How the text of a shape is taken apart.
enum class TextBuild {
    AsOneObject = 0, ///< it moves with its shape
    AllAtOnce = 1, ///< each paragraph moves alone, all of them at the same time
    ByParagraph = 2, ///< each paragraph of the first level waits for its turn; 3 and so on: of deeper levels, too
};

/// An effect that belongs to no slide yet. variant: 0 for the one at first.
KEzuEffect buildEffectFromPreset(const EffectCatalogueEntry &preset, const EffectTarget &target, int variant = 0);
/// Adds it to the end of a sequence, or before the effect at the index, and gives the ids of what was made: one effect,
/// or one for each paragraph.
std::vector<int> addPreset(KEzuOperation *timing, drawing::AbstractShape *shape, const EffectCatalogueEntry &preset,
    TextBuild build = TextBuild::AsOneObject, int sequence = 0, int index = -1);
/// Another preset for the same thing at the same time. Its own duration comes with it.
void changePreset(KEzuEffect *effect, const EffectCatalogueEntry &preset, int variant = 0);
/// The same; effects on one text go through it in equal pieces.
void changePreset(KEzuOperation *timing, int id, const EffectCatalogueEntry &preset);
/// Nothing is seen of an empty placeholder: what moves it ends as soon as it begins, until it shows something.
void completeNewEffect(KEzuOperation *timing, int id, const drawing::AbstractShape *shape);
/// With another preset in the place of each random one; null when there are none.
std::unique_ptr<KEzuOperation> withRandomPresets(const KEzuOperation &timing);
/// Keeps everything that people set: times, colours, after effect. False when the preset has no such variant.
bool setVariant(KEzuEffect *effect, int variant);

/// Such effects change something at once, and for as long as people like.
bool canLastOn(const EffectCatalogueEntry *preset);
bool canLastOn(const KEzuEffect &effect);

/// How the text of the effect's shape is taken apart.
TextBuild textBuild(const KEzuOperation &timing, const KEzuEffect &effect);
/// Makes the effects that are needed out of those that were made together with this one, and gives their ids.
std::vector<int> applyBuildLevel(KEzuOperation *timing, int id, drawing::AbstractShape *shape, TextBuild build);
/// element: of the build list
void writeBuild(MarkupElement *element, TextBuild build);
/// What a paragraph of that level waits for, counted from 0.
KEzuEffect::Start startOfLevel(TextBuild build, int level);
/// A text that comes by paragraphs begins with the last one.
void setTextReversed(KEzuOperation *timing, int id, bool on);
bool isTextReversed(const KEzuOperation &timing, const KEzuEffect &effect);
/// Of texts by paragraphs: what lies behind them comes with an effect of its own. Only where it is seen.
void keepBackgroundEffects(KEzuOperation *timing, const drawing::AbstractShape *shape, bool isSeen);

/// What moved a shape moves its heirs, all at once, and what a click on it began begins with one on the largest,
/// whose id comes back then; else 0.
unsigned handOverEffects(KEzuOperation *timing, unsigned former, const QList<drawing::AbstractShape *> &heirs);
/// The way back: what moves all members alike and at once moves the group, and it begins what the trigger did.
void joinEffects(KEzuOperation *timing, const std::set<unsigned> &members, unsigned trigger, unsigned group);
/// Gives a shape the animations of another one, in place of those that it has, for the paragraphs of its own text. How many came.
int paintEffects(const KEzuOperation &from, unsigned source, KEzuOperation *to, drawing::AbstractShape *shape);

/// What was chosen for a text or an empty placeholder moves the diagram, picture or the like that takes its place, point by
/// point where the text came so; a click on it does what it did. Within the caller's step.
void handOverEffects(ISlideBase *page, const drawing::AbstractShape *former, drawing::AbstractShape *content);

/// A colour of the theme by its name in files, such as "accent2".
drawing::Color schemeColor(const char *name);

/// color: that shapes are dimmed to.
void setAfterEffect(KEzuEffect *effect, KEzuEffect::AfterEffect after, const drawing::Color &color);
drawing::Color dimColor(const KEzuEffect &effect);

// What EffectCatalogueEntry::Option asks for. Getters give what the effect does first.
drawing::Color effectColor(const KEzuEffect &effect);
void setEffectColor(KEzuEffect *effect, const drawing::Color &color);
/// Of those with two colours: 0 the first, 1 the second.
drawing::Color effectColor(const KEzuEffect &effect, int which);
void setEffectColor(KEzuEffect *effect, int which, const drawing::Color &color);
/// Font size and size in percent, angle in degrees, opacity in percent of what is seen.
double effectAmount(const KEzuEffect &effect, EffectCatalogueEntry::Option option);
void setEffectAmount(KEzuEffect *effect, EffectCatalogueEntry::Option option, double amount);
/// Of a size: which of width and height change.
enum class Growth { Width = 1, Height = 2, Both = 3 };
Growth effectGrowth(const KEzuEffect &effect);
void setEffectGrowth(KEzuEffect *effect, Growth growth);
QString effectFont(const KEzuEffect &effect);
void setEffectFont(KEzuEffect *effect, const QString &family);
struct EffectFontStyle {
    bool isBold = false, isItalic = false, isUnderlined = false;
};
EffectFontStyle effectFontStyle(const KEzuEffect &effect);
void setEffectFontStyle(KEzuEffect *effect, const EffectFontStyle &style);

/// Empty when the shape has no text.
AnimatedParagraphs paragraphsOf(const drawing::AbstractShape *shape);
