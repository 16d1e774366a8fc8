#include "core/app/application/application.h"

#include "core/app/application/finger.h"
#include "core/app/application/idle.h"
#include "core/app/application/number_clicks.h"
#include "core/app/application/number_typing.h"
#include "core/app/application/second_click.h"
#include "core/app/application/splash.h"
#include "core/app/application/window_texts.h"
#include "core/app/popup/show_menu.h"
#include "core/app/popup/tool_tip.h"
#include "core/app/speech/speech.h"
#include "core/app/style/chosen_mode.h"
#include "core/app/style/icon_loader.h"
#include "core/app/style/style.h"
#include "core/app/view/keys.h"
#include "core/app/window/keys.h"
#include "core/app/window/main_window.h"
#include "core/layer/application.h"
#include "core/runtime/text_table.h"
#include "core/runtime/typing.h"

#include <QAbstractSpinBox>
#include <QComboBox>
#include <QFontDatabase>
#include <QFontInfo>
#include <QHelpEvent>
#include <QScrollArea>
#include <QScrollBar>
#include <QSlider>

#include <clocale>
#include <cstring>

#include <private/qguiapplication_p.h>
#include <qpa/qwindowsysteminterface.h>

namespace {

/// What must be set before Qt's application object exists.
int &prepared(int &argc)
{
    // All sizes follow the screen's resolution in the style; Qt's own scaling would scale them twice.
    QCoreApplication::setAttribute(Qt::AA_DisableHighDpiScaling);
    // Whoever scales all programs by QT_SCALE_FACTOR gets sharp icons nevertheless.
    QCoreApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    KIconLoader::setFallbackTheme();
    return argc;
}

}

void KThreadTiming::setState(int state)
{
    if (m_states.contains(state))
        return;
    m_states.append(state);
    Q_EMIT stateReached(state);
    if (state == Settled)
        Q_EMIT threadTiming();
}

void KThreadTiming::registerStatesChangedImpl(int state, QObject *context, const std::function<void()> &callback)
{
    if (m_states.contains(state)) {
        callback();
        return;
    }
    auto *link = new QMetaObject::Connection;
    *link = connect(this, &KThreadTiming::stateReached, context, [=](int reached) {
        if (reached != state)
            return;
        const auto call = callback;
        disconnect(*link);
        delete link;
        call();
    });
}

KCoreApplication::KCoreApplication(int &argc, char **argv, const QString &programKey, const QString &suiteKey)
    : QApplication(prepared(argc), argv)
    , m_program(programKey)
    , m_suite(suiteKey)
{
    setApplicationName(programKey);
    std::setlocale(LC_NUMERIC, "C"); // some libraries would look for commas in the numbers of PDFs
}

KCoreApplication::~KCoreApplication() = default;

bool KApplication::s_forced = false;

/// The toolkit doesn't notice which window the desktop brings beside open menus and cards, and would take another one for the
/// active one from then on.
static void followDesktop(const QWindow *brought)
{
    const QPointer<QWidget> popup(QApplication::activePopupWidget());
    if (!popup || !brought || brought->type() == Qt::Popup)
        return;
    const QWidgetList all = QApplication::topLevelWidgets();
    const auto widget = std::find_if(all.begin(), all.end(), [brought](const QWidget *each) { return each->windowHandle() == brought; });
    if (widget == all.end() || (*widget)->isActiveWindow())
        return;
    const QPointer<QWidget> active(*widget);
    const auto isIts = [&active](const QWidget *each) {
        while (each && each != active)
            each = each->parentWidget();
        return bool(each);
    };
    // After a question, its window comes back when what follows may stand there already.
    const bool stays = isIts(popup);
    if (!stays)
        closePopups();
    if (active)
        QApplication::setActiveWindow(active);
    if (stays && popup && popup->focusWidget())
        popup->focusWidget()->setFocus(Qt::PopupFocusReason);
}

KApplication::KApplication(int &argc, char **argv, const QString &programKey, const QString &suiteKey)
    : KCoreApplication(argc, argv, programKey, suiteKey)
    , m_idle(new KAppIdleService(this))
    , m_tips(std::make_unique<KTips>())
{
    // Those of some desktops show no slides, tell "JPG" from "jpg", and have no room for what we ask besides.
    setAttribute(Qt::AA_DontUseNativeDialogs);
    TextTable *texts = createWindowTexts(this);
    if (!texts->isEmpty())
        installTranslator(texts);
    KAppSkin *skin = KAppSkin::instance();
    if (qEnvironmentVariableIsSet("QIV_UI_SCALE")) {
        QFont font = QApplication::font();
        font.setPixelSize(qRound(font.pointSizeF() * 96 / 72 * KQIVStyle::dpi()));
        setFont(font);
    }
    // Desktops only describe theirs, as "Sans" or "monospace". A stranger's presentation may bring one that the system likes better, and people read
    // his macros before they let them run.
    for (const QFont &font : { QApplication::font(), QFontDatabase::systemFont(QFontDatabase::FixedFont) })
        QFont::insertSubstitution(font.family(), QFontInfo(font).family());
    restoreSkinMode();
    setStyle(new KQIVStyle);
    KIconLoader::instance()->setDark(skin->isDarkSkin());
    connect(skin, &KAppSkin::skinChanged, this, &KApplication::applySkin);
    connect(this, &QGuiApplication::focusWindowChanged, this, followDesktop);
    setQuitOnLastWindowClosed(false);
    speech::start();
}

