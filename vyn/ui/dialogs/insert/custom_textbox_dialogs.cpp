/*
 * Two small dialogs for text boxes that people keep for later use. The first takes a name and
 * stores the shape under it; the second only explains how to start, with a painted example. The
 * first gets the shape and a proposed name as a TextBoxToKeep through userData(), which
 * dialogUpdate reads for the name and accept for the shape, so it has to stay alive until the
 * dialog closes.
 */
#include "vyn/ui/dialogs/insert/custom_textbox_dialogs.h"

#include "core/app/application/application.h"
#include "core/app/popup/toast.h"
#include "core/app/style/style.h"
#include "vyn/application/text_boxes/text_box_data.h"
#include "vyn/commands/insert/text_boxes.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPainter>
#include <QPushButton>
#include <QVBoxLayout>

KxAddCustomTextboxDlg::KxAddCustomTextboxDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_name(new QLineEdit(this))
    , m_hint(new QLabel(this))
    , m_buttons(new QDialogButtonBox(this))
{
    setWindowTitle(tr("Create custom textbox"));
    auto *label = new QLabel(tr("Type name here(up to 8 words)"), this);
    label->setBuddy(m_name);
    // Counts characters and also cuts what setText puts in: a proposed "Text box 12" becomes "Text
    // box".
    m_name->setMaxLength(8);
    m_name->setMinimumWidth(px(320));
    m_buttons->addButton(tr("Save"), QDialogButtonBox::AcceptRole)->setDefault(true);
    m_buttons->addButton(tr("Cancel"), QDialogButtonBox::RejectRole);
    auto *column = new QVBoxLayout(this);
    column->addWidget(label);
    column->addWidget(m_name);
    column->addWidget(m_hint);
    column->addWidget(m_buttons);
    // The dialog follows the size of its contents, so it fits again when the hint changes to a
    // text of another length.
    column->setSizeConstraint(QLayout::SetFixedSize);
    showNameHint(false);
    // textEdited comes from typing only, so the name that dialogUpdate fills in doesn't pass here.
    // The first button is Save, the only one with the accept role.
    connect(m_name, &QLineEdit::textEdited, this, [this](const QString &name) {
        m_buttons->buttons().first()->setEnabled(!name.isEmpty());
        if (name.isEmpty())
            showNameHint(false);
    });
    connect(m_buttons, &QDialogButtonBox::accepted, this, &KxAddCustomTextboxDlg::accept);
    connect(m_buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

int KxAddCustomTextboxDlg::dialogType() const
{
    return AddCustomTextboxDialog;
}

HRESULT KxAddCustomTextboxDlg::dialogUpdate()
{
    if (const auto *kept = static_cast<const TextBoxToKeep *>(userData()))
        m_name->setText(kept->name);
    // Typing then replaces the proposed name at once.
    m_name->selectAll();
    return S_OK;
}

void KxAddCustomTextboxDlg::showNameHint(bool isTaken)
{
    m_hint->setText(isTaken ? tr("Duplicate name, please edit") : tr("After completion, created can be used in the Insert - Textbox"));
}

void KxAddCustomTextboxDlg::accept()
{
    const auto *kept = static_cast<const TextBoxToKeep *>(userData());
    // Save is still enabled when the dialog opens with an empty name, as nothing has been typed
    // yet; the dialog then simply stays open.
    if (m_name->text().isEmpty() || !kept)
        return;
    TextBoxDataMgr &boxes = TextBoxDataMgr::instance();
    HRESULT hr = boxes.addUserTextBoxFromShape(m_name->text(), kept->shape);
    // E_INVALIDARG is taken to mean that the name is in use. The dialog stays open for another
    // one, and nothing is saved.
    if (hr == E_INVALIDARG)
        return showNameHint(true);
    if (SUCCEEDED(hr))
        hr = boxes.save();
    // Shown only when both adding and saving worked, and on the parent, because this dialog is
    // about to close.
    if (SUCCEEDED(hr))
        KLiteToastWidget::showTip(parentWidget(), tr("Created successfully"), KApplication::loadIcon(QStringLiteral("ToastSuccess")), 3000);
    KxShellDialog::accept();
}

/// A selected text box with the button that keeps it.
static QPixmap samplePreview(const QWidget *of)
{
    const double scale = of->devicePixelRatioF(), unit = px(1);
    const QString words = KxFirstAddCustomTextboxDlg::tr("Text box"), save = KxFirstAddCustomTextboxDlg::tr("Save");
    const QPalette colors = of->palette();
    const QColor accent = colors.color(QPalette::Highlight);
    // The pixmap has real pixels, while painting uses logical ones: with px(1) as 1 and a ratio of
    // 2 it is 816 by 184, yet the coordinates below still run to 408 by 92.
    QPixmap picture(QSize(px(408), px(92)) * scale);
    picture.setDevicePixelRatio(scale);
    picture.fill(colors.color(QPalette::Base));
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    // Both rectangles have their middle at 46, half of the height of 92, so the button stands
    // level with the box.
    const QRectF box(90 * unit, 24 * unit, 150 * unit, 44 * unit), button(262 * unit, 32 * unit, 64 * unit, 28 * unit);
    painter.setPen(QPen(accent, unit));
    painter.drawRect(box);
    painter.setBrush(colors.color(QPalette::Base));
    // Three by three points without the centre give the eight handles. They come after the frame
    // and are filled, so they cover its line.
    for (const double x : { box.left(), box.center().x(), box.right() }) {
        for (const double y : { box.top(), box.center().y(), box.bottom() }) {
            if (QPointF(x, y) != box.center())
                painter.drawEllipse(QPointF(x, y), 3 * unit, 3 * unit);
        }
    }
    painter.setPen(colors.color(QPalette::Text));
    painter.drawText(box, Qt::AlignCenter, words);
    painter.setPen(Qt::NoPen);
    painter.setBrush(accent);
    painter.drawRoundedRect(button, 4 * unit, 4 * unit);
    painter.setPen(colors.color(QPalette::HighlightedText));
    painter.drawText(button, Qt::AlignCenter, save);
    return picture;
}

KxFirstAddCustomTextboxDlg::KxFirstAddCustomTextboxDlg(QWidget *parent)
    : KxShellDialog(parent)
{
    setWindowTitle(tr("Create custom textbox"));
    auto *text = new QLabel(tr("Select a text box and click Save to create your own text box"), this);
    auto *preview = new QLabel(this);
    preview->setObjectName(QStringLiteral("labelPreview"));
    preview->setPixmap(samplePreview(this));
    auto *buttons = new QDialogButtonBox(this);
    buttons->addButton(tr("Ok"), QDialogButtonBox::AcceptRole);
    auto *column = new QVBoxLayout(this);
    column->addWidget(text);
    column->addWidget(preview);
    column->addWidget(buttons);
    column->setSizeConstraint(QLayout::SetFixedSize);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
}

int KxFirstAddCustomTextboxDlg::dialogType() const
{
    return FirstCustomTextboxDialog;
}
