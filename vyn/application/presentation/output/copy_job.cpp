/*
 * Makes an output in a second process of the program, so that people can work on meanwhile.
 * CopyJob::start checks the target and takes a copy of the presentation, run starts the process
 * and sends it one line with the request, read follows its reports, and place moves the result to
 * its target. runCopyJob is the other side: it opens the copy, calls the registered maker and
 * prints short lines. Its standard input stays open as long as the result is wanted; closing it
 * asks the process to end. Files are made in a temporary folder first, so a cancelled or failed
 * job leaves older ones alone.
 */
#include "vyn/application/presentation/output/copy_job.h"

#include "core/app/dialog/message_box.h"
#include "core/base/new_file.h"
#include "core/base/files.h"
#include "core/base/old_file.h"
#include "core/base/server_files.h"
#include "core/base/temporary_files.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "core/layer/document_rights.h"
#include "core/markup/document_passwords.h"
#include "core/runtime/log.h"
#include "core/runtime/name_list.h"
#include "core/runtime/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/output/background_output.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/failure_text.h"
#include "vyn/application/presentation/saving/presentation_file.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/filters/long_work.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation.h"
#include "vyn/view/printing/print_agent.h"

#include <QCoreApplication>
#include <QDir>
#include <QDirIterator>
#include <QFileInfo>
#include <QHash>
#include <QTimer>
#include <QUrl>

#include <algorithm>
#include <cstdio>

#include <poll.h>
#include <unistd.h>

/// What the copy doesn't say of the presentation.
struct CopiedPresentation {
    QString path, password;
    drawing::KnownLinks links;
    // Set by start from handedOn of the request; the other process then writes for others while
    // its maker runs.
    bool isForOthers = false;
    QStringList handedOn {}; ///< people let others have these

    // Runs beside the window. A document without a password object gives an empty password.
    static CopiedPresentation of(KVPresentation *presentation)
    {
        zbase::tv_stdptr<IKDrawingDataMgr> data;
        presentation->coreDocument()->getDrawingDataManager(data.put());
        const auto passwords = passwordsOf(presentation->coreDocument());
        return { presentation->fullPath(), passwords ? passwords->openPassword() : QString(), drawing::linkFolderOf(data->pictureStore()).known() };
    }
    // Runs in the other process, after opening the copy and before the maker, which needs the
    // places of the original.
    void applyTo(KVPresentation *copy) const
    {
        copy->setFullPath(path); // from there lead its links
        zbase::tv_stdptr<IKDrawingDataMgr> data;
        copy->coreDocument()->getDrawingDataManager(data.put());
        drawing::LinkFolder &places = drawing::linkFolderOf(data->pictureStore());
        places.learn(links);
        places.setMayGoBack(links.mayGoBack); // the copy lies among temporary files, as those of others do
    }
};

