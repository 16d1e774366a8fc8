#pragma once
#include "core/base/ptr.h"
#include "core/markup/content_events.h"

#include <QString>
#include <QVector>

#include <optional>

class KPptBreakIO;
struct IKVynApplication;

/// Answers a filter while it reads or writes a presentation: passwords and messages go to the user. Questions of a worker are
/// put on the window's thread, and it waits for the answer.
class KVynFilterEventNotifyImp : public IKFilterEventNotify {
    Z_MAP_BEGIN(KVynFilterEventNotifyImp)
    Z_ITEM(IKFilterEventNotify)
    Z_MAP_END
public:
    /// path: of the file that is meant; may be empty. document: whose backup that is, as people know the document alone.
    KVynFilterEventNotifyImp(IKVynApplication *application, QString path, const QString &document = {});
    virtual ~KVynFilterEventNotifyImp() = default;

    /// Known already; the user is asked only when they don't fit.
    /// isOfDocument: nobody typed the first, it is what a document that is open here is locked with.
    void setPasswords(const QString &open, const QString &modify, bool isOfDocument = false);
    /// Nobody is asked and nothing is shown.
    void setQuiet(bool quiet) { m_quiet = quiet; }
    /// Receives what a damaged file lacks; else the filter tells the user.
    void keepDamage(QString *text) { m_damage = text; }
    /// People want the whole file, however much it holds. What was open here, as their own work in a backup, always comes back whole.
    void takeAll() { m_takesAll = true; }
    /// Told to whoever keeps the damage: the file holds more than was read.
    bool isShortened() const { return m_isShortened; }
    /// The work of the thread that will ask.
    void setBreakIO(KPptBreakIO *work);

    /// ModifyPassword answers S_FALSE when the document is only to be read.
    HRESULT onEvent(uint32_t event, ZVALUE argument, VARIANT *value) override;

private:
    HRESULT answer(uint32_t event, ZVALUE argument, VARIANT *value);
    HRESULT askOpenPassword(bool again, VARIANT *value);
    HRESULT askModifyPassword(bool again, VARIANT *value);
    HRESULT show(const VARIANT *text, uint32_t flags) const;
    HRESULT askToGoOn(int32_t error);

    IKVynApplication *const m_application;
    const QString m_path, m_name;
    QString m_open, m_modify; ///< known and not tried yet
    bool m_isOfDocument = false, m_quiet = false, m_takesAll, m_isShortened = false;
    QString *m_damage = nullptr;
    zbase::tv_stdptr<KPptBreakIO> m_work;
    bool m_flags[2] = {}; ///< that the filter left here
    zbase::tv_stdptr<IUnknown> m_storage; ///< likewise
    std::optional<HRESULT> m_errorReply;
    QVector<int32_t> m_declined; ///< errors
};
