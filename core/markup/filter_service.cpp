#include "core/markup/filter_service.h"

#include "core/base/com_object.h"
#include "core/base/filter_medium.h"
#include "core/base/ptr.h"
#include "core/markup/content_events.h"

#include <QStringList>

#include <vector>

namespace {

constexpr uint32_t FirstWholeFormat = 0xFFF00000;
/// Its test says yes to everything: only the file's name tells.
constexpr uint32_t OpenDocumentFormat = 0xFFF0000F;

struct Format {
    uint32_t id = 0, directions = 0, media = 0;
    QString name;
    QStringList suffixes;
};

template <class Entry>
Entry *entryOf(IKModule *module, const char *name)
{
    void *entry = nullptr;
    return SUCCEEDED(module->getProcAddress(name, &entry)) ? reinterpret_cast<Entry *>(entry) : nullptr;
}

/// These say more about the file than "another format": nobody else shall be asked.
bool endsDetection(HRESULT result)
{
    return result == IoStoppedByUser || result == IoPasswordNeeded || result == STG_E_ACCESSDENIED
        || result == STG_E_MEDIUMFULL || result == E_PRIVILEGE;
}

class KFilter final : public zbase::KUnknown<IKFilter> {
public:
    KFilter(IKModule *module, const Format &format, uint32_t direction)
        : m_module(module)
        , m_format(format)
        , m_direction(direction)
    {
    }

    HRESULT getFormatId(uint32_t *id) override
    {
        *id = m_format.id;
        return S_OK;
    }
    HRESULT getName(BSTR *name) override
    {
        *name = bstrFrom(m_format.name);
        return S_OK;
    }
    HRESULT run(tagFILTERMEDIUM *medium, IKFilterEventNotify *notifier, IUnknown *target, ZVALUE extra) override;
    HRESULT probe(tagFILTERMEDIUM *medium) override
    {
        auto *test = entryOf<FilterFormatCorrect>(m_module.get(), "filterpluginFormatCorrect");
        uint32_t id = m_format.id;
        return test ? test(medium, 0, &id) : E_FAIL;
    }

private:
    zbase::tv_stdptr<IKModule> m_module;
    Format m_format;
    uint32_t m_direction;
};

HRESULT KFilter::run(tagFILTERMEDIUM *medium, IKFilterEventNotify *notifier, IUnknown *target, ZVALUE extra)
{
    const bool isOpening = m_direction & FilterOpen;
    if (m_format.id >= FirstWholeFormat) {
        auto *transfer = isOpening ? entryOf<FilterTransfer>(m_module.get(), "filterpluginBuiltinImport") : nullptr;
        return transfer ? transfer(m_format.id, notifier, medium, target) : E_FAIL;
    }
    auto *create
        = entryOf<FilterCreate>(m_module.get(), isOpening ? "filterpluginImportCreate" : "filterpluginExportCreate");
    if (!create)
        return E_FAIL;
    zbase::tv_stdptr<IKFilterMediaInit> filter;
    HRESULT result = create(m_format.id, extra, filter.put());
    if (SUCCEEDED(result) && !filter)
        result = E_FAIL;
    if (SUCCEEDED(result))
        result = filter->initMedium(medium, 0);
    if (FAILED(result))
        return result;
    // One end tells the document, the other listens.
    const auto source = isOpening ? filter.query<IKContentSource>() : zbase::queryInterface<IKContentSource>(target);
    const auto handler = isOpening ? zbase::queryInterface<IKContentHandler>(target) : filter.query<IKContentHandler>();
    return source && handler ? source->Translate(handler.get()) : E_NOINTERFACE;
}

class KFilterService final : public zbase::KUnknown<IKFilterService> {
public:
    explicit KFilterService(IKModule *module)
        : m_module(module)
    {
    }

    void add(Format format) { m_formats.push_back(std::move(format)); }

    HRESULT createClipboardFilter(const WCHAR *name, uint32_t directions, IKFilter **out) override
    {
        return create(name, directions, 0, out);
    }
    HRESULT createFilter(const WCHAR *name, uint32_t mediumKind, uint32_t direction, IKFilter **out) override
    {
        return create(name, direction, mediumKind, out);
    }
    HRESULT detectFilter(tagFILTERMEDIUM *medium, IKFilterEventNotify *notifier, IKFilter **out) override;

private:
    HRESULT create(const WCHAR *name, uint32_t directions, uint32_t media, IKFilter **out)
    {
        if (!out)
            return E_POINTER;
        *out = nullptr;
        const QString wanted = toQString(name);
        for (const Format &format : m_formats) {
            if (format.name == wanted && (format.directions & directions) == directions
                && (format.media & media) == media) {
                *out = new KFilter(m_module.get(), format, directions);
                return S_OK;
            }
        }
        return IoUnknownFormat;
    }

    zbase::tv_stdptr<IKModule> m_module;
    std::vector<Format> m_formats;
};

HRESULT KFilterService::detectFilter(tagFILTERMEDIUM *medium, IKFilterEventNotify *, IKFilter **out)
{
    if (!medium || !out)
        return E_POINTER;
    *out = nullptr;
    const QString name = medium->kind == MediumFile ? bstrToQString(medium->name) : QString();
    const QString suffix = name.mid(name.lastIndexOf(QLatin1Char('.')) + 1).toLower();
    // First those that the name speaks for, then all others.
    for (const bool byName : { true, false }) {
        for (const Format &format : m_formats) {
            if (!(format.directions & FilterOpen) || !(format.media & medium->kind)
                || format.suffixes.contains(suffix) != byName || (!byName && format.id == OpenDocumentFormat))
                continue;
            const auto filter = zbase::adoptPtr<IKFilter>(new KFilter(m_module.get(), format, FilterOpen));
            const HRESULT result = filter->probe(medium);
            if (endsDetection(result))
                return result;
            if (result == S_OK) {
                *out = filter.get();
                (*out)->AddRef();
                return S_OK;
            }
        }
    }
    return IoUnknownFormat;
}

class KRegistrar final : public zbase::KUnknown<IKFormatRegistrar> {
public:
    explicit KRegistrar(KFilterService *service)
        : m_service(service)
    {
    }
    HRESULT registerFormat(uint32_t id, const WCHAR *name, uint32_t directions, uint32_t media, const WCHAR *pattern,
        const WCHAR *, uint32_t) override
    {
        Format format { id, directions, media, toQString(name), {} };
        for (const QString &part : toQString(pattern).split(QLatin1Char(';'))) {
            const QString glob = part.trimmed();
            if (glob.startsWith(QLatin1String("*.")))
                format.suffixes.append(glob.mid(2).toLower());
        }
        m_service->add(std::move(format));
        return S_OK;
    }

private:
    KFilterService *m_service;
};

}

HRESULT _zav_CreateFilterService(IKModule *module, const WCHAR *, IKFilterService **out)
{
    if (!module || !out)
        return E_POINTER;
    *out = nullptr;
    auto *registerFormats = entryOf<FilterRegister>(module, "filterpluginRegister");
    if (!registerFormats)
        return E_FAIL;
    const auto service = zbase::adoptPtr(new KFilterService(module));
    const auto registrar = zbase::adoptPtr(new KRegistrar(service.get()));
    // A format that is refused leaves the others usable.
    registerFormats(registrar.get());
    *out = service.get();
    (*out)->AddRef();
    return S_OK;
}
