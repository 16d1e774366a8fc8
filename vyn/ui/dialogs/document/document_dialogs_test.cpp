/*
 * Drives the document dialogs as a user would, filling their widgets and accepting them, and then
 * checks the dialog's result and what reached the document. Each test starts its own TestProgram
 * and passes a presentation to the dialog's initialize() before touching any widget. Widgets are
 * found by type, object name or position, so reordering the fields of a dialog can break a test
 * without a change in behaviour. The permission test puts a stub service in place, whose static
 * members are the channel between test and dialog.
 */
#include "core/app/dialog/message_box.h"
#include "core/app/widgets/buttons.h"
#include "core/base/com_object.h"
#include "core/markup/document_passwords.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/presentation/document_services.h"
#include "vyn/application/presentation/permission.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation.h"
#include "vyn/ui/dialogs/document/passwords_dialog.h"
#include "vyn/ui/dialogs/document/permission_dialog.h"
#include "vyn/ui/dialogs/document/properties_dialog.h"
#include "vyn/ui/dialogs/document/readers_dialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QCoreApplication>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <QStyleOptionGroupBox>
#include <QTableWidget>

#include <qtestsupport_widgets.h>

#include <gtest/gtest.h>

namespace {

/// As a module that reads protected files hands it out.
struct Permissions : zbase::KUnknown<IKPermissionInformation> {
    // Static, because make() creates the object where the test can't reach it; the test fills this
    // list before each dialog is initialised.
    static QVector<PermissionEntry> granted;
    // Counts calls of changeUser(), which is how the test tells whether the link or the Return key
    // set it off.
    static int users;
    QString userName() override { return QStringLiteral("Ann"); }
    QString requestAddress() override { return QStringLiteral("owner@example.org"); }
    QVector<PermissionEntry> entries() override { return granted; }
    bool isAuthor() override { return false; }
    HRESULT changeUser(QWidget *) override { return ++users, S_OK; }
    // The temporary from adoptPtr() lasts until the end of the statement, so the object is alive
    // while QueryInterface() runs. What the caller then holds is the reference that
    // QueryInterface() put into `out`.
    static HRESULT make(KVPresentation *, void **out)
    {
        return zbase::adoptPtr(zbase::KComObject<Permissions>::create())->QueryInterface(iidOf<IKPermissionInformation>(), out);
    }
};
QVector<PermissionEntry> Permissions::granted;
int Permissions::users = 0;

}

// The user is Ann, as the stub says. Rights of ANYONE and of Ann add up while Bob's are left out,
// so the first case shows View, Copy and Print but not Save. With two dated entries of her own the
// earlier end counts: 2030-05-01, not 2031-06-02. An entry without a date reads "Unrestricted",
// and full control ticks every right.
TEST(DocumentDialogs, readersSeeWhatTheyMayDo)
{
    using E = PermissionEntry;
    // A valid date with a null time becomes midnight of that day.
    const QDateTime soon(QDate(2030, 5, 1), {}), later(QDate(2031, 6, 2), {});
    const struct {
        QVector<PermissionEntry> entries;
        // Texts of the ticked boxes in the order of the dialog's children, not of the flags,
        // followed by the text of the last label in the group.
        const char *shown;
    } cases[] = {
        { { { "ANYONE", E::View, soon }, { "Ann", E::Print | E::Copy, {} }, { "Bob", E::Save, {} } }, "View Copy Print Unrestricted" },
        { { { "Ann", E::View, later }, { "Ann", E::Edit, soon } }, "View Edit 2030-05-01" },
        { { { "Ann", E::FullControl, {} } }, "View Edit Copy Print Save Export Access the document programmatically Full Control Unrestricted" },
    };
    TestProgram program;
    // Has to precede the dialogs, which get their permission information from this maker.
    setDocumentService(iidOf<IKPermissionInformation>(), Permissions::make);
    for (const auto &c : cases) {
        Permissions::granted = c.entries;
        KxVynPermissionInformationDlg dialog;
        ASSERT_EQ(dialog.initialize(static_cast<IKPresentationInfo *>(program.addPresentation()), nullptr, nullptr, nullptr), S_OK);
        QStringList shown;
        for (const QCheckBox *box : dialog.findChildren<QCheckBox *>()) {
            if (box->isChecked())
                shown += box->text();
        }
        // The end date is the last label inside the first group box, so a label added after it
        // would be read in its place.
        shown += dialog.findChild<QGroupBox *>()->findChildren<QLabel *>().last()->text();
        EXPECT_EQ(shown.join(' ').toStdString(), c.shown);
    }

    // Another user gets the file anew.
    const QString path = program.file("shared.pptx");
    KVPresentation *presentation = program.addPresentation();
    // Saved first, because changing the user opens the file again from its path.
    ASSERT_EQ(presentation->SaveAs(zbase::tv_bstr(path).get(), KVariant::missing(), 11, {}), S_OK);
    KxVynPermissionInformationDlg dialog;
    ASSERT_EQ(dialog.initialize(static_cast<IKPresentationInfo *>(presentation), nullptr, nullptr, nullptr), S_OK);
    dialog.show();
    // The key below goes to the focus widget, so the dialog has to be up and active by then.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, {});
    QCoreApplication::sendEvent(dialog.focusWidget(), &enter);
    EXPECT_FALSE(dialog.isVisible()) << "who has read it goes on";
    // Return has to close the dialog and must not set off the link that changes the user.
    EXPECT_EQ(Permissions::users, 0);
    const QPointer<KxLinkLabel> change = dialog.findChild<KxLinkLabel *>();
    // The signal is emitted directly, since Return has already hidden the dialog and nobody could
    // click the label.
    Q_EMIT change->clicked();
    QCoreApplication::processEvents();
    // Opening goes on after the click returns; without the wait the lookup by path could come too
    // early.
    program.application->presentations()->waitForOpenings();
    EXPECT_EQ(Permissions::users, 1);
    // Looks the file up by its path and leaves the earlier pointer alone, as reopening may have
    // replaced that presentation.
    EXPECT_TRUE(program.application->presentations()->findByPath(path));
}

