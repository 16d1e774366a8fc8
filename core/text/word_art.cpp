/*
 * Two constant tables of short rows are turned into 50 full sets of fill, outline and effects,
 * built once at first use and shared from then on. The style helper copies one out by its number
 * or searches for the number that fits given parts. A builder first checks, stores and measures a
 * text, then writes it with font and look into a shape, so InitTextEffectBuild has to come before
 * SetTextEffectProp. The preset number also chooses how the text bends, and the last two functions
 * translate between such warps and their script numbers.
 */
#include "core/text/word_art.h"

#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/shape.h"
#include "core/text/fonts.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"

#include <QFontMetricsF>

#include <cmath>
#include <iterator>

using namespace drawing;

namespace {

/// One line of the tables below.
struct Look {
    // Each value but Flat has a branch in build() that adds something to the default effect list.
    enum Effect : char { Flat, Soft, Hard, Halo, Mirror, Carved, Cast };

    Color::SchemeColor fill;
    double light; ///< below 0 darker, above 0 lighter
    // With a gradient, the shade from fill and light is only the middle stop; build() derives a
    // lighter first stop and a darker last one from it.
    bool gradient;
    Color::SchemeColor line;
    double width; ///< points; 0: no line
    Effect effect;
    // Flat and Carved don't read it: the first has no effect, the second is black in each row.
    Color::SchemeColor effectColor;
};

constexpr auto T1 = Color::Text1, B1 = Color::Background1, B2 = Color::Background2, A1 = Color::Accent1,
               A2 = Color::Accent2, A3 = Color::Accent3, A4 = Color::Accent4, A5 = Color::Accent5, A6 = Color::Accent6;

// The place in the table is the preset number minus 30, so the first row is preset 30. A row put
// in between would renumber those behind it, and documents or scripts that use the numbers would
// get other looks.
constexpr Look kGallery[] = {
    { T1, 0, false, T1, 0, Look::Soft, T1 },
    { A1, 0, false, A1, 0, Look::Soft, T1 },
    { A2, 0, false, A2, 0.5, Look::Flat, A2 },
    { B1, 0, false, A1, 0.75, Look::Soft, A1 },
    { A4, 0, false, A4, 0, Look::Carved, A4 },
    { T1, 0.5, true, T1, 0, Look::Flat, T1 },
    { A1, 0, true, A1, 0, Look::Mirror, A1 },
    { A4, 0, true, A4, 0.75, Look::Soft, A4 },
    { B1, 0, false, A1, 1, Look::Halo, A1 },
    { T1, 0.5, false, T1, 0, Look::Carved, T1 },
    { T1, 0, false, B1, 1, Look::Hard, T1 },
    { B1, 0, false, A2, 1.25, Look::Hard, A2 },
    { A1, 0, false, B1, 1, Look::Hard, A1 },
    { A5, 0, false, B1, 1, Look::Hard, A5 },
    { B2, -0.25, false, B2, 0, Look::Carved, B2 },
    { A3, 0, true, A3, 0, Look::Mirror, A3 },
    { A6, 0, true, B1, 0.75, Look::Soft, A6 },
    { A2, 0.4, false, A2, 1, Look::Flat, A2 },
    { A5, 0, true, A5, 0, Look::Halo, A5 },
    { T1, 0.25, true, B1, 0.5, Look::Cast, T1 },
};

// Here the place is the preset number itself. It also picks the entry of kShapes, so rows of both
// tables have to move together.
constexpr Look kNumbered[] = {
    { B1, 0, false, T1, 1, Look::Flat, T1 },
    { A1, 0, false, T1, 0.75, Look::Soft, T1 },
    { A2, 0, true, A2, 0.75, Look::Flat, T1 },
    { T1, 0, false, T1, 0, Look::Cast, T1 },
    { A4, 0, true, A4, 0.75, Look::Hard, T1 },
    { A3, 0, true, A3, 0.75, Look::Flat, T1 },
    { B1, 0, false, A1, 1, Look::Hard, A1 },
    { A5, 0, true, A5, 0, Look::Soft, T1 },
    { A6, 0, false, B1, 1, Look::Soft, A6 },
    { A2, 0, false, A2, 0, Look::Cast, A2 },
    { A1, 0, true, B1, 0.75, Look::Soft, A1 },
    { A4, 0, false, T1, 0.75, Look::Carved, A4 },
    { T1, 0.5, true, T1, 0, Look::Soft, T1 },
    { A6, 0, true, A6, 0.75, Look::Cast, A6 },
    { A3, 0, false, B1, 1.25, Look::Halo, A3 },
    { A5, 0, false, A5, 0, Look::Mirror, A5 },
    { B2, -0.25, true, T1, 0.75, Look::Carved, T1 },
    { A1, -0.25, false, A1, 0, Look::Hard, A1 },
    { A2, 0, true, B1, 1, Look::Halo, A2 },
    { A4, 0.4, true, A4, 1, Look::Flat, A4 },
    { A6, -0.25, false, B1, 0.75, Look::Soft, T1 },
    { T1, 0, false, A4, 1, Look::Flat, A4 },
    { A1, 0.4, true, A1, 1, Look::Carved, A1 },
    { A3, 0, true, T1, 0.75, Look::Cast, A3 },
    { A2, 0, false, B1, 1, Look::Mirror, A2 },
    { A5, 0, true, B1, 1, Look::Hard, A5 },
    { A4, 0, true, T1, 1, Look::Soft, T1 },
    { B1, 0, false, A6, 1.5, Look::Soft, A6 },
    { A6, 0, true, A6, 0, Look::Carved, A6 },
    { T1, 0.25, true, B1, 1, Look::Mirror, T1 },
};

// How the numbered presets bend their text.
constexpr int kShapes[] = { TextPlain, TextSlantUp, TextArchUpPour, TextPlain, TextTriangle, TextWave1, TextPlain,
    TextDeflate, TextInflate, TextFadeRight, TextWave2, TextCanUp, TextPlain, TextSlantDown, TextArchUp, TextPlain,
    TextDoubleWave1, TextChevron, TextCurveUp, TextInflateTop, TextPlain, TextFadeUp, TextCascadeUp, TextSlantUp,
    TextPlain, TextStop, TextDeflateBottom, TextCurveDown, TextCanDown, TextPlain };
// The two tables of looks must add up to PresetStyles::Count, as style() checks only against that
// before it indexes them: 30 + 20 = 50.
static_assert(std::size(kNumbered) == 30 && std::size(kShapes) == 30 && std::size(kGallery) == 20, "presets have numbers");

// Lighter shades scale the luminance down and then add the missing part, darker ones only scale
// it. So 0.4 gives LumMod 0.6 and LumOff 0.4, while -0.25 gives LumMod 0.75 alone.
Color shade(Color::SchemeColor base, double light)
{
    // Whole per cents are the same when they come back from a file.
    const auto percents = [](double part) { return std::round(part * 100) / 100; };
    Color color(base);
    // At 0 the colour gets no transform at all and remains the bare scheme colour; a factor of 1
    // would be a needless entry in it.
    if (light != 0)
        color.addTransform(Color::LumMod, percents(1 - std::abs(light)));
    if (light > 0)
        color.addTransform(Color::LumOff, percents(light));
    return color;
}

// Distance and blur come in points, the direction in degrees that run clockwise from the right: 45
// throws the shadow to the lower right, 90 straight down.
EffectList shadowOf(Color color, double distance, double blur, double opacity, int degrees)
{
    EffectList effects = EffectList::defaultEffect();
    OuterShadowEffect shadow;
    // The colour came by value, so the opacity stays with this shadow and doesn't reach the
    // caller's colour.
    color.setOpacity(opacity);
    shadow.color = color;
    shadow.distance = distance * EmuPerPoint;
    shadow.blurRadius = blur * EmuPerPoint;
    shadow.direction = PositiveFixedAngle(degrees * Angle::PerDegree);
    shadow.alignment = AlignTopLeft;
    shadow.rotateWithShape = false;
    effects.setOuterShadow(shadow);
    return effects;
}

// Turns one row into parts that can be applied or compared. Scene and shape are not set here and
// stay as ItemPara constructs them.
PresetStyles::ItemPara build(const Look &look)
{
    PresetStyles::ItemPara item;
    const Color main = shade(look.fill, look.light);
    if (look.gradient) {
        // A light of 0 gives stops of 0.4, 0 and -0.25. A light of 0.5 would give 0.9 at the top,
        // which the cap lowers to 0.8 so that the letters don't fade into white; the other stops
        // are then 0.5 and 0.25.
        Fill fill(FillGradient);
        fill.setStops({ { shade(look.fill, qMin(0.8, look.light + 0.4)), 0 }, { main, 0.5 },
            { shade(look.fill, look.light - 0.25), 1 } });
        fill.setShadeType(ShadeLinear);
        fill.setLinearAngle(PositiveFixedAngle(90 * Angle::PerDegree));
        item.fill = fill;
    } else {
        item.fill = Fill(main);
    }
    Outline line;
    if (look.width > 0) {
        line.setWidth(look.width * EmuPerPoint);
        line.setFill(Fill(Color(look.line)));
    } else {
        // Says outright that there is no line. A null outline would mean that the text keeps the
        // one it had.
        line.setFill(Fill::No);
    }
    item.outline = line;

    const Color color(look.effectColor);
    // Flat ends with this list as it is. Soft, Hard and Cast replace it as a whole, the others add
    // their effect to it.
    item.effects = EffectList::defaultEffect();
    switch (look.effect) {
    case Look::Flat:
        break;
    case Look::Soft:
        item.effects = shadowOf(color, 1.5, 3, 0.4, 45);
        break;
    case Look::Hard:
        item.effects = shadowOf(color, 3, 0, 1, 45);
        break;
    case Look::Cast: {
        // With a distance of 0 the shadow starts at the letters themselves; its form comes from
        // the changes below.
        item.effects = shadowOf(color, 0, 4, 0.35, 90);
        OuterShadowEffect &shadow = item.effects.mutableOuterShadow();
        // The minus turns the shadow upside down and 0.4 presses it to two fifths of the height.
        // Together with the alignment at the bottom it seems to lie on the ground before the
        // letters, leaning by the skew.
        shadow.verticalScale = -0.4;
        shadow.horizontalSkew = Angle(-20 * Angle::PerDegree);
        // Replaces the top left corner from shadowOf(): scale and skew must start from the feet of
        // the letters, or the shadow would come loose from them.
        shadow.alignment = AlignBottomLeft;
        break;
    }
    case Look::Halo: {
        GlowEffect glow;
        glow.color = color;
        glow.color.setOpacity(0.4);
        glow.radius = 5 * EmuPerPoint;
        item.effects.setGlow(glow);
        break;
    }
    case Look::Mirror: {
        ReflectionEffect mirror;
        mirror.blurRadius = 0.5 * EmuPerPoint;
        mirror.startOpacity = 0.5;
        mirror.endPosition = 0.55;
        mirror.direction = PositiveFixedAngle(90 * Angle::PerDegree);
        // Full height, but upside down. Since it is aligned at the bottom, the copy hangs below
        // the text, and it fades out from half opacity until 0.55 of its height.
        mirror.verticalScale = -1;
        mirror.alignment = AlignBottomLeft;
        mirror.rotateWithShape = false;
        item.effects.setReflection(mirror);
        break;
    }
    case Look::Carved: {
        InnerShadowEffect inner;
        // Black at half opacity, whatever effect colour the row names.
        inner.color = Color::fromRgb(0);
        inner.color.setOpacity(0.5);
        inner.blurRadius = 2 * EmuPerPoint;
        inner.distance = 1 * EmuPerPoint;
        inner.direction = PositiveFixedAngle(225 * Angle::PerDegree);
        item.effects.setInnerShadow(inner);
        break;
    }
    }
    return item;
}

// Keeps the order of the table, which style() relies on when it uses a preset number as an index.
template <size_t N>
QVector<PresetStyles::ItemPara> buildAll(const Look (&looks)[N])
{
    QVector<PresetStyles::ItemPara> all;
    for (const Look &look : looks)
        all.append(build(look));
    return all;
}

/// What a style leaves open fits anything.
template <class Part> bool fits(const Part &style, const Part &look)
{
    // This works in one direction only: a null part of the style accepts any look, but a null part
    // of the look needs an equal part in the style.
    return style.isNull() || style == look;
}

// Has no state of its own; it reads the shared tables, so one helper can answer any number of
// questions.
class TextStyleHelper : public IKTextStyleHelper {
    Z_MAP_BEGIN(TextStyleHelper)
    Z_ITEM(IKTextStyleHelper)
    Z_MAP_END
public:
    // Answers a copy, so the caller may change it without touching the shared style. On failure
    // nothing is written to out.
    HRESULT GetStyle(int preset, PresetStyles::ItemPara *out) override
    {
        const PresetStyles::ItemPara *style = PresetStyles::style(preset);
        if (!style || !out)
            return E_INVALIDARG;
        *out = *style;
        return S_OK;
    }
    int FindStyle(const PresetStyles::ItemPara &look) override
    {
        // The gallery's own first: some of the older ones look the same.
        for (int preset = PresetStyles::Count - 1; preset >= 0; --preset) {
            // Never null here, as the loop stays between 49 and 0, the very range that style()
            // accepts.
            const PresetStyles::ItemPara &style = *PresetStyles::style(preset);
            if (fits(style.fill, look.fill) && fits(style.effects, look.effects) && fits(style.outline, look.outline)
                && fits(style.scene, look.scene) && fits(style.shape, look.shape))
                return preset;
        }
        return -1;
    }

protected:
    virtual ~TextStyleHelper() = default;
};

}

