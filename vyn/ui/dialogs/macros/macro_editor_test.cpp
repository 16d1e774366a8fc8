#include "vyn/ui/dialogs/macros/macro_editor.h"

#include "core/app/dialog/message_box.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/ui/dialogs/macros/name_completer.h"

#include <gtest/gtest.h>

#include <QAbstractItemView>
#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QPlainTextEdit>

TEST(MacroEditor, bringsBackWhatACrashTook)
{
    TestProgram program;
    MacroSource source = KMacroStore::usualFile();
    source.text = QStringLiteral("// mine\n");
    const auto lost = std::make_unique<KxMacroEditor>(nullptr, source, QString());
    lost->text()->insertPlainText(QStringLiteral("// new\n"));
    const auto shown = [&source] { return KxMacroEditor(nullptr, source, QString()).text()->toPlainText(); };
    QElapsedTimer time;
    for (time.start(); shown() == source.text && time.elapsed() < 10000;)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
    EXPECT_EQ(QStringLiteral("// new\n// mine\n"), shown());
    KxMacroEditor::openUnsaved(nullptr); // as the next start does
    KxMacroEditor *found = nullptr;
    for (QWidget *widget : QApplication::topLevelWidgets())
        found = widget == lost.get() || !qobject_cast<KxMacroEditor *>(widget) ? found : static_cast<KxMacroEditor *>(widget);
    ASSERT_TRUE(found);
    EXPECT_EQ(QStringLiteral("// new\n// mine\n"), found->text()->toPlainText());
    delete found;
    prepareTestAnswers({ AnswerNo });
    lost->close();
    EXPECT_EQ(source.text, shown()) << "given up";
}

TEST(MacroEditor, offersTheNamesThatGoOn)
{
    QPlainTextEdit text;
    KxNameCompleter completer(&text, { QStringLiteral("ActivePresentation"), QStringLiteral("alert") }, { QStringLiteral("Slides"), QStringLiteral("SlideIndex") });
    text.show();
    text.setFocus();
    QApplication::setActiveWindow(&text);
    const struct {
        const char *typed, *became;
    } cases[] = {
        { "act", "ActivePresentation" },
        { "deck.sli", "deck.Slides" },
        { "x = \"act", "x = \"act\t" },
        { "// act", "// act\t" },
        { "f('a', act", "f('a', ActivePresentation" },
    };
    for (const auto &c : cases) {
        text.clear();
        for (const char *letter = c.typed; *letter; ++letter)
            text.insertPlainText(QString(QLatin1Char(*letter)));
        QWidget *reader = completer.popup()->isVisible() ? static_cast<QWidget *>(completer.popup()) : &text;
        QKeyEvent tab(QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier, QStringLiteral("\t"));
        QApplication::sendEvent(reader, &tab);
        EXPECT_EQ(QLatin1String(c.became), text.toPlainText()) << c.typed;
        EXPECT_FALSE(completer.popup()->isVisible()) << c.typed;
    }
}
