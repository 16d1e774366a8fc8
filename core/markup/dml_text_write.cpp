/*
 * Turns the text of a shape or table cell into DrawingML. writeTextBody leads: it writes the body
 * properties, then the list style, then hands the text stream to a TextWriter, which walks
 * paragraphs and spans with one shared cursor and emits runs, breaks, fields and formulas.
 * Property bags are read through Own, so a value that a bag doesn't hold itself generally leaves
 * its attribute out and stays inherited. The XML goes straight into the writer of the
 * WriteContext, so in each element the attributes have to be written before the first child, and
 * the children in the order the schema prescribes.
 */
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_place.h"
#include "core/markup/dml_embossing.h"
#include "core/markup/dml_names.h"
#include "core/markup/languages.h"
#include "core/markup/math_markup.h"
#include "core/markup/slide_count.h"
#include "core/runtime/dirs.h"
#include "core/store/block.h"
#include "core/text/field.h"
#include "core/text/font_table.h"
#include "core/text/shown_formats.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "core/text/text_styles.h"

#include <cmath>
#include <optional>

namespace dml {

using namespace drawing;
using zav::KPropertyBag;

namespace {

// Kept in 64 bits so that int amounts multiplied by it are widened first and can be clamped
// afterwards.
constexpr int64_t kTwip = int64_t(EmuPerTwip);
// Stands in for the id of fields whose run stores none; such fields all share it, since a:fld
// requires an id.
const QString kFieldId = QStringLiteral("{B6F15528-21DE-4FAA-801E-634DDDAF4B2B}");

/// The own values of a bag.
class Own {
public:
    explicit Own(const KPropertyBag *bag)
        : m_bag(bag)
    {
    }
    // Null means that the bag is missing or doesn't set the property itself. Callers take that as
    // "write nothing", which differs from a stored zero.
    const ZVALUE *operator[](uint32_t id) const { return m_bag ? m_bag->ownValue(id) : nullptr; }
    // The cast is unchecked: T has to be the type that is stored under this id. The pointer is
    // borrowed from the bag and no reference is taken. A stored zero answers null, like a missing
    // value.
    template <class T> const T *object(uint32_t id) const
    {
        const ZVALUE *value = (*this)[id];
        return value && *value ? static_cast<const T *>(reinterpret_cast<IUnknown *>(*value)) : nullptr;
    }
    QString text(uint32_t id) const
    {
        const ZVALUE *value = (*this)[id];
        return value && *value ? KSharedBlock::toQString(*value) : QString();
    }

private:
    // Borrowed; the bag has to outlive this object.
    const KPropertyBag *m_bag;
};

// A reference to a theme font is written by its name and wins over the font table. Otherwise id is
// an index into c.fonts. If it is negative, there is no table or the lookup fails, no element is
// written at all, so the font stays inherited.
void writeFont(WriteContext &c, const char *name, int id)
{
    const QString reference = TxThemeFont::isReference(id) ? TxThemeFont::name(id) : QString();
    TxFontFamilyName family;
    if (!reference.isEmpty())
        c.xml.empty(name).attribute("typeface", reference);
    else if (id >= 0 && c.fonts && SUCCEEDED(c.fonts->GetAt(id, &family))) {
        c.xml.empty(name).attribute("typeface", family.name());
        if (c.namesFontsOnly)
            return;
        // Ten zero bytes say nothing about the font, so they are left out. Otherwise the ten bytes
        // become twenty hexadecimal digits.
        if (std::any_of(std::begin(family.panose), std::end(family.panose), [](uint8_t b) { return b != 0; })) {
            const QByteArray panose(reinterpret_cast<const char *>(family.panose), 10);
            c.xml.attribute("panose", panose.toHex().toUpper());
        }
        // The schema has a signed byte here, hence the int8_t: 0x86 is written as -122, not as
        // 134.
        if (family.pitchAndFamily)
            c.xml.attribute("pitchFamily", int(int8_t(family.pitchAndFamily)));
        // 1 is the default character set, which readers assume without the attribute.
        if (family.charSet != 1)
            c.xml.attribute("charset", int(int8_t(family.charSet)));
    }
}

// Has to run right after the start of the element, because attributes can't follow children.
// writeRun keeps that order.
void writeRunAttributes(xml::Writer &out, const Own &run)
{
    for (const RunNumber &number : kRunNumbers) {
        if (const ZVALUE *value = run[number.property])
            out.attribute(number.name, int64_t(*value));
    }
    const std::pair<uint32_t, const char *> languages[] = { { Chp::Language, "lang" },
        { Chp::AltLanguage, "altLang" } };
    for (const auto &[id, name] : languages) {
        const ZVALUE *value = run[id];
        // A language without a known tag gives an empty string, and then the attribute is left out
        // rather than written empty.
        const QString tag = value ? languageTag(int(*value)) : QString();
        if (!tag.isEmpty())
            out.attribute(name, tag);
    }
    // Sizes are stored in twentieths of a point and written in hundredths, so 360 becomes 1800,
    // which is 18 pt. The clamp keeps to the 1 to 4000 pt of the schema; a size of zero is
    // skipped.
    if (const ZVALUE *size = run[Chp::FontSize]; size && *size)
        out.attribute("sz", std::clamp<int64_t>(*size * 5, 100, 400000));
    if (const ZVALUE *underline = run[Chp::Underline])
        out.attribute("u", codeWord(kUnderlines, int(*underline)));
    if (const ZVALUE *strike = run[Chp::Strike])
        out.attribute("strike", word(kStrikes, int(*strike)));
    if (const ZVALUE *capitals = run[Chp::Capitals])
        out.attribute("cap", word(kCapitals, int(*capitals)));
    // Stored in percent, written in thousandths of a percent: 30 becomes 30000.
    if (const ZVALUE *position = run[Chp::Position])
        out.attribute("baseline", int64_t(*position) * 1000);
}

/// Some programs paint letters of several colours black.
Fill plainFill(const Fill &fill)
{
    // Reduces a gradient to its middle stop, the second of three and also the second of two, and a
    // pattern to its one colour. A gradient without stops and other kinds of fill pass through
    // unchanged.
    const GradientStops stops = fill.stops();
    if (fill.type() == FillGradient && !stops.isEmpty())
        return Fill(stops[stops.size() / 2].color);
    return fill.type() == FillPattern ? Fill(fill.color()) : fill;
}

// Writes one set of run properties under the given name: a:rPr, a:endParaRPr, a:defRPr, or what
// writeMath asks for, as it gets this function as a callback. The children follow the sequence of
// the schema: outline, fill, effects, highlight, underline fill, fonts, actions. Moving a block
// makes the XML invalid. A null bag gives an element without properties.
void writeRun(WriteContext &c, const char *name, const KPropertyBag *bag)
{
    const Own run(bag);
    xml::Writer &out = c.xml;
    out.start(name);
    writeRunAttributes(out, run);
    if (const auto *line = run.object<DlOutline>(Chp::Outline))
        writeOutline(c, "a:ln", line->inner());
    // Needed twice: here because a fill that the host has for links replaces the text's own
    // colour, and at the end to write the actions themselves.
    const ZVALUE *actions = run[Chp::Actions];
    const Fill *linkFill = actions && *actions && c.host ? c.host->linkFill(reinterpret_cast<IUnknown *>(*actions)) : nullptr;
    if (linkFill)
        writeFill(c, *linkFill);
    else if (const auto *fill = run.object<DlFill>(Chp::TextColor))
        writeFill(c, c.isPlain ? plainFill(fill->inner()) : fill->inner());
    // Embossing takes the place of the effect list, so effects that the run also has aren't
    // written then.
    if (const ZVALUE *isEmbossed = run[Chp::Emboss]; isEmbossed && *isEmbossed)
        writeEmbossing(out);
    else if (const auto *effects = run.object<DlEffectList>(Chp::Effects))
        writeEffects(c, effects->inner());
    if (const auto *highlight = run.object<DlFill>(Chp::Highlight)) {
        out.start("a:highlight");
        writeColor(c, highlight->inner().color());
        out.end();
    }
    if (const auto *underline = run.object<DlTextUnderlineFill>(Chp::UnderlineFill)) {
        // The line either follows the fill of the letters or brings its own; the schema allows one
        // of the two elements.
        if (underline->inner().useTextFill) {
            out.empty("a:uFillTx");
        } else {
            out.start("a:uFill");
            writeFill(c, underline->inner().fill);
            out.end();
        }
    }
    const std::pair<uint32_t, const char *> fonts[] = { { Chp::FontLatin, "a:latin" }, { Chp::FontAsian, "a:ea" },
        { Chp::FontComplex, "a:cs" }, { Chp::FontSymbol, "a:sym" } };
    for (const auto &[id, name] : fonts) {
        if (const ZVALUE *font = run[id])
            writeFont(c, name, int(*font));
    }
    // Comes after the fonts, since the schema puts links behind them. Without a host there is
    // nobody to write them and they are dropped.
    if (actions && *actions && c.host)
        c.host->writeActions(c, nullptr, reinterpret_cast<IUnknown *>(*actions));
    out.end();
}

// Twips become hundredths of a point: 240 gives 1200, which is 12 pt, with 1584 pt as the limit.
// Otherwise amount is a percentage written in thousandths: 90 gives 90000. The percentage is
// capped before it is multiplied, so that product can't overflow.
void writeSpace(xml::Writer &out, const char *name, bool isTwips, int amount)
{
    out.start(name);
    if (isTwips)
        out.empty("a:spcPts").attribute("val", std::min(amount * 5, 158400));
    else
        out.empty("a:spcPct").attribute("val", std::min(amount, 13200) * 1000);
    out.end();
}

/// usual: the sign where the paragraph has none of its own.
void writeBullet(WriteContext &c, const Own &paragraph, const TxListEntry *list, bool isInvisible, int usual)
{
    // Colour, size, font and sign have to come in this order. Each is left out by itself when the
    // paragraph doesn't set it, so a paragraph may change the colour of its bullet and inherit the
    // sign.
    xml::Writer &out = c.xml;
    if (const auto *color = paragraph.object<DlTextBulletColor>(Pap::BulletColor)) {
        if (color->inner().hasBuClr()) {
            out.start("a:buClr");
            writeColor(c, color->inner().color());
            out.end();
        } else if (color->inner().hasBuClrTx()) {
            out.empty("a:buClrTx");
        }
    }
    // Following the text wins over a stored size. The sign of the size tells its unit: -1800 means
    // 1800 hundredths of a point, so 18 pt, while 80 means 80 percent and is written as 80000.
    // Zero writes nothing.
    const ZVALUE *follows = paragraph[Pap::BulletSizeFollowsText];
    if (follows && *follows)
        out.empty("a:buSzTx");
    else if (const ZVALUE *size = paragraph[Pap::BulletSize]; size && int(*size) < 0)
        out.empty("a:buSzPts").attribute("val", std::clamp<int64_t>(-*size, 100, 400000));
    else if (size && *size)
        out.empty("a:buSzPct").attribute("val", std::clamp<int64_t>(*size, 25, 400) * 1000);
    if (isInvisible) {
        out.empty("a:buFontTx"); // fonts of signs show a box
        out.empty("a:buChar").attribute("char", QString(kInvisibleBullet));
        return;
    }
    // Three cases: the bullet uses the font of the text, it has a font of its own, or the object
    // doesn't say, and then nothing is written.
    if (const auto *font = paragraph.object<DlTextBulletFont>(Pap::BulletFont)) {
        if (font->inner().useTextFont())
            out.empty("a:buFontTx");
        else if (font->inner().hasUseTextFont())
            writeFont(c, "a:buFont", font->inner().fontID());
    }
    // Without a list type of its own the paragraph inherits the kind of bullet, though colour,
    // size and font from above are still written.
    const ZVALUE *type = paragraph[Pap::ListType];
    if (!type)
        return;
    // Null unless the list entry names a picture and the host can supply it.
    IKBlipAtom *picture = list && list->picture >= 0 && c.host ? c.host->bulletPicture(list->picture) : nullptr;
    switch (int(*type)) {
    case TxNoList:
        out.empty("a:buNone");
        return;
    case TxNumberList:
        // A numbered paragraph without a list entry gets style 3. A list that starts at 1 needs no
        // startAt, as that is the default.
        out.empty("a:buAutoNum").attribute("type", codeWord(kNumberings, list ? list->style : 3));
        if (list && list->start != 1)
            out.attribute("startAt", list->start);
        return;
    case TxPictureList:
        // Without a picture the case leaves the switch, so the paragraph falls back to a character
        // bullet below and doesn't lose its bullet.
        if (picture) {
            out.start("a:buBlip");
            out.empty("a:blip").attribute("r:embed", c.relate(picture));
            out.end();
            return;
        }
    }
    const ZVALUE *character = paragraph[Pap::BulletChar];
    out.empty("a:buChar").attribute("char", QString(QChar(ushort(character ? int(*character) : usual))));
}

// Serves paragraphs (a:pPr) and the levels of a list style (a:lvl1pPr and so on). defaults become
// a:defRPr. indentBehindInvisible, in twips, asks for the invisible bullet and then replaces both
// indents of the bag.
void writeParagraphProperties(WriteContext &c, const char *name, const KPropertyBag *bag, const KPropertyBag *defaults,
    const TxListEntry *list, std::optional<int> indentBehindInvisible = {}, int usualBullet = kDot)
{
    const Own paragraph(bag);
    xml::Writer &out = c.xml;
    out.start(name);
    // With an invisible bullet the margin grows by kInvisibleRoom and the first line hangs back by
    // the same amount, so the text still begins at the old indent. The loop then skips the indents
    // of the bag, or the attributes would be written twice.
    const std::pair<uint32_t, const char *> indents[] = { { Pap::LeftIndent, "marL" }, { Pap::FirstIndent, "indent" } };
    if (indentBehindInvisible)
        out.attribute("marL", std::clamp<int64_t>(*indentBehindInvisible * kTwip + kInvisibleRoom, 0, 51206400)).attribute("indent", -kInvisibleRoom);
    for (const auto &[id, attribute] : indents) {
        if (const ZVALUE *value = indentBehindInvisible ? nullptr : paragraph[id]) {
            // The limit of 51206400 EMU is 4032 pt. A margin can't be negative, but a first line
            // may hang to the left of it, so only that one gets a negative lower limit.
            const int64_t emu = TxIndent::amount(int(*value)) * kTwip;
            out.attribute(attribute, std::clamp<int64_t>(emu, id == Pap::LeftIndent ? 0 : -51206400, 51206400));
        }
    }
    if (const ZVALUE *right = paragraph[Pap::RightIndent])
        out.attribute("marR", std::clamp<int64_t>(*right * kTwip, 0, 51206400));
    const std::pair<uint32_t, const char *> numbers[] = { { Pap::Level, "lvl" }, { Pap::RightToLeft, "rtl" },
        { Pap::Kinsoku, "eaLnBrk" }, { Pap::BreakInWord, "latinLnBrk" }, { Pap::HangingPunctuation, "hangingPunct" } };
    for (const auto &[id, attribute] : numbers) {
        // Only the lowest bit of the direction is written; the other numbers go out as they are
        // stored.
        if (const ZVALUE *value = paragraph[id])
            out.attribute(attribute, int64_t(id == Pap::RightToLeft ? *value & 1 : *value));
    }
    // The block is read as TxTabStops only if its size matches exactly; otherwise the paragraph
    // counts as having no tab stops of its own.
    const ZVALUE *block = paragraph[Pap::TabStops];
    const auto *tabs = block && *block && KSharedBlock::size(*block) == sizeof(TxTabStops)
        ? reinterpret_cast<const TxTabStops *>(*block)
        : nullptr;
    // A distance equal to that of a freshly made TxTabStops is taken as not set.
    if (tabs && tabs->defaultDistance != TxTabStops().defaultDistance)
        out.attribute("defTabSz", tabs->defaultDistance * kTwip);
    if (const ZVALUE *alignment = paragraph[Pap::Alignment])
        out.attribute("algn", codeWord(kParagraphAlignments, int(*alignment)));
    if (const ZVALUE *baseline = paragraph[Pap::BaselineAlign])
        out.attribute("fontAlgn", word(kBaselines, int(*baseline)));

    // The children begin here, so further attributes have to be added above this line.
    if (const ZVALUE *space = paragraph[Pap::LineSpacing])
        writeSpace(out, "a:lnSpc", TxLineSpacing::isTwips(int(*space)), TxLineSpacing::amount(int(*space)));
    if (const ZVALUE *space = paragraph[Pap::SpaceBefore])
        writeSpace(out, "a:spcBef", TxParaSpace::isTwips(int(*space)), TxParaSpace::amount(int(*space)));
    if (const ZVALUE *space = paragraph[Pap::SpaceAfter])
        writeSpace(out, "a:spcAft", TxParaSpace::isTwips(int(*space)), TxParaSpace::amount(int(*space)));
    writeBullet(c, paragraph, list, indentBehindInvisible.has_value(), usualBullet);
    // A count of zero still writes an empty a:tabLst, while a negative count writes no list.
    if (tabs && tabs->count >= 0) {
        out.start("a:tabLst");
        for (int i = 0; i < std::min<int>(tabs->count, 32); ++i) { // no more are allowed
            out.empty("a:tab")
                .attribute("pos", tabs->positions[i] * kTwip)
                .attribute("algn", word(kTabs, tabs->stops[i].kind));
        }
        out.end();
    }
    // Has to stay behind the tab stops, where the schema expects it.
    if (defaults && !isPropertyBagEmpty(defaults))
        writeRun(c, "a:defRPr", defaults);
    out.end();
}

/// "datetime3" and its kind, from the run or from the number that programs store.
QString fieldType(const Own &run, int kind)
{
    // A date type of the run comes first. It counts from TxFieldDateFirst while the written names
    // count from 1, so TxFieldDateFirst + 2 gives "datetime3". Types outside the known date
    // formats fall through to the stored format text, then to kind, and at last to
    // "datetimeFigureOut".
    const ZVALUE *type = run[Chp::FieldType];
    const int date = type ? int(*type) - TxFieldDateFirst : -1;
    if (date >= 0 && date < kDateFormats)
        return QStringLiteral("datetime%1").arg(date + 1);
    const QString format = run.text(Chp::FieldFormat);
    if (!format.isEmpty())
        return format;
    if (kind == FieldSlideCount)
        return QStringLiteral("slidecount");
    return kind == FieldSlideNumber ? QStringLiteral("slidenum") : QStringLiteral("datetimeFigureOut");
}

// Walks the stream once from start to end. The cursor starts at zero and is never set back, so an
// object is good for a single call of write().
class TextWriter {
public:
    /// withColors: also of letters that say none.
    TextWriter(WriteContext &c, KTextStreamBase &stream, bool withColors)
        : c(c)
        , m_stream(stream)
        , m_data(stream.data())
        , m_withColors(withColors)
    {
    }

