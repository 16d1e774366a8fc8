#pragma once
#include "core/api/paragraph_format2.h"
#include "vyn/api/framework/made_items.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/automation/text/text_calls.h"

/// The tab stops that all paragraphs have in common, in the order of adding; a change gives all of them the same.
HRESULT CreateTabStops(IKCoreObject *parent, const TextTarget &text, vynoldapi::TabStops **out);
HRESULT CreateTabStops(IKCoreObject *parent, const TextTarget &text, oldapi::ZavTabStops2 **out);

/// The tab stops and the indents of each level in whole texts.
class KVRuler : public KCoreObject<vynoldapi::Ruler> {
    Z_MAP_BEGIN(KVRuler)
    Z_ITEM(vynoldapi::Ruler)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const TextTarget &text);
    MEMBERS_OF_Ruler

private:
    TextTarget m_text;
};
