#pragma once
// Files from Macs may count days from 1904 on. Theirs are brought to this program's count as they are read, so nobody else asks.
#include "core/store/raw_parts.h"

namespace chart {

/// A workbook; the same bytes when there is nothing to do.
QByteArray bookWithOurDays(const QByteArray &file);
/// A chart and the workbook behind it.
zav::RawParts withOurDays(const zav::RawParts &chart);

}
