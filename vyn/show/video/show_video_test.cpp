#include "vyn/show/video/show_video.h"
#include "vyn/show/video/sound_track.h"

#include "vyn/animation/timing/slide_transition.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/slides/slide.h"

#include "core/base/module_loader.h"

#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(ShowVideo, lastsAsLongAsTheShow)
{
    TestPresentation deck;
    ISlideLayout *layout = deck.addLayout(deck.addMaster());
    for (int i = 0; i < 3; ++i)
        deck.addSlide(layout);
    deck->slides()->item(2)->setHidden(true);
    SlideTransition fade;
    fade.effect = TransitionEffect::FadeSmoothly;
    fade.duration = 500;
    fade.advanceTime = 1000;
    fade.sound = soundOfFile(findBuiltInSound(QStringLiteral("applause.wav"))->path());
    ASSERT_EQ(fade.sound.kind, SlideSound::Plays);
    setSlideTransition(deck->slides()->item(1), fade);

    QTemporaryDir folder;
    VideoRequest request;
    request.height = 90;
    request.picturesPerSecond = 10;
    request.slideTime = 2000;
    const int expected = 2000 + 500 + 1000;
    EXPECT_EQ(expected, lengthOfVideo(deck.document.get(), request));
    for (const char *name : { "a.webm", "b.mp4" }) {
        request.path = folder.filePath(QLatin1String(name));
        QString problem;
        ASSERT_TRUE(exportVideo(deck.document.get(), request, [](int, int) { return true; }, &problem)) << problem.toStdString();
        KModule player(QStringLiteral("player"));
        ASSERT_TRUE(player.load());
        qint64 length = 0;
        player.resolve<MediumFaceEntry>("_pl_MediumFace")(&request.path, nullptr, &length);
        EXPECT_NEAR(double(expected), double(length), 200) << name;
        // The applause comes with the second slide.
        SoundTrack heard;
        heard.add({ request.path });
        const QString wav = folder.filePath(QStringLiteral("heard.wav"));
        ASSERT_TRUE(heard.mix(wav, expected));
        QFile file(wav);
        file.open(QIODevice::ReadOnly);
        const QByteArray samples = file.readAll().mid(44);
        const auto isSilent = [&](int from, int to) {
            const auto *sample = reinterpret_cast<const qint16 *>(samples.constData());
            constexpr int PerMillisecond = 88, Hiss = 300; // encoders leave some
            return std::all_of(sample + from * PerMillisecond, sample + to * PerMillisecond, [](qint16 own) { return qAbs(int(own)) < Hiss; });
        };
        EXPECT_TRUE(isSilent(200, 1800)) << name;
        EXPECT_FALSE(isSilent(2200, 3200)) << name;
        file.remove();
    }
    request.path = folder.filePath(QStringLiteral("stopped.mp4"));
    QString problem;
    EXPECT_FALSE(exportVideo(deck.document.get(), request, [](int done, int) { return done < 500; }, &problem));
    EXPECT_TRUE(problem.isEmpty());
    EXPECT_EQ(2, QDir(folder.path()).entryList(QDir::Files | QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot).size());
}
