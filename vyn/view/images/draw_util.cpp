/*
 * Paints small samples with the caller's painter: icons of slide layouts, and previews of an old
 * eight-colour scheme or of a theme. An icon starts from a table row whose letters are turned into
 * rectangles, and each rectangle then gets the symbol of its letter. The previews paint the
 * background first and the shadow before its shape, since later parts cover earlier ones. Both use
 * the same helper for bars and the same one for putting a colour into a brush and a pen. Nothing
 * is kept between calls.
 */
#include "vyn/view/images/draw_util.h"

#include "core/base/strings.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/theme.h"
#include "core/drawing/theme_agent.h"
#include "core/paint/painter_ext.h"
#include "vyn/model/design/color_scheme_data.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/view/images/slide_image_generator.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QPainter>

using drawing::Color;

namespace KVYN_DrawUtil {

// ------------------------------------------------------------------------------------------------------------- layouts

/// Three lines of four places: T title, x text, o object, c chart, t table, m sound or film, v text from top to bottom.
/// Equal letters side by side are one place.
static const struct {
    // The places are either twelve characters, read row by row, or an empty string for a layout
    // that has a name but no icon. A second text, object or chart takes the capital letter,
    // because one letter can stand for only one rectangle.
    int layout;
    const char *name, *places;
} kLayouts[] = {
    { -2, "vyLayoutMixed", "" },
    { 1, "vyLayoutTitle", "    TTTT xx " },
    { 2, "vyLayoutText", "TTTTxxxxxxxx" },
    { 3, "vyLayoutTwoColumnText", "TTTTxxXXxxXX" },
    { 4, "vyLayoutTable", "TTTTtttttttt" },
    { 5, "vyLayoutTextAndChart", "TTTTxxccxxcc" },
    { 6, "vyLayoutChartAndText", "TTTTccxxccxx" },
    { 7, "vyLayoutOrgchart", "TTTToooooooo" },
    { 8, "vyLayoutChart", "TTTTcccccccc" },
    { 9, "vyLayoutTextAndClipart", "TTTTxxooxxoo" },
    { 10, "vyLayoutClipartAndText", "TTTTooxxooxx" },
    { 11, "vyLayoutTitleOnly", "TTTT        " },
    { 12, "vyLayoutBlank", "            " },
    { 13, "vyLayoutTextAndObject", "TTTTxxooxxoo" },
    { 14, "vyLayoutObjectAndText", "TTTTooxxooxx" },
    { 15, "vyLayoutLargeObject", "oooooooooooo" },
    { 16, "vyLayoutObject", "TTTToooooooo" },
    { 17, "vyLayoutTextAndMediaClip", "TTTTxxmmxxmm" },
    { 18, "vyLayoutMediaClipAndText", "TTTTmmxxmmxx" },
    { 19, "vyLayoutObjectOverText", "TTTTooooxxxx" },
    { 20, "vyLayoutTextOverObject", "TTTTxxxxoooo" },
    { 21, "vyLayoutTextAndTwoObjects", "TTTTxxooxxOO" },
    { 22, "vyLayoutTwoObjectsAndText", "TTTTooxxOOxx" },
    { 23, "vyLayoutTwoObjectsOverText", "TTTTooOOxxxx" },
    { 24, "vyLayoutFourObjects", "TTTToooOcccC" },
    { 25, "vyLayoutVerticalText", "TTTTvvvvvvvv" },
    { 26, "vyLayoutClipArtAndVerticalText", "TTTToovvoovv" },
    { 27, "vyLayoutVerticalTitleAndText", "vvvTvvvTvvvT" },
    { 28, "vyLayoutVerticalTitleAndTextOverChart", "vvvTvvvTcccT" },
    { 29, "vyLayoutTwoObjects", "TTTTooOOooOO" },
    { 30, "vyLayoutObjectAndTwoObjects", "TTTTooccooCC" },
    { 31, "vyLayoutTwoObjectsAndObject", "TTTTccooCCoo" },
    { 32, "vyLayoutCustom", "" },
    { 33, "vyLayoutSectionHeader", "" },
    { 34, "vyLayoutComparison", "" },
    { 35, "vyLayoutContentWithCaption", "" },
    { 36, "vyLayoutPictureWithCaption", "" },
    { 37, "vyLayoutDiagram", "" },
    { 38, "vyLayoutObjectOnly", "" },
    { 39, "vyLayoutPictureText", "" },
    { 40, "vyLayoutTwoTextAndTwoObjects", "" },
    { 41, "vyLayoutTextClipArt", "" },
};

// Gives a pointer into the static table, which stays valid, or null for a number without a row.
// The rows are compared one by one, so gaps in the numbers, such as -1 and 0, need no care.
static const auto *findLayout(int layout)
{
    for (const auto &entry : kLayouts) {
        if (entry.layout == layout)
            return &entry;
    }
    // The cast gives both returns the same type, which a deduced return type needs; a bare nullptr
    // would not compile.
    return static_cast<decltype(&kLayouts[0])>(nullptr);
}

QString LayoutName(int layout)
{
    const auto *entry = findLayout(layout);
    return entry ? QLatin1String(entry->name) : QString();
}

// Sets its own pen and brush at the start, so the order in which places are drawn doesn't matter.
// The brush may stay filled afterwards, as it does after 'm'.
static void drawPlace(QPainter *painter, const QRectF &place, char content)
{
    const QColor ink(0x60, 0x60, 0x60);
    // Width 0 is a line of one pixel under any scale of the painter.
    painter->setPen(QPen(ink, 0));
    painter->setBrush(Qt::NoBrush);
    // Quarters of the height: in a place 40 high, the three text lines lie at 10, 20 and 30 below
    // its top.
    const double step = place.height() / 4;
    // Setting bit 0x20 makes a letter small, so 'X' is drawn like 'x'. 'T' becomes 't' as well,
    // which is why the default branch looks at the unchanged letter to tell titles from tables.
    switch (content | 0x20) {
    case 'x':
        for (int i = 1; i < 4; ++i)
            painter->drawLine(QLineF(place.left(), place.top() + i * step, place.right(), place.top() + i * step));
        break;
    case 'v':
        for (int i = 1; i < 4; ++i) {
            const double x = place.left() + i * place.width() / 4;
            painter->drawLine(QLineF(x, place.top(), x, place.bottom()));
        }
        break;
    case 'c':
        for (int i = 0; i < 3; ++i) {
            // Three columns, of which the middle one takes the full height. In a place 30 wide
            // they start at 0, 10 and 20 and are 7 wide each, which leaves gaps of 3.
            const double width = place.width() / 3, height = place.height() * (i == 1 ? 1 : 0.6);
            painter->fillRect(QRectF(place.left() + i * width, place.bottom() - height, width * 0.7, height), ink);
        }
        break;
    case 'm': {
        // A triangle that points to the right, as on a play button.
        const QPolygonF arrow(QVector<QPointF> { place.topLeft(), place.bottomLeft(), QPointF(place.right(), place.center().y()) });
        painter->setBrush(ink);
        painter->drawPolygon(arrow);
        break;
    }
    default:
        painter->drawRect(place);
        if (content == 'T')
            painter->fillRect(place, QColor(0xB0, 0xB0, 0xB0));
        // The two middle lines divide the frame into four table cells.
        if (content == 't') {
            painter->drawLine(QLineF(place.left(), place.center().y(), place.right(), place.center().y()));
            painter->drawLine(QLineF(place.center().x(), place.top(), place.center().x(), place.bottom()));
        }
    }
}

// Each letter's first and last position give the top left and bottom right cell of its place, so
// equal letters have to fill a whole rectangle in the table. In "TTTTxxccxxcc", x runs from 4 to
// 9: it starts in column 0 of row 1 and is two columns wide and two rows high.
HRESULT DrawLayoutIcon(QPainter *painter, const QRectF &rect, int layout)
{
    const auto *entry = findLayout(layout);
    // Unknown layouts and those without places paint nothing, not even white, and still succeed.
    // The blank layout has twelve spaces instead, so it gets its white slide and frame.
    if (!entry || !entry->places[0])
        return S_OK;
    constexpr int Columns = 4, Rows = 3;
    const zpt::GraphicsStorer state(painter);
    painter->fillRect(rect, Qt::white);
    const QString places = QLatin1String(entry->places);
    // Starts with the space, so that empty cells count as done and are never drawn.
    QString done = QStringLiteral(" ");
    for (const QChar content : places) {
        if (done.contains(content))
            continue;
        done += content;
        // The search heeds capitals, so x and X stay two places.
        const int first = places.indexOf(content), last = places.lastIndexOf(content);
        const QRectF cells(first % Columns, first / Columns, last % Columns - first % Columns + 1, last / Columns - first / Columns + 1);
        // In parts of a cell, on each side of a place. In an icon of 64 x 48 a cell is 16 x 16,
        // and a title over the whole first row starts at 2.4 and is 59.2 wide and 11.2 high.
        constexpr double Gap = 0.15;
        const double width = rect.width() / Columns, height = rect.height() / Rows;
        drawPlace(painter,
            { rect.left() + (cells.left() + Gap) * width, rect.top() + (cells.top() + Gap) * height,
                (cells.width() - 2 * Gap) * width, (cells.height() - 2 * Gap) * height },
            content.toLatin1());
    }
    // The frame comes last, over the places. The brush must be emptied first, or a frame after an
    // 'm' place would fill the whole icon.
    painter->setPen(QPen(Qt::darkGray, 0));
    painter->setBrush(Qt::NoBrush);
    painter->drawRect(rect);
    return S_OK;
}

// -------------------------------------------------------------------------------------------------------------- colours

static QString sampleText(const char *text)
{
    // Without a translation Qt gives back the text that was passed in.
    return QCoreApplication::translate("vyn_vynrender", text);
}

// The bars stand side by side on the line through bottomLeft; y grows downwards, so a height is
// subtracted to find the top. Only the brush is set here: the outline comes from the caller's pen,
// and colors must hold four entries.
static void drawBars(QPainter *painter, QPointF bottomLeft, double width, const double (&heights)[4], const QColor *colors)
{
    for (int i = 0; i < 4; ++i) {
        painter->setBrush(colors[i]);
        painter->drawRect(QRectF(bottomLeft.x() + i * width, bottomLeft.y() - heights[i], width, heights[i]));
    }
}

/// Of an old scheme.
enum SchemePlace { Background, Text, Shadow, Title, Fill, Accent, LastAccent = Accent + 2, SchemePlaces };

// Writes the colour only when it succeeds; a missing scheme, target or place all give
// E_INVALIDARG. The other scheme helpers build on that to leave their targets alone.
static HRESULT schemeColor(IColorSchemeData *scheme, int place, QColor *color)
{
    uint32_t own = 0;
    if (!scheme || !color || FAILED(scheme->getColor(place, &own)))
        return E_INVALIDARG;
    *color = QColor(QRgb(own | 0xFF000000));
    return S_OK;
}

// The brush is required and the pen optional. The brush is checked before anything is written, and
// the pen keeps its width and style.
static HRESULT setBrushPen(const QColor &color, QBrush *brush, QPen *pen)
{
    if (!brush)
        return E_INVALIDARG;
    *brush = color;
    if (pen)
        pen->setColor(color);
    return S_OK;
}

HRESULT SetShadowBrushPen(IColorSchemeData *scheme, QBrush *brush, QPen *pen)
{
    QColor color;
    if (!brush)
        return E_INVALIDARG;
    // A colour that can't be read becomes E_FAIL here, whereas SetFillBrush passes on
    // E_INVALIDARG.
    return SUCCEEDED(schemeColor(scheme, Shadow, &color)) ? setBrushPen(color, brush, pen) : E_FAIL;
}

HRESULT GetTitleColor(IColorSchemeData *scheme, QColor *color) { return schemeColor(scheme, Title, color); }

HRESULT GetTextColor(IColorSchemeData *scheme, QColor *color) { return schemeColor(scheme, Text, color); }

// The caller provides room for four colours: place 4, the fill, goes to colors[0] and place 7, the
// last accent, to colors[3]. The loop ends at the first failure, so a scheme of six colours fills
// two entries.
HRESULT GetFillAndAccentColors(IColorSchemeData *scheme, QColor *colors)
{
    HRESULT hr = colors ? S_OK : E_INVALIDARG;
    for (int place = Fill; place <= LastAccent && SUCCEEDED(hr); ++place)
        hr = schemeColor(scheme, place, colors + place - Fill);
    return hr;
}

HRESULT SetFillBrush(IColorSchemeData *scheme, QBrush *brush)
{
    QColor color;
    const HRESULT hr = schemeColor(scheme, Fill, &color);
    return SUCCEEDED(hr) ? setBrushPen(color, brush, nullptr) : hr;
}

// Colours of a theme are resolved without an error code, so only a missing brush fails.
HRESULT SetAccent1BrushPen(const drawing::SchemeColorInterpreter &theme, QBrush *brush, QPen *pen)
{
    return setBrushPen(theme.toRgb(Color(Color::Accent1)), brush, pen);
}

HRESULT SetAccent2Brush(const drawing::SchemeColorInterpreter &theme, QBrush *brush)
{
    return setBrushPen(theme.toRgb(Color(Color::Accent2)), brush, nullptr);
}

// Has two sets of fixed measures, for rectangles up to 100 wide and for wider ones; it chooses
// between them instead of scaling.
HRESULT DrawSchemePreview(QPainter *painter, const QRectF &rect, IColorSchemeData *scheme, const drawing::Fill *background)
{
    int count = 0;
    // With fewer than eight colours it fails before painting. This check is why the results of the
    // colour helpers below aren't looked at.
    if (!painter || !painter->isActive() || !scheme || FAILED(scheme->getCount(&count)) || count < SchemePlaces)
        return E_INVALIDARG;
    QColor ground, text, title, accents[4];
    schemeColor(scheme, Background, &ground);
    GetTextColor(scheme, &text);
    GetTitleColor(scheme, &title);
    GetFillAndAccentColors(scheme, accents);

    const zpt::GraphicsStorer state(painter);
    const bool large = rect.width() > 100;
    const double margin = large ? 10 : 6;
    // For a rectangle of 160 x 120 at the origin, the area runs from 10 to 149 across and from 0
    // to 109 down. Its lower edge is the line on which the bars stand.
    const QRectF area = rect.adjusted(margin, 0, -margin - 1, -margin - 1);
    const QPen line(text, 0);
    // A fill can name theme colours, so the scheme's colours are first put into a theme, in the
    // order in which themeColorsOf gives them. The fill is then resolved against that theme.
    if (background) {
        QPainterPath whole;
        whole.addRect(rect);
        const uint32_t *eight = nullptr;
        scheme->getColors(&eight);
        drawing::ThemeColorScheme colors;
        int place = 0;
        for (const uint32_t color : themeColorsOf(eight))
            colors.setColor(Color::SchemeColor(place++), Color::fromRgb(color & 0xFFFFFF));
        drawing::fillPath(painter, whole, { drawing::SchemeColorInterpreter(&colors, nullptr), *background }, { rect, {} });
    } else {
        painter->fillRect(rect, ground);
    }
    painter->setPen(line);
    painter->drawLine(area.bottomLeft(), area.bottomRight());

    const QSizeF size = large ? QSizeF(40, 22) : QSizeF(28, 11);
    const QRectF shape(QPointF(area.left() + (large ? 6 : 5), area.bottom() - (large ? 11 : 9) - size.height()), size);
    QBrush brush;
    QPen edge(Qt::black, 1);
    painter->setRenderHint(QPainter::Antialiasing);
    // The shadow is drawn first, 2 to the right and down, and the shape then covers all but its
    // edge. The helper replaces the black of the pen but leaves its width of 1.
    SetShadowBrushPen(scheme, &brush, &edge);
    painter->setPen(edge);
    painter->setBrush(brush);
    painter->drawRoundedRect(shape.translated(2, 2), 3, 3);
    SetFillBrush(scheme, &brush);
    painter->setPen(line);
    painter->setBrush(brush);
    painter->drawRoundedRect(shape, 3, 3);
    // Off again for the bars, whose straight edges need no smoothing.
    painter->setRenderHint(QPainter::Antialiasing, false);

    const double width = large ? 14 : 8;
    // Counted back from the right: in an area that ends at 149, four bars of 14 with 6 left over
    // start at 87.
    const QPointF corner(area.right() - (large ? 6 : 2) - 4 * width, area.bottom());
    large ? drawBars(painter, corner, width, { 42, 64, 80, 52 }, accents) : drawBars(painter, corner, width, { 18, 31, 44, 27 }, accents);

    QFont font;
    font.setBold(true);
    font.setPixelSize(large ? 14 : 12);
    painter->setFont(font);
    painter->setPen(title);
    // A long translation may run out of its box instead of being cut off.
    constexpr int Flags = Qt::AlignLeft | Qt::AlignTop | Qt::TextDontClip;
    painter->drawText(QRectF(area.left() + 1, area.top() + (large ? 21 : 7), area.width(), 120), Flags, sampleText("Title"));
    font.setBold(false);
    font.setPixelSize(12);
    painter->setFont(font);
    painter->setPen(line);
    painter->setBrush(text);
    const double dot = large ? 5 : 3;
    painter->drawEllipse(QRectF(area.left() + (large ? 3 : 1), area.top() + (large ? 45 : 29), dot, dot));
    painter->drawText(QRectF(area.left() + (large ? 12 : 6), area.top() + (large ? 43 : 24), area.width(), 120), Flags, sampleText("Bullets"));
    return S_OK;
}

// After the background, everything is laid out on a slide of 600 x 440 units that is stretched to
// the rectangle.
HRESULT DrawThemePreview(QPainter *painter, const QRectF &rect, const drawing::SchemeColorInterpreter &colors, bool decorated,
    const drawing::Fill *background)
{
    if (!painter || !painter->isActive())
        return E_INVALIDARG;
    const auto color = [&](Color::SchemeColor scheme) { return colors.toRgb(Color(scheme)); };
    const zpt::GraphicsStorer state(painter);
    const QPen line(color(Color::Text1), 0);
    // Done before the painter is moved and scaled, because rect is in the caller's coordinates.
    // With a background that isn't solid nothing is filled, so what the caller has painted there
    // stays visible.
    if (!background || background->type() == drawing::FillSolid)
        painter->fillRect(rect, background ? colors.toRgb(background->color()) : color(Color::Background1));
    painter->translate(rect.topLeft());
    // At 300 x 220 both factors are 0.5; other proportions stretch the picture.
    painter->scale(rect.width() / 600, rect.height() / 440);

    painter->setRenderHint(QPainter::Antialiasing);
    const QPolygonF arrow(QVector<QPointF> { QPointF(56, 283), QPointF(200, 283), QPointF(252, 338), QPointF(200, 393), QPointF(56, 393) });
    QBrush brush;
    QPen edge(Qt::black, 1);
    // Accent 1 serves as the shadow, 13 units off, and accent 2 as the shape over it.
    SetAccent1BrushPen(colors, &brush, &edge);
    painter->setPen(edge);
    painter->setBrush(brush);
    painter->drawPolygon(arrow.translated(13, 13));
    SetAccent2Brush(colors, &brush);
    painter->setPen(line);
    painter->setBrush(brush);
    painter->drawPolygon(arrow);
    // The diamond takes the pen and brush that the arrow left behind.
    if (decorated)
        painter->drawPolygon(QPolygonF(QVector<QPointF> { QPointF(58, 17), QPointF(94, 46), QPointF(58, 76), QPointF(24, 46) }));
    painter->setRenderHint(QPainter::Antialiasing, false);
    // The bullet before the text, painted without smoothing so that its pixels have the pure
    // colour.
    painter->fillRect(QRectF(54, 175, 10, 10), color(Color::Text1));

    // As large as letters of 100 points are on a slide.
    QFont font;
    // The size is in units of the scaled painter: at half scale the letters are 50 pixels high.
    font.setPixelSize(100);
    painter->setFont(font);
    constexpr int Flags = Qt::AlignCenter | Qt::TextDontClip;
    painter->setPen(color(Color::Accent3));
    painter->drawText(QRectF(130, 25, 336, 120), Flags, sampleText("Title"));
    painter->setPen(color(Color::Text1));
    painter->drawText(QRectF(96, 140, 400, 120), Flags, sampleText("Bullets"));

    // The texts have changed the pen, and both the bars and the axes need the thin line.
    painter->setPen(line);
    const QColor bars[] = { color(Color::Background2), color(Color::Accent1), color(Color::Accent2), color(Color::Accent3) };
    // Four bars of 63 reach from 305 to 557. The highest ends at 425 - 156 = 269, just below the
    // top of the axis at 266, and the axes are drawn over the bars.
    drawBars(painter, { 305, 425 }, 63, { 71, 101, 156, 121 }, bars);
    painter->drawPolyline(QPolygonF(QVector<QPointF> { QPointF(305, 266), QPointF(305, 425), QPointF(575, 425) }));
    return S_OK;
}

}
