#pragma once
// The instances of a layout definition's nodes for the points of one diagram.
#include "core/smartart/point_axes.h"

#include <QHash>
#include <QRectF>

#include <memory>

namespace drawing::smartart {

struct Box {
    const Element *definition = nullptr; ///< dgm:layoutNode
    Box *parent = nullptr;
    std::vector<std::unique_ptr<Box>> children;
    int point = 0; ///< that it was made for
    QString name, algorithm;
    QHash<QString, QString> parameters; ///< of the algorithm
    const Element *shape = nullptr, *saved = nullptr; ///< saved: what the file keeps of it from last time
    std::vector<int> shown; ///< points whose text it has
    std::vector<const Element *> constraints, rules;

    QHash<QString, double> values; ///< what constraints say: millimetres, text sizes in points
    int fontGroup = -1; ///< boxes of one group have texts of one size
    QRectF place, definedPlace; ///< defined: before people moved or enlarged it; null: they didn't
    QSizeF beside; ///< the next one in its line, along that: some shifts count in its length; 0: in the box's own
    double rotation = 0;
    QVector<QPointF> route;
    double fontSize = 0;

    // Of the outermost box only:
    QString font;
    double largestText = 0;
    bool isCrowded = false; ///< a column had to shrink
    Box &root() { return parent ? parent->root() : *this; }

    /// Others only hold places, or words alone.
    bool hasForm() const
    {
        const QString form = shape ? shape->attribute("type") : QString();
        return !form.isEmpty() && form != QLatin1String("none") && !shape->boolean("hideGeom");
    }
    bool isSeen() const { return hasForm() || !shown.empty(); }
    bool isConnector() const { return algorithm == QLatin1String("conn"); }
    QString parameter(const char *name, const char *missing) const
    {
        return parameters.value(QLatin1String(name), QLatin1String(missing));
    }
    /// Its own value or what follows from others; sizes come from the boxes around it.
    double value(const QString &type) const;
    double value(const char *type) const { return value(QLatin1String(type)); }
    /// What people changed, such as custScaleX, as a fraction.
    double changed(const char *name, double missing) const;
    QSizeF size() const { return { value("w"), value("h") }; }
    /// With all inside.
    void scale(double factor) { scale(factor, factor); }
    void scale(double across, double down);
    template <class Visit>
    void visit(Visit &&visit)
    {
        visit(*this);
        for (const auto &child : children)
            child->visit(visit);
    }
};

constexpr double LargestText = 65, SmallestText = 5, LargestInFiles = 4000; ///< points

/// Null when the definition has no node.
std::unique_ptr<Box> makeBoxes(const DataModel &model, const PointAxes &axes, const Element &definition);

/// Gives the box and those inside the values that the box's constraints name, seen from its own size.
void applyConstraints(Box &box, const PointAxes &axes);

/// Places everything inside the box, whose own place is set. Connectors come last, when all others have theirs.
void placeBoxes(Box &box, const PointAxes &axes);
void placeHierarchy(Box &box, const PointAxes &axes);
void placeConnectors(Box &root, const PointAxes &axes);

/// What the definition says of the form, as fractions.
std::vector<double> adjustmentsOf(const Box &box);

/// Sizes of texts that fill their shapes and fit.
void fitTexts(Box &root, const PointAxes &axes, const QString &font);
/// Where the text of a box lies within its place, before margins.
QRectF textAreaOf(const Box &box);
QMarginsF marginsOf(const Box &box, double fontSize); ///< points
/// What the box's texts need, with margins, in millimetres; less than 0 when a word is too long for it.
double textHeight(const Box &box, const PointAxes &axes, const QString &font, double fontSize);

}
