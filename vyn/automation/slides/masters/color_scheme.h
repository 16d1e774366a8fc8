#pragma once
#include "vyn/api/framework/made_items.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/automation/slides/page_object.h"

#include <QRgb>

#include <array>
#include <memory>

constexpr int SchemeColorCount = 8;
using SchemeColors = std::array<QRgb, SchemeColorCount>;

/// Where the colours of a scheme stand: in the themes of pages, or in a copy of their own.
struct SchemeColorPlace {
    PageRefs pages;
    std::shared_ptr<SchemeColors> copy; ///< null when the pages count

    /// E_FAIL when a page is gone, or they have different ones.
    HRESULT read(int index, QRgb *color) const;
    HRESULT read(SchemeColors *colors) const;
};

/// The eight colours that older scripts know: background, text, shadows, titles, fills, accent, links, followed links.
/// They are those of the theme.
class KVColorSchemeInSnM : public KMadeItems<vynoldapi::ColorScheme> {
    Z_MAP_BEGIN(KVColorSchemeInSnM)
    Z_ITEM(vynoldapi::ColorScheme)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const SchemeColorPlace &place);
    const SchemeColorPlace &place() const { return m_place; }

    Z_GETTER(int32_t, Count)
    HRESULT Colors(int32_t index, vynoldapi::RGBColor **result) override;
    /// The theme keeps its colours.
    HRESULT Delete() override { return E_UNEXPECTED; }
    HRESULT Clone(vynoldapi::ColorScheme **result) override;
    HRESULT IsEqual(vynoldapi::ColorScheme *other, VARIANT_BOOL *result) override;

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override;

private:
    SchemeColorPlace m_place;
};

class KVRGBColor : public KCoreObject<vynoldapi::RGBColor> {
    Z_MAP_BEGIN(KVRGBColor)
    Z_ITEM(vynoldapi::RGBColor)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(KVColorSchemeInSnM *scheme, int index);

    MEMBERS_OF_RGBColor

private:
    SchemeColorPlace m_place;
    int m_index = 0;
};
