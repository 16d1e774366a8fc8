// The styles of tables as small pictures in the colours of the presentation.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/gallery/gallery_view.h"
#include "core/app/gallery/preview_gallery.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/drawing/shape.h"
#include "core/drawing/theme_agent.h"
#include "core/runtime/product.h"
#include "core/runtime/texts.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/ui/galleries/design/entry_menu.h"
#include "vyn/ui/galleries/tables/table_style_drawer.h"
#include "vyn/ui/galleries/tables/table_style_tabs.h"

#include <QPainter>
#include <QVBoxLayout>

using namespace objtable;
using namespace drawing;

namespace {

// One style in the gallery. It draws its sample itself and keeps the picture, since the gallery
// may paint far more often than the theme or the options change.
class KxZavTableStyleItem : public KGalleryModelAbstractItem {
public:
    // All bits set: the sample follows the options of the model, and applying the style leaves
    // those of the table alone. Any other value belongs to a fixed group and is given to the table
    // along with the style.
    static constexpr unsigned OfTable = ~0u;

    KxZavTableStyleItem(KGalleryAbstractModel *model, TableStylePtr style, unsigned options = OfTable)
        : KGalleryModelAbstractItem(model)
        , style(std::move(style))
        , options(options)
    {
        // The member has to be named through this->, because the parameter of the same name has
        // been moved from and is empty by now.
        setText(this->style->name);
        setDetail(text());
        setHSpace(px(3));
        setVSpace(px(3));
        addEntryMenu(this, this->style->index, { { QT_TRANSLATE_NOOP("GalleryEntry", "Set As &Default"), "SetDefaultTBStyle" } });
    }
    QSize sizeHint(ViewType) const override { return QSize(px(66), px(50)); }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override;

    const TableStylePtr style;
    const unsigned options; ///< that the table gets with it

private:
    QPixmap m_picture;
    // Options, accent colour and enabled state that m_picture was drawn with; drawContent() draws
    // anew when one of them differs.
    std::tuple<unsigned, QRgb, bool> m_pictured;
};

// Sorted by first index. A group ends where the next one begins, so Light runs from 14 to 34, and
// the last group has no upper end.
constexpr struct {
    int first; ///< index of a style
    const char *name;
} kGroups[] = { { 0, QT_TRANSLATE_NOOP("Tables", "Best Match") }, { 14, QT_TRANSLATE_NOOP("Tables", "Light") },
    { 35, QT_TRANSLATE_NOOP("Tables", "Medium") }, { 63, QT_TRANSLATE_NOOP("Tables", "Dark") } };
constexpr int Groups = std::size(kGroups);
/// Indexes of the styles that people look for first.
constexpr int kCommon[] = { 0, 7, 21, 49 };

int groupOf(const TableStyle &style)
{
    // Searches from the last group down. Index 40 lies below 63 but not below 35 and so belongs to
    // group 2, Medium. Group 0 takes whatever is left.
    int group = Groups - 1;
    while (group > 0 && style.index < kGroups[group].first)
        --group;
    return group;
}

QString nameOf(int group)
{
    // The array holds only source texts marked for translation; they are translated here, when the
    // name is needed.
    return QCoreApplication::translate("Tables", kGroups[group].name);
}

/// Where the parts that stand out can't be chosen by themselves, styles are offered with them.
struct FixedGroup {
    const char *name;
    unsigned options;
    struct {
        // Both ends belong to the range. Groups with two ranges leave the third one zero, and
        // addFixedGroups() passes over it.
        int first, last; ///< indexes of styles; 0: none
    } styles[3];
};
// Ranges appear in the order given here, not by index: Last Column starts with 64 to 69 and goes
// on with 42 to 48.
constexpr FixedGroup kFixedGroups[] = {
    { QT_TRANSLATE_NOOP("Tables", "First Row"), UseFirstRow, { { 1, 6 }, { 64, 69 }, { 70, 73 } } },
    { QT_TRANSLATE_NOOP("Tables", "First Column"), UseFirstCol, { { 42, 48 }, { 64, 69 } } },
    { QT_TRANSLATE_NOOP("Tables", "Last Row"), UseLastRow, { { 42, 48 }, { 63, 69 } } },
    { QT_TRANSLATE_NOOP("Tables", "Last Column"), UseLastCol, { { 64, 69 }, { 42, 48 } } },
    { QT_TRANSLATE_NOOP("Tables", "Banded Rows"), UseBandRow, { { 36, 41 }, { 64, 69 }, { 42, 48 } } },
    { QT_TRANSLATE_NOOP("Tables", "Banded Columns"), UseBandCol, { { 57, 62 }, { 64, 69 } } },
    { QT_TRANSLATE_NOOP("Tables", "First Row And First Column"), UseFirstRow | UseFirstCol, { { 43, 48 }, { 49, 55 }, { 63, 69 } } },
    { QT_TRANSLATE_NOOP("Tables", "First Row And Last Row"), UseFirstRow | UseLastRow, { { 42, 48 }, { 49, 55 }, { 70, 73 } } },
};

bool isCustomizable()
{
    // Chooses between two forms of the gallery: groups with pages, whose samples follow the table,
    // or the fixed groups in a single list.
    return zrt::product::isPatentGranted(QStringLiteral("CustomizableTableStyleList"));
}

class KxZavTableStyleModel : public KGalleryAbstractModel {
public:
    // Negative, so that they can't be mistaken for the number of a group, which starts at 0.
    static constexpr int AllGroups = -1, Common = -2;

