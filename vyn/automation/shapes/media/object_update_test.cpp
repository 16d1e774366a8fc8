/*
 * Takes embedded files and links to files through what people do with them, such as adding,
 * updating, opening, saving, undoing and pasting, and checks which bytes, pictures and permissions
 * remain. Helpers write small files into the folder of `program`, put them on a slide through the
 * API and hand back the core shape, which KVynOleCoreObject then reads. Pictures are told apart by
 * their middle pixel: white is an empty slide, another colour a covered one. Changes made straight
 * to core shapes need an open KTransToolGuard, and the number of such steps matters wherever a
 * test undoes them. Pictures, previews and backups may arrive late, so tests run events, wait, or
 * fetch pending pictures with takeExpected() before they look.
 */
#include "vyn/automation/shapes/media/object_update.h"

#include "core/api/shape_formats.h"
#include "core/app/dialog/message_box.h"
#include "core/base/class_table.h"
#include "core/base/compound_file.h"
#include "core/chart/workbook.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/fill.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/picture_colors.h"
#include "core/layer/document_rights.h"
#include "core/markup/zip_archive.h"
#include "core/paint/file_preview.h"
#include "core/paint/variant_image.h"
#include "core/runtime/file_program.h"
#include "core/runtime/log.h"
#include "core/runtime/product.h"
#include "core/runtime/settings_store.h"
#include "core/store/raw_parts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/ole_extender.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/first_slide_picture.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/protection.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/application/presentation/serving/linked_slide.h"
#include "vyn/application/windows/front.h"
#include "vyn/application/windows/window_makers.h"
#include "vyn/application/windows/window_registration.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/automation/shapes/media/opened_objects.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/automation/slides/slide_clipboard.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/clipboard/object_formats.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/view/images/slide_cache.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QCheckBox>
#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>
#include <QMessageBox>
#include <QMimeData>
#include <QPainter>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QThread>
#include <QUrl>
#include <qtestsupport_core.h>

namespace {

/// Stands for the desktop.
class ProgramOfFiles {
public:
    // The hook is shared by the whole process. The lambda keeps `this`, so the object has to live
    // as long as a test may open files; its destructor puts the former hook back.
    ProgramOfFiles()
    {
        // The comma notes the path first and then makes true the result of the lambda. No program
        // is started.
        openInItsProgram = [this](const QString &file) { return opened = file, true; };
    }
    ~ProgramOfFiles() { openInItsProgram = m_usual; }
    QString opened;

private:
    // A default member initialiser runs before the body of the constructor, so this still catches
    // the hook as it was before the replacement.
    const decltype(openInItsProgram) m_usual = openInItsProgram;
};

// The converter command is an override for the whole process. Emptying it after each test keeps
// the script that picturesOfOtherProgramsFollowInTheSameStep sets from being run by a test that
// follows.
struct ObjectUpdate : ShapesTest {
    ~ObjectUpdate() override { zrt::product::overrideValue(QStringLiteral("Support/ConverterCommand"), {}); }

