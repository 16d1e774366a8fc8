/*
 * Lets a placeholder's text frame answer for what it does not set by asking the frame that its
 * shape follows. The getters for the arrangement go up that chain step by step until a frame has
 * the value. Style sheets are gathered along the whole chain instead, and end with one of the
 * master or the default one. This class keeps no copy of what it finds, so each call walks the
 * chain again.
 */
#include "vyn/model/text/placeholder_text_frame.h"

#include "core/text/text_styles.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/titles.h"
#include "vyn/model/text/text_stream.h"

using drawing::AbstractTextFrame;

// Null when the parent is a shape of another class; each caller below has an answer for that.
static VynIndividualShape *shapeOf(const VynPlaceholderTextFrame *frame)
{
    return dynamic_cast<VynIndividualShape *>(frame->getParent());
}

/// A shape may stop being a placeholder; then its text is like any other.
bool VynPlaceholderTextFrame::isPlaceHolder() const
{
    const VynIndividualShape *shape = shapeOf(this);
    return shape && shape->isPlaceholder();
}

// Without a shape this says PlaceholderObject, so ask isPlaceHolder() first where the difference
// matters, as getTxStylesType() does.
PlaceholderType VynPlaceholderTextFrame::placeholderType() const
{
    const VynIndividualShape *shape = shapeOf(this);
    return shape ? shape->placeholderType() : PlaceholderObject;
}

bool VynPlaceholderTextFrame::isPlaceHolderTitleOrSubTitle() const
{
    const PlaceholderType type = placeholderType();
    return isTitleType(type) || type == PlaceholderSubtitle;
}

AbstractTextFrame *VynPlaceholderTextFrame::follow() const
{
    VynIndividualShape *shape = shapeOf(this);
    // A layout may leave the text to its master.
    while (shape && (shape = shape->follow())) {
        // The nearest frame is taken even if it sets nothing, since its own getters ask further
        // up.
        if (AbstractTextFrame *frame = shape->textFrame())
            return frame;
    }
    return nullptr;
}

// ------------------------------------------------------------------------------------------------------------- styles

TextStyleType VynPlaceholderTextFrame::getTxStylesType() const
{
    ISlideBase *slide = getSlideBase();
    // The page is asked before the placeholder: on notes pages and their master even a slide
    // number or a plain text box has the type of notes.
    const int page = slide ? slide->getSlideLayer()->getLayerType() : 0;
    if (page == LayerType::NotesPage || page == LayerType::NotesMaster)
        return TextTypeNotes;
    if (!isPlaceHolder())
        return TextTypeOther;
    switch (placeholderType()) {
    case PlaceholderTitle:
    case PlaceholderCenterTitle:
        return TextTypeTitle;
    case PlaceholderDate:
    case PlaceholderSlideNumber:
    case PlaceholderFooter:
    case PlaceholderHeader:
    case PlaceholderSlideImage:
        return TextTypeOther;
    // Subtitles, pictures and whatever else is not named above count as body text.
    default:
        return TextTypeBody;
    }
}

IKTextStyles *VynPlaceholderTextFrame::getSldMasterTxStyles() const
{
    ISlideBase *slide = getSlideBase();
    return slide ? slide->getMasterDataLink() : nullptr;
}

zav::KStyleSheet *VynPlaceholderTextFrame::getMasterStyleSheet() const
{
    IKTextStyles *styles = getSldMasterTxStyles();
    // Stays null when there is no slide or no master, and the callers have to expect that.
    zav::KStyleSheet *sheet = nullptr;
    if (styles)
        styles->GetStyleSheet(getTxStylesType(), &sheet);
    return sheet;
}

// The nearest comes first. With a slide, its layout and its master the order is the frames' own
// sheets of slide, layout and master, then the shapes' sheets in the same order, then the last
// one. So a list style on the master's placeholder stands before a shape's style on the slide.
QList<zav::KStyleSheet *> VynPlaceholderTextFrame::getTextStyleSheets()
{
    if (!isPlaceHolder())
        return VynTextFrame::getTextStyleSheets();
    QList<zav::KStyleSheet *> sheets, shapeSheets;
    for (AbstractTextFrame *frame = this; frame;) {
        if (zav::KStyleSheet *own = frame->getTextFrameStyleSheet())
            sheets.append(own);
        if (zav::KStyleSheet *ofShape = frame->getShapeTextStyleSheet())
            shapeSheets.append(ofShape);
        // A frame of another class ends the walk, after its own sheets have been taken.
        auto *placeholder = dynamic_cast<VynPlaceholderTextFrame *>(frame);
        frame = placeholder ? placeholder->follow() : nullptr;
    }
    sheets += shapeSheets;
    // Headers and footers end in the default text styles and pass over those of the master.
    zav::KStyleSheet *last = isHeaderFooterType(placeholderType()) ? getDefaultTextStyleSheet() : getMasterStyleSheet();
    if (last)
        sheets.append(last);
    return sheets;
}

