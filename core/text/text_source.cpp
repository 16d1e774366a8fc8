// From stored formats to what is seen: styles, theme, fonts and fields resolved.
#include "core/text/text_layout.h"

#include "core/base/ptr.h"
#include "core/base/strings.h"
#include "core/drawing/blip.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/theme.h"
#include "core/text/embedded_fonts.h"
#include "core/text/field.h"
#include "core/text/font_table.h"
#include "core/text/fonts.h"
#include "core/text/letter_case.h"
#include "core/text/math_face.h"
#include "core/text/numbering.h"
#include "core/text/shown_formats.h"
#include "core/text/shrunk_size.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/written_language.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <vector>

using drawing::Color;

// ----------------------------------------------------------------------------------------------------------- equality

static bool sameFetcher(const drawing::FillFetcher &a, const drawing::FillFetcher &b)
{
    // Compares the stored fills, not what the scheme colours make of them. TxCharFormat::isEqual
    // compares the resolved colour besides, so a solid fill whose scheme colour changed is still
    // found to differ.
    return a.getFill() == b.getFill();
}

bool TxCharFormat::hasInk() const
{
    // Plain fills are judged by the resolved colour, which txInkOf may have set to black where the
    // fill's own means nothing. Gradients, pictures and the like have no single colour, so the
    // fill itself answers.
    const bool isPlain = fill.isNull() || fill.type() == drawing::FillSolid;
    return !hidden && (outline.isVisible() || (isPlain ? color.isValid() && color.alpha() : fill.isVisible()));
}

QColor TxCharFormat::inkOfEffects() const
{
    const drawing::EffectList &all = effects.effects();
    const drawing::GlowEffect *glow = all.isNull() ? nullptr : all.getGlow();
    const drawing::InnerShadowEffect *inner = all.isNull() ? nullptr : all.getInnerShadow();
    const drawing::OuterShadowEffect *outer = all.isNull() ? nullptr : all.getOuterShadow();
    const drawing::PresetShadowEffect *preset = all.isNull() ? nullptr : all.getPresetShadow();
    // An outer shadow with no distance, blur, scaling or skew lies exactly beneath the letters and
    // shows nothing beside them.
    const bool isBeside = outer && (outer->distance || outer->blurRadius || outer->horizontalScale != 1 || outer->verticalScale != 1 || outer->horizontalSkew != drawing::Angle() || outer->verticalSkew != drawing::Angle());
    // The order decides which effect gives the colour: inner shadow, outer shadow, preset shadow,
    // glow. Those that can't be seen are null here, and one whose resolved colour is fully
    // transparent is passed over for the next. When none is left the answer is an invalid colour,
    // which isSeen() tests for.
    for (const drawing::Color *color : { inner && (inner->distance || inner->blurRadius) ? &inner->color : nullptr, isBeside ? &outer->color : nullptr, preset ? &preset->color : nullptr,
             glow && glow->radius ? &glow->color : nullptr }) {
        if (color && effects.resolve(*color).alpha())
            return effects.resolve(*color);
    }
    return {};
}

bool TxCharFormat::isSeen() const { return hasInk() || (!hidden && inkOfEffects().isValid()); }

bool TxCharFormat::isEqual(const TxCharFormat &o) const
{
    // Fields are listed by hand. One that is added to the format and changes how letters look has
    // to be added here, too, or TxParaSource::isEqual takes paragraphs that look different for the
    // same.
    return size == o.size && latin == o.latin && asian == o.asian && complex == o.complex && complexSize == o.complexSize && symbolFont == o.symbolFont
        && latinHeavy == o.latinHeavy && latinAscent == o.latinAscent && latinDescent == o.latinDescent && asianHeavy == o.asianHeavy && symbolText == o.symbolText && bold == o.bold
        && italic == o.italic && kerning == o.kerning && emboss == o.emboss && shadow == o.shadow && hidden == o.hidden
        && underline == o.underline && strike == o.strike && capitals == o.capitals && position == o.position
        && language == o.language && otherLanguage == o.otherLanguage && math == o.math && spacing == o.spacing && color == o.color && highlight == o.highlight
        && underlineColor == o.underlineColor && sameFetcher(fill, o.fill) && outline.getLine() == o.outline.getLine()
        && effects.effects() == o.effects.effects();
}

void TxCharFormat::takeRoomOf(const QString &font)
{
    // An embedded font has its own name here and needs nothing.
    const TxFontFit *fit = TxFonts::fitOf(font);
    if (!fit || latin == font || latin != TxFonts::substitute(font))
        return;
    latinAscent = fit->ascent;
    latinDescent = fit->descent;
    // The fit's spacing is a part of the font size: 0.01 at a size of 240 adds 2.4 to each letter.
    // It is added to the spacing that the run has, so a second call would widen the letters twice.
    spacing += (bold || latinHeavy ? fit->boldSpacing : fit->spacing) * size;
}

static bool sameBytes(ZVALUE a, ZVALUE b)
{
    // The same block is equal without a look inside. Null equals null alone.
    return a == b || (a && b && KSharedBlock::isEqual(a, b));
}

bool TxParaFormat::isEqual(const TxParaFormat &o) const
{
    return align == o.align && level == o.level && baselineAlign == o.baselineAlign && lineSpacing == o.lineSpacing
        && spaceBefore == o.spaceBefore && spaceAfter == o.spaceAfter && left == o.left && first == o.first
        && right == o.right && rightToLeft == o.rightToLeft && kinsoku == o.kinsoku && breakInWord == o.breakInWord
        && hanging == o.hanging && notFirst == o.notFirst && notLast == o.notLast && sameBytes(tabs, o.tabs);
}

static bool sameBullet(const TxBullet &a, const TxBullet &b)
{
    return a.text == b.text && a.picture == b.picture && a.format == b.format && a.number == b.number && a.list == b.list;
}

bool TxParaSource::isEqual(const TxParaSource &o) const
{
    auto sameSegment = [](const TxSegment &a, const TxSegment &b) {
        return a.length == b.length && a.format == b.format && a.heavy == b.heavy && a.upright == b.upright
            && a.size == b.size && a.kind == b.kind && a.family == b.family && a.cell == b.cell && a.ascent == b.ascent
            && a.descent == b.descent;
    };
    // The sizes of formats, segments and map have to be compared before their std::equal calls:
    // these take no end for the second list and would read behind it if it were shorter. The
    // segments of the bullets give both ends and need no such test.
    return text == o.text && width == o.width && isUnbroken == o.isUnbroken && leastHeight == o.leastHeight && reduction == o.reduction
        && para.isEqual(o.para) && sameBullet(bullet, o.bullet) && formats.size() == o.formats.size()
        && segments.size() == o.segments.size() && map.size() == o.map.size()
        && std::equal(segments.begin(), segments.end(), o.segments.begin(), sameSegment)
        && std::equal(bullet.segments.begin(), bullet.segments.end(), o.bullet.segments.begin(), o.bullet.segments.end(), sameSegment)
        && std::equal(map.begin(), map.end(), o.map.begin(),
            [](TxMapEntry a, TxMapEntry b) {
                return a.stream == b.stream && a.display == b.display && a.whole == b.whole;
            })
        && std::equal(formats.begin(), formats.end(), o.formats.begin(),
            [](const TxCharFormat &a, const TxCharFormat &b) { return a.isEqual(b); });
}

// ------------------------------------------------------------------------------------------------------------ spacing

