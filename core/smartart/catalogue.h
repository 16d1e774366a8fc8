#pragma once
// The layouts, colours and styles that come with the program. Each goes into the files that use it.
#include "core/smartart/data_model.h"
#include "core/smartart/diagram_styles.h"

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
/// Null when there is none.
const CatalogueEntry *findEntry(const std::vector<CatalogueEntry> &list, const QString &id);

/// A look of older programs as definitions of today, which other programs lay the diagram out with.
struct DiagramLook {
    QString title;
    Element colors, style;
};
/// The index must be one of the kind's.
const DiagramLook &diagramLook(DiagramKind kind, int index);

/// What categories are called, in the order of galleries: id and title.
const std::vector<std::pair<QString, QString>> &categories();

/// As many empty points as the layout is usually begun with.
DataModel firstPoints(const Element &layout);

}
