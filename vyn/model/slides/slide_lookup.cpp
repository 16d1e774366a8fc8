/*
 * Answers questions about slides and their shapes: which slide or document a model is in, who
 * follows a master, which placeholders, titles and words a slide has, and what can be seen of a
 * shape. Most functions only read and keep nothing between calls; numberOnLayout is the one that
 * changes a shape. Models are traced upwards through their layers, slides downwards through their
 * shape tree. The last functions turn a slide into a text with number, position and title, and
 * find it again by the number.
 */
#include "vyn/model/slides/slide_lookup.h"

#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/shape_place.h"
#include "core/maths/math_tree.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_id.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/titles.h"
#include "vyn/model/text/marked_text.h"
#include "vyn/model/text/text_fields.h"

#include <QCoreApplication>
#include <QCryptographicHash>

#include <set>

using drawing::AbstractShape;

// Starts with the layer of the model and climbs until a slide of any kind is met. Null for a null
// model and for one that is not on a slide.
ISlideBase *getSlideBase(const AbstractModel *model)
{
    for (AbstractLayer *layer = model ? model->getLayer() : nullptr; layer; layer = layer->getSupLayer()) {
        if (LayerType::isSlideKind(layer->getLayerType()))
            return static_cast<SlideLayer *>(layer)->getSlide();
    }
    return nullptr;
}

VynDocumentLayer *getDocumentLayer(const AbstractModel *model)
{
    for (AbstractLayer *layer = model ? model->getLayer() : nullptr; layer; layer = layer->getSupLayer()) {
        if (layer->getLayerType() == LayerType::Document)
            return static_cast<VynDocumentLayer *>(layer);
    }
    return nullptr;
}

// -1 stands for a null slide as well as for one that cannot tell its id.
int idOf(ISlideBase *slide)
{
    int id = -1;
    return slide && SUCCEEDED(slide->getSlideId(&id)) ? id : -1;
}

// Cuts off the category: 0x09000101 gives 257. The -1 of a missing slide becomes 16777215, so it
// cannot be told from the result by its sign.
int numberOf(ISlideBase *slide)
{
    return int(uint32_t(idOf(slide)) & SlideNumberMask);
}

// Puts the category back, so 257 becomes 0x09000101. The pointer carries no reference of its own:
// the one taken here ends with the function, and the presentation has to keep the slide.
ISlide *slideOfNumber(IPresentation *presentation, int number)
{
    zbase::tv_stdptr<ISlide> slide;
    presentation->slides()->getById(makeSlideId(CategorySlide, uint32_t(number)), slide.put());
    return slide.get();
}

// The first title that is not blank wins. Line breaks and runs of spaces become single spaces;
// wordsOf decides how the text is read.
static QString titleIn(ISlideBase *slide, QString (*wordsOf)(AbstractShape *))
{
    for (VynIndividualShape *title : titlesOf(slide)) {
        const QString text = wordsOf(title).simplified();
        if (!text.isEmpty())
            return text;
    }
    return {};
}

// Recognises a slide by its title or, without one, by the places of its shapes. Slides with equal
// titles have equal marks. An empty slide and a null one give an empty text, so callers must not
// take that for a match.
QString markOfSlide(ISlide *slide)
{
    QString content = titleIn(slide, shapeText); // numbers of pages in it change
    const auto inPoints = [](double emu) { return qRound(emu / EmuPerPoint); }; // other programs round them
    // The shapes are gathered only when there is no title. A shape 914400 EMU from the left counts
    // as 72 points, and differences of less than half a point mostly vanish in the rounding.
    for (const AbstractShape *shape : slide && content.isEmpty() ? collectSlideShapes(slide, [](AbstractShape *) { return true; }) : std::vector<AbstractShape *>()) {
        const QRectF place = drawing::placeOf(*shape);
        content += QStringLiteral("%1 %2 %3 %4\n")
                       .arg(inPoints(place.x())).arg(inPoints(place.y())).arg(inPoints(place.width())).arg(inPoints(place.height()));
    }
    // Files keep it when the slide is deleted, and nobody is to read there what it was called.
    return content.isEmpty() ? content : QString::fromLatin1(QCryptographicHash::hash(content.toUtf8(), QCryptographicHash::Md5).toHex());
}

bool isNotesMaster(ISlideBase *slide)
{
    return slide && slide->getSlideLayer()->getLayerType() == LayerType::NotesMaster;
}

