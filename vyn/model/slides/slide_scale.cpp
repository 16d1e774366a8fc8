#include "vyn/model/slides/slide_scale.h"

#include "core/base/ptr.h"
#include "core/base/units.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/picture_crop.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape_place.h"
#include "core/layer/layer_types.h"
#include "core/paint/variant_image.h"
#include "core/text/text_frame.h"
#include "vyn/model/animation/timing_root.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_geometry.h"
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

/// One that lies on its side is as wide on the page as it is high.
static bool isOnSide(const AbstractShape *shape)
{
    const double angle = std::fmod(std::fmod(shape->rotation().degree(), 180) + 180, 180);
    return angle >= 45 && angle < 135;
}

static QSizeF seenSize(const AbstractShape *shape, const QSizeF &size) { return isOnSide(shape) ? size.transposed() : size; }

static void place(AbstractShape *shape, const QPointF &center, const QSizeF &size)
{
    shape->setOffset(center - QPointF(size.width(), size.height()) / 2);
    shape->setExtents(size);
}

/// Stretches the box that the shape takes on the page.
static void stretch(AbstractShape *shape, double x, double y)
{
    if (shape->hasExtents() && isOnSide(shape)) {
        const QPointF center = QRectF(shape->offset(), shape->extents()).center();
        return place(shape, { center.x() * x, center.y() * y }, { shape->extents().width() * y, shape->extents().height() * x });
    }
    if (shape->hasOffset())
        shape->setOffset({ shape->offset().x() * x, shape->offset().y() * y });
    if (shape->hasExtents())
        shape->setExtents({ shape->extents().width() * x, shape->extents().height() * y });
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

/// Whether a cut takes something of a line of words or a small logo that stands alone on plain ground.
static bool cutsIntoWords(const QImage &grey, const drawing::RelativeRectangle &cut)
{
    constexpr int Few = 4, Small = 4; // edges in a plain line, one part of so many
    const QRect kept = cut.of(QRectF(grey.rect())).toRect();
    const bool isAtSides = kept.width() < grey.width();
    const int count = isAtSides ? grey.width() : grey.height(), first = isAtSides ? kept.left() : kept.top(), last = isAtSides ? kept.right() : kept.bottom();
    int start = 0;
    for (int line = 0; line < count; ++line) {
        if (edgesIn(grey, isAtSides ? QRect(line, 0, 1, grey.height()) : QRect(0, line, grey.width(), 1)) > Few)
            continue;
        // What reaches the edge of the picture is no more than a part of something.
        if (start > 1 && line > start && line - start < count / Small && (start < first || line - 1 > last))
            return true;
        start = line + 1;
    }
    return false;
}

/// Cuts less at one side and more at the other where that spares a logo, but no more than it takes: words lie on the picture. Where
/// something would go all the same, the picture is stretched a little.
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
            if (lost(cut) < most && !cutsIntoWords(grey, cut))
                return picture.setSourceRectangle(cut);
        }
    }
    constexpr double MostStretched = 1.5; // from wide slides to those of a phone, people would be thin as sticks
    const QSizeF kept = even.of(QRectF(0, 0, 1, 1)).size();
    if (std::min(kept.width(), kept.height()) * MostStretched >= 1 && cutsIntoWords(grey, even))
        picture.removeSourceRectangle();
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

constexpr double Across = 0.9; // of the page

/// Logos, and groups with one, unless they reach across the page.
static bool keepsForm(const AbstractShape *shape, const QSizeF &page)
{
    constexpr double Square = 0.02;
    const QSizeF size = shape->extents();
    if (!shape->hasExtents() || size.width() >= Across * page.width() || size.height() >= Across * page.height())
        return false;
    const bool isRound = std::abs(size.width() - size.height()) < Square * size.width();
    if (shape->isPicture() || shape->testLock(drawing::LockAspect) || isRound)
        return true;
    const auto *group = dynamic_cast<const drawing::GroupShape *>(shape);
    for (int i = 0; group && i < group->childCount(); ++i) {
        if (keepsForm(group->childAt(i), page))
            return true;
    }
    return false;
}

/// Where a length lies that became another than its stretched one: in the margin it stays in line with what else begins or ends
/// there, elsewhere above the middle of its column.
static double centerOf(double center, double length, double area, double ratio, double newLength)
{
    constexpr double Margin = 0.125;
    const double before = center - length / 2, free = area - length, moved = (ratio * length - newLength) / 2;
    return center * ratio + (before < free * Margin ? -moved : before > free * (1 - Margin) ? moved : 0);
}

