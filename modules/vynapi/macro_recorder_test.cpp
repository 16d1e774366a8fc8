/*
 * Checks that macros written by the recorder do the same work again. A test prepares a
 * presentation, starts recording, changes something by script, command, dialog, typing or a bare
 * undo step, and takes the text when it stops. That text is compared with expected lines, or run
 * again after an undo or in a new presentation, where saved files or exported pictures must come
 * out alike. What is prepared before recording starts doesn't belong to the macro, so a replay
 * elsewhere needs the same preparation first. The fixture's helpers work on whichever presentation
 * its member points to.
 */
#include "core/api/enums.h"
#include "core/app/dialog/message_box.h"
#include "core/base/module_loader.h"
#include "core/base/units.h"
#include "core/drawing/effect.h"
#include "core/drawing/fill.h"
#include "core/drawing/outline.h"
#include "core/drawing/picture_tools.h"
#include "core/layer/command_ids.h"
#include "core/store/trans_guard.h"
#include "core/text/text_target.h"
#include "vyn/api/interfaces/macros.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/automation/shapes/arrange.h"
#include "vyn/commands/edit/find.h"
#include "vyn/io/compare/comparers.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/shell/window/window_for_tests.h"

#include <QDialog>
#include <QDir>
#include <QImage>

#include <gtest/gtest.h>

using zbase::tv_stdptr;

namespace {

// Scripts reach their target as Application.ActivePresentation, the C++ helpers through the member
// presentation. Both must mean the same one, or a test would change one presentation and check
// another.
struct Recorder : WindowTest {
    // Both numbers count from 1, unlike childAt() in drag(). The result of Item() isn't checked
    // here, so a caller that isn't sure of the shape has to test the pointer, as the long row of
    // commands does.
    tv_stdptr<vynoldapi::Shape> shape(int slide, int number)
    {
        tv_stdptr<vynoldapi::Shape> found;
        const auto shapes = shapesOf(presentation, slide);
        shapes->Item(KVariant(number), found.put());
        return found;
    }
    // Loads the text as a macro project, then calls one function of it without arguments. A macro
    // that doesn't parse fails at load(), one that throws at run(); tests use the latter and let
    // scripts throw when a check fails. The ASSERT leaves only this helper, so the test itself
    // goes on after a failed load.
    void run(const QString &function, const QString &text)
    {
        tv_stdptr<IKMacroProject> project;
        QString problem;
        ASSERT_EQ(S_OK, engine->load(Gate::ask(Asker::people(), Wish::RunMacros, text), Asker::people(), QStringLiteral("test"), {}, project.put(), &problem));
        EXPECT_EQ(S_OK, project->run(function, nullptr, nullptr, &problem)) << qPrintable(problem + text);
    }
    /// What its file holds.
    void reread(OpenFreePresentationFileHelper *copy)
    {
        // The path is the same for each copy, so a second call writes over the first file. That
        // works because the copy is read into its own helper at once, before anybody saves again.
        const QString path = program->file("copy.pptx");
        ASSERT_EQ(S_OK, presentation->SaveCopyAs(zbase::tv_bstr(path).get(), KVariant(), oldapi::zavTriStateMixed));
        ASSERT_EQ(S_OK, copy->read(path, nullptr));
    }
    QImage picture()
    {
        // The export runs as a macro of its own. It is called after stopRecording(), so that it
        // can't get into the text under test, and the image is loaded right away, as the next call
        // writes to the same file.
        const QString path = program->file("slide.png");
        run(QStringLiteral("f"), QStringLiteral("function f() { Application.ActivePresentation.Slides(1).Export('%1', 'PNG') }").arg(path));
        return QImage(path);
    }
    /// As the mouse does it: no member of an automation object.
    void drag(int number, double emu)
    {
        // The change goes straight to the model within an undo step, so there is no member call
        // that could be written down. The recorder has to find out from the shape itself what
        // became different.
        KTransToolGuard step(&presentation->undo(), QStringLiteral("Move"));
        // Counts from 0: drag(0, ...) moves the shape that shape(1, 1) returns.
        drawing::AbstractShape *moved = presentation->coreDocument()->slides()->item(0)->getShapeTree()->childAt(number);
        moved->setOffset(moved->offset() + QPointF(emu, 0));
        step.done = 1;
    }

    // Tests that replay in a new presentation point this to it, and from then on run(), reread()
    // and the undo calls concern the new one.
    KVPresentation *presentation = second;
    // Must stay above engine: members are initialized in the order of their declaration, and
    // engine is resolved from this module.
    KModule module { QStringLiteral("vynapi") };
    IKMacroEngine *engine = module.resolve<VynMacroEngineFunction>("VynMacroEngine")();
};

}

