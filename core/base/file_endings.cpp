/*
 * Looks names up in the MIME database and tells real endings from chance ones.
 */
#include "core/base/file_endings.h"

#include <QFileInfo>
#include <QMimeDatabase>
#include <QRegularExpression>

QMimeType kindByName(const QString &path)
{
    const QMimeDatabase all;
    const QList<QMimeType> kinds = all.mimeTypesForFileName(path);
    // The fallback is the default kind, which endsAsKnownKind turns down.
    return kinds.isEmpty() ? all.mimeTypeForName(QStringLiteral("application/octet-stream")) : kinds.first();
}

bool endsAsKnownKind(const QString &path)
{
    static const QRegularExpression ending(QStringLiteral("^\\w{2,}$")), number(QStringLiteral("^\\d+$"));
    const QString last = QFileInfo(path).suffix();
    // "plan.2024" passes the first pattern, but its ending is a number.
    return ending.match(last).hasMatch() && !number.match(last).hasMatch() && !kindByName(path).isDefault();
}
