#pragma once
#include "core/layer/document.h"
#include "vyn/api/interfaces/presentation_info.h"

/// What the user may do with a presentation. Files opened for reading can be changed, but only saved under another
/// name.
class KPresDocProtection : public IKPresDocumentProtection {
    Z_MAP_BEGIN(KPresDocProtection)
    Z_ITEM(IKPresDocumentProtection)
    Z_ITEM(IKDocumentProtection)
    Z_MAP_END
public:
    /// Belongs to the presentation, so it doesn't hold it.
    explicit KPresDocProtection(IKPresentationInfo *presentation)
        : m_presentation(presentation)
    {
    }
    virtual ~KPresDocProtection() = default;

    int IsReadOnly() override { return 0; }
    int IsLocked() override { return 0; }
    int IsProtected() override { return 0; }
    int IsEditRestricted() override { return 0; }
    int IsSaveRestricted() override { return 0; }
    int IsRestricted2() override { return 0; }
    int IsRestricted1() override { return 0; }
    int IsRestricted5() override { return 0; }
    int IsExportRestricted() override { return 0; }
    int IsReadOnly2() override { return m_presentation->IsReadOnly(); }
    int IsSaveDisabled() override { return 0; }
    int IsSaveAsDisabled() override { return 0; }
    int IsNeverRestricted() override { return 0; }
    int IsEditDisabled() override { return 0; }

private:
    IKPresentationInfo *const m_presentation;
};
