#include "core/markup/entities.h"

#include "core/markup/xml_reader.h"

QString xml::withoutEntities(const QByteArray &markup)
{
    const QString text = QString::fromUtf8(Reader(markup).document());
    return text.contains(QLatin1String("<!ENTITY")) ? QString() : text;
}
