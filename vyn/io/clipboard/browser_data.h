#pragma once
class QMimeData;

/// Copied in a web page of the suite's documents, whose markup is worth its formats. Browsers pack what pages say of their
/// own into one format each.
bool hasDocClipboardInfo(const QMimeData *data);
