/*
 * Reads three kinds of paragraph spacing, lets the user edit them in lines or points, and writes
 * back those that changed. For each, dialogUpdate stores the common value in both shown and now,
 * edits alter only now, and accept compares the two. The height of a line, m_line, converts
 * between the units and limits the points, so it has to be known before show is called.
 */
#include "vyn/ui/dialogs/format/line_spacing_dialog.h"

#include "core/app/application/application.h"
#include "core/app/dialog/text_dialogs.h"
#include "core/app/widgets/widgets.h"
#include "core/layer/format_guard.h"
#include "core/runtime/texts.h"
#include "core/text/font_info.h"
#include "core/text/text_format.h"
#include "vyn/commands/design/format_dialogs.h"

#include <QDialogButtonBox>
#include <QGroupBox>
#include <QVBoxLayout>

#include <cmath>

namespace {

constexpr double MostLines = 9.99;

// The order is that of m_fields and of the titles in the constructor. The int of both functions is
// nonzero for lines and zero for points.
constexpr struct {
    HRESULT (KTextParaBase::*get)(float *, int *);
    HRESULT (KTextParaBase::*set)(float, int);
} kSpaces[] = { { &KTextParaBase::GetLineSpacing, &KTextParaBase::SetLineSpacing },
    { &KTextParaBase::GetSpaceBefore, &KTextParaBase::SetSpaceBefore }, { &KTextParaBase::GetSpaceAfter, &KTextParaBase::SetSpaceAfter } };

}

KxLineSpaceDlg::KxLineSpaceDlg(QWidget *parent)
    : KxShellDialog(parent)
{
    setWindowTitle(tr("Line Spacing"));
    setWndClassName(this, "KxLineSpaceDlg");
    auto *column = new QVBoxLayout(this);
    const QString titles[] = { tr("&Line spacing"), tr("&Before paragraph"), tr("&After paragraph") };
    for (int i = 0; i < 3; ++i)
        m_fields[i] = makeField(column, titles[i], i);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxLineSpaceDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    column->addWidget(buttons);
    column->setSizeConstraint(QLayout::SetFixedSize);
}

KxLineSpaceDlg::Field KxLineSpaceDlg::makeField(QVBoxLayout *column, const QString &title, int index)
{
    auto *group = new QGroupBox(title, this);
    group->setFlat(true);
    auto *row = new QHBoxLayout(group);
    const Field made { new KDoubleSpinBoxBase(group), new KComboBox(group), {}, {} };
    made.unit->addItems({ tr("Lines"), tr("Points") });
    row->addWidget(made.amount, 1);
    row->addWidget(made.unit);
    group->setFocusProxy(made.amount);
    column->addWidget(group);
    // show changes range and value, which also sends valueChanged; m_showing keeps these from
    // overwriting now with rounded or limited numbers.
    const auto take = [this, index](double amount) {
        if (!m_showing)
            m_fields[index].now.amount = amount;
    };
    connect(made.amount, QOverload<double>::of(&QDoubleSpinBox::valueChanged), this, take);
    connect(made.amount, &KDoubleSpinBoxBase::valueEdited, this, take); // for spaces that differed it may be the old number
    // activated comes only from the user, so setCurrentIndex in show does not convert a second
    // time. With a line height of 20, 1.5 lines become 30 points, and going back gives 1.5 again.
    // An empty field stays at -1 whatever the unit.
    connect(made.unit, QOverload<int>::of(&QComboBox::activated), this, [this, index](int unit) {
        Field &field = m_fields[index];
        const double factor = unit == field.now.unit ? 1 : unit == Points ? m_line : 1 / m_line;
        show(field, { field.now.amount < 0 ? -1 : field.now.amount * factor, unit });
    });
    return made;
}

int KxLineSpaceDlg::dialogType() const
{
    return LineSpacingDialog;
}

void KxLineSpaceDlg::show(Field &field, const Space &space)
{
    m_showing = true;
    const double most = space.unit == Points ? std::round(MostLines * m_line - 1) : MostLines;
    // Decimals come before range and value because the spin box rounds both to them.
    field.amount->setDecimals(space.unit == Points ? 1 : 2);
    field.amount->setSingleStep(space.unit == Points ? 1 : 0.05);
    field.amount->setRange(0, most);
    // Takes the exact amount instead of the displayed one: 14.44 points appear as 14.4, but
    // switching back to lines starts from 14.44.
    field.now = { qMin(space.amount, most), space.unit };
    field.unit->setCurrentIndex(space.unit);
    if (space.amount < 0)
        field.amount->clear();
    else
        field.amount->setValue(field.now.amount);
    m_showing = false;
}

HRESULT KxLineSpaceDlg::dialogUpdate()
{
    const TextTarget text = textsToFormat(objParam());
    if (text.isEmpty())
        return E_FAIL;
    // Must precede the loop, since show and the unit switch calculate with it.
    m_line = IKFontInfo(text).GetMinLineHeight();
    for (int i = 0; i < 3; ++i) {
        Space common;
        bool first = true;
        const HRESULT hr = text.readParas([&](KTextParaBase *para, const TextPiece &) {
            float amount = 0;
            int inLines = 1;
            (para->*kSpaces[i].get)(&amount, &inLines);
            const Space own { double(amount), inLines ? Lines : Points };
            // The first paragraph has nothing to be compared with; the default of -1 would make it
            // count as different.
            const bool same = first || !(own != common);
            common = first ? own : common;
            first = false;
            return same ? S_OK : S_FALSE;
        });
        // If the paragraphs differ, the field is emptied but keeps the unit read last.
        show(m_fields[i], hr == S_OK ? common : Space { -1, common.unit });
        // Copied after show, which may have lowered the amount. A spacing of 12 lines is held as
        // 9.99 in both, so OK without an edit does not write the limit.
        m_fields[i].shown = m_fields[i].now;
    }
    m_fields[0].amount->selectAll();
    return S_OK;
}

void KxLineSpaceDlg::accept()
{
    const TextTarget text = textsToFormat(objParam(), true);
    changeInStep(KxApplication::coreApplication(), NamedText("Line Spacing").text(), [&] {
        text.editAndFit([&] {
            return text.changeParas([&](KTextParaBase *para, const TextPiece &) {
                // Remains S_FALSE if no field asks for a change; otherwise it is the result of the
                // last setter called.
                HRESULT hr = S_FALSE;
                for (int i = 0; i < 3; ++i) {
                    const Field &field = m_fields[i];
                    // 0 is a real spacing and gets written; only negative amounts, meaning empty,
                    // are passed over. An edit that returns to the shown value and unit writes
                    // nothing.
                    if (field.now.amount >= 0 && field.now != field.shown)
                        hr = (para->*kSpaces[i].set)(float(field.now.amount), field.now.unit == Lines);
                }
                return hr;
            });
        });
    });
    KxShellDialog::accept();
}
