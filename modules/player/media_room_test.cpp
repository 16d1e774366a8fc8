/*
 * Plays media through the interfaces of shapes and graphs and checks what is heard. Sound goes
 * into a file instead of a loudspeaker, and its samples count upwards, so the file shows where
 * playing began and whether something is missing. Further helpers find the decoding processes in
 * /proc and send them signals, to see that playing goes on with another one. Waiting is done with
 * the event loop running, as the graphs need it.
 */
#include "core/drawing/data_mgr.h"
#include "core/drawing/shape.h"
#include "vyn/api/interfaces/media.h"
#include "vyn/application/media/media_graphs.h"
#include "vyn/automation/shapes/related_objects.h"
#include "vyn/automation/shapes/shapes_for_tests.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QThread>
#include <QtEndian>

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <map>
#include <vector>

#include <signal.h>

namespace {

constexpr int Rate = 48000;

/// Each sample tells its place.
QByteArray counted(int milliseconds)
{
    QByteArray samples;
    // Both channels get the number of the frame, cut to 16 bits: 700 ms are 33600 frames, and
    // number 32768 is stored as -32768. Reading it as quint16 gives the number back for up to
    // 65536 frames, about 1365 ms, so tests that compute places must stay below that.
    for (int i = 0; i < Rate * milliseconds / 1000; ++i) {
        const qint16 sample = qToLittleEndian(qint16(i));
        for (int channel = 0; channel < 2; ++channel)
            samples.append(reinterpret_cast<const char *>(&sample), sizeof sample);
    }
    const auto number = [](quint32 value) {
        const quint32 little = qToLittleEndian(value);
        return QByteArray(reinterpret_cast<const char *>(&little), sizeof little);
    };
    // The header has 44 bytes. Two fields of 16 bits are packed into one number where they are
    // neighbours: 2 << 16 | 1 is format 1 with 2 channels, and 16 << 16 | 4 is 4 bytes a frame
    // with 16 bits a sample. The 36 are the header's bytes after the first size field.
    return "RIFF" + number(quint32(36 + samples.size())) + "WAVEfmt " + number(16) + number(2 << 16 | 1) + number(Rate) + number(Rate * 4) + number(16 << 16 | 4) + "data"
        + number(quint32(samples.size())) + samples;
}

class MediaRoomTest : public ShapesTest {
protected:
    void SetUp() override
    {
        ShapesTest::SetUp();
        m_heard = program.file("heard");
        // Has to be set before a player builds its pipeline. Mode 2 is unbuffered, so heard()
        // finds samples as soon as the sink has written them.
        qputenv("QT_GSTREAMER_PLAYBIN_AUDIOSINK", "filesink buffer-mode=2 location=" + QFile::encodeName(m_heard));
    }
    void TearDown() override { qunsetenv("QT_GSTREAMER_PLAYBIN_AUDIOSINK"); }

