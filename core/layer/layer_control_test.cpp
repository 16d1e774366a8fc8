/*
 * Drives the control tree with fake handlers and checks who is asked, in which order, with which
 * point, and who stops the rest. The fixture opens a pane on a document; messages enter at the
 * pane's control, travel to the slide's control and reach the handlers registered there, which
 * write to one shared log. Tests compare that log and empty it as they go. Shared tool states and
 * drop targets are tested on their own at the end, without a document.
 */
#include "core/layer/drop_target.h"
#include "core/layer/hit_dispatcher.h"
#include "core/layer/scene_for_tests.h"
#include "core/layer/share_info.h"

#include <gtest/gtest.h>

using namespace scene;
using zbase::tv_stdptr;

namespace {

/// Writes down what it is told, and answers as the test wants.
class Handler : public KMsgHandler<IKMouseLocalUil> {
public:
    Handler(QStringList *log, const QString &name)
        : log(log)
        , name(name)
    {
    }
    HRESULT OnMouse(ZAV_MouseEvent, ZAV_ShiftState, int x, int y) override
    {
        log->append(QStringLiteral("%1 %2 %3").arg(name).arg(x).arg(y));
        if (onMouse)
            onMouse();
        // Read after the callback, which may have ended this very tool, so the handler must
        // outlive its own removal.
        return answer;
    }
    HRESULT OnKeyboard(ZAV_KeyEvent, ULONG, ZAV_ShiftState) override
    {
        log->append(name + " key");
        return answer;
    }
    HRESULT OnPaint(zpt::PainterExt *, paintRecord *) override
    {
        log->append(name + " paint");
        // S_OK does not stop the painting: the handlers that come after this one paint too.
        return S_OK;
    }
    HRESULT OnNotify(ULONG, ZVALUE, ZVALUE) override
    {
        log->append(name + " notify");
        // Fixed, whatever `answer` holds, so that a notice also reaches the handlers behind this
        // one.
        return NotHandled;
    }
    HRESULT StartFromHit(const ZAV_HitTest &, ZAV_MouseEvent, ZAV_ShiftState, int, int) override
    {
        // Being started from a hit makes the handler the local tool, which is how a test can see
        // that the start arrived.
        return GetUilControl()->EnterLocalUil(this);
    }
    void OnLeaveUIL() override { log->append(name + " leaves"); }

    QStringList *log;
    QString name;
    HRESULT answer = NotHandled;
    std::function<void()> onMouse;
};

struct ControlTree : testing::Test {
    Document<> *document = new Document<>;
    // Has to stay below `document`: members are initialised in the order of declaration, and this
    // one uses it.
    RootControl *pane = document->openPane(document->allotSelDescriptor());
    QStringList log;

    ~ControlTree() override { document->decRef(); }

    AbstractLayerControl *slide() { return document->slide->getLayerControl(pane->getContext()); }
    // The caller gets a reference of its own. Passing a temporary's get() to the control therefore
    // works only because the control keeps another one.
    tv_stdptr<Handler> handler(const QString &name, HRESULT answer = NotHandled)
    {
        auto h = zbase::adoptPtr<Handler>(zbase::KComObject<Handler>::create(&log, name));
        h->answer = answer;
        // Gives even a handler that is registered nowhere a layer to work on, as "any" needs for
        // its hit tests.
        h->setLayerControl(slide());
        return h;
    }
    // Empties the log as well, so each expectation sees only what came since the last one.
    QStringList taken() { return std::exchange(log, {}); }
};

}

TEST_F(ControlTree, theFirstAnswerEndsTheChain)
{
    pane->uil = new DefaultLayerUilControl(pane);
    pane->uil->PushFilterUil(handler("pane").get());
    LayerUilControl *uil = slide()->getUilControl();
    const auto filter = handler("filter");
    uil->SetSelectionUil(handler("selection").get());
    uil->PushFilterUil(filter.get());
    uil->PushHookFilterUil(handler("hook").get());

    EXPECT_EQ(NotHandled, pane->onMouse(MouseMove, 0, 100, 200));
    // The slide's handlers are asked before the pane's own, and the pane comes last only because
    // all the others declined.
    EXPECT_EQ((QStringList { "hook 100 200", "filter 100 200", "selection 100 200", "pane 100 200" }), taken());

    // S_FALSE is a success code, yet it is not NotHandled, so it ends the chain like any other
    // answer: selection and pane hear nothing.
    filter->answer = S_FALSE;
    EXPECT_EQ(S_FALSE, pane->onMouse(MousePress, 0, 100, 200));
    EXPECT_EQ((QStringList { "hook 100 200", "filter 100 200" }), taken());
}

TEST_F(ControlTree, pointsArriveInTwipsOfTheLayer)
{
    document->slide->getVisual(pane->getContext())->setGeometry({ 1000, 0, 7200, 5400 }); // half the size
    slide()->getUilControl()->SetSelectionUil(handler("selection").get());
    pane->onMouse(MousePress, 0, 2000, 500);
    // The slide starts at 1000 and is shown at half size: x is (2000 - 1000) * 2 = 2000, y is (500
    // - 0) * 2 = 1000.
    EXPECT_EQ(QStringList { "selection 2000 1000" }, taken());
}

