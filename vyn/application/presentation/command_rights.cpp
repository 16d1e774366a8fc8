/*
 * Translates between names and rights: RightSwitch turns a component's id into one right and
 * whether it is given or taken, and rightsNeededBy() turns a command's name into a mask of rights.
 */
#include "vyn/application/presentation/command_rights.h"

#include <QHash>

RightSwitch::RightSwitch(const QString &id)
{
    static constexpr struct {
        const char *name;
        CommandRight right;
    } switches[] = {
        { "NormalRight_CmdList", UsualRight },
        { "ReadRight_CmdList", ReadRight },
        { "ModifyRight_CmdList", ModifyRight },
        { "PrintRight_CmdList", PrintRight },
        { "Backup", BackupRight },
        { "ScreenGrab", ScreenGrabRight },
    };
    for (const auto &one : switches) {
        const QString name = QLatin1String("ZavEx_DSM_") + QLatin1String(one.name);
        // Set anew in each round, so an unknown id ends with false and right 0.
        // "ZavEx_DSM_Backup_Enable" gives BackupRight and true, the same with "_Disable"
        // BackupRight and false.
        isGiven = id == name + QLatin1String("_Enable");
        if (isGiven || id == name + QLatin1String("_Disable")) {
            right = one.right;
            return;
        }
    }
}

// What changes, saves, exports, prints or runs macros asks the presentation's protection. This is the rest.
static constexpr struct {
    // A mask of CommandRight: "NewWindow" has 1, "PrintToPDF" 1 + 2 + 4 = 7.
    uint32_t rights;
    const char *names;
} kGoverned[] = {
    { UsualRight | ReadRight | ModifyRight, "PrintToPDF PrintToOFD SaveAsPIC SaveAsTextDocument OpenFromServer" },
    { UsualRight, "NewWindow RecentFiles" },
    { UsualRight | BackupRight | ReadRight | ModifyRight, "BackupManagement" },
    { UsualRight | BackupRight, "TpBackup StatusBackupSetting" },
    { UsualRight | ScreenGrabRight, "InsertScreenGrabList InsertScreenGrab ScreenGrab" },
    { ReadRight | ModifyRight,
        "NewBlankFile RbFileMenuNewFileMenu NewFileFromDefaultTemplate FileMenuTemplatesOnMyComputer TemplatesOnMyComputer "
        "NewFileFromExisting OpenFile RbFileMenuSaveAsMenu PackagePresentation PackagePresentationToZip SlideShowVideoExport "
        "SendMail Properties Encrypt AddIns SaveBackgroundPicture" },
    { ReadRight,
        "Options SlideMaster HandoutMaster NotesMaster NotesPage Ruler PreComment NextComment ShowHideMark SlidePreview "
        "CustomShows Rehearse RestrictedAccess UnrestrictedAccess" },
};

uint32_t rightsNeededBy(const QString &name)
{
    // Built at the first call. Names are split at single spaces, so a row that runs over several
    // literals needs the space at the end of each, or two names would merge. A name in two rows
    // would keep the later mask.
    static const QHash<QString, uint32_t> rights = [] {
        QHash<QString, uint32_t> all;
        for (const auto &row : kGoverned) {
            for (const QString &one : QString::fromLatin1(row.names).split(QLatin1Char(' ')))
                all.insert(one, row.rights);
        }
        return all;
    }();
    // Names that stand in no row give 0 and need none of these rights.
    return rights.value(name);
}
