/*
 * Drives whole presentations through GoogleTest: making, saving, opening, recovering and undoing
 * them, and carrying slides, shapes and designs from one deck into another. A test usually builds
 * a TestProgram, whose shell plays the user: chosen, kind and answer are set before a call, while
 * asked and told are read after it. Small helpers above the tests edit a deck, save it and read
 * files back, so that a test compares numbers, bytes or messages before and after. Transfers share
 * the table kWaysIntoDecks and the helper bring(). Process-wide state, such as TMPDIR, the user
 * name for locks or the pptxrw module, is put back at the end of the test that changed it.
 */
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/base/com_object.h"
#include "core/base/filter_medium.h"
#include "core/base/memory.h"
#include "core/base/module_loader.h"
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/picture_store.h"
#include "core/drawing/svg.h"
#include "core/markup/document_passwords.h"
#include "core/markup/filter_service.h"
#include "core/markup/encrypted_package_for_tests.h"
#include "core/markup/package.h"
#include "core/runtime/running_work.h"
#include "core/store/trans_guard.h"
#include "core/text/embedded_fonts.h"
#include "core/text/font_info.h"
#include "core/text/fonts.h"
#include "core/text/stranger_font_for_tests.h"
#include "core/text/text_format_painter.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"
#include "vyn/animation/presets/media_playback.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/collections/recent_files.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/designs/insert_slides.h"
#include "vyn/application/gate/gate.h"
#include "vyn/api/framework/api_call_record.h"
#include "vyn/application/presentation/document_properties.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/presentation/permission.h"
#include "vyn/application/presentation/presentation_fonts.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/save.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/automation/shapes/actions/action_settings.h"
#include "vyn/automation/shapes/media/web_pictures.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/slides/slide_clipboard.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/document/document_data.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/personal_data.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/records/named_slide_shows.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/notes_text.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/text/embedded_font_collector.h"
#include "vyn/model/text/font_replacement.h"
#include "vyn/model/text/font_table.h"
#include "vyn/model/text/notes_text_stream.h"
#include "vyn/model/text/text_fonts.h"
#include "vyn/model/text/used_fonts.h"
#include "vyn/view/images/slide_links.h"

#include <QDeadlineTimer>
#include <QDir>
#include <QFile>
#include <QProcess>
#include <QStandardPaths>
#include <QThread>
#include <QtEndian>
#include <qtestsupport_core.h>
#include <gtest/gtest.h>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

// The first slide number serves the tests as a counter of edits. Since edit() adds one to it,
// comparing the value before and after tells how many edits survived an undo, a rollback or a
// recovery.
static int firstNumber(KVPresentation *presentation)
{
    int number = 0;
    presentation->coreDocument()->pageSetup()->getFirstSlideNumber(&number);
    return number;
}

// Makes one named undo step that raises the first slide number by one, so two edits in a row leave
// different states. The guard opens the step and done is set last, once the change is made. The
// name "edit" comes back in what the Listener further down hears.
static void edit(KVPresentation *presentation, ZavCommitTransMode mode = CommitStep)
{
    KTransToolGuard step(&presentation->undo(), u"edit", mode);
    presentation->coreDocument()->pageSetup()->setFirstSlideNumber(firstNumber(presentation) + 1);
    step.done = 1;
}

// Names the path in the request, whereas saveByUser() and saveAsByUser() take it from
// program.shell.chosen. The HRESULT is handed back untouched, because several tests expect this to
// fail.
static HRESULT saveAs(KVPresentation *presentation, const QString &path)
{
    KSaveRequest request;
    request.saveAs = true;
    request.path = path;
    return presentation->save(request);
}

// Opening for writing empties a file that exists, so the content replaces the old one rather than
// being added to it. The destructor closes the file, and the bytes can be read as soon as this
// returns. The folder has to exist already. An overload further down writes words on a slide
// instead.
static void write(const QString &path, const QByteArray &content)
{
    QFile file(path);
    file.open(QIODevice::WriteOnly);
    file.write(content);
}

// A file that can't be opened reads as an empty array instead of stopping the test. Tests on
// unchanged files therefore read the bytes beforehand and compare them afterwards.
static QByteArray read(const QString &path)
{
    QFile file(path);
    file.open(QIODevice::ReadOnly);
    return file.readAll();
}

TEST(Presentations, NewSaveAndOpenAgain)
{
    // Counted before the program exists and compared after the inner block has destroyed it. An
    // object that something still holds at that point shows up as a higher count.
    const int before = zbase::moduleLockCount();
    {
        TestProgram program;
        KVPresentation *made = program.addPresentation();
        // ensureFirstSlide() changes the document, yet a new presentation has to look untouched:
        // it counts as saved, its undo list is empty, and its path is just the name it was given.
        ASSERT_TRUE(made && SUCCEEDED(made->ensureFirstSlide()));
        EXPECT_EQ(made->fullPath(), "Presentation1");
        EXPECT_TRUE(made->isSaved() && made->IsUntitledNew());
        EXPECT_EQ(made->undo().GetUndoCount(), 0);
        EXPECT_TRUE(made->coreDocument()->notesMaster() && made->coreDocument()->handoutMaster());
        edit(made);
        EXPECT_FALSE(made->isSaved());
        // Save() has no path to write to and only reports that. saveByUser() goes on to ask for
        // one; chosen is still empty here, which stands for a closed dialog, so it returns S_FALSE
        // and leaves the proposed name in asked.
        EXPECT_EQ(made->Save(), SaveNeedsName);
        EXPECT_EQ(saveByUser(made), S_FALSE);
        EXPECT_EQ(program.shell.asked, "Presentation1");

        const QString path = program.shell.chosen = program.file("a talk.pptx");
        EXPECT_EQ(saveByUser(made), S_OK);
        EXPECT_TRUE(made->isSaved());
        EXPECT_EQ(made->fullPath(), path);
        EXPECT_EQ(program.open(path), made); // the same file is not opened twice
        const int number = firstNumber(made);
        write(program.file("other.pptx"), "kept");
        // A move must not replace what is there. The second case is a link that leads nowhere:
        // QFile::exists() follows links and would say no, so refusing it takes a look at the link
        // itself. The third fails for want of a folder, which is told apart as a bad name.
        EXPECT_EQ(made->moveFile(program.file("other.pptx")), RenameExists);
        ASSERT_TRUE(QFile::link(program.file("nowhere"), program.file("link.pptx")));
        EXPECT_EQ(made->moveFile(program.file("link.pptx")), RenameExists);
        EXPECT_EQ(made->moveFile(program.file("no/folder.pptx")), RenameBadName);
        EXPECT_EQ(made->moveFile(program.file("moved.pptx")), S_OK);
        EXPECT_FALSE(QFile::exists(path));
        // Saving after the move shows that the presentation took the new path along. It is then
        // moved back, because the rest of the test opens it under the old one.
        EXPECT_EQ(made->Save(), S_OK);
        EXPECT_EQ(made->moveFile(path), S_OK);
        EXPECT_EQ(made->Close(VARIANT_FALSE), S_OK);

        KVPresentation *again = program.open(path);
        ASSERT_TRUE(again);
        EXPECT_EQ(firstNumber(again), number);
        EXPECT_TRUE(again->isSaved() && !again->IsUntitledNew());
        EXPECT_EQ(program.application->recentFiles()->fileAt(0)->path(), path);
        EXPECT_EQ(program.shell.told, QStringList());

        // Opened as untitled, the file gives a second presentation although it is already open,
        // unlike the plain opening above that returned the same object. It takes the next free
        // name, Presentation2.
        VynOpenArgs asCopy;
        asCopy.untitled = true;
        KVPresentation *copy = program.open(path, asCopy);
        ASSERT_TRUE(copy && copy != again);
        EXPECT_EQ(copy->fullPath(), "Presentation2");

        // From here to the saving, the copy gets what the maker of a template may leave in it: a
        // title, the mark of a finished document, a password for changes, printing of notes, a
        // show for visitors, hidden comments and the removal of names on saving. The checks after
        // it is opened as untitled go through these one by one.
        setDocumentProperty(copy->properties(BuiltinProperties), PropTitle, KVariant(QStringLiteral("House style")));
        copy->properties(CustomProperties)->Add(u"_MarkAsFinal", KVariant(true));
        passwordsOf(copy->coreDocument())->setModifyPassword("of the house");
        zbase::tv_stdptr<IPrintOption> printing;
        copy->coreDocument()->getPrintOptions(printing.put());
        printing->setOutputTypeAndKeyword(IPrintOption::PrintNotes);
        zbase::tv_stdptr<ISlideShowSettings> show;
        copy->coreDocument()->createSlideShowSettings(show.put());
        show->SetShowType(ISlideShowSettings::ShowAtKiosk);
        show->SetLoopUntilStopped(1);
        show->SetRangeType(ISlideShowSettings::ShowRange);
        copy->coreDocument()->setDataFlag(DKPresentationData::ShowsComments, 0);
        zav::RawParts parts = copy->coreDocument()->getRecord()->rawParts();
        parts.append({ QStringLiteral("attributes/presentation"), QStringLiteral("removePersonalInfoOnSave"), {}, zbase::byteSource("1") });
        copy->coreDocument()->getRecord()->setRawParts(parts);
        // The copy itself keeps its title after being saved as a template. The settings are
        // dropped when a new talk is begun from the file, not when the file is written.
        ASSERT_EQ(saveAs(copy, program.file("house.potx")), S_OK);
        EXPECT_EQ(copy->title(), "House style");
        KVPresentation *fromTemplate = program.open(program.file("house.potx"), asCopy);
        ASSERT_TRUE(fromTemplate);
        EXPECT_EQ(fromTemplate->title(), "");
        EXPECT_GT(0, fromTemplate->properties(CustomProperties)->Find(u"_MarkAsFinal")) << "others would call it finished";
        EXPECT_FALSE(passwordsOf(fromTemplate->coreDocument())->hasModifyPassword()) << "who made it could only read it";
        int printed = 0;
        fromTemplate->coreDocument()->getPrintOptions(printing.put());
        printing->getOutputType(&printed);
        EXPECT_EQ(int(IPrintOption::PrintSlides), printed) << "people's PDF would hold their notes";
        int flags = 0, usual = 0;
        ASSERT_EQ(S_OK, fromTemplate->coreDocument()->getSlideShowSettings(show.put()));
        // The flags are read first, and createSlideShowSettings() then supplies fresh settings to
        // compare them with. That way the test needs no number of its own for what is usual.
        show->GetFlags(&flags);
        fromTemplate->coreDocument()->createSlideShowSettings(show.put());
        show->GetFlags(&usual);
        EXPECT_EQ(usual, flags) << "a talk would run as for visitors";
        EXPECT_TRUE(fromTemplate->coreDocument()->getDataFlag(DKPresentationData::ShowsComments));
        EXPECT_FALSE(staysNameless(fromTemplate->coreDocument()->getRecord()->rawParts())) << "people's remarks would lose their names";

        // A file of no bytes opens as a new presentation that already has its place, so Save()
        // needs no name. More than 1000 bytes afterwards show that a whole package was written
        // there.
        write(program.file("empty.pptx"), {});
        KVPresentation *fresh = program.open(program.file("empty.pptx"));
        ASSERT_TRUE(fresh);
        EXPECT_EQ(fresh->Save(), S_OK);
        EXPECT_GT(read(fresh->fullPath()).size(), 1000);
    }
    EXPECT_EQ(zbase::moduleLockCount(), before);
}

// When its password is gone with the mail, so is the talk.
TEST(Presentations, TalksOfLockedTemplatesHaveNoPassword)
{
    TestProgram program;
    KVPresentation *made = program.addPresentation();
    passwordsOf(made->coreDocument())->setOpenPassword("1234");
    for (const char *name : { "offer.potx", "offer.pptx" }) {
        // Both files hold the same deck and the same password, and both are opened as untitled.
        // What differs is the ending: for offer.potx the talk loses the password and one notice of
        // kind Unlocked says so, while offer.pptx keeps its password and gives no such notice.
        ASSERT_EQ(S_OK, made->writeCopy(program.file(name), formatOfPath(program.file(name))));
        VynOpenArgs args;
        args.openPassword = QStringLiteral("1234");
        args.untitled = true;
        KVPresentation *begun = program.open(program.file(name), args);
        ASSERT_TRUE(begun);
        const bool isTemplate = formatMadeFrom(formatOfPath(program.file(name)));
        EXPECT_NE(isTemplate, hasOpenPassword(begun->coreDocument())) << name;
        EXPECT_EQ(isTemplate, begun->notices().all().count(KPresentationNotices::Unlocked) != 0) << name;
    }
}

TEST(Presentations, FilesThatCantBeOpened)
{
    TestProgram program;
    const QString good = program.file("good.pptx");
    KVPresentation *made = program.addPresentation();
    ASSERT_EQ(saveAs(made, good), S_OK);
    made->Close(VARIANT_FALSE);
    // A zip archive has its directory at the end. The first 200 bytes therefore still begin like a
    // presentation but can't be read as one, which differs from the letter, which was none from
    // the start.
    const QByteArray content = read(good);
    write(program.file("cut.pptx"), content.left(200));
    write(program.file("letter.pptx"), "Dear reader");
    write(program.file("secret.pptx"), opc::encryptPackage(content, { QStringLiteral("open sesame") }));
    QDir(program.folder.path()).mkdir(QStringLiteral("folder.pptx"));

    // The list is emptied in each round, so exactly one message has to come from the file at hand,
    // and it has to name that file. A folder with the right ending is treated like the rest.
    for (const char *name : { "missing.pptx", "cut.pptx", "letter.pptx", "folder.pptx" }) {
        program.shell.told.clear();
        EXPECT_FALSE(program.open(program.file(name))) << name;
        EXPECT_LT(program.result, 0) << name;
        ASSERT_EQ(program.shell.told.size(), 1) << name;
        EXPECT_TRUE(program.shell.told.first().contains(QLatin1String(name)))
            << program.shell.told.first().toStdString();
    }
    // Closing the question for the password is the user's own decision, hence no message, although
    // nothing opens. Given in the arguments, the password opens the same file without a question.
    program.shell.told.clear();
    EXPECT_FALSE(program.open(program.file("secret.pptx"))); // the user closes the question
    EXPECT_EQ(program.shell.told, QStringList());
    VynOpenArgs args;
    args.openPassword = QStringLiteral("open sesame");
    KVPresentation *secret = program.open(program.file("secret.pptx"), args);
    ASSERT_TRUE(secret);
    EXPECT_EQ(secret->Save(), S_OK);
    // An encrypted package is wrapped in another container, so it doesn't begin with the letters
    // PK of a plain zip file. If it did after saving, the password would have been lost on the
    // way.
    EXPECT_FALSE(read(secret->fullPath()).startsWith("PK")); // still a secret
    // Just the secret one is open: good.pptx was closed, and none of the failed openings left an
    // entry in the list.
    EXPECT_EQ(program.application->presentations()->GetCount(), 1u);
}

TEST(Presentations, FoldersThatTakeNothingAreNotProposedAgain)
{
    TestProgram program;
    KVPresentation *deck = program.addPresentation();
    // The same question is asked of a new presentation three times: before a save, after one into
    // the folder "shared", and once that folder is gone. The answers are the usual folder, the new
    // one, and the usual one again, so the remembered folder has to be looked for when it is
    // proposed.
    const QString usual = folderOfCopies(deck), folder = program.file("shared");
    ASSERT_TRUE(QDir().mkpath(folder));
    program.shell.chosen = folder + QStringLiteral("/talk.pptx");
    ASSERT_EQ(S_OK, saveByUser(deck));
    EXPECT_EQ(folder, folderOfCopies(program.addPresentation()));
    ASSERT_TRUE(QDir(folder).removeRecursively()); // the administrator may write anywhere else
    EXPECT_EQ(usual, folderOfCopies(program.addPresentation()));
}

TEST(Presentations, AnswersToMailedFilesAreNotProposedAmongTemporaryOnes)
{
    TestProgram program;
    KVPresentation *made = program.addPresentation();
    // The file lies below the folder of the test program, which counts among temporary ones. The
    // usual folder is noted before there is a file, for comparison.
    const QString usual = folderOfCopies(made), folder = program.file("mail"), path = folder + QStringLiteral("/form.pptx");
    ASSERT_TRUE(QDir().mkpath(folder));
    ASSERT_EQ(S_OK, saveAs(made, path));
    made->Close(VARIANT_FALSE);
    const QByteArray whole = read(path);
    for (const QByteArray &bytes : { whole, whole.chopped(100), QByteArray("<html><body>A form</body></html>") }) { // as it is, damaged, converted
        write(path, bytes);
        KVPresentation *form = program.open(path);
        ASSERT_TRUE(form);
        EXPECT_EQ(usual, folderOfCopies(form));
        {
            // While this object lives, the folder of the mail no longer counts as temporary, and
            // the answer for the same open presentation turns to the file's own folder. Its block
            // ends before the presentation is closed, so the next round starts as the first did.
            const HomeOfPeople home;
            EXPECT_EQ(folder, folderOfCopies(form));
        }
        form->Close(VARIANT_FALSE);
    }
}

TEST(Presentations, SavingTellsWhatAKindOfFileLoses)
{
    TestProgram program;
    KVPresentation *deck = program.addPresentation();
    // One relationship to a macro project, kept as a raw part, makes this a deck with macros, and
    // its backups get the ending .pptm. The part needs no content for that.
    zav::RawParts kept;
    kept.append({ "ppt/presentation.xml", "http://schemas.microsoft.com/office/2006/relationships/vbaProject", "x/y", {} });
    deck->coreDocument()->getRecord()->setRawParts(kept);
    edit(deck);
    EXPECT_EQ(deck->autoSave().GetBackupExtension(), ".pptm");
    // The dialog comes twice. The first choice would lose the macros, so the user is warned and
    // answers no; whenTold then changes the kind to the second entry, and the next dialog saves as
    // .pptm. The callback stays in place, which is why the loops below set kind anew before they
    // save.
    program.shell.chosen = program.file("deck");
    program.shell.answer = AnswerNo;
    program.shell.whenTold = [&] { program.shell.kind = 2; };
    EXPECT_EQ(saveAsByUser(deck), S_OK);
    EXPECT_EQ(program.shell.told.size(), 1);
    EXPECT_EQ(program.shell.asked, "deck") << "the name typed before the warning";
    EXPECT_EQ(deck->format(), FormatPptm);

    edit(deck);
    const QString own = deck->fullPath();
    // Each export is checked by how its file begins. The text format has no fixed beginning, and
    // its empty string matches whatever is there.
    const struct {
        VySaveFormat format;
        const char *name, *start;
    } exports[] = { { FormatMht, "deck.mht", "MIME-Version" }, { FormatHtml, "deck.html", "<!DOCTYPE html>" },
        { FormatPdf, "deck.pdf", "%PDF" }, { FormatText, "deck.txt", "" }, { FormatDocx, "deck.docx", "PK" },
        { FormatPng, "deck.png", "\x89PNG" } };
    const std::vector<const FileType *> types = savedTypes();
    program.shell.answer = AnswerYes;
    for (const auto &c : exports) {
        // The dialog counts its kinds from 1, in the order of savedTypes(). The index is looked up
        // by format, so the test goes on working when a kind is added to that list. The other
        // tests that choose a kind do the same.
        program.shell.kind = 1 + int(std::find(types.begin(), types.end(), fileType(c.format)) - types.begin());
        program.shell.chosen = program.file(c.name);
        // Exporting returns S_FALSE and leaves the deck as it was: still unsaved and under its own
        // path. Taking the export for a saved presentation would lose the edit above when the deck
        // is closed.
        EXPECT_EQ(saveAsByUser(deck), S_FALSE) << c.name;
        EXPECT_TRUE(read(program.shell.chosen).startsWith(c.start)) << c.name;
        EXPECT_FALSE(deck->isSaved()) << c.name;
        EXPECT_EQ(deck->fullPath(), own) << c.name;
    }
    // The text export holds the words of hidden slides as well. The message has to speak of them
    // in the second round, when the slide is hidden, and must not in the first.
    ISlide *first = deck->coreDocument()->slides()->item(0);
    for (const bool isHidden : { false, true }) {
        first->setHidden(isHidden);
        program.shell.kind = 1 + int(std::find(types.begin(), types.end(), fileType(FormatText)) - types.begin());
        program.shell.chosen = program.file("all.txt");
        EXPECT_EQ(saveAsByUser(deck), S_FALSE);
        EXPECT_EQ(isHidden, program.shell.told.last().contains("hidden")) << "its words go to others";
    }
    // Nor does a copy that opens as a presentation take it along.
    program.shell.kind = 1 + int(std::find(types.begin(), types.end(), fileType(FormatPpsx)) - types.begin());
    // A copy returns S_OK rather than S_FALSE, since it is a full presentation, but like the
    // exports it leaves the path and the unsaved state of the deck alone.
    program.shell.chosen = program.file("deck.ppsx");
    EXPECT_EQ(saveAsByUser(deck, SaveWay::Copy, FormatPpsx), S_OK);
    EXPECT_TRUE(read(program.shell.chosen).startsWith("PK"));
    EXPECT_FALSE(deck->isSaved());
    EXPECT_EQ(deck->fullPath(), own);
}

