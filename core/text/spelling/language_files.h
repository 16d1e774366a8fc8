#pragma once
#include <QStringList>

/// The one of these names ("en_US", "de_DE_frami") that serves a language (a system number, 0: the program's) best; empty
/// when none is of that language.
QString bestForLanguage(int language, const QStringList &names);

/// Those that may judge how words of the language are spelled: to an American dictionary "colour" is wrong.
QStringList spelledLike(int language, const QStringList &names);
