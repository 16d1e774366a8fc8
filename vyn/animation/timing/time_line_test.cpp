/*
 * Checks how a slide's timing markup turns into the look of its objects at a given moment. Most
 * tests assemble a small piece of timing XML from string helpers, store it as a raw part of the
 * slide's record and let a SlideTimeLine read it; a few insert preset effects into a KEzuOperation
 * and build the time line from that. The tests then name the steps played so far, with the
 * milliseconds since they began, and compare position, turn, size, opacity, colour or visibility
 * with numbers worked out by hand. Times and indexes only make sense together with the markup
 * helpers, since these fix the delay and the order of the steps.
 */
#include "vyn/animation/timing/time_line.h"

#include "core/maths/math_editor.h"
#include "core/store/atom.h"
#include "core/store/trans_guard.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace {

/// A click that does that to shape 7.
QByteArray click(const QByteArray &behaviours, const char *condition = "<p:cond delay=\"indefinite\"/>")
{
    // Three nested groups: the outer one waits for the condition, the middle one adds nothing, and
    // the inner one starts 100 ms later. That is why expected times in the tests that use this
    // have 100 in them: an effect of 1000 ms is halfway at 600 and over at 1100. A caller may pass
    // several effects in one string, and they then run side by side in a single step.
    return QByteArray("<p:par><p:cTn fill=\"hold\"><p:stCondLst>") + condition
        + "</p:stCondLst><p:childTnLst><p:par><p:cTn fill=\"hold\"><p:stCondLst><p:cond delay=\"0\"/></p:stCondLst><p:childTnLst>"
          "<p:par><p:cTn fill=\"hold\" nodeType=\"clickEffect\"><p:stCondLst><p:cond delay=\"100\"/></p:stCondLst><p:childTnLst>"
        + behaviours + "</p:childTnLst></p:cTn></p:par></p:childTnLst></p:cTn></p:par></p:childTnLst></p:cTn></p:par>";
}

// The time text goes straight into the tag, so it can carry any number of attributes. Without an
// attribute the whole name list is left out, while an empty string still writes a list with an
// empty name in it.
QByteArray common(const char *time, const char *attribute = nullptr, const char *target = "<p:spTgt spid=\"7\"/>")
{
    // The first operand has to be a QByteArray: two plain literals or char pointers can't be
    // added, and the later pieces join on to it from left to right.
    return QByteArray("<p:cBhvr><p:cTn ") + time + "/><p:tgtEl>" + target + "</p:tgtEl>"
        + (attribute ? QByteArray("<p:attrNameLst><p:attrName>") + attribute + "</p:attrName></p:attrNameLst>" : QByteArray())
        + "</p:cBhvr>";
}

// With "hidden" the same markup makes the target leave. The change lasts only 1 ms, so it's the
// hold that keeps the new state afterwards.
QByteArray appears(const char *value = "visible", const char *target = "<p:spTgt spid=\"7\"/>")
{
    return "<p:set>" + common("dur=\"1\" fill=\"hold\"", "style.visibility", target) + "<p:to><p:strVal val=\"" + value
        + "\"/></p:to></p:set>";
}

// Gives a test a presentation with its first slide, and the two shortcuts that most tests use:
// read() turns markup into a time line, look() asks for one object's state in the very first step.
struct TimeLineTest : testing::Test {
    TimeLineTest()
        : presentation(program.addPresentation())
        , slide(presentation->coreDocument()->slides()->item(0))
    {
    }
    // The steps become sequence 0, the main one. What comes in as others is placed beside it, so
    // sequences there count from 1 in the order of the markup.
    SlideTimeLine read(const QByteArray &steps, const QByteArray &others = {})
    {
        zav::RawParts parts;
        // The p14 prefix must be declared as well, because the bookmark triggers in one of the
        // tests use it.
        parts.append({ QStringLiteral("timing"), QStringLiteral("timing"), {},
            zbase::byteSource("<p:timing xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\" xmlns:p14=\"http://schemas.microsoft.com/office/powerpoint/2010/main\"><p:tnLst><p:par>"
                              "<p:cTn dur=\"indefinite\" nodeType=\"tmRoot\"><p:childTnLst><p:seq><p:cTn nodeType=\"mainSeq\">"
                              "<p:childTnLst>"
                + steps + "</p:childTnLst></p:cTn></p:seq>" + others + "</p:childTnLst></p:cTn></p:par></p:tnLst></p:timing>") });
        // The time line is built from the slide, not from the markup, so the part has to be in the
        // record before the constructor runs.
        slide->getRecord()->setRawParts(parts);
        return SlideTimeLine(slide);
    }
    // Plays only step 0 of sequence 0 and gives all objects the same place, 0.4 wide and 0.2 high
    // with its middle at (0.4, 0.5) in parts of the slide. Expected shifts and sizes are measured
    // from there. The object must be below the number of objects, as the index isn't checked.
    static ObjectLook look(const SlideTimeLine &line, double time, int object = 0)
    {
        return line.looks({ { 0, 0, time } }, std::vector<QRectF>(line.objects().size(), QRectF(0.2, 0.4, 0.4, 0.2)))[size_t(object)];
    }

