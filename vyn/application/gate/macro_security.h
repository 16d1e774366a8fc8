#pragma once

/// What happens with macros of presentations and add-ins.
enum MacroSecurityLevel { RunAllMacros = 1, AskAboutMacros = 2, RunSignedMacros = 3, RunNoMacros = 4 };

/// Nothing is signed here, so "signed" refuses, too.
int macroSecurityLevel();
void setMacroSecurityLevel(int level);
/// None of them where this is false, whoever allowed it.
bool mayMacrosRun();
/// By administrators, for everybody.
bool isMacroSecurityFixed();
bool isMacroProjectTrustFixed();
/// Whether macros may change macros.
bool macroProjectTrust();
void setMacroProjectTrust(bool trusted);
