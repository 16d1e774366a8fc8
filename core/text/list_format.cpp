/*
 * Sets and reads the bullets and numbers of paragraphs, the indents that make room for them, and
 * their levels. txSetList goes piece by piece: setList settles the kind of list first, then font,
 * size and colour, and moves the indents last, through txHang or txUnhang. countingOn stands
 * around each of these edits; it notes the numbered points behind the piece beforehand and gives
 * them the new start afterwards. pointAt reads level and number afresh from the stream, so what it
 * returned before an edit must not be taken for the state after it.
 */
#include "core/text/list_format.h"

#include "core/base/strings.h"
#include "core/drawing/dl_values.h"
#include "core/runtime/texts.h"
#include "core/text/text_range.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"

#include <functional>
#include <list>
#include <vector>

using drawing::DlTextBulletColor;
using drawing::TextBulletColor;

bool txIsWideNumbering(int style)
{
    constexpr int RomanUpperPeriod = 7, ChineseWidePeriod = 38;
    return style == RomanUpperPeriod || style == ChineseWidePeriod;
}

// ------------------------------------------------------------------------------------------------------------- indents

namespace {

/// Where a paragraph stands, in twips.
struct Indents {
    int left, first;

    /// Whether text with a sign begins alike.
    bool standsAs(const Indents &style) const
    {
        // Without a first-line indent the text begins at left, which is compared with where the
        // style's first line begins: left 360 matches a style of 720 and -360.
        if (!first)
            return left == style.left + std::min(style.first, 0);
        // Else both pairs are equal, or both first lines go the same way and begin at the same
        // place: 540 and -180 matches 720 and -360, as both give 360.
        return (left == style.left && first == style.first)
            || ((first < 0) == (style.first < 0) && style.first && left + first == style.left + style.first);
    }
};

Indents indentsOf(KTextParaBase *para)
{
    const auto indent = [=](uint32_t id) { return TxIndent::amount(int(para->GetPropA(id, nullptr, nullptr))); };
    return { indent(Pap::LeftIndent), indent(Pap::FirstIndent) };
}

Indents indentsOfStyle(KTextParaBase *para)
{
    const auto indent = [=](uint32_t id) { return TxIndent::amount(int(para->GetStyleProp(id, nullptr))); };
    return { indent(Pap::LeftIndent), indent(Pap::FirstIndent) };
}

void setIndents(KTextParaBase *para, int left, int first)
{
    para->SetPropA(Pap::LeftIndent, TxIndent::twips(left), 1);
    para->SetPropA(Pap::FirstIndent, TxIndent::twips(first), 1);
}

}

static bool styleHasBullets(KTextParaBase *para)
{
    // For a style itself the answer is no, so that its own indents and bullet are never cleared in
    // favour of another's.
    return !para->IsPapStyle() && int(para->GetStyleProp(Pap::ListType, nullptr)) == TxBulletList;
}

void txHang(KTextParaBase *para, const TextPiece &where, bool numbered, bool wide)
{
    int size = TxDefaultFontSize;
    where.font()->GetSize(&size);
    txHang(para, size, numbered, wide);
}

/// Boxes, ticks and other signs than the style's may be wider than the room it leaves.
static bool hasSignOfStyle(KTextParaBase *para)
{
    return int(para->GetPropA(Pap::BulletChar, nullptr, nullptr)) == int(para->GetStyleProp(Pap::BulletChar, nullptr));
}

void txHang(KTextParaBase *para, int size, bool numbered, bool wide)
{
    const Indents own = indentsOf(para);
    if (!numbered && styleHasBullets(para) && hasSignOfStyle(para) && own.standsAs(indentsOfStyle(para))) {
        para->ClearProps({ Pap::LeftIndent, Pap::FirstIndent });
        return;
    }
    // A point has 20 twips, so a size of 360 is passed on as 18.
    const int room = _TxGetFirstIndentByFontSize(size / 20.0, numbered, wide);
    // The sign stays and the text moves: with a room of 360, 720 and -180 become 900 and -360, and
    // the sign is at 540 both times. A first line that was indented to the right loses that
    // indent.
    if (-own.first < room)
        setIndents(para, own.left + std::min(own.first, 0) + room, -room);
}

