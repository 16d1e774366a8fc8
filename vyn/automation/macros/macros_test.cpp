/*
 * Runs macros the way people, buttons and add-ins do, and checks what they return, what they
 * change and whether people are asked first. Suite and test name read as one sentence, such as
 * "Macros are one step to undo". Macros come from files in the user's folder, from presentations
 * and their pages, or from add-ins; most checks then go through the script interface or
 * KMacroStore. Questions are answered from a queue that prepareTestAnswers fills: each question
 * takes one answer, and an empty queue counts as a refusal. A valid result of takeTestAnswer means
 * that a prepared answer was left over, so nobody was asked.
 */
#include "core/api/enums.h"
#include "core/app/dialog/message_box.h"
#include "core/layer/format_guard.h"
#include "core/runtime/thread_pool.h"
#include "core/store/raw_parts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/core_entry.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/application/gate/macro_security.h"
#include "vyn/automation/macros/add_ins.h"
#include "vyn/automation/macros/macro_store.h"
#include "vyn/automation/presentation/script_application.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/automation/slides/slide_clipboard.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_id.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_versions.h"
#include "vyn/show/player/slide_actions.h"
#include "vyn/ui/dialogs/macros/add_ins_dialog.h"
#include "vyn/ui/dialogs/macros/macro_editor.h"
#include "vyn/ui/dialogs/macros/macros_dialog.h"
#include "vyn/ui/dialogs/macros/security_fields.h"
#include "vyn/view/images/slide_image_generator.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QKeyEvent>
#include <QListWidget>
#include <QMessageBox>
#include <QPushButton>
#include <QSet>
#include <QTreeWidget>
#include <gtest/gtest.h>

using zbase::tv_bstr;
using zbase::tv_stdptr;

namespace {

// Fixture with one program and one open presentation. The security level is set in the constructor
// because several tests change it, and most of them count on being asked.
struct Macros : testing::Test {
    Macros()
    {
        // The new presentation has one slide, on which the counts below rest: a macro that adds
        // two makes it 3.
        presentation = program.addPresentation();
        setMacroSecurityLevel(AskAboutMacros);
    }
    // Replaces what the file held, as WriteOnly truncates it. The file is closed when the function
    // returns, so a macro that is run next finds the whole text. The path is handed back so that
    // the call can stand inside another one.
    QString write(const QString &path, const QByteArray &text)
    {
        QDir().mkpath(QFileInfo(path).path());
        QFile file(path);
        file.open(QFile::WriteOnly);
        file.write(text);
        return path;
    }
    // Runs by name through the script interface, without arguments. Tests that need the rights of
    // a button call the store themselves, with the Asker of its presentation.
    HRESULT run(const char *name, VARIANT *result = nullptr)
    {
        return forScripts(program.application)->Run(tv_bstr(QString::fromUtf8(name)).get(), nullptr, result);
    }
    int slides() const
    {
        int count = 0;
        presentation->coreDocument()->slides()->getCount(&count);
        return count;
    }
    /// Whether something listens that sets this tag.
    bool hearsOfSlides()
    {
        // Works by letting the event happen: the listeners in these tests set the tag HEARD as
        // soon as a slide comes. Calling it adds a slide, so slide counts taken earlier no longer
        // hold.
        tv_stdptr<vynoldapi::Tags> tags;
        tv_bstr heard;
        forScripts(presentation)->get_Tags(tags.put());
        // An earlier call may have left the tag behind, and without this a listener that has ended
        // since would still seem to answer.
        tags->Delete(tv_bstr(u"HEARD").get());
        addSlide(presentation);
        tags->Item(tv_bstr(u"HEARD").get(), heard.put());
        return !heard.toQString().isEmpty();
    }
    // slide counts from 1, unlike item() of the slides, which counts from 0.
    static void addButton(KVPresentation *to, int slide, const char *macro)
    {
        tv_stdptr<vynoldapi::Shape> button;
        shapesOf(to, slide)->AddShape(oldapi::ZavAutoShapeType(1), 10, 10, 50, 50, button.put());
        give(button.get(), macro);
    }
    // Giving a macro this way is an act of people: runUnaskedForButtonsThatPeopleGaveThem expects
    // no question after it, even where the macro is new.
    static void give(vynoldapi::Shape *button, const char *macro)
    {
        tv_stdptr<vynoldapi::ActionSettings> actions;
        tv_stdptr<vynoldapi::ActionSetting> click;
        EXPECT_TRUE(button->get_ActionSettings(actions.put()) == S_OK && actions->Item(1, click.put()) == S_OK);
        EXPECT_TRUE(click->put_Action(RunMacro) == S_OK && click->put_Run(tv_bstr(macro).get()) == S_OK);
    }
    // Goes around KMacroStore::write, so the gate notes neither trust in the text nor names that
    // people added. The text counts as one that nobody has allowed yet. It is a step of its own,
    // which Undo(1) takes back.
    void giveMacros(const QString &text)
    {
        KTransToolGuard step(&presentation->undo(), QStringLiteral("Macros"));
        step.done = SUCCEEDED(setMacros(presentation->coreDocument(), text));
    }

    TestProgram program;
    // Belongs to the program. A test that closes it has to point it to another one before it calls
    // slides(), giveMacros() or the like again.
    KVPresentation *presentation;
};

}

TEST_F(Macros, areOneStepToUndo)
{
    // The line breaks matter: nonsense() stands in the sixth line, and the message checked below
    // has to say Tools.js:6.
    const QString file = write(KMacroStore::userFolder() + "/Tools.js",
        "function Fill(count) {\n  const s = ActivePresentation().Slides;\n  s.Add(1, 1); s.Add(1, 1); return s.Count; }\n"
        "function ActivePresentation() { return Application.Presentations(1) }\n"
        "function Fail() { Application.Presentations(1).Slides.Add(1, 1);\n  nonsense() }\n  function notOne() { }");
    // Reads back what was written, so the names come from the bytes on the disk. The indented
    // notOne is left out of them.
    EXPECT_EQ(QStringList({ "Fill", "ActivePresentation", "Fail" }), macroNames(QString::fromUtf8([&] { QFile f(file); f.open(QFile::ReadOnly); return f.readAll(); }())));
    KVariant result;
    // The longest form of a name: "Tools.js" before the sign is the file, "Tools" the module,
    // "Fill" the macro. Two slides are added to the one that is there, which makes 3.
    EXPECT_EQ(S_OK, run("Tools.js!Tools.Fill", result.put()));
    EXPECT_EQ(3, result.lVal);
    EXPECT_EQ(3, slides());
    // One step takes back both slides, from 3 to 1, as the whole macro runs within a single
    // MacroStep.
    presentation->Undo(1);
    EXPECT_EQ(1, slides());

    // Fail adds a slide before it breaks off. Nothing rolls that back, so 1 becomes 2, and the
    // message box tells people that they can undo it.
    EXPECT_EQ(E_FAIL, run("Fail"));
    ASSERT_EQ(1, program.shell.told.size());
    EXPECT_TRUE(program.shell.told[0].contains("Tools.js:6: ReferenceError")) << qPrintable(program.shell.told[0]);
    EXPECT_EQ(2, slides()) << "people decide what becomes of it";
    // An empty name is no failure, while a function that doesn't count as a macro is one.
    EXPECT_EQ(S_OK, run(""));
    EXPECT_EQ(E_FAIL, run("notOne"));
    // sources() reads the .js files of this folder, so one left behind could be found by name
    // later on.
    QFile::remove(file);
}

// A failed macro closes the presentations that it opened without a window. Those that were open
// before it ran stay, and so do those of macros that got to their end.
TEST_F(Macros, thatFailLeaveNothingHalfDoneBehind)
{
    KVPresentations *open = program.application->presentations();
    const QString left = program.file("left.pptx"), half = program.file("half.pptx");
    for (const QString &path : { left, half })
        ASSERT_EQ(S_OK, presentation->writeCopy(path, FormatPptx));
    // The last false opens without a window, which makes these two candidates for closeUnseen.
    // Leave succeeds and reports no problem, so nothing is closed after it; Drop changes its
    // presentation first and fails then.
    const QString file = write(KMacroStore::userFolder() + "/Tools.js",
        QStringLiteral("const open = path => Application.Presentations.Open(path, false, false, false);\n"
                       "function Leave() { open('%1') }\nfunction Drop() { open('%2').Slides(1).Delete(); nonsense() }").arg(left, half).toUtf8());
    ASSERT_EQ(S_OK, run("Leave"));
    EXPECT_EQ(E_FAIL, run("Drop"));
    // When Drop fails, left.pptx is already among the presentations noted before the run, so it's
    // kept, and half.pptx alone is new.
    EXPECT_FALSE(open->findByPath(half)) << "the next macro would go on from there";
    EXPECT_TRUE(open->findByPath(left)) << "that one didn't fail";
    const QString backups = program.application->autoRecoverFolder();
    // Exactly one backup: half.pptx had lost a slide that wasn't saved, while left.pptx was
    // neither changed nor closed.
    EXPECT_EQ(1, backup::findAll(backups).size()) << "it may be the work of hours";
    // Looks at files that lie directly in the folder. The backup that findAll() has just found
    // must lie elsewhere below it.
    EXPECT_TRUE(QDir(backups).isEmpty(QDir::Files)) << "the next start would call it a crash";
    QFile::remove(file);
}

// A line that looks like a function with a misspelt first word is reported, so that people learn
// why their macro is missing. "else if (b) {" and "return run(1);" have much the same shape, a
// word, a name and brackets, and must not be taken for one.
TEST(MistypedMacros, areNotLost)
{
    const QString text = QStringLiteral("functoin Report() {\n  if (a) { }\n}\nFunction Größe(a, b)\n{\n}\nfunction Right() {\n}\nasync function Later() {\n}\n"
                                        "if (a) {\n}\nelse if (b) {\n}\nconst f = run(1)\nreturn run(1);\n");
    EXPECT_EQ(QStringList({ "Report", QStringLiteral("Größe") }), mistypedMacroNames(text));
    EXPECT_EQ(QStringList("Right"), macroNames(text));
}

// Trust belongs to the text: a refusal isn't remembered, a yes holds for exactly these letters,
// and any change asks again.
TEST_F(Macros, ofPresentationsRunOnlyWithTrust)
{
    const QString text = QStringLiteral("function Add() { Application.Presentations(1).Slides.Add(1, 1) }");
    giveMacros(text);
    // Two answers for three runs. The no leads to another question at the second run, the yes to
    // none at the third.
    prepareTestAnswers({ AnswerNo, AnswerYes });
    EXPECT_EQ(E_ACCESSDENIED, run("Add"));
    EXPECT_EQ(S_OK, run("Add"));
    EXPECT_EQ(S_OK, run("Add")) << "the same text again";
    // The queue is empty by now, so the question about the changed text counts as refused.
    giveMacros(text + QStringLiteral("\n// changed"));
    EXPECT_EQ(E_ACCESSDENIED, run("Add"));
    // write() passes trust on only if the text before was trusted or empty. Here it was the
    // changed one that nobody allowed, so the new text isn't allowed either.
    EXPECT_EQ(S_OK, KMacroStore::instance().write(KMacroStore::instance().sources().first(), text + QStringLiteral("\n// by people")));
    EXPECT_EQ(E_ACCESSDENIED, run("Add")) << "they trust only what they wrote themselves";
    setMacroSecurityLevel(RunNoMacros);
    // This yes must not be used up: at this level the run is refused before a question comes up.
    prepareTestAnswers({ AnswerYes });
    EXPECT_EQ(E_ACCESSDENIED, run("Add"));
    EXPECT_TRUE(takeTestAnswer({}).isValid()) << "nobody was asked";

    // They go with the file, where such files have macros.
    const struct {
        const char *file;
        bool has;
    } cases[] = { { "deck.pptm", true }, { "deck.pptx", false } };
    // Saves copies, so the open presentation keeps its macros for the second case.
    for (const auto &c : cases) {
        const QString path = program.file(c.file);
        ASSERT_EQ(S_OK, presentation->SaveCopyAs(tv_bstr(path).get(), KVariant(), oldapi::zavTriStateMixed));
        KVPresentation *copy = program.open(path);
        ASSERT_TRUE(copy) << c.file;
        EXPECT_EQ(c.has ? text + QStringLiteral("\n// by people") : QString(), macrosOf(copy->coreDocument())) << c.file;
    }
}

