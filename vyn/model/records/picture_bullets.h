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
    HRESULT GetBlip(int index, IKBlipAtom **out) override;
    /// The same picture always has the same index.
    HRESULT AddBlip(IKBlipAtom *picture, int *index) override;

protected:
    ~KPicBulletMgr();

private:
    std::vector<zbase::tv_stdptr<IKBlipAtom>> m_pictures;
};
