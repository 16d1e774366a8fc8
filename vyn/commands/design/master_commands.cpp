/*
 * Carries out the commands around masters and layouts: adding, copying, deleting, renaming and
 * preserving them, placeholders on them, the handout sheet and the layout pane. Most are plain
 * functions that KCommandMaster joins with a condition. They run inside its change, put the pages
 * to be selected into `made`, and the handler selects these once the change is over. The selection
 * is read afresh by each helper, and it counts as empty outside the slide master view.
 */
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/taskpane/core_task_panes.h"
#include "core/app/taskpane/task_pane.h"
#include "core/base/units.h"
#include "core/layer/command_ids.h"
#include "core/layer/share_info.h"
#include "core/layer/view.h"
#include "core/runtime/services.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/automation/slides/masters/master_objects.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/commands/design/masters.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"

#include <algorithm>

using zbase::queryInterface;
using zbase::tv_stdptr;

namespace {

const NamedText kToggle { "AddPlaceholder" };
const NamedText kDeleteUnused { "The masters you do not want to preserve are never used by any slide. Do you want to delete them?" };

using Pages = std::vector<IMasterBase *>;

// 0 without a window or when the type can't be read. The comparisons below then fail, and the
// commands for master views stay off.
int getActiveWindowViewType()
{
    KVDocumentWindow *window = getActiveDocumentWindow();
    int32_t type = 0;
    return window && SUCCEEDED(window->get_ViewType(&type)) ? type : 0;
}

Pages getSelectedMasterRange()
{
    // Empty in any other view, even if the window still remembers selected masters. Callers can
    // thus test for emptiness alone and needn't ask for the view.
    const auto info = selection::info();
    return info && getActiveWindowViewType() == ViewType::SlideMaster ? info->GetSelectedMasters() : Pages();
}

/// The last selected one, or the one that is shown.
IMasterBase *referencePage()
{
    // Can be null when nothing is shown, or when an ordinary slide is. The cast sorts out slides,
    // and insertMaster and insertLayout fail on null.
    const Pages selected = getSelectedMasterRange();
    return selected.empty() ? dynamic_cast<IMasterBase *>(selection::slide().get()) : selected.back();
}

// A layout leads one step up to its master, and a master stands for itself. Null gives null, since
// the casts let it through, so callers can test the result instead of the page.
IMaster *masterOf(IMasterBase *page)
{
    return dynamic_cast<IMaster *>(dynamic_cast<ISlideLayout *>(page) ? page->getFollowedSlide() : page);
}

// The first page speaks for the whole selection. duplicateLayouts relies on this when it casts
// each page without a test, so masters and layouts must not be mixed.
bool areLayouts(const Pages &pages)
{
    return !pages.empty() && dynamic_cast<ISlideLayout *>(pages.front());
}

// The position among the layouts of its master, from 0: the third layout gives 2. One that isn't
// found gives the number of layouts, and one without a master gives 0.
int placeOf(ISlideLayout *layout)
{
    const IMaster *master = masterOf(layout);
    int place = 0;
    // The const_cast only reaches members that aren't declared const; the master isn't changed by
    // the loop.
    while (master && place < const_cast<IMaster *>(master)->followLayoutCount()
        && const_cast<IMaster *>(master)->followLayout(place) != layout)
        ++place;
    return place;
}

tv_stdptr<vynoldapi::_Presentation> presentationObject()
{
    tv_stdptr<vynoldapi::_Presentation> presentation;
    // Without a window the pointer stays empty.
    if (KVDocumentWindow *window = getActiveDocumentWindow())
        window->get_Presentation(presentation.put());
    return presentation;
}

tv_stdptr<vynoldapi::Design> designOf(IMasterBase *page)
{
    tv_stdptr<vynoldapi::Design> design;
    // For a layout this is the design of its master, because masterOf goes up first. The caller
    // owns the returned reference.
    createDesign(presentationObject().get(), masterOf(page), design.put());
    return design;
}

bool isPreserved(IMasterBase *page)
{
    int preserved = 0;
    // A failed question counts as not preserved. The page must have a master, which holds for
    // pages out of the selection.
    return SUCCEEDED(masterOf(page)->design()->getPreserved(&preserved)) && preserved;
}

// ---- What the commands do. `made` is selected afterwards. ----

HRESULT insertMaster(Pages *made)
{
    IMasterBase *before = referencePage();
    tv_stdptr<vynoldapi::Designs> designs;
    tv_stdptr<vynoldapi::Design> design;
    if (!masterOf(before) || FAILED(presentationObject()->get_Designs(designs.put())))
        return E_FAIL;
    // The index counts from 0, but Designs.Add counts from 1, hence the 2 for the place right
    // behind. If the reference is the second master, index is 1 and the new one becomes number 3.
    const int index = KCoreMasterBaseVisitor(before->getPresentation()).getMasterIndex(masterOf(before));
    HRESULT hr = designs->Add(nullptr, index + 2, design.put());
    // -1 is true in a tri-state. No slide uses the new master yet, so it is preserved from the
    // start and isn't cleared away as unused.
    if (SUCCEEDED(hr))
        hr = design->put_Preserved(oldapi::ZavTriState(-1));
    // `made` holds bare pointers. The temporary references end here, and the pages live on because
    // the presentation owns them.
    if (SUCCEEDED(hr))
        made->push_back(queryInterface<IMaster>(design.get()).get());
    return hr;
}

HRESULT insertLayout(Pages *made)
{
    IMasterBase *before = referencePage();
    IMaster *master = masterOf(before);
    tv_stdptr<vynoldapi::_Master> object;
    tv_stdptr<vynoldapi::CustomLayouts> layouts;
    tv_stdptr<vynoldapi::CustomLayout> layout;
    // Each object needs the one before it, so the chain stops at the first failure and nothing has
    // been added by then.
    if (!master || FAILED(createMasterObject(presentationObject().get(), master, object.put()))
        || FAILED(object->get_CustomLayouts(layouts.put())))
        return E_FAIL;
    auto *layoutBefore = dynamic_cast<ISlideLayout *>(before);
    // Behind the layout that is shown or selected, or at the end when that is a master. `place`
    // counts from 0.
    const int place = layoutBefore ? placeOf(layoutBefore) + 1 : master->followLayoutCount();
    // Add counts from 1. Behind the third layout, at 2, place is 3, Add gets 4, and
    // followLayout(3) below is the new one.
    const HRESULT hr = layouts->Add(place + 1, layout.put());
    if (SUCCEEDED(hr))
        made->push_back(master->followLayout(place));
    return hr;
}

HRESULT duplicateMasters(const Pages &pages, Pages *made)
{
    tv_stdptr<vynoldapi::Designs> designs;
    if (FAILED(presentationObject()->get_Designs(designs.put())))
        return E_FAIL;
    int index = 0;
    // Finds the last of the selected masters, whatever the order of the selection, so that the
    // copies stand together behind all of them. With masters 0 and 2 selected, index is 3 after
    // the loop, and the copies go to positions 4 and 5, counted from 1.
    for (IMasterBase *page : pages)
        index = std::max(index, KCoreMasterBaseVisitor(page->getPresentation()).getMasterIndex(masterOf(page)) + 1);
    for (IMasterBase *page : pages) {
        tv_stdptr<vynoldapi::Design> copy;
        // Raised before each copy, so the copies keep the order of their originals.
        const HRESULT hr = designs->Clone(designOf(page).get(), ++index, copy.put());
        // Copies made so far stay in `made`, but the handler selects nothing after a failure.
        if (FAILED(hr))
            return hr;
        made->push_back(queryInterface<IMaster>(copy.get()).get());
    }
    return S_OK;
}

HRESULT duplicateLayouts(const Pages &pages, Pages *made)
{
    IMaster *master = masterOf(pages.back());
    // The copies go behind the last selected layout, under its master. Selected layouts at 1 and
    // 3, counted from 0, give copies at 4 and 5.
    int place = placeOf(static_cast<ISlideLayout *>(pages.back()));
    for (IMasterBase *page : pages) {
        tv_stdptr<ISlideLayout> copy;
        HRESULT hr = DuplicateLayout(master, static_cast<ISlideLayout *>(page), copy.put());
        // The copy is made first and moved afterwards, since DuplicateLayout takes no position.
        // Without the move it would not be certain to stand beside its originals.
        if (SUCCEEDED(hr))
            hr = moveLayout(copy.get(), master, ++place);
        if (FAILED(hr))
            return hr;
        // The local reference ends with this turn of the loop, and the master keeps the layout
        // alive.
        made->push_back(copy.get());
    }
    return S_OK;
}

HRESULT duplicateSelectedMasterRange(Pages *made)
{
    const Pages pages = getSelectedMasterRange();
    // Both duplicate commands share this function; their conditions at the end see to it that only
    // the fitting one is enabled. An empty selection fails.
    return pages.empty() ? E_FAIL : areLayouts(pages) ? duplicateLayouts(pages, made) : duplicateMasters(pages, made);
}

/// What stands in the place of the first is shown next.
HRESULT deletePages(Pages *made)
{
    const Pages pages = getSelectedMasterRange();
    tv_stdptr<vynoldapi::GeneralMasterRange> range;
    if (pages.empty() || FAILED(createMasterRange(presentationObject().get(), pages, range.put())))
        return E_FAIL;
    IPresentation *presentation = selection::presentation();
    // Must be read before the deletion, while the first page still has a place. Here masters and
    // layouts are counted together in one row.
    const int place = KCoreMasterBaseVisitor(presentation).getMasterBaseIndex(pages.front());
    const HRESULT hr = range->Delete();
    // A new visitor, so that counting starts from what is left.
    const KCoreMasterBaseVisitor rest(presentation);
    // Usually the page that moved up into the gap. If the last of 12 pages is deleted, place is 11
    // and 11 remain, so min(11, 10) gives the new last one.
    if (SUCCEEDED(hr))
        made->push_back(rest.getMasterBase(std::min(place, rest.getAllMasterBaseCount() - 1)));
    return hr;
}

// The parameter has no use here. It is there because KCommandMaster calls all its functions in the
// same way, and nothing has to be selected after a new name.
HRESULT renamePage(Pages *)
{
    IMasterBase *page = referencePage();
    tv_stdptr<IUnknown> object;
    // `object` keeps a reference of its own, because `own` ends with this block while the dialog
    // is still to come.
    if (auto *layout = dynamic_cast<ISlideLayout *>(page)) {
        tv_stdptr<vynoldapi::CustomLayout> own;
        createCustomLayoutObject(presentationObject().get(), layout, own.put());
        object = tv_stdptr<IUnknown>(own.get());
    } else {
        // The name of a design is that of its master.
        object = tv_stdptr<IUnknown>(designOf(page).get());
    }
    // The dialog gets the object and sets the name itself. Giving up returns S_FALSE, which leaves
    // the selection as it is.
    return runDialog(RenameMasterDialog, object.get()) == DialogConfirmed ? S_OK : S_FALSE;
}

HRESULT changeMasterLayout(Pages *)
{
    tv_stdptr<vynoldapi::_Master> master;
    tv_stdptr<vynoldapi::Shapes> shapes;
    // For a layout this works on the shapes of its master, as masterOf goes up. The dialog then
    // gets the whole collection of shapes.
    if (FAILED(createMasterObject(presentationObject().get(), masterOf(referencePage()), master.put()))
        || FAILED(master->get_Shapes(shapes.put())))
        return E_FAIL;
    return runDialog(MasterLayoutDialog, shapes.get()) == DialogConfirmed ? S_OK : S_FALSE;
}

bool arePreserved()
{
    const Pages pages = getSelectedMasterRange();
    // The test for emptiness is needed, because all_of is true for an empty range and the command
    // would look switched on with nothing selected.
    return !pages.empty() && std::all_of(pages.begin(), pages.end(), isPreserved);
}

/// Masters that no slide uses would go by themselves one day; people may let them go at once.
HRESULT preserveMasters(Pages *made)
{
    const Pages pages = getSelectedMasterRange();
    // One that isn't preserved is enough to preserve all selected. Only when all of them are
    // preserved does the command take it away.
    const bool preserve = !arePreserved();
    int count = 0;
    selection::presentation()->designs()->getCount(&count);
    // Slides follow layouts and not the master directly, so a master is free when none of its
    // layouts is used. One without layouts is free too.
    const auto isFree = [](IMasterBase *page) {
        IMaster *master = masterOf(page);
        for (int i = 0; i < master->followLayoutCount(); ++i) {
            if (master->followLayout(i)->isUsed())
                return false;
        }
        return true;
    };
    // The question comes only when preserving is taken away, there are at least two designs and
    // one of the selected is free. With a single design no deletion is offered, as a presentation
    // needs a master.
    const bool remove = !preserve && count > 1 && std::any_of(pages.begin(), pages.end(), isFree)
        && KVApplication::getInstance()->showMessageBox(kDeleteUnused.text(), BoxYesNo | BoxQuestion) == AnswerYes;
    HRESULT hr = S_OK;
    for (IMasterBase *page : pages) {
        const auto design = designOf(page);
        // Decided for each page anew: after Yes the free ones go and the used ones merely lose the
        // mark. -int(true) is -1 and -int(false) is 0, the two values that the tri-state needs.
        const HRESULT own = remove && isFree(page) ? design->Delete() : design->put_Preserved(oldapi::ZavTriState(-int(preserve)));
        // One failure doesn't stop the rest; the last failure is what the caller hears.
        hr = FAILED(own) ? own : hr;
    }
    // The selected masters may be gone, so the first one left is selected instead. Without a
    // deletion the selection stays.
    if (remove)
        made->push_back(selection::presentation()->designs()->masterItem(0));
    return hr;
}

// ---- When they can ----

bool always()
{
    return true;
}

bool canDeleteMasterRange()
{
    // Wraps the check in the form that KCommandMaster takes: no parameters, the selection read at
    // the time of asking.
    return canDeleteSlideMasters(getSelectedMasterRange());
}

bool isOneSelected()
{
    return getSelectedMasterRange().size() == 1;
}

bool isMasterSelectedInMasterView()
{
    // The test for emptiness matters, since areLayouts is also false for an empty selection.
    return !getSelectedMasterRange().empty() && !areLayouts(getSelectedMasterRange());
}

bool isLayoutSelectedInMasterView()
{
    return areLayouts(getSelectedMasterRange());
}

// ---- Handlers ----

/// Shown with the slide masters only.
class KCommandMaster final : public CommandHandler {
public:
    // `isOn` is given only by commands that can be checked; for the others it stays null and the
    // item is never checked. NeedsChange holds for all of them.
    KCommandMaster(const NamedCommands &commands, HRESULT (*run)(Pages *), bool (*isPossible)(), bool (*isOn)() = nullptr)
        : CommandHandler(commands, NeedsChange)
        , m_run(run)
        , m_isPossible(isPossible)
        , m_isOn(isOn)
    {
    }

