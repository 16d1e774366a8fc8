/*
 * Drives notices, notice bars and linked pictures through whole documents and looks at what people
 * would see. Some tests fire a notice from a core object and look at the widgets; others click the
 * first button of a presentation's bar and look at what became of the document. Much of this
 * happens through the event loop, so events have to run between an action and the look at its
 * result. Loops that wait for a result end once it is there or a time limit passes.
 */
#include "vyn/shell/window/window_notices.h"

#include "core/app/dialog/message_box.h"
#include "core/app/popup/toast.h"
#include "core/base/notify_records.h"
#include "core/base/ptr.h"
#include "core/runtime/log.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/busy_main_window.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/show/slide_show_window.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/personal_data.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "core/drawing/fill.h"
#include "core/store/trans_guard.h"
#include "vyn/automation/shapes/media/followed_files.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/shell/show/show_window.h"
#include "vyn/shell/show/show_windows.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/views/notice_bar.h"

#include <QDialog>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPushButton>
#include <QThread>
#include <qtestsupport_core.h>

struct WindowNoticesTest : WindowTest { };

TEST_F(WindowNoticesTest, modulesReachPeopleInEachWindow)
{
    QLineEdit other;
    // A foreign line edit gets the keys first, so that taking them and giving them back both show
    // as a change. The same round serves the document window and the slide show, with the widget
    // that should answer as the second argument.
    const auto ask = [&](IKCoreObject *sender, QWidget *expected) {
        other.show();
        other.activateWindow();
        other.setFocus();
        QCoreApplication::processEvents();
        zavNotify take(NotifyTakeFocus, sender), giveBack(NotifyGiveFocusBack, sender);
        sender->FireCoreNotify(&take);
        QCoreApplication::processEvents();
        EXPECT_EQ(expected, QApplication::activeWindow());
        sender->FireCoreNotify(&giveBack);
        QCoreApplication::processEvents();
        EXPECT_EQ(&other, QApplication::focusWidget());
        // Starts at -1, so a notice that nobody answers can't pass for screen 0.
        zavNotfiyArg1<int> screen(NotifyScreenNumber, sender, -1);
        sender->FireCoreNotify(&screen);
        EXPECT_EQ(0, screen.a1);
        zavNotfiyArg4<QString, QString, int, bool> toast(NotifyToast, sender, QStringLiteral("Here"), QString(), 1000, false);
        sender->FireCoreNotify(&toast);
        EXPECT_TRUE(expected->findChild<KLiteToastWidget *>());
    };
    ask(static_cast<vynoldapi::DocumentWindow *>(static_cast<KVDocumentWindow *>(second->GetActiveDocumentWindow())), window);
    KxSlideShowWindowsCoreNotify widgets(program->application->slideShowWindows());
    ASSERT_EQ(S_OK, second->StartSlideShow(1));
    QWidget *show = nullptr;
    for (QWidget *widget : QApplication::topLevelWidgets())
        show = widget->isVisible() && qobject_cast<KxVynShowWindowFullScreen *>(widget) ? widget : show; // others may be on their way out
    ASSERT_TRUE(show);
    ask(second->showWindows()->activeWindow(), show);
    second->ExitSlideShow();
}

TEST_F(WindowNoticesTest, thePointerTellsThatPeopleHaveToWait)
{
    // There is no override cursor at all when nobody is busy, hence the null test before its shape
    // is read.
    const auto isBusy = [] { return QGuiApplication::overrideCursor() && QGuiApplication::overrideCursor()->shape() == Qt::BusyCursor; };
    {
        const BusyMainWindow opening;
        {
            // The inner one ends while the outer one still lives, so the busy pointer has to
            // outlast it.
            const BusyMainWindow design;
        }
        EXPECT_TRUE(isBusy());
        QDialog question;
        question.setModal(true);
        question.show();
        EXPECT_FALSE(isBusy()) << "now it waits for them";
        question.hide();
        EXPECT_TRUE(isBusy());
    }
    EXPECT_FALSE(isBusy());
}

