/*
 * Makes a chart shape with starting data and readies it for its page. The frame comes first and
 * takes the chart layer as its content; markup and workbook follow, then the place, then the size
 * of the letters. Scaling has to come after placing, because it measures the rectangle that the
 * frame ended up with.
 */
#include "vyn/automation/charts/new_chart.h"

#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/chart/palette.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_place.h"
#include "core/text/text_ids.h"
#include "vyn/automation/shapes/placeholders/placeholders.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_creation.h"

using namespace drawing;

AbstractShape *makeChart(KDynamicShapeFactory &factory, chart::ChartType type, const QRectF *place)
{
    constexpr QSizeF usual(538.55, 311.8); // points
    auto *frame = static_cast<VynIndividualShape *>(factory.createNormalShape(ShapeRect, false));
    if (!frame)
        return nullptr;
    auto *content = adopt<chart::KCTChartLayer>(frame, new chart::KCTChartLayer);
    chart::Workbook book;
    const chart::SeenColors colors(frame->themeAgent());
    const auto markup = chart::newChart(type, book);
    content->setMarkup(markup->toMarkup());
    content->setWorkbook(book);
    if (place) {
        setPageRect(frame, *place);
    } else {
        setPageRect(frame, placeForNew(frame, usual));
        fillEmptyPlaceholder(frame, PlaceholderChart); // while still empty, it would get a prompt of its own
    }
    if (const int size = textSizeOn(frame->getSlideBase())) {
        // Half the usual width at full height gives a growth of 0.5, the smaller ratio, which then
        // caps the scale however large the page's text is. A text size of 0 skips scaling.
        const QSizeF room = pageRectOf(frame).size(); // a small chart on a poster has none for letters as large as beside it
        const double growth = qMin(room.width() / usual.width(), room.height() / usual.height());
        content->scaleContent(qMin(size / double(TxDefaultFontSize), growth));
    }
    keepNewChartSeen(frame);
    return frame;
}