KApplication::~KApplication()
{
    delete m_splash;
}

void KApplication::applySkin()
{
    setPalette(KAppSkin::instance()->palette());
    for (QWidget *widget : allWidgets())
        widget->update();
    m_idle->markDirty();
}

QIcon KApplication::loadIcon(const QString &name)
{
    return KIconLoader::instance()->load(name);
}

KAppIdleService *KApplication::idleService()
{
    const KApplication *application = instance();
    return application ? application->m_idle : nullptr;
}

IKAppIdleSvr *KApplication::idleSvr()
{
    return idleService();
}

KTips *KApplication::tips()
{
    static KTips alone;
    const KApplication *application = instance();
    return application ? application->m_tips.get() : &alone;
}

KxMainWindow *KApplication::currentMainWindow()
{
    IKApplication *core = KxApplication::coreApplication();
    const IKMainWindow *front = core ? core->activeMainWindow() : nullptr;
    KxMainWindow *first = nullptr;
    for (KMainWindow *window : instance() ? instance()->getMainWindows() : QList<KMainWindow *>()) {
        auto *own = qobject_cast<KxMainWindow *>(window);
        if (own && own->coreMainWindow() == front)
            return own;
        first = first ? first : own;
    }
    return first;
}

QList<KMainWindow *> KApplication::getMainWindows() const
{
    QList<KMainWindow *> windows;
    for (const QPointer<KMainWindow> &window : m_mainWindows) {
        if (window)
            windows.append(window);
    }
    return windows;
}

void KApplication::setSplashScreen(KSplashScreen *splash)
{
    delete m_splash;
    m_splash = splash;
}

void KApplication::closeSplashScreen()
{
    if (!m_splash)
        return;
    m_splash->close();
    m_splash->deleteLater();
    m_splash = nullptr;
}

void KApplication::cleanUpMainWindow()
{
    closeSplashScreen();
    const QList<KMainWindow *> windows = getMainWindows();
    m_mainWindows.clear();
    qDeleteAll(windows);
}

int KApplication::exec()
{
    return QApplication::exec();
}

bool KApplication::forwardPointerEvent(QObject *receiver, QEvent *event)
{
    const auto *widget = qobject_cast<QWidget *>(receiver);
    if (!widget)
        return false;
    m_forwarding = true;
    KForwardedPointerEvent forwarded(event, receiver);
    const QPointer<QWidget> parent = widget->isWindow() ? nullptr : widget->parentWidget();
    if (parent)
        sendEvent(parent, &forwarded);
    m_forwarding = false;
    return true;
}

/// Who scrolls must not change the fields that pass below the mouse: where a long form can scroll, it does, and elsewhere boxes take
/// the wheel only from who works in them. Null for nobody.
static QWidget *takerOfWheel(QWidget *below)
{
    const QWidget *field = nullptr;
    bool isBox = false;
    for (QWidget *widget = below; widget && !widget->isWindow(); widget = widget->parentWidget()) {
        const bool isBoxHere = qobject_cast<QComboBox *>(widget) || qobject_cast<QAbstractSpinBox *>(widget);
        if (isBoxHere || qobject_cast<QSlider *>(widget))
            field = widget, isBox = isBoxHere;
        const auto *area = qobject_cast<QScrollArea *>(widget);
        if (area && area->verticalScrollBar()->maximum() > 0)
            return field ? area->viewport() : below;
    }
    const QWidget *keys = QApplication::focusWidget();
    return !isBox || field == keys || field->isAncestorOf(keys) ? below : nullptr;
}

/// What people type next is for the window they came from. Some desktops prefer the one used last, such as a slide show.
static void giveKeysBack(const QWidget *closed)
{
    // The toolkit leaves them in a closed pop-up where the field that had them before is gone, too.
    const QWidget *field = closed && closed->windowType() == Qt::Popup ? QApplication::focusWidget() : nullptr;
    auto *main = qobject_cast<KxMainWindow *>(field && field->window() == closed ? QApplication::activeWindow() : nullptr);
    if (main)
        returnKeys(main);
    QWidget *below = closed && closed->windowType() == Qt::Dialog && closed->parentWidget() ? closed->parentWidget()->window() : nullptr;
    if (below && below->isVisible() && closed->windowHandle() && QGuiApplication::focusWindow() == closed->windowHandle())
        below->activateWindow();
}

