#include "core/paint/printer.h"

#include "core/runtime/log.h"

#include <QHash>
#include <QPageLayout>

namespace zav_qt {

QPrinterInfo QPrinterInfo::defaultPrinter(bool)
{
    return ::QPrinterInfo::defaultPrinter();
}

QString QPrinterInfo::defaultPrinterName(bool)
{
    return ::QPrinterInfo::defaultPrinterName();
}

QStringList QPrinterInfo::availablePrinterNames(bool)
{
    return ::QPrinterInfo::availablePrinterNames();
}

QPrinter::QPrinter(const ::QPrinterInfo &info, PrinterMode mode, bool)
    : ::QPrinter(info, mode)
{
}

bool QPrinter::isValid() const
{
    // Files need no printer.
    return outputFormat() == PdfFormat || !::QPrinterInfo::printerInfo(printerName()).isNull();
}

QRectF QPrinter::paperRectInTwips() const
{
    return zpt::printPaperRectInTwips(*this);
}

QRectF QPrinter::printableAreaInTwips() const
{
    return zpt::printableAreaInTwips(*this);
}

}

namespace zpt {

constexpr double TwipsPerPoint = 20;

static QRectF inTwips(const QRectF &points)
{
    return { points.topLeft() * TwipsPerPoint, points.size() * TwipsPerPoint };
}

zav_qt::QPrinterInfo findPrinterByName(const QString &name, const QPrinterInfo &otherwise)
{
    const QPrinterInfo found = QPrinterInfo::printerInfo(name);
    return found.isNull() ? otherwise : found;
}

QRectF printPaperRectInTwips(const QPrinter &printer)
{
    return inTwips(printer.pageLayout().fullRect(QPageLayout::Point));
}

QRectF printableAreaInTwips(const QPrinter &printer)
{
    return inTwips(printer.pageLayout().paintRect(QPageLayout::Point));
}

}

namespace {

class PrinterSet : public IKPrinterSet {
public:
    HRESULT deviceMode(const QString &name, KDeviceMode *mode) const override
    {
        const QPrinterInfo info = QPrinterInfo::printerInfo(name);
        if (info.isNull() || !mode)
            return E_FAIL;
        if (m_chosen.contains(name)) {
            *mode = m_chosen.value(name);
            return S_OK;
        }
        const QPrinter printer(info);
        *mode = {};
        mode->duplex = info.defaultDuplexMode() == QPrinter::DuplexLongSide ? KDeviceMode::Vertical
            : info.defaultDuplexMode() == QPrinter::DuplexShortSide         ? KDeviceMode::Horizontal
                                                                            : KDeviceMode::Simplex;
        mode->source = printer.paperSource();
        mode->copies = printer.copyCount();
        mode->collate = printer.collateCopies();
        mode->landscape = printer.pageLayout().orientation() == QPageLayout::Landscape;
        return S_OK;
    }
    HRESULT setDeviceMode(const QString &name, const KDeviceMode &mode) override
    {
        if (QPrinterInfo::printerInfo(name).isNull())
            return E_FAIL;
        m_chosen.insert(name, mode);
        return S_OK;
    }
    QString driverName(const QString &name) const override { return QPrinterInfo::printerInfo(name).makeAndModel(); }

private:
    QHash<QString, KDeviceMode> m_chosen;
};

}

IKPrinterSet *_zav_GetPrinterSet()
{
    static PrinterSet set;
    return &set;
}

// ---- Marks in the log ----

KPrinterPref &KPrinterPref::getInstance()
{
    static KPrinterPref marks;
    return marks;
}

void KPrinterPref::enterScene(int scene, int)
{
    KxLogger::writeInfo(QStringLiteral("print"), QStringLiteral("Begin %1").arg(scene));
}

void KPrinterPref::leaveScene(int scene)
{
    KxLogger::writeInfo(QStringLiteral("print"), QStringLiteral("End %1").arg(scene));
}

void KPrinterPref::startApi(const char *tag)
{
    KxLogger::writeInfo(QStringLiteral("print"), QStringLiteral("Ask: %1").arg(QLatin1String(tag)));
}

void KPrinterPref::endApi(const char *tag)
{
    KxLogger::writeInfo(QStringLiteral("print"), QStringLiteral("Answered: %1").arg(QLatin1String(tag)));
}

// ---- Questions to the print system ----

KThreadingPrint *KThreadingPrint::getInstance()
{
    static KThreadingPrint instance;
    return &instance;
}

QString KThreadingPrint::requestDefaultPrinterName()
{
    return QPrinterInfo::defaultPrinterName();
}

QStringList KThreadingPrint::requestAvailablePrinterNames()
{
    return QPrinterInfo::availablePrinterNames();
}

bool KThreadingPrint::requestPrinterInfoIsNull(const QString &name)
{
    return QPrinterInfo::printerInfo(name).isNull();
}

bool KThreadingPrint::requestDefaultPrinterNameAndIsNull(QString *name)
{
    const QPrinterInfo info = QPrinterInfo::defaultPrinter();
    if (name)
        *name = info.printerName();
    return info.isNull();
}
