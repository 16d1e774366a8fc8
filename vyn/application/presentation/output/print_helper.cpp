#include "vyn/application/presentation/output/print_helper.h"

#include "core/base/strings.h"
#include "vyn/api/interfaces/print_options_info.h"
#include "vyn/application/presentation/presentation.h"

constexpr double TwipsPerPoint = 20;

QString KPrintHelper::s_remembered;

KPrintHelper::KPrintHelper(KVPresentation *presentation)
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
    return name.empty() ? GetPrinters().value(0) : name.toQString();
}

void KPrintHelper::SetActivePrinter(const QString &name)
{
    m_options->put_ActivePrinter(zbase::tv_bstr(name).get());
    s_remembered.clear();
}

QString KPrintHelper::GetDocumentPrinter() const
{
    if (!s_remembered.isEmpty())
        return s_remembered;
    zbase::tv_bstr name;
    m_options->get_ActivePrinter(name.put());
    return GetPrinters().contains(name.toQString()) ? name.toQString() : QString();
}

void KPrintHelper::SetRememberedPrinter(const QString &name)
{
    s_remembered = name;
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
    return CanDuplex(printer) ? mode.duplex : int(KDeviceMode::Simplex);
}

void KPrintHelper::SetPrinterDuplex(const QString &printer, int duplex)
{
    KDeviceMode mode;
    if (FAILED(_zav_GetPrinterSet()->deviceMode(printer, &mode)))
        return;
    mode.duplex = duplex;
    _zav_GetPrinterSet()->setDeviceMode(printer, mode);
}

void KPrintHelper::SetDuplex(bool wanted)
{
    m_options.query<IKPrintOptionsInfo>()->SetDuplex(
        wanted && GetPrinterDuplex(GetActivePrinter()) == KDeviceMode::Simplex);
}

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
    return !own.isEmpty() ? own
                          : QList<QPageSize> { QPageSize(QPageSize::A4), QPageSize(QPageSize::A3), QPageSize(QPageSize::A5),
                                QPageSize(QPageSize::Letter), QPageSize(QPageSize::Legal), QPageSize(QPageSize::Tabloid) };
}

int KPrintHelper::FindPaperSize(const QString &printer, const QSizeF &twips) const
{
    constexpr double Near = 60; // twips; a millimetre
    const QSizeF wanted = twips.width() > twips.height() ? twips.transposed() : twips;
    const QList<QPageSize> sizes = GetPaperSizes(printer);
    for (int i = 0; i < sizes.size(); ++i) {
        const QSizeF size = sizes[i].size(QPageSize::Point) * TwipsPerPoint;
        if (std::abs(size.width() - wanted.width()) < Near && std::abs(size.height() - wanted.height()) < Near)
            return i;
    }
    return -1;
}
