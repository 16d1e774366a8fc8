#pragma once
#include <vector>

struct IPresentation;
struct ISlideBase;

/// Slides with their notes pages, then masters with their layouts, then the masters of notes and handouts.
std::vector<ISlideBase *> allPages(IPresentation *presentation);
