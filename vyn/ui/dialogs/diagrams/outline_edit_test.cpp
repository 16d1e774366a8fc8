/*
 * Sends real keys and clipboard contents to an OutlineEdit and compares the outline that results,
 * written with dashes for levels. The ids equal the words, so a line that ends up with somebody
 * else's point can be noticed. Closing gaps between levels is tested on DataModel itself. The
 * clipboard of the running QApplication is overwritten.
 */
#include "vyn/ui/dialogs/diagrams/outline_edit.h"

#include <QApplication>
#include <QClipboard>
#include <QKeyEvent>
#include <QMimeData>
#include <gtest/gtest.h>

using drawing::smartart::DataModel;
using drawing::smartart::OutlineLine;

namespace {

/// "Paul -Carla -Anna": a word for each line, below each other by dashes. The id of a line is its first word.
std::vector<OutlineLine> linesOf(const char *outline)
{
    // "Eva -Paul" gives Eva at 0 and Paul at 1; a lone "-" is an empty line at level 1. Dashes
    // inside a word would count as levels too, so names must not have them.
    std::vector<OutlineLine> lines;
    for (const QString &word : QString::fromUtf8(outline).split(QLatin1Char(' '))) {
        const int level = word.count(QLatin1Char('-'));
        lines.push_back({ level, word.mid(level), word.mid(level) });
    }
    return lines;
}

// The reverse of linesOf(), but without the ids, which have to be checked separately.
std::string shown(const std::vector<OutlineLine> &lines)
{
    QStringList words;
    for (const OutlineLine &line : lines)
        words.append(QString(line.level, QLatin1Char('-')) + line.text);
    return words.join(QLatin1Char(' ')).toStdString();
}

// With the break, the selection ends at the start of the line after last, so there has to be one.
void choose(OutlineEdit &edit, int first, int last, bool withBreak)
{
    QTextCursor cursor(edit.document()->findBlockByNumber(first));
    const QTextBlock end = edit.document()->findBlockByNumber(withBreak ? last + 1 : last);
    cursor.setPosition(withBreak ? end.position() : end.position() + end.length() - 1, QTextCursor::KeepAnchor);
    edit.setTextCursor(cursor);
}

// The event carries no text, so this suits keys that do something but not letters. It has been
// handled when the function returns.
void press(OutlineEdit &edit, int key, Qt::KeyboardModifiers modifiers = Qt::NoModifier)
{
    QKeyEvent event(QEvent::KeyPress, key, modifiers);
    QApplication::sendEvent(&edit, &event);
}

}

TEST(DiagramOutline, pointsTakeThoseBelowThemAlong)
{
    const struct {
        // The line with the cursor, counted from 0, and the key that is pressed once at its end.
        int line, key;
        const char *before, *after;
    } cases[] = {
        { 1, Qt::Key_Backtab, "Eva -Paul --Carla --Anna --Sven -Tom", "Eva -Tom Paul -Carla -Anna -Sven" },
        { 1, Qt::Key_Backtab, "Eva -Paul -Tom --Kim Sven", "Eva -Tom --Kim Paul Sven" },
        { 0, Qt::Key_Return, "Eva -Paul --Carla", "Eva - -Paul --Carla" },
        { 1, Qt::Key_Return, "Eva -Paul -Tom", "Eva -Paul - -Tom" },
        { 2, Qt::Key_Tab, "Eva Tom Paul -Carla -Anna Sven", "Eva Tom -Paul --Carla --Anna Sven" },
        { 0, Qt::Key_Tab, "Eva -Paul", "Eva -Paul" },
        { 1, Qt::Key_Tab, "Eva -Paul --Carla", "Eva -Paul --Carla" },
        { 2, Qt::Key_Backspace, "Eva -Paul -- -Tom", "Eva -Paul -Tom" },
    };
    for (const auto &c : cases) {
        OutlineEdit edit;
        edit.setLines(linesOf(c.before));
        choose(edit, c.line, c.line, false);
        // choose() has selected the whole line. This drops the selection, which would otherwise
        // keep Enter from adding to a team and Backspace from removing an empty line.
        edit.moveCursor(QTextCursor::EndOfBlock);
        press(edit, c.key);
        EXPECT_EQ(c.after, shown(edit.lines())) << c.before;
    }
}

