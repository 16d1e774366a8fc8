/*
 * Lets separately loaded modules add file formats and serve them by element events. At
 * registration a module names its formats to a registrar, which vets each one before it enters the
 * table of file types. For reading, the module is found again by filter id, gets the medium and
 * translates it into an acceptor, which then yields the prepared content. For writing, a teller
 * tells the presentation to the module's handler, whose output gathers in a memory stream until
 * the snapshot stores it in the real medium.
 */
#include "vyn/io/filters/filter_modules.h"

#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/base/ptr.h"
#include "core/base/stream.h"
#include "core/markup/save_medium.h"
#include "core/markup/snapshot.h"
#include "vyn/io/content/content_source.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/import/present_acceptor.h"
#include "vyn/model/document/presentation.h"

#include <QDir>
#include <QIODevice>

#include <limits>
#include <memory>

using zbase::tv_stdptr;

namespace {

// Null both when the module doesn't load and when it has no such entry, so callers test just one
// pointer.
template <class Entry> Entry *entryOf(const QString &name, const char *entry)
{
    KModule module(name);
    return module.load() ? module.resolve<Entry>(entry) : nullptr;
}

struct Registrar final : IKFormatRegistrar {
    explicit Registrar(const QString &module)
        : module(module)
    {
    }
    HRESULT add(const FilterFormat &format) override
    {
        // The pointers are tested first because the later calls use them. The bare extension is
        // looked up as if it were a path: ".pptx" finds a known format and is refused.
        const bool isOk = format.id && format.extension && format.description && !fileTypeById(format.id)
            && formatOfPath(QLatin1String(format.extension)) == FormatUnknown;
        if (!isOk)
            return E_INVALIDARG;
        return addFileType(module, format.id, format.extension, format.description, format.directions) ? S_OK : E_OUTOFMEMORY;
    }
    const QString module;
};

/// On any thread: the modules were loaded when the file was looked at.
HRESULT prepareContent(uint32_t id, IKFilterEventNotify *notifier, tagFILTERMEDIUM *medium, IBreakIO *work, IKPrepared **out)
{
    // A FilterPrepare gets only the filter id, so the module's name is looked up again in the
    // table of file types.
    const FileType *type = fileTypeById(id);
    auto *create = type ? entryOf<FilterCreate>(QString::fromUtf8(type->module), "filterpluginImportCreate") : nullptr;
    tv_stdptr<IUnknown> made;
    HRESULT hr = create ? create(id, notifier, made.put()) : E_FAIL;
    const auto file = made.query<IKFilterMediaInit>();
    const auto source = made.query<IKContentSource>();
    if (FAILED(hr) || !file || !source)
        return FAILED(hr) ? hr : E_NOINTERFACE;
    hr = file->initMedium(medium, 0);
    // NotHandled must pass unchanged, as it is what makes the filter service try the next reader.
    if (hr != S_OK)
        return hr;
    // The acceptor hears the whole document first; only then can it prepare the content that goes
    // out.
    const auto acceptor = zbase::adoptPtr(new KPresentAccImpl);
    hr = source->Translate(acceptor.get());
    return FAILED(hr) ? hr : acceptor->prepare(notifier, work, out);
}

/// The module writes into memory; any thread may store that.
struct WrittenFile final : zbase::KUnknown<IKSnapshot> {
    HRESULT describe(double seconds) override
    {
        const HRESULT hr = teller ? teller->tell(seconds) : S_OK;
        // S_FALSE means that more is left, so the teller stays for the next call. Once it is gone,
        // a call answers S_OK at once.
        if (hr != S_FALSE)
            teller.reset();
        return hr;
    }
    HRESULT write(tagFILTERMEDIUM *medium, IBreakIO *) override
    {
        const HRESULT described = describe(std::numeric_limits<double>::infinity()); // unless somebody did
        // Read only after the describing, since the telling is what makes the module fill the
        // stream.
        const QByteArray bytes = readWholeStream(stream.get());
        const auto store = [&bytes](QIODevice *device) { return device->write(bytes) == bytes.size() ? S_OK : STG_E_WRITEFAULT; };
        return FAILED(described) ? described : medium ? opc::saveTo(medium, {}, store) : E_INVALIDARG;
    }

    tv_stdptr<IStream> stream;
    std::unique_ptr<PresentationTeller> teller; ///< while there is more to describe
};

}

HRESULT registerFilterModule(const QString &module)
{
    auto *tell = entryOf<FilterRegister>(module, "filterpluginRegister");
    Registrar registrar(module);
    return tell ? tell(&registrar) : E_FAIL;
}

void registerAddedFormats()
{
    const QDir folder(zbase::moduleFolder() + QStringLiteral("/formats"));
    // "libwords.so" loses three characters at each end and becomes "words", still with the
    // folder's path. Sorting by name keeps the order steady, and with it who gets an extension
    // that two modules want. A module that fails doesn't stop the rest.
    for (const QString &file : folder.entryList({ QStringLiteral("lib*.so") }, QDir::Files, QDir::Name))
        registerFilterModule(folder.absoluteFilePath(file.mid(3).chopped(3))); // as modules are named everywhere
}

FilterPrepare *contentReaderOf(const char *module)
{
    const bool canRead = entryOf<FilterCreate>(QString::fromUtf8(module), "filterpluginImportCreate") && KPresentAccImpl::loadModules();
    return canRead ? prepareContent : nullptr;
}

HRESULT takeContentSnapshot(const char *module, uint32_t id, IKFilterEventNotify *notifier, IUnknown *document, IKSnapshot **out)
{
    auto *create = entryOf<FilterCreate>(QString::fromUtf8(module), "filterpluginExportCreate");
    const auto face = zbase::queryInterface<IPresentation>(document);
    // The teller works on the concrete class, so a document that merely answers IPresentation
    // isn't enough.
    auto *presentation = dynamic_cast<KPresentation *>(face.get());
    if (!create || !presentation)
        return create ? E_INVALIDARG : E_NOTIMPL;
    tv_stdptr<IUnknown> made;
    HRESULT hr = create(id, notifier, made.put());
    const auto file = made.query<IKFilterMediaInit>();
    const auto handler = made.query<IKContentHandler>();
    if (FAILED(hr) || !file || !handler)
        return FAILED(hr) ? hr : E_NOINTERFACE;
    auto written = zbase::adoptPtr(new WrittenFile);
    createStreamOnBytes({}, written->stream.put());
    tagFILTERMEDIUM medium;
    medium.kind = MediumStream;
    // The copy is detached so that the medium gets a reference of its own; the snapshot keeps the
    // other and reads the bytes through it later.
    medium.stream = tv_stdptr<IStream>(written->stream).detach();
    const KFilterMediumGuardian guardian(medium);
    hr = file->initMedium(&medium, 0);
    if (FAILED(hr))
        return hr;
    // Nothing is told yet: that begins with the first describe or write.
    written->teller = std::make_unique<PresentationTeller>(presentation, handler.get());
    *out = written.detach();
    return hr;
}
