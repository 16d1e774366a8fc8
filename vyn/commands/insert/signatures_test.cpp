/*
 * Draws a signature, stores it, inserts it around a given centre and checks size and place on the
 * slide.
 */
#include "vyn/commands/insert/signatures.h"

#include "core/base/units.h"
#include "core/drawing/shape.h"
#include "core/runtime/dirs.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/shell/window/window_for_tests.h"

#include <QDir>
#include <QImage>

struct Signatures : WindowTest { };

TEST_F(Signatures, areKeptAndStandWhereTheyAreWanted)
{
    QImage drawn(300, 100, QImage::Format_ARGB32);
    drawn.fill(Qt::blue);
    drawn.setDotsPerMeterX(3780); // 96 to an inch
    drawn.setDotsPerMeterY(3780);
    const QString path = signatures::AddSignature(drawn);
    // Holds only while the folder has no other PNG files, hence the removal at the end.
    ASSERT_EQ(signatures::all(), QStringList { path });
    const QPointF centre(100, 50);
    ASSERT_EQ(S_OK, signatures::insert(path, &centre));
    const VynShapeTree *page = second->coreDocument()->slides()->item(0)->getShapeTree();
    // The newest shape is the last child.
    const drawing::AbstractShape *picture = page->childAt(page->childCount() - 1);
    EXPECT_TRUE(picture->isPicture());
    // 150 of the 300 dots at 96 per inch are 112.5 points; half of that left of 100 gives 43.75.
    EXPECT_NEAR(picture->extents().width() / EmuPerPoint, 112.5, 0.1);
    EXPECT_NEAR(picture->extents().height() / EmuPerPoint, 37.5, 0.1);
    EXPECT_NEAR(picture->offset().x() / EmuPerPoint, 43.75, 0.1);
    EXPECT_NEAR(picture->offset().y() / EmuPerPoint, 31.25, 0.1);
    // No such file exists, so the picture is null.
    EXPECT_EQ(E_FAIL, signatures::insert(path + "x"));
    QFile::remove(path);
}
