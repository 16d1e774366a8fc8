#include "vyn/shell/application/document_info.h"

#include "core/app/application/application.h"
#include "core/app/view/view.h"
#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/group_shape.h"
#include "core/paint/image_pool.h"
#include "core/runtime/log.h"
#include "core/runtime/services.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"

#include <QDateTime>

#include <optional>

bool DocumentInfoRate::isDue(qint64 now)
{
    constexpr int Often = 5, Seldom = 60, First = 12;
    // A clock that was set back waits until it is there again.
    if (now - m_last < (m_reports < First ? Often : Seldom))
        return false;
    m_last = now;
    ++m_reports;
    return true;
}

bool DocumentInfoRate::isNews(const QVector<int> &counts)
{
    constexpr int Rough = 8, Tolerance = 10;
    for (int i = 0; i < counts.size(); ++i) {
        if (std::abs(counts[i] - m_before.value(i)) > (i < Rough ? Tolerance : 0)) {
            m_before = counts;
            return true;
        }
    }
    return false;
}

namespace {

struct Switches {
    bool report, documents, media;
};

/// Nothing is reported before all three are set.
std::optional<Switches> loadSwitches()
{
    bool on[3];
    const char *names[] = { "main_switch", "document_object_switch", "media_object_switch" };
    for (int i = 0; i < 3; ++i) {
        const QVariant value = KFpccord::getInstance()->getData(60, QLatin1String(names[i]));
        if (!value.isValid())
            return {};
        on[i] = value.toBool();
    }
    return Switches { on[0], on[1], on[2] };
}

struct Media {
    int all = 0, embedded = 0, sounds = 0, films = 0, tracks = 0, linked = 0;

    void add(drawing::GroupShape *group)
    {
        for (int i = 0; i < group->childCount(); ++i) {
            drawing::AbstractShape *shape = group->childAt(i);
            if (shape->isGroupShape())
                add(static_cast<drawing::GroupShape *>(shape));
            else if (shape->hasMedia())
                add(*shape);
        }
    }
    void add(const drawing::AbstractShape &shape)
    {
        const int type = shape.mediaType();
        const bool isFilm = type == drawing::MediaVideoFile || type == drawing::MediaQuickTime, isTrack = type == drawing::MediaSoundCd;
        const bool isInside = shape.media() && shape.media()->data();
        ++all, ++(isInside ? embedded : linked), ++(isFilm ? films : isTrack ? tracks : sounds);
    }
};

}

/// A place in the line means the same for ever, whoever reads the log.
static QVector<int> counts(const Switches &switches)
{
    KVApplication *application = KVApplication::getInstance();
    KVPresentations *presentations = application->presentations();
    const int documents = int(presentations->GetCount());
    int documentParts = 0, slides = 0, slideParts = 0;
    Media media;
    for (int i = 0; i < documents; ++i) {
        KVPresentation *presentation = presentations->presentationAt(i);
        KPresentation *model = presentation->coreDocument();
        if (switches.documents)
            documentParts += int(static_cast<IKDocument *>(presentation)->GetChildrenCount());
        for (int n = 0; ISlide *slide = model && (switches.documents || switches.media) ? model->slides()->item(n) : nullptr; ++n) {
            VynShapeTree *shapes = slide->getShapeTree();
            if (switches.documents)
                ++slides, slideParts += shapes ? shapes->childCount() : 0;
            if (switches.media && shapes)
                media.add(shapes);
        }
    }
    int inWindows = 0, inFrames = 0, inViews = 0;
    for (KMainWindow *window : KApplication::instance()->getMainWindows()) {
        inWindows += window->children().size();
        for (KxSubWindow *frame : window->findChildren<KxSubWindow *>()) {
            inFrames += frame->children().size();
            for (KxView *view : frame->views()->views())
                inViews += view->children().size();
        }
    }
    QVector<int> all { int(presentations->GetChildrenCount()), documentParts, slides, slideParts, KApplication::instance()->children().size(), inWindows,
        inFrames, inViews, documents };
    std::vector<uint32_t> living;
    application->collectObjectCounts(&living);
    std::copy(living.begin(), living.end(), std::back_inserter(all));
    all << media.all << media.embedded << media.films << media.sounds << media.tracks << media.linked;
    return all + zpt::getImagePoolCacheInfo();
}

void reportDocumentInfo()
{
    static std::optional<Switches> switches;
    static DocumentInfoRate rate(QDateTime::currentSecsSinceEpoch());
    KVApplication *application = KVApplication::getInstance();
    if (!application || (switches && !switches->report))
        return;
    // The settings are read seldom, too.
    const qint64 now = QDateTime::currentSecsSinceEpoch();
    static qint64 asked = 0;
    if (!switches && now - asked >= 60) {
        asked = now;
        switches = loadSwitches();
    }
    // Who is busy must not be counted.
    if (!switches || !switches->report || application->onDeviceQuery() || !rate.isDue(now))
        return;
    const QVector<int> all = counts(*switches);
    if (!rate.isNews(all))
        return;
    QStringList texts;
    for (const int count : all)
        texts.append(QString::number(count));
    KxLogger::writeOperation(KApplication::instance(), QLatin1String("docinfo: ") + texts.join(QLatin1Char('|')));
}
