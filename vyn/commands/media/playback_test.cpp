/*
 * Takes one linked sound through the question asked on playing it and the one asked on updating
 * its link. Each time a refusal comes first and leaves the link barred, then consent opens it.
 * links::mayPlay() shows the outcome for the shape, and the window's media show whether playing
 * really began.
 */
#include "vyn/commands/media/playback.h"

#include "core/app/dialog/message_box.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/shape.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/media/media_graphs.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/automation/shapes/related_objects.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/shell/window/window_for_tests.h"

#include <QDir>
#include <QFile>

/// It may be an own talk from another computer of theirs, or a stranger's that guessed the name.
TEST_F(WindowTest, peoplesOwnFilmsThatOthersLinkedPlayOnceTheyAgreed)
{
    const HomeOfPeople people;
    const QString chosen = program->file("beep.wav"), own = QDir::homePath() + QStringLiteral("/Films/private.wav"), updated = QDir::homePath() + QStringLiteral("/Films/updated.wav");
    ASSERT_TRUE(QDir().mkpath(QFileInfo(own).path()));
    for (const QString &path : { chosen, own, updated }) {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(silence()) > 0);
    }
    zbase::tv_stdptr<vynoldapi::Shape> added;
    ASSERT_EQ(S_OK, shapesOf(second)->AddMediaObject(zbase::tv_bstr(chosen).get(), oldapi::zavTrue, oldapi::zavFalse, -1, -1, -1, -1, added.put()));
    drawing::AbstractShape *shape = getCoreShapeOfApiShape(added.get());
    // The shape is inserted from the chosen file and its link is changed only afterwards, so
    // inserting never touches the file under the home folder.
    shape->media()->setText(MediaLink, own);
    placesOf(second)->noteGuest(own);
    added->Select(KVariant(true));
    // The check at the top of the second round also proves that the refusal wasn't kept as
    // consent.
    for (const int answer : { AnswerNo, AnswerYes }) {
        EXPECT_FALSE(links::mayPlay(shape));
        prepareTestAnswers({ answer });
        media::togglePlay();
        EXPECT_EQ(answer == AnswerYes, second->media().find(shape) != nullptr);
    }
    EXPECT_TRUE(links::mayPlay(shape)) << "in shows, too";

    shape->media()->setText(MediaLink, updated);
    placesOf(second)->noteGuest(updated);
    // The link now names a third file. Consent to the earlier one must not carry over, so the
    // first answer, No, has to leave mayPlay() false again.
    for (const int answer : { AnswerNo, AnswerYes }) {
        prepareTestAnswers({ answer });
        KVynOleLinks(second).UpdateLink(Asker::of(second), shape, ObjectPicture::Later);
        EXPECT_EQ(answer == AnswerYes, links::mayPlay(shape)) << "who updates the link says so, too";
    }
    prepareTestAnswers({});
}
