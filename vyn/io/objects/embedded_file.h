#pragma once
// Files of other programs that lie in a presentation, behind a shape with a picture of them.
#include "core/base/types.h"

#include <QByteArray>
#include <QString>

namespace drawing {
class AbstractShape;
}

struct EmbeddedFile {
    QString name; ///< its ending tells what can open it; of a linked file the whole path
    QByteArray bytes;
    bool isLinked = false;
};

bool hasEmbeddedFile(const drawing::AbstractShape *shape);
/// Without a name when only the program that made it can tell what it is.
EmbeddedFile embeddedFile(const drawing::AbstractShape *shape);
/// Another version of the same file. Belongs into a transaction.
HRESULT replaceEmbeddedFile(drawing::AbstractShape *shape, const QByteArray &bytes);
/// Puts it behind a picture, which stands for it from now on.
void embedFile(drawing::AbstractShape *picture, const EmbeddedFile &file);
