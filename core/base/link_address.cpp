/*
 * Sorts links into files, sites, mails and calls by their text, and rewrites them to be shown,
 * stored or followed. addressAfter asks leadsOut and linkWords what the words showed before it
 * changes an address, and safeAddress hands mail links on to plainMailLink. Links to one very file
 * begin with a fixed prefix, which exactLink writes and isExactLink looks for; guessedLink puts
 * "/~/" behind it in place of the home folder. Between calls nothing is kept but constant patterns
 * and lists.
 */
#include "core/base/link_address.h"

#include "core/base/files.h"

#include <QCryptographicHash>
#include <QDir>
#include <QMessageAuthenticationCode>
#include <QMimeDatabase>
#include <QRegularExpression>
#include <QStringList>
#include <QUrlQuery>

#include <algorithm>
#include <iterator>

/// Mail programs get all of it as one list of names in quotes, "to='ann@firm.example',subject=Offer". Where addresses could end theirs, the rest would
/// attach files. Some get them decoded, so that no code helps; but nothing is attached without another "=", and O'Neil's has none.
static QString mailAddresses(const QString &encoded, bool mayAttach)
{
    // Quotes, backslashes and control characters. They are removed after decoding, so "a%22b"
    // becomes "ab" just as a bare quote would vanish.
    static const QRegularExpression ending(QStringLiteral("[\"\\\\\\x{0}-\\x{1F}]"));
    QString plain = QUrl::fromPercentEncoding(encoded.toUtf8()).remove(ending);
    if (mayAttach)
        plain.remove(QLatin1Char('\''));
    // "=" is not among the characters left bare, so it leaves here as "%3D".
    return QString::fromLatin1(QUrl::toPercentEncoding(plain, "@,;+"));
}

QUrl plainMailLink(const QUrl &url)
{
    // Items with other names are dropped below, "attach" as well as "bcc". Names are compared in
    // lower case but passed on as they were written.
    static const QStringList addresses { QStringLiteral("to"), QStringLiteral("cc") }, texts { QStringLiteral("subject"), QStringLiteral("body") };
    // Kept encoded, so that "%26" within a subject isn't taken for the "&" between two items.
    const auto items = QUrlQuery(url).queryItems(QUrl::FullyEncoded);
    const auto names = [](const QString &encoded) { return QUrl::fromPercentEncoding(encoded.toUtf8()).contains(QLatin1Char('=')); };
    // One "=" in the path, a "to" or a "cc" costs all the addresses their apostrophes, since the
    // mail program gets them in one list. Subject and body don't count.
    const bool mayAttach = names(url.path(QUrl::FullyEncoded))
        || std::any_of(items.begin(), items.end(), [&](const auto &item) { return addresses.contains(item.first.toLower()) && names(item.second); });
    QUrlQuery query;
    for (const auto &item : items) {
        if (addresses.contains(item.first.toLower()))
            query.addQueryItem(item.first, mailAddresses(item.second, mayAttach));
        else if (texts.contains(item.first.toLower()))
            query.addQueryItem(item.first, QString::fromLatin1(QUrl::toPercentEncoding(QUrl::fromPercentEncoding(item.second.toUtf8()))));
    }
    QUrl plain(url);
    // The path is encoded already: the default mode would take it for plain text and turn "%20"
    // into "%2520".
    plain.setPath(mailAddresses(url.path(QUrl::FullyEncoded), mayAttach), QUrl::StrictMode);
    plain.setFragment({});
    // A null query takes the "?" away too; an empty one would leave it at the end.
    plain.setQuery(query.isEmpty() ? QString() : query.query(QUrl::FullyEncoded));
    return plain;
}

QString oneLineAddress(const QString &address)
{
    QString line;
    for (const QChar c : address) {
        // The two separators have categories of their own, so the test for control characters
        // misses them. "a", a line feed and "b" become "a%0Ab".
        const bool mayEndIt = c.category() == QChar::Other_Control || c == QChar::LineSeparator || c == QChar::ParagraphSeparator;
        line += mayEndIt ? QString::fromLatin1(QUrl::toPercentEncoding(c)) : QString(c);
    }
    return line;
}

bool meansSite(const QString &address)
{
    if (address.startsWith(QLatin1String("www."), Qt::CaseInsensitive))
        return true;
    // Without a dot in its host, as in "report", it can't be told from a plain name and counts as
    // no site.
    if (!QUrl::fromUserInput(address).host().contains(QLatin1Char('.')))
        return false;
    constexpr int Deepest = 4; // others write a file's dot in codes within codes
    QString plain = address;
    // Reads the address as it stands and then after each of four decodings. "a%252Epptx" becomes
    // "a%2Epptx", then "a.pptx", whose ending is known.
    for (int i = 0; i <= Deepest; ++i) {
        if (!QMimeDatabase().suffixForFileName(plain).isEmpty()) // "100%.pptx" loses its own once it is read as a code
            return false;
        plain = QUrl::fromPercentEncoding(plain.toUtf8());
    }
    return true;
}