    // The length of a paragraph includes its closing mark. The runs therefore end one character
    // earlier; the span under the cursor then holds the look of the mark, written as a:endParaRPr,
    // and advance(1) steps over it. For "abc" with length 4, the runs cover 0 to 3 and the next
    // paragraph begins at 4.
    void write()
    {
        for (int i = 0; i < m_data.paras.size(); ++i) {
            const TxPara &paragraph = m_data.paras.at(i);
            const TxListEntry *list = nullptr;
            const Own own(paragraph.pap.get());
            // The id is an index into the lists of the stream; one outside of them leaves the
            // paragraph without a list entry.
            if (const ZVALUE *id = own[Pap::ListId]; id && *id >= 0 && *id < m_data.lists.size())
                list = &m_data.lists[int(*id)];
            c.xml.start("a:p");
            // Has to be asked while m_at still stands at the start of the paragraph, and before
            // m_hasNumbers takes this paragraph in, so that the answer depends on earlier numbers
            // alone.
            const std::optional<int> indent = indentBehindInvisible(i);
            m_hasNumbers = m_hasNumbers || m_stream.GetRenderNumber(m_at) > 0;
            zav::KPropertyBagRef look = paragraph.pap ? paragraph.pap : zav::KPropertyBagRef(getDefaultParaPropTable());
            // Replaces the line spacing in what is written whenever the helper answers one, also
            // if the paragraph sets none itself.
            if (const std::optional<int> spacing = txEnlargedSpacing(&m_stream, i))
                look.set(Pap::LineSpacing, *spacing);
            // a:pPr is left out if there is nothing to say. A paragraph that sets a list type but
            // no sign gets the sign it inherits, because writeBullet has to name one as soon as it
            // writes a character bullet.
            if (indent || !isPropertyBagEmpty(look.get()))
                writeParagraphProperties(c, "a:pPr", look.get(), defaultsOf(own), list, indent, own[Pap::ListType] && !own[Pap::BulletChar] ? bulletOfStyle(i) : kDot);
            writeRuns(m_at + paragraph.length - 1);
            const KPropertyBag *mark = m_data.spans[m_span].chp.get();
            if (!isPropertyBagEmpty(mark))
                writeRun(c, "a:endParaRPr", mark);
            advance(1);
            c.xml.end();
        }
    }

private:
    /// LibreOffice forgets the tab stops of paragraphs that have indents and no bullet, and counts numbers on behind
    /// paragraphs without one. Those get one that nobody sees; answers their indent.
    std::optional<int> indentBehindInvisible(int index)
    {
        // Only paragraphs without a bullet and without a first line indent qualify. They need tab
        // stops or a place where numbering starts anew.
        zbase::tv_stdptr<KTextParaBase> para;
        if (FAILED(m_stream.GetCurTextPara(index, para.put(), nullptr)) || para->GetListType(nullptr) != TxNoList)
            return {};
        int hasNoIndent = 0;
        if (TxIndent::amount(int(para->GetPropA(Pap::FirstIndent, nullptr, &hasNoIndent))))
            return {}; // text stands elsewhere behind a bullet
        const ZVALUE tabs = para->GetPropA(Pap::TabStops, nullptr, nullptr);
        const bool hasTabs = !hasNoIndent && tabs && reinterpret_cast<const TxTabStops *>(tabs)->count > 0;
        // Start of the next paragraph; right only while m_at stands at the start of this one.
        const int next = m_at + m_data.paras.at(index).length;
        // Without tab stops, a number must have come earlier and the next paragraph must show 1.
        // With "1, 2, plain, 1", the plain paragraph gets the unseen bullet, as the last one would
        // otherwise go on as 3.
        if (!hasTabs && !(m_hasNumbers && next < m_data.text.size() && m_stream.GetRenderNumber(next) == 1))
            return {};
        return TxIndent::amount(int(para->GetPropA(Pap::LeftIndent, nullptr, nullptr)));
    }

