#pragma once
// Small pictures of slides, layouts, masters and template files for galleries.
#include <QImage>
#include <QRect>

class KDesignsCache;
class QPainter;
struct ISlideBase;

/// The size for a width, in the proportions of the active presentation's slides.
QSize pictureSize(int width);
/// A new slide with the layout; null when the active presentation doesn't have it any more.
QImage layoutPicture(ISlideBase *layout, const QSize &pixels);
/// What tells a design from others at a glance: the ground and ornaments of a layout, two letters and the accent colours.
QImage designSample(ISlideBase *layout, const QSize &pixels);
/// Of files, for all galleries, by their path and 0: they hardly ever change.
KDesignsCache &templatePictures();
