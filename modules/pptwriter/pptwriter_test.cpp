#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/api/interfaces/table.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/io/filters/file_types.h"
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
        KVPresentation *again = program.open(path);
        return again ? again->coreDocument()->slides()->item(0)->getShapeTree() : nullptr;
    }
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
