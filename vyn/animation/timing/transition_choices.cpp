#include "vyn/animation/timing/transition_choices.h"

#include <QCoreApplication>

#include <algorithm>
#include <iterator>

namespace {

constexpr TransitionChoice kChoices[] = {
    { "No switching effect", 0, -1, "No switching effect", "No Transition" },
    { "Morph", 3954, 2000, "Objects", "Move entire objects(like pictures and shape)." },
    { nullptr, 3955, 2000, "Words",
        "Move objects and individual words.\n\nFor this to work, keep the capitalization the same." },
    { nullptr, 3956, 2000, "Characters",
        "Move objects and individual letters.\n\nFor this work, keep the capitalization the same." },
    { "Fade", 3849, 700, "Fade Smooth", "Fade Smoothly" },
    { nullptr, 1793, 1000, "Through Black", "Fade Through Black" },
    { "Cut", 257, 100, "Cut", "Cut" },
    { nullptr, 258, 500, "Cut Black", "Cut Through Black" },
    { "Wipe", 2817, 1000, "Wipe Left", "Wipe Left" },
    { nullptr, 2820, 1000, "Wipe Down", "Wipe Down" },
    { nullptr, 2819, 1000, "Wipe Right", "Wipe Right" },
    { nullptr, 2818, 1000, "Wipe Up", "Wipe Up" },
    { nullptr, 2567, -1, "Strips 1", "Strips Left-Down" },
    { nullptr, 2565, -1, "Strips 2", "Strips Left-Up" },
    { nullptr, 2568, -1, "Strips 3", "Strips Right-Down" },
    { nullptr, 2566, -1, "Strips 4", "Strips Right-Up" },
    { "Shape", 3856, 1000, "Wedge", "Wedge" },
    { nullptr, 3073, 1200, "Box Out", "Box Out" },
    { nullptr, 3074, 1200, "Box In", "Box In" },
    { nullptr, 3845, 800, "Circle Out", "Shape Circle" },
    { nullptr, 3846, 800, "Diamond Out", "Shape Diamond" },
    { nullptr, 3851, 1000, "Plus Out", "Shape Plus" },
    { "Dissolve", 1537, 1200, "Dissolve", "Dissolve" },
    { "News", 3850, 750, "News", "Newsflash" },
    { "Wheel", 3861, 1000, "Wheel 8", "Wheel Clockwise, 8 Spokes" },
    { nullptr, 3860, 1000, "Wheel 4", "Wheel Clockwise, 4 Spokes" },
    { nullptr, 3859, 1000, "Wheel 3", "Wheel Clockwise, 3 Spokes" },
    { nullptr, 3858, 1000, "Wheel 2", "Wheel Clockwise, 2 Spokes" },
    { nullptr, 3857, 1000, "Wheel 1", "Wheel Clockwise, 1 Spoke" },
    { "Blinds", 769, 1600, "Blinds 1", "Blinds Horizontal" },
    { nullptr, 770, 1600, "Blinds 2", "Blinds Vertical" },
    { "Comb", 3847, 1000, "Comb 1", "Comb Horizontal" },
    { nullptr, 3848, 1000, "Comb 2", "Comb Vertical" },
    { "Uncover", 2049, 750, "Uncover 2", "Uncover Left" },
    { nullptr, 2052, 750, "Uncover 1", "Uncover Down" },
    { nullptr, 2051, 750, "Uncover 3", "Uncover Right" },
    { nullptr, 2050, 750, "Uncover 4", "Uncover Up" },
    { nullptr, 2055, 1000, "Uncover 5", "Uncover Left-Down" },
    { nullptr, 2053, 1000, "Uncover 6", "Uncover Left-Up" },
    { nullptr, 2056, 1000, "Uncover 7", "Uncover Right-Down" },
    { nullptr, 2054, 1000, "Uncover 8", "Uncover Right-Up" },
    { "Split", 3588, 1500, "Split 3", "Split Vertical In" },
    { nullptr, 3587, 1500, "Split 4", "Split Vertical Out" },
    { nullptr, 3586, 1500, "Split 1", "Split Horizontal In" },
    { nullptr, 3585, 1500, "Split 2", "Split Horizontal Out" },
    { "Random Bars", 2306, 1000, "Random 2", "Random Bars Vertical" },
    { nullptr, 2305, 1000, "Random 1", "Random Bars Horizontal" },
    { "CheckerBoard", 1025, 2500, "Chess 1", "Checkerboard Across" },
    { nullptr, 1026, 2500, "Chess 2", "Checkerboard Down" },
    { "Push", 3855, 1000, "Push Up", "Push Up" },
    { nullptr, 3853, 1000, "Push Left", "Push Left" },
    { nullptr, 3854, 1000, "Push Right", "Push Right" },
    { nullptr, 3852, 1000, "Push Down", "Push Down" },
    { "Cover", 1284, 1000, "Cover Down", "Cover Down" },
    { nullptr, 1281, 1000, "Cover Left", "Cover Left" },
    { nullptr, 1283, 1000, "Cover Right", "Cover Right" },
    { nullptr, 1282, 1000, "Cover Up", "Cover Up" },
    { nullptr, 1287, 1000, "Cover 1", "Cover Left-Down" },
    { nullptr, 1285, 1000, "Cover 2", "Cover Left-Up" },
    { nullptr, 1288, 1000, "Cover 3", "Cover Right-Down" },
    { nullptr, 1286, 1000, "Cover 4", "Cover Right-Up" },
    { "Page Curl", 3948, 1250, "PageCurlDoubleLeft", "Page Curl Double Left" },
    { nullptr, 3949, 1250, "PageCurlDoubleRight", "Page Curl Double Right" },
    { nullptr, 3946, 1250, "PageCurlSingleLeft", "Page Curl Single Left" },
    { nullptr, 3947, 1250, "PageCurlSingleRight", "Page Curl Single Right" },
    { "Cube", 3914, 1200, "Cube From Right", "Cube From Right" },
    { nullptr, 3915, 1200, "Cube From Down", "Cube From Down" },
    { nullptr, 3916, 1200, "Cube From Left", "Cube From Left" },
    { nullptr, 3917, 1200, "Cube From Up", "Cube From Up" },
    { "Frame", 3922, 1600, "Frame From Right", "Frame From Right" },
    { nullptr, 3923, 1600, "Frame From Down", "Frame From Down" },
    { nullptr, 3924, 1600, "Frame From Left", "Frame From Left" },
    { nullptr, 3925, 1600, "Frame From Up", "Frame From Up" },
    { "Plane", 3951, 1250, "Plane Right", "Plane Right" },
    { nullptr, 3950, 1250, "Plane Left", "Plane Left" },
    { "Open Door", 3884, 1200, "OpenDoorVertical", "Open Door Vertical" },
    { nullptr, 3885, 1200, "OpenDoorHorizontal", "Open Door Horizontal" },
    { "Peel Off", 3944, 1250, "PeelOffLeft", "Peel Off Left" },
    { nullptr, 3945, 1250, "PeelOffRight", "Peel Off Right" },
    { "Random", 513, 1500, "Random", "Random Transition" },
};

QString tr(const char *text)
{
    return QCoreApplication::translate("SlideTransition", text);
}

}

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
    const TransitionChoice *row = findTransition(effect);
    while (row && !row->kind)
        --row;
    return row;
}

std::vector<const TransitionChoice *> transitionsLike(int effect)
{
    std::vector<const TransitionChoice *> alike;
    const TransitionChoice *row = kindOfTransition(effect);
    if (row) {
        do
            alike.push_back(row++);
        while (row != std::end(kChoices) && !row->kind);
    }
    return alike;
}

void setEffect(KEzuSlideTransition *transition, int effect)
{
    const TransitionChoice *row = findTransition(effect);
    if (row && row->duration >= 0 && transition->effect != effect)
        setDuration(transition, row->duration);
    transition->effect = effect;
    transition->scriptNumber = 0;
}

void setDuration(KEzuSlideTransition *transition, int duration)
{
    constexpr int Shortest = 10;
    transition->duration = qMax(Shortest, duration);
    transition->speed = duration > 750 ? KEzuSlideTransition::Slow
        : duration > 500               ? KEzuSlideTransition::Medium
                                       : KEzuSlideTransition::Fast;
}
