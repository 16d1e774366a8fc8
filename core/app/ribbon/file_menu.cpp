/*
 * Builds the menu that covers the window with the "fileMenu" section: a column of rows on the
 * left, and on the right a stack of panes, made when first shown and kept in m_made until the menu
 * closes or opens anew. open() prepares the section, shows a pane and places the focus; a click on
 * a row runs choose(), which shows a pane or closes the menu and triggers the command. A pane ends
 * the menu by sending a ClosePopupEvent up to event(), and its command or file follows afterwards.
 * event() also keeps shortcuts from reaching the document behind the menu.
 */
#include "core/app/ribbon/file_menu.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/command/commands.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/popup/popup.h"
#include "core/app/ribbon/recent_files_pane.h"
#include "core/app/ribbon/tool_button.h"
#include "core/app/style/draw_help.h"
#include "core/app/style/icon_loader.h"
#include "core/app/window/keys.h"
#include "core/app/window/main_window.h"
#include "core/app/window/shortcuts.h"
#include "core/app/window/sub_window.h"
#include "core/paint/file_preview.h"
#include "core/runtime/thread_pool.h"

#include <QDateTime>
#include <QFileInfo>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QLocale>
#include <QPainter>
#include <QScrollArea>
#include <QShortcut>
#include <QStackedWidget>
#include <QStyledItemDelegate>

#include <algorithm>

