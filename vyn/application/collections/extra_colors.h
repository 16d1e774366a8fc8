#pragma once
#include "core/base/core_object.h"
#include "core/drawing/mru_colors.h"
#include "vyn/api/interfaces/presentation.h"

/// The colours that the user took beside those of the theme, newest first: of a presentation or of the program.
/// Scripts count from 1 and write red into the lowest byte.
class KVExtraColors : public KCoreObject<vynoldapi::ExtraColors> {
    Z_MAP_BEGIN(KVExtraColors)
    Z_ITEM(vynoldapi::ExtraColors)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    /// The list that the colours are kept in.
    void init(IKApplication *application, IKCoreObject *parent, IKMruColors *colors);

    IKCoreObject *GetItem(uint32_t) override { return nullptr; }
    uint32_t GetCount() override { return m_colors ? uint32_t(m_colors->count()) : 0; }

    MEMBERS_OF_ExtraColors

private:
    zbase::tv_stdptr<IKMruColors> m_colors;
};
