/*
 * Lets scripts read and change the bullets and numbers before paragraphs, with one template for
 * two interfaces. Getters visit the paragraphs of m_text and boil their values down to one answer.
 * Most setters pass a function for one paragraph to edit, which runs it under a named step. The
 * kind of list, the indents and the reference to a numbering depend on each other, so setType,
 * setNumbering and Picture change them together and in a fixed order. The font objects derive from
 * the fonts of text and replace the members where bullets hold values of their own.
 */
#include "vyn/automation/text/bullets.h"

#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/shape_tree.h"
#include "core/markup/dml_names.h"
#include "core/runtime/texts.h"
#include "core/text/font_table.h"
#include "core/text/list_format.h"
#include "vyn/api/framework/tri_state.h"
#include "vyn/automation/shapes/formats/color_format.h"
#include "vyn/automation/shapes/formats/fill_format.h"
#include "vyn/automation/text/common_values.h"

#include <algorithm>

using namespace drawing;
using namespace oldapi;
using zbase::tv_stdptr;

constexpr const char *ApiName = "KApiTextParagraphFormat"; // Bullets belong to it in the names of steps.
constexpr int UsualBullet = 0x2022;

// Has to run before other members, which work on m_text. A null parent is allowed and leaves the
// object without an application.
template <class I> void KApiTextBulletFormat<I>::init(IKCoreObject *parent, const TextTarget &text)
{
    m_text = text;
    this->_Create(parent ? parent->GetApplication() : nullptr, parent);
}

static const NamedText kStep { "Bullets and Numbering" };

// The function gets one paragraph and the piece it lies in. It is held by reference, so it is good
// only during this call. The value plays no part in the change itself; it goes along to
// changeText, as the caller gave it and before any clamping.
template <class I>
template <class Value, class Edit>
HRESULT KApiTextBulletFormat<I>::edit(const char *method, const Value &value, Edit &&edit)
{
    return changeText(
        m_text, this, { ApiName, method, kStep.text() }, [&] { return m_text.changeParas(edit); }, value);
}

/// What the texts have in common, each read by itself. S_FALSE: they differ from each other.
template <class T, class Read> static HRESULT sameInAll(const TextTarget &text, T *result, Read &&read)
{
    if (!result)
        return E_INVALIDARG;
    // Stays the answer if the text has no pieces.
    HRESULT hr = E_FAIL;
    bool first = true;
    for (const TextPiece &piece : text.pieces()) {
        T own {};
        hr = read(TextTarget(piece.range()), &own);
        // A failure wins over a difference. With pieces that read 5, 5 and 7, the third ends the
        // loop with S_FALSE and the result still holds 5, so callers replace it with their own
        // sign for "differs".
        if (FAILED(hr) || (!first && own != *result))
            return FAILED(hr) ? hr : S_FALSE;
        *result = own;
        first = false;
    }
    return hr;
}

#define MEMBER template <class I> HRESULT KApiTextBulletFormat<I>

// ---- Kinds of bullets ----

static HRESULT setType(KTextParaBase *para, const TextPiece &where, int type)
{
    // Only a paragraph that had no list gets new indents; going from characters to numbers keeps
    // those it has. The old kind is still needed here and in the next step, which is why
    // SetListType comes last.
    if (type != TxNoList && !paraProperty(para, Pap::ListType))
        txHang(para, where, type == TxNumberList, false);
    // Gives up the reference to the numbering. numberingOf takes a negative number as "no
    // numbering of its own".
    if (type != TxNumberList && paraProperty(para, Pap::ListType) == TxNumberList)
        para->SetNoLineNumber(-1, 0);
    // A list of characters needs one to show. One that is already there is kept.
    if (type == TxBulletList && !paraProperty(para, Pap::BulletChar))
        para->SetBulletChar(UsualBullet);
    return para->SetListType(type);
}

