#pragma once
#include <QString>
#include <QStringList>

#include <utility>
#include <vector>

class KEzuEffect;

/// An effect that people choose. All of them stand in resources/res/tables/animations.txt.
struct EffectCatalogueEntry {
    /// What else can be set of it, beside its variant.
    enum Option { NoOption, Color, TwoColors, Font, FontSize, FontStyle, Size, Angle, Opacity };
    /// A direction, a number of spokes and the like.
    struct Variant {
        int number = 0; ///< as scripts count directions
        int inFiles = 0;
        QString name {};
        QString menuText {}; ///< with its key
        std::vector<std::pair<QString, QString>> values {};
    };

    int kind = 0; ///< KEzuEffect::Kind
    int number = 0; ///< as scripts count effects
    int inFiles = 0;
    QString group {}, name {}; ///< translated; without a group it isn't offered
    std::vector<Variant> variants {}; ///< empty when there is nothing to choose
    int variant = 0; ///< number of the one at first
    Option option = NoOption;
    bool isForText = false; ///< shapes without text can't have it
    bool isRandom = false; ///< each show plays another one
    bool isOfScheme = false; ///< only animation schemes use it, in place of the usual one of that number
    int length = 0; ///< milliseconds, when that isn't told by what it does

    double accelerates = 0, decelerates = 0;
    double letters = -1; ///< what part of the duration they come after each other; -1: all at once
    int letterDelay = -1; ///< the same in milliseconds
    double times = 1; ///< how much longer it takes than what it does
    bool passes = false;
    int subtype = 0; ///< in files, without variants
    QStringList steps {}; ///< what it does, as the table says it
};

/// In the order in which they are offered.
const std::vector<EffectCatalogueEntry> &effectCatalogue();
/// kind: of KEzuEffect. Null when there is none.
const EffectCatalogueEntry *findEffectCatalogueEntry(int kind, int number, bool ofScheme = false);
/// Null for effects that we don't know by name.
const EffectCatalogueEntry *presetOf(const KEzuEffect &effect);
/// The number of the variant; 0 without any.
int variantOf(const KEzuEffect &effect);
