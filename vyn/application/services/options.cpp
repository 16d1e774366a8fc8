/*
 * Carries out the option calls of scripts. Plain options go through a few typed helpers straight
 * to the program's settings, so nothing is cached here. Others do more than store a value: they
 * redraw or rearrange windows, switch off a rival pane, or pass the call to the recent files list,
 * the user information or the locale. Getters refuse a null result, and some setters correct or
 * refuse values before storing them.
 */
#include "vyn/application/services/options.h"

#include "core/base/files.h"
#include "core/runtime/locale.h"
#include "core/runtime/services.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/collections/recent_files.h"
#include "vyn/application/windows/document_windows.h"

using zbase::tv_stdptr;

KVOptions::KVOptions(KVApplication *application)
    : m_owner(application)
{
}

IKSettings *KVOptions::settings() const
{
    return m_owner->settings();
}

static bool isTrue(BOOL value)
{
    return value != 0 && value != -2;
}

// A stored number above 0 reads as -1; zero and negative numbers read as 0.
HRESULT KVOptions::getFlag(Setting::Id id, BOOL *result) const
{
    if (!result)
        return E_INVALIDARG;
    *result = settings()->number(id) > 0 ? -1 : 0;
    return S_OK;
}

HRESULT KVOptions::putFlag(Setting::Id id, BOOL value)
{
    return settings()->SetValue(id, isTrue(value));
}

// Stricter than putFlag: a script that passes 1 switches a normal flag on but this kind off.
HRESULT KVOptions::putStrictFlag(Setting::Id id, BOOL value)
{
    return settings()->SetValue(id, value == -1);
}

HRESULT KVOptions::getNumber(Setting::Id id, int32_t *result) const
{
    if (!result)
        return E_INVALIDARG;
    *result = settings()->number(id);
    return S_OK;
}

HRESULT KVOptions::putNumber(Setting::Id id, int32_t value)
{
    return settings()->SetValue(id, value);
}

HRESULT KVOptions::getText(Setting::Id id, BSTR *result) const
{
    if (!result)
        return E_INVALIDARG;
    *result = bstrFrom(settings()->text(id));
    return S_OK;
}

HRESULT KVOptions::putText(Setting::Id id, BSTR value)
{
    return settings()->setText(id, bstrToQString(value));
}

// ---- Task panes beside a new slide ----

HRESULT KVOptions::putPaneFlag(Setting::Id id, Setting::Id rival, BOOL value)
{
    // S_FALSE tells the caller that nothing changed; the rival is left alone too.
    if (isTrue(value) == (settings()->number(id) > 0))
        return S_FALSE;
    settings()->SetValue(id, isTrue(value));
    // Only switching on touches the rival, so both panes may be off at once but setting one here
    // never leaves it on together with the other.
    if (isTrue(value))
        settings()->SetValue(rival, 0);
    return S_OK;
}

HRESULT KVOptions::get_ShowLayoutTaskpaneWhenInsertSlide(BOOL *result)
{
    return getFlag(Setting::ShowLayoutTaskpaneWhenInsertSlide, result);
}

HRESULT KVOptions::put_ShowLayoutTaskpaneWhenInsertSlide(BOOL value)
{
    return putPaneFlag(
        Setting::ShowLayoutTaskpaneWhenInsertSlide, Setting::ShowOnlineTemplateTaskPaneWhenInsertSlide, value);
}

HRESULT KVOptions::get_ShowOnlineTemplateTaskPaneWhenInsertSlide(BOOL *result)
{
    return getFlag(Setting::ShowOnlineTemplateTaskPaneWhenInsertSlide, result);
}

HRESULT KVOptions::put_ShowOnlineTemplateTaskPaneWhenInsertSlide(BOOL value)
{
    return putPaneFlag(
        Setting::ShowOnlineTemplateTaskPaneWhenInsertSlide, Setting::ShowLayoutTaskpaneWhenInsertSlide, value);
}

// ---- Rulers ----

HRESULT KVOptions::get_ShowRuler(BOOL *result)
{
    return getFlag(Setting::ShowRuler, result);
}

HRESULT KVOptions::put_ShowRuler(BOOL value)
{
    const HRESULT hr = putFlag(Setting::ShowRuler, value);
    // Tells the presentations of the change, after the setting is written so that they can read
    // the new value.
    m_owner->firePresentationsChanged();
    return hr;
}

HRESULT KVOptions::get_ShowRulerVertical(BOOL *result)
{
    return getFlag(Setting::ShowRulerVertical, result);
}

HRESULT KVOptions::put_ShowRulerVertical(BOOL value)
{
    const HRESULT hr = putFlag(Setting::ShowRulerVertical, value);
    m_owner->firePresentationsChanged();
    return hr;
}

// ---- Kept elsewhere ----

HRESULT KVOptions::get_RecentFilesMaximum(int32_t *result)
{
    return m_owner->recentFiles()->get_Maximum(result);
}

HRESULT KVOptions::put_RecentFilesMaximum(int32_t value)
{
    return m_owner->recentFiles()->put_Maximum(value);
}

