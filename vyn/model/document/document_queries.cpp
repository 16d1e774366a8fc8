#include "vyn/model/document/document_queries.h"

#include <QRegularExpression>
#include <QString>

bool isRelativeReference(const QString &reference)
{
    static const QRegularExpression absolute(QStringLiteral("^([/\\\\]{2}|[a-z]:|(file|https?|mailto|ftp|nntp|mms|news|ed2k):)"),
        QRegularExpression::CaseInsensitiveOption);
    return !absolute.match(reference).hasMatch();
}
