/*
 * Drives a small ribbon described in XML through clicks, keys, idle refreshes and resizing, and
 * checks what people would see and which commands arrive in `window.target.run`. Each test starts
 * with a fixture that builds and shows a fresh window from the same description; the tests of
 * context tabs build further windows of their own. Commands and layout follow by way of the event
 * loop, so input is followed by `processEvents()` before its effect is checked. Core states set in
 * `window.target.answers` reach the buttons only with `ForceIdle()`.
 */
#include "core/app/application/idle.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/commands.h"
#include "core/app/command/tab_command.h"
#include "core/app/popup/mini_tool_bar.h"
#include "core/app/ribbon/customization.h"
#include "core/app/ribbon/key_tips.h"
#include "core/app/ribbon/recent_files_pane.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/ribbon/ribbon_group.h"
#include "core/app/window/shortcuts.h"
#include "core/app/window_for_tests.h"
#include "core/base/working_time_for_tests.h"

#include <QWindow>

#include <gtest/gtest.h>

#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QShortcut>
#include <QSpinBox>
#include <QWidgetAction>

namespace {

// The tests lean on these names, texts and orders. The key tips T, O, B and P come from the texts,
// Alt+2 from the order in quickAccess, and the shrinking test from the priorities: RB_C with 9
// goes first, RB_A without one next, RB_B with -5 last. "Text Menu" finds its small tool bar by
// the name in `selectionBar`.
constexpr char Ribbon[] = R"(<zui version="1"><ribbon>
  <tab id="CT_One" text="One">
   <group id="RB_A" text="Clipboard"><button id="Bold" zavCmd="Bold" text="Bold" size="large" shortcut="Ctrl+B"/>
     <button id="Plain" zavCmd="Italic" text="Plain and rather long"/><button id="All" zavCmd="Font" text="All"/></group>
   <group id="RB_B" text="Important" priority="-5"><button id="B1" text="First of these"/><button id="B2" text="Second of these"/></group>
   <group id="RB_C" text="Rest" priority="9"><button id="C1" text="Something"/><button id="C2" text="Another thing"/><button id="C3" text="Third"/><button id="C4" text="Fourth"/></group>
  </tab>
  <tab id="CT_Two" text="Two"><group id="RB_D" text="D"><button id="D1" text="D1"/><button id="D2" text="D2"/></group></tab>
 </ribbon>
 <quickAccess><use ref="Bold"/><use ref="Plain"/></quickAccess>
 <contextMenus><menu id="Text Menu" selectionBar="Text Bar"><use ref="Plain"/></menu></contextMenus>
 <floatBars><menu id="Text Bar" class="KxMiniToolBarListCommand"><use ref="Bold"/></menu></floatBars></zui>)";

struct RibbonTest : testing::Test {
    RibbonTest()
    {
        // At this width the three groups of the first tab fit in their Full form, which the
        // shrinking test takes as its start. The events must run before a test looks at geometry
        // or visibility.
        window.resize(1200, 500);
        window.show();
        QCoreApplication::processEvents();
    }
    // Goes by the command's name, as one command can have several buttons: Bold is in a group and
    // in the quick access bar. The first one found is returned, null when there is none.
    KToolButton *buttonOf(const QString &name)
    {
        for (auto *button : window.findChildren<KToolButton *>()) {
            if (button->command() && button->command()->commandName() == name)
                return button;
        }
        return nullptr;
    }
    TestWindow window { QString::fromLatin1(Ribbon) };
};

/// Belongs to what has its name.
struct ToolsTab : KxContextCategory {
    using KxContextCategory::KxContextCategory;
    // Asked anew when the context tabs are updated, so a test changes `selected` first and calls
    // `updateContextTabs()` afterwards.
    bool isCoreVisible() override { return selected == commandName(); }
    // Shared by the tabs of this class. As their names differ, at most one of them belongs to the
    // selection at a time.
    static QString selected;
};
// Outlives the single test, so a test that uses such tabs has to set it itself before it relies on
// it.
QString ToolsTab::selected;
// Makes `class="ToolsTab"` in a description create this type; the casts of `findCommand()` results
// below depend on it.
const KCommandRegistration<ToolsTab> toolsTab(u"ToolsTab");

}

