/*
 * Reads a JSON theme into a table of classes, each a hash of keys and values, and answers lookups
 * of colours from it. load() picks the light or dark theme, merges the ones it inherits from, then
 * copies the "Control" colours into the one record that palette() and the painting code read. In
 * System mode on a desktop with strong contrast, raiseContrast() then rewrites both. The desktop's
 * own colours are kept from the first request on, so that has to come before the application gets
 * a palette made here.
 */
#include "core/app/style/skin.h"

#include "core/app/style/icon_loader.h"
#include "core/runtime/desktop_colors.h"
#include "core/runtime/resource_file.h"

#include <QApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLoggingCategory>

#include <cmath>

namespace {

// isDark and wantsContrast steer load(); the four colours are read by raiseContrast() alone.
struct Desktop {
    bool isDark, wantsContrast;
    QColor ground, text, accent, accentText;
};

// Relative luminance, from 0 for black to 1 for white. The sRGB curve is undone first, because the
// weights hold for linear light only. Alpha plays no part.
double brightness(const QColor &color)
{
    const auto linear = [](double v) { return v <= 0.04045 ? v / 12.92 : std::pow((v + 0.055) / 1.055, 2.4); };
    return 0.2126 * linear(color.redF()) + 0.7152 * linear(color.greenF()) + 0.0722 * linear(color.blueF());
}

// From 1 for equal colours to 21, whatever the order of the two. The 0.05 keeps the divisor off
// zero: white on black is 1.05 / 0.05.
double contrast(const QColor &a, const QColor &b)
{
    const double one = brightness(a) + 0.05, other = brightness(b) + 0.05;
    return qMax(one, other) / qMin(one, other);
}

/// Asked once, before our own palette hides the desktop's.
const Desktop &desktop()
{
    static const Desktop found = [] {
        constexpr double Strongest = 20; // 21 is black on white
        const QPalette system = qApp ? QApplication::palette() : QPalette();
        // Ordinary themes stay well below the limit: #232629 on #eceff4 gives about 13.
        const bool isPlain = contrast(system.color(QPalette::Window), system.color(QPalette::WindowText)) < Strongest;
        const bool isDark = system.color(QPalette::Window).lightness() < 110 || desktopPrefersDark();
        // At 20 or more the desktop's own four colours are taken over. Below that
        // desktopWantsContrast() decides, and the colours are fixed ones chosen by isDark.
        if (!isPlain)
            return Desktop { isDark, true, system.color(QPalette::Window), system.color(QPalette::WindowText), system.color(QPalette::Highlight), system.color(QPalette::HighlightedText) };
        // Some tell it by words alone.
        return Desktop { isDark, desktopWantsContrast(), isDark ? Qt::black : Qt::white, isDark ? Qt::white : Qt::black, isDark ? Qt::yellow : Qt::darkBlue, isDark ? Qt::black : Qt::white };
    }();
    return found;
}

// The type of the result matters later: color() accepts nothing but a QColor. A string without the
// leading # stays text, so a colour given by name yields the caller's fallback.
QVariant themeValue(const QJsonValue &value)
{
    if (value.isString()) {
        const QString text = value.toString();
        if (text.startsWith(QLatin1Char('#')))
            return QColor(text);
        return text;
    }
    if (value.isDouble())
        return value.toDouble();
    if (value.isBool())
        return value.toBool();
    if (value.isArray()) {
        // Expects pairs of position and colour, as in [[0, "#ffffff"], [1, "#000000"]].
        QGradientStops stops;
        for (const QJsonValue &stop : value.toArray())
            stops.append({ stop.toArray().at(0).toDouble(), QColor(stop.toArray().at(1).toString()) });
        return QVariant::fromValue(stops);
    }
    // A null also ends here, as an empty hash. Its key then counts as present and hides the same
    // key of an inherited theme.
    return value.toObject().toVariantHash();
}

}

KAppSkin *KAppSkin::instance()
{
    // Never destroyed: widgets ask for colours until the very end of the process.
    static auto *skin = new KAppSkin;
    return skin;
}

// Runs inside the initialisation of the static in instance(), so nothing called from load() may
// ask for instance() again.
KAppSkin::KAppSkin()
{
    load();
}

