/*
 * Holds the gallery of slide transitions as one constant table and answers questions about it by
 * linear search. Rows of one kind stand next to each other and just the first of them carries the
 * kind, so the order of the table defines the groups. The lookups hand out pointers into that
 * table, which stay valid as long as the program runs and must not be freed. setEffect finds the
 * row of the new effect and passes its duration to setDuration, which also derives the coarse
 * speed.
 */
#include "vyn/animation/timing/transition_choices.h"

#include <QCoreApplication>

#include <algorithm>
#include <iterator>

namespace {

using namespace TransitionEffect;

// The first row must have a kind, since kindOfTransition walks back until it meets one and has no
// other stop. Each effect number stands here once; findTransition would never reach a second row
// with the same number. Offsets follow the order of variants in TransitionEffect, so Wheel + 4 is
// the one with 8 spokes. The rows of Strips have no kind of their own and thereby belong to Wipe.
constexpr TransitionChoice kChoices[] = {
    { "No switching effect", None, -1, "No switching effect", "No Transition" },
    { "Morph", Morph, 2000, "Objects", "Move entire objects(like pictures and shape)." },
    { nullptr, Morph + 1, 2000, "Words",
        "Move objects and individual words.\n\nFor this to work, keep the capitalization the same." },
    { nullptr, Morph + 2, 2000, "Characters",
        "Move objects and individual letters.\n\nFor this work, keep the capitalization the same." },
    { "Fade", FadeSmoothly, 700, "Fade Smooth", "Fade Smoothly" },
    { nullptr, FadeThroughBlack, 1000, "Through Black", "Fade Through Black" },
    { "Cut", Cut, 100, "Cut", "Cut" },
    { nullptr, CutThroughBlack, 500, "Cut Black", "Cut Through Black" },
    { "Wipe", Wipe, 1000, "Wipe Left", "Wipe Left" },
    { nullptr, Wipe + 3, 1000, "Wipe Down", "Wipe Down" },
    { nullptr, Wipe + 2, 1000, "Wipe Right", "Wipe Right" },
    { nullptr, Wipe + 1, 1000, "Wipe Up", "Wipe Up" },
    { nullptr, Strips + 2, -1, "Strips 1", "Strips Left-Down" },
    { nullptr, Strips, -1, "Strips 2", "Strips Left-Up" },
    { nullptr, Strips + 3, -1, "Strips 3", "Strips Right-Down" },
    { nullptr, Strips + 1, -1, "Strips 4", "Strips Right-Up" },
    { "Shape", Wedge, 1000, "Wedge", "Wedge" },
    { nullptr, BoxOut, 1200, "Box Out", "Box Out" },
    { nullptr, BoxIn, 1200, "Box In", "Box In" },
    { nullptr, Circle, 800, "Circle Out", "Shape Circle" },
    { nullptr, Diamond, 800, "Diamond Out", "Shape Diamond" },
    { nullptr, Plus, 1000, "Plus Out", "Shape Plus" },
    { "Dissolve", Dissolve, 1200, "Dissolve", "Dissolve" },
    { "News", Newsflash, 750, "News", "Newsflash" },
    { "Wheel", Wheel + 4, 1000, "Wheel 8", "Wheel Clockwise, 8 Spokes" },
    { nullptr, Wheel + 3, 1000, "Wheel 4", "Wheel Clockwise, 4 Spokes" },
    { nullptr, Wheel + 2, 1000, "Wheel 3", "Wheel Clockwise, 3 Spokes" },
    { nullptr, Wheel + 1, 1000, "Wheel 2", "Wheel Clockwise, 2 Spokes" },
    { nullptr, Wheel, 1000, "Wheel 1", "Wheel Clockwise, 1 Spoke" },
    { "Blinds", Blinds, 1600, "Blinds 1", "Blinds Horizontal" },
    { nullptr, Blinds + 1, 1600, "Blinds 2", "Blinds Vertical" },
    { "Comb", Comb, 1000, "Comb 1", "Comb Horizontal" },
    { nullptr, Comb + 1, 1000, "Comb 2", "Comb Vertical" },
    { "Uncover", Uncover, 750, "Uncover 2", "Uncover Left" },
    { nullptr, Uncover + 3, 750, "Uncover 1", "Uncover Down" },
    { nullptr, Uncover + 2, 750, "Uncover 3", "Uncover Right" },
    { nullptr, Uncover + 1, 750, "Uncover 4", "Uncover Up" },
    { nullptr, Uncover + 6, 1000, "Uncover 5", "Uncover Left-Down" },
    { nullptr, Uncover + 4, 1000, "Uncover 6", "Uncover Left-Up" },
    { nullptr, Uncover + 7, 1000, "Uncover 7", "Uncover Right-Down" },
    { nullptr, Uncover + 5, 1000, "Uncover 8", "Uncover Right-Up" },
    { "Split", Split + 3, 1500, "Split 3", "Split Vertical In" },
    { nullptr, Split + 2, 1500, "Split 4", "Split Vertical Out" },
    { nullptr, Split + 1, 1500, "Split 1", "Split Horizontal In" },
    { nullptr, Split, 1500, "Split 2", "Split Horizontal Out" },
    { "Random Bars", RandomBars + 1, 1000, "Random 2", "Random Bars Vertical" },
    { nullptr, RandomBars, 1000, "Random 1", "Random Bars Horizontal" },
    { "CheckerBoard", Checkerboard, 2500, "Chess 1", "Checkerboard Across" },
    { nullptr, Checkerboard + 1, 2500, "Chess 2", "Checkerboard Down" },
    { "Push", Push + 3, 1000, "Push Up", "Push Up" },
    { nullptr, Push + 1, 1000, "Push Left", "Push Left" },
    { nullptr, Push + 2, 1000, "Push Right", "Push Right" },
    { nullptr, Push, 1000, "Push Down", "Push Down" },
    { "Cover", Cover + 3, 1000, "Cover Down", "Cover Down" },
    { nullptr, Cover, 1000, "Cover Left", "Cover Left" },
    { nullptr, Cover + 2, 1000, "Cover Right", "Cover Right" },
    { nullptr, Cover + 1, 1000, "Cover Up", "Cover Up" },
    { nullptr, Cover + 6, 1000, "Cover 1", "Cover Left-Down" },
    { nullptr, Cover + 4, 1000, "Cover 2", "Cover Left-Up" },
    { nullptr, Cover + 7, 1000, "Cover 3", "Cover Right-Down" },
    { nullptr, Cover + 5, 1000, "Cover 4", "Cover Right-Up" },
    { "Page Curl", TurnPage, 1250, "PageCurlDoubleLeft", "Page Curl Double Left" },
    { nullptr, TurnPage + 1, 1250, "PageCurlDoubleRight", "Page Curl Double Right" },
    { nullptr, CurlPage, 1250, "PageCurlSingleLeft", "Page Curl Single Left" },
    { nullptr, CurlPage + 1, 1250, "PageCurlSingleRight", "Page Curl Single Right" },
    { "Cube", Cube, 1200, "Cube From Right", "Cube From Right" },
    { nullptr, Cube + 1, 1200, "Cube From Down", "Cube From Down" },
    { nullptr, Cube + 2, 1200, "Cube From Left", "Cube From Left" },
    { nullptr, Cube + 3, 1200, "Cube From Up", "Cube From Up" },
    { "Frame", Room, 1600, "Frame From Right", "Frame From Right" },
    { nullptr, Room + 1, 1600, "Frame From Down", "Frame From Down" },
    { nullptr, Room + 2, 1600, "Frame From Left", "Frame From Left" },
    { nullptr, Room + 3, 1600, "Frame From Up", "Frame From Up" },
    { "Plane", PaperPlane + 1, 1250, "Plane Right", "Plane Right" },
    { nullptr, PaperPlane, 1250, "Plane Left", "Plane Left" },
    { "Open Door", Doors, 1200, "OpenDoorVertical", "Open Door Vertical" },
    { nullptr, Doors + 1, 1200, "OpenDoorHorizontal", "Open Door Horizontal" },
    { "Peel Off", PeelOff, 1250, "PeelOffLeft", "Peel Off Left" },
    { nullptr, PeelOff + 1, 1250, "PeelOffRight", "Peel Off Right" },
    { "Random", Random, 1500, "Random", "Random Transition" },
};

// The context has to match the one in the translation files; without a translation Qt returns the
// text itself.
QString tr(const char *text)
{
    return QCoreApplication::translate("SlideTransition", text);
}

}

