#include "core/base/strings.h"
#include "core/chart/markup_node.h"
#include "core/layer/format_guard.h"
#include "core/markup/dml.h"
#include "core/markup/xml_reader.h"
#include "core/smartart/data_model.h"
#include "modules/pptxrw/small_file_for_tests.h"
#include "vyn/automation/shapes/arrange.h"
#include "vyn/automation/shapes/diagrams.h"
#include "vyn/io/filters/presentation_module.h"
#include "vyn/io/import/whole_links.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/shapes/shape_type.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"

#include <QTextCodec>

using namespace pptxrw_test;

/// macro: what a shape beside the control runs; words: of the control; hasForms: the shape comes in several, for newer and older programs;
/// pictures: how the control tells its own.
static QByteArray deckWithControl(const char *macro = "", const char *words = "", bool hasForms = false, const char *pictures = "%1")
{
    // Alternatives with nothing but a fallback, so that the link in the shape is found only by
    // looking into them.
    const QString forms = hasForms ? QStringLiteral("<mc:AlternateContent xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\"><mc:Fallback>%1"
                                                    "</mc:Fallback></mc:AlternateContent>") : QStringLiteral("%1");
    // The first place takes the number in the old drawing, the second the picture. Below, the
    // choice gets only the number and the fallback only the picture, so the two forms of one
    // control differ.
    const QString control = QStringLiteral(
        "<p:control n:made=\"1\" %1name=\"TextBox1\" r:id=\"rId2\" imgW=\"100\" imgH=\"50\">%2</p:control>");
    const QString action = QStringLiteral("<a:hlinkClick r:id=\"\" action=\"ppaction://macro?name=") + macro + "\"/>";
    // The words go into the attribute unescaped, which lets a test pass a character reference and
    // have it read as a character.
    const QString picture = QStringLiteral(
        "<p:pic><p:nvPicPr><p:cNvPr id=\"0\" name=\"\" descr=\"") + words + "\"/><p:cNvPicPr/><p:nvPr/></p:nvPicPr><p:blipFill><a:blip r:embed=\"rId3\"/>"
        "<a:stretch><a:fillRect/></a:stretch></p:blipFill><p:spPr><a:xfrm><a:off x=\"100\" y=\"200\"/><a:ext cx=\"3000\" cy=\"4000\"/>"
        "</a:xfrm><a:prstGeom prst=\"rect\"><a:avLst/></a:prstGeom></p:spPr></p:pic>";
    const QString controls = "<p:controls><mc:AlternateContent xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\" xmlns:n=\"urn:n\" mc:Ignorable=\"n\">"
                             "<mc:Choice xmlns:v=\"urn:schemas-microsoft-com:vml\" Requires=\"v\">"
        + control.arg("spid=\"1026\" ", {}) + "</mc:Choice><mc:Fallback>" + control.arg(QString(), QString(pictures).arg(picture))
        + "</mc:Fallback></mc:AlternateContent></p:controls>";
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
    file.add("ppt/main.xml", "presentation.main",
        "<p:presentation><p:sldMasterIdLst><p:sldMasterId id=\"2147483648\" r:id=\"rId1\"/></p:sldMasterIdLst>"
        "<p:sldIdLst><p:sldId id=\"256\" r:id=\"rId2\"/></p:sldIdLst><p:sldSz cx=\"9144000\" cy=\"6858000\"/>"
        "<p:notesSz cx=\"6858000\" cy=\"9144000\"/></p:presentation>",
        { { "slideMaster", "ppt/master.xml" }, { "slide", "ppt/s1.xml" } });
    file.add("ppt/master.xml", "slideMaster",
        page("sldMaster", {}, "<p:sldLayoutIdLst><p:sldLayoutId id=\"2147483649\" r:id=\"rId1\"/></p:sldLayoutIdLst>"),
        { { "slideLayout", "ppt/layout.xml" } });
    file.add("ppt/layout.xml", "slideLayout", page("sldLayout", {}), { { "slideMaster", "ppt/master.xml" } });
    // The order of the relationships counts: the markup above asks for the control as rId2 and for
    // its picture as rId3, with the layout before them.
    file.add("ppt/s1.xml", "slide", "<p:sld><p:cSld><p:spTree>" + forms.arg(box(2, {}, action)) + "</p:spTree>" + controls + "</p:cSld></p:sld>",
        { { "slideLayout", "ppt/layout.xml" }, { "control", "ppt/activeX/activeX1.xml" }, { "image", "ppt/media/image1.png" } });
    // A test counts the parts with exactly this content to see how many controls a saved file has.
    file.addPlain("ppt/activeX/activeX1.xml", "the control");
    file.addPlain("ppt/media/image1.png",
        QByteArray::fromBase64("iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=="));
    return file.bytes();
}

