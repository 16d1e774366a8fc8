#include "core/app/command/legacy_command.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/window/main_window.h"
#include "core/base/parameters.h"
#include "core/base/ptr.h"
#include "core/base/variant.h"
#include "core/layer/command_ids.h"

#include <QDebug>

namespace {

/// Numbers that core handlers know the places by from which a command was run.
int entranceCode(const QString &entrance)
{
    static const char *const names[] = { "qaToolbar", "tabButton", "contextMenu", "fileMenu", "taskPane", "shortcut",
        "rbFileMenu", "rbFileMenuSubMenu", "noTabPage", "homepage", "designTemplate" };
    for (int i = 0; i < int(std::size(names)); ++i) {
        if (entrance.compare(QLatin1String(names[i]), Qt::CaseInsensitive) == 0)
            return i + 1;
    }
    return 0;
}

void putText(VARIANT *value, const QString &text)
{
    VariantClear(value);
    value->vt = VT_BSTR;
    value->bstrVal = bstrFrom(text);
}

}

KLegacyBinding::KLegacyBinding(KCommand *command)
    : m_command(command)
{
    if (qobject_cast<KxMainWindow *>(command->host())) {
        command->setFlag(KCommand::HostIsMainWindow);
        command->setFlag(KCommand::VisibleWithoutAsking, false);
    }
}

void KLegacyBinding::setZavCmd(const QString &name)
{
    m_item = commandInfo(name.toLatin1().constData());
    if (!m_item && !name.isEmpty())
        qWarning() << "KxLegacyTriggerCommand: can not found zav command:" << name;
}

QString KLegacyBinding::zavCmd() const
{
    return m_item ? QString::fromLatin1(m_item->name) : QString();
}

IActionTarget *KLegacyBinding::commandTarget() const
{
    const KxMainWindow *window = m_command->mainWindow();
    IActionTarget *target = window ? window->actionTarget() : nullptr;
    return target ? target : KxApplication::actionTarget();
}

bool KLegacyBinding::askState(IActionTarget *target, uint32_t kind, void *in, ZVALUE *value) const
{
    const GUID group = commandGroup(m_item ? m_item->id : 0);
    return target && m_item && SUCCEEDED(target->Get(&group, stateCode(kind, m_item->id), in, value));
}

int32_t KLegacyBinding::askNumber(IActionTarget *target, uint32_t kind, int32_t standard) const
{
    ZVALUE value = standard;
    askState(target, kind, nullptr, &value);
    return int32_t(value);
}

QString KLegacyBinding::askText(IActionTarget *target, uint32_t kind) const
{
    ZVALUE value = 0;
    askState(target, kind, nullptr, &value);
    const BSTR text = reinterpret_cast<BSTR>(value);
    const QString answer = bstrToQString(text);
    SysFreeString(text);
    return answer;
}

void KLegacyBinding::refresh()
{
    if (!m_command->canUpdate())
        return;
    m_command->KCommand::update();
    IActionTarget *target = commandTarget();
    if (!target || !m_item) {
        m_command->setEnabled(false);
        return;
    }
    const KCommandChangedBlockHelpObject block(m_command);
    const GUID group = commandGroup(m_item->id);
    void *in = queryParam();
    const auto ask = [&](uint32_t kind, void *argument) {
        ZVALUE answer = 0;
        target->Get(&group, stateCode(kind, m_item->id), argument, &answer);
        return answer;
    };
    ask(StateRefresh, in);

    KCommand &c = *m_command;
    if (c.isEnabled(KMultiControlBool::DocumentRights)) {
        if (c.isDisableByIdMso() || !c.isCustomRibbonEnabled())
            c.setEnabled(false);
        else if (c.isIgnoreShellUpdate())
            c.setEnabled(c.isIgnoreShellEnabled());
        else
            c.setEnabled(ask(StateEnabled, nullptr) != 0);
    }

    if (!c.isCustomRibbonVisible())
        c.setVisible(false);
    else if (c.isIgnoreShellUpdate())
        c.setVisible(c.isIgnoreShellVisible());
    else if (c.testFlag(KCommand::VisibleWithoutAsking))
        c.setVisible(true);
    else if (m_item->rules & Hides) {
        // A command that nobody answers for stays where people look for it; it is greyed out.
        ZVALUE visible = 1;
        target->Get(&group, stateCode(StateVisible, m_item->id), in, &visible);
        c.setVisible(visible != 0);
    }

    ZVALUE state = NoValue;
    target->Get(&group, stateCode(StateChecked, m_item->id), in, &state);
    c.setCheckable(state != NoValue);
    state = state == NoValue ? 0 : state;
    if (auto *box = qobject_cast<KCheckBoxCommand *>(m_command))
        box->setCheckState(state == MixedValue ? Qt::PartiallyChecked : state ? Qt::Checked : Qt::Unchecked);
    else
        c.setCheckedHint(state != 0);

    const BSTR caption = reinterpret_cast<BSTR>(ask(StateCaption, in));
    if (SysStringLen(caption))
        c.setText(bstrToQString(caption));
    SysFreeString(caption);

    zavUpdate(target);
    ask(StateEnd, in);
}

