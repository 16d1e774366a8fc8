#pragma once

/// What happens with macros of presentations and add-ins.
enum MacroSecurityLevel { RunAllMacros = 1, AskAboutMacros = 2, RunSignedMacros = 3, RunNoMacros = 4 };

/// Nothing is signed here, so "signed" refuses, too.
int macroSecurityLevel();
void setMacroSecurityLevel(int level);
/// By administrators, for everybody.
bool isMacroSecurityFixed();
bool isMacroProjectTrustFixed();
/// Whether macros may change macros.
bool macroProjectTrust();
void setMacroProjectTrust(bool trusted);
