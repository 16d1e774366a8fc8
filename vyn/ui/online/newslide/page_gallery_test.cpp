#include "vyn/ui/online/newslide/page_gallery.h"

#include "core/app/command/command_factory.h"
#include "core/app/popup/popup.h"
#include "core/base/module_loader.h"
#include "core/runtime/dirs.h"
#include "core/runtime/server_for_tests.h"
#include "core/runtime/settings.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/units/unit_tags.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/online/newslide/download_window.h"
#include "vyn/ui/online/newslide/template_store.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QPushButton>
#include <QTemporaryDir>
#include <qtestsupport_core.h>

namespace {

/// Stands for the browser.
struct FakePage : KxWebViewContainer {
    explicit FakePage(QWidget *parent)
        : KxWebViewContainer(parent)
        , view(new QWidget(parent))
    {
        // The view makes its page itself, so this is how tests get hold of it.
        last = this;
    }
    QWidget *getWebView() override { return view; }
    // Nothing is loaded, so no page reports that it is ready; tests do that by calling
    // onScriptReady.
    void load(const QUrl &address, bool) override { asked << address.toString(); }
    QUrl address() const override { return asked.last(); }
    // The script is noted and the callback is left alone, so code that waits for a result would
    // not go on.
    void executeJavaScript(const QString &script, const std::function<void(const QVariant &)> &) override { told << script; }
    void setMethods(const NetworkPermit &, const QHash<QString, Method> &all) override { methods = all; }
    void setStartScript(const QString &script) override { start = script; }
    QByteArray cookies(const QUrl &) const override { return {}; }
    void setCookies(const QUrl &, const QByteArray &) override { }
    QJsonValue call(const char *name, const QByteArray &arguments = "{}") { return methods.value(name)(QJsonDocument::fromJson(arguments).object()); }
    /// Functions that were called since the last time.
    QStringList calls()
    {
        QStringList names;
        for (const QString &script : std::exchange(told, {})) {
            // Calls are told from other scripts by the check that comes before them. In
            // "window.notifyHidden && window.notifyHidden()" the part after the first dot is
            // "notifyHidden && window", and its first word is the name. Reading empties the list,
            // so later checks see newer scripts alone.
            if (script.contains(QLatin1String(" && ")))
                names << script.section('.', 1, 1).section(' ', 0, 0);
        }
        return names;
    }

    QWidget *view;
    QStringList asked, told;
    QString start;
    QHash<QString, Method> methods;
    static FakePage *last;
};
FakePage *FakePage::last = nullptr;

struct PageGallery : WindowTest {
    PageGallery()
    {
        // Has to be in place before the first view is made, as the entry is what creates its
        // browser.
        zbase::registerBuiltinModule("vynweb", { zbase::moduleEntry("_web_CreateView", +[](QWidget *parent) -> KxWebViewContainer * { return new FakePage(parent); }) });
        set(u"slidesPage", server.url("page").toString());
        set(u"slides", server.url().toString());
    }
    ~PageGallery() override
    {
        // The command goes first, while the settings and the module that its view was made with
        // are still there.
        delete command;
        for (const WCHAR *name : { u"slidesPage", u"slides" })
            set(name, {});
        zbase::registerBuiltinModule("vynweb", {});
    }
    static void set(const WCHAR *name, const QString &value) { _zav_RegSetValue(RootVyn, u"Services", name, wstr(value)); }
    /// As from the menu of new slides.
    void open(const char *entrance = "quickNewSlideBtn")
    {
        // Made once per test, so that opening again meets the same cached view.
        if (!command)
            command = KCommandFactory::createCommand("KxNewSlideWebGalleryCommand", window, nullptr);
        // Visibility is worked out here from the page's address, so this check fails if the
        // setting isn't found.
        command->update();
        ASSERT_TRUE(command->isVisible());
        // Comes before the trigger, because the view reads the entrance while it appears.
        command->setEntrance(QLatin1String(entrance));
        command->trigger();
    }
    int slides() const
    {
        int count = 0;
        second->coreDocument()->slides()->getCount(&count);
        return count;
    }

    ServerForTests server;
    KCommand *command = nullptr;
};

}