/// Gives the signs without a width among the last segments, which share a format, one without spacing.
static void closeUpThinSigns(TxParaSource &out, int firstSegment)
{
    // There must be at least one segment from firstSegment on, since first() is asked for its
    // format. They are copied and cut off, then put back piece by piece.
    const QVector<TxSegment> whole = out.segments.mid(firstSegment);
    const int format = whole.first().format;
    int closed = -1;
    out.segments.resize(firstSegment);
    for (TxSegment part : whole) {
        // The end is fixed before part.length changes. A segment of five characters whose third is
        // a joiner becomes three, with lengths 2, 1 and 2, and the middle one gets the format
        // without spacing. That format is made at the first such sign and used again for the
        // others, so at most one is added for each call.
        for (const int end = part.start + part.length; part.start < end; part.start += part.length) {
            part.length = txStretch(out.text, part.start, end);
            part.format = txHasWidth(out.text, part.start) ? format : closed;
            if (part.format < 0) {
                part.format = closed = out.formats.size();
                out.formats.append(out.formats.at(format));
                out.formats.last().spacing = 0;
            }
            out.segments.append(part);
        }
    }
}

// ------------------------------------------------------------------------------------------------------------- reader

struct TxSourceReader::Private {
    ITextStream *stream;
    AbstractTextStream *bags; ///< the stream, as far as it tells how runs are stored
    drawing::IThemeAgent *theme;
    IKFontTable *table;
    KFontTable *fonts;
    drawing::SchemeColorInterpreter colors;
    double scale;
    TxUpright upright;
    int letters = 0; ///< that stand upright by themselves
    IKOMathTextFace *math = nullptr;
    double width = 0;
    int para = 0;
    int nextField = 0;
    TxNumbering numbering;
    /// A run may go on over several paragraphs.
    int span = -1;
    TxBeanGCPRange spanRange;
    TxCharFormat spanFormat;
    zbase::tv_stdptr<KTextFontBase> spanFont; ///< fetched for fields and new formats

    /// What runs look like: mostly a few formats take turns. They stay for the next paragraph while it follows the same styles.
    struct Known {
        // The reference keeps the bag alive, so that an equal address in moveTo() means the same
        // bag and not a new one in its place.
        zav::KPropertyBagRef chp;
        TxCharFormat format;
        int index = -1; ///< among the paragraph's formats
    };
    static constexpr size_t MostKnown = 32;
    std::vector<Known> known;
    size_t current = 0, nextKnown = 0;
    bool beginsParagraph = true;
    QList<zav::KStyle *> charStyles;
    struct {
        zav::KPropertyBagRef pap;
        zbase::tv_stdptr<KTextParaBase> para;
        TxParaFormat format;
    } lastPara;
    bool isSamePara = false; ///< formatted as the one before

    struct Face {
        QString family;
        QString name;
        bool isOwn = false; ///< that font, not another in its place
        bool heavy = false;
    };
    Face face(int id, int style, int language) const;
    TxCharFormat format(KTextFontBase *font) const;
    TxParaFormat paraFormat(KTextParaBase *para) const;
    /// Null behind the last one.
    KTextParaBase *nextPara(TxBeanGCPRange *range);
    /// A stream in the look of a pane may show each paragraph in its own way.
    bool isPlain() const { return bags && static_cast<ITextStream *>(bags) == stream; }
    void forgetFormats(int span);
    bool moveTo(int pos);
    int addFormat(TxParaSource &out);
    void addField(TxParaSource &out, KPlaceholderFilter *filter, int pos);
    int addMath(TxParaSource &out, int pos, int end);
    void addBullet(TxParaSource &out, KTextParaBase *para, int start);
};

static bool isGeometricShape(QChar c)
{
    return c.unicode() >= 0x25A0 && c.unicode() <= 0x25FF;
}

static bool isSymbolCode(QChar c)
{
    return c.unicode() >= 0xF020 && c.unicode() <= 0xF0FF;
}

TxSourceReader::Private::Face TxSourceReader::Private::face(int id, int style, int language) const
{
    Face face;
    // A theme reference becomes an id of the table first. An id below 0 or one that the table
    // doesn't know gives an empty face, and callers choose what stands in for it.
    if (TxThemeFont::isReference(id))
        id = _TxFontFamilyParse(id, theme, table, language);
    TxFontFamilyName named;
    if (id < 0 || !table || FAILED(table->GetAt(id, &named)))
        return face;
    face.name = named.name();
    face.family = fonts ? fonts->renderFamily(id, style) : TxFonts::installedFamily(face.name);
    if (face.family.isEmpty())
        face.family = TxFonts::substitute(face.name);
    face.isOwn = face.family == face.name || TxEmbeddedFonts::isOfDocument(face.family);
    face.heavy = !face.isOwn && TxFonts::isHeavy(face.name) && !TxFonts::isHeavy(face.family);
    return face;
}

template <class Holder>
static auto inner(ZVALUE value) -> decltype(reinterpret_cast<Holder *>(value)->inner())
{
    // Null and holders without content both give this empty value, so callers can ask isNull() and
    // the like at once. It is static because inner() may answer by reference, and that has to
    // outlive the call.
    static const std::decay_t<decltype(reinterpret_cast<Holder *>(value)->inner())> none {};
    const auto *holder = reinterpret_cast<Holder *>(value);
    return holder && holder->hasInner() ? holder->inner() : none;
}

TxCharFormat txInkOf(KTextFontBase *font, drawing::IThemeAgent *theme, const drawing::SchemeColorInterpreter &colors)
{
    TxCharFormat f;
    f.hidden = int(font->GetPropA(Chp::Vanish, nullptr));
    const drawing::Outline &outline = inner<drawing::DlOutline>(font->GetPropA(Chp::Outline, nullptr));
    if (!outline.isNull())
        f.outline = drawing::OutlineFetcher(colors, outline);
    const drawing::EffectList &effects = inner<drawing::DlEffectList>(font->GetPropA(Chp::Effects, nullptr));
    if (!effects.isNull())
        f.effects = drawing::EffectListFeather(effects, colors);
    f.underline = int(font->GetPropA(Chp::Underline, nullptr));
    drawing::Fill fill = inner<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr));
    if (fill.isNull())
        fill = drawing::Fill(Color(Color::Text1));
    if (font->HasTextAction()) {
        QColor own;
        const drawing::ThemeHyperlinkScheme *links = theme ? theme->hyperlinkScheme() : nullptr;
        // Links are underlined unless the theme says otherwise; without a theme they are, too.
        // What the link itself asks for comes next.
        int underline = !links || links->underline() == drawing::ThemeHyperlinkScheme::Underlined;
        const bool asked = font->GetHlinkUnderline(underline);
        const bool isFollowed = font->TextActionTriggered();
        const bool hasOwn = isFollowed ? font->GetFolHlinkClr(&own) : font->GetHlinkClr(&own);
        // An own colour that is none: the link looks like other text.
        if (!hasOwn || own.isValid())
            fill = drawing::Fill(hasOwn ? Color::fromQColor(own) : Color(isFollowed ? Color::FollowedHyperlink : Color::Hyperlink));
        // An underline that the run has of its own, a wavy one for example, stays unless the link
        // asks for its line expressly.
        if (underline && (asked || !f.underline))
            f.underline = TxUnderlineSingle;
    }
    f.fill = drawing::FillFetcher(colors, fill);
    f.color = f.fill.fillColor();
    // Without a theme, scheme colours mean nothing; text must still be seen.
    if (!f.color.isValid() && fill.type() != drawing::FillNone)
        f.color = Qt::black;
    if (f.underline) {
        // When the underline uses the fill of the text, underlineColor stays unset.
        const auto &underline = inner<drawing::DlTextUnderlineFill>(font->GetPropA(Chp::UnderlineFill, nullptr));
        if (!underline.useTextFill && !underline.fill.isNull())
            f.underlineColor = drawing::FillFetcher(colors, underline.fill).fillColor();
    }
    return f;
}

