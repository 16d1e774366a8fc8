/*
 * Fills galleries with colours and turns a chosen one into a change of the selected text or
 * shapes. KxColorModel lays out its list in sections that can be rebuilt one by one without losing
 * their places. KxColorCommand reads the clicked item, remembers its colour for the next direct
 * trigger, and passes it on by the type of the model to the function for fills, lines, text,
 * shadows or bodies. Those functions run a small change over the selected items through
 * KxFormatGetter. Their result E_NOTIMPL means that there was no target, and then the core command
 * is run instead, with Get() supplying the colour.
 */
#include "core/app/gallery/colors.h"

#include "core/app/application/application.h"
#include "core/app/command/format_helper.h"
#include "core/app/gallery/gallery_view.h"
#include "core/app/gallery/gradient_stops.h"
#include "core/app/ribbon/tool_button.h"
#include "core/app/style/draw_help.h"
#include "core/drawing/api_factory.h"
#include "core/drawing/body_3d.h"
#include "core/drawing/command_color.h"
#include "core/drawing/gradients.h"
#include "core/drawing/shape.h"

#include <QPainter>

namespace {

class ActiveTheme : public drawing::Color::InterpretingDelegation {
public:
    // Reads the theme at each call, so colours that refer to it follow a change of theme without
    // being rebuilt.
    drawing::Color interpretScheme(drawing::Color::SchemeColor color) const override
    {
        using C = drawing::Color;
        // Background and text are roles that stand for light and dark entries of the theme. Other
        // numbers index the list directly, and one beyond its end gives an invalid colour.
        static const QHash<int, int> mapped { { C::Background1, C::Light1 }, { C::Text1, C::Dark1 }, { C::Background2, C::Light2 }, { C::Text2, C::Dark2 } };
        const QVector<QColor> colors = KxColorModel::themeColors();
        return C::fromQColor(colors.value(mapped.value(color, color)));
    }
};

struct StandardColor {
    unsigned rgb;
    const char *name;
};
constexpr StandardColor StandardColors[] = {
    { 0xC00000, QT_TRANSLATE_NOOP("KxColorModel", "Dark Red") }, { 0xFF0000, QT_TRANSLATE_NOOP("KxColorModel", "Red") },
    { 0xFFC000, QT_TRANSLATE_NOOP("KxColorModel", "Orange") }, { 0xFFFF00, QT_TRANSLATE_NOOP("KxColorModel", "Yellow") },
    { 0x92D050, QT_TRANSLATE_NOOP("KxColorModel", "Light Green") }, { 0x00B050, QT_TRANSLATE_NOOP("KxColorModel", "Green") },
    { 0x00B0F0, QT_TRANSLATE_NOOP("KxColorModel", "Light Blue") }, { 0x0070C0, QT_TRANSLATE_NOOP("KxColorModel", "Blue") },
    { 0x002060, QT_TRANSLATE_NOOP("KxColorModel", "Dark Blue") }, { 0x7030A0, QT_TRANSLATE_NOOP("KxColorModel", "Purple") },
};

/// Lighter and darker forms of a theme colour: share of its luminance kept, share added.
struct Shade {
    double keep, add;
};
// Gives five shades in each case, because forEachThemeColor() asks for rows 0 to 4. White can only
// get darker and black only lighter; colours between get three lighter and two darker forms. A
// luminance of 0.5 with { 0.2, 0.8 } becomes 0.1 + 0.8 = 0.9, and with { 0.75, 0 } it becomes
// 0.375. The order of the tests matters: 0.99 must be asked before 0.8, and 0.01 before 0.2.
QVector<Shade> shadesOf(const QColor &base)
{
    const double light = base.lightnessF();
    if (light >= 0.99)
        return { { 0.95, 0 }, { 0.85, 0 }, { 0.75, 0 }, { 0.65, 0 }, { 0.5, 0 } };
    if (light > 0.8)
        return { { 0.9, 0 }, { 0.75, 0 }, { 0.5, 0 }, { 0.25, 0 }, { 0.1, 0 } };
    if (light <= 0.01)
        return { { 0.5, 0.5 }, { 0.65, 0.35 }, { 0.75, 0.25 }, { 0.85, 0.15 }, { 0.95, 0.05 } };
    if (light < 0.2)
        return { { 0.1, 0.9 }, { 0.25, 0.75 }, { 0.5, 0.5 }, { 0.75, 0.25 }, { 0.9, 0.1 } };
    return { { 0.2, 0.8 }, { 0.4, 0.6 }, { 0.6, 0.4 }, { 0.75, 0 }, { 0.5, 0 } };
}

void drawSwatch(QPainter *painter, const QRect &rect, const QColor &color, bool hovered, bool checked)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    painter->fillRect(rect, color);
    const bool marked = hovered || checked;
    KDrawHelper::drawBorder(painter, rect, marked ? c.accent : c.line);
    if (!marked)
        return;
    // A second, light line keeps the mark visible on any colour.
    KDrawHelper::drawBorder(painter, rect.adjusted(1, 1, -1, -1), checked ? c.accent : c.surface);
    // Checked shows two accent lines with a light one inside, hovered a single accent line with a
    // light one, so the two can be told apart.
    if (checked)
        KDrawHelper::drawBorder(painter, rect.adjusted(2, 2, -2, -2), c.surface);
}

}

