#pragma once
// Turns a binary presentation into the package that the reader of presentations knows.
#include "modules/pptreader/timing.h"

struct IBreakIO;

namespace ppt {

struct ConvertedDeck {
    QByteArray package;
    // What only the finished presentation can take.
    std::vector<OldAnimation> animations;
    bool hasAllLayouts = false; ///< newer programs left them
};

/// Any thread. Incomplete when the work is cancelled.
ConvertedDeck convert(const Deck &deck, IBreakIO *work);
/// Once the presentation was made of the package.
void finishImport(IPresentation *presentation, ConvertedDeck deck);

}
