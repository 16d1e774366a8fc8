/*
 * Opens an INI file as UTF-8 and enters the group if one is named; only relative paths go through
 * i18n::requireFile.
 */
#include "core/runtime/mui_settings.h"
#include "core/runtime/dirs.h"

#include <QFileInfo>

namespace zrt {

static QString pathOf(const QString &file)
{
    return QFileInfo(file).isAbsolute() ? file : i18n::requireFile(file);
}

KMuiSettings::KMuiSettings(const QString &file, const QString &group, int, const QString &)
    : QSettings(pathOf(file), QSettings::IniFormat)
{
    setIniCodec("UTF-8");
    if (!group.isEmpty())
        beginGroup(group);
}

}
