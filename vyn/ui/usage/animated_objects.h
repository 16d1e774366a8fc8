#pragma once
// What people animate, and with what: for the operation log, which never holds texts.
#include "vyn/commands/animations/animations.h"

#include <QString>

struct AnimationObjectProp {
    enum ObjectType { Title, Content, AutoShape, TextBox, Picture, Table, Video, Sound, OleObject, WordArt, Diagram, Ink, Chart, Equation, Control, Group, Other };
    enum TextType { NoText, OneParagraph, OneLevel, SeveralLevels };

    ObjectType object = Other;
    TextType text = NoText;
};
AnimationObjectProp objectPropOf(const drawing::AbstractShape *shape);
/// One for each selected shape.
std::vector<AnimationObjectProp> getSelectObjectProp(const AnimationTargets &targets);

/// A name that is the same in all languages; empty for numbers that stand for no effect.
QString transAnimationTypeToStr(int effect);

/// Somebody chose an effect in the ribbon. recently: among those used last.
void postEffectChosen(int effect, const AnimationTargets &targets, bool recently);
