/*
 * Follows linked pictures and sounds from waiting to stored, with test servers in place of the
 * web. The loading tests put links into a presentation, create a loader with a permit, spin an
 * event loop until the loader has finished or five seconds are over, and then look at the model.
 * Loaders are made with new and not deleted here, since they end by themselves. Other tests check
 * which servers a notice may permit, when it comes again, and which pictures from other files stay
 * hidden until people agree.
 */
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/automation/shapes/media/web_pictures.h"

#include "core/app/dialog/message_box.h"
#include "core/drawing/blip.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/fill.h"
#include "core/runtime/server_for_tests.h"
#include "core/layer/format_guard.h"
#include "core/store/trans_guard.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/media/media_graphs.h"
#include "vyn/application/presentation/output/background_output.h"
#include "vyn/application/presentation/output/copy_job.h"
#include "vyn/automation/shapes/formats/picture_format.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/master.h"

#include <QBuffer>
#include <QCoreApplication>
#include <QDir>
#include <QEventLoop>
#include <QMessageBox>
#include <QMimeData>
#include <QStandardPaths>

using drawing::AbstractShape;

struct WebPictures : ShapesTest { };

// Four pictures meet three fates: two share an address that answers, one gets a page instead of a
// picture, and one lies on a server outside the permit. So four wait before, two afterwards, and
// undo makes it four again.
TEST_F(WebPictures, areStoredInOneStepWhenSomebodyAgrees)
{
    ServerForTests server, other;
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    QImage red(8, 8, QImage::Format_RGB32);
    red.fill(Qt::red);
    ASSERT_TRUE(red.save(&file, "PNG"));
    // The page comes with status 200 as well, so only its content can show that it is no picture.
    server.answers = { { "GET /red.png", { 200, file.data() } }, { "GET /page", { 200, "<html>" } } };
    std::vector<AbstractShape *> pictures;
    for (const QUrl &address : { server.url("red.png"), server.url("red.png"), server.url("page"), other.url("red.png") }) {
        zbase::tv_stdptr<vynoldapi::Shape> added;
        // A picture from a file comes first, to have a proper picture shape; its blip is then
        // exchanged for one that only links to the address.
        ASSERT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(picture()).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, -1, -1, added.put()));
        AbstractShape *shape = getCoreShapeOfApiShape(added.get());
        zbase::tv_stdptr<IKDrawingDataMgr> data;
        zbase::tv_stdptr<IKBlipAtom> link;
        ASSERT_EQ(S_OK, shape->GetCanvas()->GetDrawingDataMgr(data.put()));
        ASSERT_EQ(S_OK, data->pictureStore()->createLink(address.toString(), link.put()));
        KTransToolGuard step(presentation->GetTextTransactionTool(), QStringLiteral("test"));
        drawing::Fill fill = pictureOf(shape);
        fill.setBlip(drawing::Blip(link.get()));
        setPictureOf(shape, fill);
        step.done = 1;
        pictures.push_back(shape);
    }
    EXPECT_EQ(KImgDownLoadMgr::waitingPictures(presentation).size(), 4u);
    // Counted after the loop, so that the steps which built the pictures are left out and the
    // loader's own step is the one more.
    const int steps = presentation->undo().GetUndoCount();
    QString failure;
    QEventLoop loop;
    auto *loading = new KImgDownLoadMgr(presentation, server.permit());
    // Connected before the first request, so that an early end isn't missed. The comma keeps the
    // order: the text is stored first, then the loop ends.
    QObject::connect(loading, &KImgDownLoadMgr::finished, [&](const QString &first) { failure = first, loop.quit(); });
    for (AbstractShape *shape : KImgDownLoadMgr::waitingPictures(presentation))
        loading->requestImage(shape);
    // Ends the wait if no signal comes; the checks below then fail instead of the test hanging.
    QTimer::singleShot(5000, &loop, &QEventLoop::quit);
    loop.exec();
    EXPECT_FALSE(failure.isEmpty());
    EXPECT_EQ(server.asked.count("GET /red.png"), 1);
    // Same path, other server: the permit covers just the first one, so this request must not even
    // leave.
    EXPECT_TRUE(other.asked.isEmpty());
    EXPECT_EQ(KImgDownLoadMgr::waitingPictures(presentation), (std::vector<AbstractShape *> { pictures[2], pictures[3] }));
    EXPECT_EQ(presentation->undo().GetUndoCount(), steps + 1);
    presentation->undo().Undo(0, 1);
    EXPECT_EQ(KImgDownLoadMgr::waitingPictures(presentation).size(), 4u);
}

