/*
 * Connects a tree of shapes with the drawing tools of its pane. initUilControl() gives the drawing
 * session a host that converts rectangles, then registers commands, tools, filters and cursors.
 * getWorkSpace() hands out the object through which tools read the selection and insert, copy or
 * delete shapes, mostly by way of automation objects from the tree's factory. What belongs to the
 * pane is reached through the root control. Keys, dropped text and changes of selection get a
 * little extra treatment here around what the base class does.
 */
#include "vyn/view/controls/shape_tree_control.h"

#include "core/api/shape.h"
#include "core/api/shape_range.h"
#include "core/base/variant.h"
#include "core/chart/chart_view.h"
#include "core/drawing/api_factory.h"
#include "core/drawing/shape_range.h"
#include "core/drawing/shape_selection.h"
#include "core/edit/shape_edit.h"
#include "core/edit/shape_text_commands.h"
#include "core/edit/tools.h"
#include "core/layer/context.h"
#include "core/layer/input.h"
#include "core/layer/layer_types.h"
#include "core/layer/uil_control.h"
#include "core/layer/view.h"
#include "core/smartart/diagram.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/api/interfaces/shape_faces.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/controls/control_commands.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/controls/slide_factories.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QMimeData>
#include <QPainter>

using zbase::adoptPtr;
using zbase::KComObject;

// ---------------------------------------------------------------------------------- what drawing tools ask of the pane

class VynShapeTreeControl::VynSessionHost : public IKSessionHost {
    Z_MAP_BEGIN(VynSessionHost)
    Z_ITEM(IKSessionHost)
    Z_MAP_END
public:
    explicit VynSessionHost(VynShapeTreeControl *control)
        : m_control(control)
    {
    }
    virtual ~VynSessionHost() = default;

    // Every field is reset, so the caller never reads old values from its own structure.
    HRESULT GetSessionInfo(Info *out) override
    {
        *out = {};
        return S_OK;
    }
    HRESULT ViewRectToLayer(int, const RECT *in, RECT *out) override { return map(toView().inverted(), in, out); }
    HRESULT LayerRectToView(int, const RECT *in, RECT *out) override { return map(toView(), in, out); }
    // A null shape counts as not visible; the two numbers play no part.
    int IsShapeVisible(IKShape *shape, int, int) override { return shape && !shape->coreShape()->isHidden(); }

private:
    QTransform toView() const
    {
        // Computed anew for each request and not kept, so a change of the visual's transform is
        // taken up at once. Without a visual, rectangles pass through unchanged.
        const AbstractVisual *visual = m_control->getVisual();
        return visual ? visual->calcTransFromCurrent2View() : QTransform();
    }
    // Both directions share this. If the view shows 1440 units as 96 pixels, a width of 1440
    // becomes 96, and the inverse makes 1440 of 96 again. A RECT holds whole numbers, so there and
    // back may differ a little, and under rotation the result is the upright box around the turned
    // rectangle.
    static HRESULT map(const QTransform &transform, const RECT *in, RECT *out)
    {
        *out = drawing::QRectF2RECT(transform.mapRect(QRectF(drawing::RECT2QRect(*in))));
        return S_OK;
    }
    VynShapeTreeControl *m_control;
};

