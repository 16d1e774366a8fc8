/*
 * Tests the print page and the print dialog on a real presentation of ten slides, from the parsing
 * of slide ranges to the page count of a finished PDF. The controls are found by object name and
 * worked as people would, and the print options, the messages or the files are then compared with
 * what was chosen. The list of printers comes from a source that a test sets itself, and which
 * answers on another thread, so several tests run the event loop until that thread has ended.
 */
#include "core/api/adv_api.h"
#include "core/api/enums.h"
#include "core/app/dialog/message_box.h"
#include "core/base/notify_records.h"
#include "core/runtime/downloads.h"
#include "core/runtime/server_for_tests.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/print_options_info.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/presentation/output/copy_job.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/application/presentation/output/print_range_text.h"
#include "vyn/application/presentation/output/print_solutions.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/ui/dialogs/print/print_panel.h"
#include "vyn/ui/dialogs/print/print_preview.h"
#include "vyn/ui/dialogs/print/print_settings.h"
#include "vyn/ui/dialogs/print/slide_picker.h"

#include <QCheckBox>
#include <QComboBox>
#include <QElapsedTimer>
#include <QFile>
#include <QJsonDocument>
#include <QLineEdit>
#include <QPointer>
#include <QProcess>
#include <QPushButton>
#include <QLoggingCategory>
#include <QRadioButton>
#include <QSemaphore>
#include <QSpinBox>

#include <gtest/gtest.h>

namespace {

struct PrintPanelTest : testing::Test {
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    zbase::tv_stdptr<IPrintOption> options;

    // The source belongs to a single shared object and may refer to locals of a test, so it must
    // not stay set after the test.
    ~PrintPanelTest() override { KThreadingPrint::getInstance()->setSource(nullptr); }
    PrintPanelTest()
    {
        // Copies the first slide to places 1 to 9. The tests count on the ten slides this gives.
        for (int i = 1; i < 10; ++i)
            duplicateSlide(presentation->coreDocument()->slides()->item(0), i, zbase::tv_stdptr<ISlide>().put());
    }
};

}

// A range without an end runs to the last slide, so "7-" means 7 to 10. One comma at the end is
// forgiven, two are not, and a range that goes down keeps its direction. The wide comma and hyphen
// of Chinese input count like the plain ones. A number that doesn't fit an int is refused like one
// beyond the last slide.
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
    // Typed numbers are those shown on the slides: ten slides that begin at 5 are numbered 5 to
    // 14, so 4 is refused now.
    presentation->coreDocument()->pageSetup()->setFirstSlideNumber(5);
    EXPECT_FALSE(KPrintRangeParser(presentation, QStringLiteral("4")).parseAndApply(false));
    EXPECT_TRUE(KPrintRangeParser(presentation, QStringLiteral("5-14")).parseAndApply(false));
}

// To choose slides ended the program, or went on for ever.
TEST_F(PrintPanelTest, numbersOfSlidesGoUpWhereverAFileBegins)
{
    // From INT_MAX - 9 the tenth slide would be INT_MAX itself, and a loop up to and including
    // that number can't end. From INT_MAX the second number would overflow already.
    for (const int begin : { INT_MAX, INT_MAX - 9, INT_MIN }) {
        presentation->coreDocument()->pageSetup()->setFirstSlideNumber(begin);
        const auto [first, last] = slideNumbers(presentation);
        ASSERT_TRUE(first < last && last < INT_MAX) << begin;
        // Ten slides lie nine numbers apart, so none is lost when the beginning is moved.
        EXPECT_EQ(9, last - first);
    }
}

TEST_F(PrintPanelTest, ticksSlidesOfAText)
{
    // 8-5 covers 5 to 8, and the 6 that follows is in it already: the result is sorted and holds a
    // slide once. The way back joins neighbours, so 5, 6, 7, 8 become 5-8 while 2 and 10 stand
    // alone.
    EXPECT_EQ(tickedSlides(presentation, QStringLiteral("8-5,2,6")), QVector<int>({ 2, 5, 6, 7, 8 }));
    EXPECT_EQ(textOfNumbers({ 2, 5, 6, 7, 8, 10 }), QStringLiteral("2,5-8,10"));
}