KThemeColorItem::KThemeColorItem(int schemeIndex, double transparency)
    : drawing::Color(SchemeColor(schemeIndex))
{
    setTransparency(transparency);
}

QColor KThemeColorItem::toQColor() const
{
    return toRgb(ActiveTheme());
}

QSize KxColorItem::sizeHint(ViewType) const
{
    return QSize(px(18), px(18));
}

void KxColorItem::drawItem(QPainter *painter, const QRect &rect, ViewType)
{
    drawSwatch(painter, rect, m_color.toQColor(), isHovered(), isChecked());
}

KxNoColorItem::KxNoColorItem(const QString &text, KGalleryAbstractModel *model)
    : KGalleryModelButtonItem(text, model)
{
}

KxAutoColorItem::KxAutoColorItem(KGalleryAbstractModel *model)
    : KGalleryModelButtonItem(KxColorModel::tr("Automatic"), model)
    , m_color(QColor(Qt::black), true)
{
}

void KxAutoColorItem::drawContent(QPainter *painter, const QRect &rect, ViewType)
{
    const QRect box(rect.left() + px(6), rect.center().y() - px(7), px(14), px(14));
    // An empty colour draws no box, but the text keeps its distance from the left.
    if (!m_color.isEmpty())
        drawSwatch(painter, box, m_color.toQColor(), false, false);
    KDrawHelpFunc::drawColorText(painter, rect.adjusted(px(28), 0, 0, 0), Qt::AlignVCenter | Qt::AlignLeft, text(), KAppSkin::instance()->colors().text);
}

drawing::Fill KxGradientFillItem::toFill() const
{
    drawing::Fill fill(drawing::FillGradient);
    fill.setStops(m_stops);
    // Runs from top to bottom, like the preview that drawItem() paints.
    fill.setLinearAngle(drawing::PositiveFixedAngle::fromDegree(90));
    return fill;
}

QSize KxGradientFillItem::sizeHint(ViewType) const
{
    return QSize(px(32), px(20));
}

void KxGradientFillItem::drawItem(QPainter *painter, const QRect &rect, ViewType)
{
    QLinearGradient gradient(rect.topLeft(), rect.bottomLeft());
    // Stops may refer to the theme, so they are resolved at each painting.
    for (const drawing::GradientStop &stop : m_stops)
        gradient.setColorAt(stop.pos, KThemeColorItem(stop.color).toQColor());
    painter->fillRect(rect, gradient);
    KDrawHelper::drawBorder(painter, rect, isHovered() || isChecked() ? KAppSkin::instance()->colors().accent : KAppSkin::instance()->colors().line);
}

KxSeparatorItem::KxSeparatorItem(KGalleryAbstractModel *model)
    : KGalleryModelAbstractItem(model)
{
    setToNewLine(true);
}

QSize KxSeparatorItem::sizeHint(ViewType) const
{
    return QSize(-1, px(7));
}

void KxSeparatorItem::drawItem(QPainter *painter, const QRect &rect, ViewType)
{
    painter->fillRect(QRect(rect.left(), rect.center().y(), rect.width(), 1), KAppSkin::instance()->colors().line);
}

