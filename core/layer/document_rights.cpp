/*
 * Decides whether a right is granted by looking it up in a table of questions. The document's
 * protection is asked first and any nonzero answer refuses; only then may a listening component
 * refuse as well. A document without a protection service grants everything, and the component
 * isn't asked either.
 */
#include "core/layer/document_rights.h"

#include "core/layer/document.h"

// Any of the answers forbids it; then a component that protects the document is asked.
static constexpr struct {
    // Unused places are null and skipped. The right is the index into this table, so the rows must
    // keep the order of DocumentRight.
    int (IKDocumentProtection::*forbids[3])();
    HRESULT (IKAdvRightEventFire::*ask)(int *allowed);
} kRights[] = {
    /* RightEdit */ { { &IKDocumentProtection::IsReadOnly }, nullptr }, // asked when the rights are updated
    /* RightCopy */ { { &IKDocumentProtection::IsRestricted1 }, &IKAdvRightEventFire::FireC0E },
    /* RightSave */
    { { &IKDocumentProtection::IsSaveRestricted, &IKDocumentProtection::IsSaveDisabled, &IKDocumentProtection::IsLocked },
        nullptr },
    /* RightSaveAs */
    { { &IKDocumentProtection::IsSaveRestricted, &IKDocumentProtection::IsSaveAsDisabled, &IKDocumentProtection::IsLocked },
        &IKAdvRightEventFire::FireC10 },
    /* RightPrint */ { { &IKDocumentProtection::IsRestricted2 }, &IKAdvRightEventFire::FireC13 },
    /* RightExport */ { { &IKDocumentProtection::IsExportRestricted }, nullptr },
    /* RightRunMacros */ { { &IKDocumentProtection::IsRestricted5 }, nullptr },
    /* RightCopyInside */ { { &IKDocumentProtection::IsReadOnly }, &IKAdvRightEventFire::FireC0E },
};

bool mayDo(IKDocument *document, DocumentRight right)
{
    const auto protection = document ? document->service<IKDocumentProtection>() : nullptr;
    if (!protection)
        return true;
    for (const auto forbids : kRights[right].forbids) {
        if (forbids && (protection.get()->*forbids)())
            return false;
    }
    const auto component = kRights[right].ask ? document->service<IKAdvRightEventFire>() : nullptr;
    // Starts as granted, so a missing component or one that writes nothing refuses nothing. Only 0
    // refuses: the -1 that FireC13 leaves without an answer still allows printing.
    int allowed = 1;
    if (component)
        (component.get()->*kRights[right].ask)(&allowed);
    return allowed != 0;
}
