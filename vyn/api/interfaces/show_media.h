#pragma once

/// What zavVynSldShowWinMediaNotify tells of a film or sound; its place is in device pixels of the show.
namespace ShowMediumNews {
enum Kind : int { Other = 0, Film = 1, Sound = 2 };
enum Action : int { Begins = 0, Ends = 1, Pauses = 2, GoesOn = 3, Moves = 4 };
}
