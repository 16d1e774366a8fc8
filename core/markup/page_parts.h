#pragma once
#include <QString>

namespace opc {

/// Slides, notes, layouts and masters, by the content type of their part. Others may lead to them by whatever way: they are no part of those, and
/// go when people delete them.
bool isPagePart(const QString &contentType);

}
