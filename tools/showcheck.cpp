// Plays the slides of presentations and tells what is wrong with them: showcheck DECK...
// After its last effect a slide whose objects only come in must look as it does in the editor, and each moment must be
// painted in time.
#include "vyn/animation/model/slide_timing.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/shell/startup/parts.h"
#include "vyn/show/player/slide_scene.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QPainter>

#include <cmath>
#include <cstdio>

/// Parts of a thousand that differ so that people see it.
static int difference(const QImage &a, const QImage &b)
{
    // Grey values run from 0 to 255, and a pixel counts only when they are more than 48 apart, so
    // slight differences in smoothing pass.
    constexpr int Seen = 48, Whole = 1000;
    int count = 0;
    for (int y = 0; y < a.height(); ++y) {
        // Rows are read as 32-bit pixels within the bounds of the first image, so both need such a
        // format and the second must be at least as large.
        const auto *one = reinterpret_cast<const QRgb *>(a.constScanLine(y)), *other = reinterpret_cast<const QRgb *>(b.constScanLine(y));
        for (int x = 0; x < a.width(); ++x)
            count += std::abs(qGray(one[x]) - qGray(other[x])) > Seen;
    }
    // Widened because count times 1000 can exceed an int. The division rounds down: of 1280 x 720
    // pixels, 4608 differing give 5, but 900 give 0.
    return int(qint64(count) * Whole / (a.width() * a.height()));
}

// True when the effects all sit in the first sequence, are entrances and leave their object as it
// is. A slide without effects passes too.
static bool onlyComesIn(ISlide *slide)
{
    const SlideTiming timing(slide);
    for (const EffectSequence &sequence : timing.sequences) {
        for (const AnimationEffect &effect : sequence.effects) {
            // The first sequence is recognised by its address, which works only because the loop
            // takes references and not copies.
            if (&sequence != &timing.sequences.front() || effect.kind() != AnimationEffect::Entrance || effect.afterEffect() != AnimationEffect::Stays)
                return false;
        }
    }
    return true;
}

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    registerParts();
    constexpr int Width = 1280;
    constexpr double InTime = 33;
    for (int i = 1; i < argc; ++i) {
        TestProgram program;
        VynOpenArgs arguments;
        arguments.readOnly = true;
        KVPresentation *presentation = program.open(QString::fromLocal8Bit(argv[i]), arguments);
        std::printf("%s\n", argv[i]);
        // Flushed so that the name is out before the slides are played, even when the output goes
        // to a pipe.
        std::fflush(stdout);
        if (!presentation)
            continue;
        KPresentation *document = presentation->coreDocument();
        SlideImgGenerator generator(document->documentLayer());
        const QSizeF page = getSlideSizeF(document);
        // The height follows the page: 720 for 16:9, 960 for 4:3.
        const QSize size(Width, int(Width * page.height() / page.width()));
        // Slides are counted from 1 for the report but fetched from 0; the first null item ends
        // the loop.
        for (int number = 1; ISlide *slide = document->slides()->item(number - 1); ++number) {
            QElapsedTimer time;
            time.start();
            const SlideScene scene(&generator, slide, size, 1, true);
            // Time to build the scene. It is only reported; the limit applies to the painting
            // below.
            const double taken = double(time.nsecsElapsed()) / 1e6;
            double longest = 0;
            std::vector<PlayedStep> played;
            QImage screen(size, QImage::Format_RGB32);
            for (const PlayedStep &step : scene.allSteps()) {
                played.push_back(step);
                for (const double part : { 0.0, 0.3, 0.7, 1.0 }) {
                    // Earlier steps stay in the list at their full time while the last one is
                    // varied. A step without a finite end is sampled at 0, 1500, 3500 and 5000
                    // instead.
                    played.back().time = std::isfinite(step.time) ? part * step.time : part * 5000;
                    time.start();
                    QPainter painter(&screen);
                    scene.paint(&painter, {}, played);
                    longest = qMax(longest, double(time.nsecsElapsed()) / 1e6);
                }
                // Puts the step's own time back, so that the following steps are painted over a
                // finished one.
                played.back() = step;
            }
            // Other slides may rightly end up different from the editor's view, so they count as 0
            // here and are judged by time alone.
            const int differs = onlyComesIn(slide) ? difference(scene.picture(scene.allSteps()), paintSlide(&generator, slide, size)) : 0;
            if (differs || longest > InTime)
                std::printf("  slide %d: %d of 1000 points differ, the slowest moment takes %.0f ms, the slide %.0f\n", number, differs, longest, taken);
        }
        presentation->Close(VARIANT_BOOL(0));
    }
    return 0;
}