/// Where a window goes away under a held button and nothing of ours lies below, the release goes to others: the button
/// would count as held until the next click, and whoever waits for the end of a drag would wait for that.
static void noteLostRelease(const QWidget *widget, const QEvent &event)
{
    static QPointer<const QWidget> pressed;
    if (event.type() != QEvent::Hide)
        pressed = widget->window();
    else if (widget == pressed && QGuiApplication::mouseButtons() != Qt::NoButton && !QGuiApplication::topLevelAt(QCursor::pos()))
        QGuiApplicationPrivate::mouse_buttons = Qt::NoButton;
}

bool KApplication::notify(QObject *receiver, QEvent *event)
{
    if (event->type() == QEvent::KeyPress && static_cast<QKeyEvent *>(event)->modifiers() & (Qt::ControlModifier | Qt::AltModifier)) {
        const auto &typed = *static_cast<QKeyEvent *>(event);
        if (const int key = latinKey(typed)) {
            const bool isShortcut = focusWindow() && QWindowSystemInterface::handleShortcutEvent(focusWindow(), typed.timestamp(), key, typed.modifiers(), 0, 0, 0, {}, typed.isAutoRepeat());
            QKeyEvent known(QEvent::KeyPress, key, typed.modifiers(), {}, typed.isAutoRepeat());
            return isShortcut || notify(receiver, &known);
        }
    }
    auto *widget = receiver->isWidgetType() ? static_cast<QWidget *>(receiver) : nullptr;
    if (const auto usual = widget ? eventWithUsualDigits(widget, *event) : nullptr) {
        const bool isTaken = notify(receiver, usual.get());
        event->setAccepted(usual->isAccepted());
        return isTaken;
    }
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress)
        noteWorkingByKeys(event->type() == QEvent::KeyPress);
    static Finger finger;
    if ((widget || event->type() == QEvent::TouchCancel) && finger.takes(widget, event))
        return true;
    if (widget && (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick || event->type() == QEvent::Hide))
        noteLostRelease(widget, *event);
    static SecondClick secondClick;
    static NumberClicks numberClicks;
    if (widget && (secondClick.takes(widget, event) || numberClicks.takes(widget, event)))
        return true;
    if (widget && event->type() == QEvent::MouseButtonPress) {
        const QPointer<QObject> alive(receiver);
        const Qt::MouseButtons held = mouseButtons();
        endTypingBefore(widget);
        // People may have answered a message about what they typed: then this press is over, and no drag may begin.
        if (!alive || held & ~mouseButtons())
            return true;
    }
    switch (int(event->type())) {
    case QEvent::ShortcutOverride:
        if (widget && leavesToDocument(widget, static_cast<QKeyEvent *>(event))) {
            event->ignore();
            return notify(widget->parentWidget(), event);
        }
        break;
    case QEvent::MouseMove:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
        if (!m_forwarding && receiver->isWidgetType()) {
            const QPointer<QObject> alive(receiver);
            forwardPointerEvent(receiver, event);
            if (!alive)
                return true;
        }
        if (event->type() == QEvent::MouseButtonRelease)
            m_idle->markDirty();
        break;
    case QEvent::Wheel:
        m_idle->markDirty();
        if (QWidget *taker = widget ? takerOfWheel(widget) : nullptr; widget && taker != widget)
            return !taker || KCoreApplication::notify(taker, event);
        break;
    case QEvent::KeyPress:
    case QEvent::FocusIn:
    case QEvent::WindowActivate:
    case RunCommandEvent:
        m_idle->markDirty();
        break;
    case QEvent::Hide:
        giveKeysBack(widget);
        break;
    case QEvent::ToolTipChange:
        speech::nameByTip(receiver);
        break;
    case QEvent::Show:
        if (widget)
            speech::nameByTitle(widget);
        if (widget && widget->windowType() == Qt::Popup && qobject_cast<QComboBox *>(widget->parentWidget()))
            passPressesOn(widget, QRect(widget->parentWidget()->mapToGlobal({}), widget->parentWidget()->size()));
        break;
    case QEvent::ToolTip:
        if (receiver->isWidgetType() && KToolTip::showPlainTipOf(static_cast<QWidget *>(receiver), *static_cast<QHelpEvent *>(event)))
            return true;
        break;
    default:
        break;
    }
    const QWidget *popup = activePopupWidget();
    if (event->type() == QEvent::KeyPress && popup && widget && widget->window() == popup) {
        const bool isTaken = KCoreApplication::notify(receiver, event);
        if (!event->isAccepted())
            passShortcut(*static_cast<QKeyEvent *>(event));
        return isTaken;
    }
    const bool isPress = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
    if (!isPress || !popup || widget != popup)
        return KCoreApplication::notify(receiver, event);
    const std::function<void()> goOn = afterPressIn(widget, *static_cast<QMouseEvent *>(event));
    const bool isTaken = KCoreApplication::notify(receiver, event);
    goOn();
    return isTaken;
}