TEST_F(ControlTree, aLocalHandlerGetsEverythingAndMayEndItself)
{
    LayerUilControl *uil = slide()->getUilControl();
    uil->SetSelectionUil(handler("selection").get());
    // Taken before the tool is made, so that coming back to this count proves the tool has been
    // destroyed.
    const int alive = zbase::moduleLockCount();
    {
        const auto tool = handler("tool");
        // A plain pointer: the control holds the only reference while the tool runs.
        Handler *running = tool.get();
        tool->onMouse = [this, uil, running] {
            uil->LeaveLocalUil();
            log.append(running->name + " still lives");
        };
        uil->EnterLocalUil(tool.get());
    }
    EXPECT_EQ(slide(), pane->findLocalOrCaptureLayerControl());
    EXPECT_EQ(NotHandled, pane->onKeyboard(KeyDown, KeyDelete, 0));
    slide()->onNotify(ViewIdle, 0, 0);
    // The key stops at the tool although it answered NotHandled, while the notice goes on to the
    // selection handler.
    EXPECT_EQ((QStringList { "tool key", "tool notify", "selection notify" }), taken());

    // Far outside the slide: the pointer belongs to the tool.
    pane->onMouse(MouseMove, 0, -5, -5);
    // There is no "tool leaves" here: a tool that ends itself with LeaveLocalUil is not told
    // through OnLeaveUIL, unlike one that is replaced.
    EXPECT_EQ((QStringList { "tool -5 -5", "tool still lives" }), taken());
    EXPECT_EQ(alive, zbase::moduleLockCount());
    EXPECT_EQ(nullptr, pane->findLocalOrCaptureLayerControl());
}

TEST_F(ControlTree, aSecondToolEndsTheFirst)
{
    LayerUilControl *uil = slide()->getUilControl();
    uil->EnterLocalUil(handler("first").get());
    uil->EnterLocalUil(handler("second").get());
    EXPECT_EQ(QStringList { "first leaves" }, taken());
    pane->onLeaveUIL(); // the pane itself has no handlers
    slide()->onLeaveUIL();
    EXPECT_EQ(QStringList { "second leaves" }, taken());
    EXPECT_FALSE(uil->IsInLocalUil());
}

TEST_F(ControlTree, toolsPaintAboveTheSelection)
{
    // Only what is active paints.
    document->slide->getLayerControl(pane->getContext())
        ->getSelection()
        ->selectModel(document->add({ 0, 0, 10, 10 }, Qt::red), ReplaceSelection);
    // Registered in another order than they paint: the kind of handler decides the layering, not
    // the time it was added.
    LayerUilControl *uil = slide()->getUilControl();
    uil->PushFilterUil(handler("filter").get());
    uil->PushHookFilterUil(handler("hook").get());
    uil->SetSelectionUil(handler("selection").get());
    uil->EnterLocalUil(handler("tool").get());
    zpt::ImagePainter painter(10, 10);
    pane->onPaint(&painter);
    EXPECT_EQ((QStringList { "selection paint", "filter paint", "hook paint", "tool paint" }), taken());
}

TEST_F(ControlTree, aHitStartsTheToolBoundToIt)
{
    Box *box = document->add({ 1000, 1000, 500, 500 }, Qt::red);
    tv_stdptr<IKHitDispatcher> dispatcher;
    LayerUilControl *uil = slide()->getUilControl();
    ASSERT_EQ(S_OK, uil->GetInterface(iidOf<IKHitDispatcher>(), dispatcher.putVoid()));
    dispatcher->bindHintHandler(hitCode(HitShape, HitShapeBody), handler("move").get());
    dispatcher->bindHintCursor(hitCode(HitShape, HitShapeBody), CursorMove);

    ZAV_HitTest hit;
    // The point 1200, 1200 lies inside the box, which spans 1000 to 1500 both ways, so the hit
    // carries the box and its body code.
    ASSERT_EQ(S_OK, handler("any")->_zav_HitTest(1200, 1200, 0, &hit));
    EXPECT_EQ(box, hit.data);
    int cursor = 0;
    EXPECT_EQ(S_OK, dispatcher->hintCursor(hit.code, &cursor));
    EXPECT_EQ(CursorMove, cursor);
    EXPECT_EQ(S_OK, dispatcher->start(hit, MousePress, 0, 1200, 1200));
    EXPECT_TRUE(uil->IsInLocalUil());

    handler("any")->_zav_HitTest(5, 5, 0, &hit);
    EXPECT_EQ(HitNothingOnSlide, hit.code);
    // Nothing is bound to the code of the empty slide, so there is neither a tool to start nor a
    // cursor to show.
    EXPECT_EQ(NotHandled, dispatcher->start(hit, MousePress, 0, 5, 5));
    EXPECT_TRUE(FAILED(dispatcher->hintCursor(hit.code, &cursor)));
}

