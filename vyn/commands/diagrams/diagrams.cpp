/*
 * Inserts and edits diagrams, and converts text into them or them into shapes. Most commands find
 * their diagram through active(), which goes by the selected shapes, and hand an edit to
 * diagrams::change(). There the Diagram read from the group is edited first and applied inside an
 * undo step only if something changed. Applying makes the shapes anew, so the selection is
 * restored by the ids of points. The windows for choosing a layout and writing texts come in
 * through setWindows() and may be absent, so test them before each call.
 */
#include "vyn/commands/diagrams/diagrams.h"

#include "core/drawing/group_shape.h"
#include "core/drawing/shape_selection.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "core/smartart/catalogue.h"
#include "core/smartart/diagram.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/automation/shapes/diagrams.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/change_in.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

using namespace drawing;
using namespace drawing::smartart;

// What chosenPoints() found for the selected shapes: each id once, in the order of the selection.
// Both fields keep their defaults when the whole diagram is selected.
struct ChosenPoints {
    QStringList ids;
    bool haveBranches = false; ///< as members of organisations do
};
static const ChosenPoints &chosenPoints();

namespace {

diagrams::Windows s_windows;

// Turns a member function into a plain one with the signature of PointEdit::run, so that the table
// can hold it. Methods with further parameters, such as addBelow() and move(), need a lambda there
// instead.
template <QString (DataModel::*Edit)(const QString &)> QString edit(DataModel &model, const QString &point)
{
    return (model.*Edit)(point);
}

struct PointEdit {
    ULONG id;
    NamedText name;
    // A null result means that nothing changed; an id names the point to select afterwards. Both
    // are read by diagrams::change().
    QString (*run)(DataModel &model, const QString &point);
    // If false, the edit also runs with an empty point, as when the whole diagram is selected.
    bool needsPoint;
};

const PointEdit kEdits[] = {
    { CmdSmartArtInsertShape, "Add Shape", edit<&DataModel::addAfter>, false },
    { CmdSmartArtInsShapeInAfter, "Add Shape After", edit<&DataModel::addAfter>, false },
    { CmdSmartArtInsShapeInBefore, "Add Shape Before", edit<&DataModel::addBefore>, false },
    { CmdSmartArtInsShapeOnAbove, "Add Shape Above", edit<&DataModel::addAbove>, true },
    { CmdSmartArtInsShapeOnBelow, "Add Shape Below",
        [](DataModel &model, const QString &point) { return model.addBelow(point); }, true },
    { CmdSmartArtInsAssistant, "Add Assistant",
        [](DataModel &model, const QString &point) { return model.addBelow(point, true); }, true },
    { CmdSmartArtInsertBullet, "Add Bullet",
        [](DataModel &model, const QString &point) { return model.addBelow(point); }, true },
    { CmdSmartArtIncreaseLevel, "Promote", edit<&DataModel::promote>, true },
    { CmdSmartArtReduceLevel, "Demote", edit<&DataModel::demote>, true },
    { CmdSmartArtMoveForward, "Move Down",
        [](DataModel &model, const QString &point) { return model.move(point, 1); }, true },
    { CmdSmartArtMoveBackward, "Move Up",
        [](DataModel &model, const QString &point) { return model.move(point, -1); }, true },
};

class EditCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    static const PointEdit &editOf(ULONG id)
    {
        return *std::find_if(std::begin(kEdits), std::end(kEdits), [id](const PointEdit &edit) { return edit.id == (id & 0xFFFF); });
    }
    HRESULT run(const CommandCall &call) override
    {
        const PointEdit &edit = editOf(call.id);
        const QString point = diagrams::points().value(0);
        if (edit.needsPoint && point.isEmpty())
            return S_FALSE;
        return diagrams::change(edit.name, [&](Diagram &diagram) { return edit.run(diagram.model, point); });
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        item.setEnabled(diagrams::canChange() && (!editOf(call.id).needsPoint || !diagrams::points().isEmpty()));
    }
};

/// How those below the chosen point of an organisation hang.
class BranchCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    static const char *branchOf(ULONG id)
    {
        switch (id & 0xFFFF) {
        case CmdSmartArtBothLayout:
            return "hang";
        case CmdSmartArtLeftHangLayout:
            return "l";
        case CmdSmartArtRightHangLayout:
            return "r";
        // Serves SmartArtStandardLayout, the one registered command without a case of its own.
        default:
            return "std";
        }
    }
    HRESULT run(const CommandCall &call) override
    {
        const QStringList points = diagrams::points();
        return diagrams::change("Branch Layout", [&](Diagram &diagram) {
            bool isChanged = false;
            // Points that have no branch, or have the wanted one already, are passed over. If none
            // is left to change, the null string below keeps change() from opening a step.
            for (const QString &point : points) {
                const QString before = diagram.branch(point);
                if (before.isNull() || before == QLatin1String(branchOf(call.id)))
                    continue;
                diagram.setBranch(point, QLatin1String(branchOf(call.id)));
                isChanged = true;
            }
            return isChanged ? QStringLiteral("") : QString();
        });
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setEnabled(diagrams::canChange() && chosenPoints().haveBranches);
    }
};

class DiagramCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        GroupShape *group = diagrams::active();
        if (!diagrams::canChange())
            return E_FAIL;
        if (call.id == CmdSmartArtShowTextWin) {
            if (s_windows.editTexts)
                s_windows.editTexts(group);
            return S_OK;
        }
        if (call.id == CmdSmartArtRToLLayout) {
            return diagrams::change("Right to Left", [](Diagram &diagram) {
                diagram.setReversed(!diagram.isReversed());
                return QStringLiteral("");
            });
        }
        const QString layout = s_windows.askForLayout ? s_windows.askForLayout(Diagram(group).layout.attribute("uniqueId")) : QString();
        // Without an entry for the id the answer is S_FALSE and no step opens. Otherwise only the
        // definition is exchanged, and the edit leaves the model with its points as it is.
        const CatalogueEntry *entry = findEntry(layouts(), layout);
        return !entry ? HRESULT(S_FALSE) : diagrams::change("Change Layout", [entry](Diagram &diagram) {
            diagram.layout = entry->definition;
            return QStringLiteral("");
        });
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        item.setEnabled(diagrams::canChange() && (call.id != CmdSmartArtRToLLayout || runsBothWays(diagrams::active())));
    }
    static bool runsBothWays(GroupShape *group)
    {
        // Buttons ask all the time, and reading a diagram takes a while.
        static zav::RawParts known;
        static bool answer = false;
        // One answer is kept, for one state of one diagram. Other raw parts, after an edit or from
        // another diagram, make it read again.
        if (!(known == group->rawParts())) {
            known = group->rawParts();
            answer = Diagram(group).runsBothWays();
        }
        return answer;
    }
};

/// Forgets what was done to single shapes.
class ResetCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        return diagrams::change("Reset Diagram", [](Diagram &diagram) {
            diagram.reset();
            return QStringLiteral("");
        });
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(diagrams::canChange()); }
};

// The first usable shape replaces the selection and the rest are added, because exchange() hands
// out ReplaceSelection once. Null entries are skipped, and a list with nothing else leaves the
// selection as it was; callers rely on that when no diagram was made.
void select(const QList<AbstractShape *> &shapes)
{
    ShapeTreeControl *drawing = drawingForNewObjects();
    int option = ReplaceSelection;
    for (AbstractShape *shape : shapes) {
        if (drawing && shape)
            drawing->shapeSelection()->selectModel(shape, std::exchange(option, AddToSelection));
    }
}

void selectPoints(GroupShape *group, const QStringList &points)
{
    const Diagram diagram(group);
    QList<AbstractShape *> shapes;
    for (const QString &point : points) {
        if (AbstractShape *shape = diagram.shapeOf(point))
            shapes.append(shape);
    }
    // Points without a shape drop out; if none is left, the group itself is selected, so that the
    // diagram does not lose the selection.
    select(shapes.isEmpty() ? QList<AbstractShape *> { group } : shapes);
}

/// Beside the diagram people see which points have just left it.
void tellOfHidden(GroupShape *group, int before)
{
    // Goes by the number of hidden points, so 2 after 0 opens the window and 2 after 2 does not.
    if (s_windows.editTexts && Diagram(group).model.hidden().size() > before)
        s_windows.editTexts(group);
}

/// Not for paper.
bool canInsert()
{
    // Without a view SorterView stands in, which passes the tests below, so takesNewObjects()
    // alone decides.
    IKVynView *view = selection::view();
    const int kind = view ? view->GetKind() : SorterView;
    return takesNewObjects() && kind != NotesPageView && kind != NotesMasterView && kind != HandoutMasterView;
}

class KCommand_InsertDiagramDlg final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        const QString layout = s_windows.askForLayout ? s_windows.askForLayout(QString()) : QString();
        const HRESULT hr = layout.isEmpty() ? HRESULT(S_FALSE) : diagrams::insert(layout);
        // Nothing stands in it yet.
        if (hr == S_OK && s_windows.editTexts && diagrams::canChange())
            s_windows.editTexts(diagrams::active());
        return hr;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(canInsert()); }
};

