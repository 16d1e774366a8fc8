#pragma once
#include "core/base/types.h"
#include "vyn/io/html/import_html.h"

#include <functional>

struct IPresentation;

namespace vynhtmlrw {

/// A slide as a page shows it that was saved from a presentation.
struct SavedSlide {
    std::function<QByteArray()> picture; ///< makes its SVG file: hundreds together would fill the memory with a photo that all of them show
    QString words; ///< in the picture
};

struct WebPage {
    QString path;
    KImportHtml contents;
    std::vector<SavedSlide> slides; ///< none: other people's page, which its contents tell
    size_t filled = 0; ///< so many of them are in the presentation
};

/// The page in a file of that name, with the pictures that came in the same file. Null when the file is no web page.
std::unique_ptr<WebPage> readWebPage(const QString &path, const QByteArray &bytes);

/// The slides again that were saved, for about so many seconds; S_FALSE when there are more. Those that aren't filled in the end are too many.
HRESULT fillSavedSlides(WebPage *page, IPresentation *presentation, double seconds);
/// Its writer may have guessed what people have, and whoever gets the slides would learn which of that is there: so people let these files come along, or
/// nothing shows that the page named them.
QStringList picturesBeside(const WebPage &page);
/// Texts, tables and pictures below each other; what doesn't fit begins a new slide. S_FALSE when the end is missing, as it is too much.
HRESULT fillSlides(const WebPage &page, IPresentation *presentation, const QStringList &beside = {});

}
