#include "core/api/enums.h"
#include "core/app/application/application.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/base/variant.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/application/application.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/presentation/presentation.h"
#include "vyn/api/shapes/shape_objects.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

#include <QCoreApplication>

using zbase::tv_stdptr;

namespace {

enum Id : ULONG { Movie = 7007, Sound = 7008, LocalVideo = 7074, Video = 7075, LinkedVideo = 7077, LinkedSound = 7078 };

struct Kind {
    bool isVideo, isLinked;
    NamedText title, step, failure;
};

Kind kindOf(ULONG id)
{
    static const NamedText movieTitle { "vyn_vynuil", "Insert Movie", "DgDesc_InsertMovie" },
        soundTitle { "vyn_vynuil", "Insert Sound", "DgDesc_InsertSound" },
        movieStep { "vyn_vynuil", "Insert Movie from File", "VyMOVIEFILE" },
        soundStep { "vyn_vynuil", "Insert Sound from File", "VySOUNDFILE" },
        noMovie { "vyn_vynuil",
            "Qiv Presentation cannot insert movie from the selected file. Please check the path and file name and try again.",
            "VY_Cannot_InsertMovie" },
        noSound { "vyn_vynuil",
            "Qiv Presentation cannot insert sound from the selected file. Please check the path and file name and try again.",
            "VY_Cannot_InsertSound" };
    const bool isVideo = id != Sound && id != LinkedSound;
    return { isVideo, id == LinkedVideo || id == LinkedSound, isVideo ? movieTitle : soundTitle, isVideo ? movieStep : soundStep,
        isVideo ? noMovie : noSound };
}

class KCommand_Media final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        const Kind kind = kindOf(id);
        const auto page = selection::slide();
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        if (!page || !presentation)
            return E_FAIL;
        const QString kinds = kind.isVideo
            ? QCoreApplication::translate("vyn_vynuil", "Movie Files (*.mp4 *.m4v *.mov *.avi *.mkv *.webm *.wmv *.mpg *.mpeg *.m2ts *.ts *.flv *.ogv)")
            : QCoreApplication::translate("vyn_vynuil", "Sound Files (*.mp3 *.m4a *.wav *.ogg *.oga *.opus *.flac *.aac *.wma *.aif *.aiff *.mid)");
        const QString path
            = askForFile(nullptr, kind.title.text(), { kinds, QCoreApplication::translate("vyn_vynuil", "All Files (*)") });
        if (path.isEmpty())
            return S_FALSE;
        tv_stdptr<vynoldapi::Shapes> shapes;
        tv_stdptr<vynoldapi::Shape> added;
        HRESULT hr = createShapes(static_cast<vynoldapi::_Presentation *>(presentation), page->getShapeTree(), shapes.put());
        {
            using namespace oldapi;
            KTransToolGuard step(selection::transactionTool(), wstr(kind.step.text()));
            if (SUCCEEDED(hr))
                hr = shapes->AddMediaObject(zbase::tv_bstr(path).get(), kind.isLinked ? zavTrue : zavFalse,
                    kind.isLinked ? zavFalse : zavTrue, -1, -1, -1, -1, added.put());
            step.done = SUCCEEDED(hr);
        }
        if (FAILED(hr))
            KVApplication::getInstance()->showMessage(kind.failure.text(), BoxInformation);
        else
            added->Select(KVariant(true));
        return hr;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        if (!item)
            return NotHandled;
        item->setVisible(true);
        item->setEnabled(selection::slide() && !isActiveDocumentReadOnly());
        return S_OK;
    }
};

}

CommandRows mediaCommands()
{
    static KCommand_Media command;
    CommandRows rows;
    for (const Id id : { Movie, Sound, LocalVideo, Video, LinkedVideo, LinkedSound })
        rows.push_back({ CommandRow::Document, id, { StateVisible, StateEnabled }, &command });
    return rows;
}
