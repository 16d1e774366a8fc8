#include "core/app/dialog/message_box.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/ui/dialogs/document/passwords_dialog.h"
#include "vyn/ui/dialogs/document/properties_dialog.h"

#include <QGroupBox>
#include <QLineEdit>
#include <QPlainTextEdit>

#include <gtest/gtest.h>

TEST(DocumentDialogs, PasswordsAndPropertiesGoIntoTheFile)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    const QString path = program.file("secret.pptx");
    const auto object = [&] { return static_cast<IKPresentationInfo *>(presentation); };
    const auto openPasswords = [&](KxDocumentPasswordsDlg &dialog) {
        EXPECT_EQ(dialog.initialize(object(), nullptr, nullptr, nullptr), S_OK);
        return dialog.findChildren<QLineEdit *>();
    };
    {
        KxDocumentPasswordsDlg dialog;
        const QList<QLineEdit *> edits = openPasswords(dialog);
        ASSERT_EQ(edits.size(), 4);
        QGroupBox *open = dialog.findChild<QGroupBox *>();
        EXPECT_FALSE(open->isChecked());
        open->setChecked(true);
        edits[0]->setText(QStringLiteral("moon"));
        for (const char *again : { "mon", "moon" }) {
            EXPECT_EQ(dialog.result(), QDialog::Rejected);
            edits[1]->setText(QLatin1String(again));
            dialog.accept();
        }
        EXPECT_EQ(dialog.result(), QDialog::Accepted);
    }
    KxDocumentPropertiesDlg properties;
    EXPECT_EQ(properties.initialize(object(), nullptr, nullptr, nullptr), S_OK);
    properties.findChild<QLineEdit *>()->setText(QStringLiteral("Night sky"));
    properties.findChild<QPlainTextEdit *>()->setPlainText(QStringLiteral("two\nlines"));
    properties.accept();
    EXPECT_FALSE(presentation->isSaved());

    ASSERT_EQ(presentation->SaveAs(zbase::tv_bstr(path).get(), KVariant::missing(), 11, {}), S_OK);
    presentation->Close(VARIANT_TRUE);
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
        dialog.findChild<QGroupBox *>()->setChecked(keep);
        dialog.accept();
        EXPECT_EQ(bool(presentation->isSaved()), keep);
    }
    ASSERT_EQ(presentation->Save(), S_OK);
    presentation->Close(VARIANT_TRUE);
    EXPECT_TRUE(program.open(path));
}
