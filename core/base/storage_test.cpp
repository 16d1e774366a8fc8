/*
 * Checks that storages survive the way into compound file bytes and back, with libgsf as a second,
 * independent reader. A small file with streams of chosen sizes is written, read again and
 * described as text: summary works through IStorage, summaryByOther through libgsf, and each text
 * is compared with its own kind. The same small file, damaged at random places, tests the reader,
 * and the last test follows elements through renaming, copying, rewriting and deleting.
 */
#include "core/base/storage.h"
#include "core/base/class_table.h"
#include "core/base/ptr.h"
#include "core/base/strings.h"

#include <gtest/gtest.h>

#include <QDirIterator>
#include <QtEndian>
#include <random>

#undef signals
#include <gsf/gsf.h>

using zbase::tv_stdptr;

namespace {

constexpr uint32_t Create = STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE;

// A failed assertion leaves only this helper, so the calling test goes on. Such assertions need a
// function that returns void.
void addStream(IStorage *storage, const char16_t *name, const QByteArray &bytes)
{
    tv_stdptr<IStream> stream;
    ASSERT_EQ(S_OK, storage->CreateStream(name, Create, 0, 0, stream.put()));
    ASSERT_EQ(S_OK, writeToStream(stream.get(), bytes));
}

/// Everything in a storage as one text: names, classes, sizes and checksums.
QString summary(IStorage *storage, const QString &indent = {})
{
    STATSTG own;
    storage->Stat(&own, STATFLAG_NONAME);
    QString text = indent + guidToText(own.clsid) + ' ' + QString::number(own.grfStateBits) + '\n';
    tv_stdptr<IEnumSTATSTG> elements;
    storage->EnumElements(0, nullptr, 0, elements.put());
    STATSTG element;
    while (elements->Next(1, &element, nullptr) == S_OK) {
        text += indent + toQString(element.pwcsName);
        if (element.type == STGTY_STORAGE) {
            tv_stdptr<IStorage> inner;
            storage->OpenStorage(element.pwcsName, nullptr, 0, nullptr, 0, inner.put());
            text += '\n' + summary(inner.get(), indent + "  ");
        } else {
            tv_stdptr<IStream> stream;
            storage->OpenStream(element.pwcsName, nullptr, 0, 0, stream.put());
            const QByteArray bytes = readWholeStream(stream.get());
            text += QStringLiteral(" %1 %2\n").arg(bytes.size()).arg(qHash(bytes));
        }
        // Next hands the name over to its caller, and it is needed above to open the element, so
        // it is freed last.
        CoTaskMemFree(element.pwcsName);
    }
    return text;
}

/// The same by another reader, without state bits, which it doesn't know.
QString summaryByOther(GsfInfile *file, const QString &indent = {})
{
    QStringList lines;
    for (int i = 0; i < gsf_infile_num_children(file); ++i) {
        GsfInput *child = gsf_infile_child_by_index(file, i);
        if (!child) {
            lines << "unreadable";
            continue;
        }
        QString line = indent + QString::fromUtf8(gsf_infile_name_by_index(file, i));
        // libgsf may give a plain stream the infile type too, with a child count of -1, so the
        // type alone doesn't tell a storage from a stream.
        if (GSF_IS_INFILE(child) && gsf_infile_num_children(GSF_INFILE(child)) >= 0) {
            line += '\n' + summaryByOther(GSF_INFILE(child), indent + "  ");
        } else {
            const auto size = gsf_input_size(child);
            // The bytes belong to the child and are hashed before it is released. An empty stream
            // isn't read; null with size 0 makes an empty array.
            const auto *data = size ? gsf_input_read(child, size_t(size), nullptr) : nullptr;
            line += QStringLiteral(" %1 %2").arg(size).arg(qHash(QByteArray(reinterpret_cast<const char *>(data), int(size))));
        }
        lines << line;
        g_object_unref(child);
    }
    // Sorting makes the text independent of the order of the children. Nested lines are already
    // joined to the name of their storage, so they move with it.
    lines.sort();
    return lines.join('\n');
}

QString summaryByOther(const QByteArray &bytes)
{
    // The false leaves ownership with the caller; libgsf reads the bytes in place, so they have to
    // outlive the input.
    GsfInput *input = gsf_input_memory_new(reinterpret_cast<const guint8 *>(bytes.constData()), bytes.size(), false);
    GError *error = nullptr;
    GsfInfile *file = gsf_infile_msole_new(input, &error);
    const QString text = file ? summaryByOther(file) : QString("unreadable: ") + error->message;
    g_clear_error(&error);
    if (file)
        g_object_unref(file);
    g_object_unref(input);
    return text;
}

QByteArray smallFile()
{
    tv_stdptr<IStorage> root, inner;
    StgCreateDocfile(root.put());
    root->SetClass(guidFromText("00020820-0000-0000-C000-000000000046"));
    root->SetStateBits(7, 0xFF);
    root->CreateStorage(u"Inner", Create, 0, 0, inner.put());
    inner->SetClass(guidFromText("0002CE02-0000-0000-C000-000000000046"));
    addStream(inner.get(), u"\x0001Ole", QByteArray(20, 'o'));
    // The sizes stand at edges: nothing, one byte, one full 512-byte sector, and 4095 and 4096 on
    // both sides of the limit below which compound files keep streams in small sectors. 70000
    // bytes need a chain of 137 sectors.
    const struct { const char16_t *name; int size; } streams[] = {
        { u"Empty", 0 }, { u"One", 1 }, { u"Sector", 512 }, { u"AlmostLarge", 4095 }, { u"Large", 4096 }, { u"Larger", 70000 },
    };
    for (const auto &stream : streams)
        addStream(root.get(), stream.name, QByteArray(stream.size, char('a' + stream.size % 26)));
    return storageToBytes(root.get());
}

}

