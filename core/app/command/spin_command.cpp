/*
 * Keeps the number of a core command and the ribbon fields that show it in step. A value comes in
 * through zavUpdate(), is converted by fromCore() and reaches the panels through the changed
 * signal and refresh(). An edit goes the other way: edit() stores it and triggers the command, and
 * Get() hands it out converted by toCore(). Subclasses for lengths and times supply their own
 * conversions and limits.
 */
#include "core/app/command/spin_command.h"

#include "core/app/command/command_widgets.h"
#include "core/app/popup/tool_tip.h"
#include "core/app/widgets/unit_edit.h"
#include "core/app/window/keys.h"

#include <QHBoxLayout>
#include <QHelpEvent>
#include <QLabel>
#include <QLineEdit>

#include <utility>

KFormatSpinboxPanelBase::KFormatSpinboxPanelBase(KCommand *command, QWidget *parent)
    : QWidget(parent)
    , m_command(command)
{
}

KDoubleSpinBoxBase *KFormatSpinboxPanelBase::createSpinBox()
{
    return new KDoubleSpinBoxBase(this);
}

// Separate from the constructor because createSpinBox() is virtual, and a call from the base
// constructor would miss an override. A second call does nothing.
void KFormatSpinboxPanelBase::init()
{
    if (m_box)
        return;
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(px(3), 0, px(3), 0);
    layout->setSpacing(px(5));
    auto *label = new QLabel(m_command->getDrawText(), this);
    label->setObjectName(FieldLabel);
    label->setMinimumWidth(px(42));
    m_box = createSpinBox();
    auto *spin = qobject_cast<KxSpinboxCommand *>(m_command.data());
    m_box->setFixedSize(px(spin ? spin->lineEditWidth() : 84), px(24));
    layout->addWidget(label);
    layout->addWidget(m_box);
    setFixedHeight(rowPx(24));
    setFocusProxy(m_box);
    label->setBuddy(m_box);
    if (spin)
        connect(m_box, &KDoubleSpinBoxBase::valueEdited, spin, &KxSpinboxCommand::edit);
    connect(m_box->lineEdit(), &QLineEdit::returnPressed, this, [this] { returnKeys(this); });
    connect(m_command, &KCommand::changed, this, [this] { refresh(); });
    followCommand(this, m_command);
    refresh();
}

bool KFormatSpinboxPanelBase::canUpdateValue() const
{
    // Focus alone doesn't hold updates back; a focused field with unmodified text still follows
    // the command.
    return !m_box->isFocused() || !m_box->lineEdit()->isModified();
}

void KFormatSpinboxPanelBase::refresh()
{
    const auto *spin = qobject_cast<KxSpinboxCommand *>(m_command.data());
    if (!spin || !m_box || !canUpdateValue())
        return;
    // Without this, filling the field could come back through valueEdited as if the user had
    // typed.
    const QSignalBlocker quiet(m_box);
    const double value = spin->getValue();
    // A negative value means "empty" just where negative numbers aren't allowed. With a lower
    // bound of -10, -1 is an ordinary number and is shown.
    const bool isMixed = value < 0 && spin->lowerBound() >= 0;
    m_box->setDecimals(spin->decimals());
    // Shows what is there, also where people may choose nothing as small.
    m_box->setRange(isMixed ? spin->lowerBound() : std::min(spin->lowerBound(), value), spin->upperBound());
    m_box->setSingleStep(spin->step());
    m_box->setSuffix(spin->suffix().isEmpty() ? QString() : QLatin1Char(' ') + KUnitDefine::shownName(spin->suffix()));
    if (isMixed)
        m_box->clear();
    else
        m_box->setValue(value);
}

bool KFormatSpinboxPanelBase::event(QEvent *event)
{
    if (event->type() == QEvent::ToolTip && m_command && KToolTip::showForCommand(m_command, this, static_cast<QHelpEvent *>(event)->globalPos()))
        return true;
    return QWidget::event(event);
}

