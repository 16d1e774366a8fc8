/*
 * Answers whether macros may run and whether they may change macros, from settings kept in two
 * places of the registry. Reading tries the compatible place first and falls back to the program's
 * own, unless administrators have fixed the own value, which then decides. Writing fills both
 * places, so that the fallback agrees with the first answer.
 */
#include "vyn/application/gate/macro_security.h"

#include "core/runtime/settings.h"
#include "vyn/application/application.h"

namespace {

/// Other macro engines look for the same answers in a place that depends on the version they are compatible with.
int macroSecurityRegistryRoot()
{
    return RootMacroSecurity + (KVApplication::getCompatibleVersion() == QLatin1String("14.0") ? 2 : 1); // else "12.0"
}
constexpr const WCHAR *kCompatible = u"Security", *kOwn = u"Application Settings";

/// What administrators decide stands under our own names.
bool isFixed(const WCHAR *ownName) { return _zav_RegIsFixed(RootVyn, kOwn, ownName); }

int read(const WCHAR *compatibleName, const WCHAR *ownName, int standard)
{
    // A fixed value starts out as a failure, so the compatible place is skipped and the own one
    // answers.
    HRESULT hr = isFixed(ownName) ? E_FAIL : S_OK;
    const int value = SUCCEEDED(hr) ? _zav_RegQueryValueI(macroSecurityRegistryRoot(), kCompatible, compatibleName, standard, &hr) : 0;
    return SUCCEEDED(hr) ? value : _zav_RegQueryValueI(RootVyn, kOwn, ownName, standard, nullptr);
}

void write(const WCHAR *compatibleName, const WCHAR *ownName, int value)
{
    _zav_RegSetValueI(macroSecurityRegistryRoot(), kCompatible, compatibleName, value);
    _zav_RegSetValueI(RootVyn, kOwn, ownName, value);
}

}

bool isMacroSecurityFixed() { return isFixed(u"VbaSecurityLevel"); }
bool isMacroProjectTrustFixed() { return isFixed(u"VbaVBProjectTrustCheck"); }

int macroSecurityLevel()
{
    return read(u"VBAWarnings", u"VbaSecurityLevel", AskAboutMacros);
}

bool mayMacrosRun()
{
    const int level = macroSecurityLevel();
    // Any other number refuses, also one outside the enum such as 0.
    return level == AskAboutMacros || level == RunAllMacros;
}

void setMacroSecurityLevel(int level)
{
    write(u"VBAWarnings", u"VbaSecurityLevel", level);
}

bool macroProjectTrust()
{
    constexpr int First = 4; // places higher: where others may have decided it
    HRESULT hr = S_OK;
    // For version 14.0 this root lies 2 + 4 = 6 places above RootMacroSecurity, otherwise 5. An
    // answer here goes before read(), unless the own value is fixed.
    const int value = _zav_RegQueryValueI(macroSecurityRegistryRoot() + First, kCompatible, u"AccessVBOM", 0, &hr);
    return (SUCCEEDED(hr) && !isMacroProjectTrustFixed() ? value : read(u"AccessVBOM", u"VbaVBProjectTrustCheck", 0)) != 0;
}

void setMacroProjectTrust(bool trusted)
{
    write(u"AccessVBOM", u"VbaVBProjectTrustCheck", trusted);
}
