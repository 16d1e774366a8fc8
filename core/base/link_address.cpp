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

/// Mail programs get all of it as one list of names in quotes. Where addresses or texts could end theirs, the rest would attach files.
static QString partOfMail(const QString &encoded, bool isAddress)
{
    static const QRegularExpression ending(QStringLiteral("['\"\\\\\\x{0}-\\x{1F}]"));
    const QString plain = QUrl::fromPercentEncoding(encoded.toUtf8());
    return QString::fromLatin1(isAddress ? QUrl::toPercentEncoding(QString(plain).remove(ending), "@,;+") : QUrl::toPercentEncoding(plain));
}

QUrl plainMailLink(const QUrl &url)
{
    static const QStringList known { QStringLiteral("to"), QStringLiteral("cc"), QStringLiteral("subject"), QStringLiteral("body") };
    QUrlQuery query;
    for (const auto &item : QUrlQuery(url).queryItems(QUrl::FullyEncoded)) {
        if (known.contains(item.first.toLower()))
            query.addQueryItem(item.first, partOfMail(item.second, item.first.size() == 2)); // "to" and "cc"
    }
    QUrl plain(url);
    plain.setPath(partOfMail(url.path(QUrl::FullyEncoded), true), QUrl::StrictMode);
    plain.setFragment({});
    plain.setQuery(query.isEmpty() ? QString() : query.query(QUrl::FullyEncoded));
    return plain;
}

QString oneLineAddress(const QString &address)
{
    QString line;
    for (const QChar c : address) {
        const bool mayEndIt = c.category() == QChar::Other_Control || c == QChar::LineSeparator || c == QChar::ParagraphSeparator;
        line += mayEndIt ? QString::fromLatin1(QUrl::toPercentEncoding(c)) : QString(c);
    }
    return line;
}

bool meansSite(const QString &address)
{
    return address.startsWith(QLatin1String("www."), Qt::CaseInsensitive)
        || (QUrl::fromUserInput(address).host().contains(QLatin1Char('.')) && QMimeDatabase().suffixForFileName(address).isEmpty());
}