// Gives an empty string for rows that don't begin a kind, as Qt makes that of a null text.
QString TransitionChoice::shownKind() const
{
    return tr(kind);
}

QString TransitionChoice::shownName() const
{
    return tr(name);
}

QString TransitionChoice::shownDetail() const
{
    return tr(detail);
}

const TransitionChoice *findTransition(int effect)
{
    // Iterators of a plain array are pointers, so the hit can be returned as it is.
    const auto at = std::find_if(
        std::begin(kChoices), std::end(kChoices), [effect](const TransitionChoice &row) { return row.effect == effect; });
    return at == std::end(kChoices) ? nullptr : at;
}

std::vector<const TransitionChoice *> transitionKinds()
{
    std::vector<const TransitionChoice *> kinds;
    for (const TransitionChoice &row : kChoices) {
        if (row.kind)
            kinds.push_back(&row);
    }
    return kinds;
}

const TransitionChoice *kindOfTransition(int effect)
{
    // Steps back from the effect's own row to the nearest one with a kind: Strips + 2 passes the
    // other Wipe rows up to Wipe Left. An effect without a row ends the loop at once with null.
    const TransitionChoice *row = findTransition(effect);
    while (row && !row->kind)
        --row;
    return row;
}

std::vector<const TransitionChoice *> transitionsLike(int effect)
{
    std::vector<const TransitionChoice *> alike;
    const TransitionChoice *row = kindOfTransition(effect);
    // Without a row the list stays empty.
    if (row) {
        // The first row is taken untested, because its kind isn't null and would end the loop at
        // once. The end is checked before the kind is read, which matters for Random, the last
        // row. CutThroughBlack gives Cut and Cut Black.
        do
            alike.push_back(row++);
        while (row != std::end(kChoices) && !row->kind);
    }
    return alike;
}

void setEffect(KEzuSlideTransition *transition, int effect)
{
    const TransitionChoice *row = findTransition(effect);
    // Must come before the assignment below, as it compares with the old effect. Choosing the same
    // effect again keeps a duration that was set separately. A row with -1 keeps it too: from Fade
    // Smooth with 700 to Strips 1 it stays 700.
    if (row && row->duration >= 0 && transition->effect != effect)
        setDuration(transition, row->duration);
    // Also takes numbers that the table doesn't hold; their duration stays as it was.
    transition->effect = effect;
    transition->scriptNumber = 0;
}

void setDuration(KEzuSlideTransition *transition, int duration)
{
    constexpr int Shortest = 10;
    // Zero and negative values become 10 as well.
    transition->duration = qMax(Shortest, duration);
    // The limits belong to the faster side: 751 is Slow, 750 is Medium, 500 is Fast.
    transition->speed = duration > 750 ? KEzuSlideTransition::Slow
        : duration > 500               ? KEzuSlideTransition::Medium
                                       : KEzuSlideTransition::Fast;
}
