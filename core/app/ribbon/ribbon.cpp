/*
 * Runs the header of a main window: a row with the file button, quick access, tabs and corner,
 * above a card that holds the pages. Tabs live in m_all in the order of the description, and
 * m_order maps an index of the bar to one of them, so the bar and m_order have to change together.
 * Changes of the commands lead to syncTabs, which updates the bar and picks the current tab;
 * showPage then builds its page if needed. The status of the bar decides whether the card stands
 * in the column or waits to be lent to a pop-up by a click.
 */
#include "core/app/ribbon/ribbon.h"

#include "core/app/command/commands.h"
#include "core/app/command/command_widgets.h"
#include "core/app/command/tab_command.h"
#include "core/app/popup/popup.h"
#include "core/app/ribbon/customization.h"
#include "core/app/ribbon/ribbon_group.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/keys.h"
#include "core/app/window/main_window.h"
#include "core/runtime/settings.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QPainter>
#include <QToolButton>
#include <QStackedWidget>
#include <QVBoxLayout>
#include <QWindow>

#include <utility>

namespace {

/// The sheet on which the pages lie.
class Card : public QWidget {
public:
    using QWidget::QWidget;

protected:
    void paintEvent(QPaintEvent *) override
    {
        const KSkinColors &c = KAppSkin::instance()->colors();
        QPainter painter(this);
        KDrawHelper::drawBackGroundPlus(&painter, rect(), c.surface, c.line, KQIVStyle::dpiScaled(6));
    }
};

}

KRbTabFileButton::KRbTabFileButton(QWidget *parent)
    : KToolButton(parent)
{
    setObjectName(QStringLiteral("fileButton"));
    setButtonStyle(ShowText);
}

bool KRbTabFileButton::isAllowClassicMenu() const
{
    // Read from the settings at each call and not kept in the button, so a change made through
    // another window's button counts from the next question on.
    return _zav_RegQueryValueI(RootCommon, u"Application Settings", u"AllowClassicMenu", 0);
}

void KRbTabFileButton::setAllowClassicMenu(bool on)
{
    _zav_RegSetValueI(RootCommon, u"Application Settings", u"AllowClassicMenu", on);
}

QSize KRbTabFileButton::sizeHint() const
{
    return QSize(fontMetrics().horizontalAdvance(text()) + px(28), rowPx(26));
}

void KRbTabFileButton::paintEvent(QPaintEvent *)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    QPainter painter(this);
    QColor fill = c.accent;
    if (isDown())
        fill = fill.darker(125);
    else if (underMouse())
        fill = fill.darker(110);
    KDrawHelper::drawBackGroundPlus(&painter, rect(), fill, QColor(), KQIVStyle::dpiScaled(4));
    KDrawHelpFunc::drawColorText(&painter, rect(), Qt::AlignCenter, text(), c.accentText);
    if (hasFocus())
        KDrawHelper::drawBorder(&painter, rect().adjusted(2, 2, -2, -2), c.accentText, KQIVStyle::dpiScaled(3));
}

KRbSubTabBar::KRbSubTabBar(QWidget *parent)
    : QTabBar(parent)
{
    setObjectName(QStringLiteral("ribbonTabs"));
    setAttribute(Qt::WA_Hover); // repaints what the pointer leaves
    setExpanding(false);
    setDrawBase(false);
    setUsesScrollButtons(true);
    setElideMode(Qt::ElideNone);
    setFocusPolicy(Qt::TabFocus);
    setMouseTracking(true);
}

void KRbSubTabBar::setStatus(int status, bool remember)
{
    // Storing comes before the comparison. A status that was set for the moment, with remember
    // off, can be made lasting later by the same value, though nothing changes on the screen and
    // no signal goes out.
    if (remember)
        _zav_RegSetValueI(RootCommon, u"Application Settings", u"RibbonStatus", status);
    if (status == m_status)
        return;
    m_status = status;
    Q_EMIT statusChanged(status);
    update();
}

void KRbSubTabBar::setTabAccent(int index, const QString &color)
{
    setTabData(index, color);
}

