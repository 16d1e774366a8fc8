#pragma once
#include "core/api/enums.h"

inline oldapi::ZavTriState triState(bool on)
{
    return on ? oldapi::zavTrue : oldapi::zavFalse;
}

/// What a setter of a tri-state asks for. Toggling needs what there is; "mixed" changes nothing.
inline bool wantedState(int value, bool now)
{
    constexpr int Mixed = -2, Toggle = -3;
    return value == Toggle ? !now : value == Mixed ? now : value != 0;
}
