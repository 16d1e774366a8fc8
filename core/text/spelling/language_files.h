#pragma once
#include <QStringList>

/// The one of these locale names ("en_US") that serves a language (a system number, 0: the program's) best; empty when
/// none is of that language.
QString bestForLanguage(int language, QStringList names);