    int bulletOfStyle(int index)
    {
        // Asks for the sign that applies to the paragraph rather than reading its bag. Any failure
        // or a sign that isn't positive gives kDot.
        zbase::tv_stdptr<KTextParaBase> para;
        int sign = 0;
        return SUCCEEDED(m_stream.GetCurTextPara(index, para.put(), nullptr)) && SUCCEEDED(para->GetBulletChar(&sign)) && sign > 0 ? sign : kDot;
    }

    /// What the paragraph says of its runs.
    static const KPropertyBag *defaultsOf(const Own &paragraph)
    {
        // DefaultRun wins as soon as it is set, even to zero; that answers null and doesn't go on
        // to IgnoredDefaultRun.
        const ZVALUE *followed = paragraph[Pap::DefaultRun], *style = followed ? followed : paragraph[Pap::IgnoredDefaultRun];
        return style && *style ? static_cast<const zav::KStyle *>(reinterpret_cast<IKPropertyBagOwner *>(*style))->bag() : nullptr;
    }

    static bool isMath(const KPropertyBag *bag)
    {
        const ZVALUE *value = bag ? bag->ownValue(Chp::Math) : nullptr;
        return value && *value;
    }

    void advance(int n)
    {
        // Moves the three parts of the cursor together. With spans of 3 and 2 characters, going
        // from 2 by 2 gives m_at 4, span 1 and 1 character inside it. The loop stops at the last
        // span, so m_span remains a valid index at the end of the text.
        m_at += n;
        m_inSpan += n;
        while (m_span + 1 < m_data.spans.size() && m_inSpan >= m_data.spans[m_span].length)
            m_inSpan -= m_data.spans[m_span++].length;
    }