TEST_F(WindowNoticesTest, nobodyAgreesToANoticeBeforeItCouldBeRead)
{
    KPresentationNotices &notices = second->notices();
    notices.add(KPresentationNotices::LargePictures);
    QCoreApplication::processEvents();
    const auto bars = window->findChildren<KxVynDrTipWidget *>();
    const auto bar = std::find_if(bars.begin(), bars.end(), [](const QWidget *one) { return one->isVisible(); });
    ASSERT_NE(bars.end(), bar);
    auto *button = (*bar)->findChild<QPushButton *>();
    // The click is posted, not sent, so it waits in the queue as a real one does while the program
    // is busy. True means that the notice is still there, so the click had no effect.
    const auto isThereAfterClick = [&] {
        for (const QEvent::Type kind : { QEvent::MouseButtonPress, QEvent::MouseButtonRelease })
            QCoreApplication::postEvent(button, new QMouseEvent(kind, button->rect().center(), Qt::LeftButton, kind == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, {}));
        QCoreApplication::processEvents();
        return notices.all().count(KPresentationNotices::LargePictures) == 1;
    };
    // No events run during the sleep, so 1.1 seconds pass on the clock without the window getting
    // a turn. Time alone must not make the click count.
    QThread::msleep(1100); // a large slide is painted, and the click waits
    EXPECT_TRUE(isThereAfterClick());
    QElapsedTimer time;
    // Now the event loop runs for 1.5 seconds, and the same click is taken as an answer.
    for (time.start(); time.elapsed() < 1500;)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
    EXPECT_FALSE(isThereAfterClick());
}

// A stranger's switch made "Author: I agree" of what Ann had written.
TEST_F(WindowNoticesTest, whoWritesRemarksHearsThatTheyWouldLoseTheirNames)
{
    zav::KDTDAtom *record = second->coreDocument()->getRecord();
    zav::RawParts raw = record->rawParts();
    // The switch is added to the raw parts of the record, as it would come from a file, and not
    // through a setter.
    raw.append({ QStringLiteral("attributes/presentation"), QStringLiteral("removePersonalInfoOnSave"), {}, zbase::byteSource("1") });
    record->setRawParts(raw);
    // A new bar is made for each look, because the answer depends on what the document holds at
    // that time: no authors at first, then Ann, then the switch gone.
    const auto isTold = [&] {
        KxVynDrTipWidget bar(second, nullptr);
        QCoreApplication::processEvents();
        return second->notices().all().count(KPresentationNotices::Nameless) == 1;
    };
    EXPECT_FALSE(isTold()) << "there is nobody to name";
    zbase::tv_stdptr<ICommentAuthors> authors;
    second->coreDocument()->getCommentAuthors(authors.put());
    authors->FindOrAdd(u"Ann", u"A");
    ASSERT_TRUE(isTold());
    KxVynDrTipWidget bar(second, nullptr);
    // The button takes the switch out of the record itself, which is why the next bar has nothing
    // to tell.
    bar.findChild<QPushButton *>()->click();
    EXPECT_FALSE(staysNameless(record->rawParts()));
    EXPECT_FALSE(isTold());
}

TEST_F(WindowNoticesTest, readersHearThatOthersAreDoneHoweverSoonThatIs)
{
    const QString path = program->file("deck.pptx");
    ASSERT_EQ(S_OK, second->writeCopy(path, FormatPptx));
    // The lock file lies beside the deck and carries its name, so opening the deck finds it taken
    // and gives a read-only presentation.
    QFile theirs(program->file(".~lock.deck.pptx#"));
    ASSERT_TRUE(theirs.open(QIODevice::WriteOnly));
    theirs.write("Ann Müller,ann,desk7,25.12.2026 10:00,file:///home/ann;");
    theirs.close();
    KVPresentation *opened = program->open(path);
    ASSERT_TRUE(opened && opened->IsReadOnly());
    // The loop below reads this same set again and again, so it has to be a live reference and not
    // a copy.
    const auto &notices = opened->notices().all();
    EXPECT_EQ(1u, notices.count(KPresentationNotices::Taken));
    ASSERT_TRUE(theirs.remove());
    QElapsedTimer time;
    // Removing the lock file sends nothing to the presentation; it has to notice by itself, within
    // 20 seconds at most. Free then takes the place of Taken.
    for (time.start(); !notices.count(KPresentationNotices::Free) && time.elapsed() < 20000;)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
    EXPECT_EQ(1u, notices.count(KPresentationNotices::Free));
    EXPECT_EQ(0u, notices.count(KPresentationNotices::Taken));
}

