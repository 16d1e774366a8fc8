#pragma once
// Folders and localised files of the installation and of the user.
#include "core/base/types.h"

#include <QStringList>

namespace zrt {

/// Fixes the names of the settings store. Everything works before it too, with the same names.
void init(const QString &maker = QStringLiteral("Talvane"), const QString &suite = QStringLiteral("Office"),
    const QString &version = QStringLiteral("6.0"), const QString &program = QStringLiteral("vyn"));

namespace info {
    QString version();
}

/// Forward slashes, no slash at the end unless said otherwise.
namespace dirs {
    QString talvaneHome(); ///< the installation; VYN_HOME overrides it
    QString frameworks(); ///< modules
    QString resources();
    QString userData();
    QString documents();
    QString templates(const QString &name = {}); ///< of the user; ends with a slash when no name is given
    QString backup();
    /// Tells people that nothing stays there; once, whatever would be kept in their home.
    void reportUnwritable(const QString &path);
}

/// Data files by language: the user's own first, then the language's, then English, then the plain ones.
namespace i18n {
    /// Empty when there is none.
    QString getFilePath(const QString &relative, const QString & = {});
    QString getLongFilePath(const QString &relative, const QString & = {});
    QStringList getFilePaths(const QString &relative, const QString & = {});
    /// The same, but a missing file is told to the user, once, by name: for files that the program can't do without.
    QString requireFile(const QString &relative);

    enum LanguageFormat { LanguageUnderscore = 1, LanguageDash = 2 };
    QString language(int format = LanguageUnderscore, bool = true); ///< "en_US"
    QString region(); ///< whose numbers and dates people write: "de_DE", also with English menus
    int displayLCID(bool = true); ///< 1033
    void setLanguage(const QString &name); ///< "de_DE"; empty: the system's
    int localeToLcid(const QString &name); ///< 1033 when unknown
    QString lcidToLocale(int lcid); ///< "en_US" when unknown
}

}

/// All fill the caller's buffer and answer 0 when it held the path.
enum ResourceKind : int {
    ResourcePicture = 4,
    ResourceTexture = 5,
    ResourceLayoutIcon = 9,
    ResourceSound = 17,
    ResourceMediaPreview = 18,
    ResourceBulletPicture = 27,
};
HRESULT _zav_GetFilePath(int kind, const WCHAR *name, WCHAR *buffer, int capacity);
enum UserDirKind : int { UserDirData = 1, UserDirDocuments = 2, UserDirTemplates = 3 };
HRESULT _zav_GetUserDirInfo(int kind, int, WCHAR *buffer, int capacity);
/// The wanted folder, made when missing; the backup folder when it is empty or can't be used.
HRESULT _zav_GetUserAutoSaveDirInfo(WCHAR *buffer, int capacity, int, const WCHAR *wanted);

int _zav_GetCurrentLanguage(); ///< LCID