namespace {

// The first letter of each line from the other process: #42 is a percentage, =2 a phase, ! stands
// before a text, and .0 says that the result is complete.
constexpr char Progress = '#', Phase = '=', Problem = '!', Done = '.';

// Both processes build the name from the folder, so the folder is all that the command line has to
// hold.
QString copyIn(const QString &folder)
{
    return folder + QLatin1String("/copy.pptx");
}

/// The same program reads it at once, so there is no version. It may hold passwords, which no file should.
QByteArray told(const OutputRequest &request, const CopiedPresentation &original)
{
    QByteArray bytes;
    QDataStream data(&bytes, QIODevice::WriteOnly);
    data << original.path << original.password << original.links.allowed << original.links.shown << original.links.moved << original.links.mayGoBack << original.links.lacksMarks << original.isForOthers << original.handedOn << request.path << request.maker << request.details << request.folder << apiWatermark() << ownSecret();
    // Base64 contains no line break, so the first one is the end of the request, for which
    // readLine waits.
    return bytes.toBase64() + '\n';
}

// Must read in the order in which told writes. A line that is empty or cut short runs the stream
// past its end and gives false.
bool understand(const QByteArray &line, OutputRequest *request, CopiedPresentation *original)
{
    QDataStream data(QByteArray::fromBase64(line));
    QString watermark, secret;
    data >> original->path >> original->password >> original->links.allowed >> original->links.shown >> original->links.moved >> original->links.mayGoBack >> original->links.lacksMarks >> original->isForOthers >> original->handedOn >> request->path >> request->maker >> request->details >> request->folder >> watermark >> secret;
    SetAPIWatermarkInfo(watermark);
    useSecret(secret);
    return data.status() == QDataStream::Ok;
}

/// A place for what is made. A full disk should show before minutes go into it.
HRESULT makeFolderBeside(const QString &path, std::shared_ptr<TemporaryFolder> *folder)
{
    // A path that is already a folder, as for pictures, is itself the place; otherwise it is the
    // folder around it.
    const QString wanted = QFileInfo(path).isDir() ? path : QFileInfo(path).absolutePath();
    QString place = wanted;
    // Climbs to the nearest folder that exists: for /a/new/deck.pdf, with only /a there, place
    // becomes /a and differs from wanted.
    while (!QFileInfo::exists(place))
        place = QFileInfo(place).absolutePath();
    HRESULT hr = tryToWrite(place + QLatin1String("/made"));
    if (hr == STG_E_ACCESSDENIED && place != wanted)
        hr = STG_E_PATHNOTFOUND; // nobody was sent to the folder above
    // The folder takes no new files, but the file itself may be changed. If even the temporary
    // folder fails, the pointer stays set, and start reports the trouble there and not at the
    // target.
    if (hr == STG_E_ACCESSDENIED && mayOverwrite(path)) { // made elsewhere, it changes what is there
        *folder = std::make_shared<TemporaryFolder>();
        return (*folder)->isValid() ? S_OK : STG_E_MEDIUMFULL;
    }
    *folder = SUCCEEDED(hr) ? std::make_shared<TemporaryFolder>(place) : nullptr;
    // The trial file could be written and yet no folder could be made: an error of its own. After
    // other failures the pointer is null, by which start knows that the target is at fault.
    return SUCCEEDED(hr) && !(*folder)->isValid() ? STG_E_WRITEFAULT : hr;
}

/// A web page has pictures beside it, and slides as pictures are many.
HRESULT placeAll(const QString &from, const QString &path)
{
    const QString to = QFileInfo(path).absolutePath();
    // Holds as long as no file has been moved, so an empty source folder is a failure, too.
    HRESULT hr = STG_E_PATHNOTFOUND; // nothing is there: its disk has gone
    QStringList files;
    // All names are gathered before the first move, as sorting needs the whole list and moving
    // changes the folders that are walked.
    for (QDirIterator each(from, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories); each.hasNext();)
        files.append(each.next());
    // The page comes last: where its pictures find no place, the old one stays.
    std::stable_sort(files.begin(), files.end(), [](const QString &a, const QString &b) { return a.count(QLatin1Char('/')) > b.count(QLatin1Char('/')); });
    for (const QString &made : files) {
        // Keeps the place below the source: with /t/made as source and /home/talk as path,
        // /t/made/talk/1.png goes to the folder /home/talk, and /t/made/x.zip to /home.
        const QString folder = to + QFileInfo(made).path().mid(from.size());
        const bool isChosen = folder == to || folder == path;
        if (!isChosen && QFileInfo(folder).isSymLink())
            QFile::remove(folder); // a stranger's: files of the same names would be replaced behind it
        // A new folder is made for many files, not for one whose place was mistyped.
        if (folder == to ? !QFileInfo(to).isDir() : !QDir().mkpath(folder))
            return STG_E_PATHNOTFOUND;
        // With /. at its end a path leads through a link to the folder behind it. That suits the
        // places people chose themselves; a folder below them is held by its plain name.
        const HeldFolder place(isChosen ? folder + QLatin1String("/.") : folder);
        const QString name = QFileInfo(made).fileName(), target = place.path() + QLatin1Char('/') + name;
        // A link that bears the name people chose is left to zReplaceFile; under any other name it
        // is taken away first.
        if (name != QFileInfo(path).fileName())
            removeLinkAt(target);
        // A failure ends the loop. Files moved before stay where they are, and the page, being
        // last, hasn't been touched.
        hr = zReplaceFile(target, made);
        if (FAILED(hr))
            return hr;
    }
    return hr;
}

// Made at the first call, so registering doesn't depend on the order in which global objects are
// built.
QHash<QString, OutputMaker> &makers()
{
    static QHash<QString, OutputMaker> all;
    return all;
}

// The jobs that still run. The constructor adds one; cancel, end and the destructor each take it
// out, which does nothing the second time.
QList<CopyJob *> &jobs()
{
    static QList<CopyJob *> all;
    return all;
}

}

void registerOutputMaker(const QString &name, OutputMaker make)
{
    makers().insert(name, make);
}

const QList<CopyJob *> &CopyJob::all()
{
    return jobs();
}

// m_work shows the job to people, and its button leads to cancel. Without a title of its own the
// job is named after its path.
CopyJob::CopyJob(const OutputRequest &request)
    : m_request(request)
    , m_work(std::make_unique<KRunningWork>(
          request.title.isEmpty() ? withFile(tr("Making “%1”"), request.path) : request.title, [this] { cancel(); }))
{
    jobs().append(this);
}

