#include "vyn/shell/startup/closed_preview.h"

#include "core/runtime/dirs.h"
#include "vyn/io/filters/closed_room.h"

#include <QFileInfo>

#include <algorithm>
#include <deque>

#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

/// folder: for all that it writes.
static void shutIn(const QFileInfo &file, const QByteArray &folder)
{
    ClosedRoom room;
    room.show(file.absoluteFilePath());
    room.lend(QFile::decodeName(folder));
    for (const char *part : { "/bin", "/lib" })
        room.show(zrt::dirs::talvaneHome() + QLatin1String(part));
    room.show(zrt::dirs::resources());
    for (const char *services : ClosedRoom::Services)
        qunsetenv(services);
    // Nobody finds it among the running copies. Ended in the middle it leaves nothing in people's settings, and it has no add-ins.
    for (const char *place : { "TMPDIR", "XDG_RUNTIME_DIR", "XDG_CONFIG_HOME" })
        qputenv(place, folder);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    // Whoever looks at a folder waits for no file, and needs his memory.
    constexpr rlimit Seconds { 5, 60 }, Bytes { 512 << 20, 512 << 20 }; // the second is for office suites that convert
    ::setrlimit(RLIMIT_CPU, &Seconds);
    ::setrlimit(RLIMIT_DATA, &Bytes);
    if (!room.enter())
        ::_exit(1);
}

/// Whoever starts "vyn *" in a stranger's folder means its files, also those that are called like an option of ours or of the toolkit.
static char *withFileAsFile(char *word)
{
    static std::deque<QByteArray> kept;
    struct stat facts {};
    return *word != '-' || ::lstat(word, &facts) ? word : kept.emplace_back(QByteArray(word).prepend("./")).data();
}

std::vector<char *> commandLine(int argc, char **argv)
{
    constexpr int Words = 5;
    std::vector<char *> words(argv, argv + argc);
    std::transform(words.begin(), words.end(), words.begin(), withFileAsFile);
    if (argc == Words && qstrcmp(words[1], "--preview") == 0) {
        static QByteArray option = "--script", script = QFile::encodeName(zrt::dirs::resources() + QLatin1String("/thumbnail.js"));
        shutIn(QFileInfo(QFile::decodeName(argv[2])), QFile::encodeName(QFileInfo(QFile::decodeName(argv[3])).absolutePath()));
        words[1] = option.data();
        words.insert(words.begin() + 2, script.data());
    }
    words.push_back(nullptr);
    return words;
}