KxColorModel::KxColorModel(IKApplication *application, QObject *parent)
    : KGalleryAbstractModel(application, parent)
{
    // Also the number of recent colours shown, since _addRecentClrs() passes columns() as the
    // limit.
    setColumns(10);
}

// Builds the list once. Later refreshes call updateDynamicPart() directly.
bool KxColorModel::prepareItems()
{
    if (m_prepared)
        return true;
    updateDynamicPart();
    m_prepared = true;
    return true;
}

// The first run fixes the order of the sections, because emptySection() notes each one when it is
// first asked for. Later runs refill them in place. The recent section is noted even when it has
// no colours, so it can appear later above the entry for no colour.
void KxColorModel::updateDynamicPart()
{
    _addThemeClrs();
    _addStandardClrs();
    if (!m_hideGradient && (modelType() == Fill || modelType() == Line))
        _addGradient();
    _addRecentClrs();
    _addNoColor(modelType() == Line ? tr("No Outline") : modelType() == Fill ? tr("No Fill") : tr("No Color"));
}

// Removes the items of a section and returns the index where new ones belong. That is where its
// first item stood, or, if it had none, the place behind the sections noted before it.
int KxColorModel::emptySection(Section section)
{
    int at = -1;
    // The list is emptied before the loop, so the section holds nothing while its items go. Items
    // that were deleted or are no longer in the model are skipped.
    for (const QPointer<KGalleryModelAbstractItem> &item : std::exchange(m_sections[section], {})) {
        const int index = item ? indexOf(item) : -1;
        if (index < 0)
            continue;
        // Items are listed in the order of the model, so the first index is the lowest and stays
        // right while those behind it go. A section at 5, 6 and 7 loses the item at 5 three times,
        // and 5 is returned.
        if (at < 0)
            at = index;
        removeElement(index);
    }
    if (!m_order.contains(section))
        m_order.append(section);
    if (at >= 0)
        return at;
    // Behind the sections that were asked for earlier.
    at = 0;
    // With earlier sections ending at index 10 and 21, the new one starts at 22. If those before
    // it are all empty, it starts at 0.
    for (const Section before : m_order) {
        if (before == section)
            break;
        for (const QPointer<KGalleryModelAbstractItem> &item : m_sections[before])
            at = qMax(at, indexOf(item) + 1);
    }
    return at;
}

// Callers insert with rising indexes, which keeps the section's list in the order of the model, as
// emptySection() needs.
void KxColorModel::put(Section section, int at, KGalleryModelAbstractItem *item)
{
    insertElement(at, item);
    m_sections[section].append(item);
}

KxColorItem *KxColorModel::swatch(const KThemeColorItem &color, const QString &name, bool newLine)
{
    auto *item = new KxColorItem(this);
    item->setColor(color);
    item->setDetail(name);
    item->setToNewLine(newLine);
    item->setHSpace(px(3));
    item->setVSpace(px(3));
    return item;
}

void KxColorModel::_addNoColor(const QString &text)
{
    const int at = emptySection(NoColorSection);
    auto *item = new KxNoColorItem(text, this);
    put(NoColorSection, at, item);
}

QVector<QColor> KxColorModel::themeColors()
{
    if (KxApplication *application = KxApplication::instance()) {
        const QVector<QColor> active = application->getActiveColorMapping();
        // A shorter list is replaced as a whole, so callers can rely on twelve entries;
        // setColorType() takes at(4) unchecked.
        if (active.size() >= 12)
            return active;
    }
    static const QVector<QColor> blank { "#000000", "#ffffff", "#44546a", "#e7e6e6", "#4472c4", "#ed7d31", "#a5a5a5", "#ffc000", "#5b9bd5",
        "#70ad47", "#0563c1", "#954f72" };
    return blank;
}

