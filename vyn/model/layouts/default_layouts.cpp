/*
 * Makes the standard layouts of a master, tells where a type belongs among them, and moves layouts
 * within or between masters. A new layout is created at a default size, scaled to the slide,
 * arranged by the places of the master's title and body, and then given the master's header and
 * footer data. Placeholders without a place of their own rely on the master, so much of the code
 * decides when a layout must state one itself.
 */
#include "vyn/model/layouts/default_layouts.h"

#include "vyn/model/document/object_creator.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_scale.h"
#include "vyn/model/slides/titles.h"

#include <QRectF>

#include <algorithm>
#include <set>

// The order is that of the positions in defaultLayoutPosition: vyLayoutTwoObjects stands at index
// 3 and vyLayoutBlank at 6. Change both together.
constexpr int kDefaultLayouts[] = { vyLayoutTitle, vyLayoutObject, vyLayoutSectionHeader, vyLayoutTwoObjects,
    vyLayoutComparison, vyLayoutTitleOnly, vyLayoutBlank, vyLayoutContentWithCaption, vyLayoutPictureWithCaption,
    vyLayoutVerticalText, vyLayoutVerticalTitleAndText };

// ------------------------------------------------------------------------------------------------------- arrangement

/// EMU; null without a place of its own.
static QRectF placeOf(const VynIndividualShape *shape)
{
    // An offset or extents alone is not a place; callers test for the null rectangle.
    return shape && shape->hasOffset() && shape->hasExtents() ? QRectF(shape->offset(), shape->extents()) : QRectF();
}

static void setPlace(VynIndividualShape *shape, const QRectF &place)
{
    if (!shape)
        return;
    shape->setOffset(place.topLeft());
    shape->setExtents(place.size());
}

/// Two columns with a gap where the master has its body.
static void arrangeTwoObjects(ISlideLayout *layout, const QRectF &body)
{
    // Those for any content state no type.
    std::vector<VynIndividualShape *> columns = slidePlaceholders(layout);
    // Only columns for any content count, and the order of the placeholders decides which is the
    // left one.
    const auto isOther = [](const VynIndividualShape *shape) { return shape->placeholderType() != PlaceholderObject; };
    columns.erase(std::remove_if(columns.begin(), columns.end(), isOther), columns.end());
    if (body.isNull() || columns.size() < 2)
        return;
    const QRectF left = placeOf(columns[0]);
    // qFuzzyCompare does not work against zero, so 1 is added to the coordinates. A left column
    // with the body's corner and height is taken as arranged, and its width is left alone.
    if (qFuzzyCompare(left.x() + 1, body.x() + 1) && qFuzzyCompare(left.y() + 1, body.y() + 1)
        && qFuzzyCompare(left.height(), body.height()))
        return;
    // Two columns of 49% leave a gap of 2%: a body 8229600 wide gives columns of 4032504 and a gap
    // of 164592.
    const QSizeF size(0.49 * body.width(), body.height());
    setPlace(columns[0], { body.topLeft(), size });
    setPlace(columns[1], { body.topLeft() + QPointF(0.51 * body.width(), 0), size });
}

/// A title on the right edge, and the text beside it, fill the area of the master's title and body.
static void arrangeVerticalText(ISlideLayout *layout, const QRectF &target)
{
    VynIndividualShape *title = GetPlaceholderShape(layout, PlaceholderTitle);
    VynIndividualShape *text = GetPlaceholderShape(layout, PlaceholderBody);
    // Both places are read before either shape changes, since their union is the area to scale
    // from.
    const QRectF titlePlace = placeOf(title), textPlace = placeOf(text), old = titlePlace | textPlace;
    // An empty union would mean a division by zero below.
    if (titlePlace.isNull() || textPlace.isNull() || target.isNull() || old.isEmpty())
        return;
    // Width and height scale separately. If the area grows from 1000 to 1500 wide, a title of 200
    // becomes 300 and still ends at the right edge.
    const double x = target.width() / old.width(), y = target.height() / old.height();
    const QSizeF titleSize(titlePlace.width() * x, titlePlace.height() * y);
    setPlace(title, { QPointF(target.right() - titleSize.width(), target.top()), titleSize });
    setPlace(text, { target.topLeft(), QSizeF(textPlace.width() * x, textPlace.height() * y) });
}

