/*
 * Hosts a web page in a widget and keeps it alive between the pop-ups that show it. The page
 * widget switches between a waiting widget, the page and a problem text, and queues calls to the
 * page until its script says that it is ready. A wrapper leaves a closing pop-up in time, unloads
 * the page after a wait and loads it again when it is next shown. The command hands out a free
 * wrapper before it makes another one. init has to come before load and reload, which use the
 * address and permit stored there.
 */
#include "vyn/ui/online/pages/web_widget.h"

#include "core/app/application/idle.h"
#include "core/app/popup/popup.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/style/skin.h"
#include "core/app/window/main_window.h"
#include "core/runtime/services.h"
#include "core/runtime/settings.h"
#include "vyn/application/services/account.h"

#include <QCoreApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QLabel>
#include <QScreen>
#include <QStackedLayout>
#include <QVBoxLayout>
#include <QWindow>

using zacctoutsdk::KAccountSdkProxy;

// ---- A page

KxBeautifyCommonWebWidget::KxBeautifyCommonWebWidget(QWidget *parent)
    : QWidget(parent)
    , m_page(KxWebViewContainer::create(this))
    , m_layout(new QStackedLayout(this))
    , m_problem(new QLabel(tr("Web pages can't be shown here.")))
{
    // The first widget of the stack is the one shown, so this text stays for good when there is no
    // page to put in front of it.
    m_problem->setAlignment(Qt::AlignCenter);
    m_layout->addWidget(m_problem);
    connect(KAppSkin::instance(), &KAppSkin::skinChanged, this, [this] { notifyScript(QStringLiteral("onSkinChanged")); });
    if (KAccountSdkProxy *account = KAccountSdkProxy::instance())
        connect(account, &KAccountSdkProxy::currentAccountChanged, this, &KxBeautifyCommonWebWidget::updateCookies);
}

void KxBeautifyCommonWebWidget::init(const QUrl &address, const NetworkPermit &permit, QWidget *waiting)
{
    // No layout will take the waiting widget here, so it has to be deleted by hand.
    if (!m_page) {
        delete waiting;
        return;
    }
    m_address = address;
    m_permit = permit;
    m_layout->addWidget(m_page->getWebView());
    m_layout->addWidget(waiting);
    m_layout->setCurrentWidget(waiting);
    // methods() is virtual and therefore asked here and not in the constructor, where the
    // overrides of derived classes wouldn't be called yet.
    m_page->setMethods(permit, methods());
    connect(m_page, &KxWebViewContainer::loadFinished, this, &KxBeautifyCommonWebWidget::onLoadedFinished);
    // The page has the keys, so the pop-up doesn't hear them.
    connect(m_page, &KxWebViewContainer::keyPressed, this, [this](int key) {
        if (key == Qt::Key_Escape)
            closePopup();
    }, Qt::QueuedConnection);
    // The cookies go in before the first request, so that it is already made as the signed-in
    // account.
    updateCookies();
    load();
}

void KxBeautifyCommonWebWidget::load()
{
    // Links may lead away.
    const QString own = QString::fromUtf8(QJsonDocument(QJsonArray { m_address.authority() }).toJson(QJsonDocument::Compact));
    // The JSON array quotes and escapes the authority. For host h with port 81 the script starts
    // with: if (["h:81"].includes(location.host)).
    m_page->setStartScript(QStringLiteral("if (%1.includes(location.host)) {%2}").arg(own, startScript()));
    m_page->loadURL(m_address, m_permit);
}

void KxBeautifyCommonWebWidget::onLoadedFinished(bool ok)
{
    // A result that comes after unload says nothing about m_address, so the stack stays as it is.
    if (m_isUnloaded)
        return;
    if (!ok)
        m_problem->setText(tr("The page can't be loaded."));
    m_layout->setCurrentWidget(ok ? m_page->getWebView() : m_problem);
}

void KxBeautifyCommonWebWidget::run(const QString &script)
{
    // Checked at each run, since a link may have led to an address outside the permit. The script
    // is then dropped and not tried again.
    if (m_page && m_permit.allows(m_page->address()))
        m_page->executeJavaScript(script);
}

void KxBeautifyCommonWebWidget::notifyScript(const QString &name, const QJsonValue &data)
{
    // As an array, since a value alone is no document.
    const QString json = QString::fromUtf8(QJsonDocument(QJsonArray { data }).toJson(QJsonDocument::Compact));
    // The name is looked up first, so a page without that function raises no error. The three dots
    // spread the array: 5 arrives as window.f(...[5]), and without data the function gets null.
    m_waiting.push_back(QStringLiteral("window.%1 && window.%1(...%2)").arg(name, json));
    if (m_isReady)
        onScriptReady();
}

void KxBeautifyCommonWebWidget::onScriptReady()
{
    m_isReady = true;
    // The queue is emptied before the first script runs, so a notifyScript called meanwhile can't
    // change the vector that this loop walks through.
    for (const QString &script : std::exchange(m_waiting, {}))
        run(script);
}

void KxBeautifyCommonWebWidget::updateCookies()
{
    const KAccountSdkProxy *account = KAccountSdkProxy::instance();
    if (m_page && account && account->isLoggedIn())
        m_page->setCookies(account->address(), account->cookies());
}

/// The screen that the page lies on, in its own pixels.
static QJsonValue screenResolution(const QWidget *page)
{
    // A widget without a native window has no handle, and the page then gets an empty object.
    const QWindow *window = page->window()->windowHandle();
    const QScreen *screen = window ? window->screen() : nullptr;
    if (!screen)
        return QJsonObject();
    constexpr double UsualDpi = 96;
    const QSize size = screen->availableSize();
    // The value named dpi is a scale: 144 dots per inch give 1.5.
    return QJsonObject { { "dpi", screen->logicalDotsPerInch() / UsualDpi }, { "width", size.width() }, { "height", size.height() } };
}

