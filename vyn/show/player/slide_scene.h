#pragma once
#include "core/base/ptr.h"
#include "vyn/model/slides/slide.h"
#include "vyn/show/player/slide_parts.h"

#include <functional>
#include <map>
#include <memory>

class AbstractModel;
class QPainter;

/// How a video, sound or moving picture of the slide looks now.
struct MediumLook {
    QImage picture {}; ///< null: the one that lies on the slide
    bool isPlaying = false;
};
using MediumLooks = std::function<MediumLook(unsigned shape)>;

/// A slide at one moment, taken apart.
struct SlideMoment {
    struct Shape {
        const drawing::AbstractShape *shape;
        bool isText; ///< that of the shape before it, which gets another size
        QImage picture;
        QPointF corner; ///< of the picture, in units of the painter
        QRectF place; ///< of the shape without its rotation, in parts of the slide
        double rotation; ///< degrees, clockwise
        QImage wide {}; ///< less sharp, with what the picture lacks far beyond the slide; null: nothing
        QPointF wideCorner {};
    };
    QImage ground {}; ///< null: the dark
    std::vector<Shape> shapes {}; ///< that are seen, the lowest first
};

/// A slide as its show needs it: what moves lies in pictures of its own, what stays between them is one picture each.
class SlideScene {
public:
    /// pixels: of the device. Without animations, a slide is one picture and has no steps.
    SlideScene(SlideImgGenerator *generator, ISlideBase *slide, const QSize &pixels, double ratio, bool withAnimations);
    /// With a time line that the slide doesn't have itself.
    SlideScene(SlideImgGenerator *generator, ISlideBase *slide, const QSize &pixels, double ratio, SlideTimeLine line);
    ~SlideScene();

    /// The same slide with a picture for each of its shapes. other: the slide that it comes from or turns into; shapes of
    /// groups that both have get their own, as they may stand otherwise there.
    std::shared_ptr<const SlideScene> apart(SlideImgGenerator *generator, const SlideScene *other = nullptr) const;
    bool isPartOf(const SlideScene &whole, const SlideScene *other) const
    {
        return m_timeLine == whole.m_timeLine && m_otherTimeLine == (other ? other->m_timeLine : nullptr);
    }
    /// Only of slides that are apart.
    SlideMoment moment(const std::vector<PlayedStep> &played, const MediumLooks &media = {}) const;

    ISlideBase *slide() const { return m_slide.get(); }
    const SlideTimeLine &timeLine() const { return *m_timeLine; }
    /// Of all steps that a click on the slide plays.
    std::vector<PlayedStep> allSteps() const;

    /// False while an animation keeps the shape or its group away, or it hides until it plays. pagesAbove: where it lies, as
    /// AnimatedObject has it. paragraph: of its text, which may come later; -1: the shape itself.
    bool isShown(unsigned shape, const std::vector<PlayedStep> &played, int pagesAbove = 0, const MediumLooks &media = {}, int paragraph = -1) const;

    /// Where a point lay on a shape before animations moved, turned or enlarged that. point: in units of the page.
    std::function<QPointF(unsigned shape, int pagesAbove)> unmoved(const QPointF &point, const QSizeF &page, const std::vector<PlayedStep> &played) const;

    /// The video or sound of the slide that lies there; 0 for none. place: out, all of it. In units of the painter.
    unsigned mediumAt(const QPointF &point, const std::vector<PlayedStep> &played, const MediumLooks &media, QRectF *place) const;
    /// All of them, the lowest first.
    std::vector<unsigned> media() const;
    /// Empty when it doesn't lie on the slide.
    QRectF placeOfMedium(unsigned shape, const MediumLooks &media) const;
    /// The video that covers the whole slide now; 0 for none.
    unsigned fullScreenMedium(const MediumLooks &media) const;