QSize KRbSubTabBar::tabSizeHint(int index) const
{
    // Tabs are measured in the heavier weight of the selected one, so that they keep their widths
    // and places when the selection moves.
    QFont bold = font();
    bold.setWeight(QFont::DemiBold);
    const QFontMetrics letters(bold);
    const auto wordsOf = [&](int tab) { return letters.horizontalAdvance(tabText(tab).remove(QLatin1Char('&'))); };
    int words = 0;
    for (int i = 0; i < count(); ++i)
        words += wordsOf(i);
    // Tabs stand closer before any of them hides.
    const int between = qBound(px(10), (width() - words) / qMax(1, count()), px(22));
    // Unscaled, 10 tabs with 640 of text in a bar of 800 get (800 - 640) / 10 = 16 each. In a bar
    // of 500 the share is negative, the lower bound of 10 holds, and the tabs no longer fit
    // without the scroll buttons.
    return QSize(wordsOf(index) + between, px(32));
}

void KRbSubTabBar::paintEvent(QPaintEvent *)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    QPainter painter(this);
    // The arrows to further tabs have no ground of their own.
    QRegion free(rect());
    for (const QToolButton *arrow : findChildren<QToolButton *>()) {
        if (arrow->isVisible())
            free -= arrow->geometry();
    }
    painter.setClipRegion(free);
    const QPoint pointer = mapFromGlobal(QCursor::pos());
    for (int i = 0; i < count(); ++i) {
        const QRect tab = tabRect(i);
        // A folded bar draws no tab as selected, though currentIndex still points at one.
        const bool selected = i == currentIndex() && m_status == Open;
        const QString name = tabData(i).toString();
        const QColor own = name.isEmpty() ? QColor() : KAppSkin::instance()->color(QStringLiteral("KRbTabWidget"), name);
        // Without a name, or where the theme has no valid colour for it, the general accent
        // serves. A tab with a colour of its own wears it in its text even when it isn't selected.
        const QColor accent = own.isValid() ? own : c.accent;
        if (!selected && underMouse() && tab.contains(pointer))
            KDrawHelper::drawBackGroundPlus(&painter, tab.adjusted(px(2), px(4), -px(2), -px(4)), c.hover, QColor(), KQIVStyle::dpiScaled(4));
        QFont font = this->font();
        font.setWeight(selected ? QFont::DemiBold : QFont::Normal);
        painter.setFont(font);
        painter.setPen(selected || own.isValid() ? accent : c.text);
        painter.drawText(tab, Qt::AlignCenter | Qt::TextHideMnemonic, tabText(i));
        if (selected) {
            const int inset = px(11), thick = px(3);
            KDrawHelper::drawBackGroundPlus(&painter, QRect(tab.left() + inset, tab.bottom() - thick - px(1), tab.width() - 2 * inset, thick), accent, QColor(), thick / 2.0);
        }
        if (hasFocus() && i == currentIndex())
            KDrawHelper::drawBorder(&painter, tab.adjusted(px(2), px(4), -px(2), -px(4)), accent, KQIVStyle::dpiScaled(4));
    }
}

void KRbSubTabBar::wheelEvent(QWheelEvent *event)
{
    // Over the tabs a turn changes the tab, as users expect; a folded ribbon stays as it is.
    if (m_status == Open)
        QTabBar::wheelEvent(event);
}

void KRbSubTabBar::keyPressEvent(QKeyEvent *event)
{
    const QWidget *ribbon = parentWidget();
    // The bar lies in the row and not directly in the ribbon, so the way up has to be walked.
    while (ribbon && !qobject_cast<const KRbTabWidget *>(ribbon))
        ribbon = ribbon->parentWidget();
    const QWidget *page = event->key() == Qt::Key_Down && ribbon ? static_cast<const KRbTabWidget *>(ribbon)->currentPage() : nullptr;
    // The first widget that Tab could reach gets the focus. While the ribbon is folded and no
    // pop-up is open, the card is hidden, isVisible is false for what lies on it, and the key goes
    // on to the base class.
    for (QWidget *button : page ? page->findChildren<QWidget *>() : QList<QWidget *>()) {
        if (button->isVisible() && button->isEnabled() && (button->focusPolicy() & Qt::TabFocus))
            return button->setFocus(Qt::TabFocusReason);
    }
    QTabBar::keyPressEvent(event);
}

