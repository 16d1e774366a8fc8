/*
 * Keeps words, lines, fills, pictures and charts readable when the colours or the ground below
 * them change. For each it works out the ground before and now, from the topmost solid shape below
 * or else from the painted page, and steps in only where something was seen before and is lost
 * now. A replacement is mostly lent: it carries the colour that people chose, so that a later pass
 * first takes the loan back and then judges afresh. The main walk goes from the lowest shape up,
 * evens out what looked alike, and cares for shadows and glows last, when the inks are final.
 * SlideGrounds notes the looks before a change and starts that walk after it.
 */
#include "vyn/model/design/legibility.h"

#include "core/base/found_out.h"
#include "core/base/place_grid.h"
#include "core/base/units.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_scene.h"
#include "core/chart/chart_text_frame.h"
#include "core/chart/palette.h"
#include "core/drawing/contrast.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/image_effects.h"
#include "core/drawing/lent_color.h"
#include "core/drawing/shape_place.h"
#include "core/layer/visuals_for_now.h"
#include "core/paint/variant_image.h"
#include "core/text/marked_words.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_ids.h"
#include "core/text/text_layout.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "vyn/model/design/grounds_for_now.h"
#include "vyn/model/design/lent_looks.h"
#include "vyn/model/design/page_ground.h"
#include "vyn/model/design/slide_fonts.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/shapes/fit_text.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/text/text_fonts.h"


#include <functional>
#include <map>
#include <numeric>
#include <set>

// Contrasts. Seen is what it takes to notice something at all, Visible what a chosen colour needs,
// Legible what black and greys need as text.
constexpr double Seen = 1.5, Visible = 3, Legible = drawing::ReadableContrast;

/// Black, a grey, or the colour that the design has for all texts: nobody chose it to mark something.
static bool isPlain(const QColor &ink, const drawing::SchemeColorInterpreter &colors)
{
    // The design's text colour is compared without alpha, and in the scheme given: callers pass
    // the old or the new one, depending on which ink they ask about.
    return isGrey(ink) || ink.rgb() == drawing::Color(drawing::Color::Text1).toRgb(colors).rgb();
}

/// Black and greys are there to be read. A colour that somebody chose stays as long as it is seen.
static double leastContrast(const QColor &ink) { return isGrey(ink) ? Legible : Visible; }

bool isSeenOn(ISlideBase *page, const QColor &ink, const drawing::AbstractShape *shape)
{
    // A solid fill of the shape hides the page, so it decides alone. Otherwise the mean of the
    // whole painted page has to do, and if that can't be told, the ink counts as seen.
    const QColor own = shape ? colorAt(shape, { 0, 0, 1, 1 }) : QColor(), ground = isSolid(own) ? own : meanColor(paintGround(page));
    return !ground.isValid() || drawing::contrast(ink, ground) >= leastContrast(ink);
}

struct InkOnGround {
    double least; ///< contrast, but for corners that a logo may touch
    double whole; ///< the same colour in large letters across dark and light bands can be read as well as in these on one
};

// Measures an ink against each spot of the ground, smooths the result and sums it up in two
// figures: least for whether it can be read everywhere, whole for comparing colours when none can.
// A ground without spots has one colour, and both figures are the same.
static InkOnGround inkOn(const QColor &ink, const Ground &ground)
{
    const QImage &spots = ground.spots;
    if (spots.isNull())
        return { drawing::contrast(ink, ground.now), drawing::contrast(ink, ground.now) };
    const int width = spots.width(), height = spots.height();
    std::vector<double> all(size_t(width) * size_t(height));
    for (size_t i = 0; i < all.size(); ++i)
        all[i] = drawing::contrast(ink, spots.pixelColor(int(i) % width, int(i) / width));
    // A thin line across letters hides none: it goes, wider bands stay as wide as they are.
    const auto ofNeighbours = [&](const auto &isBetter) {
        // Neighbours must be read as they were before this pass. Written in place, one good value
        // would spread along the whole row.
        const std::vector<double> before = all;
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                double &best = all[size_t(y * width + x)];
                for (int row = std::max(0, y - 1); row <= std::min(y + 1, height - 1); ++row) {
                    for (int column = std::max(0, x - 1); column <= std::min(x + 1, width - 1); ++column)
                        best = std::max(best, before[size_t(row * width + column)], isBetter);
                }
            }
        }
    };
    // std::max with less takes the best of the neighbours, with greater the worst. In a row of 7 7
    // 1 7 7 the first pass lifts the 1, and the second finds only sevens. With 7 7 1 1 1 7 7 the
    // middle 1 survives the first pass, and the second widens it back to three. The other way
    // round, thin lines would grow instead of going.
    ofNeighbours(std::less<double>());
    ofNeighbours(std::greater<double>());
    // A harmonic mean, which bad spots pull down more than good ones lift it: contrasts of 1 and 2
    // in equal parts give 1.33, not 1.5. Each is capped, as more than legible makes up for nothing
    // elsewhere.
    const double sum = std::accumulate(all.begin(), all.end(), 0., [](double part, double each) { return part + 1 / std::min(each, Legible); });
    constexpr size_t Corner = 16; // one part of so many
    // The worst sixteenth is passed over: of 64 spots four are ignored and the fifth worst counts.
    // With fewer than 16 spots it is the very worst.
    const auto least = all.begin() + std::ptrdiff_t(all.size() / Corner);
    std::nth_element(all.begin(), least, all.end());
    return { *least, double(all.size()) / sum };
}

static bool isLent(const drawing::Fill &fill) { return fill.type() == drawing::FillSolid && drawing::isLent(fill.color()); }

static void setEffects(KTextStreamBase *text, const TxBeanGCPRange &run, const drawing::EffectList &effects, int how)
{
    // The property holds a bare number, so the pointer is made an IUnknown first, as at the other
    // places here that put objects in a bag. The bag is applied before the local reference goes.
    const auto list = zbase::adoptPtr(drawing::DlEffectList::NewInstance(effects));
    zav::KPropertyBagRef bag(getDefaultTextPropTable());
    bag.set(Chp::Effects, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(list.get())));
    text->SetTextProp(run, bag.get(), how, 0, 0, nullptr);
}

/// That sets words off from a picture.
static bool hasLentGlow(const drawing::EffectList &effects)
{
    // A lent glow without an own colour was added by this code, and may be removed altogether. One
    // with an own colour is somebody's glow that was only recoloured.
    const drawing::GlowEffect *glow = effects.getGlow();
    return glow && isLent(glow->color) && ownOf(glow->color).isEmpty();
}

static void takeLentGlow(KTextStreamBase *text, const TxBeanGCPRange &run, KTextFontBase *font)
{
    // When the glow was the only effect, the property itself is removed. An empty list would stay
    // as the text's own choice and hide the effects that it inherits.
    drawing::EffectList effects = font->GetTextEffects();
    if (hasLentGlow(effects)) {
        effects.removeGlow();
        setEffects(text, run, effects, effects.isEmpty() ? TxRemoveIds : TxMerge);
    }
}

namespace {

/// Takes back what a text was lent, and remembers how it looked.
class LentInks {
public:
    // Building this changes the text: each run with a lent ink gets its own colour back, and added
    // glows go. It therefore has to come before anything reads the inks to be judged.
    LentInks(KTextStreamBase *text, const drawing::SchemeColorInterpreter &colors)
    {
        // Each run ends where the format changes, and the next turn starts there. A failure or an
        // empty run ends the walk, which would otherwise stay on the same spot for ever.
        TxBeanGCPRange run;
        for (int at = 0; at < text->GetLength(); at = run.end()) {
            zbase::tv_stdptr<KTextFontBase> font;
            if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run)) || !run.length)
                return;
            takeLentGlow(text, run, font.get());
            int isInherited = 0;
            // An inherited ink isn't stored with this text, so there is nothing to take back here.
            const drawing::Fill ink = drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, &isInherited));
            if (isInherited || !isLent(ink))
                continue;
            // The colour people have been looking at is noted before it goes. Judging whether
            // words were seen needs that one, not the one restored below.
            m_runs.emplace_back(run, ink.color().toRgb(colors));
            // Without an own colour the words had been following their design, so the property is
            // removed instead of being set.
            const drawing::Color own = ownOf(ink.color());
            setInk(text, run, own, own.isEmpty() ? TxRemoveIds : TxMerge);
        }
    }
    /// Invalid where nothing was lent.
    QColor at(int position) const
    {
        const auto run = std::find_if(m_runs.begin(), m_runs.end(), [=](const auto &one) { return position >= one.first.start && position < one.first.end(); });
        return run == m_runs.end() ? QColor() : run->second;
    }

private:
    // Character ranges and the lent colours they showed. They hold only as long as the length of
    // the text stays the same.
    std::vector<std::pair<TxBeanGCPRange, QColor>> m_runs;
};

}

/// Words of a chart have their colours from its own markup, whoever chose them.
static void lendInk(KTextStreamBase *text, const TxBeanGCPRange &range, const drawing::Color &seen, const drawing::SchemeColorInterpreter &colors)
{
    // Goes run by run although all get the same visible colour, since each loan has to remember
    // the own colour of its run. An ink that isn't solid is remembered as none.
    TxBeanGCPRange run;
    for (int at = range.start; at < range.end(); at = run.end()) {
        zbase::tv_stdptr<KTextFontBase> font;
        if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run)) || !run.length)
            return;
        const drawing::Fill ink = drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr));
        setInk(text, run, lent(seen, ink.type() == drawing::FillSolid ? ink.color() : drawing::Color(), colors), TxMerge);
    }
}

/// Words that show the design's colour instead of their own get that back where it can be seen again.
static void coverInk(KTextStreamBase *text, const TxBeanGCPRange &run, const drawing::Color &own, const drawing::SchemeColorInterpreter &colors)
{
    // The own colour must have been removed before this is called: what the font says now is the
    // design's colour, or what was lent in its stead. That one stays visible, and own is tucked
    // into the loan.
    zbase::tv_stdptr<KTextFontBase> font;
    const bool isFound = SUCCEEDED(text->GetCurTextFont(text->LocateSpanGCP(run.start), font.put(), nullptr));
    const drawing::Fill designed = isFound ? drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr)) : drawing::Fill();
    if (designed.type() == drawing::FillSolid)
        setInk(text, run, lent(designed.color(), own, colors), TxMerge);
}

/// On a layout or master, for all that follows it.
static void setDesignedInk(KTextStreamBase *text, const TxBeanGCPRange &run, const drawing::Color &ink)
{
    // Set without the mark of a loan: on a layout or master the colour becomes part of the design,
    // and no later pass takes it back.
    zbase::tv_stdptr<IKTextFont> level;
    if (SUCCEEDED(text->GetTextFonts(&run, 0, level.put())))
        level->SetTextFill(drawing::Fill(ink));
}

