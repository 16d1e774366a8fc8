#pragma once
#include "core/base/ptr.h"
#include "core/text/text_frame.h"

#include <vector>

/// The pictures that stand for bullets. Paragraphs name them by index, so a picture keeps its index as long as the
/// document is open: undo may bring a paragraph back that needs it.
class KPicBulletMgr : public IKPicBulletMgr {
    Z_MAP_BEGIN(KPicBulletMgr)
    Z_ITEM(IKPicBulletMgr)
    Z_MAP_END
public:
    int GetCount() const { return static_cast<int>(m_pictures.size()); }
    HRESULT GetBlip(int index, IKBlipAtom **out) override;
    /// Counts one more use; the same picture always has the same index.
    HRESULT AddBlip(IKBlipAtom *picture, int *index) override;
    /// Gives up one use. E_FAIL when there is none.
    HRESULT Remove(IKBlipAtom *picture);
    /// Pictures without use need not be saved.
    bool isUsed(int index) const { return m_pictures[static_cast<size_t>(index)].uses > 0; }

protected:
    ~KPicBulletMgr();

private:
    struct Entry {
        zbase::tv_stdptr<IKBlipAtom> picture;
        int uses = 0;
    };
    Entry *find(IKBlipAtom *picture);

    std::vector<Entry> m_pictures;
};
