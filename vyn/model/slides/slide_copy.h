#pragma once
#include "core/base/ptr.h"

#include <QHash>

#include <vector>

struct IKTags;
struct IPresentation;
struct ISlide;
struct ISlideBase;

/// A slide of the same presentation with everything that lies on it, its look, transition and animations and its notes.
/// index: where it goes, from 0; -1 appends.
HRESULT duplicateSlide(ISlide *source, int index, ISlide **out);
/// Side by side; links from one of them to another lead to its copy there.
HRESULT duplicateSlides(const std::vector<ISlide *> &sources, int index, std::vector<zbase::tv_stdptr<ISlide>> *copies);
/// The same for the presentation of the layout, which may be another one, fitted to its size. The layout looks as that of the slide.
HRESULT copySlide(ISlide *source, ISlideBase *layout, int index, ISlide **out);

/// Links name slides by numbers, which mean others in another presentation.
class SlideLinks {
public:
    /// Links that the presentation has now stay as they are.
    explicit SlideLinks(IPresentation *target);
    /// Those that came in since lead to the copies, by their old numbers, or to those that the target has of
    /// them, now or once they come in.
    void adopt(IPresentation *source, const QHash<int, int> &copies = {}) const;
    /// Custom shows that they lead to come after them, with the slides that did and those that the target has of the others, under a
    /// new name where theirs is taken.
    void adoptShows(IPresentation *source, const QHash<int, int> &copies) const;

private:
    IPresentation *const m_target;
    int m_known = 0;
};

/// All shapes of a page in place of those of another one, with the page's transition and animations.
void copyContent(ISlideBase *source, ISlideBase *copy);
/// Effects may name shapes that the page doesn't have. What people add there gets other numbers, or it would vanish as a stranger wished.
void reserveMissingTargets(ISlideBase *page);
/// What add-ons and scripts remember of a page.
void copyTags(const IKTags *source, IKTags *copy);
