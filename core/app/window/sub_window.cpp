/*
 * Shows documents in a QMdiArea with its own tab bar above them. KMdiArea puts each widget into a
 * frame and gives the frame a tab; KDocTabbarEx keeps its m_windows in the same order as the tabs.
 * A chosen tab activates its frame, and an activated frame selects its tab with signals blocked,
 * so the two don't call each other in circles. While m_arranged is false the current window is
 * kept maximized; while it is true, windows keep a tiled or cascaded layout that is scaled with
 * the area. KxSubWindow ties the content of a frame to its core window.
 */
#include "core/app/window/sub_window.h"

#include "core/app/application/application.h"
#include "core/app/command/command.h"
#include "core/app/popup/popup.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/base/notify_records.h"
#include "core/layer/application.h"
#include "core/runtime/typing.h"

#include <QApplication>
#include <QCloseEvent>
#include <QMimeData>
#include <QPainter>
#include <QRegularExpression>

#include <utility>

void KxViews::addView(KxView *view)
{
    if (view && !m_views.contains(view))
        m_views.append(view);
}

KSubWindow::KSubWindow(QWidget *parent)
    : QWidget(parent)
{
}

QPixmap KSubWindow::getPreviewImg()
{
    return grab();
}

// The core window may be null, and then there are no views to listen to. C++ initialises bases in
// the order the class lists them, whatever the order here, so the class has to keep the window's
// listener before that of the views.
KxSubWindow::KxSubWindow(QWidget *parent, IKWindow *window)
    : KSubWindow(parent)
    , KxWindowBase(this)
    , KxWindowCoreNotify(window, this) // first, since the core finds the frame by it
    , KxViewsCoreNotify(window ? window->GetViews() : nullptr, this)
    , m_window(window)
{
}

KxSubWindow::~KxSubWindow() = default;

HRESULT KxSubWindow::QueryInterface(const GUID &id, void **out)
{
    return KxWindowBase::QueryInterface(id, out);
}

KxMainWindow *KxSubWindow::mainWindow() const
{
    return KxApplication::findRelativeMainWindowX(const_cast<KxSubWindow *>(this));
}

// Does nothing until the widget sits in a frame and a main window with a document area is found.
// It goes through bringToFront() so that the choice also holds when the main window is minimized.
void KxSubWindow::activate()
{
    const KxMainWindow *window = mainWindow();
    auto *frame = qobject_cast<QMdiSubWindow *>(parentWidget());
    if (window && window->getMdiArea() && frame)
        window->getMdiArea()->bringToFront(frame);
}

bool KxSubWindow::getActivated() const
{
    const KxMainWindow *window = mainWindow();
    return window && window->currentSubWindow() == this;
}

bool KxSubWindow::destroyNotify(zavNotify *notify)
{
    // Other senders are ignored; for its own window the pointer is cleared, since the core object
    // is about to go.
    if (notify->sender == m_window)
        m_window = nullptr;
    return true;
}

KMdiSubWindow::KMdiSubWindow(QWidget *parent, Qt::WindowFlags flags)
    : QMdiSubWindow(parent, flags)
{
    // Its own menu would claim the keys that close a document.
    setSystemMenu(nullptr);
}

// The content is asked first, and a refusal leaves the frame open. After consent, a frame made by
// addSubWindowInternal() deletes itself and its content, because it has WA_DeleteOnClose.
void KMdiSubWindow::closeEvent(QCloseEvent *event)
{
    auto *content = qobject_cast<KSubWindow *>(widget());
    if (content && !content->queryClose()) {
        event->ignore();
        return;
    }
    QMdiSubWindow::closeEvent(event);
}

