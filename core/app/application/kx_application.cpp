/*
 * Joins the Qt application to a core application that is handed in later, and answers its callers
 * about windows, dialogs and settings. setCoreApplication() subscribes to the core's
 * notifications, which then add and remove main windows; without a core, closing the last visible
 * window ends the program. Each pass of the idle service ends in onIdle(), which refreshes the
 * main windows behind, then the buttons, the current view and the application. The event filter
 * sits on the application itself and therefore sees events before their receivers do.
 */
#include "core/app/application/application.h"

#include "core/app/application/button_refresh.h"
#include "core/app/application/idle.h"
#include "core/app/command/description.h"
#include "core/app/command/legacy_command.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/password_dialog.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/window/main_window.h"
#include "core/base/variant.h"
#include "core/layer/application.h"
#include "core/runtime/product.h"
#include "core/runtime/services.h"

#include <QCheckBox>
#include <QColorDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QLocale>
#include <QMenu>
#include <QRadioButton>
#include <QRegularExpressionValidator>
#include <QShortcutEvent>
#include <QThread>
#include <QWindow>

namespace {

/// Colours are copied as "E63946" as often as "#E63946", often with a blank.
class HexColorValidator : public QRegularExpressionValidator {
public:
    explicit HexColorValidator(QObject *parent)
        : QRegularExpressionValidator(QRegularExpression(QStringLiteral("#([A-Fa-f0-9]{6}|[A-Fa-f0-9]{3})")), parent)
    {
    }

    State validate(QString &text, int &position) const override
    {
        // " E63946" with the cursor at 7 becomes "E63946" with 6, then "#E63946" with 7. The
        // changes go back into the field through the references; without the bound, the cursor
        // could point past the shortened text.
        text = text.trimmed();
        position = qMin(position, text.size());
        if (!text.isEmpty() && text[0] != '#') {
            text.prepend('#');
            ++position;
        }
        return QRegularExpressionValidator::validate(text, position);
    }
};

} // namespace

// The notifiers start with null, as there is no core yet; those for the application and its
// windows get their objects in setCoreApplication().
KxApplication::KxApplication(int &argc, char **argv, const QString &programKey, const QString &suiteKey)
    : KApplication(argc, argv, programKey, suiteKey)
    , KxAppCoreNotify(nullptr, this)
    , KxMainWindowsCoreNotify(nullptr, this)
    , KxWindowsCoreNotify(nullptr, this)
    , KxDocumentsCoreNotify(nullptr, this)
    , KxDocumentCoreNotify(nullptr, this)
{
    connect(idleService(), &KAppIdleService::pass, this, &KxApplication::onIdle);
    connect(this, &QCoreApplication::aboutToQuit, this, [this] { m_terminated = true; });
    installEventFilter(this);
}

KxApplication::~KxApplication()
{
    if (m_dispatch)
        m_dispatch->Release();
}

// Null before the application exists and while it has no core. Takes no reference, unlike
// Get_CoreApplication().
IKApplication *KxApplication::coreApplication()
{
    const KxApplication *application = instance();
    return application ? application->m_core : nullptr;
}

KxMainWindow *KxApplication::findRelativeMainWindowX(QObject *object)
{
    // Each step leads upwards; the bound ends a command that is its own host.
    for (int depth = 0; object && depth < 100; ++depth) {
        if (auto *window = qobject_cast<KxMainWindow *>(object))
            return window;
        if (const auto *command = qobject_cast<KCommand *>(object)) {
            // A command leads to its host, and only if it is its own host to its parent. Without a
            // host the search ends with null, even if there is a parent.
            object = command->host() != command ? command->host() : command->parent();
            continue;
        }
        object = object->parent();
    }
    return nullptr;
}

IActionTarget *KxApplication::actionTarget()
{
    const KxMainWindow *window = currentMainWindow();
    IKMainWindow *core = window ? window->coreMainWindow() : nullptr;
    return core ? core->actionTarget() : nullptr;
}

int KxApplication::messageBox(const QString &text, uint32_t flags)
{
    return zMessageBox(nullptr, text, QString(), flags);
}

int KxApplication::messageBox(const QString &text, const QString &caption, uint32_t flags)
{
    return zMessageBox(nullptr, text, caption, flags);
}

