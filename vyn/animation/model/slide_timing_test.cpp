/*
 * Checks that a slide's animation markup survives being read, edited and written back, and that
 * stored effects follow the shapes, paragraphs, diagram points and chart parts they move. The
 * first half puts handmade markup straight into the slide's record, works on a KEzuOperation and
 * looks at the bytes or at a second operation read from them. The second half starts from a text
 * box with three animated paragraphs, changes shapes or text within undo steps and asks timingOf
 * what has become of the effects. A KEzuOperation is a private copy, so its changes reach the
 * slide with store() and not before. Results are often boiled down to counts, ids or short strings
 * of digits, which are traced beside the expectations.
 */
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/model/target_names.h"

#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/drawing/group_shape.h"
#include "core/markup/dml.h"
#include "core/markup/xml_reader.h"
#include "core/maths/math_editor.h"
#include "core/smartart/diagram.h"
#include "core/store/atom.h"
#include "core/store/trans_guard.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/animation/model/shape_effects.h"
#include "vyn/animation/presets/media_playback.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/timing/sounds.h"
#include "vyn/animation/timing/time_line.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/model/animation/timing_root.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QMimeData>

#include <algorithm>

namespace {

/// An effect that fades and carries things that we don't know.
QByteArray fade(int id, const char *start, int shape = 7)
{
    // The node of what the effect does gets id + 100, so fade(10) takes up 10 and 110. Later cases
    // look for exactly these numbers to make them clash with others.
    return "<p:par><p:cTn id=\"" + QByteArray::number(id) + "\" presetID=\"10\" presetClass=\"entr\" presetSubtype=\"0\" fill=\"hold\" nodeType=\""
        + start + "\" odd=\"kept\"><p:stCondLst><p:cond delay=\"0\"/></p:stCondLst><p:childTnLst><p:animEffect transition=\"in\" filter=\"fade\">"
          "<p:cBhvr><p:cTn id=\"" + QByteArray::number(id + 100) + "\" dur=\"500\"/><p:tgtEl><p:spTgt spid=\"" + QByteArray::number(shape)
        + "\"/></p:tgtEl></p:cBhvr></p:animEffect></p:childTnLst></p:cTn></p:par>";
}

// Steps are nested twice: the outer group has the delay "indefinite" and waits for a click, the
// inner one counts its delay in milliseconds from there. So group(group(a, "0") + group(b, "500"),
// "indefinite") plays a with the click and b half a second later. The groups carry no id, which
// readers have to put up with.
QByteArray group(const QByteArray &inner, const char *delay)
{
    return QByteArray("<p:par><p:cTn fill=\"hold\"><p:stCondLst><p:cond delay=\"") + delay + "\"/></p:stCondLst><p:childTnLst>" + inner
        + "</p:childTnLst></p:cTn></p:par>";
}

// Ids 1, 2 and 90 are taken by the root, the main sequence and the film, so the effects of the
// tests begin at 10. The film is shape 5; the build entry is for shape 7, which fade() moves
// unless told otherwise. The extension has an escaped sign and a namespace of its own, to see that
// both come back unharmed.
QByteArray timingWith(const QByteArray &steps)
{
    return "<p:timing xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"><p:tnLst><p:par><p:cTn id=\"1\" dur=\"indefinite\" "
           "nodeType=\"tmRoot\"><p:childTnLst><p:seq concurrent=\"1\"><p:cTn id=\"2\" dur=\"indefinite\" nodeType=\"mainSeq\"><p:childTnLst>"
        + steps + "</p:childTnLst></p:cTn></p:seq><p:video><p:cMediaNode vol=\"80000\"><p:cTn id=\"90\"/><p:tgtEl><p:spTgt spid=\"5\"/></p:tgtEl>"
                  "</p:cMediaNode></p:video></p:childTnLst></p:cTn></p:par></p:tnLst><p:bldLst><p:bldP spid=\"7\" grpId=\"0\" animBg=\"1\"/>"
                  "</p:bldLst><p:extLst><p:ext uri=\"{X}\"><z:z xmlns:z=\"urn:z\" z:a=\"1 &lt; 2\"/></p:ext></p:extLst></p:timing>";
}

// The slide is looked up through the program, so the program has to be declared first: members are
// made in that order. The pointer to the slide is borrowed and good for as long as the program
// lives.
struct SlideTimingTest : testing::Test {
    SlideTimingTest()
        : slide(program.addPresentation()->coreDocument()->slides()->item(0))
    {
    }
    // Replaces whatever raw parts the record had, sounds included, by the timing alone. It goes
    // past undo, and makes a new byte source even when the bytes are the same as before.
    void keep(const QByteArray &markup)
    {
        zav::RawParts parts;
        parts.append({ QStringLiteral("timing"), QStringLiteral("timing"), {}, zbase::byteSource(markup) });
        slide->getRecord()->setRawParts(parts);
    }
    // Empty when the slide has no timing part, so a comparison fails plainly instead of reading
    // through null.
    QByteArray kept() const
    {
        const auto *part = slide->getRecord()->rawParts().find(QStringLiteral("timing"), QStringLiteral("timing"));
        return part ? part->bytes->read() : QByteArray();
    }

    TestProgram program;
    ISlide *slide;
};

}

TEST_F(SlideTimingTest, effectsAreListedMovedAndKept)
{
    // Two clicks: the first plays 10 together with 11, then 12; the second plays 13, which moves
    // shape 8.
    const QByteArray before = timingWith(group(group(fade(10, "clickEffect") + fade(11, "withEffect"), "0") + group(fade(12, "afterEffect"), "500"), "indefinite")
        + group(group(fade(13, "clickEffect", 8), "0"), "indefinite"));
    keep(before);
    KEzuOperation timing(slide);
    ASSERT_EQ(timing.sequences.front().effects.size(), 4u);
    // Compared byte for byte. Writing it anew would show at once, since the groups here have no
    // ids and written ones get some.
    EXPECT_EQ(timing.store(), S_OK);
    EXPECT_EQ(kept(), before) << "nothing changed";

    auto &effects = timing.sequences.front().effects;
    std::rotate(effects.begin(), effects.begin() + 3, effects.end()); // the last comes first
    // 11 still plays with 10, and 10 no longer waits for a click but follows 13. So one changed
    // duration and one changed start shift everything that comes later.
    timing.find(11)->setDuration(2000);
    timing.find(10)->setStart(KEzuEffect::AfterPrevious);
    timing.store();
    const QByteArray after = kept();
    for (const char *unknown : { "odd=\"kept\"", "<p:video>", "z:a=\"1 &lt; 2\"", "xmlns:z=\"urn:z\"", "animBg=\"1\"" })
        EXPECT_TRUE(after.contains(unknown)) << unknown;

    KEzuOperation again(slide);
    // Ids stay with their effects when the order changes; they don't follow the position.
    const int ids[] = { 13, 10, 11, 12 };
    for (size_t i = 0; i < 4; ++i)
        EXPECT_EQ(again.sequences.front().effects[i].id(), ids[i]);
    const SlideTimeLine line(slide);
    ASSERT_EQ(line.stepCount(), 1) << "only the first waits for a click";
    // The last begins when the longest before it is over.
    EXPECT_EQ(line.duration(0, 0), 500 + 2000 + 500);
}

