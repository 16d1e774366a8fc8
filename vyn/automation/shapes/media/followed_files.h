#pragma once
#include "core/base/com_object.h"
#include "core/base/notify_sink.h"
#include "core/drawing/blip.h"
#include "vyn/api/interfaces/presentation_info.h"

#include <QObject>
#include <QTimer>

#include <map>
#include <set>
#include <vector>

class KVPresentation;
struct IKDocument;

/// The files that people let a presentation show: until it closes, its links follow them by themselves. Whenever it comes to
/// the front, those whose file has changed, saved or not, are read anew in one undo step.
class KVynOleItemManager : public QObject, public KxWindowsCoreNotify, private zbase::KFakeUnknown<IPresentationEvent> {
    Q_OBJECT
public:
    ~KVynOleItemManager() override;
    /// What the links show now is the file's present state. parts: see links::partsShown; strangers may know the file, and want others.
    static void follow(IKDocument *presentation, const QString &path, const QStringList &parts);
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

    KVPresentation *const m_presentation;
    struct File {
        QString shown; ///< the state that the links show
        QString real; ///< behind links: others may lead its name to a file that nobody let in
        std::set<QString> parts; ///< that people let in
    };
    std::map<QString, File> m_files;
    std::map<int, std::vector<drawing::BlipAtomPtr>> m_ownPictures; ///< of each slide, those that show what it looks like now: people save often
    bool m_isLooking = false;
    QTimer m_later; ///< while people may redo what they have undone: a new step would end that
};