    /// A deck whose only slide is white, or covered by a shape.
    QString deck(bool isCovered)
    {
        KVPresentation *other = program.addPresentation();
        other->ensureFirstSlide();
        if (isCovered)
            cover(other);
        // The name is the same at every call, so a second call replaces the file under a path that
        // objects already know. Tests let a source change that way: deck(false), add(), then
        // deck(true).
        const QString path = program.file("chart.pptx");
        other->writeCopy(path, FormatPptx);
        other->Close(VARIANT_TRUE);
        return path;
    }
    // The shape starts in the top left corner and is 2000 wide and high, enough to lie over the
    // middle of the slide, where centre() looks. `slide` counts from 0, so cover(presentation, 1)
    // covers the second one.
    static void cover(KVPresentation *deck, int slide = 0)
    {
        zbase::tv_stdptr<vynoldapi::Shapes> all;
        createShapes(deck, deck->coreDocument()->slides()->item(slide)->getShapeTree(), all.put());
        all->AddShape(oldapi::ZavAutoShapeType(1), 0, 0, 2000, 2000, nullptr);
    }
    // Goes through the API as a script would and returns the core shape behind the result. The
    // object shows its content, not an icon, where the file can be painted. EXPECT is used since
    // gtest's ASSERT can't leave a function that returns a value; callers test the shape
    // themselves.
    drawing::AbstractShape *add(const QString &path, bool isLinked)
    {
        using namespace oldapi;
        zbase::tv_stdptr<vynoldapi::Shape> added;
        EXPECT_EQ(S_OK, shapes->AddOLEObject(50, 50, -1, -1, nullptr, zbase::tv_bstr(path).get(), zavFalse, nullptr, 0, nullptr,
                            isLinked ? zavTrue : zavFalse, added.put()));
        return getCoreShapeOfApiShape(added.get());
    }
    HRESULT link(drawing::AbstractShape *shape, const QString &source)
    {
        KTransToolGuard step(presentation->GetTextTransactionTool(), QStringLiteral("test"));
        const HRESULT hr = links::setSource(shape, source);
        // The guard learns here whether the change succeeded. S_FALSE passes SUCCEEDED, too, so a
        // source that was set with that result still counts as a step.
        step.done = SUCCEEDED(hr);
        return hr;
    }
    // WriteOnly empties a file that exists, so the bytes replace its content. A failed ASSERT
    // leaves this function alone, and the calling test goes on.
    static void write(const QString &path, const QByteArray &bytes)
    {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    }
    static QRgb centre(const drawing::AbstractShape *shape)
    {
        const QImage image = shape->picture().blip().blipAtom()->image().toImage();
        // The mask drops alpha: opaque white 0xFFFFFFFF becomes 0xFFFFFF, the number that the
        // tests compare with. A clear pixel would count by its colour bits alone. The shape must
        // have a picture with a blip.
        return image.pixel(image.rect().center()) & 0xFFFFFF;
    }
    // A file that can't be opened gives the same empty array as an empty file, so a missing file
    // shows up as a failed comparison and not as an error of its own.
    static QByteArray read(const QString &path)
    {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
};

}

TEST_F(ObjectUpdate, whatIsStoredTellsProgramAndSignWhereNothingElseDoes)
{
    // Starts from a well-formed object and then swaps its stored parts, so that program and icon
    // sign can be found in the streams alone.
    drawing::AbstractShape *object = add(deck(false), false);
    ASSERT_TRUE(object);
    const auto stream = [](const char *name, const QByteArray &bytes) {
        const auto made = std::make_shared<StorageEntry>();
        made->name = QLatin1String(name);
        made->data = shareBlock(gblFromBytes(bytes));
        return made;
    };
    const CLSID program = zbase::KClassTable::instance().findProgId("PowerPoint.Show.12")->id;
    StorageEntry root;
    root.isStorage = true;
    guidFromText("00000300-0000-0000-C000-000000000046", &root.classId); // any link
    const QByteArray names = QByteArray::fromHex("00000000" "060000004142" "00000000"); // the first and the last are empty
    // The class id of the program comes last, behind three names of which one isn't empty. A
    // reader has to step over each by its length to find it; one that expects it at a fixed place
    // gets the wrong bytes.
    root.insert(stream("\1Ole", QByteArray::fromHex("01000002" "01000000" "00000000" "00000000") + names + "\xFF\xFF\xFF\xFF"
            + QByteArray(reinterpret_cast<const char *>(&program), sizeof program)));
    // add() embedded the deck with its content shown, so the answer of isIcon() below can't come
    // from the way the object was made.
    root.insert(stream("\3ObjInfo", QByteArray::fromHex("4000")));
    zav::RawParts parts;
    // Each part is a copy. Changed or not, it goes into the new list, because setRawParts()
    // replaces the whole set and a part left out would be gone.
    for (zav::RawParts::Part part : object->rawParts().parts()) {
        // Renaming the attribute keeps the XML well-formed, while progId() no longer finds the
        // name of the program there.
        if (part.owner == QLatin1String("graphicData"))
            part.bytes = zbase::byteSource(part.bytes->read().replace("progId=", "was="));
        else if (part.name.endsWith(QLatin1String("/package")))
            part.bytes = zbase::byteSource(writeCompoundFile(root), part.bytes->name());
        parts.append(part);
    }
    object->setRawParts(parts);
    // The class id in the stream has to be turned back into the name it was looked up by above.
    EXPECT_EQ("PowerPoint.Show.12", KVynOleCoreObject(object).progId());
    EXPECT_TRUE(KVynOleCoreObject(object).isIcon());
}

TEST_F(ObjectUpdate, presentationsShowTheirFirstSlide)
{
    // Both kinds take the same way: a white picture, a smaller frame, a newer file, an update, one
    // undo. The first round leaves its embedded object on the slide, which matters to the link
    // check in the second.
    for (const bool isLinked : { false, true }) {
        const QString path = deck(false);
        drawing::AbstractShape *object = add(path, isLinked);
        ASSERT_TRUE(object);
        EXPECT_FALSE(KVynOleCoreObject(object).isIcon());
        EXPECT_EQ(centre(object), 0xFFFFFFu);
        {
            KTransToolGuard step(presentation->GetTextTransactionTool(), QStringLiteral("test"));
            // A frame of a third in width and height stands for one that people have scaled. The
            // update has to keep it and not go back to the size that the file asks for.
            object->setExtents(object->extents() / 3);
            step.done = 1;
        }
        const QSizeF size = object->extents();
        deck(true);
        if (isLinked) {
            // The embedded object of the round before still lies on this slide. It must not be
            // collected, so the list holds this one shape.
            ASSERT_EQ(KVynOleLinks(presentation).CollectLinks(), std::vector<drawing::AbstractShape *> { object });
            EXPECT_EQ(S_OK, KVynOleLinks(presentation).Update(Asker::people(), KVynOleLinks(presentation).CollectLinks()));
        } else {
            EXPECT_EQ(S_OK, updateObject(presentation, object, { "chart.pptx", read(path) }, ObjectPicture::AtOnce));
            // Embedded objects carry the new file itself, so the bytes are compared with the disk.
            // The linked branch has no such check, for there only the picture changes.
            EXPECT_EQ(KVynOleCoreObject(object).file().bytes, read(path));
        }
        EXPECT_NE(centre(object), 0xFFFFFFu);
        // Extents count 12700 to a point, so 1000 is less than a tenth of a point. Rounding
        // passes, a jump back to three times the width doesn't.
        EXPECT_NEAR(object->extents().width(), size.width(), 1000);
        // One step back has to bring the white picture. Had file and picture been two steps, the
        // embedded object would be left half undone.
        presentation->undo().Undo(0, 1);
        EXPECT_EQ(centre(object), 0xFFFFFFu);
    }
}

TEST_F(ObjectUpdate, damageIsNoMatterForPictures)
{
    const QString path = deck(false);
    const QByteArray whole = read(path);
    // The closing record of a ZIP archive takes at least 22 bytes. With 30 bytes cut off it is
    // gone, so the slide has to be found without the directory that the record leads to.
    write(path, whole.left(whole.size() - 30));
    // The observer is a lambda without captures, so what it fills has to be static. clear() makes
    // up for that: a static list would keep the entries of an earlier run in the same process.
    static QStringList problems;
    zrt::setProblemObserver([](const QString &message) { problems << message; });
    problems.clear();
    QImage picture;
    EXPECT_EQ(S_OK, pictureOfFile(path, nullptr, &picture));
    // Taken off before the checks, so that problems of later tests don't end up in this list.
    zrt::setProblemObserver(nullptr);
    EXPECT_EQ(QStringList(), problems) << "galleries ask while they paint";
}

TEST_F(ObjectUpdate, filesOfKnownProgramsKeepTheirProgram)
{
    const QString sample = qEnvironmentVariable("VYN_SAMPLES") + "/ppt/49648.ppt", old = program.file("old.ppt");
    // QFile::copy gives false for a missing source as well, so a machine without the samples skips
    // the test and doesn't fail it.
    if (!QFile::copy(sample, old))
        GTEST_SKIP() << "VYN_SAMPLES leads to no samples";
    // One letter is no workbook. A link to it still gets Excel.Sheet.8 by the name of the file,
    // but embedded it is expected to be a plain Package: the two ways judge the same file
    // differently.
    write(program.file("sheet.xls"), "x");
    const struct {
        QString path;
        bool isLinked;
        const char *program;
    } cases[] = { { old, false, "PowerPoint.Show.8" }, { old, true, "PowerPoint.Show.8" }, { program.file("sheet.xls"), true, "Excel.Sheet.8" },
        { program.file("sheet.xls"), false, "Package" } };
    for (const auto &c : cases) {
        drawing::AbstractShape *object = add(c.path, c.isLinked);
        ASSERT_TRUE(object);
        EXPECT_EQ(c.program, KVynOleCoreObject(object).progId()) << c.isLinked;
        // A link keeps no bytes of its file, which would travel with the presentation otherwise;
        // an embedded object has to return them unchanged.
        EXPECT_EQ(c.isLinked ? QByteArray() : read(c.path), KVynOleCoreObject(object).file().bytes) << c.program;
    }
}

TEST_F(ObjectUpdate, iconsBecomeContentAgain)
{
    drawing::AbstractShape *object = add(deck(true), false);
    ASSERT_TRUE(object);
    // Size and colour are noted before the icon takes their place. Showing the content again has
    // to bring both back, although the icon has a picture and a frame of its own.
    const QSizeF size = object->extents();
    const QRgb covered = centre(object);
    {
        KTransToolGuard step(presentation->GetTextTransactionTool(), QStringLiteral("test"));
        ASSERT_EQ(S_OK, KVynOleCoreObject(object).SetIconDisplay({}, 0, "Figures"));
        step.done = 1;
    }
    EXPECT_TRUE(KVynOleCoreObject(object).isIcon());
    ASSERT_EQ(S_OK, showContent(presentation, object));
    EXPECT_FALSE(KVynOleCoreObject(object).isIcon());
    EXPECT_EQ(centre(object), covered);
    EXPECT_NEAR(object->extents().width(), size.width(), 1000);
}

TEST_F(ObjectUpdate, contentOfOtherFilesIsShownOnceTheyMayBeRead)
{
    const QString file = deck(true), secret = program.file("secret.pptx");
    drawing::AbstractShape *object = add(file, true);
    // The link is made to chart.pptx and only then led to the copy. Adding a file oneself counts
    // as leave to read it, so linking secret.pptx at once would leave nothing to ask about. The &&
    // keeps the order: the copy exists before the link leads to it.
    ASSERT_TRUE(object && QFile::copy(file, secret) && link(object, secret) == S_OK);
    {
        KTransToolGuard step(presentation->GetTextTransactionTool(), QStringLiteral("test"));
        ASSERT_EQ(S_OK, KVynOleCoreObject(object).SetIconDisplay({}, 0, "Figures"));
        step.done = 1;
    }
    // S_FALSE is neither done nor failed: without an answer nothing is read, and the object stays
    // the icon it was.
    EXPECT_EQ(S_FALSE, showContent(presentation, object)) << "nobody is there to ask";
    EXPECT_TRUE(KVynOleCoreObject(object).isIcon());
    // Leave is given for one asker, one wish and one file. With it the same call goes through, so
    // the refusal above was a matter of permission and not of the file.
    Gate::allow(Asker::of(presentation), Wish::ReadFile, secret);
    EXPECT_EQ(S_OK, showContent(presentation, object));
    EXPECT_FALSE(KVynOleCoreObject(object).isIcon());
}

TEST_F(ObjectUpdate, copiedSlidesCanBeLinked)
{
    KVPresentation *other = program.addPresentation();
    other->ensureFirstSlide();
    const QString path = program.file("slides.pptx");
    zbase::tv_stdptr<ISlide> second;
    {
        KTransToolGuard step(other->GetTextTransactionTool(), QStringLiteral("test"));
        // The new slide goes to position 1, counted from 0, and becomes the second. The first
        // stays white throughout, which makes a wrong slide visible by its colour.
        ASSERT_EQ(S_OK, newSlide(other->coreDocument(), 1, oldapi::vyLayoutTitle, second.put()));
        step.done = 1;
    }
    EXPECT_TRUE(vynMimeData::linkIn(vynMimeData::copyOfPages({ second.get() }).get()).name.isEmpty()) << "it lies nowhere yet";
    zbase::tv_stdptr<vynoldapi::Shapes> all;
    createShapes(other, second->getShapeTree(), all.put());
    all->AddShape(oldapi::ZavAutoShapeType(1), 0, 0, 2000, 2000, nullptr);
    // A link needs a path. The same slide copied before this call carries no link; the copy made
    // after it does.
    ASSERT_EQ(S_OK, other->SaveAs(zbase::tv_bstr(path).get(), KVariant::missing(), 11, {}));
    const auto data = vynMimeData::copyOfPages({ second.get() });
    PasteWish wish;
    // With this wish the copied slide becomes a linked object. Without it, pasteOntoPage() would
    // choose a form by what the data offers.
    wish.object.isLinked = true;
    ShapeList added;
    ASSERT_EQ(S_OK, pasteOntoPage(data.get(), slide()->getShapeTree(), wish, &added));
    ASSERT_EQ(1, added.size());
    EXPECT_EQ(KVynOleCoreObject(added[0]).GetLinkRecord().linkFile, path);
    // The first slide of that file is white, so a picture of another colour can only show the
    // second. It is kept to compare with after the updates.
    const QRgb covered = centre(added[0]);
    EXPECT_NE(covered, 0xFFFFFFu);
    EXPECT_EQ(S_OK, KVynOleLinks(presentation).Update(Asker::people(), KVynOleLinks(presentation).CollectLinks()));
    EXPECT_EQ(centre(added[0]), covered) << "that slide, not the first";

    // What isn't saved there counts, too.
    const auto update = [&] { return KVynOleLinks(presentation).UpdateLink(Asker::people(), added[0], ObjectPicture::AtOnce); };
    zbase::tv_stdptr<vynoldapi::Slides> slides;
    zbase::tv_stdptr<vynoldapi::_Slide> linked;
    ASSERT_EQ(S_OK, forScripts(other)->get_Slides(slides.put()));
    // The API counts slides from 1, the core document from 0: Item(2) here is item(1) there.
    ASSERT_EQ(S_OK, slides->Item(KVariant(2), linked.put()));
    ASSERT_EQ(S_OK, linked->Delete());
    // A missing slide has a result of its own, apart from a missing file. explain() needs the
    // shape as well, since the text names the file that the link leads to.
    EXPECT_EQ(LinkedPartMissing, update());
    EXPECT_EQ(centre(added[0]), covered) << "no other slide in its place";
    EXPECT_TRUE(KVynOleLinks::explain(LinkedPartMissing, added[0]).contains("slides.pptx"));
    // Undone in the other presentation, the slide is found again by the same link, so the failed
    // update hasn't spoilt what the link remembers.
    other->undo().Undo(0, 1);
    EXPECT_EQ(S_OK, update());
}

TEST_F(ObjectUpdate, slidesOfTheSamePresentationAreShownOnlyWherePeopleLinkedThem)
{
    constexpr QRgb White = 0xFFFFFF;
    const QString path = program.file("own.pptx");
    zbase::tv_stdptr<ISlide> second;
    {
        KTransToolGuard step(presentation->GetTextTransactionTool(), QStringLiteral("test"));
        // The second slide is the source, and the link to it will lie on the first, so
        // presentation and linked file are one and the same.
        ASSERT_EQ(S_OK, newSlide(presentation->coreDocument(), 1, oldapi::vyLayoutBlank, second.put()));
        step.done = 1;
    }
    ASSERT_EQ(S_OK, presentation->SaveAs(zbase::tv_bstr(path).get(), KVariant::missing(), 11, {}));
    PasteWish wish;
    wish.object.isLinked = true;
    ShapeList added;
    // Pasting counts as people's own choice of this link. That is why Save may renew its picture
    // further down without a question.
    ASSERT_EQ(S_OK, pasteOntoPage(vynMimeData::copyOfPages({ second.get() }).get(), slide()->getShapeTree(), wish, &added));
    ASSERT_EQ(1, added.size());
    EXPECT_EQ(White, centre(added[0]));
    // Covers the linked slide and not the one with the object. The picture changes only when Save
    // looks at the slide again.
    cover(presentation, 1);
    EXPECT_EQ(S_OK, presentation->Save());
    EXPECT_NE(White, centre(added[0])) << "what is written shows the slide as it is";
    // Takes back the shape. Were the picture that Save renewed a step of its own, this would take
    // back the picture instead, and the next Save would find the slide still covered.
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(S_OK, presentation->Save());
    EXPECT_EQ(White, centre(added[0])) << "what people took back isn't in it any more";
    // The second Save changed the picture once more, yet the shape can still be redone. A renewal
    // written as an ordinary step would have emptied the redo list.
    EXPECT_EQ(1, presentation->undo().GetRedoCount());
    // The renewal happens before the state counts as saved; otherwise each Save would leave the
    // presentation changed again.
    EXPECT_TRUE(presentation->isSaved());

    // Counts the links that are followed without being asked for. CollectLinks() finds the link
    // either way, so the two lists differ once the permission is gone.
    const auto followed = [](KVPresentation *deck) { return KVynOleLinks(deck).CollectAutomaticLinks(links::Kind::Object).size(); };
    presentation->Close(VARIANT_FALSE);
    presentation = program.open(path);
    EXPECT_EQ(1u, followed(presentation)) << "also tomorrow";
    Gate::keep(Asker::of(presentation), {}); // whoever else gets the file made none of its links
    EXPECT_EQ(0u, followed(presentation));
    cover(presentation, 1);
    const std::vector<drawing::AbstractShape *> all = KVynOleLinks(presentation).CollectLinks();
    ASSERT_EQ(1u, all.size());
    // The link isn't followed now, so its picture stays white although the slide it names is
    // covered and saved.
    EXPECT_EQ(S_OK, presentation->Save());
    EXPECT_EQ(White, centre(all[0]));
    // An update that people ask for gives the permission back as well: afterwards followed() finds
    // the link again.
    EXPECT_EQ(S_OK, KVynOleLinks(presentation).UpdateLink(Asker::people(), all[0], ObjectPicture::AtOnce)) << "by hand";
    EXPECT_NE(White, centre(all[0]));
    EXPECT_EQ(1u, followed(presentation));

    zbase::tv_stdptr<vynoldapi::Slides> slides;
    zbase::tv_stdptr<vynoldapi::_Slide> shown;
    ASSERT_EQ(S_OK, forScripts(presentation)->get_Slides(slides.put()));
    ASSERT_EQ(S_OK, slides->Item(KVariant(2), shown.put()));
    ASSERT_EQ(S_OK, shown->Delete());
    // The linked slide is deleted, yet Save succeeds. The old picture stays, and the notice tells
    // people of it.
    EXPECT_EQ(S_OK, presentation->Save());
    EXPECT_EQ(1u, presentation->notices().all().count(KPresentationNotices::LostSlide)) << "the file still shows what is gone";
}

TEST_F(ObjectUpdate, linkedSlidesHoldOnlyPicturesThatPeopleChose)
{
    // Gives an empty path if the image couldn't be saved, so the calls that need the photo fail
    // instead of working with a file that isn't there.
    const auto photo = [this](const char *name, Qt::GlobalColor color) {
        QImage image(100, 100, QImage::Format_RGB32);
        image.fill(color);
        const QString path = program.file(name);
        return image.save(path) ? path : QString();
    };
    const QString path = deck(false), chosen = photo("chosen.png", Qt::green), guessed = photo("guessed.png", Qt::red);
    KVPresentation *source = program.open(path);
    zbase::tv_stdptr<vynoldapi::Shapes> all;
    zbase::tv_stdptr<vynoldapi::Shape> left, right;
    createShapes(source, source->coreDocument()->slides()->item(0)->getShapeTree(), all.put());
    // Both shapes start with the chosen photo. They begin at 0 and 300 and are 300 wide, so their
    // middles lie at 150 and 450, the positions called Chosen and Guessed below.
    for (auto *added : { &left, &right })
        ASSERT_EQ(S_OK, all->AddPicture(zbase::tv_bstr(chosen).get(), oldapi::zavTrue, oldapi::zavFalse, added == &left ? 0 : 300, 0, 300, 300, added->put()));
    drawing::AbstractShape *guess = getCoreShapeOfApiShape(right.get());
    zbase::tv_stdptr<IKDrawingDataMgr> data;
    zbase::tv_stdptr<IKBlipAtom> link;
    source->coreDocument()->getDrawingDataManager(data.put());
    // This link is made in the picture store, past AddPicture, and by name alone. It looks like
    // one that a file brought along: nobody picked guessed.png here.
    ASSERT_EQ(S_OK, data->pictureStore()->createLink(QStringLiteral("guessed.png"), link.put()));
    drawing::Fill fill = drawing::pictureOf(guess);
    // The fill is taken over whole and only its blip replaced, so the shape keeps everything else
    // that AddPicture gave it.
    fill.setBlip(drawing::Blip(link.get()));
    {
        KTransToolGuard step(source->GetTextTransactionTool(), QStringLiteral("test"));
        drawing::setPictureOf(guess, fill);
        step.done = 1;
    }
    // The first look happens while the source is open, the second reads the closed file. Both have
    // to know the same two pictures.
    ASSERT_EQ(S_OK, source->Save());
    const auto at = [&path](double points) {
        QImage picture;
        EXPECT_EQ(S_OK, KVynOleItemObject(path, {}).GetData(&picture));
        return picture.pixelColor(int(points / 72 * LinkedSlideDpi / 2), 100).name().toStdString();
    };
    constexpr double Chosen = 150, Guessed = 450;
    // The green picture has to show every time, which proves that the slide is painted at all.
    // Only the red one depends on leave: comparing two truth values also fails if it appears too
    // early.
    const auto look = [&](const char *when, bool isHandedOn) {
        EXPECT_EQ("#00ff00", at(Chosen)) << when;
        EXPECT_EQ(isHandedOn, at(Guessed) == "#ff0000") << when;
    };
    look("open", false);
    source->Close(VARIANT_FALSE);
    look("closed", false);
    // Given to the path while the presentation is closed. The last look checks that the same leave
    // holds once it is open again.
    Gate::allow(Asker::ofFile(path), Wish::HandOnFile, guessed);
    look("closed, and agreed", true);
    program.open(path);
    look("opened again", true);
}

namespace {
struct Windows {
    // The makers lie in one place for the process. Emptying them afterwards lets tests without
    // windows run as if none had been registered.
    Windows() { registerWindows(); }
    ~Windows() { windowMakers() = {}; }
};
// The order of the bases counts: Windows is built first and destroyed last, so the makers are
// there before the fixture exists and until after it is gone.
struct ObjectUpdateInWindows : Windows, ObjectUpdate {
    // Brings a presentation to the front as people do by clicking its window, and lets the work
    // that follows from it run.
    static void comeBack(KVPresentation *to)
    {
        Front::get().bring(static_cast<IKVynWindow *>(to->GetActiveDocumentWindow()));
        // Thirty rounds with 10 ms of sleep give at least 300 ms. The time is fixed since several
        // tests check that nothing happens, and for that there is no condition to wait for.
        for (int i = 0; i < 30; ++i) {
            QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
            QThread::msleep(10);
        }
    }
};
}

TEST_F(ObjectUpdateInWindows, linksFollowTheirSourceWhenPeopleComeBack)
{
    const QString path = deck(false), own = program.file("own.pptx");
    drawing::AbstractShape *object = add(path, true);
    ASSERT_TRUE(object);
    // Saved before the source is opened, so isSaved() can show below whether merely coming back
    // has changed something.
    ASSERT_EQ(S_OK, presentation->SaveAs(zbase::tv_bstr(own).get(), KVariant::missing(), 11, {}));

    KVPresentation *source = program.open(path);
    ASSERT_TRUE(source);
    comeBack(presentation);
    EXPECT_TRUE(presentation->isSaved()) << "nothing has changed";
    comeBack(source);
    cover(source);
    // The source has changed, but its presentation is still in front. The link is looked at when
    // people return, not at each change.
    EXPECT_EQ(centre(object), 0xFFFFFFu) << "people work elsewhere";
    comeBack(presentation);
    // The source was covered and not saved. The new picture therefore comes from the open
    // presentation, as its file still shows a white slide.
    EXPECT_NE(centre(object), 0xFFFFFFu) << "saved or not";
    // Undoes the new picture. The source hasn't changed since, so coming back mustn't put the same
    // picture in again.
    presentation->undo().Undo(0, 1);
    comeBack(source);
    comeBack(presentation);
    EXPECT_EQ(centre(object), 0xFFFFFFu) << "what was taken back doesn't return by itself";
    comeBack(source);
    cover(source);
    comeBack(presentation);
    // The source has a new state, but taking it over as a step would empty the redo list and with
    // it the picture that people took back. So the count stays 1.
    EXPECT_EQ(1, presentation->undo().GetRedoCount()) << "nor does the next change take it away";
    source->Close(VARIANT_FALSE);

    // Whoever sends a presentation doesn't learn what lies on this computer.
    presentation->Close(VARIANT_FALSE);
    KVPresentation *sent = program.open(own);
    // Replaces the source on the disk with a covered deck. The picture in `sent` has to stay white
    // though its link leads to this file.
    deck(true);
    KVPresentation *other = program.addPresentation();
    // Another presentation goes to the front first; without that, bringing `sent` forward would be
    // no return.
    comeBack(other);
    comeBack(sent);
    const auto links = KVynOleLinks(sent).CollectLinks();
    ASSERT_EQ(1u, links.size());
    EXPECT_EQ(centre(links[0]), 0xFFFFFFu);

    // In a shared folder, the name of a file that was let in may lead to another one of people's own.
    ASSERT_EQ(S_OK, KVynOleLinks(sent).UpdateLink(Asker::people(), links[0], ObjectPicture::AtOnce));
    EXPECT_NE(centre(links[0]), 0xFFFFFFu);
    const QString secret = program.file("secret.pptx");
    // Afterwards the known path is a symbolic link to a white deck. If the permission held for the
    // name alone, the picture would turn white again. deck(false) has to run first: it writes the
    // file that is copied and then removed.
    ASSERT_TRUE(QFile::copy(deck(false), secret) && QFile::remove(path) && QFile::link(secret, path));
    comeBack(other);
    comeBack(sent);
    EXPECT_NE(centre(links[0]), 0xFFFFFFu);
}

TEST_F(ObjectUpdateInWindows, linksFollowASourceWhoseFileIsGoneWhilePeopleWorkOnIt)
{
    const QString path = deck(false);
    drawing::AbstractShape *object = add(path, true);
    ASSERT_TRUE(object);
    KVPresentation *source = program.open(path);
    ASSERT_TRUE(source);
    // Both presentations have been in front while the file still exists. From the removal to the
    // SaveAs, the source lives in its window alone.
    for (KVPresentation *front : { source, presentation, source })
        comeBack(front);
    ASSERT_TRUE(QFile::remove(path));
    comeBack(presentation);
    comeBack(source);
    // Writes a new file to the old path. The link has to take it for the same source and follow
    // the change that comes next, although that one isn't saved.
    ASSERT_EQ(S_OK, source->SaveAs(zbase::tv_bstr(path).get(), KVariant::missing(), 11, {}));
    cover(source);
    comeBack(presentation);
    EXPECT_NE(centre(object), 0xFFFFFFu);
}

// There, the link has a name that tells no folder.
TEST_F(ObjectUpdateInWindows, linksInFormsOfOthersFollowASourceThatPeopleRename)
{
    const HomeOfPeople people;
    const QString arrivals = QStandardPaths::writableLocation(QStandardPaths::DownloadLocation), path = deck(false), renamed = program.file("renamed.pptx");
    ASSERT_TRUE(QDir().mkpath(arrivals));
    ASSERT_EQ(S_OK, presentation->SaveAs(zbase::tv_bstr(arrivals + QStringLiteral("/form.pptx")).get(), KVariant::missing(), 11, {}));
    // Declares the form the work of others. What is noted in it may go back to them, so it mustn't
    // hold people's folders, as the check of file().name at the end shows.
    placesOf(presentation)->setMadeHere(false);
    // Two links to the same file that differ in their origin: the first is made by people, the
    // second is rewritten below as if the form had brought it.
    drawing::AbstractShape *object = add(path, true), *guess = add(path, true);
    ASSERT_TRUE(object && guess);
    {
        KTransToolGuard step(presentation->GetTextTransactionTool(), QStringLiteral("test"));
        KVynOleLinkRecord byOthers = KVynOleCoreObject(guess).GetLinkRecord();
        // Puts the full path into the record, as somebody could who guesses where the file lies.
        // This link must gain nothing from the renaming.
        byOthers.linkFile = path;
        ASSERT_EQ(S_OK, KVynOleCoreObject(guess).SetLinkRecord(byOthers));
        step.done = true;
    }
    KVPresentation *source = program.open(path);
    ASSERT_TRUE(source);
    for (KVPresentation *front : { source, presentation, source })
        comeBack(front);
    // SaveAs gives the open presentation a new path and leaves the old file, which is removed
    // next. A link that went by the disk alone would now lead nowhere.
    ASSERT_EQ(S_OK, source->SaveAs(zbase::tv_bstr(renamed).get(), KVariant::missing(), 11, {}));
    ASSERT_TRUE(QFile::remove(path));
    // The first round changes nothing but the name, and the picture has to stay white. In the
    // second the slide is covered and the picture follows. Comparing truth values checks both with
    // one line.
    for (const bool isCovered : { false, true }) {
        if (isCovered)
            cover(source);
        comeBack(presentation);
        EXPECT_EQ(isCovered, centre(object) != 0xFFFFFFu);
        comeBack(source);
    }
    EXPECT_EQ(renamed.toStdString(), links::sourceOf(object).toStdString());
    EXPECT_FALSE(KVynOleCoreObject(object).file().name.contains(program.folder.path()));
    EXPECT_EQ(path.toStdString(), KVynOleCoreObject(guess).GetLinkRecord().linkFile.toStdString()) << "whoever guessed the old name learns no new one";
}

TEST_F(ObjectUpdate, presentationsInSlidesOfStrangersOpenHereAndStayWhatTheyWere)
{
    for (const QString name : { "pptx/45541_Footer.pptx", "pptx/45545_Comment.pptx", "ppt/45543.ppt" }) {
        // Each sample is copied under the name Budget, because the title of the opened object is
        // made from the name of the presentation around it.
        const QString copy = program.folder.filePath("Budget." + QFileInfo(name).suffix());
        // QFile::copy doesn't replace a file, and two of the three samples become Budget.pptx.
        QFile::remove(copy);
        if (!QFile::copy(qEnvironmentVariable("VYN_SAMPLES") + '/' + name, copy))
            GTEST_SKIP();
        const auto embedded = [](KVPresentation *deck) -> drawing::AbstractShape * {
            // Looks on the eighth slide, counted from 0, and takes the first object among the
            // direct children of the page; groups aren't searched.
            VynShapeTree *page = deck->coreDocument()->slides()->item(7)->getShapeTree();
            for (int i = 0; i < page->childCount(); ++i) {
                if (KVynOleCoreObject::isObject(page->childAt(i)))
                    return page->childAt(i);
            }
            return nullptr;
        };
        /// All that other programs go by.
        const auto kind = [](drawing::AbstractShape *object) {
            const auto storage = readCompoundFile(KVynOleCoreObject(object).storage());
            // Divides by 12700 to get points and rounds to whole ones, so a tiny difference in
            // scale doesn't count as another size.
            const QSize size = (object->extents() / 12700).toSize();
            return QStringLiteral("%1 %2 %3x%4").arg(KVynOleCoreObject(object).progId(), guidToText(storage->classId)).arg(size.width()).arg(size.height()).toStdString();
        };
        KVPresentation *deck = program.open(copy);
        ASSERT_TRUE(deck);
        drawing::AbstractShape *object = embedded(deck);
        ASSERT_TRUE(object);
        const std::string before = kind(object);
        const QByteArray old = KVynOleCoreObject(object).file().bytes;

        ASSERT_EQ(S_OK, OpenedObjects::get().open(deck, object));
        KVPresentations *all = program.application->presentations();
        // The object was opened last, so its presentation stands at the end of the list, at the
        // index GetCount() - 1.
        KVPresentation *inner = all->presentationAt(all->GetCount() - 1);
        EXPECT_EQ(QFileInfo(inner->fullPath()).completeBaseName(), "In the Budget Show");
        cover(inner);
        // Saving writes the inner presentation into the object and not to a place of its own. The
        // bytes must change, while program, class and size stay: by these another program
        // recognises the object.
        ASSERT_EQ(S_OK, inner->Save());
        EXPECT_NE(KVynOleCoreObject(object).file().bytes, old);
        EXPECT_EQ(kind(object), before) << name.toStdString();
        const QRgb covered = centre(object);

        // Saved before the undo, so file and memory part here. The file holds the covered slide,
        // the open deck goes back to the old bytes, and opening it again below has to show what
        // was saved.
        ASSERT_EQ(S_OK, deck->Save());
        deck->undo().Undo(0, 1);
        EXPECT_EQ(KVynOleCoreObject(object).file().bytes, old);
        deck->Close(VARIANT_FALSE);
        // What was opened from the object is closed by way of events. Only after these does the
        // count fall to 1, the presentation of the fixture.
        QCoreApplication::processEvents();
        EXPECT_FALSE(all->findByPath(copy));
        EXPECT_EQ(all->GetCount(), 1u) << "the object went with its slide";
        deck = program.open(copy);
        object = embedded(deck);
        // The new picture and the old identity have to survive being written and read, in the
        // binary format as well as in the XML one.
        EXPECT_EQ(kind(object), before) << name.toStdString();
        EXPECT_EQ(centre(object), covered);
        deck->Close(VARIANT_FALSE);
    }
}

TEST_F(ObjectUpdate, whatIsWrittenInAnObjectFollowsItWhereItIsPasted)
{
    const QString form = deck(false);
    // Both objects hold the same bytes. That is the point: what is written in one must find its
    // own object and not just one with equal content.
    drawing::AbstractShape *object = add(form, false), *other = add(form, false);
    ASSERT_TRUE(object && other);
    const QByteArray empty = KVynOleCoreObject(other).file().bytes;
    ASSERT_EQ(empty, KVynOleCoreObject(object).file().bytes);
    zbase::tv_stdptr<KVPresentation> inner;
    ASSERT_EQ(S_OK, OpenedObjects::get().openUnseen(presentation, object, inner.put()));
    // Each call makes one undo step. Undo(0, 3) counts on this: one for the paste, one for the
    // cut, and one for what came back on saving.
    const auto change = [&](const std::function<void()> &make) {
        KTransToolGuard step(presentation->GetTextTransactionTool(), QStringLiteral("test"));
        make();
        step.done = 1;
    };
    // Copied before the object is removed, as a cut does. The inner presentation stays open
    // meanwhile and belongs to no object on the slide until the paste.
    const auto cut = vynMimeData::copyOfShapes(ShapePointers { object });
    change([&] { slide()->getShapeTree()->removeChild(object); });
    ShapeList pasted;
    change([&] { pasteOntoPage(cut.get(), slide()->getShapeTree(), {}, &pasted); });
    ASSERT_EQ(1, pasted.size());
    cover(inner.get());
    // The object that was opened is gone, so the save has to go to the pasted one.
    EXPECT_EQ(S_OK, inner->Save());
    EXPECT_NE(0xFFFFFFu, centre(pasted[0]));
    presentation->undo().Undo(0, 3); // what came back, the pasted one, the cut
    ASSERT_EQ(empty, KVynOleCoreObject(object).file().bytes);
    // After the undo the first object lies on the slide again. The next save has to find that one,
    // although the last went to the pasted copy.
    cover(inner.get());
    EXPECT_EQ(S_OK, inner->Save());
    EXPECT_NE(empty, KVynOleCoreObject(object).file().bytes) << "it lies there as before";
    // The pasted copy went with the undo. Its place in the list now stands for the object that is
    // left, from which the copies below begin.
    pasted[0] = object;

    // Who copies it and deletes the first one works on with the copy.
    using Copy = std::function<drawing::AbstractShape *(drawing::AbstractShape *)>;
    const Copy paste = [&](drawing::AbstractShape *shape) {
        ShapeList added;
        pasteOntoPage(vynMimeData::copyOfShapes(ShapePointers { shape }).get(), slide()->getShapeTree(), {}, &added);
        // value(0) gives null if nothing was pasted, so the ASSERT after the copy fails instead of
        // an index out of range.
        return added.value(0);
    };
    drawing::AbstractShape *last = pasted[0];
    // Paste and duplicate are two ways to a copy, and both have to pass on the link to the open
    // presentation. Each round copies the object, copies its equal twin as well, and deletes the
    // object. The save must then reach `made` and leave `equal` empty.
    for (const Copy &copy : { paste, Copy([](drawing::AbstractShape *shape) { return duplicateShape(shape, 0); }) }) {
        drawing::AbstractShape *made = nullptr, *equal = nullptr;
        change([&] { made = copy(last); });
        ASSERT_TRUE(made);
        change([&] { equal = copy(other); });
        change([&] { slide()->getShapeTree()->removeChild(last); });
        const QByteArray before = KVynOleCoreObject(made).file().bytes;
        cover(inner.get());
        EXPECT_EQ(S_OK, inner->Save());
        EXPECT_NE(before, KVynOleCoreObject(made).file().bytes);
        EXPECT_EQ(empty, KVynOleCoreObject(equal).file().bytes);
        // The second round goes on from the copy, so the open presentation has to follow through
        // two copies in a row.
        last = made;
    }
    // Now no object is left that came from the opened one. `other` and its copies hold an equal
    // form, but a save into one of these would overwrite something else.
    change([&] { slide()->getShapeTree()->removeChild(last); });
    cover(inner.get());
    EXPECT_TRUE(FAILED(inner->Save()));
    EXPECT_FALSE(inner->isSaved()) << "it lies nowhere";
    EXPECT_EQ(empty, KVynOleCoreObject(other).file().bytes) << "an equal form is another one";
    // The folder of the inner file is a working place that is cleared away, so SaveAs has to
    // refuse it and accept another folder. Until then the presentation counts as unsaved.
    const QString own = program.file("own.pptx"), beside = QFileInfo(inner->fullPath()).dir().filePath("own.pptx");
    EXPECT_TRUE(FAILED(inner->SaveAs(zbase::tv_bstr(beside).get(), KVariant::missing(), 11, {}))) << "it would go with that folder";
    EXPECT_EQ(S_OK, inner->SaveAs(zbase::tv_bstr(own).get(), KVariant::missing(), 11, {}));
    EXPECT_TRUE(inner->isSaved());
}

TEST_F(ObjectUpdate, whoMayNotCopyGetsNothingOutByObjectsAndLinks)
{
    const QString path = deck(false);
    drawing::AbstractShape *object = add(path, false);
    // All bits are set except the three for copying, printing and exporting. The rest stays
    // allowed, so the refusals below come from these three.
    constexpr uint32_t ReadAlone = ~uint32_t(KPresDocProtection::MayCopy | KPresDocProtection::MayPrint | KPresDocProtection::MayExport);
    presentation->protection().setFlags(ReadAlone);
    zbase::tv_stdptr<KVPresentation> inner;
    // The opened object takes over the limits of the presentation around it. Otherwise opening and
    // then saving it elsewhere would hand out what can't be copied there.
    ASSERT_EQ(S_OK, OpenedObjects::get().openUnseen(presentation, object, inner.put()));
    for (const DocumentRight right : { RightCopy, RightPrint, RightExport, RightSaveAs })
        EXPECT_FALSE(mayDo(inner.get(), right)) << right;
    EXPECT_TRUE(mayDo(inner.get(), RightSave)) << "it goes back into its presentation";

    KVPresentation *source = program.open(path);
    QImage picture;
    // Without limits the slide can be had by its path. This goes first to show that the later
    // refusal comes from the flags and not from the file.
    EXPECT_EQ(S_OK, KVynOleItemObject(path, {}).GetData(&picture));
    source->protection().setFlags(ReadAlone);
    // The flags were set on the open presentation and not saved. The path leads to that open one,
    // so they count at once.
    EXPECT_EQ(E_ACCESSDENIED, KVynOleItemObject(path, {}).GetData(&picture));
}

TEST_F(ObjectUpdate, whatIsOpenInALockedPresentationLeavesNoOpenCopy)
{
    drawing::AbstractShape *object = add(deck(false), false);
    zbase::tv_stdptr<KVPresentation> inner;
    ASSERT_EQ(S_OK, OpenedObjects::get().openUnseen(presentation, object, inner.put()));
    // Puts together one word for each backup of the inner presentation. A plain package is a ZIP
    // and begins with PK; a locked one is wrapped in another format and doesn't. An empty string
    // means that there is no backup.
    const auto copies = [&] {
        std::string kinds;
        for (const QString &folder : backup::folders()) {
            for (const backup::Copy &copy : backup::findAll(folder))
                kinds += copy.document != inner->fullPath() ? "" : read(copy.path).startsWith("PK") ? "open " : "locked ";
        }
        return kinds;
    };
    cover(inner.get());
    EXPECT_EQ(S_OK, inner->autoSave().backUp());
    EXPECT_EQ("open ", copies());
    passwordsOf(presentation->coreDocument())->setOpenPassword(QStringLiteral("secret"));
    ASSERT_EQ(S_OK, presentation->SaveAs(zbase::tv_bstr(program.file("Budget.pptx")).get(), KVariant::missing(), 11, {}));
    // The backup was written before the password existed. After SaveAs it is replaced in the
    // background, hence up to 20 seconds of waiting with events running.
    EXPECT_TRUE(QTest::qWaitFor([&] { return copies() == "locked "; }, 20000)) << "the one that was there before";
    cover(inner.get());
    EXPECT_EQ(S_OK, inner->autoSave().backUp());
    EXPECT_EQ("locked ", copies());
    // Once the content lies in the object, the backup has nothing left to save and is removed.
    EXPECT_EQ(S_OK, inner->Save());
    EXPECT_EQ("", copies());
    EXPECT_TRUE(KVynOleCoreObject(object).file().bytes.startsWith("PK")) << "in its presentation it needs no lock of its own";

    // A password of the inner presentation's own must come through a backup unchanged, although
    // the lock of the backups above was due to the presentation around it.
    const auto passwords = passwordsOf(inner->coreDocument());
    passwords->setOpenPassword(QStringLiteral("its own"));
    EXPECT_EQ(S_OK, inner->autoSave().backUp());
    EXPECT_EQ(QStringLiteral("its own"), passwords->openPassword());
}

TEST_F(ObjectUpdate, whatWasReadInPartFromALockedPresentationLeavesNoOpenCopyEither)
{
    const QString path = deck(false);
    // Without its last 100 bytes the deck can be read only in part. It opens, but hasFile() is
    // false, so the way back into the object isn't the usual one.
    write(path, read(path).chopped(100));
    drawing::AbstractShape *object = add(path, false);
    passwordsOf(presentation->coreDocument())->setOpenPassword(QStringLiteral("secret"));
    zbase::tv_stdptr<KVPresentation> inner;
    ASSERT_EQ(S_OK, OpenedObjects::get().openUnseen(presentation, object, inner.put()));
    ASSERT_FALSE(inner->hasFile());
    // The second round closes the presentation with the password. The inner one has to go on
    // locking its backups, though the one that asked for the lock is gone.
    for (const bool isLeft : { false, true }) {
        if (isLeft)
            presentation->Close(VARIANT_FALSE); // it goes on alone
        cover(inner.get());
        ASSERT_EQ(S_OK, inner->autoSave().backUp());
        const auto copies = backup::findAll(program.application->autoRecoverFolder());
        // There is one copy in both rounds: the second backup takes the place of the first.
        ASSERT_EQ(1, copies.size());
        EXPECT_FALSE(read(copies[0].path).startsWith("PK")) << isLeft;
    }
    const QString own = program.file("own.pptx");
    ASSERT_EQ(S_OK, inner->SaveAs(zbase::tv_bstr(own).get(), KVariant::missing(), 11, {}));
    // The borrowed lock holds for backups alone. In a file that people save themselves, a password
    // they never chose would shut them out.
    EXPECT_TRUE(read(own).startsWith("PK")) << "people chose no password for it";
}

TEST_F(ObjectUpdate, noPictureOfWhatIsOpenInAPresentationStaysBehind)
{
    const QString path = program.file("Budget.pptx");
    ASSERT_EQ(S_OK, presentation->SaveAs(zbase::tv_bstr(path).get(), KVariant::missing(), 11, {}));
    drawing::AbstractShape *object = add(deck(false), false);
    zbase::tv_stdptr<KVPresentation> inner;
    ASSERT_EQ(S_OK, OpenedObjects::get().openUnseen(presentation, object, inner.put()));
    // Both presentations go through exactly the same calls. What differs is where they live, and
    // only the one with a file of its own may leave a preview.
    for (KVPresentation *shown : { inner.get(), presentation }) {
        shown->setSaved(true);
        KPresCache::GetInstance(shown->model())->DrawOneSlideVisualToCache(shown->model()->slides()->item(0), getSlideSizeF(shown->model()).scaled(256, 256, Qt::KeepAspectRatio).toSize());
        keepFirstSlidePicture(shown);
    }
    QElapsedTimer time;
    // The preview appears some time after it was asked for, so this looks every 20 ms for at most
    // 20 seconds.
    for (time.start(); zpt::filePreview(path).isNull() && time.elapsed() < 20000;)
        QThread::msleep(20);
    EXPECT_FALSE(zpt::filePreview(path).isNull());
    // Checked last on purpose: the inner one was asked for first, so by now its preview would be
    // there if it were kept.
    EXPECT_TRUE(zpt::filePreview(inner->fullPath()).isNull());
}

TEST_F(ObjectUpdate, objectsWithinObjectsComeBackThroughBoth)
{
    ASSERT_EQ(S_OK, presentation->SaveAs(zbase::tv_bstr(program.file("Budget.pptx")).get(), KVariant::missing(), 11, {}));
    const QString path = deck(false);
    drawing::AbstractShape *outer = add(path, false);
    // Hands back a counted pointer, so the opened presentations can still be questioned after they
    // have been closed.
    const auto openObject = [](KVPresentation *container, drawing::AbstractShape *object) {
        zbase::tv_stdptr<KVPresentation> opened;
        EXPECT_EQ(S_OK, OpenedObjects::get().openUnseen(container, object, opened.put()));
        return opened;
    };
    const auto middle = openObject(presentation, outer);
    ASSERT_TRUE(middle);
    zbase::tv_stdptr<vynoldapi::Shapes> all;
    zbase::tv_stdptr<vynoldapi::Shape> added;
    createShapes(middle.get(), middle->coreDocument()->slides()->item(0)->getShapeTree(), all.put());
    // The object begins in the corner and is 720 by 540, so the middle of the slide lies within
    // it. Only then can centre(outer) show what was changed two levels further in.
    ASSERT_EQ(S_OK, all->AddOLEObject(0, 0, 720, 540, nullptr, zbase::tv_bstr(path).get(), oldapi::zavFalse, nullptr, 0, nullptr, oldapi::zavFalse, added.put()));
    drawing::AbstractShape *object = getCoreShapeOfApiShape(added.get());
    const auto inner = openObject(middle.get(), object);
    ASSERT_TRUE(inner);
    // Equality of askers decides on permissions, isItself() on identity. An object shares the
    // permissions of the outermost file but must not pass for it.
    EXPECT_TRUE(Asker::of(inner.get()) == Asker::of(presentation)) << "what it wants is the wish of the file that people opened";
    EXPECT_FALSE(Asker::of(inner.get()).isItself(Asker::of(presentation))) << "but that one's macros are none of its own";
    EXPECT_EQ(QFileInfo(inner->fullPath()).fileName(), "In the Budget Show.pptx");
    EXPECT_EQ(inner.get(), openObject(middle.get(), object).get()) << "nobody gets two of it";
    // Allowed before the saves, so the check near the end can show that writing into objects
    // doesn't lose it.
    Gate::allow(Asker::of(presentation), Wish::ReadFile, path);
    cover(inner.get());
    // Each save climbs one level: the inner one renews the object in the middle, and the middle
    // one then has to be saved to renew the outer object.
    ASSERT_EQ(S_OK, inner->Save());
    EXPECT_NE(centre(object), 0xFFFFFFu);
    ASSERT_EQ(S_OK, middle->Save());
    EXPECT_NE(centre(outer), 0xFFFFFFu);
    EXPECT_TRUE(Gate::isAllowed(Asker::ofFile(presentation->fullPath()), Wish::ReadFile, path)) << "what people allowed holds after saves inside";
    EXPECT_EQ(OpenedObjects::get().closeOwn(presentation), true);
    // Closing finishes in events. A presentation without a core document is closed, even while a
    // pointer to it is held.
    QCoreApplication::processEvents();
    EXPECT_FALSE(inner->coreDocument());
    EXPECT_FALSE(middle->coreDocument());
}

// A stranger's object may guess which pictures the presentation around it shows.
TEST_F(ObjectUpdate, presentationsInsideReadOnlyWhatPeopleLinkedInThem)
{
    const QString photo = picture(), own = program.file("own.pptx"), strange = program.file("strange.pptx");
    // Both decks are first written as chart.pptx. The && runs from left to right, so the covered
    // one has been renamed before the white one is written.
    ASSERT_TRUE(QFile::rename(deck(true), strange) && QFile::rename(deck(false), own));
    // The photo is allowed for own.pptx and for the presentation around it, not for strange.pptx.
    // An object that simply took over the permissions of its surroundings would pass in both
    // cases.
    for (const Asker &asker : { Asker::ofFile(own), Asker::of(presentation) })
        Gate::allow(asker, Wish::ReadFile, photo);
    const auto open = [](KVPresentation *container, drawing::AbstractShape *object) {
        zbase::tv_stdptr<KVPresentation> inner;
        EXPECT_EQ(S_OK, OpenedObjects::get().openUnseen(container, object, inner.put()));
        return inner;
    };
    const auto shows = [&photo](KVPresentation *inner) {
        zbase::tv_stdptr<IKDrawingDataMgr> data;
        inner->coreDocument()->getDrawingDataManager(data.put());
        // The permission is asked for in two places, by the folder of linked pictures and by the
        // gate. One alone would leave a way on which they disagree.
        return drawing::linkFolderOf(data->pictureStore()).isAllowed(photo) && Gate::isAllowed(Asker::of(inner), Wish::ReadFile, photo);
    };
    EXPECT_FALSE(shows(open(presentation, add(strange, false)).get()));
    const auto inner = open(presentation, add(own, false));
    EXPECT_TRUE(shows(inner.get()));
    cover(inner.get());
    // The save gives the object new bytes. That the photo belongs to it has to be noted anew for
    // these, or the reopened presentation would take it for a stranger's.
    ASSERT_EQ(S_OK, inner->Save());
    const QString path = program.file("Budget.pptx");
    ASSERT_EQ(S_OK, presentation->SaveAs(zbase::tv_bstr(path).get(), KVariant::missing(), 11, {}));
    presentation->Close(VARIANT_FALSE);
    QCoreApplication::processEvents();

    presentation = program.open(path);
    std::string all;
    visitAllShapes(presentation->coreDocument(), [&](drawing::AbstractShape *shape) {
        if (KVynOleCoreObject::isObject(shape))
            all += shows(open(presentation, shape).get()) ? "own " : "strange ";
    });
    // The shapes come in the order in which they were added: strange.pptx first, then own.pptx.
    EXPECT_EQ("strange own ", all);
}

// Whoever gets a form back has the talk that people embedded there, and may send it again: their newer photo would be in it.
TEST_F(ObjectUpdate, embeddedPresentationsShowPeoplesFilesOnlyWhereThesePutThem)
{
    const HomeOfPeople home;
    const QString photo = picture();
    const auto save = [](KVPresentation *one, const QString &path) { return one->SaveAs(zbase::tv_bstr(path).get(), KVariant::missing(), 11, {}); };
    KVPresentation *own = program.addPresentation();
    // The picture is linked and not stored in the file. It shows up on the slide only where the
    // photo itself may be read.
    ASSERT_EQ(S_OK, shapesOf(own)->AddPicture(zbase::tv_bstr(photo).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, 2000, 2000, nullptr));
    const auto objectIn = [](KVPresentation *holder) {
        drawing::AbstractShape *object = nullptr;
        // Goes through all shapes and keeps the last object found; the presentations in this test
        // have one each.
        visitAllShapes(holder->coreDocument(), [&](drawing::AbstractShape *shape) { object = KVynOleCoreObject::isObject(shape) ? shape : object; });
        return object;
    };
    /// What people see on the slide once they have written in it.
    const auto afterWork = [&](KVPresentation *holder) {
        zbase::tv_stdptr<KVPresentation> inner;
        EXPECT_EQ(S_OK, OpenedObjects::get().openUnseen(holder, objectIn(holder), inner.put()));
        // The second slide changes the file but not the first slide. Save paints that one again
        // and has to read the photo for it: red means that it was allowed to.
        addSlide(inner.get(), 2);
        EXPECT_EQ(S_OK, inner->Save());
        inner->Close(VARIANT_FALSE);
        return centre(objectIn(holder));
    };
    constexpr QRgb Red = 0xFF0000;
    for (const char *name : { "talk.pptx", "talk.ppt" }) {
        const QString talk = program.file(name), form = talk + "-form.pptx", renamed = talk + "-offer.pptx", second = talk + "-second.pptx";
        ASSERT_EQ(S_OK, save(own, talk));
        presentation = program.addPresentation();
        // The fixture's `shapes` still belong to the presentation before. add() uses them, so they
        // are bound to the new one first.
        createShapes(presentation, slide()->getShapeTree(), shapes.put());
        ASSERT_EQ(Red, centre(add(talk, false)));
        ASSERT_EQ(S_OK, save(presentation, form));
        ASSERT_EQ(S_OK, presentation->writeCopy(second, FormatPptx)); // with the very same file inside
        KVPresentation *pasted = program.addPresentation(), *inserted = program.addPresentation();
        ASSERT_EQ(S_OK, pasteSlidesFromPackage(vynMimeData::copyOfPages({ slide() }).get(), pasted->coreDocument(), 0, PastedDesign::Own, nullptr));
        zbase::tv_stdptr<vynoldapi::Slides> slides;
        forScripts(inserted)->get_Slides(slides.put());
        ASSERT_EQ(S_OK, slides->InsertFromFile(zbase::tv_bstr(form).get(), 1, 1, -1, nullptr));
        // On both ways the object reaches another presentation, by pasting and by inserting from a
        // file. It is still in people's own hands, so the photo stays visible.
        for (KVPresentation *other : { pasted, inserted })
            EXPECT_EQ(Red, afterWork(other)) << "a copy in another one of theirs " << (other == pasted);
        EXPECT_EQ(Red, afterWork(presentation));
        EXPECT_EQ(Red, afterWork(presentation)) << "again";
        // Saved under another name, the form takes the permission along. The first file keeps it
        // as well, as the opening of `form` shows.
        ASSERT_EQ(S_OK, save(presentation, renamed));
        presentation->Close(VARIANT_FALSE);
        EXPECT_EQ(Red, afterWork(program.open(renamed)));
        EXPECT_EQ(Red, afterWork(program.open(form))) << "people open it once more";
        VynOpenArgs asNew;
        // Opened as a new presentation without a name, the form can't be known by its path, and
        // the object has to be recognised all the same.
        asNew.untitled = true;
        EXPECT_EQ(Red, afterWork(program.open(form, asNew)));
        // The file inside is the same byte for byte, but this copy wasn't saved by people as their
        // own. Equal content alone therefore gives no permission.
        EXPECT_NE(Red, afterWork(program.open(second))) << name;
        // Earlier versions noted for all presentations which files an embedded one may read.
        KSettingsStore &store = KSettingsStore::user();
        const QString allowed = QStringLiteral("6.0/vyn/Allowed");
        for (const QString &key : store.subgroups(allowed)) {
            // Turns the present notes back into the former kind. section(0, -2) drops what follows
            // the last point of the key, so what was noted for a.b goes to a. Keys without a point
            // are left alone.
            const QString group = allowed + QLatin1Char('/') + key, former = group.section(QLatin1Char('.'), 0, -2);
            for (const QString &name : key.contains(QLatin1Char('.')) ? store.valueNames(group) : QStringList()) {
                if (const QString file = store.value(group, name).toString(); file == photo)
                    store.setValue(former, name, file);
            }
            // Removed once its entries have been moved, so what is read next can come from the
            // former notes alone.
            if (key.contains(QLatin1Char('.')))
                store.removeGroup(group);
        }
        ASSERT_TRUE(QFile::copy(second, talk + "-third.pptx"));
        // The third copy was opened nowhere before, so it has no note of its own. The photo may be
        // shown because of the former note, which holds for all presentations.
        EXPECT_EQ(Red, afterWork(program.open(talk + "-third.pptx"))) << name;
    }
}

TEST_F(ObjectUpdate, ofFilesThatPeopleLinkedAsksNothingWhateverTheseAreCalled)
{
    const HomeOfPeople home;
    // The names are chosen for links written as addresses: a blank, a %20 that is part of the
    // name, and a % with no digits behind it. One round of decoding too many would lead to a file
    // that nobody has linked.
    for (const char *name : { "Report.txt", "My Report.txt", "My%20Report.txt", "100%.txt" }) {
        const QString path = QDir::homePath() + QLatin1Char('/') + QLatin1String(name);
        write(path, "text");
        drawing::AbstractShape *object = add(path, true);
        // The prepared answer is No, so a question would end the update with something else than
        // S_OK. The test notices questions by their effect.
        prepareTestAnswers({ AnswerNo });
        // The presentation asks here and not people, whose own update would be let in anyway.
        EXPECT_EQ(S_OK, KVynOleLinks(presentation).UpdateLink(Asker::of(presentation), object, ObjectPicture::AtOnce)) << name;
        prepareTestAnswers({});
    }
}

TEST_F(ObjectUpdate, linksInPresentationsOfPeoplesOwnFoldersAreTheirs)
{
    const QTemporaryDir elsewhere;
    const QByteArray usual = qgetenv("TMPDIR");
    for (const bool isOwn : { false, true }) {
        const QString part = deck(isOwn);
        // Moves the temporary folder while the object is added. The folder of the test then counts
        // as one of people's own instead of a place where mail and downloads are unpacked.
        if (isOwn) // tests have their folders among the temporary files
            qputenv("TMPDIR", QFile::encodeName(elsewhere.path()));
        drawing::AbstractShape *object = add(part, false);
        // Put back right after add(), for what counts is where the file came from at that moment.
        // A null value means that the variable wasn't set: it is removed then and not set to
        // nothing.
        usual.isNull() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", usual);
        zbase::tv_stdptr<KVPresentation> inner;
        ASSERT_EQ(S_OK, OpenedObjects::get().openUnseen(presentation, object, inner.put()));
        // The two must differ: from a temporary folder the object is a guest, from people's own
        // folder it isn't.
        EXPECT_NE(isOwn, Gate::isOfGuest(Asker::of(inner.get()), QStringLiteral("Budget.pptx")));
    }
}

TEST_F(ObjectUpdate, clicksOnLinkedSlidesOfOthersAskAsOnTheirPresentations)
{
    drawing::AbstractShape *object = add(deck(true), true);
    const QString guess = QStringLiteral("../own/Budget.pptx");
    zbase::tv_stdptr<IKDrawingDataMgr> data;
    ASSERT_EQ(S_OK, presentation->coreDocument()->getDrawingDataManager(data.put()));
    drawing::LinkFolder &places = drawing::linkFolderOf(data->pictureStore());
    // Once for the whole file and once with a part behind the exclamation mark. The answer has to
    // be the same, so the part must not be taken for a piece of the path.
    for (const char *slide : { "", "!256" }) {
        ASSERT_EQ(S_OK, link(object, guess + QLatin1String(slide)));
        // With no former place noted, the link isn't one that came from elsewhere. This comes
        // first in each round, since the second call of the round before has left a note.
        places.moveLink(guess, {});
        EXPECT_FALSE(links::mayBeGuessed(object));
        places.moveLink(guess, guess); // as when others' work is saved elsewhere
        EXPECT_TRUE(links::mayBeGuessed(object)) << slide;
    }
}

TEST_F(ObjectUpdate, copiedFilesArePicturesOrObjects)
{
    QFile notes(program.file("notes.txt"));
    notes.open(QIODevice::WriteOnly);
    notes.write("words");
    notes.close();
    QMimeData data;
    // Two files in one paste, of which only one is a picture. Each has to be judged by itself, and
    // the order of the results follows that of the files.
    data.setUrls({ QUrl::fromLocalFile(picture()), QUrl::fromLocalFile(notes.fileName()) });
    ShapeList added;
    ASSERT_EQ(S_OK, pasteOntoPage(&data, slide()->getShapeTree(), {}, &added));
    ASSERT_EQ(2, added.size());
    // A picture is no object and has no file behind it, so the bytes are empty; the text file
    // becomes an object that holds its words.
    EXPECT_FALSE(KVynOleCoreObject(added[0]).file().bytes.size());
    EXPECT_EQ(KVynOleCoreObject(added[1]).file().bytes, "words");

    QMimeData broken;
    // The data promises a PNG and holds text. Asked for by PastePng, it gives an error of its own,
    // PictureUnreadable, and adds nothing.
    broken.setData("image/png", "no picture");
    EXPECT_EQ(PictureUnreadable, pasteOntoPage(&broken, slide()->getShapeTree(), { PastePng }, &added));
    // The bad image data is still there. Now a file stands beside it, and the paste has to turn to
    // that after failing with the first.
    broken.setUrls({ QUrl::fromLocalFile(picture()) });
    EXPECT_EQ(S_OK, pasteOntoPage(&broken, slide()->getShapeTree(), { PastePng }, &added));
    // The list is added to and not emptied: two from the first paste, none from the failed one,
    // one now.
    EXPECT_EQ(3, added.size()) << "its file helps out";
}

TEST_F(ObjectUpdate, picturesOfOtherProgramsFollowInTheSameStep)
{
    QFile sheet(program.file("sheet.xlsx")), script(program.file("paint"));
    sheet.open(QIODevice::WriteOnly);
    // The first four bytes are those of a ZIP archive, the rest is no workbook. Nothing on this
    // side can read it, so the picture has to come from the other program.
    sheet.write("PK\3\4 not really");
    sheet.close();
    drawing::AbstractShape *object = add(sheet.fileName(), false);
    ASSERT_TRUE(object);
    EXPECT_TRUE(KVynOleCoreObject(object).isIcon()) << "nobody here can paint it";
    // As if it had been shown with its contents.
    {
        KTransToolGuard step(presentation->GetTextTransactionTool(), QStringLiteral("test"));
        // Drops the stored form, in which the object is an icon, and embeds the same file again as
        // content.
        object->setRawParts({});
        object->setExtents(object->extents() * 3); // as in a large placeholder: its scale stays
        KVynOleCoreObject::embed(object, { "sheet.xlsx", "PK\3\4 not really" }, false);
        step.done = 1;
    }
    const QRectF frame(object->offset(), object->extents());
    // Some converters draw a clear edge round their paper.
    QImage page(400, 600, QImage::Format_ARGB32);
    // 3780 dots per metre are 96 per inch, so 400 by 600 pixels make a page of 300 by 450 points.
    page.setDotsPerMeterX(3780);
    page.setDotsPerMeterY(3780);
    page.fill(Qt::transparent);
    QPainter painter(&page);
    // Leaves the last column and the last row clear, one pixel each. Looking for margins in white
    // alone would stop at this edge.
    painter.fillRect(0, 0, 399, 599, Qt::white);
    // Red covers x from 50 to 199 and y from 50 to 139. The middle of the page, at (200, 300), is
    // white, so centre() finds red only if edge and margins have been cut off.
    painter.fillRect(50, 50, 150, 90, Qt::red);
    painter.end();
    ASSERT_TRUE(page.save(program.file("picture.png")));
    script.open(QIODevice::WriteOnly);
    // Takes the folder and the file as arguments and leaves a PNG with the base name of the file
    // there: sheet.xlsx gives sheet.png. The picture lies next to the script, so a test changes
    // the result by replacing it.
    script.write("#!/bin/sh\ncp \"$(dirname \"$0\")/picture.png\" \"$1/$(basename \"$2\" .xlsx).png\"\n");
    script.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    script.close();
    // The two placeholders are filled in for each call, in the order in which the script reads
    // them.
    zrt::product::overrideValue(QStringLiteral("Support/ConverterCommand"), script.fileName() + " {folder} {file}");

    const int steps = presentation->undo().GetUndoCount();
    // With Later the call returns once the new file is in the object. The picture is still the old
    // one and comes with events.
    ASSERT_EQ(S_OK, updateObject(presentation, object, { "sheet.xlsx", "PK\3\4 changed" }, ObjectPicture::Later));
    EXPECT_EQ(KVynOleCoreObject(object).file().bytes, "PK\3\4 changed") << "saving doesn't wait for a picture";
    const auto waitFor = [](const std::function<bool()> &isDone) {
        // At least 5 seconds in all, with events running so that the other program's end is
        // noticed. The condition is asked once more at the end, as it may have come true in the
        // last round.
        for (int i = 0; i < 500 && !isDone(); ++i) {
            QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
            QThread::msleep(10);
        }
        return isDone();
    };
    EXPECT_TRUE(waitFor([&] { return centre(object) == 0xFF0000u; }));
    // File and picture are one step, though the picture came later. A second step would make
    // people undo twice for one change.
    EXPECT_EQ(presentation->undo().GetUndoCount(), steps + 1);
    // The picture now has the proportions of what is left of the page. It has to fit the frame as
    // it was, not move or resize it.
    EXPECT_EQ(QRectF(object->offset(), object->extents()), frame);

    // The picture is saved before the update starts the program, otherwise the script could copy
    // the one before. Each call uses other bytes, which tell its version from the rest.
    const auto showOther = [&](const QColor &color, const QByteArray &file) {
        QPainter(&page).fillRect(50, 50, 150, 90, color);
        ASSERT_TRUE(page.save(program.file("picture.png")));
        ASSERT_EQ(S_OK, updateObject(presentation, object, { "sheet.xlsx", file }, ObjectPicture::Later));
    };
    showOther(Qt::green, "PK\3\4 undone");
    presentation->undo().Undo(0, 1);
    // Waits for the pending picture, as is done before a presentation is handed on. The file it
    // belongs to was undone, so green must not appear over the red one.
    presentation->saving().takeExpected();
    EXPECT_EQ(0xFF0000u, centre(object)) << "the picture of a file that undo took back";
    showOther(Qt::blue, "PK\3\4 mailed");
    // The same call with the file still in place has to bring the picture at once, without
    // waitFor().
    presentation->saving().takeExpected();
    EXPECT_EQ(0x0000FFu, centre(object)) << "whoever gets it sees the old numbers";

    showOther(Qt::yellow, "PK\3\4 redone");
    // The step is undone before its picture arrives. Blue stays on the slide, and yellow is kept
    // for the case that people redo.
    presentation->undo().Undo(0, 1);
    presentation->saving().takeExpected();
    EXPECT_EQ(0x0000FFu, centre(object));
    presentation->undo().Redo(0, 1);
    ASSERT_EQ(KVynOleCoreObject(object).file().bytes, "PK\3\4 redone");
    // After the redo the object holds the new file again with the old picture. takeExpected() has
    // to notice that and put in the picture that is already there.
    presentation->saving().takeExpected();
    EXPECT_EQ(0xFFFF00u, centre(object)) << "its picture came while it was undone";

    showOther(Qt::cyan, "PK\3\4 copied");
    // Copied while cyan is still being made, so the copy carries the new file with the old
    // picture. Both objects have to get theirs.
    const auto copied = vynMimeData::copyOfPages({ presentation->coreDocument()->slides()->item(0) });
    ASSERT_EQ(S_OK, pasteSlidesFromPackage(copied.get(), presentation->coreDocument(), 1, PastedDesign::Own));
    presentation->saving().takeExpected();
    // Counts as well as compares: two entries mean that the object and its copy were both found
    // with the copied bytes.
    std::vector<uint32_t> shown;
    visitAllShapes(presentation->coreDocument(), [&](drawing::AbstractShape *shape) {
        if (KVynOleCoreObject::isObject(shape) && KVynOleCoreObject(shape).file().bytes == "PK\3\4 copied")
            shown.push_back(centre(shape));
    });
    EXPECT_EQ((std::vector<uint32_t> { 0x00FFFF, 0x00FFFF }), shown) << "copied before its picture came";
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); // no event loop runs here

