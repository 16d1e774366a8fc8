/*
 * Lets the user choose bullets or numbers for the selected texts and writes back what was decided.
 * dialogUpdate() fills the fields from the current list format and remembers in m_shown what they
 * then say. showType() shows and enables the fields that suit the chosen kind. accept() compares
 * the fields with m_shown, so that size and colour the user left alone stay unset in the format
 * passed on.
 */
#include "core/app/dialog/bullets_dialog.h"

#include "core/app/application/application.h"
#include "core/app/dialog/text_dialogs.h"
#include "core/app/gallery/color_combo.h"
#include "core/app/widgets/widgets.h"
#include "core/layer/format_guard.h"
#include "core/text/numbering.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QSpinBox>

KxBulletsNumberingDlg::KxBulletsNumberingDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_type(new KComboBox(this))
    , m_character(new KComboBox(this))
    , m_style(new KComboBox(this))
    , m_characterLabel(new QLabel(tr("C&haracter"), this))
    , m_styleLabel(new QLabel(tr("&Format"), this))
    , m_firstLabel(new QLabel(tr("&Start at"), this))
    , m_first(new QSpinBox(this))
    , m_size(new KDoubleSpinBoxBase(this))
    , m_color(new KColorCombobox(this))
{
    setWindowTitle(tr("Bullets and Numbering"));
    setWndClassName(this, "KxBulletsNumberingDlg");
    m_type->addItem(tr("None"), TxNoList);
    m_type->addItem(tr("Bullet"), TxBulletList);
    m_type->addItem(tr("Number"), TxNumberList);
    m_character->setEditable(true);
    m_character->lineEdit()->setMaxLength(1);
    // The loop runs over the array of the literal, including its closing null character. That last
    // round is what adds the "*" entry.
    for (const char16_t character :
        u"\u2022\u25E6\u25CF\u25CB\u25AA\u25A0\u25A1\u2751\u2756\u27A2\u2192\u2713\u2605\u2013")
        m_character->addItem(character ? QString(QChar(character)) : QStringLiteral("*"));
    // Styles are numbered without gaps.
    constexpr int MostStyles = 64;
    for (int style = 0; style < MostStyles; ++style) {
        const QString first = numberText(style, 1);
        if (!first.isEmpty() && m_style->findText(first + QLatin1Char(' '), Qt::MatchStartsWith) < 0)
            m_style->addItem(
                first + QLatin1Char(' ') + numberText(style, 2) + QLatin1Char(' ') + numberText(style, 3), style);
    }
    m_type->setMinimumContentsLength(28);
    m_first->setRange(1, 32767);
    m_size->setRange(25, 400);
    m_size->setDecimals(0);
    m_size->setSuffix(tr("% of text"));

    auto *form = new QFormLayout(this);
    form->addRow(tr("&Kind"), m_type);
    form->addRow(m_characterLabel, m_character);
    form->addRow(m_styleLabel, m_style);
    form->addRow(m_firstLabel, m_first);
    form->addRow(tr("Si&ze"), m_size);
    form->addRow(tr("&Color"), m_color);
    m_characterLabel->setBuddy(m_character);
    m_styleLabel->setBuddy(m_style);
    m_firstLabel->setBuddy(m_first);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    form->addRow(buttons);
    connect(m_type, QOverload<int>::of(&QComboBox::currentIndexChanged), this, &KxBulletsNumberingDlg::showType);
    connect(m_color, &KColorCombobox::currentColorChanged, this, [this] { m_colorChosen = true; });
    connect(buttons, &QDialogButtonBox::accepted, this, &KxBulletsNumberingDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    layout()->setSizeConstraint(QLayout::SetFixedSize);
}

// For "None" the character field stays visible but is disabled together with size and colour; the
// number fields appear for numbered lists alone.
void KxBulletsNumberingDlg::showType()
{
    const int type = m_type->currentData().toInt();
    for (QWidget *widget : { static_cast<QWidget *>(m_characterLabel), static_cast<QWidget *>(m_character) })
        widget->setVisible(type != TxNumberList);
    for (QWidget *widget : { static_cast<QWidget *>(m_styleLabel), static_cast<QWidget *>(m_style),
             static_cast<QWidget *>(m_firstLabel), static_cast<QWidget *>(m_first) })
        widget->setVisible(type == TxNumberList);
    for (QWidget *widget :
        { static_cast<QWidget *>(m_character), static_cast<QWidget *>(m_size), static_cast<QWidget *>(m_color) })
        widget->setEnabled(type != TxNoList);
}

HRESULT KxBulletsNumberingDlg::dialogUpdate()
{
    // Fails before a field is touched when there is no text to format.
    const TextTarget text = textsToFormat(objParam());
    if (text.isEmpty())
        return E_FAIL;
    const TxListFormat now = txListOf(text);
    // The caller may pass a kind to preselect through userData(). 0 means no wish, and the kind of
    // the text is shown.
    const int wanted = userData() ? *static_cast<const int *>(userData()) : 0;
    m_character->setEditText(
        now.type == TxBulletList && now.sign > 0 ? QString(QChar(now.sign)) : QStringLiteral("\u2022"));
    // Looks for the style number stored with the entry, not for its position. A style that isn't
    // in the list gives -1, which qMax turns into the first entry.
    m_style->setCurrentIndex(qMax(0, m_style->findData(now.type == TxNumberList ? now.sign : 3)));
    m_first->setValue(now.first);
    // The format holds a factor and the field a percentage: 0.75 shows as 75, and a missing size
    // as 100.
    m_size->setValue(double(now.size.value_or(1)) * 100);
    if (now.color)
        m_color->setCurrentColor(*now.color, false);
    // The list of kinds has no entry for picture lists, so they appear as bullets.
    m_type->setCurrentIndex(m_type->findData(wanted ? wanted
            : now.type == TxPictureList             ? int(TxBulletList)
                                                    : now.type));
    // Called directly because currentIndexChanged isn't emitted when the index was already the
    // right one.
    showType();
    // Read back from the fields rather than taken from the text, because the fields round. A size
    // of 0.333 shows as 33, and comparing with 0.333 later would look like a change by the user.
    m_shown = format();
    // The real kind, not the shown one. A preselected kind or a picture list shown as bullets
    // therefore counts as a change in accept().
    m_shown.type = now.type;
    m_shown.font = now.font;
    // Cleared last, since filling the colour field above may have set it.
    m_colorChosen = false;
    return S_OK;
}

TxListFormat KxBulletsNumberingDlg::format() const
{
    TxListFormat format;
    format.type = m_type->currentData().toInt();
    const QString character = m_character->currentText();
    // The meaning of sign depends on the kind: a style number for numbered lists, otherwise the
    // UTF-16 code of the character, such as 8226 for the round bullet, or -1 when the field is
    // empty.
    format.sign = format.type == TxNumberList ? m_style->currentData().toInt()
        : character.isEmpty()                 ? -1
                                              : int(character.at(0).unicode());
    format.first = m_first->value();
    format.size = float(m_size->value() / 100);
    return format;
}

void KxBulletsNumberingDlg::accept()
{
    TxListFormat format = this->format();
    // What stays as it was may follow the style.
    if (format.size == m_shown.size)
        format.size.reset();
    // Goes by the flag, not by comparing colours, so choosing the colour already shown can still
    // set it explicitly.
    if (m_colorChosen)
        format.color = m_color->currentColor();
    // The characters offered here are in every font, those of symbol fonts are not.
    if (format.type == TxBulletList && (m_shown.type != TxBulletList || format.sign != m_shown.sign))
        format.font = QStringLiteral("Arial");
    KFormatTransGuard step(KxApplication::coreApplication(), tr("Bullets and Numbering"), true);
    step.start();
    // Fetched anew, because dialogUpdate() keeps just the format and not the texts.
    const TextTarget text = textsToFormat(objParam(), true);
    text.editAndFit([&] { return txSetList(text, format); });
    step.commit();
    KxShellDialog::accept();
}
