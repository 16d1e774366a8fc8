#pragma once
// The automation objects of slides, made anew for whoever asks. Out-parameters come with a reference.
#include "core/base/types.h"

struct IKCoreObject;
struct ISlide;
struct IUnknown;
namespace vynoldapi {
struct Slides;
struct _Slide;
}
class KVPresentation;

HRESULT createSlides(KVPresentation *presentation, vynoldapi::Slides **out);
HRESULT createSlide(IKCoreObject *parent, ISlide *slide, vynoldapi::_Slide **out);
