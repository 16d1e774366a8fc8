/*
 * Checks the table of timing node properties and how timing follows changes to the slide. The
 * first test works on bare markup elements, with no document behind them. The others store effects
 * through KEzuOperation within undo steps, then read them back through nodes of the timing root or
 * through a fresh operation. What they look for is that an edit by one way shows up in the other,
 * also after a removal, an undo or a new slide size.
 */
#include "vyn/model/animation/timing_root.h"

#include "core/base/units.h"
#include "core/store/trans_guard.h"
#include "vyn/animation/model/node_properties.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/automation/shapes/related_objects.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/slide_sizes.h"

using zbase::tv_stdptr;

TEST(NodeProperties, eachIsReadAsItWasWritten)
{
    // Builds a small node of the kind the property belongs to. The pair test is a range over ids,
    // so it depends on the order from propAnimByX to propAnimToY in the enum.
    const auto nodeFor = [](const NodeProperty &property) {
        const QByteArray place(property.place);
        const bool isOfMedium = place.startsWith("p:cMediaNode") || property.id == propAnimHideWhenStopped;
        const bool isFilter = property.id == propAnimFilterEffectType || property.id == propAnimFilterEffectSubType;
        const bool isPair = property.id >= propAnimByX && property.id <= propAnimToY;
        MarkupElement node { isOfMedium ? "p:video" : isFilter ? "p:animEffect" : isPair ? "p:animScale" : "p:anim" };
        node.add({ isOfMedium ? "p:cMediaNode" : "p:cBhvr" }).add({ "p:cTn" });
        // Type and subtype share this one attribute, the type before the brackets and the subtype
        // within them.
        node.set("filter", isFilter ? "blinds(horizontal)" : nullptr);
        return node;
    };
    // What a node is, and what it moves, is told by the node itself.
    const std::set<int> fixed { propAnimNodeType, propAnimPresetID, propAnimTextStart, propAnimTextEnd, propAnimTargetElement, propConditionShape };
    for (const NodeProperty &property : nodeProperties()) {
        SCOPED_TRACE(std::string(property.name) + ' ' + std::to_string(property.id));
        MarkupElement node = nodeFor(property);
        // propAnimTo and propPointValue are written as text whatever form the table gives them.
        const bool isText = property.form == NodeProperty::Text || property.id == propAnimTo || property.id == propPointValue;
        const QVariant value = isText ? QVariant(QStringLiteral("0.5")) : property.id == propAnimAutoReserve ? QVariant(1000)
            : property.id == propAnimFilterEffectSubType                                                   ? QVariant(6)
                                                                                                           : QVariant(1);
        // Writing these is refused, so there is no value to compare.
        if (fixed.count(property.id)) {
            EXPECT_EQ(E_INVALIDARG, setNodeProperty(&node, property.id, value));
            continue;
        }
        EXPECT_EQ(S_OK, setNodeProperty(&node, property.id, value));
        const QVariant read = nodeProperty(node, property.id);
        // A missing value passes for the repeat count alone, where it counts as 1.
        EXPECT_EQ(value, property.id == propAnimRepeateCount && !read.isValid() ? QVariant(1) : read); // once needs no word
        // 99 is none of the words and has to be refused. For the other forms both sides are S_OK
        // and nothing is written.
        EXPECT_EQ(property.form == NodeProperty::Word ? E_INVALIDARG : S_OK, property.form == NodeProperty::Word ? setNodeProperty(&node, property.id, 99) : S_OK);
    }
}