MEMBER::get_Visible(TriState *result)
{
    if (!result)
        return E_INVALIDARG;
    // S_FALSE means "found one" here and ends the reading, so one bullet among ten paragraphs is
    // enough. Unlike its neighbours this getter has no answer for "differs".
    const HRESULT hr = m_text.readParas(
        [](KTextParaBase *para, const TextPiece &) { return paraProperty(para, Pap::ListType) ? S_FALSE : S_OK; });
    *result = triState(hr == S_FALSE);
    return FAILED(hr) ? hr : S_OK;
}

MEMBER::put_Visible(TriState value)
{
    TriState now {};
    const HRESULT hr = get_Visible(&now);
    // If one paragraph shows a bullet already, switching on ends here without a step, and the
    // kinds of lists stay as they are.
    if (FAILED(hr) || (isOn(value) && now))
        return hr;
    TxListFormat list;
    list.type = isOn(value) ? TxNumberList : TxNoList;
    // txSetList takes the whole text at once, so this goes to changeText directly and not through
    // edit, which works by paragraph.
    return changeText(
        m_text, this, { ApiName, "put_Visible", kStep.text() }, [&] { return txSetList(m_text, list); }, value);
}

MEMBER::get_Type(int32_t *result)
{
    return commonOfParas(m_text, result, [](KTextParaBase *para) { return paraProperty(para, Pap::ListType); });
}

MEMBER::put_Type(int32_t value)
{
    // Numbers out of range switch the list off instead of failing: 3 stays a picture, while 4 and
    // -2 become TxNoList.
    const int type = value > TxNoList && value <= TxPictureList ? value : int(TxNoList);
    return edit("put_Type", value, [=](KTextParaBase *para, const TextPiece &where) { return setType(para, where, type); });
}

MEMBER::get_Character(int32_t *result)
{
    // There are two levels. Paragraphs that differ within one piece make that piece answer 0, and
    // pieces that differ from each other make the whole answer MixedCode. Characters 0x2022 and
    // 0x25AA in one piece give 0; in two pieces they give -2.
    const HRESULT hr = sameInAll(m_text, result, [](const TextTarget &text, int32_t *own) {
        return commonOfParas(text, own, [](KTextParaBase *para) { return paraProperty(para, Pap::BulletChar); }, 0);
    });
    if (hr == S_FALSE)
        *result = MixedCode;
    // S_FALSE is 1 and failures are negative, so the smaller of the two turns "differs" into S_OK
    // and lets failures pass.
    return std::min<HRESULT>(hr, S_OK);
}

MEMBER::put_Character(int32_t value)
{
    // The character has to fit one UTF-16 unit; those that need a surrogate pair are refused.
    if (value <= 0 || value > 0xFFFF)
        return E_INVALIDARG;
    return edit("put_Character", value, [=](KTextParaBase *para, const TextPiece &where) {
        // A character of its own is only kept with the kind of list. Who showed "bullets" before has numbers now.
        const int type = paraProperty(para, Pap::ListType);
        // Goes before SetBulletChar, as setType may put in the usual bullet and drops the
        // reference to a numbering. Paragraphs without a list or with a picture keep their kind.
        if (type == TxBulletList || type == TxNumberList)
            setType(para, where, TxBulletList);
        // This result is the answer for the paragraph; the indents that follow don't change it.
        const HRESULT hr = para->SetBulletChar(value);
        txHang(para, where, false, false);
        return hr;
    });
}

MEMBER::get_RelativeSize(float *result)
{
    return commonOfParas(m_text, result, [](KTextParaBase *para) {
        // Starts at the size of the text, which is the answer if the call writes nothing.
        float size = 1;
        para->GetBulletPercent(&size);
        return size;
    });
}

MEMBER::put_RelativeSize(float value)
{
    constexpr float Least = 0.25f, Most = 4; // as files hold it
    // Comparisons with NaN are false, so the bounds below couldn't catch it.
    if (std::isnan(value))
        return E_INVALIDARG;
    // Sizes beyond the limits are moved to them and not refused: 0.1 becomes 0.25 and 9 becomes 4.
    return edit("put_RelativeSize", value,
        [=](KTextParaBase *para, const TextPiece &) { return para->SetBulletPercent(qBound(Least, value, Most)); });
}

