// The ways of motion paths: drawing them, turning them round, opening, closing and editing them.
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "core/layer/command_ids.h"
#include "core/layer/share_info.h"
#include "core/runtime/texts.h"
#include "vyn/animation/model/effect_times.h"
#include "vyn/application/application.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/commands/animations/animations.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/interaction/animation/effect_places.h"
#include "vyn/interaction/animation/effect_marks.h"
#include "vyn/interaction/animation/path_points.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/titles.h"

#include <algorithm>

using drawing::AbstractShape;

namespace {

// What chosenPaths() finds. The commands ask for it afresh both when they tell their state and
// when they run, so that both go by the same choice of effects and nothing has to be kept up to
// date in between.
struct PathsChosen {
    std::vector<int> ids {};
    // Both begin as true and are narrowed path by path, so a mix of open and closed paths leaves
    // both false.
    bool areClosed = true, areOpen = true; ///< all of them, and they are more than lines
};

/// Of the selected effects, or all paths of the selected shapes.
PathsChosen chosenPaths()
{
    PathsChosen chosen;
    const auto slide = animations::slide();
    const auto timing = slide ? timingOf(slide.get()) : nullptr;
    // Without a slide there is no timing either. The loop then runs over an empty list, and the
    // result is the one for nothing chosen.
    for (const int id : timing ? animations::selected() : std::vector<int>()) {
        const KEzuEffect *effect = timing->find(id);
        const QPainterPath path = effect && effect->hasOwnPath() ? effect->path() : QPainterPath();
        // An id whose effect is gone, or which has no path of its own, comes here as an empty path
        // with 0 elements. A lone starting point has 1. Neither is a way that could be turned
        // round or opened.
        if (path.elementCount() < 2)
            continue;
        chosen.ids.push_back(id);
        chosen.areClosed &= isClosedPath(path);
        // A straight line has just two elements, its start and its end, and closing it would only
        // lead back over itself. So it counts as neither closed nor open, though its id is in the
        // list.
        chosen.areOpen &= !isClosedPath(path) && path.elementCount() > 2;
    }
    // With no path found the flags still have their initial true, which would enable opening and
    // closing for nothing.
    chosen.areClosed &= !chosen.ids.empty();
    chosen.areOpen &= !chosen.ids.empty();
    return chosen;
}

// Given to every handler below except ExitEditPointsCommand, which changes no effect.
constexpr uint32_t ToChangePaths = NeedsChange | NeedsPage;

/// Opens, closes or turns round.
class KEzuPathCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // Both lists are taken before the change. ids has only effects with a path, while chosen
        // is the whole selection and is put back afterwards, so that effects without a path stay
        // selected too.
        const std::vector<int> ids = chosenPaths().ids, chosen = animations::selected();
        const HRESULT hr = animations::change([&](KEzuOperation &timing) {
            for (const int id : ids) {
                TurnedPath path = timing.find(id)->turnedPath();
                // This is the static function below, which works on the copy. The effect has the
                // new way only after setTurnedPath().
                change(&path, call.id);
                timing.find(id)->setTurnedPath(path);
            }
            // With no path there is nothing to undo, and false takes the step back.
            return !ids.empty();
        });
        if (SUCCEEDED(hr))
            animations::choose(chosen);
        KEzuDocService &marks = KEzuDocService::get();
        marks.editPoints(marks.edited, marks.editedOn); // its points have other numbers now
        // Only turning round is played. The pointer is set by the window and may still be null.
        if (SUCCEEDED(hr) && call.id == CmdReverseMotionPathDirection && animations::playSelected)
            animations::playSelected();
        return hr;
    }
    // Opening and closing are told apart by call.id, and anything else is turning round, for which
    // one path is enough. For a mix of open and closed paths, or a plain line, the item for
    // closing stays visible but disabled and the one for opening is hidden.
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const PathsChosen chosen = chosenPaths();
        const bool canDo = call.id == CmdOpenMotionPath ? chosen.areClosed : call.id == CmdCloseMotionPath ? chosen.areOpen : !chosen.ids.empty();
        item.setEnabled(canDo);
        // One of the two stands in menus.
        item.setVisible(call.id == CmdCloseMotionPath ? !chosen.areClosed : call.id != CmdOpenMotionPath || canDo);
    }

    // Changes way and point types together: each type belongs to a point by its place in the list,
    // so a change to one without the other would give points the wrong types. The form is tested
    // again here for each path, and one that is already open or closed as wanted stays as it is.
    static void change(TurnedPath *path, ULONG id)
    {
        const bool isClosed = isClosedPath(path->way);
        if (id == CmdOpenMotionPath && isClosed) {
            constexpr double Gap = 90;
            // The way is in parts of the slide, so the gap has to be divided by the slide's size,
            // separately for each direction. On a slide 9000 wide, 90 becomes 0.01.
            const QSizeF size = slideSize(selection::presentation());
            const int begin = KEzuDocService::get().chosenPoint();
            path->way = openedPath(path->way, { Gap / size.width(), Gap / size.height() }, begin);
            // The list of a closed path ends with the type of its first point once more. Opening
            // at begin turns the list round to start there, drops the old repetition and repeats
            // the new first type: A B C A with begin 1 gives B C, then A B, so B C A B. The length
            // stays the same.
            path->pointTypes = path->pointTypes.mid(begin, path->pointTypes.size() - 1 - begin) + path->pointTypes.left(begin + 1);
        } else if (id == CmdCloseMotionPath && !isClosed) {
            path->way = closedPath(path->way);
            // The first point is also the last one now, so its type is needed again at the end: A
            // B C becomes A B C A. Opening relies on this repetition.
            path->pointTypes += path->pointTypes.left(1);
        } else if (id == CmdReverseMotionPathDirection) {
            path->way = path->way.toReversed();
            std::reverse(path->pointTypes.begin(), path->pointTypes.end());
        }
    }
};

