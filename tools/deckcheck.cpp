// The program's own eye on files: reads decks and paints their slides without a window. See kUsage.
#include "core/base/com_object.h"
#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/shape_visual.h"
#include "core/drawing/theme.h"
#include "core/layer/layer_control.h"
#include "core/layer/root_model.h"
#include "core/markup/dml.h"
#include "core/markup/shape_look.h"
#include "core/paint/painter_ext.h"
#include "core/store/data_layer.h"
#include "core/text/field.h"
#include "core/text/font_table.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream_face.h"
#include "core/text/text_styles.h"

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
#include <unordered_map>

using namespace drawing;
using namespace xml::literals;
using zbase::tv_stdptr;

namespace {

constexpr double Twip = 635; // in EMU

/// The theme of a master with the colours that one page maps.
class PageTheme : public IThemeAgent {
public:
    tv_stdptr<ITheme> theme;
    SchemeColorMapping mapping;

    const ThemeBaseStyles *styles() const { return theme ? theme->baseStyles() : nullptr; }
    const ThemeFormatScheme *formatScheme() override { return styles() ? styles()->formatScheme() : nullptr; }
    const ThemeColorScheme *colorScheme() override { return styles() ? styles()->colorScheme() : nullptr; }
    const ThemeFontScheme *fontScheme() override { return styles() ? styles()->fontScheme() : nullptr; }
    Fill fillAt(int index) override { return formatScheme() ? formatScheme()->fillAt(index) : Fill(); }
    Outline lineAt(int index) override { return formatScheme() ? formatScheme()->lineAt(index) : Outline(); }
    EffectList effectAt(int index) override { return formatScheme() ? formatScheme()->effectAt(index) : EffectList(); }
    Shape3D shape3dAt(int index) override { return formatScheme() ? formatScheme()->shape3dAt(index) : Shape3D(); }
    Scene3D scene3dAt(int index) override { return formatScheme() ? formatScheme()->scene3dAt(index) : Scene3D(); }
    SchemeColorInterpreter colorInterpreter() override { return { colorScheme(), &mapping }; }
    const ThemeDefObject *getThemePart(int) override { return nullptr; }
    void setThemePart(int, const ThemeDefObject *) override { }
    void setColorScheme(ThemeColorScheme *) override { }
    void setFontScheme(ThemeFontScheme *) override { }
    void setFormatScheme(ThemeFormatScheme *) override { }
    void applyTheme(ITheme *, int) override { }
    const ThemeBaseStyles *themeElements() override { return styles(); }
    const SchemeColorMapping *schemeColorMapping() override { return &mapping; }
    void setHyperlinkScheme(ThemeHyperlinkScheme *) override { }
    const ThemeHyperlinkScheme *hyperlinkScheme() override { return styles() ? styles()->hyperlinkScheme() : nullptr; }
};

class TextEnvironment final : public zbase::KUnknown<IKTextEnv> {
public:
    tv_stdptr<IKFontTable> fonts = zbase::adoptPtr<IKFontTable>(zbase::KComObject<KFontTable>::create());