TEST_F(SlideTimingTest, effectsWithoutGroupsWaitForOneClick)
{
    // A bare "p:set" directly in the outer group, without a "p:par" of its own, a preset or a node
    // type. It still has to be read as one effect.
    keep(timingWith(group("<p:set><p:cBhvr><p:cTn id=\"10\" dur=\"1\"/><p:tgtEl><p:spTgt spid=\"4\"/></p:tgtEl></p:cBhvr></p:set>", "indefinite")));
    KEzuOperation timing(slide);
    ASSERT_EQ(1u, timing.sequences.front().effects.size());
    // The effect is copied before it is handed over, and insert gives the copy an id of its own,
    // so it doesn't clash with 10. The index -1 puts it at the end.
    timing.insert(KEzuEffect(timing.sequences.front().effects.front()), 0, -1);
    timing.store();
    // The root and the sequence say dur="indefinite", which this search doesn't match. What is
    // counted are the groups that wait for a click: one for the old effect and one for its copy.
    EXPECT_EQ(2, kept().count("delay=\"indefinite\"")) << kept().constData();
}

TEST_F(SlideTimingTest, whatLacksItsPartsOrStandsElsewhereIsLeftOut)
{
    const QByteArray behaviour = "<p:cBhvr><p:cTn id=\"10\" dur=\"1\"/><p:tgtEl><p:spTgt spid=\"4\"/></p:tgtEl></p:cBhvr>", set = "<p:set>" + behaviour + "</p:set>";
    // One good "p:set" stands among an empty colour change, an empty "p:par" and a set whose
    // behaviour has neither node nor target. The film gets a behaviour that doesn't belong there,
    // and both targets get a whole set inside their "p:graphicEl". replace() doesn't search what
    // it has just put in, so this nesting goes one level deep and ends.
    keep(timingWith(group("<p:animClr/>" + set + "<p:par/><p:set><p:cBhvr/></p:set>", "0"))
             .replace("<p:video>", "<p:video>" + behaviour)
             .replace("spid=\"4\"/>", "spid=\"4\"><p:graphicEl>" + set + "</p:graphicEl></p:spTgt>"));
    const std::shared_ptr<const MarkupElement> markup = timingMarkup(slide);
    const QByteArray left = markup->write();
    // Just the behaviour of the good set remains: those in the film and in the targets are gone
    // with the rest.
    EXPECT_EQ(1, left.count("<p:cBhvr>")) << left.constData();
    EXPECT_FALSE(markup->find("p:animClr"));
    EXPECT_EQ(1u, KEzuOperation(slide).sequences.front().effects.size());
    KEzuOperation timing(slide);
    KMovieInformation quiet;
    quiet.volume = 0;
    // The film had a stray child, yet its playback must still be found and changed by the id of
    // its shape.
    setMediaPlayback(timing, 5, true, quiet, 2000);
    EXPECT_EQ(0, mediaPlayback(timing, 5).volume);
}

/// How many nodes the slide tells of, which may not stand in each other.
static int countNodes(IKTimeNode *node, int depth = 0)
{
    // The node itself is the 1; its children add their own sums.
    int count = 0, sum = 1;
    // The deepest chain is line, sequence, effect, behaviour: depths 0 to 3. The limit also ends
    // the recursion if nodes with equal ids led back to each other.
    EXPECT_LT(depth, 4);
    EXPECT_EQ(S_OK, node->GetChildCount(&count, 0));
    for (int i = 0; i < count && depth < 4; ++i) {
        zbase::tv_stdptr<IKTimeNode> child;
        EXPECT_EQ(S_OK, node->GetChild(child.put(), i));
        sum += countNodes(child.get(), depth + 1);
    }
    return sum;
}

TEST_F(SlideTimingTest, whatOthersWriteOddlyStaysReadable)
{
    const QByteArray usual = timingWith(group(group(fade(10, "clickEffect") + fade(11, "withEffect"), "0"), "indefinite"));
    // Each case changes one thing in the usual markup. The copy is needed because replace() works
    // in place and the next case starts from the usual one again.
    const auto with = [&usual](const char *from, const char *to) { return QByteArray(usual).replace(from, to); };
    const std::pair<const char *, QByteArray> cases[] = {
        { "as ever", usual },
        { "our prefix for something else", QByteArray(usual).replace("<p:", "<q:").replace("</p:", "</q:").replace(":p=", ":q=").replace("<q:timing ", "<q:timing xmlns:p=\"urn:p\" p:odd=\"1\" ") },
        { "an effect and what it does are called the same", with("id=\"110\"", "id=\"10\"") },
        { "as the next effect", with("id=\"110\"", "id=\"11\"") },
        { "nothing", with("id=\"110\"", "id=\"0\"") },
        { "no number", with("id=\"110\"", "id=\"x\"") },
        { "the last number", with("id=\"110\"", "id=\"2147483647\"") },
        { "beyond it", with("id=\"11\"", "id=\"99999999999\"") },
        { "the sequence as an effect", with("id=\"2\"", "id=\"10\"") },
        { "the film as an effect", with("id=\"90\"", "id=\"11\"") },
    };
    // The same is asked of all cases: whatever the ids looked like, the slide tells of the same
    // nodes, can be edited, and writes ids that are positive and differ from each other.
    for (const auto &[what, markup] : cases) {
        SCOPED_TRACE(what);
        keep(markup);
        zbase::tv_stdptr<ITimingRoot> root;
        zbase::tv_stdptr<IKTimeNode> line;
        ASSERT_EQ(S_OK, slide->getTimingRoot(root.put()));
        ASSERT_EQ(S_OK, root->GetTimeLine(line.put()));
        // The line, its sequence, two effects with one behaviour each and the film: 7 nodes. The
        // groups between sequence and effects aren't told of.
        EXPECT_EQ(1 + 1 + 2 * 2 + 1, countNodes(line.get()));
        KEzuOperation timing(slide);
        ASSERT_EQ(2u, timing.sequences.front().effects.size());
        // The copied effect waits for a click, so the slide now has two clicks. The changed
        // duration goes to the copy, as insert returns the effect where it now stands.
        timing.insert(KEzuEffect(timing.sequences.front().effects.front()), 0, -1).setDuration(700);
        EXPECT_EQ(S_OK, timing.store());
        const MarkupElement written = MarkupElement::parse(kept());
        std::set<int> ids;
        int count = 0;
        // Goes through the written markup and not through the operation, so the groups are seen
        // here as well.
        written.visit([&](const MarkupElement &element) {
            if (element.name != "p:cTn")
                return;
            ++count;
            EXPECT_GT(element.number("id"), 0);
            ids.insert(int(element.number("id")));
        });
        // Root and sequence, two clicks with an outer and an inner group each, three effects with
        // one behaviour each, and the film: 1 + 1 + 4 + 6 + 1 = 13.
        EXPECT_EQ(1 + 1 + 2 * 2 + 3 * 2 + 1, count) << kept().constData();
        // The set drops duplicates, so equal sizes mean that no id occurs twice.
        EXPECT_EQ(count, int(ids.size()));
        // The written bytes go back as a new part, as if they came from a file, and must give the
        // three effects again.
        keep(kept());
        EXPECT_EQ(3u, KEzuOperation(slide).sequences.front().effects.size());
    }
}