    // Each round writes one piece of a single kind: a formula, a field, a line break or plain
    // text. n starts as the rest of the span and shrinks to whatever comes first. "ab", a line
    // break and "cd" in one span become a run, an a:br and another run.
    void writeRuns(int end)
    {
        while (m_at < end) {
            const KPropertyBag *bag = m_data.spans[m_span].chp.get();
            int n = std::min(end - m_at, m_data.spans[m_span].length - m_inSpan);
            if (isMath(bag)) {
                // Neighbouring math spans form one formula even if their looks differ, so they are
                // gathered first. The formula is cut at end to stay within the paragraph.
                int behind = m_at + n;
                for (int span = m_span + 1; span < m_data.spans.size() && behind < end; ++span) {
                    if (!isMath(m_data.spans[span].chp.get()))
                        break;
                    behind = std::min(end, behind + m_data.spans[span].length);
                }
                writeMath(c, m_data, m_at, behind, writeRun);
                advance(behind - m_at);
                continue;
            }
            // Position of the field that fieldAt finds, or -1. A field takes up one character of
            // the text. One further on only shortens the run, and a later round writes it.
            const int field = m_data.fieldAt(m_at);
            const int next = field >= 0 && field < m_data.fields.size() ? m_data.fields[field].pos : -1;
            if (next == m_at) {
                writeField(bag, m_data.fields[field].filter.get());
                advance(1);
                continue;
            }
            if (next > m_at)
                n = std::min(n, next - m_at);
            // Searched within the n characters left, after fields have cut them. A break at 0 is
            // written itself; a later one ends the run just before it.
            const int lineBreak = int(QStringView(m_data.text).mid(m_at, n).indexOf(QChar(TxLineBreak)));
            if (lineBreak == 0) {
                c.xml.start("a:br");
                if (!isPropertyBagEmpty(bag))
                    writeRun(c, "a:rPr", bag);
                c.xml.end();
                advance(1);
                continue;
            }
            if (lineBreak > 0)
                n = lineBreak;
            // If the font can't be had, spacing is 0 and writeText leaves spacing and colour as
            // the bag has them. With spacing, txStretch may end the run earlier, because one run
            // can carry a single spacing value.
            zbase::tv_stdptr<KTextFontBase> font;
            const int spacing = SUCCEEDED(m_stream.GetCurTextFont(m_span, font.put(), nullptr)) ? txLetterSpacing(font.get()) : 0;
            if (spacing)
                n = txStretch(m_data.text, m_at, m_at + n);
            writeText(bag, m_data.text.mid(m_at, n), font.get(), txHasWidth(m_data.text, m_at) ? spacing : 0);
            advance(n);
        }
    }

