#pragma once
#include "core/base/notify_records.h"

#include <memory>

class QMimeData;
struct IKDocument;

/// Tells listeners of a presentation what is copied out of it or pasted into it, before and after. Drops count as pasting.
class ClipboardNotice {
public:
    /// document: null when nothing is open.
    ClipboardNotice(IKCoreObject *document, zavDocCopyNotify::Operation operation);
    ~ClipboardNotice();
    ClipboardNotice(const ClipboardNotice &) = delete;

    /// False: a listener forbids it.
    bool isAllowed() const { return m_isAllowed; }

private:
    IKCoreObject *const m_document;
    const zavDocCopyNotify::Operation m_operation;
    bool m_isAllowed = true;
};

/// Copies that scripts ask for. E_ACCESSDENIED where listeners or the document's protection forbid them.
HRESULT copyOut(IKDocument *document, std::unique_ptr<QMimeData> data);
