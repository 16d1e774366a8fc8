/*
 * Keeps the colour buttons in step with the selection and prepares their menus. Each command hands
 * its model to KxVynColorCommand, whose kind decides which last colour it shares and how update()
 * enables it: text kinds ask KxColorCommand, the others need shapes that may be changed. After
 * that fitsSelection() can only disable. Opening a menu notes where it was opened, then fetches
 * the items, and only then marks the current fill of table cells. Buttons for diagrams reuse the
 * fill, line and font commands, and so share their last colours.
 */
#include "vyn/ui/ribbon/colors/color_commands.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/tab_command.h"
#include "core/app/popup/quick_help.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/window/main_window.h"
#include "core/drawing/shape.h"
#include "core/edit/selected_formats.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/ui/formatting/extra_colors.h"
#include "vyn/ui/ribbon/colors/color_models.h"

using zbase::tv_stdptr;

namespace {

const KCommandRegistration<KxVynFontColorCommand, KxMainWindow> font(u"KxVynFontColorCommand");
const KCommandRegistration<KxVynHighlightColorCommand, KxMainWindow> highlight(u"KxVynHighlightColorCommand");
const KCommandRegistration<KxVynFontOutlineCommand, KxMainWindow> fontOutline(u"KxVynFontOutlineCommand");
const KCommandRegistration<KxVynFillColorCommand, KxMainWindow> fill(u"KxVynFillColorCommand");
const KCommandRegistration<KxVynFillColorLineExcludedCommand, KxMainWindow> fillNoLine(
    u"KxVynFillColorLineExcludedCommand");
const KCommandRegistration<KxVynLineColorCommand, KxMainWindow> line(u"KxVynLineColorCommand");
const KCommandRegistration<KxVynShadowColorCommand, KxMainWindow> shadow(u"KxVynShadowColorCommand");
const KCommandRegistration<KxVyn3DColorCommand, KxMainWindow> threeD(u"KxVyn3DColorCommand");
const KCommandRegistration<KxVynSAFillColorCommand, KxMainWindow> diagramFill(u"KxVynSAFillColorCommand");
const KCommandRegistration<KxVynSALineColorCommand, KxMainWindow> diagramLine(u"KxVynSALineColorCommand");
const KCommandRegistration<KxVynSAFontColorCommand, KxMainWindow> diagramFont(u"KxVynSAFontColorCommand");

/// Text of a whole diagram belongs to its nodes.
bool isWholeDiagram()
{
    // One diagram among the shapes is enough. With no shapes the answer is false, so text commands
    // stay usable while text alone is being edited.
    const QList<drawing::AbstractShape *> shapes = selection::shapes();
    return std::any_of(
        shapes.begin(), shapes.end(), [](const drawing::AbstractShape *shape) { return shape->hasSmartArt(); });
}

bool isDiagramPart()
{
    const QList<drawing::AbstractShape *> shapes = selection::shapes();
    // all_of is true for an empty list, hence the test before it: with nothing selected there is
    // no part of a diagram.
    return !shapes.isEmpty() && std::all_of(shapes.begin(), shapes.end(), selection::isDiagramElement);
}

}

// The kind is taken from the model first, because lastColor() looks the colour up by it.
KxVynColorCommand::KxVynColorCommand(QObject *host, QObject *parent, KxColorModel *model)
    : KxColorCommand(host, parent)
    , m_kind(model->modelType())
{
    setDataSource(model);
    updateColorIcon(lastColor().toQColor());
}

void KxVynColorCommand::update()
{
    const KCommandChangedBlockHelpObject block(this);
    const bool text =
        m_kind == KxColorModel::Font || m_kind == KxColorModel::Highlight || m_kind == KxColorModel::FontOutline;
    // Text may be open with nothing selected: its own commands know. Shapes are coloured here.
    if (text)
        KxColorCommand::update();
    else
        setEnabled(!selection::shapes().isEmpty() && selection::mayChange() && !isDisableByIdMso());
    // Asked last, and only to disable: a selection that fits doesn't enable a button that was
    // refused above.
    if (isEnabled() && !fitsSelection())
        setEnabled(false);
    // The last colour may have been chosen with another button of the same kind, so the icon is
    // drawn anew with each update.
    updateColorIcon(lastColor().toQColor());
}

/// For the operation log.
void KxVynColorCommand::noteCaller(const QWidget *parent)
{
    bool isOnBar = false;
    const KRbTabWidget *ribbon = nullptr;
    // Goes up to the top window. The bar counts wherever it is found, while of several ribbons the
    // nearest is kept.
    for (const QWidget *widget = parent; widget; widget = widget->parentWidget()) {
        isOnBar = isOnBar || qobject_cast<const KxQuickHelpBarContainer *>(widget);
        ribbon = ribbon ? ribbon : qobject_cast<const KRbTabWidget *>(widget);
    }
    // The bar wins over the ribbon if the button is inside both.
    setProperty("_Caller_", isOnBar ? QStringLiteral("quick_help") : ribbon ? QStringLiteral("menu") : QString());
    const KCommand *tab = ribbon ? ribbon->tabCommand(ribbon->subTabBar()->currentIndex()) : nullptr;
    dataSource()->setProperty("entrance", tab ? tab->commandName() : QString());
}

