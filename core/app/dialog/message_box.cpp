/*
 * Asks people through modal boxes and decides who answers when nobody can. askBox() turns flags
 * into buttons, sign and default, builds the box, and maps the pressed button back to an answer.
 * runModal() runs that box or another dialog, unless its window is marked, a prepared answer is
 * waiting or no display is there. Prepared answers are a queue in a property of the application:
 * askBox() and runModal() take plain values before anything is shown, and runModal() runs a script
 * inside the open dialog.
 */
#include "core/app/dialog/message_box.h"

#include "core/app/application/application.h"
#include "core/app/application/early_input.h"
#include "core/app/dialog/reading_time.h"
#include "core/app/dialog/tick_box.h"
#include "core/app/style/style.h"
#include "core/app/window/main_window.h"
#include "core/runtime/log.h"
#include "core/runtime/name_list.h"
#include "core/runtime/product.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QGuiApplication>
#include <QHash>
#include <QLabel>
#include <QMessageBox>
#include <QPointer>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QTimer>

#include <optional>

namespace {

constexpr char AnswersProperty[] = "testAnswers", ForVisitorsProperty[] = "forVisitors";

struct Choice {
    QMessageBox::StandardButton button;
    int answer;
};

// The low four bits are an index into the sets, so their order must follow the numbers of
// KBoxFlag: 0x134 gives 4, Yes and No. An index beyond the table falls back to a lone OK. The
// order within a set matters too: button texts and the default go by position, and the last entry
// is the answer of a box closed without a button.
const QVector<Choice> &choices(uint32_t flags)
{
    static const QVector<Choice> sets[] = {
        { { QMessageBox::Ok, AnswerOk } },
        { { QMessageBox::Ok, AnswerOk }, { QMessageBox::Cancel, AnswerCancel } },
        { { QMessageBox::Abort, AnswerAbort }, { QMessageBox::Retry, AnswerRetry }, { QMessageBox::Ignore, AnswerIgnore } },
        { { QMessageBox::Yes, AnswerYes }, { QMessageBox::No, AnswerNo }, { QMessageBox::Cancel, AnswerCancel } },
        { { QMessageBox::Yes, AnswerYes }, { QMessageBox::No, AnswerNo } },
        { { QMessageBox::Retry, AnswerRetry }, { QMessageBox::Cancel, AnswerCancel } },
    };
    const uint32_t kind = flags & 0xF;
    return sets[kind < std::size(sets) ? kind : 0];
}

QMessageBox::Icon iconOf(uint32_t flags)
{
    // The sign is a number in four bits, not a set of single bits: 0x30 is a warning, though it
    // equals 0x10 and 0x20 joined. So the whole group is compared.
    switch (flags & 0xF0) {
    case BoxError:
        return QMessageBox::Critical;
    case BoxQuestion:
        return QMessageBox::Question;
    case BoxWarning:
        return QMessageBox::Warning;
    case BoxInformation:
        return QMessageBox::Information;
    default:
        return QMessageBox::NoIcon;
    }
}

/// Dialogs belong to the code that opened them. Their window may close meanwhile, by a timer or a script: that ends them,
/// but must not delete them.
class DialogKeeper : public QObject {
public:
    explicit DialogKeeper(QDialog *dialog)
        : m_dialog(dialog)
    {
        // Deleting a window at any level above deletes its children too, so each ancestor is
        // watched and not just the direct parent.
        for (QWidget *above = dialog->parentWidget(); above; above = above->parentWidget())
            above->installEventFilter(this);
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        // The filter sees the event before the window is deleted. Taking the parent away hides the
        // dialog, which ends its exec(), and keeps it out of the window's children. A box on the
        // stack, as in askBox(), would otherwise be deleted by its parent and then destroyed again
        // at the end of its scope.
        if (event->type() == QEvent::DeferredDelete && m_dialog->parentWidget())
            m_dialog->setParent(nullptr);
        return false;
    }

private:
    QDialog *const m_dialog;
};

QVariantList answers()
{
    return qApp->property(AnswersProperty).toList();
}

}

