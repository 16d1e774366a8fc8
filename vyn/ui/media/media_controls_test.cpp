/*
 * Drives MediaControls through its child widgets against a graph that merely remembers what it is
 * told, then compares the graph's fields, the slider values and the emitted signals. The last test
 * checks the arithmetic of placeBar() without showing a bar. The widgets are found by their order
 * of creation, so a change of that order in the constructor of MediaControls breaks the indices
 * here.
 */
#include "vyn/ui/media/media_controls.h"

#include "core/base/com_object.h"
#include "vyn/ui/media/show_media_bar.h"

#include <QSlider>
#include <QToolButton>
#include <gtest/gtest.h>

namespace {

/// Ten seconds of nothing.
class SilentGraph : public IKMediaGraph {
    Z_MAP_BEGIN(SilentGraph)
    Z_ITEM(IKMediaGraph)
    Z_MAP_END
public:
    HRESULT Run() override { return SetPosition(0), Resume(); }
    HRESULT Pause() override { return state = Paused, S_OK; }
    HRESULT Resume() override { return state = Playing, S_OK; }
    HRESULT Stop() override { return state = Stopped, S_OK; }
    HRESULT SetPosition(qint64 time) override { return position = time, S_OK; }
    qint64 GetPosition() override { return position; }
    qint64 GetDuration() override { return duration; }
    State GetState() override { return state; }
    Error GetError() override { return error; }
    HRESULT SetSettings(const MediaSettings &wanted) override { return settings = wanted, S_OK; }
    MediaSettings GetSettings() override { return settings; }
    QImage GetPicture() override { return {}; }

    // Open to the tests, which read here what the bar has set, and change length, position or
    // error behind its back.
    State state = Stopped;
    Error error = NoError;
    qint64 position = 0, duration = 10000;
    MediaSettings settings;
};

}

// Films tell their length only a moment after somebody looked for a place in them.
TEST(MediaControls, goToThePlaceThatWasChosenFirst)
{
    const auto graph = zbase::adoptPtr<SilentGraph>(zbase::KComObject<SilentGraph>::create());
    graph->duration = 0;
    MediaControls bar(nullptr);
    // Answers within the signal, as hasGraph() needs it.
    QObject::connect(&bar, &MediaControls::graphNeeded, [&] { bar.setGraph(graph.get()); });
    auto *place = bar.findChildren<QSlider *>().first();
    // The value arrives without a graph, so it is stored and asks for one; with a length of 0 it
    // goes on waiting, also after the release.
    place->setSliderDown(true);
    place->setValue(300);
    place->setSliderDown(false);
    EXPECT_EQ(place->value(), 300);
    // Now 300 of 1000 can become 3000 of 10000 ms.
    graph->duration = 10000;
    bar.refresh();
    EXPECT_EQ(graph->position, 3000);
}

TEST(MediaControls, driveTheMediumAndTellTheVolumeOnce)
{
    const auto graph = zbase::adoptPtr<SilentGraph>(zbase::KComObject<SilentGraph>::create());
    MediaControls bar(nullptr);
    // In order of creation: play, back, forward, mute; and for the sliders position, then volume.
    const auto buttons = bar.findChildren<QToolButton *>();
    const auto sliders = bar.findChildren<QSlider *>();
    ASSERT_TRUE(buttons.size() == 4 && sliders.size() == 2);
    int wanted = 0;
    std::vector<int> chosen;
    QObject::connect(&bar, &MediaControls::wanted, [&] { ++wanted; });
    QObject::connect(&bar, &MediaControls::volumeChosen, [&](int volume) { chosen.push_back(volume); });
    buttons[0]->click();
    EXPECT_EQ(wanted, 1) << "there is nothing to play yet";
    // Set while there is no graph; setGraph() hands the 30 on.
    bar.setVolume(30, false);
    bar.setGraph(graph.get());
    buttons[0]->click();
    EXPECT_EQ(graph->state, IKMediaGraph::Playing);
    sliders[0]->setValue(500);
    EXPECT_EQ(graph->position, 5000);
    graph->position = 2500;
    bar.refresh();
    EXPECT_EQ(sliders[0]->value(), 250);
    EXPECT_EQ(graph->position, 2500) << "showing the time is no seeking";
    // click() emits clicked with the button up, so this is the short step: 2500 + 250.
    buttons[2]->click();
    EXPECT_EQ(graph->position, 2750);
    EXPECT_EQ(graph->state, IKMediaGraph::Paused) << "a step stays where it leads";
    graph->position = 100;
    buttons[1]->click();
    EXPECT_EQ(graph->position, 0);
    // The steps have paused the medium, so this click resumes it, and the later one pauses it.
    buttons[0]->click();
    buttons[3]->click();
    EXPECT_TRUE(graph->settings.isMuted);
    // Muting reports the kept 30, not 0, and setVolume() has added no entry of its own.
    EXPECT_EQ(chosen, std::vector<int> { 30 }) << "the volume waits";
    buttons[0]->click();
    EXPECT_EQ(graph->state, IKMediaGraph::Paused);
    EXPECT_EQ(formatMediaTime(3723040), QStringLiteral("01:02:03.04"));
    graph->error = IKMediaGraph::NoDecoder;
    EXPECT_FALSE(checkMediaGraphError(graph.get()).isEmpty());
}

TEST(MediaControls, leaveTheIconOfASoundToBeClicked)
{
    const QRect view(0, 0, 1920, 1080);
    const QSize bar(300, 40);
    const struct {
        QRect medium;
        int top;
    } cases[] = {
        { { 400, 200, 1200, 600 }, 200 + 600 - 1 - 40 }, // a film
        { { 900, 500, 60, 60 }, 560 },
        { { 900, 1010, 60, 60 }, 1010 - 40 },
    };
    for (const auto &c : cases)
        EXPECT_EQ(c.top, KxVynPlayerMediaBar::placeBar(c.medium, view, bar).top());
}
