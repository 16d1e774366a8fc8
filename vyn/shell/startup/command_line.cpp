/*
 * Prepares the words of the command line and answers those that need no window. commandLine()
 * turns file names that look like options into paths, shuts a preview in and leaves the current
 * folder, in that order. answerCommandLine() returns true when the program has nothing more to do,
 * with the exit code set, and false when it should go on, after choosing the offscreen platform
 * where no window is wanted.
 */
#include "vyn/shell/startup/command_line.h"

#include "core/base/module_loader.h"
#include "core/drawing/picture_room.h"
#include "core/runtime/dirs.h"
#include "vyn/shell/startup/closed_preview.h"
#include "vyn/shell/startup/window_watch.h"

#include <QByteArray>
#include <QDir>
#include <QFile>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <deque>

#include <sys/stat.h>

namespace {

constexpr char Usage[] = R"(vyn [OPTION...] [FILE...]        opens presentations; shows (.ppsx) run at once. Without options, in the
                                 program that already runs
vyn --script [--visible] FILE.js [ARGUMENT...]
                                 runs a script, without a window unless it is to be visible

  --read-only   opens the files so that they can't be changed
  --print       prints the files, without a window
  --convert     FROM TO [FROM TO...]: saves each file as the one behind it, in the format of its name (.pdf, .ppt, .png ...)
  --preview     FILE PICTURE SIZE: paints the first slide. The folder of the picture gets whatever else is written meanwhile
  --picture     makes a PNG or JPEG of a phone's photo, an icon and the like, from its input to its output
  --player      decodes films and sounds for the program that starts it
  --still-busy  asks people whether to wait for the program that starts it
  --mode=4      serves other programs, whose way in is the first line printed
  --hosted      for programs that run this one: both go by one setting for backups
  --cvt-ofd=NAME  turns presentations into OFD documents for the program that listens at that local socket
  --record=FILE  writes down all work in views of documents; scripts do it again with replay(FILE)
  --outline=FILE  begins with a presentation made of that outline
  --theme=FILE  ... in the design of that presentation
  -dumpinfo=FILE -capscrsaveto=FOLDER -capscrelapse=MILLISECONDS
                measures shows: what they do goes into the file, pictures into the folder
  --no-splash   starts without a picture
  --version     tells the program's version
  --help        tells this
  --            what follows are files
)";

enum ExitCode { Fine = 0, WrongUse = 2 };

bool hasDisplay()
{
    return !qEnvironmentVariableIsEmpty("DISPLAY") || !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY");
}

}

/// Whoever starts "vyn *" in a stranger's folder means its files, also those that are called like an option of ours or of the toolkit.
static char *withFileAsFile(char *word)
{
    // Holds the new words as long as the program runs. A deque doesn't move its elements when it
    // grows at the end, so pointers handed out earlier stay valid.
    static std::deque<QByteArray> kept;
    struct stat facts {};
    // Example: with a file called --print in the folder, the word becomes ./--print and no longer
    // equals the option. Without such a file it stays an option.
    return *word != '-' || ::lstat(word, &facts) ? word : kept.emplace_back(QByteArray(word).prepend("./")).data();
}

/// File managers start programs in the folder of the file, which may be a stranger's. Libraries look there for others that they load, and would run them.
static void leaveFolder(std::vector<char *> &words)
{
    static std::deque<QByteArray> kept;
    // Example: "vyn --read-only talk.ppt" in /home/a opens /home/a/talk.ppt and goes on in /. "vyn
    // --convert a.ppt b.pdf" has another option, so its words and the folder stay.
    const auto isFlag = [](const char *word) { return qstrcmp(word, "--read-only") == 0 || qstrcmp(word, "--no-splash") == 0 || qstrcmp(word, "--") == 0; };
    // Who types more than that may name other files, and ones that are still to be written.
    if (!std::all_of(words.begin() + 1, words.end(), [&](const char *word) { return *word != '-' || isFlag(word); }))
        return;
    for (auto word = words.begin() + 1; word != words.end(); ++word) {
        const char first = **word; // none: scripts hand on a name that nobody gave them
        // Options, absolute paths and addresses with a scheme stay as they are; the rest would
        // mean another file after the change of folder.
        if (first && first != '-' && first != '/' && !strstr(*word, "://"))
            *word = kept.emplace_back(QFile::encodeName(QDir::current().absoluteFilePath(QFile::decodeName(*word)))).data();
    }
    // Only after the loop, which needs the old folder to complete the names.
    QDir::setCurrent(QDir::rootPath());
}