// Switches the editing of points on and off. It is on while KEzuDocService has an edited path, and
// the command keeps no state of its own, so ExitEditPointsCommand can end the same editing.
class KEzuPathEditPointCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        KEzuDocService &marks = KEzuDocService::get();
        const std::vector<int> paths = chosenPaths().ids;
        // A second call ends the editing, whatever is selected by then. 0 stands for no path.
        if (marks.edited || paths.empty()) {
            marks.editPoints(0);
            return S_OK;
        }
        animations::chooseAlone({ paths.front() }); // keys are for the path, not for its shape
        marks.editPoints(paths.front(), animations::slide().get());
        return S_OK;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const bool isOn = KEzuDocService::get().edited;
        // While it is on, it must stay enabled even if the selection no longer has exactly one
        // path, or it couldn't be switched off here.
        item.setEnabled(isOn || chosenPaths().ids.size() == 1);
        item.setChecked(isOn);
    }
};

// Only ends the editing of points, where the command above also begins it. It is enabled just
// while a path is edited.
class ExitEditPointsCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        KEzuDocService::get().editPoints(0);
        return S_OK;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(KEzuDocService::get().edited); }
};

// One class for four commands on points and segments. Each object below carries its own
// KEzuDocService::PointCommand and hands it on, and the service decides whether it can be done,
// does it and knows the value to show.
class PointCommand final : public CommandHandler {
public:
    PointCommand(const NamedCommands &commands, KEzuDocService::PointCommand command)
        : CommandHandler(commands, ToChangePaths)
        , m_command(command)
    {
    }

private:
    HRESULT run(const CommandCall &) override
    {
        KEzuDocService::get().run(m_command);
        return S_OK;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setEnabled(KEzuDocService::get().can(m_command));
        item.setValue(KEzuDocService::get().valueOf(m_command));
    }

    const KEzuDocService::PointCommand m_command;
};