TxCharFormat TxSourceReader::Private::format(KTextFontBase *font) const
{
    TxCharFormat f = txInkOf(font, theme, colors);
    auto number = [font](uint32_t id) { return int(font->GetPropA(id, nullptr)); };
    f.bold = number(Chp::Bold);
    f.italic = number(Chp::Italic);
    f.language = number(Chp::Language);
    f.otherLanguage = number(Chp::AltLanguage);
    // Bit 0 is bold, bit 1 italic: a bold italic run asks the font table for style 3.
    const int style = (f.bold ? 1 : 0) | (f.italic ? 2 : 0);

    const Face latinFace = face(number(Chp::FontLatin), style, f.language);
    f.latin = latinFace.family.isEmpty() ? TxFonts::substitute(QStringLiteral("Calibri")) : latinFace.family;
    f.latinHeavy = latinFace.heavy;
    // Set when the run's Latin font is a symbol font that isn't there. Its letters are codes for
    // signs then, and showSigns() looks them up under symbolFont.
    f.symbolText = TxFonts::isSymbolFont(latinFace.name) && !latinFace.isOwn;
    if (f.symbolText)
        f.symbolFont = latinFace.name;

    // Below 0 no font is stated for that script. The family stays empty, and addSegments() takes
    // the Latin one in its place.
    const int asian = number(Chp::FontAsian), complex = number(Chp::FontComplex), symbol = number(Chp::FontSymbol);
    if (asian >= 0) {
        const Face asianFace = face(asian, style, f.language);
        f.asian = asianFace.family;
        f.asianHeavy = asianFace.heavy;
    }
    if (complex >= 0) {
        const Face complexFace = face(complex, style, f.language);
        f.complex = complexFace.family;
        f.complexSize = complexFace.isOwn ? 1 : TxFonts::lentSize(complexFace.family, complexFace.family, f.bold);
    }
    if (symbol >= 0 && !f.symbolText)
        f.symbolFont = face(symbol, style, f.language).name;

    if (const QString instead = TxFonts::familyInstead(); !instead.isEmpty() && !f.symbolText)
        f.latin = f.asian = f.complex = instead;

    int size = 0;
    font->GetSize(&size);
    constexpr int Smallest = 20; // a point
    f.size = scale == 1 ? size : qMax(Smallest, txShrunkSize(size, scale));
    const int kerning = number(Chp::Kerning);
    // Sizes are in twips, the threshold in hundredths of a point: 12 points are 240 twips, and 240
    // * 5 reaches a threshold of 1200. The stored size is compared, not the shrunk one, so text
    // that is made to fit keeps its kerning.
    f.kerning = kerning > 0 && size * 5 >= kerning;
    // From hundredths of a point to twips: 100 becomes 20 at full scale and 10 at a scale of 0.5.
    f.spacing = txLetterSpacing(font) / 5.0 * scale;
    // Needs size, bold, latinHeavy, latin and spacing as they are by now, so it can't move further
    // up.
    f.takeRoomOf(latinFace.name);
    f.position = number(Chp::Position);
    f.capitals = number(Chp::Capitals);
    f.strike = number(Chp::Strike);
    f.emboss = number(Chp::Emboss);
    f.shadow = number(Chp::Shadow);
    // Without a face from setMath(), or when that has no equations, such runs are read as ordinary
    // text.
    f.math = math && number(Chp::Math);

    const drawing::Fill &highlight = inner<drawing::DlFill>(font->GetPropA(Chp::Highlight, nullptr));
    if (!highlight.isNull())
        f.highlight = drawing::FillFetcher(colors, highlight).fillColor();
    return f;
}

TxParaFormat TxSourceReader::Private::paraFormat(KTextParaBase *para) const
{
    TxParaFormat f;
    auto number = [para](uint32_t id) { return int(para->GetPropA(id, nullptr, nullptr)); };
    f.align = number(Pap::Alignment);
    f.level = qBound(0, number(Pap::Level), TxMaxLevel);
    f.baselineAlign = number(Pap::BaselineAlign);
    f.lineSpacing = number(Pap::LineSpacing);
    f.spaceBefore = number(Pap::SpaceBefore);
    f.spaceAfter = number(Pap::SpaceAfter);
    f.left = TxIndent::amount(number(Pap::LeftIndent));
    f.first = TxIndent::amount(number(Pap::FirstIndent));
    f.right = TxIndent::amount(number(Pap::RightIndent));
    // The other bit of this property only remembers an alignment and says nothing about the
    // direction.
    f.rightToLeft = number(Pap::RightToLeft) & 1;
    int isSilent = 0;
    // Paragraphs that say nothing about it follow these line breaking rules, too; only a stated 0
    // turns them off.
    f.kinsoku = para->GetPropA(Pap::Kinsoku, nullptr, &isSilent) || isSilent;
    f.breakInWord = number(Pap::BreakInWord);
    f.hanging = number(Pap::HangingPunctuation);
    if (IKTextEnv *document = stream->GetTextEnv()) {
        f.notFirst = toQString(document->GetDocumentText13());
        f.notLast = toQString(document->GetDocumentText14());
    }
    f.tabs = para->GetPropA(Pap::TabStops, nullptr, nullptr);
    return f;
}

KTextParaBase *TxSourceReader::Private::nextPara(TxBeanGCPRange *range)
{
    if (para >= stream->GetParaCount())
        return nullptr;
    zav::KPropertyBagRef pap;
    // The same bag, or one with equal content, means that paragraph and format of the last call
    // still hold and needn't be read again. That is asked only of a plain stream: one with the
    // look of a pane may show two paragraphs with equal bags differently.
    isSamePara = isPlain() && SUCCEEDED(bags->GetCurPapx(para, pap.put(), range, 0)) && pap && lastPara.pap
        && (pap.get() == lastPara.pap.get() || isEqualPropertyBag(lastPara.pap.get(), pap.get()));
    if (!isSamePara) {
        lastPara.pap = pap;
        if (FAILED(stream->GetCurTextPara(para, lastPara.para.put(), range)) || !lastPara.para)
            return nullptr;
        lastPara.format = paraFormat(lastPara.para.get());
    }
    // From here on this is the index of the paragraph that comes next, which is why next() asks
    // for the height of para - 1. A failed read above returns before it. The answered object
    // belongs to lastPara and holds until the next call.
    ++para;
    return lastPara.para.get();
}

/// At the first run of a paragraph: those that it can't use.
void TxSourceReader::Private::forgetFormats(int span)
{
    beginsParagraph = false;
    // The indexes point into the formats of the paragraph before, and a new one begins with an
    // empty list. The formats themselves can stay known.
    for (Known &format : known)
        format.index = -1;
    if (isSamePara)
        return;
    // Equal run properties look alike only under the same styles, so the style list of the first
    // run is compared with the last one. Where the stream isn't plain no font is fetched here, and
    // the missing font clears all that is known.
    if (isPlain())
        stream->GetCurTextFont(span, spanFont.put(), nullptr);
    const QList<zav::KStyle *> styles = spanFont ? spanFont->styleList() : QList<zav::KStyle *>();
    if (!spanFont || styles != charStyles)
        known.clear();
    charStyles = styles;
}

