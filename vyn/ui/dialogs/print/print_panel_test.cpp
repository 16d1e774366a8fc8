#include "core/app/dialog/message_box.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/presentation/output/print_range_text.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/ui/dialogs/print/print_panel.h"
#include "vyn/ui/dialogs/print/slide_picker.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QProcess>
#include <QPushButton>
#include <QSpinBox>

#include <gtest/gtest.h>

namespace {

struct PrintPanelTest : testing::Test {
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();

    PrintPanelTest()
    {
        for (int i = 1; i < 10; ++i)
            duplicateSlide(presentation->coreDocument()->slides()->item(0), i, zbase::tv_stdptr<ISlide>().put());
    }
};

}

TEST_F(PrintPanelTest, readsWhatPeopleType)
{
    using Ranges = std::vector<std::pair<int, int>>;
    const struct {
        const char *text;
        Ranges ranges; ///< none: it is refused
    } cases[] = {
        { "3", { { 3, 3 } } },
        { "1, 3 ,5-8", { { 1, 1 }, { 3, 3 }, { 5, 8 } } },
        { "1，3－5", { { 1, 1 }, { 3, 5 } } },
        { "8-5,2", { { 8, 5 }, { 2, 2 } } },
        { "2,4,", { { 2, 2 }, { 4, 4 } } },
        { "7-", { { 7, 10 } } },
        { "", {} }, { "2,,4", {} }, { "2,4,,", {} }, { ",2", {} }, { "-2", {} }, { "5--7", {} }, { "5-6-7", {} },
        { "0", {} }, { "11", {} }, { "3-11", {} }, { "a", {} }, { "99999999999", {} },
    };
    for (const auto &c : cases) {
        KPrintRangeParser parser(presentation, QString::fromUtf8(c.text));
        EXPECT_EQ(parser.parseAndApply(false) ? parser.ranges() : Ranges(), c.ranges) << c.text;
    }
    presentation->coreDocument()->pageSetup()->setFirstSlideNumber(5);
    EXPECT_FALSE(KPrintRangeParser(presentation, QStringLiteral("4")).parseAndApply(false));
    EXPECT_TRUE(KPrintRangeParser(presentation, QStringLiteral("5-14")).parseAndApply(false));
}

TEST_F(PrintPanelTest, ticksSlidesOfAText)
{
    EXPECT_EQ(tickedSlides(presentation, QStringLiteral("8-5,2,6")), QVector<int>({ 2, 5, 6, 7, 8 }));
    EXPECT_EQ(textOfNumbers({ 2, 5, 6, 7, 8, 10 }), QStringLiteral("2,5-8,10"));
}

TEST_F(PrintPanelTest, printsIntoAFile)
{
    KxPrintPanel panel(presentation, nullptr);
    const auto choose = [&](const char *name, int value) {
        auto *box = panel.findChild<QComboBox *>(QLatin1String(name));
        box->setCurrentIndex(box->findData(value));
        Q_EMIT box->activated(box->currentIndex());
    };
    auto *printer = panel.findChild<QComboBox *>(QStringLiteral("printer"));
    printer->setCurrentIndex(printer->count() - 1);
    choose("what", IPrintOption::PrintHandouts6);
    panel.findChild<QSpinBox *>(QStringLiteral("copies"))->setValue(2);
    auto *print = panel.findChild<QPushButton *>(QStringLiteral("print"));
    program.shell.chosen = program.file("handouts.pdf");
    print->click();
    const auto pages = [&] {
        QProcess reader;
        reader.start(QStringLiteral("pdfinfo"), { program.shell.chosen });
        reader.waitForFinished();
        return QString::fromUtf8(reader.readAllStandardOutput()).section(QStringLiteral("Pages:"), 1).trimmed().section(QLatin1Char('\n'), 0, 0);
    };
    EXPECT_EQ(pages(), QStringLiteral("4")) << "two copies of two sheets";

    // No such slides: nothing to press.
    choose("range", IPrintOption::PrintSlideRange);
    auto *numbers = panel.findChild<QLineEdit *>(QStringLiteral("numbers"));
    numbers->setText(QStringLiteral("77"));
    Q_EMIT numbers->textEdited(numbers->text());
    EXPECT_FALSE(print->isEnabled());
    numbers->setText(QStringLiteral("2"));
    Q_EMIT numbers->textEdited(numbers->text());
    print->click();
    EXPECT_EQ(pages(), QStringLiteral("2"));

    program.shell.chosen = QStringLiteral("/nowhere/handouts.pdf");
    print->click();
    EXPECT_TRUE(program.shell.told.value(0).contains(QStringLiteral("you may not write there")));
}