    HRESULT run(const CommandCall &call) override
    {
        const auto info = selection::info();
        // Asked again although tell disables the item, because the functions behind m_run count on
        // the view and on a fitting selection.
        if (!info || getActiveWindowViewType() != ViewType::SlideMaster || !m_isPossible())
            return E_FAIL;
        Pages made;
        const HRESULT hr = call.change([&] { return m_run(&made); });
        // Only after the change is over do the pages stand where they belong. S_FALSE, as from a
        // dialog that was given up, selects nothing. The first page replaces the selection, and
        // the following ones are added to it.
        for (size_t i = 0; hr == S_OK && i < made.size(); ++i)
            info->SelectMaster(made[i], i > 0);
        return hr;
    }

    void tell(const CommandCall &, ICommandItem &item) override
    {
        const bool isShown = getActiveWindowViewType() == ViewType::SlideMaster;
        item.setVisible(isShown);
        item.setEnabled(isShown && m_isPossible());
        // m_isOn is asked last, when the view and the selection are known to fit, and only if
        // there is one.
        item.setChecked(isShown && m_isOn && m_isPossible() && m_isOn());
    }

private:
    HRESULT (*const m_run)(Pages *);
    bool (*const m_isPossible)();
    bool (*const m_isOn)();
};

/// Back to the slides, or to the notes where people came from.
class KCommand_MasterClose final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        KVDocumentWindow *window = getActiveDocumentWindow();
        // Asks the window for the last view in which people edited, so nothing is remembered here.
        return window ? window->showViewType(window->GetLastEditViewType()) : E_FAIL;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        // Each of the three commands belongs to one view and is enabled only there, while run does
        // the same for all.
        const int type = call.id == CmdSlideMasterClose ? ViewType::SlideMaster
            : call.id == CmdHandoutMasterClose          ? ViewType::HandoutMaster
                                                : ViewType::NotesMaster;
        item.setEnabled(getActiveWindowViewType() == type);
    }
};