/// At once: one above three.
class KCommand_InsertOrgChart final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        DataModel model;
        Item head = Item::create();
        head.children = { Item::create(), Item::create(), Item::create() };
        model.root.children = { head };
        return diagrams::insert(QStringLiteral("urn:vyn:diagram:organisation"), &model);
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(canInsert()); }
};

class ConvertTextCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    static AbstractShape *source()
    {
        AbstractShape *shape = selection::singleShape();
        const bool hasText = shape && !shape->isGroupShape() && !shape->hasGraphicData() && !selection::selectionHasSmartArt()
            && shape->textFrame() && shape->textFrame()->hasText();
        return hasText ? shape : nullptr;
    }
    HRESULT run(const CommandCall &call) override
    {
        if (!source())
            return E_FAIL;
        // Without an index, -1 becomes the largest size_t, which is not below the number of
        // layouts, so the window is asked.
        const size_t chosen = size_t(call.number(StateIndex, -1));
        const QString layout = chosen < layouts().size() ? layouts()[chosen].id
            : s_windows.askForLayout                     ? s_windows.askForLayout(QString())
                                                         : QString();
        // Looked up again rather than kept from above, since the selection may be another after
        // the window was open.
        AbstractShape *shape = layout.isEmpty() ? nullptr : source();
        if (!shape)
            return S_FALSE;
        if (TextFrameControl *edited = selection::editedText())
            edited->onLeaveUIL();
        GroupShape *made = nullptr;
        const HRESULT result = call.change([&] {
            made = textToDiagram(shape, layout);
            return made ? S_OK : E_FAIL;
        });
        select({ made });
        if (made)
            tellOfHidden(made, 0);
        return result;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(source()); }
};

/// Shapes are made anew, so nobody may write in them meanwhile.
void endWriting(GroupShape *group)
{
    TextFrameControl *edited = selection::editedText();
    if (edited && diagramAround(edited->textFrame()->hostShape()) == group)
        edited->onLeaveUIL();
}

/// All of it, also while one of its shapes is selected.
class ConvertToShapesCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    // canChange() goes first, as active() may be null without it.
    static bool canConvert() { return diagrams::canChange() && !diagrams::active()->testLock(LockGroup); }
    HRESULT run(const CommandCall &) override
    {
        if (!canConvert())
            return E_FAIL;
        GroupShape *group = diagrams::active();
        endWriting(group);
        // CmdUnGroup goes by the selection, so a single selected shape has to give way to the
        // whole group first.
        select({ group });
        return runCommand(CommandCall::here(CmdUnGroup));
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(canConvert()); }
};

}

// All selected shapes must lie in one and the same diagram. Two shapes of one diagram give that
// diagram; adding a shape of another, or one outside any, gives null, as does an empty selection.
GroupShape *diagrams::active()
{
    GroupShape *diagram = nullptr;
    for (AbstractShape *shape : selection::shapes()) {
        GroupShape *own = diagramAround(shape);
        if (!own || (diagram && own != diagram))
            return nullptr;
        diagram = own;
    }
    return diagram;
}

bool diagrams::canChange()
{
    return active() && selection::mayChange();
}

// The reference leads to static data that a later call may overwrite, so copy what you keep, as
// points() does.
static const ChosenPoints &chosenPoints()
{
    GroupShape *group = diagrams::active();
    const QList<AbstractShape *> shapes = selection::shapes();
    static const ChosenPoints none;
    if (!group || shapes.contains(group))
        return none;
    // Buttons ask all the time, and reading a diagram takes a while.
    static QList<AbstractShape *> known;
    static zav::RawParts knownParts;
    static ChosenPoints chosen;
    // Both keys are needed: the same shapes may show other points after an edit, and the same
    // diagram may have other shapes selected.
    if (known == shapes && knownParts == group->rawParts())
        return chosen;
    known = shapes;
    knownParts = group->rawParts();
    chosen = {};
    const Diagram diagram(group);
    for (const AbstractShape *shape : shapes) {
        const QString point = diagram.pointOf(shape);
        if (!point.isEmpty() && !chosen.ids.contains(point))
            chosen.ids.append(point);
        // One point with a branch is enough to offer the branch layouts; BranchCommand::run()
        // skips those without.
        chosen.haveBranches |= !diagram.branch(point).isNull();
    }
    return chosen;
}

QStringList diagrams::points()
{
    return chosenPoints().ids;
}

