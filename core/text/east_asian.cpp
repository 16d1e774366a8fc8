/*
 * Converts Chinese text between its two scripts with ICU rules, and full or half width letters to
 * usual ones. The first works clause by clause, so that clauses with kana pass through unchanged;
 * the second goes letter by letter and keeps the length.
 */
#include "core/text/east_asian.h"

#include <unicode/translit.h>

#include <algorithm>
#include <memory>

static bool isKana(QChar letter) { return letter.script() == QChar::Script_Hiragana || letter.script() == QChar::Script_Katakana; }

QString toChineseScript(const QString &text, ChineseScript script, bool inContext)
{
    UErrorCode error = U_ZERO_ERROR;
    const std::unique_ptr<icu::Transliterator> rules(icu::Transliterator::createInstance(
        script == ChineseScript::Simplified ? "Traditional-Simplified" : "Simplified-Traditional", UTRANS_FORWARD, error));
    if (!rules)
        return text;
    const auto convert = [&](const QString &part) {
        icu::UnicodeString letters(reinterpret_cast<const char16_t *>(part.utf16()), part.size());
        rules->transliterate(letters);
        return QString(reinterpret_cast<const QChar *>(letters.getBuffer()), letters.length());
    };
    const auto convertAll = [&](const QString &part) {
        if (inContext)
            return convert(part);
        QString all;
        // Half of a surrogate pair means nothing to the rules, so such letters are copied
        // unconverted.
        for (const QChar letter : part)
            all += letter.isSurrogate() ? QString(letter) : convert(letter);
        return all;
    };
    // Japanese words among Chinese ones have letters of their own. These signs part clauses in Chinese, and hardly in Japanese.
    static const QString ends = QStringLiteral("，。！？；：“”‘’（）《》\n\r\t\v");
    QString all;
    // Everything before this place is in the result already. Clauses without kana wait, to be
    // converted together with their signs.
    int done = 0;
    for (int from = 0; from < text.size();) {
        const auto start = text.begin() + from, end = std::find_if(start, text.end(), [](QChar c) { return ends.contains(c); });
        const int length = int(end - start);
        if (std::any_of(start, end, isKana)) {
            // In "愛。カ愛。愛" the second clause has from 2 and length 2: "愛。" is converted, "カ愛"
            // copied, and "。愛" left for the end.
            all += convertAll(text.mid(done, from - done)) + text.mid(from, length);
            done = from + length;
        }
        from += length + 1;
    }
    return all + convertAll(text.mid(done));
}

QString withUsualWidths(QString text)
{
    constexpr char16_t WideBlank = 0x3000, FirstOther = 0xFF01;
    for (QChar &c : text) {
        if (c < FirstOther && c != WideBlank)
            continue;
        const QChar::Decomposition kind = c.decompositionTag();
        const QString usual = kind == QChar::Wide || kind == QChar::Narrow ? c.decomposition() : QString();
        // U+FF21 becomes "A"; a longer decomposition would move the letters behind it.
        if (usual.size() == 1)
            c = usual[0];
    }
    return text;
}
