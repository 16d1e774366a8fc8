/*
 * Exercises web pages on slides both through the automation interfaces that insert them and
 * through the core shapes that hold them. Two tests save a presentation and open it again to see
 * that properties and addresses come back. Undo counts show what makes a step, and three pages on
 * two servers show who can read whose cells.
 */
#include "vyn/automation/shapes/media/web_page.h"

#include "core/base/strings.h"
#include "core/drawing/fill.h"
#include "core/drawing/web_page_medium.h"
#include "vyn/api/interfaces/web_extension.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/testsupport/interaction_for_tests.h"

#include <QJsonArray>

// Follows a property from a page's call through undo and the automation interface into a saved
// file and back.
TEST_F(ShapesTest, webPagesRememberWhatTheyKeepOnTheirSlide)
{
    using zbase::tv_bstr;
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    ASSERT_EQ(S_OK, shapes->AddWebExtensionShape(tv_bstr("https://example.org/poll").get(), 1, 2, 3, tv_bstr("poll").get(), -1, -1, -1, -1, shape.put()));
    drawing::AbstractShape *core = getCoreShapeOfApiShape(shape.get());
    EXPECT_EQ(lastStep().toStdString(), "Insert WebExtension");
    const int steps = presentation->undo().GetUndoCount();

    KVynWebExtension page(core);
    const auto methods = page.methods();
    const auto ask = [&](const char *method, const QJsonValue &value = {}) { return methods[method]({ { "name", "votes" }, { "value", value } }); };
    EXPECT_TRUE(ask("getProperty").isUndefined());
    const QByteArray look = core->picture().blip().blipAtom()->source()->read();
    // No write has succeeded through this object yet, so its serial is 0 and the snapshot returns
    // before it touches the picture.
    page.setSnapshotImage(QImage(10, 10, QImage::Format_RGB32));
    EXPECT_EQ(look, core->picture().blip().blipAtom()->source()->read()) << "people only looked at it";
    // The first vote opens a step; the other two find it still the newest and merge into it.
    for (const int votes : { 5, 6, 7 })
        EXPECT_EQ(ask("setProperty", votes), true);
    EXPECT_EQ(presentation->undo().GetUndoCount(), steps + 1) << "one step for all that a page does";
    // 2097152 characters are twice the limit. The refusal comes before anything is written, so the
    // 7 is still there below.
    EXPECT_EQ(ask("setProperty", QString(2 << 20, 'x')), false) << "presentations are sent around";

    zbase::tv_stdptr<IKCoreObject> object;
    ASSERT_TRUE(SUCCEEDED(shape->get_WebExtension(object.put())) && object);
    KVariant votes;
    EXPECT_EQ(S_OK, object.query<vynoldapi::WebExtension>()->GetProperty(tv_bstr("votes").get(), votes.put()));
    // Numbers in JSON are doubles, hence dblVal.
    EXPECT_EQ(7, votes.dblVal);

    const QString path = program.file("poll.pptx");
    ASSERT_EQ(S_OK, presentation->SaveAs(tv_bstr(path).get(), KVariant::missing(), 11, {}));
    presentation->Close(VARIANT_FALSE);
    KVPresentation *opened = program.open(path);
    ASSERT_TRUE(opened);
    // The first page found ends the test, so FAIL() is reached only if none was saved.
    for (drawing::AbstractShape *own : collectSlideShapes(opened->coreDocument()->slides()->item(0), isWebPage)) {
        EXPECT_EQ(KVynWebExtension(own).GetProperty("votes"), 7);
        // The page never set these two: "poll" and 1, 2, 3 are what AddWebExtensionShape was given
        // above.
        EXPECT_EQ(KVynWebExtension(own).GetProperty("key"), "poll");
        EXPECT_EQ(KVynWebExtension(own).GetProperty("values"), QJsonArray({ 1, 2, 3 }));
        return;
    }
    FAIL() << "the page is gone";
}

