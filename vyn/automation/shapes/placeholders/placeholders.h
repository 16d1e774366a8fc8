#pragma once
#include "core/drawing/shape.h"
#include "vyn/api/framework/numbered_items.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/model/shapes/placeholder.h"

#include <optional>
#include <vector>

class VynIndividualShape;

/// The placeholders of a page as they were when somebody asked.
class KVynPlaceholders : public KNumberedItems<vynoldapi::Placeholders> {
    Z_MAP_BEGIN(KVynPlaceholders)
    Z_ITEM(vynoldapi::Placeholders)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, std::vector<ObjectRef<drawing::AbstractShape>> shapes);
    MEMBERS_OF_Placeholders

private:
    std::vector<ObjectRef<drawing::AbstractShape>> m_shapes;
};

/// What kind of placeholder a shape is; everything fails for other shapes.
class KVynPlaceholderFormat : public KCoreObject<vynoldapi::PlaceholderFormat> {
    Z_MAP_BEGIN(KVynPlaceholderFormat)
    Z_ITEM(vynoldapi::PlaceholderFormat)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, drawing::AbstractShape *shape);
    MEMBERS_OF_PlaceholderFormat

private:
    ObjectRef<drawing::AbstractShape> m_shape;
};

HRESULT createPlaceholderFormat(
    IKCoreObject *parent, drawing::AbstractShape *shape, vynoldapi::PlaceholderFormat **out);
/// Of the shapes directly on a page; the parent is the page's object.
HRESULT createPlaceholders(IKCoreObject *parent, drawing::GroupShape *page, vynoldapi::Placeholders **out);

/// presetCounts: the prompt that a template put into it as if it were text counts as nothing.
bool isShapeEmpty(drawing::AbstractShape *shape, bool presetCounts);

/// What people mean when they delete a shape of a slide: a placeholder with contents loses these first.
HRESULT deleteByUser(drawing::AbstractShape *shape, bool isCut = false);
/// Selects the empty placeholders that come back. Where a photo, table or the like was cut, it would come back in their size instead
/// of its own: these aren't selected.
HRESULT deleteByUser(const QList<drawing::AbstractShape *> &shapes, bool isCut = false);

/// An empty placeholder of the slide that takes such contents: the selected one, else one for nothing else, else one for
/// anything. Null when there is none.
VynIndividualShape *emptyPlaceholderFor(
    drawing::ShapeTree *tree, PlaceholderType type, const drawing::AbstractShape *content = nullptr);
VynIndividualShape *selectedPlaceholderFor(drawing::ShapeTree *tree, PlaceholderType type);
/// Of a table, chart, picture or medium.
std::optional<PlaceholderType> placeholderTypeFor(drawing::AbstractShape *content);
/// Puts a new shape in its place; false when there is none.
bool fillEmptyPlaceholder(VynIndividualShape *content, PlaceholderType type);
/// The same for a table, chart, picture or medium, and for the selected placeholder only.
bool fillSelectedPlaceholder(drawing::AbstractShape *content);