TEST(DocumentDialogs, readersKeepTheLastDayThatIsTyped)
{
    const struct {
        const char *typed;
        // A null date stands for no last day. It is also what stays in the document when "soon" is
        // refused, because Bob had none before.
        QDate day;
        bool isTaken;
    } cases[] = { { "31.12.2027", { 2027, 12, 31 }, true }, { "2027-12-31", { 2027, 12, 31 }, true }, { "31 Dec 2027", { 2027, 12, 31 }, true }, { "", {}, true }, { "soon", {}, false } };
    TestProgram program;
    for (const auto &c : cases) {
        KVPresentation *presentation = program.addPresentation();
        // Passwords go with the readers by position: "a" is Ann's, "b" is Bob's.
        ASSERT_EQ(setReaders(presentation->coreDocument(), { { "Ann", PermissionEntry::FullControl }, { "Bob", PermissionEntry::View } }, { "a", "b" }), S_OK);
        KReadersDialog dialog;
        ASSERT_EQ(dialog.initialize(static_cast<IKPresentationInfo *>(presentation), nullptr, nullptr, nullptr), S_OK);
        constexpr int Until = 2;
        // Row 1 is Bob, in the same order as the list of readers; the cell holds a line edit of
        // its own, not a table item.
        static_cast<QLineEdit *>(dialog.findChild<QTableWidget *>()->cellWidget(1, Until))->setText(QLatin1String(c.typed));
        dialog.accept();
        EXPECT_EQ(dialog.result() == QDialog::Accepted, c.isTaken) << c.typed;
        EXPECT_EQ(readersOf(presentation->coreDocument()).all[1].lastDay, c.day) << c.typed;
    }
}

// The message came again, whatever they typed.
TEST(DocumentDialogs, whoIsAskedForNewPasswordsMayGiveThem)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    ASSERT_EQ(setReaders(presentation->coreDocument(), { { "Ann", PermissionEntry::FullControl }, { "Bob", PermissionEntry::View }, { "Cleo", PermissionEntry::View } }, { "a", "b", "c" }), S_OK);
    DocumentReaders readers = readersOf(presentation->coreDocument());
    readers.all[2].isSure = false; // as in a list that another one wrote
    // The flag was changed in a local copy, so the list has to be put back before the dialog reads
    // it.
    passwordsOf(presentation->coreDocument())->setReaders(readers);
    KReadersDialog dialog;
    ASSERT_EQ(dialog.initialize(static_cast<IKPresentationInfo *>(presentation), nullptr, nullptr, nullptr), S_OK);
    constexpr int Password = 3;
    // Rows 1 and 2 are Bob and Cleo. After "new1" alone the dialog still has to refuse, as Cleo's
    // row lacks a password; with "new2" it has to accept. Rejected is also the result of a dialog
    // that hasn't finished, so the check holds before the first round too.
    for (const int row : { 1, 2 }) {
        EXPECT_EQ(QDialog::Rejected, dialog.result());
        static_cast<QLineEdit *>(dialog.findChild<QTableWidget *>()->cellWidget(row, Password))->setText("new" + QString::number(row));
        dialog.accept();
    }
    EXPECT_EQ(QDialog::Accepted, dialog.result());
}

