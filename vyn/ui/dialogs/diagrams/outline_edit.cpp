/*
 * Edits a diagram's points as text blocks, one block for a point, with its level in the block's
 * indent and its id in the block's user data. lines() and setLines() translate between these
 * blocks and the outline, while keys, pasting and the menu work on the blocks themselves and have
 * to keep levels and ids with the right words. A line that was added here has a null id until
 * setIds() gives it one. Programmatic refills by setLines() are silent; edits by the user are
 * announced by textChanged.
 */
#include "vyn/ui/dialogs/diagrams/outline_edit.h"

#include "core/app/command/undo_command.h"
#include "core/app/popup/show_menu.h"
#include "core/layer/command_ids.h"
#include "core/text/text_services.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/io/html/import_html.h"

#include <QAbstractTextDocumentLayout>
#include <QContextMenuEvent>
#include <QMenu>
#include <QMimeData>
#include <QPainter>
#include <QScrollBar>

#include <algorithm>
#include <memory>

using drawing::smartart::OutlineLine;

namespace {

constexpr ULONG UndoCommand = CmdUndo, RedoCommand = CmdRedo;
// The width of one level and also the margin of the document, so that even a line of level 0 has
// room for its dot at the front. paintEvent() relies on both being equal.
constexpr int Indent = 18;

/// Which point a line shows.
struct PointOfLine : QTextBlockUserData {
    explicit PointOfLine(const QString &id)
        : id(id)
    {
    }
    // A block owns its user data and deletes it when it gets another, so an id is changed by
    // setting a new object.
    const QString id;
};

// The cast holds because this file puts nothing but PointOfLine into the blocks. Lines without
// user data are new and give a null id.
QString idOf(const QTextBlock &block)
{
    const auto *point = static_cast<PointOfLine *>(block.userData());
    return point ? point->id : QString();
}

int levelOf(const QTextBlock &block)
{
    return block.blockFormat().indent();
}

// The cursor is a copy, so the caller's one stays where it is. Merging leaves the reading
// direction of the block alone, and levels below 0 become 0.
void setLevel(QTextCursor cursor, int level)
{
    QTextBlockFormat format;
    format.setIndent(std::max(0, level));
    cursor.mergeBlockFormat(format);
}

/// Lists of other programs say their levels in their markup only.
std::vector<OutlineLine> listIn(const QMimeData *data)
{
    // Stays or becomes empty for whatever is no list, which makes insertFromMimeData() take the
    // plain text instead.
    std::vector<OutlineLine> lines;
    bool isList = false, hasHeads = false;
    const KImportHtml page(htmlIn(data), {}, KImportHtml::OnlyText);
    for (const HtmlPiece &piece : page.pieces()) {
        // One piece that is not text, and the whole page does not count as an outline.
        if (piece.kind != HtmlPiece::Text)
            return {};
        for (const HtmlParagraph &paragraph : piece.paragraphs) {
            QString text;
            for (const HtmlRun &run : paragraph.runs)
                text += run.text;
            // Tabs mean levels in copied text, so none may remain among the words.
            text = text.replace(QLatin1Char('\t'), QLatin1Char(' ')).trimmed();
            if (text.isEmpty())
                continue;
            const bool isPoint = paragraph.list != HtmlParagraph::NoList;
            isList |= isPoint;
            hasHeads |= !isPoint;
            // Ordinary paragraphs are heads at level 0 and points start at 1 below them. Breaks
            // inside a point become the \v that outlines use, as a newline would part it into two.
            lines.push_back({ isPoint ? paragraph.level + 1 : 0, text.replace(QLatin1Char('\n'), QLatin1Char('\v')), {} });
        }
    }
    // Without heads there is nothing for the points to lie below, so all rise by one: levels 1, 2,
    // 2 become 0, 1, 1.
    for (OutlineLine &line : lines)
        line.level -= hasHeads ? 0 : 1;
    return isList ? lines : std::vector<OutlineLine>();
}

/// Tabs before the words are levels.
std::vector<OutlineLine> linesIn(QString text)
{
    std::vector<OutlineLine> lines;
    // The pairs go first; otherwise \r\n would turn into two breaks with an empty point between
    // them.
    text.replace(QLatin1String("\r\n"), QLatin1String("\n")).replace(QLatin1Char('\r'), QLatin1Char('\n'));
    // Even an empty text gives one line, so the result has a front that insertFromMimeData() can
    // read.
    for (const QString &line : text.split(QLatin1Char('\n'))) {
        // "\t\tCarla" has its first other letter at 2, so it is "Carla" at level 2. Tabs further
        // on become spaces.
        const auto word = std::find_if(line.begin(), line.end(), [](QChar letter) { return letter != QLatin1Char('\t'); });
        const int level = int(word - line.begin());
        lines.push_back({ level, line.mid(level).replace(QLatin1Char('\t'), QLatin1Char(' ')), {} });
    }
    return lines;
}

}

