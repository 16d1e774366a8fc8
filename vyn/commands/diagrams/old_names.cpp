// Commands from the time when organisation charts and diagrams were objects of their own, as macros and other programs still
// name them. They work on the diagrams of today.
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_selection.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "core/smartart/catalogue.h"
#include "core/smartart/diagram.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/diagrams/diagrams.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/command_handler.h"

using namespace drawing;
using namespace drawing::smartart;

namespace {

/// What does the same now.
constexpr struct Successor {
    // `id` is what a caller still sends, `now` what runs in its place. Two old ids may share a
    // successor: CmdOrgChartDeleteShape and CmdDiagramDeleteShape both lead to CmdDeleteObject.
    CommandId id, now;
} kSuccessors[] = {
    { CmdOrgChartInsertShape, CmdSmartArtInsertShape },
    { CmdOrgChartInsertSubordinate, CmdSmartArtInsShapeOnBelow },
    { CmdOrgChartInsertCoworker, CmdSmartArtInsShapeInAfter },
    { CmdOrgChartInsertAssistant, CmdSmartArtInsAssistant },
    { CmdOrgChartStandard, CmdSmartArtStandardLayout },
    { CmdOrgChartBothHanging, CmdSmartArtBothLayout },
    { CmdOrgChartLeftHanging, CmdSmartArtLeftHangLayout },
    { CmdOrgChartRightHanging, CmdSmartArtRightHangLayout },
    { CmdOrgChartEditText, CmdSmartArtShowTextWin },
    { CmdOrgChartDeleteShape, CmdDeleteObject },
    { CmdOrgChartFormatAutoShape, CmdFormatObject },
    { CmdDiagramInsertShape, CmdSmartArtInsertShape },
    { CmdDiagramMoveShapeBackward, CmdSmartArtMoveBackward },
    { CmdDiagramMoveShapeForward, CmdSmartArtMoveForward },
    { CmdDiagramReverse, CmdSmartArtRToLLayout },
    { CmdDiagramEditText, CmdSmartArtShowTextWin },
    { CmdDiagramDeleteShape, CmdDeleteObject },
    { CmdDiagramFormatAutoShape, CmdFormatObject },
};

// Runs and describes an old command through its successor, so no behaviour of its own has to be
// kept in step. The table that it is built from is also the one that it looks in.
class SucceededCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    static CommandCall successor(const CommandCall &call)
    {
        // The row is used without a test for the end of the table, so the handler must be asked
        // only for ids that have a row.
        const auto *row = std::find_if(std::begin(kSuccessors), std::end(kSuccessors), [&](const Successor &one) { return one.id == call.id; });
        // Only the id is exchanged. CmdDiagramReverse goes out as CmdSmartArtRToLLayout with the
        // same windows and arguments.
        return { row->now, call.mainWindow, call.window.get(), call.arguments };
    }
    // Successors such as CmdDeleteObject aren't bound to diagrams by their names, so the diagram
    // is asked for first; without one nothing is forwarded.
    HRESULT run(const CommandCall &call) override { return diagrams::active() ? runCommand(successor(call)) : E_FAIL; }
    // Of the successor's state only `enabled` is taken over; a check mark or a value isn't passed
    // on.
    void tell(const CommandCall &call, ICommandItem &item) override { item.setEnabled(diagrams::active() && stateOf(successor(call)).enabled); }
};
SucceededCommand succeeded(kSuccessors);

// Pairs an old command with the id under which the catalogue of layouts is searched.
constexpr struct Kind {
    CommandId id;
    const char *layout;
} kKinds[] = {
    { CmdDiagramChangeToCycle, "urn:vyn:diagram:cycle" },
    { CmdDiagramChangeToRadial, "urn:vyn:diagram:hub" },
    { CmdDiagramChangeToPyramid, "urn:vyn:diagram:pyramid" },
    { CmdDiagramChangeToVenn, "urn:vyn:diagram:overlap" },
    { CmdDiagramChangeToTarget, "urn:vyn:diagram:target" },
};

// Turns the diagram into another kind by exchanging its layout definition; the points in the model
// aren't touched here.
class KindCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        const auto *kind = std::find_if(std::begin(kKinds), std::end(kKinds), [&](const Kind &one) { return one.id == call.id; });
        // A layout that the catalogue doesn't have ends the command with E_FAIL before change() is
        // called, so no undo step is begun for it.
        const CatalogueEntry *entry = findEntry(layouts(), QLatin1String(kind->layout));
        return !entry ? E_FAIL : diagrams::change("Change Layout", [entry](Diagram &diagram) {
            diagram.layout = entry->definition;
            // Empty, not null: null would mean that nothing was changed, and the new layout would
            // be lost.
            return QStringLiteral("");
        });
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(diagrams::canChange()); }
};
KindCommand kind(kKinds);

/// Diagrams lay themselves out and have colours of their own, so this takes back what people did to single shapes.
constexpr struct Automatic {
    CommandId id;
    const char *name;
    // A pointer to a member, so that the commands differ by their rows alone and `run` needs no
    // branch for each.
    void (Diagram::*forget)();
} kAutomatic[] = {
    { CmdOrgChartAutoLayout, "Automatic Layout", &Diagram::forgetPlaces },
    { CmdDiagramAutoLayout, "Automatic Layout", &Diagram::forgetPlaces },
    { CmdOrgChartFitText, "Fit Text", &Diagram::forgetTextSizes },
    { CmdOrgChartUseAutoFormat, "Automatic Format", &Diagram::forgetLooks },
    { CmdDiagramUseAutoFormat, "Automatic Format", &Diagram::forgetLooks },
    { CmdOrgChartAutoFormat, "Automatic Format", &Diagram::forgetLooks },
    { CmdDiagramAutoFormat, "Automatic Format", &Diagram::forgetLooks },
};

