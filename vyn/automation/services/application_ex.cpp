/*
 * Gives add-ins one object through which they share switches and values, get task panes, convert
 * media and ask about the running step. The backup switches stand in the program's settings, while
 * the name lists and numbers live in this object's fields and go with it. Notices are sent in the
 * name of the application, so whoever listens there hears them. Services and the event source are
 * likewise fetched from the application, not provided here.
 */
#include "vyn/automation/services/application_ex.h"

#include "core/app/taskpane/core_task_panes.h"
#include "core/app/window/shell_faces.h"
#include "core/base/filter_medium.h"
#include "core/base/notify_records.h"
#include "core/base/strings.h"
#include "core/base/variant.h"
#include "core/paint/printer.h"
#include "vyn/api/framework/api_events.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/automation/presentation/task_panes.h"
#include "vyn/view/printing/print_agent.h"

#include <QFileInfo>
#include <QSet>
#include <QVBoxLayout>
#include <QWidget>
#include <QWindow>

namespace {

/// By which add-ins of the suite ask for the object that tells all listeners what they tell it.
constexpr GUID kEventSource = guidFromText("4A6AA1F5-4B40-452F-95B7-7578EC5B6DA0");

class KVApplicationEx : public KCoreObject<oldapi::_ApplicationEx> {
    Z_MAP_BEGIN(KVApplicationEx)
    Z_ITEM(oldapi::_ApplicationEx)
    Z_ITEM(IKCoreObject)
    Z_ITEM_FN(kEventSource, eventSource)
    Z_MAP_END
public:
    // The application serves both as the application and as the parent of this object.
    void init(KVApplication *application)
    {
        m_application = application;
        _Create(application, application);
    }

    // Nothing stored: backups are as people want them.
    HRESULT get_ForceAutoBackup(BOOL *result) override { return answer<BOOL>(result, isOn(forced(), false)); }
    // With nothing stored this one reads as on and the forced one as off; the second argument of
    // isOn decides.
    HRESULT get_AutoBackup(BOOL *result) override { return answer<BOOL>(result, isOn(wanted(), true)); }
    HRESULT put_ForceAutoBackup(BOOL value) override { return store(forced(), value); }
    HRESULT put_AutoBackup(BOOL value) override { return store(wanted(), value); }

    HRESULT CreateCustomTaskPane(int32_t id, BSTR title, vynoldapi::TaskPane **result) override
    {
        if (!result)
            return E_INVALIDARG;
        // The pane is made by a listener: the notice carries the id and title out and brings the
        // pane back in question.pane. That field counts only if FireCoreNotify answers true;
        // otherwise the result is null with E_FAIL.
        zavCustomTaskPaneExNotify question(sender(), id, bstrToQString(title));
        const bool isHeard = sender()->FireCoreNotify(&question);
        const auto pane = zbase::queryInterface<IKTaskPane>(isHeard ? question.pane : nullptr);
        *result = pane ? createTaskPane(this, pane.get()) : nullptr;
        return pane ? S_OK : E_FAIL;
    }
    HRESULT EmbedWindow(vynoldapi::TaskPane *pane, int64_t window) override
    {
        // Works for wrappers made by createTaskPane, since those answer for IKTaskPane with the
        // core pane. The widget to fill is then reached through the pane's GetEnvParam.
        const auto shown = zbase::queryInterface<IKTaskPane>(pane);
        const auto ground = zbase::queryInterface<IShellBaseCtrl>(shown ? shown->GetEnvParam() : nullptr);
        QWidget *widget = ground ? ground->widget() : nullptr;
        QWindow *guest = widget && window > 0 ? QWindow::fromWinId(WId(window)) : nullptr;
        // Tells two failures apart: a pane with a widget but no usable window number is a wrong
        // argument, a pane without a widget is a plain failure.
        if (!guest)
            return widget ? E_INVALIDARG : E_FAIL;
        // Clears what an earlier call put in, so a second window replaces the first. The layout is
        // no widget and stays, which is why it is made only when missing.
        qDeleteAll(widget->findChildren<QWidget *>(QString(), Qt::FindDirectChildrenOnly));
        if (!widget->layout())
            (new QVBoxLayout(widget))->setContentsMargins(0, 0, 0, 0);
        // The container takes over the guest window and is itself a child of the pane's widget, so
        // deleting it in a later call deletes both.
        widget->layout()->addWidget(QWidget::createWindowContainer(guest, widget));
        return S_OK;
    }

