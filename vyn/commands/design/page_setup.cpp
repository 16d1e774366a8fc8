/*
 * Changes the size and orientation of slides and notes pages. The slide commands work out a size
 * and hand it to changeSlideSize(), which settles how the content is scaled, then opens the undo
 * step and calls resizeSlidesWithBox() inside it. Notes skip the question and are resized directly
 * in a step. An orientation or size that is already there answers S_FALSE before a step opens. The
 * tell() methods derive the state to show from the present size, so nothing is remembered between
 * calls.
 */
#include "vyn/commands/design/page_setup.h"

#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/io/filters/long_work.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/slide_sizes.h"
#include "vyn/model/slides/slide_scale.h"

bool askScaleMode(ScaleSlideMode *mode)
{
    return runDialog(ScaleSlidesDialog, nullptr, mode) == DialogConfirmed;
}

static const NamedText kStep { "Page Setup" };

// The stop flag links two callbacks: LongTurn sets it on Cancel, and the one given to
// resizeSlides() turns it into false, which ends the work. beginUpdate() and endUpdate() must stay
// paired, so put no return between them.
HRESULT resizeSlidesWithBox(IPresentation *presentation, const QSizeF &size, ScaleSlideMode mode)
{
    KVApplication *application = KVApplication::getInstance();
    bool isStopped = false;
    application->beginUpdate();
    LongTurn turn(kStep.text(), [&] { isStopped = true; });
    const HRESULT result = resizeSlides(presentation, size, mode, MasterShapes::Stretched, [&] {
        turn.breathe();
        return !isStopped;
    });
    application->endUpdate();
    return result;
}

namespace {

class KCommand_PageSetupDlg final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        return runDialog(PageSetupDialog, call.window->GetPresentation()) == DialogConfirmed ? S_OK : S_FALSE;
    }
};

constexpr int Landscape = 1, Portrait = 2;

// A square counts as landscape, since 10800 is not less than 10800. Asked for portrait, it is
// transposed into the same size, and changeSlideSize() then answers S_FALSE.
int orientationOf(const QSizeF &size)
{
    return size.width() < size.height() ? Portrait : Landscape;
}

/// Asks what becomes of the content first, so that no step is open meanwhile.
HRESULT changeSlideSize(const CommandCall &call, const QSizeF &size, int kind)
{
    ScaleSlideMode mode = ScaleSlideMode::EnsureFit;
    // The same size ends here. Equal sides skip the question and keep EnsureFit. A question that
    // is not confirmed ends here too, unless isUnattended() is true.
    const QSizeF now = slideSize(selection::presentation());
    // Where nobody can answer, as in scripts, everything shall fit.
    if (now == size || (now.width() != now.height() && !askScaleMode(&mode) && !isUnattended()))
        return S_FALSE;
    return call.change(kStep, [&] {
        KPresentation *presentation = KVApplication::getInstance()->activePresentation()->coreDocument();
        const HRESULT result = resizeSlidesWithBox(presentation, size, mode);
        // The kind is set only after a full resize. S_FALSE from a cancelled one, or an error,
        // goes back as it is and leaves the kind alone.
        return result == S_OK ? presentation->pageSetup()->setSlideSizeKind(kind) : result;
    });
}

class KCommand_SlideOrientation final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        const QSizeF now = slideSize(selection::presentation());
        const int wanted = call.number(StateValue, Landscape);
        if (wanted != Landscape && wanted != Portrait)
            return E_INVALIDARG;
        return wanted == orientationOf(now) ? S_FALSE : changeSlideSize(call, now.transposed(), CustomSize);
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setValue(orientationOf(slideSize(selection::presentation())));
    }
};

class KCommand_NotesOrientation final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        IPresentation *presentation = selection::presentation();
        const QSizeF now = notesSize(presentation);
        const int wanted = call.number(StateValue, Landscape);
        if (wanted != Landscape && wanted != Portrait)
            return E_INVALIDARG;
        return wanted == orientationOf(now)
            ? S_FALSE
            : call.change(kStep, [&] { return resizeNotes(presentation, now.transposed()); });
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setValue(orientationOf(notesSize(selection::presentation())));
    }
};

/// The sizes that people choose most, by the number of the choice.
class KCommand_ChangeSlideAspectRatio final : public CommandHandler {
    using CommandHandler::CommandHandler;
    struct Preset {
        int kind;
        QSizeF size; ///< twips
    };
    // Choices count from 1, so choice 3 is all[2]. Zero, which run() puts in for a missing value,
    // and 4, which tell() shows for other sizes, give null and so E_INVALIDARG.
    static const Preset *preset(int choice)
    {
        static const Preset all[] = { { OnScreenSize, sizeOfKind(OnScreenSize) }, { Widescreen, sizeOfKind(Widescreen) }, { TallWidescreen, sizeOfKind(TallWidescreen) } };
        return choice >= 1 && choice <= int(std::size(all)) ? &all[choice - 1] : nullptr;
    }
    HRESULT run(const CommandCall &call) override
    {
        const Preset *wanted = preset(call.number(StateValue, 0));
        return wanted ? changeSlideSize(call, wanted->size, wanted->kind) : E_INVALIDARG;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const QSizeF now = slideSize(selection::presentation());
        // Goes by proportion, so 14400 by 8100 is wide as well: 129600 minus 129600 is 0. The
        // margin is narrow: 19201 by 10800 gives 9 and passes, 19200 by 10801 gives 16 and does
        // not.
        const bool isWide = qAbs(now.width() * 9 - now.height() * 16) < 16;
        constexpr int Other = 4;
        item.setValue(now == preset(1)->size ? 1 : isWide ? 2 : now == preset(3)->size ? 3 : Other);
    }
};

}

static KCommand_PageSetupDlg dialog({ { "PageSetup", "Page Setup" } }, Changes);
static KCommand_SlideOrientation slides({ "SlideOrientation" }, NeedsChange);
static KCommand_NotesOrientation notes({ "NotesOrientation" }, NeedsChange);
static KCommand_ChangeSlideAspectRatio proportions({ "ChangeSlideAspectRatio" }, NeedsChange);
