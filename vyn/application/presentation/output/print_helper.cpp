/*
 * Answers questions about printers and paper for one presentation and writes the choices back. The
 * active printer and the turning of sheets by hand stand in the presentation's print options,
 * duplex in the printer's own device mode, and the paper size in the model. The duplex methods
 * weigh the first two against each other, so that only one of them turns the sheets. Paper is
 * compared in twips.
 */
#include "vyn/application/presentation/output/print_helper.h"

#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/layer/document_rights.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/print_options_info.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide_resize.h"

#include <QCoreApplication>


KPrintHelper::KPrintHelper(KVPresentation *presentation)
    : m_presentation(presentation)
{
    presentation->get_PrintOptions(m_options.put());
}

QStringList KPrintHelper::GetPrinters() const
{
    return zav_qt::QPrinterInfo::availablePrinterNames();
}

QString KPrintHelper::GetActivePrinter() const
{
    zbase::tv_bstr name;
    m_options->get_ActivePrinter(name.put());
    // With no printer installed, value(0) gives an empty string rather than failing.
    return name.empty() ? GetPrinters().value(0) : name.toQString();
}

void KPrintHelper::SetActivePrinter(const QString &name)
{
    m_options->put_ActivePrinter(zbase::tv_bstr(name).get());
}

QString KPrintHelper::GetDocumentPrinter() const
{
    zbase::tv_bstr name;
    m_options->get_ActivePrinter(name.put());
    // Unlike GetActivePrinter, this puts no other printer in place of one that isn't in the list.
    return GetPrinters().contains(name.toQString()) ? name.toQString() : QString();
}

bool KPrintHelper::CanDuplex(const QString &printer) const
{
    const auto modes = QPrinterInfo::printerInfo(printer).supportedDuplexModes();
    return modes.contains(QPrinter::DuplexLongSide) || modes.contains(QPrinter::DuplexShortSide)
        || modes.contains(QPrinter::DuplexAuto);
}

int KPrintHelper::GetPrinterDuplex(const QString &printer) const
{
    KDeviceMode mode;
    _zav_GetPrinterSet()->deviceMode(printer, &mode);
    // A printer that can't turn sheets counts as Simplex, whatever its device mode says.
    return CanDuplex(printer) ? mode.duplex : int(KDeviceMode::Simplex);
}

void KPrintHelper::SetPrinterDuplex(const QString &printer, int duplex)
{
    KDeviceMode mode;
    // The whole mode is read first and written back with one field changed, so the printer's other
    // settings stay.
    if (FAILED(_zav_GetPrinterSet()->deviceMode(printer, &mode)))
        return;
    mode.duplex = duplex;
    _zav_GetPrinterSet()->setDeviceMode(printer, mode);
}

void KPrintHelper::SetDuplex(bool wanted)
{
    // The flag means turning by hand. It is set only while the active printer prints one side;
    // otherwise the sheets would be turned twice.
    m_options.query<IKPrintOptionsInfo>()->SetDuplex(
        wanted && GetPrinterDuplex(GetActivePrinter()) == KDeviceMode::Simplex);
}

// Reading also tidies up: when the printer turns the sheets itself, the flag for turning by hand
// is cleared and the answer is true. Callers that want to tell the two ways apart must read that
// flag after this call.
bool KPrintHelper::GetDuplex() const
{
    const auto options = m_options.query<IKPrintOptionsInfo>();
    if (GetPrinterDuplex(GetActivePrinter()) != KDeviceMode::Simplex)
        options->SetDuplex(false);
    else
        return options->GetDuplex();
    return true;
}

QList<QPageSize> KPrintHelper::GetPaperSizes(const QString &printer) const
{
    const QList<QPageSize> own = QPrinterInfo::printerInfo(printer).supportedPageSizes();
    // A printer that reports no sizes gets this common list, so that there is something to choose
    // from.
    return !own.isEmpty() ? own
                          : QList<QPageSize> { QPageSize(QPageSize::A4), QPageSize(QPageSize::A3), QPageSize(QPageSize::A2),
                                QPageSize(QPageSize::A1), QPageSize(QPageSize::A0), QPageSize(QPageSize::A5),
                                QPageSize(QPageSize::Letter), QPageSize(QPageSize::Legal), QPageSize(QPageSize::Tabloid) };
}

// Sizes are compared upright: 16838 x 11906 is looked for as 11906 x 16838. Both sides must differ
// by less than 60 twips, and the first match wins. The result is a place in GetPaperSizes of the
// same printer.
int KPrintHelper::FindPaperSize(const QString &printer, const QSizeF &twips) const
{
    constexpr double Near = 60; // twips; a millimetre
    const QSizeF wanted = twips.width() > twips.height() ? twips.transposed() : twips;
    const QList<QPageSize> sizes = GetPaperSizes(printer);
    for (int i = 0; i < sizes.size(); ++i) {
        const QSizeF size = paperTwips(sizes[i]);
        if (std::abs(size.width() - wanted.width()) < Near && std::abs(size.height() - wanted.height()) < Near)
            return i;
    }
    return -1;
}

QSizeF KPrintHelper::paperTwips(const QPageSize &size)
{
    const QSizeF twips = size.size(QPageSize::Millimeter) * (EmuPerMillimetre / EmuPerTwip);
    return QSizeF(qRound(twips.width()), qRound(twips.height()));
}

QString KPrintHelper::paperText(const QPageSize &size)
{
    const QSizeF sides = size.size(QPageSize::Millimeter);
    return size.name() + QStringLiteral("(%1mm x %2mm)").arg(qRound(sides.width())).arg(qRound(sides.height()));
}

QString KPrintHelper::GetPrinterDetails(const QString &printer)
{
    const QPrinterInfo info = QPrinterInfo::printerInfo(printer);
    const char *const state = info.state() == QPrinter::Idle ? QT_TRANSLATE_NOOP("KxPrinter", "Ready")
        : info.state() == QPrinter::Active                   ? QT_TRANSLATE_NOOP("KxPrinter", "Printing")
        : info.state() == QPrinter::Aborted                  ? QT_TRANSLATE_NOOP("KxPrinter", "Stopped")
                                                             : QT_TRANSLATE_NOOP("KxPrinter", "Error");
    QStringList details { QCoreApplication::translate("KxPrinter", state), info.location(), info.description() };
    // Empty places and descriptions are dropped, so no separator stands alone.
    details.removeAll(QString());
    return details.join(QStringLiteral(" · "));
}

int KPrintHelper::allowedCopies(KVPresentation *presentation)
{
    // The value stays -1, no limit, when the presentation has no service for rights.
    int copies = -1;
    if (const auto rights = presentation->service<IKAdvRightEventFire>())
        rights->FireC13(&copies);
    return copies;
}

QSizeF KPrintHelper::GetPaperSize() const
{
    return paperSize(m_presentation->model());
}

void KPrintHelper::SetPaperSize(const QSizeF &twips)
{
    const QSizeF now = GetPaperSize();
    // Only the direction of the present paper counts. If it lies at 16838 x 11906 and 16838 x
    // 23811 is asked for, the sides are swapped to 23811 x 16838. A square counts as lying.
    const bool turns = (twips.width() < twips.height()) != (now.width() < now.height());
    const QSizeF wanted = turns ? twips.transposed() : twips;
    // Leaving before the guard is made keeps an unchanged size out of the undo list.
    if (wanted == now)
        return;
    KTransToolGuard guard(&m_presentation->undo(), "Page Setup");
    guard.done = resizePaper(m_presentation->model(), wanted);
}