TEST_F(SlideTimingTest, animationsOfRemovedShapesGo)
{
    // Effect 10 moves shape 7 on a click on the slide. A copy of it is then made to move shape 8
    // on a click on shape 5.
    keep(timingWith(group(group(fade(10, "clickEffect"), "0"), "indefinite")));
    KEzuOperation timing(slide);
    timing.insert(timing.sequences[0].effects[0], int(&timing.getOrCreateTriggerSequence(5) - timing.sequences.data())).setTarget({ 8 });
    timing.store();
    EXPECT_EQ(SlideTimeLine(slide).sequenceOfShape(5), 1);
    KEzuOperation clicked(slide);
    // Shape 5 is what gets clicked. Its sequence goes, but the effect in it moves shape 8 and
    // joins the slide's own sequence, which then has 1 + 1 effects.
    clicked.RemoveShapeAnimations(5);
    EXPECT_EQ(clicked.sequences.size(), 1u);
    EXPECT_EQ(clicked.sequences[0].effects.size(), 2u) << "the shape that a click on it moved is still there";
    // The operation before was never stored, so this one starts again from two sequences.
    KEzuOperation both(slide);
    both.RemoveShapeAnimations(7);
    both.RemoveShapeAnimations(8);
    EXPECT_TRUE(both.sequences[0].effects.empty());
    // Shape 5 moves nothing itself, but the film in the markup is its own. It has to go too before
    // nothing is left to animate and the part can vanish as a whole.
    both.RemoveShapeAnimations(5);
    both.store();
    EXPECT_TRUE(slide->getRecord()->rawParts().isEmpty()) << kept().constData();
}

TEST_F(SlideTimingTest, copiesWaitForTheSameBookmark)
{
    keep(timingWith({}));
    KEzuOperation timing(slide);
    // The reference points into the vector of sequences and holds until another sequence is added.
    // The copying further down does that, so the result is looked up anew.
    KEzuSequence &clicked = timing.getOrCreateTriggerSequence(5);
    clicked.effects.push_back(buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Entrance, 10), { 7 }));
    // The sequence normally names the clicked shape by a "p:spTgt". Putting a bookmark in its
    // place makes the sequence begin when the film reaches that mark.
    clicked.markup.visit([](MarkupElement &element) {
        if (element.name == "p:spTgt")
            element = { "p14:bmkTgt", { { "spid", QStringLiteral("5") }, { "bmkName", QStringLiteral("half") } } };
    });
    // The pairs say which shape became which: 7 was copied to 8 and 5 to 6. Both the target and
    // the trigger have to be translated by them.
    EXPECT_EQ(CopyShapeAnimations(timing, { { 7, 8 }, { 5, 6 } }, &timing, true), 1);
    // The slide's own, the one for shape 5 and the new one for shape 6.
    ASSERT_EQ(timing.sequences.size(), 3u);
    const KEzuSequence &copy = timing.sequences.back();
    // The id in the bookmark follows the copied film, while the name of the bookmark stays.
    EXPECT_EQ(copy.effects.at(0).shape(), 8u);
    EXPECT_TRUE(copy.markup.find("p14:bmkTgt")->is("spid", "6") && copy.markup.find("p14:bmkTgt")->is("bmkName", "half"));
}

TEST_F(SlideTimingTest, settingsComeBackAsTheyWere)
{
    keep(timingWith(group(group(fade(10, "clickEffect"), "0"), "indefinite")));
    KEzuOperation timing(slide);
    KEzuEffect &effect = timing.sequences[0].effects[0];
    effect.setDelay(250);
    effect.setDuration(1500);
    effect.setRepeatCount(KEzuEffect::UntilNextClick);
    effect.setTurnsBack(true);
    effect.setRewinds(true);
    effect.setAcceleration(0.5);
    effect.setTextUnit(KEzuEffect::ByWord, 0.2);
    effect.setTextRunsBackwards(true);
    effect.setAfterEffect(KEzuEffect::Hides);
    // The target changes from the whole of shape 7 to paragraphs 1 to 2 of shape 9. It comes last,
    // so that what was set before has to stand the change.
    effect.setTarget({ 9, 1, 2 });
    for (int i = 0; i < 2; ++i)
        timing.setSound(effect, { KEzuSoundEffect::Plays, QStringLiteral("a \"b\".wav"), zbase::byteSource("RIFF") });
    // One part is the timing put in at the start, the other the sound, though it was set twice.
    // The quotation marks in its name have to be escaped in the markup and come back as they were.
    EXPECT_EQ(timing.parts().parts().size(), 2u) << "equal sounds are one part";
    timing.store();

    KEzuOperation again(slide);
    // The id 10 is still the way to find it, though nearly everything else about the effect has
    // changed.
    const KEzuEffect &read = *again.find(10);
    EXPECT_EQ(read.delay(), 250);
    EXPECT_EQ(read.duration(), 1500);
    EXPECT_EQ(read.repeatCount(), KEzuEffect::UntilNextClick);
    EXPECT_TRUE(read.turnsBack() && read.rewinds() && read.markup().child("p:cTn")->child("p:iterate")->isOn("backwards"));
    EXPECT_EQ(read.acceleration(), 0.5);
    EXPECT_EQ(read.textUnit(), KEzuEffect::ByWord);
    // 0.2 has no exact binary form and goes through text, so a tiny difference is allowed. 0.5
    // above is exact.
    EXPECT_NEAR(read.textInterval(), 0.2, 1e-9);
    EXPECT_EQ(read.afterEffect(), KEzuEffect::Hides);
    EXPECT_EQ(read.target(), (EffectTarget { 9, 1, 2 }));
    EXPECT_EQ(again.soundOf(read).name, QStringLiteral("a \"b\".wav"));
    EXPECT_EQ(again.soundOf(read).data->read(), "RIFF");
    // An empty sound takes away the one that was there. After the store the timing is the one part
    // left.
    again.setSound(*again.find(10), {});
    again.store();
    EXPECT_EQ(slide->getRecord()->rawParts().parts().size(), 1u) << "the sound stays without use";
}

TEST_F(SlideTimingTest, olderProgramsGetAFormTheyKnow)
{
    // The slide's timing lies within a choice for programs that know the newer namespace, here
    // under the prefix q. The fallback is empty, so effect 10 can come from nowhere but the
    // choice.
    keep("<mc:AlternateContent xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\" xmlns:q=\"http://schemas.microsoft.com/"
         "office/powerpoint/2010/main\"><mc:Choice Requires=\"p14\">"
        + timingWith(group(group(fade(10, "clickEffect").replace("odd=", "q:presetBounceEnd="), "0"), "indefinite"))
        + "</mc:Choice><mc:Fallback/></mc:AlternateContent>");
    KEzuOperation timing(slide);
    ASSERT_TRUE(timing.find(10));
    // Without a change nothing would be written, and the fallback would stay empty.
    timing.find(10)->setDelay(1);
    timing.store();
    const auto *part = slide->getRecord()->rawParts().find(QStringLiteral("timing"), QStringLiteral("timing"));
    ASSERT_TRUE(part);
    const QByteArray text = part->bytes->read();
    // Once and not twice: the bounce stands in the choice, under the usual prefix instead of q,
    // and the fallback does without it.
    EXPECT_EQ(text.count("p14:presetBounceEnd"), 1);
    // The changed delay is in both forms, so older programs get the edited effect and not the old
    // one.
    EXPECT_EQ(text.count("delay=\"1\""), 2);
}

