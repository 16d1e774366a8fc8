#pragma once
// Pictures that are lists of drawing commands: the classic and the enhanced format.
#include <QByteArray>
#include <QRectF>

class QPainter;

namespace zpt {

/// Paints the whole picture into target, in the painter's coordinates. False when nothing could be painted.
/// Damaged files paint what comes before the damage.
bool playMetafile(QPainter *painter, const QByteArray &bytes, const QRectF &target);

/// The Unicode character for a code (0x20 to 0xFF) of a symbol font, 0 when there is none. The text library, which lies
/// above, knows them and registers the function.
using SymbolCharacter = uint32_t (*)(const QString &font, uint32_t code);
void setSymbolCharacters(SymbolCharacter function);
/// The installed family that shows a font's letters.
using FamilyOf = QString (*)(const QString &font);
void setFamilyOf(FamilyOf function);

}
