/*
 * Exercises files embedded in or linked from slides, through the whole way they take: inserted by
 * the shapes interface, saved to a presentation, opened again and read through KVynOleCoreObject.
 * One test checks names, kinds and bytes after that round trip. Another plants stale copies of an
 * object's content in the raw parts of its shape and expects a replacement to clear them. The last
 * reads objects out of sample presentations, and is skipped where these are not installed.
 */
#include "vyn/io/objects/ole_object.h"

#include "core/base/compound_file.h"
#include "core/base/memory.h"
#include "core/drawing/fill.h"
#include "core/store/raw_parts.h"
#include "core/store/trans_guard.h"
#include "vyn/automation/shapes/actions/action_settings.h"
#include "vyn/automation/shapes/actions/link_rules.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/shapes/shape_type.h"

#include <QDir>
#include <QFile>
#include <QRegularExpression>

TEST_F(ShapesTest, embeddedFilesComeBackFromThePresentation)
{
    // Chosen for their differences: a name with a direction mark and a leading dot, bytes that
    // begin like a zip package, 100014 bytes that begin with half of a compound file's signature,
    // and a link. Neither signature is followed by a real file of that kind, so the content has to
    // come back as plain bytes.
    const struct {
        const char *name;
        QByteArray bytes;
        bool isLinked;
    } files[] = {
        { "\u202E.notes.txt", "some words", false },
        { "sheet.xlsx", "PK\3\4 not really", false }, // as a part of its own
        { "old.bin", QByteArray("\xD0\xCF\x11\xE0 or nearly", 14) + QByteArray(100000, ' '), false },
        { "linked.txt", "stays", true },
    };
    // The slide may hold shapes already. New ones are expected behind them in the order of the
    // table, so the object of files[i] is child before + i.
    const int before = slide()->getShapeTree()->childCount();
    for (const auto &file : files) {
        QFile out(program.file(file.name));
        out.open(QIODevice::WriteOnly);
        out.write(file.bytes);
        out.close();
        zbase::tv_stdptr<vynoldapi::Shape> added;
        ASSERT_EQ(S_OK, shapes->AddOLEObject(-1, -1, -1, -1, nullptr, zbase::tv_bstr(program.file(file.name)).get(), oldapi::zavTrue, nullptr, 0,
                            nullptr, file.isLinked ? oldapi::zavTrue : oldapi::zavFalse, added.put()));
    }
    const QString saved = program.file("saved.pptx");
    ASSERT_EQ(S_OK, presentation->SaveCopyAs(zbase::tv_bstr(saved).get(), KVariant(), oldapi::ZavTriState(-2)));
    KVPresentation *again = program.open(saved);
    ASSERT_TRUE(again);
    VynShapeTree *page = again->coreDocument()->slides()->item(0)->getShapeTree();
    ASSERT_EQ(page->childCount(), before + 4);
    for (int i = 0; i < 4; ++i) {
        drawing::AbstractShape *shape = page->childAt(before + i);
        ASSERT_TRUE(KVynOleCoreObject::isObject(shape)) << i;
        EXPECT_TRUE(shape->picture().blip().blipAtom()) << i;
        // Read before replace() below: this copy keeps the first bytes, to compare with the table,
        // while a fresh file() has to give the changed ones.
        const EmbeddedFile file = KVynOleCoreObject(shape).file();
        EXPECT_EQ(file.isLinked, files[i].isLinked);
        EXPECT_EQ(file.name, KVynOleCoreObject(shape).fileName()) << "which reads no more than it needs";
        EXPECT_EQ(shapeTypeOf(shape) == oldapi::zavLinkedOleObject, file.isLinked);
        EXPECT_EQ(KVynOleCoreObject(shape).progId(), i == 1 ? "Excel.Sheet.12" : "Package");
        // What follows the first dot has to survive: "notes.txt" of the first name, "xlsx" of the
        // second. The start may differ, as a linked file comes back with its whole path.
        EXPECT_TRUE(file.name.endsWith(QString(files[i].name).section('.', 1))) << file.name.toStdString();
        EXPECT_FALSE(file.name.contains(QRegularExpression("^\\.|\u202E"))) << "saved in people's home, a stranger's would run at the next login";
        // A linked object holds no bytes of its own to exchange, so it refuses.
        EXPECT_EQ(KVynOleCoreObject(shape).replace("changed"), file.isLinked ? E_FAIL : S_OK);
        const auto click = ShapeAction(shape, IKActionSettingsImpl::MouseClick).record();
        EXPECT_TRUE(click && click->GetAction() == RunVerb) << "a click in the show opens it";
        if (file.isLinked) {
            EXPECT_EQ(file.name, program.file(files[i].name));
        } else {
            EXPECT_EQ(file.bytes, files[i].bytes);
            EXPECT_EQ(KVynOleCoreObject(shape).file().bytes, "changed");
        }
    }
    // Slides that nobody changed are copied from the old file: this one was.
    const QString copy = program.file("copy.pptx");
    ASSERT_EQ(S_OK, again->SaveCopyAs(zbase::tv_bstr(copy).get(), KVariant(), oldapi::ZavTriState(-2)));
    again = program.open(copy);
    ASSERT_TRUE(again);
    EXPECT_EQ(KVynOleCoreObject(again->coreDocument()->slides()->item(0)->getShapeTree()->childAt(before)).file().bytes, "changed");
}

