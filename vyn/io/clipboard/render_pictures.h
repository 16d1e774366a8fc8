#pragma once
#include <QImage>

/// The first slide of a copied package; onlyShapes: what lies on it, with nothing behind.
QImage renderCopied(const QByteArray &package, bool onlyShapes);
/// The same as a file of commands: "svg", "emf" or "wmf".
QByteArray drawCopied(const QByteArray &package, bool onlyShapes, const QByteArray &format);