// Makes 60 visits: ten plain colours, then five rows of ten shades. The order is row by row, and
// _addThemeClrs() counts on that for its line breaks and gaps.
void KxColorModel::forEachThemeColor(const std::function<void(const KThemeColorItem &, const QString &)> &visit)
{
    using C = drawing::Color;
    static const struct {
        C::SchemeColor color;
        const char *name;
    } columns[] = {
        { C::Background1, QT_TR_NOOP("Background 1") }, { C::Text1, QT_TR_NOOP("Text 1") }, { C::Background2, QT_TR_NOOP("Background 2") },
        { C::Text2, QT_TR_NOOP("Text 2") }, { C::Accent1, QT_TR_NOOP("Accent 1") }, { C::Accent2, QT_TR_NOOP("Accent 2") },
        { C::Accent3, QT_TR_NOOP("Accent 3") }, { C::Accent4, QT_TR_NOOP("Accent 4") }, { C::Accent5, QT_TR_NOOP("Accent 5") },
        { C::Accent6, QT_TR_NOOP("Accent 6") },
    };
    for (const auto &column : columns)
        visit(KThemeColorItem(int(column.color), 0.0), tr(column.name));
    for (int row = 0; row < 5; ++row) {
        for (const auto &column : columns) {
            KThemeColorItem color(int(column.color), 0.0);
            // The row is picked by how the colour looks in the present theme, while the shade
            // itself is stored as transforms of the theme colour and so follows a later theme.
            const Shade shade = shadesOf(color.toQColor()).at(row);
            color.addTransform(C::LumMod, shade.keep);
            if (shade.add > 0)
                color.addTransform(C::LumOff, shade.add);
            // An added share of 0.8 is named "Lighter 80%", a kept share of 0.75 without addition
            // "Darker 25%". Rounding removes the small error of a difference such as 1 - 0.65.
            const int percent = qRound(100 * (shade.add > 0 ? shade.add : 1 - shade.keep));
            visit(color, (shade.add > 0 ? tr("%1, Lighter %2%") : tr("%1, Darker %2%")).arg(tr(column.name)).arg(percent));
        }
    }
}

void KxColorModel::forEachStandardColor(const std::function<void(const KThemeColorItem &, const QString &)> &visit)
{
    for (const StandardColor &color : StandardColors)
        visit(QColor(QRgb(0xff000000 | color.rgb)), tr(color.name));
}

void KxColorModel::_addThemeClrs()
{
    int at = emptySection(ThemeSection), n = 0;
    put(ThemeSection, at++, new KGalleryModelTitleItem(tr("Theme Colors"), this));
    forEachThemeColor([&](const KThemeColorItem &color, const QString &name) {
        // Items 0 to 9 are the plain colours with a wider gap, 10 to 49 have no gap so that the
        // bars join, and 50 to 59 close them. The heading isn't counted in n.
        KxColorItem *item = swatch(color, name, n % 10 == 0);
        // The shades of a colour form one bar below it.
        item->setVSpace(n < 10 ? px(7) : n >= 50 ? px(3) : 0);
        put(ThemeSection, at++, item);
        ++n;
    });
}

void KxColorModel::_addStandardClrs()
{
    int at = emptySection(StandardSection);
    put(StandardSection, at++, new KGalleryModelTitleItem(tr("Standard Colors"), this));
    bool first = true;
    forEachStandardColor([&](const KThemeColorItem &color, const QString &name) {
        // Just the first swatch breaks the line; exchange() clears the flag as it is read.
        put(StandardSection, at++, swatch(color, name, std::exchange(first, false)));
    });
}

void KxColorModel::_addGradient()
{
    int at = emptySection(GradientSection);
    put(GradientSection, at++, new KGalleryModelTitleItem(tr("Gradients"), this));
    QVector<QPair<KThemeColorItem, KThemeColorItem>> presets;
    for (int accent = 0; accent < 6; ++accent) {
        // Relies on the six accents having consecutive numbers.
        const KThemeColorItem color(drawing::Color::Accent1 + accent, 0.0);
        KThemeColorItem light = color;
        // The light end is derived from the same theme colour, so both ends change together with
        // the theme.
        KGradientStopProxy::putBrightness(light, 0.4);
        presets.append({ light, color });
    }
    // Pages are often grey.
    if (modelType() == Background)
        presets += { { QColor("#ffffff"), QColor("#7e7e7e") }, { QColor("#808080"), QColor("#000000") } };
    for (int i = 0; i < presets.size(); ++i) {
        KxGradientFillItem *item = getStardardGradient(presets[i].first, presets[i].second);
        item->setToNewLine(i == 0);
        item->setHSpace(px(4));
        item->setVSpace(px(4));
        put(GradientSection, at++, item);
    }
}