    /// spacing: between its letters, as it is seen.
    void writeText(const KPropertyBag *bag, const QString &text, KTextFontBase *font, int spacing)
    {
        // A run with a field format of its own is written as a:fld although no field object stands
        // in the stream; its text is then what the field shows.
        const Own run(bag);
        const bool isField = !run.text(Chp::FieldFormat).isEmpty();
        if (isField)
            startField(run, fieldType(run, 0));
        else
            c.xml.start("a:r");
        zav::KPropertyBagRef look = bag ? zav::KPropertyBagRef(const_cast<KPropertyBag *>(bag)) : zav::KPropertyBagRef(getDefaultTextPropTable());
        // The spacing is written only where what is seen differs from what the font says.
        if (font && spacing != int(font->GetPropA(Chp::Spacing, nullptr)))
            look.set(Chp::Spacing, spacing);
        // Gives the run the fill its font really has, since a colour that is merely inherited
        // wouldn't be found at the letters.
        if (font && m_withColors && !run[Chp::TextColor]) {
            const auto colour = zbase::adoptPtr(DlFill::NewInstance(font->GetTextFill()));
            look.set(Chp::TextColor, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(colour.get())));
        }
        writeRun(c, "a:rPr", look.get());
        // The first end closes a:t, the second the a:r or a:fld opened above.
        c.xml.start("a:t").text(text);
        c.xml.end();
        c.xml.end();
    }

