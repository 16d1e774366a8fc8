/*
 * Runs the assistant's boxes against a local server that gives prepared answers, and checks where
 * those end up in the presentation. The work() helper stores an answer, opens a box, asks a
 * question and applies what came back, waiting in between because the box opens and answers
 * asynchronously. The steps share one presentation, so later counts build on earlier changes.
 */
#include "vyn/ui/online/assistant/assistant.h"

#include "core/drawing/shape.h"
#include "core/runtime/server_for_tests.h"
#include "core/runtime/settings.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/shell/window/window_for_tests.h"

#include <QBuffer>
#include <QDialog>
#include <QImage>
#include <QPlainTextEdit>
#include <QPushButton>
#include <qtestsupport_core.h>

namespace {

struct Assistant : WindowTest {
    // The address is a stored setting and would otherwise stay for the tests that follow.
    ~Assistant() override { _zav_RegSetValue(RootVyn, u"Services", u"assistant", u""); }
    QDialog *box() const
    {
        for (QWidget *widget : QApplication::topLevelWidgets()) {
            // Found by the name of its class, so its header is not needed. Hidden boxes are passed
            // over: one from an earlier step may still exist.
            if (widget->inherits("AssistantBox") && widget->isVisible())
                return static_cast<QDialog *>(widget);
        }
        return nullptr;
    }
    /// What the service answers goes where the box puts it.
    void work(AigcBox task, const QByteArray &answer)
    {
        server.answers["POST /"] = { 200, answer };
        // Must live until the box is asked for; here it lasts for the whole step.
        KxVynAigcEntryHelper helper;
        helper.showAigcBox({ { "AigcWidgetBoxType", task } });
        // A failed ASSERT leaves only work(), not the test that called it, so the checks after the
        // call still run.
        ASSERT_TRUE(QTest::qWaitFor([this] { return box(); }));
        const QList<QPushButton *> buttons = box()->findChildren<QPushButton *>();
        ASSERT_EQ(2, buttons.size());
        // The first button asks, the second applies the answer. The second has to stay disabled
        // until there is one.
        ASSERT_FALSE(buttons[1]->isEnabled());
        box()->findChild<QPlainTextEdit *>()->setPlainText(QString());
        ASSERT_FALSE(buttons[0]->isEnabled()) << "nothing is asked";
        box()->findChild<QPlainTextEdit *>()->setPlainText("A question");
        buttons[0]->click();
        ASSERT_TRUE(QTest::qWaitFor([&] { return buttons[1]->isEnabled(); }));
        buttons[1]->click();
        EXPECT_TRUE(QTest::qWaitFor([this] { return !box(); })) << "it went wrong";
    }
    ISlide *slide(int index) const { return second->coreDocument()->slides()->item(index); }

    ServerForTests server;
};

}

TEST_F(Assistant, answersGoWhereTheyBelong)
{
    // Comes before the address is set, since this checks that an add-on alone is not enough.
    EXPECT_FALSE(isAssistantEntryVisible({})) << "nobody said whom to ask";
    _zav_RegSetValue(RootVyn, u"Services", u"assistant", wstr(server.url().toString()));
    ASSERT_TRUE(isAssistantEntryVisible({}));

    work(NotesBox, "Speak slowly.");
    zbase::tv_stdptr<IKShape> notes;
    ASSERT_EQ(S_OK, slide(0)->getNotesPage()->getNotesTextShape(notes.put()));
    EXPECT_EQ("Speak slowly.", shapeText(drawing::shapeOf(notes.get())));
    EXPECT_TRUE(server.bodies["POST /"].contains("\"task\":\"notes\""));

    // Counted before the picture is added. With 2 shapes there must be 3 afterwards, and the new
    // one has index 2, the old count.
    const int shapes = slide(0)->getShapeTree()->childCount();
    QBuffer png;
    QImage image(40, 30, QImage::Format_RGB32);
    // A new image has undefined pixels.
    image.fill(Qt::red);
    image.save(&png, "png");
    work(PictureBox, png.data());
    ASSERT_EQ(shapes + 1, slide(0)->getShapeTree()->childCount());
    EXPECT_EQ("A question", slide(0)->getShapeTree()->childAt(shapes)->description());
    work(BackgroundBox, png.data());
    EXPECT_TRUE(slide(0)->getBackground(0));

    // The first line, without a tab, has to become the title of a new slide behind the first, so
    // the slide is read at index 1.
    work(PageBox, "Plans\n\tFirst\n\tSecond");
    int count = 0;
    second->coreDocument()->slides()->getCount(&count);
    ASSERT_EQ(2, count);
    EXPECT_EQ("Plans", getSlideTitleText(slide(1)));
}
