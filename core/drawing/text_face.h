#pragma once
// The text of a shape as drawing code sees it. The text engine above implements all of this.
#include "core/base/unknown.h"

#include <QPainterPath>
#include <QRectF>
#include <QVector>

class QPainter;
struct IKTextRange;
struct ITextStream;
struct KDrawingEnvParam;

namespace drawing {

class AbstractTextFrame;
class AbstractTextFrameProperty;
class AbstractTextframeVisual;
class IThemeAgent;

enum class TextAnchoringType { Top = 0, Middle, Bottom, Justified, Distributed };

enum class TextVerticalType {
    Horizontal = 0,
    Turned90 = 1, ///< lines turned clockwise
    Turned270 = 2,
    Stacked = 3, ///< upright letters, one below the other
    EastAsian = 4, ///< turned, but East Asian characters upright; first line at the right
    MongolianVertical = 5, ///< as EastAsian, first line at the left
    StackedRightToLeft = 6,
};

enum class TextWrapEnum { None = 0, Square = 1 };

enum class TextAutoFit { None = 0, ShrinkText = 1, ShapeToText = 2 };

enum class TextHorOverflowEnum { Overflow = 0, Clip = 1 };
enum class TextVerOverflowEnum { Overflow = 0, Ellipsis = 1, Clip = 2 };

/// Which prompt an empty text box shows.
enum class TextBoxType { None = -1, Title = 0, Subtitle = 1, Body = 2 };

/// The outline of painted text, one path for each run, in twips of the frame's visual.
struct TextPath {
    QVector<QPainterPath> paths;
};

/// What a visual lets the shape visual above it paint inside the shape's own effects.
class IDrawingService {
public:
    virtual ~IDrawingService() = default;

    /// Paints with the painter's transform as it stands; nothing by default.
    virtual void drawService(QPainter *, const KDrawingEnvParam &) { }
    /// What drawService covers, in the visual's own coordinates; empty = nothing to paint.
    virtual QRectF serviceBound() const { return QRectF(); }
    /// The painted outline, from which shadows and glows are made.
    virtual QPainterPath serviceOutline() const { return QPainterPath(); }
};

/// The frame's visual as layout and painting of its text see it. Lengths are twips.
class ITextFrameRender {
public:
    virtual ~ITextFrameRender() = default;

    virtual AbstractTextFrame *getTextFrame() const = 0;
    virtual AbstractTextframeVisual *getTextFrameVisual() = 0;
    /// The stream to be laid out; notes and outline panes answer one with formats of their own.
    virtual ITextStream *getITextStreamForRender() const = 0;
    virtual IThemeAgent *getTheme() const = 0;

    /// Size of the text area as lines see it: width and height are swapped for turned text.
    virtual QRectF getStreamPage() const = 0;
    /// False when lines only end at breaks.
    virtual bool textWarpLine() const = 0;
    virtual TextAnchoringType textAnchorType() const = 0;
    virtual TextVerticalType verticalType() const = 0;
    virtual bool isVertical() const = 0;
    /// 1.0 = sizes as stored.
    virtual double fontScale() const = 0;
    /// Taken off line spacing in per cent: 0.2 turns 100 % into 80 %.
    virtual double lineSpaceReduction() const = 0;

    /// Scrolling: how far the text is moved, 0 or negative.
    virtual QPointF getTextRenderOffset() const = 0;
    virtual void setTextRenderOffsetY(double y) = 0;
    virtual bool isRenderTextEditState() const = 0;
};

}

/// The text frame of a shape by itself. Not counted: whoever keeps it longer than a call holds the shape.
struct IKTextFrame : IUnknown {
    virtual drawing::AbstractTextFrame *textFrameObject() = 0;
    virtual drawing::AbstractTextFrameProperty *textFrameProperty() = 0;

    /// More than the final paragraph mark.
    virtual bool HasText() const = 0;
    /// The whole text is one equation.
    virtual bool IsEquation() const { return false; }
    /// A stream exists.
    virtual bool HasTextService() const = 0;
    /// Makes the stream; the argument must be null.
    virtual HRESULT AttatchText(ITextStream *text) = 0;
    /// Null until somebody needed the text. No reference.
    virtual ITextStream *GetTextStream() const = 0;
    /// A new range over the whole text without its final mark.
    virtual HRESULT GetTextRange(IKTextRange **out) = 0;

    /// Insets in twips.
    virtual HRESULT GetTextBoxPad(RECT &pad) const = 0;
    /// A side of -1 keeps its inset.
    virtual HRESULT SetTextBoxPad(const RECT &pad) = 0;
    virtual HRESULT GetMargin(RECT &margin) const = 0;
    virtual HRESULT GetOffset(RECT &offset) const = 0;

    /// 1 none, 2 centre.
    virtual HRESULT GetHorizontalAnchor(int *anchor) const = 0;
    virtual HRESULT SetHorizontalAnchor(int anchor) = 0;
    /// 1 top, 3 middle, 4 bottom; 2 and 5 count as 1 and 4.
    virtual HRESULT GetVerticalAnchor(int *anchor) const = 0;
    virtual HRESULT SetVerticalAnchor(int anchor) = 0;
    /// oldapi::ZavTextOrientation.
    virtual HRESULT GetOrientation(int *orientation) const = 0;
    virtual HRESULT SetOrientation(int orientation) = 0;
    virtual HRESULT GetWrapText(int *wrap) const = 0;
    virtual HRESULT SetWrapText(int wrap) = 0;
    /// 0 none, 1 the shape follows its text, 2 the text shrinks.
    virtual HRESULT GetAutoSize(int *mode) const = 0;
    virtual HRESULT SetAutoSize(int mode) = 0;
    virtual HRESULT AutoFit(int a, int b) = 0;
    virtual HRESULT GetShadingColor(uint32_t *color, void *reserved) const = 0;
};
Z_IID(IKTextFrame, "251A576C-5B34-4950-B5E5-C9B0C0810B4F")
