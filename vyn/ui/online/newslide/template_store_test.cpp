/*
 * Takes one slide from a template folder and one from a local test server through the whole store:
 * listing, picture, insertion and insertion by kind. The steps build on each other, as the store
 * keeps its list and its single plain request from one to the next.
 */
#include "vyn/ui/online/newslide/template_store.h"

#include "core/markup/encrypted_package_for_tests.h"
#include "core/runtime/dirs.h"
#include "core/runtime/server_for_tests.h"
#include "core/runtime/settings.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/shell/window/window_for_tests.h"

#include <QDir>
#include <QEventLoop>
#include <QFile>

struct TemplateStore : WindowTest {
    ~TemplateStore() override
    {
        for (const char16_t *name : { u"slides", u"slidesKey" })
            _zav_RegSetValue(RootVyn, u"Services", name, u"");
    }
    /// At most five seconds.
    template <class Test> static bool comes(Test &&test)
    {
        // Runs an event loop so that downloads can go on, and looks every 20 ms; 3000 looks make
        // about 60 seconds. The test is called again at the end, so it must have no side effects.
        QEventLoop loop;
        QTimer look;
        int looks = 0;
        QObject::connect(&look, &QTimer::timeout, &loop, [&] {
            if (test() || ++looks > 3000)
                loop.quit();
        });
        look.start(20);
        loop.exec();
        return test();
    }
};

TEST_F(TemplateStore, slidesComeFromFoldersAndServices)
{
    const QDir folder(zrt::dirs::templates());
    ASSERT_TRUE(folder.mkpath("Slides"));
    const QString mine = folder.filePath("Slides/Mine.pptx");
    ASSERT_EQ(S_OK, second->writeCopy(mine, FormatPptx));
    QFile file(mine);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    ServerForTests server;
    // The password follows from the file's key and the one that we share with the service.
    _zav_RegSetValue(RootVyn, u"Services", u"slidesKey", u"key");
    // The package password belongs to slidesKey "key" and file_key "file 1"; changing either needs
    // another one. Of the three entries only the first stays: run.sh has the wrong suffix and
    // .hidden.pptx begins with a dot.
    server.answers = {
        { "GET /s/theirs.pptx", { 200, opc::encryptPackage(file.readAll(), { QStringLiteral("48cfca71e4c4d723108864619e1c6ea6") }) } },
        { "GET /s/slides.json",
            { 200,
                R"([{"name":"Theirs","file":"theirs.pptx","kind":"cover","file_key":"file 1"},{"file":"../run.sh"},{"file":".hidden.pptx"}])" } }
    };
    // One store serves the whole process, so no earlier test may have asked a service.
    KTemplateStore *store = KTemplateStore::instance();
    store->askService(); // as galleries do before somebody gives an address
    _zav_RegSetValue(RootVyn, u"Services", u"slides", wstr(server.url("s").toString()));
    EXPECT_EQ(store->slides().size(), 1);
    EXPECT_TRUE(server.asked.isEmpty()) << "nobody looked for slides yet";
    store->askService();
    ASSERT_TRUE(comes([&] { return store->slides().size() == 2; }));
    // Folders come before the service, so index 0 is Mine.pptx and its picture is there without
    // waiting.
    EXPECT_FALSE(store->pictureOf(store->slides()[0]).isNull());
    const auto count = [this] {
        int slides = 0;
        second->coreDocument()->slides()->getCount(&slides);
        return slides;
    };
    const int before = count();
    store->insert(store->slides()[0]);
    // A local file is inserted before insert returns, while the downloaded one below has to be
    // waited for.
    EXPECT_EQ(count(), before + 1);
    store->insert(store->slides()[1]);
    EXPECT_TRUE(comes([&] { return count() == before + 2; }));
    EXPECT_TRUE(QFile::exists(folder.filePath("Downloaded Slides/theirs.pptx")));
    store->insertKind(QStringLiteral("cover"));
    EXPECT_TRUE(comes([&] { return count() == before + 3; }));
    QFile::remove(mine);
}