void txUnhang(KTextParaBase *para)
{
    const Indents own = indentsOf(para);
    // 720 and -360 become 360 and 0. A sign that stood left of zero brings the text to zero, not
    // beyond it.
    setIndents(para, std::max(0, own.left + std::min(own.first, 0)), 0);
}

// -------------------------------------------------------------------------------------------------------------- levels

bool txMayChangeLevels(const TextTarget &text, int by)
{
    return text.stored().readParas([by](KTextParaBase *para, const TextPiece &where) {
        int level = 0;
        para->GetOutline(&level);
        const int kind = where.stream()->GetTextHeader();
        const bool isTitle = kind == TextTypeTitle || kind == TextTypeCenterTitle;
        // Both ends are tested for the whole step: level 1 with by -2 gives -1 and is refused.
        return !isTitle && level + by >= 0 && level + by <= TxMaxLevel ? S_OK : S_FALSE;
    }) == S_OK;
}

HRESULT txChangeLevels(const TextTarget &text, int by)
{
    // Asked for the whole text before the first change, so that a refusal leaves no outline moved
    // by half.
    if (!txMayChangeLevels(text, by))
        return S_FALSE;
    // One for each piece, alive until the function returns and so around the whole change. A list
    // builds them in place and moves none when the next one is added, as a vector might.
    std::list<TxUserEdit> byUser;
    for (const TextPiece &piece : text.pieces())
        byUser.emplace_back(piece.stream());
    return text.changeParas([by](KTextParaBase *para, const TextPiece &) {
        int level = 0;
        para->GetOutline(&level);
        return para->SetOutline(level + by);
    });
}

const WCHAR *txLevelStepName(int by)
{
    // Static, so that they outlive the call that returns a pointer to their characters. A step of
    // 0 gets the name of a step down.
    static const NamedText more { "Increase Indent" };
    static const NamedText less { "Decrease Indent" };
    return (by > 0 ? more : less).characters();
}

// --------------------------------------------------------------------------------------------------------------- lists

/// Bullets that nobody chose: those of the style, else the usual ones.
static void setUsualBullet(KTextParaBase *para)
{
    constexpr int Dot = 0x2022;
    if (styleHasBullets(para)) {
        // Own values would hide the style's, so they are removed and not set to the same.
        para->ClearProps({ Pap::BulletChar, Pap::BulletFont, Pap::OwnBulletFont });
        return;
    }
    para->SetBulletChar(Dot);
    para->SetBulletFont(u"Arial", 0);
}

namespace {

struct Point {
    int start, level;
    std::optional<TxListEntry> numbers; ///< none: it has no number
};

}

static Point pointAt(KTextStreamBase *text, int paragraph)
{
    zbase::tv_stdptr<KTextParaBase> para;
    TxBeanGCPRange where;
    if (FAILED(text->GetCurTextPara(paragraph, para.put(), &where)))
        return {};
    Point point { where.start, 0, {} };
    para->GetOutline(&point.level);
    int number = -1, isOfLevel = 0;
    TxListEntry entry;
    // Each call needs what the one before it gave. The entry is kept only when all of them
    // succeed, so a half-filled one never counts as a number.
    if (para->GetListType(nullptr) == TxNumberList && SUCCEEDED(para->GetNoLineNumber(&number, &isOfLevel))
        && SUCCEEDED(text->GetAutonum(number, isOfLevel, where.start, &entry.style, &entry.start, 0)))
        point.numbers = entry;
    return point;
}

/// The points that count on from one, behind all that lies below it.
static std::vector<int> pointsBehind(KTextStreamBase *text, int paragraph)
{
    std::vector<int> points;
    const Point from = pointAt(text, paragraph);
    for (int i = paragraph + 1; from.numbers && i < text->GetParaCount(); ++i) {
        const Point next = pointAt(text, i);
        // Deeper points are passed over and don't end the count. Behind a point of level 0, levels
        // 1, 1, 0 with the same numbers give one start, that of the third.
        if (next.level < from.level || (next.level == from.level && !(next.numbers && *next.numbers == *from.numbers)))
            break;
        if (next.level == from.level)
            points.push_back(next.start);
    }
    return points;
}