    // Has to stay ahead of the two pointers: members are initialised in the order of their
    // declaration, and both pointers are obtained through the program.
    TestProgram program;
    KVPresentation *presentation;
    ISlide *slide;
};

}

TEST_F(TimeLineTest, countsFormulas)
{
    // Positions mean the middle of the rectangle, so x is 0.2 + 0.4/2 = 0.4 and y is 0.5; $ is the
    // progress, here 0.5. Thus x-width+y*height gives 0.4 - 0.4 + 0.5*0.2 = 0.1, and cos(2*pi*0.5)
    // = -1 takes 0.1 off. A power binds tighter than the sign before it, hence -4. A division by
    // zero, an unclosed call, an empty text and leftovers after a complete number all give 0.
    const struct {
        const char *formula;
        double expected;
    } cases[] = { { "#ppt_x", 0.4 }, { "0-#ppt_w/2", -0.2 }, { "1+#ppt_h/2", 1.1 }, { "ppt_x+(cos(2*pi*$)*0.1)", 0.4 - 0.1 },
        { "-2^2", -4 }, { "2*(3+4)*max(1,2)", 28 }, { "1/0", 0 }, { "abs(-.5)", 0.5 }, { "x-width+y*height", 0.1 }, { "nonsense(", 0 }, { "", 0 }, { "1 2", 0 } };
    for (const auto &c : cases)
        EXPECT_NEAR(AnimationFormula(std::string_view(c.formula)).value({ QRectF(0.2, 0.4, 0.4, 0.2), 0.5 }), c.expected, 1e-9) << c.formula;
    // Bad input neither crashes nor takes long.
    AnimationFormula(std::string_view(std::string(100000, '(')));
    // Signs can pile up just like brackets, so both kinds of nesting are tried. The temporary
    // string lives until the end of the statement, as long as the formula that looks at it.
    AnimationFormula(std::string_view(std::string(100000, '-')));
}

TEST_F(TimeLineTest, otherProgramsMoveShapesInTheirOwnWords)
{
    constexpr double Delay = 100; // of each click here
    // The property grows from the given value to 1 within a second. The formula sits on the first
    // key only, yet it has to govern the whole stretch up to the second.
    const auto grows = [](const char *property, const char *value, const char *formula) {
        return QByteArray("<p:anim>") + common("dur=\"1000\" fill=\"hold\"", property) + "<p:tavLst><p:tav tm=\"0\" fmla=\"" + formula
            + "\"><p:val><p:strVal val=\"" + value + "\"/></p:val></p:tav><p:tav tm=\"100000\"><p:val><p:strVal val=\"1\"/></p:val></p:tav></p:tavLst></p:anim>";
    };
    // With a formula the result is width*$, so 0.4*0.5 = 0.2 is half the shape's own 0.4. With an
    // empty formula the key values count: halfway between 0.4 and 1 lies 0.7, which is 1.75 times
    // 0.4, and the end is 1/0.4 = 2.5. Where the formula or the value can't be understood, the
    // size stays as it is.
    const struct {
        const char *name;
        QByteArray effect;
        double middle, end; ///< of the shape's own width
    } cases[] = { { "plain names", grows("ppt_w", "0", "width*$"), 0.5, 1 }, { "another property", grows("width", "0", "width*$"), 0.5, 1 },
        { "an empty formula", grows("ppt_w", "#ppt_w", ""), 1.75, 2.5 }, { "nothing that we know", grows("ppt_w", "0", "wobble($)"), 1, 1 },
        { "no number", grows("ppt_w", "wide", ""), 1, 1 } };
    for (const auto &c : cases) {
        const SlideTimeLine line = read(click(appears() + c.effect));
        EXPECT_NEAR(c.middle, look(line, Delay + 500).scaleX, 1e-6) << c.name;
        EXPECT_NEAR(c.end, look(line, Delay + 1000).scaleX, 1e-6) << c.name;
        // The shape appears in the same click, so this also shows that an effect which can't be
        // read doesn't take its neighbours with it.
        EXPECT_TRUE(look(line, Delay + 1000).isVisible) << c.name;
    }
    // Asks halfway through the second that the effect lasts, when a mask is certainly in use.
    const auto masked = [this](const char *filter) {
        return look(read(click(appears() + "<p:animEffect filter=\"" + filter + "\">" + common("dur=\"1000\"", "") + "</p:animEffect>")), Delay + 500).mask.effect;
    };
    EXPECT_EQ(masked("wheel(4)"), 3860);
    EXPECT_EQ(masked("wheel"), 3857) << "without a direction";
    // Motion counts 100000 as the whole slide, so 20000 is 0.2 of its width, and half the time
    // gives 0.1.
    const SlideTimeLine way = read(click("<p:animMotion>" + common("dur=\"1000\"", "ppt_x") + "<p:by x=\"20000\" y=\"0\"/></p:animMotion>"));
    EXPECT_NEAR(0.1, look(way, Delay + 500).shift.x(), 1e-6);
}

