// Layouts, colours and styles of diagrams, shown with the diagram that is selected.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/gallery/shape_sample.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/theme.h"
#include "core/runtime/texts.h"
#include "core/smartart/catalogue.h"
#include "core/smartart/diagram.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream_face.h"
#include "vyn/commands/diagrams/diagrams.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/ui/dialogs/diagrams/diagram_sample.h"
#include "vyn/view/images/draw_util.h"

#include <QPainter>

#include <algorithm>

using namespace drawing::smartart;

namespace {

/// The selected diagram, read again when it has changed; null without one. Buttons ask all the time.
const Diagram *shown()
{
    // Both outlast the call. The result points into this cache, so callers should use it at once
    // and not keep it: the next call that finds changed parts replaces the diagram.
    static zav::RawParts known;
    static std::unique_ptr<Diagram> diagram;
    drawing::GroupShape *group = diagrams::active();
    if (!group)
        return nullptr;
    // A diagram that turns out to be invalid stays cached too, so it isn't read again until its
    // parts change.
    if (!diagram || known != group->rawParts()) {
        known = group->rawParts();
        diagram = std::make_unique<Diagram>(group);
    }
    return diagram->isValid() ? diagram.get() : nullptr;
}

// The values are indexes into kKinds and into the definitions in LookItem::drawContent(), so the
// order has to be the same in all three places.
enum Kind { LayoutKind, ColorKind, StyleKind };

// For each Kind, the function that gives its catalogue, the part of a Diagram it replaces, and the
// size of its pictures before px() scales it.
constexpr struct {
    const std::vector<CatalogueEntry> &(*entries)();
    Element Diagram::*member;
    int width, height;
} kKinds[] = { { layouts, &Diagram::layout, 84, 56 }, { colorSets, &Diagram::colors, 72, 48 },
    { quickStyles, &Diagram::style, 72, 48 } };

// Refers to its catalogue entry without copying it, so the catalogue must outlive the item.
// Pictures of layouts and colours are made at the first painting and kept until forget().
class LookItem : public KGalleryModelAbstractItem {
public:
    LookItem(KGalleryAbstractModel *model, Kind kind, const CatalogueEntry &entry)
        : KGalleryModelAbstractItem(model)
        , entry(entry)
        , m_kind(kind)
    {
        setText(entry.title);
        setDetail(entry.title);
        setHSpace(px(3));
        setVSpace(px(3));
    }
    QSize sizeHint(ViewType) const override { return QSize(px(kKinds[m_kind].width), px(kKinds[m_kind].height)); }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        // Boxes are not cached; they are painted anew from the theme each time.
        if (m_kind == StyleKind)
            return drawBox(painter, rect);
        const Diagram *diagram = shown();
        // Without a diagram a picture made earlier is still painted; if there is none, the pixmap
        // is null and nothing appears.
        if (diagram && m_picture.isNull()) {
            // Starts from the three definitions of the diagram and swaps in the one this item
            // offers. A colour item thus shows the present layout and style in its own colours.
            const Element *definitions[] = { &diagram->layout, &diagram->colors, &diagram->style };
            definitions[m_kind] = &entry.definition;
            constexpr int MostPoints = 100; // more are but dots in so small a picture, and each of them takes its time
            // The diagram's own points are drawn for colours only, and only up to 100 of them;
            // layouts and larger diagrams get null instead.
            m_picture = diagramSample(*definitions[LayoutKind], rect.size(), definitions[ColorKind], definitions[StyleKind],
                m_kind == LayoutKind || diagram->model.count() > MostPoints ? nullptr : &diagram->model);
        }
        painter->setOpacity(model()->isEnable() ? 1 : 0.4);
        painter->drawPixmap(rect.topLeft(), m_picture);
        painter->setOpacity(1);
    }
    void forget() { m_picture = QPixmap(); }

