#include "vyn/io/filters/filter_service.h"

#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/base/ptr.h"
#include "core/runtime/exec_guard.h"
#include "core/runtime/log.h"
#include "vyn/io/filters/file_types.h"

#include <QSet>

using zbase::tv_stdptr;

template <class Entry> static Entry *entryOf(const FileType &type, const char *name)
{
    KModule module(QLatin1String(type.module));
    return module.load() ? module.resolve<Entry>(name) : nullptr;
}

std::vector<FilterReader> KVynFilterService::readersFor(const tagFILTERMEDIUM *medium)
{
    const QString path = medium->kind == MediumFile ? bstrToQString(medium->name) : QString();
    std::vector<FilterReader> readers;
    QSet<QString> asked;
    for (const bool byName : { true, false }) {
        for (const FileType &type : fileTypes()) {
            const QString module = QLatin1String(type.module);
            const bool fits = path.endsWith(QLatin1String(type.extension), Qt::CaseInsensitive);
            if (!(type.directions & FilterOpen) || fits != byName || asked.contains(module) || !zbase::moduleExists(module))
                continue;
            asked.insert(module);
            if (auto *prepare = entryOf<FilterPrepare>(type, "filterpluginImportPrepare"))
                readers.push_back({ &type, prepare });
        }
    }
    return readers;
}

HRESULT KVynFilterService::prepare(const std::vector<FilterReader> &readers, const tagFILTERMEDIUM *medium,
    IKFilterEventNotify *notifier, IBreakIO *work, uint32_t *filterId, IKPrepared **out)
{
    for (const FilterReader &reader : readers) {
        const HRESULT result
            = reader.prepare(reader.type->filterId, notifier, const_cast<tagFILTERMEDIUM *>(medium), work, out);
        if (result == NotHandled)
            continue;
        *filterId = reader.type->filterId;
        return result;
    }
    return IoUnknownFormat;
}

HRESULT KVynFilterService::load(
    const tagFILTERMEDIUM *medium, IKFilterEventNotify *notifier, IUnknown *document, uint32_t *filterId)
{
    tv_stdptr<IKPrepared> prepared;
    const HRESULT result = prepare(readersFor(medium), medium, notifier, nullptr, filterId, prepared.put());
    if (result != S_OK)
        return FAILED(result) ? result : IoUnknownFormat;
    const FileType *type = fileTypeById(*filterId);
    const KExceptExecScope running("load", type ? type->extension : "");
    const PerfProxy::KEnvState measured("Load");
    return prepared->fill(document, notifier);
}

HRESULT KVynFilterService::save(
    const tagFILTERMEDIUM *medium, int format, IKFilterEventNotify *notifier, IUnknown *document)
{
    const FileType *type = fileType(format);
    auto *write = type ? entryOf<FilterTransfer>(*type, "filterpluginBuiltinExport") : nullptr;
    if (!write)
        return IoUnknownFormat;
    const KExceptExecScope running("save", type->extension);
    const PerfProxy::KEnvState measured("Save");
    return write(type->filterId, notifier, const_cast<tagFILTERMEDIUM *>(medium), document);
}

bool KVynFilterService::isRecognisedMedium(const tagFILTERMEDIUM *medium)
{
    tv_stdptr<IKPrepared> prepared;
    uint32_t filterId = 0;
    const HRESULT result = prepare(readersFor(medium), medium, nullptr, nullptr, &filterId, prepared.put());
    return result == S_OK || result == IoPasswordNeeded;
}