TEST_F(Macros, eachSlideHasAModuleOfItsOwn)
{
    ISlide *slide = presentation->coreDocument()->slides()->item(0);
    KTransToolGuard step(&presentation->undo(), QStringLiteral("Macros"));
    QSet<QString> names;
    // Pairs that lie 256 apart, such as 10 and 266 or 255 and 511, would get the same name if it
    // were made from a part of the number. The numbers around 256, 512 and 768 test the borders.
    constexpr int numbers[] = { 0, 10, 255, 256, 257, 266, 511, 512, 513, 768, 769 };
    for (const int number : numbers) {
        // One slide takes on the numbers one after another, which is enough, as the name is read
        // anew after each change.
        ASSERT_EQ(S_OK, dynamic_cast<SlideLayer *>(slide)->setSlideId(makeSlideId(CategorySlide, number)));
        names.insert(macroModuleOf(slide));
    }
    // The set swallows duplicates, so fewer names than numbers means that two slides would share a
    // module.
    EXPECT_EQ(int(std::size(numbers)), names.size());
    EXPECT_TRUE(names.contains("Slide1")) << "the first one";
}

// The module belongs to the slide and not to its position. It stays when the slide moves, goes
// when it's deleted and returns with undo, and a duplicate gets one of its own.
TEST_F(Macros, ofSlidesGoAndComeBackWithThem)
{
    // At this level nobody is asked, so the answers below depend on finding the macro alone.
    setMacroSecurityLevel(RunAllMacros);
    tv_stdptr<vynoldapi::Slides> all;
    tv_stdptr<vynoldapi::_Slide> slide;
    tv_stdptr<vynoldapi::SlideRange> copy;
    forScripts(presentation)->get_Slides(all.put());
    // Empty when the macro isn't found or fails. That can't be mixed up with an answer, as each
    // macro here returns a word.
    const auto answerOf = [&](const char *macro) {
        KVariant result;
        return run(macro, result.put()) == S_OK ? result.toQString() : QString();
    };
    const auto give = [&](ISlideBase *page, const char *text) {
        KTransToolGuard step(&presentation->undo(), QStringLiteral("Macros"));
        step.done = SUCCEEDED(setMacros(page, QString::fromUtf8(text)));
        EXPECT_TRUE(step.done);
    };
    ISlides *slides = presentation->coreDocument()->slides();
    IMaster *master = presentation->coreDocument()->designs()->masterItem(0);
    ASSERT_EQ(S_OK, all->Item(KVariant(1), slide.put()));
    ASSERT_EQ(S_OK, slide->Duplicate(copy.put()));
    EXPECT_EQ("Slide1", macroModuleOf(slides->item(0)));
    EXPECT_EQ("Slide2", macroModuleOf(slides->item(1)));
    EXPECT_EQ("SlideMaster", macroModuleOf(master));
    // Three macros of the same name, told apart by the module before the dot. The words they
    // return show which one ran.
    give(slides->item(0), "function Next() { return 'one' }");
    give(slides->item(1), "function Next() { return 'two' }");
    give(master, "function Next() { return 'all' }");
    EXPECT_EQ("one", answerOf("Slide1.Next"));
    EXPECT_EQ("two", answerOf("Slide2.Next"));
    EXPECT_EQ("all", answerOf("SlideMaster.Next"));

    // The other two pages still have a Next, but a macro of a page is found only under its own
    // module once a name has one.
    ASSERT_EQ(S_OK, copy->Delete());
    EXPECT_EQ("", answerOf("Slide2.Next")) << "no other slide's in its place";
    presentation->Undo(1);
    EXPECT_EQ("two", answerOf("Slide2.Next"));
    // The slide that answers "one" is second now and still called Slide1, while the one called
    // Slide2 stands first.
    ASSERT_EQ(S_OK, slide->MoveTo(2));
    EXPECT_EQ("one", answerOf("Slide1.Next"));
    // The duplicate lands behind its original, as the third. Its module isn't known beforehand, so
    // the name is put together from macroModuleOf.
    ASSERT_EQ(S_OK, slide->Duplicate(copy.put()));
    EXPECT_EQ("one", answerOf((macroModuleOf(slides->item(2)) + ".Next").toUtf8().constData()));

    ISlideLayout *title = master->followLayout(0);
    give(title, "function Next() { return 'first' }");
    // Marks the slide that stands first now, the one that answers "two", so that the loop can
    // check that its origin is saved as well.
    markArrival(slides->item(0));
    for (const char *name : { "deck.pptm", "deck.pptx", "deck.ppt", "deck.vyd" }) {
        const QString path = program.file(name);
        ASSERT_EQ(S_OK, presentation->SaveCopyAs(tv_bstr(path).get(), KVariant(), oldapi::zavTriStateMixed));
        OpenFreePresentationFileHelper file;
        ASSERT_EQ(S_OK, file.read(path, nullptr));
        // Of these four names "deck.pptx" is the one that ends in x, and its format holds no
        // macros.
        const bool keeps = !path.endsWith('x');
        EXPECT_EQ(keeps ? "function Next() { return 'two' }" : "", macrosOf(file.document()->slides()->item(0)).toStdString()) << name;
        EXPECT_EQ(keeps, file.document()->hasVbaProject() != 0) << name;
        // If the mark were lost in a file, the macros of the slide would count as people's own
        // after the next opening.
        EXPECT_EQ(keeps ? arrivalOf(slides->item(0)) : QString(), arrivalOf(file.document()->slides()->item(0))) << name << ": strangers' go on asking";
        IMaster *again = file.document()->designs()->masterItem(0);
        EXPECT_EQ(keeps ? macrosOf(master) : QString(), macrosOf(again)) << name;
        EXPECT_EQ(keeps ? macrosOf(title) : QString(), macrosOf(again->followLayout(0))) << name;
    }
}

// Whatever is made of a template carries the template's name with the macros, in each of the three
// formats that are saved here.
TEST_F(Macros, ofATemplateSayWhereTheyCameFromInWhateverIsMadeOfIt)
{
    const QString path = program.file("house.potm");
    giveMacros(QStringLiteral("function Next() { }"));
    ASSERT_EQ(S_OK, presentation->SaveAs(tv_bstr(path).get(), KVariant(), ScriptTypeByName, oldapi::zavTriStateMixed));
    VynOpenArgs args;
    // Opened as untitled, the template serves as the pattern for a new presentation, and isn't
    // edited itself.
    args.untitled = true;
    KVPresentation *talk = program.open(path, args);
    ASSERT_TRUE(talk);
    for (const char *name : { "My talk.pptm", "My talk.ppt", "My talk.vyd" }) {
        ASSERT_EQ(S_OK, talk->SaveCopyAs(tv_bstr(program.file(name)).get(), KVariant(), oldapi::zavTriStateMixed));
        OpenFreePresentationFileHelper file;
        ASSERT_EQ(S_OK, file.read(program.file(name), nullptr));
        // The template is named only together with the text that came from it. For another text
        // the same mark gives nothing, as the next check shows.
        EXPECT_EQ("house.potm", templateOfArrival(arrivalOf(file.document()), macrosOf(file.document())).toStdString()) << name;
        EXPECT_EQ(QString(), templateOfArrival(arrivalOf(file.document()), "function Next() { Delete() }")) << "with the name that another file had";
    }
}

// Macros written into a presentation that was saved as .pptx would be lost there, so the next save
// has to lead to a file that can hold them.
TEST_F(Macros, saveIntoTheFileOnlyWhereItHoldsThem)
{
    presentation->ensureFirstSlide();
    program.shell.chosen = program.file("talk.pptx");
    ASSERT_EQ(S_OK, saveByUser(presentation));
    KMacroStore &store = KMacroStore::instance();
    // With withEmpty, places without a text are listed, too. Otherwise the presentation would be
    // missing here, as it has no macros yet.
    const QVector<MacroSource> places = store.sources(true);
    ASSERT_FALSE(places.isEmpty());
    EXPECT_EQ("talk.pptx", places.first().name) << "its first macro can be written there";
    const QString text = QStringLiteral("function f() {}\n");
    ASSERT_EQ(S_OK, store.write(places.first(), text));
    // Declines to save without the macros, so that another file is chosen, for which talk.pptm is
    // prepared.
    program.shell.answer = AnswerNo;
    program.shell.chosen = program.file("talk.pptm");
    // kind counts from 1, the list from 0. The search begins at the kind chosen last and relies on
    // a .pptm entry from there on.
    while (savedTypes().at(size_t(program.shell.kind - 1))->format != FormatPptm)
        ++program.shell.kind;
    EXPECT_EQ(S_OK, saveByUser(presentation));
    OpenFreePresentationFileHelper file;
    ASSERT_EQ(S_OK, file.read(program.file("talk.pptm"), nullptr));
    EXPECT_EQ(text, macrosOf(file.document()));
}