TEST_F(SlideTimingTest, ownEffectsHaveRoomBesideThoseThatFillTheSlide)
{
    const QByteArray points = "<p:tavLst>" + QByteArray("<p:tav tm=\"0\"/>").repeated(199940) + "</p:tavLst>";
    const QByteArray small = fade(11, "withEffect").replace("<p:stCondLst><p:cond delay=\"0\"/></p:stCondLst>", ""); // smaller than people's own
    // Two ways for a slide to be full: one effect with 199940 points, or 24991 effects of which
    // 24990 are alike, ids included. Either way the twenty added ones have to come through the
    // next reading.
    for (const QByteArray &theirs : { fade(10, "clickEffect").replace("</p:cBhvr>", "</p:cBhvr>" + points), fade(10, "clickEffect") + small.repeated(24990) }) {
        keep(timingWith(group(group(theirs, "0"), "indefinite")));
        KEzuOperation timing(slide);
        ASSERT_EQ(1u, timing.sequences.size());
        // The markup of fade() uses the prefix p without declaring it, so it is parsed inside an
        // element that does. The effect is the first child of that.
        for (int i = 0; i < 20; ++i)
            timing.insert(KEzuEffect(MarkupElement::parse("<x xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\">" + fade(20 + i, "withEffect", 9) + "</x>").children.front()));
        timing.store();
        keep(kept()); // as the next one reads it
        const KEzuOperation again(slide);
        ASSERT_EQ(1u, again.sequences.size());
        const auto &effects = again.sequences.front().effects;
        // The shape is named nowhere but in the behaviour. An effect that had lost it on the way
        // would not be counted here.
        EXPECT_EQ(20, std::count_if(effects.begin(), effects.end(), [](const KEzuEffect &effect) { return effect.shape() == 9; })) << "with all that they do";
    }
}

// ---- Effects follow what they move ----

namespace {

// A text box with the lines "one", "two" and "three" and an entrance for each of them. Positions
// in the text count the paragraph ends: "one" begins at 0, "two" at 4, "three" at 8, and the text
// ends at 13. The pointers to shape and text are borrowed from the slide; a test that removes the
// shape must not use them until it is back.
struct EffectKeeperTest : ShapesTest {
    void SetUp() override
    {
        ShapesTest::SetUp();
        shapes->AddTextbox(oldapi::ZavTextOrientation(1), 100, 100, 100, 50, face.put());
        // The newest shape is the last child of the tree.
        shape = slide()->getShapeTree()->childAt(slide()->getShapeTree()->childCount() - 1);
        text = shape->makeTextFrame()->ensureTextStream();
        text->InsertText(0, 0, u"one\rtwo\rthree", 13, nullptr, 0);
        step([&] {
            KEzuOperation timing(slide());
            // One effect for each paragraph, in their order, all in the slide's own sequence.
            addPreset(&timing, shape, *findEffectCatalogueEntry(KEzuEffect::Entrance, 10), TextBuild::ByParagraph);
            timing.store();
        });
    }
    // Makes one undo step of the change, so that Undo(0, 1) takes back the text and what happened
    // to the effects together. A failed ASSERT inside leaves the lambda and not this function: the
    // step is completed nevertheless.
    template <class Change> void step(Change &&change)
    {
        KTransToolGuard guard(&presentation->undo(), u"step");
        change();
        guard.done = 1;
    }
    /// The paragraphs that move, in the order of the effects.
    QString paragraphs()
    {
        // One digit for each effect of the slide's own sequence, which is readable for paragraphs
        // below 10. An empty string means that no effect is left there.
        QString found;
        for (const KEzuEffect &effect : timingOf(slide())->sequences[0].effects)
            found += QString::number(effect.target().firstParagraph);
        return found;
    }
    zbase::tv_stdptr<vynoldapi::Shape> face;
    drawing::AbstractShape *shape;
    AbstractTextStream *text;
};

}

TEST_F(EffectKeeperTest, paragraphsComeAndGo)
{
    EXPECT_EQ(paragraphs(), QStringLiteral("012"));
    // The text is now one, new, two, three. The new line gets an effect of its own, and those
    // behind it count one up.
    step([&] { text->InsertText(3, 0, u"\rnew", 4, nullptr, 0); });
    EXPECT_EQ(paragraphs(), QStringLiteral("0123"));
    // Now there is an empty line at 1, which has no effect. The others move on to 2, 3 and 4.
    step([&] { text->InsertText(3, 0, u"\r", 1, nullptr, 0); });
    EXPECT_EQ(paragraphs(), QStringLiteral("0234")) << "empty ones wait for their text";
    step([&] { text->InsertText(4, 0, u"x", 1, nullptr, 0); });
    EXPECT_EQ(paragraphs(), QStringLiteral("01234"));
    // Six characters from 4: "x" and its end are two, "new" and its end four.
    const TxBeanGCPRange two { 4, 6 }; // "x" and "new" with their ends
    step([&] { text->DeleteText(&two, 1, 0, 0); });
    EXPECT_EQ(paragraphs(), QStringLiteral("012"));
    // The four edits are taken back one by one, and the effects must pass through the same states
    // in reverse.
    for (const char *expected : { "01234", "0234", "0123", "012" }) {
        presentation->undo().Undo(0, 1);
        EXPECT_EQ(paragraphs(), QLatin1String(expected));
    }
    // Words pushed down by a blank line keep their effect, however they changed with it.
    step([&] { text->InsertText(4, 0, u"\rall ", 5, nullptr, 0); });
    // The text is one, an empty line, "all two", three. The effect of "two" is found at 2,
    // although its line has both moved and changed.
    EXPECT_EQ(paragraphs(), QStringLiteral("023"));
}

TEST_F(EffectKeeperTest, linesThatMoveTakeTheirEffectsAlong)
{
    // The answer in the second line waits for a click, the questions around it are there.
    step([&] {
        KEzuOperation timing(slide());
        auto &effects = timing.sequences[0].effects;
        // The list copies the second effect before the vector lets go of its old ones, so
        // assigning from its own element works.
        effects = { effects[1] };
        timing.store();
    });
    const TxBeanGCPRange two { 4, 4 }, first { 0, 4 };
    // Cutting "two" leaves a slide without effects. The next step brings the same words in another
    // place, and the effect has to come back with them.
    step([&] { text->DeleteText(&two, 1, 0, 0); });
    EXPECT_EQ(paragraphs(), QString());
    step([&] { text->InsertText(0, 0, u"two\r", 4, nullptr, 0); });
    EXPECT_EQ(paragraphs(), QStringLiteral("0")) << "cut and pasted";
    step([&] {
        text->InsertText(8, 0, u"two\r", 4, nullptr, 0);
        text->DeleteText(&first, 1, 0, 0);
    });
    EXPECT_EQ(paragraphs(), QStringLiteral("1")) << "dragged";
    step([&] { text->InsertText(0, 0, u"one\r", 4, nullptr, 0); });
    // A second "one" at the top pushes "two" down to 2. It gets no effect itself, as the line it
    // stands before has none.
    EXPECT_EQ(paragraphs(), QStringLiteral("2"));
}

