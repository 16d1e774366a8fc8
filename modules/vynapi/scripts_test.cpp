/*
 * Runs small JavaScript programs against a live application object and compares what they print,
 * or the error they end with, to fixed text. A test hands source text to run(), which lets start()
 * write it to a file and pass it to the entry function of the vynapi module, then gives back the
 * captured output. One TestProgram lives as long as the test, so presentations that a script
 * leaves open are still there for the next script of the same test. Several tests build on that,
 * others close or destroy what they opened. Tests that need windows register the window makers
 * first.
 */
#include "core/base/module_loader.h"
#include "vyn/api/interfaces/api_entry.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/application/windows/window_makers.h"
#include "vyn/application/windows/window_registration.h"

#include <QDir>
#include <QFile>

#include <gtest/gtest.h>

#include <cstdlib>

#include <fcntl.h>
#include <unistd.h>

namespace {

/// Runs scripts as the command line does.
struct Scripts : testing::Test {
    // Writes the source to script.js in the test's folder, over the one before, because the entry
    // function takes a path and not a text. The name matters: error messages begin with it, as in
    // “script.js:3:”. The result is the script's exit code, or -1 when the module has no such
    // function, so that a missing module fails the checks and doesn't crash them.
    int start(const QByteArray &source, const QStringList &arguments = {})
    {
        const QString path = program.file("script.js");
        QFile file(path);
        file.open(QFile::WriteOnly);
        file.write(source);
        file.close();
        auto *entry = module.resolve<VynRunScriptFunction>("VynRunScript");
        zbase::tv_stdptr<IUnknown> application;
        program.application->QueryInterface(iidOf<IUnknown>(), application.putVoid());
        return entry ? entry(application.get(), path, arguments) : -1;
    }
    /// What the script printed, or its error.
    std::string run(const QByteArray &source, const QStringList &arguments = {})
    {
        // Both streams are caught, since one call has to serve scripts that succeed and scripts
        // that fail.
        testing::internal::CaptureStdout();
        testing::internal::CaptureStderr();
        code = start(source, arguments);
        // Both captures have to end here, whatever the script did: googletest allows one capture
        // per stream at a time, and the next run() begins new ones.
        const std::string out = testing::internal::GetCapturedStdout(), error = testing::internal::GetCapturedStderr();
        // A script that prints something and then fails gives only its error. What a successful
        // one writes to the error stream is dropped, so a test for warnings would have to catch
        // that itself.
        return code ? error : out;
    }
    // Stands before the module, so it is made first and destroyed last: the application outlives
    // the module object that works on it.
    TestProgram program;
    KModule module { QStringLiteral("vynapi") };
    // The exit code of the latest run(). Tests look at it when the text alone doesn't tell a
    // failure from a printed message.
    int code = 0;
};

}