// Refused addresses must leave the slide as it was; an accepted one must be a single undo step and
// survive saving.
TEST_F(InteractionTest, pagesOfTheWebAreLinkedMedia)
{
    ISlide *page = presentation->coreDocument()->slides()->item(0);
    const int before = page->getShapeTree()->childCount();
    const auto face = zbase::queryInterface<IInsertWebPage>(static_cast<IKCoreObject *>(presentation));
    ASSERT_TRUE(face);
    for (const char *refused : { "", "file:///etc/passwd", "javascript:alert(1)", "https://" })
        EXPECT_FALSE(face->InsertWebPage(wstr(QString(refused)))) << refused;
    ASSERT_EQ(page->getShapeTree()->childCount(), before);

    const QString saved = program->file("saved.pptx");
    // The encoded space in the query shows whether the address passes through text and file
    // without being decoded.
    const QUrl address(QStringLiteral("https://example.org/a?b=c%20d"));
    drawing::AbstractShape *shape = face->InsertWebPage(wstr(address.toString(QUrl::FullyEncoded)));
    ASSERT_TRUE(shape);
    EXPECT_EQ(webPageOf(shape->media()), address);
    // The copy is written before Undo, so the file has the shape while the open presentation goes
    // back to its old count.
    ASSERT_EQ(S_OK, presentation->SaveCopyAs(zbase::tv_bstr(saved).get(), KVariant(), oldapi::ZavTriState(-2)));
    EXPECT_EQ(S_OK, presentation->Undo(1));
    EXPECT_EQ(page->getShapeTree()->childCount(), before);

    KVPresentation *again = program->open(saved);
    ASSERT_TRUE(again);
    VynShapeTree *tree = again->coreDocument()->slides()->item(0)->getShapeTree();
    ASSERT_EQ(tree->childCount(), before + 1);
    // Children count from 0, so the index before is that of the added one.
    EXPECT_EQ(webPageOf(tree->childAt(before)->media()), address);
}

TEST_F(ShapesTest, webPagesHaveCellsWhichOthersReadByName)
{
    using zbase::tv_bstr;
    std::vector<drawing::AbstractShape *> pages;
    // Only the first page gets a workbook. The second shares its server, the third doesn't.
    for (const auto &[kind, address] : { std::pair(1, "https://example.org/poll"), std::pair(0, "https://example.org/sum"), std::pair(0, "https://other.example/sum") }) {
        zbase::tv_stdptr<oldapi::ZavShape> shape;
        ASSERT_EQ(S_OK, shapes->_AddWebExtension(tv_bstr("poll").get(), tv_bstr(address).get(), kind, shape.put()));
        pages.push_back(getCoreShapeOfApiShape(shape.get()));
    }
    KVynWebExtension poll(pages[0]), plain(pages[1]);
    EXPECT_EQ(S_OK, poll.SetProperty("=A1:B3", QJsonArray { QJsonArray { "Yes", 5 }, QJsonArray { "No", 2 }, QJsonArray { "All", "=SUM(B1:B2)" } }));
    // Only B2 is written, yet B3 has to follow: 5 + 2 = 7 becomes 5 + 3 = 8.
    EXPECT_EQ(S_OK, poll.SetProperty("=B2", 3));
    EXPECT_EQ(QJsonValue(8), poll.GetProperty("=B3"));
    // XFD is the last of 16384 columns; the answer is cut to the two in use.
    EXPECT_EQ(QJsonValue(QJsonArray { QJsonArray { "Yes", 5 }, QJsonArray { "No", 3 } }), poll.GetProperty("=A1:XFD2"));
    // A cell that refers to itself is refused, and the 3 stays: B3 is still 8 further down.
    EXPECT_TRUE(FAILED(poll.SetProperty("=B2", "=B2")));

    // Nobody is called Votes yet, so the name falls back to the asking page, which has no
    // workbook.
    EXPECT_TRUE(plain.GetProperty("=Votes!B3").isUndefined());
    EXPECT_TRUE(FAILED(plain.SetProperty("=A1", 1)));
    EXPECT_TRUE(FAILED(plain.addDataSourceName("Votes")));
    EXPECT_EQ(S_OK, poll.addDataSourceName("Votes"));
    EXPECT_EQ(QJsonValue(8), plain.GetProperty("=Votes!B3"));
    EXPECT_TRUE(KVynWebExtension(pages[2]).GetProperty("=Votes!B3").isUndefined()) << "of a stranger's server";
    EXPECT_TRUE(FAILED(plain.SetProperty("=Votes!B3", 0))) << "another page's";
}
