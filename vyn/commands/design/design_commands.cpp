/*
 * Settles which pages a chosen design is for and has applyDesign give it to them. The handlers
 * find the design first, in the gallery, in a file or in a dialog, and only then begin the change,
 * so no file is read inside it. chooseDesign works out the use from the selection, while commands
 * with a use of their own go straight to applyAndShow. There the result of the last try is taken
 * back before the new design is applied, except for previews of slides, which touch only slides
 * nearby.
 */
#include "vyn/commands/design/design_commands.h"

#include "core/app/application/application.h"
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/gallery/preview.h"
#include "core/base/strings.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/store/transaction_tool.h"
#include "vyn/application/application.h"
#include "vyn/application/designs/template_pool.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/application/presentation/undo/long_step.h"
#include "vyn/automation/shapes/media/web_pictures.h"
#include "vyn/automation/slides/page_object.h"
#include "vyn/commands/design/masters.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/design_names.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_order.h"

#include <QCoreApplication>

#include <set>

static const NamedText kStep { "Design Template" };
static const NamedText kBrowse { "Apply Design Template" };
static const NamedText kSeveralMasters { "The design template contains multiple masters. Qiv Presentation has applied the first master in the template. Do you want "
    "to copy the other masters to the presentation for later use?" };

static KPresentation *presentation()
{
    // Null when there is no presentation or it is of another class. getActiveDesignCount and
    // chosenDesign test for that and then count no design.
    return dynamic_cast<KPresentation *>(selection::presentation());
}

bool takesDesigns()
{
    // Without a view the kind counts as SlideView, so the answer is true. Only the two master
    // views of notes and handouts say no.
    IKVynView *view = selection::view();
    const int kind = view ? view->GetKind() : SlideView;
    return kind != NotesMasterView && kind != HandoutMasterView;
}

// 0 without a presentation, so a comparison with 1 in chooseDesign fails and nothing is taken for
// the only design.
static int getActiveDesignCount()
{
    int count = 0;
    if (KPresentation *own = presentation())
        own->designs()->getCount(&count);
    return count;
}

/// Slides, or the masters behind what is selected among masters.
static std::vector<ISlideBase *> selectedPages()
{
    // Among masters the list comes from selectedMasters, so the caller gets masters where it would
    // otherwise get slides. Both are ISlideBase, and applyDesign takes either.
    if (selection::isAmongMasters())
        return selectedMasters();
    const std::vector<ISlide *> slides = selection::slides();
    return { slides.begin(), slides.end() };
}

/// While the caret stands between two slides, the shown one is meant.
static std::vector<ISlideBase *> meantPages()
{
    std::vector<ISlideBase *> pages = selectedPages();
    // `shown` holds the reference, the vector only a bare pointer. chooseDesign doesn't use this
    // function: there an empty selection has a meaning of its own, namely all slides or one more
    // master.
    const auto shown = selection::slide();
    if (pages.empty() && shown)
        pages.push_back(shown.get());
    return pages;
}

// Turns any use into a plain list of slides for a preview. Given compares the slides themselves,
// All takes each slide nearby, and any other use takes those whose master is also the master of
// one of `pages`. With one slide of master A meant and nearby slides of A, B and A, the first and
// the third come out.
static std::vector<ISlideBase *> meantNearby(const DesignUse &use, const std::vector<ISlideBase *> &pages)
{
    std::set<IMaster *> masters;
    for (ISlideBase *page : pages)
        masters.insert(masterOf(page));
    std::vector<ISlideBase *> near;
    for (ISlide *slide : slidesNearby()) {
        const bool isMeant = use.slides == DesignUse::Given ? std::find(pages.begin(), pages.end(), slide) != pages.end()
                                                            : use.slides == DesignUse::All || masters.count(masterOf(slide));
        if (isMeant)
            near.push_back(slide);
    }
    return near;
}

/// Chosen twice, as by a double-click, it is no other one.
static bool isWornByAll(IMaster *design)
{
    // Names are compared and not pointers, because the design may come from another file and is
    // then a different object. With two or more masters in the presentation the answer is no, even
    // if one of them has that name.
    const std::vector<IMaster *> own = mastersOf(presentation());
    return own.size() == 1 && designName(own[0]) == designName(design);
}