TEST_F(Scripts, reachObjectsAsPeopleWriteThem)
{
    // The printed text must match entirely. RGB(255, 2, 300) gives 255 + 2 * 256 + 255 * 65536 =
    // 16712447, so 300 counts as 255. In the duplicating loop three slides become 6 and not an
    // endless number, so it doesn't go on to the copies it makes; the deleting loop leaves 0, so
    // it skips none. The slide numbers are sorted before printing because the third slide is put
    // in front of the other two. MsgBox and its relatives print their questions and answer at
    // once, without waiting for anybody.
    const struct {
        const char *source, *printed;
    } cases[] = {
        { "print(arguments[0], arguments.length)", "one 2\n" },
        { "const p = Application.Presentations.Add(0); p.Slides.Add(1, vyLayoutTitle); p.slides.ADD(2, 12);"
          "print(p.Slides.Count, p.Slides(2).SlideIndex, Application === Application); console.log(p.Slides[1].Layout)",
            "2 2 true\n1\n" },
        { "const s = Application.Presentations.Add(0).Slides; s.Add(1, 1); s.Add(2, 1); s.Add(1, 1);"
          "print([...s].map(slide => slide.SlideID).sort())",
            "256,257,258\n" },
        { "let o = Application.Presentations.Add(0).Slides.Add(1, 1).Shapes(1).TextFrame.TextRange; while (o.Parent) o = o.Parent;"
          "print(o === Application, Application.Parent)",
            "true null\n" },
        // Loops may take away or add what they go through.
        { "const s = Application.Presentations.Add(0).Slides; s.Add(1, 1); s.Add(2, 1); s.Add(3, 1);"
          "for (const slide of s) slide.Duplicate(); print(s.Count); for (const slide of s) slide.Delete(); print(s.Count)",
            "6\n0\n" },
        { "const t = Application.Presentations.Add(0).Slides.Add(1, 12).Shapes.AddTable(4, 2).Table; t.Cell(3, 1).Shape.TextFrame.TextRange.Text = 'x';"
          "for (const row of t.Rows) if (!row.Cells(1).TextFrame.HasText) row.Delete(); print(t.Rows.Count, t.Cell(1, 1).Shape.TextFrame.TextRange.Text)",
            "1 x\n" },
        { "print([1, [2, [3]]].flat().length, [1, 2].flatMap(x => [x, x]), [1, 2, 3].at(-1), 'a.b.c'.replaceAll('.', '-'), ' x '.trimStart() + '|',"
          "[...'a1b22'.matchAll(/\\d+/g)].map(found => found[0]), Object.fromEntries([['k', 5]]).k, typeof globalThis.print)",
            "3 1,1,2,2 3 a-b-c x | 1,22 5 function\n" },
        // The same thing is the same object, however it is reached, as long as it lives and after undoing.
        { "const p = Application.Presentations.Add(0), s = p.Slides.Add(1, 1), title = s.Shapes(1), effect = s.TimeLine.MainSequence.AddEffect(title, 10);"
          "print(p.Slides(1) === s, s.Shapes.Title === title, effect.Shape === title, title.Parent === s, s.TimeLine.MainSequence(1) === effect, s.Shapes(2) === title);"
          "for (let i = 0; i < 5000; i++) p.Slides(1).Shapes(2).Left; s.Delete(); p.Undo(); print(p.Slides(1) === s, s.Shapes(1) === title)",
            "true true true true true false\ntrue true\n" },
        { "const c = Application.Presentations.Add(0).Slides.Add(1, 12).Shapes.AddChart(51).Chart, cells = c.ChartData.Workbook.Worksheets(1);"
          "cells.Range('A1:B3').Value = [['', 'Sales'], ['North', 4], ['South', 7]]; print(cells.Range('B3').Value, c.SeriesCollection(1).Name)",
            "7 Sales\n" },
        { "const s = Application.Presentations.Add(0).Slides.Add(1, 1), board = s.TimeLine.MainSequence.AddEffect(s.Shapes(1), 5).EffectParameters;"
          "board.Direction = 17; board.Direction = 18; print(board.Direction)",
            "16\n" },
        // Lines that people know from other macros.
        { "print(Presentations === Application.Presentations, RGB(255, 2, 300)); Presentations = 5; { const Windows = 6; print(Presentations + Windows) }",
            "true 16712447\n11\n" },
        { "function ActiveWindow() { return 'mine' } const AddIns = 'ours'; print(ActiveWindow(), AddIns)", "mine ours\n" },
        { "print(MsgBox('Sure?', 4), confirm('Really?'), prompt('Name?'), InputBox('Name?') === '', alert('Done'))",
            "Sure?\nReally?\nName?\nName?\nDone\n7 false null true undefined\n" },
        // What people leave out has its usual value.
        { "const s = Application.Presentations.Add(0).Slides.Add(1, 12), all = s.Shapes; all.AddTextbox(1, 0, 0, 100); all.AddTable(2, 2);"
          "all.Range([1, 2]).Align(zavAlignLefts); all(1).ScaleHeight(0.5, 0);"
          "print(s.TimeLine.MainSequence.AddEffect(all(1), 10).Index, all(2).Left)",
            "1 0\n" },
        { "const t = Application.Presentations.Add(0).Slides.Add(1, 12).Shapes.AddTable(2, 2).Table; print([...t.Cell(1, 1).Shape.TextFrame.TextRange.Runs()].length)", "1\n" },
        // Values that have a number are set as people write it.
        { "const all = Application.Presentations.Add(0).Slides.Add(1, 12).Shapes, points = all.AddShape(5, 0, 0, 100, 100).Adjustments, chart = all.AddChart(51).Chart;"
          "points.Item[1] = 0.4; print(points[1]); points[1] = 0.3; print(points.Item[1]); chart.HasAxis[2] = false; print(chart.HasAxis(1), chart.HasAxis(2))",
            "0.4\n0.3\ntrue false\n" },
    };
    // The scripts share one application, so the presentations of earlier cases stay open. A new
    // case should therefore hold on to what Add returns and not count on Presentations(1). Only
    // the first case reads the two arguments.
    for (const auto &c : cases)
        EXPECT_EQ(c.printed, run(c.source, { QStringLiteral("one"), QStringLiteral("two") })) << c.source;
}

TEST_F(Scripts, keepTextsAndTheirTabStopsInTheirFramesOnSlidesOfAnySize)
{
    // The script prints only where something is wrong, together with the slide width at which it
    // happened; “done” proves that it came to the end. The frames stand side by side, from 20 to
    // 260 and from 320 to 560, and are grouped, so that their resizing goes through the group. The
    // tab stop is set 30 before the right edge, which for a list about 750 wide is 720 / 750 =
    // 0.96, and this share has to stay at all six widths. The height may be off by 1 for rounding.
    const std::string said = run(R"(
        const page = Application.Presentations.Add(0), slide = page.Slides.Add(1, vyLayoutBlank), all = slide.Shapes;
        for (const fit of [1, 2]) {
            const frame = all.AddShape(1, 300 * fit - 280, 100, 240, 80);
            frame.TextFrame.TextRange.Text = 'Beef goulash, slowly braised\t7.90\rSchnitzel with potato salad\t10.90\rTomato salad\t6.90\rDumplings\t9.90';
            frame.TextFrame2.AutoSize = fit;
        }
        all.Range([1, 2]).Group();
        const list = page.Slides.Add(2, vyLayoutText).Shapes(2), prices = list.TextFrame.Ruler.TabStops;
        list.TextFrame.TextRange.Text = 'Soup\t5.90';
        prices.Add(3, list.Width - 30);
        for (const width of [900, 800, 700, 600, 420, 333]) {
            page.PageSetup.SlideWidth = width;
            for (const { TextFrame, Height } of all(1).GroupItems)
                if (TextFrame.TextRange.BoundHeight + 2 * TextFrame.MarginTop > Height + 1)
                    print(width, TextFrame.TextRange.BoundHeight, Height);
            if (Math.abs(prices(1).Position / list.Width - 0.96) > 0.01)
                print(width, prices(1).Position, list.Width);
        }
        print('done'))");
    EXPECT_EQ("done\n", said);
}