// Both the old switches and the old gallery of looks end here. Which method of the diagram is
// called comes from the row, unless a gallery index was given.
class AutomaticCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        const auto *wish = std::find_if(std::begin(kAutomatic), std::end(kAutomatic), [&](const Automatic &one) { return one.id == call.id; });
        // Only these two read an index. For the others `look` stays -1, even if their call carries
        // a number.
        const bool choosesLook = call.id == CmdOrgChartAutoFormat || call.id == CmdDiagramAutoFormat;
        const int look = choosesLook ? call.number(StateIndex, -1) : -1; // of the gallery; without one it keeps its own
        return diagrams::change(wish->name, [&](Diagram &diagram) {
            // With index 3, CmdDiagramAutoFormat calls setOldLook(3) and leaves forgetLooks alone;
            // if the look is refused, the null text gives up the change. Without an index, `look`
            // is -1 and the method of the row runs.
            if (look >= 0)
                return diagram.setOldLook(look) ? QStringLiteral("") : QString();
            (diagram.*wish->forget)();
            return QStringLiteral("");
        });
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        item.setEnabled(diagrams::canChange());
        // The check mark depends on an active diagram alone, not on whether it may be changed.
        if (call.id == CmdOrgChartAutoLayout || call.id == CmdDiagramAutoLayout)
            item.setChecked(diagrams::active());
    }
};
AutomaticCommand automatic(kAutomatic);

/// Selects more of the diagram, by the point that is selected.
class SelectCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    struct Point {
        // Points into the model of the diagram, so a list of these must not outlive it.
        const Item *item;
        int level;
    };
    /// From the top down, so that those below a point follow it.
    static void list(const Item &item, int level, std::vector<Point> &all)
    {
        // The root itself isn't listed. With A above B and C, and D beside A, the list is A 0, B
        // 1, C 1, D 0.
        for (const Item &child : item.children) {
            all.push_back({ &child, level });
            list(child, level + 1, all);
        }
    }
    static QStringList wanted(uint32_t command, const Diagram &diagram)
    {
        std::vector<Point> all;
        list(diagram.model.root, 0, all);
        // Of several selected points only the first one counts.
        const QString chosen = diagrams::points().value(0);
        const auto first = std::find_if(all.begin(), all.end(), [&](const Point &point) { return point.item->id() == chosen; });
        QStringList ids;
        if (command == CmdOrgChartSelectBranch) {
            const auto isOutside = [&](const Point &point) { return point.level <= first->level; };
            // A branch ends at the next point that is no deeper than its start. In A 0, B 1, C 1,
            // D 0 the branch of A stops before D and gives A, B, C. Without a start the range is
            // empty, and `first + 1` is never formed.
            const auto last = first == all.end() ? first : std::find_if(first + 1, all.end(), isOutside);
            for (auto point = first; point != last; ++point)
                ids.append(point->item->id());
            return ids;
        }
        for (const Point &point : all) {
            // A level runs across branches: from B 1, points of level 1 below other parents are
            // taken as well. Assistants are collected from the whole diagram, whatever is
            // selected.
            if (command == CmdOrgChartSelectAll || (command == CmdOrgChartSelectAssistants && point.item->isAssistant())
                || (command == CmdOrgChartSelectLevel && first != all.end() && point.level == first->level))
                ids.append(point.item->id());
        }
        return ids;
    }
    HRESULT run(const CommandCall &call) override
    {
        GroupShape *group = diagrams::active();
        // Asked for only when there is a diagram, because the call may make another pane the
        // active one.
        ShapeTreeControl *shapes = group ? drawingForNewObjects() : nullptr;
        if (!shapes)
            return E_FAIL;
        QList<AbstractShape *> found;
        // Connectors are found among the shapes of the group, as `wanted` knows only points of the
        // model.
        if (call.id == CmdOrgChartSelectLines) {
            for (int i = 0; i < group->childCount(); ++i) {
                auto *shape = static_cast<AbstractShape *>(group->getChild(i));
                if (shape->isConnector())
                    found.append(shape);
            }
        } else {
            const Diagram diagram(group);
            for (const QString &point : wanted(call.id, diagram)) {
                // Points without a shape are passed over.
                if (AbstractShape *shape = diagram.shapeOf(point))
                    found.append(shape);
            }
        }
        // The first shape replaces the old selection and the later ones join it. If nothing was
        // found, the old selection stays and the answer is S_FALSE.
        for (int i = 0; i < found.size(); ++i)
            shapes->shapeSelection()->selectModel(found[i], i ? AddToSelection : ReplaceSelection);
        return found.isEmpty() ? S_FALSE : S_OK;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        // These two start from a point, so they are off while the diagram is selected as a whole.
        const bool needsPoint = call.id == CmdOrgChartSelectLevel || call.id == CmdOrgChartSelectBranch;
        item.setEnabled(diagrams::active() && (!needsPoint || !diagrams::points().isEmpty()));
    }
};
SelectCommand selecting({ "OrgChartSelectAll", "OrgChartSelectLevel", "OrgChartSelectBranch", "OrgChartSelectAssistants", "OrgChartSelectLines" });

}
