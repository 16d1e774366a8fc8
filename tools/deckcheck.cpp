// The program's own eye on files: reads decks and paints their slides without a window. See kUsage.
#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/markup/filter_service.h"
#include "core/markup/package.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/log.h"
#include "core/store/data_layer.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QCommandLineParser>
#include <QDir>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QGuiApplication>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>

#include <cmath>
#include <cstdio>

using zbase::tv_stdptr;

namespace {

class Deck {
public:
    /// `problem` is what a person would be told.
    Deck(const QString &path, QString *problem);
    ~Deck()
    {
        m_pictures.reset();
        if (m_document)
            m_document->terminate();
    }

    int slideCount() const
    {
        int count = 0;
        if (m_document)
            m_document->slides()->getCount(&count);
        return count;
    }
    QImage paint(int index, int width);

private:
    tv_stdptr<IKDataLayer> m_store;
    tv_stdptr<KPresentation> m_document;
    std::unique_ptr<SlideImgGenerator> m_pictures;
};

Deck::Deck(const QString &path, QString *problem)
{
    opc::PackageFault fault = opc::PackageFault::None;
    opc::Package::open(path, &fault);
    if (fault == opc::PackageFault::None) {
        static QStringList told;
        zrt::setProblemObserver([](const QString &message) { told.append(message); });
        _zav_CreateDataLayer(m_store.put());
        KPresentation::create(m_store.get(), m_document.put());
        KModule module(QStringLiteral("pptxrw"));
        auto *import = module.load() ? module.resolve<FilterTransfer>("filterpluginBuiltinImport") : nullptr;
        tagFILTERMEDIUM medium;
        medium.kind = MediumFile;
        medium.name = bstrFrom(path);
        const KFilterMediumGuardian guardian(medium);
        if (!import || FAILED(import(0xFFF00001, nullptr, &medium, static_cast<IPresentation *>(m_document.get()))))
            fault = opc::PackageFault::NoPresentation;
        *problem = told.join(QLatin1Char('\n'));
    }
    if (fault != opc::PackageFault::None)
        *problem = opc::faultMessage(fault, path);
}

QImage Deck::paint(int index, int width)
{
    if (!m_pictures)
        m_pictures = std::make_unique<SlideImgGenerator>(m_document.get(), ImageView);
    const QSizeF page = getSlideSizeF(m_document.get());
    zpt::ImagePainter painter(width, std::max(1, qRound(width * page.height() / page.width())), 1,
        QImage::Format_ARGB32_Premultiplied, 0xFFFFFFFF);
    painter.setupPageCoordinate();
    const double zoom = width * 15.0 / page.width();
    painter.scale(zoom, zoom);
    m_pictures->paint(&painter, m_document->slides()->item(index), { QPointF(), page });
    painter.end();
    return painter.image();
}

constexpr char kUsage[] =
    "Reads decks and paints their slides without a window. Prints a line of JSON for each file: file, "
    "slides, open_ms, first_ms (to the first slide painted), pictures_ms, peak_mb, error.";

/// The most memory that this process ever had.
double peakMegabytes()
{
    QFile status("/proc/self/status");
    status.open(QIODevice::ReadOnly);
    const QByteArray text = status.readAll();
    const int at = text.indexOf("VmHWM:");
    return at < 0 ? 0 : text.mid(at + 6, text.indexOf("kB", at) - at - 6).trimmed().toDouble() / 1024;
}

void print(const QJsonObject &line)
{
    std::puts(QJsonDocument(line).toJson(QJsonDocument::Compact).constData());
    std::fflush(stdout);
}

void check(const QString &file, const QString &folder, int width, int count)
{
    QElapsedTimer timer;
    timer.start();
    QJsonObject line { { "file", file }, { "error", QJsonValue::Null } };
    QString error;
    Deck deck(file, &error);
    line["slides"] = deck.slideCount();
    line["open_ms"] = timer.elapsed();
    if (deck.slideCount())
        deck.paint(0, width);
    line["first_ms"] = timer.elapsed();
    timer.restart();
    for (int n = 0; !folder.isEmpty() && n < std::min(count, deck.slideCount()); ++n) {
        const QString picture =
            QStringLiteral("%1/%2-%3.png").arg(folder, QFileInfo(file).completeBaseName()).arg(n + 1);
        if (!deck.paint(n, width).save(picture))
            error = QStringLiteral("“%1” can't be written.").arg(picture);
    }
    line["pictures_ms"] = folder.isEmpty() ? 0 : timer.elapsed();
    line["peak_mb"] = std::round(peakMegabytes() * 10) / 10;
    if (!error.isEmpty())
        line["error"] = error;
    print(line);
}

}

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(argc, argv);
    QCommandLineParser parser;
    parser.setApplicationDescription(kUsage);
    parser.addHelpOption();
    parser.addOptions({ { "pictures", "Write NAME-1.png, NAME-2.png ... to a folder.", "DIR" },
        { "width", "Width of the pictures in pixels.", "PIXELS", "720" },
        { "slides", "At most so many pictures of each file.", "N", "1000000" },
        { "timeout", "Seconds before a file counts as hanging.", "SECONDS", "60" },
        { "one", "In this very process." } });
    parser.addPositionalArgument("files", "What to read.", "FILE...");
    parser.process(application);
    const QStringList files = parser.positionalArguments();
    if (files.isEmpty())
        parser.showHelp(2);
    const QString folder = parser.value("pictures");
    if (!folder.isEmpty())
        QDir().mkpath(folder);
    if (parser.isSet("one")) {
        for (const QString &file : files)
            check(file, folder, std::max(1, parser.value("width").toInt()), parser.value("slides").toInt());
        return 0;
    }
    // A process for each file: memory is measured for it alone, and a crash ends only that one.
    int failures = 0;
    for (const QString &file : files) {
        QStringList arguments { "--one", "--width", parser.value("width"), "--slides", parser.value("slides"), file };
        if (!folder.isEmpty())
            arguments << "--pictures" << folder;
        QProcess child;
        child.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        child.start(application.applicationFilePath(), arguments);
        const bool ended = child.waitForFinished(parser.value("timeout").toInt() * 1000);
        if (!ended) {
            child.kill();
            child.waitForFinished();
        }
        const QByteArray line = child.readAllStandardOutput();
        if (ended && child.exitStatus() == QProcess::NormalExit && !line.isEmpty()) {
            std::fputs(line.constData(), stdout);
            std::fflush(stdout);
            continue;
        }
        ++failures;
        print({ { "file", file }, { "slides", 0 }, { "error", ended ? "crashed" : "hangs" } });
    }
    return failures ? 1 : 0;
}
