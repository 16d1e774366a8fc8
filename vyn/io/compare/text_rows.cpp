// Texts: their formats, the formats of levels, and how a text stands in its shape.
#include "vyn/io/compare/comparers.h"

#include "core/drawing/dl_values.h"
#include "core/store/property_bag.h"
#include "core/text/font_table.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "core/text/text_styles.h"
#include "vyn/model/document/presentation_operations.h"

using namespace drawing;
using zav::KPropertyBag;
using zbase::tv_stdptr;

// ------------------------------------------------------------------------------------------------------ single formats

namespace {

/// Fonts are numbers of each document's own table, so their names are compared.
struct FontTables {
    // Filled by FontNamesScope and read by compareFontIds. While no scope is alive both are null,
    // and fonts are compared by their numbers.
    tv_stdptr<IKFontTable> first, second;
} s_fonts;

enum Way { Number, Font, FillRecord, LineRecord, EffectsRecord, BulletColor, BulletFont, TabStops };
struct Format {
    const char *name;
    uint32_t id;
    // Says how the stored value is to be read: as a font number, as a pointer to a record or, if
    // left out, as a plain number.
    Way way = Number;
};

constexpr Format kCharacters[] = {
    { "actions", Chp::Actions }, { "fontLatin", Chp::FontLatin, Font }, { "fontAsian", Chp::FontAsian, Font }, { "fontComplex", Chp::FontComplex, Font },
    { "fontSymbol", Chp::FontSymbol, Font }, { "shareHint", Chp::ShareHint, Font }, { "fontSize", Chp::FontSize }, { "textColor", Chp::TextColor, FillRecord },
    { "bold", Chp::Bold }, { "italic", Chp::Italic }, { "underlineType", Chp::Underline }, { "position", Chp::Position }, { "emboss", Chp::Emboss },
    { "shadow", Chp::Shadow }, { "languageId", Chp::Language }, { "vanish", Chp::Vanish }, { "artTextOutlineFill", Chp::Outline, LineRecord },
    { "artTextEffectList", Chp::Effects, EffectsRecord }, { "spacing", Chp::Spacing }, { "normalizeHeight", Chp::NormalizeHeight },
    { "kerning", Chp::Kerning }, { "strike", Chp::Strike }, { "capitals", Chp::Capitals }, { "highlight", Chp::Highlight, FillRecord },
    { "fieldType", Chp::FieldType },
};
constexpr Format kParagraphs[] = {
    { "bulletCharChanged", Pap::OwnBulletChar }, { "bulletColorChanged", Pap::OwnBulletColor }, { "bulletHeightChanged", Pap::OwnBulletSize },
    { "bulletChar", Pap::BulletChar }, { "listType", Pap::ListType }, { "listId", Pap::ListId }, { "ansizePercent", Pap::BulletSize },
    { "ancolor", Pap::BulletColor, BulletColor }, { "bulletFont", Pap::BulletFont, BulletFont }, { "lineSpacing", Pap::LineSpacing },
    { "lineBefore", Pap::SpaceBefore }, { "lineAfter", Pap::SpaceAfter }, { "alignMode", Pap::Alignment }, { "outline", Pap::Level },
    { "textAlign", Pap::BaselineAlign }, { "overFlorpunch", Pap::HangingPunctuation }, { "kinsoku", Pap::Kinsoku }, { "breakInWord", Pap::BreakInWord },
    { "leftIndent", Pap::LeftIndent }, { "firstIndent", Pap::FirstIndent }, { "tabStops", Pap::TabStops, TabStops },
    { "rightIndent", Pap::RightIndent }, { "rightToLeft", Pap::RightToLeft },
};

QString fontName(IKFontTable *fonts, int id)
{
    TxFontFamilyName family;
    // With no table, a negative id, a failed lookup or an empty name, the number itself stands in
    // as text, so an id of -1 gives "-1". The comparison thus always has two strings to work on.
    return fonts && id >= 0 && SUCCEEDED(fonts->GetAt(id, &family)) && !family.name().isEmpty() ? family.name() : QString::number(id);
}

}