TEST(Controls, areNamedPicturesThatStayControls)
{
    // Once the neighbour moves and once the control does. Both make the slide be written again,
    // but only the second changes the control's digest.
    for (const bool isMoved : { false, true }) {
        TestPresentation presentation;
        ASSERT_EQ(S_OK, readBytes(presentation, deckWithControl()));
        VynShapeTree *page = presentation.document->slides()->item(0)->getShapeTree();
        ASSERT_EQ(page->childCount(), 2);
        drawing::AbstractShape *control = page->childAt(1);
        EXPECT_EQ(control->nameValue(), "TextBox1");
        EXPECT_EQ(shapeTypeOf(control), oldapi::zavOleControlObject);
        EXPECT_EQ(control->extents(), QSizeF(3000, 4000));
        // The slide has to be written anew.
        (isMoved ? control : page->childAt(0))->setOffset({ 700, 800 });
        const QByteArray saved = savedBytes(presentation);
        const auto package = opc::Package::fromBytes(saved);
        ASSERT_TRUE(package);
        QByteArray slide; // with the marks of another program, which may be left out
        // The slide is found by what it holds, as its part may have another name after saving.
        for (const QString &part : package->partNames()) {
            if (package->read(part).contains("<p:controls"))
                slide = package->read(part);
        }
        // The unmoved control goes out with the alternatives it came with, number included. The
        // moved one is rebuilt from the form with the picture, and its number is taken away.
        EXPECT_EQ(slide.contains("spid=\"1026\""), !isMoved) << "the old drawing has it where it was";
        EXPECT_EQ(slide.count("<p:pic>"), 1) << "it isn't a picture beside itself";
        EXPECT_TRUE(xml::isReadable(slide)) << slide.constData();
        TestPresentation again;
        ASSERT_EQ(S_OK, readBytes(again, saved));
        page = again.document->slides()->item(0)->getShapeTree();
        ASSERT_EQ(page->childCount(), 2);
        EXPECT_EQ(shapeTypeOf(page->childAt(1)), oldapi::zavOleControlObject);
        // An unmoved control has to keep the place that its picture had in the file, 100 and 200,
        // whichever way it was written.
        EXPECT_EQ(page->childAt(1)->offset(), isMoved ? QPointF(700, 800) : QPointF(100, 200));
    }
}

TEST(Controls, showThePictureThatPeopleGiveThem)
{
    TestPresentation presentation, again;
    ASSERT_EQ(S_OK, readBytes(presentation, deckWithControl()));
    drawing::AbstractShape *control = presentation->slides()->item(0)->getShapeTree()->childAt(1);
    drawing::Fill picture = control->picture();
    zbase::tv_stdptr<IKDrawingDataMgr> data;
    drawing::BlipAtomPtr other;
    presentation->getDrawingDataManager(data.put());
    ASSERT_EQ(S_OK, data->pictureStore()->create(BlipSvg, zbase::byteSource("<svg/>"), other.put()));
    picture.mutableBlip().setBlipAtom(other.get());
    // From here on the shape no longer matches its digest, so saving has to draw its picture anew
    // instead of giving back the kept markup.
    control->setPicture(picture);
    control->setDescription(QStringLiteral("new words"));
    control->setHidden(true); // which other programs are told in two forms
    zbase::tv_stdptr<IKTags> tags;
    ASSERT_EQ(S_OK, control->GetTags(tags.put(), 1));
    tags->setValue("KIND", "plan");
    ASSERT_EQ(S_OK, readBytes(again, savedBytes(presentation)));
    // The pointer now leads into the second presentation, so the checks below see only what went
    // through the file.
    control = again->slides()->item(0)->getShapeTree()->childAt(1);
    EXPECT_EQ(control->picture().blip().blipAtom()->source()->read(), "<svg/>");
    EXPECT_EQ(control->description(), "new words");
    EXPECT_TRUE(control->isHidden());
    ASSERT_EQ(S_OK, control->GetTags(tags.put(), 0));
    EXPECT_EQ(tags->value("KIND"), "plan");
    EXPECT_TRUE(control->isControlShape());
}

