/*
 * Sets the zoom of a pane with radio buttons and a percentage that follow each other. A button
 * writes its number into the field, and a change of the field checks the button with that number,
 * or a hidden one if there is none. Fit is the exception: it shows its number with signals
 * blocked, so that it stays checked. OK puts an empty or impossible number right and stays open
 * for another look; otherwise it passes the fit or the percentage to the pane.
 */
#include "vyn/ui/dialogs/view/zoom_dialog.h"

#include "core/app/style/style.h"
#include "vyn/commands/view/view_types.h"
#include "vyn/view/panes/pane.h"

#include <QCoreApplication>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QRadioButton>
#include <QSpinBox>
#include <QVBoxLayout>

KxViewZoomDlg::KxViewZoomDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_fit(new QRadioButton(tr("&Fit"), this))
    , m_other(new QRadioButton(this))
    , m_percent(new QSpinBox(this))
{
    setWindowTitle(tr("Zoom"));
    setWndClassName(this, "KxViewZoomDlg");
    auto *group = new QGroupBox(tr("Zoom to"), this);
    auto *choices = new QVBoxLayout, *typed = new QVBoxLayout;
    choices->addWidget(m_fit);
    for (const int percent : { 400, 200, 100, 66, 50, 33 }) {
        auto *choice = new QRadioButton(QStringLiteral("&%1%").arg(percent), this);
        m_usual.append({ percent, choice });
        choices->addWidget(choice);
        connect(choice, &QRadioButton::clicked, this, [this, percent] { m_percent->setValue(percent); });
        choice->installEventFilter(this);
    }
    m_fit->installEventFilter(this);
    connect(m_fit, &QRadioButton::clicked, this, &KxViewZoomDlg::showFittingZoom);
    m_other->hide();
    // In the layout although hidden: this gives it the same parent as the other buttons, and radio
    // buttons exclude each other only under one parent.
    choices->addWidget(m_other);
    m_percent->setSuffix(QStringLiteral("%"));
    auto *label = new QLabel(tr("&Percent"), this);
    label->setBuddy(m_percent);
    typed->addWidget(label);
    typed->addWidget(m_percent);
    typed->addStretch();
    auto *row = new QHBoxLayout(group);
    row->addLayout(choices);
    row->addSpacing(qRound(KQIVStyle::dpiScaled(32)));
    row->addLayout(typed);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    auto *column = new QVBoxLayout(this);
    column->addWidget(group);
    column->addWidget(buttons);
    column->setSizeConstraint(QLayout::SetFixedSize);
    connect(m_percent, QOverload<int>::of(&QSpinBox::valueChanged), this, &KxViewZoomDlg::onValueChanged);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxViewZoomDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

int KxViewZoomDlg::dialogType() const
{
    return ZoomDialog;
}

HRESULT KxViewZoomDlg::dialogUpdate()
{
    m_pane = zbase::queryInterface<IKPaneInfo>(objParam());
    float zoom = 100;
    int fits = 0;
    if (!m_pane || FAILED(m_pane->GetZoom(&zoom)))
        return E_FAIL;
    m_pane->GetFitFlag(&fits);
    const int least = m_pane->GetMinZoom(), most = m_pane->GetMaxZoom();
    m_percent->setRange(1, 9999); // what is out of bounds is put right by OK, not while somebody types
    m_percent->setValue(qRound(zoom));
    // Usual values outside the bounds of the pane can be seen but not chosen.
    for (const auto &[percent, choice] : qAsConst(m_usual))
        choice->setEnabled(percent >= least && percent <= most);
    // setValue() signals only a change, so the buttons are brought in line here even if the number
    // was there already.
    onValueChanged(m_percent->value());
    m_fit->setEnabled(m_pane->GetZoomMode() == OwnOrFittingZoom);
    // Comes after onValueChanged(), which would take the check away from Fit.
    m_fit->setChecked(m_fit->isEnabled() && fits);
    // Where a choice has the keys, a digit alone chooses another one.
    for (const auto &[percent, choice] : qAsConst(m_usual)) {
        if (choice->isChecked() && choice->isEnabled())
            return choice->setFocus(), S_OK;
    }
    if (m_fit->isChecked())
        return m_fit->setFocus(), S_OK;
    askAgain();
    return S_OK;
}

void KxViewZoomDlg::showFittingZoom()
{
    double fitting = 0;
    const QSignalBlocker quiet(m_percent);
    if (m_pane && SUCCEEDED(m_pane->GetPaneAgent()->ComputeFitZoom(&fitting)))
        m_percent->setValue(qRound(fitting));
}

void KxViewZoomDlg::askAgain()
{
    m_percent->setFocus();
    m_percent->selectAll();
}

void KxViewZoomDlg::onValueChanged(int value)
{
    // The hidden button first, then a match takes over: 120 stays with it, 66 goes on to the 66%
    // button.
    m_other->setChecked(true);
    for (const auto &[percent, choice] : qAsConst(m_usual)) {
        if (percent == value)
            choice->setChecked(true);
    }
}

void KxViewZoomDlg::accept()
{
    // cleanText() leaves out the % sign, so an emptied field really counts as empty.
    if (!m_fit->isChecked() && m_percent->cleanText().isEmpty()) {
        showFittingZoom();
        return askAgain();
    }
    // With bounds of 10 and 400, 9999 becomes 400. Fit passes by this check, as its number is only
    // shown and not set.
    const int value = m_percent->value(), possible = m_pane ? qBound(m_pane->GetMinZoom(), value, m_pane->GetMaxZoom()) : value;
    if (!m_fit->isChecked() && value != possible) {
        m_percent->setValue(possible);
        return askAgain();
    }
    if (m_pane)
        m_fit->isChecked() ? m_pane->SetFit(1) : m_pane->SetZoomPercent(m_percent->value());
    KxShellDialog::accept();
}

bool KxViewZoomDlg::processAccelKey(QKeyEvent *event)
{
    const int key = event->key();
    // A bare 6 is posted again as Alt+6, the mnemonic of "&66%". It then has a modifier and is
    // turned down here, so it doesn't go round again.
    const bool isMnemonic = (key >= Qt::Key_A && key <= Qt::Key_Z) || (key >= Qt::Key_1 && key <= Qt::Key_9);
    if (!focusWidget() || event->modifiers() || !isMnemonic)
        return false;
    QCoreApplication::postEvent(this, new QKeyEvent(QEvent::KeyPress, key, Qt::AltModifier));
    return true;
}

bool KxViewZoomDlg::eventFilter(QObject *watched, QEvent *event)
{
    // The first of the two clicks has already chosen the button.
    if (event->type() == QEvent::MouseButtonDblClick) {
        accept();
        return true;
    }
    return KxShellDialog::eventFilter(watched, event);
}
