/*
 * Builds the widgets of the export dialog in code: one tab for target, range and content, one for
 * passwords and rights, and a checkbox and the buttons below them. setupUi creates the pages and
 * hands each page's layout to the add functions, which store the widgets in the form's fields and
 * collect in m_onlyOfPdf those that OFD goes without. adaptToOfd then hides that list and adjusts
 * what is left, so it must run after setupUi. No signals are connected here.
 */
#include "vyn/ui/dialogs/export/export_pdf_form.h"

#include "core/app/style/style.h"
#include "core/app/widgets/widgets.h"
#include "vyn/ui/dialogs/form_rows.h"

#include <QButtonGroup>
#include <QDialog>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QTabWidget>
#include <QVBoxLayout>

namespace {

/// A control with a name that tests and add-ins know it by.
template <class W> W *named(W *widget, const char *name)
{
    // Returning the same pointer lets a widget be created, named and laid out in one expression.
    widget->setObjectName(QLatin1String(name));
    return widget;
}

/// A control with a text.
template <class W> W *add(W *&member, const QString &text, const char *name, QWidget *parent = nullptr)
{
    // W is deduced from the field, so the field's declared type decides which class is built.
    // Without a parent argument the widget belongs to nobody until a layout installed on another
    // widget takes it in.
    return member = named(new W(text, parent), name);
}

// For widgets that are built without a text; their parent comes later, from the layout.
template <class W> W *add(W *&member, const char *name)
{
    return member = named(new W, name);
}

// The box has no parent yet: adding it to a page's layout gives it one.
QGroupBox *section(const QString &title)
{
    auto *box = new QGroupBox(title);
    box->setFlat(true);
    return box;
}

}

void kdlgExportToPDF::setupUi(QDialog *dialog)
{
    // A name that the caller has already set is kept.
    if (dialog->objectName().isEmpty())
        dialog->setObjectName(QStringLiteral("kdlgExportToPDF"));
    dialog->setWindowTitle(tr("Export PDF File"));
    add(mainTabWidget, "mainTabWidget");
    // The layout is installed on the tab's widget, which so becomes the parent of whatever is
    // added through the returned layout.
    const auto page = [this](const QString &title) {
        auto *widget = new QWidget;
        mainTabWidget->addTab(widget, title);
        return new QVBoxLayout(widget);
    };
    QVBoxLayout *normal = page(tr("Normal"));
    addTarget(normal);
    addRange(normal);
    addContent(normal);
    // The stretch takes the spare height, so the groups stay at the top when the other page is
    // taller.
    normal->addStretch(1);
    QVBoxLayout *permissions = page(tr("Permission Settings"));
    addPermissions(permissions);
    permissions->addStretch(1);

    add(cbCloseDialogWhenExport, tr("Close when e&xport completes"), "cbCloseDialogWhenExport");
    ok_cancelBox = named(new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel), "ok_cancelBox");
    auto *all = new QVBoxLayout(dialog);
    // Holds the dialog at its size hint: the user can't resize it, and it shrinks by itself once
    // adaptToOfd hides controls.
    all->setSizeConstraint(QLayout::SetFixedSize);
    all->addWidget(mainTabWidget);
    all->addLayout(row({ cbCloseDialogWhenExport }, true));
    all->addWidget(ok_cancelBox);
}

void kdlgExportToPDF::adaptToOfd(QDialog *dialog)
{
    dialog->setWindowTitle(tr("Export OFD File"));
    // Hiding a container hides its children too, so the list may hold a whole group box in place
    // of its controls.
    for (QWidget *control : m_onlyOfPdf)
        control->hide();
    cbEmbedFont->show();
    // The file passwords drop from 32767 characters to the 32 that the permissions password
    // allows. Reading the limit from that field keeps them equal if LongestPassword changes.
    for (KPwdLineEdit *password : { filePassword, makeSureFilePassword })
        password->setMaxLength(permissionsPassword->maxLength());
    permissionOptionsCheckBox->setText(tr("Passw&ord to protect permission settings"));
}

void kdlgExportToPDF::addTarget(QVBoxLayout *page)
{
    QGroupBox *box = groupBox = section(tr("Save &to"));
    add(browserLineEdit, "browserLineEdit");
    browserLineEdit->setMinimumWidth(qRound(KQIVStyle::dpiScaled(340)));
    // Push buttons in a dialog are autoDefault unless told otherwise, and would take over the
    // Enter key while they have the focus.
    add(browserBtn, tr("&Browse..."), "browserBtn")->setAutoDefault(false);
    box->setLayout(row({ browserLineEdit, browserBtn }, false));
    page->addWidget(box);
}