/// Of the click that triggered the command.
static OLECMDEXECOPT clickOption(KCommand *command)
{
    const bool untilCancelled = command->property("untilCancelled").toBool();
    command->setProperty("untilCancelled", QVariant());
    return untilCancelled ? ExecuteUntilCancelled : OLECMDEXECOPT_DODEFAULT;
}

void KLegacyBinding::click()
{
    if (m_command->testFlag(KCommand::RunAtOnce))
        run(clickOption(m_command), this);
    else
        // The menu or button that was clicked must have closed before a dialog opens.
        QCoreApplication::postEvent(m_command, new KEvent(RunCommandEvent));
}

bool KLegacyBinding::handleEvent(QEvent *event)
{
    if (event->type() != QEvent::Type(RunCommandEvent))
        return false;
    if (!m_command->isCancelByIdMsoTriggered() && !m_command->testFlag(KCommand::DropDeferredRun))
        run(clickOption(m_command), this);
    return true;
}

void KLegacyBinding::run(OLECMDEXECOPT option, IDataPump *arguments)
{
    IActionTarget *target = commandTarget();
    if (!target || !m_item)
        return;
    const GUID group = commandGroup(m_item->id);
    target->Exec(&group, m_item->id, option, arguments);
    if (KAppIdleService *idle = KApplication::idleService())
        idle->markDirty();
}

bool KLegacyBinding::mayUpdate() const
{
    return m_command->KCommand::canUpdate();
}

HRESULT KLegacyBinding::GetData(const WCHAR *name, VARIANT *value)
{
    if (!value)
        return E_POINTER;
    const QString wanted = toQString(name);
    if (wanted == QLatin1String("shellEntryType")) {
        VARTYPE type = value->vt;
        if (type == (VT_BYREF | VT_VARIANT))
            type = value->pvarVal ? value->pvarVal->vt : VARTYPE(VT_EMPTY);
        switch (type & VT_TYPEMASK) {
        case VT_I1:
        case VT_I2:
        case VT_I4:
        case VT_I8:
        case VT_INT:
        case VT_UI1:
        case VT_UI2:
        case VT_UI4:
        case VT_UI8:
        case VT_UINT:
            VariantClear(value);
            value->vt = VT_I4;
            value->lVal = entranceCode(m_command->entrance());
            break;
        case VT_BSTR:
        case VT_LPSTR:
        case VT_LPWSTR:
            putText(value, m_command->entrance());
            break;
        default:
            break;
        }
        return E_NOTIMPL;
    }
    if (wanted == QLatin1String("_APP_SRC_")) {
        putText(value, m_command->property("_APP_SRC_").toString());
        // Each setting is answered once.
        m_command->setProperty("_APP_SRC_", QVariant());
        return S_OK;
    }
    if (wanted == QLatin1String("businessFrom"))
        putText(value, m_command->property("businessFrom").toString());
    return E_NOTIMPL;
}

HRESULT KLegacyBinding::QueryEnabled(bool *enabled)
{
    if (!enabled)
        return E_POINTER;
    *enabled = false;
    const KxMainWindow *window = m_command->mainWindow();
    if (window && window == KxApplication::currentMainWindow()) {
        m_command->update();
        *enabled = m_command->isEnabled();
    }
    return S_OK;
}

IKMainWindow *KLegacyBinding::GetMainWindow()
{
    const KxMainWindow *window = m_command->mainWindow();
    return window ? window->coreMainWindow() : nullptr;
}

KxLegacyTriggerCommand::KxLegacyTriggerCommand(QObject *host, QObject *parent)
    : KxLegacyCommandBase_KTriggerCommand(host, parent)
{
}

KxLegacyTriggerCommand::KxLegacyTriggerCommand(QObject *host, QObject *parent, const QString &zavCmd)
    : KxLegacyTriggerCommand(host, parent)
{
    setZavCmd(zavCmd);
}

HRESULT KxIndexedLegacyTriggerCommand::Get(const GUID *, ULONG code, void *, void *out)
{
    return answerNumber(code, m_index, out);
}

void KxIndexedLegacyTriggerCommand::zavUpdate(IActionTarget *target)
{
    const int32_t value = askNumber(target, StateValue, MixedValue);
    if (value != MixedValue)
        setCheckedHint(value == m_index);
}

void KxIndexedLegacyTriggerCommand::copyProperties(KCommand *target)
{
    KxLegacyTriggerCommand::copyProperties(target);
    if (auto *indexed = qobject_cast<KxIndexedLegacyTriggerCommand *>(target))
        indexed->m_index = m_index;
}

KxListCommand::KxListCommand(QObject *host, QObject *parent)
    : KxLegacyCommandBase_KListCommand(host, parent)
{
}

void KxListCommand::onTriggered()
{
    // A face with a core command of its own runs that one.
    if (item())
        click();
    else
        KListCommand::onTriggered();
}

