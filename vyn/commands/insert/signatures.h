#pragma once
// Signatures that people drew: pictures in the folder "Signatures" beside their templates.
#include "core/base/types.h"

#include <QPointF>
#include <QStringList>

class QImage;

constexpr int SignatureDialog = 0x804A; ///< user data: a QImage, which gets the new one without its background

namespace signatures {

/// Whole paths, the newest first.
QStringList all();
/// Its path; empty when it can't be kept.
QString AddSignature(const QImage &picture);
/// On the slide that is shown, selected, as one undo step. centre: points; null: the middle of the slide.
HRESULT insert(const QString &path, const QPointF *centre = nullptr);

}
