/*
 * Gathers the font faces that a document draws with and cuts each down to its used glyphs. find()
 * gives the face for an engine, characterOf() marks a glyph in it and returns the text for that
 * glyph, and files() cuts the fonts by the marks gathered so far, so it has to come after the last
 * glyph. A face's number is its index in m_faces, and files() keeps that order.
 */
#include "core/markup/ofd_fonts.h"

#include "core/text/cut_font.h"

#include <QtEndian>

#include <hb-subset.h>
#include <private/qfontengine_p.h>

namespace zpt {

namespace {

struct HbFree {
    void operator()(hb_face_t *face) const { hb_face_destroy(face); }
    void operator()(hb_font_t *font) const { hb_font_destroy(font); }
    void operator()(hb_blob_t *blob) const { hb_blob_destroy(blob); }
    void operator()(hb_set_t *set) const { hb_set_destroy(set); }
    void operator()(hb_subset_input_t *input) const { hb_subset_input_destroy(input); }
};
template <class T> using HbPtr = std::unique_ptr<T, HbFree>;

/// Whether its maker lets documents carry it, at least to be looked at and printed.
bool mayBeEmbedded(QFontEngine *engine)
{
    constexpr int Permissions = 8, Restricted = 0x2, BitmapsOnly = 0x200;
    const QByteArray about = engine->getSfntTable(MAKE_TAG('O', 'S', '/', '2'));
    // A missing or short table counts as 0, which allows embedding. Only the exact value 2 in the
    // low four bits forbids it: 0x0002 is refused, 0x0004 and 0x0006 pass, 0x0204 fails for its
    // bitmap bit.
    const int permissions = about.size() >= Permissions + 2 ? qFromBigEndian<quint16>(about.constData() + Permissions) : 0;
    return (permissions & 0xF) != Restricted && !(permissions & BitmapsOnly);
}

}

struct OfdFonts::Face {
    Face(QFontEngine *engine, int number)
        : engine(engine)
        , number(number)
        , source([engine](uint32_t tag) { return engine->getSfntTable(tag); })
    {
        // Keeps the engine alive for as long as the face, since the table callback and files() go
        // on using it. The destructor gives the reference back.
        engine->ref.ref();
        const HbPtr<hb_set_t> all(hb_set_create());
        const HbPtr<hb_font_t> font(hb_font_create(source.face()));
        hb_face_collect_unicodes(source.face(), all.get());
        hb_codepoint_t character = HB_SET_VALUE_INVALID, glyph = 0;
        while (hb_set_next(all.get(), &character)) {
            // The first one is the plainest, but nobody looks for special spaces, nor for the radicals that look like Chinese letters.
            constexpr unsigned FirstRadical = 0x2E80, LastRadical = 0x2FDF;
            const auto isRadical = [](unsigned c) { return c >= FirstRadical && c <= LastRadical; };
            // Characters come in ascending order, so the first one stays unless it is a radical.
            // If U+2F08 and U+4EBA share a glyph, U+2F08 is stored first and U+4EBA then replaces
            // it.
            if (hb_font_get_nominal_glyph(font.get(), character, &glyph) && (!characters.contains(glyph) || isRadical(characters.value(glyph))))
                characters.insert(glyph, character);
        }
    }
    ~Face()
    {
        if (!engine->ref.deref())
            delete engine;
    }

    QFontEngine *engine;
    int number;
    CutFont source;
    QHash<unsigned, unsigned> characters; ///< by glyph
    QSet<unsigned> used;
};

OfdFonts::OfdFonts() = default;
OfdFonts::~OfdFonts() = default;

OfdFonts::Face *OfdFonts::find(QFontEngine *engine)
{
    const QFontEngine::FaceId id = engine->faceId();
    if (id.filename.isEmpty() || engine->type() != QFontEngine::Freetype || engine->synthesized())
        return nullptr;
    // The key holds no size, so one face drawn at two sizes gets one entry and one set of used
    // glyphs.
    const QByteArray key = id.filename + '#' + QByteArray::number(id.index) + id.uuid;
    const auto known = m_known.constFind(key);
    if (known != m_known.constEnd())
        return *known;
    if (mayBeEmbedded(engine))
        m_faces.push_back(std::make_unique<Face>(engine, int(m_faces.size())));
    // A refusal is remembered as null too. The pointers in m_known outlast growth of m_faces
    // because the vector holds unique_ptrs.
    Face *face = mayBeEmbedded(engine) ? m_faces.back().get() : nullptr;
    m_known.insert(key, face);
    return face;
}

QString OfdFonts::characterOf(Face *face, unsigned glyph)
{
    face->used.insert(glyph);
    // A glyph that no character maps to directly, such as a ligature, may come out as U+FFFD.
    const uint character = face->characters.value(glyph, QChar::ReplacementCharacter);
    return QString::fromUcs4(&character, 1);
}

int OfdFonts::numberOf(const Face *face)
{
    return face->number;
}

/// Glyphs keep their numbers, which the pages name.
static QByteArray cutFont(hb_face_t *face, const QSet<unsigned> &glyphs)
{
    const HbPtr<hb_subset_input_t> input(hb_subset_input_create_or_fail());
    hb_subset_input_set_flags(input.get(), HB_SUBSET_FLAGS_RETAIN_GIDS);
    for (const unsigned glyph : glyphs)
        hb_set_add(hb_subset_input_glyph_set(input.get()), glyph);
    // When cutting fails, the empty result makes the document merely name the font.
    const HbPtr<hb_face_t> part(hb_subset_or_fail(face, input.get()));
    if (!part)
        return {};
    const HbPtr<hb_blob_t> blob(hb_face_reference_blob(part.get()));
    unsigned size = 0;
    const char *data = hb_blob_get_data(blob.get(), &size);
    // Copies the bytes, because the blob lets go of them on return.
    return QByteArray(data, int(size));
}

std::vector<OfdFonts::File> OfdFonts::files(bool areEmbedded) const
{
    std::vector<File> files;
    for (const auto &face : m_faces) {
        const QFontDef &about = face->engine->fontDef;
        files.push_back({ about.family, about.weight >= QFont::DemiBold, about.style != QFont::StyleNormal,
            areEmbedded ? cutFont(face->source.face(), face->used) : QByteArray() });
    }
    return files;
}

}
