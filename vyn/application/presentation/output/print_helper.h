#pragma once
// Printers as one presentation sees them.
#include "core/base/ptr.h"
#include "core/paint/printer.h"
#include "vyn/api/interfaces/print.h"

#include <QPageSize>

class KVPresentation;

class KPrintHelper {
public:
    explicit KPrintHelper(KVPresentation *presentation);

    QStringList GetPrinters() const;
    /// The one that the presentation prints on; else the first that there is.
    QString GetActivePrinter() const;
    void SetActivePrinter(const QString &name);
    /// Empty when the presentation's own printer isn't installed here.
    QString GetDocumentPrinter() const;

    bool CanDuplex(const QString &printer) const;
    int GetPrinterDuplex(const QString &printer) const; ///< KDeviceMode::Duplex
    void SetPrinterDuplex(const QString &printer, int mode);
    /// Both sides: by the printer, or by hand where it can't or isn't set to.
    void SetDuplex(bool wanted);
    bool GetDuplex() const;

    QList<QPageSize> GetPaperSizes(const QString &printer) const;
    /// "A4(210mm x 297mm)"; saved settings name papers so.
    static QString paperText(const QPageSize &size);
    /// Upright; exact, where points would be rounded.
    static QSizeF paperTwips(const QPageSize &size);
    /// What it does just now, where it stands and what is written about it.
    static QString GetPrinterDetails(const QString &printer);
    /// As many as whoever protects the presentation allows; -1 without a limit.
    static int allowedCopies(KVPresentation *presentation);

    /// The paper of the presentation, in twips. It stays upright or lying when another one is set.
    QSizeF GetPaperSize() const;
    void SetPaperSize(const QSizeF &twips);
    /// -1 when the printer has none of this size.
    int FindPaperSize(const QString &printer, const QSizeF &twips) const;

private:
    KVPresentation *m_presentation;
    zbase::tv_stdptr<vynoldapi::PrintOptions> m_options;
};
