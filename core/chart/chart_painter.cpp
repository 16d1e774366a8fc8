/*
 * Draws a finished chart scene with the colours and fonts of a theme. paintScene goes through the
 * items first and the texts afterwards. An item is wrapped in an ItemModel, which resolves fill,
 * line and effects against the theme, and is then drawn directly, through the effect renderer, or
 * by Hatching when the painter's ink lacks colours. Texts go through paintText, which picks a
 * readable colour and lays a piece of the page below words where needed. foundColorsOf gives
 * colours as markup with the same helpers, readableOn and groundOf, so a change there shows in
 * both.
 */
#include "core/chart/chart_painter.h"

#include "core/chart/chart_layout.h"
#include "core/drawing/contrast.h"
#include "core/drawing/outline_painter.h"
#include "core/drawing/renderer.h"
#include "core/paint/ink.h"
#include "core/paint/page_device.h"
#include "core/text/fonts.h"
#include "core/text/text_block.h"
#include "core/text/text_layout.h"

#include <QPainter>

#include <cmath>

using namespace drawing;

namespace chart {

namespace {

// Answers a renderer's questions about one item from the scene, the theme and the page. It keeps
// references to the item and the ground, so both must outlive it. A change to the item after
// construction shows in later answers, and Hatching::paint relies on that.
class ItemModel final : public DefaultRenderModel {
public:
    ItemModel(const SceneItem &item, IThemeAgent *theme, const Ground &ground)
        : m_item(item)
        , m_ground(ground)
        , m_theme(theme)
        , m_scheme(theme ? theme->colorInterpreter() : SchemeColorInterpreter())
    {
    }
    QRectF rect() const override { return m_item.path.boundingRect(); }
    PathItemList getPaths() const override
    {
        PainterPathItem path;
        // Copies of a QPainterPath share their data until one is written to. Writing the first
        // element back onto itself moves no point but makes the copy detach. An empty path has no
        // element 0, hence the check.
        path.path = m_item.path;
        // Painters keep kilobytes in each path. So they get a copy: this one stays as long as its chart.
        if (!path.path.isEmpty())
            path.path.setElementPositionAt(0, path.path.elementAt(0).x, path.path.elementAt(0).y);
        return { path };
    }
    // A background fill takes both its paint and its area from the page, here and in fill(). With
    // one of them alone, the page's gradient or picture would be fitted to the wrong rectangle.
    FillArea fillArea() const override { return m_item.fill.type() == FillBackground ? m_ground.area : DefaultRenderModel::fillArea(); }
    FillFetcher fill() const override
    {
        if (m_item.fill.type() == FillBackground)
            return m_ground.fill;
        // Index 0, a missing index and a missing style all mean that the theme adds nothing.
        // Otherwise the theme's fill is handed over as well, with its placeholder colour set to
        // the one that the style refers to.
        const unsigned index = m_item.style.isNull() ? 0 : m_item.style.fillIndex().value_or(0);
        if (!index || !m_theme)
            return { m_scheme, m_item.fill };
        return { m_scheme, m_item.fill, FillFetcher(m_scheme.withPhColor(m_item.style.fillRefColor()), m_theme->fillAt(int(index))) };
    }
    OutlineFetcher outline() const override
    {
        // Works as fill() does, with the line index and line colour of the style.
        const unsigned index = m_item.style.isNull() ? 0 : m_item.style.lineIndex().value_or(0);
        if (!index || !m_theme)
            return { m_scheme, m_item.line };
        return { m_scheme, m_item.line, OutlineFetcher(m_scheme.withPhColor(m_item.style.lineRefColor()), m_theme->lineAt(int(index))) };
    }
    EffectListFeather effects() const override { return { m_item.effects, m_scheme }; }
    Scene3D scene3D() const override { return m_item.space; }
    Shape3D shape3DProps() const override { return m_item.body; }
    SchemeColorInterpreter colorScheme() const override { return m_scheme; }

private:
    const SceneItem &m_item;
    const Ground &m_ground;
    IThemeAgent *m_theme;
    const SchemeColorInterpreter m_scheme;
};

/// Adds what a plain run of words doesn't know.
void finish(TxCharFormat &format, const SceneText::Run &run, IThemeAgent *theme, const SchemeColorInterpreter &scheme)
{
    // Stands in for runs without details, so that the lines below need no null checks.
    static const TextDetails plain;
    const TextDetails &details = run.details ? *run.details : plain;
    // A solid fill is left out because paintText has already given the run its colour, perhaps a
    // more readable one than its own. Setting it again would undo that.
    if (run.fill.type() != FillSolid)
        format.fill = FillFetcher(scheme, run.fill);
    format.underline = details.underline;
    format.strike = details.strike;
    writeInCapitals(format, details.capitals);
    format.position = details.position;
    format.spacing += details.spacing;
    // A run without an East Asian font asks for the theme's minor one. fontOf returns an empty
    // name when there is no font scheme, and the format then keeps what it came with.
    const QString asian = fontOf(details.asianFont.isEmpty() ? QStringLiteral("+mn-ea") : details.asianFont, theme);
    if (!asian.isEmpty()) {
        format.asian = TxFonts::installedFamily(asian);
        if (format.asian.isEmpty())
            format.asian = TxFonts::substitute(asian);
    }
    if (!details.line.isNull())
        format.outline = OutlineFetcher(scheme, details.line);
    if (!details.effects.isNull())
        format.effects = EffectListFeather(details.effects, scheme);
    if (!details.highlight.isNull())
        format.highlight = FillFetcher(scheme, details.highlight).fillColor();
}

// Whatever is neither 'l' nor 'r' counts as centred, 0 included. For a run, 0 means no alignment
// of its own, so paintText tests for it before calling.
int alignmentOf(char side)
{
    return side == 'l' ? TxAlignLeft : side == 'r' ? TxAlignRight : TxAlignCenter;
}

// One choice in two forms, for painting and for files. The markup points to a string literal and
// needs no owner.
struct Found {
    QColor color;
    const char *markup; ///< null: the words' own
};

// Keeps the ink when its contrast with the fill reaches 3, or when there is no fill to judge by.
// Otherwise it chooses between the page's colour and the text's. A markup that isn't null tells
// callers that the ink was replaced.
Found readableOn(const Fill &under, const Fill &ink, const SchemeColorInterpreter &scheme)
{
    constexpr double Readable = 3;
    const QColor page = Color(Color::Background1).toRgb(scheme), text = Color(Color::Text1).toRgb(scheme);
    // Both theme colours are used or neither. If one is invalid or they hardly differ from each
    // other, a choice between them wouldn't help, so white and black take their place.
    const bool hasTheme = page.isValid() && text.isValid() && contrast(page, text) >= Readable;
    // The names fit a bright page. On a dark one, light is the darker of the two.
    const Found light { hasTheme ? page : QColor(Qt::white), hasTheme ? "<a:schemeClr val=\"bg1\"/>" : "<a:srgbClr val=\"FFFFFF\"/>" },
        dark { hasTheme ? text : QColor(Qt::black), hasTheme ? "<a:schemeClr val=\"tx1\"/>" : "<a:srgbClr val=\"000000\"/>" };
    const QColor own = FillFetcher(scheme, ink).fillColor(), color = own.isValid() ? own : QColor(Qt::black);
    const QColor fill = under.isNull() ? QColor() : FillFetcher(scheme, under).fillColor();
    // The page shines through.
    const auto mixed = [&](int of, int with) { return with + (of - with) * fill.alpha() / 255; };
    // Example: a channel of 0 at alpha 128 over a white page gives 255 + (0 - 255) * 128 / 255 =
    // 127. At alpha 255 the fill's own value comes out.
    const QColor ground(mixed(fill.red(), light.color.red()), mixed(fill.green(), light.color.green()), mixed(fill.blue(), light.color.blue()));
    if (!fill.isValid() || contrast(color, ground) >= Readable)
        return { color, nullptr };
    // The page's colour wins once it reaches 3, even if the text's would contrast more. At 3.2
    // against 6 the page's is taken, at 2.5 against 4 the text's. Where neither reaches 3, the
    // better one is taken.
    return contrast(light.color, ground) >= Readable || contrast(light.color, ground) >= contrast(dark.color, ground) ? light : dark;
}

// Says in markup what groundOf builds: 75000 thousandths of a percent are its 0.75. Change both
// together.
constexpr char kGround[] = "<a:schemeClr val=\"bg1\"><a:alpha val=\"75000\"/></a:schemeClr>";

/// Of words that reach over the edge of what they can't be read on; else null.
Fill groundOf(const SceneText &text, const SchemeColorInterpreter &scheme)
{
    // The first run speaks for the whole text. Its markup is null when the ink can be read on the
    // fill, and then no ground is needed.
    if (!text.reachesOver || text.runs.empty() || !readableOn(text.under, text.runs.front().fill, scheme).markup)
        return {};
    Color page(Color::Background1);
    if (!page.toRgb(scheme).isValid())
        page = Color::fromRgb(0xFFFFFF);
    page.addTransform(Color::Alpha, 0.75);
    return Fill(page);
}

// Effects and bodies need the full renderer. Everything else takes the shorter way through
// drawPathItems, and the same model answers in both cases.
void paintItem(QPainter *painter, const SceneItem &item, IThemeAgent *theme, const KDrawingEnvParam &environment, const Ground &ground)
{
    ItemModel model(item, theme, ground);
    if (model.effects().hasVisibleEffect() || !item.body.isNull())
        SingleVisualRenderer(&model, environment).draw(painter);
    else
        drawPathItems(painter, model.getPaths(), model.fill(), model.fillArea(), model.outline());
}

/// Black ink has no colours to tell series and slices apart: areas are hatched and lines dashed instead, alike where the
/// colour is, so that the legend still says which is which.
///
/// Greys do so where colours have tones of their own. Others are hatched and dashed, too, from the second on.
class Hatching {
public:
    explicit Hatching(zpt::InkColors ink)
        : m_ink(ink)
    {
    }
    // The item comes by value because its dashes are changed here. The model refers to this copy,
    // so the outline it gives for drawing has the new dashes.
    void paint(QPainter *painter, SceneItem item, IThemeAgent *theme, const KDrawingEnvParam &environment, const Ground &ground)
    {
        constexpr LineDashType Dashes[] = { DashSolid, DashSysDot, DashDash, DashSysDashDot, DashLgDash, DashLgDashDotDot, DashDot };
        const ItemModel model(item, theme, ground);
        const bool isArea = model.fill().isVisible();
        const OutlineFetcher line = model.outline();
        const bool isGrey = m_ink == zpt::InkColors::Greys;
        // A dash set on the item itself stays; a solid line gets one by the number of its colour.
        // The seven dashes repeat, so colours 0 and 7 are both solid.
        if (isData(item) && !isArea && line.isVisible() && item.line.dashType() == DashSolid && item.line.customDash().isEmpty())
            item.line.setDashType(Dashes[numberOf(line.fill().fillColor()) % int(std::size(Dashes))]);
        // As black lines, faint ones would drown the data.
        constexpr int Faint = 128;
        // Gridlines are tested by their own colour. Other items count as opaque black here, which
        // gives 255 and so is never faint.
        const bool isGrid = item.of.part == Part::Gridlines || item.of.part == Part::MinorGridlines;
        const QColor color = isGrid && line.isVisible() ? line.fill().fillColor() : QColor(Qt::black);
        // Darkness times opacity. A grid of grey 217 at full opacity gives 38, which is below 127,
        // and is dotted. One of grey 100 gives 155 and stays as it is.
        if (!isGrey && (255 - qGray(color.rgb())) * color.alpha() / 255 < 255 - Faint)
            item.line.setCustomDash({ 1, 5 });
        // Grey ink keeps effects and bodies by way of paintItem. The other way draws the plain
        // path with its fill and line.
        if (isGrey)
            paintItem(painter, item, theme, environment, ground);
        else
            drawPathItems(painter, model.getPaths(), model.fill(), model.fillArea(), model.outline());
        // The hatching goes over the finished area, so this must follow the drawing. Patterns and
        // pictures have a structure of their own and get no lines on top.
        const FillType fill = model.fill().type();
        if (!isData(item) || !isArea || fill == FillPattern || fill == FillPicture)
            return;
        const QColor tone = model.fill().fillColor();
        const int number = numberOf(tone);
        // In grey, 0 and 1 change places: the first colour of a tone gets the entry of Angles
        // without lines, and the second gets 45 degrees. From 2 on, the number counts as it is.
        // Greys below 160 get white lines, as black ones would hardly show there.
        hatch(painter, item.path, isGrey && number < 2 ? 1 - number : number, isGrey && qGray(tone.rgb()) < 160 ? Qt::white : Qt::black);
    }

private:
    // The number picks a pair of angles, of which Plain draws nothing. After seven pairs they
    // start again with wider gaps: 0 and 7 both lie at 45 degrees, but 2.5 and 5 points apart.
    static void hatch(QPainter *painter, const QPainterPath &path, int number, const QColor &ink)
    {
        constexpr int Plain = -1;
        constexpr int Angles[][2] = { { 45, Plain }, { Plain, Plain }, { 0, Plain }, { 135, Plain }, { 0, 90 }, { 90, Plain }, { 45, 135 } };
        // As dense on small pictures of slides as on large ones.
        const double point = painter->device()->logicalDpiY() / 72.0 / std::sqrt(std::abs(painter->combinedTransform().determinant()));
        // The painter's scale is divided out above, so that point is in its own units. At 96 dpi,
        // with twips scaled by 1/15, a point is 96 / 72 * 15 = 20, and the lines of number 0 are
        // 50 apart.
        const double distance = 2.5 * point * (1 + number / int(std::size(Angles)));
        const QRectF box = path.boundingRect();
        // Half the diagonal reaches the corners at whatever angle the lines are turned.
        const double reach = std::hypot(box.width(), box.height()) / 2;
        painter->save();
        // Intersected, so that a clip set by the caller still holds.
        painter->setClipPath(path, Qt::IntersectClip);
        painter->setPen(QPen(ink, 0.3 * point));
        for (const int angle : Angles[number % int(std::size(Angles))]) {
            if (angle == Plain)
                continue;
            const QTransform turned = QTransform().translate(box.center().x(), box.center().y()).rotate(angle);
            // Starts at a multiple of the distance, so that one line runs through the centre: a
            // reach of 120 and a distance of 50 give -100, -50, 0, 50 and 100.
            for (double y = -std::floor(reach / distance) * distance; y <= reach; y += distance)
                painter->drawLine(turned.map(QLineF(-reach, y, reach, y)));
        }
        painter->restore();
    }
    // Legend entries belong here, so that their keys are numbered together with the series they
    // explain.
    static bool isData(const SceneItem &item)
    {
        return item.of.part == Part::Series || item.of.part == Part::Marker || item.of.part == Part::LegendEntry || item.of.part == Part::Trendline;
    }
    // Numbers colours in the order in which they are first asked for. rgb() leaves out the alpha,
    // so a colour keeps its number however transparent it is.
    int numberOf(const QColor &color)
    {
        if (!m_colors.contains(color.rgb()))
            m_colors.append(color.rgb());
        const auto own = std::find(m_colors.cbegin(), m_colors.cend(), color.rgb());
        if (m_ink != zpt::InkColors::Greys)
            return int(own - m_colors.cbegin());
        // In grey, the number tells how many earlier colours look alike. Greys of 100, 110 and 200
        // get 0, 1 and 0: the third stands out by its tone.
        constexpr int SameToTheEye = 24;
        return int(std::count_if(m_colors.cbegin(), own, [&](QRgb other) { return std::abs(qGray(other) - qGray(*own)) < SameToTheEye; }));
    }
    const zpt::InkColors m_ink;
    QVector<QRgb> m_colors;
};

/// What may lie behind a label: on it, the first digit of the next one would be lost, and 13% read as 3%.
QPainterPath besideOthers(const QRectF &place, const SceneText &text, const std::vector<SceneText> &all, const SchemeColorInterpreter &scheme)
{
    // Each call goes through the whole list, so the work for a chart grows with the square of the
    // number of its texts.
    constexpr size_t Most = 3000; // beyond that nobody can read them anyway
    QPainterPath path, others;
    path.addRect(place);
    for (const SceneText &other : all) {
        // Neither test depends on the other text: with too many texts, or for a turned one, the
        // whole place is returned. Boxes are compared as they lie unturned, so turned neighbours
        // are passed over, too.
        if (all.size() > Most || text.rotation)
            break;
        // Spares the labels that overlap this one, except those that get a ground of their own.
        // The place is in the block's coordinates and the boxes are in the scene's, so a box is
        // moved by the distance between the two centres.
        if (other.of.part == Part::Labels && other.of != text.of && !other.rotation && other.box.intersects(text.box) && groundOf(other, scheme).isNull())
            others.addRect(other.box.translated(place.center() - text.box.center()));
    }
    return path.subtracted(others);
}

void paintText(QPainter *painter, const SceneText &text, const std::vector<SceneText> &all, IThemeAgent *theme)
{
    const SchemeColorInterpreter scheme = theme ? theme->colorInterpreter() : SchemeColorInterpreter();
    // Words with an aside get no ground and keep their own ink: the empty fill given to readableOn
    // below leaves it nothing to judge by.
    const Fill ground = !text.aside.isNull() ? Fill() : groundOf(text, scheme);
    QVector<TxBlock::Run> runs;
    bool isAligned = false;
    for (const SceneText::Run &run : text.runs) {
        TxBlock::Run out;
        out.text = run.text;
        out.font = fontOf(run.font, theme);
        // Example: 1200 becomes 240 twips, which are 12 points.
        out.size = run.size / 5.0; // from hundredths of a point
        out.bold = run.bold;
        out.italic = run.italic;
        // Each run is judged by itself. Where there is a ground, it counts instead of what lies
        // under the text, so words may keep an ink that the bar alone would have ruled out.
        out.color = readableOn(!text.aside.isNull() ? Fill() : ground.isNull() ? text.under : ground, run.fill, scheme).color;
        out.align = run.align ? alignmentOf(run.align) : -1;
        isAligned |= run.align != 0;
        // The run and the scheme are caught by reference, so the block must not outlive this
        // function.
        out.finish = [&run, theme, &scheme](TxCharFormat &format) { finish(format, run, theme, scheme); };
        runs.append(out);
    }
    const int align = alignmentOf(text.align);
    // Lines of their own length are placed here, so that estimated boxes never break them.
    const bool isOneLine = !text.wraps;
    // Laid out once to be measured. Where lines have to be aligned with each other, it is laid out
    // again below, with a width based on what was measured.
    TxBlock block(runs, isOneLine ? 0 : text.box.width(), align);
    if (isAligned)
        block = TxBlock(runs, std::ceil(block.linesWidth()) + 2, align); // among each other, not within all the room there is
    else if (isOneLine && text.runs.front().text.contains(QLatin1Char('\n')))
        block = TxBlock(runs, std::max(block.size().width(), text.box.width()), align);
    const QSizeF size = block.size();
    painter->save();
    painter->translate(text.box.center());
    painter->rotate(text.rotation);
    // Counted from the centre of the box, which is also the centre of the turn. In a box 1000
    // wide, words 600 wide start at -500 for 'l', at -100 for 'r' and at -300 otherwise. The top
    // works alike with heights.
    const double left = text.align == 'l' ? -text.box.width() / 2 : text.align == 'r' ? text.box.width() / 2 - size.width() : -size.width() / 2;
    const double top = text.anchor == 't' ? -text.box.height() / 2 : text.anchor == 'b' ? text.box.height() / 2 - size.height() : -size.height() / 2;
    painter->translate(left, top);
    // Must come before the words, or it would cover them.
    if (!ground.isNull())
        painter->fillPath(besideOthers(QRectF({}, size), text, all, scheme), FillFetcher(scheme, ground).fillColor());
    block.draw(painter);
    painter->restore();
}

}

// A leading + refers to the theme: +mj to its major font and others to the minor one, an ending of
// ea to the East Asian face and others to the Latin one. Without a font scheme the East Asian
// answer is empty, which finish() takes as nothing to set.
QString fontOf(const QString &name, IThemeAgent *theme)
{
    if (!name.startsWith(QLatin1Char('+')))
        return name;
    const bool isAsian = name.endsWith(QLatin1String("ea"));
    const ThemeFontScheme *fonts = theme ? theme->fontScheme() : nullptr;
    if (!fonts)
        return isAsian ? QString() : QStringLiteral("Calibri");
    const FontCollection &family = name.startsWith(QLatin1String("+mj")) ? fonts->majorFont() : fonts->minorFont();
    return (isAsian ? family.eastAsianFont() : family.latinFont()).typeface;
}

// Judges by the first run, as groundOf does. Pointers in the result lead to literals, so nobody
// has to free them.
FoundColors foundColorsOf(const SceneText &text, IThemeAgent *theme)
{
    if (text.runs.empty())
        return {};
    const SchemeColorInterpreter scheme = theme ? theme->colorInterpreter() : SchemeColorInterpreter();
    const Fill ground = groundOf(text, scheme);
    // With a ground, the ink is tested against that, so the text's colour can be null while the
    // ground's is not.
    return { readableOn(ground.isNull() ? text.under : ground, text.runs.front().fill, scheme).markup, ground.isNull() ? nullptr : kGround };
}

void paintScene(QPainter *painter, const Scene &scene, IThemeAgent *theme, const KDrawingEnvParam &environment, const PartRef &without, const Ground &ground)
{
    // Asks the environment whether a part belongs to what is painted now. Titles, axes and legends
    // ask as series -1, and parts without a data point as point -1. A trendline of series 2 asks
    // for (2, -1), because its point is the number of the line.
    const auto isWanted = [&](const PartRef &of) {
        const bool isData = of.part == Part::Series || of.part == Part::Marker || of.part == Part::TrendlineLabel || of.part == Part::LeaderLines || of.part == Part::Labels || of.part == Part::Trendline || of.part == Part::ErrorBars;
        const bool hasPoint = of.part == Part::Series || of.part == Part::Marker || of.part == Part::Labels;
        return !environment.chartShare || environment.chartShare(isData ? of.series : -1, hasPoint ? of.point : -1);
    };
    const zpt::InkColors ink = zpt::inkOf(painter);
    // One for the whole scene: its list of colours is what gives a legend key the same hatching as
    // its series.
    Hatching hatching(ink);
    for (const SceneItem &item : scene.items) {
        if (!isWanted(item.of))
            continue;
        if (ink == zpt::InkColors::All)
            paintItem(painter, item, theme, environment, ground);
        else
            hatching.paint(painter, item, theme, environment, ground);
    }
    // The whole list goes along with each text, because besideOthers has to know the neighbours.
    for (const SceneText &text : scene.texts) {
        if (isWanted(text.of) && (without.part == Part::None || text.of != without))
            paintText(painter, text, scene.texts, theme);
    }
}

}
