#include "vyn/ui/dialogs/format/format_dialogs.h"

#include "core/app/application/application.h"
#include "core/app/command/format_helper.h"
#include "core/app/style/style.h"
#include "core/app/taskpane/format_fill.h"
#include "core/drawing/shape_range.h"
#include "core/edit/selected_formats.h"
#include "core/layer/application.h"
#include "core/layer/format_guard.h"
#include "vyn/commands/design/format_dialogs.h"
#include "vyn/ui/formatting/formatting_pane.h"

#include <QDialogButtonBox>
#include <QVBoxLayout>

using zbase::tv_stdptr;

KxFormatDlg::KxFormatDlg(const QString &title, const char *name, QWidget *parent)
    : KxShellDialog(parent)
{
    setWindowTitle(title);
    setWndClassName(this, name);
}

void KxFormatDlg::setContents(QWidget *contents)
{
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto *column = new QVBoxLayout(this);
    column->addWidget(contents, 1);
    column->addWidget(buttons);
}

HRESULT KxFormatDlg::dialogUpdate()
{
    if (!std::exchange(m_open, true))
        KFormatStaticTransGuard::instance().begin(KxApplication::coreApplication());
    showFormats();
    return S_OK;
}

void KxFormatDlg::done(int result)
{
    if (std::exchange(m_open, false)) {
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
    // The background shows through shapes only.
    if (auto *fill = qobject_cast<KxFormatGroupContent_Fill *>(group)) {
        fill->initUi();
        fill->setFillTypeVisible(KxFormatGroupContent_Fill::BackgroundFill, formatTypes() == FormatTypes(FormatShape));
    }
    return page;
}

// -------------------------------------------------------------------------------------------------------------- shapes

/// What the dialog was opened for, else what is selected.
static tv_stdptr<IKShapeRange> shapesFor(IUnknown *object)
{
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
{
    setContents(m_pane);
    resize(px(420), px(620));
}

int KxFormatShapeDlg::dialogType() const
{
    return FormatShapeDialog;
}

void KxFormatShapeDlg::showFormats()
{
    m_pane->taskpaneUpdate(envParam(), shapesFor(objParam()).get());
}

// ---------------------------------------------------------------------------------------------------------- background

KxBackgroundDlg::KxBackgroundDlg(QWidget *parent)
    : KxFormatDlg(tr("Background"), "KxBackgroundDlg", parent)
    , m_pane(new KxVynTpFormatting(nullptr, this))
{
    setContents(m_pane);
    resize(px(420), px(560));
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
    Q_EMIT m_groups->updateDataRequest();
}