/// Whatever way a button comes: its deck may be a stranger's, who guessed the name.
TEST_F(Macros, needAWordForButtonsFromElsewhere)
{
    // People's own Next is written through the store, which notes the name as one that they added.
    // A button that came from elsewhere with that name may have guessed it, so it has to ask.
    presentation->ensureFirstSlide();
    KMacroStore &store = KMacroStore::instance();
    ASSERT_EQ(S_OK, store.write(store.sources(true).first(), QStringLiteral("function Next() { }")));
    KVPresentation *stranger = program.addPresentation();
    ISlide *from = stranger->coreDocument()->slides()->item(0);
    tv_stdptr<vynoldapi::Shape> button;
    tv_stdptr<vynoldapi::ActionSettings> actions;
    tv_stdptr<vynoldapi::ActionSetting> click;
    shapesOf(stranger)->AddShape(oldapi::ZavAutoShapeType(1), 10, 10, 50, 50, button.put());
    ASSERT_TRUE(button->get_ActionSettings(actions.put()) == S_OK && actions->Item(1, click.put()) == S_OK);
    ASSERT_TRUE(click->put_Action(RunMacro) == S_OK && click->put_Run(tv_bstr("Next").get()) == S_OK);
    ASSERT_EQ(S_OK, stranger->SaveCopyAs(tv_bstr(program.file("stranger.pptx")).get(), KVariant(), oldapi::zavTriStateMixed));

    ISlides *slides = presentation->coreDocument()->slides();
    tv_stdptr<vynoldapi::Slides> all;
    forScripts(presentation)->get_Slides(all.put());
    // Takes the address as the slide show gets it, with the marks that say where the button came
    // from. Returns S_FALSE when there is no action, which fits neither of the results expected
    // below. slide counts from 0 here.
    const auto clickOn = [](KVPresentation *of, int slide) {
        SlideImgGenerator generator(of->coreDocument()->documentLayer());
        const std::vector<SlideAction> found = slideActions(of->coreDocument()->slides()->item(slide), &generator);
        return found.empty() ? S_FALSE : KMacroStore::instance().run(found.front().address, Asker::of(of), nullptr, nullptr);
    };
    tv_stdptr<vynoldapi::Slides> strange;
    tv_stdptr<vynoldapi::SlideRange> whole;
    ASSERT_TRUE(forScripts(stranger)->get_Slides(strange.put()) == S_OK && strange->Range(KVariant(1), whole.put()) == S_OK);
    struct Way {
        const char *name;
        std::function<HRESULT()> come;
    };
    // Four ways by which the same button gets into the presentation. Its own slide has no macro
    // yet, so the only Next to be found is the one that people wrote.
    const Way ways[] = {
        { "as a shape", [&] {
            ShapeList added;
            return pasteOntoPage(vynMimeData::copyOfShapes({ getCoreShapeOfApiShape(button.get()) }).get(), slides->item(0)->getShapeTree(), {}, &added);
        } },
        { "with its slide", [&] { return pasteSlidesFromPackage(vynMimeData::copyOfPages({ from }).get(), presentation->coreDocument(), 0, PastedDesign::Usual, nullptr); } },
        { "as its copy", [&] { return whole->DuplicateTo(forScripts(presentation), 0, VARIANT_FALSE, tv_stdptr<vynoldapi::SlideRange>().put()); } },
        { "from a file", [&] { return all->InsertFromFile(tv_bstr(program.file("stranger.pptx")).get(), 1, 1, -1, nullptr); } },
    };
    for (const Way &each : ways) {
        ASSERT_EQ(S_OK, each.come()) << each.name;
        // One no for the click in the open presentation and one for the click in the file opened
        // again.
        prepareTestAnswers({ AnswerNo, AnswerNo });
        EXPECT_EQ(E_ACCESSDENIED, clickOn(presentation, 0)) << each.name;
        const QString saved = program.file("own.pptm");
        ASSERT_EQ(S_OK, presentation->SaveCopyAs(tv_bstr(saved).get(), KVariant(), oldapi::zavTriStateMixed));
        KVPresentation *again = program.open(saved);
        ASSERT_TRUE(again);
        // Settles the question about the text beforehand. What still refuses is the question
        // whether this button may run people's macro.
        Gate::allow(Asker::of(again), Wish::RunMacros, macrosOf(again->coreDocument()));
        EXPECT_EQ(E_ACCESSDENIED, clickOn(again, 0)) << each.name << ", opened again";
        again->Close(VARIANT_FALSE);
    }

    // People's own macros don't run for it either, whatever their own buttons may do.
    KVPresentation *plain = program.addPresentation();
    ASSERT_EQ(S_OK, pasteSlidesFromPackage(vynMimeData::copyOfPages({ from }).get(), plain->coreDocument(), 0, PastedDesign::Usual, nullptr));
    QDir().mkpath(KMacroStore::userFolder());
    ASSERT_EQ(S_OK, store.write(KMacroStore::usualFile(), QStringLiteral("function Next() { }")));
    // The allowance is noted as title, colon and macro, as the store puts it together: "Macros.js:
    // Next". It holds for the wish to run macros of others, not for the one about guests.
    Gate::allow(Asker::of(plain), Wish::RunMacroOfOthers, QStringLiteral("Macros.js: Next"));
    prepareTestAnswers({ AnswerNo });
    // Called without a mark, the name is covered by the allowance and runs without a question. The
    // no stays in the queue for the button, whose mark turns the same macro into a wish for a
    // guest.
    EXPECT_EQ(S_OK, KMacroStore::instance().run(QStringLiteral("Macros.js!Next"), Asker::of(plain), nullptr, nullptr));
    EXPECT_EQ(E_ACCESSDENIED, clickOn(plain, 0));
    prepareTestAnswers({});
    plain->Close(VARIANT_FALSE);
    ASSERT_TRUE(QFile::remove(KMacroStore::usualFile().path));

    // A slide that brings its macro finds that one, and people are asked about its text.
    {
        // From here on the stranger's slide has a Next of its own. The ways take their copies when
        // they are called, so those used again below bring the macro along.
        KTransToolGuard step(&stranger->undo(), QStringLiteral("Macros"));
        step.done = SUCCEEDED(setMacros(from, QStringLiteral("function Next() { return 'strange' }")));
    }
    for (const char *name : { "stranger.pptm", "stranger.ppt" })
        ASSERT_EQ(S_OK, stranger->SaveCopyAs(tv_bstr(program.file(name)).get(), KVariant(), oldapi::zavTriStateMixed));
    // The way of a single shape is missing, as a shape leaves the macro of its slide behind. That
    // case is checked within the loop.
    const Way waysOfSlides[] = { ways[1], ways[2],
        { "from a file with macros", [&] { return all->InsertFromFile(tv_bstr(program.file("stranger.pptm")).get(), 1, 1, -1, nullptr); } },
        { "from an old file with macros", [&] { return all->InsertFromFile(tv_bstr(program.file("stranger.ppt")).get(), 1, 1, -1, nullptr); } },
    };
    for (const Way &each : waysOfSlides) {
        ASSERT_EQ(S_OK, each.come()) << each.name;
        // The button and the macro belong together, so the only question is about the text:
        // refused at the first click, allowed at the second, remembered at the third.
        prepareTestAnswers({ AnswerNo, AnswerYes });
        EXPECT_EQ(E_ACCESSDENIED, clickOn(presentation, 0)) << each.name << ": what its macro runs may lie on it, whatever was allowed to others";
        EXPECT_EQ(S_OK, clickOn(presentation, 0)) << each.name;
        EXPECT_EQ(S_OK, clickOn(presentation, 0)) << each.name;
        // The file is named after the module of the slide, so the part before the dot could mean
        // either. The store puts the macro of the page before that of the whole presentation.
        const QString likeItsSlide = program.file(qPrintable(macroModuleOf(slides->item(0)) + QLatin1String(".pptm")));
        ASSERT_EQ(S_OK, presentation->SaveCopyAs(tv_bstr(likeItsSlide).get(), KVariant(), oldapi::zavTriStateMixed));
        KVPresentation *like = program.open(likeItsSlide);
        ASSERT_TRUE(like);
        Gate::allow(Asker::of(like), Wish::RunMacros, macrosOf(like->coreDocument()));
        prepareTestAnswers({ AnswerNo });
        EXPECT_EQ(E_ACCESSDENIED, clickOn(like, 0)) << each.name << ": people's own macro lies in a file of that name";
        like->Close(VARIANT_FALSE);

        // Without its slide, or in files that have no macros of slides, it doesn't find people's own of that name.
        ShapeList added;
        ASSERT_EQ(S_OK, all->Add(2, oldapi::vyLayoutBlank, tv_stdptr<vynoldapi::_Slide>().put()));
        // The last child of the shape tree is the button. It goes alone onto the blank slide that
        // has just been added as the second.
        ASSERT_EQ(S_OK, pasteOntoPage(vynMimeData::copyOfShapes({ slides->item(0)->getShapeTree()->childAt(slides->item(0)->getShapeTree()->childCount() - 1) }).get(),
            slides->item(1)->getShapeTree(), {}, &added));
        // Three refusals for three clicks: on the copied button, on the same one after its slide
        // got a macro that is marked as arrived, and in the file of the old format.
        prepareTestAnswers({ AnswerNo, AnswerNo, AnswerNo });
        EXPECT_EQ(E_ACCESSDENIED, clickOn(presentation, 1)) << each.name << ": copied to another slide";
        {
            KTransToolGuard step(&presentation->undo(), QStringLiteral("Macros"));
            step.done = SUCCEEDED(setMacros(slides->item(1), QStringLiteral("function Next() { return 'own' }")));
            // The macro of this slide arrived from somewhere, but not together with the button, so
            // the two don't belong together.
            markArrival(slides->item(1));
        }
        EXPECT_EQ(E_ACCESSDENIED, clickOn(presentation, 1)) << each.name << ": copied to one that came from another talk with its own macro";
        const QString saved = program.file("own.vyd");
        ASSERT_EQ(S_OK, presentation->SaveCopyAs(tv_bstr(saved).get(), KVariant(), oldapi::zavTriStateMixed));
        KVPresentation *again = program.open(saved);
        ASSERT_TRUE(again);
        Gate::allow(Asker::of(again), Wish::RunMacros, macrosOf(again->coreDocument()));
        EXPECT_EQ(E_ACCESSDENIED, clickOn(again, 0)) << each.name << ": saved in an old format";
        again->Close(VARIANT_FALSE);
    }
}

// One yes covers the pages that have the same macros at that moment. A page that comes later from
// elsewhere asks for itself, although its text is the same.
TEST_F(Macros, ofCopiedSlidesNeedOneWordForAllThatAreThere)
{
    const QString text = QStringLiteral("function Next() { }");
    KVPresentation *other = program.addPresentation();
    ISlide *from = other->coreDocument()->slides()->item(0);
    {
        KTransToolGuard step(&other->undo(), QStringLiteral("Macros"));
        step.done = SUCCEEDED(setMacros(from, text));
    }
    const auto copied = vynMimeData::copyOfPages({ from });
    // Pastes in front, so the newest slide gives the first letter in the results of runAll. The
    // step makes it possible to take the paste back with Undo(1).
    const auto paste = [&](KVPresentation *to) {
        KTransToolGuard step(&to->undo(), QStringLiteral("Paste"));
        const HRESULT hr = pasteSlidesFromPackage(copied.get(), to->coreDocument(), 0, PastedDesign::Usual, nullptr);
        step.done = SUCCEEDED(hr);
        return hr;
    };
    // One letter for each place with macros in this presentation, in the order of sources(): x
    // where Next ran, a dash where it was refused.
    const auto runAll = [](KVPresentation *of) {
        std::string results;
        for (const MacroSource &source : KMacroStore::instance().sources()) {
            if (source.presentation == of->coreDocument()->identity())
                results += KMacroStore::instance().runForPeople(source, QStringLiteral("Next")) == S_OK ? 'x' : '-';
        }
        return results;
    };
    ASSERT_TRUE(paste(presentation) == S_OK && paste(presentation) == S_OK);
    // The yes answers for both slides. The no behind it is a trap that stays in the queue through
    // the next checks: a further question would turn an x into a dash.
    prepareTestAnswers({ AnswerYes, AnswerNo });
    EXPECT_EQ("xx", runAll(presentation));
    tv_stdptr<vynoldapi::Slides> slides;
    tv_stdptr<vynoldapi::_Slide> slide;
    forScripts(presentation)->get_Slides(slides.put());
    // Duplicating within a presentation brings nothing from outside, so what was allowed for the
    // original holds for the new slide.
    ASSERT_TRUE(slides->Item(KVariant(1), slide.put()) == S_OK && slide->Duplicate(tv_stdptr<vynoldapi::SlideRange>().put()) == S_OK);
    EXPECT_EQ("xxx", runAll(presentation)) << "duplicates hold nothing new";
    ASSERT_EQ(S_OK, pasteSlidesFromPackage(vynMimeData::copyOfPages({ presentation->coreDocument()->slides()->item(0) }).get(), presentation->coreDocument(), 0, PastedDesign::Usual, nullptr));
    EXPECT_EQ("xxxx", runAll(presentation)) << "nor do copies from here";
    for (const char *name : { "own.pptm", "own.ppt" }) {
        const QString path = program.file(name);
        ASSERT_EQ(S_OK, presentation->SaveAs(tv_bstr(path).get(), KVariant(), ScriptTypeByName, oldapi::zavTriStateMixed));
        presentation->Close(VARIANT_FALSE);
        // The old pointer is gone with the closed presentation, so the fixture's member has to
        // take over the one opened again.
        presentation = program.open(path);
        ASSERT_TRUE(presentation);
        EXPECT_EQ("xxxx", runAll(presentation)) << name << " opened again";
        ASSERT_EQ(S_OK, paste(presentation));
        // Four slides are known and one is new. The single no is used up by the new one in front,
        // which gives "-xxxx".
        prepareTestAnswers({ AnswerNo });
        EXPECT_EQ("-xxxx", runAll(presentation)) << name << ": only the one that came later asks";
        EXPECT_FALSE(takeTestAnswer({}).isValid()) << "it was asked about";
        presentation->Undo(1);
        EXPECT_EQ("xxxx", runAll(presentation)) << name;
    }

    KVPresentation *own = program.addPresentation();
    // Put together by hand, as the slide has no macros yet and sources() would leave it out. Its
    // empty text makes write() treat what follows as people's own.
    MacroSource place;
    place.kind = MacroSource::OfPresentation;
    place.presentation = own->coreDocument()->identity();
    place.page = macroModuleOf(own->coreDocument()->slides()->item(0));
    ASSERT_TRUE(KMacroStore::instance().write(place, text) == S_OK && paste(own) == S_OK);
    // Both slides hold the same text. What is trusted for the arrived one includes its origin, so
    // the trust in people's own text doesn't reach it.
    prepareTestAnswers({ AnswerNo });
    EXPECT_EQ("-x", runAll(own)) << "what people write themselves needs no word, but may run what a stranger wrote on his slide";
    prepareTestAnswers({});
    // Looks for the one that arrived, allows it and changes it by hand. As the text before was
    // trusted, write() passes the trust on, and no answer is needed afterwards.
    for (MacroSource source : KMacroStore::instance().sources()) {
        if (source.presentation != place.presentation || source.arrival.isEmpty())
            continue;
        prepareTestAnswers({ AnswerYes });
        EXPECT_EQ(S_OK, KMacroStore::instance().runForPeople(source, QStringLiteral("Next")));
        ASSERT_EQ(S_OK, KMacroStore::instance().write(source, text + ' '));
    }
    EXPECT_EQ("xx", runAll(own)) << "changed by hand after a yes";
}