// People name one file; the folder beside it may hold pictures that nobody can make again.
TEST(Presentations, PicturesAreReplacedWhenPeopleSaySo)
{
    TestProgram program;
    KVPresentation *deck = program.addPresentation();
    // Pictures of the slides go into a folder named after the chosen file: thesis.png leads to
    // thesis/Slide1.png. The test puts a file of that name there first, with the content "own".
    insertSlide(deck->coreDocument(), 0, zbase::tv_stdptr<ISlide>().put());
    const QString there = program.file("thesis/Slide1.png");
    ASSERT_TRUE(QDir().mkpath(QFileInfo(there).path()));
    write(there, "own");
    const std::vector<const FileType *> types = savedTypes();
    program.shell.kind = 1 + int(std::find(types.begin(), types.end(), fileType(FormatPng)) - types.begin());
    program.shell.chosen = program.file("thesis.png");
    // The chosen file itself doesn't exist, so the question is about the folder. After no, the old
    // picture still reads "own"; after yes, it has been replaced. The result is S_FALSE in both
    // cases and doesn't tell them apart, so the file has to be read.
    for (const int answer : { AnswerNo, AnswerYes }) {
        program.shell.answer = answer;
        EXPECT_EQ(saveAsByUser(deck), S_FALSE);
        EXPECT_EQ(answer == AnswerNo, read(there) == "own");
    }
}

TEST(Presentations, NamesKeepEachEndingOfTheirKind)
{
    // A name that already ends in one of the endings of its kind stays as typed, in capitals, too:
    // photo.JPEG doesn't turn into photo.jpg. A bare name gets the ending that comes first in the
    // filter, so "page" becomes page.htm.
    const std::pair<VySaveFormat, const char *> cases[] = { { FormatHtml, "page.html" }, { FormatHtml, "page.htm" }, { FormatJpg, "photo.JPEG" } };
    for (const auto &[format, name] : cases)
        EXPECT_EQ(name, withExtension(name, filterEntries(dialogFilter({ fileType(format) })).value(0), {}));
    EXPECT_EQ("page.htm", withExtension("page", filterEntries(dialogFilter({ fileType(FormatHtml) })).value(0), {}));
}

TEST(Presentations, NobodyGetsASignatureThatIsWrongNow)
{
    TestProgram program;
    const QString path = program.file("signed.pptx");
    if (!QFile::copy(qEnvironmentVariable("VYN_SAMPLES") + "/pptx/xmldsign_ms-office-2010-signed.pptx", path))
        GTEST_SKIP() << "VYN_SAMPLES leads to no samples";
    KVPresentation *deck = program.open(path);
    // Any edit makes the signature wrong for the new content, so the next save has to ask before
    // it goes on.
    edit(deck);
    for (const int answer : { AnswerNo, AnswerYes }) {
        program.shell.answer = answer;
        program.shell.told.clear();
        EXPECT_EQ(saveByUser(deck), answer == AnswerYes ? S_OK : S_FALSE);
        EXPECT_EQ(program.shell.told.size(), 1);
        // Names of parts stand uncompressed in a zip file, so a search through the raw bytes finds
        // the folder of the signatures. After no, the file on the disk is still the signed one;
        // after yes, they are gone from it.
        EXPECT_EQ(read(path).contains("_xmlsignatures/"), answer == AnswerNo);
    }
    // The list was last emptied before the round with yes. One entry in it after another edit and
    // save means that the second save asked nothing, as there is no signature left to lose.
    edit(deck);
    EXPECT_EQ(saveByUser(deck), S_OK);
    EXPECT_EQ(program.shell.told.size(), 1) << "asked once";
}

TEST(Presentations, TheirPasswordGoesWithThePdf)
{
    TestProgram program;
    KVPresentation *deck = program.addPresentation();
    deck->put_Password(zbase::tv_bstr(u"secret").get());
    const std::vector<const FileType *> types = savedTypes();
    program.shell.kind = 1 + int(std::find(types.begin(), types.end(), fileType(FormatPdf)) - types.begin());
    program.shell.chosen = program.file("deck.pdf");
    EXPECT_EQ(saveAsByUser(deck), S_FALSE);
    // An encrypted PDF names its encryption dictionary under the key /Encrypt. Finding that key
    // shows that the export took the deck's password along instead of writing a file that anybody
    // can read.
    const QByteArray file = read(program.shell.chosen);
    EXPECT_TRUE(file.startsWith("%PDF") && file.contains("/Encrypt"));
}

/// Films that people linked in a document play in its versions. A stranger knows the number of what he mailed.
TEST(Presentations, DocumentsAreTheSameOnlyToTheirOwners)
{
    // Builds the custom properties of a document from nothing: optionally with a number that
    // somebody else gave it, then stamped in the given order. An empty number adds no property,
    // which is the state of a document made here.
    const auto saved = [](const QString &number, std::initializer_list<IntegrityStamp> steps) {
        zbase::tv_stdptr<IKDocumentProperties> properties;
        EXPECT_EQ(S_OK, _zav_CreateDocumentproperties(nullptr, nullptr, CustomProperties, 0, properties.put()));
        if (!number.isEmpty())
            properties->Add(u"ICV", KVariant(number));
        for (const IntegrityStamp step : steps)
            stampIntegrityCheckValue(properties.get(), step);
        return properties;
    };
    const QString colleagues = QStringLiteral("{11111111-2222-3333-4444-555555555555}");
    // A new document gets a first number, and saving it under another name gives it a second,
    // different one. Both stay known as its own even after a colleague's number has taken their
    // place in the property ICV, so the list of own numbers can't rest on that property alone.
    const auto own = saved({}, { StampNew });
    const QString first = integrityCheckValue(own.get());
    EXPECT_EQ(QStringList(first), ownDocuments(own.get()));
    stampIntegrityCheckValue(own.get(), StampSavedAs);
    const QString second = integrityCheckValue(own.get());
    EXPECT_NE(first, second) << "who got the first one doesn't know what came later";
    own->Add(u"ICV", KVariant(colleagues)); // he saved it under another name
    EXPECT_EQ((QStringList { first, second }), ownDocuments(own.get()));

    EXPECT_TRUE(ownDocuments(saved(colleagues, {}).get()).isEmpty()) << "what a stranger mails";
    // A foreign number by itself makes nothing one's own. Once the document is saved here, by
    // either stamp, exactly one number is known. It stays the same when the colleague's version
    // comes back and is saved again, and that plain save leaves the colleague's number in the
    // property.
    for (const IntegrityStamp step : { StampSaved, StampSavedAs }) {
        const auto kept = saved(colleagues, { step });
        const QStringList known = ownDocuments(kept.get());
        EXPECT_EQ(1, known.size());
        kept->Add(u"ICV", KVariant(colleagues));
        EXPECT_EQ(known, ownDocuments(kept.get())) << "it comes back";
        stampIntegrityCheckValue(kept.get(), StampSaved);
        EXPECT_EQ(known, ownDocuments(kept.get()));
        EXPECT_EQ(colleagues, integrityCheckValue(kept.get()));
    }
}

TEST(Presentations, TitlesBecomeFileNames)
{
    // The name ends where the first phrase does: at a colon, a comma, a line break or a slash,
    // while signs before it are skipped, so "../../etc/passwd" gives "etc". The full stop after a
    // short title such as "Dr." doesn't end it. Two limits show in the long ones: 100 letters of
    // one byte, but 66 Chinese ones, which take 198 bytes in UTF-8 at three each.
    const struct { QString title, name; } cases[] = {
        { "Annual plan: where we go", "Annual plan" }, { "?! ...", {} },
        { "\"Growth\"\vin Europe", "Growth" }, { "../../etc/passwd", "etc" },
        { "Out\tlook\u3000 ", "Outlook" }, { QString(150, 'a'), QString(100, 'a') }, { {}, {} },
        { u8"L’inégalité, ses causes", u8"L’inégalité" }, { "Welcome to Dr. Weber's practice. Today", "Welcome to Dr. Weber's practice" },
        { u8"😀 Our plan", u8"😀 Our plan" }, { QString(90, QChar(u'计')), QString(66, QChar(u'计')) },
    };
    for (const auto &c : cases)
        EXPECT_EQ(fileNameFromTitleText(c.title), c.name) << c.title.toStdString();
}

// The maker of its template may have guessed what people have there.
TEST(Presentations, RecoveredWorkThatWasNeverSavedLeadsToNoFilesBesideItsNewPlace)
{
    TestProgram program;
    KVPresentation *deck = program.addPresentation();
    zbase::tv_stdptr<vynoldapi::Shapes> shapes;
    zbase::tv_stdptr<vynoldapi::Shape> button;
    zbase::tv_stdptr<vynoldapi::ActionSettings> actions;
    zbase::tv_stdptr<vynoldapi::ActionSetting> click;
    zbase::tv_stdptr<vynoldapi::Hyperlink> link;
    ASSERT_EQ(S_OK, createShapes(deck, deck->coreDocument()->slides()->item(0)->getShapeTree(), shapes.put()));
    ASSERT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(1), 0, 0, 100, 100, button.put()));
    // The address hangs at the end of a chain: shape, its action settings, the one for a click,
    // the hyperlink. It is relative on purpose, since a relative address gets a new meaning when
    // the presentation moves.
    button->get_ActionSettings(actions.put());
    actions->Item(1, click.put());
    click->get_Hyperlink(link.put());
    ASSERT_EQ(S_OK, link->put_Address(zbase::tv_bstr("Budget.pptx").get()));
    // The name in the folder for recovery is made from Presentation7, a bare name without a path,
    // as for work that was never saved. Writing the copy there and closing the deck leaves what a
    // crash would have left.
    const QString lost = backup::nameFor(program.application->autoRecoverFolder(), QStringLiteral("Presentation7"), QStringLiteral(".pptx"));
    ASSERT_EQ(S_OK, deck->writeCopy(lost, FormatPptx));
    deck->Close(VARIANT_FALSE);
    KVPresentation *recovered = program.open(lost);
    ASSERT_TRUE(recovered);
    ASSERT_EQ(S_OK, saveAs(recovered, program.file("talk.pptx")));
    // After saving to talk.pptx, a plain reading of the link would lead to Budget.pptx in the same
    // folder. The gate has to treat it as a guest's wish and must not resolve it to that file.
    EXPECT_TRUE(Gate::isOfGuest(Asker::of(recovered), "Budget.pptx"));
    EXPECT_NE(program.file("Budget.pptx"), Gate::targetOf(Asker::of(recovered), "Budget.pptx").toLocalFile());
}

TEST(Presentations, WordsWrittenOverLinksOfOthersThatNobodySeesLeadNowhere)
{
    TestProgram program;
    KVPresentation *deck = program.addPresentation();
    // Each word gets a link and an underline of its own colour. An invalid colour means that the
    // usual underline is left alone; transparent and white ones can't be seen on the page, and
    // these are the links that must not stay under new words.
    const struct {
        const char *word;
        QColor line;
        bool stays;
        const char *address;
    } cases[] = { { "Visit", {}, true, "https://one.example/" }, { "our", Qt::transparent, false, "https://two.example/" },
        { "new", Qt::white, false, "mailto:you@firm.example" }, { "page", Qt::blue, true, "https://four.example/" },
        { "last", Qt::white, false, "https://five.example/" } };
    const QString words = "Visit our new page last";
    addLinkedShape(deck, "https://pay.example/");
    zbase::tv_stdptr<vynoldapi::Shapes> shapes;
    zbase::tv_stdptr<vynoldapi::Shape> box;
    ASSERT_EQ(S_OK, createShapes(deck, deck->coreDocument()->slides()->item(0)->getShapeTree(), shapes.put()));
    ASSERT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(1), 0, 0, 400, 100, box.put()));
    // The text box is the last shape of the first slide, and its stream is fetched anew at each
    // use, from whichever presentation is passed in.
    const auto stream = [](KVPresentation *of) {
        const VynShapeTree *tree = of->coreDocument()->slides()->item(0)->getShapeTree();
        return tree->childAt(tree->childCount() - 1)->textFrame()->textstream();
    };
    zbase::tv_stdptr<vynoldapi::TextFrame> frame;
    zbase::tv_stdptr<vynoldapi::TextRange> text;
    box->get_TextFrame(frame.put());
    frame->get_TextRange(text.put());
    ASSERT_EQ(S_OK, text->put_Text(zbase::tv_bstr(words).get()));
    for (const auto &c : cases) {
        // Positions count from 0, while Characters() counts from 1, hence the added one below. For
        // "last" the start is 19 and the length 4 + 1, so that the paragraph mark after it carries
        // the link as well.
        const TxBeanGCPRange place { words.indexOf(c.word), int(strlen(c.word)) + words.endsWith(c.word) }; // the line's end has the link, too
        zbase::tv_stdptr<vynoldapi::TextRange> word;
        zbase::tv_stdptr<vynoldapi::ActionSettings> actions;
        zbase::tv_stdptr<vynoldapi::ActionSetting> click;
        zbase::tv_stdptr<vynoldapi::Hyperlink> link;
        text->Characters(place.start + 1, place.length, word.put());
        word->get_ActionSettings(actions.put());
        actions->Item(1, click.put());
        click->get_Hyperlink(link.put());
        ASSERT_EQ(S_OK, link->put_Address(zbase::tv_bstr(c.address).get()));
        // The bag below stores the address of this object as a number, so the object has to live
        // until SetTextProp() has run. The bag is first filled with the properties that the word
        // has already, so its link stays in it when the underline is added.
        const auto line = zbase::adoptPtr(drawing::DlTextUnderlineFill::NewInstance({ drawing::Fill(drawing::Color::fromQColor(c.line)), false }));
        zav::KPropertyBagRef look;
        stream(deck)->GetCurChpx(stream(deck)->LocateSpanGCP(place.start), look.put(), nullptr);
        look.set(Chp::UnderlineFill, reinterpret_cast<ZVALUE>(line.get()));
        if (c.line.isValid())
            stream(deck)->SetTextProp(place, look.get(), TxMerge, 0, 0, nullptr);
    }
    ASSERT_EQ(S_OK, saveAs(deck, program.file("free.pptx"))); // where downloads are unpacked
    for (const auto &c : cases) { // people's own link may be meant so, unless nothing is left of its words
        const int at = words.indexOf(c.word);
        // Marks the changes in this round as typed by a person. In one's own deck, replacing one
        // letter leaves the link in place even where it can't be seen; replacing the whole word
        // ends it there. The x's have the length of what they replace, so the words behind them
        // keep their positions.
        const TxUserEdit typed(stream(deck), true);
        zav::KPropertyBagRef look;
        for (const bool isAll : { false, true }) {
            stream(deck)->InsertText(at, isAll ? int(strlen(c.word)) : 1, wstr(QString(isAll ? int(strlen(c.word)) : 1, 'x')), isAll ? int(strlen(c.word)) : 1, nullptr, 0);
            stream(deck)->GetCurChpx(stream(deck)->LocateSpanGCP(at), look.put(), nullptr);
            EXPECT_EQ(c.stays || !isAll, look.has(Chp::Actions)) << c.word << isAll;
        }
    }
    deck->Close(VARIANT_FALSE);
    // One more byte at the end makes a file that still opens but isn't the one that was written
    // here. That alone turns the same presentation from an own one into somebody else's.
    QFile sent(program.file("sent.pptx"));
    ASSERT_TRUE(QFile::copy(program.file("free.pptx"), sent.fileName()) && sent.open(QIODevice::Append) && sent.write("x") == 1);
    sent.close();
    for (const bool isOwn : { true, false }) {
        KVPresentation *opened = program.open(isOwn ? program.file("free.pptx") : sent.fileName());
        ASSERT_TRUE(opened);
        // Whatever opening does to links of others must not appear as a step that people could
        // undo.
        EXPECT_FALSE(opened->undo().GetUndoCount());
        const auto leadsToShape = [opened] {
            QStringList all;
            // The callback has to return an address; this one collects it and gives it back
            // unchanged, so that the walk only reads.
            eachClickedAddress(opened, [&all](const QString &address) { return all.append(address), address; });
            return all.contains("https://pay.example/");
        };
        EXPECT_TRUE(leadsToShape());
        const VynShapeTree *tree = opened->coreDocument()->slides()->item(0)->getShapeTree();
        // The box with the words is the last shape, and the one before it is the shape that was
        // linked as a whole. One typed letter ends the link of that shape in the file of others,
        // while in the own one it stays.
        auto *inBox = tree->childAt(tree->childCount() - 2)->textFrame()->ensureTextStream();
        {
            const TxUserEdit typed(inBox, true);
            inBox->InsertText(0, 0, u"x", 1, nullptr, 0);
        }
        EXPECT_EQ(isOwn, leadsToShape()) << "nobody sees that link";
        for (const auto &c : cases) {
            // The second letter of each word is replaced, inside the link and away from its edges.
            // In the own file the link stays throughout; in the other, just where its underline
            // could be seen.
            const int at = words.indexOf(c.word) + 1;
            stream(opened)->InsertText(at, 1, u"x", 1, nullptr, 0);
            zav::KPropertyBagRef look;
            stream(opened)->GetCurChpx(stream(opened)->LocateSpanGCP(at), look.put(), nullptr);
            EXPECT_EQ(isOwn || c.stays, look.has(Chp::Actions)) << c.word;
        }
    }
}

TEST(Presentations, PdfsOfSomeSlidesAreNamedAfterThese)
{
    TestProgram program;
    KVPresentation *deck = program.addPresentation();
    const QString titles[] = { "We fire Miller in May", "Town hall" };
    // The two slides go in at positions 0 and 1, so they are numbers 1 and 2 for the export, which
    // counts from 1.
    for (int i = 0; i < 2; ++i) {
        zbase::tv_stdptr<ISlide> slide;
        ASSERT_EQ(S_OK, newSlide(deck->coreDocument(), i, vyLayoutTitleOnly, slide.put()));
        GetPlaceholderShape(slide.get(), PlaceholderTitle)->textFrame()->ensureTextStream()->InsertTextEx(0, 0, wstr(titles[i]), titles[i].size(), nullptr, 0);
    }
    // Exports the range and reads the title back with pdfinfo, which has to be installed; without
    // it the name is empty and the comparisons fail. The title is what follows "Title:" up to the
    // end of that line.
    const auto nameOf = [&](int first, int last) {
        const QString path = program.file("some.pdf");
        EXPECT_EQ(S_OK, deck->ExportPdfRange(zbase::tv_bstr(path).get(), first, last, nullptr, nullptr));
        QProcess reader;
        reader.start("pdfinfo", { path });
        reader.waitForFinished();
        return QString::fromUtf8(reader.readAllStandardOutput()).section("Title:", 1).section('\n', 0, 0).trimmed();
    };
    // Exporting slide 2 alone takes that slide's title, so the name gives away nothing about a
    // slide that was left out. A range takes the title of its first slide, and a title set for the
    // document comes before both.
    EXPECT_EQ(titles[1], nameOf(2, 2));
    EXPECT_EQ(titles[0], nameOf(1, 2));
    setDocumentProperty(deck->properties(BuiltinProperties), PropTitle, KVariant(QStringLiteral("News")));
    EXPECT_EQ("News", nameOf(2, 2));
}

