#pragma once
#include "core/base/types.h"
#include "vyn/io/html/import_html.h"

struct IPresentation;

namespace vynhtmlrw {

/// The page in a file of that name, with the pictures that came in the same file. Null when the file is no web page.
std::unique_ptr<KImportHtml> readWebPage(const QString &path, const QByteArray &bytes);

/// Texts, tables and pictures below each other; what doesn't fit begins a new slide.
HRESULT fillSlides(const KImportHtml &page, IPresentation *presentation);

}
