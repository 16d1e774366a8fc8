/*
 * Asks how a presentation is to become a PDF or an OFD, then exports it or hands the answers to a
 * waiting caller. dialogUpdate takes the presentation from objParam and fills the form from its
 * print options, and the connected signals keep the controls in step from there on. accept runs
 * the checks, writes the form back into the options and then either fills m_answer or starts the
 * progress dialog. m_isOfd picks the suffix, the rights object and the settings key. The
 * presentation has to be set before paths, ranges or rights are touched.
 */
#include "vyn/ui/dialogs/export/export_pdf_dialog.h"

#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/widgets/widgets.h"
#include "core/base/parameters.h"
#include "core/base/server_files.h"
#include "core/layer/shell_service.h"
#include "core/runtime/settings.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/output/print_options.h"
#include "vyn/application/presentation/output/print_range_text.h"
#include "vyn/application/services/document_rights.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/ui/dialogs/export/export_pdf_progress.h"
#include "vyn/ui/dialogs/export/rights_page.h"
#include "vyn/ui/dialogs/print/print_settings.h"
#include "vyn/view/printing/print_agent.h"

#include <QDialogButtonBox>
#include <QDir>
#include <QFileInfo>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>

#include <sys/stat.h>

using zbase::tv_stdptr;

namespace {

/// The handouts that a PDF can have: slides on a page, and the type in the print options.
constexpr struct {
    // The order matters: contentChanged fills the slidesPerPage box from this table, and
    // savePrintOptions uses the index in that box to find the type again.
    int slides, type;
} kHandouts[] = { { 1, 10 }, { 2, 2 }, { 3, 3 }, { 4, 8 }, { 6, 4 }, { 9, 9 } };
// An index, not a number of slides: kHandouts[4] is the entry for six slides.
constexpr int SixSlides = 4;

// Takes the bare name without its folder, as a slash is forbidden too. "talk.pdf" passes; an empty
// name, ".pdf" and "a:b.pdf" don't.
bool isFileName(const QString &name)
{
    static const QString forbidden = QStringLiteral("\\/:*?\"<>|");
    return !name.isEmpty() && !name.startsWith(QLatin1Char('.'))
        && std::none_of(name.begin(), name.end(), [](QChar c) { return forbidden.contains(c); });
}

}

KxExportPDFDlg::KxExportPDFDlg(QWidget *parent)
    : KxExportPDFDlg(parent, false)
{
}

// The form must be set up before connectControls, which uses its widgets. There is no presentation
// yet, so nothing here may ask for one.
KxExportPDFDlg::KxExportPDFDlg(QWidget *parent, bool isOfd)
    : KxShellDialog(parent)
    , m_isOfd(isOfd)
{
    setWndClassName(this, isOfd ? "KxExportOFDDlg" : "KxExportPDFDlg");
    m_form.setupUi(this);
    m_form.permissionOptions->setEnabled(false);
    if (isOfd)
        m_form.adaptToOfd(this);
    connectControls();
}

QString KxExportPDFDlg::suffix() const
{
    return QLatin1String(m_isOfd ? ".ofd" : ".pdf");
}

// The rights live in the application's export options, one object for PDF and one for OFD, and not
// in the presentation.
tv_stdptr<vynoldapi::PdfExportOptions> KxExportPDFDlg::rights() const
{
    tv_stdptr<IKCoreObject> object;
    if (m_isOfd)
        forScripts(m_presentation->application())->get_OfdExportOptions(object.put());
    else
        forScripts(m_presentation->application())->get_PdfExportOptions(object.put());
    return object.query<vynoldapi::PdfExportOptions>();
}