/// One placeholder of a kind on the shown master: there or not.
class KCommand_AddPlaceHolderBase final : public CommandHandler {
    using CommandHandler::CommandHandler;
    static PlaceholderType typeOf(ULONG id)
    {
        // The default stands for AddBodyPhOnNotesMst, the one registered command that has no case.
        // A new command would need its own, or it would toggle the body.
        switch (id) {
        case CmdAddHeaderPhOnMaster: return PlaceholderHeader;
        case CmdAddFooterPhOnMaster: return PlaceholderFooter;
        case CmdAddDatePhOnMaster: return PlaceholderDate;
        case CmdAddSlideNumberPhOnMaster: return PlaceholderSlideNumber;
        case CmdAddSlideImagePhOnNotesMst: return PlaceholderSlideImage;
        default: return PlaceholderBody;
        }
    }
    static std::vector<VynIndividualShape *> shapes(ULONG id)
    {
        std::vector<VynIndividualShape *> shapes;
        // Without a page the list stays empty, so tell shows the item unchecked.
        if (const auto page = selection::page())
            page->getPlaceholderShapes(shapes, typeOf(id));
        return shapes;
    }
    static void add(ISlideBase *page, PlaceholderType type)
    {
        // Can give null, in which case no words are copied.
        VynIndividualShape *added = page->addPlaceholder(type, false);
        // A layout says what the others of its master were given while it had no place for that.
        ISlideBase *master = added && isHeaderFooterType(type) ? page->getFollowedSlide() : nullptr;
        // Only header and footer kinds have such words, and only when the master has a placeholder
        // of that kind as the source.
        if (const VynIndividualShape *source = master ? GetPlaceholderShape(master, type) : nullptr)
            copyPlaceholderWords(source, added);
    }
    /// People take nothing away from slides and notes here: these follow.
    static bool canToggle(ULONG id)
    {
        const int view = getActiveWindowViewType();
        const bool isOfNotes = id == CmdAddSlideImagePhOnNotesMst || id == CmdAddBodyPhOnNotesMst;
        // The notes master takes all six kinds, the handout master not the slide image and the
        // body, and slide masters in addition no header. In any other view nothing can be toggled.
        const bool takes = view == ViewType::NotesMaster || (view == ViewType::HandoutMaster && !isOfNotes)
            || (view == ViewType::SlideMaster && !isOfNotes && id != CmdAddHeaderPhOnMaster); // slides have no headers
        return takes && selection::page();
    }
    HRESULT run(const CommandCall &call) override
    {
        const auto page = selection::page();
        if (!canToggle(call.id))
            return E_FAIL;
        // Looked up before the change begins, and it decides the direction: none there means add,
        // otherwise remove.
        const std::vector<VynIndividualShape *> there = shapes(call.id);
        return call.change(kToggle, [&] {
            if (there.empty())
                add(page.get(), typeOf(call.id));
            else
                page->getShapeTree()->RemoveShape(there.front());
            return S_OK;
        });
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        item.setEnabled(canToggle(call.id));
        item.setChecked(!shapes(call.id).empty());
    }
};

