#pragma once
#include "core/base/types.h"
#include "vyn/io/html/import_html.h"

struct IPresentation;

namespace vynhtmlrw {

/// A slide as a page shows it that was saved from a presentation.
struct SavedSlide {
    HtmlPiece picture;
    QString words; ///< in the picture
};

struct WebPage {
    KImportHtml contents;
    std::vector<SavedSlide> slides; ///< none: other people's page, which its contents tell
};

/// The page in a file of that name, with the pictures that came in the same file. Null when the file is no web page.
std::unique_ptr<WebPage> readWebPage(const QString &path, const QByteArray &bytes);

/// The slides again that were saved; else texts, tables and pictures below each other; what doesn't fit begins a new slide.
HRESULT fillSlides(const WebPage &page, IPresentation *presentation);

}