TEST(Presentations, SignsOutliveTheirFont)
{
    TestProgram program;
    KVPresentation *deck = program.addPresentation();
    KTransToolGuard step(&deck->undo(), u"Replace Fonts");
    zbase::tv_stdptr<ISlide> slide;
    ASSERT_EQ(S_OK, newSlide(deck->coreDocument()->getPresentation(), 0, vyLayoutTitleOnly, slide.put()));
    VynIndividualShape *title = GetPlaceholderShape(slide.get(), PlaceholderTitle);
    ASSERT_TRUE(title);
    auto *text = title->textFrame()->ensureTextStream();
    // Position 2 holds a letter of the private range that symbol fonts use, and position 5 a plain
    // "a". Both are then set in Symbol, where they are drawn as the Greek mu and alpha.
    text->InsertText(0, 0, u"5 \uF06Dg a", 6, nullptr, 0);
    for (const int place : { 2, 5 })
        TextTarget({ wholeText(title->textFrame()).part({ place, 1 }) }).changeFonts([](IKTextFont *font, const TextPiece &) { return font->SetName(u"Symbol", IKTextFont::Latin); });
    // Clearing the formats and painting those of the first letter over the whole text must leave
    // the two signs in Symbol. If either step took the font away, they would turn into a box and a
    // Latin letter.
    const TextPiece all = wholeText(title->textFrame());
    EXPECT_EQ(S_OK, IKFontInfo(TextTarget({ all })).ClearFormats());
    EXPECT_EQ(S_OK, KTextFormatPainter::pickUp(all.part({ 0, 1 }).range()));
    EXPECT_EQ(S_OK, KTextFormatPainter::apply(all.range(), &deck->undo()));
    EXPECT_EQ(replaceFonts(deck->coreDocument()->getPresentation(), { { { "Symbol", "Carlito" } } }), S_OK);
    EXPECT_EQ(text->text(0, 6), QStringLiteral("5 \u03BCg \u03B1"));
}

TEST(Presentations, FilesWithFontsThatTheMachineLacks)
{
    TestProgram program;
    QString font = QStringLiteral("Carlito");
    // Replaces the font in use by another and remembers the new name, so that the next call knows
    // what to look for. It starts from Carlito, which a new presentation has.
    const auto use = [&font](KVPresentation *presentation, const QString &other) {
        KTransToolGuard step(&presentation->undo(), u"Replace Fonts");
        EXPECT_EQ(replaceFonts(presentation->coreDocument()->getPresentation(), { { { font, other } } }), S_OK) << qPrintable(other);
        step.done = 1;
        font = other;
    };
    // Saves, closes and opens again, because what a machine lacks matters for a file that comes
    // in. The pointer passed in is no longer valid afterwards; callers go on with the returned
    // one.
    const auto reopened = [&program](KVPresentation *presentation) {
        const QString path = program.file("fonts.pptx");
        EXPECT_EQ(saveAs(presentation, path), S_OK);
        presentation->Close(0);
        return program.open(path);
    };
    KVPresentation *file = program.addPresentation();
    // The widths of Arial are there under another name, and cuts of a family belong to it.
    for (const char *name : { "Arial", "Liberation Sans Semibold", "Wingdings" }) {
        use(file, QLatin1String(name));
        file = reopened(file);
        EXPECT_EQ(file->missingFonts(), QStringList()) << name;
    }
    use(file, QStringLiteral("Nowhere Sans"));
    file = reopened(file);
    EXPECT_EQ(file->missingFonts(), QStringList("Nowhere Sans"));
    // The list of missing fonts follows the document: it empties when the font is replaced and
    // fills again when that step is undone. A list made once on opening would be wrong after
    // either.
    use(file, QStringLiteral("Arial"));
    EXPECT_EQ(file->missingFonts(), QStringList());
    file->undo().Undo(0, 1);
    EXPECT_EQ(file->missingFonts(), QStringList("Nowhere Sans"));
    // The window looks for them piece by piece.
    MissingFontSearch search;
    // The search goes on from where its last call stopped and returns what it has found so far, so
    // the result of the last call is the full list. It runs at least once, since a search that
    // hasn't begun isn't finished.
    QStringList found;
    do
        found = search.find(file->coreDocument(), 1);
    while (!search.isFinished());
    EXPECT_EQ(found, QStringList("Nowhere Sans"));
}

TEST(Presentations, SomebodyElseChoosesItsFonts)
{
    struct Chooser : IKFontReplaceCallback {
        // Wants the counts 1, 2, 3 and so on without a gap, and gives up on anything else. With
        // stopAt 3, the first two calls go on and the third aborts; the usual 0 matches no count,
        // because seen is raised before it is compared.
        HRESULT onProgress(uint64_t count) override { return count == ++seen && count != stopAt ? S_OK : E_ABORT; }
        // Offers Tinos for Arial and nothing for other names. The strings are literals and outlive
        // the call, so the caller may go on using the pointer.
        const WCHAR *replacementFor(const WCHAR *name) override { return toQString(name) == "Arial" ? u"Tinos" : nullptr; }
        void mapping(QStringList *from, QStringList *to) override
        {
            // No chain: what was Carlito becomes Arial and stays it.
            *from = QStringList { "Carlito", "Arial", "" };
            *to = QStringList { "Arial", "Cousine", "Tinos" };
        }
        uint64_t seen = 0, stopAt = 0;
    };
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    // Taken before the replacements, to compare with the state after one that was aborted. An
    // abort has to leave the fonts as they were and no step to undo.
    const QStringList before = documentFonts(presentation);
    ASSERT_TRUE(before.contains("Carlito"));
    EXPECT_EQ(E_FAIL, ReplaceFontsEx(presentation, nullptr));
    Chooser stops, chooses;
    stops.stopAt = 3;
    EXPECT_EQ(E_ABORT, ReplaceFontsEx(presentation, &stops));
    EXPECT_EQ(before, documentFonts(presentation));
    EXPECT_EQ(0, presentation->undo().GetUndoCount());
    // The pairs apply to the fonts as they were before. Carlito becomes Arial, and the pair from
    // Arial to Cousine must not pick it up afterwards, which is why Cousine is missing from the
    // result. The whole run is one step.
    EXPECT_EQ(S_OK, ReplaceFontsEx(presentation, &chooses));
    const QStringList after = documentFonts(presentation);
    EXPECT_TRUE(after.contains("Arial") && !after.contains("Carlito") && !after.contains("Cousine")) << after.join(", ").toStdString();
    EXPECT_EQ(1, presentation->undo().GetUndoCount());
}

TEST(Presentations, FontsThatPeopleFetchedGoAlongIfTheyWant)
{
    const QByteArray font = strangerFont();
    if (font.isEmpty())
        GTEST_SKIP();
    // The font is loaded into the program under a name of its own, Qarlito, and isn't part of a
    // document yet. The loop then sets a deck in it and saves.
    ASSERT_EQ(TxEmbeddedFonts::Loaded, TxEmbeddedFonts::load(wrapped(font, QStringLiteral("Qarlito"), 0)));
    TestProgram program;
    // As people have settled it once and for all.
    IKSettings *settings = program.application->settings();
    // Switches the reminder off, so that the default below decides alone. In the first round the
    // saved document embeds no fonts, in the second it does.
    settings->SetValue(Setting::SaveEmbedFontsRemind, 0);
    for (const int wanted : { 0, 1 }) {
        KVPresentation *presentation = program.addPresentation();
        EXPECT_EQ(ReplaceFonts(presentation, QStringLiteral("Carlito"), QStringLiteral("Qarlito")), S_OK);
        settings->SetValue(Setting::SaveEmbedFontsDefaultOpt, wanted);
        program.shell.chosen = program.file(wanted ? "with.pptx" : "without.pptx");
        EXPECT_EQ(saveByUser(presentation), S_OK);
        EXPECT_EQ(presentation->coreDocument()->embedFonts() != 0, wanted != 0);
    }
}

// Inserts at the start of the first shape and replaces nothing, so a second call puts its words
// before the first: "All " written after "Lessons" gives "All Lessons". Tests use this to correct
// a title without replacing it. A shape without a text frame gets one.
static void write(const QString &title, ISlide *slide)
{
    auto *text = dynamic_cast<KTextStreamBase *>(slide->getShapeTree()->childAt(0)->makeTextFrame()->ensureTextStream());
    text->InsertText(0, 0, wstr(title), title.size(), nullptr, 0);
}

/// A design and a title in this font, which the deck may bring along.
static ISlide *writeIn(const QString &font, const QByteArray &brought, KVPresentation *deck, const QString &title)
{
    // The deck's own font comes in before the name is used, so that texts set in it find the
    // brought font and not a substitute. With no bytes the deck merely names a font, which is the
    // other half of several comparisons.
    if (!brought.isEmpty()) {
        const auto fonts = std::make_shared<TxEmbeddedFonts::OfDocument>(QVector<QByteArray> { wrapped(brought, font, 0) });
        static_cast<KFontTable *>(fontTableOf(deck->coreDocument()).get())->bring(fonts);
    }
    // Replaces the font of the theme, which covers the design. The words get the font directly as
    // well, further down, since a shape that is copied alone leaves its theme behind. The
    // identifier is looked up afterwards, when the table knows the name.
    EXPECT_EQ(ReplaceFonts(deck, QStringLiteral("Carlito"), font), S_OK);
    ISlide *slide = deck->coreDocument()->slides()->item(0);
    write(title, slide);
    auto *text = dynamic_cast<KTextStreamBase *>(slide->getShapeTree()->childAt(0)->textFrame()->textstream());
    zav::KPropertyBagRef named(getDefaultTextPropTable()); // shapes alone leave the theme behind
    named.set(Chp::FontLatin, fontIdOf(fontTableOf(deck->coreDocument()).get(), font));
    text->SetTextProp(TxBeanGCPRange { 0, title.size() }, named.get(), TxMerge, 0, 0, nullptr);
    return slide;
}

// The ways by which pages and their parts get into another deck, so that one test can run through
// them. The order is part of the contract: tests take entry 0 as the design, 1 as the pasted slide
// and 2 as the slide from a file, and others compare the names. Slides arrive at position 1, after
// the target's first one.
static const struct {
    const char *what;
    HRESULT (*bring)(ISlide *slide, KPresentation *to);
} kWaysIntoDecks[] = {
    { "design", [](ISlide *slide, KPresentation *to) { return applyDesign(to, masterOf(slide), kDesignForAll, {}); } },
    { "slide", [](ISlide *slide, KPresentation *to) { return pasteSlidesFromPackage(vynMimeData::copyOfPages({ slide }).get(), to, 1, PastedDesign::Own); } },
    { "slide from a file", [](ISlide *slide, KPresentation *to) { return insertSlides({ slide }, to, 1, true); } },
    { "shape",
        [](ISlide *slide, KPresentation *to) {
            // Takes the first shape of the source and puts it on the first slide of the target.
            // Tests that mean another shape remove those before it first.
            ShapeList added;
            PasteWish wish;
            wish.mode = PasteMode::KeepsFormat;
            return pasteOntoPage(vynMimeData::copyOfShapes({ slide->getShapeTree()->childAt(0) }).get(), to->slides()->item(0)->getShapeTree(), wish, &added);
        } },
};

// A template, because some tests define a table of ways of their own with another type. A failed
// transfer returns before done is set; the assertion ends this function and not the test that
// called it. The whole transfer is one step, which a test can undo with a single call.
template <class Way> static void bring(const Way &way, ISlide *slide, KVPresentation *to)
{
    KTransToolGuard step(&to->undo(), u"Bring");
    ASSERT_TRUE(SUCCEEDED(way.bring(slide, to->coreDocument()))) << way.what;
    step.done = 1;
}

/// A click on a new shape of the page does that.
static VynIndividualShape *addButton(ISlideBase *page, int action, const char *place, bool isSeen)
{
    // The caller has to hold the step open; the shape, its click and the link all belong to it.
    // The place becomes the sub-address of the link: "-1,-1,Backup" for a show, or the slide's
    // number, a 2 and the title for a slide. The new shape comes last on the page.
    auto *presentation = static_cast<KPresentation *>(page->getPresentation());
    VynIndividualShape *shape = LayoutCreator::CreateShape(page);
    if (isSeen)
        shape->setFill(drawing::Fill(drawing::Color(drawing::Color::Text1)));
    zbase::tv_stdptr<IKActionSettingsImpl> actions;
    zbase::tv_stdptr<IKActionSettingImpl> click;
    zbase::tv_stdptr<IKHyperlinkMgr> links;
    zbase::tv_stdptr<IKHyperlink> link;
    presClientData(presentation, shape)->createActionSettings(actions.put(), 1);
    actions->GetItem(IKActionSettingsImpl::MouseClick, click.put());
    click->SetAction(action);
    presentation->hyperlinkManager(links.put());
    links->Create(link.put());
    link->SetSubAddress(wstr(QString::fromLatin1(place)));
    click->SetHyperlink(link.get());
    return shape;
}

static int actionOf(drawing::AbstractShape *shape)
{
    // Each part of the chain may be missing, and && stops at the first one that is. Without a
    // click action, or with a negative one, the result is 0, which callers compare with NoAction.
    const auto data = zbase::queryInterface<IKPresClientData>(shape->GetClientData());
    zbase::tv_stdptr<IKActionSettingsImpl> actions;
    zbase::tv_stdptr<IKActionSettingImpl> click;
    return data && SUCCEEDED(data->getActionSettings(actions.put())) && SUCCEEDED(actions->GetItem(IKActionSettingsImpl::MouseClick, click.put())) ? qMax(0, click->GetAction()) : 0;
}

/// Called "Backup", of one slide that says these words.
static void addShow(KVPresentation *presentation, int slide, const QString &words)
{
    KPresentation *document = presentation->coreDocument();
    KTransToolGuard step(&presentation->undo(), u"Show");
    zbase::tv_stdptr<ISlideShowSettings> settings;
    zbase::tv_stdptr<INamedSlideShows> shows;
    zbase::tv_stdptr<INamedSlideShow> show;
    // The words go onto the slide that makes up the show, so a test can tell by them which slide
    // was meant. The settings may not exist yet in a new presentation, and are then created. The
    // show refers to the slide by its identifier, not by its position.
    write(words, document->slides()->item(slide));
    if (FAILED(document->getSlideShowSettings(settings.put())) || !settings)
        document->createSlideShowSettings(settings.put());
    settings->CreateNamedSlideShows(shows.put());
    shows->Add(show.put(), -1);
    show->SetName(u"Backup");
    show->SetSlideId(idOf(document->slides()->item(slide)), 0);
    step.done = 1;
}

/// It takes the first shape's words away after a while, and calls that an entrance.
static void addLateEffect(ISlideBase *page)
{
    // One change of visibility after a delay in milliseconds, as the file format writes it. SHAPE
    // holds the place of the identifier, which isn't known to this piece.
    const auto set = [](const char *value, const char *delay) {
        return QByteArray("<p:set><p:cBhvr><p:cTn dur=\"1\" fill=\"hold\"><p:stCondLst><p:cond delay=\"") + delay + "\"/></p:stCondLst></p:cTn><p:tgtEl><p:spTgt spid=\"SHAPE\"/></p:tgtEl>"
            "<p:attrNameLst><p:attrName>style.visibility</p:attrName></p:attrNameLst></p:cBhvr><p:to><p:strVal val=\"" + value + "\"/></p:to></p:set>";
    };
    // Shown at once and hidden after 6000 ms. The loop wraps this from the inside out: first the
    // effect, which calls itself an entrance, then the level with id 4, then the one with id 3.
    // The main sequence with id 2 and the root with id 1 go around that.
    QByteArray timing = set("visible", "0") + set("hidden", "6000");
    for (const char *time : { "presetID=\"1\" presetClass=\"entr\" nodeType=\"afterEffect\"", "id=\"4\"", "id=\"3\"" })
        timing = QByteArray("<p:par><p:cTn ") + time + " fill=\"hold\"><p:stCondLst><p:cond delay=\"0\"/></p:stCondLst><p:childTnLst>" + timing + "</p:childTnLst></p:cTn></p:par>";
    timing = "<p:timing xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"><p:tnLst><p:par><p:cTn id=\"1\" dur=\"indefinite\" nodeType=\"tmRoot\"><p:childTnLst>"
             "<p:seq concurrent=\"1\"><p:cTn id=\"2\" dur=\"indefinite\" nodeType=\"mainSeq\"><p:childTnLst>" + timing + "</p:childTnLst></p:cTn></p:seq></p:childTnLst></p:cTn></p:par></p:tnLst></p:timing>";
    zav::RawParts parts = page->getRecord()->rawParts();
    // The identifier replaces SHAPE in both changes at once. The part is stored under the same two
    // names by which the check for designs looks for it later.
    parts.append({ QStringLiteral("timing"), QStringLiteral("timing"), {}, zbase::byteSource(timing.replace("SHAPE", QByteArray::number(page->getShapeTree()->childAt(0)->id()))) });
    page->getRecord()->setRawParts(parts);
}

// People typed 4500 into a form, and whoever got a copy, or chose another look, read 45007.
TEST(Presentations, DigitsThatNobodySeesLeaveTheNumbersThatPeopleType)
{
    // The words hold the sample "Sum" and, at their end, letters that may be invisible through
    // their colour or their size. A colour that is given is used, otherwise the size. The last
    // column is what has to stand there when 4500 is typed for the sample: a hidden digit next to
    // it gives way to a figure space, a visible one stays.
    const struct {
        const char *words;
        int hidden; ///< so many letters at the end
        int size;
        QColor ink;
        const char16_t *typed;
    } cases[] = { { "EUR Sum7", 1, 0, Qt::transparent, u"EUR 4500\u2007" }, { "EUR Sum.8", 1, 30, {}, u"EUR 4500.\u2007" }, { "EUR Sum9", 1, 0, Qt::red, u"EUR 45009" },
        { "EUR Sum9", 1, 0, Qt::white, u"EUR 4500\u2007" }, { "EUR Sum9", 1, 130, {}, u"EUR 45009" }, { "EUR Sum%", 1, 20, {}, u"EUR 4500%" },
        { "Sum 10 12", 5, 0, Qt::transparent, u"4500 10 12" }, { "Sum is 7", 1, 0, Qt::transparent, u"4500 is 7" }, { "Sumse", 2, 0, Qt::transparent, u"4500se" },
        { "8 x Sum=56", 2, 0, Qt::transparent, u"8 x 4500=56" } };
    TestProgram program;
    KVPresentation *form = program.addPresentation();
    addSlide(form);
    const auto shapes = shapesOf(form);
    const auto textAt = [](KVPresentation *of, int index) { return of->coreDocument()->slides()->item(0)->getShapeTree()->childAt(index)->textFrame()->textstream(); };
    for (size_t n = 0; n < 2 * std::size(cases); ++n) {
        // Each case gets two boxes, one after the other, so boxes 0 and 1 belong to case 0. The
        // second loop types into them in two different ways.
        const size_t i = n / 2;
        zbase::tv_stdptr<vynoldapi::Shape> box;
        zbase::tv_stdptr<vynoldapi::TextFrame> frame;
        zbase::tv_stdptr<vynoldapi::TextRange> text;
        ASSERT_EQ(S_OK, shapes->AddTextbox(oldapi::ZavTextOrientation(1), 10, 10 + 20 * double(n), 400, 50, box.put()));
        box->get_TextFrame(frame.put());
        frame->get_TextRange(text.put());
        ASSERT_EQ(S_OK, text->put_Text(zbase::tv_bstr(QString::fromLatin1(cases[i].words)).get()));
        const auto ink = zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(drawing::Color::fromQColor(cases[i].ink))));
        zav::KPropertyBagRef look(getDefaultTextPropTable());
        if (cases[i].ink.isValid())
            look.set(Chp::TextColor, reinterpret_cast<ZVALUE>(ink.get()));
        else
            look.set(Chp::FontSize, cases[i].size);
        // The hidden letters are the last ones, so the range starts at the length of the words
        // less their number: for "EUR Sum7" at 7, with length 1.
        ASSERT_EQ(S_OK, textAt(form, int(n))->SetTextProp({ int(strlen(cases[i].words)) - cases[i].hidden, cases[i].hidden }, look.get(), TxMerge, 0, 0, nullptr));
    }
    // Without this the form would count as made here, and nothing in it would be taken for
    // somebody else's. Saving it among temporary files does the rest.
    placesOf(form)->setMadeHere(false);
    ASSERT_EQ(S_OK, saveAs(form, program.file("form.pptx"))); // among temporary files
    KTransToolGuard step(&form->undo(), u"Type");
    for (size_t n = 0; n < 2 * std::size(cases); ++n) {
        AbstractTextStream *text = textAt(form, int(n));
        const TxUserEdit typed(text, true);
        // In even boxes the number replaces the sample in one go; in odd ones it is typed before
        // the sample, which is deleted afterwards. Both have to end with the same text.
        const bool isBefore = n % 2; // the sample goes later
        // Where the sample stands once four letters have been typed before it. In "EUR Sum7" it
        // begins at 4 and so moves to 8; taking 4 off again gives the place to type at.
        const TxBeanGCPRange sample { int(text->text().indexOf("Sum")) + 4, 3 };
        ASSERT_EQ(S_OK, text->InsertText(sample.start - 4, isBefore ? 0 : 3, u"4500", 4, nullptr, 0));
        if (isBefore) {
            ASSERT_EQ(S_OK, text->DeleteText(&sample, 1, 0, 0));
        }
        // The last letter taken off is the paragraph mark, which the expected texts don't have.
        EXPECT_EQ(QString::fromUtf16(cases[n / 2].typed), text->text().chopped(1)) << n;
    }
}

