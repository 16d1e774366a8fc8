#pragma once
#include <QColor>
#include <QIcon>

class QPainter;
class QRectF;
struct EffectCatalogueEntry;

// kind: of KEzuEffect.
QColor colorOfEffectKind(int kind);
/// 0: on a click, 2: after the previous effect. With the previous one: none.
QIcon startKindIcon(int index);
/// The effect in that colour, or what else stands for the kind.
void paintEffectSign(QPainter *painter, const QRectF &rect, int kind, const EffectCatalogueEntry *preset = nullptr);