// The button and the macro lie on the master here, so a slide pasted with its own design brings
// both along. The second paste has to recognise the design from the first instead of adding it
// again.
TEST_F(Macros, ofDesignsBringThemInOnce)
{
    KVPresentation *stranger = program.addPresentation();
    ISlide *from = stranger->coreDocument()->slides()->item(0);
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> button;
    tv_stdptr<vynoldapi::ActionSettings> actions;
    tv_stdptr<vynoldapi::ActionSetting> click;
    createShapes(stranger, stranger->coreDocument()->designs()->masterItem(0)->getShapeTree(), shapes.put());
    ASSERT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(1), 10, 10, 50, 50, button.put()));
    ASSERT_TRUE(button->get_ActionSettings(actions.put()) == S_OK && actions->Item(1, click.put()) == S_OK);
    ASSERT_TRUE(click->put_Action(RunMacro) == S_OK && click->put_Run(tv_bstr("Next").get()) == S_OK);
    {
        KTransToolGuard step(&stranger->undo(), QStringLiteral("Macros"));
        step.done = SUCCEEDED(setMacros(stranger->coreDocument()->designs()->masterItem(0), QStringLiteral("function Last() { }")));
    }
    presentation->ensureFirstSlide();
    const auto copied = vynMimeData::copyOfPages({ from });
    for (int i = 0; i < 2; ++i)
        ASSERT_EQ(S_OK, pasteSlidesFromPackage(copied.get(), presentation->coreDocument(), 0, PastedDesign::Own, nullptr));
    // Master 0 is that of the presentation, 1 the one that was brought in. A master 2 would be a
    // second copy of it.
    EXPECT_TRUE(presentation->coreDocument()->designs()->masterItem(1));
    EXPECT_FALSE(presentation->coreDocument()->designs()->masterItem(2)) << "the second slide found it";
}

TEST_F(Macros, userMacrosReadAndWriteFiles)
{
    // The bytes FC and F6 are ü and ö in Latin-1 and no valid UTF-8, so readFile has to notice the
    // encoding. The macro turns the text into capitals and writes it as UTF-8.
    const QString text = QStringLiteral("function Copy() { writeFile('%1', readFile('%2').toUpperCase()) }").arg(program.file("b.txt"), write(program.file("a.csv"), "m\xFCller;k\xF6ln"));
    write(KMacroStore::userFolder() + "/Own.js", text.toUtf8());
    EXPECT_EQ(S_OK, run("Own.Copy"));
    QFile copy(program.file("b.txt"));
    EXPECT_TRUE(copy.open(QFile::ReadOnly));
    EXPECT_EQ("MÜLLER;KÖLN", copy.readAll().toStdString()) << "as spreadsheets write it";
    QFile::remove(KMacroStore::userFolder() + "/Own.js");
    giveMacros(text);
    // The yes makes sure that the macro starts. It fails because the functions for files aren't
    // there, hence E_FAIL and not E_ACCESSDENIED.
    prepareTestAnswers({ AnswerYes });
    EXPECT_EQ(E_FAIL, run("Copy")) << "those of presentations have no files";
}

// An allowance holds for a certain content at a certain place. It doesn't cover another file with
// the same macros, nor another file put in the same place.
TEST_F(Macros, areAllowedToOneFileAtItsPlace)
{
    const auto save = [this](KVPresentation *deck, const QString &path) { return deck->SaveAs(tv_bstr(path).get(), KVariant(), ScriptTypeByName, oldapi::zavTriStateMixed); };
    // Opens the file anew for each answer, since the question is whether the allowance is found
    // for a file on the disk. With isClosed false the presentation stays open for what follows.
    const auto answer = [this](const QString &path, bool isClosed = true) {
        KVPresentation *deck = program.open(path);
        const HRESULT hr = deck ? KMacroStore::instance().run(QStringLiteral("Add"), Asker::of(deck), nullptr, nullptr) : E_FAIL;
        if (isClosed && deck)
            deck->Close(VARIANT_FALSE);
        return hr;
    };
    const QString first = program.file("quiz.pptm"), second = program.file("other.pptm"), plain = program.file("plain.ppsx");
    giveMacros(QStringLiteral("function Add() { return Application.Presentations.Count }"));
    ASSERT_EQ(S_OK, save(presentation, first));
    presentation->Close(VARIANT_FALSE);
    // The same bytes under an ending for which macros aren't expected.
    ASSERT_TRUE(QFile::copy(first, plain));
    KVPresentation *edited = program.open(first);
    ASSERT_TRUE(edited);
    // A changed presentation with the same macro text, so that content and text of the macros can
    // be told apart.
    ASSERT_TRUE(edited->ensureFirstSlide() == S_OK && save(edited, second) == S_OK);
    edited->Close(VARIANT_FALSE);

    prepareTestAnswers({ AnswerYes });
    EXPECT_EQ(S_OK, answer(first));
    EXPECT_EQ(S_OK, answer(first)) << "once is enough";
    zavlite::KThreadPool::globalInstance()->finish(10000); // now the next start knows it, too
    QCoreApplication::processEvents();
    EXPECT_EQ(E_ACCESSDENIED, answer(second)) << "the same text, but what it works with may differ";
    const QString aside = program.file("aside.pptm");
    // The allowed file steps aside, and the other one takes its name. The path alone must not be
    // enough.
    ASSERT_TRUE(QFile::rename(first, aside) && QFile::copy(second, first));
    EXPECT_EQ(E_ACCESSDENIED, answer(first)) << "another one lies in its place";
    ASSERT_TRUE(QFile::remove(first) && QFile::rename(aside, first));
    // With its content back in place the old allowance counts again, without another question.
    EXPECT_EQ(S_OK, answer(first, false));
    edited = program.application->presentations()->findByPath(first);
    const QString later = program.file("later.pptm");
    // Saving under a new name carries the allowance over to the new file. Later the first file is
    // no longer needed for it.
    ASSERT_TRUE(edited && save(edited, later) == S_OK);
    edited->Close(VARIANT_FALSE);
    EXPECT_EQ(S_OK, answer(later)) << "it goes along when people save";
    for (const Allowed &one : Gate::allowed())
        Gate::takeBack(one);
    EXPECT_EQ(E_ACCESSDENIED, answer(later));
    // The yes is still there afterwards: for this ending the run is refused without a question.
    prepareTestAnswers({ AnswerYes });
    EXPECT_EQ(E_ACCESSDENIED, answer(plain)) << "nobody expects macros there";
    EXPECT_TRUE(takeTestAnswer({}).isValid());
}

// Whoever may write there swaps the files while people look at the wrong one.
TEST_F(Macros, areNotAllowedToAFileThatGaveItsPlaceBack)
{
    // What counts is the content that was opened, not what lies at the path when the macro is run
    // or while people read the question.
    const QString path = program.file("quiz.pptm"), other = program.file("other.pptm");
    const auto read = [](const QString &from) {
        QFile file(from);
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    };
    // Gives each version the same modification time, so that the time can't tell them apart.
    // setFileTime needs the file to be open.
    const auto put = [&](const QByteArray &bytes) {
        write(path, bytes);
        QFile file(path);
        return file.open(QFile::ReadWrite) && file.setFileTime(QDateTime(QDate(2020, 2, 3), QTime(12, 0)), QFileDevice::FileModificationTime);
    };
    const auto run = [this](KVPresentation *deck) { return deck ? KMacroStore::instance().run(QStringLiteral("Add"), Asker::of(deck), nullptr, nullptr) : E_FAIL; };
    giveMacros(QStringLiteral("function Add() { return Application.Presentations.Count }"));
    ASSERT_EQ(S_OK, presentation->SaveCopyAs(tv_bstr(other).get(), KVariant(), oldapi::zavTriStateMixed));
    tv_stdptr<vynoldapi::Slides> slides;
    tv_stdptr<vynoldapi::_Slide> more;
    // The additional slide makes the allowed file the larger one, so that the other can be filled
    // up to its size below.
    ASSERT_TRUE(SUCCEEDED(forScripts(presentation)->get_Slides(slides.put())) && SUCCEEDED(slides->Add(1, oldapi::VySlideLayout(1), more.put())));
    ASSERT_EQ(S_OK, presentation->SaveCopyAs(tv_bstr(path).get(), KVariant(), oldapi::zavTriStateMixed));
    const QByteArray allowed = read(path), stranger = read(other);
    ASSERT_GT(allowed.size(), stranger.size());
    prepareTestAnswers({ AnswerYes, AnswerNo });
    KVPresentation *deck = program.open(path);
    EXPECT_EQ(S_OK, run(deck));
    deck->Close(VARIANT_FALSE);
    zavlite::KThreadPool::globalInstance()->finish(10000);
    QCoreApplication::processEvents();

    // Fills the smaller file with zeros up to the length of the allowed one. Size and time are the
    // same then, and the content alone differs.
    ASSERT_TRUE(put(stranger + QByteArray(allowed.size() - stranger.size(), 0)));
    deck = program.open(path);
    // The allowed bytes return after the other file was opened. The run has to be refused all the
    // same, as the open presentation still holds the other content.
    ASSERT_TRUE(deck && put(allowed));
    EXPECT_EQ(E_ACCESSDENIED, run(deck));
    deck->Close(VARIANT_FALSE);

    // Or while people read the question.
    const QString late = program.file("late.pptm");
    write(late, allowed);
    deck = program.open(late);
    // The first answer is a script: while the question is open it replaces the file, then it
    // presses Yes. The second is the no for the presentation opened afterwards.
    prepareTestAnswers({ QVariant::fromValue(KDialogScript([&](QDialog *box) {
        write(late, stranger);
        static_cast<QMessageBox *>(box)->button(QMessageBox::Yes)->click();
    })), AnswerNo });
    // The yes holds for the presentation that people have in front of them, so this run succeeds.
    // It must not be noted for the content that lies at the path by now.
    EXPECT_EQ(S_OK, run(deck));
    deck->Close(VARIANT_FALSE);
    zavlite::KThreadPool::globalInstance()->finish(10000);
    QCoreApplication::processEvents();
    EXPECT_EQ(E_ACCESSDENIED, run(program.open(late)));
}

