/*
 * Reads and changes the place, turn, form and visibility of drawing shapes, and selects them or
 * scrolls to them. Callers deal in points, while places are read from the model in twips and
 * written in EMU. setSide and scaleSide work out a rectangle and leave the range check, the
 * notifications and the connectors to setPageRect, then refit the text, which may change the size
 * again. Groups are mostly handled by recursion, and each function has its own rule for joining
 * the members' answers. Selection and scrolling start from the active window: activeSelectionOf
 * finds its selection, paneFor the pane that shows the shape's page.
 */
#include "vyn/automation/shapes/shape_actions.h"

#include "core/base/units.h"
#include "core/chart/chart_layer.h"
#include "core/drawing/connector.h"
#include "core/drawing/control_object.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/ink.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_selection.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/shape_types.h"
#include "core/drawing/svg.h"
#include "core/edit/grouping.h"
#include "core/edit/shape_commands.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/change_hints.h"
#include "core/layer/layer_types.h"
#include "core/paint/variant_image.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/automation/shapes/formats/picture_format.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_host.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/fit_text.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_geometry.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/panes/pane.h"
#include "vyn/view/panes/pane_lookups.h"

using namespace drawing;
using namespace oldapi;

// ---- Place ----

/// Texts are laid out for the size that their shape had.
static void refitText(AbstractShape *shape)
{
    AbstractTextFrame *frame = shape->textFrame();
    // Stays null for a shape without a frame or with an empty one, so only shapes that hold text
    // are fitted.
    AbstractTextframeVisual *visual = frame && frame->hasText() ? frame->textVisual() : nullptr;
    if (visual) {
        keepSizeOfBentText(frame);
        visual->autoFit(0);
    }
    // The cast gives null for anything but a group, and the loop condition then ends at once.
    // Nested groups are reached through the recursion.
    const auto *group = dynamic_cast<const GroupShape *>(shape);
    for (int i = 0; group && i < group->childCount(); ++i)
        refitText(group->childAt(i));
}

// Gives points from the model's twips: a left edge at 1440 twips comes out as 72.
QRectF pageRectOf(const AbstractShape *shape)
{
    const QRectF place = calcShapeAchorRect(shape);
    return { place.topLeft() / TwipsPerPoint, place.size() / TwipsPerPoint };
}

// Takes points and refuses a rectangle before anything has been touched. Connectors are brought
// along here, so callers that only move or resize needn't do it.
HRESULT setPageRect(AbstractShape *shape, const QRectF &rect)
{
    const double sides[] = { rect.x(), rect.y(), rect.width(), rect.height() };
    // Written as "all within the limit" so that NaN is refused too, since a comparison with it is
    // false.
    if (!std::all_of(std::begin(sides), std::end(sides), [](double side) { return std::abs(side) <= FurthestPlace; }))
        return E_INVALIDARG;
    // Has to come before the new place is written below, as it does before a turn in setRotation.
    if (VynIndividualShape *placeholder = asPlaceholder(shape))
        placeholder->synTransform2dData();
    // A negative width or height becomes 0 instead of an error; only the distance from zero was
    // checked above.
    const QSizeF size(std::max(0.0, rect.width()), std::max(0.0, rect.height()));
    shape->notifyModelChanging(ChangeHint::Anchor);
    // Written in EMU although pageRectOf reads twips: 72 points go in as 914400 and are read back
    // from 1440.
    setSeenPlace(*shape, { rect.topLeft() * EmuPerPoint, size * EmuPerPoint });
    shape->notifyModelChanged(ChangeHint::Anchor);
    ShapeTree *tree = shape->shapeTree();
    if (tree && !tree->connectors().empty())
        KConnectHelper2::UpdateAllConnections(shape);
    return S_OK;
}

float sideOf(const AbstractShape *shape, ShapeSide side)
{
    const QRectF rect = pageRectOf(shape);
    // The order must match the values of ShapeSide, which serve as the index here.
    const double sides[] = { rect.x(), rect.y(), rect.width(), rect.height() };
    return float(sides[int(side)]);
}

