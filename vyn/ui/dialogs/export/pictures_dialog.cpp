/*
 * Writes slides as picture files into a folder, with a choice of slides, format and width. The
 * command opens the dialog for the active presentation; dialogUpdate() proposes a folder and a
 * width that suits the shape of the slides. On OK the choices go into one request, for which a
 * background job is started, and the dialog closes while the job goes on. Which slide is current
 * and which are selected is taken from the window's print job.
 */
#include "vyn/ui/dialogs/export/pictures_dialog.h"

#include "core/app/command/command_factory.h"
#include "core/app/dialog/message_box.h"
#include "core/app/style/style.h"
#include "core/app/window/main_window.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/output/background_output.h"
#include "vyn/application/presentation/output/copy_job.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/ui/dialogs/export/export_command.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/view/printing/print_agent.h"

#include <QCheckBox>
#include <QComboBox>
#include <QCoreApplication>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFileInfo>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>

namespace {

class KxVynExportPicturesCommand : public KxVynExportCommand {
public:
    using KxVynExportCommand::KxVynExportCommand;
    void onTriggered() override
    {
        if (KVPresentation *presentation = KVApplication::getInstance()->activePresentation())
            runDialog(KxExportPicturesDlg::Id, static_cast<IKPresentationInfo *>(presentation));
    }
};
const KCommandRegistration<KxVynExportPicturesCommand, KxMainWindow> s_command(u"KxVynExportPicturesCommand");

/// Screens of phones and walls have that many at least one way.
constexpr double PixelsOfShortSide = 1080;

}

KxExportPicturesDlg::KxExportPicturesDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_folder(new QLineEdit(this))
    , m_all(new QRadioButton(tr("&All slides"), this))
    , m_current(new QRadioButton(tr("&Current slide"), this))
    , m_selected(new QRadioButton(tr("&Selected slides"), this))
    , m_hidden(new QCheckBox(tr("Include &hidden slides"), this))
    , m_format(new QComboBox(this))
    , m_width(new QSpinBox(this))
{
    setWindowTitle(tr("Slides as Pictures"));
    setWndClassName(this, "KxExportPicturesDlg");
    m_folder->setMinimumWidth(qRound(KQIVStyle::dpiScaled(320)));
    // The description is what people see, while the item's data holds the extension without its
    // dot, .png as png. accept() passes that data on as the format.
    for (const FileType *type : savedPictureTypes())
        m_format->addItem(QCoreApplication::translate("vyn_vyncore", type->description), QString::fromLatin1(type->extension + 1));
    m_width->setRange(16, 20000);
    m_width->setSuffix(tr(" pixels"));
    auto *browse = new QPushButton(tr("&Browse..."), this);
    browse->setAutoDefault(false);
    auto *place = new QHBoxLayout;
    place->addWidget(m_folder, 1);
    place->addWidget(browse);
    auto *range = new QHBoxLayout;
    // The buttons exclude each other because they share the dialog as parent; the layout has no
    // part in that.
    for (QRadioButton *button : { m_all, m_current, m_selected })
        range->addWidget(button);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    auto *form = new QFormLayout(this);
    auto *folder = new QLabel(tr("&Folder"), this);
    folder->setBuddy(m_folder);
    form->addRow(folder, place);
    form->addRow(tr("Slides"), range);
    form->addRow(QString(), m_hidden);
    form->addRow(tr("F&ormat"), m_format);
    form->addRow(tr("&Width"), m_width);
    form->addRow(buttons);
    // The box counts only for all slides: chosenSlides() doesn't look at it for the current or the
    // selected ones, so it is grey there.
    connect(m_all, &QRadioButton::toggled, m_hidden, &QWidget::setEnabled);
    connect(browse, &QPushButton::clicked, this, [this] {
        // The chooser starts one level up, as the proposed folder itself is usually yet to be
        // made.
        const QString chosen = QFileDialog::getExistingDirectory(this, tr("Folder"), QFileInfo(m_folder->text()).path());
        if (!chosen.isEmpty())
            m_folder->setText(chosen);
    });
    connect(buttons, &QDialogButtonBox::accepted, this, &KxExportPicturesDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

HRESULT KxExportPicturesDlg::dialogUpdate()
{
    m_presentation = dynamic_cast<KVPresentation *>(objParam());
    if (!m_presentation)
        return E_FAIL;
    m_folder->setText(placeOfCopy(m_presentation.get(), {}));
    const QSizeF slide = getSlideSizeF(m_presentation->coreDocument());
    // The short side gets 1080 pixels and the width follows from the proportions. A slide of 960
    // by 540 gives 1080 * 960 / 540 = 1920; turned upright it gives 1080, and the height becomes
    // the long side. The spin box keeps the result between 16 and 20000.
    m_width->setValue(qRound(PixelsOfShortSide * slide.width() / qMin(slide.width(), slide.height())));
    m_all->setChecked(true);
    // Without a selection in the window the choice is greyed out, since it would lead to an empty
    // list.
    m_selected->setEnabled(!printJobOfWindow(m_presentation.get()).choice.selected.empty());
    return S_OK;
}

// Gives indexes that count from zero. The window is asked again at this moment, so the slides are
// those current or selected when OK is pressed, not when the dialog opened.
QVector<int> KxExportPicturesDlg::chosenSlides() const
{
    const PrintJob job = printJobOfWindow(m_presentation.get());
    if (m_current->isChecked())
        return { job.choice.current };
    if (m_selected->isChecked())
        return QVector<int>(job.choice.selected.begin(), job.choice.selected.end());
    int count = 0;
    ISlides *slides = m_presentation->coreDocument()->slides();
    slides->getCount(&count);
    QVector<int> all;
    for (int i = 0; i < count; ++i) {
        // Of five slides with the second one hidden, the list is 0, 2, 3, 4 without the tick and 0
        // to 4 with it.
        if (m_hidden->isChecked() || !slides->item(i)->isHidden())
            all.append(i);
    }
    return all;
}

void KxExportPicturesDlg::accept()
{
    PictureRequest request;
    request.folder = m_folder->text();
    request.format = m_format->currentData().toString();
    request.width = m_width->value();
    request.slides = chosenSlides();
    // An empty folder ends it before anything is asked about pictures that may be there already.
    // In both cases the dialog stays open with its settings.
    if (request.folder.isEmpty() || !mayReplacePictures(m_presentation.get(), request.folder, request.format))
        return;
    QString problem;
    CopyJob *job = startPictures(m_presentation.get(), request, &problem);
    // No job means that nothing was started; the reason is shown and people can change their
    // choices and try again.
    if (!job) {
        zMessageBox(this, problem, windowTitle(), BoxWarning);
        return;
    }
    // The job gets its report of the end before the dialog closes, as the dialog will not be there
    // to give one.
    tellEnd(job);
    KxShellDialog::accept();
}