/// Lives as long as the control.
class VynShapeTreeControl::WorkSpace : public zbase::KFakeUnknown<IKOpWorkSpace> {
public:
    explicit WorkSpace(VynShapeTreeControl *control)
        : m_control(control)
    {
    }
    HRESULT GetRect(QRect *out) override
    {
        IKViewportService *viewport = m_control->getViewPortService();
        return viewport ? viewport->GetViewRect(out) : E_FAIL;
    }
    HRESULT GetShapeRange(oldapi::ZavShapeRange **out) override
    {
        IKSelection *selection = m_control->getSelectionService();
        // Starts as false, so that the whole selection is used if the question isn't answered.
        // Shapes selected inside a group go before the group itself.
        VARIANT_BOOL members = VARIANT_FALSE;
        selection->HasChildShapeRange(&members);
        return members ? selection->ChildShapeRange(out) : selection->ShapeRange(out);
    }
    // Automation objects are made by the tree's factory.
    HRESULT GetShapes(oldapi::ZavShapeRange **out) override
    {
        zbase::tv_stdptr<IKShapeRange> range;
        VynShapeTree *tree = m_control->vynShapeTree();
        drawing::ShapeTreeApiFactory *factory = tree->getApiFactory();
        if (!factory || FAILED(tree->CreateShapeRange(range.put())))
            return E_FAIL;
        // Takes the direct children of the tree, in their order.
        for (int i = 0; i < tree->childCount(); ++i)
            range->AddShape(tree->childAt(i), -1, 0);
        return factory->CreateShapeRange(nullptr, range.get(), tree, out);
    }
    HRESULT Select(oldapi::ZavShape *shape, int replace) override
    {
        return shape ? shape->Select(KVariant(replace)) : E_INVALIDARG;
    }
    HRESULT CreateZavShape(IKShape *shape, oldapi::ZavShape **out) override
    {
        drawing::ShapeTreeApiFactory *factory = m_control->vynShapeTree()->getApiFactory();
        return factory ? factory->CreateShape(nullptr, shape, out) : E_FAIL;
    }
    HRESULT ShapeDrawn(IKShape *shape) override { return tell(shape, &IVynShapeEx::ApplyActionButtonDefaults); }
    HRESULT PictureInserted(IKShape *shape) override
    {
        // Those that go to several slides at once bring their tools only where people see them.
        auto *slide = dynamic_cast<ISlide *>(m_control->vynShapeTree()->getSlide());
        // Tells whether the picture went to the slide on show in this context. With pictures put
        // on slides 2 to 4 while 3 is shown, it is true for 3 and false for 2 and 4. A page that
        // isn't a slide, such as a master, always gives true. Set before the placeholder is
        // filled.
        m_control->m_hasInserted = !slide || slide == getViewSlide(slide->getPresentation(), m_control->getContext());
        return tell(shape, &IVynShapeEx::FillPlaceholder);
    }
    HRESULT CopyShapes(const QList<drawing::AbstractShape *> &shapes, QList<drawing::AbstractShape *> *copies) override
    {
        // The copy takes a detour: the shapes are put into a core range, wrapped as an automation
        // object and duplicated there, and the core shapes of the duplicate are gathered into
        // copies. No factory or range gives NotHandled; a failure after that is an error.
        zbase::tv_stdptr<IKShapeRange> range;
        VynShapeTree *tree = m_control->vynShapeTree();
        drawing::ShapeTreeApiFactory *factory = tree->getApiFactory();
        if (!factory || FAILED(tree->CreateShapeRange(range.put())))
            return NotHandled;
        for (drawing::AbstractShape *shape : shapes)
            range->AddShape(shape, -1, 0);
        zbase::tv_stdptr<oldapi::ZavShapeRange> object, made;
        HRESULT hr = factory->CreateShapeRange(nullptr, range.get(), tree, object.put());
        // Duplicates only if the object was made; otherwise the first error stays.
        hr = FAILED(hr) ? hr : object->Duplicate(made.put());
        const auto own = zbase::queryInterface<IZavShapeRangeEx>(made.get());
        return FAILED(hr) || !own ? E_FAIL : _gatherShapes(own->coreRange(), GatherAsSelected, *copies);
    }
    HRESULT DeleteShape(IKShape *shape) override { return tell(shape, &IVynShapeEx::DeleteByUser); }
    HRESULT DeleteShapes(const QList<drawing::AbstractShape *> &shapes) override
    {
        // Only points of a diagram are deleted here. Anything else is NotHandled and remains for
        // the caller to deal with. If the deletion names a shape to go on with, that one becomes
        // the selection.
        drawing::AbstractShape *next = nullptr;
        if (!drawing::smartart::deletePoints(shapes, &next))
            return NotHandled;
        if (next)
            m_control->shapeSelection()->selectModel(next, ReplaceSelection);
        return S_OK;
    }
    HRESULT GetDefaultShapeExtent(int wantWidth, int *out) override
    {
        *out = defaultTextBoxExtent(m_control->vynShapeTree()->getSlide(), wantWidth);
        return S_OK;
    }
    HRESULT SetClipRect(QPainter *painter) override
    {
        QRect rect;
        // If the rectangle can't be had, the painter keeps its clip, and the call still succeeds.
        if (SUCCEEDED(GetRect(&rect)))
            painter->setClipRect(rect);
        return S_OK;
    }

private:
    // Carries a call on a core shape over to its automation object, where the named method of
    // IVynShapeEx runs. An object without that interface gives NotHandled.
    HRESULT tell(IKShape *shape, HRESULT (IVynShapeEx::*what)())
    {
        zbase::tv_stdptr<oldapi::ZavShape> object;
        CreateZavShape(shape, object.put());
        const auto own = zbase::queryInterface<IVynShapeEx>(object.get());
        return own ? (own.get()->*what)() : HRESULT(NotHandled);
    }

    VynShapeTreeControl *m_control;
};

// A third of the page in the wanted direction, rounded: a width of 10000 gives 3333. Notes pages,
// notes masters and handout masters are measured by the notes page size, other pages by the slide
// size. Without a page or presentation the answer is 1440.
int defaultTextBoxExtent(ISlideBase *page, bool width)
{
    IPresentation *presentation = page ? page->getPresentation() : nullptr;
    if (!presentation)
        return 1440;
    const int type = page->getSlideLayer()->getLayerType();
    const bool notes =
        type == LayerType::NotesPage || type == LayerType::NotesMaster || type == LayerType::HandoutMaster;
    const QSizeF size = notes ? getNotesPageSize(presentation) : getSlideSizeF(presentation);
    return qRound((width ? size.width() : size.height()) / 3);
}