// ---- Colour and font ----

/// The value behind a holder property; one that says nothing without a holder.
template <class Holder> static auto valueOf(KTextParaBase *para, uint32_t property)
{
    // The property is a pointer in the guise of a number. The value is copied out of the holder,
    // so callers have nothing to release.
    const auto *holder = reinterpret_cast<const Holder *>(para->GetPropA(property, nullptr, nullptr));
    return holder ? holder->inner() : std::decay_t<decltype(holder->inner())>();
}

template <class Holder, class Value> static HRESULT setValue(KTextParaBase *para, uint32_t property, const Value &value)
{
    // The smart pointer owns the new holder until this function ends; the property is handed the
    // bare pointer as a number.
    const auto holder = zbase::adoptPtr(Holder::NewInstance(value));
    return para->SetPropA(property, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(holder.get())), 1);
}

MEMBER::get_UseTextColor(TriState *result)
{
    // Bullets follow the text as long as they have no colour of their own.
    return commonOfParas(m_text, result,
        [](KTextParaBase *para) { return triState(!bulletColorOf(para).hasBuClr()); });
}

MEMBER::put_UseTextColor(TriState value)
{
    // Switching this off needs some colour to be the bullet's own, and that is black, whatever the
    // bullet looked like before.
    return edit("put_UseTextColor", value, [=](KTextParaBase *para, const TextPiece &) {
        return setBulletColor(
            para, isOn(value) ? TextBulletColor::followText() : TextBulletColor(Color::fromRgb(0)));
    });
}

MEMBER::get_UseTextFont(TriState *result)
{
    // A paragraph without the property is judged by the kind of a default TextBulletFont, see
    // valueOf.
    return commonOfParas(m_text, result, [](KTextParaBase *para) {
        return triState(valueOf<DlTextBulletFont>(para, Pap::BulletFont).kind() != TextBulletFont::Own);
    });
}

MEMBER::put_UseTextFont(TriState value)
{
    // The flag and the font are written together so that they agree. Switched off, a bullet in a
    // title gets the flag 1 and the theme font 0x10001, one in other text 0x20001. Switched on,
    // the flag is 0 and the font says that it follows the text.
    return edit("put_UseTextFont", value, [=](KTextParaBase *para, const TextPiece &where) {
        constexpr int FirstThemeFont = 0x10001, SecondThemeFont = 0x20001;
        const int kind = where.stream()->GetTextHeader();
        const bool isTitle = kind == TextTypeTitle || kind == TextTypeCenterTitle, follows = isOn(value);
        para->SetPropA(Pap::OwnBulletFont, !follows, 1);
        return setValue<DlTextBulletFont>(para, Pap::BulletFont,
            follows ? TextBulletFont::followText() : TextBulletFont(isTitle ? FirstThemeFont : SecondThemeFont));
    });
}

