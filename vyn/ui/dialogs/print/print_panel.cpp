/*
 * Offers printing in two forms, a page of the file menu and a dialog, both built round a
 * KPrintSettings that holds the choices and does the printing. The page redraws its preview when
 * the settings report a change, and asks its popup to close after a job that returned S_OK. The
 * dialog gets its settings in dialogUpdate(), since the presentation is known only then, and turns
 * the outcome of a job into its own result code. Both lock their print button while canPrint() is
 * false.
 */
#include "vyn/ui/dialogs/print/print_panel.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/commands.h"
#include "core/app/dialog/message_box.h"
#include "core/app/popup/popup.h"
#include "core/app/popup/show_menu.h"
#include "core/app/ribbon/menu.h"
#include "core/app/style/style.h"
#include "core/app/window/main_window.h"
#include "core/layer/command_ids.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/application/presentation/output/print_helper.h"
#include "vyn/application/presentation/output/print_out.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/model/document/presentation.h"
#include "vyn/ui/dialogs/print/print_preview.h"
#include "vyn/ui/dialogs/print/print_settings.h"
#include "vyn/ui/dialogs/print/print_solutions_command.h"
#include "vyn/view/printing/print_agent.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QScrollArea>
#include <QTimer>
#include <QVBoxLayout>

namespace {

const KCommandRegistration<KxVynRbFileMenuPrintPopupPaneCommand> s_command(u"KxVynRbFileMenuPrintPopupPaneCommand");

// Gives null both when there is no current main window and when the lookup finds nothing, so
// callers check the result.
KCommand *findCommand(const char *name)
{
    KxMainWindow *window = KxApplication::currentMainWindow();
    return window ? window->commands()->findCommand(QLatin1String(name)) : nullptr;
}

void runCommand(const char *name)
{
    if (KCommand *command = findCommand(name))
        command->execute(nullptr, OLECMDEXECOPT());
}

/// Of the slides, or of the handouts and notes where these are printed.
void editHeaders(int contentType)
{
    CommandValue isForNotes(contentType != IPrintOption::PrintSlides);
    ::runCommand(CommandCall::here(CmdHeaderFooter, &isForNotes));
}

}

