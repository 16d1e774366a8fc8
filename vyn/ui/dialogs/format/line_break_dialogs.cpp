/*
 * Edits line-breaking rules in a chain of dialogs: the paragraph dialog opens the one for Asian
 * line breaks, which in turn opens the one for typography. The break options are properties of the
 * selected paragraphs, while the typography rule and its characters belong to the active
 * presentation. Both dialogs load their state in dialogUpdate and write it in accept, inside a
 * named step. Each link of the chain goes through runInside, which keeps a surrounding step open
 * until the outer dialog closes.
 */
#include "vyn/ui/dialogs/format/line_break_dialogs.h"

#include "core/app/application/application.h"
#include "core/app/dialog/text_dialogs.h"
#include "core/app/style/style.h"
#include "core/layer/format_guard.h"
#include "core/runtime/texts.h"
#include "core/text/text_format.h"
#include "core/text/text_ids.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/commands/design/format_dialogs.h"
#include "vyn/commands/dispatch/run_dialog.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

#include <memory>

using zbase::tv_bstr;

// QDialog::accept is virtual, so OK ends up in the override of the dialog passed in, which writes
// the settings before closing.
static QDialogButtonBox *addButtons(QDialog *dialog)
{
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, dialog);
    QObject::connect(buttons, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    return buttons;
}

/// What the inner dialog changes belongs to the outer one: cancelling that takes it back.
static void runInside(QDialog *outer, int id, IUnknown *object)
{
    // The guard has to outlive this function, as the outer dialog stays open after the inner one
    // closes. The connection below owns it through the shared pointer.
    auto step = std::make_shared<KFormatTransGuard>(KxApplication::coreApplication(), outer->windowTitle(), true);
    // Must start before the inner dialog runs, or the changes made there would fall outside the
    // step.
    step->start();
    // Runs once the outer dialog has finished. KxAsianLineBreakDlg::accept writes its own changes
    // before it calls the base class, so these are made while the step is still open.
    QObject::connect(outer, &QDialog::finished, outer, [step = std::move(step)](int result) mutable {
        if (step && result == QDialog::Accepted)
            step->commit();
        // Letting go of the guard without a commit drops the changes. It also leaves the pointer
        // empty, so a second finished signal does nothing.
        step.reset();
    });
    runDialog(id, object);
}

// ---------------------------------------------------------------------------------------------------------- characters

enum { UsualRule = 1, OwnRule = 3 };

KxTypograpgyDlg::KxTypograpgyDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_standard(new QRadioButton(tr("S&tandard"), this))
    , m_custom(new QRadioButton(tr("&Custom"), this))
    , m_notFirst(new QLineEdit(this))
    , m_notLast(new QLineEdit(this))
    , m_language(new QLabel(this))
{
    setWindowTitle(tr("Typography"));
    setWndClassName(this, "KxTypograpgyDlg");
    auto *group = new QGroupBox(tr("First and last characters"), this);
    auto *form = new QFormLayout(group);
    form->addRow(m_standard);
    form->addRow(m_custom);
    form->addRow(tr("Cannot &start line:"), m_notFirst);
    form->addRow(tr("Cannot &end line:"), m_notLast);
    form->addRow(m_language);
    auto *column = new QVBoxLayout(this);
    column->addWidget(group);
    column->addWidget(addButtons(this));
    // Watching one button is enough: the two exclude each other, so choosing Standard also toggles
    // Custom.
    connect(m_custom, &QRadioButton::toggled, this, &KxTypograpgyDlg::showRule);
    resize(px(460), sizeHint().height());
}

int KxTypograpgyDlg::dialogType() const
{
    return TypographyDialog;
}

// The characters can be edited only under the custom rule; the standard one leaves them visible
// but disabled.
void KxTypograpgyDlg::showRule()
{
    const bool own = m_custom->isChecked();
    m_notFirst->setEnabled(own);
    m_notLast->setEnabled(own);
    m_language->setText(
        tr("Line-breaking characters currently customized for:") + ' ' + (own ? tr("Chinese(China)") : tr("(None)")));
}

HRESULT KxTypograpgyDlg::dialogUpdate()
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    // Starts as the standard rule; any level other than OwnRule is shown as Standard too.
    int32_t rule = UsualRule;
    tv_bstr notFirst, notLast;
    if (!presentation)
        return E_FAIL;
    forScripts(presentation)->get_FarEastLineBreakLevel(&rule);
    forScripts(presentation)->get_NoLineBreakBefore(notFirst.put());
    forScripts(presentation)->get_NoLineBreakAfter(notLast.put());
    (rule == OwnRule ? m_custom : m_standard)->setChecked(true);
    m_notFirst->setText(notFirst.toQString());
    m_notLast->setText(notLast.toQString());
    // setText leaves the cursor at the end, so a long list of characters would show its tail
    // instead of its beginning.
    for (QLineEdit *edit : { m_notFirst, m_notLast })
        edit->setCursorPosition(0);
    // Needed even after setChecked: toggled is sent only on a change, so a dialog opening with
    // Standard would never set up its fields.
    showRule();
    return S_OK;
}

