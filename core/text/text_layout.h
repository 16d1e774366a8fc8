#pragma once
// Text in lines. All lengths are twips; x grows with the lines, y from line to line.
#include "core/drawing/fetcher.h"
#include "core/store/block_ref.h"
#include "core/text/text_stream_face.h"
#include "core/text/text_styles.h"

#include <QColor>
#include <QFont>
#include <QGlyphRun>
#include <QPainterPath>
#include <QPointF>
#include <QRectF>
#include <QString>
#include <QVector>

#include <map>
#include <memory>
#include <vector>

class IMathLayout;
struct IKOMathTextFace;
struct TxBentRuns;
class QTextLayout;
namespace drawing {
class IThemeAgent;
}

/// Which characters stand upright in turned lines.
enum class TxUpright : uint8_t { None, EastAsian, All };

/// What a run of characters looks like, with everything resolved: styles, theme, substitutes for fonts.
struct TxCharFormat {
    QString latin, asian, complex; ///< installed families; asian and complex may be empty
    double complexSize = 1; ///< of what stands for a missing font
    QString symbolFont; ///< the name of the symbol font that the run's characters or private codes belong to
    bool latinHeavy = false, asianHeavy = false; ///< the missing font was heavier than its substitute
    double latinAscent = 0, latinDescent = 0; ///< of lines in the missing font, for a size of 1; 0: as its substitute's
    bool symbolText = false; ///< the run's own font is a symbol font
    bool bold = false, italic = false, kerning = false, emboss = false, shadow = false, hidden = false;
    bool math = false; ///< may belong to an equation
    int underline = 0, strike = 0, capitals = 0;
    int position = 0; ///< per cent of the size
    int language = 0, otherLanguage = 0; ///< the other one is that of letters that the first doesn't have
    double size = TxDefaultFontSize;
    double spacing = 0;
    drawing::FillFetcher fill;
    drawing::OutlineFetcher outline;
    drawing::EffectListFeather effects;
    QColor color; ///< of the fill; stands for all of it where only one colour will do
    QColor highlight, underlineColor; ///< invalid: none, as the text

    bool isEqual(const TxCharFormat &other) const;
    /// Fill or outline draw the letters.
    bool hasInk() const;
    /// Of a shadow or glow that would show them without these; else invalid.
    QColor inkOfEffects() const;
    /// Somebody sees them, if only by their shadow or glow: neither files nor their names have others.
    bool isSeen() const;
    /// Latin letters take the room of the font that they stand for; family, weight and size are known.
    void takeRoomOf(const QString &font);
};

/// Only what shows whether characters are seen, and the line below them: links have their own colours.
TxCharFormat txInkOf(KTextFontBase *font, drawing::IThemeAgent *theme, const drawing::SchemeColorInterpreter &colors);

struct TxParaFormat {
    int align = TxAlignLeft;
    int level = 0;
    int baselineAlign = TxBaselineAuto;
    int lineSpacing = TxLineSpacing::lines(100); ///< packed
    int spaceBefore = 0, spaceAfter = 0; ///< packed
    double left = 0, first = 0, right = 0; ///< first is relative to left
    bool rightToLeft = false, kinsoku = true, breakInWord = false, hanging = true;
    QString notFirst, notLast; ///< in East Asian lines; empty: the usual characters
    KSharedBlockRef tabs; ///< TxTabStops; compared by contents

    bool isEqual(const TxParaFormat &other) const;
};

/// A piece of a paragraph in one font.
struct TxSegment {
    enum Kind : uint8_t { Text, Math };

    int start = 0, length = 0; ///< characters as displayed
    int format = 0;
    QString family;
    bool heavy = false;
    bool upright = false; ///< stays upright when lines are turned
    double cell = 0; ///< what an upright character takes of its line; 0: its own width
    double size = 1; ///< of the format's: small capitals and some lent letters are smaller
    Kind kind = Text; ///< a line of an equation is one character with the width of its cell
    int mathLine = 0;
    double ascent = 0, descent = 0; ///< of the equation's line
};

/// What stands before a paragraph.
struct TxBullet {
    QString text; ///< empty: a picture, or nothing
    QVector<TxSegment> segments; ///< of that text
    int picture = -1;
    int format = -1; ///< among the paragraph's formats
    int number = 0;
    TxListEntry list; ///< of a numbered paragraph
    bool isNumbered = false;
    bool isWaiting = false; ///< of an empty paragraph: seen only where people are about to type
    bool exists() const { return format >= 0; }
};