TEST_F(EffectKeeperTest, linesThatComeTogetherDoSoInAnyOrder)
{
    step([&] {
        KEzuOperation timing(slide());
        applyBuildLevel(&timing, std::as_const(timing).sequences[0].effects[0].id(), shape, TextBuild::AllAtOnce);
        timing.store();
    });
    const auto starts = [&] {
        QString found;
        for (const KEzuEffect &effect : timingOf(slide())->sequences[0].effects)
            found += QString::number(effect.start());
        return found;
    };
    const TxBeanGCPRange one { 0, 4 }, last { 8, 4 };
    step([&] { text->DeleteText(&one, 1, 0, 0); });
    // "one" is cut and comes back between "two" and "three". It was the one that waited for the
    // click; now the first line has to wait and "one" goes along with it.
    step([&] { text->InsertText(4, 0, u"one\r", 4, nullptr, 0); });
    EXPECT_EQ(paragraphs() + starts(), QStringLiteral("012122")) << "the first one to the middle";
    step([&] { text->InsertText(0, 0, u"one\r", 4, nullptr, 0); });
    // Here the copy comes first and the old line goes in a later step. The text before it is one,
    // two, one, three, so the old "one" lies at 8 with four characters.
    step([&] { text->DeleteText(&last, 1, 0, 0); });
    EXPECT_EQ(paragraphs() + starts(), QStringLiteral("012122")) << "and dragged back";
}

TEST_F(EffectKeeperTest, placeholdersTakeTheirTimeOnlyWhileTheyHaveText)
{
    VynIndividualShape *title = slidePlaceholders(slide()).front();
    step([&] {
        KEzuOperation timing(slide());
        // The effects of the text box go first, so that index 0 is the placeholder's.
        timing.sequences[0].effects.clear();
        addPreset(&timing, title, *findEffectCatalogueEntry(KEzuEffect::Entrance, 10));
        timing.store();
    });
    // Asks for the timing each time. The effect stays the same; its length depends on whether the
    // slide has text for it.
    const auto length = [this] { return lengthOf(timingOf(slide())->sequences[0].effects[0], slide()); };
    EXPECT_EQ(length(), 0);
    AbstractTextStream *words = title->textFrame()->ensureTextStream();
    step([&] { words->InsertText(0, 0, u"x", 1, nullptr, 0); });
    EXPECT_EQ(length(), 500);
    const TxBeanGCPRange all { 0, 1 };
    step([&] { words->DeleteText(&all, 1, 0, 0); });
    EXPECT_EQ(length(), 0);
    // Undo brings the letter back, and with it the 500 ms, without the timing being stored by
    // hand.
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(length(), 500);
}

TEST_F(EffectKeeperTest, newParagraphsMoveAsTheirNeighbours)
{
    const auto starts = [&] {
        QString found;
        for (const KEzuEffect &effect : timingOf(slide())->sequences[0].effects)
            found += QString::number(effect.start());
        return found;
    };
    // A list that goes on by itself does so with another line, too.
    const auto startAll = [&](KEzuEffect::Start start) {
        step([&] {
            KEzuOperation timing(slide());
            for (KEzuEffect &effect : timing.sequences[0].effects)
                effect.setStart(start);
            timing.store();
        });
    };
    startAll(KEzuEffect::AfterPrevious);
    step([&] { text->InsertText(13, 0, u"\rfour", 5, nullptr, 0); });
    // Four lines and four times "after the previous". Had the new one asked for a click, the list
    // would stop before it.
    EXPECT_EQ(paragraphs() + starts(), QStringLiteral("01233333"));
    // Takes back the new line and the changed starts, so the three effects wait for clicks again.
    presentation->undo().Undo(0, 2);
    // All at once: only the first waits for the click, also when another one comes before it.
    step([&] {
        KEzuOperation timing(slide());
        applyBuildLevel(&timing, std::as_const(timing).sequences[0].effects[0].id(), shape, TextBuild::AllAtOnce);
        timing.store();
    });
    EXPECT_EQ(starts(), QStringLiteral("122"));
    step([&] { text->InsertText(0, 0, u"zero\r", 5, nullptr, 0); });
    // The new line comes first and takes over the click; "one", which had it, now goes along.
    // Otherwise one list would need two clicks.
    EXPECT_EQ(paragraphs() + starts(), QStringLiteral("01231222"));
    const TxBeanGCPRange zero { 0, 5 };
    step([&] { text->DeleteText(&zero, 1, 0, 0); });
    EXPECT_EQ(paragraphs() + starts(), QStringLiteral("012122")) << "the next waits for the click instead";
    step([&] { text->InsertText(0, 0, u"zero\r", 5, nullptr, 0); });
    // What stands still has neighbours that stand still.
    step([&] {
        KEzuOperation timing(slide());
        auto &effects = timing.sequences[0].effects;
        // Of zero, one, two and three, "zero" alone keeps its effect.
        effects.erase(effects.begin() + 1, effects.end());
        timing.store();
    });
    // The text is 18 characters long. The new last line stands behind "three", which doesn't move,
    // so it stays still, too.
    step([&] { text->InsertText(18, 0, u"\rfour", 5, nullptr, 0); });
    EXPECT_EQ(paragraphs(), QStringLiteral("0"));
    // This one comes between "zero", which moves, and "one", which doesn't. It splits off the end
    // of "zero" and takes after that.
    step([&] { text->InsertText(4, 0, u"\rhalf", 5, nullptr, 0); });
    EXPECT_EQ(paragraphs(), QStringLiteral("01"));
}

TEST_F(EffectKeeperTest, effectsGoWithTheirShape)
{
    // Removing the shape and clearing its effects is one step, as a single undo below brings both
    // back.
    step([&] { slide()->getShapeTree()->removeChild(shape); });
    EXPECT_EQ(paragraphs(), QString());
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(paragraphs(), QStringLiteral("012"));
}

