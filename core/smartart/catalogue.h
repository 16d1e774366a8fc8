#pragma once
// The layouts, colours and styles that come with the program. Each goes into the files that use it.
#include "core/smartart/data_model.h"

namespace drawing::smartart {

struct CatalogueEntry {
    QString id;
    QString title, description, category;
    Element definition;
};

/// In the order of galleries, those of one category together.
const std::vector<CatalogueEntry> &layouts();
const std::vector<CatalogueEntry> &colorSets();
const std::vector<CatalogueEntry> &quickStyles();
/// Whole looks for organisation charts: the colours, and in the same order the styles that go with them.
const std::vector<CatalogueEntry> &organisationColors();
const std::vector<CatalogueEntry> &organisationStyles();
/// Null when there is none.
const CatalogueEntry *findEntry(const std::vector<CatalogueEntry> &list, const QString &id);

/// What categories are called, in the order of galleries: id and title.
const std::vector<std::pair<QString, QString>> &categories();

/// As many empty points as the layout is usually begun with.
DataModel firstPoints(const Element &layout);

}