TEST_F(TimeLineTest, blinkingLampsTakeClicksWhileTheyAreDark)
{
    // The lamp is dark for the first half and lit for the second. After the delay, 300 ms means 20
    // percent of the way and 900 ms means 80 percent.
    const SlideTimeLine line = read(click("<p:anim calcmode=\"discrete\">" + common("dur=\"1000\" fill=\"hold\"", "style.visibility")
        + "<p:tavLst><p:tav tm=\"0\"><p:val><p:strVal val=\"hidden\"/></p:val></p:tav>"
          "<p:tav tm=\"50000\"><p:val><p:strVal val=\"visible\"/></p:val></p:tav></p:tavLst></p:anim>"));
    EXPECT_TRUE(!look(line, 300).isVisible && look(line, 300).isBlinking);
    EXPECT_TRUE(look(line, 900).isVisible);
    // Being hidden by a plain set is a different matter from the dark half of a blink: here the
    // object must not be reported as blinking.
    const SlideTimeLine gone = read(click(appears("hidden")));
    EXPECT_FALSE(look(gone, 9000).isVisible || look(gone, 9000).isBlinking) << "it has left the slide";
}

TEST_F(TimeLineTest, shapesFlyIn)
{
    // The start value puts the middle of the shape at 1 + 0.2/2 = 1.1, just below the slide, and
    // the end value is its own place at 0.5. The shift therefore runs from 0.6 through 0.3 at half
    // time to 0.
    const SlideTimeLine line = read(click(appears() + "<p:anim calcmode=\"lin\">" + common("dur=\"1000\" fill=\"hold\"", "ppt_y")
        + "<p:tavLst><p:tav tm=\"0\"><p:val><p:strVal val=\"1+#ppt_h/2\"/></p:val></p:tav>"
          "<p:tav tm=\"100000\"><p:val><p:strVal val=\"#ppt_y\"/></p:val></p:tav></p:tavLst></p:anim>"));
    ASSERT_EQ(line.stepCount(), 1);
    EXPECT_FALSE(line.beginsByItself());
    EXPECT_EQ(line.duration(0, 0), 1100);
    // With no step played, an object that is going to appear has to be hidden already, or it would
    // show before its entrance.
    EXPECT_FALSE(line.looks({}, { {} })[0].isVisible);
    EXPECT_FALSE(look(line, 50).isVisible) << "before its delay";
    EXPECT_NEAR(look(line, 100).shift.y(), 0.6, 1e-9);
    EXPECT_NEAR(look(line, 600).shift.y(), 0.3, 1e-9);
    EXPECT_NEAR(look(line, 99999).shift.y(), 0, 1e-9);
    EXPECT_TRUE(look(line, 99999).isVisible);
}

TEST_F(TimeLineTest, effectsRepeatTurnBackAndEnd)
{
    // In the markup 60000 is one degree and a repeat count of 1000 is one round. The turn takes
    // 1000 ms each way, twice, so it ends at 100 + 4000 = 4100. The fade has no hold, so the shape
    // is fully opaque again once its 400 ms are over. The second click scales for ever, which
    // makes its duration infinite.
    const SlideTimeLine line = read(click("<p:animRot by=\"21600000\">" + common("dur=\"1000\" repeatCount=\"2000\" autoRev=\"1\" fill=\"hold\"", "r")
            + "</p:animRot><p:animEffect transition=\"out\" filter=\"fade\">" + common("dur=\"400\"") + "</p:animEffect>")
        + click("<p:animScale>" + common("dur=\"1000\" repeatCount=\"indefinite\"") + "<p:by x=\"150000\" y=\"50000\"/></p:animScale>"));
    EXPECT_EQ(line.duration(0, 0), 4100);
    EXPECT_TRUE(std::isinf(line.duration(0, 1)));
    // At 1600 the turn is 1500 ms old, halfway back, so 180. At 2350 it's 2250 ms old, 250 into
    // the second round, so 90. At the end it holds 0, because the last round came back too.
    const struct {
        double time, rotation, opacity;
    } cases[] = { { 0, 0, 1 }, { 300, 72, 0.5 }, { 1100, 360, 1 }, { 1600, 180, 1 }, { 2350, 90, 1 }, { 99999, 0, 1 } };
    for (const auto &c : cases) {
        EXPECT_NEAR(look(line, c.time).rotation, c.rotation, 1e-6) << c.time;
        EXPECT_NEAR(look(line, c.time).opacity, c.opacity, 1e-6) << c.time;
    }
    // After 7500 ms the endless scaling is in the middle of its eighth round, so half of the
    // change applies: from 1 towards 1.5 gives 1.25, and towards 0.5 gives 0.75.
    const ObjectLook both = line.looks({ { 0, 0, 99999 }, { 0, 1, 100 + 7500 } }, { QRectF(0, 0, 1, 1) })[0];
    EXPECT_NEAR(both.scaleX, 1.25, 1e-6);
    EXPECT_NEAR(both.scaleY, 0.75, 1e-6);
}