// A slide's background, a master's background and a picture shape each get a link. The master's
// has its bytes already, so two addresses wait.
TEST_F(WebPictures, areToldAndLoadedWhateverTheyFill)
{
    ServerForTests server;
    QFile file(picture());
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    server.answers = { { "GET /ground.png", { 200, file.readAll() } } };
    // Builds a fill that links to a name on the server. The store of the given presentation makes
    // the link; bytes passed as copy are stored with it, and then it doesn't count as waiting.
    const auto fill = [&](const char *name, KVPresentation *from, const zbase::ByteSourcePtr &copy = {}) {
        zbase::tv_stdptr<IKDrawingDataMgr> data;
        zbase::tv_stdptr<IKBlipAtom> link;
        from->coreDocument()->getDrawingDataManager(data.put());
        data->pictureStore()->createLink(server.url(name).toString(), link.put(), copy);
        drawing::Fill fill(drawing::FillPicture);
        fill.setBlip(drawing::Blip(link.get()));
        return fill;
    };
    VynBackground *ground = presentation->coreDocument()->slides()->item(0)->getBackground(1);
    zbase::tv_stdptr<vynoldapi::Shape> added;
    ASSERT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(picture()).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, -1, -1, added.put()));
    {
        KTransToolGuard step(presentation->GetTextTransactionTool(), QStringLiteral("test"));
        // This link comes from the store of another presentation, and still has to be found and
        // loaded through this one.
        ground->setFill(fill("ground.png", program.addPresentation()));
        presentation->coreDocument()->designs()->masterItem(0)->getBackground(1)->setFill(fill("here already.png", presentation, zbase::fileSource(picture())));
        setPictureOf(getCoreShapeOfApiShape(added.get()), fill("shape.png", presentation));
        step.done = 1;
    }
    // The comparison includes the order: the shape's address comes before the background's, though
    // the background was filled first.
    const QStringList both { server.url("shape.png").toString(), server.url("ground.png").toString() };
    EXPECT_EQ(both, KImgDownLoadMgr::waitingAddresses(presentation));
    added->Delete();
    EXPECT_EQ(both.mid(1), KImgDownLoadMgr::waitingAddresses(presentation)) << "undo has the other one";
    // Set so that the last check can tell that the loading itself makes the presentation unsaved.
    presentation->setSaved(true);
    QEventLoop loop;
    auto *loading = new KImgDownLoadMgr(presentation, server.permit());
    QObject::connect(loading, &KImgDownLoadMgr::finished, &loop, &QEventLoop::quit);
    // No shape is handed over here: the background has to be found by the loader itself.
    loading->requestAll();
    QTimer::singleShot(5000, &loop, &QEventLoop::quit);
    loop.exec();
    EXPECT_FALSE(isLinkedBlip(ground->fill().blip().blipAtom()));
    EXPECT_FALSE(ground->fill().blip().blipAtom()->image().isNull());
    EXPECT_TRUE(KImgDownLoadMgr::waitingAddresses(presentation).isEmpty());
    EXPECT_FALSE(presentation->isSaved());
}

// Two sounds have addresses that end in .wav, but one answers with a playlist. The first must be
// stored and lose its link, the second must stay without data.
TEST_F(WebPictures, soundsComeIntoThePresentationToo)
{
    ServerForTests server;
    server.answers = { { "GET /beep.wav", { 200, silence() } }, { "GET /list.wav", { 200, "[playlist]" } } };
    const QString path = program.file("beep.wav");
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(silence()) > 0);
    file.close();
    std::vector<IKExObjAtom *> media;
    for (const char *name : { "beep.wav", "list.wav" }) {
        zbase::tv_stdptr<vynoldapi::Shape> added;
        ASSERT_EQ(S_OK, shapes->AddMediaObject(zbase::tv_bstr(path).get(), oldapi::zavTrue, oldapi::zavFalse, -1, -1, -1, -1, added.put()));
        KTransToolGuard step(presentation->GetTextTransactionTool(), QStringLiteral("test"));
        media.push_back(getCoreShapeOfApiShape(added.get())->media());
        // The address turns the sound into one that waits, which is why waitingPictures() finds it
        // below. The step counts as done only if the text was accepted.
        step.done = SUCCEEDED(media.back()->setText(MediaLink, server.url(name).toString()));
    }
    QEventLoop loop;
    auto *loading = new KImgDownLoadMgr(presentation, server.permit());
    QObject::connect(loading, &KImgDownLoadMgr::finished, &loop, &QEventLoop::quit);
    for (AbstractShape *shape : KImgDownLoadMgr::waitingPictures(presentation))
        loading->requestImage(shape);
    // A show would lack them: nobody starts it by mistake.
    EXPECT_TRUE(presentation->media().isDownloading());
    // Has to be tried before the loop runs, as the downloads can only end in there.
    EXPECT_EQ(S_FALSE, presentation->StartSlideShow(0));
    QTimer::singleShot(5000, &loop, &QEventLoop::quit);
    loop.exec();
    EXPECT_FALSE(presentation->media().isDownloading());
    // Must hold before the next line reads through the pointer.
    ASSERT_TRUE(media[0]->data());
    EXPECT_EQ(media[0]->data()->read(), silence());
    EXPECT_TRUE(media[0]->text(MediaLink).isEmpty());
    EXPECT_FALSE(media[1]->data()) << "lists of other addresses are never played";
}