TEST_F(Scripts, pasteChartsAndTablesIntoThePlacesOfLayoutsOfAnotherSize)
{
    // The place is measured on a slide made at the tall size, so the zeros mean that the pasted
    // thing lies exactly where that layout has its text. The single “0” in the expected text comes
    // from HasTable: it would be missing if the table weren't Shapes(2), that is, if it stood
    // beside the empty place and not in it. That 0 also says that the row with the long text is no
    // higher than the first. The last two lines repeat the comparison for slides whose own
    // presentation is resized afterwards.
    const std::string said = run(R"(
        const wide = Application.Presentations.Add(0), tall = Application.Presentations.Add(0);
        tall.PageSetup.SlideWidth = 540;
        tall.PageSetup.SlideHeight = 960;
        const place = tall.Slides.Add(1, vyLayoutText).Shapes(2);
        const addTable = all => {
            const table = all.AddTable(3, 3).Table;
            table.Cell(2, 3).Shape.TextFrame.TextRange.Text = 'Mozarteum, Great Hall';
        };
        for (const add of [addTable, all => all.AddChart(51)]) {
            const slide = wide.Slides.Add(1, vyLayoutText);
            add(slide.Shapes);
            slide.Copy();
            tall.Slides.Paste();
            const pasted = tall.Slides(tall.Slides.Count).Shapes(2);
            print(Math.round(pasted.Left - place.Left), Math.round(pasted.Top - place.Top), Math.round(pasted.Width - place.Width));
            if (pasted.HasTable) // no text breaks, so no row is higher
                print(Math.round(pasted.Table.Rows(2).Height - pasted.Table.Rows(1).Height));
        }
        wide.PageSetup.SlideWidth = 540; // whether they came in before or after
        wide.PageSetup.SlideHeight = 960;
        for (const slide of [wide.Slides(1), wide.Slides(2)])
            print(Math.round(slide.Shapes(2).Left - place.Left), Math.round(slide.Shapes(2).Top - place.Top), Math.round(slide.Shapes(2).Width - place.Width));
        )");
    EXPECT_EQ("0 0 0\n0\n0 0 0\n0 0 0\n0 0 0\n", said);
}

TEST_F(Scripts, pasteSlidesOfOneTitleWithLinksToEachOther)
{
    // All three slides have the title “Steps”, so the title in a link can't tell which one is
    // meant. They link in a ring: (i + 1) % 3 leads from “ask” to “listen”, on to “offer” and back
    // to “ask”. When “ask” is pasted, the slide it points to isn't in the new presentation yet,
    // therefore the links are read only after the last paste. parseInt takes the slide number from
    // the front of the link, up to the first comma.
    const std::string said = run(R"(
        const theirs = Application.Presentations.Add(0), ours = Application.Presentations.Add(0);
        const steps = ['ask', 'listen', 'offer'].map((text, i) => {
            const slide = theirs.Slides.Add(i + 1, vyLayoutText);
            slide.Shapes(1).TextFrame.TextRange.Text = 'Steps';
            slide.Shapes(2).TextFrame.TextRange.Text = text;
            return slide;
        });
        steps.forEach((slide, i) => {
            const next = steps[(i + 1) % 3];
            slide.Shapes.AddShape(1, 10, 10, 50, 50).ActionSettings(1).Hyperlink.SubAddress = next.SlideID + ',' + next.SlideIndex + ',Steps';
        });
        const first = ours.Slides.Count + 1;
        for (const slide of steps) {
            slide.Copy();
            ours.Slides.Paste(ours.Slides.Count + 1);
        }
        for (let i = 0; i < 3; ++i) {
            const place = ours.Slides(first + i).Shapes(3).ActionSettings(1).Hyperlink.SubAddress;
            print(ours.Slides.FindBySlideID(parseInt(place)).Shapes(2).TextFrame.TextRange.Text);
        })");
    EXPECT_EQ("listen\noffer\nask\n", said);
}