    HRESULT GetFontTable(IKFontTable **out) override
    {
        *out = fonts.get();
        (*out)->AddRef();
        return S_OK;
    }
    HRESULT GetPicBulletMgr(IKPicBulletMgr **) override { return E_NOTIMPL; }
    HRESULT Reserved3() override { return E_NOTIMPL; }
    HRESULT Reserved4() override { return E_NOTIMPL; }
    const WCHAR *GetDocumentText13() override { return u""; }
    const WCHAR *GetDocumentText14() override { return u""; }
    HRESULT GetEventHost(IUnknown **) override { return E_NOTIMPL; }
    HRESULT GetTextResource(IUnknown **) override { return E_NOTIMPL; }
    int GetAutoFitTitle() override { return 1; }
    int GetAutoFitBody() override { return 1; }
    HRESULT GetTextResource2(IUnknown **, int) override { return E_NOTIMPL; }
    HRESULT GetRights(int *, int *) override { return E_NOTIMPL; }
    int GetUiLanguage() override { return 0x409; }
    int GetDefaultLanguage() override { return 0x409; }
    HRESULT GetSchemeColor(uint32_t, uint32_t *) override { return E_NOTIMPL; }
};

class PageData : public AbstractGlobalData {
public:
    PageData(AbstractLayer *layer, IKDataLayer *store, TextEnvironment *text, PageTheme *theme)
        : AbstractGlobalData(layer)
        , m_store(store)
        , m_text(text)
        , m_theme(theme)
    {
    }
    IKTextEnv *getTextEnv() override { return m_text; }
    IKDataLayer *getDataLayer() override { return m_store; }
    IThemeAgent *getThemeAgent() override { return m_theme; }

private:
    IKDataLayer *m_store;
    TextEnvironment *m_text;
    PageTheme *m_theme;
};

/// One slide as a document of its own, with the shapes of its master and layout below its own.
class Page : public AbstractRootModel {
public:
    Page(IKDataLayer *store, TextEnvironment *text, PageTheme *theme)
    {
        m_globalData = std::make_shared<PageData>(this, store, text, theme);
    }
    int getModelType() const override { return ModelType::Document; }
    int getLayerType() const override { return LayerType::Document; }
    AbstractContext *getActiveContext() override { return context; }

    AbstractContext *context = nullptr;
};

/// Makes the visuals of all layers of a page; nobody acts on them.
class PageControl : public DefaultLayerControl {
public:
    using DefaultLayerControl::DefaultLayerControl;
    AbstractVisualFactory *getVisualFactory() override
    {
        struct Factory : ShapeTreeFactory {
            AbstractLayerControl *createLayerControl(AbstractLayer *layer, AbstractContext *context) override
            {
                AbstractLayerControl *own = ShapeTreeFactory::createLayerControl(layer, context);
                return own ? own : new PageControl(layer, context);
            }
        };
        static Factory factory;
        return &factory;
    }
};

class SlideNumber final : public KPlaceholderFilter {
public:
    explicit SlideNumber(int number)
        : m_number(number)
    {
    }
    int fieldKind() const override { return FieldSlideNumber; }
    HRESULT clone(KPlaceholderFilter **out) override
    {
        *out = new SlideNumber(m_number);
        return S_OK;
    }
    HRESULT getText(BSTR *out) override
    {
        *out = bstrFrom(QString::number(m_number));
        return S_OK;
    }

private:
    int m_number;
};

struct Placeholder {
    AbstractShape *shape;
    uint64_t type;
    int64_t index;
};

/// Finds out which shapes are placeholders.
class Host : public dml::ReadHost {
public:
    int slideNumber = 0;
    std::vector<Placeholder> placeholders;

