#include "vyn/automation/shapes/tables.h"

#include "core/base/units.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_place.h"
#include "vyn/automation/shapes/placeholders/placeholders.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/tables/model/table_graphic.h"

using namespace drawing;

bool isTableSize(int rows, int columns)
{
    constexpr int MostLines = 75;
    return rows >= 1 && columns >= 1 && rows <= MostLines && columns <= MostLines;
}

AbstractShape *CreateObjTable(KDynamicShapeFactory &factory, int rows, int columns, const QRectF *place)
{
    constexpr double RowHeight = 30, PartOfPage = 0.7; // points
    auto *frame = static_cast<VynIndividualShape *>(factory.createNormalShape(ShapeRect, false));
    if (!frame)
        return nullptr;
    if (place) {
        setPageRect(frame, *place);
    } else {
        const QSizeF page = pageSizeOf(frame);
        const QSizeF size(page.width() * PartOfPage, rows * RowHeight);
        setPageRect(frame, QRectF(QPointF(page.width() - size.width(), page.height() - size.height()) / 2, size));
        if (fillEmptyPlaceholder(frame, PlaceholderTable)) {
            // It starts where the placeholder does, but is no higher than its rows.
            const QRectF area = placeOf(*frame);
            frame->setOffset(area.topLeft());
            frame->setExtents(QSizeF(area.width(), rows * RowHeight * EmuPerPoint));
        }
    }
    auto *table = adopt<objtable::TableGraphic>(frame, new objtable::TableGraphic);
    table->setOptions(objtable::NewTableOptions);
    int index = -1;
    if (const ISlideBase *page = getSlideBase(frame))
        const_cast<ISlideBase *>(page)->getPresentation()->getDefaultTableStyle(&index);
    const objtable::TableStylePtr style = objtable::TableStyleManager::at(index);
    table->setStyle(style ? style->id : QByteArray(objtable::TableStyleManager::Default));
    table->initialize(rows, columns, frame->extents().toSize());
    // Empty cells are as high as a line of their text, as they are when the file is opened again.
    for (drawing::AbstractTextFrame *text : table->textsIn(table->wholeRange()))
        text->ensureTextStream();
    return frame;
}