void KxColorModel::_addRecentClrs()
{
    // Must come first, or the old swatches would count as duplicates and keep their colours from
    // being added again.
    clearRecentColor();
    _transformExtraClrs(KxFormatGetter::active().getPresentationExtraColors(), columns());
}

void KxColorModel::_transformExtraClrs(IExtraColors *colors, int limit)
{
    const auto &section = m_sections[RecentSection]; // a heading and the colours
    // The list counts from 1. The heading takes one entry of the section, so with a limit of 10
    // the loop stops at 11 entries, which are ten colours.
    for (int i = 1; colors && i <= colors->Count() && section.size() <= limit; ++i) {
        const QColor color = colors->Item(i);
        if (_isInRecentColor(color))
            continue;
        // The heading waits for the first colour, so a section without colours shows none.
        if (section.isEmpty())
            put(RecentSection, emptySection(RecentSection), new KGalleryModelTitleItem(tr("Recent Colors"), this));
        // The size is read before the swatch is added. Less the heading it is the number of
        // colours so far, so the first one, and with ten columns the 11th, would begin a row.
        put(RecentSection, indexOf(section.last()) + 1, swatch(color, color.name(), (section.size() - 1) % columns() == 0));
    }
}

void KxColorModel::clearRecentColor()
{
    emptySection(RecentSection);
}

bool KxColorModel::_isInRecentColor(const QColor &color) const
{
    // The heading is in the list too; the cast passes over it. Colours are compared as shown.
    for (const QPointer<KGalleryModelAbstractItem> &item : m_sections[RecentSection]) {
        const auto *swatch = qobject_cast<KxColorItem *>(item.data());
        if (swatch && swatch->getColor().toQColor() == color)
            return true;
    }
    return false;
}

KxGradientFillItem *KxColorModel::getStardardGradient(const KThemeColorItem &first, const KThemeColorItem &second) const
{
    // The item needs a model that isn't const. It isn't inserted here; the caller does that.
    auto *item = new KxGradientFillItem(const_cast<KxColorModel *>(this));
    item->setStops({ { first, 0 }, { second, 1 } });
    return item;
}

// Moves the tick to the item for a colour and returns its index. Without a match, or for an empty
// colour, the result is -1 and the tick goes away.
int KxColorModel::putIndexByThemeClr(const KThemeColorItem &color, bool noColor)
{
    // The items are made on demand, so without this there might be nothing to search.
    fetchItems();
    int found = -1;
    const QColor shown = color.toQColor();
    for (int i = 0; i < count() && found < 0; ++i) {
        if (noColor && qobject_cast<KxNoColorItem *>(element(i)))
            found = i;
        const auto *item = qobject_cast<KxColorItem *>(element(i));
        // Equal looks are enough, and the first match wins: a theme swatch comes before a standard
        // one of the same colour.
        if (!noColor && item && !color.isEmpty() && (item->getColor() == color || item->getColor().toQColor() == shown))
            found = i;
    }
    setCurrentIndex(found);
    return found;
}

namespace {
/// The model of a command that has none of its own class.
class PlainColorModel : public KxColorModel {
public:
    // The base constructor can't see m_type yet, which works because it builds no items; they come
    // later through prepareItems().
    PlainColorModel(int type, QObject *parent)
        : KxColorModel(KxApplication::coreApplication(), parent)
        , m_type(type)
    {
    }
    int modelType() const override { return m_type; }

private:
    int m_type;
};
}

KxColorCommand::KxColorCommand(QObject *host, QObject *parent)
    : KxGalleryCommand(host, parent)
{
}

// Takes effect just once: when there is a data source already, the type and the model stay as they
// are.
void KxColorCommand::setColorType(int type)
{
    if (dataSource())
        return;
    m_type = type;
    setDataSource(new PlainColorModel(type, this));
    // A colour that was put on the bar earlier is kept, and with it the last colour.
    if (!m_bar.isValid()) {
        const QColor first = type == KxColorModel::Highlight ? Qt::yellow : type == KxColorModel::Font ? Qt::red : KxColorModel::themeColors().at(4);
        m_last = first;
        updateColorIcon(first);
    }
}