/// For words that lie on nothing of the chart's own.
static void keepChartSeen(chart::KCTChartLayer *layer, drawing::IThemeAgent *page, const drawing::SchemeColorInterpreter &pageBefore, const QColor &groundBefore,
    const QColor &groundNow)
{
    using drawing::Color;
    // A chart may have a theme of its own, which a change of the page doesn't touch: then its
    // colours before are those of now. Only a chart that uses the page's theme is compared with
    // the page's old colours.
    drawing::IThemeAgent *theme = layer->theme(page);
    const drawing::SchemeColorInterpreter now = theme->colorInterpreter(), before = theme == page ? pageBefore : now;
    const QSizeF size = drawing::placeOf(*layer->frame()).size() / EmuPerTwip;
    std::shared_ptr<const chart::Scene> scene;
    // Words are lost when they have a plain ink that was legible on the old ground, or had to be
    // lent one, and now fall below Visible. Words whose centre lies on something solid of the
    // chart, such as a bar or a filled legend, don't depend on the page and stay. The first run
    // speaks for all of a label.
    const auto isLost = [&](const chart::SceneText *words, bool wasLent) {
        const drawing::Fill ink = words->runs.front().fill;
        return ink.type() == drawing::FillSolid && (wasLent || drawing::contrast(drawing::FillFetcher(before, ink).fillColor(), groundBefore) >= Legible)
            && drawing::contrast(drawing::FillFetcher(now, ink).fillColor(), groundNow) < Visible
            && std::none_of(scene->items.begin(), scene->items.end(), [&](const chart::SceneItem &item) {
                   return item.path.contains(words->box.center()) && isSolid(meanColor(drawing::FillFetcher(now, item.fill)));
               });
    };
    // Its texts have the colours of the page, whatever theme it brought along.
    const drawing::SchemeColorInterpreter ofPage = page->colorInterpreter();
    // The design's text colour if the ground allows it, else its background colour, which is
    // likely the opposite.
    const bool isUsualSeen = drawing::contrast(Color(Color::Text1).toRgb(ofPage), groundNow) >= Legible;
    for (drawing::AbstractTextFrame *frame : layer->innerTexts()) {
        auto *own = dynamic_cast<chart::KCTTextFrame *>(frame);
        auto *text = own && own->of().part != chart::Part::None ? dynamic_cast<KTextStreamBase *>(own->textstream()) : nullptr;
        if (!text)
            continue;
        // The temporary object gives the words their own colour back, so the scene made next shows
        // them as they were chosen. Made earlier, it would show the loan and nothing would seem
        // lost.
        const bool wasLent = LentInks(text, pageBefore).at(0).isValid();
        scene = layer->scene(size); // before the words, which go with the next one
        const std::vector<const chart::SceneText *> words = layer->wordsOf(own->of());
        // One lost label is enough to recolour the whole part: the labels of an axis share one
        // text and should look alike.
        if (std::any_of(words.begin(), words.end(), [&](const chart::SceneText *some) { return isLost(some, wasLent); }))
            lendInk(text, { 0, text->GetLength() }, Color(isUsualSeen ? Color::Text1 : Color::Background1), ofPage);
    }
}

void keepNewChartSeen(drawing::AbstractShape *frame)
{
    chart::KCTChartLayer *chart = chart::chartOf(frame);
    ISlideBase *page = getSlideBase(frame);
    // Without a chart, a page or a theme there is nothing to compare, and the shape is left as it
    // is.
    drawing::IThemeAgent *theme = chart && page ? page->getThemeAgent() : nullptr;
    if (!theme)
        return;
    const drawing::SchemeColorInterpreter colors = theme->colorInterpreter();
    // A new chart has no ground before. The theme's own background stands in for it, as the usual
    // colours of charts suit that; the ground now is the mean of the page as painted.
    const QColor usual = drawing::Color(drawing::Color::Background1).toRgb(colors), ground = meanColor(paintGround(page));
    constexpr double Alike = 2; // what can be seen on the theme's background can be seen here
    if (!ground.isValid() || drawing::contrast(ground, usual) < Alike)
        return;
    // The scheme is the same before and after, only the ground differs. Words and series are
    // handled apart, as series need shades that can still be told from each other.
    keepChartSeen(chart, theme, colors, usual, ground);
    keepSeriesSeen(chart, colors, usual, ground);
}

/// The dark shadow that set light words off would blur dark ones, which it sets off in a lighter colour. Words across dark and
/// light bands, which no colour suits, get a glow.
static void keepSetOff(KTextStreamBase *text, const TxBeanGCPRange &run, const QColor &inkBefore, const Ground &ground, const drawing::SchemeColorInterpreter &colorsBefore,
    const drawing::SchemeColorInterpreter &colorsNow)
{
    // Runs after the ink is final. It first corrects the colours of a shadow and a glow that are
    // there, then adds a glow where the ink alone doesn't do, and writes only if something
    // differs.
    zbase::tv_stdptr<KTextFontBase> font;
    if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(run.start), font.put(), nullptr)))
        return;
    const drawing::EffectList shown = font->GetTextEffects();
    drawing::EffectList effects = shown;
    const QColor ink = drawing::FillFetcher(colorsNow, drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr))).fillColor();
    // What lay on the side of the ground may lie on that of the letters now, and on its own side again after the next change.
    const auto besideInk = [&](const drawing::Color &color) {
        // Judged by the colour people chose, without an earlier loan. Translucent colours are laid
        // over the ground of their time first, as that is how they look.
        const bool wasLent = drawing::isLent(color);
        const drawing::Color own = wasLent ? ownOf(color) : color;
        const QColor before = over(own.toRgb(colorsBefore), ground.before), now = over(own.toRgb(colorsNow), ground.now);
        // An effect sets words off if it differed clearly from the old ink, or was close to the
        // old ground. Other effects are decoration and keep their colour. White letters with a
        // black shadow that turn black on a white ground are the typical case: the shadow now
        // differs much from the ground and not at all from the letters, so it is lent a lighter
        // colour.
        const bool setsOff = wasLent || drawing::contrast(inkBefore, before) >= Legible || drawing::contrast(before, ground.before) < Legible;
        if (!setsOff || drawing::contrast(ink, now) >= drawing::contrast(now, ground.now))
            return own;
        return lent(drawing::Color::fromQColor(drawing::readableOn(own.toRgb(colorsNow), ink, ink)), own, colorsNow);
    };
    // The existing effect is edited, so blur, distance and direction stay as chosen.
    if (const drawing::OuterShadowEffect *shadow = shown.getOuterShadow())
        effects.mutableOuterShadow().color = besideInk(shadow->color);
    if (const drawing::GlowEffect *glow = shown.getGlow()) {
        drawing::GlowEffect other = *glow;
        other.color = besideInk(glow->color);
        effects.setGlow(other);
    }
    // Words that were invisible before get no glow now. Nor do those on a ground of one colour,
    // which has no spots: a better ink is enough there.
    const bool wasSeen = drawing::contrast(inkBefore, ground.before) >= Seen;
    if (wasSeen && !ground.spots.isNull() && !effects.hasGlow() && inkOn(ink, ground).least < Visible) {
        // Most of it lies where the ground is much like it, and can't be seen there.
        QColor color = Qt::white, other = Qt::black;
        // After this, color is whichever of white and black is closer to the ground, and other is
        // its opposite.
        if (drawing::contrast(other, ground.now) < drawing::contrast(color, ground.now))
            std::swap(color, other);
        drawing::GlowEffect glow;
        // The one like the ground is preferred, as it is the less conspicuous. It is dropped only
        // when it doesn't set the letters off and the other does so at least as well. The empty
        // own colour marks the glow as added, which is how hasLentGlow finds it later.
        glow.color = lent(drawing::Color::fromQColor(drawing::contrast(ink, color) >= Visible || drawing::contrast(ink, color) > drawing::contrast(ink, other) ? color : other), {}, colorsNow);
        glow.radius = 5 * EmuPerPoint;
        effects.setGlow(glow);
    }
    if (!(effects == shown))
        setEffects(text, run, effects, TxMerge);
}

// Picks from three candidates the first that is good enough everywhere, else the one that is best
// on the whole. Some colour always comes back, even if it is a poor one, so callers compare it
// with what they have.
drawing::Color seenColor(const QColor &before, const Ground &ground, const drawing::SchemeColorInterpreter &colors)
{
    const drawing::Color usual(drawing::Color::Text1), old = drawing::Color::fromQColor(before);
    const auto inkOf = [&](const drawing::Color &color) { return inkOn(color.toRgb(colors), ground); };
    // On the page the design's text colour goes first, since it was made for that ground. On a
    // shape the old ink does, as the shape may have kept its colour. Among equals in the fallback
    // the earlier one wins too.
    const drawing::Color choice[] = { ground.isPage ? usual : old, ground.isPage ? old : usual, drawing::Color(drawing::Color::Background1) };
    const auto *seen = std::find_if(std::begin(choice), std::end(choice), [&](const auto &color) { return inkOf(color).least >= leastContrast(color.toRgb(colors)); });
    return seen != std::end(choice) ? *seen : *std::max_element(std::begin(choice), std::end(choice), [&](const auto &a, const auto &b) { return inkOf(a).whole < inkOf(b).whole; });
}

/// What a colour needs to be seen as well as it was. Faint ones may stay nearly as faint.
static double leastNow(double before, const QColor &now, double ofLetters = 1)
{
    constexpr double Alike = 0.8;
    // Thin lines and fills, with ofLetters below 1, need less than letters: a coloured one only
    // has to be noticed, a grey one a part of what grey letters need.
    const double enough = ofLetters < 1 && !isGrey(now) ? Seen : ofLetters * leastContrast(now);
    // A red of contrast 2.5 falls short of 3, so it needs 0.8 * 2.5 = 2 now. One of 1.6 would need
    // 1.28, which is raised to 1.5. One that had 4 needs the full 3.
    return before < enough ? std::max(Seen, Alike * before) : enough;
}

bool isLost(const QColor &before, const QColor &now, const Ground &ground, double ofLetters)
{
    // What was below Seen before can't be lost. This keeps words alone that somebody hid on
    // purpose, or that nobody saw in the first place.
    const double was = drawing::contrast(before, ground.before);
    return was >= Seen && inkOn(now, ground).least < leastNow(was, now, ofLetters);
}

/// White words on a red box or a photo, which are as dark as before, would turn dark with the background whose colour they name.
static bool isTurned(const QColor &before, const QColor &now, const Ground &ground)
{
    // The contrast with black grows with brightness, so it serves as a measure of which of two
    // colours is lighter.
    const auto isLighter = [](const QColor &ink, const QColor &behind) { return drawing::contrast(ink, Qt::black) > drawing::contrast(behind, Qt::black); };
    // Four things must hold: the words lie on a shape, that shape looks nearly as before, the old
    // ink can be read on it then and now, and the new ink went to the other side of it in
    // brightness. Then the old colour is right and the new one an accident.
    return !ground.isPage && drawing::contrast(ground.before, ground.now) < Seen && drawing::contrast(before, ground.before) >= Visible
        && drawing::contrast(before, ground.now) >= Visible && isLighter(before, ground.before) != isLighter(now, ground.now);
}

/// Links have one colour in the whole design, but may stand on light and dark boxes.
static void keepLinkSeen(KTextStreamBase *text, const TxBeanGCPRange &run, const Ground &ground, const drawing::SchemeColorInterpreter &colors)
{
    zbase::tv_stdptr<KTextFontBase> font;
    const bool isFound = SUCCEEDED(text->GetFontByIndex(text->LocateSpanGCP(run.start), font.put(), nullptr));
    auto *linked = isFound ? dynamic_cast<KVynTextFont *>(font.get()) : nullptr;
    QColor own;
    // Nothing to do for words that aren't links, for links with a colour of their own, and where
    // the design's link colour can be seen.
    if (!linked || !linked->link() || linked->GetHlinkClr(&own) || inkOn(drawing::Color(drawing::Color::Hyperlink).toRgb(colors), ground).least >= Visible)
        return;
    // The link first takes the colour of the text around it. Only if that is too faint as well is
    // another one set, chosen by what the text shows after this step, so the order matters.
    linked->giveLinkColorOfText();
    const QColor ink = drawing::FillFetcher(colors, drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr))).fillColor();
    if (inkOn(ink, ground).least < Visible)
        setInk(text, run, seenColor(ink, ground, colors), TxMerge);
}

/// Links that were as faint where they come from stay alike on all slides.
static bool isLinkFainter(const Ground &ground, const drawing::SchemeColorInterpreter &before, const drawing::SchemeColorInterpreter &now)
{
    const drawing::Color link(drawing::Color::Hyperlink);
    // An unknown old ground counts as one where links could be seen, so the link gets checked.
    // With a contrast of 2 before, 1.9 now is still alike, since the bound is 1.8, while 1.7 is
    // fainter.
    const double was = ground.before.isValid() ? drawing::contrast(link.toRgb(before), ground.before) : Visible;
    constexpr double Nearly = 0.9; // on a photo each place differs a little
    return was >= Visible || inkOn(link.toRgb(now), ground).least < Nearly * was;
}

/// Answers under a bar in the colour of the letters would be seen once these have another one.
static bool keepCovered(KTextStreamBase *text, const TxBeanGCPRange &run, KTextFontBase *font, const QColor &inkBefore, const QColor &inkNow, const Ground &ground)
{
    const drawing::Fill highlight = drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::Highlight, nullptr));
    // Only words that merged with their highlight count. All others go on to the usual tests.
    if (highlight.type() != drawing::FillSolid || !drawing::isCovered(inkBefore, ground.before))
        return false;
    // The ink becomes the colour of the bar itself, so the answer stays hidden. The caller must
    // then leave the run alone, or the next test would make it readable; hence true even when
    // nothing was set.
    if (!drawing::isCovered(inkNow, ground.now))
        setInk(text, run, highlight.color(), TxMerge);
    return true;
}

