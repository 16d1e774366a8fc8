/*
 * Shows a slide comment in a popup card at its marker and lets people edit it. One card serves for
 * a look in passing, for a pinned comment and for editing: preview(), show() and edit() lead to
 * open(), which closes the card first, then loads the comment and sets up the popup for the mode.
 * Edited text goes to the document through the view's comment handler, shortly after a change and
 * again on closing. The popup keeps keys and clicks from the window below, so runShortcut() and
 * eventFilter() pass on those that are meant for it.
 */
#include "vyn/ui/comments/comment_card.h"

#include "core/app/application/application.h"
#include "core/app/application/second_click.h"
#include "core/app/command/legacy_command.h"
#include "core/app/dialog/message_box.h"
#include "core/app/popup/popup.h"
#include "core/app/style/style.h"
#include "core/app/window/main_window.h"
#include "core/app/window/shortcuts.h"
#include "core/app/window/sub_window.h"
#include "core/base/strings.h"
#include "core/layer/command_ids.h"
#include "core/runtime/services.h"
#include "core/runtime/typing.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/windows/front.h"
#include "vyn/model/slides/slide.h"
#include "vyn/ui/comments/comment_edit.h"
#include "vyn/ui/views/document_view.h"

#include <QAbstractButton>
#include <QAccessible>
#include <QApplication>
#include <QBoxLayout>
#include <QDate>
#include <QKeyEvent>
#include <QLabel>
#include <QMessageBox>
#include <QPainter>
#include <QPainterPath>
#include <QPushButton>
#include <QScrollBar>
#include <QShortcut>

#include <cmath>

namespace {

/// By the author, as the markers are.
constexpr struct {
    QRgb card, title, border; ///< the title has its colour while the text is edited
} kColors[] = {
    { 0xFFF8EFE7, 0xFFF3E6DB, 0xFFEEDFCE },
    { 0xFFEAFEFF, 0xFFD1F9FB, 0xFFD4EAEB },
    { 0xFFFFE6E6, 0xFFFDDBDB, 0xFFF3D5D5 },
    { 0xFFFFFDE4, 0xFFFAF6CA, 0xFFF4EDCA },
    { 0xFFE7F3FE, 0xFFD8EBFD, 0xFFD9E7F3 },
    { 0xFFFFEDFC, 0xFFFEE4FA, 0xFFF4DDF0 },
    { 0xFFF1FFEF, 0xFFE3FDDF, 0xFFDCEED6 },
    { 0xFFEEE7FE, 0xFFE9DFFF, 0xFFE0D7F2 },
};
constexpr QRgb kTextColor = 0xFF464646, kDateColor = 0xFF888888, kCloseColor = 0xFFDF5D3C;
constexpr int kTitleHeight = 30, kRadius = 6, kShadow = 6;

// A bare cross without a button's frame. Its colour depends on underMouse(), so entering and
// leaving have to ask for a repaint.
class KxComment_CloseButton : public QAbstractButton {
public:
    using QAbstractButton::QAbstractButton;
    QSize sizeHint() const override { return KQIVStyle::dpiScaledSize({ 16, 16 }); }

protected:
    void paintEvent(QPaintEvent *) override
    {
        const QColor color(kCloseColor);
        const QRectF cross = QRectF(rect()).adjusted(px(4), px(4), -px(4), -px(4));
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        // Being pressed goes before being hovered, as the pointer is usually over the button in
        // both cases.
        painter.setPen(QPen(isDown() ? color.darker(110) : underMouse() ? color.lighter(110) : color, px(2)));
        painter.drawLine(cross.topLeft(), cross.bottomRight());
        painter.drawLine(cross.topRight(), cross.bottomLeft());
    }
    void enterEvent(QEvent *) override { update(); }
    void leaveEvent(QEvent *) override { update(); }
};

// Used for the painted border and for the popup's mask, so that both have the same round corners.
QPainterPath cardPath(const QRectF &rect)
{
    QPainterPath path;
    path.addRoundedRect(rect, px(kRadius), px(kRadius));
    return path;
}

QLabel *label(QWidget *parent, QRgb color, bool bold)
{
    auto *label = new QLabel(parent);
    QFont font = label->font();
    font.setBold(bold);
    font.setPixelSize(px(12));
    label->setFont(font);
    QPalette palette = label->palette();
    palette.setColor(QPalette::WindowText, QColor(color));
    label->setPalette(palette);
    // Names of authors are shown as they are written. Left to guess, QLabel would take a name with
    // tags in it for rich text.
    label->setTextFormat(Qt::PlainText);
    return label;
}

void putCaret(QTextEdit *edit, int position)
{
    QTextCursor caret = edit->textCursor();
    // The text may have become shorter since the position was taken: 40 in a text of 12 characters
    // means its end.
    caret.setPosition(qMin(position, edit->toPlainText().size()));
    edit->setTextCursor(caret);
}

/// Readers tell the line with the caret by themselves.
QString otherLines(const QTextEdit *edit)
{
    // Selects the line as it is wrapped on screen, then cuts that range out of the plain text.
    // With "Check", "the sum" and "today" on three lines and the caret in the second, "Check
    // today" remains.
    QTextCursor line = edit->textCursor();
    line.movePosition(QTextCursor::StartOfLine);
    line.movePosition(QTextCursor::EndOfLine, QTextCursor::KeepAnchor);
    return edit->toPlainText().remove(line.selectionStart(), line.selectionEnd() - line.selectionStart()).simplified();
}

}

