#pragma once
#include <QByteArray>

class KPresentation;
class KTextStreamBase;
struct TxBeanGCPRange;

namespace pptxrw {

/// A piece of text with its formats, links and fields.
QByteArray writeTextPiece(KPresentation *, const KTextStreamBase *text, const TxBeanGCPRange &range);
/// Answers how many characters came in; negative when the piece can't be read.
int insertTextPiece(KPresentation *, KTextStreamBase *text, int position, const QByteArray &piece);

}
