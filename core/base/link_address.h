#pragma once
// Addresses that documents bring, and that people click.
#include <QString>
#include <QUrl>

/// A mail link with what people see of it in the mail program; nothing that attaches files.
QUrl plainMailLink(const QUrl &url);
/// "www.example.org" is meant for the web, "report.pdf" is a lost file.
bool meansSite(const QString &address);
/// Means that very file and, unlike others, none of its name beside the document.
QString exactLink(const QString &path);
bool isExactLink(const QString &link);
/// For files that are made for others, such as web pages: empty for addresses that would run something.
QString safeAddress(const QString &address);