QWidget *KxColorCommand::createPocketWidget(QWidget *parent)
{
    auto *button = new KMenuButton(parent);
    button->setDefaultCommand(this);
    const auto sync = [this, button] { button->setBarColor(m_bar); };
    connect(this, &KCommand::changed, button, sync);
    // The connection covers later changes only, so the present colour is set by hand. With the
    // button as context, the connection ends when the button is deleted.
    sync();
    return button;
}

QWidget *KxColorCommand::createExtendedWidget(QWidget *parent)
{
    if (auto *model = qobject_cast<KxColorModel *>(dataSource())) {
        model->setProperty("_Caller_", property("_Caller_"));
        // The items must exist before the sections are refreshed. The refresh brings in the recent
        // colours and the shades of the present theme each time the list is made.
        model->fetchItems();
        if (m_type >= 0)
            model->updateDynamicPart();
    }
    return KxGalleryCommand::createExtendedWidget(parent);
}

// Answers with the last colour as a command number; an empty one is passed on as no colour.
HRESULT KxColorCommand::Get(const GUID *, ULONG code, void *, void *out)
{
    return answerNumber(code, toCommandColor(lastColor(), lastColor().isEmpty()), out);
}

// Applies the last colour again without opening the list. An empty last colour means no colour.
void KxColorCommand::onTriggered()
{
    if (auto *model = qobject_cast<KxColorModel *>(dataSource()))
        putColor(model, lastColor(), lastColor().isEmpty());
    else
        click();
}

void KxColorCommand::updateColorIcon(const QColor &color)
{
    // Without this, setting the same colour again would notify for nothing.
    if (color == m_bar)
        return;
    m_bar = color;
    notifyChanged();
}

void KxColorCommand::applyGradient(int index)
{
    // The data source isn't tested here: onIndexClicked() has done that before it calls.
    const auto *gradient = qobject_cast<KxGradientFillItem *>(dataSource()->element(index));
    if (!gradient)
        return;
    const drawing::Fill fill = gradient->toFill();
    const auto *model = qobject_cast<KxColorModel *>(dataSource());
    const int type = model ? model->modelType() : 0;
    // Two independent questions: whether the outline or the fill changes, and whether that of the
    // text or of the shape.
    const bool line = type == KxColorModel::Line || type == KxColorModel::FontOutline, text = type == KxColorModel::Font || type == KxColorModel::FontOutline;
    const auto change = [&](FormatItem &item) {
        if (!line)
            return item.setFill(fill);
        // Just the fill of the outline is replaced, so its other properties are kept.
        drawing::Outline outline = item.ownLine();
        outline.setFill(fill);
        return item.setLine(outline);
    };
    KxFormatGetter::active().change(text ? FormatOptionText : FormatOptionShape, tr("Fill Effects"),
        line ? FormatReach::Members : FormatReach::AsSelected, change);
}

// A swatch sets the colour. The entry for no colour returns true as well, but leaves the colour
// untouched and sets noColor. Headings, gradients and an absent data source return false.
bool KxColorCommand::getColorItem(KThemeColorItem &color, bool &noColor, int index) const
{
    KGalleryModelAbstractItem *item = dataSource() ? dataSource()->element(index) : nullptr;
    noColor = qobject_cast<KxNoColorItem *>(item);
    if (const auto *swatch = qobject_cast<KxColorItem *>(item))
        color = swatch->getColor();
    else
        return noColor;
    return true;
}

void KxColorCommand::onIndexClicked(int index)
{
    auto *model = qobject_cast<KxColorModel *>(dataSource());
    if (!model)
        return;
    // Handled before the last colour is stored, so a gradient doesn't change what the next direct
    // trigger applies.
    if (qobject_cast<KxGradientFillItem *>(model->element(index))) {
        applyGradient(index);
        return;
    }
    KThemeColorItem color;
    bool noColor = false;
    if (!getColorItem(color, noColor, index))
        return;
    // Must come before putColor(), because the core command that may run there gets its colour
    // from lastColor() through Get(). For no colour the item is still empty, and that is how
    // onTriggered() and Get() recognise it later.
    setLastColor(color);
    updateColorIcon(color.toQColor());
    putColor(model, color, noColor);
}

