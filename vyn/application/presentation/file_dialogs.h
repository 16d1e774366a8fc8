#pragma once
#include "core/base/types.h"

#include <QString>

class KVApplication;
class KVPresentation;

/// Dialogs of IKShellService about a KVPresentation.
enum DocumentDialog : int { PropertiesDialog = 0x5011, ReadersDialog = 0x5041, PermissionInformationDialog = 0x5047, PasswordsDialog = 0x507C };

enum class SaveWay {
    Waits, ///< for whoever needs the file
    GoesOn, ///< the user works on; failures are told when they come
    Copy, ///< for others: the presentation keeps its own file
};

/// Saves for the user, who is asked for a name when the document has none yet, or may not be written where it is.
/// S_FALSE when he changed his mind, or made only a copy for reading.
HRESULT saveByUser(KVPresentation *presentation, SaveWay way = SaveWay::Waits);
/// preferred: the kind of file that stands in the list at first; 0 is that of the presentation.
HRESULT saveAsByUser(KVPresentation *presentation, SaveWay way = SaveWay::Waits, int preferred = 0);
/// The first phrase that can stand as a file name; empty without one.
QString fileNameFromTitleText(QString title);
/// Where pictures, films and documents that are made of a presentation go at first: beside it, or where new ones are saved.
QString folderOfCopies(KVPresentation *presentation);
/// The same with a name. Elsewhere than beside the presentation, and behind a link, people have other things of that name: none that is there.
QString placeOfCopy(KVPresentation *presentation, const QString &ending);
/// Asks where a folder holds slides as pictures already. format: without its dot.
bool mayReplacePictures(KVPresentation *presentation, const QString &folder, const QString &format);
/// Any file that the user picks; empty when he changes his mind. kinds: "name|pattern|…", all files without them.
QString chooseAnyFile(KVApplication *application, const QString &title, const QString &kinds = {});
/// Opens what the user chooses, several files at once if he likes.
HRESULT runOpenDialog(KVApplication *application);
