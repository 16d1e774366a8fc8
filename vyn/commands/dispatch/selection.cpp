/*
 * Tells what people are working on by asking the application anew at each call; nothing is
 * remembered here. The questions start at the active view, document or selection and end in null,
 * an empty list or false when a link of that chain is absent. The text functions build on
 * editedText(), which follows the active layer controls inwards. mayChange() and change() start at
 * KVApplication instead and pass the document layer of the active presentation on to the functions
 * that guard and group changes.
 */
#include "vyn/commands/dispatch/selection.h"

#include "core/app/application/application.h"
#include "core/drawing/diagram_part.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_range.h"
#include "core/edit/selected_formats.h"
#include "core/layer/application.h"
#include "core/layer/layer_control.h"
#include "core/layer/root_model.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_selection.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/commands/dispatch/change_in.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"

using drawing::AbstractShape;

QList<AbstractShape *> selection::shapes()
{
    QList<AbstractShape *> shapes;
    IKApplication *application = KxApplication::coreApplication();
    if (IKShapeRange *selected = application ? selectedShapes(application->activeView()) : nullptr)
        _gatherShapes(selected, GatherAsSelected, shapes);
    return shapes;
}

AbstractShape *selection::singleShape()
{
    // Several selected shapes give null just as none does, so a caller that must tell these cases
    // apart needs shapes() itself.
    const QList<AbstractShape *> all = shapes();
    return all.size() == 1 ? all.first() : nullptr;
}

drawing::TextFrameControl *selection::editedText()
{
    VynDocumentLayer *document = selection::document();
    AbstractContext *view = document ? document->getActiveContext() : nullptr;
    AbstractLayerControl *control = view ? document->getLayerControl(view) : nullptr;
    // Controls nest, so the walk goes on until a control has no active one inside it. Without a
    // first control the loop doesn't run, and the cast below gets null and answers null.
    while (AbstractLayerControl *inner = control ? control->getActiveSubLayerCtrl() : nullptr)
        control = inner;
    auto *text = dynamic_cast<drawing::TextFrameControl *>(control);
    // A text control alone isn't enough: without a text selection it counts as not edited.
    // rangeIn() relies on this and uses the selection of an edited text unchecked.
    return text && text->getTextSelection(false) ? text : nullptr;
}

TxBeanGCPRange selection::rangeIn(const drawing::TextFrameControl *text)
{
    const drawing::TextSelection *selection = text->getTextSelection(false);
    // People select backwards too, so either end may come first: ends at 9 and 4 give start 4 and
    // length 5, and two equal ends give length 0.
    const int a = selection->getRef(), b = selection->getInsertion();
    return { std::min(a, b), std::abs(a - b) };
}

std::vector<TxPart> selection::editedParts()
{
    const drawing::TextFrameControl *text = editedText();
    AbstractTextStream *stream = text ? text->textFrame()->ensureTextStream() : nullptr;
    return stream ? stream->partsOf(rangeIn(text)) : std::vector<TxPart>();
}

TxPart selection::editedPart()
{
    const std::vector<TxPart> parts = editedParts();
    // An empty list has no front, so a part with a null text stands for it.
    return parts.empty() ? TxPart { nullptr, {} } : parts.front();
}

bool selection::isDiagramElement(const AbstractShape *shape)
{
    return drawing::isDiagramPart(shape);
}

bool selection::selectionHasSmartArt()
{
    const QList<AbstractShape *> all = shapes();
    // Both tests are needed, one for the shape that holds a diagram and one for shapes within it.
    // One such shape among others is enough.
    return std::any_of(all.begin(), all.end(), [](const AbstractShape *shape) { return shape->hasSmartArt() || isDiagramElement(shape); });
}

IKVynView *selection::view()
{
    IKApplication *application = KxApplication::coreApplication();
    IKView *view = application ? application->activeView() : nullptr;
    // Releases the reference that the query added as soon as this function returns, so the result
    // is borrowed and callers must not release it.
    zbase::tv_stdptr<IKVynView> own;
    // The view lives as long as its window: no reference is kept.
    return view && SUCCEEDED(view->QueryInterface(iidOf<IKVynView>(), own.putVoid())) ? own.get() : nullptr;
}

int selection::activePaneKind()
{
    IKVynView *shown = view();
    return shown ? shown->GetKind() : -1;
}

bool selection::isAmongMasters()
{
    const auto shown = slide();
    return shown && shown->isMasterKind();
}

zbase::tv_stdptr<ISlideBase> selection::slide()
{
    zbase::tv_stdptr<ISlideBase> slide;
    zbase::tv_stdptr<IUnknown> shown;
    IKVynView *view = selection::view();
    // The view may succeed and still show nothing, hence the third test. If what is shown is no
    // ISlideBase, slide stays null.
    if (view && SUCCEEDED(view->GetShownSlide(shown.put())) && shown)
        shown->QueryInterface(iidOf<ISlideBase>(), slide.putVoid());
    return slide;
}

zbase::tv_stdptr<ISlideBase> selection::page()
{
    const auto shown = selection::slide();
    IKVynView *view = selection::view();
    // Only the view of notes pages looks for one. In other views, for a master or layout, and for
    // a slide without a notes page, the result is what slide() gave.
    const auto slide = view && view->GetKind() == NotesPageView ? shown.query<ISlide>() : nullptr;
    INotesPage *notes = slide ? slide->getNotesPage() : nullptr;
    return notes ? zbase::tv_stdptr<ISlideBase>(notes) : shown;
}

zbase::tv_stdptr<IKSelectionInfo> selection::info()
{
    IKApplication *application = KxApplication::coreApplication();
    IKCoreObject *active = application ? application->activeSelection() : nullptr;
    zbase::tv_stdptr<IKSelectionInfo> info;
    // The result of the query needs no test, as info stays null when the selection lacks the
    // interface.
    if (active)
        active->QueryInterface(iidOf<IKSelectionInfo>(), info.putVoid());
    return info;
}

std::vector<ISlide *> selection::slides()
{
    const auto info = selection::info();
    return info ? info->GetSelectedSlides() : std::vector<ISlide *>();
}

IPresentation *selection::presentation()
{
    IKApplication *application = KxApplication::coreApplication();
    IKDocument *document = application ? application->activeDocument() : nullptr;
    const auto info = document ? document->service<IKPresentationInfo>() : nullptr;
    return info ? info->model() : nullptr;
}

VynDocumentLayer *selection::document()
{
    IKApplication *application = KxApplication::coreApplication();
    IKDocument *document = application ? application->activeDocument() : nullptr;
    // A document layer of another class gives null as well, so callers test one pointer for both
    // cases.
    return document ? dynamic_cast<VynDocumentLayer *>(document->GetDocumentLayer()) : nullptr;
}

IKTextTransactionTool *selection::transactionTool()
{
    IKApplication *application = KxApplication::coreApplication();
    return application ? GetTransactionTool(application) : nullptr;
}

// Null without an application or an active presentation; both functions below pass that null on
// and leave the answer to the function they call.
static const AbstractModel *activeDocument()
{
    KVApplication *application = KVApplication::getInstance();
    KVPresentation *active = application ? application->activePresentation() : nullptr;
    return active ? active->GetDocumentLayer() : nullptr;
}

bool selection::mayChange()
{
    return ::mayChange(activeDocument());
}

HRESULT selection::change(const NamedText &name, const std::function<HRESULT()> &edit)
{
    return changeIn(activeDocument(), name, edit);
}
