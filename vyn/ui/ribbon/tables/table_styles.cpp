// The styles of tables as small pictures in the colours of the presentation.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/gallery/gallery_view.h"
#include "core/app/gallery/preview_gallery.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/outline_painter.h"
#include "core/drawing/shape.h"
#include "core/drawing/theme_agent.h"
#include "core/runtime/texts.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/styles/table_properties.h"
#include "vyn/ui/galleries/design/entry_menu.h"
#include "vyn/ui/galleries/tables/table_style_tabs.h"

#include <QPainter>

using namespace objtable;
using namespace drawing;

namespace {

/// Five rows and columns with that look, and a dash in each cell for its text.
QPixmap sampleOf(const TableStylePtr &style, unsigned options, IThemeAgent *theme, const QSize &size)
{
    constexpr int Lines = 5;
    const ObjectRef<TableGraphic> table = ObjectRef<TableGraphic>::adopt(new TableGraphic);
    table->initialize(Lines, Lines, { Lines, Lines });
    table->setStyle(style->id, style);
    table->setOptions(options);
    const TableProperties look(table.get());
    const SchemeColorInterpreter colors = theme->colorInterpreter();
    const auto colorOf = [&](const Fill &own, const StyleMatrixReference &reference) {
        if (!own.isNull() || !reference.index())
            return own.type() == FillSolid ? own.color().toRgb(colors) : QColor(Qt::transparent);
        return reference.color().toRgb(colors);
    };

    QPixmap picture(size);
    picture.fill(colors.toRgb(Color(Color::Background1)));
    QPainter painter(&picture);
    painter.fillRect(picture.rect(), colorOf(style->background, style->backgroundReference));
    const auto x = [&](int column) { return (size.width() - 1) * column / Lines; };
    const auto y = [&](int row) { return (size.height() - 1) * row / Lines; };
    for (int row = 0; row < Lines; ++row) {
        for (int column = 0; column < Lines; ++column) {
            const QRect cell(QPoint(x(column), y(row)), QPoint(x(column + 1), y(row + 1)));
            const TableProperties::Fill fill = look.fill(row, column);
            painter.fillRect(cell, colorOf(fill.own, fill.reference));
            const CellPart sides[] = { LeftLine, TopLine, RightLine, BottomLine };
            const QLine lines[] = { { cell.topLeft(), cell.bottomLeft() }, { cell.topLeft(), cell.topRight() },
                { cell.topRight(), cell.bottomRight() }, { cell.bottomLeft(), cell.bottomRight() } };
            for (size_t i = 0; i < std::size(sides); ++i) {
                LineProp line;
                const bool isSeen = look.line(sides[i], row, column, line)
                    && (line.isReference() || OutlineFetcher(colors, line.outline).isVisible());
                if (!isSeen)
                    continue;
                painter.setPen(line.isReference() ? line.reference.color().toRgb(colors)
                                                  : OutlineFetcher(colors, line.outline).fill().fillColor());
                painter.drawLine(lines[i]);
            }
            const TablePartStyle *whole = style->part(TableStyle::WholeTable);
            const TablePartStyle *first = row == 0 ? style->part(TableStyle::FirstRow) : nullptr;
            const TablePartStyle *text = first && !first->textColor.isEmpty() && options & UseFirstRow ? first : whole;
            painter.setPen(text && !text->textColor.isEmpty() ? text->textColor.toRgb(colors) : QColor(Qt::black));
            painter.drawLine(cell.center() - QPoint(cell.width() / 4, 0), cell.center() + QPoint(cell.width() / 4, 0));
        }
    }
    return picture;
}

class StyleItem : public KGalleryModelAbstractItem {
public:
    StyleItem(KGalleryAbstractModel *model, TableStylePtr style)
        : KGalleryModelAbstractItem(model)
        , style(std::move(style))
    {
        setText(this->style->name);
        setDetail(text());
        setHSpace(px(3));
        setVSpace(px(3));
        addEntryMenu(this, this->style->index, { { QT_TRANSLATE_NOOP("GalleryEntry", "Set As &Default"), "SetDefaultTBStyle" } });
    }
    QSize sizeHint(ViewType) const override { return QSize(px(66), px(50)); }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override;

    const TableStylePtr style;

private:
    QPixmap m_picture;
    unsigned m_pictured = 0;
    QRgb m_accent = 0;
};

constexpr struct {
    int first; ///< index of a style
    const char *name;
} kGroups[] = { { 0, QT_TRANSLATE_NOOP("Tables", "Best Match") }, { 14, QT_TRANSLATE_NOOP("Tables", "Light") },
    { 35, QT_TRANSLATE_NOOP("Tables", "Medium") }, { 63, QT_TRANSLATE_NOOP("Tables", "Dark") } };
constexpr int Groups = std::size(kGroups);

int groupOf(const TableStyle &style)
{
    int group = Groups - 1;
    while (group > 0 && style.index < kGroups[group].first)
        --group;
    return group;
}

QString nameOf(int group)
{
    return QCoreApplication::translate("Tables", kGroups[group].name);
}

class StyleModel : public KGalleryAbstractModel {
public:
    static constexpr int AllGroups = -1;

