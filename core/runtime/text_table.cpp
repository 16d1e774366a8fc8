/*
 * Looks up translations by the bare words of a text, so that one line of the table serves its
 * variants. wordsOf reduces both the table's sources and the texts asked for to the same form;
 * translate then puts the blank, access key and ending back around what it found.
 */
#include "core/runtime/text_table.h"

#include <QFile>
#include <QRegularExpression>

namespace {

struct Words {
    QString text; ///< as it stands in the table
    QChar key; ///< to reach it with Alt
    QString end {}; ///< "...", ":" or " >>"
};

// "Save &As..." gives the text "save as", the key A and the end "...". "&&" is stepped over and
// stays as it is.
Words wordsOf(QString text)
{
    Words words { text.simplified(), {} };
    for (int at = text.indexOf('&'); at >= 0; at = text.indexOf('&', at + 1)) {
        const QChar next = text.size() > at + 1 ? text[at + 1] : QChar();
        if (next == '&')
            ++at;
        else if (next.isLetterOrNumber()) {
            words.key = next.toUpper();
            words.text = text.remove(at, 1).simplified();
            break;
        }
    }
    for (const QString &end : { QStringLiteral("..."), QStringLiteral("…"), QStringLiteral(":"), QStringLiteral(" >>") }) {
        // A text that is nothing but an ending keeps it, or no words would be left to look up.
        if (words.text.endsWith(end) && words.text.size() > end.size()) {
            words.end = end;
            words.text = words.text.left(words.text.size() - end.size()).trimmed();
            break;
        }
    }
    words.text = words.text.toLower();
    return words;
}

}

QString withoutAccessKey(QString text)
{
    static const QRegularExpression behind(QStringLiteral("\\(&\\w\\)"));
    // "&&" hides behind a control character while single "&" are removed, then returns as one: "A
    // && B" becomes "A & B".
    text.remove(behind).replace(QLatin1String("&&"), QLatin1String("\x1"));
    return text.remove(QLatin1Char('&')).replace(QLatin1Char('\x1'), QLatin1Char('&'));
}

TextTable::TextTable(const QString &path, QObject *parent, QString (*rewrite)(const QString &))
    : QTranslator(parent)
{
    QFile file(path);
    if (path.isEmpty() || !file.open(QIODevice::ReadOnly))
        return;
    const QString all = QString::fromUtf8(file.readAll());
    for (QString line : (rewrite ? rewrite(all) : all).split('\n')) {
        line.replace(QLatin1String("\\n"), QLatin1String("\n"));
        const int tab = line.indexOf('\t');
        // Without a third column the key ends in the tab. Lines with no tab or nothing before it
        // are skipped; of two with the same key the later one holds.
        if (tab > 0)
            m_texts.insert(wordsOf(line.left(tab)).text + '\t' + line.section('\t', 2), line.section('\t', 1, 1));
    }
}

QString TextTable::translate(const char *context, const char *source, const char *, int) const
{
    const Words words = wordsOf(QString::fromUtf8(source));
    const QString text = m_texts.value(words.text + '\t' + QString::fromUtf8(context), m_texts.value(words.text + '\t'));
    // A null text tells Qt that this table has no translation; it also keeps the look at the last
    // character below within bounds.
    if (text.isEmpty())
        return {};
    const bool isHan = text.at(text.size() - 1).script() == QChar::Script_Han;
    const QString end = isHan && words.end == QLatin1String(":") ? QStringLiteral("：") : words.end;
    const QString before = *source == ' ' && !text.startsWith(QLatin1Char(' ')) ? QStringLiteral(" ") : QString();
    return before + text + (words.key.isNull() ? QString() : QStringLiteral("(&%1)").arg(words.key)) + end;
}
