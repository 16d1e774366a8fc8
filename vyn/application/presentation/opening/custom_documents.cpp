/*
 * Puts questions to the application's listeners through one notification and takes its result
 * field as their answer. Loading asks twice, first whether the file is known and then for a
 * stream, copies that stream into a temporary file and has the filter service prepare it like any
 * file on disk. Saving asks once, with the target and the file that was already written.
 */
#include "vyn/application/presentation/opening/custom_documents.h"

#include "core/base/notify_records.h"
#include "core/base/strings.h"
#include "core/base/stream.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"

#include <QTemporaryFile>

// The caller decides what the result means: yes or no for a test or a save, a stream pointer for
// an open.
static ZVALUE ask(int code, KVPresentation *presentation, tagFILTERMEDIUM *medium, tagFILTERMEDIUM *written = nullptr)
{
    zavCustomSecurityNotify question(code, presentation->application(), static_cast<IKCoreObject *>(presentation), medium);
    question.temporary = written;
    presentation->application()->FireCoreNotify(&question);
    return question.result;
}

HRESULT loadCustomDocument(KVPresentation *presentation, tagFILTERMEDIUM *medium, IKFilterEventNotify *notifier, PreparedFile *file)
{
    if (!ask(NotifySecurityTest, presentation, medium))
        return IoUnknownFormat;
    // Takes over the reference that the listener counted. An answer of zero becomes a null pointer
    // and ends in E_FAIL.
    const auto content = zbase::adoptPtr(reinterpret_cast<IStream *>(ask(NotifySecurityOpen, presentation, medium)));
    QTemporaryFile copy;
    if (!content || !copy.open())
        return E_FAIL;
    const QByteArray bytes = readWholeStream(content.get());
    // The readers open the copy by its name, so buffered bytes have to be in the file before that.
    if (copy.write(bytes) != bytes.size() || !copy.flush())
        return STG_E_WRITEFAULT;
    tagFILTERMEDIUM own;
    const KFilterMediumGuardian guardian(own);
    own.kind = MediumFile;
    own.name = bstrFrom(copy.fileName());
    *file = KVynFilterService::prepare(KVynFilterService::readersFor(&own), &own, notifier, nullptr);
    return file->result;
}

HRESULT saveCustomDocument(KVPresentation *presentation, const QString &target, tagFILTERMEDIUM *written)
{
    tagFILTERMEDIUM medium;
    const KFilterMediumGuardian guardian(medium);
    medium.kind = MediumFile;
    medium.name = bstrFrom(target);
    return ask(NotifySecuritySave, presentation, &medium, written) ? S_OK : E_FAIL;
}
