#pragma once
// What becomes of a slide's placeholders when it takes another layout.
#include "core/base/types.h"
#include "vyn/model/shapes/placeholder.h"

#include <QRectF>

#include <optional>
#include <utility>
#include <vector>

class VynIndividualShape;
namespace drawing {
class AbstractShape;
}
struct IMaster;
struct IPresentation;
struct ISlide;
struct ISlideBase;
struct ISlideLayout;
using PlaceholderShapes = std::vector<VynIndividualShape *>;

/// Gives the slide a layout: contents go to the placeholders that suit them, empty placeholders that the layout lacks
/// vanish, new ones are made.
HRESULT changeSlideLayout(ISlide *slide, ISlideLayout *layout);

/// For a slide that comes from another design: its contents take the places that its layout here has for them.
void findPlaces(ISlideBase *slide);

/// A new object that has no placeholder gets one: the slide takes a layout with room for all that it shows and the object.
/// S_FALSE when there is no such layout.
HRESULT takeLayoutFor(VynIndividualShape *object);
/// The same for a text that is to come where a table, chart or picture has taken the place.
HRESULT takeLayoutForText(ISlide *slide);

/// The master's layout of a type (VySlideLayout) or the one that does its job; made where there is none.
ISlideLayout *layoutOfType(IMaster *master, int type);
/// The layout of another design that takes the place of this one. Null when none has room for what stands there.
ISlideLayout *layoutLike(IMaster *master, ISlideLayout *layout);
/// Another version of it: it has the same name and places. Null when there is none.
ISlideLayout *versionOfLayout(IMaster *master, ISlideLayout *layout);

/// Gives the slides another master, each with the layout there that answers to its own, or a copy of that where none does.
/// S_FALSE when they follow it already.
HRESULT changeSlideDesign(const std::vector<ISlide *> &slides, IMaster *master);

/// A slide with the empty placeholders of its layout, in the design of the slide before it. layoutType: VySlideLayout.
HRESULT newSlide(IPresentation *presentation, int position, int layoutType, ISlide **out);
HRESULT newSlide(int position, ISlideLayout *layout, ISlide **out);
/// Date, number and footer as people chose them for new slides.
void showHeadersFooters(ISlide *slide);

/// Diagrams are groups; one that took a placeholder's place counts as what the slide calls that place. Else nothing.
std::optional<Placeholder> placeOfDiagram(const drawing::AbstractShape *shape);
void notePlaceOfDiagram(drawing::AbstractShape *diagram, const Placeholder &place);
/// Those that lie where the layout has their places, with these.
std::vector<std::pair<drawing::AbstractShape *, VynIndividualShape *>> diagramsInPlaces(ISlideBase *slide);
/// Where only its own program can lay a diagram out, it keeps its form.
void fillPlace(drawing::AbstractShape *diagram, const VynIndividualShape *place);

/// A slide copied onto a newer version of its layout: its charts, tables and pictures lie where that has their places, unless
/// people placed them.
void followPlaces(ISlideBase *source, ISlideBase *copy);

/// Only its place cut the picture. That comes back where there is room for all of it.
bool isCutByPlace(const VynIndividualShape *content);
/// Pictures, charts, tables and the like that lie where the layout has them.
bool isObjectInPlace(VynIndividualShape *shape);
PlaceholderShapes objectsInPlaces(ISlideBase *slide);

// Of the shapes that lie directly on the page.

/// All but date, number, footer and header.
void collectContentPlaceholders(ISlideBase *page, PlaceholderShapes &out);

/// Placeholders that took their place from the layout keep it. Answers which.
PlaceholderShapes fixInheritedPlaceholderPositions(ISlideBase *slide);
/// An empty placeholder for each of a layout that is not null, at the same position among the shapes. Where a diagram has taken
/// the place, it stays with that.
void insertPlaceholderCopies(ISlideBase *slide, const PlaceholderShapes &placeholders);

/// With compareIndex also their indexes must agree, if both state one.
bool isSamePlaceholder(const VynIndividualShape *a, const VynIndividualShape *b, bool compareIndex);
bool canPlaceIntoPlaceholder(VynIndividualShape *content, const VynIndividualShape *placeholder);
/// Puts candidates into placeholders, first those of the same kind. Both lists lose what found its match.
void matchShapesToPlaceholders(
    PlaceholderShapes &placeholders, PlaceholderShapes &matched, PlaceholderShapes &candidates, bool compareIndex);
void applyPlaceholderToShape(VynIndividualShape *content, const VynIndividualShape *placeholder);
/// Where a layout has those of its slides, seen or to come; else the end of the page. EMU.
double startOfFooters(ISlideBase *layout);
/// Some designs have a low place for all contents, which texts run over. It tells where larger ones begin, unless they would
/// cover the layout's other places.
QRectF roomFor(const QSizeF &content, const VynIndividualShape *placeholder);
/// Shapes that found no placeholder go to the nearer side of where the master has its contents.
void moveShapesToSlideEdge(ISlideBase *slide, const PlaceholderShapes &shapes);