HRESULT setSide(AbstractShape *shape, ShapeSide side, float value)
{
    // std::max below would turn a NaN width or height into 0, which setPageRect would then accept.
    if (!std::isfinite(value))
        return E_INVALIDARG;
    QRectF rect = pageRectOf(shape);
    if (side == ShapeSide::Left) {
        // Moves the whole rectangle; setLeft would keep the right edge and change the width.
        rect.moveLeft(value);
    } else if (side == ShapeSide::Top) {
        rect.moveTop(value);
    } else {
        const bool isWidth = side == ShapeSide::Width;
        const double before = isWidth ? rect.width() : rect.height(), after = std::max(0.f, value);
        // With the aspect locked, the other side follows by the same factor: 200 by 100 set to a
        // width of 300 gives 1.5 and so 300 by 150. Without the lock the factor is 1. A side that
        // was 0 gives no ratio, so the factor is 0 and nothing is divided by it.
        const double factor = !shape->testLock(LockAspect) ? 1 : before > 0 ? after / before : 0;
        rect.setSize(isWidth ? QSizeF(after, rect.height() * factor) : QSizeF(rect.width() * factor, after));
    }
    const HRESULT hr = setPageRect(shape, rect);
    // A move leaves the size as it was, so the text needs no new layout.
    if (FAILED(hr) || side == ShapeSide::Left || side == ShapeSide::Top)
        return hr;
    refitText(shape);
    // On a turned shape the text keeps another corner than the one that was asked for.
    QRectF fitted = pageRectOf(shape);
    // The second write is needed only if fitting the text changed the size of a turned shape.
    if (!rotationOf(shape) || fitted.size() == rect.size())
        return hr;
    fitted.moveTopLeft(rect.topLeft());
    return setPageRect(shape, fitted);
}

HRESULT scaleSide(AbstractShape *shape, ShapeSide side, float factor, bool ofOriginal, ZavScaleFrom from)
{
    // Only scaling from the middle takes a negative factor, as 0; from either corner it is refused
    // below.
    if (from == zavScaleFromMiddle && factor < 0)
        factor = 0; // both sides meet there
    // The negated comparison also catches NaN, which "factor < 0" would let through.
    if (!(factor >= 0) || !std::isfinite(factor) || from < zavScaleFromTopLeft || from > zavScaleFromBottomRight)
        return E_INVALIDARG;
    // Only pictures and SVGs have an original size to scale from.
    if (ofOriginal && !hasPicture(shape) && !shape->hasSvg())
        return E_INVALIDARG;
    const QRectF before = pageRectOf(shape);
    QSizeF unit = ofOriginal ? originalSizeOf(shape) : before.size();
    if (ofOriginal && !shape->hasSvg()) {
        const RelativeRectangle hidden = pictureOf(shape).sourceRectangle();
        // The cropped parts don't count: an original 400 points wide with a quarter hidden on the
        // left and on the right gives a unit of 200, so a factor of 0.5 makes the shape 100 wide.
        unit = { unit.width() * (1 - hidden.left - hidden.right), unit.height() * (1 - hidden.top - hidden.bottom) };
    }
    QSizeF size = before.size();
    const bool isWidth = side == ShapeSide::Width, isLocked = shape->testLock(LockAspect);
    // With the aspect locked both conditions hold, and both sides are scaled from the unit.
    // Otherwise the side that wasn't asked for keeps its present length.
    if (isWidth || isLocked)
        size.setWidth(unit.width() * factor);
    if (!isWidth || isLocked)
        size.setHeight(unit.height() * factor);
    // The corner stays where it is seen, also on a turned and flipped shape.
    const double share = from == zavScaleFromTopLeft ? -0.5 : from == zavScaleFromMiddle ? 0 : 0.5;
    QTransform seen;
    seen.rotate(rotationOf(shape));
    // Qt applies the operation added last first, so the shift is flipped in the shape's own axes
    // and then turned.
    seen.scale(shape->horizontalFlipped() ? -1 : 1, shape->verticalFlipped() ? -1 : 1);
    const QPointF shift =
        seen.map(QPointF((before.width() - size.width()) * share, (before.height() - size.height()) * share));
    QRectF rect({}, size);
    rect.moveCenter(before.center() + shift);
    const HRESULT hr = setPageRect(shape, rect);
    refitText(shape);
    return hr;
}

// ---- Turn and flips ----

