#pragma once
#include "vyn/show/player/slide_scene.h"

#include <deque>

class VynDocumentLayer;

/// The slides around the one that is shown, in the size of the show. What comes next is made before it is wanted.
class ShowScenes {
public:
    ShowScenes(VynDocumentLayer *document, bool withAnimations);
    ~ShowScenes();

    /// Nobody waits, and nothing may be missing: a film is made of the show.
    void setFilmed() { m_isFilmed = true; }
    /// Device pixels; another size drops all.
    void setSize(const QSize &pixels, double ratio);
    /// Makes it when it is missing; null without a slide or a size.
    std::shared_ptr<const SlideScene> scene(ISlideBase *slide);
    /// With animations of another time line; not kept.
    std::shared_ptr<const SlideScene> scene(ISlideBase *slide, SlideTimeLine line) const;
    bool has(ISlideBase *slide) const;
    /// Makes it for later. False while its photos are being decoded in the background; ready tells when they are there.
    bool prepare(ISlideBase *slide, const std::function<void()> &ready);
    /// Those that will soon be wrong.
    std::vector<ISlideBase *> slidesThatTellTime() const;
    /// With more pixels than the show has, for the magnifier. The last one is kept. Null when it isn't there and make is false.
    std::shared_ptr<const SlideScene> sharpScene(ISlideBase *slide, bool make);
    /// The same slide with a picture for each shape; both sides of a transition are kept. Null for none. other: the second side.
    std::shared_ptr<const SlideScene> apart(const std::shared_ptr<const SlideScene> &scene, const std::shared_ptr<const SlideScene> &other);
    /// Of the page that has changed, and of those that follow it; null: all.
    void drop(const ISlideBase *page = nullptr);
    SlideImgGenerator *generator() const { return m_generator.get(); }

private:
    void keep(const std::shared_ptr<const SlideScene> &scene);
    /// make: answers a scene.
    template <class Make> std::shared_ptr<const SlideScene> inTime(Make &&make) const;

    std::unique_ptr<SlideImgGenerator> m_generator;
    std::deque<std::shared_ptr<const SlideScene>> m_scenes; ///< the latest first
    std::shared_ptr<const SlideScene> m_sharp;
    std::deque<std::shared_ptr<const SlideScene>> m_apart; ///< the latest first
    const ISlideBase *m_awaited = nullptr; ///< its photos are being decoded; only compared
    QSize m_size;
    double m_ratio = 1;
    bool m_withAnimations, m_isFilmed = false;
};
