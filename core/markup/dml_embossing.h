#pragma once
#include "core/markup/xml_writer.h"

#include <string_view>

namespace dml {

/// Letters that stand out: files know only their two shadows.
void writeEmbossing(xml::Writer &);
/// Whether an effect graph is that.
bool isEmbossing(std::string_view effects);

}
