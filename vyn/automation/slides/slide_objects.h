#pragma once
// The automation objects of slides, made anew for whoever asks. Out-parameters come with a reference.
#include "core/base/types.h"

#include <vector>

struct IKCoreObject;
struct ISlide;
struct ISlideBase;
namespace oldapi {
struct SlideEx;
}
namespace vynoldapi {
struct SlideRange;
struct Slides;
struct _Slide;
}
class KVPresentation;

HRESULT createSlides(KVPresentation *presentation, vynoldapi::Slides **out);
/// The parent is the presentation; for the notes page of a slide, likewise.
HRESULT createSlide(IKCoreObject *parent, ISlideBase *slide, vynoldapi::_Slide **out);
/// Of any page: a slide, notes page, layout or master.
HRESULT createPageObject(IKCoreObject *parent, ISlideBase *page, IKCoreObject **out);
/// Slides or notes pages, in this order.
HRESULT createSlideRange(IKCoreObject *parent, const std::vector<ISlideBase *> &slides, vynoldapi::SlideRange **out);
HRESULT createSlideEx(IKCoreObject *parent, ISlide *slide, oldapi::SlideEx **out);
