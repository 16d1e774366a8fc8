#pragma once
// Presentations on paper and as documents of fixed pages.
#include "core/base/types.h"

#include <QJsonValue>
#include <QString>
#include <QVector>

#include <functional>
#include <optional>

class KVPresentation;
struct IKPdfExportNotify;
struct PrintJob;

/// Prints its object, a presentation, and answers with one of these.
constexpr int PrintDialog = 32781;
enum PrintDialogResult : int { PrintDialogClosed = 0, PrintDialogPrinted = 1, PrintDialogPreview = 5 };
/// Whether Print opens it instead of the page of the file menu. In the settings of this program.
constexpr const WCHAR *ShowPrintDialogKey = u"ShowPrintSettingsDialog";

struct PdfRequest {
    QString path, openPassword, rightsPassword;
    int first = -1, last = -1; ///< numbers of slides instead of those that the print options name
    bool isOfd = false; ///< a document of that kind instead
    bool asSlides = false; ///< all slides as they are, whatever the print options say
    bool closesItself = false; ///< for PdfProgressDialog: as soon as the document is there
    /// For PdfProgressDialog: the service for document rights locks the file.
    std::optional<QJsonValue> documentRights;
};
/// The setting for `closesItself`.
const WCHAR *closesItselfKey(bool isOfd);
/// The progress may be null.
HRESULT exportPdf(KVPresentation *presentation, const PdfRequest &request, IKPdfExportNotify *progress = nullptr);
/// Asks where to and what of the presentation, its object, and exports that.
/// User data for an OFD: null, or a QVariantMap; with bIsToOfd it asks only when something is in the way.
constexpr int ExportPdfDialog = 0x8021, ExportOfdDialog = 32832;
/// Exports at once and shows how far it is. User data: a PdfRequest, or the QString of a path.
constexpr int PdfProgressDialog = 0x8042, OfdProgressDialog = 32841;

/// Asks which slides become pictures, and answers with one of these or a cancel.
constexpr int WhichSlidesDialog = 32807;
enum WhichSlides : int { OnlyCurrentSlide = 1, EverySlide = 3 };

/// Tells what older programs will miss, and answers with one of these or a cancel. User data: the checker's lines.
constexpr int CompatibilityDialog = 32860;
enum LossAnswer : int { SaveAsPptx = 1, KeepOldFormat = 3 };

/// Asks whether fonts that only this program has shall go into the file. The object is IKSettings.
constexpr int EmbedFontsDialog = 32840;

/// Makes a video of the active presentation. User data: null, or the QString of its path.
constexpr int ExportVideoDialog = 20641;

struct PictureRequest {
    QString folder, format; ///< "png"
    int width = 0, height = 0; ///< pixels; 0 follows the other or the size of the slides
    QVector<int> slides; ///< positions, from 0
    bool numberedFromOne = false; ///< else the files are named after the numbers that the slides show
};
/// One picture for each slide, by its number. E_ABORT when goOn answers false; what is written then stays.
HRESULT exportPictures(
    KVPresentation *presentation, const PictureRequest &request, const std::function<bool(int done, int total)> &goOn);
/// Listeners may refuse that the presentation is printed or exported.
bool mayFixPages(KVPresentation *presentation);
/// What the active window of the presentation shows and has selected.
PrintJob printJobOfWindow(KVPresentation *presentation);