    const CatalogueEntry &entry;

private:
    /// Shading, edge and shadow of a style can only be seen in one large box.
    void drawBox(QPainter *painter, const QRect &rect) const
    {
        const auto slide = selection::slide();
        drawing::IThemeAgent *theme = slide ? slide->getThemeAgent() : nullptr;
        // Finds the label "node1" among the children of a style or colour definition; null when it
        // has none. The pointer leads into the definition itself.
        const auto ofBoxes = [](const Element &definition) {
            const auto &labels = definition.children;
            const auto label = std::find_if(labels.begin(), labels.end(), [](const Element &each) { return each.attribute("name") == QLatin1String("node1"); });
            return label == labels.end() ? nullptr : &*label;
        };
        const Element *label = ofBoxes(entry.definition), *style = label ? label->child("dgm:style") : nullptr;
        if (!theme || !style)
            return;
        // A missing reference counts as 0, the same as one that says 0.
        const auto numberOf = [style](const char *reference) {
            const Element *own = style->child(reference);
            return own ? own->integer("idx") : 0;
        };
        const Diagram *diagram = shown();
        const Element *colors = diagram ? ofBoxes(diagram->colors) : nullptr;
        // The usual colour stands in when there is no diagram, its colours have no "node1", or the
        // list is missing or empty.
        const auto colorOf = [colors](const char *list, drawing::Color::SchemeColor usual) {
            const Element *own = colors ? colors->child(list) : nullptr;
            return own && !own->children.empty() ? colorIn(*own) : drawing::Color(usual);
        };
        KShapeSample box;
        box.shape = drawing::ShapeRoundRect;
        box.fill = theme->fillAt(numberOf("a:fillRef"));
        // A fill from the theme can hold placeholders instead of colours; this puts the diagram's
        // colour in their place.
        Imp_Helper::_replaceFillPhColor(box.fill, colorOf("dgm:fillClrLst", drawing::Color::Accent1));
        // Stays without a line when the reference is 0. Any other number takes the line from the
        // theme, and its fill is then overwritten with the diagram's line colour.
        box.line.setFill(drawing::Fill::No);
        if (const int line = numberOf("a:lnRef")) {
            box.line = theme->lineAt(line);
            box.line.setFill(drawing::Fill(colorOf("dgm:linClrLst", drawing::Color::Light1)));
        }
        box.effects = theme->effectAt(numberOf("a:effectRef"));
        const Element *body = label->child("dgm:sp3d"), *bevel = body ? body->child("a:bevelT") : nullptr;
        if (bevel)
            box.relief.setTopBevel({ bevel->number("w"), bevel->number("h"), drawing::BevelCircle });
        painter->save();
        painter->setOpacity(model()->isEnable() ? 1 : 0.4);
        // On a darker ground, where light edges are seen.
        painter->fillRect(rect.adjusted(px(2), px(2), -px(2), -px(2)), KAppSkin::instance()->colors().line);
        // The wider margin leaves room for shadows: in a rect of 72 by 48 the ground covers 68 by
        // 44 and the box 48 by 28, before scaling.
        box.paint(painter, rect.adjusted(px(12), px(10), -px(12), -px(10)), KQIVStyle::dpi());
        painter->restore();
    }

    const Kind m_kind;
    QPixmap m_picture;
};

// Holds the whole catalogue of one kind from the start. Afterwards only the marked entry, the
// pictures and the enabled state change, all through follow().
class LookModel : public KGalleryAbstractModel {
public:
    LookModel(QObject *parent, Kind kind)
        : KGalleryAbstractModel(KxApplication::coreApplication(), parent)
        , m_kind(kind)
    {
        for (const CatalogueEntry &entry : kKinds[kind].entries())
            addElement(new LookItem(this, kind, entry));
        setDirty(false);
    }
    bool isEnable() const override { return m_enabled; }
    // Called on every update of the command, so it compares first and repaints only when something
    // visible has changed.
    void follow(bool enabled)
    {
        const Diagram *diagram = shown();
        const QString now = diagram ? (diagram->*kKinds[m_kind].member).attribute("uniqueId") : QString();
        // Stays -1, which marks nothing, when no entry has the diagram's id.
        int index = -1;
        for (int i = 0; i < count(); ++i) {
            if (static_cast<LookItem *>(element(i))->entry.id == now)
                index = i;
        }
        if (index != currentIndex())
            setCurrentIndex(index);
        // Pictures show the other two kinds as the diagram has them.
        QString looks;
        // Joins the three ids and the number of points into one key: ids a, b and c with seven
        // points give "a b c 7". Without a diagram the key is "0".
        for (const auto &kind : kKinds)
            looks += diagram ? (diagram->*kind.member).attribute("uniqueId") + QLatin1Char(' ') : QString();
        looks += QString::number(diagram ? diagram->model.count() : 0);
        if (looks == m_looks && enabled == m_enabled)
            return;
        m_looks = looks;
        m_enabled = enabled;
        // Without a diagram the old pictures are kept, since drawContent() couldn't make new ones;
        // the disabled gallery goes on showing them faintly.
        for (int i = 0; diagram && i < count(); ++i)
            static_cast<LookItem *>(element(i))->forget();
        changed();
    }

private:
    const Kind m_kind;
    QString m_looks;
    bool m_enabled = false;
};

