// What blind people hear of the whole window.
#include "core/app/command/commands.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/ribbon/file_menu.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/speech/speech_for_tests.h"
#include "core/app/speech/spoken_widget.h"
#include "core/app/taskpane/format_pane.h"
#include "core/app/window/shortcuts.h"
#include "core/store/trans_guard.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/view/painting/comment_markers.h"

#include <QComboBox>
#include <QDialog>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QShortcut>
#include <QTabBar>
#include <QTextEdit>

namespace {

// Each expectation is about what was said since the last heard.take(). Tests therefore take once,
// without looking, after any setup that speaks by itself.
struct SpeechTest : WindowTest {
    Heard heard;

    void type(int key, Qt::KeyboardModifiers modifiers = {}, const QString &text = {})
    {
        // The events go straight to the focused widget and are handled before sendEvent() returns,
        // so the words can be taken at once. The focus is asked for anew each time, because a
        // press may move it and the release then belongs to the new widget. Qt's shortcut map is
        // passed by; tests that need a shortcut emit its activated() themselves.
        for (const QEvent::Type type : { QEvent::ShortcutOverride, QEvent::KeyPress, QEvent::KeyRelease }) {
            QKeyEvent event(type, key, modifiers, text);
            QCoreApplication::sendEvent(QApplication::focusWidget(), &event);
        }
    }
    void write(const QString &text)
    {
        // Qt's key codes for Latin letters are those of the capitals: "w" is sent as Key_W with
        // the text "w". Case lives in the text alone, and Shift is not set for a capital.
        for (const QChar c : text)
            type(c.toUpper().unicode(), {}, c);
    }
    void goTo(int kind)
    {
        // With several visible views of the kind the last one found keeps the focus. With none the
        // focus stays where it was, and only the words are dropped.
        for (KxVynView *view : window->findChildren<KxVynView *>()) {
            if (view->paneKind() == kind && view->isVisible())
                view->setFocus(Qt::ShortcutFocusReason);
        }
        heard.take();
    }
    std::string after(int key, Qt::KeyboardModifiers modifiers = {})
    {
        // Words that nobody took before the key come back too, ahead of those the key caused.
        type(key, modifiers);
        return heard.take().toStdString();
    }
};

/// What takes keys and has no word for itself.
void findSilent(const QWidget *area, QStringList *silent)
{
    // Only descendants are looked at, not the area itself, and of those only what the Tab key
    // could reach now. Hidden pages must be brought up first, or they go unjudged.
    for (QWidget *widget : area->findChildren<QWidget *>()) {
        if (!widget->isVisible() || !widget->isEnabled() || !(widget->focusPolicy() & Qt::TabFocus) || widget->focusProxy()
            || qobject_cast<QTabBar *>(widget))
            continue;
        // Where a widget speaks for its contents, the object from withKeys() is judged in its
        // place.
        QAccessibleInterface *object = QAccessible::queryAccessibleInterface(widget);
        if (auto *speaking = dynamic_cast<SpokenWidget *>(object))
            object = speaking->withKeys();
        QString words = object->text(QAccessible::Name) + object->text(QAccessible::Description);
        for (const auto &label : object->relations(QAccessible::Label))
            words += label.first->text(QAccessible::Name);
        // Client is the role Qt gives a plain widget of which it knows nothing more. Such a widget
        // counts as silent even if it has a name, since a reader could not tell what it is.
        if (!words.isEmpty() && object->role() != QAccessible::Client)
            continue;
        // The path starts at the widget itself, so its class may stand there twice: a nameless
        // QToolButton in a parent named "bar" begins with ": QToolButton in QToolButton in bar".
        QString place = words + QLatin1String(": ") + QString::fromLatin1(widget->metaObject()->className());
        for (const QObject *above = widget; above; above = above->parent()) {
            if (!above->objectName().isEmpty())
                place += QLatin1String(" in ") + above->objectName();
            else
                place += QLatin1String(" in ") + above->metaObject()->className();
        }
        // The list is shared by all calls of a test, so a button that stays visible on every tab
        // is reported once.
        if (!silent->contains(place))
            silent->append(place);
    }
}

}

