/*
 * Turns a script's index argument into shapes, and nested arrays into one flat list of numbers.
 * findShapes splits its index with indexesOf, asks findShape about the parts, gathers the hits in
 * a set and then walks the given list, so the answer keeps that list's order. Nothing is kept
 * between calls.
 */
#include "vyn/automation/shapes/shape_lookup.h"

#include "core/base/list_place.h"
#include "core/drawing/shape.h"
#include "vyn/api/framework/index_argument.h"

#include <QSet>

using namespace drawing;

AbstractShape *findShape(const QList<AbstractShape *> &shapes, const VARIANT &index)
{
    const VariantArg argument(index);
    // A place outside the list makes value() answer null, so a number that is too large needs no
    // check here.
    if (argument.isNumber())
        return shapes.value(listPlace(argument.toLong()), nullptr);
    if (!argument.isText())
        return nullptr;
    const QString name = bstrToQString(argument.toBstr());
    QString (AbstractShape::*const names[])() const = { &AbstractShape::getOriginalName, &AbstractShape::getName,
        &AbstractShape::getEnglishName };
    // The kind of name is the outer loop: a match by getOriginalName on the last shape beats one
    // by getName on the first.
    for (const auto get : names) {
        for (AbstractShape *shape : shapes) {
            if ((shape->*get)().compare(name, Qt::CaseInsensitive) == 0)
                return shape;
        }
    }
    return nullptr;
}

HRESULT findShapes(const QList<AbstractShape *> &shapes, const VARIANT &index, QList<AbstractShape *> *found)
{
    const bool isMissing = isMissingVariant(index);
    QSet<const AbstractShape *> wanted;
    for (const KVariant &one : isMissing ? QVector<KVariant>() : indexesOf(index)) {
        const QString name = VariantArg(one).isText() ? bstrToQString(VariantArg(one).toBstr()) : QString();
        const AbstractShape *named = findShape(shapes, one);
        if (!named && !name.isEmpty())
            return E_INVALIDARG;
        // This may insert null, for a number behind the last; it matches no shape below. An index
        // given twice counts once.
        wanted.insert(named);
        for (const AbstractShape *shape : shapes) {
            if (!name.isEmpty() && shape->getOriginalName().compare(name, Qt::CaseInsensitive) == 0)
                wanted.insert(shape); // several may have the name
        }
    }
    for (AbstractShape *shape : shapes) {
        if (isMissing || wanted.contains(shape))
            found->append(shape);
    }
    // Success is judged by what found holds, so callers pass it in empty.
    return found->isEmpty() ? E_INVALIDARG : S_OK;
}

QList<double> numbersIn(const VARIANT &array)
{
    QList<double> numbers;
    for (const KVariant &element : elementsOf(array)) {
        const VariantArg argument(element);
        const QList<double> inner = argument.isArray() ? numbersIn(element) : QList<double>();
        // One element that is neither a number nor an array with numbers empties the whole result:
        // {1, {2, 3}} gives 1, 2, 3, but {1, "a"} gives nothing.
        if (inner.isEmpty() && !argument.isNumber())
            return {};
        argument.isArray() ? numbers.append(inner) : numbers.append(argument.toDouble());
    }
    return numbers;
}
