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
/// Whether the words of a link are an address or number of its kind: where it leads, or another one.
enum class LinkWords { Free, Address, OtherAddress };
LinkWords linkWords(const QString &words, const QString &address);
/// Whether it names a file, of this computer or another one.
bool isFileLink(const QString &link);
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
/// What a document calls a file that its markup leads to: a path, unless only that very one is meant.
QString linkOfTarget(const QString &target);
/// Such a target with another link. type: of its relationship; objects may be a part of their file, which is named behind a "!".
QString changedTarget(const QString &target, const QString &type, const std::function<QString(const QString &)> &change);
/// For files that are made for others, such as web pages: empty for addresses that would run something.
QString safeAddress(const QString &address);
