/*
 * Shows the slides as one text, a block for each outline paragraph, and sends typing, pasting,
 * cutting and indenting to the Outline instead of QTextEdit's own document. An edit runs through
 * change(), which wraps it in a transaction of the presentation's undo history and then lets
 * show() replace the blocks that differ. Changes from elsewhere come in by refresh(), which reads
 * the slides again when the change count has moved. m_shown matches the blocks by number, so a
 * Place is a block number and an offset. m_busy marks the class's own work on the document, so
 * that its signals aren't taken for the user's.
 */
#include "vyn/ui/views/outline/outline_edit.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/dialog/message_box.h"
#include "core/app/style/draw_help.h"
#include "core/base/strings.h"
#include "core/edit/drawing_session.h"
#include "core/layer/view.h"
#include "core/maths/math_tree.h"
#include "core/runtime/texts.h"
#include "core/text/text_ids.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/slides/slide.h"

#include <QAbstractTextDocumentLayout>
#include <QClipboard>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QMimeData>
#include <QPainter>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QTextBlock>

namespace {

constexpr int Beside = 46, LevelStep = 16; // unscaled pixels: number and slide sign, and what a level is moved in

/// As long as the stored one, so that places agree.
QString displayed(QString text)
{
    // Equations show their letters, with thin spaces between the parts.
    constexpr QChar Nothing(0x200B), ThinSpace(0x2009);
    text.replace(QChar(omath::StartMark), Nothing).replace(QChar(omath::EndMark), ThinSpace);
    // A line separator breaks the line within its block. A newline would begin another block, and
    // block numbers would no longer match m_shown.
    return text.replace(QChar(TxLineBreak), QChar::LineSeparator);
}

// change() gives this name to its steps whatever they do, so pastes and indents carry it too.
const NamedText kTyping { "zav_drawing", "Typing", "DRAWING2_KEY_TYPE" };
const NamedText kLosesContent { "vyn_vynuil",
    "This operation will delete a slide and its note page and graphics. Do you want to continue?",
    "VY_OUTLINEEDIT_CanDeleteSlide" };

}

KxOutlineEdit::KxOutlineEdit(IKVynView *slideView, QWidget *parent)
    : QTextEdit(parent)
    , m_slideView(slideView)
{
    setFrameShape(QFrame::NoFrame);
    setAcceptRichText(false);
    // Undo keys go to the presentation's history; a second one here would bring back text that the
    // slides don't hold.
    setUndoRedoEnabled(false);
    setAcceptDrops(false);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    document()->setDocumentMargin(px(8));
    if (IKAppIdleSvr *idle = KApplication::idleSvr())
        idle->add(this, true);
    connect(this, &QTextEdit::cursorPositionChanged, this, &KxOutlineEdit::onCaretMoved);
    // Whatever the toolkit did to the text by itself is taken back.
    connect(document(), &QTextDocument::contentsChanged, this, [this] {
        // With -1 the next refresh() finds another count and reads the slides again. Under m_busy
        // the change came from this class and needs no new reading.
        if (!m_busy)
            m_changeCount = -1;
    });
}

KVPresentation *KxOutlineEdit::presentation() const
{
    return static_cast<KVPresentation *>(static_cast<IKPresentation *>(m_slideView->GetPresentation()));
}

// ---- What is shown ----

void KxOutlineEdit::format(int number)
{
    const Outline::Paragraph &paragraph = m_shown[size_t(number)];
    QTextCursor cursor(document()->findBlockByNumber(number));
    QTextBlockFormat block;
    // Titles have level 0 and stand at 46. Texts get 12 more for their dot and 16 for each level
    // after the first: level 1 stands at 58, level 2 at 74, before scaling.
    block.setLeftMargin(px(Beside + qMax(0, paragraph.level - 1) * LevelStep + (paragraph.level ? 12 : 0)));
    block.setTopMargin(px(paragraph.startsSlide() ? 8 : 1));
    cursor.setBlockFormat(block);
    QTextCharFormat letters;
    letters.setFontWeight(paragraph.level ? QFont::Normal : QFont::DemiBold);
    // An empty block has no letters to select, so the weight is also set for the block itself.
    cursor.setBlockCharFormat(letters);
    cursor.select(QTextCursor::BlockUnderCursor);
    cursor.setCharFormat(letters);
}