TEST_F(RibbonTest, buttonsAndKeysReachTheCore)
{
    KToolButton *bold = buttonOf("Bold");
    ASSERT_TRUE(bold && bold->isVisible());
    bold->click();
    QCoreApplication::processEvents();
    EXPECT_EQ((std::vector<uint32_t> { 42025 }), window.target.run);

    // Emitting the shortcut's signal directly spares the test the window focus that real keys
    // would need.
    KShortcuts keys(window.commands(), &window);
    ASSERT_NE(nullptr, keys.shortcutAt("Ctrl+B"));
    Q_EMIT keys.shortcutAt("Ctrl+B")->activated();
    QCoreApplication::processEvents();
    EXPECT_EQ(2u, window.target.run.size());

    // The answer 0 greys Bold, but the button learns of it only in the idle refresh. The count of
    // 2 must then stay as it is, although the shortcut still fires.
    window.target.answers = { { 0x0203A429, 0 } };
    KxApplication::ForceIdle();
    EXPECT_FALSE(bold->isEnabled());
    Q_EMIT keys.shortcutAt("Ctrl+B")->activated();
    QCoreApplication::processEvents();
    EXPECT_EQ(2u, window.target.run.size()) << "keys obey the state, too";

    // One key for both signs.
    std::string signs;
    keys.add(QKeySequence("Ctrl+Shift+<"), [&signs] { signs += '<'; });
    keys.add(QKeySequence("Ctrl+Shift+>"), [&signs] { signs += '>'; });
    // On some keyboards both signs sit on one key, so Qt finds both shortcuts ambiguous. The key
    // press announced beforehand decides: it was Greater, so the signals of both shortcuts must
    // run the second function, which gives ">>" and not "<>".
    QKeyEvent press(QEvent::ShortcutOverride, Qt::Key_Greater, Qt::ControlModifier | Qt::ShiftModifier);
    QCoreApplication::sendEvent(&window, &press);
    for (const char *either : { "Ctrl+Shift+<", "Ctrl+Shift+>" })
        Q_EMIT keys.shortcutAt(either)->activatedAmbiguously();
    EXPECT_EQ(">>", signs);
}

TEST_F(RibbonTest, smallToolBarsLastUntilSomethingElseIsDone)
{
    EXPECT_EQ(nullptr, window.showMiniToolBar("Text Menu", false, {})) << "the menu itself has none";
    const QPoint place = window.mapToGlobal(QPoint(300, 300));
    KxMiniToolBar *bar = window.showMiniToolBar("Text Menu", true, place);
    ASSERT_TRUE(bar && bar->isVisible());
    EXPECT_LT(bar->mapToGlobal(bar->rect().bottomLeft()).y(), place.y());
    auto *bold = bar->findChild<KToolButton *>();
    // A real press and release instead of `click()`, because the bar must tell a click on itself
    // from something done elsewhere. The release reports no button as held, as Qt does.
    for (const QEvent::Type type : { QEvent::MouseButtonPress, QEvent::MouseButtonRelease }) {
        QMouseEvent event(type, bold->rect().center(), Qt::LeftButton, type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, {});
        QCoreApplication::sendEvent(bold, &event);
    }
    // Two rounds of the event loop: the first delivers the click, the second the command that the
    // click has put off.
    for (const char *what : { "the click", "its command" }) {
        SCOPED_TRACE(what);
        QCoreApplication::processEvents();
    }
    EXPECT_EQ((std::vector<uint32_t> { 42025 }), window.target.run);
    EXPECT_TRUE(bar->isVisible());
    QKeyEvent key(QEvent::KeyPress, Qt::Key_A, Qt::NoModifier, "a");
    QCoreApplication::sendEvent(&window, &key);
    EXPECT_FALSE(bar->isVisible());
    window.showMiniToolBar("Text Menu", true, place);
    window.mdiSubWindowChange();
    EXPECT_FALSE(bar->isVisible()) << "another document came to the front";
    // Only 2 pixels from the top and at the right edge of a window 1200 wide, so the usual place
    // above the point has no room and the bar must also move to the left.
    window.showMiniToolBar("Text Menu", true, window.mapToGlobal(QPoint(1199, 2)));
    EXPECT_TRUE(window.rect().contains(bar->geometry())) << "below, and not beyond the edge";
}

