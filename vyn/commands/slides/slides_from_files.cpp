#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/layer/application.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/selection.h"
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

class SlidesFromOutline final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        const QString path = askForFile(nullptr, outlineTitle.text(),
            { QCoreApplication::translate("vyn_vynuil", "All Outlines (*.txt *.rtf *.docx *.docm)"), QCoreApplication::translate("vyn_vynuil", "Text Files (*.txt)"),
                QCoreApplication::translate("vyn_vynuil", "RTF Files (*.rtf)"), QCoreApplication::translate("vyn_vynuil", "Documents (*.docx *.docm)"),
                allFiles.text() + QLatin1String(" (*)") });
        if (path.isEmpty())
            return E_FAIL;
        const HRESULT hr = insertBehindSelection(
            outlineStep.text(), [&](IPresentation *presentation, int position) { return insertOutline(path, presentation, position); });
        if (FAILED(hr))
            KVApplication::getInstance()->showMessage(outlineFailure.text(), BoxWarning);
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
    static SlidesFromOutline command;
    return { { CommandRow::Document, CmdNewSlideFromOutline, { StateVisible, StateEnabled }, &command } };
}