OutlineEdit::OutlineEdit(QWidget *parent)
    : QTextEdit(parent)
{
    setAcceptRichText(false);
    setUndoRedoEnabled(false); // the document's own steps count
    document()->setIndentWidth(Indent);
    document()->setDocumentMargin(Indent);
    connect(this, &QTextEdit::textChanged, this, &OutlineEdit::turnLines);
}

void OutlineEdit::turnLines()
{
    // Changing a block's format counts as a change of the text and would call this method again.
    const QSignalBlocker quiet(this);
    TxReading reading = TxReading::Unknown;
    for (QTextBlock block = document()->begin(); block.isValid(); block = block.next()) {
        // The reading found so far is handed along for lines whose own words do not settle it.
        const bool isToLeft = txIsReadToLeft(block.text(), [=] { return reading; });
        if (isToLeft != (block.textDirection() == Qt::RightToLeft)) {
            QTextBlockFormat format;
            format.setLayoutDirection(isToLeft ? Qt::RightToLeft : Qt::LeftToRight);
            QTextCursor(block).mergeBlockFormat(format);
        }
        // Empty lines settle nothing. A line read to the left turns the reading for those after
        // it, and a later line read to the right does not turn it back.
        reading = isToLeft ? TxReading::ToLeft : reading == TxReading::Unknown && !block.text().isEmpty() ? TxReading::ToRight : reading;
    }
}

std::vector<OutlineLine> OutlineEdit::lines() const
{
    std::vector<OutlineLine> lines;
    // Within a block a break is Qt's line separator, within an outline it is \v; setLines()
    // translates the other way.
    for (QTextBlock block = document()->begin(); block.isValid(); block = block.next())
        lines.push_back({ levelOf(block), block.text().replace(QChar::LineSeparator, QLatin1Char('\v')), idOf(block) });
    // The empty line of an empty diagram is no point.
    if (lines.size() == 1 && lines.front().text.isEmpty() && lines.front().id.isNull())
        lines.clear();
    return lines;
}

void OutlineEdit::setLines(const std::vector<OutlineLine> &lines)
{
    // Filling the editor is not typing and must not reach those who listen to textChanged. That
    // also silences turnLines(), hence the call by hand below.
    const QSignalBlocker quiet(this);
    const int position = textCursor().position();
    clear();
    QTextCursor cursor(document());
    // clear() leaves one empty block, which takes the first line. A new block inherits the indent
    // of the one before, so the level is set for all lines, even for those at 0.
    for (size_t i = 0; i < lines.size(); ++i) {
        if (i)
            cursor.insertBlock();
        QString text = lines[i].text;
        cursor.insertText(text.replace(QLatin1Char('\v'), QChar(QChar::LineSeparator)));
        setLevel(cursor, lines[i].level);
    }
    setIds(lines);
    turnLines();
    // The new text may be shorter. characterCount() includes the final block end, so the last
    // valid position is one less.
    cursor.setPosition(qMin(position, document()->characterCount() - 1));
    setTextCursor(cursor);
}

void OutlineEdit::setIds(const std::vector<OutlineLine> &lines)
{
    // Lines and blocks are paired by order alone, so the list has to match what is shown. Words
    // and cursor stay untouched; lines beyond the last block are ignored.
    QTextBlock block = document()->begin();
    for (const OutlineLine &line : lines) {
        if (block.isValid())
            block.setUserData(new PointOfLine(line.id));
        block = block.next();
    }
}

