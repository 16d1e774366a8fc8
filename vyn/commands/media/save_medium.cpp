// Films and sounds that lie in the presentation become files again.
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/drawing/shape.h"
#include "core/layer/command_ids.h"
#include "core/layer/document_rights.h"
#include "core/layer/shell_service.h"
#include "core/runtime/texts.h"
#include "core/base/new_file.h"
#include "core/base/playable_medium.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/media/playback.h"

#include <QFileInfo>

namespace {

/// What people read about saving a film, or a sound.
struct Words {
    // The title heads the dialog, and the base with a number behind it makes the proposed file
    // name. Of the two failure texts, gone is told for E_FAIL and notAllowed for every other
    // failing result.
    NamedText title, base, notAllowed, gone;
    const char *usualEnding;
};

// Both sets are static and built on first use, so the returned reference stays valid after the
// call.
const Words &wordsFor(bool isVideo)
{
    static const Words video { "Save As Video", "Video", "Failed to save the file as video!Please check whether you have access to the save path.",
        "Failed to save the file as video!Please check whether your video exists.", "mp4" },
        sound { "Save As Audio", "Audio", "Failed to save the file as audio! Please check whether you have access to the save path.",
            "Failed to save the file as audio! Please check whether your audio exists.", "wav" };
    return isVideo ? video : sound;
}

class KCommand_SaveAsMovie final : public CommandHandler {
    using CommandHandler::CommandHandler;
    /// The only selected shape, if it is a film or sound, and the presentation has all of it and lets it go.
    static const drawing::AbstractShape *selected()
    {
        const drawing::AbstractShape *shape = selection::singleShape();
        const bool isThere = shape && shape->hasMedia() && shape->media()->data();
        return isThere && mayDo(KVApplication::getInstance()->activePresentation(), RightCopy) ? shape : nullptr;
    }
    /// Media in the presentation have no file any more, only names.
    static QString endingOf(IKExObjAtom *medium, bool isVideo)
    {
        // The first name with an ending known for this kind of medium wins, in the order link,
        // data, name. A video whose link ends in "Talk.MP4" gives "mp4"; if none of the three has
        // a fitting ending, a video gets "mp4" and a sound "wav".
        for (const QString &name : { medium->text(MediaLink), medium->data()->name(), medium->text(MediaName) }) {
            const QString ending = QFileInfo(name).suffix().toLower();
            if (mediumEndings(isVideo).contains(ending))
                return ending;
        }
        return QLatin1String(wordsFor(isVideo).usualEnding);
    }
    HRESULT run(const CommandCall &) override
    {
        static const NamedText format { "Format" }, failed { "Save Failed" };
        const auto tell = [](const NamedText &why) {
            if (const auto shell = KVApplication::getInstance()->shellService())
                shell->MessageBoxA(why.characters(), failed.characters(), BoxError);
        };
        const drawing::AbstractShape *shape = selected();
        if (!shape)
            return E_FAIL;
        const bool isVideo = media::isVideo(shape);
        const Words &words = wordsFor(isVideo);
        const zbase::ByteSourcePtr data = shape->media()->data();
        const QString extension = endingOf(shape->media(), isVideo);
        // A reference, so that the increase at the end lasts until the next call. The index is the
        // bool itself: 0 counts sounds, 1 counts films.
        int &number = m_numbers[isVideo];
        const QString proposed = words.base.text() + QString::number(number);
        const QString path = askForPlace(nullptr, words.title.text(), proposed + QLatin1Char('.') + extension,
            QStringLiteral("%1 %2 (*.%1)").arg(extension, format.text()));
        // The gate is asked only once a place is chosen. A cancelled dialog and a refusal both end
        // here with S_FALSE, before a file is written, without a message and without using up the
        // number.
        if (path.isEmpty() || !Gate::ask(Asker::of(KVApplication::getInstance()->activePresentation()), Wish::SaveFile, QString()))
            return S_FALSE;
        bool isWhole = true;
        const HRESULT hr = writeNewFile(path, [&](const QString &name) {
            QFile file(name);
            // The chain stops at the first step that fails. The flush belongs to it because a full
            // disk may show only when the buffered bytes go out, and because isPlayableFile()
            // below has to find the complete content under that name.
            isWhole = file.open(QIODevice::WriteOnly) && data->copyTo([&file](const QByteArray &piece) { return file.write(piece) == piece.size(); }) && file.flush();
            // Only a failed write has an error to read. An error of the file becomes its own
            // result, while a failure without one, such as data that can't be copied, becomes
            // E_FAIL and so leads to the other message.
            const int error = isWhole ? 0 : errorOf(file);
            if (isWhole && !isPlayableFile(name)) // a list of addresses: people's player would call them
                return E_FAIL;
            return error ? fileErrorToResult(error) : isWhole ? S_OK : E_FAIL;
        });
        // The number goes up only when its proposed name was kept. With the counter at 1, saving
        // as "Video1.mp4" makes the next proposal "Video2", while saving as "holiday.mp4" leaves
        // it at 1.
        if (FAILED(hr))
            tell(hr == E_FAIL ? words.gone : words.notAllowed);
        else if (QFileInfo(path).completeBaseName() == proposed)
            ++number;
        return hr;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        // The same test as in run(), so the command is hidden whenever running it would return
        // E_FAIL for want of a medium.
        item.setVisible(selected());
        item.setEnabled(selected());
    }

    int m_numbers[2] { 1, 1 }; ///< of the next sound and film without a name
};

}

static KCommand_SaveAsMovie movie({ "SaveAsMovie" });