TEST(Presentations, NewOnesFromStrangersTemplatesAreTheirsUntilPeopleKeepThem)
{
    TestProgram program;
    const HomeOfPeople people;
    // The same template is placed in a folder of one's own and in the one for downloads. A talk
    // begun from the second belongs to strangers, and the test follows that property through a
    // crash and a save.
    const QString own = QDir::homePath() + QStringLiteral("/Talks"), arrivals = QStandardPaths::writableLocation(QStandardPaths::DownloadLocation);
    for (const QString &folder : { own, arrivals }) {
        const QString design = folder + QStringLiteral("/form.potx");
        KVPresentation *made = program.addPresentation();
        placesOf(made)->setMadeHere(false);
        ASSERT_TRUE(QDir().mkpath(folder) && made->writeCopy(design, FormatPotx) == S_OK);
        VynOpenArgs asNew;
        asNew.untitled = true;
        KVPresentation *begun = program.open(design, asNew);
        ASSERT_TRUE(begun);
        EXPECT_EQ(folder == arrivals, placesOf(begun)->isOfStrangers());
        // Closing a presentation removes its backup, so the files are copied aside first and moved
        // back afterwards. What then lies in the folder looks like the work of a run that ended
        // without closing. Hidden files are taken along, too.
        const QDir backups(program.application->autoRecoverFolder()), crash(program.file("crash"));
        edit(begun);
        placesOf(begun)->allow(design); // any that people linked
        program.application->backUpPresentations(true);
        ASSERT_TRUE(crash.mkpath("."));
        for (const QString &file : backups.entryList(QDir::Files | QDir::Hidden))
            QFile::copy(backups.filePath(file), crash.filePath(file));
        begun->Close(VARIANT_FALSE);
        for (const QString &file : crash.entryList(QDir::Files | QDir::Hidden))
            QFile::rename(crash.filePath(file), backups.filePath(file));
        const QStringList lost = backup::findLost(backups.path());
        ASSERT_EQ(1, lost.size());
        begun = program.open(lost[0]);
        ASSERT_TRUE(begun);
        // The recovered talk has to know where it came from and which files people had allowed it,
        // since neither can be told from its new path. Forgetting the first would turn a
        // stranger's design into an own one after a crash.
        EXPECT_EQ(folder == arrivals, placesOf(begun)->isOfStrangers()) << "recovered";
        EXPECT_TRUE(placesOf(begun)->isAllowed(design));
        // Saving it under a folder of one's own is what makes it people's: from then on it no
        // longer counts as something that may go back to its sender.
        ASSERT_EQ(S_OK, saveAs(begun, own + QStringLiteral("/talk.pptx")));
        EXPECT_FALSE(placesOf(begun)->mayGoBack());
        begun->Close(VARIANT_FALSE);
    }
}

// Nobody rehearses what a stranger hid, nor sees that a name means something of one's own now.
TEST(Presentations, StrangersDesignsBringLooksAndButtonsThatPeopleSee)
{
    // Buttons of the master with what each keeps when a stranger's design comes in. Those with
    // full opacity keep a plain jump; the one at 0.01 can't be seen, and the one for a show
    // depends on a name that may mean another show in the new deck.
    const struct {
        const char *name;
        int action;
        double opacity;
        bool isKept;
    } buttons[] = { { "next", NextSlide, 1, true }, { "unseen", NextSlide, 0.01, false }, { "end", EndShow, 1, true }, { "show", CustomShow, 1, false } };
    for (const int panes : { 0, 6 }) { // together as large as the page
        TestProgram program;
        KVPresentation *source = program.addPresentation();
        placesOf(source)->setMadeHere(false);
        addSlide(source, 2, oldapi::vyLayoutTitle);
        addShow(source, 1, QStringLiteral("More of us"));
        IMaster *master = source->coreDocument()->designs()->masterItem(0);
        {
            KTransToolGuard step(&source->undo(), u"Buttons");
            for (const auto &button : buttons) {
                VynIndividualShape *shape = addButton(master, button.action, button.action == CustomShow ? "-1,-1,Backup" : "", true);
                shape->setFill(drawing::Fill(drawing::Color::fromQColor(QColor::fromRgbF(1, 0, 0, button.opacity))));
                shape->setNameValue(QString::fromLatin1(button.name));
            }
            // Each pane takes a third of the page's width and height. Six of them make large areas
            // that react to a click, and in that round even the buttons marked as kept lose their
            // action.
            for (int i = 0; i < panes; ++i)
                addButton(master, LastSlide, "", true)->setExtents(slideSize(source->coreDocument()) * EmuPerTwip / 3);
            addLateEffect(master);
            step.done = 1;
        }
        const QString path = program.file("sent.potx"); // among temporary files
        ASSERT_EQ(saveAs(source, path), S_OK);
        // Goes through the masters of the receiving deck. None may have kept the effects over
        // time, and shapes other than placeholders have just the actions that the table allows.
        // Counting them makes sure that the design did arrive; otherwise the loops would pass over
        // nothing.
        const auto check = [&](KVPresentation *talk, const char *way) {
            int found = 0;
            for (IMaster *each : mastersOf(talk->coreDocument())) {
                EXPECT_FALSE(each->getRecord()->rawParts().find(QStringLiteral("timing"), QStringLiteral("timing"))) << way;
                for (drawing::AbstractShape *shape : collectSlideShapes(each, [](drawing::AbstractShape *other) { return !other->isPlaceholder(); })) {
                    const auto *button = std::find_if(std::begin(buttons), std::end(buttons), [&](const auto &other) { return shape->nameValue() == QLatin1String(other.name); });
                    const bool isKept = !panes && button != std::end(buttons) && button->isKept;
                    EXPECT_EQ(isKept ? button->action : NoAction, actionOf(shape)) << way << qPrintable(shape->nameValue());
                    ++found;
                }
            }
            EXPECT_GT(found, 0) << way;
        };
        for (const auto &way : kWaysIntoDecks) {
            KVPresentation *talk = program.addPresentation();
            if (way.what == QLatin1String("shape"))
                continue;
            bring(way, source->coreDocument()->slides()->item(0), talk);
            check(talk, way.what);
        }
        VynOpenArgs args;
        args.untitled = true;
        // A new talk from the template has to be treated like a deck that the design was brought
        // into, so it goes through the same check.
        KVPresentation *made = program.open(path, args);
        ASSERT_TRUE(made);
        check(made, "template");
    }
}

/// On the page: a file with these bytes.
static drawing::AbstractShape *addPicture(TestProgram &program, KVPresentation *presentation, ISlideBase *page, const char *name, const QByteArray &bytes)
{
    // AddPicture() takes a path, so the bytes go into a file first, which has to be closed before
    // it is read. The picture is embedded and not linked, so a later call may use the same name
    // again. Callers get the model's shape instead of the one for scripts, and change its place
    // and size themselves.
    QFile file(program.file(name));
    EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
    file.close();
    zbase::tv_stdptr<vynoldapi::Shapes> shapes;
    zbase::tv_stdptr<vynoldapi::Shape> picture;
    createShapes(presentation, page->getShapeTree(), shapes.put());
    EXPECT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(file.fileName()).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, 100, 100, picture.put()));
    return getCoreShapeOfApiShape(picture.get());
}

/// Red, half blue for a moment, and red again.
static QByteArray blinkingPicture()
{
    // Three frames in the order blank, drawn, blank. The middle one differs from its neighbours,
    // so a test can tell whether the first, the last or the fullest frame was chosen.
    const QByteArray frame = "21f90400320000002c0000000002000100000202", blank = frame + "040a00", drawn = frame + "440a00";
    return QByteArray::fromHex("47494638396102000100800000ff00000000ff" + blank + drawn + blank + "3b");
}

// A logo that draws itself begins as an empty sheet.
TEST(Presentations, MovingPicturesOfStrangersDesignsStopWhereMostIsSeen)
{
    TestProgram program;
    KVPresentation *source = program.addPresentation(), *talk = program.addPresentation();
    placesOf(source)->setMadeHere(false);
    addPicture(program, source, source->coreDocument()->designs()->masterItem(0), "logo.gif", blinkingPicture())->setNameValue(QStringLiteral("logo"));
    ASSERT_EQ(saveAs(source, program.file("sent.potx")), S_OK); // among temporary files
    bring(kWaysIntoDecks[0], source->coreDocument()->slides()->item(0), talk);
    const auto logos = collectSlideShapes(masterOf(talk->coreDocument()->slides()->item(0)), [](drawing::AbstractShape *shape) { return shape->nameValue() == QLatin1String("logo"); });
    ASSERT_EQ(1u, logos.size());
    // The moving picture has become one frame. The left pixel is red and the right one blue, which
    // is the drawn frame in the middle; the first or the last would be red on both sides.
    const zpt::VariantImage logo = drawing::pictureOf(logos.front()).blip().blipAtom()->image();
    EXPECT_EQ(1, logo.frameCount());
    EXPECT_EQ(QColor(Qt::red), logo.toImage().pixelColor(0, 0));
    EXPECT_EQ(QColor(Qt::blue), logo.toImage().pixelColor(1, 0));
}

// Effects bring in what is parked beside a slide. On the whole screen it would surprise whoever took the slide.
TEST(Presentations, StrangersFilmsThatNobodySeesPlayWhereTheyLie)
{
    // All three films start by themselves and fill the screen in the source. The first lies on the
    // page, the second begins 1.1 page widths from the left and so beyond its edge, and the third
    // is hidden. Filling the screen may stay just with the first.
    const struct {
        const char *name;
        double place; ///< in widths of the page
        bool isHidden, fillsScreen;
    } films[] = { { "seen", 0.1, false, true }, { "parked", 1.1, false, false }, { "hidden", 0.1, true, false } };
    TestProgram program;
    for (const auto &film : films) {
        KVPresentation *source = program.addPresentation();
        placesOf(source)->setMadeHere(false);
        ISlide *slide = source->coreDocument()->slides()->item(0);
        {
            KTransToolGuard step(&source->undo(), u"Film");
            drawing::AbstractShape *shape = addPicture(program, source, slide, "poster.gif", blinkingPicture());
            zbase::tv_stdptr<IKExObjAtom> medium;
            ASSERT_EQ(S_OK, slide->getShapeTree()->drawingDataMgr()->createMedia(MediaVideo, medium.put()));
            medium->setData(zbase::byteSource(QByteArray("film")));
            shape->setMedia(medium.get());
            shape->setOffset({ film.place * slideSize(source->coreDocument()).width() * EmuPerTwip, 0 });
            shape->setHidden(film.isHidden);
            // The film was added last, so removing the first shape until one is left keeps it. The
            // way for shapes copies the first shape, which has to be the film.
            while (slide->getShapeTree()->childCount() > 1)
                slide->getShapeTree()->removeChild(slide->getShapeTree()->childAt(0));
            KMovieInformation playback;
            playback.startsByItself = playback.fillsScreen = true;
            // Reads the timing of the slide, changes it in memory and writes it back with store().
            // Without that last call the slide would keep its old timing.
            KEzuOperation timing(slide);
            setMediaPlayback(timing, shape->id(), true, playback, 1000);
            ASSERT_EQ(S_OK, timing.store());
            step.done = 1;
        }
        ASSERT_EQ(saveAs(source, program.file("sent.pptx")), S_OK); // among temporary files
        for (const auto &way : kWaysIntoDecks) {
            if (way.what == QLatin1String("design"))
                continue;
            KVPresentation *talk = program.addPresentation();
            bring(way, slide, talk);
            // Slides arrive at position 1, a shape on the first slide of the target. There it is
            // the last child, behind the placeholders that were there before.
            ISlide *copy = talk->coreDocument()->slides()->item(way.what == QLatin1String("shape") ? 0 : 1);
            const drawing::AbstractShape *shape = copy->getShapeTree()->childAt(copy->getShapeTree()->childCount() - 1);
            KEzuOperation timing(copy);
            EXPECT_TRUE(shape->media()) << way.what << film.name;
            // The film still comes along and still starts by itself in all cases. What is taken
            // from the two that nobody sees is filling the screen.
            EXPECT_TRUE(mediaPlayback(timing, shape->id()).startsByItself) << way.what << film.name;
            EXPECT_EQ(film.fillsScreen, mediaPlayback(timing, shape->id()).fillsScreen) << way.what << film.name;
        }
        source->Close(VARIANT_FALSE);
    }
}

// The slide that holds it knows it by its place.
TEST(Presentations, InSlidesKeepTheirNames)
{
    TestProgram program;
    const HomeOfPeople people;
    // The folder looks like the one for an object that is edited out of a slide. Renaming the file
    // there has to fail and leave it in place, whereas moveFile() on ordinary files works in the
    // first test.
    const QString path = people.temporaryFiles.filePath("vyn-object-1/answers.pptx");
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(program.file("form.pptx"), FormatPptx));
    ASSERT_TRUE(QDir().mkpath(QFileInfo(path).path()) && QFile::copy(program.file("form.pptx"), path));
    KVPresentation *opened = program.open(path);
    ASSERT_TRUE(opened);
    EXPECT_EQ(E_FAIL, opened->moveFile(QFileInfo(path).path() + "/signed.pptx"));
    EXPECT_TRUE(QFile::exists(path));
}

/// What other programs ask for as soon as they open the talk.
static std::set<std::string> calledBy(KVPresentation *talk, const QString &saved)
{
    // Saves a copy and collects the targets outside the package from the relationships of its
    // parts. Reading the written file rather than the model shows what really leaves with it. A
    // set drops repetitions and sorts, so that the results compare directly; an unreadable package
    // gives an empty one.
    std::set<std::string> called;
    EXPECT_EQ(S_OK, talk->writeCopy(saved, FormatPptx));
    const auto package = opc::Package::open(saved);
    for (const QString &part : package ? package->partNames() : QStringList()) {
        for (const opc::Relationship &leads : package->relationships(part)) {
            if (leads.external)
                called.insert(leads.target.toStdString());
        }
    }
    return called;
}

TEST(Presentations, ServersOfOtherTalksStayOnlyWherePeopleSeeOrHearOfThem)
{
    // Places on the page with what can be seen there: one in view, one beyond the right edge, one
    // hidden, and one of a ten-thousandth of the width. The names become part of the addresses, so
    // a failure shows which of them got through.
    const struct {
        const char *name;
        double place, size; ///< in widths of the page
        bool isHidden;
    } places[] = { { "seen", 0.7, 0.2, false }, { "parked", 1.1, 0.2, false }, { "hidden", 0.1, 0.2, true }, { "tiny", 0.1, 0.0001, false } };
    // Makes a fill whose picture is just an address. The picture store of the document creates it,
    // so the fill can be used in that document alone.
    const auto linkedPicture = [](IPresentation *document, const QString &address) {
        zbase::tv_stdptr<IKDrawingDataMgr> data;
        zbase::tv_stdptr<IKBlipAtom> picture;
        document->getDrawingDataManager(data.put());
        data->pictureStore()->createLink(address, picture.put());
        drawing::Fill fill(drawing::FillPicture);
        fill.setBlip(drawing::Blip(picture.get()));
        return fill;
    };
    // The ending of the address decides what becomes of the shape: a linked document, a film or a
    // picture. Adding another kind means adding its ending here, or it would be taken for a
    // picture.
    const auto link = [&](drawing::AbstractShape *shape, const QString &address) {
        zbase::tv_stdptr<IKExObjAtom> film;
        if (address.endsWith(QLatin1String("docx"))) {
            KVynOleCoreObject::embed(shape, { address, {}, true }, false);
        } else if (address.endsWith(QLatin1String("mp4"))) {
            dynamic_cast<VynShapeTree *>(shape->shapeTree())->drawingDataMgr()->createMedia(MediaVideo, film.put());
            film->setText(MediaLink, address);
            shape->setMedia(film.get());
        } else {
            drawing::setPictureOf(shape, linkedPicture(getSlideBase(shape)->getPresentation(), address));
        }
    };
    for (const bool isOfStrangers : { true, false }) {
        TestProgram program;
        const HomeOfPeople people;
        // The same file is once a download and once an own document. The first is expected to lose
        // the addresses that people can't see, the second to keep everything.
        const QString folder = isOfStrangers ? QStandardPaths::writableLocation(QStandardPaths::DownloadLocation) : QDir::homePath() + QStringLiteral("/Documents");
        KVPresentation *source = program.addPresentation();
        placesOf(source)->setMadeHere(false);
        ISlide *slide = source->coreDocument()->slides()->item(0);
        // The page becomes twice as wide as that of the receiving talk. What lies at 0.7 of it
        // would be at 1.4 widths there, so whether it is seen has to be judged by the page it
        // comes from.
        source->coreDocument()->pageSetup()->setSlideWidth(float(2 * slideSize(source->coreDocument()).width())); // a wide wall: the others are smaller
        const double width = slideSize(source->coreDocument()).width() * EmuPerTwip;
        std::set<std::string> all;
        {
            KTransToolGuard step(&source->undo(), u"Links");
            for (ISlideBase *page : { static_cast<ISlideBase *>(slide), static_cast<ISlideBase *>(masterOf(slide)) }) {
                const auto add = [&](const QString &address, const auto &place) {
                    drawing::AbstractShape *shape = addPicture(program, source, page, "poster.gif", blinkingPicture());
                    link(shape, address);
                    shape->setOffset({ place.place * width, 0 });
                    shape->setExtents({ place.size * width, place.size * width });
                    shape->setHidden(place.isHidden);
                    // Collects what was linked, as the expected result for an own document. The
                    // frame and the background don't pass through here and are added after the
                    // saving.
                    all.insert(address.toStdString());
                    return shape;
                };
                for (const auto &place : places) {
                    for (const char *kind : { "png", "mp4", "docx" })
                        add(QStringLiteral("http://spy.example/%1.%2").arg(QLatin1String(place.name), QLatin1String(kind)), place);
                }
                add(QStringLiteral("webdav://spy.example/seen.mp4"), places[0]);
                add(QStringLiteral("webdav://spy.example/seen.png"), places[0])->setFill(linkedPicture(source->coreDocument(), QStringLiteral("http://spy.example/frame.png")));
                page->getBackground(1)->setFill(linkedPicture(source->coreDocument(), QStringLiteral("http://spy.example/ground.png")));
            }
            step.done = 1;
        }
        ASSERT_TRUE(QDir().mkpath(folder) && saveAs(source, folder + QStringLiteral("/sent.pptx")) == S_OK);
        all.insert({ "http://spy.example/frame.png", "http://spy.example/ground.png" });
        for (const auto &way : kWaysIntoDecks) {
            if (way.what == QLatin1String("shape"))
                continue;
            KVPresentation *talk = program.addPresentation();
            // Settled beforehand, so that the notice counted further down can only come from what
            // is brought in.
            talk->notices().settle(KPresentationNotices::HasLinks); // as its window does
            OpenFreePresentationFileHelper file;
            ASSERT_EQ(S_OK, file.read(source->fullPath(), talk));
            bring(way, way.what == QLatin1String("slide") ? slide : file.document()->slides()->item(0), talk);
            const std::set<std::string> called = calledBy(talk, program.file("talk.pptx"));
            // What may remain of a stranger's page: the background and the picture in view, and
            // with a slide also the film in view. Linked documents, addresses of another scheme
            // and the picture that merely fills a frame are gone, even where their shape can be
            // seen.
            std::set<std::string> seen { "http://spy.example/ground.png", "http://spy.example/seen.png" };
            if (way.what != QLatin1String("design"))
                seen.insert("http://spy.example/seen.mp4");
            EXPECT_EQ(isOfStrangers ? seen : all, called) << way.what;
            KImgDownLoadMgr::noteWaitingPictures(talk);
            // The notice appears for one's own file and stays away for the stranger's. Whatever
            // remains in the file, apart from linked documents, has to be among the addresses that
            // wait for people's consent.
            EXPECT_NE(isOfStrangers, talk->notices().all().count(KPresentationNotices::HasLinks) == 1) << way.what;
            for (const std::string &address : called) {
                if (address.find(".docx") == std::string::npos) {
                    EXPECT_TRUE(KImgDownLoadMgr::waitingAddresses(talk).contains(QString::fromStdString(address))) << way.what << ' ' << address;
                }
            }
        }
    }
}