/// Whoever leaves out a level still has all those of one level side by side.
TEST(DiagramOutline, gapsCloseForAllLinesBelowThem)
{
    // In the last case c at 4 and d at 3 both lie below b at 1, so both become 2 and stay side by
    // side.
    const char *cases[][2] = { { "Paul --Carla --Anna --Sven -Tom", "Paul -Carla -Anna -Sven -Tom" }, { "---a -b --c", "a b -c" }, { "a -b ----c ---d -e", "a -b --c --d -e" } };
    for (const auto &[lines, expected] : cases) {
        DataModel model;
        model.setOutline(linesOf(lines));
        EXPECT_EQ(expected, shown(model.outline())) << lines;
    }
}

TEST(DiagramOutline, linesKeepTheirLevelsOnTheWay)
{
    OutlineEdit edit;
    const auto paste = [&edit](const char *format, const char *text) {
        auto *data = new QMimeData;
        // Stays beside the markup when the format is HTML, so words from here in the result would
        // show that the markup was passed over.
        data->setData(QStringLiteral("text/plain"), "one two");
        data->setData(QLatin1String(format), text);
        QApplication::clipboard()->setMimeData(data);
        // Pasting replaces what an earlier step left behind.
        edit.selectAll();
        edit.paste();
    };
    // Covers both the Windows breaks and the last one, which must not leave an empty point as no
    // line follows.
    paste("text/plain", "Eva\r\n\tPaul\r\n\t\tCarla\r\nTom\r\n");
    EXPECT_EQ("Eva -Paul --Carla Tom", shown(edit.lines()));
    edit.setLines(linesOf("Eva -Paul --Carla"));
    // The inner list stands directly in the outer one, not in an item, and Carla has to come back
    // to level 0 after it.
    paste("text/html", "<ul><li>Eva</li><ul><li>Paul</li><li>Tom</li></ul><li>Carla</li></ul>");
    EXPECT_EQ("Eva -Paul -Tom Carla", shown(edit.lines()));

    // What is left of somebody's line stays that person.
    edit.setLines(linesOf("Eva -Tom --Kim"));
    QTextCursor cursor(edit.document()->findBlockByNumber(1));
    // From the start of Tom's line to behind the K, so nothing of Tom is left and "im" keeps Kim's
    // level and id.
    cursor.setPosition(edit.document()->findBlockByNumber(2).position() + 1, QTextCursor::KeepAnchor);
    edit.setTextCursor(cursor);
    press(edit, Qt::Key_Delete);
    EXPECT_EQ("Eva --im", shown(edit.lines()));
    EXPECT_EQ("Kim", edit.lines().back().id.toStdString());

    // A team moves to another place, whole, and nobody else with it.
    const struct {
        // Whether the break behind Anna is cut too. If not, an empty line stays where Paul was,
        // and the team is pasted into it instead of in front of Tom.
        bool withBreak;
        const char *without, *after;
    } cases[] = { { true, "Eva -Tom Sven -Kim", "Eva -Paul --Carla --Anna -Tom Sven -Kim" },
        { false, "Eva -Tom - Sven -Kim", "Eva -Tom -Paul --Carla --Anna Sven -Kim" } };
    for (const auto &c : cases) {
        edit.setLines(linesOf("Eva -Tom -Paul --Carla --Anna Sven -Kim"));
        choose(edit, 2, 4, c.withBreak);
        press(edit, Qt::Key_X, Qt::ControlModifier);
        EXPECT_EQ(c.without, shown(edit.lines()));
        // Paul was at level 1 but is copied without a tab. Trimming removes the last break, which
        // only one of the cases has.
        EXPECT_EQ("Paul\n\tCarla\n\tAnna", QApplication::clipboard()->text().trimmed().toStdString());
        edit.setTextCursor(QTextCursor(edit.document()->findBlockByNumber(c.withBreak ? 1 : 2)));
        edit.paste();
        EXPECT_EQ(c.after, shown(edit.lines()));
        // Pasted lines have no id yet, and the others must still have their own; this finds an id
        // that stayed behind with pasted words.
        for (const OutlineLine &line : edit.lines())
            EXPECT_TRUE(line.id.isNull() || line.id == line.text) << line.text.toStdString();
    }
}
