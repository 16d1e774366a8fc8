#pragma once
#include <initializer_list>

class KGalleryModelAbstractItem;
class KListCommand;

struct EntryCommand {
    const char *text; ///< marked for translation in "GalleryEntry"
    const char *command;
};
/// The menu of a gallery's entry: core commands that are told its number. What makes no sense where the user is is hidden.
KListCommand *addEntryMenu(KGalleryModelAbstractItem *entry, int number, std::initializer_list<EntryCommand> commands);