// One command for the three kinds; Which selects the catalogue of the model and the part of the
// diagram that a click replaces.
template <Kind Which> class LookCommand : public KGalleryCommand {
public:
    LookCommand(QObject *host, QObject *parent)
        : KGalleryCommand(host, parent)
        , m_model(new LookModel(this, Which))
    {
        setDataSource(m_model);
    }
    void update() override
    {
        // Not the same as having a diagram: when it can't be changed, the gallery is disabled but
        // still marks its present look.
        const bool can = diagrams::canChange();
        m_model->follow(can);
        setEnabled(can);
    }

protected:
    void onIndexClicked(int index) override
    {
        const auto *item = static_cast<const LookItem *>(m_model->element(index));
        if (item)
            diagrams::change("Diagram Style", [item](Diagram &diagram) {
                // Replaces just this one part; the member pointer from kKinds tells which.
                diagram.choose(kKinds[Which].member, item->entry.definition);
                return QStringLiteral("");
            });
    }

private:
    LookModel *m_model;
};

// ---- Looks of older programs ----

class KxVynOrgChartItem : public KGalleryModelAbstractItem {
public:
    // The index counts within the looks of this kind, so an item is of no use once the model shows
    // another kind.
    KxVynOrgChartItem(KGalleryAbstractModel *model, DiagramKind kind, int index)
        : KGalleryModelAbstractItem(model)
        , m_kind(kind)
        , m_index(index)
    {
        setDetail(diagramLook(kind, index).title);
        setHSpace(px(3));
        setVSpace(px(3));
    }
    QSize sizeHint(ViewType) const override { return { px(84), px(68) }; }
    // Nothing is cached, so the picture follows the theme of the current slide. Without a slide or
    // theme it stays empty.
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const auto slide = selection::slide();
        drawing::IThemeAgent *theme = slide ? slide->getThemeAgent() : nullptr;
        if (!theme)
            return;
        painter->save();
        painter->setOpacity(model()->isEnable() ? 1 : 0.4);
        // DrawDiagramStyle() is told only a size, so the origin is moved to the corner of the
        // item; restore() undoes this together with the opacity.
        painter->translate(rect.topLeft());
        KVYN_DrawUtil::DrawDiagramStyle(painter, rect.size(), m_kind, m_index, theme->colorInterpreter());
        painter->restore();
    }

private:
    const DiagramKind m_kind;
    const int m_index;
};

/// The looks of one kind of diagrams.
class KxVynOrgChartModel : public KGalleryAbstractModel {
public:
    explicit KxVynOrgChartModel(QObject *parent)
        : KGalleryAbstractModel(KxApplication::coreApplication(), parent)
    {
        // Gives the gallery items to show before the first update.
        show(OrganisationChart);
    }
    bool isEnable() const override { return m_enabled; }
    // The kind has to be shown before the index is set, because the index counts in the new list.
    // When disabled, the looks of the last kind stay instead of being cleared.
    void follow(DiagramKind kind, int current, bool enabled)
    {
        if (enabled)
            show(kind);
        if (current != currentIndex())
            setCurrentIndex(current);
        if (enabled != m_enabled) {
            m_enabled = enabled;
            changed();
        }
    }

private:
    void show(DiagramKind kind)
    {
        // Spares rebuilding the items on every update. As m_kind starts as NoOldKind, the call in
        // the constructor passes this test and fills the list.
        if (kind == m_kind)
            return;
        m_kind = kind;
        clear();
        for (int i = 0; i < diagramStyleCount(kind); ++i)
            addElement(new KxVynOrgChartItem(this, kind, i));
        setDirty(false);
    }

    DiagramKind m_kind = NoOldKind;
    bool m_enabled = false;
};