/// Makes the run that holds the position the current one.
bool TxSourceReader::Private::moveTo(int pos)
{
    // Most calls end here or in the list of known formats below; resolving a font is the slow way.
    if (span >= 0 && pos >= spanRange.start && pos < spanRange.end())
        return true;
    // Right behind the current run comes the next index, which saves a search. After a jump, and
    // at the start of a paragraph, where next() has set span to -1, the stream has to locate it.
    int index = span >= 0 && pos == spanRange.end() ? span + 1 : stream->LocateSpanGCP(pos);
    zav::KPropertyBagRef chp;
    if (index < 0 || (bags && FAILED(bags->GetCurChpx(index, chp.put(), &spanRange))))
        return false;
    span = index;
    spanFont.reset();
    if (beginsParagraph)
        forgetFormats(index);
    // Without a bag there is nothing to compare, and the run is formatted anew. The address is
    // compared first, since comparing contents costs more.
    for (current = 0; chp && current < known.size(); ++current) {
        const zav::KPropertyBag *other = known[current].chp.get();
        if (other == chp.get() || isEqualPropertyBag(other, chp.get())) {
            spanFormat = known[current].format;
            return true;
        }
    }
    // spanFont may be there already from forgetFormats(). On the way through the known formats it
    // stays null, so whoever needs it later has to fetch it, as addField() does.
    if (!spanFont && (FAILED(stream->GetCurTextFont(index, spanFont.put(), &spanRange)) || !spanFont))
        return false;
    spanFormat = format(spanFont.get());
    current = known.size();
    if (known.size() < MostKnown)
        known.emplace_back();
    else
        current = nextKnown++ % MostKnown;
    known[current] = { chp, spanFormat, -1 };
    return true;
}

/// Index of the current run's format among the paragraph's.
int TxSourceReader::Private::addFormat(TxParaSource &out)
{
    // Runs that look alike share one entry of the paragraph. The index is a reference into the
    // known formats, so it is remembered for the next run as well.
    int &index = known[current].index;
    if (index < 0) {
        index = out.formats.size();
        out.formats.append(spanFormat);
    }
    return index;
}

namespace {
/// Takes the text that a field shows.
class FieldText final : public KTextRenderBase {
public:
    HRESULT AddSpan(const WCHAR *span, int n, IKTextFont *, int, int) override
    {
        // A field may hand over its text in several spans, so they are joined.
        text += QString::fromUtf16(span, n);
        return S_OK;
    }
    QString text;
};
}

static void addMap(TxParaSource &out, int stream, int display)
{
    // Plain text needs one entry, however many runs it has.
    if (!out.map.isEmpty() && stream == display && !out.map.last().whole) {
        out.map.last().stream += stream;
        out.map.last().display += display;
    } else {
        out.map.append({ stream, display, stream != display });
    }
}

void TxSourceReader::Private::addField(TxParaSource &out, KPlaceholderFilter *filter, int pos)
{
    if (!spanFont)
        stream->GetCurTextFont(span, spanFont.put(), nullptr);
    FieldText shown;
    // The filter gets the font of the run for this call only; it is shared with the stream, so it
    // is taken away again afterwards.
    filter->SetChpx(spanFont.get());
    filter->SetRunRange(pos, 1);
    filter->renderSpan(&shown);
    filter->SetChpx(nullptr);
    // A paragraph mark in a field's text would end the paragraph in the middle. A line separator
    // takes as much room in the text, so positions keep.
    shown.text.replace(QChar(TxParagraphMark), QChar(QChar::LineSeparator));
    out.text += shown.text;
    addMap(out, 1, shown.text.size());
}

/// Puts the equation at the position into the text. Returns where it ends; the position itself when there is none.
int TxSourceReader::Private::addMath(TxParaSource &out, int pos, int end)
{
    TxBeanGCPRange range;
    if (!math->mathRangeAt(pos, &range) || range.end() <= pos)
        return pos;
    // Begins at the position, even inside an equation, and ends with the paragraph: for an
    // equation from 10 to 20, position 12 and an end of 18 leave 6 characters from 12 on.
    range = { pos, qMin(range.end(), end) - pos };
    const IMathLayout *layout = math->layout(range, mathWidth(out.para, width), scale, stream);
    // No layout: the caller gets the position back and reads the characters as ordinary text.
    if (!layout || layout->lineCount() < 1)
        return pos;
    const int format = addFormat(out);
    constexpr QChar Box(0x25A1); // has a width in every font, which the cell changes
    const int from = out.text.size();
    // Each line of the equation is one box character, with a separator between two: three lines
    // make five characters and three segments. The segments are made here and don't pass through
    // addSegments().
    for (int line = 0; line < layout->lineCount(); ++line) {
        if (line)
            out.text += QChar(QChar::LineSeparator);
        const MathBox box = layout->box(line);
        TxSegment segment;
        segment.start = out.text.size();
        segment.length = 1;
        segment.format = format;
        segment.family = spanFormat.latin;
        segment.kind = TxSegment::Math;
        segment.mathLine = line;
        segment.cell = qMax(1.0, double(box.width));
        segment.ascent = box.ascent;
        segment.descent = box.descent;
        out.segments.append(segment);
        out.text += Box;
    }
    // One entry for each, so that two neighbours stay apart.
    out.map.append({ range.length, out.text.size() - from, true });
    out.hasMath = true;
    return range.end();
}

// -------------------------------------------------------------------------------------------------- fonts by script

static const QString across = QStringLiteral("，、。：；！？…（）｛｝〔〕【】《》〈〉「」『』［］");
// Index for index the partner of the list above: "，" at 0 there becomes "︐" at 0 here. Both have
// to stay equally long and in the same order, with signs of one UTF-16 unit, since exchanged() and
// writeVertically() use the position in one for the other.
static const QString down = QStringLiteral("︐︑︒︓︔︕︖︙︵︶︷︸︹︺︻︼︽︾︿﹀﹁﹂﹃﹄﹇﹈");

static QString exchanged(QString text, const QString &signs, const QString &others)
{
    for (QChar &c : text) {
        const int at = signs.indexOf(c);
        if (at >= 0)
            c = others.at(at);
    }
    return text;
}

QString withoutVerticalForms(QString text) { return exchanged(std::move(text), down, across); }
QString withVerticalForms(QString text) { return exchanged(std::move(text), across, down); }

/// Gives punctuation its form for vertical lines. False: the character lies along the line, as letters do.
static bool writeVertically(QChar &c)
{
    static const QString along = QStringLiteral("ー～〜—–―‥‘’“”");
    const int at = across.indexOf(c);
    if (at >= 0)
        c = down.at(at);
    const bool isHalfWide = c >= QChar(0xFF61) && c <= QChar(0xFFDC); // upright, they would need twice their room
    return !along.contains(c) && !isHalfWide;
}

constexpr int MostMarks = 4; // that any whole sign has

/// Many fonts have letters with accents but no accents alone, which would come from another font and stand beside their
/// letter, or can't put two above each other. The letter becomes the whole sign, and the accent's place stays, since
/// positions count.
static void composeAccents(QString &text, int from, int last, const QString &family)
{
    const QChar joiner(0x200D);
    int letter = last;
    QString marks;
    // Called for one mark after the other, so earlier ones may already be joiners. In a font
    // without accents, "a" with circumflex and acute first becomes "â" and a joiner, then "ấ" and
    // two joiners: still three characters. The walk back ends at from, where the run begins.
    for (; letter > from && (text.at(letter) == joiner || text.at(letter).isMark()); --letter) {
        if (marks.size() > MostMarks)
            return;
        if (text.at(letter) != joiner)
            marks.prepend(text.at(letter));
    }
    // A single accent that the font has can be set by the font itself.
    if (marks.size() == 1 && TxFonts::hasCharacter(family, marks.at(0).unicode()))
        return;
    const QString whole = (text.at(letter) + marks).normalized(QString::NormalizationForm_C);
    // There is no whole sign for this letter, or the font lacks it; the text stays as it was
    // typed.
    if (whole.size() != 1 || !TxFonts::hasCharacter(family, whole.at(0).unicode()))
        return;
    text[letter] = whole.at(0);
    std::fill(text.begin() + letter + 1, text.begin() + last + 1, joiner);
}