ZVALUE toCommandColor(const KThemeColorItem &color, bool noColor)
{
    if (noColor)
        return 0;
    // Zero from commandNumber() falls through to the plain RGB value.
    if (const uint32_t number = drawing::commandNumber(color))
        return number;
    return ZVALUE(drawing::commandValue(color.toQColor().rgb()));
}

namespace {
/// E_NOTIMPL when nothing is selected.
HRESULT changeSelected(bool text, const QString &step, FormatReach reach, const std::function<bool(FormatItem &)> &change)
{
    const FormatOptionType option = text ? FormatOptionText : FormatOptionShape;
    KxFormatGetter &getter = KxFormatGetter::active();
    // Keeps two failures apart: E_NOTIMPL says that there is no target, E_FAIL that the change
    // didn't succeed. putColor() turns to the core command for the first and not for the second.
    return !getter.target(option) ? E_NOTIMPL : getter.change(option, step, reach, change) ? S_OK : E_FAIL;
}

drawing::Fill fillOf(const drawing::Fill &now, const KThemeColorItem &color, bool noColor)
{
    // The present fill matters just for hiding; a colour replaces it completely.
    return noColor ? drawing::hiddenFill(now) : drawing::Fill(color);
}

/// Swatches say nothing of how clear a colour is.
enum class Clearness { OfColor, OfShape };

/// A zone on a map stays half clear.
KThemeColorItem asClearAs(const drawing::Fill &own, KThemeColorItem color)
{
    // On a shape with opacity 0.5 an opaque swatch becomes 0.5, while a colour of opacity 0.7
    // stays as it is. Opacity 0 isn't taken over, or the new colour would be invisible. Fills that
    // aren't solid count as opaque.
    const double opacity = own.type() == drawing::FillSolid ? own.color().opacity() : 1;
    if (color.opacity() >= 1 && opacity > 0 && opacity < 1)
        color.setOpacity(opacity);
    return color;
}

/// An empty list says "no effects", a null one would bring back those of the style.
void removeShadows(drawing::EffectList &effects)
{
    if (effects.isNull())
        effects = drawing::EffectList::defaultEffect();
    effects.removeOuterShadow();
    effects.removeInnerShadow();
    effects.removePresetShadow();
}

HRESULT putFill(const KThemeColorItem &color, bool noColor, Clearness clearness)
{
    const FormatReach reach = clearness == Clearness::OfShape && !noColor ? FormatReach::Owners : FormatReach::AsSelected;
    return changeSelected(false, KxColorModel::tr("Fill Color"), reach, [&](FormatItem &item) {
        // An item without a shape has no opacity to take over and gets the colour as given.
        const bool stays = clearness == Clearness::OfShape && item.shape();
        return item.setFill(fillOf(item.fill(), stays ? asClearAs(item.shape()->fill(), color) : color, noColor));
    });
}

HRESULT putLine(bool text, const QString &step, const KThemeColorItem &color, bool noColor, Clearness clearness = Clearness::OfColor)
{
    return changeSelected(text, step, FormatReach::Members, [&](FormatItem &item) {
        // The outline that is written back is ownLine() with a new fill; line() is read just for
        // the fill to be hidden.
        drawing::Outline line = item.ownLine();
        const bool stays = clearness == Clearness::OfShape && item.shape();
        line.setFill(fillOf(item.line().fill(), stays ? asClearAs(line.fill(), color) : color, noColor));
        return item.setLine(line);
    });
}
}

HRESULT PutFontColor(const KThemeColorItem &color, bool noColor)
{
    // The colour of text is its fill, so the same change function as for shapes does the work.
    return changeSelected(true, KxColorModel::tr("Font Color"), FormatReach::Members,
        [&](FormatItem &item) { return item.setFill(fillOf(item.fill(), color, noColor)); });
}