KRbTabWidget::KRbTabWidget(QWidget *parent)
    : QWidget(parent)
    , m_file(nullptr)
    , m_quick(new QWidget(this))
    , m_corner(new QWidget(this))
    , m_row(new QWidget(this))
    , m_card(new Card(this))
    , m_tabs(nullptr)
    , m_pages(new QStackedWidget(m_card))
{
    setObjectName(QStringLiteral("ribbon"));
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(px(6), px(2), px(6), px(6));
    column->setSpacing(px(2));
    column->addWidget(m_row);
    column->addWidget(m_card);

    // These two wait for the body because m_row has to exist as their parent. The quick access bar
    // and the corner start as children of the ribbon and move into m_row when its layout takes
    // them.
    m_file = new KRbTabFileButton(m_row);
    m_tabs = new KRbSubTabBar(m_row);
    auto *row = new QHBoxLayout(m_row);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(px(6));
    row->addWidget(m_file, 0, Qt::AlignVCenter);
    row->addWidget(m_quick, 0, Qt::AlignVCenter);
    row->addWidget(m_tabs, 1);
    row->addWidget(m_corner, 0, Qt::AlignVCenter);
    for (QWidget *bar : { m_quick, m_corner }) {
        auto *layout = new QHBoxLayout(bar);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->setSpacing(px(1));
    }

    auto *card = new QVBoxLayout(m_card);
    card->setContentsMargins(1, 0, 1, 0);
    card->addWidget(m_pages);
    // Ignored across, so that the width of a page doesn't hold the window open; the page makes its
    // groups smaller instead.
    m_pages->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    m_card->setFixedHeight(KRbGroup::contentHeight() + KRbGroup::titleHeight() + px(9));

    connect(m_tabs, &QTabBar::currentChanged, this, [this](int index) {
        // While clear or syncTabs changes the bar, it reports current tabs that nobody picked, and
        // m_order may not match it at that moment.
        if (m_syncing)
            return;
        m_left = -1;
        m_isChosen = true;
        showPage(tabAt(index));
    });
    connect(m_tabs, &QTabBar::tabBarDoubleClicked, this, [this](int index) {
        const bool isFolded = m_tabs->status() == KRbSubTabBar::Folded; // it always comes back
        // The index is -1 beside the tabs. A folded ribbon unfolds in any case, an open one folds
        // only if the setting asks for it.
        if (index >= 0 && (isFolded || _zav_RegQueryValueI(RootCommon, u"Application Settings", u"HideRibbonWithTab", 0)))
            toggleFolded();
    });
    connect(m_tabs, &QTabBar::tabBarClicked, this, [this](int index) {
        // A click on the tab that is current already brings no currentChanged, yet it is a choice
        // too, so both members are set here as well.
        m_left = -1;
        m_isChosen = true;
        if (index >= 0 && m_tabs->status() == KRbSubTabBar::Folded) {
            // Set first, so that the card already shows the page of this tab when it moves into
            // the pop-up.
            m_tabs->setCurrentIndex(index);
            openOverDocument();
        }
    });
    connect(m_tabs, &KRbSubTabBar::statusChanged, this, &KRbTabWidget::applyStatus);
    // Comes after the connection, because a stored Folded has to reach applyStatus to hide the
    // card. Open equals the starting value of m_status, so it emits nothing and the card stays as
    // it was made.
    m_tabs->setStatus(_zav_RegQueryValueI(RootCommon, u"Application Settings", u"RibbonStatus", KRbSubTabBar::Open), false);
}

void KRbTabWidget::fillBar(QHBoxLayout *bar, const KAbstractListCommand *list, const QString &entrance)
{
    if (!list)
        return;
    for (const KAbstractListCommand::Entry &entry : list->entries()) {
        // An entry without a command, or a command that gives no widget, leaves nothing in the
        // bar.
        QWidget *widget = entry.command ? entry.command->requestWidget(bar->parentWidget(), KCommand::PocketWidget) : nullptr;
        if (!widget)
            continue;
        if (auto *button = qobject_cast<KToolButton *>(widget)) {
            button->setItemForm(KItemForm::Small);
            button->setEntrance(entrance);
        }
        bar->addWidget(widget);
    }
}

/// People may change what the header shows while it stands.
void KRbTabWidget::clear()
{
    for (const QWidget *bar : { m_quick, m_corner }) {
        // takeAt hands over the layout item only; the widget in it has to be deleted separately.
        while (QLayoutItem *item = bar->layout()->takeAt(0)) {
            delete item->widget();
            delete item;
        }
    }
    m_syncing = true;
    while (m_tabs->count())
        m_tabs->removeTab(0);
    m_syncing = false;
    for (const Tab &tab : qAsConst(m_all)) {
        // A command can be used again by the next setCommands. Without this it would be connected
        // once more each time, and one change would run syncTabs several times.
        if (tab.command)
            tab.command->disconnect(this);
        delete tab.page;
    }
    m_all.clear();
    m_order.clear();
    m_lastOrdinary = 0;
    m_left = -1;
}

