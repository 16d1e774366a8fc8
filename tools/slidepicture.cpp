// Paints the slides of a file without the program around them: slidepicture FILE.pptx OUTDIR [FIRST LAST] [WIDTH]
// Writes OUTDIR/FILE-1.png and so on. Shows what shapes look like; text needs the text engine's visuals.
#include "core/base/com_object.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/shape_visual.h"
#include "core/drawing/theme.h"
#include "core/layer/layer_control.h"
#include "core/layer/root_model.h"
#include "core/markup/dml.h"
#include "core/paint/painter_ext.h"
#include "core/store/data_layer.h"
#include "core/text/font_table.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QFileInfo>

#include <cstdio>

using namespace drawing;
using namespace xml::literals;

namespace {

// Renders slides of a presentation to PNG files. The main function finds the presentation part,
// reads page size and slide order from it and has each slide of the range painted. For that,
// relationships are followed from slide to layout to master to theme, and the three parts are read
// into shape trees of one page. Placeholder formats are handed down, the upper placeholders
// removed, and the background and trees painted from the bottom up. Pictures and fonts are shared
// between slides, while the page with its theme is made anew for each.
constexpr double EmuPerTwip = 635;

// Answers from the base styles of the theme at each call, so it gives empty formats and null
// schemes until a theme has been read. The setters do nothing: changes come only through the two
// public members.
class PageTheme : public IThemeAgent {
public:
    zbase::tv_stdptr<ITheme> theme = zbase::adoptPtr<ITheme>(zbase::KComObject<ThemeImpl>::create());
    SchemeColorMapping mapping;

    // Null while the theme has no base styles, which is why the accessors below test it before
    // asking for an entry.
    const ThemeFormatScheme *format() { return theme->baseStyles() ? theme->baseStyles()->formatScheme() : nullptr; }
    Fill fillAt(int i) override { return format() ? format()->fillAt(i) : Fill(); }
    Outline lineAt(int i) override { return format() ? format()->lineAt(i) : Outline(); }
    EffectList effectAt(int i) override { return format() ? format()->effectAt(i) : EffectList(); }
    Shape3D shape3dAt(int i) override { return format() ? format()->shape3dAt(i) : Shape3D(); }
    Scene3D scene3dAt(int i) override { return format() ? format()->scene3dAt(i) : Scene3D(); }
    // Pairs the colour scheme with the address of this object's mapping, so later changes to the
    // mapping go through the same member.
    SchemeColorInterpreter colorInterpreter() override { return { colorScheme(), &mapping }; }
    const ThemeColorScheme *colorScheme() override
    {
        return theme->baseStyles() ? theme->baseStyles()->colorScheme() : nullptr;
    }
    const ThemeFontScheme *fontScheme() override
    {
        return theme->baseStyles() ? theme->baseStyles()->fontScheme() : nullptr;
    }
    const ThemeFormatScheme *formatScheme() override { return format(); }
    const ThemeDefObject *getThemePart(int) override { return nullptr; }
    void setThemePart(int, const ThemeDefObject *) override { }
    void setColorScheme(ThemeColorScheme *) override { }
    void setFontScheme(ThemeFontScheme *) override { }
    void setFormatScheme(ThemeFormatScheme *) override { }
    void applyTheme(ITheme *, int) override { }
    const ThemeBaseStyles *themeElements() override { return theme->baseStyles(); }
    const SchemeColorMapping *schemeColorMapping() override { return &mapping; }
    void setHyperlinkScheme(ThemeHyperlinkScheme *) override { }
    const ThemeHyperlinkScheme *hyperlinkScheme() override { return nullptr; }
};

// Owns the theme and the data layer of one page; the getters hand out plain pointers that are
// valid only as long as this object.
struct PageData : AbstractGlobalData {
    using AbstractGlobalData::AbstractGlobalData;
    IThemeAgent *getThemeAgent() override { return &theme; }
    IKDataLayer *getDataLayer() override { return store.get(); }
    PageTheme theme;
    zbase::tv_stdptr<IKDataLayer> store;
};

class Control : public DefaultLayerControl {
public:
    using DefaultLayerControl::DefaultLayerControl;
    AbstractVisualFactory *getVisualFactory() override
    {
        // Layers created through this factory get a Control again, and so the same factory in
        // turn. It has no state, so one static object serves all pages.
        struct Factory : ShapeTreeFactory {
            AbstractLayerControl *createLayerControl(AbstractLayer *layer, AbstractContext *context) override
            {
                return new Control(layer, context);
            }
        };
        static Factory factory;
        return &factory;
    }
};

/// Master, layout and slide as three drawings, one above the other.
class Page : public AbstractRootModel {
public:
    // The order counts: the global data and its data layer come first, then the context, then the
    // control that is built on that context. Both pointers share one object; data merely keeps its
    // concrete type, so that the theme can be reached.
    Page()
    {
        m_globalData = data = std::make_shared<PageData>(this);
        _zav_CreateDataLayer(data->store.put());
        AbstractContext *context = allotContext(allotSelDescriptor(), 0);
        control = new Control(static_cast<AbstractLayer *>(this), context);
        addControl(context, control);
    }
    int getModelType() const override { return ModelType::Document; }
    int getLayerType() const override { return LayerType::Document; }
    AbstractContext *getActiveContext() override { return control->getContext(); }

