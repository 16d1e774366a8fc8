/*
 * Brings one slide of a service into a presentation: it downloads the file, opens it if it is
 * locked and inserts its first slide behind the selection. KInsertOnlineSlide carries this through
 * over several turns of the event loop, from startInsert() by way of download() to
 * onDownloadSuccess() or onDownloadFailure(). With a window, a failed download leaves the object
 * alive so that people can try again; otherwise it deletes itself once the outcome is known. Fonts
 * are fetched alongside, and nothing waits for them.
 */
#include "vyn/ui/online/newslide/online_slide.h"

#include "core/app/application/application.h"
#include "core/app/dialog/message_box.h"
#include "core/app/window/main_window.h"
#include "core/markup/package_encryption.h"
#include "core/runtime/dirs.h"
#include "core/runtime/texts.h"
#include "core/text/embedded_fonts.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/ui/online/newslide/download_window.h"

#include <QCoreApplication>
#include <QDir>
#include <QTemporaryFile>

static constexpr char kService[] = "slides";

/// The package within a locked file, in the copy. Whatever the password doesn't open stays as it is: people are asked.
static QString unlocked(const QString &path, const QString &password, QTemporaryFile &copy)
{
    QFile file(path);
    QByteArray package;
    // The steps run in this order and the first that fails ends the chain, so an empty password
    // leaves the file unread. Flushing matters because the copy is opened again by its name, and
    // whatever is still buffered would be missing there.
    const bool isOpen = !password.isEmpty() && file.open(QIODevice::ReadOnly) && opc::decryptPackage(file.readAll(), password, &package) == opc::Unlocked::Yes
        && copy.open() && copy.write(package) == package.size() && copy.flush();
    return isOpen ? copy.fileName() : path;
}

HRESULT applyDownloadedSlides(const QString &downloaded, const QString &password, KTemplateStore::Design design)
{
    // Lives until the insertion below has returned, since the file vanishes with this object. The
    // X's become random characters and the ending stays.
    QTemporaryFile copy(QDir::tempPath() + QLatin1String("/XXXXXX.pptx"));
    const QString file = unlocked(downloaded, password, copy);
    return insertBehindSelection("New Slide", [&](IPresentation *document, int position) {
        zbase::tv_stdptr<vynoldapi::Slides> slides;
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        int32_t count = 0;
        const HRESULT got = presentation ? forScripts(presentation)->get_Slides(slides.put()) : E_FAIL;
        if (FAILED(got))
            return got;
        const zbase::tv_bstr path(file);
        // The position counts from 0, as item() below does, but the call takes one that counts
        // from 1: for position 2 it gets 3, and the new slide is then item(2). The two ones are
        // the first and the last slide to take from the file.
        const HRESULT hr = design == KTemplateStore::OwnDesign ? slides->InsertFromFileKeepFormat(path.get(), position + 1, 1, 1, &count)
                                                               : slides->InsertFromFile(path.get(), position + 1, 1, 1, &count);
        // A success may still have inserted nothing. Without the count, item(position) could be a
        // slide that was there before.
        if (SUCCEEDED(hr) && count)
            showHeadersFooters(document->slides()->item(position));
        return hr;
    });
}

// As a child of the presentation's notices the object goes when they do, which is why a plain
// pointer to the presentation is enough.
KInsertOnlineSlide::KInsertOnlineSlide(KVPresentation *presentation, const SlideTemplate &slide, KTemplateStore::Design design)
    : QObject(&presentation->notices())
    , m_presentation(presentation)
    , m_slide(slide)
    , m_design(design)
{
}

KInsertOnlineSlide::~KInsertOnlineSlide()
{
    // The window belongs to the main window, not to this object, so it has to be removed here. If
    // it has gone already, the pointer is null and nothing happens.
    delete m_window;
}