TEST_F(PageGallery, pagesHearOnceTheyCanListenAndLiveOnBetweenPopUps)
{
    open();
    FakePage *page = FakePage::last;
    ASSERT_EQ(1, page->asked.size());
    EXPECT_TRUE(page->start.contains("window.entrance='round'"));
    EXPECT_TRUE(page->start.contains("window.PresInfos={"));
    // The view has been shown and has made its calls, but they are held back until the page says
    // that it can listen.
    EXPECT_EQ(QStringList(), page->calls());
    page->call("onScriptReady");
    // The first three come from showEvent() in that order, held back until now.
    EXPECT_EQ(QStringList({ "notifyScreenType", "notifyLayoutEdited", "notifyTabChange", "notifyDisplay" }), page->calls());
    EXPECT_TRUE(page->call("getScreenResolution").toObject().contains("dpi"));

    auto *view = qobject_cast<KxNewSlideWebGalleryView *>(page->parent());
    auto *cached = qobject_cast<KxBeautifyCachedCommonWidget *>(view->parentWidget());
    ASSERT_TRUE(cached);
    view->closePopup();
    // The view goes back to its cache some time after the pop-up has closed, not within
    // closePopup().
    ASSERT_TRUE(QTest::qWaitFor([&] { return cached->isFree(); }));
    const int patience = cached->patience();
    // Reading the calls also empties the list, so the scripts counted below belong to the second
    // pop-up.
    EXPECT_EQ(1, page->calls().count("notifyHidden"));

    open("tabButton");
    EXPECT_EQ(page, FakePage::last) << "the same page";
    // The ribbon isn't on its Insert tab, so "tabButton" stands for the start.
    EXPECT_EQ(1, page->told.filter("window.entrance='start'").size());
    // The first showing reset the flag, and the master is still the same, so both halves of the
    // condition are false.
    EXPECT_TRUE(page->told.filter("notifyLayoutEdited").first().endsWith("[false])")) << "nobody changed a layout";
    view->closePopup();
    ASSERT_TRUE(QTest::qWaitFor([&] { return cached->isFree(); }));
    // Being used again makes the cache keep the page twice as long.
    EXPECT_EQ(2 * patience, cached->patience());

    view->unload();
    EXPECT_EQ("about:blank", page->asked.last());
    page->calls();
    open();
    // After unloading, opening goes back to the address that was loaded first.
    EXPECT_EQ(page->asked.first(), page->asked.last());
    EXPECT_EQ(QStringList(), page->calls()) << "it isn't ready again yet";
    view->closePopup();
}

TEST_F(PageGallery, slidesComeAsThePageWants)
{
    QTemporaryDir folder;
    const QString path = folder.filePath("one.pptx");
    // The presentation itself serves as the file on offer, so the service needs no sample of its
    // own.
    ASSERT_EQ(S_OK, second->writeCopy(path, FormatPptx));
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    // Everything else is left out: the progress window then shows by default, and the slide takes
    // the design of its neighbour.
    const QByteArray request = R"({"data":{"lists":[{"storage_url":")" + server.url("one.pptx").toString().toUtf8() + R"("}]}})";
    open();
    FakePage *page = FakePage::last;
    page->call("onScriptReady");
    const int before = slides();

    // The first try fails; people try again.
    page->call("insertOnlineSlide", request);
    ZDownloadWindow *progress = nullptr;
    // The server has no answer for this file yet, so the download fails. The window has to stay
    // for another try, and the page has to hear of the error.
    ASSERT_TRUE(QTest::qWaitFor([&] {
        progress = window->findChild<ZDownloadWindow *>();
        return progress && progress->isVisible() && page->told.join(' ').contains("onDownloadError");
    }));
    EXPECT_FALSE(qobject_cast<QWidget *>(page->parent())->isVisible()) << "the pop-up closes";
    // From now on the same address delivers the file.
    server.answers["GET /one.pptx"] = { 200, file.readAll() };
    // The signal that the window's own button would send. It leads back into download() with the
    // same window.
    Q_EMIT progress->retryDownLoad();
    ASSERT_TRUE(QTest::qWaitFor([&] { return page->told.join(' ').contains("onInsertSuccess"); }));
    EXPECT_EQ(before + 1, slides());
    // The window is deleted as soon as the download has succeeded, before the slide is inserted.
    EXPECT_FALSE(window->findChild<ZDownloadWindow *>());

    ISlideBase *layout = second->coreDocument()->slides()->item(0)->getFollowedSlide();
    // Layouts are named by their number in the document, so that of the first slide's own layout
    // is sure to exist.
    page->call("insertLocalSlide", R"({"templateInfo":{"layoutId":)" + QByteArray::number(layout->getSlideLayer()->getSlideId()) + "}}");
    EXPECT_EQ(before + 2, slides());
    // An empty object is turned down at the start, so the count stays.
    page->call("insertLocalSlide");
    EXPECT_EQ(before + 2, slides());
    // Downloads are kept in the user's templates folder, outside the temporary one, and would stay
    // behind after the test.
    QFile::remove(zrt::dirs::templates() + "Downloaded Slides/one.pptx");
}

