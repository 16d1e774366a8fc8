// Slides are about to be saved as pictures.
#include "core/app/dialog/shell_dialog.h"
#include "core/app/style/style.h"
#include "core/runtime/product.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/ui/dialogs/dialogs.h"

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

// Asks which slides to export and gives the answer as the dialog's result code. It changes nothing
// itself; the caller acts on what comes back.
class KxExportPresentationHintDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxExportPresentationHintDlg(QWidget *parent)
        : KxShellDialog(parent)
    {
        setWindowTitle(zrt::product::name());
        setWndClassName(this, "KxExportPresentationHintDlg");
        auto *question
            = new QLabel(tr("Do you want to export every slide in the presentation or only the current slide?"), this);
        question->setWordWrap(true);
        // A label that wraps its words has no natural width, so without a minimum the question
        // could become narrow and tall.
        question->setMinimumWidth(qRound(KQIVStyle::dpiScaled(360)));
        auto *buttons = new QHBoxLayout;
        buttons->addStretch();
        // Each button closes the dialog with its own number. Cancel shares QDialog::Rejected with
        // Escape, so the other two must differ from that value, which is 0.
        const std::pair<QString, int> answers[] = { { tr("&Every Slide"), EverySlide },
            { tr("&Current Slide Only"), OnlyCurrentSlide }, { tr("Cancel"), QDialog::Rejected } };
        for (const auto &[text, answer] : answers) {
            auto *button = new QPushButton(text, this);
            // The init-capture copies the number: before C++20 a lambda cannot capture a
            // structured binding by name.
            connect(button, &QPushButton::clicked, this, [this, result = answer] { done(result); });
            buttons->addWidget(button);
        }
        auto *rows = new QVBoxLayout(this);
        rows->addWidget(question);
        rows->addLayout(buttons);
    }
    int dialogType() const override { return WhichSlidesDialog; }
};

}

IShellDialogInit *makeWhichSlidesDialog(QWidget *parent)
{
    return new KxExportPresentationHintDlg(parent);
}

#include "which_slides_dialog.moc"
