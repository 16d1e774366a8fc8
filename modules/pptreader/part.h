#pragma once
// A part of the package that a binary presentation is turned into, while it is written.
#include "core/markup/package.h"
#include "core/markup/xml_writer.h"
#include "modules/pptreader/deck.h"

namespace ppt {

/// What all parts share.
struct Conversion {
    Conversion(const Deck &deck, opc::PackageWriter &package)
        : deck(deck)
        , package(package)
    {
    }
    const Deck &deck;
    opc::PackageWriter &package;
    QHash<int, QString> pictures; ///< parts by number in the store; empty for those that are damaged
    QHash<uint32_t, QString> slides; ///< parts by id of the slide
};

class Part {
public:
    /// The page's own colours resolve what can't refer to the theme.
    Part(Conversion &conversion, const QString &name, const ColorScheme &colors);

    /// The id of a relationship; `target` is the name of a part, or an address outside.
    QString relate(const char *type, const QString &target, bool external = false);
    /// The id of the relationship to a picture of the store; empty when there is none.
    QString relatePicture(int number);
    QString relatePicture(const QByteArray &bytes, const char *extension, const char *contentType);
    /// Adds the part to the package.
    void finish(const char *contentType);

    /// A colour of text, or of the theme's eight.
    void writeTextColor(uint32_t color);
    int nextShapeId() { return m_lastShapeId++; }
    QHash<uint32_t, int> shapeIds; ///< of the shapes written so far, by the number that they had

    Conversion &all;
    const Deck &deck;
    const QString name;
    const ColorScheme colors;
    xml::Writer w;

private:
    opc::Relationships m_relationships;
    int m_lastShapeId = 2;
};

extern const char *const kSchemeNames[8];

}