void KRbTabWidget::setCommands(KCommands *commands)
{
    const KRbTabCommand *shown = tabCommand(m_tabs->currentIndex());
    // Copied before clear, since the bar has no tabs to ask afterwards.
    const QString before = shown ? shown->commandName() : QString();
    clear();
    fillBar(static_cast<QHBoxLayout *>(m_quick->layout()), commands->section(QStringLiteral("quickAccess")), QStringLiteral("qaToolbar"));
    fillBar(static_cast<QHBoxLayout *>(m_corner->layout()), commands->section(QStringLiteral("rightCorner")), QStringLiteral("tabButton"));
    if (KListCommand *file = commands->section(QStringLiteral("fileMenu"))) {
        m_file->setText(tr("File"));
        file->setText(m_file->text());
    }
    const KListCommand *ribbon = commands->section(QStringLiteral("ribbon"));
    for (int i = 0; ribbon && i < ribbon->count(); ++i) {
        auto *command = qobject_cast<KRbTabCommand *>(ribbon->subCommand(i));
        if (!command)
            continue;
        Tab tab;
        tab.command = command;
        const auto *context = qobject_cast<KxContextCategory *>(command);
        // A category can also be ordinary. It then serves as a tab to fall back on, like the
        // others, and gets no accent.
        tab.context = context && !context->isOrdinary();
        m_all.append(tab);
        connect(command, &KCommand::changed, this, &KRbTabWidget::syncTabs);
    }
    updateContextTabs();
    // updateContextTabs leads to syncTabs only if a command reported a change. This call puts in
    // the ordinary tabs in any case and finds nothing to add if the other has done it.
    syncTabs();
    // The first ordinary tab, whatever stands before it.
    for (int i = 0; i < m_order.size(); ++i) {
        if (!m_all.at(m_order.at(i)).context) {
            m_tabs->setCurrentIndex(i);
            // Called directly as well, because setCurrentIndex emits nothing if i is current
            // already. With m_order {0, 2} and tab 0 contextual, bar index 1 is chosen and tab 2
            // gives the page.
            showPage(m_order.at(i));
            break;
        }
    }
    if (!before.isEmpty())
        setCurrentTab(before);
}

void KRbTabWidget::contextMenuEvent(QContextMenuEvent *event)
{
    auto *main = qobject_cast<KMainWindow *>(window());
    QWidget *under = childAt(event->pos());
    // The pointer may be over a part inside a button, so the search goes up to the button or to
    // the ribbon itself. The file button and places without a button open the menu with no
    // command.
    while (under && under != this && !qobject_cast<KToolButton *>(under))
        under = under->parentWidget();
    if (!main || !main->commands())
        return;
    const auto *button = qobject_cast<KToolButton *>(under);
    RibbonCustomization::openMenu(main, button && button != m_file ? button->command() : nullptr, event->globalPos());
}

int KRbTabWidget::tabAt(int barIndex) const
{
    // An index outside the bar, such as the -1 of a bar without tabs, gives -1, and showPage and
    // tabCommand check for that.
    return m_order.value(barIndex, -1);
}

KRbTabCommand *KRbTabWidget::tabCommand(int barIndex) const
{
    const int tab = tabAt(barIndex);
    return tab < 0 ? nullptr : m_all.at(tab).command.data();
}

QWidget *KRbTabWidget::currentPage() const
{
    return m_pages->currentWidget();
}

void KRbTabWidget::setCurrentTab(const QString &commandName)
{
    // Looks through the shown tabs only; the name of a hidden one changes nothing.
    for (int i = 0; i < m_order.size(); ++i) {
        if (m_all.at(m_order.at(i)).command->commandName() == commandName)
            m_tabs->setCurrentIndex(i);
    }
}

