#pragma once
#include "core/runtime/settings.h"

/// A new presentation, else the page that offers those of late.
namespace start {

inline constexpr const WCHAR *Home = u"Home", *Blank = u"StartWithBlank";

inline bool isBlank()
{
    return _zav_RegQueryValueI(RootVyn, Home, Blank, 1);
}

inline void setBlank(bool on)
{
    _zav_RegSetValueI(RootVyn, Home, Blank, on);
}

}
