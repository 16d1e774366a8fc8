/*
 * Lets people choose a file and gives its design to slides, or loads its designs into the
 * presentation when a master or layout is shown. The path is asked for before the undo step opens,
 * and a failure is reported after it has closed. slidesToChange decides which slides are meant,
 * and designFileCommands hands the one handler to the dispatcher.
 */
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/slides/masters/master_objects.h"
#include "vyn/commands/design/masters.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"

#include <QCoreApplication>

namespace {

constexpr ULONG DesignBrowse = 11023;
const NamedText kStep { "vyn_vynuil", "Design Template", "VyDESIGNTEMPLATE" };

/// Several selected slides stand for themselves, a single one for all that have its design.
std::vector<ISlide *> slidesToChange()
{
    const std::vector<ISlide *> selected = selection::slides();
    if (selected.size() > 1)
        return selected;
    // A slide follows its layout and the layout follows its master, hence two steps up. A slide
    // without a layout gives null, and such slides match each other.
    const auto masterOf = [](ISlide *slide) { return slide->getFollowedSlide() ? slide->getFollowedSlide()->getFollowedSlide() : nullptr; };
    std::vector<ISlide *> slides;
    // item gives null past the last slide, which ends the loop. With nothing selected each slide
    // is taken. With one slide of master A selected, all slides of A are taken and those of B are
    // left.
    for (int i = 0; ISlide *slide = selection::presentation()->slides()->item(i); ++i) {
        if (selected.empty() || masterOf(slide) == masterOf(selected.front()))
            slides.push_back(slide);
    }
    return slides;
}

/// The design of a file, for slides; among masters it comes as one more.
class KCommand_DesignBrowse final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        // Held for the whole command, because its kind is asked again after the dialog has closed.
        const auto shown = selection::slide();
        if (!presentation || !shown)
            return E_FAIL;
        const QString path = askForFile(nullptr, QCoreApplication::translate("vyn_vynuil", "Choose a Design"),
            { QCoreApplication::translate("vyn_vynuil", "Designs and Presentations (*.thmx *.potx *.potm *.pptx *.pptm *.ppsx *.ppsm)"),
                QCoreApplication::translate("vyn_vynuil", "All Files (*)") });
        // Giving up in the dialog ends here, before a step exists.
        if (path.isEmpty())
            return E_FAIL;
        HRESULT hr = E_FAIL;
        {
            // The inner block ends this step before the message box comes up, so no step stays
            // open while people read it.
            KTransToolGuard step(selection::transactionTool(), kStep);
            IMaster *first = nullptr;
            // Layouts count as masters here too: on either of them no slide is changed, and the
            // file's designs are only loaded.
            hr = shown->isMasterKind() ? loadDesigns(presentation, path, &first) : applyTemplate(presentation, path, slidesToChange());
            // Stays false after a failure, so that a design that was applied halfway isn't kept as
            // a finished step.
            step.done = SUCCEEDED(hr);
        }
        if (FAILED(hr))
            KVApplication::getInstance()->showMessage(QCoreApplication::translate("vyn_vynuil", "The design of this file can't be read."), BoxWarning);
        return hr;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        // Without an item there is nothing to fill in, and the caller is told that the question
        // wasn't handled.
        if (!item)
            return NotHandled;
        item->setVisible(true);
        item->setEnabled(selection::slide() && !isActiveDocumentReadOnly());
        return S_OK;
    }
};

}

CommandRows designFileCommands()
{
    // The returned row keeps the address of the handler, which must therefore outlive this call.
    static KCommand_DesignBrowse browse;
    return { { CommandRow::Document, DesignBrowse, { StateVisible, StateEnabled }, &browse } };
}
