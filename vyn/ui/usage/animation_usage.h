#pragma once
// What people use of animations, for the operation log (see ZDcInfoC).
#include <QList>

namespace drawing {
class AbstractShape;
}

/// Variants of one control follow each other.

enum AnimationUsage {
    RibbonDuration,
    RibbonDelay,
    PaneRemove,
    PaneStart, ///< three: on click, with and after the previous one
    PaneDirection = PaneStart + 3,
    PaneSpeed,
    PanePath,
    MenuStart, ///< three
    MenuOptions = MenuStart + 3,
    MenuRemove,
    MenuTiming,
    PanePreview,
    PaneSelectionPane,
    OptionsShown, ///< three: effect, timing, text
    OptionsSound = OptionsShown + 3,
    OptionsPath,
    OptionsDirection,
    OptionsSmooth, ///< three: start, end, bounce
    OptionsText = OptionsSmooth + 3, ///< two
    OptionsStart = OptionsText + 2, ///< three
    OptionsDelay = OptionsStart + 3,
    OptionsSpeed,
    OptionsRepeat,
    OptionsTrigger,
    OptionsTriggerKind, ///< two
    OptionsTextGroup = OptionsTriggerKind + 2,
    AnimationUsageCount
};

void postAnimationUsageEvent(int usage);

/// What an effect was chosen for.
struct AnimationObjectProp {
    enum ObjdectType {
        Title, Content, AutoShape, TextBox, Picture, Table, Video, Sound, OleObject, WordArt, SmartArt, Ink, Chart, Formula, Control, Group, Other
    };
    enum TextType { NoText, OneParagraph, OneLevel, SeveralLevels };
    ObjdectType objectType = Other;
    TextType textType = NoText;
};
AnimationObjectProp animationObjectProp(const drawing::AbstractShape *shape);

/// effect: as scripts count them; 0 takes the effects away.
void postAnimationChosen(int effect, const QList<drawing::AbstractShape *> &shapes);
