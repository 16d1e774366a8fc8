/*
 * Drives the PDF, OFD and picture export dialogs the way people do: widgets are found by object
 * name and filled, OK is pressed, and the message shown or the file written is checked. The
 * fixture makes a deck of five slides; open() ties a dialog to it, and confirm() presses OK and
 * catches what a message box says. What was written is read back with the external programs
 * pdfinfo and pdftotext, which have to be installed where these tests run. Two tests pass the
 * dialog by and call exportPdf() directly, as they are about the text in the document.
 */
#include "core/app/dialog/message_box.h"
#include "core/base/variant.h"
#include "core/runtime/downloads.h"
#include "core/runtime/server_for_tests.h"
#include "vyn/api/interfaces/shape_faces.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/services/document_rights.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/ui/dialogs/export/export_pdf_dialog.h"
#include "vyn/ui/dialogs/export/pictures_dialog.h"
#include "vyn/ui/dialogs/print/print_settings.h"

#include <QCheckBox>
#include <QDir>
#include <QFileInfo>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLineEdit>
#include <QMessageBox>
#include <QProcess>
#include <QRadioButton>
#include <QRegularExpression>

#include <gtest/gtest.h>

namespace {

// The order of the members matters: presentation and path are both made from program, so program
// has to be declared first.
struct PdfDialogTest : testing::Test {
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    const QString path = program.file("deck.pdf");

    PdfDialogTest()
    {
        // Four copies join the first slide, which makes five. The cases below count on that: slide
        // 6 is out of range, and all slides together give five pages.
        for (int i = 1; i < 5; ++i)
            duplicateSlide(presentation->coreDocument()->slides()->item(0), i, zbase::tv_stdptr<ISlide>().put());
    }
    template <class W = QLineEdit> static W *find(QDialog &dialog, const char *name)
    {
        // The name has to match the widget's object name and W its class, otherwise findChild
        // gives null, which the callers dereference at once.
        return dialog.findChild<W *>(QLatin1String(name));
    }
    /// Presses OK; answers what the user is told, empty when the export ran.
    static QString confirm(KxExportPDFDlg &dialog)
    {
        QString told;
        // Only message boxes are read and closed. When another dialog comes up, told stays as it
        // is, which is how a run without complaint ends in an empty string.
        prepareTestAnswers({ QVariant::fromValue(KDialogScript([&](QDialog *shown) {
            if (auto *box = qobject_cast<QMessageBox *>(shown)) {
                told = box->text();
                box->accept();
            }
        })) });
        dialog.accept();
        // The script refers to told, a local variable, so it must not stay prepared once this
        // function has returned.
        prepareTestAnswers({});
        return told;
    }
    QString info(const QStringList &options = {}) const
    {
        // pdfinfo pads its columns with blanks; simplified() makes each run of them a single one,
        // so that tests can look for "Pages: 3 ". The blank after the number keeps 3 from matching
        // 30.
        QProcess reader;
        reader.start(QStringLiteral("pdfinfo"), options + QStringList(path));
        reader.waitForFinished();
        return QString::fromUtf8(reader.readAllStandardOutput()).simplified();
    }
    void open(KxExportPDFDlg &dialog)
    {
        // ASSERT_EQ needs a function without a result, and on failure it leaves only open(), not
        // the test that called it.
        ASSERT_EQ(dialog.initialize(static_cast<IKPresentationInfo *>(presentation), nullptr, nullptr, nullptr), S_OK);
        find(dialog, "browserLineEdit")->setText(path);
        find<QCheckBox>(dialog, "cbCloseDialogWhenExport")->setChecked(true);
    }
};

}

