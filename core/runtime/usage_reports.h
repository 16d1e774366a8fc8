#pragma once
// Usage events on their way to a collector of one's own: only where somebody named one, and while people keep usage notes.
#include <QMap>
#include <QString>

/// Few report what happens often.
enum class UsageShare : int {
    All,
    OfRuns, ///< the setting TestVersion tells how many
    OfInstallations, ///< drawn once
};

/// The address with the event in it: ADDRESS?v=D1S1E2&d=...
QString usageReportAddress(const QString &collector, const QString &event, const QMap<QString, QString> &fields);
void reportUsage(const QString &event, const QMap<QString, QString> &fields, UsageShare share);