bool isUnattended()
{
    const QString platform = QGuiApplication::platformName();
    return platform == QLatin1String("offscreen") || platform == QLatin1String("minimal");
}

void prepareTestAnswers(const QVariantList &list)
{
    qApp->setProperty(AnswersProperty, list);
}

QVariant takeTestAnswer(const QString &what)
{
    QVariantList list = answers();
    // A script stays at the front of the list, because it needs an open dialog; runModal() takes
    // it later. Plain values leave the list here: of No and Yes, the first call returns No and
    // keeps Yes for the next question.
    if (list.isEmpty() || list.first().userType() == qMetaTypeId<KDialogScript>())
        return QVariant();
    const QVariant answer = list.takeFirst();
    prepareTestAnswers(list);
    KxLogger::writeInfo(QStringLiteral("dialog"), QStringLiteral("%1: answered %2").arg(what, answer.toString()));
    return answer;
}

static QPointer<QWidget> s_underLastDialog;

QWidget *dialogParent()
{
    if (QWidget *modal = QApplication::activeModalWidget())
        return modal;
    QWidget *active = QApplication::activeWindow(), *main = KxApplication::currentMainWindow();
    // A dialog that has just closed gives the keys back, but the desktop takes its time.
    if (!active && s_underLastDialog && s_underLastDialog->isVisible())
        active = s_underLastDialog;
    // The desktop gives the keys back to the parent. What fills the screen would hide a dialog of another window there.
    const bool isAlone = active && active->isFullScreen() && !(main && main->isVisible() && main->screen() != active->screen());
    const bool isDialog = qobject_cast<QDialog *>(active) && active->isVisible();
    return isAlone || isDialog ? active : main;
}

void askNobodyAt(QWidget *window)
{
    // The mark is looked up on the window() of a dialog's parent, so it has to be set on a
    // top-level window and not on a widget inside it.
    window->setProperty(ForVisitorsProperty, true);
}

/// Each button answers to a letter, also those whose text names none.
static void giveLetters(const QMessageBox &box)
{
    QString taken;
    // The first pass collects the letters that texts already name, the second gives the remaining
    // buttons the first free ASCII letter. With "&Open" and "Don't Open", O is taken first and the
    // other becomes "&Don't Open". In a single pass a nameless button could take a letter that a
    // later one names. If no letter is free, the text stays as it is.
    for (const bool named : { true, false }) {
        for (QAbstractButton *button : box.buttons()) {
            QString text = button->text();
            const QString letter = QKeySequence::mnemonic(text).toString().right(1);
            if (button->isHidden() || letter.isEmpty() == named)
                continue;
            const auto isFree = [&](QChar c) { return c.isLetter() && c.unicode() < 0x80 && !taken.contains(c, Qt::CaseInsensitive); };
            const auto place = std::find_if(text.cbegin(), text.cend(), isFree);
            if (!named && place != text.cend())
                button->setText(text.insert(int(place - text.cbegin()), QLatin1Char('&')));
            taken += QKeySequence::mnemonic(text).toString().right(1);
        }
    }
}

int runModal(QDialog *dialog)
{
    if (const auto *box = qobject_cast<QMessageBox *>(dialog))
        giveLetters(*box);
    // The dialog is not shown at all. askBox() then finds no clicked button and returns the last
    // answer of its set, No for Yes and No.
    if (const QWidget *below = dialog->parentWidget(); below && below->window()->property(ForVisitorsProperty).toBool())
        return QDialog::Rejected;
    const QVariant prepared = takeTestAnswer(dialog->windowTitle());
    if (prepared.isValid())
        return prepared.toInt();
    QVariantList list = answers();
    if (!list.isEmpty()) {
        const auto script = list.takeFirst().value<KDialogScript>();
        prepareTestAnswers(list);
        // exec() below blocks, so the script waits for the event loop that it starts. With the
        // dialog as context, the call is dropped if the dialog is gone by then.
        QTimer::singleShot(0, dialog, [dialog, script] { script(dialog); });
    } else if (isUnattended()) {
        KxLogger::writeWarning(QStringLiteral("dialog"), QStringLiteral("nobody answers \"%1\"").arg(dialog->windowTitle()));
        return QDialog::Rejected;
    }
    KxApplication *application = KxApplication::instance();
    if (application)
        application->enterModal();
    // This outlives the dialog, so that dialogParent() can still find the window when no window is
    // active for a moment. The pointer clears itself when the window is deleted.
    s_underLastDialog = dialog->parentWidget() ? dialog->parentWidget()->window() : nullptr;
    const DialogKeeper keeper(dialog);
    const int result = dialog->exec();
    if (application)
        application->leaveModal();
    return result;
}

