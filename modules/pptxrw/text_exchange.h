#pragma once
#include <QByteArray>

class KPresentation;
class KTextStreamBase;
namespace drawing {
class AbstractTextFrame;
}
struct TxBeanGCPRange;

namespace pptxrw {

/// A piece of text with its formats, links and fields.
QByteArray writeTextPiece(KPresentation *, KTextStreamBase *text, const TxBeanGCPRange &range);
/// Gives a text the looks of a whole one: of its frame, and of its paragraphs one after the other.
bool applyTextFormat(KPresentation *, drawing::AbstractTextFrame *text, const QByteArray &piece);
/// Answers how many characters came in; negative when the piece can't be read.
int insertTextPiece(KPresentation *, KTextStreamBase *text, int position, const QByteArray &piece);

}