// Compares what the numbers mean in their own tables: 3 in one document and 7 in the other are
// equal if both stand for the same family name. Case is ignored, so two spellings of one family do
// not count as a difference.
KCmpDiffNode compareFontIds(int first, int second, const QString &name)
{
    const QString one = fontName(s_fonts.first.get(), first), other = fontName(s_fonts.second.get(), second);
    KCmpDiffNode node(name);
    if (one.compare(other, Qt::CaseInsensitive))
        node.setValues(one, other);
    return node;
}

namespace {

template <class Value> KCmpDiffNode compareRecords(ZVALUE first, ZVALUE second, const QString &name)
{
    // Bag values of these formats are pointers stored as numbers. `Value` has to match what the
    // bag keeps under that id, as the cast can't check it. Zero means there is no record, and a
    // record on one side only is told by "has" and the name.
    const auto *one = reinterpret_cast<const DlValue<Value> *>(first), *other = reinterpret_cast<const DlValue<Value> *>(second);
    if (!one || !other)
        return compareBool(one, other, QLatin1String("has") + name);
    KCmpDiffNode node(name);
    node.addIfDiffers(KCmpValue<Value> { one->inner(), other->inner() }.compare());
    return node;
}

KCmpDiffNode compareBulletColors(ZVALUE first, ZVALUE second, const QString &name)
{
    const auto *one = reinterpret_cast<const DlValue<TextBulletColor> *>(first), *other = reinterpret_cast<const DlValue<TextBulletColor> *>(second);
    if (!one || !other)
        return compareBool(one, other, QLatin1String("has") + name);
    const Color a = one->inner().color(), b = other->inner().color();
    KCmpDiffNode node(name);
    node.addIfDiffers(compareInt(one->inner().kind(), other->inner().kind(), QStringLiteral("kind")));
    node.addIfDiffers(KCmpColor { a, b }.compare());
    return node;
}

KCmpDiffNode compareBulletFont(ZVALUE first, ZVALUE second, const QString &name)
{
    const auto *one = reinterpret_cast<const DlTextBulletFont *>(first), *other = reinterpret_cast<const DlTextBulletFont *>(second);
    if (!one || !other)
        return compareBool(one, other, QStringLiteral("hasTxBulletFont"));
    const TextBulletFont &a = one->inner(), &b = other->inner();
    KCmpDiffNode node(name);
    // The font numbers are compared only when both sides agree on useTextFont. Otherwise that flag
    // is the difference, and as it is already known to differ, the node is made directly.
    node.addIfDiffers(a.useTextFont() == b.useTextFont() ? compareFontIds(a.fontID(), b.fontID(), QStringLiteral("bulletFontID"))
                                                         : makeBoolDiff(a.useTextFont(), b.useTextFont(), QStringLiteral("useTextFont")));
    return node;
}

KCmpDiffNode compareTabStops(ZVALUE first, ZVALUE second, const QString &name)
{
    const auto *one = reinterpret_cast<const TxTabStops *>(first), *other = reinterpret_cast<const TxTabStops *>(second);
    if (!one || !other)
        return compareBool(one, other, QStringLiteral("hasTxTabStops"));
    KCmpDiffNode node(name);
    node.addIfDiffers(compareInt(one->defaultDistance, other->defaultDistance, QStringLiteral("defaultTabLen")));
    node.addIfDiffers(compareInt(one->count, other->count, QStringLiteral("byNumofTabStops")));
    // Stops are paired by index, which makes sense only for equal counts: 3 against 2 is told as
    // byNumofTabStops and no stop is looked at. A count above Max is cut down to it.
    for (int i = 0; i < std::min<int>(one->count, TxTabStops::Max) && one->count == other->count; ++i) {
        const auto &a = one->stops[i], &b = other->stops[i];
        KCmpDiffNode stop(QStringLiteral("tabStop"));
        stop.addIfDiffers(compareInt(one->positions[i], other->positions[i], QStringLiteral("tabPos")));
        stop.addIfDiffers(compareUInt(unsigned(a.kind), unsigned(b.kind), QStringLiteral("tabType")));
        // The first reserved value serves as a flag, and only whether it is zero counts. If it is
        // set on one side alone, the other two values are not compared; if on both, they are; if
        // on neither, nothing more is told.
        if (!a.reserved[0] != !b.reserved[0]) {
            stop.addIfDiffers(compareUInt(unsigned(a.reserved[0]), unsigned(b.reserved[0]), QStringLiteral("hasFrontCharNode")));
        } else if (a.reserved[0]) {
            stop.addIfDiffers(compareUInt(unsigned(a.reserved[1]), unsigned(b.reserved[1]), QStringLiteral("frontCharTypeNode")));
            stop.addIfDiffers(compareUInt(unsigned(a.reserved[2]), unsigned(b.reserved[2]), QStringLiteral("frontCharValue")));
        }
        node.addIfDiffers(stop);
    }
    return node;
}

KCmpDiffNode compareFormat(const Format &format, ZVALUE first, ZVALUE second)
{
    const QString name = QString::fromLatin1(format.name);
    switch (format.way) {
    case Font: return compareFontIds(int(first), int(second), name);
    case FillRecord: return compareRecords<Fill>(first, second, name);
    case LineRecord: return compareRecords<Outline>(first, second, name);
    case EffectsRecord: return compareRecords<EffectList>(first, second, name);
    case BulletColor: return compareBulletColors(first, second, name);
    case BulletFont: return compareBulletFont(first, second, name);
    case TabStops: return compareTabStops(first, second, name);
    case Number: break;
    }
    // Actions has the way Number, but its value is an interface pointer. Compared as a number it
    // would differ whenever the objects do, even with equal contents, so it goes to
    // compareActions.
    return format.id == Chp::Actions ? compareActions(reinterpret_cast<IUnknown *>(first), reinterpret_cast<IUnknown *>(second), name)
                                     : compareUInt(unsigned(first), unsigned(second), name);
}

}