const QVector<PresetStyles::ItemPara> &PresetStyles::getTextStyleDatas()
{
    // Built by the first call and constant afterwards, so the pointers that style() hands out into
    // it stay valid as long as the program runs.
    static const QVector<ItemPara> styles = buildAll(kGallery);
    return styles;
}

const QVector<PresetStyles::ItemPara> &PresetStyles::getTextStyleDatas4api()
{
    static const QVector<ItemPara> styles = buildAll(kNumbered);
    return styles;
}

const PresetStyles::ItemPara *PresetStyles::style(int preset)
{
    const int numbered = int(std::size(kNumbered));
    if (preset < 0 || preset >= Count)
        return nullptr;
    // Preset 29 is the last of the numbered table, 30 becomes index 0 of the gallery and 49 its
    // index 19.
    return preset < numbered ? &getTextStyleDatas4api().at(preset) : &getTextStyleDatas().at(preset - numbered);
}

HRESULT _TxCreateTextStyleHelper(IKTextStyleHelper **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = zbase::KComObject<TextStyleHelper>::create();
    return S_OK;
}

// ------------------------------------------------------------------------------------------------------------- builder

/// Each line is a paragraph: letters that are bent know no line breaks.
static QString normalizeLineBreaks(QString text)
{
    const QString mark = QChar(TxParagraphMark);
    // The pair goes first and as a whole, so that it makes one paragraph. A line feed on its own
    // passes through.
    return text.replace(QLatin1String("\r\n"), mark).replace(QLatin1Char('\v'), mark);
}

