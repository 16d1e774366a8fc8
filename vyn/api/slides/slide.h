#pragma once
#include "core/base/core_object.h"
#include "core/layer/model.h"
#include "core/api/enums.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/slides.h"

struct IKDocument;
struct ISlide;

/// A normal slide. Answers an error once the slide was deleted, and works again when undoing brings it back.
class KVSlide : public KCoreObject<vynoldapi::_Slide> {
    Z_MAP_BEGIN(KVSlide)
    Z_ITEM(vynoldapi::_Slide)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    using TriState = oldapi::ZavTriState;

    void init(IKCoreObject *parent, ISlide *slide);
    /// Null while the slide is in no document.
    ISlide *slide() const;

    Z_GETTER(vynoldapi::Shapes *, Shapes)
    Z_PROPERTY(BSTR, Name)
    Z_GETTER(int32_t, SlideID)
    Z_GETTER(int32_t, SlideIndex)
    Z_GETTER(int32_t, SlideNumber)
    Z_PROPERTY(oldapi::VySlideLayout, Layout)
    Z_PROPERTY(TriState, DisplayMasterShapes)
    Z_PROPERTY(TriState, FollowMasterBackground)
    Z_GETTER(vynoldapi::Tags *, Tags)
    HRESULT Select() override;
    HRESULT Delete() override;
    HRESULT MoveTo(int32_t toPos) override;
    /// The range stands outside as long as there are no ranges of slides; the copy follows its original.
    HRESULT Duplicate(vynoldapi::SlideRange **result) override;
    /// The name's extension counts when the filter is empty. Pixels; 0 for the slide's size at 96 dots per inch.
    HRESULT Export(BSTR fileName, BSTR filterName, int32_t scaleWidth, int32_t scaleHeight) override;

    // Come with objects of their own.
    HRESULT get_HeadersFooters(vynoldapi::HeadersFooters **) override { return E_NOTIMPL; }
    HRESULT get_ColorScheme(vynoldapi::ColorScheme **) override { return E_NOTIMPL; }
    HRESULT put_ColorScheme(vynoldapi::ColorScheme *) override { return E_NOTIMPL; }
    HRESULT get_Background(vynoldapi::ShapeRange **) override { return E_NOTIMPL; }
    HRESULT Cut() override { return E_NOTIMPL; }
    HRESULT Copy() override { return E_NOTIMPL; }
    HRESULT get_NotesPage(vynoldapi::SlideRange **) override { return E_NOTIMPL; }
    HRESULT get_Master(vynoldapi::_Master **) override { return E_NOTIMPL; }
    HRESULT get_TimeLine(vynoldapi::TimeLine **) override { return E_NOTIMPL; }
    HRESULT get_Design(vynoldapi::Design **) override { return E_NOTIMPL; }
    HRESULT put_Design(vynoldapi::Design *) override { return E_NOTIMPL; }
    HRESULT get_Hyperlinks(vynoldapi::Hyperlinks **) override { return E_NOTIMPL; }
    HRESULT ApplyTemplate(BSTR) override { return E_NOTIMPL; }
    HRESULT get_SlideShowTransition(vynoldapi::SlideShowTransition **) override { return E_NOTIMPL; }
    HRESULT get_CustomLayout(vynoldapi::CustomLayout **) override { return E_NOTIMPL; }
    HRESULT put_CustomLayout(vynoldapi::CustomLayout *) override { return E_NOTIMPL; }
    HRESULT get_Comments(vynoldapi::Comments **) override { return E_NOTIMPL; }

private:
    IKDocument *document() const;
    template <class Change, class... Arguments>
    HRESULT change(const char *method, Change &&change, const Arguments &...arguments);

    ObjectRef<AbstractModel> m_model;
};