FontNamesScope::FontNamesScope(IPresentation *first, IPresentation *second)
{
    // The tables are shared by all comparisons in this file, so the first presentation has to be
    // the one whose texts and styles are passed as first everywhere while the scope lives.
    first->getFontTable(s_fonts.first.put());
    second->getFontTable(s_fonts.second.put());
}

FontNamesScope::~FontNamesScope()
{
    // Clears both tables and does not bring back earlier ones, so the end of a nested scope would
    // leave the outer one without names.
    s_fonts = {};
}

KCmpDiffNode compareTextProps(const KCmpTextPropsPair &properties)
{
    const bool isParagraph = properties.kind == KCmpTextPropsPair::Paragraph;
    KCmpDiffNode node(isParagraph ? QStringLiteral("papx") : QStringLiteral("chpx"));
    const Format *first = isParagraph ? std::begin(kParagraphs) : std::begin(kCharacters), *last = isParagraph ? std::end(kParagraphs) : std::end(kCharacters);
    for (const Format *format = first; format != last; ++format)
        node.addIfDiffers(compareFormat(*format, getPropBagValue(properties.first, format->id), getPropBagValue(properties.second, format->id)));
    return node;
}

// ---------------------------------------------------------------------------------------------------- formats of levels

static KCmpDiffNode compareLevel(const KCmpTextStyle &styles, int level, KCmpTextPropsPair::Kind kind)
{
    const bool isParagraph = kind == KCmpTextPropsPair::Paragraph;
    zav::KStyle *one = nullptr, *other = nullptr;
    zav::KStyleSheet *first = nullptr, *second = nullptr;
    // Both sheets are used without a test, because KCmpTextStyle::compare, the one caller, has
    // already returned when either is missing.
    styles.first->GetStyleSheet(styles.type, &first);
    styles.second->GetStyleSheet(styles.type, &second);
    one = first->level(level, isParagraph);
    other = second->level(level, isParagraph);
    // The default properties stand in for a missing style. A difference found that way is told as
    // the presence of the style, not format by format.
    const zav::KPropertyBagRef nothing(isParagraph ? getDefaultParaPropTable() : getDefaultTextPropTable());
    const KCmpDiffNode node = compareTextProps({ one ? one->bag() : nothing.get(), other ? other->bag() : nothing.get(), kind });
    // A style that says nothing counts as none.
    if (node.differs && (!one || !other))
        return compareBool(one, other, isParagraph ? QStringLiteral("hasParaStyle") : QStringLiteral("hasRunStyle"));
    return node;
}