KDocTabbarEx::KDocTabbarEx(KMdiArea *area)
    : QTabBar(area)
    , m_area(area)
{
    setObjectName(QStringLiteral("documentTabs"));
    setExpanding(false);
    setMovable(true);
    setDrawBase(false);
    setElideMode(Qt::ElideRight);
    setUsesScrollButtons(true);
    setMouseTracking(true);
    setFocusPolicy(Qt::NoFocus);
    // Slides and shapes are carried to other documents.
    setAcceptDrops(true);
    setChangeCurrentOnDrag(true);
    connect(this, &QTabBar::currentChanged, this, [this](int index) {
        endTyping(); // what stands in a field is meant for the document that people leave
        if (QMdiSubWindow *window = subWindowAt(index))
            m_area->setActiveSubWindow(window);
    });
    connect(this, &QTabBar::tabMoved, this, [this](int from, int to) { m_windows.move(from, to); });
    connect(area, &QMdiArea::subWindowActivated, this, [this](QMdiSubWindow *window) {
        // Without the blocker, setCurrentIndex() would emit currentChanged, which ends typing and
        // activates the window once more.
        const QSignalBlocker quiet(this);
        if (const int index = findSubWindow(window); index >= 0)
            setCurrentIndex(index);
        update();
    });
}

bool KDocTabbarEx::event(QEvent *event)
{
    // The window opens files.
    if (event->type() != QEvent::DragEnter || !static_cast<QDragEnterEvent *>(event)->mimeData()->hasUrls())
        return QTabBar::event(event);
    // Qt offers an ignored drag to the parent widget, which is how files get past the tabs.
    event->ignore();
    return true;
}

int KDocTabbarEx::findSubWindow(QMdiSubWindow *window) const
{
    return window ? m_windows.indexOf(window) : -1;
}

QMdiSubWindow *KDocTabbarEx::subWindowAt(int index) const
{
    // Gives null for an index out of range, such as the -1 that QTabBar reports when its last tab
    // has gone.
    return m_windows.value(index);
}

void KDocTabbarEx::addSubWindow(QMdiSubWindow *window)
{
    if (findSubWindow(window) >= 0)
        return;
    // Before addTab(), since the first tab emits currentChanged at once and its index is looked up
    // in this list.
    m_windows.append(window);
    const auto title = [window] {
        // "[*]" is Qt's placeholder for the mark of changes. A changed "Report.docx[*]" is shown
        // as "Report.docx •".
        return window->windowTitle().remove(QLatin1String("[*]"))
            + (window->isWindowModified() ? QStringLiteral(" •") : QString());
    };
    addTab(window->windowIcon(), title());
    const auto sync = [this, window, title] {
        // Looked up on each call, because tabs can be dragged to another place or removed after
        // the connection was made.
        const int index = findSubWindow(window);
        if (index < 0)
            return;
        setTabText(index, title());
        setTabToolTip(index, title());
        setTabIcon(index, window->windowIcon());
        m_area->resizeMdiArea();
    };
    connect(window, &QWidget::windowTitleChanged, this, sync);
    connect(window, &QWidget::windowIconChanged, this, sync);
    connect(window, &QObject::destroyed, this, &KDocTabbarEx::removeSubWindow);
}

void KDocTabbarEx::removeSubWindow(QObject *window)
{
    // Runs backwards so that a removal doesn't shift entries still to be visited. Null entries are
    // removed together with the given window.
    for (int i = m_windows.size() - 1; i >= 0; --i) {
        if (m_windows.at(i) && m_windows.at(i) != window)
            continue;
        // The list goes first: removeTab() may emit currentChanged with an index that already
        // counts without this tab.
        m_windows.removeAt(i);
        removeTab(i);
    }
}

QSize KDocTabbarEx::tabSizeHint(int index) const
{
    const int icon = tabIcon(index).isNull() ? 0 : px(20);
    // With room for the mark of changes: a click on the cross may bring it, and would miss a cross that moves away.
    const QString changed = QStringLiteral(" *"), name = tabText(index).remove(changed);
    // Of the 42, paintEvent() uses 10 before the icon or text and 24 at the right for the cross;
    // the 20 for an icon is the step by which it moves the text.
    return QSize(qBound(px(110), fontMetrics().horizontalAdvance(name + changed) + icon + px(42), px(240)), px(30));
}

/// Many tabs become narrow before the first ones leave the bar.
QSize KDocTabbarEx::minimumTabSizeHint(int index) const
{
    return tabSizeHint(index).boundedTo(QSize(px(72), px(30)));
}

