#pragma once
// Presentations on paper and as PDF documents.
#include "core/base/types.h"

#include <QString>
#include <QVector>

#include <functional>

class KVPresentation;
struct IKPdfExportNotify;
struct PrintJob;

/// Writes slides from one number to another, or all. Progress and passwords may be missing.
HRESULT exportPdf(KVPresentation *presentation, const QString &path, int first = -1, int last = -1,
    IKPdfExportNotify *progress = nullptr, const QString &openPassword = {}, const QString &rightsPassword = {});
/// Asks where to and what of the presentation, its object, and exports that.
constexpr int ExportPdfDialog = 0x8021;
/// Exports at once and shows how far it is. User data: a PdfRequest.
constexpr int PdfProgressDialog = 0x8042;
struct PdfRequest {
    QString path, openPassword, rightsPassword;
    bool closesItself = false; ///< as soon as the document is there
};

struct PictureRequest {
    QString folder, format; ///< "png"
    int width = 0, height = 0; ///< pixels; 0 follows the other or the size of the slides
    QVector<int> slides; ///< positions, from 0
};
/// One picture for each slide, by its number. E_ABORT when goOn answers false; what is written then stays.
HRESULT exportPictures(
    KVPresentation *presentation, const PictureRequest &request, const std::function<bool(int done, int total)> &goOn);
/// Listeners may refuse that the presentation is printed or exported.
bool mayFixPages(KVPresentation *presentation);
/// For the user: what became of the file, and what not.
QString exportFailureText(const QString &path, HRESULT hr);
/// What the active window of the presentation shows and has selected.
PrintJob printJobOfWindow(KVPresentation *presentation);