/// One without any format counts as none.
static bool saysSomething(IKTextStyles *styles, int type)
{
    zav::KStyleSheet *sheet = nullptr;
    if (!styles || FAILED(styles->GetStyleSheet(type, &sheet)) || !sheet)
        return false;
    // TxMaxLevel is itself a level, hence the <=. The first format that departs from the defaults,
    // in either kind and at any level, settles the answer.
    for (int level = 0; level <= TxMaxLevel; ++level) {
        for (const bool isParagraph : { false, true }) {
            const zav::KPropertyBagRef nothing(isParagraph ? getDefaultParaPropTable() : getDefaultTextPropTable());
            const zav::KStyle *style = sheet->level(level, isParagraph);
            if (style && compareTextProps({ style->bag(), nothing.get(), isParagraph ? KCmpTextPropsPair::Paragraph : KCmpTextPropsPair::Character }).differs)
                return true;
        }
    }
    return false;
}

KCmpDiffNode KCmpTextStyle::compare() const
{
    const QString name = type == TextTypeTitle ? QStringLiteral("titleStyle")
        : type == TextTypeBody                 ? QStringLiteral("bodyStyle")
        : type == TextTypeNotes                ? QStringLiteral("notesStyle")
        : type == TextTypeOther                ? QStringLiteral("otherStyle")
                                               : QStringLiteral("invalidStyleType");
    zav::KStyleSheet *one = nullptr, *other = nullptr;
    first->GetStyleSheet(type, &one);
    second->GetStyleSheet(type, &other);
    // With a sheet missing it is the presence that is compared, but an existing sheet counts only
    // if saysSomething finds a format in it. A sheet of mere defaults against none is therefore no
    // difference.
    if (!one || !other)
        return compareBool(one && saysSomething(first, type), other && saysSomething(second, type), QLatin1String("has") + name);
    KCmpDiffNode node(name);
    for (int level = 0; level <= TxMaxLevel; ++level) {
        KCmpDiffNode all(QStringLiteral("lvlXpPr"));
        if (first->HasTextList(type)) {
            int style1 = 0, start1 = 0, style2 = 0, start2 = 0;
            first->GetAutoNum(type, level, &style1, &start1);
            second->GetAutoNum(type, level, &style2, &start2);
            KCmpDiffNode numbers(QStringLiteral("AutoNum"));
            numbers.addIfDiffers(compareInt(style1, style2, QStringLiteral("type")));
            numbers.addIfDiffers(compareInt(start1, start2, QStringLiteral("startAt")));
            all.addIfDiffers(numbers);
        }
        all.addIfDiffers(compareLevel(*this, level, KCmpTextPropsPair::Paragraph));
        all.addIfDiffers(compareLevel(*this, level, KCmpTextPropsPair::Character));
        node.addIfDiffers(all);
    }
    return node;
}

// --------------------------------------------------------------------------------------------------------- texts in shapes

using Body = AbstractTextFrameProperty;

/// Whether it is said here counts, too.
template <auto Test, auto Get> static KCmpDiffNode asSaid(Body &first, Body &second, const CmpRow<Body> &row)
{
    // When only one side says the value, that alone is told, under the name in `missing`, and the
    // values are not compared. If both say it, or neither does, the values as read are compared.
    const bool one = (first.*Test)(), other = (second.*Test)();
    return one != other ? makeBoolDiff(one, other, QLatin1String(row.missing)) : compareInt(int((first.*Get)()), int((second.*Get)()), QLatin1String(row.name));
}
static int rotationOf(Body &body) { return body.textFrameRotation().value(); }

