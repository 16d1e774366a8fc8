#pragma once
// Texts of documents that Word wrote from 1997 to 2003.
#include <QByteArray>
#include <QString>

#include <vector>

struct WordParagraph {
    QString text;
    QString styleName; ///< built-in ones have their English name in every language
    int outlineLevel = -1; ///< its own; 9: body text, -1: that of its style
};
/// Of the main text, without notes, headers and text boxes. Empty for other files, encrypted and older ones.
std::vector<WordParagraph> readWordFile(const QByteArray &file);