/// Stretches of the stream and how many characters show them.
struct TxMapEntry {
    int stream = 0, display = 0;
    bool whole = false; ///< no place lies inside: fields, hidden text, equations
};

/// All that a paragraph's layout depends on. Equal sources share one layout.
struct TxParaSource {
    QString text; ///< as displayed, without the mark
    QVector<TxCharFormat> formats; ///< the first one also gives an empty paragraph its height
    QVector<TxSegment> segments;
    QVector<TxMapEntry> map; ///< with the mark
    TxParaFormat para;
    TxBullet bullet;
    double width = 0; ///< 0: lines end only at breaks
    double leastHeight = 1.2; ///< of a line, for a size of 1; Latin letters take no more
    double reduction = 0; ///< taken off spacing in per cent
    bool hasMath = false;
    bool isUnbroken = false; ///< more lines come before it than anybody sees: those that follow would only take time and memory

    bool isEqual(const TxParaSource &other) const;
};

/// A paragraph in lines, from y = 0. Never changes, so layouts of several versions of a text share it.
class TxParagraph {
public:
    struct Line {
        int start = 0, length = 0; ///< characters as displayed; the last line has the mark
        double x = 0, width = 0; ///< of what is seen
        double top = 0, height = 0;
        double baseline = 0; ///< below the top
        int part = 0, index = 0; ///< where Qt has it
    };
    /// Glyphs of one format in one line.
    struct Piece {
        QGlyphRun glyphs;
        int format = 0;
        int start = 0, length = 0;
        double x = 0, width = 0;
        double rise = 0; ///< above the baseline
        double scale = 1; ///< of the glyphs
        bool upright = false;
        double cell = 0; ///< as that of the segment
        bool rightToLeft = false;
        int mathLine = -1; ///< of the equation that stands here
        QString spoken; ///< its letters, where the glyphs don't tell them
    };

    static constexpr int MostLines = 100000; ///< of a text; a book has half as many

    explicit TxParagraph(TxParaSource source);
    ~TxParagraph();

    const TxParaSource &source() const { return m_source; }
    const std::vector<Line> &lines() const { return m_lines; }
    int64_t work() const; ///< to lay it out, in lines
    double height() const { return m_height; }
    double spaceBefore() const { return m_spaceBefore; }
    double spaceAfter() const { return m_spaceAfter; }
    double naturalWidth() const { return m_naturalWidth; }
    double bulletX() const { return m_bulletX; }
    double bulletWidth() const { return m_bulletWidth; }

    /// Made when a line is first painted. bySigns: cut so that each piece that needs it can say its letters.
    const std::vector<Piece> &pieces(int line, bool bySigns = false) const;
    const std::vector<Piece> &bulletPieces(bool bySigns = false) const;

    /// x of a character's leading edge (displayed positions).
    /// behind: the edge at which its letter ends, which is elsewhere than the next one begins where directions change.
    double xOf(int line, int pos, bool behind = false) const;
    /// The position whose edge lies nearest.
    int posAt(int line, double x, bool nearest = true) const;
    int nextCluster(int pos) const;
    int previousCluster(int pos) const;
    bool isBidirectional() const { return m_bidirectional; }

    int streamLength() const { return m_mapEnds.empty() ? 0 : m_mapEnds.back().stream; }
    int toDisplay(int streamPos) const;
    int toStream(int displayPos, bool *insideField = nullptr) const;
    /// What the displayed character stands for, counted from the paragraph's start.
    TxBeanGCPRange storedAt(int displayPos) const;

private:
    struct Part {
        std::unique_ptr<QTextLayout> layout;
        int start = 0;
    };

    /// That of the line in which a letter stands.
    const Part *partWith(int pos) const;
    /// The map's entry with a position of one side, null behind all; and where it begins.
    std::pair<const TxMapEntry *, TxMapEntry> entryAt(int TxMapEntry::*side, int pos) const;
    QFont fontOf(const TxCharFormat &format, const QString &family, bool heavy, double share = 1) const;
    QFont segmentFont(const TxSegment &segment, const QString &letter, bool plain, double letterSpacing) const;
    int layoutEnd(int from, int length) const;
    /// A stretch of the text, with tabs measured from where its lines start. With letter spacing it is a single line.
    std::unique_ptr<QTextLayout> makeLayout(int from, int end, double start, double letterSpacing = 0) const;
    void spreadLetters(double room);
    void spreadWords();
    void replaceLayout(Line &line, std::unique_ptr<QTextLayout> layout, double x);
    void layOutBullet();
    void breakLines(double firstStart);
    void measure(Line &line) const;
    void addPieces(std::vector<Piece> &out, const QTextLayout &layout, int line, int textStart,
        const QVector<TxSegment> &segments) const;