void OutlineEdit::setHidden(const QStringList &points)
{
    m_hidden = points;
    // The crosses are painted, not part of the text, so nothing else would redraw them.
    viewport()->update();
}

void OutlineEdit::keyPressEvent(QKeyEvent *event)
{
    // The order counts: an empty line that waits below is used before a new one is added to a
    // team. Backspace at the start of an indented line raises it, or deletes it if it is empty; at
    // level 0 it joins the line with the one before as usual. What falls through to QTextEdit may
    // delete across lines and is therefore wrapped in keepLine().
    if (event->matches(QKeySequence::Undo))
        run(UndoCommand);
    else if (isRedoKey(event))
        run(RedoCommand);
    else if (event->key() == Qt::Key_Tab)
        shift(1);
    else if (event->key() == Qt::Key_Backtab)
        shift(-1);
    else if (event->matches(QKeySequence::InsertParagraphSeparator) && isEmptyLineNext())
        moveCursor(QTextCursor::NextBlock); // filled before there are more
    else if (event->matches(QKeySequence::InsertParagraphSeparator) && isTeamNext())
        addToTeam();
    else if (event->key() == Qt::Key_Backspace && !textCursor().hasSelection() && textCursor().atBlockStart() && levelOf(textCursor().block()))
        textCursor().atBlockEnd() ? textCursor().deletePreviousChar() : shift(-1); // an empty line goes
    else
        keepLine([&] { QTextEdit::keyPressEvent(event); });
}

void OutlineEdit::contextMenuEvent(QContextMenuEvent *event)
{
    QMenu *menu = createStandardContextMenu(event->pos());
    // Cut and Delete of this menu do not pass through keyPressEvent(), so the chosen lines are
    // noted before it opens and put right once an action has run.
    connect(menu, &QMenu::triggered, this, [keep = lineKeeper()] { keep(); });
    showMenu(menu, event->globalPos());
}

void OutlineEdit::paintEvent(QPaintEvent *event)
{
    QTextEdit::paintEvent(event);
    QPainter painter(viewport());
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(palette().text());
    // Blocks are measured in the document, but painting happens in the viewport, which may be
    // scrolled.
    const QPointF shift(-horizontalScrollBar()->value(), -verticalScrollBar()->value());
    const double radius = fontMetrics().height() / 8.0;
    for (QTextBlock block = document()->begin(); block.isValid(); block = block.next()) {
        const QRectF box = document()->documentLayout()->blockBoundingRect(block).translated(shift);
        // Half an indent before the words: 9 at level 0, 27 at level 1, 45 at level 2. Lines read
        // to the left are mirrored in the width of the document.
        const double inside = Indent + levelOf(block) * Indent - Indent / 2.0;
        const double x = block.textDirection() == Qt::RightToLeft ? document()->size().width() - inside : inside;
        const QPointF middle(x + shift.x(), box.top() + fontMetrics().height() / 2.0);
        const QString id = idOf(block);
        // A line without an id has no point yet that could be hidden, so it gets a dot.
        if (id.isNull() || !m_hidden.contains(id)) {
            painter.drawEllipse(middle, radius, radius);
            continue;
        }
        const QPointF corner(radius * 1.5, radius * 1.5), other(corner.x(), -corner.y());
        painter.setPen(QPen(Qt::red, radius * 0.8));
        painter.drawLine(middle - corner, middle + corner);
        painter.drawLine(middle - other, middle + other);
        // The dots that follow are drawn without an outline.
        painter.setPen(Qt::NoPen);
    }
}

bool OutlineEdit::isEmptyLineNext() const
{
    const QTextBlock block = textCursor().block(), next = block.next();
    // The line itself must have words, so Enter in an empty line still adds one.
    return textCursor().atBlockEnd() && !block.text().isEmpty() && next.isValid() && next.text().isEmpty();
}

bool OutlineEdit::isTeamNext() const
{
    const QTextBlock block = textCursor().block(), next = block.next();
    return !textCursor().hasSelection() && textCursor().atBlockEnd() && next.isValid() && levelOf(next) > levelOf(block);
}