TEST_F(EffectKeeperTest, membersMoveAsTheirGroupDid)
{
    const auto left = box(), right = box(250), wide = box(100, 300, 300);
    zbase::tv_stdptr<vynoldapi::Shape> hint;
    const int last = slide()->getShapeTree()->childCount();
    // Positions in a range begin at 1. With three boxes just added, last - 2 and last - 1 are the
    // left and the right one; the wide one stays outside as the trigger.
    ASSERT_EQ(S_OK, range({ last - 2, last - 1 })->Group(hint.put()));
    const unsigned a = getCoreShapeOfApiShape(left.get())->id(), b = getCoreShapeOfApiShape(right.get())->id();
    step([&] {
        KEzuOperation timing(slide());
        const auto ids = addPreset(&timing, getCoreShapeOfApiShape(hint.get()), *findEffectCatalogueEntry(KEzuEffect::Entrance, 10), TextBuild::AsOneObject);
        // The group has a single effect, and it waits for a click on the wide box. The slide's own
        // sequence keeps those of the text.
        timing.setTriggerShape(ids.front(), getCoreShapeOfApiShape(wide.get())->id());
        timing.store();
    });
    EXPECT_EQ(S_OK, hint->Ungroup(nullptr));
    const auto now = timingOf(slide());
    ASSERT_EQ(2u, now->sequences.size());
    // Ungrouping turns the one effect into one for each member, in the same sequence. The first
    // keeps the click, the second goes along, so one click still moves both.
    const auto &effects = now->sequences[1].effects;
    ASSERT_EQ(2u, effects.size());
    EXPECT_EQ(std::make_pair(a, b), std::make_pair(effects[0].shape(), effects[1].shape()));
    EXPECT_EQ(KEzuEffect::OnClick, effects[0].start());
    EXPECT_EQ(KEzuEffect::WithPrevious, effects[1].start());

    // One was exchanged before they are grouped again.
    EXPECT_EQ(S_OK, left->Delete());
    EXPECT_EQ(KEzuEffect::OnClick, timingOf(slide())->sequences[1].effects[0].start()) << "the other one still waits";
    const auto fresh = box();
    const int count = slide()->getShapeTree()->childCount();
    // getIndex() counts from 0 and the range from 1, hence the + 1. The new box is the last child.
    ASSERT_EQ(S_OK, range({ getCoreShapeOfApiShape(right.get())->getIndex() + 1, count })->Group(hint.put()));
    const auto again = timingOf(slide());
    // Only the right one was animated, and the group inherits that effect as its own.
    ASSERT_EQ(1u, again->sequences[1].effects.size());
    EXPECT_EQ(getCoreShapeOfApiShape(hint.get())->id(), again->sequences[1].effects[0].shape());
}

TEST_F(EffectKeeperTest, wheelsTurnByThemselvesInTheGroupOfTheirCar)
{
    const auto front = box(), back = box(250);
    step([&] {
        KEzuOperation timing(slide());
        timing.sequences[0].effects.clear();
        // An emphasis for each wheel. The second is set to play with the first, so one click turns
        // both.
        for (const auto &wheel : { front, back })
            addPreset(&timing, getCoreShapeOfApiShape(wheel.get()), *findEffectCatalogueEntry(KEzuEffect::Emphasis, 61));
        timing.sequences[0].effects[1].setStart(KEzuEffect::WithPrevious);
        timing.store();
    });
    const int last = slide()->getShapeTree()->childCount();
    zbase::tv_stdptr<vynoldapi::Shape> car;
    ASSERT_EQ(S_OK, range({ last - 1, last })->Group(car.put()));
    // Unlike in the test before, the effects stay with the members: a group turning as a whole
    // would not look like two turning wheels.
    EXPECT_EQ(2u, timingOf(slide())->sequences[0].effects.size());
    // Pieces come and go as what they were cut from.
    EXPECT_EQ(S_OK, car->Ungroup(nullptr));
    // Brings one wheel over the other, so that merging can cut them into more pieces than there
    // were shapes. Three effects come from two, and the click stays with the first.
    EXPECT_EQ(S_OK, front->put_Left(200));
    EXPECT_EQ(S_OK, range({ last - 1, last })->MergeShapes(3, nullptr));
    const auto timing = timingOf(slide());
    ASSERT_EQ(3u, timing->sequences[0].effects.size());
    EXPECT_EQ(KEzuEffect::OnClick, timing->sequences[0].effects[0].start());
    EXPECT_EQ(KEzuEffect::WithPrevious, timing->sequences[0].effects[2].start());
}

TEST_F(EffectKeeperTest, effectsGoWithTheirPointOfADiagram)
{
    zbase::tv_stdptr<vynoldapi::Shape> made;
    ASSERT_EQ(S_OK, shapes->AddSmartArt(KVariant(), 100, 100, 300, 200, made.put()));
    auto *diagram = dynamic_cast<drawing::GroupShape *>(getCoreShapeOfApiShape(made.get()));
    ASSERT_TRUE(diagram && diagram->childCount() > 2);
    // The point that a drawn shape of the diagram stands for. Effects name that point and not the
    // shape.
    const auto idOf = [&](int index) { return dml::diagramOrigin(diagram->childAt(index))->name; };
    step([&] {
        KEzuOperation timing(slide());
        timing.sequences[0].effects.clear();
        // One effect for the first shape and one for the last, so that deleting the last one's
        // point can show that the other effect is left alone.
        for (const int index : { 0, diagram->childCount() - 1 }) {
            EffectTarget target { diagram->id() };
            target.graphic = { "p:graphicEl" };
            target.graphic.add({ "a:dgm" }).set("id", idOf(index)).set("bldStep", "sp");
            KEzuEffect effect = buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Entrance, 2), target);
            EXPECT_TRUE(setVariant(&effect, 4));
            EXPECT_EQ(std::as_const(effect).target(), target) << "another direction moves the same";
            timing.insert(std::move(effect));
        }
        timing.store();
    });
    EXPECT_EQ(timingOf(slide())->sequences[0].effects.size(), 2u);
    const QString first = idOf(0);
    drawing::AbstractShape *next = nullptr;
    // The point goes and takes its effect along in the same step, which the undo below takes back
    // as one.
    step([&] { ASSERT_TRUE(drawing::smartart::deletePoints({ diagram->childAt(diagram->childCount() - 1) }, &next)); });
    const auto timing = timingOf(slide());
    ASSERT_EQ(timing->sequences[0].effects.size(), 1u);
    EXPECT_EQ(timing->sequences[0].effects[0].target().point(), first);
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(timingOf(slide())->sequences[0].effects.size(), 2u);

    KEzuOperation apart(slide());
    // Refers to the vector inside the operation and stays good because no sequence is added. What
    // the calls below change can be seen through it.
    const auto &effects = apart.sequences[0].effects;
    apart.sequences[0].effects.clear();
    const int whole = addPreset(&apart, diagram, *findEffectCatalogueEntry(KEzuEffect::Entrance, 10)).front();
    const std::vector<int> pieces = applyBuildLevel(&apart, whole, diagram, TextBuild::AllAtOnce);
    EXPECT_GT(pieces.size(), 2u);
    // Any of the pieces may be named to bring them together; here it is the second.
    EXPECT_EQ(applyBuildLevel(&apart, pieces[1], diagram, TextBuild::AsOneObject).size(), 1u);
    ASSERT_EQ(effects.size(), 1u) << "what was taken apart comes together again";
    EXPECT_TRUE(effects[0].target().isWhole());
    EXPECT_TRUE(apart.markup().find("p:bldAsOne"));
}