// The value of this command is a place in kTypes, in both directions: run() turns the place into a
// type, and tell() looks up the place of the current type.
class PointTypeCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // A call without a value gives -1 and is refused like any place outside the list.
        const int index = call.number(StateValue, -1);
        if (index < 0 || index >= int(std::size(kTypes)))
            return E_INVALIDARG;
        KEzuDocService::get().run(KEzuDocService::PointType, kTypes[index]);
        return S_OK;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        // When the service gives a value that isn't in the list, the search ends at the end of the
        // list. The command is then disabled and shows no value.
        const auto *type = std::find(std::begin(kTypes), std::end(kTypes), KEzuDocService::get().valueOf(KEzuDocService::PointType));
        item.setEnabled(type != std::end(kTypes));
        item.setValue(type == std::end(kTypes) ? NoValue : int(type - kTypes));
    }

    // The order is part of the command's meaning, as callers send the place: 0 is Auto, 1 Smooth,
    // 2 Straight, 3 Corner. Moving an entry changes what they get.
    static constexpr int kTypes[] = { KEzuObjectEditPoint::Auto, KEzuObjectEditPoint::Smooth, KEzuObjectEditPoint::Straight, KEzuObjectEditPoint::Corner };
};

/// Draws the way for new effects, or for those that are chosen.
class KEzuPathCreationCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    // The numbers of these are used as places in firstTools in run(), so both must keep the same
    // order.
    enum MotionPathCreationMode { Add, Change, Replace };
    // Goes by ranges of ids: within each group, those from line to scribble must follow each other
    // without foreign ids between. What is in neither range adds.
    static MotionPathCreationMode useOf(ULONG id)
    {
        const bool replaces = id == CmdConvertObjectToPathByRebuild || (id >= CmdDrawCustomLineByRebuild && id <= CmdDrawCustomScribbleByRebuild);
        const bool changes = id == CmdConvertObjectToPathByModify || (id >= CmdDrawCustomLineByModify && id <= CmdDrawCustomScribbleByModify);
        return replaces ? Replace : changes ? Change : Add;
    }
    HRESULT run(const CommandCall &call) override
    {
        static constexpr ULONG firstTools[] = { CmdDrawCustomLine, CmdDrawCustomLineByModify, CmdDrawCustomLineByRebuild };
        const MotionPathCreationMode use = useOf(call.id);
        const bool isOutline = call.id == CmdConvertObjectToPath || call.id == CmdConvertObjectToPathByModify || call.id == CmdConvertObjectToPathByRebuild;
        // Without selected shapes addDrawnPath() later finds the effects chosen alone, and changes
        // them instead of adding new ones.
        if (use == Change)
            animations::chooseAlone(animations::selected());
        // The distance from the first id of the group is the distance from CreateLineTool: an id
        // two after CmdDrawCustomLineByModify gives CreateLineTool + 2. The tools must therefore
        // have the order of the ids. An outline has no such distance and names its tool directly.
        animations::drawPath(isOutline ? int(PathDrawing::CreateFromShapeTool) : PathDrawing::CreateLineTool + int(call.id - firstTools[use]),
            use == Replace ? animations::Others::Go : animations::Others::Stay);
        return S_OK;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const bool changes = useOf(call.id) == Change;
        // Changing needs effects. The other two need shapes that can get one, or effects that are
        // chosen alone, which then take the new way.
        item.setEnabled(changes ? !animations::selected().empty() : !animations::targets().shapes.empty() || animations::areChosenAlone());
    }
};

/// Seen in the active window.
QRectF placeOfTarget(ISlideBase *slide, const KEzuEffect &effect)
{
    // An empty rectangle stands for an effect whose shape isn't found, and the callers test for it
    // with isEmpty().
    AbstractShape *shape = shapeOf(slide, effect);
    return shape ? placeOf(effect, shape->getActiveShapeVisual()) : QRectF();
}

