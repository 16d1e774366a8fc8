// People press whatever they see, in any order, and nothing ends the program.
#include "core/app/dialog/message_box.h"
#include "core/app/speech/speech_for_tests.h"
#include "vyn/shell/show/second_display_for_tests.h"
#include "vyn/shell/window/front_for_tests.h"

#include <QDialog>
#include <QFile>
#include <QTimer>

#include <random>

namespace {

// The loops of both tests choose a press, a key or a macro, while answerMenus() and prepared
// dialog answers serve what blocks in between. No result is compared: a run passes by coming to
// its end.
struct PressAnything : FrontTest {
    // Gives 0 to count - 1, so pick(4) == 0 is true one time in four, and also 0 for an empty
    // range. A list must therefore be known to have items before at(pick(size)).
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
        // Two draws in three leave this null and so take the main window; otherwise a visible
        // top-level widget other than a tooltip gets the press.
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
        // Half of the draws aim into a child chosen evenly, whatever its size. Children that are
        // windows of their own, and what lies in them, are left out, as the point has to lie
        // within area.
        if (const QWidget *part = pick(2) && !parts.isEmpty() ? parts.at(pick(parts.size())) : nullptr; part && part->isVisible() && part->window() == area)
            at = part->mapTo(area, placeIn(part));
        const QWidget *pressed = area->childAt(at);
        const auto *button = qobject_cast<const KToolButton *>(pressed);
        const QString command = button && button->command() ? button->command()->commandName() : QString();
        if (command == QLatin1String("Exit") || command == QLatin1String("CloseWindow"))
            return;
        // Written before the press, so that the last line of a log names what was pressed before a
        // crash.
        qInfo("%s at %d %d: %s %s", area->metaObject()->className(), at.x(), at.y(), pressed ? pressed->metaObject()->className() : "", qPrintable(command));
        // One in four is a drag: from the point to another at most 30 pixels off in each
        // direction, then anywhere in area, with meddle() called on the way. Of the others one in
        // eight uses the right button, and one in eight holds it for 600 milliseconds.
        if (pick(4) == 0)
            drag(area, { at, at + QPoint(pick(60) - 30, pick(60) - 30), placeIn(area) }, 5, [this] { meddle(); });
        else
            press(area, at, pick(8) ? Qt::LeftButton : Qt::RightButton, pick(8) ? 0 : 600);
    }
    void typeAnything()
    {
        constexpr int keys[] = { Qt::Key_Tab, Qt::Key_Escape, Qt::Key_Return, Qt::Key_Delete, Qt::Key_Left, Qt::Key_Down, Qt::Key_Space, Qt::Key_F6, Qt::Key_3 };
        constexpr int letters[] = { Qt::Key_Z, Qt::Key_Y, Qt::Key_X, Qt::Key_C, Qt::Key_V, Qt::Key_A, Qt::Key_M, Qt::Key_D };
        const int key = pick(2) ? keys[pick(int(std::size(keys)))] : letters[pick(int(std::size(letters)))];
        // Keys that write something have codes below Key_Escape: Key_3 is 0x33 and Key_Z is 0x5a,
        // while Key_Tab and the arrows lie above. Letters go with Ctrl three times in four, the
        // space and 3 without.
        const bool isSign = key < Qt::Key_Escape;
        qInfo("key %x", unsigned(key));
        type(key, key >= Qt::Key_A && isSign && pick(4) ? Qt::ControlModifier : Qt::NoModifier, isSign ? QString(QChar(key).toLower()) : QString());
    }
    /// Other programs and quick fingers don't wait for the end of a drag, only for dialogs and menus.
    void meddle()
    {
        if (QApplication::activeModalWidget() || QApplication::activePopupWidget() || pick(3) == 0)
            return;
        pick(3) ? runAny(macros) : typeAnything();
    }
    void runAny(const QStringList &macros)
    {
        // The place in the list is the macro's number, so a list passed here has to begin like the
        // one that loadMacros() got.
        const int number = pick(macros.size());
        qInfo("macro %s", qPrintable(macros.at(number)));
        runMacro(QStringLiteral("Macro%1").arg(number));
    }
    /// Each works with presentation p, its window w, a slide s and its shape h. Listeners do the same in the middle of things.
    void loadMacros(const QStringList &macros)
    {
        QString script = QStringLiteral("const FILM = '%1', COUNT = %2;\n").arg(qEnvironmentVariable("VYN_CHANCE_FILM")).arg(macros.size());
        // The script has a generator of its own that begins at 1 whatever the seed: any(count)
        // gives 1 to count, for example 1 + 48271 % 12 = 8 for a first any(12). act() swallows
        // errors, as h may be null or a show missing, and so isTold is reset even after a failed
        // macro. Without isTold, the changes a listener makes could call it again, ever deeper.
        script += QLatin1String(R"JS(
let state = 1, isTold = false;
const any = count => 1 + (state = state * 48271 % 2147483647) % Math.max(1, count), all = [];
function act(number) {
    try {
        const p = ActivePresentation, s = p.Slides(any(p.Slides.Count));
        all[number](p, ActiveWindow, s, s.Shapes.Count ? s.Shapes(any(s.Shapes.Count)) : null);
    } catch (e) { }
}
function Auto_Open() {
    listen(() => {
        if (isTold || any(2) === 1)
            return;
        isTold = true;
        act(any(COUNT) - 1);
        isTold = false;
    });
}
)JS");
        for (int i = 0; i < macros.size(); ++i)
            script += QStringLiteral("all.push((p, w, s, h) => { %2 });\nfunction Macro%1() { act(%1) }\n").arg(i).arg(macros.at(i));
        FrontTest::loadMacros(script.toUtf8());
    }
    void useDialog(QDialog *dialog)
    {
        // A press may close or delete the dialog, so the pointer is asked before each of the
        // twelve steps and once more before reject(), which ends the dialog.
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
        // Set up again before anything else, since a press below may block in another menu's loop,
        // and the next call has to come there. With menus as its context the timer dies with the
        // fixture.
        QTimer::singleShot(40, &menus, [this] { answerMenus(); });
        // The loop level is above zero only while some exec() runs in this thread; other pop-ups
        // are left to the test's own loop.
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
        // The deck is copied once, so that saving changes the copy. A read-only source would give
        // a read-only copy, hence the permissions.
        if (!QFile::exists(strange) && QFile::copy(qEnvironmentVariable("VYN_CHANCE_DECK"), strange))
            QFile::setPermissions(strange, QFile::ReadOwner | QFile::WriteOwner);
        if (!QFile::exists(strange) || !program->open(strange))
            program->addPresentation();
    }

