#pragma once
// What a page's own shapes lie on: its background, and what its design draws on that.
#include "core/base/types.h"

#include <QColor>
#include <QImage>
#include <QRectF>

struct ISlideBase;

/// Small, and as wide as high whatever the page's form. Without words, lines and placeholders. followed: what the page follows,
/// or did before. Null when it isn't known in time, see GroundsForNow.
QImage paintGround(ISlideBase *page, ISlideBase *followed);
QImage paintGround(ISlideBase *page);
/// A part of an image whose sides count as 1; all of it for places beside it.
QImage partOf(const QImage &image, const QRectF &part);
/// Invalid for no image.
QColor meanColor(const QImage &image);