/// Numbers below those that somebody chooses begin where they did.
static int firstNumber(const TextPiece &where, int level, int chosen)
{
    auto *text = dynamic_cast<KTextStreamBase *>(where.stream());
    // Without such a stream the level counts as equal, and the chosen number is used.
    const Point point = text ? pointAt(text, text->LocateParaGCP(where.start())) : Point { 0, level, {} };
    if (point.level == level)
        return chosen;
    // Choosing 5 for level 0 leaves a point of level 1 that starts at 3 with its 3; one without a
    // number gets 1.
    return point.numbers ? point.numbers->start : 1;
}

static HRESULT setList(KTextParaBase *para, const TextPiece &where, const TxListFormat &format)
{
    constexpr int ArabicPeriod = 3;
    const bool changesKind = format.type != TxListFormat::SameList;
    const int before = para->GetListType(nullptr), type = changesKind ? format.type : before;
    const bool on = type != TxNoList, numbers = type == TxNumberList;
    if (!changesKind) {
        if (!on)
            return S_FALSE;
    } else if (numbers) {
        int number = -1, isOfLevel = 0;
        auto *stream = dynamic_cast<KTextStreamBase *>(where.stream());
        const int style = format.sign < 0 ? ArabicPeriod : format.sign;
        // Comes before anything is set on the paragraph, so a failure returns with its kind of
        // list as it was.
        const HRESULT hr = stream ? stream->SetAutonum(where.start(), style, format.first, 1, 0, &number, &isOfLevel) : E_NOTIMPL;
        if (FAILED(hr))
            return hr;
        para->SetListType(TxNumberList);
        if (!isOfLevel)
            para->SetNoLineNumber(number, 0);
    } else if (on && format.sign <= 0) {
        // Who asks for bullets and has some keeps them.
        if (before != TxBulletList && before != TxPictureList) {
            para->SetListType(format.type);
            setUsualBullet(para);
        }
    } else {
        para->SetListType(format.type);
        if (on)
            para->SetBulletChar(format.sign);
    }
    // The font of bullets may show numbers as signs, and that of numbers the sign as a letter.
    if (on && !format.font.isEmpty())
        para->SetBulletFont(wstr(format.font), 0);
    else if (numbers && before != TxNumberList)
        para->SetBulletFont(u"+mj-lt", 0);
    else if (type == TxBulletList && before == TxNumberList && format.sign <= 0)
        para->ClearProps({ Pap::OwnBulletFont, Pap::BulletFont, Pap::OwnBulletChar, Pap::BulletChar });
    if (on && format.size)
        para->SetBulletPercent(*format.size);
    if (on && format.color) {
        const auto color = zbase::adoptPtr(DlTextBulletColor::NewInstance(*format.color));
        // Cast to IUnknown first, because reinterpret_cast alone would not adjust the address of
        // the object. txListOf reads the property back as that same type.
        para->SetBulletColor(reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(color.get())));
    }
    // Stands behind the choice of the sign, since txHang compares the paragraph's sign with the
    // style's. With SameList the indents stay, and so do those of a paragraph that had no list to
    // lose.
    if (on && changesKind)
        txHang(para, where, numbers, numbers && txIsWideNumbering(format.sign));
    else if (!on && before != TxNoList)
        txUnhang(para);
    return S_OK;
}