/// Beside each selected path stands a shape of its form then.
class IntoShapeCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        const auto slide = animations::slide();
        const std::vector<int> ids = chosenPaths().ids;
        if (!slide || ids.empty())
            return S_FALSE;
        // convert() collects the new shapes here, and they are selected only once the whole change
        // has succeeded.
        QList<AbstractShape *> shapes;
        const HRESULT hr = call.change(animationStep, [&] { return convert(slide.get(), ids, &shapes); });
        if (SUCCEEDED(hr))
            selectShapes(shapes, true);
        return hr;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(!chosenPaths().ids.empty()); }

    static HRESULT convert(ISlideBase *slide, const std::vector<int> &ids, QList<AbstractShape *> *shapes)
    {
        const auto timing = timingOf(slide);
        const QSizeF size = slideSize(selection::presentation());
        const std::unique_ptr<drawing::KDynamicShapeFactory> factory(slide->getShapeTree()->createDynamicShapeFactory());
        for (const int id : ids) {
            const KEzuEffect *effect = timing->find(id);
            const QRectF place = placeOfTarget(slide, *effect);
            // Without a place there is nothing to put the new shape beside. This path is left out
            // and the others still get theirs.
            if (place.isEmpty())
                continue;
            constexpr double Beside = 250;
            const QPointF origin = place.center() + QPointF(Beside, Beside);
            const bool isClosed = isClosedPath(effect->path());
            // The way is in parts of the slide, from the target. Each point is multiplied by the
            // slide's size and moved to the origin: with a target centred on 1000, 1000 the origin
            // is 1250, 1250, and on a slide 10000 wide the point 0.5, 0 comes to 6250, 1250.
            QPainterPath outline = QTransform(size.width(), 0, 0, size.height(), origin.x(), origin.y()).map(effect->path());
            if (isClosed)
                outline.closeSubpath();
            AbstractShape *shape = factory->createCustomGeometryShape(isClosed, true);
            drawing::ShapeVisual *visual = shape ? shape->getActiveShapeVisual() : nullptr;
            if (!visual)
                return E_FAIL;
            drawing::Geometry2D geometry(drawing::ShapeCustom);
            geometry.setPath(outline);
            shape->setGeometry2D(geometry);
            // The outline already has its final coordinates, so its own bounds are the anchor. Any
            // other rectangle would move or stretch the shape away from the drawn way.
            visual->setAnchorRect(outline.boundingRect());
            shapes->append(shape);
        }
        return S_OK;
    }
};

/// Pictures, charts and texts on their places, but not titles.
bool fillsBody(ISlideBase *slide, const KEzuEffect &effect)
{
    // What is no placeholder gives null here and so doesn't count.
    const VynIndividualShape *shape = asPlaceholder(shapeOf(slide, effect));
    return shape && !isTitleType(shape->placeholderType());
}

/// path: twips of the slide. From where the target lies, in parts of the slide; each of several goes it from its own place.
/// What is drawn out of the target begins right there, what is drawn into it ends there.
QPainterPath pathRelativeToShape(const QPainterPath &path, const QRectF &target, bool isAlone)
{
    const QSizeF size = slideSize(selection::presentation());
    // The path must have at least one element, as its first and last are read without a test.
    const QPointF first = path.elementAt(0), last = path.elementAt(path.elementCount() - 1);
    // The cases are tried in this order, so a way that begins and ends in the target starts right
    // there. One that touches it with neither end is measured from the centre and stays where it
    // was drawn: from 2000 with a centre at 1000, on a slide 10000 wide, it begins at 0.1.
    const QPointF origin = !isAlone || target.isEmpty() || target.contains(first) ? first : target.contains(last) ? last : target.center();
    // The reverse of the mapping in IntoShapeCommand::convert(): the origin is taken away first,
    // then the rest is divided by the slide's size.
    return QTransform(size.width(), 0, 0, size.height(), origin.x(), origin.y()).inverted().map(path);
}