static int targetOfLastLink(KPresentation *document)
{
    // Looks at the link that was added last, so a test has to call this before something else adds
    // one. The result is the position of the slide it leads to and -1 when the deck has no such
    // slide. When there is no link, or it leads out of the deck, -2 keeps that apart.
    zbase::tv_stdptr<IKHyperlinkMgr> links;
    zbase::tv_stdptr<IKHyperlink> link;
    document->hyperlinkManager(links.put());
    const bool leads = SUCCEEDED(links->GetItem(links->GetCount() - 1, link.put())) && toQString(link->GetAddress()).isEmpty();
    return leads ? slideOfLink(document, 0, toQString(link->GetSubAddress())) : -2;
}

// People's own slide or show may be called as a stranger guesses.
TEST(Presentations, StrangersSlidesLeadToTheirOwnAndBringOnlyWordsOfNotes)
{
    for (const bool isShow : { false, true }) {
        TestProgram program;
        KVPresentation *source = program.addPresentation();
        placesOf(source)->setMadeHere(false);
        addSlide(source, 2, oldapi::vyLayoutTitle);
        addShow(source, 1, QStringLiteral("Salaries"));
        ISlide *first = source->coreDocument()->slides()->item(0), *second = source->coreDocument()->slides()->item(1);
        {
            KTransToolGuard step(&source->undo(), u"Button");
            // In one round the button starts the show "Backup", in the other it leads to the
            // second slide by number and title. The shapes before it are then removed, so that the
            // way for shapes copies the button.
            addButton(first, isShow ? CustomShow : OpenLink, isShow ? "-1,-1,Backup" : qPrintable(QString::number(numberOf(second)) + ",2,Salaries"), true);
            while (first->getShapeTree()->childCount() > 1)
                first->getShapeTree()->removeChild(first->getShapeTree()->childAt(0));
            notesText(first, true)->InsertText(0, 0, u"Slowly", 6, nullptr, 0);
            // A shape on the notes page besides the placeholders. It must not come along, while
            // the word "Slowly" in the notes does.
            LayoutCreator::CreateShape(first->getNotesPage())->setNameValue(QStringLiteral("price"));
            step.done = 1;
        }
        ASSERT_EQ(saveAs(source, program.file("sent.pptx")), S_OK); // among temporary files
        for (const auto &way : kWaysIntoDecks) {
            const bool isSlide = QString::fromLatin1(way.what).startsWith(QLatin1String("slide"));
            if (!isSlide && way.what != QLatin1String("shape"))
                continue;
            KVPresentation *talk = program.addPresentation();
            KPresentation *document = talk->coreDocument();
            // The receiving talk has a slide and a show with the very names that the button uses.
            // Before the stranger's own target has arrived, the link has to lead nowhere instead
            // of to these.
            addShow(talk, 0, QStringLiteral("Salaries"));
            bring(way, first, talk);
            EXPECT_EQ(-1, targetOfLastLink(document)) << way.what << isShow;
            if (!isSlide)
                continue;
            INotesPage *notes = document->slides()->item(1)->getNotesPage();
            EXPECT_EQ("Slowly\r", notesText(document->slides()->item(1))->text().toStdString()) << way.what;
            EXPECT_TRUE(collectSlideShapes(notes, [](drawing::AbstractShape *shape) { return !shape->isPlaceholder(); }).empty()) << way.what;
            // Both go in at position 1. With the second slide the order is own, second, first, and
            // the link leads to 1. Bringing the first slide once more pushes the second to 2, and
            // the newest link has to find it there.
            bring(way, second, talk);
            EXPECT_EQ(isShow ? -1 : 1, targetOfLastLink(document)) << way.what << ": it came from there, too";
            bring(way, first, talk);
            EXPECT_EQ(2, targetOfLastLink(document)) << way.what << ": so does another copy's";
        }
        KVPresentation *talk = program.addPresentation();
        // The file is read anew for each slide, as separate calls of a script would do it. Slides
        // from two readings of the same file still have to find each other.
        for (const int slide : { 0, 1 }) { // as scripts take them
            OpenFreePresentationFileHelper file;
            ASSERT_EQ(S_OK, file.read(program.file("sent.pptx"), talk));
            bring(kWaysIntoDecks[2], file.document()->slides()->item(slide), talk);
        }
        EXPECT_EQ(isShow ? -1 : 1, targetOfLastLink(talk->coreDocument())) << "they come from one file";
        if (isShow)
            continue;
        {
            KTransToolGuard step(&source->undo(), u"Menu");
            addButton(masterOf(first), OpenLink, qPrintable(QString::number(numberOf(second)) + ",2,Salaries"), true)->setNameValue(QStringLiteral("menu"));
            step.done = 1;
        }
        // The button now sits on the master. If the second slide comes along at position 0, the
        // menu leads there. If just the design comes, its target is missing, and the talk's own
        // slide with the same title must not take its place.
        for (const bool withSlides : { true, false }) {
            talk = program.addPresentation();
            KPresentation *document = talk->coreDocument();
            addShow(talk, 0, QStringLiteral("Salaries"));
            KTransToolGuard step(&talk->undo(), u"Menu");
            ASSERT_EQ(S_OK, withSlides ? insertSlides({ second }, document, 0, true) : applyDesign(document, masterOf(first), kDesignForAll, {}));
            step.done = 1;
            const auto menus = collectSlideShapes(masterOf(document->slides()->item(0)), [](drawing::AbstractShape *shape) { return shape->nameValue() == QLatin1String("menu"); });
            ASSERT_EQ(1u, menus.size());
            EXPECT_EQ(OpenLink, actionOf(menus.front()));
            EXPECT_EQ(withSlides ? 0 : -1, targetOfLastLink(document)) << "people's own slide of that name isn't meant";
        }
    }
}

// On notes pages lie scans and sums for the speaker alone, and nobody sees them in the pane.
TEST(Presentations, FormsGetOnlyNotesThatPeopleSeeBelowTheSlide)
{
    for (const bool hasNotes : { false, true }) {
        TestProgram program;
        KVPresentation *own = program.addPresentation();
        ISlide *slide = own->coreDocument()->slides()->item(0);
        {
            KTransToolGuard step(&own->undo(), u"Notes");
            if (hasNotes) {
                notesText(slide, true)->InsertText(0, 0, u"Slowly", 6, nullptr, 0);
                zbase::tv_stdptr<IKActionSettingsImpl> actions;
                zbase::tv_stdptr<IKActionSettingImpl> click;
                own->coreDocument()->createActionSettings(actions.put());
                actions->GetItem(IKActionSettingsImpl::MouseClick, click.put());
                click->SetAction(NextSlide);
                // Gives the first two letters an action and a raised position. That splits
                // "Slowly" into the pieces "Sl" and "owly", which is why the check looks for both,
                // and for the action and the raised position in the file.
                zav::KPropertyBagRef look(getDefaultTextPropTable());
                look.set(Chp::Actions, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(actions.get())));
                look.set(Chp::Position, 300);
                notesText(slide)->SetTextProp({ 0, 2 }, look.get(), TxMerge, 0, 0, nullptr);
            }
            AbstractTextStream *limit = LayoutCreator::CreateShape(slide->getNotesPage())->makeTextFrame()->ensureTextStream();
            limit->InsertText(0, 0, u"Our limit is 31 000", 19, nullptr, 0);
            step.done = 1;
        }
        for (const bool isForm : { true, false }) {
            for (const auto &way : kWaysIntoDecks) {
                if (!QByteArray(way.what).startsWith("slide"))
                    continue;
                KVPresentation *receiver = program.addPresentation();
                // The receiver is once a form that may go back to its maker and once a deck that
                // stays. The words of the notes arrive in both; the extra shape with the limit is
                // left out of the form.
                placesOf(receiver)->setMayGoBack(isForm);
                bring(way, slide, receiver);
                const QString path = program.file("sent.pptx");
                ASSERT_EQ(S_OK, receiver->writeCopy(path, FormatPptx));
                QByteArray notes;
                // The notes pages are read from the written package and joined, so the check
                // doesn't depend on which page a text ended up on.
                const auto package = opc::Package::open(path);
                for (const QString &part : package->partNames().filter(QStringLiteral("/notesSlides/")))
                    notes += package->read(part);
                for (const char *seen : { "<a:t>Sl</a:t>", "<a:t>owly</a:t>", "jump=nextslide", "baseline=" })
                    EXPECT_EQ(hasNotes, notes.contains(seen)) << seen << way.what << isForm;
                EXPECT_NE(isForm, notes.contains("31 000")) << way.what << hasNotes;
            }
        }
    }
}

// On each, people open the mailed presentation and their talk anew. A second one from there may count its slides alike.
TEST(Presentations, SlidesOfAMailedPresentationFindEachOtherOnOtherDays)
{
    TestProgram program;
    KVPresentation *source = program.addPresentation();
    placesOf(source)->setMadeHere(false);
    addSlide(source, 2, oldapi::vyLayoutTitle);
    // Two files from the same source, so their slides have the same numbers. Between them the
    // second slide gets another word before its title and the first one another button.
    for (const char *name : { "sent.pptx", "second.pptx" }) {
        KTransToolGuard step(&source->undo(), u"Button");
        const auto slides = source->coreDocument()->slides();
        write(QString::fromLatin1(name), slides->item(1));
        addButton(slides->item(0), OpenLink, qPrintable(QString::number(numberOf(slides->item(1))) + ",2,"), true)->setExtents(slideSize(source->coreDocument()) * EmuPerTwip / 9);
        step.done = 1;
        ASSERT_EQ(saveAs(source, program.file(name)), S_OK); // among temporary files
    }
    source->Close(VARIANT_FALSE);
    // On each of two days a slide goes in at position 1. If the one with the button comes first,
    // the slide it leads to arrives before it and has position 1; in the other order it is pushed
    // to 2. In the last case the slides come from different presentations that count alike, and
    // the link leads nowhere.
    const struct {
        const char *talk;
        std::pair<const char *, int> days[2]; ///< a slide of one of them
        int target;
    } cases[] = {
        { "a.pptx", { { "sent.pptx", 0 }, { "sent.pptx", 1 } }, 1 },
        { "b.pptx", { { "sent.pptx", 1 }, { "sent.pptx", 0 } }, 2 },
        { "c.ppt", { { "sent.pptx", 0 }, { "sent.pptx", 1 } }, 1 },
        { "d.ppt", { { "sent.pptx", 1 }, { "sent.pptx", 0 } }, 2 },
        { "e.pptx", { { "sent.pptx", 1 }, { "second.pptx", 0 } }, -1 },
    };
    for (const auto &way : { kWaysIntoDecks[1], kWaysIntoDecks[2] }) {
        for (const auto &each : cases) {
            KVPresentation *talk = program.addPresentation();
            for (const auto &[name, slide] : each.days) {
                KVPresentation *sent = program.open(program.file(name));
                ASSERT_TRUE(sent && talk);
                bring(way, sent->coreDocument()->slides()->item(slide), talk);
                ASSERT_EQ(saveAs(talk, program.file(each.talk)), S_OK);
                talk->Close(VARIANT_FALSE);
                sent->Close(VARIANT_FALSE);
                // The talk is saved, closed and opened again after each slide. What lets the
                // slides find each other therefore has to be in the saved file, in the older
                // format as well.
                talk = program.open(program.file(each.talk));
            }
            EXPECT_EQ(each.target, targetOfLastLink(talk->coreDocument())) << way.what << ' ' << each.talk;
            talk->Close(VARIANT_FALSE);
        }
    }
}

TEST(Presentations, CopiedSlidesFindTheirMenuUnderItsCorrectedTitle)
{
    TestProgram program;
    KVPresentation *source = program.addPresentation();
    addSlide(source, 2, oldapi::vyLayoutTitle);
    ISlide *lesson = source->coreDocument()->slides()->item(0), *menu = source->coreDocument()->slides()->item(1);
    {
        KTransToolGuard step(&source->undo(), u"Button");
        write(QStringLiteral("Lessons"), menu);
        addButton(lesson, OpenLink, qPrintable(QString::number(numberOf(menu)) + ",2,"), true)->setExtents(slideSize(source->coreDocument()) * EmuPerTwip / 9);
        step.done = 1;
    }
    for (const auto &way : { kWaysIntoDecks[1], kWaysIntoDecks[2] }) {
        for (const bool isMenuFirst : { false, true }) {
            KVPresentation *talk = program.addPresentation();
            // The title of the menu changes in the source between the two transfers, so the link
            // can't be matched by title. With the lesson first the menu ends at position 1, with
            // the menu first at 2.
            bring(way, isMenuFirst ? menu : lesson, talk);
            {
                KTransToolGuard step(&source->undo(), u"Title");
                write(QStringLiteral("All "), menu);
                step.done = 1;
            }
            bring(way, isMenuFirst ? lesson : menu, talk);
            EXPECT_EQ(isMenuFirst ? 2 : 1, targetOfLastLink(talk->coreDocument())) << way.what;
        }
        KVPresentation *talk = program.addPresentation();
        bring(way, menu, talk);
        // Undoing takes the menu out again, and an unrelated slide is added. The lesson that comes
        // next must not take that slide for its menu.
        talk->undo().Undo(0, 1);
        addSlide(talk, 2);
        bring(way, lesson, talk);
        EXPECT_EQ(-1, targetOfLastLink(talk->coreDocument())) << way.what << ": another slide came instead";
    }
}

TEST(Presentations, NotesAreWrittenInTheLettersThatArePrinted)
{
    if (strangerFont().isEmpty())
        GTEST_SKIP();
    const QString name = QStringLiteral("Notlito");
    TestProgram program;
    for (const bool isBrought : { false, true }) {
        KVPresentation *deck = program.addPresentation();
        NotespageTextStreamProxy pane;
        // The pane for notes shows the text of the slide's first shape. The font it reports is the
        // deck's own name when the deck brought that font, and another when the deck just names it
        // and the machine hasn't got it.
        pane.setText(writeIn(name, isBrought ? strangerFont() : QByteArray(), deck, QStringLiteral("515"))->getShapeTree()->childAt(0)->textFrame()->textstream());
        zbase::tv_stdptr<KTextFontBase> font;
        pane.GetCurTextFont(0, font.put(), nullptr);
        TxFontFamilyName shown;
        fontTableOf(deck->coreDocument())->GetAt(int(font->GetPropA(Chp::FontLatin, nullptr)), &shown);
        EXPECT_EQ(isBrought, shown.name() == name);
    }
}

// Nobody sees them, and a click on people's own title left their slide.
TEST(Presentations, ActionsOfOthersEndWithTheirWords)
{
    TestProgram program;
    KVPresentation *sent = program.addPresentation();
    placesOf(sent)->setMadeHere(false);
    ISlide *slide = sent->coreDocument()->slides()->item(0);
    // Returns the actions for a click and for hovering, in this order, with 0 for one that is
    // missing. Both are needed, because a new click of people's own must not keep the stranger's
    // action for hovering alive.
    const auto actionsOf = [](drawing::AbstractShape *shape) {
        const auto data = zbase::queryInterface<IKPresClientData>(shape->GetClientData());
        zbase::tv_stdptr<IKActionSettingsImpl> actions;
        std::vector<int> found;
        for (const int way : { IKActionSettingsImpl::MouseClick, IKActionSettingsImpl::MouseOver }) {
            zbase::tv_stdptr<IKActionSettingImpl> action;
            const bool isThere = data && SUCCEEDED(data->getActionSettings(actions.put())) && SUCCEEDED(actions->GetItem(way, action.put()));
            found.push_back(isThere ? qMax(0, action->GetAction()) : 0);
        }
        return found;
    };
    {
        KTransToolGuard step(&sent->undo(), u"Menu");
        zbase::tv_stdptr<IKActionSettingsImpl> actions;
        zbase::tv_stdptr<IKActionSettingImpl> hover;
        // The button gets a second action, for hovering, in addition to the one that addButton()
        // gave it. The shapes before it are removed so that each way brings the button as the last
        // shape.
        zbase::queryInterface<IKPresClientData>(addButton(slide, LastSlide, "-1,-1,LAST", true)->GetClientData())->getActionSettings(actions.put());
        actions->GetItem(IKActionSettingsImpl::MouseOver, hover.put());
        hover->SetAction(PreviousSlide);
        while (slide->getShapeTree()->childCount() > 1)
            slide->getShapeTree()->removeChild(slide->getShapeTree()->childAt(0));
        write(QStringLiteral("Our partmers"), slide);
        slide->getShapeTree()->childAt(0)->setExtents(slideSize(sent->coreDocument()) * EmuPerTwip / 3); // smaller ones are buttons, whatever stands on them
        step.done = 1;
    }
    ASSERT_EQ(saveAs(sent, program.file("sent.pptx")), S_OK); // among temporary files
    const std::vector<int> made { LastSlide, PreviousSlide }, none { NoAction, NoAction }, own { NextSlide, NoAction };
    for (const auto &way : kWaysIntoDecks) {
        for (const char *name : { "talk.pptx", "talk.ppt" }) {
            if (way.what == QLatin1String("design"))
                continue;
            KVPresentation *talk = program.addPresentation();
            bring(way, slide, talk);
            ASSERT_EQ(saveAs(talk, program.file(name)), S_OK);
            talk->Close(VARIANT_FALSE);
            for (const bool isOwn : { false, true }) { // as a colleague opens it
                talk = program.open(program.file(name));
                ASSERT_TRUE(talk);
                const VynShapeTree *tree = talk->coreDocument()->slides()->item(way.what == QLatin1String("shape") ? 0 : 1)->getShapeTree();
                drawing::AbstractShape *shape = tree->childAt(tree->childCount() - 1);
                AbstractTextStream *text = shape->textFrame()->textstream();
                // Position 8 is the wrong letter in "Our partmers", and one letter replaces it. A
                // correction of that size leaves both actions in place.
                text->InsertText(8, 1, u"n", 1, nullptr, 0);
                EXPECT_EQ("Our partners\r", text->text().toStdString());
                EXPECT_EQ(made, actionsOf(shape)) << way.what << name << ": a menu stays one when people correct it";
                zbase::tv_stdptr<vynoldapi::ActionSettings> actions;
                zbase::tv_stdptr<vynoldapi::ActionSetting> click;
                createActionSettings(talk, shape, actions.put());
                actions->Item(IKActionSettingsImpl::MouseClick, click.put());
                // In the second round people set an action of their own for the click, before the
                // words are replaced.
                ASSERT_EQ(S_OK, isOwn ? click->put_Action(NextSlide) : S_OK);
                // Replaces the whole text except for its paragraph mark. Then the stranger's
                // actions end: without an own one both are gone, and otherwise just the own click
                // remains.
                text->InsertText(0, text->GetLength() - 1, u"Prices", 6, nullptr, 0);
                EXPECT_EQ(isOwn ? own : none, actionsOf(shape)) << way.what << name;
                talk->Close(VARIANT_FALSE);
            }
        }
    }
}

TEST(Presentations, FontsThatADeckBroughtGoAlongWithItsPages)
{
    if (strangerFont().isEmpty())
        GTEST_SKIP();
    const QString name = QStringLiteral("Lindena");
    TestProgram program;
    // The second presentation receives nothing. It is there to show at the end that a font brought
    // by one deck doesn't make the others embed fonts.
    KVPresentation *source = program.addPresentation(), *plain = program.addPresentation();
    ISlide *slide = writeIn(name, strangerFont(), source, QStringLiteral("Cell"));
    for (const auto &way : kWaysIntoDecks) {
        KVPresentation *target = program.addPresentation();
        bring(way, slide, target);
        edit(target);
        // The target embeds just what was brought to it, not the fonts of the machine.
        EXPECT_EQ(OnlyBroughtFonts, target->coreDocument()->embedFonts());
        // The target is saved and opened in one format and then in the other, and gets the slide
        // once more each time. A font that comes a second time has to be recognised; a new name
        // with "(2)" would mean that it was stored twice.
        for (const char *ending : { ".pptx", ".ppt" }) {
            SCOPED_TRACE(std::string(way.what) + ending);
            const QString path = program.folder.filePath(QString(way.what) + ending);
            ASSERT_EQ(saveAs(target, path), S_OK);
            target->Close(VARIANT_FALSE);
            target = program.open(path);
            ASSERT_TRUE(target);
            EXPECT_TRUE(usedFonts(target->coreDocument()).contains(name));
            EXPECT_EQ(target->missingFonts(), QStringList());
            bring(way, slide, target);
            EXPECT_FALSE(usedFonts(target->coreDocument()).contains(name + " (2)")) << "it is the same font";
        }
    }
    EXPECT_FALSE(plain->coreDocument()->embedFonts());
}