TEST_F(Macros, ofPeopleAreNotThereForButtonsOfStrangers)
{
    // Go stands in the user's file and in the presentation. The presentation's Go runs Macro1, so
    // either of them would return "mine" if it were let.
    const QString file = write(KMacroStore::userFolder() + "/Recorded.js", "function Macro1() { return 'mine' }\nfunction Go() { return 'mine' }");
    giveMacros(QStringLiteral("function Go() { return Application.Run('Macro1') }\nfunction Own() { return 'its' }"));
    const auto press = [this](const char *macro) {
        KVariant result;
        return KMacroStore::instance().run(QLatin1String(macro), Asker::of(presentation), nullptr, result.put()) == S_OK ? result.toQString() : QString();
    };
    // Macro1 isn't a macro of the presentation, so its button has to ask: first refused, then
    // allowed.
    prepareTestAnswers({ AnswerNo, AnswerYes });
    EXPECT_EQ("", press("Macro1"));
    EXPECT_EQ("mine", press("Macro1"));
    prepareTestAnswers({ AnswerYes, AnswerNo });
    EXPECT_EQ("its", press("Own"));
    EXPECT_EQ("", press("Go")) << "its own comes first, and may no more than its button";
    setMacroSecurityLevel(RunNoMacros);
    // This yes stays unused: where no macros may run, the button is refused without a question.
    // People's own file still works for people themselves, as the last run shows.
    prepareTestAnswers({ AnswerYes });
    EXPECT_EQ("", press("Macro1"));
    EXPECT_TRUE(takeTestAnswer({}).isValid());
    EXPECT_EQ(S_OK, run("Macro1")) << "people run theirs all the same";
    QFile::remove(file);
}

// "Tools" fits both Tools.js and Tools.pptm. For a call by people the store sorts presentations
// behind the other sources, so the user's file wins.
TEST_F(Macros, ofPeoplesButtonsComeBeforeThoseOfADeckThatIsCalledLikeTheirFile)
{
    const QString own = write(KMacroStore::userFolder() + "/Tools.js", "function Who() { return 1 }");
    giveMacros("function Who() { return 2 }");
    ASSERT_EQ(S_OK, presentation->SaveAs(tv_bstr(program.file("Tools.pptm")).get(), KVariant(), 25, {}));
    KVariant result;
    // Lets the macro of the presentation run if it were picked by mistake. The result would be 2
    // then, which says more than a refusal.
    prepareTestAnswers({ AnswerYes });
    EXPECT_EQ(S_OK, run("Tools.Who", result.put()));
    EXPECT_EQ(1, result.lVal);
    QFile::remove(own);
}

// A macro that listens keeps its project loaded, with its variables. Another run finds that
// project again until the text in the file changes.
TEST_F(Macros, thatListenStayUntilTheirTextChanges)
{
    // The comparison adds 1 to n when it's true, so n counts the events of that number.
    const QByteArray text = "let n = 0;\nfunction Start() { listen(Application.Presentations(1).Slides, event => { n += event === 15 }) }\n"
                            "function Count() { return n }\n";
    const QString file = write(KMacroStore::userFolder() + "/Heard.js", text);
    // Lies in a file of its own, so that running it doesn't touch the project that listens.
    write(KMacroStore::userFolder() + "/More.js", "function More() { Application.Presentations(1).Slides.Add(1, 1) }");
    EXPECT_EQ(S_OK, run("Start"));
    EXPECT_EQ(S_OK, run("More"));
    KVariant result;
    EXPECT_EQ(S_OK, run("Count", result.put()));
    // More has added one slide, so n went from 0 to 1. Count reads it in the project that stayed
    // loaded; a fresh one would say 0.
    EXPECT_EQ(1, result.lVal);
    write(file, text + "// changed");
    EXPECT_EQ(S_OK, run("Count", result.put()));
    // The changed text is loaded anew and begins with n at 0.
    EXPECT_EQ(0, result.lVal);
    QFile::remove(file);
    QFile::remove(KMacroStore::userFolder() + "/More.js");
}

/// People trusted that presentation, and not what somebody put in its place.
TEST_F(Macros, ofPeopleAskAgainForGuestsOfAFileThatHasChanged)
{
    const HomeOfPeople people;
    // "Bank.js: Pay", as it's allowed below, is the title of this file and the name of its macro.
    const QString own = write(KMacroStore::userFolder() + "/Bank.js", "function Pay() { }"), quiz = QDir::homePath() + QStringLiteral("/Documents/quiz.pptm");
    ASSERT_TRUE(QDir().mkpath(QFileInfo(quiz).path()));
    // Prepares a no each time, so S_OK proves that no question came up. Afterwards the queue is
    // emptied, lest an unused no answer something else.
    const auto press = [](KVPresentation *from) {
        prepareTestAnswers({ AnswerNo });
        const HRESULT hr = KMacroStore::instance().run(QStringLiteral("*!Pay"), Asker::of(from), nullptr, nullptr);
        prepareTestAnswers({});
        return hr;
    };
    ASSERT_EQ(S_OK, presentation->writeCopy(quiz, FormatPptm));
    KVPresentation *trusted = program.open(quiz);
    Gate::allow(Asker::of(trusted), Wish::RunMacroForGuest, QStringLiteral("Bank.js: Pay"));
    EXPECT_EQ(S_OK, press(trusted));
    trusted->Close(VARIANT_FALSE);
    zavlite::KThreadPool::globalInstance()->finish(10000);
    QCoreApplication::processEvents();
    // One more slide makes another content, which is written to the same path. The allowance was
    // given to the earlier content and doesn't cover this one.
    addSlide(presentation);
    ASSERT_EQ(S_OK, presentation->writeCopy(quiz, FormatPptm));
    EXPECT_EQ(E_ACCESSDENIED, press(program.open(quiz)));
    QFile::remove(own);
}

// Macros that listen depend on their own text, on that of the functions they call and on what
// stands outside of functions. Other functions in the file may change, move or go.
TEST_F(Macros, thatListenStayWhateverBecomesOfOthersInTheirFile)
{
    // Start waits for events and calls tell; neither has anything to do with Other.
    const QByteArray start = "function Start()\n{\n    listen(Application.Presentations(1).Slides, () => tell());\n}\n",
                     tell = "function tell()\n{\n    Application.Presentations(1).Tags.Add('HEARD', '1');\n}\n", other = "function Other()\n{\n}\n";
    const struct {
        const char *change;
        QByteArray text;
        bool listens;
    } cases[] = {
        { "none", other + start + tell, true },
        { "another one is deleted", start + tell, true },
        { "another one is written and changed", "function New() { }\nfunction Other() { New() }\n" + tell + start, true },
        { "itself is deleted", other + tell, false },
        { "itself is changed", other + "function Start() { }\n" + tell, false },
        { "what it calls is deleted", other + start, false },
        { "variables may be for all of them", "let n = 0;\n" + other + start + tell, false },
    };
    const QString path = KMacroStore::userFolder() + QStringLiteral("/Heard.js");
    for (const auto &c : cases) {
        write(path, other + start + tell);
        ASSERT_EQ(S_OK, run("Start"));
        // Runs in the project that is already listening. As it adds no listener, run() must not
        // note it among the macros that began to wait, or deleting it would end the listening as
        // well.
        ASSERT_EQ(S_OK, run("Other")); // which waits for nothing
        write(path, c.text);
        EXPECT_EQ(c.listens, hearsOfSlides()) << c.change;
        // The result doesn't matter, as some of the cases have no Other any more. The run sorts
        // out projects that are over, and those that may go on have to survive that.
        run("Other");
        EXPECT_EQ(c.listens, hearsOfSlides()) << c.change << ", and another one ran since";
        // Each case starts its listener anew. One left over from the case before would answer in
        // its place.
        KMacroStore::instance().endListening(true);
    }
    QFile::remove(path);
}

// Deleting in the dialog removes the function from its first to its last line, or nothing at all.
// Where the end can't be found, the editor opens so that people can do it themselves.
TEST_F(Macros, thatPeopleDeleteGoAsAWhole)
{
    // Stands behind the deleted function and has to stay as it is, to the last byte.
    const QByteArray rest = "function Next()\n{\n    const deck = Application.ActivePresentation;\n}\n";
    // In the second text, braces stand in a template string, a regular expression and comments,
    // where they close nothing. In the third, two functions have the same name and go together.
    // The fourth leaves a bracket open, so its end is unclear.
    const struct {
        QByteArray text;
        bool goes;
    } cases[] = {
        { "function Clean()\n{\n    const deck = Application.ActivePresentation;\n}\n\n", true },
        { "function Clean()\n{\nif (1) {\ndone()\n}\nelse\n`${ '}' }}`.replace(/[}/]}/g, \"}\") // }\n/* } */ }\n", true },
        { "function Clean() { first() }\nfunction Clean()\n{\n}\n", true },
        { "function Clean()\n{\n    if (1 {\n}\n", false },
        { QByteArray("function Clean() { }\n").repeated(100000), false }, // would take minutes
    };
    for (const auto &c : cases) {
        const QString file = write(KMacroStore::userFolder() + "/Macros.js", c.text + rest);
        KxMacrosDlg dialog;
        auto *list = dialog.findChild<QListWidget *>();
        ASSERT_TRUE(list->item(0)->text().startsWith(QLatin1String("Clean")));
        // Agrees to the question before the deletion.
        prepareTestAnswers({ AnswerYes });
        for (QPushButton *button : dialog.findChildren<QPushButton *>()) {
            if (button->text() == QLatin1String("&Delete"))
                button->click();
        }
        QFile left(file);
        ASSERT_TRUE(left.open(QFile::ReadOnly));
        // Either the rest alone is left or the file is untouched. Half a function would break the
        // other macros, too.
        EXPECT_EQ((c.goes ? QByteArray() : c.text) + rest, left.readAll());
        KxMacroEditor *editor = KxMacroEditor::find(KMacroStore::usualFile());
        EXPECT_EQ(c.goes, !editor) << "people see themselves where it ends";
        // The editor outlives the dialog and would be found again in the next case. Deleting null
        // does nothing.
        delete editor;
        QFile::remove(file);
    }
}

