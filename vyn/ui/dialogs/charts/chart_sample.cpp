/*
 * Paints a chart into a pixmap for dialogs. The overload taking a type builds a new chart and
 * passes it to the overload taking a tree, which does the painting. That one edits the tree it is
 * given, so a caller who needs the tree unchanged hands over a clone.
 */
#include "vyn/ui/dialogs/charts/chart_sample.h"

#include "core/chart/chart_cells.h"
#include "core/chart/chart_edit.h"
#include "core/chart/chart_painter.h"
#include "core/chart/palette.h"
#include "core/drawing/theme.h"
#include "core/drawing/theme_agent.h"
#include "core/layer/context.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"

#include <QGuiApplication>
#include <QPainter>

using namespace chart;

QPixmap chartSample(ChartType type, const QSize &size, ChartSample kind)
{
    const auto slide = selection::slide();
    const SeenColors colors(slide ? slide->getSlideLayer()->getGlobalData()->getThemeAgent() : nullptr);
    // Declared before the tree, so that the workbook given to newChart is destroyed after it.
    Workbook book;
    const std::unique_ptr<Node> root = newChart(type, book);
    return chartSample(*root, size, kind);
}

QPixmap chartSample(Node &root, const QSize &size, ChartSample kind, drawing::IThemeAgent *theme)
{
    const double ratio = qGuiApp->devicePixelRatio();
    QPixmap picture(size * ratio);
    picture.setDevicePixelRatio(ratio);
    if (const auto slide = theme ? nullptr : selection::slide())
        theme = slide->getSlideLayer()->getGlobalData()->getThemeAgent();
    // With neither a theme passed in nor a slide, theme is still null here and the ground is
    // white.
    picture.fill(theme ? theme->colorInterpreter().toRgb(drawing::Color(drawing::Color::Background1)) : QColor(Qt::white));
    thinOut(root, size.width());
    if (kind == ChartSample::Small) {
        setTitle(*root.make("c:chart"), QString());
        setLegend(root, 0);
        setLabels(root, -1, "none");
        for (const AxisKind axis : { CategoryAxis, ValueAxis }) {
            for (const bool secondary : { false, true })
                setAxisShown(root, axis, secondary, false);
        }
    }
    // As wide as a chart usually is, so that words keep their proportion.
    const double width = kind == ChartSample::Small ? 2400 : 9000;
    // One factor serves both directions because the height follows the proportions of size: 72 x
    // 54 becomes 2400 x 1800 at 0.03, and 480 x 300 becomes 9000 x 5625 at about 0.053.
    const QSizeF twips(width, width * size.height() / size.width());
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(size.width() / twips.width(), size.width() / twips.width());
    QStringList fonts;
    if (const drawing::ThemeFontScheme *scheme = theme ? theme->fontScheme() : nullptr)
        fonts << scheme->minorFont().latinFont().typeface << scheme->majorFont().latinFont().typeface;
    paintScene(&painter, makeScene(read(root.toMarkup()), twips, {}, fonts), theme);
    return picture;
}