namespace {

// Bullet fonts inherit the members of text fonts, which would read or format the text behind the
// bullets. Those listed with this macro refuse both ways and leave the result untouched.
#define NO_PROPERTY(Type, Name)                                                                                        \
    HRESULT get_##Name(Type *) override { return E_NOTIMPL; }                                                          \
    HRESULT put_##Name(Type) override { return E_NOTIMPL; }
// For members that hand out an object and have no setter.
#define NO_GETTER(Type, Name)                                                                                          \
    HRESULT get_##Name(Type *) override { return E_NOTIMPL; }

/// Like all that bullets answer, their colour knows -2 for "differs".
class KVBulletFontColorFormat : public KVynColorFormat {
public:
    HRESULT get_RGB(int32_t *result) override
    {
        // The base class tells a difference by S_FALSE. The number is replaced and S_FALSE is
        // still passed on.
        const HRESULT hr = KVynColorFormat::get_RGB(result);
        if (hr == S_FALSE)
            *result = MixedCode;
        return hr;
    }
    HRESULT get_MixedRGB(int32_t *) override { return E_NOTIMPL; }
    HRESULT get__Name(BSTR *) override { return E_NOTIMPL; }
};

/// The bullets' own font name, size and colour. In everything else bullets look like the text behind them, so setting
/// that formats the text.
template <class Font> class KVBulletFont : public Font {
public:
    // Setters that are inherited name their step by m_step, so that bold set through a bullet's
    // font counts as "Bullets and Numbering", too.
    KVBulletFont() { this->m_step = kStep.text(); }

    HRESULT get_Name(BSTR *result) override
    {
        QString name;
        if (!result)
            return E_INVALIDARG;
        // A line break stands for "differs", as an empty name is already taken by paragraphs
        // without a bullet font. If all names are empty, the font of the text answers. "Arial"
        // beside an empty name gives the line break, and so a null string with S_OK.
        const HRESULT hr = commonOfParas(
            this->m_text, &name,
            [](KTextParaBase *para) {
                zbase::tv_bstr own;
                para->GetBulletFont(own.put());
                return own.toQString();
            },
            QStringLiteral("\n"));
        if (FAILED(hr) || name.isEmpty())
            return FAILED(hr) ? hr : Font::get_Name(result);
        *result = name == QLatin1String("\n") ? nullptr : bstrFrom(name);
        return S_OK;
    }
    HRESULT put_Name(BSTR value) override
    {
        // The length of a null BSTR is 0, so null and empty names are both refused before a step
        // begins.
        if (!SysStringLen(value))
            return E_INVALIDARG;
        return changeText(
            this->m_text, this, { "KApiTextBulletFont", "put_Name", this->m_step },
            [&] {
                return this->m_text.changeParas(
                    [=](KTextParaBase *para, const TextPiece &) { return para->SetBulletFont(value, 0); });
            },
            value);
    }
    /// That of the first bullet.
    HRESULT get_Size(float *result) override
    {
        if (!result)
            return E_INVALIDARG;
        // S_FALSE ends the reading after one paragraph. The size of text is in twips, 20 to a
        // point: 360 twips are 18 points, and a bullet of 0.5 answers 9.
        const HRESULT hr = this->m_text.readParas([&](KTextParaBase *para, const TextPiece &) {
            int size = 0;
            float percent = 1;
            this->m_text.first().font()->GetSize(&size);
            para->GetBulletPercent(&percent);
            *result = size / TwipsPerPoint * percent;
            return S_FALSE;
        });
        return std::min<HRESULT>(hr, S_OK);
    }
};

class KVBulletFont1 : public KVBulletFont<KVFont> {
public:
    NO_PROPERTY(TriState, AutoRotateNumbers)
    HRESULT get_Color(vynoldapi::ColorFormat **result) override
    {
        if (!result)
            return E_INVALIDARG;
        auto *color = zbase::KComObject<KVBulletFontColorFormat>::create();
        // The target is the bullets' and not the text's, so a colour set through this object
        // leaves the letters alone. The caller gets the object with its reference.
        color->init(this, formatTargetOfBullets(m_text));
        *result = color;
        return S_OK;
    }
};

class KVBulletFont2 : public KVBulletFont<KVFont2> {
public:
    NO_PROPERTY(int32_t, Strike)
    NO_PROPERTY(TriState, StrikeThrough)
    NO_PROPERTY(TriState, DoubleStrikeThrough)
    NO_PROPERTY(int32_t, Caps)
    NO_PROPERTY(TriState, Allcaps)
    NO_PROPERTY(TriState, Smallcaps)
    NO_PROPERTY(TriState, AutorotateNumbers)
    NO_PROPERTY(TriState, Equalize)
    NO_PROPERTY(float, Kerning)
    NO_PROPERTY(float, Spacing)
    NO_PROPERTY(int32_t, UnderlineStyle)
    NO_PROPERTY(int32_t, SoftEdgeFormat)
    NO_PROPERTY(int32_t, WordArtformat)
    NO_GETTER(ZavLineFormat *, Line)
    NO_GETTER(ZavGlowFormat *, Glow)
    NO_GETTER(ZavReflectionFormat *, Reflection)
    NO_GETTER(ZavShadowFormat *, ShadowFormat)
    NO_GETTER(ZavColorFormat *, Highlight)
    NO_GETTER(ZavColorFormat *, UnderlineColor)
    HRESULT get_Fill(ZavFillFormat **result) override
    {
        // Of the formats that are objects only the fill is offered here, and it works on the
        // bullets.
        return createFormat<KVynFillFormat>(this, formatTargetOfBullets(m_text), result);
    }
};

}