void OutlineEdit::addToTeam()
{
    // Read before the insertion, after which the next block is the new line itself. Enter behind
    // "Eva" in "Eva -Paul" gives "Eva - -Paul"; at Eva's own level the new line would take Paul
    // away from her.
    const int level = levelOf(textCursor().block().next());
    // A copy of the cursor inserts, but the editor's own stands at the same place and is pushed
    // along, so textCursor() is in the new line afterwards.
    textCursor().insertBlock();
    setLevel(textCursor(), level);
    ensureCursorVisible();
}

void OutlineEdit::shift(int by)
{
    const QTextCursor chosen = textCursor();
    const QTextBlock first = document()->findBlock(chosen.selectionStart()), last = document()->findBlock(chosen.selectionEnd());
    // The highest of the chosen lines decides what lies below them: the lines after the last one,
    // until one is at this level or above.
    int top = levelOf(last);
    for (QTextBlock block = first; block != last; block = block.next())
        top = std::min(top, levelOf(block));
    bool isBelow = false;
    QTextBlock block = first;
    for (; block.isValid(); block = block.next()) {
        if (isBelow && levelOf(block) <= top)
            break;
        // The line before has already been shifted, so a chosen team can go down together. The
        // first line of all has -1 above it and is thereby held at level 0.
        const int above = block.previous().isValid() ? levelOf(block.previous()) : -1, before = levelOf(block);
        // With Tab on Paul in "Eva -Paul --Carla", 1 + 1 is cut back to 0 + 1, so he stays. Lines
        // below the chosen ones are not bounded but follow by the same step.
        const int now = isBelow ? before + by : qBound(0, before + by, above + 1);
        setLevel(QTextCursor(block), now);
        // If the last chosen line could not move, its team must not move without it.
        if (block == last && now == before)
            break;
        isBelow |= block == last;
    }
    // The loop ended at the first line that is not part of what rose. If that is a former
    // colleague, it would now lie below the one who rose.
    if (by < 0 && top > 0 && block.isValid())
        moveBehindTeam(first.blockNumber(), block, top);
    viewport()->update();
    // moveBehindTeam() fills the editor silently, so the change is announced here.
    Q_EMIT textChanged();
}

void OutlineEdit::moveBehindTeam(int first, QTextBlock rest, int level)
{
    // The lines from first up to here have risen; those from here to end are the colleagues with
    // their teams. In "Eva Paul -Carla -Tom" with level 1, Carla would count as risen and Tom as a
    // colleague if rest is Tom.
    const int begin = rest.blockNumber();
    int end = begin, length = 0;
    for (; rest.isValid() && levelOf(rest) >= level; rest = rest.next()) {
        // A block's length includes its break, so the sum is how far the risen lines slide down in
        // the text.
        length += rest.length();
        ++end;
    }
    if (begin == end)
        return;
    // Taken before setLines(), which moves the cursor.
    const int anchor = textCursor().anchor() + length, position = textCursor().position() + length;
    std::vector<OutlineLine> all = lines();
    std::rotate(all.begin() + first, all.begin() + begin, all.begin() + end);
    setLines(all);
    QTextCursor cursor(document());
    cursor.setPosition(anchor);
    cursor.setPosition(position, QTextCursor::KeepAnchor);
    setTextCursor(cursor);
}

std::function<void()> OutlineEdit::lineKeeper()
{
    const QTextCursor chosen = textCursor();
    const QTextBlock first = document()->findBlock(chosen.selectionStart()), last = document()->findBlock(chosen.selectionEnd());
    // True when the first line is chosen from its start and some words of the last one remain. In
    // "Eva -Tom --Kim", deleting from "Tom" through "K" leaves "im", which has to stay Kim at
    // level 2.
    const bool isLastLeft = first.position() == chosen.selectionStart() && chosen.selectionEnd() < last.position() + last.length() - 1;
    const QTextBlock &kept = isLastLeft ? last : first;
    // The length that the text has if just the selection goes. Any other length later means that
    // something else happened, such as copying or typing over it, and the keeper then does
    // nothing.
    const int level = levelOf(kept), rest = document()->characterCount() - (chosen.selectionEnd() - chosen.selectionStart());
    const QString id = idOf(kept);
    const bool areSeveral = first != last;
    // Captures copies, since the blocks themselves may be gone when this runs.
    return [=] {
        if (!areSeveral || document()->characterCount() != rest)
            return;
        setLevel(textCursor(), level);
        textCursor().block().setUserData(new PointOfLine(id));
    };
}

