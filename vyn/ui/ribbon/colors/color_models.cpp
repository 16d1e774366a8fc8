/*
 * Fills the colour galleries of the ribbon and reports how they are used. kxVynColorModel puts its
 * sections together in updateDynamicPart(), from the type, flag and text its subclasses hand to
 * the constructor, and sends showings and accepted clicks through report() to the log. The two
 * other models hold fixed lists that prepareItems() creates once; a count() above zero tells it
 * that this has happened. Both take the names of their colours from colorName().
 */
#include "vyn/ui/ribbon/colors/color_models.h"

#include "core/app/application/application.h"
#include "core/runtime/services.h"
#include "vyn/ui/formatting/extra_colors.h"
#include "vyn/ui/ribbon/colors/color_names.h"

#include <algorithm>

kxVynColorModel::kxVynColorModel(int type, bool gradients, const QString &noColor)
    : KxColorModel(KxApplication::coreApplication(), nullptr)
    , m_type(type)
    , m_gradients(gradients)
    , m_noColor(noColor)
{
}

void kxVynColorModel::updateDynamicPart()
{
    _addThemeClrs();
    _addStandardClrs();
    if (m_gradients && !m_hideGradient)
        _addGradient();
    // Fonts don't use the general recent list: it is cleared, and the extra colours kept for the
    // application and for the presentation take its place.
    if (m_type != Font) {
        _addRecentClrs();
    } else {
        clearRecentColor();
        _transformExtraClrs(KxVynExtraColors::of(KxVynExtraColors::Application), 10);
        _transformExtraClrs(KxVynExtraColors::of(KxVynExtraColors::Presentation), 20);
    }
    if (!m_noColor.isEmpty())
        _addNoColor(m_noColor);
}

bool kxVynColorModel::clickIndex(int index)
{
    // The base class decides first, so that a click it refuses never reaches the log.
    const bool accepted = KxColorModel::clickIndex(index);
    if (accepted)
        report("listclick", index);
    return accepted;
}

/// By which the log knows a gallery on a tab of the ribbon; the first that fits.
static const char *nameIn(const QString &tab, int type, bool isClick)
{
    // A Shown row fits only when a gallery is displayed. A click in a Fill gallery on CT_TableTool
    // therefore passes over "tspad" and ends at "tpdraw".
    enum When { Always, Shown };
    static constexpr struct {
        int type;
        When when;
        const char *tab, *name;
    } names[] = {
        { KxColorModel::Fill, Shown, "CT_TableTool", "tspad" },
        { KxColorModel::Fill, Always, nullptr, "tpdraw" },
        { KxColorModel::Line, Always, "CT_ShapeTool", "ptrnd" },
        { KxColorModel::Line, Always, "CT_TextTool", "ternd" },
        { KxColorModel::Line, Always, "CT_PictureTool", "pirnd" },
        { KxColorModel::Font, Shown, "CT_TableTool", "tapad" },
        { KxColorModel::Font, Always, nullptr, "tptextfill" },
        { KxColorModel::Background, Always, nullptr, "floatground" },
    };
    // The order of the rows matters: one without a tab fits every tab, so it has to stand after
    // the rows of the same type that name one. Line has no such row and yields an empty name on
    // other tabs.
    const auto *const found = std::find_if(std::begin(names), std::end(names), [&](const auto &row) {
        return row.type == type && !(isClick && row.when == Shown) && (!row.tab || tab == QLatin1String(row.tab));
    });
    return found == std::end(names) ? "" : found->name;
}

void kxVynColorModel::report(const char *event, int index) const
{
    const bool isClick = index >= 0;
    // Other types are not logged at all. A fill gallery with its gradients hidden is logged when
    // clicked, but not when shown.
    if ((m_type != Fill && m_type != Line && m_type != Font && m_type != Background) || (m_type == Fill && !isClick && m_hideGradient))
        return;
    const QString caller = property("_Caller_").toString();
    const bool isMenu = caller == QLatin1String("menu"), isBar = caller == QLatin1String("quick_help");
    const char *from = isMenu ? nameIn(property("entrance").toString(), m_type, isClick) : isBar && m_type == Line ? "qhrnd" : "";
    // Nobody signs in here.
    ZDcInfoC::Fields fields { { "from", from }, { "belong_page", isMenu ? "menubar_colors_page" : isBar ? "quickhelptool_shapepadding_colors_page" : "other" },
        { "user_id", QString() }, { "user_status_id", QString() }, { "component", "vyn" } };
    if (isClick)
        fields.insert("location_id", QString::number(index));
    ZDcInfoC::instance()->postGeneralEvent(QLatin1String("tessal_matchcolor_default_") + QLatin1String(event), fields);
}

KPaletteColorModel::KPaletteColorModel(int type, int columns, std::vector<QRgb> colors)
    : KxColorModel(KxApplication::coreApplication(), nullptr)
    , m_type(type)
    , m_colors(std::move(colors))
{
    setColumns(columns);
}

bool KPaletteColorModel::prepareItems()
{
    // Starting at the end when there are items already makes a second call add nothing.
    for (size_t i = count() ? m_colors.size() : 0; i < m_colors.size(); ++i) {
        auto *item = new KxColorItem(this);
        const QColor color(0xFF000000 | m_colors[i]);
        item->setColor(color);
        // With 6 columns, items 0 and 6 start a row.
        item->setToNewLine(i % size_t(columns()) == 0);
        // The colour is opaque by now, which colorName() needs to find a name.
        item->setDetail(colorName(color.rgba()));
        addElement(item);
    }
    return true;
}

KxVynHighlightColorModel::KxVynHighlightColorModel()
    : KxColorModel(KxApplication::coreApplication(), nullptr)
{
    setColumns(5);
}

bool KxVynHighlightColorModel::prepareItems()
{
    if (count())
        return true;
    addElement(new KxNoColorItem(tr("No Color"), this));
    constexpr QRgb markers[] = { 0xFFFF00, 0x00FF00, 0x00FFFF, 0xFF00FF, 0x0000FF, 0xFF0000, 0x000080, 0x008080, 0x008000, 0x800080, 0x800000,
        0x808000, 0x808080, 0xC0C0C0, 0x000000 };
    for (size_t i = 0; i < std::size(markers); ++i) {
        auto *item = new KxColorItem(this);
        const QColor color(0xFF000000 | markers[i]);
        item->setColor(color);
        // Items 0, 5 and 10 start a row, so the 15 markers stand in three rows below the entry for
        // no colour.
        item->setToNewLine(i % 5 == 0);
        item->setDetail(colorName(color.rgba()));
        item->setHSpace(4);
        item->setVSpace(4);
        addElement(item);
    }
    return true;
}

int KxVynHighlightColorModel::putIndexByThemeClr(const KThemeColorItem &color, bool noColor)
{
    KThemeColorItem opaque = color;
    // Works on a copy, so the caller's colour keeps its transparency while the base class compares
    // an opaque one with the opaque markers.
    opaque.setTransparency(0);
    return KxColorModel::putIndexByThemeClr(opaque, noColor);
}
