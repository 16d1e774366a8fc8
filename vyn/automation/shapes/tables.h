#pragma once
#include <QRectF>

namespace drawing {
class AbstractShape;
class KDynamicShapeFactory;
}
namespace objtable {
class TableGraphic;
}

/// What people are offered when they make a table: up to 75 rows and columns.
bool isTableSize(int rows, int columns);
/// Scripts may make more, as long as the program stays quick.
bool canHoldTable(int rows, int columns);
/// With the usual style. Points; null: in an empty placeholder that takes tables, where it may, else in the middle of the page.
drawing::AbstractShape *CreateObjTable(
    drawing::KDynamicShapeFactory &factory, int rows, int columns, const QRectF *place = nullptr, bool fillsPlaceholder = true);
/// Of its first cell, in points.
double letterSizeOf(const objtable::TableGraphic *table);
