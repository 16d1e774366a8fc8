/*
 * Shows the character formats that a stretch of text has in common and writes back what the user
 * altered. dialogUpdate walks the runs and folds each property into one value or a mark for mixed,
 * and show puts these into the widgets. fields reads the widgets back in the same form, once after
 * loading, to be kept in m_shown, and once in accept, which sets only the differences on the runs.
 * Colour goes another way: its combo box holds it, and m_colorChosen decides whether it is
 * written. dialogUpdate has to succeed before accept, which indexes m_shown.effects by the table
 * of effects.
 */
#include "core/app/dialog/font_dialog.h"

#include "core/app/application/application.h"
#include "core/app/dialog/text_dialogs.h"
#include "core/app/gallery/color_combo.h"
#include "core/app/widgets/widgets.h"
#include "core/base/strings.h"
#include "core/drawing/fill.h"
#include "core/layer/format_guard.h"
#include "core/runtime/typed_number.h"
#include "core/text/fonts.h"
#include "core/text/text_format.h"
#include "core/text/text_ids.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGridLayout>
#include <QGroupBox>
#include <QLineEdit>

#include <cmath>

namespace {

// Mixed lies outside the ranges of both spin boxes, -100 to 100 and -500 to 500, so no typed value
// can be mistaken for it. -1 would not do here, being a real offset and a real spacing. MostSize
// is in points.
constexpr double Mixed = -1000, MostSize = 4000;
// Fractions, as SetPosition takes them; the offset box shows them as 30 and -25 per cent.
constexpr float Superscript = 0.3f, Subscript = -0.25f;

// Binds a tick box to its getter and setter, so that loading and saving are plain loops over the
// table.
struct Effect {
    const char *text;
    HRESULT (IKTextFont::*get)(int *);
    HRESULT (IKTextFont::*set)(int);
};
// The place in this table is also the index into m_effects and Fields::effects, and the first four
// must keep the order of the enum below. The boxes fill two columns, so six entries take rows 0 to
// 2; a seventh would land in row 3, on Superscript.
const Effect kEffects[] = {
    { QT_TRANSLATE_NOOP("KxFontDlg", "Stri&kethrough"), &IKTextFont::GetStrikeThrough, &IKTextFont::SetStrikeThrough },
    { QT_TRANSLATE_NOOP("KxFontDlg", "&Double strikethrough"), &IKTextFont::GetDoubleStrikeThrough,
        &IKTextFont::SetDoubleStrikeThrough },
    { QT_TRANSLATE_NOOP("KxFontDlg", "S&mall caps"), &IKTextFont::GetSmallCaps, &IKTextFont::SetSmallCaps },
    { QT_TRANSLATE_NOOP("KxFontDlg", "&All caps"), &IKTextFont::GetAllCaps, &IKTextFont::SetAllCaps },
    { QT_TRANSLATE_NOOP("KxFontDlg", "S&hadow"), &IKTextFont::GetShadow, &IKTextFont::SetShadow },
    { QT_TRANSLATE_NOOP("KxFontDlg", "E&qualize character height"), &IKTextFont::GetEqualizeCharHeight,
        &IKTextFont::SetEqualizeCharHeight },
};
enum { Strike, DoubleStrike, SmallCaps, AllCaps };

// The type travels as item data, so the order here matters on screen only. A type that isn't
// listed shows as no choice, and stays in the text unless the user picks another.
const struct {
    const char *text;
    int type;
} kUnderlines[] = { { QT_TRANSLATE_NOOP("KxFontDlg", "(none)"), TxUnderlineNone },
    { QT_TRANSLATE_NOOP("KxFontDlg", "Single line"), TxUnderlineSingle },
    { QT_TRANSLATE_NOOP("KxFontDlg", "Words only"), TxUnderlineWords },
    { QT_TRANSLATE_NOOP("KxFontDlg", "Double line"), TxUnderlineDouble },
    { QT_TRANSLATE_NOOP("KxFontDlg", "Thick line"), TxUnderlineHeavy },
    { QT_TRANSLATE_NOOP("KxFontDlg", "Dotted line"), TxUnderlineDotted },
    { QT_TRANSLATE_NOOP("KxFontDlg", "Dashed line"), TxUnderlineDash },
    { QT_TRANSLATE_NOOP("KxFontDlg", "Long dashes"), TxUnderlineDashLong },
    { QT_TRANSLATE_NOOP("KxFontDlg", "Dots and dashes"), TxUnderlineDotDash },
    { QT_TRANSLATE_NOOP("KxFontDlg", "Wavy line"), TxUnderlineWave },
    { QT_TRANSLATE_NOOP("KxFontDlg", "Double wavy line"), TxUnderlineWaveDouble } };

// The string from GetName belongs to the caller, so it is converted and then freed here.
// SysFreeString accepts null, should the call set nothing.
QString nameOf(IKTextFont *font, int slot)
{
    BSTR name = nullptr;
    font->GetName(&name, slot);
    const QString text = bstrToQString(name);
    SysFreeString(name);
    return text;
}

// Folds the value of the next run into the common one. The first run sets it; a differing one
// turns it into the mark, which then stays as long as no real value equals it. Styles 1, 1, 0, 1
// give 1, 1, -1, -1.
template <class Value>
void join(bool first, Value &common, const Value &value, const Value &mixed)
{
    common = first || common == value ? value : mixed;
}

KFontComboBoxEx *fontBox(QWidget *parent)
{
    auto *box = new KFontComboBoxEx(parent);
    box->setEditable(true);
    return box;
}

}