// Pasting alone asks no server; the picture's shape stands in the page with a provisional size
// until somebody requests it.
TEST_F(WebPictures, ofPastedPagesWaitInTheirPlace)
{
    ServerForTests server;
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    QImage wide(400, 100, QImage::Format_RGB32);
    wide.fill(Qt::red);
    ASSERT_TRUE(wide.save(&file, "PNG"));
    server.answers = { { "GET /wide.png", { 200, file.data() } } };
    QMimeData page;
    page.setHtml(QStringLiteral("<p>See</p><img src=\"%1\">").arg(server.url("wide.png").toString()));
    ShapeList added;
    {
        KTransToolGuard step(presentation->GetTextTransactionTool(), QStringLiteral("test"));
        step.done = pasteOntoPage(&page, presentation->coreDocument()->slides()->item(0)->getShapeTree(), {}, &added) == S_OK;
    }
    // The paragraph and the picture: the second one is requested below.
    ASSERT_EQ(added.size(), 2);
    EXPECT_TRUE(server.asked.isEmpty()) << "nobody agreed yet";
    QEventLoop loop;
    auto *loading = new KImgDownLoadMgr(presentation, server.permit());
    QObject::connect(loading, &KImgDownLoadMgr::finished, &loop, &QEventLoop::quit);
    loading->requestImage(added[1]);
    QTimer::singleShot(5000, &loop, &QEventLoop::quit);
    loop.exec();
    EXPECT_TRUE(KImgDownLoadMgr::waitingPictures(presentation).empty());
    // 400 by 100 dots give 4. The frame for unknown pictures is 241 by 181, about 1.33, so this
    // holds only if the shape took the form of the picture that came.
    EXPECT_NEAR(added[1]->extents().width() / added[1]->extents().height(), 4, 0.01);
}

// What people read in the notice is what they permit. Servers that came later, or too many for the
// notice, lead to a question, which is refused here.
TEST_F(WebPictures, comeOnlyFromServersThatPeopleHaveRead)
{
    const auto paste = [this](const QStringList &hosts) {
        QMimeData page;
        page.setHtml(QStringLiteral("<img src=\"http://") + hosts.join(QStringLiteral("/a.png\"><img src=\"http://")) + QStringLiteral("/a.png\">"));
        ShapeList added;
        KTransToolGuard step(presentation->GetTextTransactionTool(), QStringLiteral("test"));
        step.done = pasteOntoPage(&page, presentation->coreDocument()->slides()->item(0)->getShapeTree(), {}, &added) == S_OK;
    };
    // Brings the notice up to date before reading it. A text kept from an earlier call therefore
    // lacks the servers pasted since.
    const auto told = [this] {
        KImgDownLoadMgr::noteWaitingPictures(presentation);
        return presentation->notices().all().at(KPresentationNotices::WebPictures);
    };
    const auto permit = [this](const QString &told) { return NetworkPermit::forTheWeb(KImgDownLoadMgr::askForServers(presentation, told)); };
    const QUrl spy("http://spy.example/a.png");
    QString question;
    // Keeps the text of the question and refuses. An empty question afterwards means that nobody
    // was asked. Zero-width spaces are taken out, as they would break the search for names.
    const QVariant refuse = QVariant::fromValue<KDialogScript>([&question](QDialog *dialog) {
        question = static_cast<QMessageBox *>(dialog)->text().remove(QChar(0x200B));
        dialog->reject();
    });
    // Two refusals for two expected questions: one about the outdated notice, one when five
    // servers are too many for it.
    prepareTestAnswers({ refuse, refuse });
    paste({ "a.example", "b.example" });
    const QString early = told();
    EXPECT_TRUE(permit(early).allows(QUrl("http://b.example/a.png")) && question.isEmpty()) << "the notice names them";
    paste({ "spy.example" });
    EXPECT_FALSE(permit(early).allows(spy)) << "it came after the notice";
    // The fresh notice names all three servers. A question would have been refused, so this passes
    // only without one.
    EXPECT_TRUE(permit(told()).allows(spy));
    question.clear();
    paste({ "c.example", "d.example" });
    // Five servers now: the notice can't name them all, so even the one permitted a moment ago
    // depends on the question, which has to list old and new ones.
    EXPECT_FALSE(permit(told()).allows(spy));
    EXPECT_TRUE(question.contains("http://spy.example\n") && question.contains("http://d.example")) << qPrintable(question);
    prepareTestAnswers({});
}

