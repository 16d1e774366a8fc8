/*
 * Reads and writes paragraph properties kept in a property bag as packed integers or object
 * pointers, and converts them to points, line counts and factors. Reads go through GetPropA to
 * resolve, while writes reach the bag through SetPropA, so the typed accessors are mostly unit
 * conversion around these two. Bullet setters also raise a matching "own" flag beside the value.
 * Objects come from _TxCreateTextPara, which hands over the bag, font table and style list that
 * later lookups depend on.
 */
#include "core/text/text_format.h"

#include "core/base/com_object.h"
#include "core/base/strings.h"
#include "core/drawing/dl_values.h"
#include "core/text/font_table.h"
#include "core/text/text_styles.h"
#include "core/text/tx_data.h"

#include <cmath>

KTextParaBase::KTextParaBase()
{
    m_bag = zav::KPropertyBagRef(getDefaultParaPropTable());
}

HRESULT KTextParaBase::Clone(KTextParaBase **out)
{
    return _TxCreateTextPara(m_bag.get(), m_styles, m_fontTable, out);
}

ZVALUE KTextParaBase::GetPropA(uint32_t id, int *inherited, int *isDefault)
{
    return resolve(id, inherited, isDefault);
}

HRESULT KTextParaBase::SetPropA(uint32_t id, ZVALUE value, int)
{
    return m_bag.set(id, value);
}

// Asks the styles alone and passes over what the paragraph sets itself. The value from the empty
// bag is put in first, so the result is defined even if no style supplies one.
ZVALUE KTextParaBase::GetStyleProp(uint32_t id, int *missing)
{
    ZVALUE value = emptyParaBag().value(id);
    int none = 0;
    __TxGetTextStyleProp(m_styles, id, value, none, 0);
    if (missing)
        *missing = none;
    return value;
}

// Drops the information whether the value was inherited; a caller that needs it has to use
// GetPropA, as GetNoLineNumber does.
HRESULT KTextParaBase::getInt(uint32_t id, int *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = int(GetPropA(id, nullptr, nullptr));
    return S_OK;
}

#define TX_PARA_INT(Name, id)                                                                                          \
    HRESULT KTextParaBase::Get##Name(int *value) { return getInt(id, value); }                                         \
    HRESULT KTextParaBase::Set##Name(int value) { return SetPropA(id, value, 1); }
TX_PARA_INT(Alignment, Pap::Alignment)
TX_PARA_INT(TextAlign, Pap::BaselineAlign)
TX_PARA_INT(Outline, Pap::Level)
TX_PARA_INT(HangingPunctuation, Pap::HangingPunctuation)
TX_PARA_INT(FarEastLineBreakControl, Pap::Kinsoku)
TX_PARA_INT(WordWrap, Pap::BreakInWord)

int KTextParaBase::GetListType(int *inherited)
{
    return int(GetPropA(Pap::ListType, inherited, nullptr));
}

HRESULT KTextParaBase::GetListType(int *type, void *)
{
    return getInt(Pap::ListType, type);
}

HRESULT KTextParaBase::SetListType(int type)
{
    return SetPropA(Pap::ListType, type, 1);
}

HRESULT KTextParaBase::GetVisible(int *on)
{
    const HRESULT hr = getInt(Pap::ListType, on);
    if (SUCCEEDED(hr))
        *on = *on != TxNoList;
    return hr;
}

// Compares on and off only, so switching on a paragraph that already has a number or picture list
// returns S_FALSE and keeps that type. Only a real change from off to on makes it a bullet list.
HRESULT KTextParaBase::SetVisible(int on)
{
    int visible = 0;
    GetVisible(&visible);
    return !on == !visible ? S_FALSE : SetListType(on ? TxBulletList : TxNoList);
}

HRESULT KTextParaBase::GetBulletChar(int *character)
{
    return getInt(Pap::BulletChar, character);
}

HRESULT KTextParaBase::SetBulletChar(int character)
{
    SetPropA(Pap::OwnBulletChar, 1, 1);
    return SetPropA(Pap::BulletChar, character, 1);
}

