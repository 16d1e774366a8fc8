/*
 * Names the hexadecimal numbers of the macro, macro security and add-ins dialogs.
 */
#pragma once

enum MacroDialog : int { MacrosDialog = 0x5083, MacroSecurityDialog = 0x5086, AddInsDialog = 0x8041 };
