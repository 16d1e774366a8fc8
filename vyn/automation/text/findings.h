#pragma once
#include "core/base/core_object.h"

struct KFindTextMatcher;
struct IPresentation;
namespace vynoldapi {
struct Findings;
}

HRESULT findTexts(IKCoreObject *parent, IPresentation *presentation, const KFindTextMatcher &what, vynoldapi::Findings **out);
/// Words that no dictionary and no list of the user knows.
HRESULT findMistakes(IKCoreObject *parent, IPresentation *presentation, vynoldapi::Findings **out);