    // Without the picture the script's cp fails, so no PNG arrives. The file has been replaced
    // already, and people have to be told that the picture no longer fits it.
    ASSERT_TRUE(QFile::remove(program.file("picture.png")));
    ASSERT_EQ(S_OK, updateObject(presentation, object, { "sheet.xlsx", "PK\3\4 again" }, ObjectPicture::Later));
    EXPECT_TRUE(waitFor([this] { return !program.shell.told.isEmpty(); })) << "the slide shows what isn't so any more";

    // Others may send thousands that show the same file.
    program.shell.told.clear();
    for (int i = 0; i < 2; ++i) {
        // The third member makes it a link, so there are no bytes, only the path. As before, the
        // object is first made and then set to show content.
        const EmbeddedFile linked { sheet.fileName(), {}, true };
        drawing::AbstractShape *shown = add(sheet.fileName(), true);
        ASSERT_TRUE(shown);
        KTransToolGuard step(presentation->GetTextTransactionTool(), QStringLiteral("test"));
        shown->setRawParts({});
        KVynOleCoreObject::embed(shown, linked, false);
        step.done = 1;
        EXPECT_EQ(S_OK, updateObject(presentation, shown, linked, ObjectPicture::Later));
    }
    // Work in progress hangs below the notices as child objects; children of the other kind are
    // permanent and don't count.
    const auto works = [this] {
        const QObjectList &all = presentation->notices().children();
        return std::count_if(all.begin(), all.end(), [](const QObject *child) { return !dynamic_cast<const KxWindowsCoreNotify *>(child); });
    };
    // Waits until no work is left before the messages are counted. Looking earlier could miss a
    // second message that was still on its way.
    EXPECT_TRUE(waitFor([&] { return !works(); }));
    EXPECT_EQ(1, program.shell.told.size());
}

