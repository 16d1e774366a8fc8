#pragma once
#include "vyn/show/player/slide_parts.h"

class QPainter;

/// From where an object lies to where animations have brought it, in units of the page.
QTransform wayOfObject(const ObjectLook &look, const QRectF &place, const QSizeF &page);
/// Paints a part as it looks at one moment. place: of its object, in parts of the page; page: in units of the painter.
/// While its numbers count up: the one that the part begins shows how far it is, its other letters nothing.
SlidePart countedPart(const SlidePart &part, double progress, const QSizeF &page, double ratio);
/// Where it is seen then, in units of the painter.
QRectF areaOfAnimatedPart(const SlidePart &part, const ObjectLook &look, const QRectF &place, const QSizeF &page, double ratio);
void paintAnimatedPart(QPainter *painter, const SlidePart &part, const ObjectLook &look, const QRectF &place, const QSizeF &page, double ratio);

struct EffectCatalogueEntry;
/// What tells an effect from the others: a star in the midst of it, or the way that it takes.
QImage effectPicture(const EffectCatalogueEntry &preset, const QSize &pixels, const QColor &color, int variant = 0);
