#pragma once
#include <QByteArray>

namespace ppt {

class Deck;

/// The same presentation as a package, which the program reads like any other.
QByteArray packageOf(const Deck &deck);

}