    void readApplicationProperties(dml::ReadContext &c, AbstractShape *shape) override
    {
        for (xml::Children child(c.xml); child.next();) {
            if (c.xml.name() == "ph"_x)
                placeholders.push_back({ shape, c.xml.has("type"_x) ? c.xml.code("type"_x) : "obj"_x, c.xml.integer("idx"_x) });
        }
    }
    KPlaceholderFilter *createSlideNumber() override { return new SlideNumber(slideNumber); }
};

/// The master has one title and one body for all kinds.
uint64_t masterType(uint64_t type)
{
    switch (type) {
    case "title"_x:
    case "ctrTitle"_x: return "title"_x;
    case "dt"_x:
    case "ftr"_x:
    case "hdr"_x:
    case "sldNum"_x: return type;
    }
    return "body"_x;
}

const Placeholder *followed(const Placeholder &from, const std::vector<Placeholder> &all, bool inMaster)
{
    const uint64_t type = masterType(from.type);
    for (const Placeholder &p : all) {
        if (inMaster || type != "body"_x ? masterType(p.type) == type : p.index == from.index && masterType(p.type) == type)
            return &p;
    }
    return nullptr;
}

void overlay(zav::KStyleSheet *target, const zav::KStyleSheet *upper)
{
    for (int level = 0; upper && level <= TxMaxLevel; ++level) {
        for (const bool isParagraph : { true, false }) {
            const zav::KStyle *from = upper->level(level, isParagraph);
            if (!from)
                continue;
            zav::KStyle *to = target->ensureLevel(level, isParagraph);
            zav::KPropertyBagRef bag(to->bag());
            from->bag()->forEach([&](uint32_t id, zav::PropertyState state, ZVALUE value) {
                if (state == zav::PropertyState::Present)
                    bag.set(id, value);
            });
            to->SetPropertyBag(bag.get());
            if (from->list())
                to->setList(*from->list());
        }
    }
}

const zav::KStyleSheet *ownSheet(AbstractShape *shape)
{
    AbstractTextFrame *frame = shape->hasTextFrame() ? shape->textFrame() : nullptr;
    AbstractTextStream *text = frame ? frame->textstream() : nullptr;
    zav::KStyleSheet *sheet = nullptr;
    if (text && text->GetTextBoxStyles())
        text->GetTextBoxStyles()->GetStyleSheet(TextTypeOther, &sheet);
    return sheet;
}

/// What the shape doesn't say itself it takes from the placeholder that it follows.
void inherit(AbstractShape *shape, AbstractShape *from)
{
    if (!shape->hasTransform2D() && from->hasTransform2D())
        shape->setTransform2D(*from->transform2D());
    if (!shape->hasGeometry2D() && from->hasGeometry2D())
        shape->setGeometry2D(from->geometry2D());
    if (!shape->hasFillProp() && from->hasFillProp())
        shape->setFill(from->fill());
    if (!shape->hasOutlineProp() && from->hasOutlineProp())
        shape->setOutline(from->outline());
    if (!shape->hasEffectsProp() && from->hasEffectsProp())
        shape->setEffects(from->effects());
    if (!shape->hasStyle() && from->hasStyle())
        shape->setStyle(from->style());
    if (!shape->hasTextFrame() || !from->hasTextFrame())
        return;
    AbstractTextFrameProperty &to = *shape->textFrame();
    const AbstractTextFrameProperty &other = *from->textFrame();
#define INHERIT(getter, Name)                                                                                          \
    if (!to.test##Name() && other.test##Name())                                                                        \
        to.set##Name(other.getter());
    INHERIT(textInsetLeft, TextInsetLeft)
    INHERIT(textInsetTop, TextInsetTop)
    INHERIT(textInsetRight, TextInsetRight)
    INHERIT(textInsetBottom, TextInsetBottom)
    INHERIT(textAnchorType, TextAnchorType)
    INHERIT(textAnchorCenter, TextAnchorCenter)
    INHERIT(verticalType, VerticalType)
    INHERIT(textWrap, TextWrap)
    INHERIT(autoFit, AutoFit)
    INHERIT(column, Column)
    INHERIT(columnSpacing, ColumnSpacing)
#undef INHERIT
}

using Sheet = tv_stdptr<zav::KStyleSheet>;

class Deck {
public:
    /// Null when it can't be read; `error` is what a person would be told.
    static std::unique_ptr<Deck> open(const QString &path, QString *error);

    int slideCount() const { return m_slides.size(); }
    QImage paint(int slide, int width);

private:
    struct Part {
        QString name;
        QByteArray markup;
    };

    bool readPresentation();
    dml::ReadContext context(xml::Reader &reader, const QString &part, dml::ReadHost *host);
    QString related(const QString &part, const char *type) const;
    tv_stdptr<ITheme> theme(const QString &part);
    void readMaster(const Part &master, PageTheme &theme, Sheet (&styles)[3]);
    /// The background of the first part that has one.
    Fill background(const std::vector<Part> &parts, PageTheme &theme);

    std::unique_ptr<opc::Package> m_package;
    QString m_main;
    QStringList m_slides;
    QSizeF m_size { 12192000, 6858000 };
    int m_firstNumber = 1;
    Sheet m_defaultStyle;
    QHash<QString, tv_stdptr<ITheme>> m_themes;
    dml::ReadCache m_cache;
    tv_stdptr<IKDataLayer> m_store;
    tv_stdptr<IKDrawingDataMgr> m_pictures;
    tv_stdptr<TextEnvironment> m_text;
};

QString Deck::related(const QString &part, const char *type) const
{
    const opc::Relationship *relationship = m_package->relationships(part).first(type);
    return relationship ? relationship->target : QString();
}

dml::ReadContext Deck::context(xml::Reader &reader, const QString &part, dml::ReadHost *host)
{
    return { reader, m_package.get(), part, m_pictures.get(), m_text->fonts.get(), host, &m_cache };
}

std::unique_ptr<Deck> Deck::open(const QString &path, QString *error)
{
    auto deck = std::make_unique<Deck>();
    opc::PackageFault fault;
    deck->m_package = opc::Package::open(path, &fault);
    if (deck->m_package && !deck->readPresentation())
        fault = opc::PackageFault::NoPresentation;
    if (fault == opc::PackageFault::None)
        return deck;
    *error = opc::faultMessage(fault, path);
    return nullptr;
}

bool Deck::readPresentation()
{
    _zav_CreateDataLayer(m_store.put());
    tv_stdptr<IKDrawingService> service;
    if (SUCCEEDED(CreateDrawingService2(service.put())))
        service->createDataMgr(m_store.get(), m_pictures.put());
    m_text.attach(new TextEnvironment);
    m_defaultStyle = zav::KStyleSheet::create(nullptr);

    m_main = related({}, "officeDocument");
    xml::Reader reader(m_package->read(m_main));
    if (!reader.readRoot() || reader.name() != "presentation"_x)
        return false;
    m_firstNumber = int(reader.integer("firstSlideNum"_x, 1));
    dml::ReadContext c = context(reader, m_main, nullptr);
    for (xml::Children child(reader); child.next();) {
        switch (reader.name()) {
        case "sldSz"_x: m_size = QSizeF(reader.number("cx"_x, 9144000), reader.number("cy"_x, 6858000)); break;
        case "defaultTextStyle"_x: dml::readListStyle(c, m_defaultStyle.get()); break;
        case "sldIdLst"_x:
            for (xml::Children slide(reader); slide.next();) {
                const opc::Relationship *way = m_package->relationships(m_main).find(reader.relation("id"_x));
                if (way && m_package->has(way->target))
                    m_slides.append(way->target);
            }
            break;
        }
    }
    return true;
}

tv_stdptr<ITheme> Deck::theme(const QString &part)
{
    tv_stdptr<ITheme> &theme = m_themes[part];
    xml::Reader reader(theme ? QByteArray() : m_package->read(part));
    if (reader.readRoot()) {
        theme = zbase::adoptPtr<ITheme>(zbase::KComObject<ThemeImpl>::create());
        dml::ReadContext c = context(reader, part, nullptr);
        dml::readTheme(c, theme.get());
    }
    return theme;
}

void readColorMap(const xml::Reader &reader, SchemeColorMapping &mapping)
{
    for (const SchemeColorName *from = shmClrMap; from->name; ++from) {
        const QString target = reader.string(xml::nameCode(from->name));
        for (const SchemeColorName *to = shmClrMap; to->name; ++to) {
            if (target == QLatin1String(to->name))
                mapping.setMapping(from->color, to->color);
        }
    }
}

void Deck::readMaster(const Part &master, PageTheme &theme, Sheet (&styles)[3])
{
    xml::Reader reader(master.markup);
    if (!reader.readRoot())
        return;
    dml::ReadContext c = context(reader, master.name, nullptr);
    for (xml::Children child(reader); child.next();) {
        if (reader.name() == "clrMap"_x)
            readColorMap(reader, theme.mapping);
        if (reader.name() != "txStyles"_x)
            continue;
        for (xml::Children style(reader); style.next();) {
            const uint64_t kind = reader.name();
            dml::readListStyle(c, styles[kind == "titleStyle"_x ? 0 : kind == "bodyStyle"_x ? 1 : 2].get());
        }
    }
}

Fill Deck::background(const std::vector<Part> &parts, PageTheme &theme)
{
    for (const Part &part : parts) {
        xml::Reader reader(part.markup);
        if (!reader.readRoot())
            continue;
        dml::ReadContext c = context(reader, part.name, nullptr);
        for (xml::Children child(reader); child.next();) {
            for (xml::Children content(reader); content.next();) {
                if (reader.name() != "bg"_x)
                    continue;
                for (xml::Children bg(reader); bg.next();) {
                    if (reader.name() == "bgPr"_x)
                        return dml::readShapeLook(c).fill;
                    Fill fill = theme.fillAt(int(reader.integer("idx"_x)));
                    const SchemeColorInterpreter colors = theme.colorInterpreter().withPhColor(dml::readColorInside(c));
                    const auto fixed = [&](const Color &color) { return Color::fromQColor(color.toRgb(colors)); };
                    if (fill.hasColor())
                        fill.setColor(fixed(fill.color()));
                    GradientStops stops = fill.stops();
                    for (GradientStop &stop : stops)
                        stop.color = fixed(stop.color);
                    if (fill.hasStops())
                        fill.setStops(stops);
                    return fill;
                }
            }
            if (reader.name() == "cSld"_x)
                break;
        }
    }
    return Fill(Color::fromRgb(0xFFFFFF));
}

QImage Deck::paint(int slide, int width)
{
    const QString slidePart = m_slides[slide], layoutPart = related(slidePart, "slideLayout"),
                  masterPart = related(layoutPart, "slideMaster");
    // The slide first: that is the order in which backgrounds are looked for.
    const std::vector<Part> parts { { slidePart, m_package->read(slidePart) }, { layoutPart, m_package->read(layoutPart) },
        { masterPart, m_package->read(masterPart) } };
    PageTheme theme;
    theme.theme = this->theme(related(masterPart, "theme"));
    Sheet styles[3];
    for (Sheet &style : styles) {
        style = zav::KStyleSheet::create(nullptr);
        overlay(style.get(), m_defaultStyle.get());
    }
    readMaster(parts[2], theme, styles);

    auto page = ObjectRef<Page>::adopt(new Page(m_store.get(), m_text.get(), &theme));
    ShapeTree *tree = adopt(page.get(), new ShapeTree);
    tree->init(m_pictures.get(), false);
    AbstractShape *paper = tree->createIndividualShape(ShapeRect);
    paper->setOffset({ 0, 0 });
    paper->setExtents(m_size);
    paper->setOutline([] { Outline none; none.setFill(Fill::No); return none; }());

    Host hosts[3];
    bool showsBelow = true;
    for (const int i : { 0, 1, 2 }) { // whether the shapes below a part are shown stands in that part
        xml::Reader reader(parts[size_t(i)].markup);
        if (!reader.readRoot())
            continue;
        hosts[i].slideNumber = showsBelow ? 1 : 0;
        showsBelow = showsBelow && reader.boolean("showMasterSp"_x, true);
    }
    for (const int i : { 2, 1, 0 }) {
        const Part &part = parts[size_t(i)];
        xml::Reader reader(part.markup);
        if (!reader.readRoot())
            continue;
        const bool isShown = hosts[i].slideNumber;
        hosts[i].slideNumber = m_firstNumber + slide;
        dml::ReadContext c = context(reader, part.name, &hosts[i]);
        const int first = tree->childCount();
        for (xml::Children child(reader); child.next();) {
            if (reader.name() == "clrMapOvr"_x) {
                for (xml::Children map(reader); map.next();)
                    readColorMap(reader, theme.mapping);
            }
            if (reader.name() != "cSld"_x)
                continue;
            for (xml::Children content(reader); content.next();) {
                if (reader.name() == "spTree"_x)
                    dml::readShapes(c, tree);
            }
        }
        for (int n = first; i > 0 && !isShown && n < tree->childCount(); ++n)
            tree->childAt(n)->setHidden(true);
        std::unordered_map<AbstractShape *, const Placeholder *> placeholders;
        for (const Placeholder &placeholder : hosts[i].placeholders)
            placeholders[placeholder.shape] = &placeholder;

        const std::function<void(AbstractShape *)> finish = [&](AbstractShape *shape) {
            if (shape->isGroupShape()) {
                for (int n = 0; n < static_cast<GroupShape *>(shape)->childCount(); ++n)
                    finish(static_cast<GroupShape *>(shape)->childAt(n));
                return;
            }
            const auto found = placeholders.find(shape);
            const Placeholder *placeholder = found == placeholders.end() ? nullptr : found->second;
            if (placeholder && i > 0)
                shape->setHidden(true);
            const Placeholder *layout = placeholder && i == 0 ? followed(*placeholder, hosts[1].placeholders, false) : nullptr;
            const Placeholder *master
                = placeholder && i < 2 ? followed(layout ? *layout : *placeholder, hosts[2].placeholders, true) : nullptr;
            if (layout)
                inherit(shape, layout->shape);
            else if (master)
                inherit(shape, master->shape);
            if (!shape->hasTextFrame())
                return;
            const uint64_t type = placeholder ? masterType(placeholder->type) : 0;
            const Sheet sheet = zav::KStyleSheet::create(nullptr);
            // Only placeholders follow the master; text boxes are like those of the whole file.
            overlay(sheet.get(), !placeholder ? m_defaultStyle.get()
                    : styles[type == "title"_x ? 0 : type == "body"_x ? 1 : 2].get());
            if (shape->hasStyle()) {
                const FontReference font = shape->style().fontReference();
                for (int level = 0; level <= TxMaxLevel && !font.color().isEmpty(); ++level) {
                    DlFill *color = DlFill::NewInstance(Fill(font.color()));
                    sheet->ensureLevel(level, false)->setProperty(Chp::TextColor, reinterpret_cast<ZVALUE>(color));
                    color->Release();
                }
            }
            overlay(sheet.get(), master ? ownSheet(master->shape) : nullptr);
            overlay(sheet.get(), layout ? ownSheet(layout->shape) : nullptr);
            shape->textFrame()->setShapeTextStyleSheet(sheet.get());
        };
        for (int n = first; n < tree->childCount(); ++n)
            finish(tree->childAt(n));
    }
    paper->setFill(background(parts, theme));

    AbstractContext *context = page->allotContext(page->allotSelDescriptor(), 0);
    page->addControl(context, new PageControl(page.get(), context));
    page->context = context;
    const int height = std::max(1, qRound(width * m_size.height() / std::max(1.0, m_size.width())));
    zpt::ImagePainter painter(width, height, 1, QImage::Format_ARGB32_Premultiplied, 0xFFFFFFFF);
    painter.setupPageCoordinate();
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    const double zoom = width * 15.0 / (m_size.width() / Twip);
    painter.scale(zoom, zoom);
    if (AbstractVisual *visual = tree->getVisual(context))
        visual->renderSelf(&painter, nullptr);
    painter.end();
    const QImage image = painter.image();
    page->destroyDataOfView(context);
    return image;
}

constexpr char kUsage[] = "Reads decks and paints their slides without a window. Prints a line of JSON for each file: file, "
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
    const auto deck = Deck::open(file, &error);
    line["slides"] = deck ? deck->slideCount() : 0;
    line["open_ms"] = timer.elapsed();
    if (deck && deck->slideCount())
        deck->paint(0, width);
    line["first_ms"] = timer.elapsed();
    timer.restart();
    for (int n = 0; deck && !folder.isEmpty() && n < std::min(count, deck->slideCount()); ++n) {
        const QString picture = QStringLiteral("%1/%2-%3.png").arg(folder, QFileInfo(file).completeBaseName()).arg(n + 1);
        if (!deck->paint(n, width).save(picture))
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
        { "timeout", "Seconds before a file counts as hanging.", "SECONDS", "60" }, { "one", "In this very process." } });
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