/// Among masters people go on with the one that they chose.
static HRESULT applyAndShow(IMaster *design, const DesignUse &use, const std::vector<ISlideBase *> &pages)
{
    // applyDesign fills this with the master that is in use afterwards; it stays null when there
    // is none to show.
    IMaster *used = nullptr;
    const bool isAmongMasters = selection::isAmongMasters();
    // A preview of slides leaves early: no long step, nothing taken back, no pictures noted. The
    // use becomes Given because meantNearby has already picked the slides; `also` goes along
    // unchanged. Among masters a preview takes the full way below.
    if (KTransPreview::isApplying() && !isAmongMasters)
        return applyDesign(presentation(), design, { DesignUse::Given, use.also }, meantNearby(use, pages));
    LongStep step(KVApplication::getInstance()->activePresentation(), kStep);
    // Only a design for all slides gets this mark. The same mark is handed to returnTo below, so
    // it must be set before that.
    if (use.slides == DesignUse::All)
        step.origin = QStringLiteral("design");
    // People try one after the other: what the last one did to colours and sizes must not stay in the next.
    bool hasReturned = false;
    KTransactionTool *history = presentation()->getDataLayer()->transactionTool();
    // A design of this very presentation is left out, since going back could take away the master
    // that `design` points to. A design that the presentation already wears alone is left out too,
    // or a second click would take back the first.
    if (history && design->getPresentation() != presentation() && !isWornByAll(design)) {
        KTransToolGuard first(history, QString());
        hasReturned = history->returnTo(step.origin);
        // The guard closes at the end of this block, so the way back is finished before
        // applyDesign starts its own changes.
        first.done = 1;
    }
    HRESULT hr = applyDesign(presentation(), design, use, pages, &used);
    // S_FALSE says that all have the design already. If something was taken back just before, the
    // slides did change, and the steps below that ask for S_OK must still run.
    if (hr == S_FALSE && hasReturned) // the slides had it at first
        hr = S_OK;
    if (hr == S_OK && isAmongMasters && used)
        showMasters({ used });
    // S_FALSE counts as done as well; only a failure leaves the step unfinished.
    step.done = SUCCEEDED(hr);
    if (hr == S_OK)
        KImgDownLoadMgr::noteWaitingPictures(KVApplication::getInstance()->activePresentation());
    // A step that was stopped answers like one that changed nothing, whatever applyDesign
    // returned.
    return step.isStopped() ? S_FALSE : hr;
}

// Fails before anything is touched where takesDesigns says no. The caller provides the step, as
// both handlers below do with call.change.
HRESULT chooseDesign(IMaster *design, unsigned also)
{
    if (!takesDesigns())
        return E_FAIL;
    const std::vector<ISlideBase *> pages = selectedPages();
    // Built on the `also` flags of kDesignForSelection, with DropOwnThemes added. It is used when
    // two or more slides are selected.
    constexpr DesignUse SeveralSlides { DesignUse::Given, kDesignForSelection.also | DesignUse::DropOwnThemes };
    // Among masters: nothing selected adds the design, otherwise it replaces the selected ones.
    // Among slides: none selected means all, and so does one slide when there is just one design.
    // One slide in a presentation of three designs gives kDesignForMasters, so the slides that
    // share its master change too. Two or more slides stand for themselves.
    DesignUse use = selection::isAmongMasters() ? (pages.empty() ? kDesignAdded : kDesignInPlaceOfMasters)
        : pages.empty() || (pages.size() == 1 && getActiveDesignCount() == 1) ? kDesignForAll
        : pages.size() == 1                                           ? kDesignForMasters
                                                                      : SeveralSlides;
    use.also |= also | DesignUse::RemoveReplaced; // those that nobody uses any more would only fill the gallery
    return applyAndShow(design, use, pages);
}

int chosenDesign()
{
    // A set, so ten slides with one master count as one design.
    std::set<IMaster *> designs;
    for (ISlideBase *page : selectedPages())
        designs.insert(masterOf(page));
    KPresentation *own = presentation();
    // The condition yields null at once unless exactly one design was found, and the loop then
    // never runs. Otherwise it walks the designs until masterItem gives null past the last one.
    for (int i = 0; IMaster *master = own && designs.size() == 1 ? own->designs()->masterItem(i) : nullptr; ++i) {
        if (designs.count(master))
            return i << 16 | KVDesignTemplatePool::UsedHere;
    }
    return -1;
}

namespace {

/// The commands that name a use themselves.
struct DesignCommand {
    ULONG id;
    DesignUse use;
    bool isForMasters; ///< else for slides
};
// This table also names the commands when the handler is built at the end. A new row is therefore
// both registered and found by rowOf.
constexpr DesignCommand kCommands[] = {
    { CmdDesignApplyMaster, kDesignForMasters, false },
    { CmdDesignApplySelect, kDesignForSelection, false },
    { CmdDesignApplyAll, kDesignForAllAlone, false },
    { CmdDesignReplaceAll, kDesignForAllAlone, true },
    { CmdDesignReplaceSelect, kDesignInPlaceOfMasters, true },
    { CmdAddDesign, kDesignAdded, true },
};

class KCommand_SelDesign final : public CommandHandler {
    using CommandHandler::CommandHandler;

