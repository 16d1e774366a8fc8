#include "vyn/model/records/picture_bullets.h"

#include "core/drawing/blip.h"

#include <algorithm>

KPicBulletMgr::~KPicBulletMgr() = default;

HRESULT KPicBulletMgr::GetBlip(int index, IKBlipAtom **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    if (index < 0 || index >= int(m_pictures.size()))
        return E_NOINTERFACE;
    *out = m_pictures[size_t(index)].get();
    (*out)->AddRef();
    return S_OK;
}

HRESULT KPicBulletMgr::AddBlip(IKBlipAtom *picture, int *index)
{
    if (!picture || !index)
        return E_INVALIDARG;
    const auto known = std::find_if(m_pictures.begin(), m_pictures.end(), [picture](const auto &own) { return own.get() == picture; });
    *index = int(known - m_pictures.begin());
    if (known == m_pictures.end())
        m_pictures.emplace_back(picture);
    return S_OK;
}
