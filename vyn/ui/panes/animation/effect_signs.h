#pragma once
#include <QColor>

class QPainter;
class QRectF;
struct AnimationPreset;

// kind: of KEzuEffect.
QColor colorOfEffectKind(int kind);
/// The effect in that colour, or what else stands for the kind.
void paintEffectSign(QPainter *painter, const QRectF &rect, int kind, const AnimationPreset *preset = nullptr);
