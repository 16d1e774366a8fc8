#include "core/text/east_asian.h"

#include <unicode/translit.h>

#include <memory>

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
    if (inContext)
        return convert(text);
    QString all;
    for (const QChar letter : text)
        all += letter.isSurrogate() ? QString(letter) : convert(letter);
    return all;
}

QString withUsualWidths(QString text)
{
    for (QChar &c : text) {
        const QChar::Decomposition kind = c.decompositionTag();
        const QString usual = kind == QChar::Wide || kind == QChar::Narrow ? c.decomposition() : QString();
        if (usual.size() == 1)
            c = usual[0];
    }
    return text;
}
