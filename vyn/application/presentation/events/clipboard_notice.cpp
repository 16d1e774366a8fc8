/*
 * Brackets a copy or paste between two notices, one fired by the constructor and one by the
 * destructor, and keeps the listeners' answer to the first. copyOut holds such a bracket around
 * its hand-over, so the second notice follows even when the copy is refused.
 */
#include "vyn/application/presentation/events/clipboard_notice.h"

#include "core/base/core_object.h"
#include "core/layer/document.h"
#include "core/layer/document_rights.h"
#include "vyn/application/gate/handed_on.h"
#include "vyn/io/clipboard/clipboard_data.h"

ClipboardNotice::ClipboardNotice(IKCoreObject *document, zavDocCopyNotify::Operation operation)
    : m_document(document)
    , m_operation(operation)
{
    zavDocCopyNotify notice(m_document, m_operation, true);
    // Without a document there is nobody to object, so the answer is yes.
    m_isAllowed = !m_document || m_document->FireCoreNotify(&notice);
}

ClipboardNotice::~ClipboardNotice()
{
    zavDocCopyNotify notice(m_document, m_operation, false);
    if (m_document)
        m_document->FireCoreNotify(&notice);
}

HRESULT copyOut(IKDocument *document, std::unique_ptr<QMimeData> data)
{
    // Has to come before the hand-over, which moves the data away.
    if (auto *own = dynamic_cast<vynMimeData::VynMimeData *>(data.get()))
        own->copied.links.handedOn = agreedFiles(Asker::of(document));
    const auto sender = zbase::queryInterface<IKCoreObject>(document);
    const ClipboardNotice notice(sender.get(), zavDocCopyNotify::Copy);
    const bool mayCopy = mayDo(document, RightCopy) || mayDo(document, RightCopyInside);
    return notice.isAllowed() && mayCopy ? vynMimeData::handOverClipboardData(std::move(data)) : E_ACCESSDENIED;
}