TEST_F(ObjectUpdate, otherProgramsPaintOnlyWhatAWorkbookShows)
{
    // One target is relative to the workbook's folder, the other begins at the root of the
    // package. Both have to lead to their sheet. In the workbook Secret comes first and Bob's
    // second, and activeTab 1 puts the second in front.
    const QByteArray relations = "<Relationships xmlns=\"http://schemas.openxmlformats.org/package/2006/relationships\"><Relationship Id=\"a\" Target=\"worksheets/sheet1.xml\"/>"
                                 "<Relationship Id=\"b\" Target=\"/xl/worksheets/sheet2.xml\"/></Relationships>",
                     sheets = "<sheets><sheet name=\"Secret\" r:id=\"a\"/><sheet name=\"Bob's\" r:id=\"b\"/></sheets>",
                     head = "<workbook xmlns=\"http://schemas.openxmlformats.org/spreadsheetml/2006/main\" xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\">",
                     second = head + "<bookViews><workbookView activeTab=\"1\"/></bookViews>" + sheets,
                     area = "<definedNames><definedName name=\"_xlnm.Print_Area\" localSheetId=\"1\">'Bob''s'!$A$1</definedName></definedNames>";
    // rowBreaks stands for the page settings that the copy must not keep. The chart sheet has a
    // drawing and no cells, which sets it apart from a sheet of numbers.
    const QByteArray cells = "<worksheet><sheetData><row r=\"1\"><c r=\"A1\"><v>1</v></c></row></sheetData><rowBreaks/></worksheet>",
                     chart = "<worksheet><sheetData/><drawing r:id=\"a\" xmlns:r=\"x\"/></worksheet>";
    // The apostrophe is written as an entity here, while the workbook above has it plain and
    // doubled inside formulas. The print range of Secret has to vanish from the copy.
    const QByteArray tables = "<office:body><table:table table:name=\"Secret\" table:print-ranges=\"Secret.A1\"></table:table><table:table table:style-name=\"a\" "
                              "table:name=\"Bob&apos;s\"></table:table></office:body>";
    // Each case is a small file, the part of it that is linked, and what the copy may show. The
    // parts are just large enough for the rule in question.
    const struct {
        const char *what, *file;
        std::vector<std::pair<const char *, QByteArray>> parts;
        // Empty for embedded files, else the part that a link names. Z1S1:Z2S3 is R1C1:R2C3 as
        // German programs write it, rows 1 to 2 and columns 1 to 3, so the area is
        // Secret!$A$1:$C$2. In Sec%72et, %72 is an r.
        QString item;
        // The sheets left visible in the copy. One name in each case: a second one would be
        // painted, too.
        QStringList seen;
        // The print area that has to stand in the copy. In c.xlsx the shown part B2:D5 wins over
        // the print area A1. Whole columns need an end and get row 1000. A name made by a formula
        // gives no fixed area, so only its sheet is chosen.
        QString area;
    } cases[] = {
        { "the sheet in front", "a.xlsx", { { "xl/workbook.xml", second + "</workbook>" }, { "xl/worksheets/sheet1.xml", cells } }, {}, { "Bob's" }, {} },
        { "hidden ones never", "b.xlsx", { { "xl/workbook.xml", QByteArray(head + sheets + "</workbook>").replace("r:id=\"a\"", "r:id=\"a\" state=\"veryHidden\"") } }, {}, { "Bob's" }, {} },
        { "a part of it", "c.xlsx", { { "xl/workbook.xml", second + area + "<oleSize ref=\"B2:D5\"/></workbook>" }, { "xl/worksheets/sheet2.xml", cells } }, {}, { "Bob's" }, "'Bob''s'!$B$2:$D$5" },
        { "linked cells", "d.xlsx", { { "xl/workbook.xml", second + "</workbook>" }, { "xl/worksheets/sheet1.xml", cells } }, "Secret!Z1S1:Z2S3", { "Secret" }, "Secret!$A$1:$C$2" },
        { "the same, as others write it", "g.xlsx", { { "xl/workbook.xml", second + "</workbook>" }, { "xl/worksheets/sheet1.xml", cells } }, "Sec%72et!R1C1", { "Secret" }, "Secret!$A$1" },
        { "cells of a name", "h.xlsx", { { "xl/workbook.xml", second + "<definedNames><definedName name=\"Sum\">Secret!$B$2</definedName></definedNames></workbook>" }, { "xl/worksheets/sheet1.xml", cells } },
            "Secret!Sum", { "Secret" }, "Secret!$B$2" },
        { "whole columns", "j.xlsx", { { "xl/workbook.xml", second + "</workbook>" }, { "xl/worksheets/sheet2.xml", cells } }, "'Bob''s'!C1:C2", { "Bob's" }, "'Bob''s'!$A$1:$B$1000" },
        { "a name that grows", "k.xlsx", { { "xl/workbook.xml", second + "<definedNames><definedName name=\"List\">OFFSET(Secret!$A$1,0,0,9,1)</definedName></definedNames></workbook>" },
            { "xl/worksheets/sheet1.xml", cells } }, "List", { "Secret" }, {} },
        { "a name of each sheet", "l.xlsx", { { "xl/workbook.xml", second + "<definedNames><definedName name=\"Sum\" localSheetId=\"0\">Secret!$B$2</definedName><definedName name=\"Sum\" "
            "localSheetId=\"1\">'Bob''s'!$C$3</definedName></definedNames></workbook>" }, { "xl/worksheets/sheet2.xml", cells } }, "Bob's!Sum", { "Bob's" }, "'Bob''s'!$C$3" },
        { "linked cells of open documents", "m.ods", { { "content.xml", QByteArray(tables).replace("Secret.A1", "") }, { "styles.xml", "<x/>" } }, "Bob's!R1C1", { "Bob's" }, {} },
        { "what people print of it", "i.xlsx", { { "xl/workbook.xml", second + area + "</workbook>" }, { "xl/worksheets/sheet2.xml", cells } }, {}, { "Bob's" }, "'Bob''s'!$A$1" },
        { "a chart, not its numbers", "e.xlsx", { { "xl/workbook.xml", second + "<oleSize ref=\"A1\"/></workbook>" }, { "xl/worksheets/sheet1.xml", chart } }, {}, { "Secret" }, {} },
        { "open documents", "f.ods", { { "content.xml", tables }, { "styles.xml", "<style:page-layout-properties fo:page-width=\"21cm\"/>" },
                                         { "settings.xml", "<config:config-item config:name=\"ActiveTable\" config:type=\"string\">Bob's</config:config-item>" } }, {}, { "Bob's" }, {} },
    };
    // The copies go to a folder of their own, so a copy can't replace the file it is made from.
    ASSERT_TRUE(QDir().mkdir(program.file("copies")));
    for (const auto &c : cases) {
        QFile file(program.file(c.file));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        opc::KZipWriter writer(&file);
        for (const auto &[name, bytes] : c.parts)
            writer.store(QLatin1String(name), *zbase::byteSource(bytes));
        writer.store(QStringLiteral("xl/_rels/workbook.xml.rels"), *zbase::byteSource(relations));
        // finish() writes the directory of the archive. Without it and the close() below, the file
        // couldn't be read back.
        ASSERT_TRUE(writer.finish());
        file.close();
        const auto painted = opc::ZipArchive::open(opc::RandomAccess::file(copyOfShownSheet(file.fileName(), program.file("copies"), { c.item, {} })));
        ASSERT_TRUE(painted) << c.what;
        QString all;
        // All parts go into one text, so the checks find a forbidden word in whatever part it was
        // left. Each entry is read up to 1 MiB.
        for (const opc::ZipEntry &entry : painted->entries())
            all += QString::fromUtf8(painted->read(entry, 1 << 20));
        QStringList seen;
        // The blank before the name matters: it keeps table:style-name from being taken for the
        // name of a table. The third expression reads the cells of the print area.
        static const QRegularExpression sheet("<(?:sheet|table:table) [^>]*>"), name(" (?:table:)?name=\"([^\"]*)"), print("Print_Area\"[^>]*>([^<]*)<");
        for (auto found = sheet.globalMatch(all); found.hasNext();) {
            const QString tag = found.next().captured();
            // Only these spellings count as hidden. Secret in b.xlsx starts as veryHidden, so it
            // would be seen here if the copy kept that word.
            if (!tag.contains("state=\"hidden\"") && !tag.contains("table:print=\"false\""))
                seen += name.match(tag).captured(1).replace("&apos;", "'");
        }
        EXPECT_EQ(c.seen, seen) << c.what;
        EXPECT_EQ(c.area, print.match(all).captured(1)) << c.what;
        EXPECT_FALSE(all.contains("rowBreaks") || all.contains("21cm") || all.contains("Secret.A1")) << c.what;
        // Where activeTab is present, it has to point to the visible sheet: 0 for Secret, 1 for
        // Bob's. The number goes by the position among all sheets, hidden ones included.
        EXPECT_TRUE(!all.contains("activeTab") || all.contains(c.seen.contains("Secret") ? "activeTab=\"0\"" : "activeTab=\"1\"")) << c.what << ": the other program paints that";
    }
    // A sheet, a chart, a name and a name of one sheet that d.xlsx doesn't have. There must be no
    // copy, as it would show something else than what was linked, and lacksPart tells this from a
    // file that can't be read.
    for (const char *gone : { "Prices!R1C1:R2C3", "Secret![d.xlsx]Secret Chart 1", "Total", "Secret!Total" }) {
        bool lacksPart = false;
        EXPECT_EQ(QString(), copyOfShownSheet(program.file("d.xlsx"), program.file("copies"), { gone, {} }, &lacksPart)) << gone;
        EXPECT_TRUE(lacksPart) << gone;
    }

    QFile whole(program.file("d.xlsx")), part(program.file("c.xlsx"));
    ASSERT_TRUE(whole.open(QIODevice::ReadOnly) && part.open(QIODevice::ReadOnly));
    const QByteArray saved = whole.readAll(), earlier = part.readAll();
    // d.xlsx stands for what another program saved without the note of the shown part, c.xlsx for
    // the version before. The note B2:D5 is carried over and goes right behind the sheets, its
    // place in the order of the format.
    const auto again = opc::ZipArchive::open(opc::RandomAccess::memory(withPartShownBefore(saved, earlier)));
    ASSERT_TRUE(again);
    // The workbook was the first part written above, so it is the front entry.
    EXPECT_TRUE(again->read(again->entries().front(), 1 << 20).contains("</sheets><oleSize ref=\"B2:D5\"/>"));
    // The other way round, c.xlsx has a note of its own. It is kept, and the bytes come back
    // unchanged.
    EXPECT_EQ(earlier, withPartShownBefore(earlier, saved));

    // What people keep below the shown cells stays off the slide, however these grow and shrink.
    const auto shownOf = [](const chart::Workbook &book, const QByteArray &earlier, const char *part) {
        const auto archive = opc::ZipArchive::open(opc::RandomAccess::memory(book.write()));
        QBuffer file;
        file.open(QIODevice::WriteOnly);
        opc::KZipWriter writer(&file);
        for (const opc::ZipEntry &entry : archive->entries())
            writer.store(entry.name, *zbase::byteSource(archive->read(entry, 1 << 20).replace("</sheets>", QByteArray("</sheets>") + part)));
        writer.finish();
        // isNull() and not isEmpty(): the {} of the first call is null, while an earlier file that
        // came out empty would still be compared.
        if (earlier.isNull())
            return file.data();
        static const QRegularExpression shown("oleSize ref=\"([^\"]*)");
        const auto now = opc::ZipArchive::open(opc::RandomAccess::memory(withPartShownBefore(file.data(), earlier)));
        QString all;
        for (const opc::ZipEntry &entry : now->entries())
            all += QString::fromUtf8(now->read(entry, 1 << 20));
        return shown.match(all).captured(1).toUtf8();
    };
    // A change of `count` rows at row `at`, counted from 0, and the shown cells that follow from
    // A1:A4. Two rows put in at 1 give A1:A6; one taken out at 1 or 3 gives A1:A3; one added right
    // below, at 4, gives A1:A5; one at 9 lies too far down and changes nothing.
    const struct {
        int at, count;
        const char *shown;
    } changes[] = { { 1, 2, "A1:A6" }, { 1, -1, "A1:A3" }, { 3, -1, "A1:A3" }, { 4, 1, "A1:A5" }, { 9, 1, "A1:A4" } };
    for (const auto &c : changes) {
        chart::Workbook list;
        const QString sheet = list.sheetNames().first();
        // Four dishes fill A1 to A4, A5 is blank, and the costs stand in A6 and A7. In no case may
        // the shown part reach the costs.
        for (const int row : { 0, 1, 2, 3, 5, 6 })
            list.set(sheet, row, 0, row < 4 ? QStringLiteral("Dish %1").arg(row) : QStringLiteral("Our costs %1").arg(row));
        const QByteArray earlier = shownOf(list, {}, "<oleSize ref=\"A1:A4\"/>");
        // The earlier file was written before this, so the book and the bytes now differ by just
        // this change.
        list.shift(sheet, c.at, c.count, true);
        EXPECT_STREQ(c.shown, shownOf(list, earlier, "").constData()) << c.at << ' ' << c.count;
    }

    // Rows that people add to a list belong to it, unless something else lay there.
    for (const bool hasOthers : { false, true }) {
        chart::Workbook list;
        const QString sheet = list.sheetNames().first();
        for (int row = 0; row < 3; ++row)
            list.set(sheet, row, 0, row);
        // Decides the case: if A4 is already filled when the earlier file is written, it was known
        // and left out of the shown part. Writing to it later doesn't make it part of the list.
        if (hasOthers)
            list.set(sheet, 3, 0, 1);
        // Written before the new rows are set; the note A1:A3 is added to this version alone.
        const auto old = opc::ZipArchive::open(opc::RandomAccess::memory(list.write()));
        QBuffer shown;
        shown.open(QIODevice::WriteOnly);
        opc::KZipWriter writer(&shown);
        for (const opc::ZipEntry &entry : old->entries())
            writer.store(entry.name, *zbase::byteSource(old->read(entry, 1 << 20).replace("</sheets>", "</sheets><oleSize ref=\"A1:A3\"/>")));
        ASSERT_TRUE(writer.finish());
        list.set(sheet, 3, 0, 3);
        list.set(sheet, 5, 0, 9); // the total, behind a blank line
        const auto now = opc::ZipArchive::open(opc::RandomAccess::memory(withPartShownBefore(list.write(), shown.data())));
        QByteArray all;
        for (const opc::ZipEntry &entry : now->entries())
            all += now->read(entry, 1 << 20);
        // With A4 free before, the list grows over it and across the blank A5 to the total in A6.
        // With something in A4 before, it stays at A1:A3.
        EXPECT_TRUE(all.contains(hasOthers ? "<oleSize ref=\"A1:A3\"/>" : "<oleSize ref=\"A1:A6\"/>")) << hasOthers;
    }
}

