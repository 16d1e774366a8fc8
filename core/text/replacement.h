#pragma once
// Edits that together put something in place of a stretch of text.
#include "core/text/text_stream_face.h"

/// Ranges that were there before it stay as they are while it lives, and then hold the new text where they held the old
/// one, as after a single edit.
class TxReplacement {
public:
    TxReplacement(AbstractTextStream *stream, const TxBeanGCPRange &old);
    ~TxReplacement();
    TxReplacement(const TxReplacement &) = delete;
    TxReplacement &operator=(const TxReplacement &) = delete;

private:
    AbstractTextStream *const m_stream;
    const TxBeanGCPRange m_old;
    const int m_length;
};
