#pragma once
// The diagram that the user works on, and what commands do with it.
#include "core/smartart/data_model.h"
#include "core/base/types.h"

#include <functional>

struct NamedText;
namespace drawing {
class GroupShape;
}
namespace drawing::smartart {
class Diagram;
}

namespace diagrams {
/// Selected as a whole or by its shapes; null without one.
drawing::GroupShape *active();
bool canChange();
/// The points whose shapes are selected, or in one of which somebody writes. Empty: the whole diagram.
QStringList points();

/// One undo step, after which the diagram is laid out anew. The edit answers the point that is selected then; a null
/// text changes nothing, with an empty one the selection stays.
using Edit = std::function<QString(drawing::smartart::Diagram &)>;
HRESULT change(const NamedText &name, const Edit &edit);
/// The same for one certain diagram, without any change of the selection.
HRESULT change(drawing::GroupShape *group, const NamedText &name, const Edit &edit);

/// On the slide in front, selected; in an empty placeholder if there is one.
HRESULT insert(const QString &layoutId, const drawing::smartart::DataModel *model = nullptr);

/// Windows lie above and say how layouts are chosen (null ends the command) and texts are written.
struct Windows {
    QString (*askForLayout)(const QString &now) = nullptr;
    void (*editTexts)(drawing::GroupShape *group) = nullptr;
};
void setWindows(const Windows &windows);
}