// Gives the drawn way either to effects that are chosen alone or to new ones that apply() makes
// for the selected shapes. In both cases the effects are the selected ones afterwards, so the rest
// is the same for both.
void addDrawnPath(const QPainterPath &path, animations::Others others)
{
    const EffectCatalogueEntry *custom = findEffectCatalogueEntry(KEzuEffect::MotionPath, 0);
    // Has to be asked before apply(), which selects the new effects itself.
    const bool changes = animations::areChosenAlone();
    if (!changes && FAILED(animations::apply(custom, others)))
        return;
    // Only after apply(), as these are the new effects then.
    const std::vector<int> ids = animations::selected();
    animations::change([&](KEzuOperation &timing) {
        for (const int id : ids) {
            KEzuEffect *effect = timing.find(id);
            if (!effect)
                continue;
            if (changes)
                changePreset(&timing, id, *custom);
            // A single new effect on a body placeholder is treated like one of several: its way
            // begins at its own place, wherever it was drawn. Changed effects are each measured
            // from their own target, even when there are several.
            const bool isAlone = ids.size() == 1 && !fillsBody(timing.slide(), *effect);
            effect->setPath(pathRelativeToShape(path, placeOfTarget(timing.slide(), *effect), changes || isAlone));
        }
        return !ids.empty();
    });
    animations::choose(ids);
    KEzuDocService::get().repaint();
}

/// Whoever goes on to something else is done with drawing; curves and freeforms stay.
struct DrawingEnd final : CommandListener {
    void commandBegins(const CommandCall &) override
    {
        // drawPath() signs it on for each drawing, so it signs off with the first command that
        // follows.
        listenToCommands(this, false);
        PathDrawing &drawing = KEzuDocService::get().drawing;
        // The drawing may have been finished long before the next command comes, and then there is
        // nothing to end.
        if (drawing.isActive())
            drawing.onKey(KeyEscape);
        KEzuDocService::get().repaint();
    }
    void commandEnded(const CommandCall &, HRESULT) override { }
};

}

void animations::drawPath(int tool, Others others, const std::function<void()> &drawn)
{
    // Static, because it is still listening after this function has returned.
    static DrawingEnd end;
    listenToCommands(&end, true);
    KVApplication::getInstance()->getGlobalFilterMgr()->deActive(ShareDrawingTools); // it would have the mouse first
    // The function is called when the drawing is done, long after drawPath() has returned, so
    // others and drawn are captured as copies.
    KEzuDocService::get().draw(PathDrawing::Tool(tool), [others, drawn](const QPainterPath &path) {
        // One step to undo, though it takes two changes.
        selection::change(animationStep, [&] { return addDrawnPath(path, others), S_OK; });
        // The default is an empty function, and calling that would throw.
        if (drawn)
            drawn();
    });
}

// One object for three commands, which it tells apart by call.id alone.
static KEzuPathCommand form({ "ReverseMotionPathDirection", "OpenMotionPath", "CloseMotionPath" }, ToChangePaths);
static KEzuPathEditPointCommand points({ "EditMotionPathPoints" }, ToChangePaths);
static ExitEditPointsCommand exitPoints({ "ExitEditPoints" });
static IntoShapeCommand intoShape({ "ConvertPathToObject" }, ToChangePaths);
static PointCommand addPoint({ "AddMotionPathPoint" }, KEzuDocService::AddPoint);
static PointCommand deleteSegment({ "DeleteMotionPathSegment" }, KEzuDocService::RemoveSegment);
static PointCommand curve({ "MotionPathSegmentType" }, KEzuDocService::CurveSegment);
static PointCommand deletePoint({ "DeleteMotionPathPoint" }, KEzuDocService::RemovePoint);
static PointTypeCommand pointType({ "MotionPathPointType" }, ToChangePaths);
// All fifteen commands share this object, too. Mode and tool come from the id, so a further name
// needs an id that fits the ranges in useOf() and the order of the tools.
static KEzuPathCreationCommand drawPath({ "ConvertObjectToPath", "ConvertObjectToPathByModify", "ConvertObjectToPathByRebuild",
    "DrawCustomLine", "DrawCustomCurve", "DrawCustomFreeform", "DrawCustomScribble",
    "DrawCustomLineByModify", "DrawCustomCurveByModify", "DrawCustomFreeformByModify", "DrawCustomScribbleByModify",
    "DrawCustomLineByRebuild", "DrawCustomCurveByRebuild", "DrawCustomFreeformByRebuild", "DrawCustomScribbleByRebuild" }, ToChangePaths);
