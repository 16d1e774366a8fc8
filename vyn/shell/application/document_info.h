#pragma once
#include <QVector>

/// What fills the memory, as counts in the operation log: "docinfo: 2|31|...". Only where the switch 60/main_switch is on.
/// Cheap to call whenever nobody does anything.
void reportDocumentInfo();

/// Whether the line is worth writing: small changes of the first counts aren't.
bool hasDocumentInfoChanged(const QVector<int> &before, const QVector<int> &now);