    // An entry that stands twice comes up twice as often. In these any(n) gives 1 to n, so any(4)
    // - 1 is 0 to 3.
    const QStringList macros { "h.Delete()", "h.Delete()", "s.Delete()", "s.Duplicate()", "p.Slides.Add(any(p.Slides.Count), any(12))", "h.Duplicate()", "h.Select()",
        "h.TextFrame.TextRange.Text = 'other'", "h.TextFrame.TextRange.Select()", "h.TextFrame.TextRange.Delete()", "s.Layout = any(12)", "s.MoveTo(any(p.Slides.Count))",
        "w.ViewType = any(10)", "w.View.GotoSlide(any(p.Slides.Count))", "w.Selection.Unselect()", "p.Saved = true; p.Close()", "p.NewWindow()", "w.Close()", "p.SlideShowSettings.Run()",
        "SlideShowWindows(1).View.Exit()", "SlideShowWindows(1).View.Next()", "Presentations(any(Presentations.Count)).Windows(1).Activate()", "Presentations.Add()", "s.Shapes.Range().Group()", "h.Ungroup()",
        "h.Cut(); s.Shapes.Paste()", "s.Shapes.Range().Delete()", "p.PageSetup.SlideWidth = 300 + any(500)", "h.Table.Rows(1).Delete()", "h.Table.Columns.Add()", "h.Width = any(500)", "h.Visible = false",
        "h.ZOrder(any(4) - 1)", "s.TimeLine.MainSequence.AddEffect(h, any(20))", "s.TimeLine.MainSequence(1).Delete()", "s.CustomLayout.Delete()", "p.SlideMaster.Shapes(1).Delete()", "w.Panes(any(3)).Activate()",
        "w.WindowState = any(3)", "s.Comments.Add(10, 10, 'A', 'A', 'words')", "s.Comments(1).Delete()", "p.SectionProperties.AddBeforeSlide(any(p.Slides.Count), 'part')", "p.SectionProperties.Delete(1, true)" };
    // The seed fixes the order of the draws, but answerMenus() also draws, at moments that its
    // timer sets, so a run repeats only roughly.
    std::mt19937 random { unsigned(qEnvironmentVariable("VYN_RANDOM_SEED", "1").toUInt()) };
    QObject menus;
};

}

TEST_F(PressAnything, DISABLED_endsNothing)
{
    const Heard reader; // it asks for things that nobody else does, also for what has gone
    makeWidgetsForMainWindows();
    KxApplication::instance()->setupXmlFromSettings(QStringLiteral("res/vynostrel.zui"), false);
    loadMacros(macros);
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
        // Given anew in each round: up to three dialogs, also one opened from within another, are
        // worked by useDialog() instead of waiting for people.
        const QVariant answer = QVariant::fromValue(KDialogScript([this](QDialog *dialog) { useDialog(dialog); }));
        prepareTestAnswers({ answer, answer, answer });
        // Of nine rounds six press, two type and one meddles, on average.
        pick(3) ? pressAnything() : pick(3) ? typeAnything() : meddle();
    }
    while (QWidget *popup = QApplication::activePopupWidget())
        popup->close();
}

