#include "vyn/view/controls/control_commands.h"

#include "core/edit/shape_commands.h"

namespace {

// The states that a command has, as StateKind counts them.
enum States : uint32_t {
    T = 0x1,
    H = 0x2,
    S = 0x4,
    N = 0x8,
    V = 0x10,
    E = 0x20,
    C = 0x40,
    I = 0x80,
    X = 0x100,
    P = 0x200,
    L = 0x400,
    A = 0x800,
    Editing = 0x10000, ///< only in panes in which shapes are edited
};
constexpr struct {
    uint32_t state, kind;
} kKinds[] = {
    { T, StateCaption },
    { H, StateHint },
    { S, StateText },
    { N, StateNumber },
    { V, StateVisible },
    { E, StateEnabled },
    { C, StateChecked },
    { I, StateIndex },
    { X, StateValue },
    { P, StatePlain },
    { L, StateList },
    { A, StateArgument },
};

struct Command {
    const char *name;
    uint32_t id, states;
    ICommandHandle *(*handler)() = getCmdShapeSelection;
};

ICommandHandle *getCmdInsertPicture()
{
    static KCmdInsertPicture command;
    return &command;
}

// clang-format off
const Command kSlideCommands[] = {
    { "InsertPictureFromFile", 41100, E | C, getCmdInsertPicture },
    { "DynamicShape", 41145, E | A | X, getCmdCreateShape }, { "InsertLine", 41092, E | C, getCmdCreation },
    { "InsertArrow", 41093, E | C, getCmdCreation }, { "InsertRectangle", 41094, E | C, getCmdCreation },
    { "InsertOval", 41095, E | C, getCmdCreation }, { "InsertTextboxHorizontal", 41096, E | C, getCmdCreation },
    { "InsertTextboxVertical", 41097, E | C, getCmdCreation }, { "InsertSignature", 41278, E, getCmdCreation },
    { "InsertWordArt", 41080, E | C, getCmdInsertWordArt },
};

const Command kShapeCommands[] = {
    { "SelectObjects", 41024, E | C, getCmdSelectTool },
    { "CTB_ViewControlMenu", 41144, T | V | E, getCmdOleControlMenu },
    { "CTB_ControlItemList", 42043, L | E | I, getCmdOleControlMenu }, { "EqualHeight", 41010, E },
    { "EqualWidth", 41011, E }, { "EqualSize", 41012, E }, { "Group", 41000, E }, { "UnGroup", 41001, E },
    { "UniteShapes", 41256, E | V | Editing }, { "IntersectShapes", 41257, E | V | Editing },
    { "SubtractShapes", 41258, E | V | Editing }, { "FragmentShapes", 41259, E | V | Editing },
    { "HollowShapes", 41260, E | V | Editing }, { "BringToFront", 41002, E }, { "SendToBack", 41003, E },
    { "BringForward", 41004, E }, { "SendBackward", 41005, E }, { "NudgeUp", 41006, E }, { "NudgeDown", 41007, E },
    { "NudgeLeft", 41008, E }, { "NudgeRight", 41009, E }, { "DrawAlign", 41013, E | X },
    { "AlignDistributeHori", 41014, X | E }, { "AlignDistributeVert", 41015, X | E },
    { "AlighRelativeToPage", 41106, E | C, getCmdRelativeToPage },
    { "NormalAlignControl", 41276, E | C, getCmdNormalAlignControl },
    { "ReferenceObjectAlignControl", 41277, E | C, getCmdReferenceObjectAlignControl },
    { "AlignRelativeToSlide", 41107, E | C, getCmdRelativeToPage }, { "FreeRotate", 41016, E | C },
    { "RotateLeft", 41017, E }, { "RotateRight", 41018, E }, { "FlipHorizontal", 41019, E },
    { "FlipVertical", 41020, E }, { "EditPoints", 41021, E | C }, { "ChangeAutoShape", 41147, E | X },
    { "FillEffects", 41027, E | V }, { "PatternedLines", 41030, E },
    { "LineStylePalette", 41031, X | E | P }, { "MoreLines", 41032, E }, { "DashStylePalette", 41033, E | X },
    { "ArrowStylePalette", 41034, X | E }, { "MoreArrows", 41035, E }, { "NoShadow", 41036, E | C },
    { "ShadowPalette", 41037, X | E | P }, { "ShadowOnOff", 41038, C | E }, { "NudgeShadowUp", 41039, E },
    { "NudgeShadowDown", 41040, E }, { "NudgeShadowLeft", 41041, E }, { "NudgeShadowRight", 41042, E },
    { "SemitransparentShadow", 41045, E | C }, { "No3DStyle", 41046, C | E }, { "3DStylePalette", 41047, X | E },
    { "3DOnOff", 41048, E | C }, { "3DTiltDown", 41049, E }, { "3DTiltUp", 41050, E }, { "3DTiltLeft", 41051, E },
    { "3DTiltRight", 41052, E }, { "3DDepth", 41053, X | E }, { "3DDepthInfinity", 41054, C | E },
    { "3DDepthCustom", 41055, S | E }, { "3DDirectionPalette", 41056, E | X }, { "3DDirctionType", 41057, X | E },
    { "3DLightingPalette", 41058, E | X }, { "3DLightingType", 41059, X | E }, { "3DSurfaceType", 41060, X | E },
    { "WordArtGallery", 41082, E }, { "EditWordArtText", 41081, E }, { "FormatWordArt", 41083, E },
    { "WordArtShapePalette", 41084, E | X }, { "WordArtSameLetterHeights", 41085, E | C },
    { "WordArtVerticalText", 41086, E | C }, { "WordArtAlignment", 41087, X | E },
    { "AlighRelativeToPage", 41106, X | E }, { "AlignRelativeToSlide", 41107, X | E },
    { "NormalAlignControl", 41276, X | E }, { "ReferenceObjectAlignControl", 41277, X | E },
    { "WordArtCharacterSpacing", 41088, X | E }, { "WordArtCharacterSpacingCustom", 41089, S | E },
    { "EditText", 41101, E | V }, { "AddText", 41102, E | V }, { "ConnectorType", 41071, X | E },
    { "FormatPainter", 42028, E | C | Editing }, { "Formatting", 41207, E | V },
    { "EditObjectVerbList", 41206, L | E | I | Editing, getCmdEditOleObject },
    { "ConvertObject", 41229, E | V | Editing, getCmdConvertOleObject },
    { "ObjectLinks", 41230, E | V | Editing, getCmdOleObjectLinks }, { "DeleteObject", 41231, E | Editing },
    { "PictureColor", 41116, E | X }, { "PictureMoreContrast", 41117, E }, { "PictureLessContrast", 41118, E },
    { "PictureMoreBrightness", 41119, E }, { "PictureLessBrightness", 41120, E }, { "PictureCrop", 41121, E | C },
    { "PictureScaleCrop", 41210, E }, { "PictureShapeCrop", 41211, A | E }, { "CompressPictures", 41124, E },
    { "PictureSetTransparentColor", 41122, E }, { "ResetPicture", 41123, E },
    { "ResetPictureAndSize", 41228, E | Editing }, { "ResetSize", 41232, E | Editing },
    { "ChangePicture", 41148, V | E, getCmdChangePicture }, { "FillPicture", 41275, V | E, getCmdFillPicture },
    { "PictureResetCrop", 41261, E }, { "PictureSetTransparency", 41262, E }, { "ExitRotate", 41079, E },
    { "ShapeHeight", 41226, E | X | Editing }, { "ShapeWidth", 41227, E | X | Editing },
    { "OrgChartInsertShape", 41164, E, getCmdEditOrgChart },
    { "OrgChartInsertSubordinate", 41165, E, getCmdEditOrgChart },
    { "OrgChartInsertCoworker", 41166, E, getCmdEditOrgChart },
    { "OrgChartInsertAssistant", 41167, E, getCmdEditOrgChart },
    { "OrgChartLayoutSubMemu", 41168, E, getCmdEditOrgChart },
    { "OrgChartStandard", 41169, E | C, getCmdEditOrgChart },
    { "OrgChartBothHanging", 41170, E | C, getCmdEditOrgChart },
    { "OrgChartLeftHanging", 41171, E | C, getCmdEditOrgChart },
    { "OrgChartRightHanging", 41172, E | C, getCmdEditOrgChart },
    { "OrgChartAutoLayout", 41173, V | E | C, getCmdEditOrgChart },
    { "OrgChartResetLayout", 41205, E, getCmdEditOrgChart }, { "OrgChartReset", 41204, E, getCmdEditOrgChart },
    { "OrgChartSelectSubMenu", 41174, E, getCmdEditOrgChart }, { "OrgChartSelectAll", 41203, E, getCmdEditOrgChart },
    { "OrgChartSelectLevel", 41175, E, getCmdEditOrgChart }, { "OrgChartSelectBranch", 41176, E, getCmdEditOrgChart },
    { "OrgChartSelectAssistants", 41177, E, getCmdEditOrgChart },
    { "OrgChartSelectLines", 41178, E, getCmdEditOrgChart }, { "OrgChartFitText", 41179, E, getCmdEditOrgChart },
    { "OrgChartAutoFormat", 41180, E, getCmdEditOrgChart }, { "DiagramInsertShape", 41181, E | N, getCmdEditDiagram },
    { "DiagramMoveShapeBackward", 41182, E | N, getCmdEditDiagram },
    { "DiagramMoveShapeForward", 41183, E | N, getCmdEditDiagram }, { "DiagramReverse", 41184, E, getCmdEditDiagram },
    { "DiagramAutoLayout", 41185, V | E, getCmdEditDiagram }, { "DiagramAutoFormat", 41186, E, getCmdEditDiagram },
    { "DiagramChangeToSubMenu", 41187, E, getCmdEditDiagram },
    { "DiagramChangeToCycle", 41188, E, getCmdEditDiagram }, { "DiagramChangeToRadial", 41189, E, getCmdEditDiagram },
    { "DiagramChangeToPyramid", 41190, E, getCmdEditDiagram }, { "DiagramChangeToVenn", 41191, E, getCmdEditDiagram },
    { "DiagramChangeToTarget", 41192, E, getCmdEditDiagram }, { "OrgChartEditText", 41193, E, getCmdEditOrgChart },
    { "OrgChartDeleteShape", 41194, E, getCmdEditOrgChart },
    { "OrgChartUseAutoFormat", 41195, E, getCmdEditOrgChart },
    { "OrgChartFormatAutoShape", 41196, E, getCmdEditOrgChart }, { "DiagramEditText", 41197, E, getCmdEditDiagram },
    { "DiagramDeleteShape", 41198, E, getCmdEditDiagram }, { "DiagramUseAutoFormat", 41199, E, getCmdEditDiagram },
    { "DiagramFormatAutoShape", 41200, E, getCmdEditDiagram },
};
// clang-format on

void add(ICommandDispatcher *dispatcher, const Command &command)
{
    constexpr uint32_t Align = 41013;
    for (const auto &kind : kKinds) {
        if (command.states & kind.state)
            dispatcher->RegisteCommand(
                command.id, kind.kind, command.handler(), command.id == Align && kind.kind == StateValue ? -1 : 0);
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
        if (!(command.states & Editing))
            add(dispatcher, command);
    }
    for (const uint32_t direction : { 44036u, 44037u }) // L2RTextDirection, R2LTextDirection
        add(dispatcher, { "", direction, V | E | C, getCmdTextDirectionHorizontal });
}