/// Of a 1 in those words; negative when the deck hasn't got them.
static double widthOfDigit(KVPresentation *deck, const QString &words)
{
    // Finds the text that consists of exactly these words and takes the family that it is really
    // drawn with, not the one it names. The width of a digit then tells two fonts of the same name
    // apart. The words have to be unique in the deck, or the last match counts.
    QString family;
    const auto fonts = fontTableOf(deck->coreDocument());
    visitUsedFonts(deck->coreDocument(), InTexts, [&](int font, const QString &written) {
        if (written == words)
            family = static_cast<KFontTable *>(fonts.get())->renderFamily(font, 0);
    });
    return family.isEmpty() ? -1 : QFontMetricsF(TxFonts::font(family, 100, false, false)).horizontalAdvance(QStringLiteral("1"));
}

TEST(Presentations, TextsKeepTheirLettersWhereOthersBroughtAFontOfThatName)
{
    if (strangerFont().isEmpty())
        GTEST_SKIP();
    const QString name = QStringLiteral("Lindena"), other = QStringLiteral("Other 1"), own = QStringLiteral("Own 1"), here = QStringLiteral("Here 1");
    TestProgram program;
    // Two fonts go by the same name here: the stranger's, whose digits have a known width, and the
    // one of the source. The words "Other 1" and "Own 1" mark which text belongs to which.
    ISlide *strangers = writeIn(name, strangersDigits(), program.addPresentation(), other);
    for (const bool bringsFont : { false, true }) {
        KVPresentation *source = program.addPresentation();
        ISlide *slide = writeIn(name, bringsFont ? strangerFont() : QByteArray(), source, own);
        const double width = widthOfDigit(source, own);
        ASSERT_LT(0, width);
        for (const auto &way : kWaysIntoDecks) {
            KVPresentation *target = program.addPresentation();
            // The stranger's slide comes in first, so the name is already taken when the second
            // font arrives. Both texts have to keep the width they had before, whatever the way.
            bring(kWaysIntoDecks[1], strangers, target);
            ASSERT_EQ(WidthOfStrangersDigits, widthOfDigit(target, other));
            bring(way, slide, target);
            // The table's first entry is the design. It brings no words of its own, so some are
            // written on the target's slide, which then has to be drawn in the font of that
            // design.
            const bool isDesign = &way == kWaysIntoDecks;
            if (isDesign)
                write(here, target->coreDocument()->slides()->item(0));
            // The empty ending checks the open deck before it is saved; the others save and open
            // it again. Both formats have to keep the two fonts apart although they share a name.
            for (const char *ending : { "", ".pptx", ".ppt" }) {
                SCOPED_TRACE(std::string(way.what) + ending + (bringsFont ? " with its font" : ""));
                if (*ending) {
                    const QString path = program.folder.filePath(QString(way.what) + QString::number(bringsFont) + ending);
                    ASSERT_EQ(saveAs(target, path), S_OK);
                    target->Close(VARIANT_FALSE);
                    target = program.open(path);
                    ASSERT_TRUE(target);
                }
                EXPECT_NEAR(width, widthOfDigit(target, isDesign ? here : own), 0.1);
                EXPECT_EQ(WidthOfStrangersDigits, widthOfDigit(target, other));
            }
        }
    }
}

// A stranger's design may say that it has the font that people's own has.
TEST(Presentations, TextsKeepTheirLettersInDesignsThatNameTheSameFont)
{
    if (strangerFont().isEmpty())
        GTEST_SKIP();
    const QString name = QStringLiteral("Lindena"), own = QStringLiteral("Own 1");
    TestProgram program;
    KVPresentation *source = program.addPresentation();
    ISlide *slide = source->coreDocument()->slides()->item(0);
    // The source names the font but doesn't bring it, so its words are drawn with a substitute.
    // That width is the one to keep.
    ASSERT_EQ(ReplaceFonts(source, QStringLiteral("Carlito"), name), S_OK);
    write(own, slide);
    const struct {
        const char *what;
        HRESULT (*bring)(ISlide *slide, KPresentation *to);
    } ways[] = {
        { "slide", [](ISlide *slide, KPresentation *to) { return pasteSlidesFromPackage(vynMimeData::copyOfPages({ slide }).get(), to, 1, PastedDesign::Usual); } },
        { "slide from a file", [](ISlide *slide, KPresentation *to) { return insertSlides({ slide }, to, 1, false); } },
        { "shape",
            [](ISlide *slide, KPresentation *to) {
                ShapeList added;
                return pasteOntoPage(vynMimeData::copyOfShapes({ slide->getShapeTree()->childAt(0) }).get(), to->slides()->item(0)->getShapeTree(), {}, &added);
            } },
    };
    for (const auto &way : ways) {
        KVPresentation *target = program.addPresentation();
        // The target has a brought font of the same name in its design. The pasted words take on
        // that design and would be drawn in the stranger's digits if the name alone decided.
        writeIn(name, strangersDigits(), target, QStringLiteral("Other 1"));
        bring(way, slide, target);
        EXPECT_NEAR(widthOfDigit(source, own), widthOfDigit(target, own), 0.1) << way.what;
    }
    KVPresentation *target = program.addPresentation();
    writeIn(name, strangersDigits(), target, QStringLiteral("Other 1"));
    // With the design chosen by wish, the words take the target's font after all, digits included.
    // This shows that the rule above is for what happens unasked.
    pasteSlidesFromPackage(vynMimeData::copyOfPages({ slide }).get(), target->coreDocument(), 1, PastedDesign::Wished);
    EXPECT_EQ(WidthOfStrangersDigits, widthOfDigit(target, own)) << "people may want it";
}

static VynIndividualShape *addPhoto(ISlideBase *page, const QByteArray &bytes)
{
    // Puts the bytes into the picture store as they are and fills a new shape with them. The store
    // belongs to the page's own document. Nothing is recorded as a step here, so callers hold one
    // open.
    VynIndividualShape *shape = LayoutCreator::CreateShape(page);
    zbase::tv_stdptr<IKBlipAtom> picture;
    shape->shapeTree()->drawingDataMgr()->pictureStore()->create(BlipJpeg, zbase::byteSource(bytes), picture.put());
    drawing::Fill fill(drawing::FillPicture);
    fill.setBlip(drawing::Blip(picture.get()));
    shape->setFill(fill);
    return shape;
}

static AbstractTextStream *writeOnLast(KVPresentation *presentation, const char16_t *words)
{
    // Scripts count shapes from 1 and the model from 0, so the last shape is childCount() for one
    // and childCount() - 1 for the other. Writing goes through the interface for scripts; the
    // returned stream is the model's, for formats.
    const VynShapeTree *page = presentation->coreDocument()->slides()->item(0)->getShapeTree();
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    zbase::tv_stdptr<vynoldapi::TextFrame> frame;
    zbase::tv_stdptr<vynoldapi::TextRange> text;
    shapesOf(presentation)->Item(KVariant(page->childCount()), shape.put());
    shape->get_TextFrame(frame.put());
    frame->get_TextRange(text.put());
    text->put_Text(zbase::tv_bstr(words).get());
    return page->childAt(page->childCount() - 1)->textFrame()->textstream();
}

/// In one of its parts.
static bool holds(const QString &file, const QByteArray &bytes)
{
    // Looks into the unpacked content of each part. A search through the file itself would miss
    // what is compressed. The package has to open, as its result is used at once.
    const auto package = opc::Package::open(file);
    const QStringList parts = package->partNames();
    return std::any_of(parts.begin(), parts.end(), [&](const QString &part) { return package->read(part).contains(bytes); });
}

// Forms go back to whoever made them, with all that people copied into them.
TEST(Presentations, PhotosAndFilmsOfOwnTalksDontTellOthersWhereTheyWereTaken)
{
    // Builds one box of an MP4 file: four bytes of size in big-endian order, four letters of name,
    // then the contents. The size includes these eight bytes, so "ftyp" with four bytes of
    // contents gives 12. Boxes nest by passing one as the contents of another.
    const auto atom = [](const char *name, const QByteArray &contents) {
        QByteArray size(4, 0);
        qToBigEndian(quint32(contents.size() + 8), size.data());
        return size + name + contents;
    };
    const QByteArray place = "+52.5163+013.3777/", note("http://ns.adobe.com/xap/1.0/\0<x drone:GpsLatitude='at home'/>", 63);
    const QByteArray film = atom("ftyp", "isom") + atom("moov", atom("udta", atom("\xA9xyz", place)));
    QImage image(8, 8, QImage::Format_RGB32);
    image.fill(Qt::red);
    const QByteArray plain = drawing::packedPicture(BlipJpeg, image);
    // The note goes in right after the two bytes that begin a JPEG file, as a segment of its own:
    // a marker, a length of two bytes, and the text. The length counts itself, hence the added 2.
    // Its high byte is written as 0, so the note has to stay short.
    const QByteArray photo = QByteArray(plain).insert(2, QByteArray::fromHex("FFE1") + char(0) + char(note.size() + 2) + note);
    TestProgram program;
    KVPresentation *own = program.addPresentation();
    {
        KTransToolGuard step(&own->undo(), u"Pictures");
        ISlide *slide = own->coreDocument()->slides()->item(0);
        // The photo with its note goes to several places that are easy to forget: the master, the
        // poster of a film and the fill of letters. The logo names a place in its vector drawing,
        // and the film has one among its user data.
        addPhoto(masterOf(slide), photo);
        VynIndividualShape *logo = addPhoto(slide, plain);
        zbase::tv_stdptr<IKBlipAtom> drawn;
        logo->shapeTree()->drawingDataMgr()->pictureStore()->create(BlipSvg, zbase::byteSource("<svg xmlns='http://www.w3.org/2000/svg' width='8' height='8'><image href='at home.jpg'/><rect width='8' height='8'/></svg>"), drawn.put());
        drawing::Fill fill = logo->fill();
        fill.mutableBlip().setBlipSvg(drawing::Svg(drawn.get()));
        fill.mutableBlip().mutableSvg().setFillColor(drawing::Color(drawing::Color::Accent1));
        logo->setFill(fill);
        VynIndividualShape *shape = addPhoto(slide, photo);
        zbase::tv_stdptr<IKExObjAtom> medium;
        ASSERT_EQ(S_OK, shape->shapeTree()->drawingDataMgr()->createMedia(MediaVideo, medium.put()));
        medium->setData(zbase::byteSource(film));
        medium->setText(MediaName, QStringLiteral("film.mp4"));
        shape->setMedia(medium.get());
        shape->setMediaType(drawing::MediaVideoFile);
        AbstractTextStream *words = writeOnLast(own, u"Sea");
        const auto letters = zbase::adoptPtr(drawing::DlFill::NewInstance(shape->fill()));
        zav::KPropertyBagRef look(getDefaultTextPropTable());
        look.set(Chp::TextColor, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(letters.get())));
        ASSERT_EQ(S_OK, words->SetTextProp({ 0, 3 }, look.get(), TxMerge, 0, 0, nullptr));
        step.done = 1;
    }
    // Two files of the same talk: one to work with and one that later receives slides from its
    // twin. The third is the form that others would get.
    const QString talk = program.file("talk.pptx"), copy = program.file("copy.pptx"), filled = program.file("filled.pptx");
    ASSERT_TRUE(saveAs(own, talk) == S_OK && own->writeCopy(copy, FormatPptx) == S_OK);
    own->Close(VARIANT_FALSE);
    own = program.open(talk); // with what the file says of the film beside
    ASSERT_TRUE(own);
    ISlide *slide = own->coreDocument()->slides()->item(0);
    // Takes the way of scripts, which start from the presentation and not from its document. So
    // the open presentation is looked up by the identity of the document first.
    const auto insert = [&talk](KPresentation *to, bool withDesign) {
        zbase::tv_stdptr<vynoldapi::Slides> slides;
        forScripts(KVApplication::getInstance()->presentations()->findByIdentity(to->identity()))->get_Slides(slides.put());
        const zbase::tv_bstr file(talk);
        return withDesign ? slides->InsertFromFileKeepFormat(file.get(), 1, 1, 1, nullptr) : slides->InsertFromFile(file.get(), 1, 1, 1, nullptr);
    };
    const struct {
        const char *what;
        std::function<HRESULT(KPresentation *)> bring;
        bool withDesign;
    } ways[] = {
        { "slide", [slide](KPresentation *to) { return pasteSlidesFromPackage(vynMimeData::copyOfPages({ slide }).get(), to, 0, PastedDesign::Own); }, true },
        { "shapes",
            [slide](KPresentation *to) {
                ShapeList added;
                VynShapeTree *page = slide->getShapeTree();
                ShapePointers shapes;
                for (int i = 0; i < page->childCount(); ++i)
                    shapes.push_back(page->childAt(i));
                return pasteOntoPage(vynMimeData::copyOfShapes(shapes).get(), to->slides()->item(0)->getShapeTree(), {}, &added);
            },
            false },
        { "slide from a file", [&insert](KPresentation *to) { return insert(to, false); }, false },
        { "slide from a file with its design", [&insert](KPresentation *to) { return insert(to, true); }, true },
    };
    for (const auto &way : ways) {
        // Each way gets a new form, and the test then reads the parts of the written file. The
        // place must not appear in any of them, neither in words nor as the coordinates of the
        // film.
        KVPresentation *form = program.addPresentation();
        ASSERT_TRUE(SUCCEEDED(way.bring(form->coreDocument()))) << way.what;
        ASSERT_EQ(S_OK, form->writeCopy(filled, FormatPptx));
        const auto package = opc::Package::open(filled);
        ASSERT_TRUE(package);
        int photos = 0, films = 0;
        for (const QString &part : package->partNames()) {
            const QByteArray bytes = package->read(part);
            EXPECT_FALSE(bytes.contains("at home") || bytes.contains(place)) << way.what << ": " << part.toStdString();
            // Without its note the photo equals the plain picture byte for byte, so its copies and
            // the logo share one part. More than one would mean that something was left in it, or
            // that the picture was stored again.
            photos += bytes == plain;
            // The coordinates in the film are overwritten with zeros of the same length. The size
            // stays as it was, so positions inside the film remain right.
            films += bytes.size() == film.size() && bytes.contains("+00.0000+000.0000/");
        }
        EXPECT_EQ(1, photos) << way.what << ": without its note, one is the same as the other";
        EXPECT_EQ(1, films) << way.what;
        // The logo's drawing takes its colour from the theme. Removing the place from it must not
        // cost it that, so exactly one shape with such a colour has to arrive.
        const auto followsTheme = [](drawing::AbstractShape *shape) { return shape->fill().blip().blipSvg().getFillColor().type() == drawing::Color::TypeScheme; };
        EXPECT_EQ(1u, collectSlideShapes(form->coreDocument()->slides()->item(0), followsTheme).size()) << way.what;
        form->Close(VARIANT_FALSE);
        if (!way.withDesign)
            continue;
        // The copy has the same master, but with the photo's note still in it. The incoming design
        // has lost the note and must still be recognised as the same one.
        form = program.open(copy);
        ASSERT_TRUE(form && SUCCEEDED(way.bring(form->coreDocument())));
        EXPECT_EQ(1, form->coreDocument()->getSlideCount(CategoryMaster)) << way.what << ": it has that design";
        form->Close(VARIANT_FALSE);
    }

    // The painter brings looks from one to the other, also of letters.
    KVPresentation *form = program.addPresentation();
    // The last shape has the photo in its letters, the one before it the vector logo. Counted from
    // 1, these are childCount() and childCount() - 1. Picking up and applying takes their looks
    // over to a new shape of the form.
    for (const int fromTop : { 0, 1 }) {
        zbase::tv_stdptr<vynoldapi::Shape> source, painted;
        ASSERT_EQ(S_OK, shapesOf(own)->Item(KVariant(slide->getShapeTree()->childCount() - fromTop), source.put()));
        ASSERT_EQ(S_OK, shapesOf(form)->AddShape(oldapi::ZavAutoShapeType(1), 10, 10, 50, 50, painted.put()));
        writeOnLast(form, u"Form");
        ASSERT_TRUE(source->PickUp() == S_OK && painted->Apply() == S_OK);
    }
    ASSERT_TRUE(own->writeCopy(copy, FormatPptx) == S_OK && form->writeCopy(filled, FormatPptx) == S_OK);
    // The own deck keeps its notes, since they are taken out of what leaves and not out of the
    // source. The form holds the plain picture instead.
    EXPECT_TRUE(holds(copy, "at home")) << "people's own stays whole";
    EXPECT_FALSE(holds(filled, "at home"));
    EXPECT_TRUE(holds(filled, plain));
}

// Elsewhere its photos lost their notes.
TEST(Presentations, SlidesThatComeHomeBringNoSecondDesignNorPhotos)
{
    QImage image(8, 8, QImage::Format_RGB32);
    image.fill(Qt::red);
    const QByteArray note("http://ns.adobe.com/xap/1.0/\0<x drone:GpsLatitude='at home'/>", 63);
    const QByteArray photo = drawing::packedPicture(BlipJpeg, image).insert(2, QByteArray::fromHex("FFE1") + char(0) + char(note.size() + 2) + note);
    TestProgram program;
    KVPresentation *talk = program.addPresentation(), *other = program.addPresentation();
    {
        KTransToolGuard step(&talk->undo(), u"Pictures");
        ISlide *slide = talk->coreDocument()->slides()->item(0);
        addPhoto(masterOf(slide), photo);
        addPhoto(slide, photo);
        step.done = 1;
    }
    const QString path = program.file("talk.pptx"), away = program.file("away.pptx");
    ASSERT_EQ(S_OK, saveAs(talk, path));
    talk->Close(VARIANT_FALSE);
    talk = program.open(path);
    ASSERT_TRUE(talk);
    // The slide goes to another talk and is written to a file there, which costs its photos their
    // notes. It then comes back twice: pasted from the other talk, and inserted by a script from
    // that file.
    ASSERT_EQ(S_OK, pasteSlidesFromPackage(vynMimeData::copyOfPages({ talk->coreDocument()->slides()->item(0) }).get(), other->coreDocument(), 0, PastedDesign::Own));
    ASSERT_EQ(S_OK, other->writeCopy(away, FormatPptx));
    zbase::tv_stdptr<vynoldapi::Slides> slides;
    forScripts(talk)->get_Slides(slides.put());
    EXPECT_EQ(S_OK, pasteSlidesFromPackage(vynMimeData::copyOfPages({ other->coreDocument()->slides()->item(0) }).get(), talk->coreDocument(), 1, PastedDesign::Own));
    EXPECT_EQ(S_OK, slides->InsertFromFileKeepFormat(zbase::tv_bstr(away).get(), 2, 1, 1, nullptr));
    // The own slide and the two that returned make three, but they share one master. Bytes alone
    // can't show that, because the photos that come back lack the note that those at home still
    // have.
    EXPECT_EQ(3, talk->coreDocument()->getSlideCount(CategorySlide));
    EXPECT_EQ(1, talk->coreDocument()->getSlideCount(CategoryMaster));
    // Written to a file of its own, so that the open talk keeps its place. One medium in it means
    // that the returned photos were matched with the one at home and not stored beside it.
    ASSERT_EQ(S_OK, talk->writeCopy(path + QStringLiteral("x"), FormatPptx));
    EXPECT_EQ(1, opc::Package::open(path + QStringLiteral("x"))->partNames().filter(QStringLiteral("/media/")).size());
}

// People hand on what they see.
TEST(Presentations, RemarksThatComeWithSlidesAreSeen)
{
    TestProgram program;
    KVPresentation *own = program.addPresentation();
    ISlide *slide = own->coreDocument()->slides()->item(0);
    for (const bool hasRemark : { false, true }) {
        // The remark is added in the second round through the interface for scripts. The first
        // round shows that a slide without remarks leaves the setting alone.
        if (hasRemark) {
            zbase::tv_stdptr<vynoldapi::Slides> slides;
            zbase::tv_stdptr<vynoldapi::_Slide> first;
            zbase::tv_stdptr<vynoldapi::Comments> remarks;
            forScripts(own)->get_Slides(slides.put());
            ASSERT_TRUE(slides->Item(KVariant(1), first.put()) == S_OK && first->get_Comments(remarks.put()) == S_OK);
            ASSERT_EQ(S_OK, remarks->Add(1, 2, nullptr, nullptr, zbase::tv_bstr(u"We would take half of that.").get(), nullptr));
        }
        for (const auto &way : kWaysIntoDecks) {
            const bool bringsSlide = QByteArray(way.what).startsWith("slide");
            KVPresentation *form = program.addPresentation();
            // Each form starts with comments hidden. A slide with a remark has to switch them on,
            // so that people see what they are about to hand on; a design or a shape brings no
            // remark and changes nothing.
            form->coreDocument()->setDataFlag(DKPresentationData::ShowsComments, 0);
            bring(way, slide, form);
            EXPECT_EQ(hasRemark && bringsSlide, form->coreDocument()->getDataFlag(DKPresentationData::ShowsComments) != 0) << way.what;
        }
        own->coreDocument()->setDataFlag(DKPresentationData::ShowsComments, 0);
        // Within the same presentation the rule is the other way round: people hid the comments
        // themselves, and copying a slide there doesn't bring them back.
        ASSERT_EQ(S_OK, pasteSlidesFromPackage(vynMimeData::copyOfPages({ slide }).get(), own->coreDocument(), 1, PastedDesign::Usual));
        EXPECT_FALSE(own->coreDocument()->getDataFlag(DKPresentationData::ShowsComments)) << "people hid them here";
    }
}