TEST_F(Scripts, keepTitlesOnTheirBandsOnSlidesOfAnotherSize)
{
    // The band reaches from 40 to 680 on a slide 720 wide. ZOrder(1) has to put it behind the
    // texts: isOnBand takes Shapes(1) for the band and Shapes(2) for the title, and without that
    // step it would compare the title with the text below it. The four answers stand for pasting,
    // the two ways of inserting from a file, and a new width for the presentation itself.
    const std::string said = run(R"(
        const theirs = Application.Presentations.Add(0), ours = Application.Presentations.Add(0);
        theirs.PageSetup.SlideWidth = 720;
        const slide = theirs.Slides.Add(1, vyLayoutText);
        slide.Shapes(1).TextFrame.TextRange.Text = 'Selling is listening';
        slide.Shapes(2).TextFrame.TextRange.Text = 'Ask first';
        slide.Shapes.AddShape(1, 40, 40, 640, 80).ZOrder(1);
        const isOnBand = slide => slide.Shapes(2).Left >= slide.Shapes(1).Left;
        slide.Copy();
        ours.Slides.Paste(ours.Slides.Count + 1);
        print(isOnBand(ours.Slides(ours.Slides.Count)));
        theirs.SaveAs(arguments[0]);
        for (const insert of ['InsertFromFile', 'InsertFromFileKeepFormat']) {
            ours.Slides[insert](theirs.FullName, 1, 1, 1);
            print(isOnBand(ours.Slides(1)));
        }
        theirs.PageSetup.SlideWidth = 960;
        print(isOnBand(slide));
    )", { program.file("theirs.pptx") });
    EXPECT_EQ("true\ntrue\ntrue\ntrue\n", said);
}

TEST_F(Scripts, errorsNameMemberAndLine)
{
    const QByteArray begin = "const p = Application.Presentations.Add(0);\nconst s = p.Slides.Add(1, 1);\n";
    const struct {
        const char *source, *part;
    } cases[] = {
        { "p.Slids", "script.js:3: Presentation has no member “Slids”" },
        { "p.Slids()", "script.js:3: Presentation has no member “Slids”" },
        { "p.PageSetup.SlideWidth = NaN", "script.js:3: PageSetup.SlideWidth wants a size from 0, not nan" },
        { "s.Shapes(1).Width = -5", "Shape.Width wants a size from 0, not -5" },
        { "s.Shapes(1).Left = 'links'", "Shape.Left wants a number, not “links”" },
        { "s.Shapes(1).TextFrame.TextRange.Font.Size = 0", "Font.Size can't be 0" },
        { "s.Shapes(1).Line.DashStyle = 99", "LineFormat.DashStyle can't be 99" },
        { "s.Shapes.AddShape(1, 0, 0, -50, 20)", "Shapes.AddShape wants a size from 0 as argument 4 (width), not -50" },
        { "s.Shapes.Range([1, 9, 'Chart'])", "Shapes.Range doesn't take ([1, 9, “Chart”])" },
        { "p.Slides.Add(1, 999)", "Slides.Add isn't possible here: (1, 999)" },
        { "const blank = p.Slides.Add(1, 12);\nblank.Shapes.Title.Left = 5", "script.js:4: Shapes.Title has no value here" },
        { "p.Name = 'x'", "Presentation.Name can only be read" },
        { "s.Shapes.AddChart(51).Chart.SetSourceData('Sheet9!A1:B3')", "SetSourceData doesn't take" },
        { "p.Slides.Add()", "Slides.Add lacks argument 1 (index): a whole number" },
        { "p.Slides.Add(1, 2, 3)", "takes 2 arguments, not 3" },
        { "p.Slides(7)", "Slides has no item 7" },
        { "s.Shapes.AddOLEObject(0, 0, -1, -1, '', '/gone.doc')", "Shapes.AddOLEObject can't find the file: “/gone.doc”" },
        { "p.Slides.Add(0, 1)", "Slides.Add doesn't take (0, 1): index counts from 1" },
        { "Application.MacroEditor", "Application has no member “MacroEditor”" },
        { "s.Delete(); s.SlideIndex", "Slide.SlideIndex" },
        { "function f() {\n  throw new Error('mine') }\nf()", "script.js:4: mine" },
        { "throw 'mine'", "script.js: mine" },
        { "let a = ;", "SyntaxError" },
    };
    for (const auto &c : cases) {
        const std::string error = run(begin + c.source);
        // The code is checked as well, because a script that merely printed the expected words
        // would end with 0.
        EXPECT_EQ(1, code) << c.source;
        EXPECT_NE(std::string::npos, error.find(c.part)) << c.source << " said " << error;
    }
    EXPECT_EQ("caught\n", run("try { Application.Nothing } catch (e) { print('caught') }"));
    // A caught error reads like one of the language's own: it has a message without file and line,
    // the name “Error”, and passes instanceof. It also stays the same when it is thrown on, from a
    // catch with an unusual variable name to one written without spaces.
    EXPECT_EQ("Error: Application has no member “Nothing”\nApplication has no member “Nothing” Error true\n",
        run("function f() { try { Application.Nothing() } catch (größe) { print(größe); throw größe } }\n"
            "try { f() }\ncatch(e)\n{ print(e.message, e.name, e instanceof Error) }"));
    EXPECT_NE(std::string::npos, run("\ntry { Application.Nothing() } catch (e) { throw e }").find("script.js:2: Application has no member “Nothing”"));
}

