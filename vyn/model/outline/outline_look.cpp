/*
 * Replaces chosen letter and paragraph properties by fixed ones, so that titles and texts look
 * alike across slides. The proxy asks the outline's stream whether a position lies in a title and
 * hands that flag to each font or paragraph format it creates. Those then look a property up in
 * the tables and fall back on the real one where no row applies.
 */
#include "vyn/model/outline/outline_look.h"

#include "core/text/font_table.h"
#include "vyn/model/outline/outline_stream.h"

#include <QLocale>

namespace {

/// What isn't listed looks as on the slide: italics, underlines, lists.
struct Fixed {
    uint32_t id;
    int title, text;
};

constexpr Fixed kFonts[] = {
    { Chp::FontSize, OutlineFontSize, OutlineFontSize },
    { Chp::Bold, 1, 0 },
    { Chp::Emboss, 0, 0 },
    { Chp::Shadow, 0, 0 },
    { Chp::Outline, 0, 0 },
    { Chp::Effects, 0, 0 },
    { Chp::UnderlineFill, 0, 0 },
    { Chp::EmbossGraph, 0, 0 },
    { Chp::FontLatin, TxThemeFont::MinorLatin, TxThemeFont::MinorLatin },
};

// Marks a column that keeps the slide's value. GetPropA() compares with it, so -1 can't serve as a
// fixed value in kParas.
constexpr int Own = -1;
constexpr Fixed kParas[] = {
    { Pap::BulletSize, 100, 100 },
    { Pap::BulletColor, 0, 0 }, // that of the letters: the pane has no theme of a slide
    { Pap::BaselineAlign, TxBaselineCenter, TxBaselineCenter },
    { Pap::LineSpacing, TxLineSpacing::lines(150), TxLineSpacing::lines(120) },
    { Pap::LeftIndent, 0, Own },
    { Pap::SpaceBefore, TxParaSpace::lines(30), Own },
    { Pap::SpaceAfter, TxParaSpace::lines(45), Own },
};

QString asianFamily()
{
    switch (QLocale::system().language()) {
    case QLocale::Japanese: return QStringLiteral("ＭＳ Ｐゴシック");
    case QLocale::Chinese: return QStringLiteral("宋体");
    case QLocale::English: return QStringLiteral("Arial");
    case QLocale::Thai: return QStringLiteral("TH Sarabun PSK");
    default: return {};
    }
}

template <size_t N>
const Fixed *find(const Fixed (&rows)[N], uint32_t id)
{
    const auto found = std::find_if(std::begin(rows), std::end(rows), [id](const Fixed &row) { return row.id == id; });
    return found == std::end(rows) ? nullptr : found;
}

}

HRESULT KVynOutLineRenderTextFont::Clone(KTextFontBase **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *copy = zbase::KComObject<KVynOutLineRenderTextFont>::create();
    // The flag has to be carried over here, or the copy of a title's font would answer from the
    // text column and lose its bold.
    copy->setTitle(m_isTitle);
    copyTo(copy);
    *out = copy;
    return S_OK;
}

bool KVynOutLineRenderTextFont::fixedProp(uint32_t id, ZVALUE &value)
{
    const bool isAsian = id == Chp::FontAsian;
    if (isAsian || id == Chp::FontComplex) {
        // Letters of one height need a family that has all of them.
        if (KVynTextFont::GetPropA(Chp::NormalizeHeight, nullptr) == 1)
            value = fontIdOf(m_fontTable, QStringLiteral("Arial Unicode MS"));
        else
            value = isAsian && !asianFamily().isEmpty() ? fontIdOf(m_fontTable, asianFamily()) : -1;
        // A negative id means that no family was chosen, and the caller then treats the property
        // as not fixed. Complex scripts end here unless heights are normalized.
        return value >= 0;
    }
    if (id == Chp::TextColor) {
        value = windowTextFill();
        return true;
    }
    const Fixed *row = find(kFonts, id);
    // Equations keep their own Latin font, since their signs depend on it; their size and the
    // other rows still apply.
    if (!row || (id == Chp::FontLatin && m_bag.value(Chp::Math)))
        return false;
    value = m_isTitle ? row->title : row->text;
    return true;
}

ZVALUE KVynOutLineRenderTextPara::GetPropA(uint32_t id, int *inherited, int *isDefault)
{
    const Fixed *row = find(kParas, id);
    int value = !row ? Own : m_isTitle ? row->title : row->text;
    // Every line begins where reading begins.
    if (id == Pap::Alignment)
        value = KTextParaBase::GetPropA(Pap::RightToLeft, nullptr, nullptr) & 1 ? TxAlignRight : TxAlignLeft;
    // Covers both a property without a row and a row that says Own: LeftIndent is 0 for a title,
    // but a text keeps the indent that shows its level.
    if (value == Own)
        return KTextParaBase::GetPropA(id, inherited, isDefault);
    // A fixed value is neither inherited nor a default, and either pointer may be null.
    for (int *flag : { inherited, isDefault }) {
        if (flag)
            *flag = 0;
    }
    return value;
}

bool OutlineTextStreamProxy::isTitleAt(int position) const
{
    const KVynObjUnit *unit = static_cast<KVynOutlineTextStream *>(text())->locateUnit(position);
    // An outline without units has a single empty line, which is shown as a title.
    return !unit || unit->isTitle;
}

KTextFontBase *OutlineTextStreamProxy::createFont(int position) const
{
    auto *font = zbase::KComObject<KVynOutLineRenderTextFont>::create();
    font->setTitle(isTitleAt(position));
    return font;
}

KTextParaBase *OutlineTextStreamProxy::createPara(int position) const
{
    auto *format = zbase::KComObject<KVynOutLineRenderTextPara>::create();
    format->setTitle(isTitleAt(position));
    return format;
}