// The type is written into the stream once, as page and placeholder are at this moment. When no
// atom can be made, the result is the null from above.
KTextStreamBase *VynPlaceholderTextFrame::createTextStream(IKDataLayer *layer)
{
    KVynPlaceholderTextStream *stream = nullptr;
    if (SUCCEEDED(zav::createAtom(layer, &stream)))
        stream->setTextHeader(getTxStylesType());
    return stream;
}

// -------------------------------------------------------------------------------------------------------- arrangement

// Each frame along the chain answers by the same rule, so the value comes from the first one that sets it.
#define INHERITED(Type, getter, Name)                                                                                  \
    Type VynPlaceholderTextFrame::getter() const                                                                       \
    {                                                                                                                  \
        const AbstractTextFrame *followed = test##Name() ? nullptr : follow();                                         \
        return followed ? followed->getter() : VynTextFrame::getter();                                                 \
    }

// If only the master sets the anchor, the slide's frame asks the layout's and that one the
// master's, where the test holds and VynTextFrame gives the value. If no frame sets it, the last
// one in the chain answers with what VynTextFrame has. The last two entries share one test, so
// that shape type and geometry come from the same frame.
INHERITED(drawing::TextAnchoringType, textAnchorType, TextAnchorType)
INHERITED(bool, textAnchorCenter, TextAnchorCenter)
INHERITED(drawing::TextVerticalType, verticalType, VerticalType)
INHERITED(drawing::TextWrapEnum, textWrap, TextWrap)
INHERITED(drawing::TextAutoFit, autoFit, AutoFit)
INHERITED(int, column, Column)
INHERITED(int, columnSpacing, ColumnSpacing)
INHERITED(bool, columnRightToLeft, ColumnRightToLeft)
INHERITED(drawing::TextHorOverflowEnum, horOverflow, HorOverflow)
INHERITED(drawing::TextVerOverflowEnum, verOverflow, VerOverflow)
INHERITED(drawing::Angle, textFrameRotation, TextFrameRotation)
INHERITED(bool, rotateText, RotateText)
INHERITED(bool, upRight, UpRight)
INHERITED(bool, lineSpacing, LineSpacing)
INHERITED(bool, paraSpacing, ParaSpacing)
INHERITED(bool, antiAlias, AntiAlias)
INHERITED(bool, fromWordArt, FromWordArt)
INHERITED(bool, flatText, FlatText)
INHERITED(int, flatTextZPos, FlatTextZPos)
INHERITED(drawing::Scene3D, textFrameScene3D, TextFrameScene3D)
INHERITED(drawing::Shape3D, shape3DProperties, Shape3DProperties)
INHERITED(drawing::PresetShapeType, textShapeType, TxWarpGeometry)
INHERITED(const drawing::Geometry2D *, txWarpGeometry, TxWarpGeometry)
#undef INHERITED

QMargins VynPlaceholderTextFrame::textInset() const
{
    // The four sides are inherited one by one, which the macro above can't do. With only the left
    // side set to 5 here and 10, 20, 30, 40 above, the result is 5, 20, 30, 40.
    const QMargins own = VynTextFrame::textInset();
    // With all four sides set there is no need to walk the chain.
    const bool complete = testTextInsetLeft() && testTextInsetTop() && testTextInsetRight() && testTextInsetBottom();
    const AbstractTextFrame *followed = complete ? nullptr : follow();
    if (!followed)
        return own;
    // The frame above has already filled its own gaps from further up.
    const QMargins above = followed->textInset();
    return { testTextInsetLeft() ? own.left() : above.left(), testTextInsetTop() ? own.top() : above.top(),
        testTextInsetRight() ? own.right() : above.right(), testTextInsetBottom() ? own.bottom() : above.bottom() };
}