static void keepForm(AbstractShape *shape, const QRectF &old, const QRectF &area, const QSizeF &stretched, const QSizeF &size)
{
    const QSizeF was = seenSize(shape, old.size()), is = seenSize(shape, size);
    const QPointF center = old.center() - area.topLeft();
    place(shape, area.topLeft() + QPointF(centerOf(center.x(), was.width(), area.width(), stretched.width(), is.width()), centerOf(center.y(), was.height(), area.height(), stretched.height(), is.height())), size);
}

/// Also in a band from edge to edge, which was stretched with all that lies in it.
static void keepFormsInside(const drawing::GroupShape *group, const QSizeF &page, const QSizeF &ratio, double growth)
{
    const QRectF area(group->childOffset(), group->childExtents());
    for (int i = 0; i < group->childCount(); ++i) {
        AbstractShape *shape = group->childAt(i);
        const QRectF old(shape->offset(), shape->extents());
        const QSizeF seen = seenSize(shape, ratio);
        if (keepsForm(shape, page))
            keepForm(shape, old, area, { 1, 1 }, { old.width() * growth / seen.width(), old.height() * growth / seen.height() });
        else if (const auto *inner = dynamic_cast<const drawing::GroupShape *>(shape))
            keepFormsInside(inner, page, ratio, growth);
    }
}

/// Words may stand in the empty half of a half circle.
static QRectF seenBox(const AbstractShape *shape)
{
    QRectF box;
    for (const QPainterPath &part : filledParts(*shape))
        box |= drawing::ownToParent(*shape).map(part).boundingRect();
    return box;
}

/// Words that end or begin just beside a logo go on doing so.
static void keepDistance(AbstractShape *words, const QRectF &old, const KSlideScale::MovedBoxes &logos, double nearby, double ratio)
{
    QRectF place(words->offset(), words->extents());
    for (const auto &[before, after] : logos) {
        const double left = old.left() - before.right(), right = before.left() - old.right();
        if (before.center().y() < old.top() || before.center().y() > old.bottom())
            continue;
        if (right >= 0 && right < nearby)
            place.setRight(after.left() - right * ratio);
        else if (left >= 0 && left < nearby)
            place.setLeft(after.right() + left * ratio);
    }
    if (place.width() < old.width() * ratio / 2)
        return;
    words->setOffset(place.topLeft());
    words->setExtents(place.size());
}

KSlideScale::MovedBoxes KSlideScale::updateMasterShapeState(ISlideBase *page, MovedBoxes logos) const
{
    constexpr double Nearby = 0.1;
    coverBackground(page);
    const QRectF area(QPointF(), m_old * EmuPerTwip);
    const QSizeF ratio(getWidthRatio(), getHeightRatio());
    // Like words, so that they are as before when the old size comes back.
    const double growth = getPlaceholderScalingRatio();
    std::vector<std::pair<AbstractShape *, QRectF>> words;
    for (AbstractShape *shape : shapesOf(page)) {
        const QRectF old(shape->offset(), shape->extents()), seen = seenBox(shape);
        const bool isLogo = keepsForm(shape, area.size());
        // Photos from top to bottom lose something at their sides. Bands often end in words or a logo.
        const bool isPhoto = !isLogo && drawing::hasPicture(shape) && drawing::pictureOf(shape).isStretched() && old.height() >= Across * area.height();
        drawing::PictureCrop crop(shape);
        updateMasterShapeState(shape, true);
        if (isPhoto) {
            crop.takeFrame({ shape->offset(), shape->extents() });
            crop.store(shape);
        }
        if (isLogo) {
            keepForm(shape, old, area, ratio, old.size() * growth);
            if (!shape->isPlaceholder())
                logos.emplace_back(seen, seenBox(shape));
        } else if (const auto *group = dynamic_cast<const drawing::GroupShape *>(shape)) {
            keepFormsInside(group, area.size(), ratio, growth);
        } else if (shape->isPlaceholder() && shape->hasExtents() && !isOnSide(shape)) {
            words.emplace_back(shape, old);
        }
    }
    for (const auto &[shape, old] : words)
        keepDistance(shape, old, logos, Nearby * area.width(), ratio.width());
    return logos;
}

