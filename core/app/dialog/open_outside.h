#pragma once
#include <QString>
#include <QUrl>

class QWidget;

/// Where a link of a document leads: a web or mail address, or a local file, perhaps written from the document's folder.
/// Empty when there is no such file, or for addresses that nothing here may open.
QUrl outsideTarget(const QString &address, const QString &folder = {});

/// A mail link with what people see of it in the mail program; nothing that attaches files.
QUrl plainMailLink(const QUrl &url);

/// The question before anything outside of a document is opened. People see the whole path or address; documents,
/// pictures and media need none. Ask only for a click.
bool mayOpenOutside(QWidget *parent, const QUrl &target);

enum OutsideAnswer { OutsideOpened, OutsideRefused, OutsideFailed };
/// The only way from a document's contents to other programs; asks first.
OutsideAnswer openOutside(QWidget *parent, const QUrl &target);
