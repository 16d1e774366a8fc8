/*
 * Lets people choose a sound file and turns it into a sound effect. askForSound() passes the
 * chosen path through CheckSoundFile(), which shows a warning itself, so callers need no message
 * of their own.
 */
#include "vyn/ui/dialogs/media/sound_file.h"

#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/runtime/name_list.h"
#include "core/runtime/product.h"

#include <QDir>
#include <QGuiApplication>

bool CheckSoundFile(QWidget *parent, const QString &path)
{
    // Both must hold: the extension in any case of letters, and a file that really loads as a
    // sound that plays.
    if (path.endsWith(QLatin1String(".wav"), Qt::CaseInsensitive) && soundOfFile(path).kind == KEzuSoundEffect::Plays)
        return true;
    const QString problem = NamedText("%1 cannot play audio file “%2”. Please make sure that the audio file is formatted with .wav, and that there is a normal audio system in your computer.").text().arg(zrt::product::name(), nameList({ QDir::toNativeSeparators(path) }));
    zMessageBox(parent, problem, {}, BoxWarning);
    return false;
}

KEzuSoundEffect askForSound(QWidget *parent)
{
    const NamedText title { "Add Sound" }, kind { "Sound Files (*.wav)" };
    const QString path = askForFile(parent, title.text(), { kind.text() });
    // An empty path comes first, so cancelling gives an empty effect without a warning.
    return path.isEmpty() || !CheckSoundFile(parent, path) ? KEzuSoundEffect() : soundOfFile(path);
}
