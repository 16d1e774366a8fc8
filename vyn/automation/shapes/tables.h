#pragma once
#include <QRectF>

namespace drawing {
class AbstractShape;
class KDynamicShapeFactory;
}

/// Tables have up to 75 rows and columns when they are made.
bool isTableSize(int rows, int columns);
/// With the usual style. Points; null: in an empty placeholder that takes tables, else in the middle of the page.
drawing::AbstractShape *CreateObjTable(
    drawing::KDynamicShapeFactory &factory, int rows, int columns, const QRectF *place = nullptr);