// For a text whose surroundings are already known, without a walk over the page. Loans are taken
// back first; then each run is tested for hidden answers, for ink that turned with the scheme, for
// lost ink, and at last for links.
void keepInkSeen(KTextStreamBase *text, const Ground &around, const drawing::SchemeColorInterpreter &before, const drawing::SchemeColorInterpreter &now)
{
    const LentInks lentBefore(text, before);
    TxBeanGCPRange run;
    for (int at = 0; at < text->GetLength(); at = run.end()) {
        zbase::tv_stdptr<KTextFontBase> font;
        int isInherited = 0;
        if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run)) || !run.length)
            return;
        const Ground ground = groundOfWords(font.get(), around, before, now);
        const drawing::Fill ink = drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, &isInherited));
        // What was lent is what people saw, so it stands for the ink before. The restored colour
        // may never have been visible on that ground.
        const QColor lentInk = lentBefore.at(at), inkBefore = lentInk.isValid() ? lentInk : drawing::FillFetcher(before, ink).fillColor();
        const QColor inkNow = drawing::FillFetcher(now, ink).fillColor();
        if (keepCovered(text, run, font.get(), inkBefore, inkNow, ground))
            continue;
        // New texts have the design's colour there as long as it is seen at all, but no design has people's own colours behind them in mind.
        const bool isOther = !isInherited && !lentInk.isValid() && isTurned(inkBefore, inkNow, ground);
        // Inherited ink counts as the design's on the page, and on shapes whose ground changed
        // with the design. On a shape that kept its colour it is tested like a chosen one.
        const bool isOfDesign = isInherited && (ground.isPage || ground.before != ground.now);
        // The design's ink is replaced only when it drops from seen to not seen at all, everything
        // else by the stricter rule of isLost.
        const bool isGone = isOfDesign ? inkOn(inkNow, ground).least < Seen && drawing::contrast(inkBefore, ground.before) >= Seen : isLost(inkBefore, inkNow, ground);
        const drawing::Color seen = isOther ? drawing::Color::fromQColor(inkBefore) : seenColor(inkBefore, ground, now);
        // A turned ink gets its old colour for good, as that is what people chose. Any other
        // replacement is lent, with the chosen colour inside, or none if the ink was inherited.
        if (ink.type() == drawing::FillSolid && (isOther || isGone))
            setInk(text, run, isOther ? seen : lent(seen, isInherited ? drawing::Color() : ink.color(), now), TxMerge);
        if (isLinkFainter(ground, before, now))
            keepLinkSeen(text, run, ground, now);
    }
}

void keepMarkedSeen(KTextStreamBase *text, const TxBeanGCPRange &range)
{
    // Marked words get their ink from the text services. What is left to do here is the colour of
    // links, which those don't set.
    txKeepMarkedSeen(text, range);
    TxBeanGCPRange run;
    for (int at = range.start; at < range.end(); at = run.end()) {
        zbase::tv_stdptr<KTextFontBase> font;
        if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run)) || !run.length || !font->theme())
            return;
        const drawing::SchemeColorInterpreter colors = font->theme()->colorInterpreter();
        // An empty ground goes in, so a valid one comes out only where the words have a mark
        // behind them. Before and now are the same, as only the mark is of interest.
        const Ground mark = groundOfWords(font.get(), {}, colors, colors);
        // Cut to the range that was asked for. The format may go on behind it, and links there
        // have no new mark.
        run = { at, std::min(run.end(), range.end()) - at };
        if (mark.now.isValid())
            keepLinkSeen(text, run, mark, colors);
    }
}

/// Photos fill their frame. Decks have hundreds, so none is read or decoded to find that out.
static bool mayHaveClearGround(const drawing::Blip &picture)
{
    const IKBlipAtom *atom = picture.blipAtom();
    // Effects come first, as they can make parts of any picture clear, even of a JPEG, which has
    // no alpha channel itself. The type is known before the image has to be asked.
    return atom && (!picture.effects().isEmpty() || (atom->type() != BlipJpeg && atom->image().hasAlphaChannel()));
}

/// The only colour of a drawing on clear ground, such as a formula; else invalid.
static QColor findInk(const drawing::Blip &blip, const drawing::SchemeColorInterpreter &colors)
{
    constexpr QSize Sample(128, 128);
    constexpr int Faint = 32, SameToTheEye = 24;
    // A small sample is enough to find the colour. The effects are applied before it is looked at,
    // so the answer is the ink as shown in the given scheme.
    const QImage image = drawing::recolored(blip.blipAtom()->image(), Sample, blip.effects(), colors).convertToFormat(QImage::Format_ARGB32);
    QColor ink;
    int drawn = 0;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            const QColor color = QColor::fromRgba(image.pixel(x, y));
            // Nearly clear pixels are the soft edges of strokes, and say nothing about the ink.
            if (color.alpha() < Faint)
                continue;
            // The first pixel that is drawn sets the colour, and all others are compared with it.
            // One that differs by more than 24 in red, green or blue makes the picture one of many
            // colours, and the search ends.
            ink = ink.isValid() ? ink : QColor(color.rgb());
            if (std::max({ std::abs(color.red() - ink.red()), std::abs(color.green() - ink.green()), std::abs(color.blue() - ink.blue()) }) > SameToTheEye)
                return QColor();
            ++drawn;
        }
    }
    // A drawing leaves at least a quarter clear. Of 128 by 128 pixels, 12288 drawn ones are
    // already too many: that is a plate of one colour, not a formula.
    return 4 * drawn < 3 * image.width() * image.height() ? ink : QColor();
}

static QColor inkOf(const drawing::Fill &picture, const drawing::SchemeColorInterpreter &colors)
{
    static thread_local zbase::FoundOut<QColor> known;
    const drawing::Blip blip = picture.blip();
    // The answer is remembered by the picture's data alone, so only for pictures without effects.
    // With effects it also depends on the scheme, and is worked out each time.
    const zbase::ByteSourcePtr source = blip.effects().isEmpty() ? blip.blipAtom()->source() : nullptr;
    return source ? known.of(source, [&] { return findInk(blip, colors); }) : findInk(blip, colors);
}

/// Charts and tables of other programs are drawn in many colours on clear ground: whether much of what was seen is lost.
static bool findLost(const drawing::Fill &picture, const Ground &ground)
{
    constexpr QSize Sample(512, 512); // thin lines and letters count
    constexpr int Labels = 20; ///< one part of so many
    const QImage image = picture.blip().blipAtom()->image().toImage(Sample).convertToFormat(QImage::Format_ARGB32);
    int seen = 0, lost = 0;
    for (int i = 0; i < image.width() * image.height(); ++i) {
        const QColor color = QColor::fromRgba(image.pixel(i % image.width(), i / image.width()));
        // Only solid pixels that stood out from the old ground count. The rest, such as white on
        // white, wasn't seen before and can't be missed.
        const bool wasSeen = isSolid(color) && drawing::contrast(color, ground.before) >= Seen;
        seen += wasSeen;
        // The pixel has the same colour before and now: the picture isn't recoloured, only its
        // ground changes.
        lost += wasSeen && isLost(color, color, ground);
    }
    // More than a twentieth is too much: of 1000 pixels that were seen, 51 lost ones count and 50
    // don't. Labels are a small part of a chart, but it is useless without them.
    return Labels * lost > seen;
}

static bool isDrawingLost(const drawing::Fill &picture, const Ground &ground)
{
    static thread_local zbase::FoundOut<std::map<std::pair<QRgb, QRgb>, bool>> known;
    // Only grounds of one colour are remembered, since the two colours are the whole key. Spots
    // aren't part of it, and would get the answer of another place.
    const zbase::ByteSourcePtr source = ground.spots.isNull() ? picture.blip().blipAtom()->source() : nullptr;
    if (!source)
        return findLost(picture, ground);
    auto &onGrounds = known.of(source, [] { return std::map<std::pair<QRgb, QRgb>, bool>(); });
    const std::pair<QRgb, QRgb> colors(ground.before.rgba(), ground.now.rgba());
    if (!onGrounds.count(colors))
        onGrounds[colors] = findLost(picture, ground);
    return onGrounds[colors];
}

static bool hasLentInk(const drawing::Fill &picture)
{
    const drawing::Effects effects = picture.blip().effects();
    const auto *ink = effects.find<drawing::DuotoneEffect>();
    // The dark colour carries the mark for both, as both are lent together.
    return ink && isLent(ink->dark);
}

/// People may have given it two colours themselves.
static void takeLentInk(drawing::Fill *picture)
{
    drawing::Effects &effects = picture->mutableBlip().mutableEffects();
    // Only for pictures that hasLentInk has confirmed: the effect is taken for granted here. A
    // copy is changed and put in the place of the old one.
    auto *own = new drawing::DuotoneEffect(*effects.find<drawing::DuotoneEffect>());
    own->dark = ownOf(own->dark);
    own->light = ownOf(own->light);
    effects.replaceFirst(own);
    // No own dark colour means that the whole effect was added by a loan, so it goes.
    if (own->dark.isEmpty())
        effects.removeAll(drawing::DuotoneEffect::TypeCode);
}

/// coversWords: words below it are seen through it.
static void keepPictureSeen(VynIndividualShape *shape, const drawing::SchemeColorInterpreter &colorsBefore, const Ground &ground, const std::function<bool()> &coversWords)
{
    const drawing::SchemeColorInterpreter colors = shape->colorScheme();
    drawing::Fill picture = shape->picture();
    // Asked before the loan is taken back, as the mark is gone afterwards. Both inks below are
    // then those of the picture as its maker left it.
    const bool wasLent = hasLentInk(picture);
    if (wasLent)
        takeLentInk(&picture);
    const QColor before = inkOf(picture, colorsBefore), now = inkOf(picture, colors);
    // A chart in many colours can't be given one ink. It gets the old ground as its fill instead,
    // unless it has a fill already or would hide words below it. The cheap questions come first,
    // and the words are measured only if all others hold.
    if (!now.isValid() && shape->isOleObjectShape() && !shape->fillFetcher().isVisible() && isDrawingLost(picture, ground) && !coversWords())
        shape->setFill(drawing::Fill(drawing::Color::fromQColor(ground.before)));
    const bool isKnown = before.isValid() && now.isValid();
    // A picture that had a loan was unreadable without it, so the contrast before says nothing,
    // and it is held to the full bound. Other pictures are tested against how they looked.
    if (isKnown && (wasLent ? inkOn(now, ground).least < leastNow(Legible, now, LinesOfLetters) : isLost(before, now, ground))) {
        drawing::Effects &effects = picture.mutableBlip().mutableEffects();
        const auto *own = effects.find<drawing::DuotoneEffect>();
        auto *ink = own ? new drawing::DuotoneEffect(*own) : new drawing::DuotoneEffect;
        // Both ends get the same colour, so that all of the drawing shows it. Each remembers its
        // own former colour.
        for (drawing::Color *color : { &ink->dark, &ink->light })
            *color = lent(seenColor(before, ground, colors), *color, colors);
        effects.replaceFirst(ink);
    } else if (!wasLent) {
        // Nothing was taken back and nothing lent, so the shape isn't touched. A picture whose
        // loan has ended still has to be written below.
        return;
    }
    shape->setPicture(picture);
}

/// In the worst of these places.
static double leastOn(const QColor &ink, const std::vector<Ground> &grounds)
{
    // Capped at Legible, so an empty list of places also counts as legible.
    double least = Legible;
    for (const Ground &ground : grounds)
        least = std::min(least, inkOn(ink, ground).least);
    return least;
}