int KxApplication::ExecMessageBox(const QString &text, const QString &caption, uint32_t flags, const QStringList &buttons)
{
    return zMessageBox(nullptr, text, caption, flags, buttons);
}

// The colour goes in as the first choice and comes out as the chosen one. A cancelled dialog
// leaves it as it was; a prepared answer that is invalid counts as cancelled but is written to it.
bool KxApplication::getColor(QColor *color, const QString &title, bool alpha)
{
    QColorDialog dialog(dialogParent());
    dialog.setWindowTitle(title.isEmpty() ? tr("Colors") : title);
    dialog.setOption(QColorDialog::ShowAlphaChannel, alpha);
    dialog.setCurrentColor(*color); // without that option it would forget how transparent it is
    // The field for hex codes is told from the others by the kind of its validator. The new
    // validator belongs to the field and goes with it.
    for (QLineEdit *field : dialog.findChildren<QLineEdit *>()) {
        if (qobject_cast<const QRegularExpressionValidator *>(field->validator()))
            field->setValidator(new HexColorValidator(field));
    }
    // The answer is looked up by the title, so this has to come after the title is set.
    const QVariant prepared = takeTestAnswer(dialog.windowTitle());
    if (prepared.isValid()) {
        *color = prepared.value<QColor>();
        return color->isValid();
    }
    if (runModal(&dialog) != QDialog::Accepted)
        return false;
    *color = dialog.selectedColor();
    return true;
}

HRESULT KxApplication::QueryInterface(const GUID &id, void **out)
{
    if (!out)
        return E_POINTER;
    // COM compares IUnknown pointers to tell whether two interfaces belong to one object, so that
    // id has to give the same base each time.
    if (id == iidOf<IKShellService>())
        *out = static_cast<IKShellService *>(this);
    else if (id == iidOf<IShellApplication>() || id == iidOf<IShellBaseCtrl>() || id == iidOf<IUnknown>())
        *out = static_cast<IShellApplication *>(this);
    else
        *out = nullptr;
    return *out ? S_OK : E_NOINTERFACE;
}

HWND KxApplication::_Handle()
{
    return GetActiveMainWindowHandle();
}

HRESULT KxApplication::Get_CoreApplication(IKApplication **out)
{
    if (!out)
        return E_POINTER;
    *out = m_core;
    if (!m_core)
        return E_FAIL;
    m_core->AddRef();
    return S_OK;
}

HRESULT KxApplication::Get_ActiveWindow(IShellWindow **out)
{
    if (!out)
        return E_POINTER;
    *out = currentMainWindow();
    return *out ? S_OK : E_FAIL;
}

int KxApplication::Get_ModalLevel()
{
    return m_modal + getModalStack().size();
}

void KxApplication::_ProcessMessages()
{
    processEvents();
}

QString KxApplication::Get_Title()
{
    return zrt::product::name();
}

HWND KxApplication::GetActiveMainWindowHandle()
{
    const KxMainWindow *window = currentMainWindow();
    return window ? window->winId() : 0;
}

void KxApplication::coreInitComplete()
{
    Q_EMIT coreInited();
}

// Some projects have one switch, which has their number; those of project 60 have numbers of their own.
constexpr struct {
    int id, project;
    const char *item;
    bool usual;
} Switches[] = {
    { 26379, 26379, "TextBoxModularEntryEnable", true },
    { 43100, 60, "ChangeThemeEnable", false },
};

static QVariant switchValue(qint64 id, bool ofProject60)
{
    for (const auto &known : Switches) {
        // The same number may stand in both groups. GetCordaleConfig(43100) passes false, finds
        // that row in project 60 and skips it: the answer is false whatever is stored.
        if (known.id != id || (known.project == 60) != ofProject60)
            continue;
        const QVariant chosen = KFpccord::getInstance()->getData(known.project, QLatin1String(known.item));
        return chosen.isValid() ? chosen.toBool() : known.usual;
    }
    // An invalid value says that the number is unknown; GetCordaleConfig() turns it into false.
    return {};
}

bool KxApplication::GetCordaleConfig(int id)
{
    return switchValue(id, false).toBool();
}

QVariant KxApplication::getCordaleConfigValue(qint64 id)
{
    return switchValue(id, true);
}

