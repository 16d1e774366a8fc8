#pragma once
// Equations among the words of a text.
#include "core/markup/dml.h"

struct TxData;

namespace dml {

using ReadRun = zav::KPropertyBagRef(ReadContext &);
using WriteRun = void(WriteContext &, const char *name, const zav::KPropertyBag *);

/// On a14:m. `append` gets the equation's characters with their formats.
void readMath(ReadContext &, ReadRun *readRun,
    const std::function<void(const QString &, const zav::KPropertyBagRef &)> &append);
/// The equation between two positions of a text.
void writeMath(WriteContext &, const TxData &, int start, int end, WriteRun *writeRun);

}
