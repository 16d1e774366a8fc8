#pragma once
// Dialogs that commands open by number, with the object that they edit.
#include "core/app/window/shell_faces.h"
#include "core/base/ptr.h"
#include "core/layer/command.h"

#include <QDialog>
#include <QTabWidget>
#include <QHash>
#include <QPointer>
#include <QVector>

class KDialogWrapperBase; // core/app/dialog/dialog_wrapper.h

enum ZAV_ShellDialogResult : int { DialogConfirmed = 1, DialogCancelled = 2 };

struct IShellDialog : IShellBaseCtrl {
    virtual HRESULT Get_Caption(BSTR *caption) = 0;
    virtual HRESULT Set_Caption(const WCHAR *caption) = 0;
    virtual HRESULT Get_Visible(BOOL *visible) = 0;
    virtual HRESULT Set_Visible(BOOL visible) = 0;
    virtual HRESULT Activate() = 0;
    virtual HRESULT Update() = 0;
    /// Answers 1 when the user confirmed, 2 when not, or what the dialog ended with.
    virtual int ShowModal() = 0;
    virtual HRESULT Close() = 0;
    // Out-parameters come with a reference.
    virtual HRESULT Get_ObjParam(IUnknown **param) = 0;
    virtual HRESULT Set_ObjParam(IUnknown *param) = 0;
    virtual HRESULT Get_EnvParam(IUnknown **param) = 0;
    virtual HRESULT Set_EnvParam(IUnknown *param) = 0;
    virtual HRESULT Get_DialogEvent(IGeneralEvent **event) = 0;
    virtual HRESULT Set_DialogEvent(IGeneralEvent *event) = 0;
    /// Moves aside so that the screen rectangle can be seen.
    virtual HRESULT AvoidRect(const RECT *rect) = 0;
    virtual HRESULT Raise() = 0;
    virtual int ForceShowModal() = 0;
    virtual HRESULT ForceActivate() = 0;
};
Z_NAMED_IID(IShellDialog)

struct IShellDialogInit : IShellDialog {
    virtual HRESULT initialize(IUnknown *objParam, IUnknown *envParam, IGeneralEvent *event, void *userData) = 0;
    virtual void attachApiWrapper(KDialogWrapperBase *wrapper) = 0;
};
Z_NAMED_IID(IShellDialogInit)

/// The pages of a tabbed dialog, from 0.
struct IShellTabs : IUnknown {
    virtual HRESULT Select(int page) = 0;
    virtual HRESULT Disable(int page, int) = 0;
    virtual HRESULT Remove(int page, int) = 0;
    virtual int Exists(int page) = 0;
};
Z_NAMED_IID(IShellTabs)

struct IShellTabsGetter {
    /// With a reference; null for a dialog without pages.
    virtual HRESULT Get_Tabs(IShellTabs **tabs) = 0;

protected:
    ~IShellTabsGetter() = default;
};

/// Input that can't be accepted, by the control that holds it.
struct IDlgError {
    virtual QStringList errorList() const = 0;
    virtual void addError(QWidget *widget, const QString &message) = 0;
    virtual void removeError(QWidget *widget) = 0;
    /// Shows the first one and leads to its control; true when there is none.
    virtual bool checkErrorList() = 0;

protected:
    ~IDlgError() = default;
};

/// Names a window for tests and automation.
void setWndClassName(QWidget *widget, const char *name);

/// A dialog in the look of the program.
class KxStyleDialog : public QDialog {
    Q_OBJECT
public:
    explicit KxStyleDialog(QWidget *parent = nullptr, Qt::WindowFlags flags = {});
    virtual bool processAccelKey(QKeyEvent *) { return false; }
    virtual QFont getDialogFont() const { return font(); }
    virtual void setWindowFlags(Qt::WindowFlags flags) { QDialog::setWindowFlags(flags); }
    void setVisible(bool visible) override;

protected:
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
    void fitToWords();
    void scrollInside(const QSize &room);
};

/// Not counted: lives as long as its parent or owner lets it.
class KxShellDialogRefless : public KxStyleDialog, public IShellDialogInit, public IShellTabsGetter, public IDlgError {
    Q_OBJECT
public:
    explicit KxShellDialogRefless(QWidget *parent = nullptr, Qt::WindowFlags flags = {});
    ~KxShellDialogRefless() override;

