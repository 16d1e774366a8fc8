/*
 * Declares the options object that scripts use, mostly by macros that turn one line into a getter
 * and setter pair. Options that simply mirror a setting get their bodies here and pass through the
 * typed helpers at the end of the class. Options with side effects or rules are only declared, and
 * their bodies stand in the source file. No values are kept in the object, so several such objects
 * for one application agree with each other.
 */
#pragma once
#include "core/base/core_object.h"
#include "vyn/api/interfaces/options.h"
#include "vyn/api/interfaces/settings.h"

class KVApplication;

/// The program's settings as scripts read and write them. Truth values are -1 and 0; setters take 0 and -2 as false.
class KVOptions : public KCoreObject<vynoldapi::Options> {
    Z_MAP_BEGIN(KVOptions)
    Z_ITEM(vynoldapi::Options)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    explicit KVOptions(KVApplication *application);

// Declares the pair without bodies, for options that need more than a read or write of one
// setting. Each use needs both functions written out in the source file.
#define PROPERTY(Type, name)                                                                                           \
    HRESULT get_##name(Type *result) override;                                                                         \
    HRESULT put_##name(Type value) override;
// Writes both bodies. The name serves twice, as part of the function names and as the member of
// Setting, so it must be spelled the same in the interface and in the settings.
// FLAG(TabIndentKey), for example, gives get_TabIndentKey, which calls
// getFlag(Setting::TabIndentKey, result).
#define SETTING(Type, name, get, put)                                                                                  \
    HRESULT get_##name(Type *result) override                                                                          \
    {                                                                                                                  \
        return get(Setting::name, result);                                                                             \
    }                                                                                                                  \
    HRESULT put_##name(Type value) override                                                                            \
    {                                                                                                                  \
        return put(Setting::name, value);                                                                              \
    }
// Takes any value but 0 and -2 as true.
#define FLAG(name) SETTING(BOOL, name, getFlag, putFlag)
// Reads like FLAG but writes through putStrictFlag, so a value of 1 is stored as false.
#define STRICT_FLAG(name) SETTING(BOOL, name, getFlag, putStrictFlag)
// Numbers pass through unchecked; an option that needs a limit has to use PROPERTY and its own
// setter.
#define NUMBER(name) SETTING(int32_t, name, getNumber, putNumber)
#define TEXT(name) SETTING(BSTR, name, getText, putText)
    NUMBER(ShowStartUpTaskPane)
    FLAG(ShowStatusBar)
    FLAG(ShowSelectionMiniToolBar)
    FLAG(ShowRightClickMiniToolBar)
    PROPERTY(BOOL, ShowLayoutTaskpaneWhenInsertSlide)
    PROPERTY(BOOL, ShowRulerVertical)
    FLAG(SlideShowRightClickMemu)
    FLAG(SlideShowPopupToolbar)
    FLAG(SlideShowBlackSlideEnd)
    FLAG(SlideShowToolBar)
    FLAG(RecentlyUsedFileCountEnable)
    PROPERTY(int32_t, RecentFilesMaximum)
    PROPERTY(BSTR, UserName)
    PROPERTY(BSTR, UserDetail) ///< the initials
    TEXT(DefaultFileLocation)
    NUMBER(SaveFilesAs)
    FLAG(PlayAutoPreview)
    PROPERTY(BOOL, ShowRuler)
    FLAG(AutoFitTitleText)
    FLAG(AutoFitBodyText)
    FLAG(TabIndentKey)
    PROPERTY(BOOL, GenBackupFile)
    FLAG(PictureAutoLayout)
    FLAG(MediaClipAutoLayout)
    FLAG(TableAutoLayout)
    FLAG(ChartAutoLayout)
    FLAG(OrgChartAutoLayout)
    PROPERTY(int32_t, AutoSaveTimeCycle) ///< minutes; S_FALSE while timed backups are off
    FLAG(SlideShowPromptToKeepAnnotation)
    FLAG(SplChkSuggestSpellingCorrections)
    FLAG(SplChkIgnoreUppercase)
    FLAG(SplChkIgnoreMixedDigits)
    PROPERTY(BOOL, ShowOnlineTemplateTaskPaneWhenInsertSlide)
    STRICT_FLAG(EnableBackUp)
    PROPERTY(BOOL, AutoSave) ///< true switches timed backups off: scripts know it so
    STRICT_FLAG(EnableIncBackup)
    PROPERTY(BSTR, AutoRecoverFilePath)
    PROPERTY(int32_t, BackupKeepCacheDays)
    STRICT_FLAG(SaveEmbedFontsRemind)
    PROPERTY(BOOL, ShowWindowInTaskbar)
    HRESULT get_PrintCompatibleMso(BOOL *result) override
    {
        // Written by hand because this option has only a getter here, while SETTING would add a
        // setter too.
        return getFlag(Setting::PrintCompatibleMso, result);
    }
    PROPERTY(int32_t, MeasurementUnit)
    TEXT(LastOpenFilePath)
    STRICT_FLAG(IsShowPicCompressDlg)
    TEXT(ReuseSlidesLastOpenFilePath)
    NUMBER(DocumentTabOptions)
    NUMBER(AutoFitDefault)
    NUMBER(RemineEmbedFont)
#undef TEXT
#undef NUMBER
#undef STRICT_FLAG
#undef FLAG
#undef SETTING
#undef PROPERTY

private:
    // Fetched from the application at each call and not kept.
    IKSettings *settings() const;
    // The getters return E_INVALIDARG for a null result and leave the settings alone.
    HRESULT getFlag(Setting::Id id, BOOL *result) const;
    HRESULT putFlag(Setting::Id id, BOOL value);
    /// Only -1 is true.
    HRESULT putStrictFlag(Setting::Id id, BOOL value);
    HRESULT getNumber(Setting::Id id, int32_t *result) const;
    HRESULT putNumber(Setting::Id id, int32_t value);
    // Hands out a newly made BSTR, which the caller has to free.
    HRESULT getText(Setting::Id id, BSTR *result) const;
    HRESULT putText(Setting::Id id, BSTR value);
    /// Two panes compete for the same place: switching one on switches the other off.
    HRESULT putPaneFlag(Setting::Id id, Setting::Id rival, BOOL value);

    // A plain pointer that holds no reference, so the application must outlive this object.
    KVApplication *const m_owner;
};
