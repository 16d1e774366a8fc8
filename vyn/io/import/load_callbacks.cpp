/*
 * Answers the events that a filter raises while it works, such as questions for passwords,
 * messages and progress. onEvent takes progress and the question for the whole file on the calling
 * thread; the rest goes to answer, directly on the application's thread and otherwise through the
 * work's ask, which needs setBreakIO first. Passwords, a storage, two flags and the last reply
 * about an error stay here between events, so what one event leaves can be fetched by a later one.
 * In quiet mode the questions are answered without a box.
 */
#include "vyn/io/import/load_callbacks.h"

#include "core/app/dialog/message_box.h"
#include "core/app/dialog/password_dialog.h"
#include "core/base/parameters.h"
#include "core/layer/shell_service.h"
#include "core/runtime/name_list.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/filters/io_scheduler.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QThread>

using zbase::tv_stdptr;

// m_path is declared before m_name, so m_name reads the member that is already filled and not the
// argument that was moved from. A given document name also means that the whole file is wanted.
KVynFilterEventNotifyImp::KVynFilterEventNotifyImp(IKVynApplication *application, QString path, const QString &document)
    : m_application(application)
    , m_path(std::move(path))
    , m_name(document.isEmpty() ? m_path : document)
    , m_takesAll(!document.isEmpty())
{
}

void KVynFilterEventNotifyImp::setPasswords(const QString &open, const QString &modify, bool isOfDocument)
{
    m_isOfDocument = isOfDocument;
    m_open = open;
    m_modify = modify;
}

void KVynFilterEventNotifyImp::setBreakIO(KPptBreakIO *work)
{
    m_work = work;
}

static HRESULT give(const QString &text, VARIANT *value)
{
    if (!value)
        return S_OK;
    // Frees what the filter left in the value, such as the hint for a password; overwriting
    // bstrVal would lose it.
    VariantClear(value);
    value->vt = VT_BSTR;
    value->bstrVal = bstrFrom(text);
    return S_OK;
}

HRESULT KVynFilterEventNotifyImp::askOpenPassword(bool again, VARIANT *value)
{
    // The exchange empties m_open, so a known password is tried once; when the filter asks again,
    // the user sees the box.
    if (!m_open.isEmpty())
        return give(std::exchange(m_open, {}), value);
    const auto shell = zbase::queryInterface<IKShellService>(m_application->shellApplication());
    if (m_quiet || !shell)
        return IoPasswordNeeded;
    KROStringsMapImpl parameters;
    parameters.addString(QStringLiteral("PathFileName"), m_name);
    if (value && value->vt == VT_BSTR)
        parameters.addString(QStringLiteral("Hint"), bstrToQString(value->bstrVal));
    tv_stdptr<IROStringsMap> reply;
    if (shell->InputBox(again ? OpenPasswordAgainBox : OpenPasswordBox, &parameters, reply.put()) != PasswordGiven || !reply)
        return E_FAIL;
    return give(mapValue(reply.get(), u"Password"), value);
}

/// Whoever doesn't know it may still read.
HRESULT KVynFilterEventNotifyImp::askModifyPassword(bool again, VARIANT *value)
{
    // m_modify stays filled after it was given, because a second question then shows that it
    // didn't fit and the next condition opens the document for reading only.
    if (!m_modify.isEmpty() && !again)
        return give(m_modify, value);
    if (!m_modify.isEmpty())
        return S_FALSE; // whoever gave one with the file isn't asked
    const auto shell = zbase::queryInterface<IKShellService>(m_application->shellApplication());
    if (m_quiet || !shell)
        return S_FALSE;
    if (again)
        m_application->showMessageBox(NamedText("The password is incorrect, please reenter.\nYou can choose Read-only button to open it as read-only.").text(), BoxWarning);
    KROStringsMapImpl parameters;
    parameters.addString(QStringLiteral("PathFileName"), m_name);
    tv_stdptr<IROStringsMap> reply;
    const int chosen = shell->InputBox(ModifyPasswordBox, &parameters, reply.put());
    if (chosen == PasswordGiven && reply)
        return give(mapValue(reply.get(), u"Password"), value);
    // Only the read-only button lets the work go on without a password; a cancelled box, or a
    // password without a reply, stops it.
    return chosen == PasswordReadOnly ? S_FALSE : IoStoppedByUser;
}

HRESULT KVynFilterEventNotifyImp::show(const VARIANT *text, uint32_t flags) const
{
    if (text && text->vt == VT_BSTR && !m_quiet)
        m_application->showMessageBox(bstrToQString(text->bstrVal), flags);
    return S_OK;
}

HRESULT KVynFilterEventNotifyImp::askToGoOn(int32_t error)
{
    static const NamedText question { "“%1” can't be read as a whole (%2).\nDo you want to open the rest of it?" };
    // The result only says that the question was dealt with; the user's choice waits in
    // m_errorReply for ErrorReply. An error that was declined once isn't asked about again.
    if (m_declined.contains(error))
        return S_OK;
    if (m_quiet)
        return E_FAIL;
    // The cast keeps the sign out of the text: -2147467259 becomes 80004005.
    const QString code = QString::number(uint32_t(error), 16).toUpper();
    const bool goesOn = m_application->showMessageBox(withFile(question.text(), m_name, { code }), BoxYesNo | BoxWarning) == AnswerYes;
    m_errorReply = goesOn ? S_OK : HRESULT(IoStoppedByUser);
    if (!goesOn)
        m_declined.append(error);
    return S_OK;
}