    /// One group, the common ones, or all groups with their headings.
    explicit KxZavTableStyleModel(QObject *parent, int group = AllGroups)
        : KGalleryAbstractModel(KxApplication::coreApplication(), parent)
    {
        // The group asked for doesn't matter here: the fixed list is the same for every caller.
        if (!isCustomizable()) {
            addFixedGroups();
            return;
        }
        for (const TableStylePtr &style : TableStyleManager::all()) {
            const int own = groupOf(*style);
            // A heading is added when the first style of its group comes by. This relies on all()
            // returning the styles in the order of their indexes, as does indexAmongAll().
            if (group == AllGroups && style->index == kGroups[own].first)
                addHeader(nameOf(own));
            const bool isCommon = std::find(std::begin(kCommon), std::end(kCommon), style->index) != std::end(kCommon);
            if (group == AllGroups || group == own || (group == Common && isCommon))
                addElement(new KxZavTableStyleItem(this, style));
        }
        setDirty(false);
    }
    bool isEnable() const override { return m_enabled; }
    /// Where the list of all groups has an entry.
    int indexAmongAll(int index) const
    {
        // Adds the headings that stand before the entry. Style 14 belongs to group 1 and is found
        // at 14 + 1 + 1 = 16, after 14 styles and two headings. This holds only for a list of all
        // groups whose indexes run from 0 without gaps. A heading gives -1.
        const auto *item = dynamic_cast<const KxZavTableStyleItem *>(element(index));
        return item ? item->style->index + groupOf(*item->style) + 1 : -1;
    }
    /// The samples have what all the tables have switched on.
    void follow(const std::vector<TableGraphic *> &tables)
    {
        const TableGraphic *table = tables.empty() ? nullptr : tables.front();
        const bool enabled = table;
        // Starts with all bits and keeps those that every table has. If one table has first row
        // and banded rows and another only banded rows, banded rows remain. With no table the
        // samples show the options of new tables.
        unsigned now = table ? ~0u : unsigned(NewTableOptions);
        for (const TableGraphic *each : tables)
            now &= each->options();
        // With no tables the test isn't run for anything, so the null pointer in table isn't
        // touched.
        const bool isOfAll = std::all_of(tables.begin(), tables.end(), [table](const TableGraphic *each) { return each->styleId() == table->styleId(); });
        // Tables of different styles have no common one; the index then stays -1 and no entry is
        // marked.
        const TableStylePtr style = table && isOfAll ? table->style() : nullptr;
        int index = -1;
        for (int i = 0; style && i < count(); ++i) {
            const auto *item = dynamic_cast<KxZavTableStyleItem *>(element(i));
            // Among the fixed groups a style can occur several times, so the options have to match
            // as well: style 65 is marked under First Row only if first row is all that the tables
            // have on. The direction is left out, as no group contains it.
            if (item && !item->style->id.compare(style->id, Qt::CaseInsensitive) && (item->options == KxZavTableStyleItem::OfTable || item->options == (now & ~RightToLeft)))
                index = i;
        }
        // The page is turned only when the marked entry changes. Otherwise each update would take
        // people back from a page that they have just opened.
        if (index != currentIndex()) {
            setCurrentIndex(index);
            // Only the models of the pages have the tabs as parent. For the gallery's own model
            // and the common styles this is null.
            auto *pages = qobject_cast<KxTableStyleTabWidget *>(parent());
            if (pages && index >= 0)
                pages->setCurrentTab(groupOf(*static_cast<KxZavTableStyleItem *>(element(index))->style));
        }
        // Without a difference the samples needn't be drawn again.
        if (now == options && enabled == m_enabled)
            return;
        options = now;
        m_enabled = enabled;
        changed();
    }