TEST_F(TimeLineTest, theNextStepEndsWhatWaitsForIt)
{
    // The repeats are pasted in between quotes, so a value such as 1000" autoRev="1 closes the
    // attribute and adds another. The rounds belong to the group; the turn inside it always lasts
    // one second.
    const auto turns = [](const char *repeats, const QByteArray &end) {
        return QByteArray("<p:par><p:cTn nodeType=\"withEffect\" fill=\"hold\" repeatCount=\"") + repeats + "\">" + end
            + "<p:childTnLst><p:animRot by=\"21600000\">" + common("dur=\"1000\" fill=\"hold\"", "r") + "</p:animRot></p:childTnLst></p:cTn></p:par>";
    };
    const QByteArray next = "<p:endCondLst><p:cond evt=\"onNext\" delay=\"0\"><p:tgtEl><p:sldTgt/></p:tgtEl></p:cond></p:endCondLst>";
    // The next step begins while the first one still runs. An effect with an end is then taken
    // straight to it: four rounds end at 360 although 2250 ms of turning alone would give 90, and
    // one and a quarter rounds end at 90. An endless effect goes on turning unless its end
    // condition names the next step.
    const struct {
        const char *what;
        QByteArray effect;
        double rotation; ///< 2250 ms after it began
        bool isMoving;
    } cases[] = { { "once", turns("1000", ""), 360, false }, { "four times", turns("4000", ""), 360, false },
        { "there and back", turns("1000\" autoRev=\"1", ""), 0, false }, { "one and a quarter", turns("1250", ""), 90, false },
        { "there and back", turns("2000\" autoRev=\"1", ""), 0, false },
        { "for ever", turns("indefinite", ""), 90, true }, { "until the next click", turns("indefinite", next), 90, false } };
    for (const auto &c : cases) {
        const SlideTimeLine line = read(click(c.effect) + click(appears("visible", "<p:spTgt spid=\"8\"/>")));
        // The age at which the first step was followed by the second. With 350 the turn has had
        // 250 ms behind its delay, a quarter of a round, so it stops at 90. The endless case shows
        // 90 as well, after 2250 ms, and only isMoving() tells the two apart.
        const double followed = QByteArray(c.what) == "until the next click" ? 350 : 100;
        const std::vector<PlayedStep> played { { 0, 0, 2350, followed }, { 0, 1, 2350 - followed } };
        EXPECT_NEAR(line.looks(played, { {}, {} })[0].rotation, c.rotation, 1e-6) << c.what;
        EXPECT_EQ(line.isMoving(played), c.isMoving) << c.what;
        // The longest case with an end is over at 100 + 4000 = 4100 ms. At 5000 the endless ones
        // no longer count as busy either, although isMoving() may still be true for such an
        // effect.
        EXPECT_TRUE(line.isBusy({ { 0, 0, 500 } })) << c.what;
        EXPECT_FALSE(line.isBusy({ { 0, 0, 5000 } })) << c.what;
    }
}

TEST_F(TimeLineTest, objectsHideAfterTheirEffect)
{
    // The masterRel value says when the object is to go: with the next step, or in the same step
    // once the main effect is over.
    const QByteArray hides = "<p:set><p:cBhvr><p:cTn dur=\"1\" fill=\"hold\" afterEffect=\"1\" masterRel=\"%1\"/><p:tgtEl>"
                             "<p:spTgt spid=\"7\"/></p:tgtEl><p:attrNameLst><p:attrName>style.visibility</p:attrName></p:attrNameLst>"
                             "</p:cBhvr><p:to><p:strVal val=\"hidden\"/></p:to></p:set>";
    const auto lineWith = [&](const char *when) {
        const QByteArray fades = "<p:animEffect transition=\"in\" filter=\"fade\">" + common("dur=\"500\"") + "</p:animEffect>";
        // The effect closes the child list, adds its list of sub-effects and opens a child list
        // again, so that the closing tag which click() appends still has a partner. The template
        // is copied first because replace() changes the array it's called on. The second click
        // touches only shape 8, so whatever happens to shape 7 comes from the sub-effect.
        return read(click(appears() + fades + "</p:childTnLst><p:subTnLst>" + QByteArray(hides).replace("%1", when) + "</p:subTnLst><p:childTnLst>")
            + click(appears("visible", "<p:spTgt spid=\"8\"/>")));
    };
    const SlideTimeLine next = lineWith("nextClick"), same = lineWith("sameClick");
    EXPECT_TRUE(look(next, 9000).isVisible);
    // The second step is 0 ms old: its mere beginning is enough to hide the object.
    EXPECT_FALSE(next.looks({ { 0, 0, 9000 }, { 0, 1, 0 } }, { {}, {} })[0].isVisible);
    // The fade runs from 100 to 600 ms, so at 400 it's still under way and the object must not be
    // gone yet.
    EXPECT_TRUE(look(same, 400).isVisible);
    EXPECT_FALSE(look(same, 9000).isVisible);
}

