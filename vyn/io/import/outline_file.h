#pragma once
#include <QString>

#include <utility>
#include <vector>

/// A title (level 0), what stands below one, or what is for the speaker alone.
struct OutlineLine {
    static constexpr int Notes = -1;
    int level = 0;
    QString text;
    int numbering = 0, number = 0; ///< its style, and the number that stands before the text; 0: none
    std::vector<std::pair<int, int>> struck {}; ///< where words are struck out, and how many letters
};

/// Headings of a document for word processing with the text below them, or lines that begin with tabs. What is too much for
/// a slide becomes notes. A document without headings gives titles alone. Empty when nothing could be read.
std::vector<OutlineLine> readOutlineFile(const QString &path);
