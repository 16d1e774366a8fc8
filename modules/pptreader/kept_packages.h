#pragma once
// What newer programs left beside records that can't say all: the markup that they flattened, each in a small package.
#include "modules/pptreader/own_tags.h"
#include "modules/pptreader/shapes.h"

namespace ppt {

class KAdditionImporter {
public:
    KAdditionImporter() = default;
    explicit KAdditionImporter(const QByteArray &package);
    explicit KAdditionImporter(const Record &record)
        : KAdditionImporter(QByteArray(record.data, record.size))
    {
    }
    explicit KAdditionImporter(const KeptPiece &piece);

    explicit operator bool() const { return !m_markup.isEmpty(); }
    const QByteArray &markup() const { return m_markup; }
    /// The same as an element, without the declaration before it.
    QByteArray element() const;
    /// One of our own, which leave nothing to the records.
    bool isWhole() const { return m_part == QLatin1String(kPiecePart); }
    /// Other programs may have dropped pictures and files that only the markup names.
    bool hasAddressed(const Deck &deck) const;
    /// All of it or one of its elements, to stand in a part, which gets what it refers to.
    QByteArray adopted(Part &part, const QByteArray &markup) const;

private:
    QString copyLinked(Part &part, const QString &from, const QByteArray &bytes) const;
    QString copyDiagram(Part &part, const QString &data) const;

    std::shared_ptr<const opc::Package> m_package;
    opc::Relationships m_ways;
    QString m_part;
    QByteArray m_markup;
};

/// What is kept of a shape, whether in the document, in the shape itself or among its formats.
KeptPiece keptOf(const Part &part, const Shape &shape);

/// Writes the shape as it was, unless somebody has moved it since or written in it: then its records say how it looks.
/// `texts`: of its records, without empty ones; null: the records are those that were written with it.
/// isMoved: but for the place.
bool writeKeptShape(Part &part, const Shape &shape, const QStringList *texts, bool isInGroup, bool isMoved);

/// p:bg as it was; false when that isn't known.
bool writeKeptBackground(Part &part, const Shape &background);

/// What its records can't say of a group: fill, effects and depth.
void writeKeptGroupLook(Part &part, const Shape &group);
QString keptGroupTitle(const Part &part, const Shape &group);

/// A layout, whose placeholders are known by the numbers that shapes of slides name.
struct KSlideLayoutImporter {
    struct Entry {
        int id = 0;
        PlaceholderMark mark;
        QRectF place; ///< null: that of the master
        QByteArray markup;
    };
    explicit KSlideLayoutImporter(const KAdditionImporter &kept);
    /// Most writers leave out what is only drawn: the records of the layout's own master have it.
    bool hasDrawing() const;

    QString type, name;
    bool showsMasterShapes = true;
    QByteArray background;
    std::vector<QByteArray> rest; ///< what stands behind the shapes
    std::vector<Entry> shapes;
};

/// Which colour of the theme each of bg1, tx1, bg2, tx2, accent1 to accent6, hlink and folHlink is.
using ColorMap = std::array<QByteArray, 12>;
void writeColorMap(xml::Writer &w, const ColorMap &map = {});

class KeptTheme {
public:
    KeptTheme() = default;
    /// Where an older program has changed the colours, those of the records count.
    KeptTheme(const Page &page, const ColorScheme &colors)
        : KeptTheme(page, colors, KeptTheme())
    {
    }
    /// Slides have only what differs from the theme above them.
    KeptTheme(const Page &page, const ColorScheme &colors, const KeptTheme &above);

    explicit operator bool() const { return bool(m_kept); }
    QByteArray markup(Part &part) const;
    const ColorMap &map() const { return m_map; }
    bool hasOtherColors() const { return m_hasOtherColors; }
    QString font(bool ofTitles) const;

private:
    KAdditionImporter m_kept;
    ColorMap m_map;
    ColorScheme m_colors {};
    bool m_hasOtherColors = false;
};
void writeColors(xml::Writer &w, const ColorScheme &colors, const QString &name = QStringLiteral("Colors"));

/// The levels that an element like p:titleStyle holds, while they agree with those of the records; else nothing.
QByteArray keptTextLevels(Part &part, const KAdditionImporter &kept, const char *style, const TextLevels &levels, const ThemeFonts &theme);

}