// One pass brings the bar in line with m_all, then the current tab is chosen. In the pass, at
// counts the shown tabs before tab i and so is its index in the bar: with tabs 0, 1 and 4 shown,
// tab 2 goes in at 2 and m_order becomes {0, 1, 2, 4}.
void KRbTabWidget::syncTabs()
{
    if (m_updating) {
        m_outdated = true;
        return;
    }
    m_syncing = true;
    // Kept as an index into m_all, since those of the bar shift during the pass.
    const int current = tabAt(m_tabs->currentIndex());
    int raise = -1, at = 0, newest = -1;
    for (int i = 0; i < m_all.size(); ++i) {
        Tab &tab = m_all[i];
        const bool wanted = tab.command && tab.command->isVisible();
        auto *context = wanted ? qobject_cast<KxContextCategory *>(tab.command.data()) : nullptr;
        // Where several tabs ask to be raised, the last one in m_all wins.
        if (context && context->takeVisibleRaise())
            raise = i;
        if (wanted && !tab.shown) {
            m_tabs->insertTab(at, tab.command->getDrawText());
            m_order.insert(at, i);
            if (context) {
                const QString tag = context->getContextThemeTag();
                if (tab.context)
                    m_tabs->setTabAccent(at, tag.isEmpty() ? QStringLiteral("context") : tag);
                // What is about the words of an object stands beside the tab of the object.
                if (tab.context && !qobject_cast<KxTextToolContext *>(context))
                    newest = i;
            }
        } else if (!wanted && tab.shown) {
            m_tabs->removeTab(at);
            m_order.removeAt(at);
        } else if (wanted && m_tabs->tabText(at) != tab.command->getDrawText()) {
            m_tabs->setTabText(at, tab.command->getDrawText());
        }
        tab.shown = wanted;
        at += wanted;
    }
    // Whoever works with the tab of what is selected goes on with that of what is selected next, and finds it again after
    // a click beside everything. Else a tab that went away gives its place to the last ordinary one.
    const bool isChosen = m_isChosen && raise < 0;
    // Say contextual tab 5 is current and was chosen. If it goes and no other comes, left becomes
    // 5 and the last ordinary tab shows; once 5 is back, it is taken up again. If contextual tab 6
    // comes in the same pass, it takes over at once. A raised tab goes before both and clears
    // isChosen, so nothing new takes over when it leaves later.
    int next = raise >= 0 ? raise : current, left = m_left;
    if (next < 0 || !m_all.at(next).shown) {
        const bool isContext = next >= 0 && m_all.at(next).context, goesOn = isContext && newest >= 0 && isChosen;
        left = isContext && !goesOn ? next : -1;
        next = goesOn ? newest : m_lastOrdinary;
    } else if (raise < 0 && left >= 0 && m_all.at(left).shown) {
        next = std::exchange(left, -1);
    }
    // From here on the handler of currentChanged works again and shows the page. It also resets
    // m_left and m_isChosen, which is why the results wait in locals and are stored at the very
    // end.
    m_syncing = false;
    const int index = m_order.indexOf(next);
    // Where that one is hidden as well, the bar has chosen another by itself.
    m_tabs->setCurrentIndex(index < 0 ? m_tabs->currentIndex() : index);
    // Needed where the bar settled on this index during the pass, as setCurrentIndex then emits
    // nothing.
    showPage(tabAt(m_tabs->currentIndex()));
    m_left = left;
    m_isChosen = isChosen;
}

void KRbTabWidget::showPage(int index)
{
    if (index < 0)
        return;
    Tab &tab = m_all[index];
    // Noted before the early return below, so that syncTabs falls back on the right tab even if
    // the page is in front already.
    if (!tab.context)
        m_lastOrdinary = index;
    // Built when it is first seen: most tabs of a session never are.
    if (!tab.page) {
        tab.page = new KRbPage(tab.command, m_pages);
        m_pages->addWidget(tab.page);
    }
    if (m_pages->currentWidget() == tab.page)
        return;
    for (KRbGroup *group : tab.page->groups()) {
        if (group->command())
            group->command()->beforePopup();
    }
    m_pages->setCurrentWidget(tab.page);
    // Tab leads from the tabs to its buttons, however late they were made.
    QWidget *before = m_tabs;
    for (QWidget *button : tab.page->findChildren<QWidget *>()) {
        // Links each button behind the one before it, the first behind the tabs. Buttons of a card
        // in the pop-up belong to another window and are left out, since a tab order holds within
        // one window.
        if (button->window() == window() && (button->focusPolicy() & Qt::TabFocus))
            setTabOrder(std::exchange(before, button), button);
    }
}

