#pragma once
#include <QSizeF>

namespace drawing {
class AbstractTextFrame;
}

/// Old files know no kerning, without which words are wider, and their programs cut those that don't fit. So much longer lines
/// should be to end where they end here. EMU.
/// width: of the lines here, most: how much longer they can be, doubt: how many times as wide others may draw a line that is alone.
double missingRoom(const drawing::AbstractTextFrame *text, double width, double most, double doubt);
/// How much more room the text may take in other programs than there is for it. EMU.
QSizeF missingSpace(const drawing::AbstractTextFrame *text, const QSizeF &space);
