#pragma once
#include "modules/pptreader/part.h"
#include "modules/pptreader/text_formats.h"

namespace ppt {

/// What a click does, from the records of a shape or of a part of a text.
struct Action {
    Record info;
    bool onHover = false, ofShape = false;
};
/// a:hlinkClick or its sister for the pointer above, when the action leads anywhere.
void writeAction(Part &part, const Action &action);

/// A text with its formats. Paragraphs end with '\r', lines with '\v'.
class Text {
public:
    /// From a text header on. `later`: what later versions added.
    Text(const std::vector<Record> &records, const Record &later);

    bool isEmpty() const { return m_text.isEmpty(); }
    /// Fields are one sign each.
    const QString &plainText() const { return m_text; }
    bool hasLinks() const { return !m_links.empty(); }
    int kind() const { return m_kind; }
    /// How it begins.
    LevelFormat firstFormat() const;
    /// All paragraphs. `styles`: formats that are inherited, to complete what is stated in halves.
    void write(Part &part, const TextStyles &styles) const;

private:
    struct ParagraphRun {
        int end, level;
        ParagraphFormat format;
    };
    struct CharRun {
        int end;
        CharFormat format;
    };
    struct Field {
        int position, type, format;
    };
    struct LinkRange {
        int start, end;
        Action action;
    };

    void readStyles(Cursor c);
    void readRuler(Cursor c);
    const ParagraphRun &paragraphAt(int position) const;
    const CharFormat &charactersAt(int position, int *end) const;
    void writeParagraph(Part &part, const TextLevels &levels, int start, int end) const;
    void writePiece(Part &part, int start, int end, const CharFormat &format, const Field *field) const;

    QString m_text;
    int m_kind = OtherText;
    std::vector<ParagraphRun> m_paragraphs;
    std::vector<CharRun> m_characters;
    std::vector<Field> m_fields;
    std::vector<LinkRange> m_links;
    std::vector<Numbering> m_numberings;
};

/// a:lvl1pPr to a:lvl5pPr. Fonts that the theme names refer to it.
void writeTextLevels(Part &part, const TextLevels &levels, const QString &themeFont = {}, bool isTitle = false);

}