/// Not each way in tells: formats and cells bring them, too. People may have put the notice away.
TEST_F(WebPictures, areToldOnceWhenPeopleSave)
{
    // Puts a link into the background without recording it, takes the notice away, and returns
    // whether noteNewPictures() brings it back.
    const auto isToldAfter = [this](const char *address) {
        {
            const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
            zbase::tv_stdptr<IKDrawingDataMgr> data;
            zbase::tv_stdptr<IKBlipAtom> link;
            presentation->coreDocument()->getDrawingDataManager(data.put());
            EXPECT_EQ(S_OK, data->pictureStore()->createLink(QLatin1String(address), link.put()));
            drawing::Fill fill(drawing::FillPicture);
            fill.setBlip(drawing::Blip(link.get()));
            presentation->coreDocument()->slides()->item(0)->getBackground(1)->setFill(fill);
        }
        presentation->notices().remove(KPresentationNotices::WebPictures);
        KImgDownLoadMgr::noteNewPictures(presentation);
        return presentation->notices().all().count(KPresentationNotices::WebPictures) != 0;
    };
    EXPECT_TRUE(isToldAfter("http://a.example/a.png"));
    // The same address again is no news, even though the notice was removed; what was told is
    // remembered apart from it.
    EXPECT_FALSE(isToldAfter("http://a.example/a.png"));
    EXPECT_TRUE(isToldAfter("http://b.example/b.png"));
}

/// Their link says what it did, so there is nothing to save.
TEST_F(WebPictures, thatPeopleLoadedInAFormStayLoaded)
{
    const HomeOfPeople people;
    const QString documents = QDir::homePath() + QStringLiteral("/Documents"), arrivals = QStandardPaths::writableLocation(QStandardPaths::DownloadLocation);
    ASSERT_TRUE(QDir().mkpath(documents) && QDir().mkpath(arrivals) && QFile::copy(picture(), documents + QStringLiteral("/a.png")));
    zbase::tv_stdptr<vynoldapi::Shape> added;
    ASSERT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(picture()).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, -1, -1, added.put()));
    // Relative to the folder of arrivals, where the forms are written, this leads to the copy in
    // Documents.
    pictureOf(getCoreShapeOfApiShape(added.get())).blip().blipAtom()->setFileName(QStringLiteral("../Documents/a.png"));
    placesOf(presentation)->setMadeHere(false);
    // The cases run in this order on one file: a refusal leaves the picture hidden, agreement
    // shows it, and the third opening starts with none hidden although nothing was saved in
    // between.
    const struct {
        size_t before;
        int answer;
        size_t after;
    } cases[] = { { 1, AnswerNo, 1 }, { 1, AnswerYes, 0 }, { 0, AnswerNo, 0 } };
    for (const bool isLinkedByPeople : { false, true }) { // as an icon
        const QString form = arrivals + (isLinkedByPeople ? QStringLiteral("/linked.pptx") : QStringLiteral("/form.pptx"));
        ASSERT_EQ(S_OK, added->put_Left(isLinkedByPeople)); // not the same form once more
        ASSERT_EQ(S_OK, presentation->writeCopy(form, FormatPptx));
        for (const auto &c : cases) {
            KVPresentation *opened = program.open(form);
            // Leave to read the file isn't enough: the first two cases still expect one hidden
            // picture after this.
            if (isLinkedByPeople)
                Gate::allow(Asker::of(opened), Wish::ReadFile, documents + QStringLiteral("/a.png"));
            EXPECT_EQ(c.before, KImgDownLoadMgr::hiddenPictures(opened).size());
            // Only for refusals; otherwise the list is empty. Updating and breaking the link each
            // ask once, hence two answers, and both must report S_FALSE without showing anything.
            for (AbstractShape *hidden : c.answer == AnswerNo ? KImgDownLoadMgr::hiddenPictures(opened) : std::vector<AbstractShape *>()) {
                prepareTestAnswers({ AnswerNo, AnswerNo });
                EXPECT_EQ(S_FALSE, KVynOleLinks(opened).UpdateLink(Asker::of(opened), hidden, ObjectPicture::AtOnce));
                EXPECT_EQ(S_FALSE, links::breakLink(Asker::of(opened), hidden));
            }
            prepareTestAnswers({ c.answer });
            KVynOleLinks(opened).Update(Asker::of(opened), KImgDownLoadMgr::hiddenPictures(opened));
            prepareTestAnswers({});
            EXPECT_EQ(c.after, KImgDownLoadMgr::hiddenPictures(opened).size());
            opened->Close(VARIANT_FALSE);
        }
    }
}