    // Null when no shape or no graph came of the file, so tests assert the result before they use
    // it.
    zbase::tv_stdptr<IKMediaGraph> play(const char *name, const QByteArray &bytes, const MediaSettings &settings = { 100 })
    {
        QFile file(program.file(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(bytes) > 0);
        file.close();
        zbase::tv_stdptr<vynoldapi::Shape> added;
        EXPECT_EQ(S_OK, shapes->AddMediaObject(zbase::tv_bstr(file.fileName()).get(), oldapi::zavTrue, oldapi::zavFalse, -1, -1, -1, -1, added.put()));
        const zbase::tv_stdptr<IKMediaGraph> graph(added ? presentation->media().getShapeMediaGraph(getCoreShapeOfApiShape(added.get())) : nullptr);
        if (graph) {
            graph->SetSettings(settings);
            graph->Run();
        }
        return graph;
    }
    template <class Condition> static bool waitFor(Condition isTrue, int patience = 120000)
    {
        // The condition is asked before the time, so what is true already succeeds with any
        // patience. A condition that is never true makes this a plain pause in which events still
        // run.
        for (const QDeadlineTimer time(patience); !isTrue();) {
            if (time.hasExpired())
                return false;
            QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
        }
        return true;
    }
    /// Samples of the left side.
    std::vector<qint16> heard() const
    {
        QFile file(m_heard);
        const QByteArray bytes = file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
        std::vector<qint16> samples;
        // A frame has 4 bytes with the left sample first. A last one that is only half written is
        // left out.
        for (int at = 0; at + 4 <= bytes.size(); at += 4)
            samples.push_back(qFromLittleEndian<qint16>(bytes.constData() + at));
        return samples;
    }
    /// Those who decode for us, and the newest one, who waits for the next medium.
    static std::vector<int> rooms()
    {
        std::map<int, int> parents;
        std::vector<int> players;
        for (const QString &name : QDir("/proc").entryList(QDir::Dirs)) {
            QFile command("/proc/" + name + "/cmdline");
            // Names that are no numbers become 0 and are skipped, as are processes that ended
            // since the list was made.
            if (!name.toInt() || !command.open(QFile::ReadOnly))
                continue;
            parents[name.toInt()] = stateOf(name.toInt()).value(1).toInt();
            if (command.readAll().contains("--player"))
                players.push_back(name.toInt());
        }
        // Walks up from parent to parent until it meets this program, or 1 or 0 for a process of
        // somebody else. A player that has children of its own is left out too: it makes the
        // others and decodes nothing itself.
        const auto isOther = [&parents](int player) {
            int ancestor = player;
            while (ancestor > 1 && ancestor != QCoreApplication::applicationPid())
                ancestor = parents[ancestor];
            return ancestor <= 1 || std::any_of(parents.begin(), parents.end(), [player](const auto &other) { return other.second == player; });
        };
        players.erase(std::remove_if(players.begin(), players.end(), isOther), players.end());
        // Numbers usually rise, so the newest comes last, where signalRooms() looks for it.
        std::sort(players.begin(), players.end());
        return players;
    }
    /// What it does, and who made it.
    static QList<QByteArray> stateOf(int process)
    {
        QFile state(QStringLiteral("/proc/%1/stat").arg(process));
        // The name in parentheses may itself hold spaces, so fields count from the last
        // parenthesis: "42 (vyn) S 17" gives S at 0 and the parent 17 at 1.
        return state.open(QFile::ReadOnly) ? state.readAll().split(')').last().trimmed().split(' ') : QList<QByteArray>();
    }
    /// Ends them all, or stops those who decode. A busy machine takes its time to make them, and to end them.
    static void signalRooms(int signal, size_t count)
    {
        std::vector<int> players;
        ASSERT_TRUE(waitFor([&] { return (players = rooms()).size() == count; })) << players.size();
        // The newest one waits for the next medium and has to stay able to take over.
        if (signal == SIGSTOP)
            players.pop_back();
        for (const int player : players)
            ::kill(player, signal);
        // T is stopped and Z is ended but not yet collected; one that is gone altogether has no
        // state and counts as Z. Waiting for this makes sure that the signal has worked before the
        // test measures anything.
        const auto goesOn = [](int player) { return !QByteArray("TZ").contains(stateOf(player).value(0, "Z")); };
        while (std::any_of(players.begin(), players.end(), goesOn))
            QThread::msleep(20);
    }

    QString m_heard;
};

}

TEST_F(MediaRoomTest, everySampleIsHeardOnceAndAsLoudAsWanted)
{
    const QByteArray sound = counted(700);
    // Skips the 44 bytes of the header.
    const auto *expected = reinterpret_cast<const qint16 *>(sound.constData() + 44);
    for (const int volume : { 100, 50 }) {
        const zbase::tv_stdptr<IKMediaGraph> graph = play(volume == 100 ? "loud.wav" : "soft.wav", sound, { volume });
        ASSERT_TRUE(graph);
        EXPECT_TRUE(waitFor([&] { return graph->GetState() == IKMediaGraph::Stopped; }));
        // Waits once more, as the last samples may reach the file after the state has changed.
        EXPECT_TRUE(waitFor([&] { return heard().size() >= Rate * 7 / 10; }, 2000)) << heard().size();
        const std::vector<qint16> samples = heard();
        ASSERT_EQ(size_t(Rate * 7 / 10), samples.size());
        int wrong = 0;
        // expected holds both channels in turn, so the left sample of frame i is at 2 * i. At
        // volume 50 a sample of 1001 should become 500, and a difference of 1 is left for
        // rounding.
        for (size_t i = 0; i < samples.size(); ++i)
            wrong += std::abs(samples[i] - expected[2 * i] * volume / 100) > 1;
        EXPECT_EQ(0, wrong) << volume;
        graph->Stop();
    }
}

TEST_F(MediaRoomTest, soundsGoOnWherePeopleStoppedOrSoughtThem)
{
    const zbase::tv_stdptr<IKMediaGraph> graph = play("long.wav", counted(1300));
    ASSERT_TRUE(graph && waitFor([&] { return graph->GetPosition() > 200; }));
    // The first sample in the file tells where playing went on: 33600 is 700 ms. Added to the
    // number of samples it must give 62400, all of the 1300 ms, or something was lost or played
    // twice on the way to the end.
    const auto beginsAt = [&](qint64 milliseconds) {
        EXPECT_TRUE(waitFor([&] { return graph->GetState() == IKMediaGraph::Stopped; }));
        const std::vector<qint16> samples = heard();
        ASSERT_FALSE(samples.empty());
        constexpr int Unnoticed = 150;
        EXPECT_LT(std::abs(quint16(samples.front()) * 1000ll / Rate - milliseconds), Unnoticed) << milliseconds;
        EXPECT_EQ(quint16(samples.front()) + samples.size(), size_t(Rate * 13 / 10)) << "without a hole";
    };
    graph->Pause();
    const qint64 paused = graph->GetPosition();
    // Lets half a second pass with events running, in which a paused sound must stay where it is.
    waitFor([] { return false; }, 500);
    EXPECT_LT(graph->GetPosition() - paused, 100);
    graph->Resume();
    beginsAt(paused);
    graph->Run();
    // Makes sure that it plays again, so that the new position is set in the middle of playing.
    ASSERT_TRUE(waitFor([&] { return graph->GetPosition() > 0; }));
    graph->SetPosition(700);
    beginsAt(700);
}

TEST_F(MediaRoomTest, soundsBeginAnewWhereverTheyWere)
{
    constexpr int Length = 800;
    const zbase::tv_stdptr<IKMediaGraph> graph = play("again.wav", counted(Length));
    ASSERT_TRUE(graph && waitFor([&] { return graph->GetState() == IKMediaGraph::Stopped; }));
    // Each case leaves the graph in another place before Run(), which must then play the whole
    // sound from sample 0.
    const struct {
        const char *from;
        std::function<void()> leave;
    } cases[] = {
        { "its end", [] {} },
        { "its middle", [&] {
             graph->Run();
             EXPECT_TRUE(waitFor([&] { return graph->GetPosition() > Length / 4; }));
             graph->Stop();
         } },
        { "a place that was chosen before", [&] { graph->SetPosition(Length / 2); } },
    };
    for (const auto &c : cases) {
        c.leave();
        graph->Run();
        EXPECT_TRUE(waitFor([&] { return graph->GetState() == IKMediaGraph::Stopped; })) << c.from;
        EXPECT_TRUE(waitFor([&] { return heard().size() >= Rate * Length / 1000; }, 2000)) << c.from << ": " << heard().size();
        // The -1 stands for an empty file, as 0 is the right first sample.
        EXPECT_EQ(0, heard().empty() ? -1 : heard().front()) << c.from;
    }
}

TEST_F(MediaRoomTest, whatStopsADecoderStopsNobodyElse)
{
    // A tempo event in its tracks keeps the decoder busy for good.
    const QByteArray damaged = QByteArray::fromHex("4D546864000000060000000101E04D54726B0000001400FF510307A12000F10000F400904040 00FF2F00");
    const zbase::tv_stdptr<IKMediaGraph> frozen = play("damaged.mid", damaged);
    ASSERT_TRUE(frozen);
    QElapsedTimer turn, all;
    qint64 longest = 0;
    all.start();
    EXPECT_TRUE(waitFor([&] {
        // Measures the time between two checks, which is one round of the event loop. If the
        // window waited for the decoder, a single round would take up most of the whole time.
        longest = std::max(longest, turn.isValid() ? turn.elapsed() : 0);
        turn.start();
        return frozen->GetError() == IKMediaGraph::NoDecoder;
    }));
    EXPECT_LT(longest, all.elapsed() / 2) << "people went on";
    size_t count = 1; // who waits
    // A killed process closes its sockets, but a stopped one keeps them open and just falls
    // silent, so the two must be noticed in different ways.
    for (const int signal : { SIGKILL, SIGSTOP }) {
        const zbase::tv_stdptr<IKMediaGraph> graph = play(signal == SIGKILL ? "ended.wav" : "stopped.wav", counted(20000));
        ASSERT_TRUE(graph && waitFor([&] { return graph->GetPosition() > 300; }));
        const qint64 position = graph->GetPosition();
        ASSERT_TRUE(waitFor([&] { return graph->GetPosition() > position; })) << "what never moved isn't tried again";
        signalRooms(signal, ++count);
        // With 20 seconds of sound, the end is still far off when the position has to rise by
        // another second.
        EXPECT_TRUE(waitFor([&] { return graph->GetPosition() > position + 1000; })) << "it goes on with another one after " << signal;
        graph->Stop();
    }
}
