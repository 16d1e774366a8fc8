/*
 * Reads a description into a DOM document, replaces include elements by the content of their files
 * and keeps the result by path. loadDescription asks the cache first, and only a miss goes through
 * readFile and expandIncludes. Faults are stored with the document, so later calls report them
 * again; a failed read is kept too, until forgetDescriptions.
 */
#include "core/app/command/description.h"

#include "core/runtime/resource_file.h"

#include <QFile>
#include <QFileInfo>

namespace {

struct Loaded {
    QDomDocument document;
    QStringList faults;
};

QHash<QString, Loaded> &cache()
{
    static QHash<QString, Loaded> map;
    return map;
}

QDomDocument readFile(const QString &path, QStringList *faults)
{
    QDomDocument document;
    QFile file(path);
    QString message = file.errorString();
    int line = 0;
    if (!file.open(QIODevice::ReadOnly) || !document.setContent(&file, &message, &line)) {
        faults->append(QStringLiteral("%1:%2: %3").arg(path).arg(line).arg(file.isOpen() ? message : file.errorString()));
        return QDomDocument();
    }
    return document;
}

/// Replaces each <include file=""/> by what that file holds below its root.
void expandIncludes(QDomDocument document, QDomElement parent, const QString &folder, int depth, QStringList *faults)
{
    for (QDomElement child = parent.firstChildElement(); !child.isNull();) {
        // Fetched before the child is removed, which would cut the link to its sibling.
        const QDomElement next = child.nextSiblingElement();
        if (child.tagName() == QLatin1String("include")) {
            const QString path = folder + QLatin1Char('/') + child.attribute(QStringLiteral("file"));
            // The depth ends a file that includes itself.
            const QDomDocument other = depth < 8 ? readFile(path, faults) : QDomDocument();
            for (QDomElement piece = other.documentElement().firstChildElement(); !piece.isNull(); piece = piece.nextSiblingElement()) {
                // importNode makes a deep copy that belongs to this document; inserting before the
                // include keeps the order of the pieces.
                const QDomNode copy = parent.insertBefore(document.importNode(piece, true), child);
                if (piece.tagName() != QLatin1String("include"))
                    expandIncludes(document, copy.toElement(), QFileInfo(path).path(), depth + 1, faults);
            }
            parent.removeChild(child);
        } else {
            expandIncludes(document, child, folder, depth, faults);
        }
        child = next;
    }
}

}

QDomDocument loadDescription(const QString &path, QStringList *faults)
{
    auto found = cache().constFind(path);
    if (found == cache().constEnd()) {
        const QString full = QFileInfo(path).isAbsolute() ? path : appResourceFile(path);
        Loaded loaded;
        loaded.document = readFile(full, &loaded.faults);
        expandIncludes(loaded.document, loaded.document.documentElement(), QFileInfo(full).path(), 0, &loaded.faults);
        found = cache().insert(path, loaded);
    }
    if (faults)
        *faults += found->faults;
    // Copies of a QDomDocument share one tree, so a caller that changes it changes the cached one.
    return found->document;
}

void forgetDescriptions()
{
    cache().clear();
}
