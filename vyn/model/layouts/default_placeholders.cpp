/*
 * Fills placeholders with their default text and gives them a default place when the master has
 * none to offer. The LayoutCreator methods look at a shape's placeholder type, and for titles and
 * bodies at its direction too, to choose what BuildTxBody gets. Slide places are kept in EMU for a
 * slide of 19200 by 10800 twips and go through scaleToSlideSize before they reach a shape. The
 * text table is read by bare index, so its order and the enum in the header have to change
 * together. Notes pages have a reference size of their own and are scaled apart from slides.
 */
#include "vyn/model/layouts/default_placeholders.h"

#include "core/drawing/geometry_2d.h"
#include "core/text/text_frame_property.h"
#include "core/text/text_ids.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"

#include <cmath>

// ------------------------------------------------------------------------------------------------------------ texts

// Font sizes by level, twips.
constexpr int kSizes60[] = { 1200, 800, 400, 400, 360, 320, 280, 280, 280 };
// The number in such a name is the first level in points, at 20 twips each: 800 / 20 = 40.
constexpr int kSizes40[] = { 800, 400, 400, 360, 320, 280, 280, 280, 280 };
constexpr int kSizes20[] = { 400, 400, 360, 320, 280, 280, 280, 280, 280 };
// Starts at 20 points like kSizes20 but is down to 18 at the second level already.
constexpr int kSizesCaption[] = { 400, 360, 320, 280, 280, 280, 280, 280, 280 };
constexpr int kSizes28[] = { 560, 480, 400, 360, 360, 360, 360, 360, 360 };
constexpr int kSizes24[] = { 480, 400, 360, 320, 320, 320, 320, 320, 320 };
constexpr int kSizes16[] = { 320, 280, 240, 200, 200, 200, 200, 200, 200 };
constexpr int kSizes32[] = { 640, 560, 480, 400, 400, 400, 400, 400, 400 };

/// Half an inch more for each level, EMU.
constexpr int kMargins[] = { 0, 457200, 914400, 1371600, 1828800, 2286000, 2743200, 3200400, 3657600 };

constexpr int kBottom = int(drawing::TextAnchoringType::Bottom);
constexpr int kTop = int(drawing::TextAnchoringType::Top);
constexpr int kVertical = int(drawing::TextVerticalType::EastAsian);
constexpr int kAllCapitals = 2;

// The table is built at the first call and lives until the program ends, so the reference stays
// valid. The named indexes count its entries from 0: ContentBody, 19, is the text under the title
// of the picture layout, the one entry with 0 paragraphs. An entry put in between shifts all the
// indexes behind it.
const TxBody &defaultTextBody(int index)
{
    constexpr auto Title = PhTextType::Title;
    constexpr auto Subtitle = PhTextType::Subtitle;
    constexpr auto Body = PhTextType::Body;
    // Of each text: paragraphs, kind, { alignment, sizes, margins, no bullets, bold, capitals, first level only }, anchor,
    // direction.
    static const TxBody bodies[DefaultTextBodyCount] = {
        // Title slide
        { 1, Title, { TxAlignCenter, kSizes60 }, kBottom },
        { 1, Subtitle, { TxAlignCenter, kSizes24, kMargins, true } },
        // Title and content
        { 1, Title },
        { 5, Body },
        // Section header
        { 1, Title, { TxAlignLeft, kSizes40, nullptr, false, true, kAllCapitals, true }, kTop },
        { 1, Body, { -1, kSizesCaption, kMargins, true }, kBottom },
        // Two contents
        { 1, Title },
        { 5, Body, { -1, kSizes28 } },
        { 5, Body, { -1, kSizes28 } },
        // Comparison
        { 1, Title },
        { 1, Body, { -1, kSizes24, kMargins, true, true }, kBottom },
        { 5, Body, { -1, kSizes24 } },
        { 1, Body, { -1, kSizes24, kMargins, true, true }, kBottom },
        { 5, Body, { -1, kSizes24 } },
        // Title only
        { 1, Title },
        // Content with caption
        { 1, Title, { TxAlignLeft, kSizes20, nullptr, false, true, -1, true }, kBottom },
        { 5, Body, { -1, kSizes32 } },
        { 1, Body, { -1, kSizes16, kMargins, true } },
        // Picture with caption
        { 1, Title, { TxAlignLeft, kSizes20, nullptr, false, true, -1, true }, kBottom },
        { 0, Body, { -1, kSizes16, kMargins, true } },
        { 1, Body, { -1, kSizes16, kMargins, true } },
        // Title and vertical text
        { 1, Title },
        { 5, Body, {}, -1, kVertical },
        // Vertical title and text
        { 1, Title, {}, -1, kVertical },
        { 5, Body, {}, -1, kVertical },
    };
    // An index out of range gets the centred title of entry 0 rather than reading past the table.
    return bodies[index >= 0 && index < DefaultTextBodyCount ? index : 0];
}