namespace {

/// A row of the left side: icon, name, and the mark of the one whose content is shown.
class Entry : public KToolButton {
public:
    Entry(KCommand *command, QWidget *parent)
        : KToolButton(parent)
    {
        setButtonStyle(ShowIcon | ShowText);
        setEntrance(QStringLiteral("rbFileMenu"));
        setDefaultCommand(command);
        setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        // Room for the name alone; describe() lifts this limit for rows with a description.
        setFixedHeight(rowPx(38));
    }
    /// Below its name it says what it does.
    void describe()
    {
        m_detail = command()->detail();
        if (m_detail.isEmpty())
            return;
        QSizePolicy lines(QSizePolicy::Expanding, QSizePolicy::Minimum);
        lines.setHeightForWidth(true);
        setSizePolicy(lines);
        setMinimumHeight(rowPx(52));
        // The fixed height from the constructor also set a maximum, which would cut the wrapped
        // lines off.
        setMaximumHeight(QWIDGETSIZE_MAX);
    }
    int heightForWidth(int width) const override
    {
        // The 60 are the 48 at the left and the 12 at the right that paintEvent() leaves beside
        // the text; both must agree, or lines wrap differently than measured.
        const QRect room(0, 0, width - px(60), QWIDGETSIZE_MAX);
        // A height of 52 holds the name and one line of description, so only further lines add to
        // it: unscaled, with lines of 16 and a text of three, 52 - 16 + 48 gives 84.
        return rowPx(52) - fontMetrics().height() + fontMetrics().boundingRect(room, Qt::TextWordWrap, m_detail).height();
    }
    bool current = false;

protected:
    // The row only reports the click. Whoever made it decides whether the command runs, opens a
    // pane or, for the way back, closes the menu.
    void handleLeftClick() override { Q_EMIT LButtonPressed(); }
    // Goes past KToolButton to the plain button, so the press handling of KToolButton stays out of
    // this menu.
    void mousePressEvent(QMouseEvent *event) override { QAbstractButton::mousePressEvent(event); }
    void paintEvent(QPaintEvent *) override
    {
        const KSkinColors &c = KAppSkin::instance()->colors();
        QPainter painter(this);
        const QRect panel = rect().adjusted(px(6), 1, -px(6), -1);
        if (current || (underMouse() && isEnabled()) || hasFocus())
            KDrawHelper::drawBackGroundPlus(&painter, panel, current ? c.checked : c.hover, hasFocus() ? c.accent : QColor(), KQIVStyle::dpiScaled(5));
        if (current)
            painter.fillRect(QRect(panel.left(), panel.top() + px(8), px(3), panel.height() - px(16)), c.accent);
        icon().paint(&painter, QRect(px(18), (height() - px(18)) / 2, px(18), px(18)), Qt::AlignCenter, isEnabled() ? QIcon::Normal : QIcon::Disabled);
        painter.setPen(isEnabled() ? c.text : c.disabled);
        const QRect room = rect().adjusted(px(48), 0, -px(12), 0);
        if (m_detail.isEmpty())
            return painter.drawText(room, Qt::AlignVCenter | Qt::AlignLeft, text());
        // Taken from the height of a row with one line of description and not from height(), so
        // the name stays at the top when the description wraps.
        const int middle = rowPx(52) / 2;
        painter.drawText(QRect(room.left(), px(6), room.width(), middle - px(6)), Qt::AlignVCenter | Qt::AlignLeft, text());
        painter.setPen(isEnabled() ? c.secondary : c.disabled);
        painter.drawText(room.adjusted(0, middle, 0, -px(6)), Qt::AlignVCenter | Qt::AlignLeft | Qt::TextWordWrap, m_detail);
    }

private:
    QString m_detail;
};

// Qt::UserRole holds the path from the start. These two are empty until the background has
// answered, and the delegate has to draw the row without them, too.
constexpr int PictureRole = Qt::UserRole + 1, ChangedRole = PictureRole + 1;

/// The first slide or the sign of the file, beside it the name above the folder, and when it was changed.
class FileDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    QSize sizeHint(const QStyleOptionViewItem &, const QModelIndex &) const override { return QSize(px(300), px(66)); }
    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const KSkinColors &c = KAppSkin::instance()->colors();
        if (option.state & (QStyle::State_MouseOver | QStyle::State_Selected))
            KDrawHelper::drawBackGroundPlus(painter, option.rect.adjusted(0, 1, 0, -1), c.hover, QColor(), KQIVStyle::dpiScaled(5));
        const QFileInfo file(index.data(Qt::UserRole).toString());
        const QRect place(option.rect.left() + px(8), option.rect.center().y() - px(27), px(96), px(54));
        const QImage picture = qvariant_cast<QImage>(index.data(PictureRole));
        painter->save();
        painter->setRenderHint(QPainter::SmoothPixmapTransform);
        if (picture.isNull()) {
            qvariant_cast<QIcon>(index.data(Qt::DecorationRole)).paint(painter, place.adjusted(px(32), px(11), -px(32), -px(11)));
        } else {
            // The picture keeps its proportions: 960 by 720 becomes 72 by 54 and stands in the
            // middle, with room at both sides.
            QRect shown(QPoint(), picture.size().scaled(place.size(), Qt::KeepAspectRatio));
            shown.moveCenter(place.center());
            painter->drawImage(shown, picture);
            KDrawHelper::drawBorder(painter, shown, c.line);
        }
        // Margin above and below two lines and a gap of 4: in a row of 66 with lines of 16 it's
        // (66 - 32 - 4) / 2 = 15.
        const int middle = (option.rect.height() - 2 * option.fontMetrics.height() - px(4)) / 2;
        QRect text = option.rect.adjusted(px(116), middle, -px(12), -middle);
        painter->setPen(c.secondary);
        const QString time = timeOf(index.data(ChangedRole).toDateTime());
        painter->drawText(text, Qt::AlignTop | Qt::AlignRight, time);
        text.setRight(text.right() - option.fontMetrics.horizontalAdvance(time) - px(16));
        painter->setPen(c.text);
        QFont name = option.font;
        name.setWeight(QFont::DemiBold);
        painter->setFont(name);
        painter->drawText(text, Qt::AlignTop | Qt::AlignLeft, QFontMetrics(name).elidedText(file.fileName(), Qt::ElideMiddle, text.width()));
        painter->setFont(option.font);
        painter->setPen(c.secondary);
        painter->drawText(text, Qt::AlignBottom | Qt::AlignLeft, option.fontMetrics.elidedText(QDir::toNativeSeparators(file.path()), Qt::ElideMiddle, text.width()));
        painter->restore();
    }

private:
    static QString timeOf(const QDateTime &changed)
    {
        // Counts midnights, not spans of 24 hours: a file changed at 23:50 and looked at 00:10 is
        // from yesterday. An invalid date gives 0, too, so validity is asked first below. A day
        // after today falls through to the plain date.
        const qint64 days = changed.daysTo(QDateTime::currentDateTime());
        const QString time = QLocale().toString(changed.time(), QLocale().timeFormat(QLocale::ShortFormat).remove(QStringLiteral(":ss")));
        return !changed.isValid() ? QString()
            : days == 0           ? KxFileMenuWidget::tr("Today, %1").arg(time)
            : days == 1           ? KxFileMenuWidget::tr("Yesterday, %1").arg(time)
                                  : QLocale().toString(changed.date(), QLocale::ShortFormat);
    }
};

