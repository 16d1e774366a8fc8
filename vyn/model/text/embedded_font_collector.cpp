/*
 * Finds out which fonts the texts of a presentation need, and which characters of each.
 * CachUsedFonts visits the texts first, noting characters for the wanted fonts and letters for all
 * fonts, and then looks for the fonts that lend letters which the named ones lack. Both end up in
 * one map by font number, which is empty until then.
 */
#include "vyn/model/text/embedded_font_collector.h"

#include "core/base/strings.h"
#include "core/text/embedded_fonts.h"
#include "core/text/fonts.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/text/used_fonts.h"

void KVynEmbedFontExp::UsedCharSet::add(const QString &text)
{
    // The flag stays once it is set. An empty set together with it means all characters, not none.
    m_isWhole |= text.isEmpty();
    if (m_isWhole)
        m_characters.clear();
    for (const uint character : text.toUcs4()) {
        if (!m_isWhole)
            m_characters.insert(character);
    }
}

// The values 2 and 3 limit the choice to fonts that came along; with others, installed ones are
// taken as well.
KVynEmbedFontExp::KVynEmbedFontExp(IPresentation *presentation)
    : KVynEmbedFontExp(presentation, presentation->embedFonts() != OnlyBroughtFonts && presentation->embedFonts() != FontsAsFileSays)
{
}

KVynEmbedFontExp::KVynEmbedFontExp(IPresentation *presentation, bool takesInstalled)
    : m_presentation(presentation)
    , m_takesInstalled(takesInstalled)
{
    presentation->getFontTable(m_fonts.put());
}

QString KVynEmbedFontExp::fontName(int font) const
{
    TxFontFamilyName name;
    return m_fonts && SUCCEEDED(m_fonts->GetAt(font, &name)) ? name.name() : QString();
}

QString KVynEmbedFontExp::GetSubSetStr(int font) const
{
    QString text;
    const auto used = m_used.find(font);
    if (used != m_used.end()) {
        // A character above U+FFFF becomes two units, so the text may be longer than the set.
        for (const uint character : used->second.characters())
            text.append(QString::fromUcs4(&character, 1));
    }
    return text;
}

bool KVynEmbedFontExp::isIgnoreFont(const QString &name)
{
    static const QStringList everywhere { "Arial", "Symbol", "Times New Roman", "Wingdings", "Courier New",
        QStringLiteral("宋体") };
    return everywhere.contains(name);
}

bool KVynEmbedFontExp::CanEmbed(const QString &name)
{
    return TxEmbeddedFonts::canSave(name);
}

bool KVynEmbedFontExp::isWanted(int font)
{
    const auto known = m_decided.find(font);
    if (known != m_decided.end())
        return known->second;
    const QString name = fontName(font);
    const bool isAsked = m_takesInstalled || !TxEmbeddedFonts::familyFor(name).isEmpty();
    // CanEmbed comes last, so it is asked only about fonts that pass the other tests, and once for
    // each number.
    return m_decided[font] = isAsked && !name.isEmpty() && !isIgnoreFont(name) && CanEmbed(name);
}

void KVynEmbedFontExp::AddCacheChar(int font, const QString &text)
{
    if (isWanted(font))
        m_used[font].add(text);
    // Letters are kept for unwanted fonts, too: Arial itself isn't embedded, but a font that lends
    // it Thai letters may be.
    std::set<uint> &letters = m_letters[font];
    const QString name = fontName(font);
    // The codes of a symbol font are seen as signs of others.
    const QString shown = TxFonts::installedFamily(name).isEmpty() ? TxFonts::withoutSymbolFont(name, text) : text;
    for (const uint character : shown.toUcs4()) {
        const bool isEverywhere = character < 0x80, isPicture = TxFonts::scriptOf(character) == TxFonts::Emoji;
        if (!isEverywhere && !isPicture && (QChar::isLetter(character) || QChar::isMark(character) || QChar::isSymbol(character)))
            letters.insert(character);
    }
}

/// Thai text in a font without Thai letters is seen here in another one, which the next machine may lack; so are ticks and stars.
void KVynEmbedFontExp::addLenders()
{
    for (const auto &[font, letters] : m_letters) {
        const QString name = fontName(font), installed = TxFonts::installedFamily(name);
        // A missing font is judged by its substitute, since that one shows the text here.
        const QString own = installed.isEmpty() ? TxFonts::substitute(name) : installed;
        for (const uint letter : letters) {
            const QString family = TxFonts::familyFor(letter, own);
            int lender = -1;
            // Add comes after the first two tests, so that only a font which really shows the
            // letter gets a number in the table.
            if (family == own || !TxFonts::hasCharacter(family, letter) || FAILED(m_fonts->Add(TxFontFamilyName(family), &lender)) || !isWanted(lender))
                continue;
            // Ask before the next statement makes the entry: a font that is already there by way
            // of a text is no lender.
            if (!m_used.count(lender))
                m_lenders.insert(lender);
            m_used[lender].add(QString::fromUcs4(&letter, 1));
        }
    }
}

void KVynEmbedFontExp::CachUsedFonts()
{
    // All texts come before the lenders, or a font that a later text names would be taken for one.
    visitUsedFonts(m_presentation, InTextsAndBullets, [this](int font, const QString &text) { AddCacheChar(font, text); });
    addLenders();
}