    /// One group, or all of them with their headings.
    explicit StyleModel(QObject *parent, int group = AllGroups)
        : KGalleryAbstractModel(KxApplication::coreApplication(), parent)
    {
        for (const TableStylePtr &style : table_styles::all()) {
            const int own = groupOf(*style);
            if (group == AllGroups && style->index == kGroups[own].first)
                addHeader(nameOf(own));
            if (group == AllGroups || group == own)
                addElement(new StyleItem(this, style));
        }
        setDirty(false);
    }
    bool isEnable() const override { return m_enabled; }
    void follow(const TableGraphic *table, bool enabled)
    {
        const unsigned now = table ? table->options() : unsigned(NewTableOptions);
        int index = -1;
        const TableStylePtr style = table ? table->style() : nullptr;
        for (int i = 0; style && i < count(); ++i) {
            const auto *item = dynamic_cast<StyleItem *>(element(i));
            if (item && !item->style->id.compare(style->id, Qt::CaseInsensitive))
                index = i;
        }
        if (index != currentIndex())
            setCurrentIndex(index);
        if (now == options && enabled == m_enabled)
            return;
        options = now;
        m_enabled = enabled;
        changed();
    }

    unsigned options = NewTableOptions;

private:
    bool m_enabled = false;
};

void StyleItem::drawContent(QPainter *painter, const QRect &rect, ViewType)
{
    const auto slide = selection::slide();
    IThemeAgent *theme = slide ? slide->getSlideLayer()->getGlobalData()->getThemeAgent() : nullptr;
    if (!theme)
        return;
    const unsigned options = static_cast<StyleModel *>(model())->options;
    const QRgb accent = theme->colorInterpreter().toRgb(Color(Color::Accent1)).rgba();
    if (m_picture.isNull() || options != m_pictured || accent != m_accent) {
        m_picture = sampleOf(style, options, theme, rect.size());
        m_pictured = options;
        m_accent = accent;
    }
    painter->setOpacity(model()->isEnable() ? 1 : 0.4);
    painter->drawPixmap(rect.topLeft(), m_picture);
    painter->setOpacity(1);
    // The picture covers the usual marks.
    if (isChecked() || (isHovered() && model()->isEnable())) {
        const int width = px(isChecked() ? 3 : 1), inset = width / 2;
        painter->setPen(QPen(KAppSkin::instance()->colors().accent, width, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
        painter->setBrush(Qt::NoBrush);
        painter->drawRect(rect.adjusted(inset, inset, -inset - 1, -inset - 1));
    }
}

const NamedText kStyleStep { "vyn_vyncore", "Table Style", "VY_TABLESTYLE" };

class KxVYNTableStyleCommand : public KPreviewGalleryCommand {
public:
    KxVYNTableStyleCommand(QObject *host, QObject *parent)
        : KPreviewGalleryCommand(host, parent)
        , m_model(new StyleModel(this))
    {
        setPreviewedSource(m_model);
    }
    /// A page for each group, the one with the table's style in front.
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        auto *tabs = new KxTableStyleTabWidget(text(), parent);
        const std::vector<TableGraphic *> all = tables::selected();
        int first = 0; // in the whole list
        for (int group = 0; group < Groups; ++group) {
            auto *styles = new StyleModel(tabs, group);
            ++first; // the heading
            constexpr int Columns = 7; // as many as there are colours
            styles->setColumns(Columns);
            styles->follow(all.empty() ? nullptr : all.front(), !all.empty());
            // The gallery itself knows how to try and to apply.
            connect(styles, &StyleModel::indexClicked, m_model,
                [this, first](int index) { m_model->clickIndex(first + index); });
            connect(styles, &StyleModel::indexHovered, m_model,
                [this, first](int index) { m_model->hoverIndex(index < 0 ? index : first + index); });
            tabs->addTab(nameOf(group), new KScrollGalleryView(styles, KGalleryViewType(), tabs));
            if (styles->currentIndex() >= 0)
                tabs->setCurrentTab(group);
            first += styles->count();
        }
        return new KGallery(this, parent, tabs);
    }
    void update() override
    {
        if (isInPreview())
            return;
        const std::vector<TableGraphic *> all = tables::selected();
        m_model->follow(all.empty() ? nullptr : all.front(), !all.empty());
        setEnabled(!all.empty());
    }

protected:
    QString step() const override { return kStyleStep.text(); }
    void apply(int index) override
    {
        const auto *item = dynamic_cast<StyleItem *>(m_model->element(index));
        for (TableGraphic *table : item ? tables::selected() : std::vector<TableGraphic *>())
            applyStyle(table, item->style);
    }

private:
    StyleModel *m_model;
};

/// Back to a plain grid, without any look of single cells.
class KxClearTableStyleCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override { setEnabled(!tables::selected().empty()); }
    void onTriggered() override
    {
        static const NamedText name { "vyn_vynuil", "Clear Table Style", "VyCLEARTABLESTYLE" };
        tables::changeLook(name, [](TableGraphic *table) { applyStyle(table, table_styles::find(table_styles::Plain)); });
    }
};

const KCommandRegistration<KxVYNTableStyleCommand, KxMainWindow> styles(u"KxVYNTableStyleCommand");
const KCommandRegistration<KxClearTableStyleCommand, KxMainWindow> clear(u"KxClearTableStyleCommand");

}
