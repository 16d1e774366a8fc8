#include "vyn/api/application/application.h"

#include <QFontDatabase>

bool KVApplication::isInstalledFont(const WCHAR *family)
{
    if (m_fonts.isEmpty()) {
        // Vendors may stand behind the name: "Lato [Google]".
        for (const QString &name : QFontDatabase().families())
            m_fonts.insert(name.section(QLatin1String(" ["), 0, 0).toCaseFolded());
    }
    return m_fonts.contains(toQString(family).toCaseFolded());
}
