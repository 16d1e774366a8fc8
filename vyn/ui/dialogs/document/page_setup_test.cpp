/*
 * Checks through the dialog's own widgets that size, list entry and orientation agree, and that
 * accepting resizes a presentation only where a size was changed. The tests work on the
 * presentation in second; open() has to come before the helpers that use fields.
 */
#include "core/app/dialog/message_box.h"
#include "core/app/widgets/combo_box.h"
#include "core/app/widgets/unit_edit.h"
#include "vyn/application/application.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/dialogs/document/page_setup_dialog.h"

#include <QRadioButton>

struct PageSetupTest : WindowTest {
    void open(KxPageSetupDlg &dialog)
    {
        EXPECT_EQ(S_OK, dialog.initialize(static_cast<IKPresentationInfo *>(second), nullptr, nullptr, nullptr));
        // The slides' fields come first, as the dialog creates them before the paper's.
        fields = dialog.findChildren<KPageSizeFields *>().value(0);
    }
    QString shown() const
    {
        return QStringLiteral("%1 %2x%3 %4").arg(fields->list->currentText()).arg(fields->width->value()).arg(fields->height->value())
            .arg(QLatin1String(fields->portrait->isChecked() ? "portrait" : "landscape"));
    }
    void choose(int preset)
    {
        // setCurrentIndex() doesn't send activated, which is what the dialog listens to.
        fields->list->setCurrentIndex(preset);
        Q_EMIT fields->list->activated(preset);
    }
    static void type(KUnitCtrl *field, double value)
    {
        // The handler reads the field and not the signal's arguments, so the value has to be in
        // place first.
        field->setValue(value);
        Q_EMIT field->valueChanged(value, true);
    }
    KPageSizeFields *fields = nullptr;
};

TEST_F(PageSetupTest, listSizesAndOrientationFollowOneAnother)
{
    KxPageSetupDlg dialog;
    open(dialog);
    choose(1);
    EXPECT_EQ("Letter Paper(8.5x11 Inch) 25.4x19.05 landscape", shown());
    fields->portrait->click();
    EXPECT_EQ("Letter Paper(8.5x11 Inch) 19.05x25.4 portrait", shown());
    choose(9);
    EXPECT_EQ("Banner 2.54x20.32 portrait", shown());
    type(fields->width, 30);
    EXPECT_EQ("Custom 30x20.32 landscape", shown());
    // For a moment the size is 25.4 x 20.32, which is Custom; the height then completes the first
    // entry.
    type(fields->width, 25.4);
    type(fields->height, 19.05);
    EXPECT_EQ("Fullscreen(4:3) 25.4x19.05 landscape", shown());
    // 13 is the custom entry as long as the phone size is left out.
    choose(13);
    EXPECT_EQ("Custom 29.7x21 landscape", shown());
}

TEST_F(PageSetupTest, notesThatTheRibbonTurnedAreShownSoAndTurnBack)
{
    const QSizeF upright = notesSize(second->model());
    ASSERT_LT(upright.width(), upright.height());
    resizeNotes(second->model(), upright.transposed());
    KxPageSetupDlg dialog;
    open(dialog);
    auto *portrait = dialog.findChild<QRadioButton *>("rbPaperVertical");
    EXPECT_FALSE(portrait->isChecked());
    portrait->click();
    dialog.accept();
    EXPECT_EQ(upright, notesSize(second->model()));
}

TEST_F(PageSetupTest, slidesChangeOnlyWhenTheirSizeDoes)
{
    const QSizeF before = slideSize(second->model());
    KxPageSetupDlg same, other;
    open(same);
    same.accept();
    EXPECT_EQ(before, slideSize(second->model()));
    open(other);
    type(fields->width, 20);
    qApp->setProperty("testAnswers", QVariantList { int(AnswerCancel) });
    other.accept();
    EXPECT_EQ(before, slideSize(second->model())) << "nobody said how to scale";
    qApp->setProperty("testAnswers", QVariantList { 1 });
    // The first accept() came back at the question without closing, so the same dialog can go on.
    // 20 cm are 11338.58 twips, rounded to 11339.
    other.accept();
    EXPECT_EQ(QDialog::Accepted, other.result());
    EXPECT_EQ(11339, slideSize(second->model()).width());
}

TEST_F(PageSetupTest, postersOfOtherProgramsKeepTheirWidth)
{
    // 56 inches are 142.24 cm, above the 142.22 the fields allow; an unchanged size isn't checked
    // against that.
    constexpr float Widest = 56 * 1440;
    second->model()->pageSetup()->setSlideWidth(Widest);
    KxPageSetupDlg dialog;
    open(dialog);
    dialog.accept();
    EXPECT_EQ(QDialog::Accepted, dialog.result());
    EXPECT_EQ(Widest, slideSize(second->model()).width());
}