TEST_F(ObjectUpdate, openedAgainTheyAreWhatThePresentationHolds)
{
    ProgramOfFiles desktop;
    write(program.file("notes.txt"), "first");
    drawing::AbstractShape *object = add(program.file("notes.txt"), false);
    ASSERT_TRUE(object);
    // Puts a copy of the file on the disk and passes it to the hook, so desktop.opened now tells
    // where another program would write.
    ASSERT_EQ(S_OK, OpenedObjects::get().open(presentation, object));
    write(desktop.opened, "second");
    // Looks at the files of opened objects and takes over what has changed. The test calls it in
    // place of the regular look.
    OpenedObjects::get().stillOpen(presentation);
    ASSERT_EQ(KVynOleCoreObject(object).file().bytes, "second");
    presentation->undo().Undo(0, 1);

    // The other program still has it open, and saves it once more.
    const QString sign = QFileInfo(desktop.opened).dir().filePath("~$notes.txt");
    write(sign, "somebody");
    // Because of that sign the file isn't written anew: the other program would lose its state or
    // overwrite ours. So the disk keeps the second version while the object holds the first.
    ASSERT_EQ(S_OK, OpenedObjects::get().open(presentation, object));
    EXPECT_EQ(read(desktop.opened), "second");
    EXPECT_EQ(KVynOleCoreObject(object).file().bytes, "first");
    QFile again(desktop.opened);
    // Saved again with the same content, so only the time tells of it. It is set 5 seconds ahead,
    // as two saves within one tick of the clock would look alike. ReadWrite leaves the content in
    // place, where WriteOnly would empty the file.
    ASSERT_TRUE(again.open(QIODevice::ReadWrite) && again.setFileTime(QDateTime::currentDateTime().addSecs(5), QFile::FileModificationTime));
    again.close();
    // The newer time counts as a save by people, so the second version comes back though undo had
    // taken it away.
    OpenedObjects::get().stillOpen(presentation);
    EXPECT_EQ(KVynOleCoreObject(object).file().bytes, "second");

    presentation->undo().Undo(0, 1);
    QFile::remove(sign);
    // With the sign gone, nobody has the file open, and it is written from what the object holds
    // now.
    ASSERT_EQ(S_OK, OpenedObjects::get().open(presentation, object));
    EXPECT_EQ(read(desktop.opened), "first");
    // The file was written by the opening itself. That mustn't be taken for a change, or the
    // object would get a needless step.
    OpenedObjects::get().stillOpen(presentation);
    EXPECT_EQ(KVynOleCoreObject(object).file().bytes, "first");
}

