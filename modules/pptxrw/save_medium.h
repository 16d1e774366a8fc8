#pragma once
#include "core/base/filter_medium.h"

#include <functional>

class KPresentation;
class QIODevice;

namespace pptxrw {

/// Writes a file to the medium, encrypted when the presentation has a password to open it.
HRESULT saveTo(
    const tagFILTERMEDIUM *medium, KPresentation *presentation, const std::function<HRESULT(QIODevice *)> &write);

}
