/*
 * Gives dialogs their size, place and keys, the interface through which other code drives them,
 * and the factory that makes them by number. newDialog looks up the creator, attaches a wrapper if
 * one is registered and calls initialize, which stores the parameters, tells the hooks and ends in
 * dialogUpdate. If that fails, the dialog is released and the caller gets null. KxStyleDialog does
 * its fitting and placing in setVisible, just before the window appears.
 */
#include "core/app/dialog/shell_dialog.h"

#include "core/app/dialog/dialog_wrapper.h"
#include "core/app/dialog/key_order.h"
#include "core/app/dialog/learning_proxy.h"
#include "core/app/dialog/message_box.h"
#include "core/app/popup/popup.h"
#include "core/app/style/style.h"
#include "core/base/com_object.h"

#include <QCoreApplication>
#include <QDialogButtonBox>
#include <QInputDialog>
#include <QKeyEvent>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QTabWidget>
#include <QVBoxLayout>

namespace {

// Made on first use, so dialogs can register while static objects are still being set up, whatever
// their order.
QHash<int, KxDialogWrapperFactory::Creator> &wrapperCreators()
{
    static QHash<int, KxDialogWrapperFactory::Creator> creators;
    return creators;
}

// Reaches the pages by number rather than by position. It may outlive the tab widget: the pointer
// then turns null, no page is found and changes answer E_INVALIDARG.
class Tabs : public zbase::KUnknown<IShellTabs> {
public:
    explicit Tabs(QTabWidget *pages)
        : m_pages(pages)
    {
        // Pages keep their numbers when others are removed. Some have numbers of their own.
        for (int i = 0; i < pages->count(); ++i) {
            // A later Tabs object finds the numbers in place and keeps them: once page 0 is
            // removed, page 1 lies at tab 0 but still answers to 1.
            if (!pages->widget(i)->property(Number).isValid())
                pages->widget(i)->setProperty(Number, i);
        }
    }
    HRESULT Select(int page) override
    {
        return change(page, [this](int tab) { m_pages->setCurrentIndex(tab); });
    }
    HRESULT Disable(int page, int) override
    {
        return change(page, [this](int tab) { m_pages->setTabEnabled(tab, false); });
    }
    HRESULT Remove(int page, int) override
    {
        // Takes the page out of the tabs without deleting its widget, so pointers to fields on it
        // stay valid.
        return change(page, [this](int tab) { m_pages->removeTab(tab); });
    }
    int Exists(int page) override { return tabOf(page) >= 0; }

private:
    int tabOf(int page) const
    {
        // Searches from the end, so the last of two pages with the same number is found.
        for (int i = m_pages ? m_pages->count() : 0; i--;) {
            if (m_pages->widget(i)->property(Number) == page)
                return i;
        }
        return -1;
    }
    template <class Do> HRESULT change(int page, Do apply)
    {
        const int tab = tabOf(page);
        if (tab < 0)
            return E_INVALIDARG;
        apply(tab);
        return S_OK;
    }

    static constexpr char Number[] = "pageNumber";
    QPointer<QTabWidget> m_pages;
};

// The caller gets a reference of its own and must release it. Where nothing is held, it gets null
// and still S_OK.
template <class T>
HRESULT handOut(const zbase::tv_stdptr<T> &held, T **out)
{
    if (!out)
        return E_POINTER;
    *out = held.get();
    if (*out)
        (*out)->AddRef();
    return S_OK;
}

}

void setWndClassName(QWidget *widget, const char *name)
{
    widget->setProperty("wndClassName", QLatin1String(name));
}

KxStyleDialog::KxStyleDialog(QWidget *parent, Qt::WindowFlags flags)
    : QDialog(parent, flags | Qt::Dialog)
{
    QDialog::setWindowFlag(Qt::WindowContextHelpButtonHint, false);
}

/// All but its buttons.
void KxStyleDialog::scrollInside(const QSize &room)
{
    auto *buttons = findChild<QDialogButtonBox *>(QString(), Qt::FindDirectChildrenOnly);
    auto *area = new QScrollArea(this);
    auto *inside = new QWidget;
    // The buttons must leave the layout before it moves to the inner widget, or they would scroll
    // away with the rest.
    if (buttons)
        layout()->removeWidget(buttons);
    const QMargins around = layout()->contentsMargins();
    // A dialog of fixed size has its limits set by the layout. Both the constraint and the limits
    // must go, or it couldn't become smaller than its contents.
    layout()->setSizeConstraint(QLayout::SetDefaultConstraint);
    setMinimumSize(0, 0);
    setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    // Moves the layout to the inner widget. The dialog is left without one, which lets it take the
    // new column below; the margins had to be read before.
    inside->setLayout(layout());
    area->setFrameShape(QFrame::NoFrame);
    area->setFocusPolicy(Qt::NoFocus);
    area->setWidgetResizable(true);
    area->setWidget(inside);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addWidget(area, 1);
    if (buttons) {
        buttons->setContentsMargins(around);
        column->addWidget(buttons);
    }
    const int bar = style()->pixelMetric(QStyle::PM_ScrollBarExtent);
    // Two bar widths leave room for the vertical bar, so that no horizontal one is needed:
    // contents 500 wide with a bar of 16 ask for 532, if the screen has it.
    resize(QSize(inside->sizeHint().width() + 2 * bar, room.height()).boundedTo(room));
}

