#pragma once
#include "core/base/ptr.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/model/slides/slide.h"

#include <vector>

struct IPresentation;

/// Where a show is, and which slide comes when. Slides may be hidden or deleted while it runs: they are passed over.
class ShowOrder {
public:
    /// start: index of the first slide to see. viewed: the one seen before.
    ShowOrder(IPresentation *presentation, IKShowSlides *slides, int start, bool loops, ISlide *viewed = nullptr);
    ~ShowOrder();

    /// Null behind the last one.
    ISlide *slide() const { return m_slide.get(); }
    bool isAtEnd() const { return !m_slide; }

    // Null when there is none: behind the last slide comes the end, before the first nothing.
    ISlide *after() const { return slideAt(nextIndex()); }
    ISlide *before() const { return slideAt(previousIndex()); }

    // Places in the list of the show; its length at the end.
    int index() const { return isAtEnd() ? int(m_slides.size()) : m_index; }
    int nextIndex() const;
    /// Also to a hidden one.
    bool goTo(int index);
    IKShowSlides *slides() const { return m_list.get(); }

    /// Slides that came or moved meanwhile take their places, in the whole presentation as in a named show.
    void followDocument(IKPlayerCtrlPara *show);

    void next();
    void goToEnd();
    /// Also a hidden one.
    void nextOfAll();
    // False when there is no such slide, and the show stays where it is.
    bool previous();
    bool first();
    bool last();
    /// The one that was seen before this one, wherever it lies.
    bool lastViewed();
    bool has(ISlideBase *slide) const;
    /// Without those that are hidden.
    std::vector<ISlide *> slidesBefore() const;
    /// How many places the show is behind a slide that it has. The first slides follow the last ones.
    int slidesSince(ISlideBase *slide) const;
    /// Any slide of the document. The show goes on behind it, if it is a part of the show.
    bool go(ISlide *slide);

private:
    bool areAllHidden() const;
    bool mayShow(int index, bool hiddenToo) const;
    int step(int from, int direction, bool hiddenToo = false) const;
    int previousIndex() const;
    ISlide *slideAt(int index) const;
    void enter(ISlide *slide, int index);

    IPresentation *m_presentation;
    zbase::tv_stdptr<IKShowSlides> m_list;
    std::vector<zbase::tv_stdptr<ISlide>> m_slides;
    zbase::tv_stdptr<ISlide> m_slide, m_viewed;
    int m_index;
    bool m_loops;
};
