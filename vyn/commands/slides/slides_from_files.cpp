#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/base/variant.h"
#include "core/layer/application.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/slides/outline_slides.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/slides.h"

#include <QCoreApplication>

using zbase::tv_stdptr;

namespace {

const NamedText outlineStep { "vyn_vynuil", "Slide(From Outline)", "VySlideFromOutline" };
const NamedText outlineTitle { "vyn_vynuil", "Insert Outline", "DgDesc_InsertOutline" };
const NamedText outlineFailure { "vyn_vynuil", "Cannot get outline from this file. There might be error in its data.",
    "VySlideFromOutlineFailed" };
const NamedText allFiles { "vyn_vynuil", "All Files", "DgDesc_AllFiles" };

/// Slides of another presentation; they take on the design that is used here.
HRESULT insertSlides(const QString &path, IPresentation *, int position)
{
    tv_stdptr<vynoldapi::Slides> slides;
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    int32_t count = 0;
    const HRESULT hr = presentation ? presentation->get_Slides(slides.put()) : E_FAIL;
    return FAILED(hr) ? hr : slides->InsertFromFile(zbase::tv_bstr(path).get(), position + 1, 1, -1, &count);
}

class SlidesFromFile final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        const bool isOutline = id == CmdNewSlideFromOutline;
        const QString kinds = isOutline
            ? QCoreApplication::translate("vyn_vynuil", "Outlines (*.txt *.rtf *.docx *.docm)")
            : QCoreApplication::translate(
                "vyn_vynuil", "Presentations (*.pptx *.pptm *.ppsx *.ppsm *.potx *.potm *.ppt *.pps *.pot)");
        const QString title =
            isOutline ? outlineTitle.text() : QCoreApplication::translate("vyn_vynuil", "Reuse Slides");
        const QString path = askForFile(nullptr, title, { kinds, allFiles.text() + QLatin1String(" (*)") });
        if (path.isEmpty())
            return E_FAIL;
        const HRESULT hr = insertBehindSelection(
            isOutline ? outlineStep.text() : title, [&](IPresentation *presentation, int position) {
                return isOutline ? insertOutline(path, presentation, position) : insertSlides(path, presentation, position);
            });
        if (FAILED(hr))
            KVApplication::getInstance()->showMessage(isOutline
                    ? outlineFailure.text()
                    : QCoreApplication::translate("vyn_vynuil", "The slides of this file can't be read."),
                BoxWarning);
        return hr;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        if (!item)
            return NotHandled;
        item->setVisible(true);
        item->setEnabled(showsSlides() && !isActiveDocumentReadOnly());
        return S_OK;
    }
};

}

CommandRows slidesFromFilesCommands()
{
    static SlidesFromFile command;
    CommandRows rows;
    for (const CommandId id : { CmdNewSlideFromFiles, CmdNewSlideFromOutline })
        rows.push_back({ CommandRow::Document, id, { StateVisible, StateEnabled }, &command });
    return rows;
}
