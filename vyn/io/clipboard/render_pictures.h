#pragma once
#include <QImage>

struct CopiedLinks;

/// The first slide of a copied package, half as large as it is: few want a slide to fill a page. onlyShapes: what lies on
/// it, with nothing behind.
QImage renderClipboardSlidesPackage(const QByteArray &package, const CopiedLinks &links, bool onlyShapes);
/// The same as a file of commands: "svg", "emf" or "wmf".
QByteArray drawCopied(const QByteArray &package, const CopiedLinks &links, bool onlyShapes, const QByteArray &format);
/// A copied shape lies over the words or the picture of another: a drawing would still hold them whole.
bool isSomethingCovered(const QByteArray &package);