void KxExportPDFDlg::connectControls()
{
    connect(m_form.browserBtn, &QPushButton::clicked, this, &KxExportPDFDlg::browse);
    // textChanged also comes when code sets the path, so the default path and the one from browse
    // are tested as well. "/tmp/talk.pdf" allows OK, while "/tmp/" has no file name and disables
    // it. A last number below the first means there are no slides to export.
    connect(m_form.browserLineEdit, &QLineEdit::textChanged, this, [this](const QString &path) {
        const auto [first, last] = slideNumbers(m_presentation.get()); // from 0 on, if people want that
        m_form.ok_cancelBox->button(QDialogButtonBox::Ok)
            ->setEnabled(isFileName(QFileInfo(path).fileName()) && last >= first);
    });
    for (KRadioButton *button :
        { m_form.rbAll, m_form.rbCurSlide, m_form.rbSelection, m_form.rbCustomShow, m_form.slideRadioButton }) {
        // clicked comes from people, not from setChecked, so code that checks a button has to call
        // rangeChanged itself, as loadPrintOptions does.
        connect(button, &QAbstractButton::clicked, this, &KxExportPDFDlg::rangeChanged);
        connect(button, &KRadioButton::doubleClicked, this, &KxExportPDFDlg::accept);
    }
    // textEdited comes only from typing. When rangeChanged clears the field, the choice of button
    // therefore isn't touched.
    connect(m_form.slideLineEdit, &QLineEdit::textEdited, this, [this](const QString &text) {
        if (!text.isEmpty())
            m_form.slideRadioButton->setChecked(true);
    });
    for (QRadioButton *button : { m_form.rbExportSlides, m_form.rbExportHandouts, m_form.rbExportNotePages,
             m_form.rbExportOutlineView })
        connect(button, &QAbstractButton::clicked, this, &KxExportPDFDlg::contentChanged);
    for (QRadioButton *button : { m_form.horizontalRadioBtn, m_form.verticalRadioBtn })
        connect(button, &QAbstractButton::clicked, this, &KxExportPDFDlg::updateHandoutPreview);
    connect(m_form.slidesPerPage, qOverload<int>(&QComboBox::currentIndexChanged), this,
        &KxExportPDFDlg::updateHandoutPreview);
    // accept copies both passwords into the request without asking this box, so switching it off
    // has to empty the fields.
    connect(m_form.permissionOptionsCheckBox, &QCheckBox::toggled, this, [this](bool on) {
        m_form.permissionOptions->setEnabled(on);
        for (KPwdLineEdit *password : m_form.permissionOptions->findChildren<KPwdLineEdit *>())
            password->clear();
    });
    m_form.permissionSettingsGroup->setVisible(!m_isOfd && document_rights::isAvailable());
    connect(m_form.permissionSettingsCheckBox, &QCheckBox::toggled, m_form.permissionSettingsWidget, &QWidget::setEnabled);
    // Changes m_documentRights only; they reach the export if permissionSettingsCheckBox is
    // checked when the dialog is accepted.
    connect(m_form.bnSetPermissions, &QPushButton::clicked, this, [this] { editDocumentRights(this, m_documentRights); });
    connect(m_form.ok_cancelBox, &QDialogButtonBox::accepted, this, &KxExportPDFDlg::accept);
    connect(m_form.ok_cancelBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

/// Another program may want an OFD without anybody pressing a button; people see the dialog when something is in the way.
int KxExportPDFDlg::exec()
{
    // Missing user data or a missing key counts as no, and the dialog opens in the usual way.
    const auto *wishes = static_cast<const QVariantMap *>(userData());
    if (m_isOfd && wishes && wishes->value(QStringLiteral("bIsToOfd")).toBool()) {
        m_form.cbCloseDialogWhenExport->setChecked(true);
        accept();
        // accept returns without closing when a check fails, so the result shows whether the
        // export went ahead. If it didn't, the dialog opens below.
        if (result() == Accepted)
            return Accepted;
    }
    return KxShellDialog::exec();
}

void KxExportPDFDlg::showEvent(QShowEvent *event)
{
    KxShellDialog::showEvent(event);
    // The path is focused and wholly selected, so that typing replaces it.
    m_form.browserLineEdit->setFocus();
    m_form.browserLineEdit->selectAll();
}

// A caller that wants the answers back passes an IKPdfExportOptionInfo. One whose range kind is 0
// is dropped, and the dialog then exports by itself. While m_answer is set, the path isn't checked
// and accept ends in handBack instead of the progress dialog.
void KxExportPDFDlg::dialogEnvParamChanged()
{
    m_answer = zbase::queryInterface<IKPdfExportOptionInfo>(envParam());
    if (m_answer && !m_answer->GetRangeKind())
        m_answer.reset();
    m_form.groupBox->setVisible(!m_answer);
    m_form.cbCloseDialogWhenExport->setVisible(!m_answer);
}

// ---- From the presentation ----

HRESULT KxExportPDFDlg::dialogUpdate()
{
    // Both the presentation and its print options are needed by all that follows, so without
    // either of them the dialog gives up before it touches the form.
    m_presentation = dynamic_cast<KVPresentation *>(objParam());
    if (!m_presentation || FAILED(m_presentation->coreDocument()->getPrintOptions(m_options.put())))
        return E_FAIL;
    m_form.cbCloseDialogWhenExport->setChecked(
        _zav_RegQueryValueI(RootVyn, u"Application Settings", closesItselfKey(m_isOfd), 0) != 0);
    // Setting the path fires textChanged, whose handler reads the slide numbers, so m_presentation
    // must be in place by now.
    setDefaultExportPath();
    loadPermissions();
    loadPrintOptions();
    return S_OK;
}

/// Of the last document of the other kind, for all presentations; each remembers where its own PDF went.
static QString &ofdFolder()
{
    // Empty at first and kept until the program ends; savePrintOptions sets it after the checks of
    // an OFD export.
    static QString folder;
    return folder;
}

// An OFD goes to the folder of the last one under the presentation's own name: with /home/me/out
// and talk.pptx that is /home/me/out/talk.ofd. A PDF goes where the presentation's last one went.
// If nothing is remembered, placeOfCopy decides.
void KxExportPDFDlg::setDefaultExportPath()
{
    QString path = m_isOfd ? QString() : m_presentation->exportPath();
    if (m_isOfd && !ofdFolder().isEmpty()) {
        path = QDir(ofdFolder()).filePath(QFileInfo(m_presentation->fullPath()).completeBaseName() + suffix());
    } else if (path.isEmpty()) {
        path = placeOfCopy(m_presentation.get(), suffix());
    }
    // Replaces only the last ending: talk.v2.pptx becomes talk.v2.pdf.
    if (!path.endsWith(suffix()))
        path = QFileInfo(path).dir().filePath(QFileInfo(path).completeBaseName() + suffix());
    m_form.browserLineEdit->setText(QDir::toNativeSeparators(path));
}

void KxExportPDFDlg::loadPrintOptions()
{
    // These stand if a getter leaves its variable alone; range 1 is the first button below, all
    // slides.
    int range = 1, frame = 0, hasHidden = 0, hidden = 0;
    const QStringList shows = customShowNames(m_presentation->coreDocument());
    // Emptied first, since the names would otherwise pile up when the dialog is updated again.
    m_form.cmbCustomShow->clear();
    m_form.cmbCustomShow->addItems(shows);
    m_form.rbCustomShow->setEnabled(!shows.isEmpty());
    m_form.rbSelection->setEnabled(!printJobOfWindow(m_presentation.get()).choice.selected.empty());

    m_options->getRangeType(&range);
    if (range == IPrintOption::PrintNamedShow) {
        const WCHAR *name = nullptr;
        m_options->getCustomShowName(&name);
        // The case has to match as well. A show that is no longer there falls back to all slides.
        const int found = m_form.cmbCustomShow->findText(toQString(name), Qt::MatchExactly | Qt::MatchCaseSensitive);
        m_form.cmbCustomShow->setCurrentIndex(found);
        range = found < 0 ? int(IPrintOption::PrintAll) : range;
    }
    // In the order of the range types, which start at 1: type 4 picks ranges[3], the slide
    // numbers. A type outside 1 to 5 gives all slides, and so does a button that is disabled, such
    // as the selection when nothing is selected.
    QRadioButton *const ranges[]
        = { m_form.rbAll, m_form.rbSelection, m_form.rbCurSlide, m_form.slideRadioButton, m_form.rbCustomShow };
    QRadioButton *wanted = ranges[range >= 1 && range <= 5 ? range - 1 : 0];
    (wanted->isEnabled() ? wanted : m_form.rbAll)->setChecked(true);
    // Has to be called by hand after setChecked, and before the numbers are filled in, because it
    // clears their field when another range is chosen.
    rangeChanged();
    if (m_form.slideRadioButton->isChecked())
        m_form.slideLineEdit->setText(buildRangeText(m_options.get()));

    int type = IPrintOption::PrintSlides;
    m_options->getOutputType(&type);
    // A stranger's presentation may be set to print notes pages: people would hand on what only they should read.
    if (type == IPrintOption::PrintNotes && !Gate::isAllowed(Asker::of(m_presentation.get()), Wish::PrintSheets, QString::number(type)))
        type = IPrintOption::PrintSlides;
    const auto handouts = std::find_if(std::begin(kHandouts), std::end(kHandouts), [=](const auto &each) { return each.type == type; });
    const bool areHandouts = handouts != std::end(kHandouts);
    // A type that is neither slides, a handout nor the outline ends up as notes pages.
    QRadioButton *content = type == IPrintOption::PrintSlides ? m_form.rbExportSlides
        : areHandouts                                         ? m_form.rbExportHandouts
        : type == IPrintOption::PrintOutline                  ? m_form.rbExportOutlineView
                                                              : m_form.rbExportNotePages;
    content->setChecked(true);
    // Anything but an explicit ColumnsFirst counts as rows first.
    const bool rowsFirst = m_options->getStoredValue(IPrintOption::HandoutOrder) != IPrintOption::ColumnsFirst;
    (rowsFirst ? m_form.horizontalRadioBtn : m_form.verticalRadioBtn)->setChecked(true);
    // Refills slidesPerPage, selects six slides and sets the frame box to its default. The stored
    // number of slides and the stored frame must therefore come after it.
    contentChanged();
    // The place in the table is the index in the box: type 8 stands at 3, which shows four slides.
    if (areHandouts)
        m_form.slidesPerPage->setCurrentIndex(int(handouts - std::begin(kHandouts)));
    m_options->getFrameSlides(&frame);
    m_options->getPrintHidden(&hidden);
    m_presentation->HasHiddenSlide(&hasHidden);
    m_form.cbFrameSlide->setChecked(frame);
    m_form.cbHiddenSlide->setEnabled(hasHidden);
    m_form.cbHiddenSlide->setChecked(hidden);
    if (!m_isOfd)
        return;
    // Nobody sees here what else the options say.
    if (m_form.rbCustomShow->isChecked() || m_form.slideRadioButton->isChecked())
        m_form.rbAll->setChecked(true);
}

// The modify box reads right 4 alone, while savePermissions writes it to 4, 1 and 2 together.
void KxExportPDFDlg::loadPermissions()
{
    const auto rights = this->rights();
    VARIANT_BOOL modify = 0, annotate = 0, copy = 0;
    int32_t printing = 3;
    rights->get_Permission(4, &modify);
    rights->get_Permission(3, &annotate);
    rights->get_ExtraPermission(&copy);
    rights->get_PrintPermission(&printing);
    m_form.cbPermissionModify->setChecked(modify);
    m_form.cbPermissionAnnotate->setChecked(annotate);
    m_form.cbPermissionCopy->setChecked(copy);
    // Print permissions count from 1 and the box from 0: the starting value 3 selects index 2, and
    // savePermissions adds the 1 again.
    m_form.printPemissions->setCurrentIndex(printing - 1);
    m_form.cbEmbedFont->setChecked(m_presentation->application()->settings()->number(Setting::OfdEmbedFont));
}

// ---- While the user works ----

void KxExportPDFDlg::browse()
{
    const QFileInfo now(m_form.browserLineEdit->text());
    KROStringsMapImpl parameters;
    parameters.addString(QStringLiteral("Title"), m_isOfd ? tr("Save OFD File") : tr("Save PDF File"));
    parameters.addString(QStringLiteral("InitialDir"), now.absolutePath());
    // A name that couldn't be used is not offered again; the field in the file dialog then starts
    // empty.
    parameters.addString(QStringLiteral("DefaultFileName"), isFileName(now.fileName()) ? now.completeBaseName() : QString());
    parameters.addString(QStringLiteral("Filter"), (m_isOfd ? tr("OFD File") : tr("PDF File")) + QLatin1String("|*") + suffix());
    tv_stdptr<IROStringsMap> answer;
    const auto shell = m_presentation->application()->shellService();
    // Without a shell service, with any result but 1 or without an answer, the path stays as it
    // was.
    if (!shell || shell->InputBox(0x3001 /* a file to save */, &parameters, answer.put()) != 1 || !answer)
        return;
    QString path = mapValue(answer.get(), u"FileNames");
    // Added rather than put in place of an ending, so talk.v2 becomes talk.v2.pdf.
    if (!path.endsWith(suffix()))
        path += suffix();
    m_form.browserLineEdit->setText(QDir::toNativeSeparators(path));
}

// Keeps the numbers only while their button is chosen, and the list of shows enabled only for its
// own button.
void KxExportPDFDlg::rangeChanged()
{
    const bool numbers = m_form.slideRadioButton->isChecked(), show = m_form.rbCustomShow->isChecked();
    m_form.cmbCustomShow->setEnabled(show);
    if (numbers)
        m_form.slideLineEdit->setFocus();
    else
        m_form.slideLineEdit->clear();
}

void KxExportPDFDlg::contentChanged()
{
    const bool handouts = m_form.rbExportHandouts->isChecked();
    m_form.previewGroup->setEnabled(handouts);
    {
        // Clearing and refilling the box would otherwise redraw the preview at each step, with the
        // box half filled. The block ends before updateHandoutPreview, which does it once.
        const QSignalBlocker quiet(m_form.slidesPerPage);
        m_form.slidesPerPage->clear();
        for (const auto &handout : kHandouts) {
            // Outside handouts only the 1 is listed, so the preview shows a single slide.
            if (handouts || handout.slides == 1)
                m_form.slidesPerPage->addItem(QString::number(handout.slides));
        }
        m_form.slidesPerPage->setCurrentIndex(handouts ? SixSlides : 0);
    }
    // Choosing a content resets the frame: on for handouts, off for the rest, whatever was ticked
    // before.
    m_form.cbFrameSlide->setChecked(handouts);
    m_form.cbFrameSlide->setEnabled(!m_form.rbExportOutlineView->isChecked());
    updateHandoutPreview();
}

void KxExportPDFDlg::updateHandoutPreview()
{
    const int slides = m_form.slidesPerPage->currentText().toInt();
    // The order can be chosen from four slides on; with three or fewer the controls go off.
    const bool hasOrder = m_form.rbExportHandouts->isChecked() && slides > 3;
    for (QWidget *control : std::initializer_list<QWidget *> { m_form.orderLabel, m_form.horizontalRadioBtn,
             m_form.verticalRadioBtn })
        control->setEnabled(hasOrder);
    m_form.previewWidget->setPixmap(
        handoutPicture(slides, !m_form.verticalRadioBtn->isChecked(), m_form.previewWidget->size()));
}

// ---- Checks ----

bool KxExportPDFDlg::complain(const QString &text, QWidget *where, uint32_t sign)
{
    zMessageBox(this, text, windowTitle(), sign);
    if (where)
        where->setFocus();
    // where may be null; the cast then gives null too and nothing is selected.
    if (auto *edit = qobject_cast<QLineEdit *>(where))
        edit->selectAll();
    // False in every case, so that a check can return the complaint as its own result.
    return false;
}

bool KxExportPDFDlg::arePasswordsSound()
{
    if (!m_form.permissionOptionsCheckBox->isChecked())
        return true;
    const QString rights = m_form.permissionsPassword->text(), open = m_form.filePassword->text();
    const QString mismatch = tr("Confirmation password does not match.");
    // The first wrong rule is reported, so the order matters. An empty permission password is
    // caught at the top, which means that the last rule compares with a real one. An empty open
    // password is fine: "" against "abc" passes them all.
    const struct {
        bool isWrong;
        QString text;
        QWidget *where;
    } rules[] = {
        { rights.isEmpty(), tr("Please input the password of permission settings!"), m_form.permissionsPassword },
        { rights != m_form.makeSurePermissionsPassword->text(), m_isOfd ? tr("The permission setting password is inconsistent with the previously entered password.") : mismatch,
            m_form.makeSurePermissionsPassword },
        { open != m_form.makeSureFilePassword->text(), m_isOfd ? tr("The file opening password is inconsistent with the previously entered password.") : mismatch,
            m_form.makeSureFilePassword },
        { open == rights, tr("Permission password and document open password must be different."), m_form.filePassword },
    };
    for (const auto &rule : rules) {
        if (rule.isWrong) {
            // Turns to the page with the passwords first, so that the focus goes to a field people
            // can see.
            m_form.mainTabWidget->setCurrentIndex(1);
            return complain(rule.text, rule.where, BoxError);
        }
    }
    return true;
}

bool KxExportPDFDlg::isRangeSound()
{
    KPrintRangeParser parser(m_presentation.get(), m_form.slideLineEdit->text());
    // Numbers are looked at only if their button is chosen. The parts are tried from left to
    // right, and the complaint comes only when the earlier ones fail.
    return !m_form.slideRadioButton->isChecked() || (parser.parseAndApply(false) && !parser.hasOpenRanges())
        || complain(tr("Invalid input."), m_form.slideLineEdit, BoxInformation);
}

bool KxExportPDFDlg::isPathSound()
{
    QString path = m_form.browserLineEdit->text();
    // A waiting caller needs no path, so this is true for it at once. Otherwise an empty path
    // fails without a message; a double click on a range button gets here even while OK is
    // disabled.
    if (m_answer || path.isEmpty())
        return bool(m_answer);
    if (!path.endsWith(suffix())) {
        // Written back into the field, because accept and savePrintOptions read the path from
        // there.
        path += suffix();
        m_form.browserLineEdit->setText(path);
    }
    const QFileInfo file(path), folder(file.absolutePath());
    if (file.isDir())
        return complain(tr("The file name is the same as an existing directory."), m_form.browserLineEdit, BoxOk);
    if (!folder.isDir()) {
        // isDir is false both for a missing folder and for a server that is silent. The outcome of
        // stat is ignored; what counts is whether askServer got an answer, and that picks the
        // message.
        const bool answers = askServer(folder.filePath(), [name = QFile::encodeName(folder.filePath())] {
            struct stat facts {};
            ::stat(name.constData(), &facts);
        });
        return complain(answers ? tr("The directory you specified does not exist.") : tr("The server doesn't answer."), m_form.browserLineEdit, BoxWarning);
    }
    if (!folder.isWritable())
        return complain(
            tr("You do not have permission to write files into this directory."), m_form.browserLineEdit, BoxOk);
    // Refusing to replace opens the file dialog but still returns false, so people confirm the new
    // path with OK and all checks run again.
    if (file.exists() && !mayReplace(this, path, tr("The file you specified already exists. Do you want to replace it and continue?"))) {
        browse();
        return false;
    }
    return true;
}

/// What was chosen may all be hidden or gone.
bool KxExportPDFDlg::hasSlides()
{
    const PrintChoice choice = printJobOfWindow(m_presentation.get()).choice;
    PrintRange range = chosenRange();
    if (!collectPrintSlides(m_presentation->model(), choice, range).empty())
        return true;
    // For other ranges the message about hidden slides is enough. A custom show can also have lost
    // its slides, which the second try below finds out.
    if (!m_form.rbCustomShow->isChecked())
        return complain(tr("All slides in this range are hidden. Either ensure that the slides are no longer hidden, or choose "
                           "to export hidden slides."),
            m_form.cbHiddenSlide, BoxInformation);
    // Collects again with hidden slides included. A show of three hidden slides gives none the
    // first time and three now, so they are hidden; none in both means they no longer exist.
    range.withHidden = true;
    const bool isHidden = !collectPrintSlides(m_presentation->model(), choice, range).empty();
    return complain(isHidden ? tr("All slides in this custom show are hidden. Either ensure that the slides are no longer "
                                  "hidden, or choose to export hidden slides.")
                             : tr("The slide you selected to export does not exist. Please select another one."),
        m_form.cmbCustomShow, BoxInformation);
}

// ---- Into the presentation ----

PrintRange KxExportPDFDlg::chosenRange() const
{
    // Read from the form and not from the saved options, so that hasSlides can test a choice
    // before anything is stored.
    PrintRange range;
    range.type = m_form.rbSelection->isChecked() ? IPrintOption::PrintSelection
        : m_form.rbCurSlide->isChecked()         ? IPrintOption::PrintCurrent
        : m_form.slideRadioButton->isChecked()   ? IPrintOption::PrintSlideRange
        : m_form.rbCustomShow->isChecked()       ? IPrintOption::PrintNamedShow
                                                 : IPrintOption::PrintAll;
    range.withHidden = m_form.cbHiddenSlide->isChecked();
    range.show = m_form.cmbCustomShow->currentText();
    KPrintRangeParser numbers(m_presentation.get(), m_form.slideLineEdit->text());
    // Numbers that can't be parsed leave range.numbers as it was made; isRangeSound has complained
    // about them before accept gets this far.
    if (range.type == IPrintOption::PrintSlideRange && numbers.parseAndApply(false))
        range.numbers = numbers.ranges();
    return range;
}

void KxExportPDFDlg::savePrintOptions()
{
    // The index is valid here, because contentChanged selects an entry whenever handouts are
    // chosen.
    const int type = m_form.rbExportHandouts->isChecked() ? kHandouts[m_form.slidesPerPage->currentIndex()].type
        : m_form.rbExportNotePages->isChecked()           ? IPrintOption::PrintNotes
        : m_form.rbExportOutlineView->isChecked()         ? IPrintOption::PrintOutline
                                                          : IPrintOption::PrintSlides;
    tv_stdptr<vynoldapi::PrintOptions> options;
    m_presentation->get_PrintOptions(options.put());
    options->put_RangeType(chosenRange().type);
    options->put_OutputType(type);
    // The minus turns a tick into -1 and no tick into 0, the way VARIANT_BOOL writes true and
    // false.
    options->put_PrintHiddenSlides(oldapi::ZavTriState(-int(m_form.cbHiddenSlide->isChecked())));
    options->put_FrameSlides(oldapi::ZavTriState(-int(m_form.cbFrameSlide->isChecked())));
    options->put_PrintColorType(1);
    if (m_form.rbCustomShow->isChecked())
        m_options->setCustomShowName(wstr(m_form.cmbCustomShow->currentText()));
    if (m_form.rbExportHandouts->isChecked())
        options->put_HandoutOrder(
            m_form.horizontalRadioBtn->isChecked() ? IPrintOption::RowsFirst : IPrintOption::ColumnsFirst);
    // The one place that passes true to parseAndApply; the checks and chosenRange pass false.
    if (m_form.slideRadioButton->isChecked())
        KPrintRangeParser(m_presentation.get(), m_form.slideLineEdit->text()).parseAndApply(true);
    // For an OFD only the folder is kept, shared by all presentations; for a PDF the presentation
    // keeps the whole path.
    if (m_isOfd)
        ofdFolder() = QFileInfo(m_form.browserLineEdit->text()).absolutePath();
    else
        m_presentation->setExportPath(m_form.browserLineEdit->text());
    _zav_RegSetValueI(RootVyn, u"Application Settings", closesItselfKey(m_isOfd),
        m_form.cbCloseDialogWhenExport->isChecked());
}

void KxExportPDFDlg::savePermissions()
{
    const auto rights = this->rights();
    // One tick stands for three rights, so they are set or taken away together.
    for (const int kind : { 4, 1, 2 })
        rights->put_Permission(kind, VARIANT_BOOL(-int(m_form.cbPermissionModify->isChecked())));
    rights->put_Permission(3, VARIANT_BOOL(-int(m_form.cbPermissionAnnotate->isChecked())));
    rights->put_ExtraPermission(VARIANT_BOOL(-int(m_form.cbPermissionCopy->isChecked())));
    rights->put_PrintPermission(m_form.printPemissions->currentIndex() + 1);
}

/// False: nobody waits for an answer, so the dialog exports.
bool KxExportPDFDlg::handBack()
{
    if (!m_answer)
        return false;
    KPrintRangeParser parser(m_presentation.get(), m_form.slideLineEdit->text());
    parser.parseAndApply(false);
    // The caller has room for a single range. One from 2 to 5 gives First 2 and Last 5; several
    // ranges, or another button, give 0 and 0.
    const bool isOneRange = m_form.slideRadioButton->isChecked() && parser.ranges().size() == 1;
    m_answer->SetFirst(isOneRange ? parser.ranges().front().first : 0);
    m_answer->SetLast(isOneRange ? parser.ranges().front().second : 0);
    m_answer->SetPermissionPassword(m_form.permissionsPassword->text());
    m_answer->SetOpenPassword(m_form.filePassword->text());
    return true;
}

// The checks run from left to right and the first failure stops them, with the dialog still open
// and nothing saved. The path comes last because it may ask about replacing a file, which makes
// sense only when the rest is in order.
void KxExportPDFDlg::accept()
{
    if (!arePasswordsSound() || !isRangeSound() || !hasSlides() || !isPathSound())
        return;
    // Happens for a waiting caller too, who gets only the numbers and passwords from handBack.
    savePrintOptions();
    // Without the tick the rights stored earlier stay as they are.
    if (m_form.permissionOptionsCheckBox->isChecked())
        savePermissions();
    if (m_isOfd)
        m_presentation->application()->settings()->SetValue(Setting::OfdEmbedFont, m_form.cbEmbedFont->isChecked());
    // Closes this dialog before the export, so that the progress dialog doesn't stand on top of
    // it. The object lives on and its form can still be read below.
    KxShellDialog::accept();
    if (handBack())
        return;

    // Lives on the stack and is passed by address, which holds because ShowModal returns before
    // this function ends.
    PdfRequest request;
    request.path = m_form.browserLineEdit->text();
    request.isOfd = m_isOfd;
    request.openPassword = m_form.filePassword->text();
    request.rightsPassword = m_form.permissionsPassword->text();
    request.closesItself = m_form.cbCloseDialogWhenExport->isChecked();
    // Without the tick the request keeps its default rights, even if some were edited.
    if (m_form.permissionSettingsCheckBox->isChecked())
        request.documentRights = m_documentRights;
    // Gets the parent of this dialog, as this one is already closed.
    const auto progress = zbase::adoptPtr(new KxExportToPDFProgressDlg(parentWidget()));
    progress->initialize(objParam(), nullptr, nullptr, &request);
    progress->ShowModal();
}