/// A name that doesn't fit goes without its extension, before letters are left out.
static QString shortened(const QString &title, const QFontMetrics &font, int width)
{
    if (font.horizontalAdvance(title) <= width)
        return title;
    // Matches letters alone, and just before a space or the end: "Budget.xlsx •" becomes "Budget
    // •", while "song.mp3" stays whole. What is still too wide is then cut at the right.
    static const QRegularExpression extension(QStringLiteral("\\.[A-Za-z]{3,4}(?=$| )"));
    return font.elidedText(QString(title).remove(extension), Qt::ElideRight, width);
}

// Painting and hit testing share this rectangle. It begins 22 before the right edge and is 16
// wide, which leaves 6 beside it and 2 between it and the text, which ends at 24.
QRect KDocTabbarEx::closeRect(int index) const
{
    const QRect tab = tabRect(index);
    return QRect(tab.right() - px(22), tab.center().y() - px(8) + 1, px(16), px(16));
}

void KDocTabbarEx::paintEvent(QPaintEvent *)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    QPainter painter(this);
    const QPoint pointer = mapFromGlobal(QCursor::pos());
    for (int i = 0; i < count(); ++i) {
        const QRect tab = tabRect(i);
        const bool current = i == currentIndex(), over = underMouse() && tab.contains(pointer);
        // The shape reaches 4 below the tab, beyond the bar, so its lower edge is cut off.
        if (current)
            KDrawHelper::drawBackGroundPlus(
                &painter, QRectF(tab).adjusted(0, px(2), 0, px(4)), c.surface, c.line, KQIVStyle::dpiScaled(5), 3);
        else if (over)
            KDrawHelper::drawBackGroundPlus(
                &painter, tab.adjusted(1, px(3), -1, -px(2)), c.hover, QColor(), KQIVStyle::dpiScaled(4));
        int left = tab.left() + px(10);
        if (!tabIcon(i).isNull()) {
            tabIcon(i).paint(&painter, QRect(left, tab.center().y() - px(8) + 1, px(16), px(16)));
            left += px(20);
        }
        const bool closes = current || over;
        const QRect text(left, tab.top() + px(1), tab.right() - px(closes ? 24 : 6) - left, tab.height());
        painter.setPen(current ? c.text : c.secondary);
        painter.drawText(text, Qt::AlignVCenter | Qt::AlignLeft,
            shortened(tabText(i), fontMetrics(), text.width()));
        if (!closes)
            continue;
        const QRect close = closeRect(i);
        if (m_overClose == i)
            KDrawHelper::drawBackGroundPlus(
                &painter, close, m_pressedClose == i ? c.pressed : c.checked, QColor(), KQIVStyle::dpiScaled(3));
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(c.secondary, KQIVStyle::dpiScaled(1.2), Qt::SolidLine, Qt::RoundCap));
        const QRectF cross = QRectF(close).adjusted(px(5), px(5), -px(5), -px(5));
        painter.drawLine(cross.topLeft(), cross.bottomRight());
        painter.drawLine(cross.topRight(), cross.bottomLeft());
        painter.setRenderHint(QPainter::Antialiasing, false);
    }
}

// A press on the cross, or with the middle button anywhere on a tab, is kept from QTabBar, so it
// neither selects the tab nor starts a drag. The closing itself waits for the release.
void KDocTabbarEx::mousePressEvent(QMouseEvent *event)
{
    const int index = tabAt(event->pos());
    m_pressedClose = -1;
    if (index >= 0
        && (event->button() == Qt::MiddleButton
            || (event->button() == Qt::LeftButton && closeRect(index).contains(event->pos())))) {
        m_pressedClose = index;
        update();
        return;
    }
    // The window is kept and not its index, since QTabBar may move the tab while it is dragged.
    m_dragged = event->button() == Qt::LeftButton ? subWindowAt(index) : nullptr;
    QTabBar::mousePressEvent(event);
}

// The bar has a border as wide as its own height. With a height of 30, a pointer at y 59 still
// belongs to the bar, and one at y 60 is away.
bool KDocTabbarEx::isAway(const QPoint &position) const
{
    const int near = height();
    return !rect().adjusted(-near, -near, near, near).contains(position);
}

