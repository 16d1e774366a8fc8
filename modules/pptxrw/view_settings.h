#pragma once
// The grid and the guides that people lay over their slides.
#include "core/markup/xml_reader.h"
#include "core/markup/xml_writer.h"
#include "core/store/raw_parts.h"

class KPresentation;

namespace pptxrw {

/// Stands among the extensions of the presentation.
constexpr char kGuidesExtension[] = "{EFAFB233-063F-42B5-8137-9DF3F51BA10A}";
void readGuides(xml::Reader &, KPresentation *);
/// Looking at a presentation gives it guides, too.
bool hasOwnGuides(KPresentation *);
void writeGuides(xml::Writer &, KPresentation *);

/// How the file was looked at last: the grid, and in older files the guides.
void readViewProperties(const QByteArray &markup, KPresentation *);
/// Puts the grid of today into the ones that were kept. The markup is for those who kept none; mostly empty.
QByteArray updateViewProperties(zav::RawParts &, KPresentation *);

}
