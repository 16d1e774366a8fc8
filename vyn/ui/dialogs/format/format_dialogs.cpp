/*
 * Keeps a transaction open while a formatting dialog stands, so that edits show in the document at
 * once and still count as one step. KxFormatDlg begins it at the first dialogUpdate and ends it in
 * done, where the result decides whether the changes stay. The derived dialogs supply a pane or a
 * group page as contents and refresh it in showFormats; what must wait for OK goes into
 * writeFormats. Shapes and fill effects work on the dialog's object if it answers IKShapeRange,
 * else on the selection.
 */
#include "vyn/ui/dialogs/format/format_dialogs.h"

#include "core/app/application/application.h"
#include "core/app/command/commands.h"
#include "core/app/command/format_helper.h"
#include "core/app/style/style.h"
#include "core/app/taskpane/format_fill.h"
#include "core/app/window/main_window.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_range.h"
#include "core/edit/selected_formats.h"
#include "core/layer/application.h"
#include "core/layer/format_guard.h"
#include "vyn/automation/shapes/arrange.h"
#include "vyn/commands/design/format_dialogs.h"
#include "vyn/ui/formatting/formatting_pane.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QPointer>
#include <QPushButton>
#include <QVBoxLayout>

using zbase::tv_stdptr;

KxFormatDlg::KxFormatDlg(const QString &title, const char *name, QWidget *parent)
    : KxShellDialog(parent)
{
    setWindowTitle(title);
    setWndClassName(this, name);
}

// To be called once, from the constructor of a derived dialog, as it installs the dialog's layout.
// The layouts make the dialog the parent of widgets that came without one, such as the check box
// for defaults. OK and Cancel both lead to done, which closes the transaction.
void KxFormatDlg::setContents(QWidget *contents, QWidget *below)
{
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto *column = new QVBoxLayout(this);
    column->addWidget(contents, 1);
    auto *row = new QHBoxLayout;
    if (below)
        row->addWidget(below);
    row->addWidget(buttons, 1);
    column->addLayout(row);
}

HRESULT KxFormatDlg::dialogUpdate()
{
    // exchange returns the old value, so only the first update begins a transaction; later ones
    // just refresh the contents. It begins before showFormats, so that whatever the contents do
    // from then on falls inside it.
    if (!std::exchange(m_open, true))
        KFormatStaticTransGuard::instance().begin(KxApplication::coreApplication());
    showFormats();
    return S_OK;
}

void KxFormatDlg::done(int result)
{
    // A dialog that was never updated has begun nothing and must end nothing. Clearing the flag
    // here also keeps a second call of done from ending the transaction twice.
    if (std::exchange(m_open, false)) {
        // The kept changes are written before the transaction ends, otherwise they would fall
        // outside the undo step that holds the live ones.
        if (result == Accepted)
            writeFormats();
        KFormatStaticTransGuard::instance().end(result == Accepted);
    }
    KxShellDialog::done(result);
}

FormatGroupsHost::FormatGroupsHost(QWidget *parent, FormatTypes types, Target target)
    : KxFormattingTp(nullptr, parent, nullptr)
    , m_target(std::move(target))
{
    formatTypeChanged(types);
    hide();
}

// Moves the group out of the hidden host onto a page that can be seen, yet leaves it connected to
// the host's update signal. If the group can't be had, the page holds nothing but the stretch.
QWidget *FormatGroupsHost::page(const GUID &content, QWidget *parent)
{
    auto *page = new QWidget(parent);
    auto *column = new QVBoxLayout(page);
    KxFormatGroupContent *group = nullptr;
    if (SUCCEEDED(QueryContent(content, FormatPropertyFillLine, &group))) {
        group->setParent(page);
        column->addWidget(group);
        connect(this, &KxFormattingTp::updateDataRequest, group, &KxFormatGroupContent::onUpdateDataRequest);
    }
    column->addStretch();
    return page;
}

// -------------------------------------------------------------------------------------------------------------- shapes

static drawing::AbstractShape *firstShape(IKShapeRange *range)
{
    // value(0) gives null for an empty list, so a missing range, a failed gathering and a range
    // without shapes all end in null.
    QList<drawing::AbstractShape *> shapes;
    return range && SUCCEEDED(_gatherShapes(range, GatherLeaves, shapes)) ? shapes.value(0) : nullptr;
}

/// What the dialog was opened for, else what is selected.
static tv_stdptr<IKShapeRange> shapesFor(IUnknown *object)
{
    // Null comes back when the object is no shape range and there is no application to ask for a
    // selection.
    IKApplication *application = KxApplication::coreApplication();
    const auto own = zbase::queryInterface<IKShapeRange>(object);
    return own || !application ? own : tv_stdptr<IKShapeRange>(selectedShapes(application->activeView()));
}