void KxStyleDialog::fitToWords()
{
    // An explicit resize sets WA_Resized. Such a size is kept here, and below it grows only as far
    // as the contents need.
    if (!testAttribute(Qt::WA_Resized))
        adjustSize();
    // The toolkit forgets that texts need more lines where there is less room beside them.
    const QSize least = layout()->totalMinimumSize().expandedTo({ 0, layout()->hasHeightForWidth() ? layout()->totalHeightForWidth(width()) : 0 });
    // With large letters some dialogs are higher than small screens.
    const QSize room = screen()->availableSize() - QSize(px(16), px(48)); // for the frame
    if (least.height() > room.height() || least.width() > room.width())
        scrollInside(room);
    else if (const QSize fitting = size().expandedTo(least).boundedTo(room); fitting != size())
        resize(fitting);
}

void KxStyleDialog::setVisible(bool visible)
{
    if (visible && !isVisible() && layout()) {
        fitToWords();
        beginAsSeen(this);
    }
    // Asked before the window is shown, since isVisible changes then. WA_Moved means that someone
    // has already chosen a place, which stays.
    const bool isPlaced = visible && !isVisible() && !testAttribute(Qt::WA_Moved);
    if (isPlaced) {
        adjustPosition(parentWidget());
        // The toolkit forgets the title bar: that of a high dialog was above the screen.
        move(x(), qMax(y(), screen()->availableGeometry().top() + px(32)));
    }
    QDialog::setVisible(visible);
    if (isPlaced)
        setAttribute(Qt::WA_Moved, false); // the next time it is centred again
}

void KxStyleDialog::keyPressEvent(QKeyEvent *event)
{
    if (processAccelKey(event))
        return;
    // Enter means the button that has the keys. Those that never become the default one leave it to the dialog, which pressed another.
    auto *button = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter ? qobject_cast<QPushButton *>(focusWidget()) : nullptr;
    if (button)
        button->click();
    else
        QDialog::keyPressEvent(event);
}

bool KxStyleDialog::focusNextPrevChild(bool next) { return passKeysAsSeen(this, next); }

KxShellDialogRefless::KxShellDialogRefless(QWidget *parent, Qt::WindowFlags flags)
    : KxStyleDialog(parent, flags)
{
}

KxShellDialogRefless::~KxShellDialogRefless()
{
    // The dialog owns the wrapper that attachApiWrapper gave it.
    delete m_wrapper;
}

HRESULT KxShellDialogRefless::QueryInterface(const GUID &id, void **out)
{
    if (!out)
        return E_POINTER;
    // One pointer serves all four ids, which rests on IShellDialogInit having the others as its
    // bases in a single line. An interface from another base needs its own cast in an override.
    const bool known = id == iidOf<IUnknown>() || id == iidOf<IShellBaseCtrl>() || id == iidOf<IShellDialog>() || id == iidOf<IShellDialogInit>();
    *out = known ? static_cast<IShellDialogInit *>(this) : nullptr;
    if (!known)
        return E_NOINTERFACE;
    AddRef();
    return S_OK;
}

HRESULT KxShellDialogRefless::Get_Name(BSTR *name)
{
    return name ? (*name = bstrFrom(objectName()), S_OK) : E_POINTER;
}

HRESULT KxShellDialogRefless::Get_Active(BOOL *active)
{
    return active ? (*active = isActiveWindow(), S_OK) : E_POINTER;
}

HRESULT KxShellDialogRefless::Get_UserData(ZVALUE *data)
{
    return data ? (*data = m_userData, S_OK) : E_POINTER;
}

HRESULT KxShellDialogRefless::Set_UserData(ZVALUE data)
{
    // Stored before the hook is called, so that the hook finds the new value. The setters for the
    // object and the environment keep the same order.
    m_userData = data;
    dialogUserdataChanged();
    return S_OK;
}

HRESULT KxShellDialogRefless::Get_Caption(BSTR *caption)
{
    return caption ? (*caption = bstrFrom(windowTitle()), S_OK) : E_POINTER;
}