// Files list them behind all shapes: a photo that is one covered what people had written on it.
TEST(Controls, stayBelowWhatLiesOnThem)
{
    TestPresentation presentation, again, third;
    ASSERT_EQ(S_OK, readBytes(presentation, deckWithControl()));
    // The control now lies below the text, at 0. The file still lists it behind the shapes, so
    // only the number written with it can bring it back down.
    presentation->slides()->item(0)->getShapeTree()->moveChild(1, 0);
    ASSERT_EQ(S_OK, readBytes(again, savedBytes(presentation)));
    VynShapeTree *page = again->slides()->item(0)->getShapeTree();
    EXPECT_TRUE(page->childAt(0)->isControlShape());
    // On top again it needs no number. Were the old "0" left in its markup, the third reading
    // would put it below the text once more.
    page->moveChild(0, 1);
    ASSERT_EQ(S_OK, readBytes(third, savedBytes(again)));
    EXPECT_TRUE(third->slides()->item(0)->getShapeTree()->childAt(1)->isControlShape());
}

// A photo told in alternatives covered what people wrote on it, and one told twice came back when it was deleted.
TEST(Controls, areOnlyWhatIsSeenHoweverTheirPictureIsTold)
{
    // The first case has one picture once the alternatives are resolved, so it makes a control.
    // The other two have a pair, told plainly or within alternatives, and become two ordinary
    // pictures without a control.
    const struct { const char *pictures; int count; bool isControl; } cases[] = {
        { "<mc:AlternateContent><mc:Choice Requires=\"v\" xmlns:v=\"urn:x\"/><mc:Fallback>%1</mc:Fallback></mc:AlternateContent>", 1, true },
        { "%1%1", 2, false },
        { "<mc:AlternateContent><mc:Fallback>%1%1</mc:Fallback></mc:AlternateContent>", 2, false },
    };
    for (const auto &each : cases) {
        TestPresentation presentation, again, third;
        ASSERT_EQ(S_OK, readBytes(presentation, deckWithControl("", "", false, each.pictures)));
        VynShapeTree *page = presentation->slides()->item(0)->getShapeTree();
        // The one besides is the shape next to the control, which lies first as long as nobody
        // moves it.
        ASSERT_EQ(1 + each.count, page->childCount()) << each.pictures;
        EXPECT_EQ(each.isControl, page->childAt(1)->isControlShape()) << each.pictures;
        const QString words = page->childAt(0)->nameValue();
        // Puts the ordinary shape on top. For the true control this needs a number in the file,
        // for ordinary pictures the order of the shapes is enough.
        page->moveChild(0, each.count);
        ASSERT_EQ(S_OK, readBytes(again, savedBytes(presentation)));
        page = again->slides()->item(0)->getShapeTree();
        ASSERT_EQ(1 + each.count, page->childCount()) << each.pictures;
        EXPECT_EQ(words, page->childAt(each.count)->nameValue()) << each.pictures;
        // Taking the first one each time removes just the pictures: the rest moves down by one,
        // and the ordinary shape is the last.
        for (int i = 0; i < each.count; ++i)
            page->removeChild(page->childAt(0));
        ASSERT_EQ(S_OK, readBytes(third, savedBytes(again)));
        // Had the page kept the control's markup besides its pictures, they would be here again.
        EXPECT_EQ(1, third->slides()->item(0)->getShapeTree()->childCount()) << each.pictures;
    }
}