void KAppSkin::setMode(Mode mode)
{
    if (mode == m_mode)
        return;
    m_mode = mode;
    load();
    // Listeners of skinChanged() may fetch icons at once, so the loader has to know the new theme
    // before the signal.
    KIconLoader::instance()->setDark(m_dark);
    Q_EMIT skinChanged();
}

void KAppSkin::load()
{
    m_dark = m_mode == Mode::Dark || (m_mode == Mode::System && desktop().isDark);
    m_classes.clear();
    QString name = m_dark ? QStringLiteral("dark") : QStringLiteral("light");
    // A theme may stand on another one and change only some values.
    while (!name.isEmpty()) {
        const QString path = appResourceFile(QStringLiteral("res/skin/%1.json").arg(name));
        QFile file(path);
        QJsonParseError fault;
        const QJsonDocument document
            = file.open(QIODevice::ReadOnly) ? QJsonDocument::fromJson(file.readAll(), &fault) : QJsonDocument();
        // A missing or broken file ends the chain, but what was read before it stays. If that is
        // nothing, the fallbacks in the table below supply the control colours.
        if (!document.isObject()) {
            qWarning("Theme file %s can't be read", qUtf8Printable(path));
            break;
        }
        const QJsonObject root = document.object();
        name = root.value(QLatin1String("inherits")).toString();
        for (auto entry = root.begin(); entry != root.end(); ++entry) {
            if (!entry.value().isObject())
                continue;
            // Themes merge key by key, not class by class: if the first has only an accent in
            // "Control" and its parent accent and text, the accent stays and the text is added.
            QVariantHash &values = m_classes[entry.key()];
            const QJsonObject pairs = entry.value().toObject();
            for (auto pair = pairs.begin(); pair != pairs.end(); ++pair) {
                if (!values.contains(pair.key()))
                    values.insert(pair.key(), themeValue(pair.value()));
            }
        }
    }

    // Eight digits start with the alpha: #162f66d0 is the light accent at 22 of 255.
    const struct {
        QColor KSkinColors::*field;
        const char *key;
        const char *light, *dark;
    } table[] = {
        { &KSkinColors::window, "window", "#eceff4", "#1f2227" },
        { &KSkinColors::surface, "surface", "#ffffff", "#2a2e35" },
        { &KSkinColors::field, "field", "#ffffff", "#202329" },
        { &KSkinColors::text, "text", "#232629", "#e7e9ec" },
        { &KSkinColors::secondary, "secondary", "#667080", "#a2a9b4" },
        { &KSkinColors::disabled, "disabled", "#a9b0bb", "#6a717c" },
        { &KSkinColors::line, "line", "#dde1e8", "#3c414a" },
        { &KSkinColors::fieldBorder, "fieldBorder", "#7c8594", "#7d8694" },
        { &KSkinColors::accent, "accent", "#2f66d0", "#7aa5f8" },
        { &KSkinColors::accentText, "accentText", "#ffffff", "#10141b" },
        { &KSkinColors::hover, "hover", "#162f66d0", "#16ffffff" },
        { &KSkinColors::pressed, "pressed", "#332f66d0", "#2effffff" },
        { &KSkinColors::checked, "checked", "#262f66d0", "#3d7aa5f8" },
        { &KSkinColors::checkedHover, "checkedHover", "#382f66d0", "#527aa5f8" },
        { &KSkinColors::shadow, "shadow", "#30000000", "#80000000" },
    };
    for (const auto &row : table)
        m_colors.*row.field = color(QStringLiteral("Control"), QLatin1String(row.key), QColor(QLatin1String(m_dark ? row.dark : row.light)));
    // Has to come last, since it rewrites what the steps above have filled. A mode chosen by hand
    // keeps the colours of its theme.
    if (m_mode == Mode::System && desktop().wantsContrast)
        raiseContrast();
}

