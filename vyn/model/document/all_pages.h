#pragma once
#include <functional>
#include <vector>

struct IPresentation;
struct ISlideBase;
namespace drawing {
class AbstractShape;
}

/// Slides with their notes pages, then masters with their layouts, then the masters of notes and handouts.
std::vector<ISlideBase *> allPages(IPresentation *presentation);

/// The shapes on all of them, groups before their members.
void visitAllShapes(IPresentation *presentation, const std::function<void(drawing::AbstractShape *)> &visit);