KxCommentWidget::KxCommentWidget(KxVynView *view)
    : m_view(view)
    , m_author(label(this, kTextColor, true))
    , m_date(label(this, kDateColor, false))
    , m_more(label(this, kTextColor, false))
    , m_close(new KxComment_CloseButton(this))
    , m_edit(new KxCommentEdit(this))
{
    m_more->setText(QStringLiteral(". . ."));
    m_more->setAlignment(Qt::AlignRight);
    auto *title = new QHBoxLayout;
    title->setContentsMargins(px(10), 0, px(6), 0);
    title->addWidget(m_author, 1);
    title->addWidget(m_date);
    title->addWidget(m_close);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, px(6));
    layout->setSpacing(0);
    layout->addLayout(title);
    auto *text = new QVBoxLayout;
    text->setContentsMargins(px(8), px(5), px(5), 0);
    text->addWidget(m_edit);
    text->addWidget(m_more);
    layout->addLayout(text);
    title->setSizeConstraint(QLayout::SetNoConstraint);
    m_author->setMinimumHeight(px(kTitleHeight));
    // Focus given to the card goes to its editor.
    setFocusProxy(m_edit);
    connect(m_edit, &KxCommentEdit::commandPressed, this, &KxCommentWidget::runShortcut);
    constexpr int Pause = 2; // seconds: backups wait no longer, either
    m_pause.setSingleShot(true);
    connect(&m_pause, &QTimer::timeout, this, &KxCommentWidget::keepText);
    connect(m_edit, &QTextEdit::textChanged, this, [this] {
        // A running timer isn't started anew, so steady typing is kept every two seconds and not
        // just when it stops. Loading a comment changes the text and starts the timer, too;
        // keepText() then finds nothing new.
        if (!m_pause.isActive())
            m_pause.start(Pause * backup::second);
    });
    m_edit->installEventFilter(this);
    // In a scroll area the viewport gets the mouse events and the editor gets the keys, so both
    // are watched.
    m_edit->viewport()->installEventFilter(this);
    m_view->comments()->setPopup(this);

    m_popup = new KPopupWidget(view);
    m_popup->setObjectName(QStringLiteral("qs_pn_PopupWidgetComment"));
    m_popup->setPopupStyle(0);
    m_popup->setProperty(SecondClick::IsWanted, true);
    m_popup->setContentWidget(this);
    m_popup->layout()->setContentsMargins(0, 0, 0, 0);
    m_popup->setButton(nullptr);
    new KLiteShadowBorder(view, m_popup, false, px(kShadow), QStringLiteral("CommentShadow"));
    m_popup->installEventFilter(this);
    connect(m_close, &QAbstractButton::clicked, m_popup, &QWidget::hide);
    // The cross and hide() both just hide the popup. Saving the text and leaving the mode hang on
    // this signal, whichever way was taken.
    connect(m_popup, &KPopupWidget::aboutToHide, this, &KxCommentWidget::closed);
}

KxCommentWidget::~KxCommentWidget() = default;

QSize KxCommentWidget::sizeHint() const
{
    return KQIVStyle::dpiScaledSize({ 240, 156 });
}