HRESULT KxApplication::NewDialog(int id, IUnknown *objParam, IUnknown *envParam, IGeneralEvent *event, void *userData, IShellDialog **out)
{
    return KxShellDialogFactory::newDialog(id, dialogParent(), objParam, envParam, event, userData, out);
}

int KxApplication::MessageBoxA(const WCHAR *text, const WCHAR *caption, uint32_t flags)
{
    return zMessageBox(nullptr, toQString(text), toQString(caption), flags);
}

int KxApplication::InputBox(int id, IROStringsMap *parameters, IROStringsMap **answer, IUnknown *callback, void *)
{
    return isPasswordBox(id) ? runPasswordDialog(id, parameters, answer) : runFileDialog(id, parameters, answer, callback);
}

void KxApplication::setCoreApplication(IKApplication *application)
{
    // The lists are asked of the old core, so null has to be passed while it still lives. No
    // reference to it is taken here.
    if (!application && m_core) {
        KxAppCoreNotify::removeCoreObject(m_core);
        KxMainWindowsCoreNotify::removeCoreObject(m_core->mainWindows());
        KxWindowsCoreNotify::removeCoreObject(m_core->windows());
        m_core = nullptr;
    }
    // A second core is ignored until the first was taken away with null.
    if (m_core || !application)
        return;
    m_core = application;
    application->setShellApplication(static_cast<IShellApplication *>(this));
    KxAppCoreNotify::addCoreObject(application);
    KxMainWindowsCoreNotify::addCoreObject(application->mainWindows());
    KxWindowsCoreNotify::addCoreObject(application->windows());
}

void KxApplication::setDispatch(IDispatch *dispatch)
{
    // The order matters when the same object comes again: released first, it could lose its last
    // reference before it gets the new one.
    if (dispatch)
        dispatch->AddRef();
    if (m_dispatch)
        m_dispatch->Release();
    m_dispatch = dispatch;
}

bool KxApplication::setupXmlFromSettings(const QString &path, bool reload)
{
    if (reload)
        forgetDescriptions();
    return !loadDescription(path, nullptr).isNull();
}

void KxApplication::addMainWindow(KxMainWindow *window)
{
    // A second call would build the commands and connect the signal twice.
    if (!window || m_mainWindows.contains(window))
        return;
    m_mainWindows.append(window);
    window->installEventFilter(this);
    window->buildCommands();
    connect(window, &KMainWindow::mainWindowFirstShown, this, [this] {
        closeSplashScreen();
        idleService()->markDirty();
        // Shows that were opened to run wait for the window, and for nothing else.
        QTimer::singleShot(0, this, [this] { getThreadTiming()->setState(KThreadTiming::Settled); });
    });
    Q_EMIT mainWindowAdded(window);
}

void KxApplication::removeMainWindow(KxMainWindow *window)
{
    if (!m_mainWindows.removeOne(window))
        return;
    window->hide();
    // Deleted from the event loop, since the call may come from one of the window's own handlers.
    window->deleteLater();
    if (m_mainWindows.isEmpty() && thread()->loopLevel() > 0) // not while a script runs
        quit();
}

bool KxApplication::addMainWindowNotify(IKMainWindow *window, zavNotify *)
{
    addMainWindow(createMainWindow(nullptr, window));
    return true;
}

bool KxApplication::removeMainWindowNotify(IKMainWindow *core, zavNotify *)
{
    for (KMainWindow *window : getMainWindows()) {
        auto *own = qobject_cast<KxMainWindow *>(window);
        if (own && own->coreMainWindow() == core)
            removeMainWindow(own);
    }
    return true;
}

QList<QWidget *> KxApplication::getModalStack() const
{
    QList<QWidget *> stack;
    for (QWidget *widget : topLevelWidgets()) {
        if (widget->isVisible() && widget->isModal())
            stack.append(widget);
    }
    // The one that takes input is the innermost.
    if (QWidget *active = activeModalWidget()) {
        // With A, B and C open and B active, the order becomes A, C, B.
        stack.removeAll(active);
        stack.append(active);
    }
    return stack;
}

void KxApplication::ForceIdle()
{
    KAppIdleService *idle = idleService();
    if (!idle)
        return;
    s_forced = true;
    idle->force();
    s_forced = false;
}