// Widgets that paint their contents need a Speaking (core/app/speech), others a name.
TEST_F(SpeechTest, nobodyIsSilent)
{
    QStringList silent;
    KRbSubTabBar *tabs = window->headerBar()->subTabBar();
    // Each tab has to be current while it is searched, as findSilent() passes over what is not
    // visible.
    for (int i = 0; i < tabs->count(); ++i) {
        tabs->setCurrentIndex(i);
        heard.take();
        findSilent(window, &silent);
    }
    const KListCommand *panes = window->commands()->section(QStringLiteral("taskPanes"));
    for (int i = 0; i < panes->count(); ++i) {
        panes->subCommand(i)->trigger();
        heard.take();
        findSilent(window, &silent);
        // Triggering again takes back the first trigger, so that the next pane is looked at
        // without this one.
        panes->subCommand(i)->trigger();
    }
    KxFileMenuWidget menu(window);
    const KListCommand *entries = window->commands()->section(QStringLiteral("fileMenu"));
    for (int i = 0; i < entries->count(); ++i) {
        if (!entries->subCommand(i)->isExtensible())
            continue;
        menu.open(entries->subCommand(i)->commandName());
        heard.take();
        findSilent(&menu, &silent);
    }
    menu.closeMenu();
    for (const int id : KxShellDialogFactory::creators().keys()) {
        IShellDialog *dialog = nullptr;
        // Dialogs that cannot be made from a presentation alone fail here and are not judged.
        if (FAILED(KxShellDialogFactory::newDialog(id, window, static_cast<IKPresentation *>(second), nullptr, nullptr, nullptr, &dialog)))
            continue;
        dialog->widget()->show();
        // Events posted by showing must be handled before the search. The dialog runs no loop of
        // its own, so reject() just closes it, and Release() gives back the reference from
        // newDialog().
        QCoreApplication::processEvents();
        findSilent(dialog->widget(), &silent);
        static_cast<QDialog *>(dialog->widget())->reject();
        dialog->Release();
    }
    // All places are gathered before this one check, so a failure names each of them on its own
    // line.
    EXPECT_EQ("", silent.join(QLatin1Char('\n')).toStdString());
}

TEST_F(SpeechTest, shapesAndWhatIsWrittenInThem)
{
    goTo(SlideView);
    EXPECT_EQ("Title 1, Click to add title", after(Qt::Key_Tab));
    write("Wind");
    EXPECT_EQ("<Wind>", heard.take().toStdString());
    // Backspace takes the d of "Wind": first what went is said, then the text that is left.
    EXPECT_EQ("-d|<Win>", after(Qt::Key_Backspace));
    after(Qt::Key_Return);
    write("d");
    after(Qt::Key_Escape);
    // The shape now holds two lines, "Win" and "d". Return goes back into the text with all of it
    // selected, and find() leaves open what is said ahead of the last line.
    EXPECT_NE(std::string::npos, after(Qt::Key_Return).find("<d>|All text selected")) << "and not the last line alone";
    // Everything is still selected, so one Delete empties the shape and "Win" becomes its whole
    // text.
    type(Qt::Key_Delete);
    write("Win");
    heard.take();
    EXPECT_EQ("Title 1, Win", after(Qt::Key_Escape));
    // Only the beginning is compared; the number after it depends on the layout.
    EXPECT_EQ(0u, after(Qt::Key_Right).find("Horizontal position "));
    EXPECT_EQ("Subtitle 2, Click to add subtitle", after(Qt::Key_Tab));
}

// Readers ask for all that a window shows, and it stands still meanwhile.
TEST_F(SpeechTest, thousandsOfShapesAreToldAtOnce)
{
    // This leaves half a millisecond for each shape. Looking through all shapes for each one would
    // take 100 million steps and show up here.
    constexpr int Count = 10000, MostMilliseconds = 5000; // on a busy machine
    goTo(SlideView);
    {
        // The inner block ends the guard, and with it the step, before the page is asked for its
        // children.
        KTransToolGuard step(&second->undo(), u"boxes");
        for (int i = 0; i < Count; ++i)
            second->coreDocument()->slides()->item(0)->getShapeTree()->createIndividualShape(drawing::ShapeRect);
        step.done = 1;
    }
    QAccessibleInterface *page = QAccessible::queryAccessibleInterface(QApplication::focusWidget());
    // The state also tells whether a shape is selected. A search through the selection for each
    // child would cost nothing in the first round and shows only in the second, with everything
    // selected.
    for (const bool areSelected : { false, true }) {
        if (areSelected)
            Q_EMIT window->shortcuts()->shortcutAt("Ctrl+A")->activated();
        QElapsedTimer time;
        time.start();
        for (int i = 0; i < Count; ++i)
            page->child(i)->state();
        EXPECT_GT(MostMilliseconds, time.elapsed()) << areSelected;
    }
}

TEST_F(SpeechTest, slidesAndWhichAreSelected)
{
    goTo(ThumbnailsView);
    // Three times Return after the first slide makes four, with the fourth current.
    for (int i = 0; i < 3; ++i)
        type(Qt::Key_Return);
    EXPECT_EQ("Slide 3", after(Qt::Key_Up));
    EXPECT_EQ("Slide 3; 2 of 4 slides selected: 2, 3", after(Qt::Key_Up, Qt::ShiftModifier));
    // Down goes on from the end of the selection, from 2 and 3 to 4, not from slide 2 where
    // Shift+Up had arrived.
    EXPECT_EQ("Slide 4", after(Qt::Key_Down));
    // Items count from 0, so this is slide 4, the current one. It is told again with no key
    // pressed, because the document changed under it.
    second->coreDocument()->slides()->item(3)->setHidden(true);
    EXPECT_EQ("Slide 4; Hidden", heard.take().toStdString());
}

