#pragma once
#include <QString>
#include <QUrl>

/// Where a link of a document leads: a web or mail address, or a local file, perhaps written from the document's folder.
/// Empty when there is no such file, or for addresses that nothing here may open.
QUrl outsideTarget(const QString &address, const QString &folder = {});

/// A mail link with what people see of it in the mail program; nothing that attaches files.
QUrl plainMailLink(const QUrl &url);