    TxParaSource m_source;
    std::vector<TxMapEntry> m_mapEnds; ///< where each entry of the map ends: with many symbols it is long, and each letter asks
    std::vector<Part> m_parts;
    std::unique_ptr<QTextLayout> m_bullet;
    std::vector<Line> m_lines;
    double m_unit = 1; ///< twips for one pixel of Qt's layout
    double m_height = 0, m_spaceBefore = 0, m_spaceAfter = 0, m_naturalWidth = 0;
    double m_bulletX = 0, m_bulletWidth = 0;
    bool m_bidirectional = false;
    bool needsLetter(int pos) const;
    QVector<TxSegment> signSegments(const Line &line, const QVector<int> &exchanged) const;
    mutable std::vector<std::vector<Piece>> m_pieces;
    mutable std::map<int, std::vector<Piece>> m_signPieces; ///< by line
    mutable std::vector<Piece> m_bulletPieces[2]; ///< the second one by signs
};

/// Where a text position lies.
struct TxLocation {
    int paragraph = 0, line = 0; ///< line of the whole text
    double lineTop = 0, lineHeight = 0;
    double x = 0;
    int offsetInLine = 0;
    int display = 0;
};

/// The text position under a point.
struct TxPointHit {
    enum Flag { OnBullet = 0x1, AtLineStart = 0x2, InsideField = 0x4, InsideObject = 0x8, BehindLine = 0x10 };

    int position = 0;
    double x = 0;
    int flags = 0;
    QRect objectBox;
};

/// A line of an equation in a text.
struct TxMathPlace {
    IMathLayout *layout = nullptr;
    TxBeanGCPRange range;
    int line = 0; ///< of the equation
    int textLine = 0;
    QPointF baseline; ///< where it begins
    double scale = 1; ///< of the text's sizes
};

struct TxStoredText;

/// A whole text, laid out.
class ZavRenderCache {
public:
    enum LocateFlag {
        Leading = 0x2000, ///< a position at a line break belongs to the earlier line
        Trailing = 0x4000,
    };
    struct Paragraph {
        std::shared_ptr<const TxParagraph> layout;
        double top = 0; ///< of the room before it
        double x = 0; ///< of the column
        double spaceBefore = 0, spaceAfter = 0;
        int firstLine = 0;
        int streamStart = 0;
        int displayStart = 0;
        int displayLength = 0; ///< with its mark
    };
    struct Line {
        int paragraph = 0;
        int index = 0; ///< in the paragraph
        double x = 0, top = 0; ///< of the paragraph's left edge and the line box
        int column = 0;
    };

    const std::vector<Paragraph> &paragraphs() const { return m_paragraphs; }
    const std::vector<Line> &lines() const { return m_lines; }
    const TxParagraph::Line &lineBox(int line) const;

    /// All lines, without room for turned or raised parts beyond them.
    QRectF bounds() const { return m_bounds; }
    double height() const { return m_bounds.bottom(); }
    /// The widest line with its indents.
    double naturalWidth() const { return m_naturalWidth; }

    HRESULT locate(int position, int flags, TxLocation &out, bool isDisplay = false) const;
    /// divisor 2: the nearest edge of a character, 1: the edge before the one under the point.
    HRESULT hit(QPointF point, TxPointHit &hit, TxLocation *location = nullptr, int divisor = 2) const;
    /// One box for each line and direction.
    QVector<QRectF> rangeRects(const TxBeanGCPRange &range, bool wholeLines = false) const;
    QRectF caret(int position, bool endOfLine = false) const;
    int lineAt(int position, bool endOfLine = false) const;
    int lineStart(int line) const;
    /// Before the mark or break that ends the line.
    int lineEnd(int line) const;
    /// The end of the cluster that begins at or before the position.
    int clusterEnd(int position) const;
    int clusterStart(int position) const;