/// The font for the letter with the accents from a position on: another one where the text's own can't write them.
static QString familyWithAccents(const QString &text, int letter, int from, const QString &family)
{
    const auto isVariation = [](QChar c) { return c.unicode() >= 0xFE00 && c.unicode() <= 0xFE0F; };
    int end = from;
    while (end < text.size() && text.at(end).isMark() && !isVariation(text.at(end)))
        ++end;
    if (end == from)
        return family;
    // Normalizing sorts marks by the square of their number.
    const QString sign = text.mid(letter, end - letter), whole = end - from > MostMarks ? sign : sign.normalized(QString::NormalizationForm_C);
    const auto canWrite = [](const QString &font, const QString &signs) {
        return std::all_of(signs.begin(), signs.end(), [&](QChar c) { return TxFonts::hasCharacter(font, c.unicode()); });
    };
    // The text's own font will do when it has letter and accents, or the whole sign, which
    // composeAccents() puts in afterwards. If not, a whole sign is sought in any font, and letters
    // without one get the lending font, provided that it can write all parts.
    if (canWrite(family, sign) || (whole.size() == 1 && canWrite(family, whole)))
        return family;
    if (whole.size() == 1)
        return TxFonts::familyFor(whole.at(0).unicode(), family);
    const QString lender = TxFonts::letterLender(family);
    return canWrite(lender, sign) ? lender : family;
}

/// Codes of a missing symbol font become the Unicode characters that look like them. Returns the codes, each where its sign is now,
/// and 0 for letters.
static std::vector<ushort> showSigns(TxParaSource &out, int from, const TxCharFormat &f)
{
    const QString typed = out.text.mid(from);
    // One code for each UTF-16 unit behind from, which addSegments() relies on when it looks up
    // codes[i - from]. Here all are 0, the answer for text without codes.
    std::vector<ushort> codes(size_t(typed.size()));
    const auto isCode = [&f](QChar c) { return (f.symbolText && c.unicode() >= 0x20 && c.unicode() <= 0xFF) || isSymbolCode(c); };
    if (std::none_of(typed.begin(), typed.end(), isCode))
        return codes;
    codes.clear();
    out.text.truncate(from);
    for (const QChar c : typed) {
        // The low byte is the code: 0xF0B7 and 0xB7 ask for the same sign. Where none is known,
        // the typed character stays.
        const uint32_t sign = isCode(c) ? TxFonts::symbolCharacter(f.symbolFont, c.unicode() & 0xFF) : 0;
        out.text += sign ? QString::fromUcs4(&sign, 1) : QString(c);
        // Only the units that were just added get the value, so both halves of a surrogate pair
        // carry the code.
        codes.resize(size_t(out.text.size() - from), isCode(c) ? c.unicode() : 0);
    }
    // Each code became one unit, and the map still fits.
    if (out.text.size() == from + typed.size())
        return codes;
    // One that takes two characters still stands for one stored letter.
    std::vector<TxMapEntry> entries;
    // Takes the entries of this run off the map, last one first, until they cover all that was
    // typed. If the run shares a plain entry with text before it, that is split: of 8 characters
    // with 3 typed here, 5 go back and 3 are worked on.
    for (int left = typed.size(); left > 0 && !out.map.isEmpty(); left -= entries.back().display) {
        TxMapEntry entry = out.map.takeLast();
        if (const int before = entry.display - left; before > 0) {
            out.map.append({ before, before });
            entry = { left, left };
        }
        entries.push_back(entry);
    }
    // Now from first to last. Of three plain letters whose second became a surrogate pair, the
    // first joins the entry before, the second gets an entry of 1 and 2, the third one of 1 and 1.
    // Whole entries keep their stored length and only get the new count of shown units.
    for (int at = from; !entries.empty(); entries.pop_back()) {
        const TxMapEntry entry = entries.back();
        const int start = at;
        for (int i = 0; i < entry.display; ++i) {
            const int length = codes[size_t(at - from)] && out.text.at(at).isHighSurrogate() ? 2 : 1;
            if (!entry.whole)
                addMap(out, 1, length);
            at += length;
        }
        if (entry.whole)
            out.map.append({ entry.stream, at - start, true });
    }
    return codes;
}

/// Some fonts draw these bare beside other capitals of the same piece, but "Ή" is "or", "Η" an article.
static bool isGreekCapitalWithAccent(QChar c)
{
    return c.script() == QChar::Script_Greek && c.isUpper() && c.decompositionTag() == QChar::Canonical;
}

/// Never 0. Of mixed texts only these letters count. stated: what the text says, unless they are of another language.
static int languageOfAsianLetters(QString text, int stated)
{
    const auto end = std::remove_if(text.begin(), text.end(), [](QChar c) { return TxFonts::scriptOf(c.unicode()) != TxFonts::Asian; });
    text.truncate(int(end - text.begin()));
    // The stated language is kept when it is a CJK one and its letters can be these. Otherwise the
    // letters decide, and Chinese is taken when they don't tell.
    if (__IsCjk(stated) && isWrittenWith(stated, text))
        return stated;
    constexpr int Chinese = 0x804;
    const int language = languageOfLetters(text);
    return language ? language : Chinese;
}

namespace {

/// A paragraph for its runs: each of them asks about all others, which are read once.
class WholeText {
public:
    QStringRef after; ///< behind the part that is known yet

    const QString &typed() const { return m_typed; } ///< signs in place of codes, but no capitals in place of letters
    // Takes only what is new. The text before may have got capitals since, but this copy keeps it
    // as it was typed; so add() has to come before addSegments() writes them.
    void add(const QString &text) { m_typed += text.midRef(m_typed.size()); }

    int asianLanguage(int stated)
    {
        // 0 means not asked yet, which works because languageOfAsianLetters() doesn't answer 0.
        // All languages that aren't CJK share one entry, as they have no influence on the answer.
        int &language = m_languages[__IsCjk(stated) ? stated : 0];
        if (!language)
            language = languageOfAsianLetters(m_typed + after, stated);
        return language;
    }

    /// Which fonts show quotes, dashes and dots, which Chinese and Latin texts have in common: wide ones where Chinese letters stand
    /// on either side. Asked from the first sign to the last.
    TxFonts::Script scriptOfSharedSign(int at, bool cjk)
    {
        TxFonts::Script script = TxFonts::Latin;
        // Goes on where the last question ended, so a paragraph is read once, however many signs
        // it has. A sign before that point would find nothing left to read and get Latin, hence
        // the order from first to last. In “中文” the opening quote finds a Chinese letter behind
        // it, and the closing one takes over that answer.
        for (; m_read <= at; ++m_read) {
            const QChar c = m_typed.at(m_read);
            const int opens = QStringLiteral("‘“").indexOf(c), closes = QStringLiteral("’”").indexOf(c);
            if (closes >= 0 && m_opened[closes]) {
                script = *m_opened[closes]; // looks like the one that opened
                m_opened[closes].reset();
            } else if (opens >= 0 || m_read == at) {
                // Opening quotes are judged even when they are only passed, since their closing
                // one may be asked for later.
                script = scriptAround(m_read, cjk);
            }
            if (opens >= 0)
                m_opened[opens] = script;
            if (isLetter(c))
                m_before = c;
        }
        return script;
    }

private:
    static bool isAsian(QChar c) { return TxFonts::scriptOf(c.unicode()) == TxFonts::Asian; }
    static bool isLetter(QChar c) { return c.isLetter() || isAsian(c); }

    /// The first letter from a position on, which moves there.
    static QChar letterIn(const QString &text, int end, int *at)
    {
        while (*at < end && !isLetter(text.at(*at)))
            ++*at;
        return *at < end ? text.at(*at) : QChar();
    }