QLabel *heading(const QString &text, QWidget *parent)
{
    auto *label = new QLabel(text, parent);
    QFont font = label->font();
    font.setPixelSize(px(22));
    label->setFont(font);
    return label;
}

/// What only the disk knows comes when it answers.
void describeLater(QListWidget *list, int row, const QString &path)
{
    // The outer function does the slow work: its captures for the inner one read the disk and make
    // the picture. The inner one only puts the results into the list, whose items belong to the
    // thread of the widgets.
    const auto look = [=]() -> std::function<void()> {
        return [=, changed = QFileInfo(path).lastModified(), picture = zpt::filePreview(path)] {
            // The row is known by its number, so rows may be hidden meanwhile but not removed,
            // inserted before it or sorted.
            list->item(row)->setData(ChangedRole, changed);
            list->item(row)->setData(PictureRole, picture);
        };
    };
    inBackground(list, look, path);
}

}

QWidget *recentFilesPane(const QStringList &files, QWidget *parent)
{
    auto *pane = new QWidget(parent);
    auto *layout = new QVBoxLayout(pane);
    layout->setContentsMargins(px(32), px(28), px(32), px(20));
    layout->setSpacing(px(12));
    layout->addWidget(heading(KxFileMenuWidget::tr("Recent"), pane));
    auto *search = new QLineEdit(pane);
    search->setPlaceholderText(KxFileMenuWidget::tr("Search by name"));
    search->setClearButtonEnabled(true);
    search->setMaximumWidth(px(420));
    auto *list = new QListWidget(pane);
    list->setAccessibleName(KxFileMenuWidget::tr("Recent"));
    list->setFrameShape(QFrame::NoFrame);
    list->viewport()->setAutoFillBackground(false);
    list->setMouseTracking(true);
    list->setItemDelegate(new FileDelegate(list));
    for (const QString &path : files) {
        const QString name = QFileInfo(path).fileName();
        // The text stays empty because the delegate draws the name from the path; assistive tools
        // get it from Qt::AccessibleTextRole.
        auto *item = new QListWidgetItem(KIconLoader::ofFile(name), QString(), list);
        item->setData(Qt::UserRole, path);
        item->setToolTip(QDir::toNativeSeparators(path));
        item->setData(Qt::AccessibleTextRole, name);
        describeLater(list, list->count() - 1, path);
    }
    auto *empty = new QLabel(KxFileMenuWidget::tr("Presentations that you open appear here."), pane);
    QPalette soft = empty->palette();
    soft.setColor(QPalette::WindowText, KAppSkin::instance()->colors().secondary);
    empty->setPalette(soft);
    empty->setVisible(files.isEmpty());
    search->setVisible(!files.isEmpty());
    list->setEnabled(!files.isEmpty()); // nobody would see the keys there
    layout->addWidget(search);
    layout->addWidget(empty);
    layout->addWidget(list, 1);
    // Runs from the last row up, so that first ends as the topmost match: with matches in rows 5
    // and 2 it's 5, then 2. Without a match it stays -1 and nothing is marked. The whole path is
    // searched, so the name of a folder finds its files.
    const auto find = [list](const QString &text) {
        int first = -1;
        for (int i = list->count() - 1; i >= 0; --i) {
            const bool isMeant = list->item(i)->data(Qt::UserRole).toString().contains(text, Qt::CaseInsensitive);
            list->item(i)->setHidden(!isMeant);
            first = isMeant ? i : first;
        }
        list->setCurrentRow(first); // Enter opens what is marked
    };
    QObject::connect(search, &QLineEdit::textChanged, list, find);
    find({});
    const auto open = [pane](QListWidgetItem *item) {
        // Copied before the menu closes, since the pane and its items are given up with it.
        const QString path = item->data(Qt::UserRole).toString();
        KEvent close(ClosePopupEvent);
        sendPropagatedEvent(pane, &close);
        // Its folder may let people wait, and this list is gone by then.
        if (KxApplication *application = KxApplication::instance())
            QTimer::singleShot(0, application, [application, path] { application->openRecentFile(path); });
    };
    QObject::connect(list, &QListWidget::itemClicked, pane, open);
    QObject::connect(list, &QListWidget::itemActivated, pane, open);
    return pane;
}