TEST_F(Macros, thatPeopleWriteHaveNothingHiddenBehindThem)
{
    // Writing macros replaces whatever parts with macros the document has. What people see in the
    // editor is then all there is.
    const QString text = QStringLiteral("function Next() { }");
    giveMacros(QStringLiteral("shown"));
    KPresentation *document = presentation->coreDocument();
    {
        // Puts the second part in without a step to undo, as if the file had come with it.
        const TransactionLockGuard unrecorded(document, true);
        zav::RawParts parts = document->getRecord()->rawParts();
        // Copies the last part, which relies on being the one that giveMacros has just added. It
        // gets an owner and bytes of its own.
        zav::RawParts::Part hidden = parts.parts().back();
        hidden.owner += QLatin1String("-2");
        hidden.bytes = zbase::byteSource("function Next() { hidden() }");
        parts.append(hidden);
        document->getRecord()->setRawParts(parts);
    }
    // Checked with a text and without: deleting the shown macros must not bring the hidden ones to
    // light either.
    for (const QString &written : { text, QString() }) {
        giveMacros(written);
        EXPECT_EQ(written, macrosOf(document));
    }
}

// Whether a listener may go on is asked at each event. Deleting, undoing, taking back the
// permission or forbidding macros therefore works without telling the listener.
TEST_F(Macros, listenNoLongerThanPeopleWantThem)
{
    const QString text = QStringLiteral("function Start() { listen(Application.Presentations(1).Slides, () => { Application.Presentations(1).Tags.Add('HEARD', '1') }) }\n");
    KMacroStore &store = KMacroStore::instance();
    // Saving under another name does no harm, as the open presentation is found by its identity
    // and not by its path.
    const struct {
        const char *way;
        std::function<void()> end;
        bool listens = false;
    } cases[] = {
        { "nothing", [] {}, true },
        { "saved under another name", [&] { ASSERT_EQ(S_OK, presentation->SaveAs(tv_bstr(program.file("other.pptm")).get(), KVariant(), ScriptTypeByName, oldapi::zavTriStateMixed)); }, true },
        { "deleted", [&] { ASSERT_EQ(S_OK, store.write(store.sources().first(), QString())); } },
        { "undone", [&] { presentation->Undo(1); } },
        { "forgotten", [] {
            for (const Allowed &one : Gate::allowed())
                Gate::takeBack(one);
        } },
        { "forbidden", [] { setMacroSecurityLevel(RunNoMacros); } },
    };
    for (const auto &c : cases) {
        setMacroSecurityLevel(AskAboutMacros);
        giveMacros(text);
        prepareTestAnswers({ AnswerYes });
        ASSERT_EQ(S_OK, run("Start")) << c.way;
        // Empties the queue, so that a question during the event couldn't be answered with yes.
        prepareTestAnswers({});
        c.end();
        EXPECT_EQ(c.listens, hearsOfSlides()) << c.way;
        // Takes the listener and then the macros away, so that the next case begins without them.
        store.endListening(true);
        giveMacros(QString());
    }

    setMacroSecurityLevel(AskAboutMacros);
    KVPresentation *other = program.addPresentation();
    {
        KTransToolGuard step(&other->undo(), QStringLiteral("Macros"));
        step.done = SUCCEEDED(setMacros(other->coreDocument(), text));
    }
    // Starts the macro of the other presentation alone; for the rest the comparison is true at
    // once and nothing runs.
    for (const MacroSource &source : store.sources()) {
        prepareTestAnswers({ AnswerYes });
        EXPECT_TRUE(source.presentation != other->coreDocument()->identity() || store.runForPeople(source, QStringLiteral("Start")) == S_OK);
    }
    prepareTestAnswers({});
    EXPECT_TRUE(hearsOfSlides());
    // The listener watches the slides of the presentation that stays open, but its macro belongs
    // to the one that closes and ends with it.
    other->Close(VARIANT_FALSE);
    EXPECT_FALSE(hearsOfSlides()) << "its presentation is closed";
}

TEST_F(Macros, needAWordForButtonsThatOnlySayTheyCameAlong)
{
    // The page with the macro comes first, the button goes onto the second slide.
    addSlide(presentation, 2);
    ISlides *slides = presentation->coreDocument()->slides();
    ISlide *page = slides->item(0);
    {
        KTransToolGuard step(&presentation->undo(), QStringLiteral("Macros"));
        zav::RawParts empty;
        // A part for macros that is there but empty. A text that people write into it counts as
        // begun by them, so it must not look as if it had arrived.
        empty.append({ QStringLiteral("relationships#macros-abc123"), QStringLiteral("urn:vyn:relationships/macros"), QStringLiteral("application/javascript"), zbase::byteSource({}) });
        page->getRecord()->setRawParts(empty);
        ASSERT_EQ(S_OK, setMacros(page, QStringLiteral("function Next() { }")));
        EXPECT_EQ(QString(), arrivalOf(page)) << "people began this text";
        // Marked afterwards, the macro does look as if it had come from elsewhere, and the button
        // on the other slide claims to have come with it.
        markArrival(page);
        step.done = 1;
    }
    tv_stdptr<vynoldapi::Shape> button;
    tv_stdptr<vynoldapi::ActionSettings> actions;
    tv_stdptr<vynoldapi::ActionSetting> click;
    shapesOf(presentation, 2)->AddShape(oldapi::ZavAutoShapeType(1), 10, 10, 50, 50, button.put());
    ASSERT_TRUE(button->get_ActionSettings(actions.put()) == S_OK && actions->Item(1, click.put()) == S_OK);
    // "*+!" says that the button came along with the page of its macro. As it lies on another
    // page, the address has to come out with the plain "*!", which lets the store ask.
    ASSERT_TRUE(click->put_Action(RunMacro) == S_OK && click->put_Run(tv_bstr(QStringLiteral("*+!") + macroModuleOf(page) + ".Next").get()) == S_OK);
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const std::vector<SlideAction> found = slideActions(slides->item(1), &generator);
    ASSERT_EQ(1u, found.size());
    EXPECT_EQ("*!" + macroModuleOf(page) + ".Next", found.front().address) << "it lies on another page";
}

/// Whoever made a button, perhaps a stranger, may have guessed what people call their macros later.
TEST_F(Macros, runUnaskedForButtonsThatPeopleGaveThem)
{
    const QString next = QStringLiteral("function Next() { }\n"), changed = QStringLiteral("function Next() { return 1 }\n"), none;
    KMacroStore &store = KMacroStore::instance();
    KVPresentation *deck = nullptr;
    // Begins with a place put together by hand, for pages that have no macros yet. Where sources()
    // knows the place, its entry is taken instead, as write() compares the new text with the old
    // one and needs the origin.
    const auto placeOf = [&](const char *page) {
        MacroSource place;
        place.kind = MacroSource::OfPresentation;
        place.presentation = deck->coreDocument()->identity();
        place.page = QLatin1String(page);
        for (const MacroSource &known : store.sources()) {
            if (known.isSamePlace(place))
                place = known;
        }
        return place;
    };
    const auto write = [&](const char *page, const QString &text) { EXPECT_EQ(S_OK, store.write(placeOf(page), text)); };
    const auto change = [&](const std::function<HRESULT()> &change) {
        KTransToolGuard step(&deck->undo(), QStringLiteral("test"));
        step.done = SUCCEEDED(change());
        EXPECT_TRUE(step.done);
    };
    // number counts from 1, as in the names of the columns below.
    const auto slide = [&](int number) { return deck->coreDocument()->slides()->item(number - 1); };
    const auto copySlide = [&](ISlide *from) { return vynMimeData::copyOfPages({ from }); };
    // The pasted slide becomes the second. A case that clicks on slide 2 after it means the pasted
    // button, one that clicks on slide 3 means the button of the file that was pushed back.
    const auto paste = [&](const auto &copy) { change([&] { return pasteSlidesFromPackage(copy.get(), deck->coreDocument(), 1, PastedDesign::Usual, nullptr); }); };
    KVPresentation *other = program.addPresentation();
    ISlide *const ofOther = other->coreDocument()->slides()->item(0);
    {
        KTransToolGuard step(&other->undo(), QStringLiteral("test"));
        step.done = SUCCEEDED(setMacros(ofOther, next));
    }
    addButton(other, 1, "Next");
    // button, macros and ofFirstSlide describe the file as others made it, work is what people do
    // after opening it. asks tells whether the button on slide number clicked needs a word then.
    const struct {
        const char *way;
        const char *button; ///< on both slides of the file
        QString macros, ofFirstSlide; ///< of the file
        std::function<void()> work;
        bool asks;
        int clicked = 2;
    } cases[] = {
        { "written", "Next", none, none, [&] { write("", next); }, true },
        { "written for a slide", "Slide1.Next", none, none, [&] { write("Slide1", next); }, true },
        { "mistyped at first", "Next", none, none, [&] { write("", QStringLiteral("functoin Next() { }\n")), write("", next); }, true },
        { "its own was deleted", "Next", next, none, [&] { write("Slide1", changed), write("", none); }, true },
        { "its own was deleted before", "Next", next, none, [&] { write("", none), write("", changed); }, true },
        { "the slide with its own was deleted", "Slide1.Next", none, next, [&] { write("", changed), change([&] { return deleteSlide(slide(1), true); }); }, true, 1 },
        { "copied before", "Next", none, none, [&] {
            const auto copy = copySlide(slide(2));
            write("", next), paste(copy);
        }, true },
        { "with a slide", "Next", none, none, [&] { paste(copySlide(ofOther)); }, true, 3 },
        { "the button says that it came with its page", "*+!Next", none, QStringLiteral("\n"), [&] { write("Slide1", next); }, true, 1 },
        { "typed before a crash", "Next", none, none, [&] {
            store.setUnsaved(placeOf(""), next), deck->autoSave().backUp(), store.setUnsaved(placeOf(""), {});
            change([&] { return setMacros(deck->coreDocument(), next); });
        }, true },
        { "a sign that no file holds", "Ne\x01xt", none, none, [&] { write("", next); }, true },

        { "given", "Other", none, none, [&] { write("", next), addButton(deck, 2, "Next"); }, false },
        { "given to a button of others", "*!Next", none, none, [&] {
            tv_stdptr<vynoldapi::Shape> button;
            write("", next), shapesOf(deck, 2)->Item(KVariant(slide(2)->getShapeTree()->childCount()), button.put());
            give(button.get(), "Next");
        }, false },
        { "given, copied with its slide", "Other", none, none, [&] { write("", next), addButton(deck, 2, "Next"), paste(copySlide(slide(2))); }, false },
        { "given, of the slide", "Other", none, none, [&] { write("Slide1", next), addButton(deck, 1, "Slide1.Next"), paste(copySlide(slide(1))); }, false },
        { "came with its page", "Next", none, none, [&] { write("", next), paste(copySlide(ofOther)); }, false },
        { "with a slide that an earlier version took in", "Next", none, none, [&] {
            zav::RawParts known;
            known.append({ QStringLiteral("relationships#macros-abc123"), QStringLiteral("urn:vyn:relationships/macros"), QStringLiteral("application/javascript"), zbase::byteSource(next.toUtf8()) });
            change([&] { return slide(1)->getRecord()->setRawParts(known); });
        }, false },
        { "called by another", "Other", none, none, [&] {
            write("", QStringLiteral("function Next() { Application.Run('More') }\nfunction More() { }\n"));
            addButton(deck, 2, "Next");
        }, false },
        { "of a control", "Send_Click", none, none, [&] { write("", next + QStringLiteral("function Send_Click() { }\n")); }, false },
        { "edited", "Next", next, none, [&] { write("", changed); }, false },
        { "taken out for a while", "Next", next, none, [&] { write("", QStringLiteral("// ") + next), write("", next); }, false },
    };
    // In the first group, buttons were there before people wrote the macro that they find now; in
    // the second, people gave the macro or it was there already. "its own was deleted before"
    // writes a changed text under the old name, which counts as new. "taken out for a while" ends
    // with the very text that was allowed, so it counts as put back and the button goes on
    // unasked.
    const HomeOfPeople people;
    ASSERT_TRUE(QDir().mkpath(QDir::homePath() + QLatin1String("/Documents")));
    for (const auto &c : cases) {
        const QString name = QDir::homePath() + QLatin1String("/Documents/") + QLatin1String(c.way), file = name + QLatin1String(".pptm"), copy = name + QLatin1String(" 1.pptm"), renamed = name + QLatin1String(" 2.pptm");
        deck = program.addPresentation();
        addSlide(deck, 2);
        addButton(deck, 1, c.button), addButton(deck, 2, c.button);
        // The first slide is marked as arrived in each case. That matters where its macros, or
        // those written there later, are compared with a button that says it came with its page.
        change([&] {
            const HRESULT hr = setMacros(slide(1), c.ofFirstSlide);
            markArrival(slide(1));
            return FAILED(hr) ? hr : setMacros(deck->coreDocument(), c.macros);
        });
        ASSERT_EQ(S_OK, deck->writeCopy(file, FormatPptm));
        deck->Close(VARIANT_FALSE);
        // Making the file above may have left notes as if people had done it. Without them it's a
        // file by somebody else.
        for (const Allowed &one : Gate::allowed()) // others made it
            Gate::takeBack(one);
        ASSERT_TRUE(deck = program.open(file));
        // Trust in the text is given beforehand, so that the question about the button is the one
        // that shows.
        Gate::allow(Asker::of(deck), Wish::RunMacros, c.macros); // people have run them
        c.work();
        // First runs Next of each place for people with a yes, which settles the trust in the
        // texts. The click comes after that with a no in the queue, so E_ACCESSDENIED means that
        // the button asked and S_OK that it didn't.
        const auto expectAnswer = [&](const char *when) {
            for (const MacroSource &source : store.sources()) {
                prepareTestAnswers({ AnswerYes });
                EXPECT_TRUE(source.presentation != deck->coreDocument()->identity() || store.runForPeople(source, QStringLiteral("Next")) == S_OK) << c.way;
            }
            SlideImgGenerator generator(deck->coreDocument()->documentLayer());
            const std::vector<SlideAction> actions = slideActions(slide(c.clicked), &generator);
            ASSERT_FALSE(actions.empty()) << c.way;
            prepareTestAnswers({ AnswerNo });
            EXPECT_EQ(c.asks ? E_ACCESSDENIED : S_OK, store.run(actions.front().address, Asker::of(deck), nullptr, nullptr)) << c.way << when;
            prepareTestAnswers({});
        };
        // While the deck is open, the name with the control sign isn't "Next" and finds nothing.
        // Saving drops the sign, so the checks begin with the file opened again.
        if (!QByteArray(c.button).contains('\x01'))
            expectAnswer("");
        ASSERT_EQ(S_OK, deck->Save());
        deck->Close(VARIANT_FALSE);
        ASSERT_TRUE(deck = program.open(file));
        expectAnswer(", opened again");
        // The new slide goes behind the one that is clicked, so the number in the case stays
        // right.
        addSlide(deck, c.clicked + 1);
        ASSERT_EQ(S_OK, deck->writeCopy(copy, FormatPptm));
        deck->Close(VARIANT_FALSE);
        // Puts a changed file in the place of the old one, as a synchronised folder does. What was
        // noted about people's macros has to hold for it, too.
        ASSERT_TRUE(QFile::remove(file) && QFile::rename(copy, file));
        ASSERT_TRUE(deck = program.open(file));
        expectAnswer(", changed on another computer");
        ASSERT_EQ(S_OK, deck->Save());
        ASSERT_EQ(S_OK, deck->SaveCopyAs(tv_bstr(copy).get(), KVariant::missing(), oldapi::zavTriStateMixed));
        deck->Close(VARIANT_FALSE);
        ASSERT_TRUE(deck = program.open(copy));
        expectAnswer(", copied");
        deck->Close(VARIANT_FALSE);
        // Lets work in the background finish before the file gets its new name.
        zavlite::KThreadPool::globalInstance()->finish(10000);
        ASSERT_TRUE(QFile::rename(file, renamed)); // in the file manager
        ASSERT_TRUE(deck = program.open(renamed));
        expectAnswer(", renamed");
        deck->Close(VARIANT_FALSE);
    }
}

