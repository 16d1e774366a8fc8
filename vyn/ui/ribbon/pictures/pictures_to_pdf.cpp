// All that stands on the slides, each on a page of its own.
#include "core/app/command/command_factory.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/window/main_window.h"
#include "core/base/temporary_files.h"
#include "core/base/units.h"
#include "core/drawing/blip.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_place.h"
#include "core/layer/document_rights.h"
#include "core/paint/pdf_generator.h"
#include "core/paint/variant_image.h"
#include "core/runtime/name_list.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/handed_on.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QFileInfo>
#include <QImage>
#include <QPainter>

using drawing::AbstractShape;

namespace {

// Collects the pictures slide by slide, exports each to an image file in a temporary folder and
// draws that image on a PDF page of the same size. The button's state and the export use the same
// collection, so the command is enabled only when there is something to write.
class KxVynImageToPDFAllCommand : public KTriggerCommand {
    Q_OBJECT
public:
    KxVynImageToPDFAllCommand(KxMainWindow *window, QObject *parent)
        : KTriggerCommand(window, parent)
    {
        connect(this, &KCommand::triggered, this, &KxVynImageToPDFAllCommand::run);
    }
    void update() override
    {
        setEnabled(!shownPictures().isEmpty() && mayDo(KVApplication::getInstance()->activePresentation(), RightExport));
    }

private:
    /// Groups that hold one come as they look on the slide.
    static bool isPicture(const AbstractShape *shape)
    {
        // For anything but a group the cast gives null and the loop is skipped. Groups are
        // searched to any depth, and one visible picture is enough. Shapes with media don't count,
        // though they may be pictures too.
        const auto *group = dynamic_cast<const drawing::GroupShape *>(shape);
        for (int i = 0; group && i < group->childCount(); ++i) {
            if (!group->childAt(i)->isHidden() && isPicture(group->childAt(i)))
                return true;
        }
        return shape->isPicture() && !shape->hasMedia();
    }

    /// On the page, EMU. Of groups, where their shapes are: they may say anything of themselves.
    static QRectF frameOf(const AbstractShape *shape)
    {
        // Unites the frames of the visible children, at any depth. Hidden ones add an empty
        // rectangle, which leaves the union as it is. A group with nothing visible ends with an
        // empty frame, which intersects no slide.
        const auto *group = dynamic_cast<const drawing::GroupShape *>(shape);
        QRectF frame = group ? QRectF() : drawing::ownToPage(*shape).mapRect(QRectF(QPointF(), drawing::placeOf(*shape).size()));
        for (int i = 0; group && i < group->childCount(); ++i)
            frame |= group->childAt(i)->isHidden() ? QRectF() : frameOf(group->childAt(i));
        return frame;
    }

    /// Who hides a slide or picture, or pushes one beside its slide, keeps it from others. Groups that reach beyond the slide come as their parts.
    static void collect(const drawing::GroupShape *group, const QRectF &slide, QList<AbstractShape *> *found)
    {
        for (int i = 0; i < group->childCount(); ++i) {
            AbstractShape *shape = group->childAt(i);
            const QRectF frame = frameOf(shape);
            if (shape->isHidden() || !isPicture(shape) || !frame.intersects(slide))
                continue;
            // A group that lies wholly on the slide is taken as one shape. One that sticks out is
            // opened and each part is tested by itself, so parts without a picture drop out. A
            // single picture that only partly overlaps the slide is still taken whole.
            if (const auto *inner = dynamic_cast<const drawing::GroupShape *>(shape); inner && !slide.contains(frame))
                collect(inner, slide, found);
            else
                found->append(shape);
        }
    }

    /// Slide by slide.
    static QList<AbstractShape *> shownPictures()
    {
        QList<AbstractShape *> shapes;
        if (IPresentation *presentation = selection::presentation()) {
            for (ISlide *slide : slidesOf(presentation)) {
                // Frames are measured in EMU, so the slide size, which comes in twips, is
                // converted before the two are compared.
                if (!slide->isHidden())
                    collect(slide->getShapeTree(), { QPointF(), getSlideSizeF(presentation) * EmuPerTwip }, &shapes);
            }
        }
        return shapes;
    }

    // Makes one page from one shape. A failed export returns its own code; a file that can't be
    // read as an image gives E_FAIL.
    static HRESULT addPage(zpt::ZavPDFGenerator &document, AbstractShape *shape, const QString &file)
    {
        constexpr double TwipsPerMetre = 1440 / 0.0254;
        const HRESULT hr = exportShapesToImageFile({ shape }, file, 1);
        const QImage image(file);
        if (FAILED(hr) || image.isNull())
            return FAILED(hr) ? hr : E_FAIL;
        // Pixels become twips by way of the resolution stored in the image. At 96 dots per inch,
        // about 3780 per metre, 400 pixels make about 6000 twips, a little over four inches.
        const QSizeF size(image.width() * TwipsPerMetre / image.dotsPerMeterX(), image.height() * TwipsPerMetre / image.dotsPerMeterY());
        document.startPage(size.width(), size.height());
        QPaintDevice *page = document.paintDevice();
        if (!page)
            return E_FAIL;
        QPainter painter(page);
        // The painter counts in dots of the page device, not in twips. A width of 6000 twips on a
        // device with 150 dots per inch becomes 6000 * 150 / 1440 = 625.
        painter.drawImage(QRectF(QPointF(), size * (page->logicalDpiX() / double(TwipsPerInch))), image);
        // Ended by hand, as the painter's destructor would run only after endPage had been called.
        painter.end();
        return document.endPage();
    }

    void run()
    {
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        if (!presentation)
            return;
        // Suggests a file beside the presentation. Only the last suffix is replaced: "a.b.pptx"
        // becomes "a.b.pdf".
        const QFileInfo own(presentation->fullPath());
        const QString path = askForPlace(mainWindow(), tr("Save Pictures as PDF"), own.path() + QLatin1Char('/') + own.completeBaseName() + QLatin1String(".pdf"),
            tr("PDF Documents (*.pdf)"));
        if (path.isEmpty())
            return;
        const TemporaryFolder pictures;
        zpt::ZavPDFGenerator document(nullptr, 0);
        HRESULT hr = document.beginDocument(path, 150, 0);
        int number = 0;
        // Stands before shownPictures is called and lasts until the end of the run, so shapes are
        // both collected and drawn while it is there.
        const FileForOthers forOthers(presentation);
        for (AbstractShape *shape : shownPictures()) {
            const IKBlipAtom *link = isLinkedBlip(shape->picID()) ? shape->picID() : nullptr;
            // After a failure the loop runs on without adding pages, and the first error is kept
            // for the message below. The number grows only for pages that are tried, so each has
            // an image file of its own.
            if (SUCCEEDED(hr) && !(link && link->image().isNull())) // it stays out, or its file has gone
                hr = addPage(document, shape, pictures.filePath(QStringLiteral("%1.png").arg(++number)));
        }
        if (SUCCEEDED(hr))
            hr = document.endDocument();
        if (FAILED(hr))
            KVApplication::getInstance()->showMessageBox(withNames(tr("The pictures can't be written to “%1”."), { path }), BoxWarning);
    }
};

const KCommandRegistration<KxVynImageToPDFAllCommand, KxMainWindow> pictures(u"KxVynImageToPDFAllCommand");

}

#include "pictures_to_pdf.moc"