TEST(Controls, copiesHaveContentsOfTheirOwn)
{
    TestPresentation presentation;
    ASSERT_EQ(S_OK, readBytes(presentation, deckWithControl()));
    VynShapeTree *page = presentation.document->slides()->item(0)->getShapeTree();
    ASSERT_EQ(page->childCount(), 2);
    ASSERT_TRUE(duplicateShape(page->childAt(1), 0));
    const auto package = opc::Package::fromBytes(savedBytes(presentation));
    ASSERT_TRUE(package);
    int controls = 0;
    // Adds one for a part whose whole content is that of the control, so a copy that shared the
    // part would leave the sum at 1.
    for (const QString &part : package->partNames())
        controls += package->read(part) == "the control";
    EXPECT_EQ(controls, 2) << "what another program changes in one isn't changed in both";
}

TEST(Controls, askBeforeTheyRunMacrosOfAnotherPresentation)
{
    const QString macros = QStringLiteral("function TextBox1_Click() { }");
    // The presentation has its macros either before the file is read or only afterwards. The mark
    // must be there in both cases, as people may add a macro of a fitting name later.
    for (const bool isLater : { false, true }) {
        TestPresentation presentation, again;
        {
            const TestStep step(presentation);
            ASSERT_EQ(S_OK, setMacros(presentation.document.get(), isLater ? QString() : macros));
            // Lives only as long as this block, so that duplicating and saving happen without it
            // and the mark has to come from the shape.
            const WholeLinks fromElsewhere(presentation.document.get(), { true });
            ASSERT_EQ(S_OK, readBytes(presentation, deckWithControl("", "urn:vyn:guest:"))); // as if it had a mark that says nothing
        }
        ASSERT_TRUE(duplicateShape(presentation->slides()->item(0)->getShapeTree()->childAt(1), 0));
        ASSERT_EQ(S_OK, readBytes(again, savedBytes(presentation)));
        // Checked in the open presentation and in the one read from its file, since the mark has
        // to survive both the copying and the saving.
        for (TestPresentation *each : { &presentation, &again }) {
            const TestStep step(*each);
            setMacros(each->document.get(), macros);
            const VynShapeTree *page = each->document->slides()->item(0)->getShapeTree();
            ASSERT_EQ(3, page->childCount());
            // The control and its copy; 0 is the ordinary shape. Both still lead to the macro
            // named after TextBox1, with the mark "*!" before it.
            for (const int control : { 1, 2 })
                EXPECT_EQ("*!TextBox1_Click", macroOfControl(page->childAt(control)).toStdString()) << isLater << control;
            EXPECT_EQ("TextBox1", page->childAt(1)->nameValue().toStdString()) << "macros find it by that";
        }
    }
}

TEST(Controls, copiedWithoutTheirPageAskBeforeTheyRunMacrosOfPeople)
{
    TestPresentation presentation;
    const TestStep step(presentation);
    ASSERT_EQ(S_OK, readBytes(presentation, deckWithControl()));
    ISlide *page = presentation->slides()->item(0), *other = presentation.addSlide(presentation.addLayout(presentation.addMaster()));
    const QString macros = QStringLiteral("function TextBox1_Click() { }");
    // The document and the page both get the macro, so that the name leads to something wherever
    // it is looked for.
    ASSERT_TRUE(setMacros(presentation.document.get(), macros) == S_OK && setMacros(page, macros) == S_OK);
    // The order matters: the page is marked in the second pass and nothing takes that back, so the
    // pass without a mark has to come first.
    for (const bool cameAlong : { false, true }) {
        if (cameAlong)
            markArrival(page);
        zbase::tv_stdptr<IStream> stream;
        ShapePointers added;
        _XCreateFastStreamSpecial(stream.put());
        // Only the control is exported, not its page. What is known of the page's arrival must
        // therefore travel with the shape, or the other slide would run the macro unmarked.
        ASSERT_EQ(S_OK, exportShapes(stream.get(), { page->getShapeTree()->childAt(1) }));
        ASSERT_EQ(S_OK, importShapes(stream.get(), other->getShapeTree(), &added));
        ASSERT_EQ(1u, added.size());
        EXPECT_EQ(macroOfControl(added.front()), cameAlong ? "*!TextBox1_Click" : "TextBox1_Click");
    }
}