void KDocTabbarEx::mouseReleaseEvent(QMouseEvent *event)
{
    // Cleared before close(), which may remove the tab. Releasing over another tab or outside
    // calls the closing off.
    const int pressed = std::exchange(m_pressedClose, -1);
    if (pressed >= 0) {
        update();
        QMdiSubWindow *window = subWindowAt(pressed);
        if (window && tabAt(event->pos()) == pressed)
            window->close();
        return;
    }
    // QTabBar finishes its own move first, so that a receiver of dropped() finds the tabs at rest.
    QTabBar::mouseReleaseEvent(event);
    unsetCursor();
    if (QMdiSubWindow *window = std::exchange(m_dragged, nullptr); window && isAway(event->pos()))
        Q_EMIT dropped(window, event->globalPos());
}

void KDocTabbarEx::mouseMoveEvent(QMouseEvent *event)
{
    const int index = tabAt(event->pos());
    const int over = index >= 0 && closeRect(index).contains(event->pos()) ? index : -1;
    m_overClose = over;
    update();
    if (m_dragged)
        setCursor(isAway(event->pos()) ? Qt::DragMoveCursor : Qt::ArrowCursor);
    QTabBar::mouseMoveEvent(event);
}

void KDocTabbarEx::leaveEvent(QEvent *event)
{
    m_overClose = -1;
    update();
    QTabBar::leaveEvent(event);
}

// The tab under the pointer becomes current before the menu opens, so commands that go by the
// current document mean the one that was clicked.
void KDocTabbarEx::contextMenuEvent(QContextMenuEvent *event)
{
    if (tabAt(event->pos()) >= 0)
        setCurrentIndex(tabAt(event->pos()));
    if (KxMainWindow *window = KxApplication::findRelativeMainWindowX(this))
        window->popupCommandBar(QStringLiteral("TabMenu Popup Menu"), event->globalPos());
}

/// Also of a card or menu that a pane in it has opened.
static const QMdiSubWindow *frameOf(const QWidget *widget)
{
    // parentWidget() also leads from a popup, a window of its own, to the widget that owns it. The
    // result is null when no frame is on the way.
    while (widget && !qobject_cast<const QMdiSubWindow *>(widget))
        widget = widget->parentWidget();
    return static_cast<const QMdiSubWindow *>(widget);
}

KMdiArea::KMdiArea(QWidget *parent)
    : QMdiArea(parent)
    , m_bar(new QWidget(this))
    , m_tabs(new KDocTabbarEx(this))
{
    m_tabs->setParent(m_bar);
    setFrameShape(NoFrame);
    setOption(DontMaximizeSubWindowOnActivation, false);
    connect(this, &QMdiArea::subWindowActivated, this, [this](const QMdiSubWindow *window) {
        // A window that the user made large again ends an arrangement.
        m_arranged = m_arranged && !(window && window->isMaximized());
        // A program may have brought it: what is open over the one that people leave would go on taking their keys.
        QWidget *popup = window ? QApplication::activePopupWidget() : nullptr;
        if (const QMdiSubWindow *left = frameOf(popup); left && left != window)
            popup->close();
        // Needs m_arranged as just settled above, since it maximizes the window unless an
        // arrangement holds.
        fillWithCurrent();
        placeTabs();
        Q_EMIT curSubWindowChange();
        Q_EMIT statusChanged(this);
    });
}

// Each deleted frame runs the handlers that place the tabs and fill the area. Left to the base
// destructor, they would run when the members of this class are already gone.
KMdiArea::~KMdiArea()
{
    // While the area can still follow its windows.
    qDeleteAll(subWindowList());
}

void KMdiArea::init()
{
    setBackground(Qt::NoBrush);
    placeTabs();
}

// QMdiArea's method of this name isn't virtual, so a call through a QMdiArea pointer would add a
// window without a tab.
QMdiSubWindow *KMdiArea::addSubWindow(QWidget *widget, Qt::WindowFlags flags)
{
    QMdiSubWindow *frame = addSubWindowInternal(widget, flags);
    if (!frame)
        return nullptr;
    m_tabs->addSubWindow(frame);
    // Slots run in the order they were connected. The tab bar connected its own in the call above,
    // so the tab is gone before placeTabs() measures the bar.
    connect(frame, &QObject::destroyed, this, [this] {
        fillWithCurrent();
        placeTabs();
        Q_EMIT statusChanged(this);
    });
    // The tab has to exist by now, because showing the frame may activate it and the handler then
    // looks for its tab.
    frame->showMaximized();
    placeTabs();
    Q_EMIT statusChanged(this);
    return frame;
}

