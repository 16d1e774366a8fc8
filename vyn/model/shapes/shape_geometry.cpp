#include "vyn/model/shapes/shape_geometry.h"

#include "core/base/units.h"
#include "core/drawing/group_shape.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QTransform>

using drawing::AbstractShape;
using drawing::GroupShape;

static QSizeF pageSize(IPresentation *presentation)
{
    float width = 14400, height = 10800;
    IPageSetup *page = presentation ? presentation->pageSetup() : nullptr;
    if (page) {
        page->getSlideWidth(&width);
        page->getSlideHeight(&height);
    }
    return { static_cast<double>(width), static_cast<double>(height) };
}

/// The shape's rectangle in the space that begins at the corner of its group, as large as it shows there; and the way
/// from the shape's own corner to the slide.
static QRectF placeOf(const AbstractShape *shape, QTransform *toSlide)
{
    QTransform outer;
    QRectF rect(shape->offset(), shape->extents());
    if (const GroupShape *group = shape->parentGroup()) {
        const QRectF around = placeOf(group, &outer);
        const QSizeF space = group->childExtents();
        const double scaleX = space.width() > 0 ? around.width() / space.width() : 1;
        const double scaleY = space.height() > 0 ? around.height() / space.height() : 1;
        rect.translate(-group->childOffset());
        const QPointF center(rect.center().x() * scaleX, rect.center().y() * scaleY);
        rect = drawing::calcSubShapeGeometry(rect, scaleX, scaleY, shape->rotation());
        rect.moveCenter(center);
    }
    const QPointF center = rect.center();
    *toSlide = QTransform::fromTranslate(rect.x() - center.x(), rect.y() - center.y())
        * QTransform::fromScale(shape->horizontalFlipped() ? -1 : 1, shape->verticalFlipped() ? -1 : 1)
        * QTransform().rotate(shape->rotation().degree()) * QTransform::fromTranslate(center.x(), center.y()) * outer;
    return rect;
}

QRectF calcShapeAchorRect(const AbstractShape *shape)
{
    if (!shape)
        return {};
    if (shape->isBackground()) {
        ISlideBase *slide = getSlideBase(shape);
        return slide ? QRectF(QPointF(), pageSize(slide->getPresentation())) : QRectF();
    }
    QTransform toSlide;
    const QSizeF size = placeOf(shape, &toSlide).size() / EmuPerTwip;
    const QPointF center = toSlide.map(QPointF(size.width() / 2, size.height() / 2) * EmuPerTwip) / EmuPerTwip;
    return { center - QPointF(size.width(), size.height()) / 2, size };
}

QSizeF adjustShapeSizeToPage(const QSizeF &size, const QSizeF &page)
{
    return size.width() <= page.width() && size.height() <= page.height() ? size : size.scaled(page, Qt::KeepAspectRatio);
}
