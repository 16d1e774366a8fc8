// Text bodies: frame properties, list styles, paragraphs and runs.
#include "core/base/budget.h"
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/geometry_2d.h"
#include "core/markup/dml_embossing.h"
#include "core/markup/dml_names.h"
#include "core/markup/languages.h"
#include "core/markup/math_markup.h"
#include "core/markup/slide_count.h"
#include "core/store/block.h"
#include "core/store/data_layer.h"
#include "core/text/field.h"
#include "core/text/font_table.h"
#include "core/text/fonts.h"
#include "core/text/math_face.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "core/text/text_styles.h"
#include "core/text/text_work.h"

#include <QSet>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

namespace dml {

using namespace drawing;
using zav::KPropertyBagRef;

namespace {

// Clamping comes before the cast, so that the rounded value always fits an int. An inch of 914400
// EMU becomes 1440 twips.
int twips(double emu) { return int(std::lround(std::clamp(emu, -1e9, 1e9) / EmuPerTwip)); }

/// Hands a new counted value over to a bag.
template <class T>
void put(KPropertyBagRef &bag, uint32_t id, T *value)
{
    // The cast goes through IUnknown because a plain reinterpretation of T could point at another
    // base where T has several. Readers of the property must cast back the same way.
    bag.set(id, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(value)));
    // Drops the reference that came with the new object. The caller must neither release the value
    // nor use it after this call.
    value->Release();
}

}

// Gives the id of the font that the current element names, or -1 if there is none. Names with a
// plus sign are tried as theme fonts first. If that fails, they go on to the font table like
// ordinary names.
int readFont(ReadContext &c)
{
    const QString face = c.xml.string("typeface"_x);
    int id = -1;
    if (face.startsWith(QLatin1Char('+')) && SUCCEEDED(__TxParseSchemeName(face, &id)))
        return id;
    // Stands after the scheme names on purpose: those need no font table, so they work in a
    // context without one.
    if (!c.fonts || face.isEmpty())
        return -1;
    // The narrowing also takes the signed form in which files write this byte: -122 becomes 134.
    TxFontFamilyName family(face, uint8_t(c.xml.integer("charset"_x, 1)));
    family.pitchAndFamily = uint8_t(c.xml.integer("pitchFamily"_x));
    const std::string_view panose = c.xml.raw("panose"_x);
    // Ten bytes take twenty hex digits. A value of another length is passed over, and the family
    // keeps what its constructor gave it.
    if (panose.size() == 20) {
        const QByteArray bytes = QByteArray::fromHex(QByteArray(panose.data(), 20));
        // fromHex leaves out characters that are no hex digits, so twenty characters can give
        // fewer than ten bytes. With two bad ones there are nine, and copying ten would read past
        // them.
        std::copy_n(bytes.constData(), std::min(bytes.size(), 10), family.panose);
    }
    return SUCCEEDED(c.fonts->Add(family, &id)) ? id : -1;
}

