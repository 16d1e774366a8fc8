#pragma once
// What keys in an outline do to slides.
#include "core/text/text_range.h"

#include <vector>

class KVynOutlineTextStream;
class VynIndividualShape;
struct IPresentation;
struct ISlide;
struct KVynObjUnit;

/// Splits, joins, raises and lowers slides and their texts, where a title begins a slide. Positions are those of the
/// outline's text. Changes belong into a step of the undo history, and answer where the caret stands then.
class Outline {
public:
    static constexpr int MostLevels = 9;

    explicit Outline(KVynOutlineTextStream *text);

    /// Whether a deletion is the business of a single title or text, which keeps its last mark. Whole slides aren't.
    bool isWithinUnit(const TxBeanGCPRange &range) const;
    /// The slides that go when this is deleted, from the first to the last; false: none.
    bool slidesThatGo(int from, int to, int *first, int *last) const;
    /// Slides with more on them than a change of the outline could bring elsewhere, among those that it would delete:
    /// pictures, say, or notes. Ask before.
    bool wouldLoseContent(int firstSlide, int lastSlide) const;

    /// Makes the first slide, or the title that a slide lacks.
    VynIndividualShape *EnsureTitleShape(int position);
    /// Slides whose titles go join the one before. The texts of a slide stay apart when only the mark between them goes.
    int deleteRange(int from, int to);
    /// In a title; the new slide takes the text behind the position and the texts of the slide along. At the start of a
    /// title it comes empty before it.
    int splitSlideAt(int position);
    /// To the next text of the slide, or to a new slide.
    int gotoNextPlaceholder(int position);
    /// The paragraphs between came into a title. Those that lie as high as any begin slides, deeper ones become their texts.
    /// What is on the slide stays with the old title.
    int splitTitle(int from, int to);

    /// One level up (-1) or down (1): titles become text of the slide before, text of the first level becomes titles.
    bool canIndent(const TxBeanGCPRange &range, int by) const;
    /// False: there are none.
    bool titlesIn(const TxBeanGCPRange &range, int *firstSlide, int *lastSlide) const;
    /// All paragraphs stay in their order. Only an empty title goes, unless the caret stands there.
    void indent(const TxBeanGCPRange &range, int by);

    /// Paragraphs at the edge of their text come into the next one, also on another slide. With a title its slide moves.
    /// Answers how far they went; 0: there is no way.
    int moveOn(const TxBeanGCPRange &range, bool up);
    /// Whole slides go before or behind another, with all that is on them: nobody wants them amid its title. Answers where
    /// their texts are then; empty: there are none in the range, or the position lies amid other text.
    TxBeanGCPRange moveSlidesTo(const TxBeanGCPRange &range, int position);

private:
    struct Paragraph {
        int slide;
        VynIndividualShape *shape; ///< null: the title that the slide lacks
        int start, length; ///< in its own text, without the mark
        int level; ///< 0: of a title
    };
    std::vector<Paragraph> collectParagraphs(const TxBeanGCPRange &range) const;
    ISlide *slideAt(int index) const;
    int startOfSlide(int index) const;
    VynIndividualShape *ensureBody(int slide);
    /// Text of a slide that goes, from a shape on (null: all), joins another slide's.
    void moveBodies(int from, int to, const VynIndividualShape *first);
    void joinTexts(const KVynObjUnit &first, int from, const KVynObjUnit &last, int to);
    void promote(const Paragraph &paragraph);
    void demoteTitle(const Paragraph &title, bool keepsEmpty);
    bool placeSlides(int first, int last, int at);
    int moveSlides(int first, int last, bool up);
    int moveToNextText(const KVynObjUnit &unit, const std::vector<Paragraph> &moved, bool up);
    /// Texts that have changed fit their frames again.
    void fit(int firstSlide, int lastSlide);

    KVynOutlineTextStream *m_text;
    IPresentation *m_presentation;
};