TEST_F(TimeLineTest, paragraphsAndClicksOnShapes)
{
    const char *second = "<p:spTgt spid=\"7\"><p:txEl><p:pRg st=\"1\" end=\"1\"/></p:txEl></p:spTgt>";
    // Sequence 0 shows the second paragraph of shape 7, sequence 1 waits for a click on shape 9,
    // and sequence 2 waits for a bookmark in shape 7. The paragraph and the whole shape are
    // separate objects, in the order in which the markup names them.
    const SlideTimeLine line = read(click(appears("visible", second), "<p:cond delay=\"indefinite\"/><p:cond evt=\"onBegin\" delay=\"0\"/>"),
        "<p:seq><p:cTn nodeType=\"interactiveSeq\"><p:stCondLst><p:cond evt=\"onClick\" delay=\"0\"><p:tgtEl><p:spTgt spid=\"9\"/>"
        "</p:tgtEl></p:cond></p:stCondLst><p:childTnLst>"
            + click(appears("hidden")) + "</p:childTnLst></p:cTn></p:seq>"
        "<p:seq><p:cTn nodeType=\"interactiveSeq\"><p:stCondLst><p:cond evt=\"onMediaBookmark\" delay=\"0\"><p:tgtEl><p14:bmkTgt spid=\"7\" bmkName=\"Goal\"/>"
        "</p:tgtEl></p:cond></p:stCondLst><p:childTnLst>"
            + click(appears("hidden")) + "</p:childTnLst></p:cTn></p:seq>");
    EXPECT_EQ(line.sequenceOfBookmark(7, QStringLiteral("Goal")), 2);
    EXPECT_EQ(line.sequenceOfBookmark(7, QStringLiteral("Own goal")), -1);
    EXPECT_TRUE(line.beginsByItself());
    ASSERT_EQ(line.objects().size(), 2u);
    EXPECT_EQ(line.objects()[0].firstParagraph, 1);
    // The paragraph's first change makes it visible, so it starts hidden; the shape's first change
    // hides it, so it starts visible.
    EXPECT_TRUE(line.objects()[0].isHiddenAtFirst);
    EXPECT_FALSE(line.objects()[1].isHiddenAtFirst);
    EXPECT_EQ(line.sequenceOfShape(9), 1);
    // Shape 7 is animated and carries a bookmark, but no sequence waits for a click on it, and
    // unknown names and shapes give -1.
    EXPECT_EQ(line.sequenceOfShape(7), -1);
    EXPECT_FALSE(line.looks({ { 1, 0, 500 } }, { {}, {} })[1].isVisible);
}

TEST_F(TimeLineTest, firstStepsMayBeginByThemselves)
{
    // An indefinite delay alone waits for a click. Either a second condition tied to the beginning
    // or a plain delay of 0 lets the step start without one.
    const std::pair<const char *, bool> cases[] = { { "<p:cond delay=\"indefinite\"/>", false },
        { "<p:cond delay=\"indefinite\"/><p:cond evt=\"onBegin\" delay=\"0\"/>", true }, { "<p:cond delay=\"0\"/>", true } };
    for (const auto &[conditions, byItself] : cases)
        EXPECT_EQ(byItself, read(click(appears("visible"), conditions)).beginsByItself()) << conditions;
}

TEST_F(TimeLineTest, colorsChange)
{
    const SlideTimeLine line = read(click("<p:animClr clrSpc=\"rgb\">" + common("dur=\"1000\" fill=\"hold\"", "style.color")
        + "<p:to><a:srgbClr xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" val=\"FF8000\"/></p:to></p:animClr>"
          "<p:set>" + common("dur=\"1\" fill=\"hold\"", "fillcolor")
        + "<p:to><p:clrVal><a:srgbClr xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" val=\"00FF00\"/></p:clrVal></p:to></p:set>"));
    ASSERT_EQ(line.objects().size(), 1u);
    EXPECT_TRUE(line.objects()[0].isRecolored);
    // The target colour is complete from the start and only its strength grows, (600 - 100)/1000 =
    // 0.5 here; mixing it with the colour underneath isn't part of the look. The set has no way to
    // go and is at full strength at once.
    EXPECT_EQ(look(line, 600).text.color, QColor(255, 128, 0));
    EXPECT_NEAR(look(line, 600).text.strength, 0.5, 1e-9);
    EXPECT_EQ(look(line, 600).body.color, QColor(0, 255, 0));
    EXPECT_EQ(look(line, 600).body.strength, 1);
}

