/*
 * Works the zoom and grid dialogs in a test window as a user would: open, enter something, press
 * OK, then ask the view or the presentation what came of it. The cases go through a lambda that
 * makes a new dialog for each, but the window keeps its state during a test, so later cases build
 * on earlier ones.
 */
#include "vyn/application/application.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/ui/dialogs/view/grid_dialog.h"
#include "vyn/ui/dialogs/view/zoom_dialog.h"

#include "core/app/widgets/combo_box.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/views/document_view.h"

#include <QCheckBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QRadioButton>
#include <QSpinBox>

using ViewDialogsTest = WindowTest;

TEST_F(ViewDialogsTest, zoomIsChosenTypedOrFits)
{
    IKView *view = qobject_cast<KxVynView *>(window->currentView())->coreView();
    const auto pane = zbase::queryInterface<IKPaneInfo>(view);
    // Returns the percentage the view has afterwards, or -1 if it fits. With 0 for typed, the
    // number is left alone.
    const auto choose = [&](const char *choice, int typed) {
        KxViewZoomDlg dialog;
        EXPECT_EQ(dialog.initialize(view, nullptr, nullptr, nullptr), S_OK);
        if (typed)
            dialog.findChild<QSpinBox *>()->setValue(typed);
        for (QRadioButton *button : dialog.findChildren<QRadioButton *>()) {
            if (button->text() == QLatin1String(choice))
                button->click();
        }
        dialog.accept();
        if (dialog.result() != QDialog::Accepted)
            dialog.accept(); // it showed what is possible
        float zoom = 0;
        int fits = 0;
        pane->GetZoom(&zoom);
        pane->GetFitFlag(&fits);
        return fits ? -1 : qRound(zoom);
    };
    EXPECT_EQ(choose("&66%", 0), 66);
    EXPECT_EQ(choose("", 120), 120);
    EXPECT_EQ(choose("&Fit", 0), -1);
    // 9999 and 5 take two OKs: the first puts 400 or 10 in the field, the second accepts it.
    EXPECT_EQ(choose("", 9999), 400);
    EXPECT_EQ(choose("", 5), 10);
}

TEST_F(ViewDialogsTest, spacingOfTheGridStaysWithinItsLimits)
{
    // Returns the spacing afterwards in centimetres, rounded to thousandths. What the field shows
    // is compared only where the dialog should stay open.
    const auto enter = [&](const char *text, const char *shown, bool closes) {
        KxGridAndGuidsDlg dialog;
        EXPECT_EQ(dialog.initialize(static_cast<IKPresentationInfo *>(second), nullptr, nullptr, nullptr), S_OK);
        auto *spacing = dialog.findChild<KComboBox *>();
        spacing->setEditText(QLatin1String(text));
        dialog.accept();
        EXPECT_EQ(dialog.result() == QDialog::Accepted, closes) << text;
        EXPECT_TRUE(closes || spacing->currentText() == QLatin1String(shown)) << text;
        float points = 0;
        forScripts(second)->get_GridDistance(&points);
        return qRound(double(points) * 2540 / 72) / 1000.0;
    };
    EXPECT_DOUBLE_EQ(enter("0.2", "", true), 0.2);
    const int steps = second->undo().GetUndoCount();
    EXPECT_DOUBLE_EQ(enter("0.2", "", true), 0.2);
    EXPECT_EQ(second->undo().GetUndoCount(), steps) << "nothing changed";
    // A refused entry leaves the grid at 0.2, whatever the field shows then.
    EXPECT_DOUBLE_EQ(enter("5.08", "5.079", false), 0.2);
    EXPECT_DOUBLE_EQ(enter("-3", "0.1", false), 0.2);
    EXPECT_DOUBLE_EQ(enter("wide", "0.2", false), 0.2);
    EXPECT_DOUBLE_EQ(enter("4 grid per cm", "", true), 0.25);
    {
        KxGridAndGuidsDlg dialog;
        dialog.initialize(static_cast<IKPresentationInfo *>(second), nullptr, nullptr, nullptr);
        QLineEdit *spacing = dialog.findChild<KComboBox *>()->lineEdit();
        spacing->selectAll();
        QKeyEvent key(QEvent::KeyPress, Qt::Key_2, Qt::NoModifier, QStringLiteral("2"));
        QCoreApplication::sendEvent(spacing, &key);
        EXPECT_EQ(spacing->text(), QStringLiteral("2")) << "and not 2 grid per cm";
    }
    // The last step is the one from 0.2 to 0.25, as the dialog above was never accepted.
    second->undo().Undo(0, 1);
    float points = 0;
    forScripts(second)->get_GridDistance(&points);
    EXPECT_NEAR(double(points), 0.2 * 72 / 2.54, 0.01);
    // A typed unit counts: 5 mm are 0.5 cm.
    EXPECT_DOUBLE_EQ(enter("5 mm", "", true), 0.5);
}