/// How many slides the handout master shows: 1 to 6 for 1, 2, 3, 4, 6 and 9.
class KCommand_ChangeAmountOfShowSlideFrame final : public CommandHandler {
    using CommandHandler::CommandHandler;
    static HandoutMasterBackgroundShape *sheet()
    {
        // Outside the handout view an empty pointer is used, so the page isn't even asked for.
        const auto page = getActiveWindowViewType() == ViewType::HandoutMaster ? selection::slide() : tv_stdptr<ISlideBase>();
        // The view may be about to change, and a slide would get a background of its own by the question.
        const bool isSheet = page && page->getCategory() == CategoryHandoutMaster;
        // Null also when the background is of another class; run then fails and tell disables the
        // item.
        return isSheet ? dynamic_cast<HandoutMasterBackgroundShape *>(page->getBackground(1)) : nullptr;
    }
    HRESULT run(const CommandCall &call) override
    {
        // Without a value 5 is taken, which stands for six slides on a sheet.
        const int layout = call.number(StateValue, 5);
        HandoutMasterBackgroundShape *background = sheet();
        if (!background)
            return E_FAIL;
        background->setSlideFrameLayout(int(layout));
        // The sheet is drawn anew at once. A missing view is no error, as the layout has been set
        // by then.
        const auto view = queryInterface<IKView>(selection::view());
        return view ? view->InvalidateRect(nullptr) : S_OK;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const HandoutMasterBackgroundShape *background = sheet();
        item.setEnabled(background);
        item.setValue(background ? background->slideFrameLayout() : NoValue);
    }
};

