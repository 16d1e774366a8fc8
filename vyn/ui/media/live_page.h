#pragma once
// Pages of the web that are open where they lie on a slide.
#include "core/app/view/web_view.h"

#include <QPointer>

#include <memory>

class KVynWebExtension;
class Pass;
class QRect;
namespace drawing {
class AbstractShape;
}

/// One page over its picture, in a show or on the slide that people edit.
class LiveWebPage {
public:
    /// The browser, which comes as it was made, is ended with this.
    LiveWebPage(KxWebViewContainer *browser, const QRect &place, const Pass &address, drawing::AbstractShape *shape);
    ~LiveWebPage();
    /// Before the end, as long as its window is whole: the shape's picture looks like the page did last, if that has kept something with the shape.
    void keepPicture();

    KxWebViewContainer *browser() const { return m_browser; }

private:
    const QPointer<KxWebViewContainer> m_browser; ///< goes with the view
    const std::unique_ptr<KVynWebExtension> m_page;
};

/// Opens the page on the slide that people edit, or ends it. It follows its shape, until Escape or until another slide is
/// shown. False when the shape is no page, or no browser runs here.
bool toggleWebPageOnSlide(drawing::AbstractShape *shape);