float rotationOf(const AbstractShape *shape)
{
    // A shape locked against turning still tells its angle; one that can't turn and has no such
    // lock reads as 0.
    return shape->canRotate() || shape->testLock(LockRotate) ? float(PositiveFixedAngle(shape->rotation()).degree()) : 0;
}

// Gives S_FALSE and changes nothing for a shape that can't be turned, so callers can tell that
// from a bad angle.
HRESULT setRotation(AbstractShape *shape, float degrees)
{
    if (!std::isfinite(degrees))
        return E_INVALIDARG;
    if (!shape->canRotate())
        return S_FALSE;
    if (VynIndividualShape *placeholder = asPlaceholder(shape))
        placeholder->synTransform2dData();
    const HRESULT hr = Shape_Imp::_put_ShapeRotation(shape, degrees);
    if (SUCCEEDED(hr))
        KConnectHelper2::UpdateAllConnections(shape);
    return hr;
}

// A group can be flipped only if every member can, at any depth, and an empty group can't.
// canBeDefault is content with one member.
bool canFlip(const AbstractShape *shape)
{
    if (const auto *group = dynamic_cast<const GroupShape *>(shape)) {
        for (int i = 0; i < group->childCount(); ++i) {
            if (!canFlip(group->childAt(i)))
                return false;
        }
        return group->childCount() > 0;
    }
    return !shape->hasGraphicData() && !shape->isControlShape() && !shape->isCanvas() && !KVynOleCoreObject::isObject(shape);
}

HRESULT flipShape(AbstractShape *shape, ZavFlipCmd command)
{
    // An unknown command is treated like a shape that can't be flipped: S_FALSE, with nothing
    // changed.
    if (!canFlip(shape) || (command != zavFlipHorizontal && command != zavFlipVertical))
        return S_FALSE;
    const bool across = command == zavFlipHorizontal;
    // Ink keeps its strokes as traces of its own, which are flipped along with the shape.
    if (shape->hasInk())
        shape->mutableInk().flipTraceVec(across, !across);
    // The flip is followed by a negated angle: a shape turned by 30 degrees ends at -30, the same
    // turn as 330.
    drawing::mirrorShape(shape, across);
    // A turned shape is mirrored as it is seen, so it leans the other way.
    if (shape->rotation())
        shape->setRotation(PositiveFixedAngle(-shape->rotation().value()));
    // One notification covers both changes, sent once flip and angle agree.
    shape->notifyModelChanged(ChangeHint::Flip | ChangeHint::Rotation);
    KConnectHelper2::UpdateAllConnections(shape);
    return S_OK;
}

// ---- Form ----

Geometry2D formOf(const AbstractShape *shape)
{
    // A placeholder answers through its geometry fetcher, so its form may differ from what
    // geometry2D on the shape itself would give.
    const VynIndividualShape *placeholder = asPlaceholder(shape);
    return placeholder ? placeholder->geometryFetcher() : shape->geometry2D();
}

int autoShapeTypeOf(const AbstractShape *shape)
{
    const int form = formOf(shape).type();
    int type = zavShapeMixed;
    // A custom form is never looked up. VML forms are numbered from VmlShapeBase, so that base is
    // taken off before the lookup; the others go through the DML table as they are.
    const HRESULT hr = form == ShapeCustom                    ? E_FAIL
        : shape->isVml() && form >= VmlShapeBase              ? OplConvertToZavShapeType(form - VmlShapeBase, &type)
                                                              : DmlConvertToZavShapeType(form, &type);
    // Lines and the like have a form of their own that no shape can be given.
    return SUCCEEDED(hr) ? type : form == ShapeCustom || shape->isPlaceholder() ? zavShapeNotPrimitive : zavShapeMixed;
}

bool needsSingleStroke(const AbstractShape *shape)
{
    // Closed ranges of old shape type numbers, with equal ends for a single one: 22 and 23 match,
    // 24 doesn't.
    constexpr struct {
        int first, last;
    } forms[] = { { 0, 0 }, { 16, 16 }, { 22, 23 }, { 32, 54 }, { 57, 57 }, { 65, 65 }, { 84, 88 }, { 93, 93 }, { 96, 98 }, { 102, 108 },
        { 112, 113 }, { 115, 115 }, { 123, 124 }, { 126, 126 }, { 132, 133 }, { 136, 175 }, { 178, 181 }, { 183, 183 }, { 185, 186 }, { 189, 200 } };
    // The ranges hold old type numbers, so the present form is converted before it is compared.
    const int form = oldShapeType(shape->geometryType());
    return shape->hasInk() || std::any_of(std::begin(forms), std::end(forms), [=](const auto &range) { return form >= range.first && form <= range.last; });
}