TEST(Controls, stayPicturesWhereNobodyElseReadsTheirMarkup)
{
    for (const bool isOwn : { true, false }) {
        TestPresentation presentation;
        const TestStep step(presentation);
        const WholeLinks comes(presentation.document.get(), { !isOwn });
        // The description refers to a character that XML doesn't allow. A control whose markup
        // can't be read again is not kept as one, and its picture remains an ordinary shape,
        // whoever made the file.
        ASSERT_EQ(S_OK, readBytes(presentation, deckWithControl("", "&#1;")));
        EXPECT_FALSE(presentation.document->slides()->item(0)->getShapeTree()->childAt(1)->isControlShape());
    }
}

// "Ne%78t" was no macro that a guard knew, and "Next" for the next opening.
TEST(Buttons, nameTheSameMacroInEachFile)
{
    // Each name has to come back letter by letter. Read without escaping, "Ne%78t" would turn into
    // "Next", and "Ne%2578t" into "Ne%78t" and then "Next" at the opening after that.
    for (const char *macro : { "Next", "Tools & more.js!Next", "Ne%78t", "Ne%2578t", "100%.js!a=b+c" })
        EXPECT_EQ(macro, macroOfAction(actionOfMacro(macro)).toStdString());
}

TEST(Buttons, ofAnotherPresentationNameNoMacroOnceTheyAreOpenedAgain)
{
    // A plain name, one with an escaped "&", one with a character that XML doesn't allow, and a
    // plain one in a shape that comes in alternatives. None of them may turn into the bare name of
    // the existing macro.
    for (const auto &[macro, hasForms] : { std::pair("Next", false), { "Next%26x", false }, { "Next&#xFFFF;", false }, { "Next", true } }) {
        TestPresentation presentation, again;
        {
            const TestStep step(presentation);
            ASSERT_EQ(S_OK, setMacros(presentation.document.get(), QStringLiteral("function Next() { }")));
            const WholeLinks fromElsewhere(presentation.document.get(), { true });
            ASSERT_EQ(S_OK, readBytes(presentation, deckWithControl(macro, "", hasForms)));
        }
        ASSERT_EQ(S_OK, readBytes(again, savedBytes(presentation)));
        const auto data = zbase::queryInterface<IKPresClientData>(again.document->slides()->item(0)->getShapeTree()->childAt(0)->GetClientData());
        zbase::tv_stdptr<IKActionSettingsImpl> actions;
        zbase::tv_stdptr<IKActionSettingImpl> click;
        ASSERT_TRUE(data && SUCCEEDED(data->getActionSettings(actions.put())) && SUCCEEDED(actions->GetItem(IKActionSettingsImpl::MouseClick, click.put())));
        // Asks only that the bare name is gone. What stands there instead may differ between the
        // cases.
        EXPECT_NE("Next", toQString(click->GetRun()).toStdString()) << macro << hasForms;
    }
}

static QByteArray deckWith(const QString &shape)
{
    // As little as a test of one shape needs: a presentation and a slide, without master or
    // layout.
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
    file.add("main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>", { { "slide", "slide.xml" } });
    file.add("slide.xml", "slide", page("sld", shape));
    return file.bytes();
}

/// The last point runs the macro, and has no shape in this layout.
static QByteArray deckWithDiagram()
{
    using namespace drawing::smartart;
    TestPresentation made;
    made.addSlide(made.addLayout(made.addMaster()));
    const TransactionLockGuard unrecorded(made.document.get(), true);
    DataModel model;
    // Five points, of which the last one, "e", gets the link. As the layout draws no shape for it,
    // the link lies only in the data of the diagram.
    model.setOutline({ { 0, "a", {} }, { 0, "b", {} }, { 0, "c", {} }, { 0, "d", {} }, { 0, "e", {} } });
    Element *words = model.root.children.back().point.child("dgm:t")->child("a:p")->child("a:r");
    // The properties of a run have to precede its text, hence they are put first and not at the
    // end.
    words->ensureFirst("a:rPr").children.emplace_back("a:hlinkClick", std::vector<std::pair<QByteArray, QString>> { { "r:id", "" }, { "action", "ppaction://macro?name=Next" } });
    const QRectF place(100, 100, 4000, 2000);
    makeDiagram(made->slides()->item(0)->getShapeTree(), QStringLiteral("urn:vyn:diagram:matrix"), &place, &model);
    return savedBytes(made);
}