KxSpinboxCommand::KxSpinboxCommand(QObject *host, QObject *parent)
    : KxLegacyCommandBase_KCommand(host, parent)
{
}

KFormatSpinboxPanel *KxSpinboxCommand::createSpinboxPanel(QWidget *parent)
{
    auto *panel = new KFormatSpinboxPanel(this, parent);
    panel->init();
    return panel;
}

QWidget *KxSpinboxCommand::createPocketWidget(QWidget *parent)
{
    return createSpinboxPanel(parent);
}

HRESULT KxSpinboxCommand::Get(const GUID *, ULONG code, void *, void *out)
{
    return answerNumber(code, toCore(m_value), out);
}

void KxSpinboxCommand::zavUpdate(IActionTarget *target)
{
    const int32_t value = askNumber(target, StateValue, NoValue);
    // Mixed and missing answers both become -1, which empties the field.
    show(value == MixedValue || value == NoValue ? -1 : fromCore(value));
}

void KxSpinboxCommand::show(double value)
{
    // Notifies on a real change alone, so repeated updates with the same number don't refresh the
    // fields.
    if (std::exchange(m_value, value) != value)
        notifyChanged();
}

void KxSpinboxCommand::edit(double value)
{
    // Stored before the trigger, so that a Get() during it answers with the new number.
    m_value = value;
    onValueChanged(value);
    notifyChanged(); // other tabs show it, too
}

void KxSpinboxCommand::onValueChanged(double)
{
    trigger();
}

KxWidthSpinboxCommand::KxWidthSpinboxCommand(QObject *host, QObject *parent)
    : KxWidthSpinboxCommand(host, parent, 0)
{
}

KxWidthSpinboxCommand::KxWidthSpinboxCommand(QObject *host, QObject *parent, double least)
    : KxSpinboxCommand(host, parent)
    , m_least(least)
{
    setDecimals(2);
    setLineEditWidth(100); // "100.00 cm"
    followUnit();
}

void KxWidthSpinboxCommand::followUnit()
{
    const KUnitDefine *units = KUnitDefine::getInstance();
    const QString unit = units->currentUnitName(), centimetres = QStringLiteral("cm");
    // The suffix doubles as the record of the unit in use; while it matches, limits and step are
    // already right.
    if (unit == suffix())
        return;
    setSuffix(unit);
    setLowerBound(units->Convert(m_least, centimetres, unit));
    // Limits are kept in centimetres and converted: 142.24 cm is 56 inches, or 4032 pt.
    setUpperBound(units->Convert(142.24, centimetres, unit));
    setStep(units->getCurrentMeasurementUnit() >= 2 ? 1 : 0.1);
    notifyChanged();
}

void KxWidthSpinboxCommand::zavUpdate(IActionTarget *target)
{
    // Must come first, since fromCore() converts into the unit that suffix() names.
    followUnit();
    KxSpinboxCommand::zavUpdate(target);
}

double KxWidthSpinboxCommand::fromCore(int32_t value) const
{
    // A twip is a twentieth of a point: 1440 becomes 72 pt, shown as 2.54 cm. toCore() takes the
    // same way back and rounds to whole twips.
    return KUnitDefine::getInstance()->Convert(value / 20.0, QStringLiteral("pt"), suffix());
}

int32_t KxWidthSpinboxCommand::toCore(double value) const
{
    return qRound(KUnitDefine::getInstance()->Convert(value, suffix(), QStringLiteral("pt")) * 20);
}

KxTimeSpinBoxCommand::KxTimeSpinBoxCommand(QObject *host, QObject *parent)
    : KxSpinboxCommand(host, parent)
{
    setDecimals(2);
    setUpperBound(59);
    // A quarter of a second, which toCore() turns into 25.
    setStep(0.25);
    setSuffix(tr("s"));
}
