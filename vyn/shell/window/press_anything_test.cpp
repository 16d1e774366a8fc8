// People press whatever they see, in any order, and nothing ends the program.
#include "core/app/dialog/message_box.h"
#include "core/app/speech/speech_for_tests.h"
#include "vyn/shell/window/front_for_tests.h"

#include <QDialog>
#include <QFile>
#include <QTimer>

#include <random>

namespace {

struct PressAnything : FrontTest {
    int pick(int count) { return count > 0 ? int(random() % unsigned(count)) : 0; }
    static bool isOfFiles(const QWidget *widget) { return widget->inherits("QFileDialog"); } // it reaches all of the machine

    /// What takes presses now; a show has windows of its own.
    QWidget *top()
    {
        if (QWidget *popup = QApplication::activePopupWidget())
            return popup;
        if (QWidget *dialog = QApplication::activeModalWidget())
            return dialog;
        const QWidgetList all = QApplication::topLevelWidgets();
        QWidget *any = pick(3) ? nullptr : all.at(pick(all.size()));
        return any && any->isVisible() && any->windowType() != Qt::ToolTip ? any : window.data();
    }
    void pressAnything()
    {
        QWidget *area = top();
        if (!area || isOfFiles(area))
            return;
        const auto placeIn = [this](const QWidget *widget) { return QPoint(pick(widget->width()), pick(widget->height())); };
        QPoint at = placeIn(area);
        // Else large panes would get most.
        const auto parts = area->findChildren<QWidget *>();
        if (const QWidget *part = pick(2) && !parts.isEmpty() ? parts.at(pick(parts.size())) : nullptr; part && part->isVisible() && part->window() == area)
            at = part->mapTo(area, placeIn(part));
        const QWidget *pressed = area->childAt(at);
        const auto *button = qobject_cast<const KToolButton *>(pressed);
        const QString command = button && button->command() ? button->command()->commandName() : QString();
        if (command == QLatin1String("Exit") || command == QLatin1String("CloseWindow"))
            return;
        qInfo("%s at %d %d: %s %s", area->metaObject()->className(), at.x(), at.y(), pressed ? pressed->metaObject()->className() : "", qPrintable(command));
        if (pick(6) == 0)
            drag(area, { at, placeIn(area) }, 5);
        else
            press(area, at, pick(8) ? Qt::LeftButton : Qt::RightButton, pick(8) ? 0 : 600);
    }
    void typeAnything()
    {
        constexpr int keys[] = { Qt::Key_Tab, Qt::Key_Escape, Qt::Key_Return, Qt::Key_Delete, Qt::Key_Left, Qt::Key_Down, Qt::Key_Space, Qt::Key_F6, Qt::Key_3 };
        constexpr int letters[] = { Qt::Key_Z, Qt::Key_Y, Qt::Key_X, Qt::Key_C, Qt::Key_V, Qt::Key_A, Qt::Key_M, Qt::Key_D };
        const int key = pick(2) ? keys[pick(int(std::size(keys)))] : letters[pick(int(std::size(letters)))];
        const bool isSign = key < Qt::Key_Escape;
        qInfo("key %x", unsigned(key));
        type(key, key >= Qt::Key_A && isSign && pick(4) ? Qt::ControlModifier : Qt::NoModifier, isSign ? QString(QChar(key).toLower()) : QString());
    }
    void useDialog(QDialog *dialog)
    {
        const QPointer<QDialog> alive(dialog);
        qInfo("dialog %s", qPrintable(dialog->windowTitle()));
        for (int i = 0; i < 12 && alive && alive->isVisible() && !isOfFiles(alive); ++i)
            pick(3) ? pressAnything() : typeAnything();
        if (alive)
            alive->reject();
    }
    /// They wait in loops of their own, and may open others there.
    void answerMenus()
    {
        QTimer::singleShot(40, &menus, [this] { answerMenus(); });
        QWidget *menu = QThread::currentThread()->loopLevel() ? QApplication::activePopupWidget() : nullptr;
        QWidget *dialog = QApplication::activeModalWidget();
        if (menu && pick(4))
            pressAnything();
        else if (menu)
            menu->close();
        else if (dialog && isOfFiles(dialog))
            dialog->close();
    }

    /// A copy of VYN_CHANCE_DECK, else a new one.
    void openAny()
    {
        const QString strange = program->file("strange.pptx");
        if (!QFile::exists(strange) && QFile::copy(qEnvironmentVariable("VYN_CHANCE_DECK"), strange))
            QFile::setPermissions(strange, QFile::ReadOwner | QFile::WriteOwner);
        if (!QFile::exists(strange) || !program->open(strange))
            program->addPresentation();
    }

    std::mt19937 random { unsigned(qEnvironmentVariable("VYN_RANDOM_SEED", "1").toUInt()) };
    QObject menus;
};

}

TEST_F(PressAnything, DISABLED_endsNothing)
{
    const Heard reader; // it asks for things that nobody else does, also for what has gone
    makeWidgetsForMainWindows();
    KxApplication::instance()->setupXmlFromSettings(QStringLiteral("res/vynostrel.zui"), false);
    answerMenus();
    openAny();
    const int seconds = qEnvironmentVariable("VYN_RANDOM_SECONDS", "60").toInt();
    QElapsedTimer clock;
    for (clock.start(); clock.elapsed() < 1000 * seconds; settle()) {
        if (open().size() > 6) {
            open().back()->setSaved(true);
            open().back()->Close(VARIANT_FALSE);
        }
        if (open().empty())
            openAny();
        for (KVPresentation *presentation : open()) {
            if (pick(40) == 0)
                presentation->ExitSlideShow();
        }
        const QVariant answer = QVariant::fromValue(KDialogScript([this](QDialog *dialog) { useDialog(dialog); }));
        prepareTestAnswers({ answer, answer, answer });
        pick(3) ? pressAnything() : typeAnything();
    }
    while (QWidget *popup = QApplication::activePopupWidget())
        popup->close();
}