    TxFonts::Script scriptAround(int at, bool cjk)
    {
        // A Chinese letter before the sign settles it; only otherwise is the next letter sought,
        // first in what is known and then in the rest of the paragraph. Without letters on either
        // side the language of the run decides.
        if (isAsian(m_before))
            return TxFonts::Asian;
        m_next = std::max(m_next, at + 1);
        QChar letter = letterIn(m_typed, m_typed.size(), &m_next);
        if (letter.isNull() && !after.isEmpty()) {
            // This position counts in the string that after refers to, not in m_typed. It is kept
            // between calls, so after has to refer to the same string each time.
            m_nextAfter = std::max(m_nextAfter, after.position());
            letter = letterIn(*after.string(), after.position() + after.size(), &m_nextAfter);
        }
        return isAsian(letter) || (letter.isNull() && m_before.isNull() && cjk) ? TxFonts::Asian : TxFonts::Latin;
    }

    QString m_typed;
    std::map<int, int> m_languages;
    std::optional<TxFonts::Script> m_opened[2]; ///< of single and double quotes
    int m_read = 0, m_next = 0, m_nextAfter = 0;
    QChar m_before; ///< the last letter that was read
};

}

/// Splits what was added to the text from a position on into pieces of one font.
static void addSegments(TxParaSource &out, int from, int format, TxUpright upright, WholeText &whole)
{
    constexpr double SmallCapital = 0.8;
    static const QString sharedSigns = QStringLiteral("‘’“”—…");
    // A reference into the list: nothing may be appended to the formats while this function runs.
    const TxCharFormat &f = out.formats.at(format);
    const bool cjk = __IsCjk(f.language), rightToLeft = runsToLeft(f.language);
    // The toolkit would take the letters that a font for other scripts lacks from a font of the computer's country.
    const bool hasLatin = TxFonts::hasCharacter(f.latin, 'a');
    constexpr int Japanese = 0x411;
    // Foreign programs often call texts English: then their letters tell whose signs these are.
    const auto asianLanguage = [&] { return cjk ? f.language : whole.asianLanguage(f.otherLanguage); };
    TxFonts::Script previous = cjk ? TxFonts::Asian : TxFonts::Latin;
    // This goes first, as it can change the length of the text. Then whole takes the signs in
    // place of the codes, and only after that are capitals written.
    const std::vector<ushort> codes = showSigns(out, from, f);
    whole.add(out.text);
    double capital = 1; ///< the size of the last letter, which signs behind it have, too
    TxSegment piece;
    piece.start = from;
    // Ends the current piece before a position and lets the next one begin there. Empty pieces are
    // dropped.
    auto close = [&](int end) {
        piece.length = end - piece.start;
        if (piece.length > 0)
            out.segments.append(piece);
        piece.start = end;
    };
    for (int i = from; i < out.text.size();) {
        const QChar first = out.text.at(i);
        int length = 1;
        uint32_t c = first.unicode();
        if (first.isHighSurrogate() && i + 1 < out.text.size() && out.text.at(i + 1).isLowSurrogate()) {
            c = QChar::surrogateToUcs4(first, out.text.at(i + 1));
            length = 2;
        }

        TxSegment now;
        now.format = format;
        now.start = piece.start;
        const ushort code = codes[size_t(i - from)];
        TxFonts::Script script = TxFonts::scriptOf(code ? code : c);
        bool follows = false;
        // Signs that belong to the one before them: marks, joiners, the emoji selector and skin
        // tones. They must not begin a new piece, or a letter and its accent would be drawn apart.
        // At the start of a run there is no piece to join, and they are treated like any other
        // character.
        const bool joins = !code && (QChar::isMark(c) || c == 0x200C || c == 0x200D || c == 0xFE0F || (c >= 0x1F3FB && c <= 0x1F3FF));
        if (code) {
            // Squares and discs of symbol fonts stand on the line; in many text fonts they hang below it.
            now.family = TxFonts::familyFor(c, isGeometricShape(out.text.at(i)) ? TxFonts::substitute(QStringLiteral("Arial")) : f.latin);
        } else if (joins && i > from) {
            // Marks stay with their base, the parts of an emoji together.
            now.family = piece.family;
            now.heavy = piece.heavy;
            now.size = piece.size;
            now.upright = piece.upright;
            // The size of the piece already contains that of small capitals; it must not be
            // multiplied once more below.
            follows = true;
            script = previous;
            if (length == 1 && QChar::isMark(c))
                composeAccents(out.text, from, i, piece.family);
        } else {
            const auto next = [&](int after) { return i + length + after < out.text.size() ? out.text.at(i + length + after).unicode() : ushort(0); };
            constexpr ushort AsEmoji = 0xFE0F, Keycap = 0x20E3;
            // The font knows numbers on keys only with the key right behind the number.
            if (next(0) == AsEmoji && next(1) == Keycap)
                std::swap(out.text.data()[i + length], out.text.data()[i + length + 1]);
            if (next(0) == AsEmoji || next(0) == Keycap)
                script = TxFonts::Emoji;
            // Quotes, dashes and dots ask the whole paragraph. Other characters without a script
            // of their own go with the one before them, but after an emoji they return to the
            // script of the language.
            const bool isShared = script == TxFonts::Shared && sharedSigns.contains(first);
            if (isShared)
                script = whole.scriptOfSharedSign(i, cjk);
            else if (script == TxFonts::Shared)
                script = previous == TxFonts::Emoji ? (cjk ? TxFonts::Asian : TxFonts::Latin) : previous;
            const bool blank = c == ' ' && i > from && previous != TxFonts::Emoji;
            if (blank)
                script = previous;
            else if (script == TxFonts::Latin && rightToLeft && !first.isLetter())
                script = TxFonts::Complex; // numbers look like the words that they stand among
            switch (script) {
            case TxFonts::Asian:
                now.family = f.asian;
                now.heavy = f.asianHeavy;
                now.upright = upright != TxUpright::None;
                break;
            case TxFonts::Complex:
                now.family = f.complex;
                now.size = f.complexSize;
                break;
            case TxFonts::Emoji:
                // If that font isn't installed, the family is empty and the Latin one takes its
                // place below.
                now.family = TxFonts::installedFamily(QStringLiteral("Noto Color Emoji"));
                now.upright = upright != TxUpright::None;
                break;
            default:
                now.heavy = f.latinHeavy;
                break;
            }
            // A blank between words of a rare script stays in their font.
            if (blank) {
                now.family = piece.family;
                now.size = piece.size;
                follows = true;
            }
            if (now.family.isEmpty())
                now.family = f.latin;
            // Where another font has to lend the letters, their signs come from there, too.
            constexpr ushort AnyHan = 0x4E00;
            if (isShared && script == TxFonts::Asian && !TxFonts::hasCharacter(now.family, AnyHan))
                now.family = TxFonts::familyFor(AnyHan, now.family, asianLanguage());
            const QString own = now.family;
            // What counts is whether the font has the letter that will be seen: for an "é" in
            // capitals that is "É". The typed text is asked, because in out.text the letters
            // before may be capitals already.
            const uint32_t shown = f.capitals && length == 1 ? shownCapital(whole.typed(), i, f.language).unicode() : c;
            const bool bold = f.bold || now.heavy;
            if (script != TxFonts::Emoji)
                now.family = familyWithAccents(out.text, i, i + length, own);
            // Characters below 0x80 are taken for granted when the Latin font has an "a", which
            // saves the search for most text. Kana ask for a Japanese font, other Asian letters
            // for one of the language that the paragraph is written in.
            if ((shown >= 0x80 || !hasLatin) && script != TxFonts::Emoji && !TxFonts::hasCharacter(now.family, shown, bold, f.italic))
                now.family = TxFonts::familyFor(shown, own, TxFonts::isKana(first) ? Japanese : script == TxFonts::Asian ? asianLanguage() : 0, bold, f.italic);
            // Letters of another font may look larger or smaller at the same size; this factor
            // evens them out and replaces the one for complex scripts.
            if (now.family != own)
                now.size = TxFonts::lentSize(now.family, own, f.bold);
        }
        // Exchanges punctuation in the text itself, one unit for one, so positions keep. Signs
        // that lie along the line come back as not upright and get a piece of their own.
        if (now.upright && !joins)
            now.upright = writeVertically(out.text.data()[i]);
        if (upright == TxUpright::All && !joins) {
            // Each letter stands in a cell of its own, one below the other.
            now.upright = true;
            now.cell = f.size * out.leastHeight;
        }
        // Capitals are written here: Qt knows them for a whole layout only.
        if (f.capitals && length == 1 && (out.text.at(i).isLower() || f.capitals != 1)) {
            out.text[i] = shownCapital(whole.typed(), i, f.language);
            capital = f.capitals == 1 && !out.text.at(i).isLower() ? SmallCapital : 1;
        } else if (out.text.at(i).isLetter()) {
            capital = 1;
        }
        if (!follows)
            now.size *= capital;
        if (i == from)
            piece = now;
        else if (now.family != piece.family || now.heavy != piece.heavy || now.upright != piece.upright
            || now.size != piece.size || now.cell > 0
            || (!joins && (isGreekCapitalWithAccent(out.text.at(i - 1)) || isGreekCapitalWithAccent(out.text.at(i))))) {
            close(i);
            now.start = i;
            piece = now;
        }
        previous = script;
        i += length;
    }
    close(out.text.size());
}

