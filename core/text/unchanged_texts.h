#pragma once

/// While it lives nobody changes a text, though many ask what the letters of a range have in common, as all buttons do that
/// show it. Then long ranges are read once.
class UnchangedTexts {
public:
    UnchangedTexts();
    ~UnchangedTexts();
    UnchangedTexts(const UnchangedTexts &) = delete;
    UnchangedTexts &operator=(const UnchangedTexts &) = delete;
    static bool isAlive();
};