/// No list of names may push the buttons off the screen. Null where all of it is in sight.
static QScrollBar *scrollLongText(QMessageBox *box)
{
    constexpr int Width = 500;
    auto *text = box->findChild<QLabel *>(QStringLiteral("qt_msgbox_label"));
    auto *grid = qobject_cast<QGridLayout *>(box->layout());
    // Half of the usable height of the primary screen: on 1040 pixels, a text that needs more than
    // 520 at the fixed width gets a scroll area.
    const int most = QGuiApplication::primaryScreen()->availableSize().height() / 2;
    if (!text || !grid)
        return nullptr;
    text->setWordWrap(true);
    int row = 0, column = 0, rows = 1, columns = 1;
    // The cell is read while the label is still in the grid, because the scroll area has to take
    // the same place after the label has moved into it.
    grid->getItemPosition(grid->indexOf(text), &row, &column, &rows, &columns);
    grid->setColumnStretch(column, 1); // else what the buttons need more stands empty beside it
    if (text->heightForWidth(Width) <= most)
        return nullptr;
    grid->removeWidget(text);
    auto *area = new QScrollArea(box);
    area->setFrameShape(QFrame::NoFrame);
    area->setWidgetResizable(true);
    // The bar's width is added, so that the text keeps the width for which its height was
    // measured.
    area->setFixedSize(Width + area->verticalScrollBar()->sizeHint().width(), most);
    area->setWidget(text);
    grid->addWidget(area, row, column, rows, columns);
    return area->verticalScrollBar();
}

/// A stranger decides what his list begins with, so nobody agrees before they saw its end.
static void waitForEnd(QMessageBox *box, QScrollBar *bar)
{
    // The default button stays usable, so the box can be left without reading. With Yes and No and
    // the second as default, only Yes waits. Once the end was reached, scrolling back does not
    // disable it again.
    const auto setOthers = [box](bool isRead) {
        for (QAbstractButton *button : box->buttons()) {
            button->setEnabled(isRead || button == box->defaultButton());
            button->setToolTip(button->isEnabled() ? QString() : QMessageBox::tr("Read the list to its end first."));
        }
    };
    setOthers(false);
    // The bar sits in a container of the scroll area, so the area is two parents up.
    bar->parentWidget()->parentWidget()->setFocus(); // keys scroll
    QObject::connect(bar, &QScrollBar::valueChanged, box, [bar, setOthers](int value) {
        if (value == bar->maximum())
            setOthers(true);
    });
}

