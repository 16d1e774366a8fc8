#include "core/base/file_endings.h"

#include <QFileInfo>
#include <QMimeDatabase>
#include <QRegularExpression>

bool endsAsKnownKind(const QString &path)
{
    static const QRegularExpression ending(QStringLiteral("^\\w{2,}$")), number(QStringLiteral("^\\d+$"));
    const QString last = QFileInfo(path).suffix();
    return ending.match(last).hasMatch() && !number.match(last).hasMatch() && !QMimeDatabase().mimeTypeForFile(path, QMimeDatabase::MatchExtension).isDefault();
}
