#pragma once
#include "core/base/com_object.h"
#include "core/base/notify_sink.h"
#include "core/drawing/blip.h"
#include "core/layer/object.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/io/clipboard/clipboard_data.h"

#include <QObject>
#include <QTimer>

#include <map>
#include <set>
#include <utility>
#include <vector>

class KVPresentation;
/// The files that people let a presentation show: until it closes, its links follow them by themselves. Whenever it comes to
/// the front, those whose file has changed, saved or not, are read anew in one undo step. Others may have guessed the same file, and show more of it:
/// all but what people let read it themselves, and copies of that, waits.
class KVynOleItemManager : public QObject, public KxWindowsCoreNotify, private zbase::KFakeUnknown<IPresentationEvent> {
    Q_OBJECT
public:
    ~KVynOleItemManager() override;
    /// People let this object or chart read its file, and what it shows now is that file's present state.
    static void follow(drawing::AbstractShape *shape);
    /// Each of those objects and charts has its copy there. Equal ones may be a stranger's.
    static void followCopies(const vynMimeData::CopiedObjects &copied, const ShapePointers &copies);
    /// People have taken back that it may read.
    static void endFollowing(KVPresentation *presentation);
    /// Before it is written: what its links show of its own slides would keep what people have deleted there.
    static void showOwnSlides(KVPresentation *presentation);

private:
    explicit KVynOleItemManager(KVPresentation *presentation);
    bool windowsActiveNotify(IKWindow *window, zavNotify *notify) override;
    HRESULT OnPresentationEvent(IPresentationEventHost *host, uint32_t event, ZVALUE argument) override;
    void lookSoon();
    void look();
    void showOwnSlides();
    enum class Files {
        Own, ///< the presentation itself: objects in it may show its slides
        Others,
    };
    void update(Files which);
    /// People may rename a file that is open.
    void followNewNames();
    bool mayFollow(const drawing::AbstractShape *shape, const QString &path) const;
    static KVynOleItemManager *of(KVPresentation *presentation);

    KVPresentation *const m_presentation;
    struct File {
        QString shown; ///< the state that the links show
        QString real; ///< behind links: others may lead its name to a file that nobody let in
    };
    std::map<QString, File> m_files;
    struct Link {
        ObjectRef<drawing::AbstractShape> shape; ///< no other one gets its address
        std::set<std::pair<QString, QString>> read; ///< each file, and what of it, that people let it read: undo may bring them back
        std::chrono::steady_clock::time_point since = std::chrono::steady_clock::now();
    };
    std::map<const drawing::AbstractShape *, Link> m_links;
    std::map<int, std::vector<drawing::BlipAtomPtr>> m_ownPictures; ///< of each slide, those that show what it looks like now: people save often
    bool m_isLooking = false;
    QTimer m_later; ///< while people may redo what they have undone: a new step would end that
};
