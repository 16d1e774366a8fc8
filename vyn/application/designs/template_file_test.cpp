#include "vyn/application/designs/template_file.h"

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
        return found.open(QIODevice::ReadOnly) ? found.readAll() : QByteArray("none");
    };
    QFile link(program.file("blue.desktop"));
    link.open(QIODevice::WriteOnly);
    link.write("[Desktop Entry]\nType=Link\nURL=" + server.url("designs/blue.potx").toEncoded() + "\n");
    link.close();
    for (const QString &address : { server.url("designs/blue.potx").toString(), link.fileName() })
        EXPECT_EQ("design", read(TemplateFile(address))) << address.toStdString();
    EXPECT_EQ("none", read(TemplateFile(server.url("designs/red.potx").toString())));
    EXPECT_EQ("/a/b.potx", TemplateFile("/a/b.potx").path());
}
