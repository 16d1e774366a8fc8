/*
 * Saves a sound out of a presentation, once as a medium and once as an embedded object, and checks
 * when a question comes before that. While the presentation holds only the user's own content the
 * medium is saved at once. After a slide of the other presentation is pasted in, both commands
 * must ask, and only Yes may leave a file.
 */
#include "core/app/dialog/message_box.h"
#include "core/base/variant.h"
#include "core/layer/command_ids.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/automation/slides/slide_clipboard.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/shell/window/window_for_tests.h"

#include <QFile>

/// Among people's own files they would open without a question.
TEST_F(WindowTest, filesInAPresentationAreSavedWhenPeopleTrustIt)
{
    const QString sound = program->file("beep.wav"), target = program->file("saved.wav");
    QFile file(sound);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(silence()) > 0);
    // Closing brings the buffered bytes to the disk before the file is inserted twice by its path.
    file.close();
    zbase::tv_stdptr<vynoldapi::Shape> medium, object;
    ASSERT_EQ(S_OK, shapesOf(second)->AddMediaObject(zbase::tv_bstr(sound).get(), oldapi::zavFalse, oldapi::zavTrue, -1, -1, -1, -1, medium.put()));
    ASSERT_EQ(S_OK, shapesOf(second)->AddOLEObject(50, 50, -1, -1, nullptr, zbase::tv_bstr(sound).get(), oldapi::zavTrue, nullptr, 0, nullptr, oldapi::zavFalse, object.put()));
    auto *shown = dynamic_cast<KVDocumentWindow *>(program->application->activeWindow());
    for (const auto &[shape, command] : { std::pair(medium, CmdSaveAsMovie), std::pair(object, CmdOleObjectSaveToFile) }) {
        shape->Select(KVariant(true));
        if (command == CmdSaveAsMovie) { // all that is in it is people's own
            prepareTestAnswers({ target });
            EXPECT_EQ(S_OK, shown->runCommand(command));
            EXPECT_TRUE(QFile::remove(target));
            const auto copied = vynMimeData::copyOfPages({ first->coreDocument()->slides()->item(0) });
            ASSERT_EQ(S_OK, pasteSlidesFromPackage(copied.get(), second->coreDocument(), 1, PastedDesign::Usual, nullptr));
            // Pasting may have moved the selection, and the commands work on the selected shape.
            shape->Select(KVariant(true));
        }
        for (const int answer : { AnswerNo, AnswerYes }) {
            // The answers are used in the order of the dialogs: the place to save first, then the
            // question.
            prepareTestAnswers({ target, answer });
            EXPECT_EQ(answer == AnswerYes ? S_OK : S_FALSE, shown->runCommand(command)) << command;
            // Removing serves as the test for the file and also clears the target for the next
            // round.
            EXPECT_EQ(answer == AnswerYes, QFile::remove(target)) << command;
        }
    }
    prepareTestAnswers({});
}
