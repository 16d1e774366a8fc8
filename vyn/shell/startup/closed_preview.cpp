#include "vyn/shell/startup/closed_preview.h"

#include "core/runtime/closed_room.h"
#include "vyn/io/filters/outside_converter.h"

#include <QFileInfo>

#include <sys/resource.h>
#include <unistd.h>

void shutInForPreview(const QString &file, const QString &picture)
{
    const QByteArray folder = QFile::encodeName(QFileInfo(picture).absolutePath());
    removeSocketsOfSuites(); // of the last one
    ClosedRoom room;
    room.show(QFileInfo(file).absoluteFilePath());
    room.lend(QFile::decodeName(folder));
    room.showProgram();
    for (const char *services : ClosedRoom::Services)
        qunsetenv(services);
    // Nobody finds it among the running copies. Ended in the middle it leaves nothing in people's settings, and it has no add-ins.
    for (const char *place : { "TMPDIR", "XDG_RUNTIME_DIR", "XDG_CONFIG_HOME" })
        qputenv(place, folder);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    // Whoever looks at a folder waits for no file, and needs his memory.
    constexpr rlimit Seconds { 5, 60 }, Bytes { 512 << 20, 512 << 20 }; // up to the second time for office suites that convert
    ::setrlimit(RLIMIT_CPU, &Seconds);
    ::setrlimit(RLIMIT_DATA, &Bytes);
    if (!room.enter())
        ::_exit(1);
}
