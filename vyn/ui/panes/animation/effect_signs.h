#pragma once
#include <QColor>

class QPainter;
class QRectF;

// kind: of AnimationEffect.
QColor colorOfEffectKind(int kind);
/// A star in that colour, or what else stands for the kind.
void paintEffectSign(QPainter *painter, const QRectF &rect, int kind);