/// The next drag on the layout places a placeholder of the chosen kind.
class KCommand_NewLayoutPlaceHolder final : public CommandHandler {
    using CommandHandler::CommandHandler;
    struct Kind {
        PlaceholderType type;
        bool vertical;
        const char *usage; ///< its name in the operation log
    };
    // The order is part of the command: its value is the position here counted from 1, so 1 is
    // content and 6 is a chart. Rows put in between would change what existing buttons place.
    static constexpr Kind kKinds[] = { { PlaceholderObject, false, "content" }, { PlaceholderObject, true, "verticalcontent" },
        { PlaceholderBody, false, "text" }, { PlaceholderBody, true, "verticalText" }, { PlaceholderPicture, false, "picture" },
        { PlaceholderChart, false, "chart" }, { PlaceholderTable, false, "table" }, { PlaceholderMedia, false, "media" },
        { PlaceholderDiagram, false, "smartart" } };

    /// Nobody who does something else meanwhile expects the next drag to make a placeholder.
    struct EndWithOthers final : CommandListener {
        void commandBegins(const CommandCall &call) override
        {
            // The command itself is passed over, because its run looks whether the tool is active
            // to switch it off. If the tool were cleared here first, a second click would start it
            // again.
            if (call.id == CmdNewLayoutPlaceHolder)
                return;
            // Stops listening first, so this happens once for each time the tool is armed. The
            // tool may be inactive by then, after a placeholder was placed, and is cleared only if
            // it isn't.
            listenToCommands(this, false);
            if (tool()->isActive())
                tool()->clear();
        }
        void commandEnded(const CommandCall &, HRESULT) override { }
    };

