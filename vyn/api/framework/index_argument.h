#pragma once
// Indexes as scripts pass them: a number, a name, or an array of both.
#include "core/base/variant.h"

#include <QVector>

/// Empty for anything but an array.
QVector<KVariant> elementsOf(const VARIANT &value);
/// Of an array its elements, else the index itself.
QVector<KVariant> indexesOf(const VARIANT &index);
