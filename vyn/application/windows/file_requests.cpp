/*
 * Carries out requests to open, print and convert lists of files. An ordinary opening is only
 * started here and finishes in a callback, while a file in shared memory is copied and opened
 * before the call returns. Printing and converting open each file without a window, use it and
 * close it again, one after the other. A failure never ends a list: opening leaves it out of its
 * result, the other two remember it as S_FALSE.
 */
#include "vyn/application/windows/file_requests.h"

#include "core/api/enums.h"
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/base/filter_medium.h"
#include "core/base/notify_records.h"
#include "core/base/stream.h"
#include "core/base/strings.h"
#include "core/base/variant.h"
#include "core/layer/shell_service.h"
#include "core/runtime/name_list.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/protection.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/main_window.h"
#include "vyn/io/filters/file_types.h"

#include <QFileInfo>
#include <QSharedMemory>

using zbase::tv_stdptr;

/// The program that shares it may end at any time, so the file is copied.
static QByteArray sharedFile(const QString &id)
{
    QSharedMemory memory(id);
    // An empty answer stands for every failure, so the caller needs no other check.
    if (!memory.attach(QSharedMemory::ReadOnly) || !memory.lock())
        return {};
    // This constructor copies the bytes. It has to run under the lock, and the result stays valid
    // when the memory is detached on return.
    const QByteArray copy(static_cast<const char *>(memory.constData()), memory.size());
    memory.unlock();
    return copy;
}

// The arguments come by value, because source is set to a medium that lives only as long as this
// call.
static bool openShared(const QString &id, VynOpenArgs args)
{
    const QByteArray bytes = sharedFile(id);
    tagFILTERMEDIUM medium;
    if (bytes.isEmpty() || FAILED(createStreamOnBytes(bytes, &medium.stream)))
        return false;
    medium.kind = MediumStream;
    const KFilterMediumGuardian guardian(medium);
    args.source = &medium;
    tv_stdptr<KVPresentation> opened;
    if (FAILED(KVApplication::getInstance()->OpenDocument(args, opened.put())))
        return false;
    // Marked only once it has opened: it came from bytes, and the path in the request is no file
    // of its own.
    opened->protection().setKeptElsewhere();
    return true;
}

bool isShowFormat(int format)
{
    return format == FormatPps || format == FormatPpsx || format == FormatPpsm;
}

void showIfShowFile(KVMainWindow *window, KVPresentation *opened)
{
    // Null is let through here, so a callback can hand on a failed opening unchecked.
    if (!window || !opened || !isShowFormat(opened->format()))
        return;
    zavVynMainWinDelayShowPpsNotify show(window, static_cast<IKCoreObject *>(opened));
    window->FireCoreNotify(&show);
}

// The wishes are a copy, since the dialog gets a pointer through which it may change them. The
// copy lives until the modal dialog has ended.
static void exportAsOfd(KVPresentation *presentation, QVariantMap wishes)
{
    const auto shell = presentation->application()->shellService();
    tv_stdptr<IShellDialog> dialog;
    if (shell && mayFixPages(presentation)
        && SUCCEEDED(shell->NewDialog(ExportOfdDialog, static_cast<IKPresentationInfo *>(presentation), nullptr, nullptr, &wishes, dialog.put())))
        dialog->ShowModal();
}