static int askBox(QWidget *parent, const QString &text, const QString &caption, uint32_t flags, const QStringList &buttonTexts, const QString &tick, bool *isTicked)
{
    const QVector<Choice> &set = choices(flags);
    // The default's position is in bits 8 to 11: 0x100 gives 1, the second button. It is limited
    // to the set, so a third default among two buttons means the second.
    const int standard = qBound(0, int((flags & 0xF00) >> 8), set.size() - 1);
    KxLogger::writeInfo(QStringLiteral("dialog"), text);
    const QVariant prepared = takeTestAnswer(text);
    if (prepared.isValid())
        return prepared.toInt();
    // A script may still head the list after takeTestAnswer(), and then the box must be built for
    // it. With an empty list and no display, the answer is that of the default button, not the
    // last one as for a closed box.
    if (answers().isEmpty() && isUnattended())
        return set.at(standard).answer;

    if (KApplication *application = KApplication::instance())
        application->closeSplashScreen();
    QMessageBox box(parent ? parent : dialogParent());
    box.setWindowTitle(caption.isEmpty() ? zrt::product::name() : caption);
    box.setText(withWholeNames(text));
    // Names from files may hold angle brackets, which must appear as characters and not act as
    // markup.
    box.setTextFormat(Qt::PlainText);
    box.setIcon(iconOf(flags));
    // The program's own signs, not those of the desktop. The box keeps its kind for whoever reads it aloud.
    static const QHash<int, const char *> signs { { QMessageBox::Information, "MessageInformation" }, { QMessageBox::Question, "MessageQuestion" },
        { QMessageBox::Warning, "MessageWarning" }, { QMessageBox::Critical, "MessageCritical" } };
    auto *sign = box.findChild<QLabel *>(QStringLiteral("qt_msgboxex_icon_label"));
    if (sign && signs.contains(box.icon()))
        sign->setPixmap(KApplication::loadIcon(QLatin1String(signs.value(box.icon()))).pixmap(px(32), px(32)));
    for (int i = 0; i < set.size(); ++i) {
        QPushButton *button = box.addButton(set.at(i).button);
        // Texts replace the standard ones by position; a shorter list leaves the other buttons as
        // they are. The answer depends on the standard button, not on its text.
        if (i < buttonTexts.size())
            button->setText(buttonTexts.at(i));
        if (i == standard)
            box.setDefaultButton(button);
    }
    if (!tick.isEmpty())
        box.setCheckBox(new QCheckBox(tick, &box));
    QScrollBar *bar = scrollLongText(&box); // an icon or a button arranges it anew
    if (bar && flags & BoxOfStranger)
        waitForEnd(&box, bar);
    // Both are declared after the box and so are destroyed before it. early holds a reference to
    // rest and therefore has to come second.
    std::optional<ReadingTime> rest;
    std::optional<EarlyInput> early;
    // Nobody answers what only tells them something: whoever writes goes on in the text. Letters of a question mean its buttons.
    const bool onlyTells = set.size() == 1 && !(flags & BoxOfStranger);
    if (flags & (BoxUnexpected | BoxOfStranger))
        rest.emplace(&box, 1000, ReadingTime::Anything);
    else if (onlyTells)
        rest.emplace(&box, 0, ReadingTime::Keys);
    // rest is set by one of the two branches above whenever onlyTells is true, so the function may
    // use it unchecked.
    if (onlyTells)
        early.emplace([&rest] { return rest->isSeen(); }, EarlyInput::Text);
    // The box is the timer's context, so a box answered earlier takes the pending call with it.
    // Rejecting it leads to the last answer of the set.
    if (flags & BoxMayBeAlone)
        QTimer::singleShot(UnansweredTime, &box, &QDialog::reject);
    runModal(&box);
    if (isTicked)
        *isTicked = box.checkBox() && box.checkBox()->isChecked();
    // The result of runModal() is not used: it is Rejected for a box that was never shown, which
    // is not one of the answers.
    const QMessageBox::StandardButton pressed = box.standardButton(box.clickedButton());
    for (const Choice &choice : set) {
        if (choice.button == pressed)
            return choice.answer;
    }
    // Closed without a button: the harmless answer.
    return set.last().answer;
}

int zMessageBox(QWidget *parent, const QString &text, const QString &caption, uint32_t flags, const QStringList &buttonTexts)
{
    return askBox(parent, text, caption, flags, buttonTexts, {}, nullptr);
}

// The tick is cleared first, because askBox() may return a prepared or unattended answer without
// touching it.
int zTickBox(QWidget *parent, const QString &text, uint32_t flags, const QStringList &buttonTexts, const QString &tick, bool *isTicked)
{
    *isTicked = false;
    return askBox(parent, text, {}, flags, buttonTexts, tick, isTicked);
}
