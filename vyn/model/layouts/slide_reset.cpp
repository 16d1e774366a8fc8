/*
 * Puts the placeholders of a slide back to what their layout gives them, while their contents
 * stay. resetSlide notes places and the shapes made for drawing, applies the slide's own layout
 * again, clears the other placeholders, and then returns noted places where the layout has none.
 * The notes must precede the layout change, and reading sides must follow the clearing, since that
 * removes alignment.
 */
#include "vyn/model/layouts/slide_reset.h"

#include "core/drawing/connector.h"
#include "core/layer/change_hints.h"
#include "core/text/font_info.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/layouts/drawn_on_pictures.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/layouts/kept_shapes.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/layouts/reading_side.h"
#include "vyn/model/shapes/fit_text.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/release_placeholder.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"

#include <set>
#include <vector>

static void resetFrame(drawing::AbstractTextFrame *frame)
{
// Each attribute is tested before it is reset, so one that the frame does not state is left
// untouched.
#define RESET(Name)                                                                                                    \
    if (frame->test##Name())                                                                                           \
    frame->reset##Name()
    RESET(TextAnchorType);
    RESET(TextAnchorCenter);
    RESET(VerticalType);
    RESET(TextWrap);
    RESET(AutoFit);
    RESET(FontScale);
    RESET(LineSpaceReduction);
    RESET(Column);
    RESET(ColumnSpacing);
    RESET(TextFrameRotation);
    RESET(TextInset);
    RESET(TxWarpGeometry);
#undef RESET
}

/// Levels, languages and links are contents.
static void resetText(AbstractTextStream *text)
{
    IKFontInfo(TextTarget({ wholeText(text->GetTextFrame()) })).ClearFormats();
    // The zeros are no new values: with TxRemoveIds the bag only names the properties to take off
    // the paragraphs.
    zav::KPropertyBagRef looks(getDefaultParaPropTable());
    for (const uint32_t id : { Pap::OwnBulletChar, Pap::OwnBulletFont, Pap::OwnBulletColor, Pap::OwnBulletSize,
             Pap::BulletChar, Pap::ListType, Pap::ListId, Pap::BulletSize, Pap::BulletColor, Pap::BulletFont,
             Pap::LineSpacing, Pap::SpaceBefore, Pap::SpaceAfter, Pap::Alignment, Pap::BaselineAlign, Pap::LeftIndent,
             Pap::FirstIndent, Pap::TabStops, Pap::RightIndent, Pap::BulletSizeFollowsText })
        looks.set(id, 0);
    text->SetParaProp({ 0, text->GetLength() }, looks.get(), TxRemoveIds, 0, 0);
}

void resetLetters(VynIndividualShape *placeholder)
{
    auto *text = placeholder->textFrame() ? dynamic_cast<KTextStreamBase *>(placeholder->textFrame()->textstream()) : nullptr;
    if (!text)
        return;
    resetText(text);
    if (text->GetTextBoxStyles())
        text->SetTextBoxStyles(nullptr);
}

static void resetPlaceholder(VynIndividualShape *shape)
{
    constexpr unsigned hints = ChangeHint::Fill | ChangeHint::Outline | ChangeHint::Effects | ChangeHint::Geometry;
    shape->notifyModelChanging(hints);
    // Pictures, tables and charts keep what is theirs; they only go back into their place.
    if (!shape->isPicture() && !shape->hasGraphicData() && !shape->hasMedia()) {
        shape->removeTransform2D();
        shape->removeGeometry2D();
        shape->removeFill();
    }
    shape->removeOutline();
    shape->removeEffects();
    shape->removeScene3D();
    shape->removeShape3D();
    shape->removeStyle();
    shape->notifyModelChanged(hints);
    drawing::AbstractTextFrame *frame = shape->textFrame();
    if (!frame)
        return;
    resetFrame(frame);
    if (frame->textstream())
        resetText(frame->textstream());
    // Fitting depends on letter sizes, insets and columns, so it follows their reset.
    fitText(shape);
}

HRESULT resetSlide(ISlide *slide)
{
    const KeptShapes kept(slide);
    std::vector<std::pair<VynIndividualShape *, drawing::Transform2D>> places;
    std::set<VynIndividualShape *> drawnFor; ///< titles of ready-made slides stand on a coloured field, and can be read only there
    for (VynIndividualShape *shape : slidePlaceholders(slide)) {
        // Copied by value, because the reset may remove the transform that the pointer leads to.
        if (const drawing::Transform2D *place = shape->transform2DFetcher())
            places.emplace_back(shape, *place);
        if (isMadeForDrawing(slide, shape))
            drawnFor.insert(shape);
    }
    auto *layout = dynamic_cast<ISlideLayout *>(slide->getFollowedSlide());
    // Giving the slide the layout it already has brings back deleted placeholders. If this fails,
    // no look has been cleared yet.
    const HRESULT hr = changeSlideLayout(slide, layout);
    if (FAILED(hr))
        return hr;
    const auto hasPlace = [layout](const VynIndividualShape *shape) {
        // A shape that follows nothing counts as having a place, and so do date, number and
        // footer. Otherwise what it follows must belong to this very layout.
        const VynIndividualShape *source = shape->follow();
        return !source || source->getSlideBase() == layout || isHeaderFooterPlaceholder(shape);
    };
    for (VynIndividualShape *shape : slidePlaceholders(slide)) {
        if (drawnFor.count(shape))
            continue;
        resetPlaceholder(shape);
        auto *text = shape->textFrame() ? dynamic_cast<KTextStreamBase *>(shape->textFrame()->textstream()) : nullptr;
        if (text && text->GetTextBoxStyles() && hasPlace(shape))
            text->SetTextBoxStyles(nullptr);
        takeLookOfPrompt(shape);
    }
    const DrawnOnPictures drawn(slide);
    // What the layout has no place for would lie on what it has one for.
    for (const auto &[shape, place] : places) {
        // The layout change can take a shape off the slide, so its parent is asked first. Two
        // kinds get the noted place back: those without a place in the layout, whose transform may
        // have been removed above, and those left out of the reset, except date, number and
        // footer.
        if (shape->getParent() && (!hasPlace(shape) || (drawnFor.count(shape) && !isHeaderFooterPlaceholder(shape))))
            shape->setTransform2D(place);
    }
    // Sets a side only where alignment is inherited, which is the state that the clearing above
    // leaves behind.
    takeReadingSide(slide);
    drawn.follow();
    // Connectors are updated last, when the shapes they hold on to have their final places.
    for (VynIndividualShape *shape : slidePlaceholders(slide))
        KConnectHelper2::UpdateAllConnections(shape);
    return S_OK;
}
