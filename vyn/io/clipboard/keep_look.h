#pragma once
#include <QByteArray>

/// Copied shapes with the colours and fonts of the design that they come from written out, so that they look the same in
/// any other one. The package itself when it can't be read.
QByteArray withOwnLook(const QByteArray &package);
