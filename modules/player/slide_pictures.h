#pragma once
#include "core/base/ptr.h"
#include "vyn/model/slides/slide.h"

#include <QImage>

#include <deque>
#include <memory>

class SlideImgGenerator;
class VynDocumentLayer;

/// Pictures of the slides around the one that is shown, in the size of the show. What comes next is made before it is
/// wanted.
class SlidePictures {
public:
    explicit SlidePictures(VynDocumentLayer *document);
    ~SlidePictures();

    /// Device pixels; another size drops all pictures.
    void setSize(const QSize &pixels, double ratio);
    QSize size() const { return m_size; }
    /// Makes it when it is missing.
    QImage picture(ISlide *slide);
    bool has(ISlide *slide) const;
    void drop() { m_pictures.clear(); }
    SlideImgGenerator *generator() const { return m_generator.get(); }

private:
    struct Picture {
        zbase::tv_stdptr<ISlide> slide;
        QImage image;
    };
    std::unique_ptr<SlideImgGenerator> m_generator;
    std::deque<Picture> m_pictures; ///< the latest first
    QSize m_size;
    double m_ratio = 1;
};
