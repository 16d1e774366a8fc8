#pragma once
// Whether people see the words of a text, and the shapes of a page, where they stand.
#include <QString>

#include <functional>
#include <set>
#include <vector>

struct ISlideBase;
class KTextStreamBase;
struct TxBeanGCPRange;
namespace drawing {
class AbstractShape;
}

/// Letters that are clear or tiny: whoever copies a text doesn't know of them, and would run or pay what they say.
/// In order; blanks and ends of lines among them are seen by what they part. Words in the colours of what they lie on stay: nobody can tell
/// that for sure, and some that people see would be lost.
std::vector<TxBeanGCPRange> unseenIn(KTextStreamBase *text, const TxBeanGCPRange &range);
/// Whether people can read that letter where it stands.
bool isSeenAt(KTextStreamBase *text, int pos);
/// Pasted words that nobody would see by the look of their new place, such as its second level, look like the first others that came with them.
void showPasted(KTextStreamBase *text, const TxBeanGCPRange &range);
/// Whether people who see one letter see the other one of the same number, too: not when it is clear, has the colour of what it lies on, or is
/// a speck or far away beside it.
bool isSeenBeside(KTextStreamBase *text, int pos, int beside);
/// Those parts of the text that nobody sees say nothing, but lines and words stay apart.
QString blanksOf(KTextStreamBase *text, const TxBeanGCPRange &range);
/// What the text says without them, part by part as that function tells it.
QString withoutUnseen(KTextStreamBase *text, const TxBeanGCPRange &range, const std::function<QString(const TxBeanGCPRange &)> &wordsOf);

/// Those of these shapes of the page that people can tell from what lies below them; none of hundreds.
std::set<const drawing::AbstractShape *> seenAmong(ISlideBase *page, const std::vector<drawing::AbstractShape *> &shapes);
