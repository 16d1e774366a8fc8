#pragma once
// What files may hold though no model here knows it.
#include "core/markup/xml_reader.h"

#include <QSet>

namespace dml {

/// Local names.
using Names = QSet<QByteArray>;

/// What may stand within an element that is kept as it is, itself among it. Null when no such element is published to stand by itself.
/// place: as keepElement has it.
const Names *namesWithin(const xml::Reader &element, const char *place);

/// The element with only what is published to stand there. Other programs go by the names of elements, wherever these stand and whose ever they are: a text,
/// a shape or a slide that lies where nobody here looks would be seen in place of what people wrote.
/// names: of what may stand in it. Without them it stands for itself, such as a shape: only its extensions are looked at. Null when nothing is left.
QByteArray publishedMarkup(const QByteArray &element, const Names *names = nullptr);

/// Whether newer programs show a film or a camera over whatever else is in the shape with these extensions.
bool coversContent(const QByteArray &extensions);

}
