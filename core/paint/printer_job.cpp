// Documents on their way to the print system.
#include "core/paint/printer.h"
#include "core/runtime/log.h"

#include <QFile>

#include <cups/cups.h>

#include <memory>

namespace zpt {

namespace {

/// Options of one job, over those that the user set for the printer.
class Options {
public:
    explicit Options(const cups_dest_t &printer)
    {
        for (int i = 0; i < printer.num_options; ++i)
            set(printer.options[i].name, printer.options[i].value);
    }
    ~Options() { cupsFreeOptions(m_count, m_list); }
    Options(const Options &) = delete;

    void set(const char *name, const QByteArray &value) { m_count = cupsAddOption(name, value.constData(), m_count, &m_list); }
    int count() const { return m_count; }
    cups_option_t *list() const { return m_list; }

private:
    int m_count = 0;
    cups_option_t *m_list = nullptr;
};

/// The trays that a Windows driver numbers from 1; others keep the printer's choice.
const char *trayName(int source)
{
    static const char *const names[] = { nullptr, "top", "bottom", "middle", "manual", "envelope", "envelope", "auto",
        nullptr, nullptr, nullptr, "large-capacity", nullptr, nullptr, "main", nullptr };
    return source > 0 && source < int(std::size(names)) ? names[source] : nullptr;
}

QByteArray mediaName(const QPageSize &size)
{
    const QSize hundredths = (size.size(QPageSize::Millimeter) * 100).toSize();
    const pwg_media_t *media = pwgMediaForSize(hundredths.width(), hundredths.height());
    return media ? QByteArray(media->pwg) : size.key().toUtf8();
}

}

using Destination = std::unique_ptr<cups_dest_t, void (*)(cups_dest_t *)>;

/// Null for a printer that has vanished.
static Destination destinationOf(const QString &printer)
{
    const QStringList name = printer.split(QLatin1Char('/')); // an instance may stand behind the name
    return Destination(cupsGetNamedDest(CUPS_HTTP_DEFAULT, name[0].toUtf8().constData(),
                           name.size() > 1 ? name[1].toUtf8().constData() : nullptr),
        [](cups_dest_t *found) { cupsFreeDests(1, found); });
}

QVector<Tray> printerTrays(const QString &printer)
{
    QVector<Tray> trays;
    const Destination target = printer.isEmpty() ? Destination(nullptr, nullptr) : destinationOf(printer);
    const std::unique_ptr<cups_dinfo_t, void (*)(cups_dinfo_t *)> info(
        target ? cupsCopyDestInfo(CUPS_HTTP_DEFAULT, target.get()) : nullptr, cupsFreeDestInfo);
    ipp_attribute_t *known = info ? cupsFindDestSupported(CUPS_HTTP_DEFAULT, target.get(), info.get(), "media-source") : nullptr;
    for (int i = 0; i < (known ? ippGetCount(known) : 0); ++i) {
        const char *name = ippGetString(known, i, nullptr);
        const char *title = cupsLocalizeDestValue(CUPS_HTTP_DEFAULT, target.get(), info.get(), "media-source", name);
        for (int source = 1; source < 16; ++source) {
            if (trayName(source) && !qstrcmp(trayName(source), name)) {
                trays.append({ source, QString::fromUtf8(title ? title : name) });
                break;
            }
        }
    }
    return trays;
}

HRESULT sendToPrinter(const QString &printer, const QString &document, const PrinterJob &job)
{
    const Destination target = destinationOf(printer);
    if (!target)
        return OLE_E_NOTRUNNING;
    Options options(*target);
    options.set("copies", QByteArray::number(job.copies));
    options.set("collate", job.collate ? "true" : "false");
    options.set("sides",
        job.duplex == KDeviceMode::Vertical         ? "two-sided-long-edge"
            : job.duplex == KDeviceMode::Horizontal ? "two-sided-short-edge"
                                                    : "one-sided");
    if (!job.colors)
        options.set("print-color-mode", "monochrome");
    if (job.paper.isValid())
        options.set("media", mediaName(job.paper));
    if (const char *tray = trayName(job.paperSource))
        options.set("media-source", tray);
    if (cupsPrintFile(target->name, QFile::encodeName(document).constData(), job.title.toUtf8().constData(),
            options.count(), options.list()))
        return S_OK;
    KxLogger::writeWarning(QStringLiteral("print"), QString::fromUtf8(cupsLastErrorString()));
    return cupsLastError() == IPP_STATUS_ERROR_NOT_AUTHORIZED || cupsLastError() == IPP_STATUS_ERROR_FORBIDDEN
        ? E_ACCESSDENIED
        : OLE_E_NOTRUNNING;
}

}