KxFontDlg::KxFontDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_latin(fontBox(this))
    , m_asian(fontBox(this))
    , m_style(new KComboBox(this))
    , m_size(new KComboBox(this))
    , m_underline(new KComboBox(this))
    , m_color(new KColorCombobox(this))
    , m_offset(new KDoubleSpinBoxBase(this))
    , m_spacing(new KDoubleSpinBoxBase(this))
{
    setWindowTitle(tr("Font"));
    setWndClassName(this, "KxFontDlg");
    // The index serves as the bits of Fields::style: 1 is bold, 2 italic, 3 both. Another order
    // here would write the wrong styles.
    m_style->addItems({ tr("Regular"), tr("Bold"), tr("Italic"), tr("Bold Italic") });
    m_size->setEditable(true);
    for (const int size : { 8, 9, 10, 12, 14, 16, 18, 20, 24, 28, 32, 36, 40, 44, 48, 54, 60, 66, 72, 80, 88, 96 })
        m_size->addItem(QString::number(size));
    for (const auto &underline : kUnderlines)
        m_underline->addItem(tr(underline.text), underline.type);
    m_offset->setRange(-100, 100);
    m_offset->setDecimals(0);
    m_offset->setSuffix(tr("%"));
    m_spacing->setRange(-500, 500);
    m_spacing->setDecimals(1);
    m_spacing->setSuffix(tr(" pt"));

    auto *column = new QVBoxLayout(this);
    const auto section = [&](const QString &title) {
        auto *group = new QGroupBox(title, this);
        column->addWidget(group);
        return group;
    };
    auto *text = new QFormLayout(section(tr("Text")));
    text->addRow(tr("&Latin text font"), m_latin);
    text->addRow(tr("A&sian text font"), m_asian);
    text->addRow(tr("Font st&yle"), m_style);
    text->addRow(tr("Si&ze"), m_size);
    text->addRow(tr("Font &color"), m_color);
    text->addRow(tr("&Underline style"), m_underline);
    auto *effects = new QGridLayout(section(tr("Effects")));
    auto *superscript = new QCheckBox(tr("Su&perscript"), this), *subscript = new QCheckBox(tr("Su&bscript"), this);
    for (const Effect &effect : kEffects) {
        auto *box = new QCheckBox(tr(effect.text), this);
        effects->addWidget(box, m_effects.size() / 2, m_effects.size() % 2);
        m_effects.append(box);
    }
    effects->addWidget(superscript, 3, 0);
    effects->addWidget(subscript, 3, 1);
    auto *position = new QFormLayout(section(tr("Position and spacing")));
    position->addRow(tr("O&ffset from the line"), m_offset);
    position->addRow(tr("Space bet&ween characters"), m_spacing);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    column->addWidget(buttons);
    column->setSizeConstraint(QLayout::SetFixedSize);

    // Of these pairs a character has one at most.
    const auto exclude = [this](QCheckBox *a, QCheckBox *b) {
        for (const auto &[one, other] : { std::make_pair(a, b), std::make_pair(b, a) }) {
            // clicked comes from the user and not from setChecked, so loading a text doesn't set
            // this off, nor does unticking the other box call back.
            connect(one, &QCheckBox::clicked, this, [one = one, other = other] {
                // Showing a mixed value made the box tristate. With the first click the user has
                // decided, and from then on it switches between on and off only.
                one->setTristate(false);
                if (one->isChecked())
                    other->setChecked(false);
            });
        }
    };
    exclude(m_effects[Strike], m_effects[DoubleStrike]);
    exclude(m_effects[SmallCaps], m_effects[AllCaps]);
    // These two boxes hold no value of their own. A click puts 30, -25 or 0 into the offset, and
    // the handler below ticks them by its sign, so a typed 12 shows as superscript. It ends there,
    // since setChecked emits no clicked.
    for (auto &[box, offset] : { std::make_pair(superscript, Superscript), std::make_pair(subscript, Subscript) }) {
        connect(box, &QCheckBox::clicked, this,
            [this, offset = offset](bool on) { m_offset->setValue(on ? double(offset) * 100 : 0); });
    }
    connect(m_offset, QOverload<double>::of(&QDoubleSpinBox::valueChanged), this, [=](double offset) {
        superscript->setChecked(offset > 0);
        subscript->setChecked(offset < 0);
    });
    connect(m_color, &KColorCombobox::currentColorChanged, this, [this] { m_colorChosen = true; });
    connect(buttons, &QDialogButtonBox::accepted, this, &KxFontDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

// Without a single run it returns E_FAIL and leaves the widgets as they were.
HRESULT KxFontDlg::dialogUpdate()
{
    Fields all;
    // Sized beforehand, because join writes to the effects by index.
    all.effects.fill(-1, int(std::size(kEffects)));
    bool first = true;
    textsToFormat(objParam()).readRuns([&](IKTextFont *font, const TextPiece &) {
        int bold = 0, italic = 0, size = 0, underline = 0;
        float offset = 0, spacing = 0;
        font->GetBold(&bold);
        font->GetItalic(&italic);
        font->GetSize(&size);
        font->GetUnderlineType(&underline);
        font->GetPosition(&offset);
        font->GetSpacing(&spacing);
        join(first, all.latin, nameOf(font, IKTextFont::Latin), QString());
        join(first, all.asian, nameOf(font, IKTextFont::Asian), QString());
        join(first, all.style, (bold ? 1 : 0) | (italic ? 2 : 0), -1);
        // Sizes come in twentieths of a point: 240 is 12 pt.
        join(first, all.size, size / 20.0, -1.0);
        join(first, all.underline, underline, -1);
        // Whole per cents are all the spin box can show, so runs at 0.3 and 0.301 count as equal,
        // both 30.
        join(first, all.offset, std::round(double(offset) * 100), Mixed);
        // Spacing comes in hundredths of a point: 150 is 1.5 pt.
        join(first, all.spacing, double(spacing) / 100, Mixed);
        for (int i = 0; i < all.effects.size(); ++i) {
            int on = 0;
            (font->*kEffects[i].get)(&on);
            join(first, all.effects[i], on ? 1 : 0, -1);
        }
        // Here the combo box itself keeps the common value: the first run sets it, and later ones
        // are compared with it.
        const KThemeColorItem color(font->GetTextFill().color());
        if (first)
            m_color->setCurrentColor(color, false);
        else if (!(color == m_color->currentColor()))
            m_color->setMixed();
        first = false;
        return S_OK;
        });
    if (first)
        return E_FAIL;
    show(all);
    // Setting the colour above may have raised the flag; only what comes after loading is the
    // user's choice.
    m_colorChosen = false;
    // Read back from the widgets instead of copied from `all`: names lose their vendor and numbers
    // get rounded on the way, which accept would otherwise take for edits.
    m_shown = fields();
    return S_OK;
}

// Mixed values appear as emptiness: no text, index -1, a cleared spin box or a half-ticked box.
// fields turns these back into the marks.
void KxFontDlg::show(const Fields &all)
{
    m_latin->setEditText(all.latin);
    m_asian->setEditText(all.asian);
    m_style->setCurrentIndex(all.style);
    m_size->setEditText(all.size > 0 ? locale().toString(all.size, 'g', 6) : QString());
    // findData gives -1 for mixed and for unlisted types alike, which deselects the entry.
    m_underline->setCurrentIndex(m_underline->findData(all.underline));
    const auto amount = [](KDoubleSpinBoxBase *box, double value) {
        value > Mixed ? box->setValue(value) : box->clear();
    };
    amount(m_offset, all.offset);
    amount(m_spacing, all.spacing);
    for (int i = 0; i < m_effects.size(); ++i)
        m_effects[i]->setCheckState(all.effects[i] < 0 ? Qt::PartiallyChecked : all.effects[i] ? Qt::Checked : Qt::Unchecked);
}

KxFontDlg::Fields KxFontDlg::fields() const
{
    Fields now;
    now.latin = TxFonts::withoutVendor(m_latin->currentText());
    now.asian = TxFonts::withoutVendor(m_asian->currentText());
    now.style = m_style->currentIndex();
    bool isNumber = false;
    const double size = typedNumber(m_size->currentText(), locale(), &isNumber);
    // Typed sizes are held between 1 and 4000 points, so 0.5 becomes 1. Text that isn't a number
    // gives -1, which accept doesn't write.
    now.size = isNumber ? qBound(1.0, size, MostSize) : -1;
    now.underline = m_underline->currentIndex() < 0 ? -1 : m_underline->currentData().toInt();
    now.offset = m_offset->isCleared() ? Mixed : m_offset->value();
    now.spacing = m_spacing->isCleared() ? Mixed : m_spacing->value();
    for (const QCheckBox *box : m_effects)
        now.effects.append(box->checkState() == Qt::PartiallyChecked ? -1 : box->isChecked());
    return now;
}

// Whatever equals m_shown isn't written, so runs that differ keep their differences in fields the
// user left alone.
void KxFontDlg::accept()
{
    const Fields now = fields();
    const auto change = [&](IKTextFont *font, const TextPiece &) {
        if (now.latin != m_shown.latin && !now.latin.isEmpty())
            font->SetName(wstr(now.latin), IKTextFont::Latin);
        if (now.asian != m_shown.asian && !now.asian.isEmpty())
            font->SetName(wstr(now.asian), IKTextFont::Asian);
        // One combo box stands for both properties, so both are written: choosing Bold for italic
        // text takes the italic away.
        if (now.style != m_shown.style) {
            font->SetBold(now.style & 1);
            font->SetItalic((now.style & 2) / 2);
        }
        if (now.size > 0 && !qFuzzyCompare(now.size, m_shown.size))
            font->SetSize(qRound(now.size * 20));
        if (now.underline != m_shown.underline)
            font->SetUnderlineType(now.underline);
        // qFuzzyCompare is relative and fails around zero, hence the shift by 1000 on both sides.
        // A mixed m_shown becomes 0 and so differs from any real value: a new offset of 0 compares
        // 1000 with 0 and is written.
        if (now.offset > Mixed && !qFuzzyCompare(now.offset + 1000, m_shown.offset + 1000))
            font->SetPosition(float(now.offset / 100));
        if (now.spacing > Mixed && !qFuzzyCompare(now.spacing + 1000, m_shown.spacing + 1000))
            font->SetSpacing(float(now.spacing * 100));
        // Some exclude each other: what goes must not take along what comes.
        for (const int on : { 0, 1 }) {
            // From double to single strikethrough, a single pass would set the single one first,
            // by its lower index, and then clear the double one.
            for (int i = 0; i < now.effects.size(); ++i) {
                if (now.effects[i] == on && m_shown.effects[i] != on)
                    (font->*kEffects[i].set)(on);
            }
        }
        if (m_colorChosen)
            font->SetTextFill(drawing::Fill(m_color->currentColor()));
        return S_OK;
    };
    KFormatTransGuard step(KxApplication::coreApplication(), tr("Font"), true);
    step.start();
    const TextTarget text = textsToFormat(objParam(), true);
    text.editAndFit([&] { return text.changeRuns(change, AtCaret::Word); });
    step.commit();
    KxShellDialog::accept();
}