/// What files keep unread may be read some day: another layout draws the point, another version knows the shape.
TEST(Buttons, ofAnotherPresentationAreMarkedWhereverTheFileKeepsThem)
{
    const QString button = box(2, {}, "<a:hlinkClick r:id=\"\" action=\"ppaction:&#47;/macro?name=Next\"/>");
    // The choice asks for a namespace that nobody knows, so the shape is read from the fallback
    // and the markup around it is kept.
    const QString space = "<mc:AlternateContent xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\"><mc:Choice xmlns:u=\"urn:unknown\" Requires=\"u\"><u:x/></mc:Choice><mc:Fallback>";
    const auto standIn = [&](const QString &shape) { return deckWith(space + shape + "</mc:Fallback></mc:AlternateContent>"); };
    // In "tip" and "frame behind" a ">" within a value doesn't end the tag, and the frame already
    // there must give way to the mark, whether it stands before or behind the action and in
    // whichever quotes. In "quote" the frame is only text within the action, so it must not be
    // taken for an attribute.
    const std::pair<const char *, QByteArray> decks[] = { { "button", deckWith(button) }, { "stand-in", standIn(button) }, { "diagram", deckWithDiagram() },
        { "tip", standIn(box(2, {}, "<a:hlinkClick tgtFrame=\"_self\" tooltip=\"a < b > c\" action=\"ppaction://macro?name=Next\"/>")) },
        { "frame behind", standIn(box(2, {}, "<a:hlinkClick action='ppaction://macro?name=Next' tooltip='a < b > c' tgtFrame=\"_self\"/>")) },
        { "quote", standIn(box(2, {}, "<a:hlinkClick action='ppaction://macro?name=Next&apos; tgtFrame=&apos;_self'/>")) },
        { "same number", standIn(box(2, {}, "<a:oOLE9L#hXR)[W action=\"ppaction://macro?name=Next\"/>")) } };
    for (const auto &[name, bytes] : decks) {
        for (const bool isCopied : { false, true }) {
            TestPresentation from, to;
            {
                const TestStep step(to);
                ASSERT_EQ(S_OK, setMacros(to.document.get(), QStringLiteral("function Next() { }")));
                // Either the file itself counts as another's, or it is opened as one's own and its
                // slide is then copied into this presentation. Links have to be marked on both
                // ways.
                const WholeLinks fromElsewhere(to.document.get(), { !isCopied });
                ASSERT_EQ(S_OK, readBytes(isCopied ? from : to, bytes));
                if (isCopied) {
                    ASSERT_EQ(S_OK, copySlide(from->slides()->item(0), to.addLayout(to.addMaster()), 0, zbase::tv_stdptr<ISlide>().put()));
                }
            }
            const auto saved = opc::Package::fromBytes(savedBytes(to));
            ASSERT_TRUE(saved);
            int64_t marked = 0;
            for (const QString &part : saved->partNames()) {
                xml::Reader reader(saved->read(part));
                if (!reader.readRoot())
                    continue;
                // Works on a copy of the reader, because the next check has to go through the same
                // part from its root again.
                const auto marks = xml::Reader(reader).valuesOf(xml::nameCode("hlinkClick"), xml::nameCode("tgtFrame"));
                const auto here = std::count(marks.begin(), marks.end(), "*!");
                // As many marks as links with an action, part by part, so that one left out can't
                // be made up for elsewhere.
                EXPECT_EQ(size_t(here), reader.valuesOf(xml::nameCode("hlinkClick"), xml::nameCode("action")).size()) << name << isCopied << part.toStdString();
                marked += here;
            }
            // Without this a file that had lost its links would pass, as none equals none.
            EXPECT_GT(marked, 0) << name << isCopied;
        }
    }
}

