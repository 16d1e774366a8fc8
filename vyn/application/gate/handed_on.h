#pragma once
// Pictures that lie beside a presentation, and come along when another one takes over its pages or shapes.
#include "vyn/application/gate/gate.h"
#include "vyn/io/import/whole_links.h"

class KVPresentation;
class QMimeData;

/// Null when it was copied elsewhere, or is closed.
KVPresentation *originOf(const QMimeData *data);

/// Those that people let come along, without links in them.
QStringList agreedFiles(const Asker &owner, const QStringList &files);
/// Before the pages come in: people agree to the files that they bring, or these stay behind. pages: may be null.
void askForPictures(const Asker &owner, const opc::Package *pages, WholeLinks::Source *source);
/// The same for a copy. pages: what of it comes in.
WholeLinks::Source sourceOfCopy(const QMimeData *data, IPresentation *target, const QByteArray &pages);