    static GlobalFilterMgr *tools() { return KVApplication::getInstance()->getGlobalFilterMgr(); }
    static PlaceholderCreateShareInfo *tool()
    {
        // Null when the shared tool is missing or of another class; run and tell test for that.
        return dynamic_cast<PlaceholderCreateShareInfo *>(tools()->getShareInfo(ShareCreatePlaceholder));
    }
    HRESULT run(const CommandCall &call) override
    {
        const int number = call.number(StateValue, 1);
        // Numbers run from 1 to 9. Anything else fails, and so does a page that isn't a layout,
        // since only layouts take new placeholders in this way.
        if (number < 1 || number > int(std::size(kKinds)) || !tool() || !dynamic_cast<ISlideLayout *>(selection::slide().get()))
            return E_FAIL;
        // Chosen again it ends.
        const bool isOn = tool()->isActive() && tool()->shapeType == number;
        // isOn had to be read before this, as switching the tools off may end this one as well.
        // Other painters and drawing tools must let go, or two of them would wait for the same
        // drag.
        tools()->deActive(SharePainters);
        tools()->deActive(ShareDrawingTools);
        if (isOn)
            return S_OK;
        // Static, because it goes on listening long after run has returned.
        static EndWithOthers end;
        listenToCommands(&end, true);
        tool()->setActive();
        tool()->shapeType = int(number);
        tool()->command = call.id;
        // Only for the log: number 6 is noted as insert_placeholder:chart.
        ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("command_click"),
            { { QStringLiteral("command"), QLatin1String("insert_placeholder:") + QLatin1String(kKinds[number - 1].usage) },
                { QStringLiteral("component"), QStringLiteral("vyn") }, { QStringLiteral("type"), QStringLiteral("3") } });
        // Called later, when people drag or click. `kind` is therefore copied into the function,
        // and the page is asked for at that time, since another layout may be shown by then.
        tool()->make = [kind = kKinds[number - 1]](bool clicked) -> drawing::AbstractShape * {
            const auto page = selection::slide();
            VynIndividualShape *shape = page ? page->addPlaceholder(kind.type, kind.vertical) : nullptr;
            // A drag brings its own size; a mere click doesn't, so the usual one is set.
            if (shape && clicked)
                setClickedSize(shape, kind.vertical);
            return shape;
        };
        return S_OK;
    }
    /// 16 by 9 cm on a wide slide, in proportion on others.
    static void setClickedSize(VynIndividualShape *shape, bool vertical)
    {
        // Twips, 20 to a point: 453.5433 points are 16 cm and 255.1181 points are 9 cm. The usual
        // slide of 19200 by 10800 twips is 960 by 540 points.
        constexpr double Long = 453.5433 * 20, Short = 255.1181 * 20, UsualWidth = 19200, UsualHeight = 10800;
        const QSizeF slide = slideSize(selection::presentation());
        const double across = slide.width() / UsualWidth, down = slide.height() / UsualHeight;
        QSizeF size = vertical ? QSizeF(Short, Long) : QSizeF(Long, Short);
        // Width and height are scaled apart, and only when the slide differs by more than a tenth.
        // A slide of 14400 by 10800 twips gives across 0.75 and down 1, so a horizontal
        // placeholder becomes 12 by 9 cm.
        size = { size.width() * (std::abs(across - 1) > 0.1 ? across : 1), size.height() * (std::abs(down - 1) > 0.1 ? down : 1) };
        shape->setExtents(size * EmuPerTwip);
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setVisible(getActiveWindowViewType() == ViewType::SlideMaster);
        item.setEnabled(dynamic_cast<ISlideLayout *>(selection::slide().get()));
        // The number of the armed kind, so the gallery can mark it, and NoValue when no drag is
        // awaited.
        item.setValue(tool() && tool()->isActive() ? tool()->shapeType : NoValue);
    }
};