namespace {

/// The controls that the page of the file menu and the print dialog share.
struct Controls {
    QWidget *of;
    // Gives null for a name that isn't there, and the helpers below use the result unchecked, so
    // the names must match those in the panel.
    template <class W> W *find(const char *name) const { return of->findChild<W *>(QLatin1String(name)); }
    void choose(const char *name, int place) const
    {
        auto *box = find<QComboBox>(name);
        box->setCurrentIndex(place);
        // setCurrentIndex() doesn't emit activated, which Qt keeps for choices people make, so it
        // is sent by hand.
        Q_EMIT box->activated(place);
    }
    void type(const char *text) const
    {
        find<QLineEdit>("m_slidesLine")->setText(QLatin1String(text));
        // As with the boxes, setText() alone emits no textEdited.
        Q_EMIT find<QLineEdit>("m_slidesLine")->textEdited(QLatin1String(text));
    }
};
// Places in m_printWhatCombo, as choose() takes them; the order must match that of the box.
enum { Slides, Handouts, Notes, Outline };

// Takes what follows "Pages:" in the output of pdfinfo, up to the end of that line: from "Pages:
// 4" it returns "4". If the tool or the file is missing the result is empty, and the comparison in
// the test fails.
QString pagesOf(const QString &path)
{
    QProcess reader;
    reader.start(QStringLiteral("pdfinfo"), { path });
    reader.waitForFinished();
    return QString::fromUtf8(reader.readAllStandardOutput()).section(QStringLiteral("Pages:"), 1).trimmed().section(QLatin1Char('\n'), 0, 0);
}

}

TEST_F(PrintPanelTest, printsIntoAFile)
{
    if (!QFile::exists(QCoreApplication::applicationDirPath() + QLatin1String("/vyn")))
        GTEST_SKIP() << "the program itself isn't built";
    // An answer without printers, so that the job goes into a file.
    KThreadingPrint::getInstance()->setSource([] { return KThreadingPrint::Answer(); });
    KxPrintPanel panel(presentation, nullptr);
    const Controls controls { &panel };
    controls.choose("m_printWhatCombo", Handouts);
    EXPECT_EQ(controls.find<QComboBox>("m_slidesPerPageCombo")->currentText(), QStringLiteral("6"));
    EXPECT_TRUE(controls.find<QCheckBox>("m_frameSlidesChk")->isChecked());
    controls.find<QSpinBox>("m_numOfCopiesSpin")->setValue(2);
    // Gives up after 60 seconds without failing by itself; the checks that follow show what didn't
    // happen.
    const auto runUntil = [](const std::function<bool()> &isThere) {
        constexpr int Patience = 60000;
        QElapsedTimer time;
        for (time.start(); !isThere() && time.elapsed() < Patience;)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
    };
    const auto print = [&] {
        // QPointer turns null when the job is deleted, so a new job at the same address isn't
        // taken for the former one.
        const QPointer<CopyJob> former = CopyJob::all().value(0);
        controls.find<QPushButton>("print")->click();
        // Print may be refused and start no job. The list is then empty or still ends with the
        // former job, and waiting would only use up the whole minute.
        bool hasEnded = CopyJob::all().isEmpty() || CopyJob::all().last() == former;
        if (!hasEnded)
            QObject::connect(CopyJob::all().last(), &CopyJob::finished, [&] { hasEnded = true; });
        runUntil([&] { return hasEnded; });
    };
    program.shell.chosen = program.file("handouts.pdf");
    // The message handler is a plain function pointer, so its lambda can't capture anything and
    // the log has to be static. It is cleared because it would outlast a repeated run of the test.
    static QString s_log;
    s_log.clear();
    const auto usual = qInstallMessageHandler([](QtMsgType, const QMessageLogContext &, const QString &line) { s_log += line + QLatin1Char('\n'); });
    // Debug messages are let through for this one job, because its fields are read from the log
    // below.
    QLoggingCategory::setFilterRules(QStringLiteral("*.debug=true"));
    print();
    QLoggingCategory::setFilterRules(QString());
    qInstallMessageHandler(usual);
    // Ten slides at six to a sheet fill two sheets, and two copies make four pages.
    EXPECT_EQ(pagesOf(program.shell.chosen), QStringLiteral("4")) << "two copies of two sheets";
    for (const char *field : { " copy=2 ", " printcontent=handout_6_level ", " print_to_file=1 ", " drawline=1 " })
        EXPECT_TRUE(s_log.contains(QLatin1String(field))) << field << qPrintable(s_log);

    // There is no slide 77, so people get a message and no job starts.
    controls.type("77");
    EXPECT_TRUE(controls.find<QRadioButton>("m_slidesRadio")->isChecked()) << "typing chooses it";
    print();
    EXPECT_EQ(program.shell.told, QStringList { QStringLiteral("Input is invalid.") });
    controls.type("2");
    ServerForTests codes;
    codes.answers = { { "POST /", { 200, "{\"statusValue\":0,\"wmcode\":\"A-17\"}" } } };
    // Sends requests for print codes to the local server for this one job; the empty address
    // afterwards takes it out of use again.
    KDomainMgr::getInstance()->setDomainUrl("printCodes", codes.url().toString());
    print();
    KDomainMgr::getInstance()->setDomainUrl("printCodes", {});
    EXPECT_EQ(QJsonDocument::fromJson(codes.bodies["POST /"])["operation"].toString(), "Print");
    // Slide 2 alone needs one sheet, and the two copies chosen above still hold.
    EXPECT_EQ(pagesOf(program.shell.chosen), QStringLiteral("2"));
    controls.type("");
    EXPECT_TRUE(controls.find<QRadioButton>("m_allRadio")->isChecked());

    program.shell.told.clear();
    program.shell.chosen = QStringLiteral("/nowhere/handouts.pdf");
    print();
    // The message can come later than the end of the job, so it is waited for separately.
    runUntil([&] { return !program.shell.told.isEmpty(); });
    EXPECT_TRUE(program.shell.told.value(0).contains(QStringLiteral("its folder is gone")));
}

