/*
 * Turns a table of field descriptions into a form of controls and keeps it in step with the
 * selected items. initUi asks makeRow for the widgets of each field; makeRow also connects them,
 * so that an edit calls put and a stored show function can set the control from a value. put
 * writes through the field's set as an undoable change and then calls onUpdateDataRequest, which
 * reads the target again and calls show. m_rows[i] belongs to m_fields[i] throughout. While values
 * are being shown m_showing is true, and put then ignores the signals that the filling itself sets
 * off.
 */
#include "core/app/taskpane/format_fields.h"

#include "core/app/application/application.h"
#include "core/app/gallery/color_combo.h"
#include "core/app/style/draw_help.h"
#include "core/app/widgets/format_controls.h"
#include "core/app/widgets/widgets.h"
#include "core/app/window/keys.h"
#include "core/base/units.h"
#include "core/drawing/format_imp.h"
#include "core/layer/format_guard.h"
#include "core/runtime/text_table.h"

#include <QApplication>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTimer>

#include <cmath>

namespace {

}

KFormatFieldsContent::KFormatFieldsContent(KxFormattingTp *pane, const QString &step, const std::vector<KFormatField> &fields, QWidget *parent)
    : KxFormatGroupContent(pane, parent)
    , m_step(step)
    , m_fields(fields)
{
}

// A new QGridLayout already counts one row, so the first label goes to row 1 and raises rowCount
// to 2. A narrow control then takes rowCount - 1, the line of its label; a wide one takes
// rowCount, the line below. Rows without a label, such as headings and check boxes, span both
// columns.
void KFormatFieldsContent::initUi()
{
    // A second run would append to m_rows again, and the loop over the rows would then index past
    // the end of m_fields.
    if (m_initialised)
        return;
    KxFormatGroupContent::initUi();
    auto *grid = new QGridLayout(this);
    grid->setContentsMargins(px(12), px(4), px(4), px(10));
    grid->setHorizontalSpacing(px(8));
    grid->setVerticalSpacing(px(8));
    grid->setColumnStretch(1, 1);
    for (size_t i = 0; i < m_fields.size(); ++i) {
        const Row row = makeRow(int(i));
        m_rows.append(row);
        const bool wide = !row.label || m_fields[i].kind == KFormatField::Paragraph;
        if (row.label)
            grid->addWidget(row.label, grid->rowCount(), 0, 1, wide ? 2 : 1);
        if (row.control)
            grid->addWidget(row.control, wide ? grid->rowCount() : grid->rowCount() - 1, wide ? 0 : 1, 1, wide ? 2 : 1,
                wide ? Qt::Alignment() : m_fields[i].kind == KFormatField::Percent ? Qt::Alignment() : Qt::AlignRight);
    }
}

