#pragma once
// Bullets and numbers of whole paragraphs, as people choose them.
#include "core/drawing/dl_values.h"
#include "core/text/text_ids.h"

#include <QString>

#include <optional>

class KTextParaBase;
class TextPiece;
class TextTarget;

struct TxListFormat {
    static constexpr int SameList = -1;
    int type = TxNoList; ///< SameList: each paragraph keeps its own
    int sign = -1; ///< a character, or a numbering style; -1: the usual one
    int first = 0; ///< number; 0: that of the first paragraph's list, else 1
    QString font {}; ///< of the bullet; empty: stays
    std::optional<float> size {}; ///< times that of the text
    std::optional<drawing::TextBulletColor> color {};
};

/// Makes a paragraph hang behind its sign. One that hangs far enough stays; one that stands as its style has it follows
/// the style again.
void txHang(KTextParaBase *para, const TextPiece &where, bool numbered, bool wide);
/// size: of its letters, twips.
void txHang(KTextParaBase *para, int size, bool numbered, bool wide);
/// The text goes back to where its sign stood.
void txUnhang(KTextParaBase *para);
/// Roman numbers and those of full width need more room.
bool txIsWideNumbering(int style);

// Levels of all paragraphs, one up or down. Titles have none, and a paragraph at its limit holds all others.
bool txMayChangeLevels(const TextTarget &text, int by);
HRESULT txChangeLevels(const TextTarget &text, int by);
const WCHAR *txLevelStepName(int by);

/// To all paragraphs of the texts, which make room for the sign.
HRESULT txSetList(const TextTarget &text, const TxListFormat &format);
/// What the first paragraph has. SameList: others have another kind.
TxListFormat txListOf(const TextTarget &text);
