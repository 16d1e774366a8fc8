#pragma once
#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/markup/content_events.h"
#include "core/markup/filter_service.h"

/// Takes a document that is told as elements, the same that our own source tells (vyn/io/content), on any thread. It goes the
/// way of old presentations, so there is one reader for all that they can hold.
class KPresentAccImpl final : public zbase::KUnknown<IKContentHandler> {
public:
    /// False: a module is missing. On the window's thread, before the first one is made.
    static bool loadModules();

    KPresentAccImpl();
    HRESULT StartElement(uint32_t tag) override;
    HRESULT AddAttributes(IKAttributes *attributes) override;
    HRESULT AddValue(const VARIANT *value) override;
    HRESULT EndElement(uint32_t tag) override;
    HRESULT StartDocument(ZVALUE) override { return S_OK; }
    HRESULT EndDocument(BOOL failed) override;

    /// What was told until then. E_FAIL when elements are open or the teller gave up.
    HRESULT prepare(IKFilterEventNotify *notifier, IBreakIO *work, IKPrepared **out);

private:
    zbase::tv_stdptr<IKContentHandler> m_records;
    zbase::tv_stdptr<IKSnapshot> m_file;
    int m_open = 0;
    bool m_hasFailed = false;
};
