#pragma once
// Rights that components which protect documents take from the commands of a presentation, and give back.
#include <QString>

#include <cstdint>

enum CommandRight : uint32_t {
    UsualRight = 1, ///< what leads out of the program: exports, servers, lists of files, backups
    ReadRight = 2, ///< without it people may only look
    ModifyRight = 4, ///< making other files of it
    PrintRight = 8,
    BackupRight = 0x10,
    ScreenGrabRight = 0x20,
};

/// What a component wants with an id such as "ZavEx_DSM_PrintRight_CmdList_Disable".
struct RightSwitch {
    explicit RightSwitch(const QString &id);

    uint32_t right = 0; ///< none for ids that nobody knows
    bool isGiven = false;
};

/// The rights without any of which a command or button of this name is off.
uint32_t rightsNeededBy(const QString &name);
