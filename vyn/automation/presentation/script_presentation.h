#pragma once
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/media/web_page.h"

/// A presentation as scripts see it. Holds nothing: what it speaks for stands in KVPresentation.
class ScriptPresentation : public vynoldapi::_Presentation, public KVPresentation, public IInsertWebPage {
    Z_MAP_BEGIN(ScriptPresentation)
    Z_ITEM(vynoldapi::_Presentation)
    Z_ITEM(IInsertWebPage)
    Z_MAP_END_BASE(KVPresentation)
public:
    uint32_t GetObjectKind() override { return ObjectKind; }
    uint32_t GetInterfaceKind() override { return InterfaceKind; }

    MEMBERS_OF__Presentation
    HRESULT GetDocumentService(const GUID &id, void **out) override;

    drawing::AbstractShape *InsertWebPage(const WCHAR *url) override;
};
