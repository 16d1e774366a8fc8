#pragma once
#include <functional>
#include <vector>

struct IPresentation;
struct ISlideBase;
namespace drawing {
class AbstractShape;
class GroupShape;
}

/// Slides with their notes pages, then masters with their layouts, then the masters of notes and handouts.
std::vector<ISlideBase *> allPages(IPresentation *presentation);

/// The shapes in a group or on a page, groups before their members.
void visitShapes(drawing::GroupShape *group, const std::function<void(drawing::AbstractShape *)> &visit);
/// Those on all pages.
void visitAllShapes(IPresentation *presentation, const std::function<void(drawing::AbstractShape *)> &visit);
