#pragma once
#include "core/base/com_object.h"
#include "core/layer/drop_target.h"

#include <QMimeData>
#include <QPoint>

#include <functional>
#include <memory>

/// Takes pictures that are dropped onto a running show.
class PictureDrop : public IKDropTarget {
    Z_MAP_BEGIN(PictureDrop)
    Z_ITEM(IKDropTarget)
    Z_MAP_END
public:
    /// Gets nothing but the pictures, and where they fall in the view; null while they are only held over it. False refuses them.
    using Take = std::function<bool(const QMimeData &pictures, const QPoint *point)>;
    /// Drops of a view that this takes, with one reference for the caller.
    static IZAVDropTargetManager *createFor(IKView *view, Take take);

    HRESULT enter(const QMimeData *data, ZavDropParam *param) override;
    HRESULT over(ZavDropParam *param) override;
    HRESULT leave() override;
    HRESULT drop(const QMimeData *data, ZavDropParam *param) override;

private:
    Take m_take;
    std::unique_ptr<QMimeData> m_pictures; ///< that are held over the show
};
