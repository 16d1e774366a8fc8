/*
 * Checks the export of pictures to PDF from end to end: it puts pictures on the first slide,
 * triggers the command and counts the pages of the file with qpdf. The steps build on each other,
 * since shapes stay on the slide and each count includes those before.
 */
#include "core/api/enums.h"
#include "core/app/command/commands.h"
#include "core/app/dialog/message_box.h"
#include "core/drawing/group_shape.h"
#include "core/edit/grouping.h"
#include "core/layer/format_guard.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/shell/window/window_for_tests.h"

// The headers of qpdf read this macro, so it must come before the include. The value 4 leaves out
// its old PointerHolder class in favour of std::shared_ptr.
#define POINTERHOLDER_TRANSITION 4
#include <qpdf/QPDF.hh>

using drawing::AbstractShape;

/// Who sends the pictures of forty slides doesn't look at each.
TEST_F(WindowTest, picturesAsPdfHoldThoseThatSlidesShow)
{
    const QString photo = program->file("photo.png"), made = program->file("photos.pdf");
    QImage red(40, 30, QImage::Format_RGB32);
    red.fill(Qt::red);
    ASSERT_TRUE(red.save(photo));
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    const auto add = [&](float left) {
        zbase::tv_stdptr<vynoldapi::Shape> shape;
        EXPECT_EQ(S_OK, shapesOf(presentation)->AddPicture(zbase::tv_bstr(photo).get(), oldapi::zavFalse, oldapi::zavTrue, left, 50, 100, 80, shape.put()));
        return getCoreShapeOfApiShape(shape.get());
    };
    // Answers the file dialog in advance, then reads back what was written. Each call writes to
    // the same path.
    const auto pages = [&] {
        prepareTestAnswers({ made });
        window->commands()->findCommand("ImageToPDFAll")->trigger();
        QPDF pdf;
        pdf.processFile(made.toLocal8Bit().constData());
        return pdf.getAllPages().size();
    };
    add(100);
    EXPECT_EQ(1u, pages());
    add(100)->setHidden(true);
    // With a width of 100 this picture ends at -200, wholly left of the slide.
    add(-300);
    EXPECT_EQ(1u, pages());
    const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
    QList<AbstractShape *> group { add(200), add(300) };
    drawing::groupShapes(presentation->coreDocument()->slides()->item(0)->getShapeTree(), group);
    // One page for the first picture and one for the whole group.
    EXPECT_EQ(2u, pages()) << "groups come as they look";
    group = { add(200), add(-300), add(300) };
    drawing::groupShapes(presentation->coreDocument()->slides()->item(0)->getShapeTree(), group);
    // This group starts at -300, so it is split. Its two parts on the slide add two pages to the
    // former two.
    EXPECT_EQ(4u, pages()) << "without what lies beside the slide";
}
