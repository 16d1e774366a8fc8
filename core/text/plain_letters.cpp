/*
 * Sorts a font's glyphs into kinds and uses these to hold its rules back. in() asks FreeType which
 * characters lead to each glyph and writes one byte per glyph; withoutReplacing() takes these
 * bytes and disables, in a copy of the "GSUB" rules, what would replace such glyphs. keepInPlace()
 * works later, on text already shaped by HarfBuzz, and reads the bytes from the font's own table.
 */
#include "core/text/plain_letters.h"

#include <QChar>
#include <QtEndian>

#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>

namespace TxPlainLetters {

// The order counts: in() keeps the highest kind for a glyph that several characters share, and
// keepInPlace() uses the value as an index into its quarters.
enum Kind : char { Other,
    Space,
    Letter,
    Digit };

static Kind kindOf(uint character)
{
    // Asked before the script, so that decimal digits of any script become Digit, even where the
    // letters of that script are left to the font's rules.
    switch (QChar::category(character)) {
    case QChar::Number_DecimalDigit:
        return Digit;
    case QChar::Separator_Space:
        return Space;
    case QChar::Mark_NonSpacing:
    case QChar::Mark_SpacingCombining:
    case QChar::Mark_Enclosing:
    case QChar::Other_Format: // some tell letters to join
    case QChar::Letter_Modifier: // one makes Arabic words longer
    case QChar::Symbol_Other: // several may make one picture
        return Other;
    default:
        break;
    }
    switch (QChar::script(character)) {
    case QChar::Script_Common:
    case QChar::Script_Latin:
    case QChar::Script_Greek:
    case QChar::Script_Cyrillic:
    case QChar::Script_Han:
        return Letter;
    default:
        return Other;
    }
}

QByteArray in(const QByteArray &font)
{
    QByteArray plain;
    FT_Library library = nullptr;
    FT_Face face = nullptr;
    if (FT_Init_FreeType(&library))
        return plain;
    if (!FT_New_Memory_Face(library, reinterpret_cast<const FT_Byte *>(font.constData()), font.size(), 0, &face))
        plain.fill(0, int(face->num_glyphs));
    if (!plain.isEmpty())
        plain[0] = Space; // stands for what the font lacks
    // A font may have several lists of characters, and says by itself which one counts.
    int work = 10000000;
    for (int i = 0; i < (face ? face->num_charmaps : 0); ++i) {
        // Lists that can't be selected, such as those of variation selectors, are passed over.
        if (FT_Set_Charmap(face, face->charmaps[i]))
            continue;
        const bool isUnicode = face->charmap->encoding == FT_ENCODING_UNICODE;
        FT_UInt glyph = 0;
        // Glyph 0 marks the end of a list. The work is shared by all lists, and once it is used up
        // the answer is empty rather than half filled.
        for (FT_ULong c = FT_Get_First_Char(face, &glyph); glyph && --work > 0; c = FT_Get_Next_Char(face, c, &glyph)) {
            // In a list that isn't Unicode, 0xF035 counts as 0x35, the digit 5.
            const uint low = c & 0xFF; // symbols have numbers of their own
            const Kind kind = isUnicode ? kindOf(uint(c)) : low < 0x80 ? kindOf(low)
                                                                       : Other;
            if (int(glyph) < plain.size())
                plain[int(glyph)] = std::max<char>(kind, plain.at(int(glyph)));
        }
    }
    FT_Done_FreeType(library); // and the face with it
    return work > 0 ? plain : QByteArray();
}

namespace {

/// Changes the rules where they lie, as nothing else tells where each part of them ends.
class Replacements {
public:
    Replacements(const QByteArray &plain, QByteArray *rules)
        : m_plain(plain)
        , m_rules(*rules)
    {
    }
    enum Amount { Rule,
        WholePart };
    /// Whether there was anything to take out.
    bool takeOut(Amount amount)
    {
        m_amount = amount;
        m_hasChanged = false;
        const qint64 steps = at(8);
        for (int step = 0; step < at(steps); ++step) {
            const qint64 lookup = steps + at(steps + 2 + 2 * step);
            for (int i = 0; i < at(lookup + 4); ++i) {
                const qint64 part = lookup + at(lookup + 6 + 2 * i);
                if (at(lookup) == Elsewhere)
                    takeOutOf(part + (qint64(at(part + 4)) << 16) + at(part + 6), at(part + 2));
                else
                    takeOutOf(part, at(lookup));
            }
        }
        // Running out of work counts as a change, so that rules searched only in part are never
        // taken for finished.
        return m_hasChanged || m_work < 0;
    }

private:
    enum Kind { Single = 1,
        Multiple,
        Alternate,
        Ligature,
        InContext,
        InLongContext,
        Elsewhere,
        Backwards };
    // A part whose form is Nothing is skipped from then on. NoGlyph lies beyond the glyphs a font
    // can have, so a ligature that asks for it can't match.
    enum { Nothing = 0,
        NoGlyph = 0xFFFF };

    /// 0 also when it takes too long, which ends every loop.
    int at(qint64 place) { return --m_work >= 0 && place >= 0 && place + 2 <= m_rules.size() ? qFromBigEndian<quint16>(m_rules.constData() + place) : 0; }
    bool isPlain(int glyph) const { return glyph < m_plain.size() && m_plain[glyph] != Other; }

