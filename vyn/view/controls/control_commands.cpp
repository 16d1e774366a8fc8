#include "vyn/view/controls/control_commands.h"

#include "core/edit/shape_commands.h"
#include "core/layer/command_ids.h"

namespace {

// What a handler answers beside the states that the list of commands names.
enum More : uint32_t {
    HasText = 0x1,
    HasNumber = 0x2,
    HasIndex = 0x4,
    HasValue = 0x8,
    HasPlain = 0x10,
    HasList = 0x20,
    HasArgument = 0x40,
    Editing = 0x10000, ///< only in panes in which shapes are edited
};

struct Command {
    CommandId id;
    ICommandHandle *(*handler)() = getCmdShapeSelection;
    uint32_t more = 0;
};

ICommandHandle *getCmdInsertPicture()
{
    static KCmdInsertPicture command;
    return &command;
}

// clang-format off
const Command kSlideCommands[] = {
    { CmdInsertPictureFromFile, getCmdInsertPicture }, { CmdDynamicShape, getCmdCreateShape, HasArgument },
    { CmdInsertLine, getCmdCreation }, { CmdInsertArrow, getCmdCreation }, { CmdInsertRectangle, getCmdCreation },
    { CmdInsertOval, getCmdCreation }, { CmdInsertTextboxHorizontal, getCmdCreation },
    { CmdInsertTextboxVertical, getCmdCreation },
    { CmdInsertWordArt, getCmdInsertWordArt },
};

const Command kShapeCommands[] = {
    { CmdSelectObjects, getCmdSelectTool }, { CmdCTB_ViewControlMenu, getCmdOleControlMenu },
    { CmdCTB_ControlItemList, getCmdOleControlMenu, HasList | HasIndex }, { CmdEqualHeight }, { CmdEqualWidth },
    { CmdEqualSize }, { CmdGroup }, { CmdUnGroup }, { CmdUniteShapes, getCmdShapeSelection, Editing },
    { CmdIntersectShapes, getCmdShapeSelection, Editing }, { CmdSubtractShapes, getCmdShapeSelection, Editing },
    { CmdFragmentShapes, getCmdShapeSelection, Editing }, { CmdHollowShapes, getCmdShapeSelection, Editing },
    { CmdBringToFront }, { CmdSendToBack }, { CmdBringForward }, { CmdSendBackward }, { CmdNudgeUp }, { CmdNudgeDown },
    { CmdNudgeLeft }, { CmdNudgeRight }, { CmdDrawAlign }, { CmdAlignDistributeHori, getCmdShapeSelection, HasValue },
    { CmdAlignDistributeVert, getCmdShapeSelection, HasValue },
    { CmdAlighRelativeToPage, getCmdShapeSelection, HasValue },
    { CmdNormalAlignControl, getCmdShapeSelection, HasValue },
    { CmdReferenceObjectAlignControl, getCmdShapeSelection, HasValue },
    { CmdAlignRelativeToSlide, getCmdShapeSelection, HasValue }, { CmdFreeRotate }, { CmdRotateLeft },
    { CmdRotateRight }, { CmdFlipHorizontal }, { CmdFlipVertical }, { CmdEditPoints }, { CmdChangeAutoShape },
    { CmdEditText }, { CmdAddText }, { CmdConnectorType }, { CmdFormatPainter, getCmdShapeSelection, Editing },
    { CmdFormatting },
    { CmdDeleteObject, getCmdShapeSelection, Editing }, { CmdPictureColor }, { CmdPictureMoreContrast },
    { CmdPictureLessContrast }, { CmdPictureMoreBrightness }, { CmdPictureLessBrightness }, { CmdPictureCrop },
    { CmdPictureScaleCrop }, { CmdPictureShapeCrop, getCmdShapeSelection, HasArgument }, { CmdCompressPictures },
    { CmdPictureSetTransparentColor }, { CmdResetPicture }, { CmdResetPictureAndSize, getCmdShapeSelection, Editing },
    { CmdResetSize, getCmdShapeSelection, Editing }, { CmdChangePicture, getCmdChangePicture },
    { CmdFillPicture, getCmdFillPicture }, { CmdPictureResetCrop }, { CmdPictureSetTransparency }, { CmdExitRotate },
    { CmdShapeHeight, getCmdShapeSelection, HasValue | Editing },
    { CmdShapeWidth, getCmdShapeSelection, HasValue | Editing }, { CmdOrgChartInsertShape, getCmdEditOrgChart },
    { CmdOrgChartInsertSubordinate, getCmdEditOrgChart }, { CmdOrgChartInsertCoworker, getCmdEditOrgChart },
    { CmdOrgChartInsertAssistant, getCmdEditOrgChart }, { CmdOrgChartLayoutSubMemu, getCmdEditOrgChart },
    { CmdOrgChartStandard, getCmdEditOrgChart }, { CmdOrgChartBothHanging, getCmdEditOrgChart },
    { CmdOrgChartLeftHanging, getCmdEditOrgChart }, { CmdOrgChartRightHanging, getCmdEditOrgChart },
    { CmdOrgChartAutoLayout, getCmdEditOrgChart }, { CmdOrgChartResetLayout, getCmdEditOrgChart },
    { CmdOrgChartReset, getCmdEditOrgChart }, { CmdOrgChartSelectSubMenu, getCmdEditOrgChart },
    { CmdOrgChartSelectAll, getCmdEditOrgChart }, { CmdOrgChartSelectLevel, getCmdEditOrgChart },
    { CmdOrgChartSelectBranch, getCmdEditOrgChart }, { CmdOrgChartSelectAssistants, getCmdEditOrgChart },
    { CmdOrgChartSelectLines, getCmdEditOrgChart }, { CmdOrgChartFitText, getCmdEditOrgChart },
    { CmdOrgChartAutoFormat, getCmdEditOrgChart }, { CmdDiagramInsertShape, getCmdEditDiagram, HasNumber },
    { CmdDiagramMoveShapeBackward, getCmdEditDiagram, HasNumber },
    { CmdDiagramMoveShapeForward, getCmdEditDiagram, HasNumber }, { CmdDiagramReverse, getCmdEditDiagram },
    { CmdDiagramAutoLayout, getCmdEditDiagram }, { CmdDiagramAutoFormat, getCmdEditDiagram },
    { CmdDiagramChangeToSubMenu, getCmdEditDiagram }, { CmdDiagramChangeToCycle, getCmdEditDiagram },
    { CmdDiagramChangeToRadial, getCmdEditDiagram }, { CmdDiagramChangeToPyramid, getCmdEditDiagram },
    { CmdDiagramChangeToVenn, getCmdEditDiagram }, { CmdDiagramChangeToTarget, getCmdEditDiagram },
    { CmdOrgChartEditText, getCmdEditOrgChart }, { CmdOrgChartDeleteShape, getCmdEditOrgChart },
    { CmdOrgChartUseAutoFormat, getCmdEditOrgChart }, { CmdOrgChartFormatAutoShape, getCmdEditOrgChart },
    { CmdDiagramEditText, getCmdEditDiagram }, { CmdDiagramDeleteShape, getCmdEditDiagram },
    { CmdDiagramUseAutoFormat, getCmdEditDiagram }, { CmdDiagramFormatAutoShape, getCmdEditDiagram },
};
// clang-format on

void add(ICommandDispatcher *dispatcher, const Command &command)
{
    const uint32_t asks = commandInfo(command.id)->asks, more = command.more;
    const struct {
        bool known;
        uint32_t kind;
    } kinds[] = {
        { true, StateEnabled },
        { (asks & AskVisible) != 0, StateVisible },
        { (asks & AskChecked) != 0, StateChecked },
        { (asks & AskCaption) != 0, StateCaption },
        { asks & AskValue || more & HasValue, StateValue },
        { (more & HasText) != 0, StateText },
        { (more & HasNumber) != 0, StateNumber },
        { (more & HasIndex) != 0, StateIndex },
        { (more & HasPlain) != 0, StatePlain },
        { (more & HasList) != 0, StateList },
        { (more & HasArgument) != 0, StateArgument },
    };
    for (const auto &kind : kinds) {
        const bool isNone = command.id == CmdDrawAlign && kind.kind == StateValue;
        if (kind.known)
            dispatcher->RegisteCommand(command.id, kind.kind, command.handler(), isNone ? NoValue : 0);
    }
}

}

HRESULT registerSlideControlCommands(ICommandDispatcher *dispatcher)
{
    if (!dispatcher)
        return E_INVALIDARG;
    for (const Command &command : kSlideCommands)
        add(dispatcher, command);
    return S_OK;
}

HRESULT registerShapeTreeCommands(ICommandDispatcher *dispatcher)
{
    if (!dispatcher)
        return E_INVALIDARG;
    for (const Command &command : kShapeCommands)
        add(dispatcher, command);
    return S_OK;
}

void registerFactoryShapeTreeCommands(ICommandDispatcher *dispatcher)
{
    if (!dispatcher)
        return;
    for (const Command &command : kShapeCommands) {
        if (!(command.more & Editing))
            add(dispatcher, command);
    }
    for (const CommandId direction : { CmdL2RTextDirection, CmdR2LTextDirection })
        add(dispatcher, { direction, getCmdTextDirectionHorizontal });
}
