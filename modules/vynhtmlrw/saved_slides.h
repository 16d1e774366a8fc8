#pragma once
#include "modules/vynhtmlrw/import.h"

namespace vynhtmlrw {

/// Of a page that writeWebPage made; none for others. pictures: reads those that lie beside it.
std::vector<SavedSlide> savedSlides(const QString &page, const KImportHtml &pictures);

}
