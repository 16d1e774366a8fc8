#pragma once
#include "modules/pptwriter/deck_parts.h"

#include <QHash>

namespace ppt {

/// What moves on a page. `shapes`: their numbers in the file.
QByteArray timingRecords(const ContentNode &page, const QHash<int, uint32_t> &shapes, DeckParts &parts);
/// The same as newer programs know it, where that says more. `older`: what the other function made.
QByteArray laterTimingRecords(const ContentNode &page, const QHash<int, uint32_t> &shapes, const QByteArray &older);

}
