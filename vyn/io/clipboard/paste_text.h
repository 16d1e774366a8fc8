#pragma once
#include "core/base/types.h"
#include "vyn/io/clipboard/paste_formats.h"

class KTextStreamBase;
struct TxBeanGCPRange;

/// The first of these letters that has the colour of most others in its text, counted from the start of the range. Negative: all of
/// them stand out, as red words do among black ones and syllables in two colours.
int usualColorIn(KTextStreamBase *text, const TxBeanGCPRange &range);
/// Puts copied text in place of the old one, as part of the caller's step. Usual: with its formats, but in the size and
/// colour of the text around. An empty last line goes only with the mark behind it. `added` gets the number of characters that came in.
/// old: with the whole of each fraction and the like, see integralRange.
/// asOutline: the lines of a title will be slides, so what stands below headings gets deeper levels. E_FAIL when the data holds no text.
HRESULT pasteText(
    const QMimeData *data, KTextStreamBase *text, const TxBeanGCPRange &old, PasteMode mode, int *added = nullptr, bool asOutline = false);
