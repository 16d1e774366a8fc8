#pragma once
#include "core/api/enums.h"

inline oldapi::ZavTriState triState(bool on)
{
    return on ? oldapi::zavTrue : oldapi::zavFalse;
}

/// What a setter of a tri-state asks for. Toggling needs what there is; "mixed" changes nothing.
inline bool wantedState(int value, bool now)
{
    return value == oldapi::zavTriStateToggle ? !now : value == oldapi::zavTriStateMixed ? now : value != 0;
}

/// The same where nothing can be toggled: who asks for that gets "off".
inline bool isOn(int value)
{
    return value != oldapi::zavFalse && value != oldapi::zavTriStateToggle;
}
