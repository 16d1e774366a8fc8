#pragma once
#include <QString>

#include <vector>

/// A title (level 0) or what stands below one.
struct OutlineLine {
    int level = 0;
    QString text;
};

/// Headings of a document for word processing, or lines that begin with tabs. A document without headings gives titles
/// alone. Empty when nothing could be read.
std::vector<OutlineLine> readOutlineFile(const QString &path);
