#pragma once
class QMimeData;

/// Copied in a web page of the suite's documents, whose markup is worth its formats. Browsers pack what pages say of their
/// own into one format each.
bool hasDocClipboardInfo(const QMimeData *data);
/// Whether a web page made up the files that it offers: in some browsers pages may name any, such as people's keys. Lists of downloads say that
/// they are none.
bool isListOfPage(const QMimeData *data);
/// These put markup and a text of their own beside pictures and files.
bool isFromMessenger(const QMimeData *data);
/// Whether a program copied it that writes documents, such as this one: the files that it names are people's own. Browsers take its formats from no page.
bool isOfDocument(const QMimeData *data);
