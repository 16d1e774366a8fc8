/*
 * Passes a document that is told as elements on to the writer's handler, and lets the reader open
 * the file that comes of it. The constructor gets handler and file from the writer module, the
 * events follow, and m_open counts the elements still to be closed. prepare comes last: it writes
 * the file into a stream and hands that to the reader.
 */
#include "vyn/io/import/present_acceptor.h"

#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/base/stream.h"

using zbase::tv_stdptr;

namespace {

constexpr char kReader[] = "pptreader", kWriter[] = "pptwriter";
/// A handler that makes records of what it hears, and the file of them.
using ContentToFile = HRESULT(IKContentHandler **handler, IKSnapshot **file);

template <class Entry> Entry *entryOf(const char *name, const char *entry)
{
    KModule module { QLatin1String(name) };
    return module.load() ? module.resolve<Entry>(entry) : nullptr;
}

}

bool KPresentAccImpl::loadModules()
{
    return entryOf<ContentToFile>(kWriter, "filterpluginContentToFile") && entryOf<FilterPrepare>(kReader, "filterpluginImportPrepare");
}

KPresentAccImpl::KPresentAccImpl()
{
    // Without the writer both stay null, and StartElement and prepare give E_FAIL.
    if (auto *make = entryOf<ContentToFile>(kWriter, "filterpluginContentToFile"))
        make(m_records.put(), m_file.put());
}

HRESULT KPresentAccImpl::StartElement(uint32_t tag)
{
    ++m_open;
    return m_records ? m_records->StartElement(tag) : E_FAIL;
}

HRESULT KPresentAccImpl::AddAttributes(IKAttributes *attributes)
{
    return !attributes ? E_INVALIDARG : m_open ? m_records->AddAttributes(attributes) : E_UNEXPECTED;
}

HRESULT KPresentAccImpl::AddValue(const VARIANT *value)
{
    return !value ? E_INVALIDARG : m_open ? m_records->AddValue(value) : E_UNEXPECTED;
}

HRESULT KPresentAccImpl::EndElement(uint32_t tag)
{
    // Keeps m_open from falling below 0; the tag isn't compared with the one that was opened.
    if (!m_open)
        return E_UNEXPECTED;
    --m_open;
    return m_records->EndElement(tag);
}

HRESULT KPresentAccImpl::EndDocument(BOOL failed)
{
    // A failure sticks, whatever a later call says.
    m_hasFailed = m_hasFailed || failed;
    return S_OK;
}

HRESULT KPresentAccImpl::prepare(IKFilterEventNotify *notifier, IBreakIO *work, IKPrepared **out)
{
    auto *read = entryOf<FilterPrepare>(kReader, "filterpluginImportPrepare");
    if (m_hasFailed || m_open || !m_file || !read)
        return E_FAIL;
    tv_stdptr<IStream> stream;
    createStreamOnBytes({}, stream.put());
    tagFILTERMEDIUM medium;
    medium.kind = MediumStream;
    // The medium gets a reference of its own, so stream can still be used below.
    medium.stream = tv_stdptr<IStream>(stream).detach();
    const KFilterMediumGuardian guardian(medium);
    const HRESULT hr = m_file->write(&medium, work);
    if (FAILED(hr))
        return hr;
    // Writing moved the position; the reader has to begin at the start.
    stream->Seek({}, STREAM_SEEK_SET, nullptr);
    return read(0, notifier, &medium, work, out);
}