TEST(Presentations, FilesOfOthersOpenForReading)
{
    TestProgram program;
    const QString path = program.file("shared.pptx");
    KVPresentation *made = program.addPresentation();
    ASSERT_EQ(saveAs(made, path), S_OK);
    made->Close(VARIANT_FALSE);
    // As another program would.
    const int file = ::open(QFile::encodeName(path).constData(), O_RDWR);
    struct flock whole { };
    // A zeroed start and length cover the whole file. The lock belongs to the open file and not to
    // the process, so it stands in the way of this program, too, although the test runs in the
    // same process. An ordinary fcntl lock wouldn't.
    whole.l_type = F_WRLCK;
    ASSERT_EQ(::fcntl(file, F_OFD_SETLK, &whole), 0);

    // The user is asked whether to open it for reading. After no, the opening ends with E_ABORT,
    // as something the user wanted; after yes, the presentation is there but read-only.
    program.shell.answer = AnswerNo;
    EXPECT_FALSE(program.open(path));
    EXPECT_EQ(program.result, E_ABORT);
    program.shell.answer = AnswerYes;
    KVPresentation *reader = program.open(path);
    ASSERT_TRUE(reader && reader->IsReadOnly());
    EXPECT_EQ(program.shell.told.size(), 2);
    edit(reader);
    const QByteArray content = read(path);
    // Saving in place fails with a message and leaves the bytes alone. Under a new name the edit
    // can be saved, and the presentation then belongs to that file and can be changed again.
    EXPECT_LT(reader->Save(), 0);
    EXPECT_EQ(program.shell.told.size(), 3);
    EXPECT_EQ(saveAs(reader, program.file("mine.pptx")), S_OK);
    EXPECT_FALSE(reader->IsReadOnly());
    EXPECT_EQ(read(path), content);
    ::close(file);
}

TEST(Presentations, OpeningOneAgainTellsOfNewerVersions)
{
    TestProgram program;
    const QString path = program.file("shared.pptx");
    KVPresentation *made = program.addPresentation();
    ASSERT_EQ(saveAs(made, path), S_OK);
    // Opening the same file a second time is quiet while it is unchanged. Once another program has
    // added to it, the open version is the older one, and a message has to say so.
    program.open(path);
    EXPECT_EQ(program.shell.told.size(), 0);
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::Append)); // by another program
    file.write("more");
    file.close();
    program.open(path);
    EXPECT_EQ(program.shell.told.size(), 1);
}

// What the snapshot below reports. It is kept outside the class because takeHalf() is a plain
// function in the table of a module and can't be given a value by the test.
static HRESULT s_written = S_OK;
// Stands in for the filter that writes presentations: it leaves a few bytes in the target and then
// reports whatever s_written says. With S_OK that is a filter that claims success over half a
// file.
class HalfSnapshot : public zbase::KUnknown<IKSnapshot> {
    HRESULT write(tagFILTERMEDIUM *medium, IBreakIO *) override
    {
        ::write(bstrToQString(medium->name), "half a");
        return s_written;
    }
};
static HRESULT takeHalf(uint32_t, IKFilterEventNotify *, IUnknown *, IKSnapshot **out)
{
    *out = new HalfSnapshot;
    return S_OK;
}

TEST(Presentations, FailedSavesLeaveTheOldFile)
{
    TestProgram program;
    KVPresentation *made = program.addPresentation();
    const QString path = program.file("work.pptx");
    ASSERT_EQ(saveAs(made, path), S_OK);
    edit(made);
    const QByteArray content = read(path);
    // Hidden files count, too, so a temporary file that a failed save leaves behind would be
    // noticed when the folder is listed again.
    const QStringList files = QDir(program.folder.path()).entryList(QDir::AllEntries | QDir::Hidden);
    zbase::registerBuiltinModule(QStringLiteral("pptxrw"),
        { zbase::moduleEntry("filterpluginExportSnapshot", takeHalf),
            zbase::moduleEntry("filterpluginImportPrepare",
                +[](uint32_t, IKFilterEventNotify *, tagFILTERMEDIUM *, IBreakIO *, IKPrepared **) { return HRESULT(NotHandled); }) });
    // Once the filter says that the disk is full, and once that all went well although the file is
    // incomplete. Both saves have to fail, keep the old bytes and leave the presentation unsaved,
    // so the result has to be examined and not just believed.
    for (const HRESULT written : { HRESULT(STG_E_MEDIUMFULL), HRESULT(S_OK) }) {
        s_written = written;
        EXPECT_LT(made->Save(), 0);
        EXPECT_EQ(read(path), content);
        EXPECT_FALSE(made->isSaved());
    }
    // Registering the module without entries puts the usual filter back. The save at the end
    // relies on that, and so do later tests in the same process.
    zbase::registerBuiltinModule(QStringLiteral("pptxrw"), {});
    ASSERT_EQ(program.shell.told.size(), 2);
    EXPECT_TRUE(program.shell.told.first().contains(QLatin1String("disk is full")));
    EXPECT_EQ(QDir(program.folder.path()).entryList(QDir::AllEntries | QDir::Hidden), files);
    EXPECT_EQ(made->Save(), S_OK);
    EXPECT_NE(read(path), content);
}

TEST(Presentations, ListenersHearHowFarFilesAre)
{
    TestProgram program;
    const QString path = program.file("VeryLongPresentationName.pptx");
    ASSERT_EQ(saveAs(program.addPresentation(), path), S_OK);
    program.application->presentations()->presentationAt(0)->Close(VARIANT_TRUE);
    // Collects the texts of progress and passes over other notifications. It stands on the stack,
    // so it is taken off the list again before the test ends.
    struct : zbase::KFakeUnknown<IKCoreNotify> {
        int OnCoreNotify(zavNotify *notify) override
        {
            if (notify->code == NotifyProgress)
                texts.append(toQString(static_cast<zavNotfiyArg1<const WCHAR *> *>(notify)->a1));
            return 1;
        }
        QStringList texts;
    } listener;
    struct Handler : IExtDataHandler {
        void importExtData() override { ++documents; }
        int documents = 0;
    } handler;
    // People hear of one work at a time, and tests before this one may have left some.
    const auto isAnyRunning = [] { return !KRunningWork::all().isEmpty() && !KRunningWork::all().first()->isDone(); };
    for (const QDeadlineTimer patience(30000); isAnyRunning() && !patience.hasExpired();)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
    // Registered after the wait, so that texts of earlier work don't get into the list.
    program.application->RegisterCoreNotify(1, &listener);
    program.application->addExtDataHandler(&handler);
    program.application->presentations()->startOpening(path, {});
    program.application->presentations()->waitForOpenings();
    program.application->UnRegisterCoreNotify(1, &listener);
    EXPECT_EQ(handler.documents, 1);
    // The first text shows the long name shortened to its first 7 and last 8 letters, at 0%. The
    // last one is empty, which takes the message off the window again.
    ASSERT_GE(listener.texts.size(), 2);
    EXPECT_TRUE(listener.texts.contains(QStringLiteral("Opening: VeryLon...ame.pptx  0%")));
    EXPECT_EQ(listener.texts.last(), "");
}

// The smallest came first.
TEST(Presentations, FilesOpenedTogetherComeInTheirOrder)
{
    TestProgram program;
    QStringList paths;
    // From largest to smallest, so that the last file is ready first if they are read side by
    // side. The order in the list still has to be that of the requests.
    for (const int slides : { 150, 40, 1 }) {
        KVPresentation *made = program.addPresentation();
        for (int i = 0; i < slides; ++i) {
            zbase::tv_stdptr<ISlide> slide;
            ASSERT_EQ(newSlide(made->coreDocument(), 0, vyLayoutTitle, slide.put()), S_OK);
        }
        paths.append(program.file(qPrintable(QStringLiteral("%1.pptx").arg(slides))));
        ASSERT_EQ(saveAs(made, paths.last()), S_OK);
        made->Close(VARIANT_TRUE);
    }
    KVPresentations *all = program.application->presentations();
    for (const QString &path : paths)
        all->startOpening(path, {});
    // Lets events run until all three are there or 20 seconds have passed. The openings finish
    // through the event loop, so a plain wait would see nothing.
    ASSERT_TRUE(QTest::qWaitFor([&] { return all->GetCount() >= 3; }, 20000));
    ASSERT_EQ(all->GetCount(), 3u);
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(all->presentationAt(uint32_t(i))->fullPath(), paths[i]);
}

TEST(Presentations, WithoutThePasswordToModifyTheyAreOnlyRead)
{
    TestProgram program;
    for (const char *name : { "protected.pptx", "protected.ppt" }) {
        const QString path = program.file(name);
        KVPresentation *made = program.addPresentation();
        passwordsOf(made->coreDocument())->setModifyPassword("écrire");
        ASSERT_EQ(saveAs(made, path), S_OK);
        made->Close(VARIANT_TRUE);
        for (const char *password : { "", "wrong", "écrire" }) {
            // Quiet means that no question for the password comes. Without the right one the file
            // opens all the same, but for reading.
            VynOpenArgs args;
            args.modifyPassword = password;
            args.quiet = true;
            KVPresentation *opened = program.open(path, args);
            ASSERT_TRUE(opened);
            EXPECT_EQ(opened->IsReadOnly(), args.modifyPassword != "écrire") << name << password;
            opened->Close(VARIANT_TRUE);
            // Saving a backup would change the presentation itself.
            const QString copy = backup::nameFor(program.application->autoRecoverFolder(), path, QFileInfo(path).suffix());
            ASSERT_TRUE(QFile::copy(path, copy));
            KVPresentation *recovered = program.open(copy, args);
            ASSERT_TRUE(recovered);
            EXPECT_EQ(recovered->IsReadOnly(), args.modifyPassword != "écrire") << copy.toStdString() << password;
            recovered->Close(VARIANT_TRUE);
            QFile::remove(copy);
        }
    }
}

TEST(Presentations, OwnCopiesHaveNoPasswordThatNobodyToldTheirOwner)
{
    TestProgram program;
    const QString path = program.file("protected.pptx");
    KVPresentation *made = program.addPresentation();
    passwordsOf(made->coreDocument())->setModifyPassword("écrire");
    ASSERT_EQ(saveAs(made, path), S_OK);
    made->Close(VARIANT_TRUE);
    // Who opened the file without its password gets a copy that has none, since nobody could tell
    // him what it is. One that he chose himself stays, and so does the old one if he knew it.
    const struct {
        const char *given, *chosen; ///< when it is opened; then for the copy
        bool isLocked;
    } cases[] = { { "", "", false }, { "", "mine", true }, { "écrire", "", true } };
    for (const auto &c : cases) {
        SCOPED_TRACE(std::string(c.given) + "/" + c.chosen);
        VynOpenArgs args;
        args.modifyPassword = QString::fromUtf8(c.given);
        args.quiet = true;
        KVPresentation *opened = program.open(path, args);
        ASSERT_TRUE(opened);
        const auto passwords = passwordsOf(opened->coreDocument());
        // The folder doesn't exist, so this save fails. Until a copy is written, the presentation
        // is still the protected file, and the password must not have been dropped beforehand.
        EXPECT_NE(saveAs(opened, program.file("no folder/copy.pptx")), S_OK);
        EXPECT_TRUE(passwords->hasModifyPassword()) << "it is still the protected one";
        if (*c.chosen)
            passwords->setModifyPassword(c.chosen);
        const QString copy = program.file("copy.pptx");
        ASSERT_EQ(saveAs(opened, copy), S_OK);
        opened->Close(VARIANT_TRUE);
        KVPresentation *again = program.open(copy, args);
        ASSERT_TRUE(again);
        EXPECT_EQ(passwordsOf(again->coreDocument())->hasModifyPassword(), c.isLocked);
        again->Close(VARIANT_TRUE);
        QFile::remove(copy);
    }
}

TEST(Presentations, FilesThatOthersChangedAreNotReplacedUnasked)
{
    TestProgram program;
    const QString path = program.file("shared.pptx"), other = program.file("other.pptx");
    ASSERT_EQ(saveAs(program.addPresentation(), other), S_OK);
    KVPresentation *mine = program.addPresentation();
    ASSERT_EQ(saveAs(mine, path), S_OK);
    // The presentation's own saves change the file as well. They must not be taken for the work of
    // others, so this one asks nothing.
    edit(mine);
    EXPECT_EQ(mine->Save(), S_OK);
    EXPECT_EQ(program.shell.told.size(), 0);
    edit(mine);
    // Put in its place by a program that doesn't ask for locks.
    QFile::remove(path);
    // Another file now stands at the path, with a valid presentation in it. After no, it is left
    // alone and the edit stays unsaved; after yes, it is replaced.
    ASSERT_TRUE(QFile::copy(other, path));
    const QByteArray theirs = read(path);
    program.shell.answer = AnswerNo;
    EXPECT_LT(mine->Save(), 0);
    EXPECT_EQ(read(path), theirs);
    EXPECT_FALSE(mine->isSaved());
    program.shell.answer = AnswerYes;
    EXPECT_EQ(mine->Save(), S_OK);
    EXPECT_NE(read(path), theirs);
    EXPECT_EQ(program.shell.told.size(), 2);
    // The count stays at 2: the file that was just written is the known one now, and the question
    // doesn't return.
    EXPECT_EQ(mine->Save(), S_OK);
    EXPECT_EQ(program.shell.told.size(), 2);

    // Renamed by others, who would go on with the old version.
    const QString renamed = program.file("renamed.pptx");
    ASSERT_TRUE(QFile::rename(path, renamed));
    // Nothing is left at the path. Writing there unasked would make a second version beside the
    // renamed one, so after no there is still no file.
    edit(mine);
    program.shell.answer = AnswerNo;
    EXPECT_LT(mine->Save(), 0);
    EXPECT_FALSE(QFile::exists(path));
    EXPECT_EQ(saveAs(mine, renamed), S_OK) << "its own lock isn't in the way";

    const QString folder = program.file("term"), moved = program.file("spring");
    ASSERT_TRUE(QDir().mkdir(folder));
    // Now the folder is renamed while the file in it is open. Another presentation can't save over
    // it under its new path, while the one that it belongs to can.
    ASSERT_EQ(saveAs(mine, folder + "/deck.pptx"), S_OK);
    KVPresentation *second = program.addPresentation();
    ASSERT_TRUE(QFile::rename(folder, moved));
    EXPECT_LT(saveAs(second, moved + "/deck.pptx"), 0) << "it is open";
    EXPECT_EQ(saveAs(mine, moved + "/deck.pptx"), S_OK);
    mine->Close(VARIANT_FALSE);
    // After closing, the folder holds the presentation alone. A lock file left under the new name
    // of the folder would show up here.
    EXPECT_EQ(QDir(moved).entryList(QDir::Files | QDir::Hidden), QStringList("deck.pptx"));
}

TEST(Presentations, AnotherFileIsNamedBeforeALinkInTheirPlaceReplacesIt)
{
    TestProgram program;
    const QString path = program.file("team/talk.pptx"), thesis = program.file("thesis.pptx");
    const QByteArray usual = qgetenv("TMPDIR");
    ASSERT_TRUE(QDir().mkdir(program.file("team")) && QDir().mkdir(program.file("temporary")));
    qputenv("TMPDIR", QFile::encodeName(program.file("temporary"))); // among temporary files, no link is followed
    for (const bool seemsSame : { false, true }) {
        KVPresentation *mine = program.addPresentation();
        QFile::remove(path);
        ASSERT_EQ(saveAs(mine, path), S_OK);
        edit(mine);
        // In the second round the other file is filled up to the size of the known one, and below
        // it gets the same times. Size and time then say that nothing has changed, and what is
        // left to notice is that it is another file.
        const QByteArray theirs = QByteArray("years").leftJustified(seemsSame ? int(QFileInfo(path).size()) : 9);
        write(thesis, theirs);
        struct stat known {};
        ASSERT_EQ(0, ::stat(QFile::encodeName(path).constData(), &known));
        // Read from the presentation's file before it is removed, in nanoseconds, as a comparison
        // by whole seconds could pass by chance.
        const timespec times[] = { known.st_atim, known.st_mtim };
        ASSERT_EQ(0, ::utimensat(AT_FDCWD, QFile::encodeName(thesis).constData(), times, 0));
        ASSERT_TRUE(QFile::remove(path) && QFile::link(thesis, path));
        program.shell.told.clear();
        program.shell.answer = AnswerNo;
        EXPECT_LT(mine->Save(), 0);
        EXPECT_EQ(theirs, read(thesis));
        // The path still has the old name, so a question about talk.pptx would mislead. The
        // message has to name the file that the link leads to and that would be lost.
        EXPECT_TRUE(program.shell.told.join(' ').contains("thesis.pptx")) << program.shell.told.join(' ').toStdString();
        mine->Close(VARIANT_FALSE);
    }
    usual.isEmpty() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", usual);
}

TEST(KnownFile, isTheSameWhenItComesBack)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("deck.pptx"), away = folder.filePath("away");
    write(path, "a deck");
    KnownFile file;
    // From here on look() compares with this state. The file is moved away under another name and
    // not deleted, so that the very same one can come back.
    file.remember(path);
    ASSERT_TRUE(QFile::rename(path, away));
    EXPECT_EQ(KnownFile::Missing, file.look());
    // Accepts that the file is missing, as when people agreed to write it anew. The earlier state
    // isn't forgotten with that: when the file comes back unchanged, it is still the same one.
    file.accept(); // but then nothing could be written
    EXPECT_EQ(KnownFile::Same, file.look());
    ASSERT_TRUE(QFile::rename(away, path));
    EXPECT_EQ(KnownFile::Same, file.look());
    if (::geteuid()) { // nothing is out of reach of the administrator
        // Without rights to the folder the file can't be examined, which differs from its being
        // gone, so no change is reported. The rights are given back at once, or the temporary
        // folder couldn't be removed at the end.
        QFile::setPermissions(folder.path(), {});
        EXPECT_EQ(KnownFile::Same, file.look()) << "nobody knows whether it is gone";
        QFile::setPermissions(folder.path(), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }
    write(path, "another deck");
    EXPECT_EQ(KnownFile::Changed, file.look());
}

TEST(Presentations, WorkOfACrashedRunIsFound)
{
    TestProgram program;
    const QString folder = program.application->autoRecoverFolder(), path = program.file("work.pptx");
    KVPresentation *made = program.addPresentation();
    ASSERT_EQ(saveAs(made, path), S_OK);
    edit(made);
    // The backup of a presentation that is open belongs to this run. It lies in the folder but
    // isn't offered as lost work, and closing the presentation takes it away.
    program.application->backUpPresentations(true);
    EXPECT_EQ(QDir(folder).entryList(QDir::Files).size(), 1);
    EXPECT_EQ(backup::findLost(folder), QStringList()); // it is ours
    // What the crash would leave behind.
    const QString lost = backup::nameFor(folder, path, QStringLiteral(".pptx"));
    made->Close(VARIANT_FALSE);
    EXPECT_EQ(QDir(folder).entryList(QDir::Files).size(), 0);
    // Opened from the disk, without the edit that was discarded. The saved number is noted, and
    // the edit, the new cover and the permission then go into the copy that a crash would leave,
    // but not into the file.
    made = program.open(path);
    Gate::allow(Asker::of(made), Wish::ReadFile, folder); // as for a picture
    const int saved = firstNumber(made);
    edit(made);
    zbase::tv_stdptr<ISlide> cover;
    ASSERT_EQ(newSlide(made->coreDocument(), 0, vyLayoutTitle, cover.put()), S_OK);
    GetPlaceholderShape(cover.get(), PlaceholderCenterTitle)->textFrame()->ensureTextStream()->InsertTextEx(0, 0, u"For Rossi", 9, nullptr, 0);
    ASSERT_EQ(made->writeCopy(lost, FormatPptx), S_OK);
    made->Close(VARIANT_FALSE);

    // The copy has no running owner and is found. Opened, it stands for the original path, counts
    // as unsaved, and has the edit (saved + 1), the title from the cover and the permission.
    ASSERT_EQ(backup::findLost(folder), QStringList { lost });
    KVPresentation *recovered = program.open(lost);
    ASSERT_TRUE(recovered);
    EXPECT_EQ(recovered->fullPath(), path);
    EXPECT_EQ(backup::findLost(folder), QStringList()); // others don't offer it meanwhile
    EXPECT_FALSE(recovered->isSaved());
    EXPECT_EQ(firstNumber(recovered), saved + 1);
    EXPECT_EQ(recovered->title(), "For Rossi");
    EXPECT_TRUE(Gate::isAllowed(Asker::of(recovered), Wish::ReadFile, folder));
    // The original is out of the way. Saving has to ask, since it may come back with its disk;
    // after no, the lost work has to stay available. Once the save succeeds, nothing is offered
    // any more.
    ASSERT_TRUE(QFile::rename(path, path + ".away"));
    program.shell.answer = AnswerNo;
    EXPECT_LT(recovered->Save(), 0) << "perhaps its disk is away";
    program.shell.answer = AnswerYes;
    EXPECT_EQ(recovered->Save(), S_OK);
    EXPECT_EQ(backup::findLost(folder), QStringList());
}

