#pragma once
// What the user sets for the whole program. Ask the application for IKSettings.
#include "core/base/strings.h"
#include "core/base/unknown.h"

// Number, name (also in the file), flags, value at first. Numbers never change: scripts know them.
#define VYN_SETTINGS(Number, Text)                                                                                     \
    Number(1, ShowStartUpTaskPane, Kept, 0) Number(2, ShowLayoutTaskpaneWhenInsertSlide, Kept, 0) Number(              \
        3, ShowStatusBar, Kept, 1) Number(4, ShowRulerVertical, Kept, 1) Number(5, ShowRuler, Kept, 0) Number(6,       \
        ShowGridLine, Kept, 0) Number(7, ShowGuideLine, Kept, 0) Number(8, ObjectFollowGuideLine, Kept, 0) Number(9,   \
        SlideShowPromptToKeepAnnotation, Kept, 1) Number(10, SlideShowRightClickMemu, Kept, 1) Number(11,              \
        SlideShowPopupToolbar, Kept, 1) Number(12, SlideShowBlackSlideEnd, Kept, 1) Number(13,                         \
        RecentlyUsedFileCountEnable, Kept, 1) Text(14, UserDefaultTemplateFile, Kept) Number(15, SaveFilesAs, Kept,    \
        2) Text(16, DefaultFileLocation, Kept) Number(17, GenBackupFile, Kept, 1) Number(18, UseRecentlyUsedSetting,   \
        Kept, 1) Number(19, PdfRights, Kept, 0) Number(20, PlayAutoPreview, Kept, 1) Number(21, AutoFitTitleText,      \
        Kept, 1) Number(22, AutoFitBodyText, Kept, 1) Number(23, PictureAutoLayout, Kept, 0) Number(24,                \
        MediaClipAutoLayout, Kept, 1) Number(25, TableAutoLayout, Kept,                                                \
        1) Number(26, ChartAutoLayout, Kept, 1) Number(27, OrgChartAutoLayout, Kept, 1) Number(28,                     \
        VbaSecurityLevel, Silent, 2) Number(29, AutoSave, Kept | Silent, 0)                                            \
        Number(30, AutoSaveTimeCycle, Kept | Silent, 10) Number(31, ShowDeleteBkgndMusicDlg, Kept, 1) Number(32,       \
            ShowBkgndMusicSaveTip, Kept, 1) Number(33, DisplaySlideShowOn, Kept, 1) Number(34, ShowPresenteView, Kept, \
            1) Number(35, ShowTipDialog, Kept, 1) Number(36, DoubleScreenMode, Kept, 0) Number(37,                     \
            SplChkSuggestSpellingCorrections, Kept,                                                                    \
            1) Number(38, SplChkIgnoreUppercase, Kept, 1) Number(39,                                                   \
            SplChkIgnoreMixedDigits, Kept, 1) Number(40, ThumbnailAndOutlinePos, Kept, 0) Number(41, NewFileBehavior,  \
            Kept | Silent, 0) Number(42, IMEComposition, Kept, 1) Number(43, TCSCConvertDirection, Kept, 1)            \
            Number(44, TCSCConvertTransUnit, Kept, 0) Number(45, TCSCConvertTransMode, Kept, 1) Number(46,             \
                PasteFormat,                                                                                           \
                Kept | Silent, 8) Number(47, ShowTipDialogCount, Kept, 0) Number(48, RecentPrintMode, Kept,            \
                0) Number(49, PlayAutoPreviewEffect, Kept, 1) Number(50, DocumentTabOptions, Kept | Silent,            \
                29) Number(51, ShowOnlineTemplateTaskPaneWhenInsertSlide, Kept,                                        \
                1) Number(52, VbaVBProjectTrustCheck, Silent, 0) Number(53, EnableBackUp, Kept | Silent,               \
                1) Number(54, ThumbNewSlideAction, Kept | Silent, 0) Text(55, AutoRecoverFilePath, Kept) Number(56,    \
                SaveEmbedFontsRemind, Kept | Silent, 1) Number(57, SaveEmbedFontsDefaultOpt, Kept | Silent,            \
                1) Number(58, ShowWindowInTaskbar, Kept | Silent, 0) Number(59, ShowSelectionMiniToolBar, Kept, 1)     \
                Number(60, ShowRightClickMiniToolBar, Kept, 1) Number(61, ShowTaskPane, Kept | Silent, 0) Number(62,   \
                    ShowSmartGuideLines, Kept, 1) Number(63, PrintCompatibleMso, Kept, 1) Number(64, PasteSlideFlag,   \
                    Kept, 0) Number(65, OfdRights, Kept, 0)                                                            \
                    Number(67, OfdEmbedFont, Kept | Silent, 1) Number(68, ShowPlainWatermarkWhenPrint, Kept | Silent,  \
                        0) Text(69, LastOpenFilePath, Kept | Silent)                                                   \
                        Number(70, MaxUndoStep, Kept | Silent, 30) Number(71, EnableLivePreview, Kept | Silent, 1)     \
                            Number(72, EnableIncBackup, Kept | Silent, 0) Number(73, IncBackupAvailable, Silent, 1)    \
                                Number(74, BackupKeepCacheDays, Kept | Silent, 90) Number(75, IsShowPicCompressDlg,    \
                                    Kept | Silent, 1) Number(76, HighQualityPrinting, Kept | Silent, 1)                \
                                    Text(77, ForceAutoBackupEnabled, Kept | Silent)                                    \
                                        Text(78, AutoBackupEnabled, Kept | Silent)                                     \
                                            Text(79, EmbedForceAutoBackupEnabled, Kept | Silent)                       \
                                                Text(80, EmbedAutoBackupEnabled, Kept | Silent)                        \
                                                    Text(81, ReuseSlidesLastOpenFilePath, Kept | Silent)               \
                                                        Number(82, SlideShowPresenterNotesFontSize, Kept, 20)          \
                                                            Number(83, SlideShowToolBar, Kept, 1)                      \
                                                                Number(84, RemineEmbedFont, Kept, 1)                   \
                                                                    Number(85, MeasurementUnit, Silent, -1)            \
                                                                        Number(86, TabIndentKey, Kept, 1)              \
                                                                            Text(87, VynSetupPath, Kept | Silent)      \
                                                                                Number(88, AutoFitDefault, Kept, 2)        \
                                    Number(89, SplChkWhileTyping, Kept, 1)

