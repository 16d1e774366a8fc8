/*
 * Sends an event with its fields to a collector, packed into the address of a download.
 * reportUsage stops early when reports are off, no collector is named or ICNotSend is set, then
 * asks for the draw that fits the share, and only then builds the address and starts the task. The
 * draw for runs stays in a static, the one for installations in the settings, unless ICForTest
 * asks for a new one at each call.
 */
#include "core/runtime/usage_reports.h"

#include "core/base/strings.h"
#include "core/runtime/dirs.h"
#include "core/runtime/downloads.h"
#include "core/runtime/product.h"
#include "core/runtime/settings.h"
#include "core/runtime/texts.h"

#include <QCoreApplication>
#include <QRandomGenerator>

static const QString kService = QStringLiteral("usage");

static bool isDrawn(int among)
{
    // True in one of so many cases; for 1 and less it is certain, since bounded(1) can only give
    // 0.
    return QRandomGenerator::global()->bounded(qMax(among, 1)) == 0;
}

/// The same for the whole run.
static bool isRunDrawn()
{
    constexpr int Usual = 1000;
    static const bool isDrawnNow = [] {
        zbase::tv_bstr text;
        if (FAILED(_zav_RegQueryValue(RootVyn, u"Application Settings", u"TestVersion", text.put())) || !text.length())
            return isDrawn(Usual);
        const QString version = bstrToQString(text.get());
        // A value other than these three names lets every run report.
        return isDrawn(version == QLatin1String("large") ? 10 : version == QLatin1String("mid") ? 100 : version == QLatin1String("low") ? 1000 : 1);
    }();
    return isDrawnNow;
}

/// People stay in their group.
static bool isInstallationDrawn()
{
    constexpr int Thousand = 1000, Usual = 100, Unknown = -1;
    // A share of 50 lets in the draws from 950 to 999, which is 5 in 100. Nothing is stored here.
    if (const int share = _zav_RegQueryValueI(RootCommon, u"", u"ICForTest", 0))
        return QRandomGenerator::global()->bounded(Thousand) >= Thousand - share;
    int drawn = _zav_RegQueryValueI(RootCommon, u"", u"ICCTS_IC", Unknown);
    if (drawn == Unknown) {
        drawn = isDrawn(_zav_RegQueryValueI(RootCommon, u"", u"ICPercentCT_IC", Usual));
        // Stored as 0 or 1, so later calls find an answer instead of Unknown and don't draw again.
        _zav_RegSetValueI(RootCommon, u"", u"ICCTS_IC", drawn);
    }
    return drawn;
}

/// Six bits a character, the lowest first.
static QString packed(const QByteArray &bytes)
{
    static constexpr char letters[] = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz-_";
    constexpr unsigned Bits = 6, Mask = 63;
    QString text;
    unsigned waiting = 0, count = 0;
    for (const char byte : bytes) {
        // The bits not yet written stay in waiting, and count tells how many. For "ab", 0x61 gives
        // X and leaves 1; with 0x62 above it come 9 and, from the rest, 6. Without uchar, bytes
        // from 128 on would fill the upper bits with ones.
        waiting |= unsigned(uchar(byte)) << count;
        for (count += 8; count >= Bits; count -= Bits, waiting >>= Bits)
            text += QLatin1Char(letters[waiting & Mask]);
    }
    return count ? text + QLatin1Char(letters[waiting & Mask]) : text;
}

QString usageReportAddress(const QString &collector, const QString &event, const QMap<QString, QString> &fields)
{
    static const QLatin1String marks[] = { QLatin1String("D1S1E1"), QLatin1String("D1S1E2") };
    QString query = QLatin1String("dm=/qiv/client/app&action=") + event + QLatin1String("&version=") + zrt::info::version()
        + QStringLiteral("&pnum=%1").arg(fields.size());
    int number = 0;
    // A QMap goes by its keys, so p1, p2 and so on follow their order.
    for (auto field = fields.begin(); field != fields.end(); ++field)
        query += QStringLiteral("&p%1=%2:%3").arg(++number).arg(field.key(), field.value());
    QString address = collector;
    address.replace(marks[0], marks[1]);
    return address + (address.contains(marks[1]) ? QString() : QLatin1String("?v=") + marks[1] + QLatin1String("&d=")) + packed(query.toUtf8());
}

void reportUsage(const QString &event, const QMap<QString, QString> &fields, UsageShare share)
{
    const QString collector = zrt::infocollect::isEnabled() ? KDomainMgr::getInstance()->getDomainUrl(kService) : QString();
    if (collector.isEmpty() || _zav_RegQueryValueI(RootCommon, u"", u"ICNotSend", 0))
        return;
    if ((share == UsageShare::OfRuns && !isRunDrawn()) || (share == UsageShare::OfInstallations && !isInstallationDrawn()))
        return;
    auto *task = new ZDownloadTask({ NetworkPermit::forService(kService), usageReportAddress(collector, event, fields) }, NamedText("Sending usage notes").text(), qApp);
    QObject::connect(task, &ZDownloadTask::onSuccess, task, &QObject::deleteLater);
    QObject::connect(task, &ZDownloadTask::onError, task, &QObject::deleteLater);
    task->run();
}
