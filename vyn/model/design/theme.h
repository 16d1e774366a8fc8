#pragma once
#include "core/base/com_object.h"
#include "core/drawing/theme.h"
#include "core/store/raw_parts.h"

/// A theme of a presentation. Every ITheme that a presentation makes is one.
class KTheme : public drawing::ThemeImpl {
public:
    HRESULT Clone(ITheme **out) const override
    {
        *out = zbase::KComObject<KTheme>::create(*this);
        return S_OK;
    }

    /// What its file holds and no model knows.
    zav::RawParts rawParts;
};