namespace {

/// A level in the middle that changes what passes through.
struct PickySlideControl : SlideControl {
    using SlideControl::SlideControl;
    HRESULT onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, double x, double y) override
    {
        // The odd numbers 77 and 78 show in the result that this level answered, and not a handler
        // or the base class.
        return event == MousePress ? 77 : SlideControl::onMouse(event, shift, x, y);
    }
    HRESULT onKeyboard(ZAV_KeyEvent, ULONG, ZAV_ShiftState) override { return 78; }
};

}

TEST(ControlOverride, inTheMiddleOfTheTreeIsReached)
{
    auto *document = new Document<PickySlideControl>;
    RootControl *pane = document->openPane(document->allotSelDescriptor());
    // A press finds the slide by its point, so this needs no selection, unlike the keys below.
    EXPECT_EQ(77, pane->onMouse(MousePress, 0, 100, 100));
    // Keys follow the active selection.
    EXPECT_EQ(NotHandled, pane->onKeyboard(KeyDown, KeyTab, 0));
    Box *box = document->add({ 0, 0, 10, 10 }, Qt::red);
    document->slide->getLayerControl(pane->getContext())->getSelection()->selectModel(box, ReplaceSelection);
    EXPECT_EQ(78, pane->onKeyboard(KeyDown, KeyTab, 0));
    document->decRef();
}

TEST(SharedTools, endTogetherAndExcludeOneAnother)
{
    GlobalFilterMgr manager;
    const auto insert = [&](DefaultFilterShareInfo *info) {
        manager.insertFilterShareInfo(info->type(), info);
        // From here on the manager's reference keeps the object alive; the plain pointers returned
        // are good as long as `manager` is.
        info->Release();
        return info;
    };
    auto *painter = insert(zbase::KComObject<FmtPainterShareInfo>::create());
    auto *line = insert(zbase::KComObject<LineCreateShareInfo>::create());
    auto *select = insert(zbase::KComObject<SelecttoolShareInfo>::create());

    struct Shared : KMsgHandler<IKSharedMsgHandler> {
        DefaultFilterShareInfo *info = nullptr;
        int resets = 0;
        void Reset() override
        {
            ++resets;
            // Unregisters while the handlers are being reset, so the loop that calls Reset must
            // bear removals without skipping the next one.
            info->unregisterFilter(this);
        }
    };
    tv_stdptr<Shared> handlers[2];
    for (auto &h : handlers) {
        h.attach(zbase::KComObject<Shared>::create());
        h->info = painter;
        painter->registerFilter(h.get());
    }
    select->setActive();
    painter->setActive();
    line->setActive();
    EXPECT_FALSE(painter->isActive());
    EXPECT_TRUE(line->isActive());
    // The select tool stays active beside the others; only painter and line exclude each other
    // here.
    EXPECT_TRUE(select->isActive());
    EXPECT_EQ(1, handlers[0]->resets);
    EXPECT_EQ(1, handlers[1]->resets);
}

TEST(DropTargets, theFirstThatTakesADragGetsTheDrop)
{
    struct Target : zbase::KUnknown<IKDropTarget> {
        explicit Target(bool takes)
            : takes(takes)
        {
        }
        bool takes;
        int drops = 0, leaves = 0;
        HRESULT enter(const QMimeData *, ZavDropParam *) override { return takes ? S_OK : NotHandled; }
        HRESULT over(ZavDropParam *) override { return takes ? S_OK : NotHandled; }
        HRESULT leave() override { return ++leaves, S_OK; }
        HRESULT drop(const QMimeData *, ZavDropParam *) override { return ++drops, S_OK; }
    };
    // On the stack and declared before the manager, so that they outlive it.
    Target refuses(false), takes(true), late(true);
    tv_stdptr<IZAVDropTargetManager> manager;
    _zav_CreateDropTargetManager(nullptr, manager.put());
    // Registered in reverse: the position given decides who is asked first, not the order of these
    // calls.
    manager->registerTarget(IZAVDropTargetManager::Last, &late);
    manager->registerTarget(2, &takes);
    manager->registerTarget(1, &refuses);
    ZavDropParam param;
    EXPECT_EQ(S_OK, manager->enter(nullptr, &param));
    takes.takes = false; // the pointer moves on to what the last one covers
    EXPECT_EQ(S_OK, manager->over(nullptr, &param));
    // Once `takes` declines, it is told to leave and the drag passes to `late`, which then gets
    // the drop.
    EXPECT_EQ(1, takes.leaves);
    EXPECT_EQ(S_OK, manager->drop(nullptr, &param));
    EXPECT_EQ(1, late.drops);
    // The first drop ended the drag, so no target is left to take a second one.
    EXPECT_EQ(NotHandled, manager->drop(nullptr, &param));
}