    // Read by the items with OfTable while they draw, so it has to be set before changed() is
    // called.
    unsigned options = NewTableOptions;

private:
    void addFixedGroups()
    {
        for (const FixedGroup &group : kFixedGroups) {
            addHeader(QCoreApplication::translate("Tables", group.name));
            for (const auto &range : group.styles) {
                for (const TableStylePtr &style : TableStyleManager::all()) {
                    // A first index of 0 marks an unused range. A style that lies in several
                    // groups gets an item of its own in each, with the options of that group.
                    if (range.first && style->index >= range.first && style->index <= range.last)
                        addElement(new KxZavTableStyleItem(this, style, group.options));
                }
            }
        }
        setDirty(false);
    }
    bool m_enabled = false;
};

void KxZavTableStyleItem::drawContent(QPainter *painter, const QRect &rect, ViewType)
{
    const auto slide = selection::slide();
    IThemeAgent *theme = slide ? slide->getSlideLayer()->getGlobalData()->getThemeAgent() : nullptr;
    // The colours come from the theme of the current slide; without one the entry stays empty.
    if (!theme)
        return;
    const bool isOn = model()->isEnable();
    // The cast holds because items of this class are created only by KxZavTableStyleModel, which
    // passes itself as their model.
    const unsigned shown = options == OfTable ? static_cast<KxZavTableStyleModel *>(model())->options : options;
    const std::tuple<unsigned, QRgb, bool> now(shown, theme->colorInterpreter().toRgb(Color(Color::Accent1)).rgba(), isOn);
    // The picture is null before the first drawing. Later only a change in the key leads to a new
    // one.
    if (m_picture.isNull() || now != m_pictured) {
        m_picture = QPixmap(rect.size());
        QPainter inner(&m_picture);
        KTableStyleDrawer(theme, shown).DrawStyle(&inner, m_picture.rect(), style, isOn);
        m_pictured = now;
    }
    painter->setOpacity(isOn ? 1 : 0.4);
    painter->drawPixmap(rect.topLeft(), m_picture);
    // The painter belongs to the gallery, which goes on drawing with it.
    painter->setOpacity(1);
    // The picture covers the usual marks.
    if (isChecked() || (isHovered() && isOn)) {
        // The frame is moved inwards by half its width to stay within the entry. Unscaled, a
        // checked entry has a line of 3 and an inset of 1, a hovered one a line of 1 and no inset.
        const int width = px(isChecked() ? 3 : 1), inset = width / 2;
        painter->setPen(QPen(KAppSkin::instance()->colors().accent, width, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
        painter->setBrush(Qt::NoBrush);
        painter->drawRect(rect.adjusted(inset, inset, -inset - 1, -inset - 1));
    }
}

/// Effects of the table's own would hide those of the style.
void applyWholeStyle(TableGraphic *table, const TableStylePtr &style, OwnLooks looks)
{
    table->setEffects({});
    applyStyle(table, style, looks);
}

const NamedText kStyleStep { "Table Style" };

// The list in m_model does the trying and applying. The pages and the common styles in the open
// pane have models of their own, which show the same state and hand clicks and hovering on to
// m_model under its own numbering.
class KxZavTableStyleCommand : public KPreviewGalleryCommand {
public:
    KxZavTableStyleCommand(QObject *host, QObject *parent)
        : KPreviewGalleryCommand(host, parent)
        , m_model(new KxZavTableStyleModel(this))
    {
        setPreviewedSource(m_model);
    }
    /// A page for each group, the one with the table's style in front.
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        // The fixed groups aren't divided into pages, so the usual pane of the gallery is enough.
        if (!isCustomizable())
            return KPreviewGalleryCommand::createExtendedWidget(parent);
        auto *content = new QWidget(parent);
        auto *tabs = new KxTableStyleTabWidget(text(), content);
        for (int group = 0; group < Groups; ++group) {
            KScrollGalleryView *page = createPage(group, tabs);
            tabs->addTab(nameOf(group), page);
            // createPage() has already marked the current style, but before the page was among the
            // tabs. So the page is brought to the front here.
            if (page->galleryView()->model()->currentIndex() >= 0)
                tabs->setCurrentTab(group);
        }
        auto *column = new QVBoxLayout(content);
        column->setContentsMargins(0, 0, 0, 0);
        column->setSpacing(0);
        column->addWidget(tabs, 1);
        // The common styles lie below the tabs and stay in view whichever page is open.
        column->addWidget(new KxTableStyleTabHeadWidget(QCoreApplication::translate("Tables", "Common Table Styles"), content));
        column->addWidget(createPage(KxZavTableStyleModel::Common, content));
        // Focus given to the content goes on to the tabs.
        content->setFocusProxy(tabs);
        return new KGallery(this, parent, content);
    }
    void update() override
    {
        // During a preview the tables carry the style being tried. Following them would move the
        // mark to it.
        if (isInPreview())
            return;
        const std::vector<TableGraphic *> all = tables::selected();
        m_model->follow(all);
        for (KxZavTableStyleModel *page : pages())
            page->follow(all);
        setEnabled(!all.empty());
    }

protected:
    QString step() const override { return kStyleStep.text(); }
    void apply(int index) override
    {
        // For a heading the cast gives null, and the loop below then has no tables to go through.
        const auto *item = dynamic_cast<KxZavTableStyleItem *>(m_model->element(index));
        for (TableGraphic *table : item ? tables::selected() : std::vector<TableGraphic *>()) {
            // A style from a fixed group replaces the options of the table, except for its
            // direction, which no group sets.
            if (item->options != KxZavTableStyleItem::OfTable)
                table->setOptions(item->options | (table->options() & RightToLeft));
            applyWholeStyle(table, item->style, OwnLooks::StayWhereTheyTell);
        }
    }

private:
    KScrollGalleryView *createPage(int group, QWidget *parent)
    {
        // The model belongs to the widget it is made for and goes with it; the list of pages
        // notices this through its QPointer.
        auto *styles = new KxZavTableStyleModel(parent, group);
        m_pages.append(styles);
        constexpr int Columns = 7; // as many as there are colours
        styles->setColumns(Columns);
        // Done before the page is returned, as createExtendedWidget() reads the current index
        // straight away.
        styles->follow(tables::selected());
        // The gallery itself knows how to try and to apply.
        connect(styles, &KxZavTableStyleModel::indexClicked, m_model, [=](int index) { m_model->clickIndex(styles->indexAmongAll(index)); });
        // Positions differ between the lists: style 14 is entry 0 of the page Light, but entry 16
        // of m_model.
        connect(styles, &KxZavTableStyleModel::indexHovered, m_model, [=](int index) { m_model->hoverIndex(styles->indexAmongAll(index)); });
        return new KScrollGalleryView(styles, KGalleryViewType(), parent);
    }

    /// Of those that are open: a pane stays so while other tables are selected.
    const QVector<QPointer<KxZavTableStyleModel>> &pages()
    {
        // A QPointer turns null when its model is deleted, and an empty one matches just those.
        // Closed panes are dropped this way before anyone walks the list.
        m_pages.removeAll({});
        return m_pages;
    }

    KxZavTableStyleModel *m_model;
    QVector<QPointer<KxZavTableStyleModel>> m_pages;
};

/// Back to a plain grid, without any look of single cells.
class KxClearTableStyleCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override { setEnabled(!tables::selected().empty()); }
    void onTriggered() override
    {
        // Takes the same path as the gallery, so effects go too, but with OwnLooks::Go the looks
        // of single cells aren't kept.
        tables::changeLook("Clear Table Style", [](TableGraphic *table) { applyWholeStyle(table, TableStyleManager::find(TableStyleManager::Plain), OwnLooks::Go); });
    }
};

const KCommandRegistration<KxZavTableStyleCommand, KxMainWindow> styles(u"KxZavTableStyleCommand");
const KCommandRegistration<KxClearTableStyleCommand, KxMainWindow> clear(u"KxClearTableStyleCommand");

}
