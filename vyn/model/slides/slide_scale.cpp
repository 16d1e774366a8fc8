#include "vyn/model/slides/slide_scale.h"

#include "core/base/ptr.h"
#include "core/base/units.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/picture_crop.h"
#include "core/drawing/picture_tools.h"
#include "core/layer/layer_types.h"
#include "core/paint/variant_image.h"
#include "vyn/model/animation/timing_root.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"

#include <QRectF>

#include <algorithm>
#include <cmath>

using drawing::AbstractShape;
using zbase::tv_stdptr;

double KSlideScale::getWidthRatio() const
{
    return m_old.width() > 0 ? m_new.width() / m_old.width() : 1;
}

double KSlideScale::getHeightRatio() const
{
    return m_old.height() > 0 ? m_new.height() / m_old.height() : 1;
}

double KSlideScale::getShapeScalingRatio() const
{
    constexpr double One = 1.0001;
    const double width = getWidthRatio(), height = getHeightRatio();
    const double smaller = qMin(width, height);
    const bool grows = width > One && height > One, shrinks = width < One && height < One;
    switch (m_mode) {
    case ScaleSlideMode::EnsureFit:
        return grows ? 1 : smaller;
    case ScaleSlideMode::Maximize:
        return grows ? smaller : shrinks ? 1 : qMax(width, height);
    default:
        return smaller;
    }
}

double KSlideScale::getPlaceholderScalingRatio() const
{
    if (m_mode == ScaleSlideMode::Fit || m_old.isEmpty())
        return qMin(getWidthRatio(), getHeightRatio());
    // Text is made for a slide of ordinary proportions; a taller one does not make it larger.
    const auto textHeight = [](const QSizeF &size) { return qMin(size.height(), 0.75 * size.width()); };
    return textHeight(m_new) / textHeight(m_old);
}

static std::vector<AbstractShape *> shapesOf(ISlideBase *page)
{
    return page ? collectSlideShapes(page, [](AbstractShape *) { return true; }) : std::vector<AbstractShape *>();
}

// -------------------------------------------------------------------------------------------------- masters, layouts

/// Stretches the box that the shape takes on the page. One that lies on its side is as wide there as it is high.
static void stretch(AbstractShape *shape, double x, double y)
{
    const double angle = std::fmod(std::fmod(shape->rotation().degree(), 180) + 180, 180);
    const bool isOnSide = angle >= 45 && angle < 135;
    if (!shape->hasExtents() || !isOnSide) {
        if (shape->hasOffset())
            shape->setOffset({ shape->offset().x() * x, shape->offset().y() * y });
        if (shape->hasExtents())
            shape->setExtents({ shape->extents().width() * x, shape->extents().height() * y });
        return;
    }
    QRectF place(shape->offset(), shape->extents());
    const QPointF center(place.center().x() * x, place.center().y() * y);
    place.setSize({ place.width() * y, place.height() * x });
    place.moveCenter(center);
    if (shape->hasOffset())
        shape->setOffset(place.topLeft());
    shape->setExtents(place.size());
}

void KSlideScale::updateMasterShapeState(AbstractShape *shape, bool withText) const
{
    stretch(shape, getWidthRatio(), getHeightRatio());
    if (withText)
        changeShapeTextFont(shape, true);
}

/// How much there is to see: edges, not the slow changes of skies.
static int edgesIn(const QImage &grey, const QRect &part)
{
    constexpr int Plain = 16;
    int edges = 0;
    for (int y = qMax(1, part.top()); y <= part.bottom(); ++y) {
        const uchar *line = grey.constScanLine(y), *above = grey.constScanLine(y - 1);
        for (int x = qMax(1, part.left()); x <= part.right(); ++x)
            edges += qAbs(line[x] - line[x - 1]) > Plain || qAbs(line[x] - above[x]) > Plain;
    }
    return edges;
}

