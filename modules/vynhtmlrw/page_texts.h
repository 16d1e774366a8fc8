#pragma once
// What lies over the picture of a slide: text to select, and places that lead somewhere.
#include <QByteArray>

#include <functional>

class AbstractVisual;
class QString;
struct ISlide;

namespace vynhtmlrw {

/// Safe in markup, also within quotes; without characters that it can't hold.
QByteArray escaped(const QString &text);
/// Empty for addresses that would run something.
QString safeAddress(const QString &address);

/// SVG elements in twips of the slide. `page` shows it; `slideAddress` names the page's own place for a slide.
QByteArray textElements(ISlide *slide, AbstractVisual *page);
QByteArray linkElements(ISlide *slide, AbstractVisual *page, const std::function<QString(const QString &place)> &slideAddress);

}