TEST_F(PageGallery, pagesLearnWhatFitsThePresentation)
{
    IPresentation *presentation = second->coreDocument();
    ISlide *slide = presentation->slides()->item(0);
    const QString script = presentationInfoScript(presentation, slide);
    ASSERT_TRUE(script.startsWith("window.PresInfos={"));
    // Parses from the first brace to the end, so the script has to end with the object. Anything
    // after it would make the parsing fail and leave info empty.
    const QJsonObject info = QJsonDocument::fromJson(script.mid(script.indexOf('{')).toUtf8()).object();
    EXPECT_EQ(12, info["themeInfo"].toObject()["colorSchemes"].toArray().size());
    EXPECT_TRUE(info["themeInfo"].toObject()["colorSchemes"].toArray().contains("ffffff"));
    EXPECT_EQ((QJsonObject { { "width", 960 }, { "height", 540 } }), info["slideSize"].toObject());
    EXPECT_EQ(1, backgroundMode(presentation, slide));

    // A master counts by the tags on one of its shapes, a slide by its own. The different numbers,
    // 12 and 7, show that the two lists aren't mixed up.
    drawing::AbstractShape *mark = presentation->designs()->masterItem(0)->getShapeTree()->childAt(0);
    mark->setNameValue("ZAV_TEMPLATE");
    beautify::ShapeTags tags(mark);
    tags.setValue("ZAV_WM_BEAUTIFY_FLAG", "#wm#");
    tags.setValue("ZAV_WM_TEMPLATE_CATEGORY", "custom");
    tags.setValue("ZAV_WM_TEMPLATE_INDEX", "12");
    beautify::SlideTags(slide).setValue("ZAV_WM_TEMPLATE_INDEX", "7");
    EXPECT_EQ((QJsonObject { { "theme_tdxs", QJsonArray { "12" } }, { "slide_tdxs", QJsonArray { "7" } } }), templateIdsMap(presentation, slide));
}

TEST(OfferedSlides, areFilesWithASaneName)
{
    const auto offered = [](const QByteArray &address) {
        // The font list holds a bare "x" beside a proper entry, which is why one font is expected
        // below.
        return offeredSlide(QJsonDocument::fromJson(R"({"lists":[{"storage_url":")" + address + R"(","md5":"ab","extra":{"font_list":["x",{"storage_url":"http://s/f"}]}}]})").object());
    };
    // A name in the query goes before the one in the path. In the second case the query decodes to
    // UTF-8''%C3%A4.pptx, and decoding that once more gives the umlaut. The third loses its
    // folders. The fourth is refused for its beginning, and the last for the ending of run.sh,
    // although the path says x.pptx.
    const struct {
        const char *address, *name;
    } cases[] = {
        { "http://s/x/one.pptx", "one.pptx" },
        { "http://s/x/1f?sig=1&response-content-disposition=attachment%3B%20filename%2A%3DUTF-8%27%27%25C3%25A4.pptx", "ä.pptx" },
        { "http://s/x/1f?response-content-disposition=attachment%3Bfilename%3D%22..%2F..%2Ftwo.pptx%22", "two.pptx" },
        { "http://s/x/~$one.pptx", "" },
        { "http://s/x.pptx?response-content-disposition=attachment%3Bfilename%3Drun.sh", "" },
    };
    for (const auto &c : cases)
        EXPECT_EQ(c.name, offered(c.address).name) << c.address;
    EXPECT_EQ("ab", offered("http://s/a.pptx").md5);
    EXPECT_EQ(1, offered("http://s/a.pptx").fonts.size());
    // Data without any list must lead to an empty slide and not to a crash.
    EXPECT_TRUE(offeredSlide({}).address.isEmpty());

    // The tid is a number and there is no id, so res_id has to fall back and turn it into text.
    // The query of the address must not reach the log.
    const QJsonObject request = QJsonDocument::fromJson(R"({"templateInfo":{"tid":8},"data":{"lists":[{"storage_url":"http://s/a.pptx?key=secret"}]}})").object();
    const ZDcInfoC::Fields failed = resourceDownload(request, 100, 3, { 5, "no" });
    EXPECT_EQ("8", failed["res_id"]);
    EXPECT_EQ("http://s/a.pptx", failed["uri"]);
    EXPECT_EQ("error/res_fail/5", failed["down_result"] + '/' + failed["download_status"] + '/' + failed["down_error_code"]);
}