TEST(Storage, writesWhatItAndOthersRead)
{
    const QByteArray bytes = smallFile();
    tv_stdptr<IStorage> back;
    ASSERT_EQ(S_OK, openStorageBytes(bytes, back.put()));
    const QString seen = summary(back.get());
    EXPECT_TRUE(seen.startsWith("{00020820-0000-0000-C000-000000000046} 7\n")) << qPrintable(seen);
    EXPECT_TRUE(seen.contains("  {0002CE02-0000-0000-C000-000000000046} 0\n  \x01Ole 20")) << qPrintable(seen);
    EXPECT_TRUE(seen.contains("Large 4096")) << qPrintable(seen);
    EXPECT_EQ(bytes, storageToBytes(back.get()));
    const QString other = summaryByOther(bytes);
    // Seven elements of the root are joined by six breaks, and one more stands before the stream
    // within Inner.
    EXPECT_EQ(7, other.count('\n') + 0) << qPrintable(other);
    EXPECT_TRUE(other.contains("AlmostLarge 4095")) << qPrintable(other);

    // More sectors than the header can list.
    tv_stdptr<IStorage> big;
    StgCreateDocfile(big.put());
    // 9 MiB fill 18432 sectors of 512 bytes. A table sector has room for 128 entries, so 144 of
    // them are needed, while the header lists 109.
    addStream(big.get(), u"Movie", QByteArray(9 * 1024 * 1024, 'm'));
    addStream(big.get(), u"Small", "s");
    const QByteArray bigBytes = storageToBytes(big.get());
    EXPECT_TRUE(summaryByOther(bigBytes).startsWith("Movie 9437184")) << qPrintable(summaryByOther(bigBytes));
    ASSERT_EQ(S_OK, openStorageBytes(bigBytes, back.put()));
    // The first line, with class and state of the root, is left out of the comparison.
    EXPECT_EQ(summary(big.get()).section('\n', 1), summary(back.get()).section('\n', 1));
}

TEST(Storage, keepsRealDocumentsWhole)
{
    const QString samples = qEnvironmentVariable("VYN_SAMPLES") + "/ppt";
    QDirIterator files(samples, QDir::Files);
    if (!files.hasNext())
        GTEST_SKIP() << "VYN_SAMPLES leads to no samples";
    while (files.hasNext()) {
        QFile file(files.next());
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        const QByteArray bytes = file.readAll();
        tv_stdptr<IStorage> storage;
        const HRESULT opened = openStorageBytes(bytes, storage.put());
        // Of damaged files everybody saves something else.
        if (file.fileName().contains("clusterfuzz"))
            continue;
        ASSERT_EQ(S_OK, opened) << qPrintable(file.fileName());
        // libgsf describes both sides, so a mistake shared by the reader and writer under test
        // can't hide itself.
        EXPECT_EQ(summaryByOther(bytes), summaryByOther(storageToBytes(storage.get()))) << qPrintable(file.fileName());
    }
}

