#pragma once
#include <QString>
#include <QUrl>

/// Where a link of a document leads: a web or mail address, or a local file, perhaps written from the document's folder.
/// Empty when there is no such file, or for addresses that nothing here may open.
QUrl outsideTarget(const QString &address, const QString &folder = {});
/// The same without the file beside the document that only bears the last name of the address.
QUrl namedTarget(const QString &address, const QString &folder);
