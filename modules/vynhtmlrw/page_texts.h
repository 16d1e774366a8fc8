#pragma once
// What lies over the picture of a slide: text to select, and places that lead somewhere.
#include <QByteArray>

#include <functional>
#include <vector>

class AbstractVisual;
class QString;
struct ISlide;
struct SlideLink;

namespace vynhtmlrw {

/// Safe in markup, also within quotes; without characters that it can't hold.
QByteArray escaped(const QString &text);

// SVG elements in twips of the slide.
/// `page` shows it.
QByteArray textElements(ISlide *slide, AbstractVisual *page);
/// slideAddress: names the page's own place for a slide.
QByteArray linkElements(const std::vector<SlideLink> &all, const std::function<QString(const QString &place)> &slideAddress);

}
