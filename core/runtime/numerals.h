#pragma once
#include <QString>

/// Counted numbers as people write them. All take numbers from 1; what a system can't write comes in plain digits.
namespace numerals {

QString letters(int n, char16_t first = u'a', int count = 26); ///< a … z, aa, bb …
QString roman(int n); ///< in small letters
QString digits(int n, char16_t zero); ///< with another script's digits
QString chinese(int n); ///< 23 = two ten three
QString circled(int n, char16_t first = 0x2460);
QString inOrder(int n, const char16_t *names, int count); ///< one sign for each, again from the start after the last
QString thaiLetters(int n);

/// The systems that number formats name as [dbnumN]: 0 digits, 4 and 5 Roman, 6 and 7 letters, 16 circled …
QString byCode(int code, int n);

}
