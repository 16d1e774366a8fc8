#pragma once
// Turns a binary presentation into the package that the reader of presentations knows.
#include "modules/pptreader/timing.h"

struct IBreakIO;

namespace ppt {

struct ConvertedDeck {
    QByteArray package;
    // What only the finished presentation can take.
    std::vector<OldAnimation> animations;
    QStringList damage; ///< sentences for people
    bool isShortened = false; ///< it would have cost too much
    bool hasAllLayouts = false; ///< newer programs left them
    int completeMasters = 0; ///< that addLayouts() gave theirs
};

/// Any thread. Incomplete when the work is cancelled; what would cost too much is left out, unless all is wanted.
ConvertedDeck convert(const Deck &deck, IBreakIO *work, bool isWhole);
/// Once the presentation was made of the package: for about so many seconds. False when there is more to do.
bool addLayouts(IPresentation *presentation, ConvertedDeck *deck, double seconds);
/// All that is left.
void finishImport(IPresentation *presentation, ConvertedDeck deck);

}