/// The points behind a piece that count on from its last one of that level go on doing so, whatever number that begins with now.
static HRESULT countingOn(const TextPiece &piece, int level, const std::function<HRESULT()> &edit)
{
    auto *text = dynamic_cast<KTextStreamBase *>(piece.stream());
    const int first = text ? text->LocateParaGCP(piece.start()) : 0;
    int last = text ? txLastParagraph(text, piece.visible()) : -1;
    // Deeper points at the end of the piece have counts of their own. If no other is left, or the
    // stream is of another kind (last is -1, first 0), the edit runs alone.
    while (last >= first && pointAt(text, last).level > level)
        --last;
    if (last < first)
        return edit();
    const std::optional<TxListEntry> before = pointAt(text, last).numbers;
    // Read before the edit, which changes the numbers that these points are recognised by. They
    // are kept as text positions, so the edit may change formats but not the length of the text.
    const std::vector<int> behind = pointsBehind(text, last);
    const HRESULT hr = edit();
    const std::optional<TxListEntry> now = pointAt(text, last).numbers;
    // Only a new start is handed on. Points behind the piece don't take over another style, nor
    // lose their numbers with it.
    if (FAILED(hr) || !now || !before || now->style != before->style || now->start == before->start)
        return hr;
    // If the first two of five points that start at 1 now start at 4, the other three are given
    // the start 4 too.
    for (const int start : behind) {
        if (pointAt(text, text->LocateParaGCP(start)).numbers == before) // those of masters have changed with their level
            text->SetAutonum(start, now->style, now->start, 1, nullptr, nullptr);
    }
    return hr;
}

HRESULT txSetList(const TextTarget &text, const TxListFormat &wanted)
{
    TxListFormat format = wanted;
    // Settled once, before the first edit changes the list that txListOf reads.
    if (format.type == TxNumberList && format.first < 1)
        format.first = txListOf(text).first;
    // The answer when there is no piece at all. After a failure the loop ends, and pieces already
    // done are not taken back here.
    HRESULT hr = E_FAIL;
    for (const TextPiece &piece : text.stored().pieces()) {
        int level = 0;
        const TextTarget one({ piece });
        one.readParas([&level](KTextParaBase *para, const TextPiece &) { return para->GetOutline(&level), S_FALSE; });
        hr = countingOn(piece, level, [&] {
            return one.changeParas([&](KTextParaBase *para, const TextPiece &where) {
                TxListFormat own = format;
                if (format.type == TxNumberList)
                    own.first = firstNumber(where, level, format.first);
                return setList(para, where, own);
            });
        });
        if (FAILED(hr))
            break;
    }
    return hr;
}

TxListFormat txListOf(const TextTarget &text)
{
    TxListFormat format;
    // Not the 0 of the struct, so that txSetList gets a number to begin with even where there is
    // no list.
    format.first = 1;
    const TextTarget stored = text.stored();
    auto *stream = stored.isAlive() ? dynamic_cast<KTextStreamBase *>(stored.stream()) : nullptr;
    zbase::tv_stdptr<KTextParaBase> para;
    if (!stream || FAILED(stream->GetCurTextPara(stream->LocateParaGCP(stored.start()), para.put(), nullptr)))
        return format;
    format.type = para->GetListType(nullptr);
    if (format.type == TxNumberList) {
        const int list = int(para->GetPropA(Pap::ListId, nullptr, nullptr));
        const auto lists = stream->data().lists;
        // With an index outside the table, sign stays -1 and first stays 1.
        if (list >= 0 && list < lists.size()) {
            format.sign = lists.at(list).style;
            format.first = lists.at(list).start;
        }
    } else if (format.type == TxBulletList) {
        para->GetBulletChar(&format.sign);
        BSTR font = nullptr;
        para->GetBulletFont(&font);
        format.font = bstrToQString(font);
        SysFreeString(font);
    }
    float size = 1;
    para->GetBulletPercent(&size);
    format.size = size;
    const auto color = zbase::queryInterface<DlTextBulletColor>(
        reinterpret_cast<IUnknown *>(para->GetPropA(Pap::BulletColor, nullptr, nullptr)));
    // Else color stays empty, and setList leaves the colour alone when it is given this format.
    if (color && color->inner().hasBuClr())
        format.color = color->inner();
    const HRESULT same = stored.readParas([&](KTextParaBase *other, const TextPiece &) {
        return other->GetListType(nullptr) == format.type ? S_OK : S_FALSE;
    });
    // Only the kind gives way; sign, font, size and colour are still those of the first paragraph.
    if (same == S_FALSE)
        format.type = TxListFormat::SameList;
    return format;
}
