#pragma once
// Pictures, sounds and films that a file only names by their address on the web. Nothing is asked there until somebody agrees.
#include "core/base/byte_source.h"
#include "core/base/temporary_files.h"
#include "core/base/types.h"
#include "core/layer/object.h"
#include "core/runtime/downloads.h"

#include <QSizeF>

#include <map>
#include <memory>
#include <vector>

class FilmOnItsWay;
class KVPresentation;
struct IKBlipAtom;
struct IKPictureStore;
namespace drawing {
class AbstractShape;
}

/// Loads them and stores them, all in one undo step. Ends by itself, or with its presentation.
class KImgDownLoadMgr : public QObject {
    Q_OBJECT
public:
    /// Shapes that show what isn't stored yet.
    static std::vector<drawing::AbstractShape *> waitingPictures(KVPresentation *presentation);
    /// All that isn't stored yet, whatever it fills: backgrounds, cells, letters, and what somebody drew into a chart.
    static QStringList waitingAddresses(KVPresentation *presentation);
    static QString addressOf(const drawing::AbstractShape *shape);
    /// Those that other files hold, and nobody has agreed to show.
    static std::vector<drawing::AbstractShape *> hiddenPictures(KVPresentation *presentation);
    /// The servers and folders that have them.
    static QStringList waitingPlaces(KVPresentation *presentation);
    /// Tells the user of both, and who has them.
    static void noteWaitingPictures(KVPresentation *presentation);
    /// The same if some came since. Formats, cells and words bring them, too: who has saved the presentation hears of it, as other programs ask for them unasked.
    static void noteNewPictures(KVPresentation *presentation);
    /// People agreed to what that notice told. It has no room for many names, and more may have come since: then they are asked about all.
    static QVector<Pass> askForServers(KVPresentation *presentation, const QString &told);
    /// Stands for a picture until it comes. size: points
    static HRESULT createWaitingPicture(IKPictureStore *store, const QString &address, const QSizeF &size, IKBlipAtom **out);
    /// Points. Pictures that come into a frame of this form take as much of it as suits them.
    static QSizeF sizeWhileUnknown() { return { 241, 181 }; }

    KImgDownLoadMgr(KVPresentation *presentation, const NetworkPermit &permit);
    ~KImgDownLoadMgr() override;
    /// Each address is asked once, however many shapes show it.
    void requestImage(drawing::AbstractShape *shape);
    /// All of that notice.
    void requestAll();

Q_SIGNALS:
    /// failure: the first one, for people; empty when all came.
    void finished(const QString &failure);

private:
    struct KImgDownLoad {
        std::vector<ObjectRef<drawing::AbstractShape>> shapes;
        zbase::ByteSourcePtr bytes; ///< null until they came
        QString path; ///< of a film or sound
        std::vector<std::unique_ptr<FilmOnItsWay>> signs;
    };
    void load(const QString &address);
    /// On what isn't a shape. Whether any was there.
    bool storeElsewhere(const QString &address, const KImgDownLoad &download);
    void end(const QString &address, const zbase::ByteSourcePtr &bytes, const QString &failure);
    void askForNear();
    void apply();
    void tellShow(bool isLoading);

    KVPresentation *const m_presentation;
    NetworkPermit m_permit;
    std::map<QString, KImgDownLoad> m_downloads;
    TemporaryFolder m_media; ///< films don't fit into memory
    int m_running = 0;
    QStringList m_near; ///< addresses that wait for another permit
    bool m_tellsShow = false; ///< a show would lack what is on its way
    QString m_failure;
};