TEST_F(PdfDialogTest, refusesWhatCannotBe)
{
    // Each row breaks one rule and names the message it must bring. The first four are ranges:
    // zero, an open end, a doubled dash and a slide beyond the fifth.
    const struct {
        const char *slides, *rights, *again, *open, *where, *message;
    } cases[] = {
        { "0", "", "", "", "", "Invalid input." },
        { "3-", "", "", "", "", "Invalid input." },
        { "2--4", "", "", "", "", "Invalid input." },
        { "6", "", "", "", "", "Invalid input." },
        { "1", "", "", "x", "", "Please input the password of permission settings!" },
        { "1", "a", "b", "", "", "Confirmation password does not match." },
        { "1", "a", "a", "a", "", "Permission password and document open password must be different." },
        { "1", "", "", "", "/nowhere/deck", "The directory you specified does not exist." },
    };
    for (const auto &c : cases) {
        // A new dialog for each row keeps what was typed for one refusal out of the next.
        KxExportPDFDlg dialog;
        open(dialog);
        find<QRadioButton>(dialog, "slideRadioButton")->setChecked(true);
        find(dialog, "slideLineEdit")->setText(QLatin1String(c.slides));
        // One of the two passwords is enough to tick the box. So the row with only x as open
        // password gets as far as the demand for a permission password.
        find<QCheckBox>(dialog, "permissionOptionsCheckBox")->setChecked(*c.rights || *c.open);
        find(dialog, "permissionsPassword")->setText(QLatin1String(c.rights));
        find(dialog, "makeSurePermissionsPassword")->setText(QLatin1String(c.again));
        find(dialog, "filePassword")->setText(QLatin1String(c.open));
        // The open password is repeated faithfully, so a complaint about the confirmation can only
        // come from the permission passwords, as with a and b.
        find(dialog, "makeSureFilePassword")->setText(QLatin1String(c.open));
        if (*c.where)
            find(dialog, "browserLineEdit")->setText(QLatin1String(c.where));
        EXPECT_EQ(confirm(dialog), QLatin1String(c.message));
        // Rejected is also what a QDialog starts with; finding it here means that accept() did not
        // close the dialog as done.
        EXPECT_EQ(dialog.result(), QDialog::Rejected);
    }
    EXPECT_FALSE(QFile::exists(path));
}

TEST_F(PdfDialogTest, anOfdKeepsWhatItsDialogDoesNotShow)
{
    // The print options belong to the presentation, and an export dialog writes its choices there.
    // A dialog without controls for hidden slides and handouts must leave both settings as it
    // found them.
    zbase::tv_stdptr<IPrintOption> options;
    presentation->coreDocument()->getPrintOptions(options.put());
    options->setPrintHidden(1);
    options->setOutputType(IPrintOption::PrintHandouts6);
    KxExportOFDDlg dialog;
    open(dialog);
    EXPECT_EQ(confirm(dialog), QString());
    // Both start at zero, so a getter that wrote nothing would fail the checks below.
    int hidden = 0, type = 0;
    options->getPrintHidden(&hidden);
    options->getOutputType(&type);
    EXPECT_TRUE(hidden);
    EXPECT_EQ(type, int(IPrintOption::PrintHandouts6));
}

TEST_F(PdfDialogTest, nobodyPressesOKForAnotherProgram)
{
    // Declared before the dialog because the dialog is given its address, and locals are destroyed
    // in reverse order.
    QVariantMap wishes { { "bIsToOfd", true } };
    KxExportOFDDlg dialog;
    ASSERT_EQ(dialog.initialize(static_cast<IKPresentationInfo *>(presentation), nullptr, nullptr, &wishes), S_OK);
    find(dialog, "browserLineEdit")->setText(program.file("deck.ofd"));
    prepareTestAnswers({ QVariant::fromValue(KDialogScript([](QDialog *) { })) }); // the progress
    // No answer is prepared for the dialog itself, so exec() comes back as accepted only if the
    // dialog goes ahead on the strength of its user data.
    EXPECT_EQ(dialog.exec(), QDialog::Accepted);
    prepareTestAnswers({});
    EXPECT_TRUE(QFile::exists(program.file("deck.ofd")));
}