static void addSegments(TxParaSource &out, int from, int format, TxUpright upright)
{
    // For text that stands alone: what quotes look like and which language it is in are judged
    // from this text and what lies before it, not from a paragraph around it.
    WholeText whole;
    addSegments(out, from, format, upright, whole);
}

// ------------------------------------------------------------------------------------------------------------ bullets

void TxSourceReader::Private::addBullet(TxParaSource &out, KTextParaBase *para, int start)
{
    auto number = [para](uint32_t id) { return int(para->GetPropA(id, nullptr, nullptr)); };
    const int type = number(Pap::ListType);
    int entryNumber = -1, flag = 0, scheme = 3, first = 1, picture = -1;
    if (type == TxNumberList || type == TxPictureList)
        para->GetNoLineNumber(&entryNumber, &flag);
    TxListEntry entry;
    if (type == TxNumberList) {
        stream->GetAutonum(entryNumber, flag, start, &scheme, &first, 2);
        // Remembered in the bullet as well, because skip() has to ask the numbering the same
        // question again.
        entry = { scheme, first, -1 };
        out.bullet.list = entry;
        out.bullet.isNumbered = true;
    }
    // An empty paragraph does not count; the number is what it will have.
    const bool empty = out.text.isEmpty();
    // An empty paragraph asks a copy, so the count itself doesn't move: after 2 it shows 3, and
    // the next paragraph with text is 3 as well.
    TxNumbering ahead = numbering;
    const int shown = (empty && type == TxNumberList ? ahead : numbering).next(out.para.level, type == TxNumberList ? &entry : nullptr);
    // Not before the numbering was told: it hears of each paragraph, also of those without a
    // number.
    if (type == TxNoList)
        return;
    out.bullet.isWaiting = empty;

    // Bullets look like the first letters of the paragraph, less the lines, colours and spacing
    // that belong to words. next() has made sure that there is a format.
    TxCharFormat f = out.formats.first();
    f.underline = f.strike = f.position = f.capitals = 0;
    f.highlight = QColor();
    f.spacing = 0;
    if (f.math)
        f.italic = false; // as that of the paragraphs around
    // Below 0 it is a size in hundredths of a point: -1200 gives 240 twips, 12 points, at full
    // scale. Above 0 it is a percentage of the text's size, and 0 leaves that size as it is.
    const int percent = number(Pap::BulletSize);
    // Others give numbers with a size of their own that of the words: what would be a speck here is a digit there.
    if (percent < 0)
        f.size = qMax(-percent / 5.0 * scale, type == TxNumberList ? f.size / 2 : 0);
    else if (percent > 0)
        f.size *= percent / 100.0;

    if (empty)
        f.size = qMin(f.size, out.formats.first().size); // lines don't grow before somebody types

    const auto &color = inner<drawing::DlTextBulletColor>(para->GetPropA(Pap::BulletColor, nullptr, nullptr));
    if (color.hasBuClr()) {
        f.fill = drawing::FillFetcher(colors, drawing::Fill(color.color()));
        f.color = f.fill.fillColor();
    }
    const auto &font = inner<drawing::DlTextBulletFont>(para->GetPropA(Pap::BulletFont, nullptr, nullptr));
    if (font.kind() == drawing::TextBulletFont::Own) {
        const Face own = face(font.fontID(), 0, f.language);
        const bool showsSigns = type == TxNumberList && TxFonts::isSymbolFont(own.name); // in place of digits and letters
        if (!own.family.isEmpty() && !showsSigns) {
            // Both scripts get the font, so the bullet looks the same whichever of them its sign
            // is counted to.
            f.latin = f.asian = own.family;
            f.latinHeavy = own.heavy;
            f.symbolText = TxFonts::isSymbolFont(own.name) && !own.isOwn;
            f.symbolFont = own.name;
        }
    }

    if (type == TxNumberList) {
        out.bullet.text = numberText(scheme, shown);
        out.bullet.number = empty ? 0 : shown;
    } else if (type == TxPictureList && stream->GetImageHandle(entryNumber, flag, nullptr, &picture, &start) == S_OK) {
        out.bullet.picture = picture;
    } else {
        const int character = number(Pap::BulletChar);
        // Also reached when the picture of a picture list can't be had: the paragraph then shows a
        // character.
        out.bullet.text = QString(QChar(ushort(character ? character : 0x2022)));
    }
    if (!out.bullet.text.isEmpty()) {
        // Missing symbol fonts and rare scripts are dealt with as in the text itself.
        TxParaSource own;
        own.text = out.bullet.text;
        own.formats.append(f);
        // Worked on in a source of its own, where positions begin at 0 and format 0 is the
        // bullet's. Cells for single letters are meant for the text, so All becomes EastAsian
        // here.
        addSegments(own, 0, 0, upright == TxUpright::None ? upright : TxUpright::EastAsian);
        out.bullet.text = own.text;
        // Squares and discs are larger in symbol fonts than in the one that usually stands for them.
        constexpr double Larger = 1.4;
        const QString &family = own.segments.first().family;
        if (f.symbolText && isGeometricShape(own.text.at(0)) && family == TxFonts::substitute(QStringLiteral("Arial")))
            f.size *= Larger;
        f.latin = family;
        f.latinHeavy = own.segments.first().heavy;
        for (TxSegment &segment : own.segments)
            segment.format = out.formats.size();
        out.bullet.segments = own.segments;
    }
    out.bullet.format = out.formats.size();
    out.formats.append(f);
}

// ------------------------------------------------------------------------------------------------------------- public

TxSourceReader::TxSourceReader(ITextStream *stream, drawing::IThemeAgent *theme, double fontScale, TxUpright upright)
    : d(new Private)
{
    // Stream, theme and table are plain pointers here, so they have to outlive the reader.
    d->stream = stream;
    // A stream in the look of a pane answers with the one behind it.
    d->bags = dynamic_cast<AbstractTextStream *>(zbase::queryInterface<ITextStream>(stream).get());
    d->theme = theme;
    d->table = stream->GetFontTable();
    d->fonts = dynamic_cast<KFontTable *>(d->table);
    if (theme)
        d->colors = theme->colorInterpreter();
    d->scale = fontScale;
    d->upright = upright;
}

TxSourceReader::~TxSourceReader() = default;

void TxSourceReader::setMath(IKOMathTextFace *math, double width)
{
    // Has to be set before paragraphs are read: formats that are already known keep their answer
    // about equations.
    d->math = math && math->hasMath() ? math : nullptr;
    d->width = width;
}

