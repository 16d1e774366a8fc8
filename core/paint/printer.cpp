/*
 * Answers questions about printers and paper on top of Qt's printing classes, with lengths in
 * twips. Settings chosen for a printer are kept in one set for the whole program, and only where
 * there are none does the printer's own default count. The list of printers is asked for in the
 * background, since the print system may be slow: start() waits a moment for it, and later answers
 * come in through take(), which accepts one answer for each question and drops outdated ones.
 */
#include "core/paint/printer.h"

#include "core/base/units.h"
#include "core/runtime/log.h"
#include "core/runtime/thread_pool.h"

#include <QCoreApplication>
#include <QPageLayout>
#include <QSemaphore>
#include <QTimer>

#include <memory>


namespace zav_qt {

QPrinterInfo QPrinterInfo::defaultPrinter(bool)
{
    return ::QPrinterInfo::defaultPrinter();
}

QStringList QPrinterInfo::availablePrinterNames(bool)
{
    return ::QPrinterInfo::availablePrinterNames();
}

QPrinter::QPrinter(const ::QPrinterInfo &info, PrinterMode mode, bool)
    : ::QPrinter(info, mode)
{
}

// Asks the print system again at each call, so a printer that has been removed meanwhile makes
// this false.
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
    // Whoever paints on the whole sheet has no margins, but the printer has them still.
    QPageLayout layout = printer.pageLayout();
    // Must come before the margins and the sheet are read, since both are given in the units of
    // the layout.
    layout.setUnits(QPageLayout::Point);
    QMarginsF edges = layout.minimumMargins(); // of an upright sheet
    if (layout.orientation() == QPageLayout::Landscape) {
        // Which way it gets turned is the printer's business.
        const double beside = std::max(edges.top(), edges.bottom()), above = std::max(edges.left(), edges.right());
        edges = { beside, above, beside, above };
    }
    return inTwips(layout.fullRect().marginsRemoved(edges));
}

}

namespace {

class PrinterSet : public IKPrinterSet {
public:
    // Fails for an unknown printer even if settings were stored under its name. Any way of duplex
    // printing other than along the long or the short side is reported as simplex.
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
        // Kept in memory only, and replaces what was chosen for this printer before.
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
    // The set belongs to this function, so callers must not delete it.
    static PrinterSet set;
    return &set;
}

// ---- Marks in the log ----

KPrinterPref &KPrinterPref::getInstance()
{
    static KPrinterPref marks;
    return marks;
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

static KThreadingPrint::Answer askPrintSystem()
{
    const KPrinterPrefApi noted("QIAPN");
    return { QPrinterInfo::availablePrinterNames() };
}

// With a quick answer threadingFinished is sent before this returns, so whoever wants to hear it
// must be connected beforehand.
void KThreadingPrint::start()
{
    constexpr int Moment = 200, Patience = 15000; // milliseconds
    // Loads Qt's printing here: it isn't made for two threads that do so at once.
    QPrinterInfo::printerInfo(QString());
    const int question = ++m_question;
    m_running = true;
    // Shared by pointer, because the background job may still need both long after this function
    // has returned.
    const auto answered = std::make_shared<QSemaphore>();
    const auto answer = std::make_shared<Answer>();
    const std::function<Answer()> ask = m_source ? m_source : askPrintSystem;
    inBackground(this, [=]() -> std::function<void()> {
        *answer = ask();
        // Released only after the answer is stored, so that whoever acquires it can read the
        // answer.
        answered->release();
        return [=] { take(question, *answer); };
    });
    // The answer also comes by the function that the job returns. When it was taken here already,
    // m_running is false by then, and take() ignores the second one.
    if (answered->tryAcquire(1, Moment))
        return take(question, *answer);
    QTimer::singleShot(Patience, this, [=] {
        // Doesn't end the question: m_running stays true, so an answer that comes later is still
        // taken.
        if (m_running && question == m_question)
            Q_EMIT fakeTimeout();
    });
}

void KThreadingPrint::take(int question, const Answer &answer)
{
    // If a second question was started while the first still ran, the answer to 1 no longer
    // matches m_question, which is 2, and is dropped.
    if (!m_running || question != m_question)
        return;
    m_running = false;
    m_names = answer.names;
    Q_EMIT threadingFinished();
}