// Gives a name only for a font of the bullet's own that the font table knows. Otherwise the result
// is S_FALSE with a null name, so test for S_OK rather than SUCCEEDED. The caller frees the string
// with SysFreeString.
HRESULT KTextParaBase::GetBulletFont(BSTR *name)
{
    if (!name)
        return E_INVALIDARG;
    *name = nullptr;
    const auto *holder = reinterpret_cast<drawing::DlTextBulletFont *>(GetPropA(Pap::BulletFont, nullptr, nullptr));
    TxFontFamilyName family;
    if (!holder || !holder->hasInner() || holder->inner().kind() != drawing::TextBulletFont::Own || !m_fontTable
        || FAILED(m_fontTable->GetAt(holder->inner().fontID(), &family)))
        return S_FALSE;
    *name = SysAllocString(family.faceName);
    return S_OK;
}

HRESULT KTextParaBase::SetBulletFont(const WCHAR *name, int)
{
    if (!name || !m_fontTable)
        return E_INVALIDARG;
    int id = 0;
    // A scheme name already yields its id here; any other name must enter the font table to get
    // one, since the property holds an id and not the name.
    if (FAILED(__TxParseSchemeName(QString::fromUtf16(name), &id))) {
        const HRESULT hr = m_fontTable->Add(TxFontFamilyName(QString::fromUtf16(name)), &id);
        if (FAILED(hr))
            return hr;
    }
    auto holder = zbase::adoptPtr(drawing::DlTextBulletFont::NewInstance(drawing::TextBulletFont(id)));
    SetPropA(Pap::OwnBulletFont, 1, 1);
    return SetPropA(Pap::BulletFont, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(holder.get())), 1);
}

HRESULT KTextParaBase::GetBulletColor(ZVALUE *holder)
{
    if (!holder)
        return E_INVALIDARG;
    *holder = GetPropA(Pap::BulletColor, nullptr, nullptr);
    return S_OK;
}

HRESULT KTextParaBase::SetBulletColor(ZVALUE holder)
{
    SetPropA(Pap::OwnBulletColor, 1, 1);
    return SetPropA(Pap::BulletColor, holder, 1);
}

HRESULT KTextParaBase::GetBulletPercent(float *factor)
{
    if (!factor)
        return E_INVALIDARG;
    // Stored in hundredths, so 75 gives 0.75. A stored 0 counts as no size given and reads as 1.0,
    // the full size.
    const int stored = int(GetPropA(Pap::BulletSize, nullptr, nullptr));
    *factor = stored ? float(stored / 100.0) : 1.0f;
    return S_OK;
}

HRESULT KTextParaBase::SetBulletPercent(float factor)
{
    SetPropA(Pap::OwnBulletSize, 1, 1);
    return SetPropA(Pap::BulletSize, qRound(double(factor) * 100), 1);
}

// The paragraph's own list id wins if it is set here and not negative. Otherwise a number or
// picture list takes its level as the number, provided one of the styles has a list, and flag
// becomes 1. In the remaining cases the number is -1 and flag 0.
HRESULT KTextParaBase::GetNoLineNumber(int *number, int *flag)
{
    int inherited = 0;
    int own = int(GetPropA(Pap::ListId, &inherited, nullptr));
    int fromStyle = 0;
    if (inherited || own < 0) {
        const int type = GetListType(nullptr);
        own = -1;
        if (type == TxNumberList || type == TxPictureList) {
            for (zav::KStyle *style : qAsConst(m_styles)) {
                if (style->list()) {
                    getInt(Pap::Level, &own);
                    fromStyle = 1;
                    break;
                }
            }
        }
    }
    if (number)
        *number = own;
    if (flag)
        *flag = fromStyle;
    return S_OK;
}

HRESULT KTextParaBase::SetNoLineNumber(int number, int)
{
    return SetPropA(Pap::ListId, number, 1);
}

// The packed integer holds either twips, 20 to a point, or hundredths of a line. So 360 twips read
// as 18 points, and 150 hundredths as 1.5 lines with inLines set to 1. Either pointer may be null.
HRESULT KTextParaBase::GetLineSpacing(float *amount, int *inLines)
{
    const int packed = int(GetPropA(Pap::LineSpacing, nullptr, nullptr));
    const bool twips = TxLineSpacing::isTwips(packed);
    if (amount)
        *amount = float(TxLineSpacing::amount(packed) / (twips ? 20.0 : 100.0));
    if (inLines)
        *inLines = !twips;
    return S_OK;
}

