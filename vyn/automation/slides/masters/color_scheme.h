#pragma once
#include "vyn/api/framework/made_items.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/automation/slides/page_object.h"

#include <QVector>

/// The eight colours that older scripts know: background, text, shadows, titles, fills, accent, links, followed links.
/// They are those of the theme.
class KVColorScheme : public KMadeItems<vynoldapi::ColorScheme> {
    Z_MAP_BEGIN(KVColorScheme)
    Z_ITEM(vynoldapi::ColorScheme)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const PageRefs &pages);
    const PageRefs &pages() const { return m_pages; }

    Z_GETTER(int32_t, Count)
    HRESULT Colors(int32_t index, vynoldapi::RGBColor **result) override;
    /// The theme keeps its colours.
    HRESULT Delete() override { return E_UNEXPECTED; }

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override;

private:
    PageRefs m_pages;
};

class KVRGBColor : public KCoreObject<vynoldapi::RGBColor> {
    Z_MAP_BEGIN(KVRGBColor)
    Z_ITEM(vynoldapi::RGBColor)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(KVColorScheme *scheme, int index);

    /// 0x00BBGGRR. Fails when the pages have different ones.
    Z_PROPERTY(int32_t, RGB)

private:
    PageRefs m_pages;
    int m_index = 0;
};
