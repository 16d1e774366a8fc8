#pragma once
// Numbers in front of paragraphs.
#include "core/text/text_styles.h"

#include <QString>

/// Counts paragraphs that come in order. A list goes on over deeper levels and ends at a paragraph of a lower level or
/// an unnumbered one of its own.
class TxNumbering {
public:
    /// The paragraph's number; list null: it has none, 0 is answered.
    int next(int level, const TxListEntry *list);

private:
    struct Level {
        bool running = false;
        TxListEntry list;
        int count = 0;
    };
    Level m_levels[TxMaxLevel + 1];
};

/// The number in a numbering style, with its brackets and stops. Empty for style -2.
QString numberText(int style, int number);