CopyJob::~CopyJob()
{
    jobs().removeOne(this);
    // Comes first: the end of the process would otherwise call into a job that is being destroyed.
    m_maker->disconnect(this);
    stopMaker();
    // Where it has asked a silent server, not even killing ends it.
    if (m_maker->state() == QProcess::NotRunning)
        delete m_maker;
    else
        connect(m_maker, QOverload<int, QProcess::ExitStatus>::of(&QProcess::finished), m_maker, &QObject::deleteLater);
}

/// It clears up what it has begun.
void CopyJob::stopMaker()
{
    constexpr int Patience = 3000;
    // The other process finds its input closed the next time it asks isWanted, and ends by itself.
    // If it hasn't after 3 seconds, it is killed. The timer belongs to m_maker and lapses with it.
    m_maker->closeWriteChannel();
    QTimer::singleShot(Patience, m_maker, &QProcess::kill);
}

// Null, with problem set, when the job can't begin. Otherwise the caller gets a job that deletes
// itself after finished, so nobody else may delete it. An empty path means paper.
CopyJob *CopyJob::start(KVPresentation *presentation, OutputRequest request, QString *problem)
{
    request.path = QDir::cleanPath(request.path); // a folder typed with a slash at its end would have no name
    const QString name = QFileInfo(request.path.isEmpty() ? presentation->fullPath() : request.path).fileName();
    const QString noCopy = withNames(tr("“%1” can't be made: no copy of the presentation could be written to %2."), { name, QDir::tempPath() });
    if (presentation->IsDestroyed()) { // closed during the show
        *problem = withNames(tr("“%1” could not be made."), { name });
        return nullptr;
    }
    // Concerns files only; a print-out has no path and passes here.
    if (!request.path.isEmpty() && !mayDo(presentation, RightExport)) {
        *problem = tr("This presentation is protected. It can't be exported.");
        return nullptr;
    }
    const bool isPaper = request.path.isEmpty();
    // Comes before anything else touches the folder, as a server that doesn't answer would hold up
    // the window.
    if (!isPaper && reach({ request.path }) != S_OK) {
        *problem = withNames(tr("“%1” can't be made: its folder doesn't answer."), { name });
        return nullptr;
    }
    if (!isPaper && presentation->fileLock().file().isDiskGone(request.path)) {
        *problem = exportFailureText(request.path, STG_E_PATHNOTFOUND);
        return nullptr;
    }
    followPictures(presentation); // the other process reads their files anew
    CopiedPresentation original = CopiedPresentation::of(presentation);
    original.isForOthers = request.handedOn != HandedOn::Nothing;
    original.handedOn = askForGuesses(presentation, request.handedOn);
    zrt::settings::flush(); // the other process goes by them, too
    // Until the release below, returning early destroys the job together with its temporary
    // folder.
    auto job = std::unique_ptr<CopyJob>(new CopyJob(request));
    const QString folder = job->m_folder.path();
    const auto copy = std::make_shared<KPresentationFile>(copyIn(folder), FileRights::OwnerOnly);
    // The content is taken here, while the presentation stands still. Writing comes later and
    // works from what was taken, so people may go on changing the presentation.
    if (!job->m_folder.isValid() || FAILED(copy->take(presentation, FormatPptx))) {
        *problem = noCopy;
        return nullptr;
    }
    // Shared by both lambdas: prepare puts the folder in, and the one that follows takes it out.
    const auto made = std::make_shared<std::shared_ptr<TemporaryFolder>>();
    const auto prepare = [copy, made, path = request.path](KPptBreakIO *work) -> HRESULT {
        if (path.isEmpty())
            *made = std::make_shared<TemporaryFolder>();
        // The target is tried before the copy is written, so a full disk or a missing right there
        // shows at once.
        const HRESULT hr = path.isEmpty() ? S_OK : makeFolderBeside(path, made.get());
        return SUCCEEDED(hr) ? copy->write(work) : hr;
    };
    job->m_copying.start({}, prepare,
        [job = job.get(), copy, made, noCopy, original](HRESULT written) {
            job->m_made = *made;
            // Three ways on: the copy is in place and the process starts; no folder was made, so
            // the target is to blame; or the folder is there and the copy itself failed.
            if (SUCCEEDED(written) && SUCCEEDED(copy->place({})))
                job->run(original);
            else if (!*made)
                job->end(exportFailureText(job->path(), written));
            else
                job->end(noCopy);
        });
    return job.release();
}

