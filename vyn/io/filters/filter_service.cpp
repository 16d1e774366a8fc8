/*
 * Picks the modules that read or write a file and runs them. To open, it gathers candidate
 * readers, asks them in turn until one doesn't answer NotHandled, and then fills the document from
 * the prepared content, at once or in steps. To save, it begins a snapshot, has it describe the
 * document and writes it to the medium. Modules without the direct entry are served through the
 * told elements of filter_modules.
 */
#include "vyn/io/filters/filter_service.h"

#include "core/base/files_beside.h"
#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/base/ptr.h"
#include "core/runtime/exec_guard.h"
#include "core/runtime/log.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/filters/filter_modules.h"

#include <QSet>

#include <new>

using zbase::tv_stdptr;

template <class Entry> static Entry *entryOf(const char *owner, const char *name)
{
    KModule module(QString::fromUtf8(owner));
    return module.load() ? module.resolve<Entry>(name) : nullptr;
}

/// A file may want more than there is. It can't be opened then, but all others stay open.
template <class Work> static HRESULT whileMemoryLasts(const Work &work)
{
    constexpr int Reserve = 64 << 20; // given back on the way out: whoever closes the rest and tells people needs some. Nobody writes there, so it takes none
    try {
        // Declared inside the try, so unwinding frees it before the handler returns. An exception
        // other than bad_alloc passes through.
        const QByteArray reserve(Reserve, Qt::Uninitialized);
        return work();
    } catch (const std::bad_alloc &) {
        return E_OUTOFMEMORY;
    }
}

static FilterPrepare *readerIn(const FileType &type)
{
    // The module's direct entry wins; telling elements is the fallback. Null means that it can do
    // neither.
    auto *prepare = entryOf<FilterPrepare>(type.module, "filterpluginImportPrepare");
    return prepare ? prepare : contentReaderOf(type.module);
}

std::vector<FilterReader> KVynFilterService::readersFor(const tagFILTERMEDIUM *medium)
{
    const QString path = medium->kind == MediumFile ? bstrToQString(medium->name) : QString();
    std::vector<FilterReader> readers;
    QSet<QString> asked;
    // Two rounds: first the types that fit the file's name, then the others, so a file with the
    // wrong extension still finds its reader.
    for (const bool byName : { true, false }) {
        for (const FileType &type : fileTypes()) {
            const QString module = QString::fromUtf8(type.module);
            const bool fits = type.fits(path);
            // A module may own several types but is asked once, for the first that gets this far.
            // One that doesn't exist isn't remembered.
            if (!(type.directions & FilterOpen) || fits != byName || asked.contains(module) || !zbase::moduleExists(module))
                continue;
            asked.insert(module);
            if (FilterPrepare *prepare = readerIn(type))
                readers.push_back({ &type, prepare, nullptr });
        }
    }
    return readers;
}

FilterReader KVynFilterService::readerOf(int format)
{
    const FileType *type = fileType(format);
    const bool isRead = type && type->directions & FilterOpen;
    // An unknown format or one that can't be opened gives null functions, for which canRead finds
    // nothing to call.
    return { type, isRead ? readerIn(*type) : nullptr, isRead ? entryOf<FilterCheck>(type->module, "filterpluginImportCheck") : nullptr };
}

bool FilterReader::canRead(const tagFILTERMEDIUM *medium, IBreakIO *work) const
{
    // Whoever converted it would have to do it all again.
    if (type && isConverted(type->format))
        return true;
    tv_stdptr<IKPrepared> prepared;
    // Stays so when there is neither function to call, and the answer is then no.
    HRESULT result = NotHandled;
    // The check hands out no content, so it goes first. Without it the file is prepared in full
    // and the content dropped on return.
    if (check)
        result = check(medium, work);
    else if (prepare)
        result = prepare(type->filterId, nullptr, const_cast<tagFILTERMEDIUM *>(medium), work, prepared.put());
    // A wish for a password counts as readable: the module has recognised the file.
    return result == S_OK || result == IoPasswordNeeded;
}