/// Only what differs is laid out anew: a letter must not cost more in a long presentation.
void KxOutlineEdit::show(const std::vector<Outline::Paragraph> &wanted)
{
    const auto isSame = [](const Outline::Paragraph &a, const Outline::Paragraph &b) {
        return a.level == b.level && a.text == b.text && a.startsSlide() == b.startsSlide();
    };
    // A document without text still has one block, hence at least 1. Another count means that
    // m_shown can't be matched to blocks by number, and all is written anew.
    const bool isWhole = document()->blockCount() == qMax(1, int(m_shown.size()));
    size_t same = 0, behind = 0;
    while (isWhole && same < wanted.size() && same < m_shown.size() && isSame(wanted[same], m_shown[same])
        && document()->findBlockByNumber(int(same)).text() == displayed(wanted[same].text))
        ++same;
    // The paragraphs counted at the front are left out here, so none counts twice. When A, A
    // becomes A, A, A, the front takes two, nothing of the old list is left for the back, and one
    // fresh paragraph remains.
    while (isWhole && behind < wanted.size() - same && behind < m_shown.size() - same
        && isSame(wanted[wanted.size() - 1 - behind], m_shown[m_shown.size() - 1 - behind]))
        ++behind;
    // If the third of five paragraphs is split, two are the same in front and two behind: fresh is
    // 2 and old is 1, so one block gives way to two.
    const size_t fresh = wanted.size() - same - behind, old = m_shown.size() - same - behind;
    // Taken over even if no text differs, because isSame() leaves out the slide's index, which the
    // caret and the painted numbers depend on.
    m_shown = wanted;
    if (!fresh && !old && isWhole)
        return;
    const QScopedValueRollback<bool> busy(m_busy, true);
    QStringList lines;
    for (size_t i = same; i < same + fresh; ++i)
        lines.append(displayed(wanted[i].text));
    QTextCursor cursor(document());
    cursor.beginEditBlock();
    if (!isWhole || (!same && !behind)) {
        cursor.select(QTextCursor::Document);
        cursor.insertText(lines.join(QLatin1Char('\n')));
    } else if (behind) {
        // Replaces from the start of the first old block to the start of the first kept one
        // behind. The fresh text ends with a newline so that the kept block stays a block of its
        // own; without fresh text this just deletes.
        cursor.setPosition(document()->findBlockByNumber(int(same)).position());
        cursor.setPosition(document()->findBlockByNumber(int(same + old)).position(), QTextCursor::KeepAnchor);
        cursor.insertText(fresh ? lines.join(QLatin1Char('\n')) + QLatin1Char('\n') : QString());
    } else {
        const QTextBlock last = document()->findBlockByNumber(int(same) - 1);
        // Nothing is kept behind, so the newline comes first. A block's length counts its
        // separator; starting one before the end takes that separator along, and deleting the last
        // paragraphs leaves no empty block.
        cursor.setPosition(last.position() + last.length() - 1);
        cursor.movePosition(QTextCursor::End, QTextCursor::KeepAnchor);
        cursor.insertText(fresh ? QLatin1Char('\n') + lines.join(QLatin1Char('\n')) : QString());
    }
    // One block more than the fresh ones, since replacing text across a block's edge can leave the
    // next block with its neighbour's format.
    for (size_t i = same; i < qMin(wanted.size(), same + fresh + 1); ++i)
        format(int(i));
    cursor.endEditBlock();
}

