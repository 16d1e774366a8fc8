#pragma once
#include "core/smartart/data_model.h"

#include <QRectF>

namespace drawing {
class AbstractShape;
class AbstractTextFrame;
class GroupShape;
class ShapeTree;
}

/// Puts a diagram on the page, as one step of a transaction. The layout is one of the program's own, by its id; an empty
/// id stands for the first. Points; null: in an empty placeholder that takes diagrams, else in the middle of the page.
/// It shows the model or the text, if there is one.
drawing::GroupShape *makeDiagram(drawing::ShapeTree *tree, const QString &layoutId, const QRectF *place = nullptr,
    const drawing::smartart::DataModel *model = nullptr, drawing::AbstractTextFrame *text = nullptr);
/// A diagram of the shape's paragraphs in its place; lower levels of the text lie below higher ones. Null without text.
drawing::GroupShape *textToDiagram(drawing::AbstractShape *shape, const QString &layoutId);