/// Cuts less at one side and more at the other where that spares a logo, but no more than it takes: words lie on the picture.
static void spareEdges(drawing::Fill &picture)
{
    constexpr int Fine = 200, Steps = 3;
    const drawing::RelativeRectangle even = picture.sourceRectangle();
    IKBlipAtom *atom = even.isNull() ? nullptr : picture.blip().blipAtom();
    const QImage pixels = atom ? atom->image().toImage({ Fine, Fine }) : QImage();
    if (pixels.isNull())
        return;
    const QImage grey = pixels.scaled(Fine, Fine, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).convertToFormat(QImage::Format_Grayscale8);
    const int all = edgesIn(grey, grey.rect());
    const auto lost = [&](const drawing::RelativeRectangle &cut) { return all - edgesIn(grey, cut.of(QRectF(grey.rect())).toRect()); };
    const int most = lost(even) / 2;
    for (int step = 1; step <= Steps; ++step) {
        for (const double by : { -double(step) / Steps, double(step) / Steps }) {
            const drawing::RelativeRectangle cut(even.left * (1 + by), even.top * (1 + by), even.right * (1 - by), even.bottom * (1 - by));
            if (lost(cut) < most)
                return picture.setSourceRectangle(cut);
        }
    }
}

/// A picture behind the page that had its own proportions keeps them: faces would become broad.
void KSlideScale::coverBackground(ISlideBase *page) const
{
    constexpr double Same = 0.01;
    VynBackground *background = page->getBackground(0);
    drawing::Fill fill = background && background->hasFillProp() ? background->fill() : drawing::Fill();
    if (fill.type() != drawing::FillPicture || !fill.isStretched() || !fill.stretchRectangle().isNull())
        return;
    const drawing::RelativeRectangle cut = fill.sourceRectangle();
    const QSizeF natural = drawing::naturalSizeOf(fill);
    const QSizeF seen(natural.width() * (1 - cut.left - cut.right), natural.height() * (1 - cut.top - cut.bottom));
    if (seen.isEmpty() || std::abs(seen.width() / seen.height() * m_old.height() / m_old.width() - 1) > Same)
        return;
    drawing::cropToCover(fill, m_new);
    spareEdges(fill);
    background->setFill(fill);
}

void KSlideScale::updateMasterShapeState(ISlideBase *page) const
{
    coverBackground(page);
    const QSizeF slide = m_old * EmuPerTwip;
    const auto keepsForm = [&slide](const AbstractShape *shape) {
        constexpr double Across = 0.9, Square = 0.02;
        const QSizeF size = shape->extents();
        const bool isRound = std::abs(size.width() - size.height()) < Square * size.width();
        return shape->hasExtents() && size.width() < Across * slide.width() && size.height() < Across * slide.height()
            && (shape->isPicture() || shape->testLock(drawing::LockAspect) || isRound);
    };
    for (AbstractShape *shape : shapesOf(page)) {
        const QSizeF size = keepsForm(shape) ? shape->extents() : QSizeF();
        updateMasterShapeState(shape, true);
        if (size.isEmpty())
            continue;
        QRectF place(shape->offset(), shape->extents());
        const QPointF center = place.center();
        place.setSize(size * qMin(getWidthRatio(), getHeightRatio()));
        place.moveCenter(center);
        shape->setOffset(place.topLeft());
        shape->setExtents(place.size());
    }
}

void KSlideScale::updateMasterAndLayoutShapeState(IMaster *master, MasterShapes shapes) const
{
    const auto update = [this, shapes](ISlideBase *page) {
        switch (shapes) {
        case MasterShapes::Stretched: return updateMasterShapeState(page);
        case MasterShapes::Proportional: return updateMasterShapeStateByAspectRatio(page);
        }
    };
    update(master);
    changeMasterStyleTextFont(master);
    for (ISlideBase *layout : followingSlides(master))
        update(layout);
}

// ------------------------------------------------------------------------------------------------------------- slides

KSlideScale KSlideScale::toPagesOf(IPresentation *target, const QSizeF &from)
{
    constexpr double Same = 1;
    const QSizeF to = slideSize(target);
    const bool isSame = from.isEmpty() || (qAbs(from.width() - to.width()) <= Same && qAbs(from.height() - to.height()) <= Same);
    return KSlideScale(isSame ? to : from, to, ScaleSlideMode::Fit);
}

QTransform KSlideScale::wayOfSlideShapes() const
{
    const double ratio = getShapeScalingRatio();
    const QSizeF margin = (m_new - m_old * ratio) / 2 * EmuPerTwip;
    return { ratio, 0, 0, ratio, margin.width(), margin.height() };
}

