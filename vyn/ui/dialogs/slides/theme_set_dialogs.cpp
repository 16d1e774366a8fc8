/*
 * Lets the user edit the colours or the fonts of a theme set and keep them under a name. The base
 * class lays out fields, name and buttons once the set has arrived as user data; the subclass
 * makes the fields, fills them from a set and reads them back. Save works on a copy, and only a
 * copy that could be stored replaces the caller's set. Until then that set keeps its old values,
 * which is what Reset goes back to.
 */
#include "vyn/ui/dialogs/slides/theme_set_dialogs.h"

#include "core/app/dialog/message_box.h"
#include "core/app/gallery/color_combo.h"
#include "core/app/style/draw_help.h"
#include "core/app/style/style.h"
#include "core/app/widgets/combo_box.h"
#include "core/runtime/name_list.h"
#include "core/text/fonts.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPainter>
#include <QPushButton>

using drawing::Color;
using drawing::ThemeColorScheme;
using drawing::ThemeFontScheme;

KThemeSetDialog::KThemeSetDialog(QWidget *parent, const QString &title)
    : KxShellDialog(parent)
    , m_name(new QLineEdit(this))
{
    setWindowTitle(title);
}

HRESULT KThemeSetDialog::dialogUpdate()
{
    // set() dereferences the user data unchecked, so nothing below may run without it. The layout
    // is made here because the constructor of the base can't reach makeFields() of the subclass.
    if (!userData())
        return E_INVALIDARG;
    auto *column = new QVBoxLayout(this);
    column->addWidget(makeFields());
    // Tab comes to it after the fields, or it would lead from the last one to Reset, which undoes them all.
    m_name->setParent(nullptr);
    m_name->setParent(this);
    auto *names = new QFormLayout;
    names->addRow(tr("&Name:"), m_name);
    column->addLayout(names);
    auto *buttons = new QDialogButtonBox(this);
    QPushButton *save = buttons->addButton(tr("&Save"), QDialogButtonBox::AcceptRole);
    buttons->addButton(QDialogButtonBox::Cancel);
    save->setDefault(true);
    // Only the fields go back; the name stays as typed.
    connect(buttons->addButton(tr("&Reset"), QDialogButtonBox::ResetRole), &QPushButton::clicked, this, [this] { show(set()); });
    connect(buttons, &QDialogButtonBox::accepted, this, &KThemeSetDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    // accept() trims the name, so spaces alone count as none here too.
    connect(m_name, &QLineEdit::textChanged, save, [save](const QString &name) { save->setEnabled(!name.trimmed().isEmpty()); });
    column->addWidget(buttons);
    column->setSizeConstraint(QLayout::SetFixedSize);
    m_name->setText(set().name);
    m_name->setFocus();
    show(set());
    return S_OK;
}

void KThemeSetDialog::accept()
{
    // A copy, so that a failure to store leaves the caller's set as it was, and the dialog open.
    ThemeSet chosen = set();
    // The name goes in before read(), which copies it into the scheme it makes.
    chosen.name = m_name->text().trimmed();
    read(chosen);
    if (FAILED(keepSet(chosen))) {
        zMessageBox(this, withNames(tr("“%1” can't be stored."), { chosen.name }), {}, BoxWarning);
        return;
    }
    set() = chosen;
    KxShellDialog::accept();
}

// ---- Colours

namespace {

/// A slide with the colours of the dialog: a title, some text, columns in the accents; light beside dark.
class ColorSample : public QWidget {
public:
    // Keeps a reference to the dialog's list, so that a paint finds the colours of that moment.
    // The list must be complete before the first paint, which indexes it by scheme colour.
    ColorSample(const QVector<KColorCombobox *> &colors, QWidget *parent)
        : QWidget(parent)
        , m_colors(colors)
    {
        // Two pages of 112 with a gap of 12: 112 + 12 + 112 = 236.
        setFixedSize(px(200), px(236));
    }

private:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        for (const bool isDark : { false, true }) {
            const auto color = [this](int index) { return m_colors[index]->currentColor().toQColor(); };
            const QRect page(0, isDark ? px(124) : 0, width(), px(112));
            const QColor ink = color(isDark ? Color::Light1 : Color::Dark1);
            painter.fillRect(page, color(isDark ? Color::Dark1 : Color::Light1));
            painter.setPen(color(isDark ? Color::Light2 : Color::Dark2));
            QFont font = this->font();
            font.setPixelSize(px(18));
            painter.setFont(font);
            painter.drawText(page.adjusted(px(12), px(8), 0, 0), KThemeSetDialog::tr("Title"));
            for (int i = 0; i < 3; ++i)
                painter.fillRect(page.left() + px(12), page.top() + px(44 + 12 * i), px(70 - 12 * i), px(3), ink);
            for (int i = 0; i < 6; ++i) {
                // The remainder makes the columns uneven: 20, 38, 56, 29, 47 and 20 high.
                const int height = px(20 + 9 * ((i * 2) % 5));
                painter.fillRect(page.left() + px(100 + 14 * i), page.bottom() - px(14) - height, px(11), height, color(Color::Accent1 + i));
            }
            font.setPixelSize(px(11));
            font.setUnderline(true);
            painter.setFont(font);
            painter.setPen(color(Color::Hyperlink));
            painter.drawText(page.adjusted(px(12), 0, 0, -px(8)), Qt::AlignLeft | Qt::AlignBottom, KThemeSetDialog::tr("Link"));
            KDrawHelper::drawBorder(&painter, page, KAppSkin::instance()->colors().line);
        }
    }
    const QVector<KColorCombobox *> &m_colors;
};

}

