#pragma once
// A part of the package that a binary presentation is turned into, while it is written.
#include "core/markup/package.h"
#include "core/markup/xml_writer.h"
#include "modules/pptreader/deck.h"
#include "modules/pptreader/text_formats.h"

#include <QSet>

#include <algorithm>

namespace ppt {

/// How the oldest programs animated a shape: with one effect. It is made once the presentation is there.
struct OldAnimation {
    int slide = 0; ///< from 0
    int shape = 0, order = 0;
    Sound sound;
    bool stopsSound = false;
    Medium medium; ///< that the shape plays
    int slides = 1; ///< how many it goes on for
    bool isHidden = false; ///< while it doesn't play
    int effect = 0; ///< code of an entrance
    int build = 0, textUnit = 0, after = 0, delay = 0;
    uint32_t dimColor = 0;
    bool startsByItself = false;
};

/// Date, number, header and footer of a page.
struct IoHeaderFooter {
    enum Flag { Date = 1, Today = 2, FixedDate = 4, Number = 8, Header = 0x10, Footer = 0x20 };
    int flags = 0, dateFormat = 0;
    QString date, header, footer;

    IoHeaderFooter() = default;
    explicit IoHeaderFooter(const Record &record);
};
/// The type of a field with today's date.
QString dateField(int format);
/// What a field of that type shows now.
QString dateShown(const QString &type);

/// What all parts share.
struct KImporterEnv {
    KImporterEnv(const Deck &deck, opc::PackageWriter &package)
        : deck(deck)
        , package(package)
    {
    }
    const Deck &deck;
    opc::PackageWriter &package;
    QHash<const char *, QString> pictures; ///< parts by their place in the deck; empty for those that are damaged
    QHash<uint32_t, QString> sounds; ///< parts by number
    QHash<uint32_t, QString> objects; ///< the same for embedded files, which any number of shapes may show
    QHash<uint32_t, QString> slides; ///< parts by id of the slide
    TextLevels otherText; ///< that texts follow which are neither titles nor bodies
    std::vector<OldAnimation> oldAnimations;
};

/// The part of the slide that stands there, from 0.
QString slidePart(size_t index);

class Part {
public:
    /// The page's own colours resolve what can't refer to the theme.
    Part(KImporterEnv &conversion, const QString &name, const ColorScheme &colors);

    /// The id of a relationship; `target` is the name of a part, or an address outside.
    QString relate(const char *type, const QString &target, bool external = false);
    QString relateAs(const QString &wholeType, const QString &target, bool external = false);
    /// Before all others, whose ids are free ones.
    void relateUnder(const QString &id, const QString &wholeType, const QString &target);
    /// The id of the relationship to a picture of the deck; empty when there is none.
    QString relatePicture(const Record &picture);
    QString relatePicture(int number) { return relatePicture(deck.storedPicture(number)); }
    QString relatePicture(const QByteArray &bytes, const char *extension, const char *contentType);
    /// The id of the relationship to a sound of the document; empty when there is none.
    QString relateSound(uint32_t number, QString *name);
    /// Before each shape, paragraph or the like. False: the deck has cost enough, or nobody waits for it any more. steps: what
    /// the piece costs beside its markup.
    bool goesOn(size_t steps = 0);
    /// Adds the part to the package.
    void finish(const char *contentType);
    /// The same with markup that was written elsewhere.
    void finish(const char *contentType, const QByteArray &markup);

    /// A colour of text, or of the theme's eight.
    void writeTextColor(uint32_t color);
    QRgb rgbOfText(uint32_t color) const;
    int nextShapeId() { return m_nextShapeId++; }
    /// Shapes keep their ids on the page, which are the lower bits of their numbers.
    void keepShapeIds(std::vector<uint32_t> numbers)
    {
        constexpr uint32_t OfPage = 0x3FF;
        std::sort(numbers.begin(), numbers.end()); // the page's first block comes before others
        int next = m_nextShapeId;
        QSet<int> known;
        for (const uint32_t number : numbers) {
            const int id = int(number & OfPage);
            if (id < m_nextShapeId || known.contains(id))
                continue;
            known.insert(id);
            m_promised.insert(number, id);
            next = qMax(next, id + 1);
        }
        m_nextShapeId = next;
    }
    /// Of the shape with that number, also before it is written.
    int shapeId(uint32_t number)
    {
        int &id = shapeIds.contains(number) ? shapeIds[number] : m_promised[number];
        return id ? id : id = nextShapeId();
    }
    /// That shape is written now.
    int startShape(uint32_t number)
    {
        const int promised = m_promised.take(number), id = promised ? promised : nextShapeId();
        shapeIds.insert(number, id);
        return id;
    }
    /// Shapes that come later get greater ones.
    void takeShapeId(int id) { m_nextShapeId = qMax(m_nextShapeId, id + 1); }
    QHash<uint32_t, int> shapeIds; ///< of the shapes written so far, by the number that they had
    struct Animated {
        int shape;
        Record effect;
        Medium medium;
    };
    struct Docks {
        uint32_t start = 0, end = 0; ///< numbers of shapes; 0: free
        int startSite = 0, endSite = 0;
    };
    QHash<uint32_t, Docks> docks; ///< of connectors, by their numbers
    QSet<int> emptyPlaceholders; ///< ids of shapes
    std::vector<Animated> animated; ///< those that have an effect of the old kind or play something

    IoHeaderFooter headerFooter; ///< that fields of texts show
    bool lacksLayout = false; ///< that newer programs gave the slide: places and forms that they left to it stand in the records only
    bool isOnColor = false; ///< the background is neither white nor empty
    uint32_t levelColor = 0x01000000; ///< what texts have that say none of their own
    bool statesColor = false; ///< they have to say it, as they would inherit another one
    bool isTextOnFill = false; ///< nor is the shape whose text is written
    uint32_t pageGround = 0, textGround = 0; ///< what the background shows, and what lies behind the text

    KImporterEnv &all;
    const Deck &deck;
    const QString name;
    const ColorScheme colors;
    xml::Writer w;

private:
    opc::Relationships m_relationships;
    int m_paid = 0; ///< bytes of its markup
    int m_nextShapeId = 2;
    QHash<uint32_t, int> m_promised;
};

extern const char *const kSchemeNames[8];

/// Of a file, a web page or a program, as relationships name it.
QString addressOf(const QString &target);
/// What add-ons have written down about an object: p:custDataLst. Nothing without any.
void writeTags(Part &part, const Record &owner);

}