namespace {

// Sets a property only where its attribute is present. What the file doesn't mention stays out of
// the bag, so that inherited values can show through.
void readRunAttributes(const xml::Reader &xml, KPropertyBagRef &bag)
{
    constexpr int64_t MostPoints = 90000; // hundredths; others count larger ones otherwise
    for (const RunNumber &number : kRunNumbers) {
        // Switches are stored as 0 or 1, other numbers within 900 points either way.
        if (xml.has(number.token))
            bag.set(number.property, number.isSwitch ? int64_t(xml.boolean(number.token)) : std::clamp(xml.integer(number.token), -MostPoints, MostPoints));
    }
    if (xml.has("lang"_x))
        bag.set(Chp::Language, languageNumber(xml.string("lang"_x)));
    if (xml.has("altLang"_x))
        bag.set(Chp::AltLanguage, languageNumber(xml.string("altLang"_x)));
    // Hundredths of a point become twentieths, and adding 2 before the division rounds to the
    // nearest: 1800 gives 360, 1052 gives 210 and 1053 gives 211.
    if (xml.has("sz"_x))
        bag.set(Chp::FontSize, std::clamp<int64_t>((xml.integer("sz"_x, 1800) + 2) / 5, TxMinFontSize, TxMaxFontSize));
    if (xml.has("u"_x))
        bag.set(Chp::Underline, coded(xml, "u"_x, kUnderlines, TxUnderlineNone));
    if (xml.has("strike"_x))
        bag.set(Chp::Strike, named(xml, "strike"_x, kStrikes, 0));
    if (xml.has("cap"_x))
        bag.set(Chp::Capitals, named(xml, "cap"_x, kCapitals, 0));
    // Stored in whole percent. Rounding matters, as 0.29 times 100 is slightly below 29 in
    // floating point and a plain cast would make it 28.
    if (xml.has("baseline"_x))
        bag.set(Chp::Position, std::lround(std::clamp(fraction(xml, "baseline"_x), -10.0, 10.0) * 100));
}

/// The link of the run before, in the words of the file.
struct LastLink {
    // What linksIn found in the last run. When empty it matches nothing, so a run without links is
    // never continued.
    QByteArray markup;
    // Shared by the runs that continue the link.
    zbase::tv_stdptr<IUnknown> actions;
};

// Cuts out the part of a run's properties that is compared to tell whether a link goes on. It
// reaches from the first link element to the last closing tag, so attributes such as b or sz,
// which stand before it, make no difference.
std::string_view linksIn(std::string_view run)
{
    const size_t begin = run.find(":hlink"), end = run.rfind("</");
    // Both tests are needed: without a link, begin is npos and fails the first, but without a
    // closing tag end is npos and would pass it.
    return begin < end && end != std::string_view::npos ? run.substr(begin, end - begin) : std::string_view();
}

/// Letters that nobody sees here are unseen everywhere: other programs paint them black where they don't know the fill.
Fill readInk(ReadContext &c)
{
    const Fill fill = readFill(c);
    const bool isClear = fill.type() == FillGroup || (fill.type() == FillGradient && fill.stops().isEmpty());
    return isClear ? Fill::No : fill;
}

/// a:rPr, a:defRPr, a:endParaRPr.
KPropertyBagRef readRunAfter(ReadContext &c, LastLink *link)
{
    // Without a cache this is empty, which also empties the links below. No run then continues the
    // link before it, and each imports its own actions.
    const std::string_view whole = c.cache ? c.xml.whole() : std::string_view();
    // Links lead elsewhere from each part.
    const bool cached = !whole.empty() && whole.find(":hlink") == std::string_view::npos
        && whole.find("r:") == std::string_view::npos;
    if (cached) {
        // The lookup borrows the bytes of the markup instead of copying them. The key stored at
        // the end of this method has to be a copy, because it outlives the reader's view.
        const auto known = c.cache->runs.constFind(QByteArray::fromRawData(whole.data(), int(whole.size())));
        if (known != c.cache->runs.constEnd()) {
            // The children aren't visited on this path, so the reader must be moved past the
            // element by hand.
            c.xml.skipWhole(whole);
            // `link` is left as it was here. KTextAcceptor::append clears it once it takes text
            // whose bag has no actions.
            return *known;
        }
    }
    KPropertyBagRef bag(getDefaultTextPropTable());
    const bool isOfWords = c.xml.name() == "rPr"_x; // styles have no links: whatever people write would lead there
    readRunAttributes(c.xml, bag);
    // A link with a bold word in it is still one.
    const std::string_view links = link ? linksIn(whole) : std::string_view();
    // Compares the words of the links, not what they lead to. Two neighbouring runs with the same
    // link elements are one link, even if one of them is bold.
    const bool isGoingOn = !links.empty() && links == std::string_view(link->markup.constData(), size_t(link->markup.size()));
    zbase::tv_stdptr<IUnknown> actions = isGoingOn ? link->actions : zbase::tv_stdptr<IUnknown>();
    // With -1 the property stays unset instead of hiding an inherited font.
    const auto setFont = [&](uint32_t id) {
        if (const int font = readFont(c); font != -1)
            bag.set(id, font);
    };
    for (xml::Children child(c.xml); child.next();) {
        const xml::Reader &xml = c.xml;
        switch (xml.name()) {
        case "ln"_x: put(bag, Chp::Outline, DlOutline::NewInstance(readOutline(c))); break;
        case "effectLst"_x: put(bag, Chp::Effects, DlEffectList::NewInstance(readEffects(c))); break;
        // The graph itself isn't kept. Its markup is only tested for the pattern that means
        // embossing.
        case "effectDag"_x:
            if (isEmbossing(xml.whole()))
                bag.set(Chp::Emboss, 1);
            break;
        case "highlight"_x: put(bag, Chp::Highlight, DlFill::NewInstance(Fill(readColorInside(c)))); break;
        // Both elements tie the underline to the text, so the fill is empty and the flag true.
        case "uLnTx"_x:
        case "uFillTx"_x: put(bag, Chp::UnderlineFill, DlTextUnderlineFill::NewInstance({ Fill(), true })); break;
        case "uFill"_x:
            for (xml::Children fill(c.xml); fill.next();) {
                if (isFill(c.xml))
                    put(bag, Chp::UnderlineFill, DlTextUnderlineFill::NewInstance({ readFill(c), false }));
            }
            break;
        case "latin"_x: setFont(Chp::FontLatin); break;
        case "ea"_x: setFont(Chp::FontAsian); break;
        case "cs"_x: setFont(Chp::FontComplex); break;
        case "sym"_x: setFont(Chp::FontSymbol); break;
        case "hlinkClick"_x:
        case "hlinkMouseOver"_x:
            // Click and mouse-over links are gathered in the same object. A link that goes on
            // already has its actions, and importing them again would split it. An endParaRPr can
            // continue a link in this way but can't begin one.
            if (c.host && isOfWords && !isGoingOn)
                c.host->importActions(c, nullptr, actions);
            break;
        default:
            if (isFill(xml))
                put(bag, Chp::TextColor, DlFill::NewInstance(readInk(c)));
        }
    }
    // Waits until the children are through, as more than one of them may have added to the
    // actions.
    if (actions)
        bag.set(Chp::Actions, reinterpret_cast<ZVALUE>(actions.get()));
    // Written for runs without links as well, which ends the link before. The bytes are copied,
    // since `links` is only a view into the markup.
    if (link)
        *link = { QByteArray(links.data(), int(links.size())), actions };
    // `cached` implies that there is a cache, because `whole` is empty without one.
    if (cached)
        c.cache->runs.insert(QByteArray(whole.data(), int(whole.size())), bag);
    return bag;
}

// For callers that don't follow links from run to run: the default runs of paragraph properties,
// and readMath, which gets this function as a callback.
KPropertyBagRef readRun(ReadContext &c)
{
    return readRunAfter(c, nullptr);
}

/// A distance in lines or points: `inLines` and `inTwips` pack it for its property.
template <class Lines, class Twips>
int readSpace(ReadContext &c, Lines inLines, Twips inTwips)
{
    // An element without a known child counts as a single line, 100 percent.
    int value = inLines(100);
    for (xml::Children child(c.xml); child.next();) {
        if (c.xml.name() == "spcPct"_x)
            value = inLines(std::clamp(int(std::lround(fraction(c.xml, "val"_x, 1) * 100)), 0, 13200));
        else if (c.xml.name() == "spcPts"_x)
            value = inTwips(std::clamp(int(c.xml.integer("val"_x) / 5), 0, 31680));
    }
    return value;
}

TxTabStops readTabs(ReadContext &c)
{
    TxTabStops tabs;
    for (xml::Children child(c.xml); child.next();) {
        // The array has a fixed size, so stops beyond Max are left out.
        if (tabs.count == TxTabStops::Max)
            break;
        tabs.positions[tabs.count] = twips(length(c.xml, "pos"_x));
        // The count moves on only here, after the position is stored, so that position and kind
        // land in the same slot.
        tabs.stops[tabs.count++].kind = named(c.xml, "algn"_x, kTabs, int(TxTabStops::Left));
    }
    return tabs;
}

// Stores the struct byte for byte, so TxTabStops must stay trivially copyable and free of pointers
// that it owns. As in put, the local reference is dropped once the bag has the block.
void putTabs(KPropertyBagRef &bag, const TxTabStops &tabs)
{
    const ZVALUE block = KSharedBlock::fromBytes(&tabs, sizeof tabs);
    bag.set(Pap::TabStops, block);
    KSharedBlock::unref(block);
}

// What readParagraphProperties finds. The list entry stays outside the bag because its place
// depends on the caller: readParagraph files it among the lists of the text and stores the index,
// while readListStyle hands it to the style.
struct Paragraph {
    KPropertyBagRef bag { getDefaultParaPropTable() };
    // Null unless there was a defRPr.
    KPropertyBagRef defaults; // of its runs
    TxListEntry list;
    bool hasList = false; // its entry belongs to the text or to a style
};

/// a:pPr and the levels of list styles.
Paragraph readParagraphProperties(ReadContext &c)
{
    Paragraph p;
    KPropertyBagRef &bag = p.bag;
    const xml::Reader &xml = c.xml;
    if (xml.has("lvl"_x))
        bag.set(Pap::Level, std::clamp<int64_t>(xml.integer("lvl"_x), 0, TxMaxLevel));
    if (xml.has("marL"_x))
        bag.set(Pap::LeftIndent, TxIndent::twips(twips(length(xml, "marL"_x))));
    if (xml.has("marR"_x))
        bag.set(Pap::RightIndent, twips(length(xml, "marR"_x)));
    // The indents have to be in the bag before the children are read, since buChar looks at them.
    // They are packed by TxIndent and must be unpacked with TxIndent::amount before anyone
    // calculates with them.
    if (xml.has("indent"_x))
        bag.set(Pap::FirstIndent, TxIndent::twips(twips(length(xml, "indent"_x))));
    if (xml.has("algn"_x))
        bag.set(Pap::Alignment, coded(xml, "algn"_x, kParagraphAlignments, TxAlignLeft));
    if (xml.has("fontAlgn"_x))
        bag.set(Pap::BaselineAlign, named(xml, "fontAlgn"_x, kBaselines, 0));
    const std::pair<uint64_t, uint32_t> flags[] = { { "rtl"_x, Pap::RightToLeft }, { "eaLnBrk"_x, Pap::Kinsoku },
        { "latinLnBrk"_x, Pap::BreakInWord }, { "hangingPunct"_x, Pap::HangingPunctuation } };
    for (const auto &[attribute, id] : flags) {
        if (xml.has(attribute))
            bag.set(id, xml.boolean(attribute));
    }
    TxTabStops tabs;
    const int usualDistance = tabs.defaultDistance;
    // Kept apart from `tabs`, because a tabLst replaces that struct as a whole. It is put back
    // after the loop.
    const int distance = xml.has("defTabSz"_x) ? std::max(0, twips(length(xml, "defTabSz"_x))) : usualDistance;
    // Means that no tabLst was seen. An empty tabLst gives 0 instead and is stored, so it can
    // override inherited stops.
    tabs.count = -1;
    bool isBulletClear = false; // other programs paint it all the same
    bool isOfSymbols = false;
    // `xml` is the same reader as c.xml and now moves from child to child. Attributes of the
    // paragraph's own element can't be read any more from here on.
    for (xml::Children child(c.xml); child.next();) {
        switch (xml.name()) {
        case "lnSpc"_x: bag.set(Pap::LineSpacing, readSpace(c, TxLineSpacing::lines, TxLineSpacing::twips)); break;
        case "spcBef"_x: bag.set(Pap::SpaceBefore, readSpace(c, TxParaSpace::lines, TxParaSpace::twips)); break;
        case "spcAft"_x: bag.set(Pap::SpaceAfter, readSpace(c, TxParaSpace::lines, TxParaSpace::twips)); break;
        case "buClrTx"_x:
            bag.set(Pap::OwnBulletColor, 1);
            put(bag, Pap::BulletColor, DlTextBulletColor::NewInstance(TextBulletColor::followText()));
            break;
        case "buClr"_x: {
            const Color color = readColorInside(c);
            // An empty colour doesn't count as clear. For a clear one the bullet takes the text's
            // colour, and the character itself is made invisible after the loop.
            isBulletClear = !color.isEmpty() && color.opacity() <= 0;
            bag.set(Pap::OwnBulletColor, 1);
            put(bag, Pap::BulletColor, DlTextBulletColor::NewInstance(isBulletClear ? TextBulletColor::followText() : TextBulletColor(color))); // numbers are seen here, too
            break;
        }
        case "buSzTx"_x:
            bag.set(Pap::OwnBulletSize, 1);
            bag.set(Pap::BulletSizeFollowsText, 1);
            bag.set(Pap::BulletSize, 100);
            break;
        case "buSzPct"_x:
            bag.set(Pap::OwnBulletSize, 1);
            // Percentages are stored as positive numbers, from 25 to 400.
            bag.set(Pap::BulletSize, std::clamp(std::lround(fraction(xml, "val"_x, 1) * 100), 25L, 400L));
            break;
        case "buSzPts"_x:
            bag.set(Pap::OwnBulletSize, 1);
            // The minus sign tells points from percentages in the same property: 18 points are
            // stored as -1800, while 100 percent is 100.
            bag.set(Pap::BulletSize, -std::clamp<int64_t>(xml.integer("val"_x, 1800), 100, 400000));
            break;
        case "buFontTx"_x:
            bag.set(Pap::OwnBulletFont, 1);
            put(bag, Pap::BulletFont, DlTextBulletFont::NewInstance(TextBulletFont::followText()));
            break;
        case "buFont"_x:
            // Remembered for buChar, which follows buFont in the schema: in a symbol font a digit
            // stands for a sign and may stay.
            isOfSymbols = TxFonts::isSymbolFont(xml.string("typeface"_x));
            bag.set(Pap::OwnBulletFont, 1);
            put(bag, Pap::BulletFont, DlTextBulletFont::NewInstance(TextBulletFont(readFont(c))));
            break;
        case "buNone"_x: bag.set(Pap::ListType, TxNoList); break;
        case "buChar"_x: {
            const QString character = xml.string("char"_x);
            const bool isInvisible = character.isEmpty() || character == kInvisibleBullet;
            // The first line's indent is negative where it hangs, so `room` is the space left for
            // the bullet.
            const int room = -TxIndent::amount(int(bag.value(Pap::FirstIndent))), least = twips(kInvisibleRoom);
            // An invisible bullet with hardly any room is no list at all. One with more room stays
            // a bullet list, since its hanging indent shapes the paragraph.
            if (isInvisible && room <= least) {
                // With exactly that room, the indents are taken back too. If `least` were 10, a
                // left indent of 370 with a first line of -10 would become 360 and 0, so the first
                // line still begins at 360.
                if (room == least) {
                    bag.set(Pap::FirstIndent, 0);
                    bag.set(Pap::LeftIndent, TxIndent::twips(std::max(0, TxIndent::amount(int(bag.value(Pap::LeftIndent))) - least)));
                }
                bag.set(Pap::ListType, TxNoList);
                bag.remove(Pap::OwnBulletFont); // bullets to come have their usual one
                bag.remove(Pap::BulletFont);
                break;
            }
            // Of a longer string only the first UTF-16 unit is used. An empty one counts as
            // invisible, so character[0] is never asked of it.
            bag.set(Pap::OwnBulletChar, 1);
            // Nobody's lists have a figure as their sign. In places that only other programs look at, it would stand before people's numbers.
            bag.set(Pap::BulletChar, isInvisible ? kInvisibleBullet.unicode() : character[0].isDigit() && !isOfSymbols ? kDot : character[0].unicode());
            bag.set(Pap::ListType, TxBulletList);
            break;
        }
        case "buAutoNum"_x:
            bag.set(Pap::ListType, TxNumberList);
            p.hasList = true;
            p.list.style = coded(xml, "type"_x, kNumberings, 3);
            p.list.start = int(std::clamp<int64_t>(xml.integer("startAt"_x, 1), 1, 32767));
            break;
        case "buBlip"_x:
            for (xml::Children picture(c.xml); picture.next();) {
                const Blip blip = readBlip(c);
                // -1 if there is no host, no picture data or no place for it. The paragraph then
                // falls back to an ordinary bullet and gets no list entry.
                const int index = c.host && blip.blipAtom() ? c.host->addBulletPicture(blip.blipAtom()) : -1;
                p.hasList = index >= 0;
                p.list.picture = index;
                bag.set(Pap::ListType, index < 0 ? TxBulletList : TxPictureList);
            }
            break;
        case "tabLst"_x: tabs = readTabs(c); break;
        case "defRPr"_x: p.defaults = readRun(c); break;
        }
    }
    // Needs both the colour and the character, hence its place after the loop. Numbered paragraphs
    // without a bullet character are not touched and stay visible.
    if (isBulletClear && bag.has(Pap::BulletChar))
        bag.set(Pap::BulletChar, kInvisibleBullet.unicode());
    // Nearly all name the usual distance, and those without stops of their own would lose the inherited ones.
    tabs.defaultDistance = distance;
    if (tabs.count >= 0 || distance != usualDistance)
        putTabs(bag, tabs);
    return p;
}

/// Collects a text in the form that streams take over.
class KTextAcceptor {
public:
    // Keeps the context by reference, so it must outlive the acceptor. The two empty bags are made
    // once and serve whatever has no format of its own.
    explicit KTextAcceptor(ReadContext &c)
        : c(c)
        , m_emptyRun(getDefaultTextPropTable())
        , m_emptyParagraph(getDefaultParaPropTable())
    {
    }

