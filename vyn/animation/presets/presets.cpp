/*
 * Turns the text table of effects into a list of entries on first use and answers searches in it.
 * An unindented line starts an entry; indented lines under it add variants or steps to that last
 * entry. Once read, the entries are sorted and then stay unchanged, so pointers to them can be
 * kept and compared for as long as the program runs. Effects met in a document are found by their
 * number in files, those known to scripts by the other number.
 */
#include "vyn/animation/presets/presets.h"

#include "core/runtime/resource_file.h"
#include "vyn/animation/model/animation_effect.h"

#include <QCoreApplication>
#include <QFile>

#include <algorithm>

namespace {

// The position plus one becomes the kind: "entrance" gives 1, "media" gives 6. So the order has to
// follow KEzuEffect::Kind, and 0 is left for a word that isn't here.
constexpr const char *kKinds[] = { "entrance", "exit", "emphasis", "path", "verb", "media" };
constexpr std::pair<const char *, EffectCatalogueEntry::Option> kOptions[] = { { "color", EffectCatalogueEntry::Color }, { "colors", EffectCatalogueEntry::TwoColors },
    { "font", EffectCatalogueEntry::Font }, { "fontSize", EffectCatalogueEntry::FontSize }, { "fontStyle", EffectCatalogueEntry::FontStyle },
    { "size", EffectCatalogueEntry::Size }, { "angle", EffectCatalogueEntry::Angle }, { "opacity", EffectCatalogueEntry::Opacity } };

// The texts come from the table at run time, so the context has to be named here. Without a
// translation the text itself comes back.
QString translated(const QString &text)
{
    return QCoreApplication::translate("EffectCatalogueEntry", text.toUtf8().constData());
}

/// "2/4": as scripts count, and in files.
std::pair<int, int> numbersOf(const QString &text)
{
    // "2/4" gives 2 and 4. Without a slash the second section is empty and counts as 0.
    return { text.section(QLatin1Char('/'), 0, 0).toInt(), text.section(QLatin1Char('/'), 1, 1).toInt() };
}

void readSettings(const QString &text, EffectCatalogueEntry *preset)
{
    // Settings are separated by spaces, so a value can't contain any. "accel=0.5 passes" sets a
    // number and a flag; the flag needs no value.
    for (const QString &setting : text.split(QLatin1Char(' '), Qt::SkipEmptyParts)) {
        const QString name = setting.section(QLatin1Char('='), 0, 0), value = setting.section(QLatin1Char('='), 1);
        if (name == QLatin1String("accel"))
            preset->accelerates = value.toDouble();
        else if (name == QLatin1String("decel"))
            preset->decelerates = value.toDouble();
        else if (name == QLatin1String("times"))
            preset->times = value.toDouble();
        else if (name == QLatin1String("letters"))
            preset->letters = value.toDouble();
        else if (name == QLatin1String("letterDelay"))
            preset->letterDelay = value.toInt();
        else if (name == QLatin1String("variant"))
            preset->variant = value.toInt();
        else if (name == QLatin1String("subtype"))
            preset->subtype = value.toInt();
        else if (name == QLatin1String("passes"))
            preset->passes = true;
        else if (name == QLatin1String("random"))
            preset->isRandom = true;
        else if (name == QLatin1String("scheme"))
            preset->isOfScheme = true;
        else if (name == QLatin1String("length"))
            preset->length = value.toInt();
        else if (name == QLatin1String("text"))
            preset->isForText = true;
        // Takes effect for "asks=" alone: "asks=color" sets Color. An unknown word leaves the
        // option as it was.
        for (const auto &option : kOptions) {
            if (name == QLatin1String("asks") && value == QLatin1String(option.first))
                preset->option = option.second;
        }
    }
}

// "variant 2/4 From &Left | a=b" gives number 2, inFiles 4, the name "From Left" and the menu text
// "From &Left", with the pair a and b as a value. The name and the menu text are looked up as
// separate translations.
EffectCatalogueEntry::Variant readVariant(const QString &line)
{
    const QStringList parts = line.split(QLatin1String(" | "));
    EffectCatalogueEntry::Variant variant;
    std::tie(variant.number, variant.inFiles) = numbersOf(parts[0].section(QLatin1Char(' '), 1, 1));
    const QString text = parts[0].section(QLatin1Char(' '), 2);
    variant.name = translated(QString(text).remove(QLatin1Char('&')));
    variant.menuText = translated(text);
    for (int i = 1; i < parts.size(); ++i)
        variant.values.emplace_back(parts[i].section(QLatin1Char('='), 0, 0), parts[i].section(QLatin1Char('='), 1));
    return variant;
}

// A table that can't be opened gives an empty list, and then the searches find nothing.
std::vector<EffectCatalogueEntry> readTable()
{
    std::vector<EffectCatalogueEntry> presets;
    QFile file(appResourceFile(QStringLiteral("res/tables/animations.txt")));
    if (!file.open(QFile::ReadOnly))
        return presets;
    for (const QString &line : QString::fromUtf8(file.readAll()).split(QLatin1Char('\n'))) {
        if (line.isEmpty() || line.startsWith(QLatin1Char('#')))
            continue;
        // A leading space ties the line to the entry above it, so this has to be checked before
        // the line is taken for a new entry. Indented lines before the first entry are skipped.
        if (line.startsWith(QLatin1Char(' '))) {
            const QString step = line.trimmed();
            if (presets.empty())
                continue;
            if (step.startsWith(QLatin1String("variant ")))
                presets.back().variants.push_back(readVariant(step));
            else
                presets.back().steps.append(step);
            continue;
        }
        const QStringList parts = line.split(QLatin1String(" | "));
        EffectCatalogueEntry preset;
        const QString kind = parts[0].section(QLatin1Char(' '), 0, 0);
        for (size_t i = 0; i < std::size(kKinds); ++i) {
            if (kind == QLatin1String(kKinds[i]))
                preset.kind = int(i) + 1;
        }
        // The first field reads like "entrance 2/4"; group, name and settings follow. value()
        // gives an empty string for fields that are absent, so a short line does no harm.
        std::tie(preset.number, preset.inFiles) = numbersOf(parts[0].section(QLatin1Char(' '), 1));
        preset.group = parts.value(1) == QLatin1String("-") ? QString() : translated(parts.value(1));
        preset.name = translated(parts.value(2));
        readSettings(parts.value(3), &preset);
        presets.push_back(std::move(preset));
    }
    // The table counts as scripts do; people look for kinds and groups.
    const auto rank = [](const EffectCatalogueEntry &preset) {
        // Indexed by kind: entrance comes first, then emphasis, exit and path; verbs, media and
        // unknown kinds share the last rank. The groups are translated here because preset.group
        // already is. A group that isn't listed gets 5, behind "Exciting".
        static const int kinds[] = { 9, 0, 2, 1, 3, 9, 9 };
        static const QString groups[] = { translated(QStringLiteral("Basic")), translated(QStringLiteral("Lines and Curves")),
            translated(QStringLiteral("Subtle")), translated(QStringLiteral("Moderate")), translated(QStringLiteral("Exciting")) };
        const auto group = std::find(std::begin(groups), std::end(groups), preset.group);
        return std::make_pair(kinds[qBound(0, preset.kind, 6)], int(group - std::begin(groups)));
    };
    // Stable, so that entries of the same kind and group keep the order of the table.
    std::stable_sort(presets.begin(), presets.end(), [&](const auto &a, const auto &b) { return rank(a) < rank(b); });
    return presets;
}

// The first match in the sorted order wins. The pointer leads into the static list, so callers
// don't own it.
template <class Fits> const EffectCatalogueEntry *findWhere(Fits &&fits)
{
    for (const EffectCatalogueEntry &preset : effectCatalogue()) {
        if (fits(preset))
            return &preset;
    }
    return nullptr;
}

}