    std::shared_ptr<PageData> data;
    Control *control;
};

// The defaults stand for a placeholder that names neither type nor index.
struct Placeholder {
    QString type = "obj";
    unsigned index = 0;
};

// Notes which shapes are placeholders while the shapes of a part are read, so that they can be
// matched between parts afterwards.
struct Host : dml::ReadHost {
    void readApplicationProperties(dml::ReadContext &c, AbstractShape *shape) override
    {
        for (xml::Children child(c.xml); child.next();) {
            if (c.xml.name() == "ph"_x)
                placeholders[shape] = { c.xml.string("type"_x, "obj"), unsigned(c.xml.integer("idx"_x)) };
            // Needed for each child, also after its attributes have been read, to move the reader
            // past the element.
            c.xml.skip();
        }
    }
    // The keys are plain pointers to shapes of the part's tree, so an entry must not be used once
    // its shape has been removed.
    QHash<AbstractShape *, Placeholder> placeholders;
};

/// One part with shapes.
struct Part {
    QString name;
    // Null until Reader::read makes it.
    ShapeTree *tree = nullptr;
    Host host;
    Fill background;
    // Entry of the theme's fills that the background refers to; 0 means that there is no such
    // reference and the fill above counts.
    unsigned backgroundIndex = 0;
    Color backgroundColor;
    // When false on a slide, hides the shapes of layout and master; when false on a layout, only
    // those of the master.
    bool showsMaster = true;
};

class Reader {
public:
    // Keeps a reference to the package and plain pointers to the rest, so all of them have to
    // outlive the reader.
    Reader(const opc::Package &package, Page *page, IKDrawingDataMgr *pictures, IKFontTable *fonts)
        : m_package(package)
        , m_page(page)
        , m_pictures(pictures)
        , m_fonts(fonts)
    {
    }

    // If the part can't be read, the page's theme stays as it was. No host is given, since a theme
    // has no placeholders to note.
    void readTheme(const QString &part)
    {
        xml::Reader xml(m_package.read(part));
        if (xml.readRoot()) {
            dml::ReadContext c = context(xml, part, nullptr);
            dml::readTheme(c, m_page->data->theme.theme.get());
        }
    }

