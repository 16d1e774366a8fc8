/*
 * Shows alignment, indents and spacing of the chosen paragraphs and writes back what the user
 * changed. dialogUpdate reads each paragraph into a Values, shows what they have in common and
 * leaves the other fields empty. It then keeps a snapshot of the fields in m_shown. accept takes a
 * second snapshot through the same fields() and compares the two, so dialogUpdate must have run
 * first. showRule keeps the "At" field in step with the line rule, both after reading and when the
 * user picks one.
 */
#include "core/app/dialog/paragraph_dialog.h"

#include "core/app/application/application.h"
#include "core/app/dialog/text_dialogs.h"
#include "core/app/style/style.h"
#include "core/app/widgets/widgets.h"
#include "core/drawing/shape.h"
#include "core/drawing/text_face.h"
#include "core/edit/drawing_session.h"
#include "core/layer/application.h"
#include "core/layer/format_guard.h"
#include "core/runtime/texts.h"
#include "core/text/font_info.h"
#include "core/text/text_ids.h"
#include "core/text/text_range.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>

#include <optional>

namespace {

// The first line is measured from the margin like the rest of the text, not from the left indent:
// left 36 with first 18 is a line that hangs by 18.
struct Values {
    int alignment;
    double left, first; ///< points from the margin
    double before, after, line;
    int inLines;
};

Values read(KTextParaBase *para, const TextPiece &where)
{
    Values v {};
    float amount = 0;
    // Spaces in parts of a line, too, are told in points.
    const auto points = [&](HRESULT (KTextParaBase::*get)(float *, int *)) {
        int inLines = 0;
        (para->*get)(&amount, &inLines);
        // A space counted in lines becomes points through the height of one line in this piece's
        // font: 0.5 lines at a height of 14 give 7. Zero and negative amounts pass through as they
        // are.
        return double(amount) * (inLines && amount > 0 ? IKFontInfo(TextTarget({ where })).GetMinLineHeight() : 1);
    };
    para->GetAlignment(&v.alignment);
    // The core indents count twentieths of a point: 720 is 36 points. Dividing by 20.0 keeps
    // fractions, so 725 gives 36.25.
    v.left = TxIndent::amount(para->GetCoreLeftIndent()) / 20.0;
    v.first = para->GetCoreFirstLineIndent() / 20.0;
    v.before = points(&KTextParaBase::GetSpaceBefore);
    v.after = points(&KTextParaBase::GetSpaceAfter);
    para->GetLineSpacing(&amount, &v.inLines);
    v.line = double(amount);
    return v;
}

/// What all have in common.
template <class Member>
std::optional<Member> common(const QVector<Values> &all, Member Values::*member)
{
    for (const Values &v : all) {
        if (v.*member != all.first().*member)
            return std::nullopt;
    }
    // An empty list gives no value, just as a mixed one does, so first() is not asked for where
    // there is nothing.
    return all.isEmpty() ? std::nullopt : std::optional<Member>(all.first().*member);
}

KDoubleSpinBoxBase *points(QWidget *parent, double max)
{
    auto *box = new KDoubleSpinBoxBase(parent);
    box->setRange(0, max);
    box->setDecimals(1);
    box->setSuffix(KxParagraphDlg::tr(" pt"));
    return box;
}

KUnitCtrl *length(QWidget *parent)
{
    auto *field = new KUnitCtrl(parent);
    // The four upper limits are one length: 22 in are 1584 pt, 55.88 cm or 558.8 mm. Change them
    // together, or the reach of the field would depend on the unit.
    field->setUnits({ QStringLiteral("pt, 1, 0, 1584, 1"), QStringLiteral("cm, 2, 0, 55.88, 0.1"), QStringLiteral("mm, 1, 0, 558.8, 1"), QStringLiteral("in, 2, 0, 22, 0.1") });
    field->setCurrentUnitName(KUnitDefine::getInstance()->currentUnitName());
    return field;
}

}

