#pragma once
// Files that lie beside a presentation, and come along when another one takes over its pages or shapes, or when a file for others is made of it.
#include "core/drawing/link_folder.h"
#include "vyn/application/gate/gate.h"
#include "vyn/io/import/whole_links.h"

class KVPresentation;
class QMimeData;
namespace drawing {
class AbstractShape;
}

/// Null when it was copied elsewhere, or is closed.
KVPresentation *originOf(const QMimeData *data);

/// Those that people let come along, without links in them.
QStringList agreedFiles(const Asker &owner, const QStringList &files);
/// Of any that they were asked about before.
QStringList agreedFiles(const Asker &owner);
/// Before the pages come in: people agree to the files that they bring, or these stay behind. pages: may be null.
void askForPictures(const Asker &owner, const opc::Package *pages, WholeLinks::Source *source);
/// The same for a copy. pages: what of it comes in.
WholeLinks::Source sourceOfCopy(const QMimeData *data, IPresentation *target, const QByteArray &pages);

/// Whose things were copied there.
Asker ownerOfCopy(const QMimeData *data);
/// Presentations among the objects on these pages or shapes came from there: they go on showing what people let them read.
void handOnObjects(const Asker &owner, const std::vector<drawing::AbstractShape *> &shapes, KVPresentation *receiver);

/// What a file for others holds of linked ones.
enum class HandedOn { Nothing, Pictures, PicturesAndMedia };
/// People agree to those that it would hold though nobody chose them: others may have guessed their names, and shown them where nobody sees them.
/// shapes: it shows only these.
QStringList askForGuesses(IKDocument *presentation, HandedOn what, const QList<drawing::AbstractShape *> &shapes = {});

/// Whoever makes a file for others of a presentation holds this meanwhile: of linked files, it gets what people chose or let come along. They are asked at
/// the beginning, and only once where one such work does another.
class FileForOthers {
public:
    explicit FileForOthers(IKDocument *presentation, HandedOn what = HandedOn::Pictures, const QList<drawing::AbstractShape *> &shapes = {});

private:
    std::optional<drawing::WrittenForOthers> m_written;
};
