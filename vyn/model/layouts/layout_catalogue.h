#pragma once
// The layouts that people choose by name, also without a presentation.
#include "core/runtime/texts.h"

#include <QRect>

#include <vector>

struct CataloguePlaceholder {
    enum Size { Full = 0, Half = 1, Quarter = 2 };

    int type; ///< as scripts number them
    int size;
    QRect place; ///< in parts of the slide, which is CatalogueUnits wide and high
};
constexpr int CatalogueUnits = 21600;

struct CatalogueLayout {
    enum Group { Text = 1, Content = 2, TextAndContent = 3, Other = 4 };

    int id; ///< VySlideLayout
    NamedText name;
    int group;
    std::vector<CataloguePlaceholder> placeholders;
};

const std::vector<CatalogueLayout> &layoutCatalogue();
/// Null when nothing has that id.
const CatalogueLayout *findCatalogueLayout(int id);
QString layoutGroupName(int group);