void KxCommentWidget::loadComment()
{
    // When someone edits another author's comment, the card shows the current user and today's
    // date. These are labels; nothing is written to the comment here.
    const bool signs = m_mode == Editing && toQString(m_comment->GetAuthorName()) != getCurrentUserName();
    int year = 0, month = 0, day = 0;
    m_comment->GetDate(&year, &month, nullptr, &day, nullptr, nullptr, nullptr, nullptr);
    const QDate date = signs ? QDate::currentDate() : QDate(year, month, day);
    m_author->setText(signs ? getCurrentUserName() : toQString(m_comment->GetAuthorName()));
    m_date->setText(QLocale().toString(date, QLocale::ShortFormat));
    m_edit->setPlainText(toQString(m_comment->GetText()));
    // Read back from the editor, which turns line ends into its own. Compared with the comment's
    // raw text, "a\r\nb" would look changed before anybody typed.
    m_text = m_edit->toPlainText();

    // The colour table has eight rows, and the mask keeps the index within them: 9 gives row 1.
    m_colors = m_comment->GetAuthorColorIndex() & 7;
    const auto &colors = kColors[m_colors];
    QPalette palette = m_edit->palette();
    palette.setColor(QPalette::Base, QColor(colors.card));
    palette.setColor(QPalette::Text, QColor(kTextColor));
    m_edit->setPalette(palette);
}

bool KxCommentWidget::fits() const
{
    // Means something only once the popup is shown and laid out, as the viewport has its real
    // height then.
    return m_edit->document()->size().height() <= m_edit->viewport()->height();
}

void KxCommentWidget::open(Mode mode, IComment *comment, const QRect &marker)
{
    if (mode != Hovered)
        endTyping(); // it takes the keys, also when it comes back by itself
    // Has to come before the mode and the comment change. Closing keeps the text of the earlier
    // comment, and closed() finds that comment through these fields.
    hide();
    // A card that waits for its document to come back is given up as soon as another one opens.
    delete m_visit;
    m_mode = mode;
    m_comment = comment;
    // In screen coordinates, to be compared with the global positions of clicks in eventFilter().
    // runShortcut() maps it back to the view.
    m_marker = QRect(m_view->mapToGlobal(marker.topLeft()), marker.size());
    loadComment();
    m_edit->setReadOnly(mode != Editing);
    m_edit->setLetsCopy(m_view->comments()->mayCopy());
    m_edit->setVerticalScrollBarPolicy(mode == Hovered ? Qt::ScrollBarAlwaysOff : Qt::ScrollBarAsNeeded);
    m_close->setVisible(mode == Editing);
    // Hidden while the card is laid out, so that the text is measured without it. The dots appear
    // afterwards if a hovered card can't show the whole text, as it has no scroll bar.
    m_more->hide();
    // What merely rests beside the pointer must not take its clicks.
    m_popup->setWindowFlags((mode == Hovered ? Qt::ToolTip : Qt::Popup) | Qt::FramelessWindowHint);
    m_popup->setAttribute(Qt::WA_ShowWithoutActivating, mode == Hovered);
    m_popup->showAt(m_marker.adjusted(0, 0, 0, px(2)));
    m_more->setVisible(mode == Hovered && !fits());
    if (mode == Editing)
        m_edit->moveCursor(QTextCursor::End);
    // A hovered card must not take the focus from where people are typing.
    if (mode == Hovered)
        return;
    if (mode == Pinned && QAccessible::isActive())
        m_edit->setTextInteractionFlags(m_edit->textInteractionFlags() | Qt::TextSelectableByKeyboard); // readers go with the caret
    const QString others = otherLines(m_edit), author = m_author->text() + QLatin1String(", ") + m_date->text();
    m_edit->setAccessibleDescription(others.isEmpty() ? author : others + QLatin1Char('\n') + author);
    m_edit->setFocus();
}

void KxCommentWidget::preview(IComment *comment, const QRect &marker)
{
    open(Hovered, comment, marker);
}

void KxCommentWidget::show(IComment *comment, const QRect &marker)
{
    open(Pinned, comment, marker);
}

void KxCommentWidget::edit(IComment *comment, const QRect &marker)
{
    open(Editing, comment, marker);
}

void KxCommentWidget::hide()
{
    // Does nothing for a card that is closed already, so callers needn't ask first. It closes the
    // popup around the card, not the card widget inside of it.
    if (m_popup && m_popup->isVisible())
        m_popup->hide();
}