TEST_F(PdfDialogTest, aLongOutlineGoesOnOnTheNextPage)
{
    zbase::tv_stdptr<IPrintOption> options;
    presentation->coreDocument()->getPrintOptions(options.put());
    options->setOutputType(IPrintOption::PrintOutline);
    QStringList lines;
    // Numbered words, line0 to line119, so that each can be looked for by itself in the text of
    // the document.
    for (int i = 0; i < 120; ++i)
        lines += QStringLiteral("line%1").arg(i);
    zbase::tv_stdptr<vynoldapi::Shape> body;
    const auto shapes = shapesOf(presentation, 2);
    shapes->Item(KVariant(int32_t(2)), body.put());
    ASSERT_EQ(S_OK, body.query<IZavShapeEx>()->SetText(wstr(lines.join(QLatin1Char('\r')))));
    PdfRequest request;
    request.path = path;
    ASSERT_EQ(S_OK, exportPdf(presentation, request));
    QProcess reader;
    reader.start(QStringLiteral("pdftotext"), { path, QStringLiteral("-") });
    reader.waitForFinished();
    const QString text = QString::fromUtf8(reader.readAllStandardOutput());
    // Splitting at white space compares whole words, so line1 is not found in line10. A count of
    // exactly one shows that no line was lost at the end of a page and none was repeated at the
    // top of the next.
    for (const QString &line : lines)
        EXPECT_EQ(text.split(QRegularExpression(QStringLiteral("\\s+"))).count(line), 1) << qPrintable(line);
}

TEST_F(PdfDialogTest, linesOfVerticalTextsStayWhole)
{
    constexpr int Vertical = 4;
    zbase::tv_stdptr<vynoldapi::Shape> box;
    const auto shapes = shapesOf(presentation);
    // The box is 60 wide and 400 high, so a vertical line has the long side to run along.
    ASSERT_EQ(S_OK, shapes->AddTextbox(oldapi::ZavTextOrientation(Vertical), 10, 10, 60, 400, box.put()));
    // Ideographs, digits, the long vowel mark, full-width brackets and Latin letters are set
    // differently in vertical text. The reader has to get them back as one unbroken string in the
    // order in which they were typed.
    const QString line = QString::fromUtf8("第25页，ラーメン（Chapter 3）");
    ASSERT_EQ(S_OK, box.query<IZavShapeEx>()->SetText(wstr(line)));
    PdfRequest request;
    request.path = path;
    ASSERT_EQ(S_OK, exportPdf(presentation, request));
    QProcess reader;
    reader.start(QStringLiteral("pdftotext"), { path, QStringLiteral("-") });
    reader.waitForFinished();
    EXPECT_TRUE(QString::fromUtf8(reader.readAllStandardOutput()).contains(line));
}

TEST_F(PdfDialogTest, writesWhatWasChosenAndProposesItAgain)
{
    {
        KxExportPDFDlg dialog;
        open(dialog);
        find<QRadioButton>(dialog, "slideRadioButton")->setChecked(true);
        // A list with a range that runs backwards: slide 2, then 5 and 4, which makes the three
        // pages expected below.
        find(dialog, "slideLineEdit")->setText(QStringLiteral("2,5-4"));
        find<QCheckBox>(dialog, "permissionOptionsCheckBox")->setChecked(true);
        find<QCheckBox>(dialog, "cbPermissionCopy")->setChecked(false);
        // Only the permission password is set, so pdfinfo can open the file without one and list
        // what is allowed: copying was unticked, changing was not.
        for (const char *field : { "permissionsPassword", "makeSurePermissionsPassword" })
            find(dialog, field)->setText(QStringLiteral("owner"));
        EXPECT_EQ(confirm(dialog), QString());
        EXPECT_TRUE(info().contains(QStringLiteral("Pages: 3 "))) << qPrintable(info());
        EXPECT_TRUE(info().contains(QStringLiteral("copy:no change:yes"))) << qPrintable(info());
    }
    // The next time the choice stands there again.
    KxExportPDFDlg dialog;
    open(dialog);
    EXPECT_EQ(find(dialog, "slideLineEdit")->text(), QStringLiteral("2,5-4"));
    EXPECT_FALSE(find<QCheckBox>(dialog, "cbPermissionCopy")->isChecked());
    find<QRadioButton>(dialog, "rbAll")->setChecked(true);
    find<QRadioButton>(dialog, "rbExportHandouts")->click();
    // deck.pdf is there already from the export above, and this time a yes is prepared ahead of
    // the script that lets the progress be. confirm() would put its own answers in place of these,
    // so accept() is called directly.
    prepareTestAnswers({ AnswerYes, QVariant::fromValue(KDialogScript([](QDialog *) { })) });
    dialog.accept();
    // Five slides on sheets for six need a single page.
    EXPECT_TRUE(info().contains(QStringLiteral("Pages: 1 "))) << "six slides on a sheet; " << qPrintable(info());
}