void kdlgExportToPDF::addRange(QVBoxLayout *page)
{
    QGroupBox *box = section(tr("Export range"));
    add(rbAll, tr("A&ll"), "rbAll", box);
    add(rbCurSlide, tr("&Current slide"), "rbCurSlide", box);
    add(rbSelection, tr("&Selection"), "rbSelection", box);
    add(rbCustomShow, tr("C&ustom slide shows:"), "rbCustomShow", box);
    add(slideRadioButton, tr("Sl&ides:"), "slideRadioButton", box);
    add(cmbCustomShow, "cmbCustomShow")->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    add(slideLineEdit, "slideLineEdit");
    auto *column = new QVBoxLayout(box);
    column->addLayout(row({ rbAll, rbCurSlide, rbSelection }, true));
    column->addLayout(row({ rbCustomShow, cmbCustomShow }, false));
    column->addLayout(row({ slideRadioButton, slideLineEdit }, false));
    auto *hint = new QLabel(tr("Enter slide numbers or ranges. For example, 1,3,5-12"));
    column->addWidget(hint);
    page->addWidget(box);
    // For OFD this leaves all slides, the current slide and the selection. The hint goes as well,
    // since it explains only the field for slide numbers.
    m_onlyOfPdf.insert(m_onlyOfPdf.end(), { rbCustomShow, cmbCustomShow, slideRadioButton, slideLineEdit, hint });
}

void kdlgExportToPDF::addContent(QVBoxLayout *page)
{
    QGroupBox *box = section(tr("Export options"));
    auto *kinds = new QVBoxLayout;
    // A QButtonGroup is exclusive by default, so checking one kind unchecks the others. It belongs
    // to box and goes with it.
    auto *buttons = new QButtonGroup(box);
    kinds->addWidget(new QLabel(tr("Export What:")));
    kinds->addWidget(add(rbExportSlides, tr("Slides"), "rbExportSlides", box));
    kinds->addWidget(add(rbExportHandouts, tr("Handouts"), "rbExportHandouts", box));
    kinds->addWidget(add(rbExportNotePages, tr("Notes pages"), "rbExportNotePages", box));
    kinds->addWidget(add(rbExportOutlineView, tr("Outline view"), "rbExportOutlineView", box));
    for (QRadioButton *button : { rbExportSlides, rbExportHandouts, rbExportNotePages, rbExportOutlineView })
        buttons->addButton(button);
    // An exclusive group starts with nothing checked. From here on one kind is chosen at any time,
    // as the user can switch but not clear it.
    rbExportSlides->setChecked(true);

    previewGroup = named(new QGroupBox(tr("Handouts"), box), "previewGroup");
    add(slidesPerPage, "slidesPerPage");
    add(orderLabel, tr("Order:"), "orderLabel");
    // With previewGroup as their parent, these two exclude each other without touching the export
    // kinds, which are children of box. Neither is checked here.
    add(horizontalRadioBtn, tr("Hori&zontal"), "horizontalRadioBtn", previewGroup);
    add(verticalRadioBtn, tr("&Vertical"), "verticalRadioBtn", previewGroup);
    add(previewWidget, "previewWidget")->setFixedSize(KQIVStyle::dpiScaledSize(QSize(44, 57)));
    auto *choices = new QVBoxLayout;
    choices->addLayout(row({ labelOf(slidesPerPage, tr("Slides p&er page:")), slidesPerPage }, true));
    choices->addLayout(row({ orderLabel, horizontalRadioBtn, verticalRadioBtn }, true));
    auto *handouts = new QHBoxLayout(previewGroup);
    handouts->addLayout(choices, 1);
    handouts->addWidget(previewWidget);

    add(cbFrameSlide, tr("Fra&me slides"), "cbFrameSlide");
    // Starts disabled, and nothing in the form enables it again.
    add(cbHiddenSlide, tr("Print &hidden slides"), "cbHiddenSlide")->setEnabled(false);
    auto *both = new QHBoxLayout;
    both->addLayout(kinds);
    both->addWidget(previewGroup, 1);
    auto *column = new QVBoxLayout(box);
    column->addLayout(both);
    column->addLayout(row({ cbFrameSlide, cbHiddenSlide }, true));
    page->addWidget(box);
    // Sits on the page and not in box, because adaptToOfd hides box as a whole and shows this
    // control. Inside box it would stay invisible.
    page->addWidget(add(cbEmbedFont, tr("E&mbedFont"), "cbEmbedFont"));
    cbEmbedFont->hide();
    m_onlyOfPdf.push_back(box);
}

