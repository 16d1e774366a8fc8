/*
 * Takes the web page out of a MIME mail and writes the pictures that came along into its text as
 * data addresses, so that it needs no other file. partsOf() splits the mail at its boundary and
 * decodes each part, reading the heads with header() and valueIn(). pageInMail() then takes the
 * first HTML part, lists the pictures under the names by which the page may call them, and
 * replaces quoted strings that match. Without a page the answer is empty.
 */
#include "modules/vynhtmlrw/page_in_mail.h"

#include "core/runtime/encoding.h"

#include <QHash>

#include <algorithm>
#include <vector>

namespace vynhtmlrw {

namespace {

// The first three are header values as they were written; the content is already decoded.
struct MailPart {
    QByteArray type, place, id, content;
};

// The name must be in small letters and the head must begin with a line feed, which callers add so
// that its first line is found too. simplified() turns the breaks of a value over several lines
// into single spaces.
QByteArray header(const QByteArray &head, const char *name)
{
    const QByteArray lower = head.toLower(), wanted = QByteArray("\n") + name + ':';
    const int at = lower.indexOf(wanted);
    if (at < 0)
        return {};
    int end = head.indexOf('\n', at + 1);
    while (end > 0 && end + 1 < head.size() && (head[end + 1] == ' ' || head[end + 1] == '\t')) // goes on in the next line
        end = head.indexOf('\n', end + 1);
    return head.mid(at + wanted.size(), end < 0 ? -1 : end - at - wanted.size()).simplified();
}

// A quoted value ends at the next quote, so "a;b" stays whole; one without quotes ends at the
// semicolon.
QByteArray valueIn(const QByteArray &header, const char *name)
{
    const int at = header.toLower().indexOf(QByteArray(name) + '=');
    if (at < 0)
        return {};
    QByteArray value = header.mid(at + int(strlen(name)) + 1);
    const bool isQuoted = value.startsWith('"');
    value = isQuoted ? value.mid(1) : value;
    const int end = value.indexOf(isQuoted ? '"' : ';');
    return end < 0 ? value : value.left(end);
}

QByteArray quotedPrintable(const QByteArray &text)
{
    QByteArray out;
    for (int i = 0; i < text.size(); ++i) {
        if (text[i] != '=') {
            out += text[i];
        } else if (i + 1 < text.size() && (text[i + 1] == '\n' || text[i + 1] == '\r')) {
            // The loop adds one more, which steps over the last character of the line break.
            i += text[i + 1] == '\r' ? 2 : 1; // the line goes on
        } else {
            // "a=3Db" becomes "a=b".
            out += QByteArray::fromHex(text.mid(i + 1, 2));
            i += 2;
        }
    }
    return out;
}

std::vector<MailPart> partsOf(const QByteArray &mail)
{
    // Finds the first blank line with either kind of line ending, and its length, so that the
    // content can begin right behind it. The position is -1 when there is none.
    const auto headEnd = [](const QByteArray &part) {
        const int windows = part.indexOf("\r\n\r\n"), plain = part.indexOf("\n\n");
        return windows >= 0 && (plain < 0 || windows < plain) ? std::pair { windows, 4 } : std::pair { plain, 2 };
    };
    std::vector<MailPart> parts;
    const auto [end, gap] = headEnd(mail);
    const QByteArray boundary = valueIn(header('\n' + mail.left(end), "content-type"), "boundary");
    if (end < 0 || boundary.isEmpty())
        return parts;
    const QByteArray line = "--" + boundary;
    constexpr size_t Most = 10000;
    // Searching from the end of the head passes over the boundary's own declaration there.
    for (int at = mail.indexOf(line, end); at >= 0 && parts.size() < Most;) {
        const int next = mail.indexOf(line, at + line.size());
        const QByteArray part = mail.mid(at + line.size(), next < 0 ? -1 : next - at - line.size());
        at = next;
        const auto [headSize, blank] = headEnd(part);
        // Drops what has no head, such as the two hyphens after the closing boundary. The search
        // position has already moved on.
        if (headSize < 0)
            continue;
        const QByteArray head = '\n' + part.left(headSize + 1), coding = header(head, "content-transfer-encoding").toLower();
        const QByteArray content = part.mid(headSize + blank);
        parts.push_back({ header(head, "content-type"), header(head, "content-location"), header(head, "content-id"),
            coding == "base64" ? QByteArray::fromBase64(content) : coding == "quoted-printable" ? quotedPrintable(content) : content });
    }
    return parts;
}

}

QString pageInMail(const QByteArray &mail)
{
    const std::vector<MailPart> parts = partsOf(mail);
    const auto page = std::find_if(parts.begin(), parts.end(), [](const MailPart &part) { return part.type.startsWith("text/html"); });
    if (page == parts.end())
        return {};
    QHash<QString, const MailPart *> pictures; ///< by what the page calls them
    const QByteArray folder = page->place.left(page->place.lastIndexOf('/') + 1);
    for (const MailPart &part : parts) {
        if (!part.type.startsWith("image/"))
            continue;
        // An id "<a@b>" is called "cid:a@b" in the page.
        const QByteArray id = part.id.isEmpty() ? QByteArray() : "cid:" + part.id.mid(1, part.id.size() - 2);
        const QByteArray inFolder = !folder.isEmpty() && part.place.startsWith(folder) ? part.place.mid(folder.size()) : QByteArray();
        for (const QByteArray &name : { part.place, inFolder, id }) {
            if (const QString known = QString::fromUtf8(name); !known.isEmpty() && !pictures.contains(known))
                pictures.insert(known, &part);
        }
    }
    const QString text = textOfWebPage(page->content, valueIn(page->type, "charset"));
    const qint64 most = qint64(mail.size()) + (64 << 20); // a page may show one picture a hundred thousand times
    QString whole;
    int done = 0;
    // A quote that opens no known name moves the search on by one character only, so an apostrophe
    // in the text can't hide a picture's address behind it.
    for (int at = 0; at < text.size(); ++at) {
        const int end = text[at] == QLatin1Char('"') || text[at] == QLatin1Char('\'') ? text.indexOf(text[at], at + 1) : -1;
        const MailPart *const part = end < 0 ? nullptr : pictures.value(text.mid(at + 1, end - at - 1));
        // A picture that would exceed the limit keeps its address as it was; 4 / 3 is what Base64
        // adds.
        if (!part || whole.size() + text.size() - done + qint64(part->content.size()) * 4 / 3 > most)
            continue;
        whole += text.midRef(done, at - done) + QLatin1String("\"data:") + QLatin1String(part->type.left(part->type.indexOf(';')).simplified())
            + QLatin1String(";base64,") + QLatin1String(part->content.toBase64()) + QLatin1Char('"');
        // What lies before this is copied already; the rest of the text follows with the next
        // picture or at the end.
        done = end + 1;
        at = end;
    }
    return whole + text.midRef(done);
}

}
