/*
 * Erases the ink that speakers left on slides and tells the menu and its two buttons whether there
 * is any. inkOfPresentation() is the one way to that ink: each run() and tell() asks for it anew
 * and keeps nothing, so the answers follow a change of the active presentation. It gives null
 * without a presentation, and each caller checks that before it goes on.
 */
#include "vyn/commands/show/markup.h"

#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/slide.h"

namespace {

bool hasAny()
{
    const auto info = inkOfPresentation();
    return info && info->inkSlideCount() > 0;
}

class KCommand_MarkupMenu final : public CommandHandler {
    using CommandHandler::CommandHandler;
    // The menu only opens others, so there is nothing to run; without ink it is hidden rather than
    // disabled.
    HRESULT run(const CommandCall &) override { return S_FALSE; }
    void tell(const CommandCall &, ICommandItem &item) override { item.setVisible(hasAny()); }
};

class KCommand_EraseAllMarkups final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        const auto info = inkOfPresentation();
        return info ? info->removeAllInk() : S_FALSE;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(hasAny()); }
};

class KCommand_EraseMarkupsOnSlide final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        const auto info = inkOfPresentation();
        const std::vector<ISlide *> slides = selection::slides();
        // Nothing to erase is S_FALSE, not an error, and the loop below may then rely on info.
        if (!info || slides.empty())
            return S_FALSE;
        for (ISlide *slide : slides)
            info->removeInk(slide);
        return S_OK;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const auto info = inkOfPresentation();
        const std::vector<ISlide *> slides = selection::slides();
        // One slide with ink is enough: with two selected and ink on the second, the command is on
        // and run() goes through both. An empty selection gives false.
        const bool has = info && std::any_of(slides.begin(), slides.end(), [&](ISlide *slide) { return info->hasInk(slide); });
        item.setEnabled(has);
    }
};

}

zbase::tv_stdptr<IKInkInfo> inkOfPresentation()
{
    zbase::tv_stdptr<IKInkInfo> info;
    // Without an active presentation the pointer stays null, which is what callers test.
    if (KVPresentation *presentation = KVApplication::getInstance()->activePresentation())
        presentation->GetDocumentService(iidOf<IKInkInfo>(), info.putVoid());
    return info;
}

static KCommand_MarkupMenu menu({ "MarkupMenu" });
static KCommand_EraseAllMarkups all({ { "EraseAllMarkups", "Erase All Markups" } }, Changes);
static KCommand_EraseMarkupsOnSlide slide({ { "EraseMarkupsOnSlide", "Erase All Markups on Slide" } }, Changes);