// Compares the whole text, so a line too many fails as well. One change of each kind is made: a
// member call, a move without a call, a command, a command that leaves no line, and a change that
// is undone.
TEST_F(Recorder, writesWhatDoesTheSameAgain)
{
    ASSERT_EQ(S_OK, engine->startRecording());
    shape(1, 1)->put_Left(77);
    // 127000 EMU are 10 points at 12700 each, so Left goes from 77 to 87. The macro gets the new
    // position, not the distance.
    drag(0, 127000);
    // Commands work on what is selected, so the macro needs a Select() line before runCommand();
    // the member calls above name their object and need none.
    EXPECT_EQ(S_OK, runCommand(CommandCall::here(CmdHideSlide)));
    EXPECT_EQ(S_OK, runCommand(CommandCall::here(CmdSlideTransition))) << "a pane is no work";
    shape(1, 1)->put_Top(5);
    // Takes back Top = 5 while still recording, so its line must be gone from the text.
    presentation->Undo(1);
    const QString text = engine->stopRecording(QStringLiteral("Recorded"));
    EXPECT_EQ("function Recorded()\n{\n    const deck = Application.ActivePresentation;\n"
              "    deck.Slides(1).Shapes.Title.Left = 77;\n"
              "    deck.Slides(1).Shapes.Title.Left = 87;\n"
              "    deck.Slides(1).Select();\n    runCommand(\"HideSlide\");\n}\n",
        text.toStdString());

    // The same file comes out.
    OpenFreePresentationFileHelper recorded, repeated;
    // Has to be read before the undo below, which takes away the state that the replay is compared
    // with.
    reread(&recorded);
    // 100 is far more than the steps made here, so the presentation is back where it was before
    // recording. Without this the macro would run on top of its own result, and hiding the slide
    // or moving the title might come out differently.
    presentation->Undo(100);
    run(QStringLiteral("Recorded"), text);
    reread(&repeated);
    EXPECT_EQ("", differences(recorded.document(), repeated.document()).toStdString());
}