// --------------------------------------------------------------------------------------------------------- the control

VynShapeTreeControl::VynShapeTreeControl(VynShapeTree *tree, AbstractContext *context)
    : ShapeTreeControl(tree, context)
    , m_workSpace(std::make_unique<WorkSpace>(this))
{
}

// Defined here because WorkSpace is complete only in this file, and unique_ptr must know the whole
// type to delete it.
VynShapeTreeControl::~VynShapeTreeControl() = default;

VynShapeTree *VynShapeTreeControl::vynShapeTree() const
{
    return static_cast<VynShapeTree *>(getShapeTree());
}

// Null if the root is missing or of another class, so callers have to test it.
VynAbstractDocumentControl *VynShapeTreeControl::documentControl()
{
    return dynamic_cast<VynAbstractDocumentControl *>(GetRootLayerControl());
}

void VynShapeTreeControl::onSelectionChange(AbstractModel *model)
{
    drawing::ShapeTreeControl::onSelectionChange(model);
    // Nobody sees a text box that was left without text: it goes when there is time.
    if (VynAbstractDocumentControl *document = documentControl()) {
        if (const auto pane = zbase::queryInterface<IKPaneInfo>(document->getView()))
            pane->SetClearEmptyTextBoxes(1);
    }
}

HRESULT VynShapeTreeControl::onKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    // Relies on the codes of the four arrow keys lying side by side. An active chart gets the
    // arrow first and may move its inner selection; if it has nothing to select there, the key
    // goes on to the shapes as usual.
    const bool isArrow = event == KeyDown && key >= KeyLeft && key <= KeyDownArrow;
    chart::KCTChartLayerControl *chart = isArrow ? chart::activeChart(this) : nullptr;
    return chart && chart->selectBeside(key) ? S_OK : drawing::ShapeTreeControl::onKeyboard(event, key, shift);
}

std::unique_ptr<QMimeData> VynShapeTreeControl::copySelected()
{
    const auto copy = ViewTools::get().copyShapes;
    return copy ? copy(selectedShapes()) : nullptr;
}

/// Shapes have their words as text, too.
bool VynShapeTreeControl::canDropText(const QMimeData *data)
{
    const auto holds = ViewTools::get().holdsShapes;
    // Data that holds shapes is refused as text, or a dropped shape would arrive as its mere
    // words. Without the installed test, the base class decides alone.
    return !(holds && holds(data)) && ShapeTreeControl::canDropText(data);
}

AbstractVisualFactory *VynShapeTreeControl::getVisualFactory()
{
    return VynShapeTreeFactory::forSlide(vynShapeTree()->getSlide());
}

// The same object for every position. It is lent without a reference and ends with this control,
// so nobody may keep it longer.
HRESULT VynShapeTreeControl::getWorkSpace(double, double, IKOpWorkSpace **out)
{
    *out = m_workSpace.get();
    return S_OK;
}

drawing::KEquidistancePasteHelper *VynShapeTreeControl::getEquidistancePasteHelper()
{
    VynAbstractDocumentControl *document = documentControl();
    return document && document->pane() ? document->pane()->pasteSteps() : nullptr;
}

HRESULT VynShapeTreeControl::initUilControl()
{
    // adoptPtr takes over the reference from create() without adding one.
    const auto host = adoptPtr<IKSessionHost>(KComObject<VynSessionHost>::create(this));
    getDrawingSession()->SetHost(host.get());

    m_textCommands = std::make_unique<drawing::KDgTxCmds_ShapeTree>();
    m_textCommands->RegisterTo(this);
    registerEffectsCmds();
    const HRESULT result = registerShapeTreeCommands(commandRegistry());
    // Stops before tools and filters are set up; the host and the commands registered so far stay
    // in place.
    if (FAILED(result))
        return result;

    _Dg_RegisterLocalUils(this, 0);
    // The edit tool learns its control before it is set as the one for selections.
    const auto edit = adoptPtr<KShapeEdit>(KComObject<KShapeEdit>::create());
    edit->Init(this);
    getUilControl()->SetSelectionUil(edit.get());
    _Dg_RegisterFormatPainterFilter(this);
    // Filters are pushed in the order of the list. A maker may answer null for a tree that it has
    // nothing for, and is then passed over.
    for (const auto make : ViewTools::get().shapeFilters) {
        if (const auto filter = adoptPtr(make(this)))
            getUilControl()->PushHookFilterUil(filter.get());
    }
    drawing::_RegisterDrawingCursor(cursorMap());
    return _Dg_RegisterSelectTool(this, {});
}
