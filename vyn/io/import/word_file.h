#pragma once
// Texts of documents that Word wrote from 1997 to 2003.
#include "vyn/io/import/list_numbers.h"

struct WordParagraph {
    OutlineLine text; ///< its letters alone
    QString styleName; ///< built-in ones have their English name in every language
    int outlineLevel = -1; ///< its own; 9: body text, -1: that of its style
    int list = 0, listLevel = 0; ///< by the name that the lists have; 0: none
    bool isInTable = false, endsRow = false;
    std::vector<WordParagraph> notes {}; ///< what its marks refer to
};
/// Of the main text, without headers and text boxes. Empty for other files, encrypted and older ones.
std::vector<WordParagraph> readWordFile(const QByteArray &file, ListNumbers *lists);
