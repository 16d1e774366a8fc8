#pragma once
// The drawing commands of ribbon, menus and keys. One static handler for each family; programs register them.
#include "core/layer/command.h"

namespace drawing {
class ShapeTreeControl;
}
struct IKShapeRange;

/// The drawing in which the command runs: the innermost one on the active chain. Null when there is none.
drawing::ShapeTreeControl *activeShapeTreeControl(ICommandHandle *handler);

ICommandHandle *getCmdCreateShape();
ICommandHandle *getCmdCreation();
ICommandHandle *getCmdInsertWordArt();
ICommandHandle *getCmdInsertObject();
ICommandHandle *getCmdSelectTool();
ICommandHandle *getCmdOleControlMenu();
ICommandHandle *getCmdShapeSelection();
ICommandHandle *getCmdRelativeToPage();
ICommandHandle *getCmdNormalAlignControl();
ICommandHandle *getCmdReferenceObjectAlignControl();
ICommandHandle *getCmdEditOleObject();
ICommandHandle *getCmdConvertOleObject();
ICommandHandle *getCmdOleObjectLinks();
ICommandHandle *getCmdChangePicture();
ICommandHandle *getCmdFillPicture();
ICommandHandle *getCmdEditOrgChart();
ICommandHandle *getCmdEditDiagram();
ICommandHandle *getCmdTextDirectionHorizontal();

/// Bases of the program's own commands.
class KCmdInsertPicture : public KCommandPresentation { };
class KCmdUpdateLink : public KCommandPresentation { };
class KCmdInsertOrgSmartArt : public KCommandPresentation { };
class KCmdControlCreation : public KCommandPresentation { };

/// Asks for picture files and puts them on the drawing; the new shapes come out as a range.
HRESULT _DgCmdInsertPicture(IDataPump *arguments, IUnknown *target, IKShapeRange **out);
