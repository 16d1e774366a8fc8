/*
 * Lets people set the two link colors and the underline, and hands the choice back through the
 * KVynHyperLinkData passed as user data. dialogUpdate fills the controls from that record, and
 * apply overwrites it when one of the two apply buttons is clicked. Cancel leads to reject, which
 * leaves the record as it was.
 */
#include "vyn/ui/dialogs/insert/link_color_dialog.h"

#include "core/app/dialog/control_names.h"
#include "core/app/gallery/color_combo.h"
#include "core/app/gallery/shape_sample.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QPushButton>
#include <QRadioButton>

KxHyperlinkColorDlg::KxHyperlinkColorDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_link(new KColorCombobox(this))
    , m_visited(new KColorCombobox(this))
    , m_underlined(new QRadioButton(tr("Link &Underlined")))
    , m_plain(new QRadioButton(tr("Link &Without Underline")))
{
    setWindowTitle(tr("Hyperlink Color"));
    setWndClassName(this, "KxHyperlinkColorDlg");
    auto *colors = new QGroupBox(tr("Color"), this);
    auto *form = new QFormLayout(colors);
    form->addRow(tr("&Hyperlink Color"), m_link);
    form->addRow(tr("&Visited Hyperlink Color"), m_visited);
    auto *lines = new QGroupBox(tr("Underline"), this);
    auto *row = new QHBoxLayout(lines);
    row->addWidget(m_underlined);
    row->addWidget(m_plain);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Cancel, this);
    // Both buttons carry AcceptRole, so the box's accepted signal could not tell one from the
    // other. Each click is therefore connected by itself below.
    QPushButton *single = buttons->addButton(tr("Apply To &Current"), QDialogButtonBox::AcceptRole);
    QPushButton *all = buttons->addButton(tr("Apply To &All"), QDialogButtonBox::AcceptRole);
    single->setDefault(true);
    auto *column = new QVBoxLayout(this);
    for (QWidget *part : { static_cast<QWidget *>(colors), static_cast<QWidget *>(lines), static_cast<QWidget *>(buttons) })
        column->addWidget(part);
    // Ties the dialog to the size its layout asks for, so it cannot be resized by hand.
    column->setSizeConstraint(QLayout::SetFixedSize);
    nameControls({ { "linkColorBox", m_link }, { "folHlinkColorBox", m_visited }, { "underlineRadio", m_underlined }, { "noUnderlineRadio", m_plain },
        { "buttonSingle", single }, { "buttonAll", all } });
    connect(single, &QPushButton::clicked, this, &KxHyperlinkColorDlg::applySingleHyperlink);
    connect(all, &QPushButton::clicked, this, &KxHyperlinkColorDlg::applyAllHyperlink);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

HRESULT KxHyperlinkColorDlg::dialogUpdate()
{
    const auto *look = static_cast<const KVynHyperLinkData *>(userData());
    if (!look)
        return E_INVALIDARG;
    const drawing::SchemeColorInterpreter theme = activeColorScheme();
    const auto show = [&](KColorCombobox *box, const QColor &own, drawing::Color::SchemeColor usual) {
        // An invalid color means that the link has none of its own, so the box falls back to the
        // color that the active scheme gives for this role.
        box->setCurrentColor(own.isValid() ? own : theme.toRgb(drawing::Color(usual)), false);
    };
    show(m_link, look->linkColor, drawing::Color::Hyperlink);
    show(m_visited, look->visitedLinkColor, drawing::Color::FollowedHyperlink);
    (look->isUnderlined ? m_underlined : m_plain)->setChecked(true);
    return S_OK;
}

void KxHyperlinkColorDlg::apply(bool toAll)
{
    // The values go in by position, so their order must follow the fields of KVynHyperLinkData.
    // Without user data nothing is written, yet the dialog still closes as accepted.
    if (auto *look = static_cast<KVynHyperLinkData *>(userData()))
        *look = { m_link->currentColor().toQColor(), m_visited->currentColor().toQColor(), m_underlined->isChecked(), toAll };
    accept();
}