void KSlideScale::updateMasterAndLayoutShapeState(IMaster *master, MasterShapes shapes) const
{
    MovedBoxes logos;
    if (shapes == MasterShapes::Stretched)
        logos = updateMasterShapeState(master);
    else
        updateMasterShapeStateByAspectRatio(master);
    changeMasterStyleTextFont(master);
    for (ISlideBase *layout : followingSlides(master)) {
        if (shapes == MasterShapes::Stretched)
            updateMasterShapeState(layout, layout->displayMasterShapes() ? logos : MovedBoxes());
        else
            updateMasterShapeStateByAspectRatio(layout);
    }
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
    // What lies in a place of the layout is written as large as the words there.
    const KSlideScale inPlaces(m_old, m_old * getPlaceholderScalingRatio(), ScaleSlideMode::Fit);
    // On lower slides a long table would lose its last rows by that.
    const auto isTooHighNow = [this](const AbstractShape *shape, double growth) {
        constexpr double Most = 0.7; // of the slide, below a title
        const double height = shape->hasTable() && shape->hasExtents() ? shape->extents().height() / EmuPerTwip : 0;
        return height * growth / m_new.height() > std::max(height / m_old.height(), Most);
    };
    for (AbstractShape *shape : shapesOf(slide)) {
        const bool isPlaced = std::find(placed.begin(), placed.end(), shape) != placed.end();
        const KSlideScale &scale = isPlaced && !isTooHighNow(shape, inPlaces.getShapeScalingRatio()) ? inPlaces : *this;
        const double growth = scale.getShapeScalingRatio();
        if (shape->hasOffset())
            shape->setOffset(shape->offset() * ratio + shift);
        // Letters that are too large for their columns would break for a moment, and rows that grew stay high.
        const bool areLettersFirst = shape->hasTable() && growth < 1;
        if (areLettersFirst)
            scale.changeShapeTextFont(shape, false);
        if (shape->hasExtents() && std::abs(growth - 1) > 1e-12)
            shape->setExtents({ shape->extents().width() * (isPlaced && shape->hasTable() ? 1 : growth), shape->extents().height() * growth });
        if (!areLettersFirst)
            scale.changeShapeTextFont(shape, false);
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

/// Only another page cut it: both sides alike, in one direction. That comes back where there is room for it.
static bool isCutByPage(const drawing::PictureCrop &crop)
{
    const QPointF way = crop.picture.center() - crop.frame.center();
    const QSizeF more = crop.picture.size() - crop.frame.size();
    return way.manhattanLength() < 2 * EmuPerTwip && qMin(qAbs(more.width()), qAbs(more.height())) < 2 * EmuPerTwip;
}

/// Words in a box that grows around them stay with the shapes that lie on it.
static void keepWordsInPlace(AbstractShape *shape, const QRectF &page)
{
    if (shapeText(shape).isEmpty())
        return;
    const QRectF old(shape->offset(), shape->extents());
    const QMargins inset = shape->textFrame()->textInset();
    const auto grown = [](int side, double by) { return qMax(0, qRound(side + by)); };
    shape->textFrame()->setTextInset({ grown(inset.left(), old.left() - page.left()), grown(inset.top(), old.top() - page.top()),
        grown(inset.right(), page.right() - old.right()), grown(inset.bottom(), page.bottom() - old.bottom()) });
}

/// Its picture grows with it; what people cropped away stays away.
static void coverWith(AbstractShape *shape, const QRectF &page)
{
    keepWordsInPlace(shape, page);
    drawing::PictureCrop crop(shape);
    const QSizeF shown = isCutByPage(crop) ? crop.picture.size() : crop.frame.size();
    const double growth = qMax(page.width() / shown.width(), page.height() / shown.height());
    crop.picture = { page.center() + (crop.picture.topLeft() - crop.frame.center()) * growth, crop.picture.size() * growth };
    crop.frame = page;
    shape->setOffset(page.topLeft());
    shape->setExtents(page.size());
    if (drawing::pictureOf(shape).isStretched())
        crop.store(shape);
}

bool KSlideScale::updateWithBackdrops(ISlideBase *slide, const std::vector<VynIndividualShape *> &placed) const
{
    std::vector<AbstractShape *> covering = shapesOf(slide);
    const auto others = std::stable_partition(
        covering.begin(), covering.end(), [this](const AbstractShape *shape) { return covers(shape, m_old * EmuPerTwip); });
    const bool isBackdrop = isBackdropFor({ others, covering.end() });
    covering.erase(others, covering.end());
    updateSlideShapeState(slide, placed);
    bool areCovered = true;
    for (AbstractShape *shape : covering) {
        if (isBackdrop || !drawing::hasPicture(shape))
            coverWith(shape, { QPointF(), m_new * EmuPerTwip });
        else
            areCovered = false;
    }
    return areCovered;
}

void KSlideScale::updateNewSlideShapeState(ISlideBase *slide, LayoutSize layout) const
{
    const PlaceholderShapes placed = layout == LayoutSize::New ? objectsInPlaces(slide) : PlaceholderShapes();
    const bool areCovered = updateWithBackdrops(slide, placed);
    for (VynIndividualShape *object : placed)
        applyPlaceholderToShape(object, object->follow());
    if (!areCovered)
        slide->setDisplayMasterShapes(false); // nobody saw them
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