static constexpr CmpRow<Body> kBody[] = {
    { "anchorType", asSaid<&Body::testTextAnchorType, &Body::textAnchorType>, "hasAnchorType" },
    { "anchorCtr", asBool<&Body::textAnchorCenter> },
    { "lIns", asInt<&Body::textInsetLeft> },
    { "tIns", asInt<&Body::textInsetTop> },
    { "rIns", asInt<&Body::textInsetRight> },
    { "bIns", asInt<&Body::textInsetBottom> },
    { "compatLnSpc", asBool<&Body::lineSpacing> },
    { "spcCol", asInt<&Body::columnSpacing> },
    { "spcFirsLastPara", asInt<&Body::paraSpacing> },
    { "forceAA", asBool<&Body::antiAlias> },
    { "fromWordArt", asBool<&Body::fromWordArt> },
    { "horzOverflow", asInt<&Body::horOverflow> },
    { "verOverflow", asInt<&Body::verOverflow> },
    { "rot", asInt<&rotationOf> },
    { "numCol", asInt<&Body::column> },
    { "rtlCol", asSaid<&Body::testColumnRightToLeft, &Body::columnRightToLeft>, "hasColumnRightToLeft" },
    { "vert", asSaid<&Body::testVerticalType, &Body::verticalType>, "hasVerticalType" },
    { "wrap", asInt<&Body::textWrap> },
    { "autoFitT", asInt<&Body::autoFit> },
    { "textSpType", asInt<&Body::textShapeType> },
    { "Scene3D", asValue<&Body::textFrameScene3D>, "hasScene3D" },
    { "Shape3D", asValue<&Body::shape3DProperties>, "hasShape3D" },
};

namespace {

/// Nobody sees its format, and it isn't what typing goes on with.
bool isMarkBehindWords(AbstractTextStream &text, int place)
{
    // Takes the character before the place together with the one at it. The mark of an empty
    // paragraph, which follows another mark or opens the text at place 0, does not match, so its
    // format is still compared.
    const QString end = place > 0 ? text.text(place - 1, 2) : QString();
    return end.size() == 2 && end[0] != QChar(TxParagraphMark) && end[1] == QChar(TxParagraphMark);
}

ZVALUE seenValue(KTextFontBase &font, uint32_t id, bool *isOwn)
{
    // The caller's flag is only raised here and never reset, because compareSeen passes the same
    // one for both sides and wants to know if either has a value of its own.
    int isInherited = 0;
    const ZVALUE value = font.GetPropA(id, &isInherited);
    *isOwn |= !isInherited;
    return value;
}

ZVALUE seenValue(KTextParaBase &paragraph, uint32_t id, bool *isOwn)
{
    int isInherited = 0, isDefault = 0;
    const ZVALUE value = paragraph.GetPropA(id, &isInherited, &isDefault);
    *isOwn |= !isInherited && !isDefault;
    return value;
}

/// What is seen counts, wherever it comes from. What both inherit is told with the styles of their masters.
template <class Formats, size_t N> KCmpDiffNode compareSeen(const Format (&formats)[N], Formats &first, Formats &second, const char *name)
{
    KCmpDiffNode node(QString::fromLatin1(name));
    for (const Format &format : formats) {
        // A format is compared when at least one side sets it itself, and then by the value seen
        // on each side. Bold set on one side and inherited as bold on the other is thus no
        // difference.
        bool isOwn = false;
        const ZVALUE one = seenValue(first, format.id, &isOwn), other = seenValue(second, format.id, &isOwn);
        if (isOwn)
            node.addIfDiffers(compareFormat(format, one, other));
    }
    return node;
}

}