template <class Edit>
void OutlineEdit::keepLine(Edit &&edit)
{
    // Has to come before the edit, which destroys the selection and perhaps the user data of the
    // line.
    const auto keep = lineKeeper();
    edit();
    keep();
}

// ---- Exchange with others ----

QMimeData *OutlineEdit::createMimeDataFromSelection() const
{
    const QTextCursor chosen = textCursor();
    const int start = chosen.selectionStart(), end = chosen.selectionEnd();
    std::vector<OutlineLine> lines;
    // A block that starts exactly at the end is included with no words; that is how a chosen last
    // break shows up.
    for (QTextBlock block = document()->findBlock(start); block.isValid() && block.position() <= end; block = block.next()) {
        const int from = std::max(0, start - block.position());
        // Cuts the first and the last line down to the chosen part. A break within a point becomes
        // a space, as it would be read as a new point when pasted.
        lines.push_back({ levelOf(block), block.text().mid(from, end - block.position() - from).replace(QChar::LineSeparator, QLatin1Char(' ')), {} });
    }
    // Taken out before the top level is sought, because the line behind the break is not chosen
    // and its level must not count.
    const bool endsWithBreak = lines.size() > 1 && lines.back().text.isEmpty();
    if (endsWithBreak)
        lines.pop_back();
    const auto higher = [](const OutlineLine &a, const OutlineLine &b) { return a.level < b.level; };
    // Levels are counted from the highest chosen line: 1, 2, 2 become "Paul", "\tCarla", "\tAnna".
    const int top = lines.empty() ? 0 : std::min_element(lines.begin(), lines.end(), higher)->level;
    QStringList texts;
    for (const OutlineLine &line : lines)
        texts.append(QString(line.level - top, QLatin1Char('\t')) + line.text);
    auto *data = new QMimeData;
    data->setText(texts.join(QLatin1Char('\n')) + (endsWithBreak ? QStringLiteral("\n") : QString()));
    return data;
}

void OutlineEdit::insertFromMimeData(const QMimeData *source)
{
    // Markup goes first, because the plain text of a list may have lost its levels.
    std::vector<OutlineLine> lines = listIn(source);
    if (lines.empty())
        lines = linesIn(source->text());
    // The selection goes first and by itself, so that the length check of lineKeeper() holds and
    // the remaining line has its own level and id before they are read below.
    keepLine([this] { textCursor().removeSelectedText(); });
    QTextCursor cursor = textCursor();
    cursor.beginEditBlock();
    // Asked before anything is inserted, while the cursor still stands in front of the old words.
    const bool isBeforeLine = cursor.atBlockStart() && !cursor.atBlockEnd();
    QTextBlock begin = cursor.block();
    const int level = levelOf(begin), first = lines.front().level;
    const QString id = idOf(begin);
    // The last break of copied lines parts them from the line that they come before; elsewhere it would be an empty point.
    const bool endsWithBreak = lines.size() > 1 && lines.back().text.isEmpty();
    if (endsWithBreak)
        lines.pop_back();
    // The first line joins the one with the cursor and takes its level; the others keep their
    // distance to it. Pasted at level 1, levels 0 and 1 become 1 and 2. Words behind the cursor
    // end up after the last pasted line.
    for (const OutlineLine &line : lines) {
        if (&line != &lines.front()) {
            cursor.insertBlock();
            setLevel(cursor, level + line.level - first);
        }
        QString text = line.text;
        cursor.insertText(text.replace(QLatin1Char('\v'), QChar(QChar::LineSeparator)));
    }
    // The old words move into a block of their own, and their id and level must follow them. The
    // block they came from now shows a pasted line, which is new and has no id.
    if (endsWithBreak && isBeforeLine) {
        cursor.insertBlock();
        setLevel(cursor, level);
        begin.setUserData(nullptr);
        cursor.block().setUserData(new PointOfLine(id));
    }
    cursor.endEditBlock();
    setTextCursor(cursor);
    ensureCursorVisible();
}