// The callbacks capture the index and look the field up when they run, as the locals here are gone
// by then. Headings and buttons leave show empty, which tells onUpdateDataRequest that there is no
// value to read for them.
KFormatFieldsContent::Row KFormatFieldsContent::makeRow(int index)
{
    const KFormatField &field = m_fields[size_t(index)];
    const QString text = tr(field.label);
    Row row;
    // The buddy makes the access key in the label move the focus to the control. The accessible
    // name is the same text without the marker of that key.
    const auto labelled = [&](QWidget *control) {
        auto *label = new QLabel(text, this);
        label->setBuddy(control);
        control->setAccessibleName(withoutAccessKey(text));
        row.label = label;
        row.control = control;
        if (field.kind != KFormatField::Percent && field.kind != KFormatField::Paragraph)
            control->setFixedWidth(px(120));
    };
    switch (field.kind) {
    case KFormatField::Heading: {
        auto *label = new QLabel(text, this);
        QFont font = label->font();
        font.setBold(true);
        label->setFont(font);
        row.control = label;
        break;
    }
    case KFormatField::Button: {
        auto *control = new QPushButton(text, this);
        row.control = control;
        // Goes through read and not through change, so no undo step is opened here. Returning
        // false ends the walk after the first item, and set gets an invalid value, as a click
        // carries none.
        connect(control, &QPushButton::clicked, this, [this, index] {
            if (const FormatTargetPtr items = target()) {
                items->read(m_fields[size_t(index)].reach, [&](FormatItem &item) {
                    m_fields[size_t(index)].set(item, {});
                    return false;
                });
            }
        });
        break;
    }
    case KFormatField::Percent: {
        auto *control = new KFormatPercent(int(field.min), int(field.max), this);
        labelled(control);
        // The control counts whole percents and the field holds a fraction: 25 is written as 0.25,
        // and show turns 0.25 back into 25.
        connect(control, &KFormatPercent::valueEdited, this, [this, index](int value) { put(index, value / 100.0); });
        // One undo step for the whole way of the slider.
        connect(control, &KFormatPercent::dragStarted, this, [] { KFormatStaticTransGuard::instance().begin(KxApplication::coreApplication()); });
        connect(control, &KFormatPercent::dragEnded, this, [] { KFormatStaticTransGuard::instance().end(true); });
        row.show = [control](const QVariant &value) { value.isValid() ? control->setValue(qRound(value.toDouble() * 100)) : control->setMixed(); };
        break;
    }
    case KFormatField::Points:
    case KFormatField::Degrees:
    case KFormatField::Number: {
        auto *control = new KDoubleSpinBoxBase(this);
        // For points, min and max are given in points while the value is in EMU. With 12700 EMU to
        // a point, 1.5 in the box is written as 19050.
        const double unit = field.kind == KFormatField::Points ? EmuPerPoint : 1;
        control->setRange(field.min, field.max);
        control->setDecimals(field.kind == KFormatField::Number ? 0 : 2);
        // A field in points that goes up to 100 steps by 1, one that goes up to 20 steps by 0.25.
        control->setSingleStep(field.kind == KFormatField::Degrees ? 5 : field.max > 50 ? 1 : field.kind == KFormatField::Number ? 1 : 0.25);
        control->setSuffix(field.kind == KFormatField::Points ? tr(" pt") : field.kind == KFormatField::Degrees ? QStringLiteral("\u00B0") : QString());
        // Qt then holds a typed value back until typing ends, so 120 isn't reported as 1 and 12 on
        // the way.
        control->setKeyboardTracking(false);
        labelled(control);
        connect(control, &KDoubleSpinBoxBase::valueEdited, this, [this, index, unit](double value) { put(index, value * unit); });
        row.show = [control, unit](const QVariant &value) { value.isValid() ? control->setValue(value.toDouble() / unit) : control->clear(); };
        break;
    }
    case KFormatField::Length: {
        auto *control = new KUnitCtrl(this);
        // Packs unit, decimals, least, greatest and step into one string. The field's limits are
        // in centimetres: with 0 and 10, the inch entry becomes "in, 2, 0, 3.93701, 0.1".
        const auto range = [&](const char *unit, double perCm, int decimals, double step) {
            return QStringLiteral("%1, %2, %3, %4, %5").arg(QLatin1String(unit)).arg(decimals).arg(field.min * perCm).arg(field.max * perCm).arg(step);
        };
        control->setUnits({ range("cm", 1, 2, 0.1), range("in", 1 / 2.54, 2, 0.1), range("mm", 10, 1, 1), range("pt", 72 / 2.54, 1, 1) });
        labelled(control);
        // Values that code sets come here too, with byUser false, and must not be written back.
        connect(control, &KUnitCtrl::valueChanged, this, [this, index](double value, bool byUser) {
            if (byUser)
                put(index, value * EmuPerCentimeter);
        });
        // The user's unit may have changed since the last time, so it is taken anew before the
        // value is set. The value itself is passed in centimetres whichever unit is shown: 720000
        // EMU is 2.
        row.show = [control](const QVariant &value) {
            control->setCurrentUnitName(KUnitDefine::getInstance()->currentUnitName());
            control->setClearText(!value.isValid());
            if (value.isValid())
                control->setValue(value.toDouble() / EmuPerCentimeter);
        };
        break;
    }
    case KFormatField::Color: {
        auto *control = new KColorCombobox(this);
        control->getAutoColor()->setVisible(false);
        labelled(control);
        // The item is cut down to its drawing::Color, because show and isSame take exactly that
        // type out of the variant again.
        connect(control, &KColorCombobox::currentColorChanged, this, [this, index](const KThemeColorItem &color) {
            put(index, QVariant::fromValue(static_cast<const drawing::Color &>(color)));
        });
        row.show = [control](const QVariant &value) {
            value.isValid() ? void(control->setCurrentColor(value.value<drawing::Color>(), false)) : control->setMixed();
        };
        break;
    }
    case KFormatField::Choice: {
        auto *control = new KFormatComboBox(this);
        for (const QString &choice : field.choices)
            control->addItem(choice);
        labelled(control);
        // activated comes from the user's choice and not from setCurrentIndex, so showing an entry
        // writes nothing. Where the items differ, -1 leaves the box without an entry.
        connect(control, QOverload<int>::of(&QComboBox::activated), this, [this, index](int value) { put(index, value); });
        row.show = [control](const QVariant &value) { control->setCurrentIndex(value.isValid() ? value.toInt() : -1); };
        break;
    }
    case KFormatField::Check: {
        auto *control = new KCheckBox(text, this);
        row.control = control;
        // With QCheckBox's own cycle, a click on a mixed box goes on to checked, so the first
        // click sets the value for all items. Leaving the third state afterwards keeps later
        // clicks between on and off.
        connect(control, &QCheckBox::clicked, this, [this, index, control] {
            control->setTristate(false);
            put(index, control->isChecked());
        });
        row.show = [control](const QVariant &value) {
            control->setTristate(!value.isValid());
            control->setCheckState(!value.isValid() ? Qt::PartiallyChecked : value.toBool() ? Qt::Checked : Qt::Unchecked);
        };
        break;
    }
    case KFormatField::Text: {
        auto *control = new QLineEdit(this);
        labelled(control);
        // Takes back the fixed width that labelled has just set, so it has to come after that
        // call.
        control->setMinimumWidth(0);
        control->setMaximumWidth(QWIDGETSIZE_MAX);
        // editingFinished also comes when the focus leaves an untouched line. The flag is read
        // before it is cleared, so that only typed text is written.
        connect(control, &QLineEdit::editingFinished, this, [this, index, control] {
            const bool isTyped = control->isModified();
            control->setModified(false); // what can't be read makes room for what still holds
            if (isTyped)
                put(index, control->text());
        });
        row.show = [control](const QVariant &value) {
            // What isn't written yet belongs to the object; what is may have been undone, or another object chosen.
            if (!control->isModified() && control->text() != value.toString())
                control->setText(value.toString());
        };
        break;
    }
    case KFormatField::Paragraph: {
        auto *control = new QPlainTextEdit(this);
        control->setTabChangesFocus(true);
        control->setFixedHeight(px(80));
        labelled(control);
        // Written when typing pauses: a step for each letter would fill the undo list.
        auto *pause = new QTimer(control);
        pause->setSingleShot(true);
        pause->setInterval(800);
        // Shared by the timer and the change of focus; whichever comes second finds the document
        // unmodified and returns. The flag must be cleared before put, whose refresh leaves
        // modified text alone.
        const auto write = [this, index, control, pause] {
            pause->stop();
            if (!control->document()->isModified())
                return;
            control->document()->setModified(false);
            put(index, control->toPlainText());
        };
        // setPlainText in show raises this signal as well, and m_showing keeps it from starting
        // the timer.
        connect(control, &QPlainTextEdit::textChanged, pause, [this, pause] {
            if (!m_showing)
                pause->start();
        });
        connect(pause, &QTimer::timeout, this, write);
        // Whoever leaves it sooner may go to another object.
        connect(qApp, &QApplication::focusChanged, pause, [control, write](const QWidget *left, const QWidget *entered) {
            // The application outlives this editor. The connection hangs on pause, a child of
            // control, and so ends when the editor is deleted.
            if (left == control)
                write();
            // As in a line: what is typed next replaces the name of a file that stands there.
            if (entered == control && isWorkingByKeys())
                control->selectAll();
        });
        // Equal text is left in place, since setPlainText would reset the cursor and the editor's
        // own undo history.
        row.show = [control](const QVariant &value) {
            if (!control->document()->isModified() && control->toPlainText() != value.toString())
                control->setPlainText(value.toString());
        };
        break;
    }
    }
    // A field without set can only show. Qt keeps a child that was disabled by itself disabled
    // when the whole group is enabled again.
    if (row.control && !field.set && field.kind != KFormatField::Heading)
        row.control->setEnabled(false);
    return row;
}