    // Expects the reader to stand on a paragraph element. Adds its text, spans and fields, and one
    // entry to the paragraphs.
    void readParagraph();
    // Moves the collected text out, so it has to be the last call.
    TxData take();
    int64_t work() const { return m_work; } ///< what was taken from the budget for what the text shows

private:
    void append(const QString &text, const KPropertyBagRef &bag);
    void readField();

    ReadContext &c;
    // The lengths of the spans add up to the length of the text, and after each readParagraph so
    // do those of the paragraphs. append and readParagraph must keep this true.
    TxData m_data;
    int m_begin = 0, m_firstSpan = 0; // of the paragraph
    // Lives within one paragraph. Text without actions ends it earlier.
    LastLink m_link;
    QSet<int> m_sizes; ///< of letters so far
    int64_t m_work = 0;
    const KPropertyBagRef m_emptyRun, m_emptyParagraph;
};

// The way into the text for runs, breaks, fields, formulas and marks. It reckons what the text
// will cost, drops it if the budget refuses, and otherwise joins it to the last span or opens a
// new one.
void KTextAcceptor::append(const QString &text, const KPropertyBagRef &bag)
{
    constexpr int UsualSizes = 20, Font = 4000; // to find it. So no text has more sizes than TxFonts keeps
    constexpr int Field = 400; // a piece of every layout
    int64_t extra = std::accumulate(text.begin(), text.end(), int64_t(0), [](int64_t sum, QChar c) { return sum + TxWork::ofLetter(c); });
    // The first 20 sizes are free. With 20 known, a new size makes the set 21 and costs Font,
    // while a size seen before leaves the set as it is and costs nothing.
    const int known = std::max(m_sizes.size(), UsualSizes);
    m_sizes.insert(int(bag.value(Chp::FontSize)));
    if (m_sizes.size() > known)
        extra += Font;
    if (bag.has(Chp::FieldType))
        extra += Field;
    const bool isEnd = text == QChar(TxParagraphMark); // no paragraph can be without
    // Empty text takes nothing from the budget. A paragraph mark is charged too, but it goes in
    // even when the budget refuses, as the paragraph's length counts on it.
    if (text.isEmpty() || (!Budget::take(extra) && !isEnd))
        return;
    // For a mark this counts the price that readTextBody paid before the paragraph. The total
    // later separates the cost of what is shown from that of the markup.
    m_work += extra + (isEnd ? TxWork::Paragraph : text.size());
    // Runs without properties, or with cached ones, never reach the assignment in readRunAfter, so
    // the link has to end here. The same link after plain text is then imported as a new one.
    if (!bag.has(Chp::Actions))
        m_link = {};
    // Each paragraph begins a run of its own: the level's style stands behind it.
    const bool isBegin = m_data.text.size() == m_begin;
    m_data.text += text;
    // Each costs a piece of every layout. Nobody means so many, and what is left out is the format alone.
    constexpr int MostFormats = 5000;
    // Beyond the limit, text still goes in but takes on the format of the span before it. Fields
    // are exempt, because their bag says what they are.
    const bool isTooMuch = !(c.cache && c.cache->isWhole) && !isBegin && m_data.spans.size() - m_firstSpan >= MostFormats && !bag.has(Chp::FieldType);
    if (isTooMuch && c.cache)
        c.cache->hasGaps = true;
    // Asking for isBegin first also guards last(): a paragraph that already has text has a span.
    if (!isBegin && (isTooMuch || isEqualPropertyBag(m_data.spans.last().chp.get(), bag.get())))
        m_data.spans.last().length += text.size();
    else
        m_data.spans.append({ text.size(), bag });
}

/// Controls have no place in a text: tabs stay, vertical tabs and line feeds break the line. So do separators, which other programs leave out.
QString cleaned(QString text)
{
    // The escape with which files write a vertical tab, a character that XML itself can't hold.
    // Seven characters shrink to one line break.
    static const QString escaped = QStringLiteral("_x000B_");
    if (text.contains(escaped))
        text.replace(escaped, QChar(TxLineBreak));
    for (int i = 0; i < text.size(); ++i) {
        const ushort character = text[i].unicode();
        const bool isBreak = character == '\n' || character == '\r' || character == QChar::LineSeparator || character == QChar::ParagraphSeparator;
        // Replaces one character by one, so the length doesn't change in this loop.
        if (isBreak || (character < ' ' && character != TxTab && character != TxLineBreak))
            text[i] = isBreak ? QChar(TxLineBreak) : QChar(' ');
    }
    return text;
}

// A field whose content can be worked out becomes a single TxFieldChar, with a filter recorded for
// its place. Without a filter, the text saved in the file is shown instead. If the kind is known,
// the bag still carries the id, format and type of the field.
void KTextAcceptor::readField()
{
    const QString type = c.xml.string("type"_x), id = c.xml.string("id"_x);
    KPropertyBagRef bag = m_emptyRun;
    QString text;
    for (xml::Children child(c.xml); child.next();) {
        if (c.xml.name() == "rPr"_x)
            bag = readRunAfter(c, &m_link);
        else if (c.xml.name() == "t"_x)
            text = cleaned(c.xml.text());
    }
    zbase::tv_stdptr<KPlaceholderFilter> filter;
    int kind = TxFieldNone;
    if (type == QLatin1String("slidenum")) {
        kind = TxFieldSlideNumber;
        if (c.host)
            filter.attach(c.host->createSlideNumber());
    } else if (type == QLatin1String("slidecount")) {
        kind = TxFieldSlideNumber; // which other one it is, its format says
        if (auto *slides = dynamic_cast<SlideCounter *>(c.host))
            filter.attach(slides->createSlideCount());
    } else if (type.startsWith(QLatin1String("datetime"))) {
        // The number follows the eight letters of "datetime": "datetime3" gives TxFieldDateFirst +
        // 2. An ending that is no number, as in "datetimeFigureOut", gives 0 and so the short
        // date.
        const int format = type.midRef(8).toInt();
        kind = format > 0 && format <= kDateFormats ? TxFieldDateFirst + format - 1 : kShortDate;
        _TxCreateDateTimeText(reinterpret_cast<const WCHAR *>(type.utf16()), filter.put());
    }
    if (type.startsWith(QLatin1String("file"))) // "file1" and the like; nor do converters' fields tell in which folder it lies here
        text = text.section(QLatin1Char('/'), -1);
    // What nobody here works out is plain text: other programs would show another one, maybe in the middle of people's words.
    if (kind != TxFieldNone) {
        bag.setText(Chp::FieldId, id);
        bag.setText(Chp::FieldFormat, type);
        bag.set(Chp::FieldType, kind);
    }
    const int place = m_data.text.size();
    append(filter ? QString(QChar(TxFieldChar)) : text, bag);
    // append may refuse the character when the budget is spent. Without this check, the filter
    // would be recorded for a place that holds something else.
    if (filter && m_data.text.size() > place)
        m_data.fields.append({ place, filter });
}

void KTextAcceptor::readParagraph()
{
    m_begin = m_data.text.size();
    m_firstSpan = m_data.spans.size();
    m_link = {};
    KPropertyBagRef paragraph = m_emptyParagraph, mark;
    for (xml::Children child(c.xml); child.next();) {
        switch (c.xml.name()) {
        case "pPr"_x: {
            Paragraph p = readParagraphProperties(c);
            if (p.hasList) {
                // Equal entries share one index. Two paragraphs with the same numbering and start
                // both get 0, and one that starts at 5 gets the next index.
                int index = m_data.lists.indexOf(p.list);
                if (index < 0) {
                    index = m_data.lists.size();
                    m_data.lists.append(p.list);
                }
                p.bag.set(Pap::ListId, index);
            }
            if (!isPropertyBagEmpty(p.defaults.get())) {
                // A style by itself: the paragraph is its only holder.
                const auto sheet = zav::KStyleSheet::create(nullptr);
                zav::KStyle *style = sheet->ensureLevel(0, false);
                style->SetPropertyBag(p.defaults.get());
                // Stored as an IKPropertyBagOwner pointer, so readers must cast back to exactly
                // that interface. The context decides which property takes it.
                p.bag.set(c.hasParagraphDefaults ? Pap::DefaultRun : Pap::IgnoredDefaultRun, reinterpret_cast<ZVALUE>(static_cast<IKPropertyBagOwner *>(style)));
            }
            paragraph = p.bag;
            break;
        }
        case "r"_x: {
            KPropertyBagRef bag = m_emptyRun;
            for (xml::Children part(c.xml); part.next();) {
                // The properties hold for the text after them, so this relies on rPr standing
                // before t, as the schema has it.
                if (c.xml.name() == "rPr"_x)
                    bag = readRunAfter(c, &m_link);
                else if (c.xml.name() == "t"_x)
                    append(cleaned(c.xml.text()), bag);
            }
            break;
        }
        case "br"_x: {
            KPropertyBagRef bag = m_emptyRun;
            for (xml::Children part(c.xml); part.next();) {
                if (c.xml.name() == "rPr"_x)
                    bag = readRunAfter(c, &m_link);
            }
            append(QString(QChar(TxLineBreak)), bag);
            break;
        }
        case "fld"_x: readField(); break;
        case "m"_x:
            // Text of formulas comes back through append, so budget, links and merging of spans
            // work as they do for ordinary runs.
            readMath(c, readRun, [this](const QString &text, const KPropertyBagRef &bag) { append(text, bag); });
            break;
        // Only kept for now: the mark is appended after the loop, behind the rest of the text.
        case "endParaRPr"_x: mark = readRunAfter(c, &m_link); break;
        }
    }
    // A mark without a format of its own looks like the text before it.
    if (!mark) {
        // The size test makes sure that the last span belongs to this paragraph and not to the one
        // before. The mark doesn't stay part of a formula, so the math format is taken off.
        mark = m_data.text.size() > m_begin ? m_data.spans.last().chp : m_emptyRun;
        if (mark.has(Chp::Math))
            leaveMath(&mark);
    }
    append(QString(QChar(TxParagraphMark)), mark);
    // The length includes the mark: "abc" counts 4, and an empty paragraph 1.
    m_data.paras.append({ m_data.text.size() - m_begin, paragraph, nullptr });
}

TxData KTextAcceptor::take()
{
    // A body without paragraphs, or one whose paragraphs were all refused, is set up by init
    // instead of being handed over with none.
    if (m_data.paras.isEmpty())
        m_data.init(m_emptyRun, m_emptyParagraph);
    return std::move(m_data);
}

/// Level of a:lvl1pPr to a:lvl9pPr, -1 of other elements, 9 of a:defPPr.
int levelOf(const xml::Reader &xml)
{
    const std::string_view name = xml.localName();
    if (name == "defPPr")
        return 9;
    // "lvl1pPr" gives 0 and "lvl9pPr" gives 8. Other characters in the place of the digit can give
    // numbers out of range, which readListStyle has to sort out.
    return name.size() == 7 && name.substr(0, 3) == "lvl" && name.substr(4) == "pPr" ? name[3] - '1' : -1;
}

}

