/*
 * Lets the online fonts talk to a local server: first without a service, then with a list, then
 * choosing from it. An installed family and an entry without a name must not be offered, a file
 * that is no font gives an empty name, and a helper whose time has passed applies nothing although
 * the font gets loaded.
 */
#include "core/app/gallery/online_fonts.h"

#include "core/base/strings.h"
#include "core/runtime/server_for_tests.h"
#include "core/runtime/settings.h"
#include "core/text/fonts.h"
#include "core/text/stranger_font_for_tests.h"

#include <QEventLoop>
#include <gtest/gtest.h>

namespace {

struct LateHelper : KxOnlineFontResumeHelper {
    bool isStillWanted = true;
    bool prepareResumeStep() override { return isStillWanted; }
};

}

TEST(OnlineFonts, areThereOnceSomebodyChoseThem)
{
    QByteArray font = strangerFont();
    if (font.isEmpty())
        GTEST_SKIP();
    // Renames the font in its two-byte and its one-byte names. Old and new are equally long, so
    // the offsets inside the font stay right.
    font.replace(QByteArray("\0Q\0a\0r", 6), QByteArray("\0W\0a\0r", 6)).replace("Qarlito", "Warlito");
    ServerForTests server;
    server.answers = { { "GET /fonts.json", { 200, R"([{"name":"Warlito","file":"w.ttf"},{"name":"Broken","file":"b.ttf"},{"name":"Carlito","file":"c.ttf"},{"file":"n.ttf"}])" } },
        { "GET /w.ttf", { 200, font } }, { "GET /b.ttf", { 200, "no font" } } };
    KxOnlineFontController *fonts = KxOnlineFontController::instance();
    EXPECT_TRUE(fonts->families().isEmpty()) << "no service, no questions";

    _zav_RegSetValue(RootVyn, u"Services", u"fonts", wstr(server.url().toString()));
    QEventLoop loop;
    QTimer::singleShot(8000, &loop, &QEventLoop::quit);
    QObject::connect(fonts, &KxOnlineFontController::changed, &loop, &QEventLoop::quit);
    fonts->families();
    loop.exec();
    EXPECT_EQ(fonts->families(), QStringList({ "Broken", "Warlito" })) << "what is installed needs no service";

    const auto choose = [&](const QString &family, bool isStillWanted) {
        // Stays as it is when apply isn't called, which tells that case from a font that can't be
        // had: that one gives an empty name.
        QString applied = QStringLiteral("nothing");
        auto *helper = new LateHelper;
        helper->isStillWanted = isStillWanted;
        QObject::connect(helper, &QObject::destroyed, &loop, &QEventLoop::quit);
        helper->start(family, [&](const QString &found) { applied = found; });
        loop.exec();
        return applied;
    };
    EXPECT_EQ(choose("Broken", true), "");
    EXPECT_EQ(choose("Warlito", false), "nothing") << "people went on";
    EXPECT_FALSE(TxFonts::installedFamily("Warlito").isEmpty());
    _zav_RegSetValue(RootVyn, u"Services", u"fonts", u"");
}