// For fields about frames, the shapes of the ordinary target are wrapped in a target of their
// frames. Without shapes the ordinary one is returned as it is, null included.
FormatTargetPtr KFormatFieldsContent::target(bool forChange) const
{
    const FormatTargetPtr items = KxFormatGroupContent::target(forChange);
    return m_ofFrames && items && items->shapes() ? formatTargetOfFrames(items->shapes()) : items;
}

// The change reaches the items that the field's own reach names, under the undo text that the
// whole group shares.
void KFormatFieldsContent::put(int index, const QVariant &value)
{
    if (m_showing)
        return;
    const KFormatField &field = m_fields[size_t(index)];
    change(m_step, field.reach, [&](FormatItem &item) { field.set(item, value); });
    // Other fields may follow from this one.
    onUpdateDataRequest();
}

/// Texts that fit their boxes differ in height by less than anybody reads.
static bool isSame(KFormatField::Kind kind, const QVariant &a, const QVariant &b)
{
    // This is 457.2 EMU or 0.036 pt: heights of 12700 and 13000 EMU count as the same, 12700 and
    // 13200 as different.
    constexpr double Unseen = 0.0005 * EmuPerInch;
    const bool isLength = kind == KFormatField::Length || kind == KFormatField::Points;
    // Validity is compared as well, since an invalid variant would give a default colour and could
    // equal a real one.
    if (kind == KFormatField::Color) // variants compare only what they know
        return a.isValid() == b.isValid() && a.value<drawing::Color>() == b.value<drawing::Color>();
    return a == b || (isLength && a.isValid() && b.isValid() && std::abs(a.toDouble() - b.toDouble()) < Unseen);
}