namespace {

/// The entries of a list as large rows with their descriptions.
QWidget *entriesPane(KAbstractListCommand *command, QWidget *parent)
{
    auto *pane = new QWidget(parent);
    auto *layout = new QVBoxLayout(pane);
    layout->setContentsMargins(px(32), px(28), px(32), px(20));
    layout->setSpacing(px(4));
    layout->addWidget(heading(command->getDrawText(), pane));
    layout->addSpacing(px(10));
    for (int i = 0; i < command->count(); ++i) {
        KCommand *entry = command->subCommand(i);
        // A gallery brings its own widget. Its stretch of 100 against the 1 at the end gives it
        // nearly all spare height.
        if (auto *gallery = qobject_cast<KGalleryCommand *>(entry)) {
            gallery->beforePopup();
            layout->addWidget(gallery->requestWidget(pane, KCommand::ExtendedWidget), 100);
            continue;
        }
        auto *row = new Entry(entry, pane);
        row->describe();
        row->setMaximumWidth(px(entry->detail().isEmpty() ? 360 : 760));
        // The menu closes before the command runs, so a dialog or a changed document isn't hidden
        // behind it. Should the command be gone by then, the QPointer is null and nothing is
        // triggered.
        QObject::connect(row, &KToolButton::LButtonPressed, pane, [pane, entry = QPointer<KCommand>(entry)] {
            KEvent close(ClosePopupEvent);
            sendPropagatedEvent(pane, &close);
            if (entry)
                entry->trigger();
        });
        layout->addWidget(row);
    }
    layout->addStretch(1);
    return pane;
}

/// In half a screen a pane keeps the room that it needs, else its parts would lie on each other.
QScrollArea *scrolled(QWidget *pane, QWidget *parent)
{
    auto *scroll = new QScrollArea(parent);
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setFocusPolicy(Qt::NoFocus);
    scroll->setWidgetResizable(true);
    scroll->viewport()->setAutoFillBackground(false);
    scroll->setWidget(pane);
    // After setWidget(), which turns the filling of the background on.
    pane->setAutoFillBackground(false);
    return scroll;
}

}

KxRbFileMenuPopupPaneCommand::KxRbFileMenuPopupPaneCommand(QObject *host, QObject *parent)
    : KxListCommand(host, parent)
{
}

QWidget *KxRbFileMenuPopupPaneCommand::createExtendedWidget(QWidget *parent)
{
    if (m_pane != QLatin1String("recent"))
        return entriesPane(this, parent);
    // Without an application object the list is empty, and the pane shows its hint instead of
    // rows.
    return recentFilesPane(KxApplication::instance() ? KxApplication::instance()->recentFileList() : QStringList(), parent);
}

KxFileMenuWidget::KxFileMenuWidget(KMainWindow *window)
    : QWidget(window)
    , m_window(window)
    , m_scroll(new QScrollArea(this))
    , m_list(new QWidget)
    , m_panes(new QStackedWidget(this))
{
    setObjectName(QStringLiteral("fileMenu"));
    // The menu itself must be able to take the focus: open() falls back on it when no row can, and
    // Escape still works then.
    setFocusPolicy(Qt::StrongFocus);
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    m_scroll->setFrameShape(QFrame::NoFrame);
    m_scroll->setFocusPolicy(Qt::NoFocus);
    m_scroll->setWidgetResizable(true);
    m_scroll->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_scroll->viewport()->setAutoFillBackground(false);
    m_scroll->setWidget(m_list);
    m_list->setAutoFillBackground(false);
    layout->addWidget(m_scroll);
    layout->addWidget(m_panes, 1);

    auto *column = new QVBoxLayout(m_list);
    column->setContentsMargins(0, px(12), 0, px(12));
    column->setSpacing(px(1));
    auto *back = new KTriggerCommand(window, this);
    back->setText(tr("Back"));
    back->setIconName(QStringLiteral("go-previous"));
    // Made first, so it leads the rows that findChildren() returns; open() relies on that order.
    // Its click goes straight to closeMenu() and not through choose().
    auto *backEntry = new Entry(back, m_list);
    connect(backEntry, &KToolButton::LButtonPressed, this, &KxFileMenuWidget::closeMenu);
    backEntry->installEventFilter(this);
    column->addWidget(backEntry);
    column->addSpacing(px(8));
    const KListCommand *section = window->commands()->section(QStringLiteral("fileMenu"));
    for (const KAbstractListCommand::Entry &entry : section->entries()) {
        if (!entry.command) {
            column->addSpacing(px(10));
            continue;
        }
        auto *row = new Entry(entry.command, m_list);
        connect(row, &KToolButton::LButtonPressed, this, [this, command = entry.command] { choose(command); });
        row->installEventFilter(this);
        column->addWidget(row);
    }
    column->addStretch(1);
    int widest = px(180);
    for (const KToolButton *row : m_list->findChildren<KToolButton *>())
        widest = qMax(widest, row->fontMetrics().horizontalAdvance(row->text()));
    // Beside the names stand 60 for icon and margins, and the width of a scroll bar, so names
    // aren't covered when one appears. Unscaled, a widest name of 200 and a bar of 16 give 276.
    m_scroll->setFixedWidth(widest + px(60) + style()->pixelMetric(QStyle::PM_ScrollBarExtent));
    window->installEventFilter(this);
}

