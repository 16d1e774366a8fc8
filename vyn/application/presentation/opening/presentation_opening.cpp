/*
 * Reads a file on a worker and builds its presentation on the window's thread in short turns, so
 * that the program stays usable. start() gives the worker its own copy of the arguments; the
 * worker checks and prepares the file, then has fillSome() called until nothing is left to fill.
 * The outcome moves back into m_args before `done` is called, and the caller fetches it through
 * args(). A stopped worker may run on, which is why it shares ownership of what it reads.
 */
#include "vyn/application/presentation/opening/presentation_opening.h"

#include "core/app/view/view.h"
#include "core/base/budget.h"
#include "core/base/com_object.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/collections/main_windows.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/opening/progress_accepter.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/script_objects.h"
#include "vyn/io/filters/long_work.h"
#include "vyn/io/import/load_callbacks.h"

#include <QCoreApplication>
#include <QEvent>
#include <QFileInfo>

KPresentationOpening::KPresentationOpening(KVApplication *application, const VynOpenArgs &args)
    : m_application(application)
    , m_file(new tagFILTERMEDIUM,
          [](tagFILTERMEDIUM *file) {
              _zav_ReleaseFilterMedium(file);
              delete file;
          })
    , m_args(args)
    , m_work([this] { return m_isBeforeTurn(); })
{
    _zav_CopyFilterMedium(args.source, m_file.get());
    // The copied arguments still point to the caller's medium, which needn't live as long as this
    // object.
    m_args.source = m_file.get();
    m_path = bstrToQString(m_file->name);
}

KPresentationOpening::~KPresentationOpening()
{
    // Whoever takes the document over has to clear args().document; otherwise it is destroyed
    // here, also after a stop or a failure.
    if (m_args.document) // nobody took it over
        m_document->Destroy();
}

static QString titleOf(const QString &path)
{
    return QCoreApplication::translate("vyn_vynuil", "Opening: %1").arg(KVynIOProgressAccepter::shortFileName(path));
}

/// Large presentations would hold the window for a third of a second.
HRESULT KPresentationOpening::fillSome(const PreparedFile &file)
{
    constexpr double Turn = 0.03;
    HRESULT hr = S_OK;
    if (!m_document) {
        m_document.attach(scriptObjects().presentation());
        m_args.document = m_document.get();
        hr = m_document->initMembers(m_application);
    }
    bool isStopped = false;
    LongTurn turn(titleOf(m_path), [&] { isStopped = true; });
    const Budget::Rests air([&] {
        turn.breathe();
        return !isStopped;
    });
    hr = SUCCEEDED(hr) ? m_document->fillSome(file, Turn) : hr;
    // A stop outranks whatever the filling returned. Otherwise S_FALSE asks for another turn, and
    // any other result ends the loop in start().
    return isStopped ? HRESULT(IoStoppedByUser) : hr;
}

bool KPresentationOpening::isSlow() const
{
    constexpr int Patience = 5000;
    return m_time.hasExpired(Patience);
}

void KPresentationOpening::start(Done done, std::function<bool()> isBeforeTurn)
{
    m_isBeforeTurn = std::move(isBeforeTurn);
    m_time.start();
    const auto questions = zbase::adoptPtr(zbase::KComObject<KVynFilterEventNotifyImp>::create(m_application, m_path, backup::documentOf(m_path)));
    questions->setPasswords(m_args.openPassword, m_args.modifyPassword, m_args.isCopyOfOpen);
    questions->setQuiet(m_args.quiet);
    if (m_args.takesAll)
        questions->takeAll();
    /// The worker's own, also when nobody waits for it any more.
    struct Reading {
        VynOpenArgs args;
        std::shared_ptr<tagFILTERMEDIUM> file;
    };
    const auto read = std::make_shared<Reading>(Reading { m_args, m_file });
    const auto work = [this, application = m_application, path = m_path, read, questions, readers = KVynFilterService::readersFor(m_file.get())](KPptBreakIO *work) -> HRESULT {
        VynOpenArgs &args = read->args;
        args.checked = checkFileToOpen(application, args, work);
        // S_OK here means just that the worker is through: why a file was refused stands in
        // args.checked. An empty file passes the check but gets no prepared contents.
        if (*args.checked != S_OK || !QFileInfo(path).size())
            return S_OK; // nothing to read
        if (!args.untitled) {
            args.lock = std::make_shared<KVynFileLock>();
            args.lock->file().remember(path);
        }
        questions->setBreakIO(work);
        args.prepared = KVynFilterService::prepare(readers, read->file.get(), questions.get(), work);
        // S_FALSE stands for "more to do", so a file that was prepared well gets at least one
        // turn. Results of S_FALSE, S_FALSE and S_OK make three turns.
        HRESULT hr = args.prepared->result == S_OK ? HRESULT(S_FALSE) : args.prepared->result;
        while (hr == S_FALSE)
            hr = work->ask([this, read] { return fillSome(*read->args.prepared); });
        const ReadContents::Digest contents = args.prepared->contents;
        // Waits for the digest in steps of 100 milliseconds, so that a cancel is noticed in
        // between.
        while (SUCCEEDED(hr) && contents.valid() && Gate::hasAnswers(path) && contents.wait_for(std::chrono::milliseconds(100)) != std::future_status::ready) {
            if (work->IsCancelled())
                return IoStoppedByUser;
        }
        if (SUCCEEDED(hr) && args.lock && !args.readOnly && !args.isOnlyForReading)
            args.lock->acquireOpened(path);
        return hr;
    };
    m_work.start(titleOf(m_path), work, [this, read, done = std::move(done)](HRESULT result) {
        // The worker may still be writing to read->args, so nothing is taken from there.
        if (result == IoStoppedByUser) { // it may still go on
            m_args.checked = S_OK;
            m_args.prepared = PreparedFile { result, 0, {} };
            return done();
        }
        // The document was made after the worker got its copy of the arguments, and the move below
        // would lose the pointer.
        read->args.document = m_args.document;
        m_args = std::move(read->args);
        if (FAILED(result)) // it may have run out of memory
            m_args.prepared = PreparedFile { result, 0, {} };
        // Has to stay last, as this object may be gone afterwards.
        done();
    });
    qApp->installEventFilter(this);
}

VynOpenArgs &KPresentationOpening::args()
{
    m_args.activate = m_args.activate && !m_isBusyElsewhere;
    KVMainWindows *windows = m_application->mainWindowCollection();
    bool isThere = false;
    for (uint32_t i = 0; i < windows->GetCount(); ++i)
        isThere = isThere || windows->itemAt(i) == m_args.targetWindow;
    // The window may have been closed during the reading, so the pointer is compared with the open
    // ones and not followed.
    if (!isThere)
        m_args.targetWindow = nullptr;
    return m_args;
}

bool KPresentationOpening::eventFilter(QObject *receiver, QEvent *event)
{
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress)
        m_isBusyElsewhere = m_isBusyElsewhere || qobject_cast<KxView *>(receiver);
    return false;
}