TEST(Storage, survivesDamagedFiles)
{
    const QByteArray good = smallFile();
    // The fixed seed gives the same damage in each run, so a failing round can be repeated.
    std::mt19937 random(1);
    for (int round = 0; round < 3000; ++round) {
        QByteArray bad = good;
        // The header and the tables are where damage hurts; they are few among many data bytes.
        for (int i = 0; i < 1 + round % 8; ++i) {
            // Odd rounds hit the header, which is the first 512 bytes; even rounds hit any place
            // in the file.
            const int place = round % 2 ? int(random() % 512) : int(random() % uint32_t(bad.size()));
            // About one value in four is 0xFF on purpose, since four such bytes in a row mark a
            // free sector in the tables.
            bad[place] = char(random() % 4 ? random() : 0xFF);
        }
        if (round % 5 == 0)
            bad.truncate(int(random() % uint32_t(bad.size())));
        tv_stdptr<IStorage> storage;
        if (SUCCEEDED(openStorageBytes(bad, storage.put()))) {
            // Damage may be refused or read in part, but it mustn't blow up the result, as a chain
            // running in a circle could.
            EXPECT_LT(storageToBytes(storage.get()).size(), 20 * good.size());
        }
    }

    // One sector that says nothing of the next one doesn't cut its stream.
    const auto tableSector = qFromLittleEndian<uint32_t>(good.constData() + 76);
    QByteArray torn = good;
    // The header fills the first 512 bytes, so sector n starts at (n + 1) * 512. With the table in
    // sector 3, its entry 60 lies at 2048 + 240 = 2288.
    torn.replace(int(tableSector + 1) * 512 + 60 * 4, 4, QByteArray(4, char(0xFF)));
    tv_stdptr<IStorage> whole, mended;
    ASSERT_EQ(S_OK, openStorageBytes(good, whole.put()));
    ASSERT_EQ(S_OK, openStorageBytes(torn, mended.put()));
    EXPECT_EQ(summary(whole.get()), summary(mended.get()));
}

TEST(Storage, elementsMoveAndChangesAreWritten)
{
    tv_stdptr<IStorage> first, root, other;
    StgCreateDocfile(first.put());
    addStream(first.get(), u"Text", "old");
    tv_stdptr<IStream> stream;
    // Without STGM_CREATE a taken name is refused, and TEXT counts as Text.
    EXPECT_EQ(STG_E_FILEALREADYEXISTS, first->CreateStream(u"TEXT", STGM_READWRITE, 0, 0, stream.put()));
    EXPECT_EQ(STG_E_INVALIDNAME, first->CreateStream(u"a/b", Create, 0, 0, stream.put()));
    EXPECT_EQ(S_OK, first->RenameElement(u"text", u"Words"));

    ASSERT_EQ(S_OK, openStorageBytes(storageToBytes(first.get()), root.put()));
    StgCreateDocfile(other.put());
    EXPECT_EQ(S_OK, root->MoveElementTo(u"Words", other.get(), u"Copy", 1));
    ASSERT_EQ(S_OK, root->OpenStream(u"words", nullptr, STGM_READWRITE, 0, stream.put()));
    writeToStream(stream.get(), "newer");
    ASSERT_EQ(S_OK, other->OpenStream(u"Copy", nullptr, 0, 0, stream.put()));
    // The copy keeps the old text after the original was overwritten, so a write to one doesn't
    // reach the other.
    EXPECT_EQ(QByteArray("old"), readWholeStream(stream.get()));

    ASSERT_EQ(S_OK, openStorageBytes(storageToBytes(root.get()), other.put()));
    ASSERT_EQ(S_OK, other->OpenStream(u"Words", nullptr, 0, 0, stream.put()));
    EXPECT_EQ(QByteArray("newer"), readWholeStream(stream.get()));
    EXPECT_EQ(S_OK, other->DestroyElement(u"Words"));
    EXPECT_EQ(STG_E_FILENOTFOUND, other->DestroyElement(u"Words"));
}
