/*
 * Tests memory streams and the extraction of a package entry through them: shared bytes with
 * separate positions, a block that outlives its streams, and a zip file built with minizip and
 * read back.
 */
#include "core/base/stream.h"
#include "core/base/block_bytes.h"
#include "core/base/files.h"
#include "core/base/ptr.h"
#include "core/base/strings.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include <minizip/zip.h>

using zbase::tv_stdptr;

TEST(Stream, memoryGrowsAndClonesShareIt)
{
    tv_stdptr<IStream> stream, clone;
    ASSERT_EQ(S_OK, _XCreateFastStreamSpecial(stream.put()));
    EXPECT_EQ(S_OK, writeToStream(stream.get(), "hello"));
    ASSERT_EQ(S_OK, stream->Clone(clone.put()));
    // Five bytes are written, so this moves to 8, past the end. The next write leaves a gap at 5
    // to 7, which has to read as zeros.
    EXPECT_EQ(S_OK, stream->Seek(3, STREAM_SEEK_CUR, nullptr));
    EXPECT_EQ(S_OK, writeToStream(stream.get(), "!"));
    EXPECT_EQ(QByteArray("hello\0\0\0!", 9), readWholeStream(clone.get()));
    // Reading the whole left the clone at 5, where it was made, so four of the nine bytes remain.
    EXPECT_EQ(QByteArray("\0\0\0!", 4), readRestOfStream(clone.get()));

    char buffer[4];
    uint32_t read = 9;
    EXPECT_EQ(S_FALSE, clone->Read(buffer, 4, &read));
    // The count is written at the end of the bytes too, so the 9 set above has to go.
    EXPECT_EQ(0u, read);
    EXPECT_NE(S_OK, stream->Seek(-10, STREAM_SEEK_SET, nullptr));
    EXPECT_EQ(S_OK, stream->SetSize(2));
    EXPECT_EQ(QByteArray("he"), readWholeStream(stream.get()));
}

TEST(Stream, blockOutlivesItsStreams)
{
    const SharedBlock block = shareBlock(gblFromBytes("abc"));
    {
        tv_stdptr<IStream> stream, reader;
        createStreamOnSharedBlock(block, true, stream.put());
        writeToStream(stream.get(), "xyzzy");
        createStreamOnSharedBlock(block, false, reader.put());
        // This stream may not write, although the one before it may and both use the same block.
        EXPECT_EQ(STG_E_ACCESSDENIED, writeToStream(reader.get(), "x"));
        EXPECT_EQ(STG_E_ACCESSDENIED, reader->SetSize(1));
    }
    EXPECT_EQ(QByteArray("xyzzy"), gblToBytes(block.get()));
}

TEST(Stream, takesAnEntryOutOfAPackage)
{
    QTemporaryDir folder;
    const QString path = folder.filePath("a.zip");
    zipFile zip = zipOpen64(qPrintable(path), 0);
    const QByteArray content(100000, 'z');
    zipOpenNewFileInZip64(zip, "ppt/a.xml", nullptr, nullptr, 0, nullptr, 0, nullptr, Z_DEFLATED, 6, 0);
    zipWriteInFileInZip(zip, content.constData(), unsigned(content.size()));
    zipCloseFileInZip(zip);
    // The zip directory is written on closing, so the file is complete only after this.
    zipClose(zip, nullptr);

    tv_stdptr<IStream> package, entry;
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    ASSERT_EQ(S_OK, createStreamOnBytes(file.readAll(), package.put()));
    // The entry was stored as ppt/a.xml, so its name has to be found without regard to case.
    ASSERT_EQ(S_OK, _XExtractFileByStream(package.get(), u"PPT/A.xml", 0, entry.put()));
    EXPECT_EQ(content, readWholeStream(entry.get()));
    EXPECT_EQ(E_FAIL, _XExtractFileByStream(package.get(), u"other", 0, entry.put()));
    createStreamOnBytes("no package at all", package.put());
    EXPECT_EQ(E_FAIL, _XExtractFileByStream(package.get(), u"a", 0, entry.put()));
}
