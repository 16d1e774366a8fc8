#pragma once
// Files that are made of a presentation while people work on.
#include "vyn/application/presentation/output/output.h"

class CopyJob;
struct KSaveRequest;
struct PackageRequest;
struct PrinterChoice;

// Null when it can't begin; problem tells why. Whoever starts one shows how it ends, for example with tellEnd.
CopyJob *startPdf(KVPresentation *presentation, const PdfRequest &request, QString *problem);
CopyJob *startPictures(KVPresentation *presentation, const PictureRequest &request, QString *problem);
/// code: stands with the watermark. The choice asks nobody.
CopyJob *startPrint(KVPresentation *presentation, const PrintJob &job, const PrinterChoice &choice, const QString &code, QString *problem);
CopyJob *startPackage(KVPresentation *presentation, const PackageRequest &request, QString *problem);
/// Any file that isn't saved but exported.
CopyJob *startExport(KVPresentation *presentation, const KSaveRequest &request, QString *problem);

/// For the process that makes them.
void registerOutputMakers();

/// What people have set for all their PDF or OFD files.
struct PdfChoice {
    int withheldRights = 0; ///< from whoever lacks the password
    int embedsFonts = 0;
    QString title {}; ///< empty: that of the first slide that is written
};
PdfChoice pdfChoice(KVPresentation *presentation, bool isOfd);
HRESULT exportPdf(KVPresentation *presentation, const PdfRequest &request, const PdfChoice &choice, IKPdfExportNotify *progress);