HRESULT PutHighlightColor(const KThemeColorItem &color, bool noColor)
{
    // The highlight is a separate colour of the text, and an empty one removes it.
    return changeSelected(true, KxColorModel::tr("Highlight Color"), FormatReach::Members,
        [&](FormatItem &item) { return item.setTextColor(drawing::ColorOfHighlight, noColor ? drawing::Color() : drawing::Color(color)); });
}

HRESULT PutFillColor(const KThemeColorItem &color, bool noColor)
{
    // Takes the opacity from the colour itself, so an opaque colour makes a half clear shape
    // opaque. The gallery goes through putFill() with the shape's opacity instead.
    return putFill(color, noColor, Clearness::OfColor);
}

HRESULT PutLineColor(const KThemeColorItem &color, bool noColor)
{
    return putLine(false, KxColorModel::tr("Line Color"), color, noColor);
}

HRESULT PutFontOutlineColor(const KThemeColorItem &color, bool noColor)
{
    return putLine(true, KxColorModel::tr("Font Color"), color, noColor);
}

HRESULT PutShadowColor(const KThemeColorItem &color, bool noColor)
{
    // An inner shadow is recoloured if there is one, otherwise the colour goes to the outer
    // shadow. For no colour, showBody() isn't called, so removing a shadow leaves a body alone. If
    // hiding the body fails, the effects aren't written.
    return changeSelected(false, KxColorModel::tr("Shadow Color"), FormatReach::AsSelected, [&](FormatItem &item) {
        drawing::EffectList effects = item.effects();
        if (noColor)
            removeShadows(effects);
        else if (effects.hasInnerShadow())
            effects.mutableInnerShadow().color = color;
        else
            effects.mutableOuterShadow().color = color;
        // A body throws no shadow.
        return (noColor || drawing::showBody(item, false)) && item.setEffects(effects);
    });
}

HRESULT PutThreeDColor(const KThemeColorItem &color, bool noColor)
{
    // Tells whether at least one item had something to give depth to. If none had, S_OK becomes
    // S_FALSE, which putColor() still takes as handled.
    bool deep = false;
    const HRESULT result = changeSelected(false, KxColorModel::tr("3-D Color"), FormatReach::Members, [&](FormatItem &item) {
        // Reported as success, so an item with neither fill nor line doesn't make the whole change
        // fail.
        if (item.fill().type() == drawing::FillNone && item.line().fill().type() == drawing::FillNone)
            return true; // nothing that could be deep
        deep = true;
        drawing::EffectList effects = item.effects();
        // A body and a shadow exclude each other here, as in PutShadowColor().
        removeShadows(effects);
        if (!drawing::showBody(item, true) || !item.setEffects(effects))
            return false;
        // Read after showBody(), so that an older copy doesn't overwrite what that call changed.
        // No colour clears the colour of the sides but keeps the body.
        drawing::Shape3D shape = item.shape3D();
        shape.setExtrusionColor(noColor ? KThemeColorItem() : color);
        return item.setShape3D(shape);
    });
    return result == S_OK && !deep ? S_FALSE : result;
}

void KxColorCommand::putColor(KxColorModel *model, const KThemeColorItem &color, bool noColor)
{
    if (!model)
        return;
    // The starting value sends model types without a case below to the core command too.
    HRESULT result = E_NOTIMPL;
    switch (model->modelType()) {
    case KxColorModel::Font:
        result = PutFontColor(color, noColor);
        break;
    case KxColorModel::Highlight:
        result = PutHighlightColor(color, noColor);
        break;
    case KxColorModel::Fill:
        // Colours from the gallery keep the shape's opacity, for the fill here and for the line
        // below.
        result = putFill(color, noColor, Clearness::OfShape);
        break;
    case KxColorModel::Line:
        result = putLine(false, KxColorModel::tr("Line Color"), color, noColor, Clearness::OfShape);
        break;
    case KxColorModel::FontOutline:
        result = PutFontOutlineColor(color, noColor);
        break;
    case KxColorModel::Shadow:
        result = PutShadowColor(color, noColor);
        break;
    case KxColorModel::ThreeD:
        result = PutThreeDColor(color, noColor);
        break;
    default:
        break;
    }
    // Where no shapes are selected, the core command takes the colour from this one.
    if (result == E_NOTIMPL)
        run(OLECMDEXECOPT_DODEFAULT, this);
}
