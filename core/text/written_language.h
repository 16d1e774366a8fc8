#pragma once
// Languages and the letters that write them. Languages are numbered as in files (0x0409).
#include <QString>

#include <functional>
#include <vector>

/// Tells its script where it isn't the usual one: "sr_Latn_RS". Empty for unknown languages.
QByteArray localeOfLanguage(int language);
bool runsToLeft(int language);
/// Of each character of a line, which may hold words of both directions, whether it stands among those that run to the left.
/// isReadToLeft: how the line itself runs.
std::vector<bool> charactersToLeft(const QString &line, bool isReadToLeft);
/// Whether it is written in that script ("Arab").
bool isWrittenIn(int language, const char *script);
/// Whether that language has all these letters. Signs and digits belong to all, and unknown languages have any letter.
bool isWrittenWith(int language, const QString &letters);
/// The same for the name of a locale.
bool isWrittenWith(const QByteArray &locale, const QString &letters);
/// Here, foreign names may bring letters along, such as a P into Arabic.
bool mayBeWrittenWith(int language, const QString &letters);
/// The language that most of the letters belong to; 0 for Latin ones, which say nothing.
/// isLikely: chooses among languages that fit equally well, such as Russian and Ukrainian for "карта".
int languageOfLetters(const QString &letters, const std::function<bool(int)> &isLikely = [](int) { return true; });
