#pragma once
#include <QByteArray>

#include <vector>

class KPresentation;
class KTextStreamBase;
namespace drawing {
class AbstractTextFrame;
}
struct TxPart;

namespace pptxrw {

/// Text with its formats, links and fields. Each part begins a paragraph.
QByteArray writeTextPiece(KPresentation *, const std::vector<TxPart> &parts);
/// Gives a text the looks of a whole one: of its frame, and of its paragraphs one after the other.
bool applyTextFormat(KPresentation *, drawing::AbstractTextFrame *text, const QByteArray &piece);
/// Answers how many characters came in; negative when the piece can't be read.
int insertTextPiece(KPresentation *, KTextStreamBase *text, int position, const QByteArray &piece);

}
