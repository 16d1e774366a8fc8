#pragma once
// Samples of layouts, colours, themes and diagrams, painted without any document.
#include "core/base/types.h"

#include <QRectF>
#include <QString>

class QPainter;
struct IColorSchemeData;
namespace drawing {
class SchemeColorInterpreter;
}

namespace KVYN_DrawUtil {

/// As scripts call it: 1 is "vyLayoutTitle". Empty for numbers that aren't in use.
QString LayoutName(int layout);
/// Where titles, texts and objects of a layout lie.
HRESULT DrawLayoutIcon(QPainter *painter, const QRectF &rect, int layout);

/// A slide in the eight colours of an old scheme: title, text, a shape with its shadow, columns.
HRESULT DrawSchemePreview(QPainter *painter, const QRectF &rect, IColorSchemeData *scheme);
/// The same for the colours of a theme.
HRESULT DrawThemePreview(
    QPainter *painter, const QRectF &rect, const drawing::SchemeColorInterpreter &colors, bool decorated = false);

/// One of the looks that older programs had for diagrams (DiagramKind, diagramStyleAt), at the painter's origin. Draws
/// nothing when there is none.
void DrawDiagramStyle(QPainter *painter, const QSizeF &size, int kind, int index, const drawing::SchemeColorInterpreter &colors);

}