/// The pane of layouts for slides; among masters it asks what the selected one has.
class KCommand_SlideLayout final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // In the slide master view the work is left to the MasterLayout command, with its own
        // conditions and its own change.
        if (getActiveWindowViewType() == ViewType::SlideMaster)
            return runCommand(CommandCall::here(CmdMasterLayout));
        // In views without slides the containers aren't asked for, and the command fails.
        KxTaskPaneContainer *panes = areSlides() ? taskPanes() : nullptr;
        if (!panes)
            return E_FAIL;
        panes->activateItem(PaneSlideLayout);
        return S_OK;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        static const NamedText slides { "Slide \nLayout" };
        static const struct {
            int view;
            NamedText caption;
        } others[] = { { ViewType::NotesPage, "Notes Layout" },
            { ViewType::SlideMaster, "Master Layout..." },
            { ViewType::NotesMaster, "Notes Master Layout" },
            { ViewType::HandoutMaster, "Handout Master Layout" } };
        // The normal view and the sorter aren't in the table and get the caption for slides, as
        // does any other view that isn't listed.
        const auto *found = std::find_if(std::begin(others), std::end(others), [](const auto &one) { return one.view == getActiveWindowViewType(); });
        item.setCaption((found == std::end(others) ? slides : found->caption).characters());
        // The same two cases that run can handle: slides, or a selected master. With a layout
        // selected among masters the item is off, because MasterLayout is off as well.
        item.setEnabled(areSlides() || isMasterSelectedInMasterView());
    }
    static bool areSlides() { return getActiveWindowViewType() == ViewType::Normal || getActiveWindowViewType() == ViewType::SlideSorter; }
};

}

