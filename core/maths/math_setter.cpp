// Puts the parts of equations together.
#include "core/maths/math_font.h"
#include "core/maths/math_layout.h"
#include "core/text/fonts.h"

#include <QGlyphRun>
#include <QTextLayout>

#include <algorithm>
#include <cmath>

namespace omath {

namespace {

/// How large and how roomy something is set.
struct Style {
    // Switched off by script(), by matrix() for its cells and by fraction() for both of its parts,
    // so full height does not spread into nested parts by itself.
    bool display = true; ///< fractions and large signs have their full height
    int level = 0; ///< 0 text, 1 scripts, 2 scripts of scripts
    bool cramped = false; ///< raised things stay low: under roots and bars

    // The new cramped value replaces the old one, so a caller that wants to pass its own on hands
    // over style.cramped. The level stops at 2: a script of a script of a script is no smaller
    // than its parent.
    Style script(bool isCramped) const { return { false, std::min(level + 1, 2), isCramped }; }
    // Keeps size and display, and can only switch cramping on: inner(false) of a cramped style
    // stays cramped.
    Style inner(bool isCramped = true) const { return { display, level, isCramped || cramped }; }
};

// The order is the index into kSpaces, for its rows as well as its columns; a class that is added
// or moved needs the table changed with it.
enum Class { Ord, Op, Bin, Rel, Open, Close, Punct, Inner };

/// Space between neighbours in eighteenths of an em; negative: only in text size.
constexpr int kSpaces[8][8] = {
    { 0, 3, -4, -5, 0, 0, 0, -3 },
    { 3, 3, 0, -5, 0, 0, 0, -3 },
    { -4, -4, 0, 0, -4, 0, 0, -4 },
    { -5, -5, 0, 0, -5, 0, 0, -5 },
    { 0, 0, 0, 0, 0, 0, 0, 0 },
    { 0, 3, -4, -5, 0, 0, 0, -3 },
    { -3, -3, 0, -3, -3, -3, -3, -3 },
    { -3, 3, -4, -5, -3, 0, -3, -3 },
};

// Decides by code point alone. What stands around a sign is looked at later: addRun() turns a
// comma between digits into Ord, atoms() does the same to a sign that lacks an operand.
Class classOf(uint32_t c)
{
    switch (c) {
    // Only these plain characters are brackets here. A bracket made as a function comes from
    // delimiters() and keeps Ord, so that it has no class spacing towards letters.
    case '(': case '[': case '{': case 0x27E8: case 0x230A: case 0x2308: return Open;
    case ')': case ']': case '}': case 0x27E9: case 0x230B: case 0x2309: case '!': return Close;
    case ',': case ';': return Punct;
    case '+': case '-': case '*': case 0x2212: case 0xB1: case 0xD7: case 0xF7: case 0xB7: return Bin;
    case '=': case '<': case '>': case ':': return Rel;
    }
    // These dots lie within 0x22C8 to 0x22FF, which counts as relations below, so they have to be
    // tested first.
    if (c >= 0x22EE && c <= 0x22F1)
        return Inner;
    if (c == 0x2213 || (c >= 0x2216 && c <= 0x2219) || (c >= 0x2227 && c <= 0x222A) || (c >= 0x2293 && c <= 0x22A1)
        || (c >= 0x22C4 && c <= 0x22C7) || c == 0x2A2F)
        return Bin;
    if ((c >= 0x2190 && c <= 0x21FF) || (c >= 0x2208 && c <= 0x220D) || c == 0x221D || (c >= 0x2223 && c <= 0x2226)
        || (c >= 0x2234 && c <= 0x2292) || (c >= 0x22A2 && c <= 0x22B8) || (c >= 0x22C8 && c <= 0x22FF)
        || (c >= 0x27F5 && c <= 0x27FF) || (c >= 0x2A7D && c <= 0x2ABC))
        return Rel;
    // Sums, products, integrals and the large set signs. In display style addRun() sets them
    // larger, and it puts them around the axis in every style.
    if ((c >= 0x220F && c <= 0x2211) || (c >= 0x222B && c <= 0x2233) || (c >= 0x22C0 && c <= 0x22C3)
        || (c >= 0x2A00 && c <= 0x2A11))
        return Op;
    // Letters, digits and whatever no range names: they stand next to each other without space.
    return Ord;
}

// The smallest thing that a row places and that a line can be broken at: one character, a stretch
// of words or a whole function. Start and end count in the text and become caret stops.
struct Atom {
    Box box;
    Class kind = Ord;
    int start = 0, end = 0;
    bool isAlignment = false; ///< & in a row of equations
    // Copied from the run's breaks. For a place from DisplayCenterGroup on, lines() begins a new
    // line before such an atom; elsewhere it has no effect.
    bool mayBreak = false;
};

// Goes through the tree from the outside in and returns boxes from the inside out: list() asks
// atoms() for the parts, atoms() asks function() for nested structures, and those call list()
// again for their arguments. It keeps a reference to the source, which therefore has to live as
// long as the Setter.
class Setter {
public:
    explicit Setter(const Source &source)
        : m_source(source)
        , m_font(MathFont::instance())
    {
        // Running sum of the run lengths: lengths 3, 2 and 4 give the starts 0, 3 and 5.
        int at = 0;
        for (const Source::Run &run : source.runs) {
            m_starts.append(at);
            at += run.length;
        }
    }

    std::vector<Box> lines(const List &tree);

private:
    // The last run that starts at or before the position. With starts 0, 3 and 5, position 3 finds
    // the start 5 behind it and steps back to index 1. Positions past the end get the last run and
    // negative ones the first. The result has to stay a reference into the source, since addRun()
    // compares addresses to see whether the run has changed.
    const Source::Run &runAt(int position) const
    {
        // Handed out when there are no runs at all, so that callers need not test for it.
        static const Source::Run none;
        const auto behind = std::upper_bound(m_starts.begin(), m_starts.end(), position);
        return m_starts.isEmpty() ? none : m_source.runs.at(std::max(0, int(behind - m_starts.begin()) - 1));
    }
    const Look &lookAt(int position) const { return runAt(position).look; }

    // The size of type at a position, in the unit of Look::size. With 12 and a font constant of 70
    // percent, level 1 gives 8.4. Level 2 has its own percentage of the full size and is not
    // applied on top of level 1.
    double em(int position, const Style &style) const
    {
        double size = lookAt(position).size;
        if (style.level > 0) {
            size *= m_font.constant(style.level == 1 ? HB_OT_MATH_CONSTANT_SCRIPT_PERCENT_SCALE_DOWN
                                                     : HB_OT_MATH_CONSTANT_SCRIPT_SCRIPT_PERCENT_SCALE_DOWN)
                / 100;
        }
        // Callers divide by this size when they convert lengths to font units, so it must not
        // become zero.
        return std::max(size, 1.0);
    }
    // From font units to the unit of em: a constant of 250 in a font with 1000 units per em is 3
    // at size 12. Percentages are no lengths and must not be scaled like this; em() reads them
    // directly.
    double c(hb_ot_math_constant_t constant, double em) const
    {
        return m_font.constant(constant) * em / m_font.unitsPerEm();
    }
    double axis(double em) const { return c(HB_OT_MATH_CONSTANT_AXIS_HEIGHT, em); }

    // In the boxes of all these methods the baseline is at 0 and y counts downwards, while ascent
    // and descent are positive distances from it. Raising something by up therefore means adding
    // it at -up.
    Box list(const List &list, const Style &style, bool isRequired = true);
    Box row(std::vector<Atom> &atoms, int start, int end, double em, const Style &style) const;
    std::vector<Atom> atoms(const List &list, const Style &style);
    void addRun(std::vector<Atom> &out, const Node &run, const Style &style);
    Box symbol(uint32_t character, double em, const QColor &color, bool isLarge = false) const;
    Box words(const QString &text, int start, const Look &look, double em) const;
    Box glyphs(const MathFont::Stretched &stretched, double em, const QColor &color, bool vertical) const;
    Box fence(const QString &character, double up, double down, double em, const QColor &color, bool isCentered) const;
    Box across(uint32_t character, double width, double em, const QColor &color) const;
    static Ink bar(const QRectF &rect, const QColor &color);
    Box emptyPlace(int position, double em, const QColor &color, bool isVisible) const;