bool KInsertOnlineSlide::startInsert(bool showsWindow)
{
    // Without a name there is nothing to save the file under. No signal follows, so the caller has
    // only the return value to go by, and the object may not be used any more.
    if (localTemplateName(m_slide.address).isEmpty()) {
        deleteLater();
        return false;
    }
    if (showsWindow) {
        m_window = new ZDownloadWindow(m_slide.name, KxApplication::currentMainWindow());
        connect(m_window, &ZDownloadWindow::retryDownLoad, this, &KInsertOnlineSlide::download);
        // Cancelling deletes this object, and with it the running download, which is its child.
        connect(m_window, &ZDownloadWindow::cancelDownload, this, &QObject::deleteLater);
    }
    fetchFonts();
    download();
    return true;
}

void KInsertOnlineSlide::fetchFonts()
{
    for (const QUrl &address : m_slide.fonts) {
        // Fonts belong to the application rather than to this object, so a cancelled or finished
        // insertion doesn't cut them off. That is also why the functions below hold the task and
        // not this.
        auto *task = new ZDownloadTask({ NetworkPermit::forService(QLatin1String(kService)), address }, m_slide.name, qApp);
        connect(task, &ZDownloadTask::onSuccess, task, [task](TASKID, const QString &, const QByteArray &font) {
            QString name;
            TxEmbeddedFonts::load(font, &name);
            task->deleteLater();
        });
        // The slide shows another font then.
        connect(task, &ZDownloadTask::onError, task, &QObject::deleteLater);
        task->run();
    }
}

void KInsertOnlineSlide::download()
{
    // Not among people's own, which they might replace.
    const QDir folder(zrt::dirs::templates() + QLatin1String("Downloaded Slides"));
    folder.mkpath(QStringLiteral("."));
    ZDownloadParams params { NetworkPermit::forService(QLatin1String(kService)), m_slide.address };
    params.savePath = folder.filePath(localTemplateName(m_slide.address));
    params.md5 = m_slide.md5;
    // Each try makes its own task, which is deleted after either outcome.
    auto *task = new ZDownloadTask(params, m_slide.name, this);
    if (m_window) {
        // On another try the window still shows the failure and has to go back to its progress.
        m_window->showDownloadPage();
        connect(task, &ZDownloadTask::onProgress, m_window, &ZDownloadWindow::setDownloadPercent);
    }
    connect(task, &ZDownloadTask::onSuccess, this, [this, task](TASKID, const QString &path, const QByteArray &) {
        task->deleteLater();
        onDownloadSuccess(path);
    });
    connect(task, &ZDownloadTask::onError, this, [this, task](TASKID, const ZDownloadErrorInfo &error) {
        task->deleteLater();
        onDownloadFailure(error);
    });
    task->run();
}

void KInsertOnlineSlide::onDownloadSuccess(const QString &file)
{
    // Goes before anybody hears of the success; the pointer is null from here on, so the
    // destructor finds nothing left to delete.
    delete m_window;
    Q_EMIT downloadSuccess();
    m_presentation->undo().whenIdle(this, [this, file] {
        // Nobody wants it in another presentation than the one that was shown.
        const bool isShown = KVApplication::getInstance()->activePresentation() == m_presentation;
        // S_FALSE counts as a success code. If another presentation is active by now,
        // failure(S_FALSE) is emitted, but FAILED() is false and no message appears. A real error
        // such as E_FAIL gives both the signal and the message.
        const HRESULT hr = isShown ? applyDownloadedSlides(file, m_slide.password, m_design) : S_FALSE;
        if (isShown && SUCCEEDED(hr))
            Q_EMIT success();
        else
            Q_EMIT failure(hr);
        if (FAILED(hr))
            KVApplication::getInstance()->showMessageBox(QCoreApplication::translate("vyn_vynuil", "The slides of this file can't be read."), BoxWarning);
        deleteLater();
    });
}

void KInsertOnlineSlide::onDownloadFailure(const ZDownloadErrorInfo &error)
{
    // With a window the object waits there for another try or for cancelling. Without one it is
    // done, but deleteLater() acts only once control is back in the event loop, so the signal
    // below can still be sent.
    if (m_window)
        m_window->showFailedPage(error.message);
    else
        deleteLater();
    Q_EMIT downloadFailure(error);
}