    void startField(const Own &run, const QString &type)
    {
        const QString id = run.text(Chp::FieldId);
        c.xml.start("a:fld").attribute("id", id.isEmpty() ? kFieldId : id).attribute("type", type);
    }

    void writeField(const KPropertyBag *bag, KPlaceholderFilter *filter)
    {
        // The run of a date knows its format only when it came from a file.
        const auto *date = dynamic_cast<const KRtfDateTimeFilter *>(filter);
        const Own run(bag);
        // Stays empty when there is no package, and the field then shows "*".
        zbase::tv_bstr shown;
        if (c.package && date) { // what it shows now is no part of the text elsewhere
            const ZVALUE *language = run[Chp::Language];
            shown = zbase::tv_bstr(date->textIn(language ? int(*language) : 0));
        } else if (c.package) {
            m_stream.TranslateMCText(u" ", { m_at, 1 }, shown.put()); // the field alone doesn't know its slide
        }
        // A format index in the date filter wins over the run: 2 gives "datetime3". Zero counts as
        // unknown and leaves the choice to fieldType.
        startField(run, date && date->formatIndex() ? QStringLiteral("datetime%1").arg(date->formatIndex() + 1) : fieldType(run, filter->fieldKind()));
        writeRun(c, "a:rPr", bag);
        c.xml.start("a:t").text(shown.empty() ? QStringLiteral("*") : shown.toQString());
        c.xml.end();
        c.xml.end();
    }

    WriteContext &c;
    KTextStreamBase &m_stream;
    const TxData &m_data;
    const bool m_withColors;
    // One cursor in three parts: the position in the whole text, the index of the span there and
    // the offset inside that span. Change them through advance() alone, or looks and text drift
    // apart.
    int m_at = 0, m_span = 0, m_inSpan = 0;
    // Whether a paragraph before the current one showed a number; once true it stays true.
    bool m_hasNumbers = false;
};

}

