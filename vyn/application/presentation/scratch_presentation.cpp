/*
 * Loads a presentation file into a document without a window, so that parts can be taken out of
 * it, and writes blank presentation files. The constructor makes the empty document and the
 * destructor terminates it, so whoever borrows it through document() has to keep the helper alive.
 * Reading has two stages, preparing and filling; both public ways end in the private read(), where
 * paintsOn decides whether the window goes on painting meanwhile. The filter found while preparing
 * stays in m_filter, from which hasOwnDesign() answers later.
 */
#include "vyn/application/presentation/scratch_presentation.h"

#include "core/api/enums.h"
#include "core/base/budget.h"
#include "core/base/class_table.h"
#include "core/base/filter_medium.h"
#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/picture_store.h"
#include "core/markup/content_events.h"
#include "core/markup/package.h"
#include "core/store/data_layer.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/handed_on.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/opening/progress_accepter.h"
#include "vyn/application/presentation/permission.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/busy_main_window.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/filters/io_scheduler.h"
#include "vyn/io/filters/long_work.h"
#include "vyn/io/import/load_callbacks.h"
#include "vyn/io/import/whole_links.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/object_creator.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/design_arrival.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_base.h"

#include <QCoreApplication>
#include <QFileInfo>

#include <limits>

using zbase::tv_stdptr;

namespace {

/// Galleries read files while they paint: no message may come up then.
struct Silence : zbase::KUnknown<IKFilterEventNotify> {
    // S_OK accepts damaged or shortened files without a word, while a wanted password comes back
    // as an error instead of a prompt.
    HRESULT onEvent(uint32_t event, ZVALUE, VARIANT *) override { return event == Damage || event == Shortened ? S_OK : event == OpenPassword ? IoPasswordNeeded : E_NOTIMPL; }
};

// Serves both stages, so that preparing and filling wait under one title.
QString titleOf(const QString &path)
{
    return QCoreApplication::translate("vyn_vynuil", "Opening: %1").arg(KVynIOProgressAccepter::shortFileName(path));
}

PreparedFile prepareWhilePainting(const QString &path, const tv_stdptr<IKFilterEventNotify> &questions)
{
    // The worker's data sits in one shared block. guardian is declared after file and so is
    // destroyed before it.
    struct Reading {
        tagFILTERMEDIUM file;
        const KFilterMediumGuardian guardian { file };
        PreparedFile read;
    };
    const auto reading = std::make_shared<Reading>(); // the worker may go on for a while after it was cancelled
    reading->file.kind = MediumFile;
    reading->file.name = bstrFrom(path);
    // The task holds its own references to reading and questions, so both stay alive when wait()
    // returns before the worker is done. readers is worked out here, on the calling thread.
    const auto task = [reading, questions, readers = KVynFilterService::readersFor(&reading->file)](KPptBreakIO *work) {
        if (auto *asking = dynamic_cast<KVynFilterEventNotifyImp *>(questions.get()))
            asking->setBreakIO(work);
        reading->read = KVynFilterService::prepare(readers, &reading->file, questions.get(), work);
        return reading->read.result;
    };
    const BusyMainWindow busy;
    KIOScheduler work;
    work.start(titleOf(path), task, {});
    const HRESULT hr = work.wait();
    // After a failed wait the worker may still be writing to reading->read, so that is left
    // untouched and a new object carries the error.
    return SUCCEEDED(hr) ? reading->read : PreparedFile { hr, 0, {} };
}

/// All but the end, which fill() does.
HRESULT fillWhilePainting(const QString &path, const PreparedFile &prepared, IPresentation *document)
{
    bool isStopped = false;
    LongTurn turn(titleOf(path), [&] { isStopped = true; });
    // breathe() comes first, so a stop that arrives during it is reported by the same rest.
    const Budget::Rests air([&] {
        turn.breathe();
        return !isStopped;
    });
    const HRESULT hr = prepared.fillSome(document, std::numeric_limits<double>::infinity());
    // A stop outranks even a success of fillSome(), or read() would take the filling for complete.
    return isStopped ? HRESULT(IoStoppedByUser) : hr;
}

}

OpenFreePresentationFileHelper::OpenFreePresentationFileHelper()
{
    // Counted even when no document comes about, since the destructor counts down in any case.
    KVApplication::adjustFreeDocumentCount(true);
    tv_stdptr<IKDataLayer> layer;
    // If a step fails, m_document stays null, and read() and makeBlank() answer with E_FAIL.
    if (SUCCEEDED(_zav_CreateDataLayer(layer.put())))
        KPresentation::create(layer.get(), m_document.put());
}

OpenFreePresentationFileHelper::~OpenFreePresentationFileHelper()
{
    KVApplication::adjustFreeDocumentCount(false);
    if (m_document)
        m_document->terminate();
}