TEST(Presentations, BackupsOfAnOlderVersionDoNotReplaceTheNewerOneUnasked)
{
    TestProgram program;
    const QString folder = program.application->autoRecoverFolder(), path = program.file("shared.pptx");
    const auto setLate = [&path] { // as programs do that keep folders alike
        // Sets the time of the file back by a minute. A version that looks older than the known
        // one may still be a newer one.
        QFile theirs(path);
        EXPECT_TRUE(theirs.open(QIODevice::ReadWrite) && theirs.setFileTime(QFileInfo(path).lastModified().addSecs(-60), QFileDevice::FileModificationTime));
    };
    const auto saveElsewhere = [&] { // by a clock that is late
        constexpr int TimeInList = 12;
        // Changes one bit in the time that the last entry of the zip directory states, 12 bytes
        // after the start of that entry. The presentation opens as before, but its bytes differ,
        // as after a save somewhere else; its time on the disk is then set back, too.
        QByteArray bytes = read(path);
        char &time = bytes.data()[bytes.lastIndexOf("PK\1\2") + TimeInList];
        time = char(time ^ 1);
        write(path, bytes);
        setLate();
    };
    ASSERT_EQ(saveAs(program.addPresentation(), path), S_OK);
    KVPresentation *recovered = program.application->presentations()->findByPath(path);
    QString lost;
    // The file of others comes either before the backup is made or after the crash. In both cases
    // the recovered work is based on another version than the one on the disk, and saving has to
    // ask.
    for (const bool isBefore : { true, false }) {
        if (isBefore)
            saveElsewhere();
        edit(recovered);
        program.application->backUpPresentations(true);
        const QStringList copies = QDir(folder).entryList(QDir::Files);
        ASSERT_EQ(copies.size(), 1);
        lost = folder + '/' + copies.first();
        // The note about the version that the backup is based on is written later than the backup
        // itself. The loop gives it up to 200 turns of 10 ms.
        for (int i = 0; i < 200 && backup::baseOf(lost).isEmpty(); ++i) {
            QCoreApplication::processEvents();
            QThread::msleep(10);
        }
        // What a crash would leave.
        ASSERT_TRUE(QFile::rename(lost, lost + "-"));
        // Closing takes away the backup under its own name. It was renamed just before and gets
        // its name back just after, so it outlives this as it would a crash.
        recovered->Close(VARIANT_FALSE);
        ASSERT_TRUE(QFile::rename(lost + "-", lost));
        if (!isBefore)
            saveElsewhere();
        recovered = program.open(lost);
        ASSERT_TRUE(recovered);
        program.shell.answer = AnswerNo;
        EXPECT_LT(recovered->Save(), 0) << isBefore;
        program.shell.answer = AnswerYes;
        EXPECT_EQ(recovered->Save(), S_OK);
    }
    edit(recovered);
    program.application->backUpPresentations(true);
    lost = folder + '/' + QDir(folder).entryList(QDir::Files).value(0);
    program.shell.answer = AnswerNo;
    // Half a file is no newer version.
    ASSERT_TRUE(QFile::copy(lost, lost + "-"));
    // The answer is still no, so a question would make the save fail. Its success shows that
    // nobody was asked about a file that was cut in half.
    recovered->Close(VARIANT_FALSE);
    ASSERT_TRUE(QFile::rename(lost + "-", lost) && QFile::resize(path, QFileInfo(path).size() / 2));
    recovered = program.open(lost);
    ASSERT_TRUE(recovered);
    EXPECT_EQ(recovered->Save(), S_OK);
    // Nobody is asked about another time of the same content.
    setLate();
    // Again the answer would be no. The file has another time but the same bytes, and the save
    // goes through without a question.
    edit(recovered);
    EXPECT_EQ(recovered->Save(), S_OK);
}

TEST(Presentations, OldFilesSayWhoOpenedThemAndSeemUnchanged)
{
    TestProgram program;
    // Two places for the same old file: a folder that several people may write to, and the
    // temporary one, where mails are unpacked. TMPDIR is changed so that just the second counts as
    // temporary.
    const QString path = program.file("team/old.ppt"), mail = program.file("temporary/old.ppt");
    const QByteArray usual = qgetenv("TMPDIR");
    ASSERT_TRUE(QDir().mkdir(program.file("team")) && QDir().mkdir(program.file("temporary")));
    ASSERT_EQ(0, ::chmod(QFile::encodeName(program.file("team")).constData(), 0777));
    qputenv("TMPDIR", QFile::encodeName(program.file("temporary")));
    KVPresentation *presentation = program.addPresentation();
    ASSERT_EQ(saveAs(presentation, path), S_OK);
    presentation->Close(VARIANT_FALSE);
    ASSERT_TRUE(QFile::copy(path, mail));
    // The name that is written into old files when they are opened. It is set for this test alone
    // and taken back below, as it holds for the whole process.
    setLockUserName("Dora Q");
    presentation = program.open(mail);
    ASSERT_TRUE(presentation);
    presentation->Close(VARIANT_FALSE);
    EXPECT_EQ(read(path), read(mail)) << "who gets it back learns who opened it";
    // In the shared folder the name is written into the file, for colleagues who want to open it.
    // The time of the file is kept, so that programs that compare folders don't take it for a new
    // version.
    const QDateTime saved = QFileInfo(path).lastModified();
    presentation = program.open(path);
    setLockUserName({});
    ASSERT_TRUE(presentation);
    EXPECT_TRUE(read(path).contains("Dora Q"));
    EXPECT_EQ(saved, QFileInfo(path).lastModified());
    // As programs do that keep folders alike.
    QFile theirs(path);
    ASSERT_TRUE(theirs.open(QIODevice::ReadWrite) && theirs.setFileTime(saved.addSecs(-60), QFileDevice::FileModificationTime));
    // The time was moved by another program, and the file holds the name that was written on
    // opening. Neither is a change of the presentation; the answer is no, so a question would make
    // the save fail.
    edit(presentation);
    program.shell.answer = AnswerNo;
    EXPECT_EQ(presentation->Save(), S_OK) << "asked whether to replace what others changed";
    presentation->Close(VARIANT_FALSE);

    // The work of a crashed run knows its file by a note.
    KVynFileLock lock;
    // Knows the file just through its note, as recovered work does. Acquiring the lock writes
    // another name into the file, and that must not count as a change by others afterwards.
    lock.file().remember(path);
    lock.file().recall(path, lock.file().note());
    setLockUserName("Eve R");
    EXPECT_TRUE(lock.acquireOpened(path));
    setLockUserName({});
    EXPECT_TRUE(read(path).contains("Eve R"));
    EXPECT_FALSE(lock.isChangedByOthers(path));
    usual.isEmpty() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", usual);
}

TEST(Presentations, AReadOnlyCopyIsRefusedAsOneWhereItsFileIsFree)
{
    TestProgram program;
    const QString path = program.file("deck.pptx");
    KVPresentation *made = program.addPresentation();
    ASSERT_EQ(S_OK, made->writeCopy(path, FormatPptx));
    // The file is free and could be written; it is the presentation that was opened for reading.
    // Saving it over its own file has to give that as the reason, and not that somebody else has
    // the file open.
    VynOpenArgs args;
    args.readOnly = true;
    KVPresentation *opened = program.open(path, args);
    ASSERT_TRUE(opened);
    edit(opened);
    program.shell.told.clear();
    EXPECT_NE(S_OK, saveAs(opened, path));
    ASSERT_EQ(1, program.shell.told.size());
    EXPECT_TRUE(program.shell.told.first().contains("is read-only")) << program.shell.told.first().toStdString();
}

TEST(Presentations, ScriptsThatOpenFilesUnseenGetNoQuestions)
{
    TestProgram program;
    // Without a window nobody is there to answer, so the error goes back to the script alone. With
    // one, the same failure is told as well. The list isn't emptied in between, so the quiet call
    // has to come first.
    for (const int withWindow : { 0, -1 }) {
        const HRESULT hr = program.application->presentations()->Open(zbase::tv_bstr(program.file("missing.pptx")).get(), KVariant(), KVariant(), {}, {},
            oldapi::ZavTriState(withWindow), zbase::tv_stdptr<vynoldapi::_Presentation>().put());
        EXPECT_LT(hr, 0);
        EXPECT_EQ(program.shell.told.size(), withWindow ? 1 : 0);
    }
}

TEST(Presentations, OldBackupsAreLookedAtWithoutHarm)
{
    TestProgram program;
    const QString folder = program.application->autoRecoverFolder(), path = program.file("work.pptx");
    KVPresentation *made = program.addPresentation();
    ASSERT_EQ(saveAs(made, path), S_OK);
    // An older backup in the folder for originals, with its time set back by a day. The
    // presentation is then changed and saved, so the file on the disk is the newer one.
    const QString old = backup::nameFor(folder + "/originals", path, QStringLiteral(".pptx"));
    ASSERT_TRUE(QDir().mkpath(folder + "/originals"));
    ASSERT_EQ(made->writeCopy(old, FormatPptx), S_OK);
    QFile file(old);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.setFileTime(QDateTime::currentDateTime().addDays(-1), QFileDevice::FileModificationTime));
    file.close();
    edit(made);
    ASSERT_EQ(made->Save(), S_OK);
    made->Close(VARIANT_FALSE);

    const QByteArray present = read(path);
    KVPresentation *opened = program.open(old);
    ASSERT_TRUE(opened);
    // The old copy stands for the original path, so a plain save would go there. It has to ask
    // first, and after no the newer file is untouched. Unlike recovered work, the backup stays
    // when it is closed.
    ASSERT_EQ(opened->fullPath(), path);
    program.shell.answer = AnswerNo;
    EXPECT_LT(opened->Save(), 0);
    EXPECT_EQ(read(path), present) << "it is newer";
    opened->Close(VARIANT_FALSE);
    EXPECT_TRUE(QFile::exists(old)) << "somebody may want to look again";
}

TEST(Presentations, NewOnesOfTheSameNameAreAllOffered)
{
    TestProgram program;
    const QString folder = program.application->autoRecoverFolder();
    const QString latest = backup::nameFor(folder, QStringLiteral("Presentation1"), QStringLiteral(".pptx"));
    // A second name of the same pattern, for new work of the same name from an earlier time.
    const QString older = QString(latest).replace(QStringLiteral("~2"), QStringLiteral("~1"));
    write(older, "other work");
    // Gives the two files different times, as the newest has to come first in the list.
    QThread::msleep(20);
    write(latest, "work");
    EXPECT_EQ(backup::findLost(folder), QStringList({ latest, older }));
}

namespace {

// Writes down in one line what a presentation tells its listeners, in the order in which it comes.
// It has two interfaces with the same basic methods, which are overridden here once for both. The
// counts are fixed, because it stands on the stack and nobody may delete it.
struct Listener final : zbase::KFakeUnknown<ITransactionEvent>, zbase::KFakeUnknown<IPresentationEvent> {
    HRESULT QueryInterface(const GUID &, void **) override { return E_NOINTERFACE; }
    uint32_t AddRef() override { return 2; }
    uint32_t Release() override { return 1; }
    HRESULT OnStartTransEvent(ITransactionEventHost *) override { return note("start"); }
    HRESULT OnCommitTransEvent(ITransactionEventHost *, const WCHAR *name, ZavCommitTransMode) override
    {
        return note("commit " + toQString(name).toUtf8());
    }
    HRESULT OnRollbackEvent(ITransactionEventHost *) override { return note("rollback"); }
    HRESULT OnUndoRedoEvent(ITransactionEventHost *, int steps) override
    {
        return note("steps " + QByteArray::number(steps));
    }
    HRESULT OnTransactionIdle() override { return S_OK; }
    HRESULT OnPresentationEvent(IPresentationEventHost *, uint32_t event, ZVALUE) override
    {
        return note("event " + QByteArray::number(event, 16));
    }
    // The common end of the callbacks: entries are joined with a comma, so a test compares one
    // string and sees the order as well.
    HRESULT note(const QByteArray &text)
    {
        heard += (heard.isEmpty() ? "" : ", ") + text;
        return S_OK;
    }
    // Returns what was heard and forgets it, so each comparison covers just what happened since
    // the last one.
    QByteArray take() { return std::exchange(heard, QByteArray()); }
    QByteArray heard;
};

}

TEST(Presentations, StepsAndWhoHearsOfThem)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    IKTextTransactionTool &tool = presentation->undo();
    Listener listener;
    presentation->transactionListeners().Advise(&listener, 0);
    presentation->events().Advise(&listener, 0);
    const int number = firstNumber(presentation);

    edit(presentation);
    EXPECT_EQ(listener.take(), "start, commit edit, event 2");
    // Five steps are asked for, but there is one, and listeners are told of the one that was
    // undone. A further undo finds nothing and says S_FALSE. A negative count redoes.
    EXPECT_EQ(tool.Undo(0, 5), S_OK);
    EXPECT_EQ(listener.take(), "steps 1, event fdfffff");
    EXPECT_EQ(tool.Undo(0, 1), S_FALSE);
    EXPECT_EQ(tool.Undo(0, -1), S_OK);
    EXPECT_EQ(listener.take(), "steps -1, event fdfffff");

    // An inner level that failed takes the whole step back.
    tool.StartTrans(1);
    // The edit is an inner level of the open step, so it causes no start of its own. The next
    // inner level ends with the mark of a failure, and although the outer one ends well, the whole
    // step is rolled back, including the edit.
    edit(presentation);
    tool.StartTrans(1);
    tool.CommitTrans(nullptr, CommitStep, 1);
    tool.CommitTrans(u"outer", CommitStep, 0);
    EXPECT_EQ(listener.take(), "start, rollback, event fdfffff");
    EXPECT_EQ(firstNumber(presentation), number + 1);

    // Edits of one run are one step, open until something else happens.
    for (int i = 0; i < 3; ++i) {
        // The three rounds use the same key and so share one step: there is one start and no
        // commit yet. The count is 2, the first edit and this run. Undoing closes the run before
        // it takes it back, which is why the commit is heard first.
        tool.StartCacheTrans(7, u"run", nullptr);
        edit(presentation);
        tool.EndCacheTrans();
    }
    EXPECT_EQ(tool.GetUndoCount(), 2);
    EXPECT_EQ(listener.take(), "start");
    tool.Undo(0, 1);
    EXPECT_EQ(listener.take(), "commit run, event 2, steps 1, event fdfffff");
    EXPECT_EQ(firstNumber(presentation), number + 1);

    presentation->coreDocument()->pageSetup()->setSlideWidth(9999);
    edit(presentation);
    EXPECT_EQ(listener.take(), "start, commit edit, event 82");
    // The listener is destroyed before the presentation, so it has to leave both lists first.
    presentation->transactionListeners().Unadvise(&listener);
    presentation->events().Unadvise(&listener);
}

TEST(Presentations, StepsThatChangeNothingLeaveNoTrace)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    KPresentationUndo &undo = presentation->undo();
    edit(presentation);
    edit(presentation);
    // Leaves one step to undo and one to redo. The empty step that follows has to keep both and
    // the saved state; an ordinary edit would throw away what can be redone.
    undo.Undo(0, 1);
    ASSERT_EQ(saveAs(presentation, program.file("a.pptx")), S_OK);
    undo.StartTrans(1);
    undo.CommitTrans(u"nothing", CommitStep, 0);
    EXPECT_TRUE(presentation->isSaved());
    EXPECT_EQ(undo.GetUndoCount(), 1);
    EXPECT_EQ(undo.GetRedoCount(), 1);

    // Undoing and redoing lead back to what was saved; what is merged after a save is a step of its own.
    undo.Undo(0, 1);
    EXPECT_FALSE(presentation->isSaved());
    undo.Redo(0, 1);
    EXPECT_TRUE(presentation->isSaved());
    // Typing would usually be merged with the step before. That step belongs to the saved state,
    // so a merge would leave no way back to it, and the count goes up to 2 instead.
    undo.StartTrans(1);
    presentation->coreDocument()->pageSetup()->setSlideWidth(9999);
    undo.CommitTrans(u"typing", CommitMerge, 0);
    EXPECT_EQ(undo.GetUndoCount(), 2);
    EXPECT_FALSE(presentation->isSaved());
    undo.Undo(0, 1);
    EXPECT_TRUE(presentation->isSaved());
    // After this the document counts as changed apart from its steps. Redoing and undoing return
    // to the same step as before, but no longer to a saved presentation.
    presentation->documentEdited(false);
    undo.Redo(0, 1);
    undo.Undo(0, 1);
    EXPECT_FALSE(presentation->isSaved());
}

TEST(Presentations, ListenersMayEditAfterARollback)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    // Edits the presentation while it is told of a rollback, the moment at which a step has just
    // ended. It reacts to nothing else, so its own edit can't call it again.
    struct Editor : zbase::KFakeUnknown<ITransactionEvent> {
        HRESULT OnStartTransEvent(ITransactionEventHost *) override { return S_OK; }
        HRESULT OnCommitTransEvent(ITransactionEventHost *, const WCHAR *, ZavCommitTransMode) override { return S_OK; }
        HRESULT OnUndoRedoEvent(ITransactionEventHost *, int) override { return S_OK; }
        HRESULT OnTransactionIdle() override { return S_OK; }
        HRESULT OnRollbackEvent(ITransactionEventHost *) override
        {
            edit(presentation);
            return S_OK;
        }
        KVPresentation *presentation;
    } editor;
    // Has to be set before the listener is added, as the callback uses it.
    editor.presentation = presentation;
    presentation->transactionListeners().Advise(&editor, 0);
    const int number = firstNumber(presentation);
    presentation->undo().StartTrans(1);
    edit(presentation);
    presentation->undo().Rollback();
    presentation->transactionListeners().Unadvise(&editor);
    // The rolled back edit is gone and the one made by the listener is there, which leaves number
    // + 1. It is a step of its own that can be undone.
    EXPECT_EQ(firstNumber(presentation), number + 1);
    EXPECT_EQ(presentation->undo().Undo(0, 1), S_OK);
    EXPECT_EQ(firstNumber(presentation), number);
}

TEST(Presentations, CallsOfScriptsAreOneStepEach)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    const int number = firstNumber(presentation);
    // Imitates a call of a script that changes the document twice. The record refers to result,
    // which starts as a failure and gets its outcome in the return statement, before the record is
    // destroyed. So it sees how the call ended and keeps or drops both edits together.
    const auto call = [&](HRESULT outcome) {
        HRESULT result = E_FAIL;
        const KApiCallRecord step(presentation, { "PageSetup", "FirstSlideNumber" }, result);
        edit(presentation);
        edit(presentation);
        return result = outcome;
    };
    EXPECT_EQ(call(S_OK), S_OK);
    EXPECT_EQ(call(E_ACCESSDENIED), E_ACCESSDENIED);
    // Two edits from the call that succeeded, none from the one that failed. They make one entry
    // in the list, named after the object and the member.
    EXPECT_EQ(firstNumber(presentation), number + 2);
    BSTR *names = nullptr;
    int count = 0;
    presentation->undo().GetUndoList(&names, 10, &count);
    ASSERT_EQ(count, 1);
    EXPECT_EQ(bstrToQString(names[0]), "VBA-PageSetup.FirstSlideNumber");
    // The caller owns both the strings and the array that holds them, and the string has to be
    // freed while the array still exists.
    SysFreeString(names[0]);
    CoTaskMemFree(names);
}