    // The kind comes back through the reference and decides about the spacing that row() puts
    // around the function.
    Box function(const Node &node, const Style &style, Class &kind);
    Box fraction(const Node &node, const Style &style, double em);
    Box radical(const Node &node, const Style &style, double em);
    Box scripts(const Node &node, const Style &style, double em);
    bool isPrimes(const List &list) const;
    Box attachScripts(Box base, Box *sub, Box *sup, const Style &style, double em) const;
    Box limits(Box base, Box *below, Box *above, double em) const;
    Box nary(const Node &node, const Style &style, double em);
    Box delimiters(const Node &node, const Style &style, double em);
    Box matrix(const Node &node, const Style &style, double em);
    Box equations(const Node &node, const Style &style, double em);
    Box accent(const Node &node, const Style &style, double em);
    Box overOrUnder(const Node &node, const Style &style, double em);
    Box borders(const Node &node, const Style &style, double em);
    Box phantom(const Node &node, const Style &style);

    const Source &m_source;
    const MathFont &m_font;
    // Ascending, with the same indexes as the runs of the source; runAt() searches it by halving.
    QVector<int> m_starts;
};

// -------------------------------------------------------------------------------------------------------------- pieces

Ink Setter::bar(const QRectF &rect, const QColor &color)
{
    // One unit square serves for all lines: the ink scales it to the width and height of the
    // rectangle, so no path has to be built for each bar.
    static const QPainterPath square = [] {
        QPainterPath path;
        path.addRect(0, 0, 1, 1);
        return path;
    }();
    return { square, rect.topLeft(), rect.width(), rect.height(), color };
}

// Turns what MathFont::stretch() returns into ink. Offsets, lengths and extents come in font units
// and are multiplied by scale here. There has to be at least one part, as the first one supplies
// the measures at the end.
Box Setter::glyphs(const MathFont::Stretched &stretched, double em, const QColor &color, bool vertical) const
{
    const double scale = em / m_font.unitsPerEm();
    Box box;
    if (vertical && stretched.parts.size() > 1) {
        // Pieces are placed by their feet, from the bottom up.
        double width = 0;
        for (const MathFont::Part &part : stretched.parts) {
            const QRectF ink = m_font.extents(part.glyph);
            // The bottom of the extents is how far the ink reaches below the glyph's own baseline.
            // A part with offset 500 and bottom 200 is moved up by 700, so that its foot ends at
            // 500.
            box.inks.push_back(
                { m_font.path(part.glyph), { 0, -(part.offset + ink.bottom()) * scale }, scale, scale, color });
            width = std::max(width, m_font.advance(part.glyph));
        }
        box.width = width * scale;
        // The assembled sign stands on the baseline and has no depth; fence() and radical() move
        // it to where it belongs.
        box.ascent = stretched.length * scale;
        return box;
    }
    for (const MathFont::Part &part : stretched.parts) {
        const QRectF ink = m_font.extents(part.glyph);
        // In a sideways assembly the left edge of the ink goes to the offset, so that the pieces
        // meet. A single glyph keeps its side bearing here; across() takes it away where it must
        // not count.
        const double x = vertical ? 0 : part.offset - (stretched.parts.size() > 1 ? ink.left() : 0);
        box.inks.push_back({ m_font.path(part.glyph), { x * scale, 0 }, scale, scale, color });
        box.grow(-ink.top() * scale, ink.bottom() * scale);
    }
    const uint32_t glyph = stretched.parts.first().glyph;
    // An assembly is as wide as its stretched length, because the advances of overlapping pieces
    // would add up to too much.
    box.width = (stretched.parts.size() > 1 ? stretched.length : m_font.advance(glyph)) * scale;
    box.italic = m_font.italicCorrection(glyph) * scale;
    box.accent = m_font.accentAttachment(glyph) * scale;
    return box;
}

/// Characters that the font for equations lacks, and words: in a text font.
Box Setter::words(const QString &text, int start, const Look &look, double em) const
{
    Box box;
    // The first character alone chooses the family for signs, and for words that name none. Empty
    // text asks for a family that has a space.
    const QString family = look.isText && !look.family.isEmpty()
        ? look.family
        : TxFonts::familyFor(text.isEmpty() ? ' ' : text.toUcs4().value(0), QStringLiteral("DejaVu Serif"));
    // Italic counts for words only.
    QFont font = TxFonts::font(family, em, look.bold, look.italic && look.isText);
    font.setHintingPreference(QFont::PreferNoHinting);
    QTextLayout layout(text, font);
    layout.setCacheEnabled(true);
    layout.beginLayout();
    const QTextLine line = layout.createLine();
    layout.endLayout();
    if (!line.isValid())
        return box;
    box.width = line.naturalTextWidth();
    for (const QGlyphRun &run : layout.glyphRuns()) {
        const QRawFont raw = run.rawFont();
        const auto indexes = run.glyphIndexes();
        const auto places = run.positions();
        for (int i = 0; i < indexes.size(); ++i) {
            Ink ink;
            ink.path = raw.pathForGlyph(indexes[i]);
            // Outlines of text fonts may have contours that overlap; with the odd-even rule those
            // places would become holes.
            ink.path.setFillRule(Qt::WindingFill);
            // Glyph positions count from the top of the line. Taking off the ascent puts the
            // baseline at 0, as in the other boxes.
            ink.at = places[i] - QPointF(0, line.ascent());
            ink.color = look.color;
            // Height and depth come from the ink and not from the font's line height, so fractions
            // and roots close around what is really seen.
            const QRectF extents = ink.path.boundingRect().translated(ink.at);
            box.grow(-extents.top(), extents.bottom());
            box.inks.push_back(ink);
        }
    }
    box.say(text, em);
    if (look.isText) {
        // Begins at 1 because row() sets the stop before the atom itself. "abc" at position 10
        // gets stops 11 and 12 here, while 10 and 13 come from the row. Between the halves of a
        // surrogate pair there is no stop, so the caret can't split a character.
        for (int i = 1; i < text.size(); ++i) {
            if (!text[i].isLowSurrogate())
                box.stops.push_back({ start + i, line.cursorToX(i), -0.75 * em, 0.25 * em });
        }
    }
    return box;
}

Box Setter::symbol(uint32_t character, double em, const QColor &color, bool isLarge) const
{
    const uint32_t glyph = m_font.glyph(character);
    // Glyph 0 means that the font has no such character. The text font gets a plain look with
    // nothing but the colour.
    if (!glyph) {
        Look look;
        look.color = color;
        const QString text = QString::fromUcs4(&character, 1);
        return words(text, 0, look, em);
    }
    // Stays in font units, as that is what stretch() expects.
    const double least = isLarge ? m_font.constant(HB_OT_MATH_CONSTANT_DISPLAY_OPERATOR_MIN_HEIGHT) : 0;
    // A sign of normal size is passed on as a stretch with one part and length 0; glyphs() takes
    // the width of single parts from their advance, so that length isn't used.
    Box box = glyphs(isLarge ? m_font.stretch(glyph, least, true) : MathFont::Stretched { { { glyph, 0 } }, 0 }, em, color, true);
    box.say(QString::fromUcs4(&character, 1), em);
    return box;
}

/// A bracket or sign that is at least as high as that. Centred ones reach as far up as down from the axis.
Box Setter::fence(const QString &text, double up, double down, double em, const QColor &color, bool isCentered) const
{
    // An empty string asks for no bracket. The empty box has no width, so callers add it like any
    // other, which is how one-sided brackets come about.
    if (text.isEmpty())
        return {};
    // Further characters of the string are not drawn.
    const uint32_t character = text.toUcs4().value(0);
    const uint32_t glyph = m_font.glyph(character);
    if (!glyph)
        return symbol(character, em, color);
    const double middle = axis(em);
    // The longer of the two distances from the axis counts for both sides. With the axis at 3, up
    // 10 and down 5 these are 7 and 8, so a centred sign needs 16 where one that matches its
    // content needs 15.
    const double half = std::max(up - middle, down + middle);
    // The sign may be four percent shorter than its content, which avoids the next larger size for
    // a trifle.
    const double wanted = (isCentered ? 2 * half : up + down) * 0.96;
    Box box = glyphs(m_font.stretch(glyph, wanted * m_font.unitsPerEm() / em, true), em, color, true);
    box.say(text, em);
    const double height = box.ascent + box.descent;
    // Height of the wanted middle above the baseline: the axis, or halfway between the top and the
    // bottom of the content.
    const double center = isCentered ? middle : (up - down) / 2;
    Box out;
    // Reached when the font has no size or pieces that come near. Wanted 20 with a sign of 16
    // stretches by 1.25; a sign of 18 or more is left as it is. The second test keeps a sign
    // without height from dividing by zero.
    if (height < wanted * 0.9 && height > 0) {
        // Better a stretched sign than one that ends halfway.
        const double factor = wanted / height;
        for (Ink &ink : box.inks) {
            ink.scaleY *= factor;
            // The places of the pieces have to grow with the pieces, or an assembled sign would
            // fall apart.
            ink.at.ry() *= factor;
        }
        box.ascent *= factor;
        box.descent *= factor;
    }
    const double now = (box.ascent - box.descent) / 2;
    // Moves the middle of the sign to the wanted one. A sign with ascent 15 has it at 7.5; for a
    // centre at 3 it goes down by 4.5 and then reaches from 10.5 above to 4.5 below the baseline.
    out.add(box, 0, now - center);
    out.width = box.width;
    return out;
}

/// A brace, arrow or accent of at least that width.
Box Setter::across(uint32_t character, double width, double em, const QColor &color) const
{
    const uint32_t glyph = m_font.glyph(character);
    if (!glyph)
        return symbol(character, em, color);
    const MathFont::Stretched stretched = m_font.stretch(glyph, width * m_font.unitsPerEm() / em, false);
    Box box = glyphs(stretched, em, color, false);
    box.say(QString::fromUcs4(&character, 1), em);
    // Assemblies have been placed by their ink in glyphs() and need no shift.
    if (stretched.parts.size() == 1) {
        // Accents lie to the left of their origin.
        const QRectF ink = m_font.extents(stretched.parts.first().glyph);
        const double scale = em / m_font.unitsPerEm();
        for (Ink &one : box.inks)
            one.at.rx() -= ink.left() * scale;
        // The advance of a combining accent can be zero, so the ink gives the width that callers
        // centre by.
        box.width = ink.width() * scale;
    }
    return box;
}

// Stands in for an argument without content. When it isn't visible it has no width, but it keeps
// its height and its stop, so the caret can still get there.
Box Setter::emptyPlace(int position, double em, const QColor &color, bool isVisible) const
{
    Box box;
    box.width = isVisible ? 0.55 * em : 0;
    box.ascent = 0.62 * em;
    box.descent = 0.02 * em;
    // The caret stands in the middle of the square: 0.275 is half of 0.55.
    box.stops.push_back({ position, isVisible ? 0.275 * em : 0, -0.72 * em, 0.12 * em });
    if (isVisible) {
        Ink ink;
        const double dot = 0.045 * em, left = 0.07 * em, right = 0.48 * em, top = -0.52 * em, bottom = -0.02 * em;
        constexpr int Dots = 5;
        for (int i = 0; i < Dots; ++i) {
            // The last dot ends at the edge instead of starting there: i = 0 gives left and i = 4
            // gives right - dot.
            const double x = left + (right - left - dot) * i / (Dots - 1), y = top + (bottom - top - dot) * i / (Dots - 1);
            ink.path.addRect(x, top, dot, dot);
            ink.path.addRect(x, bottom - dot, dot, dot);
            // The rows at the top and bottom have drawn the corners already.
            if (i && i < Dots - 1) {
                ink.path.addRect(left, y, dot, dot);
                ink.path.addRect(right - dot, y, dot, dot);
            }
        }
        ink.color = color;
        // Sets the square apart from ink that is part of the equation.
        ink.isHint = true;
        box.inks.push_back(ink);
    }
    return box;
}

// ---------------------------------------------------------------------------------------------------------------- rows

void Setter::addRun(std::vector<Atom> &out, const Node &run, const Style &style)
{
    const QString &text = m_source.text;
    // Each turn adds one atom and moves at by at least one character, in words as well as in
    // signs.
    for (int at = run.start; at < run.end;) {
        const Source::Run &source = runAt(at);
        const Look &look = source.look;
        const double size = em(at, style);
        Atom atom;
        atom.start = at;
        atom.mayBreak = source.breaks;
        if (look.isText) {
            // Words end where the run changes, even if the next one looks alike, and before a line
            // break, which needs an atom of its own for lines() to find it.
            while (at < run.end && &runAt(at) == &source && text[at] != QChar(TxLineBreak))
                ++at;
            // If nothing was gathered, a line break stands here; at hasn't moved, and the code for
            // single characters takes it.
            if (at > atom.start) {
                atom.end = at;
                atom.box = words(text.mid(atom.start, at - atom.start), atom.start, look, size);
                out.push_back(std::move(atom));
                continue;
            }
        }
        uint32_t c = text[at].unicode();
        ++at;
        // A letter beyond the first plane takes two units of the text, so its atom ends two
        // positions after its start.
        if (QChar::isHighSurrogate(c) && at < run.end && text[at].isLowSurrogate())
            c = QChar::surrogateToUcs4(ushort(c), text[at++].unicode());
        // Letters with marks: one sign.
        atom.end = at;
        atom.kind = classOf(c);
        // Here at is one past the comma, so at - 2 is the character before it and at the one
        // after. In "1, 2" a space follows, and the comma remains punctuation.
        if (c == ',' && at > 1 && at < text.size() && text[at - 2].isDigit() && text[at].isDigit())
            atom.kind = Ord; // 3,14
        // These get no ink and no width but remain atoms, so row() still sets a caret stop before
        // each of them.
        if (c == TxLineBreak || c == StartMark || c == EndMark) {
            atom.kind = Inner;
        } else if (c == '&') {
            // Takes no room itself; equations() cuts the row into cells here.
            atom.isAlignment = true;
        } else if (c == ' ' || c == 0xA0 || (c >= 0x2000 && c <= 0x200A)) {
            // In ems, indexed from 0x2000: 0x2003 has index 3 and is one em wide. The ordinary
            // space and the one that doesn't break take a quarter.
            constexpr double widths[] = { 0.5, 1, 0.5, 1, 0.333, 0.278, 0.167, 0.5, 0.25, 0.167, 0.1 };
            atom.box.width = (c >= 0x2000 ? widths[c - 0x2000] : 0.25) * size;
        } else if (c >= 0x2061 && c <= 0x2064) {
            // Signs that say something without being seen.
        } else {
            // Only what is drawn changes. The text, the positions and the class that was found
            // above stay those of the typed character.
            if (c == '-')
                c = 0x2212;
            else if (c == '*')
                c = 0x2217;
            else if (c == '\'')
                c = 0x2032;
            const uint32_t letter = mathLetter(c, look.script, look.bold, look.italic);
            // When the font has no glyph for the styled letter, the plain one is shown.
            const uint32_t shown = letter != c && m_font.glyph(letter) ? letter : c;
            atom.box = symbol(shown, size, look.color, atom.kind == Op && style.display);
            if (atom.kind == Op) {
                // Large signs stand around the axis.
                const double shift = (atom.box.ascent - atom.box.descent) / 2 - axis(size);
                Box centered;
                centered.add(atom.box, 0, shift);
                centered.width = atom.box.width;
                atom.box = std::move(centered);
            }
        }
        if (look.underline || look.strike) {
            const double line = 0.05 * size, y = look.underline ? 0.12 * size : -0.26 * size;
            // This ink also goes to atoms that had none: an underlined space then no longer counts
            // as blank in row(), and gets the spacing of its class.
            atom.box.inks.push_back(bar({ 0, y, atom.box.width, line }, look.color));
        }
        out.push_back(std::move(atom));
    }
}

std::vector<Atom> Setter::atoms(const List &list, const Style &style)
{
    std::vector<Atom> out;
    for (const Node &node : list.nodes) {
        // Relies on the order of the types: from FunctionRun on they are plain text, everything
        // before is a structure with arguments.
        if (node.type >= FunctionRun) {
            addRun(out, node, style);
            continue;
        }
        Atom atom;
        atom.start = node.start;
        atom.end = node.end;
        atom.box = function(node, style, atom.kind);
        out.push_back(std::move(atom));
    }
    // A sign between nothing and something belongs to what follows.
    for (size_t i = 0; i < out.size(); ++i) {
        if (out[i].kind != Bin)
            continue;
        const bool opens = i == 0 || out[i - 1].kind == Bin || out[i - 1].kind == Rel || out[i - 1].kind == Open
            || out[i - 1].kind == Punct || out[i - 1].kind == Op || out[i - 1].isAlignment;
        const bool closes = i + 1 == out.size() || out[i + 1].kind == Rel || out[i + 1].kind == Close;
        if (opens || closes)
            out[i].kind = Ord;
    }
    return out;
}

// Places the atoms from left to right on one baseline and sets the caret stops between them. It
// reads the kinds as atoms() left them, so neighbours have to be settled before.
Box Setter::row(std::vector<Atom> &atoms, int start, int end, double size, const Style &style) const
{
    Box box;
    double x = 0;
    const double top = -0.75 * size, bottom = 0.25 * size;
    bool isBlank = true;
    for (size_t i = 0; i < atoms.size(); ++i) {
        Atom &atom = atoms[i];
        // Atoms without ink, such as spaces and & signs, get no class spacing on either side: what
        // somebody typed as a space isn't widened.
        const bool wasBlank = std::exchange(isBlank, atom.box.inks.empty());
        if (i > 0 && !wasBlank && !isBlank) {
            // Row for the left neighbour, column for the right one. In "a+b" at size 18 both sides
            // of the plus read -4, which gives 4 on each side in text and nothing in scripts.
            const int space = kSpaces[atoms[i - 1].kind][atom.kind];
            if (space > 0 || (space < 0 && style.level == 0))
                x += std::abs(space) / 18.0 * size;
        }
        box.stops.push_back({ atom.start, x, top, bottom });
        box.add(atom.box, x, 0);
        x += atom.box.width;
    }
    // A single atom passes on where it leans and where its accent sits. Of several only the last
    // one's lean counts, since that is where a superscript is attached.
    if (atoms.size() == 1) {
        box.italic = atoms.front().box.italic;
        box.accent = atoms.front().box.accent;
    } else if (!atoms.empty()) {
        box.italic = atoms.back().box.italic;
    }
    // Without atoms one stop remains, so an empty cell can be entered. Otherwise the closing stop
    // comes only if end is where the last atom ends; lines() passes -1 to leave it out.
    if (atoms.empty())
        box.stops.push_back({ start, 0, top, bottom });
    else if (end == atoms.back().end)
        box.stops.push_back({ end, x, top, bottom });
    box.width = x;
    return box;
}

Box Setter::list(const List &list, const Style &style, bool isRequired)
{
    Style own = style;
    // A positive argSz makes the argument larger by lowering its level: from level 1, the value 1
    // leads to 0 and -1 leads to 2. The result stays within 0 to 2.
    own.level = qBound(0, style.level - list.structure.number("argSz"), 2);
    // An empty list has no character of its own, so size and colour are those of the character
    // before it, or of the first one at the start of the text.
    const double size = em(list.nodes.empty() ? std::max(0, list.start - 1) : list.start, own);
    if (list.nodes.empty())
        return emptyPlace(list.start, size, lookAt(std::max(0, list.start - 1)).color, isRequired);
    std::vector<Atom> parts = atoms(list, own);
    return row(parts, list.start, list.end, size, own);
}

// Sets the atoms once and then shares them out to lines, so the width of an atom doesn't depend on
// the line it lands in. The result has at least one box, even for an empty tree.
std::vector<Box> Setter::lines(const List &tree)
{
    const Style style { m_source.place >= DisplayCenterGroup, 0, false };
    const double size = em(0, style);
    if (tree.nodes.empty())
        return { emptyPlace(tree.start, size, lookAt(0).color, true) };
    std::vector<Atom> all = atoms(tree, style);
    std::vector<Box> out;
    const double indent = 2 * size;
    size_t from = 0;
    while (from < all.size()) {
        // A line ends where somebody broke it, else at the last relation that fits, unless it would be nearly empty, else at the
        // last operator.
        constexpr double Least = 0.5; // of the room
        double x = out.empty() ? 0 : indent;
        size_t to = from, relation = 0, operation = 0;
        bool isForced = false;
        for (; to < all.size(); ++to) {
            // The test against from lets every line take at least one atom; without it an atom
            // that breaks would be met again and again.
            if (to > from && (all[to].mayBreak && m_source.place >= DisplayCenterGroup)) {
                isForced = true;
                break;
            }
            const double before = x;
            // An estimate of the spaces that row() adds later: a relation has 5/18 on both sides,
            // about 0.55 em, and an operator 4/18 on both, about 0.45.
            x += all[to].box.width + (all[to].kind == Rel ? 0.55 : all[to].kind == Bin ? 0.45 : 0) * size;
            // A width of 0 or less means that there is no limit. An atom wider than the room still
            // gets a line.
            if (m_source.width > 0 && x > m_source.width && to > from)
                break;
            // In a room of 200, a relation at 80 is passed over and one at 120 is kept. Each later
            // one replaces it, so the last that fits wins.
            if (to > from && all[to].kind == Rel && before >= Least * m_source.width)
                relation = to;
            if (to > from && (all[to].kind == Bin || all[to].kind == Rel))
                operation = to;
            // The break belongs to the line that it ends, hence the step past it.
            if (all[to].end == all[to].start + 1 && m_source.text[all[to].start] == QChar(TxLineBreak)) {
                ++to;
                isForced = true;
                break;
            }
        }
        // Index 0 can stand for "none found", as both are only set to values above from. With no
        // place to break at, the rest stays on one line and sticks out.
        if (!isForced && to < all.size())
            to = relation ? relation : operation ? operation : all.size();
        // Breaking "a+b=c" at the equals sign gives "a+b" and "=c", or with this setting "a+b="
        // and "c".
        if (!isForced && to < all.size() && m_source.endsWithOperator)
            ++to;
        // By now to is greater than from on each path, so the part isn't empty and the loop moves
        // on. The atoms are moved out, which is possible because later turns start at to.
        std::vector<Atom> part(std::make_move_iterator(all.begin() + long(from)), std::make_move_iterator(all.begin() + long(to)));
        const int end = part.back().end;
        // Only the last line gets a stop at its end. For the others that position is the first
        // stop of the next line, and the caret would have two places for it.
        Box line = row(part, part.front().start, to == all.size() ? end : -1, size, style);
        if (!out.empty() && !isForced && m_source.width > 0) {
            Box moved;
            moved.add(line, indent, 0);
            moved.width = line.width + indent;
            line = std::move(moved);
        }
        out.push_back(std::move(line));
        from = to;
    }
    // A break at the very end leaves an empty line to write on.
    for (Box &line : out)
        line.grow(0.75 * size, 0.22 * size);
    return out;
}

// ----------------------------------------------------------------------------------------------------------- functions

Box Setter::function(const Node &node, const Style &style, Class &kind)
{
    const double size = em(node.start, style);
    kind = Ord;
    switch (node.type) {
    case FunctionFrac: kind = Inner; return fraction(node, style, size);
    case FunctionRad: return radical(node, style, size);
    case FunctionScrSub:
    case FunctionScrSup:
    case FunctionScrSubSup:
    case FunctionScrPre: return scripts(node, style, size);
    case FunctionNary: kind = Inner; return nary(node, style, size);
    case FunctionDelim: return delimiters(node, style, size);
    case FunctionMat: kind = Inner; return matrix(node, style, size);
    case FunctionEqArray: kind = Inner; return equations(node, style, size);
    case FunctionAcc: return accent(node, style, size);
    case FunctionBar:
    case FunctionGroupChar: return overOrUnder(node, style, size);
    case FunctionBorderBox: return borders(node, style, size);
    case FunctionPhantom: return phantom(node, style);
    case FunctionLimLow:
    case FunctionLimUpp: {
        kind = Op;
        // The base keeps the style and only the limit becomes a cramped script. The result counts
        // as an operator, so a name like "lim" stands off from what follows.
        Box base = list(node.arguments[0], style), limit = list(node.arguments[1], style.script(true));
        const bool isLow = node.type == FunctionLimLow;
        return limits(std::move(base), isLow ? &limit : nullptr, isLow ? nullptr : &limit, size);
    }
    case FunctionFunc: {
        kind = Inner;
        Box box = list(node.arguments[0], style);
        Box operand = list(node.arguments[1], style);
        // "sin x" gets a sixth of an em between name and operand, "sin(x)" gets none, provided the
        // bracket is a delimiter function and not a typed character.
        const bool opensBracket = !node.arguments[1].nodes.empty()
            && node.arguments[1].nodes.front().type == FunctionDelim;
        const double x = box.width + (opensBracket ? 0 : size / 6);
        box.add(operand, x, 0);
        box.width = x + operand.width;
        return box;
    }
    default: {
        Box box = list(node.arguments[0], style);
        // The content is spaced like one binary operator, unless atoms() finds no operand beside
        // it.
        if (node.structure.flag("opEmu"))
            kind = Bin;
        if (!node.structure.flag("diff"))
            return box;
        // The dx of an integral keeps its distance.
        Box apart;
        apart.add(box, size / 6, 0);
        apart.width = box.width + size / 6;
        return apart;
    }
    }
}

Box Setter::fraction(const Node &node, const Style &style, double size)
{
    const QString type = node.structure.value("type", QStringLiteral("bar"));
    const QColor &color = lookAt(node.start).color;
    Box box;
    if (type == QLatin1String("lin") || type == QLatin1String("skw")) {
        const bool isSkewed = type == QLatin1String("skw");
        // Side by side the parts keep their size; a skewed fraction sets them as scripts.
        const Style part = isSkewed ? style.script(false) : style.inner(false);
        Box over = list(node.arguments[0], part), under = list(node.arguments[1], part);
        const double lift = isSkewed ? c(HB_OT_MATH_CONSTANT_SKEWED_FRACTION_VERTICAL_GAP, size) + 0.3 * size : 0;
        // The slash has to reach the top of the raised numerator, hence the lift in its height.
        Box slash = fence(QStringLiteral("/"), std::max(over.ascent + lift, under.ascent),
            std::max(over.descent, under.descent), size, color, true);
        box.add(over, 0, -lift);
        // In a skewed fraction the parts move 0.08 em under the slash on either side, as it leaves
        // corners free there.
        double x = over.width - (isSkewed ? 0.08 * size : 0);
        box.add(slash, x, 0);
        x += slash.width - (isSkewed ? 0.08 * size : 0);
        box.add(under, x, isSkewed ? 0.12 * size : 0);
        box.width = x + under.width;
        return box;
    }
    // The parts of a display fraction lose display but not size; a fraction within them is set one
    // level smaller, and the next one smaller again, until level 2.
    const Style part = style.display ? Style { false, style.level, false } : style.script(false);
    Style lower = part;
    lower.cramped = true;
    Box over = list(node.arguments[0], part), under = list(node.arguments[1], lower);
    const bool d = style.display;
    // Without a bar the thickness is 0; the gaps still hold, so the two parts can't touch.
    const double line = type == QLatin1String("noBar") ? 0 : c(HB_OT_MATH_CONSTANT_FRACTION_RULE_THICKNESS, size);
    const double middle = axis(size);
    double up = c(d ? HB_OT_MATH_CONSTANT_FRACTION_NUMERATOR_DISPLAY_STYLE_SHIFT_UP
                    : HB_OT_MATH_CONSTANT_FRACTION_NUMERATOR_SHIFT_UP,
        size);
    double down = c(d ? HB_OT_MATH_CONSTANT_FRACTION_DENOMINATOR_DISPLAY_STYLE_SHIFT_DOWN
                      : HB_OT_MATH_CONSTANT_FRACTION_DENOMINATOR_SHIFT_DOWN,
        size);
    const double gapUp = c(d ? HB_OT_MATH_CONSTANT_FRACTION_NUM_DISPLAY_STYLE_GAP_MIN
                             : HB_OT_MATH_CONSTANT_FRACTION_NUMERATOR_GAP_MIN,
        size);
    const double gapDown = c(d ? HB_OT_MATH_CONSTANT_FRACTION_DENOM_DISPLAY_STYLE_GAP_MIN
                               : HB_OT_MATH_CONSTANT_FRACTION_DENOMINATOR_GAP_MIN,
        size);
    // The font's shift is a minimum; a deep numerator goes higher. With the axis at 3, a line of
    // 0.5, a gap of 1 and a descent of 3 it is 3 + 0.25 + 1 + 3 = 7.25.
    up = std::max(up, middle + line / 2 + gapUp + over.descent);
    // The same downwards. Here the axis is taken off, because the bar lies above the baseline: an
    // ascent of 8 gives 8 + 1 + 0.25 - 3 = 6.25.
    down = std::max(down, under.ascent + gapDown + line / 2 - middle);
    const double pad = 0.08 * size, width = std::max(over.width, under.width) + 2 * pad;
    box.add(over, (width - over.width) / 2, -up);
    box.add(under, (width - under.width) / 2, down);
    if (line > 0)
        box.inks.push_back(bar({ pad / 2, -middle - line / 2, width - pad, line }, color));
    box.width = width;
    return box;
}

Box Setter::radical(const Node &node, const Style &style, double size)
{
    const QColor &color = lookAt(node.start).color;
    Box inner = list(node.arguments[1], style.inner());
    const double line = c(HB_OT_MATH_CONSTANT_RADICAL_RULE_THICKNESS, size);
    const double gap = c(style.display ? HB_OT_MATH_CONSTANT_RADICAL_DISPLAY_STYLE_VERTICAL_GAP
                                       : HB_OT_MATH_CONSTANT_RADICAL_VERTICAL_GAP,
        size);
    // Roots side by side are as high as each other as long as their contents are simple.
    const double up = std::max(inner.ascent, 0.5 * size), down = std::max(inner.descent, 0.06 * size);
    // What the sign has to span: the content, the gap above it and the line.
    const double height = up + down + gap + line;
    const uint32_t glyph = m_font.glyph(0x221A);
    Box sign = glyph ? glyphs(m_font.stretch(glyph, height * m_font.unitsPerEm() / size, true), size, color, true)
                     : symbol(0x221A, size, color);
    const double signHeight = sign.ascent + sign.descent;
    // What the sign has too much goes above and below alike.
    const double surplus = std::max(0.0, signHeight - height) / 2;
    const double top = up + gap + surplus + line;
    Box box;
    double x = 0;
    const Structure &s = node.structure;
    // Brings the top of the sign to the upper edge of the line, whether the sign is one glyph or
    // stands on the baseline as an assembly.
    const double signY = sign.ascent - top;
    if (!s.flag("degHide")) {
        Box degree = list(node.arguments[0], { false, 2, true });
        // This constant is a percentage. Passing the units per em as the size cancels the scaling
        // in c(), so 60 comes out as 0.6.
        const double raise = c(HB_OT_MATH_CONSTANT_RADICAL_DEGREE_BOTTOM_RAISE_PERCENT, m_font.unitsPerEm()) / 100;
        const double before = c(HB_OT_MATH_CONSTANT_RADICAL_KERN_BEFORE_DEGREE, size);
        const double after = c(HB_OT_MATH_CONSTANT_RADICAL_KERN_AFTER_DEGREE, size);
        const double bottom = signHeight - top; // of the sign, below the baseline
        // The foot of the degree stands at that share of the sign's height above the sign's foot.
        box.add(degree, std::max(0.0, before), bottom - raise * signHeight - degree.descent);
        // The kern after the degree is usually negative and pulls the sign below it: 3 before, a
        // degree of 5 and -6 after put the sign at 2. It never starts left of 0.
        x = std::max(0.0, before + degree.width + after);
    }
    box.add(sign, x, signY);
    x += sign.width;
    box.inks.push_back(bar({ x, -top, inner.width + 0.08 * size, line }, color));
    box.add(inner, x + 0.02 * size, 0);
    // The extra room keeps whatever stands above from touching the line.
    box.grow(top + c(HB_OT_MATH_CONSTANT_RADICAL_EXTRA_ASCENDER, size), 0);
    box.width = x + inner.width + 0.1 * size;
    return box;
}

// A null pointer means that there is no such script. The base has to come with its final width and
// italic correction, as both decide where the scripts start.
Box Setter::attachScripts(Box base, Box *sub, Box *sup, const Style &style, double size) const
{
    double up = 0, down = 0;
    if (sup) {
        // The largest of three demands: the usual shift, staying near the top of a high base, and
        // keeping the script's own foot high enough above the baseline.
        up = std::max({ c(style.cramped ? HB_OT_MATH_CONSTANT_SUPERSCRIPT_SHIFT_UP_CRAMPED
                                        : HB_OT_MATH_CONSTANT_SUPERSCRIPT_SHIFT_UP,
                            size),
            base.ascent - c(HB_OT_MATH_CONSTANT_SUPERSCRIPT_BASELINE_DROP_MAX, size),
            sup->descent + c(HB_OT_MATH_CONSTANT_SUPERSCRIPT_BOTTOM_MIN, size) });
    }
    if (sub) {
        down = std::max({ c(HB_OT_MATH_CONSTANT_SUBSCRIPT_SHIFT_DOWN, size),
            base.descent + c(HB_OT_MATH_CONSTANT_SUBSCRIPT_BASELINE_DROP_MIN, size),
            sub->ascent - c(HB_OT_MATH_CONSTANT_SUBSCRIPT_TOP_MAX, size) });
    }
    // If the two come too close, the lower one gives way. Up 5 with a descent of 1 and down 3 with
    // an ascent of 6 leave 1 between them; a gap of 2 moves the subscript down to 4.
    if (sub && sup) {
        const double gap = c(HB_OT_MATH_CONSTANT_SUB_SUPERSCRIPT_GAP_MIN, size);
        const double now = up - sup->descent + down - sub->ascent;
        if (now < gap)
            down += gap - now;
    }
    const double after = c(HB_OT_MATH_CONSTANT_SPACE_AFTER_SCRIPT, size);
    const double x = base.width;
    double width = x;
    if (sup) {
        // The superscript clears the lean of the base, while the subscript stays at its plain
        // width.
        base.add(*sup, x + base.italic, -up);
        width = std::max(width, x + base.italic + sup->width + after);
    }
    if (sub) {
        base.add(*sub, x, down);
        width = std::max(width, x + sub->width + after);
    }
    base.width = width;
    // The lean has been used up. An accent of -1 makes accent() take the middle of the whole
    // instead of a point on the base.
    base.italic = 0;
    base.accent = -1;
    return base;
}

/// The font has raised them already.
bool Setter::isPrimes(const List &list) const
{
    static const QString primes = QStringLiteral("'′″‴⁗");
    const QString text = m_source.text.mid(list.start, list.end - list.start);
    // An empty script isn't a prime: it goes the ordinary way and shows its empty place.
    return !text.isEmpty() && std::all_of(text.begin(), text.end(), [](QChar c) { return primes.contains(c); });
}

Box Setter::scripts(const Node &node, const Style &style, double size)
{
    const auto &a = node.arguments;
    // Here the arguments are sub, sup and base. In the other types the base comes first, then the
    // subscript if there is one, then the superscript.
    if (node.type == FunctionScrPre) {
        Box sub = list(a[0], style.script(true)), sup = list(a[1], style.script(style.cramped)),
                  base = list(a[2], style);
        // The scripts end where the base begins.
        Box room;
        // A base without width or ink that only lends its height, so that the scripts are placed
        // as high and low as they would be behind the real base.
        room.ascent = base.ascent;
        room.descent = base.descent;
        const double width = std::max(sub.width, sup.width);
        Box lower, upper;
        // Widths 4 and 6 put the narrower script at 2, so both end at 6.
        lower.add(sub, width - sub.width, 0);
        upper.add(sup, width - sup.width, 0);
        lower.width = upper.width = width;
        Box box = attachScripts(std::move(room), &lower, &upper, style, size);
        const double x = box.width;
        box.add(base, x, 0);
        box.width = x + base.width;
        box.italic = base.italic;
        return box;
    }
    Box base = list(a[0], style);
    const bool hasSub = node.type != FunctionScrSup, hasSup = node.type != FunctionScrSub;
    if (hasSup && isPrimes(a[hasSub ? 2 : 1])) {
        // Primes are set in the style of the base and stand on its baseline.
        Box primes = list(a[hasSub ? 2 : 1], style), sub = hasSub ? list(a[1], style.script(true)) : Box();
        // Has to be read before the base is moved away below.
        const double x = base.width + base.italic;
        Box box = hasSub ? attachScripts(std::move(base), &sub, nullptr, style, size) : std::move(base);
        box.add(primes, x, 0);
        box.width = std::max(box.width, x + primes.width);
        return box;
    }
    Box sub = hasSub ? list(a[1], style.script(true)) : Box();
    Box sup = hasSup ? list(a[hasSub ? 2 : 1], style.script(style.cramped)) : Box();
    if (node.structure.flag("alnScr")) // one exactly above the other
        base.italic = 0;
    return attachScripts(std::move(base), hasSub ? &sub : nullptr, hasSup ? &sup : nullptr, style, size);
}

Box Setter::limits(Box base, Box *below, Box *above, double size) const
{
    const double width = std::max({ base.width, below ? below->width : 0, above ? above->width : 0 });
    Box box;
    box.add(base, (width - base.width) / 2, 0);
    if (above) {
        // Distance between the top of the base and the baseline of the limit: the font's minimum,
        // or more if the limit has deep letters.
        const double rise = std::max(c(HB_OT_MATH_CONSTANT_UPPER_LIMIT_BASELINE_RISE_MIN, size),
            c(HB_OT_MATH_CONSTANT_UPPER_LIMIT_GAP_MIN, size) + above->descent);
        // Limits follow a leaning sign: the upper one goes right by half the italic correction and
        // the lower one left by as much.
        box.add(*above, (width - above->width) / 2 + base.italic / 2, -base.ascent - rise);
    }
    if (below) {
        const double drop = std::max(c(HB_OT_MATH_CONSTANT_LOWER_LIMIT_BASELINE_DROP_MIN, size),
            c(HB_OT_MATH_CONSTANT_LOWER_LIMIT_GAP_MIN, size) + below->ascent);
        box.add(*below, (width - below->width) / 2 - base.italic / 2, base.descent + drop);
    }
    box.width = width;
    return box;
}

Box Setter::nary(const Node &node, const Style &style, double size)
{
    const QColor &color = lookAt(node.start).color;
    const Structure &s = node.structure;
    // The integral sign is the default. An empty value gives code 0 and no sign at all, but limits
    // and operand are still set.
    const QString character = s.value("chr", QString(QChar(0x222B)));
    const uint32_t code = character.isEmpty() ? 0 : character.toUcs4().value(0);
    const bool isIntegral = code >= 0x222B && code <= 0x2233;
    // Comes first, because a growing sign needs its height.
    Box operand = list(node.arguments[2], style);
    Box sign;
    if (code) {
        if (s.flag("grow")) {
            const double up = std::max(operand.ascent, 0.9 * size), down = std::max(operand.descent, 0.4 * size);
            sign = fence(character, up, down, size, color, true);
        }
        Box usual = symbol(code, size, color, style.display);
        // Also true when the sign doesn't grow, as it is still empty then. A grown sign is only
        // kept if it is at least as high as the usual one.
        if (sign.ascent + sign.descent < usual.ascent + usual.descent) {
            sign = Box();
            sign.add(usual, 0, (usual.ascent - usual.descent) / 2 - axis(size));
            sign.width = usual.width;
            sign.italic = usual.italic;
        }
    }
    const bool hasSub = !s.flag("subHide"), hasSup = !s.flag("supHide");
    Box sub = hasSub ? list(node.arguments[0], style.script(true)) : Box();
    Box sup = hasSup ? list(node.arguments[1], style.script(style.cramped)) : Box();
    // Integrals carry their limits beside the sign, other signs below and above, unless the
    // structure says otherwise.
    const QString place = s.value("limLoc", isIntegral ? QStringLiteral("subSup") : QStringLiteral("undOvr"));
    Box box;
    if (place == QLatin1String("undOvr")) {
        box = limits(std::move(sign), hasSub ? &sub : nullptr, hasSup ? &sup : nullptr, size);
    } else {
        // The lower limit of a leaning sign goes under its overhang.
        sign.width -= sign.italic;
        box = attachScripts(sign, hasSub ? &sub : nullptr, hasSup ? &sup : nullptr, style, size);
        // The narrowed width must not let the operand run into the top of the sign.
        box.width = std::max(box.width, sign.width + sign.italic);
    }
    const double x = box.width + size / 6;
    box.add(operand, x, 0);
    box.width = x + operand.width;
    return box;
}

Box Setter::delimiters(const Node &node, const Style &style, double size)
{
    const QColor &color = lookAt(node.start).color;
    const Structure &s = node.structure;
    std::vector<Box> parts;
    // The brackets have at least the height of plain letters, so those around small contents don't
    // shrink.
    double up = 0.6 * size, down = 0.15 * size;
    for (const List &argument : node.arguments) {
        parts.push_back(list(argument, style));
        up = std::max(up, parts.back().ascent);
        down = std::max(down, parts.back().descent);
    }
    // Brackets that don't grow fall back to that height, however high the content is.
    if (!s.flag("grow", true)) {
        up = 0.6 * size;
        down = 0.15 * size;
    }
    // Any value other than "match" centres the brackets on the axis.
    const bool isCentered = s.value("shp", QStringLiteral("centered")) != QLatin1String("match");
    const auto sign = [&](const char *name, char usual) {
        return fence(s.value(name, QString(QLatin1Char(usual))), up, down, size, color, isCentered);
    };
    Box box = sign("begChr", '(');
    double x = box.width;
    Box between;
    if (parts.size() > 1) {
        // An empty separator gives 0, which classOf() takes as Ord; fence() then returns an empty
        // box and the parts stand side by side.
        const uint32_t separator = s.value("sepChr", QStringLiteral("|")).toUcs4().value(0);
        const bool isPunctuation = classOf(separator) == Punct;
        between = isPunctuation ? symbol(separator, size, color) : sign("sepChr", '|'); // commas don't grow
        between.width += isPunctuation ? size / 6 : 0;
    }
    for (size_t i = 0; i < parts.size(); ++i) {
        if (i) {
            // A copy for each gap, so whatever add() does to its argument can't reach the next
            // separator.
            Box one = between;
            box.add(one, x, 0);
            x += between.width;
        }
        box.add(parts[i], x, 0);
        x += parts[i].width;
    }
    Box last = sign("endChr", ')');
    box.add(last, x, 0);
    box.width = x + last.width;
    return box;
}

Box Setter::matrix(const Node &node, const Style &style, double size)
{
    // Rounded up, so 5 cells in 2 columns make 3 rows. There has to be at least one column.
    const int columns = node.columns(), count = int(node.arguments.size()), rows = (count + columns - 1) / columns;
    // Cells are never set in display style, but they keep their size.
    const Style cell { false, style.level, style.cramped };
    const bool isRequired = !node.structure.flag("plcHide");
    std::vector<Box> cells;
    std::vector<double> widths(size_t(columns), 0), up(size_t(rows), 0), down(size_t(rows), 0);
    for (int i = 0; i < count; ++i) {
        cells.push_back(list(node.arguments[size_t(i)], cell, isRequired));
        widths[size_t(i % columns)] = std::max(widths[size_t(i % columns)], cells.back().width);
        // Even a row of low letters has this height and depth, which keeps the distances between
        // baselines regular.
        up[size_t(i / columns)] = std::max({ up[size_t(i / columns)], cells.back().ascent, 0.62 * size });
        down[size_t(i / columns)] = std::max({ down[size_t(i / columns)], cells.back().descent, 0.18 * size });
    }
    const double least = node.structure.number("cSp");
    for (double &width : widths)
        width = std::max(width, least);
    const QStringList sides = node.columnSides();
    // 0 single, 1 one and a half, 2 double, 3 a size in points, 4 lines.
    const auto gap = [&](const char *rule, const char *value, double single, double unit) {
        // Rule 4 with an amount of 3 at size 12 counts in steps of 6 and gives 18; rule 3 takes
        // the amount as it is. Other values mean single spacing.
        const int kind = node.structure.number(rule), amount = node.structure.number(value);
        return kind == 1 ? 1.5 * single : kind == 2 ? 2 * single : kind == 3 ? amount * 1.0 : kind == 4 ? amount * unit : single;
    };
    const double across = gap("cGpRule", "cGp", size, size / 2), apart = gap("rSpRule", "rSp", 0.28 * size, size / 2);
    // Starts one gap below zero because each row adds one, though there are only gaps between
    // rows.
    double height = -apart;
    for (int r = 0; r < rows; ++r)
        height += up[size_t(r)] + down[size_t(r)] + apart;
    const QString align = node.structure.value("baseJc", QStringLiteral("center"));
    // The upper edge, with the middle on the axis: height 40 and axis 3 give -23, so the matrix
    // reaches from 23 above to 17 below. For "top" and "bot" the baseline of the first or last row
    // falls on the line instead.
    double y = -height / 2 - axis(size);
    if (align == QLatin1String("top"))
        y = -up[0];
    else if (align == QLatin1String("bot"))
        y = -height + down.back();
    Box box;
    for (int r = 0; r < rows; ++r) {
        y += up[size_t(r)];
        double x = 0;
        // The last row may have fewer cells than there are columns.
        for (int col = 0; col < columns && r * columns + col < count; ++col) {
            Box &one = cells[size_t(r * columns + col)];
            const QString side = sides.value(col);
            const double free = widths[size_t(col)] - one.width;
            // A column without a named side is centred.
            box.add(one, x + (side == QLatin1String("left") ? 0 : side == QLatin1String("right") ? free : free / 2), y);
            x += widths[size_t(col)] + across;
            // Takes off the gap behind the last column.
            box.width = std::max(box.width, x - across);
        }
        y += down[size_t(r)] + apart;
    }
    return box;
}

Box Setter::equations(const Node &node, const Style &style, double size)
{
    // Between & signs, cells stand to the right and to the left in turn, so that equals signs lie under each other.
    struct Row {
        std::vector<Box> cells;
        double up, down;
        QVector<int> marks;
    };
    std::vector<Row> rows;
    std::vector<double> widths;
    for (const List &argument : node.arguments) {
        // The same least height and depth as for the rows of a matrix.
        Row out { {}, 0.62 * size, 0.18 * size, {} };
        if (argument.nodes.empty()) {
            out.cells.push_back(list(argument, style));
        } else {
            std::vector<Atom> all = atoms(argument, style), part;
            int start = argument.start;
            // Runs one step past the last atom, so that the cell after the last & is closed as
            // well. "x&=1" gives the cells "x" and "=1".
            for (size_t i = 0; i <= all.size(); ++i) {
                if (i < all.size() && !all[i].isAlignment) {
                    part.push_back(std::move(all[i]));
                    continue;
                }
                // The position of the & is the last stop of the cell before it, and the next cell
                // starts one behind it, so each position has its own stop.
                const int end = i < all.size() ? all[i].start : argument.end;
                out.cells.push_back(row(part, start, end, size, style));
                start = end + 1;
                part.clear();
            }
        }
        // Columns are as wide as their widest cell over all rows; rows with fewer cells leave the
        // others untouched.
        for (size_t i = 0; i < out.cells.size(); ++i) {
            if (widths.size() <= i)
                widths.push_back(0);
            widths[i] = std::max(widths[i], out.cells[i].width);
            out.up = std::max(out.up, out.cells[i].ascent);
            out.down = std::max(out.down, out.cells[i].descent);
        }
        rows.push_back(std::move(out));
    }
    const double apart = 0.3 * size;
    double height = -apart;
    for (const Row &row : rows)
        height += row.up + row.down + apart;
    const QString align = node.structure.value("baseJc", QStringLiteral("center"));
    // Aligned like a matrix: around the axis, or by the baseline of the first or last row.
    double y = -height / 2 - axis(size);
    if (align == QLatin1String("top"))
        y = -rows.front().up;
    else if (align == QLatin1String("bot"))
        y = -height + rows.back().down;
    Box box;
    for (Row &row : rows) {
        y += row.up;
        double x = 0;
        for (size_t i = 0; i < row.cells.size(); ++i) {
            // Even cells end at the & and odd ones begin there. If no row has an &, there is one
            // column and the rows start at the left.
            const bool toTheRight = widths.size() > 1 && i % 2 == 0;
            // A cell that begins with a sign keeps its distance from the one before.
            const double gap = i % 2 == 1 ? 0.2 * size : i ? size : 0;
            x += gap;
            box.add(row.cells[i], x + (toTheRight ? widths[i] - row.cells[i].width : 0), y);
            x += widths[i];
        }
        box.width = std::max(box.width, x);
        y += row.down + apart;
    }
    return box;
}

Box Setter::accent(const Node &node, const Style &style, double size)
{
    const QColor &color = lookAt(node.start).color;
    Box base = list(node.arguments[0], style.inner());
    const QString character = node.structure.value("chr", QString(QChar(0x0302)));
    if (character.isEmpty())
        return base;
    const uint32_t code = character.toUcs4().value(0);
    // These are stretched to 85 percent of the base; others, such as dots, ask for width 0 and
    // keep their natural size.
    const bool isWide = code == 0x302 || code == 0x303 || code == 0x305 || code == 0x20D6 || code == 0x20D7
        || code == 0x20E1 || code == 0x30C || code == 0x306;
    Box sign = across(code, isWide ? base.width * 0.85 : 0, size, color);
    // A single letter knows where its accent belongs, which matters for slanted ones. Everything
    // else takes the accent in its middle.
    const double middle = base.accent > 0 ? base.accent : base.width / 2;
    const double x = middle - sign.width / 2;
    // The font draws accents over letters of this height.
    const double lift = std::max(0.0, base.ascent - c(HB_OT_MATH_CONSTANT_ACCENT_BASE_HEIGHT, size));
    const double width = base.width;
    Box box;
    // If the accent sticks out to the left, the base makes room: with x = -2 the base goes to 2
    // and the accent to 0.
    const double shift = std::max(0.0, -x);
    box.add(base, shift, 0);
    // The accent only moves up by what the base has beyond the height that the font draws for;
    // over lower letters it stays where the font has it.
    box.add(sign, x + shift, -lift);
    box.width = std::max(width + shift, x + shift + sign.width);
    box.italic = base.italic;
    return box;
}

Box Setter::overOrUnder(const Node &node, const Style &style, double size)
{
    const QColor &color = lookAt(node.start).color;
    Box base = list(node.arguments[0], style.inner());
    const bool isBar = node.type == FunctionBar;
    const bool isTop = node.structure.value("pos", QStringLiteral("bot")) == QLatin1String("top");
    Box box;
    if (isBar) {
        const double line = c(isTop ? HB_OT_MATH_CONSTANT_OVERBAR_RULE_THICKNESS : HB_OT_MATH_CONSTANT_UNDERBAR_RULE_THICKNESS, size);
        const double gap = c(isTop ? HB_OT_MATH_CONSTANT_OVERBAR_VERTICAL_GAP : HB_OT_MATH_CONSTANT_UNDERBAR_VERTICAL_GAP, size);
        box = base;
        box.inks.push_back(bar({ 0, isTop ? -base.ascent - gap - line : base.descent + gap, base.width, line }, color));
        // Beyond the bar itself one more line thickness is kept free, so stacked bars remain
        // apart.
        box.grow(isTop ? base.ascent + gap + 2 * line : 0, isTop ? 0 : base.descent + gap + 2 * line);
        return box;
    }
    const QString character = node.structure.value("chr", QString(QChar(0x23DF)));
    if (character.isEmpty())
        return base;
    Box sign = across(character.toUcs4().value(0), base.width, size, color);
    const double width = std::max(base.width, sign.width), gap = 0.08 * size;
    box.add(base, (width - base.width) / 2, 0);
    // The near edge of the sign, not its baseline, keeps the gap from the base, hence its descent
    // above and its ascent below.
    const double y = isTop ? -base.ascent - gap - sign.descent : base.descent + gap + sign.ascent;
    box.add(sign, (width - sign.width) / 2, y);
    box.width = width;
    // The part that stands at the named side rests on the line: mostly the text.
    const QString resting = node.structure.value("vertJc");
    // Going on from here means that the sign is the part at the named side. Otherwise the base is,
    // and it stands on the baseline already.
    if (resting.isEmpty() || (resting == QLatin1String("top")) != isTop)
        return box;
    Box moved;
    // Undoes the shift of the sign: if it was at -12, everything goes down by 12 and the sign
    // stands on the baseline.
    moved.add(box, 0, -y);
    moved.width = width;
    return moved;
}

Box Setter::borders(const Node &node, const Style &style, double size)
{
    const QColor &color = lookAt(node.start).color;
    const Structure &s = node.structure;
    Box base = list(node.arguments[0], style);
    const double line = 0.045 * size, pad = 0.14 * size;
    Box box;
    box.add(base, pad, 0);
    box.width = base.width + 2 * pad;
    // Has to come before the frame is taken, as edges and strikes are measured from the finished
    // box.
    box.grow(base.ascent + pad, base.descent + pad);
    const QRectF frame(0, -box.ascent, box.width, box.ascent + box.descent);
    // The flags hide an edge, so without any all four are drawn. Each bar lies inside the frame
    // and adds nothing to its size.
    const std::pair<const char *, QRectF> edges[] = { { "hideTop", { frame.left(), frame.top(), frame.width(), line } },
        { "hideBot", { frame.left(), frame.bottom() - line, frame.width(), line } },
        { "hideLeft", { frame.left(), frame.top(), line, frame.height() } },
        { "hideRight", { frame.right() - line, frame.top(), line, frame.height() } } };
    for (const auto &[name, rect] : edges) {
        if (!s.flag(name))
            box.inks.push_back(bar(rect, color));
    }
    const auto strike = [&](QPointF from, QPointF to) {
        const QPointF way = to - from;
        // Keeps the division below from failing when both ends coincide.
        const double length = std::max(1.0, std::hypot(way.x(), way.y()));
        // At right angles to the way and half a line long: for a way of (20, 0) it is (0, -line /
        // 2), so the polygon is a bar of full thickness around the way.
        const QPointF side(way.y() / length * line / 2, -way.x() / length * line / 2);
        Ink ink;
        ink.path.addPolygon(QVector<QPointF> { from + side, to + side, to - side, from - side, from + side });
        ink.color = color;
        box.inks.push_back(ink);
    };
    if (s.flag("strikeH"))
        strike({ frame.left(), frame.center().y() }, { frame.right(), frame.center().y() });
    if (s.flag("strikeV"))
        strike({ frame.center().x(), frame.top() }, { frame.center().x(), frame.bottom() });
    if (s.flag("strikeBLTR"))
        strike(frame.bottomLeft(), frame.topRight());
    if (s.flag("strikeTLBR"))
        strike(frame.topLeft(), frame.bottomRight());
    return box;
}

Box Setter::phantom(const Node &node, const Style &style)
{
    const Structure &s = node.structure;
    Box box = list(node.arguments[0], style);
    // Only the ink goes. Measures and caret stops remain, so the content keeps its room and can
    // still be edited.
    if (!node.isDrawn(0))
        box.inks.clear();
    // Set after the content was measured; what isn't hidden is still drawn in full and may overlap
    // its neighbours.
    if (s.flag("zeroWid"))
        box.width = 0;
    if (s.flag("zeroAsc"))
        box.ascent = 0;
    if (s.flag("zeroDesc"))
        box.descent = 0;
    return box;
}

}

// Returns one box for each line, each around its own baseline at 0; stacking them is left to the
// caller. The Setter lives for this call only, so its reference to the source can't outlast it.
std::vector<Box> setLines(const Source &source, const List &tree)
{
    return Setter(source).lines(tree);
}

}
