#pragma once
#include "modules/pptwriter/content_tree.h"

namespace ppt {

/// Readers that were made for the whole suite tell a presentation by the elements that all its programs know
/// (vyn/io/content/shared_tags.h): formats lie in lists of lists, elements inside others that nobody knows, lengths are
/// those of old files, and whatever is usual is left out. The same as our own source would tell it; what comes from there
/// stays as it is.
ContentNode ownDocument(ContentNode told);

}
