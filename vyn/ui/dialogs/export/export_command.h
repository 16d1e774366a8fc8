#pragma once
#include "core/app/command/command.h"

/// Makes other files of the slides: on while there are some and their reader may do so.
class KxVynExportCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override;
};
