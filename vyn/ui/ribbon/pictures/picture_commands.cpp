// What changes the picture itself, and not its frame.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/format_helper.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/gallery/color_snapper.h"
#include "core/app/window/main_window.h"
#include "core/base/units.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape.h"
#include "core/layer/change_hints.h"
#include "core/layer/format_guard.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/opening/notices.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/commands/design/format_dialogs.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/ui/dialogs/format/compress_pictures_dialog.h"

#include <QCoreApplication>

#include <algorithm>

using namespace drawing;

namespace {

// One picture among the selected items is enough; change() passes over those that have none.
bool hasPictures(const FormatTargetPtr &target)
{
    return anyOf(target.get(), FormatReach::Members, [](FormatItem &item) { return hasPicture(item.shape()); });
}

// The base of the commands for pictures: it enables them, connects the trigger to run() and offers
// change() for editing the pictures in one step.
class PictureCommand : public KTriggerCommand {
public:
    PictureCommand(QObject *host, QObject *parent)
        : KTriggerCommand(host, parent)
    {
        // The lambda calls run() only when the command is triggered. By then the subclass is fully
        // built, so its own version is reached.
        connect(this, &KCommand::triggered, this, [this] { run(); });
    }
    void update() override { setEnabled(hasPictures(KxFormatGetter::active().target(FormatOptionShape))); }

protected:
    virtual void run() = 0;
    static void change(const NamedText &step, const std::function<void(AbstractShape *)> &edit)
    {
        KxFormatGetter::active().change(FormatOptionShape, step.text(), FormatReach::Members, [&](FormatItem &item) {
            if (hasPicture(item.shape()))
                edit(item.shape());
            // An item without a picture also reports success, so a mixed selection does not make
            // the change look as if it had failed.
            return true;
        });
    }
};

/// The colour under the next click becomes clear.
class KxPictureClearColorCommand final : public PictureCommand {
    using PictureCommand::PictureCommand;
    void run() override
    {
        KxColorSnapperWidget snapper;
        // Leaving without a colour ends here, before a step has been opened.
        if (!snapper.exec())
            return;
        // The colour is picked once and then becomes clear in all the selected pictures, not only
        // in the one that was clicked.
        const Color color = Color::fromQColor(snapper.getSnappedColor());
        change("Set Transparent Color", [&](AbstractShape *shape) {
            // The effects are edited in a copy of the fill, which reaches the shape only with
            // setPictureOf(). The shape is told of the coming change before that, while it still
            // has the old picture.
            Fill picture = pictureOf(shape);
            setClearColor(picture.mutableBlip().mutableEffects(), color);
            shape->notifyModelChanging(ChangeHint::Fill);
            setPictureOf(shape, picture);
        });
    }
};

class KxCompressPicturesCommand final : public PictureCommand {
    using PictureCommand::PictureCommand;
    void run() override
    {
        PictureCompression wanted;
        if (runDialog(CompressPicturesDialog, nullptr, &wanted) != DialogConfirmed)
            return;
        // Set after the dialog has been confirmed, so packing does not depend on what was chosen
        // there.
        wanted.packs = true;
        std::vector<AbstractShape *> shapes;
        if (const FormatTargetPtr target = KxFormatGetter::active().target(FormatOptionShape); target && wanted.onlySelected) {
            eachOf(*target, FormatReach::Members, [&](FormatItem &item) {
                if (AbstractShape *shape = item.shape()) // parts of charts have none
                    shapes.push_back(shape);
            });
        } else {
            KPresentation *presentation = KVApplication::getInstance()->activePresentation()->coreDocument();
            visitAllShapes(presentation, [&](AbstractShape *shape) { shapes.push_back(shape); });
            // Backgrounds are gathered page by page beside the shapes, since a picture may lie
            // there too.
            for (ISlideBase *page : allPages(presentation)) {
                if (AbstractShape *background = page->getBackground(0))
                    shapes.push_back(background);
            }
            // The page size is needed for the whole presentation only and is turned from twips
            // into EMU: a width of 14400 twips becomes 9144000 EMU.
            wanted.page = getSlideSizeF(presentation) * EmuPerTwip;
        }
        const HRESULT hr = compressPictures(shapes, wanted);
        // Only a plain S_OK takes the notice about large pictures away. Another success code
        // leaves it standing, although the check for cropped parts below accepts it.
        if (hr == S_OK) // people have chosen how large they stay
            KVApplication::getInstance()->activePresentation()->notices().remove(KPresentationNotices::LargePictures);
        // The shapes are asked after the compression, so the warning appears only if a picture has
        // in fact kept its cropped parts.
        const bool isLeft = wanted.deletesCropped && SUCCEEDED(hr) && std::any_of(shapes.begin(), shapes.end(), keepsCropped);
        if (isLeft)
            KxApplication::messageBox(QObject::tr("Pictures that move keep what was cropped from them."), {}, BoxWarning);
    }
};

/// A picture inside of the selected shapes or cells.
class KxVynPictureFillCommand final : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override
    {
        const FormatTargetPtr target = KxFormatGetter::active().target(FormatOptionShape);
        setEnabled(anyOf(target.get(), FormatReach::Members, takesPicture) && selection::mayChange());
    }
    void onTriggered() override
    {
        const auto page = selection::slide();
        // Without a slide no file is asked for. The path then stays empty, just as when the dialog
        // is cancelled, and nothing is changed.
        const QString path = page ? promptPictureFileName(mainWindow()) : QString();
        Fill picture;
        if (path.isEmpty())
            return;
        // The file is read once and before the step begins, so an unreadable picture brings a
        // message and leaves the shapes as they were.
        if (FAILED(readPicture(page->getShapeTree(), path, PictureFile::Stored, &picture))) {
            tellNoPicture(path);
            return;
        }
        picture.setStretched(true);
        KxFormatGetter::active().change(FormatOptionShape, QCoreApplication::translate("KxVynFillColorCommand", "Picture Fill"), FormatReach::Members, [&](FormatItem &item) {
            // Items that cannot take a picture are skipped with success, so the others in the
            // selection still get theirs.
            if (!takesPicture(item))
                return true;
            // Each item gets its own copy, because fitInto() adapts the fill to that item and must
            // not alter it for the next.
            Fill fill = picture;
            fitInto(item, fill);
            return item.setFill(fill);
        });
    }

private:
    static bool takesPicture(FormatItem &item)
    {
        const AbstractShape *shape = item.shape();
        // Pictures, connectors and shapes with graphic data are refused. An item without a shape,
        // such as a table cell, is accepted if it has an area to fill.
        return shape ? !shape->isPicture() && !shape->isConnector() && !shape->hasGraphicData() : !item.room().isEmpty();
    }
};

const KCommandRegistration<KxVynPictureFillCommand, KxMainWindow> fill(u"KxVynPictureFillCommand");
const KCommandRegistration<KxPictureClearColorCommand, KxMainWindow> clearColor(u"KxPictureClearColorCommand");
const KCommandRegistration<KxCompressPicturesCommand, KxMainWindow> compress(u"KxCompressPicturesCommand");

}
