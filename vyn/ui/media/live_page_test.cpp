/*
 * Tests web pages on slides with a fake browser in place of the real one and prepared answers in
 * place of people. FakeBrowser records what it was told to load, and its static last pointer turns
 * null when it is destroyed, which is how the tests see that a page has ended. Work that the code
 * puts off has to be pushed on by hand: processEvents() delivers queued signals, and force() runs
 * the idle round in which a page follows its shape.
 */
#include "vyn/ui/media/live_page.h"

#include "core/app/application/idle.h"
#include "core/app/dialog/message_box.h"
#include "core/base/module_loader.h"
#include "core/runtime/file_program.h"
#include "core/runtime/web_proxy.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/automation/shapes/media/web_page.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/shell/window/window_for_tests.h"

#include <utility>

namespace {

/// Stands for the browser.
struct FakeBrowser : KxWebViewContainer {
    explicit FakeBrowser(QWidget *parent)
        : KxWebViewContainer(parent)
        , view(new QWidget(parent))
    {
        last = this;
    }
    // The view may already be gone with its parent; the guarded pointer is null then.
    ~FakeBrowser() override { delete view; }
    QWidget *getWebView() override { return view; }
    void load(const QUrl &address, bool isForTheWeb) override
    {
        asked = address;
        // True under a permit for the web alone, false once the near network is allowed.
        staysInWeb = isForTheWeb;
    }
    QUrl address() const override { return asked; }
    void executeJavaScript(const QString &, const std::function<void(const QVariant &)> &) override { }
    void setMethods(const NetworkPermit &, const QHash<QString, Method> &) override { }
    void setStartScript(const QString &) override { }
    QByteArray cookies(const QUrl &) const override { return {}; }
    void setCookies(const QUrl &, const QByteArray &) override { }

    const QPointer<QWidget> view;
    QUrl asked;
    bool staysInWeb = false;
    static inline QPointer<FakeBrowser> last;
};

struct LivePages : WindowTest {
    LivePages()
    {
        // Puts the fake behind the entry that creates browsers, so the code under test runs
        // unchanged. The plus turns the lambda into a plain function pointer.
        zbase::registerBuiltinModule("vynweb", { zbase::moduleEntry("_web_CreateView", +[](QWidget *parent) -> KxWebViewContainer * { return new FakeBrowser(parent); }) });
    }
    ~LivePages() override
    {
        // Clears answers and module, so that neither reaches into the next test.
        prepareTestAnswers({});
        zbase::registerBuiltinModule("vynweb", {});
    }
};

}

TEST_F(LivePages, lieOverTheirShapesOnTheSlideThatIsEdited)
{
    const QUrl address(QStringLiteral("https://example.org/poll"));
    drawing::AbstractShape *shape = zbase::queryInterface<IInsertWebPage>(static_cast<IKCoreObject *>(second))->InsertWebPage(wstr(address.toString()));
    ASSERT_TRUE(shape);
    zbase::tv_stdptr<vynoldapi::Shape> made;
    createZavShape(second, shape, made.put());
    QCoreApplication::processEvents();
    // Used in order, one for each time the page is to be opened: refused first, then accepted,
    // then accepted again after Escape. Moving the shape and closing the page ask nothing.
    prepareTestAnswers({ AnswerNo, AnswerYes, AnswerYes });
    EXPECT_TRUE(toggleWebPageOnSlide(shape));
    EXPECT_FALSE(FakeBrowser::last) << "people don't want to see it";
    EXPECT_TRUE(toggleWebPageOnSlide(shape));
    ASSERT_TRUE(FakeBrowser::last);
    EXPECT_EQ(address, FakeBrowser::last->asked);

    const QRect place = FakeBrowser::last->view->geometry();
    EXPECT_FALSE(place.isEmpty());
    // Moves the shape to the left edge. The browser follows only in the idle round, so its x is
    // compared after force().
    made->put_Left(0);
    KApplication::idleService()->force();
    ASSERT_TRUE(FakeBrowser::last);
    EXPECT_LT(FakeBrowser::last->view->x(), place.x());

    Q_EMIT FakeBrowser::last->keyPressed(Qt::Key_Escape);
    QCoreApplication::processEvents();
    EXPECT_FALSE(FakeBrowser::last);
    EXPECT_TRUE(toggleWebPageOnSlide(shape));
    made->Delete();
    KApplication::idleService()->force();
    EXPECT_FALSE(FakeBrowser::last) << "nothing is left to lie over";
}

TEST_F(LivePages, ofANameThatLeadsToOurNetworkAskOnceMore)
{
    const QString address = QStringLiteral("http://poll.example/");
    drawing::AbstractShape *shape = zbase::queryInterface<IInsertWebPage>(static_cast<IKCoreObject *>(second))->InsertWebPage(wstr(address));
    // Fixes the address of the name, so that a public-looking host leads into a private network
    // without any lookup.
    WebProxy::instance()->choose(QStringLiteral("poll.example"), { QHostAddress(QStringLiteral("192.168.1.1")) });
    for (const int answer : { int(AnswerNo), int(AnswerYes) }) {
        // The first answer opens the address, the second is for the near network after the load
        // has failed.
        prepareTestAnswers({ AnswerYes, answer });
        EXPECT_TRUE(toggleWebPageOnSlide(shape));
        ASSERT_TRUE(FakeBrowser::last);
        for (int i = 0; i < 2; ++i) { // its server may not run
            // In the first round the page is still limited to the web. After the failure, Yes
            // loads it again with staysInWeb false, while No leaves it true. The second failure
            // must ask nothing more, as no third answer is prepared.
            EXPECT_EQ(!i || answer == AnswerNo, FakeBrowser::last->staysInWeb);
            Q_EMIT FakeBrowser::last->loadFinished(false);
            QCoreApplication::processEvents();
        }
        // Ends the page, so that the next answer starts with a new browser.
        EXPECT_TRUE(toggleWebPageOnSlide(shape));
    }
}

TEST_F(LivePages, leadToNoFilesOfPeoples)
{
    // Any attempt to open a file now fails the test and names the file.
    const auto usual = std::exchange(openInItsProgram, [](const QString &file) { return ADD_FAILURE() << qPrintable(file), true; });
    drawing::AbstractShape *shape = zbase::queryInterface<IInsertWebPage>(static_cast<IKCoreObject *>(second))->InsertWebPage(u"https://example.org/quiz");
    ASSERT_EQ(S_OK, second->SaveAs(zbase::tv_bstr(program->file("quiz.pptx")).get(), KVariant(), 11, {}));
    // One Yes opens the page; the other is spare, so that a question about the link would be
    // accepted and not hide a file being opened.
    prepareTestAnswers({ AnswerYes, AnswerYes });
    EXPECT_TRUE(toggleWebPageOnSlide(shape));
    ASSERT_TRUE(FakeBrowser::last);
    // Looks like an address with the scheme "c" but names a local path, so the handler for leftWeb
    // has to drop it.
    Q_EMIT FakeBrowser::last->leftWeb(QUrl(QStringLiteral("c:/.."))); // documents of other systems name files so
    QCoreApplication::processEvents();
    openInItsProgram = usual;
}
