/*
 * Paints a chart, finds what lies under the mouse and lets people select its elements and type in
 * its texts. Both the visual and the control work from the scene that the chart layer lays out for
 * the current size, so painting, hits and arrow keys agree on where things are. The control keeps
 * one selected element, which counts only while the chart's frame is the sole selected shape of
 * the drawing around it. A press notes whether that was so, and the click after it selects an
 * element or starts typing.
 */
#include "core/chart/chart_view.h"

#include "core/base/units.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_painter.h"
#include "core/chart/chart_text_frame.h"
#include "core/chart/chart_words.h"
#include "core/chart/registration.h"
#include "core/drawing/file_description.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_selection.h"
#include "core/drawing/shape_visual.h"
#include "core/layer/command.h"
#include "core/layer/command_ids.h"
#include "core/layer/context.h"
#include "core/layer/drop_target.h"
#include "core/layer/layer_types.h"
#include "core/layer/paint_event.h"
#include "core/layer/view_objects.h"
#include "core/paint/document_structure.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/texts.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_selection.h"

#include <algorithm>
#include <cmath>

namespace chart {

namespace {

/// Texts bring their own visuals.
class ChartFactory final : public drawing::ShapeTreeFactory {
public:
    AbstractVisual *createNormalVisual(AbstractModel *, AbstractContext *context) override { return new ChartVisual(context); }
};

}

KCTChartLayer *ChartVisual::chart() const
{
    return static_cast<KCTChartLayer *>(getModel());
}

QRectF ChartVisual::boundingRectSelf(int flag) const
{
    constexpr double Handles = 150; // twips around a selected element
    // With a flag the area also takes in whatever the scene draws beyond the chart's edge, and the
    // handles. An empty chart or one without a frame has no scene to ask for, so the plain
    // rectangle has to do.
    return flag && !rect().isEmpty() && chart()->frame()
        ? rect() | chart()->scene(rect().size())->reach.adjusted(-Handles, -Handles, Handles, Handles)
        : rect();
}

// What was painted last may reach further than the chart does now, for instance after it has
// shrunk or lost its selection. Without the old area, remains of it would stay on screen.
QRectF ChartVisual::getDirtyRect(RedrawHint hint) const { return DefaultVisual::getDirtyRect(hint) | m_painted; }

static void paintSelected(QPainter *painter, const Scene &scene, const PartRef &element)
{
    const QRectF bounds = scene.bounds(element);
    if (bounds.isNull()) // it is gone, and comes back with undo
        return;
    QPen pen(QColor(0x40, 0x80, 0xE0));
    pen.setCosmetic(true);
    painter->setPen(pen);
    const QRectF box = bounds.adjusted(-40, -40, 40, 40);
    std::vector<QPointF> corners { box.topLeft(), box.topRight(), box.bottomLeft(), box.bottomRight() };
    // A whole series or all its labels get dots at their own corners and no box, which would
    // enclose other elements too. A single point has an index of 0 or more and gets the box.
    if ((element.part == Part::Series || element.part == Part::Labels) && element.point < 0) {
        corners = scene.corners(element); // others stand between them
    } else {
        painter->setBrush(Qt::NoBrush);
        painter->drawRect(box);
    }
    // Keeps the dots at a radius of 3 device pixels at any zoom. The determinant is the scale
    // squared: at 0.25 the scale is 0.5 and the radius 6 units. The lower bound avoids a division
    // by zero.
    const double size = 3 / std::max(1e-3, std::sqrt(std::abs(painter->combinedTransform().determinant())));
    painter->setBrush(Qt::white);
    for (const QPointF &corner : corners)
        painter->drawEllipse(corner, size, size);
}

QRectF ChartVisual::calcDirtyRegion()
{
    // The chart is painted anew as a whole. Where its texts lie needs a layout of each, and nobody sees those that aren't typed in.
    for (AbstractVisual *child : existingSubVisuals()) {
        const auto *text = dynamic_cast<drawing::AbstractTextframeVisual *>(child);
        if (text && !text->isTextEditState())
            child->clearRedrawCache();
    }
    return DefaultVisual::calcDirtyRegion();
}

void ChartVisual::paintEvent(VisualPaintEvent *event)
{
    const drawing::AbstractShape *frame = chart()->frame();
    if (rect().isEmpty() || !frame)
        return;
    // Kept for getDirtyRect, which needs to know later how far this painting reached.
    m_painted = boundingRectSelf(1);
    drawing::IThemeAgent *theme = getContext() ? getContext()->getTheme() : nullptr;
    zpt::GraphicsStorer state(event->painter()->painter());
    event->painter()->setTransform(event->transStack().top());
    QPainter *painter = event->painter()->painter();
    const auto scene = chart()->scene(rect().size());
    // A text that is typed in paints itself.
    const drawing::AbstractTextframeVisual *edited = editedText();
    const auto &share = event->getDrawEnvParam().chartShare;
    for (AbstractVisual *child : getSubVisuals()) {
        // The drawing on the chart is shown unless a share is being painted that leaves it out. Of
        // the texts only the edited one is visible as a child; paintScene draws the others, and
        // they would appear twice.
        const bool isDrawing = child->getModel() == chart()->userShapeTree();
        child->setVisibleSelf(isDrawing ? !share || share(-1, -1) : child == edited);
    }
    // Names the element that paintScene must leave out because its text visual paints it. An empty
    // PartRef leaves out nothing.
    const PartRef without = edited ? static_cast<KCTTextFrame *>(edited->textframe())->of() : PartRef();
    Ground ground;
    // The page behind is looked up only if some item is filled with the background.
    const bool showsGround = std::any_of(scene->items.begin(), scene->items.end(), [](const SceneItem &item) { return item.fill.type() == drawing::FillBackground; });
    if (const auto *page = showsGround ? dynamic_cast<const drawing::ShapeVisual *>(getBackgroundVisual()) : nullptr) {
        ground = { page->fill(), page->fillArea() };
        // Leads from the page's coordinates to the view and from there back into those of the
        // chart, so that the fill continues the page's own without a seam. Qt applies the left
        // factor first; the order can't be swapped.
        ground.area.transform = ground.area.transform * page->calcTransFromCurrent2View() * calcTransFromCurrent2View().inverted();
    }
    // Has a name so that it lives until the end of the method. A temporary would be gone before
    // paintScene needs the fonts.
    const TxEmbeddedFonts::Use brought(chart()->broughtFonts());
    paintScene(painter, *scene, chart()->theme(theme), event->getDrawEnvParam(), without, ground);
    // Handles belong on screen, so painting for output doesn't even look for a control.
    auto *control = event->getDrawEnvParam().output ? nullptr : dynamic_cast<KCTChartLayerControl *>(getLayerControl());
    if (control && control->selectedElement().part != Part::None)
        paintSelected(painter, *scene, control->selectedElement());
}

/// Its words one by one would be a riddle. The description may be older than they are.
zpt::PartInfo ChartVisual::documentPart() const
{
    QString numbers;
    const drawing::AbstractShape *frame = chart() ? chart()->frame() : nullptr;
    // chartInWords fills numbers through the pointer, and the last entry of the list reads it.
    // That works because entries in braces are evaluated from left to right; as arguments of a
    // function they would have no such order.
    QStringList words { frame && !isDescribedByFile(*frame) ? frame->description() : QString(), chart() ? chartInWords(*chart(), &numbers, Numbers::Shown) : QString(), numbers };
    // Removes null and empty strings alike, as Qt treats them as equal. Otherwise join would leave
    // stray full stops.
    words.removeAll({});
    return { zpt::PartKind::Figure, words.join(QLatin1String(". ")) };
}

drawing::AbstractTextframeVisual *ChartVisual::editedText() const
{
    for (AbstractVisual *child : existingSubVisuals()) {
        auto *text = dynamic_cast<drawing::AbstractTextframeVisual *>(child);
        if (text && text->isTextEditState())
            return text;
    }
    return nullptr;
}

void ChartVisual::updateChildGeometry(AbstractVisual *child)
{
    const auto *text = child ? dynamic_cast<drawing::AbstractTextframeVisual *>(child) : nullptr;
    // A child that isn't a text is the drawing on the chart and covers it completely.
    if (!text)
        return child ? child->setGeometry(rect()) : DefaultVisual::updateChildGeometry(nullptr);
    const auto scene = chart()->scene(rect().size());
    for (const SceneText &shown : scene->texts) {
        // A text that the scene doesn't show finds no match and keeps the geometry it had.
        if (shown.of != static_cast<KCTTextFrame *>(text->textframe())->of())
            continue;
        const QMarginsF inset = text->textframe()->textInset();
        // The scene gives the box of the words, but the frame's geometry includes its insets, so
        // they are added around it. They come in EMU, 635 to a twip: an inset of 91440 widens that
        // side by 144 twips.
        return child->setGeometry(shown.box.marginsAdded(inset / EmuPerTwip));
    }
}

AbstractVisual *ChartVisual::touchedDrawing() const
{
    auto *control = dynamic_cast<KCTChartLayerControl *>(getLayerControl());
    drawing::ShapeTree *tree = chart()->userShapeTree();
    // Shapes drawn on the chart can be hit only once the chart itself is selected. Before that a
    // click there falls through to the chart as a whole.
    return tree && control && control->isFrameSelected() ? tree->getVisual(getContext()) : nullptr;
}

// Asks from the top down: the drawing on the chart, then the text being typed in, then the chart.
// Texts that aren't being edited are passed over, and their clicks reach the control as clicks on
// an element.
ZavHitTest ChartVisual::hitTest(double x, double y)
{
    if (AbstractVisual *drawn = touchedDrawing()) {
        const QPointF inside = drawn->mapFromParent({ x, y });
        const ZavHitTest hit = drawn->hitTest(inside.x(), inside.y());
        if (!hit.isEmpty())
            return hit;
    }
    if (const drawing::AbstractTextframeVisual *text = editedText()) {
        const ZavHitTest hit = const_cast<drawing::AbstractTextframeVisual *>(text)->hitTestSelf(text->mapFromParent({ x, y }));
        if (!hit.isEmpty())
            return hit;
    }
    return hitTestSelf({ x, y });
}

ZavHitTest ChartVisual::hitTestSelf(const QPointF &point, bool)
{
    if (!rect().contains(point) || !chart()->frame())
        return {};
    // Reports the frame as the shape that was hit, with this chart's control to handle the mouse.
    return { HitShapeBody, HitShape, static_cast<IKShape *>(chart()->frame()), getLayerControl() };
}

PartRef ChartVisual::elementAt(const QPointF &point) const
{
    const double scale = std::abs(calcTransFromCurrent2Device().m11());
    constexpr double Pixels = 4;
    // Turns 4 pixels into chart units, so thin lines are as easy to hit at any zoom. At a scale of
    // 0.05 pixels per unit the tolerance is 80 units.
    return chart()->scene(rect().size())->at(point, Pixels / std::max(scale, 1e-3));
}

namespace {

/// What goes into words of slides but not into those of charts: files have no room for it there.
class VynChartCommandHandle final : public ICommandHandle {
public:
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override { return E_ACCESSDENIED; }
    HRESULT Get(ULONG id, void *, IKApplication *, ICommandItem *item) override
    {
        if (id == CmdSlideNumber)
            item->setCaption(NamedText("Slide Number").characters());
        item->setEnabled(false);
        return S_OK;
    }
};

}

KCTChartLayerControl::KCTChartLayerControl(AbstractLayer *layer, AbstractContext *context)
    : DefaultLayerControl(layer, context)
{
    // One handle serves the controls of all charts. It holds no state, and being static it
    // outlives the registries that get its address.
    static VynChartCommandHandle command;
    for (const CommandId id : { CmdTranslateToSimplifiedChinese, CmdTranslateToTraditionalChinese, CmdSlideNumber, CmdDateTime, CmdSymbol, CmdBulletsNumber })
        commandRegistry()->RegisteCommand(id, &command);
}

KCTChartLayer *KCTChartLayerControl::chart()
{
    return static_cast<KCTChartLayer *>(getLayer()->getModel());
}

AbstractVisualFactory *KCTChartLayerControl::getVisualFactory()
{
    static ChartFactory factory;
    return &factory;
}

bool KCTChartLayerControl::isFrameSelected()
{
    AbstractLayerControl *drawing = getSupLayerControl();
    const auto *shapes = drawing ? dynamic_cast<drawing::ShapeTreeSelection *>(drawing->getSelectionNoCreate()) : nullptr;
    return shapes && shapes->getSelectedShapeCount() == 1 && shapes->getSelectedShape(0) == chart()->frame();
}

drawing::ShapeTreeControl *KCTChartLayerControl::drawingOnIt()
{
    // The check comes first, so a chart that can't be edited isn't given a drawing just because
    // somebody asked.
    drawing::ShapeTree *tree = canEdit() ? chart()->ensureUserShapeTree() : nullptr;
    return tree ? dynamic_cast<drawing::ShapeTreeControl *>(tree->getLayerControl(getContext())) : nullptr;
}

HRESULT KCTChartLayerControl::hitTestDropTarget(const QMimeData *, ZavDropParam *param, IKDropTarget **)
{
    if (ICursor *cursor = getCursor())
        cursor->setCursor(CursorRefused);
    if (param && param->effect)
        *param->effect = ZavDropParam::None;
    return S_OK;
}

const PartRef &KCTChartLayerControl::selectedElement()
{
    // The selection expires when it is read, not when the frame loses its own. So read it through
    // this method where that matters, and copy the result before selecting something else: it
    // refers to the member.
    if (m_selected.part != Part::None && !isFrameSelected())
        m_selected = {};
    return m_selected;
}

void KCTChartLayerControl::selectElement(const PartRef &element)
{
    if (m_selected == element)
        return;
    // Set before the calls below, so that whoever they reach and who asks for the selected element
    // gets the new one.
    m_selected = element;
    // Formats go to the text or drawing in which people work.
    if (AbstractSelection *inside = getSelectionNoCreate())
        inside->clearSelectionContent();
    if (AbstractVisual *visual = getVisual())
        visual->markRedrawDirty(RedrawContent);
    // Panes that show what is selected look again.
    if (AbstractLayerControl *drawing = getSupLayerControl()) {
        if (AbstractSelection *selection = drawing->getSelectionNoCreate())
            drawing->getLayer()->onSelectionChange(selection, 0, chart()->frame());
    }
}

void KCTChartLayerControl::onSelectionChange(AbstractModel *model)
{
    // Undo and searches lead into texts, too.
    AbstractSelection *inside = getSelectionNoCreate();
    if (const auto *text = inside ? dynamic_cast<const KCTTextFrame *>(inside->getActiveSubLayer()) : nullptr)
        m_selected = text->of();
    DefaultLayerControl::onSelectionChange(model);
}

// Left and right go through the points of a series first and then on to the next element; up and
// down go from element to element. False means that the key is not used here and keeps its usual
// effect.
bool KCTChartLayerControl::selectBeside(ULONG arrow)
{
    PartRef next = selectedElement();
    if (next.part == Part::None || isTyping())
        return false;
    const auto scene = chart()->scene(getVisual()->rect().size());
    const bool isForward = arrow == KeyRight || arrow == KeyDownArrow;
    if (arrow == KeyLeft || arrow == KeyRight) {
        const std::set<int> points = scene->pointsOf(next);
        const auto point = isForward ? points.upper_bound(next.point) : points.lower_bound(next.point);
        if (isForward ? point != points.end() : next.point >= 0 && !points.empty()) {
            // The whole element has the index -1 and stands before its points. With points 0, 1
            // and 2, right leads from -1 to 0 and from 2 on to the next element; left leads from 2
            // to 1 and from 0 back to -1.
            next.point = isForward ? *point : point == points.begin() ? -1 : *std::prev(point);
            selectElement(next);
            return true;
        }
    }
    std::vector<PartRef> parts = scene->parts();
    parts.erase(parts.begin()); // the chart itself, which arrows move
    const auto now = std::find(parts.begin(), parts.end(), wholeOf(next));
    // An element that is no longer in the list gives the end, and the remainder turns that into
    // index 0.
    const size_t count = parts.size(), index = size_t(now - parts.begin()) % count;
    // Adding count - 1 is a step back that can't go below zero, which size_t couldn't hold. With
    // four parts, left from index 0 leads to 3.
    selectElement(parts[(index + (isForward ? 1 : count - 1)) % count]);
    return true;
}

drawing::AbstractTextframeVisual *KCTChartLayerControl::textAt(const PartRef &element)
{
    KCTTextFrame *frame = chart()->textFrame(element);
    return frame ? dynamic_cast<drawing::AbstractTextframeVisual *>(frame->getVisual(getContext())) : nullptr;
}

bool KCTChartLayerControl::editText(const PartRef &element)
{
    drawing::AbstractTextframeVisual *text = canEdit() && KCTTextFrame::hasOwnWords(element) ? textAt(element) : nullptr;
    if (!text)
        return false;
    // The scene paints texts that aren't edited, so the text's own geometry may be out of date
    // until now.
    text->markGeometryDirty();
    text->enterTextEditState();
    if (drawing::TextSelection *selection = text->isTextEditState() ? text->getRenderTextSelection() : nullptr) {
        // Selects everything but the last character of the stream. If there is nothing besides it,
        // the range is empty and a caret is shown instead.
        selection->setTextRange(0, text->getTextStream()->GetLength() - 1);
        selection->setTextSelectionType(selection->range().length ? TxSelAll : TxSelCaret);
    }
    // Asked again, as entering the edit state may have failed.
    return text->isTextEditState();
}

bool KCTChartLayerControl::isTyping()
{
    const auto *visual = static_cast<ChartVisual *>(getVisual());
    return visual && visual->editedText();
}

// Goes from the whole to its parts: the first click on a series takes all of it, another one the
// point beneath. Clicking point 2 of series 1 gives index -1 at first and index 2 the next time.
// The legend comes before its entries in the same way. False means that the selection was already
// there, which onMouse takes as a wish to type.
bool KCTChartLayerControl::selectAt(ZAV_MouseEvent event, const QPointF &point)
{
    PartRef element = static_cast<ChartVisual *>(getVisual())->elementAt(point);
    if (element.part == Part::Marker)
        element.part = Part::Series;
    const bool hasPoint = element.point >= 0 && (element.part == Part::Series || element.part == Part::Labels);
    const bool isInSelected = m_selected.part == element.part && m_selected.series == element.series;
    // A click may step down to a point within the selected series. A right press keeps a point
    // only if that very one is selected, and otherwise takes the whole, so opening a menu doesn't
    // narrow the selection.
    if (hasPoint && !(event == MouseClick ? isInSelected : m_selected == element))
        element.point = -1;
    else if (element.part == Part::LegendEntry && m_selected.part != Part::Legend && m_selected.part != Part::LegendEntry)
        element = { Part::Legend };
    if (element == m_selected)
        return false;
    // The chart area stands for the chart itself, which is selected when no element is.
    selectElement(element.part == Part::ChartArea ? PartRef() : element);
    return true;
}

HRESULT KCTChartLayerControl::onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, double x, double y)
{
    const bool isPress = event == MousePress || event == MouseRightPress;
    drawing::ShapeTree *drawn = isPress || event == MouseClick ? chart()->userShapeTree() : nullptr;
    // The mouse is on a shape drawn on the chart. Its control takes over, and no element may stay
    // selected beside it.
    if (drawn && childTowardsTarget(event, shift, { x, y }) == drawn->getLayerControl(getContext())) {
        selectElement({});
        return DefaultLayerControl::onMouse(event, shift, x, y);
    }
    if (drawn && isPress)
        getSelection()->clearSublayerSelection(drawn);
    // A drag under way has to see each event before anything else does; NotHandled lets it go on.
    const HRESULT dragged = m_drag.onMouse(event, { x, y });
    if (dragged != NotHandled)
        return dragged;
    if (isPress) {
        // Noted before the default handling of the press, which may select the chart. So the click
        // that selects the chart doesn't pick an element in it as well.
        m_wasSelected = isFrameSelected();
        // The menu is that of what lies there.
        if (event == MouseRightPress && m_wasSelected && !isTyping())
            selectAt(event, { x, y });
    } else if (event == MouseClick && m_wasSelected && !(shift & (ShiftKey | CtrlKey)) && isFrameSelected()) {
        const bool isNew = selectAt(event, { x, y });
        const ZAV_ShiftState second = shift & SecondPress;
        // Words in which people work have had the click themselves.
        if ((!isNew || second) && !isTyping() && editText(m_selected)) {
            // The caret stands where the user clicked, and a third click knows of the second.
            drawing::AbstractTextframeVisual *text = textAt(m_selected);
            // Must follow editText, which brings the text's geometry up to date. The press and
            // release passed on below replace the selection of the whole text with a caret at this
            // place.
            const QPointF point = text->mapFromParent({ x, y });
            text->getLayerControl()->onMouse(MousePress, LeftButton | second, point.x(), point.y());
            return text->getLayerControl()->onMouse(MouseRelease, second, point.x(), point.y());
        }
        return S_OK;
    }
    return DefaultLayerControl::onMouse(event, shift, x, y);
}

