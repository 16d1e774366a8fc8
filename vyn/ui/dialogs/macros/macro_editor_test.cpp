#include "vyn/ui/dialogs/macros/macro_editor.h"

#include "core/app/dialog/message_box.h"
#include "vyn/application/application_for_tests.h"

#include <gtest/gtest.h>

#include <QElapsedTimer>
#include <QPlainTextEdit>

TEST(MacroEditor, bringsBackWhatACrashTook)
{
    TestProgram program;
    MacroSource source;
    source.name = QStringLiteral("Tools.js");
    source.path = program.file("Tools.js");
    source.text = QStringLiteral("// mine\n");
    const auto lost = std::make_unique<KxMacroEditor>(nullptr, source, QString());
    lost->text()->insertPlainText(QStringLiteral("// new\n"));
    const auto shown = [&source] { return KxMacroEditor(nullptr, source, QString()).text()->toPlainText(); };
    QElapsedTimer time;
    for (time.start(); shown() == source.text && time.elapsed() < 10000;)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
    EXPECT_EQ(QStringLiteral("// new\n// mine\n"), shown());
    prepareTestAnswers({ AnswerNo });
    lost->close();
    EXPECT_EQ(source.text, shown()) << "given up";
}
