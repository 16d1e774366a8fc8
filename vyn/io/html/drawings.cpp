/*
 * Turns a drawing that stands in a page's markup into one self-contained img element, by searching
 * the text rather than parsing it. asPicture() cuts the element out, turns down small or hidden
 * ones, puts in what definitionsFor() gathers from elsewhere on the page and replaces picture
 * addresses with their bytes. The index m_places is built when a drawing first refers to something
 * and then serves later drawings of the same page. Its positions are offsets into m_markup, which
 * is const, so they stay valid.
 */
#include "vyn/io/html/drawings.h"

#include <QRegularExpression>
#include <QSet>

#include <algorithm>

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
    // Each search goes on where the last one ended, as a page may hold a million elements.
    for (int depth = 1, next = -1, tagEnd = -1; depth > 0;) {
        next = next < at ? markup.indexOf(end, at, Qt::CaseInsensitive) : next;
        if (next < 0)
            return markup.size();
        const int inner = markup.midRef(at, next - at).indexOf(start, 0, Qt::CaseInsensitive);
        const bool isInner = inner >= 0;
        at = (isInner ? at + inner : next) + start.size();
        // An inner "<g/>" opens nothing and must not count. In "<g><g/></g>" it leaves depth at 1,
        // then "</g>" takes it to 0 and the result is 11, the full length.
        if (isInner && tagEnd < at)
            tagEnd = int(std::find(markup.begin() + at, markup.end(), QLatin1Char('>')) - markup.begin());
        if (!isInner || markup[tagEnd - 1] != '/')
            depth += isInner ? 1 : -1;
    }
    const int close = markup.indexOf('>', at);
    return close < 0 ? markup.size() : close + 1;
}

/// Where the elements begin that have an id.
static QHash<QString, int> placesOfNames(const QString &markup)
{
    static const QString sign = QStringLiteral(" id=\"");
    QHash<QString, int> places;
    // Both searches move forwards, so `open` is the last '<' before each id. It stays -1 if none
    // came before, which definitionsFor() takes as not found.
    int open = -1, next = markup.indexOf('<');
    for (int at = 0; (at = markup.indexOf(sign, at)) >= 0;) {
        for (; next >= 0 && next < at; next = markup.indexOf('<', next + 1))
            open = next;
        at += sign.size();
        const QString name = markup.mid(at, std::max(0, markup.indexOf('"', at) - at));
        if (!places.contains(name)) // the first one counts
            places.insert(name, open);
    }
    return places;
}

/// Pages define once what several drawings use.
QString PageDrawings::definitionsFor(const QString &drawing)
{
    constexpr int Most = 200;
    int left = m_most; // each may hold all the others
    static const QRegularExpression use(QStringLiteral("(?:href\\s*=\\s*[\"']|url\\()#([\\w-]+)"));
    const QHash<QString, int> own = placesOfNames(drawing);
    QString definitions;
    QSet<QString> known;
    // Adds what `from` refers to and returns just the added text, which the loop below searches in
    // turn, as one definition may refer to another.
    const auto collect = [&](const QString &from) {
        QStringList added;
        for (auto found = use.globalMatch(from); found.hasNext() && known.size() < Most;) {
            const QString name = found.next().captured(1);
            if (known.contains(name))
                continue;
            known.insert(name);
            if (!m_places)
                m_places = placesOfNames(m_markup);
            const int open = own.contains(name) ? -1 : m_places->value(name, -1);
            if (open < 0 || left <= 0)
                continue;
            const int size = endOfElement(m_markup, open) - open;
            // The first element that doesn't fit makes `left` negative, which shuts out later ones
            // too, even small ones: with 1000 left, 700 goes in, then 400 gives -100.
            left -= size;
            if (left >= 0)
                added.append(m_markup.mid(open, size));
        }
        definitions += added.join(QString());
        return added.join(QString());
    };
    // Ends even if elements refer to each other in a circle, as a name in `known` isn't collected
    // again.
    for (QString next = collect(drawing); !next.isEmpty();)
        next = collect(next);
    return definitions.isEmpty() ? QString() : "<defs>" + definitions + "</defs>";
}

QString PageDrawings::asPicture(int open, const std::function<QByteArray(const QString &)> &pictureAt, int *end)
{
    constexpr double Smallest = 48; // pixels; what is smaller stands for a word
    *end = endOfElement(m_markup, open);
    QString drawing = m_markup.mid(open, *end - open);
    int inside = drawing.indexOf('>') + 1;
    const QString start = drawing.left(inside);
    // A width in percent doesn't match, so the third number of the viewBox decides: width="100%"
    // viewBox="0 0 640 480" counts as 640. Without either the size is 0, which is too small.
    static const QRegularExpression width(QStringLiteral("\\swidth\\s*=\\s*[\"']?([\\d.]+)(?:px)?[\"'\\s>]")),
        box(QStringLiteral("\\sviewBox\\s*=\\s*[\"'][\\d.-]+[\\s,]+[\\d.-]+[\\s,]+([\\d.]+)"), QRegularExpression::CaseInsensitiveOption),
        hidden(QStringLiteral("display\\s*:\\s*none|aria-hidden\\s*=\\s*[\"']?true"), QRegularExpression::CaseInsensitiveOption),
        address(QStringLiteral("(<image\\b[^>]*?\\shref\\s*=\\s*|<image\\b[^>]*?xlink:href\\s*=\\s*)\"([^\"#][^\"]*)\""));
    const QRegularExpressionMatch said = width.match(start), drawn = box.match(start);
    const double size = (said.hasMatch() ? said : drawn).captured(1).toDouble();
    if (size < Smallest || hidden.match(start).hasMatch() || !drawing.endsWith('>') || start.endsWith(QLatin1String("/>")))
        return {};
    drawing.insert(inside, definitionsFor(drawing));
    // Inserted at 4, right behind "<svg". HTML may leave the namespaces out, but SVG as a document
    // of its own needs them.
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
        // Must be asked before the next line, which enters the address. Empty answers are kept
        // too, so a failing address is asked for once.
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
    // XML doesn't know this HTML entity, and a strict reader would refuse the whole drawing.
    drawing.replace(QLatin1String("&nbsp;"), QLatin1String("&#160;"));
    return "<img src=\"data:image/svg+xml;base64," + drawing.toUtf8().toBase64() + "\">";
}
