// The ways of motion paths: drawing them, turning them round, opening, closing and editing them.
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/animation/model/effect_times.h"
#include "vyn/animation/model/motion_path.h"
#include "vyn/commands/animations/animations.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/interaction/animation/effect_marks.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_resize.h"

#include <algorithm>

using drawing::AbstractShape;

namespace {

/// Of the selected effects, or all paths of the selected shapes.
std::vector<int> selectedPaths(bool *areClosed = nullptr, bool *areOpen = nullptr)
{
    std::vector<int> found;
    const auto slide = animations::slide();
    if (!slide)
        return found;
    const auto timing = timingOf(slide.get());
    bool closed = true, open = true;
    for (const int id : animations::selected()) {
        const AnimationEffect *effect = timing->find(id);
        const QPainterPath path = effect ? effect->path() : QPainterPath();
        if (path.elementCount() < 2)
            continue;
        found.push_back(id);
        closed &= isClosedPath(path);
        open &= !isClosedPath(path) && path.elementCount() > 2;
    }
    if (areClosed)
        *areClosed = closed && !found.empty();
    if (areOpen)
        *areOpen = open && !found.empty();
    return found;
}

HRESULT changePaths(QPainterPath (*change)(const QPainterPath &))
{
    const std::vector<int> ids = selectedPaths(), chosen = animations::selected();
    const HRESULT hr = animations::change([&](SlideTiming &timing) {
        for (const int id : ids)
            timing.find(id)->setPath(change(timing.find(id)->path()));
        return !ids.empty();
    });
    if (SUCCEEDED(hr))
        animations::choose(chosen);
    EffectMarks::get().repaint();
    return hr;
}

class KEzuPathCommand final : public KCommandPresentation {
public:
    explicit KEzuPathCommand(CommandId id)
        : m_id(id)
    {
    }
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        return changePaths(m_id == CmdOpenMotionPath ? openedPath : m_id == CmdCloseMotionPath ? closedPath : [](const QPainterPath &path) { return path.toReversed(); });
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        bool closed = false, open = false;
        const bool any = animations::canChange() && !selectedPaths(&closed, &open).empty();
        item->setEnabled(any && (m_id == CmdReverseMotionPathDirection || (m_id == CmdOpenMotionPath ? closed : open)));
        return S_OK;
    }

private:
    const CommandId m_id;
};

class KEzuPathEditPointCommand final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        EffectMarks &marks = EffectMarks::get();
        const std::vector<int> paths = selectedPaths();
        marks.editPoints(marks.edited || paths.empty() ? 0 : paths.front());
        return S_OK;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        const bool isOn = EffectMarks::get().edited;
        item->setEnabled(animations::canChange() && (isOn || selectedPaths().size() == 1));
        item->setChecked(isOn);
        return S_OK;
    }
};

class PointCommand final : public KCommandPresentation {
public:
    explicit PointCommand(EffectMarks::PointCommand command)
        : m_command(command)
    {
    }
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        EffectMarks::get().run(m_command);
        return S_OK;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        item->setEnabled(EffectMarks::get().can(m_command));
        item->setChecked(EffectMarks::get().isOn(m_command));
        return S_OK;
    }

private:
    const EffectMarks::PointCommand m_command;
};

class KEzuPathCreationCommand final : public KCommandPresentation {
public:
    explicit KEzuPathCreationCommand(animations::Others others)
        : m_others(others)
    {
    }
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        const ULONG first = id >= CmdDrawCustomLineByRebuild ? CmdDrawCustomLineByRebuild : id >= CmdDrawCustomLineByModify ? CmdDrawCustomLineByModify : CmdDrawCustomLine;
        const bool isOutline = id == CmdConvertObjectToPath || id == CmdConvertObjectToPathByModify || id == CmdConvertObjectToPathByRebuild;
        animations::drawPath(isOutline ? int(PathDrawing::Outline) : PathDrawing::Line + int(id - first), m_others);
        return S_OK;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        item->setEnabled(animations::canChange() && (!animations::targets().shapes.empty() || animations::areChosenAlone()));
        return S_OK;
    }

private:
    const animations::Others m_others;
};