void CopyJob::run(const CopiedPresentation &original)
{
    // Cancelled while the copy was being written. cancel has told everybody already, so end only
    // deletes the job.
    if (m_isCancelled)
        return end({});
    connect(m_maker, &QProcess::readyReadStandardOutput, this, &CopyJob::read);
    // A process that doesn't start sends no finished signal, so this case ends the job here. Other
    // errors, such as a crash, are left to the handler below.
    connect(m_maker, &QProcess::errorOccurred, this, [this](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart)
            end(m_maker->errorString());
    });
    connect(m_maker, QOverload<int, QProcess::ExitStatus>::of(&QProcess::finished), this, [this] { // a crash, unless it said so before
        // The last lines may still lie in the buffer, Done among them. Without this call a good
        // result could count as a crash.
        read();
        if (!m_isMade)
            end(m_problem.isEmpty() ? withFile(tr("“%1” could not be made."), path()) : m_problem);
    });
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    // The process works without a screen, so no window of it can appear.
    environment.insert(QStringLiteral("QT_QPA_PLATFORM"), QStringLiteral("offscreen"));
    m_maker->setProcessEnvironment(environment);
    // Standard output carries the reports and nothing else may mix with them, so errors go
    // elsewhere.
    m_maker->setProcessChannelMode(QProcess::SeparateChannels);
    m_maker->setStandardErrorFile(QProcess::nullDevice());
    m_maker->start(QCoreApplication::applicationDirPath() + QLatin1String("/vyn"), { QStringLiteral("--job=") + m_folder.path() });
    // For /home/a/deck.pdf the process gets deck.pdf in the temporary folder as its path and
    // /home/a as its folder. The write channel is left open, as closing it would mean that nobody
    // wants the result.
    m_maker->write(told({ m_made->filePath(QFileInfo(m_request.path).fileName()), m_request.maker, m_request.details, {}, QFileInfo(m_request.path).path() }, original));
}

void CopyJob::read()
{
    // Takes whole lines only; a half one waits in the buffer for the next signal.
    while (m_maker->canReadLine()) {
        const QByteArray line = m_maker->readLine().trimmed();
        if (line.startsWith(Progress)) {
            // Gone after cancel, while reports may still arrive.
            if (m_work)
                m_work->setProgress(line.mid(1).toInt(), 100);
            Q_EMIT progressed(line.mid(1).toInt());
        } else if (line.startsWith(Phase)) {
            Q_EMIT phaseBegan(line.mid(1).toInt());
        } else if (line.startsWith(Problem)) {
            // Only kept here. The job ends with this text once the process has finished.
            m_problem = QString::fromUtf8(line.mid(1));
        } else if (line.startsWith(Done) && !m_isCancelled && !std::exchange(m_isMade, true)) {
            path().isEmpty() ? end({}) : place();
        }
    }
}

void CopyJob::place()
{
    // From now on cancel does nothing, as stopping halfway would leave some files new and others
    // old.
    m_isPlacing = true;
    // The lambda shares the temporary folder, so it stays until the move is over.
    const auto move = [made = m_made, path = path()](KPptBreakIO *) { return placeAll(made->path(), path); };
    m_copying.start({}, move, [this](HRESULT hr) { end(FAILED(hr) ? exportFailureText(path(), hr) : QString()); });
}

// Takes effect once, and not any more while files are being moved. The job itself lives on until
// the copying or the process has ended and leads to end.
void CopyJob::cancel()
{
    if (m_isPlacing || std::exchange(m_isCancelled, true))
        return;
    m_copying.cancel();
    stopMaker();
    jobs().removeOne(this);
    m_work.reset();
    // Sent later, so that whoever called cancel has returned before others react to it.
    QMetaObject::invokeMethod(this, [this] { Q_EMIT finished({}, true); }, Qt::QueuedConnection);
}

// After cancel the signal has been sent already, so finished comes once for each job. Deleting
// waits for the event loop, as handlers of the job's own process call this.
void CopyJob::end(const QString &problem)
{
    jobs().removeOne(this);
    if (!m_isCancelled)
        Q_EMIT finished(problem, false);
    deleteLater();
}

// The log gets the text at once. The message box waits for a calm moment, so as not to burst into
// other work.
void tellOutputFailure(const QString &problem)
{
    KxLogger::writeWarning(QStringLiteral("output"), problem);
    KIOScheduler::whenCalm(qApp, {}, [problem] { KVApplication::getInstance()->showMessageBox(problem, BoxWarning); });
}