void KAppSkin::raiseContrast()
{
    const Desktop &d = desktop();
    const auto mixed = [](const QColor &a, const QColor &b) { return QColor((a.red() + b.red()) / 2, (a.green() + b.green()) / 2, (a.blue() + b.blue()) / 2); };
    const auto raised = [&](const QString &name, const QColor &color) {
        // The latter lie under signs and words: the ground of a pressed button.
        if (name.startsWith(QLatin1String("inactive")) || name.startsWith(QLatin1String("button-")))
            return mixed(d.accent, d.ground);
        const bool isEdge = name.contains(QLatin1String("border"), Qt::CaseInsensitive) || name.contains(QLatin1String("line")) || name.contains(QLatin1String("separator"));
        constexpr int Colourful = 140; // of 255
        // Strong colours become the accent. Of the others, edges and whatever stands out more from
        // the ground than from the text take the text colour, the rest the ground. On white with
        // black text, #dddddd has 1.4 against 15.5 and turns white, #444444 turns black.
        QColor result = color.hslSaturation() > Colourful ? d.accent : isEdge || contrast(color, d.ground) > contrast(color, d.text) ? d.text : d.ground;
        // What was translucent must stay so, or it would cover what it is painted over.
        result.setAlpha(color.alpha());
        return result;
    };
    for (QVariantHash &values : m_classes) {
        for (auto value = values.begin(); value != values.end(); ++value) {
            if (value->userType() == QMetaType::QColor)
                *value = raised(value.key(), value->value<QColor>());
        }
    }
    // These lie on slides, whose colours stay: one of the two shows on any.
    m_classes[QStringLiteral("ShapeSelectionBorder")] = { { QStringLiteral("TextFrameEditBorder-inner"), QColor(Qt::black) },
        { QStringLiteral("TextFrameEditBorder-outer"), QColor(Qt::white) } };
    const auto veil = [&d](int alpha) { return QColor(d.accent.red(), d.accent.green(), d.accent.blue(), alpha); };
    // Filled by position: the order must be that of the fields in KSkinColors.
    m_colors = { d.ground, d.ground, d.ground, d.text, d.text, mixed(d.text, d.ground), d.text, d.text, d.accent, d.accentText, veil(60), veil(110), veil(80), veil(100), QColor(0, 0, 0, 0) };
}

QVariant KAppSkin::value(const QString &className, const QString &key) const
{
    QString name = className;
    // Bounded, since a theme file may name a class as its own ancestor.
    for (int depth = 0; depth < 8 && !name.isEmpty(); ++depth) {
        const auto found = m_classes.constFind(name);
        if (found == m_classes.constEnd())
            break;
        // The class itself is asked before its ancestor, so a derived class can override single
        // keys.
        const auto value = found->constFind(key);
        if (value != found->constEnd())
            return *value;
        name = found->value(QStringLiteral("inherits")).toString();
    }
    return m_classes.value(QStringLiteral("common")).value(key);
}

// A value of another type, such as a number or text, counts as missing and gives the fallback.
QColor KAppSkin::color(const QString &className, const QString &key, const QColor &fallback) const
{
    const QVariant found = value(className, key);
    return found.userType() == QMetaType::QColor ? found.value<QColor>() : fallback;
}

QPalette KAppSkin::palette() const
{
    const KSkinColors &c = m_colors;
    QPalette palette;
    const struct {
        QPalette::ColorRole role;
        const QColor &color;
    } roles[] = {
        { QPalette::Window, c.surface }, { QPalette::WindowText, c.text }, { QPalette::Base, c.field },
        { QPalette::AlternateBase, c.window }, { QPalette::Text, c.text }, { QPalette::Button, c.surface },
        { QPalette::ButtonText, c.text }, { QPalette::BrightText, c.accentText }, { QPalette::Highlight, c.accent },
        { QPalette::HighlightedText, c.accentText }, { QPalette::Link, c.accent }, { QPalette::LinkVisited, c.accent },
        { QPalette::ToolTipBase, c.surface }, { QPalette::ToolTipText, c.text }, { QPalette::PlaceholderText, c.secondary },
        { QPalette::Light, c.surface }, { QPalette::Midlight, c.window }, { QPalette::Mid, c.line },
        { QPalette::Dark, c.fieldBorder }, { QPalette::Shadow, c.shadow },
    };
    // Without a group setColor() sets active, inactive and disabled alike, so the disabled
    // exceptions have to follow this loop.
    for (const auto &entry : roles)
        palette.setColor(entry.role, entry.color);
    for (const QPalette::ColorRole role : { QPalette::WindowText, QPalette::Text, QPalette::ButtonText })
        palette.setColor(QPalette::Disabled, role, c.disabled);
    palette.setColor(QPalette::Disabled, QPalette::Base, c.surface);
    palette.setColor(QPalette::Disabled, QPalette::Highlight, c.line);
    palette.setColor(QPalette::Disabled, QPalette::HighlightedText, c.disabled);
    return palette;
}
