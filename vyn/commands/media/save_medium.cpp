// Films that lie in the presentation become files again.
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/drawing/shape.h"
#include "core/layer/command_ids.h"
#include "core/layer/shell_service.h"
#include "core/runtime/texts.h"
#include "core/base/new_file.h"
#include "vyn/application/application.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/media/playback.h"

#include <QFileInfo>

namespace {

class KCommand_SaveAsMovie final : public CommandHandler {
    using CommandHandler::CommandHandler;
    /// The only selected film, if the presentation has all of it.
    static IKExObjAtom *film()
    {
        const drawing::AbstractShape *shape = selection::singleShape();
        IKExObjAtom *medium = shape && shape->hasMedia() && media::isVideo(shape) ? shape->media() : nullptr;
        return medium && medium->data() ? medium : nullptr;
    }
    /// Films in the presentation have no file any more, only names.
    static QString endingOf(IKExObjAtom *medium)
    {
        for (const QString &name : { medium->text(MediaLink), medium->data()->name(), medium->text(MediaName) }) {
            const QString ending = QFileInfo(name).suffix().toLower();
            if (mediumEndings(true).contains(ending))
                return ending;
        }
        return QStringLiteral("mp4");
    }
    HRESULT run(const CommandCall &) override
    {
        static const NamedText title { "Save As Video" },
            base { "Video" }, format { "Format" },
            failed { "Save Failed" },
            notAllowed { "Failed to save the file as video!Please check whether you have access to the save path." },
            gone { "Failed to save the file as video!Please check whether your video exists." };
        const auto tell = [](const NamedText &why) {
            if (const auto shell = KVApplication::getInstance()->shellService())
                shell->MessageBoxA(why.characters(), failed.characters(), BoxError);
        };
        IKExObjAtom *medium = film();
        if (!medium)
            return E_FAIL;
        const zbase::ByteSourcePtr data = medium->data();
        const QString extension = endingOf(medium);
        const QString proposed = base.text() + QString::number(m_number);
        const QString path = askForPlace(nullptr, title.text(), proposed + QLatin1Char('.') + extension,
            QStringLiteral("%1 %2 (*.%1)").arg(extension, format.text()));
        if (path.isEmpty())
            return S_FALSE;
        bool isWhole = true;
        const HRESULT hr = writeNewFile(path, [&](const QString &name) {
            QFile file(name);
            isWhole = file.open(QIODevice::WriteOnly) && data->copyTo([&file](const QByteArray &piece) { return file.write(piece) == piece.size(); }) && file.flush();
            const int error = isWhole ? 0 : errorOf(file);
            return error ? fileErrorToResult(error) : isWhole ? S_OK : E_FAIL;
        });
        if (FAILED(hr))
            tell(hr == E_FAIL ? gone : notAllowed);
        else if (QFileInfo(path).completeBaseName() == proposed)
            ++m_number;
        return hr;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setVisible(film());
        item.setEnabled(film());
    }

    int m_number = 1; ///< of the next film without a name
};

}

static KCommand_SaveAsMovie movie({ "SaveAsMovie" });