TEST_F(TimeLineTest, damagedMarkupDoesNoHarm)
{
    const QByteArray whole = click(appears() + "<p:animMotion path=\"M 0 0 C 0.1 0.2 0.3 0.4 0.5 0.5 L 1 1 Z\">" + common("dur=\"500\" accel=\"50000\" decel=\"50000\" repeatCount=\"3000\"")
        + "</p:animMotion><p:anim calcmode=\"lin\">" + common("dur=\"1000\" autoRev=\"1\"", "ppt_w")
        + "<p:tavLst><p:tav tm=\"50000\" fmla=\"#ppt_w*sin(2.5*pi*$)\"><p:val><p:fltVal val=\"1\"/></p:val></p:tav></p:tavLst></p:anim>");
    // The fixed seed makes the damage the same in each run, so a failure can be repeated from the
    // markup in its message.
    std::minstd_rand random(1);
    for (int i = 0; i < 1500; ++i) {
        QByteArray damaged = whole;
        // Three changes remove at most 3*39 bytes, far fewer than the markup has, so the remainder
        // below is never taken by zero. A removal that reaches past the end just stops there.
        for (int j = 0; j < 3; ++j) {
            const int at = int(random() % unsigned(damaged.size()));
            if (random() % 2)
                damaged[at] = "09-.\"<>/eZ"[random() % 10];
            else
                damaged.remove(at, int(random() % 40));
        }
        const SlideTimeLine line = read(damaged);
        // Damage may leave no step at all; then it's only the reading that is tested.
        for (int step = 0; step < line.stepCount(); ++step) {
            for (const double time : { 0.0, 333.0, 1e12 }) {
                // The places are empty rectangles on purpose: sizes relative to a width of 0 must
                // come out finite too, even at an enormous time.
                for (const ObjectLook &look : line.looks({ { 0, step, time } }, std::vector<QRectF>(line.objects().size())))
                    EXPECT_TRUE(std::isfinite(look.shift.x()) && std::isfinite(look.scaleX)) << damaged.constData();
            }
        }
    }
}

TEST_F(TimeLineTest, lettersHaveNoLetters)
{
    auto *shape = slide->getShapeTree()->createIndividualShape(drawing::ShapeRect);
    const QString text(400, 'x');
    shape->makeTextFrame()->ensureTextStream()->InsertText(0, 0, wstr(text), text.size(), nullptr, 0);
    QByteArray effect = "<p:set><p:cBhvr><p:cTn dur=\"1\" fill=\"hold\"/><p:tgtEl><p:spTgt spid=\"" + QByteArray::number(shape->id())
        + "\"/></p:tgtEl><p:attrNameLst><p:attrName>style.visibility</p:attrName></p:attrNameLst></p:cBhvr><p:to><p:strVal val=\"visible\"/></p:to></p:set>";
    // Six groups inside each other all ask for the text letter by letter. Splitting letters again
    // at each level would multiply 400 by itself six times; the letters have to be split just
    // once. The interval of 0 lets them all begin together.
    for (int depth = 0; depth < 6; ++depth)
        effect = "<p:par><p:cTn fill=\"hold\" presetClass=\"entr\" presetID=\"1\"><p:iterate type=\"lt\"><p:tmAbs val=\"0\"/></p:iterate><p:childTnLst>" + effect + "</p:childTnLst></p:cTn></p:par>";
    const SlideTimeLine line = read("<p:par><p:cTn fill=\"hold\"><p:childTnLst>" + effect + "</p:childTnLst></p:cTn></p:par>");
    // Guards the index 400 that the next line uses, the last of 400 letters behind the shape
    // itself.
    ASSERT_LT(400u, line.objects().size());
    EXPECT_TRUE(look(line, 100, 400).isVisible); // or never
}

