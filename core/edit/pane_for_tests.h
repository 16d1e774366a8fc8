/*
 * Sets up a document with one pane and feeds that pane the mouse events a user's hand would cause.
 * EditedDocument builds the document, its context, the pane and the root visual, then asks the
 * tree for the layer control through which tests see selection and shapes. Gestures go press,
 * dragTo, release, and share the press point, the last point and whether a drag runs. Commands go
 * past the mouse: run and state hand the pane to a handler and call that. EditedPane brings the
 * factories for controls and visuals.
 */
#pragma once
// A drawing in a pane that a test works like a user: with pointer and keys. Lengths are twips.
#include "core/base/units.h"
#include "core/drawing/document_for_tests.h"
#include "core/drawing/shape_selection.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_edit.h"
#include "core/edit/shape_tree_control.h"
#include "core/edit/tools.h"
#include "core/layer/scene_for_tests.h"
#include "core/layer/share_info.h"
#include "core/layer/view.h"

namespace drawing {

/// A white page of 10 by 7.5 inches below all shapes.
class PageVisual : public ShapeTreeVisual {
public:
    using ShapeTreeVisual::ShapeTreeVisual;
    // 14400 twips are 10 inches at 1440 to the inch, 10800 are 7.5.
    QRectF rect() const override { return { 0, 0, 14400, 10800 }; }
    QRectF geometry() const override { return rect(); }
    AbstractVisual *findStableCoordinateVisual() const override { return const_cast<PageVisual *>(this); }
    // Takes every point for a hit on the slide, with no shape named, wherever it lies.
    ZavHitTest hitTestSelf(const QPointF &, bool) override { return { 0, HitSlide, nullptr, nullptr }; }
};

// View and tools start as null and are set from outside after the pane is made. Until it has a
// view, most of what is asked through it comes back as null.
class EditedPane : public scene::RootControl {
public:
    EditedPane(TestDocument *document, AbstractContext *context)
        : RootControl(document, context)
        , m_document(document)
    {
        uil = new DefaultLayerUilControl(this);
        _Dg_RegisterCreateHookFilter(document->tree, this);
        struct Visuals : ShapeTreeFactory {
            AbstractVisual *createNormalVisual(AbstractModel *model, AbstractContext *context) override
            {
                // Only the tree itself gets the page as its visual; what else is asked for goes on
                // to the stock factory.
                return model->getModelType() == ModelType::ShapeTree
                    ? new PageVisual(context)
                    : ShapeTreeFactory::createNormalVisual(model, context);
            }
        };
        struct DrawingControl : ShapeTreeControl {
            using ShapeTreeControl::ShapeTreeControl;
            AbstractVisualFactory *getVisualFactory() override
            {
                static Visuals visuals;
                return &visuals;
            }
        };
        struct Controls : AbstractVisualFactory {
            AbstractLayerControl *createLayerControl(AbstractLayer *layer, AbstractContext *context) override
            {
                // The cast is unchecked, so each layer of the document must be a ShapeTree.
                auto *control = new DrawingControl(static_cast<ShapeTree *>(layer), context);
                _Dg_RegisterLocalUils(control, 0);
                _Dg_RegisterFormatPainterFilter(control);
                _Dg_RegisterSelectTool(control, {});
                _RegisterDrawingCursor(control->cursorMap());
                // Init comes first, so that the uil is handed an edit that knows its control.
                const auto edit = zbase::adoptPtr<KShapeEdit>(zbase::KComObject<KShapeEdit>::create());
                edit->Init(control);
                control->getUilControl()->SetSelectionUil(edit.get());
                return control;
            }
        };
        // Shared by all panes and alive after each of them, which works because the factory holds
        // no state.
        static Controls controls;
        factory = &controls;
    }
    IKTextTransactionTool *getTransactionTool() override
    {
        // Tools of a bare history start and commit, which is all that is asked of them here.
        return static_cast<IKTextTransactionTool *>(m_document->tool.get());
    }
    bool canEdit() override { return true; }
    ICursor *getCursor() override { return view ? view->GetCursor() : nullptr; }
    ICaret *getCaret() override { return view ? view->GetCoreCaret() : nullptr; }
    ITimer *getTimer() override { return view ? view->GetTimer() : nullptr; }
    IKRubberBand *getRubberBand() override { return view ? view->GetViewRubberBand() : nullptr; }
    IKViewportService *getViewPortService() override
    {
        // Without a view this falls back on the base class, not on null as its neighbours do.
        return view ? view->GetViewportService() : RootControl::getViewPortService();
    }
    IKDataTransfer *getDataTransfer() override
    {
        return view ? static_cast<IKDataTransfer *>(view->GetSecondaryHost()) : nullptr;
    }
    void setScrollRepeat(bool on) override
    {
        if (view)
            view->SetScrollRepeat(on);
    }

    GlobalFilterMgr *getGlobalFilterMgr() override { return tools; }

