#include "vyn/model/text/embedded_font_collector.h"

#include "core/base/strings.h"
#include "core/text/embedded_fonts.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/text/used_fonts.h"

void KVynEmbedFontExp::UsedCharSet::add(const QString &text)
{
    m_isWhole |= text.isEmpty();
    if (m_isWhole)
        m_characters.clear();
    for (const uint character : text.toUcs4()) {
        if (!m_isWhole)
            m_characters.insert(character);
    }
}

KVynEmbedFontExp::KVynEmbedFontExp(IPresentation *presentation)
    : m_presentation(presentation)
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

void KVynEmbedFontExp::AddCacheChar(int font, const QString &text)
{
    const auto known = m_decided.find(font);
    if (known == m_decided.end()) {
        const QString name = fontName(font);
        const bool isWanted = m_presentation->embedFonts() != OnlyBroughtFonts || !TxEmbeddedFonts::familyFor(name).isEmpty();
        m_decided[font] = isWanted && !name.isEmpty() && !isIgnoreFont(name) && CanEmbed(name);
    }
    if (m_decided[font])
        m_used[font].add(text);
}

void KVynEmbedFontExp::CachUsedFonts()
{
    visitUsedFonts(m_presentation, InTextsAndBullets, [this](int font, const QString &text) { AddCacheChar(font, text); });
}