bool KxListCommand::isTriggerable() const
{
    return KListCommand::isTriggerable();
}

void KxListCommand::update()
{
    if (item()) {
        refresh();
    } else if (KCommand *face = referenceCommand()) {
        face->instantUpdate();
        setEnabled(face->isEnabled());
    } else if (count()) {
        // A list in which nothing works needn't open.
        bool works = false;
        for (int i = 0; i < count() && !works; ++i) {
            subCommand(i)->instantUpdate();
            works = subCommand(i)->isEnabled();
        }
        setEnabled(works);
    }
}

KxComboBoxCommand::KxComboBoxCommand(QObject *host, QObject *parent)
    : KxLegacyCommandBase_KComboBoxCommand(host, parent)
{
}

HRESULT KxComboBoxCommand::Get(const GUID *, ULONG code, void *, void *out)
{
    if (!out)
        return E_POINTER;
    ZVALUE &answer = *static_cast<ZVALUE *>(out);
    switch (code >> 16) {
    case StateText:
        answer = reinterpret_cast<ZVALUE>(bstrFrom(selectedText()));
        return S_OK;
    case StateIndex:
    case StateValue:
        answer = selectedIndex();
        return S_OK;
    default:
        return E_NOTIMPL;
    }
}

void KxComboBoxCommand::zavUpdate(IActionTarget *target)
{
    if (!isNeedUpdate())
        return;
    updateItems(target);
    const QString text = askText(target, StateText);
    if (!text.isEmpty()) {
        if (text != selectedText())
            setSelectedText(text);
        return;
    }
    const int index = askNumber(target, StateIndex, -1);
    if (index >= 0 && index != selectedIndex())
        setSelectedIndex(index);
}

void KxComboBoxCommand::updateItems(IActionTarget *target)
{
    ZVALUE list = 0;
    askState(target, StateList, nullptr, &list);
    // The answer carries a reference.
    const auto strings = zbase::adoptPtr(reinterpret_cast<IROStrings *>(list));
    if (strings)
        setItems(toQStringList(strings.get()).join(QLatin1Char(';')));
}

KxLableComboBoxCommand::KxLableComboBoxCommand(QObject *host, QObject *parent, const QString &label)
    : KxComboBoxCommand(host, parent)
    , m_label(label)
{
}

KxFontSizeComboboxCommandBase::KxFontSizeComboboxCommandBase(QObject *host, QObject *parent)
    : KxComboBoxCommand(host, parent)
{
    setEditable(true);
    setLineEditWidth(52);
}

KxCheckBoxCommand::KxCheckBoxCommand(QObject *host, QObject *parent)
    : KxLegacyCommandBase_KCheckBoxCommand(host, parent)
{
}

KxMRUCommand::KxMRUCommand(QObject *host, QObject *parent)
    : KxLegacyCommandBase_KMRUCommand(host, parent)
{
}

HRESULT KxMRUCommand::Get(const GUID *, ULONG code, void *, void *out)
{
    return answerNumber(code, index(), out);
}

void KxMRUCommand::zavUpdate(IActionTarget *target)
{
    ZVALUE list = 0;
    askState(target, StateList, nullptr, &list);
    const auto strings = zbase::adoptPtr(reinterpret_cast<IROStrings *>(list));
    setStrings(toQStringList(strings.get()));
    setIndex(askNumber(target, StateIndex, -1));
    for (int i = 0; i < count(); ++i)
        subCommand(i)->setEnabled(isEnabled());
}

KxMultiModeCommand::KxMultiModeCommand(QObject *host, QObject *parent)
    : KxLegacyCommandBase_KMultiModeCommand(host, parent)
{
}

KxLiteLineEditorCommand::KxLiteLineEditorCommand(QObject *host, QObject *parent)
    : KxLegacyCommandBase_KLiteLineEditorCommand(host, parent)
{
}

HRESULT KxLiteLineEditorCommand::Get(const GUID *, ULONG code, void *, void *out)
{
    if (!out)
        return E_POINTER;
    ZVALUE &answer = *static_cast<ZVALUE *>(out);
    if (code >> 16 == StateText)
        answer = reinterpret_cast<ZVALUE>(bstrFrom(value()));
    else
        answer = value().toInt();
    return S_OK;
}

void KxLiteLineEditorCommand::zavUpdate(IActionTarget *target)
{
    setValue(askText(target, StateText));
}

HRESULT answerNumber(ULONG code, ZVALUE number, void *out)
{
    if (!out)
        return E_POINTER;
    if (code >> 16 == StateText)
        return E_NOTIMPL;
    *static_cast<ZVALUE *>(out) = number;
    return S_OK;
}

QStringList toQStringList(IROStrings *strings)
{
    QStringList list;
    int32_t count = 0;
    if (!strings || FAILED(strings->GetCount(&count)))
        return list;
    for (int32_t i = 0; i < count; ++i) {
        BSTR text = nullptr;
        if (SUCCEEDED(strings->GetItem(i, &text)))
            list.append(bstrToQString(text));
        SysFreeString(text);
    }
    return list;
}
