#pragma once
// Drawings that stand in the markup of a page itself.
#include <QByteArray>
#include <QString>

#include <functional>

/// The drawing that begins at `open` as an element of a picture with all that it uses. `end` answers where it ends. Empty for
/// what is only a sign beside a text. pictureAt: the bytes behind an address; none for what can't be had.
QString drawingAsPicture(const QString &markup, int open, const std::function<QByteArray(const QString &address)> &pictureAt, int *end);
