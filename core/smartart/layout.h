#pragma once
// Where the shapes of a diagram lie, found by a layout definition.
#include "core/drawing/geometry_2d.h"
#include "core/smartart/data_model.h"

#include <QHash>
#include <QMarginsF>
#include <QPointF>
#include <QRectF>
#include <QVector>

namespace drawing::smartart {

/// Lengths are millimetres, sizes of text points.
struct LaidText {
    const Element *point; ///< or transition, whose words it shows
    int level; ///< 0: the shape's own words; from 1: points below them
};

/// Where lines stand that are read to the right, and to the left: l, ctr, r.
struct TextSides {
    QString toRight, toLeft;
    const QString &of(bool isToLeft) const { return isToLeft ? toLeft : toRight; }
};

struct LaidShape {
    Element point; ///< dgm:pt: what files keep of the shape
    int parent = -1; ///< the shape in whose area it lies
    bool isSeen = false; ///< others only hold places
    const Item *item = nullptr; ///< whose look it takes over
    bool isBlank = false; ///< it would show points that there are none of, and has a look of its own
    bool isTransition = false;

    // --- Form and place
    QString form; ///< name of a preset; empty: text alone
    std::vector<double> adjustments; ///< as fractions
    QVector<QPointF> route; ///< of lines, within the place
    bool hasArrow = false;
    QRectF place;
    double rotation = 0; ///< degrees
    double textRotation = 0;

    // --- Text
    std::vector<LaidText> texts;
    QRectF textPlace; ///< null: where the form has its text
    double fontSize = 0, smallFontSize = 0;
    QMarginsF margins; ///< points
    TextSides alignment, smallAlignment;
    QString anchor; ///< t, ctr, b
    int firstBulletLevel = 1;
};

struct Layout {
    QString id; ///< of its definition
    std::vector<LaidShape> shapes; ///< each behind the one in whose area it lies
    std::vector<int> painting; ///< the same from the bottom to the top
    std::vector<Element> connections; ///< dgm:cxn between points and shapes
};

/// A preset with its adjustments, as fractions in its own order.
Geometry2D adjustedForm(const QString &form, const std::vector<double> &adjustments);

/// What people enlarged or moved may reach out of the diagram as they left it. Where a file has no drawing, nobody can
/// tell how they left it, and all of it gets smaller.
enum class Overflow { Allowed, Shrinks };

/// Of shapes that lie elsewhere than their definition would put them; by placeKey.
using KnownPlaces = QHash<QString, QRectF>;
/// The point that a shape stands for, and the shape's name in the definition.
QString placeKey(const Element &shape);

/// The model must outlive the layout. Fonts: the family of the theme's body text. Lines and texts follow the known places.
Layout arrange(const DataModel &model, const Element &definition, const QSizeF &size, const QString &font, Overflow overflow = Overflow::Allowed,
    const KnownPlaces &known = {});

}
