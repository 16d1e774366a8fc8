#pragma once
#include <QByteArray>
#include <QString>

namespace xml {

/// For the toolkit's readers of XML: the same letters as xml::Reader sees. Nothing of markup that declares entities, as they would put in what nobody
/// else sees, and of elements with thousands of attributes.
QString withoutEntities(const QByteArray &markup);

}