void KxTypograpgyDlg::accept()
{
    // Without a presentation nothing is written, but the dialog still closes.
    if (KVPresentation *presentation = KVApplication::getInstance()->activePresentation()) {
        changeInStep(KxApplication::coreApplication(), NamedText("Typography").text(), [&] {
            // Standard writes the level alone and leaves the stored characters as they are.
            if (m_standard->isChecked()) {
                forScripts(presentation)->put_FarEastLineBreakLevel(UsualRule);
                return;
            }
            forScripts(presentation)->put_FarEastLineBreakLevel(OwnRule);
            forScripts(presentation)->put_NoLineBreakBefore(tv_bstr(m_notFirst->text()).get());
            forScripts(presentation)->put_NoLineBreakAfter(tv_bstr(m_notLast->text()).get());
        });
    }
    KxShellDialog::accept();
}

// ---------------------------------------------------------------------------------------------------------- paragraphs

KxAsianLineBreakDlg::KxAsianLineBreakDlg(QWidget *parent)
    : KxShellDialog(parent)
{
    setWindowTitle(tr("Asian Line Break"));
    setWndClassName(this, "KxAsianLineBreakDlg");
    auto *group = new QGroupBox(tr("Line Break"), this);
    auto *list = new QVBoxLayout(group);
    const std::pair<uint32_t, QString> rules[]
        = { { Pap::Kinsoku, tr("Use Asian rules for controlling first and last &characters") },
              { Pap::BreakInWord, tr("Allow Latin text to &wrap in the middle of a word") },
              { Pap::HangingPunctuation, tr("All&ow hanging punctuation") } };
    for (const auto &[property, text] : rules) {
        auto *box = new QCheckBox(text, group);
        // Only boxes whose paragraphs differ start with the third state. The first click takes
        // such a box from partial to checked, and from then on it switches between on and off;
        // clicked is not sent when dialogUpdate sets the state.
        connect(box, &QCheckBox::clicked, box, [box] { box->setTristate(false); });
        list->addWidget(box);
        m_boxes.emplace_back(property, box);
    }
    auto *typography = new QPushButton(tr("&Typography..."), this);
    // Push buttons in a dialog are auto-default by themselves; this keeps Enter from opening the
    // typography dialog.
    typography->setAutoDefault(false);
    connect(typography, &QPushButton::clicked, this, [this] { runInside(this, TypographyDialog, nullptr); });
    auto *below = new QHBoxLayout;
    below->addWidget(typography);
    below->addWidget(addButtons(this), 1);
    auto *column = new QVBoxLayout(this);
    column->addWidget(group);
    column->addLayout(below);
    column->setSizeConstraint(QLayout::SetFixedSize);
}

int KxAsianLineBreakDlg::dialogType() const
{
    return LineBreakDialog;
}

HRESULT KxAsianLineBreakDlg::dialogUpdate()
{
    const TextTarget text = textsToFormat(objParam());
    if (text.isEmpty())
        return E_FAIL;
    for (const auto &[property, box] : m_boxes) {
        // -1 means no paragraph has been read yet; afterwards it holds 0 or 1.
        int common = -1;
        // Each paragraph is compared with the one before. With values 1 and 0 the first sets
        // common to 1 and the second answers S_FALSE, which makes the box partially checked. The
        // property is copied into id because a structured binding cannot be captured directly
        // before C++20.
        const HRESULT hr = text.readParas([&, id = property](KTextParaBase *para, const TextPiece &) {
            const int own = para->GetPropA(id, nullptr, nullptr) != 0;
            const bool same = common < 0 || common == own;
            common = own;
            return same ? S_OK : S_FALSE;
        });
        // Set on every update, since the click handler may have turned the third state off.
        box->setTristate(hr == S_FALSE);
        box->setCheckState(hr == S_FALSE ? Qt::PartiallyChecked : common > 0 ? Qt::Checked : Qt::Unchecked);
    }
    return S_OK;
}

void KxAsianLineBreakDlg::accept()
{
    const TextTarget text = textsToFormat(objParam(), true);
    changeInStep(KxApplication::coreApplication(), NamedText("Line Break").text(), [&] {
        text.editAndFit([&] {
            return text.changeParas([&](KTextParaBase *para, const TextPiece &) {
                // Stays S_FALSE for a paragraph in which nothing had to be set.
                HRESULT hr = S_FALSE;
                for (const auto &[property, box] : m_boxes) {
                    const bool on = box->checkState() == Qt::Checked;
                    // A partially checked box leaves each paragraph its own value, and a paragraph
                    // that already agrees with its box is not written again.
                    if (box->checkState() != Qt::PartiallyChecked && on != (para->GetPropA(property, nullptr, nullptr) != 0))
                        hr = para->SetPropA(property, on, 1);
                }
                return hr;
            });
        });
    });
    KxShellDialog::accept();
}

// The button leads to the line break dialog first, handing on this dialog's object so that both
// work on the same text; typography is opened from there.
void KxVynParagraphDlg::openTypographyDialog()
{
    runInside(this, LineBreakDialog, objParam());
}