QMdiSubWindow *KMdiArea::addSubWindowInternal(QWidget *widget, Qt::WindowFlags flags)
{
    if (!widget) {
        qWarning("QMdiArea::addSubWindow: null pointer to widget");
        return nullptr;
    }
    // A widget that is already a frame is used as it is: it gets no WA_DeleteOnClose here, and
    // asks its content before closing only if it is a KMdiSubWindow.
    auto *frame = qobject_cast<QMdiSubWindow *>(widget);
    if (!frame) {
        frame = new KMdiSubWindow(viewport(), flags);
        frame->setAttribute(Qt::WA_DeleteOnClose);
        frame->setWidget(widget);
    }
    return QMdiArea::addSubWindow(frame, flags);
}

void KMdiArea::setDocTabbarVisible(bool visible)
{
    m_tabsVisible = visible;
    placeTabs();
}

// The command must not be null. The former button is deleted, so the area holds one at most.
void KMdiArea::setNewButton(KCommand *command)
{
    delete m_new;
    m_new = command->requestWidget(m_bar, KCommand::PocketWidget);
    placeTabs();
}

// The viewport's top margin makes the room for the bar, which stays without tabs as long as there
// is a button. In a width of 800, with px() at 1:1 and a button of 24, the tabs get at most 800 -
// 12 - 26 = 762; the button then begins at 770 and ends at 794, which leaves the margin of 6.
void KMdiArea::placeTabs()
{
    const bool shown = m_tabsVisible && (m_tabs->count() || m_new);
    const int height = shown ? px(30) : 0;
    setViewportMargins(0, height, 0, 0);
    m_bar->setGeometry(0, 0, width(), height);
    m_bar->setVisible(shown);
    const int margin = px(6), button = m_new ? qMax(px(24), m_new->sizeHint().width()) + px(2) : 0;
    const int tabs = qMin(m_tabs->sizeHint().width(), width() - 2 * margin - button);
    m_tabs->setGeometry(margin, 0, tabs, height);
    if (m_new)
        m_new->setGeometry(margin + tabs + px(2), (height - px(24)) / 2, button - px(2), px(24));
}

// For a minimized window the frame is remembered and set again by event() on activation. An active
// window needs no reminder and drops an old one; a window that is neither keeps what was
// remembered.
void KMdiArea::bringToFront(QMdiSubWindow *frame)
{
    // On its way up it asks for its old one, before it has the keys.
    if (window()->isMinimized())
        m_next = frame;
    else if (window()->isActiveWindow())
        m_next = nullptr;
    setActiveSubWindow(frame);
}

bool KMdiArea::event(QEvent *event)
{
    // The base goes first, since it brings back its own last window; the remembered one then
    // replaces it, once.
    const bool isHandled = QMdiArea::event(event);
    if (event->type() == QEvent::WindowActivate && m_next)
        setActiveSubWindow(std::exchange(m_next, nullptr));
    return isHandled;
}

bool KMdiArea::eventFilter(QObject *object, QEvent *event)
{
    // Ctrl+Tab goes to another document, unless it is typed into a text.
    if (event->type() == QEvent::KeyPress && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Tab && QApplication::focusWidget()) {
        QKeyEvent question(QEvent::ShortcutOverride, Qt::Key_Tab, static_cast<QKeyEvent *>(event)->modifiers());
        // Key events are created accepted, so without this every widget would seem to want the
        // key.
        question.ignore();
        QApplication::sendEvent(QApplication::focusWidget(), &question);
        // The focused widget wants the key for itself. Calling the filter of QAbstractScrollArea
        // passes over the one in QMdiArea that would switch windows.
        if (question.isAccepted())
            return QAbstractScrollArea::eventFilter(object, event);
    }
    return QMdiArea::eventFilter(object, event);
}