void readListStyle(ReadContext &c, zav::KStyleSheet *sheet)
{
    for (xml::Children child(c.xml); child.next();) {
        const int level = levelOf(c.xml);
        if (level < 0 || level > 9)
            continue;
        // For defPPr the loop below runs from 0 to TxMaxLevel, while lvl3pPr has level 2 and is
        // applied once. A level above TxMaxLevel is not applied at all.
        const Paragraph p = readParagraphProperties(c);
        // Defaults hold where a level says nothing, and levels come after them.
        for (int i = level == 9 ? 0 : level; i <= std::min(level, TxMaxLevel); ++i) {
            // The flag picks one of two styles per level: true is the paragraph's, false that of
            // its runs.
            zav::KStyle *style = sheet->ensureLevel(i, true);
            style->SetPropertyBag(p.bag.get());
            if (p.hasList)
                style->setList(p.list);
            if (p.defaults)
                sheet->ensureLevel(i, false)->SetPropertyBag(p.defaults.get());
        }
    }
}

// Sets only what the element names, so that the frame keeps inheriting the rest.
void readBodyProperties(ReadContext &c, AbstractTextFrameProperty &frame)
{
    const xml::Reader &xml = c.xml;
    // The limits lie just inside the range of an int, which the setters take. The values stay in
    // EMU.
    const auto inset = [&](uint64_t attribute) { return int(std::clamp(length(xml, attribute), -2e9, 2e9)); };
    if (xml.has("lIns"_x))
        frame.setTextInsetLeft(inset("lIns"_x));
    if (xml.has("tIns"_x))
        frame.setTextInsetTop(inset("tIns"_x));
    if (xml.has("rIns"_x))
        frame.setTextInsetRight(inset("rIns"_x));
    if (xml.has("bIns"_x))
        frame.setTextInsetBottom(inset("bIns"_x));
    if (xml.has("anchor"_x))
        frame.setTextAnchorType(named(xml, "anchor"_x, kAnchors, TextAnchoringType::Top));
    if (xml.has("anchorCtr"_x))
        frame.setTextAnchorCenter(xml.boolean("anchorCtr"_x));
    if (xml.has("vert"_x))
        frame.setVerticalType(named(xml, "vert"_x, kVerticals, TextVerticalType::Horizontal));
    if (xml.has("wrap"_x))
        frame.setTextWrap(xml.raw("wrap"_x) == "none" ? TextWrapEnum::None : TextWrapEnum::Square);
    if (xml.has("horzOverflow"_x))
        frame.setHorOverflow(named(xml, "horzOverflow"_x, kHorOverflows, TextHorOverflowEnum::Overflow));
    if (xml.has("vertOverflow"_x))
        frame.setVerOverflow(named(xml, "vertOverflow"_x, kVerOverflows, TextVerOverflowEnum::Overflow));
    if (xml.has("numCol"_x))
        frame.setColumn(int(std::clamp<int64_t>(xml.integer("numCol"_x, 1), 1, 16)));
    if (xml.has("spcCol"_x))
        frame.setColumnSpacing(inset("spcCol"_x));
    if (xml.has("rtlCol"_x))
        frame.setColumnRightToLeft(xml.boolean("rtlCol"_x));
    // LibreOffice tells twice how lines from top to bottom or back are turned.
    const bool isToldTwice = (xml.raw("vert"_x) == "vert" && xml.raw("rot"_x) == "5400000") || (xml.raw("vert"_x) == "vert270" && xml.raw("rot"_x) == "16200000");
    // Angles count in 60000ths of a degree, so 5400000 is 90 degrees. Applied on top of the
    // vertical type, it would turn the lines by 180.
    if (xml.has("rot"_x) && !isToldTwice)
        frame.setTextFrameRotation(angle(xml, "rot"_x));
    if (xml.has("upright"_x))
        frame.setUpRight(xml.boolean("upright"_x));
    if (xml.has("compatLnSpc"_x))
        frame.setLineSpacing(xml.boolean("compatLnSpc"_x));
    if (xml.has("spcFirstLastPara"_x))
        frame.setParaSpacing(xml.boolean("spcFirstLastPara"_x));
    if (xml.has("forceAA"_x))
        frame.setAntiAlias(xml.boolean("forceAA"_x));
    if (xml.has("fromWordArt"_x))
        frame.setFromWordArt(xml.boolean("fromWordArt"_x));
    // The reader moves on to the children here, so attributes of bodyPr itself have to be read
    // above this line.
    for (xml::Children child(c.xml); child.next();) {
        switch (xml.name()) {
        case "prstTxWarp"_x: {
            auto geometry = std::make_shared<Geometry2D>(readGeometry(c));
            const PresetShapeType type = geometry->data()->type();
            if (isTextWarp(type))
                frame.setTxWarpGeometry(std::move(geometry), type);
            else
                frame.setPresetTextGeometry(TextNoShape);
            break;
        }
        case "noAutofit"_x: frame.setAutoFit(TextAutoFit::None); break;
        case "spAutoFit"_x: frame.setAutoFit(TextAutoFit::ShapeToText); break;
        case "normAutofit"_x: {
            // Beside how small letters are, this only repeats what a layout or master says, and may say otherwise some day.
            const bool isMeasured = xml.has("fontScale"_x) || xml.has("lnSpcReduction"_x);
            if (!isMeasured || frame.autoFit() != TextAutoFit::ShrinkText)
                frame.setAutoFit(TextAutoFit::ShrinkText);
            if (xml.has("fontScale"_x))
                frame.setFontScale(std::clamp(fraction(xml, "fontScale"_x, 1), 0.01, 1.0));
            if (xml.has("lnSpcReduction"_x))
                frame.setLineSpaceReduction(std::clamp(fraction(xml, "lnSpcReduction"_x), 0.0, 0.99));
            break;
        }
        case "scene3d"_x: frame.setTextFrameScene3D(readScene3D(c)); break;
        case "sp3d"_x: frame.setShape3DProperties(readShape3D(c)); break;
        case "flatTx"_x:
            frame.setFlatText(true);
            frame.setFlatTextZPos(inset("z"_x));
            break;
        case "extLst"_x:
            // Another program may have chosen otherwise since.
            for (xml::Children extension(c.xml); extension.next();) {
                // Relies on the order of the schema, where the autofit element comes before
                // extLst. The extension only counts while that element still says there is no
                // autofit.
                if (xml.string("uri"_x) == QLatin1String(kGrowsInColumns) && frame.testAutoFit() && frame.autoFit() == TextAutoFit::None)
                    frame.setAutoFit(TextAutoFit::ShapeToText);
            }
            break;
        }
    }
}

