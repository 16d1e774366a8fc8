/*
 * Runs rows of sixty random actions on the windows, each row with new presentations and a seed of
 * its own, and after each action compares what ought to be in front with what is. The lambdas tell
 * the loop what to expect through shared variables: chosen is the frame that a press must bring
 * forward, and isAsked tells that a dialog came up. The loop clears both before an action and
 * reads them once all has settled, so an action has to set them while it runs. The first
 * disagreement ends the test and names the seed and the last twelve steps.
 */
#include "core/app/popup/show_menu.h"
#include "core/app/speech/speech_for_tests.h"
#include "core/layer/command_ids.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/commands/charts/charts.h"
#include "vyn/commands/diagrams/diagrams.h"
#include "vyn/shell/window/front_for_tests.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/view/painting/comment_markers.h"

#include <QComboBox>
#include <QDialog>
#include <QFile>
#include <QLineEdit>
#include <QMenu>
#include <QTimer>

#include <random>

// Each action leaves all in agreement. VYN_RANDOM_SECONDS makes it last, VYN_RANDOM_SEED repeats a run.
TEST_F(FrontTest, randomUseKeepsAllInAgreement)
{
    const Heard reader; // it asks for things that nobody else does, also for what has gone
    makeWidgetsForMainWindows();
    const QString stored = program->file("stored.pptx");
    // Made before beginAnew() closes what is open; "open a file" takes it later.
    ASSERT_EQ(S_OK, first->SaveCopyAs(zbase::tv_bstr(stored).get(), KVariant(), {}));
    const auto isShown = [this] { return program->application->slideShowWindows()->GetCount() > 0; };
    const auto waitBehindShow = [&](bool wasShown) { // no click counts at once behind its end
        if (wasShown && !isShown())
            wait(600);
    };
    // Leaves three presentations and a second window of the first, which makes four windows, the
    // fewest at which "a script closes one behind" does something. Each show ends and settles
    // before its presentation closes.
    const auto beginAnew = [&] { // so that a seed does the same again
        const bool wasShown = isShown();
        for (KVPresentation *presentation : open()) {
            presentation->ExitSlideShow();
            settle();
            presentation->Close(VARIANT_FALSE);
        }
        settle();
        waitBehindShow(wasShown);
        type(Qt::Key_Escape);
        for (int i = 0; i < 3; ++i)
            program->addPresentation();
        open().front()->NewWindow(nullptr);
        settle();
    };
    // An add-in that watches all that happens, and whose macros work in the deck in front.
    QFile sound(program->file("beep.wav"));
    // The flush matters because the file object stays open: a macro gives its name to another
    // reader, which would miss what is still buffered.
    ASSERT_TRUE(sound.open(QFile::WriteOnly) && sound.write(QByteArray::fromHex("524946462c00000057415645666d74201000000001000100401f0000401f00000100080064617461080000008080808080808080")) && sound.flush());
    const QStringList macros {
        "s.Shapes.AddTextbox(1, 100, 100, 200, 50).TextFrame.TextRange.Text = 'typed by a macro'",
        "s.Shapes(1).TextFrame.TextRange.InsertAfter(' more')",
        "s.Shapes(1).Select()",
        "s.Shapes(1).TextFrame.TextRange.Select()",
        "s.Shapes(1).Delete()",
        "s.Duplicate()",
        "s.Delete()",
        "ActiveWindow.Selection.Unselect()",
        "Presentations(1).Slides(1).Shapes.AddShape(1, 0, 0, 50, 50)",
        QStringLiteral("s.Shapes.AddMediaObject('%1', false, true, 0, 0, 50, 50)").arg(sound.fileName()),
    };
    QByteArray script = "let heard = 0;\nfunction Auto_Open() { listen(() => { ++heard }) }\n";
    // Each stands in a try of its own, as an earlier macro may have deleted the slide or shape it
    // wants.
    for (int i = 0; i < macros.size(); ++i)
        script += QStringLiteral("function Macro%1() { try { const s = ActivePresentation.Slides(1); %2 } catch (e) { } }\n").arg(i).arg(macros[i]).toUtf8();
    loadMacros(script);
    std::mt19937 random;
    const auto pick = [&random](int count) { return count > 0 ? int(random() % unsigned(count)) : 0; };
    const QMdiSubWindow *chosen = nullptr; // comes to the front
    // The entry wraps round the menu's length: 19 in a menu of 8 takes action 3. If that opens a
    // submenu, it is closed unanswered.
    const auto useMenu = [&](int entry) { // 0: none of them
        auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
        if (!menu || menu->isEmpty() || !entry)
            return void(menu && menu->close());
        menu->setActiveAction(menu->actions().at(entry % menu->actions().size()));
        type(Qt::Key_Return);
        if (qobject_cast<QMenu *>(QApplication::activePopupWidget())) // a menu of its own
            closePopups();
    };
    // Set by "hold the button" and taken back to 0 by the next pane press that takes place.
    int held = 0; // milliseconds that the button stays down
    const auto pressAnyOf = [&](const QWidget *area, Qt::MouseButton button = Qt::LeftButton) {
        const auto all = panes(area);
        if (all.empty())
            return;
        KxVynView *view = all[size_t(pick(int(all.size())))];
        // Stays one pixel inside: a width of 100 gives 1 to 98, and for a width of 2 or less
        // pick() gives 0 instead of dividing by nothing.
        const QPoint at(1 + pick(view->width() - 2), 1 + pick(view->height() - 2));
        activate(view);
        // The pixel decides, not the view: if another frame covers this place, that frame is the
        // one to come forward, and chosen gets it. Where no frame lies, chosen stays null and
        // nothing is pressed.
        const QWidget *top = window->childAt(view->mapTo(window, at)); // other windows may lie over it
        for (const QMdiSubWindow *frame : window->getMdiArea()->subWindowList())
            chosen = frame->isAncestorOf(top) ? frame : chosen;
        if (chosen) // the File menu lies over all of them, and makes new presentations
            press(view, at, button, std::exchange(held, 0));
    };
    // The File menu lies over the ribbon.
    const auto canBePressed = [&](QWidget *field) {
        // The centre has to show the field or a part of it, such as the line edit within a combo
        // box; fields that are hidden, disabled or covered are passed over.
        const QWidget *top = field && field->isVisible() && field->isEnabled() ? field->window()->childAt(field->mapTo(field->window(), field->rect().center())) : nullptr;
        return top && (top == field || field->isAncestorOf(top));
    };
    const auto pressAnyPane = [&] { pressAnyOf(window->currentDocumentWindow()); };
    bool isAsked = false; // the presentation that a question is about comes with it
    // Types a little into the dialog and drops it. isAsked tells the check at the end of the round
    // that a change of the front window is allowed.
    const KDialogScript useDialog = [&](QDialog *dialog) {
        isAsked = true;
        type(Qt::Key_Tab);
        letter();
        dialog->reject();
    };
    // An action that may rightly change the front window needs brings set, or the change fails the
    // test. Presses on panes can do without, as chosen excuses them.
    const struct {
        const char *name;
        bool brings; ///< another window may come to the front
        std::function<void()> act;
    } actions[] = {
        { "press a tab", true,
            [&] {
                activate(window);
                const int tab = pick(window->getMdiArea()->tabBarEx()->count());
                // The tab may be covered or lie outside the visible bar; chosen then stays null
                // and nothing is demanded of the press.
                if (window->childAt(window->getMdiArea()->tabBarEx()->mapTo(window, placeOfTab(tab))) == window->getMdiArea()->tabBarEx())
                    chosen = window->getMdiArea()->tabBarEx()->subWindowAt(tab);
                pressTab(tab);
            } },
        { "press a pane", false, pressAnyPane },
        { "press a pane again", false, pressAnyPane },
        { "File, Escape", false, [&] { press(window->headerBar()->fileButton()), type(Qt::Key_Escape); } },
        { "File, Properties", false, [&] { pressFileMenu(QStringLiteral("Properties")); } },
        { "File, Close", true, [&] { pressFileMenu(QStringLiteral("CloseFile")); } },
        { "Ctrl+N", true, [&] { type(Qt::Key_N, Qt::ControlModifier); } },
        { "Ctrl+W", true, [&] { type(Qt::Key_W, Qt::ControlModifier); } },
        { "a message", false, [&] { zMessageBox(nullptr, QStringLiteral("?"), {}, BoxOk); } },
        { "side by side", false, [&] { window->getMdiArea()->vertTileSubWindows(true); } },
        { "cascade", false, [&] { window->getMdiArea()->cascadeSubWindows(true); } },
        { "press a pane of any window", true, [&] { pressAnyOf(window->getMdiArea()); } },
        { "menu of a pane", false,
            [&] {
                // Drawn before the press; 0, one time in twenty, only closes the menu. A menu that
                // waits in a loop of its own is closed by the popups timer, so useMenu() gets only
                // the others.
                const int entry = pick(20);
                pressAnyOf(window->currentDocumentWindow(), Qt::RightButton);
                useMenu(entry);
            } },
        { "a main window of its own", true,
            [&] {
                if (front() && mainWindows().size() < 3)
                    program->application->moveToNewWindow(front());
            } },
        { "another main window", true, [&] { mainWindows().at(pick(mainWindows().size()))->activateWindow(); } },
        { "open a file", true, [&] { program->open(stored); } },
        { "Tab", false, [&] { type(Qt::Key_Tab); } },
        { "F6", false, [&] { type(Qt::Key_F6); } },
        { "Shift+F6", false, [&] { type(Qt::Key_F6, Qt::ShiftModifier); } },
        { "Escape", true, [&] { type(Qt::Key_Escape); } }, // ends a show
        { "Ctrl+M", false, [&] { type(Qt::Key_M, Qt::ControlModifier); } },
        { "Ctrl+Z", false, [&] { type(Qt::Key_Z, Qt::ControlModifier); } },
        { "begin a show", true, [&] { type(Qt::Key_F5); } },
        { "end the shows", true,
            [&] {
                for (KVPresentation *presentation : open())
                    presentation->ExitSlideShow();
            } },
        { "new window", true,
            [&] {
                if (front())
                    dynamic_cast<KVPresentation *>(front()->GetPresentation())->NewWindow(nullptr);
            } },
        { "a script activates", true,
            [&] {
                KVAppWindows *windows = program->application->appWindows();
                if (windows->GetCount())
                    windows->itemAt(uint32_t(pick(int(windows->GetCount()))))->Activate();
            } },
        { "a script closes one behind", false,
            [&] {
                KVAppWindows *windows = program->application->appWindows();
                vynoldapi::DocumentWindow *closed = windows->itemAt(uint32_t(pick(int(windows->GetCount()))));
                // The front window must stay, as this action promises not to bring another, and at
                // least three windows remain.
                if (!closed || closed == front() || windows->GetCount() < 4)
                    return;
                dynamic_cast<KVPresentation *>(closed->GetPresentation())->setSaved(true); // no questions
                closed->Close();
            } },
        { "another view", false,
            [&] {
                // Normal stands twice and so comes up two times in five.
                constexpr int types[] = { ViewType::Normal, ViewType::Normal, ViewType::SlideSorter, ViewType::NotesPage, ViewType::SlideMaster };
                if (front())
                    front()->put_ViewType(types[pick(int(std::size(types)))]);
            } },
        { "hold the button", false, [&] { held = 80, pressAnyPane(); } },
        { "drag", true, // other windows may lie over it
            [&] {
                const auto all = panes();
                if (all.empty())
                    return;
                KxVynView *view = all[size_t(pick(int(all.size())))];
                const auto any = [&] { return QPoint(1 + pick(view->width() - 2), 1 + pick(view->height() - 2)); };
                drag(view, { any(), any(), any() }, 20);
            } },
        { "look elsewhere", false, // whoever writes goes on where the caret is
            [&] {
                constexpr float zooms[] = { 30, 100, 250, 400 };
                IKViewportService *viewport = front() ? front()->GetActiveView()->GetViewportService() : nullptr;
                if (!viewport)
                    return;
                viewport->SetZoom(zooms[pick(int(std::size(zooms)))]);
                viewport->ScrollToRect(QRect(pick(20000), pick(15000), 100, 100));
            } },
        { "a macro", false,
            [&] { runMacro(QStringLiteral("Macro%1").arg(pick(macros.size()))); } },
        { "a field of the ribbon", false,
            [&] {
                const auto boxes = window->headerBar()->findChildren<QComboBox *>();
                QWidget *box = boxes.isEmpty() ? nullptr : boxes.at(pick(boxes.size()));
                if (canBePressed(box)) {
                    // Pressed 8 pixels from the left edge, away from the arrow at the other end.
                    press(box, { 8, box->height() / 2 });
                    type(pick(2) ? Qt::Key_Escape : Qt::Key_Return);
                }
            } },
    };
    // People go on without ending these.
    const struct {
        const char *name;
        std::function<void()> act;
    } begun[] = {
        { "type into a field and",
            [&] {
                const auto fields = window->findChildren<QLineEdit *>();
                QLineEdit *field = fields.isEmpty() ? nullptr : fields.at(pick(fields.size()));
                if (!canBePressed(field))
                    return;
                press(field);
                type(Qt::Key_A, Qt::ControlModifier);
                type(QString::number(1 + pick(30)));
            } },
        { "type into the cells of a chart and",
            [&] {
                if (charts::insert({ chart::ColumnClustered, {} }) == S_OK && charts::editData())
                    settle(), type(QString::number(1 + pick(30)));
            } },
        { "write the words of a diagram and",
            [&] {
                if (diagrams::insert(QStringLiteral("urn:vyn:diagram:steps")) == S_OK && front()->runCommand(CmdSmartArtShowTextWin) == S_OK)
                    settle(), type(QStringLiteral("word"));
            } },
        { "write a comment and",
            [&] {
                auto *view = qobject_cast<KxVynView *>(window->currentView());
                zbase::tv_stdptr<IComment> comment;
                if (!view || !view->comments() || view->comments()->add({ 25, 25 }, comment.put()) != S_OK)
                    return;
                activate(view);
                view->comments()->edit(comment.get());
                type(QStringLiteral("word"));
            } },
        { "compose and", [&] { method.add(QStringLiteral("\u306b")); } },
    };
    // Some pop-ups wait for an answer in a loop of their own.
    QTimer popups;
    QObject::connect(&popups, &QTimer::timeout, [] {
        // A pop-up at loop level 0 stays open, as the test may still want to choose from it.
        if (QWidget *popup = QThread::currentThread()->loopLevel() ? QApplication::activePopupWidget() : nullptr)
            popup->close();
    });
    popups.start(50);
    const int seconds = qEnvironmentVariable("VYN_RANDOM_SECONDS", "4").toInt();
    unsigned seed = qEnvironmentVariable("VYN_RANDOM_SEED", "1").toUInt();
    constexpr int InARow = 60;
    QElapsedTimer clock;
    clock.start();
    // The clock is looked at between rows, so a row that has begun goes through all its sixty
    // rounds. Each row takes the next seed, so the seed of a failure, set as VYN_RANDOM_SEED,
    // begins with the failing row.
    for (; clock.elapsed() < 1000 * seconds; ++seed) {
        random.seed(seed);
        beginAnew();
        if (seconds > 60)
            qInfo("seed %u", seed); // a crash tells nothing else
        QStringList done;
        for (int i = 0; i < InARow; ++i) {
            if (pick(6) == 0 && !isShown()) {
                const auto &half = begun[pick(int(std::size(begun)))];
                done.append(QLatin1String(half.name));
                half.act();
            }
            const auto &action = actions[pick(int(std::size(actions)))];
            // Done before the front window is noted, so this closing isn't blamed on the action.
            if (open().size() > 6)
                open().back()->Close(VARIANT_FALSE), settle();
            KVDocumentWindow *const before = front();
            // Escape and other keys may end a show, which brings what was shown.
            const bool wasShown = isShown(), brings = action.brings || wasShown;
            done.append(QLatin1String(action.name));
            const std::string seenBefore = seen();
            const QVariant answer = QVariant::fromValue(useDialog);
            // An action that may bring another window gets No for up to two questions. The others
            // get useDialog for up to three, which also sets isAsked.
            prepareTestAnswers(action.brings ? QVariantList { int(AnswerNo), int(AnswerNo) } : QVariantList { answer, answer, answer });
            // With a pop-up open, the press may only close it and never reach the pane, so chosen
            // isn't held against the action.
            const bool isOverlaid = QApplication::activePopupWidget(); // it may be what is pressed
            chosen = nullptr;
            isAsked = false;
            action.act();
            settle();
            waitBehindShow(wasShown);
            // Answers left over would serve the next action's dialogs.
            prepareTestAnswers({});
            // Without brings, a press or a question, the window in front has to be the same as
            // before. After a press with no pop-up in the way, its frame has to be the current
            // one. faults() adds to the same text, so one failure tells all.
            std::string wrong = brings || chosen || isAsked || front() == before ? "" : "another came forward; ";
            wrong += chosen && !isOverlaid && chosen != window->getMdiArea()->currentSubWindow() ? "what was pressed stays behind; " : "";
            wrong += faults();
            ASSERT_EQ("", wrong) << "seed " << seed << ", after " << done.mid(done.size() - 12).join(", ").toStdString() << seenBefore << "\nand then" << seen();
        }
    }
}