// Follows one presentation through its whole course: set a password and properties, save, close,
// fail to open without the password, open with it, then take the password away and open without
// one. The steps build on each other, so their order matters.
TEST(DocumentDialogs, PasswordsAndPropertiesGoIntoTheFile)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    const QString path = program.file("secret.pptx");
    // Captures by reference, so it follows `presentation` when that is set anew after the file is
    // reopened.
    const auto object = [&] { return static_cast<IKPresentationInfo *>(presentation); };
    // Uses EXPECT because the ASSERT macros return void and so don't compile in a lambda that
    // returns a list.
    const auto openPasswords = [&](KxDocumentPasswordsDlg &dialog) {
        EXPECT_EQ(dialog.initialize(object(), nullptr, nullptr, nullptr), S_OK);
        return dialog.findChildren<QLineEdit *>();
    };
    {
        KxDocumentPasswordsDlg dialog;
        const QList<QLineEdit *> edits = openPasswords(dialog);
        // Guards the indexes below: 0 is the password to open, 1 its repetition.
        ASSERT_EQ(edits.size(), 5);
        QGroupBox *open = dialog.findChild<QGroupBox *>();
        EXPECT_FALSE(open->isChecked());
        open->setChecked(true);
        edits[0]->setText(QStringLiteral("moon"));
        dialog.findChild<QLineEdit *>("edit_pwd_hint")->setText("It shines");
        // This choice has to come back as data 128 when the saved file is read again.
        dialog.findChild<QComboBox *>("btn_advance")->setCurrentIndex(2);
        // "mon" differs from "moon", so the first accept() leaves the dialog open; the second one
        // matches and closes it.
        for (const char *again : { "mon", "moon" }) {
            EXPECT_EQ(dialog.result(), QDialog::Rejected);
            edits[1]->setText(QLatin1String(again));
            dialog.accept();
        }
        EXPECT_EQ(dialog.result(), QDialog::Accepted);
    }
    // Passwords of the second group may have up to 15 characters: 16 are refused, 15 taken. All
    // its fields get the same text, so a mismatch can't be the cause, and a fresh presentation
    // keeps the main one as it was.
    for (const int length : { 16, 15 }) {
        KxDocumentPasswordsDlg dialog;
        EXPECT_EQ(dialog.initialize(static_cast<IKPresentationInfo *>(program.addPresentation()), nullptr, nullptr, nullptr), S_OK);
        QGroupBox *change = dialog.findChildren<QGroupBox *>()[1];
        change->setChecked(true);
        for (QLineEdit *edit : change->findChildren<QLineEdit *>())
            edit->setText(QString(length, 'x'));
        dialog.accept();
        EXPECT_EQ(dialog.result() == QDialog::Accepted, length == 15);
    }
    IKDocumentProperties *custom = presentation->properties(CustomProperties);
    custom->Add(u"Client", KVariant(QStringLiteral("Hansen")));
    KxDocumentPropertiesDlg properties;
    EXPECT_EQ(properties.initialize(object(), nullptr, nullptr, nullptr), S_OK);
    properties.findChild<QLineEdit *>()->setText(QStringLiteral("Night sky"));
    properties.findChild<QPlainTextEdit *>()->setPlainText(QStringLiteral("two\nlines"));
    // Ticking the last box makes accept() remove custom properties, so "Client" can't be found
    // afterwards and Find() gives -1.
    properties.findChildren<QCheckBox *>().last()->setChecked(true);
    properties.accept();
    EXPECT_EQ(-1, custom->Find(u"Client"));
    EXPECT_FALSE(presentation->isSaved());

    ASSERT_EQ(presentation->SaveAs(zbase::tv_bstr(path).get(), KVariant::missing(), 11, {}), S_OK);
    presentation->Close(VARIANT_TRUE);
    // Without the password the file must not open; null is the expected answer here.
    EXPECT_EQ(program.open(path), nullptr);
    VynOpenArgs args;
    args.openPassword = QStringLiteral("moon");
    presentation = program.open(path, args);
    ASSERT_TRUE(presentation);
    IKDocumentProperties *read = presentation->properties(BuiltinProperties);
    EXPECT_EQ(documentProperty(read, PropTitle).toQString(), QStringLiteral("Night sky"));
    EXPECT_EQ(documentProperty(read, PropComments).toQString(), QStringLiteral("two\nlines"));

    // The fields are empty while there is a password: nothing changes unless somebody types or takes it away.
    for (const bool keep : { true, false }) {
        KxDocumentPasswordsDlg dialog;
        openPasswords(dialog);
        EXPECT_TRUE(dialog.findChild<QGroupBox *>()->isChecked());
        EXPECT_EQ(dialog.findChild<QLineEdit *>("edit_pwd_hint")->text(), "It shines");
        EXPECT_EQ(dialog.findChild<QComboBox *>("btn_advance")->currentData(), 128);
        dialog.findChild<QGroupBox *>()->setChecked(keep);
        dialog.accept();
        EXPECT_EQ(bool(presentation->isSaved()), keep);
    }
    ASSERT_EQ(presentation->Save(), S_OK);
    presentation->Close(VARIANT_TRUE);
    // Opens without a password now, which shows that its removal was written to the file.
    EXPECT_TRUE(program.open(path));
}