// Its slide may have been inserted anew from a file: people went on writing in the old one.
TEST_F(ObjectUpdate, whoSavesAnObjectThatIsGoneHearsOfIt)
{
    // Static for the observer, which captures nothing, and emptied first for the case that the
    // test runs twice.
    static QStringList problems;
    problems.clear();
    ProgramOfFiles desktop;
    write(program.file("plan.txt"), "first");
    drawing::AbstractShape *object = add(program.file("plan.txt"), false);
    ASSERT_TRUE(object);
    ASSERT_EQ(S_OK, OpenedObjects::get().open(presentation, object));
    {
        KTransToolGuard step(presentation->GetTextTransactionTool(), QStringLiteral("test"));
        slide()->getShapeTree()->removeChild(object);
        step.done = 1;
    }
    zrt::setProblemObserver([](const QString &message) { problems << message; });
    // The object is gone, but its file is unchanged. Nothing is lost so far, so nobody is told.
    OpenedObjects::get().stillOpen(presentation);
    EXPECT_EQ(0, problems.filter("plan.txt").size());
    write(desktop.opened, "second");
    // Now there is work in the file that has no object to go to. One message is expected, with the
    // name of the file.
    OpenedObjects::get().stillOpen(presentation);
    zrt::setProblemObserver(nullptr);
    EXPECT_EQ(1, problems.filter("plan.txt").size());
    presentation->undo().Undo(0, 1);
    // The undo brought the object back. The version that found no place has to be taken over now,
    // so the failed attempt must not have marked it as done.
    OpenedObjects::get().stillOpen(presentation);
    EXPECT_EQ("second", KVynOleCoreObject(object).file().bytes);
}