/// Shortcuts don't reach a window below a popup.
void KxCommentWidget::runShortcut(const QKeySequence &keys)
{
    const KxMainWindow *window = KxApplication::findRelativeMainWindowX(m_view);
    const KCommand *command = window && window->shortcuts() ? window->shortcuts()->commandAt(keys) : nullptr;
    const auto *bound = dynamic_cast<const KLegacyBinding *>(command);
    // Stays null if any step before finds nothing. Such keys skip the check below and are still
    // offered to the window's shortcuts.
    const CommandInfo *item = bound ? bound->item() : nullptr;
    const bool saves = item && item->id == CmdSaveFile;
    // Whoever writes here doesn't mean what is selected on the slide.
    const bool undoes = QKeySequence::keyBindings(QKeySequence::Undo).contains(keys);
    const bool searches = item && (item->id == CmdReplace || item->id == CmdCheckSpelling); // all slides, wherever one is
    // Any other command passes only if it may run while protected. Otherwise the card stays open
    // and the keys do nothing.
    if (item && !saves && !undoes && !searches && !commandMay(item->id, WhileProtected))
        return;
    // Asked before hide(), which ends the editing mode, and so is the caret's position.
    const bool goesOn = saves && m_mode == Editing && !m_edit->toPlainText().isEmpty();
    const int caret = m_edit->textCursor().position();
    // Closing brings the text into the document before the command runs, so a save includes what
    // was typed last.
    hide();
    if (!undoes && m_view->comments())
        m_view->comments()->dropEmpty();
    // The popup has taken the keys, so the shortcut's signal is sent by hand. The first enabled
    // match gets it and no other, or the command could run twice.
    for (QShortcut *shortcut : m_view->window()->findChildren<QShortcut *>()) {
        if (shortcut->isEnabled() && shortcut->key() == keys) {
            Q_EMIT shortcut->activated();
            break;
        }
    }
    if (!goesOn)
        return;
    // After a save, editing goes on where it was. open() wants the marker in the view's
    // coordinates and puts the caret at the end, so both are set right here.
    edit(m_comment.get(), QRect(m_view->mapFromGlobal(m_marker.topLeft()), m_marker.size()));
    putCaret(m_edit, caret);
}

void KxCommentWidget::closed()
{
    // First the text, as keepText() does its work only while the mode is still Editing. After it
    // m_text is up to date, so the test for an empty comment sees what was typed last.
    keepText();
    if (std::exchange(m_mode, Hidden) == Editing && m_text.isEmpty() && m_view->comments())
        m_view->comments()->leaveEmpty(m_comment.get());
}

/// A press on the tab of another document closes the card, too. Who comes back writes on.
void KxCommentWidget::goOnAfterVisit(const QPoint &pressed)
{
    const KxMainWindow *window = KxApplication::findRelativeMainWindowX(m_view);
    const QPointer<KMdiArea> area(window ? window->getMdiArea() : nullptr);
    // The popup also receives presses outside of itself. One on the card is no visit to another
    // document.
    if (!area || m_popup->geometry().contains(pressed))
        return;
    const QPointer<QMdiSubWindow> here(area->currentSubWindow());
    const QMdiSubWindow *visited = area->tabBarEx()->subWindowAt(area->tabBarEx()->tabAt(area->tabBarEx()->mapFromGlobal(pressed)));
    if (!visited || visited == here)
        return;
    constexpr int Look = 20; // milliseconds
    delete m_visit;
    m_visit = new QTimer(this);
    // Tied to the timer, so deleting it ends this connection as well. Each change of the document
    // in front starts the watch again after it was stopped.
    connect(area, &KMdiArea::curSubWindowChange, m_visit, [timer = m_visit.data()] { timer->start(Look); });
    // Looks every 20 milliseconds. Another document in front stops the timer but leaves it alive;
    // conditions that pass by themselves, such as a button still held down, just wait for the next
    // look. The caret is remembered from the moment of the press.
    connect(m_visit, &QTimer::timeout, this, [this, area, here, comment = m_comment, caret = m_edit->textCursor().position()] {
        // Gone is also what has moved to another main window.
        if (!area || !here || area->currentSubWindow() != here)
            return m_visit->stop();
        // In a main window that people don't work in it would take the keys from the one where they do.
        if (!m_view->isActiveWindow() || (m_view->coreView() && Front::get().isBehind(static_cast<IKVynWindow *>(m_view->coreView()->GetWindow()))))
            return;
        // The card would take the release of the press that led back.
        if (QApplication::mouseButtons() != Qt::NoButton || QApplication::activePopupWidget() || QApplication::activeModalWidget())
            return;
        m_visit->stop();
        // edit() leads to open(), which deletes m_visit. That would destroy this very function
        // while it runs, so the pointer is cleared and the timer goes later.
        m_visit->deleteLater();
        m_visit = nullptr;
        zbase::tv_stdptr<IComments> shown;
        KCommentHandler *comments = m_view->comments();
        if (ISlide *slide = comments ? comments->slide() : nullptr)
            slide->getComments(shown.put());
        // The comment may have been removed meanwhile, or another slide may be shown. It is opened
        // again just when the slide in view still has it.
        if (!shown || shown->IndexOf(comment.get()) < 0)
            return;
        comments->edit(comment.get());
        putCaret(m_edit, caret);
    });
    m_visit->start(Look);
}