TEST_F(RibbonTest, lessImportantGroupsShrinkFirst)
{
    KRbPage *page = window.findChild<KRbPage *>();
    // The count of three makes sure that this is the page of the first tab; the second has one
    // group.
    ASSERT_TRUE(page && page->groups().size() == 3);
    const auto forms = [&] { return std::vector<int> { page->groups()[0]->form(), page->groups()[1]->form(), page->groups()[2]->form() }; };
    EXPECT_EQ((std::vector<int> { 0, 0, 0 }), forms());
    bool shrunk = false;
    // Small steps, so that the states in between are checked too and not just both ends.
    for (int width = 1200; width >= 200; width -= 20) {
        window.resize(width, 500);
        QCoreApplication::processEvents();
        const std::vector<int> now = forms();
        // Forms are numbered from roomy to narrow, so a greater number means a narrower group.
        // RB_C may never be roomier than RB_A.
        EXPECT_GE(now[2], now[0]) << width;
        const KRbGroup *second = page->groups()[0];
        // RB_A shrinks before RB_B. It may stay roomier only when it has nothing narrower left,
        // which `formAfter()` shows by answering the same form.
        EXPECT_TRUE(now[0] >= now[1] || second->formAfter(second->form()) == second->form()) << width;
        shrunk = shrunk || now[2] == KRbGroup::Collapsed;
        // Neighbours never overlap.
        EXPECT_LE(page->groups()[0]->geometry().right(), page->groups()[1]->x()) << width;
        EXPECT_LE(page->groups()[1]->geometry().right(), page->groups()[2]->x()) << width;
    }
    // Without this the loop would also pass if no group ever shrank.
    EXPECT_TRUE(shrunk);
}