TEST_F(Scripts, keepTextsThatLookLikeCode)
{
    // Each case has “catch (e) {” inside a text, a template or a regular expression, where it has
    // to stay as it is. What stands around it makes it hard to see where those begin and end: “/”
    // as division after a text or a bracket but as the start of an expression after return,
    // templates within templates, an escaped quote, and an apostrophe in a comment.
    const char *const cases[] = {
        R"("catch (e) { log(e) }")",
        R"('it\'s catch(e){')",
        R"("a" / 2 + "catch (e) {" + 4 / 2)",
        R"(`catch (e) { ${ "}" + `catch (e) {` } }`)",
        R"(/"catch (e) {/.source)",
        R"([1, 2][1] / 2 + "/" + "catch (e) {")",
        R"((() => { /* don't */ return /[/"]catch \(e\) {/.source })())",
    };
    for (const QByteArray text : cases) {
        // The same script runs twice, once with “c@tch”, which nothing can take for the keyword.
        // With the letter put back, both outputs must be equal; anything added to or taken from
        // the text in the second run would remain as a difference. No expected results have to be
        // written down this way. The replacement works on a copy, since replace() changes the
        // array it is called on.
        const std::string plain = run("print(" + QByteArray(text).replace("catch", "c@tch") + ")"), said = run("print(" + text + ")");
        EXPECT_EQ(QByteArray(plain.c_str()).replace("c@tch", "catch").toStdString(), said) << text.constData();
    }
}

TEST_F(Scripts, haveNothingBeyondTheObjects)
{
    // typeof is the one way to ask for an undeclared name without an error, so all three can be
    // tried in a single line.
    EXPECT_EQ("undefined undefined undefined\n", run("print(typeof Qt, typeof XMLHttpRequest, typeof require)"));
}

TEST_F(Scripts, saveOtherKindsOfFiles)
{
    const QString folder = program.folder.path() + QLatin1Char('/');
    // Goes in front of the scripts below and therefore ends with a semicolon. It makes two slides,
    // since saving as pictures has to give one file for each, and a title of two lines with
    // letters beyond ASCII to test line ends and encoding of the text file.
    const QByteArray make = "const folder = arguments[0], p = Application.Presentations.Add(0), s = p.Slides.Add(1, 1);"
                            "s.Shapes(1).TextFrame.TextRange.Text = 'Größe\\nzwei';"
                            "s.HeadersFooters.SlideNumber.Visible = true;"
                            "p.Slides.Add(2, vyLayoutBlank).Shapes.AddTextbox(1, 0, 0, 50, 50).TextFrame.TextRange.Text = 'box';";
    // The kind comes from the ending of the name, from the number in third place, or, if that is a
    // known kind, from the second place, where a password belongs: 18 is taken as a kind there,
    // 1234 is refused below. The presentation keeps its name and still counts as unsaved, because
    // none of these files can stand in for it.
    EXPECT_EQ("Presentation1 0\n", run(make + "p.SaveAs(folder + 'deck.txt'); p.SaveAs(folder + 'deck', '', 32); p.SaveCopyAs(folder + 'two.png'); p.SaveAs(folder + 'three', 18);"
                                             "print(p.Name, p.Saved)", { folder }));
    // A file that isn't there reads as empty, so the comparison fails and the remaining checks
    // still run.
    const auto read = [&](const char *name) {
        QFile file(folder + QLatin1String(name));
        file.open(QFile::ReadOnly);
        return file.readAll();
    };
    // The slide number was made visible, yet it isn't among the texts.
    EXPECT_EQ("Slide 1:\r\nGröße\r\nzwei\r\n\r\n\r\nSlide 2:\r\nbox\r\n", read("deck.txt").toStdString());
    EXPECT_TRUE(read("deck.pdf").startsWith("%PDF"));
    EXPECT_TRUE(read("two/Slide2.png").startsWith("\x89PNG"));
    EXPECT_TRUE(read("three/Slide2.png").startsWith("\x89PNG")) << "the kind in the place of the password";
    // Never a presentation under a name that says something else, nor something else in a presentation's place.
    const struct { const char *source, *problem; } refused[] = {
        { "p.SaveAs(folder + 'deck.odp')", "doesn't know this kind of file" },
        { "p.SaveAs(folder)", "doesn't take this file name" },
        { "p.SaveAs(folder + 'locked', 1234)", "doesn't take" },
        { "s.Export(folder + 'small.png', 'PNG', -5, 10)", "doesn't take" },
        { "p.SaveAs(folder + 'own.pptx'); p.SaveAs(folder + 'own.pptx', '', 12)", "can't replace a presentation that is open" },
        { "p.SaveCopyAs(folder + 'free.pptx'); p.Password = 'x'; p.SaveCopyAs(folder + 'locked.pptx');"
          "Presentations.Compare(folder + 'free.pptx', folder + 'locked.pptx', folder + 'report.txt')", "locked.pptx”" },
        { "p.SaveAs(folder + 'own.pptx'); s.Export(folder + 'own.pptx', 'PNG')", "can't replace a presentation that is open" },
    };
    for (const auto &c : refused)
        EXPECT_NE(std::string::npos, run(make + c.source, { folder }).find(c.problem)) << c.source;
    // The refused exports were aimed at this file. A presentation file is a ZIP archive, which
    // begins with “PK”, so a picture written over it would be noticed.
    EXPECT_TRUE(read("own.pptx").startsWith("PK"));
}