HRESULT applyShapeTypeToShape(AbstractShape *shape, int type)
{
    int form = 0;
    // The type is checked and converted before any shape is touched, so a bad one leaves a group
    // unchanged as a whole.
    if (type == zavShapeMixed || type == zavShapeNotPrimitive || FAILED(convertToDmlShapeType(type, &form)) || form < 0)
        return E_INVALIDARG;
    if (auto *group = dynamic_cast<GroupShape *>(shape)) {
        // One changed member is enough for S_OK. Failures of single members aren't passed on, and
        // an empty group gives S_FALSE.
        HRESULT result = S_FALSE;
        for (int i = 0; i < group->childCount(); ++i) {
            if (applyShapeTypeToShape(group->childAt(i), type) == S_OK)
                result = S_OK;
        }
        return result;
    }
    if (shape->isConnector() || shape->isControlShape() || shape->isSlicerShape() || shape->hasGraphicData()
        || shape->hasMedia() || shape->hasInk() || shape->hasSvg())
        return S_FALSE;

    // Built before the form changes and destroyed on return, so it spans both the old form and the
    // new one. It needs its name: a temporary would be gone at the end of this line.
    const KConnectionSiteKeeper keeper(shape);
    const HRESULT hr = Shape_Imp::_put_ShapeType(shape, form);
    Outline line = shape->outline();
    // Asked after the change, so that needsSingleStroke judges the new form and not the one just
    // replaced.
    if (SUCCEEDED(hr) && !line.isNull() && line.compoundLine() != CompoundSingle && needsSingleStroke(shape)) {
        line.setCompoundLine(CompoundSingle);
        shape->setOutline(line);
    }
    return hr;
}

// ---- Names, order, visibility ----

HRESULT setVisible(AbstractShape *shape, bool visible)
{
    // The two flags have opposite senses, so being equal means that the state has to change.
    if (shape->isHidden() == visible) {
        shape->setHidden(!visible);
        shape->notifyModelChanged(ChangeHint::Visibility);
        // Nobody sees what the next command would change.
        if (AbstractSelection *selection = visible ? nullptr : activeSelectionOf(shape->shapeTree()))
            selection->deselectModel(shape);
    }
    // Showing a group shows its members at every depth, even if the group itself was visible
    // already. Hiding marks the group alone, and the members keep their own flags.
    const auto *group = visible ? dynamic_cast<const GroupShape *>(shape) : nullptr;
    for (int i = 0; group && i < group->childCount(); ++i)
        setVisible(group->childAt(i), true);
    return S_OK;
}

int zOrderOf(const AbstractShape *shape)
{
    // Positions count from 1 for callers, so index 0 becomes 1.
    return shape->getIndex() + 1;
}

// ---- Pictures and capabilities ----

QSizeF pageSizeOf(const AbstractShape *shape)
{
    const AbstractLayer *layer = shape->getLayer();
    // For a shape inside a chart, the page is the chart's frame. This is asked first, before the
    // slide is looked up.
    if (const auto *chart = layer ? dynamic_cast<const chart::KCTChartLayer *>(layer->getSupLayer()) : nullptr)
        return chart->frame()->extents() / EmuPerPoint;
    ISlideBase *page = getSlideBase(shape);
    IPresentation *presentation = page ? page->getPresentation() : nullptr;
    if (!presentation)
        return {};
    const int type = page->getSlideLayer()->getLayerType();
    // Notes pages and the notes and handout masters share the notes size; slides, layouts and
    // slide masters take the slide size.
    const bool isNotes =
        type == LayerType::NotesPage || type == LayerType::NotesMaster || type == LayerType::HandoutMaster;
    return (isNotes ? getNotesPageSize(presentation) : getSlideSizeF(presentation)) / TwipsPerPoint;
}

