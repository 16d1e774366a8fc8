#include "vyn/ui/formatting/shape_kinds.h"

#include "core/drawing/shape.h"
#include "vyn/model/shapes/individual_shape.h"

#include <QCoreApplication>

ShapeKind shapeKindOf(const drawing::AbstractShape *shape)
{
    const auto *own = dynamic_cast<const VynIndividualShape *>(shape);
    const int empty = own && own->isPlaceholder() && !shape->hasGraphicData() && !shape->isPicture() ? own->placeholderType() : -1;
    if (shape->isGroupShape())
        return ShapeKind::Group;
    if (shape->hasMedia())
        return shape->mediaType() == drawing::MediaVideoFile || shape->mediaType() == drawing::MediaQuickTime ? ShapeKind::Video : ShapeKind::Audio;
    if (shape->hasChart() || empty == PlaceholderChart)
        return ShapeKind::Chart;
    if (shape->hasTable() || empty == PlaceholderTable)
        return ShapeKind::Table;
    if (shape->hasSmartArt() || shape->hasDiagram())
        return ShapeKind::Diagram;
    if (shape->isInk())
        return ShapeKind::Ink;
    if (shape->isMath())
        return ShapeKind::Formula;
    if (shape->isOleObjectShape())
        return ShapeKind::File;
    if (shape->isControlShape())
        return ShapeKind::Control;
    if (shape->isForeignFrame())
        return ShapeKind::Other;
    if (shape->isPicture() || empty == PlaceholderPicture)
        return ShapeKind::Picture;
    // A title is as much a text as a box that people draw for one.
    return shape->isTextBox() || empty >= 0 ? ShapeKind::TextBox : ShapeKind::Shape;
}

QString shapeKindName(ShapeKind kind)
{
    constexpr const char *names[] = { QT_TRANSLATE_NOOP("ShapeKind", "Shapes"), QT_TRANSLATE_NOOP("ShapeKind", "Pictures"),
        QT_TRANSLATE_NOOP("ShapeKind", "Text Boxes"), QT_TRANSLATE_NOOP("ShapeKind", "Charts"), QT_TRANSLATE_NOOP("ShapeKind", "Audio"),
        QT_TRANSLATE_NOOP("ShapeKind", "Video"), QT_TRANSLATE_NOOP("ShapeKind", "Inks"), QT_TRANSLATE_NOOP("ShapeKind", "Formulas"),
        QT_TRANSLATE_NOOP("ShapeKind", "Controls"), QT_TRANSLATE_NOOP("ShapeKind", "Groups"), QT_TRANSLATE_NOOP("ShapeKind", "File Links"),
        QT_TRANSLATE_NOOP("ShapeKind", "Tables"), QT_TRANSLATE_NOOP("ShapeKind", "Diagrams"), QT_TRANSLATE_NOOP("ShapeKind", "Others") };
    static_assert(std::size(names) == size_t(ShapeKind::Count), "each kind has a name");
    return QCoreApplication::translate("ShapeKind", names[int(kind)]);
}