HRESULT KxShellDialogRefless::Set_Caption(const WCHAR *caption)
{
    setWindowTitle(toQString(caption));
    return S_OK;
}

HRESULT KxShellDialogRefless::Get_Visible(BOOL *visible)
{
    return visible ? (*visible = isVisible(), S_OK) : E_POINTER;
}

HRESULT KxShellDialogRefless::Set_Visible(BOOL visible)
{
    setVisible(visible);
    return S_OK;
}

HRESULT KxShellDialogRefless::Activate()
{
    raise();
    activateWindow();
    return S_OK;
}

int KxShellDialogRefless::ShowModal()
{
    KLearningProxy::instance()->addDialogTips(this, QString::fromLatin1(metaObject()->className()));
    const int result = runModal(this);
    // Rejected is turned into DialogCancelled for callers of the interface; other results pass
    // unchanged.
    return result == QDialog::Rejected ? int(DialogCancelled) : result;
}

HRESULT KxShellDialogRefless::Close()
{
    // A dialog may refuse to close, and the caller learns it from E_ABORT.
    return close() ? S_OK : E_ABORT;
}

HRESULT KxShellDialogRefless::Get_ObjParam(IUnknown **param)
{
    return handOut(m_object, param);
}

HRESULT KxShellDialogRefless::Set_ObjParam(IUnknown *param)
{
    m_object = param;
    dialogObjParamChanged();
    return S_OK;
}

HRESULT KxShellDialogRefless::Get_EnvParam(IUnknown **param)
{
    return handOut(m_environment, param);
}

HRESULT KxShellDialogRefless::Set_EnvParam(IUnknown *param)
{
    m_environment = param;
    dialogEnvParamChanged();
    return S_OK;
}

HRESULT KxShellDialogRefless::Get_DialogEvent(IGeneralEvent **event)
{
    return handOut(m_event, event);
}

HRESULT KxShellDialogRefless::Set_DialogEvent(IGeneralEvent *event)
{
    m_event = event;
    return S_OK;
}

// Moves the dialog off the rectangle to the nearest of four places beside it, keeping its row or
// its column. S_FALSE means that none of them fits on the screen and the dialog stayed where it
// was.
HRESULT KxShellDialogRefless::AvoidRect(const RECT *rect)
{
    if (!rect)
        return E_POINTER;
    const QRect wanted(rect->left, rect->top, rect->width(), rect->height());
    if (!frameGeometry().intersects(wanted))
        return S_OK;
    const QRect screen = KPopupWidget::getAvailScreenRect(wanted.center());
    const QSize size = frameGeometry().size();
    // QRect counts its last pixel as its right edge, hence the 1: left 100 and width 50 give right
    // 149, and the dialog starts at 150. On the other side, a dialog 300 wide starts 300 before
    // the left edge.
    const QPoint places[] = { { wanted.right() + 1, y() }, { wanted.left() - size.width(), y() }, { x(), wanted.bottom() + 1 }, { x(), wanted.top() - size.height() } };
    // People have their hand near it.
    const auto way = [this](const QPoint &place) { return (place - pos()).manhattanLength(); };
    const QPoint *nearest = nullptr;
    for (const QPoint &place : places) {
        // A place counts only if the whole frame fits on the screen; of two equally near, the
        // earlier in the list wins.
        if (screen.contains(QRect(place, size)) && (!nearest || way(place) < way(*nearest)))
            nearest = &place;
    }
    if (nearest)
        move(*nearest);
    return nearest ? S_OK : S_FALSE;
}

HRESULT KxShellDialogRefless::Raise()
{
    raise();
    return S_OK;
}

HRESULT KxShellDialogRefless::initialize(IUnknown *objParam, IUnknown *envParam, IGeneralEvent *event, void *userData)
{
    // All parameters are stored before the wrapper and the hooks are told, so each of them may
    // read any parameter. dialogUpdate comes last, and its result decides in newDialog whether the
    // dialog is kept.
    m_object = objParam;
    m_environment = envParam;
    m_event = event;
    m_userData = reinterpret_cast<ZVALUE>(userData);
    if (m_wrapper)
        m_wrapper->paramChanged();
    dialogObjParamChanged();
    dialogEnvParamChanged();
    dialogUserdataChanged();
    return dialogUpdate();
}

// Takes ownership and deletes an earlier wrapper. Attaching the same one again must not delete it.
void KxShellDialogRefless::attachApiWrapper(KDialogWrapperBase *wrapper)
{
    if (wrapper != m_wrapper)
        delete m_wrapper;
    m_wrapper = wrapper;
}

HRESULT KxShellDialogRefless::Get_Tabs(IShellTabs **tabs)
{
    if (!tabs)
        return E_POINTER;
    *tabs = m_pages ? new Tabs(m_pages) : nullptr;
    return m_pages ? S_OK : E_FAIL;
}

