/*
 * Checks how commands are queried, run and grouped, on a test document with a pane and a slide. A
 * Zoom command is registered with the slide; a query by its plain number gathers its state, and
 * queries by state code then take the values out one at a time. Routing is tested through the
 * pane, which finds the command only once the slide is active.
 */
#include "core/base/strings.h"
#include "core/layer/scene_for_tests.h"

#include <gtest/gtest.h>

using namespace scene;

namespace {

/// One command with all types of state.
class Zoom : public ICommandHandle {
public:
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        // Kept so that the routing test can tell which pane the command was run from.
        ranIn = GetUserData();
        return S_OK;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        if (!answers)
            return NotHandled;
        item->setCaption(u"Zoom");
        item->setChecked(true);
        return S_OK;
    }
    HRESULT GetStrings(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        ++lists;
        item->setStringList(list.get());
        return S_OK;
    }
    zbase::tv_stdptr<IUnknown> list = zbase::adoptPtr<IUnknown>(new zbase::KUnknown<IUnknown>);
    ZVALUE ranIn = 0;
    int lists = 0;
    bool answers = true;
};

constexpr uint32_t Id = 3000;

}

TEST(CommandQuery, handsEachValueOverOnce)
{
    auto *document = new Document<>;
    RootControl *pane = document->openPane(document->allotSelDescriptor());
    auto *slide = static_cast<SlideControl *>(document->slide->getLayerControl(pane->getContext()));
    Zoom zoom;
    slide->commandRegistry()->RegisteCommand(Id, &zoom);

    // Gives back the start value when the query writes nothing, so 55 coming back means there was
    // no answer, while 0 could be one.
    const auto ask = [&](uint32_t kind, ZVALUE before = 0) {
        slide->get(nullptr, stateCode(kind, Id), nullptr, &before);
        return before;
    };
    EXPECT_EQ(S_OK, slide->get(nullptr, Id, nullptr, nullptr));
    const auto caption = reinterpret_cast<BSTR>(ask(StateCaption));
    EXPECT_EQ(QStringLiteral("Zoom"), bstrToQString(caption));
    SysFreeString(caption);
    EXPECT_EQ(1, ask(StateChecked));
    EXPECT_EQ(0, ask(StateChecked)); // it was handed over
    EXPECT_EQ(55, ask(StateHint, 55)); // the command has no such state

    // The query by plain number leaves the list alone; GetStrings runs only when StateList is
    // asked for.
    EXPECT_EQ(0, zoom.lists);
    const ZVALUE list = ask(StateList);
    EXPECT_EQ(zoom.list.get(), reinterpret_cast<IUnknown *>(list));
    // The query added a reference for whoever asked. Giving it back leaves 1, the one that the
    // command itself holds.
    EXPECT_EQ(1u, zoom.list->Release());

    // What nobody took is freed at the end.
    ask(StateRefresh);
    EXPECT_EQ(S_OK, slide->get(nullptr, stateCode(StateEnd, Id), nullptr, nullptr));

    zoom.answers = false;
    EXPECT_EQ(NotHandled, slide->get(nullptr, Id, nullptr, nullptr));
    EXPECT_EQ(7, ask(StateEnabled, 7));
    document->decRef();
}

TEST(CommandRouting, reachesTheActiveControlAndKnowsItsPane)
{
    auto *document = new Document<>;
    RootControl *pane = document->openPane(document->allotSelDescriptor());
    auto *slide = static_cast<SlideControl *>(document->slide->getLayerControl(pane->getContext()));
    Zoom zoom;
    slide->commandRegistry()->RegisteCommand(Id, &zoom);

    ZVALUE untouched = 5;
    EXPECT_EQ(NotHandled, pane->exec(nullptr, Id, 0, nullptr)); // the slide isn't active
    EXPECT_EQ(NotHandled, pane->get(nullptr, stateCode(StateEnabled, Id + 1), nullptr, &untouched));
    EXPECT_EQ(5, untouched);

    // Selecting a shape makes the control of its slide the active one, so the call refused above
    // now gets through.
    slide->getSelection()->selectModel(document->add({ 0, 0, 1, 1 }, Qt::red), ReplaceSelection);
    EXPECT_EQ(S_OK, pane->exec(nullptr, Id, 0, nullptr));
    // User data is a bare number, so both sides take the same base type before their addresses are
    // compared.
    EXPECT_EQ(static_cast<AbstractLayerControl *>(pane), reinterpret_cast<AbstractLayerControl *>(zoom.ranIn));
    EXPECT_EQ(nullptr, CommandRootScope::current());
    document->decRef();
}

TEST(CommandGroup, followsTheThousands)
{
    const struct {
        uint32_t id;
        const char *group;
    } cases[] = {
        { 1003, "00020001" },
        { 10000, "00020010" },
        { 11005, "00020011" },
        { 41000, "00040001" },
        { 49072, "00040009" },
        { 50003, "00050000" },
    };
    // The thousands are written as decimal digits but read as hex: 11005 gives 0x20011, not
    // 0x2000B. From 41000 on they count from one again, so 49072 gives 0x40009.
    for (const auto &c : cases)
        EXPECT_EQ(QByteArray(c.group).toUInt(nullptr, 16), commandGroup(c.id).Data1) << c.id;
}
