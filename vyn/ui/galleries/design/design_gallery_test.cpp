#include "core/app/gallery/preview.h"
#include "vyn/api/framework/api_call_record.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/shell/window/window_for_tests.h"

#include <gtest/gtest.h>

using zbase::tv_stdptr;

struct PreviewTest : WindowTest { };

TEST_F(PreviewTest, workOfOthersDuringAPreviewStays)
{
    KPresentation *document = second->coreDocument();
    const auto count = [=] {
        int slides = 0;
        document->slides()->getCount(&slides);
        return slides;
    };
    const auto add = [=] {
        tv_stdptr<ISlide> slide;
        insertSlide(document, 0, slide.put());
    };
    const int before = count(), steps = second->undo().GetUndoCount();
    KTransPreviewEx preview(nullptr);
    QObject::connect(&preview, &KTransPreview::doPreview, [&] {
        EXPECT_TRUE(KTransPreview::isApplying());
        add();
    });
    preview.beginPreviewEx("Try", {});
    EXPECT_EQ(before + 1, count());
    {
        HRESULT result = S_OK;
        const KApiCallRecord script(second, "Slides", "Add", result);
        EXPECT_EQ(before, count()) << "what was only tried has gone";
        add();
    }
    preview.endPreview(false);
    EXPECT_EQ(before + 1, count());
    EXPECT_EQ(steps + 1, second->undo().GetUndoCount());

    preview.beginPreviewEx("Try", {});
    second->undo().Undo(0, 1);
    EXPECT_EQ(before, count()) << "undo takes the last real step back";
}