/// Colours tell lines apart: a yellow one gets darker on white, not black. Invalid when no shade of it can be seen in all places.
static QColor shadeOn(const QColor &color, const std::vector<Ground> &grounds)
{
    constexpr int Step = 5;
    const QColor &ground = grounds.front().now;
    // On a light ground the search goes darker first, on a dark one lighter. If the end of the
    // scale is reached without success, the other direction is tried.
    const int way = drawing::contrast(ground, Qt::black) > drawing::contrast(ground, Qt::white) ? -Step : Step;
    for (const int step : { way, -way }) {
        // Starts with the lightness the colour has, so one that can be seen stays practically as
        // it is. A green of lightness 128 on white is tried at 128, 123, 118 and so on. Hue and
        // saturation stay, which is what tells lines apart. Greys have no hue to keep and get no
        // shade.
        for (int light = color.lightness(); !isGrey(color) && light > 0 && light < 255; light += step) {
            const QColor shade = QColor::fromHsl(color.hslHue(), color.hslSaturation(), light, color.alpha());
            if (leastOn(shade, grounds) >= Visible)
                return shade;
        }
    }
    return {};
}

namespace {

/// A shape's line and fill as people chose them, and what they lie on.
struct DrawnOnGround {
    // Null when there is nothing to do for the shape; such results are not collected.
    VynIndividualShape *shape = nullptr;
    Ground ground {};
    drawing::Fill line {}, fill {}; ///< null where there is none
    // Whether neither line nor fill can be seen any more. One that is left is enough to show the
    // shape.
    bool isLost = false;
    // Its index among the places noted from below, by which what lies on it is found.
    int number = 0; ///< from below
};

}

/// The same for a shape's picture. Lines and fills are given back as they were chosen: keepAlike gives them others.
static DrawnOnGround keepDrawingSeen(VynIndividualShape *shape, const drawing::SchemeColorInterpreter &colorsBefore, const std::function<Ground()> &groundOfShape,
    const std::function<bool()> &coversWords)
{
    const bool isPicture = shape->picID();
    if (isPicture && !mayHaveClearGround(shape->picture().blip()))
        return {};
    // Both marks are read before the colours are given back, since the tests below still need to
    // know that there was a loan.
    const bool hasLentLine = isLent(shape->outline().fill()), hasLentFill = isLent(shape->fill());
    // A loan without an own colour goes back to no fill at all, which lets the shape's style apply
    // again.
    const auto ownFill = [](const drawing::Fill &lent) { return ownOf(lent.color()).isEmpty() ? drawing::Fill() : drawing::Fill(ownOf(lent.color())); };
    if (hasLentLine)
        shape->mutableOutline().setFill(ownFill(shape->outline().fill()));
    if (hasLentFill)
        shape->setFill(ownFill(shape->fill()));
    const drawing::SchemeColorInterpreter colors = shape->colorScheme();
    // An outline without a fill may still get a line from the style. Its colour is then the one to
    // be judged.
    const bool isStyled = shape->outline().fill().isNull() && shape->style().lineIndex();
    const drawing::Fill line = isStyled ? drawing::Fill(shape->style().lineRefColor()) : shape->outline().fill(), fill = fillOf(shape);
    const bool isFilled = !isPicture && isSolid(colorAt(shape, { 0, 0, 1, 1 })), hasLine = line.type() == drawing::FillSolid;
    // A filled shape is only looked at if its fill is one plain colour, an unfilled one if its
    // line is. Gradients and the like are left alone.
    const bool isDrawn = !isPicture && !shape->hasGraphicData() && (isFilled ? fill.type() == drawing::FillSolid : hasLine);
    // The ground is worked out only when it is needed, as each question uses up some of the looks
    // that a page has.
    const Ground ground = isPicture || isDrawn ? groundOfShape() : Ground();
    if (!ground.before.isValid() || !ground.now.isValid())
        return {};
    if (isPicture) {
        keepPictureSeen(shape, colorsBefore, ground, coversWords);
        return {};
    }
    const auto isGone = [&](const drawing::Fill &part) {
        const QColor now = drawing::FillFetcher(colors, part).fillColor();
        // After a loan the contrast before can't be known from the chosen colour, so the full
        // bound for lines applies.
        return hasLentLine || hasLentFill ? inkOn(now, ground).least < leastNow(Legible, now, LinesOfLetters)
                                          : isLost(drawing::FillFetcher(colorsBefore, part).fillColor(), now, ground, LinesOfLetters);
    };
    // A part that the shape doesn't have counts as gone, so a box without a line is lost with its
    // fill alone. A box whose line is still seen is not.
    return { shape, ground, hasLine ? line : drawing::Fill(), isFilled ? fill : drawing::Fill(), (!hasLine || isGone(line)) && (!isFilled || isGone(fill)) };
}

/// A bullet's own colour, unless it is the design's.
static void keepBulletSeen(KTextStreamBase *text, int index, bool isDesigned, const Ground &ground, const drawing::SchemeColorInterpreter &colorsBefore,
    const drawing::SchemeColorInterpreter &colorsNow)
{
    zbase::tv_stdptr<KTextParaBase> para;
    TxBeanGCPRange range;
    int isInherited = 0;
    if (FAILED(text->GetCurTextPara(index, para.put(), &range)))
        return;
    const auto color = drawing::innerOf<drawing::DlTextBulletColor>(para->GetPropA(Pap::BulletColor, &isInherited, nullptr));
    // Bullets without a colour follow their text anyway. An inherited one in a placeholder belongs
    // to the design, whose levels are cared for on the master.
    if (!color.hasBuClr() || (isInherited && isDesigned) || !isLost(color.color().toRgb(colorsBefore), color.color().toRgb(colorsNow), ground))
        return;
    // Instead of a new colour the bullet is told to follow the text, which gets a readable one
    // itself. The flag for an own colour has to go at the same time.
    const auto usual = zbase::adoptPtr(drawing::DlTextBulletColor::NewInstance(drawing::TextBulletColor::followText()));
    zav::KPropertyBagRef bag(getDefaultParaPropTable());
    bag.set(Pap::BulletColor, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(usual.get())));
    bag.set(Pap::OwnBulletColor, 0);
    text->SetParaProp(range, bag.get(), TxMerge, 0, 0);
}

/// That of most letters.
static QColor usualInk(KTextStreamBase *text, const drawing::SchemeColorInterpreter &colors)
{
    std::map<QRgb, int> letters;
    TxBeanGCPRange run;
    for (int at = 0; at < text->GetLength(); at = run.end()) {
        zbase::tv_stdptr<KTextFontBase> font;
        if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run)) || !run.length)
            break;
        // Counts letters and not runs, so one long black sentence outweighs several short red
        // words. An empty text gives an invalid colour.
        letters[drawing::FillFetcher(colors, drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr))).fillColor().rgb()] += run.end() - at;
    }
    const auto most = std::max_element(letters.begin(), letters.end(), [](const auto &a, const auto &b) { return a.second < b.second; });
    return most == letters.end() ? QColor() : QColor(most->first);
}

namespace {

/// Words of one format, and what they lie on.
struct WordsOnGround {
    drawing::Fill ink(int *isInherited = nullptr) const
    {
        // Asked anew each time, as the inks change between the steps that use these entries.
        zbase::tv_stdptr<KTextFontBase> font;
        const bool isFound = SUCCEEDED(text->GetCurTextFont(text->LocateSpanGCP(run.start), font.put(), nullptr));
        return isFound ? drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, isInherited)) : drawing::Fill();
    }

    // Blanks show no ink, so they have no say in the choice of a colour, though they get it with
    // the rest.
    bool isBlank() const { return QStringView(text->data().text).mid(run.start, run.length).trimmed().isEmpty(); }

    // The ranges stay valid because only formats change during the walk, not the letters.
    KTextStreamBase *text;
    TxBeanGCPRange run;
    QColor inkBefore, chosen; ///< chosen: the same unless that was lent
    Ground ground, ofDesign; ///< ofDesign: nothing new is needed there to set them off
    bool isPlaceholder;
};

}

/// Words that had one colour have one afterwards: the design's where that is seen, else, in one text, the best for all of them, if any can be read.
static void keepAlike(const std::vector<const WordsOnGround *> &words, const drawing::SchemeColorInterpreter &colors, bool isOneText)
{
    std::map<QRgb, std::pair<double, drawing::Color>> inks;
    for (const WordsOnGround *some : words) {
        // An ink that isn't one plain colour has nothing to compare, and the whole group stays as
        // it is.
        const drawing::Fill ink = some->ink();
        if (ink.type() != drawing::FillSolid)
            return;
        const QColor color = drawing::FillFetcher(colors, ink).fillColor();
        if (some->isBlank() || inks.count(color.rgb()))
            continue;
        // Each colour that occurs is judged by the worst place of the group, not by its own: the
        // one to choose has to work for all the words.
        double worst = Legible;
        for (const WordsOnGround *other : words)
            worst = other->isBlank() ? worst : std::min(worst, inkOn(color, other->ground).whole);
        inks[color.rgb()] = { worst, ink.color() };
    }
    if (inks.empty())
        return;
    const auto usual = inks.find(drawing::Color(drawing::Color::Text1).toRgb(colors).rgb());
    // The design's text colour wins as soon as it is visible everywhere, even if another one has
    // more contrast.
    const bool isUsualSeen = usual != inks.end() && usual->second.first >= Visible;
    const auto best = isUsualSeen ? usual : std::max_element(inks.begin(), inks.end(), [](const auto &a, const auto &b) { return a.second.first < b.second.first; });
    constexpr double Enough = 2; // lines on a dark bar of the design, others beside it
    // Across several texts only the design's colour is worth the change. Within one text the best
    // colour will do, but with less than 2 at its worst place the words had better differ.
    if (!isUsualSeen && (!isOneText || best->second.first < Enough))
        return;
    for (const WordsOnGround *some : words) {
        int isInherited = 0;
        const drawing::Fill ink = some->ink(&isInherited);
        // Words that already look nearly like the chosen colour keep theirs. The others are lent
        // it, and still remember what they had.
        if (drawing::contrast(drawing::FillFetcher(colors, ink).fillColor(), QColor(best->first)) >= Seen)
            setInk(some->text, some->run, lent(best->second.second, isInherited ? drawing::Color() : ink.color(), colors), TxMerge);
    }
}

/// First in each text, then in tables and drawings made of many.
static void keepAlike(const std::vector<WordsOnGround> &words, const drawing::SchemeColorInterpreter &colors)
{
    std::map<std::pair<KTextStreamBase *, QRgb>, std::vector<const WordsOnGround *>> alike, drawn;
    for (const WordsOnGround &some : words) {
        // Words on shapes were given their ink for that shape, and have nothing in common with
        // those on the page.
        if (!some.ground.isPage)
            continue;
        // Grouped by the colour once chosen and not by the present one, which may have been split
        // up by the steps before. Without a text in the key, the second map joins words of
        // different texts; placeholders stay out of it, as they follow the design.
        alike[{ some.text, some.chosen.rgb() }].push_back(&some);
        if (!some.isPlaceholder)
            drawn[{ nullptr, some.chosen.rgb() }].push_back(&some);
    }
    for (const auto &same : alike)
        keepAlike(same.second, colors, true);
    for (const auto &same : drawn)
        keepAlike(same.second, colors, false);
}

/// For lines or fills that looked alike. Empty when each place needs its own.
static drawing::Color seenColor(const drawing::Fill &part, const std::vector<Ground> &grounds, const drawing::SchemeColorInterpreter &colorsBefore,
    const drawing::SchemeColorInterpreter &colors)
{
    // A shade of the same hue goes first. Without one, what suits the first place is tried on all
    // others, then a middle grey. A single place gets the first answer in any case; several get an
    // empty colour when nothing suits, and the caller then treats them one by one.
    const QColor shade = shadeOn(drawing::FillFetcher(colors, part).fillColor(), grounds);
    if (shade.isValid())
        return drawing::Color::fromQColor(shade);
    const drawing::Color first = seenColor(drawing::FillFetcher(colorsBefore, part).fillColor(), grounds.front(), colors);
    const drawing::Color between = drawing::Color::fromQColor(QColor(0x777777)); // can be seen on black and on white
    const double least = leastOn(first.toRgb(colors), grounds);
    if (least >= LinesOfLetters * Legible || grounds.size() == 1)
        return first;
    return leastOn(between.toRgb(colors), grounds) >= Seen ? between : drawing::Color();
}

