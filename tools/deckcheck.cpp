// The program's own eye on files: reads decks and paints their slides without a window. See kUsage.
#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/shape_visual.h"
#include "core/layer/layer_control.h"
#include "core/markup/filter_service.h"
#include "core/markup/package.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/log.h"
#include "core/store/data_layer.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_context.h"
#include "vyn/model/text/slide_text_filter.h"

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

using namespace drawing;
using zbase::tv_stdptr;

namespace {

/// The slide that is painted, and the background that shows on it.
struct Shown {
    ISlideBase *slide = nullptr;
    AbstractVisual *background = nullptr;
} shown;

/// A shape with what it inherits. Placeholders of masters and layouts show only through those of the slide.
class SlideShapeVisual : public ShapeVisual {
public:
    using ShapeVisual::ShapeVisual;

    Geometry2D geometry2D() const override { return shape()->geometryFetcher(); }
    const Transform2D *transform2D() const override { return shape()->transform2DFetcher(); }
    EffectList effectsDataWithFollow() const override { return shape()->effectsDataWithFollow(); }
    FillFetcher fill() const override { return follows() ? shape()->fillFetcher() : ShapeVisual::fill(); }
    OutlineFetcher outline() const override { return follows() ? shape()->outlineFetcher() : ShapeVisual::outline(); }
    EffectListFeather effects() const override
    {
        return follows() ? shape()->effectsFetcher() : ShapeVisual::effects();
    }
    Scene3D scene3D() const override { return shape()->Scene3DFetcher(); }
    Shape3D shape3DProps() const override { return shape()->Shape3DFetcher(); }
    AbstractVisual *getBackgroundVisual() const override { return shown.background; }
    bool visible() const override
    {
        return ShapeVisual::visible() && !(shape()->isPlaceholder() && shape()->getSlideBase() != shown.slide);
    }

private:
    const VynIndividualShape *shape() const { return static_cast<const VynIndividualShape *>(coreShape()); }
    bool follows() const { return shape()->follow() != nullptr; }
};

/// Makes the visuals of all layers of the document; nobody acts on them.
class PageControl : public DefaultLayerControl {
public:
    using DefaultLayerControl::DefaultLayerControl;
    AbstractVisualFactory *getVisualFactory() override
    {
        struct Factory : ShapeTreeFactory {
            AbstractVisual *createNormalVisual(AbstractModel *model, AbstractContext *context) override
            {
                return dynamic_cast<VynIndividualShape *>(model) ? new SlideShapeVisual(context)
                                                                 : ShapeTreeFactory::createNormalVisual(model, context);
            }
            AbstractLayerControl *createLayerControl(AbstractLayer *layer, AbstractContext *context) override
            {
                if (AbstractLayerControl *own = ShapeTreeFactory::createLayerControl(layer, context))
                    return own;
                auto *slide = dynamic_cast<SlideLayer *>(layer);
                return new PageControl(layer, slide ? slide->allotContext(context) : context);
            }
        };
        static Factory factory;
        return &factory;
    }
};

class Deck {
public:
    /// `problem` is what a person would be told.
    Deck(const QString &path, QString *problem);
    ~Deck()
    {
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
    /// In the colours of the slide that is shown.
    void paintPart(zpt::PainterExt &painter, SlideLayer *part, AbstractModel *model, const QRectF &place);

    tv_stdptr<IKDataLayer> m_store;
    tv_stdptr<KPresentation> m_document;
    AbstractContext *m_context = nullptr;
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

void Deck::paintPart(zpt::PainterExt &painter, SlideLayer *part, AbstractModel *model, const QRectF &place)
{
    AbstractVisual *visual = model ? model->getVisual(m_context) : nullptr;
    if (!visual)
        return;
    auto *own = dynamic_cast<MasterSlideContext *>(visual->getContext());
    if (own)
        own->setFollowedContext(
            static_cast<SlideContext *>(shown.slide->getSlideLayer()->getLayerControl(m_context)->getContext()));
    if (!place.isNull())
        visual->setGeometry(place);
    visual->renderSelf(&painter, nullptr);
    if (own)
        own->clearFollowedContext();
}

QImage Deck::paint(int index, int width)
{
    if (!m_context) {
        VynDocumentLayer::setOffScreenMaker([](VynDocumentLayer *document, AbstractContext *context) {
            document->addControl(context, new PageControl(document, context));
        });
        m_context = m_document->createImgGenDocEnv();
    }
    ISlide *slide = m_document->slides()->item(index);
    shown = { slide, nullptr };
    tv_stdptr<IKTextFilter> fields;
    if (SUCCEEDED(m_document->getTextFilter(fields.put())))
        fields->SetSlide(slide, 1);
    float pageWidth = 0, pageHeight = 0;
    m_document->pageSetup()->getSlideWidth(&pageWidth);
    m_document->pageSetup()->getSlideHeight(&pageHeight);
    const QRectF page(0, 0, std::max(1.f, pageWidth), std::max(1.f, pageHeight));

    zpt::ImagePainter painter(width, std::max(1, qRound(width * page.height() / page.width())), 1,
        QImage::Format_ARGB32_Premultiplied, 0xFFFFFFFF);
    painter.setupPageCoordinate();
    const double zoom = width * 15.0 / page.width();
    painter.scale(zoom, zoom);

    std::vector<ISlideBase *> parts { slide }; // with all that it follows, as long as that is to be seen
    while (parts.back()->displayMasterShapes() && parts.back()->getFollowedSlide() && parts.size() < 3)
        parts.push_back(parts.back()->getFollowedSlide());
    if (VynBackground *background = slide->getEffectiveBackground()) {
        shown.background = background->getVisual(m_context);
        paintPart(painter, nullptr, background, page);
    }
    for (auto part = parts.rbegin(); part != parts.rend(); ++part)
        paintPart(painter, (*part)->getSlideLayer(), (*part)->getShapeTree(), {});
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
