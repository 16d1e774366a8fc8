#pragma once
#include <QByteArray>
#include <QString>

namespace xml {

/// For the toolkit's readers of XML: the same letters as xml::Reader sees. Nothing of markup that declares entities, as they would put in what nobody
/// else sees, and of elements with thousands of attributes.
QString withoutEntities(const QByteArray &markup);

/// For whoever looks for elements by patterns: they would also fit in comments and the like, which no reader takes for markup.
QByteArray withoutComments(const QByteArray &markup);

}
