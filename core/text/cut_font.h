#pragma once
#include <QByteArray>

#include <functional>
#include <map>

#include <hb.h>

/// The tables of a font, for cutting letters out of it. Each is fetched when it is needed and stays as long as this object:
/// cutting gives tables back before it has copied the outlines out of them.
class CutFont {
public:
    using Fetch = std::function<QByteArray(uint32_t tag)>;
    explicit CutFont(Fetch fetch);
    CutFont(const CutFont &) = delete;
    ~CutFont();

    hb_face_t *face() const { return m_face; }

private:
    static hb_blob_t *tableOf(hb_face_t *, hb_tag_t tag, void *self);

    const Fetch m_fetch;
    std::map<uint32_t, QByteArray> m_tables;
    hb_face_t *const m_face;
};
