#include "core/drawing/picture_room.h"

#include "core/base/memory_turn.h"
#include "core/drawing/picture_store.h"
#include "core/runtime/closed_room.h"
#include "core/runtime/dirs.h"

#include <QCoreApplication>
#include <QFile>

#include <cstdio>

#include <sys/resource.h>

namespace drawing {

QByteArray readInPictureRoom(const QByteArray &picture)
{
    constexpr int64_t UsualMemory = 100 << 20; // photos of a journey come in together
    constexpr int Longest = 20000; // milliseconds
    const MemoryTurn turn(UsualMemory);
    ClosedProcess reader;
    for (const char *part : { "/bin", "/lib" })
        reader.room.show(zrt::dirs::talvaneHome() + QLatin1String(part));
    reader.setStandardErrorFile(ClosedProcess::nullDevice());
    reader.start(QCoreApplication::applicationDirPath() + QStringLiteral("/vyn"), { QStringLiteral("--picture") });
    reader.write(picture);
    reader.closeWriteChannel();
    return reader.waitForFinished(Longest) && reader.exitStatus() == ClosedProcess::NormalExit && !reader.exitCode() ? reader.readAllStandardOutput() : QByteArray();
}

bool workInPictureRoom()
{
    constexpr rlimit Seconds { 20, 20 }, Bytes { 1536 << 20, 1536 << 20 };
    ::setrlimit(RLIMIT_CPU, &Seconds);
    ::setrlimit(RLIMIT_DATA, &Bytes);
    QFile input, output;
    if (!input.open(stdin, QFile::ReadOnly) || !output.open(stdout, QFile::WriteOnly))
        return false;
    const zbase::ByteSourcePtr known = readConverted(input.readAll(), {}).bytes;
    return known && output.write(known->read()) == known->size();
}

}