/// Beside each selected path stands a shape of its form then.
class IntoShapeCommand final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        const auto slide = animations::slide();
        const std::vector<int> ids = selectedPaths();
        if (!slide || ids.empty())
            return S_FALSE;
        static const NamedText name { "vyn_ezubean", "Custom Animation", "EZU_CMD_CUSTOMANIMATION" };
        KTransToolGuard step(selection::transactionTool(), name);
        const auto timing = timingOf(slide.get());
        const QSizeF size = slideSize(selection::presentation());
        const std::unique_ptr<drawing::KDynamicShapeFactory> factory(slide->getShapeTree()->createDynamicShapeFactory());
        for (const int id : ids) {
            const AnimationEffect *effect = timing->find(id);
            AbstractShape *mover = shapeOf(slide.get(), *effect);
            const drawing::ShapeVisual *place = mover ? mover->getActiveShapeVisual() : nullptr;
            if (!place)
                continue;
            constexpr double Beside = 250;
            const QPointF origin = place->getAnchorRect().center() + QPointF(Beside, Beside);
            const bool isClosed = isClosedPath(effect->path());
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
            visual->setAnchorRect(outline.boundingRect());
        }
        step.done = 1;
        return S_OK;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        item->setEnabled(animations::canChange() && !selectedPaths().empty());
        return S_OK;
    }
};

/// path: twips of the slide. From where the shape lies, in parts of the slide; each of several goes it from its own place.
QPainterPath relativePath(const QPainterPath &path, AbstractShape *shape, bool isAlone)
{
    const QSizeF size = slideSize(selection::presentation());
    const drawing::ShapeVisual *visual = isAlone && shape ? shape->getActiveShapeVisual() : nullptr;
    const QPointF origin = visual ? visual->getAnchorRect().center() : QPointF(path.elementAt(0));
    return QTransform(size.width(), 0, 0, size.height(), origin.x(), origin.y()).inverted().map(path);
}

void addDrawnPath(const QPainterPath &path, animations::Others others)
{
    const AnimationPreset *custom = findPreset(AnimationEffect::MotionPath, 0);
    const bool changes = animations::areChosenAlone();
    if (!changes && FAILED(animations::apply(custom, others)))
        return;
    const std::vector<int> ids = animations::selected();
    animations::change([&](SlideTiming &timing) {
        for (const int id : ids) {
            AnimationEffect *effect = timing.find(id);
            if (!effect)
                continue;
            if (changes)
                changePreset(effect, *custom);
            effect->setPath(relativePath(path, shapeOf(animations::slide().get(), *effect), ids.size() == 1));
        }
        return !ids.empty();
    });
    animations::choose(ids);
    EffectMarks::get().repaint();
}

}

void animations::drawPath(int tool, Others others, const std::function<void()> &drawn)
{
    EffectMarks::get().draw(PathDrawing::Tool(tool), [others, drawn](const QPainterPath &path) {
        {
            // One step to undo, though it takes two changes.
            static const NamedText name { "vyn_ezubean", "Custom Animation", "EZU_CMD_CUSTOMANIMATION" };
            KTransToolGuard step(selection::transactionTool(), name);
            addDrawnPath(path, others);
            step.done = 1;
        }
        if (drawn)
            drawn();
    });
}

CommandRows motionPathCommands()
{
    static KEzuPathCommand open(CmdOpenMotionPath), close(CmdCloseMotionPath), reverse(CmdReverseMotionPathDirection);
    static KEzuPathEditPointCommand points;
    static IntoShapeCommand intoShape;
    static PointCommand addPoint(EffectMarks::AddPoint), deleteSegment(EffectMarks::RemoveSegment), curve(EffectMarks::CurveSegment),
        deletePoint(EffectMarks::RemovePoint), smooth(EffectMarks::SmoothPoint);
    static KEzuPathCreationCommand add(animations::Others::Stay), replace(animations::Others::Go);
    CommandRows rows;
    const std::pair<ULONG, ICommandHandle *> commands[] = { { CmdEditMotionPathPoints, &points }, { CmdOpenMotionPath, &open }, { CmdCloseMotionPath, &close }, { CmdReverseMotionPathDirection, &reverse },
        { CmdAddMotionPathPoint, &addPoint }, { CmdDeleteMotionPathSegment, &deleteSegment }, { CmdMotionPathSegmentType, &curve }, { CmdDeleteMotionPathPoint, &deletePoint }, { CmdMotionPathPointType, &smooth }, { CmdConvertPathToObject, &intoShape }, { CmdConvertObjectToPath, &add }, { CmdConvertObjectToPathByModify, &add }, { CmdConvertObjectToPathByRebuild, &replace } };
    for (const auto &command : commands)
        rows.push_back({ CommandRow::Document, command.first, { StateEnabled, StateChecked }, command.second });
    for (int tool = 0; tool < PathDrawing::Scribble; ++tool) {
        rows.push_back({ CommandRow::Document, CmdDrawCustomLine + ULONG(tool), { StateEnabled }, &add });
        rows.push_back({ CommandRow::Document, CmdDrawCustomLineByModify + ULONG(tool), { StateEnabled }, &add });
        rows.push_back({ CommandRow::Document, CmdDrawCustomLineByRebuild + ULONG(tool), { StateEnabled }, &replace });
    }
    return rows;
}
