/*
 * Writes a presentation as one HTML page with a list of titles, an SVG drawing for each shown
 * slide, and a small script for keys. writeWebPage goes through the slides twice, since the list
 * and the page title come before the first drawing. In the second round a slide is painted into an
 * SvgDevice, and its texts and links are laid over it. The anchors tie list, sections and links
 * together, so all three must count slides the same way.
 */
#include "modules/vynhtmlrw/web_page.h"

#include "core/drawing/shape.h"
#include "core/layer/visual.h"
#include "core/paint/painter_ext.h"
#include "core/paint/svg_device.h"
#include "modules/vynhtmlrw/page_texts.h"
#include "vyn/io/export/slides_text.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QCoreApplication>
#include <QIODevice>

namespace vynhtmlrw {

// Texts and link areas are transparent instead of unpainted, so the pointer still meets them:
// words can be selected and links clicked. The fill="none" in the markup keeps them unseen where
// no style sheet is applied, and this style overrides it. The stroke width counts in the units of
// the scaled group, not in pixels.
static constexpr char kStyle[] = R"(
*{box-sizing:border-box}
body{margin:0;font:16px/1.5 sans-serif;color:#222;background:#eee;display:flex}
nav{width:16em;flex:none;height:100vh;position:sticky;top:0;overflow:auto;background:#fff;border-right:1px solid #ccc}
nav ol{margin:0;padding:1em 1em 1em 3em}
nav a{color:inherit;text-decoration:none}
nav a:hover,nav a:focus{text-decoration:underline}
main{flex:1;min-width:0;padding:1em}
section{margin:0 auto 2em;scroll-margin-top:1em}
section>svg{display:block;width:100%;height:auto;max-height:calc(100vh - 2em);background:#fff;box-shadow:0 1px 6px #0004}
.text{fill:transparent;white-space:pre;font-family:sans-serif}
.text ::selection{background:#39f6}
.links rect{fill:transparent}
.links a:focus rect{stroke:#06c;stroke-width:30}
@media(max-width:50em){body{display:block}nav{width:auto;height:auto;max-height:30vh;position:static;border:0}main{padding:.5em}}
@media print{nav{display:none}section{break-after:page}}
)";

// The current slide is the last one whose top lies above a third of the window's height. Arrows,
// Page Up, Page Down and Space move by one, Home and End go to the ends, and the result is kept in
// range: on the last of three slides, Right asks for 3 and gets 2. Keys with Ctrl, Alt or Meta
// stay with the browser.
static constexpr char kScript[] = R"(
addEventListener('keydown',function(e){
if(e.ctrlKey||e.altKey||e.metaKey)return;
var s=[].slice.call(document.querySelectorAll('section')),last=s.length-1;
var now=0;s.forEach(function(x,i){if(x.getBoundingClientRect().top<innerHeight/3)now=i});
var to={39:now+1,34:now+1,32:now+(e.shiftKey?-1:1),37:now-1,33:now-1,36:0,35:last}[e.keyCode];
if(to===undefined||last<0)return;
e.preventDefault();s[Math.max(0,Math.min(last,to))].scrollIntoView();
});
)";

static QString text(const char *source)
{
    return QCoreApplication::translate("vyn_vyncore", source);
}

static QString titleOf(ISlide *slide, int index)
{
    const QString title = shownTitleText(slide);
    return title.isEmpty() ? text("Slide %1").arg(index + 1) : title;
}

// Hidden slides count, too, so numbers may have gaps, but they agree with the slide's place in the
// presentation. savedSlides looks for this form.
static QByteArray anchor(int index)
{
    return "slide" + QByteArray::number(index + 1);
}

HRESULT writeWebPage(IPresentation *presentation, QIODevice *device, const StorePicture &store)
{
    constexpr int Width = 1920;
    const QSizeF page = getSlideSizeF(presentation);
    // A page of 14400 by 10800 becomes 1920 by 1440, at a scale of 0.1333. The height is at least
    // 1, however flat the page is.
    const QSize pixels(Width, std::max(1, qRound(Width * page.height() / page.width())));
    const double scale = Width / page.width();
    // One for all slides, so a drawing may use what an earlier one defined.
    zpt::Definitions definitions;
    definitions.store = store;
    SlideImgGenerator generator(presentation->documentLayer());
    KDrawingEnvParam environment;
    environment.output = true;

    int count = 0;
    presentation->slides()->getCount(&count);
    QByteArray titles;
    QString title; // of the first that can be seen
    for (int i = 0; i < count; ++i) {
        ISlide *slide = presentation->slides()->item(i);
        if (slide->isHidden())
            continue;
        const QString name = titleOf(slide, i);
        title = title.isNull() ? name : title;
        // The value gives the slide's own number, where the list would count on without the hidden
        // ones.
        titles += "<li value=\"" + QByteArray::number(i + 1) + "\"><a href=\"#" + anchor(i) + "\">" + escaped(name) + "</a></li>\n";
    }
    title = title.isNull() ? text("Presentation") : title;
    device->write("<!DOCTYPE html>\n<html>\n<head>\n<meta charset=\"utf-8\">\n"
                  "<meta name=\"viewport\" content=\"width=device-width, initial-scale=1\">\n<title>"
        + escaped(title) + "</title>\n<style>" + kStyle + "</style>\n</head>\n<body>\n<nav><ol>\n" + titles
        + "</ol></nav>\n<main>\n");

    for (int i = 0; i < count; ++i) {
        ISlide *slide = presentation->slides()->item(i);
        if (slide->isHidden())
            continue;
        zpt::SvgDevice picture(pixels, &definitions);
        QByteArray texts, links;
        generator.withVisual(slide, { QPointF(), page }, [&](AbstractVisual *visual) {
            {
                // The painter ends with this block, before the elements of the picture are read.
                zpt::PainterExt painter(&picture);
                painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
                painter.painter()->setTransform(QTransform::fromScale(scale, scale));
                visual->paint(&painter, environment);
            }
            texts = textElements(slide, visual);
        });
        links = linkElements(generator.links(slide, { QPointF(), page }), [&](const QString &place) {
            const int target = slideOfLink(presentation, i, place);
            // Hidden slides have no section to go to. The empty address makes linkElements drop
            // the link.
            const bool isShown = target >= 0 && !presentation->slides()->item(target)->isHidden();
            return isShown ? QLatin1Char('#') + QString::fromLatin1(anchor(target)) : QString();
        });
        // Starts with the quote that ends the class attribute. The scale is the one the picture
        // was painted with, so texts and links in twips fall on it.
        const QByteArray twips = "\" transform=\"scale(" + QByteArray::number(scale) + ")\">\n";
        // savedSlides finds slides by these words, also in pages that people made long ago.
        device->write("<section id=\"" + anchor(i) + "\">\n<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 "
            + QByteArray::number(pixels.width()) + ' ' + QByteArray::number(pixels.height()) + "\">\n"
            + picture.elements() + "<g fill=\"none\" class=\"text" + twips + texts + "</g>\n<g fill=\"none\" class=\"links" + twips + links
            + "</g>\n</svg>\n</section>\n");
    }
    device->write(QByteArray("</main>\n<script>") + kScript + "</script>\n</body>\n</html>\n");
    return S_OK;
}

}