KxParagraphDlg::KxParagraphDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_alignment(new KComboBox(this))
    , m_left(length(this))
    , m_special(new KComboBox(this))
    , m_by(length(this))
    , m_before(points(this, 1584))
    , m_after(points(this, 1584))
    , m_rule(new KComboBox(this))
    , m_at(new KDoubleSpinBoxBase(this))
    , m_column(new QVBoxLayout(this))
{
    setWindowTitle(tr("Paragraph"));
    setWndClassName(this, "KxParagraphDlg");
    // The order of the entries carries meaning: an alignment is its index plus TxAlignLeft, and
    // the two lists below follow the enums Special and LineRule.
    m_alignment->addItems({ tr("Left"), tr("Centered"), tr("Right"), tr("Justified"), tr("Distributed") });
    m_special->addItems({ tr("(none)"), tr("First line"), tr("Hanging") });
    m_rule->addItems({ tr("Single"), tr("1.5 Lines"), tr("Double"), tr("Exactly"), tr("Multiple") });
    m_at->setRange(0, 1584);
    const auto section = [this](const QString &title) {
        auto *group = new QGroupBox(title, this);
        auto *form = new QFormLayout(group);
        form->setHorizontalSpacing(px(12));
        m_column->addWidget(group);
        return form;
    };
    // Each call adds its group to the column at once, so the order here is the order on screen.
    QFormLayout *general = section(tr("General")), *indents = section(tr("Indentation")), *spacing = section(tr("Spacing"));
    general->addRow(tr("Ali&gnment"), m_alignment);
    indents->addRow(tr("Before &text"), m_left);
    indents->addRow(tr("&Special"), m_special);
    indents->addRow(tr("B&y"), m_by);
    spacing->addRow(tr("&Before"), m_before);
    spacing->addRow(tr("Aft&er"), m_after);
    spacing->addRow(tr("Li&ne spacing"), m_rule);
    spacing->addRow(tr("&At"), m_at);
    // All fields begin at one edge.
    int widest = 0;
    const auto label = [](const QFormLayout *form, int row) { return form->itemAt(row, QFormLayout::LabelRole)->widget(); };
    for (const QFormLayout *form : { general, indents, spacing }) {
        for (int row = 0; row < form->rowCount(); ++row)
            widest = qMax(widest, label(form, row)->sizeHint().width());
    }
    // One label for each form is enough, because a form makes its label column as wide as its
    // widest label.
    for (const QFormLayout *form : { general, indents, spacing })
        label(form, 0)->setMinimumWidth(widest);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    m_buttons = buttons;
    m_column->addWidget(buttons);
    m_column->setSizeConstraint(QLayout::SetFixedSize);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxParagraphDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    // activated comes from the user's choice alone, not from setCurrentIndex, so filling the
    // fields in dialogUpdate doesn't replace the amount read with these starting values. Exactly
    // starts at the line height of the text, Multiple at 3.
    connect(m_rule, QOverload<int>::of(&QComboBox::activated), this, [this](int rule) {
        showRule(rule);
        if (rule >= Exactly)
            m_at->setValue(rule == Exactly ? IKFontInfo(textsToFormat(objParam())).GetMinLineHeight() : 3);
    });
    // An amount above 0 stays when the kind changes; otherwise 36 points are offered, so that the
    // choice has a visible effect.
    connect(m_special, QOverload<int>::of(&QComboBox::activated), this, [this](int special) {
        m_by->setEnabled(special != NoSpecial);
        if (special != NoSpecial && m_by->value() <= 0)
            m_by->setValue(36);
    });
}

void KxParagraphDlg::initTypographyButton()
{
    // The cast holds because the constructor puts nothing but its button box into m_buttons. A
    // button with ResetRole neither accepts nor rejects the dialog.
    auto *button = static_cast<QDialogButtonBox *>(m_buttons)->addButton(tr("Asian Ty&pography..."), QDialogButtonBox::ResetRole);
    connect(button, &QPushButton::clicked, this, [this] { openTypographyDialog(); });
}

// A rule of -1, for paragraphs that differ, counts as below Exactly, too: the amount is emptied
// and can't be edited until a rule is chosen.
void KxParagraphDlg::showRule(int rule)
{
    m_at->setEnabled(rule >= Exactly);
    m_at->setDecimals(rule == Exactly ? 1 : 2);
    m_at->setSingleStep(rule == Exactly ? 1 : 0.1);
    if (rule < Exactly)
        m_at->clear();
    else
        m_at->setSuffix(rule == Exactly ? tr(" pt") : QString());
}