// Others see them in the ribbon and on the slide.
TEST_F(SpeechTest, keysThatLeaveTheFocusWhereItIs)
{
    goTo(SlideView);
    after(Qt::Key_Tab);
    const struct {
        const char *keys, *heard;
    } cases[] = { { "Ctrl+C", "Copy" }, { "Ctrl+D", "Title 1, Click to add title" }, { "Ctrl+Z", "Undo Duplicate|Title 1, Click to add title" } };
    // The order matters: Ctrl+Z takes back the duplicate that Ctrl+D made just before.
    for (const auto &c : cases) {
        Q_EMIT window->shortcuts()->shortcutAt(c.keys)->activated();
        EXPECT_EQ(c.heard, heard.take().toStdString()) << c.keys;
    }
}

// The toolkit's own objects say less.
TEST_F(SpeechTest, boxesAndFields)
{
    QDialog dialog(window);
    auto *box = new QComboBox(&dialog);
    auto *line = new QLineEdit(QStringLiteral("liter"), &dialog);
    auto *lines = new QTextEdit(QStringLiteral("one two"), &dialog);
    box->addItems({ "Slides", "Notes pages" });
    dialog.show();
    box->setFocus();
    heard.take();
    EXPECT_EQ("Notes pages", after(Qt::Key_Down));
    line->setFocus();
    heard.take();
    int start = -1, end = -1;
    QAccessible::queryAccessibleInterface(line)->textInterface()->attributes(2, &start, &end);
    // The end is exclusive: asked at offset 2, "liter" is one run from 0 to 5. Starting from -1
    // makes a call that sets nothing fail.
    EXPECT_EQ(std::make_pair(0, 5), std::make_pair(start, end)) << "readers put the text together from these";
    EXPECT_EQ("-r", after(Qt::Key_Backspace));
    lines->setFocus();
    heard.take();
    // The cursor of a new text edit stands at the start, while that of the line above stood at its
    // end. Delete takes the "o" of "one", then Ctrl+Delete the rest of the word with its space.
    EXPECT_EQ("-o", after(Qt::Key_Delete));
    EXPECT_EQ("-ne ", after(Qt::Key_Delete, Qt::ControlModifier));
}

TEST_F(SpeechTest, commentsWithAllTheirLines)
{
    goTo(SlideView);
    auto *view = qobject_cast<KxVynView *>(window->currentView());
    zbase::tv_stdptr<IComment> comment;
    ASSERT_EQ(S_OK, view->comments()->add({ 25, 25 }, comment.put()));
    comment->SetText(u"Is this right?\r\nI would put costs first.");
    view->comments()->edit(comment.get());
    // The line break set as \r\n must be heard as a single \n.
    EXPECT_NE(std::string::npos, heard.take().toStdString().find("Comment; Is this right?\n"));
    // What the toolkit tells when a popup opens: readers look for the keys in the window then.
    QAccessible::State state;
    state.active = true;
    QAccessibleStateChangeEvent active(window, state);
    QAccessible::updateAccessibility(&active);
    EXPECT_EQ(0u, heard.take().toStdString().find("Comment; "));
}

TEST_F(SpeechTest, headingsThatOpenAndClose)
{
    QDialog dialog(window);
    KxFormatGroup *group = KxFormatGroup::create(1, "ALT TEXT", new KxFormatGroupContent(nullptr), nullptr);
    group->setParent(&dialog);
    dialog.show();
    group->setFocus();
    heard.take();
    // The group starts closed, so the first Space opens it and the second closes it again.
    for (const char *words : { "ALT TEXT open", "ALT TEXT closed" })
        EXPECT_EQ(words, after(Qt::Key_Space));
}

TEST_F(SpeechTest, listsAreSilentWithoutKeys)
{
    QDialog dialog(window);
    auto *list = new QListWidget(&dialog);
    auto *field = new QLineEdit(&dialog);
    field->setAccessibleName("Change to");
    list->addItems({ "one", "two" });
    dialog.show();
    field->setFocus();
    heard.take();
    // The row changes while the field has the focus, so nothing may be said of it.
    list->setCurrentRow(1);
    EXPECT_EQ("", heard.take().toStdString());
    field->setAccessibleDescription("Wrong");
    // A new description of the focused field repeats the whole field: name, description, and "<>"
    // for its empty text.
    EXPECT_EQ("Change to; Wrong; <>", heard.take().toStdString());
}
