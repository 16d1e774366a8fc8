#pragma once
#include <QByteArray>
#include <QString>

#include <vector>

/// A title (level 0), what stands below one, or what is for the speaker alone.
struct OutlineLine {
    static constexpr int Notes = -1;
    int level = 0;
    QString text;
    enum Look : char { Plain, Struck, Raised, Lowered };
    QByteArray looks {}; ///< of each letter; what is missing at the end is plain
    static constexpr char16_t NoteMark = 2; ///< stands for the number of a footnote until all are counted
    int deeper = 0; ///< levels within a list
    static constexpr int Written = -2; ///< the text begins with its number, such as "1.1.", which has so many letters
    int numbering = -1, number = 0; ///< of points, as TxListEntry::style; negative: none

    void add(const QString &letters, Look look = Plain);
    void add(const OutlineLine &other); ///< its letters alone
    Look lookAt(int letter) const { return letter < looks.size() ? Look(looks.at(letter)) : Plain; }
};

/// Headings of a document for word processing with the text below them, or lines that begin with tabs. What is too much for
/// a slide becomes notes, and so does what stands before the first heading. A document without headings gives titles alone. Empty when nothing could be read.
std::vector<OutlineLine> readOutlineFile(const QString &path);