/// The same colours for all; false when no one suits all places.
static bool lendColors(const std::vector<const DrawnOnGround *> &alike, const drawing::SchemeColorInterpreter &colorsBefore, const drawing::SchemeColorInterpreter &colors)
{
    std::vector<Ground> grounds;
    // All shapes must look alike, as line and fill are read from the first one. Both colours are
    // found before anything is written, so a false leaves the shapes untouched.
    for (const DrawnOnGround *drawn : alike)
        grounds.push_back(drawn->ground);
    const auto seen = [&](const drawing::Fill &part) { return part.isNull() ? drawing::Color() : seenColor(part, grounds, colorsBefore, colors); };
    const drawing::Color line = seen(alike.front()->line), fill = seen(alike.front()->fill);
    // Empty colour but a part that is there: no colour suits all places. A part that isn't there
    // gives an empty colour on both sides, which is in order.
    if (line.isEmpty() != alike.front()->line.isNull() || fill.isEmpty() != alike.front()->fill.isNull())
        return false;
    for (const DrawnOnGround *drawn : alike) {
        // What came from the style is remembered as no own colour, so that taking the loan back
        // makes the style apply again.
        const bool isStyled = drawn->shape->outline().fill().isNull();
        if (!line.isEmpty())
            drawn->shape->mutableOutline().setFill(drawing::Fill(lent(line, isStyled ? drawing::Color() : drawn->line.color(), colors)));
        if (!fill.isEmpty())
            drawn->shape->setFill(drawing::Fill(lent(fill, isFilledByStyle(drawn->shape) ? drawing::Color() : drawn->fill.color(), colors)));
    }
    return true;
}

/// Lines and fills that looked alike get the same colour. isCovered: something lies on the shape.
static void keepAlike(const std::vector<DrawnOnGround> &drawings, const drawing::SchemeColorInterpreter &colorsBefore, const drawing::SchemeColorInterpreter &colors,
    const std::function<bool(const DrawnOnGround &)> &isCovered)
{
    std::map<std::array<QRgb, 5>, std::vector<const DrawnOnGround *>> looks;
    for (const DrawnOnGround &drawn : drawings) {
        const auto color = [](const drawing::SchemeColorInterpreter &scheme, const drawing::Fill &part) { return drawing::FillFetcher(scheme, part).fillColor().rgba(); };
        // Alike means the same line and fill in the old scheme and in the new one, on the same
        // ground. All of the page counts as one ground, with a 0 in its place, although a photo
        // differs from spot to spot.
        looks[{ color(colorsBefore, drawn.line), color(colors, drawn.line), color(colorsBefore, drawn.fill), color(colors, drawn.fill),
                  drawn.ground.isPage ? 0 : drawn.ground.now.rgba() }]
            .push_back(&drawn);
    }
    const auto isLost = [](const DrawnOnGround *drawn) { return drawn->isLost; };
    for (auto &[look, alike] : looks) {
        if (std::none_of(alike.begin(), alike.end(), isLost))
            continue;
        // Words on a box were chosen for its colour. An empty one beside it stays like it.
        std::vector<const DrawnOnGround *> staying;
        // Only filled shapes with something on them have to stay: changing their fill would spoil
        // the words on it.
        std::copy_if(alike.begin(), alike.end(), std::back_inserter(staying), [&](const DrawnOnGround *drawn) { return !drawn->fill.isNull() && isCovered(*drawn); });
        const auto isLikeStaying = [&staying](const DrawnOnGround *drawn) {
            return std::any_of(staying.begin(), staying.end(), [drawn](const DrawnOnGround *other) {
                return drawing::placeOf(*drawn->shape).size() == drawing::placeOf(*other->shape).size() && drawn->shape->geometry2D() == other->shape->geometry2D();
            });
        };
        // This also drops the staying ones themselves, as each has its own size and outline.
        alike.erase(std::remove_if(alike.begin(), alike.end(), isLikeStaying), alike.end());
        // Lost ones move to the front, since lendColors takes the parts from the first. If none is
        // lost after the shapes that stay have gone, the others needn't change for them.
        std::stable_partition(alike.begin(), alike.end(), isLost);
        if (alike.empty() || !alike.front()->isLost)
            continue;
        if (lendColors(alike, colorsBefore, colors))
            continue;
        // No colour suits all places, so each lost shape gets its own, and those that can be seen
        // keep theirs.
        for (const DrawnOnGround *drawn : alike) {
            if (drawn->isLost)
                lendColors({ drawn }, colorsBefore, colors);
        }
    }
}

static bool hasLent(const KTextStreamBase *text)
{
    const QVector<TxSpan> &spans = text->data().spans;
    return std::any_of(spans.begin(), spans.end(), [](const TxSpan &span) {
        // Only values stored with the spans are read, not inherited ones: a loan belongs to the
        // text that has it. This takes no fonts or layout, so it suits a quick search over a page.
        const ZVALUE *ink = span.chp ? span.chp->ownValue(Chp::TextColor) : nullptr, *effects = span.chp ? span.chp->ownValue(Chp::Effects) : nullptr;
        const drawing::GlowEffect *glow = effects ? drawing::innerOf<drawing::DlEffectList>(*effects).getGlow() : nullptr;
        return (ink && isLent(drawing::innerOf<drawing::DlFill>(*ink))) || (glow && drawing::isLent(glow->color));
    });
}

/// But for its own words, see LentWords.
static bool hasLent(const drawing::AbstractShape *shape)
{
    // For a chart its markup is searched as plain text for the transform that counts as the mark,
    // without going through its parts.
    if (const chart::KCTChartLayer *chart = chart::chartOf(shape))
        return chart->markup().contains("blueOff");
    const auto isLentWithin = [](const drawing::AbstractTextFrame *frame) {
        const auto *text = frame && frame->hasText() ? dynamic_cast<const KTextStreamBase *>(frame->textstream()) : nullptr;
        return text && hasLent(text);
    };
    // Tables and the like are asked for all their inner texts; one loan is enough.
    if (auto *content = dynamic_cast<drawing::IShapeContent *>(shape->getGraphicData())) {
        const std::vector<drawing::AbstractTextFrame *> texts = content->innerTexts();
        return std::any_of(texts.begin(), texts.end(), isLentWithin);
    }
    return isLent(shape->outline().fill()) || isLent(shape->fill()) || hasLentInk(shape->picture());
}

/// Whether something solid is drawn there. Sides of the page count as 1.
static bool isDrawnOn(ISlideBase *page, const QRectF &place)
{
    const QRectF whole({}, slideSize(page->getPresentation()) * EmuPerTwip);
    bool isDrawn = false;
    visitShapes(page->getShapeTree(), [&](const drawing::AbstractShape *shape) {
        // The walk can't be stopped, so once something is found the place is left empty and the
        // dearer work is skipped for the rest.
        const QRectF other = isDrawn ? QRectF() : within(whole, drawing::parentToPage(*shape).mapRect(drawing::placeOf(*shape)));
        isDrawn = isDrawn || (other.contains(place.center()) && isSolid(colorAt(shape, within(other, place))));
    });
    return isDrawn;
}