TEST(Buttons, ofAnotherPresentationAreMarkedWhateverLettersTheFileUses)
{
    const QString link = QStringLiteral("<a:hlinkClick xmlns:a=\"urn:a\" action=\"ppaction://macro?name=Next\"/>");
    const QTextCodec *wide = QTextCodec::codecForName("UTF-16LE");
    // Without a header from the codec, since the test puts the byte order mark in front itself.
    // The state lives until the end of the expression, which is long enough for the call.
    const auto widened = [&](const QString &text) { return wide->fromUnicode(text.constData(), text.size(), std::make_unique<QTextCodec::ConverterState>(QTextCodec::IgnoreHeader).get()); };
    // The blanks push the link beyond a look at the beginning only. In the wide one a zero byte
    // follows each letter, so a search for its name in plain bytes finds nothing.
    const std::pair<const char *, QByteArray> parts[] = { { "blanks", QByteArray(100000, ' ') + link.toUtf8() }, { "wide", "\xFF\xFE" + widened(link) },
        // Were the first one taken out, the second one would hide what was seen.
        { "two declarations", "<?xml version=\"1.0\" encoding=\"latin1\"?><?xml version=\"1.0\" encoding=\"utf-16\"?>" + link.toUtf8() } };
    TestPresentation presentation;
    const TestStep step(presentation);
    ASSERT_EQ(S_OK, readBytes(presentation, deckWith(box(2, {}))));
    drawing::AbstractShape *shape = presentation->slides()->item(0)->getShapeTree()->childAt(0);
    for (const auto &[name, bytes] : parts) {
        zav::RawParts kept;
        kept.append({ QStringLiteral("graphicData#1"), QStringLiteral("x"), {}, zbase::byteSource(bytes) });
        shape->setRawParts(kept);
        // True tells that something was marked; the next lines make sure that the part still reads
        // as XML with the mark on its root.
        EXPECT_TRUE(markKeptMacros(shape, {})) << name;
        xml::Reader reader(shape->rawParts().parts().front().bytes->read());
        EXPECT_TRUE(reader.readRoot() && reader.string(xml::nameCode("tgtFrame")) == "*!") << name;
    }
}

// Five objects that shared some files held the window for as long as a thousand with files of their own.
TEST(Buttons, areLookedForOnceInFilesThatManyShapesShare)
{
    // Counts how often somebody asks for its content. Both objects below have the same size and
    // checksum, so these can't tell one from the other.
    struct Counted final : zbase::ByteSource {
        int64_t size() const override { return bytes.size(); }
        uint32_t checksum() const override { return 1; }
        QByteArray read() const override { return ++reads, bytes; }
        const QByteArray bytes = "<a/>";
        mutable int reads = 0;
    };
    TestPresentation presentation;
    const TestStep step(presentation);
    ASSERT_EQ(S_OK, readBytes(presentation, deckWith(box(2, {}))));
    drawing::AbstractShape *shape = presentation->slides()->item(0)->getShapeTree()->childAt(0);
    const auto one = std::make_shared<Counted>(), other = std::make_shared<Counted>();
    int first = 0;
    // New raw parts in each round, but with the same two sources, as when several shapes share
    // files.
    for (int i = 0; i < 3; ++i) {
        zav::RawParts kept;
        kept.append({ QStringLiteral("graphicData#1"), QStringLiteral("x"), {}, one });
        kept.append({ QStringLiteral("graphicData#2"), QStringLiteral("x"), {}, other });
        shape->setRawParts(kept);
        EXPECT_FALSE(markKeptMacros(shape, {}));
        // Remembers the count after the first round only. If that is 2, it still has to be 2 after
        // the third and not 6.
        first = i ? first : one->reads + other->reads;
    }
    EXPECT_EQ(first, one->reads + other->reads);
}

TEST(Buttons, ofDiagramsAndChartsAreNotMadeByADocumentType)
{
    using xml::Element;
    // Shows that the parser does report children of plain markup; otherwise finding none below
    // would say nothing.
    EXPECT_EQ(1u, Element::parse("<a><b/></a>").children.size());
    const QByteArray hidden = "<!DOCTYPE a [<!ENTITY link '<b/>'>]><a>&link;</a>";
    // The same document type once in plain letters and once in UTF-16, where a search for its
    // bytes would miss it.
    for (const QByteArray &markup : { hidden, QTextCodec::codecForName("UTF-16")->fromUnicode(QString::fromLatin1(hidden)) }) {
        EXPECT_TRUE(Element::parse(markup).children.empty()) << "no guard sees them";
        // Where the one parser gives an element without children, the other gives nothing at all,
        // so callers have to expect null.
        EXPECT_FALSE(chart::Node::parse(markup));
    }
}
