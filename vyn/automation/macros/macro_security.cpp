/*
 * Keeps two integer settings about macros, each in a place that other macro engines read as well
 * and in one of the program's own. Reading asks the shared place first and turns to the own one
 * when that query fails, so a value set by another engine wins. Writing fills both, which keeps
 * them in agreement for whoever reads next.
 */
#include "vyn/automation/macros/macro_security.h"

#include "core/runtime/settings.h"

namespace {

/// Other macro engines look for the same answers in a place that depends on the version they are compatible with.
int compatibleRoot()
{
    enum Type { Usual = 3, Version14 = 4 };
    // Looked up once per run: a type that changes meanwhile counts from the next start.
    static const int type = _zav_RegQueryValueI(RootCommon, u"", u"compatible_type", Usual);
    return RootMacroSecurity + (type == Usual || type == Version14 ? 2 : 1); // else version 12
}
constexpr const WCHAR *kCompatible = u"Security", *kOwn = u"Application Settings";

int read(const WCHAR *compatibleName, const WCHAR *ownName, int standard)
{
    HRESULT hr = S_OK;
    const int value = _zav_RegQueryValueI(compatibleRoot(), kCompatible, compatibleName, standard, &hr);
    return SUCCEEDED(hr) ? value : _zav_RegQueryValueI(RootVyn, kOwn, ownName, standard, nullptr);
}

void write(const WCHAR *compatibleName, const WCHAR *ownName, int value)
{
    _zav_RegSetValueI(compatibleRoot(), kCompatible, compatibleName, value);
    _zav_RegSetValueI(RootVyn, kOwn, ownName, value);
}

}

int macroSecurityLevel()
{
    return read(u"VBAWarnings", u"VbaSecurityLevel", AskAboutMacros);
}

void setMacroSecurityLevel(int level)
{
    write(u"VBAWarnings", u"VbaSecurityLevel", level);
}

bool macroProjectTrust()
{
    return read(u"AccessVBOM", u"VbaVBProjectTrustCheck", 0) != 0;
}

void setMacroProjectTrust(bool trusted)
{
    write(u"AccessVBOM", u"VbaVBProjectTrustCheck", trusted);
}