TEST_F(RibbonTest, lettersReplaceTheMouse)
{
    window.activateWindow();
    QCoreApplication::processEvents();
    window.ensureWinId();
    // Goes to the native window, ahead of the widgets. This is how key tips can learn of keys in
    // their true order even if the presses themselves come late.
    const auto announce = [this](int key, Qt::KeyboardModifiers modifiers) {
        QKeyEvent event(QEvent::ShortcutOverride, key, modifiers);
        QCoreApplication::sendEvent(window.windowHandle(), &event);
    };
    const auto send = [this](QEvent::Type type, int key, Qt::KeyboardModifiers modifiers) {
        QKeyEvent event(type, key, modifiers);
        QCoreApplication::sendEvent(&window, &event);
    };
    // A press is announced first and then delivered, as in real life; a release is only delivered.
    // The two helpers above are used singly where the order must be upset.
    const auto key = [&](QEvent::Type type, int key, Qt::KeyboardModifiers modifiers = {}) {
        if (type == QEvent::KeyPress)
            announce(key, modifiers);
        send(type, key, modifiers);
    };
    const auto *tips = window.findChild<KKeyTips *>();
    const auto *tabs = window.headerBar()->subTabBar();
    const auto alt = [&] { key(QEvent::KeyPress, Qt::Key_Alt), key(QEvent::KeyRelease, Qt::Key_Alt, Qt::AltModifier); };
    key(QEvent::KeyPress, Qt::Key_Alt);
    key(QEvent::KeyPress, Qt::Key_Left, Qt::AltModifier);
    key(QEvent::KeyRelease, Qt::Key_Alt, Qt::AltModifier);
    EXPECT_FALSE(tips->isOpen()) << "only Alt alone counts";
    // F10 is announced before the delayed press of Alt arrives. The widgets see a lone Alt, the
    // announcements do not, and the latter must win.
    announce(Qt::Key_Alt, {});
    announce(Qt::Key_F10, Qt::AltModifier);
    send(QEvent::KeyPress, Qt::Key_Alt, {});
    send(QEvent::KeyRelease, Qt::Key_Alt, Qt::AltModifier);
    EXPECT_FALSE(tips->isOpen()) << "a screen reader holds presses back, shortcuts overtake them";
    alt();
    EXPECT_TRUE(tips->isOpen());
    alt();
    EXPECT_FALSE(tips->isOpen());

    key(QEvent::KeyPress, Qt::Key_T, Qt::AltModifier);
    EXPECT_EQ(1, tabs->currentIndex()) << "Two";
    // Escape goes back one level, from the buttons of a tab to the tabs, so the next letter needs
    // no Alt.
    key(QEvent::KeyPress, Qt::Key_Escape);
    EXPECT_TRUE(tips->isOpen()) << "back to the tabs";
    window.target.answers = { { 0x0203A429, 0 } };
    KxApplication::ForceIdle();
    key(QEvent::KeyPress, Qt::Key_O);
    EXPECT_EQ(0, tabs->currentIndex());
    // A greyed button runs nothing and the tips stay open, or the P that follows would have no
    // effect.
    key(QEvent::KeyPress, Qt::Key_B);
    QCoreApplication::processEvents();
    EXPECT_TRUE(window.target.run.empty()) << "Bold is greyed";
    key(QEvent::KeyPress, Qt::Key_P);
    QCoreApplication::processEvents();
    EXPECT_EQ((std::vector<uint32_t> { 42026 }), window.target.run) << "Plain";
    EXPECT_FALSE(tips->isOpen());

    // With Shift the digit is not taken for a place in the quick access bar, so the count stays at
    // 1.
    key(QEvent::KeyPress, Qt::Key_2, Qt::AltModifier | Qt::ShiftModifier);
    QCoreApplication::processEvents();
    EXPECT_EQ(1u, window.target.run.size()) << "keyboards whose digits need Shift";
    // The second place there is Plain. Bold, the first, is still greyed and could not have raised
    // the count.
    key(QEvent::KeyPress, Qt::Key_2, Qt::AltModifier);
    QCoreApplication::processEvents();
    EXPECT_EQ(2u, window.target.run.size()) << "the second button beside File";
}

TEST_F(RibbonTest, figuresTypedIntoTheFieldOfAMenuChooseNoEntry)
{
    window.activateWindow();
    QCoreApplication::processEvents();
    QMenu menu(&window);
    // Begins with the digit typed below: a menu would by itself choose the entry whose text starts
    // with the key.
    menu.addAction("200%");
    auto *row = new QWidgetAction(&menu);
    auto *field = new QSpinBox;
    row->setDefaultWidget(field);
    menu.addAction(row);
    menu.popup({});
    field->setFocus();
    // The typed 2 must replace the initial 0.
    field->selectAll();
    QCoreApplication::processEvents();
    QKeyEvent two(QEvent::KeyPress, Qt::Key_2, Qt::NoModifier, "2");
    QCoreApplication::sendEvent(field, &two);
    EXPECT_EQ(2, field->value());
    EXPECT_TRUE(menu.isVisible());
}

TEST_F(RibbonTest, altAndALetterLeadToTheFieldOfAMenu)
{
    window.activateWindow();
    QCoreApplication::processEvents();
    QMenu menu(&window);
    menu.addAction("200%");
    auto *row = new QWidgetAction(&menu);
    auto *line = new QWidget;
    auto *field = new QSpinBox(line);
    auto *label = new QLabel("P&ercent:", line);
    label->setBuddy(field);
    // The row has no layout that could give it a size.
    line->setFixedSize(100, 30);
    row->setDefaultWidget(line);
    menu.addAction(row);
    menu.popup({});
    QCoreApplication::processEvents();
    // Alt alone can close a menu in Qt, so it must survive the first key for the letter to reach
    // the label's buddy.
    QKeyEvent alt(QEvent::KeyPress, Qt::Key_Alt, Qt::NoModifier), letter(QEvent::KeyPress, Qt::Key_E, Qt::AltModifier);
    QCoreApplication::sendEvent(&menu, &alt);
    EXPECT_TRUE(menu.isVisible());
    QCoreApplication::sendEvent(&menu, &letter);
    EXPECT_EQ(field, menu.focusWidget());
}