// Shows the pane of the named entry, or, when the name is empty or unknown, the first
// KxRbFileMenuPopupPaneCommand of the section. beforePopup() runs first, so the search sees the
// entries as they are afterwards.
void KxFileMenuWidget::open(const QString &entry)
{
    KListCommand *section = m_window->commands()->section(QStringLiteral("fileMenu"));
    section->beforePopup();
    forgetPanes();
    KCommand *first = entry.isEmpty() ? nullptr : m_window->commands()->findCommand(entry);
    for (int i = 0; i < section->count() && !first; ++i) {
        if (qobject_cast<KxRbFileMenuPopupPaneCommand *>(section->subCommand(i)))
            first = section->subCommand(i);
    }
    m_document = m_window->currentSubWindow();
    showPane(first);
    setGeometry(m_window->rect());
    m_scroll->ensureVisible(0, 0);
    show();
    raise();
    if (!entry.isEmpty() && m_panes->isAncestorOf(m_window->focusWidget()))
        return; // its page begins with a field
    const QList<KToolButton *> entries = m_list->findChildren<KToolButton *>(); // the first one leads back
    for (KToolButton *each : entries) {
        if (each->isEnabled() && (entry.isEmpty() ? each != entries.first() : each->command() == first))
            return each->setFocus(Qt::PopupFocusReason);
    }
    setFocus();
}

/// What they show, such as the recent files or a document that may be closed, is read anew the next time.
void KxFileMenuWidget::forgetPanes()
{
    // The list is empty before the first pane goes, so showPane() can't find one that is about to
    // be deleted.
    for (const auto &made : std::exchange(m_made, {}))
        made.second->deleteLater(); // one of them may have closed the menu
}

void KxFileMenuWidget::closeMenu()
{
    hide(); // the window hands the keys on
    // But not while it isn't active, as right after a dialog: then the toolkit would give them to the button of this menu.
    auto *window = qobject_cast<KxMainWindow *>(m_window);
    if (window && !hasUsableKeys(window))
        returnKeys(window);
    forgetPanes();
}

void KxFileMenuWidget::followDocument()
{
    if (isVisible() && m_document.data() != m_window->currentSubWindow())
        closeMenu();
}

void KxFileMenuWidget::choose(KCommand *command)
{
    if (!command || !command->isEnabled())
        return;
    // With a pane the menu stays. The focus moves into the pane only for people at the keyboard;
    // after a click it's left where it is.
    if (command->isExtensible()) {
        showPane(command);
        if (isWorkingByKeys())
            giveKeys(m_panes->currentWidget());
        return;
    }
    closeMenu();
    command->setEntrance(QStringLiteral("rbFileMenu"));
    command->trigger();
}

void KxFileMenuWidget::showPane(KCommand *command)
{
    if (!command)
        return;
    m_current = command;
    QWidget *pane = nullptr;
    for (const auto &made : m_made) {
        if (made.first == command)
            pane = made.second;
    }
    // Made at the first showing since the menu opened; later visits find the same pane with its
    // state, such as a typed search.
    if (!pane) {
        command->beforePopup();
        pane = qobject_cast<KxRbFileMenuPopupPaneCommand *>(command) ? command->requestWidget(m_panes, KCommand::ExtendedWidget)
                                                                      : entriesPane(qobject_cast<KAbstractListCommand *>(command), m_panes);
        // The scroll area is what the list keeps. It owns the inner pane, so deleting it takes
        // both.
        pane = scrolled(pane, m_panes);
        m_panes->addWidget(pane);
        m_made.append({ command, pane });
    }
    m_panes->setCurrentWidget(pane);
    for (KToolButton *button : m_list->findChildren<KToolButton *>()) {
        // The cast holds because the constructor puts only Entry buttons into m_list.
        static_cast<Entry *>(button)->current = button->command() == command;
        button->update();
    }
}