// A placeholder that states no direction counts as horizontal.
static bool isVertical(const Placeholder &value)
{
    return value.hasDirection() && value.direction() == drawing::DirectionVertical;
}

void LayoutCreator::BuildTitleTxBody(VynIndividualShape *shape, ISlideBase *owner)
{
    if (const Placeholder *value = shape->placeholder()) {
        // The type is asked before the direction: a centre title gets the centred text even when
        // it is vertical.
        BuildTxBody(shape,
            defaultTextBody(value->type() == PlaceholderCenterTitle ? CenterTitleBody
                    : isVertical(*value)                            ? VerticalTitleBody
                                                                    : TitleBody),
            owner);
    }
}

void LayoutCreator::BuildBodyTxBody(VynIndividualShape *shape, ISlideBase *owner)
{
    if (const Placeholder *value = shape->placeholder()) {
        // As with titles, the type wins: a subtitle takes its own text whatever its direction.
        BuildTxBody(shape,
            defaultTextBody(value->type() == PlaceholderSubtitle ? SubtitleBody
                    : isVertical(*value)                         ? VerticalTextBody
                                                                 : TextBody),
            owner);
    }
}

void LayoutCreator::BuildObjectTxBody(VynIndividualShape *shape, ISlideBase *owner)
{
    // A shape that is no placeholder is treated as PlaceholderObject and so ends in the default
    // branch, where no text is built.
    switch (shape->isPlaceholder() ? shape->placeholderType() : PlaceholderObject) {
    case PlaceholderChart:
    case PlaceholderTable:
    case PlaceholderDiagram:
    case PlaceholderMedia:
    case PlaceholderPicture:
        BuildTxBody(shape, defaultTextBody(ContentBody), owner);
        break;
    default:
        break;
    }
}

void LayoutCreator::BuildHeaderFooterTxBody(VynIndividualShape *shape, ISlideBase *owner)
{
    if (!shape->isPlaceholder())
        return;
    // Any type other than date and slide number takes the footer text, so callers must not send
    // titles or bodies here.
    const PlaceholderType type = shape->placeholderType();
    if (type == PlaceholderDate)
        BuildTxBody(shape, { 1, PhTextType::Date }, owner);
    else if (type == PlaceholderSlideNumber)
        BuildTxBody(shape, { 1, PhTextType::SlideNumber }, owner);
    else
        BuildTxBody(shape, { 1, PhTextType::Footer }, owner);
}

// ------------------------------------------------------------------------------------------------------------ places

constexpr float kReferenceWidth = 19200, kReferenceHeight = 10800; ///< twips

/// From the reference slide to that of the document; small differences don't count.
static QSizeF slideScale(ISlideBase *owner)
{
    constexpr int FixedSize = 101; // nothing is scaled for slides of this kind
    IPresentation *presentation = owner ? owner->getPresentation() : nullptr;
    IPageSetup *page = presentation ? presentation->pageSetup() : nullptr;
    int kind = FixedSize;
    float width = kReferenceWidth, height = kReferenceHeight;
    // The order matters: the sizes are read once the kind is known not to be the fixed one. A
    // missing owner, presentation or page setup, or a getter that fails, ends in a scale of 1.
    if (!page || FAILED(page->getSlideSizeKind(&kind)) || kind == FixedSize || FAILED(page->getSlideWidth(&width))
        || FAILED(page->getSlideHeight(&height)))
        return { 1, 1 };
    // Each side is judged alone. A slide of 14400 by 10800 twips gives 0.75 and 1, so shapes get
    // narrower but not lower; one 21000 wide gives 1.09, which is within the tenth and becomes 1.
    const auto factor = [](double value) { return std::abs(value - 1) > 0.1 ? value : 1.0; };
    return { factor(width / kReferenceWidth), factor(height / kReferenceHeight) };
}

