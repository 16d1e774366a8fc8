// What holds for all dialogs: people with weak eyes set the desktop to large letters, others work by keys.
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "vyn/shell/window/window_for_tests.h"

#include <QAbstractButton>
#include <QDialog>
#include <QLabel>
#include <QKeyEvent>
#include <QLineEdit>

#include <algorithm>

/// Empty where all fit.
static QString cutWords(const QWidget *area)
{
    // Compares the room that words need with the size of the widget they stand in, at any depth
    // below area. Pages of a tab widget that aren't in front are hidden, so their words don't
    // count.
    QStringList cut;
    for (const QWidget *widget : area->findChildren<QWidget *>()) {
        QString words;
        QSize wanted;
        if (const auto *label = qobject_cast<const QLabel *>(widget)) {
            words = label->text();
            // A label that wraps is asked only for its height at the present width. The width of 0
            // then fits.
            wanted = label->wordWrap() ? QSize(0, label->heightForWidth(label->width())) : label->sizeHint();
        } else if (const auto *button = qobject_cast<const QAbstractButton *>(widget)) {
            words = button->text();
            // The & before a shortcut letter takes no room here.
            wanted = button->fontMetrics().size(Qt::TextShowMnemonic, words);
            if (!button->icon().isNull())
                wanted.rwidth() += button->iconSize().width();
        } else if (qobject_cast<const QLineEdit *>(widget)) {
            words = QStringLiteral("a field");
            // Text in a field can scroll sideways, so only the height of a line has to fit.
            wanted = { 0, widget->fontMetrics().height() };
        }
        // Both rectangles begin at 0, 0: words of 130 by 20 in a widget of 100 by 20 end beyond
        // its right edge and are cut. Other kinds of widgets leave words empty and are passed
        // over.
        if (widget->isVisible() && !words.isEmpty() && !QRect(QPoint(), widget->size()).contains(QRect(QPoint(), wanted)))
            cut.append(words);
    }
    return cut.join(QLatin1Char('\n'));
}

/// Opens one after the other.
template <class Look> static void eachDialog(KxVynMainWindow *window, KVPresentation *presentation, Look look)
{
    for (const int id : KxShellDialogFactory::creators().keys()) {
        IShellDialog *dialog = nullptr;
        prepareTestAnswers({ 1 });
        // An id whose dialog can't be made is passed over, without a call of look.
        if (FAILED(KxShellDialogFactory::newDialog(id, window, static_cast<IKPresentation *>(presentation), nullptr, nullptr, nullptr, &dialog)))
            continue;
        // show() comes back at once, where exec() would wait for an answer. The events after it
        // lay the dialog out before look measures.
        dialog->widget()->show();
        QCoreApplication::processEvents();
        look(static_cast<QDialog *>(dialog->widget()));
        static_cast<QDialog *>(dialog->widget())->reject();
        dialog->Release();
    }
    prepareTestAnswers({});
}

TEST_F(WindowTest, dialogsHaveRoomForLargeLetters)
{
    const QFont usual = QApplication::font();
    QFont large = usual;
    constexpr double Times = 1.6;
    // pixelSize() is -1 for a font set in points, so the size grows in the unit it has: 10 pixels
    // become 16, 10 points 16 points.
    if (large.pixelSize() > 0)
        large.setPixelSize(qRound(large.pixelSize() * Times));
    else
        large.setPointSizeF(large.pointSizeF() * Times);
    QApplication::setFont(large);
    // EXPECT lets the test go on after a dialog that fails, so the others are seen too and the
    // usual font comes back.
    eachDialog(window, second, [](QDialog *dialog) { EXPECT_EQ("", cutWords(dialog).toStdString()) << qPrintable(dialog->windowTitle()); });
    QApplication::setFont(usual);
}

static std::string named(const QWidget *field)
{
    const auto *button = qobject_cast<const QAbstractButton *>(field);
    return std::string(field->metaObject()->className()) + " " + (button ? button->text() : field->objectName()).toStdString();
}

/// Presses Tab until it comes round. Empty where it reaches all that can be seen, and never goes back up or in a line.
static std::string wrongKeys(QDialog *dialog)
{
    constexpr int Parts = 4; // of a date, which Tab goes through
    std::vector<QWidget *> reached;
    const auto wasReached = [&reached](const QWidget *field) { return std::find(reached.begin(), reached.end(), field) != reached.end(); };
    // Ends at a widget it has already seen, or where nothing has the focus. A widget that keeps
    // the focus after four Tabs ends it as well, as it is in reached by then.
    while (QWidget *now = wasReached(dialog->focusWidget()) ? nullptr : dialog->focusWidget()) {
        reached.push_back(now);
        for (int i = 0; i < Parts && dialog->focusWidget() == now; ++i) {
            QKeyEvent tab(QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier);
            QCoreApplication::sendEvent(now, &tab);
        }
    }
    std::string wrong;
    for (const QWidget *field : dialog->findChildren<QWidget *>()) {
        // A widget with a proxy hands the focus on, so it can't be found among those reached.
        if (field->isVisible() && field->isEnabled() && !field->focusProxy() && (field->focusPolicy() & Qt::TabFocus) && !wasReached(field))
            wrong += "not reached: " + named(field) + "\n";
    }
    const auto placeOf = [dialog](const QWidget *field) { return QRect(field->mapTo(dialog, QPoint()), field->size()); };
    // One step back is free, since the way from the last widget to the first leads up again. If
    // Tab also jumps back earlier, that jump uses up the free one and the way round is what gets
    // reported.
    int backwards = 0;
    for (size_t i = 0; i < reached.size(); ++i) {
        const QWidget *next = reached[(i + 1) % reached.size()];
        const QRect from = placeOf(reached[i]), to = placeOf(next);
        // Up counts only where the two share a column, so going from the foot of one column to the
        // head of the next is fine.
        const bool isAbove = to.bottom() < from.top() && to.left() <= from.right() && to.right() >= from.left();
        // Back in a line means that the two overlap in height and the next lies wholly on the side
        // where reading starts: left, or right for right-to-left.
        const bool isBefore = to.bottom() >= from.top() && to.top() <= from.bottom() && (dialog->isRightToLeft() ? to.left() > from.right() : to.right() < from.left());
        // Once it comes round.
        if ((isAbove || isBefore) && backwards++)
            wrong += named(reached[i]) + " -> " + named(next) + "\n";
    }
    return wrong;
}

TEST_F(WindowTest, tabGoesThroughDialogsAsTheyAreRead)
{
    for (const Qt::LayoutDirection direction : { Qt::LeftToRight, Qt::RightToLeft }) {
        QApplication::setLayoutDirection(direction);
        eachDialog(window, second, [](QDialog *dialog) {
            const auto *pages = dialog->findChild<QTabWidget *>();
            // A dialog without tabs counts as one page. Each page gets its own round, because Tab
            // passes over what is hidden.
            for (int page = 0; page < (pages ? pages->count() : 1); ++page) {
                if (pages)
                    const_cast<QTabWidget *>(pages)->setCurrentIndex(page);
                QCoreApplication::processEvents();
                EXPECT_EQ("", wrongKeys(dialog)) << qPrintable(dialog->windowTitle()) << ", page " << page;
            }
        });
    }
    QApplication::setLayoutDirection(Qt::LeftToRight);
}