KxPrintPanel::KxPrintPanel(KVPresentation *presentation, QWidget *parent)
    : QWidget(parent)
    , KCoreNotifyBase(presentation, this)
    , m_presentation(presentation)
    , m_print(new QPushButton(tr("&Print"), this))
    , m_settings(new KPrintSettings(presentation, KPrintSettings::Column, nullptr))
    , m_preview(new KPrintPreview(this))
{
    auto *title = new QLabel(tr("Print"), this);
    QFont large = title->font();
    // A title font of 10 points becomes one of 16.
    large.setPointSizeF(large.pointSizeF() * 1.6);
    title->setFont(large);
    m_print->setObjectName(QStringLiteral("print"));
    m_print->setDefault(true);
    m_print->setMinimumHeight(px(34));
    // A missing command and one of another type both end as null here, and the button for
    // solutions is then left out.
    auto *solutions = qobject_cast<KxVynUserConfigCommand *>(findCommand("PrintSolutions"));
    auto *headers = new QPushButton(tr("Header and footer..."), this);
    auto *scroll = new QScrollArea(this);
    // The settings were made without a parent; the scroll area takes ownership of them here.
    scroll->setWidget(m_settings);
    scroll->setWidgetResizable(true);
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setFocusPolicy(Qt::NoFocus);
    scroll->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // Sideways scrolling is off, so the column must never be narrower than the settings need, or
    // their right edge would be out of reach.
    scroll->setMinimumWidth(m_settings->minimumSizeHint().width() + px(16));
    scroll->viewport()->setAutoFillBackground(false);
    m_settings->setAutoFillBackground(false);

    auto *more = new QHBoxLayout;
    if (solutions) {
        auto *button = new QPushButton(tr("Print Solution"), this);
        connect(button, &QPushButton::clicked, this, [=] {
            // Writes the choices of the page into the print options first, so that the solutions
            // start from what people see.
            m_settings->applyAll();
            solutions->beforePopup();
            const QRect place = KPopupWidget::getWidgetGlobalRect(button);
            showMenu(new KMenuWidget(solutions, this), place.bottomLeft(), place);
        });
        more->addWidget(button);
        // A solution changes the options behind the controls; they are read again so that a later
        // applyAll() doesn't put the former choices back.
        connect(solutions, &KxVynUserConfigCommand::applied, m_settings, &KPrintSettings::readOptions);
    }
    more->addWidget(headers);
    auto *left = new QVBoxLayout;
    left->addWidget(title);
    left->addSpacing(px(10));
    left->addWidget(m_print);
    left->addLayout(more);
    left->addSpacing(px(10));
    left->addWidget(scroll, 1);
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(px(32), px(28), px(24), px(20));
    layout->setSpacing(px(24));
    layout->addLayout(left);
    layout->addWidget(m_preview, 1);

    connect(m_settings, &KPrintSettings::changed, this, &KxPrintPanel::showPages);
    connect(m_settings, &KPrintSettings::canPrintChanged, this, [this] { m_print->setEnabled(m_settings->canPrint()); });
    connect(m_settings, &KPrintSettings::confirmed, this, &KxPrintPanel::print);
    connect(m_print, &QPushButton::clicked, this, &KxPrintPanel::print);
    connect(headers, &QPushButton::clicked, this, [this] {
        editHeaders(m_settings->contentType());
        showPages();
    });
    // The signal tells only of later changes, so the first state is set by hand. It can be false,
    // as when the chosen printer isn't known yet.
    m_print->setEnabled(m_settings->canPrint());
    showPages();
}

void KxPrintPanel::showPages()
{
    // The choices stand in the print options only while this callback runs, so the pages have to
    // be worked out inside it. While printing isn't possible, an empty printer name is passed.
    m_settings->tryOut([this] {
        const auto pages = pagesOnPrinter(m_presentation, printJobOfWindow(m_presentation), m_settings->canPrint() ? m_settings->printer() : QString());
        m_preview->setPages(pages.get());
    });
}

void KxPrintPanel::print()
{
    // The order matters: the input is checked only if printing is possible, and a job starts only
    // if the input is valid. With ten slides, a typed 77 fails the check and the menu stays open,
    // as it does for a job that returns anything but S_OK.
    if (!m_settings->canPrint() || !m_settings->validateInput() || m_settings->print() != S_OK)
        return;
    closeMenu();
}

void KxPrintPanel::closeMenu()
{
    KEvent close(ClosePopupEvent);
    sendPropagatedEvent(this, &close);
}

// Lets go of the pages and locks the controls at once, because the presentation is going away
// while the page still stands. Closing waits for the event loop, so the popup isn't taken down in
// the middle of the notification. With this as its context, the timer does nothing if the panel is
// deleted before.
bool KxPrintPanel::destroyNotify(zavNotify *)
{
    m_preview->setPages(nullptr);
    setEnabled(false);
    QTimer::singleShot(0, this, &KxPrintPanel::closeMenu);
    return true;
}

KxVynRbFileMenuPrintPopupPaneCommand::KxVynRbFileMenuPrintPopupPaneCommand(QObject *host, QObject *parent)
    : KxRbFileMenuPopupPaneCommand(host, parent)
{
}

QWidget *KxVynRbFileMenuPrintPopupPaneCommand::createExtendedWidget(QWidget *parent)
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    // Without a presentation an empty widget stands in, so the caller gets a widget either way.
    return presentation ? static_cast<QWidget *>(new KxPrintPanel(presentation, parent)) : new QWidget(parent);
}

// ---- The dialog ----