    /// The id that it is registered under, 0 when it has none.
    virtual int dialogType() const = 0;
    virtual void dialogObjParamChanged() { }
    virtual void dialogEnvParamChanged() { }
    virtual HRESULT dialogUpdate() { return S_OK; }
    virtual void dialogUserdataChanged() { }

    IUnknown *objParam() const { return m_object.get(); }
    IUnknown *envParam() const { return m_environment.get(); }
    void *userData() const { return reinterpret_cast<void *>(m_userData); }
    KDialogWrapperBase *apiWrapper() const { return m_wrapper; }
    void registerPageControl(QTabWidget *pages) { m_pages = pages; }

    HRESULT QueryInterface(const GUID &id, void **out) override;
    uint32_t AddRef() override { return 2; }
    uint32_t Release() override { return 1; }

    HWND _Handle() override { return winId(); }
    HRESULT Get_Name(BSTR *name) override;
    HRESULT Get_Active(BOOL *active) override;
    HRESULT Get_UserData(ZVALUE *data) override;
    HRESULT Set_UserData(ZVALUE data) override;
    QWidget *widget() override { return this; }
    HRESULT Get_Caption(BSTR *caption) override;
    HRESULT Set_Caption(const WCHAR *caption) override;
    HRESULT Get_Visible(BOOL *visible) override;
    HRESULT Set_Visible(BOOL visible) override;
    HRESULT Activate() override;
    HRESULT Update() override { return dialogUpdate(); }
    int ShowModal() override;
    HRESULT Close() override;
    HRESULT Get_ObjParam(IUnknown **param) override;
    HRESULT Set_ObjParam(IUnknown *param) override;
    HRESULT Get_EnvParam(IUnknown **param) override;
    HRESULT Set_EnvParam(IUnknown *param) override;
    HRESULT Get_DialogEvent(IGeneralEvent **event) override;
    HRESULT Set_DialogEvent(IGeneralEvent *event) override;
    HRESULT AvoidRect(const RECT *rect) override;
    HRESULT Raise() override;
    int ForceShowModal() override { return ShowModal(); }
    HRESULT ForceActivate() override { return Activate(); }
    HRESULT initialize(IUnknown *objParam, IUnknown *envParam, IGeneralEvent *event, void *userData) override;
    void attachApiWrapper(KDialogWrapperBase *wrapper) override;

    HRESULT Get_Tabs(IShellTabs **tabs) override;
    QStringList errorList() const override;
    void addError(QWidget *widget, const QString &message) override;
    void removeError(QWidget *widget) override;
    bool checkErrorList() override;

private:
    zbase::tv_stdptr<IUnknown> m_object, m_environment;
    zbase::tv_stdptr<IGeneralEvent> m_event;
    QPointer<QTabWidget> m_pages;
    KDialogWrapperBase *m_wrapper = nullptr;
    QVector<QPair<QPointer<QWidget>, QString>> m_errors;
    ZVALUE m_userData = 0;
};

/// Counted: goes when its opener and everybody else released it.
class KxShellDialog : public KxShellDialogRefless {
    Q_OBJECT
public:
    using KxShellDialogRefless::KxShellDialogRefless;
    uint32_t AddRef() override { return ++m_count; }
    uint32_t Release() override;

private:
    uint32_t m_count = 1;
};

struct KxShellDialogFactory {
    using Creator = IShellDialogInit *(*)(QWidget *parent);
    static void registerDialog(int id, Creator creator);
    /// Those of all that are registered.
    static QHash<int, Creator> &creators();
    /// The dialog comes with a reference, filled and hidden. E_FAIL when nobody knows the id.
    static HRESULT newDialog(int id, QWidget *parent, IUnknown *objParam, IUnknown *envParam, IGeneralEvent *event, void *userData, IShellDialog **out);
};

/// A page that the program hands to a dialog of the layer.
class KxCustomWidget : public QWidget {
    Q_OBJECT
public:
    using QWidget::QWidget;
    virtual HRESULT readFromWrapper(KDialogWrapperBase *wrapper) = 0;
    virtual HRESULT writeToWrapper(KDialogWrapperBase *wrapper) = 0;
};

struct KxInputBoxDlg {
    /// True when the user confirmed; `text` holds the start value and the answer.
    static bool getText(QWidget *parent, const QString &title, const QString &label, QString *text);
};