TEST_F(Scripts, openFilesAsTheyAreTold)
{
    const QString path = program.file("deck.pptx");
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(path, FormatPptx));
    // How many values follow the path decides what they mean. With five, the first two are
    // passwords and the third asks for read-only; with up to three, the first asks for read-only
    // and the second for an untitled copy. So “0, -1, 0” gives a new presentation that can be
    // written. Its name ends in a number that depends on what was opened before, hence the digits
    // are removed before comparing.
    const struct { const char *arguments, *printed; } cases[] = {
        { "'', '', -1, 0, 0", "-1 deck.pptx\n" }, { "0, 0, -1, 0, 0", "-1 deck.pptx\n" }, { "0, 0, 0", "0 deck.pptx\n" },
        // From habit, without the passwords.
        { "true, false, false", "-1 deck.pptx\n" }, { "-1", "-1 deck.pptx\n" }, { "0, -1, 0", "0 Presentation\n" },
    };
    for (const auto &c : cases) {
        const std::string said = run("const d = Presentations.Open(arguments[0], " + QByteArray(c.arguments)
                + "); print(d.ReadOnly, d.Name.replace(/\\d/g, '')); d.Close()", { path });
        EXPECT_EQ(c.printed, said) << c.arguments;
    }
    // Numbers that are neither usual switches nor texts aren't guessed at: -1 in the place of a
    // password is refused when all five values are there.
    for (const char *arguments : { "1234", "-1, 0, 0, 0, 0", "'', 7" })
        EXPECT_NE(std::string::npos, run("Presentations.Open(arguments[0], " + QByteArray(arguments) + ")", { path }).find("doesn't take")) << arguments;
}