// Puts a new shape in the middle of the page, or below the title if it would cover that and there
// is room enough. On a page of 960 by 540, a shape of 200 by 100 starts at 380, 220.
QRectF placeForNew(const AbstractShape *shape, const QSizeF &usual)
{
    const QSizeF page = pageSizeOf(shape), size = adjustShapeSizeToPage(usual, page);
    const QRectF middle(QPointF(page.width() - size.width(), page.height() - size.height()) / 2, size);
    ISlideBase *slide = getSlideBase(shape);
    const AbstractShape *title = slide ? GetPlaceholderShape(slide, PlaceholderTitle) : nullptr;
    if (slide && !title)
        title = GetPlaceholderShape(slide, PlaceholderCenterTitle);
    // Without a title this is an empty rectangle, which intersects nothing, so the middle is
    // taken.
    const QRectF above = title ? pageRectOf(title) : QRectF();
    ISlideBase *layout = slide ? slide->getFollowedSlide() : nullptr;
    // The free strip ends at 95 percent of the page height, 513 of 540, or where the layout's
    // footers start if that is higher up.
    const double bottom = qMin(page.height() * 19 / 20, layout ? startOfFooters(layout) / EmuPerPoint : page.height());
    const QRectF below(0, above.bottom(), page.width(), bottom - above.bottom());
    // A strip lower than a third of the page, 180 of 540, is too little, and the shape then stays
    // in the middle over the title.
    if (!middle.intersects(above) || below.height() < page.height() / 3)
        return middle;
    // Shrinks only a shape that is too high: 400 by 300 in a strip 960 wide and 200 high becomes
    // about 267 by 200.
    QRectF place(QPointF(), size.height() > below.height() ? size.scaled(below.size(), Qt::KeepAspectRatio) : size);
    place.moveCenter(below.center());
    return place;
}

QSizeF originalSizeOf(const AbstractShape *shape)
{
    const IKBlipAtom *blip = shape->hasSvg() ? shape->svg().getSvgBilpAtom() : pictureOf(shape).blip().blipAtom();
    const zpt::VariantImage image = blip ? blip->image() : zpt::VariantImage();
    // With no image to measure, the present size counts as the original, and scaling by 1 then
    // changes nothing.
    if (image.isNull())
        return pageRectOf(shape).size();
    return { image.widthIn(zpt::LengthUnit::Point), image.heightIn(zpt::LengthUnit::Point) };
}

bool canAddText(const AbstractShape *shape)
{
    const VynIndividualShape *placeholder = asPlaceholder(shape);
    // The image of the slide on a notes page takes no text, whatever takesText says of its form.
    return takesText(const_cast<AbstractShape *>(shape)) && !(placeholder && placeholder->placeholderType() == PlaceholderSlideImage);
}

// One fitting member is enough for a group, at any depth; an empty group gives false.
bool canBeDefault(const AbstractShape *shape)
{
    if (const auto *group = dynamic_cast<const GroupShape *>(shape)) {
        for (int i = 0; i < group->childCount(); ++i) {
            if (canBeDefault(group->childAt(i)))
                return true;
        }
        return false;
    }
    return !shape->isControlShape() && !shape->isSlicerShape() && !shape->hasGraphicData()
        && !shape->hasMedia() && !shape->hasInk() && !shape->hasSvg();
}

// ---- Panes ----

ShapeTreeControl *drawingOf(const AbstractShape *shape)
{
    ShapeTree *tree = shape->shapeTree();
    AbstractContext *context = tree ? tree->getApiContext() : nullptr;
    // Any missing link, from the tree to its context, gives null, so callers must check the
    // result.
    return context ? dynamic_cast<ShapeTreeControl *>(tree->getLayerControl(context)) : nullptr;
}

AbstractSelection *activeSelectionOf(ShapeTree *tree)
{
    const auto *document = tree ? dynamic_cast<VynDocumentLayer *>(tree->getRoot()) : nullptr;
    // An id of 0 stands for no active selection, as when the document has no host.
    const int window = document && document->host() ? document->host()->activeSelectionId() : 0;
    return window ? tree->getSelection(window) : nullptr;
}

