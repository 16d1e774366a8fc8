/*
 * Measures and draws glyphs for equations through two views of one font: a QRawFont gives the
 * outlines, a HarfBuzz font the advances and the values of the MATH table. Both are scaled so that
 * one unit is one font unit, which lets their numbers be mixed freely. A single shared object
 * holds them with a cache of outlines. If the font has no MATH table, fixed proportions and the
 * ink of the glyphs replace its values, and signs do not stretch.
 */
#include "core/maths/math_font.h"

#include "core/text/font_table.h"
#include "core/text/fonts.h"

#include <QFont>

#include <algorithm>
#include <cmath>

namespace omath {

// Each blob owns a heap copy of its table, which the callback deletes when HarfBuzz lets go of the
// blob. The bytes must outlive this call, as the blob is made without copying them.
static hb_blob_t *readTable(hb_face_t *, hb_tag_t tag, void *font)
{
    // A tag packs four characters, highest byte first, so 0x4D415448 becomes "MATH".
    const char name[] = { char(tag >> 24), char(tag >> 16), char(tag >> 8), char(tag), 0 };
    auto *bytes = new QByteArray(static_cast<QRawFont *>(font)->fontTable(name));
    return hb_blob_create(bytes->constData(), unsigned(bytes->size()), HB_MEMORY_MODE_READONLY, bytes,
        [](void *data) { delete static_cast<QByteArray *>(data); });
}

MathFont::MathFont()
{
    WCHAR name[256] = {};
    const QString family = KFT_GetMathFont(name) ? QString::fromUtf16(name) : QStringLiteral("DejaVu Serif");
    QFont font(family);
    font.setPixelSize(1000);
    font.setHintingPreference(QFont::PreferNoHinting);
    m_raw = QRawFont::fromFont(font);
    // At least 1, so that lengths multiplied by it never collapse to zero.
    m_unitsPerEm = std::max(1.0, double(m_raw.unitsPerEm()));
    // With as many pixels as units in the em, outlines come out in font units, the same scale that
    // HarfBuzz gets below.
    m_raw.setPixelSize(m_unitsPerEm);
    // The face keeps the address of m_raw for reading tables later, so m_raw must neither move nor
    // die before the face does.
    hb_face_t *face = hb_face_create_for_tables(readTable, &m_raw, nullptr);
    hb_face_set_upem(face, unsigned(m_unitsPerEm));
    m_font = hb_font_create(face);
    hb_ot_font_set_funcs(m_font);
    hb_font_set_scale(m_font, int(m_unitsPerEm), int(m_unitsPerEm));
    // Decided by the table and not by the family found, since either font may have it or lack it.
    m_hasMath = hb_ot_math_has_data(face);
    // m_font holds its own reference, so the face lives on with it.
    hb_face_destroy(face);
}

const MathFont &MathFont::instance()
{
    // Lives as long as the process: texts are laid out until the last window is gone.
    static const MathFont *font = new MathFont;
    return *font;
}

uint32_t MathFont::glyph(uint32_t character) const
{
    hb_codepoint_t glyph = 0;
    return hb_font_get_nominal_glyph(m_font, character, &glyph) ? glyph : 0;
}

double MathFont::advance(uint32_t glyph) const
{
    return hb_font_get_glyph_h_advance(m_font, glyph);
}

// Outlines are made at the first request and kept, as extents() and through it stretch() ask for
// the same glyphs repeatedly.
const QPainterPath &MathFont::path(uint32_t glyph) const
{
    auto found = m_paths.find(glyph);
    if (found == m_paths.end()) {
        QPainterPath path = m_raw.pathForGlyph(glyph);
        // Overlapping contours stay filled; the odd-even rule that paths start with would leave
        // holes where they cross.
        path.setFillRule(Qt::WindingFill);
        found = m_paths.insert(glyph, path);
    }
    return *found;
}

QRectF MathFont::extents(uint32_t glyph) const
{
    return path(glyph).boundingRect();
}

double MathFont::constant(hb_ot_math_constant_t constant) const
{
    if (m_hasMath)
        return hb_ot_math_get_constant(m_font, constant);
    // Usual proportions, for texts on machines without any font for equations.
    double em = 0.05;
    // The three percentages return at once, as they are plain numbers. The other values are parts
    // of an em: with 1000 units, the axis height is 0.26 * 1000 = 260. A constant without a case
    // gets 0.05 em.
    switch (constant) {
    case HB_OT_MATH_CONSTANT_SCRIPT_PERCENT_SCALE_DOWN: return 72;
    case HB_OT_MATH_CONSTANT_SCRIPT_SCRIPT_PERCENT_SCALE_DOWN: return 58;
    case HB_OT_MATH_CONSTANT_RADICAL_DEGREE_BOTTOM_RAISE_PERCENT: return 60;
    case HB_OT_MATH_CONSTANT_AXIS_HEIGHT: em = 0.26; break;
    case HB_OT_MATH_CONSTANT_ACCENT_BASE_HEIGHT: em = 0.46; break;
    case HB_OT_MATH_CONSTANT_DISPLAY_OPERATOR_MIN_HEIGHT: em = 1.4; break;
    case HB_OT_MATH_CONSTANT_SUPERSCRIPT_SHIFT_UP:
    case HB_OT_MATH_CONSTANT_SUPERSCRIPT_SHIFT_UP_CRAMPED: em = 0.36; break;
    case HB_OT_MATH_CONSTANT_SUBSCRIPT_SHIFT_DOWN: em = 0.2; break;
    case HB_OT_MATH_CONSTANT_SUPERSCRIPT_BASELINE_DROP_MAX: em = 0.25; break;
    case HB_OT_MATH_CONSTANT_SUB_SUPERSCRIPT_GAP_MIN: em = 0.2; break;
    case HB_OT_MATH_CONSTANT_RADICAL_DISPLAY_STYLE_VERTICAL_GAP: em = 0.16; break;
    case HB_OT_MATH_CONSTANT_FRACTION_NUMERATOR_DISPLAY_STYLE_SHIFT_UP:
    case HB_OT_MATH_CONSTANT_FRACTION_DENOMINATOR_DISPLAY_STYLE_SHIFT_DOWN: em = 0.68; break;
    case HB_OT_MATH_CONSTANT_FRACTION_NUMERATOR_SHIFT_UP:
    case HB_OT_MATH_CONSTANT_FRACTION_DENOMINATOR_SHIFT_DOWN: em = 0.4; break;
    case HB_OT_MATH_CONSTANT_FRACTION_NUM_DISPLAY_STYLE_GAP_MIN:
    case HB_OT_MATH_CONSTANT_FRACTION_DENOM_DISPLAY_STYLE_GAP_MIN: em = 0.15; break;
    case HB_OT_MATH_CONSTANT_UPPER_LIMIT_GAP_MIN:
    case HB_OT_MATH_CONSTANT_LOWER_LIMIT_GAP_MIN: em = 0.14; break;
    case HB_OT_MATH_CONSTANT_LOWER_LIMIT_BASELINE_DROP_MIN: em = 0.6; break;
    case HB_OT_MATH_CONSTANT_UPPER_LIMIT_BASELINE_RISE_MIN: em = 0.11; break;
    case HB_OT_MATH_CONSTANT_SKEWED_FRACTION_HORIZONTAL_GAP: em = 0.3; break;
    default: break;
    }
    return em * m_unitsPerEm;
}

double MathFont::italicCorrection(uint32_t glyph) const
{
    return m_hasMath ? hb_ot_math_get_glyph_italics_correction(m_font, glyph) : 0;
}

double MathFont::accentAttachment(uint32_t glyph) const
{
    // Without the table the middle of the ink serves, which can differ from half the advance.
    return m_hasMath ? hb_ot_math_get_glyph_top_accent_attachment(m_font, glyph) : extents(glyph).center().x();
}

// Tries the glyph itself, then its larger variants, then an assembly of parts. Each stage leaves
// its best result in out, so that every early return hands back something drawable, even if it is
// shorter than asked.
MathFont::Stretched MathFont::stretch(uint32_t glyph, double length, bool vertical) const
{
    // Variants are compared by their ink and not by their advance, because the ink has to cover
    // the length.
    const auto lengthOf = [&](uint32_t g) { return vertical ? extents(g).height() : extents(g).width(); };
    Stretched out;
    out.parts = { { glyph, 0 } };
    out.length = lengthOf(glyph);
    if (out.length >= length || !m_hasMath)
        return out;
    // Bottom to top, so offsets of vertical parts count upwards from the lower end.
    const hb_direction_t direction = vertical ? HB_DIRECTION_BTT : HB_DIRECTION_LTR;
    hb_ot_math_glyph_variant_t variants[24];
    // Room in the array on the way in, number of entries written on the way out; the same holds
    // for the parts below.
    unsigned count = 24;
    hb_ot_math_get_glyph_variants(m_font, glyph, direction, 0, &count, variants);
    for (unsigned i = 0; i < count; ++i) {
        const double size = lengthOf(variants[i].glyph);
        // Only a longer form replaces the current one, so if none suffices, the longest remains.
        if (size <= out.length)
            continue;
        out.parts = { { variants[i].glyph, 0 } };
        out.length = size;
        if (size >= length)
            return out;
    }
    hb_ot_math_glyph_part_t parts[16];
    count = 16;
    hb_position_t italic = 0;
    hb_ot_math_get_glyph_assembly(m_font, glyph, direction, 0, &count, parts, &italic);
    if (!count)
        return out;
    // As few extenders as reach the length, their overlaps spread evenly.
    const double least = hb_ot_math_get_min_connector_overlap(m_font, direction);
    constexpr double MostExtenders = 100; // higher than any slide
    // Starts at one overlap because n parts have only n - 1 joints, while the loop subtracts an
    // overlap for each part.
    double longest = least, growth = 0;
    bool hasFixed = false;
    for (unsigned i = 0; i < count; ++i) {
        const bool isExtender = parts[i].flags & HB_OT_MATH_GLYPH_PART_FLAG_EXTENDER;
        (isExtender ? growth : longest) += parts[i].full_advance - least;
        hasFixed = hasFixed || !isExtender;
    }
    // With an overlap of 20, two fixed parts of 520 and an extender of 220, longest is 1020 and
    // growth 200. A length of 1500 then needs ceil(480 / 200) = 3 extenders, which make 1620.
    const double missing = growth > 0 ? std::ceil((length - longest) / growth) : longest < length ? MostExtenders : 0;
    // Fixed parts can do without extenders, but an assembly of extenders alone needs one to show
    // anything. The limit applies before the cast, so that a huge length cannot overflow the int.
    const int extenders = int(std::clamp(missing, hasFixed ? 0.0 : 1.0, MostExtenders));
    longest += extenders * growth;
    QVector<const hb_ot_math_glyph_part_t *> chain;
    for (unsigned i = 0; i < count; ++i) {
        const int times = parts[i].flags & HB_OT_MATH_GLYPH_PART_FLAG_EXTENDER ? extenders : 1;
        for (int n = 0; n < times; ++n)
            chain.append(&parts[i]);
    }
    // How much further than the least overlap all joints together can slide; the shorter connector
    // limits each joint.
    double greatest = 0;
    for (int i = 1; i < chain.size(); ++i)
        greatest += std::max(0.0, std::min<double>(chain[i - 1]->end_connector_length, chain[i]->start_connector_length) - least);
    if (chain.isEmpty())
        return out;
    // In the example above, 1620 - 1500 = 120 is to be taken up, if the joints have that much
    // room.
    const double surplus = std::min(std::max(0.0, longest - length), greatest);
    out.parts.clear();
    double at = 0;
    for (int i = 0; i < chain.size(); ++i) {
        if (i) {
            const double free
                = std::max(0.0, std::min<double>(chain[i - 1]->end_connector_length, chain[i]->start_connector_length) - least);
            // Each joint takes a share in proportion to its room. If the four joints have 60 each,
            // every one overlaps by 20 + 30, and 1700 - 4 * 50 gives the 1500 wanted.
            at -= least + (greatest > 0 ? surplus * free / greatest : 0);
        }
        out.parts.append({ chain[i]->glyph, at });
        at += chain[i]->full_advance;
    }
    out.length = at;
    return out;
}

}