HRESULT KCTChartLayerControl::onKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    if (event == KeyDown && key == KeyEscape && m_drag.isActive()) {
        // Escape ends just the drag here and isn't passed on, so the selection stays.
        m_drag.abandon();
        return S_OK;
    }
    return DefaultLayerControl::onKeyboard(event, key, shift);
}

// Walks from the pane into the active layers until one has a chart as its sole selected shape. The
// test comes before each step inwards, so a chart is found even while a text in it is active. Null
// if no layer on the way has one.
KCTChartLayerControl *activeChart(AbstractLayerControl *pane)
{
    for (AbstractLayerControl *control = pane; control; control = control->getActiveSubLayerCtrl()) {
        const auto *shapes = dynamic_cast<drawing::ShapeTreeSelection *>(control->getSelection());
        const drawing::AbstractShape *shape = shapes && shapes->getSelectedShapeCount() == 1 ? shapes->getSelectedShape(0) : nullptr;
        if (KCTChartLayer *chart = chartOf(shape))
            return dynamic_cast<KCTChartLayerControl *>(chart->getLayerControl(control->getContext()));
    }
    return nullptr;
}

}

void registerChartControl()
{
    using namespace chart;
    // Ties chart layers to the control above and so has to run before the first of them asks for
    // one.
    drawing::ShapeTreeFactory::setControlMaker(LayerType::Chart, [](AbstractLayer *layer, AbstractContext *context) {
        return static_cast<AbstractLayerControl *>(new KCTChartLayerControl(layer, context));
    });
}
