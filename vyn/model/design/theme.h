#pragma once
#include "core/base/com_object.h"
#include "core/drawing/theme.h"
#include "core/store/raw_parts.h"
#include "vyn/model/slides/page_origin.h"

/// A theme of a presentation. Every ITheme that a presentation makes is one.
class KTheme : public drawing::ThemeImpl {
public:
    HRESULT Clone(ITheme **out) const override
    {
        KTheme *copy = zbase::KComObject<KTheme>::create(*this);
        copy->origin = nullptr; // it is made to be changed
        *out = copy;
        return S_OK;
    }

    /// What its file holds and no model knows.
    zav::RawParts rawParts;
    /// Its part, as long as it is what was read.
    std::shared_ptr<const PageOrigin> origin;
};