    // The set holds the forbidden names, so a name nobody has mentioned is allowed. Comparison
    // minds capitals: blocking "Abc" leaves "abc" allowed.
    HRESULT IsNameAllowed(BSTR name, BOOL *result) override { return answer<BOOL>(result, !m_blocked.contains(bstrToQString(name))); }
    HRESULT SetNameAllowed(BSTR name, BOOL allowed) override { return put(&m_blocked, name, !allowed); }
    HRESULT IsNameMarked(BSTR name, BOOL *result) override { return answer<BOOL>(result, m_marked.contains(bstrToQString(name))); }
    HRESULT SetNameMarked(BSTR name, BOOL marked) override { return put(&m_marked, name, marked); }
    // A stack in which zero means taking off the top: after 5, 7 and 0 the top is 5, after another
    // 0 it is empty. Further zeros do nothing. As zero is never stored, get_TopValue can give 0
    // for an empty stack without doubt.
    HRESULT PushValue(int32_t value) override
    {
        if (value)
            m_values.append(value);
        else if (!m_values.isEmpty())
            m_values.removeLast();
        return S_OK;
    }
    HRESULT get_TopValue(int32_t *result) override { return answer(result, m_values.isEmpty() ? 0 : m_values.last()); }
    HRESULT get_StoredValue(int32_t *result) override { return answer(result, m_stored); }
    HRESULT put_StoredValue(int32_t value) override
    {
        m_stored = value;
        return S_OK;
    }
    HRESULT get_HostValue(int32_t *result) override { return answer(result, m_hostValue); }
    HRESULT put_HostValue(int32_t value) override
    {
        m_hostValue = value;
        return S_OK;
    }
    HRESULT SetAPIWatermarkInfo(BSTR text) override
    {
        ::SetAPIWatermarkInfo(bstrToQString(text));
        return S_OK;
    }
    HRESULT CreateMedium(VARIANT source, int32_t kind, IUnknown **result) override
    {
        const VariantArg what(source);
        // What counts as present depends on the kind: a file needs a path that exists, the others
        // an object in the variant.
        const bool isFile = kind == MediumFile, isThere = isFile ? QFileInfo::exists(bstrToQString(what.toBstr())) : what.toUnknown() != nullptr;
        // Kinds other than file, stream and storage are refused here, before the core is asked.
        if (!result || !isThere || (!isFile && kind != MediumStream && kind != MediumStorage))
            return E_INVALIDARG;
        zbase::tv_stdptr<IKFilterMedium> medium;
        const HRESULT hr = _zav_CreateMedium(medium.put(), m_application, nullptr, uint32_t(kind), source, 0);
        *result = medium.detach();
        return hr;
    }
    HRESULT ConvertFilterMediumToMedium(const tagFILTERMEDIUM *record, IKFilterMedium **medium) override
    {
        return _zav_ConvertFMToIFM(record, medium);
    }
    HRESULT ConvertMediumToFilterMedium(IKFilterMedium *medium, tagFILTERMEDIUM *record) override
    {
        // Tested here because the medium is called to get at its record before the copying starts.
        return medium ? _zav_CopyFilterMedium(medium->medium(), record) : E_INVALIDARG;
    }
    HRESULT SetPrinterSettings(int32_t printer, int32_t sides, int32_t copies, BOOL collate) override
    {
        const QStringList names = zav_qt::QPrinterInfo::availablePrinterNames();
        // Checked before the printer, so wrong numbers give E_INVALIDARG even where no printer is
        // installed.
        if (sides < KDeviceMode::Simplex || sides > KDeviceMode::Horizontal || copies < 1)
            return E_INVALIDARG;
        KDeviceMode mode;
        // The number counts from 0 in the list of names fetched by this very call: with two
        // printers, 0 and 1 are valid. The present mode is read first, so that writing it back
        // below changes only sides, copies and collating.
        if (printer < 0 || printer >= names.size() || FAILED(_zav_GetPrinterSet()->deviceMode(names[printer], &mode)))
            return E_FAIL;
        mode.duplex = sides;
        mode.copies = copies;
        mode.collate = collate != 0;
        return _zav_GetPrinterSet()->setDeviceMode(names[printer], mode);
    }
    HRESULT get_IsInEvent(BOOL *result) override { return answer<BOOL>(result, steps().IsInApiEvent()); }
    HRESULT get_IsInStep(BOOL *result) override { return answer<BOOL>(result, steps().IsInTrans()); }
    HRESULT get_StepMark(BOOL *result) override { return answer<BOOL>(result, steps().IsTransFlagSet()); }
    // The mark can only be set through here; a request to clear it is refused and leaves it as it
    // was.
    HRESULT put_StepMark(BOOL value) override { return value ? (steps().SetTransFlag(), S_OK) : E_INVALIDARG; }
    HRESULT get_CloudService(vynoldapi::CloudService **result) override { return service(result); }
    HRESULT get_Account(vynoldapi::Account **result) override { return service(result); }
    HRESULT get_PermissionTemplate(vynoldapi::PermissionTemplate **result) override { return service(result); }
    HRESULT NotifyListeners() override
    {
        zavNotify notice(NotifyPlain, sender());
        sender()->FireCoreNotify(&notice);
        return S_OK;
    }

private:
    // Answers with the application's interface, not one of this object. The map ties it to
    // kEventSource, so callers ask with that id and receive an IEventNotify.
    HRESULT eventSource(void **out) { return m_application->QueryInterface(iidOf<IEventNotify>(), out); }
    template <class T> HRESULT service(T **result) const
    {
        // The interface asked for follows from the type of the out parameter, so a getter needs
        // nothing but its signature.
        return result ? m_application->queryService(iidOf<T>(), reinterpret_cast<void **>(result)) : E_INVALIDARG;
    }
    // T is deduced from both arguments, so callers that pass a bool must name BOOL themselves.
    template <class T> static HRESULT answer(T *result, T value)
    {
        if (!result)
            return E_INVALIDARG;
        *result = value;
        return S_OK;
    }
    static HRESULT put(QSet<QString> *names, BSTR name, BOOL in)
    {
        if (in)
            names->insert(bstrToQString(name));
        else
            names->remove(bstrToQString(name));
        return S_OK;
    }
    static KVynApiEventTransTool &steps() { return KVynApiEventTransTool::instance(); }
    IKCoreObject *sender() const { return m_application; }
    // Where another program runs this one, that one decides for itself.
    static Setting::Id forced() { return KVApplication::isFrameworkHosted() ? Setting::EmbedForceAutoBackupEnabled : Setting::ForceAutoBackupEnabled; }
    // Chosen anew at each call; the hosted and the standalone program keep separate values, and
    // writing one leaves the other alone.
    static Setting::Id wanted() { return KVApplication::isFrameworkHosted() ? Setting::EmbedAutoBackupEnabled : Setting::AutoBackupEnabled; }
    bool isOn(Setting::Id setting, bool usual) const
    {
        const QString text = m_application->settings()->text(setting).trimmed();
        // Blank text gives the usual value. Apart from that only "1" and "true" are on; "TRUE" or
        // "yes" count as off, since capitals matter.
        return text.isEmpty() ? usual : text == QLatin1String("1") || text == QLatin1String("true");
    }
    HRESULT store(Setting::Id setting, BOOL value)
    {
        m_application->settings()->setText(setting, value ? QStringLiteral("1") : QStringLiteral("0"));
        // Built after the new text is stored, so listeners get the values now in force. It carries
        // both switches though only one was written, and goes out even if the value is the same as
        // before.
        zavBackupParamChangeNotify notice(sender(), isOn(forced(), false), isOn(wanted(), true));
        sender()->FireCoreNotify(&notice);
        return S_OK;
    }

    // A plain pointer used without a test, so the application must outlive this object.
    KVApplication *m_application = nullptr;
    QSet<QString> m_blocked, m_marked;
    QVector<int32_t> m_values;
    int32_t m_stored = 0, m_hostValue = 0;
};

}

IKCoreObject *createApplicationEx(KVApplication *application)
{
    auto *object = zbase::KComObject<KVApplicationEx>::create();
    object->init(application);
    return object;
}