TEST_F(PrintPanelTest, waitsForASlowPrintSystem)
{
    QSemaphore answers;
    KThreadingPrint::getInstance()->setSource([&] {
        // Holds the print system's thread until the test lets it go, so the panel is certainly
        // built before any printer is known.
        answers.acquire();
        return KThreadingPrint::Answer { { QStringLiteral("office") } };
    });
    presentation->coreDocument()->getPrintOptions(options.put());
    options->setActivePrinter(u"office");
    KxPrintPanel panel(presentation, nullptr);
    // An expectation that goes on after failing: leaving the test here would skip the release
    // below and keep the thread waiting.
    EXPECT_FALSE(panel.findChild<QPushButton *>(QStringLiteral("print"))->isEnabled());
    answers.release();
    while (KThreadingPrint::getInstance()->isThreadRunning())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    EXPECT_EQ(panel.findChild<QComboBox *>(QStringLiteral("printer"))->itemText(0), QStringLiteral("office"));
    EXPECT_TRUE(panel.findChild<QPushButton *>(QStringLiteral("print"))->isEnabled());
}

TEST_F(PrintPanelTest, leavesTheDocumentAloneUntilPeopleChoose)
{
    KPrintHelper helper(presentation);
    helper.SetPaperSize({ 16838, 11906 });
    // Setting the paper size is a change too, so the saved mark is set after it. Building the
    // panel must then leave both alone.
    presentation->setSaved(true);
    const QSizeF paper = helper.GetPaperSize();
    KxPrintPanel panel(presentation, nullptr);
    EXPECT_EQ(helper.GetPaperSize(), paper);
    oldapi::ZavTriState saved = oldapi::ZavTriState(0);
    forScripts(presentation)->get_Saved(&saved);
    EXPECT_TRUE(saved);
}

// Blank presentations make way for files that people open.
TEST_F(PrintPanelTest, survivesItsPresentation)
{
    KxPrintPanel panel(presentation, nullptr);
    panel.show();
    // Closes the presentation under a visible panel. The new size and the events after it make the
    // panel work once more without its pages, which it has to survive, and the panel must end up
    // locked.
    presentation->Close(VARIANT_FALSE);
    panel.resize(panel.size() + QSize(50, 50));
    QCoreApplication::processEvents();
    EXPECT_FALSE(panel.isEnabled());
}