void KSlideScale::updateSlideShapeState(ISlideBase *slide, const std::vector<VynIndividualShape *> &placed) const
{
    coverBackground(slide);
    const QTransform way = wayOfSlideShapes();
    const double ratio = way.m11();
    const QPointF shift(way.dx(), way.dy());
    for (AbstractShape *shape : shapesOf(slide)) {
        if (shape->hasOffset())
            shape->setOffset(shape->offset() * ratio + shift);
        // Letters that are too large for their columns would break for a moment, and rows that grew stay high.
        const bool areLettersFirst = shape->hasTable() && ratio < 1;
        const bool keepsWidth = shape->hasTable() && std::find(placed.begin(), placed.end(), shape) != placed.end();
        if (areLettersFirst)
            changeShapeTextFont(shape, false);
        if (shape->hasExtents() && std::abs(ratio - 1) > 1e-12)
            shape->setExtents({ shape->extents().width() * (keepsWidth ? 1 : ratio), shape->extents().height() * ratio });
        if (!areLettersFirst)
            changeShapeTextFont(shape, false);
    }
    tv_stdptr<IComments> comments;
    if (auto *own = dynamic_cast<ISlide *>(slide))
        own->getComments(comments.put());
    for (int i = 0; comments && i < comments->Count(); ++i) {
        tv_stdptr<IComment> comment;
        int x = 0, y = 0;
        if (SUCCEEDED(comments->Item(i, comment.put())) && SUCCEEDED(comment->GetPosition(&x, &y)))
            comment->SetPosition(qRound(x * ratio + shift.x() / EmuPerTwip), qRound(y * ratio + shift.y() / EmuPerTwip));
    }
    const double wayX = ratio / getWidthRatio(), wayY = ratio / getHeightRatio();
    tv_stdptr<ITimingRoot> timing;
    if ((std::abs(wayX - 1) > 1e-6 || std::abs(wayY - 1) > 1e-6) && SUCCEEDED(slide->getTimingRoot(timing.put())))
        timing->ScaleWays(wayX, wayY);
}

/// A picture or a filled box from edge to edge, upright.
static bool covers(const AbstractShape *shape, const QSizeF &page)
{
    constexpr double Nearly = 0.01;
    const auto *own = dynamic_cast<const VynIndividualShape *>(shape);
    if (!own || !own->hasOffset() || !own->hasExtents() || own->rotation().degree() != 0 || own->hasMedia() || own->hasGraphicData())
        return false;
    const double edge = Nearly * page.width();
    return (own->isPicture() || (own->geometryType() == drawing::ShapeRect && own->fillFetcher().isVisible()))
        && QRectF(own->offset(), own->extents()).contains(QRectF(QPointF(), page).adjusted(edge, edge, -edge, -edge));
}

/// Pictures behind a few words may lose their edges. One that lies there alone may be a scanned page, and labels and arrows
/// belong to places of a figure.
static bool isBackdropFor(const std::vector<AbstractShape *> &others)
{
    bool isWritten = false, hasBox = false;
    for (AbstractShape *shape : others) {
        if (shape->isPlaceholder() && !hasContent(shape))
            continue;
        if (shapeText(shape).isEmpty() || (hasBox && !shape->isPlaceholder()))
            return false;
        isWritten = true;
        hasBox |= !shape->isPlaceholder();
    }
    return isWritten;
}

/// Its picture grows with it; what was cropped away before stays away.
static void coverWith(AbstractShape *shape, const QRectF &page)
{
    drawing::PictureCrop crop(shape);
    const double growth = qMax(page.width() / crop.frame.width(), page.height() / crop.frame.height());
    crop.picture = { page.center() + (crop.picture.topLeft() - crop.frame.center()) * growth, crop.picture.size() * growth };
    crop.frame = page;
    shape->setOffset(page.topLeft());
    shape->setExtents(page.size());
    if (drawing::pictureOf(shape).isStretched())
        crop.store(shape);
}

