/*
 * Reads the further colour schemes that a theme's file brings along, each with the mapping it was
 * meant for, and translates such a scheme for pages that map their colours differently.
 */
#include "vyn/model/design/further_colors.h"

#include "core/markup/dml.h"
#include "vyn/model/design/theme.h"

using drawing::Color;
using drawing::SchemeColorMapping;
using drawing::ThemeColorScheme;

ThemeColorScheme FurtherColors::mappedBy(const SchemeColorMapping &own) const
{
    ThemeColorScheme colors = scheme;
    // If the scheme shows backgrounds in light 1 but the page takes them from dark 1, dark 1 gets
    // the colour of light 1. Colours are read from the untouched scheme, since a swapped pair
    // would otherwise read what was just overwritten.
    for (const drawing::SchemeColorName *name = drawing::shmClrMap; name->name; ++name) {
        const Color::SchemeColor wanted = mapping.mapColor(name->color);
        if (own.mapColor(name->color) != wanted)
            colors.setColor(own.mapColor(name->color), scheme.getColor(wanted));
    }
    return colors;
}

std::vector<FurtherColors> furtherColorsOf(const ITheme *theme)
{
    std::vector<FurtherColors> all;
    const auto *ours = dynamic_cast<const KTheme *>(theme);
    const zav::RawParts::Part *list = ours ? ours->rawParts.find(QStringLiteral("theme"), QStringLiteral("extraClrSchemeLst")) : nullptr;
    const QByteArray markup = list ? list->bytes->read() : QByteArray();
    xml::Reader reader(markup);
    if (!list || !reader.readRoot())
        return all;
    dml::ReadContext c { reader };
    for (xml::Children entry(reader); entry.next();) {
        std::unique_ptr<ThemeColorScheme> colors;
        SchemeColorMapping mapping;
        for (xml::Children part(reader); part.next();) {
            if (reader.localName() == "clrScheme")
                colors.reset(dml::readColorScheme(c));
            else if (reader.localName() == "clrMap")
                mapping = dml::readColorMapping(reader);
        }
        // An entry without colours is left out; one without a mapping keeps the default one.
        if (colors)
            all.push_back({ *colors, mapping });
    }
    return all;
}
