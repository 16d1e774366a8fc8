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
/// Asks where to and what of the presentation, its object, and exports that.
constexpr int ExportPdfDialog = 0x8021;

/// Listeners may refuse that the presentation is printed or exported.
bool mayFixPages(KVPresentation *presentation);
/// For the user: what became of the file, and what not.
QString exportFailureText(const QString &path, HRESULT hr);
/// What the active window of the presentation shows and has selected.
PrintJob printJobOfWindow(KVPresentation *presentation);
