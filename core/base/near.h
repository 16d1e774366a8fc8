#pragma once
#include <algorithm>

/// Where in a list something is that was at `hint` when somebody asked last, or -1. The search goes to both sides, so it
/// costs as many steps as the thing has moved.
template <class IsIt>
int indexNear(int hint, int count, IsIt isIt)
{
    hint = std::clamp(hint, 0, std::max(count - 1, 0));
    for (int away = 0; hint - away >= 0 || hint + away < count; ++away) {
        if (hint - away >= 0 && hint - away < count && isIt(hint - away))
            return hint - away;
        if (hint + away < count && isIt(hint + away))
            return hint + away;
    }
    return -1;
}