HRESULT KTextParaBase::SetLineSpacing(float amount, int inLines)
{
    return SetPropA(Pap::LineSpacing,
        inLines ? TxLineSpacing::lines(qRound(double(amount) * 100)) : TxLineSpacing::twips(qRound(double(amount) * 20)),
        1);
}

HRESULT KTextParaBase::getSpace(uint32_t id, float *amount, int *inLines)
{
    const int packed = int(GetPropA(id, nullptr, nullptr));
    const bool twips = TxParaSpace::isTwips(packed);
    if (amount)
        *amount = float(TxParaSpace::amount(packed) / (twips ? 20.0 : 100.0));
    if (inLines)
        *inLines = !twips;
    return S_OK;
}

// Inverse of getSpace: 6 points become 120 twips, half a line becomes 50. Rounding matters because
// a float such as 0.29 times 100 falls just below 29 and would be cut to 28.
static int packedSpace(float amount, int inLines)
{
    return inLines ? TxParaSpace::lines(qRound(double(amount) * 100)) : TxParaSpace::twips(qRound(double(amount) * 20));
}

HRESULT KTextParaBase::GetSpaceBefore(float *amount, int *inLines)
{
    return getSpace(Pap::SpaceBefore, amount, inLines);
}

HRESULT KTextParaBase::SetSpaceBefore(float amount, int inLines)
{
    return SetPropA(Pap::SpaceBefore, packedSpace(amount, inLines), 1);
}

HRESULT KTextParaBase::GetSpaceAfter(float *amount, int *inLines)
{
    return getSpace(Pap::SpaceAfter, amount, inLines);
}

HRESULT KTextParaBase::SetSpaceAfter(float amount, int inLines)
{
    return SetPropA(Pap::SpaceAfter, packedSpace(amount, inLines), 1);
}

HRESULT KTextParaBase::SetLeftIndent(float points)
{
    // The first line moves along: it is stored relative to the left indent.
    return SetPropA(Pap::LeftIndent, TxIndent::twips(qRound(double(points) * 20)), 1);
}

// Takes the indent from the same edge as the left indent but stores the difference. With a left
// indent of 36 points, 18 points give 360 - 720 = -360 twips, a hanging line. Set the left indent
// first, because a later change to it moves this line too.
HRESULT KTextParaBase::SetFirstLineIndent(float points)
{
    return SetPropA(Pap::FirstIndent, TxIndent::twips(qRound(double(points) * 20) - TxIndent::amount(GetCoreLeftIndent())), 1);
}

int KTextParaBase::GetCoreLeftIndent()
{
    return int(GetPropA(Pap::LeftIndent, nullptr, nullptr));
}

// Adds the two back together, in twips: 720 and -360 give 360.
int KTextParaBase::GetCoreFirstLineIndent()
{
    return TxIndent::amount(GetCoreLeftIndent()) + TxIndent::amount(int(GetPropA(Pap::FirstIndent, nullptr, nullptr)));
}

// The ids are gathered before anything is cleared, so the list doesn't depend on properties that
// are vanishing.
HRESULT KTextParaBase::ClearAll()
{
    QList<uint32_t> ids;
    GetSelfProps(ids);
    return ClearProps(ids);
}

HRESULT _TxCreateTextPara(zav::KPropertyBag *bag, const QList<zav::KStyle *> &styles, IKFontTable *table,
    KTextParaBase **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *para = zbase::KComObject<KTextParaBase>::create();
    // Without a bag the new object keeps the default one from its constructor.
    if (bag)
        para->SetProperty(bag);
    para->SetFontTable(table);
    para->SetStyleList(styles);
    *out = para;
    return S_OK;
}

// --------------------------------------------------------------------------------------------------------- indents

int _TxGetFirstIndentByFontSize(double points, int numbered, int wide)
{
    constexpr int Step = 45;
    const double room = points * 20 * (wide ? 2.5 : numbered ? 1.8 : 1.25);
    return int(std::ceil(room / Step)) * Step;
}
