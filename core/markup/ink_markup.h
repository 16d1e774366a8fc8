#pragma once
#include "core/drawing/ink.h"

#include <QByteArray>
#include <QString>

namespace dml {

inline const QString InkType = QStringLiteral("application/inkml+xml");

/// Null when the part has no lines.
drawing::ink::Ink readInk(const QByteArray &part);
QByteArray writeInk(const drawing::ink::Ink &ink);

}