TEST_F(EffectKeeperTest, partsOfAChartComeAndGoWithTheirEffects)
{
    zbase::tv_stdptr<vynoldapi::Shape> made;
    ASSERT_EQ(S_OK, shapes->AddChart2(-1, 51, 50, 50, 300, 200, 0, made.put()));
    chart::KCTChartLayer *const chart = chart::chartOf(getCoreShapeOfApiShape(made.get()));
    ASSERT_TRUE(chart);
    const auto edit = [&](const std::function<void(chart::Node &)> &change) {
        // The change returns nothing but the edit wants a result, hence the comma with S_OK.
        step([&] { chart->edit([&](chart::Node &root) { return change(root), S_OK; }); });
    };
    // Sets how many categories and values each series claims to have. Both caches have to agree on
    // it, or names and values would differ in number.
    const auto setPoints = [](int count) {
        return [count](chart::Node &root) {
            for (const chart::Node *series : chart::seriesOf(root)) {
                for (const char *cache : { "c:cat/c:strRef/c:strCache", "c:val/c:numRef/c:numCache" })
                    const_cast<chart::Node *>(series)->make(cache)->set("c:ptCount", count);
            }
        };
    };
    // Series and point of each effect: "-" for all, the first one is all that lies behind.
    const struct {
        std::string parts, withSeries, withoutSeries, withPoint, withoutPoints;
        const char *lastName;
    } ways[] = {
        { "-- 0- 1- 2-", "-- 0- 1- 2- 3-", "-- 0- 2- 3-", "-- 0- 1- 2-", "-- 0- 1- 2-", "Series “Series 3”" },
        { "-- -0 -1 -2 -3", "-- -0 -1 -2 -3", "-- -0 -1 -2 -3", "-- -0 -1 -2 -3 -4", "-- -0 -1", "Category 4" },
        { "03 13 23 02 22", "03 13 23 33 02 22 32", "03 23 33 02 22 32", "03 13 23 04 14 24 02 22", "", "Series “Series 3” Point \"Category 3\"" },
    };
    for (const auto &way : ways) {
        step([&] {
            KEzuOperation timing(slide());
            timing.sequences[0].effects.clear();
            for (const QString &part : QString::fromStdString(way.parts).split(QLatin1Char(' '))) {
                EffectTarget target { chart->frame()->id() };
                target.graphic = { "p:graphicEl" };
                // "-" becomes -3, which the markup uses for "all of them"; moved() below turns it
                // back.
                const auto number = [&part](int i) { return part[i] == QLatin1Char('-') ? -3 : part[i].digitValue(); };
                target.graphic.add({ "a:chart" }).set("seriesIdx", number(0)).set("categoryIdx", number(1));
                timing.insert(buildEffectFromPreset(*findEffectCatalogueEntry(KEzuEffect::Entrance, 1), target));
            }
            timing.store();
        });
        const auto moved = [&] {
            QStringList parts;
            for (const KEzuEffect &effect : timingOf(slide())->sequences[0].effects) {
                QString part;
                for (const char *index : { "seriesIdx", "categoryIdx" })
                    part += effect.target().graphic.child("a:chart")->value(index).replace(QLatin1String("-3"), QLatin1String("-"));
                parts += part;
            }
            return parts.join(QLatin1Char(' ')).toStdString();
        };
        // Indices count from 0 and names from 1: the last effect "22" is the third series at the
        // third category.
        EXPECT_EQ(chart->frame()->getName() + QLatin1String(": ") + QString::fromUtf8(way.lastName),
            getEffectTargetDisplayName(chart->frame(), timingOf(slide())->sequences[0].effects.back().target()));
        edit([](chart::Node &root) { chart::addSeries(root); });
        EXPECT_EQ(way.withSeries, moved());
        // Series are told apart by their own numbers and not by their place: without 1, the others
        // remain 0, 2 and 3.
        edit([](chart::Node &root) { chart::removeSeries(root, 1); });
        EXPECT_EQ(way.withoutSeries, moved());
        // Takes back the removal and the addition, so the number of points is changed from the
        // same start.
        presentation->undo().Undo(0, 2);
        EXPECT_EQ(way.parts, moved());
        edit(setPoints(5));
        EXPECT_EQ(way.withPoint, moved());
        edit(setPoints(2));
        EXPECT_EQ(way.withoutPoints, moved());
        presentation->undo().Undo(0, 2);
    }
}

TEST_F(EffectKeeperTest, formulasAreNamedByWhatIsSeenOfThem)
{
    step([&] {
        // The formula goes before the first word of the first line. The name of a paragraph's
        // effect is made of its text, in which the fraction shows as its two numbers.
        TxBeanGCPRange start { 0, 0 };
        ASSERT_EQ(S_OK, omath::MathEditor(shape->textFrame()).insert(start, QStringLiteral("1/2")));
    });
    EXPECT_EQ("1 2 one", getEffectTargetDisplayName(shape, timingOf(slide())->sequences[0].effects[0].target()).toStdString());
}

TEST_F(EffectKeeperTest, copiesMoveAsTheirOriginals)
{
    // Copied before the duplicate is made, so it holds one shape with three effects.
    const std::unique_ptr<QMimeData> copied = vynMimeData::copyOfShapes({ shape });
    zbase::tv_stdptr<vynoldapi::ShapeRange> copies;
    EXPECT_EQ(S_OK, face->Duplicate(copies.put()));
    EXPECT_EQ(paragraphs(), QStringLiteral("012012"));
    ShapeList added;
    step([&] { ASSERT_EQ(S_OK, pasteOntoPage(copied.get(), slide()->getShapeTree(), {}, &added)); });
    const auto &effects = timingOf(slide())->sequences[0].effects;
    // The original, the duplicate and the pasted one have three each. The last effect must be for
    // the last line of what was pasted.
    ASSERT_EQ(effects.size(), 9u);
    EXPECT_EQ(effects.back().shape(), added[0]->id());
    EXPECT_EQ(effects.back().target().firstParagraph, 2);
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(paragraphs(), QStringLiteral("012012"));
}

TEST_F(EffectKeeperTest, copiesWaitForAClickOnTheSameShapeOrItsCopy)
{
    const auto button = box();
    drawing::AbstractShape *const trigger = getCoreShapeOfApiShape(button.get());
    step([&] {
        KEzuOperation timing(slide());
        // Naming the first effect is enough: the three were made together and move to the trigger
        // together. The slide's own sequence is then empty.
        timing.setTriggerShape(std::as_const(timing).sequences[0].effects[0].id(), trigger->id());
        timing.store();
    });
    const auto clicksOn = [](ISlide *page, const drawing::AbstractShape *shape) {
        for (const KEzuSequence &sequence : timingOf(page)->sequences) {
            // No shape stands for a click on the slide itself, which has the trigger 0.
            if (sequence.trigger == (shape ? shape->id() : 0))
                return sequence.effects.size();
        }
        return size_t(0);
    };
    // One copy holds just the animated shape, the other the button that starts it as well.
    const auto alone = vynMimeData::copyOfShapes({ shape }), both = vynMimeData::copyOfShapes({ shape, trigger });
    zbase::tv_stdptr<ISlide> other;
    step([&] { ASSERT_EQ(S_OK, newSlide(slide()->getPresentation(), 1, oldapi::vyLayoutBlank, other.put())); });
    const size_t before = clicksOn(slide(), nullptr);
    ShapeList added;
    step([&] {
        ASSERT_EQ(S_OK, pasteOntoPage(alone.get(), slide()->getShapeTree(), {}, &added));
        ASSERT_EQ(S_OK, pasteOntoPage(both.get(), slide()->getShapeTree(), {}, &added));
        ASSERT_EQ(S_OK, pasteOntoPage(alone.get(), other->getShapeTree(), {}, &added));
    });
    // The list grows with each paste: one shape, then two, then one on the other slide.
    ASSERT_EQ(4, added.size());
    EXPECT_EQ(6u, clicksOn(slide(), trigger)) << "the copy comes with the same click";
    // Items 1 and 2 are the copied shape and the copied button. Which of them comes first doesn't
    // matter, as only the button has effects that wait for it.
    EXPECT_EQ(3u, clicksOn(slide(), added[1]) + clicksOn(slide(), added[2])) << "with one on the copied trigger";
    EXPECT_EQ(before, clicksOn(slide(), nullptr));
    EXPECT_EQ(3u, clicksOn(other.get(), nullptr)) << "where there is no trigger, any click will do";
}

