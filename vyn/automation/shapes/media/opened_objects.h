#pragma once
#include "core/base/types.h"
#include "core/layer/object.h"

#include <QDateTime>
#include <QFileSystemWatcher>
#include <QStringList>
#include <QTemporaryDir>

#include <list>

class KVPresentation;
namespace drawing {
class AbstractShape;
}

/// Embedded files that other programs have open. What those save comes back into the presentation.
class OpenedObjects {
public:
    static OpenedObjects &get();
    /// E_FAIL when nobody knows how to open it, S_FALSE when the user doesn't want to.
    HRESULT open(KVPresentation *presentation, drawing::AbstractShape *shape);
    /// The names of those that a program still works on; what it saved until now has come back.
    QStringList stillOpen(KVPresentation *presentation);

private:
    struct Object {
        QTemporaryDir folder;
        QString path;
        QString presentation; ///< its identity
        ObjectRef<drawing::AbstractShape> shape;
        QByteArray bytes; ///< as its file was last seen
        QDateTime saved;

        bool write(const QByteArray &present);
    };

    OpenedObjects();
    void takeBack();

    QFileSystemWatcher m_watcher;
    std::list<Object> m_objects;
};
