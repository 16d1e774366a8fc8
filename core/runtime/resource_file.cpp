/*
 * Leaves absolute paths alone and puts relative ones under the resources folder.
 */
#include "core/runtime/resource_file.h"

#include "core/runtime/dirs.h"

#include <QDir>

QString appResourceFile(const QString &relative)
{
    return QDir::isAbsolutePath(relative) ? relative : zrt::dirs::resources() + QLatin1Char('/') + relative;
}