// Everything is checked before anything is stored: after E_INVALIDARG the builder still has its
// former preset, text and size.
HRESULT KTextEffectBuild::InitTextEffectBuild(
    int preset, const WCHAR *text, const WCHAR *fontName, float points, bool bold, bool italic)
{
    if (!PresetStyles::style(preset) || points < 1 || points > 4000)
        return E_INVALIDARG;
    m_preset = preset;
    m_text = normalizeLineBreaks(toQString(text));
    // Twentieths of a point, rounded: 36 points become 720, 10.5 become 210.
    m_font = { toQString(fontName), qRound(points * 20), bold, italic };

    // The family that is found here serves only to measure. m_font keeps the name that was asked
    // for, and that name goes into the shape.
    QString family = TxFonts::installedFamily(m_font.name);
    if (family.isEmpty())
        family = TxFonts::substitute(m_font.name);
    const QFontMetricsF metrics(TxFonts::font(family, m_font.size, bold, italic));
    // Works on a copy: lone line feeds count as line ends for the measure, but stay in m_text.
    const QStringList lines = QString(m_text).replace(QLatin1Char('\n'), QChar(TxParagraphMark)).split(QChar(TxParagraphMark));
    double width = 0;
    for (const QString &line : lines)
        width = qMax(width, metrics.horizontalAdvance(line));
    // Half a font size of room is added to the widest line, and each line is 1.2 sizes high: two
    // lines of 36 points need 2 * 720 * 1.2 = 1728 twips. An empty text still splits into one
    // line, so the height is never 0.
    m_size = QSizeF(width + m_font.size / 2.0, lines.size() * m_font.size * 1.2);
    return S_OK;
}