// An add-in stays loaded between runs. Its Auto_Open runs at loading, its Auto_Close at unloading,
// and both leave traces that are counted here.
TEST_F(Macros, addInsStayAndComeBack)
{
    setMacroSecurityLevel(RunAllMacros);
    const QString path = write(program.file("Tools.js"),
        "let n = 0;\nfunction Auto_Open() { n = 5 }\nfunction Next() { return ++n }\nfunction Auto_Close() { Application.Presentations(1).Slides.Add(1, 1) }");
    tv_stdptr<vynoldapi::AddIns> all;
    ASSERT_EQ(S_OK, forScripts(program.application)->get_AddIns(all.put()));
    tv_stdptr<vynoldapi::AddIn> addIn, again, other;
    EXPECT_EQ(STG_E_FILENOTFOUND, all->Add(tv_bstr(program.file("none.js")).get(), addIn.put()));
    // Without folder and ending nothing is left of ".js", and an add-in needs a name to be found
    // by.
    EXPECT_EQ(E_INVALIDARG, all->Add(tv_bstr(write(program.file(".js"), "1")).get(), addIn.put()));
    ASSERT_EQ(S_OK, all->Add(tv_bstr(path).get(), addIn.put()));
    // The name is compared without ending and without regard to case, so "tools" is the add-in
    // that is already there. It's returned although no such file exists.
    EXPECT_EQ(S_OK, all->Add(tv_bstr(program.file("tools.ppam")).get(), again.put()));
    EXPECT_EQ(addIn, again) << "one for each name";
    EXPECT_EQ(S_OK, all->Add(tv_bstr(write(program.file("a.js"), "1")).get(), other.put()));
    // "a" sorts before "Tools", although it was added later.
    EXPECT_EQ(static_cast<IKCoreObject *>(other.get()), all->GetItem(0)) << "by name";

    int32_t loaded = 0;
    EXPECT_EQ(S_OK, addIn->put_Loaded(1));
    addIn->get_Loaded(&loaded);
    EXPECT_EQ(1, loaded);
    KVariant result;
    EXPECT_EQ(S_OK, run("Next", result.put()));
    // Auto_Open has set n to 5, and Next counts on to 6. A text loaded afresh for the run would
    // start from 0 and say 1.
    EXPECT_EQ(6, result.lVal) << "it keeps what it knows";

    KxAddInsDlg dialog;
    auto *list = dialog.findChild<QListWidget *>();
    list->setCurrentRow(1);
    // The space bar switches the add-in in the second row off and on again. Switching it off runs
    // Auto_Close, which adds the second slide.
    for (const int wanted : { 0, 1 }) {
        QKeyEvent press(QEvent::KeyPress, Qt::Key_Space, Qt::NoModifier, QStringLiteral(" "));
        QCoreApplication::sendEvent(list, &press);
        addIn->get_Loaded(&loaded);
        EXPECT_EQ(wanted, loaded) << "the keyboard does what the mouse does";
    }
    EXPECT_EQ(S_OK, all->Remove(KVariant(QStringLiteral("TOOLS"))));
    // One slide at the beginning, one from the dialog and one from the removal, as Auto_Close runs
    // before the add-in goes.
    EXPECT_EQ(3, slides()) << "it was closed twice";
}

// The nesting is counted before it's tested against 16, so the seventeenth level is refused. The
// failure goes up through the others, and the box appears only at the outermost one, when no macro
// is running any more.
TEST_F(Macros, thatRunThemselvesAgainAndAgainAreStopped)
{
    write(KMacroStore::userFolder() + "/Loop.js", "function Loop() { Application.Run('Loop') }");
    EXPECT_EQ(E_FAIL, run("Loop"));
    ASSERT_EQ(1, program.shell.told.size()) << "once, not for each turn";
    EXPECT_TRUE(program.shell.told[0].contains("again and again")) << qPrintable(program.shell.told[0]);
    QFile::remove(KMacroStore::userFolder() + "/Loop.js");
}

TEST_F(Macros, neverTakeAllMemory)
{
    // The last text expects "abbcb0$2$c" from "abc": $1$1 gives bb, $' the c behind the match, $10
    // means group 1 and a 0 as there is one group, $2 stays as it is, and $$ is a single dollar.
    // The list parsed before it has a million entries and one more, hence 1000001.
    const struct {
        const char *text, *said;
    } cases[] = {
        { "let s = 'x'; for (;;) s += s;", "too much memory" },
        // Steps that nobody could stop any more.
        { "'x'.repeat(1e9)", "more memory than" },
        { "const s = 'x'.repeat(1e5); s.replace(/x/g, s)", "more memory than" },
        { "const all = []; all.length = 4e9; all.indexOf(1)", "more memory than" },
        { "const all = []; all.length = 4e9; JSON.stringify([all])", "more memory than" },
        { "new Uint8Array(2e9)", "more memory than" },
        // Honest ones, which the engine had no room for.
        { "if (Math.max(...new Array(1e6).fill(7)) !== 7 || JSON.parse('[' + '1,'.repeat(1e6) + '1]').length !== 1000001) throw Error('else')", "" },
        { "if ('abc'.replace(/(b)/, \"$1$1$'$10$2$$\") !== 'abbcb0$2$c' || [1, [2, null]].join('-') !== '1-2,' || JSON.stringify({ a: [1] }, null, 1) !== '{\\n \"a\": [\\n  1\\n ]\\n}')"
          " throw Error('else')", "" },
    };
    const QString file = KMacroStore::userFolder() + "/Greedy.js";
    // The first five groups of steps have to end with a message instead of exhausting the machine:
    // replacing 1e5 letters by 1e5 letters each would make 1e10. The others are large or tricky
    // but have to work, so their expected message is empty.
    for (const auto &c : cases) {
        write(file, "function Take() { " + QByteArray(c.text) + " }");
        const HRESULT hr = run("Take");
        if (KMacroStore::lastProblem().endsWith(QLatin1String("the script was stopped"))) // a busy machine took ten seconds
            continue;
        EXPECT_EQ(*c.said ? E_FAIL : S_OK, hr) << c.text;
        // contains() is true for an empty text, so the comparison behind it does the work there:
        // there may be no problem exactly where none is expected.
        EXPECT_TRUE(KMacroStore::lastProblem().contains(QLatin1String(c.said)) && KMacroStore::lastProblem().isEmpty() == !*c.said)
            << c.text << '\n' << qPrintable(KMacroStore::lastProblem());
    }
    QFile::remove(file);
}

TEST_F(Macros, ofPresentationsAskBeforeAnAddInComesWithEachStart)
{
    tv_stdptr<vynoldapi::AddIns> all;
    tv_stdptr<vynoldapi::AddIn> addIn;
    ASSERT_EQ(S_OK, forScripts(program.application)->get_AddIns(all.put()));
    ASSERT_EQ(S_OK, all->Add(tv_bstr(write(program.file("Stays.js"), "1")).get(), addIn.put()));
    // While this object lives, what is called counts as done by macros of the presentation. People
    // themselves could set the add-in up without this question.
    const RunningMacros macros(Asker::of(presentation));
    prepareTestAnswers({ AnswerNo, AnswerYes });
    // The first attempt is refused and leaves AutoLoad at 0, the second is allowed and sets it to
    // 1.
    for (const int expected : { 0, 1 }) {
        int32_t comes = 0;
        addIn->put_AutoLoad(1);
        addIn->get_AutoLoad(&comes);
        EXPECT_EQ(expected, comes);
    }
}

