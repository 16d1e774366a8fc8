#pragma once
#include "core/base/ptr.h"
#include "core/markup/content_events.h"

#include <QString>

struct IKPresentationInfo;
struct IKVynApplication;

/// Answers a filter while it reads or writes a presentation: passwords and messages go to the user.
class KVynFilterEventNotifyImp : public IKFilterEventNotify {
    Z_MAP_BEGIN(KVynFilterEventNotifyImp)
    Z_ITEM(IKFilterEventNotify)
    Z_MAP_END
public:
    KVynFilterEventNotifyImp(IKVynApplication *application, IKPresentationInfo *presentation, QString path);
    virtual ~KVynFilterEventNotifyImp() = default;

    /// Known already; the user is asked only when they don't fit.
    void setPasswords(const QString &open, const QString &modify);
    /// Nobody is asked and nothing is shown.
    void setQuiet(bool quiet) { m_quiet = quiet; }
    const QString &openPassword() const { return m_open; } ///< the last one that was tried

    HRESULT onEvent(uint32_t event, ZVALUE argument, VARIANT *value) override;

private:
    HRESULT askOpenPassword(bool again, VARIANT *value);
    HRESULT askModifyPassword(VARIANT *value);

    IKVynApplication *const m_application;
    IKPresentationInfo *const m_presentation;
    const QString m_path;
    QString m_open, m_modify;
    bool m_quiet = false;
    bool m_openTried = false, m_modifyTried = false; ///< what was known
};