    /// The equation whose line a paragraph's displayed character stands for.
    bool mathAt(int paragraph, int display, TxMathPlace &out) const;
    /// The equation that a caret at the position stands in.
    bool mathAround(int position, TxMathPlace &out) const;

    /// Outlines of its runs, which take long to bend. Whoever painted it last keeps them as long as there is room.
    struct Bent {
        std::weak_ptr<const TxBentRuns> runs;
        size_t boundsOf = 0; ///< hash of the warp; 0: not known yet
        QRectF bounds;
    };
    mutable Bent bent;

private:
    friend class TxLayout;
    int paragraphAt(int position) const;
    void addMathRects(QVector<QRectF> &rects, int paragraph, const TxBeanGCPRange &range) const;

    std::vector<Paragraph> m_paragraphs;
    std::vector<Line> m_lines;
    std::shared_ptr<const TxStoredText> m_stored; ///< what it shows; null: fields and equations may change by themselves
    QRectF m_bounds;
    double m_naturalWidth = 0;
    IKOMathTextFace *m_math = nullptr; ///< of the frame that shows the text
    ITextStream *m_shown = nullptr; ///< lives as long as whoever shows it; null: the frame's own text
    double m_width = 0, m_scale = 1; ///< that its equations are laid out for
};

class TxSourceReader;

/// Lays out a stream, using what an earlier layout has of it.
class TxLayout {
public:
    double width = 0; ///< of the lines; 0: they end only at breaks
    double regionWidth = 0; ///< where unbroken lines are aligned; 0: within the widest
    double regionHeight = 0; ///< where a column ends; 0: never
    double fontScale = 1;
    double reduction = 0;
    int columns = 1;
    double columnGap = 0;
    bool columnsRightToLeft = false;
    bool outerSpacing = false; ///< room before the first and after the last paragraph counts
    TxUpright upright = TxUpright::None;
    bool linesReversed = false; ///< the first line comes last: turned text that is read from left to right
    drawing::IThemeAgent *theme = nullptr;
    IKOMathTextFace *math = nullptr; ///< the equations of the text, if it has any
    ITextStream *shown = nullptr; ///< the text in a look of its own; null: as it is
    bool isOnlyEdited = false; ///< nothing but the text has changed since the earlier layout

    std::shared_ptr<ZavRenderCache> layOut(ITextStream *stream, const ZavRenderCache *earlier) const;
    std::shared_ptr<ZavRenderCache> layOutParagraphs(
        std::vector<TxParaSource> sources, const ZavRenderCache *earlier) const;
    /// A text of its own in the formats of the stream's first paragraph.
    std::shared_ptr<ZavRenderCache> layOutText(const QString &text, ITextStream *stream) const;
    /// For those who keep paragraphs themselves; the width must be known.
    std::shared_ptr<const TxParagraph> paragraph(TxParaSource source) const;
    std::shared_ptr<ZavRenderCache> arrange(std::vector<std::shared_ptr<const TxParagraph>> paragraphs) const;

private:
    double lineWidth() const;
    std::shared_ptr<const TxStoredText> storedText(ITextStream *stream) const;
    std::shared_ptr<ZavRenderCache> layOutChanged(TxSourceReader &reader, const TxStoredText &now, const ZavRenderCache &earlier) const;
};

/// Punctuation as it was typed, where vertical lines show forms of their own.
QString withoutVerticalForms(QString text);
QString withVerticalForms(QString text);

/// Reads a stream paragraph by paragraph into what layouts are made of.
class TxSourceReader {
public:
    TxSourceReader(ITextStream *stream, drawing::IThemeAgent *theme, double fontScale, TxUpright upright);
    ~TxSourceReader();
    /// Goes on there, with the first field behind; lists begin anew.
    void goTo(int paragraph, int field);
    /// width: of the text's lines.
    void setMath(IKOMathTextFace *math, double width);
    static double mathWidth(const TxParaFormat &para, double width);

    /// False behind the last paragraph.
    bool next(TxParaSource &out);
    /// Goes past a paragraph that is stored as it was when this came from it. False: its number has changed.
    bool skip(const TxParaSource &same);
    /// Adds text in a format of its own to the end of a paragraph.
    static void append(TxParaSource &source, const TxCharFormat &format, const QString &text);
    /// Puts another text in the place of the paragraph's own.
    static void replaceText(TxParaSource &source, const QString &text, TxUpright upright);

private:
    struct Private;
    std::unique_ptr<Private> d;
};
