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
    /// It says nothing itself: the page's number, date and the like.
    bool hasOnlyFields() const { return m_text.size() <= int(m_fields.size()); }
    bool hasLinks() const { return !m_links.empty(); }
    int kind() const { return m_kind; }
    /// How it begins, with all that it takes from the style of its kind.
    LevelFormat wholeFormat(const TextLevels &styles) const;
    /// Its formats state only what this one doesn't say as well.
    void leaveOut(const LevelFormat &known);
    /// All paragraphs. `styles`: formats that are inherited, to complete what is stated in halves.
    void write(Part &part, const TextStyles &styles) const;

private:
    struct ParagraphRun {
        int end, level;
        KParaPropImp format;
    };
    struct CharRun {
        int end;
        KSpanPropImp format;
    };
    struct LanguageRun {
        int end;
        KTextSpecInfoAccImpl language;
    };
    struct Field {
        int position, type, format;
        QString formatText; ///< of dates that were formatted freely
    };
    struct LinkRange {
        int start, end;
        Action action;
    };

    void readStyles(Cursor c);
    void readRuler(Cursor c);
    void readLanguages(Cursor c);
    const ParagraphRun &paragraphAt(int position) const;
    /// With the language; `end`: where the next format or language begins.
    KSpanPropImp charactersAt(int position, int *end) const;
    void writeParagraph(Part &part, const TextLevels &levels, int start, int end) const;
    void writePiece(Part &part, int start, int end, const KSpanPropImp &format, const Field *field) const;
    void writeField(Part &part, const Field &field, const KSpanPropImp &format, const std::vector<Action> &actions) const;

    QString m_text;
    int m_kind = OtherText;
    std::vector<ParagraphRun> m_paragraphs;
    std::vector<CharRun> m_characters;
    std::vector<Field> m_fields;
    std::vector<LinkRange> m_links;
    std::vector<LaterBullet> m_later;
    std::vector<LanguageRun> m_languages;
};

extern const std::array<const char *, 9> kLevelElements;
/// Fonts that the theme names refer to it.
struct ThemeFonts {
    QString latin, asian;
    bool ofTitles = false;
};
/// a:lvl1pPr to a:lvl5pPr, and the deeper ones that newer programs know, where `deeper` tells of which kind they are.
void writeTextLevels(Part &part, const TextLevels &levels, const ThemeFonts &theme = {}, int deeper = TitleText);
/// For layouts: what a kind of text from CenteredBody on has of its own. In all else it follows the master, also when that changes.
void writeOwnTextLevels(Part &part, const TextStyles &styles, int kind);

}
