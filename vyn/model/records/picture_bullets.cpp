#include "vyn/model/records/picture_bullets.h"

#include "core/drawing/blip.h"

KPicBulletMgr::~KPicBulletMgr() = default;

KPicBulletMgr::Entry *KPicBulletMgr::find(IKBlipAtom *picture)
{
    for (Entry &entry : m_pictures) {
        if (entry.picture.get() == picture)
            return &entry;
    }
    return nullptr;
}

HRESULT KPicBulletMgr::GetBlip(int index, IKBlipAtom **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    if (index < 0 || index >= GetCount())
        return E_NOINTERFACE;
    *out = m_pictures[static_cast<size_t>(index)].picture.get();
    (*out)->AddRef();
    return S_OK;
}

HRESULT KPicBulletMgr::AddBlip(IKBlipAtom *picture, int *index)
{
    if (!picture || !index)
        return E_INVALIDARG;
    Entry *entry = find(picture);
    if (!entry) {
        m_pictures.push_back({ picture, 0 });
        entry = &m_pictures.back();
    }
    ++entry->uses;
    *index = static_cast<int>(entry - m_pictures.data());
    return S_OK;
}

HRESULT KPicBulletMgr::Remove(IKBlipAtom *picture)
{
    Entry *entry = find(picture);
    if (!entry || !entry->uses)
        return E_FAIL;
    --entry->uses;
    return S_OK;
}