// Speakers and their helpers change slides while these are shown.
TEST_F(PressAnything, DISABLED_showsGoOn)
{
    makeWidgetsForMainWindows();
    // Here any(2) - 1 switches something on or off, and any(3) / 4 gives 0.25, 0.5 or 0.75.
    const QStringList ofShows { "p.SlideShowSettings.Run()", "p.SlideShowSettings.ShowType = any(3)", "SlideShowWindows(1).View.Next()", "SlideShowWindows(1).View.Next()", "SlideShowWindows(1).View.Next()",
        "SlideShowWindows(1).View.Previous()", "SlideShowWindows(1).View.GotoSlide(any(p.Slides.Count))", "s.SlideShowTransition.EntryEffect = any(4000)", "s.SlideShowTransition.AdvanceOnTime = true; s.SlideShowTransition.AdvanceTime = 0.3",
        "s.SlideShowTransition.Hidden = any(2) - 1", "h.AnimationSettings.Animate = true", "s.TimeLine.MainSequence.AddEffect(h, any(150), 0, any(3))", "s.TimeLine.MainSequence.AddEffect(h, any(150), 0, any(3))",
        "s.TimeLine.MainSequence(1).Timing.Duration = any(3) / 4", "s.TimeLine.MainSequence(1).Delete()", "s.TimeLine.InteractiveSequences.Add().AddEffect(h, any(20), 0, 1)",
        "s.Shapes.AddMediaObject(FILM, false, true, any(400), any(300), 200, 150)", "s.Shapes.AddMediaObject(FILM, false, true, any(400), any(300), 200, 150).AnimationSettings.PlaySettings.PlayOnEntry = true",
        "p.SlideShowSettings.LoopUntilStopped = any(2) - 1", "Object.assign(h.ActionSettings(1), { Action: 8, Run: 'Macros.js!Macro' + (any(COUNT) - 1) })",
        "SlideShowWindows(1).Activate()", "SlideShowWindows(1).Width = any(600)" };
    // The common macros come first, so the numbers that meddle() draws from the shorter list still
    // mean the same entries. Those for shows are added twice, for double their chance.
    const QStringList all = macros + ofShows + ofShows;
    loadMacros(all);
    answerMenus();
    openAny();
    SecondDisplay *display = nullptr;
    const int seconds = qEnvironmentVariable("VYN_RANDOM_SECONDS", "60").toInt();
    QElapsedTimer clock;
    for (clock.start(); clock.elapsed() < 1000 * seconds; wait(pick(4) ? 0 : pick(300))) {
        while (open().size() > 3) {
            open().front()->setSaved(true);
            open().front()->Close(VARIANT_FALSE);
        }
        if (open().empty())
            openAny();
        const QVariant answer = QVariant::fromValue(KDialogScript([this](QDialog *dialog) { pick(2) ? useDialog(dialog) : dialog->reject(); }));
        prepareTestAnswers({ answer, answer, answer });
        if (!program->application->slideShowWindows()->GetCount() && pick(3) == 0)
            open().at(size_t(pick(int(open().size()))))->StartSlideShow(0);
        if (pick(12) == 0)
            open().at(size_t(pick(int(open().size()))))->Undo(1 + pick(4));
        if (pick(20) == 0)
            open().at(size_t(pick(int(open().size()))))->Redo(1 + pick(4));
        // The pointer tells whether the display is plugged in. The exchange empties it, as Qt
        // deletes the screen on removal, and a later round may then add a new one.
        if (pick(20) == 0 && !display)
            QWindowSystemInterface::handleScreenAdded(display = new SecondDisplay);
        else if (pick(20) == 0 && display)
            QWindowSystemInterface::handleScreenRemoved(std::exchange(display, nullptr));
        constexpr int keys[] = { Qt::Key_Space, Qt::Key_Space, Qt::Key_Right, Qt::Key_Left, Qt::Key_Home, Qt::Key_End, Qt::Key_B, Qt::Key_W, Qt::Key_2, Qt::Key_Return, Qt::Key_Tab, Qt::Key_S, Qt::Key_H, Qt::Key_E, Qt::Key_G, Qt::Key_A, Qt::Key_Equal, Qt::Key_Minus };
        const int key = keys[pick(int(std::size(keys)))];
        switch (pick(6)) {
        case 0: type(key, {}, key < Qt::Key_Escape ? QString(QChar(key).toLower()) : QString()); break;
        case 1: pressAnything(); break;
        default: runAny(all);
        }
    }
    if (display)
        QWindowSystemInterface::handleScreenRemoved(display);
    while (QWidget *popup = QApplication::activePopupWidget())
        popup->close();
}