PreparedFile KVynFilterService::prepare(const std::vector<FilterReader> &readers, const tagFILTERMEDIUM *medium,
    IKFilterEventNotify *notifier, IBreakIO *work)
{
    const QString path = medium->kind == MediumFile ? bstrToQString(medium->name) : QString();
    // The path stays empty for media that are no files and for files that can't come from others;
    // no digest is taken for those.
    const ReadContents read(!path.isEmpty() && mayComeFromOthers(path) ? path : QString());
    for (const FilterReader &reader : readers) {
        PreparedFile file { NotHandled, reader.type->filterId, {} };
        file.result = whileMemoryLasts([&] { return reader.prepare(file.filterId, notifier, const_cast<tagFILTERMEDIUM *>(medium), work, file.content.put()); });
        if (!read.path().isEmpty())
            file.contents = read.digest();
        // An error or a wish for a password ends the search as well: only NotHandled passes the
        // file on to the next reader.
        if (file.result != NotHandled)
            return file;
    }
    return { IoUnknownFormat, 0, {} };
}

HRESULT PreparedFile::fillSome(IUnknown *document, double seconds) const
{
    return result == S_OK ? whileMemoryLasts([&] { return content->fillSome(document, seconds); }) : result;
}

HRESULT PreparedFile::fill(IUnknown *document, IKFilterEventNotify *notifier) const
{
    // NotHandled or another code that isn't a failure must not look like success to the caller, as
    // nothing was filled.
    if (result != S_OK)
        return FAILED(result) ? result : IoUnknownFormat;
    const FileType *type = fileTypeById(filterId);
    const KExceptExecScope running("load", type ? type->extension : "");
    const PerfProxy::KEnvState measured("Load");
    return whileMemoryLasts([&] { return content->fill(document, notifier); });
}

HRESULT KVynFilterService::load(const tagFILTERMEDIUM *medium, IKFilterEventNotify *notifier, IUnknown *document)
{
    return prepare(readersFor(medium), medium, notifier, nullptr).fill(document, notifier);
}

HRESULT KVynFilterService::takeSnapshot(int format, IKFilterEventNotify *notifier, IUnknown *document, IKSnapshot **out)
{
    const HRESULT begun = beginSnapshot(format, notifier, document, out);
    // Endless time makes the snapshot describe all of the document before this returns;
    // beginSnapshot leaves that to the caller.
    return SUCCEEDED(begun) ? (*out)->describe(std::numeric_limits<double>::infinity()) : begun;
}

HRESULT KVynFilterService::beginSnapshot(int format, IKFilterEventNotify *notifier, IUnknown *document, IKSnapshot **out)
{
    const FileType *type = fileType(format);
    // Tested before the type is used below.
    if (!canSaveFormat(format))
        return IoUnknownFormat;
    const KExceptExecScope running("save", type->extension);
    const PerfProxy::KEnvState measured("Save");
    // As with reading, the module's direct entry comes first and the told elements are the
    // fallback.
    auto *take = entryOf<FilterSnapshot>(type->writingModule(), "filterpluginExportSnapshot");
    return take ? take(type->filterId, notifier, document, out)
                : takeContentSnapshot(type->writingModule(), type->filterId, notifier, document, out);
}

HRESULT KVynFilterService::save(
    const tagFILTERMEDIUM *medium, int format, IKFilterEventNotify *notifier, IUnknown *document, IBreakIO *work)
{
    tv_stdptr<IKSnapshot> snapshot;
    const HRESULT taken = takeSnapshot(format, notifier, document, snapshot.put());
    // The snapshot is complete by now, so writing needs only the medium and not the document.
    return FAILED(taken) ? taken : snapshot->write(const_cast<tagFILTERMEDIUM *>(medium), work);
}
