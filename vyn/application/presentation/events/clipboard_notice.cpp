#include "vyn/application/presentation/events/clipboard_notice.h"

#include "core/base/core_object.h"

ClipboardNotice::ClipboardNotice(IKCoreObject *document, zavDocCopyNotify::Operation operation)
    : m_document(document)
    , m_operation(operation)
{
    zavDocCopyNotify notice(m_document, m_operation, true);
    m_isAllowed = !m_document || m_document->FireCoreNotify(&notice);
}

ClipboardNotice::~ClipboardNotice()
{
    zavDocCopyNotify notice(m_document, m_operation, false);
    if (m_document && m_isAllowed)
        m_document->FireCoreNotify(&notice);
}