TEST_F(WebPictures, ofOtherFoldersAreShownToWhoAgreed)
{
    for (const char *folder : { "pictures", "talks", "mail" })
        ASSERT_TRUE(QDir(program.folder.path()).mkdir(QLatin1String(folder)));
    // Renamed will have the content of own under another name; strange has the name of own but
    // other content. Together they show that agreement follows the content, not the name.
    const QString linked = program.file("pictures/a.png"), own = program.file("talks/own.pptx"), strange = program.file("mail/own.pptx"), renamed = program.file("mail/talk.pptx");
    ASSERT_TRUE(QFile::copy(picture(), linked));
    ASSERT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(linked).get(), oldapi::zavTrue, oldapi::zavFalse, 0, 0, -1, -1, zbase::tv_stdptr<vynoldapi::Shape>().put()));
    ASSERT_EQ(S_OK, presentation->SaveAs(zbase::tv_bstr(own).get(), KVariant(), ScriptTypeByName, oldapi::zavTriStateMixed));
    presentation->Close(VARIANT_FALSE);
    ASSERT_TRUE(QFile::copy(own, renamed) && QFile::copy(own, strange));
    QFile other(strange);
    // Bytes after the end change the content, while the presentation can still be opened.
    ASSERT_TRUE(other.open(QIODevice::Append) && other.write("another") > 0);
    other.close();
    // Opens the file, agrees to its links if told to, and returns how many pictures are still
    // hidden. Answers are cleared afterwards, so that none is left for a later dialog.
    const auto hidden = [this](const QString &path, bool agrees = false) {
        KVPresentation *opened = program.open(path);
        prepareTestAnswers({ AnswerYes });
        if (agrees)
            KVynOleLinks(opened).Update(Asker::of(opened), KImgDownLoadMgr::hiddenPictures(opened));
        prepareTestAnswers({});
        const size_t count = KImgDownLoadMgr::hiddenPictures(opened).size();
        opened->Close(VARIANT_FALSE);
        return count;
    };
    EXPECT_EQ(0u, hidden(own)) << "who linked it has agreed";
    EXPECT_EQ(0u, hidden(renamed)) << "the same, in another place";
    EXPECT_EQ(1u, hidden(strange)) << "anybody could have named that file";
    EXPECT_EQ(0u, hidden(strange, true));
    // Relies on the agreement given just before, so these two checks can't change places.
    EXPECT_EQ(0u, hidden(strange)) << "once is enough";

    // The PDF needs the program itself beside the tests; without it, the test ends here.
    if (!QFile::exists(QCoreApplication::applicationDirPath() + QLatin1String("/vyn")))
        return;
    PdfRequest pdf;
    pdf.path = program.file("own.pdf");
    QString problem;
    QEventLoop loop;
    CopyJob *job = startPdf(program.open(own), pdf, &problem);
    ASSERT_TRUE(job) << problem.toStdString();
    QObject::connect(job, &CopyJob::finished, &loop, &QEventLoop::quit);
    QTimer::singleShot(60000, &loop, &QEventLoop::quit);
    loop.exec();
    QFile made(pdf.path);
    ASSERT_TRUE(made.open(QFile::ReadOnly));
    EXPECT_TRUE(made.readAll().contains("/Subtype /Image")) << "the process that makes it shows them, too";
}
