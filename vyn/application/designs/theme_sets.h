#pragma once
// Colours and fonts to choose from: one set from each template, and those that the user has made.
#include "core/drawing/theme.h"

#include <QString>

#include <memory>
#include <vector>

struct ISlideBase;

/// Of colours or of fonts; the other is null.
struct ThemeSet {
    QString name; ///< for people
    QString file; ///< of the user's own ones, else empty
    bool isOfTheme = false; ///< suggested for the pages that follow one master
    bool isOfTemplate = false; ///< made for its background; on others, its links get lighter or darker
    std::shared_ptr<const drawing::ThemeColorScheme> colors;
    std::shared_ptr<const drawing::ThemeFontScheme> fonts;

    /// The page shows them.
    bool isIn(ISlideBase *page) const;
    /// In the caller's step. Fonts of scripts that the set says nothing about stay.
    HRESULT applyTo(ISlideBase *page) const;

private:
    drawing::ThemeColorScheme colorsFor(ISlideBase *page) const;
};

/// page: those that the makers of its theme suggest come last.
std::vector<ThemeSet> colorSets(ISlideBase *page = nullptr);
/// Those whose fonts the machine lacks come last.
std::vector<ThemeSet> fontSets();
/// The colours or fonts of a page.
ThemeSet colorsOf(ISlideBase *page);
ThemeSet fontsOf(ISlideBase *page);

/// A name for a new one: "Custom 1".
QString freeSetName(bool forColors);
/// Among the user's own, in place of one with that name.
HRESULT keepSet(const ThemeSet &set);
