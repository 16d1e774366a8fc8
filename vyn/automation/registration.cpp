/*
 * Hands this module's functions to the places from which the rest of the program calls them: the
 * view tools, the document services, the paste limit, the idle listener and the table of script
 * objects. The static functions above the registration are what gets handed over, or help those
 * that are. Most of the work lies in dropOntoPage, which settles all questions first and only then
 * opens an undo step to paste, narrow and place the shapes.
 */
#include "vyn/automation/registration.h"

#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/base/notify_records.h"
#include "core/base/units.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/framework/api_events.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/application/presentation/document_services.h"
#include "vyn/application/presentation/events/clipboard_notice.h"
#include "vyn/application/script_objects.h"
#include "vyn/automation/presentation/script_application.h"
#include "vyn/automation/presentation/script_document_window.h"
#include "vyn/automation/presentation/script_presentation.h"
#include "vyn/automation/presentation/script_selection.h"
#include "vyn/automation/services/deleted_project_items.h"
#include "vyn/automation/services/presentation_ex.h"
#include "vyn/automation/shapes/media/followed_files.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/automation/shapes/media/object_update.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/slides/slide_objects.h"
#include "vyn/io/clipboard/paste_formats.h"
#include "vyn/io/clipboard/paste_limit.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/controls/slide_control.h"

#include <QCoreApplication>
#include <QTimer>

#include <algorithm>

// Turns a class into a plain function that the table can hold; the return converts the new object
// to its Base.
template <class Base, class Class> static Base *make()
{
    return zbase::KComObject<Class>::create();
}

/// So that the words come to lie under the pointer.
static void narrowToWords(drawing::AbstractShape *shape)
{
    // Shapes that are not text boxes leave with a null text and keep their size.
    drawing::AbstractTextFrame *frame = shape->isTextBox() ? shape->textFrame() : nullptr;
    drawing::AbstractTextframeVisual *text = frame ? frame->textVisual() : nullptr;
    if (!text)
        return;
    // The text is measured in twips, the shape in EMU. Words 2000 twips wide make 2000 * 635 =
    // 1270000; with insets of 91440 on both sides and one point of 12700 the box becomes 1465580
    // wide.
    const double words = text->calcTextRegion(nullptr, true, 0).width() * EmuPerTwip;
    const double width = words + frame->textInsetLeft() + frame->textInsetRight() + EmuPerPoint; // nothing may wrap
    // Boxes only ever shrink; one that is already as narrow as its words stays as it is.
    if (width >= shape->extents().width())
        return;
    shape->setExtents({ width, shape->extents().height() });
    // Comes after setExtents, so that the fitting works with the new width.
    text->autoFit(0);
}

static HRESULT dropOntoPage(
    const QMimeData *data, VynShapeTree *page, const QPointF &middle, ShapeList *added, IKShapeRange **range)
{
    auto *presentation = dynamic_cast<KVPresentation *>(documentOf(page));
    // Stands before any question, so that a refused paste ends before people are asked something
    // in vain.
    const ClipboardNotice notice(zbase::queryInterface<IKCoreObject>(documentOf(page)).get(), zavDocCopyNotify::Paste);
    if (!presentation || !notice.isAllowed())
        return E_ACCESSDENIED;
    PasteWish wish;
    wish.tellsUser = true;
    const PasteFormatKind format = choosePasteFormat(data, SlideView).format;
    // There are three outcomes: true, false, or no value, which ends the drop with E_ABORT below.
    // Formats other than text get false without a question.
    const std::optional<bool> isTable = format == PasteFormatKind::Text ? confirmPasteTabsAsTable(data) : false;
    ReadMedia known;
    const QStringList files = format == PasteFormatKind::Files ? filesIn(data) : QStringList();
    // The order matters: the files are read only once the table question is answered and the files
    // may be taken in. For other formats the list is empty.
    if (!isTable || !mayTakeIn(files) || !known.read(files))
        return E_ABORT;
    wish.tabsMakeTable = *isTable;
    // After the question and the films: while people wait, others change the document.
    KTransToolGuard step(presentation->GetTextTransactionTool(), "Paste");
    // Anything but S_OK leaves at once, S_FALSE included, with step.done unset and the range
    // untouched.
    const HRESULT hr = pasteOntoPage(data, page, wish, added);
    if (hr != S_OK)
        return hr;
    // Copied shapes keep the size they had; only what was made from other formats is narrowed.
    if (format != PasteFormatKind::Shapes)
        std::for_each(added->begin(), added->end(), narrowToWords);
    // Has to follow the narrowing, because the middle of a shape depends on its width. The step is
    // marked done only after this last change.
    moveTo(*added, middle);
    step.done = true;
    *range = rangeOf(*added).detach();
    return hr;
}

/// The object of a slide, layout or master that a pane shows.
static HRESULT slideObject(VynSlideControl *control, IKCoreObject **out)
{
    return createPageObject(control->getDocument(), control->slideLayer()->getSlide(), out);
}

void registerScriptObjects()
{
    ViewTools::get().slideObject = slideObject;
    setDocumentService(iidOf<oldapi::PresentationEx>(), createPresentationEx);
    setDocumentService(iidOf<vynoldapi::DeletedProjectItemCounter>(), createDeletedProjectItems);
    // Once the undo step is over: a message lets other events in.
    PasteLimit::onCut() = [] {
        // A delay of zero runs this when control is back in the event loop. With qApp as context,
        // the call is dropped if the application object goes first.
        QTimer::singleShot(0, qApp, [] {
            const QString text = QCoreApplication::translate("vyn_vynuil", "Only the beginning was pasted: there is more text than slides can hold.");
            KVApplication::getInstance()->showMessageBox(text, BoxWarning);
        });
    };
    KVynApiEventTransTool::instance().setIdleListener([] {
        // Fetched at each call rather than captured, so the listener holds no pointer that could
        // go stale; without an application nobody is told.
        KVApplication *application = KVApplication::getInstance();
        zavNotify notice(NotifyTransactionsIdle, application);
        if (application)
            application->FireCoreNotify(&notice);
    });
    // Filled by position, so the order here must follow that of the table's fields.
    scriptObjects() = { make<KVApplication, ScriptApplication>, make<KVPresentation, ScriptPresentation>,
        make<KVDocumentWindow, ScriptDocumentWindow>, make<KVSelection, ScriptSelection>, dropOntoPage, eachUpdatedFile,
        KVynOleItemManager::showOwnSlides, expectOldPictures };
}
