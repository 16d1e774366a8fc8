#include "core/text/embedded_fonts.h"

#include "core/base/budget.h"
#include "core/runtime/log.h"
#include "core/text/cut_font.h"
#include "core/text/fonts.h"
#include "core/text/lent_letters.h"
#include "core/text/plain_letters.h"
#include "core/text/text_layout.h"

#include <QCryptographicHash>
#include <QFontDatabase>
#include <QGuiApplication>
#include <QHash>
#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <QRawFont>
#include <QRegularExpression>
#include <QSet>
#include <QtEndian>

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include <hb-ot.h>
#include <hb-subset.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <map>
#include <memory>
#include <mutex>
#include <numeric>

namespace TxEmbeddedFonts {

namespace {

/// Numbers of a block that may end anywhere.
class Fields {
public:
    explicit Fields(const QByteArray &data)
        : m_data(data)
    {
    }
    template <class T>
    T little(qint64 at) const
    {
        return at >= 0 && at + qint64(sizeof(T)) <= m_data.size() ? qFromLittleEndian<T>(m_data.constData() + at) : 0;
    }
    template <class T>
    T big(qint64 at) const
    {
        return at >= 0 && at + qint64(sizeof(T)) <= m_data.size() ? qFromBigEndian<T>(m_data.constData() + at) : 0;
    }

private:
    const QByteArray &m_data;
};

bool isFontFile(const QByteArray &data)
{
    const quint32 kind = Fields(data).big<quint32>(0);
    constexpr quint32 TrueType = 0x00010000, OpenType = 0x4F54544F, OldTrueType = 0x74727565;
    return kind == TrueType || kind == OpenType || kind == OldTrueType;
}

/// The font file inside the wrapper; empty when it is packed or damaged.
QByteArray unwrapped(const QByteArray &data, QString *name)
{
    enum { FontSize = 4, Flags = 12, Magic = 34, NameSize = 82, Name = 84 };
    enum : quint32 { Packed = 0x4, Masked = 0x10000000 };
    const Fields header(data);
    if (header.little<quint16>(Magic) != 0x504C)
        return {};
    const int nameSize = header.little<quint16>(NameSize);
    if (name && Name + nameSize <= data.size()) {
        for (int i = 0; i + 1 < nameSize; i += 2)
            name->append(QChar(header.little<quint16>(Name + i)));
    }
    const quint32 flags = header.little<quint32>(Flags), size = header.little<quint32>(FontSize);
    if (flags & Packed || size == 0 || qint64(size) + Name > data.size())
        return {};
    QByteArray font = data.right(int(size));
    if (flags & Masked) {
        for (char &byte : font)
            byte ^= 0x50;
    }
    return font;
}

struct HbFree {
    void operator()(hb_face_t *face) const { hb_face_destroy(face); }
    void operator()(hb_blob_t *blob) const { hb_blob_destroy(blob); }
    void operator()(hb_subset_input_t *input) const { hb_subset_input_destroy(input); }
};
template <class T> using HbPtr = std::unique_ptr<T, HbFree>;

QByteArray bytesOf(hb_face_t *face)
{
    const HbPtr<hb_blob_t> blob(hb_face_reference_blob(face));
    unsigned size = 0;
    const char *data = hb_blob_get_data(blob.get(), &size);
    return QByteArray(data, int(size));
}

QString nameIn(hb_face_t *font, hb_ot_name_id_t what, unsigned longest = 200)
{
    std::vector<uint16_t> text(longest);
    hb_ot_name_get_utf16(font, what, HB_LANGUAGE_INVALID, &longest, text.data());
    return QString::fromUtf16(text.data(), int(longest));
}

/// As it calls itself.
QString familyOf(const QByteArray &font)
{
    const HbPtr<hb_blob_t> bytes(hb_blob_create(font.constData(), unsigned(font.size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr));
    const HbPtr<hb_face_t> face(hb_face_create(bytes.get(), 0));
    const QString name = nameIn(face.get(), HB_OT_NAME_ID_TYPOGRAPHIC_FAMILY);
    return name.isEmpty() ? nameIn(face.get(), HB_OT_NAME_ID_FONT_FAMILY) : name;
}

QByteArray tableOf(hb_face_t *face, hb_tag_t tag)
{
    const HbPtr<hb_blob_t> table(hb_face_reference_table(face, tag));
    unsigned size = 0;
    const char *data = hb_blob_get_data(table.get(), &size);
    return QByteArray(data, int(size));
}

/// What the letters of a font cost, in points of their outlines. They may be made of others, and those of others again, as often as they like.
class Outlines {
public:
    explicit Outlines(hb_face_t *face)
        : m_glyphs(tableOf(face, HB_TAG('g', 'l', 'y', 'f')))
        , m_places(tableOf(face, HB_TAG('l', 'o', 'c', 'a')))
        , m_isLong(Fields(tableOf(face, HB_TAG('h', 'e', 'a', 'd'))).big<qint16>(50))
        , m_costs(hb_face_get_glyph_count(face), -1)
    {
    }
    bool areReadable()
    {
        constexpr qint64 Most = 20000000; // twice those of the largest fonts
        qint64 all = 0;
        for (size_t i = 0; i < m_costs.size() && all <= Most; ++i)
            all += costOf(int(i), 0);
        return all <= Most;
    }
    /// Without the programs of single letters. They move points at small sizes: where nobody here sees it, they might make a 9 of a 1. And they would
    /// call others that are gone, and leave letters half done. Empty when they lie over other letters.
    QByteArray withoutPrograms() const
    {
        constexpr int Rounds = 3; // letters may share bytes, and the last round finds nothing to do
        QByteArray all = m_glyphs;
        const Fields data(all);
        qint64 work = Rounds * qint64(all.size());
        for (bool isClean = false; !isClean;) {
            isClean = true;
            for (size_t glyph = 0; glyph < m_costs.size(); ++glyph) {
                const qint64 place = placeOf(int(glyph)), outlines = data.big<qint16>(place);
                if (placeOf(int(glyph) + 1) == place)
                    continue;
                qint64 program = place + Header + 2 * outlines;
                quint16 how = More;
                if (outlines < 0) {
                    for (program = place + Header; how & More && program < all.size();) {
                        how = data.big<quint16>(program);
                        program += sizeOfPart(how);
                    }
                    if (!(how & Program))
                        continue;
                }
                const qint64 begin = qMin<qint64>(program + 2, all.size()), end = qMin<qint64>(begin + data.big<quint16>(program), all.size());
                work -= end - begin;
                if (work < 0)
                    return {};
                if (std::any_of(all.constData() + begin, all.constData() + end, [](char step) { return step; })) {
                    std::fill(all.data() + begin, all.data() + end, 0); // steps that move nothing
                    isClean = false;
                }
            }
        }
        return all;
    }

private:
    static constexpr qint64 Endless = 1LL << 40;
    static constexpr int Header = 10;
    enum : quint16 { Words = 0x1, Scale = 0x8, More = 0x20, TwoScales = 0x40, Matrix = 0x80, Program = 0x100 };

    static int sizeOfPart(quint16 how) { return 4 + (how & Words ? 4 : 2) + (how & Scale ? 2 : how & TwoScales ? 4 : how & Matrix ? 8 : 0); }

    qint64 placeOf(int glyph) const { return m_isLong ? Fields(m_places).big<quint32>(4 * glyph) : 2 * Fields(m_places).big<quint16>(2 * glyph); }

    qint64 costOf(int glyph, int depth)
    {
        constexpr int Deepest = 16, MostOfLetter = 20000, CostOfPart = 20;
        if (size_t(glyph) >= m_costs.size() || depth > Deepest)
            return depth > Deepest ? Endless : 0;
        qint64 &known = m_costs[size_t(glyph)];
        const qint64 place = placeOf(glyph);
        if (known >= 0 || placeOf(glyph + 1) == place) // places in disorder are read all the same
            return qMax<qint64>(0, known);
        const Fields data(m_glyphs);
        const int outlines = data.big<qint16>(place);
        qint64 cost = outlines > 0 ? data.big<quint16>(place + Header + 2 * (outlines - 1)) : 0;
        quint16 how = outlines < 0 ? More : 0;
        for (qint64 at = place + Header; how & More && cost <= MostOfLetter;) {
            how = data.big<quint16>(at);
            cost += CostOfPart + costOf(data.big<quint16>(at + 2), depth + 1);
            at += sizeOfPart(how);
        }
        return known = cost > MostOfLetter ? Endless : cost;
    }

    const QByteArray m_glyphs, m_places;
    const bool m_isLong;
    std::vector<qint64> m_costs; ///< by letter; negative: not known yet
};

/// How many letters a font makes of one when it writes a text. Each step of its replacements goes on with what the steps before have made, so
/// a few short ones are enough for thousands.
class Replacements {
public:
    explicit Replacements(hb_face_t *face)
        : m_bytes(tableOf(face, HB_TAG('G', 'S', 'U', 'B')))
        , m_all(m_bytes)
        , m_steps(m_all.big<quint16>(8))
        , m_counts(hb_face_get_glyph_count(face), 1)
    {
    }
    /// By this rough count, Urdu has some hundred.
    double most()
    {
        for (int step = m_bytes.isEmpty() ? 0 : at(m_steps); step > 0 && m_work >= 0;)
            m_counts = after(--step, 0);
        return m_work < 0 ? std::numeric_limits<double>::infinity() : m_counts.empty() ? 1 : double(*std::max_element(m_counts.begin(), m_counts.end()));
    }

private:
    using Counts = std::vector<float>; ///< by letter: what becomes of it from here on
    enum Kind { Single = 1, Multiple, Alternate, Ligature, InContext, InLongContext, Elsewhere, Backwards };

    int at(qint64 place) const { return m_all.big<quint16>(place); }

    bool work(int amount) { return (m_work -= amount) >= 0; }

    QVector<int> covered(qint64 place)
    {
        QVector<int> letters;
        const int count = at(place + 2);
        for (int i = 0; i < count && work(1); ++i) {
            const int first = at(place + 4 + (at(place) == 1 ? 2 : 6) * i), last = at(place) == 1 ? first : at(place + 6 + 6 * i);
            for (int letter = first; letter <= last && work(1); ++letter)
                letters.append(letter);
        }
        return letters;
    }

    /// The counts before that step, from those behind it.
    Counts after(int step, int depth)
    {
        constexpr int Deepest = 8, All = 65536;
        const qint64 lookup = m_steps + at(m_steps + 2 + 2 * step);
        Counts counts = m_counts;
        work(depth > Deepest ? std::numeric_limits<int>::max() : int(counts.size() / 100) + 1);
        const auto countOf = [this](int letter) { return size_t(letter) < m_counts.size() ? m_counts[size_t(letter)] : 1; };
        const auto become = [&counts](int letter, float count) {
            if (size_t(letter) < counts.size())
                counts[size_t(letter)] = std::max(counts[size_t(letter)], count);
        };
        for (int i = 0; i < at(lookup + 4) && work(1); ++i) {
            qint64 part = lookup + at(lookup + 6 + 2 * i);
            int kind = at(lookup);
            if (kind == Elsewhere) {
                kind = at(part + 2);
                part += m_all.big<quint32>(part + 4);
            }
            if (kind == InContext || kind == InLongContext) {
                for (const auto &[other, times] : calledFrom(part, kind)) {
                    const Counts made = after(other, depth + 1);
                    for (size_t letter = 0; letter < made.size() && work(1); ++letter)
                        become(int(letter), m_counts[letter] + float(times) * (made[letter] - m_counts[letter]));
                }
                continue;
            }
            const QVector<int> letters = covered(part + at(part + 2));
            for (int k = 0; k < letters.size() && work(1); ++k) {
                const qint64 own = part + at(part + 6 + 2 * k);
                if (kind == Single) {
                    become(letters[k], countOf(at(part) == 1 ? (letters[k] + at(part + 4)) % All : at(part + 6 + 2 * k)));
                } else if (kind == Backwards) {
                    const qint64 ahead = part + 6 + 2 * at(part + 4);
                    become(letters[k], countOf(at(ahead + 4 + 2 * at(ahead) + 2 * k)));
                } else if (kind == Multiple) {
                    float sum = 0;
                    for (int n = 0; n < at(own) && work(1); ++n)
                        sum += countOf(at(own + 2 + 2 * n));
                    become(letters[k], sum);
                } else {
                    for (int n = 0; n < at(own) && work(1); ++n)
                        become(letters[k], countOf(kind == Alternate ? at(own + 2 + 2 * n) : at(own + at(own + 2 + 2 * n))));
                }
            }
        }
        return counts;
    }

    /// Steps that are taken at certain places, with how often at most in one of them.
    std::map<int, int> calledFrom(qint64 part, int kind)
    {
        std::map<int, int> all;
        const auto add = [&](qint64 records, int count) {
            for (int i = 0; i < count && work(1); ++i)
                all[at(records + 4 * i + 2)] = std::max(all[at(records + 4 * i + 2)], count);
        };
        /// sure: what a list leaves out, as it is known already.
        const auto behind = [this](qint64 list, int sure = 0) { return list + 2 + 2 * std::max(0, at(list) - sure); };
        const bool isLong = kind == InLongContext;
        if (at(part) == 3) {
            const qint64 records = isLong ? behind(behind(behind(part + 2))) : part + 6 + 2 * at(part + 2);
            add(isLong ? records + 2 : records, at(isLong ? records : part + 4));
            return all;
        }
        const qint64 sets = part + (at(part) == 1 ? 4 : isLong ? 10 : 6);
        for (int i = 0; i < at(sets) && work(1); ++i) {
            const qint64 set = part + at(sets + 2 + 2 * i);
            for (int k = 0; set != part && k < at(set) && work(1); ++k) {
                const qint64 rule = set + at(set + 2 + 2 * k);
                const qint64 records = isLong ? behind(behind(behind(rule), 1)) : rule + 4 + 2 * std::max(0, at(rule) - 1);
                add(isLong ? records + 2 : records, at(isLong ? records : rule + 2));
            }
        }
        return all;
    }

    const QByteArray m_bytes;
    const Fields m_all;
    const qint64 m_steps;
    Counts m_counts;
    int64_t m_work = 50000000; ///< left for looking
};

/// How much is compared for each letter, since a font's rules for replacing and placing letters may name their neighbours, and call other rules.
class Rules {
public:
    Rules(hb_face_t *face, hb_tag_t table)
        : m_bytes(tableOf(face, table))
        , m_all(m_bytes)
        , m_isForPlaces(table == HB_TAG('G', 'P', 'O', 'S'))
        , m_steps(m_all.big<quint16>(8))
    {
    }
    /// Endless where they call each other in circles, or are too many to be read.
    double costOfLetter()
    {
        double sum = 0;
        for (int step = 0; step < at(m_steps) && sum < Endless; ++step)
            sum += costOf(step, 0);
        return sum;
    }

private:
    static constexpr double Endless = std::numeric_limits<double>::infinity();
    enum Kind { Ligature = 4, InContext, InLongContext, Elsewhere }; // those for places have greater numbers

    int at(qint64 place) const { return m_all.big<quint16>(place); }
    int behind(int count) { return (m_work -= count) < 0 ? 0 : count; } ///< as many as there is time for

    double costOf(int step, int depth)
    {
        constexpr int Deepest = 8;
        const auto [known, isNew] = m_costs.emplace(step, Endless); // until it is known: who asks meanwhile goes round in a circle
        if (!isNew || depth > Deepest)
            return known->second;
        const qint64 lookup = m_steps + at(m_steps + 2 + 2 * step);
        double sum = 0;
        const int parts = behind(at(lookup + 4));
        for (int i = 0; i < parts; ++i) {
            qint64 part = lookup + at(lookup + 6 + 2 * i);
            int kind = at(lookup) - 2 * m_isForPlaces;
            if (kind == Elsewhere) {
                kind = at(part + 2) - 2 * m_isForPlaces;
                part += m_all.big<quint32>(part + 4);
            }
            sum += 1;
            if (kind == InContext || kind == InLongContext)
                sum += costInContext(part, kind == InLongContext, depth);
            else if (kind == Ligature && !m_isForPlaces)
                sum += mostOfSets(part, part + 4, [this](qint64 ligature) { return std::make_pair(1.0 + at(ligature + 2), 0.0); });
        }
        return known->second = m_work < 0 ? Endless : sum;
    }

    /// All of a letter's set are compared, and the dearest one is followed. cost: both, of a rule.
    template <class Cost> double mostOfSets(qint64 part, qint64 sets, Cost &&cost)
    {
        double most = 0;
        const int count = behind(at(sets));
        for (int i = 0; i < count; ++i) {
            const qint64 set = part + at(sets + 2 + 2 * i);
            const int rules = set == part ? 0 : behind(at(set));
            double compared = 0, followed = 0;
            for (int k = 0; k < rules; ++k) {
                const auto [own, called] = cost(set + at(set + 2 + 2 * k));
                compared += own;
                followed = std::max(followed, called);
            }
            most = std::max(most, compared + followed);
        }
        return most;
    }

    double costInContext(qint64 part, bool isLong, int depth)
    {
        const auto called = [&](qint64 records, int count) {
            double sum = 0;
            for (int i = 0, all = behind(count); i < all; ++i)
                sum += costOf(at(records + 4 * i + 2), depth + 1);
            return sum;
        };
        /// Three lists, the neighbours before, the letters themselves and those behind, then what is called. known: of the second, the first one is.
        const auto costOfLists = [&](qint64 list, int known) {
            double length = 1;
            for (int i = 0; i < 3; ++i) {
                length += at(list);
                list += 2 + 2 * std::max(0, at(list) - (i == 1 ? known : 0));
            }
            return std::make_pair(length, called(list + 2, at(list)));
        };
        if (at(part) == 3) {
            const auto [own, others] = isLong ? costOfLists(part + 2, 0) : std::make_pair(double(at(part + 2)), called(part + 6 + 2 * at(part + 2), at(part + 4)));
            return own + others;
        }
        return mostOfSets(part, part + (at(part) == 1 ? 4 : isLong ? 10 : 6), [&](qint64 rule) {
            return isLong ? costOfLists(rule, 1) : std::make_pair(1.0 + at(rule), called(rule + 4 + 2 * std::max(0, at(rule) - 1), at(rule + 2)));
        });
    }

    const QByteArray m_bytes;
    const Fields m_all;
    const bool m_isForPlaces;
    const qint64 m_steps;
    std::map<int, double> m_costs;
    int64_t m_work = 5000000; ///< left for looking
};

/// Who writes a word shouldn't feel it. Nothing stops the toolkit once it has begun.
bool writesSoon(hb_face_t *face)
{
    constexpr double MostLetters = 1000, MostRules = 150000, Most = 8e6; // two or three times those of the most intricate scripts
    const double letters = Replacements(face).most(), rules = Rules(face, HB_TAG('G', 'S', 'U', 'B')).costOfLetter() + Rules(face, HB_TAG('G', 'P', 'O', 'S')).costOfLetter();
    return letters <= MostLetters && rules <= MostRules && letters * rules <= Most;
}

/// Some old fonts leave it to a program to put the strokes of a letter together, and it may run as long as it likes.
bool isMadeByPrograms(const QByteArray &font)
{
    FT_Library library = nullptr;
    FT_Face face = nullptr;
    if (FT_Init_FreeType(&library))
        return true;
    FT_New_Memory_Face(library, reinterpret_cast<const FT_Byte *>(font.constData()), font.size(), 0, &face);
    const bool isMade = face && FT_IS_TRICKY(face);
    FT_Done_FreeType(library); // and the face with it
    return isMade;
}

/// Follows the outlines of letters.
class Pen {
public:
    enum Part { Begin, Line, Curve, FullCurve };
    using Visit = std::function<void(Part part, float x, float y)>;

    explicit Pen(hb_face_t *face)
        : m_font(hb_font_create(face), hb_font_destroy)
        , m_parts(hb_draw_funcs_create(), hb_draw_funcs_destroy)
    {
        hb_draw_funcs_set_move_to_func(
            m_parts.get(), [](hb_draw_funcs_t *, void *visit, hb_draw_state_t *, float x, float y, void *) { tell(visit, Begin, { x, y }); }, nullptr, nullptr);
        hb_draw_funcs_set_line_to_func(
            m_parts.get(), [](hb_draw_funcs_t *, void *visit, hb_draw_state_t *, float x, float y, void *) { tell(visit, Line, { x, y }); }, nullptr, nullptr);
        hb_draw_funcs_set_quadratic_to_func(
            m_parts.get(), [](hb_draw_funcs_t *, void *visit, hb_draw_state_t *, float a, float b, float x, float y, void *) { tell(visit, Curve, { a, b, x, y }); }, nullptr, nullptr);
        hb_draw_funcs_set_cubic_to_func(
            m_parts.get(),
            [](hb_draw_funcs_t *, void *visit, hb_draw_state_t *, float a, float b, float c, float d, float x, float y, void *) { tell(visit, FullCurve, { a, b, c, d, x, y }); },
            nullptr, nullptr);
    }
    hb_font_t *font() const { return m_font.get(); }
    void follow(hb_codepoint_t glyph, const Visit &visit) const { hb_font_get_glyph_shape(font(), glyph, m_parts.get(), const_cast<Visit *>(&visit)); }

private:
    static void tell(void *visit, Part part, std::initializer_list<float> points)
    {
        for (const float *x = points.begin(); x != points.end(); x += 2)
            (*static_cast<const Visit *>(visit))(part, x[0], x[1]);
    }

    const std::unique_ptr<hb_font_t, void (*)(hb_font_t *)> m_font;
    const std::unique_ptr<hb_draw_funcs_t, void (*)(hb_draw_funcs_t *)> m_parts;
};

/// No letter may cover whole slides at an ordinary size. What the font says of them itself needn't be true.
bool areOfOrdinarySize(hb_face_t *face)
{
    constexpr float MostSizes = 20; // some write a whole sentence
    const float most = MostSizes * float(hb_face_get_upem(face));
    const Pen pen(face);
    float reach = 0;
    for (unsigned i = 0; i < hb_face_get_glyph_count(face) && reach <= most; ++i)
        pen.follow(i, [&reach](Pen::Part, float x, float y) { reach = std::max({ reach, std::abs(x), std::abs(y) }); });
    return reach <= most;
}

/// Those of ordinary documents take a moment, whole Chinese ones a second each; hundreds could be made to take minutes.
constexpr double MostSeconds = 4;

/// Outlines of the other kind without the pieces that they share, which may call each other for ever. Empty when they can't be had.
/// end: when to give up, by what this thread has worked.
QByteArray flatOutlines(hb_face_t *face, double end)
{
    constexpr unsigned AtOnce = 100; // a few may take a second
    constexpr qint64 Most = 128 << 20;
    const HbPtr<hb_face_t> outlines(hb_face_builder_create()); // other tables would be gone through each time
    for (const hb_tag_t tag : { HB_TAG('C', 'F', 'F', ' '), HB_TAG('m', 'a', 'x', 'p') })
        hb_face_builder_add_table(outlines.get(), tag, HbPtr<hb_blob_t>(hb_face_reference_table(face, tag)).get());
    const auto flat = [&outlines](unsigned first, unsigned last, unsigned how) {
        const HbPtr<hb_subset_input_t> input(hb_subset_input_create_or_fail());
        hb_set_add_range(hb_subset_input_glyph_set(input.get()), first, last);
        hb_subset_input_set_flags(input.get(), how | HB_SUBSET_FLAGS_DESUBROUTINIZE | HB_SUBSET_FLAGS_NOTDEF_OUTLINE);
        const HbPtr<hb_face_t> part(hb_subset_or_fail(outlines.get(), input.get()));
        return part ? tableOf(part.get(), HB_TAG('C', 'F', 'F', ' ')) : QByteArray();
    };
    const unsigned count = hb_face_get_glyph_count(face);
    const double begin = Budget::worked();
    qint64 size = 0;
    for (unsigned first = 0; first < count; first += AtOnce) {
        const int part = flat(first, qMin(first + AtOnce, count) - 1, 0).size();
        size += part;
        const double now = Budget::worked(), again = now - begin; // for all at once
        if (!part || size > Most || now + again > end)
            return {};
    }
    return flat(0, count - 1, HB_SUBSET_FLAGS_RETAIN_GIDS);
}

/// The same outlines where the font says that its letters stand: they may claim to be larger, or elsewhere, and only some of those who draw them mind it.
class PlainOutlines {
public:
    explicit PlainOutlines(const QByteArray &outlines)
        : m_all(outlines)
    {
        const int names = number(2, 1), descriptions = behind(names), parts = clean(descriptions);
        if (parts > 0)
            clean(parts);
    }
    const QByteArray &bytes() const { return m_all; }

private:
    enum { SmallNumber = 28, Number = 29, Real = 30, TwoBytes = 247, Zero = 139, Last = 0xFF };
    enum { Extended = 12, Matrix = 7, StrokeWidth = 8, Parts = 36 };

    int number(qint64 at, int bytes) const
    {
        qint64 value = 0;
        for (int i = 0; i < bytes; ++i)
            value = value << 8 | Fields(m_all).big<quint8>(at + i);
        return int(bytes > 2 ? std::min<qint64>(value, m_all.size()) : value);
    }

    // Lists tell how many entries they have, how many bytes each place takes, and the places.
    int place(int list, int entry) const
    {
        const int bytes = number(list + 2, 1);
        return list + 2 + (number(list, 2) + 1) * bytes + number(list + 3 + qint64(entry) * bytes, bytes);
    }
    int behind(int list) const { return number(list, 2) ? place(list, number(list, 2)) : list + 2; }

    /// Answers where the descriptions of the font's parts are.
    int clean(int list)
    {
        int parts = 0;
        for (int entry = 0; entry < number(list, 2); ++entry) {
            const int end = std::min(place(list, entry + 1), m_all.size() - 1);
            for (int at = place(list, entry), values = at, last = 0; at >= 0 && at < end;) {
                const int byte = number(at, 1);
                if (byte < SmallNumber) {
                    const int what = byte == Extended ? number(at + 1, 1) : 0;
                    if (what == Parts)
                        parts = last;
                    if (what == Matrix) { // a line's width, which nobody draws, with a long 0
                        std::fill(m_all.data() + values, m_all.data() + at, at - values > 1 ? 0 : Zero);
                        if (at - values > 1) {
                            m_all[values] = Real;
                            m_all[at - 1] = char(Last);
                        }
                        m_all[at + 1] = StrokeWidth;
                    }
                    at += byte == Extended ? 2 : 1;
                    values = at;
                } else {
                    last = byte == Number ? number(at + 1, 4) : byte == SmallNumber ? number(at + 1, 2) : 0;
                    if (byte == Real) {
                        while (at + 1 < end && (number(at + 1, 1) & 0xF) != 0xF)
                            ++at;
                    }
                    at += byte == Number ? 5 : byte == SmallNumber ? 3 : byte == Real || byte >= TwoBytes ? 2 : 1;
                }
            }
        }
        return parts;
    }

    QByteArray m_all;
};

/// A font's table of names, with these alone.
/// maker: the font that says whose it is, which everybody who hands it on has to say, too.
QByteArray tableOfNames(const QString &family, const QString &style, hb_face_t *maker)
{
    constexpr int Windows = 3, Unicode = 1, English = 0x409, Head = 6, Record = 12, MostLetters = 7000; // all have to fit into a table
    static const QRegularExpression refused(QStringLiteral("[^A-Za-z0-9-]"));
    const auto legal = [maker](hb_ot_name_id_t what) { return std::pair(what, nameIn(maker, what, MostLetters)); };
    const std::pair<hb_ot_name_id_t, QString> names[] = { legal(HB_OT_NAME_ID_COPYRIGHT), { HB_OT_NAME_ID_FONT_FAMILY, family },
        { HB_OT_NAME_ID_FONT_SUBFAMILY, style }, { HB_OT_NAME_ID_POSTSCRIPT_NAME, QString(family).remove(refused) }, // for PDF documents
        legal(HB_OT_NAME_ID_LICENSE), legal(HB_OT_NAME_ID_LICENSE_URL) };
    QByteArray table, texts;
    const auto add = [](QByteArray &to, int number) {
        to += char(number >> 8);
        to += char(number);
    };
    constexpr int Count = int(std::size(names));
    for (const int number : { 0, Count, Head + Record * Count })
        add(table, number);
    for (const auto &[what, name] : names) {
        for (const int number : { Windows, Unicode, English, int(what), name.size() * 2, texts.size() })
            add(table, number);
        for (const QChar c : name)
            add(texts, c.unicode());
    }
    return table + texts;
}

std::shared_ptr<hb_set_t> lettersOf(hb_face_t *font)
{
    const std::shared_ptr<hb_set_t> letters(hb_set_create(), hb_set_destroy);
    hb_face_collect_unicodes(font, letters.get());
    return letters;
}

/// Families of documents whose digits nobody would see, or not all of them.
QSet<QString> &familiesWithoutDigits()
{
    static QSet<QString> all;
    return all;
}

/// Part of the square of its size. Lines that go there and back have none.
double inkOf(const FT_Outline &outline, double size)
{
    double doubled = 0;
    for (int contour = 0, first = 0; contour < outline.n_contours; ++contour) {
        const int last = outline.contours[contour];
        for (int i = first; i <= last; ++i) {
            const FT_Vector &a = outline.points[i], &b = outline.points[i < last ? i + 1 : first];
            doubled += double(a.x) * double(b.y) - double(b.x) * double(a.y);
        }
        first = last + 1;
    }
    return std::abs(doubled) / 2 / size / size;
}

/// Figures are made of these.
bool isOfFigures(hb_codepoint_t character)
{
    switch (QChar::category(character)) {
    case QChar::Number_DecimalDigit:
    case QChar::Number_Other:
    case QChar::Punctuation_Dash:
    case QChar::Punctuation_Open:
    case QChar::Punctuation_Close:
    case QChar::Punctuation_Other:
    case QChar::Symbol_Math:
    case QChar::Symbol_Currency: return true;
    default: return false; // some fonts write names of icons with blank letters
    }
}

/// The font's list of characters without plain signs that nobody would see or that the next one would cover: "-1.5" must not look like "15".
/// Other fonts are asked for these. Empty when all can be seen.
QByteArray withoutUnseen(const QString &family, const QByteArray &font)
{
    constexpr int Narrowest = 50; // part of the size
    constexpr double Speck = 1 / 20000., SpeckOfDigit = 1 / 2000.; // a point is one. Crossing lines of the finest digits cancel each other
    constexpr int LeastDigit = 16; // part of the size; Arabic zeros are points
    const HbPtr<hb_blob_t> bytes(hb_blob_create(font.constData(), unsigned(font.size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr));
    const HbPtr<hb_face_t> all(hb_face_create(bytes.get(), 0)), list(hb_face_builder_create());
    const std::shared_ptr<hb_set_t> characters = lettersOf(all.get());
    FT_Library library = nullptr;
    FT_Face face = nullptr;
    if (FT_Init_FreeType(&library))
        return {};
    FT_New_Memory_Face(library, reinterpret_cast<const FT_Byte *>(font.constData()), font.size(), 0, &face);
    bool isAnyUnseen = false;
    for (hb_codepoint_t sign = HB_SET_VALUE_INVALID; face && hb_set_next(characters.get(), &sign);) {
        const FT_UInt glyph = isOfFigures(sign) ? FT_Get_Char_Index(face, sign) : 0;
        if (!glyph || FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE))
            continue;
        const bool isDigit = QChar::category(sign) == QChar::Number_DecimalDigit;
        const FT_Glyph_Metrics &size = face->glyph->metrics;
        const bool isSpeck = isDigit && std::max(size.width, size.height) < face->units_per_EM / LeastDigit;
        if (isSpeck || inkOf(face->glyph->outline, face->units_per_EM) < (isDigit ? SpeckOfDigit : Speck) || face->glyph->metrics.horiAdvance < face->units_per_EM / Narrowest) {
            hb_set_del(characters.get(), sign);
            isAnyUnseen = true;
            if (sign >= '0' && sign <= '9')
                familiesWithoutDigits().insert(family);
        }
    }
    FT_Done_FreeType(library); // and the face with it
    if (!isAnyUnseen)
        return {};
    for (const hb_tag_t tag : { HB_TAG('c', 'm', 'a', 'p'), HB_TAG('m', 'a', 'x', 'p') })
        hb_face_builder_add_table(list.get(), tag, HbPtr<hb_blob_t>(hb_face_reference_table(all.get(), tag)).get());
    const HbPtr<hb_subset_input_t> input(hb_subset_input_create_or_fail());
    hb_set_union(hb_subset_input_unicode_set(input.get()), characters.get());
    hb_subset_input_set_flags(input.get(), HB_SUBSET_FLAGS_RETAIN_GIDS);
    const HbPtr<hb_face_t> seen(hb_subset_or_fail(list.get(), input.get()));
    return seen ? tableOf(seen.get(), HB_TAG('c', 'm', 'a', 'p')) : QByteArray();
}

enum class Signs { All, Seen };

/// The same letters under this name alone. Fonts may have many, and the toolkit takes theirs for those of each family that they name, also
/// in what the program asks people. Empty when its letters would take too long.
QByteArray called(const QString &family, const QByteArray &font, Signs signs, double end)
{
    const HbPtr<hb_blob_t> bytes(hb_blob_create(font.constData(), unsigned(font.size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr));
    const HbPtr<hb_face_t> face(hb_face_create(bytes.get(), 0)), renamed(hb_face_builder_create());
    Outlines outlines(face.get());
    if (!outlines.areReadable() || !writesSoon(face.get()) || isMadeByPrograms(font))
        return {};
    const auto put = [&renamed](hb_tag_t tag, const QByteArray &content) {
        const HbPtr<hb_blob_t> blob(hb_blob_create(content.constData(), unsigned(content.size()), HB_MEMORY_MODE_DUPLICATE, nullptr, nullptr));
        hb_face_builder_add_table(renamed.get(), tag, blob.get());
    };
    // Outlines and the rules that we know. Fonts may have others, programs among them, and pictures that differ from what is printed.
    for (const char *name : { "head", "hhea", "maxp", "OS/2", "hmtx", "cmap", "loca", "glyf", "post", "gasp", "GDEF", "GPOS", "kern", "vhea", "vmtx", "CFF ",
             "VORG", "MATH" }) {
        const hb_tag_t tag = hb_tag_from_string(name, -1);
        QByteArray content = tableOf(face.get(), tag);
        if (content.isEmpty())
            continue;
        if (tag == HB_TAG('C', 'F', 'F', ' ')) {
            content = flatOutlines(face.get(), end);
            if (content.isEmpty())
                return {};
            content = PlainOutlines(content).bytes();
        } else if (tag == HB_TAG('g', 'l', 'y', 'f')) {
            content = outlines.withoutPrograms();
            if (content.isEmpty())
                return {};
        } else if (tag == HB_TAG('m', 'a', 'x', 'p')) {
            constexpr int LongestProgram = 26;
            if (content.size() > LongestProgram + 1)
                qToBigEndian<quint16>(0, content.data() + LongestProgram); // then nobody runs those of single letters
        } else if (tag == HB_TAG('p', 'o', 's', 't')) {
            constexpr int Thickness = 10, Finest = 50, Thickest = 12; // of underlines, as parts of the size. Documents write bold letters twice, half of it apart
            const int size = int(hb_face_get_upem(face.get()));
            if (content.size() > Thickness + 1)
                qToBigEndian(qint16(qBound<int>(size / Finest, qFromBigEndian<qint16>(content.constData() + Thickness), size / Thickest)), content.data() + Thickness);
        }
        put(tag, content);
    }
    put(HB_TAG('n', 'a', 'm', 'e'), tableOfNames(family, nameIn(face.get(), HB_OT_NAME_ID_FONT_SUBFAMILY), face.get()));
    const QByteArray plain = TxPlainLetters::in(bytesOf(renamed.get()));
    if (plain.isEmpty())
        return {};
    put(TxPlainLetters::Table, plain);
    put(HB_TAG('G', 'S', 'U', 'B'), TxPlainLetters::withoutReplacing(plain, tableOf(face.get(), HB_TAG('G', 'S', 'U', 'B'))));
    const QByteArray made = bytesOf(renamed.get());
    const HbPtr<hb_blob_t> madeBytes(hb_blob_create(made.constData(), unsigned(made.size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr));
    if (!areOfOrdinarySize(HbPtr<hb_face_t>(hb_face_create(madeBytes.get(), 0)).get()))
        return {};
    const QByteArray seen = signs == Signs::Seen ? withoutUnseen(family, made) : QByteArray();
    if (seen.isEmpty())
        return made;
    put(HB_TAG('c', 'm', 'a', 'p'), seen);
    return bytesOf(renamed.get());
}

/// Where the font's description of itself keeps what, and who may do what with it.
enum Os2Table { Weight = 4, Permissions = 8, Panose = 32, UnicodeRanges = 42, Selection = 62, CodePages = 78 };
enum Permission { Restricted = 0x2, PreviewAndPrint = 0x4, Editable = 0x8, AnyPermission = 0xE };

/// Whether texts in the font may be edited on other machines.
bool isEditingAllowed(const QByteArray &font)
{
    const Fields fields(font);
    for (int i = 0; i < fields.big<quint16>(4); ++i) {
        const int entry = 12 + 16 * i;
        if (font.mid(entry, 4) == "OS/2") {
            const int permissions = fields.big<quint16>(qint64(fields.big<quint32>(entry + 8)) + Permissions) & AnyPermission;
            return !permissions || permissions & Editable;
        }
    }
    return true;
}

/// Since the program began.
struct Brought {
    Cuts cuts; ///< for all texts
    QSet<QString> refused;
    QHash<QString, QString> ofDocuments; ///< by family, the name that its document uses
    std::mutex naming; ///< workers ask for these names while others come
    QHash<QByteArray, QString> loaded; ///< families, by their files and owners
    QHash<QByteArray, std::shared_ptr<const hb_set_t>> held; ///< letters as installed families draw them, by files and these families
};

Brought &brought()
{
    static Brought all;
    return all;
}

thread_local std::shared_ptr<const OfDocument> s_inUse;

QByteArray keyOf(const QByteArray &font, const QByteArray &owner) { return QCryptographicHash::hash(font, QCryptographicHash::Md5) + owner; }

/// As a font describes itself. The toolkit says of letters that it would slant itself that they are italic, too.
Cut cutIn(const QByteArray &description)
{
    constexpr int SemiBold = 600;
    const Fields os2(description);
    return { {}, os2.big<quint16>(Weight) >= SemiBold, bool(os2.big<quint16>(Selection) & 1) };
}

Cut cutOf(const QByteArray &font)
{
    const HbPtr<hb_blob_t> bytes(hb_blob_create(font.constData(), unsigned(font.size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr));
    return cutIn(tableOf(HbPtr<hb_face_t>(hb_face_create(bytes.get(), 0)).get(), HB_TAG('O', 'S', '/', '2')));
}

void rememberCut(Cuts *all, const QString &name, const Cut &cut)
{
    QVector<Cut> &cuts = (*all)[name.toCaseFolded()];
    const auto isSame = [&cut](const Cut &other) { return other.bold == cut.bold && other.italic == cut.italic; };
    if (std::none_of(cuts.begin(), cuts.end(), isSame))
        cuts.append(cut);
}

/// Fonts of one name and different makers must not lend each other letters, and none of a document may be taken for an installed one: systems look for
/// these by names that are only nearly the same. So the toolkit must take this one as it stands: words of whole letters.
/// owner: what tells one document's fonts from those of others; empty for all texts.
QString freeFamily(const QString &name, const QByteArray &owner)
{
    static const QRegularExpression others(QStringLiteral("[^\\w -]"), QRegularExpression::UseUnicodePropertiesOption);
    static QHash<QString, QVector<QByteArray>> owners;
    if (owner.isEmpty())
        return name;
    constexpr int Longest = 60;
    const QString words = QString::fromUtf8(name.left(Longest).toUtf8()).remove(others).simplified(), plain = words.isEmpty() ? QStringLiteral("Font") : words;
    QVector<QByteArray> &all = owners[plain.toCaseFolded()];
    const QByteArray own = owner + name.toCaseFolded().toUtf8();
    if (!all.contains(own))
        all.append(own);
    return QStringLiteral("%1 (%2)").arg(plain).arg(all.indexOf(own) + 1);
}

QString nearest(const Cuts &all, const QString &name, bool bold, bool italic)
{
    const QVector<Cut> cuts = all.value(name.toCaseFolded());
    // Upright letters in place of slanted ones disturb least, slanted ones in place of upright ones most.
    const auto distance = [=](const Cut &cut) { return 2 * (cut.bold != bold) + (italic ? 1 : 3) * (cut.italic != italic); };
    const auto nearest = std::min_element(
        cuts.begin(), cuts.end(), [&](const Cut &one, const Cut &other) { return distance(one) < distance(other); });
    // Of an installed family a document has only the cuts that this one lacks.
    return nearest == cuts.end() || (nearest->isAddition && distance(*nearest)) ? QString() : nearest->family;
}

}

QString familyInUse(const QString &name) { return s_inUse ? s_inUse->familyFor(name) : QString(); }

QString familyFor(const QString &name, bool bold, bool italic)
{
    const QString own = s_inUse ? s_inUse->familyFor(name, bold, italic) : QString();
    return own.isEmpty() ? nearest(brought().cuts, name, bold, italic) : own;
}

bool isOfDocument(const QString &family) { return !nameInDocument(family).isEmpty(); }

QString nameInDocument(const QString &family)
{
    const std::lock_guard<std::mutex> guard(brought().naming);
    return brought().ofDocuments.value(family);
}

QString lenderInUse(uint32_t character, bool bold, bool italic)
{
    const QHash<QString, QString> &all = brought().ofDocuments;
    QString lender;
    for (auto font = all.begin(); s_inUse && font != all.end(); ++font) {
        const QString &family = font.key();
        const bool isOwn = s_inUse->familyFor(font.value(), bold, italic) == family;
        if (isOwn && (lender.isEmpty() || family < lender) && TxFonts::hasCharacter(family, character, bold, italic))
            lender = family;
    }
    return lender;
}

Use::Use(std::shared_ptr<const OfDocument> fonts)
    : m_outer(std::exchange(s_inUse, std::move(fonts)))
{
}

Use::~Use() { s_inUse = m_outer; }

std::shared_ptr<const OfDocument> inUse() { return s_inUse; }

std::shared_ptr<const OfDocument> none()
{
    static const auto nothing = std::make_shared<const OfDocument>();
    return nothing;
}

bool hasAny()
{
    return !brought().cuts.isEmpty();
}

bool hasRefused()
{
    return !brought().refused.isEmpty();
}

bool isRefused(const QString &name)
{
    return brought().refused.contains(name.toCaseFolded());
}

/// The toolkit takes letters that a font lacks from any other one, also for what the program asks people: a document whose file has a rare letter
/// in its name could write over the question. Found by its name, it needs no place in the list where the toolkit looks for these. before: how many had one.
static void keepFromOtherTexts(int before)
{
    if (FcFontSet *all = FcConfigGetFonts(nullptr, FcSetApplication))
        all->nfont = std::min(all->nfont, before); // they stay alive, as other threads may be looking at them
}

static int countForAllTexts()
{
    const FcFontSet *all = FcConfigGetFonts(nullptr, FcSetApplication);
    return all ? all->nfont : 0;
}

/// family: as the toolkit knows it. What it lacks is drawn from another cut, which is none of its own.
static QRawFont ownCut(const QString &family, bool bold, bool italic)
{
    if (family.isEmpty())
        return {};
    const QRawFont face = QRawFont::fromFont(TxFonts::font(family, 400, bold, italic));
    const Cut cut = cutIn(face.fontTable("OS/2"));
    return cut.bold == bold && cut.italic == italic ? face : QRawFont();
}

static bool showsItsDigits(const QString &family, bool bold, bool italic);
constexpr double SizeOfPictures = 100; ///< any will do
static bool exchangesDigits(const QRawFont &font);

/// owner: empty for all texts. end: as for their outlines.
static Result load(Cuts *cuts, const QByteArray &owner, const QByteArray &data, double end, QString *name, QByteArray *plain = nullptr)
{
    QString family;
    const QByteArray font = isFontFile(data) ? data : unwrapped(data, &family);
    if (plain)
        *plain = font;
    if (name)
        *name = family;
    // Further cuts of a family that a document brought are no reason to think that the system has it.
    static QSet<QString> ours;
    const auto isTaken = [](const QString &wanted) {
        return !ours.contains(wanted) && (!TxFonts::installedFamily(wanted).isEmpty() || wanted.compare(QGuiApplication::font().family(), Qt::CaseInsensitive) == 0);
    };
    const QString told = isFontFile(font) ? familyOf(font) : QString(), known = family.isEmpty() ? told : family;
    Cut cut = isFontFile(font) ? cutOf(font) : Cut();
    cut.isAddition = !owner.isEmpty() && isFontFile(font) && !TxFonts::installedFamily(known).isEmpty() && !ownCut(TxFonts::installedFamily(known), cut.bold, cut.italic).isValid();
    if (!family.isEmpty() && isTaken(family) && !cut.isAddition)
        return Known;
    if (!isFontFile(font))
        return Unreadable;
    const QString own = cut.isAddition ? known : told.isEmpty() || isTaken(told) ? family : told;
    if (own.isEmpty())
        return told.isEmpty() ? Unreadable : Known;
    if (!isEditingAllowed(font)) {
        brought().refused.insert(family.toCaseFolded());
        return NotAllowed;
    }

    QHash<QByteArray, QString> &loaded = brought().loaded;
    const QByteArray key = keyOf(font, owner);
    if (!loaded.contains(key)) {
        const QString shown = freeFamily(own, owner);
        const QByteArray renamed = called(shown, font, owner.isEmpty() || cut.isAddition ? Signs::All : Signs::Seen, end);
        const int before = countForAllTexts();
        if (!owner.isEmpty()) { // lists of fonts fill themselves anew at once
            const std::lock_guard<std::mutex> guard(brought().naming);
            brought().ofDocuments.insert(shown, family.isEmpty() ? own : family);
        }
        if (renamed.isEmpty())
            KxLogger::writeWarning(QStringLiteral("fonts"), QStringLiteral("“%1” is left out: it would take too long to write with it").arg(family));
        // Other cuts of the family would bring it back, as the toolkit knows them by one name.
        if (!owner.isEmpty() && !cut.isAddition && exchangesDigits(QRawFont(renamed, SizeOfPictures))) {
            loaded.insert(key, {});
            return Loaded;
        }
        const int id = renamed.isEmpty() ? -1 : QFontDatabase::addApplicationFontFromData(renamed);
        if (!owner.isEmpty())
            keepFromOtherTexts(before);
        if (id < 0)
            return Unreadable;
        loaded.insert(key, shown);
        if (owner.isEmpty())
            ours.unite({ shown, family });
        TxFonts::refresh();
    }
    cut.family = loaded.value(key);
    // Texts that are copied from here have the installed letters alone.
    if (!cut.family.isEmpty() && (!cut.isAddition || showsItsDigits(cut.family, cut.bold, cut.italic)))
        rememberCut(cuts, family.isEmpty() ? own : family, cut);
    if (name)
        *name = loaded.value(key);
    return Loaded;
}

Result load(const QByteArray &data, QString *name) { return load(&brought().cuts, {}, data, Budget::worked() + MostSeconds, name); }

static CutFont::Fetch tablesOf(const QRawFont &font)
{
    return [font](uint32_t tag) {
        const char name[] = { char(tag >> 24), char(tag >> 16), char(tag >> 8), char(tag), 0 };
        return font.fontTable(name);
    };
}

/// Letters that both fonts have, with other outlines. Those that nobody has looked at by the end count, too.
static std::shared_ptr<hb_set_t> drawnOtherwise(hb_face_t *font, hb_face_t *other, double end = std::numeric_limits<double>::infinity())
{
    const auto outlineOf = [](const Pen &pen, hb_codepoint_t letter) {
        hb_codepoint_t glyph = 0;
        hb_font_get_nominal_glyph(pen.font(), letter, &glyph);
        std::vector<float> all { float(hb_face_get_upem(hb_font_get_face(pen.font()))), float(hb_font_get_glyph_h_advance(pen.font(), glyph)) };
        pen.follow(glyph, [&all](Pen::Part part, float x, float y) { all.insert(all.end(), { float(part), x, y }); });
        return all;
    };
    const Pen one(font), two(other);
    const std::shared_ptr<hb_set_t> letters = lettersOf(font);
    hb_set_intersect(letters.get(), lettersOf(other).get());
    for (hb_codepoint_t letter = HB_SET_VALUE_INVALID; Budget::worked() < end && hb_set_next(letters.get(), &letter);) {
        if (outlineOf(one, letter) == outlineOf(two, letter))
            hb_set_del(letters.get(), letter);
    }
    return letters;
}

/// The maker lets everybody hand it on.
static bool isFree(hb_face_t *font)
{
    static const QRegularExpression free(QStringLiteral("Open Font Licen|/OFL|Apache|GNU|Liberation Fonts|Bitstream Vera"), QRegularExpression::CaseInsensitiveOption);
    constexpr int MostLetters = 7000;
    return (nameIn(font, HB_OT_NAME_ID_LICENSE, MostLetters) + nameIn(font, HB_OT_NAME_ID_LICENSE_URL)).contains(free);
}

/// The letters of a document's font that others may have as the installed one draws them. Whoever only gives his own the name of one that people have
/// bought gets none: those that look otherwise aren't in his file yet.
static std::shared_ptr<hb_set_t> heldLetters(const QByteArray &font, const QRawFont &installed, double end)
{
    const HbPtr<hb_blob_t> bytes(hb_blob_create(font.constData(), unsigned(font.size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr));
    const HbPtr<hb_face_t> theirs(hb_face_create(bytes.get(), 0));
    const CutFont ours(tablesOf(installed));
    const std::shared_ptr<hb_set_t> letters = lettersOf(theirs.get());
    if (isFree(ours.face()))
        return letters;
    if (Outlines(theirs.get()).areReadable())
        hb_set_subtract(letters.get(), drawnOtherwise(theirs.get(), ours.face(), end).get());
    else
        hb_set_clear(letters.get());
    return letters;
}

OfDocument::OfDocument(QVector<QByteArray> fonts)
{
    const Use system(none()); // another document's fonts don't count as installed
    QCryptographicHash all(QCryptographicHash::Md5);
    for (const QByteArray &font : qAsConst(fonts))
        all.addData(font);
    // The small ones, which most texts have, come first.
    std::stable_sort(fonts.begin(), fonts.end(), [](const QByteArray &one, const QByteArray &other) { return one.size() < other.size(); });
    const double end = Budget::worked() + MostSeconds;
    m_owner = all.result();
    for (int i = 0; i < fonts.size() && Budget::worked() < end; ++i) {
        const QByteArray font = std::exchange(fonts[i], {}); // large ones needn't stay while others are read
        QString name;
        QByteArray plain;
        if (load(&m_cuts, m_owner, font, end, &name, &plain) != Known)
            continue;
        const Cut cut = cutOf(plain);
        const QString installed = TxFonts::installedFamily(name.isEmpty() ? familyOf(plain) : name);
        const std::shared_ptr<const hb_set_t> letters = brought().held[keyOf(plain, installed.toUtf8())] = heldLetters(plain, ownCut(installed, cut.bold, cut.italic), end);
        std::shared_ptr<hb_set_t> &held = m_held[name.toCaseFolded()];
        if (held)
            hb_set_intersect(held.get(), letters.get());
        else
            held.reset(hb_set_copy(letters.get()), hb_set_destroy);
    }
}

OfDocument::OfDocument(const OfDocument &own, const QString &name, const OfDocument &other, const QString &there)
    : OfDocument(own)
{
    m_cuts.insert(name.toCaseFolded(), other.m_cuts.value(there.toCaseFolded()));
}

QString OfDocument::familyFor(const QString &name, bool bold, bool italic) const { return nearest(m_cuts, name, bold, italic); }

/// Whether the letters that both families have look the same.
static bool areAlike(const QString &family, const QString &other, bool bold, bool italic)
{
    static QHash<QString, bool> known;
    const QString key = family + QLatin1Char('\n') + other + QLatin1Char(bold ? 'b' : ' ') + QLatin1Char(italic ? 'i' : ' ');
    if (family == other || known.contains(key))
        return family == other || known[key];
    const CutFont one(tablesOf(QRawFont::fromFont(TxFonts::font(family, 400, bold, italic)))), two(tablesOf(QRawFont::fromFont(TxFonts::font(other, 400, bold, italic))));
    const std::shared_ptr<hb_set_t> common = lettersOf(one.face());
    hb_set_intersect(common.get(), lettersOf(two.face()).get());
    return known[key] = !hb_set_is_empty(common.get()) && hb_set_is_empty(drawnOtherwise(one.face(), two.face()).get());
}

/// A small blurred picture of a digit. Each has length 1 around its mean, so their product tells how alike two are.
constexpr int PictureSide = 16;
using Picture = std::array<float, PictureSide * PictureSide>;

static QPainterPath outlineOf(const QRawFont &font, char digit) { return font.pathForGlyph(font.glyphIndexesForString(QString(QLatin1Char(digit))).value(0)); }

/// All are equally high, and those of slim fonts as wide as those of wide ones.
static std::array<Picture, 10> picturesOf(const QRawFont &font)
{
    constexpr double Width = 9, Height = 12;
    std::array<Picture, 10> pictures {};
    std::vector<double> widths;
    for (char digit = '0'; digit <= '9'; ++digit) {
        if (font.supportsCharacter(QLatin1Char(digit)) && !outlineOf(font, digit).boundingRect().isEmpty())
            widths.push_back(outlineOf(font, digit).boundingRect().width());
    }
    std::sort(widths.begin(), widths.end());
    for (size_t digit = 0; digit < pictures.size() && !widths.empty(); ++digit) {
        const QPainterPath path = outlineOf(font, char('0' + digit));
        const QRectF box = path.boundingRect();
        if (box.isEmpty() || !font.supportsCharacter(QLatin1Char(char('0' + digit))))
            continue;
        QImage image(PictureSide, PictureSide, QImage::Format_Grayscale8);
        image.fill(0);
        QPainter painter(&image);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.translate(PictureSide / 2.0, PictureSide / 2.0);
        painter.scale(Width / widths[widths.size() / 2], Height / box.height());
        painter.translate(-box.center());
        painter.fillPath(path, Qt::white);
        Picture &picture = pictures[digit];
        for (int y = 0; y < PictureSide; ++y)
            std::copy_n(image.constScanLine(y), PictureSide, picture.begin() + y * PictureSide);
        for (const size_t next : { 1, PictureSide }) {
            const Picture sharp = picture;
            for (size_t i = next; i + next < sharp.size(); ++i)
                picture[i] = (sharp[i - next] + 2 * sharp[i] + sharp[i + next]) / 4;
        }
        const float mean = std::accumulate(picture.begin(), picture.end(), 0.0f) / float(picture.size());
        for (float &point : picture)
            point -= mean;
        const float length = std::sqrt(std::inner_product(picture.begin(), picture.end(), picture.begin(), 0.0f));
        for (float &point : picture)
            point /= std::max(length, 1.0f);
    }
    return pictures;
}

static float likeness(const Picture &one, const Picture &other) { return std::inner_product(one.begin(), one.end(), other.begin(), 0.0f); }

/// By digit, how much it is like each one of usual fonts.
using Likeness = std::array<std::array<float, 10>, 10>;

static Likeness likenessToUsual(const std::array<Picture, 10> &seen)
{
    static const std::vector<std::array<Picture, 10>> usual = [] {
        std::vector<std::array<Picture, 10>> all;
        const Use system(none());
        for (const char *name : { "Arial", "Times New Roman", "Calibri", "Georgia" }) {
            for (const int cut : { 0, 1, 2, 3 })
                all.push_back(picturesOf(QRawFont::fromFont(TxFonts::font(TxFonts::substitute(QString::fromLatin1(name)), 400, cut & 1, cut & 2))));
        }
        return all;
    }();
    Likeness like {};
    for (size_t digit = 0; digit < 10; ++digit) {
        for (size_t other = 0; other < 10; ++other) {
            for (const auto &digits : usual)
                like[digit][other] = std::max(like[digit][other], likeness(seen[digit], digits[other]));
        }
    }
    return like;
}

/// Whether no digit passes for another one. Honest ones may be of any kind, old or fancy, but each is one of ten.
static bool showsItsDigits(const QString &family, bool bold, bool italic)
{
    static QHash<QString, bool> known;
    const QString key = family + QLatin1Char(bold ? 'b' : ' ') + QLatin1Char(italic ? 'i' : ' ');
    if (familiesWithoutDigits().contains(family))
        return false;
    if (known.contains(key))
        return known[key];
    const QRawFont font = QRawFont::fromFont(TxFonts::font(family, 400, bold, italic));
    const std::array<Picture, 10> seen = picturesOf(font);
    const Likeness like = likenessToUsual(seen);
    std::vector<size_t> held;
    for (size_t digit = 0; digit < 10; ++digit) {
        const QChar character = QLatin1Char(char('0' + digit));
        if (!font.supportsCharacter(character))
            continue;
        const QVector<quint32> glyph = font.glyphIndexesForString(character);
        constexpr double Narrowest = 0.2; // of the size: others would lie over it
        if (font.pathForGlyph(glyph.value(0)).isEmpty() || font.advancesForGlyphIndexes(glyph).value(0).x() < Narrowest * font.pixelSize())
            return known[key] = false;
        held.push_back(digit);
    }
    // Tried on thousands of honest fonts, and on these with digits that were exchanged, repeated or taken from others.
    constexpr float Same = 0.999f, Plain = 0.93f, More = 0.08f, Roughly = 0.7f, MoreOfTwo = 0.2f; // pictures in place of digits are like none
    for (const size_t digit : held) {
        for (size_t other = 0; other < 10; ++other) {
            const float gain = like[digit][other] - like[digit][digit];
            const bool isOther = like[digit][other] > Plain && gain > More;
            const bool isHeld = other != digit && std::find(held.begin(), held.end(), other) != held.end();
            const bool areExchanged = isHeld && qMin(like[digit][other], like[other][digit]) > Roughly && gain + like[other][digit] - like[other][other] > MoreOfTwo;
            if (isOther || areExchanged || (isHeld && likeness(seen[digit], seen[other]) > Same))
                return known[key] = false;
        }
    }
    return known[key] = true;
}

/// Whether the digits are those of a usual font once they are put into another order. Odd ones that may be like any other are no reason.
static bool exchangesDigits(const QRawFont &font)
{
    const std::array<Picture, 10> seen = picturesOf(font);
    const Likeness like = likenessToUsual(seen);
    std::vector<size_t> held;
    for (size_t digit = 0; digit < 10; ++digit) {
        if (seen[digit] != Picture())
            held.push_back(digit);
    }
    // Tried on five thousand honest fonts, whole and with some of their digits. The odder these are, the more another order has to gain.
    constexpr float Usual = 0.28f, Odd = 0.34f, Missing = 0.5f, Better = 0.13f, More = 8, Repeated = 0.25f, Never = 100;
    float asTheyAre = 0;
    std::vector<float> least(1 << 10, Never); // sums of the best orders, by the set of digits that they have so far
    least[0] = 0;
    for (const size_t digit : held) {
        const auto distance = [&](size_t other) { return std::sqrt(std::max(0.0f, 1 - like[digit][other])); };
        asTheyAre += distance(digit);
        std::vector<float> next(least.size(), Never);
        for (const size_t other : held) {
            for (size_t set = 0; set < least.size(); ++set) {
                float &sum = next[set | 1 << other];
                sum = std::min(sum, least[set] + distance(other) + (set >> other & 1 ? Repeated : 0));
            }
        }
        least = next;
    }
    const float best = *std::min_element(least.begin(), least.end()), mean = (best + Missing * float(10 - held.size())) / 10;
    return mean < Odd && asTheyAre - best > Better + More * std::max(0.0f, mean - Usual);
}

bool OfDocument::showsItsDigits(const QString &name) const
{
    const QVector<Cut> cuts = m_cuts.value(name.toCaseFolded());
    return std::all_of(cuts.begin(), cuts.end(), [](const Cut &cut) { return TxEmbeddedFonts::showsItsDigits(cut.family, cut.bold, cut.italic); });
}

bool OfDocument::looksLike(const QString &name, const OfDocument &other, const QString &there) const
{
    const QVector<Cut> cuts = m_cuts.value(name.toCaseFolded()) + other.m_cuts.value(there.toCaseFolded());
    return std::all_of(cuts.begin(), cuts.end(), [&](const Cut &cut) {
        const QString own = familyFor(name, cut.bold, cut.italic), theirs = other.familyFor(there, cut.bold, cut.italic);
        return own.isEmpty() == theirs.isEmpty() && areAlike(own, theirs, cut.bold, cut.italic);
    });
}

bool OfDocument::holds(const QString &name, const QString &letters) const
{
    const std::shared_ptr<hb_set_t> held = m_held.value(name.toCaseFolded());
    const QVector<uint> wanted = letters.toUcs4();
    return held && std::all_of(wanted.begin(), wanted.end(), [&held](uint letter) { return hb_set_has(held.get(), letter); });
}

// ------------------------------------------------------------------------------------------------------------- saving

namespace {

/// A file with that face alone, also when it shares its own with others.
/// With what stands for them while a text is written: letters in parts, such as the Thai am, brackets the other way round or in lines that run down,
/// and plain signs for those that break or join differently.
QVector<uint> writtenCharacters(const QString &characters)
{
    constexpr uint DottedCircle = 0x25CC;
    QVector<uint> all = (characters + withVerticalForms(characters)).toUcs4();
    for (int i = 0, typed = all.size(); i < all.size(); ++i) {
        if (i < typed)
            all.append(QChar::mirroredChar(all[i]));
        all += QChar::decomposition(all[i]).toUcs4();
    }
    return all << ' ' << '-' << DottedCircle;
}

QByteArray fileOf(const QRawFont &font, const QString &family, const QVector<uint> &characters)
{
    const CutFont source([&](uint32_t tag) {
        if (tag == HB_TAG('n', 'a', 'm', 'e') && isOfDocument(font.familyName())) // its drawn name means nothing to others
            return tableOfNames(family, font.styleName(), CutFont(tablesOf(font)).face());
        return tablesOf(font)(tag);
    });
    if (!characters.isEmpty()) {
        const HbPtr<hb_subset_input_t> input(hb_subset_input_create_or_fail());
        for (const uint character : characters)
            hb_set_add(hb_subset_input_unicode_set(input.get()), character);
        const HbPtr<hb_face_t> part(hb_subset_or_fail(source.face(), input.get()));
        if (part)
            return bytesOf(part.get());
    }
    const HbPtr<hb_face_t> whole(hb_face_builder_create());
    for (const char *table : { "head", "hhea", "maxp", "OS/2", "hmtx", "cmap", "fpgm", "prep", "cvt ", "loca", "glyf",
             "name", "post", "gasp", "GDEF", "GPOS", "GSUB", "kern", "vhea", "vmtx", "CFF ", "VORG" }) {
        const hb_tag_t tag = HB_TAG(table[0], table[1], table[2], table[3]);
        const HbPtr<hb_blob_t> blob(hb_face_reference_table(source.face(), tag));
        if (hb_blob_get_length(blob.get()))
            hb_face_builder_add_table(whole.get(), tag, blob.get());
    }
    return bytesOf(whole.get());
}

class Header {
public:
    template <class T> void add(T value)
    {
        value = qToLittleEndian(value);
        m_bytes.append(reinterpret_cast<const char *>(&value), sizeof value);
    }
    void add(const QByteArray &bytes) { m_bytes += bytes; }
    void add(const QString &text)
    {
        add(quint16(text.size() * 2));
        for (const QChar c : text)
            add(quint16(c.unicode()));
        add(quint16(0));
    }
    const QByteArray &bytes() const { return m_bytes; }

private:
    QByteArray m_bytes;
};

QByteArray wrapped(const QByteArray &font, const QRawFont &face, const QString &family, bool isPart)
{
    const QByteArray about = face.fontTable("OS/2"), head = face.fontTable("head");
    const Fields os2(about);
    const QString style = face.styleName();
    Header header;
    header.add(quint32(font.size()));
    header.add(quint32(0x00020001)); // version
    header.add(quint32(isPart ? 1 : 0));
    header.add(about.mid(Panose, 10).leftJustified(10, 0));
    header.add(quint8(1)); // any character set
    header.add(quint8(os2.big<quint16>(Selection) & 1));
    header.add(quint32(os2.big<quint16>(Weight)));
    header.add(os2.big<quint16>(Permissions));
    header.add(quint16(0x504C));
    for (int i = 0; i < 4; ++i)
        header.add(os2.big<quint32>(UnicodeRanges + 4 * i));
    for (int i = 0; i < 2; ++i)
        header.add(os2.big<quint32>(CodePages + 4 * i));
    header.add(Fields(head).big<quint32>(8));
    header.add(QByteArray(16 + 2, 0));
    header.add(family);
    header.add(style);
    header.add(QString());
    header.add(style.isEmpty() ? family : family + QLatin1Char(' ') + style);
    header.add(quint16(0)); // for every address
    Header size;
    size.add(quint32(4 + header.bytes().size() + font.size()));
    return size.bytes() + header.bytes() + font;
}

}

/// The installed cut or the one in use that it lacks, if its maker allows to hand it on. Reads nothing but its description.
static QRawFont cutToKeep(const QString &family, bool bold, bool italic)
{
    const QRawFont installed = ownCut(TxFonts::installedFamily(family), bold, italic);
    const QRawFont face = installed.isValid() ? installed : ownCut(familyFor(family, bold, italic), bold, italic);
    const QByteArray description = face.fontTable("OS/2");
    const int permissions = Fields(description).big<quint16>(Permissions) & AnyPermission;
    return permissions && !(permissions & Editable) ? QRawFont() : face;
}

bool canSave(const QString &family)
{
    // Some families have only a heavy or a slanted cut.
    return cutToKeep(family, false, false).isValid() || cutToKeep(family, true, false).isValid()
        || cutToKeep(family, false, true).isValid() || cutToKeep(family, true, true).isValid();
}

QByteArray save(const QString &family, bool bold, bool italic, const QString &characters)
{
    const QRawFont face = cutToKeep(family, bold, italic);
    const QByteArray font = face.isValid() ? fileOf(face, family, characters.isEmpty() ? QVector<uint>() : writtenCharacters(characters)) : QByteArray();
    return isFontFile(font) ? wrapped(font, face, family, !characters.isEmpty()) : QByteArray();
}

QByteArray OfDocument::handedOn(const QString &name, const QByteArray &data) const
{
    const Use system(none());
    QString told;
    const QByteArray font = isFontFile(data) ? data : unwrapped(data, &told);
    const QString own = brought().loaded.value(keyOf(font, m_owner)), installed = TxFonts::installedFamily(name);
    const Cut cut = cutOf(font);
    if (own.isEmpty() && brought().loaded.contains(keyOf(font, m_owner))) // it exchanges digits
        return {};
    const bool isShown = familyFor(name, cut.bold, cut.italic) == own, passesForInstalled = !TxFonts::installedFamily(told).isEmpty() || !TxFonts::installedFamily(familyOf(font)).isEmpty();
    if (!own.isEmpty() && (isShown || (installed.isEmpty() && !passesForInstalled))) {
        const QRawFont face = QRawFont::fromFont(TxFonts::font(own, 400, cut.bold, cut.italic));
        return wrapped(fileOf(face, name, {}), face, name, false);
    }
    if (installed.isEmpty())
        return passesForInstalled ? QByteArray() : data;
    const QRawFont face = cutToKeep(name, cut.bold, cut.italic);
    if (!isFontFile(font) || !face.isValid())
        return {};
    std::shared_ptr<const hb_set_t> &held = brought().held[keyOf(font, installed.toUtf8())];
    if (!held) // it calls itself otherwise
        held = heldLetters(font, face, Budget::worked() + MostSeconds);
    const HbPtr<hb_blob_t> bytes(hb_blob_create(font.constData(), unsigned(font.size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr));
    bool isAnyDrawn = false; // blanks are alike in all fonts
    for (hb_codepoint_t letter = HB_SET_VALUE_INVALID; !isAnyDrawn && hb_set_next(held.get(), &letter);)
        isAnyDrawn = !QChar::isSpace(letter) && QChar::isPrint(letter);
    if (!isAnyDrawn || !hb_set_is_equal(held.get(), lettersOf(HbPtr<hb_face_t>(hb_face_create(bytes.get(), 0)).get()).get())) {
        // Those of this computer may not go, but others had the file's own before. Digits that nobody sees are none.
        const QByteArray plain = called(name, font, Signs::Seen, Budget::worked() + MostSeconds);
        const QRawFont theirs(plain, SizeOfPictures);
        const bool isTrue = !familiesWithoutDigits().remove(name) && theirs.isValid() && !exchangesDigits(theirs);
        return isTrue ? wrapped(plain, theirs, name, false) : QByteArray();
    }
    const std::shared_ptr<hb_set_t> all = lettersOf(CutFont(tablesOf(face)).face()), common(hb_set_copy(all.get()), hb_set_destroy);
    hb_set_intersect(common.get(), held.get());
    if (hb_set_is_empty(common.get()))
        return {};
    QVector<uint> letters;
    for (hb_codepoint_t letter = HB_SET_VALUE_INVALID; !hb_set_is_equal(common.get(), all.get()) && hb_set_next(common.get(), &letter);)
        letters.append(letter);
    return wrapped(fileOf(face, name, letters), face, name, !letters.isEmpty());
}

}
