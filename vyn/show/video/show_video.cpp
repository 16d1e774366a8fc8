#include "vyn/show/video/show_video.h"

#include "vyn/animation/timing/slide_transition.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/show/player/slide_morph.h"
#include "vyn/show/player/slide_scene.h"
#include "vyn/show/player/transition_painter.h"
#include "vyn/show/video/filmed_media.h"
#include "vyn/show/video/video_file.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QPainter>

#include <algorithm>
#include <cmath>

namespace {

/// What happens on a slide after it has come. Milliseconds.
struct SlidePlan {
    std::vector<double> steps; ///< when each one begins
    double stay = 0;
};

SlidePlan planFor(const SlideTimeLine &line, double stay)
{
    SlidePlan plan;
    const int count = line.stepCount(), waiting = count - (line.beginsByItself() ? 1 : 0);
    // Steps that wait for a click share the time of the slide.
    const double share = stay / (waiting + 1);
    double time = line.beginsByItself() || !count ? 0 : share;
    for (int step = 0; step < count; ++step) {
        plan.steps.push_back(time);
        const double length = line.duration(0, step);
        time += std::isfinite(length) ? qMax(length, share) : share;
    }
    plan.stay = qMax(stay, time);
    return plan;
}

std::vector<ISlide *> shownSlides(VynDocumentLayer *document)
{
    std::vector<ISlide *> slides;
    for (int i = 0; ISlide *slide = document->getPresentation()->slides()->item(i); ++i) {
        if (!slide->isHidden())
            slides.push_back(slide);
    }
    return slides;
}

double stayOf(ISlide *slide, const VideoRequest &request)
{
    const int own = slideTransition(slide).advanceTime;
    constexpr int Least = 500;
    return qMax(request.usesOwnTimes && own >= 0 ? own : request.slideTime, Least);
}

bool moves(const SlideTransition &transition)
{
    return !isInstantTransition(transition.effect) && transition.length() > 0;
}

}

int lengthOfVideo(VynDocumentLayer *document, const VideoRequest &request)
{
    double length = 0;
    for (ISlide *slide : shownSlides(document)) {
        const SlideTransition transition = slideTransition(slide);
        length += planFor(SlideTimeLine(slide), stayOf(slide, request)).stay + (moves(transition) ? transition.length() : 0);
    }
    return int(length);
}

bool exportVideo(VynDocumentLayer *document, const VideoRequest &request, const std::function<bool(int done, int total)> &goOn,
    QString *problem)
{
    const QSizeF page = getSlideSizeF(document->getPresentation());
    // Encoders take even sizes only.
    const QSize size(int(request.height * page.width() / page.height() / 2) * 2, request.height / 2 * 2);
    VideoFile file(request.path, size, request.picturesPerSecond);
    const double total = lengthOfVideo(document, request), frame = 1000.0 / request.picturesPerSecond;
    double passed = 0;
    FilmedMedia media(request.folder, size, request.picturesPerSecond);
    bool isBroken = false;
    const auto add = [&](const QImage &picture) {
        passed += frame;
        media.step();
        isBroken = !file.add(picture);
        return !isBroken && goOn(int(qMin(passed, total)), int(total));
    };
    // The user's wish to stop is no problem; an encoder that has ended says why.
    const auto tellWhy = [&] {
        if (isBroken)
            file.finish({}, 0);
        *problem = file.problem();
        return false;
    };
    if (!file.start()) {
        *problem = file.problem();
        return false;
    }

    SlideImgGenerator generator(document);
    QImage before;
    ISlide *former = nullptr;
    unsigned seed = 0;
    for (ISlide *slide : shownSlides(document)) {
        const SlideScene scene(&generator, slide, size, 1, true);
        const SlideTransition transition = slideTransition(slide);
        const int effect = transition.effect == TransitionEffect::Random ? randomTransition(++seed) : transition.effect;
        if (former)
            media.leaveSlide(passed);
        media.play(transition.sound, passed);
        if (moves(transition)) {
            TransitionFrame moment { before, scene.picture({}), QRect(QPoint(), size), effect, 0, seed,
                isMorph(effect) ? std::make_shared<SlideMorph>(&generator, former, slide, size, 1) : nullptr };
            for (double time = 0; time < transition.length(); time += frame) {
                moment.progress = time / transition.length();
                QImage picture(size, QImage::Format_RGB32);
                picture.fill(Qt::black);
                QPainter painter(&picture);
                paintTransition(&painter, moment);
                painter.end();
                if (!add(picture))
                    return tellWhy();
            }
        }
        const SlidePlan plan = planFor(scene.timeLine(), stayOf(slide, request));
        std::vector<PlayedStep> played;
        std::vector<SlideCue> cues; ///< their times count in the whole film
        const MediumLooks films = media.looks(slide);
        QImage picture;
        for (double time = 0; time < plan.stay; time += frame) {
            bool isMoving = picture.isNull() || scene.timeLine().isMoving(played) || media.hasFilms();
            for (PlayedStep &step : played)
                step.time += frame;
            while (played.size() < plan.steps.size() && plan.steps[played.size()] <= time) {
                if (!played.empty())
                    played.back().followedAt = played.back().time;
                const int number = int(played.size());
                played.push_back({ 0, number, time - plan.steps[played.size()] });
                for (SlideCue &cue : scene.timeLine().cues(0, number)) {
                    cue.time += passed;
                    cues.push_back(std::move(cue));
                }
                isMoving = true;
            }
            const auto due = std::stable_partition(cues.begin(), cues.end(), [&](const SlideCue &cue) { return cue.time <= passed; });
            for (auto cue = cues.begin(); cue != due; ++cue)
                media.run(slide, *cue, scene.timeLine().mediaUse(cue->shape), passed);
            cues.erase(cues.begin(), due);
            if (isMoving)
                picture = scene.picture(played, films);
            if (!add(picture))
                return tellWhy();
        }
        before = picture;
        former = slide;
    }
    media.finish(passed);
    const bool isDone = file.finish(media.sounds(), passed);
    *problem = file.problem();
    return isDone;
}