QStringList KxShellDialogRefless::errorList() const
{
    QStringList list;
    for (const auto &error : m_errors)
        list.append(error.second);
    return list;
}

void KxShellDialogRefless::addError(QWidget *widget, const QString &message)
{
    // Keeps one message for each widget; a newer one goes to the end of the list.
    removeError(widget);
    m_errors.append({ widget, message });
}

void KxShellDialogRefless::removeError(QWidget *widget)
{
    // Also drops entries whose widget pointer is null. checkErrorList passes null to do just that.
    m_errors.erase(std::remove_if(m_errors.begin(), m_errors.end(), [widget](const auto &error) { return !error.first || error.first == widget; }), m_errors.end());
}

// True means that nothing is wrong. Otherwise the first message is shown, and the keys go to its
// widget.
bool KxShellDialogRefless::checkErrorList()
{
    removeError(nullptr);
    if (m_errors.isEmpty())
        return true;
    // The message box runs an event loop in which the widget may be deleted. The guarded pointer
    // then turns null, and there is nothing to focus.
    const QPointer<QWidget> widget = m_errors.first().first;
    zMessageBox(this, m_errors.first().second, windowTitle(), BoxWarning);
    if (!widget)
        return false;
    // The page must come to the front first, or the keys would go to a field that can't be seen.
    for (int i = 0; m_pages && i < m_pages->count(); ++i) {
        if (m_pages->widget(i)->isAncestorOf(widget))
            m_pages->setCurrentIndex(i);
    }
    widget->setFocus();
    return false;
}

uint32_t KxShellDialog::Release()
{
    if (--m_count == 0) {
        // Deletes later, not at once, as the last reference may be dropped while the dialog is
        // still handling an event.
        deleteLater();
        return 0;
    }
    return m_count;
}

QHash<int, KxShellDialogFactory::Creator> &KxShellDialogFactory::creators()
{
    static QHash<int, Creator> all;
    return all;
}

void KxShellDialogFactory::registerDialog(int id, Creator creator)
{
    // Registering a number again replaces its earlier creator.
    creators().insert(id, creator);
}

HRESULT KxShellDialogFactory::newDialog(
    int id, QWidget *parent, IUnknown *objParam, IUnknown *envParam, IGeneralEvent *event, void *userData, IShellDialog **out)
{
    if (!out)
        return E_POINTER;
    *out = nullptr;
    // An unregistered number gives a null creator, which ends in the same failure as a creator
    // that returns null.
    const Creator creator = creators().value(id);
    IShellDialogInit *dialog = creator ? creator(parent) : nullptr;
    if (!dialog) {
        qWarning("No dialog has the number 0x%x", unsigned(id));
        return E_FAIL;
    }
    // Not every dialog has a wrapper. It is attached before initialize, which tells it of the
    // parameters.
    if (KDialogWrapperBase *wrapper = KxDialogWrapperFactory::create(id)) {
        dialog->attachApiWrapper(wrapper);
        wrapper->initialize(dialog);
    }
    const HRESULT result = dialog->initialize(objParam, envParam, event, userData);
    // S_FALSE isn't a failure, so a dialog with nothing to show is still handed out. On failure,
    // Release gives up the reference, and the caller's pointer stays null.
    if (FAILED(result)) {
        dialog->Release();
        return result;
    }
    *out = dialog;
    return S_OK;
}

void KxDialogWrapperFactory::registerDialog(int id, Creator creator)
{
    wrapperCreators().insert(id, creator);
}

KDialogWrapperBase *KxDialogWrapperFactory::create(int id)
{
    const Creator creator = wrapperCreators().value(id);
    return creator ? creator() : nullptr;
}

// The text goes in as the first suggestion and comes back as the answer; on cancel it stays as it
// was.
bool KxInputBoxDlg::getText(QWidget *parent, const QString &title, const QString &label, QString *text)
{
    const QVariant prepared = takeTestAnswer(title);
    if (prepared.isValid()) {
        *text = prepared.toString();
        return true;
    }
    QInputDialog dialog(parent ? parent : dialogParent());
    dialog.setWindowTitle(title);
    dialog.setLabelText(label);
    dialog.setTextValue(*text);
    dialog.resize(px(360), dialog.sizeHint().height());
    const QString shown = dialog.textValue(); // cut where it is too long
    if (runModal(&dialog) != QDialog::Accepted)
        return false;
    // The line edit holds 32767 letters by default. A text of 40000 confirmed without editing
    // keeps all its letters instead of coming back cut.
    if (dialog.textValue() != shown)
        *text = dialog.textValue();
    return true;
}