QWidget *KxVynColorCommand::createExtendedWidget(QWidget *parent)
{
    noteCaller(parent);
    auto *model = static_cast<KxColorModel *>(dataSource());
    // The items must be there before one of them can be marked below.
    model->fetchItems();
    model->updateDynamicPart();
    if (m_kind == KxColorModel::Fill && tables::active()) {
        // The one that is seen is marked, also where it comes from the table's style.
        const FormatTargetPtr cells = selectedFormats(selection::view());
        const drawing::Fill fill = firstOf(cells.get(), FormatReach::Owners, [](FormatItem &cell) { return cell.fill(); });
        // The second argument says that the cells have no fill, in which case the entry for "no
        // colour" is meant rather than a colour.
        model->putIndexByThemeClr(fill.color(), fill.type() == drawing::FillNone);
    }
    return KxColorCommand::createExtendedWidget(parent);
}

KxVynFontColorCommand::KxVynFontColorCommand(QObject *host, QObject *parent)
    : KxVynColorCommand(host, parent, new KxVynFontColorModel)
{
}

void KxVynFontColorCommand::putColor(KxColorModel *model, const KThemeColorItem &color, bool noColor)
{
    // Somebody's own colours of texts go along into each presentation where they are used.
    IExtraColors *const lists[] = { KxVynExtraColors::of(KxVynExtraColors::Application), KxVynExtraColors::of(KxVynExtraColors::Presentation) };
    // Compared as it is seen: a theme colour that looks the same as one of the extra colours
    // counts as that colour.
    const QColor shown = color.toQColor();
    const auto has = [&shown](IExtraColors *colors) {
        // Items of these lists count from 1, so the last one is Count() itself.
        for (int i = 1; i <= colors->Count(); ++i) {
            if (colors->Item(i) == shown)
                return true;
        }
        return false;
    };
    // Being in either list is enough, and the colour is then added to both. A colour found in
    // neither is left out, and "no colour" isn't looked up.
    if (!noColor && std::any_of(std::begin(lists), std::end(lists), has)) {
        for (IExtraColors *colors : lists)
            colors->Add(shown);
    }
    KxVynColorCommand::putColor(model, color, noColor);
}

bool KxVynFontColorCommand::fitsSelection() const
{
    return !isWholeDiagram();
}

KxVynHighlightColorCommand::KxVynHighlightColorCommand(QObject *host, QObject *parent)
    : KxVynColorCommand(host, parent, new KxVynHighlightColorModel)
{
}

bool KxVynHighlightColorCommand::fitsSelection() const
{
    return !isWholeDiagram();
}

KxVynFontOutlineCommand::KxVynFontOutlineCommand(QObject *host, QObject *parent)
    : KxVynColorCommand(host, parent, new KxVynFontOutlineColorModel)
{
}

KxVynFillColorCommand::KxVynFillColorCommand(QObject *host, QObject *parent)
    : KxVynColorCommand(host, parent, new KxVynFillColorModel)
{
}

void KxVynFillColorLineExcludedCommand::update()
{
    KxVynFillColorCommand::update();
    const drawing::AbstractShape *shape = selection::singleShape();
    // Hidden only if exactly one shape is known and it is a connector or a line. Without a single
    // shape the button stays.
    setVisible(!shape || !(shape->isConnector() || shape->geometryType() == drawing::ShapeLine));
}

KxVynLineColorCommand::KxVynLineColorCommand(QObject *host, QObject *parent)
    : KxVynColorCommand(host, parent, new KxVynLineColorModel)
{
}

KxVynShadowColorCommand::KxVynShadowColorCommand(QObject *host, QObject *parent)
    : KxVynColorCommand(host, parent, new KxVynShadowColorModel)
{
}

KxVyn3DColorCommand::KxVyn3DColorCommand(QObject *host, QObject *parent)
    : KxVynColorCommand(host, parent, new KxVyn3DColorModel)
{
}

KxVynSAFillColorCommand::KxVynSAFillColorCommand(QObject *host, QObject *parent)
    : KxVynFillColorCommand(host, parent)
{
    // The cast holds because the constructors hand over a KxColorModel as data source. It can be
    // done only here, after the base has set it.
    static_cast<KxColorModel *>(dataSource())->hideGradientFillEntrance(true);
}

bool KxVynSAFillColorCommand::fitsSelection() const
{
    return isDiagramPart();
}

KxVynSALineColorCommand::KxVynSALineColorCommand(QObject *host, QObject *parent)
    : KxVynLineColorCommand(host, parent)
{
    static_cast<KxColorModel *>(dataSource())->hideGradientFillEntrance(true);
}

bool KxVynSALineColorCommand::fitsSelection() const
{
    return isDiagramPart();
}

KxVynSAFontColorCommand::KxVynSAFontColorCommand(QObject *host, QObject *parent)
    : KxVynFontColorCommand(host, parent)
{
    // Unlike the other two, this one keeps fitsSelection() of the font button: it refuses whole
    // diagrams, but doesn't ask for a part of one.
    static_cast<KxColorModel *>(dataSource())->hideGradientFillEntrance(true);
}
