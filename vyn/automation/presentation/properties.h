#pragma once
#include "core/api/document_properties.h"
#include "vyn/api/framework/made_items.h"
#include "vyn/application/presentation/presentation_child.h"

/// Title, author and the like, or what users added to them. Changes can't be undone, as in the dialog.
class KVDocumentProperties : public KPresentationChild<KMadeItems<oldapi::DocumentProperties>> {
    Z_MAP_BEGIN(KVDocumentProperties)
    Z_ITEM(oldapi::DocumentProperties)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    /// kind: a DocumentPropertiesKind.
    explicit KVDocumentProperties(int kind)
        : m_kind(kind)
    {
    }

    MEMBERS_OF_DocumentProperties

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override;

private:
    const int m_kind;
};