TEST(DocumentDialogs, passwordsStayOutOfTheHint)
{
    TestProgram program;
    // Shared by all cases, whose order therefore matters: the third one is taken and sets
    // "dues26", and the last two leave the password empty and rely on that one. So the fourth is
    // refused for a hint that equals the present password.
    KVPresentation *presentation = program.addPresentation();
    const struct {
        const char *password; ///< empty: the present one stays
        const char *hint;
        // A hint is refused if it contains the password in any case of letters, as "It's DUES26!"
        // does.
        bool isTaken;
    } cases[] = { { "dues26", "dues26", false }, { "dues26", "It's DUES26!", false }, { "dues26", "What members pay", true }, { "", "dues26", false }, { "", "", true } };
    for (const auto &c : cases) {
        KxDocumentPasswordsDlg dialog;
        ASSERT_EQ(dialog.initialize(static_cast<IKPresentationInfo *>(presentation), nullptr, nullptr, nullptr), S_OK);
        dialog.findChild<QGroupBox *>()->setChecked(true);
        // The first two line edits are the password and its repetition; equal texts leave the hint
        // as the one reason to refuse.
        for (QLineEdit *edit : dialog.findChildren<QLineEdit *>().mid(0, 2))
            edit->setText(QLatin1String(c.password));
        dialog.findChild<QLineEdit *>("edit_pwd_hint")->setText(QLatin1String(c.hint));
        dialog.accept();
        EXPECT_EQ(dialog.result() == QDialog::Accepted, c.isTaken) << c.password << ": " << c.hint;
    }
}

TEST(DocumentDialogs, keysTickPasswordsAndThenGoToTheFirstField)
{
    TestProgram program;
    for (const bool byKeys : { true, false }) {
        KxDocumentPasswordsDlg dialog;
        ASSERT_EQ(dialog.initialize(static_cast<IKPresentationInfo *>(program.addPresentation()), nullptr, nullptr, nullptr), S_OK);
        dialog.show();
        auto *box = dialog.findChild<QGroupBox *>();
        box->setFocus();
        // The forwarding reference lets temporaries be passed in; sendEvent() handles them before
        // it returns, so their address is valid long enough.
        const auto send = [box](auto &&event) { QCoreApplication::sendEvent(box, &event); };
        if (byKeys) {
            // Space ticks the box on release, which enables the fields inside it; Tab can then
            // move on to the first of them.
            for (const int key : { Qt::Key_Space, Qt::Key_Tab }) {
                send(QKeyEvent(QEvent::KeyPress, key, Qt::NoModifier));
                send(QKeyEvent(QEvent::KeyRelease, key, Qt::NoModifier));
            }
        } else {
            // Filled by hand, as QGroupBox keeps initStyleOption() protected. The style needs the
            // title and the visible parts to work out where the check box lies.
            QStyleOptionGroupBox look;
            look.initFrom(box);
            look.text = box->title();
            look.subControls = QStyle::SC_GroupBoxCheckBox | QStyle::SC_GroupBoxLabel;
            const QPoint sign = box->style()->subControlRect(QStyle::CC_GroupBox, &look, QStyle::SC_GroupBoxCheckBox, box).center();
            send(QMouseEvent(QEvent::MouseButtonPress, sign, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier));
            // No button is held any more at the release, hence NoButton for the state.
            send(QMouseEvent(QEvent::MouseButtonRelease, sign, Qt::LeftButton, Qt::NoButton, Qt::NoModifier));
        }
        EXPECT_TRUE(box->isChecked());
        // Both ways end in the same field: by keys after Tab, by mouse straight after the click.
        EXPECT_EQ(dialog.focusWidget(), dialog.findChild<QLineEdit *>("edit_psswd_open")) << byKeys;
    }
}
