#pragma once
#include "core/layer/document.h"

#include <QString>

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
    virtual ~KPresDocProtection();

    uint32_t flags() const { return m_flags; }
    /// Its models follow: what can't be edited refuses every change.
    void setFlags(uint32_t flags);
    /// What a component takes away with them, flags of CommandRight. Commands that need one are off.
    uint32_t takenRights() const { return m_takenRights; }
    void setTakenRights(uint32_t rights);
    /// It came out of the memory of another program, which alone puts it onto disks and paper.
    bool isKeptElsewhere() const { return m_isKeptElsewhere; }
    void setKeptElsewhere() { m_isKeptElsewhere = true; }
    /// As components ask for it (RightSwitch). False when the id is unknown.
    bool switchRight(const QString &id);

    int IsReadOnly() override { return IsEditRestricted() || IsLocked(); }
    /// Nothing locks a presentation against those who work with it.
    int IsLocked() override { return 0; }
    int IsProtected() override { return lacksRight(0) || m_flags != ~0u || m_takenRights; }
    /// Nor may people type what they couldn't keep.
    int IsEditRestricted() override { return lacksRight(2) || lacksRight(4) || IsEditDisabled(); }
    int IsSaveRestricted() override { return lacksRight(4); }
    int IsRestricted2() override { return lacksRight(0x10) || !grants(MayPrint); }
    int IsRestricted1() override { return lacksRight(8) || !grants(MayCopy); }
    int IsRestricted5() override { return lacksRight(0x20) || !grants(MayRunMacros); }
    int IsExportRestricted() override { return lacksRight(0x80) || !grants(MayExport); }
    int IsReadOnly2() override { return IsReadOnly(); }
    int IsSaveDisabled() override { return !grants(MaySave); }
    int IsSaveAsDisabled() override { return !grants(MayExport); }
    int IsNeverRestricted() override { return 0; }
    int IsEditDisabled() override { return !grants(MayEdit); }

private:
    bool grants(Flag flag) const;
    /// Of a document whose rights somebody manages.
    bool lacksRight(uint32_t right) const;

    KVPresentation *const m_presentation;
    uint32_t m_flags = ~0u;
    uint32_t m_takenRights = 0;
    bool m_isKeptElsewhere = false;
};
