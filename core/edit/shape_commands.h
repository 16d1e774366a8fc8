#pragma once
// The drawing commands of ribbon, menus and keys. One static handler for each family; programs register them.
#include "core/layer/command.h"

#include <QRectF>

#include <vector>

namespace drawing {
class AbstractShape;
class Fill;
class ShapeTreeControl;

/// Where things can lie, in twips.
QRectF pageOf(ShapeTreeControl *control);
/// Of the picture, in twips: photos of many pixels would be as large as houses, and get no larger than most.
QSizeF naturalSize(const Fill &picture, const QSizeF &most);
}
struct IKShapeRange;

/// The drawing in which the command runs: the innermost one on the active chain. Null when there is none.
drawing::ShapeTreeControl *activeShapeTreeControl(ICommandHandle *handler);

/// Asked before somebody deletes the selected shapes; false keeps them. Set once by the program.
void setDeleteQuestion(bool (*mayDelete)());

/// The selected shapes, where they aren't locked, as one undo step.
HRESULT scaleSelected(drawing::ShapeTreeControl *control, double x, double y);
HRESULT turnSelected(drawing::ShapeTreeControl *control, double degrees);

/// Whether the user can write into the shape.
bool takesText(drawing::AbstractShape *shape);

/// What the gallery of shapes draws: a PresetShapeType, a line type with one or two arrow heads, or one of the others.
enum DrawnShape : int {
    DrawArrow = 0x10000,
    DrawDoubleArrow = 0x20000,
    DrawCurve = 0x40000,
    DrawFreeform,
    DrawScribble,
    DrawTextBox,
    DrawVerticalTextBox
};

/// A command, and who runs it.
struct ShapeCommand {
    uint32_t id;
    ICommandHandle *handler;
    bool isForEditing = false; ///< only in panes in which shapes are edited; others leave it to whoever is asked next
};
/// What can be done with the shapes of a drawing.
const std::vector<ShapeCommand> &shapeCommands();
/// What can be drawn or put on it.
const std::vector<ShapeCommand> &drawingCommands();

ICommandHandle *getCmdCreateShape();
ICommandHandle *getCmdCreation();
ICommandHandle *getCmdInsertWordArt();
ICommandHandle *getCmdSelectTool();
ICommandHandle *getCmdShapeSelection();
ICommandHandle *getCmdRelativeToPage();
ICommandHandle *getCmdNormalAlignControl();
ICommandHandle *getCmdReferenceObjectAlignControl();
ICommandHandle *getCmdChangePicture();
ICommandHandle *getCmdFillPicture();
ICommandHandle *getCmdTextDirectionHorizontal();

/// A warning.
void tellUser(IKApplication *application, const QString &text);

/// Base of the program's own command.
class KCmdInsertPicture : public KCommandPresentation {
public:
    static int s_bChecked; ///< while the user chooses
    HRESULT Get(ULONG id, void *in, IKApplication *application, ICommandItem *item) override;
    HRESULT Exec(
        const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments, IKApplication *application) override;
};

/// Puts pictures on the drawing at or below the target: the files that the arguments name ("FileNames", joined by ";"),
/// else those that the user chooses. The new shapes come out as a range; S_FALSE when the user chose none.
HRESULT _DgCmdInsertPicture(IDataPump *arguments, AbstractLayerControl *target, IKShapeRange **out);
