/*
 * Has a second process decode pictures. readInPictureRoom starts the program with --picture,
 * writes the bytes to its input and takes the result from its output. workInPictureRoom is the
 * other end: it reads its input, sets its limits, and then calls readConverted.
 */
#include "core/drawing/picture_room.h"

#include "core/base/memory_turn.h"
#include "core/drawing/picture_store.h"
#include "core/runtime/closed_room.h"

#include <QCoreApplication>
#include <QFile>

#include <algorithm>
#include <cstdio>

#include <sys/resource.h>

namespace drawing {

QByteArray readInPictureRoom(const QByteArray &picture)
{
    constexpr int64_t UsualMemory = 160 << 20; // photos of a journey come in together
    constexpr int Longest = 20000; // milliseconds
    const MemoryTurn turn(UsualMemory);
    ClosedProcess reader;
    reader.room.showProgram();
    reader.setStandardErrorFile(ClosedProcess::nullDevice());
    reader.start(QCoreApplication::applicationDirPath() + QStringLiteral("/vyn"), { QStringLiteral("--picture") });
    reader.write(picture);
    // The reader waits for the end of its input before it decodes, so without this both sides
    // would wait until Longest is over.
    reader.closeWriteChannel();
    return reader.waitForFinished(Longest) && reader.exitStatus() == ClosedProcess::NormalExit && !reader.exitCode() ? reader.readAllStandardOutput() : QByteArray();
}

bool workInPictureRoom()
{
    QFile input, output;
    if (!input.open(stdin, QFile::ReadOnly) || !output.open(stdout, QFile::WriteOnly))
        return false;
    // Photos unpack to some hundred times their size, and small ones can say what they like.
    constexpr rlim_t Least = 350 << 20, Most = 1536 << 20, Unpacked = 700;
    const QByteArray picture = input.readAll();
    // A picture of 1 MB gets 350 + 700 = 1050 MB; from about 1.7 MB on, Most is the limit.
    const rlim_t most = std::min(Most, Least + Unpacked * rlim_t(picture.size()));
    const rlimit seconds { 20, 20 }, bytes { most, most };
    ::setrlimit(RLIMIT_CPU, &seconds);
    ::setrlimit(RLIMIT_DATA, &bytes);
    const zbase::ByteSourcePtr known = ClosedRoom::settle() ? readConverted(picture, {}).bytes : nullptr;
    return known && output.write(known->read()) == known->size();
}

}