/// They lie in another folder each time.
TEST_F(ObjectUpdate, embeddedFilesThatPeopleKnowOpenUnasked)
{
    const HomeOfPeople home;
    const ProgramOfFiles desktop;
    // Where the files lie decides: own.csv is in a folder of people, sent.csv among the temporary
    // files, like an attachment opened from a mail.
    const QString talk = program.file("talk.pptx"), own = program.file("own.csv"), sent = home.temporaryFiles.filePath(QStringLiteral("sent.csv"));
    write(own, "a;1\n");
    write(sent, "b;2\n");
    std::vector<drawing::AbstractShape *> objects { add(own, false), add(sent, false) };
    // The answer is used only if a question comes. So S_OK together with AnswerNo proves that
    // nothing was asked.
    const auto open = [&](size_t object, const QVariant &answer) {
        prepareTestAnswers({ answer });
        return OpenedObjects::get().open(presentation, objects[object]);
    };
    // Acts as people do in the dialog: ticks the box first and then presses Yes, so the answer
    // holds for later as well.
    const QVariant never = QVariant::fromValue<KDialogScript>([](QDialog *dialog) {
        auto *box = qobject_cast<QMessageBox *>(dialog);
        box->checkBox()->setChecked(true);
        box->button(QMessageBox::Yes)->click();
    });
    EXPECT_EQ(S_OK, open(0, AnswerNo));
    // The content differs now from the file that was added. It was changed by way of the opened
    // copy, so the object stays known in its new form.
    write(desktop.opened, "a;3\n");
    EXPECT_EQ(S_OK, open(0, AnswerNo)) << "people wrote that";
    // The same answer gives S_FALSE here, so this file was asked about and not opened.
    EXPECT_EQ(S_FALSE, open(1, AnswerNo));
    EXPECT_EQ(S_OK, open(1, never));
    ASSERT_EQ(S_OK, presentation->SaveAs(zbase::tv_bstr(talk).get(), KVariant::missing(), 11, {}));
    presentation->Close(VARIANT_FALSE);
    presentation = program.open(talk);
    VynShapeTree *page = presentation->coreDocument()->slides()->item(0)->getShapeTree();
    // The objects were added last and in this order, so they are the last two children of the
    // page. The old pointers went with the closed presentation.
    objects = { page->childAt(page->childCount() - 2), page->childAt(page->childCount() - 1) };
    // The change made in the opened copy has reached the object and was saved with the
    // presentation.
    EXPECT_EQ("a;3\n", KVynOleCoreObject(objects[0]).file().bytes);
    // After closing and opening again neither may ask: one was people's own, the other was agreed
    // to with the box ticked.
    for (const size_t object : { 0, 1 })
        EXPECT_EQ(S_OK, open(object, AnswerNo)) << object;
    prepareTestAnswers({});
}

