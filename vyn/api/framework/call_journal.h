#pragma once
#include <QByteArray>

/// Writes every changing call of scripts and add-ins into the operation log, with its arguments, so that an incremental
/// backup can be checked against what was done. Only where the setting Backup/IncbackupAutoTest is 1 or 2. Once, at the start.
void keepCallJournal();
/// What changes without a call of its own, while the journal is kept. bytes: told by their number and hash.
void noteInCallJournal(const char *className, const char *method, const QByteArray &bytes);
