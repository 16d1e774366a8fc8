/*
 * Keeps drawn signatures as PNG files in a folder and places them on slides. The command shows the
 * dialog, saves the drawing, then inserts it by its path, so a signature is already kept for reuse
 * when it reaches the slide.
 */
#include "vyn/commands/insert/signatures.h"

#include "core/api/enums.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/base/units.h"
#include "core/base/variant.h"
#include "core/layer/command_ids.h"
#include "core/runtime/dirs.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QImage>

using zbase::tv_stdptr;

namespace signatures {

static QDir folder() { return QDir(zrt::dirs::templates() + QLatin1String("Signatures")); }

QStringList all()
{
    QStringList paths;
    for (const QFileInfo &file : folder().entryInfoList({ QStringLiteral("*.png") }, QDir::Files, QDir::Time))
        paths.append(file.absoluteFilePath());
    return paths;
}

QString AddSignature(const QImage &picture)
{
    // Milliseconds keep two signatures drawn in the same second apart, and hyphens stand where
    // colons would not be allowed in Windows file names.
    const QString path = folder().filePath(QDateTime::currentDateTime().toString(QStringLiteral("yyyy-MM-dd hh-mm-ss-zzz")) + QLatin1String(".png"));
    // save() doesn't create folders, so the folder has to be made first; mkpath() also succeeds
    // when it exists already.
    return folder().mkpath(QStringLiteral(".")) && picture.save(path) ? path : QString();
}

HRESULT insert(const QString &path, const QPointF *centre)
{
    constexpr double Width = 150, InchesPerMeter = 1 / 0.0254; // pixels
    const auto page = selection::page();
    const QImage picture(path);
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    if (!page || !presentation || picture.isNull())
        return E_FAIL;
    // The lower bound of 1 prevents a division by zero for pictures without a resolution. 3780
    // dots per metre give about 96 per inch.
    const double dotsX = std::max(1.0, picture.dotsPerMeterX() / InchesPerMeter), dotsY = std::max(1.0, picture.dotsPerMeterY() / InchesPerMeter);
    // The width is always 150 of the picture's dots, and the height keeps the proportions. At 96
    // dots per inch a picture of 300 × 100 becomes 112.5 × 37.5 points.
    const QSizeF size(Width * PointsPerInch / dotsX, PointsPerInch / dotsY * Width / picture.width() * picture.height());
    // A centre of (100, 50) puts that picture's corner at (43.75, 31.25). Without a centre, -1
    // leaves the place to AddPicture().
    const QPointF corner = centre ? *centre - QPointF(size.width(), size.height()) / 2 : QPointF(-1, -1);
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> added;
    HRESULT hr = createShapes(presentation, page->getShapeTree(), shapes.put());
    if (FAILED(hr))
        return hr;
    // The alternative text is set within the same change, so undoing removes both at once.
    hr = selection::change("Insert Picture", [&] {
        const HRESULT result = shapes->AddPicture(zbase::tv_bstr(path).get(), oldapi::zavFalse, oldapi::zavTrue, float(corner.x()), float(corner.y()), float(size.width()), float(size.height()), added.put());
        // Its file is named by the time.
        return SUCCEEDED(result) ? added->put_AlternativeText(zbase::tv_bstr(QCoreApplication::translate("vyn_vynuil", "Signature")).get()) : result;
    });
    return SUCCEEDED(hr) ? added->Select(KVariant(true)) : hr;
}

}

namespace {

class KCommand_Signature final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        QImage drawn;
        // Confirming an empty drawing counts as cancelling.
        if (runDialog(SignatureDialog, nullptr, &drawn) != DialogConfirmed || drawn.isNull())
            return S_FALSE;
        const QString path = signatures::AddSignature(drawn);
        return path.isEmpty() ? STG_E_WRITEFAULT : signatures::insert(path);
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(takesNewObjects()); }
};

}

static KCommand_Signature command({ "InsertSignature" });