// withFirst makes sure the first level is there, as an empty element if it has no properties.
// Other empty levels are skipped.
void writeListStyle(WriteContext &c, const char *name, const zav::KStyleSheet *sheet, bool withFirst)
{
    static constexpr const char *levels[] = { "a:lvl1pPr", "a:lvl2pPr", "a:lvl3pPr", "a:lvl4pPr", "a:lvl5pPr",
        "a:lvl6pPr", "a:lvl7pPr", "a:lvl8pPr", "a:lvl9pPr" };
    c.xml.start(name);
    // TxMaxLevel counts from zero and has to stay below the number of names above. Without a sheet
    // and without withFirst the list style remains empty.
    for (int level = 0; (sheet || withFirst) && level <= TxMaxLevel; ++level) {
        // A level has two styles: true asks for that of the paragraph, false for that of its runs,
        // which ends up as a:defRPr inside.
        const zav::KStyle *paragraph = sheet ? sheet->level(level, true) : nullptr, *run = sheet ? sheet->level(level, false) : nullptr;
        const KPropertyBag *pap = paragraph ? paragraph->bag() : nullptr, *chp = run ? run->bag() : nullptr;
        if (!isPropertyBagEmpty(pap) || !isPropertyBagEmpty(chp))
            writeParagraphProperties(c, levels[level], pap, chp, paragraph ? paragraph->list() : nullptr);
        else if (!level && withFirst)
            c.xml.empty(levels[level]);
    }
    c.xml.end();
}

void writeBodyProperties(WriteContext &c, const char *name, const AbstractTextFrameProperty &frame)
{
    const TextFrameData &data = frame.frameData();
    // Tells whether the frame sets a field itself. What it doesn't set is left out, so that it can
    // be inherited.
    const auto has = [&](TextFrameData::Field field) { return (data.present & field) != 0; };
    xml::Writer &out = c.xml;
    out.start(name);
    if (has(TextFrameData::Rotation))
        out.attribute("rot", data.rotation.value());
    const std::tuple<TextFrameData::Field, const char *, bool> flags[] = { { TextFrameData::ParaSpacing,
                                                                               "spcFirstLastPara", data.paraSpacing },
        { TextFrameData::ColumnRightToLeft, "rtlCol", data.columnRightToLeft },
        { TextFrameData::FromWordArt, "fromWordArt", data.fromWordArt },
        { TextFrameData::AnchorCenter, "anchorCtr", data.anchorCenter },
        { TextFrameData::AntiAlias, "forceAA", data.antiAlias }, { TextFrameData::UpRight, "upright", data.upRight },
        { TextFrameData::LineSpacing, "compatLnSpc", data.lineSpacing } };
    for (const auto &[field, attribute, value] : flags) {
        if (has(field))
            out.attribute(attribute, value);
    }
    if (has(TextFrameData::VerOverflow))
        out.attribute("vertOverflow", word(kVerOverflows, int(data.verOverflow)));
    if (has(TextFrameData::HorOverflow))
        out.attribute("horzOverflow", word(kHorOverflows, int(data.horOverflow)));
    if (has(TextFrameData::Vertical))
        out.attribute("vert", word(kVerticals, int(data.vertical)));
    if (has(TextFrameData::Wrap))
        out.attribute("wrap", data.wrap == TextWrapEnum::None ? "none" : "square");
    static constexpr const char *insets[] = { "lIns", "tIns", "rIns", "bIns" };
    // The size of the shape is needed only to judge the insets. A frame without a parent shape
    // gets an empty size, and its insets are written unchanged.
    const auto *text = dynamic_cast<const AbstractTextFrame *>(&frame);
    const auto *shape = text ? dynamic_cast<const AbstractShape *>(text->getParent()) : nullptr;
    const QSizeF size = shape ? shape->extents() : QSizeF();
    for (int side = 0; side < 4; ++side) {
        // Words without any room stand around the middle here, but far away from their shape elsewhere. Those beside or below an icon have less.
        constexpr double Many = 10;
        // Odd sides are top and bottom and are measured against the height, the others against the
        // width.
        const double room = side % 2 ? size.height() : size.width();
        // An inset counts as endless beyond ten times the room, with the room taken as one inch at
        // least. In a shape 914400 EMU wide, an inset of 10000000 exceeds 9144000 and becomes
        // 457200, half the width.
        const bool isEndless = room > 0 && data.inset[side] > Many * std::max(room, EmuPerInch);
        // Relies on the four inset flags being neighbouring bits in the order of the names above:
        // left, top, right, bottom.
        if (data.present & TextFrameData::InsetLeft << side)
            out.attribute(insets[side], isEndless ? int(room / 2) : data.inset[side]);
    }
    if (has(TextFrameData::Columns))
        out.attribute("numCol", std::clamp(data.columns, 1, 16));
    if (has(TextFrameData::ColumnSpacing))
        out.attribute("spcCol", std::max(data.columnSpacing, 0));
    if (has(TextFrameData::Anchor))
        out.attribute("anchor", word(kAnchors, int(data.anchor)));
    // The first child of a:bodyPr. A stored geometry wins; otherwise one is made from the kind of
    // warp.
    if (frame.testTxWarpGeometry()) {
        if (data.warpGeometry)
            writeGeometry(c, *data.warpGeometry);
        else
            writeGeometry(c, Geometry2D(data.warp));
    }
    // What was found to fit belongs to this text, also where shrinking itself is inherited.
    const bool isSmaller = has(TextFrameData::FontScale) && data.fontScale < 1;
    const bool isTighter = has(TextFrameData::LineReduction) && data.lineReduction > 0;
    const TextAutoFit fit = has(TextFrameData::AutoFit) ? data.autoFit : frame.autoFit();
    // LibreOffice fills the first column of shapes that grow with their text and leaves the others empty.
    const bool growsInColumns = has(TextFrameData::AutoFit) && fit == TextAutoFit::ShapeToText && frame.column() > 1;
    // The element is also written if shrinking is merely inherited but this frame has a scale or
    // reduction of its own, because those values have no other place. A font scale of 0.9 under an
    // inherited ShrinkText thus still gives a:normAutofit with its fontScale.
    if (has(TextFrameData::AutoFit) || (fit == TextAutoFit::ShrinkText && (isSmaller || isTighter))) {
        out.empty(fit == TextAutoFit::None || growsInColumns ? "a:noAutofit" : fit == TextAutoFit::ShapeToText ? "a:spAutoFit" : "a:normAutofit");
        if (fit == TextAutoFit::ShrinkText && isSmaller)
            out.attribute("fontScale", fractionOut(data.fontScale));
        if (fit == TextAutoFit::ShrinkText && isTighter)
            out.attribute("lnSpcReduction", fractionOut(data.lineReduction));
    }
    if (has(TextFrameData::Scene))
        writeScene3D(c, data.scene);
    // The schema allows either a:sp3d or a:flatTx, so flat text is written only if the frame sets
    // no 3D shape.
    if (has(TextFrameData::Shape))
        writeShape3D(c, data.shape);
    else if (has(TextFrameData::FlatText) && data.flatText)
        out.empty("a:flatTx").attribute("z", data.flatTextZ);
    // Notes that the shape grows after all, which the a:noAutofit written above no longer tells.
    if (growsInColumns) {
        out.start("a:extLst").start("a:ext").attribute("uri", kGrowsInColumns);
        out.empty("grows");
        out.end();
        out.end();
    }
    out.end();
}