// Looks through nested lists as well. A null list gives false, which covers a missing section and
// entries that are no lists. Lists must not contain themselves, or the search may never come to an
// end.
static bool isIn(const KAbstractListCommand *list, const KCommand *command)
{
    return list && std::any_of(list->entries().begin(), list->entries().end(), [command](const auto &entry) {
        return entry.command && (entry.command == command || isIn(qobject_cast<KAbstractListCommand *>(entry.command), command));
    });
}

bool KxFileMenuWidget::event(QEvent *event)
{
    if (event->type() == QEvent::ShortcutOverride) {
        // The slides can't be seen: nothing may happen to them, but for a show, and they get no keys.
        const auto *typed = static_cast<QKeyEvent *>(event);
        const QKeySequence keys(int(typed->modifiers()) | typed->key()), signs(Qt::Key_F10);
        const KCommand *command = m_window->shortcuts() ? m_window->shortcuts()->commandAt(keys) : nullptr;
        const KCommands *all = m_window->commands();
        const bool isAllowed = command ? command->commandName().startsWith(QLatin1String("SlideShow")) || isIn(all->section(QStringLiteral("fileMenu")), command) || isIn(all->section(QStringLiteral("rightCorner")), command)
                                       : keys == signs;
        const QList<QShortcut *> shortcuts = m_window->findChildren<QShortcut *>();
        const bool leadsBehind = std::any_of(shortcuts.begin(), shortcuts.end(), [&](const QShortcut *shortcut) { return shortcut->key() == keys && !isAncestorOf(shortcut->parentWidget()); });
        if (leadsBehind && !isAllowed) {
            // An accepted ShortcutOverride reaches the focused widget as a plain key press and
            // triggers no shortcut. So a key bound to a formatting command does nothing to the
            // slides, while one of the "fileMenu" section still works.
            event->accept();
            return true;
        }
    }
    if (event->type() == QEvent::Type(ClosePopupEvent)) {
        event->accept();
        closeMenu();
        return true;
    }
    return QWidget::event(event);
}

// Watches two kinds of objects: the window, so that the menu keeps covering it after a resize, and
// the rows, whose arrow keys, Home and End are taken before the row sees them.
bool KxFileMenuWidget::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == m_window && event->type() == QEvent::Resize && isVisible())
        setGeometry(m_window->rect());
    if (watched->parent() == m_list && event->type() == QEvent::KeyPress && passKeysInList(static_cast<QKeyEvent *>(event)->key()))
        return true;
    return QWidget::eventFilter(watched, event);
}

bool KxFileMenuWidget::passKeysInList(int key)
{
    QList<KToolButton *> rows = m_list->findChildren<KToolButton *>();
    // Hidden and grey rows are left out beforehand, so each step lands on a row that can take the
    // focus.
    rows.erase(std::remove_if(rows.begin(), rows.end(), [](const KToolButton *row) { return row->isHidden() || !row->isEnabled(); }), rows.end());
    const int count = rows.size(), now = rows.indexOf(static_cast<KToolButton *>(m_list->focusWidget()));
    // The remainder by count wraps both ends: of 5 rows, Up from row 0 gives 4, and Down from row
    // 4 gives 5, thus 0. Other keys give -1 and go on to the row.
    const int next = key == Qt::Key_Up ? now + count - 1 : key == Qt::Key_Down ? now + 1 : key == Qt::Key_Home ? 0 : key == Qt::Key_End ? count - 1 : -1;
    if (next < 0 || !count) // all may be grey by now
        return false;
    KToolButton *row = rows.at(next % count);
    row->setFocus(Qt::TabFocusReason);
    m_scroll->ensureWidgetVisible(row);
    return true;
}

void KxFileMenuWidget::paintEvent(QPaintEvent *)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    QPainter painter(this);
    painter.fillRect(rect(), c.surface);
    painter.fillRect(QRect(0, 0, m_scroll->width(), height()), c.window);
}

bool KxFileMenuWidget::focusNextPrevChild(bool next)
{
    // Tab must not lead to widgets that the menu covers.
    return isVisible() ? passKeysInside(this, next) : QWidget::focusNextPrevChild(next);
}

void KxFileMenuWidget::keyPressEvent(QKeyEvent *event)
{
    // Keys that the rows and panes leave unused come up here, so Escape works from there as well.
    if (event->key() == Qt::Key_Escape)
        closeMenu();
    else
        QWidget::keyPressEvent(event);
}