/// pastedFrom: the first shape that came from elsewhere; those below it stay as they are. All count when it is negative.
/// counts: others stay, too. source: where the pasted ones lay, if that is still there.
/// enoughOfDesign: a placeholder's colour stays as designed from this contrast on.
static void keepWordsSeen(ISlideBase *slide, const drawing::SchemeColorInterpreter &colorsBefore, const QSizeF &sizeBefore, const QImage &groundBefore,
    const QImage &groundNow, int pastedFrom = -1, const std::function<bool(const drawing::AbstractShape *)> &counts = {}, ISlideBase *source = nullptr,
    double enoughOfDesign = Legible)
{
    if (groundBefore.isNull() || groundNow.isNull())
        return; // nobody knows
    const drawing::SchemeColorInterpreter colorsNow = slide->getShapeTree()->colorScheme();
    const QSizeF sizeNow = slideSize(slide->getPresentation()) * EmuPerTwip;
    // The shapes passed so far, lowest first, with their places as parts of the page. The grid
    // finds them by place and answers with their index here, so both must grow together.
    std::vector<std::pair<const drawing::AbstractShape *, QRectF>> below;
    PlaceGrid grid(1.0 / 32); ///< of their places
    const auto putBelow = [&](const drawing::AbstractShape *shape, const QRectF &place) {
        below.emplace_back(shape, place);
        grid.add(place);
    };
    // Where thousands of shapes cover each other, the rest stays as it is.
    int looks = 200000;
    const auto nearTo = [&looks, &grid](const QRectF &place) {
        constexpr int NamesOfLook = 32;
        // Getting a list costs a little of the budget too: one look for each 32 names, and nothing
        // for fewer. Once the budget is below zero, lists come back empty and the callers stop.
        std::vector<int> near = looks < 0 ? std::vector<int>() : grid.near(place);
        looks -= int(near.size()) / NamesOfLook;
        return near;
    };
    int staying = 0; ///< of those below: pasted ones didn't lie on them before
    const drawing::AbstractShape *current = nullptr; ///< whose ground is asked for
    const auto groundAt = [&](const QRectF &place, const QPolygonF &outline = {}, bool *isNew = nullptr) {
        // Transparent means that nothing solid has been met yet, invalid that something is there
        // whose colour can't be told. The loop goes from the top down and ends at either a solid
        // colour or an unknown one.
        QColor own(Qt::transparent), ownBefore;
        constexpr double Beyond = 0.01;
        const std::vector<int> near = nearTo({ place.center() - QPointF(Beyond, Beyond), QSizeF(2 * Beyond, 2 * Beyond) });
        if (looks < 0)
            return Ground();
        for (auto number = near.rbegin(); number != near.rend() && own.isValid() && !isSolid(own); ++number) {
            if (--looks < 0)
                return Ground();
            const auto *other = &below[size_t(*number)];
            if (!liesOn(other->second, place, outline))
                continue;
            const QRectF part = within(other->second, place);
            // The centre of the place decides: a shape with a hole there lies around the words and
            // not below them. What is never seen together with the current shape is passed over as
            // well.
            if (!hasAt(other->first, part.center()) || isHiddenFrom(current, other->first))
                continue;
            own = colorAt(other->first, part);
            const drawing::Fill fill = fillOf(other->first);
            const bool hasColors = fill.type() == drawing::FillSolid || fill.type() == drawing::FillGradient;
            // Plain and gradient fills follow the scheme, so their old look is worked out with the
            // old colours. Other fills, such as photos, look the same before and now.
            ownBefore = hasColors ? meanColor(drawing::FillFetcher(colorsBefore, fill)) : own;
            // A pasted shape has come to lie on something of its new page. Before, that wasn't
            // below it, so the old ground is left transparent and becomes that of the old page.
            if (isNew && isSolid(own) && *number < staying) {
                *isNew = true;
                ownBefore = Qt::transparent;
            }
        }
        // A valid colour that isn't solid means that the loop ran through to the page.
        const bool isPage = own.isValid() && !isSolid(own);
        if (!own.isValid())
            return Ground { ownBefore, own };
        const QImage behind = partOf(groundNow, place);
        const QColor pageBefore = meanColor(partOf(groundBefore, place)), pageNow = meanColor(behind);
        // Spots are kept only for words: a shape with an outline is judged by the mean. On a shape
        // the colour is laid over the page, as it may be slightly translucent.
        return isPage ? Ground { pageBefore, pageNow, true, outline.isEmpty() ? spotsOf(behind) : QImage() } : Ground { over(ownBefore, pageBefore), over(own, pageNow) };
    };
    // What has a place of its own still lies as on the old page.
    const auto pageOf = [&](const drawing::AbstractShape *shape) { return QRectF(QPointF(), shape->hasTransform2D() ? sizeBefore : sizeNow); };
    const auto placeOn = [&](const drawing::AbstractShape *shape) {
        constexpr double Thin = 0.001; // lines have no area
        // A place without height or width would meet nothing, so it is widened to at least 0.002
        // of the page around its centre.
        const QRectF place = within(pageOf(shape), drawing::parentToPage(*shape).mapRect(drawing::placeOf(*shape)));
        return place.united({ place.center() - QPointF(Thin, Thin), QSizeF(2 * Thin, 2 * Thin) });
    };
    // Also by its own words.
    const auto isCovered = [&](const DrawnOnGround &drawn) {
        if (drawn.shape->textFrame() && drawn.shape->textFrame()->hasText())
            return true;
        const QRectF &place = below[size_t(drawn.number)].second;
        const std::vector<int> near = isThin(drawn.shape) ? std::vector<int>() : nearTo(place);
        // When the budget is spent, a shape counts as covered and keeps its fill. Only shapes with
        // a higher number lie on top of this one.
        return looks < 0 || std::any_of(near.begin(), near.end(), [&](int number) {
            const auto &other = below[size_t(number)];
            return number > drawn.number && dynamic_cast<const VynIndividualShape *>(other.first) && other.second.intersects(place);
        });
    };
    const VisualsForNow measured(slide->getSlideLayer());
    std::vector<WordsOnGround> allWords;
    std::vector<DrawnOnGround> drawings;
    bool isReached = pastedFrom < 0;
    // What is done for each shape, from the lowest up: note what stays, then care for chart or
    // table, drawing, and words. It relies on everything below having been noted already.
    const auto keepSeen = [&](drawing::AbstractShape *shape) {
        if (looks < 0)
            return;
        current = shape;
        const QRectF place = placeOn(shape);
        // Once the first pasted shape has come by, the flag stays set for all above it.
        isReached = isReached || shape == slide->getShapeTree()->childAt(pastedFrom);
        if (!isReached || (counts && !counts(shape))) {
            // Shapes that stay for another reason aren't counted: they lay there before as well,
            // so they are no new ground.
            staying += !isReached;
            // Those that stay are still noted, as later shapes lie on them.
            putBelow(shape, place);
            return;
        }
        if (chart::KCTChartLayer *chart = chart::chartOf(shape)) {
            const Ground behind = groundAt(place);
            if (behind.before.isValid() && behind.now.isValid()) {
                keepChartSeen(chart, slide->getThemeAgent(), colorsBefore, behind.before, behind.now);
                // A band at its edge says little of what most of it lies on.
                const Ground middle = groundAt({ place.center() - QPointF(place.width(), place.height()) / 6, place.size() / 3 });
                keepSeriesSeen(chart, colorsBefore, middle.before, middle.now);
            }
        }
        // Tables and similar content know their own cells, so they get the colours and the ground
        // and do the rest themselves.
        if (auto *content = dynamic_cast<IColoredContent *>(shape->getGraphicData())) {
            const Ground behind = groundAt(place);
            if (behind.before.isValid() && behind.now.isValid())
                content->keepSeen(colorsBefore, behind);
        }
        if (auto *drawn = dynamic_cast<VynIndividualShape *>(shape)) {
            // Asked only when a chart may get a fill. It measures the letters below and not their
            // frames, which are often much larger than the words in them.
            const auto coversWords = [&] {
                const std::vector<int> near = nearTo(place);
                return std::any_of(near.begin(), near.end(), [&](int number) {
                    const auto &other = below[size_t(number)];
                    auto *text = other.first->textFrame() && other.first->textFrame()->hasText() ? dynamic_cast<KTextStreamBase *>(other.first->textFrame()->textstream()) : nullptr;
                    auto *visual = text && other.second.intersects(place) ? upToDateText(const_cast<drawing::AbstractShape *>(other.first)) : nullptr;
                    const TxBeanGCPRange all { 0, text ? text->GetLength() : 0 };
                    const QPolygonF words = visual ? visual->calcTransFromCurrent2Root().map(QPolygonF(visual->calcTextRegion(&all, true, 0))) : QPolygonF();
                    return visual && within({ QPointF(), pageOf(other.first).size() / EmuPerTwip }, words.boundingRect()).intersects(place);
                });
            };
            const auto groundOfShape = [&] { return groundAt(place, outlineOf(drawn, pageOf(shape).size())); };
            // Gives the shape its chosen colours back and reports what is lost. New ones are lent
            // after the walk, when all that looks alike is known.
            DrawnOnGround own = keepDrawingSeen(drawn, colorsBefore, groundOfShape, coversWords);
            // The index that putBelow is about to give this shape, so nothing may be noted in
            // between.
            own.number = int(below.size());
            if (own.shape)
                drawings.push_back(own);
        }
        // Noted before its own words are looked at: these lie on the fill of their own shape,
        // which must be found as the topmost one.
        putBelow(shape, place);
        const bool hasWords = shape->textFrame() && shape->textFrame()->hasText();
        // What will be typed there looks like the end of its text.
        const bool isToBeFilled = !hasWords && slide->getBackground(0) && shape->isPlaceholder() && shape->textFrame();
        if (isToBeFilled)
            shape->makeTextFrame()->ensureTextStream();
        auto *text = hasWords || isToBeFilled ? dynamic_cast<KTextStreamBase *>(shape->textFrame()->textstream()) : nullptr;
        if (!text)
            return;
        // One point of an agenda may lie on a bar, the others beside it.
        const auto liesBelowPart = [&](int number) {
            const auto &other = below[size_t(number)];
            // Only shapes that touch the text without holding all of it matter, as they make its
            // lines differ. Each test uses up one look.
            return --looks >= 0 && other.first != shape && other.second.intersects(place) && !other.second.contains(place) && isSolid(colorAt(other.first, within(other.second, place)));
        };
        const bool isClear = !isSolid(colorAt(shape, { 0, 0, 1, 1 }));
        QRectF words = place;
        bool isNew = false;
        Ground around = groundAt(words, {}, &isNew), ground = around;
        const std::vector<int> near = hasWords && isClear ? nearTo(place) : std::vector<int>();
        // The lines are measured only where their grounds may differ: on a page with spots, or
        // with something solid below a part. Otherwise the place of the whole shape stands for
        // each line.
        auto *visual = hasWords && isClear && (!ground.spots.isNull() || std::any_of(near.begin(), near.end(), liesBelowPart)) ? upToDateText(shape) : nullptr;
        const auto placeOfText = [&](const TxBeanGCPRange &range) {
            // A line has more room than its letters, which may end above what lies below it.
            QRectF letters;
            for (const QPainterPath &path : visual->getEffectTextPaths(&range, true, 0).paths)
                letters |= path.boundingRect();
            const QPolygonF corners = visual->calcTransFromCurrent2Root().map(QPolygonF(letters.isEmpty() ? visual->calcTextRegion(&range, true, 0) : letters));
            return within({ QPointF(), pageOf(shape).size() / EmuPerTwip }, corners.boundingRect());
        };
        // New slides have the same words in the same colour there.
        const auto isAsDesigned = [&] {
            auto *placeholder = dynamic_cast<VynIndividualShape *>(shape);
            // Holds only for a placeholder on the page, on a slide without a background of its own
            // and a text without styles of its own: else it doesn't look like its model on the
            // layout.
            const VynIndividualShape *designed = ground.isPage && placeholder && !slide->getBackground(0) && !text->GetTextBoxStyles() ? placeholder->follow() : nullptr;
            // A layout that came along has colours of the old design itself.
            if (!designed || slide->getCategory() == CategoryLayout || !slide->displayMasterShapes())
                return false;
            const QRectF usual = within({ QPointF(), sizeNow }, drawing::placeOf(*designed));
            // The words lie where the design has them, or on a ground that looks just the same.
            return usual.contains(words) || ground.now == meanColor(partOf(groundNow, usual));
        };
        // White letters that are copied without their dark box were seen, too.
        const auto hasLeftGround = [&] { return pastedFrom >= 0 && (ground.isPage || isNew) && (!source || isDrawnOn(source, words)); };
        TxBeanGCPRange run;
        // The loans must go before the usual ink is counted, or a lent colour could pass for the
        // usual one.
        const LentInks lentBefore(text, colorsBefore);
        const QColor usual = usualInk(text, colorsBefore);
        for (int at = 0; at < text->GetLength(); at = run.end()) {
            int start = 0;
            const int para = text->data().paraAt(at, &start);
            // Goes to the end of the paragraph at most, so that each point of a list is judged by
            // its own ground.
            const TxBeanGCPRange line { at, start + text->data().paras[para].length - at };
            if (visual) {
                words = placeOfText(line);
                isNew = false;
                around = groundAt(words, {}, &isNew);
            }
            ground = around;
            // Set before the test, so that the loop moves on to the next paragraph when the ground
            // isn't known.
            run = line;
            if (!ground.before.isValid() || !ground.now.isValid())
                continue;
            // A bullet belongs to the paragraph, and is looked at once, with its first run.
            if (at == start)
                keepBulletSeen(text, para, shape->isPlaceholder(), ground, colorsBefore, colorsNow);
            const QColor lentInk = lentBefore.at(at);
            QColor inkOnce, chosenOnce;
            bool staysDesigned = false;
            drawing::Color replaced;
            TxBeanGCPRange replacedRun;
            // Placeholders take the design's colour, unless they brought the old one along as their usual one, as text boxes may.
            for (const int how : { TxRemoveIds, TxMerge }) {
                zbase::tv_stdptr<KTextFontBase> font;
                if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run)) || !run.length)
                    return;
                // The format may reach back before this position or on into the next paragraph, so
                // it is cut to the part in question.
                run = { at, std::min(run.end(), line.end()) - at };
                ground = groundOfWords(font.get(), around, colorsBefore, colorsNow);
                int isInherited = 0;
                const drawing::Fill ink = drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, &isInherited));
                const QColor ownBefore = drawing::FillFetcher(colorsBefore, ink).fillColor(), inkBefore = lentInk.isValid() ? lentInk : ownBefore;
                const QColor inkNow = drawing::FillFetcher(colorsNow, ink).fillColor();
                // Kept from the first try only. After it the font already says what was changed,
                // while later steps need the ink as people knew it.
                if (!inkOnce.isValid()) {
                    inkOnce = inkBefore;
                    chosenOnce = ownBefore;
                }
                if (how == TxRemoveIds && keepCovered(text, run, font.get(), inkBefore, inkNow, ground))
                    break;
                // Written as a fixed colour and not as a loan, as it is the one that was chosen.
                if (ink.type() == drawing::FillSolid && !isInherited && !lentInk.isValid() && isTurned(inkBefore, inkNow, ground)) {
                    setInk(text, run, drawing::Color::fromQColor(inkBefore), TxMerge);
                    break;
                }
                const bool isOfDesign = isInherited && shape->isPlaceholder();
                // A colour that came with another layout says nothing about the one before.
                const double before = isOfDesign || lentInk.isValid() ? Legible : drawing::contrast(inkBefore, ground.before);
                const InkOnGround now = inkOn(inkNow, ground);
                // New shapes have the same ink on the same fill.
                const double enough = std::min(isOfDesign ? enoughOfDesign : Legible, ground.spots.isNull() ? Legible : Visible);
                const double least = isInherited && isFilledByStyle(shape) ? Seen : std::min(leastNow(before, inkNow), enough);
                staysDesigned = isOfDesign && enoughOfDesign < Legible && now.least >= least;
                // Words nobody could see before stay as they are, unless they were copied away
                // from the ground that had shown them.
                if (ink.type() != drawing::FillSolid || now.least >= least || (before < Seen && !hasLeftGround()))
                    break;
                // Red words among black ones stay red, and so does what the design has in red.
                const bool isFromDesign = isInherited || lentInk.isValid();
                const QColor &chosen = isFromDesign ? inkNow : inkBefore;
                // Marked words stand out on purpose: by a colour that is neither grey nor the
                // design's for text, and that isn't the usual one of this text. Inherited colours
                // count as well.
                const bool isMarked = (isInherited || ownBefore.rgb() != usual.rgb()) && !isPlain(chosen, isFromDesign ? colorsNow : colorsBefore);
                if (how == TxRemoveIds && (isMarked || !(ground.isPage && shape->isPlaceholder())))
                    continue;
                // White on white is no design, but for footers that a layout hides so.
                constexpr double Told = 1.2;
                // White on white: below 1.2 there is practically nothing to see. This overrides
                // the respect for the design in the next test, but not for footers.
                const bool isGone = now.whole < Told && isGrey(inkNow) && !isHeaderFooterPlaceholder(shape);
                if (how == TxMerge && (isInherited || !isMarked) && !isGone && isAsDesigned())
                    break;
                const QColor old = isOfDesign ? QColor(Qt::black) : inkBefore; // with another layout, nobody knows that of the one before
                // Marked words get a readable form of their own colour, all others a choice from
                // the design's.
                const drawing::Color seen = isMarked ? drawing::Color::fromQColor(drawing::readableOn(chosen, ground.now, ground.now)) : seenColor(old, ground, colorsNow);
                // Where nothing better is found, the old ink stays. Without this test, words on a
                // ground that suits no colour would change for nothing.
                if (inkOn(seen.toRgb(colorsNow), ground).whole <= now.whole)
                    break;
                if (how == TxRemoveIds && !isInherited && slide->getCategory() != CategoryLayout) {
                    // The first try takes the chosen colour away. It is kept aside, so that it can
                    // be put into a loan below and come back one day.
                    replaced = ink.color();
                    replacedRun = run;
                }
                // A layout's words are the model for slides, so they are changed in the design
                // itself and not lent a colour.
                if (slide->getCategory() == CategoryLayout)
                    setDesignedInk(text, run, seen);
                else
                    setInk(text, run, lent(seen, isInherited ? drawing::Color() : ink.color(), colorsNow), how);
            }
            // After both tries: whatever colour the words show now, be it the design's or one from
            // the second try, becomes a loan that remembers the removed one.
            if (!replaced.isEmpty())
                coverInk(text, replacedRun, replaced, colorsNow);
            if (isLinkFainter(ground, colorsBefore, colorsNow))
                keepLinkSeen(text, run, ground, colorsNow);
            // The inks before are stored, the present one is read when needed. Where the design
            // decides, the spots are left out of the last ground, so that keepSetOff adds no glow
            // there.
            allWords.push_back({ text, run, inkOnce, chosenOnce, ground, staysDesigned || isAsDesigned() ? Ground { ground.before, ground.now } : ground, shape->isPlaceholder() });
        }
    };
    visitShapes(slide->getShapeTree(), keepSeen);
    // The order counts: shapes first, then words that should look alike, and the shadows and glows
    // at the end, since those depend on the final inks.
    keepAlike(drawings, colorsBefore, colorsNow, isCovered);
    if (slide->getCategory() != CategoryLayout)
        keepAlike(allWords, colorsNow);
    for (const WordsOnGround &words : allWords)
        keepSetOff(words.text, words.run, words.inkBefore, words.ofDesign, colorsBefore, colorsNow);
}

