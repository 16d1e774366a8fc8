// Films for players outside of the program.
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/base/variant.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/automation/shapes/media/flash_film.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/media/playback.h"
#include "vyn/model/slides/slide_base.h"

#include <QCoreApplication>

namespace {

class KCommand_InsertFlashFile final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        static const NamedText step { "Insert Flash Animation" };
        // Page and step name are fetched before the files are asked for; giving up in the file
        // dialog ends in S_FALSE with nothing changed and no message.
        const auto page = selection::page();
        const QStringList paths = askForFiles(nullptr, step.text(), { QCoreApplication::translate("vyn_vynuil", "Flash Films") + QStringLiteral(" (*.swf)") });
        if (!page || paths.isEmpty())
            return S_FALSE;
        // These references keep the new shapes at hand after the change, when they are to be
        // selected.
        std::vector<zbase::tv_stdptr<vynoldapi::Shape>> added;
        auto *presentation = dynamic_cast<KVPresentation *>(call.window->GetPresentation());
        // All chosen films are added in a single change, under the one name of the step.
        const HRESULT hr = call.change(step, [&] { return insertFlashFilms(presentation, page.get(), paths, &added); });
        if (FAILED(hr)) {
            KVApplication::getInstance()->showMessageBox(media::cannotInsert(true).text(), BoxInformation);
            return hr;
        }
        // Only the first shape is selected with true, which replaces what was selected before. The
        // others get false and join it, so that in the end all new films are selected together.
        for (const auto &shape : added)
            shape->Select(KVariant(shape == added.front()));
        return S_OK;
    }
    bool isOffered(ULONG) const override { return hasFlashPlayer(); }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        IKVynView *view = selection::view();
        // Kinds of view are compared by their order, so a kind added to the enumeration before
        // OutlineView would offer this command as well. Without a view the item is disabled.
        item.setEnabled(view && view->GetKind() <= OutlineView && hasFlashPlayer());
    }
};

}

static KCommand_InsertFlashFile film({ "FlashFile" }, NeedsChange | NeedsPage);
