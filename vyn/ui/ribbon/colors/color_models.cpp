#include "vyn/ui/ribbon/colors/color_models.h"

#include "core/app/application/application.h"
#include "core/runtime/services.h"
#include "vyn/ui/formatting/extra_colors.h"
#include "vyn/ui/ribbon/colors/color_names.h"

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
    const bool accepted = KxColorModel::clickIndex(index);
    if (accepted)
        report("listclick", index);
    return accepted;
}

void kxVynColorModel::report(const char *event, int index) const
{
    const char *from = m_type == Fill ? "tpdraw" : m_type == Line ? "ptrnd" : m_type == Font ? "tptextfill" : m_type == Background ? "floatground" : nullptr;
    if (!from)
        return;
    ZDcInfoC::Fields fields { { "from", from } };
    if (index >= 0)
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
    for (size_t i = count() ? m_colors.size() : 0; i < m_colors.size(); ++i) {
        auto *item = new KxColorItem(this);
        const QColor color(0xFF000000 | m_colors[i]);
        item->setColor(color);
        item->setToNewLine(i % size_t(columns()) == 0);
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
    opaque.setTransparency(0);
    return KxColorModel::putIndexByThemeClr(opaque, noColor);
}