TEST_F(PrintPanelTest, whatWasOnlyLookedAtIsForgotten)
{
    presentation->coreDocument()->getPrintOptions(options.put());
    options->setFrameSlides(0);
    options->setKeepCurrent(false); // as of a file that has such settings
    options->setDocumentCopyMode(true);
    presentation->setSaved(true);
    KxPrintPanel panel(presentation, nullptr);
    const Controls controls { &panel };
    controls.choose("m_printWhatCombo", Notes);
    controls.type("9-10");
    // Slides 9 and 10 as notes make two pages, though the options themselves still say all slides.
    EXPECT_EQ(panel.findChild<KPrintPreview *>()->pageCount(), 2) << "people see what they would get";
    zbase::tv_stdptr<IPrintRanges> ranges;
    // The count starts at -1, so that the 0 expected below must really have come from getCount().
    int type = 0, range = 0, count = -1;
    options->getOutputType(&type);
    options->getRangeType(&range);
    options->getPrintRanges(ranges.put());
    ranges->getCount(&count);
    EXPECT_EQ(type, int(IPrintOption::PrintSlides));
    EXPECT_EQ(range, int(IPrintOption::PrintAll));
    EXPECT_EQ(count, 0);
    EXPECT_TRUE(presentation->isSaved());
}

TEST_F(PrintPanelTest, followsWhatProgramsChoose)
{
    presentation->coreDocument()->getPrintOptions(options.put());
    const auto range = [this] {
        int type = 0;
        options->getRangeType(&type);
        return type;
    };
    // No custom show has this name, so the panel falls back to all slides and writes that into the
    // options as well.
    options->setCustomShowName(u"gone");
    options->setRangeType(IPrintOption::PrintNamedShow);
    KxPrintPanel panel(presentation, nullptr);
    const Controls controls { &panel };
    EXPECT_TRUE(controls.find<QRadioButton>("m_allRadio")->isChecked());
    EXPECT_EQ(range(), int(IPrintOption::PrintAll));

    // Hides the member of the fixture: from here on, program is the options object that scripts
    // use.
    zbase::tv_stdptr<vynoldapi::PrintOptions> program;
    zbase::tv_stdptr<vynoldapi::PrintRanges> ranges;
    presentation->get_PrintOptions(program.put());
    program->get_Ranges(ranges.put());
    ranges->Add(2, 4, zbase::tv_stdptr<vynoldapi::PrintRange>().put());
    // Changed from outside while the panel is open; its controls have to follow without being
    // built again.
    program->put_RangeType(IPrintOption::PrintSlideRange);
    EXPECT_TRUE(controls.find<QRadioButton>("m_slidesRadio")->isChecked());
    EXPECT_EQ(controls.find<QLineEdit>("m_slidesLine")->text(), QStringLiteral("2-4"));
    EXPECT_EQ(range(), int(IPrintOption::PrintSlideRange));
}

TEST_F(PrintPanelTest, showsThePrinterAndTheContentOfASolution)
{
    KThreadingPrint::getInstance()->setSource([] { return KThreadingPrint::Answer { { "office" } }; });
    // Keeps the solutions in a folder of the test, so the first one found below is the one saved
    // here.
    program.application->settings()->setText(Setting::VynSetupPath, program.file("setup"));
    presentation->coreDocument()->getPrintOptions(options.put());
    zbase::tv_stdptr<vynoldapi::PrintOptions> program;
    presentation->get_PrintOptions(program.put());
    const auto more = program.query<IKPrintOptionsInfo>();
    options->setPrintColorType(3);
    options->setPrintHidden(1);
    more->SetPrintToFile(true);
    KxPageSetupManager settings(presentation);
    ASSERT_EQ(S_OK, settings.save(QStringLiteral("Grey file")));
    // Moves the options away from what was saved, so that the values expected later can only come
    // from the solution.
    options->setPrintColorType(1);
    options->setPrintHidden(0);
    more->SetPrintToFile(false);

    KxPrintPanel panel(presentation, nullptr);
    while (KThreadingPrint::getInstance()->isThreadRunning())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    // Gives the panel a state of its own, a printer instead of a file, which the solution then has
    // to replace.
    Controls { &panel }.choose("printer", 0);
    auto *shown = panel.findChild<KPrintSettings *>();
    EXPECT_EQ(shown->printer(), QStringLiteral("office"));
    QVector<KxUserConfigFailItem> failed;
    settings.loadFromFile(KxPageSetupManager::solutions().value(0).path, &failed);
    // Loaded here without the command, so the signal that has the panel read its options doesn't
    // come and the call is made by hand.
    shown->readOptions();
    int color = 0;
    options->getPrintColorType(&color);
    EXPECT_EQ(color, 3) << "what the panel showed before isn't written over it";
    EXPECT_EQ(shown->printer(), QString()) << "a file";
    // Writes the controls back: the choice of a file must survive the way from the options to the
    // panel and back.
    shown->applyAll();
    EXPECT_TRUE(more->GetPrintToFile());
}