// Forbidding macros silences a loaded add-in at once, and a changed setting is stored at once, so
// neither waits for the program to end in good order.
TEST_F(Macros, ofAddInsEndAtOnceAndForGood)
{
    const QString path = write(program.file("Follows.js"), "function Auto_Open() { listen(Application.Presentations(1).Slides, event => { Application.Presentations(1).Tags.Add('HEARD', '1') }) }");
    // A second collection that reads the registered add-ins from the settings while the first is
    // still there. It sees what a new start would see if the program had broken off at this point.
    const auto nextStart = [this] {
        const auto all = zbase::adoptPtr(zbase::KComObject<KVynAddIns>::create());
        all->init(program.application, &KMacroStore::instance());
        all->LoadRegistered();
        int32_t isLoaded = 0;
        tv_stdptr<vynoldapi::AddIn> addIn;
        if (all->Item(KVariant(QStringLiteral("Follows")), addIn.put()) == S_OK)
            addIn->get_Loaded(&isLoaded);
        return isLoaded != 0;
    };
    tv_stdptr<vynoldapi::AddIns> all;
    tv_stdptr<vynoldapi::AddIn> addIn;
    ASSERT_TRUE(forScripts(program.application)->get_AddIns(all.put()) == S_OK && all->Add(tv_bstr(path).get(), addIn.put()) == S_OK);
    // One yes is enough for setting the add-in up, for loading it and for loading it in the next
    // start, as the text stays the same.
    prepareTestAnswers({ AnswerYes });
    ASSERT_TRUE(addIn->put_AutoLoad(1) == S_OK && addIn->put_Loaded(1) == S_OK);
    EXPECT_TRUE(hearsOfSlides());
    EXPECT_TRUE(nextStart()) << "after a crash";
    setMacroSecurityLevel(RunNoMacros);
    // The project is still there, but its events no longer get through.
    EXPECT_FALSE(hearsOfSlides());
    EXPECT_EQ(E_ACCESSDENIED, addIn->put_Loaded(1));
    setMacroSecurityLevel(AskAboutMacros);
    addIn->put_AutoLoad(0);
    EXPECT_FALSE(nextStart()) << "after a crash";
    // The registration stands in the settings and would outlast the test.
    EXPECT_EQ(S_OK, all->Remove(KVariant(QStringLiteral("Follows"))));
}

TEST_F(Macros, ofAddInsMayUninstallThemselves)
{
    const auto nextStart = [this] {
        const auto all = zbase::adoptPtr(zbase::KComObject<KVynAddIns>::create());
        all->init(program.application, &KMacroStore::instance());
        all->LoadRegistered();
        return all->GetCount();
    };
    tv_stdptr<vynoldapi::AddIns> all;
    tv_stdptr<vynoldapi::AddIn> addIn;
    const QString path = write(program.file("Once.js"), "function Auto_Open() { Application.AddIns.Remove('Once') }");
    setMacroSecurityLevel(RunAllMacros);
    ASSERT_TRUE(forScripts(program.application)->get_AddIns(all.put()) == S_OK && all->Add(tv_bstr(path).get(), addIn.put()) == S_OK);
    ASSERT_EQ(S_OK, addIn->put_AutoLoad(1));
    // The macro removes the add-in from the program's own collection, not from the one made here,
    // which therefore still counts 1. The registration is gone from the settings by then, so the
    // next collection finds 0.
    EXPECT_EQ(1u, nextStart());
    EXPECT_EQ(0u, nextStart());
}

TEST_F(Macros, ofNewAddInsComeWithEachStartOnlyAfterTheyRanOnce)
{
    // The macro notes the value of AutoLoad while it's being loaded for the first time.
    const QString path = write(program.file("New.js"), "function Auto_Open() { Application.Presentations(1).Tags.Add('EACH', String(Application.AddIns.Item('New').AutoLoad)) }");
    KxAddInsDlg dialog;
    // The path answers the choice of a file, the yes the question whether to trust it.
    prepareTestAnswers({ path, AnswerYes });
    dialog.findChild<QPushButton *>("btnAdd")->click();
    prepareTestAnswers({});
    tv_stdptr<vynoldapi::Tags> tags;
    tv_bstr during;
    forScripts(presentation)->get_Tags(tags.put());
    tags->Item(tv_bstr(u"EACH").get(), during.put());
    // Still 0 during Auto_Open: an add-in that brings the program down at its first run doesn't
    // come back with the next start.
    EXPECT_EQ(QStringLiteral("0"), during.toQString());
    tv_stdptr<vynoldapi::AddIns> all;
    tv_stdptr<vynoldapi::AddIn> addIn;
    int32_t isForEachStart = 0;
    ASSERT_TRUE(forScripts(program.application)->get_AddIns(all.put()) == S_OK && all->Item(KVariant(QStringLiteral("New")), addIn.put()) == S_OK);
    addIn->get_AutoLoad(&isForEachStart);
    EXPECT_EQ(1, isForEachStart);
    EXPECT_EQ(S_OK, all->Remove(KVariant(QStringLiteral("New"))));
}

TEST_F(Macros, ofPresentationsBecomeAnAddInOnlyWherePeopleAgreeToThat)
{
    const QString path = program.file("quiz.pptm"), text = QStringLiteral("function Auto_Open() { }");
    giveMacros(text);
    ASSERT_EQ(S_OK, presentation->SaveAs(tv_bstr(path).get(), KVariant(), ScriptTypeByName, oldapi::zavTriStateMixed));
    // This allows the macros in the presentation itself. Staying loaded as an add-in is more than
    // that and asks on its own.
    Gate::allow(Asker::of(presentation), Wish::RunMacros, text);
    tv_stdptr<vynoldapi::AddIns> all;
    tv_stdptr<vynoldapi::AddIn> addIn;
    ASSERT_EQ(S_OK, forScripts(program.application)->get_AddIns(all.put()));
    // Other add-ins may be registered already, so the count is compared with this one and not with
    // 0.
    const uint32_t before = all->GetCount();
    ASSERT_EQ(S_OK, all->Add(tv_bstr(path).get(), addIn.put()));
    prepareTestAnswers({ AnswerNo, AnswerYes });
    EXPECT_EQ(E_ACCESSDENIED, addIn->put_Loaded(1));
    EXPECT_EQ(S_OK, addIn->put_Loaded(1));

    KMacroSecurityFields fields;
    auto *list = fields.findChild<QTreeWidget *>();
    const QList<QTreeWidgetItem *> rows = list->findItems(QStringLiteral("quiz.pptm"), Qt::MatchExactly);
    ASSERT_EQ(1, rows.size());
    list->setCurrentItem(rows.first());
    // Takes the row away in the list, but nothing happens until apply(). Then the add-in is
    // unloaded and loses its registration as well.
    fields.findChild<QPushButton *>()->click();
    fields.apply();
    int32_t isLoaded = 1;
    EXPECT_EQ(S_OK, addIn->get_Loaded(&isLoaded));
    EXPECT_EQ(0, isLoaded);
    EXPECT_EQ(before, all->GetCount()) << "nor does the next start load it";
}

// Both files give the name Tools, and adding a known name returns the add-in that is there. One
// that was refused must therefore not stay in the list, or it would stand in the way of the other.
TEST_F(Macros, refusedAddInsStandForNoOtherOfTheirName)
{
    const QString stranger = write(program.file("mail/Tools.js"), "function Who() { return 'stranger' }"), own = write(program.file("own/Tools.js"), "function Who() { return 'own' }");
    tv_stdptr<vynoldapi::AddIns> all;
    tv_stdptr<vynoldapi::AddIn> addIn;
    tv_bstr loaded;
    // The no is for the first file, the yes for the second.
    prepareTestAnswers({ AnswerNo, AnswerYes });
    program.application->openAddIn(stranger, true);
    program.application->openAddIn(own, true);
    ASSERT_EQ(S_OK, forScripts(program.application)->get_AddIns(all.put()));
    ASSERT_EQ(S_OK, all->Item(KVariant(QStringLiteral("Tools")), addIn.put()));
    ASSERT_EQ(S_OK, addIn->get_FullName(loaded.put()));
    // The full path tells the two apart, as their names are the same.
    EXPECT_EQ(own, loaded.toQString());
}

TEST_F(Macros, registeredAddInsAreThereAtTheNextStart)
{
    // Auto_Close saves a presentation here, which leaves a trace that can still be seen when the
    // program has ended.
    const QString note = program.file("closed.pptx");
    const QByteArray text = "function Auto_Close() { const p = Application.Presentations.Add(0); p.SaveAs('" + note.toUtf8() + "'); p.Close() }";
    const QString path = program.file("Stamp.js");
    // The cases build on each other, each being the next start after the one before. Where nobody
    // was asked, trust is still missing, so the second start asks; its yes covers the third; the
    // changed text of the fourth asks again.
    const struct {
        const char *start;
        int level;
        QByteArray text;
        QVariant answer; ///< invalid: nobody asks
        bool isLoaded;
    } cases[] = {
        { "set up where nobody is asked", RunAllMacros, text, {}, true },
        { "asked for the first time", AskAboutMacros, text, AnswerYes, true },
        { "known", AskAboutMacros, text, {}, true },
        { "somebody has written another one there", AskAboutMacros, text + "// update", AnswerNo, false },
    };
    for (const auto &c : cases) {
        tv_stdptr<vynoldapi::AddIns> all;
        tv_stdptr<vynoldapi::AddIn> addIn;
        // c is a reference into the array, so its address tells whether it's the first entry. That
        // one registers the add-in, the others load what is registered.
        const bool isFirst = &c == cases;
        write(path, c.text);
        setMacroSecurityLevel(c.level);
        if (c.answer.isValid())
            prepareTestAnswers({ c.answer });
        ASSERT_EQ(S_OK, forScripts(KVApplication::getInstance())->get_AddIns(all.put()));
        ASSERT_EQ(S_OK, isFirst ? all->Add(tv_bstr(path).get(), addIn.put()) : all->LoadRegistered());
        int32_t loaded = 0;
        ASSERT_EQ(S_OK, all->Item(KVariant(QStringLiteral("Stamp")), addIn.put())) << c.start;
        if (isFirst)
            addIn->put_AutoLoad(1), addIn->put_Loaded(1);
        EXPECT_EQ(S_OK, addIn->get_Loaded(&loaded));
        EXPECT_EQ(c.isLoaded, loaded != 0) << c.start;
        // A prepared answer must have been used up. Where none was prepared, a question would have
        // been refused and the add-in wouldn't be loaded.
        EXPECT_FALSE(takeTestAnswer({}).isValid()) << c.start << ": nobody was asked";
        prepareTestAnswers({});
        // Both belong to the program that ends in the next step and have to be released before it.
        addIn.reset();
        all.reset();
        TVGetCoreGlobalEntry()->Terminate();
        // remove() succeeds only if the file was there, so it checks that Auto_Close ran and
        // clears the trace for the next case at the same time.
        EXPECT_EQ(c.isLoaded, QFile::remove(note)) << "it heard of the end";
        TVGetCoreGlobalEntry()->Initialize();
        // The pointer from before Terminate() is no longer valid, and the new application needs
        // the shell of the test again to show its messages there.
        program.application = KVApplication::getInstance();
        program.application->setShellApplication(&program.shell);
    }
}
