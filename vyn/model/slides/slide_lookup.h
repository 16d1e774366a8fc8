#pragma once
// From any part of a slide to the slide and its document, and from a slide to its placeholders.
#include "vyn/model/shapes/placeholder.h"

#include <functional>
#include <vector>

class AbstractModel;
class QString;
class VynDocumentLayer;
class VynIndividualShape; // vyn/model/shapes/individual_shape.h
struct IPresentation;
struct ISlide;
struct ISlideBase;

namespace drawing {
class AbstractShape;
}

/// The slide, notes page, master or layout that the model lies on; null outside of slides.
ISlideBase *getSlideBase(const AbstractModel *model);
VynDocumentLayer *getDocumentLayer(const AbstractModel *model);
/// Tells pages of all kinds apart; -1 without a page.
int idOf(ISlideBase *slide);
/// By which links, sections and shows know a slide.
int numberOf(ISlideBase *slide);
ISlide *slideOfNumber(IPresentation *presentation, int number); ///< null when there is none
/// What a slide is known by in other versions of its presentation: a fingerprint of its title, or of what lies on it.
QString markOfSlide(ISlide *slide);
bool isNotesMaster(ISlideBase *slide);
/// Whether any slide has this layout, or this master without one.
bool hasSlides(ISlideBase *design);
/// The layouts of a master, the slides of a layout, the pages of the notes master.
std::vector<ISlideBase *> followingSlides(ISlideBase *slide);
std::vector<ISlideBase *> allFollowingSlides(ISlideBase *slide); ///< with those that follow its layouts

// Of the shapes that lie directly on the slide, in tree order; groups are not searched.

std::vector<VynIndividualShape *> slidePlaceholders(ISlideBase *slide);
/// The first placeholder of that type; null when there is none.
VynIndividualShape *GetPlaceholderShape(ISlideBase *slide, PlaceholderType type);
/// Where people type what they mean to read there: of several, the one of which most lies on the page.
VynIndividualShape *readPlaceholder(ISlideBase *page, PlaceholderType type);
std::vector<drawing::AbstractShape *> collectSlideShapes(ISlideBase *slide,
    const std::function<bool(drawing::AbstractShape *)> &test);
/// -1 without placeholders; a placeholder that states no index counts as 0.
int maxPlaceholderIndex(ISlideBase *slide);
/// Layouts have any number of places for contents, but one title, subtitle, date, footer and number.
bool layoutHasRoomFor(ISlideBase *layout, PlaceholderType type);
/// That none of its placeholders has: slides find theirs by it.
unsigned freeLayoutIndex(ISlideBase *layout);
/// A copy gets a number of its own. Null and placeholders of other pages stay as they are.
void numberOnLayout(VynIndividualShape *placeholder);
/// The text of the first title that has some, hidden or not; empty without. See titles.h.
QString getSlideTitleText(ISlideBase *slide);
/// As the place of a link: "id,number,title"; empty outside of the presentation. The index counts from 0.
QString placeOfSlide(IPresentation *presentation, int index);
/// The same place with the number and title that its slide has by now.
QString placeNow(IPresentation *presentation, const QString &place);
/// By which a place tells its slide; 0: it doesn't. What follows it may be out of date.
int numberOfPlace(const QString &place);
/// Without the closing paragraph mark.
QString shapeText(drawing::AbstractShape *shape);
/// The same as people see it, see marked_text.h.
QString seenWords(drawing::AbstractShape *shape);

/// The shape holds a picture, a table, an object or a medium.
bool holdsObject(drawing::AbstractShape *shape);
/// Or text of its own.
bool hasContent(drawing::AbstractShape *shape);
/// Neither that nor a look of its own: people lay such shapes over what should lead somewhere.
bool showsNothing(drawing::AbstractShape *shape);
/// Neither hidden nor, unless it is a group, wholly beside the slide: files for others and paper don't tell what nobody sees in a show.
bool isSeenInShows(const drawing::AbstractShape *shape);
/// An empty placeholder of a slide that waits for a chart, picture or the like: its text frame only shows the prompt.
bool isFakeTextFrameSp(const drawing::AbstractShape *shape);

// Between the placeholder types of the model and those of the automation; -2 stands for "no placeholder".
int Placeholder2VyPlaceholder(PlaceholderType type);
PlaceholderType VyPlaceholder2Placeholder(int type);