namespace {

struct CopyCounter : zbase::KFakeUnknown<IKCoreNotify> {
    int OnCoreNotify(zavNotify *notify) override
    {
        constexpr int MayPrint = 0xC13;
        // Other notifications fail the cast or carry another code and pass untouched. The answer 2
        // allows two copies, as the test below shows.
        if (auto *question = dynamic_cast<zavAdvApiEventNotify *>(notify); question && question->code == MayPrint)
            question->value = 2;
        return 1;
    }
};

}

// Where only a number of copies is allowed, a file would get round the limit, as it can be printed
// at will. So the panel doesn't offer one, and without any printer there is nothing left to print
// to.
TEST_F(PrintPanelTest, fewCopiesAreNoFile)
{
    KThreadingPrint::getInstance()->setSource([] { return KThreadingPrint::Answer(); });
    zbase::tv_stdptr<IKCoreObject> root;
    zbase::tv_stdptr<IUnknown> found;
    forScripts(program.application)->get_AdvApiRoot(root.put());
    root.query<oldapi::AdvApiRoot>()->GetObject(3, static_cast<IKCoreObject *>(presentation), found.put());
    const auto rights = zbase::queryInterface<oldapi::AdvRight>(found.get());
    CopyCounter counter;
    rights->RegisterCoreNotify(1, &counter);
    {
        KxPrintPanel panel(presentation, nullptr);
        while (KThreadingPrint::getInstance()->isThreadRunning())
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        EXPECT_EQ(panel.findChild<QComboBox *>(QStringLiteral("printer"))->findText(QStringLiteral("Save as PDF")), -1);
        EXPECT_FALSE(panel.findChild<QPushButton *>(QStringLiteral("print"))->isEnabled());
        panel.findChild<QSpinBox *>(QStringLiteral("m_numOfCopiesSpin"))->setValue(5);
        // The 5 is cut down to the two copies that are allowed.
        EXPECT_EQ(panel.findChild<QSpinBox *>(QStringLiteral("m_numOfCopiesSpin"))->value(), 2);
        EXPECT_FALSE(panel.findChild<QCheckBox *>(QStringLiteral("m_collateChk"))->isEnabled());
    }
    const zbase::tv_bstr file(program.file("copies.pdf"));
    // The same rule holds for scripts, which don't pass through the panel.
    EXPECT_EQ(E_ACCESSDENIED, presentation->PrintOut(-1, -1, file.get(), 1, oldapi::zavTrue, oldapi::zavFalse, oldapi::zavFalse, 0, 0, 1, nullptr, 0, nullptr));
    // The counter lives on the stack, so it has to be taken off the list before the test ends.
    rights->UnRegisterCoreNotify(1, &counter);
}