/// A mailed presentation that was set to print notes pages put people's notes into their PDFs.
TEST_F(PdfDialogTest, notesGoOutOnlyWherePeopleChoseThat)
{
    zbase::tv_stdptr<IPrintOption> options;
    presentation->coreDocument()->getPrintOptions(options.put());
    options->setOutputTypeAndKeyword(IPrintOption::PrintNotes); // as its file says
    const QString file = program.file("mailed.pptx");
    ASSERT_EQ(S_OK, presentation->writeCopy(file, FormatPptx));
    // In the first round the file says notes but nobody chose them for a PDF, so slides must be
    // proposed. That round then chooses notes, exports and saves, and the second round must find
    // the choice in the same file.
    for (const bool isChosen : { false, true }) {
        presentation = program.open(file);
        ASSERT_TRUE(presentation);
        KPrintSettings(presentation, KPrintSettings::Column, nullptr).tryOut([] { }); // people only look at the page for printing
        KxExportPDFDlg dialog;
        open(dialog);
        EXPECT_EQ(isChosen, find<QRadioButton>(dialog, "rbExportNotePages")->isChecked());
        EXPECT_NE(isChosen, find<QRadioButton>(dialog, "rbExportSlides")->isChecked());
        find<QRadioButton>(dialog, "rbExportNotePages")->click();
        EXPECT_EQ(QString(), confirm(dialog));
        // This proves that the export wrote a file, and it clears the place for the next round.
        EXPECT_TRUE(QFile::remove(path));
        // Only through the saved file does the choice reach the next round, which opens it anew.
        ASSERT_EQ(S_OK, presentation->Save());
        presentation->Close(VARIANT_FALSE);
    }
}

TEST_F(PdfDialogTest, aServiceLocksTheFile)
{
    {
        KxExportPDFDlg dialog;
        open(dialog);
        // isHidden() asks whether the group itself was hidden. isVisible() would prove nothing
        // here, as it is false for everything in a dialog that was never shown.
        EXPECT_TRUE(find<QWidget>(dialog, "permissionSettingsGroup")->isHidden());
    }
    ServerForTests server;
    server.answers = { { "POST /protect", { 200, "locked" } } };
    // The address has to be known before the dialog is made; the block above shows that without it
    // the settings stay hidden.
    KDomainMgr::getInstance()->setDomainUrl("documentRights", server.url().toString());
    KxExportPDFDlg dialog;
    open(dialog);
    find<QCheckBox>(dialog, "permissionSettingsCheckBox")->setChecked(true);
    EXPECT_EQ(confirm(dialog), QString());
    // The manager is shared by the whole process, so the address is taken back before later tests
    // can meet it.
    KDomainMgr::getInstance()->setDomainUrl("documentRights", {});
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    // What ends up at the path is the answer of the service, not the PDF that was sent to it. The
    // PDF itself went out in Base64 under "file", as the next check shows.
    EXPECT_EQ(file.readAll(), "locked");
    const QJsonObject sent = QJsonDocument::fromJson(server.bodies["POST /protect"]).object();
    EXPECT_TRUE(QByteArray::fromBase64(sent["file"].toString().toLatin1()).startsWith("%PDF"));

    // What the service's own page answers.
    QJsonValue rights;
    // Qt writes the keys of a JSON object in sorted order, so comparing the whole text is
    // reliable. Rights that were never set go out as null.
    EXPECT_EQ(document_rights::requestFor(rights), "{\"docRights\":null,\"isInformUser\":false,\"isPDF\":true,\"readOnly\":false}");
    EXPECT_TRUE(document_rights::takeAnswer("{\"docrights\":{\"Ann\":1}}", rights));
    // An answer that cannot be read is refused and leaves the rights taken before as they were, so
    // Ann is still there afterwards.
    EXPECT_FALSE(document_rights::takeAnswer("nothing", rights));
    EXPECT_EQ(rights.toObject()["Ann"].toInt(), 1);
}