/// For organisation charts, or for the five other kinds in its place.
template <bool ForOthers> class OldLookCommand : public KGalleryCommand {
public:
    OldLookCommand(QObject *host, QObject *parent)
        : KGalleryCommand(host, parent)
        , m_model(new KxVynOrgChartModel(this))
    {
        setDataSource(m_model);
    }
    void update() override
    {
        // A diagram that can't be changed is treated like none.
        const Diagram *diagram = diagrams::canChange() ? shown() : nullptr;
        const DiagramKind kind = diagram ? kindOfLayout(diagram->layout.attribute("uniqueId")) : NoOldKind;
        // Both variants reckon with the same kind, and it can belong to at most one of them. A
        // kind after OrganisationChart goes to the variant with ForOthers set.
        const bool isOther = kind > OrganisationChart, isMine = kind && isOther == ForOthers;
        // The diagram is read only when isMine holds, which takes a kind and therefore a diagram;
        // otherwise the pointer may be null.
        m_model->follow(kind, isMine ? diagram->oldLook() : -1, isMine);
        // Exactly one of the two variants is visible for a given diagram, so they can share one
        // place. It may be visible and yet disabled, when the diagram has no old kind.
        setVisible(isOther == ForOthers);
        setEnabled(isMine);
    }

protected:
    void onIndexClicked(int index) override
    {
        diagrams::change("Diagram Style", [index](Diagram &diagram) { return diagram.setOldLook(index) ? QStringLiteral("") : QString(); });
    }

private:
    KxVynOrgChartModel *m_model;
};
using KxVynOrgChartCommand = OldLookCommand<false>;

/// The selected text as it will look.
class ConvertItem : public KGalleryModelAbstractItem {
public:
    // Keeps a reference to the entry, which therefore has to outlive the item.
    ConvertItem(KGalleryAbstractModel *model, const CatalogueEntry &entry)
        : KGalleryModelAbstractItem(model)
        , m_entry(entry)
    {
        setText(entry.title);
        setDetail(entry.title);
        setHSpace(px(3));
        setVSpace(px(3));
    }
    QSize sizeHint(ViewType) const override { return { px(84), px(56) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        // The selection is looked up only while there is no picture. Later paintings reuse it,
        // which works because the command makes new items whenever its list opens.
        drawing::AbstractShape *shape = m_picture.isNull() ? selection::singleShape() : nullptr;
        if (drawing::AbstractTextFrame *text = shape ? shape->textFrame() : nullptr) {
            constexpr int MostLetters = 2000; // a longer text is but dots in so small a picture, and each of them takes its time
            // A text of exactly 2000 letters is still shown. A frame without a stream counts as
            // short enough.
            const bool isShown = !text->textstream() || text->textstream()->GetLength() <= MostLetters;
            DataModel points = isShown ? pointsOf(text) : DataModel();
            constexpr size_t Fewest = 3; // one point looks alike in most layouts
            // Fills up with new points: a text that yields one point gets two more, while one with
            // three or more is left as it is.
            while (points.root.children.size() < Fewest)
                points.root.children.push_back(Item::create());
            // For a text that is too long null is passed, not the points filled up above.
            m_picture = diagramSample(m_entry.definition, rect.size(), nullptr, nullptr, isShown ? &points : nullptr);
        }
        painter->drawPixmap(rect.topLeft(), m_picture);
    }

private:
    const CatalogueEntry &m_entry;
    QPixmap m_picture;
};

class KxVynTextToSmartArtCommand : public KxGalleryCommand {
public:
    KxVynTextToSmartArtCommand(QObject *host, QObject *parent)
        : KxGalleryCommand(host, parent)
    {
        // Starts empty; the items are made when the list is opened.
        setDataSource(new KGalleryAbstractModel(KxApplication::coreApplication(), this));
    }
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        // Old items have to go first, as they hold pictures of the text selected last time and
        // would otherwise appear beside the new ones.
        dataSource()->clear();
        for (const CatalogueEntry &entry : layouts())
            dataSource()->addElement(new ConvertItem(dataSource(), entry));
        dataSource()->setDirty(false);
        return KxGalleryCommand::createExtendedWidget(parent);
    }
};

// Each template instance is registered under a name of its own, by which the command is known
// outside this unnamed namespace.
const KCommandRegistration<LookCommand<LayoutKind>, KxMainWindow> layoutGallery(u"KxVynDiagramLayoutsCommand");
const KCommandRegistration<LookCommand<ColorKind>, KxMainWindow> colorGallery(u"KxVynDiagramColorsCommand");
const KCommandRegistration<LookCommand<StyleKind>, KxMainWindow> styleGallery(u"KxVynDiagramStylesCommand");
const KCommandRegistration<KxVynOrgChartCommand, KxMainWindow> organisationGallery(u"KxVynOrgChartCommand");
const KCommandRegistration<OldLookCommand<true>, KxMainWindow> otherGallery(u"KxVynDiagramLooksCommand");
const KCommandRegistration<KxVynTextToSmartArtCommand, KxMainWindow> convert(u"KxVynTextToSmartArtCommand");

}
