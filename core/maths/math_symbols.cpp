/*
 * Turns line-based UTF-8 resource files into the symbol table and the template galleries. One
 * reader strips blank and comment lines, and two parsers start a new group at each bracketed
 * heading. Each public accessor parses its file on the first call and then returns the same static
 * object.
 */
#include "core/maths/math_symbols.h"

#include "core/runtime/dirs.h"

#include <QFile>
#include <QTextStream>

namespace omath {

static QStringList readLines(const QString &name)
{
    QFile file(zrt::i18n::requireFile(QStringLiteral("maths/") + name));
    if (!file.open(QIODevice::ReadOnly))
        return {};
    QStringList out;
    for (const QString &line : QString::fromUtf8(file.readAll()).split(QLatin1Char('\n'))) {
        // Only a '#' in the first column marks a comment, so a symbol line for that sign must be
        // written as U+23.
        if (!line.trimmed().isEmpty() && !line.startsWith(QLatin1Char('#')))
            out.append(line);
    }
    return out;
}

const SymbolTable &symbolTable()
{
    static const SymbolTable table = [] {
        SymbolTable out;
        for (const QString &line : readLines(QStringLiteral("symbols.txt"))) {
            if (line.startsWith(QLatin1Char('['))) {
                out.groups.append({ line.mid(1, line.indexOf(QLatin1Char(']')) - 1), {} });
                continue;
            }
            const QStringList words = line.split(QLatin1Char(' '), Qt::SkipEmptyParts);
            bool isCode = false;
            // "U+3B1 alpha" gives 0x3B1; without a valid code the first code point of the word is
            // taken, surrogate pairs included.
            const uint32_t code = words.first().startsWith(QLatin1String("U+")) ? words.first().mid(2).toUInt(&isCode, 16) : 0;
            const uint32_t character = isCode ? code : words.first().toUcs4().value(0);
            for (int i = 1; i < words.size(); ++i)
                out.names.insert(words[i], character);
            // All names lead to the character, but only the first leads back.
            if (words.size() > 1)
                out.nameOf.insert(character, words[1]);
            // Characters given by code can be typed by name but join no group.
            if (!out.groups.isEmpty() && !isCode)
                out.groups.last().characters.append(character);
        }
        return out;
    }();
    return table;
}

static QVector<TemplateGroup> readTemplates(const QString &name)
{
    QVector<TemplateGroup> out;
    for (const QString &line : readLines(name)) {
        if (line.startsWith(QLatin1Char('['))) {
            const QString title = line.mid(1, line.indexOf(QLatin1Char(']')) - 1);
            out.append({ title.section(QLatin1Char('|'), 0, 0), title.section(QLatin1Char('|'), 1), {} });
        } else if (!out.isEmpty()) {
            // Only the first bar splits, so "Absolute | |x|" yields the line "|x|".
            out.last().templates.append({ line.section(QLatin1Char('|'), 0, 0).trimmed(), line.section(QLatin1Char('|'), 1).trimmed() });
        }
    }
    return out;
}

const QVector<TemplateGroup> &structureTemplates()
{
    static const QVector<TemplateGroup> groups = readTemplates(QStringLiteral("structures.txt"));
    return groups;
}

const QVector<TemplateGroup> &equationTemplates()
{
    static const QVector<TemplateGroup> groups = readTemplates(QStringLiteral("equations.txt"));
    return groups;
}

}
