#pragma once
#include "core/text/text_ids.h"
#include "vyn/model/shapes/placeholder.h"
#include "vyn/model/text/text_frame.h"

struct IKTextStyles;

/// The text frame of a placeholder. Whatever it does not set itself it shows as the placeholder of the layout or master
/// does that it follows; so with each format of its text, which in the end comes from the master's text styles.
/// Only the results of fitting its own text are never inherited.
class VynPlaceholderTextFrame : public VynTextFrame {
public:
    bool isPlaceHolder() const override;
    bool isPlaceHolderTitleOrSubTitle() const override;
    PlaceholderType placeholderType() const;
    /// Null when it follows none with a text frame.
    drawing::AbstractTextFrame *follow() const;

    QList<zav::KStyleSheet *> getTextStyleSheets() override;
    /// The part of the master's text styles that this text follows.
    TextStyleType getTxStylesType() const;
    IKTextStyles *getSldMasterTxStyles() const;
    zav::KStyleSheet *getMasterStyleSheet() const;

    using VynTextFrame::verticalType;
    QMargins textInset() const override;
    drawing::PresetShapeType textShapeType() const override;
    const drawing::Geometry2D *txWarpGeometry() const override;

#define INHERITED(Type, getter) Type getter() const override;
    INHERITED(drawing::TextAnchoringType, textAnchorType)
    INHERITED(bool, textAnchorCenter)
    INHERITED(drawing::TextVerticalType, verticalType)
    INHERITED(drawing::TextWrapEnum, textWrap)
    INHERITED(drawing::TextAutoFit, autoFit)
    INHERITED(int, column)
    INHERITED(int, columnSpacing)
    INHERITED(bool, columnRightToLeft)
    INHERITED(drawing::TextHorOverflowEnum, horOverflow)
    INHERITED(drawing::TextVerOverflowEnum, verOverflow)
    INHERITED(drawing::Angle, textFrameRotation)
    INHERITED(bool, rotateText)
    INHERITED(bool, upRight)
    INHERITED(bool, lineSpacing)
    INHERITED(bool, paraSpacing)
    INHERITED(bool, antiAlias)
    INHERITED(bool, fromWordArt)
    INHERITED(bool, flatText)
    INHERITED(int, flatTextZPos)
    INHERITED(drawing::Scene3D, textFrameScene3D)
    INHERITED(drawing::Shape3D, shape3DProperties)
#undef INHERITED

protected:
    KTextStreamBase *createTextStream(IKDataLayer *layer) override;
};
