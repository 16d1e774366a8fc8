/*
 * Tries TemplateFile on a test server that knows one design and on a desktop link to it: direct,
 * through the link with and without consent, with an unknown address and with a plain path.
 */
#include "vyn/application/designs/template_file.h"

#include "core/app/dialog/message_box.h"
#include "core/runtime/server_for_tests.h"
#include "vyn/application/application_for_tests.h"

#include <QFile>

#include <gtest/gtest.h>

TEST(TemplateFile, isFetchedFromServersAndFoundBehindLinks)
{
    TestProgram program;
    ServerForTests server;
    server.answers["GET /designs/blue.potx"] = { 200, "design" };
    const auto read = [](const TemplateFile &file) {
        QFile found(file.path());
        // "none" tells a file that can't be opened from one that is empty.
        return found.open(QIODevice::ReadOnly) ? found.readAll() : QByteArray("none");
    };
    QFile link(program.file("blue.desktop"));
    link.open(QIODevice::WriteOnly);
    link.write("[Desktop Entry]\nType=Link\nURL=" + server.url("designs/blue.potx").toEncoded() + "\n");
    link.close();
    EXPECT_EQ("design", read(TemplateFile(server.url("designs/blue.potx").toString())));
    // The direct fetch above has left its request here, which would spoil the check for none.
    server.asked.clear();
    // Used up in this order: the link is refused first, then allowed.
    prepareTestAnswers({ AnswerNo, AnswerYes });
    EXPECT_NE("design", read(TemplateFile(link.fileName())));
    EXPECT_TRUE(server.asked.isEmpty()) << "people chose a file, not what it leads to";
    EXPECT_EQ("design", read(TemplateFile(link.fileName())));
    EXPECT_EQ("none", read(TemplateFile(server.url("designs/red.potx").toString())));
    EXPECT_EQ("/a/b.potx", TemplateFile("/a/b.potx").path());
}