void keepWordsSeen(ISlideBase *source, ISlideBase *slide, ISlideBase *followed)
{
    // Without a layout given, the one that the source follows counts as the old one.
    followed = followed ? followed : source->getFollowedSlide();
    if (followed == slide->getFollowedSlide())
        return;
    // When the slide itself got another layout, its scheme is already the new one, so the old
    // colours are taken from the layout it followed before.
    keepWordsSeen(slide, (source == slide ? followed : source)->getShapeTree()->colorScheme(), slideSize(source->getPresentation()) * EmuPerTwip,
        paintGround(source, followed), paintGround(slide));
}

void keepPastedSeen(ISlideBase *source, ISlideBase *page, int first)
{
    // Within one page nothing changes. The size is that of the new page, as the pasted shapes are
    // already placed on it. The source is only passed on within one presentation, to ask what had
    // been drawn behind the words there.
    if (source != page)
        keepWordsSeen(page, source->getShapeTree()->colorScheme(), slideSize(page->getPresentation()) * EmuPerTwip, paintGround(source), paintGround(page), first,
            nullptr, source->getPresentation() == page->getPresentation() ? source : nullptr);
}

namespace {

/// The first words of a placeholder, and what is drawn below it on its slide.
struct WordsOnDrawing {
    WordsOnDrawing(ISlideBase *slide, const VynIndividualShape *placeholder)
        : colors(slide->getShapeTree()->colorScheme())
    {
        const drawing::AbstractTextFrame *frame = placeholder->textFrame();
        // Footers of a design are empty, and have a colour for those of slides.
        text = frame && (frame->hasText() || slide->isMasterKind()) ? dynamic_cast<KTextStreamBase *>(frame->textstream()) : nullptr;
        const QRectF place = drawing::placeOf(*placeholder);
        // Becomes true at the placeholder itself and stays so: it and all that follows lie above
        // and are no ground.
        bool isAbove = false;
        visitShapes(slide->getShapeTree(), [&](const drawing::AbstractShape *shape) {
            isAbove = isAbove || shape == placeholder;
            const QRectF other = drawing::parentToPage(*shape).mapRect(drawing::placeOf(*shape));
            const QColor color = !isAbove && other.contains(place.center()) && !isHiddenFrom(placeholder, shape) ? colorAt(shape, within(other, place)) : QColor();
            // Each further solid shape replaces the one before, so in the end the topmost one
            // below the placeholder is left.
            ground = isSolid(color) ? color : ground;
        });
        zbase::tv_stdptr<KTextFontBase> font;
        // The format at the first letter speaks for the whole text.
        if (text && SUCCEEDED(text->GetCurTextFont(0, font.put(), nullptr)))
            fill = drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, &isInherited));
        ink = drawing::FillFetcher(colors, fill).fillColor();
    }
    // An unknown ink or ground counts as seen, so that nothing is changed on a guess.
    bool isSeen() const { return !ground.isValid() || !ink.isValid() || drawing::contrast(ink, ground) >= leastContrast(ink); }

    drawing::SchemeColorInterpreter colors;
    KTextStreamBase *text;
    QColor ground, ink; ///< invalid: none
    drawing::Fill fill;
    int isInherited = 0;
};

/// Of the page itself.
QColor groundOfPage(ISlideBase *slide, const VynIndividualShape *placeholder)
{
    const QRectF page({}, slideSize(slide->getPresentation()) * EmuPerTwip);
    return meanColor(partOf(paintGround(slide), within(page, drawing::placeOf(*placeholder))));
}

}

void keepNewWordsSeen(ISlideBase *page, const VynIndividualShape *placeholder)
{
    WordsOnDrawing words(page, placeholder);
    const bool isDesign = page->isMasterKind();
    // On slides, the design's colours suit its own ground, with the bands that are drawn there.
    if (!words.ground.isValid() && (isDesign || page->getBackground(0) || !page->displayMasterShapes()))
        words.ground = groundOfPage(page, placeholder);
    const bool isFaint = isDesign && drawing::contrast(words.ink, words.ground) >= Visible; // as designs have them
    // The ground is the same before and now, as the words are new. An empty colour means that
    // there is nothing to do.
    const drawing::Color seen = isFaint || words.isSeen() ? drawing::Color() : seenColor(words.ink, { words.ground, words.ground }, words.colors);
    if (seen.isEmpty())
        return;
    // On masters and layouts the colour becomes the design's. On a slide it is lent, and remembers
    // an own colour only if the words had one.
    if (isDesign)
        setDesignedInk(words.text, { 0, words.text->GetLength() }, seen);
    else
        setInk(words.text, { 0, words.text->GetLength() }, lent(seen, words.isInherited ? drawing::Color() : words.fill.color(), words.colors), TxMerge);
}

/// The mark of lent ink stays, so that it is looked at again when something else comes below these words.
static void keepLentSeen(KTextStreamBase *text, const TxBeanGCPRange &run, const drawing::Color &ink, const Ground &ground, const drawing::SchemeColorInterpreter &colors)
{
    const QColor now = ink.toRgb(colors);
    // A loan that still does its work stays, even if the own colour could be seen again. Calling
    // this repeatedly thus changes nothing.
    if (!ground.now.isValid() || inkOn(now, ground).least >= Visible)
        return;
    const drawing::Color own = ownOf(ink);
    // The own colour is put back first, because only then does the font say what the words would
    // show without the loan, also where that comes from the design.
    setInk(text, run, own, own.isEmpty() ? TxRemoveIds : TxMerge);
    zbase::tv_stdptr<KTextFontBase> font;
    if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(run.start), font.put(), nullptr)))
        return;
    const drawing::Color usual = drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr)).color();
    const QColor shown = usual.toRgb(colors);
    // Dark red words among white ones stay red.
    const drawing::Color other = isPlain(shown, colors) ? seenColor(shown, ground, colors) : drawing::Color::fromQColor(drawing::readableOn(shown, ground.now, ground.now));
    // That colour is preferred if it can be read here, and is then still set as a loan.
    const drawing::Color seen = inkOn(shown, ground).least >= leastContrast(shown) ? usual : other;
    // Where no colour suits, words keep the one that their glow was made for.
    const bool needsGlow = hasLentGlow(font->GetTextEffects()) && inkOn(seen.toRgb(colors), ground).least < Visible;
    // The new colour must be better on the whole ground; else the old loan is put back, since it
    // was removed above.
    const bool isBetter = !needsGlow && inkOn(seen.toRgb(colors), ground).whole > inkOn(now, ground).whole;
    setInk(text, run, isBetter ? lent(seen, own, colors) : ink, TxMerge);
    // An added glow was made for the former ink and would not suit the new one.
    if (isBetter)
        takeLentGlow(text, run, font.get());
}

/// The same for a line and a fill.
static void keepLentSeen(VynIndividualShape *shape, const Ground &ground, const std::function<bool()> &isCovered)
{
    const drawing::SchemeColorInterpreter colors = shape->colorScheme();
    const auto isSeen = [&ground](const QColor &color) { return inkOn(color, ground).least >= leastNow(Legible, color, LinesOfLetters); };
    const auto isGone = [&](const drawing::Fill &part) { return isLent(part) && !isSeen(part.color().toRgb(colors)); };
    const auto seen = [&](const drawing::Fill &part, const drawing::Color &ofStyle) {
        // Without an own colour the part follows the style, so that colour is what should show
        // again if it can be seen.
        const drawing::Color own = ownOf(part.color()), usual = own.isEmpty() ? ofStyle : own;
        // Next comes a shade of it, and last a choice from the design's colours.
        const QColor shown = usual.toRgb(colors), shade = isSeen(shown) ? QColor() : shadeOn(shown, { ground });
        const drawing::Color other = shade.isValid() ? drawing::Color::fromQColor(shade) : seenColor(shown, ground, colors);
        return drawing::Fill(lent(isSeen(shown) ? usual : other, own, colors));
    };
    if (!ground.now.isValid())
        return;
    if (isGone(shape->outline().fill()))
        shape->mutableOutline().setFill(seen(shape->outline().fill(), shape->style().lineRefColor()));
    // A fill with something on it stays, as the words there were made to suit it. A line has
    // nothing on it and may always change.
    if (isGone(shape->fill()) && !isCovered())
        shape->setFill(seen(shape->fill(), shape->style().fillRefColor()));
}

bool hasLentLook(const drawing::AbstractShape *shape)
{
    // Groups and tables are left out here, since their parts and texts carry loans of their own.
    return !shape->isGroupShape() && !shape->hasGraphicData() && (isLent(shape->outline().fill()) || isLent(shape->fill()));
}

bool hasLentWords(const drawing::AbstractShape *shape)
{
    // The named base class passes by whatever a shape makes of this method.
    const drawing::AbstractTextFrame *frame = shape->isGroupShape() || shape->hasGraphicData() ? nullptr : shape->AbstractShape::textFrame();
    const auto *text = frame && frame->hasText() ? dynamic_cast<const KTextStreamBase *>(frame->textstream()) : nullptr;
    return text && hasLent(text);
}