TEST_F(WindowNoticesTest, theNewerFileOpensWithoutAQuestionWhereAllIsSaved)
{
    const QString path = program->file("deck.pptx"), newer = program->file("newer.pptx");
    addSlide(second);
    // Saving leaves nothing unsaved in the presentation; after that the file under its path is
    // swapped for one written from the other presentation.
    ASSERT_EQ(S_OK, second->SaveAs(zbase::tv_bstr(path).get(), KVariant::missing(), 11, {}));
    ASSERT_EQ(S_OK, first->writeCopy(newer, FormatPptx));
    ASSERT_TRUE(QFile::remove(path) && QFile::rename(newer, path));
    second->notices().add(KPresentationNotices::Outdated);
    const QString old = second->coreDocument()->identity();
    // One answer lies ready for a message box. If a box came up it would use the answer, so one
    // left over at the end proves that no question was asked.
    prepareTestAnswers({ AnswerCancel });
    for (const KxVynDrTipWidget *bar : window->findChildren<KxVynDrTipWidget *>()) {
        if (bar->isVisible())
            bar->findChild<QPushButton *>()->click();
    }
    const auto isShown = [&] {
        KVPresentation *presentation = program->application->presentations()->findByPath(path);
        return presentation && presentation->coreDocument()->identity() != old; // it may lie in the same place of the memory
    };
    QElapsedTimer time;
    for (time.start(); !isShown() && time.elapsed() < 10000;)
        QCoreApplication::processEvents();
    EXPECT_EQ(1, qApp->property("testAnswers").toList().size()) << "nothing to save";
    // Cleared, so that the unused answer doesn't reach a later box.
    prepareTestAnswers({});
    ASSERT_TRUE(isShown());
    // The swap removed the saved file from the disk, so a copy listed under its path is what keeps
    // the earlier content.
    const QVector<backup::Copy> kept = backup::findAll(program->application->autoRecoverFolder());
    EXPECT_TRUE(std::any_of(kept.begin(), kept.end(), [&](const backup::Copy &copy) { return copy.document == path; })) << "his own work";
}

TEST_F(WindowNoticesTest, whatIsTooMuchToBeReadUnaskedComesWhenPeopleWantIt)
{
    constexpr int Letters = 3200000;
    const QString path = program->file("saga.pptx");
    addSlide(second, 2);
    zbase::tv_stdptr<vynoldapi::Shape> box;
    zbase::tv_stdptr<vynoldapi::TextFrame> frame;
    zbase::tv_stdptr<vynoldapi::TextRange> text;
    shapesOf(second, 2)->AddTextbox(oldapi::ZavTextOrientation(1), 0, 0, 100, 20, box.put());
    box->get_TextFrame(frame.put());
    frame->get_TextRange(text.put());
    ASSERT_EQ(S_OK, text->put_Text(zbase::tv_bstr(QString(Letters, 'a')).get()));
    ASSERT_EQ(S_OK, second->writeCopy(path, FormatPptx));
    // Slides count from zero here but from one in shapesOf(), so item(1) is the slide that got the
    // text box above.
    const auto letters = [](KVPresentation *presentation) { return shapeText(presentation->coreDocument()->slides()->item(1)->getShapeTree()->childAt(0)).size(); };
    KVPresentations *presentations = program->application->presentations();
    const uint32_t others = presentations->GetCount();
    // The first round leaves the shortened presentation as saved, the second marks it as changed.
    // With 2 open before, the first round ends with 3, as the whole one replaces the part, and the
    // second with 4, as both stay.
    for (const bool isChanged : { false, true }) {
        KVPresentation *part = program->open(path);
        ASSERT_TRUE(part);
        EXPECT_LT(letters(part), Letters);
        EXPECT_FALSE(part->hasFile()) << "saving would take the rest away";
        EXPECT_EQ(0u, part->notices().all().count(KPresentationNotices::Damaged));
        ASSERT_EQ(1u, part->notices().all().count(KPresentationNotices::Shortened));
        part->setSaved(!isChanged);
        // The bar lives only for this statement, so the opening that it starts must not depend on
        // it.
        KxVynDrTipWidget(part, nullptr).findChild<QPushButton *>()->click();
        presentations->waitForOpenings();
        KVPresentation *whole = presentations->findByPath(path);
        ASSERT_TRUE(whole);
        EXPECT_EQ(Letters, letters(whole));
        EXPECT_TRUE(whole->notices().all().empty());
        EXPECT_EQ(others + (isChanged ? 2 : 1), presentations->GetCount()) << "only what nobody has changed makes way";
        // Brings the count back to the earlier one for the next round, where the part has been
        // replaced.
        whole->Close(VARIANT_FALSE);
    }
    // A lambda without captures can reach this list only if it is static. It then outlives the
    // test, so it is cleared before use.
    static QStringList told;
    told.clear();
    zrt::setProblemObserver([](const QString &message) { told << message; });
    EXPECT_TRUE(told.filter("saga.pptx").isEmpty());
    VynOpenArgs unseen;
    unseen.withWindow = false;
    program->open(path, unseen);
    // Taken off again, or problems in later tests would still be written to this list.
    zrt::setProblemObserver(nullptr);
    EXPECT_EQ(1, told.filter("saga.pptx").size()) << "scripts have no bar";
}