void kdlgExportToPDF::addPermissions(QVBoxLayout *page)
{
    constexpr int LongestPassword = 32, Unlimited = 32767;
    const auto password = [this](KPwdLineEdit *&member, const char *name) {
        // Compares the addresses of the fields, not the widgets they point to, so it works before
        // the widget exists. It needs member to be a reference: filePassword gets 32767
        // characters, permissionsPassword gets 32.
        const bool opensFile = &member == &filePassword || &member == &makeSureFilePassword;
        add(member, name)->setMaxLength(opensFile ? Unlimited : LongestPassword);
        return member;
    };
    page->addWidget(add(permissionOptionsCheckBox, tr("File Encryption"), "permissionOptionsCheckBox"));
    page->addWidget(add(permissionOptions, "permissionOptions"));
    // Four columns hold two pairs of label and edit. Row 0 has the permissions passwords, row 1
    // the note, row 2 the rights on the left and printing on the right, rows 3 and 4 the password
    // for opening the file.
    auto *grid = new QGridLayout(permissionOptions);
    grid->setContentsMargins(16, 0, 0, 0);
    password(permissionsPassword, "permissionsPassword");
    password(makeSurePermissionsPassword, "makeSurePermissionsPassword");
    password(filePassword, "filePassword");
    password(makeSureFilePassword, "makeSureFilePassword");
    auto *note = new QLabel(
        tr("Note: only setting password can the below settings effect and avoid being changed by others."));
    note->setWordWrap(true);
    // The items carry no data, so only the index tells them apart: 0 forbids printing, 1 allows
    // low quality, 2 allows all. Reordering them changes what an index means.
    add(printPemissions, "printPemissions")
        ->addItems({ tr("Printing not allowed"), tr("Low-quality printing"), tr("Free printing") });

    auto *rights = new QVBoxLayout;
    rights->addWidget(add(cbPermissionModify, tr("Permit to modify"), "cbPermissionModify"));
    rights->addWidget(add(cbPermissionCopy, tr("Permit to copy"), "cbPermissionCopy"));
    rights->addWidget(add(cbPermissionAnnotate, tr("Permit to add comments"), "cbPermissionAnnotate"));
    auto *printing = new QVBoxLayout;
    printing->addWidget(labelOf(printPemissions, tr("Printing permission:")));
    printing->addWidget(printPemissions);
    printing->addStretch(1);

    // The edit goes one column to the right of its label, so column 0 fills 0 and 1, and column 2
    // fills 2 and 3.
    const auto addPassword = [&](KPwdLineEdit *edit, const QString &title, int line, int column) {
        QLabel *label = labelOf(edit, title);
        grid->addWidget(label, line, column);
        grid->addWidget(edit, line, column + 1);
    };
    auto *ofFile = new QLabel(tr("File open password:"));
    addPassword(permissionsPassword, tr("&Password:"), 0, 0);
    addPassword(makeSurePermissionsPassword, tr("Con&firm:"), 0, 2);
    grid->addWidget(note, 1, 0, 1, 4);
    grid->addLayout(rights, 2, 0, 1, 2);
    grid->addLayout(printing, 2, 2, 1, 2);
    grid->addWidget(ofFile, 3, 0, 1, 4);
    addPassword(filePassword, tr("Passwor&d:"), 4, 0);
    addPassword(makeSureFilePassword, tr("Confi&rm:"), 4, 2);

    // One container around the checkbox and its settings, so that a single entry in m_onlyOfPdf
    // removes both for OFD.
    page->addWidget(add(permissionSettingsGroup, "permissionSettingsGroup"));
    auto *ofService = new QVBoxLayout(permissionSettingsGroup);
    ofService->setContentsMargins({});
    ofService->addWidget(add(permissionSettingsCheckBox, tr("Document Permission"), "permissionSettingsCheckBox"));
    ofService->addWidget(add(permissionSettingsWidget, "permissionSettingsWidget"));
    auto *explained = new QLabel(tr("After setting, the output is online security PDF document, please open it with PDF Security version."));
    explained->setWordWrap(true);
    add(bnSetPermissions, tr("modify permissions"), "bnSetPermissions")->setAutoDefault(false);
    auto *setting = new QHBoxLayout(permissionSettingsWidget);
    setting->setContentsMargins(16, 0, 0, 0);
    setting->addWidget(explained, 1);
    setting->addWidget(bnSetPermissions);
    // Matches the checkbox above, which starts unchecked.
    permissionSettingsWidget->setEnabled(false);
    m_onlyOfPdf.push_back(permissionSettingsGroup);
}
