#pragma once
// Old presentations show metafiles in other colours than these have.
#include "modules/pptreader/deck.h"

namespace ppt {

/// `how`: the record that names the new colours; `colors`: of the page, which some of them refer to. The metafile itself when
/// nothing changes.
QByteArray recolored(const QByteArray &metafile, const Record &how, const ColorScheme &colors);

}