HRESULT KxParagraphDlg::dialogUpdate()
{
    QVector<Values> all;
    textsToFormat(objParam()).readParas([&](KTextParaBase *para, const TextPiece &where) {
        all.append(read(para, where));
        return S_OK;
    });
    const int alignment = common(all, &Values::alignment).value_or(0);
    // Alignments beyond TxAlignDistribute have no entry in the list and leave it empty.
    m_alignment->setCurrentIndex(alignment <= TxAlignDistribute ? alignment - TxAlignLeft : -1);
    const auto left = common(all, &Values::left), first = common(all, &Values::first);
    // A hanging line starts before the text.
    m_left->setValue(left.value_or(0));
    m_left->setClearText(!left);
    if (left && first) {
        // With left 36 and first 18 this is -18, shown as Hanging by 18. The margin of 0.01 keeps
        // rounding from passing for an indent.
        const double by = *first - *left;
        m_special->setCurrentIndex(by > 0.01 ? FirstLine : by < -0.01 ? Hanging : NoSpecial);
        m_by->setValue(qAbs(by));
        m_by->setEnabled(m_special->currentIndex() != NoSpecial);
    } else {
        // Without a kind, accept leaves the indents alone.
        m_special->setCurrentIndex(-1);
        m_by->setClearText(true);
    }
    const auto before = common(all, &Values::before), after = common(all, &Values::after), line = common(all, &Values::line);
    before ? m_before->setValue(*before) : m_before->clear();
    after ? m_after->setValue(*after) : m_after->clear();
    const auto inLines = common(all, &Values::inLines);
    // Paragraphs that differ in amount or in its kind give no rule. Points mean Exactly; of the
    // amounts in lines, 1, 1.5 and 2 have names, and 1.2 becomes Multiple with 1.2 in the field.
    const int rule = !line || !inLines ? -1
        : !*inLines                    ? int(Exactly)
        : qFuzzyCompare(*line, 1.0)    ? int(SingleSpacing)
        : qFuzzyCompare(*line, 1.5)    ? int(OneAndHalf)
        : qFuzzyCompare(*line, 2.0)    ? int(DoubleSpacing)
                                       : int(Multiple);
    m_rule->setCurrentIndex(rule);
    // Must come before setValue, as the decimals limit what the field holds: with the single one
    // of Exactly, 1.08 lines would become 1.1.
    showRule(rule);
    if (rule >= Exactly)
        m_at->setValue(*line);
    // Taken from the fields, not from the paragraphs: what a field rounds while showing it must
    // not look like a change in accept.
    m_shown = fields();
    // S_FALSE is still a success, so newDialog keeps a dialog that found no paragraphs.
    return all.isEmpty() ? S_FALSE : S_OK;
}

KxParagraphDlg::Fields KxParagraphDlg::fields() const
{
    // The fields start at 0, so -1 can't be mistaken for an amount.
    const auto amount = [](const KDoubleSpinBoxBase *box) { return box->isCleared() ? -1 : box->value(); };
    return { m_alignment->currentIndex(), m_rule->currentIndex(),
        { m_left->cleanText() ? -1 : m_left->value(), double(m_special->currentIndex()), m_by->cleanText() ? -1 : m_by->value() }, amount(m_before), amount(m_after), amount(m_at) };
}

void KxParagraphDlg::accept()
{
    m_left->clearFocus(); // takes what was typed
    m_by->clearFocus();
    // Only what the user changed is written: the rest may differ from paragraph to paragraph, or follow a style.
    const Fields now = fields();
    KFormatTransGuard step(KxApplication::coreApplication(), NamedText("Paragraph Style").text(), true);
    step.start();
    const auto change = [&](KTextParaBase *para, const TextPiece &) {
        bool changed = false;
        // Notes the change as a side effect, so that one flag at the end tells whether this
        // paragraph was touched.
        const auto differs = [&changed](const auto &a, const auto &b) { return a != b && (changed = true); };
        if (differs(now.alignment, m_shown.alignment))
            para->SetAlignment(now.alignment + TxAlignLeft);
        // The three indent fields are written together or not at all: an empty left indent or no
        // chosen kind leaves them as they were.
        if (now.indents[0] >= 0 && now.indents[1] >= 0 && differs(now.indents, m_shown.indents)) {
            const double by = int(now.indents[1]) == NoSpecial ? 0 : int(now.indents[1]) == FirstLine ? now.indents[2] : -now.indents[2];
            const double left = qMax(now.indents[0], -by); // the first line hangs at most to the margin
            para->SetLeftIndent(float(left));
            para->SetFirstLineIndent(float(left + by));
        }
        // The 0 means points, as read() has already converted spaces in lines.
        if (differs(now.before, m_shown.before))
            para->SetSpaceBefore(float(now.before), 0);
        if (differs(now.after, m_shown.after))
            para->SetSpaceAfter(float(now.after), 0);
        static const float lines[] = { 1, 1.5, 2 };
        // Exactly and Multiple need an amount; with the field empty nothing is written. Where no
        // rule was shown and none chosen, neither comparison differs and the table isn't asked.
        if ((now.rule < Exactly || now.at >= 0) && (differs(now.rule, m_shown.rule) || differs(now.at, m_shown.at)))
            para->SetLineSpacing(now.rule < Exactly ? lines[now.rule] : float(now.at), now.rule != Exactly);
        return changed ? S_OK : S_FALSE;
    };
    const TextTarget text = textsToFormat(objParam(), true);
    text.editAndFit([&] { return text.changeParas(change); });
    step.commit();
    KxShellDialog::accept();
}
