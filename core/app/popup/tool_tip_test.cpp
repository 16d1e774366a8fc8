/*
 * Checks that tips show names from documents as plain characters, and that a very long name makes
 * neither a tip nor a tool tip window of boundless width.
 */
#include "core/app/popup/tool_tip.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QBoxLayout>
#include <QHelpEvent>
#include <QLabel>
#include <QListWidget>
#include <QScreen>
#include <QToolTip>

// Names and hints come from documents: as markup, a picture in them would lead to any file.
TEST(ToolTip, whatDocumentsSayIsNoMarkup)
{
    const QString name = QStringLiteral("<img src='/dev/tty'> of <b>Ann</b>");
    QListWidget list;
    list.addItem(name);
    list.item(0)->setToolTip(name);
    QLabel label(name, &list);
    label.setToolTip(name);
    list.show();
    const auto rest = [](QWidget *widget, const QPoint &point) {
        QHelpEvent event(QEvent::ToolTip, point, widget->mapToGlobal(point));
        QCoreApplication::sendEvent(widget, &event);
        const QString shown = QToolTip::text();
        // Comes after the text is read: the empty text replaces the tip, so the next widget can't
        // be credited with this one's.
        KToolTip::showPlainText({ 1, 1 }, {});
        return shown;
    };
    // In escaped form "<" becomes "&lt;"; contains() lets other text stand around the name.
    const QString escaped = name.toHtmlEscaped();
    EXPECT_TRUE(rest(&label, { 1, 1 }).contains(escaped));
    EXPECT_TRUE(rest(list.viewport(), list.visualItemRect(list.item(0)).center()).contains(escaped));
    EXPECT_EQ(Qt::PlainText, label.textFormat());
}

TEST(ToolTip, longNamesMakeNoHugeWindow)
{
    KToolTip::showPlainText({ 1, 1 }, QString(100000, 'm'));
    const auto all = QApplication::topLevelWidgets();
    // The toolkit's tip class is private, so its window can be found only by class name.
    const auto tip = std::find_if(all.begin(), all.end(), [](const QWidget *widget) { return widget->inherits("QTipLabel"); });
    ASSERT_NE(all.end(), tip);
    const int screen = QGuiApplication::primaryScreen()->size().width();
    EXPECT_LE((*tip)->width(), screen);
    KToolTip::showPlainText({ 1, 1 }, {});
    QWidget card(nullptr, Qt::ToolTip);
    QHBoxLayout row(&card);
    row.addWidget(new QLabel(QString(100000, 'm')));
    card.show();
    EXPECT_LE(card.width(), 3 * screen);
}
