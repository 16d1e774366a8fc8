#pragma once
#include <QString>

/// Full path of one of the program's own data files, such as "res/skin/light.json".
QString appResourceFile(const QString &relative);