/// Layouts leave the places of title and text to the master. One that lacks them has nothing to say.
static void arrange(IMaster *master, ISlideLayout *layout, int type)
{
    constexpr QRectF Title(457200, 274955, 8229600, 1143000), Body(457200, 1600200, 8229600, 4526280);
    const VynIndividualShape *masterTitle = GetPlaceholderShape(master, PlaceholderTitle);
    const VynIndividualShape *masterBody = GetPlaceholderShape(master, PlaceholderBody);
    // A null rectangle drops out of the union, so a master with only one of the two gives that
    // one's place.
    const QRectF area = placeOf(masterTitle) | placeOf(masterBody);

    const bool usesTitle = type == vyLayoutObject || type == vyLayoutTitleOnly || type == vyLayoutVerticalText
        || type == vyLayoutTwoObjects || type == vyLayoutComparison;
    // Masters that were made for title slides have it in the middle, on the place for text.
    const QRectF text = placeOf(masterBody);
    // The second condition makes sure that the standard title, which ends at 1417955, fits above
    // the text.
    const bool isOnText = text.contains(placeOf(masterTitle).center()) && Title.bottom() <= text.top();
    // The layout needs its own title place if the master has none or has it on the text.
    if (usesTitle && (!masterTitle || isOnText))
        setPlace(GetPlaceholderShape(layout, PlaceholderTitle), Title);
    // Without a body on the master the content placeholder would have no place to take over.
    if (type == vyLayoutObject && !masterBody)
        setPlace(GetPlaceholderShape(layout, PlaceholderObject), Body);
    else if (type == vyLayoutVerticalText && !masterBody)
        setPlace(GetPlaceholderShape(layout, PlaceholderBody), Body);
    else if (type == vyLayoutTwoObjects)
        arrangeTwoObjects(layout, placeOf(masterBody));
    else if (type == vyLayoutVerticalTitleAndText)
        arrangeVerticalText(layout, area);
    else if (type == vyLayoutLargeObject && area.isValid())
        setPlace(GetPlaceholderShape(layout, PlaceholderObject), area);

    // A placeholder with no counterpart on the master has no geometry to take over either, so it
    // gets a rectangle. Titles look to the master's title, others to its body; headers and footers
    // are left out.
    for (drawing::AbstractShape *shape : collectSlideShapes(layout, [](auto *s) { return s->isPlaceholder(); })) {
        auto *placeholder = static_cast<VynIndividualShape *>(shape);
        const PlaceholderType kind = placeholder->placeholderType();
        const bool isTitle = isTitleType(kind);
        if (!isHeaderFooterType(kind) && !(isTitle ? masterTitle : masterBody) && !shape->hasGeometry2D())
            shape->setPresetGeometry(drawing::ShapeRect);
    }
}

// ------------------------------------------------------------------------------------------------------------- making

static ISlideLayout *createLayout(IMaster *master, int position, int type)
{
    zbase::tv_stdptr<ISlideLayout> layout;
    if (FAILED(KVynObjectCreator::newDefaultSlideLayout(master, position, type, layout.put())))
        return nullptr;
    // These stay in force if there is no page setup or a getter fails, and then nothing is scaled.
    float width = DefaultObjectWidth, height = DefaultObjectHeight;
    const QSizeF made(width, height);
    if (IPageSetup *setup = master->getPresentation()->pageSetup()) {
        setup->getSlideWidth(&width);
        setup->getSlideHeight(&height);
    }
    // Scaling must precede arrange, or the places taken from the master would be scaled too.
    if (made != QSizeF(width, height))
        KSlideScale(made, QSizeF(width, height), ScaleSlideMode::Fit).updateMasterShapeState(layout.get());
    arrange(master, layout.get(), type);
    copyHeaderFooterDataToLayout(layout.get(), GetHeadersFooters(master));
    return layout.get();
}

