/*
 * Strips a foreign file name down to a bare one with three patterns applied in turn.
 */
#include "core/base/outside_name.h"

#include <QRegularExpression>

QString nameFromOutside(const QString &name)
{
    static const QRegularExpression folders(QStringLiteral("^.*[/\\\\]"), QRegularExpression::DotMatchesEverythingOption),
        signs(QStringLiteral("[\\x{1}-\\x{1F}\\x{7F}-\\x{9F}\\x{202A}-\\x{202E}\\x{2066}-\\x{2069}\"]")), hidden(QStringLiteral("^[\\s.]+"));
    return QString(name).remove(folders).remove(signs).remove(hidden);
}
