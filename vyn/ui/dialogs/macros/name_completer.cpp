/*
 * Watches what is typed into a text field and offers names in a popup below the caret. Each change
 * of the text runs offer(), which lets begunName() find the beginning of a name and then shows or
 * hides the popup. Keys pressed in the popup reach eventFilter(), which passes a taken name to
 * insert().
 */
#include "vyn/ui/dialogs/macros/name_completer.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QPlainTextEdit>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QTextBlock>

KxNameCompleter::KxNameCompleter(QPlainTextEdit *text, const QStringList &names, const QStringList &members)
    : QCompleter(text)
    , m_text(text)
    , m_names(names)
    , m_members(members)
{
    setModel(&m_offered);
    setWidget(text);
    setCaseSensitivity(Qt::CaseInsensitive);
    connect(text, &QPlainTextEdit::textChanged, this, &KxNameCompleter::offer);
    connect(this, QOverload<const QString &>::of(&QCompleter::activated), this, &KxNameCompleter::insert);
}

/// What is typed of a name before the caret, in the code itself.
static QRegularExpressionMatch begunName(const QPlainTextEdit *text)
{
    // Matches a line up to the caret only if every quote in it is closed and no // has begun.
    // After say("he nothing is offered, after say("hello", he something may be.
    static const QRegularExpression code(QStringLiteral("^(?:[^\"'`/]|/(?!/)|\"[^\"]*\"|'[^']*'|`[^`]*`)*$"));
    // The name needs two characters before it counts. “shape.wi” gives the dot and “wi”, so
    // members are offered; “wi” alone gives an empty first part, so names are.
    static const QRegularExpression name(QStringLiteral("(\\.?)(?<![\\w$])([A-Za-z]\\w+)$"));
    const QTextCursor caret = text->textCursor();
    const QString before = caret.block().text().left(caret.positionInBlock());
    return name.match(code.match(before).hasMatch() ? before : QString());
}

void KxNameCompleter::offer()
{
    const QRegularExpressionMatch begun = begunName(m_text);
    const QString typed = begun.captured(2);
    // Without focus the change came from the program, not from typing. m_isInserting keeps a name
    // just taken from bringing up the popup again.
    const bool isTyping = m_text->hasFocus() && begun.hasMatch() && !m_isInserting;
    if (isTyping) {
        m_offered.setStringList(begun.captured(1).isEmpty() ? m_names : m_members);
        setCompletionPrefix(typed);
    }
    // A single offer that equals what is typed would add nothing. The comparison minds case while
    // the search doesn't, so “left” still gets “Left” offered.
    if (!isTyping || completionCount() == 0 || (completionCount() == 1 && currentCompletion() == typed)) {
        popup()->hide();
        return;
    }
    QRect place = m_text->cursorRect();
    // cursorRect() counts from the viewport, the popup is placed from the whole widget.
    place.translate(m_text->viewport()->pos());
    place.setWidth(popup()->sizeHintForColumn(0) + popup()->verticalScrollBar()->sizeHint().width());
    complete(place);
    // With no row chosen, Enter stays an ordinary key until people pick one with the arrows.
    popup()->setCurrentIndex({});
}

void KxNameCompleter::insert(const QString &name)
{
    QTextCursor caret = m_text->textCursor();
    // What was typed is replaced, not continued, so the name also gets its proper case: “wi”
    // becomes “Width”.
    caret.movePosition(QTextCursor::Left, QTextCursor::KeepAnchor, completionPrefix().size());
    const QScopedValueRollback<bool> inserting(m_isInserting, true);
    caret.insertText(name);
    m_text->setTextCursor(caret);
}

bool KxNameCompleter::eventFilter(QObject *object, QEvent *event)
{
    // The popup exists from the first name on, and gets the keys while it is seen.
    const int key = object != m_text && event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
    const bool isTab = key == Qt::Key_Tab, isEnter = key == Qt::Key_Return || key == Qt::Key_Enter;
    const QModelIndex chosen = isTab || isEnter ? popup()->currentIndex() : QModelIndex();
    if (!isTab && !chosen.isValid())
        return QCompleter::eventFilter(object, event);
    popup()->hide();
    // Only Tab gets here without a chosen row, and then takes the first.
    insert((chosen.isValid() ? chosen : popup()->model()->index(0, 0)).data().toString());
    return true;
}
