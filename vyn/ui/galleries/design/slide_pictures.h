#pragma once
// Small pictures of slides, layouts and masters for galleries.
#include "core/base/ptr.h"

#include <QHash>
#include <QPixmap>

class SlideImgGenerator;
struct ISlideBase;

/// Paints when a picture is first seen and keeps it until clear().
class KSlidePictures {
public:
    KSlidePictures();
    ~KSlidePictures();

    /// Of a slide in any presentation, made at once and not kept.
    static QPixmap paint(ISlideBase *slide, const QSize &size);
    /// In pixels of the screen. The slide belongs to the active presentation.
    QPixmap picture(ISlideBase *slide, const QSize &size);
    /// Also forgets the presentation.
    void clear();
    /// The size for a width, in the proportions of the active presentation's slides.
    static QSize sizeFor(int width);

private:
    std::unique_ptr<SlideImgGenerator> m_painter;
    QHash<ISlideBase *, QPixmap> m_pictures;
};