void KRbTabWidget::updateContextTabs()
{
    // All at once: one goes because another comes.
    m_updating = true;
    for (const Tab &tab : m_all) {
        if (auto *context = qobject_cast<KxContextCategory *>(tab.command.data()))
            context->setVisible(context->isWanted() && context->isCoreVisible());
    }
    m_updating = false;
    if (std::exchange(m_outdated, false))
        syncTabs();
}

void KRbTabWidget::toggleFolded()
{
    m_tabs->setStatus(m_tabs->status() == KRbSubTabBar::Open ? KRbSubTabBar::Folded : KRbSubTabBar::Open, true);
}

void KRbTabWidget::setNeatMode(bool on, bool remember)
{
    m_tabs->setStatus(on ? KRbSubTabBar::Folded : KRbSubTabBar::Open, remember);
}

void KRbTabWidget::setTitleMode(bool on, bool)
{
    m_file->setVisible(!on);
    m_tabs->setVisible(!on);
    m_corner->setVisible(!on);
    m_card->setVisible(!on && m_tabs->status() == KRbSubTabBar::Open);
}

void KRbTabWidget::setTabbarVisible(bool visible, bool)
{
    // The card is asked with isHidden, which tells its own state. isVisible would also be false
    // while the whole ribbon is hidden, and an open card could not bring it back.
    m_row->setVisible(visible);
    // Its margins alone would be a stripe above pages that fill the window.
    setVisible(visible || !m_card->isHidden());
}

void KRbTabWidget::applyStatus()
{
    // The pop-up goes first: its aboutToHide handler puts the card back into the column, where the
    // new status then shows or hides it.
    if (m_floating)
        m_floating->forceClose();
    m_card->setVisible(m_tabs->status() == KRbSubTabBar::Open);
}

void KRbTabWidget::openOverDocument()
{
    if (m_floating)
        return;
    // The one card is lent out instead of building a second, so the pages and their widgets stay
    // the same ones.
    m_floating = new KPopupWidget(this);
    m_floating->setPopupStyle(0);
    m_floating->setFixedWidth(m_row->width());
    m_floating->setContentWidget(m_card);
    m_card->show();
    connect(m_floating, &KPopupWidget::aboutToHide, this, [this] {
        // addWidget makes the card a child of the ribbon again before the pop-up is deleted, which
        // would take its children with it. Deleting waits for the event loop because this runs
        // inside a signal of the pop-up, and m_floating is cleared at once so that the next click
        // can open another.
        layout()->addWidget(m_card);
        m_card->setVisible(m_tabs->status() == KRbSubTabBar::Open);
        m_floating->deleteLater();
        m_floating = nullptr;
    });
    m_floating->showAt(KPopupWidget::getWidgetGlobalRect(m_row));
    // The native window is there once the pop-up has been shown, so the filter follows showAt.
    m_floating->windowHandle()->installEventFilter(this); // the widget hears nothing of double clicks beside it
}

/// Clicks on tabs go to the pop-up while it is open.
bool KRbTabWidget::eventFilter(QObject *watched, QEvent *event)
{
    const bool isDouble = event->type() == QEvent::MouseButtonDblClick;
    const auto *mouse = isDouble || event->type() == QEvent::MouseButtonPress ? static_cast<QMouseEvent *>(event) : nullptr;
    const int tab = mouse && m_floating ? m_tabs->tabAt(m_tabs->mapFromGlobal(mouse->globalPos())) : -1;
    if (tab < 0)
        return QWidget::eventFilter(watched, event);
    // On a folded ribbon the first click opens the pop-up, so the second arrives here. Its press
    // is flagged as the start of a double click and must not close the pop-up; the double click
    // itself is passed on to the bar's signal, whose handler unfolds the ribbon.
    if (isDouble)
        Q_EMIT m_tabs->tabBarDoubleClicked(tab);
    else if (tab != m_tabs->currentIndex())
        m_tabs->setCurrentIndex(tab);
    else if (!(mouse->flags() & Qt::MouseEventCreatedDoubleClick))
        m_floating->forceClose();
    // Taken away from the pop-up, so that it doesn't act on the same press as one beside its
    // content.
    return true;
}

void KRbTabWidget::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape)
        returnKeys(this);
    else
        QWidget::keyPressEvent(event);
}

void KRbTabWidget::paintEvent(QPaintEvent *)
{
    QPainter(this).fillRect(rect(), KAppSkin::instance()->colors().window);
}