void KxOutlineEdit::refresh()
{
    KVPresentation *presentation = this->presentation();
    // While m_busy is set an edit or a layout is half done, and reading the slides then would
    // replace the paragraphs in use.
    if (!presentation || !presentation->coreDocument() || m_busy)
        return;
    if (!m_outline)
        m_outline = std::make_unique<Outline>(presentation->coreDocument());
    // exchange() stores the new count and returns the old one, so an unchanged presentation costs
    // one comparison and no reading.
    if (std::exchange(m_changeCount, presentation->changeCount()) != presentation->changeCount()) {
        m_outline->read();
        show(m_outline->paragraphs());
    }
    setReadOnly(presentation->IsReadOnly());
    // With the focus here the caret leads and the view follows; without it the view leads. Both at
    // once would pull the caret away from the writer.
    if (!hasFocus())
        followShownSlide();
}

void KxOutlineEdit::followShownSlide()
{
    const auto selection = zbase::queryInterface<IKSelectionInfo>(m_slideView->GetSelection());
    zbase::tv_stdptr<ISlide> slide;
    int index = -1;
    if (!selection || selection->GetDisplayedSlide(slide.put()) != S_OK || FAILED(slide->getIndex(&index)))
        return;
    const size_t caret = size_t(textCursor().blockNumber());
    // A caret that is already somewhere in the slide stays there instead of jumping to the slide's
    // first paragraph.
    if (caret < m_shown.size() && m_shown[caret].slide == index)
        return;
    for (size_t i = 0; i < m_shown.size(); ++i) {
        if (m_shown[i].slide != index)
            continue;
        // Keeps onCaretMoved() from answering this move, which showEvent() can cause even while
        // the text has the focus.
        const QScopedValueRollback<bool> busy(m_busy, true);
        setTextCursor(QTextCursor(document()->findBlockByNumber(int(i))));
        return;
    }
}

void KxOutlineEdit::onCaretMoved()
{
    if (m_busy || !hasFocus() || !m_outline)
        return;
    const Place caret = placeAt(textCursor().position());
    if (!textCursor().hasSelection() && m_outline->caretMoved(caret)) {
        const int position = textCursor().position();
        show(m_outline->paragraphs());
        QTextCursor cursor = textCursor();
        cursor.setPosition(qMin(position, document()->characterCount() - 1));
    }
    showSlideOfCaret();
}

void KxOutlineEdit::showSlideOfCaret()
{
    const auto selection = zbase::queryInterface<IKSelectionInfo>(m_slideView->GetSelection());
    if (!selection || size_t(textCursor().blockNumber()) >= m_shown.size())
        return;
    ISlide *slide = presentation()->coreDocument()->slides()->item(m_shown[size_t(textCursor().blockNumber())].slide);
    zbase::tv_stdptr<ISlide> shown;
    // A slide that is displayed already isn't selected again, so typing within it leaves the
    // view's selection alone.
    if (slide && (selection->GetDisplayedSlide(shown.put()) != S_OK || shown.get() != slide))
        selection->SelectSlide(slide, 0);
}