TEST_F(PdfDialogTest, answersCallersThatExportByThemselves)
{
    const auto answer = zbase::adoptPtr(zbase::KComObject<KVynPdfExportOptionInfo>::create());
    KxExportPDFDlg dialog;
    ASSERT_EQ(dialog.initialize(static_cast<IKPresentationInfo *>(presentation), answer.get(), nullptr, nullptr), S_OK);
    // A folder that does not exist is refused in a normal export. Here it must pass without
    // complaint, since with an answer object the dialog only reports the choices and the caller
    // does the writing.
    find(dialog, "browserLineEdit")->setText(QStringLiteral("/nowhere/deck.pdf"));
    find<QRadioButton>(dialog, "slideRadioButton")->setChecked(true);
    find(dialog, "slideLineEdit")->setText(QStringLiteral("2-4"));
    find<QCheckBox>(dialog, "permissionOptionsCheckBox")->setChecked(true);
    for (const char *field : { "permissionsPassword", "makeSurePermissionsPassword" })
        find(dialog, field)->setText(QStringLiteral("owner"));
    EXPECT_EQ(confirm(dialog), QString());
    EXPECT_EQ(std::pair(answer->GetFirst(), answer->GetLast()), std::pair(2, 4));
    EXPECT_EQ(answer->GetPermissionPassword(), QStringLiteral("owner"));
}

TEST_F(PdfDialogTest, tellsOfHiddenSlides)
{
    for (int i = 0; i < 5; ++i)
        presentation->coreDocument()->slides()->item(i)->setHidden(true);
    KxExportPDFDlg dialog;
    open(dialog);
    find<QRadioButton>(dialog, "rbCurSlide")->setChecked(true);
    find<QCheckBox>(dialog, "cbHiddenSlide")->setChecked(false);
    // Only the beginning is compared, as the message goes on after it.
    EXPECT_TRUE(confirm(dialog).startsWith(QStringLiteral("All slides in this range are hidden.")));
    zbase::tv_stdptr<IPrintOption> options;
    presentation->coreDocument()->getPrintOptions(options.put());
    int range = 0;
    options->getRangeType(&range);
    // The current slide was chosen in the dialog, yet the presentation still says all: a choice
    // that was not carried out must not reach the print options.
    EXPECT_EQ(range, int(IPrintOption::PrintAll)) << "people may still give up";
    // The same dialog has to stay usable after the message. With hidden slides included, all five
    // are written.
    find<QRadioButton>(dialog, "rbAll")->setChecked(true);
    find<QCheckBox>(dialog, "cbHiddenSlide")->setChecked(true);
    EXPECT_EQ(confirm(dialog), QString());
    EXPECT_TRUE(info().contains(QStringLiteral("Pages: 5 "))) << qPrintable(info());
}

// A packed folder may bring a link of that name to people's own pictures.
TEST(PicturesDialog, proposesNoFolderBehindALink)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    ASSERT_EQ(S_OK, presentation->SaveAs(zbase::tv_bstr(program.file("talk.pptx")).get(), KVariant::missing(), 11, {}));
    // The link has the name that would otherwise be proposed for talk.pptx. Its target is relative
    // and so is looked up beside the link, where own was just made.
    ASSERT_TRUE(QDir(program.folder.path()).mkdir("own") && QFile::link("own", program.file("talk")));
    const QByteArray usual = qgetenv("TMPDIR");
    qputenv("TMPDIR", QFile::encodeName(program.file("own"))); // nothing is proposed among temporary files
    KxExportPicturesDlg dialog;
    dialog.Set_ObjParam(static_cast<IKPresentationInfo *>(presentation));
    EXPECT_EQ(S_OK, dialog.dialogUpdate());
    // A variable that was not set before is removed again rather than left behind empty, so later
    // tests find the environment as it was.
    usual.isEmpty() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", usual);
    // Only direct children are searched, because the spin box for the width has a line edit of its
    // own inside. The taken name moves the proposal on to "talk (2)".
    EXPECT_EQ(program.file("talk (2)"), dialog.findChild<QLineEdit *>(QString(), Qt::FindDirectChildrenOnly)->text());
}