void scaleToSlideSize(ISlideBase *owner, QPointF *position, QSizeF *size)
{
    const QSizeF scale = slideScale(owner);
    if (position)
        *position = { position->x() * scale.width(), position->y() * scale.height() };
    if (size)
        *size = { size->width() * scale.width(), size->height() * scale.height() };
}

void placeLayoutPlaceholderAtDefault(ISlideBase *layout, VynIndividualShape *shape)
{
    // The master is what the layout follows; without one there is nothing to compare with and the
    // shape stays as it is.
    ISlideBase *master = layout ? layout->getFollowedSlide() : nullptr;
    if (!master || !shape || !shape->isPlaceholder())
        return;
    static constexpr struct {
        PlaceholderType type;
        Xfrm place;
    } places[] = {
        { PlaceholderTitle, { 838200, 365125, 10515600, 1325563 } },
        { PlaceholderBody, { 838200, 1825625, 10515600, 4351338 } },
        { PlaceholderCenterTitle, { 1524000, 1122363, 9144000, 2387600 } },
        { PlaceholderSubtitle, { 1524000, 3602038, 9144000, 1655762 } },
        { PlaceholderDate, { 838200, 6356350, 2743200, 365125 } },
        { PlaceholderSlideNumber, { 8610600, 6356350, 2743200, 365125 } },
        { PlaceholderFooter, { 4038600, 6356350, 4114800, 365125 } },
    };
    // The comparison with PlaceholderHeader relies on the numeric order of the enum: types from
    // there on look for a body on the master.
    const PlaceholderType type = shape->placeholderType();
    // What the master has for this kind.
    const PlaceholderType above = type == PlaceholderCenterTitle        ? PlaceholderTitle
        : type == PlaceholderSubtitle || type >= PlaceholderHeader      ? PlaceholderBody
                                                                        : type;
    // Centre titles and subtitles lie elsewhere than the master's title and body, so they get a
    // place even when the master has those.
    const bool ownPlace = type == PlaceholderCenterTitle || type == PlaceholderSubtitle;
    if (GetPlaceholderShape(master, above)) {
        if (!ownPlace)
            return;
    } else {
        // With no shape on the master to take an outline from, the placeholder needs one of its
        // own.
        shape->setPresetGeometry(drawing::ShapeRect);
    }
    // A kind that the table doesn't list keeps its place. A centre title on a slide 14400 twips
    // wide starts at 1524000 * 0.75 = 1143000 and is 6858000 wide.
    for (const auto &[kind, place] : places) {
        if (kind != (ownPlace ? type : above))
            continue;
        QPointF position(place.x, place.y);
        QSizeF size(place.cx, place.cy);
        scaleToSlideSize(layout, &position, &size);
        shape->setOffset(position);
        shape->setExtents(size);
    }
}

void addNotesBodyPlaceholder(ISlideBase *notesPage)
{
    // For a page of this size, twips.
    constexpr float width = 11188, height = 16118;
    // These start at the reference size, so a getter that writes nothing leaves the scale at 1.
    // The presentation and its page setup must exist, as neither is checked.
    float pageWidth = width, pageHeight = height;
    IPageSetup *page = notesPage->getPresentation()->pageSetup();
    page->getNotesWidth(&pageWidth);
    page->getNotesHeight(&pageHeight);
    // Unlike slides, notes pages have no tolerance: any difference from the reference size counts.
    const double x = pageWidth / width, y = pageHeight / height;
    const Xfrm place { 685800 * x, 4400550 * y, 5486400 * x, 3600450 * y };
    LayoutCreator::BuildOneShape(notesPage, -1, { PlaceholderBody, PlaceholderQuarter }, &place, { 1, PhTextType::None });
}
