#pragma once
#include "core/base/types.h"

#include <QList>
#include <QString>

#include <functional>

class KVApplication;
class KVDocumentWindow;
class KVPresentation;
class KVSelection;
class QMimeData;
class QPointF;
class VynShapeTree;
struct IKShapeRange;
namespace drawing {
class AbstractShape;
}

/// Makes the objects of the running program, each with one reference. What scripts see of them is filled in by classes
/// above (vyn/automation), which hand their makers in before the program starts.
struct ScriptObjects {
    KVApplication *(*application)() = nullptr;
    KVPresentation *(*presentation)() = nullptr;
    KVDocumentWindow *(*documentWindow)() = nullptr;
    KVSelection *(*selection)() = nullptr;

    /// Puts what was dropped onto a page, its middle at the point (EMU), within the caller's step. Out come the new
    /// shapes, twice.
    HRESULT (*dropOntoPage)(const QMimeData *data, VynShapeTree *page, const QPointF &middle,
        QList<drawing::AbstractShape *> *added, IKShapeRange **range) = nullptr;

    /// Visits the files from which linked objects and charts are updated; what `change` answers takes the place of one. Within the
    /// caller's step.
    void (*eachUpdatedFile)(KVPresentation *presentation, const std::function<QString(const QString &)> &change) = nullptr;
    /// Before it is written: see KVynOleItemManager.
    void (*showOwnSlides)(KVPresentation *presentation) = nullptr;
    void (*expectOldPictures)(KVPresentation *presentation) = nullptr;
};
ScriptObjects &scriptObjects();
