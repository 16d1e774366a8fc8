// What shapes are called that nobody gave a name.
#include "core/drawing/shape.h"
#include "core/drawing/shape_data.h"
#include "core/layer/change_hints.h"
#include "core/runtime/texts.h"

namespace drawing {

namespace {

/// Kinds whose name isn't that of the file format in plain words.
constexpr struct {
    PresetShapeType type;
    const char *name;
} kNames[] = {
    { ShapeRect, "Rectangle" },
    { ShapeRoundRect, "Rounded Rectangle" },
    { ShapeEllipse, "Oval" },
    { ShapeTriangle, "Isosceles Triangle" },
    { ShapeRtTriangle, "Right Triangle" },
    { ShapePlus, "Cross" },
    { ShapeHomePlate, "Pentagon Arrow" },
    { ShapeCan, "Cylinder" },
    { ShapeNoSmoking, "No Symbol" },
    { ShapeIrregularSeal1, "Explosion 1" },
    { ShapeIrregularSeal2, "Explosion 2" },
    { ShapeRibbon, "Down Ribbon" },
    { ShapeRibbon2, "Up Ribbon" },
    { ShapeEllipseRibbon, "Curved Down Ribbon" },
    { ShapeEllipseRibbon2, "Curved Up Ribbon" },
    { ShapeWedgeRectCallout, "Rectangular Callout" },
    { ShapeWedgeRoundRectCallout, "Rounded Rectangular Callout" },
    { ShapeWedgeEllipseCallout, "Oval Callout" },
    { ShapeStraightConnector1, "Straight Connector" },
    { ShapeCustom, "Freeform" },
};

/// "leftRightArrow" becomes "Left Right Arrow".
QByteArray inWords(const QByteArray &name)
{
    QByteArray words;
    for (int i = 0; i < name.size(); ++i) {
        const char c = name[i];
        // A digit starts a word only after a non-digit, so "star10" becomes "Star 10" and not
        // "Star 1 0". Each capital starts one, also directly after another capital.
        const bool starts = (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9' && i && !isdigit(name[i - 1]));
        if (starts && i)
            words += ' ';
        words += i ? QByteArray(1, c) : name.left(1).toUpper();
    }
    return words;
}

QByteArray formName(PresetShapeType type)
{
    // The table is asked first, so its entries win over both the connector rule and the split
    // name.
    for (const auto &n : kNames) {
        if (n.type == type)
            return n.name;
    }
    // Relies on the order of the enum: connector types from ShapeCurvedConnector2 on are curved,
    // those before it count as elbows. Moving a value across that border changes its name.
    if (isConnectorType(type))
        return type >= ShapeCurvedConnector2 ? "Curved Connector" : "Elbow Connector";
    const QByteArray name = presetShapeName(type);
    return name.isEmpty() ? QByteArray("Shape") : inWords(name);
}

QString translated(const QByteArray &name)
{
    return NamedText(name.constData()).text();
}

// The first match wins, so the order of the tests is part of the result: a picture that also has
// media is "Media", and a text box with a chart is "Chart". The English answer is both what
// translated() looks up and the prefix that getName() compares with, so a changed word here also
// changes which stored names are recognized.
QByteArray kindName(const AbstractShape &shape)
{
    if (shape.isGroupShape())
        return shape.hasSmartArt() ? "Diagram" : "Group";
    if (shape.hasTable())
        return "Table";
    if (shape.hasChart())
        return "Chart";
    if (shape.hasSmartArt())
        return "Diagram";
    if (shape.control())
        return "Object";
    if (shape.hasMedia())
        return "Media";
    if (shape.hasInk())
        return "Ink";
    if (shape.isPicture())
        return shape.hasSvg() ? "Graphic" : "Picture";
    if (shape.isTextBox())
        return "TextBox";
    return formName(shape.geometryType());
}

}

QString presetShapeTitle(PresetShapeType type)
{
    return translated(formName(type));
}

QString AbstractShape::nameValue() const
{
    return data().name;
}

void AbstractShape::setNameValue(const QString &name)
{
    // QString holds null and empty for equal, so the second test is needed to record a change from
    // one to the other.
    if (data().name != name || data().name.isNull() != name.isNull())
        edit(ChangeHint::Name).name = name;
}

bool AbstractShape::hasCustomName() const
{
    // An empty name counts as none, and getOriginalName() then makes one from kind and id.
    return !data().name.isEmpty();
}

QString AbstractShape::getInnerEnglishName() const
{
    return QString::fromLatin1(kindName(*this));
}

QString AbstractShape::getInnerTranslateName() const
{
    return translated(getInnerEnglishName().toUtf8());
}

QString AbstractShape::getInnerNameSuffix(int n)
{
    return QLatin1Char(' ') + QString::number(n);
}

// The tree itself has id 1, so the first shape is number 1.
QString AbstractShape::getEnglishName() const
{
    return getInnerEnglishName() + getInnerNameSuffix(int(m_id - 1));
}

QString AbstractShape::getTranslatedName() const
{
    return getInnerTranslateName() + getInnerNameSuffix(int(m_id - 1));
}

QString AbstractShape::getOriginalName() const
{
    return hasCustomName() ? nameValue() : getTranslatedName();
}

// Translates on reading only; the stored name stays as it is. A name that a person typed in the
// same form is translated too.
QString AbstractShape::getName() const
{
    // Files have the names that programs give in English; people read them in their own language.
    const QString name = getOriginalName(), given = getInnerEnglishName() + QLatin1Char(' ');
    bool isGiven = false;
    // All that follows the prefix must be a number. For a rectangle, "Rectangle 5" gives 5 and is
    // translated, while "Rectangle 5a" fails in toInt and comes back unchanged, as does "Oval 5",
    // which lacks the prefix.
    const int number = name.startsWith(given) ? name.midRef(given.size()).toInt(&isGiven) : 0;
    return isGiven ? getInnerTranslateName() + getInnerNameSuffix(number) : name;
}

QString AbstractShape::getChartNameToSave(int n) const
{
    // The number comes from the caller here and not from the shape's id.
    return getInnerTranslateName() + getInnerNameSuffix(n);
}

bool AbstractShape::hasTitle() const
{
    // Only null means no title; a stored empty string counts as one.
    return !data().title.isNull();
}

QString AbstractShape::title() const
{
    return data().title;
}

void AbstractShape::setTitle(const QString &title)
{
    if (title != this->title()) // an empty one for none would be a change that nobody can undo
        edit(ChangeHint::Name).title = title;
}

QString AbstractShape::description() const
{
    return data().description;
}

void AbstractShape::setDescription(const QString &description)
{
    // Null and empty compare equal here, so replacing one by the other is no change.
    if (description != this->description())
        edit(ChangeHint::Name).description = description;
}

}