LinkWords linkWords(const QString &words, const QString &address)
{
    const auto compared = [](const QString &shown, const QString &real) {
        return shown.isEmpty() ? LinkWords::Free : real.contains(shown, Qt::CaseInsensitive) ? LinkWords::Address : LinkWords::OtherAddress;
    };
    const QString scheme = address.section(QLatin1Char(':'), 0, 0).toLower();
    if (scheme == QLatin1String("tel")) {
        const auto digitsOf = [](const QString &text) {
            QString digits;
            std::copy_if(text.begin(), text.end(), std::back_inserter(digits), [](QChar c) { return c.isDigit(); });
            return digits;
        };
        return compared(digitsOf(words), digitsOf(address));
    }
    static const QRegularExpression mail(QStringLiteral("(?<![^\\s@:/?<>(),;\"])[^\\s@:/?<>(),;\"]++@[\\w.-]*\\w"), QRegularExpression::UseUnicodePropertiesOption);
    if (scheme == QLatin1String("mailto"))
        return compared(mail.match(words).captured(), QUrl::fromPercentEncoding(address.toUtf8()));
    if (isFileLink(address))
        return LinkWords::Free;
    static const QRegularExpression host(QStringLiteral("(?:^|[\\s/(@])(?:www\\.)?((?:[\\w-]+\\.)+[a-z]{2,})(?=$|[\\s/?:,;).])"),
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    // Countries and kinds of files share many endings.
    static const QRegularExpression file(QStringLiteral("\\.(pdf|docx?|xlsx?|pp[st]x?|od[pst]|txt|csv|html?|zip|jpe?g|png|gif|svg|mp[34]|mov|avi)$"), QRegularExpression::CaseInsensitiveOption);
    for (QRegularExpressionMatchIterator all = host.globalMatch(words); all.hasNext();) {
        const QString site = all.next().captured(1);
        if (!file.match(site).hasMatch())
            return compared(site, QUrl(address).host());
    }
    return LinkWords::Free;
}

QString safeAddress(const QString &address)
{
    // Browsers overlook control characters and spaces in front, so they must not hide a scheme.
    QString clean;
    for (const QChar c : address) {
        if (c > QChar(' ') || (c == QLatin1Char(' ') && !clean.isEmpty()))
            clean += c;
    }
    const int colon = clean.indexOf(QLatin1Char(':'));
    const bool hasScheme = colon >= 0 && !clean.leftRef(colon).contains(QLatin1Char('/'))
        && !clean.leftRef(colon).contains(QLatin1Char('#')) && !clean.leftRef(colon).contains(QLatin1Char('?'));
    static const QStringList allowed { QStringLiteral("http"), QStringLiteral("https"), QStringLiteral("mailto"), QStringLiteral("ftp"),
        QStringLiteral("sftp"), QStringLiteral("tel"), QStringLiteral("sip"), QStringLiteral("skype"), QStringLiteral("onenote"), QStringLiteral("file") };
    if (!hasScheme || colon == 1) // of a disk: "C:\Plan.pptx"
        return clean;
    const QString scheme = clean.left(colon).toLower();
    return !allowed.contains(scheme) ? QString() : scheme == QLatin1String("mailto") ? plainMailLink(QUrl(clean)).toString(QUrl::FullyEncoded) : clean;
}

static const QLatin1String kExact("file://localhost/");

bool isFileLink(const QString &link)
{
    if (!isAddress(link))
        return true;
    const QString scheme = QUrl(link).scheme(); // empty for "a b://x/plan.png", whose file is looked for like that of any path
    return scheme.size() <= 1 || scheme == QLatin1String("file");
}

QString exactLink(const QString &path)
{
    QString whole = path;
    if (isAddress(path)) // "C:\\film.avi", also as "file:///C:/film.avi"
        whole.remove(QLatin1String("file:///")).replace(QLatin1Char('\\'), QLatin1Char('/'));
    if (!whole.startsWith(QLatin1Char('/')))
        whole.prepend(QLatin1Char('/'));
    const bool isEncoded = path.startsWith(QLatin1String("file:"));
    return kExact + QString::fromLatin1(QUrl::toPercentEncoding(whole.mid(1), isEncoded ? "/:$&'()+,;=@%" : "/:$&'()+,;=@"));
}

QString guessedLink(const QString &path)
{
    return exactLink(path.startsWith(QLatin1Char('/')) ? QLatin1String("/~/") + QDir::home().relativeFilePath(path) : path);
}

QString drawnName(const QString &link, const QByteArray &secret)
{
    constexpr int Length = 12;
    const QString path = pathOfLink(link), name = path.section(QRegularExpression(QStringLiteral("[/\\\\]")), -1), folder = path.chopped(name.size());
    const QByteArray code = QMessageAuthenticationCode::hash(folder.toUtf8(), secret, QCryptographicHash::Sha256).toHex().left(Length);
    return QStringLiteral("link-%1/%2").arg(QLatin1String(code), name);
}

bool isDrawnName(const QString &link)
{
    static const QRegularExpression drawn(QStringLiteral("^link-[0-9a-f]{12}/"));
    return link.contains(drawn);
}

bool isGuessedLink(const QString &link) { return link.startsWith(kExact + QLatin1String("~/")); }

bool isExactLink(const QString &link) { return link.startsWith(kExact); }

QString linkOfTarget(const QString &target) { return isExactLink(target) ? target : pathOfLink(target); }

QString changedTarget(const QString &target, const QString &type, const std::function<QString(const QString &)> &change)
{
    const int end = type.endsWith(QLatin1String("/oleObject")) ? target.indexOf(QLatin1Char('!')) : -1;
    const QString link = linkOfTarget(target.left(end)), now = change(link);
    return now == link ? target : linkToFile(now).replace(QLatin1Char('!'), QLatin1String("%21")) + (end < 0 ? QString() : target.mid(end));
}
