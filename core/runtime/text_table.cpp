#include "core/runtime/text_table.h"

#include <QFile>

TextTable::TextTable(const QString &path, QObject *parent)
    : QTranslator(parent)
{
    QFile file(path);
    if (path.isEmpty() || !file.open(QIODevice::ReadOnly))
        return;
    for (QByteArray line : file.readAll().split('\n')) {
        line.replace("\\n", "\n");
        const int tab = line.indexOf('\t');
        if (tab > 0)
            m_texts.insert(line.left(tab), QString::fromUtf8(line.mid(tab + 1)));
    }
}

QString TextTable::translate(const char *, const char *source, const char *, int) const
{
    return source ? m_texts.value(QByteArray::fromRawData(source, int(qstrlen(source)))) : QString();
}