PresetShapeType KTextEffectBuild::GetTextEffectShapeType(int preset)
{
    // Just the numbered presets 0 to 29 have an entry. Gallery presets get TextNoShape, which
    // makes applyLook() take a former warp away.
    return PresetShapeType(preset >= 0 && preset < int(std::size(kShapes)) ? kShapes[preset] : int(TextNoShape));
}

template <class Holder, class Value>
static void put(zav::KPropertyBagRef &bag, uint32_t id, const Value &value)
{
    // A null part doesn't enter the bag, so the merge in applyLook() leaves that property of the
    // text alone.
    if (value.isNull())
        return;
    auto *holder = Holder::NewInstance(value);
    bag.set(id, reinterpret_cast<ZVALUE>(holder));
    holder->Release();
}

// The preset must exist, since the style is used without a test. ChangeTextEffectType checks it,
// and m_preset is either its initial 0 or a number that was checked before.
static HRESULT applyLook(AbstractTextFrame *frame, int preset)
{
    const PresetStyles::ItemPara &style = *PresetStyles::style(preset);
    zav::KPropertyBagRef look(getDefaultTextPropTable());
    put<DlFill>(look, Chp::TextColor, style.fill);
    put<DlOutline>(look, Chp::Outline, style.outline);
    put<DlEffectList>(look, Chp::Effects, style.effects);
    AbstractTextStream *stream = frame->textstream();
    // Merges over the whole text: font, size and whatever else the bag doesn't name remain.
    const HRESULT hr = stream->SetTextPropEx({ 0, stream->GetLength() }, look.get(), TxMerge, 0, 0, nullptr);
    const PresetShapeType warp = KTextEffectBuild::GetTextEffectShapeType(preset);
    if (isTextWarp(warp))
        frame->setPresetTextGeometry(warp);
    else
        frame->resetTxWarpGeometry();
    return hr;
}

