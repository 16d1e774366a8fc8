#pragma once
#include "modules/pptwriter/content_tree.h"

#include <QMap>

namespace ppt {

/// Animations as all programs of the suite tell them, as our own source would: lists of lists, one for each node.
/// media: where the sounds stand that they are told to play.
ContentNode ownTiming(const ContentNode &told, const QMap<int, int> &media);

}