// Answers the font of the first letters if the text is warped, otherwise null. writeTextBody uses
// it only as a yes or no.
zbase::tv_stdptr<KTextFontBase> bentLetters(AbstractTextFrame *frame)
{
    zbase::tv_stdptr<KTextFontBase> font;
    if (frame->testTxWarpGeometry() && isTextWarp(frame->frameData().warp) && frame->textstream())
        frame->textstream()->GetCurTextFont(0, font.put(), nullptr);
    return font;
}

static bool isUpsideDown(double degrees)
{
    // The remainder is the distance to the nearest half turn, whatever the number of full turns:
    // 200 gives 20 and -170 gives 10, both upside down, while 130 gives -50 and isn't. Exactly 45
    // away doesn't count.
    constexpr double Half = 180, Nearly = 45;
    return std::abs(std::remainder(degrees - Half, 2 * Half)) < Nearly;
}

void writeTextBody(WriteContext &c, const char *name, AbstractTextFrame *frame)
{
    // What a shape keeps has its places outside the text.
    const zav::RawParts *raw = std::exchange(c.raw, nullptr);
    // Null if the parent of the frame is no shape; the turning and the question about footers are
    // then skipped.
    const auto *shape = dynamic_cast<const AbstractShape *>(frame->getParent());
    c.xml.start(name);
    if (c.isInCell)
        c.xml.empty("a:bodyPr");
    else if (const double turn = shape && shape->parentGroup() && frame->upRight() ? turnOnPage(*shape) : 0; isUpsideDown(turn)) {
        // Others turn it with its group nevertheless: 66 would be 99 there.
        TextFrameProperty turnedBack(*frame);
        // Works on a copy, so the frame itself keeps its values. Instead of upright, the text gets
        // a rotation that takes the turn back: 0 in a shape turned by 180 is written as -180.
        turnedBack.resetUpRight();
        turnedBack.setTextFrameRotation(Angle::fromDegree(frame->textFrameRotation().degree() - turn));
        writeBodyProperties(c, "a:bodyPr", turnedBack);
    } else {
        writeBodyProperties(c, "a:bodyPr", *frame);
    }
    // Null if the frame has no text yet or a stream of another kind; both end in the single empty
    // paragraph below.
    auto *stream = dynamic_cast<KTextStreamBase *>(frame->textstream());
    // Text that nobody typed yet will look as new shapes want it.
    zav::KStyleSheet *sheet = stream ? nullptr : frame->getTextFrameStyleSheet();
    // With a stream, the list style comes from the box styles of its data, or stays empty without
    // them.
    if (stream && stream->data().boxStyles)
        stream->data().boxStyles->GetStyleSheet(TextTypeOther, &sheet);
    writeListStyle(c, "a:lstStyle", sheet, shape && c.host && c.host->isFooterOfItsOwn(shape));
    if (stream) {
        // Some programs take the colour of bent text from its letters alone.
        TextWriter(c, *stream, bentLetters(frame) != nullptr).write();
    } else {
        // As it will be once somebody looks at it: that alone must not change files.
        const QString own = languageTag(_zav_GetCurrentLanguage()), other = QStringLiteral("en-US");
        // A text body needs at least one paragraph. This one holds nothing but the language, with
        // en-US as the alternative unless it is the language already.
        c.xml.start("a:p").empty("a:endParaRPr").attribute("lang", own);
        if (own != other)
            c.xml.attribute("altLang", other);
        c.xml.end();
    }
    c.xml.end();
    // Gives the caller its raw parts back; a return added above would have to do the same.
    c.raw = raw;
}

}