// Collects the pages whose follow id is in a set that starts with the slide's own id. Take a
// master with a layout, and a slide on that layout: without withThoseOfLayouts only the layout is
// found, with it the slide as well.
static std::vector<ISlideBase *> followersOf(ISlideBase *slide, bool withThoseOfLayouts)
{
    std::vector<ISlideBase *> found;
    const VynDocumentLayer *document = getDocumentLayer(slide->getSlideLayer());
    if (!document || !slide->isMasterKind())
        return found;
    std::set<int> followed { int(slide->getSlideLayer()->getSlideId()) };
    const bool mayHaveLayouts = slideCategoryOf(*followed.begin()) == CategoryMaster;
    // Layouts have to come first: their ids must be in the set before the slides are compared with
    // it.
    for (const int category : { CategoryLayout, CategorySlide }) {
        if (category == CategoryLayout && !mayHaveLayouts)
            continue;
        for (int i = 0; i < document->getSlideCount(category); ++i) {
            ISlideBase *page = document->getSlide(category, i)->getSlide();
            // For a notes master the notes page stands in for its slide. It may be missing, hence
            // the test for null below.
            if (category == CategorySlide && isNotesMaster(slide))
                page = static_cast<ISlide *>(page)->getNotesPage();
            if (page && followed.count(page->getSlideLayer()->getFollowId()))
                found.push_back(page);
        }
        if (category == CategoryLayout && withThoseOfLayouts) {
            // Up to here found holds nothing but layouts, so no id of a slide gets into the set.
            for (ISlideBase *layout : found)
                followed.insert(layout->getSlideLayer()->getSlideId());
        }
    }
    return found;
}

// Counts direct followers only: a slide on a layout makes the layout used, not the master behind
// it.
bool hasSlides(ISlideBase *design)
{
    const VynDocumentLayer *document = getDocumentLayer(design->getSlideLayer());
    for (int i = 0; document && i < document->getSlideCount(CategorySlide); ++i) {
        if (document->getSlide(CategorySlide, i)->getFollowId() == design->getSlideLayer()->getSlideId())
            return true;
    }
    return false;
}

std::vector<ISlideBase *> followingSlides(ISlideBase *slide)
{
    return followersOf(slide, false);
}

std::vector<ISlideBase *> allFollowingSlides(ISlideBase *slide)
{
    return followersOf(slide, true);
}

// Looks at the top level of the tree in its order; members of groups are not visited. A null slide
// or one without a tree gives an empty list.
std::vector<AbstractShape *> collectSlideShapes(ISlideBase *slide, const std::function<bool(AbstractShape *)> &test)
{
    std::vector<AbstractShape *> found;
    const VynShapeTree *tree = slide ? slide->getShapeTree() : nullptr;
    for (int i = 0; tree && i < tree->childCount(); ++i) {
        if (test(tree->childAt(i)))
            found.push_back(tree->childAt(i));
    }
    return found;
}

std::vector<VynIndividualShape *> slidePlaceholders(ISlideBase *slide)
{
    std::vector<VynIndividualShape *> found;
    const VynShapeTree *tree = slide ? slide->getShapeTree() : nullptr;
    for (int i = 0; tree && i < tree->childCount(); ++i) {
        if (VynIndividualShape *shape = asPlaceholder(tree->childAt(i)))
            found.push_back(shape);
    }
    return found;
}

VynIndividualShape *GetPlaceholderShape(ISlideBase *slide, PlaceholderType type)
{
    for (VynIndividualShape *shape : slidePlaceholders(slide)) {
        if (shape->placeholderType() == type)
            return shape;
    }
    return nullptr;
}

// Of several placeholders of one type, takes the one with the largest area on the page. With equal
// areas the first in the tree stays.
VynIndividualShape *readPlaceholder(ISlideBase *page, PlaceholderType type)
{
    const QRectF paper(QPointF(), pageSize(page) * EmuPerTwip);
    // Below zero, so that a placeholder wholly off the page, with an area of 0, is still found
    // when there is no better one.
    double most = -1;
    VynIndividualShape *found = nullptr;
    for (VynIndividualShape *shape : slidePlaceholders(page)) {
        const QRectF seen = shape->placeholderType() == type ? drawing::seenPlace(*shape) & paper : QRectF();
        if (shape->placeholderType() == type && seen.width() * seen.height() > most) {
            most = seen.width() * seen.height();
            found = shape;
        }
    }
    return found;
}