void KxOutlineEdit::paintEvent(QPaintEvent *event)
{
    QTextEdit::paintEvent(event);
    QPainter painter(viewport());
    painter.setRenderHint(QPainter::Antialiasing);
    const QColor quiet = KDrawHelpFunc::getColorFromTheme(
        this, QStringLiteral("CommonThemePalette"), QStringLiteral("zd-color-text-secondary"), Qt::gray);
    int firstNumber = 1;
    presentation()->coreDocument()->pageSetup()->getFirstSlideNumber(&firstNumber);
    const size_t caret = size_t(textCursor().blockNumber());
    const int current = caret < m_shown.size() ? m_shown[caret].slide : -1;
    const QPoint scrolled(horizontalScrollBar()->value(), verticalScrollBar()->value());
    // Begins with the block at the top of the viewport and stops below its bottom, so painting
    // costs what is visible, not the whole presentation.
    for (QTextBlock block = cursorForPosition(QPoint(0, 0)).block(); block.isValid(); block = block.next()) {
        const size_t number = size_t(block.blockNumber());
        const QRectF area = document()->documentLayout()->blockBoundingRect(block).translated(-scrolled);
        if (area.top() > viewport()->height() || number >= m_shown.size())
            break;
        const Outline::Paragraph &paragraph = m_shown[number];
        // Signs stand beside the first line, also when a paragraph wraps. A block that isn't laid
        // out yet gets the font's height.
        const QTextLine line = block.layout()->lineCount() ? block.layout()->lineAt(0) : QTextLine();
        const double height = line.isValid() ? line.height() : fontMetrics().height();
        const double middle = area.top() + height / 2;
        painter.setPen(paragraph.slide == current ? palette().highlight().color() : quiet);
        if (paragraph.startsSlide()) {
            // Slides are counted from 0: with a first number of 5, the slide at index 2 shows 7.
            const QString label = QString::number(paragraph.slide + firstNumber);
            painter.drawText(QRectF(0, middle - height / 2, px(26), height), Qt::AlignRight | Qt::AlignVCenter, label);
            painter.setBrush(Qt::NoBrush);
            painter.drawRoundedRect(QRectF(px(32), middle - px(4), px(13), px(9)), px(1.5), px(1.5));
        } else if (paragraph.level && !paragraph.text.isEmpty()) {
            painter.setPen(Qt::NoPen);
            painter.setBrush(quiet);
            // The dot's middle is 9 to the left of the text: at level 1 that is 58 + 8 - 9 = 57
            // before scaling.
            const double left = block.blockFormat().leftMargin() + document()->documentMargin() - px(9);
            painter.drawEllipse(QPointF(left, middle), px(1.75), px(1.75));
        }
    }
}

bool KxOutlineEdit::event(QEvent *event)
{
    // Nothing here listens to the presentation, so this event is what brings in changes made
    // elsewhere while the text is visible.
    if (int(event->type()) == IdleRefreshEvent)
        refresh();
    return QTextEdit::event(event);
}

void KxOutlineEdit::showEvent(QShowEvent *event)
{
    refresh();
    // refresh() follows the slide only without the focus; on showing, the caret goes there in
    // either case.
    followShownSlide();
    QTextEdit::showEvent(event);
}

// ---- Changes ----

KxOutlineEdit::Place KxOutlineEdit::placeAt(int position) const
{
    const QTextBlock block = document()->findBlock(position);
    return { block.blockNumber(), position - block.position() };
}

int KxOutlineEdit::positionOf(Place place) const
{
    const QTextBlock block = document()->findBlockByNumber(place.paragraph);
    // The length counts the separator, so length - 1 is the place behind the last letter. In
    // "text", of length 5, an offset of 9 ends at 4. A paragraph that doesn't exist gives the
    // start of the document.
    return block.isValid() ? block.position() + qMin(place.offset, block.length() - 1) : 0;
}

void KxOutlineEdit::change(Joining joining, const std::function<Place()> &edit)
{
    refresh();
    KVPresentation *presentation = this->presentation();
    if (!m_outline || !presentation || isReadOnly())
        return;
    IKTextTransactionTool &undo = presentation->undo();
    // Asked before StartTrans(), while the caret and the undo count are still those of the last
    // step. After "F" is typed at 0, m_typedAt is 1; an "i" typed at 1 with no step in between
    // merges with it.
    const bool goesOn = joining == JoinTyping && m_typedAt == textCursor().position() && undo.GetUndoCount() == m_undoCount;
    if (FAILED(undo.StartTrans(1)))
        return;
    Place caret;
    {
        const QScopedValueRollback<bool> busy(m_busy, true);
        caret = edit();
    }
    undo.CommitTrans(kTyping.characters(), goesOn ? CommitMerge : CommitStep, 0);
    // Takes note of the own change, so that the next refresh() doesn't read again what m_outline
    // already holds.
    m_changeCount = presentation->changeCount();
    show(m_outline->paragraphs());
    QTextCursor cursor = textCursor();
    // Must follow show(): the place is turned into a position by the blocks that are there now.
    cursor.setPosition(positionOf(caret));
    setTextCursor(cursor);
    ensureCursorVisible();
    showSlideOfCaret();
    m_typedAt = joining == JoinTyping ? cursor.position() : -1;
    m_undoCount = undo.GetUndoCount();
}

