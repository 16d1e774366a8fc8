#pragma once
#include <QString>

#include <set>
#include <vector>

class AbstractTextStream;
class VynIndividualShape;
struct IPresentation;
struct ISlide;

/// Titles and texts of all slides as one text, in which each title begins a slide. It holds no text of its own: every
/// change goes to the slides, and the paragraphs are read anew. Changes belong into a step of the undo history.
class Outline {
public:
    struct Paragraph {
        int slide = 0; ///< from 0
        VynIndividualShape *shape = nullptr; ///< null: the title that the slide lacks
        int start = 0; ///< in the text of the shape
        int level = 0; ///< 0: of a title
        QString text; ///< without its mark
        bool operator==(const Paragraph &other) const;
        bool operator!=(const Paragraph &other) const { return !(*this == other); }
        bool startsSlide() const { return !level && !start; }
    };
    struct Place {
        int paragraph = 0, offset = 0;
        bool operator<(const Place &other) const
        {
            return paragraph != other.paragraph ? paragraph < other.paragraph : offset < other.offset;
        }
        bool operator==(const Place &other) const { return paragraph == other.paragraph && offset == other.offset; }
    };
    static constexpr int MostLevels = 9;

    explicit Outline(IPresentation *presentation);
    void read();
    const std::vector<Paragraph> &paragraphs() const { return m_paragraphs; }
    Place end() const;

    /// Empty texts are shown while the caret stands in them. True when one has gone.
    bool caretMoved(Place caret);

    /// The slides that go when this is replaced: those whose titles go, from the first to the last; false: none.
    bool slidesThatGo(Place from, Place to, int *first, int *last) const;
    /// Slides with more on them than a change of the outline could bring elsewhere, among those that it would delete:
    /// pictures, say, or notes. Ask before.
    bool wouldLoseContent(int firstSlide, int lastSlide) const;

    // All answer where the caret stands afterwards.

    /// Text without paragraph marks in the place of what is selected; slides whose titles go join the one before.
    Place replace(Place from, Place to, const QString &text);
    /// The same with paragraphs, as if they were typed.
    Place paste(Place from, Place to, const QString &text);
    /// In a title this begins a slide, which takes the text after the caret along.
    Place breakParagraph(Place at);
    /// To the next text on the slide, or to a new slide.
    Place goOn(Place at);
    /// One level up (-1) or down (1): titles become text of the slide before, text of the first level becomes titles.
    bool canIndent(int first, int last, int by) const;
    Place indent(int first, int last, int by, Place caret);

private:
    std::vector<VynIndividualShape *> texts(int slide, bool withEmpty) const;
    ISlide *slideAt(int index) const;
    Place placeOf(const VynIndividualShape *shape, int position) const;
    /// Makes the title that the slide lacks; null when its layout has none.
    VynIndividualShape *ensureShape(Place at);
    VynIndividualShape *ensureBody(int slide);
    /// Text of a slide that goes, from a shape on (null: all), joins another slide's.
    void moveBodies(int from, int to, const VynIndividualShape *first);
    void promote(const Paragraph &paragraph);
    /// After each change: reads, and fits the texts of these slides into their frames.
    void finish(int firstSlide, int lastSlide);

    IPresentation *m_presentation;
    std::vector<Paragraph> m_paragraphs;
    std::set<const VynIndividualShape *> m_shown; ///< empty texts that the user is about to fill
};
