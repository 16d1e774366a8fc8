#pragma once
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/media/web_page.h"

/// A presentation as scripts see it. Holds nothing: what it speaks for stands in KVPresentation.
class ScriptPresentation : public KVPresentation, public IInsertWebPage {
    Z_MAP_BEGIN(ScriptPresentation)
    Z_ITEM(IInsertWebPage)
    Z_MAP_END_BASE(KVPresentation)
public:
    HRESULT get_HeadersFooters(vynoldapi::HeadersFooters **result) override;
    HRESULT get_NotesMaster(vynoldapi::_Master **result) override;
    HRESULT get_HandoutMaster(vynoldapi::_Master **result) override;
    HRESULT get_SlideMaster(vynoldapi::_Master **result) override;
    HRESULT get_Slides(vynoldapi::Slides **result) override;
    HRESULT get_PageSetup(vynoldapi::PageSetup **result) override;
    HRESULT get_SlideShowSettings(vynoldapi::SlideShowSettings **result) override;
    HRESULT get_ReadOnly(oldapi::ZavTriState *result) override;
    HRESULT get_FullName(BSTR *result) override;
    HRESULT get_Saved(oldapi::ZavTriState *result) override;
    HRESULT put_Saved(oldapi::ZavTriState value) override;
    HRESULT get_GridDistance(float *result) override;
    HRESULT put_GridDistance(float value) override;
    HRESULT get_SnapToGrid(oldapi::ZavTriState *result) override;
    HRESULT put_SnapToGrid(oldapi::ZavTriState value) override;
    HRESULT get_Designs(vynoldapi::Designs **result) override;
    HRESULT get_FarEastLineBreakLevel(int32_t *result) override;
    HRESULT put_FarEastLineBreakLevel(int32_t value) override;
    HRESULT get_NoLineBreakBefore(BSTR *result) override;
    HRESULT put_NoLineBreakBefore(BSTR value) override;
    HRESULT get_NoLineBreakAfter(BSTR *result) override;
    HRESULT put_NoLineBreakAfter(BSTR value) override;
    HRESULT get_BuiltInDocumentProperties(IUnknown **result) override;
    HRESULT get_CustomDocumentProperties(IUnknown **result) override;
    HRESULT get_Securities(vynoldapi::Securities **result) override;
    HRESULT get_HasVBProject(VARIANT_BOOL *result) override;
    HRESULT FindText(BSTR text, BOOL matchCase, BOOL wholeWords, BOOL matchWidth, vynoldapi::Findings **result) override;
    HRESULT FindMistakes(vynoldapi::Findings **result) override;
    HRESULT GetDocumentService(const GUID &id, void **out) override;
    HRESULT Service(BSTR id, IKCoreObject **result) override;
    HRESULT get_DisplayComments(oldapi::ZavTriState *result) override;
    HRESULT put_DisplayComments(oldapi::ZavTriState value) override;
    HRESULT get_CustomXMLParts(IUnknown **result) override;
    HRESULT get_SectionProperties(vynoldapi::SectionProperties **result) override;
    HRESULT get_Tags(vynoldapi::Tags **result) override;
    HRESULT get_Fonts(vynoldapi::Fonts **result) override;
    HRESULT ApplyTemplate(BSTR fileName) override;

    drawing::AbstractShape *InsertWebPage(const WCHAR *url) override;
};
