#pragma once
#include "core/base/types.h"

#include <vector>

class KPresentation;
struct IMaster;
struct ISlide;

/// Copies of slides of another presentation, in the caller's step. withDesign: they bring their designs along, unless there
/// are equal ones; else they take that of the slide before.
HRESULT insertSlides(const std::vector<ISlide *> &sources, KPresentation *target, int position, bool withDesign);

/// Where slides were copied: what they say of their presentation may hold here, too.
enum class SlidesFrom { Here, Elsewhere };

/// Those of which the figures stay what people wrote when they take the design unasked: its font may be a stranger's that only has the name of
/// theirs. kept gets the designs of the others.
std::vector<ISlide *> keepingLetters(const std::vector<ISlide *> &slides, IMaster *design, std::vector<IMaster *> *kept);

/// Slides that came in with designs of their own take this one, and those go again. before: masters that were there before them.
HRESULT joinDesign(const std::vector<ISlide *> &slides, SlidesFrom origin, IMaster *design, const std::vector<IMaster *> &before);