KxVynPrintDlg::KxVynPrintDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_previewBtn(new QPushButton(tr("Pr&eview")))
    , m_optionsBtn(new QPushButton(tr("&Options...")))
{
    setWndClassName(this, "KxVynPrintDlg");
    setWindowTitle(tr("Print"));
    m_previewBtn->setObjectName(QStringLiteral("m_previewBtn"));
    m_optionsBtn->setObjectName(QStringLiteral("optionsBtn"));
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    buttons->setObjectName(QStringLiteral("buttonBox"));
    buttons->button(QDialogButtonBox::Cancel)->setText(tr("Close"));
    m_ok = buttons->button(QDialogButtonBox::Ok);
    // Buttons with ResetRole set off neither accepted nor rejected, so these two act only through
    // their clicked connections below.
    buttons->addButton(m_optionsBtn, QDialogButtonBox::ResetRole);
    buttons->addButton(m_previewBtn, QDialogButtonBox::ResetRole);
    auto *column = new QVBoxLayout(this);
    column->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxVynPrintDlg::print);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(m_previewBtn, &QPushButton::clicked, this, &KxVynPrintDlg::preview);
    connect(m_optionsBtn, &QPushButton::clicked, this, [] { runCommand("Options"); });
}

int KxVynPrintDlg::dialogType() const
{
    return PrintDialog;
}

HRESULT KxVynPrintDlg::dialogUpdate()
{
    auto *presentation = dynamic_cast<KVPresentation *>(objParam());
    int slides = 0;
    // Existing settings mean a second call, which is refused; it would put another set of controls
    // into the layout.
    if (!presentation || !presentation->coreDocument() || m_settings)
        return E_FAIL;
    presentation->coreDocument()->slides()->getCount(&slides);
    m_settings = new KPrintSettings(presentation, KPrintSettings::Wide, this);
    // Place 0 puts the settings above the button row that the constructor added.
    static_cast<QVBoxLayout *>(layout())->insertWidget(0, m_settings);
    const auto lock = [this] { m_ok->setEnabled(m_settings->canPrint()); };
    connect(m_settings, &KPrintSettings::canPrintChanged, this, lock);
    connect(m_settings, &KPrintSettings::confirmed, this, &KxVynPrintDlg::print);
    lock();
    // A presentation without slides still gets its controls; S_FALSE only tells the caller that
    // there are none.
    return slides > 0 ? S_OK : S_FALSE;
}

int KxVynPrintDlg::exec()
{
    // Without settings there is nobody to ask about rights, so the base class decides alone.
    if (!m_settings || m_settings->mayPrint())
        return KxShellDialog::exec();
    KVApplication::getInstance()->showMessageBox(printForbiddenText(), BoxWarning);
    return Rejected;
}

void KxVynPrintDlg::print()
{
    // The progress and the questions of a job run events: one press, one job.
    if (m_isPrinting || !m_settings->canPrint())
        return;
    m_isPrinting = true;
    // S_FALSE stands for input that was refused or a job that didn't take place, and leaves the
    // dialog open. S_OK ends it with PrintDialogPrinted, an error with PrintDialogClosed.
    const HRESULT hr = m_settings->validateInput() ? m_settings->print() : S_FALSE;
    // Must come before done(), which ignores calls while the flag is set.
    m_isPrinting = false;
    if (hr != S_FALSE)
        done(SUCCEEDED(hr) ? PrintDialogPrinted : PrintDialogClosed);
}

void KxVynPrintDlg::preview()
{
    if (!m_settings->validateInput())
        return;
    m_settings->applyAll(); // the preview prints as was chosen here
    done(PrintDialogPreview);
    tellAfterPrint(dynamic_cast<KVPresentation *>(objParam()));
}

void KxVynPrintDlg::done(int result)
{
    // Cancel and Escape also arrive here through reject(). A job runs events, so without this
    // check they could end the dialog while print() is still at work in it.
    if (!m_isPrinting)
        KxShellDialog::done(result);
}