void readTextBody(ReadContext &c, AbstractTextFrame *frame)
{
    auto *stream = dynamic_cast<KTextStreamBase *>(frame->ensureTextStream());
    if (!stream) {
        // The caller expects the element to be used up, even if no stream can take the text.
        c.xml.skip();
        return;
    }
    // What the runs hold is of no record that keeps markup.
    ReadContext inner = c;
    // Only this copy goes without the record; bodyPr is still read with the original context. Both
    // work on the same reader, so they advance together.
    inner.raw = nullptr;
    KTextAcceptor text(inner);
    // Work on reading counts for an eighth of what work on layout does, so it is divided by this
    // before it is charged further out.
    constexpr int ReadWhileLaidOut = 8;
    const bool takesAll = c.cache && c.cache->isWhole;
    Budget budget(takesAll ? std::numeric_limits<int64_t>::max() : 2 * TxWork::MostOfOneText); // markup takes its share, and what people could paste must be read again
    IKDataLayer *layer = c.pictures ? c.pictures->dataLayer() : nullptr;
    const auto readPart = [&] {
        // Directs what is taken during this part to the text's own budget. It ends with the part,
        // so the call after the loop charges the surrounding budget.
        const Budget::Use measured(&budget);
        switch (c.xml.name()) {
        case "bodyPr"_x: readBodyProperties(c, *frame); break;
        case "lstStyle"_x:
            // An empty list style creates no styles object.
            if (!c.xml.isEmpty() && SUCCEEDED(stream->CreateTextBoxStyles(layer, 0)))
                readListStyle(
                    inner, static_cast<KTextInShapeStyles *>(stream->GetTextBoxStyles())->ensureSheet(TextTypeOther));
            break;
        case "p"_x:
            // Once the budget is spent, further paragraphs are passed over. The text then counts
            // as incomplete below.
            if (Budget::take(TxWork::Paragraph))
                text.readParagraph();
            break;
        }
    };
    for (xml::Children child(c.xml); child.next(); Budget::rest())
        readPart();
    TxData data = text.take();
    // What was taken beyond the shown text is the cost of markup. With 90000 taken and 10000 of
    // work, 80000 / 8 = 10000 is charged outside. If that is refused, or the text's own budget ran
    // out, the text isn't whole.
    bool isWhole = Budget::take(std::max<int64_t>(budget.taken() - text.work(), 0) / ReadWhileLaidOut) && !budget.isSpent();
    // Once seen, its letters take more room than all else. None gets more than half of what is left on its page: people's own words stand behind a stranger's.
    const int64_t work = text.work() / ReadWhileLaidOut + data.text.size();
    // With 100000 of room, a text with 80000 of work and 5000 letters needs 15000. That is under
    // half, so it stays and leaves 85000. A text above half is replaced by an empty one, which
    // still gives the stream something valid to hold.
    if (c.cache && !takesAll && work > c.cache->textRoom / 2) {
        data = KTextAcceptor(inner).take();
        isWhole = false;
    } else if (c.cache) {
        c.cache->textRoom -= work;
    }
    if (!isWhole && c.cache)
        c.cache->hasGaps = true;
    data.textType = stream->GetTextHeader();
    // setData replaces what the stream had, so its type and styles are carried over first. They
    // are read only now because lstStyle may have created the styles during the loop.
    data.boxStyles = stream->data().boxStyles;
    stream->setData(std::move(data));
}

}
