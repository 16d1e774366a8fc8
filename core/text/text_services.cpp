/*
 * Answers small questions about texts for their callers: which fonts the theme names, which
 * language is typed, how large the largest letter is, and how paragraphs and columns run.
 * _GetFontScheme finds the scheme that _ParseFontId picks a typeface from. txTurnParagraph changes
 * the direction of a paragraph, and txTurnColumns reads that of the first one, so columns are
 * turned after paragraphs. The functions share no state but what they store in the paragraph and
 * the frame.
 */
#include "core/text/text_services.h"

#include "core/base/com_object.h"
#include "core/base/strings.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/flushers.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_range.h"
#include "core/drawing/theme_agent.h"
#include "core/runtime/dirs.h"
#include "core/text/font_table.h"
#include "core/text/fonts.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_format.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_styles.h"

#include <QFontMetricsF>
#include <QGuiApplication>
#include <QInputMethod>

using drawing::ThemeFontScheme;

// -------------------------------------------------------------------------------------------------- fonts and the theme

const ThemeFontScheme *_GetFontScheme(ITextStream *stream)
{
    const drawing::AbstractTextFrame *frame = stream ? stream->GetTextFrame() : nullptr;
    drawing::IThemeAgent *theme = frame ? frame->getTheme() : nullptr;
    return theme ? theme->fontScheme() : nullptr;
}

HRESULT _ParseFontId(int id, const ThemeFontScheme *scheme, BSTR *name)
{
    if (!name || !scheme || !TxThemeFont::isReference(id))
        return E_INVALIDARG;
    // The upper 16 bits choose the major or minor font, the lower ones the script: 0x10002 is the
    // major font for complex scripts.
    const drawing::FontCollection &fonts = id >> 16 == 1 ? scheme->majorFont() : scheme->minorFont();
    const int script = id & 0xFFFF;
    *name = bstrFrom(script == 1 ? fonts.latinFont().typeface
            : script == 2        ? fonts.complexScriptFont().typeface
                                 : fonts.eastAsianFont().typeface);
    return S_OK;
}

HRESULT _TxGetCurrentInputLangID(int *language, int scriptClass, int)
{
    // For East Asian text the keyboard's language counts if it is a CJK one, then the program's,
    // and 0x804 when neither is.
    enum { EastAsian = 1 };
    if (!language)
        return E_INVALIDARG;
    *language = zrt::i18n::localeToLcid(QGuiApplication::inputMethod()->locale().name());
    // A Latin keyboard says nothing about the language of Chinese characters.
    if (scriptClass == EastAsian && !__IsCjk(*language))
        *language = __IsCjk(_zav_GetCurrentLanguage()) ? _zav_GetCurrentLanguage() : 0x804;
    return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------- texts

int txLargestLetter(AbstractTextStream *text)
{
    int largest = 0;
    const int end = std::max(1, text->GetLength() - 1); // without the last mark, unless there is nothing else
    TxBeanGCPRange run;
    for (int at = 0; at < end; at = run.end()) {
        zbase::tv_stdptr<KTextFontBase> font;
        int size = 0;
        // A run that doesn't lead forward would keep the loop at the same place for good.
        if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run)) || run.end() <= at)
            break;
        font->GetSize(&size);
        largest = std::max(largest, size);
    }
    return largest;
}

bool txRunsToLeft(KTextParaBase *para)
{
    // The property holds a second bit, which txTurnParagraph keeps there.
    return int(para->GetPropA(Pap::RightToLeft, nullptr, nullptr)) & 1;
}

HRESULT txTurnParagraph(KTextParaBase *para, bool toLeft)
{
    constexpr int StoodAtRight = 2; // also before it was turned: so it goes back there
    int align = TxAlignLeft, stood = int(para->GetPropA(Pap::RightToLeft, nullptr, nullptr)) & StoodAtRight;
    para->GetAlignment(&align);
    // A left aligned paragraph turned to the left moves to the right and stores 1; turned back, it
    // moves to the left again. One that stood at the right before stores 3, and stays at the right
    // when it is turned back.
    if (txRunsToLeft(para) != toLeft) {
        if (toLeft ? align == TxAlignLeft : align == TxAlignRight && !stood)
            para->SetAlignment(toLeft ? TxAlignRight : TxAlignLeft);
        // align still has the value from before the change.
        stood = toLeft && align == TxAlignRight ? StoodAtRight : 0;
    }
    return para->SetPropA(Pap::RightToLeft, ZVALUE(toLeft | stood), 0);
}

void txTurnColumns(AbstractTextStream *text)
{
    drawing::AbstractTextFrame *frame = text ? text->GetTextFrame() : nullptr;
    zbase::tv_stdptr<KTextParaBase> first;
    if (!frame || frame->column() < 2 || FAILED(text->GetCurTextPara(0, first.put(), nullptr)))
        return;
    if (const bool toLeft = txRunsToLeft(first.get()); toLeft != frame->columnRightToLeft())
        frame->setColumnRightToLeft(toLeft);
}

namespace {

class Resource final : public zbase::KUnknown<IUnknown> {
public:
    explicit Resource(IKFontTable *table = nullptr)
        : m_table(table)
    {
    }

private:
    zbase::tv_stdptr<IKFontTable> m_table;
};

class Uniscribe final : public zbase::KUnknown<ITxUniscribe> {
public:
    double Measure(const QString &text, const QString &name, double size) override
    {
        QString family = TxFonts::installedFamily(name);
        if (family.isEmpty())
            family = TxFonts::substitute(name);
        // Measured large and scaled down, so that rounding at small sizes doesn't add up: 550 at
        // 1000 gives 6.6 for a size of 12.
        constexpr double Fine = 1000;
        return QFontMetricsF(TxFonts::font(family, Fine, false, false)).horizontalAdvance(text) * size / Fine;
    }
    QString Compose(const QString &text) override { return text.normalized(QString::NormalizationForm_C); }
};

}
