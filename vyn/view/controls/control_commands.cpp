/*
 * Enters drawing and shape commands in a dispatcher, each with its handler and once for each kind
 * of state.
 */
#include "vyn/view/controls/control_commands.h"

#include "core/edit/shape_commands.h"
#include "core/layer/command_ids.h"

// Makes eight entries for a command: five with 0, StateVisible with 1 and two with NoValue.
static void add(ICommandDispatcher *dispatcher, uint32_t id, ICommandHandle *handler)
{
    for (const uint32_t kind : { StateEnabled, StateChecked, StateCaption, StateText, StateList })
        dispatcher->RegisteCommand(id, kind, handler, 0);
    dispatcher->RegisteCommand(id, StateVisible, handler, 1);
    for (const uint32_t kind : { StateValue, StateIndex })
        dispatcher->RegisteCommand(id, kind, handler, NoValue);
}

HRESULT registerSlideControlCommands(ICommandDispatcher *dispatcher)
{
    if (!dispatcher)
        return E_INVALIDARG;
    for (const ShapeCommand &command : drawingCommands())
        add(dispatcher, command.id, command.handler);
    return S_OK;
}

HRESULT registerShapeTreeCommands(ICommandDispatcher *dispatcher)
{
    if (!dispatcher)
        return E_INVALIDARG;
    for (const ShapeCommand &command : shapeCommands())
        add(dispatcher, command.id, command.handler);
    return S_OK;
}

void registerFactoryShapeTreeCommands(ICommandDispatcher *dispatcher)
{
    // Leaves quietly, as there is no result that could carry the error.
    if (!dispatcher)
        return;
    for (const ShapeCommand &command : shapeCommands()) {
        // A command for editing gets no entry at all here, rather than a disabled one.
        if (!command.isForEditing)
            add(dispatcher, command.id, command.handler);
    }
    // Both directions share one handler and are added apart from shapeCommands.
    for (const CommandId direction : { CmdL2RTextDirection, CmdR2LTextDirection })
        add(dispatcher, direction, getCmdTextDirectionHorizontal());
}
