#pragma once
#include "core/base/ptr.h"
#include "vyn/animation/timing/time_line.h"
#include "vyn/model/slides/slide.h"

#include <QImage>

#include <memory>

class AbstractVisual;
class QPainter;
class SlideImgGenerator;

/// A slide as its show needs it: what moves lies in pictures of its own, what stays between them is one picture each.
class SlideScene {
public:
    /// pixels: of the device. Without animations, a slide is one picture and has no steps.
    SlideScene(SlideImgGenerator *generator, ISlide *slide, const QSize &pixels, double ratio, bool withAnimations);
    ~SlideScene();

    ISlide *slide() const { return m_slide.get(); }
    const SlideTimeLine &timeLine() const { return *m_timeLine; }
    bool isStill() const { return m_isStill; }
    /// Of all steps that a click on the slide plays.
    std::vector<PlayedStep> allSteps() const;

    /// After those steps, with its corner at the point.
    void paint(QPainter *painter, const QPoint &corner, const std::vector<PlayedStep> &played) const;
    QImage picture(const std::vector<PlayedStep> &played) const;

private:
    class Builder;
    struct Layer {
        QImage image;
        QPointF place; ///< of its corner on the slide, in units of the painter
        int object = -1; ///< -1 stays as it is
    };

    void paintLayer(QPainter *painter, const Layer &layer, const ObjectLook &look) const;

    zbase::tv_stdptr<ISlide> m_slide;
    std::unique_ptr<SlideTimeLine> m_timeLine;
    std::vector<QRectF> m_places; ///< of the objects, as parts of the slide
    std::vector<Layer> m_layers; ///< the lowest first
    QSize m_pixels;
    double m_ratio;
    bool m_isStill = true;
};
