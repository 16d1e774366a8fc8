/*
 * Holds a comment's text as plain words of at most 32000 characters. Typing and pasting are
 * measured against room() beforehand, and checkTextLength cuts whatever still gets past when the
 * document changes. Keys that the base class leaves alone and that look like commands go out as
 * commandPressed.
 */
#include "vyn/ui/comments/comment_edit.h"

#include "core/app/style/style.h"

#include <QKeyEvent>
#include <QMimeData>
#include <QTextDocumentFragment>

constexpr int LongestText = 32000;

KxCommentEdit::KxCommentEdit(QWidget *parent)
    : QTextEdit(parent)
{
    setObjectName(QStringLiteral("qs_pn_CommentEdit"));
    setAccessibleName(tr("Comment"));
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setContextMenuPolicy(Qt::NoContextMenu);
    setAcceptRichText(false);
    QFont small = font();
    small.setPixelSize(int(KQIVStyle::dpiScaled(12)));
    setFont(small);
    connect(document(), &QTextDocument::contentsChanged, this, &KxCommentEdit::checkTextLength);
}

int KxCommentEdit::room() const
{
    // characterCount() includes the closing paragraph separator, so an empty box counts 1 and has
    // 32000 left.
    return LongestText - (document()->characterCount() - 1);
}

void KxCommentEdit::checkTextLength()
{
    // setPlainText brings this slot back; by then room() is 0 and it ends.
    if (room() < 0)
        setPlainText(toPlainText().left(LongestText));
}

QMimeData *KxCommentEdit::createMimeDataFromSelection() const
{
    auto *data = new QMimeData;
    if (m_letsCopy) // a drag asks, too
        data->setText(textCursor().selection().toPlainText());
    return data;
}

void KxCommentEdit::insertFromMimeData(const QMimeData *source)
{
    // A paste replaces the selection, whose length is added: with 10 free and 5 selected, 15
    // characters fit.
    if (source->hasText())
        textCursor().insertText(source->text().left(qMax(0, room() + textCursor().selectedText().size())));
}

void KxCommentEdit::keyPressEvent(QKeyEvent *event)
{
    const bool writes = !event->text().isEmpty() && event->text().at(0).isPrint()
        && !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier));
    if (writes && room() <= 0 && !textCursor().hasSelection())
        return;
    if (!m_letsCopy && (event->matches(QKeySequence::Copy) || event->matches(QKeySequence::Cut)))
        return;
    QTextEdit::keyPressEvent(event);
    // Control characters such as the one of Ctrl+S are text, too; Ctrl by itself has none.
    const bool isCommand = (event->modifiers() & Qt::ControlModifier && !event->text().isEmpty()) || (event->key() >= Qt::Key_F1 && event->key() <= Qt::Key_F12);
    if (event->isAccepted() || !isCommand)
        return;
    event->accept();
    Q_EMIT commandPressed(QKeySequence(int(event->modifiers()) | event->key()));
}

void KxCommentEdit::inputMethodEvent(QInputMethodEvent *event)
{
    if (room() > 0)
        QTextEdit::inputMethodEvent(event);
}