/// The top four bits tell the kind of value, the low 16 its place.
namespace Setting {
constexpr uint32_t FirstNumber = 0xE0010000, FirstText = 0xF0010000, Count = 90;
enum Flag : uint32_t {
    Kept = 1, ///< between runs
    Silent = 2, ///< nobody hears of its change
};
enum Id : uint32_t {
#define NUMBER(place, name, ...) name = FirstNumber + place,
#define TEXT(place, name, ...) name = FirstText + place,
    VYN_SETTINGS(NUMBER, TEXT)
#undef NUMBER
#undef TEXT
};
}

/// Not counted: unset it before it dies.
struct IKSettingNotifyReceiver {
    virtual void OnSettingChanged(uint32_t id) = 0;

protected:
    ~IKSettingNotifyReceiver() = default;
};

/// Where settings are kept as texts: the program's own store, or whatever a caller has.
struct ISettingsStore {
    virtual bool GetText(const WCHAR *section, const WCHAR *name, QString *text) = 0; ///< false when there is none
    virtual HRESULT SetText(const WCHAR *section, const WCHAR *name, const QString &text) = 0;

protected:
    ~ISettingsStore() = default;
};

struct IKSettings : IUnknown {
    /// A text is handed over as the address of its first character, valid until it changes.
    virtual ZVALUE GetValue(uint32_t id) = 0;
    virtual HRESULT SetValue(uint32_t id, ZVALUE value) = 0;
    /// With the same values, which part at the first change. The receiver comes along unless `quiet`.
    virtual HRESULT Clone(IKSettings **out, int quiet) = 0;
    /// Takes over all values of another object, without a word.
    virtual HRESULT ShareValues(IKSettings *other) = 0;
    /// The former receiver goes into out, which may be null.
    virtual HRESULT SetNotifyReceiver(IKSettingNotifyReceiver *receiver, IKSettingNotifyReceiver **out) = 0;

    /// What the store lacks counts as modified, so that it is written there.
    virtual HRESULT LoadFromStore(ISettingsStore *store, const WCHAR *section) = 0;
    virtual HRESULT SaveModified(ISettingsStore *store, const WCHAR *section) = 0;
    virtual HRESULT SaveAll(ISettingsStore *store, const WCHAR *section) = 0;
    // The program's own store, by root number and subkey. Only what changed is written there: other runs of the program may
    // have stored something meanwhile.
    virtual HRESULT LoadFromRegistry(int root, const WCHAR *subkey) = 0;
    virtual HRESULT SaveToRegistry(int root, const WCHAR *subkey) = 0;
    virtual HRESULT ResetAll() = 0;

    int number(Setting::Id id) { return int(GetValue(id)); }
    QString text(Setting::Id id) { return toQString(reinterpret_cast<const WCHAR *>(GetValue(id))); }
    HRESULT setText(Setting::Id id, const QString &text) { return SetValue(id, reinterpret_cast<ZVALUE>(wstr(text))); }
};
Z_IID(IKSettings, "7B1D3459-647C-4E31-B968-965975674158")
