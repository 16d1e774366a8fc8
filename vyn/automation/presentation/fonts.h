#pragma once
#include "vyn/api/framework/numbered_items.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/presentation/presentation_child.h"

/// The fonts that the presentation's texts use, from A to Z.
class KVFonts : public KPresentationChild<KNumberedItems<vynoldapi::Fonts>> {
    Z_MAP_BEGIN(KVFonts)
    Z_ITEM(vynoldapi::Fonts)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    MEMBERS_OF_Fonts
};