void TxSourceReader::goTo(int paragraph, int field)
{
    // Numbers begin anew, as the paragraphs before this one weren't counted. The field may be too
    // low, since next() passes over those before the paragraph; one too high would leave fields
    // out.
    d->para = paragraph;
    d->nextField = field;
    d->numbering = TxNumbering();
}

double TxSourceReader::mathWidth(const TxParaFormat &para, double width)
{
    // A width of 1000 with indents of 100 and 50 leaves 850. Wide indents leave at least 20, and
    // without a width the answer is 0.
    return width > 0 ? qMax(20.0, width - para.left - para.right) : 0;
}

/// Other programs draw no letters of lines with an exact height below what these take beneath them. Words have that much;
/// empty lines, which only keep others apart, stay as low as they are.
static int leastExactHeight(const TxParaSource &source)
{
    constexpr double Beneath = 0.35; // for a size of 1, in all usual fonts
    const auto isSeen = [](QChar c) { return !c.isSpace() && c.category() != QChar::Other_Format; };
    if (std::none_of(source.text.begin(), source.text.end(), isSeen))
        return 0;
    double height = 0;
    // Lowered letters need more: a size of 240 takes 84, and 144 with a position of -25. Raised
    // ones count like those on the line.
    for (const TxCharFormat &format : source.formats)
        height = qMax(height, format.size * (Beneath + qMax(0, -format.position) / 100.0));
    return int(std::ceil(height));
}

bool TxSourceReader::next(TxParaSource &out)
{
    const auto ownFonts = KFontTable::broughtTo(d->table);
    const TxEmbeddedFonts::Use brought(ownFonts ? ownFonts : TxEmbeddedFonts::inUse());
    out = TxParaSource();
    TxBeanGCPRange range;
    KTextParaBase *para = d->nextPara(&range);
    if (!para)
        return false;
    // Even when the last run goes on into this paragraph, moveTo() has to look it up again: only
    // then does forgetFormats() run and drop indexes that belong to the paragraph before.
    d->span = -1;
    d->beginsParagraph = true;
    out.para = d->lastPara.format;
    out.para.tabs = para->GetPropA(Pap::TabStops, nullptr, nullptr);
    out.leastHeight = double(d->stream->GetHeightPercent(d->para - 1));

    QString stored(range.length, Qt::Uninitialized);
    d->stream->GetText(reinterpret_cast<WCHAR *>(stored.data()), range.length, &range);
    const int end = range.end() - 1; // before the mark

    const int fields = d->stream->GetPlaceholderCount();
    int fieldPos = -1;
    zbase::tv_stdptr<KPlaceholderFilter> filter;
    // Moves on to the first field at or behind a position. nextField isn't set back, so the search
    // goes through the fields once for the whole text. -1 as position means none, and no position
    // in the text equals it.
    auto findField = [&](int from) {
        fieldPos = -1;
        for (; d->nextField < fields; ++d->nextField) {
            if (SUCCEEDED(d->stream->GetPlaceholder(d->nextField, fieldPos, filter.put())) && fieldPos >= from)
                return;
        }
        fieldPos = -1;
    };
    findField(range.start);

    WholeText whole;
    for (int pos = range.start; pos < end;) {
        if (!d->moveTo(pos))
            break;
        if (d->spanFormat.math) {
            // When an equation was put in, the fields inside it are passed over. If the position
            // comes back unchanged, the characters are read as text below, or the loop would stay
            // here.
            const int behind = d->addMath(out, pos, end);
            if (behind > pos) {
                pos = behind;
                findField(pos);
                continue;
            }
        }
        // A run may go on into the next paragraph; only the part up to the mark is read.
        const int runEnd = qMin(d->spanRange.end(), end);
        const int from = out.text.size();
        while (pos < runEnd) {
            if (pos == fieldPos) {
                d->addField(out, filter.get(), pos);
                ++pos;
                ++d->nextField;
                findField(pos);
                continue;
            }
            // Text goes up to the next field. A run from 0 to 10 with a field at 4 gives four
            // characters, the field, then five more, and the map gets 4 and 4, 1 and the field's
            // length, 5 and 5.
            const int stop = fieldPos > pos ? qMin(runEnd, fieldPos) : runEnd;
            if (!d->spanFormat.hidden)
                out.text += stored.midRef(pos - range.start, stop - pos);
            // Hidden characters show nothing but still count in the stream, so the map needs them:
            // without the entry, all positions behind them would be wrong.
            addMap(out, stop - pos, d->spanFormat.hidden ? 0 : stop - pos);
            pos = stop;
        }
        // Nothing is shown, so there is no piece to make, and the format isn't added either.
        if (out.text.size() == from)
            continue;
        const int known = out.segments.size();
        // The stored text behind this run, where a quote at its end can look for the next letter.
        whole.after = stored.midRef(pos - range.start, end - pos);
        addSegments(out, from, d->addFormat(out), d->upright, whole);
        if (d->spanFormat.spacing != 0 && out.segments.size() > known)
            closeUpThinSigns(out, known);
    }
    if (d->upright == TxUpright::All && (d->letters += out.segments.size()) > TxParagraph::MostLines)
        d->upright = TxUpright::EastAsian; // each letter would go on taking as much as a line
    // The mark's own format gives an empty paragraph its height.
    d->moveTo(end);
    if (out.formats.isEmpty())
        out.formats.append(d->spanFormat);
    // An exact height is raised to what the letters need, and stays if it is larger. It has to
    // come before addBullet(), whose format must not count here.
    if (const int own = out.para.lineSpacing; TxLineSpacing::isTwips(own))
        out.para.lineSpacing = TxLineSpacing::twips(qMax(TxLineSpacing::amount(own), leastExactHeight(out)));
    // The mark isn't in the text but has a place: the map covers one position more than there are
    // characters.
    addMap(out, 1, 1);
    out.text.replace(QChar(TxLineBreak), QChar(QChar::LineSeparator));
    d->addBullet(out, para, range.start);
    return true;
}

bool TxSourceReader::skip(const TxParaSource &same)
{
    const TxBullet &bullet = same.bullet;
    if (bullet.isNumbered) {
        // Works on a copy, so that a refusal changes nothing. If the paragraph had number 3 and
        // would now be 4, it has to be read again with next(). Waiting ones, which are empty,
        // store 0 in place of the number they show and are read again in any case.
        TxNumbering ahead = d->numbering;
        if (bullet.isWaiting || ahead.next(same.para.level, &bullet.list) != bullet.number)
            return false;
        d->numbering = ahead;
    } else {
        d->numbering.next(same.para.level, nullptr);
    }
    // The fields of the skipped paragraph needn't be passed here; the next call of next() does
    // that.
    ++d->para;
    return true;
}

void TxSourceReader::replaceText(TxParaSource &source, const QString &text, TxUpright upright)
{
    source.text = text;
    source.text.replace(QChar(TxLineBreak), QChar(QChar::LineSeparator));
    source.text.replace(QChar(TxParagraphMark), QChar(QChar::LineSeparator));
    source.segments.clear();
    // Set before addSegments(), since showSigns() may have to split it. For five characters it
    // ends as one entry of 6 and 6 with the mark, and all text takes format 0, which the source
    // must have.
    source.map = { { text.size(), text.size() } };
    addSegments(source, 0, 0, upright);
    addMap(source, 1, 1); // the mark
}

void TxSourceReader::append(TxParaSource &source, const TxCharFormat &format, const QString &text)
{
    const int from = source.text.size();
    source.text += text;
    source.formats.append(format);
    // Cleared, because the old entries end with the mark and don't fit the longer text. Afterwards
    // positions are those of the shown text, one for one with the mark, and no longer those of a
    // stream.
    source.map.clear();
    addSegments(source, from, source.formats.size() - 1, TxUpright::None);
    source.map = { { source.text.size() + 1, source.text.size() + 1 } };
}