// A form may guess a file that people will link in it, and show more of it.
TEST_F(WindowNoticesTest, linksOfOthersDontFollowWhatPeopleLinked)
{
    // Lays a large rectangle over a slide of the source presentation, so that a picture of the
    // slide gets another colour in its centre.
    const auto cover = [this](int slide) {
        zbase::tv_stdptr<vynoldapi::Shapes> all;
        createShapes(first, first->coreDocument()->slides()->item(slide)->getShapeTree(), all.put());
        all->AddShape(oldapi::ZavAutoShapeType(1), 0, 0, 2000, 2000, nullptr);
    };
    // One pixel stands for the whole picture; the rectangle covers the centre, so it differs once
    // the picture has been made anew.
    const auto centre = [](const drawing::AbstractShape *shape) {
        const QImage image = shape->picture().blip().blipAtom()->image().toImage();
        return image.pixel(image.rect().center());
    };
    ASSERT_TRUE(SUCCEEDED(first->ensureFirstSlide()) && SUCCEEDED(second->ensureFirstSlide()));
    ASSERT_EQ(S_OK, first->SaveAs(zbase::tv_bstr(program->file("talk.pptx")).get(), KVariant::missing(), 11, {}));
    PasteWish wish;
    wish.object.isLinked = true;
    // The same clipboard data makes both links, so they point to the same slide and differ only in
    // who put them into the form.
    const auto link = vynMimeData::copyOfPages({ first->coreDocument()->slides()->item(0) });
    ShapeList theirs, own, copies;
    ASSERT_EQ(S_OK, pasteOntoPage(link.get(), second->coreDocument()->slides()->item(0)->getShapeTree(), wish, &theirs));
    ASSERT_EQ(S_OK, second->writeCopy(program->file("form.pptx"), FormatPptx));
    KVPresentation *form = program->open(program->file("form.pptx"));
    ASSERT_TRUE(form);
    VynShapeTree *const page = form->coreDocument()->slides()->item(0)->getShapeTree();
    // The shape pasted before belongs to the other presentation. In the reopened form its
    // counterpart is the last child of the page, as pasting put it on top.
    theirs = { page->childAt(page->childCount() - 1) };
    ASSERT_EQ(links::Kind::Object, links::kindOf(theirs[0]));
    ASSERT_EQ(S_OK, pasteOntoPage(link.get(), page, wish, &own));
    const auto copy = [&](drawing::AbstractShape *shape) {
        return pasteOntoPage(vynMimeData::copyOfShapes({ shape }).get(), page, {}, &copies) == S_OK ? copies.last() : nullptr;
    };
    // The copy of a link has to be treated like the link it came from, or copying would be a way
    // to make others' links follow.
    drawing::AbstractShape *const copyOfTheirs = copy(theirs[0]);
    ASSERT_TRUE(copyOfTheirs && copy(own[0]));
    const QRgb before = centre(own[0]);
    // The signal is emitted by hand, as if people had come back to the program. The picture may be
    // renewed later, so events run for up to 5 seconds until the colour differs.
    const auto changes = [&](drawing::AbstractShape *shape, QRgb old) {
        Q_EMIT qGuiApp->applicationStateChanged(Qt::ApplicationActive);
        return QTest::qWaitFor([&] { return centre(shape) != old; }, 5000);
    };
    cover(0);
    EXPECT_TRUE(changes(own[0], before));
    // Looked at only after the own link has changed, so the others had the same occasion to
    // follow.
    EXPECT_EQ(before, centre(theirs[0]));
    EXPECT_EQ(before, centre(copyOfTheirs));

    // Once people let it in, nothing waits.
    ASSERT_EQ(S_OK, KVynOleLinks(form).UpdateLink(Asker::people(), theirs[0], ObjectPicture::AtOnce));
    // The covered colour is the new starting point: the undo below uncovers the slide, and the
    // followers must go from this colour back to the one in before.
    const QRgb covered = centre(own[0]);
    // Copied while the slide is covered, so it starts with that colour and has to follow without
    // being asked about.
    drawing::AbstractShape *const later = copy(own[0]);
    ASSERT_TRUE(later);
    first->undo().Undo(0, 1);
    EXPECT_TRUE(changes(later, covered));
    EXPECT_EQ(before, centre(theirs[0]));
    EXPECT_EQ(before, centre(own[0]));

    // From here on the form must stay as it is, even for links that followed until now.
    KVynOleItemManager::endFollowing(form);
    cover(0);
    Q_EMIT qGuiApp->applicationStateChanged(Qt::ApplicationActive);
    // That nothing happens can't be waited for, so half a second is given in which a change would
    // show.
    QTest::qWait(500);
    EXPECT_EQ(before, centre(own[0]));
}