// -1 without placeholders, so that one more than the result is always a free index.
int maxPlaceholderIndex(ISlideBase *slide)
{
    int largest = -1;
    for (const VynIndividualShape *shape : slidePlaceholders(slide))
        largest = std::max(largest, static_cast<int>(shape->placeholder()->index()));
    return largest;
}

// A title and a centred title share one place. Subtitle and the header and footer types may be
// there once, slide images and headers not at all, other types as often as wanted.
bool layoutHasRoomFor(ISlideBase *layout, PlaceholderType type)
{
    if (type == PlaceholderSlideImage || type == PlaceholderHeader)
        return false;
    if (isTitleType(type))
        return !GetPlaceholderShape(layout, PlaceholderTitle) && !GetPlaceholderShape(layout, PlaceholderCenterTitle);
    const bool isSingle = type == PlaceholderSubtitle || isHeaderFooterType(type);
    return !isSingle || !GetPlaceholderShape(layout, type);
}

unsigned freeLayoutIndex(ISlideBase *layout)
{
    constexpr int FirstOwnIndex = 10; // those below belong to the master's placeholders
    // A largest index of 4 gives 10, one of 12 gives 13.
    return unsigned(std::max(maxPlaceholderIndex(layout) + 1, FirstOwnIndex));
}

// Gives a new index only if another placeholder of the same layout has the same one. Shapes on
// other kinds of pages keep theirs, as do those whose index is already their own.
void numberOnLayout(VynIndividualShape *placeholder)
{
    ISlideBase *layout = placeholder ? getSlideBase(placeholder) : nullptr;
    if (!layout || layout->getCategory() != CategoryLayout)
        return;
    for (const VynIndividualShape *other : slidePlaceholders(layout)) {
        if (other != placeholder && other->placeholder()->index() == placeholder->placeholder()->index())
            return placeholder->setPlaceHolderIndex(freeLayoutIndex(layout));
    }
}

std::vector<VynIndividualShape *> titlesOf(ISlideBase *slide)
{
    std::vector<VynIndividualShape *> titles = slidePlaceholders(slide);
    titles.erase(std::remove_if(titles.begin(), titles.end(), [](const VynIndividualShape *shape) { return !isTitleType(shape->placeholderType()); }), titles.end());
    return titles;
}

// Null both without a frame and with an empty one, so callers need just one test before they use
// the stream.
static AbstractTextStream *textIn(AbstractShape *shape)
{
    drawing::AbstractTextFrame *frame = shape->textFrame();
    return frame && frame->hasText() ? frame->textstream() : nullptr;
}

static QString shownWords(AbstractShape *shape)
{
    AbstractTextStream *text = textIn(shape);
    return text ? shownText(text, { 0, text->GetLength() - 1 }) : QString();
}

QString getSlideTitleText(ISlideBase *slide) { return titleIn(slide, shownWords); }

QString shapeText(AbstractShape *shape)
{
    AbstractTextStream *text = textIn(shape);
    return text ? omath::withoutMarks(text->text(0, text->GetLength() - 1)) : QString();
}

QString seenWords(AbstractShape *shape)
{
    auto *text = dynamic_cast<KTextStreamBase *>(textIn(shape));
    return text ? seenWords(text, { 0, text->GetLength() - 1 }) : QString();
}

bool holdsObject(AbstractShape *shape)
{
    return shape->isPicture() || shape->hasTable() || shape->hasGraphicData() || shape->isOleObjectShape() || shape->hasMedia();
}

// Naming the base class in the call goes past the overriding textFrame() of placeholders, so that
// asking leaves the shape unchanged.
bool hasContent(AbstractShape *shape)
{
    // The shape's own text frame: asking a placeholder would make one for its prompt.
    const drawing::AbstractTextFrame *text = shape->AbstractShape::textFrame();
    return (text && text->hasText()) || shape->hasPictureProp() || holdsObject(shape);
}

// A fill or an outline is enough to be seen. A group shows nothing if none of its members does,
// which is also true of one without members; members that are not shapes are passed over.
bool showsNothing(AbstractShape *shape)
{
    const auto *single = dynamic_cast<const VynIndividualShape *>(shape);
    const auto &members = shape->children();
    return !hasContent(shape) && !(single && (single->fillFetcher().isVisible() || single->outlineFetcher().isVisible()))
        && std::all_of(members.begin(), members.end(), [](AbstractModel *member) {
               auto *inner = dynamic_cast<AbstractShape *>(member);
               return !inner || showsNothing(inner);
           });
}