/// Formats run by run, or paragraph by paragraph. Of the same words those of each letter count, however they lie in runs.
static KCmpDiffNode compareRuns(AbstractTextStream *first, AbstractTextStream *second, KCmpTextPropsPair::Kind kind, bool hasSameWords)
{
    const bool isParagraph = kind == KCmpTextPropsPair::Paragraph;
    KCmpDiffNode all(isParagraph ? QStringLiteral("papxs") : QStringLiteral("chpxs"));
    const auto countOf = [=](AbstractTextStream *text) { return isParagraph ? text->GetParaCount() : text->GetSpanCount(); };
    const int firstCount = countOf(first), secondCount = countOf(second);
    // Two counters walk the runs. With the same words they move like a merge: the run that ends
    // first is left, and both move on when the ends meet. Runs ending at 5 and 10 against a single
    // one ending at 10 give two comparisons, (0, 0) and (1, 0). With different words positions
    // can't be matched, so runs are paired by index and those left over on the longer side are not
    // compared.
    for (int i = 0, k = 0; i < firstCount && k < secondCount;) {
        tv_stdptr<KTextFontBase> font1, font2;
        tv_stdptr<KTextParaBase> para1, para2;
        TxBeanGCPRange range1, range2;
        if (isParagraph) {
            first->GetCurTextPara(i, para1.put(), &range1);
            second->GetCurTextPara(k, para2.put(), &range2);
        } else {
            first->GetCurTextFont(i, font1.put(), &range1);
            second->GetCurTextFont(k, font2.put(), &range2);
        }
        // The stretch both runs share. It matters only for characters of the same words, to leave
        // out a piece of one character that is merely the mark behind a paragraph's words. Asking
        // the first text is then enough, as the second reads the same.
        const int from = std::max(range1.start, range2.start), to = std::min(range1.end(), range2.end());
        if (para1 && para2)
            all.addIfDiffers(compareSeen(kParagraphs, *para1, *para2, "papx"));
        else if (font1 && font2 && (!hasSameWords || to - from > 1 || !isMarkBehindWords(*first, from)))
            all.addIfDiffers(compareSeen(kCharacters, *font1, *font2, "chpx"));
        // At least one counter moves on every turn, so the loop ends: with ahead at -5 the first
        // side moves, at 5 the second, at 0 both.
        const int ahead = hasSameWords ? range1.end() - range2.end() : 0;
        i += ahead <= 0;
        k += ahead >= 0;
    }
    return all;
}

KCmpDiffNode compareTextBox(AbstractTextFrame &first, AbstractTextFrame &second)
{
    KCmpDiffNode node(QStringLiteral("textBox"));
    node.addIfDiffers(compareRows<Body>(first, second, CmpRows<Body>(kBody), QStringLiteral("BodyPro")));
    // The children are hung in directly, as compareText returns a textBox node of its own and one
    // would otherwise nest in the other. The loop binds to a data member of the temporary, which
    // keeps the whole node alive; an accessor returning a reference would not.
    for (const KCmpDiffNode &part : compareText(first, second).children)
        node.addIfDiffers(part);
    return node;
}

KCmpDiffNode compareText(AbstractTextFrame &first, AbstractTextFrame &second)
{
    KCmpDiffNode node(QStringLiteral("textBox"));
    // Asking a frame for its text would make one.
    AbstractTextStream *one = first.textstream(), *other = second.textstream();
    if (!one || !other) {
        // A length of 1 is too short to count as words, so a stream that holds a single mark
        // equals a missing one.
        const auto hasWords = [](AbstractTextStream *text) { return text && text->GetLength() > 1; };
        node.addIfDiffers(compareBool(hasWords(one), hasWords(other), QStringLiteral("hasText")));
        return node;
    }
    IKTextStyles *styles1 = one->GetTextBoxStyles(), *styles2 = other->GetTextBoxStyles();
    // Styles on one side only are told just when they say something. In the second branch at most
    // one of the two is set, so whichever exists is asked; with neither, saysSomething gets null
    // and answers false.
    if (styles1 && styles2)
        node.addIfDiffers(KCmpTextStyle { styles1, styles2, TextTypeOther }.compare());
    else if (saysSomething(styles1 ? styles1 : styles2, TextTypeOther))
        node.addIfDiffers(compareBool(styles1, styles2, QStringLiteral("hasLstStyle")));
    KCmpDiffNode text(QStringLiteral("P"));
    text.addIfDiffers(compareWString(toQString(one->GetTextContent(0)), toQString(other->GetTextContent(0)), QStringLiteral("text")));
    // This has to be taken before the runs are added, as their differences would also set
    // text.differs. Equal lengths are asked for besides equal words because compareRuns then
    // treats positions in both streams as the same.
    const bool hasSameWords = !text.differs && one->GetLength() == other->GetLength();
    text.addIfDiffers(compareRuns(one, other, KCmpTextPropsPair::Paragraph, hasSameWords));
    text.addIfDiffers(compareRuns(one, other, KCmpTextPropsPair::Character, hasSameWords));
    node.addIfDiffers(text);
    return node;
}
