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
    const drawing::FontCollection &fonts = id >> 16 == 1 ? scheme->majorFont() : scheme->minorFont();
    const int script = id & 0xFFFF;
    *name = bstrFrom(script == 1 ? fonts.latinFont().typeface
            : script == 2        ? fonts.complexScriptFont().typeface
                                 : fonts.eastAsianFont().typeface);
    return S_OK;
}

HRESULT _TxParseThemeFontIndex(
    int *index, const ThemeFontScheme *scheme, IKFontTable *table, int language, int altLanguage, int)
{
    if (!index)
        return E_INVALIDARG;
    const int found = _TxFontFamilyParse(*index, scheme, table, language > 0 ? language : altLanguage);
    if (found < 0)
        return E_FAIL;
    *index = found;
    return S_OK;
}

int __TxFontFamilyParseForShell(int id, drawing::IThemeAgent *theme, IKFontTable *table, int language, int altLanguage)
{
    return _TxFontFamilyParse(id, theme, table, __IsCjk(language) || altLanguage <= 0 ? language : altLanguage);
}

QString _TxMatchLanguageScript(int language, bool &isLatin)
{
    const QString script = _TxScriptOfLanguage(language);
    isLatin = script.isEmpty();
    return script;
}

int _TxMatchFont(WCHAR character, int)
{
    switch (TxFonts::scriptOf(character)) {
    case TxFonts::Asian:
        return TxThemeFont::MinorAsian;
    case TxFonts::Complex:
        return TxThemeFont::MinorComplex;
    default:
        return TxThemeFont::MinorLatin;
    }
}

HRESULT _TxGetCurrentInputLangID(int *language, int scriptClass, int)
{
    enum { EastAsian = 1 };
    if (!language)
        return E_INVALIDARG;
    *language = zrt::i18n::localeToLcid(QGuiApplication::inputMethod()->locale().name());
    // A Latin keyboard says nothing about the language of Chinese characters.
    if (scriptClass == EastAsian && !__IsCjk(*language))
        *language = __IsCjk(_zav_GetCurrentLanguage()) ? _zav_GetCurrentLanguage() : 0x804;
    return S_OK;
}

void drawing::SourceFormatKeeper::convertFontRef(const FontReference &reference, const Color *color, IKFontTable *fonts,
    const KThemeHelper &theme, zav::KPropertyBag *bag, bool ownFill, bool ownFonts)
{
    const Color shown = color && !color->isEmpty() ? *color : reference.color();
    if (!ownFill && !shown.isEmpty()) {
        DlFill *fill = DlFill::NewInstance(Fill(convertColor(shown, nullptr, theme)));
        zav::KPropertyBag::setProperty(bag, Chp::TextColor, reinterpret_cast<ZVALUE>(fill));
        fill->Release();
    }
    if (ownFonts || reference.index() == FontNone)
        return;
    const int base = reference.index() == FontMajor ? TxThemeFont::MajorLatin : TxThemeFont::MinorLatin;
    static constexpr struct {
        uint32_t id;
        int script;
    } slots[] = { { Chp::FontLatin, 0 }, { Chp::FontComplex, 1 }, { Chp::FontAsian, 2 } };
    for (const auto &slot : slots) {
        const int font = _TxFontFamilyParse(base + slot.script, theme.themeAgent(), fonts, 0);
        if (font >= 0)
            zav::KPropertyBag::setProperty(bag, slot.id, ZVALUE(font));
    }
}

// ---------------------------------------------------------------------------------------------------------------- texts

void __TxAutoFit(ITextStream *stream)
{
    drawing::AbstractTextFrame *frame = stream ? stream->GetTextFrame() : nullptr;
    if (drawing::AbstractTextframeVisual *visual = frame ? frame->textVisual() : nullptr)
        visual->autoFit(0);
}

HRESULT __TxGetTextRange(IKShapeRange *range, IKTextRange **out)
{
    LONG count = 0;
    if (!out || !range || FAILED(range->GetShapeCount(&count)))
        return E_INVALIDARG;
    for (LONG i = 0; i < count; ++i) {
        zbase::tv_stdptr<IKShape> shape;
        range->GetShapeByIndex(i, shape.put());
        drawing::AbstractShape *core = drawing::shapeOf(shape.get());
        if (core && core->hasTextFrame())
            return core->textFrame()->GetTextRange(out);
    }
    return E_FAIL;
}

int __TxCalcLeftIndentByDefStyle(IKTextStyles *styles, int value, int level)
{
    if (!TxIndent::isCharacters(value))
        return TxIndent::amount(value);
    zav::KStyle *style = nullptr;
    if (!styles || styles->GetStyle(TextTypeOther, level, 0, &style) != S_OK || !style)
        return __TxCalcIndentByPropBag(nullptr, value);
    return __TxCalcIndentByPropBag(style->bag(), value);
}

HRESULT txTurnParagraph(KTextParaBase *para, bool toLeft)
{
    int align = TxAlignLeft;
    para->GetAlignment(&align);
    const bool turns = (int(para->GetPropA(Pap::RightToLeft, nullptr, nullptr)) & 1) != toLeft;
    if (turns && (align == TxAlignLeft || align == TxAlignRight))
        para->SetAlignment(toLeft ? TxAlignRight : TxAlignLeft);
    return para->SetPropA(Pap::RightToLeft, ZVALUE(toLeft), 0);
}

TxIdAllocOperator *TxCreateIdAllocOperator()
{
    return new TxIdAllocOperator;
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
        constexpr double Fine = 1000;
        return QFontMetricsF(TxFonts::font(family, Fine, false, false)).horizontalAdvance(text) * size / Fine;
    }
    QString Compose(const QString &text) override { return text.normalized(QString::NormalizationForm_C); }
};

}

HRESULT _TxCreateTextResource(IKFontTable *table, IUnknown **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = new Resource(table);
    return S_OK;
}

HRESULT _TxCreateUniscribe(ITxUniscribe **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = new Uniscribe;
    return S_OK;
}

HRESULT _zav_CreateApproximateFontCalculator(IUnknown **out)
{
    return _TxCreateTextResource(nullptr, out);
}

KTxPapxInterpreter *KTxPapxInterpreter::Default()
{
    static KTxPapxInterpreter one;
    return &one;
}

void _TxTermSegmentation()
{
    // Word boundaries come from Qt, which keeps nothing for us.
}

void _TxClearAllResidualCache(bool)
{
    // Layouts in use share the fonts, and only the main thread may look at them: Qt drops what nobody needs by itself.
}