// The text is Arabic, so its width must follow NameComplexScript and not NameAscii. If the Latin
// font were used, all widths would be equal and the second answer would be true. If the names
// weren't matched to fonts, the first would be false.
TEST_F(Scripts, giveEachKindOfLettersItsFont)
{
    // Both stand for the same font; the first one is in every new presentation.
    EXPECT_EQ("true false\n", run(R"(
        const s = Application.Presentations.Add(0).Slides.Add(1, vyLayoutBlank);
        const width = font => {
            const text = s.Shapes.AddTextbox(1, 0, 0, 500, 50).TextFrame2.TextRange;
            text.Text = "مرحبا بالعالم";
            text.Font.NameAscii = "DejaVu Sans";
            text.Font.NameComplexScript = font;
            return text.BoundWidth;
        };
        print(width("Arial") === width("Helvetica"), width("Arial") === width("DejaVu Sans")))", {}));
}

TEST_F(Scripts, findTheFormatsOfTextsInFilesAgain)
{
    // There are 50 looks and 2 indents, 52 formats in all, each on a text box of its own. They are
    // counted once in the presentation and once in the file read back, so 52 + 52 - 4 = 100 when
    // none is lost. The comparison is strict: a value that comes back slightly rounded or as a
    // text counts as lost.
    EXPECT_EQ("100\n", run(R"(
        const p = Application.Presentations.Add(0), s = p.Slides.Add(1, vyLayoutBlank), formats = [];
        for (let look = 0; look < 50; look++)
            formats.push(["Font", "WordArtformat", look]);
        formats.push(["ParagraphFormat", "LeftIndentChars", 350], ["ParagraphFormat", "FirstLineIndentChars", -200]);
        const text = (deck, i) => deck.Slides(1).Shapes(i + 1).TextFrame2.TextRange;
        formats.forEach(([part, member, value], i) => {
            s.Shapes.AddTextbox(1, 0, 0, 100, 50).TextFrame.TextRange.Text = "Plans";
            text(p, i)[part][member] = value;
        });
        p.SaveCopyAs(arguments[0]);
        const again = Application.Presentations.Open(arguments[0], 0, 0, 0);
        const same = deck => formats.filter(([part, member, value], i) => text(deck, i)[part][member] === value).length;
        print(same(p) + same(again) - 4))", { program.file("formats.pptx") }));
}

TEST_F(Scripts, leaveWhatOthersChangedMeanwhile)
{
    const QString folder = program.folder.path() + QLatin1Char('/');
    // The second slide is added after saving, so the presentation has a change that Save would
    // want to write.
    ASSERT_EQ("", run("const p = Application.Presentations.Add(0); p.Slides.Add(1, 1); p.SaveAs(arguments[0] + 'a.pptx'); p.Slides.Add(2, 1)", { folder }));
    QFile theirs(folder + QLatin1String("a.pptx"));
    ASSERT_TRUE(theirs.remove() && theirs.open(QFile::ReadWrite));
    theirs.write("theirs");
    // Without this the text could still be in the buffer of the QFile while the script looks at
    // the file.
    theirs.flush();
    program.shell.answer = 0;
    EXPECT_NE(std::string::npos, run("Application.Presentations(1).Save()").find("Save would replace what another program changed"));
    theirs.seek(0);
    EXPECT_EQ("theirs", theirs.readAll());
    // Only the changed file is protected. Under another name the same presentation can be saved,
    // and then counts as saved there.
    EXPECT_EQ("b.pptx -1\n", run("const p = Application.Presentations(1); p.SaveAs(arguments[0] + 'b.pptx'); print(p.Name, p.Saved)", { folder }));
}

TEST_F(Scripts, hearWhatHappensToItems)
{
    registerWindows();
    // The numbers are the events in the order in which they arrive: first for deleting, then for
    // undoing it. After stop() the list must stay empty, though the slide is deleted once more.
    // The presentation is added without the 0 used elsewhere, because the last value is read from
    // its window.
    EXPECT_EQ("22,21,24,23,16\n15,22,21,24,23\n0 1\n",
        run("const p = Application.Presentations.Add(), s = p.Slides; s.Add(1, 1); s.Add(2, 1); let heard = [];"
            "const stop = listen(s, (event, slide) => heard.push(event));"
            "s(2).Delete(); print(heard.join()); heard = [];"
            "p.Undo(1); print(heard.join()); heard = [];"
            "stop(); s(2).Delete(); print(heard.length, p.Windows(1).View.Slide.SlideIndex)"));
    // The makers are shared by the whole process, so they are cleared for the tests that come
    // after.
    windowMakers() = {};
}

// It was dropped without a word.
TEST_F(Scripts, hearThatTheirChangesDuringAnUndoDontLast)
{
    // One undo calls the listener several times, so isFirst is cleared before the attempt and the
    // message appears only once. “added” would mean that the call went through. Redo and undo
    // afterwards must lead back to the same two slides, which shows that the attempt left nothing
    // in the history.
    EXPECT_EQ("Slides.Add can't change anything while listeners hear of an undo or redo\n2 2\n",
        run("const p = Application.Presentations.Add(), s = p.Slides; s.Add(1, 1); s.Add(2, 1); s(2).Delete(); let isFirst = true;"
            "const stop = listen(s, () => { if (!isFirst) return; isFirst = false; try { s.Add(1, 1); print('added') } catch (e) { print(e.message) } });"
            "p.Undo(1); stop(); const before = s.Count; p.Redo(1); p.Undo(1); print(before, s.Count)"));
}

TEST_F(Scripts, leaveOpenWhatPeopleHadOpenBefore)
{
    const QString path = program.file("mine.pptx");
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(path, FormatPptx));
    // Closed by people, one that a script left open may leave its address to theirs.
    KVPresentation *mine = nullptr, *left = nullptr;
    // Repeats until the presentation opened for a person has the address that the script's closed
    // one had. Only then does the test show that a script's claim isn't tied to a mere address.
    // The old pointer is compared but not used. After 100 rounds it goes on with what it has. From
    // the second round on, the person's presentation is closed first, so that the script opens one
    // of its own again.
    for (int i = 0; i < 100 && (!mine || mine != left); ++i) {
        if (mine)
            mine->Close(VARIANT_FALSE);
        EXPECT_EQ("", run("Application.Presentations.Open(arguments[0], '', '', -1, 0, 0)", { path }));
        left = program.application->presentations()->findByPath(path);
        ASSERT_TRUE(left);
        left->Close(VARIANT_FALSE);
        QCoreApplication::processEvents();
        mine = program.open(path);
    }
    ASSERT_TRUE(mine);
    mine->setSaved(false);
    const QByteArray use = "const d = Application.Presentations.Open(arguments[0], '', '', -1, 0, 0); print(d.Slides.Count); d.Saved = true; d.Close();";
    // The script gets the presentation that is already open. Its Close() must not take that away,
    // nor may its “Saved = true” hide that a person has unsaved work.
    EXPECT_EQ("1\n", run(use, { path }));
    EXPECT_EQ(mine, program.application->presentations()->findByPath(path));
    EXPECT_FALSE(mine->isSaved()) << "they are still asked";
    // Number 2, because the one that wrote the file is still open as number 1. A script that
    // closes a presentation it didn't open itself does close it.
    EXPECT_EQ("", run("Application.Presentations(2).Close()"));
    EXPECT_FALSE(program.application->presentations()->findByPath(path)) << "that was meant";
    EXPECT_EQ("1\n", run(use, { path }));
    EXPECT_FALSE(program.application->presentations()->findByPath(path)) << "it was the script's own";
}

TEST_F(Scripts, thatFailAreNoCrash)
{
    EXPECT_NE("", run("Application.Presentations.Add(0).Slides.Add(1, 1); nonsense()"));
    const QString backups = program.application->autoRecoverFolder();
    EXPECT_EQ(1, backup::findAll(backups).size()) << "what it made can be found";
    // Looks only for files directly in the folder, so the backup found above has to lie deeper.
    EXPECT_TRUE(QDir(backups).isEmpty(QDir::Files)) << "the next start would call it a crash";
}

TEST_F(Scripts, bringTerminalsNoCommandsOfPresentations)
{
    // A pseudo terminal, since what is printed depends on whether the output is one. The second
    // descriptor keeps the real output, to be put back before anything is checked; otherwise
    // messages of the test would go to the terminal as well.
    const int terminal = ::posix_openpt(O_RDWR | O_NOCTTY), usual = ::dup(STDOUT_FILENO);
    ASSERT_TRUE(::grantpt(terminal) == 0 && ::unlockpt(terminal) == 0);
    const int shown = ::open(::ptsname(terminal), O_RDWR | O_NOCTTY);
    ::dup2(shown, STDOUT_FILENO);
    // Calls start() and not run(), whose capture would replace the terminal as output.
    const int end = start("print('\\x1b[1mname\\x9b2J')");
    ::dup2(usual, STDOUT_FILENO);
    char text[100] = {};
    EXPECT_GT(::read(terminal, text, sizeof(text) - 1), 0);
    EXPECT_EQ(0, end);
    // U+009B begins a command just as “ESC [” does, so it is replaced, while the “ESC [1m” at the
    // front stays. The “\r” comes from the terminal, which turns each line feed into two
    // characters.
    EXPECT_STREQ("\x1b[1mname\uFFFD2J\r\n", text) << "its own bold letters stay";
    for (const int file : { terminal, usual, shown })
        ::close(file);
    EXPECT_EQ("\xC2\x9B\n", run("print('\\x9b')")) << "other programs get what there is";
}

TEST_F(Scripts, stopOperationsOnlyByTheWordTrue)
{
    const QString path = program.file("heard.pptx");
    // push() returns the new length, 1 after the first event. That counts as true in a condition
    // but isn't the value true, so saving has to go on.
    const char *const handlers[] = { "event => heard.push(event)", "event => true" };
    for (const char *handler : handlers) {
        const bool stops = strstr(handler, "true");
        // After stop() the second SaveAs must succeed with either handler. Closing at the end
        // frees the path for the next round.
        const std::string said = run("const heard = [], p = Application.Presentations.Add(0), stop = listen(" + QByteArray(handler)
                + "); try { p.SaveAs(arguments[0]); print('saved') } catch (e) { print('stopped') } stop(); p.SaveAs(arguments[0]); print('free'); p.Close()", { path });
        EXPECT_NE(std::string::npos, said.find(stops ? "stopped" : "saved")) << said;
        EXPECT_NE(std::string::npos, said.find("free")) << said;
    }
}

// The work that told them went on with what was gone, and ended the program.
TEST_F(Scripts, whatListenersCloseGoesWhenThatWorkIsDone)
{
    registerWindows();
    for (const char *close : { "p.Close()", "ActiveWindow.Close()", "while (Presentations.Count) Presentations(1).Close()" }) {
        for (const char *times : { "1", "2", "4" }) {
            // One function listens in three places and counts all their calls together, so 1, 2
            // and 4 let the closing happen at different points of the work. It happens once, as
            // the count is compared with ===. The script may well fail afterwards, since its
            // presentation is gone; its output is therefore shown only if the check below fails.
            const std::string said = run(QByteArray("const p = Presentations.Add(); let told = 0; p.Slides.Add(1, 2); const hear = () => { if (++told === ") + times + ") { p.Saved = true; " + close + " } };"
                + "const ends = [listen(hear), listen(p.Slides, hear), listen(p.Windows, hear)]; p.Slides.Add(1, 2); p.Slides.Add(1, 2); ends.forEach(end => end()); print(told, Presentations.Count)");
            EXPECT_EQ(0, program.application->presentations()->GetCount()) << close << ' ' << times << said;
        }
    }
}

TEST_F(Scripts, runCommandsInTheActiveWindow)
{
    registerWindows();
    // A command without a value switches: after style 3, the first undefined turns the numbering
    // off (0 -2) and the second brings back “2 3”. For bullets, 0 turns them off but keeps the
    // character, true sets the usual one, and a number is the character itself.
    const struct {
        const char *source, *printed;
    } cases[] = {
        { "Application.Presentations.Add(); print(commandState('NewHorizontalGuides').enabled);"
          "runCommand('NewHorizontalGuides'); print('done')",
            "true\ndone\n" },
        { "const s = Application.Presentations.Add().Slides.Add(1, vyLayoutBlank).Shapes.AddTextbox(1, 0, 0, 100, 50);"
          "const text = s.TextFrame.TextRange, list = text.ParagraphFormat.Bullet; text.Text = 'one'; s.Select();"
          "for (const value of ['style 4', 1, undefined, undefined]) { runCommand('Numbering', value); print(list.Type, list.Style) }"
          "for (const value of ['Wingdings 167', 0, true, 8212]) { runCommand('Bullets', value); print(list.Type, list.Character, list.Font.Name) }",
            "2 4\n2 3\n0 -2\n2 3\n1 167 Wingdings\n0 167 Wingdings\n1 8226 Arial\n1 8212 Arial\n" },
        { "const s = Application.Presentations.Add().Slides.Add(1, vyLayoutBlank).Shapes.AddTextbox(1, 0, 0, 100, 50);"
          "const font = s.TextFrame2.TextRange.Font; s.TextFrame.TextRange.Text = 'one'; font.WordArtformat = 36; font.Size = 30; s.Select();"
          "print(font.WordArtformat); runCommand('ClearWordArt'); print(font.WordArtformat, font.Size)",
            "36\n-2 30\n" },
        { "const own = Presentations.Add(); print(ActivePresentation === own, ActiveWindow.Presentation === own)", "true true\n" },
        { "runCommand('NewHorizontalGuides')", "can't run here and now" },
        { "commandState('Gruop')", "there is no command “Gruop”" },
    };
    // Searches for a part, because the errors in the last two cases come with file and line in
    // front.
    for (const auto &c : cases) {
        const std::string said = run(c.source);
        EXPECT_NE(std::string::npos, said.find(c.printed)) << c.source << '\n' << said;
        // Empties the application between the cases. The second last one expects its command to be
        // refused, which needs that no window is left from before.
        while (KVPresentation *open = program.application->activePresentation())
            open->Destroy();
    }
    windowMakers() = {};
}
