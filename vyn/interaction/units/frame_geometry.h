#pragma once
// How the frame around a unit and what lies in it follow the pointer. Twips of the drawing.
#include <QRectF>

namespace beautify {

/// As HitShapeCode; HitShapeBody moves.
using FrameHandle = int;

/// The frame of a diagram: never smaller than people could grab, never turned over.
QRectF dragRect(const QRectF &frame, FrameHandle handle, const QPointF &way);
/// Of pictures placed together: corners keep the proportions.
QRectF dragRectKeepRatio(const QRectF &frame, FrameHandle handle, const QPointF &way);
/// A diagram within its frame keeps its proportions. It grows as far as the frame does, and gives way before it shrinks.
QRectF followContent(const QRectF &content, const QRectF &frameBefore, const QRectF &frame, FrameHandle handle);
/// Where a part of `from` lies when that is stretched to `to`.
QRectF mapRect(const QRectF &part, const QRectF &from, const QRectF &to);

}
