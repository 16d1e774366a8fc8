#pragma once
#include <QVector>

namespace zpt {

/// The decoded pixels that all pictures share: how many there are, and their kilobytes.
QVector<int> getImagePoolCacheInfo();

}