void KxApplication::onIdle(KIdleEvent *event)
{
    KxMainWindow *window = currentMainWindow();
    // The event keeps the done = true that force() gave it, so having nothing to refresh causes no
    // retry.
    if (!window || !window->isVisible())
        return;
    static const QPointer<ButtonRefresh> buttons = new ButtonRefresh(this);
    for (KMainWindow *each : getMainWindows()) {
        auto *behind = qobject_cast<KxMainWindow *>(each);
        if (!behind || behind == window || !behind->isVisible() || behind->isMinimized())
            continue;
        // force() leaves out the panes that are refreshed only in use when their window isn't the
        // current one; here they get their turn.
        glanceAt(behind, [behind] { idleService()->refreshPanes(behind); });
        buttons->add(behind);
    }
    buttons->add(window);
    buttons->run();
    glanceAt(window, [&] {
        // Two events, so that the answer of one receiver can't hide the other's. If either has
        // work left, force() asks again after 50 ms, and then ever later. A window without a view
        // counts as done.
        KIdleEvent forView;
        if (QWidget *view = window->currentView())
            sendEvent(view, &forView);
        KIdleEvent forApplication;
        sendEvent(this, &forApplication);
        event->done = forView.done && forApplication.done;
    });
}

bool KxApplication::event(QEvent *event)
{
    if (event->type() == QEvent::Type(QuitRequestEvent)) {
        if (m_core)
            m_core->TryToQuit();
        else
            quit();
        return true;
    }
    return KApplication::event(event);
}

/// Many keyboards lack the menu key, and the toolkit knows no other one for it.
static bool isMenuKeyMeant(const QObject *watched, const QEvent *event)
{
    // A key press reaches the window object before the widget with the focus, so it is caught once
    // and before any widget acts on it.
    if (!watched->isWindowType() || event->type() != QEvent::KeyPress)
        return false;
    const auto *key = static_cast<const QKeyEvent *>(event);
    return key->key() == Qt::Key_F10 && key->modifiers() == Qt::ShiftModifier;
}

/// A box that people reach by its letter answers before the next one is typed, which may be meant for the field it leads to.
/// The toolkit has it look pressed for a moment first.
static bool chooseAtOnce(QObject *watched, QEvent *event)
{
    auto *box = qobject_cast<QAbstractButton *>(watched);
    const bool isBox = qobject_cast<QCheckBox *>(box) || qobject_cast<QRadioButton *>(box);
    // An ambiguous letter belongs to several widgets and is left to the toolkit, which doesn't
    // click then.
    if (!isBox || event->type() != QEvent::Shortcut || static_cast<QShortcutEvent *>(event)->isAmbiguous())
        return false;
    if (box->focusPolicy() & Qt::ClickFocus)
        box->setFocus(Qt::ShortcutFocusReason);
    // What the click starts may delete the box, so nothing touches it afterwards.
    box->click();
    return true;
}

bool KxApplication::eventFilter(QObject *watched, QEvent *event)
{
    if (chooseAtOnce(watched, event))
        return true;
    if (isMenuKeyMeant(watched, event)) {
        const QPointer<QObject> alive(watched);
        // The key sent here comes past this filter too, but it isn't F10 and so starts no second
        // round. The context menu follows only if nobody accepted the key, and if its handler
        // hasn't deleted the receiver.
        QKeyEvent key(QEvent::KeyPress, Qt::Key_Menu, Qt::NoModifier);
        sendEvent(watched, &key);
        QContextMenuEvent menu(QContextMenuEvent::Keyboard, {}, {}, Qt::NoModifier);
        if (alive && !key.isAccepted())
            sendEvent(watched, &menu);
        return true;
    }
    auto *window = qobject_cast<KxMainWindow *>(watched);
    // The last window takes the program with it.
    if (window && event->type() == QEvent::Close && !m_core) {
        // During the close event the window still counts as visible, and it may yet refuse. Once
        // the loop runs again, isVisible() tells how it ended.
        QTimer::singleShot(0, this, [this] {
            const QList<KMainWindow *> windows = getMainWindows();
            if (std::none_of(windows.begin(), windows.end(), [](KMainWindow *other) { return other->isVisible(); }))
                quit();
        });
    }
    return KApplication::eventFilter(watched, event);
}
