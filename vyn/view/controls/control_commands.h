#pragma once
// Which handler runs the commands of a slide and of its shapes.
#include "core/layer/command.h"

/// What can be drawn on a slide. E_INVALIDARG without a dispatcher.
HRESULT registerSlideControlCommands(ICommandDispatcher *dispatcher);
/// What can be done with shapes, in panes in which they are edited.
HRESULT registerShapeTreeCommands(ICommandDispatcher *dispatcher);
/// The same for panes that only show the slide.
void registerFactoryShapeTreeCommands(ICommandDispatcher *dispatcher);