    void set(qint64 part, qint64 place, int value)
    {
        // Only a real difference counts as a change, which is how a later pass can find that
        // nothing is left to do.
        if (at(place) == value)
            return;
        m_hasChanged = true;
        // In this mode the value asked for doesn't matter: the whole part is switched off by its
        // form.
        if (m_amount == WholePart) {
            place = part;
            value = Nothing;
        }
        if (place >= 0 && place + 2 <= m_rules.size())
            qToBigEndian<quint16>(quint16(value), m_rules.data() + place);
    }

    /// A part of no known form does nothing.
    void takeOutOf(qint64 part, int kind)
    {
        // Rules in context need no change, since the lookups they call stand in the same list and
        // are visited there.
        const int form = at(part);
        if (form == Nothing || kind == InContext || kind == InLongContext) // these only call others
            return;
        const qint64 covered = part + at(part + 2);
        const bool isList = at(covered) == 1;
        // What can't be searched for plain glyphs is switched off as a whole.
        if (kind > Backwards || form > 2 || at(covered) < 1 || at(covered) > 2)
            return set(part, part, Nothing);
        for (int i = 0; i < at(covered + 2) && at(part); ++i) {
            const qint64 range = covered + 4 + (isList ? 2 : 6) * i;
            const int first = at(range), last = isList ? first : at(range + 2);
            for (int glyph = first; glyph <= last; ++glyph) {
                // A range gives the index of its first glyph only: if it covers 10 to 20 and
                // starts at index 5, glyph 12 has index 7.
                if (isPlain(glyph))
                    keep(glyph, part, kind, isList ? i : at(range + 4) + glyph - first);
            }
        }
        for (int i = 0; kind == Ligature && i < at(part + 4); ++i) {
            const qint64 ligatures = part + at(part + 6 + 2 * i);
            for (int k = 0; k < at(ligatures); ++k) {
                const qint64 ligature = ligatures + at(ligatures + 2 + 2 * k);
                // The first glyph of a ligature is known from the covered ones, and the count
                // includes it, so the stored others begin at 1. Spoiling one of them leaves the
                // set's other ligatures working.
                for (int other = 1; other < at(ligature + 2); ++other) {
                    if (isPlain(at(ligature + 2 + 2 * other)))
                        set(part, ligature + 2 + 2 * other, NoGlyph);
                }
            }
        }
    }

    void keep(int glyph, qint64 part, int kind, int index)
    {
        // Makes the rule harmless with the least change: a single glyph becomes itself, a set of
        // ligatures gets empty, a list shrinks to the glyph alone. An empty list has no room for
        // that, and form 1 of Single has no entry for each glyph, so there the whole part goes.
        const qint64 own = part + 6 + 2 * index, list = part + at(own);
        if (kind == Single && at(part) == 2) {
            set(part, own, glyph);
        } else if (kind == Ligature) {
            set(part, list, 0);
        } else if ((kind == Multiple || kind == Alternate) && at(list)) {
            set(part, list, 1);
            set(part, list + 2, glyph);
        } else {
            set(part, part, Nothing);
        }
    }

    const QByteArray &m_plain;
    QByteArray &m_rules;
    Amount m_amount = Rule;
    bool m_hasChanged = false;
    int64_t m_work = 50000000; ///< left for looking
};

}

QByteArray withoutReplacing(const QByteArray &plain, QByteArray rules)
{
    static const QByteArray knownVersion("\0\1", 2);
    Replacements replacements(plain, &rules);
    if (!rules.startsWith(knownVersion))
        return {};
    // Rules may share what they say, or lie over each other on purpose.
    replacements.takeOut(Replacements::Rule);
    // Two plain glyphs may share one list, and the second then overwrites the first. So another
    // pass looks again and switches off parts that still differ; if it had to, one more must find
    // nothing, or the rules are refused.
    const bool isClean = !replacements.takeOut(Replacements::WholePart) || !replacements.takeOut(Replacements::WholePart);
    return isClean ? rules : QByteArray();
}

void keepInPlace(hb_font_t *font, hb_buffer_t *buffer)
{
    // By kind, what stays of their width. Letters such as those of "To" stand close; a space also stands for signs without any.
    static constexpr int quarters[] = { 0, 0, 2, 3 };
    static hb_user_data_key_t key;
    hb_face_t *const face = hb_font_get_face(font);
    auto *table = static_cast<hb_blob_t *>(hb_face_get_user_data(face, &key));
    // Kept with the face, which frees it in the end, so later calls needn't fetch it again.
    if (!table) {
        table = hb_face_reference_table(face, Table);
        hb_face_set_user_data(
            face, &key, table, [](void *blob) { hb_blob_destroy(static_cast<hb_blob_t *>(blob)); }, true);
    }
    unsigned size = 0, count = 0;
    const char *const plain = hb_blob_get_data(table, &size);
    if (!size)
        return;
    const hb_glyph_info_t *const glyphs = hb_buffer_get_glyph_infos(buffer, &count);
    hb_glyph_position_t *const places = hb_buffer_get_glyph_positions(buffer, nullptr);
    for (unsigned i = 0; i < count; ++i) {
        const hb_codepoint_t glyph = glyphs[i].codepoint;
        // The bytes come from the font, and one above Digit would reach past the end of quarters.
        if (glyph >= size || plain[glyph] <= Other || plain[glyph] > Digit)
            continue;
        places[i].x_offset = places[i].y_offset = 0;
        // Rules may draw glyphs closer only up to a limit: of a width of 600, a digit keeps at
        // least 450 and a letter 300. Wider advances stay.
        places[i].x_advance = std::max(places[i].x_advance, hb_font_get_glyph_h_advance(font, glyph) * quarters[int(plain[glyph])] / 4);
    }
}

}
