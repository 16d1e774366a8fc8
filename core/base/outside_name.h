#pragma once
#include <QString>

/// What a server or a stranger's document calls a file, as a name for people's own folders: without other folders, signs that hide what kind it is or
/// that dialogs take out, and dots that would make it a hidden file. Settings are such, and some run at the next login.
QString nameFromOutside(const QString &name);