KxEditColorSchemeDlg::KxEditColorSchemeDlg(QWidget *parent)
    : KThemeSetDialog(parent, tr("Edit Color Scheme"))
{
}

QWidget *KxEditColorSchemeDlg::makeFields()
{
    // In the order of Color::SchemeColor, because show() and read() use the row number as the
    // scheme colour. A row moved here alone would store its colour in the place of another.
    const QString names[] = { tr("Text/Background - Dark 1"), tr("Text/Background - Light 1"), tr("Text/Background - Dark 2"),
        tr("Text/Background - Light 2"), tr("Accent 1"), tr("Accent 2"), tr("Accent 3"), tr("Accent 4"), tr("Accent 5"), tr("Accent 6"),
        tr("Hyperlink"), tr("Followed Hyperlink") };
    auto *fields = new QWidget(this);
    auto *grid = new QGridLayout(fields);
    grid->setContentsMargins({});
    for (int i = 0; i < int(std::size(names)); ++i) {
        auto *label = new QLabel(names[i], fields);
        m_colors.append(new KColorCombobox(fields));
        label->setBuddy(m_colors.last());
        grid->addWidget(label, i, 0);
        grid->addWidget(m_colors.last(), i, 1);
    }
    m_sample = new ColorSample(m_colors, fields);
    grid->addWidget(m_sample, 0, 2, int(std::size(names)), 1, Qt::AlignTop);
    for (KColorCombobox *color : m_colors)
        connect(color, &KColorCombobox::currentColorChanged, m_sample, QOverload<>::of(&QWidget::update));
    return fields;
}

void KxEditColorSchemeDlg::show(const ThemeSet &set)
{
    const drawing::SchemeColorInterpreter theme(set.colors.get(), nullptr);
    for (int i = 0; i < m_colors.size(); ++i)
        m_colors[i]->setCurrentColor(theme.toRgb(set.colors->getColor(Color::SchemeColor(i))), false);
    m_sample->update();
}

void KxEditColorSchemeDlg::read(ThemeSet &set) const
{
    // A new scheme, so that the one the caller's set points to isn't changed before the new one is
    // stored.
    auto colors = std::make_shared<ThemeColorScheme>();
    // rgb() has the alpha in its top byte; the mask takes it off, so 0xffff0000 becomes
    // 0x00ff0000.
    for (int i = 0; i < m_colors.size(); ++i)
        colors->setColor(Color::SchemeColor(i), Color::fromRgb(m_colors[i]->currentColor().toQColor().rgb() & RGB_MASK));
    colors->setName(set.name);
    set.colors = colors;
}

// ---- Fonts

static QString shownFamily(const KFontComboBoxEx *box)
{
    // Without an installed family for the chosen name, the samples and the test for Han characters
    // use its substitute.
    const QString installed = TxFonts::installedFamily(box->family());
    return installed.isEmpty() ? TxFonts::substitute(box->family()) : installed;
}

KxEditFontSchemeDlg::KxEditFontSchemeDlg(QWidget *parent)
    : KThemeSetDialog(parent, tr("Edit Theme Fonts"))
{
}

QWidget *KxEditFontSchemeDlg::makeFields()
{
    auto *fields = new QWidget(this);
    auto *form = new QFormLayout(fields);
    form->setContentsMargins({});
    auto *sample = new QLabel(tr("Heading"), fields), *text = new QLabel(tr("Body text body text body text."), fields);
    // Adds a row with a font box and ties a sample to it. The inner lambda captures by value, as
    // box and size are gone when this one returns.
    const auto add = [&](const QString &name, QLabel *shown, int size) {
        auto *box = new KFontComboBoxEx(fields);
        form->addRow(name, box);
        connect(box, &QComboBox::currentTextChanged, shown, [=] {
            shown->setFont(TxFonts::font(shownFamily(box), px(size), false, false));
        });
        return box;
    };
    m_headings = add(tr("&Heading font:"), sample, 24);
    m_body = add(tr("&Body font:"), text, 14);
    form->addRow(sample);
    form->addRow(text);
    return fields;
}

void KxEditFontSchemeDlg::show(const ThemeSet &set)
{
    m_headings->selectFont(set.fonts->majorFont().latinFont().typeface);
    m_body->selectFont(set.fonts->minorFont().latinFont().typeface);
}

void KxEditFontSchemeDlg::read(ThemeSet &set) const
{
    // Starts from a copy of the set's fonts, so that what the two boxes don't decide is kept.
    auto fonts = std::make_shared<ThemeFontScheme>(*set.fonts);
    const auto with = [](drawing::FontCollection all, const KFontComboBoxEx *box) {
        // The first CJK unified ideograph stands for all of them. A font that has it becomes the
        // East Asian one as well; otherwise the East Asian font stays what it was. The family
        // tested is the one shown, but the name stored is the one in the box.
        constexpr uint32_t AnyHan = 0x4E00;
        const drawing::FontCollection::Font font(box->family());
        all.setLatinFont(font);
        if (TxFonts::hasCharacter(shownFamily(box), AnyHan))
            all.setEastAsianFont(font);
        return all;
    };
    fonts->setMajorFont(with(fonts->majorFont(), m_headings));
    fonts->setMinorFont(with(fonts->minorFont(), m_body));
    fonts->setName(set.name);
    set.fonts = fonts;
}