    IKView *view = nullptr; ///< when somebody looks
    GlobalFilterMgr *tools = nullptr;

private:
    TestDocument *m_document;
};

/// The painter stands in twips of the pane already.
class PaneVisual : public scene::RootVisual {
public:
    using RootVisual::RootVisual;
    QTransform transform() const override { return {}; }
};

/// A document with one pane.
class EditedDocument {
public:
    EditedDocument()
        : document(new TestDocument)
    {
        // The order counts: the factory that makes a DrawingControl is set up by the pane's
        // constructor, so the pane stands in the context before the tree is asked for its control
        // there.
        AbstractContext *context = document->allotContext(document->allotSelDescriptor(), SlideView);
        pane = new EditedPane(document, context);
        document->addVisual(context, new PaneVisual(context));
        document->addControl(context, pane);
        control = static_cast<ShapeTreeControl *>(document->tree->getLayerControl(context));
        pane->tools = &tools;
        install<CommonCreateShareInfo, PolygonCreateShareInfo, CurveCreateShareInfo, FreeCurveCreateShareInfo,
            TextBoxCreateShareInfo, ConnectorCreateShareInfo, LineCreateShareInfo, CalloutCreateShareInfo,
            FmtPainterShareInfo>();
    }
    // The body runs before the members go, so tools, to which the pane points, is still alive
    // while the document is let go.
    ~EditedDocument() { document->decRef(); }

    AbstractShape *add(PresetShapeType type, const QRectF &place)
    {
        // Place comes in twips and the document takes EMU, 635 to a twip: a width of 1440 becomes
        // 914400.
        AbstractShape *shape = document->add(type, { place.topLeft() * EmuPerTwip, place.size() * EmuPerTwip });
        // What has no fill is grabbed by its line alone.
        shape->setFill(Fill(Color::fromRgb(0xC02020)));
        return shape;
    }
    /// Where it lies on the page, its turn included.
    QRectF seen(AbstractShape *shape)
    {
        const ShapeVisual *visual = control->visualOf(shape);
        // Gives the upright box around the turned shape: 2000 by 1000 turned by 90 degrees comes
        // out as 1000 by 2000.
        return visual->calcTransFromCurrent2Layer().mapRect(visual->rect());
    }
    void press(double x, double y, ZAV_ShiftState keys = 0)
    {
        m_press = { x, y };
        pane->onMouse(MousePress, keys | LeftButton, x, y);
    }
    void dragTo(double x, double y, ZAV_ShiftState keys = 0)
    {
        // The first step asks and starts at the press point, as the drag begins there and not
        // where the pointer is by now. If the answer is NoDrag the flag stays false, and release
        // ends as a click.
        if (!m_dragging) {
            m_dragging = pane->onMouse(MouseDragQuery, keys | LeftButton, m_press.x(), m_press.y()) != NoDrag;
            pane->onMouse(MouseDragStart, keys | LeftButton, m_press.x(), m_press.y());
        }
        pane->onMouse(MouseMove, keys | LeftButton, x, y);
        m_last = { x, y };
    }
    void release(ZAV_ShiftState keys = 0)
    {
        const QPointF at = m_dragging ? m_last : m_press;
        if (m_dragging)
            pane->onMouse(MouseDragEnd, keys, at.x(), at.y());
        pane->onMouse(MouseRelease, keys, at.x(), at.y());
        // A click follows only where no drag was. The exchange also clears the flag, or the next
        // gesture would go on with this drag.
        if (!std::exchange(m_dragging, false))
            pane->onMouse(MouseClick, keys, at.x(), at.y());
    }
    void click(double x, double y, ZAV_ShiftState keys = 0)
    {
        press(x, y, keys);
        release(keys);
    }
    void drag(const QPointF &from, const QPointF &to, ZAV_ShiftState keys = 0)
    {
        press(from.x(), from.y(), keys);
        // The way is made in a single step; for stops between, call press, several dragTo and
        // release.
        dragTo(to.x(), to.y(), keys);
        release(keys);
    }
    QList<AbstractShape *> selected() { return control->selectedShapes(); }

    /// As a button would; value is what it stands for.
    HRESULT run(ICommandHandle *handler, ULONG id, int value = NoValue, OLECMDEXECOPT option = 0)
    {
        struct Arguments : zbase::KFakeUnknown<IDataPump> {
            int value;
            HRESULT Get(const GUID *, ULONG, void *, void *out) override
            {
                // Whatever argument is asked for gets the same value, written before the comma
                // passes S_OK on.
                return *static_cast<ZVALUE *>(out) = value, S_OK;
            }
        } arguments;
        arguments.value = value;
        // The cast picks the base whose pointer is handed over, since ZVALUE no longer knows the
        // type.
        handler->SetUserData(ZVALUE(static_cast<AbstractLayerControl *>(pane)));
        return handler->Exec(nullptr, id, option, &arguments, nullptr);
    }
    ZVALUE state(ICommandHandle *handler, ULONG id, uint32_t kind)
    {
        ICommandItem item;
        handler->SetUserData(ZVALUE(static_cast<AbstractLayerControl *>(pane)));
        handler->Get(id, nullptr, nullptr, &item);
        // Stays 0 if take writes nothing.
        ZVALUE answer = 0;
        item.take(kind, &answer);
        return answer;
    }

    TestDocument *document;
    GlobalFilterMgr tools;
    EditedPane *pane;
    ShapeTreeControl *control;

private:
    template <class... Infos> void install()
    {
        // Each info is filed under its own type; Release then gives up the reference that came
        // with create.
        const auto insert = [this](IFilterShareInfo *info) {
            tools.insertFilterShareInfo(info->type(), info);
            info->Release();
        };
        (insert(zbase::KComObject<Infos>::create()), ...);
    }
    QPointF m_press, m_last;
    bool m_dragging = false;
};

}