    /// After these steps and those, but for films, which tell of each new picture themselves.
    bool areAlike(const std::vector<PlayedStep> &a, const std::vector<PlayedStep> &b) const { return m_timeLine->looks(a, m_places) == m_timeLine->looks(b, m_places); }
    /// After those steps, with its corner at the point.
    void paint(QPainter *painter, const QPoint &corner, const std::vector<PlayedStep> &played, const MediumLooks &media = {}) const;
    QImage picture(const std::vector<PlayedStep> &played, const MediumLooks &media = {}) const;
    /// Its films alone, where they lie: they may go on while other slides are shown.
    void paintFilms(QPainter *painter, const QPoint &corner, const MediumLooks &media) const;

private:
    enum Division { MovingShapes, EachShape };
    SlideScene(SlideImgGenerator *generator, ISlideBase *slide, const QSize &pixels, double ratio, std::shared_ptr<const SlideTimeLine> line,
        Division division, const SlideScene *other = nullptr);
    void addStillObjects(const std::vector<AbstractModel *> &shapes, const SlideScene *other, int mover = -1);
    bool mayMove(const drawing::AbstractShape *shape);
    bool canComeApart(const drawing::AbstractShape *group) const;
    unsigned numberOf(const QString &name) const;
    const drawing::AbstractShape *sameAs(const drawing::AbstractShape *shape, const SlideScene &from) const;
    bool hasFigure(const drawing::AbstractShape *group, const SlideScene &from) const;
    bool stretches(const drawing::AbstractShape *shape, const SlideScene &from) const;
    ObjectLook lookOf(size_t object, const std::vector<ObjectLook> &looks) const;
    /// What of a part is seen at one moment.
    struct PartNow {
        SlidePart part;
        ObjectLook look;
        QRectF place; ///< of its object, in parts of the slide
        double ratio; ///< its pixels for each unit of the painter
    };
    std::vector<PartNow> partsNow(const std::vector<PlayedStep> &played, const MediumLooks &media, bool areWide = false) const;
    QRectF placeOf(const SlidePart &part) const;
    /// Null when no film covers all of it now.
    const SlidePart *filmOnWholeSlide(const MediumLooks &media) const;
    void takeOtherParts(SlideImgGenerator *generator);
    void takeWideParts(SlideImgGenerator *generator);
    const SlidePart *largePart(const SlidePart &part) const;
    /// The picture of the part, scale times as large, with what moves in it.
    QImage movedImage(const SlidePart &part, int scale, const MediumLooks &media) const;
    const SlidePart *partIn(const QString &font, const SlidePart &part) const;

    SlideImgGenerator *m_generator; ///< outlives the scene
    zbase::tv_stdptr<ISlideBase> m_slide;
    std::shared_ptr<const SlideTimeLine> m_timeLine, m_otherTimeLine;
    std::vector<AnimatedObject> m_objects; ///< those of the time line first
    std::vector<QRectF> m_places; ///< of the objects, as parts of the slide
    std::vector<std::pair<int, const drawing::AbstractShape *>> m_movers {}; ///< objects whose groups are taken apart
    double m_stillPages = 0; ///< what still objects cover so far, each as large as the slide
    std::vector<SlidePart> m_parts;
    std::vector<SlidePart> m_largeParts {}; ///< of what stays larger than it was, so that it stays sharp
    std::vector<SlidePart> m_wideParts {}; ///< of what reaches far beyond the slide, smaller, so that all of it can move onto it
    double m_wideScale = 1;
    std::map<QString, std::vector<SlidePart>> m_fontParts {}; ///< of texts that get another font
    struct MovedImage {
        std::vector<qint64> frames;
        QImage image;
    };
    mutable std::map<std::pair<unsigned, int>, MovedImage> m_movedImages {}; ///< the last, by first picture and scale
    mutable std::map<QString, unsigned> m_numbers {}; ///< of shapes by their names, once somebody asked
    QSize m_pixels;
    double m_ratio;
    bool m_isStill = true;
};
