/*
 * Checks on real files in a temporary folder which linked files go along with a presentation,
 * where links lead after it is packed, saved elsewhere, copied or sent, and what a written file
 * tells about people's folders. A test builds slides through the scripting interface or sets links
 * straight on the model, saves so that short links have a folder to start from, then moves, packs
 * or pastes. Afterwards it mostly opens the result again and compares the spelled address, the
 * file it leads to, or whether a picture loads. The fixture holds the program and one
 * presentation; prepared answers to questions and the variable TMPDIR are shared beyond it, so
 * tests that change them set them back. Files that are made outside the fixture's folder are
 * removed by the tests themselves.
 */
#include "vyn/application/presentation/output/package.h"

#include "core/api/enums.h"
#include "core/app/dialog/message_box.h"
#include "core/base/files.h"
#include "core/base/files_beside.h"
#include "core/base/link_address.h"
#include "core/base/new_file.h"
#include "core/base/variant.h"
#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/chart/markup_node.h"
#include "core/chart/workbook.h"
#include "core/drawing/blip.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/picture_colors.h"
#include "core/layer/format_guard.h"
#include "core/markup/package.h"
#include "core/markup/zip_archive.h"
#include "core/paint/variant_image.h"
#include "core/runtime/dirs.h"
#include "core/runtime/settings_store.h"
#include "core/runtime/thread_pool.h"
#include "core/store/trans_guard.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/designs/template_pool.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/application/presentation/serving/linked_slide.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/automation/shapes/media/opened_objects.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/automation/slides/slide_clipboard.h"
#include "vyn/io/clipboard/html_for_tests.h"
#include "vyn/io/clipboard/paste_text.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/import/whole_links.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/guest_links.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_text.h"
#include "vyn/model/slides/slide.h"

#include <QDateTime>
#include <QDir>
#include <QImage>
#include <QMessageBox>
#include <QPushButton>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QUrl>

#include <gtest/gtest.h>

using zbase::tv_bstr;
using zbase::tv_stdptr;

namespace {

// The order of the two members matters: `presentation` is made by a call on `program`, so
// `program` has to be declared first. GoogleTest builds a new fixture for each test, so tests may
// assign another document to `presentation`, and several do; addLink() and addChart() then work on
// that one.
struct PackageTest : testing::Test {
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();

    // Makes the folders on the way first. A string literal becomes a QByteArray that ends at the
    // first zero byte, which is why the short sounds in these tests have \1 in their headers where
    // one would expect \0. The text may not be empty, since zero written bytes count as a failure.
    // A failed ASSERT leaves just this function: the test is marked as failed, but its caller goes
    // on.
    void write(const char *name, const QByteArray &text) const
    {
        QFile file(program.file(name));
        QDir().mkpath(QFileInfo(file).path());
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(text) > 0);
    }
    // Gives the first slide as scripts see it; Item() counts from 1. The results of the calls
    // aren't looked at, so a failure shows up later as a null pointer. The smart pointer that is
    // returned holds the reference, so a caller may use it for a single call and drop it.
    tv_stdptr<vynoldapi::_Slide> slide(KVPresentation *of) const
    {
        tv_stdptr<vynoldapi::Slides> slides;
        tv_stdptr<vynoldapi::_Slide> first;
        forScripts(of)->get_Slides(slides.put());
        slides->Item(KVariant(int32_t(1)), first.put());
        return first;
    }
    // Answers null unless AddChart2 says exactly S_OK, so callers assert the result before they
    // use it. What comes back is the shape of the document and not the API object, which is
    // released at the end of this function; the pointer is good for as long as the shape stays in
    // its document.
    drawing::AbstractShape *addChart() const
    {
        tv_stdptr<vynoldapi::Shapes> shapes;
        tv_stdptr<vynoldapi::Shape> made;
        slide(presentation)->get_Shapes(shapes.put());
        return shapes->AddChart2(-1, 51, 100, 0, 300, 200, 0, made.put()) == S_OK ? getCoreShapeOfApiShape(made.get()) : nullptr;
    }
    // Turns the chart's own workbook into a link: the part whose name ends in "/package" keeps its
    // owner and its name, but its bytes become the address instead of a workbook, and its last
    // flag is set. The other parts are taken over as they are, and a chart without such a part
    // stays unchanged. This goes past links::setSource(), so it can stand for what a file of other
    // people says.
    static void linkData(chart::KCTChartLayer *chart, const char *file)
    {
        zav::RawParts parts;
        for (zav::RawParts::Part part : chart->parts().parts())
            parts.append(part.name.endsWith(QLatin1String("/package")) ? zav::RawParts::Part { part.owner, part.name, {}, zbase::byteSource(file), true } : part);
        chart->setParts(parts);
    }
    /// A shape on the first slide that leads there.
    void addLink(const char *address, KVPresentation *other = nullptr) const
    {
        // The address is read as Latin-1, though some callers hand over paths in UTF-8. That is
        // the same only for plain ASCII, so the folder of the tests must not have other letters in
        // its path. Without a second argument the link goes onto the fixture's presentation.
        addLinkedShape(other ? other : presentation, QString::fromLatin1(address));
    }
    // These are addresses as the file spells them, in contrast to targets(), which says where they
    // lead here. Tests compare both, because a link may keep its short spelling and still be led
    // to a file in another folder. The file is opened for this and stays open.
    QStringList addresses(const QString &path) { return addresses(program.open(path)); }
    /// Where clicks lead on this computer.
    QStringList targets(const QString &path) { return targets(program.open(path)); }
    // Resolves through the Gate as this presentation itself, so what it may know about its links
    // counts. An address that is no local file, such as one on the web, gives an empty string
    // instead of being left out. The list therefore has the same order and length as addresses(),
    // and a test may pick an entry by its position.
    QStringList targets(KVPresentation *of) const
    {
        QStringList files;
        for (const QString &address : addresses(of))
            files += Gate::targetOf(Asker::of(of), address).toLocalFile();
        return files;
    }
    // Reads just the hyperlinks of the first slide, from 1 to the count, in the order of the
    // collection. Linked pictures, films and charts aren't in it; tests that need those use
    // eachAddress() or CollectLinks(). The pointer and the string are new in each round, as put()
    // is meant to fill an empty one.
    QStringList addresses(KVPresentation *of) const
    {
        tv_stdptr<vynoldapi::Hyperlinks> links;
        QStringList found;
        int32_t count = 0;
        slide(of)->get_Hyperlinks(links.put());
        links->get_Count(&count);
        for (int32_t i = 1; i <= count; ++i) {
            tv_stdptr<vynoldapi::Hyperlink> link;
            tv_bstr address;
            links->Item(i, link.put());
            link->get_Address(address.put());
            found += address.toQString();
        }
        return found;
    }
};

}

// Two files of the same name, one address that leads nowhere, one on a server and one file that is
// linked twice, by a short and by a whole path. Together they check the names in the package, the
// addresses in the copy, the date of copied files and what is left after a cancel.
TEST_F(PackageTest, holdsTheFilesThatThePresentationLeadsTo)
{
    write("a/notes.txt", "first");
    write("b/notes.txt", "second");
    const QDate written(2020, 2, 3);
    QFile first(program.file("a/notes.txt"));
    // QFile sets times on an open file only; that it is open for reading is enough. The copy in
    // the package has to show this date later, since copyFile() sets the time of the source on
    // what it has copied.
    ASSERT_TRUE(first.open(QIODevice::ReadOnly) && first.setFileTime(QDateTime(written, QTime(12, 0)), QFileDevice::FileModificationTime));
    for (const char *address : { "a/notes.txt", "b/notes.txt", "missing.txt", "https://example.org/notes.txt" })
        addLink(address);
    // The same file as the first link, now by its whole path. The package must hold it once: names
    // are given by the real path, so both spellings get the name that was given first.
    addLink(qPrintable(program.file("a/notes.txt")));
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);

    PackageRequest request { program.folder.path(), QStringLiteral("package"), true, true, {} };
    // Takes everything that the presentation leads to, whether it belongs or not, as if somebody
    // had ticked all of it. The missing file and the address on the server aren't in this list,
    // because nothing on the disk was found for them.
    for (const LinkedFile &file : linkedFiles(presentation))
        request.files += file.path;
    int asked = 0;
    // The answers are yes, yes and no. With two files to copy, the first two calls come before
    // these, and the third comes before the presentation itself is copied. So this stops in the
    // middle of the work, with both files already in the folder where the package is being made.
    EXPECT_EQ(packagePresentation(presentation, request, [&](int, int) { return ++asked < 3; }), E_ABORT);
    // The package is put together in a temporary folder within the location and gets its place by
    // a rename at the very end. After a cancel there must be no folder of that name, hidden ones
    // included.
    EXPECT_EQ(QDir(request.location).entryList(QDir::Dirs | QDir::NoDotAndDotDot | QDir::Hidden).count(QStringLiteral("package")), 0);
    ASSERT_EQ(packagePresentation(presentation, request, [](int, int) { return true; }), S_OK);

    const QStringList files = QDir(program.file("package")).entryList(QDir::Files, QDir::Name);
    // PackageNames starts to count at 2 when a name is taken, so b/notes.txt becomes notes-2.txt.
    // Which one keeps its name follows from the sorted map of addresses: the whole path begins
    // with a slash and a/ comes before b/. The exact list also needs the program's own folder
    // `player` to hold no files, since copyPlayerFiles() would add them here.
    EXPECT_EQ(files, QStringList({ "notes-2.txt", "notes.txt", "talk.pptx" }));
    EXPECT_EQ(QFileInfo(program.file("package/notes.txt")).lastModified().date(), written);
    const auto archive = opc::ZipArchive::open(opc::RandomAccess::file(program.file("package.zip")));
    ASSERT_TRUE(archive);
    // The archive is written from the finished folder before either gets its final place, so it
    // holds the same three files: the presentation and both notes.
    EXPECT_EQ(archive->entries().size(), 3u);
    // In the order of the shapes: a/notes.txt becomes notes.txt, b/notes.txt becomes notes-2.txt,
    // and the last one, a whole path before, becomes notes.txt again. The missing file and the
    // server keep their addresses, because the copy rewrites just what went along.
    EXPECT_EQ(addresses(program.file("package/talk.pptx")),
        QStringList({ "notes.txt", "notes-2.txt", "missing.txt", "https://example.org/notes.txt", "notes.txt" }));
    EXPECT_TRUE(presentation->isSaved()) << "the presentation itself stays as it was";
}

// Films beside the presentation were silent in its show file.
TEST_F(PackageTest, copiesThatPeopleExportElsewhereLeadToTheSameFiles)
{
    // The sound is used twice, as the target of a click and as a medium that plays. Both kinds of
    // link have to survive the package and then a show file that is exported from it into another
    // folder.
    QFile sound(program.file("door.wav"));
    ASSERT_TRUE(sound.open(QIODevice::WriteOnly) && sound.write(silence()) > 0);
    // Closed before anything looks at it: written bytes may still wait in the buffer of the QFile,
    // and the program would then find an empty or a cut file.
    sound.close();
    addLink("door.wav");
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> added;
    slide(presentation)->get_Shapes(shapes.put());
    ASSERT_EQ(S_OK, shapes->AddMediaObject(tv_bstr(sound.fileName()).get(), oldapi::zavTrue, oldapi::zavFalse, -1, -1, -1, -1, added.put()));
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    const QDir shows(program.file("shows"));
    ASSERT_TRUE(shows.mkpath(QStringLiteral(".")));
    // A copy leaves the open presentation where it is, in contrast to a save under another name.
    // The copy goes into the folder `shows`, which has no door.wav, so a link that just kept its
    // short name would find nothing there.
    KSaveRequest request;
    request.copy = request.isOwn = true;
    request.path = shows.filePath("talk.ppsx");
    // The sound is named outright instead of being asked from linkedFiles(). The packer takes a
    // file when its real path is in this list, whatever `belongs` says about it.
    PackageRequest package { program.folder.path(), QStringLiteral("package"), true, true, { sound.fileName() } };
    ASSERT_EQ(S_OK, packagePresentation(presentation, package, [](int, int) { return true; }));
    KVPresentation *opened = program.open(program.file("package/talk.pptx"));
    // start() tells whether the save could begin, wait() how it ended. The file may be opened only
    // after wait(), since the work goes on in between.
    ASSERT_EQ(S_OK, opened->saving().start(request));
    EXPECT_EQ(S_OK, opened->saving().wait());
    KVPresentation *show = program.open(request.path);
    tv_stdptr<IKDrawingDataMgr> data;
    ASSERT_TRUE(show && SUCCEEDED(show->coreDocument()->getDrawingDataManager(data.put())) && data->media().size() == 1);
    // Both ways must lead back into the package, where the sound lies. fileOfMedium() is asked
    // with the folder of the show file, so a medium that was merely called door.wav would be
    // looked for in `shows`.
    const QString file = program.file("package/door.wav");
    EXPECT_EQ(file, links::fileOfMedium(shows.path(), data->media().front().get()));
    EXPECT_EQ(QStringList(file), targets(show));
}

/// In a shared folder, others may lead the names elsewhere as soon as people have read them.
TEST_F(PackageTest, onlyTheFilesThatPeopleSawGoAlong)
{
    write("notes.txt", "notes");
    write("secret.txt", "secret");
    addLink("notes.txt");
    const QString talk = program.file("talk.pptx");
    ASSERT_EQ(presentation->SaveAs(tv_bstr(talk).get(), KVariant::missing(), 11, {}), S_OK);
    // When notes.txt becomes a link to the other file, the listed path no longer is its own real
    // path. copyChosenFile() opens it, sees that the opened file has another path, and answers
    // FileChanged instead of copying. When the presentation's own file is replaced, the open
    // document is written anew, so the package still succeeds and holds what people see.
    const struct { QString name; HRESULT result; } cases[] = { { program.file("notes.txt"), FileChanged }, { talk, S_OK } };
    for (const auto &[name, result] : cases) {
        // The last field names the presentation's file as it was known before the exchange.
        // Without it, packagePresentation() would resolve the path itself and follow the link that
        // now stands there.
        PackageRequest request { program.folder.path(), QStringLiteral("package"), true, false, { program.file("notes.txt") }, talk };
        // The real file is moved aside under a name with a tilde and comes back at the end of the
        // round, so the second case starts with notes.txt as it was. The first case fails and
        // leaves no package, which is why the second can use the same name.
        ASSERT_TRUE(QFile::rename(name, name + QLatin1Char('~')) && QFile::link(program.file("secret.txt"), name));
        EXPECT_EQ(result, packagePresentation(presentation, request, [](int, int) { return true; })) << qPrintable(name);
        ASSERT_TRUE(QFile::remove(name) && QFile::rename(name + QLatin1Char('~'), name));
    }
    EXPECT_TRUE(program.open(program.file("package/talk.pptx"))) << "as people see it";
}

