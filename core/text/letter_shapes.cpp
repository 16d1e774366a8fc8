/*
 * Stands between the toolkit and HarfBuzz: the shaping function defined here sets the language of
 * the letters, turns off some forms and corrects clusters before and after the library's own
 * function does the work. What it sets comes from the TxLetterShapes that began last in the same
 * thread; without one, only keepInPlace() is added. These objects nest, so they have to end in the
 * reverse order and in the thread where they began.
 */
#include "core/text/letter_shapes.h"

#include "core/text/plain_letters.h"
#include "core/text/written_language.h"

#include <dlfcn.h>
#include <hb.h>

#include <QTextBoundaryFinder>

#include <algorithm>
#include <map>
#include <utility>
#include <vector>

static thread_local const TxLetterShapes *s_shapes = nullptr;

TxLetterShapes::TxLetterShapes(std::vector<int> languages, bool areSpaced)
    : m_languages(std::move(languages))
    , m_areSpaced(areSpaced)
    , m_outer(s_shapes)
{
    s_shapes = this;
}

TxLetterShapes::~TxLetterShapes()
{
    s_shapes = m_outer;
}

hb_language_t TxLetterShapes::languageFor(hb_script_t script) const
{
    // Fonts for Chinese, Japanese or Korean say themselves whose letters they have.
    constexpr hb_script_t shared[] = { HB_SCRIPT_HAN, HB_SCRIPT_HIRAGANA, HB_SCRIPT_KATAKANA, HB_SCRIPT_HANGUL, HB_SCRIPT_BOPOMOFO };
    if (std::find(std::begin(shared), std::end(shared), script) != std::end(shared))
        return HB_LANGUAGE_INVALID;
    thread_local std::map<std::pair<hb_script_t, int>, hb_language_t> known; // each line asks
    for (const int language : m_languages) {
        // A new entry begins as invalid and stays so when the language isn't written in this
        // script, so that a "no" is remembered as well.
        const auto [found, isNew] = known.try_emplace({ script, language }, HB_LANGUAGE_INVALID);
        if (isNew) {
            // Four letters of the script's tag; the fifth stays zero and ends the string, which
            // HarfBuzz doesn't do.
            char name[5] = "";
            hb_tag_to_string(hb_script_to_iso15924_tag(script), name);
            if (isWrittenIn(language, name))
                found->second = hb_language_from_string(localeOfLanguage(language).constData(), -1);
        }
        // With English before Russian, Cyrillic letters pass over English and get Russian.
        if (found->second != HB_LANGUAGE_INVALID)
            return found->second;
    }
    return HB_LANGUAGE_INVALID;
}

/// Fonts have the letters of Arabic and Persian as these are written, but some give them the digits of Urdu on top.
static bool needsForms(hb_script_t script, hb_language_t language)
{
    // Without a language, Arabic letters are treated as those of Arabic.
    const QByteArray name = language ? hb_language_to_string(language) : "ar";
    return script != HB_SCRIPT_ARABIC || !(name.startsWith("ar") || name.startsWith("fa"));
}

// Only before shaping: until then the buffer holds characters, afterwards the numbers of glyphs.
static QString textIn(hb_buffer_t *buffer)
{
    unsigned int count = 0;
    const hb_glyph_info_t *letters = hb_buffer_get_glyph_infos(buffer, &count);
    QString text;
    for (unsigned int i = 0; i < count; ++i)
        text += QString::fromUcs4(&letters[i].codepoint, 1);
    return text;
}

/// The toolkit puts room before each glyph that begins a cluster, also behind the half letters of Hindi.
static void clusterByLetters(hb_buffer_t *buffer, const QString &text)
{
    QTextBoundaryFinder letters(QTextBoundaryFinder::Grapheme, text);
    unsigned int count = 0;
    hb_glyph_info_t *glyphs = hb_buffer_get_glyph_infos(buffer, &count);
    for (unsigned int i = 0; i < count; ++i) {
        // Clusters serve as positions in the text. One that begins at 2, within a letter that
        // reaches from 1 to 3, is moved to 1 and so joins the glyphs before it.
        letters.setPosition(int(glyphs[i].cluster));
        if (!letters.isAtBoundary())
            glyphs[i].cluster = unsigned(letters.toPreviousBoundary());
    }
}

/// The toolkit has all its letters shaped by this function of another library. Ours is found first.
extern "C" hb_bool_t hb_shape_full(hb_font_t *font, hb_buffer_t *buffer, const hb_feature_t *features, unsigned int count, const char *const *shapers)
{
    // RTLD_NEXT looks behind this definition; a call by name would come back here without end.
    static const auto shapeAll = reinterpret_cast<decltype(&hb_shape_full)>(::dlsym(RTLD_NEXT, "hb_shape_full"));
    const auto shape = [&](const hb_feature_t *wanted, size_t number) {
        const hb_bool_t done = shapeAll(font, buffer, wanted, unsigned(number), shapers);
        TxPlainLetters::keepInPlace(font, buffer);
        return done;
    };
    if (!s_shapes)
        return shape(features, count);
    const hb_script_t script = hb_buffer_get_script(buffer);
    const hb_language_t language = s_shapes->languageFor(script);
    // Also when it is invalid, as this takes away the language that the toolkit has set.
    hb_buffer_set_language(buffer, language);
    // A copy, since the caller's list is constant. What is added stands last and so wins over an
    // earlier entry for the same feature.
    std::vector<hb_feature_t> all(features, features + count);
    if (!needsForms(script, language))
        all.push_back({ HB_TAG('l', 'o', 'c', 'l'), 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END });
    // An empty text also means that clusters stay as the library made them.
    const QString spaced = s_shapes->areSpaced() ? textIn(buffer) : QString();
    const hb_bool_t done = shape(all.data(), all.size());
    if (!spaced.isEmpty())
        clusterByLetters(buffer, spaced);
    return done;
}