// The nodes are fetched once and held through later edits, so they must look up the slide's
// present state and not keep a copy.
TEST_F(ShapesTest, nodesOfTheTimeLineFollowTheSlide)
{
    box();
    drawing::AbstractShape *shape = slide()->getShapeTree()->childAt(slide()->getShapeTree()->childCount() - 1);
    int id = 0;
    // One undo step for each change; done is set only after the change has run.
    const auto step = [&](auto &&change) {
        KTransToolGuard guard(&presentation->undo(), u"step");
        change();
        guard.done = 1;
    };
    step([&] {
        KEzuOperation timing(slide());
        id = addPreset(&timing, shape, *findEffectCatalogueEntry(KEzuEffect::Entrance, 2)).front();
        timing.store();
    });
    tv_stdptr<ITimingRoot> root;
    tv_stdptr<IKTimeNode> line, main, effect, behaviour, point;
    ASSERT_EQ(S_OK, slide()->getTimingRoot(root.put()));
    ASSERT_EQ(S_OK, root->GetTimeLine(line.put()));
    ASSERT_EQ(S_OK, line->GetChild(main.put(), 0));
    ASSERT_EQ(S_OK, main->GetChild(effect.put(), 0));
    ASSERT_EQ(S_OK, effect->GetChild(behaviour.put(), 1));
    // Here the index counts the points of the behaviour instead of its child nodes, so 1 is the
    // second point.
    ASSERT_EQ(S_OK, behaviour->GetChild(point.put(), 1, propAnimPoints));
    const auto value = [](const tv_stdptr<IKTimeNode> &node, int property) {
        QVariant found;
        EXPECT_GE(node->GetProperty(property, &found), 0);
        return found;
    };
    EXPECT_EQ(value(main, propAnimNodeType), NodeMainSequence);
    EXPECT_EQ(value(effect, propAnimPresetID), 2);
    EXPECT_EQ(value(behaviour, propAnimAttributeName), 1);
    EXPECT_EQ(value(behaviour, propAnimTargetElement), int(shape->id()));
    EXPECT_EQ(value(point, propPointTime), 1000);
    // Two change different things: both stay.
    step([&] {
        // This goes through an operation, the next two edits through nodes fetched before it. If a
        // node wrote back the state it was fetched from, the delay of 700 would be lost.
        KEzuOperation timing(slide());
        timing.find(id)->setDelay(700);
        timing.store();
    });
    // Nodes count in thousandths: 250 here is the acceleration of 0.25 read below.
    step([&] { EXPECT_EQ(S_OK, effect->SetProperty(propAnimAccelerate, 250)); });
    step([&] { EXPECT_EQ(S_OK, behaviour->SetProperty(propAnimAdditive, 1)); });
    const auto timing = timingOf(slide());
    EXPECT_EQ(timing->find(id)->delay(), 700);
    EXPECT_EQ(timing->find(id)->acceleration(), 0.25);
    EXPECT_TRUE(timing->find(id)->behaviours()[1].child("p:cBhvr")->is("additive", "sum"));
    step([&] {
        KEzuOperation gone(slide());
        gone.remove(id);
        gone.store();
    });
    QVariant nothing;
    // A node whose effect is gone can still be called, but fails both to read and to write.
    EXPECT_EQ(E_FAIL, effect->GetProperty(propAnimFill, &nothing));
    EXPECT_EQ(E_FAIL, behaviour->SetProperty(propAnimFill, 1));
    // Takes back the removal, the last step, and the node held since the start finds its effect
    // again.
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(value(effect, propAnimAccelerate), 250);
}

// The path is kept in fractions of the page while the shape has a size of its own, so a resize
// must convert the path for the shape to travel equally far in its own terms.
TEST_F(ShapesTest, waysChangeAsTheirShapesDoWhenSlidesTakeAnotherSize)
{
    IPresentation *document = presentation->coreDocument();
    const auto resize = [&](SlideSizeKind kind) {
        KTransToolGuard guard(&presentation->undo(), u"step");
        resizeSlides(document, sizeOfKind(kind), ScaleSlideMode::EnsureFit);
        guard.done = 1;
    };
    resize(TallWidescreen);
    drawing::AbstractShape *shape = getCoreShapeOfApiShape(box().get());
    int id = 0;
    {
        KTransToolGuard guard(&presentation->undo(), u"step");
        KEzuOperation timing(slide());
        id = addPreset(&timing, shape, *findEffectCatalogueEntry(KEzuEffect::MotionPath, 0)).front();
        QPainterPath way;
        // The path starts at 0,0 and ends a fifth of the page's width to the right and a tenth of
        // its height down.
        way.lineTo(0.2, 0.1);
        timing.find(id)->setTurnedPath(TurnedPath::of(way));
        timing.store();
        guard.done = 1;
    }
    // In widths of the shape.
    const auto goal = [&] {
        const QPointF end = KEzuOperation(slide()).find(id)->turnedPath().way.currentPosition();
        const QSizeF page = slideSize(document);
        // Both coordinates are divided by the shape's width, so a path stretched in one direction
        // only would be noticed.
        return QPointF(end.x() * page.width(), end.y() * page.height()) * EmuPerTwip / shape->extents().width();
    };
    const QPointF before = goal();
    // The last size is the one the test began with, which closes the round trip.
    for (const SlideSizeKind kind : { Widescreen, OnScreenSize, TallWidescreen }) {
        resize(kind);
        EXPECT_NEAR(before.x(), goal().x(), 0.001) << kind;
        EXPECT_NEAR(before.y(), goal().y(), 0.001) << kind;
    }
}
