/*
 * Fills a temporary folder with files whose names look like options, then checks which words
 * commandLine turns into paths and which folder it leaves as the current one.
 */
#include "vyn/shell/startup/command_line.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

// The toolkit would load a program from the folder that follows the first one; the second writes down all that people do.
TEST(CommandLine, namesOfFilesAreNoOptions)
{
    const QTemporaryDir folder;
    const QString before = QDir::currentPath();
    ASSERT_TRUE(QDir::setCurrent(folder.path()));
    for (const char *name : { "-platformpluginpath", "deck.pptx" })
        ASSERT_TRUE(QFile(QString::fromLatin1(name)).open(QFile::WriteOnly));
    // The link leads nowhere, yet its name must still be taken for that of a file, not for an
    // option with a value.
    ASSERT_TRUE(QFile::link(QStringLiteral("nowhere"), QStringLiteral("--record=talk.pptx")));
    char words[][32] { "vyn", "--read-only", "-platformpluginpath", "--record=talk.pptx", "deck.pptx", "" };
    char *given[] { words[0], words[1], words[2], words[3], words[4], words[5] };
    std::vector<char *> meant = commandLine(6, given);
    EXPECT_EQ("/", QDir::currentPath().toStdString()) << "libraries would load others from there";
    QDir::setCurrent(before);
    ASSERT_EQ(7u, meant.size());
    EXPECT_EQ(nullptr, meant.back());
    meant.pop_back();
    // The canonical path is compared, since the temporary folder may itself be reached through a
    // symbolic link.
    const std::string place = QDir(folder.path()).canonicalPath().toStdString() + '/';
    EXPECT_EQ((std::vector<std::string> { "vyn", "--read-only", place + "./-platformpluginpath", place + "./--record=talk.pptx", place + "deck.pptx", "" }),
        std::vector<std::string>(meant.begin(), meant.end()));
}