TEST_F(PrintPanelTest, outlivesThePresentation)
{
    KThreadingPrint::getInstance()->setSource([] { return KThreadingPrint::Answer(); });
    const auto dialog = zbase::adoptPtr(new KxVynPrintDlg);
    ASSERT_EQ(S_OK, dialog->initialize(static_cast<IKPresentationInfo *>(presentation), nullptr, nullptr, nullptr));
    // Ends the dialog but keeps the object, which is still there when the presentation closes and
    // the printers are asked for again. Nothing is compared afterwards: the test passes if the
    // late answer does no harm.
    dialog->done(0);
    presentation->Close(VARIANT_FALSE);
    KThreadingPrint::getInstance()->start();
    while (KThreadingPrint::getInstance()->isThreadRunning())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

TEST_F(PrintPanelTest, dialogWritesNothingWhenItIsClosed)
{
    const auto dialog = zbase::adoptPtr(new KxVynPrintDlg);
    ASSERT_EQ(S_OK, dialog->initialize(static_cast<IKPresentationInfo *>(presentation), nullptr, nullptr, nullptr));
    presentation->coreDocument()->getPrintOptions(options.put());
    const Controls controls { dialog.get() };
    controls.choose("m_printWhatCombo", Notes);
    int type = 0;
    options->getOutputType(&type);
    EXPECT_EQ(type, int(IPrintOption::PrintSlides));
    // The preview is the first step that writes: the same choice was held back until here and now
    // reaches the options.
    controls.find<QPushButton>("m_previewBtn")->click();
    options->getOutputType(&type);
    EXPECT_EQ(type, int(IPrintOption::PrintNotes));
    EXPECT_EQ(dialog->result(), int(PrintDialogPreview));
}

TEST_F(PrintPanelTest, keptSettingsForSlidesLeaveTheNotes)
{
    program.application->settings()->setText(Setting::VynSetupPath, program.file("setup"));
    IPageSetup *page = presentation->coreDocument()->pageSetup();
    KxPageSetupManager settings(presentation);
    ASSERT_EQ(S_OK, settings.save(QStringLiteral("Slides")));
    // Changed after saving, so loading or resetting would show here if either touched the notes.
    // The saved options are those of slides, and the page setup of the notes is no part of them.
    page->setNotesOrientation(IPageSetup::Landscape);
    const QString path = KxPageSetupManager::solutions().value(0).path;
    QVector<KxUserConfigFailItem> failed;
    EXPECT_EQ(S_OK, settings.loadFromFile(path, &failed));
    settings.resetToDefaults();
    int orientation = 0;
    page->getNotesOrientation(&orientation);
    EXPECT_EQ(orientation, int(IPageSetup::Landscape));
}

TEST_F(PrintPanelTest, keptSettingsComeBack)
{
    presentation->coreDocument()->getPrintOptions(options.put());
    program.application->settings()->setText(Setting::VynSetupPath, program.file("setup"));
    KxPageSetupManager settings(presentation);
    options->setOutputType(IPrintOption::PrintHandouts6);
    options->setStoredValue(IPrintOption::HandoutOrder, IPrintOption::ColumnsFirst);
    options->setStoredValue(IPrintOption::Copies, 3);
    options->setRangeType(IPrintOption::PrintCurrent);
    ASSERT_EQ(S_OK, settings.save(QStringLiteral("Handouts for class")));
    const QString path = KxPageSetupManager::solutions().value(0).path;
    EXPECT_TRUE(settings.matches(path));
    // Back to one copy, so that the 3 expected at the end must come from the file.
    settings.resetToDefaults();
    EXPECT_FALSE(settings.matches(path));
    EXPECT_EQ(options->getStoredValue(IPrintOption::Copies), 1);

    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    QJsonObject changed = QJsonDocument::fromJson(file.readAll()).object();
    // Spoils the file in three ways: a color that isn't accepted, a key nobody knows, and a text
    // for the duplex setting. Loading still returns S_OK, lists these three and takes over the
    // rest.
    changed[QStringLiteral("colorType")] = 7;
    changed[QStringLiteral("staples")] = 2;
    changed[QStringLiteral("currentDuplex")] = QStringLiteral("2");
    // Empties the file and brings the position back from the end to the start, so the new text
    // replaces the old one.
    file.resize(0);
    file.write(QJsonDocument(changed).toJson());
    file.close();
    QVector<KxUserConfigFailItem> failed;
    EXPECT_EQ(S_OK, settings.loadFromFile(path, &failed));
    QStringList keys;
    for (const KxUserConfigFailItem &item : failed)
        keys += item.key;
    // The keys are expected in alphabetical order, not in the order in which they were changed
    // above.
    EXPECT_EQ(keys, QStringList({ QStringLiteral("colorType"), QStringLiteral("currentDuplex"), QStringLiteral("staples") }));
    int type = 0, range = 0;
    options->getOutputType(&type);
    options->getRangeType(&range);
    EXPECT_EQ(type, int(IPrintOption::PrintHandouts6));
    EXPECT_EQ(range, int(IPrintOption::PrintCurrent));
    EXPECT_EQ(options->getStoredValue(IPrintOption::HandoutOrder), int(IPrintOption::ColumnsFirst));
    EXPECT_EQ(options->getStoredValue(IPrintOption::Copies), 3);
}
