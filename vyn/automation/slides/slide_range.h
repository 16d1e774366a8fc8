#pragma once
#include "core/base/ptr.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/automation/slides/page_object.h"

struct IMaster;
struct ISlide;

/// Several slides as one, in the order in which they came. Deleted ones stay, and answer errors until undoing brings
/// them back.
class KVSlideRange : public KCoreObject<vynoldapi::SlideRange> {
    Z_MAP_BEGIN(KVSlideRange)
    Z_ITEM(vynoldapi::SlideRange)
    Z_ITEM(vynoldapi::IKSlideRangeInfo)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    using TriState = oldapi::ZavTriState;
    using Slide = vynoldapi::_Slide;

    /// slides: of the presentation that is the parent.
    void init(IKCoreObject *parent, const std::vector<ISlideBase *> &slides);

    uint32_t GetCount() override { return uint32_t(m_slides.size()); }
    IKCoreObject *GetItem(uint32_t index) override { return index < m_slides.size() ? m_slides[index].get() : nullptr; }
    HRESULT get_Count(int32_t *result) override { return answer(result, m_slides.size()); }
    HRESULT Item(VARIANT index, Slide **result) override;

    // Of a range of one slide only.
    HRESULT get_Shapes(vynoldapi::Shapes **result) override { return ofSingle(&Slide::get_Shapes, result); }
    HRESULT get_Name(BSTR *result) override { return ofSingle(&Slide::get_Name, result); }
    HRESULT get_SlideID(int32_t *result) override { return ofSingle(&Slide::get_SlideID, result); }
    HRESULT get_SlideIndex(int32_t *result) override { return ofSingle(&Slide::get_SlideIndex, result); }
    HRESULT get_SlideNumber(int32_t *result) override { return ofSingle(&Slide::get_SlideNumber, result); }
    HRESULT get_NotesPage(vynoldapi::SlideRange **result) override { return ofSingle(&Slide::get_NotesPage, result); }
    /// Those of the last slide.
    HRESULT get_Hyperlinks(vynoldapi::Hyperlinks **result) override
    {
        return m_slides.empty() ? E_NOINTERFACE : m_slides.back()->get_Hyperlinks(result);
    }

    // What all slides share, -2 where they differ; setters change all of them in one step.
    HRESULT put_Name(BSTR value) override;
    Z_PROPERTY(oldapi::VySlideLayout, Layout)
    Z_PROPERTY(TriState, DisplayMasterShapes)
    Z_PROPERTY(TriState, FollowMasterBackground)
    // Fail when the slides follow several masters.
    Z_GETTER(vynoldapi::_Master *, Master)
    Z_PROPERTY(vynoldapi::Design *, Design)
    HRESULT ApplyTemplate(BSTR fileName) override;
    HRESULT get_HeadersFooters(vynoldapi::HeadersFooters **result) override
    {
        return createHeadersFootersObject(this, pages(), result);
    }
    HRESULT get_ColorScheme(vynoldapi::ColorScheme **result) override
    {
        return createColorScheme(this, pages(), result);
    }
    HRESULT put_ColorScheme(vynoldapi::ColorScheme *value) override;
    HRESULT get_Background(vynoldapi::ShapeRange **result) override
    {
        return createBackgroundRange(this, pages(), result);
    }
    HRESULT get_TimeLine(vynoldapi::TimeLine **result) override { return createTimeLine(this, pages(), result); }
    HRESULT get_SlideShowTransition(vynoldapi::SlideShowTransition **result) override
    {
        return createTransition(this, pages(), result);
    }

    HRESULT Select() override;
    HRESULT Cut() override;
    HRESULT Copy() override;
    HRESULT Delete() override;
    /// The copies stand behind the last slide of the range and are selected.
    HRESULT Duplicate(vynoldapi::SlideRange **result) override;
    /// The slides stand together from that number on, in the order that they had.
    HRESULT MoveTo(int32_t toPos) override;

    // The list itself; slides are the same when their numbers are.
    HRESULT AddSlide(Slide *slide) override;
    HRESULT RemoveSlide(Slide *slide) override;
    HRESULT RemoveAll() override;
    HRESULT ContainsSlide(Slide *slide, VARIANT_BOOL *result) override;
    HRESULT GetLastSlide(Slide **result) override;
    Z_GETTER(int32_t, MinIndex)
    Z_GETTER(int32_t, MaxIndex)
    HRESULT GetSortedRange(vynoldapi::SlideRange **result) override;

    HRESULT DuplicateTo(vynoldapi::_Presentation *target, int32_t position, VARIANT_BOOL keepDesign,
        vynoldapi::SlideRange **result) override;
    HRESULT ApplyFormatPainter() override { return applyPickedUpFormat(pages()); }
    HRESULT ApplyThemeColors(oldapi::ZavThemeColorScheme *colors) override;
    HRESULT get_ThemeColorScheme(oldapi::ZavThemeColorScheme **result) override;
    HRESULT ApplyDesign(vynoldapi::Design *design) override;
    HRESULT ApplyTemplateFile(BSTR fileName) override;
    HRESULT MoveToSectionAt(int32_t section, VARIANT_BOOL atEnd) override;
    HRESULT MoveSectionEntriesAfter(int32_t slideID) override;

private:
    std::vector<zbase::tv_stdptr<Slide>>::iterator find(Slide *slide);
    PageRefs pages() const;
    IKDocument *document() const;
    /// Those that exist, in the order of the document.
    std::vector<ISlide *> inOrder() const;
    /// Null when the slides follow several.
    IMaster *commonMaster() const;

    template <class T> HRESULT ofSingle(HRESULT (Slide::*get)(T *), T *result) const
    {
        return m_slides.size() == 1 ? (m_slides.front().get()->*get)(result) : E_FAIL;
    }
    template <class T> HRESULT common(HRESULT (Slide::*get)(T *), T *result) const;
    template <class Change, class... Arguments>
    HRESULT change(const char *method, Change &&change, const Arguments &...arguments)
    {
        return apiCall(this, document(), { "SlideRange", method }, change, arguments...);
    }
    template <class T> HRESULT each(const char *method, HRESULT (Slide::*set)(T), T value);

    std::vector<zbase::tv_stdptr<Slide>> m_slides;
};