/// Others would read what it was.
TEST_F(ShapesTest, changedObjectsLoseWhatElseTellsTheirContent)
{
    QFile out(program.file("notes.txt"));
    ASSERT_TRUE(out.open(QIODevice::WriteOnly) && out.write("words") > 0);
    out.close();
    zbase::tv_stdptr<vynoldapi::Shape> added;
    ASSERT_EQ(S_OK, shapes->AddOLEObject(-1, -1, -1, -1, nullptr, zbase::tv_bstr(out.fileName()).get(), oldapi::zavTrue, nullptr, 0, nullptr, oldapi::zavFalse, added.put()));
    drawing::AbstractShape *shape = getCoreShapeOfApiShape(added.get());
    // Counts parts, not occurrences: a compound file with two stale streams is one place. It asks
    // the shape anew at each call, so it serves before and after the replacement.
    const auto placesOfOld = [shape] {
        const auto &all = shape->rawParts().parts();
        return std::count_if(all.begin(), all.end(), [](const zav::RawParts::Part &part) { return part.bytes->read().contains("old content"); });
    };
    zav::RawParts parts;
    // Taken from the compound file found in the loop, whose owner and name it needs afterwards.
    zav::RawParts::Part second;
    for (zav::RawParts::Part part : shape->rawParts().parts()) {
        const QByteArray bytes = part.bytes->read();
        if (const auto root = isCompoundFile(bytes) ? readCompoundFile(bytes) : nullptr) {
            for (const char *name : { "\3EPRINT", "Package" }) { // a picture for paper, another document
                const auto stream = std::make_shared<StorageEntry>();
                stream->name = QLatin1String(name);
                stream->data = shareBlock(gblFromBytes("old content"));
                root->insert(stream);
            }
            // Packed again under its old name, now with both stale streams beside the object's
            // own.
            part.bytes = zbase::byteSource(writeCompoundFile(*root), part.bytes->name());
            second = part;
        } else if (const int begin = bytes.indexOf("<p:oleObj"); begin >= 0) {
            // Moved past the closing tag, which is 11 characters long: found at 100, the object
            // ends at 111 and is cut out whole.
            const int end = bytes.indexOf("</p:oleObj>") + int(strlen("</p:oleObj>"));
            const QByteArray object = bytes.mid(begin, end - begin);
            // The object stays as it was in the fallback, while its twin in the choice refers to
            // rId9. The quote in the pattern keeps an id such as rId10 from matching, and the
            // replacement works on a copy because it changes the array in place.
            part.bytes = zbase::byteSource(bytes.left(begin) + "<mc:AlternateContent xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\">"
                + "<mc:Choice xmlns:v=\"urn:schemas-microsoft-com:vml\" Requires=\"v\">" + QByteArray(object).replace("rId1\"", "rId9\"") + "</mc:Choice><mc:Fallback>"
                + object + "</mc:Fallback></mc:AlternateContent>" + bytes.mid(end));
        }
        parts.append(part);
    }
    // Ties the extra part to the id that the choice refers to.
    second.owner.replace("rId1", "rId9");
    second.bytes = zbase::byteSource("old content", second.bytes->name());
    parts.append(second);
    // Open before the shape changes, and still open for replace(), which has to happen inside a
    // transaction too.
    KTransToolGuard step(presentation->GetTextTransactionTool(), QStringLiteral("test"));
    shape->setRawParts(parts);
    // Proves that the stale content arrived: once in the compound file, once in the extra part.
    // Without this the zero below would show nothing.
    EXPECT_EQ(2, placesOfOld());
    ASSERT_EQ(S_OK, KVynOleCoreObject(shape).replace("others"));
    EXPECT_EQ(0, placesOfOld());
    EXPECT_EQ("others", KVynOleCoreObject(shape).file().bytes);
}

TEST(EmbeddedFiles, ofOtherProgramsCanBeTakenOut)
{
    const QDir samples(qEnvironmentVariable("VYN_SAMPLES") + "/pptx");
    if (!samples.exists("shp-access-ole-object.pptx"))
        GTEST_SKIP() << "VYN_SAMPLES leads to no samples";
    TestProgram program;
    QStringList names;
    for (const char *name : { "shp-access-ole-object.pptx", "45541_Footer.pptx" }) {
        // A copy, as another run of the tests may hold the sample.
        ASSERT_TRUE(QFile::copy(samples.filePath(name), program.file(name)));
        KVPresentation *deck = program.open(program.file(name));
        ASSERT_TRUE(deck) << name;
        // Ends at the first index that has no slide.
        for (int i = 0; ISlide *slide = deck->coreDocument()->slides()->item(i); ++i) {
            for (int n = 0; n < slide->getShapeTree()->childCount(); ++n) {
                drawing::AbstractShape *shape = slide->getShapeTree()->childAt(n);
                if (KVynOleCoreObject::isObject(shape))
                    names.append(KVynOleCoreObject(shape).file().name);
            }
        }
    }
    // Four objects, in the order of files, slides and shapes. The second and the fourth have no
    // name, which leaves two spaces in the middle and one at the end.
    EXPECT_EQ(names.join(' ').toStdString(), "Microsoft_Excel_Worksheet.xlsx  object.ppt ");
}
