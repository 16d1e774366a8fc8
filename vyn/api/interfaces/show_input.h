#pragma once
#include <QVariantList>

#include <functional>
#include <vector>

/// One thing that happened in a show, so that it can be shown again. Nothing else moves a show that is filmed.
struct ShowInput {
    enum Kind {
        ToSlide, ///< id (0: the end), Entrance, seed of a random transition
        ToStep, ///< sequence, step
        StepBack,
        Cover, ///< colour; invalid: none
        Light, ///< tool, colour, magnification, magnifier's size, darkness, spot's size, place
        InkBegin, ///< pen, form, colour, place
        InkDraw, ///< place
        InkErase, ///< place; without a place all that is seen
        InkShown, ///< whether it is
        Hold, ///< whether all stands still
        Medium ///< shape, command
    };
    enum Entrance { WithTransition, AtOnce, Finished, AsLeft, Resumed, Unasked };
    double time = 0; ///< milliseconds since the show began
    Kind kind = ToSlide;
    QVariantList values {}; ///< places are parts of the slide's width and height
};

using ShowInputs = std::vector<ShowInput>; ///< by time
using ShowListener = std::function<void(ShowInput::Kind kind, const QVariantList &values)>;
