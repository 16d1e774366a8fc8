// Documents on their way to the print system.
#include "core/paint/printer.h"
#include "core/runtime/log.h"

#include <QFile>

#include <cups/cups.h>

namespace zpt {

namespace {

/// Options of one job, over those that the user set for the printer.
class Options {
public:
    // The user's settings for the printer go in first. cupsAddOption replaces a value that already
    // stands under the same name, so whatever sendToPrinter sets later wins over them.
    explicit Options(const cups_dest_t &printer)
    {
        for (int i = 0; i < printer.num_options; ++i)
            set(printer.options[i].name, printer.options[i].value);
    }
    ~Options() { cupsFreeOptions(m_count, m_list); }
    // The list belongs to this object, and a copy would free it a second time.
    Options(const Options &) = delete;

    // CUPS copies name and value, so short-lived byte arrays may be passed. The list can move as
    // it grows: what list() gave before a call must not be used after it.
    void set(const char *name, const QByteArray &value) { m_count = cupsAddOption(name, value.constData(), m_count, &m_list); }
    int count() const { return m_count; }
    cups_option_t *list() const { return m_list; }

private:
    int m_count = 0;
    cups_option_t *m_list = nullptr;
};

// Owns what CUPS tells of one printer, and is false when CUPS finds none of that name. Abilities
// keeps the bare pointer, so it has to end before this does.
struct Printer {
    explicit Printer(const QString &printer)
    {
        // "Office/draft" asks for the instance "draft" of "Office"; a plain "Office" passes null,
        // which means the printer without an instance.
        const QStringList name = printer.split(QLatin1Char('/')); // an instance may stand behind the name
        m_found = cupsGetNamedDest(CUPS_HTTP_DEFAULT, name[0].toUtf8().constData(), name.size() > 1 ? name[1].toUtf8().constData() : nullptr);
    }
    ~Printer() { cupsFreeDests(m_found ? 1 : 0, m_found); }
    Printer(const Printer &) = delete;
    explicit operator bool() const { return m_found; }
    cups_dest_t *get() const { return m_found; }
    cups_dest_t *operator->() const { return m_found; }

private:
    cups_dest_t *m_found;
};

/// What a printer can do, asked of itself.
class Abilities {
public:
    explicit Abilities(cups_dest_t *printer)
        : m_printer(printer)
    {
        // A printer that is off or far away holds the caller for about three seconds at this step.
        // Without a connection m_info stays null, and feature() then answers with no values.
        constexpr int Patience = 3000; // milliseconds
        m_server = cupsConnectDest(printer, CUPS_DEST_FLAGS_NONE, Patience, nullptr, nullptr, 0, nullptr, nullptr);
        m_info = m_server ? cupsCopyDestInfo(m_server, printer) : nullptr;
    }
    ~Abilities()
    {
        cupsFreeDestInfo(m_info);
        httpClose(m_server);
    }
    Abilities(const Abilities &) = delete;

    // The values keep the printer's own spelling as their name, because sendToPrinter hands that
    // name back as an option. The label beside it is for people.
    PrinterFeature feature(const char *name) const
    {
        PrinterFeature feature { QString::fromLatin1(name), {}, {}, {} };
        ipp_attribute_t *found = m_info ? cupsFindDestSupported(m_server, m_printer, m_info, name) : nullptr;
        // ippGetCount gives 0 for null, so an unknown feature or a silent printer skips the loop
        // and leaves label and standard empty.
        for (int i = 0; i < ippGetCount(found); ++i) {
            const QByteArray value = textOf(found, i);
            feature.values.append({ QString::fromUtf8(value), readable(cupsLocalizeDestValue(m_server, m_printer, m_info, name, value.constData()), value) });
        }
        if (found) {
            feature.label = readable(cupsLocalizeDestOption(m_server, m_printer, m_info, name), name);
            ipp_attribute_t *standard = cupsFindDestDefault(m_server, m_printer, m_info, name);
            feature.standard = standard ? QString::fromUtf8(textOf(standard, 0)) : QString();
        }
        return feature;
    }

private:
    /// Many printers have no words for people, only "tray-2".
    static QString readable(const char *label, const QByteArray &name)
    {
        // "tray-2" without a better label becomes "Tray 2". A label that differs from the name is
        // left as it is, and the test for empty text guards text[0].
        QString text = QString::fromUtf8(label ? label : name.constData());
        if (text == QLatin1String(name) && !text.isEmpty()) {
            text.replace(QLatin1Char('-'), QLatin1Char(' '));
            text[0] = text[0].toUpper();
        }
        return text;
    }
    static QByteArray textOf(ipp_attribute_t *values, int i)
    {
        // Qualities and finishings come as enums, for which ippGetString has nothing to give.
        // Their number as text, such as "4", serves as the name instead.
        const ipp_tag_t kind = ippGetValueTag(values);
        return kind == IPP_TAG_ENUM || kind == IPP_TAG_INTEGER ? QByteArray::number(ippGetInteger(values, i))
                                                               : QByteArray(ippGetString(values, i, nullptr));
    }

