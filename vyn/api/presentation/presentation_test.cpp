/*
 * Checks the life of a presentation in a whole test program: made new, edited, saved, closed and
 * opened again from its file. Small helpers do the steps with a save request and an undo step, and
 * the test compares the state of the presentation along the way.
 */
#include "core/app/dialog/message_box.h"
#include "core/base/files.h"
#include "core/base/variant.h"
#include "core/markup/package_encryption.h"
#include "core/store/trans_guard.h"
#include "vyn/api/application/application_for_tests.h"
#include "vyn/api/application/backup/backup_files.h"
#include "vyn/api/application/collections/recent_files.h"
#include "vyn/api/presentation/saving/save.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"

#include <QFile>
#include <gtest/gtest.h>

static int slideCount(KVPresentation *presentation)
{
    int count = 0;
    presentation->coreDocument()->slides()->getCount(&count);
    return count;
}

static HRESULT saveAs(KVPresentation *presentation, const QString &path)
{
    KSaveRequest request;
    request.saveAs = true;
    request.path = path;
    return presentation->save(request);
}

// Raises the number of the first slide by one, so the value differs from before and the document
// really changes. The step is marked as done last, after the change has been made within it.
static void edit(KVPresentation *presentation)
{
    KTransToolGuard step(&presentation->undo(), u"edit");
    int number = 0;
    presentation->coreDocument()->pageSetup()->getFirstSlideNumber(&number);
    presentation->coreDocument()->pageSetup()->setFirstSlideNumber(number + 1);
    step.done = 1;
}

[[maybe_unused]] static void write(const QString &path, const QByteArray &content)
{
    QFile file(path);
    file.open(QIODevice::WriteOnly);
    file.write(content);
}

[[maybe_unused]] static QByteArray read(const QString &path)
{
    QFile file(path);
    file.open(QIODevice::ReadOnly);
    return file.readAll();
}

TEST(Presentations, NewSaveAndOpenAgain)
{
    // Counted outside the inner block: the program and its objects have to be gone before the
    // counts are compared, so an object left alive shows up at the end.
    const int before = zbase::moduleLockCount();
    {
        TestProgram program;
        KVPresentation *made = program.addPresentation();
        ASSERT_TRUE(made);
        EXPECT_EQ(made->fullPath(), "Presentation1");
        EXPECT_TRUE(made->isSaved() && made->IsUntitledNew());
        EXPECT_EQ(made->undo().GetUndoCount(), 0);
        EXPECT_TRUE(made->coreDocument()->notesMaster() && made->coreDocument()->handoutMaster());
        edit(made);
        EXPECT_FALSE(made->isSaved());
        EXPECT_EQ(saveAs(made, {}), E_INVALIDARG); // it has no file yet

        const QString path = program.file("a talk.pptx");
        EXPECT_EQ(saveAs(made, path), S_OK);
        EXPECT_TRUE(made->isSaved());
        EXPECT_EQ(made->fullPath(), path);
        EXPECT_EQ(program.open(path), made); // the same file is not opened twice
        // Taken before Close, as the pointer isn't to be used afterwards.
        const int slides = slideCount(made);
        EXPECT_EQ(made->Close(VARIANT_FALSE), S_OK);

        KVPresentation *again = program.open(path);
        ASSERT_TRUE(again);
        EXPECT_EQ(slideCount(again), slides);
        // Opening must neither mark the document as changed nor treat it as new.
        EXPECT_TRUE(again->isSaved() && !again->IsUntitledNew());
        EXPECT_EQ(program.application->recentFiles()->fileAt(0)->path(), path);
        EXPECT_EQ(program.shell.told, QStringList());
    }
    EXPECT_EQ(zbase::moduleLockCount(), before);
}