TEST_F(EffectKeeperTest, whatIsCutAndPastedPlaysAsBefore)
{
    // One click on the button shows the list, lets the button go and brings the answer, as another button does.
    const auto button = box(), answer = box(300), other = box(400);
    button->put_Name(zbase::tv_bstr(QStringLiteral("button")).get());
    answer->put_Name(zbase::tv_bstr(QStringLiteral("answer")).get());
    face->put_Name(zbase::tv_bstr(QStringLiteral("list")).get());
    step([&] {
        KEzuOperation timing(slide());
        timing.setTriggerShape(std::as_const(timing).sequences[0].effects[0].id(), getCoreShapeOfApiShape(button.get())->id());
        // The button's exit and the answer's entrance each join the click on the button. A second
        // effect of both stays with a click on the slide.
        for (const auto &[made, kind] : { std::make_pair(button.get(), KEzuEffect::Exit), std::make_pair(answer.get(), KEzuEffect::Entrance) }) {
            const auto *entry = findEffectCatalogueEntry(kind, 10);
            timing.setTriggerShape(addPreset(&timing, getCoreShapeOfApiShape(made), *entry).front(), timing.sequences[1].trigger);
            timing.sequences[1].effects.back().setStart(KEzuEffect::WithPrevious);
            addPreset(&timing, getCoreShapeOfApiShape(made), *entry);
        }
        // The last of those is the answer's, and it goes to the other button. So the slide's own
        // sequence has the button's exit, the first button has the list, itself and the answer,
        // and the other one has the answer.
        timing.setTriggerShape(timing.sequences[0].effects.back().id(), getCoreShapeOfApiShape(other.get())->id());
        timing.store();
    });
    const auto order = [&] {
        // Told by names and not by ids, since pasted shapes are other objects. The map sorts by
        // the trigger's name, so clicks on the slide, which have an empty one, come first.
        QMap<QString, QString> effects; // by their trigger
        const auto nameOf = [&](unsigned id) { return id ? slide()->getShapeTree()->find(id)->getName() : QString(); };
        for (const KEzuSequence &sequence : timingOf(slide())->sequences) {
            for (const KEzuEffect &effect : sequence.effects)
                effects[nameOf(sequence.trigger)] += QStringLiteral(" %1%2-%3").arg(nameOf(effect.shape())).arg(effect.target().firstParagraph).arg(effect.start());
        }
        std::string told;
        for (auto each = effects.cbegin(); each != effects.cend(); ++each)
            told += each.key().toStdString() + ':' + each->toStdString() + '\n';
        return told;
    };
    const std::string before = order();
    const auto both = vynMimeData::copyOfShapes({ getCoreShapeOfApiShape(answer.get()), getCoreShapeOfApiShape(button.get()) });
    zbase::tv_stdptr<ISlide> elsewhere;
    step([&] {
        ShapeList added;
        ASSERT_EQ(S_OK, newSlide(slide()->getPresentation(), 1, oldapi::vyLayoutBlank, elsewhere.put()));
        ASSERT_EQ(S_OK, pasteOntoPage(both.get(), elsewhere->getShapeTree(), {}, &added));
    });
    EXPECT_EQ(1u, timingOf(elsewhere.get())->sequences[0].effects.size()) << "the button's own; the answer waits for it, though the other one stayed behind";
    const QStringList cases[] = { { "button" }, { "answer" }, { "list" }, { "answer", "button" }, { "list", "answer", "button" } };
    for (const QStringList &names : cases) {
        drawing::ShapeTree *tree = slide()->getShapeTree();
        // Shapes are looked up by name in each round, as earlier rounds have replaced some. They
        // are gathered before removing, which would shift the indices.
        ShapeList cut, added;
        for (int i = 0; i < tree->childCount(); ++i) {
            if (names.contains(tree->childAt(i)->getName()))
                cut.append(tree->childAt(i));
        }
        ASSERT_EQ(names.size(), cut.size());
        const auto data = vynMimeData::copyOfShapes({ cut.begin(), cut.end() });
        step([&] {
            for (drawing::AbstractShape *each : cut)
                tree->removeChild(each);
        });
        EXPECT_NE(before, order());
        // The first line is what clicks on the slide play, if there are any. When its button is
        // cut, the answer must not move there, because the other button still brings it.
        EXPECT_EQ(std::string::npos, order().substr(0, order().find('\n')).find("answer")) << "no click on the slide gives it away";
        // The cut shapes must find their way back between effects that stayed, and under the
        // triggers they had.
        step([&] { ASSERT_EQ(S_OK, pasteOntoPage(data.get(), slide()->getShapeTree(), {}, &added)); });
        EXPECT_EQ(before, order()) << names.join(' ').toStdString();
        // Holds the state before the second paste, to compare the ids position by position. Had
        // the other copy been put in between, they would shift.
        const auto once = timingOf(slide());
        step([&] { ASSERT_EQ(S_OK, pasteOntoPage(data.get(), slide()->getShapeTree(), {}, &added)); });
        const auto twice = timingOf(slide());
        for (size_t i = 0; i < once->sequences.size(); ++i) {
            for (size_t j = 0; j < once->sequences[i].effects.size(); ++j)
                EXPECT_EQ(once->sequences[i].effects[j].id(), twice->sequences[i].effects[j].id()) << "another copy comes behind the first one";
        }
        // Takes back just the second copy, so the next round begins with the order that this one
        // did.
        presentation->undo().Undo(0, 1);
    }
}

TEST_F(EffectKeeperTest, paintedEffectsFitTheOtherText)
{
    const auto plain = box();
    drawing::AbstractShape *star = getCoreShapeOfApiShape(plain.get());
    KEzuOperation timing(slide());
    // The box has no text yet, so the three effects of the lines come down to a single one for the
    // whole box: 3 + 1 = 4.
    EXPECT_EQ(3, paintEffects(timing, shape->id(), &timing, star));
    ASSERT_EQ(4u, timing.sequences[0].effects.size());
    EXPECT_TRUE(timing.sequences[0].effects.back().target().isWhole());
    star->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"one\rtwo", 7, nullptr, 0);
    auto &effects = timing.sequences[0].effects;
    std::swap(effects[2], effects[3]); // another one follows
    const int last = effects.back().id();
    // The box now has text, so its one effect is replaced by three: itself and its two lines. They
    // take the old place at 2, 3 and 4, which gives 3 + 3 = 6.
    paintEffects(timing, shape->id(), &timing, star);
    ASSERT_EQ(6u, effects.size()) << "the box and two lines in place of what it had";
    EXPECT_EQ(1, effects[4].target().firstParagraph);
    EXPECT_EQ(last, effects.back().id()) << "it would come too early";
}