TEST_F(RibbonTest, enterOpensARecentFileThatTheSearchLeft)
{
    const std::unique_ptr<QWidget> recent(recentFilesPane({ "/talks/March.pptx", "/talks/Final.pptx" }, nullptr));
    const auto *list = recent->findChild<QListWidget *>();
    EXPECT_EQ(0, list->currentRow());
    // Matches regardless of case. The row number is 1 because March stays in the list as row 0 and
    // is merely passed over.
    recent->findChild<QLineEdit *>()->setText("final");
    EXPECT_EQ(1, list->currentRow());
}

TEST_F(RibbonTest, keysGoFromATabToItsButtons)
{
    window.activateWindow();
    auto *tabs = window.headerBar()->subTabBar();
    // Begins with the second tab, as the window opens on the first; so both rounds really switch.
    for (const int tab : { 1, 0 }) {
        tabs->setCurrentIndex(tab);
        QCoreApplication::processEvents();
        KxApplication::ForceIdle();
        const QWidget *page = window.headerBar()->currentPage();
        for (const int key : { Qt::Key_Down, Qt::Key_Tab }) {
            tabs->setFocus();
            QKeyEvent press(QEvent::KeyPress, key, Qt::NoModifier);
            QCoreApplication::sendEvent(tabs, &press);
            // A widget isn't its own ancestor, so the focus must be on something inside the page,
            // not on the page itself.
            EXPECT_TRUE(window.focusWidget() && page->isAncestorOf(window.focusWidget())) << tab << ' ' << key;
        }
    }
}

TEST_F(RibbonTest, theMarkedTabIsTheOneShownAfterOneWentAway)
{
    auto *ribbon = window.headerBar();
    const QWidget *first = ribbon->currentPage();
    ribbon->subTabBar()->setCurrentIndex(1);
    ASSERT_NE(first, ribbon->currentPage());
    // Hides the tab that is current. The marked tab and the shown page are checked separately,
    // since one could change without the other.
    ribbon->tabCommand(1)->setVisible(false);
    EXPECT_EQ(0, ribbon->subTabBar()->currentIndex());
    EXPECT_EQ(first, ribbon->currentPage());
}

// A new chart brings its tools. A click into a text brought those of shapes instead, where people looked for fonts.
TEST_F(RibbonTest, onlyChosenToolsStayForWhatIsSelectedNext)
{
    for (const bool isChosen : { false, true }) {
        const TestWindow tools(R"(<zui version="1"><ribbon><tab id="Home" text="Home"/>
            <tab id="Chart" class="ToolsTab" text="Chart"/><tab id="Shape" class="ToolsTab" text="Shape"/></ribbon></zui>)");
        auto *ribbon = tools.headerBar();
        // Selects an object of that kind and answers the name of the tab that is current
        // afterwards.
        const auto select = [&](const char *name) {
            ToolsTab::selected = QLatin1String(name);
            ribbon->updateContextTabs();
            return ribbon->tabCommand(ribbon->subTabBar()->currentIndex())->commandName();
        };
        auto *chart = static_cast<ToolsTab *>(tools.commands()->findCommand("Chart"));
        // In the first round Chart comes to the front by itself, in the second a person picks it.
        // Only the second shows a wish for tools, so only then does Shape come forward: Chart,
        // Shape, Home, Shape, Chart against Chart, Home, Home, Home, Chart.
        chart->setVisibleRaise(!isChosen);
        select("Chart");
        if (isChosen)
            ribbon->setCurrentTab("Chart");
        EXPECT_EQ(isChosen ? "Shape" : "Home", select("Shape"));
        EXPECT_EQ("Home", select(""));
        EXPECT_EQ(isChosen ? "Shape" : "Home", select("Shape"));
        EXPECT_EQ("Chart", select("Chart")) << "where it was left";
    }
}

