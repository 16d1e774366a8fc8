#include "vyn/io/filters/filter_service.h"

#include "core/base/com_object.h"
#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/runtime/exec_guard.h"
#include "core/runtime/log.h"
#include "vyn/io/filters/file_types.h"

using zbase::tv_stdptr;

namespace {

/// The entry of the module that serves a format; null when there is none.
template <class Entry> Entry *entryFor(uint32_t filterId, const char *name)
{
    const FileType *type = fileTypeById(filterId);
    if (!type)
        return nullptr;
    KModule module(QLatin1String(type->module));
    return module.load() ? module.resolve<Entry>(name) : nullptr;
}

HRESULT registerFormats(IKFormatRegistrar *registrar)
{
    constexpr uint32_t Media = MediumFile | MediumStream | MediumStorage;
    for (const FileType &type : fileTypes()) {
        const QString name = QLatin1String(type.extension), pattern = QLatin1Char('*') + name;
        if (type.way == FileWay::Module && zbase::moduleExists(QLatin1String(type.module)))
            registrar->registerFormat(type.filterId, wstr(name), type.directions, Media, wstr(pattern), u"", 0);
    }
    return S_OK;
}

HRESULT formatCorrect(tagFILTERMEDIUM *medium, ZVALUE extra, uint32_t *filterId)
{
    auto *test = entryFor<FilterFormatCorrect>(*filterId, "filterpluginFormatCorrect");
    return test ? test(medium, extra, filterId) : E_FAIL;
}

HRESULT importWhole(uint32_t filterId, IKFilterEventNotify *notifier, tagFILTERMEDIUM *medium, IUnknown *document)
{
    auto *transfer = entryFor<FilterTransfer>(filterId, "filterpluginBuiltinImport");
    return transfer ? transfer(filterId, notifier, medium, document) : E_FAIL;
}

/// The program itself in the place of a filter module: passes everything on to the real ones, which load when needed.
class BuiltinModule final : public zbase::KUnknown<IKModule> {
    HRESULT getProcAddress(const char *name, void **entry) override
    {
        static const zbase::ModuleEntry entries[] = {
            zbase::moduleEntry("filterpluginRegister", registerFormats),
            zbase::moduleEntry("filterpluginFormatCorrect", formatCorrect),
            zbase::moduleEntry("filterpluginBuiltinImport", importWhole),
        };
        for (const zbase::ModuleEntry &candidate : entries) {
            if (!qstrcmp(candidate.name, name)) {
                *entry = candidate.function;
                return S_OK;
            }
        }
        return E_FAIL;
    }
};

}

IKFilterService *KVynFilterService::getCoreFilterService()
{
    if (!m_service)
        _zav_CreateFilterService(zbase::adoptPtr<IKModule>(new BuiltinModule).get(), u"presentation", m_service.put());
    return m_service.get();
}

HRESULT KVynFilterService::load(
    const tagFILTERMEDIUM *medium, IKFilterEventNotify *notifier, IUnknown *document, uint32_t *filterId)
{
    IKFilterService *service = getCoreFilterService();
    if (!service)
        return IoUnknownFormat;
    auto *source = const_cast<tagFILTERMEDIUM *>(medium);
    tv_stdptr<IKFilter> filter;
    const HRESULT detected = service->detectFilter(source, notifier, filter.put());
    if (detected != S_OK)
        return FAILED(detected) ? detected : IoUnknownFormat;
    filter->getFormatId(filterId);
    const FileType *type = fileTypeById(*filterId);
    const KExceptExecScope running("load", type ? type->extension : "");
    const PerfProxy::KEnvState measured("Load");
    return filter->run(source, notifier, document, 0);
}

HRESULT KVynFilterService::takeSnapshot(int format, IKFilterEventNotify *notifier, IUnknown *document, IKSnapshot **out)
{
    const FileType *type = fileType(format);
    if (!type || !(type->directions & FilterSave))
        return IoUnknownFormat;
    const KExceptExecScope running("save", type->extension);
    const PerfProxy::KEnvState measured("Save");
    auto *take = entryFor<FilterSnapshot>(type->filterId, "filterpluginExportSnapshot");
    return take ? take(type->filterId, notifier, document, out) : E_FAIL;
}

FilterFormatCorrect *KVynFilterService::formatTest(int format)
{
    const FileType *type = fileType(format);
    return type ? entryFor<FilterFormatCorrect>(type->filterId, "filterpluginFormatCorrect") : nullptr;
}

HRESULT KVynFilterService::save(
    const tagFILTERMEDIUM *medium, int format, IKFilterEventNotify *notifier, IUnknown *document)
{
    tv_stdptr<IKSnapshot> snapshot;
    const HRESULT taken = takeSnapshot(format, notifier, document, snapshot.put());
    return FAILED(taken) ? taken : snapshot->write(const_cast<tagFILTERMEDIUM *>(medium), nullptr);
}