std::vector<char *> commandLine(int argc, char **argv)
{
    constexpr int Words = 5;
    std::vector<char *> words(argv, argv + argc);
    std::transform(words.begin(), words.end(), words.begin(), withFileAsFile);
    // Asks argv and not words, where a file called --preview would already have changed the
    // option.
    if (argc == Words && qstrcmp(argv[1], "--preview") == 0) { // whatever lies in the folder
        // Static, since words keeps pointers into both. The path is worked out before the process
        // is shut in.
        static QByteArray option = "--script", script = QFile::encodeName(zrt::dirs::resources() + QLatin1String("/thumbnail.js"));
        shutInForPreview(QFile::decodeName(argv[2]), QFile::decodeName(argv[3]));
        words[1] = option.data();
        // The script's path goes in behind the option: "--preview FILE PICTURE SIZE" becomes
        // "--script", the path, FILE, PICTURE and SIZE, six words with the program's name.
        words.insert(words.begin() + 2, script.data());
    }
    // leaveFolder() starts at the second word, so there has to be a first one.
    if (!words.empty())
        leaveFolder(words);
    // Ends the list as argv does; the number of words is therefore one less than the size.
    words.push_back(nullptr);
    return words;
}

bool answerCommandLine(int argc, char **argv, int *exitCode)
{
    const auto end = [exitCode](ExitCode code, FILE *to, const char *text) {
        std::fputs(text, to);
        *exitCode = code;
        return true;
    };
    bool isScript = false, isConverter = false, isVisible = true;
    // Words behind -- are files, even if one is called --help.
    for (int i = 1; i < argc && qstrcmp(argv[i], "--") != 0; ++i) {
        const QByteArray argument = argv[i];
        if (argument == "--picture") {
            *exitCode = drawing::workInPictureRoom() ? Fine : WrongUse;
            return true;
        }
        if (argument == "--still-busy") {
            *exitCode = WindowWatch::ask(argc, argv);
            return true;
        }
        if (argument == "--player") {
            KModule player(QStringLiteral("player"));
            const auto play = player.load() ? player.resolve<bool(int, char **)>("_pl_MakeRooms") : nullptr;
            *exitCode = play && play(argc, argv) ? Fine : WrongUse;
            return true;
        }
        if (argument == "--help" || argument == "-h")
            return end(Fine, stdout, Usage);
        if (argument == "--version")
            return end(Fine, stdout, qPrintable(QStringLiteral("vyn %1\n").arg(zrt::info::version())));
        // The loop goes on after these, so a --help further back is still answered.
        isConverter = isConverter || argument.startsWith("--cvt-ofd=") || argument == "--print" || argument == "--convert";
        if (argument != "--script")
            continue;
        isScript = true;
        isVisible = i + 1 < argc && qstrcmp(argv[i + 1], "--visible") == 0;
        // Example: in "vyn --script --visible a.js" the option is word 1 and the file word 3;
        // without --visible it is word 2.
        const int file = isVisible ? i + 2 : i + 1;
        if (file >= argc || !*argv[file])
            return end(WrongUse, stderr, "Which script? vyn --script FILE.js [ARGUMENT...]\n");
        break; // the rest is the script's
    }
    // A platform that is already set stays, be it from the caller or from shutInForPreview().
    if (!qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        return false;
    if (!isScript && !isConverter && !hasDisplay())
        return end(WrongUse, stderr, "There is no display to show a window on.\n");
    // A script that wants to be visible still runs without a display, only offscreen.
    if (isConverter || (isScript && (!isVisible || !hasDisplay())))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    return false;
}
