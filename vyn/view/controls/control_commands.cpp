#include "vyn/view/controls/control_commands.h"

#include "core/edit/shape_commands.h"
#include "core/layer/command_ids.h"

HRESULT registerSlideControlCommands(ICommandDispatcher *dispatcher)
{
    if (!dispatcher)
        return E_INVALIDARG;
    for (const ShapeCommand &command : drawingCommands())
        dispatcher->RegisteCommand(command.id, command.handler);
    return S_OK;
}

HRESULT registerShapeTreeCommands(ICommandDispatcher *dispatcher)
{
    if (!dispatcher)
        return E_INVALIDARG;
    for (const ShapeCommand &command : shapeCommands())
        dispatcher->RegisteCommand(command.id, command.handler);
    return S_OK;
}

void registerFactoryShapeTreeCommands(ICommandDispatcher *dispatcher)
{
    if (!dispatcher)
        return;
    for (const ShapeCommand &command : shapeCommands()) {
        if (!command.isForEditing)
            dispatcher->RegisteCommand(command.id, command.handler);
    }
    for (const CommandId direction : { CmdL2RTextDirection, CmdR2LTextDirection })
        dispatcher->RegisteCommand(direction, getCmdTextDirectionHorizontal());
}
