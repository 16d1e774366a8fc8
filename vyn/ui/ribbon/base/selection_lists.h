#pragma once
// Menus that are usable as long as there is something to use them on.
#include "core/app/command/legacy_command.h"

/// Usable when its first entry is.
class KxVynFirstEntryListCommand : public KxListCommand {
public:
    using KxListCommand::KxListCommand;
    void update() override;
};
class KxVynAlignFontCommand : public KxVynFirstEntryListCommand {
public:
    using KxVynFirstEntryListCommand::KxVynFirstEntryListCommand;
};
class KxVynLineSpacingCommand : public KxVynFirstEntryListCommand {
public:
    using KxVynFirstEntryListCommand::KxVynFirstEntryListCommand;
};
class KxVynBaseLineAlignCommand : public KxVynFirstEntryListCommand {
public:
    using KxVynFirstEntryListCommand::KxVynFirstEntryListCommand;
};
class KxVynFillEffectCommand : public KxVynFirstEntryListCommand {
public:
    using KxVynFirstEntryListCommand::KxVynFirstEntryListCommand;
    void update() override;
};

/// Usable in documents that may be changed.
class KxArrangeCommand : public KListCommand {
public:
    using KListCommand::KListCommand;
    void update() override;
};

class KxMediaCommand : public KListCommand {
public:
    using KListCommand::KListCommand;
    void update() override;
};