// A linked picture in a folder that isn't the one of the talk. It goes along by itself because it
// is shown, is a picture and was put in by people here; a file that merely a click opens would
// need more than that.
TEST_F(PackageTest, picturesThatLieElsewhereComeAlong)
{
    QImage red(8, 8, QImage::Format_RGB32);
    red.fill(Qt::red);
    // This is called for the folder that it makes: QImage::save() makes none. The text is then
    // replaced by a real picture, which the check for pictures needs, as it goes by the content of
    // the file.
    write("pictures/red.png", "x");
    ASSERT_TRUE(red.save(program.file("pictures/red.png")));
    QDir().mkpath(program.file("talks"));
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> picture;
    slide(presentation)->get_Shapes(shapes.put());
    // The two flags say that the picture is linked and that it isn't stored in the file as well.
    // If it were stored, the copy would show it even with a link that leads nowhere, and the test
    // would prove nothing.
    ASSERT_EQ(shapes->AddPicture(tv_bstr(program.file("pictures/red.png")).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, picture.put()), S_OK);
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("talks/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    const QVector<LinkedFile> files = linkedFiles(presentation);
    ASSERT_EQ(files.size(), 1);
    EXPECT_TRUE(files[0].belongs);
    ASSERT_EQ(packagePresentation(presentation, { program.folder.path(), QStringLiteral("package"), true, false, { files[0].path } },
                  [](int, int) { return true; }), S_OK);
    // The original is closed before its copy is opened, so what is found next comes from the
    // packed file alone. Its link must lead to the picture in the package and no longer to the
    // folder `pictures`.
    presentation->Close(VARIANT_TRUE);
    const QVector<LinkedFile> packed = linkedFiles(program.open(program.file("package/talk.pptx")));
    ASSERT_EQ(packed.size(), 1);
    EXPECT_EQ(packed[0].path, program.file("package/red.png"));
}

// Names that look like something else in an address: a lone percent sign, a code for a space, a
// number sign that would begin a fragment, a colon and a question mark. Each name is used for a
// picture and for a sound, so four names make eight linked files.
TEST_F(PackageTest, mediaMayHaveAnyName)
{
    const QStringList names { "100%.png", "5%20x.png", "Film #1 100%.png", "Part 2: why?.png" };
    QImage red(8, 8, QImage::Format_RGB32);
    red.fill(Qt::red);
    QDir().mkpath(program.file("media"));
    tv_stdptr<vynoldapi::Shapes> shapes;
    slide(presentation)->get_Shapes(shapes.put());
    for (const QString &name : names) {
        const QString path = program.file("media/") + name;
        ASSERT_TRUE(red.save(path));
        tv_stdptr<vynoldapi::Shape> picture, medium;
        ASSERT_EQ(shapes->AddPicture(tv_bstr(path).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, picture.put()), S_OK);
        // The sound gets the name of the picture with another ending, so the two differ just there
        // and neither replaces the other in the package.
        QFile sound(QString(path).replace(QLatin1String(".png"), QLatin1String(".wav")));
        ASSERT_TRUE(sound.open(QIODevice::WriteOnly) && sound.write(silence()) > 0);
        sound.close();
        ASSERT_EQ(shapes->AddMediaObject(tv_bstr(sound.fileName()).get(), oldapi::zavTrue, oldapi::zavFalse, -1, -1, -1, -1, medium.put()), S_OK);
    }
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    // Closed and opened again so that the addresses are those read from the file. Otherwise the
    // test would check what the program still has in memory, where the odd letters never went
    // through an address.
    presentation->Close(VARIANT_TRUE);
    KVPresentation *opened = program.open(program.file("talk.pptx"));
    PackageRequest request { program.folder.path(), QStringLiteral("package"), true, false, {} };
    for (const LinkedFile &file : linkedFiles(opened))
        request.files += file.path;
    EXPECT_EQ(request.files.size(), 2 * names.size());
    ASSERT_EQ(packagePresentation(opened, request, [](int, int) { return true; }), S_OK);
    // The package replaces what other systems refuse by an underscore, one for each letter: in
    // "Part 2: why?.png" both the colon and the question mark go, and the space between them
    // stays. The percent signs and the number sign aren't in that set, so those names are kept.
    EXPECT_TRUE(QFile::exists(program.file("package/Part 2_ why_.png"))) << "no memory stick takes the name as it is";
    // With the originals gone, the packed copy can find its eight files only in its own folder.
    // Empty `missingMedia` says the same for the sounds, with no other folder to look in.
    ASSERT_TRUE(QDir(program.file("media")).removeRecursively());
    KVPresentation *packed = program.open(program.file("package/talk.pptx"));
    EXPECT_EQ(linkedFiles(packed).size(), 2 * names.size());
    EXPECT_EQ(missingMedia(packed, {}), QStringList());
    request.name = QStringLiteral("second");
    // Fails because the list still names the files. The packer adds listed files that no address
    // led to, and copying those then reports the error. A package without them would look complete
    // to whoever asked for it.
    EXPECT_TRUE(FAILED(packagePresentation(opened, request, [](int, int) { return true; }))) << "they are gone";
}

// One presentation goes through a package, new names, a copy, a mail and a renamed folder. After
// each step the picture must still be shown or must be refused, and the links must lead where they
// did without telling more in their addresses.
TEST_F(PackageTest, presentationsThatMoveFindTheirFilesAgain)
{
    QImage red(8, 8, QImage::Format_RGB32);
    red.fill(Qt::red);
    write("one/notes.txt", "text");
    for (const char *folder : { "two", "one/pics" })
        QDir().mkpath(program.file(folder));
    ASSERT_TRUE(red.save(program.file("one/pics/a red.png")));
    for (const char *address : { "notes.txt", "missing.txt", "https://example.org/notes.txt" })
        addLink(address);
    const auto firstLink = [this](KVPresentation *of) {
        tv_stdptr<vynoldapi::Hyperlinks> links;
        tv_stdptr<vynoldapi::Hyperlink> link;
        slide(of)->get_Hyperlinks(links.put());
        links->Item(1, link.put());
        return link;
    };
    // A place within the target of the link. It is set before the first save and read again after
    // the last, because moving the address to another folder must not drop it.
    ASSERT_EQ(firstLink(presentation)->put_SubAddress(tv_bstr(QStringLiteral("3")).get()), S_OK);
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> picture;
    slide(presentation)->get_Shapes(shapes.put());
    ASSERT_EQ(shapes->AddPicture(tv_bstr(program.file("one/pics/a red.png")).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, picture.put()), S_OK);
    const QString first = program.file("one/talk.pptx"), second = program.file("two/talk.pptx");
    ASSERT_EQ(presentation->SaveAs(tv_bstr(first).get(), KVariant::missing(), 11, {}), S_OK);
    // Just the picture is listed. The link to notes.txt therefore stays as it is in the copy,
    // although that file isn't in the package: links to files that don't go along aren't
    // rewritten.
    ASSERT_EQ(packagePresentation(presentation, { program.folder.path(), QStringLiteral("package"), true, false, { program.file("one/pics/a red.png") } },
                  [](int, int) { return true; }), S_OK);
    // Looks at the last shape of the first slide, which is the picture because it was added after
    // the links. The image is null when the file can't be found or may not be shown, so this one
    // question covers both.
    const auto isShown = [](KVPresentation *opened) {
        const drawing::GroupShape *shapes = opened->coreDocument()->slides()->item(0)->getShapeTree();
        return !drawing::pictureOf(shapes->childAt(shapes->childCount() - 1)).blip().blipAtom()->image().isNull();
    };
    KVPresentation *packed = program.open(program.file("package/talk.pptx"));
    ASSERT_TRUE(packed);
    EXPECT_TRUE(isShown(packed)) << "the link names no whole path";
    ASSERT_EQ(packed->SaveAs(tv_bstr(second).get(), KVariant::missing(), 11, {}), S_OK);
    EXPECT_TRUE(isShown(packed));
    VynOpenArgs asNew;
    asNew.untitled = true;
    EXPECT_TRUE(isShown(program.open(second, asNew))) << "also what is made of it";
    // The save into another folder adapts links, and that must not become a step that people could
    // undo. The document came fresh from its file, so the count has to be still zero.
    EXPECT_EQ(packed->undo().GetUndoCount(), 0);
    const QString copy = program.file("two/copy.pptx");
    ASSERT_EQ(presentation->SaveCopyAs(tv_bstr(copy).get(), KVariant(), {}), S_OK);
    // The copy lies in `two`, where there is no notes.txt, and yet its first link leads into
    // `one`. The three checks after this one make sure that the original was left alone: same
    // address in its file, still saved, same address in memory.
    EXPECT_EQ(targets(copy).value(0), program.file("one/notes.txt"));
    EXPECT_TRUE(isShown(program.open(copy))) << "so do copies for whoever makes them";
    EXPECT_EQ(addresses(first).value(0), "notes.txt");
    EXPECT_TRUE(presentation->isSaved());
    tv_bstr own;
    firstLink(presentation)->get_Address(own.put());
    EXPECT_EQ(own.toQString(), "notes.txt");
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("two/other.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    tv_bstr place;
    firstLink(presentation)->get_SubAddress(place.put());
    EXPECT_EQ(place.toQString(), "3");
    // The addresses in the new file are as short as before, though no such file lies beside it.
    // That the first one still leads to one/notes.txt is known on this computer and isn't written
    // into the address.
    EXPECT_EQ(addresses(program.file("two/other.pptx")), QStringList({ "notes.txt", "missing.txt", "https://example.org/notes.txt" }));
    EXPECT_EQ(targets(program.file("two/other.pptx")).value(0), program.file("one/notes.txt"));

    // A folder directly among the system's temporary files, in place of one where a mail program
    // puts attachments. The whole package is copied there, picture included, so the picture does
    // lie beside the talk, and it is the place alone that makes the difference.
    QTemporaryDir mails(QDir::tempPath() + QStringLiteral("/pid-XXXXXX"));
    for (const QFileInfo &file : QDir(program.file("package")).entryInfoList(QDir::Files))
        ASSERT_TRUE(QFile::copy(file.filePath(), mails.filePath(file.fileName())));
    KVPresentation *mailed = program.open(mails.filePath("talk.pptx"));
    ASSERT_TRUE(mailed && mailed->SaveAs(tv_bstr(program.file("two/mailed.pptx")).get(), KVariant::missing(), 11, {}) == S_OK);
    EXPECT_FALSE(isShown(mailed)) << "a stranger may have guessed what others had mailed";
    // From here on the picture of the package is gone, so a copy of two/talk.pptx can show it only
    // if the save brought it into the file. The copy gets a new name, and the answer to the mail
    // is copied likewise, so neither can lean on what is open.
    ASSERT_TRUE(QDir(program.file("package")).removeRecursively() && QFile::copy(second, program.file("two/kept.pptx")));
    ASSERT_TRUE(QFile::copy(program.file("two/mailed.pptx"), program.file("two/answer.pptx")));
    EXPECT_FALSE(isShown(program.open(program.file("two/answer.pptx"))));
    EXPECT_TRUE(isShown(program.open(program.file("two/kept.pptx")))) << "what lay among temporary files came along";
    // The whole folder gets another name with the talk and the folder `pics` in it. A way that
    // starts at the talk still fits, while a whole path would still say `one`.
    ASSERT_TRUE(QFile::rename(program.file("one"), program.file("three")));
    KVPresentation *moved = program.open(program.file("three/talk.pptx"));
    ASSERT_TRUE(moved);
    EXPECT_TRUE(isShown(moved)) << "it lies in a folder below, which moved along";
}

/// People go on meanwhile, and take the stick out before the new file is there.
TEST_F(PackageTest, linksMoveWithThePresentationOrNotAtAll)
{
    // Runs three saves that begin, fail late or succeed, while the files of the links are moved
    // away and people add more links. A failed save must leave the links as they were, and a
    // finished one must lead them to the same files.
    write("stick/notes.txt", "text");
    write("stick/film.wav", "RIFF\x24\1\1\1WAVEfmt ");
    write("stick/all numbers.xlsx", "numbers");
    write("two/film.wav", "another");
    addLink("notes.txt");
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> first;
    tv_stdptr<IKDrawingDataMgr> data;
    int32_t count = 0;
    slide(presentation)->get_Shapes(shapes.put());
    ASSERT_TRUE(shapes->get_Count(&count) == S_OK && shapes->Item(KVariant(count), first.put()) == S_OK);
    ASSERT_EQ(S_OK, shapes->AddMediaObject(tv_bstr(program.file("stick/film.wav")).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, tv_stdptr<vynoldapi::Shape>().put()));
    presentation->coreDocument()->getDrawingDataManager(data.put());
    tv_stdptr<vynoldapi::Shape> made;
    ASSERT_EQ(S_OK, shapes->AddChart2(-1, 51, 100, 0, 300, 200, 0, made.put()));
    drawing::AbstractShape *chart = getCoreShapeOfApiShape(made.get());
    {
        // Sets the links by hand to what a file could hold: a bare name for the film and a coded
        // space for the workbook. The second has to find "all numbers.xlsx", so the address is
        // decoded before the disk is asked.
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        data->media().front()->setText(MediaLink, QStringLiteral("film.wav"));
        linkData(chart::chartOf(chart), "all%20numbers.xlsx");
    }
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("stick/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    const QString stick = program.file("stick");
    // Both files lie on the stick. `two` has a film.wav as well, and the last case saves there: a
    // short name that wasn't adapted would then play that one.
    const QStringList own { program.file("stick/film.wav"), program.file("stick/all numbers.xlsx") };
    const auto shown = [&] { return QStringList { links::fileOfMedium(QFileInfo(presentation->fullPath()).path(), data->media().front().get()), links::fileOf(chart) }; };
    // Taken before the shape is deleted. The number says later how many steps to take back: the
    // deletion and whatever the loop has added since.
    const int steps = presentation->undo().GetUndoCount();
    ASSERT_EQ(S_OK, first->Delete());
    // `begun` is the answer of start(), `ended` that of wait(). A folder that doesn't exist is
    // refused at once, and then there is nothing to wait for, hence S_OK. The second folder is
    // there at the start and removed meanwhile, so that error comes at the end. The third save
    // goes through.
    const struct {
        const char *path;
        HRESULT begun, ended;
        bool isGoneMeanwhile;
    } cases[] = { { "missing/talk.pptx", STG_E_PATHNOTFOUND, S_OK, false }, { "gone/talk.pptx", S_OK, STG_E_PATHNOTFOUND, true }, { "two/talk.pptx", S_OK, S_OK, false } };
    for (const auto &c : cases) {
        KSaveRequest request;
        request.saveAs = request.quiet = true;
        request.path = program.file(c.path);
        const QString folder = QFileInfo(request.path).path();
        ASSERT_TRUE(!c.isGoneMeanwhile || QDir().mkpath(folder));
        EXPECT_EQ(c.begun, presentation->saving().start(request)) << c.path;
        EXPECT_EQ(own, shown()) << c.path;
        // Added after start(), so it belongs to the document and not to the file that is being
        // written. There is one for each case, which makes three in the end.
        addLink("notes.txt");
        EXPECT_TRUE(!c.isGoneMeanwhile || QDir(folder).removeRecursively());
        // The stick is out while the save ends. Whatever decides how links are moved must have
        // looked at the files before, because now none of them can be found.
        ASSERT_TRUE(QDir().rename(stick, stick + " away"));
        EXPECT_EQ(c.ended, presentation->saving().wait()) << c.path;
        ASSERT_TRUE(QDir().rename(stick + " away", stick));
        EXPECT_EQ(own, shown()) << c.path;
    }
    const QString notes = program.file("stick/notes.txt");
    // Three links, one for each round; the first shape of the test was deleted before the loop.
    // All lead to the stick although the presentation now lies in `two`.
    EXPECT_EQ(QStringList({ notes, notes, notes }), targets(presentation));
    EXPECT_EQ(QStringList({ "notes.txt", "notes.txt", "notes.txt" }), addresses(presentation)) << "whoever gets it needn't know where people keep theirs";
    ASSERT_TRUE(QFile::copy(presentation->fullPath(), program.file("two/copy.pptx")));
    // The last save began when the links of the first two rounds were there. The third came while
    // it ran, so the file has two.
    EXPECT_EQ(QStringList({ notes, notes }), targets(program.file("two/copy.pptx"))) << "the last came later";
    // Takes back everything since `steps` was read: the three new links go and the deleted shape
    // returns. It wasn't on the slide when the presentation moved, and its short address must lead
    // to the stick all the same.
    presentation->Undo(presentation->undo().GetUndoCount() - steps);
    EXPECT_EQ(QStringList(notes), targets(presentation)) << "deleted before it moved";
}

// Renames the folder under an open presentation, twice, and saves afterwards. In the first round
// the film is found beside the talk again. In the second the talk is saved into a folder that
// happens to hold another film of that name, and that one must not be taken for it.
TEST_F(PackageTest, filesBesideStayWhenTheFolderGetsAnotherName)
{
    write("stick/film.wav", "RIFF\x24\1\1\1WAVEfmt ");
    write("own/film.wav", "what a stranger guessed");
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<IKDrawingDataMgr> data;
    slide(presentation)->get_Shapes(shapes.put());
    ASSERT_EQ(S_OK, shapes->AddMediaObject(tv_bstr(program.file("stick/film.wav")).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, tv_stdptr<vynoldapi::Shape>().put()));
    // Saves under a fixed name in the given folder. The first call gives the medium a home in
    // `stick`; the loop then reuses it for the places after the renames.
    const auto saveIn = [this](const char *folder) { return presentation->SaveAs(tv_bstr(program.file(folder) + "/talk.pptx").get(), KVariant::missing(), 11, {}); };
    ASSERT_EQ(S_OK, saveIn("stick"));
    presentation->coreDocument()->getDrawingDataManager(data.put());
    for (const auto &[former, now, folder, isFound] : { std::tuple("stick", "red stick", "red stick", true), std::tuple("red stick", "pulled out", "own", false) }) {
        ASSERT_TRUE(QDir().rename(program.file(former), program.file(now)));
        ASSERT_EQ(S_OK, saveIn(folder));
        // Compares with the film in the folder saved to, so `false` stands for any other answer,
        // an empty one too. In the second round the real film lies in "pulled out", where neither
        // the old nor the new place leads.
        EXPECT_EQ(isFound, links::fileOfMedium(program.file(folder), data->media().front().get()) == program.file(folder) + "/film.wav") << folder;
    }
}

// Works directly in the system's folder for temporary files, which counts as a place where
// everything lies together. There, lying beside the presentation says nothing about whether a file
// belongs to it, so the test looks at what changes once people have chosen a link.
TEST_F(PackageTest, whatComesAlongFromWherePeopleKeepEverything)
{
    const QTemporaryDir films(QDir::tempPath() + QStringLiteral("/vyn-films")); // for a name that is free
    // The files get the name of the temporary folder plus an ending, so they lie next to that
    // folder and not in it. QTemporaryDir removes just its own folder, and these are therefore
    // removed at the end of the test.
    const QString film = films.path() + QStringLiteral(".film"), deck = films.path() + QStringLiteral(".pptx");
    // Three different beginnings for the same file. Its ending says nothing about its kind, so
    // whether it can be played has to be found out from these bytes.
    const QByteArray beginnings[] = { QByteArray::fromHex("3026B2758E66CF11A6D900AA0062CE6C"), QByteArray::fromHex("1A45DFA3010000000000001F42868101"), "RIFF\x24\1\1\1WAVEfmt " };
    write("film.wav", "RIFF\x24\1\1\1WAVEfmt ");
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<IKDrawingDataMgr> data;
    slide(presentation)->get_Shapes(shapes.put());
    ASSERT_EQ(S_OK, shapes->AddMediaObject(tv_bstr(program.file("film.wav")).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, tv_stdptr<vynoldapi::Shape>().put()));
    ASSERT_EQ(presentation->SaveAs(tv_bstr(deck).get(), KVariant::missing(), 11, {}), S_OK);
    presentation->coreDocument()->getDrawingDataManager(data.put());
    {
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        // The medium was made from a real sound in the fixture's folder. Just its link is then
        // exchanged for the bare name of the film, as a presentation of others might have it.
        data->media().front()->setText(MediaLink, QFileInfo(film).fileName());
    }
    bool isChosen = false;
    for (const QByteArray &beginning : beginnings) {
        QFile file(film);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(beginning) > 0);
        file.close();
        const QVector<LinkedFile> all = linkedFiles(presentation);
        ASSERT_EQ(1, int(all.size()));
        // Before people have chosen, the film doesn't belong. In the second and third round it
        // does from the start: the choice goes by link and path, and new content in the same file
        // doesn't take it back.
        EXPECT_EQ(isChosen, all[0].belongs) << "a stranger may have guessed its name";
        placesOf(presentation)->allowLink(QFileInfo(film).fileName(), film);
        isChosen = true;
        EXPECT_TRUE(linkedFiles(presentation)[0].belongs) << beginning.toHex().toStdString();
    }
    // What clicks open there is a stranger's guess, or people's own link.
    const QString notes = films.path() + QStringLiteral(".txt");
    ASSERT_TRUE(QFile::copy(film, notes));
    addLink(qPrintable(QFileInfo(notes).fileName()));
    const Asker asker = Asker::of(presentation);
    const QString address = QUrl::fromLocalFile(notes).toString();
    // Two permissions that look alike. After the first, clicks may open the document, but it
    // doesn't go along. After the second, the link counts as people's own, and then it does. The
    // order matters, since the second one would hide what the first one alone gives.
    for (const bool isOwn : { false, true }) {
        // Who wants no more questions hasn't chosen what the links lead to.
        isOwn ? Gate::allowLink(asker, notes) : Gate::allow(asker, Wish::OpenDocuments, address);
        EXPECT_TRUE(Gate::isAllowed(asker, Wish::OpenDocuments, address));
        const QVector<LinkedFile> all = linkedFiles(presentation);
        const auto found = std::find_if(all.begin(), all.end(), [&notes](const LinkedFile &file) { return file.path == notes; });
        ASSERT_NE(all.end(), found);
        // Nothing plays this file, so what belongsTo() asks is the wish for an own link. The
        // permission to open documents isn't among the things it looks at.
        EXPECT_EQ(isOwn, found->belongs);
    }
    for (const QString &made : { film, deck, notes })
        QFile::remove(made);
}

/// Nothing was read from it yet: its people make next month's report of an old one, and update that.
TEST_F(PackageTest, chartsAskForTheirWorkbookInTheirNewPlaceToo)
{
    write("numbers/all.xlsx", "numbers");
    drawing::AbstractShape *const chart = addChart();
    ASSERT_TRUE(chart);
    const QString workbook = program.file("numbers/all.xlsx");
    QDir().mkpath(program.file("april"));
    {
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        // No such workbook lies in `april`, and the address is a bare name. The chart is also told
        // to update by itself, because the question below is whether it may do so after the
        // presentation has moved.
        linkData(chart::chartOf(chart), "all.xlsx");
        links::setUpdatesByItself(chart, true);
    }
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("april/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    // Both links lead to the same workbook, but the first says so as people's own link and the
    // second as a guess. After the save in a new folder the first must still be offered for
    // updates, once, and the second not at all.
    const struct {
        const char *path;
        QString link;
        size_t asked;
    } cases[] = { { "may/talk.pptx", linkToFile(workbook), 1 }, { "june/talk.pptx", guessedLink(workbook), 0 } }; // the last one came with a slide of others
    for (const auto &c : cases) {
        {
            const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
            chart::chartOf(chart)->setLinkedFile(c.link);
        }
        QDir().mkpath(QFileInfo(program.file(c.path)).path());
        ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file(c.path)).get(), KVariant::missing(), 11, {}), S_OK);
        EXPECT_EQ(c.asked, KVynOleLinks(presentation).CollectAutomaticLinks(links::Kind::Chart).size()) << c.path;
        // Holds for the guess, too: it still tells where the workbook is, so people can update it
        // by hand. It just isn't updated without them.
        EXPECT_EQ(workbook, links::pathOfFile(links::fileOf(chart)));
    }
}