static QString digitsOf(const QString &text)
{
    // Makes numbers comparable however they are spaced: "+49 30 123" and "tel:+4930123" both give
    // "4930123".
    QString digits;
    std::copy_if(text.begin(), text.end(), std::back_inserter(digits), [](QChar c) { return c.isDigit(); });
    return digits;
}

LinkWords linkWords(const QString &words, const QString &address)
{
    const auto compared = [](const QString &shown, const QString &real, const QString &said) {
        const LinkWords::Kind kind = real.contains(shown, Qt::CaseInsensitive) ? LinkWords::Address : LinkWords::OtherAddress;
        return shown.isEmpty() ? LinkWords() : LinkWords { kind, said };
    };
    const QString scheme = address.section(QLatin1Char(':'), 0, 0).toLower();
    if (scheme == QLatin1String("tel"))
        return compared(digitsOf(words), digitsOf(address), digitsOf(words));
    // A name may begin only at the start of the text or behind one of the listed characters, and
    // "++" never gives letters back. So a long word is read once, not again from each of its
    // letters.
    static const QRegularExpression mail(QStringLiteral("(?<![^\\s@:/?<>(),;\"])[^\\s@:/?<>(),;\"]++@[\\w.-]*\\w"), QRegularExpression::UseUnicodePropertiesOption);
    if (scheme == QLatin1String("mailto")) {
        const QString said = mail.match(words).captured();
        return compared(said, QUrl::fromPercentEncoding(address.toUtf8()), said);
    }
    if (isFileLink(address))
        return {};
    static const QRegularExpression host(QStringLiteral("(?:^|[\\s/(@])(?:www\\.)?(((?:[\\w-]+\\.)+[a-z]{2,})(?=$|[\\s/?:,;).])(?:[/?:]\\S*[\\w/])?)"),
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    // Countries and kinds of files share many endings.
    static const QRegularExpression file(QStringLiteral("\\.(pdf|docx?|xlsx?|pp[st]x?|od[pst]|txt|csv|html?|zip|jpe?g|png|gif|svg|mp[34]|mov|avi)$"), QRegularExpression::CaseInsensitiveOption);
    // The first host that doesn't end like a file decides, and later ones aren't looked at. "Read
    // report.pdf" has none and stays Free.
    for (QRegularExpressionMatchIterator all = host.globalMatch(words); all.hasNext();) {
        const QRegularExpressionMatch site = all.next();
        if (!file.match(site.captured(2)).hasMatch())
            return compared(site.captured(2), QUrl(address).host(), site.captured(1));
    }
    return {};
}

QString addressAfter(const QString &address, const QString &before, const QString &words)
{
    // For files the whole text counts as the name, since linkWords says nothing about them.
    const auto saidIn = [&address](const QString &text) { return leadsOut(address) ? linkWords(text, address).said : text.trimmed(); };
    const auto changed = [&address](const QString &old, const QString &now) {
        const int at = old.isEmpty() || now.isEmpty() ? -1 : address.indexOf(old, 0, Qt::CaseInsensitive);
        // Only all of it: others have no page called as the last client's.
        static const QRegularExpression scheme(QStringLiteral("^((https?://)?(www\\.)?|mailto:|tel:\\+?)$"), QRegularExpression::CaseInsensitiveOption), rest(QStringLiteral("^(/?$|\\?)"));
        const QString after = address.mid(at + old.size());
        return at >= 0 && scheme.match(address.left(at)).hasMatch() && rest.match(after).hasMatch() ? address.left(at) + now + after : address;
    };
    const QString said = saidIn(words), all = words.trimmed();
    // Where nothing else stands there, "http://" and "www." may have changed.
    const bool isAlone = (!said.isEmpty() || all.contains(QLatin1String("://"))) && std::none_of(all.begin(), all.end(), [](QChar c) { return c.isSpace(); });
    const QString whole = isAlone ? changed(before.trimmed(), all) : address;
    return whole == address ? changed(saidIn(before), said) : whole;
}

QString safeAddress(const QString &address)
{
    // Browsers overlook control characters and spaces in front, so they must not hide a scheme.
    QString clean;
    for (const QChar c : address) {
        // Control characters go wherever they stand, spaces only in front: names of files may
        // contain them.
        if (c > QChar(' ') || (c == QLatin1Char(' ') && !clean.isEmpty()))
            clean += c;
    }
    // A colon behind a slash, "#" or "?" belongs to the path or what follows it: "notes/a:b" has
    // no scheme.
    const int colon = clean.indexOf(QLatin1Char(':'));
    const bool hasScheme = colon >= 0 && !clean.leftRef(colon).contains(QLatin1Char('/'))
        && !clean.leftRef(colon).contains(QLatin1Char('#')) && !clean.leftRef(colon).contains(QLatin1Char('?'));
    static const QStringList allowed { QStringLiteral("http"), QStringLiteral("https"), QStringLiteral("mailto"), QStringLiteral("ftp"),
        QStringLiteral("sftp"), QStringLiteral("tel"), QStringLiteral("sip"), QStringLiteral("skype"), QStringLiteral("onenote"), QStringLiteral("file") };
    if (!hasScheme || colon == 1) // of a disk: "C:\Plan.pptx"
        return clean;
    // Lower case for the list, so "HTTP:" passes as "http:" does. A scheme that isn't listed makes
    // the whole address empty.
    const QString scheme = clean.left(colon).toLower();
    return !allowed.contains(scheme) ? QString() : scheme == QLatin1String("mailto") ? plainMailLink(QUrl(clean)).toString(QUrl::FullyEncoded) : clean;
}

static const QLatin1String kExact("file://localhost/");

bool isFileLink(const QString &link)
{
    if (!isAddress(link))
        return true;
    const QString scheme = QUrl(link).scheme(); // empty for "a b://x/plan.png", whose file is looked for like that of any path
    // A scheme of one letter is a disk, as in "C:/film.avi".
    return scheme.size() <= 1 || scheme == QLatin1String("file");
}

bool leadsOut(const QString &address)
{
    // These count as leading out whatever isFileLink says of them.
    static const QRegularExpression call(QStringLiteral("^(mailto|tel|sip|skype):"), QRegularExpression::CaseInsensitiveOption);
    return !address.isEmpty() && (!isFileLink(address) || call.match(address).hasMatch());
}

bool showsWhereItLeads(const QString &type)
{
    static const QRegularExpression seen(QStringLiteral("/(hyperlink|oleObject|video|audio|media)$"));
    return type.contains(seen);
}

QString exactLink(const QString &path)
{
    QString whole = path;
    if (isAddress(path)) // "C:\\film.avi", also as "file:///C:/film.avi"
        whole.remove(QLatin1String("file:///")).replace(QLatin1Char('\\'), QLatin1Char('/'));
    if (!whole.startsWith(QLatin1Char('/')))
        whole.prepend(QLatin1Char('/'));
    // Codes of a "file:" address must stay as they are, or "%20" would become "%2520". In a plain
    // path "%" is a character of the name: "/100%.pptx" ends in "100%25.pptx".
    const bool isEncoded = path.startsWith(QLatin1String("file:"));
    return kExact + QString::fromLatin1(QUrl::toPercentEncoding(whole.mid(1), isEncoded ? "/:$&'()+,;=@%" : "/:$&'()+,;=@"));
}

QString guessedLink(const QString &path)
{
    // With "/home/ann" as home, "/home/ann/plan.pptx" becomes "/~/plan.pptx". Paths that don't
    // begin with a slash, such as those with a disk, go on unchanged.
    return exactLink(path.startsWith(QLatin1Char('/')) ? QLatin1String("/~/") + QDir::home().relativeFilePath(path) : path);
}

QString drawnName(const QString &link, const QByteArray &secret)
{
    constexpr int Length = 12;
    // The folder keeps its last separator, and slashes of both kinds divide. Only the folder goes
    // into the code, so files of one folder share it and keep their own names.
    const QString path = pathOfLink(link), name = path.section(QRegularExpression(QStringLiteral("[/\\\\]")), -1), folder = path.chopped(name.size());
    const QByteArray code = QMessageAuthenticationCode::hash(folder.toUtf8(), secret, QCryptographicHash::Sha256).toHex().left(Length);
    return QStringLiteral("link-%1/%2").arg(QLatin1String(code), name);
}

bool isDrawnName(const QString &link)
{
    // The 12 must agree with Length in drawnName, or names drawn there aren't recognized here.
    static const QRegularExpression drawn(QStringLiteral("^link-[0-9a-f]{12}/"));
    return link.contains(drawn);
}

bool isRelativeLink(const QString &address) { return QUrl(address).isRelative() && QDir::isRelativePath(address); }

bool isGuessedLink(const QString &link) { return isExactLink(link) && QUrl(link).path().startsWith(QLatin1String("/~/")); }

bool isExactLink(const QString &link) { return link.startsWith(kExact); }

QString linkOfTarget(const QString &target) { return isExactLink(target) ? target : pathOfLink(target); }

QString changedTarget(const QString &target, const QString &type, const std::function<QString(const QString &)> &change)
{
    // In "Book.xlsx!Sheet1" the link ends at the first "!". With -1, left() returns the whole
    // target.
    const int end = type.endsWith(QLatin1String("/oleObject")) ? target.indexOf(QLatin1Char('!')) : -1;
    const QString link = linkOfTarget(target.left(end)), now = change(link);
    // An unchanged link gives back the target exactly as it was written. In a new one "!" becomes
    // "%21", so that the first bare "!" still divides the file from its part.
    return now == link ? target : linkToFile(now).replace(QLatin1Char('!'), QLatin1String("%21")) + (end < 0 ? QString() : target.mid(end));
}