void KFormatFieldsContent::onUpdateDataRequest()
{
    if (!m_initialised || !isVisible())
        return;
    const FormatTargetPtr items = target();
    setEnabled(hasTarget());
    // Stays set for the whole loop. Any way out added below must clear it, or put would drop every
    // later edit.
    m_showing = true;
    for (int i = 0; i < m_rows.size(); ++i) {
        Common<QVariant> common;
        // Visibility follows the first item. With no target it stays as it was.
        if (const auto &applies = m_fields[size_t(i)].applies; items && applies) {
            const bool isKnown = firstOf(items.get(), m_fields[size_t(i)].reach, applies);
            for (QWidget *widget : { m_rows[i].label, m_rows[i].control }) {
                if (widget)
                    widget->setVisible(isKnown);
            }
        }
        if (items && m_rows[i].show)
            items->read(m_fields[size_t(i)].reach, [&, &field = m_fields[size_t(i)]](FormatItem &item) {
                // The first item gives the value and later ones are compared with it. Reading
                // stops at the first difference, as the outcome is settled then.
                const QVariant own = field.get(item);
                if (common.count++ == 0)
                    common.value = own;
                else
                    common.mixed = !isSame(field.kind, own, common.value);
                return !common.mixed;
            });
        // An invalid value stands both for differing items and for no items, so each show function
        // needs just one empty state.
        if (m_rows[i].show)
            m_rows[i].show(common.mixed ? QVariant() : common.value);
    }
    m_showing = false;
}