void keepLentSeen(ISlideBase *page, const std::vector<drawing::AbstractShape *> &shapes)
{
    // Looks again at loans after something was moved, added or removed below them. Both helpers
    // last for the whole pass, as all shapes share the same page picture and measured texts.
    const GroundsForNow grounds;
    const VisualsForNow measured(page->getSlideLayer());
    const drawing::SchemeColorInterpreter colors = page->getShapeTree()->colorScheme();
    const QRectF whole({}, slideSize(page->getPresentation()));
    ShapesBelow below(page);
    std::vector<WordsOnGround> words;
    for (drawing::AbstractShape *shape : shapes) {
        if (auto *drawn = hasLentLook(shape) ? dynamic_cast<VynIndividualShape *>(shape) : nullptr) {
            const QSizeF size = whole.size() * EmuPerTwip;
            const QRectF place = within({ {}, size }, coveredBy(*shape));
            // The outline goes along for a line or fill, so that only what really lies below it
            // counts, not all of its frame.
            const Ground ground = below.groundOf(shape, place, outlineOf(drawn, size));
            keepLentSeen(drawn, ground, [&] { return (shape->textFrame() && shape->textFrame()->hasText()) || below.isCovered(shape, place); });
        }
        // Words on a solid fill of their own shape don't depend on what lies further below.
        auto *text = !hasLentWords(shape) || isSolid(colorAt(shape, { 0, 0, 1, 1 })) ? nullptr : dynamic_cast<KTextStreamBase *>(shape->textFrame()->textstream());
        auto *visual = text ? upToDateText(shape) : nullptr;
        TxBeanGCPRange run;
        for (int at = 0; text && at < text->GetLength(); at = run.end()) {
            zbase::tv_stdptr<KTextFontBase> font;
            if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run)) || !run.length)
                break;
            // One point of an agenda may lie on a bar, the others beside it.
            int start = 0;
            const int para = text->data().paraAt(at, &start);
            // Cut at the paragraph, so that each point is judged by its own place.
            run = { at, std::min(run.end(), start + text->data().paras[para].length) - at };
            int isInherited = 0;
            const drawing::Fill ink = drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, &isInherited));
            if (isInherited || !isLent(ink))
                continue;
            // The letters of this run if the text could be measured, else the whole shape. Both
            // are in twips like the page size above, while places of shapes are EMU.
            const QRectF place = visual ? visual->calcTransFromCurrent2Root().map(QPolygonF(visual->calcTextRegion(&run, true, 0))).boundingRect()
                                        : QRectF(coveredBy(*shape).topLeft() / EmuPerTwip, coveredBy(*shape).size() / EmuPerTwip);
            const Ground ground = groundOfWords(font.get(), below.groundOf(shape, within(whole, place)), colors, colors);
            const QColor shown = ink.color().toRgb(colors);
            // Noted before the next call changes the ink, so that shown is what people saw until
            // now.
            words.push_back({ text, run, shown, shown, ground, ground, shape->isPlaceholder() });
            keepLentSeen(text, run, ink.color(), ground, colors);
        }
    }
    const auto inkNow = [&colors](const WordsOnGround &some) { return drawing::FillFetcher(colors, some.ink()).fillColor(); };
    std::vector<QColor> alone;
    // The inks after each run was judged alone. Compared with those after keepAlike, they tell
    // which runs it changed.
    std::transform(words.begin(), words.end(), std::back_inserter(alone), inkNow);
    keepAlike(words, colors);
    for (size_t i = 0; i < words.size(); ++i) {
        const WordsOnGround &some = words[i];
        zbase::tv_stdptr<KTextFontBase> font;
        if (inkNow(some) == alone[i] || FAILED(some.text->GetCurTextFont(some.text->LocateSpanGCP(some.run.start), font.put(), nullptr)))
            continue;
        // An added glow goes with the ink it was made for. keepSetOff then decides whether the new
        // ink needs one.
        takeLentGlow(some.text, some.run, font.get()); // of another colour
        // What suits the others may be faint on a bar of one colour, too.
        Ground ground = some.ground;
        // keepSetOff adds a glow only on a ground with spots, so one pixel of the plain colour
        // makes it consider these words too.
        if (ground.spots.isNull()) {
            ground.spots = QImage(1, 1, QImage::Format_RGB32);
            ground.spots.fill(ground.now);
        }
        keepSetOff(some.text, some.run, some.inkBefore, ground, colors, colors);
    }
}

void keepLentSeen(ISlideBase *page)
{
    // The shapes are gathered first, so a page without loans costs one walk and is never painted.
    std::vector<drawing::AbstractShape *> shapes;
    if (!drawing::mayBeLent())
        return;
    visitShapes(page->getShapeTree(), [&shapes](drawing::AbstractShape *shape) {
        if (hasLentWords(shape) || hasLentLook(shape))
            shapes.push_back(shape);
    });
    if (!shapes.empty())
        keepLentSeen(page, shapes);
}

static void giveColorsBack(ISlideBase *page, const std::function<bool(const drawing::AbstractShape *)> &isMeant)
{
    // Those with a loan in question, and all whose line or fill is lent.
    std::set<const drawing::AbstractShape *> meant, drawn;
    if (!drawing::mayBeLent())
        return;
    visitShapes(page->getShapeTree(), [&](const drawing::AbstractShape *shape) {
        if (isMeant(shape))
            meant.insert(shape);
        if (hasLentLook(shape))
            drawn.insert(shape);
    });
    // Nothing to give back, so the page needn't be painted.
    if (meant.empty())
        return;
    // Equal ones stay equal.
    if (std::any_of(meant.begin(), meant.end(), hasLentLook))
        meant.insert(drawn.begin(), drawn.end());
    // The same ground and the same colours go in as before and now. The walk takes each loan back
    // first and lends anew only where the ground still asks for it, so the rest returns to what
    // people chose.
    const QImage ground = paintGround(page);
    keepWordsSeen(page, page->getShapeTree()->colorScheme(), slideSize(page->getPresentation()) * EmuPerTwip, ground, ground, -1,
        [&meant](const drawing::AbstractShape *shape) { return meant.count(shape) > 0; });
}

void giveColorsBack(ISlideBase *page, const QRectF &place)
{
    // Only shapes that reach into the changed place can have got another ground.
    giveColorsBack(page, [&place](const drawing::AbstractShape *shape) { return coveredBy(*shape).intersects(place) && hasLent(shape); });
}

void giveColorsBack(ISlideBase *page)
{
    // Placeholders are included for loans in their words; for other shapes the call below looks
    // after those.
    giveColorsBack(page, [](const drawing::AbstractShape *shape) { return hasLent(shape) || (shape->isPlaceholder() && hasLentWords(shape)); });
    // Other words may have got their colour to look like those beside them, and keep it where it can be seen.
    keepLentSeen(page);
}

bool isMadeForDrawing(ISlideBase *slide, const VynIndividualShape *placeholder)
{
    const WordsOnDrawing words(slide, placeholder);
    // All of it must hold: a solid shape lies below, the ink is the words' own, and it can be read
    // there. Then the colour was picked for that drawing.
    return words.ground.isValid() && words.ink.isValid() && !words.isInherited && words.isSeen();
}

static const ISlideBase *masterOf(ISlide *slide)
{
    // Slides follow a layout, and that follows the master. Null when the slide has no layout.
    ISlideBase *layout = slide->getFollowedSlide();
    return layout ? layout->getFollowedSlide() : nullptr;
}

/// Dark blue points on white would be dark blue on dark blue on every slide, also on new ones.
static void keepLevelsSeen(IMaster *master, const drawing::SchemeColorInterpreter &before, const QImage &groundBefore)
{
    const drawing::SchemeColorInterpreter now = master->getShapeTree()->colorScheme();
    const QRectF page({}, slideSize(master->getPresentation()) * EmuPerTwip);
    const QImage groundNow = paintGround(master);
    // Without both pictures nobody can tell what was seen, so the levels stay.
    if (groundBefore.isNull() || groundNow.isNull())
        return;
    bool isChanged = false;
    for (const auto &[type, kind] : { std::pair(TextTypeTitle, PlaceholderTitle), std::pair(TextTypeBody, PlaceholderBody) }) {
        const VynIndividualShape *place = GetPlaceholderShape(master, kind);
        IKTextStyles *styles = master->getMasterDataLink();
        zav::KStyleSheet *levels = nullptr;
        // A placeholder with a solid fill of its own has its words on that, and the page below
        // doesn't matter.
        if (!place || isSolid(colorAt(place, { 0, 0, 1, 1 })) || !styles || FAILED(styles->GetStyleSheet(type, &levels)) || !levels)
            continue;
        const QRectF where = within(page, drawing::placeOf(*place));
        // The mean below the placeholder speaks for all its levels. It counts as the page, so the
        // design's text colour is tried first.
        const Ground ground { meanColor(partOf(groundBefore, where)), meanColor(partOf(groundNow, where)), true };
        for (int i = 0; i <= TxMaxLevel; ++i) {
            zav::KStyle *level = levels->level(i, false);
            // A level without a colour of its own follows another one, and needs nothing itself.
            const ZVALUE *value = level ? level->bag()->ownValue(Chp::TextColor) : nullptr;
            const drawing::Fill ink = value ? drawing::innerOf<drawing::DlFill>(*value) : drawing::Fill();
            if (ink.type() != drawing::FillSolid)
                continue;
            const drawing::Color own = isLent(ink) ? ownOf(ink.color()) : ink.color();
            const QColor inkNow = own.toRgb(now);
            // For a loan there is no fair contrast before, so its own colour is simply tested for
            // whether it can be read now.
            const bool isGone = isLent(ink) ? drawing::contrast(inkNow, ground.now) < leastContrast(inkNow) : isLost(own.toRgb(before), inkNow, ground);
            // When the own colour can be seen again, it replaces the loan here, and the mark is
            // gone.
            const drawing::Color seen = isGone ? lent(seenColor(inkNow, ground, now), own, now) : own;
            if (seen == ink.color())
                continue;
            const auto fill = zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(seen)));
            level->setProperty(Chp::TextColor, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(fill.get())));
            isChanged = true;
        }
    }
    // Told once after all levels, and only if one has changed.
    if (isChanged)
        master->getSlideLayer()->onThemeChanged();
}

SlideGrounds::SlideGrounds(IPresentation *presentation)
    : SlideGrounds(slidesOf(presentation))
{
    // The slides are noted already by the other constructor. Here the masters follow, whose levels
    // matter for new slides.
    const GroundsForNow grounds;
    for (int i = 0; IMaster *master = presentation->designs()->masterItem(i); ++i) {
        if (const drawing::SchemeColorMapping *mapping = master->getEffectiveSchemeColorMapping())
            m_masters.push_back({ master, themeLook(master).colors, *mapping, paintGround(master) });
    }
}

SlideGrounds::SlideGrounds(const std::vector<ISlide *> &slides)
{
    const GroundsForNow grounds;
    for (ISlide *slide : slides) {
        // Must happen before the change: mapping, colours and the painted page are noted as they
        // are now, with layout and master to tell later what was swapped. Slides without a mapping
        // are left out, and so aren't touched afterwards.
        if (const drawing::SchemeColorMapping *mapping = slide->getEffectiveSchemeColorMapping())
            m_before.push_back({ slide, slide->getFollowedSlide(), masterOf(slide), themeLook(slide).colors, *mapping, paintGround(slide) });
    }
}

void SlideGrounds::keepWordsSeen() const
{
    const GroundsForNow grounds;
    // Masters go first. Their levels may get other inks, which the slides' words inherit and are
    // then judged by.
    for (const MasterBefore &before : m_masters) {
        const drawing::SchemeColorMapping *mapping = before.master->getEffectiveSchemeColorMapping();
        // The picture is compared as well: a new background changes the ground although all
        // colours stay.
        if (mapping && (!(*mapping == before.mapping) || !(themeLook(before.master).colors == before.colors) || paintGround(before.master) != before.ground))
            keepLevelsSeen(before.master, { &before.colors, &before.mapping }, before.ground);
    }
    for (const Before &before : m_before) {
        const drawing::SchemeColorMapping *mapping = before.slide->getEffectiveSchemeColorMapping();
        const bool isAsBefore = mapping && *mapping == before.mapping && themeLook(before.slide).colors == before.colors;
        const QImage ground = paintGround(before.slide);
        // A slide that looks the same in every respect is skipped, which also leaves its loans as
        // they are. For the others a new layout under the same master lowers the bound for design
        // ink to Seen.
        if (isAsBefore && ground == before.ground && before.slide->getFollowedSlide() == before.layout)
            continue;
        // New slides with this layout show its colours as they are, too.
        const bool isOtherLayout = before.slide->getFollowedSlide() != before.layout && masterOf(before.slide) == before.master;
        ::keepWordsSeen(before.slide, { &before.colors, &before.mapping }, slideSize(before.slide->getPresentation()) * EmuPerTwip,
            before.ground, ground, -1, {}, nullptr, isOtherLayout ? Seen : Legible);
    }
}