/// The pane of the window in front that shows pages like that of the shape; null when it shows others.
static KVPane *paneFor(const AbstractShape *shape)
{
    ISlideBase *page = getSlideBase(shape);
    auto *presentation = dynamic_cast<KVPresentation *>(documentOf(shape));
    auto *window = presentation ? dynamic_cast<KVDocumentWindow *>(presentation->GetActiveDocumentWindow()) : nullptr;
    if (!page || !window)
        return nullptr;
    const int type = page->getSlideLayer()->getLayerType();
    // Layouts and slide masters have no branch of their own and fall to the master view.
    KVPane *pane = window->findPaneByKind(type == LayerType::Slide ? SlideView
            : type == LayerType::NotesPage                         ? NotesPageView
            : type == LayerType::NotesMaster                       ? NotesMasterView
            : type == LayerType::HandoutMaster                     ? HandoutMasterView
                                                                   : MasterView);
    int32_t shown = 0;
    window->get_ViewType(&shown);
    // The window may have a pane of this kind while showing another view, so the two types are
    // compared.
    return pane && pane->GetViewPage()->GetViewType() == shown ? pane : nullptr;
}

bool isPageShown(const AbstractShape *shape)
{
    return paneFor(shape);
}

HRESULT giveKeysTo(const AbstractShape *shape)
{
    auto *presentation = shape ? dynamic_cast<KVPresentation *>(documentOf(shape)) : nullptr;
    // S_FALSE means there is no presentation or window to give the keys to; ViewNotActive below
    // means that the window shows another kind of page.
    if (!presentation || !presentation->GetActiveDocumentWindow())
        return S_FALSE;
    KVPane *pane = paneFor(shape);
    if (pane)
        pane->ActivatePane();
    return pane ? S_OK : ViewNotActive;
}

HRESULT selectShapes(const QList<AbstractShape *> &shapes, bool replace)
{
    // The selection comes from the first shape's tree, so the shapes in one call should belong to
    // the same page.
    AbstractSelection *selection = activeSelectionOf(shapes.isEmpty() ? nullptr : shapes.first()->shapeTree());
    if (!selection)
        return shapes.isEmpty() ? E_FAIL : ViewNotActive;
    // The result is left aside: the shapes are selected even if their page isn't in view.
    giveKeysTo(shapes.first());
    // Replacing goes for the first shape only; if it held for the rest, each would push out the
    // one before and just the last would stay selected.
    int option = replace ? ReplaceSelection : AddToSelection;
    for (AbstractShape *shape : shapes) {
        selection->selectModel(shape, option);
        option = AddToSelection;
    }
    return S_OK;
}

/// Twips of the pane; empty where the page isn't shown.
static QRect placeIn(KVPane *pane, const AbstractShape *shape)
{
    zbase::tv_stdptr<IRenderInfo> places;
    QRectF page;
    // The order matters: places is used only once the query has filled it, and the pane only if
    // there is one.
    if (!pane || FAILED(pane->GetPaneAgent()->QueryService(iidOf<IRenderInfo>(), places.putVoid())) || FAILED(places->GetItemRect(0, &page)))
        return {};
    const QRectF place = pageRectOf(shape);
    // The page's origin is in twips already, so only the shape's points are converted: 10 points
    // on a page starting at 300 give 500. Rounding goes outwards, so the whole shape is covered.
    return QRectF(page.topLeft() + place.topLeft() * TwipsPerPoint, place.size() * TwipsPerPoint).toAlignedRect();
}

void scrollToShape(const AbstractShape *shape)
{
    KVPane *pane = shape ? paneFor(shape) : nullptr;
    // A missing pane yields an empty rectangle, so the pane is used only when there is one.
    if (const QRect place = placeIn(pane, shape); !place.isEmpty())
        pane->ScrollToRect(place);
}

// Scrolls only if the rectangle around all the shapes lies wholly out of view. A view between two
// distant shapes still meets that rectangle and stays where it is.
void scrollToUnseen(const QList<AbstractShape *> &shapes)
{
    KVPane *pane = shapes.isEmpty() ? nullptr : paneFor(shapes.first());
    QRect all, seen;
    for (const AbstractShape *shape : shapes)
        all |= placeIn(pane, shape);
    if (!all.isEmpty() && SUCCEEDED(pane->GetViewRect(&seen)) && !seen.intersects(all))
        pane->ScrollToRect(all);
}