TEST_F(PackageTest, documentsMadeInOtherFoldersLeadToTheSameFiles)
{
    write("talk/plan.txt", "plan");
    write("elsewhere/other.txt", "other");
    addLink("plan.txt");
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("talk/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    // The order of the cases counts, since keepClickedLinks() changes the presentation itself. For
    // a document in the same folder the short address is still right and stays; the second case
    // then makes it the whole path.
    const std::pair<const char *, QString> cases[] = { { "talk", "plan.txt" }, { "elsewhere", program.file("talk/plan.txt") } };
    for (const auto &[folder, address] : cases) {
        keepClickedLinks(presentation, program.file(folder));
        QStringList links;
        // eachAddress() puts in whatever the function answers. Answering the same address leaves
        // the document as it is, so here it serves for reading. The comma first adds the address
        // to the list and then gives it back.
        eachAddress(presentation, [&links](const QString &link) { return links << link, link; });
        EXPECT_EQ(QStringList(address), links) << folder;
    }
}

/// They had it from people, whose own one goes on, or know what the next will be called.
TEST_F(PackageTest, workbooksThatCameWithASlideAreNotPeoplesOwnOfThatName)
{
    drawing::AbstractShape *const chart = addChart();
    ASSERT_TRUE(chart);
    for (const char *name : { "mail/sums.xlsx", "own/sums.xlsx", "mail/march.xlsx" })
        write(name, "numbers");
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("mail/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    KVPresentation *receiver = program.addPresentation();
    ASSERT_EQ(receiver->SaveAs(tv_bstr(program.file("own/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    // A workbook that both folders have, one by its whole path in the folder of the mail, and one
    // that nobody has yet. Each is copied over with a slide of its own, so the receiver ends up
    // with three linked charts.
    const QStringList links { QStringLiteral("sums.xlsx"), program.file("mail/march.xlsx"), QStringLiteral("april.xlsx") };
    for (const QString &link : links) {
        linkData(chart::chartOf(chart), qPrintable(link));
        links::setUpdatesByItself(chart, true);
        const auto copied = vynMimeData::copyOfPages({ presentation->coreDocument()->slides()->item(0) });
        ASSERT_EQ(pasteSlidesFromPackage(copied.get(), receiver->coreDocument(), 0, PastedDesign::Own, nullptr), S_OK);
        // Asks the sender, where the chart does update by itself. This makes sure that the chart
        // was fit for it, so that the empty list of the receiver further down says something.
        EXPECT_EQ(1u, KVynOleLinks(presentation).CollectAutomaticLinks(links::Kind::Chart).size());
    }
    // Only after the slides were pasted do people's own workbooks get the names of the other two.
    // What was decided while pasting has to hold when such a file appears later and when the one
    // in the mail is gone.
    ASSERT_TRUE(QFile::remove(program.file("mail/march.xlsx")));
    for (const char *name : { "own/march.xlsx", "own/april.xlsx" })
        write(name, "people's own");
    EXPECT_EQ(size_t(links.size()), KVynOleLinks(receiver).CollectLinks().size());
    EXPECT_TRUE(KVynOleLinks(receiver).CollectAutomaticLinks(links::Kind::Chart).empty());
    linkData(chart::chartOf(chart), "sums.xlsx");
    // Now the sender's presentation itself is saved beside people's own workbook. The chart leads
    // there then, but it has to wait for people like the pasted ones.
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("own/saved.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    EXPECT_TRUE(KVynOleLinks(presentation).CollectAutomaticLinks(links::Kind::Chart).empty());
    EXPECT_EQ(program.file("own/sums.xlsx"), links::fileOf(chart)) << "people may still update it";
}

/// People read that workbook there, and a stranger may want other cells of it.
TEST_F(PackageTest, chartsOfOthersWaitForPeopleWhateverTheirLinksSay)
{
    drawing::AbstractShape *const chart = addChart();
    ASSERT_TRUE(chart);
    for (const char *folder : { "one", "two" })
        QDir().mkpath(program.file(folder));
    QFile file(program.file("two/all.xlsx"));
    // A real workbook this time, taken from the chart itself, because the receiver is allowed to
    // read it and the link could really be updated. A few letters in a file wouldn't show whether
    // something keeps the chart from it.
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(chart::chartOf(chart)->workbook()->write()) > 0);
    file.close();
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("one/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    const QString workbook = file.fileName();
    // Two ways to write a whole path. For both, that the link is precise must not count as a sign
    // that people made it.
    for (const QString &link : { linkToFile(workbook), exactLink(workbook) }) {
        linkData(chart::chartOf(chart), qPrintable(link));
        links::setUpdatesByItself(chart, true);
        KVPresentation *receiver = program.addPresentation();
        ASSERT_EQ(receiver->SaveAs(tv_bstr(program.file("two/own.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
        tv_stdptr<IKDrawingDataMgr> data;
        receiver->coreDocument()->getDrawingDataManager(data.put());
        // The receiver may read this workbook, which people have linked there at some time. That
        // permission belongs to the file, and a pasted chart that names the same file must not
        // gain automatic updates from it.
        drawing::linkFolderOf(data->pictureStore()).allow(workbook);
        const auto copied = vynMimeData::copyOfPages({ presentation->coreDocument()->slides()->item(0) });
        ASSERT_EQ(pasteSlidesFromPackage(copied.get(), receiver->coreDocument(), 0, PastedDesign::Own, nullptr), S_OK);
        // Asked once right after pasting and again after each save, first out of the folder of the
        // workbook and then back into it. Neither the way out nor the way back may turn the chart
        // into one of people's own.
        for (const char *place : { "one/away.pptx", "two/back.pptx" }) {
            EXPECT_TRUE(KVynOleLinks(receiver).CollectAutomaticLinks(links::Kind::Chart).empty()) << qPrintable(link) << " until " << place;
            ASSERT_EQ(receiver->SaveAs(tv_bstr(program.file(place)).get(), KVariant::missing(), 11, {}), S_OK);
        }
        EXPECT_TRUE(KVynOleLinks(receiver).CollectAutomaticLinks(links::Kind::Chart).empty()) << qPrintable(link);
        const std::vector<drawing::AbstractShape *> pasted = KVynOleLinks(receiver).CollectLinks();
        ASSERT_EQ(1u, pasted.size());
        {
            KTransToolGuard step(&receiver->undo(), u"Break Link");
            EXPECT_EQ(S_OK, links::breakLink(Asker::people(), pasted[0]));
            // After the link is broken, no workbook may stay in the chart. The file has cells that
            // the chart doesn't show, and they would leave with the presentation.
            EXPECT_FALSE(chart::chartOf(pasted[0])->workbook()) << "all its cells would go along";
        }
        receiver->Close(0);
    }
}

// The next filter showed next week's figures in last week's chart.
TEST_F(PackageTest, chartsThatLeaveTheirWorkbookKeepTheirFigures)
{
    drawing::AbstractShape *const shape = addChart();
    ASSERT_TRUE(shape);
    chart::KCTChartLayer *layer = chart::chartOf(shape);
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    const auto root = layer->shown().clone();
    chart::Workbook book = chart::makeWorkbook(*root);
    // For both figures the linked workbook differs from what the chart shows, and one cell far
    // outside its range holds a word. Neither may get into the chart when the link is broken
    // without an update.
    for (const char *figure : { "4.3", "99" }) {
        book.set(QString(), 1, 1, QLatin1String(figure));
        book.set(QString(), 9, 9, QStringLiteral("salaries"));
        write("all.xlsx", book.write());
        KTransToolGuard step(&presentation->undo(), u"Break Link"); // and taken back
        linkData(layer, "all.xlsx");
        ASSERT_EQ(S_OK, links::breakLink(Asker::people(), shape));
        EXPECT_TRUE(layer->linkedFile().isEmpty());
        // Holds as well when the chart has no workbook afterwards. If it has one, that must give
        // the values shown, must not have the foreign word, and must have five rows, so row 9 with
        // that word isn't there.
        EXPECT_FALSE(layer->workbook() && chart::hasOtherValues(layer->shown(), *layer->workbook())) << figure;
        EXPECT_FALSE(layer->workbook() && layer->workbook()->write().contains("salaries")) << "cells that nobody sees";
        EXPECT_TRUE(!layer->workbook() || layer->workbook()->rowCount() == 5);
    }
}

/// A stranger's chart may name people's own workbook, once his presentation lies beside it.
TEST_F(PackageTest, chartsReadWorkbooksBesideThemWhenPeopleAgree)
{
    drawing::AbstractShape *const shape = addChart();
    ASSERT_TRUE(shape);
    chart::KCTChartLayer *layer = chart::chartOf(shape);
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    chart::Workbook book = *layer->workbook();
    book.set(QString(), 1, 1, 99.);
    write("all.xlsx", book.write());
    linkData(layer, "all.xlsx");
    // No comes first, as after a yes the chart would already show the new figure. The chart asks
    // as the presentation and not as people, so there is a question for the prepared answer. Only
    // the yes may bring the 99 from the workbook into the first value.
    for (const bool isAgreed : { false, true }) {
        prepareTestAnswers({ isAgreed ? AnswerYes : AnswerNo });
        KVynOleLinks(presentation).Update(Asker::of(presentation), { shape });
        EXPECT_EQ(isAgreed, layer->source()->groups[0].series[0].values[0] == 99);
    }
    // Clears what is prepared, so that no answer is left over for a question in another test.
    prepareTestAnswers({});
}

TEST_F(PackageTest, linkedChartsTakeTheOnlySheetOrSayThatTheirFiguresAreGone)
{
    drawing::AbstractShape *const shape = addChart();
    ASSERT_TRUE(shape);
    chart::KCTChartLayer *layer = chart::chartOf(shape);
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    chart::Workbook book = *layer->workbook();
    book.set(QString(), 1, 1, 99.);
    write("all.xlsx", book.write());
    // The workbook has one sheet, and the chart names others. In the first case all references
    // name the same missing sheet, so the only one there can be meant: 99 comes in. In the second
    // the columns name two different missing sheets, and nothing is taken: 3.2 stays. In the third
    // just column C misses its sheet, so the first series gets its 99, and the answer still says
    // that a part is missing.
    const struct {
        const char *column, *sheet, *others; ///< that sheet and those of the other columns
        HRESULT result;
        double first;
    } cases[] = { { "$A", "Week1!", "Week1!", S_OK, 99 }, { "$A", "Names!", "Week1!", LinkedPartMissing, 3.2 }, { "$C", "Plan!", "Sheet1!", LinkedPartMissing, 99 } };
    for (const auto &c : cases) {
        KTransToolGuard step(&presentation->undo(), u"Link"); // and taken back
        linkData(layer, "all.xlsx");
        // Works in two steps: first the references to the column of the case, then whatever still
        // says Sheet1. For the second case, $A becomes Names! and the rest Week1!. In the third
        // the second step replaces Sheet1 by itself and so changes nothing.
        layer->setMarkup(QByteArray(layer->markup()).replace(QByteArray("Sheet1!") + c.column, QByteArray(c.sheet) + c.column).replace("Sheet1!", c.others));
        EXPECT_EQ(c.result, KVynOleLinks(presentation).UpdateLink(Asker::people(), shape, ObjectPicture::AtOnce));
        EXPECT_EQ(c.first, layer->source()->groups[0].series[0].values[0]) << c.sheet;
        // The second series has 2.1 before the update and in the workbook, so this shows that it
        // isn't lost when its sheet is missing, as in the third case.
        EXPECT_EQ(2.1, layer->source()->groups[0].series[1].values[0]) << c.sheet;
        ASSERT_EQ(S_OK, links::breakLink(Asker::people(), shape));
    }
}

// Slides of others reach a presentation in two ways, inserted from the file and pasted. In both,
// links to local files must still lead to them, while the file that is written tells people's
// folder just where the address had said it before.
TEST_F(PackageTest, slidesTakeTheirLinksAlong)
{
    placesOf(presentation)->setMadeHere(false); // others sent it
    write("one/notes.txt", "text");
    addLink("notes.txt");
    addLink("file:///I:/Talks/notes.txt"); // where it lay before somebody took both along
    const QString file = program.file("one/talk.pptx"), whole = program.file("one/notes.txt");
    addLink(qPrintable(whole));
    // Addresses that mean the same on any computer. They must come over letter by letter, also the
    // one that has no scheme and could be taken for a file name.
    const QStringList outside { "mailto:info@firm.example", "tel:+4930123", "http://firm.example/", "www.firm.example" };
    for (const QString &address : outside)
        addLink(qPrintable(address));
    ASSERT_EQ(presentation->SaveAs(tv_bstr(file).get(), KVariant::missing(), 11, {}), S_OK);
    KVPresentation *receiver = program.addPresentation();
    tv_stdptr<vynoldapi::Slides> slides;
    forScripts(receiver)->get_Slides(slides.put());
    EXPECT_EQ(slides->InsertFromFile(tv_bstr(file).get(), 1, 1, -1, nullptr), S_OK);
    const auto copied = vynMimeData::copyOfPages({ presentation->coreDocument()->slides()->item(0) });
    EXPECT_EQ(pasteSlidesFromPackage(copied.get(), receiver->coreDocument(), 0, PastedDesign::Usual, nullptr), S_OK);
    ASSERT_EQ(receiver->SaveAs(tv_bstr(program.file("other.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    // Each round looks at the first slide of the saved file, then removes it and saves again. The
    // pasted slide stands before the inserted one, which is why the first round speaks of the
    // pasted one.
    for (int i = 0; i < 2; ++i) {
        // The short name, the path on a drive of another computer and the whole path all end at
        // the same file here. For the second it is the name at its end that is found beside the
        // presentation it came with.
        EXPECT_EQ(targets(program.file("other.pptx")).mid(0, 3), QStringList({ whole, whole, whole })) << (i ? "inserted" : "pasted");
        const QStringList said = addresses(program.file("other.pptx"));
        EXPECT_EQ(outside, said.mid(3)) << "others can follow these";
        EXPECT_FALSE(said.mid(0, 2).join(' ').contains(QFileInfo(whole).path())) << "a place of people's own";
        // The third link was a whole path in the presentation that was sent, so it reveals nothing
        // new. The first two didn't contain the folder, and the check before this one makes sure
        // that they still don't.
        EXPECT_EQ(whole, pathOfLink(said.value(2))) << "others may know that place, too";
        // Exactly one of the two holds for each address: it either leads out, or is marked as one
        // that came with a guest. Local files need that mark, because the same words could mean a
        // file of the receiver.
        for (const QString &address : addresses(receiver))
            EXPECT_NE(leadsOut(address), Gate::isOfGuest(Asker::of(receiver), address)) << address.toStdString();
        receiver->coreDocument()->slides()->item(0)->remove();
        receiver->Save();
    }
}

// Their own logo lost its link when they exchanged its picture.
TEST_F(PackageTest, copiedSlidesTakeNoAddressFromPeople)
{
    write("prices.pptx", "text");
    // Kept in a variable of its own, because the loop below works with the pointer into it. The
    // bytes of a temporary would be gone by then.
    const QByteArray prices = program.file("prices.pptx").toUtf8();
    const char *own = "http://firm.example/", *other = "http://sponsor.example/";
    KVPresentation *sent = program.addPresentation();
    for (const char *address : { own, prices.constData() }) {
        addLink(address);
        // The same two addresses in both presentations. For these the receiver had the link first,
        // so the copied slide may not turn it into a guest's. The sponsor's address is just in the
        // one that is sent.
        addLink(address, sent); // as when a colleague sends their slides back
    }
    addLink(other, sent);
    ASSERT_EQ(S_OK, sent->SaveAs(tv_bstr(program.file("sent.pptx")).get(), KVariant::missing(), 11, {}));
    const auto copyTo = [&sent](KVPresentation *receiver) {
        return pasteSlidesFromPackage(vynMimeData::copyOfPages({ sent->coreDocument()->slides()->item(0) }).get(), receiver->coreDocument(), 0, PastedDesign::Usual, nullptr);
    };
    KVPresentation *next = program.addPresentation();
    ASSERT_EQ(S_OK, copyTo(next));
    EXPECT_FALSE(isGuestLink(next->coreDocument(), other)) << "made here, though among the temporary files";
    sent->Close(VARIANT_FALSE);
    QFile file(program.file("sent.pptx"));
    // One more byte at the end changes the file without harming it: it still opens, but it no
    // longer is what this program wrote. From here on it counts as coming from others, and the
    // slide is copied again under that condition.
    ASSERT_TRUE(file.open(QIODevice::Append) && file.write("x") == 1);
    file.close();
    sent = program.open(file.fileName());
    ASSERT_TRUE(sent);
    ASSERT_EQ(S_OK, copyTo(presentation));
    EXPECT_FALSE(isGuestLink(presentation->coreDocument(), own));
    EXPECT_FALSE(isGuestLink(presentation->coreDocument(), prices));
    // This address came with the slide and wasn't in the presentation before, so it is a guest's.
    // In `next`, which got the slide while its maker was still known, the same address was none.
    EXPECT_TRUE(isGuestLink(presentation->coreDocument(), other));
}

TEST_F(PackageTest, guessesOfOthersStayGuessesInAFolderBesideTheOldOne)
{
    for (const char *file : { "documents/Presentation1.pptx", "downloads/other", "desktop/other" })
        write(file, "text");
    // Goes up one folder and down again, so it names the same file from `downloads` and from
    // `desktop`. The save has nothing to adapt here, and the address stays as it is.
    const QString guess = QStringLiteral("../documents/Presentation1.pptx"); // from there it says the same
    addLink(qPrintable(guess));
    for (const char *file : { "downloads/talk.pptx", "desktop/talk.pptx" })
        ASSERT_EQ(S_OK, presentation->SaveAs(tv_bstr(program.file(file)).get(), KVariant::missing(), 11, {}));
    EXPECT_EQ(QStringList(guess), addresses(presentation));
    // That the address still fits after the move doesn't make it people's own. Nobody chose it, so
    // the mark of a guest has to survive both saves.
    EXPECT_TRUE(Gate::isOfGuest(Asker::of(presentation), guess));
}

TEST_F(PackageTest, slidesOfANewOneMadeFromATemplateDoSoToo)
{
    for (const char *name : { "one/plan.txt", "two/plan.txt" })
        write(name, "text");
    addLink("plan.txt");
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("one/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    VynOpenArgs asNew;
    asNew.untitled = true;
    // An untitled document has no file of its own and therefore no folder to start from. Its links
    // must still start at the one from which it was made, also when its slide is pasted elsewhere.
    KVPresentation *made = program.open(program.file("one/talk.pptx"), asNew);
    ASSERT_TRUE(made && !made->hasFile());
    KVPresentation *own = program.addPresentation();
    ASSERT_EQ(own->SaveAs(tv_bstr(program.file("two/own.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    const auto copied = vynMimeData::copyOfPages({ made->coreDocument()->slides()->item(0) });
    ASSERT_EQ(pasteSlidesFromPackage(copied.get(), own->coreDocument(), 0, PastedDesign::Own, nullptr), S_OK);
    ASSERT_EQ(S_OK, own->Save());
    // `two` has a plan.txt as well, right beside the receiving presentation. The link of the slide
    // has to lead to the one in `one`, where it came from.
    EXPECT_EQ(QStringList(program.file("one/plan.txt")), targets(own));
}

// A fill whose picture is a link with exactly this text. createLink() takes the name without
// looking for the file here, and no permission is noted by this helper, so a test can give a page
// whatever a file of others might say. The EXPECT marks a failure but goes on.
static drawing::Fill linkTo(KVPresentation *presentation, const QString &picture)
{
    tv_stdptr<IKDrawingDataMgr> data;
    tv_stdptr<IKBlipAtom> link;
    presentation->coreDocument()->getDrawingDataManager(data.put());
    EXPECT_EQ(S_OK, data->pictureStore()->createLink(picture, link.put()));
    drawing::Fill fill(drawing::FillPicture);
    fill.setBlip(drawing::Blip(link.get()));
    fill.setStretched(true);
    return fill;
}

/// With a picture that lies there, beside the presentation, and that nobody chose.
static drawing::Fill fillWithLink(KVPresentation *presentation, const QString &path)
{
    // The picture is real, so that a null image later means that it was refused or not found. The
    // folder must exist already. As the link is the bare file name, it fits just for a
    // presentation in that folder; tests for other ways put in another name afterwards.
    QImage red(80, 80, QImage::Format_RGB32);
    red.fill(Qt::red);
    EXPECT_TRUE(red.save(path));
    return linkTo(presentation, QFileInfo(path).fileName());
}

TEST_F(PackageTest, peoplesLinksLeadWhereTheyDidWhateverOthersCallTheirs)
{
    // The second name is a file whose folders spell a web address, with a single slash, since a
    // path can't keep two. This way the coded address of the others does lead to a file on the
    // disk, and could be confused with the real one.
    for (const char *name : { "one/plan.txt", "one/https:/www.example.org/login", "two/plan.txt" })
        write(name, "text");
    // The first two are coded so that they read like people's own links once they are decoded: %2E
    // is the dot of plan.txt, and %3A the colon after the scheme. The third is spelled exactly
    // like people's own.
    for (const char *address : { "plan%2Etxt", "https%3A//www.example.org/login", "plan.txt" })
        addLink(address);
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("one/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    const auto copied = vynMimeData::copyOfPages({ presentation->coreDocument()->slides()->item(0) });
    const QString own = program.file("two/own.pptx");
    // Both orders are tried, because whichever link comes first might decide what the same words
    // mean for the other. The slide of the others goes behind the first one, so the first slide is
    // people's own in both.
    for (const bool isThereBefore : { true, false }) {
        presentation = program.addPresentation();
        const auto addOwn = [this] {
            for (const char *address : { "plan.txt", "https://www.example.org/login" })
                addLink(address);
        };
        if (isThereBefore)
            addOwn();
        ASSERT_EQ(presentation->SaveAs(tv_bstr(own).get(), KVariant::missing(), 11, {}), S_OK);
        ASSERT_EQ(pasteSlidesFromPackage(copied.get(), presentation->coreDocument(), 1, PastedDesign::Own, nullptr), S_OK);
        if (!isThereBefore)
            addOwn();
        ASSERT_EQ(S_OK, presentation->Save());
        presentation->Close(VARIANT_FALSE);
        KVPresentation *opened = program.open(own);
        // people's plan.txt must lead to the one in `two`, though the pasted slide means another
        // file by the same word, and the web address must stay one although a file can be read
        // from it. Both are read from the file after everything was closed.
        EXPECT_EQ(program.file("two/plan.txt"), targets(opened).value(0)) << isThereBefore;
        EXPECT_EQ("https://www.example.org/login", Gate::targetOf(Asker::of(opened), addresses(opened).value(1)).toString()) << isThereBefore;
        opened->Close(VARIANT_FALSE);
    }
}

/// Colleagues on the same share open them, and other programs.
TEST_F(PackageTest, linksOfPeoplesOwnSayWhereTheyLead)
{
    // Keeps the former value because the variable belongs to the whole process. The test's folder
    // usually lies among the temporary files; with TMPDIR set to a folder within it, the rest of
    // it counts as a place where people keep their work.
    const QByteArray usual = qgetenv("TMPDIR");
    ASSERT_TRUE(QDir().mkpath(program.file("temporary")) && QDir().mkpath(program.file("two")));
    qputenv("TMPDIR", QFile::encodeName(program.file("temporary"))); // there, all came from others
    write("one/plan.txt", "text");
    write("one/photo.png", "picture");
    addLink("plan.txt");
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("one/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    {
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        // Set after the presentation has its place in `one`, so the bare name fits the photo
        // beside it. The background isn't a shape, and hence its link isn't among the hyperlinks
        // that addresses() reads.
        presentation->coreDocument()->slides()->item(0)->getBackground(1)->setFill(fillWithLink(presentation, program.file("one/photo.png")));
    }
    KVPresentation *receiver = program.addPresentation();
    ASSERT_EQ(receiver->SaveAs(tv_bstr(program.file("two/report.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    const auto copied = vynMimeData::copyOfPages({ presentation->coreDocument()->slides()->item(0) });
    prepareTestAnswers({ int(AnswerYes) }); // the photo comes along
    ASSERT_EQ(pasteSlidesFromPackage(copied.get(), receiver->coreDocument(), 0, PastedDesign::Own, nullptr), S_OK);
    ASSERT_EQ(S_OK, receiver->Save());
    QStringList links;
    eachAddress(receiver, [&links](const QString &link) { return links << link, link; });
    EXPECT_TRUE(links.join(' ').contains("one/photo.png")) << links.join(' ').toStdString();
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("two/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    // An empty value means that the variable wasn't set, or was set to nothing; both end as not
    // set. This comes before the last checks, which just read what the two documents already have.
    usual.isEmpty() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", usual);
    // Here the address has to say the way. In presentationsThatMoveFindTheirFilesAgain the folder
    // lies among temporary files, and the address stayed a bare name. What a link may tell thus
    // depends on where the presentation came from.
    for (KVPresentation *own : { receiver, presentation })
        EXPECT_TRUE(addresses(own).value(0).endsWith("one/plan.txt")) << addresses(own).join(' ').toStdString();
}

/// All reports go on a stick, and are shown at another computer.
TEST_F(PackageTest, picturesOfAFolderBesideAreFoundWhereBothGo)
{
    const QByteArray usual = qgetenv("TMPDIR");
    ASSERT_TRUE(QDir().mkpath(program.file("temporary")) && QDir().mkpath(program.file("Reports/November/photos")) && QDir().mkpath(program.file("Reports/December")));
    qputenv("TMPDIR", QFile::encodeName(program.file("temporary"))); // there, all came from others
    const QString truck = program.file("Reports/November/photos/truck.png"), next = program.file("Reports/December/talk.pptx");
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("Reports/November/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    const auto picture = [](KVPresentation *of) { return of->coreDocument()->slides()->item(0)->getBackground(1)->fill().blip().blipAtom(); };
    {
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        presentation->coreDocument()->slides()->item(0)->getBackground(1)->setFill(fillWithLink(presentation, truck));
        // fillWithLink() leaves the bare name, but the photo lies a folder below the talk. The
        // link is given its full way from there, since that is what the save has to adapt.
        picture(presentation)->setFileName(QStringLiteral("photos/truck.png"));
    }
    ASSERT_EQ(presentation->SaveAs(tv_bstr(next).get(), KVariant::missing(), 11, {}), S_OK);
    // From December, the way goes up to Reports and down into November. It names nothing above
    // Reports, so the whole folder can be put on a stick and the link still fits.
    EXPECT_EQ("../November/photos/truck.png", picture(presentation)->fileName());
    EXPECT_FALSE(picture(presentation)->image().isNull());
    presentation->Close(VARIANT_FALSE);
    // Opened anew to see what the file itself holds. The picture must have the same name and load
    // through it.
    KVPresentation *opened = program.open(next);
    ASSERT_TRUE(opened);
    EXPECT_EQ("../November/photos/truck.png", picture(opened)->fileName());
    EXPECT_FALSE(picture(opened)->image().isNull());
    usual.isEmpty() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", usual);
}

/// An exact link is found on no other computer.
TEST_F(PackageTest, picturesBelowTheFolderOfEverythingAreNoOthersOfTheirName)
{
    const QString link = QStringLiteral("vyn-truck.png"), photo = program.file("vyn-truck.png");
    write("vyn-truck.png", "photo");
    write("other/vyn-truck.png", "another");
    // The file lies below the folder moved to, and the result is its whole path in plain form. For
    // the folder `other`, which has a picture of the same name, the link becomes an exact one, so
    // that it can't be taken for that picture.
    EXPECT_EQ(photo.toStdString(), movedSource(link, photo, program.folder.path(), QDir::tempPath(), Moving::Document).toStdString());
    EXPECT_TRUE(isExactLink(movedSource(link, photo, program.folder.path(), program.file("other"), Moving::Document)));
}

/// People keep what others sent them in folders of their own.
TEST_F(PackageTest, linksThatNobodyChoseTellOfNoFolder)
{
    addLink("more.pptx");
    QDir().mkpath(program.file("Clients/Acme"));
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("Clients/Acme/offer.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    {
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        // A link on the background in addition to the one on a shape. Both lead nowhere, and they
        // are treated by different code when a slide is copied, so both must be kept from naming
        // the client's folder.
        presentation->coreDocument()->slides()->item(0)->getBackground(1)->setFill(linkTo(presentation, QStringLiteral("logo.png")));
    }
    KVPresentation *receiver = program.addPresentation();
    ASSERT_EQ(receiver->SaveAs(tv_bstr(program.file("talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    const auto copied = vynMimeData::copyOfPages({ presentation->coreDocument()->slides()->item(0) });
    ASSERT_EQ(pasteSlidesFromPackage(copied.get(), receiver->coreDocument(), 0, PastedDesign::Own, nullptr), S_OK);
    ASSERT_EQ(S_OK, receiver->Save());
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("saved.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    // Written only now. During the copy and the save the name led nowhere, so nothing could be
    // noted about it; now it fits both saved files, and it must not go along with either.
    write("more.pptx", "people's own");
    for (const char *name : { "talk.pptx", "saved.pptx" }) {
        QStringList links;
        KVPresentation *opened = program.open(program.file(name));
        for (const LinkedFile &file : linkedFiles(opened))
            EXPECT_FALSE(file.belongs) << name << " takes " << file.path.toStdString();
        eachAddress(opened, [&links](const QString &link) { return links << link, link; });
        // Makes sure that both links are still there. If one had been dropped, the check that no
        // folder is named would pass for the wrong reason.
        EXPECT_EQ(2, links.size()) << name;
        EXPECT_FALSE(links.join(' ').contains("Acme")) << links.join(' ').toStdString();
    }
}

TEST_F(PackageTest, copiedSlidesTellNoFolderByWhatIsNowhere)
{
    for (const char *address : { "form.pptx", "later.pptx" })
        addLink(address);
    const QByteArray usual = qgetenv("TMPDIR");
    ASSERT_TRUE(QDir().mkpath(program.file("temporary")) && QDir().mkpath(program.file("Divorce")));
    // The presentation must lie outside the temporary files, as in other tests with this variable.
    // What the links say when copied may depend on that, and here they must not name the folder
    // even so.
    qputenv("TMPDIR", QFile::encodeName(program.file("temporary"))); // there, all came from others
    ASSERT_EQ(S_OK, presentation->SaveAs(tv_bstr(program.file("Divorce/form.pptx")).get(), KVariant::missing(), 11, {}));
    {
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        presentation->coreDocument()->slides()->item(0)->getBackground(1)->setFill(linkTo(presentation, QStringLiteral("logo.png")));
    }
    const auto copied = vynMimeData::copyOfPages({ presentation->coreDocument()->slides()->item(0) });
    KVPresentation *receiver = program.addPresentation();
    ASSERT_EQ(S_OK, pasteSlidesFromPackage(copied.get(), receiver->coreDocument(), 0, PastedDesign::Own, nullptr));
    QStringList links;
    eachAddress(receiver, [&links](const QString &link) { return links << link, link; });
    // Two links on shapes and one on the background. The receiver has no file yet, so what is
    // checked is what pasting itself wrote into the addresses, before a save could change them.
    EXPECT_EQ(3, links.size());
    EXPECT_FALSE(links.join(' ').contains("Divorce")) << links.join(' ').toStdString();
    usual.isEmpty() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", usual);
}

/// A stranger may have guessed which workbook or photo people link to themselves.
TEST_F(PackageTest, whatPeopleChoseComesAlongWithTheirOwnLinksOnly)
{
    QDir().mkpath(program.file("one"));
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("one/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    const QString photo = program.file("two/photo.png"), workbook = program.file("two/sums.xlsx");
    write("two/sums.xlsx", "numbers");
    {
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        // The slide and the page that it follows get one guess each. The fills are made from real
        // pictures and then renamed, so that the links go from `one` to the photo and the workbook
        // in `two`. A workbook as a picture is nothing that people would see, but a file could
        // claim it.
        ISlide *page = presentation->coreDocument()->slides()->item(0);
        page->getBackground(1)->setFill(fillWithLink(presentation, photo));
        page->getFollowedSlide()->getBackground(1)->setFill(fillWithLink(presentation, program.file("one/beside.png")));
        page->getBackground(1)->fill().blip().blipAtom()->setFileName(QStringLiteral("../two/photo.png"));
        page->getFollowedSlide()->getBackground(1)->fill().blip().blipAtom()->setFileName(QStringLiteral("../two/sums.xlsx"));
    }
    KVPresentation *receiver = program.addPresentation();
    ASSERT_EQ(receiver->SaveAs(tv_bstr(program.file("two/report.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    // Allowed by the file alone, without a link. That stands for a receiver whose own pages use
    // these files, and the guesses must gain nothing from it.
    for (const QString &file : { photo, workbook })
        placesOf(receiver)->allow(file);
    const auto guessed = vynMimeData::copyOfPages({ presentation->coreDocument()->slides()->item(0) });
    ASSERT_EQ(pasteSlidesFromPackage(guessed.get(), receiver->coreDocument(), 0, PastedDesign::Own, nullptr), S_OK);
    // The second copy starts from the receiver, where the files are allowed. This is the step at
    // which a picture could slip into a presentation that is then sent to others.
    const auto copied = vynMimeData::copyOfPages({ receiver->coreDocument()->slides()->item(0) });
    KVPresentation *mail = program.addPresentation();
    ASSERT_EQ(pasteSlidesFromPackage(copied.get(), mail->coreDocument(), 0, PastedDesign::Own, nullptr), S_OK);
    ASSERT_EQ(mail->SaveAs(tv_bstr(program.file("mail.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    // Reads the names of the parts in the written file. A stored picture would have a part in a
    // media folder, whether or not a page shows it.
    const QStringList parts = opc::Package::open(program.file("mail.pptx"))->partNames();
    EXPECT_FALSE(parts.join(' ').contains("/media/")) << parts.join(' ').toStdString();
}

/// A stranger's slide may have guessed what lies beside the presentation into which people copy it.
TEST_F(PackageTest, copiedPicturesShowWhatTheyShowed)
{
    QImage red(10, 10, QImage::Format_RGB32);
    red.fill(Qt::red);
    for (const char *folder : { "one", "two" })
        QDir().mkpath(program.file(folder));
    const QString seen = program.file("one/seen.png"), secret = program.file("two/secret.png");
    ASSERT_TRUE(red.save(seen) && red.save(secret));
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("one/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    KVPresentation *receiver = program.addPresentation();
    ASSERT_EQ(receiver->ensureFirstSlide(), S_OK);
    ASSERT_EQ(receiver->SaveAs(tv_bstr(program.file("two/own.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> shape;
    slide(presentation)->get_Shapes(shapes.put());
    ASSERT_EQ(shapes->AddPicture(tv_bstr(seen).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, shape.put()), S_OK);
    drawing::AbstractShape *picture = getCoreShapeOfApiShape(shape.get());
    ShapeList added;
    const auto isShown = [&] { return !drawing::pictureOf(added[0]).blip().blipAtom()->image().isNull(); };
    // Three spellings lead to, or pretend to lead to, what lies beside the receiver, and one names
    // a file that isn't there. Those for seen.png are allowed before copying, as the sender had
    // seen it. The receiver must show exactly those.
    for (const QString &link : { seen, QStringLiteral("seen.png"), QStringLiteral("secret.png"), QStringLiteral("../two/secret.png"), program.file("one/secret.png"), secret }) {
        drawing::pictureOf(picture).blip().blipAtom()->setFileName(link);
        if (!link.contains("secret"))
            placesOf(presentation)->allowLink(link, seen);
        const auto copied = vynMimeData::copyOfShapes({ picture });
        added.clear();
        ASSERT_EQ(pasteOntoPage(copied.get(), receiver->coreDocument()->slides()->item(0)->getShapeTree(), {}, &added), S_OK);
        EXPECT_EQ(isShown(), !link.contains("secret")) << qPrintable(link);
    }
    // The last pasted picture is the one with the whole path of the secret one. When people ask
    // for the update themselves, that is their word, and it is shown.
    EXPECT_EQ(KVynOleLinks(receiver).UpdateLink(Asker::people(), added[0], ObjectPicture::AtOnce), S_OK);
    EXPECT_TRUE(isShown()) << "when people load it";
    ASSERT_TRUE(red.save(program.file("one/beside.png")));
    // No is first, then yes, then a round in which no question is expected. The answer yes holds
    // on, so in the third round the picture is shown and `question` stays empty. No doesn't hold
    // on, or the second round couldn't ask.
    for (const int answer : { int(AnswerNo), int(AnswerYes), 0 }) { // asked once
        QString question;
        const QVariant reply = QVariant::fromValue<KDialogScript>([&](QDialog *dialog) {
            // Takes out the zero-width spaces before the text is compared. They can stand within a
            // long path to let it break, and the search for the path would then fail.
            question = qobject_cast<QMessageBox *>(dialog)->text().remove(QChar(0x200B));
            qobject_cast<QMessageBox *>(dialog)->button(answer == AnswerYes ? QMessageBox::Yes : QMessageBox::No)->click();
        });
        prepareTestAnswers({ reply });
        drawing::pictureOf(picture).blip().blipAtom()->setFileName(QStringLiteral("beside.png"));
        const auto copied = vynMimeData::copyOfShapes({ picture });
        added.clear();
        ASSERT_EQ(pasteOntoPage(copied.get(), receiver->coreDocument()->slides()->item(0)->getShapeTree(), {}, &added), S_OK);
        EXPECT_EQ(answer != AnswerNo, isShown()) << "others may lie beside a stranger's slide";
        EXPECT_EQ(answer != 0, question.contains(program.file("one/beside.png"))) << question.toStdString();
    }
    prepareTestAnswers({});
    drawing::pictureOf(picture).blip().blipAtom()->setFileName(secret);
    const auto guess = vynMimeData::copyOfShapes({ picture });
    added.clear();
    ASSERT_EQ(pasteOntoPage(guess.get(), receiver->coreDocument()->slides()->item(0)->getShapeTree(), {}, &added), S_OK);
    // The pasted picture has no source, so not even an unseen copy came with it. Whether it is
    // shown is a separate matter: bytes that travel unseen could be sent on.
    EXPECT_FALSE(drawing::pictureOf(added[0]).blip().blipAtom()->source()) << "a stranger's guess brings no copy of what only the receiver may read";

    // Another program may say that its slides come from any folder.
    drawing::pictureOf(picture).blip().blipAtom()->setFileName(seen);
    const auto copied = vynMimeData::copyOfShapes({ picture });
    // The same formats with the same bytes, but in a plain QMimeData. What the program knows about
    // a copy that it made itself is lost in this way, and what remains is what another program
    // could have put there. So even the picture that was allowed isn't shown.
    QMimeData told;
    for (const QString &type : copied->QMimeData::formats())
        told.setData(type, copied->data(type));
    added.clear();
    ASSERT_EQ(pasteOntoPage(&told, receiver->coreDocument()->slides()->item(0)->getShapeTree(), {}, &added), S_OK);
    EXPECT_FALSE(isShown());
}

/// Films and objects of shapes that came in several forms are written back in all of them, and pictures with the styles of tables.
TEST_F(PackageTest, whatIsKeptAsItCameGoesOnLeadingToTheSameFile)
{
    write("one/own.wav", "sound");
    write("two/own.wav", "another");
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("one/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    // The permission goes by the link as spelled and the file in `one`. `two` has a file of the
    // same name, and after the save there the bare name would mean that one.
    placesOf(presentation)->allowLink("own.wav", program.file("one/own.wav"));
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> made;
    slide(presentation)->get_Shapes(shapes.put());
    ASSERT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(1), 10, 10, 50, 50, made.put()));
    drawing::AbstractShape *shape = getCoreShapeOfApiShape(made.get());
    // The owner and the style name stand for parts that are kept as they came, since nothing here
    // understands them. Their links aren't on any shape that the program knows, and a save still
    // has to adapt them.
    const QString owner = QStringLiteral("alternate#rId2"), types = QStringLiteral("http://schemas.openxmlformats.org/officeDocument/2006/relationships/");
    const std::pair<const char *, const char *> cases[] = { { "video", "own.wav" }, { "oleObject", "own.wav!3" } };
    const QString style = QStringLiteral("relationships#rId9#rId1");
    zav::KDTDAtom *const document = presentation->coreDocument()->getRecord();
    {
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        zav::RawParts parts;
        for (const auto &[type, link] : cases)
            parts.append({ owner, types + QLatin1String(type), {}, zbase::byteSource(link), true });
        shape->setRawParts(parts);
        // The list is used twice. The shape gets a new one with just the two links, while the
        // document's own is extended, because it already may have parts that mustn't be lost.
        parts = document->rawParts();
        parts.append({ style, types + QLatin1String("image"), {}, zbase::byteSource("own.wav"), true });
        document->setRawParts(parts);
    }
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("two/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    for (const auto &[type, link] : cases) {
        // The links are read from the open document after the save. They must name the folder
        // `one` now, and for the object what comes after the exclamation mark has to stay: it says
        // which part of the file is meant.
        const QByteArray now = shape->rawParts().find(owner, types + QLatin1String(type))->bytes->read();
        EXPECT_TRUE(now.contains(QByteArray("one/") + link)) << now.toStdString();
    }
    EXPECT_TRUE(document->rawParts().find(style, types + QLatin1String("image"))->bytes->read().contains("one/own.wav"));
}

TEST_F(PackageTest, presentationsShowWhatTheyDidUnderAnotherName)
{
    ASSERT_TRUE(QDir().mkpath(program.file("one")) && QDir().mkpath(program.file("two")));
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("one/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    {
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        presentation->coreDocument()->slides()->item(0)->getBackground(1)->setFill(fillWithLink(presentation, program.file("one/own.png")));
    }
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("two/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    presentation->Close(VARIANT_FALSE);
    // Waits for work in the pool and lets pending events run before the file gets another name.
    // Something may still be noted about the presentation after it is closed, and the rename must
    // not come in between.
    zavlite::KThreadPool::globalInstance()->finish(10000);
    QCoreApplication::processEvents();
    // Renamed from outside, so the program isn't told. What it knows about the links of this
    // presentation has to be found again without the old name, or the picture would stay hidden.
    ASSERT_TRUE(QFile::rename(program.file("two/talk.pptx"), program.file("two/final.pptx")));
    presentation = program.open(program.file("two/final.pptx"));
    ASSERT_TRUE(presentation);
    tv_stdptr<IKDrawingDataMgr> data;
    presentation->coreDocument()->getDrawingDataManager(data.put());
    const auto pictures = drawing::linkedPictures(data->pictureStore());
    ASSERT_EQ(1u, pictures.size());
    EXPECT_FALSE(pictures.front()->image().isNull()) << pictures.front()->fileName().toStdString();
}

TEST_F(PackageTest, presentationsThatPeopleRenameTakeTheirLinkedFilesAlong)
{
    const HomeOfPeople people;
    const QString home = QDir::homePath(), photo = home + QStringLiteral("/Pictures/photo.png"), sound = home + QStringLiteral("/Pictures/sound.wav"), talk = home + QStringLiteral("/Talks/talk.pptx");
    QImage red(10, 10, QImage::Format_RGB32);
    red.fill(Qt::red);
    ASSERT_TRUE(QDir().mkpath(home + QStringLiteral("/Pictures")) && QDir().mkpath(home + QStringLiteral("/Talks")) && red.save(photo));
    QFile file(sound);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(silence()) > 0 && file.flush());
    ASSERT_EQ(S_OK, shapesOf(presentation)->AddPicture(tv_bstr(photo).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, nullptr));
    // One linked picture and one linked sound, both from a folder that isn't the one of the talk.
    // So they can't belong because they lie beside it; it takes the choice that people made when
    // they put them in.
    ASSERT_EQ(S_OK, shapesOf(presentation)->AddMediaObject(tv_bstr(sound).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, tv_stdptr<vynoldapi::Shape>().put()));
    ASSERT_EQ(S_OK, presentation->SaveAs(tv_bstr(talk).get(), KVariant::missing(), 11, {}));
    presentation->Close(VARIANT_FALSE);
    zavlite::KThreadPool::globalInstance()->finish(10000);
    QCoreApplication::processEvents();
    ASSERT_TRUE(QFile::rename(talk, home + QStringLiteral("/Talks/final.pptx")));
    // Closed, renamed and opened under its new name before it is asked. Both files must still be
    // ticked, which means that the choice was found again for the renamed file.
    const QVector<LinkedFile> files = linkedFiles(program.open(home + QStringLiteral("/Talks/final.pptx")));
    EXPECT_EQ(2, files.size());
    for (const LinkedFile &each : files)
        EXPECT_TRUE(each.belongs) << each.path.toStdString();
}

/// A colleague's photo is missing, and people's own is called the same.
TEST_F(PackageTest, linkedPicturesStayWhereAnotherLinkHasTheirName)
{
    const HomeOfPeople people;
    const QString home = QDir::homePath(), photo = home + QStringLiteral("/Documents/photo.png"), sent = home + QStringLiteral("/Desktop/talk.pptx");
    QImage red(10, 10, QImage::Format_RGB32);
    red.fill(Qt::red);
    ASSERT_TRUE(QDir().mkpath(home + QStringLiteral("/Documents")) && QDir().mkpath(home + QStringLiteral("/Desktop")) && red.save(photo));
    {
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        // The link is set before the presentation is sent, and there is no photo.png beside it on
        // the desktop. It stays without a picture there, and that has to remain so when the talk
        // moves next to a photo of that name.
        presentation->coreDocument()->slides()->item(0)->getBackground(1)->setFill(linkTo(presentation, QStringLiteral("photo.png")));
    }
    ASSERT_EQ(S_OK, presentation->writeCopy(sent, FormatPptx));
    // Done for two file formats, since each writes its links in its own way. The talk is opened
    // anew from the sent file in each round, so the second one knows nothing of the first.
    for (const char *kind : { "pptx", "ppt" }) {
        const QString kept = home + QStringLiteral("/Documents/talk.") + QLatin1String(kind);
        KVPresentation *talk = program.open(sent);
        ASSERT_EQ(S_OK, shapesOf(talk)->AddPicture(tv_bstr(photo).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, nullptr));
        ASSERT_EQ(S_OK, talk->SaveAs(tv_bstr(kept).get(), KVariant::missing(), ScriptTypeByName, {}));
        talk->Close(VARIANT_FALSE);
        talk = program.open(kept);
        // Just the picture that people put in is found here. The other one is the background of
        // the slide and not a shape, so it is looked at separately.
        const std::vector<drawing::AbstractShape *> linked = KVynOleLinks(talk).CollectLinks();
        ASSERT_EQ(1u, linked.size());
        EXPECT_FALSE(drawing::pictureOf(linked[0]).blip().blipAtom()->image().isNull()) << kind;
        // Both links may now be spelled photo.png in a folder that has one. People's own is shown
        // and the colleague's isn't, so the two must be told apart by something other than the
        // name.
        EXPECT_TRUE(talk->coreDocument()->slides()->item(0)->getBackground(1)->fill().blip().blipAtom()->image().isNull()) << kind;
        talk->Close(VARIANT_FALSE);
    }
}

/// The maker of its template may have guessed what people have there.
TEST_F(PackageTest, recoveredWorkThatWasNeverSavedShowsNothingOfItsNewPlace)
{
    const auto picture = [](KVPresentation *shown) {
        tv_stdptr<IKDrawingDataMgr> data;
        shown->coreDocument()->getDrawingDataManager(data.put());
        return drawing::linkedPictures(data->pictureStore()).front();
    };
    ASSERT_TRUE(QDir().mkpath(program.file("one")));
    {
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        presentation->coreDocument()->slides()->item(0)->getBackground(1)->setFill(fillWithLink(presentation, program.file("one/own.png")));
    }
    picture(presentation)->setFileName("own.png");
    // The name is built as the program builds it for work that is recovered, in its own folder for
    // that. Such a file stands for a document that had no place yet, and its bare link was never
    // chosen by anybody.
    const QString lost = backup::nameFor(program.application->autoRecoverFolder(), "Presentation7", ".pptx");
    ASSERT_EQ(S_OK, presentation->writeCopy(lost, FormatPptx));
    presentation->Close(VARIANT_FALSE);
    presentation = program.open(lost);
    ASSERT_TRUE(presentation);
    // Saved exactly where own.png lies. From now on the name fits, and the picture would appear if
    // the new folder alone decided about it.
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("one/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    presentation->Close(VARIANT_FALSE);
    presentation = program.open(program.file("one/talk.pptx"));
    ASSERT_TRUE(presentation);
    EXPECT_TRUE(picture(presentation)->image().isNull());
}

/// Its links name the first folder, which is still there.
TEST_F(PackageTest, copiedFoldersShowTheirPicturesWhereverTheyAreSaved)
{
    for (const char *folder : { "one", "copy", "two" })
        ASSERT_TRUE(QDir().mkpath(program.file(folder)));
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("copy/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    {
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        // The presentation lies in `copy`, but the picture is made in `one`. After that it is also
        // copied beside the talk, as if somebody had copied the whole folder, and the link is set
        // to the whole path in the first folder.
        presentation->coreDocument()->slides()->item(0)->getBackground(1)->setFill(fillWithLink(presentation, program.file("one/own.png")));
    }
    ASSERT_TRUE(QFile::copy(program.file("one/own.png"), program.file("copy/own.png")));
    const auto picture = [&] {
        tv_stdptr<IKDrawingDataMgr> data;
        presentation->coreDocument()->getDrawingDataManager(data.put());
        return drawing::linkedPictures(data->pictureStore()).front();
    };
    const auto isShown = [&] { return !picture()->image().isNull(); };
    picture()->setFileName(program.file("one/own.png"));
    EXPECT_TRUE(isShown());
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("two/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    // Asked after the save and once more after closing and opening, since the first could still be
    // the image in memory. `two` has no picture at all, so the link has to lead back to one of the
    // others.
    EXPECT_TRUE(isShown());
    presentation->Close(VARIANT_FALSE);
    presentation = program.open(program.file("two/talk.pptx"));
    ASSERT_TRUE(presentation);
    EXPECT_TRUE(isShown());
}

/// Nobody sees what a stranger's slide hides, or its layout: whoever copies it would send people's own files along.
TEST_F(PackageTest, slidesBringPicturesBesideTheirFileOnlyWhenPeopleAgree)
{
    const HomeOfPeople people;
    ASSERT_TRUE(QDir().mkpath(program.file("one")));
    const QString talk = program.file("one/talk.pptx");
    ASSERT_EQ(presentation->SaveAs(tv_bstr(talk).get(), KVariant::missing(), 11, {}), S_OK);
    {
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        ISlide *page = presentation->coreDocument()->slides()->item(0);
        // One picture on the slide and one on the page that it follows, which people don't see as
        // part of the slide they copy. Both names must stand in the question.
        page->getBackground(1)->setFill(fillWithLink(presentation, program.file("one/passport.png")));
        page->getFollowedSlide()->getBackground(1)->setFill(fillWithLink(presentation, program.file("one/diary.png")));
    }
    ASSERT_EQ(S_OK, presentation->Save());
    // Copied before the presentation is closed, and pasted several times after that. The copy has
    // to bring along where its links started.
    const auto copied = vynMimeData::copyOfPages({ presentation->coreDocument()->slides()->item(0) });
    tv_stdptr<IKDrawingDataMgr> data;
    program.addPresentation()->coreDocument()->getDrawingDataManager(data.put());
    // Takes a picture over to another document without any slide, as when a fill is applied there.
    // No question can be asked on that way, so the link must not name the folder.
    const auto painted = drawing::pictureFor(data->pictureStore(), presentation->coreDocument()->slides()->item(0)->getBackground(1)->fill().blip().blipAtom());
    EXPECT_FALSE(painted->fileName().contains("/one/")) << "formats that people take over ask for nothing: " << painted->fileName().toStdString();
    presentation->Close(VARIANT_TRUE);
    int number = 0;
    // Three answers, each for an inserted and a pasted slide. With no, both ask. With yes, the
    // inserted one asks and the pasted one no longer does. In the last rounds nobody is asked,
    // because the yes is still known.
    for (const int answer : { int(AnswerNo), int(AnswerYes), 0 }) { // asked once
        for (const bool isPasted : { false, true }) {
            QStringList questions;
            const QVariant reply = QVariant::fromValue<KDialogScript>([&](QDialog *dialog) {
                auto *box = qobject_cast<QMessageBox *>(dialog);
                questions.append(box->text().remove(QChar(0x200B)));
                box->button(answer == AnswerYes ? QMessageBox::Yes : QMessageBox::No)->click();
            });
            // Two replies, though one question at most is expected. If there were one question for
            // each picture, the second would be answered as well and be counted, and the check
            // would tell.
            prepareTestAnswers({ reply, reply });
            KVPresentation *receiver = program.addPresentation();
            tv_stdptr<vynoldapi::Slides> slides;
            forScripts(receiver)->get_Slides(slides.put());
            const HRESULT hr = isPasted ? pasteSlidesFromPackage(copied.get(), receiver->coreDocument(), 0, PastedDesign::Own, nullptr)
                                        : slides->InsertFromFileKeepFormat(tv_bstr(talk).get(), 1, 1, -1, nullptr);
            ASSERT_EQ(S_OK, hr);
            EXPECT_EQ(answer == AnswerNo || (answer && !isPasted) ? 1 : 0, questions.size());
            for (const QString &question : questions)
                EXPECT_TRUE(question.contains("passport.png") && question.contains("diary.png")) << question.toStdString();
            // A file of its own for each round, own1 to own6, so that no round reads what another
            // has written.
            const QString file = program.file(qPrintable(QStringLiteral("own%1.pptx").arg(++number)));
            ASSERT_EQ(receiver->SaveAs(tv_bstr(file).get(), KVariant::missing(), 11, {}), S_OK);
            const auto package = opc::Package::open(file);
            const QStringList parts = package->partNames();
            // After a yes, and while it holds on, the pictures are stored in the file. After a no
            // there is no media part at all, so not even the picture on the page that the slide
            // follows went along unseen.
            EXPECT_EQ(answer != AnswerNo, std::any_of(parts.begin(), parts.end(), [](const QString &part) { return part.contains("/media/"); })) << isPasted;
            QStringList links, files;
            for (const QString &part : parts) {
                for (const opc::Relationship *way : package->relationships(part).all("image"))
                    links += way->external ? way->target : QString();
            }
            for (const QString &link : links)
                files += pathOfLink(placesOf(receiver)->meaningOf(linkOfTarget(link)));
            EXPECT_TRUE(files.contains(program.file("one/passport.png"))) << "people still find it: " << files.join(' ').toStdString();
            EXPECT_TRUE(answer != AnswerNo || !links.join(' ').contains("/one/")) << "what stays behind tells where it lies: " << links.join(' ').toStdString();
        }
    }
    prepareTestAnswers({});
}

// Other programs show turned ovals otherwise, so the file holds a picture of them.
TEST_F(PackageTest, filesShowNothingThatPeopleHaveByChance)
{
    const QString talk = program.file("talk.pptx");
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> oval;
    slide(presentation)->get_Shapes(shapes.put());
    shapes->AddShape(oldapi::ZavAutoShapeType(9), 10, 10, 150, 50, oval.put());
    // The turn is what makes the program store a picture of this shape. The fill comes later,
    // after the first save, so the stored picture would have to show the linked one.
    oval->put_Rotation(180);
    ASSERT_EQ(presentation->SaveAs(tv_bstr(talk).get(), KVariant::missing(), 11, {}), S_OK);
    {
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        getCoreShapeOfApiShape(oval.get())->setFill(fillWithLink(presentation, program.file("own.png")));
    }
    for (const bool isChosen : { false, true }) {
        // A different position in each round marks the shape as changed. Without that, the second
        // save could take over what the first one wrote, and the permission would seem to have no
        // effect.
        oval->put_Left(isChosen ? 20 : 30); // what hasn't changed isn't written anew
        ASSERT_EQ(S_OK, presentation->Save());
        const auto package = opc::Package::open(talk);
        ASSERT_TRUE(package);
        const QStringList parts = package->partNames();
        EXPECT_EQ(isChosen, std::any_of(parts.begin(), parts.end(), [](const QString &part) { return part.contains("/media/"); })) << parts.join(' ').toStdString();
        // Comes at the end of the first round and so counts for the second. The link and the file
        // are the same in both; just the choice is new, and with it the picture gets into the
        // file.
        placesOf(presentation)->allowLink("own.png", program.file("own.png"));
    }
}

/// Whatever holds the links of a stranger's deck: people's own files beside its new place stay theirs.
TEST_F(PackageTest, amongOwnFilesItShowsNoneOfThem)
{
    QImage red(10, 10, QImage::Format_RGB32);
    red.fill(Qt::red);
    QDir().mkpath(program.file("one"));
    // Three kinds of files called `own` in the folder that the deck will reach later: picture,
    // sound and workbook. `one`, where it is made, has none of them, so at first its links lead
    // nowhere.
    write("two/own.wav", "sound");
    write("two/own.xlsx", "numbers");
    ASSERT_TRUE(red.save(program.file("two/own.png")));
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("one/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);

    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> made[3];
    write("one/sound.wav", "RIFF\x24\1\1\1WAVEfmt ");
    slide(presentation)->get_Shapes(shapes.put());
    shapes->AddShape(oldapi::ZavAutoShapeType(1), 10, 10, 50, 50, made[0].put());
    shapes->AddChart2(-1, 51, 100, 0, 300, 200, 0, made[1].put());
    ASSERT_EQ(S_OK, shapes->AddMediaObject(tv_bstr(program.file("one/sound.wav")).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, made[2].put()));
    tv_stdptr<IKDrawingDataMgr> data;
    tv_stdptr<IKBlipAtom> picture;
    ISlide *page = presentation->coreDocument()->slides()->item(0);
    presentation->coreDocument()->getDrawingDataManager(data.put());
    // One linked picture is used for the shape, the slide and the page that the slide follows. It
    // thus has to stay hidden at three places that are copied in different ways.
    ASSERT_EQ(S_OK, data->pictureStore()->createLink(QStringLiteral("own.png"), picture.put()));
    chart::KCTChartLayer *chart = chart::chartOf(getCoreShapeOfApiShape(made[1].get()));
    {
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        drawing::Fill fill(drawing::FillPicture);
        fill.setBlip(drawing::Blip(picture.get()));
        getCoreShapeOfApiShape(made[0].get())->setFill(fill);
        for (ISlideBase *each : std::initializer_list<ISlideBase *> { page, page->getFollowedSlide() })
            each->getBackground(1)->setFill(fill);
        // The medium was added from a real sound in `one`, because AddMediaObject needs one. Then
        // its link is changed to the name that people's own file has in the other folder.
        data->media().front()->setText(MediaLink, QStringLiteral("own.wav"));
        linkData(chart, "own.xlsx");
        links::setUpdatesByItself(getCoreShapeOfApiShape(made[1].get()), true);
    }
    // Gives up this test's own reference to the picture. From here on it is held by the pages
    // alone.
    picture.reset();
    // The same questions for each way into people's folder. There must be linked pictures, or the
    // loop over them would prove nothing, and none may show an image. Exactly two shapes have
    // links, the chart and the film, and neither file may travel. No linked file may be ticked for
    // a package.
    const auto expectNothing = [&](KVPresentation *of, const char *how) {
        tv_stdptr<IKDrawingDataMgr> data;
        of->coreDocument()->getDrawingDataManager(data.put());
        const auto pictures = drawing::linkedPictures(data->pictureStore());
        EXPECT_FALSE(pictures.empty()) << how;
        for (const auto &each : pictures)
            EXPECT_TRUE(each->image().isNull()) << how << each->fileName().toStdString();
        const std::vector<drawing::AbstractShape *> links = KVynOleLinks(of).CollectLinks();
        EXPECT_EQ(2u, links.size()) << how;
        for (const drawing::AbstractShape *shape : links)
            EXPECT_FALSE(links::mayTravel(shape, links::fileOf(shape))) << how << links::sourceOf(shape).toStdString();
        for (const LinkedFile &file : linkedFiles(of))
            EXPECT_FALSE(file.belongs) << how << file.path.toStdString();
    };
    KVPresentation *receiver = program.addPresentation();
    ASSERT_EQ(receiver->SaveAs(tv_bstr(program.file("two/copied.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    const auto copied = vynMimeData::copyOfPages({ page });
    EXPECT_EQ(pasteSlidesFromPackage(copied.get(), receiver->coreDocument(), 0, PastedDesign::Own, nullptr), S_OK);
    expectNothing(receiver, "copied ");
    EXPECT_TRUE(KVynOleLinks(receiver).CollectAutomaticLinks(links::Kind::Chart).empty()) << "a stranger may want other cells of a workbook that the receiver reads";
    tv_stdptr<vynoldapi::Shapes> own;
    tv_stdptr<vynoldapi::Shape> painted;
    slide(receiver)->get_Shapes(own.put());
    own->AddShape(oldapi::ZavAutoShapeType(1), 10, 10, 50, 50, painted.put());
    // Takes the format of the stranger's shape and puts it on a shape of people's own. The fill
    // comes with it, and its link must not become people's own on the way.
    made[0]->PickUp();
    painted->Apply();
    ASSERT_EQ(receiver->SaveCopyAs(tv_bstr(program.file("two/painted.pptx")).get(), KVariant(), oldapi::zavTriStateMixed), S_OK);
    expectNothing(program.open(program.file("two/painted.pptx")), "with its format ");
    // This copy is made while the presentation is still in `one`. It serves below as the deck that
    // is moved, mailed and kept as an older version, after the original itself has gone to `two`.
    ASSERT_EQ(presentation->SaveCopyAs(tv_bstr(program.file("one/copy.pptx")).get(), KVariant(), oldapi::zavTriStateMixed), S_OK);
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("two/saved.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    expectNothing(presentation, "saved ");
    KVPresentation *moved = program.open(program.file("one/copy.pptx"));
    ASSERT_TRUE(moved);
    // Taken from the slide while the deck was in `one`, and pasted after the deck has moved to
    // `two`. What was cut must not be read as if it started at the new place.
    const auto cut = vynMimeData::copyOfPages({ moved->coreDocument()->slides()->item(0) });
    ASSERT_EQ(slide(moved)->Delete(), S_OK);
    ASSERT_EQ(moved->SaveAs(tv_bstr(program.file("two/moved.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    {
        KTransToolGuard step(&moved->undo(), u"Paste");
        // The paste counts as done only when it succeeded, so that it becomes a step to undo. The
        // undo below relies on it.
        step.done = SUCCEEDED(pasteSlidesFromPackage(cut.get(), moved->coreDocument(), 0, PastedDesign::Usual, nullptr));
    }
    expectNothing(moved, "cut before it moved ");
    // Two steps back: the paste and the deletion before it. The slide that returns was away during
    // the move, so a save that adapts just what is on the slides would miss it.
    moved->Undo(2);
    expectNothing(moved, "deleted before it moved ");
    // Nothing that isn't shown is sent along.
    const QString everything = QDir::tempPath() + QStringLiteral("/own.png"), mailed = QDir::tempPath() + QStringLiteral("/vyn-mailed.pptx");
    // Puts a picture of the guessed name and the deck side by side among the temporary files. Both
    // lie outside the fixture's folder and are removed by the loop that follows.
    red.save(everything);
    QFile::copy(program.file("one/copy.pptx"), mailed);
    expectNothing(program.open(mailed), "among everything ");
    for (const QString &file : { everything, mailed })
        QFile::remove(file);
    // Beside its document, an older version has no file.
    const QString versions = program.application->autoRecoverFolder() + QStringLiteral("/originals"), path = program.file("one/copy.pptx"),
                  older = backup::nameFor(versions, path, QStringLiteral(".pptx"));
    // The current document is opened first, and then an older version of it is made under the name
    // that the program gives to those. It is opened, saved into `two` and must be as blind there
    // as the others.
    ASSERT_TRUE(program.open(path) && QDir().mkpath(versions) && QFile::copy(path, older));
    KVPresentation *former = program.open(older);
    ASSERT_TRUE(former);
    ASSERT_EQ(former->SaveAs(tv_bstr(program.file("two/former.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    expectNothing(former, "an older version ");
    // What was shown so far came from open documents. Saved, closed and opened again, they have to
    // say the same from the file alone.
    for (KVPresentation *each : { receiver, presentation }) {
        const QString path = each->fullPath();
        each->Save();
        each->Close(0);
        expectNothing(program.open(path), "opened again ");
    }
}

/// Others may have guessed them, and get the file back.
TEST_F(PackageTest, whatIsSavedTellsOfNoFileThatIsThere)
{
    QImage red(10, 10, QImage::Format_RGB32);
    red.fill(Qt::red);
    for (const char *folder : { "one", "two" })
        QDir().mkpath(program.file(folder));
    ASSERT_TRUE(red.save(program.file("one/here.png")) && red.save(program.file("two/there.png")));
    // Five guesses: a file that is beside the deck, one that is in the other folder, one that is
    // nowhere, and two whole paths of which just the first exists. The positions matter, since the
    // pairs at the end of the test go by them.
    const QStringList guesses { QStringLiteral("here.png"), QStringLiteral("there.png"), QStringLiteral("nowhere.png"), program.file("two/there.png"), program.file("two/nowhere.png") };
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("one/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    tv_stdptr<IKDrawingDataMgr> data;
    presentation->coreDocument()->getDrawingDataManager(data.put());
    tv_stdptr<vynoldapi::Shapes> shapes;
    slide(presentation)->get_Shapes(shapes.put());
    for (const QString &guess : guesses) {
        tv_stdptr<vynoldapi::Shape> made;
        tv_stdptr<IKBlipAtom> picture;
        ASSERT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(1), 10, 10, 50, 50, made.put()));
        // Each guess gets a shape and a linked picture of its own, added in the order of the list.
        // That order lets the test find the shape of the first guess by counting from the end.
        ASSERT_EQ(S_OK, data->pictureStore()->createLink(guess, picture.put()));
        drawing::Fill fill(drawing::FillPicture);
        fill.setBlip(drawing::Blip(picture.get()));
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        getCoreShapeOfApiShape(made.get())->setFill(fill);
    }
    const auto shown = [](KVPresentation *of) {
        QStringList links;
        eachShownAddress(of, [&links](const QString &link) { return links << link, link; });
        return links;
    };
    // The first of the five shapes, found by counting back from the last child. Its link is
    // here.png, the one that was really seen in `one`.
    const auto isShown = [&](KVPresentation *of) {
        const drawing::GroupShape *shapes = of->coreDocument()->slides()->item(0)->getShapeTree();
        return !shapes->childAt(shapes->childCount() - guesses.size())->fill().blip().blipAtom()->image().isNull();
    };
    ASSERT_EQ(presentation->Save(), S_OK);
    // Copied while the deck is still in `one`, and pasted after it was saved in two other places.
    // The pasted links are therefore adapted from that first folder.
    const auto copied = vynMimeData::copyOfPages({ presentation->coreDocument()->slides()->item(0) });
    for (const char *name : { "two/talk.pptx", "one/again.pptx" }) {
        ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file(name)).get(), KVariant::missing(), 11, {}), S_OK);
        // Read from the saved file, and equal to the guesses in spelling and order. In `two` the
        // second one would fit a file, in `one` the first; if either were rewritten, its maker
        // could read from it that the file exists.
        EXPECT_EQ(guesses, shown(program.open(program.file(name)))) << name;
        EXPECT_TRUE(isShown(presentation)) << name << ": people go on seeing what they saw";
    }
    KVPresentation *receiver = program.addPresentation();
    ASSERT_EQ(receiver->SaveAs(tv_bstr(program.file("two/own.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    ASSERT_EQ(pasteSlidesFromPackage(copied.get(), receiver->coreDocument(), 0, PastedDesign::Own, nullptr), S_OK);
    const QStringList pasted = shown(receiver);
    ASSERT_EQ(guesses.size(), pasted.size());
    // Compares a link to a file that exists with one to a file that doesn't: here.png and
    // there.png each with nowhere.png, then the two whole paths. Pasting may change the folder,
    // but alike for both, and the file name stays.
    for (const auto &[there, missing] : { std::pair(0, 2), { 1, 2 }, { 3, 4 } }) {
        EXPECT_EQ(QFileInfo(pasted[missing]).path(), QFileInfo(pasted[there]).path());
        EXPECT_EQ(QFileInfo(guesses[there]).fileName(), QFileInfo(pasted[there]).fileName());
    }
}

TEST_F(PackageTest, designsPlayWhatTheyPlayed)
{
    // Strangers' play nothing, and what lies among temporary files is theirs.
    QDir().mkpath(zrt::dirs::templates());
    // QTemporaryDir makes its own folder but not those above it, so the folder for templates has
    // to be there before this. Within it, the design counts as people's own and not as one from
    // the temporary files.
    const QTemporaryDir own(zrt::dirs::templates(QStringLiteral("own")));
    QFile sound(own.filePath("seen.wav"));
    ASSERT_TRUE(sound.open(QIODevice::WriteOnly) && sound.write("RIFF\x24\1\1\1WAVEfmt ") > 0);
    sound.close();
    for (const char *name : { "two/seen.wav", "two/own.wav" })
        write(name, "another");
    ASSERT_EQ(presentation->SaveAs(tv_bstr(own.filePath("talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    KVPresentation *receiver = program.addPresentation();
    ASSERT_EQ(receiver->SaveAs(tv_bstr(program.file("two/own.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    tv_stdptr<vynoldapi::_Master> master;
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Design> design;
    tv_stdptr<vynoldapi::Designs> designs;
    tv_stdptr<IKDrawingDataMgr> data, received;
    ASSERT_TRUE(slide(presentation)->get_Master(master.put()) == S_OK && master->get_Shapes(shapes.put()) == S_OK);
    // Two media on the master, both from the same real sound. The second one is then told to play
    // own.wav, which isn't in the folder of the design but lies beside the receiver.
    for (int i = 0; i < 2; ++i)
        ASSERT_EQ(S_OK, shapes->AddMediaObject(tv_bstr(sound.fileName()).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, tv_stdptr<vynoldapi::Shape>().put()));
    presentation->coreDocument()->getDrawingDataManager(data.put());
    {
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        data->media()[0]->setText(MediaLink, QStringLiteral("seen.wav"));
        data->media()[1]->setText(MediaLink, QStringLiteral("own.wav"));
    }
    ASSERT_TRUE(master->get_Design(design.put()) == S_OK && forScripts(receiver)->get_Designs(designs.put()) == S_OK);
    ASSERT_EQ(S_OK, designs->Clone(design.get(), -1, tv_stdptr<vynoldapi::Design>().put()));
    receiver->coreDocument()->getDrawingDataManager(received.put());
    QStringList played;
    for (const auto &medium : received->media())
        played += links::fileOfMedium(program.file("two"), medium.get());
    // The first leads to the sound that it played. The second leads to where it would have been
    // beside the design, although there is nothing, and not to the own.wav in `two`. A missing
    // sound stays missing instead of being replaced by one of the receiver.
    EXPECT_EQ(QStringList({ sound.fileName(), own.filePath("own.wav") }), played);
}

/// Also those that were kept for later, whose folder is another one by then.
TEST_F(PackageTest, designsBringNoOwnFileIntoTheirCharts)
{
    write("two/own.xlsx", "numbers");
    QDir().mkpath(program.file("one"));
    IMaster *design = presentation->coreDocument()->designs()->masterItem(0);
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> made;
    design->setName(u"Other");
    createShapes(presentation, design->getShapeTree(), shapes.put());
    ASSERT_EQ(S_OK, shapes->AddChart2(-1, 51, 100, 0, 300, 200, 0, made.put()));
    {
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        // The link is a bare name on the master. In `one` no such workbook exists, while the
        // receiver saves its presentation into the folder that has one.
        linkData(chart::chartOf(getCoreShapeOfApiShape(made.get())), "own.xlsx");
    }
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("one/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    ASSERT_EQ(presentation->SaveCopyAs(tv_bstr(program.file("one/talk.potx")).get(), KVariant(), oldapi::zavTriStateMixed), S_OK);
    const QString kept = program.file("one/kept.potx");
    // The design is also kept as a file of its own, besides the template that the copy above has
    // made of the whole presentation. Later the pool reads both, so it must know from the files
    // where their links started.
    ASSERT_EQ(S_OK, saveDesign(design, kept));
    // Three origins of the same design: the open presentation, the one that was kept and the
    // template. For each the chart must arrive with its link, and for none may the workbook beside
    // the receiver go along.
    for (IMaster *each : { design, KVDesignTemplatePool::instance().AddTemplate(kept)->design(), KVDesignTemplatePool::instance().AddTemplate(program.file("one/talk.potx"))->design() }) {
        ASSERT_TRUE(each);
        KVPresentation *receiver = program.addPresentation();
        receiver->ensureFirstSlide();
        ASSERT_EQ(receiver->SaveAs(tv_bstr(program.file("two/own.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
        {
            KTransToolGuard step(&receiver->undo(), u"Design");
            // Done only if the design could be applied; otherwise the step is taken back when the
            // guard ends, and the count of links below would show it.
            step.done = SUCCEEDED(applyDesign(receiver->coreDocument(), each, kDesignForAllAlone, {}));
        }
        const std::vector<drawing::AbstractShape *> links = KVynOleLinks(receiver).CollectLinks();
        ASSERT_EQ(1u, links.size());
        EXPECT_FALSE(links::mayTravel(links.front(), links::fileOf(links.front()))) << links::sourceOf(links.front()).toStdString();
        // Closed at the end of the round, because the next receiver is saved under the same path.
        receiver->Close(VARIANT_FALSE);
    }
}

/// On another computer, whole paths would lead nowhere.
TEST_F(PackageTest, olderVersionsSavedBesideTheirDocumentTravelWithItsFiles)
{
    write("one/notes.txt", "text");
    write("one/numbers.xlsx", "numbers");
    write("far/sums.xlsx", "sums");
    addLink("notes.txt");
    const QStringList workbooks { QStringLiteral("numbers.xlsx"), program.file("far/sums.xlsx") };
    // People's word that this workbook may be read. It lies in a folder of its own, so it can't
    // count as one that is beside the document.
    Gate::allow(Asker::of(presentation), Wish::ReadFile, workbooks.last());
    tv_stdptr<vynoldapi::Shapes> shapes;
    slide(presentation)->get_Shapes(shapes.put());
    for (const QString &workbook : workbooks) {
        tv_stdptr<vynoldapi::Shape> made;
        ASSERT_EQ(S_OK, shapes->AddChart2(-1, 51, 100, 0, 300, 200, 0, made.put()));
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        linkData(chart::chartOf(getCoreShapeOfApiShape(made.get())), qPrintable(workbook));
    }
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("one/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    const QString versions = program.application->autoRecoverFolder() + QStringLiteral("/originals"), older = backup::nameFor(versions, presentation->fullPath(), QStringLiteral(".pptx"));
    ASSERT_TRUE(QDir().mkpath(versions) && QFile::copy(presentation->fullPath(), older));
    KVPresentation *former = program.open(older);
    // It was opened from a file, but it counts as having none: the name marks it as an older
    // version of talk.pptx. Its links therefore start at the folder of that document and not at
    // the folder of the versions.
    ASSERT_TRUE(former && !former->hasFile());
    ASSERT_EQ(former->SaveAs(tv_bstr(program.file("one/former.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    QStringList sources;
    for (drawing::AbstractShape *link : KVynOleLinks(former).CollectLinks())
        sources += links::sourceOf(link);
    // Saved beside the document, the version has the same addresses as that: the bare name for the
    // workbook next to it and the whole path for the far one, which was whole before. The same
    // goes for the link on the shape.
    EXPECT_EQ(workbooks, sources);
    EXPECT_EQ(QStringList("notes.txt"), addresses(former->fullPath()));
}

TEST_F(PackageTest, wordsTakeTheirLinksAlong)
{
    write("one/notes.txt", "text");
    addLink("notes.txt");
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("one/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    // Adds a text box and gives the stream of its text. The box is the last child of the first
    // slide, since it was just added, and ensureTextStream() makes the text if the box has none
    // yet.
    const auto addBox = [this](KVPresentation *to) {
        tv_stdptr<vynoldapi::Shapes> shapes;
        tv_stdptr<vynoldapi::Shape> shape;
        slide(to)->get_Shapes(shapes.put());
        shapes->AddTextbox(oldapi::ZavTextOrientation(1), 10, 10, 200, 50, shape.put());
        const drawing::GroupShape *tree = to->coreDocument()->slides()->item(0)->getShapeTree();
        return dynamic_cast<KTextStreamBase *>(tree->childAt(tree->childCount() - 1)->textFrame()->ensureTextStream());
    };
    KTextStreamBase *text = addBox(presentation);
    ASSERT_GT(insertHtml(text, 0, "see <a href=\"notes.txt\">notes</a>"), 0);
    // Copies the text without its last character. What is pasted is then words within a paragraph,
    // and not a paragraph of their own.
    const auto copied = vynMimeData::copyOfTexts({ { text, { 0, text->GetLength() - 1 } } });
    KVPresentation *receiver = program.addPresentation();
    ASSERT_EQ(receiver->ensureFirstSlide(), S_OK);
    // First a presentation that has no file and thus no folder, then the one that the words came
    // from. The first needs an adapted link, for the second the short one would do; the test asks
    // just where it leads.
    for (KVPresentation *to : { receiver, presentation }) {
        KTextStreamBase *pasted = addBox(to);
        ASSERT_EQ(pasteText(copied.get(), pasted, {}, PasteMode::Usual), S_OK);
        // Cuts the address out of the written HTML: what follows the first href up to the next
        // quote. The spelling is free, and the target decides.
        const QString said = htmlParagraphsOf(pasted, { 0, pasted->GetLength() - 1 }).section("href=\"", 1).section('"', 0, 0);
        EXPECT_EQ(program.file("one/notes.txt"), Gate::targetOf(Asker::of(to), said).toLocalFile()) << said.toStdString();
    }
}

/// They go back to them.
TEST_F(PackageTest, formsOfOthersLearnNoFolderOfPeoplesFiles)
{
    const HomeOfPeople people;
    write("Clients/Acme/notes.txt", "text");
    addLink("notes.txt");
    addLink(program.file("Clients/Acme/notes.txt").toUtf8().constData());
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("Clients/Acme/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    const QString photo = program.file("Clients/Acme/photo.png");
    {
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        presentation->coreDocument()->slides()->item(0)->getBackground(1)->setFill(fillWithLink(presentation, photo));
        // The photo is allowed for this link, so it may be shown and copied. Without that, the
        // form would get no picture, and nothing would be learned about how one comes along.
        placesOf(presentation)->allowLink("photo.png", photo);
    }
    const QString arrivals = QStandardPaths::writableLocation(QStandardPaths::DownloadLocation), path = arrivals + QStringLiteral("/form.pptx");
    ASSERT_TRUE(QDir().mkpath(arrivals));
    KVPresentation *form = program.addPresentation();
    // Makes the written file one that others made. It is then opened from the folder for
    // downloads, and the next check makes sure that the program takes it for a stranger's, which
    // the rest relies on.
    placesOf(form)->setMadeHere(false);
    ASSERT_EQ(S_OK, form->writeCopy(path, FormatPptx));
    form = program.open(path);
    ASSERT_TRUE(form && placesOf(form)->isOfStrangers());
    // Joins the links by spaces, so that a folder name can be searched in all of them at once.
    // Counting the spaces gives the number of links, as long as no link has one itself.
    const auto linksIn = [](KVPresentation *of) {
        QStringList links;
        eachAddress(of, [&links](const QString &link) { return links << link, link; });
        return links.join(' ');
    };
    const auto pasteInto = [this](KVPresentation *to, KVPresentation *from) {
        const auto copied = vynMimeData::copyOfPages({ from->coreDocument()->slides()->item(0) });
        EXPECT_EQ(pasteSlidesFromPackage(copied.get(), to->coreDocument(), 0, PastedDesign::Own, nullptr), S_OK);
        return to;
    };
    pasteInto(form, presentation);
    ASSERT_EQ(S_OK, form->Save());
    EXPECT_EQ(3, linksIn(form).count(' ') + 1);
    EXPECT_FALSE(linksIn(form).contains("Acme")) << linksIn(form).toStdString();
    // Both clicks still lead to the notes, although the form no longer names the folder. People
    // who go on working with it here lose nothing.
    EXPECT_EQ(QStringList({ program.file("Clients/Acme/notes.txt"), program.file("Clients/Acme/notes.txt") }), targets(form));
    form->Close(VARIANT_FALSE);
    // With the photo gone, the form can show it only from its own bytes. So the picture was stored
    // when the slide was pasted, in place of a link that would tell the folder.
    ASSERT_TRUE(QFile::remove(photo));
    form = program.open(path);
    EXPECT_FALSE(form->coreDocument()->slides()->item(0)->getBackground(1)->fill().blip().blipAtom()->image().isNull()) << "they see it";

    // Films can't come along. People's talks arrive there, too, and are read without being opened.
    write("Clients/Acme/door.wav", silence());
    tv_stdptr<vynoldapi::Shapes> shapes;
    slide(presentation)->get_Shapes(shapes.put());
    ASSERT_EQ(S_OK, shapes->AddMediaObject(tv_bstr(program.file("Clients/Acme/door.wav")).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, tv_stdptr<vynoldapi::Shape>().put()));
    const QString own = arrivals + QStringLiteral("/own.pptx");
    ASSERT_EQ(presentation->SaveAs(tv_bstr(own).get(), KVariant::missing(), 11, {}), S_OK);
    // people's own talk does name the folder, since it is theirs. This makes sure that the folder
    // is there to be kept out, both when its slide is copied and when the file is inserted.
    ASSERT_TRUE(linksIn(presentation).contains("Acme"));
    pasteInto(form, presentation);
    tv_stdptr<vynoldapi::Slides> slides;
    forScripts(form)->get_Slides(slides.put());
    ASSERT_EQ(S_OK, slides->InsertFromFile(tv_bstr(own).get(), 1, 1, -1, nullptr));
    // One sound from the pasted slide and one from the inserted one. Both links are still there by
    // the name of the file, without the folder.
    EXPECT_TRUE(linksIn(form).count("door.wav") == 2 && !linksIn(form).contains("Acme")) << linksIn(form).toStdString();
    // Nor do formats that people take over.
    {
        const TransactionLockGuard unrecorded(form->coreDocument(), true);
        QDir().mkpath(program.file("Clients/Acme"));
        const drawing::Fill fill = fillWithLink(presentation, program.file("Clients/Acme/photo.png"));
        // The presentation has moved to the downloads meanwhile. Its links are made to start at
        // the client's folder again, so that the bare name of the photo has a place that could be
        // told.
        placesOf(presentation)->set(program.file("Clients/Acme"));
        form->coreDocument()->slides()->item(0)->getBackground(1)->setFill(fill);
    }
    ASSERT_EQ(S_OK, form->Save());
    const auto saved = opc::Package::open(path);
    // Goes through the relationships of all parts in the saved file, and not through the document.
    // That way a target is found even if no page shows it any more.
    for (const QString &part : saved->partNames()) {
        for (const opc::Relationship *way : saved->relationships(part).all("image"))
            EXPECT_FALSE(way->target.contains("Acme")) << way->target.toStdString();
    }

    // What they said themselves leads them where it did.
    const QString share = QStringLiteral("/srv/share/plan.txt");
    addLink(qPrintable(share), form);
    ASSERT_EQ(S_OK, form->writeCopy(arrivals + QStringLiteral("/second.pptx"), FormatPptx));
    ASSERT_TRUE(QDir().mkpath(arrivals + QStringLiteral("/mails")) && QFile::copy(path, arrivals + QStringLiteral("/mails/form.pptx")));
    // A link that people typed into a form themselves is passed on as it is, from one form to
    // another that lies in a folder of mails. The rule about folders is for what comes from their
    // own files.
    EXPECT_TRUE(linksIn(pasteInto(program.open(arrivals + QStringLiteral("/mails/form.pptx")), program.open(arrivals + QStringLiteral("/second.pptx")))).contains(share));
}

/// They go back to whoever sent them. Colleagues follow the path.
TEST_F(PackageTest, whatPeopleLinkInFormsOfOthersTellsNoFolder)
{
    const HomeOfPeople people;
    ASSERT_TRUE(QDir().mkpath(program.file("Acme")));
    const QString plan = program.file("Acme/next plan.pptx"), figures = program.file("Acme/figures.xlsx"), photo = program.file("Acme/site.png");
    ASSERT_EQ(S_OK, presentation->SaveAs(tv_bstr(plan).get(), KVariant::missing(), 11, {}));
    write("Acme/figures.xlsx", "numbers");
    ASSERT_TRUE(QImage(4, 4, QImage::Format_RGB32).save(photo));
    // Reads the bytes of all parts and the targets of all relationships, because a folder may be
    // told in either. The name of the folder is picked so that nothing else in the file has it.
    const auto tellsFolder = [](const QString &file) {
        const auto package = opc::Package::open(file);
        QByteArray all;
        for (const QString &part : package->partNames()) {
            all += package->read(part);
            for (const opc::Relationship &way : package->relationships(part))
                all += way.target.toUtf8();
        }
        return all.contains("Acme");
    };
    // The same steps once in the folder for downloads and once in a folder of people's own. The
    // first is a form and may not tell the folder, the second may, so each check below expects
    // opposite answers.
    for (const QString &folder : { QStandardPaths::writableLocation(QStandardPaths::DownloadLocation), program.file("talks") }) {
        const QString path = folder + QStringLiteral("/form.pptx");
        const bool isForm = folder != program.file("talks");
        ASSERT_TRUE(QDir().mkpath(folder));
        ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(path, FormatPptx));
        KVPresentation *form = program.open(path);
        ASSERT_EQ(isForm, placesOf(form)->isOfStrangers());
        tv_stdptr<vynoldapi::Shapes> shapes;
        tv_stdptr<vynoldapi::Shape> made;
        slide(form)->get_Shapes(shapes.put());
        ASSERT_EQ(S_OK, shapes->AddOLEObject(0, 0, -1, -1, nullptr, tv_bstr(plan).get(), oldapi::zavFalse, nullptr, 0, nullptr, oldapi::zavTrue, nullptr));
        PasteWish wish;
        wish.object.isLinked = true;
        ShapeList added;
        ASSERT_EQ(S_OK, pasteOntoPage(vynMimeData::copyOfPages({ presentation->coreDocument()->slides()->item(0) }).get(), form->coreDocument()->slides()->item(0)->getShapeTree(), wish, &added));
        // Linked once without and once with a stored copy. The second has both the bytes and a
        // link, and the link must be treated as strictly as without them.
        for (const auto stored : { oldapi::zavFalse, oldapi::zavTrue })
            ASSERT_EQ(S_OK, shapes->AddPicture(tv_bstr(photo).get(), oldapi::zavTrue, stored, 0, 0, 50, 50, made.put()));
        ASSERT_EQ(S_OK, shapes->AddChart2(-1, 51, 100, 0, 300, 200, 0, made.put()));
        {
            const TransactionLockGuard unrecorded(form->coreDocument(), true);
            // The chart first gets some old link, and then people change it to the workbook
            // through setSource(). That is their own choice, so it must be found again after the
            // form was opened anew.
            linkData(chart::chartOf(getCoreShapeOfApiShape(made.get())), "old.xlsx");
            ASSERT_EQ(S_OK, links::setSource(getCoreShapeOfApiShape(made.get()), figures));
        }
        ASSERT_EQ(S_OK, form->Save());
        EXPECT_NE(isForm, tellsFolder(path));
        form->Close(VARIANT_FALSE);
        form = program.open(path);
        QStringList sources;
        for (drawing::AbstractShape *shape : KVynOleLinks(form).CollectLinks()) {
            // Cuts off what follows the exclamation mark, which for a linked slide says which one
            // it is. What remains is asked through the presentation, because the form itself
            // doesn't spell the folder.
            sources += links::pathOfFile(links::fileOf(form, links::sourceOf(shape).section('!', 0, 0)));
            EXPECT_FALSE(links::isLost(shape));
            if (links::kindOf(shape) == links::Kind::Object) {
                // A linked object that people made isn't a guess, even in a form. It updates by
                // itself and can be opened after the form was closed and read again.
                EXPECT_FALSE(links::mayBeGuessed(shape));
                EXPECT_TRUE(links::updatesByItself(shape));
                EXPECT_EQ(S_OK, KVynOleLinks(form).UpdateLink(Asker::of(form), shape, ObjectPicture::AtOnce));
                EXPECT_EQ(S_OK, OpenedObjects::get().open(form, shape));
            }
        }
        // In the order in which they were added: two objects, two pictures and the chart. So each
        // one kept its own file, though the form names none of their folders.
        EXPECT_EQ(QStringList({ plan, plan, photo, photo, figures }).join(' ').toStdString(), sources.join(' ').toStdString()) << "people see where they lead";
        const QString answer = folder + QStringLiteral("/answer.pptx");
        ASSERT_EQ(S_OK, form->SaveAs(tv_bstr(answer).get(), KVariant::missing(), 11, {}));
        // Saving the form under another name in the same folder must not undo this. The first link
        // still leads to the plan, in the open document as well.
        EXPECT_NE(isForm, tellsFolder(answer));
        EXPECT_EQ(plan.toStdString(), links::fileOf(KVynOleLinks(form).CollectLinks().front()).toStdString());
    }
}

/// Talks that once came by mail lie in folders that teams share within their homes.
TEST_F(PackageTest, whatPeopleLinkBesideAFormThatTheyKeepIsThereForColleagues)
{
    const HomeOfPeople people;
    const QString home = QDir::homePath(), arrivals = QStandardPaths::writableLocation(QStandardPaths::DownloadLocation), team = home + QStringLiteral("/Cloud/Team");
    ASSERT_TRUE(QDir().mkpath(arrivals) && QDir().mkpath(team + QStringLiteral("/img")) && QDir().mkpath(home + QStringLiteral("/Forms")));
    const QString logo = team + QStringLiteral("/img/logo.png"), mailed = arrivals + QStringLiteral("/talk.pptx");
    ASSERT_TRUE(QImage(4, 4, QImage::Format_RGB32).save(logo));
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(mailed, FormatPptx));
    KVPresentation *talk = program.open(mailed);
    const auto keep = [&talk](const QString &path) { return talk->SaveAs(tv_bstr(path).get(), KVariant::missing(), 11, {}); };
    ASSERT_EQ(S_OK, keep(team + QStringLiteral("/talk.pptx")));
    ASSERT_EQ(S_OK, shapesOf(talk)->AddPicture(tv_bstr(logo).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, tv_stdptr<vynoldapi::Shape>().put()));
    // The second entry is the address that the file must have, or null when it may just not name
    // the folder. In the team's folder and one above it the picture lies below the talk, and the
    // way down tells nothing new. From `Forms` it would have to name a place elsewhere in the
    // home.
    const std::pair<QString, const char *> places[] = { { team + QStringLiteral("/talk.pptx"), "img/logo.png" }, { home + QStringLiteral("/Cloud/talk.pptx"), "Team/img/logo.png" },
        { home + QStringLiteral("/Forms/talk.pptx"), nullptr } };
    for (const auto &[path, way] : places) {
        ASSERT_EQ(S_OK, keep(path));
        // Closed so that the file can be read from outside, and opened again at the end of the
        // round. The next round therefore saves a document that was read from the file, with what
        // that says about its link.
        talk->Close(VARIANT_FALSE);
        const auto package = opc::Package::open(path);
        const auto links = package->relationships("ppt/slides/slide1.xml").all("image");
        ASSERT_EQ(1u, links.size());
        EXPECT_TRUE(way ? links[0]->target == QLatin1String(way) : !links[0]->target.contains("Cloud")) << qPrintable(links[0]->target);
        talk = program.open(path);
        ASSERT_TRUE(talk);
        const auto pictures = KVynOleLinks(talk).CollectLinks();
        ASSERT_EQ(1u, pictures.size());
        // While this object lives, pictures answer for a file that others will get. The linked
        // logo has to load even then, since people chose it themselves.
        const drawing::WrittenForOthers file;
        EXPECT_FALSE(drawing::pictureOf(pictures[0]).blip().blipAtom()->image().isNull()) << qPrintable(path);
    }
}

/// A stranger's form may show people's photo on a hidden picture, and gets that back in the preview of its first slide.
TEST_F(PackageTest, whatPeopleLinkInFormsIsShownByNoLinkOfOthers)
{
    const HomeOfPeople people;
    const QString home = QDir::homePath(), photo = home + QStringLiteral("/Documents/id.png"), sound = home + QStringLiteral("/Documents/own.wav");
    const QString arrivals = QStandardPaths::writableLocation(QStandardPaths::DownloadLocation), kept = home + QStringLiteral("/Forms/kept"), desktop = home + QStringLiteral("/Desktop");
    QImage red(10, 10, QImage::Format_RGB32);
    red.fill(Qt::red);
    ASSERT_TRUE(QDir().mkpath(arrivals) && QDir().mkpath(home + QStringLiteral("/Documents")) && QDir().mkpath(home + QStringLiteral("/Forms")) && QDir().mkpath(desktop) && red.save(photo));
    QFile file(sound);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(silence()) > 0 && file.flush());
    // Each case is a stranger's link to people's photo and the place where the form arrives. An
    // empty guess stands for the whole path, which is known only here. One case uses the older
    // file format and one hides the home folder in a code.
    const struct {
        const char *guess, *kind;
        QString folder;
    } cases[] = { { "../Documents/id.png", ".pptx", arrivals }, { "", ".pptx", arrivals }, { "../Documents/id.png", ".ppt", arrivals }, { "../Documents/id.png", ".pptx", desktop },
        { "file://localhost/%7E/Documents/id.png", ".pptx", desktop } };
    for (const auto &[guess, kind, folder] : cases) {
        const QString path = folder + QStringLiteral("/form") + QLatin1String(kind);
        // Three ways in which people use the same photo: as a linked picture, as one that they
        // delete again, and as a linked object shown by an icon. The first letter tells them apart
        // further down.
        for (const char *way : { "picture", "taken back", "icon" }) {
            KVPresentation *sent = program.addPresentation();
            placesOf(sent)->setMadeHere(false);
            {
                const TransactionLockGuard unrecorded(sent->coreDocument(), true);
                sent->coreDocument()->slides()->item(0)->getBackground(1)->setFill(linkTo(sent, *guess ? QString::fromLatin1(guess) : photo));
            }
            ASSERT_EQ(S_OK, sent->writeCopy(path, formatOfPath(path)));
            sent->Close(VARIANT_FALSE);
            KVPresentation *form = program.open(path);
            ASSERT_TRUE(form);
            tv_stdptr<vynoldapi::Shape> linked, film;
            const tv_bstr name(photo);
            ASSERT_EQ(S_OK, shapesOf(form)->AddMediaObject(tv_bstr(sound).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, film.put()));
            ASSERT_EQ(S_OK, *way == 'i' ? shapesOf(form)->AddOLEObject(0, 0, 50, 50, nullptr, name.get(), oldapi::zavTrue, nullptr, 0, nullptr, oldapi::zavTrue, linked.put())
                                        : shapesOf(form)->AddPicture(name.get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, linked.put()));
            ASSERT_EQ(S_OK, *way == 't' ? linked->Delete() : S_OK);
            // Gives up the references to the two shapes before the form is closed. The loop closes
            // and opens it in each round.
            linked.reset();
            film.reset();
            // Each round checks first, then saves and opens again. So the checks see the form as
            // it was just made, after one and after two saves in its place, and after it was kept
            // in another folder.
            for (const QString &now : { path, path, kept + QLatin1String(kind), kept + QLatin1String(kind) }) {
                const std::string when = std::string(guess) + ' ' + way + ' ' + now.toStdString();
                // Asks twice, as for people and as for a file that others get, and both must
                // agree. A picture that is hidden here but goes into the file would otherwise not
                // be noticed.
                const auto isSeen = [](const IKBlipAtom *picture) {
                    const bool isShown = !picture->image().isNull();
                    const drawing::WrittenForOthers file;
                    EXPECT_EQ(isShown, !picture->image().isNull());
                    return isShown;
                };
                // The background is the stranger's link to the photo. People have linked the very
                // same file in this document, and even so it may not be shown by this one.
                EXPECT_FALSE(isSeen(form->coreDocument()->slides()->item(0)->getBackground(1)->fill().blip().blipAtom())) << when;
                int pictures = 0, sounds = 0;
                for (drawing::AbstractShape *shape : KVynOleLinks(form).CollectLinks()) {
                    const bool isPicture = links::kindOf(shape) == links::Kind::Picture;
                    pictures += isPicture;
                    sounds += links::kindOf(shape) == links::Kind::Medium;
                    EXPECT_EQ(links::kindOf(shape) == links::Kind::Medium ? sound : photo, links::fileOf(shape)) << when;
                    // Pictures must be visible and sounds may play. For an object just its file is
                    // compared, so the last part lets it pass.
                    EXPECT_TRUE(isPicture ? isSeen(drawing::pictureOf(shape).blip().blipAtom()) : links::kindOf(shape) != links::Kind::Medium || links::mayPlay(shape)) << when;
                }
                // The sound is there in each way and the picture just in the first. A deleted
                // picture must not come back, and the icon is an object and counts as neither.
                EXPECT_TRUE(pictures == (*way == 'p') && sounds == 1) << when << ' ' << pictures << ' ' << sounds;
                const QVector<LinkedFile> files = linkedFiles(form);
                // The photo may go into a package when a link of people still uses it. Once they
                // have deleted theirs, the stranger's link is what is left, and it doesn't bring
                // the photo along.
                EXPECT_EQ(*way != 't', std::any_of(files.begin(), files.end(), [&photo](const LinkedFile &each) { return each.belongs && each.path == photo; })) << when;
                ASSERT_EQ(S_OK, now == path ? form->Save() : form->SaveAs(tv_bstr(now).get(), KVariant::missing(), ScriptTypeByName, {}));
                form->Close(VARIANT_FALSE);
                form = program.open(now);
                ASSERT_TRUE(form);
            }
            form->Close(VARIANT_FALSE);
        }
    }
    // Nor where people keep their slides.
    ASSERT_EQ(S_OK, presentation->SaveAs(tv_bstr(home + QStringLiteral("/Forms/own.pptx")).get(), KVariant::missing(), 11, {}));
    // Uses the form that the case with the older format left in the downloads. Its slide goes into
    // people's own presentation, and then they link the same photo on the next slide. The pasted
    // background still may not show it.
    const auto copied = vynMimeData::copyOfPages({ program.open(arrivals + QStringLiteral("/form.ppt"))->coreDocument()->slides()->item(0) });
    ASSERT_EQ(S_OK, pasteSlidesFromPackage(copied.get(), presentation->coreDocument(), 0, PastedDesign::Own, nullptr));
    ASSERT_EQ(S_OK, shapesOf(presentation, 2)->AddOLEObject(0, 0, 50, 50, nullptr, tv_bstr(photo).get(), oldapi::zavTrue, nullptr, 0, nullptr, oldapi::zavTrue, tv_stdptr<vynoldapi::Shape>().put()));
    const auto picture = presentation->coreDocument()->slides()->item(0)->getBackground(1)->fill().blip().blipAtom();
    EXPECT_TRUE(picture && picture->image().isNull());
}

/// They go back, too. Colleagues' presentations also come by mail, and lead them to everybody's shares.
TEST_F(PackageTest, formsThatPeopleKeepLearnNoFolderInTheirHome)
{
    const HomeOfPeople people;
    const QString home = QDir::homePath(), arrivals = QStandardPaths::writableLocation(QStandardPaths::DownloadLocation), share = program.file("share/plan.txt");
    const QString notes = home + QStringLiteral("/Clients/Acme/notes.txt"), tool = home + QStringLiteral("/Clients/Acme/offer.sh");
    ASSERT_TRUE(QDir().mkpath(home + QStringLiteral("/Clients/Acme")) && QDir().mkpath(arrivals) && QDir().mkpath(home + QStringLiteral("/Forms")));
    write("share/plan.txt", "plan");
    const QString logo = program.file("share/logo.png");
    ASSERT_TRUE(QImage(4, 4, QImage::Format_RGB32).save(logo));
    for (const QString &file : { notes, tool })
        ASSERT_TRUE(QFile::copy(share, file));
    // Gives what a click does on the last shape of the first slide. The number of children is also
    // the index of the last one, because Item() counts from 1.
    const auto clickOnLast = [](KVPresentation *of) {
        tv_stdptr<vynoldapi::Shape> button;
        tv_stdptr<vynoldapi::ActionSettings> actions;
        tv_stdptr<vynoldapi::ActionSetting> click;
        shapesOf(of)->Item(KVariant(of->coreDocument()->slides()->item(0)->getShapeTree()->childCount()), button.put());
        button->get_ActionSettings(actions.put());
        actions->Item(1, click.put());
        return click;
    };
    QFile song(home + QStringLiteral("/Clients/Acme/song.wav"));
    ASSERT_TRUE(song.open(QIODevice::WriteOnly) && song.write(silence()) > 0 && song.flush());
    ASSERT_EQ(S_OK, shapesOf(presentation)->AddMediaObject(tv_bstr(song.fileName()).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, tv_stdptr<vynoldapi::Shape>().put()));
    // Two files in the home and one on a share outside it. The last of the three is turned into a
    // button that runs the program, so two are left as plain links, which targets() will find.
    for (const QString &file : { notes, share, tool })
        addLink(file.toUtf8().constData());
    constexpr int RunProgram = 9;
    const auto button = clickOnLast(presentation);
    ASSERT_TRUE(button->put_Action(RunProgram) == S_OK && button->put_Run(tv_bstr(tool).get()) == S_OK);
    ASSERT_EQ(presentation->SaveAs(tv_bstr(home + QStringLiteral("/Clients/Acme/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);

    // The same form, once from the downloads and once from the home itself. Both are then kept in
    // the same folder, so a difference in the result comes from where they arrived and not from
    // where they are.
    for (const bool isMailed : { true, false }) {
        const QString sent = (isMailed ? arrivals : home) + QStringLiteral("/form.pptx"), kept = home + QStringLiteral("/Forms/form.pptx");
        ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(sent, FormatPptx));
        KVPresentation *form = program.open(sent);
        ASSERT_EQ(form->SaveAs(tv_bstr(kept).get(), KVariant::missing(), 11, {}), S_OK);
        ASSERT_EQ(S_OK, shapesOf(form)->AddPicture(tv_bstr(logo).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, tv_stdptr<vynoldapi::Shape>().put()));
        // The second round pastes into the form after it was saved, closed and opened again. That
        // it came by mail has to be known then, too, from what was kept about it.
        for (const char *when : { "at once", "later" }) {
            const auto copied = vynMimeData::copyOfPages({ presentation->coreDocument()->slides()->item(0) });
            ASSERT_EQ(pasteSlidesFromPackage(copied.get(), form->coreDocument(), 0, PastedDesign::Own, nullptr), S_OK);
            PasteWish asObject;
            asObject.type = PasteObject;
            ShapeList added;
            ASSERT_EQ(S_OK, pasteOntoPage(copied.get(), form->coreDocument()->slides()->item(1)->getShapeTree(), asObject, &added));
            ASSERT_EQ(S_OK, form->Save());
            form->Close(VARIANT_FALSE);
            QStringList ways;
            // A function object and not a plain lambda, because it calls itself: slides pasted as
            // objects are packages within the package, and a folder could be told there as well.
            // Targets within the package are entered as empty strings, which no filter matches.
            const std::function<void(const opc::Package &)> look = [&](const opc::Package &package) {
                for (const QString &part : package.partNames()) {
                    for (const opc::Relationship &way : package.relationships(part))
                        ways += way.external ? way.target : QString();
                    if (const auto inner = part.contains("embeddings") ? opc::Package::fromBytes(package.read(part)) : nullptr)
                        look(*inner);
                }
            };
            look(*opc::Package::open(kept));
            // The form that came by mail names no folder in the home, and the other one does. The
            // share is named in both, since others can follow it.
            EXPECT_EQ(isMailed, ways.filter("Acme").isEmpty()) << when << ways.join(' ').toStdString();
            EXPECT_FALSE(ways.filter("share/plan.txt").isEmpty()) << when;
            EXPECT_FALSE(ways.filter("share/logo.png").isEmpty()) << when;
            const QStringList songs = ways.filter("song.wav");
            // The spelling in the file must also allow for a song that lies beside the form, which
            // is where colleagues would put it. So the link can't be just a sign that makes sense
            // on this computer.
            EXPECT_TRUE(!songs.isEmpty() && spellingsOf(linkOfTarget(songs.first())).contains("song.wav")) << "colleagues find it beside the form: " << songs.join(' ').toStdString();
            form = program.open(kept);
            // The two plain links still lead to their files after all was closed and opened. The
            // third shape runs a program, and that is asked from its click right after this.
            EXPECT_EQ((notes + ' ' + share).toStdString(), targets(form).join(' ').toStdString()) << when;
            tv_bstr run;
            clickOnLast(form)->get_Run(run.put());
            EXPECT_EQ(tool, Gate::targetOf(Asker::of(form), run.toQString()).toLocalFile()) << when;
            // Copies the slide on into a presentation of people's own that never was a form. The
            // button must lead to the same program there, although the form doesn't spell its
            // place.
            KVPresentation *own = program.addPresentation();
            ASSERT_EQ(pasteSlidesFromPackage(vynMimeData::copyOfPages({ form->coreDocument()->slides()->item(0) }).get(), own->coreDocument(), 0, PastedDesign::Own, nullptr), S_OK);
            clickOnLast(own)->get_Run(run.put());
            EXPECT_EQ(tool, Gate::targetOf(Asker::of(own), run.toQString()).toLocalFile()) << when << ": also where it is copied to";
            own->Close(VARIANT_FALSE);
        }
        form->Close(VARIANT_FALSE);
    }
}

// People had pasted a slide as an object into their own talk: who got that in his form read what the speaker had noted.
TEST_F(PackageTest, objectsOnCopiedSlidesTakeNoNotesIntoForms)
{
    const QString talk = program.file("talk.pptx");
    // The note is written before the slide is pasted as an object, so the object holds a small
    // presentation with that note in it. What is checked below is this inner note and not one of
    // the slides themselves.
    notesText(presentation->coreDocument()->slides()->item(0), true)->InsertText(0, 0, u"secret", 6, nullptr, 0);
    KVPresentation *own = program.addPresentation();
    PasteWish asObject;
    asObject.type = PasteObject;
    ShapeList added;
    ASSERT_EQ(S_OK, pasteOntoPage(vynMimeData::copyOfPages({ presentation->coreDocument()->slides()->item(0) }).get(), own->coreDocument()->slides()->item(0)->getShapeTree(), asObject, &added));
    ASSERT_EQ(S_OK, own->SaveAs(tv_bstr(talk).get(), KVariant::missing(), 11, {}));
    for (const bool isForm : { false, true }) {
        KVPresentation *pasted = program.addPresentation(), *inserted = program.addPresentation();
        // Two receivers for the two ways in, a paste and an insert from the file. The switch that
        // they may go back is set before the slide arrives, since the decision falls then.
        for (KVPresentation *each : { pasted, inserted })
            placesOf(each)->setMayGoBack(isForm);
        ASSERT_EQ(S_OK, pasteSlidesFromPackage(vynMimeData::copyOfPages({ own->coreDocument()->slides()->item(0) }).get(), pasted->coreDocument(), 0, PastedDesign::Own, nullptr));
        tv_stdptr<vynoldapi::Slides> slides;
        forScripts(inserted)->get_Slides(slides.put());
        ASSERT_EQ(S_OK, slides->InsertFromFile(tv_bstr(talk).get(), 1, 1, -1, nullptr));
        for (KVPresentation *each : { pasted, inserted }) {
            int objects = 0;
            // Leaves shapes that are no objects at once. An ASSERT in here leaves just this
            // function, and the count is checked afterwards, so that a slide that lost its object
            // doesn't pass.
            visitAllShapes(each->coreDocument(), [&](drawing::AbstractShape *shape) {
                if (!KVynOleCoreObject::isObject(shape))
                    return;
                ++objects;
                const auto held = opc::Package::fromBytes(KVynOleCoreObject(shape).file().bytes);
                ASSERT_TRUE(held && held->has("ppt/slides/slide1.xml"));
                // In a form the note must be gone, in other presentations it must be kept: there
                // it is people's own work. That the inner slide is still there was asserted just
                // before, so an object that was emptied wouldn't pass either.
                EXPECT_EQ(!isForm, held->read("ppt/notesSlides/notesSlide1.xml").contains("secret")) << (each == pasted);
                EXPECT_FALSE(held->contentType("ppt/presentation.xml").contains("macroEnabled")) << "other programs refuse that in a .pptx";
            });
            EXPECT_EQ(1, objects) << (each == pasted);
        }
    }
}

/// What is noted for the speaker in the objects on its pages, and in those of these. A page without a note counts as well.
static QStringList notesInObjects(IPresentation *document, const QTemporaryDir &folder)
{
    QStringList notes;
    visitAllShapes(document, [&](drawing::AbstractShape *shape) {
        const EmbeddedFile file = KVynOleCoreObject::isObject(shape) ? KVynOleCoreObject(shape).file() : EmbeddedFile();
        // The ending is kept, since it tells the reader what kind of file this is. The name is the
        // same at each depth, so an inner object with the same ending replaces the file of the one
        // around it, which has been read by then.
        QFile held(folder.filePath(QStringLiteral("held.") + QFileInfo(file.name).suffix()));
        OpenFreePresentationFileHelper inner;
        if (file.name.isEmpty() || !held.open(QIODevice::WriteOnly) || !(held.write(file.bytes) && held.flush()) || FAILED(inner.read(held.fileName(), nullptr)))
            return;
        AbstractTextStream *text = notesText(inner.document()->slides()->item(0));
        // Adds an empty string for a slide without a note, so the length of the list says how many
        // presentations were found. Shapes that are no objects and files that can't be read as a
        // presentation add nothing.
        notes += text ? text->text().trimmed() : QString();
        notes += notesInObjects(inner.document(), folder);
    });
    return notes;
}

// Other programs call a slide that is an object otherwise, or nothing at all, and people embed whatever kind of talk they have.
TEST_F(PackageTest, presentationsOfAnyKindTakeNoNotesIntoForms)
{
    const auto embed = [this](KVPresentation *holder, const QString &path) {
        return shapesOf(holder)->AddOLEObject(0, 0, 50, 50, nullptr, tv_bstr(path).get(), oldapi::zavTrue, nullptr, 0, nullptr, oldapi::zavFalse, nullptr);
    };
    // Copies the first slide into a new form. With the flag off, the source counts as sent back by
    // others, and the notes in its objects have to go just the same.
    const auto copied = [this](KVPresentation *own, bool isMadeHere) {
        placesOf(own)->setMadeHere(isMadeHere); // or it came back from a colleague
        KVPresentation *form = program.addPresentation();
        placesOf(form)->setMayGoBack(true);
        EXPECT_EQ(S_OK, pasteSlidesFromPackage(vynMimeData::copyOfPages({ own->coreDocument()->slides()->item(0) }).get(), form->coreDocument(), 0, PastedDesign::Own, nullptr));
        return form;
    };
    notesText(presentation->coreDocument()->slides()->item(0), true)->InsertText(0, 0, u"secret", 6, nullptr, 0);
    for (const char *ending : { "pptx", "sldx", "pptm", "ppsx", "potx", "ppt", "pps", "vyd", "bin" }) {
        const QString talk = program.file("talk.") + ending;
        // The last ending says nothing about the kind of file, so that one is written as a .pptx
        // and has to be recognized by its content. For the others the ending decides about the
        // format.
        presentation->writeCopy(talk, qstrcmp(ending, "bin") ? formatOfPath(talk) : FormatPptx);
        KVPresentation *own = program.addPresentation();
        ASSERT_EQ(S_OK, embed(own, talk));
        // Makes sure first that the note got into the object. For a format that keeps no notes,
        // the empty result below would otherwise mean nothing.
        ASSERT_EQ(QStringList("secret"), notesInObjects(own->coreDocument(), program.folder)) << ending;
        ASSERT_EQ(S_OK, own->SaveAs(tv_bstr(program.file("own-") + ending + QStringLiteral(".pptx")).get(), KVariant::missing(), 11, {}));
        for (const bool isMadeHere : { true, false })
            EXPECT_EQ(QStringList(QString()), notesInObjects(copied(own, isMadeHere)->coreDocument(), program.folder)) << ending << isMadeHere;
    }
    // Objects in objects.
    QString talk = program.file("talk.pptx");
    // Each round embeds the file that the last round wrote, so the fifth has five presentations in
    // one another, and the ones written in this loop have notes of their own. All of these must be
    // empty in the copy, down to the innermost.
    for (int depth = 1; depth < 6; ++depth) {
        KVPresentation *own = program.addPresentation();
        ASSERT_EQ(S_OK, embed(own, talk));
        notesText(own->coreDocument()->slides()->item(0), true)->InsertText(0, 0, u"secret", 6, nullptr, 0);
        const QStringList notes = notesInObjects(copied(own, true)->coreDocument(), program.folder);
        EXPECT_TRUE(notes.size() && notes.join(QString()).isEmpty()) << depth;
        // Sets the name for the next round in the same breath as it writes the file. The document
        // that is written is people's own one with its notes, and not the copy in the form.
        own->writeCopy(talk = program.file("outer%1.pptx").arg(depth), FormatPptx);
    }
    // What nobody here can write without its notes is only seen; all that is no presentation stays what it is.
    write("talk.odp", "PK\3\4 mimetypeapplication/vnd.oasis.opendocument.presentation secret");
    write("budget.txt", "secret");
    // The first is a presentation in a format that isn't written here, so its object is replaced
    // by what can be seen of it. The second is a plain text, and it stays an object with its
    // bytes, although the word in it is the same.
    for (const auto &[file, isKept] : { std::make_pair("talk.odp", false), std::make_pair("budget.txt", true) }) {
        KVPresentation *own = program.addPresentation();
        ASSERT_EQ(S_OK, embed(own, program.file(file)));
        int pictures = 0, objects = 0;
        visitAllShapes(copied(own, true)->coreDocument(), [&](drawing::AbstractShape *shape) {
            pictures += !shape->picture().isNull();
            objects += KVynOleCoreObject::isObject(shape) && KVynOleCoreObject(shape).file().bytes == "secret";
        });
        EXPECT_EQ(1, pictures) << file;
        EXPECT_EQ(isKept, objects) << file;
    }
}

TEST_F(PackageTest, privateFilesNeedAWord)
{
    for (const char *name : { "talks/near.txt", "talks/.git/config", "private/id_rsa", "private/diary", "private/photo.png" })
        write(name, "text");
    // A harmless name in the folder of the talk that is a link to a private file. linkedFiles()
    // gives the real path, so it is judged by the place where the file really is.
    QFile::link(program.file("private/diary"), program.file("talks/harmless.txt"));
    for (const char *address : { "near.txt", ".git/config", "../private/id_rsa", "../private/photo.png", "harmless.txt" })
        addLink(address);
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("talks/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    QStringList going;
    const QVector<LinkedFile> files = linkedFiles(presentation);
    for (const LinkedFile &file : files) {
        if (file.belongs)
            going += file.path;
    }
    EXPECT_EQ(files.size(), 5);
    // All five are found, so the others could be offered to people. By itself just the plain file
    // beside the talk goes: the second is in a hidden folder, the rest lies elsewhere. The photo
    // is merely opened by a click, and for those it doesn't help that it is a picture.
    EXPECT_EQ(going, QStringList(program.file("talks/near.txt")));
    // The name at the end of a path is looked for beside the presentation.
    write("talks/taxes.txt", "text");
    // Looks for the file and not for the address, as several addresses lead to it in turn. If it
    // isn't found at all, the test fails here, so that false always means that it was found and
    // doesn't go along.
    const auto goesAlong = [this] {
        for (const LinkedFile &file : linkedFiles(presentation)) {
            if (file.path.endsWith(QLatin1String("taxes.txt")))
                return file.belongs;
        }
        ADD_FAILURE();
        return false;
    };
    // All four end in the name of a file beside the talk, and by that name it is found. Their ways
    // lead somewhere else, though, so whoever wrote them can't have meant this file for sure, and
    // it needs a word.
    for (const char *address : { "C:\\Users\\ann\\taxes.txt", "../mail/taxes.txt", "..\\mail\\taxes.txt", "www.example.org/taxes.txt" }) {
        addLink(address);
        EXPECT_FALSE(goesAlong()) << address;
    }
    Gate::allowLink(Asker::of(presentation), program.file("talks/taxes.txt"));
    EXPECT_TRUE(goesAlong()) << "people made that link";
    write("talks/plan.txt", "text");
    // Backslashes come from another system. Turned round, the way goes up and back into `talks`
    // and ends at the file, so the whole address fits and not just the name at its end.
    addLink("..\\talks\\plan.txt");
    const QVector<LinkedFile> now = linkedFiles(presentation);
    EXPECT_TRUE(std::any_of(now.begin(), now.end(), [](const LinkedFile &file) { return file.belongs && file.path.endsWith(QLatin1String("plan.txt")); })) << "that is its whole way";

    const PackageRequest request { program.folder.path(), QStringLiteral("package"), true, false, going };
    ASSERT_EQ(packagePresentation(presentation, request, [](int, int) { return true; }), S_OK);
    // The list of the request decides: the package has the one file that was ticked, and none of
    // those that the presentation also leads to.
    EXPECT_EQ(QDir(program.file("package")).entryList(QDir::Files), QStringList({ "near.txt", "talk.pptx" }));
    EXPECT_TRUE(addresses(program.file("package/talk.pptx")).contains(QStringLiteral("near.txt")));
}

TEST_F(PackageTest, lostMediaAreFoundWhereThePackageIsMade)
{
    write("films/a.wav", "RIFF\x24\1\1\1WAVEfmt ");
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> sound;
    slide(presentation)->get_Shapes(shapes.put());
    ASSERT_EQ(shapes->AddMediaObject(tv_bstr(program.file("films/a.wav")).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, sound.put()), S_OK);
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    QDir().mkpath(program.file("usb"));
    // Asked while the sound still is where it was: nothing is missing, even though the folder that
    // is asked about is empty.
    EXPECT_EQ(missingMedia(presentation, program.file("usb")), QStringList());
    ASSERT_TRUE(QFile::rename(program.file("films/a.wav"), program.file("usb/a.wav")));
    EXPECT_EQ(missingMedia(presentation, program.file("usb")), QStringList());
    // The folder given here doesn't exist, so the sound is neither at its old place nor there. The
    // answer is the name at the end of the address, which is what people would look for.
    EXPECT_EQ(missingMedia(presentation, program.file("media")), QStringList("a.wav")) << "the speaker would find out on stage";
    const QVector<LinkedFile> all = foundMedia(presentation, program.file("usb"));
    ASSERT_EQ(1, int(all.size()));
    EXPECT_FALSE(all[0].belongs) << "what comes from others may have guessed a name";
    const QStringList found { all[0].path };
    EXPECT_EQ(found, QStringList(program.file("usb/a.wav")));
    const auto packed = [&](const QString &name, const QStringList &files) {
        // The package is made in the folder that has the lost sound. This is needed for more than
        // the place: the packer looks for lost media in the location of the request, and then
        // leads the medium to the copy.
        EXPECT_EQ(packagePresentation(presentation, { program.file("usb"), name, true, false, files }, [](int, int) { return true; }), S_OK);
        return QDir(program.file("usb/") + name).entryList(QDir::Files);
    };
    EXPECT_EQ(packed("package", found), QStringList({ "a.wav", "talk.pptx" }));
    // The sound lies in the location as before, but it isn't in the list. The package is made
    // without it and doesn't fail, as nobody has asked for it.
    EXPECT_EQ(packed("less", {}), QStringList("talk.pptx")) << "nothing goes along that people didn't see";

    // A stranger's address hides the way to people's own in codes of codes.
    write("private/own.wav", "RIFF\x24\1\1\1WAVEfmt ");
    write("usb/passport.png", "\x89PNG\r\n");
    tv_stdptr<IKDrawingDataMgr> data;
    presentation->coreDocument()->getDrawingDataManager(data.put());
    const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
    // The first address is coded twice: decoded once, %252F becomes %2F and still is no separator,
    // so it stays an odd file name that nothing has. The second names a file that is there but is
    // no sound or film. Both therefore count as missing.
    for (const char *address : { "x/..%252Fprivate%252Fown.wav", "x/passport.png" }) {
        data->media().front()->setText(MediaLink, QString::fromLatin1(address));
        EXPECT_EQ(missingMedia(presentation, program.file("usb")).size(), 1) << address;
    }

    // People's own film may be called like one of a server, or like one that came with a stranger's slide.
    const QByteArray usual = qgetenv("TMPDIR");
    qputenv("TMPDIR", QFile::encodeName(program.file("temporary"))); // they work in their own folder
    // All four end in the name of a sound that lies in the folder. For the short address it is
    // found and ticked. Those on a server aren't lost, so nothing is looked for. The guess finds
    // it, but leaves the decision to people.
    const struct {
        QString link;
        bool isFound, goesAlong;
    } links[] = { { "media/a.wav", true, true }, { "http://films.example/a.wav", false, false }, { "smb://server/films/a.wav", false, false },
        { guessedLink("/home/ann/a.wav"), true, false } };
    for (const auto &c : links) {
        data->media().front()->setText(MediaLink, c.link);
        const QVector<LinkedFile> media = foundMedia(presentation, program.file("usb"));
        EXPECT_EQ(c.isFound, !media.isEmpty()) << c.link.toStdString();
        EXPECT_EQ(c.goesAlong, !media.isEmpty() && media[0].belongs) << c.link.toStdString();
    }
    usual.isEmpty() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", usual);
}

/// Where people keep everything, a stranger's deck may name a recording as phones do.
TEST_F(PackageTest, onlySoundsThatPeopleLinkedAreTicked)
{
    const HomeOfPeople people;
    const QDir home = QDir::home();
    const QString sound = home.filePath(QStringLiteral("recording.wav")), deck = home.filePath(QStringLiteral("quiz.pptx")), other = program.file("other");
    // Puts the sound at the path unless it is there already. The loop removes and restores it, and
    // QFile::copy() refuses to replace a file, so this asks first.
    const auto hasSound = [&](const QString &path) { return QFile::exists(path) || QFile::copy(program.file("silence.wav"), path); };
    write("silence.wav", silence());
    ASSERT_TRUE(QDir().mkpath(other));
    const auto addSound = [&](KVPresentation *to) {
        tv_stdptr<vynoldapi::Shapes> shapes;
        slide(to)->get_Shapes(shapes.put());
        return shapes->AddMediaObject(tv_bstr(sound).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, tv_stdptr<vynoldapi::Shape>().put());
    };
    ASSERT_TRUE(hasSound(sound));
    ASSERT_EQ(S_OK, addSound(presentation));
    ASSERT_EQ(S_OK, presentation->writeCopy(deck, FormatPptx)); // nobody here chose anything for that
    // In the first round the deck is as a stranger could have sent it; at the end of that round
    // people add the same sound themselves and save. The second round then sees two links to one
    // file, which linkedFiles() lists once, and people's own link is enough to tick it.
    for (const bool isOwn : { false, true }) {
        ASSERT_TRUE(hasSound(sound));
        KVPresentation *opened = program.open(deck);
        ASSERT_TRUE(opened);
        const QVector<LinkedFile> linked = linkedFiles(opened);
        ASSERT_EQ(1, linked.size());
        EXPECT_EQ(isOwn, linked[0].belongs);
        // The sound is moved out of reach, so the medium counts as lost and is looked for in the
        // other folder. The copy there stays for the second round.
        ASSERT_TRUE(QFile::remove(sound) && hasSound(other + QStringLiteral("/recording.wav")));
        const QVector<LinkedFile> found = foundMedia(opened, other);
        ASSERT_EQ(1, found.size());
        EXPECT_EQ(isOwn, found[0].belongs) << "where the package is made";
        // Has to be back before it can be added, and the next round needs it beside the deck as
        // well.
        ASSERT_TRUE(hasSound(sound));
        ASSERT_EQ(S_OK, addSound(opened));
        ASSERT_EQ(S_OK, opened->Save());
        opened->Close(VARIANT_FALSE);
    }
    for (const QString &made : { sound, deck })
        QFile::remove(made);
}

TEST_F(PackageTest, severalFilesShareWhatTheyLinkTo)
{
    write("talks/notes.txt", "text");
    write("other/plain.txt", "text");
    addLink("notes.txt");
    ASSERT_EQ(presentation->SaveAs(tv_bstr(program.file("talks/talk.pptx")).get(), KVariant::missing(), 11, {}), S_OK);
    // Written into the same folder, so its short link leads to the same notes. This one is never
    // opened by the test: packToFolder() opens it itself, while the other is taken as it is open.
    ASSERT_EQ(presentation->writeCopy(program.file("talks/second.pptx"), 0), S_OK);
    addLink("notes.txt"); // not saved yet
    const QStringList files { program.file("talks/talk.pptx"), program.file("talks/second.pptx"), program.file("other/plain.txt"),
        program.file("missing.pptx") };
    // The last path leads nowhere. That is left out and isn't an error, so the whole still
    // succeeds.
    ASSERT_EQ(packToFolder(program.application, program.file("pack"), files), S_OK);
    // The notes are there once for both presentations, since one set of names serves the whole
    // folder and a file that is there isn't copied again. As with a package, the list needs an
    // empty `player` folder.
    EXPECT_EQ(QDir(program.file("pack")).entryList(QDir::Files), QStringList({ "notes.txt", "plain.txt", "second.pptx", "talk.pptx" }));
    // Two links, so the one that wasn't saved yet went along: the presentation has changes, and is
    // therefore written anew instead of being copied from the disk.
    EXPECT_EQ(addresses(program.file("pack/talk.pptx")), QStringList({ "notes.txt", "notes.txt" }));
    EXPECT_EQ(packToFolder(program.application, program.file("pack"), files), E_INVALIDARG) << "nothing there is touched";
}

// Who gets a copy back would see which of his guesses are there.
TEST_F(PackageTest, linksToGuessedFilesChangeAlike)
{
    const QString everything = QDir::tempPath(), target = program.folder.path();
    QFile own(everything + QStringLiteral("/vyn-passport.jpg"));
    ASSERT_TRUE(own.open(QFile::WriteOnly));
    drawing::LinkFolder known;
    // Moves a link from the temporary folder to the one of this test, which lies directly in it.
    // `known` is taken by reference, so a file that is allowed later changes the answers of the
    // same function.
    const auto moved = [&](const QString &address, const QString &to) { return movedLink(address, everything, to, known); };
    // This file exists and the one in the next line doesn't, and both get the same way up. The
    // answer would tell whoever wrote the link if just one of them were changed.
    EXPECT_EQ("../vyn-passport.jpg", moved("vyn-passport.jpg", target));
    EXPECT_EQ("../vyn-missing.jpg", moved("vyn-missing.jpg", target));
    EXPECT_EQ("C:\\vyn-passport.jpg", moved("C:\\vyn-passport.jpg", target));
    // None of these is a way from the folder: sites without a scheme, a mail address, a place
    // within the presentation and nothing at all. They come back letter by letter, the empty one
    // as well.
    for (const char *address : { "www.example.org", "example.org/a", "mailto:a@b", "#3", "" })
        EXPECT_EQ(address, moved(address, target).toStdString());
    EXPECT_TRUE(isGuessedLink(movedSource(QStringLiteral("later.wav"), {}, everything, target, Moving::Pages))) << "people may make one beside their own presentation";
    known.allowLink("vyn-passport.jpg", own.fileName());
    // Now it is people's own link, and it becomes the whole path. This is the one case in which it
    // matters that the file is there, and people know that already.
    EXPECT_EQ(own.fileName(), moved("vyn-passport.jpg", target));
    own.remove();
}

/// Which noted the files that people linked, and not by which links.
TEST_F(PackageTest, picturesOfEarlierVersionsStayWhenPeopleLinkOthersBesideThem)
{
    const HomeOfPeople people;
    const QString photo = QDir::homePath() + QStringLiteral("/Pictures/photo.png"), scan = QDir::homePath() + QStringLiteral("/Pictures/scan.png"), talk = program.file("talk.pptx");
    QImage red(10, 10, QImage::Format_RGB32);
    red.fill(Qt::red);
    ASSERT_TRUE(QDir().mkpath(QFileInfo(photo).path()) && red.save(photo) && red.save(scan));
    const auto link = [this](const QString &file) { return shapesOf(presentation)->AddPicture(tv_bstr(file).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 20, 20, nullptr); };
    // Waits for the pool and for pending events between closing and opening, since what was
    // allowed may be noted then. The settings that are changed below must not be written once more
    // afterwards.
    const auto reopen = [&] {
        presentation->Close(VARIANT_FALSE);
        zavlite::KThreadPool::globalInstance()->finish(10000);
        QCoreApplication::processEvents();
        presentation = program.open(talk);
    };
    ASSERT_EQ(S_OK, link(photo));
    ASSERT_EQ(S_OK, presentation->SaveAs(tv_bstr(talk).get(), KVariant::missing(), 11, {}));
    reopen();
    KSettingsStore &store = KSettingsStore::user();
    const QString all = QStringLiteral("6.0/vyn/Allowed/"), group = all + store.subgroups(all.chopped(1)).value(0);
    // Takes away the values that are empty or have several lines and leaves the others. What stays
    // tells which files people have linked, but no longer by which link. The first group is taken,
    // as this home has just one presentation.
    for (const QString &name : store.valueNames(group)) {
        if (const QString value = store.value(group, name).toString(); value.isEmpty() || value.contains(QLatin1Char('\n')))
            store.removeValue(group, name);
    }
    reopen();
    // The second picture is linked when the notes about the first one have been cut down. Saving
    // writes the notes anew, and the first picture must not drop out because its link isn't named
    // in them.
    ASSERT_EQ(S_OK, link(scan));
    ASSERT_EQ(S_OK, presentation->Save());
    reopen();
    tv_stdptr<IKDrawingDataMgr> data;
    presentation->coreDocument()->getDrawingDataManager(data.put());
    const auto pictures = drawing::linkedPictures(data->pictureStore());
    // Both are counted first, so that a lost link can't pass as a picture without trouble.
    EXPECT_EQ(2u, pictures.size());
    for (const auto &picture : pictures)
        EXPECT_FALSE(picture->image().isNull()) << picture->fileName().toStdString();
}

/// People link a photo again that a presentation of theirs shows already, and keep that elsewhere. Other programs know only what the file says.
TEST_F(PackageTest, linksBesidePeoplesOwnGoOnLeadingToTheSamePhoto)
{
    const HomeOfPeople people;
    const QString documents = QDir::homePath() + QStringLiteral("/Documents"), photo = documents + QStringLiteral("/Work/photo.png"), made = documents + QStringLiteral("/Work/talk.pptx");
    QImage red(10, 10, QImage::Format_RGB32);
    red.fill(Qt::red);
    ASSERT_TRUE(QDir().mkpath(documents + QStringLiteral("/Work")) && QDir().mkpath(documents + QStringLiteral("/Final")) && QDir().mkpath(QDir::homePath() + QStringLiteral("/Desktop")) && red.save(photo));
    {
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        // The presentation shows the photo by its bare name on the background, and nobody chose
        // that here: it is set on the model and written as a copy. The shape that people add later
        // leads to the same file.
        presentation->coreDocument()->slides()->item(0)->getBackground(1)->setFill(linkTo(presentation, QStringLiteral("photo.png")));
    }
    ASSERT_EQ(S_OK, presentation->writeCopy(made, FormatPptx));
    // The first place lies beside the folder `Work`, within the documents, the second on the
    // desktop. The talk is opened from the same file in both rounds.
    for (const char *place : { "/Documents/Final", "/Desktop" }) {
        const QString folder = QDir::homePath() + QLatin1String(place);
        KVPresentation *talk = program.open(made);
        ASSERT_EQ(S_OK, shapesOf(talk)->AddPicture(tv_bstr(photo).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 50, 50, nullptr));
        ASSERT_EQ(S_OK, talk->SaveAs(tv_bstr(folder + QStringLiteral("/talk.pptx")).get(), KVariant::missing(), 11, {}));
        const IKBlipAtom *former = talk->coreDocument()->slides()->item(0)->getBackground(1)->fill().blip().blipAtom();
        EXPECT_FALSE(former->image().isNull()) << place;
        // Puts the address to the new folder and compares the result with the photo, as another
        // program would read it. It has to fit within the documents. On the desktop it may not,
        // and then the message is all that one sees of it.
        const bool leadsThere = QDir::cleanPath(QDir(folder).filePath(former->fileName())) == photo;
        EXPECT_TRUE(leadsThere || !folder.startsWith(documents)) << former->fileName().toStdString();
        // From here to the end of the round, pictures answer as for a file that others get. People
        // still see the background, as the check above shows, but its bytes don't go into such a
        // file, since it was never chosen by its own link.
        const drawing::WrittenForOthers file;
        EXPECT_TRUE(former->image().isNull()) << place << ": a stranger may have guessed it";
    }
}
