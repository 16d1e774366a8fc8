/*
 * Filters files that are dragged over a view and offers the pictures among them to a callback.
 * enter builds the list and asks without a point whether it is welcome; drop hands over the same
 * list with the point. In between m_pictures holds it, until drop or leave clears it.
 */
#include "modules/player/picture_drop.h"

#include "core/base/files_beside.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/io/clipboard/paste_formats.h"

#include <QUrl>

IZAVDropTargetManager *PictureDrop::createFor(IKView *view, Take take)
{
    const auto target = zbase::adoptPtr(zbase::KComObject<PictureDrop>::create());
    target->m_take = std::move(take);
    IZAVDropTargetManager *manager = nullptr;
    _zav_CreateDropTargetManager(view, &manager);
    manager->registerTarget(IZAVDropTargetManager::Last, target.get());
    return manager;
}

HRESULT PictureDrop::enter(const QMimeData *data, ZavDropParam *param)
{
    QList<QUrl> pictures;
    for (const QString &file : filesIn(data)) {
        if (familyOfFile(file) == QLatin1String("image") && ownFileBehind(file).isEmpty()) // nobody is asked before an audience
            pictures.append(QUrl::fromLocalFile(file));
    }
    // Other files in the same drag are left out without refusing the rest: of two pictures and a
    // text, the two pictures are offered.
    if (pictures.isEmpty())
        return NotHandled;
    m_pictures = std::make_unique<QMimeData>();
    m_pictures->setUrls(pictures);
    return m_take(*m_pictures, nullptr) ? over(param) : NotHandled;
}

HRESULT PictureDrop::over(ZavDropParam *param)
{
    // The files stay where they are.
    *param->effect = *param->effect & ZavDropParam::Copy;
    return S_OK;
}

HRESULT PictureDrop::leave()
{
    m_pictures.reset();
    return S_OK;
}

HRESULT PictureDrop::drop(const QMimeData *, ZavDropParam *param)
{
    // Moving it out ends the drag even if the callback refuses. Without pictures from enter the
    // drop fails.
    const std::unique_ptr<QMimeData> pictures = std::move(m_pictures);
    const QPoint point(int(param->point.x), int(param->point.y));
    return pictures && m_take(*pictures, &point) ? S_OK : E_FAIL;
}