void KSlideScale::updateNewSlideShapeState(ISlideBase *slide, LayoutSize layout) const
{
    const PlaceholderShapes placed = layout == LayoutSize::New ? objectsInPlaces(slide) : PlaceholderShapes();
    std::vector<AbstractShape *> covering = shapesOf(slide);
    const auto others = std::stable_partition(
        covering.begin(), covering.end(), [this](const AbstractShape *shape) { return covers(shape, m_old * EmuPerTwip); });
    const bool isBackdrop = isBackdropFor({ others, covering.end() });
    covering.erase(others, covering.end());
    updateSlideShapeState(slide, placed);
    for (VynIndividualShape *object : placed)
        applyPlaceholderToShape(object, object->follow());
    for (AbstractShape *shape : covering) {
        if (isBackdrop || !drawing::hasPicture(shape))
            coverWith(shape, { QPointF(), m_new * EmuPerTwip });
        else
            slide->setDisplayMasterShapes(false); // nobody saw them
    }
}

// -------------------------------------------------------------------------------------------------------------- notes

/// It lies where the notes master has it, and follows that.
static bool followsMaster(const VynIndividualShape *shape)
{
    return !shape->hasOffset() && !shape->hasExtents();
}

void KSlideScale::updateNotespageShapeState(VynIndividualShape *shape) const
{
    if (followsMaster(shape))
        return;
    const double x = getWidthRatio(), y = getHeightRatio();
    const drawing::Transform2D *place = shape->transform2DFetcher();
    if (shape->placeholderType() != PlaceholderSlideImage || !shape->isPlaceholder() || !place) {
        stretch(shape, x, y);
        return;
    }
    const QRectF image = place->rect();
    const QSizeF size = image.size() * y;
    shape->synTransform2dData();
    shape->setOffset({ image.center().x() * x - size.width() / 2, image.y() * y });
    shape->setExtents(size);
}

void KSlideScale::updateNotespageShapeState(ISlideBase *notes) const
{
    for (AbstractShape *shape : shapesOf(notes)) {
        if (auto *individual = dynamic_cast<VynIndividualShape *>(shape))
            updateNotespageShapeState(individual);
        else
            stretch(shape, getWidthRatio(), getHeightRatio());
    }
}

void KSlideScale::changeNotespageImageSlidePh(ISlideBase *notes) const
{
    if (!notes || m_new.isEmpty())
        return;
    // The image of a very wide slide would reach beyond the paper, so it becomes lower, until the slide is narrower again.
    const QSizeF paper = notesSize(notes->getPresentation()) * EmuPerTwip;
    const double widest = paper.width() * 0.9, usualHeight = paper.height() * 0.3375;
    std::vector<VynIndividualShape *> images;
    notes->getPlaceholderShapes(images, PlaceholderSlideImage);
    for (VynIndividualShape *image : images) {
        const drawing::Transform2D *place = image->transform2DFetcher();
        if (!place || followsMaster(image))
            continue;
        const QRectF old = place->rect();
        const double aspect = m_new.width() / m_new.height(), most = std::max(widest, old.width());
        double height = old.width() > widest * 0.999 ? std::max(old.height(), usualHeight) : old.height();
        height = std::min(height, most / aspect);
        const double width = height * aspect;
        image->synTransform2dData();
        image->setOffset({ old.center().x() - width / 2, old.y() });
        image->setExtents({ width, height });
    }
}

/// From the notes page that the default objects are made for to that of the presentation.
static KSlideScale notesScale(IPresentation *presentation)
{
    constexpr QSizeF Default(10800, 14400);
    float width = Default.width(), height = Default.height();
    if (IPageSetup *setup = presentation->pageSetup()) {
        setup->getNotesWidth(&width);
        setup->getNotesHeight(&height);
    }
    return { Default, QSizeF(width, height), ScaleSlideMode::Fit };
}

void rescaleNotesMasterPlaceholder(ISlideBase *master, VynIndividualShape *shape)
{
    const int type = master && shape && shape->isPlaceholder() ? master->getSlideLayer()->getLayerType() : 0;
    if (type == LayerType::NotesMaster)
        notesScale(master->getPresentation()).updateNotespageShapeState(shape);
    else if (type == LayerType::HandoutMaster)
        notesScale(master->getPresentation()).updateMasterShapeState(shape, false);
}
