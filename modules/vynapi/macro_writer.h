#pragma once
// Says in JavaScript which object or value is meant, as a macro would.
#include "core/base/variant.h"

#include <QString>

namespace script {

/// A property, whatever the object is; empty when it has none.
KVariant read(IUnknown *object, const char *property);
/// As part of a text in JavaScript.
QString literal(const QString &text);
QString literal(const KVariant &value);
/// "deck.Slides(2).Shapes("Title 1")", deck being the active presentation. Empty when no property leads there.
QString pathOf(IUnknown *object);
/// By name where that is the only one, else by number.
QString shapePath(const QString &page, IUnknown *shapes, int number);

}
