#pragma once
// Bullets and numbers of whole paragraphs, as people choose them.
#include "core/drawing/fill.h"
#include "core/text/text_ids.h"

#include <QString>

#include <optional>

class TextTarget;

struct TxListFormat {
    int type = TxNoList;
    int sign = -1; ///< a character, or a numbering style; -1: the usual one
    int first = 1; ///< number
    QString font; ///< of the bullet; empty: stays
    std::optional<float> size; ///< times that of the text
    std::optional<drawing::Color> color;
};

/// To all paragraphs of the texts. Those that had no list make room for the sign, others stand where they did.
HRESULT txSetList(const TextTarget &text, const TxListFormat &format);
/// What the first paragraph has.
TxListFormat txListOf(const TextTarget &text);
