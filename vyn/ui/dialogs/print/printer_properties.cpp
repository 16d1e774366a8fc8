/*
 * Builds a dialog from what a printer offers, starts it with the values of the given device mode
 * and writes them back after OK. Copies, collating and sides have fixed controls, while the
 * printer's own features get one combo box each, made at run time. Those boxes carry the feature's
 * name and standard value with them, so that reading them back needs no second look at the
 * printer.
 */
#include "vyn/ui/dialogs/print/printer_properties.h"

#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/widgets/widgets.h"
#include "core/paint/printer.h"
#include "vyn/commands/view/preview_options.h"

#include <QCoreApplication>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QSpinBox>

static QString text(const char *source)
{
    return QCoreApplication::translate("KxPrinter", source);
}

// Sets the hook askForPrinterProperties while the program's static objects are initialized;
// s_known exists only to make that assignment run.
static const auto s_known = askForPrinterProperties = ShowPrinterProperties;

bool ShowPrinterProperties(const QString &printer, KDeviceMode *mode, QWidget *parent)
{
    KxStyleDialog dialog(parent);
    setWndClassName(&dialog, "KxPrinterProperties");
    dialog.setWindowTitle(text("Properties of %1").arg(printer));
    auto *form = new QFormLayout(&dialog);
    auto *copies = new QSpinBox;
    copies->setRange(1, 32767);
    copies->setValue(mode->copies);
    auto *collate = new QCheckBox(text("Collate"));
    collate->setChecked(mode->collate);
    auto *sides = new KComboBoxEx;
    sides->addItem(text("Print one sided"), KDeviceMode::Simplex);
    if (QPrinterInfo::printerInfo(printer).supportedDuplexModes().size() > 1) {
        sides->addItem(text("Flip on long edge"), KDeviceMode::Vertical);
        sides->addItem(text("Flip on short edge"), KDeviceMode::Horizontal);
    }
    // findData gives -1 for a mode that isn't in the list. Then the first entry, one sided, is
    // shown, and OK writes that back.
    sides->setCurrentIndex(qMax(0, sides->findData(mode->duplex)));
    form->addRow(text("Copies:"), copies);
    form->addRow(QString(), collate);
    form->addRow(text("Sides:"), sides);

    QVector<KComboBoxEx *> features;
    for (const zpt::PrinterFeature &feature : zpt::printerFeatures(printer)) {
        auto *values = new KComboBoxEx;
        values->setObjectName(feature.name);
        for (const auto &value : feature.values)
            values->addItem(value.label, value.name);
        // A feature missing from the mode stands at its standard value; a value the printer
        // doesn't list falls back to the first entry.
        values->setCurrentIndex(qMax(0, values->findData(mode->features.value(feature.name, feature.standard))));
        values->setProperty("standard", feature.standard);
        form->addRow(feature.label + QLatin1Char(':'), values);
        features.append(values);
    }
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    form->addRow(buttons);
    if (runModal(&dialog) != QDialog::Accepted)
        return false;

    // Nothing is written to the mode before this point, so Cancel leaves it untouched.
    mode->copies = copies->value();
    mode->collate = collate->isChecked();
    mode->duplex = sides->currentData().toInt();
    // Only what differs from the standard is kept, which is why the old entries must go first: a
    // feature set back to its standard would otherwise keep its former value.
    mode->features.clear();
    for (const KComboBoxEx *values : features) {
        if (values->currentData() != values->property("standard"))
            mode->features.insert(values->objectName(), values->currentData().toString());
    }
    return SUCCEEDED(_zav_GetPrinterSet()->setDeviceMode(printer, *mode));
}
