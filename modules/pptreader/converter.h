#pragma once
#include <vector>

#include <QByteArray>

namespace ppt {

class Deck;
struct OldAnimation;

/// The same presentation as a package, which the program reads like any other, and what the package can't tell.
QByteArray packageOf(const Deck &deck, std::vector<OldAnimation> *animations);

}
