#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "core/runtime/document_properties.h"
#include "vyn/api/interfaces/table.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/application/presentation/saving/preview.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/tables/model/cell_model.h"
#include "vyn/tables/model/table_graphic.h"

#include <QFile>

using zbase::tv_stdptr;

namespace {

struct OldPrograms : ShapesTest {
    /// They see none of the markup that newer ones keep in small packages.
    VynShapeTree *reopened()
    {
        const QString path = program.file("deck.ppt");
        EXPECT_EQ(S_OK, presentation->writeCopy(path, FormatPpt));
        QFile file(path);
        file.open(QIODevice::ReadWrite);
        const QByteArray bytes = file.readAll().replace("PK\3\4", "--\3\4");
        file.seek(0);
        file.write(bytes);
        file.close();
        again = program.open(path);
        return again ? again->coreDocument()->slides()->item(0)->getShapeTree() : nullptr;
    }
    KVPresentation *again = nullptr;
};

}

TEST_F(OldPrograms, seeTablesCellByCell)
{
    tv_stdptr<vynoldapi::Shape> shape;
    tv_stdptr<vynoldapi::Table> table;
    ASSERT_EQ(S_OK, shapes->AddTable(2, 3, 100, 100, 300, 80, shape.put()));
    ASSERT_EQ(S_OK, shape->get_Table(table.put()));
    tv_stdptr<vynoldapi::Cell> cell;
    tv_stdptr<vynoldapi::Shape> inside;
    tv_stdptr<vynoldapi::TextFrame> frame;
    tv_stdptr<vynoldapi::TextRange> text;
    ASSERT_EQ(S_OK, table->Cell(2, 3, cell.put()));
    ASSERT_EQ(S_OK, cell->get_Shape(inside.put()));
    ASSERT_EQ(S_OK, inside->get_TextFrame(frame.put()));
    ASSERT_EQ(S_OK, frame->get_TextRange(text.put()));
    ASSERT_EQ(S_OK, text->put_Text(zbase::tv_bstr(u"last").get()));
    VynShapeTree *page = reopened();
    ASSERT_TRUE(page && page->childCount());
    auto *found = dynamic_cast<objtable::TableGraphic *>(page->childAt(page->childCount() - 1)->getGraphicData());
    ASSERT_TRUE(found);
    EXPECT_EQ(found->getRowCount(), 2);
    ASSERT_EQ(found->getColCount(), 3);
    const auto *words = dynamic_cast<const KTextStreamBase *>(found->cellAt(1, 2)->textFrame()->textstream());
    ASSERT_TRUE(words);
    EXPECT_EQ(words->data().text, "last\r");
}

TEST_F(OldPrograms, openFilesBehindPicturesAndSeePicturesAsBullets)
{
    QFile sheet(program.file("sheet.xlsx"));
    ASSERT_TRUE(sheet.open(QIODevice::WriteOnly));
    const QByteArray bytes = "PK\3\4 not really a sheet";
    sheet.write(bytes);
    sheet.close();
    using namespace oldapi;
    ASSERT_EQ(S_OK, shapes->AddOLEObject(50, 50, -1, -1, nullptr, zbase::tv_bstr(sheet.fileName()).get(), zavTrue, nullptr, 0, nullptr, zavFalse, nullptr));
    tv_stdptr<vynoldapi::Shape> list;
    tv_stdptr<vynoldapi::TextFrame> frame;
    tv_stdptr<vynoldapi::TextRange> text;
    tv_stdptr<vynoldapi::ParagraphFormat> paragraph;
    tv_stdptr<vynoldapi::BulletFormat> bullet;
    ASSERT_EQ(S_OK, shapes->AddTextbox(ZavTextOrientation(1), 10, 10, 200, 50, list.put()));
    ASSERT_TRUE(SUCCEEDED(list->get_TextFrame(frame.put())) && SUCCEEDED(frame->get_TextRange(text.put())) && SUCCEEDED(text->put_Text(zbase::tv_bstr(u"a").get()))
        && SUCCEEDED(text->get_ParagraphFormat(paragraph.put())) && SUCCEEDED(paragraph->get_Bullet(bullet.put())));
    ASSERT_EQ(S_OK, bullet->Picture(zbase::tv_bstr(picture()).get()));
    VynShapeTree *page = reopened();
    ASSERT_TRUE(page && page->childCount() > 1);
    const drawing::AbstractShape *object = page->childAt(page->childCount() - 2);
    ASSERT_TRUE(KVynOleCoreObject::isObject(object));
    EXPECT_EQ(KVynOleCoreObject(page->childAt(page->childCount() - 2)).file().bytes, bytes);
    const auto *words = dynamic_cast<const KTextStreamBase *>(page->childAt(page->childCount() - 1)->textFrame()->textstream());
    ASSERT_TRUE(words);
    zbase::tv_stdptr<IKBlipAtom> sign;
    int start = 0;
    EXPECT_EQ(S_OK, const_cast<KTextStreamBase *>(words)->GetImageHandle(0, 0, sign.put(), nullptr, &start));
    EXPECT_TRUE(sign);
}

TEST_F(OldPrograms, findAPreviewAndAPlaceForNotes)
{
    presentation->coreDocument()->documentProperties(BuiltinProperties)->SetSavesPreview(1);
    updatePreview(presentation->coreDocument());
    const auto notes = [](KVPresentation *deck) {
        return deck->coreDocument()->slides()->item(0)->getNotesPage()->getShapeTree();
    };
    VynShapeTree *page = notes(presentation);
    while (page->childCount())
        page->removeChild(page->childAt(0));
    page->createShapeForPlaceholder(0, -1);
    ASSERT_TRUE(reopened());
    EXPECT_TRUE(again->coreDocument()->documentProperties(BuiltinProperties)->SavesPreview());
    ASSERT_EQ(notes(again)->childCount(), 2);
    EXPECT_TRUE(notes(again)->childAt(1)->isPlaceholder());
}