HRESULT OpenFreePresentationFileHelper::read(const QString &path, KVPresentation *receiver) { return read(path, receiver, false); }

HRESULT OpenFreePresentationFileHelper::readChosen(const QString &path, KVPresentation *receiver) { return read(path, receiver, true); }

HRESULT OpenFreePresentationFileHelper::read(const QString &path, KVPresentation *receiver, bool paintsOn)
{
    if (!m_document || path.isEmpty())
        return m_document ? E_INVALIDARG : E_FAIL;
    if (!QFileInfo::exists(path))
        return STG_E_FILENOTFOUND;
    tagFILTERMEDIUM file;
    file.kind = MediumFile;
    file.name = bstrFrom(path);
    const KFilterMediumGuardian guardian(file);
    tv_stdptr<IKFilterEventNotify> questions;
    if (receiver)
        receiver->createFilterEventNotify(wstr(path), questions.put());
    else
        questions.attach(new Silence);
    const PreparedFile prepared
        = paintsOn ? prepareWhilePainting(path, questions) : KVynFilterService::prepare(KVynFilterService::readersFor(&file), &file, questions.get(), nullptr);
    WholeLinks::Source source;
    if (const Asker owner = Asker::ofFile(path, prepared.contents); receiver) {
        source = { true, QFileInfo(path).absolutePath(), Gate::linksOf(owner), false, false, path };
        // The package is opened only after a successful preparation, otherwise null is passed; it
        // is lent for this call.
        askForPictures(owner, SUCCEEDED(prepared.result) ? opc::Package::open(path).get() : nullptr, &source);
    }
    const WholeLinks links(m_document.get(), source);
    auto *document = static_cast<IPresentation *>(m_document.get());
    tv_stdptr<IKDrawingDataMgr> data, there;
    document->getDrawingDataManager(data.put());
    if (receiver && SUCCEEDED(receiver->coreDocument()->getDrawingDataManager(there.put())))
        static_cast<drawing::PictureStore *>(data->pictureStore())->setReceiver(*static_cast<drawing::PictureStore *>(there->pictureStore()));
    m_filter = prepared.filterId;
    m_document->setOrigin(path, prepared.contents);
    // With paintsOn the long part happens here and fill() adds the end; otherwise hr starts as
    // S_OK and fill() does it all.
    HRESULT hr = paintsOn ? fillWhilePainting(path, prepared, document) : S_OK;
    if (SUCCEEDED(hr))
        hr = prepared.fill(document, questions.get());
    // Rights are read from the filled document. One of the two bits is enough; with neither, a
    // good read turns into E_ACCESSDENIED, and no links are applied below.
    if (SUCCEEDED(hr) && !(rightsOf(readersOf(m_document.get())) & (PermissionEntry::Copy | PermissionEntry::FullControl)))
        hr = E_ACCESSDENIED;
    if (SUCCEEDED(hr))
        links.apply(receiver ? receiver->coreDocument() : nullptr);
    std::vector<drawing::AbstractShape *> pages;
    // Empty after a failure or without a receiver; handOnObjects() is still called then, with no
    // pages.
    for (ISlideBase *page : SUCCEEDED(hr) && receiver ? allPages(document) : std::vector<ISlideBase *>())
        pages.push_back(page->getShapeTree());
    handOnObjects(Asker::ofFile(path, prepared.contents), pages, receiver);
    if (isFileOfStrangers(path, prepared.contents))
        drawing::linkFolderOf(data->pictureStore()).setOfStrangers(true);
    return hr;
}

bool OpenFreePresentationFileHelper::hasOwnDesign() const
{
    // An id without a known type counts as a file with its own design.
    const FileType *type = fileTypeById(m_filter);
    return !type || (type->format != FormatOutline && type->format != FormatHtml && type->format != FormatMht);
}

HRESULT OpenFreePresentationFileHelper::makeBlank()
{
    return m_document ? KVynObjectCreator::newDefaultBlankDocument(m_document.get()) : E_FAIL;
}

bool writeBlankPresentation(const QString &path)
{
    OpenFreePresentationFileHelper made;
    tv_stdptr<ISlide> slide;
    // makeBlank() fails without a document, so newSlide() is reached only when there is one.
    if (FAILED(made.makeBlank()) || FAILED(newSlide(made.document(), 0, oldapi::vyLayoutTitle, slide.put())))
        return false;
    tagFILTERMEDIUM file;
    file.kind = MediumFile;
    file.name = bstrFrom(path);
    const KFilterMediumGuardian guardian(file);
    return SUCCEEDED(KVynFilterService::save(&file, formatOfPath(path), nullptr, static_cast<IPresentation *>(made.document())));
}
