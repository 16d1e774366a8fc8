/*
 * Runs the requests against a test program with real files in its folder. One saved presentation
 * serves as source for all steps: it is converted, opened read-only, and then handed over through
 * shared memory. The steps build on each other, as the counts of open presentations carry on from
 * one to the next.
 */
#include "vyn/application/windows/file_requests.h"

#include "core/base/notify_sink.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/presentations.h"

#include <QFile>
#include <QSharedMemory>

#include <gtest/gtest.h>

#include <cstring>

namespace {

/// The program that keeps a presentation takes its changes back.
struct Keeper : KDocCoreNotify {
    using KDocCoreNotify::KDocCoreNotify;
    // Answering false takes the save over from the presentation; all other notifications go on.
    bool docCoreNotify(IKDocument *, zavNotify *notify) override
    {
        const bool isWish = notify->code == NotifySavePolicy;
        saved += isWish;
        return !isWish;
    }
    int saved = 0;
};

}

TEST(FileRequests, filesAreOpenedAsAskedConvertedAndLeftClosed)
{
    TestProgram program;
    KVPresentation *made = program.addPresentation();
    // The path is also set as the shell's choice, so the save by the user below goes to this file.
    const QString path = program.shell.chosen = program.file("talk.pptx");
    ASSERT_EQ(S_OK, saveByUser(made));
    made->Close(VARIANT_FALSE);
    KVPresentations *open = program.application->presentations();

    const QString copy = program.file("copy.pptx");
    // The first pair fails and the second works: the result is S_FALSE, yet the copy must exist.
    EXPECT_EQ(S_FALSE, convertFileList({ program.file("missing.pptx"), program.file("nothing.pptx"), path, copy })) << "one of them is missing";
    EXPECT_TRUE(QFile::exists(copy));
    EXPECT_FALSE(QFile::exists(program.file("nothing.pptx")));
    EXPECT_EQ(S_FALSE, convertFileList({ path, program.file("mistyped.pfd") }));
    EXPECT_FALSE(QFile::exists(program.file("mistyped.pfd")));
    // Whatever a conversion opened must be closed again, also when its target was refused.
    EXPECT_EQ(0u, open->GetCount());

    openFileRequest(nullptr, { path }, { { "permission", "read" } });
    // The request only started the opening, so the count would be too early without waiting.
    open->waitForOpenings();
    ASSERT_EQ(1u, open->GetCount());
    EXPECT_TRUE(open->presentationAt(0)->IsReadOnly());

    // Of another program, which keeps the file to itself.
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    const QByteArray bytes = file.readAll();
    QSharedMemory memory(program.folder.path());
    ASSERT_TRUE(memory.create(bytes.size()));
    std::memcpy(memory.data(), bytes.constData(), size_t(bytes.size()));
    // Emptied so that the comparison below sees only messages of the shared opening.
    program.shell.told.clear();
    openFileRequest(nullptr, { "from there.pptx" }, { { "shmId", program.folder.path() } });
    // No waiting here: shared bytes are opened within the call.
    EXPECT_EQ(2u, open->GetCount());
    EXPECT_EQ(QStringList(), program.shell.told);
    KVPresentation *shared = open->presentationAt(1);
    QObject owner;
    const Keeper keeper(shared, &owner);
    // Saving succeeds although no file is written, because the keeper has taken it.
    EXPECT_EQ(S_OK, saveByUser(shared));
    EXPECT_EQ(1, keeper.saved);
    EXPECT_FALSE(shared->hasFile());
    openFileRequest(nullptr, { "from there.pptx" }, { { "shmId", "no such memory" } });
    // Memory that can't be attached gives no bytes: nothing is added, and the user gets exactly
    // one message.
    EXPECT_EQ(2u, open->GetCount());
    EXPECT_EQ(1, program.shell.told.size());
}