const std::vector<EffectCatalogueEntry> &effectCatalogue()
{
    static const std::vector<EffectCatalogueEntry> presets = readTable();
    return presets;
}

// ofScheme must match exactly, as an entry for schemes can bear the same number as the usual one.
const EffectCatalogueEntry *findEffectCatalogueEntry(int kind, int number, bool ofScheme)
{
    return findWhere([&](const EffectCatalogueEntry &preset) { return preset.kind == kind && preset.number == number && preset.isOfScheme == ofScheme; });
}

// Compares inFiles, not number, and doesn't look at isOfScheme.
const EffectCatalogueEntry *presetOf(const KEzuEffect &effect)
{
    return findWhere(
        [&](const EffectCatalogueEntry &preset) { return preset.kind == effect.kind() && preset.inFiles == effect.preset(); });
}

// Translates the variant stored in the effect to the number that scripts use. If the table doesn't
// list the stored one, the preset's initial variant stands in; an unknown effect gives 0.
int variantOf(const KEzuEffect &effect)
{
    const EffectCatalogueEntry *preset = presetOf(effect);
    if (!preset)
        return 0;
    for (const EffectCatalogueEntry::Variant &variant : preset->variants) {
        if (variant.inFiles == effect.variant())
            return variant.number;
    }
    return preset->variant;
}