// The order matters: the text comes first, then the font over its full new length, then the look.
// Each step stops at the first failure, and what was done until then is left to the caller's
// transaction.
HRESULT KTextEffectBuild::SetTextEffectProp(AbstractShape *shape) const
{
    AbstractTextFrame *frame = shape ? shape->makeTextFrame() : nullptr;
    AbstractTextStream *stream = frame ? frame->ensureTextStream() : nullptr;
    if (!stream)
        return E_FAIL;
    // Replaces everything but the last character, the paragraph mark that closes the text.
    HRESULT hr = stream->InsertText(0, stream->GetLength() - 1, wstr(m_text), m_text.size(), nullptr, 0);
    if (FAILED(hr))
        return hr;
    zbase::tv_stdptr<KTextFontBase> font;
    // Taken after the text went in, so the range covers the new letters.
    const TxBeanGCPRange all { 0, stream->GetLength() };
    // Starts from the font at the beginning of the text and changes only what the builder knows,
    // so its other properties carry over.
    hr = stream->GetCurTextFont(0, font.put(), nullptr);
    if (FAILED(hr))
        return hr;
    font->SetName(wstr(m_font.name), IKTextFont::Latin);
    font->SetSize(m_font.size);
    font->SetBold(m_font.bold);
    font->SetItalic(m_font.italic);
    hr = stream->SetTextFont(&all, 1, font.get(), TxMerge, 0, 0, nullptr);
    // Lines may end only at paragraph marks, just as InitTextEffectBuild measured them.
    frame->setTextWrap(TextWrapEnum::None);
    return SUCCEEDED(hr) ? applyLook(frame, m_preset) : hr;
}

// Changes only look and warp of a text that is already there. Unlike SetTextEffectProp it doesn't
// create a text frame: a shape without one is an error.
HRESULT KTextEffectBuild::ChangeTextEffectType(AbstractShape *shape, int preset)
{
    AbstractTextFrame *frame = shape ? shape->textFrame() : nullptr;
    if (!frame || !frame->textstream() || !PresetStyles::style(preset))
        return E_INVALIDARG;
    m_preset = preset;
    return applyLook(frame, preset);
}

// --------------------------------------------------------------------------------------------------------------- warps

constexpr int kWarps[] = { 221, 222, 223, 197, 198, 217, 218, 190, 188, 200, 192, 202, 201, 194, 193, 224, 225, 208, 226,
    213, 203, 214, 204, 215, 207, 205, 206, 211, 210, 212, 209, 220, 219, 196, 195, 216 };

PresetShapeType warpFormatToPresetTextWarp(int warp)
{
    // Scripts count from 1, the table from 0: warp 1 gives 221 and 36 gives 216. Numbers outside,
    // 0 among them, give TextNoShape.
    return PresetShapeType(warp >= 1 && warp <= int(std::size(kWarps)) ? kWarps[warp - 1] : int(TextNoShape));
}

int presetTextWarpToWarpFormat(int preset)
{
    // Asked before the search, so that having no warp answers 0 and not the -2 of an unknown one.
    if (preset == TextNoShape)
        return 0;
    const int *found = std::find(std::begin(kWarps), std::end(kWarps), preset);
    return found == std::end(kWarps) ? -2 : int(found - kWarps) + 1;
}
