/*
 * Sorts a shape into exactly one ShapeKind and gives each kind its translated name.
 * classifyShape() first looks at plain shapes, where the look decides between formula, form and
 * text box. What is not settled there runs through a chain of checks in which the first match
 * wins, so their order is part of the result. Nothing is kept between calls.
 */
#include "vyn/ui/formatting/shape_kinds.h"

#include "core/drawing/format_imp.h"
#include "core/drawing/format_item.h"
#include "core/drawing/shape.h"
#include "core/drawing/web_page_medium.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QCoreApplication>

namespace {

/// Texts, pictures and forms: what has a fill and a line, and nothing else in it.
bool isPlain(const drawing::AbstractShape *shape)
{
    return !shape->isGroupShape() && !shape->hasGraphicData() && !shape->hasDiagram() && !shape->hasMedia() && !shape->isInk()
        && !shape->isOleObjectShape() && !shape->isControlShape() && !shape->isForeignFrame() && !shape->isWebExtensionHostShape();
}

/// What shows a line or a fill is a form to people, whatever text it has.
bool isOutlined(drawing::AbstractShape *shape)
{
    return shownFill(shape).type() != drawing::FillNone
        || Imp_Helper::GetLineFormatImp(shape)->_getLine(shape).fill().type() != drawing::FillNone;
}

}

ShapeKind classifyShape(drawing::AbstractShape *shape)
{
    const auto *own = dynamic_cast<const VynIndividualShape *>(shape);
    // The placeholder type counts only while the placeholder holds no graphic data and no picture;
    // otherwise it is -1 and the content decides. So an empty chart placeholder can be a Chart
    // without having one.
    const int empty = own && own->isPlaceholder() && !shape->hasGraphicData() && !shape->isPicture() ? own->placeholderType() : -1;
    // An empty table placeholder skips this block. Its outline or text would otherwise make it a
    // Shape or TextBox before the table check is reached.
    if (isPlain(shape) && !shape->isPicture() && empty != PlaceholderTable) {
        if (shape->isMath())
            return ShapeKind::Formula;
        if (isOutlined(shape))
            return ShapeKind::Shape;
        if (canAddText(shape) && !isFakeTextFrameSp(shape))
            return ShapeKind::TextBox;
    }
    if (shape->isGroupShape())
        return ShapeKind::Group;
    // Has to precede the media check, where a web page medium would pass for audio or video.
    if (shape->isWebExtensionHostShape() || (shape->hasMedia() && !webPageOf(shape->media()).isEmpty()))
        return ShapeKind::WebPage;
    // Any medium that is not one of the two video types counts as audio.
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
    if (shape->isOleObjectShape())
        return ShapeKind::File;
    if (shape->isControlShape())
        return ShapeKind::Control;
    if (shape->isPicture() || empty == PlaceholderPicture)
        return ShapeKind::Picture;
    // Also reached by plain shapes without line or fill that take no text.
    return empty == PlaceholderMedia ? ShapeKind::Video : ShapeKind::Other;
}

QString shapeKindName(ShapeKind kind)
{
    // Indexed by the value of the kind, so the order must be that of the enum: Table is 11 and
    // finds "Tables". Count has no name and must not be passed.
    constexpr const char *names[] = { QT_TRANSLATE_NOOP("ShapeKind", "Shapes"), QT_TRANSLATE_NOOP("ShapeKind", "Pictures"),
        QT_TRANSLATE_NOOP("ShapeKind", "Text Boxes"), QT_TRANSLATE_NOOP("ShapeKind", "Charts"), QT_TRANSLATE_NOOP("ShapeKind", "Audio"),
        QT_TRANSLATE_NOOP("ShapeKind", "Video"), QT_TRANSLATE_NOOP("ShapeKind", "Inks"), QT_TRANSLATE_NOOP("ShapeKind", "Formulas"),
        QT_TRANSLATE_NOOP("ShapeKind", "Controls"), QT_TRANSLATE_NOOP("ShapeKind", "Groups"), QT_TRANSLATE_NOOP("ShapeKind", "File Links"),
        QT_TRANSLATE_NOOP("ShapeKind", "Tables"), QT_TRANSLATE_NOOP("ShapeKind", "Diagrams"),
        QT_TRANSLATE_NOOP("ShapeKind", "Web Pages"), QT_TRANSLATE_NOOP("ShapeKind", "Others") };
    // Checks the number of names only; two swapped names would still compile.
    static_assert(std::size(names) == size_t(ShapeKind::Count), "each kind has a name");
    return QCoreApplication::translate("ShapeKind", names[int(kind)]);
}
