#pragma once
#include "core/layer/document.h"

class KVPresentation;

/// What people may do with a presentation. Files opened for reading aren't protected: they can be changed, and saved
/// under another name.
class KPresDocProtection : public IKPresDocumentProtection {
    Z_MAP_BEGIN(KPresDocProtection)
    Z_ITEM(IKPresDocumentProtection)
    Z_ITEM(IKDocumentProtection)
    Z_MAP_END
public:
    /// Each grants something; without it the operation is forbidden.
    enum Flag : uint32_t { MayEdit = 1, MayCopy = 2, MayPrint = 4, MaySave = 8, MayRunMacros = 0x20, MayExport = 0x40 };

    /// Belongs to the presentation, so it doesn't hold it.
    explicit KPresDocProtection(KVPresentation *presentation)
        : m_presentation(presentation)
    {
    }
    virtual ~KPresDocProtection() = default;

    uint32_t flags() const { return m_flags; }
    /// Its models follow: what can't be edited refuses every change.
    void setFlags(uint32_t flags);

    int IsReadOnly() override { return IsEditRestricted() || IsLocked(); }
    /// Nothing locks a presentation against those who work with it.
    int IsLocked() override { return 0; }
    int IsProtected() override { return lacksRight(0) || m_flags != ~0u; }
    int IsEditRestricted() override { return lacksRight(2) || IsEditDisabled(); }
    int IsSaveRestricted() override { return lacksRight(4); }
    int IsRestricted2() override { return lacksRight(0x10) || !(m_flags & MayPrint); }
    int IsRestricted1() override { return lacksRight(8) || !(m_flags & MayCopy); }
    int IsRestricted5() override { return lacksRight(0x20) || !(m_flags & MayRunMacros); }
    int IsExportRestricted() override { return lacksRight(0x80) || !(m_flags & MayExport); }
    int IsReadOnly2() override { return IsReadOnly(); }
    int IsSaveDisabled() override { return !(m_flags & MaySave); }
    int IsSaveAsDisabled() override { return !(m_flags & MayExport); }
    int IsNeverRestricted() override { return 0; }
    int IsEditDisabled() override { return !(m_flags & MayEdit); }

private:
    /// Of a document whose rights somebody manages.
    bool lacksRight(uint32_t right) const;

    KVPresentation *const m_presentation;
    uint32_t m_flags = ~0u;
};
