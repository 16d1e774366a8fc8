#pragma once
// Tells fields in texts which slide is being shown.
#include "core/base/unknown.h"

struct IPresentation;
struct ISlideBase;

/// One for each presentation. Whoever paints or lays out a slide sets it first.
struct IKTextFilter : IUnknown {
    /// A notes page stands for its slide. Null: none. Showing values is asked for non-zero: fields on masters and layouts
    /// then show what they would say on a slide, instead of their names.
    virtual HRESULT SetSlide(ISlideBase *slide, int showValues) = 0;
    /// From 1: every slide shows this number. Otherwise each its own.
    virtual HRESULT SetFixedNumber(int number) = 0;
    /// With a reference; E_NOINTERFACE when none was set.
    virtual HRESULT GetSlide(ISlideBase **slide, int *showValues) = 0;
    virtual HRESULT GetSlideNumber(int *number, const int *slideId) = 0;
};
Z_NAMED_IID(IKTextFilter)

class KTextFilter : public IKTextFilter {
    Z_MAP_BEGIN(KTextFilter)
    Z_ITEM(IKTextFilter)
    Z_MAP_END
public:
    /// The presentation owns the filter.
    explicit KTextFilter(IPresentation *presentation)
        : m_presentation(presentation)
    {
    }
    HRESULT SetSlide(ISlideBase *slide, int showValues) override;
    HRESULT SetFixedNumber(int number) override;
    HRESULT GetSlide(ISlideBase **slide, int *showValues) override;
    HRESULT GetSlideNumber(int *number, const int *slideId) override;

protected:
    virtual ~KTextFilter() = default;

private:
    IPresentation *m_presentation;
    int m_slideId = 0;
    int m_showValues = 0;
    int m_fixedNumber = -1;
};

/// Makes the filter of the slide's document show this slide, unless values are being shown for another one.
HRESULT RestTextFilter(ISlideBase *slide);