    // Null for SelDesign, which stands in no row. run and tell take null as the sign that the
    // selection decides the use.
    static const DesignCommand *rowOf(ULONG id)
    {
        const auto row = std::find_if(std::begin(kCommands), std::end(kCommands), [=](const DesignCommand &one) { return one.id == id; });
        return row == std::end(kCommands) ? nullptr : row;
    }
    HRESULT run(const CommandCall &call) override
    {
        // An index is preferred to a value. With neither the number is -1, and the command ends
        // with S_FALSE before any design is looked up.
        const int number = call.number(StateIndex, call.number(StateValue, -1));
        if (number < 0)
            return S_FALSE;
        const DesignCommand *row = rowOf(call.id);
        // The check is made again here although tell disables the item, since a selection among
        // masters needs a row for masters and slides need one for slides. SelDesign suits both.
        if (!takesDesigns() || (row && row->isForMasters != selection::isAmongMasters()))
            return E_FAIL;
        // Read before the step, which runs no files.
        IMaster *design = getOrLoadGalleryDesign(presentation(), number);
        if (!design)
            return E_FAIL;
        // Rows use meantPages, where the shown slide steps in for an empty selection. chooseDesign
        // looks at the bare selection itself.
        const HRESULT hr = call.change(kStep, [&] { return row ? applyAndShow(design, row->use, meantPages()) : chooseDesign(design); });
        // templateAt hands over a reference, which has to be released whether or not the design
        // was applied.
        if (KVDesignTemplate *source = KVDesignTemplatePool::instance().templateAt(number)) {
            // Moving the pointer over the gallery must not fill the list of recent designs, so
            // previews are left out. A design that all had already, S_FALSE, is still noted.
            if (SUCCEEDED(hr) && !call.preview)
                KVDesignTemplatePool::instance().AddRecent(source);
            source->release();
        }
        return hr;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const DesignCommand *row = rowOf(call.id);
        if (!row) {
            item.setEnabled(takesDesigns());
            return item.setValue(ZVALUE(chosenDesign()));
        }
        const bool isHere = takesDesigns() && row->isForMasters == selection::isAmongMasters();
        // With one design in the presentation these two would do the same as their counterparts
        // for all, so they are hidden until there are at least two.
        const bool needsSeveral = call.id == CmdDesignApplyMaster || call.id == CmdDesignReplaceSelect;
        item.setVisible(isHere && (!needsSeveral || getActiveDesignCount() > 1));
        item.setEnabled(isHere);
    }
};

/// The design of a file that the user finds.
class KCommand_DesignBrowse final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        const QString patterns = (QStringList(QStringLiteral("*.thmx")) + openPatterns()).join(QLatin1Char(';'));
        // replace changes both places of %s, so the same patterns appear in the label of the
        // filter and in the filter itself.
        const QString path = chooseAnyFile(KVApplication::getInstance(), kBrowse.text(), NamedText("Common Files(%s)|%s").text().replace(QLatin1String("%s"), patterns));
        if (path.isEmpty())
            return E_FAIL;
        // Owns the presentation that is read. `design` points into it, so it has to live until the
        // change below is over.
        OpenFreePresentationFileHelper file;
        IMaster *design = nullptr;
        HRESULT hr = file.readChosen(path, KVApplication::getInstance()->activePresentation());
        // Stopping while the file is read is no error: no message, no change.
        if (hr == IoStoppedByUser)
            return S_FALSE;
        if (SUCCEEDED(hr))
            hr = takeDesigns(file, &design);
        if (FAILED(hr)) {
            KxApplication::messageBox(QCoreApplication::translate("vyn_vynuil", "The design of this file can't be read."), {}, BoxWarning);
            return hr;
        }
        // A second master, at position 1, is what makes the question worth asking; with a single
        // one the box never appears. Only Yes adds WholeFile below.
        const bool bringsAll = file.document()->designs()->masterItem(1)
            && KxApplication::messageBox(kSeveralMasters.text(), {}, BoxYesNo | BoxWarning) == AnswerYes;
        const unsigned also = DesignUse::RemoveReplaced | (bringsAll ? unsigned(DesignUse::WholeFile) : 0);
        return call.change(kStep, [&] { return chooseDesign(design, also); });
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(takesDesigns()); }
};

/// Asks for one of the designs in use, and for whom.
class KCommand_InvolvedTemplateDlg final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        DesignChoice choice;
        if (runDialog(InvolvedTemplateDialog, nullptr, &choice) != DialogConfirmed)
            return S_FALSE;
        // Declared outside the `if` because a blank design belongs to it and is still needed in
        // the change that follows.
        OpenFreePresentationFileHelper blank;
        // No design in the choice stands for a blank one, which is taken from a fresh presentation
        // and named here, so that it doesn't carry the name it was made with.
        if (!choice.design && SUCCEEDED(blank.makeBlank())) {
            choice.design = blank.document()->designs()->masterItem(0);
            choice.design->setName(wstr(QCoreApplication::translate("KxInvolvedTemplateDlg", "Blank Design")));
        }
        return call.change(kStep, [&] { return applyAndShow(choice.design, choice.use, meantPages()); });
    }
};

}

static KCommand_SelDesign handler({ kCommands, { "SelDesign" } }, NeedsChange | NeedsPage);
static KCommand_DesignBrowse browse({ "DesignBrowse" }, NeedsChange | NeedsPage);
static KCommand_InvolvedTemplateDlg involved({ "InvolvedTemplate" }, NeedsChange | NeedsPage);
