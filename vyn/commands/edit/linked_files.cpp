// For the selected object that shows another file.
#include "vyn/commands/dispatch/areas.h"

#include "core/app/dialog/message_box.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"

namespace {

drawing::AbstractShape *linkedShape()
{
    drawing::AbstractShape *shape = selection::singleShape();
    return shape && links::kindOf(shape) != links::Kind::None ? shape : nullptr;
}

HRESULT update(drawing::AbstractShape *shape)
{
    static const NamedText missing { "KxEditLinksHelper", "The linked file is not available.", "" };
    const HRESULT hr = KVynOleLinks(KVApplication::getInstance()->activePresentation()).UpdateLink(shape, ObjectPicture::Later);
    if (FAILED(hr))
        KVApplication::getInstance()->showMessage(missing.text(), BoxWarning);
    return hr;
}

class KVynCmdUpdateLink final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        drawing::AbstractShape *shape = linkedShape();
        return shape ? update(shape) : E_FAIL;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setVisible(linkedShape());
        item.setEnabled(linkedShape());
    }
};

class KVynCmdChangeLinkSource final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        static const NamedText title { "KxEditLinksDlg", "Browse", "" }, step { "KxEditLinksHelper", "Change EditLinks Source", "" };
        drawing::AbstractShape *shape = linkedShape();
        if (!shape)
            return E_FAIL;
        const QString given = call.text(); // by a script
        const QString path = given.isEmpty() ? chooseAnyFile(KVApplication::getInstance(), title.text()) : given;
        const HRESULT hr = path.isEmpty() ? S_FALSE : call.change(step, [&] { return links::setSource(shape, path); });
        return hr == S_OK ? update(shape) : hr;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setVisible(linkedShape());
        item.setEnabled(linkedShape());
    }
};

}

CommandRows linkedFileCommands()
{
    static KVynCmdUpdateLink updating(NeedsChange);
    static KVynCmdChangeLinkSource changing(NeedsChange);
    return { { CommandRow::Document, CmdUpdateLink, { StateVisible, StateEnabled }, &updating },
        { CommandRow::Document, CmdChangeLinkSource, { StateVisible, StateEnabled }, &changing } };
}
