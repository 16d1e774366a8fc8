#pragma once
#include "core/markup/xml_writer.h"
#include "core/store/raw_parts.h"

namespace pptxrw {

/// Controls, old diagrams and objects without a picture of their own are seen by way of an old drawing beside their page.
/// It is written after the page, with those shapes alone that the page names: the others are what people removed or changed.
zav::RawParts withoutOldDrawing(const zav::RawParts &page);
zav::RawParts usedOldDrawing(const zav::RawParts &page, xml::Writer &written);

}
