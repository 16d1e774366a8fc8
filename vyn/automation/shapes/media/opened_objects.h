#pragma once
#include "core/base/types.h"
#include "core/layer/object.h"
#include "vyn/application/presentation/serving/server.h"
#include "vyn/io/clipboard/clipboard_data.h"

#include <QDateTime>
#include <QFileSystemWatcher>
#include <QStringList>
#include <QTemporaryDir>

#include <list>
#include <vector>

class KVPresentation;
namespace drawing {
class AbstractShape;
}

/// The slide's side of an embedded file that is open.
struct KAxVynOleObjectSite {
    ~KAxVynOleObjectSite();

    QTemporaryDir folder { KAxVynServer::folderTemplate() };
    QString path;
    struct Place {
        QString presentation; ///< the identity of the one whose slide it is
        ObjectRef<drawing::AbstractShape> shape;
        bool wasOpen = false; ///< undo may bring it back

        KVPresentation *container() const;
    };
    Place object;
    std::vector<Place> copies; ///< that were pasted meanwhile, the newest last
    QByteArray bytes; ///< as its file was last seen
    QByteArray held; ///< what the presentation got of that
    QByteArray first; ///< as it was opened
    QDateTime saved;

    bool write(const QByteArray &present);
    bool isInUse() const;
    /// Where its object is now. Who cut or deleted it works on with the copy that is left. Null: there is none.
    KVPresentation *container();
    /// What was saved comes back into the presentation.
    void takeBack();
};

/// Embedded files that are open: presentations here, all others in the programs that know them. What is saved there comes back
/// into the presentation.
class OpenedObjects {
public:
    static OpenedObjects &get();
    /// E_FAIL when nobody knows how to open it, S_FALSE when the user doesn't want to, IoAlreadyTold when it is damaged.
    HRESULT open(KVPresentation *presentation, drawing::AbstractShape *shape, bool isShow = false);
    /// An embedded presentation, for scripts: without a window where nobody has it open. E_NOTIMPL for all others.
    HRESULT openUnseen(KVPresentation *presentation, drawing::AbstractShape *shape, KVPresentation **out);
    /// A presentation that lies there, as a file that can be shown. Empty for all other objects.
    QString fileToShow(KVPresentation *presentation, drawing::AbstractShape *shape);

    /// shapes: with the copies of these objects. Equal ones are others: forms may be as empty, also in presentations that are handed on. Copies of what follows
    /// its file do so, too.
    void follow(const vynMimeData::CopiedObjects &copied, const ShapePointers &shapes);
    /// Closes those that are open here, each with its question. False when one stays.
    bool closeOwn(KVPresentation *presentation);
    /// The names of those that another program still works on; what it saved until now has come back.
    QStringList stillOpen(KVPresentation *presentation);

private:
    OpenedObjects();
    KAxVynOleObjectSite *siteOf(KVPresentation *presentation, drawing::AbstractShape *shape);
    HRESULT openHere(const KAxVynOleObjectSite &site, KVPresentation *container, bool withWindow, KVPresentation **out);
    void takeBack();
    KVPresentation *containerOf(const QString &path);

    QFileSystemWatcher m_watcher;
    std::list<KAxVynOleObjectSite> m_sites;
};
