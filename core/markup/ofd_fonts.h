#pragma once
#include <QHash>
#include <QSet>
#include <QString>

#include <memory>
#include <vector>

class QFontEngine;

namespace zpt {

/// The fonts of a document, each cut down to the letters that its pages show.
class OfdFonts {
public:
    OfdFonts();
    ~OfdFonts();

    /// What draws a face, and how its glyphs are called in text.
    struct Face;
    /// Null for what can't go into a document: then letters are drawn as outlines.
    Face *find(QFontEngine *engine);
    /// Marks it as used.
    static QString characterOf(Face *face, unsigned glyph);

    struct File {
        QString family;
        bool isBold, isItalic;
        QByteArray font; ///< empty when the document only names it
    };
    /// In the order of the numbers that numberOf() gives.
    std::vector<File> files(bool areEmbedded) const;
    static int numberOf(const Face *face);

private:
    std::vector<std::unique_ptr<Face>> m_faces;
    QHash<QByteArray, Face *> m_known; ///< null: not allowed
};

}
