#include "vyn/io/html/drawings.h"

#include <QHash>
#include <QRegularExpression>
#include <QSet>

/// Behind the element that begins at `open`, which may hold others of its name.
static int endOfElement(const QString &markup, int open)
{
    int behindName = open + 1;
    while (behindName < markup.size() && markup[behindName].isLetterOrNumber())
        ++behindName;
    const QString start = markup.mid(open, behindName - open), end = QLatin1String("</") + start.midRef(1);
    int at = markup.indexOf('>', open);
    if (at < 0 || markup[at - 1] == '/')
        return at < 0 ? markup.size() : at + 1;
    for (int depth = 1; depth > 0;) {
        const int next = markup.indexOf(end, at, Qt::CaseInsensitive), inner = markup.indexOf(start, at, Qt::CaseInsensitive);
        if (next < 0)
            return markup.size();
        const bool isInner = inner >= 0 && inner < next;
        at = (isInner ? inner : next) + start.size();
        const int behind = isInner ? markup.indexOf('>', at) : -1;
        if (behind < 0 || markup[behind - 1] != '/')
            depth += isInner ? 1 : -1;
    }
    const int close = markup.indexOf('>', at);
    return close < 0 ? markup.size() : close + 1;
}

/// Pages define once what several drawings use.
static QString definitionsFor(const QString &drawing, const QString &markup)
{
    constexpr int Most = 200;
    int left = 64 << 20; // each may hold all the others
    static const QRegularExpression use(QStringLiteral("(?:href\\s*=\\s*[\"']|url\\()#([\\w-]+)"));
    QString definitions;
    QSet<QString> known;
    const auto collect = [&](const QString &from) {
        QStringList added;
        for (auto found = use.globalMatch(from); found.hasNext() && known.size() < Most;) {
            const QString name = found.next().captured(1), id = QStringLiteral(" id=\"%1\"").arg(name);
            if (known.contains(name))
                continue;
            known.insert(name);
            const int at = drawing.contains(id) ? -1 : markup.indexOf(id);
            const int open = at < 0 ? -1 : markup.lastIndexOf('<', at);
            if (open < 0 || left <= 0)
                continue;
            added.append(markup.mid(open, endOfElement(markup, open) - open));
            left -= added.last().size();
        }
        definitions += added.join(QString());
        return added.join(QString());
    };
    for (QString next = collect(drawing); !next.isEmpty();)
        next = collect(next);
    return definitions.isEmpty() ? QString() : "<defs>" + definitions + "</defs>";
}

QString drawingAsPicture(const QString &markup, int open, const std::function<QByteArray(const QString &)> &pictureAt, int *end)
{
    constexpr double Smallest = 48; // pixels; what is smaller stands for a word
    *end = endOfElement(markup, open);
    QString drawing = markup.mid(open, *end - open);
    int inside = drawing.indexOf('>') + 1;
    const QString start = drawing.left(inside);
    static const QRegularExpression width(QStringLiteral("\\swidth\\s*=\\s*[\"']?([\\d.]+)(?:px)?[\"'\\s>]")),
        box(QStringLiteral("\\sviewBox\\s*=\\s*[\"'][\\d.-]+[\\s,]+[\\d.-]+[\\s,]+([\\d.]+)"), QRegularExpression::CaseInsensitiveOption),
        hidden(QStringLiteral("display\\s*:\\s*none|aria-hidden\\s*=\\s*[\"']?true"), QRegularExpression::CaseInsensitiveOption),
        address(QStringLiteral("(<image\\b[^>]*?\\shref\\s*=\\s*|<image\\b[^>]*?xlink:href\\s*=\\s*)\"([^\"#][^\"]*)\""));
    const QRegularExpressionMatch said = width.match(start), drawn = box.match(start);
    const double size = (said.hasMatch() ? said : drawn).captured(1).toDouble();
    if (size < Smallest || hidden.match(start).hasMatch() || !drawing.endsWith('>') || start.endsWith(QLatin1String("/>")))
        return {};
    drawing.insert(inside, definitionsFor(drawing, markup));
    for (const auto &[prefix, name] : { std::pair { "xmlns=", "http://www.w3.org/2000/svg" }, { "xmlns:xlink=", "http://www.w3.org/1999/xlink" } }) {
        if (!start.contains(QLatin1String(prefix)))
            drawing.insert(4, QStringLiteral(" %1\"%2\"").arg(QLatin1String(prefix), QLatin1String(name)));
    }
    // Ours name each picture once. Others may show a large one a hundred thousand times.
    qint64 room = 64 << 20, roomAgain = 8 << 20;
    QHash<QString, QByteArray> known;
    QString filled;
    int done = 0;
    for (auto pictures = address.globalMatch(drawing); pictures.hasNext();) {
        const QRegularExpressionMatch picture = pictures.next();
        const QString where = picture.captured(2);
        if (where.startsWith(QLatin1String("data:")))
            continue;
        const bool isAgain = known.contains(where);
        const QByteArray bytes = isAgain ? known[where] : known[where] = pictureAt(where);
        qint64 &left = isAgain ? roomAgain : room;
        if (bytes.isEmpty() || bytes.size() > left)
            continue;
        left -= bytes.size();
        filled += drawing.midRef(done, picture.capturedStart(2) - done) + QLatin1String("data:image/png;base64,") + QLatin1String(bytes.toBase64()); // the kind shows in the bytes
        done = picture.capturedEnd(2);
    }
    drawing = filled + drawing.midRef(done);
    drawing.replace(QLatin1String("&nbsp;"), QLatin1String("&#160;"));
    return "<img src=\"data:image/svg+xml;base64," + drawing.toUtf8().toBase64() + "\">";
}
