#pragma once
// Kinds of numbers as documents for word processing name them, by what each writes for one. All others are "decimal".
struct WordNumbers {
    char16_t one;
    const char *name;
};
constexpr WordNumbers kWordNumbers[] = { { u'a', "lowerLetter" }, { u'A', "upperLetter" }, { u'i', "lowerRoman" }, { u'I', "upperRoman" },
    { u'\u4E00', "chineseCounting" }, { u'\u2460', "decimalEnclosedCircle" }, { u'\u2776', "decimalEnclosedCircle" }, { u'\uFF11', "decimalFullWidth" },
    { u'\u05D0', "hebrew1" }, { u'\u0623', "arabicAlpha" }, { u'\u0915', "hindiConsonants" }, { u'\u0905', "hindiVowels" },
    { u'\u0967', "hindiNumbers" }, { u'\u0E01', "thaiLetters" }, { u'\u0E51', "thaiNumbers" } };