static KCommandMaster newMaster({ { "NewSlideMaster", "Insert New Slide Master" } }, insertMaster, always);
static KCommandMaster newLayout({ { "NewSlideLayout", "Insert Layout" } }, insertLayout, always);
// This one and the next run the same function. Their conditions exclude each other, so at most one
// of them is enabled for a selection.
static KCommandMaster duplicateMaster({ { "DuplicateSlideMaster", "Insert Duplicate Slide" } }, duplicateSelectedMasterRange, isMasterSelectedInMasterView);
static KCommandMaster duplicateLayout({ { "DuplicateLayout", "Insert Duplicate Slide" } }, duplicateSelectedMasterRange, isLayoutSelectedInMasterView);
static KCommandMaster removal({ { "DeleteMaster", "Delete Master" } }, deletePages, canDeleteMasterRange);
static KCommandMaster renaming({ { "RenameMaster", "Rename Master" } }, renamePage, isOneSelected);
// The only one here with a state: arePreserved gives the check mark, and preserveMasters asks the
// same function to decide the direction.
static KCommandMaster preserve({ { "PreserveMaster", "Preserve Master" } }, preserveMasters, isMasterSelectedInMasterView, arePreserved);
static KCommandMaster layout({ { "MasterLayout", "Master Layout" } }, changeMasterLayout, isMasterSelectedInMasterView);
// Leaving a master view changes nothing in the document, so NeedsChange isn't asked for.
static KCommand_MasterClose closing({ "SlideMasterClose", "HandoutMasterClose", "NotesMasterClose" });
static KCommand_AddPlaceHolderBase toggle({ "AddHeaderPhOnMaster", "AddFooterPhOnMaster", "AddDatePhOnMaster", "AddSlideNumberPhOnMaster", "AddSlideImagePhOnNotesMst", "AddBodyPhOnNotesMst" }, NeedsChange);
static KCommand_ChangeAmountOfShowSlideFrame frames({ "ChangeAmountOfShowSlideFrame" });
static KCommand_NewLayoutPlaceHolder draw({ "NewLayoutPlaceHolder" }, NeedsChange);
static KCommand_SlideLayout slideLayout({ "SlideLayout" }, NeedsChange);