TEST_F(TimeLineTest, lettersComeOneAfterTheOther)
{
    auto *shape = slide->getShapeTree()->createIndividualShape(drawing::ShapeRect);
    shape->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"ab cd\refg", 9, nullptr, 0);
    KEzuOperation timing(slide);
    KEzuEffect effect = buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Entrance, 10), { shape->id() });
    // The next letter starts after half of an effect's length. The effect lasts 500 ms, so letters
    // start 250 ms apart and the seventh ends at 6*250 + 500 = 2000.
    effect.setTextUnit(KEzuEffect::ByLetter, 0.5);
    const int id = timing.insert(effect).id();
    const SlideTimeLine letters(slide, timing);
    ASSERT_EQ(letters.objects().size(), 1u + 7u) << "blanks and ends of paragraphs don't count";
    EXPECT_EQ(letters.duration(0, 0), 500 + 6 * 250);
    // Starts are positions in the text, with blanks and paragraph ends counted: a, b, c, d and e
    // stand at 0, 1, 3, 4 and 6. Object 0 is the shape, so e is object 5.
    EXPECT_EQ(letters.objects()[5].start, 6);
    // Object 4 is d, the fourth letter, which begins at 750 ms. Object 2 is b, which began at 250
    // and has done 450 of its 500 ms by 700, hence 0.9.
    EXPECT_FALSE(look(letters, 700, 4).isVisible);
    EXPECT_NEAR(look(letters, 700, 2).opacity, 0.9, 1e-9);
    EXPECT_TRUE(look(letters, 99999, 7).isVisible);

    // A time line doesn't follow later changes to the effects here; a new one is built after each
    // change. Three words that wait a full length for one another take 3*500 ms, and backwards the
    // word efg has the first 500 to itself.
    timing.find(id)->setTextUnit(KEzuEffect::ByWord, 1);
    timing.find(id)->setTextRunsBackwards(true);
    const SlideTimeLine words(slide, timing);
    EXPECT_EQ(words.duration(0, 0), 3 * 500);
    EXPECT_FALSE(look(words, 400, 1).isVisible);
    EXPECT_TRUE(look(words, 400, 7).isVisible) << "the last word comes first";

    timing.find(id)->setTextUnit(KEzuEffect::ByLetter, 0.5);
    KTransToolGuard step(&presentation->undo(), u"insert");
    TxBeanGCPRange place { 3, 0 };
    ASSERT_EQ(S_OK, omath::MathEditor(shape->textFrame()).insert(place, QStringLiteral("x^2=1")));
    const SlideTimeLine withEquation(slide, timing);
    EXPECT_EQ(withEquation.objects().size(), 1u + 7u + 1u) << "an equation isn't taken apart";
    timing.find(id)->setTextUnit(KEzuEffect::ByWord, 1);
    const size_t before = SlideTimeLine(slide, timing).objects().size();
    // The inserted text has its only blank at the end, so splitting at blanks would find a single
    // word in it.
    shape->textFrame()->textstream()->InsertText(0, 0, u"今天天气很好 ", 7, nullptr, 0);
    EXPECT_GT(SlideTimeLine(slide, timing).objects().size(), before + 1) << "Chinese words have no blanks between them";
    // Set last, so that a failed ASSERT above, which returns from the test, leaves it unset.
    step.done = true;
}

TEST_F(TimeLineTest, exitsBeginWhereShapesAreByNow)
{
    KEzuOperation timing(slide);
    timing.insert(buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::MotionPath, 149), { 7 })); // to the right by a quarter
    timing.insert(buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Exit, 2), { 7 }));
    const SlideTimeLine line(slide, timing);
    const QRectF place(0.2, 0.4, 0.4, 0.2);
    // The first step is long over and has moved the shape by 0.25; the exit must go on from there,
    // not from the original place. On its way out the middle goes from 0.5 to 1 + 0.2/2 = 1.1, and
    // 0.3 is half of these 0.6.
    const ObjectLook leaving = line.looks({ { 0, 0, 9999 }, { 0, 1, 250 } }, { place })[0];
    EXPECT_NEAR(leaving.shift.x(), 0.25, 1e-9);
    EXPECT_NEAR(leaving.shift.y(), 0.3, 1e-9);
}

TEST_F(TimeLineTest, paragraphsGoWithTheirShape)
{
    const char *first = "<p:spTgt spid=\"7\"><p:txEl><p:pRg st=\"0\" end=\"0\"/></p:txEl></p:spTgt>";
    const SlideTimeLine line = read(click(appears("visible", first) + appears("hidden", "<p:spTgt spid=\"7\"><p:bg/></p:spTgt>"))
        + click("<p:animRot by=\"10800000\">" + common("dur=\"1000\" fill=\"hold\"", "r") + "</p:animRot>") + click(appears("hidden")));
    ASSERT_EQ(line.objects().size(), 3u);
    // One place for each object: the paragraph, the shape without its text, and the whole shape.
    // The paragraph's middle is (0.3, 0.45) and the shape's (0.4, 0.5), so half a turn around the
    // latter carries the paragraph to (0.5, 0.55), a shift of (0.2, 0.1).
    const std::vector<QRectF> places { { 0.2, 0.4, 0.2, 0.1 }, { 0.2, 0.4, 0.4, 0.2 }, { 0.2, 0.4, 0.4, 0.2 } };
    const std::vector<ObjectLook> turned = line.looks({ { 0, 0, 9000 }, { 0, 1, 9000 } }, places);
    EXPECT_TRUE(turned[0].isVisible);
    EXPECT_FALSE(turned[1].isVisible) << "the shape went without its text";
    EXPECT_NEAR(turned[0].rotation, 180, 1e-6);
    EXPECT_NEAR(turned[0].shift.x(), 0.2, 1e-6) << "around the middle of the shape";
    EXPECT_NEAR(turned[0].shift.y(), 0.1, 1e-6);
    // Hiding the whole shape takes the paragraph along, although the paragraph had an entrance of
    // its own.
    EXPECT_FALSE(line.looks({ { 0, 0, 9000 }, { 0, 1, 9000 }, { 0, 2, 9000 } }, places)[0].isVisible);
}

