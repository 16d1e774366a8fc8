/*
 * Declares the script object for page sizes, orientation and the first slide number. Public
 * members are thin: they name a kind of page and pass on to private helpers, which do the
 * checking, the conversion between points and twips and the writing. A new property of slides or
 * notes should go through these helpers, so that both kinds keep the same limits.
 */
#pragma once
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/presentation/presentation_child.h"

#include <QSizeF>
#include "vyn/model/slides/slide_scale.h"

/// Sizes of slides and notes pages in points. What lies on them is fitted to a new size.
class KVPageSetup : public KPresentationChild<KCoreObject<vynoldapi::PageSetup>> {
    Z_MAP_BEGIN(KVPageSetup)
    Z_ITEM(vynoldapi::PageSetup)
    Z_ITEM(vynoldapi::IKPageSetupEx)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    MEMBERS_OF_PageSetup
    Z_PROPERTY(float, PaperWidth)
    Z_PROPERTY(float, PaperHeight)
    HRESULT SetSlideSize(float width, float height, int32_t scaleMode) override
    {
        // Differs from SetSlideSizeByAspectRatio just in how shapes on masters are treated; limits
        // and scale modes are the same.
        return setSlideSize("SetSlideSize", width, height, scaleMode, MasterShapes::Stretched);
    }
    HRESULT SetSlideSizeByAspectRatio(float width, float height, int32_t scaleMode) override
    {
        return setSlideSize("SetSlideSizeByAspectRatio", width, height, scaleMode, MasterShapes::Proportional);
    }

private:
    /// Which size: of slides or of notes pages.
    struct Size {
        // Both functions work in twips and with the whole size, so a caller that changes one side
        // has to read the other first.
        QSizeF (*read)(IPresentation *);
        HRESULT (*write)(IPresentation *, const QSizeF &);
    };
    static const Size Slides, Notes;

    HRESULT setSlideSize(const char *method, float width, float height, int32_t scaleMode, MasterShapes masters);
    HRESULT side(const Size &size, qreal (QSizeF::*side)() const, float *result) const;
    HRESULT setSide(const Size &size, void (QSizeF::*side)(qreal), const char *method, float value);
    HRESULT orientation(const Size &size, int32_t *result) const;
    HRESULT setOrientation(const Size &size, const ApiMember &member, int32_t value);
    HRESULT setSize(const char *method, int32_t type, bool keepOrientation);
};
