#pragma once
// Presentations on paper and as PDF documents.
#include "core/base/types.h"

#include <QString>

class KVPresentation;
struct IKPdfExportNotify;
struct PrintJob;

/// Writes slides from one number to another, or all. Progress and passwords may be missing.
HRESULT exportPdf(KVPresentation *presentation, const QString &path, int first = -1, int last = -1,
    IKPdfExportNotify *progress = nullptr, const QString &openPassword = {}, const QString &rightsPassword = {});
/// Asks for a name, shows how far it is, and tells what went wrong. S_FALSE when the user changed his mind.
HRESULT exportPdfByUser(KVPresentation *presentation);

struct PrinterChoice {
    QString printer; ///< empty: the system's
    QString file; ///< prints into a file instead
    int copies = 1;
    bool collate = true;
    bool showProgress = false;
};
/// What is printed follows the print options of the presentation.
HRESULT printPresentation(KVPresentation *presentation, const PrintJob &job, const PrinterChoice &printer);
/// The same for a person, who is told why it did not work.
HRESULT printByUser(KVPresentation *presentation, const PrintJob &job, const PrinterChoice &printer);
/// What the active window of the presentation shows and has selected.
PrintJob printJobOfWindow(KVPresentation *presentation);