HRESULT KVBulletFormat::get_Font(vynoldapi::Font **result)
{
    return createTextObject<KVBulletFont1>(this, m_text, result);
}

HRESULT KVBulletFormat2::get_Font(ZavFont2 **result)
{
    return createTextObject<KVBulletFont2>(this, m_text, result);
}

// ---- Numbers and pictures ----

struct Numbering {
    // These defaults stand for a paragraph without numbers: a style that is no real one, and a
    // count from 1. Setters know by the negative style that they have to choose one.
    int style = MixedCode, start = 1;
    friend bool operator==(const Numbering &a, const Numbering &b) { return a.style == b.style && a.start == b.start; }
};

static Numbering numberingOf(KTextParaBase *para, const TextPiece &where)
{
    int number = -1, flag = 0;
    Numbering found;
    if (paraProperty(para, Pap::ListType) != TxNumberList)
        return found;
    para->GetNoLineNumber(&number, &flag);
    // A numbered paragraph may have no numbering of its own. It then answers the style of a
    // default list entry and starts at 1; otherwise GetAutonum fills in both.
    found.style = TxListEntry().style;
    if (number >= 0)
        where.stream()->GetAutonum(number, flag, where.start(), &found.style, &found.start, 2);
    return found;
}

static HRESULT setNumbering(KTextParaBase *para, const TextPiece &where, const Numbering &wanted)
{
    // SetAutonum belongs to KTextStreamBase. Another kind of stream can't be numbered, and the
    // paragraph fails.
    auto *stream = dynamic_cast<KTextStreamBase *>(where.stream());
    int number = -1, isOfLevel = 0;
    txHang(para, where, true, txIsWideNumbering(wanted.style));
    const HRESULT hr =
        stream ? stream->SetAutonum(where.start(), wanted.style, wanted.start, 1, 0, &number, &isOfLevel) : E_FAIL;
    // If the stream reports the numbering as one of the level, the paragraph gets neither the kind
    // nor a number here.
    if (FAILED(hr) || isOfLevel)
        return hr;
    para->SetListType(TxNumberList);
    return para->SetNoLineNumber(number, 0);
}

MEMBER::get_Style(int32_t *result)
{
    // commonOfParas hands on the paragraph alone, but numberingOf needs its place as well, hence
    // the longer way. MixedCode has two meanings in the answer: styles differ, or there are no
    // numbers.
    return commonTextValue(result, int32_t(MixedCode), [&](auto &&visit) {
        return m_text.readParas(
            [&](KTextParaBase *para, const TextPiece &where) { return visit(numberingOf(para, where).style); });
    });
}

MEMBER::put_Style(int32_t value)
{
    // Only codes in the table of known numberings are taken; anything else fails before a step
    // begins.
    if (std::none_of(std::begin(dml::kNumberings), std::end(dml::kNumberings), [value](const auto &known) { return known.code == value; }))
        return E_INVALIDARG;
    return edit("put_Style", value, [=](KTextParaBase *para, const TextPiece &where) {
        // The start is kept: a list that counts from 5 goes on from 5 in the new style. Paragraphs
        // without numbers begin at 1 and become numbered.
        return setNumbering(para, where, { value, numberingOf(para, where).start });
    });
}

/// Texts whose numbers differ have none in common.
static HRESULT differ(int32_t *number)
{
    *number = 0;
    return E_FAIL;
}

