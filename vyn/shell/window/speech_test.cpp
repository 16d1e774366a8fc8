// What blind people hear of the whole window.
#include "core/app/speech/speech_for_tests.h"
#include "vyn/shell/window/window_for_tests.h"

#include <QKeyEvent>

namespace {

struct SpeechTest : WindowTest {
    Heard heard;

    void type(int key, Qt::KeyboardModifiers modifiers = {}, const QString &text = {})
    {
        for (const QEvent::Type type : { QEvent::ShortcutOverride, QEvent::KeyPress, QEvent::KeyRelease }) {
            QKeyEvent event(type, key, modifiers, text);
            QCoreApplication::sendEvent(QApplication::focusWidget(), &event);
        }
        QCoreApplication::processEvents();
    }
    void write(const QString &text)
    {
        for (const QChar c : text)
            type(c.toUpper().unicode(), {}, c);
    }
    void goTo(int kind)
    {
        for (KxVynView *view : window->findChildren<KxVynView *>()) {
            if (view->paneKind() == kind && view->isVisible())
                view->setFocus(Qt::ShortcutFocusReason);
        }
        heard.take();
    }
    std::string after(int key, Qt::KeyboardModifiers modifiers = {})
    {
        type(key, modifiers);
        return heard.take().toStdString();
    }
};

}

TEST_F(SpeechTest, shapesAndWhatIsWrittenInThem)
{
    goTo(SlideView);
    EXPECT_EQ("Title 1, Click to add title", after(Qt::Key_Tab));
    write("Wind");
    EXPECT_EQ("<Wind>", heard.take().toStdString());
    EXPECT_EQ("-d|<Win>", after(Qt::Key_Backspace));
    EXPECT_EQ("Title 1, Win", after(Qt::Key_Escape));
    EXPECT_EQ("Subtitle 2, Click to add subtitle", after(Qt::Key_Tab));
}

TEST_F(SpeechTest, slidesAndWhichAreSelected)
{
    goTo(ThumbnailsView);
    for (int i = 0; i < 3; ++i)
        type(Qt::Key_Return);
    EXPECT_EQ("Slide 3", after(Qt::Key_Up));
    EXPECT_EQ("Slide 3; 2 of 4 slides selected: 2, 3", after(Qt::Key_Up, Qt::ShiftModifier));
    EXPECT_EQ("Slide 4", after(Qt::Key_Down));
}