static QJsonValue askAddOn(const QJsonObject &call)
{
    QObject *store = KPluginManager::getInstance()->getPluginInstanceObject(QStringLiteral("qiv_liteTessalcoreImpl"));
    QVariant answer;
    if (store)
        QMetaObject::invokeMethod(store, "handleMethod", Q_RETURN_ARG(QVariant, answer), Q_ARG(QString, call["method"].toString()),
            Q_ARG(QVariantMap, call["arguments"].toObject().toVariantMap()));
    // Without the add-on, or when the call fails, answer stays invalid and the page receives null.
    return QJsonValue::fromVariant(answer);
}

QHash<QString, KxWebViewContainer::Method> KxBeautifyCommonWebWidget::methods()
{
    const auto initialed = [this](const QJsonObject &) {
        Q_EMIT webPageInitialed();
        return QJsonValue();
    };
    return {
        { "notifyWebPageInitialed", initialed },
        { "webLoadFinish", initialed },
        { "onScriptReady",
            [this](const QJsonObject &) {
                onScriptReady();
                return QJsonValue();
            } },
        { "getScreenResolution", [this](const QJsonObject &) { return screenResolution(this); } },
        { "", askAddOn },
    };
}

void KxBeautifyCommonWebWidget::unload()
{
    if (!m_page)
        return;
    // From here on notifications pile up in m_waiting, until the script of the reloaded page is
    // ready.
    m_isReady = false;
    m_isUnloaded = true;
    m_page->clear();
}

bool KxBeautifyCommonWebWidget::reload()
{
    // The mark is taken back before load, because onLoadedFinished ignores results while it is
    // set.
    if (!m_page || !std::exchange(m_isUnloaded, false))
        return false;
    load();
    return true;
}

void KxBeautifyCommonWebWidget::hideEvent(QHideEvent *event)
{
    QWidget::hideEvent(event);
    notifyScript(QStringLiteral("notifyHidden"));
}

void KxBeautifyCommonWebWidget::closePopup()
{
    KEvent close(ClosePopupEvent);
    QCoreApplication::sendEvent(window(), &close);
}

// ---- Between pop-ups

KxBeautifyCachedCommonWidget::KxBeautifyCachedCommonWidget(KxBeautifyCommonWebWidget *content)
    : m_content(content)
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(content);
    m_unload.setSingleShot(true);
    // An interval of 0 means that no wait has been started yet, and hideEvent relies on that.
    m_unload.setInterval(0);
    connect(&m_unload, &QTimer::timeout, content, &KxBeautifyCommonWebWidget::unload);
}

void KxBeautifyCachedCommonWidget::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    // Stopping keeps the interval, from which hideEvent works out the next wait.
    m_unload.stop();
    if (auto *popup = qobject_cast<KPopupWidget *>(window())) {
        // The same pop-up may show this more than once, and a second connection would call the
        // slots twice.
        connect(popup, &KPopupWidget::aboutToDestory, this, &KxBeautifyCachedCommonWidget::onPopupHide, Qt::UniqueConnection);
        connect(popup, &KPopupWidget::updateContentWidgetSize, m_content, &KxBeautifyCommonWebWidget::onUpdateWidgetSize, Qt::UniqueConnection);
    }
    if (!m_content->reload())
        m_content->notifyScript(QStringLiteral("notifyDisplay"));
}

void KxBeautifyCachedCommonWidget::hideEvent(QHideEvent *event)
{
    QWidget::hideEvent(event);
    constexpr int Usual = 300000, Longest = 9600000; // milliseconds
    if (m_unload.isActive())
        return; // it only leaves its pop-up
    // The wait doubles each time: with the usual setting 300000, 600000, 1200000 and so on, until
    // it stays at 9600000 from the sixth time on.
    m_unload.start(m_unload.interval() ? std::min(2 * m_unload.interval(), Longest) : KPluginsSettings().value(QStringLiteral("webwidget/backRoundInterval"), Usual).toInt());
}

void KxBeautifyCachedCommonWidget::onPopupHide()
{
    // Without a parent the widget isn't deleted along with the pop-up, and isFree offers it to the
    // next one.
    setParent(nullptr);
}

KxBeautifyCachedCommonCommand::~KxBeautifyCachedCommonCommand()
{
    // A wrapper that still sits in a pop-up belongs to that parent and is left to it.
    for (const auto &cached : m_cache) {
        if (cached && cached->isFree())
            delete cached;
    }
}

QWidget *KxBeautifyCachedCommonCommand::createExtendedWidget(QWidget *parent)
{
    // Wrappers deleted with their parent have become null here. They have to go first, since the
    // search below calls isFree on each one.
    m_cache.erase(std::remove(m_cache.begin(), m_cache.end(), nullptr), m_cache.end());
    const auto free = std::find_if(m_cache.begin(), m_cache.end(), [](const auto &cached) { return cached->isFree(); });
    KxBeautifyCachedCommonWidget *widget = free == m_cache.end() ? nullptr : free->data();
    if (!widget) {
        KxBeautifyCommonWebWidget *content = createContentWidget();
        if (!content)
            return nullptr;
        widget = new KxBeautifyCachedCommonWidget(content);
        m_cache.push_back(widget);
    }
    widget->setParent(parent);
    return widget;
}

void KxBeautifyCachedCommonCommand::onTriggered()
{
    // From a menu there is nothing left beside which it could open.
    if (KxMainWindow *window = mainWindow())
        openCommandPopup(this, window->headerBar(), [] { });
}
