/*
 * Joins a relative name to the program's resource folder, without checking that the file exists.
 */
#include "core/app/application/resource_file.h"

#include "core/runtime/dirs.h"

QString appResourceFile(const QString &relative)
{
    return zrt::dirs::resources() + QLatin1Char('/') + relative;
}