MEMBER::get_StartValue(int32_t *result)
{
    // Differences within one piece answer MixedCode with S_OK; differences between pieces answer 0
    // with E_FAIL. Paragraphs without numbers count as starting at 1.
    const HRESULT hr = sameInAll(m_text, result, [](const TextTarget &text, int32_t *own) {
        return commonTextValue(own, int32_t(MixedCode), [&](auto &&visit) {
            return text.readParas(
                [&](KTextParaBase *para, const TextPiece &where) { return visit(numberingOf(para, where).start); });
        });
    });
    return hr == S_FALSE ? differ(result) : hr;
}

MEMBER::put_StartValue(int32_t value)
{
    constexpr int Most = 32767; // as files hold it
    if (value < 0 || value > Most)
        return E_INVALIDARG;
    return edit("put_StartValue", value, [=](KTextParaBase *para, const TextPiece &where) {
        // A paragraph without numbers has a negative style and gets the default one. Setting 3 on
        // a plain paragraph thus makes it a list that starts at 3.
        const int style = numberingOf(para, where).style;
        return setNumbering(para, where, { style < 0 ? TxListEntry().style : style, value });
    });
}

MEMBER::get_Number(int32_t *result)
{
    // Asks once for each piece, at its start. Further paragraphs in the piece have no say, though
    // their numbers go on counting.
    const HRESULT hr = sameInAll(m_text, result, [](const TextTarget &text, int32_t *own) {
        *own = text.stream()->GetRenderNumber(text.start());
        return S_OK;
    });
    return hr == S_FALSE ? differ(result) : hr;
}

MEMBER::Picture(BSTR fileName)
{
    constexpr int FileOfThisComputer = 1;
    tv_stdptr<IKDrawingDataMgr> data;
    tv_stdptr<IKBlipAtom> picture;
    // The shape is reached through the first piece, so the text has to exist still.
    if (!m_text.isAlive())
        return E_FAIL;
    AbstractShape *shape = m_text.first().shape();
    ShapeTree *tree = shape ? shape->shapeTree() : nullptr;
    if (tree)
        tree->GetDrawingDataMgr(data.put());
    // The picture is loaded before the step begins. A file that can't be read therefore fails
    // without touching a paragraph.
    const HRESULT hr = data && data->pictureStore()
        ? data->pictureStore()->createFromFile(FileOfThisComputer, bstrToQString(fileName), picture.put())
        : E_FAIL;
    if (FAILED(hr))
        return hr;
    return edit("Picture", fileName, [&](KTextParaBase *para, const TextPiece &where) -> HRESULT {
        auto *stream = dynamic_cast<KTextStreamBase *>(where.stream());
        IKPicBulletMgr *pictures = where.stream()->GetPicBulletMgr();
        int index = -1, number = -1;
        // The picture is added to the manager of the paragraph's own stream, and the index is the
        // one this manager gives. It means nothing in another stream.
        if (!stream || !pictures || FAILED(pictures->AddBlip(picture.get(), &index)))
            return E_FAIL;
        txHang(para, where, false, false);
        // A paragraph of a style has no place in the text, so its picture is set by level. Others
        // are set by their start and refer to the number they get, if there is one.
        if (para->IsPapStyle())
            stream->SetImageHandle(paraProperty(para, Pap::Level), index, &number);
        else if (SUCCEEDED(stream->SetImagenum(where.start(), -1, index, &number)) && number >= 0)
            para->SetNoLineNumber(number, 0);
        return para->SetListType(TxPictureList);
    });
}

// The members are defined in this file and not in the header, so other files can link only the two
// interfaces instantiated here.
template class KApiTextBulletFormat<vynoldapi::BulletFormat>;
template class KApiTextBulletFormat<ZavBulletFormat2>;

HRESULT CreateBulletFormat(IKCoreObject *parent, const TextTarget &text, vynoldapi::BulletFormat **out)
{
    return createTextObject<KVBulletFormat>(parent, text, out);
}

HRESULT CreateBulletFormat(IKCoreObject *parent, const TextTarget &text, ZavBulletFormat2 **out)
{
    return createTextObject<KVBulletFormat2>(parent, text, out);
}