    cups_dest_t *m_printer;
    http_t *m_server;
    cups_dinfo_t *m_info;
};

/// Trays as Windows drivers number them from 1. Others are known by their place in the printer's own list.
constexpr const char *kTrays[] = { nullptr, "top", "bottom", "middle", "manual", "envelope", "envelope", "auto", nullptr, nullptr,
    nullptr, "large-capacity", nullptr, nullptr, "main", nullptr };
constexpr int FirstOwnTray = 256;

int trayNumber(const QString &name, int place)
{
    // Counting begins at 1, as 0 in PrinterJob means the printer's own choice. "envelope" stands
    // twice and gives 5, the first place; an unlisted name at place 2 gives 256 + 2 = 258.
    for (int i = 1; i < int(std::size(kTrays)); ++i) {
        if (kTrays[i] && name == QLatin1String(kTrays[i]))
            return i;
    }
    return FirstOwnTray + place;
}

QByteArray mediaName(const QPageSize &size)
{
    // PWG sizes count in hundredths of a millimetre: A4 is 21000 by 29700 and gives
    // "iso_a4_210x297mm". Where no name is found, Qt's own key stands in.
    const QSize hundredths = (size.size(QPageSize::Millimeter) * 100).toSize();
    const pwg_media_t *media = pwgMediaForSize(hundredths.width(), hundredths.height());
    return media ? QByteArray(media->pwg) : size.key().toUtf8();
}

}

QVector<PrinterFeature> printerFeatures(const QString &name)
{
    // Declared first and so destroyed last: the bracket in the log also covers the closing of the
    // connection, on whichever return.
    const KPrinterPrefApi noted("GP");
    const Printer printer(name);
    QVector<PrinterFeature> features;
    if (!printer)
        return features;
    const Abilities abilities(printer.get());
    for (const char *each : { "media-source", "media-type", "print-quality", "output-bin", "finishings" }) {
        const PrinterFeature feature = abilities.feature(each);
        // A single value leaves nothing to choose, so such a feature isn't offered.
        if (feature.values.size() > 1)
            features.append(feature);
    }
    return features;
}

QVector<PaperSource> paperSources(const QString &name)
{
    QVector<PaperSource> sources;
    const Printer printer(name);
    if (!printer)
        return sources;
    // The list is a copy, so it outlives the connection, which closes before the loop begins.
    // sources.size() is the place of the tray in the printer's list, from which trayNumber makes
    // numbers for unlisted names.
    for (const PrinterFeature::Value &tray : Abilities(printer.get()).feature("media-source").values)
        sources.append({ trayNumber(tray.name, sources.size()), tray.name, tray.label });
    return sources;
}

bool makesFiles(const QString &name)
{
    // An empty or unknown name falls back to the system's printer. If CUPS doesn't know that one
    // either, device stays empty and the answer is false.
    const Printer printer(findPrinterByName(name, QPrinterInfo::defaultPrinter()).printerName());
    const QByteArray device = printer ? cupsGetOption("device-uri", printer->num_options, printer->options) : nullptr;
    return device.startsWith("cups-pdf:") || device.startsWith("file:");
}

HRESULT sendToPrinter(const QString &name, const QString &document, const PrinterJob &job)
{
    const KPrinterPrefApi noted("QB");
    const Printer printer(name);
    if (!printer)
        return OLE_E_NOTRUNNING;
    Options options(*printer.get());
    // Chosen features come before the fixed fields of the job, so a "sides" or "copies" among them
    // gives way to what job.duplex and job.copies say.
    for (auto chosen = job.features.begin(); chosen != job.features.end(); ++chosen)
        options.set(chosen.key().toUtf8().constData(), chosen.value().toUtf8());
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
    if (job.paperSource) {
        // The job has only the tray's number, so the printer is asked again for the name behind
        // it. A number that it no longer lists sets nothing here, and an earlier "media-source"
        // stays.
        for (const PaperSource &source : paperSources(name)) {
            if (source.id == job.paperSource)
                options.set("media-source", source.name.toUtf8());
        }
    }
    // cupsPrintFile gives the number of the new job, and 0 when it failed.
    if (cupsPrintFile(printer->name, QFile::encodeName(document).constData(), job.title.toUtf8().constData(), options.count(), options.list()))
        return S_OK;
    KxLogger::writeWarning(QStringLiteral("print"), QString::fromUtf8(cupsLastErrorString()));
    // A refusal is told apart, so that callers can say that rights are lacking; every other
    // failure is reported like a printer that has vanished.
    return cupsLastError() == IPP_STATUS_ERROR_NOT_AUTHORIZED || cupsLastError() == IPP_STATUS_ERROR_FORBIDDEN
        ? E_ACCESSDENIED
        : OLE_E_NOTRUNNING;
}

}