// Serves both the name and the initials: the caller passes which getter of the user information to
// run. Fails with E_FAIL when that information cannot be had.
static HRESULT readUser(HRESULT (IKUserInformation::*read)(BSTR *), BSTR *result)
{
    tv_stdptr<IKUserInformation> user;
    if (!result)
        return E_INVALIDARG;
    return SUCCEEDED(_zav_GetUserInformation(user.put())) ? (user.get()->*read)(result) : E_FAIL;
}

/// An empty name would leave documents without an author, so it changes nothing.
static HRESULT writeUser(HRESULT (IKUserInformation::*write)(const WCHAR *), BSTR value)
{
    tv_stdptr<IKUserInformation> user;
    // A null BSTR has length 0 as well, so it also counts as empty and returns S_OK without a
    // write.
    if (!SysStringLen(value))
        return S_OK;
    return SUCCEEDED(_zav_GetUserInformation(user.put())) ? (user.get()->*write)(value) : E_FAIL;
}

HRESULT KVOptions::get_UserName(BSTR *result)
{
    return readUser(&IKUserInformation::GetUserName, result);
}

HRESULT KVOptions::put_UserName(BSTR value)
{
    return writeUser(&IKUserInformation::SetUserName, value);
}

HRESULT KVOptions::get_UserDetail(BSTR *result)
{
    return readUser(&IKUserInformation::GetUserInitials, result);
}

HRESULT KVOptions::put_UserDetail(BSTR value)
{
    return writeUser(&IKUserInformation::SetUserInitials, value);
}

HRESULT KVOptions::get_MeasurementUnit(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = zrt::locale::measurementUnit();
    return S_OK;
}

HRESULT KVOptions::put_MeasurementUnit(int32_t value)
{
    // The unit is changed for the running program first and then stored. The getter reads the
    // running value, not the setting.
    zrt::locale::setMeasurementUnit(value);
    return putNumber(Setting::MeasurementUnit, value);
}

// ---- Backups ----

HRESULT KVOptions::get_GenBackupFile(BOOL *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = -1;
    return S_OK;
}

HRESULT KVOptions::put_GenBackupFile(BOOL value)
{
    return putFlag(Setting::GenBackupFile, value);
}

// The setting is stored the other way round: a number other than 0 means timed backups are on,
// which scripts read here as 0.
HRESULT KVOptions::get_AutoSave(BOOL *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = settings()->number(Setting::AutoSave) ? 0 : -1;
    return S_OK;
}

HRESULT KVOptions::put_AutoSave(BOOL value)
{
    // Only -1 stores 0 and so stops timed backups; any other value stores 1 and starts them.
    return settings()->SetValue(Setting::AutoSave, value != -1);
}

HRESULT KVOptions::get_AutoSaveTimeCycle(int32_t *result)
{
    const HRESULT hr = getNumber(Setting::AutoSaveTimeCycle, result);
    // The minutes are filled in either way; S_FALSE adds that they are not in use at present.
    return hr == S_OK && !settings()->number(Setting::AutoSave) ? S_FALSE : hr;
}

HRESULT KVOptions::put_AutoSaveTimeCycle(int32_t value)
{
    // Negative times are stored as 0.
    return putNumber(Setting::AutoSaveTimeCycle, qMax(0, value));
}

HRESULT KVOptions::get_AutoRecoverFilePath(BSTR *result)
{
    return getText(Setting::AutoRecoverFilePath, result);
}

HRESULT KVOptions::put_AutoRecoverFilePath(BSTR value)
{
    // The folder must be writable at this moment, or the old path stays in force.
    if (!SysStringLen(value) || !_XIsWritableDir(value))
        return E_INVALIDARG;
    return putText(Setting::AutoRecoverFilePath, value);
}

HRESULT KVOptions::get_BackupKeepCacheDays(int32_t *result)
{
    return getNumber(Setting::BackupKeepCacheDays, result);
}

HRESULT KVOptions::put_BackupKeepCacheDays(int32_t value)
{
    constexpr int OneMonth = 30, ThreeMonths = 90;
    // Only two periods are possible: 30 stays 30, while anything else, such as 7 or 60, becomes
    // 90.
    return putNumber(Setting::BackupKeepCacheDays, value == OneMonth ? OneMonth : ThreeMonths);
}

HRESULT KVOptions::get_ShowWindowInTaskbar(BOOL *result)
{
    return getFlag(Setting::ShowWindowInTaskbar, result);
}

HRESULT KVOptions::put_ShowWindowInTaskbar(BOOL value)
{
    BOOL before = 0;
    getFlag(Setting::ShowWindowInTaskbar, &before);
    putFlag(Setting::ShowWindowInTaskbar, value);
    // Windows are rearranged only on a real change. The old value is -1 or 0 and the new one may
    // be any number, so both are compared as truth values.
    if ((before != 0) != isTrue(value))
        m_owner->spreadWindows();
    // The taskbar notice goes out even if nothing changed, and its outcome decides what the caller
    // gets.
    zavNotify notify(NotifyTaskBar, m_owner);
    return m_owner->FireCoreNotify(&notify) ? S_OK : E_FAIL;
}