HRESULT openFileRequest(KVMainWindow *window, const QStringList &paths, const QVariantMap &parameters)
{
    KVApplication *application = KVApplication::getInstance();
    if (!application->presentations())
        return E_UNEXPECTED;
    // Without shmId this is empty, and the paths below are opened as ordinary files.
    const QString shared = parameters.value(QStringLiteral("shmId")).toString();
    // The callback may run long after this function has returned. So it holds its own reference to
    // the window and its own copy of the parameters; a plain reference to either would dangle.
    const auto opened = [window = tv_stdptr<KVMainWindow>(window), parameters](KVPresentation *presentation) {
        if (parameters.value(QStringLiteral("bIsToOfd")).toBool() && presentation)
            exportAsOfd(presentation, parameters);
        else
            showIfShowFile(window.get(), presentation);
    };
    for (const QString &path : paths) {
        VynOpenArgs args;
        args.targetWindow = window;
        // Only the exact word "read" protects the file; a missing or different permission leaves
        // it writable.
        args.readOnly = parameters.value(QStringLiteral("permission")) == QLatin1String("read");
        args.runsAtOnce = isShowFormat(formatOfPath(path));
        args.withWindow = !parameters.value(QStringLiteral("openHide")).toBool();
        if (path.isEmpty()) {
            application->NewDocument({ 0, true, window }, nullptr);
        } else if (shared.isEmpty()) {
            // Returns before the file is open, so a failure can't be seen here and arrives in the
            // callback as null.
            application->presentations()->startOpening(path, args, opened);
        } else {
            // With shared memory the path is never read; only its last part serves, as the name to
            // display.
            args.displayName = QFileInfo(path).fileName();
            if (!openShared(shared, args))
                application->showMessageBox(NamedText("Open failed, please view the document in the browser directly.").text(), BoxWarning);
        }
    }
    // Says that the requests were taken, not that the files could be opened.
    return S_OK;
}

/// Without a window, and closed again afterwards.
template <class Use> static HRESULT withFile(const QString &path, Use &&use)
{
    VynOpenArgs args;
    args.withWindow = false;
    args.addToRecentFiles = false;
    args.allowSecondCopy = true;
    tv_stdptr<KVPresentation> opened;
    const HRESULT hr = KVApplication::getInstance()->presentations()->openFile(path, args, opened.put());
    // Success without a presentation counts as a failure too, since there would be nothing to use
    // or close.
    if (FAILED(hr) || !opened)
        return E_FAIL;
    // The result is kept over the closing, which happens whether or not the use succeeded.
    const HRESULT used = use(opened.get());
    opened->Close(VARIANT_FALSE);
    return used;
}

HRESULT printFileList(const QStringList &paths)
{
    if (!KVApplication::getInstance()->presentations())
        return E_UNEXPECTED;
    HRESULT result = S_OK;
    for (const QString &path : paths) {
        // An empty path is skipped and counts as done.
        const HRESULT hr = path.isEmpty() ? S_OK : withFile(path, [](KVPresentation *opened) {
            return opened->PrintOut(-1, -1, nullptr, 1, oldapi::zavTrue, oldapi::zavFalse, oldapi::zavFalse, 0, 1, 0, nullptr, 0, nullptr);
        });
        // One failure sticks: S_OK, E_FAIL, S_OK for three files leave S_OK, S_FALSE, S_FALSE
        // here. The comparison is with S_OK itself, so an S_FALSE from a single file counts as a
        // failure as well.
        result = hr == S_OK ? result : S_FALSE;
    }
    return result;
}

HRESULT convertFileList(const QStringList &paths)
{
    if (!KVApplication::getInstance()->presentations())
        return E_UNEXPECTED;
    HRESULT result = S_OK;
    // Walks in pairs: five paths give the pairs 0 and 1, 2 and 3, and the fifth is left out
    // without changing the result.
    for (int i = 0; i + 1 < paths.size(); i += 2) {
        const HRESULT hr = paths[i].isEmpty() ? S_OK : withFile(paths[i], [&](KVPresentation *opened) {
            constexpr int AsItSays = -2;
            // A mistyped ending names no kind of file, and nobody is there to see what it became.
            if (formatOfPath(paths[i + 1]) == FormatUnknown && !QFileInfo(paths[i + 1]).suffix().isEmpty())
                return HRESULT(IoNoAcceptor);
            // Reached with a known ending or with none at all. A refused target has already left
            // the lambda, so nothing was written for it.
            return opened->SaveAs(zbase::tv_bstr(paths[i + 1]).get(), KVariant(), ScriptTypeByName, oldapi::ZavTriState(AsItSays));
        });
        result = hr == S_OK ? result : S_FALSE;
    }
    return result;
}
