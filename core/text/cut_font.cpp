#include "core/text/cut_font.h"

CutFont::CutFont(Fetch fetch)
    : m_fetch(std::move(fetch))
    , m_face(hb_face_create_for_tables(tableOf, this, nullptr))
{
}

CutFont::~CutFont()
{
    hb_face_destroy(m_face);
}

hb_blob_t *CutFont::tableOf(hb_face_t *, hb_tag_t tag, void *self)
{
    auto *font = static_cast<CutFont *>(self);
    auto known = font->m_tables.find(tag);
    if (known == font->m_tables.end())
        known = font->m_tables.emplace(tag, font->m_fetch(tag)).first;
    const QByteArray &table = known->second;
    return hb_blob_create(table.constData(), unsigned(table.size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr);
}