class KxFormatShapeDlg::Pane : public KxVynTpFormatting {
public:
    explicit Pane(KxFormatShapeDlg *dialog)
        : KxVynTpFormatting(nullptr, dialog)
        , m_dialog(dialog)
    {
    }
    // The qualified calls pick the level of the class hierarchy by hand: with an object the
    // override of KxVynTpFormatting is passed over in favour of KxFormattingTp. The object is
    // asked for at each call, as the pane is made in the dialog's constructor.
    FormatTargetPtr target(FormatOptionType option, bool forChange) override
    {
        return m_dialog->objParam() ? KxFormattingTp::target(option, forChange) : KxVynTpFormatting::target(option, forChange);
    }

private:
    KxFormatShapeDlg *m_dialog;
};

KxFormatShapeDlg::KxFormatShapeDlg(QWidget *parent)
    : KxFormatDlg(tr("Format Shape"), "KxFormatShapeDlg", parent)
    , m_pane(new Pane(this))
    , m_default(new QCheckBox(tr("De&fault for new objects")))
{
    setContents(m_pane, m_default);
    resize(px(420), px(620));
}

int KxFormatShapeDlg::dialogType() const
{
    return FormatShapeDialog;
}

void KxFormatShapeDlg::showFormats()
{
    const auto shapes = shapesFor(objParam());
    const drawing::AbstractShape *first = firstShape(shapes.get());
    // The first shape speaks for the whole range; without one there is nothing to take defaults
    // from.
    m_default->setEnabled(first && first->canSetDefaultProp());
    m_pane->taskpaneUpdate(envParam(), shapes.get());
}

void KxFormatShapeDlg::writeFormats()
{
    // Defaults wait for OK, unlike what the pane changes. The shape is looked up again instead of
    // being remembered from showFormats, so no pointer has to outlive an edit in between.
    if (m_default->isChecked())
        makeDefault(firstShape(shapesFor(objParam()).get()));
}

// ---------------------------------------------------------------------------------------------------------- background

KxBackgroundDlg::KxBackgroundDlg(QWidget *parent)
    : KxFormatDlg(tr("Background"), "KxBackgroundDlg", parent)
    , m_pane(new KxVynTpFormatting(nullptr, this))
{
    auto *contents = new QWidget(this);
    auto *column = new QVBoxLayout(contents);
    auto *advanced = new QGroupBox(tr("Advanced"));
    auto *offers = new QHBoxLayout(advanced);
    column->setContentsMargins({});
    column->addWidget(m_pane, 1);
    column->addWidget(advanced);
    addOffer(offers, QStringLiteral("RavOdaredOnlineTemplate"), tr("Template Background"), QStringLiteral("bgtemplateonline"),
        tr("Thousands of templates to create snazzy and distinctive presentations"));
    addOffer(offers, QStringLiteral("RavOdaredMagic"), tr("Magic Background"), QStringLiteral("bgmagic"), tr("Try for magic!"));
    // addOffer adds no button for a command it can't find, so a count of 0 hides the whole group
    // instead of leaving an empty frame.
    advanced->setVisible(offers->count());
    setContents(contents);
    resize(px(420), px(560));
}

void KxBackgroundDlg::addOffer(QBoxLayout *row, const QString &command, const QString &text, const QString &icon, const QString &tip)
{
    const KxMainWindow *window = KxApplication::currentMainWindow();
    // The button's handler keeps its own copy of this QPointer, which turns null if the command is
    // destroyed while the dialog is open.
    const QPointer<KCommand> offer = window && window->commands() ? window->commands()->findCommand(command) : nullptr;
    if (!offer)
        return;
    auto *button = new QPushButton(KApplication::loadIcon(icon), text);
    button->setToolTip(tip);
    row->addWidget(button);
    connect(button, &QPushButton::clicked, this, [=] {
        // Accepting first ends the dialog's transaction and keeps the changes made so far; the
        // command then starts outside it. The pointer is tested afterwards because closing may
        // have taken the command along.
        accept();
        if (offer)
            offer->trigger();
    });
}

int KxBackgroundDlg::dialogType() const
{
    return BackgroundDialog;
}

void KxBackgroundDlg::showFormats()
{
    m_pane->taskpaneUpdate(envParam(), nullptr);
}

// ---------------------------------------------------------------------------------------------------------------- fill

KxFillEffectsDlg::KxFillEffectsDlg(QWidget *parent)
    : KxFormatDlg(tr("Fill Effects"), "KxFillEffectsDlg", parent)
    , m_groups(new FormatGroupsHost(this, FormatShape, [this](bool forChange) {
        // Runs whenever a group asks for its target, not during construction, so it sees the
        // object that the dialog has by then.
        const auto shapes = zbase::queryInterface<IKShapeRange>(objParam());
        return shapes ? formatTargetOf(shapes.get(), FormatsFor::User)
                      : KxFormatGetter::active().target(FormatOptionShape, forChange);
    }))
{
    setContents(m_groups->page(FormatContent::Fill, this));
    resize(px(400), px(520));
}

int KxFillEffectsDlg::dialogType() const
{
    return FillEffectsDialog;
}

void KxFillEffectsDlg::showFormats()
{
    // The page connected its group to this signal, so the group reads its values again through the
    // target function above.
    Q_EMIT m_groups->updateDataRequest();
}
