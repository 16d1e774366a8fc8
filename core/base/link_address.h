#pragma once
// Addresses that documents bring, and that people click.
#include <QString>
#include <QUrl>

#include <functional>

/// A mail link with what people see of it in the mail program; nothing that attaches files.
QUrl plainMailLink(const QUrl &url);
/// With codes for line breaks and other control characters: pasted into a terminal, what stands behind them would run.
QString oneLineAddress(const QString &address);
/// "www.example.org" is meant for the web, "report.pdf" is a lost file.
bool meansSite(const QString &address);
/// What the words of a link say of where it leads: that address or number, another one of its kind, or nothing.
struct LinkWords {
    enum Kind { Free, Address, OtherAddress };
    Kind kind = Free;
    QString said {}; ///< among them: "you@firm.example", "firm.example/shop", "+4930123"
};
LinkWords linkWords(const QString &words, const QString &address);
/// Where it leads when its words have changed: an address that they showed changes with them.
QString addressAfter(const QString &address, const QString &before, const QString &words);
/// Whether it names a file, of this computer or another one.
bool isFileLink(const QString &link);
/// Whether a click opens a page of the web, a mail or a call. Pictures may be files called "note: plan.png".
bool leadsOut(const QString &address);
/// Whether people see where a relationship of that type leads, and are asked before anything comes from there. Other programs ask the servers of
/// all others unseen.
bool showsWhereItLeads(const QString &type);
/// Means that very file and, unlike others, none of its name beside the document. path: a whole one, also of another system.
QString exactLink(const QString &path);
/// The same for a file that nobody has seen in the document. Whoever gets that needn't learn how people's home is called.
QString guessedLink(const QString &path);
/// Another name for a link that nobody chose in this document: it tells no place, and without the secret nobody can make it up. Only this computer
/// knows what it means (see LinkFolder).
QString drawnName(const QString &link, const QByteArray &secret);
bool isDrawnName(const QString &link);
bool isGuessedLink(const QString &link);
bool isExactLink(const QString &link);
/// Which moves with its document.
bool isRelativeLink(const QString &address);
/// What a document calls a file that its markup leads to: a path, unless only that very one is meant.
QString linkOfTarget(const QString &target);
/// Such a target with another link. type: of its relationship; objects may be a part of their file, which is named behind a "!".
QString changedTarget(const QString &target, const QString &type, const std::function<QString(const QString &)> &change);
/// For files that are made for others, such as web pages: empty for addresses that would run something.
QString safeAddress(const QString &address);