/// They get a language as if they had been typed into their shapes.
static void followNewWords(const Diagram &diagram, const std::vector<OutlineLine> &before)
{
    for (const OutlineLine &line : diagram.model.outline()) {
        // Lines are matched by id, so a point that only moved counts as unchanged. A new point has
        // no old text, and then all its words are new.
        const auto old = std::find_if(before.begin(), before.end(), [&line](const OutlineLine &other) { return other.id == line.id; });
        const QString gone = old == before.end() ? QString() : old->text;
        const AbstractShape *shape = line.text.isEmpty() || line.text == gone ? nullptr : diagram.shapeOf(line.id);
        if (AbstractTextStream *text = shape && shape->textFrame() ? shape->textFrame()->textstream() : nullptr)
            txFollowLetters(text, { 0, text->GetLength() - 1 }, gone);
    }
}

// The edit runs on the Diagram read here, outside the step; changeIn() is reached only if the edit
// returns something other than null. What is compared or restored later, namely the hidden count,
// the outline and the chosen ids, has to be taken before the edit alters the model.
HRESULT diagrams::change(GroupShape *group, const NamedText &name, const Edit &edit)
{
    if (!mayChange(group))
        return E_ACCESSDENIED;
    Diagram diagram(group);
    const int hidden = diagram.model.hidden().size();
    const std::vector<OutlineLine> before = diagram.model.outline();
    const bool isChosen = active() == group;
    const QStringList chosen = points();
    if (!diagram.isValid() || edit(diagram).isNull())
        return S_FALSE;
    // Waits until a change is certain, so that an edit without effect does not interrupt writing,
    // yet comes before apply().
    endWriting(group);
    const HRESULT hr = changeIn(group, name, [&] {
        const bool isDone = diagram.apply();
        followNewWords(diagram, before);
        return isDone ? S_OK : E_FAIL;
    });
    // Applying can leave the selection without a diagram. Only one that was active before gets its
    // points back, so a change to some other diagram does not pull the selection there.
    if (isChosen && !active())
        selectPoints(group, chosen);
    if (hr == S_OK)
        tellOfHidden(group, hidden);
    return hr;
}

// Works on the selected diagram and wraps the edit to catch the id it returns. An id becomes the
// new choice; a string that is empty but not null keeps the points chosen before, which are copied
// at the start because the edit may make the remembered ones stale.
HRESULT diagrams::change(const NamedText &name, const Edit &edit)
{
    GroupShape *group = active();
    QStringList chosen = points();
    const HRESULT hr = change(group, name, [&](Diagram &diagram) {
        const QString point = edit(diagram);
        if (!point.isEmpty())
            chosen = QStringList(point);
        return point;
    });
    if (hr != S_OK)
        return hr;
    // Comes after the other overload, which at most brings back the old points, so that the new
    // one wins.
    selectPoints(group, chosen);
    return hr;
}

HRESULT diagrams::insert(const QString &layoutId, const DataModel *model)
{
    const auto slide = selection::page();
    if (!slide)
        return S_FALSE;
    GroupShape *group = nullptr;
    const HRESULT hr = selection::change("Insert Smartart Graphic", [&] {
        group = makeDiagram(slide->getShapeTree(), layoutId, nullptr, model);
        return group ? S_OK : E_FAIL;
    });
    select({ group });
    return hr;
}

// Each given function replaces the one before, and an empty one keeps it. The two can thus be set
// in separate calls, but not taken away again.
void diagrams::setWindows(const Windows &windows)
{
    if (windows.askForLayout)
        s_windows.askForLayout = windows.askForLayout;
    if (windows.editTexts)
        s_windows.editTexts = windows.editTexts;
}

static EditCommand edit(kEdits);
// SmartArtChangeLayout is what remains after the two ids that run() tests, so a further name here
// would land in the choice of a layout.
static DiagramCommand other({ "SmartArtShowTextWin", "SmartArtRToLLayout", "SmartArtChangeLayout" });
static KCommand_InsertDiagramDlg insert({ "InsertOrgSmartArt", "Diagram" });
static ConvertTextCommand convert({ { "TextToSmartArt", "Convert to Diagram" } }, NeedsChange);
static KCommand_InsertOrgChart organisation({ "OrganizationChart" });
static BranchCommand branch({ "SmartArtStandardLayout", "SmartArtBothLayout", "SmartArtLeftHangLayout", "SmartArtRightHangLayout" });
static ConvertToShapesCommand toShapes({ { "DiagramConvert", "Convert to Shapes" } });
static ResetCommand reset({ { "DiagramReset", "Reset Diagram" }, "OrgChartReset", "OrgChartResetLayout" });