static HRESULT giveFlag(bool flag, VARIANT *value)
{
    return value ? (VariantClear(value), value->vt = VT_BOOL, value->boolVal = flag ? VARIANT_TRUE : VARIANT_FALSE, S_OK) : E_INVALIDARG;
}

HRESULT KVynFilterEventNotifyImp::answer(uint32_t event, ZVALUE argument, VARIANT *value)
{
    switch (event) {
    case OpenPassword:
        return askOpenPassword(argument != 0, value);
    case ModifyPassword:
        return askModifyPassword(argument != 0, value);
    case FatalMessage:
        if (m_quiet || !m_application->shellApplication())
            return S_FALSE; // nobody to tell
        show(value, BoxWarning);
        return IoStoppedByUser;
    case Message:
        return show(value, BoxOk);
    case DocumentKey:
        return m_isOfDocument ? give(m_open, value) : E_FAIL;
    case Question: {
        const bool isAsked = !m_quiet && value && value->vt == VT_BSTR;
        constexpr uint32_t Box = BoxYesNo | BoxWarning | BoxSecondDefault | BoxOfStranger;
        return isAsked && m_application->showMessageBox(withFile(bstrToQString(value->bstrVal), m_name), Box) == AnswerYes ? S_OK : HRESULT(IoStoppedByUser);
    }
    case KeepOwnStorage:
    case KeepStorage: {
        constexpr ZVALUE Parts = 3;
        const bool isStorage = value && value->vt == VT_UNKNOWN && value->punkVal;
        if (!isStorage || (event == KeepOwnStorage && argument >= Parts))
            return E_FAIL;
        m_storage = value->punkVal;
        return S_OK;
    }
    case Storage: {
        const KVariant kept(m_storage.get());
        return m_storage && value ? VariantCopy(value, &kept) : E_FAIL;
    }
    case HostState:
        return value ? (value->lVal = m_application->isFileOperationRunning(), S_OK) : E_FAIL;
    case MayAsk:
        return giveFlag(!m_quiet && m_application->shellApplication(), value);
    case ProgramTag:
        return give(QStringLiteral("VYN"), value);
    case Extension: {
        const FileType *type = fileType(formatOfPath(m_path));
        return type ? give(QLatin1String(type->extension), value) : E_FAIL;
    }
    case KeepFirstFlag:
    case KeepSecondFlag:
        // The comparison serves as the index, false for the first flag and true for the second; a
        // value of another type, or none, stores false.
        m_flags[event == KeepSecondFlag] = value && value->vt == VT_BOOL && value->boolVal;
        return S_OK;
    case FirstFlag:
    case SecondFlag:
        return giveFlag(m_flags[event == SecondFlag], value);
    case ErrorCode:
        return askToGoOn(int32_t(argument));
    case ErrorReply:
        return m_errorReply && value ? (VariantClear(value), value->vt = VT_I4, value->lVal = *m_errorReply, S_OK) : E_FAIL;
    case Shortened:
        // m_damage is a pointer, so this is true only where somebody keeps the damage; E_FAIL
        // tells the filter that nobody does.
        m_isShortened = m_damage;
        return m_damage ? S_OK : E_FAIL;
    case Damage:
        if (!m_damage || !value || value->vt != VT_BSTR)
            return E_FAIL;
        *m_damage = bstrToQString(value->bstrVal);
        return S_OK;
    default:
        return E_FAIL;
    }
}

HRESULT KVynFilterEventNotifyImp::onEvent(uint32_t event, ZVALUE argument, VARIANT *value)
{
    // Nobody waits for these.
    if (event == Progress || event == ProgressOver) {
        // Progress is held between 0 and 100, so 130 counts as 100; ProgressOver jumps to 100 for
        // an argument other than 0 and else back to 0.
        constexpr ZVALUE All = 100;
        if (m_work)
            m_work->SetProgressPercent(uint64_t(event == Progress ? qBound(ZVALUE(0), argument, All) : argument ? All : 0));
        return m_work ? S_OK : E_FAIL;
    }
    if (event == WantsAll)
        return giveFlag(m_takesAll || m_isOfDocument, value);
    if (QThread::currentThread() == qApp->thread())
        return answer(event, argument, value);
    // Without a work there is no way to the window's thread, so the question fails at once instead
    // of showing a box from here.
    if (!m_work)
        return event == OpenPassword ? IoPasswordNeeded : E_FAIL;
    // The question holds the object and a shared copy of the value instead of the caller's
    // pointer, since it may still run after this method has returned.
    const tv_stdptr<KVynFilterEventNotifyImp> self(this);
    const auto copy = std::make_shared<KVariant>();
    if (value)
        VariantCopy(copy.get(), value);
    const HRESULT result = m_work->ask([self, event, argument, copy] { return self->answer(event, argument, copy.get()); });
    // After a cancelled question somebody may still be writing his answer.
    if (value && result != IoStoppedByUser)
        VariantCopy(value, copy.get());
    return result;
}