void KMdiArea::resizeEvent(QResizeEvent *event)
{
    QMdiArea::resizeEvent(event);
    // Sets the viewport margins, so it must come before fitArrangement() reads the viewport's
    // size.
    placeTabs();
    fitArrangement();
}

/// Windows beside each other share what room there is.
void KMdiArea::fitArrangement()
{
    // Stored before any return, so a layout made later is scaled from the size it was made in.
    const QSize from = std::exchange(m_arrangedIn, viewport()->size());
    if (!m_arranged || from.isEmpty() || m_arrangedIn.isEmpty() || from == m_arrangedIn)
        return;
    // Edges are scaled and sizes taken from their difference, so neighbours still meet. Two halves
    // of 1000 in a new width of 701 share the edge 500, which becomes 351; they get widths of 351
    // and 350.
    const auto across = [&](int x) { return qRound(double(x) * m_arrangedIn.width() / from.width()); };
    const auto down = [&](int y) { return qRound(double(y) * m_arrangedIn.height() / from.height()); };
    for (QMdiSubWindow *window : subWindowList()) {
        const QRect now = window->geometry();
        const QPoint corner(across(now.x()), down(now.y()));
        if (!(window->windowState() & (Qt::WindowMaximized | Qt::WindowMinimized)))
            window->setGeometry(QRect(corner, QSize(across(now.x() + now.width()) - corner.x(), down(now.y() + now.height()) - corner.y())));
    }
}

void KMdiArea::paintEvent(QPaintEvent *)
{
    QPainter(viewport()).fillRect(viewport()->rect(), KAppSkin::instance()->colors().window);
}

/// The toolkit makes the others small when a large window closes that is not in front.
void KMdiArea::fillWithCurrent()
{
    QMdiSubWindow *window = currentSubWindow();
    if (!m_arranged && window && window->isVisible() && !window->isMaximized())
        window->showMaximized();
}

/// The toolkit takes a window that gets another state for one that people turn to, while no program has the keys.
static void keepInFront(QMdiArea *area, QMdiSubWindow *front)
{
    if (front && area->currentSubWindow() != front)
        area->setActiveSubWindow(front);
}

void KMdiArea::vertTileSubWindows(bool sideBySide)
{
    // Set before showNormal(), which can activate windows: fillWithCurrent() would maximize them
    // again otherwise.
    m_arranged = true;
    QMdiSubWindow *const front = currentSubWindow();
    const QList<QMdiSubWindow *> windows = subWindowList();
    for (int i = 0; i < windows.size(); ++i) {
        if (auto *own = qobject_cast<KMdiSubWindow *>(windows.at(i)))
            own->beforeMdiRearrange(sideBySide);
        windows.at(i)->showNormal();
        const QSize area = viewport()->size();
        const int count = windows.size();
        // Multiplying before dividing keeps rounding from adding up: three windows in 1000 begin
        // at 0, 333 and 666, each 333 wide.
        windows.at(i)->setGeometry(sideBySide
                ? QRect(i * area.width() / count, 0, area.width() / count, area.height())
                : QRect(0, i * area.height() / count, area.width(), area.height() / count));
    }
    keepInFront(this, front);
}

void KMdiArea::cascadeSubWindows(bool)
{
    m_arranged = true;
    QMdiSubWindow *const front = currentSubWindow();
    // From the lowest to the topmost, so each window lies lower and further right than the one it
    // covers, until the steps start over.
    const QList<QMdiSubWindow *> windows = subWindowList(StackingOrder);
    // Each title stays in sight, and there is room to work in.
    constexpr int Most = 8;
    // Three windows in 1000 by 700 take two steps of 28 and get 944 by 644, so the last one ends
    // at the corner. From the ninth on, positions start again at the top left. A small area still
    // gives each window half its size; with no windows the loop does nothing.
    const int step = px(28), steps = qMin(windows.size(), Most) - 1;
    const QSize size = (viewport()->size() - QSize(step, step) * steps).expandedTo(viewport()->size() / 2);
    for (int i = 0; i < windows.size(); ++i) {
        windows.at(i)->showNormal();
        windows.at(i)->setGeometry(QRect(QPoint(step, step) * (i % Most), size));
    }
    keepInFront(this, front);
}

void KMdiArea::resizeMdiArea()
{
    placeTabs();
}