void tellEnd(CopyJob *job, const std::function<QString()> &more)
{
    // Bound to the application, as whatever started the job may be closed by the time it ends. The
    // path is copied because the job deletes itself. more is asked only when there is a problem,
    // and may be empty.
    QObject::connect(job, &CopyJob::finished, qApp, [path = job->path(), more](const QString &problem, bool isCancelled) {
        if (!problem.isEmpty())
            return tellOutputFailure(more ? problem + more() : problem);
        if (isCancelled || path.isEmpty())
            return;
        auto *message = new KRunningWork(withFile(CopyJob::tr("“%1” is ready"), path), {}, qApp);
        message->setResult([path] {
            // Without a program for it people find it at least.
            if (!Gate::openOwn(QUrl::fromLocalFile(path)))
                Gate::openOwn(QUrl::fromLocalFile(QFileInfo(path).path()));
        });
    });
}

// ---- In the process that makes it ----

/// Whoever wants it holds the other end open.
static bool isWanted()
{
    // Nothing is sent after the request, so silence means that the other end is still open. When
    // it closes, poll reports that and returns 1. This works only once the request has been read,
    // as waiting input would look the same.
    pollfd input { STDIN_FILENO, POLLIN, 0 };
    return poll(&input, 1, 0) == 0;
}

static QByteArray readLine()
{
    QByteArray line;
    // Reads single bytes past all buffers, so that poll sees the true state of the input
    // afterwards. When the input ends, the line is what came until then, perhaps nothing.
    for (char letter = 0; ::read(STDIN_FILENO, &letter, 1) == 1 && letter != '\n';)
        line += letter;
    return line;
}

static void tellOtherEnd(char kind, int number)
{
    std::printf("%c%d\n", kind, number);
    // Output into a pipe is collected in a buffer; without this the window would see the progress
    // late, or all at once.
    std::fflush(stdout);
}

void tellPhase(int phase)
{
    tellOtherEnd(Phase, phase);
}

// The result is the exit code: 0 when the output is complete, otherwise 1. The window goes by the
// lines and not by this code.
int runCopyJob(const QString &folder)
{
    registerOutputMakers();
    OutputRequest request;
    VynOpenArgs open;
    open.addToRecentFiles = false;
    open.readOnly = open.quiet = open.isCopyOfOpen = true;
    zbase::tv_stdptr<KVPresentation> presentation;
    QString problem;
    CopiedPresentation original;
    // No real percentage, so that the first 0 counts as a change and is told.
    int percent = -1;
    const auto goOn = [&percent](int done, int total) {
        // Two of three give 66. The product is made in 64 bits, as large counts times 100 would
        // overflow an int.
        const int now = total > 0 ? int(qint64(done) * 100 / total) : 0;
        // Prints changes only, but asks isWanted each time, so makers may call it as often as they
        // like.
        if (std::exchange(percent, now) != now)
            tellOtherEnd(Progress, now);
        return isWanted();
    };
    if (!understand(readLine(), &request, &original))
        return 1; // whoever started it has ended: nothing is wanted, and no folder is known to be ours
    const OutputMaker make = makers().value(request.maker);
    // Whoever wants it may end before.
    const HeldFolder place(QFileInfo(request.path).path() + QLatin1String("/."));
    const QString name = QFileInfo(request.path).fileName();
    request.path = name.isEmpty() ? name : place.path() + QLatin1Char('/') + name; // paper has none
    // What the window takes for missing is missing here, too. To write the result may take its time.
    neverWaitForServers(QDir(place.path()).canonicalPath());
    open.openPassword = original.password;
    // An unknown maker or a copy that doesn't open leaves problem empty, and the window shows its
    // general text.
    const bool isOpen = make && SUCCEEDED(KVApplication::getInstance()->presentations()->openFile(copyIn(folder), open, presentation.put())) && presentation;
    if (isOpen)
        original.applyTo(presentation.get());
    // Stands until the function returns, so it covers all that the maker writes.
    std::optional<drawing::WrittenForOthers> forOthers;
    if (original.isForOthers)
        forOthers.emplace(original.handedOn);
    const bool isDone = isOpen && make(presentation.get(), request, goOn, &problem);
    // A message is one line, so simplified turns line breaks in the text into spaces. It is
    // printed before the process ends, which is when the window looks for it.
    if (!problem.isEmpty())
        std::printf("%c%s\n", Problem, qUtf8Printable(problem.simplified()));
    if (!isWanted()) // perhaps nobody is left to clear up
        place.remove();
    // Comes last, as the window begins to move the files as soon as it reads this.
    if (isDone)
        tellOtherEnd(Done, 0);
    return isDone ? 0 : 1;
}
