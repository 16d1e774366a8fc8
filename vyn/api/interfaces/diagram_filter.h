#pragma once
// Units of designed shapes in a pane, as tools beside the slide and add-ons reach them.
#include "core/base/notify.h"

#include <QRectF>
#include <QString>

#include <vector>

namespace drawing {
class AbstractShape;
}

struct IBeautifyDiagramFilter {
    /// Leaves the unit, unless it is kept.
    virtual void exitDiagram() = 0;
    /// Its shapes changed. A unit that can't be seen any more is left.
    virtual void refreshDiagram() = 0;
    virtual std::vector<drawing::AbstractShape *> unitShapes() = 0;
    virtual QString unitName() const = 0; ///< empty without one
    // By its name; false when the slide has no such unit.
    virtual bool selectUnit(const QString &name) = 0;
    /// Shows its frame, while people keep what they have selected.
    virtual bool trackUnit(const QString &name) = 0;
    /// Around these shapes, with the margin of the frame. Twips of the slide.
    virtual QRectF frameRect(const std::vector<drawing::AbstractShape *> &shapes) = 0;
    /// Delete takes the whole unit.
    virtual bool unitSelected() const = 0;
    virtual bool selectionInUnit() = 0;
    /// An add-on works on the unit: it stays, whatever people click.
    virtual void setKeepActive(bool keep) = 0;
    virtual bool keepActive() const = 0;

protected:
    ~IBeautifyDiagramFilter() = default;
};

/// Told to the application's listeners.
struct ZavVirtualDiagramHelpBarNotify : zavNotify {
    enum Kind { Shown = 0x1250, Left = 0x1251, Deleted = 0x1257, BarWanted = 0x1258 };

    ZavVirtualDiagramHelpBarNotify(Kind kind, IKCoreObject *sender, const QString &unit, IBeautifyDiagramFilter *filter)
        : zavNotify(kind, sender)
        , unit(unit)
        , filter(filter)
    {
    }
    QString unit; ///< its name
    IBeautifyDiagramFilter *filter;
};