bool isSeenInShows(const AbstractShape *shape)
{
    ISlideBase *page = getSlideBase(shape);
    // One hidden group around the shape hides it, however deep it lies.
    for (const AbstractShape *one = shape; one; one = one->parentGroup()) {
        if (one->isHidden())
            return false;
    }
    // Groups are not tested for their place, and without a page there is nothing to test against.
    if (!page || shape->isGroupShape())
        return true;
    const QSizeF slide = pageSize(page) * EmuPerTwip;
    // The upright box around the shape on the page, so that turned shapes and those in groups are
    // compared correctly. A box that just touches the edge of the slide still counts as seen.
    const QRectF box = drawing::ownToPage(*shape).mapRect(QRectF(QPointF(), drawing::placeOf(*shape).size()));
    return box.right() >= 0 && box.left() <= slide.width() && box.bottom() >= 0 && box.top() <= slide.height();
}

// Ink counts everywhere, but placeholders from chart to media and those for pictures only on
// normal slides; on layouts and masters they give false.
bool isFakeTextFrameSp(const AbstractShape *shape)
{
    if (!shape || shape->isGroupShape())
        return false;
    if (shape->isInk())
        return true;
    const VynIndividualShape *placeholder = asPlaceholder(shape);
    ISlideBase *slide = placeholder ? getSlideBase(shape) : nullptr;
    if (!slide || slide->getSlideLayer()->getLayerType() != LayerType::Slide)
        return false;
    const PlaceholderType type = placeholder->placeholderType();
    return (type >= PlaceholderChart && type <= PlaceholderMedia) || type == PlaceholderPicture;
}

// Not inverses of each other: the automation has fewer types.

int Placeholder2VyPlaceholder(PlaceholderType type)
{
    // The type itself is the index, so the order of PlaceholderType and this table must change
    // together. Types 8 and 15 both give 7, and 7 leads back to 8 only. Anything outside the range
    // gives -2.
    static constexpr int types[] = { 1, 2, 3, 4, 16, 13, 15, 14, 7, 8, 12, 11, 11, 10, 9, 7 };
    return type >= PlaceholderTitle && type <= PlaceholderPicture ? types[type] : -2;
}

PlaceholderType VyPlaceholder2Placeholder(int type)
{
    static constexpr int types[] = { 8, 0, 1, 2, 3, 0, 1, 8, 9, 15, 13, 12, 10, 5, 7, 6, 4, 8 };
    return type >= 0 && type <= 17 ? static_cast<PlaceholderType>(types[type]) : PlaceholderObject;
}

// Reads 257 from "257,3,Title". Commas in the title do no harm, as only the part before the first
// one is used. 0 means that the text has another form or starts with no number.
int numberOfPlace(const QString &place)
{
    return place.count(QLatin1Char(',')) >= 2 ? place.section(QLatin1Char(','), 0, 0).toInt() : 0;
}

QString placeOfSlide(IPresentation *presentation, int index)
{
    ISlide *slide = presentation->slides()->item(index);
    if (!slide)
        return {};
    // Stays 1 if the page setup does not set it. With a first number of 5 the slide at index 2 is
    // number 7.
    int number = 1;
    presentation->pageSetup()->getFirstSlideNumber(&number);
    number += index;
    const QString title = getSlideTitleText(slide);
    // The title is filled in last, as a "%2" within it would otherwise be replaced by a later
    // value.
    return QStringLiteral("%1,%2,%3")
        .arg(numberOf(slide))
        .arg(number)
        .arg(title.isEmpty() ? QCoreApplication::translate("vyn_vynuil", "Slide %1").arg(number) : title);
}

// The slide number in the text stays the same when slides move or get new titles, so position and
// title are made anew from it. If the slide is gone or the text is no place, it comes back
// unchanged.
QString placeNow(IPresentation *presentation, const QString &place)
{
    const int number = numberOfPlace(place);
    ISlide *slide = number > 0 ? slideOfNumber(presentation, number) : nullptr;
    int index = 0;
    return slide && SUCCEEDED(slide->getIndex(&index)) ? placeOfSlide(presentation, index) : place;
}
