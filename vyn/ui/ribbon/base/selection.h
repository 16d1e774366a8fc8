#pragma once
// What the user works on, as commands of the ribbon ask for it.
#include "core/base/ptr.h"

#include <QList>

struct ISlideBase;
struct IKVynView;
namespace drawing {
class AbstractShape;
}

namespace selection {
/// Groups count as one shape. Of the active view.
QList<drawing::AbstractShape *> shapes();
/// The only selected one, else null.
drawing::AbstractShape *singleShape();
/// A shape inside a diagram.
bool isDiagramElement(const drawing::AbstractShape *shape);
/// A whole diagram or shapes inside of one.
bool isDiagram();
IKVynView *view();
/// The slide, layout or master that the active view shows.
zbase::tv_stdptr<ISlideBase> slide();
}

/// Changes of the active document are refused.
bool isActiveDocumentReadOnly();