TEST_F(ObjectUpdate, linksFindFilesOfAnyName)
{
    // The second source below is a bare name. It needs a folder to start from, and that is the one
    // where the presentation lies.
    ASSERT_EQ(S_OK, presentation->SaveAs(zbase::tv_bstr(program.file("whole.pptx")).get(), KVariant::missing(), 11, {}));
    // Percent signs and exclamation marks have a meaning in links: %41 could be read as A, and !
    // parts a file from a piece of it. Both are part of the name here.
    for (const char *name : { "book.pptx", "pct%41.pptx", "a!b.pptx" }) {
        const QString path = program.file(name);
        ASSERT_TRUE(QFile::rename(deck(false), path));
        drawing::AbstractShape *object = add(path, true);
        ASSERT_TRUE(object);
        // Once by the full path and once by the name alone. The source has to be given back
        // exactly as it was set.
        for (const QString &source : { path, QString::fromLatin1(name) }) {
            ASSERT_EQ(S_OK, link(object, source));
            EXPECT_EQ(links::sourceOf(object), source);
            EXPECT_EQ(S_OK, KVynOleLinks(presentation).UpdateLink(Asker::people(), object, ObjectPicture::AtOnce)) << source.toStdString();
            EXPECT_EQ(S_OK, OpenedObjects::get().open(presentation, object));
            KVPresentation *opened = program.application->presentations()->findByPath(path);
            ASSERT_TRUE(opened);
            // Closed again, so the next round has to find the file by its link and not among the
            // open presentations.
            opened->Close(VARIANT_FALSE);
        }
    }
}

TEST_F(ObjectUpdate, showsAskBeforeTheyOpenWhatPeopleHaveElsewhere)
{
    ASSERT_TRUE(QDir().mkdir(program.file("mail")) && QDir().mkdir(program.file("own")));
    // The talk lies in one folder and the linked file in another, so the link leads out of the
    // place where the talk came from.
    const QString path = program.file("own/secret.pptx");
    ASSERT_TRUE(QFile::rename(deck(false), path));
    ASSERT_EQ(S_OK, presentation->SaveAs(zbase::tv_bstr(program.file("mail/talk.pptx")).get(), KVariant::missing(), 11, {}));
    drawing::AbstractShape *object = add(path, true);
    ASSERT_TRUE(object);
    Gate::keep(Asker::of(presentation), {}); // as if people hadn't linked it themselves
    prepareTestAnswers({ AnswerNo });
    // The last argument marks a click during a show. The answer No gives S_FALSE, and the file
    // mustn't be found among the open presentations.
    EXPECT_EQ(S_FALSE, OpenedObjects::get().open(presentation, object, true));
    EXPECT_FALSE(program.application->presentations()->findByPath(path));
    prepareTestAnswers({});
}

TEST_F(ObjectUpdate, linkedIconsKeepWhatPeopleChose)
{
    using namespace oldapi;
    write(program.file("old.txt"), "words");
    const struct {
        // `after` is the label once the link leads to new.txt. It changes only when neither icon
        // nor label was chosen. An icon alone keeps old.txt, the label that was made for it.
        QString icon, label, after;
    } cases[] = { { picture(), "My label", "My label" }, { picture(), {}, "old.txt" }, { {}, "My label", "My label" }, { {}, {}, "new.txt" } };
    for (const auto &c : cases) {
        zbase::tv_stdptr<vynoldapi::Shape> added;
        ASSERT_EQ(S_OK, shapes->AddOLEObject(50, 50, -1, -1, nullptr, zbase::tv_bstr(program.file("old.txt")).get(), zavTrue,
                            zbase::tv_bstr(c.icon).get(), 0, zbase::tv_bstr(c.label).get(), zavTrue, added.put()));
        drawing::AbstractShape *object = getCoreShapeOfApiShape(added.get());
        const QImage before = object->picture().blip().blipAtom()->image().toImage();
        // new.txt is never written: the label comes from the name in the link, and no content is
        // needed for it.
        ASSERT_EQ(S_OK, link(object, program.file("new.txt")));
        EXPECT_EQ(KVynOleCoreObject(object).GetLinkRecord().iconLabel, c.after);
        // The label is drawn into the picture, so the picture stays the same exactly when the
        // label does. Comparing truth values covers the case in which it has to change, too.
        EXPECT_EQ(object->picture().blip().blipAtom()->image().toImage() == before, c.after != "new.txt");
    }
}

TEST_F(ObjectUpdate, iconsShowNoPrivatePictures)
{
    write(program.file("words.txt"), "words");
    QImage secret(40, 40, QImage::Format_RGB32);
    secret.fill(Qt::red);
    ASSERT_TRUE(secret.save(program.file("secret.png")));
    // An SVG under the name of an icon that asks for another picture by its path. Drawn without
    // care, the red square would become part of the slide and go out with it.
    write(program.file("nice.ico"), "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' width='40' height='40'>"
                                    "<image width='40' height='40' xlink:href='" + program.file("secret.png").toUtf8() + "'/></svg>");
    zbase::tv_stdptr<vynoldapi::Shape> added;
    shapes->AddOLEObject(50, 50, -1, -1, nullptr, zbase::tv_bstr(program.file("words.txt")).get(), oldapi::zavTrue,
        zbase::tv_bstr(program.file("nice.ico")).get(), 0, nullptr, oldapi::zavFalse, added.put());
    const drawing::AbstractShape *object = added ? getCoreShapeOfApiShape(added.get()) : nullptr;
    // The call may also refuse such an icon. Then there is no shape, the null image has the width
    // 0, and the loop has nothing to look at.
    const QImage shown = object ? object->picture().blip().blipAtom()->image().toImage() : QImage();
    // Looks along one line at a quarter of the height, where a red pixel could only come from the
    // other file.
    for (int x = 0; x < shown.width(); ++x)
        ASSERT_NE(shown.pixelColor(x, shown.height() / 4), QColor(Qt::red));
}

TEST_F(ObjectUpdate, objectsOfOtherProgramsAreMovedByTheirExtender)
{
    write(program.file("words.txt"), "words");
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    zbase::tv_stdptr<oldapi::ZavOLEFormat> format;
    zbase::tv_stdptr<IUnknown> object;
    ASSERT_EQ(S_OK, shapes->AddOLEObject(50, 50, -1, -1, nullptr, zbase::tv_bstr(program.file("words.txt")).get(), oldapi::zavTrue, nullptr, 0,
                        nullptr, oldapi::zavFalse, shape.put()));
    ASSERT_EQ(S_OK, shape->get_OLEFormat(format.put()));
    ASSERT_EQ(S_OK, format->get_Object(object.put()));
    // The object of another program has no properties of this kind itself. What scripts get is the
    // extender, which passes them on to the shape.
    const auto extender = object.query<vynoldapi::OCXExtender>();
    ASSERT_TRUE(extender);
    float left = 0;
    EXPECT_EQ(S_OK, extender->put_Left(70));
    // Read from the shape and not from the extender, to show that both mean the same position.
    EXPECT_EQ(S_OK, shape->get_Left(&left));
    EXPECT_EQ(70, left);
    VARIANT_BOOL visible = VARIANT_TRUE;
    // VARIANT_TRUE is -1. A plain 1 is accepted without an error but counts as false, so the shape
    // is hidden afterwards.
    EXPECT_EQ(S_OK, extender->put_Visible(1)); // no VARIANT_TRUE
    EXPECT_EQ(S_OK, extender->get_Visible(&visible));
    EXPECT_EQ(VARIANT_FALSE, visible);
}

