#pragma once
// Samples of layouts, colours, themes and diagrams, painted without any document.
#include "core/base/types.h"

#include <QRectF>
#include <QString>

class QBrush;
class QColor;
class QPainter;
class QPen;
struct IColorSchemeData;
namespace drawing {
class Fill;
class SchemeColorInterpreter;
}

namespace KVYN_DrawUtil {

/// As scripts call it: 1 is "vyLayoutTitle". Empty for numbers that aren't in use.
QString LayoutName(int layout);
/// Where titles, texts and objects of a layout lie.
HRESULT DrawLayoutIcon(QPainter *painter, const QRectF &rect, int layout);

/// A slide in the eight colours of an old scheme: title, text, a shape with its shadow, columns. Without a background it has
/// that of the scheme.
HRESULT DrawSchemePreview(QPainter *painter, const QRectF &rect, IColorSchemeData *scheme, const drawing::Fill *background = nullptr);
/// The same for the colours of a theme. A background shows when it has one colour.
HRESULT DrawThemePreview(QPainter *painter, const QRectF &rect, const drawing::SchemeColorInterpreter &colors, bool decorated = false,
    const drawing::Fill *background = nullptr);

// Single colours of these samples, for whoever paints others. A colour that the scheme lacks fails and leaves all as it was.
HRESULT SetShadowBrushPen(IColorSchemeData *scheme, QBrush *brush, QPen *pen);
HRESULT GetTitleColor(IColorSchemeData *scheme, QColor *color);
HRESULT GetTextColor(IColorSchemeData *scheme, QColor *color);
/// Four; those before the first that is missing are written.
HRESULT GetFillAndAccentColors(IColorSchemeData *scheme, QColor *colors);
HRESULT SetFillBrush(IColorSchemeData *scheme, QBrush *brush);
HRESULT SetAccent1BrushPen(const drawing::SchemeColorInterpreter &theme, QBrush *brush, QPen *pen);
HRESULT SetAccent2Brush(const drawing::SchemeColorInterpreter &theme, QBrush *brush);

/// One of the looks that older programs had for diagrams (DiagramKind, diagramStyleAt), at the painter's origin. Draws
/// nothing when there is none.
void DrawDiagramStyle(QPainter *painter, const QSizeF &size, int kind, int index, const drawing::SchemeColorInterpreter &colors);

}