// Runs commands one after the other, each on what the former ones left behind. A single command
// that is replayed wrongly shifts or changes what the later ones find, and the files differ in the
// end.
TEST_F(Recorder, aLongRowOfCommandsComesOutTheSame)
{
    // The numbers are positions at the time of the step, not fixed shapes. The box is 3 and its
    // duplicate 4; once CmdSendToBack has put the duplicate behind the others it is 1, so the font
    // commands after that change the duplicate and not the title. Inserting or reordering entries
    // changes what later numbers mean.
    const struct {
        int shape; ///< that is selected first; 0: the slide
        ULONG command;
        QVariant value;
    } row[] = { { 3, CmdBold, {} }, { 3, CmdFontSize, 30 }, { 3, CmdFormatAlignRight, {} }, { 3, CmdBullets, QStringLiteral("Wingdings 167") }, { 3, CmdNumbering, {} }, { 3, CmdRotateRight, {} }, { 3, CmdFlipHorizontal, {} },
        { 3, CmdDuplicate, {} }, { 4, CmdSendToBack, {} }, { 1, CmdIncreaseFontSize, {} }, { 1, CmdUnderline, {} }, { 1, CmdCopy, {} }, { 3, CmdPaste, {} },
        { 4, CmdDeleteObject, {} }, { 0, CmdDuplicateSlide, {} }, { 0, CmdNewSlide, {} }, { 0, CmdHideSlide, {} }, { 0, CmdAddSection, {} } };
    // Makes the box that the row begins with. It is called once for the recording and once more
    // for the replay, because it happens outside of the macro.
    const auto prepare = [this] {
        run(QStringLiteral("f"), QStringLiteral(R"(function f()
            {
                const box = Application.ActivePresentation.Slides(1).Shapes.AddShape(1, 100, 100, 200, 80);
                box.Name = "Box";
                box.TextFrame.TextRange.Text = "Plans for 2027";
            })"));
    };
    prepare();
    ASSERT_EQ(S_OK, engine->startRecording());
    for (const auto &step : row) {
        // Names the command in the message when an expectation inside the loop fails.
        SCOPED_TRACE(commandInfo(step.command)->name);
        if (step.shape) {
            // The row deletes, pastes and reorders shapes, so a number may meet nothing if a
            // former command didn't do its work. Stop here rather than call through a null
            // pointer.
            ASSERT_TRUE(shape(1, step.shape));
            EXPECT_EQ(S_OK, shape(1, step.shape)->Select(KVariant()));
        } else {
            // Slide 1 is selected anew for each slide command, so CmdHideSlide and CmdAddSection
            // don't depend on which slide CmdDuplicateSlide or CmdNewSlide left selected.
            tv_stdptr<vynoldapi::Slides> slides;
            tv_stdptr<vynoldapi::_Slide> page;
            forScripts(presentation)->get_Slides(slides.put());
            slides->Item(KVariant(1), page.put());
            EXPECT_EQ(S_OK, page->Select());
        }
        // Lives in the loop body, as the call gets its address. Commands without a value get null
        // instead of a pointer to an empty one.
        CommandValue value(step.value);
        EXPECT_EQ(S_OK, runCommand(CommandCall::here(step.command, step.value.isValid() ? &value : nullptr)));
    }
    const QString text = engine->stopRecording(QStringLiteral("Recorded"));

    OpenFreePresentationFileHelper recorded, repeated;
    reread(&recorded);
    // A new presentation instead of an undo: the macro can't find anything left over from the
    // recording. It begins like the recorded one only after prepare() has run there, too.
    presentation = program->addPresentation();
    prepare();
    run(QStringLiteral("Recorded"), text);
    reread(&repeated);
    EXPECT_EQ("", differences(recorded.document(), repeated.document()).toStdString()) << qPrintable(text);
}

// The changes go to the model as a palette makes them, and the macro must say them in terms of
// automation members, whose colors and positions are counted differently.
TEST_F(Recorder, writesColorsOfPalettes)
{
    const QString title = QStringLiteral("deck.Slides(1).Shapes.Title");
    run(QStringLiteral("f"), QStringLiteral("function f() { const deck = Application.ActivePresentation; %1.TextFrame.TextRange.Text = 'Plans' }").arg(title));
    drawing::AbstractShape *shape = presentation->coreDocument()->slides()->item(0)->getShapeTree()->childAt(0);
    // One undo step for each change, so that the recorder sees three separate states. In a single
    // step the red fill would be replaced by no fill before it could be noticed.
    const auto color = [this](const std::function<void()> &change) {
        KTransToolGuard step(&presentation->undo(), QStringLiteral("Color"));
        change();
        step.done = 1;
    };
    ASSERT_EQ(S_OK, engine->startRecording());
    // Red is the highest byte here, 0xFF0000, but the lowest one in the RGB property of scripts,
    // therefore the line to expect says 255.
    color([&] { shape->setFill(drawing::Fill(drawing::Color::fromRgb(0xFF0000))); });
    color([&] {
        // The part starts at 1 counted from 0, which scripts call character 2: the "la" of "Plans"
        // becomes Characters(2, 2). Accent2 is 6 as an ObjectThemeColor.
        TextTarget({ wholeText(shape->textFrame()).part({ 1, 2 }) }).changeFonts([](IKTextFont *font, const TextPiece &) {
            return font->SetTextFill(drawing::Fill(drawing::Color(drawing::Color::Accent2)));
        });
    });
    color([&] { shape->setFill(drawing::Fill(drawing::Fill::No)); });
    const QString text = engine->stopRecording(QStringLiteral("Recorded"));
    for (const char *line : { ".Fill.ForeColor.RGB = 255", ".TextFrame2.TextRange.Characters(2, 2).Font.Fill.ForeColor.ObjectThemeColor = 6", ".Fill.Visible = 0" })
        EXPECT_TRUE(text.contains(title + QLatin1String(line))) << line << qPrintable(text);
    // Three lines of head (function, brace, deck), one for each of the three changes and the
    // closing brace make 7. More would mean that a change was written twice or with needless
    // lines.
    EXPECT_EQ(7, text.count(QLatin1Char('\n'))) << qPrintable(text);
}

// Compares pictures instead of lines, because a look may be written in several ways that are
// equally right.
TEST_F(Recorder, writesOutlinesAndEffectsOfGalleries)
{
    const QString begin = QStringLiteral("function f() { const box = Application.ActivePresentation.Slides(1).Shapes(1); ");
    run(QStringLiteral("f"), begin + QStringLiteral("box.TextFrame.TextRange.Text = 'Plans' }"));
    drawing::AbstractShape *shape = presentation->coreDocument()->slides()->item(0)->getShapeTree()->childAt(0);
    // Glow and shadow differ in kind, size and color, so that losing or mixing up any of them
    // shows in the picture.
    const auto effects = [] {
        drawing::EffectList all;
        all.mutableGlow().radius = 8 * EmuPerPoint;
        all.mutableGlow().color = drawing::Color(drawing::Color::Accent2);
        all.mutableOuterShadow().distance = 5 * EmuPerPoint;
        all.mutableOuterShadow().color = drawing::Color::fromRgb(0x0000FF);
        return all;
    };
    const auto outline = [](double points) {
        drawing::Outline line;
        line.setFill(drawing::Fill(drawing::Color::fromRgb(0xFF0000)));
        line.setWidth(points * EmuPerPoint);
        return line;
    };
    // The order matters. Each round ends with the replayed macro in effect, so the third change
    // finds the glow and shadow of the second to take away. Put first, it would have nothing to
    // remove, and the picture before and after might be the same.
    const std::function<void()> changes[] = {
        [&] { shape->setOutline(outline(4.5)); },
        [&] { shape->setEffects(effects()); },
        [&] { shape->setEffects(drawing::EffectList::defaultEffect()); },
        [&] {
            TextTarget({ wholeText(shape->textFrame()).part({ 1, 2 }) }).changeFonts([&](IKTextFont *font, const TextPiece &) {
                font->SetTextEffects(effects());
                return font->SetTextOutline(outline(1.5));
            });
        },
    };
    for (const auto &change : changes) {
        ASSERT_EQ(S_OK, engine->startRecording());
        {
            // The block closes the step before recording stops, so the change is complete when the
            // text is taken.
            KTransToolGuard step(&presentation->undo(), QStringLiteral("Look"));
            change();
            step.done = 1;
        }
        const QString text = engine->stopRecording(QStringLiteral("Recorded"));
        const QImage recorded = picture();
        // Takes back the one step of the change. It relies on picture() making no undo step of its
        // own by its export.
        presentation->Undo(1);
        // Makes sure that the change can be seen at all. Otherwise a macro that does nothing would
        // pass the comparison below.
        EXPECT_NE(recorded, picture());
        run(QStringLiteral("Recorded"), text);
        EXPECT_EQ(recorded, picture()) << qPrintable(text);
    }
}

// Groups several calls in one script transaction, so the lines can't be copies of the calls and
// have to come from what the slide shows afterwards.
TEST_F(Recorder, writesWhatGalleriesDoToSlides)
{
    // As galleries do it: within a step of their own, which tells nothing of its calls.
    const QString script = QStringLiteral(R"(function f()
        {
            const deck = Application.ActivePresentation, slide = deck.Slides(1);
            deck.BeginScriptTransaction();
            slide.SlideShowTransition.EntryEffect = 3073;
            slide.Shapes.AddTable(2, 2, 100, 300, 400, 80).Table.Cell(2, 1).Shape.TextFrame.TextRange.Text = "a";
            slide.TimeLine.MainSequence.AddEffect(slide.Shapes(1), 10);
            deck.CommitScriptTransaction();
        })");
    ASSERT_EQ(S_OK, engine->startRecording());
    run(QStringLiteral("f"), script);
    const QString text = engine->stopRecording(QStringLiteral("Recorded"));
    // The wording differs from the script: Shapes(1) has become Title, the table and its cell text
    // are separate lines, and AddEffect has all its arguments, 0, 1 and false included, which the
    // script left out.
    for (const char *part : { "deck.Slides(1).SlideShowTransition.EntryEffect = 3073;", ".Shapes.AddTable(2, 2, 100, 300, 400, 80);",
             ".Table.Cell(2, 1).Shape.TextFrame.TextRange.Text = \"a\";", ".TimeLine.MainSequence.AddEffect(deck.Slides(1).Shapes.Title, 10, 0, 1, false);" })
        EXPECT_TRUE(text.contains(QLatin1String(part))) << part << qPrintable(text);
    // One undo is enough, as the transaction made one step of all the calls. The replay is only
    // checked for running without an error.
    presentation->Undo(1);
    run(QStringLiteral("Recorded"), text);
}

// Slides of strangers bring them, and people's own macros may do anything.
TEST_F(Recorder, takesNoCodeFromNamesAndTexts)
{
    // Wraps the change in a transaction, so that names and texts reach the macro by way of the
    // page and not as lines of the script that set them.
    const auto change = [this](const QString &what) {
        run(QStringLiteral("f"), QStringLiteral("function f() { const deck = Application.ActivePresentation, shapes = deck.Slides(1).Shapes; deck.BeginScriptTransaction(); ")
                + what + QStringLiteral("; deck.CommitScriptTransaction() }"));
    };
    // If this text ever got out of its quotes, the pluses would join it to what stands around it
    // and a slide would be added. The variable line is a whole statement for use after a line
    // break: the zeros complete the sum, and the slashes hide what follows.
    const QString code = QStringLiteral("+Application.ActivePresentation.Slides.Add(1, 1)+"), line = '0' + code + "0//";
    // Two names look like place markers of QString::arg(), the second with U+0664, the
    // Arabic-Indic digit four. The text 'one two' shares its beginning with the later ones, so a
    // change of just the end is covered, too.
    change("for (const name of ['a%4b', 'a%\u0664b', 'c']) { shapes.AddShape(1, 9, 9, 99, 99).Name = name; shapes(name).TextFrame.TextRange.Text = 'one two' }");
    // The third case ends a name in U+00B2, which is a digit to Unicode but not allowed in a
    // JavaScript identifier. The fourth puts \n and U+2028 into a name, as both end a line in
    // JavaScript.
    for (const QString &recorded : { "shapes('a%4b').TextFrame.TextRange.Text = 'one " + code + "'",
             "shapes('a%\u0664b').TextFrame.TextRange.Text = 'one " + code + "'",
             "const more = shapes('c').Duplicate()(1); more.Name = 'm\u00B2'; more.TextFrame.TextRange.Text = '" + code + "'",
             "shapes.Range(['a%4b', shapes.AddShape(1, 9, 9, 9, 9).Name]).Group().Name = 'x\\n" + line + "\\u2028" + line + "'" }) {
        ASSERT_EQ(S_OK, engine->startRecording());
        change(recorded);
        const QString text = engine->stopRecording(QStringLiteral("Recorded"));
        // The words must be in the macro, but as text. Without this the count of slides below
        // would prove nothing, since they might just have been left out.
        EXPECT_TRUE(text.contains(QLatin1String("Slides.Add"))) << qPrintable(text);
        presentation->Undo(1);
        run(QStringLiteral("Recorded"), text);
        int slides = 0;
        presentation->coreDocument()->slides()->getCount(&slides);
        // The presentation has one slide, so a second one means that part of a name or text was
        // run as code.
        EXPECT_EQ(1, slides) << qPrintable(text);
        run(QStringLiteral("f"), QStringLiteral("function f() { if (!Application.ActivePresentation.Slides(1).Shapes('a%4b')) throw 'gone' }"));
    }
}

// A link of a stranger may name any of people's own, and their macro would read it.
TEST_F(Recorder, namesNoPictureThatNobodySaw)
{
    // The file exists and is a proper picture, so nothing but the recorder's own decision keeps
    // its name out of the macro.
    const QString secret = program->file("own/secret.png");
    QImage image(4, 4, QImage::Format_RGB32);
    image.fill(Qt::green);
    ASSERT_TRUE(QDir().mkpath(program->file("own")) && image.save(secret));
    tv_stdptr<IKDrawingDataMgr> data;
    tv_stdptr<IKBlipAtom> link;
    ASSERT_EQ(S_OK, presentation->coreDocument()->getDrawingDataManager(data.put()));
    // Makes an atom that links to the path, unlike a picture that somebody inserted. The fill
    // below brings it into the slide.
    ASSERT_EQ(S_OK, data->pictureStore()->createLink(secret, link.put()));
    ASSERT_EQ(S_OK, engine->startRecording());
    {
        KTransToolGuard step(&presentation->undo(), QStringLiteral("Fill"));
        presentation->coreDocument()->slides()->item(0)->getShapeTree()->childAt(0)->setFill(drawing::pictureFill(data.get(), link.get()));
        step.done = 1;
    }
    EXPECT_FALSE(engine->stopRecording(QStringLiteral("Recorded")).contains(QLatin1String("secret")));
}

// They had their old name again, and none of the recorded macros could be loaded any more.
TEST_F(Recorder, shapesThatLeaveAGroupAreNamedAnew)
{
    const VynShapeTree *tree = presentation->coreDocument()->slides()->item(0)->getShapeTree();
    // Counts from the top: last() is the topmost shape, last(1) the one below. The tree is asked
    // at the time of the call, so the same words mean other shapes after each change.
    const auto last = [tree](int above = 0) { return tree->childAt(tree->childCount() - 1 - above); };
    run(QStringLiteral("f"), QStringLiteral("function f() { Application.ActivePresentation.Slides(1).Shapes.AddShape(1, 9, 9, 99, 99) }"));
    ASSERT_EQ(S_OK, engine->startRecording());
    // Two duplicates are made, grouped and released again. Their variables in the macro must stay
    // distinct through all of it: declaring a const twice in the same scope is a syntax error, and
    // not a single line would run.
    for (const std::function<void()> &change : std::initializer_list<std::function<void()>> {
             [&] { duplicateShape(last(), 9); }, [&] { duplicateShape(last(), 9); }, [&] { groupOf({ last(1), last() }); }, [&] { ungroupShapes({ last() }); } }) {
        {
            KTransToolGuard step(&presentation->undo(), QStringLiteral("Change"));
            change();
            step.done = 1;
        }
        // Lets queued events arrive between the steps, as they do when people work.
        QCoreApplication::processEvents();
    }
    // The text is complete before run() begins, so the replay isn't recorded. It goes on top of
    // the present slide, as loading and running is all that is checked.
    run(QStringLiteral("Recorded"), engine->stopRecording(QStringLiteral("Recorded")));
}

// Replays in a presentation that never had the recorded shapes. Each step changes things that
// earlier steps made, so the macro has to find them again without their old names or numbers.
TEST_F(Recorder, playsInAnotherPresentationWhatMouseAndPanesDid)
{
    // In two steps, as what is new may be changed later. Their calls tell nothing of themselves.
    const QString picture = program->file("photo.png");
    QImage photo(40, 20, QImage::Format_RGB32);
    photo.fill(Qt::red);
    ASSERT_TRUE(photo.save(picture));
    // After the two placeholders the shapes are numbered as they are added: picture 3, rounded
    // rectangle 4, connector 5, curve 6, chart 7. Changing the order in the first step changes
    // what the later ones edit. A single arg() fills in both places of %1. The paragraphs are a, b
    // and c at first; the last step puts "new" before b, which then is the third and must keep its
    // level 2.
    const QString script = QStringLiteral(R"(
        function step(edit)
        {
            const deck = Application.ActivePresentation;
            deck.BeginScriptTransaction();
            edit(deck.Slides(1), deck.Slides(1).Shapes);
            deck.CommitScriptTransaction();
        }
        function f()
        {
            step((slide, shapes) => {
                shapes.AddPicture("%1", 0, -1, 300, 20, 80, 40);
                shapes.AddShape(5, 10, 10, 100, 50);
                shapes.AddConnector(1, 200, 100, 150, 40);
                shapes.AddCurve([[400, 10], [420, 80], [430, 80], [450, 10]]);
                shapes.AddChart(51, 10, 300, 300, 200).Chart.ChartData.Workbook.Worksheets(1).Range("B2").Value = 9;
                slide.TimeLine.MainSequence.AddEffect(shapes(1), 2);
                slide.TimeLine.MainSequence.AddEffect(shapes(4), 10);
            });
            step((slide, shapes) => {
                shapes(3).PictureFormat.CropLeft = 10;
                shapes(4).Adjustments.SetItem(1, 0.3);
                shapes(4).Fill.TwoColorGradient(1, 1);
                shapes(5).ConnectorFormat.BeginConnect(shapes(4), 1);
                slide.TimeLine.MainSequence(1).Timing.Duration = 3;
                slide.TimeLine.MainSequence(1).EffectParameters.Direction = 10;
                slide.TimeLine.MainSequence(2).MoveTo(1);
                slide.FollowMasterBackground = 0;
                slide.Background.Fill.ForeColor.RGB = 0x80FF80;
            });
            step((slide, shapes) => {
                const copy = shapes(4).Duplicate()(1);
                copy.Left = 500;
                copy.Top = 200;
                copy.Rotation = 30;
                shapes(4).Fill.UserPicture("%1");
                const chart = shapes(7).Chart, cells = chart.ChartData.Workbook.Worksheets(1);
                cells.Range("A6:D6").Value = [["More", 1, 2, 3]];
                cells.Range("B1").Value = "Sales";
                chart.SetSourceData("Sheet1!$A$1:$D$6");
                chart.ChartTitle.Text = "Numbers";
                slide.NotesPage.Shapes.Placeholders(2).TextFrame.TextRange.Text = "Slowly";
            });
            // As in the outline: it needn't be the slide that people see.
            const text = () => Application.ActivePresentation.Slides(2).Shapes.Placeholders(2).TextFrame.TextRange;
            step(slide => {
                slide.Parent.Slides.Add(2, vyLayoutText).Shapes.Title.TextFrame.TextRange.Text = "Two";
                text().Text = "a\rb\rc";
                text().Paragraphs(2).IndentLevel = 2;
            });
            step(slide => slide.Select());
            step((slide, shapes) => shapes.Title.TextFrame.TextRange.Text = "Some words");
            step((slide, shapes) => {
                const more = shapes.Title.TextFrame.TextRange.InsertAfter(" are bold");
                more.Characters(6, 4).Font.Bold = true;
                more.Characters(6, 4).Font.Color.RGB = 255;
            });
            step((slide, shapes) => {
                shapes.Title.TextFrame.TextRange.Characters(1, 4).ActionSettings(1).Hyperlink.Address = "https://example.org/";
                slide.HeadersFooters.Footer.Visible = -1;
                slide.HeadersFooters.Footer.Text = "Ours";
            });
            step(() => {
                text().Paragraphs(2).InsertBefore("new\r");
                text().Paragraphs(2).IndentLevel = 1;
            });
        })").arg(picture);
    ASSERT_EQ(S_OK, engine->startRecording());
    run(QStringLiteral("f"), script);
    const QString text = engine->stopRecording(QStringLiteral("Recorded"));
    OpenFreePresentationFileHelper recorded, repeated;
    reread(&recorded);

    // Shapes have other names and numbers there, and the file of the picture may be gone.
    QFile::remove(picture);
    // The picture is removed before this, so a macro that merely named its path couldn't bring it
    // back.
    presentation = program->addPresentation();
    run(QStringLiteral("Recorded"), text);
    reread(&repeated);
    EXPECT_EQ("", differences(recorded.document(), repeated.document()).toStdString()) << qPrintable(text);
}

TEST_F(Recorder, writesWhatHappensToTables)
{
    // AddTable stands outside of step() and is recorded as a call; the later changes are hidden in
    // transactions. Rows move under the texts: "c" starts in row 2, Rows.Add(2) pushes it to row 3
    // and "b" takes its place, then "d" goes to row 4, column 3, and gets to column 2 when the
    // second column is deleted. Writing cells by their old places would mix them up.
    const QString script = QStringLiteral(R"(
        function step(edit)
        {
            const deck = Application.ActivePresentation, all = deck.Slides(1).Shapes;
            deck.BeginScriptTransaction();
            edit(all(all.Count).Table, all);
            deck.CommitScriptTransaction();
        }
        function f()
        {
            const text = (table, row, column, words) => table.Cell(row, column).Shape.TextFrame.TextRange.Text = words;
            Application.ActivePresentation.Slides(1).Shapes.AddTable(2, 3, 100, 300, 400, 80);
            step(table => { text(table, 1, 1, "a"); text(table, 2, 1, "c"); });
            step(table => { table.Rows.Add(2); text(table, 2, 1, "b"); });
            step(table => { table.Rows.Add(); text(table, 4, 3, "d"); });
            step(table => table.Columns(2).Delete());
            step(table => table.Columns(1).Width = 60);
            step(table => { table.ApplyStyle("{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}"); table.FirstCol = -1; });
            step(table => { table.Cell(2, 2).Shape.Fill.ForeColor.RGB = 255; table.Cell(2, 2).Shape.Fill.ForeColor.ObjectThemeColor = 6; });
        })");
    ASSERT_EQ(S_OK, engine->startRecording());
    run(QStringLiteral("f"), script);
    const QString text = engine->stopRecording(QStringLiteral("Recorded"));
    OpenFreePresentationFileHelper recorded, repeated;
    reread(&recorded);
    presentation = program->addPresentation();
    run(QStringLiteral("Recorded"), text);
    reread(&repeated);
    EXPECT_EQ("", differences(recorded.document(), repeated.document()).toStdString()) << qPrintable(text);
}

TEST_F(Recorder, aDeletedShapeTakesOnlyItsOwnAnimationsAlong)
{
    const auto script = [this](const char *what) {
        run(QStringLiteral("f"), QStringLiteral("function f() { const deck = Application.ActivePresentation, all = deck.Slides(1).Shapes, line = deck.Slides(1).TimeLine.MainSequence; %1 }").arg(QLatin1String(what)));
    };
    // Two shapes of different kinds, 1 and 9, with one effect each, so that the effect left at the
    // end tells whose it is.
    script("for (const kind of [1, 9]) line.AddEffect(all.AddShape(kind, 9, 9, 99, 99), 10)");
    ASSERT_EQ(S_OK, engine->startRecording());
    // Deletes the lower one of the two, which takes its effect along. A macro that deleted the
    // shape and then removed "the first effect" as well would hit the other shape's.
    script("deck.BeginScriptTransaction(); all(all.Count - 1).Delete(); deck.CommitScriptTransaction()");
    const QString text = engine->stopRecording(QStringLiteral("Recorded"));
    presentation->Undo(1);
    run(QStringLiteral("Recorded"), text);
    script("if (line.Count !== 1 || line(1).Shape.AutoShapeType !== 9) throw 'The other one went, too.'");
}

TEST_F(Recorder, writesWordsOfDiagrams)
{
    const auto script = [this](const char *what) {
        run(QStringLiteral("f"), QStringLiteral("function f() { const deck = Application.ActivePresentation, all = deck.Slides(1).Shapes; %1 }").arg(QLatin1String(what)));
    };
    ASSERT_EQ(S_OK, engine->startRecording());
    script("all.AddSmartArt(Application.SmartArtLayouts.Item(1), 50, 50, 400, 100)");
    script("deck.BeginScriptTransaction(); all(all.Count).SmartArt.AllNodes(2).Text = 'two'; deck.CommitScriptTransaction()");
    const QString text = engine->stopRecording(QStringLiteral("Recorded"));
    // Two, as the diagram and its words were made by separate scripts, each with a step of its
    // own.
    presentation->Undo(2);
    run(QStringLiteral("Recorded"), text);
    script("if (all(all.Count).SmartArt.AllNodes(2).Text !== 'two') throw 'no words'");
}

TEST_F(Recorder, writesWhatDialogsDid)
{
    const auto script = [this](const char *what) {
        run(QStringLiteral("f"), QStringLiteral("function f() { const page = Application.ActivePresentation.Slides(1), all = page.Shapes; %1 }").arg(QLatin1String(what)));
    };
    // Accepts the dialog with whatever it offers, without entering anything.
    const KDialogScript accept = [](QDialog *dialog) { dialog->accept(); };
    // Records one command whose dialog is answered by accept. The answers are emptied afterwards,
    // so none is left for a later dialog. It uses EXPECT throughout, as ASSERT can't be used in a
    // function that returns a value.
    const auto recorded = [&](uint32_t command) {
        EXPECT_EQ(S_OK, engine->startRecording());
        prepareTestAnswers({ QVariant::fromValue(accept) });
        EXPECT_EQ(S_OK, runCommand(CommandCall::here(command)));
        prepareTestAnswers({});
        return engine->stopRecording(QStringLiteral("Recorded"));
    };
    script("page.Layout = vyLayoutText; page.Select()");
    const QString table = recorded(CmdInsertTable);
    EXPECT_TRUE(table.contains(QLatin1String(".AddTable("))) << qPrintable(table);
    presentation->Undo(1);
    // While recording, this placeholder was empty; now it has words. The replayed table must come
    // as a shape of its own and leave them alone.
    script("all.Placeholders(2).TextFrame.TextRange.Text = 'Ours'");
    run(QStringLiteral("Recorded"), table);
    script("if (all.Placeholders(2).TextFrame.TextRange.Text !== 'Ours' || !all(all.Count).HasTable) throw 'The new table took the place of words.'");

    // Which cells were split can't be told, so it asks again.
    script("all(all.Count).Table.GetCellRange(0, 1, 0, 1).Select()");
    // The text is examined but not run, as the command would open its dialog again and no answer
    // is prepared.
    const QString split = recorded(CmdSplitCells);
    EXPECT_TRUE(split.contains(QLatin1String("runCommand(\"SplitCells\")"))) << qPrintable(split);

    // New diagrams are empty: words that became one would be lost.
    script("all.AddShape(1, 9, 9, 99, 99).TextFrame.TextRange.Text = 'Words'; all(all.Count).Select()");
    const QString diagram = recorded(CmdTextToSmartArt);
    EXPECT_FALSE(diagram.contains(QLatin1String("Delete"))) << qPrintable(diagram);
    EXPECT_TRUE(diagram.contains(QLatin1String("runCommand(\"TextToSmartArt\")"))) << qPrintable(diagram);
}

TEST_F(Recorder, replacesOnAllSlidesAgain)
{
    const auto script = [this](const char *what) {
        run(QStringLiteral("f"), QStringLiteral("function f() { const deck = Application.ActivePresentation, on = i => deck.Slides(i).Shapes; %1 }").arg(QLatin1String(what)));
    };
    // Both slides get the same words, so a replacement limited to the slide in view would leave
    // one of them unchanged.
    script("deck.Slides.Add(2, vyLayoutBlank); for (const i of [1, 2]) on(i).AddShape(1, 9, 9, 99, 99).TextFrame.TextRange.Text = 'Ann \"A\" Hannah ann'");
    KFindTextMatcher what;
    what.text = QStringLiteral("Ann");
    what.matchCase = true;
    ASSERT_EQ(S_OK, engine->startRecording());
    // One on each slide: with matchCase the "ann" within Hannah and the one at the end don't
    // count.
    EXPECT_EQ(2, KVFindReplaceIterator::replaceAll(what, QStringLiteral("\"Eve\"")));
    const QString text = engine->stopRecording(QStringLiteral("Recorded"));
    EXPECT_TRUE(text.contains(QLatin1String("runCommand(\"Replace\", { \"find\": \"Ann\", \"matchCase\": true, \"with\": \"\\\"Eve\\\"\" })"))) << qPrintable(text);
    // The new word may appear in the command alone. Lines for the changed texts besides it would
    // do the work twice.
    EXPECT_EQ(1, text.count(QLatin1String("Eve"))) << qPrintable(text);
    presentation->Undo(1);
    run(QStringLiteral("Recorded"), text);
    script("for (const i of [1, 2]) { const words = on(i)(on(i).Count).TextFrame.TextRange.Text; if (words !== '\"Eve\" \"A\" Hannah ann') throw words }");
}

TEST_F(Recorder, writesAWholeTextThatIsTypedAnew)
{
    // Letters go to the slide pane as from the keyboard, through its window function and not
    // through a text object.
    auto *pane = static_cast<KVPane *>(static_cast<KVDocumentWindow *>(presentation->documentWindows()->activeWindow())->GetPaneByKind(SlideView));
    const QString title = QStringLiteral("deck.Slides(1).Shapes.Title.TextFrame.TextRange");
    // In "York monthly report", characters 6 to 12 are "monthly". Both cases end in the same
    // title, but the macro must follow what was marked: the whole text in the first, that one word
    // in the second.
    const struct {
        const char *marked, *typed, *line;
    } cases[] = {
        { "", "York annual report", ".Text = \"York annual report\";" }, // other titles have other letters between
        { ".Characters(6, 7)", "annual", ".Characters(6, 7).Text = \"annual\";" },
    };
    for (const auto &c : cases) {
        run(QStringLiteral("f"), QStringLiteral("function f() { const deck = Application.ActivePresentation; %1.Text = 'York monthly report'; %1%2.Select() }")
                .arg(title, QLatin1String(c.marked)));
        pane->Activate();
        ASSERT_EQ(S_OK, engine->startRecording());
        // The letters arrive one at a time, yet a single line with the finished word is expected.
        for (const QChar letter : QString::fromLatin1(c.typed))
            pane->OnWideChar(letter.unicode());
        const QString text = engine->stopRecording(QStringLiteral("Recorded"));
        EXPECT_TRUE(text.contains(title + QLatin1String(c.line))) << qPrintable(text);
    }
}

// The step that the letters belong to was made before, and the program ended.
TEST_F(Recorder, writesTextThatWasBegunBefore)
{
    auto *pane = static_cast<KVPane *>(static_cast<KVDocumentWindow *>(presentation->documentWindows()->activeWindow())->GetPaneByKind(SlideView));
    const QString title = QStringLiteral("deck.Slides(1).Shapes.Title.TextFrame.TextRange");
    run(QStringLiteral("f"), QStringLiteral("function f() { const deck = Application.ActivePresentation; %1.Select() }").arg(title));
    pane->Activate();
    const auto type = [pane](const QString &text) {
        for (const QChar letter : text)
            pane->OnWideChar(letter.unicode());
    };
    // Typed before recording starts, and "shire" follows without a break. The macro must hold just
    // the new letters, so the quotes in the check below exclude "Yorkshire".
    type(QStringLiteral("York"));
    ASSERT_EQ(S_OK, engine->startRecording());
    type(QStringLiteral("shire"));
    const QString text = engine->stopRecording(QStringLiteral("Recorded"));
    EXPECT_TRUE(text.contains(title) && text.contains(QLatin1String("\"shire\""))) << qPrintable(text);
}

TEST_F(Recorder, writesWhatHappensInsideOfGroups)
{
    // Each step gets the last shape, so the order of adding decides what is edited. If count is 2,
    // the group becomes shape 3 and the two new shapes 4 and 5; the outer group joins 3 and 4, and
    // its third item is the new shape, as the items of the inner group are counted one by one. It
    // is then second to last, which is why the final step takes Count - 1.
    const QString script = QStringLiteral(R"(
        function step(edit)
        {
            const deck = Application.ActivePresentation, all = deck.Slides(1).Shapes;
            deck.BeginScriptTransaction();
            edit(all(all.Count), all);
            deck.CommitScriptTransaction();
        }
        function f()
        {
            const all = Application.ActivePresentation.Slides(1).Shapes, count = all.Count;
            all.AddShape(1, 100, 300, 80, 50);
            all.AddShape(9, 300, 300, 80, 50);
            all.Range([count + 1, count + 2]).Group();
            step(group => { group.GroupItems(1).Fill.ForeColor.RGB = 255; group.GroupItems(2).TextFrame.TextRange.Text = "two"; });
            step(group => group.Left = 150);
            step(group => group.GroupItems(2).Left = 250);
            // As panes do it, whose steps tell nothing of their calls.
            step((group, all) => {
                all.AddShape(5, 500, 300, 80, 50);
                all.AddShape(7, 600, 300, 80, 50);
            });
            step((last, all) => {
                const outer = all.Range([all.Count - 2, all.Count - 1]).Group();
                outer.GroupItems(3).TextFrame.TextRange.Text = "three";
            });
            step((last, all) => all(all.Count - 1).ZOrder(0));
        })");
    ASSERT_EQ(S_OK, engine->startRecording());
    run(QStringLiteral("f"), script);
    const QString text = engine->stopRecording(QStringLiteral("Recorded"));
    OpenFreePresentationFileHelper recorded, repeated;
    reread(&recorded);
    presentation = program->addPresentation();
    run(QStringLiteral("Recorded"), text);
    reread(&repeated);
    EXPECT_EQ("", differences(recorded.document(), repeated.document()).toStdString()) << qPrintable(text);
}

// Somebody's chart had a value in the last corner of its sheet, and the billions of cells before it took all memory.
TEST_F(Recorder, endlessSheetsOfChartsAreLeftOut)
{
    // XFD1048576 is column 16384, row 1048576: a range from the first cell to there has over 17
    // billion cells. The chart is there before recording starts, so the recorder meets it when it
    // first reads the page.
    run(QStringLiteral("f"), QStringLiteral(R"(function f()
    {
        const chart = Application.ActivePresentation.Slides(1).Shapes.AddChart(51, 10, 300, 300, 200).Chart;
        chart.ChartData.Workbook.Worksheets(1).Range("XFD1048576").Value = 9;
    })"));
    ASSERT_EQ(S_OK, engine->startRecording());
    // Moves the title and not the chart. That a Left line comes out shows that the rest of the
    // page is still recorded.
    drag(0, EmuPerPoint);
    EXPECT_TRUE(engine->stopRecording(QStringLiteral("Moved")).contains(QLatin1String("Left")));
}

// Calls made outside of a transaction must come back word for word, even where the page alone
// would suggest another wording.
TEST_F(Recorder, writesCallsOfScriptsAsTheyWere)
{
    const QString title = QStringLiteral("deck.Slides(1).Shapes.Title");
    run(QStringLiteral("f"), QStringLiteral("function f() { const deck = Application.ActivePresentation; %1.TextFrame.TextRange.Text = 'Plans' }").arg(title));
    // The title isn't restored between rounds. AutoShapeType = 5, a rounded rectangle, comes
    // before Adjustments, which need a shape that has one, and Delete() has to stay last, as
    // nothing is left to change after it.
    for (const char *call : { ".TextFrame.TextRange.Characters(2, 3).Font.Bold = -1", ".TextFrame.TextRange.ParagraphFormat.Bullet.Type = 1",
             ".TextFrame.Ruler.TabStops.Add(4, 50)", ".TextFrame2.TextRange.ParagraphFormat.TabStops.DefaultSpacing = 36", ".Fill.Solid()", ".Fill.ForeColor.Brightness = 0.25", ".Line.ForeColor = deck.Slides(1).Shapes.Title.Fill.ForeColor",
             ".AutoShapeType = 5", ".Adjustments.SetItem(1, 0.25)", ".Delete()" }) {
        // Serves as the script and as the expected text. The script therefore names its variable
        // deck, like the macro does.
        const QString line = title + QLatin1String(call) + QLatin1String(";\n");
        ASSERT_EQ(S_OK, engine->startRecording());
        run(QStringLiteral("f"), QStringLiteral("function f() { const deck = Application.ActivePresentation; %1 }").arg(line));
        const QString text = engine->stopRecording(QStringLiteral("Recorded"));
        // Checks from the deck line to the closing brace, so no other line may stand before or
        // after the call.
        EXPECT_TRUE(text.endsWith(QLatin1String("deck = Application.ActivePresentation;\n    ") + line + QLatin1String("}\n"))) << qPrintable(line + text);
    }
}
