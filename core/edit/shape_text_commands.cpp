/*
 * Lets the text commands work on selected shapes: the class finds the drawing behind m_control,
 * reads its selection and offers the text frame of a single shape, or the whole selection as a
 * range for scripts. Below it, one shared handler for the text direction looks up the active
 * drawing at each call and points its own KDgTxCmds_ShapeTree there before the base class does the
 * work.
 */
#include "core/edit/shape_text_commands.h"

#include "core/base/core_object.h"
#include "core/drawing/api_factory.h"
#include "core/drawing/shape_selection.h"
#include "core/edit/shape_commands.h"
#include "core/edit/shape_tree_control.h"
#include "core/text/text_frame.h"

namespace drawing {

ShapeTreeControl *KDgTxCmds_ShapeTree::drawingControl() const
{
    return dynamic_cast<ShapeTreeControl *>(m_control);
}

bool KDgTxCmds_ShapeTree::isSingleSmartart()
{
    ShapeTreeControl *control = drawingControl();
    const QList<AbstractShape *> shapes = control ? control->selectedShapes() : QList<AbstractShape *>();
    return shapes.size() == 1 && shapes.first()->hasSmartArt();
}

AbstractTextFrame *KDgTxCmds_ShapeTree::getAbstractTextFrame()
{
    ShapeTreeControl *control = drawingControl();
    const QList<AbstractShape *> shapes = control ? control->selectedShapes() : QList<AbstractShape *>();
    return shapes.size() == 1 ? shapes.first()->textFrame() : nullptr;
}

// Gives E_FAIL when out is null or when the control or its factory is missing. With nothing
// selected the range is empty and still goes to the factory. The first AddShape that fails ends
// the loop, and its result is returned.
HRESULT KDgTxCmds_ShapeTree::GetShapeRange(oldapi::ZavShapeRange **out)
{
    if (!out)
        return E_FAIL;
    *out = nullptr;
    ShapeTreeControl *control = drawingControl();
    ShapeTreeApiFactory *factory = control ? control->getApiFactory() : nullptr;
    if (!factory)
        return E_FAIL;
    ShapeTree *tree = control->getShapeTree();
    zbase::tv_stdptr<IKShapeRange> range;
    HRESULT hr = tree->CreateShapeRange(range.put());
    const QList<AbstractShape *> shapes = control->selectedShapes();
    for (int i = 0; i < shapes.size() && SUCCEEDED(hr); ++i)
        hr = range->AddShape(shapes.at(i), -1, 0);
    if (FAILED(hr))
        return hr;
    // Stays null when no layer control lies above; the factory then gets the null.
    zbase::tv_stdptr<IKCoreObject> parent;
    if (AbstractLayerControl *host = control->getSupLayerControl())
        host->getCoreObject(host->getLayer()->getModel(), parent.put());
    return factory->CreateShapeRange(parent.get(), range.get(), tree, out);
}

}

namespace {

/// For drawings that have no text commands of their own: works on whatever drawing is active.
class TextDirectionOfShapes : public KDgTxCmdTextDirectionHorizontal {
public:
    HRESULT Exec(
        const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *data, IKApplication *application) override
    {
        return bind() ? KDgTxCmdTextDirectionHorizontal::Exec(group, id, option, data, application) : NotHandled;
    }
    HRESULT Get(ULONG id, void *value, IKApplication *application, ICommandItem *item) override
    {
        if (bind())
            return KDgTxCmdTextDirectionHorizontal::Get(id, value, application, item);
        if (item)
            item->setEnabled(false);
        return S_OK;
    }

private:
    struct Texts : drawing::KDgTxCmds_ShapeTree {
        void follow(drawing::ShapeTreeControl *control) { m_control = control; }
    };
    // Has to run before each call of the base class: the handler is shared by all drawings, and
    // the one bound last may not be the active one any more.
    bool bind()
    {
        drawing::ShapeTreeControl *control = activeShapeTreeControl(this);
        m_texts.follow(control);
        SetCmds(&m_texts);
        return control;
    }
    Texts m_texts;
};

}

ICommandHandle *getCmdTextDirectionHorizontal()
{
    static TextDirectionOfShapes handler;
    return &handler;
}
