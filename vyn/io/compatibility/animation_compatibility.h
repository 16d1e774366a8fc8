#pragma once
#include <functional>

namespace drawing {
class AbstractShape;
}
struct ISlideBase;

/// Which animations older programs can't play, or see only as a block that they don't understand.
namespace KAnimCompatibilityHelper {

/// Effects that bounce, and what begins with a bookmark of a medium.
bool hasP14Anim(ISlideBase *page);
/// isReplaced: shapes that become pictures of themselves, whose paragraphs nothing can move then.
bool needExportAnimation12(ISlideBase *page, const std::function<bool(const drawing::AbstractShape *)> &isReplaced = {});

}
