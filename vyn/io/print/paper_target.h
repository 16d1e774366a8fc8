#pragma once
// Where the sheets of a print job go: to a printer, into a document or into pictures. Lengths are twips.
#include "core/paint/printer.h"

#include <QRectF>
#include <QString>

#include <memory>

namespace zpt {
class PainterExt;
}

class PaperTarget {
public:
    virtual ~PaperTarget() = default;

    virtual QSizeF paper() const = 0;
    /// What can be reached, from the corner of the sheet; empty when all of it can.
    virtual QRect printable() const { return {}; }
    /// Before the sheet begins that shall have it. Printers take the nearest that they have.
    virtual void setPaper(const QSizeF &size) = 0;
    /// Whether it makes the copies itself; else they come one after the other.
    virtual bool takesCopies(int, bool) { return false; }
    virtual bool printsBothSides() const { return false; }

    virtual HRESULT begin(const QString &documentName) = 0;
    /// The painter of the next sheet, null when it fails. It stands in twips, its origin at the corner of the sheet.
    virtual zpt::PainterExt *startPaper() = 0;
    virtual HRESULT endPaper() = 0;
    /// Only now does anything stand under the name of a file.
    virtual HRESULT finish() = 0;
    virtual void abort() = 0;
};

/// Null when there is no such printer. Paper, sides and copies of the job are found out here.
std::unique_ptr<PaperTarget> printerTarget(const QString &printer, const zpt::PrinterJob &job = {}, bool manualDuplex = false);
std::unique_ptr<PaperTarget> documentTarget(const QString &path);
/// deck1.png, deck2.png … for "folder/deck.png".
std::unique_ptr<PaperTarget> pictureTarget(const QString &path);