int CreateLayouts(IMaster *master)
{
    std::set<int> known;
    for (ISlideLayout *layout : layoutsOf(master)) {
        const int type = layout->slideLayoutType();
        // The two text types count as their object counterparts, so a master that has them gets no
        // second layout of that kind.
        known.insert(type == vyLayoutText ? int(vyLayoutObject) : type == vyLayoutTwoColumnText ? int(vyLayoutTwoObjects) : type);
    }
    // Only missing types reach createLayout, and a failed one adds 0. The count of layouts is read
    // anew each time, so each goes behind the last.
    int made = 0;
    for (const int type : kDefaultLayouts)
        made += !known.count(type) && createLayout(master, master->followLayoutCount(), type);
    return made;
}

ISlideLayout *CreateFollowLayout(IMaster *master, int type)
{
    // Zero and negative types give a blank layout.
    return createLayout(master, master->followLayoutCount(), type > 0 ? type : vyLayoutBlank);
}

int defaultLayoutPosition(int type, IMaster *master)
{
    switch (type) {
    case vyLayoutTitle:
        return 0;
    // An unstated type goes where the layout for title and content does.
    case 0:
    case vyLayoutText:
    case vyLayoutObject:
        return 1;
    case vyLayoutTwoColumnText:
    case vyLayoutTwoObjects:
        return 3;
    case vyLayoutTitleOnly:
        return 5;
    case vyLayoutBlank:
        return 6;
    case vyLayoutVerticalText:
        return 9;
    case vyLayoutVerticalTitleAndText:
        return 10;
    default:
        const std::vector<ISlideLayout *> layouts = layoutsOf(master);
        // Types without a fixed position are looked for from index 10 on; -1 means there is none.
        for (size_t i = 10; i < layouts.size(); ++i) {
            if (layouts[i]->slideLayoutType() == type)
                return int(i);
        }
        return -1;
    }
}

HRESULT moveLayout(ISlideLayout *layout, IMaster *master, int position)
{
    const auto layouts = zbase::queryInterface<ISlideLayouts>(master->getPresentation());
    // Within the same master only the order changes; the steps for places, follow id and names are
    // for a layout from another.
    const bool isNew = layout->getFollowedSlide() != master;
    // Inherited places are copied while the layout still follows its old master, as they can no
    // longer be looked up there afterwards.
    std::vector<std::pair<VynIndividualShape *, drawing::Transform2D>> places;
    for (VynIndividualShape *placeholder : slidePlaceholders(layout)) {
        const drawing::Transform2D *place = placeholder->transform2DFetcher();
        if (isNew && place && !placeholder->hasTransform2D())
            places.emplace_back(placeholder, *place);
    }
    const int from = KCoreMasterBaseVisitor::getIndexInContainer(layout);
    // The position counts within the master, while the container needs its own index.
    const HRESULT moved = layouts ? layouts->move(from, changeLayoutApiPosToContainerIndex(master, position)) : E_FAIL;
    if (FAILED(moved) || !isNew)
        return moved;
    LayoutNames names(master);
    int id = 0;
    HRESULT hr = master->getSlideId(&id);
    if (SUCCEEDED(hr))
        hr = layout->getSlideLayer()->setFollowId(id);
    if (FAILED(hr))
        return hr;
    names.add(layout);
    for (const auto &[placeholder, place] : places) {
        // A placeholder that finds a counterpart on the new master takes its place from there; the
        // others keep the one they had.
        if (!placeholder->follow())
            placeholder->setTransform2D(place);
    }
    return S_OK;
}
