#pragma once
// What people use of animations, for the operation log (see ZDcInfoC). Variants of one control follow each other.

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
/// How long effects were made in the pane; negative: until something else happens.
void postDurationUsageEvent(double seconds);
/// The same when somebody is done with the options. hasChanged: anything of them.
void postOptionsUsageEvent(double seconds, bool hasChanged);
