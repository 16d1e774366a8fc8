#pragma once
// Finding and replacing in all texts of a presentation.
#include "core/text/text_range.h"

#include <QString>

#include <functional>
#include <vector>

class AbstractTextStream;
struct IPresentation;
struct ISlideBase;
namespace drawing {
class AbstractTextFrame;
}

/// Letters of symbol fonts as they look, each where it is: an "m" may be a µ, and 50 µg no 50 mg. U+FFFD for what needs more room.
QString seenText(AbstractTextStream *stream, const TxBeanGCPRange &range);
/// A stretch with U+FFFC for each field: fields are no characters, whatever stands for them.
QString findableText(AbstractTextStream *stream, const TxBeanGCPRange &range);

/// What to look for.
struct KFindTextMatcher {
    QString text;
    bool matchCase = false;
    bool wholeWords = false;
    bool matchWidth = false; ///< full-width letters are others than ordinary ones

    /// In order; they don't overlap. isWord: whether the letter at a position is a word of its own.
    std::vector<TxBeanGCPRange> matchesIn(const QString &text, const std::function<bool(int)> &isWord = {}) const;
    /// Fields don't match.
    std::vector<TxBeanGCPRange> matchesIn(const drawing::AbstractTextFrame *frame) const;
};

struct KFoundText {
    drawing::AbstractTextFrame *frame = nullptr;
    TxBeanGCPRange range;
};

/// Texts with contents in the order in which people go through them: slides with their notes, masters, layouts,
/// the masters of notes and handouts. Prompts of placeholders are no contents.
std::vector<drawing::AbstractTextFrame *> textsOf(IPresentation *presentation);
enum class EmptyTexts { LeftOut, Too };
/// The same of one page, a slide's with those of its notes.
std::vector<drawing::AbstractTextFrame *> textsOf(ISlideBase *page, EmptyTexts empty = EmptyTexts::LeftOut);
/// The first text with letters on the page, mostly its title, else on those before it; besides the one that somebody begins there.
AbstractTextStream *textBefore(ISlideBase *page, const AbstractTextStream *begun = nullptr);
/// Chinese, Japanese and Korean letters besides those of that text, enough to tell the language: on the page, else near it.
QString asianLettersAround(ISlideBase *page, const AbstractTextStream *besides);
/// Where a search begins that nobody put into a text: on that page, or on the next one that has any. Null without texts.
drawing::AbstractTextFrame *firstTextFrom(const std::vector<drawing::AbstractTextFrame *> &texts, ISlideBase *page);

/// The first match at or behind a position, going on from the first text after the last one. Null frame: none.
/// wrapped tells whether it lies before the position.
KFoundText findText(const std::vector<drawing::AbstractTextFrame *> &texts, const KFindTextMatcher &what,
    const drawing::AbstractTextFrame *from, int position, bool *wrapped);

/// Within the caller's step. The new text looks like the first character of the old one. E_ACCESSDENIED in
/// texts that can't be changed.
HRESULT replaceText(const KFoundText &found, const QString &text);
/// Within the caller's step: alternative texts, tips of links, names of sections, and those of series and categories in the data of charts.
/// change answers how often it changed the text, the whole how often all were.
int changeUnseenTexts(IPresentation *presentation, const std::function<int(QString &)> &change);
/// Each of these places, in their order. Negative: people stopped it. See goOnChanging().
int replaceEach(drawing::AbstractTextFrame *frame, const std::vector<TxBeanGCPRange> &places, const std::function<QString(const TxBeanGCPRange &)> &text);
/// Answers how many, with those that nobody sees; -1 when people stopped it. There are breaks between any two.
int replaceAllTexts(IPresentation *presentation, const KFindTextMatcher &what, const QString &text);
/// Where no search can stop: in alternative texts, tips of links, names of sections and the data of charts. A section's page is its first one.
std::vector<ISlideBase *> pagesWithUnseenText(IPresentation *presentation, const KFindTextMatcher &what);
/// Slides with comments that hold it. These stay as their authors wrote them.
std::vector<ISlideBase *> slidesWithComment(IPresentation *presentation, const KFindTextMatcher &what);
/// Slides with shapes to which somebody gave such a name. Programs number theirs: "Title 1".
std::vector<ISlideBase *> slidesWithShapeName(IPresentation *presentation, const KFindTextMatcher &what);