TEST_F(TimeLineTest, chartsComeSeriesBySeries)
{
    const auto part = [](int series, int category) {
        return QByteArray("<p:spTgt spid=\"7\"><p:graphicEl><a:chart xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" seriesIdx=\"")
            + QByteArray::number(series) + "\" categoryIdx=\"" + QByteArray::number(category) + "\" bldStep=\"series\"/></p:graphicEl></p:spTgt>";
    };
    // An index of -3 leaves that side open: with both open it's the background, with series 1
    // given it's that series in all categories, and with category 2 given it's that category
    // across the series. The temporary arrays live until the statement ends, long enough for
    // appears() to copy the text.
    const SlideTimeLine line = read(click(appears("visible", part(-3, -3).constData())) + click(appears("visible", part(1, -3).constData())) + click(appears("visible", part(-3, 2).constData())));
    ASSERT_EQ(line.objects().size(), 3u);
    EXPECT_TRUE(line.objects()[0].isBackground);
    const AnimatedObject::ChartPart series = line.objects()[1].chart, category = line.objects()[2].chart;
    EXPECT_TRUE(series.has(1, 5) && !series.has(0, 5) && !series.has(-1, -1));
    EXPECT_TRUE(category.has(0, 2) && !category.has(0, 1) && !category.has(-1, -1));
}

TEST_F(TimeLineTest, effectsFollowOthersAndKeepTheirPace)
{
    // The id serves both as the name of the time node and as the shape it turns, so each effect
    // has its own object and others can refer to it by number.
    const auto turns = [](const char *id, const char *time, const QByteArray &conditions) {
        return QByteArray("<p:par><p:cTn id=\"") + id + "\" fill=\"hold\" " + time + ">" + conditions + "<p:childTnLst><p:animRot by=\"21600000\">"
            + common("dur=\"1000\" fill=\"hold\"", "r", (QByteArray("<p:spTgt spid=\"") + id + "\"/>").constData()) + "</p:animRot></p:childTnLst></p:cTn></p:par>";
    };
    // Both conditions look at effect 7 and add 500 ms to its beginning or its end.
    const auto when = [](const char *list, const char *event) {
        return QByteArray("<p:") + list + "><p:cond evt=\"" + event + "\" delay=\"500\"><p:tn val=\"7\"/></p:cond></p:" + list + ">";
    };
    // Effect 7 at half speed takes 2000 ms, from 100 to 2100. Effect 8 follows 500 ms later, from
    // 2600 to 3600, so at 2850 it has turned by 90. Effect 9 has a negative speed and runs from
    // 360 down to 0. Effect 10 would turn for ever but is cut at 100 + 500 = 600, after half a
    // round, and holds 180.
    const SlideTimeLine line = read(click(turns("7", "spd=\"50000\" restart=\"never\"", "") + turns("8", "", when("stCondLst", "end"))
        + turns("9", "spd=\"-100000\" restart=\"whenNotActive\"", "") + turns("10", "repeatCount=\"indefinite\"", when("endCondLst", "begin"))));
    ASSERT_EQ(line.objects().size(), 4u);
    const struct {
        double time;
        double slow, later, back, cut;
    } cases[] = { { 100, 0, 0, 360, 0 }, { 350, 45, 0, 270, 90 }, { 1100, 180, 0, 0, 180 }, { 2850, 360, 90, 0, 180 }, { 9000, 360, 360, 0, 180 } };
    for (const auto &c : cases) {
        const double expected[] = { c.slow, c.later, c.back, c.cut };
        for (int object = 0; object < 4; ++object)
            EXPECT_NEAR(look(line, c.time, object).rotation, expected[object], 1e-6) << c.time << " object " << object;
    }
    EXPECT_EQ(line.duration(0, 0), 100 + 2000 + 500 + 1000);
}

TEST_F(TimeLineTest, someEffectsPlayOnce)
{
    const struct {
        const char *restart;
        bool soon, later; ///< it begins again after 200 and 2000 ms
    } cases[] = { { "always", true, true }, { "whenNotActive", false, true }, { "never", false, false } };
    for (const auto &c : cases) {
        KEzuOperation timing(slide);
        KEzuEffect effect = buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Entrance, 10), { 7 });
        // Written into the effect's own markup before it's moved into the timing, as the
        // moved-from effect isn't to be used again.
        effect.markup().child("p:cTn")->set("restart", c.restart);
        timing.insert(std::move(effect));
        const SlideTimeLine line(slide, timing);
        // At 200 ms the effect is still running and at 2000 it's over, which is what separates
        // whenNotActive from the other two.
        EXPECT_EQ(line.mayRestart(0, 0, 200), c.soon) << c.restart;
        EXPECT_EQ(line.mayRestart(0, 0, 2000), c.later) << c.restart;
    }
}
