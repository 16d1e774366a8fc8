// For the selected object that shows another file.

#include "core/app/dialog/message_box.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/io/objects/ole_object.h"

#include <QDir>

namespace {

// Null when nothing single is selected or when the shape leads to no other file. Both commands
// call this again on each run and each tell and keep no shape in between, so what they offer
// follows the selection.
drawing::AbstractShape *linkedShape()
{
    drawing::AbstractShape *shape = selection::singleShape();
    return shape && links::kindOf(shape) != links::Kind::None ? shape : nullptr;
}

// A failure is explained to the user in a message box here and then becomes S_OK, so callers can't
// learn from the result whether the update worked.
HRESULT update(drawing::AbstractShape *shape)
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    const HRESULT hr = KVynOleLinks(presentation).UpdateLink(Asker::of(presentation), shape, ObjectPicture::Later);
    if (FAILED(hr))
        KVApplication::getInstance()->showMessageBox(KVynOleLinks::explain(hr, shape), BoxWarning);
    return S_OK; // he has been told
}

/// Some files forbid the user to lead an object elsewhere.
bool mayChangeSource(drawing::AbstractShape *shape)
{
    // Only links of the kind Object carry this option, so the record is read for them alone; links
    // of other kinds may be changed. Null gives false, which lets tell pass linkedShape() in
    // unchecked.
    return shape && !(links::kindOf(shape) == links::Kind::Object && KVynOleCoreObject(shape).GetLinkRecord().options & KVynOleLinkRecord::NeverByItself);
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
        static const NamedText title { "Change the source link file" },
            step { "Change EditLinks Source" },
            kinds { "All Files(*.*)|*.*|Presentations and screenings(*.ppt;*.pps;*.pptx;*.pptm;*.ppsx;*.ppsm)|*.ppt;*.pps;*.pptx;*.pptm;*.ppsx;*.ppsm" };
        drawing::AbstractShape *shape = linkedShape();
        if (!shape)
            return E_FAIL;
        const QString given = call.text(); // by a script
        const QString path = given.isEmpty() ? chooseAnyFile(KVApplication::getInstance(), title.text(), kinds.text()) : given;
        const QString now = links::fileOf(KVApplication::getInstance()->activePresentation(), links::sourceOf(shape));
        // A cancelled dialog leaves the path empty, and choosing the same file again changes
        // nothing, so both end as S_FALSE without a change step. Cleaning makes "/a/./b.png" and
        // "/a/b.png" equal; it compares text only and doesn't follow symbolic links.
        const HRESULT hr = path.isEmpty() || QDir::cleanPath(path) == QDir::cleanPath(now) ? S_FALSE : call.change(step, [&] { return links::setSource(shape, path); });
        if (hr == S_OK)
            Gate::allow(Asker::of(KVApplication::getInstance()->activePresentation()), Wish::ReadFile, links::pathOfFile(links::fileOf(shape)));
        // Only a source that was really set is followed by an update. S_FALSE and failures go back
        // as they are.
        return hr == S_OK ? update(shape) : hr;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setVisible(linkedShape());
        // A link whose source is fixed still shows the command, but greyed; an object without a
        // link hides it.
        item.setEnabled(mayChangeSource(linkedShape()));
    }
};

}

static KVynCmdUpdateLink updating({ "UpdateLink" }, NeedsChange);
static KVynCmdChangeLinkSource changing({ "ChangeLinkSource" }, NeedsChange);