    void read(Part &part)
    {
        // Made before the XML is opened, so that a part that can't be read still has an empty tree
        // and painting needs no null check for it.
        part.tree = adopt(static_cast<AbstractModel *>(m_page), new ShapeTree);
        part.tree->init(m_pictures, false);
        xml::Reader xml(m_package.read(part.name));
        if (!xml.readRoot())
            return;
        // An attribute of the root element, so it is read before the loop moves on to the
        // children.
        part.showsMaster = xml.boolean("showMasterSp"_x, true);
        dml::ReadContext c = context(xml, part.name, &part.host);
        for (xml::Children child(xml); child.next();) {
            if (xml.name() == "cSld"_x)
                readSlideData(c, part);
            else if (xml.name() == "clrMap"_x)
                readMapping(xml);
            else
                xml.skip();
        }
    }

private:
    // All contexts of one reader share its package, pictures, fonts and raw parts; only the part
    // name and the host change from call to call.
    dml::ReadContext context(xml::Reader &xml, const QString &part, dml::ReadHost *host)
    {
        dml::ReadContext c { xml };
        c.package = &m_package;
        c.part = part;
        c.pictures = m_pictures;
        c.fonts = m_fonts;
        c.host = host;
        c.raw = &m_raw;
        return c;
    }

    void readSlideData(dml::ReadContext &c, Part &part)
    {
        for (xml::Children child(c.xml); child.next();) {
            if (c.xml.name() == "spTree"_x)
                dml::readShapes(c, part.tree);
            else if (c.xml.name() == "bg"_x)
                readBackground(c, part);
            else
                c.xml.skip();
        }
    }

    // A background is either a reference to a theme fill, with an index and a colour, or holds its
    // own fill. If there are several fills inside, the last one read stays.
    void readBackground(dml::ReadContext &c, Part &part)
    {
        for (xml::Children child(c.xml); child.next();) {
            if (c.xml.name() == "bgRef"_x) {
                part.backgroundIndex = unsigned(c.xml.integer("idx"_x));
                part.backgroundColor = dml::readColorInside(c);
                // Reading the colour has already gone through the children of the reference, so
                // the loop below must not run on it.
                continue;
            }
            for (xml::Children inside(c.xml); inside.next();) {
                if (dml::isFill(c.xml))
                    part.background = dml::readFill(c);
                else
                    c.xml.skip();
            }
        }
    }

    // Maps scheme colours to each other by name: bg1="lt1" makes the entry bg1 stand for lt1. A
    // missing attribute or an unknown name leaves the mapping alone. The mapping belongs to the
    // page, so a part read later would override an earlier one.
    void readMapping(xml::Reader &xml)
    {
        // The table ends with an entry whose name is null.
        for (const SchemeColorName *from = shmClrMap; from->name; ++from) {
            const QByteArray to = xml.string(xml::nameCode(from->name)).toLatin1();
            for (const SchemeColorName *name = shmClrMap; name->name && !to.isEmpty(); ++name) {
                if (to == name->name)
                    m_page->data->theme.mapping.setMapping(from->color, name->color);
            }
        }
        xml.skip();
    }