bool KxOutlineEdit::mayDelete(int firstSlide, int lastSlide)
{
    return !m_outline->wouldLoseContent(firstSlide, lastSlide)
        || KxApplication::messageBox(kLosesContent.text(), BoxOkCancel | BoxInformation) == AnswerOk;
}

bool KxOutlineEdit::mayReplace(Place from, Place to)
{
    refresh();
    // Also covers a presentation that couldn't be read: m_shown is filled from m_outline, so while
    // it has paragraphs there is an outline to ask.
    if (m_shown.empty())
        return true;
    int first = 0, last = 0;
    return !m_outline->slidesThatGo(from, to, &first, &last) || mayDelete(first, last);
}

void KxOutlineEdit::write(const QString &text)
{
    const Place from = selectionStart(), to = selectionEnd();
    // The question comes before change(), so no transaction is open while people think. Text at a
    // bare caret may join the step before; text over a selection is a step of its own.
    if (mayReplace(from, to))
        change(from == to ? JoinTyping : OwnStep, [&] { return m_outline->replace(from, to, text); });
}

void KxOutlineEdit::indent(int by)
{
    refresh();
    const Place from = selectionStart(), to = selectionEnd(), caret = placeAt(textCursor().position());
    if (!m_outline || !m_outline->canIndent(from.paragraph, to.paragraph, by))
        return;
    int firstTitle = -1, lastTitle = -1;
    for (int i = from.paragraph; i <= to.paragraph; ++i) {
        // Only titles matter here, because moving one in can cost its slide. With the titles of
        // slides 2 and 3 selected, mayDelete() gets 2 and 3; without titles firstTitle stays -1
        // and nobody is asked.
        if (m_shown[size_t(i)].level)
            continue;
        lastTitle = m_shown[size_t(i)].slide;
        firstTitle = firstTitle < 0 ? lastTitle : firstTitle;
    }
    if (firstTitle < 0 || mayDelete(firstTitle, lastTitle))
        change(OwnStep, [&] { return m_outline->indent(from.paragraph, to.paragraph, by, caret); });
}

void KxOutlineEdit::cutSelection()
{
    if (!textCursor().hasSelection())
        return;
    // Before write(), which removes the selection that is copied.
    copy();
    write(QString());
}

bool KxOutlineEdit::canInsertFromMimeData(const QMimeData *source) const
{
    return source->hasText();
}

void KxOutlineEdit::insertFromMimeData(const QMimeData *source)
{
    const Place from = selectionStart(), to = selectionEnd();
    if (source->hasText() && mayReplace(from, to))
        change(OwnStep, [&] { return m_outline->paste(from, to, source->text()); });
}

void KxOutlineEdit::inputMethodEvent(QInputMethodEvent *event)
{
    // What is being composed is shown at the caret, and only what is done goes to the slides.
    const QString done = event->commitString();
    const QInputMethodEvent composing(event->preeditString(), event->attributes());
    {
        // Keeps what the base class signals while composing away from onCaretMoved() and the
        // change count.
        const QScopedValueRollback<bool> busy(m_busy, true);
        QInputMethodEvent copy = composing;
        QTextEdit::inputMethodEvent(&copy);
    }
    if (!done.isEmpty())
        write(done);
    event->accept();
}