/// The document has it, and its backups.
void KxCommentWidget::keepText()
{
    // Whatever was typed up to now is dealt with here, so a pending pause has nothing left to do.
    m_pause.stop();
    QString text = m_edit->toPlainText();
    // Files have line ends of several kinds: they make no change.
    if (m_mode != Editing || text == m_text || !m_view->comments())
        return;
    // Taken before replace(), which changes the string in place. The card goes on comparing with
    // "a\nb" while the document gets "a\r\nb".
    m_text = text;
    m_view->comments()->setText(m_comment.get(), text.replace(QLatin1Char('\n'), QLatin1String("\r\n")));
}

bool KxCommentWidget::confirm(Question question)
{
    // Indexed by the question, so the order has to be that of the Question values.
    static const char *const texts[] = {
        QT_TR_NOOP("Qiv Presentation reached the beginning of the slide. Do you want to continue from the end?"),
        QT_TR_NOOP("Qiv Presentation reached the end of the slide. Do you want to continue from the beginning?"),
    };
    // An open popup would hold the mouse and the keys that the message box needs.
    hide();
    QMessageBox box(QMessageBox::Question, m_view->window()->windowTitle(), tr(texts[question]), QMessageBox::NoButton,
        QApplication::activeWindow());
    box.setIconPixmap(KApplication::loadIcon(QStringLiteral("MessageQuestion")).pixmap(px(32)));
    box.addButton(tr("&Continue"), QMessageBox::AcceptRole);
    box.addButton(QMessageBox::Cancel);
    runModal(&box);
    // Cancel, or a box that was closed without any button, means no.
    return box.clickedButton() && box.buttonRole(box.clickedButton()) == QMessageBox::AcceptRole;
}

void KxCommentWidget::paintEvent(QPaintEvent *)
{
    const auto &colors = kColors[m_colors];
    QPainter painter(this);
    painter.fillRect(rect(), QColor(colors.card));
    if (m_mode == Editing)
        painter.fillRect(0, 0, width(), px(kTitleHeight), QColor(colors.title));
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QColor(colors.border));
    // Half a pixel inwards, the line of one pixel lies in the middle of the outermost pixels and
    // isn't blurred over two rows.
    painter.drawPath(cardPath(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5)));
}

bool KxCommentWidget::eventFilter(QObject *watched, QEvent *event)
{
    // The steps below use the comment handler without asking again.
    if (!m_view->comments())
        return QWidget::eventFilter(watched, event);
    // The mask has to follow each new size, or the corners would be cut for the old one. The event
    // goes on to the popup.
    if (watched == m_popup && event->type() == QEvent::Resize)
        m_popup->setMask(QRegion(cardPath(m_popup->rect()).toFillPolygon().toPolygon()));
    if (watched == m_popup && m_mode == Editing && event->type() == QEvent::MouseButtonPress)
        goOnAfterVisit(static_cast<QMouseEvent *>(event)->globalPos());
    if (m_mode == Pinned && event->type() == QEvent::MouseButtonDblClick) {
        // The card that the first click opened also receives the second one on the marker.
        const bool onMarker = m_marker.contains(static_cast<QMouseEvent *>(event)->globalPos());
        // A double click that the popup gets away from the marker isn't meant for the comment. One
        // in the text does lead to editing.
        if (watched == m_popup && !onMarker)
            return false;
        const auto comment = m_comment;
        // Put off until this event is done, because edit() hides and shows again the popup that is
        // handling it. The handler may be gone by then, so it is asked for once more.
        QTimer::singleShot(0, this, [this, comment] {
            if (m_view->comments())
                m_view->comments()->edit(comment.get());
        });
        return true;
    }
    if (m_mode == Pinned && event->type() == QEvent::KeyPress) {
        const int key = static_cast<QKeyEvent *>(event)->key();
        if (key == Qt::Key_Delete || key == Qt::Key_Alt) { // with Alt people go on to the window's commands
            hide();
            // The card closes before its comment is removed. While editing, Delete doesn't come
            // here and works on the text.
            if (key == Qt::Key_Delete)
                m_view->comments()->remove(m_comment.get());
            return true;
        }
    }
    // Nobody has marked any words: the whole comment is meant.
    if (watched == m_edit && event->type() == QEvent::KeyPress && static_cast<QKeyEvent *>(event)->matches(QKeySequence::Copy)
        && !m_edit->textCursor().hasSelection()) {
        // With a selection the keys go on to the editor, which copies just the marked words.
        m_view->comments()->copy(m_comment.get());
        return true;
    }
    return QWidget::eventFilter(watched, event);
}
