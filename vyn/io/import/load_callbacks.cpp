#include "vyn/io/import/load_callbacks.h"

#include "core/app/dialog/message_box.h"
#include "core/app/dialog/password_dialog.h"
#include "core/base/parameters.h"
#include "core/layer/shell_service.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/io/filters/file_types.h"

using zbase::tv_stdptr;

KVynFilterEventNotifyImp::KVynFilterEventNotifyImp(
    IKVynApplication *application, IKPresentationInfo *presentation, QString path)
    : m_application(application)
    , m_presentation(presentation)
    , m_path(std::move(path))
{
}

void KVynFilterEventNotifyImp::setPasswords(const QString &open, const QString &modify)
{
    m_open = open;
    m_modify = modify;
}

static void answer(VARIANT *value, const QString &text)
{
    if (!value)
        return;
    VariantClear(value);
    value->vt = VT_BSTR;
    value->bstrVal = bstrFrom(text);
}

HRESULT KVynFilterEventNotifyImp::askOpenPassword(bool again, VARIANT *value)
{
    if (!std::exchange(m_openTried, true) && !m_open.isEmpty()) {
        answer(value, m_open);
        return S_OK;
    }
    const auto shell = zbase::queryInterface<IKShellService>(m_application->shellApplication());
    if (m_quiet || !shell)
        return IoPasswordNeeded;
    KROStringsMapImpl parameters;
    parameters.addString(QStringLiteral("PathFileName"), m_path);
    tv_stdptr<IROStringsMap> reply;
    if (shell->InputBox(again ? OpenPasswordAgainBox : OpenPasswordBox, &parameters, reply.put()) != PasswordGiven
        || !reply)
        return E_FAIL;
    m_open = mapValue(reply.get(), u"Password");
    answer(value, m_open);
    return S_OK;
}

/// Whoever doesn't know it may still read.
HRESULT KVynFilterEventNotifyImp::askModifyPassword(VARIANT *value)
{
    if (!std::exchange(m_modifyTried, true) && !m_modify.isEmpty()) {
        answer(value, m_modify);
        return S_OK;
    }
    const auto shell = zbase::queryInterface<IKShellService>(m_application->shellApplication());
    if (m_quiet || !shell) {
        m_presentation->SetReadOnly(1);
        return S_FALSE;
    }
    KROStringsMapImpl parameters;
    parameters.addString(QStringLiteral("PathFileName"), m_path);
    tv_stdptr<IROStringsMap> reply;
    const int chosen = shell->InputBox(ModifyPasswordBox, &parameters, reply.put());
    if (chosen == PasswordGiven && reply) {
        m_modify = mapValue(reply.get(), u"Password");
        answer(value, m_modify);
        return S_OK;
    }
    if (chosen != PasswordReadOnly)
        return IoStoppedByUser;
    m_presentation->SetReadOnly(1);
    return S_FALSE;
}

HRESULT KVynFilterEventNotifyImp::onEvent(uint32_t event, ZVALUE argument, VARIANT *value)
{
    const bool isText = value && value->vt == VT_BSTR;
    switch (event) {
    case OpenPassword:
        return askOpenPassword(argument != 0, value);
    case ModifyPassword:
        return askModifyPassword(value);
    case FatalMessage:
        if (isText && !m_quiet)
            m_application->showMessage(bstrToQString(value->bstrVal), BoxWarning);
        return IoStoppedByUser;
    case Message:
        if (isText && !m_quiet)
            m_application->showMessage(bstrToQString(value->bstrVal), BoxOk);
        return S_OK;
    default:
        return E_FAIL;
    }
}