void KxOutlineEdit::keyPressEvent(QKeyEvent *event)
{
    event->accept();
    IKTextTransactionTool &undo = presentation()->undo();
    if (event->matches(QKeySequence::Undo) || event->matches(QKeySequence::Redo)) {
        event->matches(QKeySequence::Undo) ? undo.Undo(0, 1) : undo.Redo(0, 1);
        // An undo and a redo bring the count back to m_undoCount, so the count alone wouldn't stop
        // the next letter from joining the old step.
        m_typedAt = -1;
        return refresh();
    }
    if (event->matches(QKeySequence::Cut))
        return cutSelection();
    if (event->matches(QKeySequence::Paste)) {
        if (const QMimeData *data = QGuiApplication::clipboard()->mimeData())
            insertFromMimeData(data);
        return;
    }
    const Qt::KeyboardModifiers keys = event->modifiers() & ~Qt::KeypadModifier;
    switch (event->key()) {
    case Qt::Key_Tab:
        return indent(1);
    case Qt::Key_Backtab:
        return indent(-1);
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (keys & Qt::ShiftModifier)
            return write(QString(QChar(TxLineBreak)));
        if (textCursor().hasSelection())
            write(QString());
        // The place is read inside the edit, after write() and the refresh in change() may have
        // moved it.
        return change(OwnStep, [this, keys] {
            return keys & Qt::ControlModifier ? m_outline->goOn(selectionStart()) : m_outline->breakParagraph(selectionStart());
        });
    case Qt::Key_Backspace:
    case Qt::Key_Delete: {
        QTextCursor cursor = textCursor();
        const bool back = event->key() == Qt::Key_Backspace, word = keys & Qt::ControlModifier;
        // Extends a copy, so the visible caret stays until the edit is done. Backspace at the
        // start of "more!" below "text" selects from offset 4 of the upper paragraph to 0 of the
        // lower, which joins them. At the document's edge nothing gets selected and nothing
        // happens.
        if (!cursor.hasSelection())
            cursor.movePosition(back ? word ? QTextCursor::PreviousWord : QTextCursor::PreviousCharacter
                                    : word ? QTextCursor::NextWord : QTextCursor::NextCharacter,
                QTextCursor::KeepAnchor);
        const Place from = placeAt(cursor.selectionStart()), to = placeAt(cursor.selectionEnd());
        if (cursor.hasSelection() && mayReplace(from, to))
            change(OwnStep, [&] { return m_outline->replace(from, to, QString()); });
        return;
    }
    }
    const QString text = event->text();
    // Shortcuts and caret keys fail this test and go on to the base class, which handles copying
    // and moving.
    const bool types = !text.isEmpty() && text.at(0).isPrint() && !(keys & (Qt::ControlModifier | Qt::MetaModifier));
    if (types)
        return write(text);
    QTextEdit::keyPressEvent(event);
}

void KxOutlineEdit::contextMenuEvent(QContextMenuEvent *event)
{
    QMenu menu(this);
    // When the presentation can't be written, copying and selecting all remain.
    const bool selected = textCursor().hasSelection(), canWrite = !isReadOnly();
    const auto add = [&menu](const QString &text, bool enabled, const std::function<void()> &run) {
        menu.addAction(text, run)->setEnabled(enabled);
    };
    const int first = selectionStart().paragraph, last = selectionEnd().paragraph;
    add(tr("Cu&t"), selected && canWrite, [this] { cutSelection(); });
    add(tr("&Copy"), selected, [this] { copy(); });
    add(tr("&Paste"), canWrite && canPaste(), [this] { insertFromMimeData(QGuiApplication::clipboard()->mimeData()); });
    menu.addSeparator();
    // Greys out moves that the outline would refuse. indent() asks again, as the slides may change
    // while the menu is open.
    add(tr("P&romote"), canWrite && m_outline && m_outline->canIndent(first, last, -1), [this] { indent(-1); });
    add(tr("&Demote"), canWrite && m_outline && m_outline->canIndent(first, last, 1), [this] { indent(1); });
    menu.addSeparator();
    add(tr("Select &All"), true, [this] { selectAll(); });
    menu.exec(event->globalPos());
}