// While one picture was selected, the next one didn't bring its tools.
TEST_F(RibbonTest, toolsComeForEachNewObjectOnce)
{
    const TestWindow tools(R"(<zui version="1"><ribbon><tab id="Home" text="Home"/><tab id="Picture" class="ToolsTab" text="Picture"/></ribbon></zui>)");
    auto *ribbon = tools.headerBar();
    auto *picture = static_cast<ToolsTab *>(tools.commands()->findCommand("Picture"));
    ToolsTab::selected = QStringLiteral("Picture");
    // Only the addresses matter, as identities of two objects. One array holds both so that their
    // difference gives the index for the message.
    const char objects[2] {};
    for (const char &object : objects) {
        // The first call for an object brings the tab; after the person has gone Home, a second
        // call for the same object must leave them there.
        for (const char *expected : { "Picture", "Home" }) {
            picture->raiseFor(&object);
            ribbon->updateContextTabs();
            EXPECT_EQ(expected, ribbon->tabCommand(ribbon->subTabBar()->currentIndex())->commandName()) << &object - objects;
            ribbon->setCurrentTab("Home");
        }
    }
}

TEST_F(RibbonTest, refreshIsCheap)
{
    // Gets the first refresh out of the way, so that the 20 measured ones find nothing new.
    // Together they may take less than 100 ms.
    KxApplication::ForceIdle();
    const WorkingTime time;
    for (int i = 0; i < 20; ++i)
        KxApplication::idleService()->force();
    EXPECT_LT(time.milliseconds() / 20.0, 5);
}

TEST_F(RibbonTest, becomesOnesOwnAndIsTheSameNextTime)
{
    const QTemporaryDir data;
    const QByteArray before = qgetenv("XDG_DATA_HOME");
    // Keeps the test away from the person's own settings; it must be set before both `save()` and
    // `load()`.
    qputenv("XDG_DATA_HOME", data.path().toLocal8Bit());
    RibbonCustomization wishes;
    wishes.hasQuickAccess = true;
    // The second name belongs to no command and must be skipped, hence the count of 1 below.
    wishes.quickAccess = QStringList { "All", "Gone since then" };
    wishes.hiddenTabs = QStringList { "CT_Two" };
    wishes.tabs = { { "Mine", { { "Best & most", { "D1" } } } } };
    // Takes the key from Bold, which has it in the description.
    wishes.shortcuts = { { "Plain", "Ctrl+B" } };
    EXPECT_TRUE(wishes.save());
    RibbonCustomization::load().applyTo(&window);
    qputenv("XDG_DATA_HOME", before);

    const KListCommand *bar = window.commands()->section("quickAccess"), *ribbon = window.commands()->section("ribbon");
    ASSERT_EQ(bar->count(), 1);
    EXPECT_TRUE(buttonOf("All"));
    EXPECT_FALSE(window.commands()->findCommand("CT_Two")->isVisible());
    // The hidden tab still counts: One, Two and the added Mine, which is therefore at index 2.
    ASSERT_EQ(ribbon->count(), 3);
    EXPECT_EQ(static_cast<KListCommand *>(ribbon->subCommand(2))->subCommand(0)->text(), "Best & most");

    // Looks the shortcut up at each press, because applying a customization changes which command
    // has the key.
    const auto pressKeys = [this] {
        Q_EMIT window.shortcuts()->shortcutAt("Ctrl+B")->activated();
        QCoreApplication::processEvents();
    };
    pressKeys();
    // An empty customization brings back the described state: Ctrl+B runs Bold again, and the bar
    // and the ribbon have two entries each. `bar` and `ribbon` stay valid meanwhile; only their
    // contents change.
    RibbonCustomization().applyTo(&window);
    pressKeys();
    EXPECT_EQ(window.target.run, (std::vector<uint32_t> { 42026, 42025 })) << "Plain, Bold";
    EXPECT_EQ(bar->count(), 2);
    EXPECT_EQ(ribbon->count(), 2);
    EXPECT_TRUE(window.commands()->findCommand("CT_Two")->isVisible());

    window.headerBar()->setCurrentTab("CT_Two");
    RibbonCustomization().applyTo(&window);
    EXPECT_EQ(window.headerBar()->subTabBar()->currentIndex(), 1) << "people go on where they were";
}
