#include "vyn/model/text/embedded_font_collector.h"

#include "core/base/strings.h"
#include "core/layer/model.h"
#include "core/text/embedded_fonts.h"
#include "core/text/fonts.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"

using zbase::tv_stdptr;

void KVynEmbedFontExp::UsedCharSet::add(const QString &text)
{
    m_isWhole |= text.isEmpty();
    if (m_isWhole)
        m_characters.clear();
    for (int i = 0; i < text.size() && !m_isWhole; ++i)
        m_characters.insert(text[i].unicode());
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
        for (const ushort character : used->second.characters())
            text.append(QChar(character));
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
    // One character is enough to know.
    return !TxEmbeddedFonts::save(name, false, false, QStringLiteral(" ")).isEmpty();
}

void KVynEmbedFontExp::AddCacheChar(int font, const QString &text)
{
    const auto known = m_decided.find(font);
    if (known == m_decided.end()) {
        const QString name = fontName(font);
        m_decided[font] = !name.isEmpty() && !isIgnoreFont(name) && CanEmbed(name);
    }
    if (m_decided[font])
        m_used[font].add(text);
}

void KVynEmbedFontExp::CachUsedFont(KTextFontBase *font, const QString &text, drawing::IThemeAgent *theme)
{
    if (!font || text.isEmpty())
        return;
    // A theme names fonts for all scripts; most texts need one of them.
    QString latin, asian, complex, symbols;
    for (const QChar c : text) {
        switch (TxFonts::scriptOf(c.unicode())) {
        case TxFonts::Asian: asian += c; break;
        case TxFonts::Complex: complex += c; break;
        case TxFonts::Symbol: symbols += c; break;
        case TxFonts::Emoji: break;
        default: latin += c; break;
        }
    }
    const std::pair<uint32_t, const QString &> slots_[] = { { Chp::FontLatin, latin }, { Chp::FontAsian, asian },
        { Chp::FontComplex, complex }, { Chp::FontSymbol, symbols } };
    const int language = int(font->GetPropA(Chp::Language, nullptr));
    for (const auto &[property, characters] : slots_) {
        int id = int(font->GetPropA(property, nullptr));
        if (TxThemeFont::isReference(id))
            id = _TxFontFamilyParse(id, theme, m_fonts.get(), language);
        if (id >= 0 && !characters.isEmpty())
            AddCacheChar(id, characters);
    }
}

void KVynEmbedFontExp::CachUsedFont(KTextParaBase *para)
{
    BSTR name = nullptr;
    int character = 0, index = -1;
    if (!para || FAILED(para->GetBulletFont(&name)) || !name)
        return;
    const QString family = toQString(name);
    SysFreeString(name);
    if (family.isEmpty() || FAILED(m_fonts->Add(TxFontFamilyName(family), &index)))
        return;
    para->GetBulletChar(&character);
    if (character)
        AddCacheChar(index, QString(QChar(ushort(character))));
}

void KVynEmbedFontExp::inModel(AbstractModel *model, drawing::IThemeAgent *theme)
{
    auto *frame = dynamic_cast<drawing::AbstractTextFrame *>(model);
    if (auto *text = frame ? dynamic_cast<KTextStreamBase *>(frame->textstream()) : nullptr) {
        const QString content = QString::fromUtf16(text->GetTextContent(0), text->GetLength());
        TxBeanGCPRange run;
        int span = text->LocateSpanGCP(0);
        do {
            tv_stdptr<KTextFontBase> font;
            if (FAILED(text->GetCurTextFont(span, font.put(), &run)) || run.length <= 0)
                break;
            CachUsedFont(font.get(), content.mid(run.start, run.length).remove(QLatin1Char('\r')), theme);
        } while (text->NextSpan(span) == S_OK);
        for (int i = 0; i < text->GetParaCount(); ++i) {
            tv_stdptr<KTextParaBase> para;
            if (SUCCEEDED(text->GetCurTextPara(i, para.put(), &run)) && run.length > 1)
                CachUsedFont(para.get());
        }
    }
    for (AbstractModel *child : model->children())
        inModel(child, theme);
}

void KVynEmbedFontExp::CachUsedFonts()
{
    if (!m_fonts)
        return;
    const auto inPage = [this](ISlideBase *page) {
        if (page)
            inModel(page->getSlideLayer(), page->getThemeAgent());
    };
    for (int i = 0; IMaster *master = m_presentation->designs()->masterItem(i); ++i) {
        inPage(master);
        for (int k = 0; k < master->followLayoutCount(); ++k)
            inPage(master->followLayout(k));
    }
    inPage(m_presentation->notesMaster());
    inPage(m_presentation->handoutMaster());
    for (int i = 0; ISlide *slide = m_presentation->slides()->item(i); ++i)
        inPage(slide); // its notes lie below it
}
