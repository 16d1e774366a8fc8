/*
 * Draws the words that stand in for missing notes or slides. Text is laid out in twips, while the
 * dashed frame is drawn from a rectangle mapped by KPhGraphics.
 */
#include "vyn/view/painting/empty_prompts.h"

#include "core/paint/painter_ext.h"
#include "core/runtime/texts.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/painting/slide_painting.h"

static const NamedText kAddNotes { "Click to add notes" };
static const NamedText kNoNotes { "No Notes" };
static const NamedText kAddFirstSlide { "Click to add first slide" };

/// Sizes of text in a painter that stands in twips.
static QFont promptFont(int points)
{
    // One unit of the painter is a twip and a point has 20 of them, so 10 points need a pixel size
    // of 200.
    QFont font(zrt::l10n::getString(QStringLiteral("DEFAULT_FONT")));
    font.setPixelSize(points * 20);
    font.setStyleStrategy(QFont::PreferQuality);
    return font;
}

void drawNotesPrompt(zpt::PainterExt *painter, const QColor &color, const KCoord &coord, bool canAdd)
{
    constexpr int Points = 10;
    zpt::GraphicsStorer state(painter->painter());
    painter->setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing);
    painter->setFont(promptFont(Points));
    painter->setPen(color);
    // The gaps are in pixels and are turned into twips at the current scale, which keeps them
    // equal at every zoom.
    const QPointF corner(coord.twipsOfPixels(getDocVisualSlideMetrics(NotesLeftGap)),
        coord.twipsOfPixels(getDocVisualSlideMetrics(NotesTopGap)));
    // Text is drawn from its baseline; without the ascent it would stand above the gap.
    const double ascent = QFontMetricsF(painter->painter()->font()).ascent();
    painter->painter()->drawText(corner + QPointF(0, ascent), (canAdd ? kAddNotes : kNoNotes).text());
}

void drawAddFirstSlidePrompt(zpt::PainterExt *painter, const QRectF &rect)
{
    const QColor color = getDocVisualSlideColors(PromptColor, Qt::gray);
    {
        zpt::GraphicsStorer state(painter->painter());
        // A rectangle 4800 twips wide gives 4800 / 12 / 20 = 20 points; the result stays within 6
        // and 32.
        const QString text = kAddFirstSlide.text();
        // A twelfth of a narrow pane, and never larger than a title.
        painter->setFont(promptFont(qBound(6, int(rect.width() / 12 / 20), 32)));
        painter->setPen(color);
        painter->painter()->drawText(rect, Qt::AlignCenter, text);
    }
    KPhGraphics device(painter);
    QPen pen(color, 1);
    pen.setDashPattern({ 2, 2 });
    // Other caps would lengthen each dash into the gaps.
    pen.setCapStyle(Qt::FlatCap);
    painter->setPen(pen);
    // An outline covers one pixel more than its rectangle to the right and below, hence the -1.
    painter->painter()->drawRect(device.map(rect).toAlignedRect().adjusted(0, 0, -1, -1));
}