    const opc::Package &m_package;
    Page *m_page;
    IKDrawingDataMgr *m_pictures;
    IKFontTable *m_fonts;
    zav::RawParts m_raw;
};

/// Gives placeholders the place and look of those that they follow.
void inherit(Part &lower, const Part &upper)
{
    // These three types count as one kind, so a plain object on a slide can follow a body
    // placeholder of its layout.
    const auto isBody = [](const QString &type) { return type == "body" || type == "obj" || type == "subTitle"; };
    for (auto it = lower.host.placeholders.begin(); it != lower.host.placeholders.end(); ++it) {
        AbstractShape *shape = it.key(), *from = nullptr;
        for (auto other = upper.host.placeholders.begin(); other != upper.host.placeholders.end(); ++other) {
            // An index of 0 also stands for a missing one, so it is no match by itself.
            const bool sameIndex = other->index == it->index && it->index;
            // A centred title may follow a title, but not the other way round.
            const bool sameType = other->type == it->type || (isBody(other->type) && isBody(it->type))
                || (other->type == "title" && it->type == "ctrTitle");
            // The same index beats the same type. For a body with index 1, a body with index 2 is
            // taken for the time being, then replaced by one with index 1, which ends the search.
            if (sameIndex || (sameType && !from))
                from = other.key();
            if (sameIndex)
                break;
        }
        if (!from)
            continue;
        // Here and below, a property is copied only if the shape has none of its own, so direct
        // settings win over inherited ones.
        if (!shape->hasTransform2D() && from->hasTransform2D())
            shape->setTransform2D(*from->transform2D());
        if (!shape->hasGeometry2D())
            shape->setGeometry2D(from->geometry2D());
        if (!shape->hasFillProp())
            shape->setFill(from->fill());
        if (!shape->hasOutlineProp())
            shape->setOutline(from->outline());
        if (!shape->hasStyle())
            shape->setStyle(from->style());
    }
}

// Takes the placeholder shapes out of the tree, so that prompts of master and layout aren't
// painted under the slide. Run it only after inherit, which still reads them; the table is cleared
// because its keys are no longer part of the tree.
void removePlaceholders(Part &part)
{
    for (auto it = part.host.placeholders.begin(); it != part.host.placeholders.end(); ++it)
        it.key()->getParent()->removeChild(it.key());
    part.host.placeholders.clear();
}

// Gives an empty string if there is no such relationship. An empty part name asks for the
// relationships of the package itself, which is how main finds the presentation.
QString target(const opc::Package &package, const QString &part, const char *type)
{
    const opc::Relationship *found = package.relationships(part).first(type);
    return found ? found->target : QString();
}

// Paints the first background found and stops, so the parts have to come in order of precedence:
// slide, layout, master. If none has one, the white of the image remains.
void paintBackground(zpt::PainterExt &painter, const QSizeF &size, PageTheme &theme, const std::vector<Part *> &parts)
{
    for (const Part *part : parts) {
        FillFetcher fill(theme.colorInterpreter(), part->background);
        // A theme reference takes the place of the part's own fill. Its colour is put in for the
        // placeholder colour that theme fills are written with.
        if (part->backgroundIndex)
            fill = FillFetcher(theme.colorInterpreter().withPhColor(part->backgroundColor),
                theme.fillAt(int(part->backgroundIndex)));
        if (fill.isNull())
            continue;
        FillArea area;
        area.rect = QRectF(QPointF(), size);
        QPainterPath path;
        path.addRect(area.rect);
        fillPath(painter.painter(), path, fill, area);
        return;
    }
}

QImage paintSlide(const opc::Package &package, const QString &name, const QSizeF &size, int width,
    IKDrawingDataMgr *pictures, IKFontTable *fonts)
{
    // Released by decRef at the end, so a return added in between would have to do the same.
    Page *page = new Page;
    Part slide, layout, master;
    slide.name = name;
    layout.name = target(package, slide.name, "slideLayout");
    master.name = target(package, layout.name, "slideMaster");
    Reader reader(package, page, pictures, fonts);
    reader.readTheme(target(package, master.name, "theme"));
    for (Part *part : { &master, &layout, &slide })
        reader.read(*part);
    // The layout must take from the master first: the slide looks only at the layout and gets the
    // master's formats through it.
    inherit(layout, master);
    inherit(slide, layout);
    removePlaceholders(master);
    removePlaceholders(layout);

    // With 15 twips to a pixel, a page of 14400 is 960 pixels wide, so a width of 720 needs a zoom
    // of 0.75. The height then follows as 540 for a page height of 10800.
    const double zoom = width * 15 / size.width();
    zpt::ImagePainter painter(width, qRound(width * size.height() / size.width()), 1,
        QImage::Format_ARGB32_Premultiplied, 0xFFFFFFFF);
    painter.setupPageCoordinate();
    painter.scale(zoom, zoom);
    paintBackground(painter, size, page->data->theme, { &slide, &layout, &master });
    // From bottom to top, the reverse of the order in which backgrounds are looked for.
    for (const Part *part : { &master, &layout, &slide }) {
        // The master's shapes need the consent of both layout and slide, the layout's only that of
        // the slide.
        if ((part == &master && !(layout.showsMaster && slide.showsMaster)) || (part == &layout && !slide.showsMaster))
            continue;
        if (AbstractVisual *visual = part->tree->getVisual(page->getActiveContext()))
            visual->renderSelf(&painter, nullptr);
    }
    painter.end();
    // Taken after the painter has ended, when the drawing is complete, and before the page goes.
    const QImage image = painter.image();
    // The visuals made for this context are given up while the page still exists.
    page->destroyDataOfView(page->getActiveContext());
    page->decRef();
    return image;
}

}

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    if (argc < 3) {
        std::fprintf(stderr, "slidepicture FILE.pptx OUTDIR [FIRST LAST] [WIDTH]\n");
        return 2;
    }
    const QString file = QString::fromLocal8Bit(argv[1]);
    const auto package = opc::Package::open(file);
    const QString presentation = package ? target(*package, {}, "officeDocument") : QString();
    if (presentation.isEmpty()) {
        std::fprintf(stderr, "%s: no presentation\n", argv[1]);
        return 1;
    }
    // The range counts only if both ends are given, otherwise slides 1 to 6 are painted. A width
    // can be given only after a range.
    const int first = argc > 4 ? atoi(argv[3]) : 1, last = argc > 4 ? atoi(argv[4]) : 6;
    const int width = argc > 5 ? atoi(argv[5]) : 720;

    zbase::tv_stdptr<IKDrawingService> service;
    zbase::tv_stdptr<IKDataLayer> store;
    zbase::tv_stdptr<IKDrawingDataMgr> pictures;
    CreateDrawingService2(service.put());
    _zav_CreateDataLayer(store.put());
    service->createDataMgr(store.get(), pictures.put());
    const auto fonts = zbase::adoptPtr<IKFontTable>(zbase::KComObject<KFontTable>::create());

    // Used if the presentation names no size: 10 by 7.5 inches at 1440 twips each.
    QSizeF size(14400, 10800);
    QStringList slides;
    xml::Reader xml(package->read(presentation));
    if (!xml.readRoot())
        return 1;
    for (xml::Children child(xml); child.next();) {
        if (xml.name() == "sldSz"_x) {
            // The file gives EMU, the drawing works in twips: 12192000 becomes 19200.
            size = QSizeF(xml.number("cx"_x), xml.number("cy"_x)) / EmuPerTwip;
        } else if (xml.name() == "sldIdLst"_x) {
            // Skipping in the loop header moves past an entry only after its relation has been
            // read. Slides are listed in the order of this list, not by part name.
            for (xml::Children id(xml); id.next(); xml.skip()) {
                if (const auto *slide = package->relationships(presentation).find(xml.relation("id"_x)))
                    slides.append(slide->target);
            }
            // The list has been read to its end, so the skip below must not run for it.
            continue;
        }
        xml.skip();
    }
    // Numbers beyond the last slide are ignored.
    for (int i = first; i <= last && i <= slides.size(); ++i) {
        QElapsedTimer time;
        time.start();
        const QImage image = paintSlide(*package, slides[i - 1], size, width, pictures.get(), fonts.get());
        // Slide 3 of deck.pptx written to out becomes out/deck-3.png. Only the last suffix is
        // dropped, so a.b.pptx gives a.b-3.png.
        const QString out
            = QString("%1/%2-%3.png").arg(QString::fromLocal8Bit(argv[2]), QFileInfo(file).completeBaseName()).arg(i);
        // The first picture that can't be written, for instance because the folder is missing,
        // ends the run.
        if (!image.save(out))
            return 1;
        std::printf("%s %lld ms\n", qPrintable(out), static_cast<long long>(time.elapsed()));
    }
    return 0;
}
