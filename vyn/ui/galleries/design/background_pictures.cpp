// Pictures behind the selected slides: from a file, from a shape, and away again.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/window/main_window.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape.h"
#include "core/layer/format_guard.h"
#include "core/runtime/texts.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/commands/design/page_background.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/view/panes/pane_lookups.h"

using namespace drawing;

namespace {

// Names of the undo steps.
const NamedText kChange { "Change Background" };
const NamedText kDelete { "Delete Background" };
const NamedText kFromShape { "Image Set Background" };

// An empty Blip if there is no slide, no background or another kind of fill; callers test
// blipAtom(). The effective background is read, so a picture that the slide merely inherits
// counts, too.
Blip shownPicture()
{
    const auto page = selection::slide();
    const VynBackground *shown = page ? page->getEffectiveBackground() : nullptr;
    const Fill fill = shown ? shown->fill() : Fill();
    return fill.type() == FillPicture ? fill.blip() : Blip();
}

/// As one undo step. How clear the old picture was, the new one is, too.
void usePicture(const NamedText &name, const Blip &picture)
{
    const FormatTargetPtr pages = page_background::formats();
    // Without pages or a picture no undo step is begun.
    if (!pages || !picture.blipAtom())
        return;
    changeInStep(KxApplication::coreApplication(), name.text(), [&] {
        changeAll(*pages, FormatReach::AsSelected, [&](FormatItem &page) {
            // Read for each page before its fill is replaced, so that every page keeps its own
            // value.
            const Fill old = page.fill();
            // 100 stands for nothing to carry over. An old picture with 60 hands 60 to the new
            // one; an old colour gives 100, and the value is not set at all.
            const int opacity = old.type() == FillPicture ? Imp_Helper::_getTransparency(old) : 100;
            Fill fill(FillPicture);
            fill.setStretched(true);
            fill.setBlip(picture);
            // Follows setBlip(), because the crop is worked out on a fill that already has its
            // picture.
            cropToCover(fill, getSlideSizeF(selection::presentation()));
            if (opacity < 100)
                Imp_Helper::_setTransparency(fill, opacity);
            return page.setFill(fill);
        });
    });
}

// Base of the three commands; two of them replace update() with a stricter test.
class BackgroundCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override { setEnabled(selection::mayChange() && selection::slide()); }
};

/// Callers may hand a file in.
class KxChangeBackgroundPictureCommand : public BackgroundCommand {
public:
    using BackgroundCommand::BackgroundCommand;
    void onTriggered() override
    {
        constexpr char Path[] = "tessalPicPath";
        QString path = property(Path).toString();
        // Cleared at once, so that a path handed in serves a single call and the next one asks
        // people again.
        setProperty(Path, QString());
        if (path.isEmpty())
            path = promptPictureFileName(mainWindow());
        const auto page = selection::slide();
        // Null without a slide or when the dialog gave no path. Nothing is changed then and no
        // message appears.
        IKPictureStore *pictures = page && !path.isEmpty() ? pictureStoreOf(page->getEffectiveBackground()) : nullptr;
        BlipAtomPtr picture;
        if (!pictures)
            return;
        // A file that yields no picture is reported, and the backgrounds stay as they are.
        if (FAILED(pictures->createFromFile(1, path, picture.put())) || !picture)
            tellNoPicture(path);
        else
            usePicture(kChange, Blip(picture.get()));
    }
};

/// What the layout or master shows comes back, unless that is a picture, too.
class KxDeleteBackgroundPictureCommand : public BackgroundCommand {
public:
    using BackgroundCommand::BackgroundCommand;
    // No separate check for a slide is needed: shownPicture() is empty without one.
    void update() override { setEnabled(selection::mayChange() && shownPicture().blipAtom()); }
    void onTriggered() override
    {
        const FormatTargetPtr pages = page_background::formats();
        if (!pages)
            return;
        changeInStep(KxApplication::coreApplication(), kDelete.text(), [&] {
            // Must come before the fills are looked at: only then do the pages report what they
            // inherit.
            page_background::follow();
            changeAll(*pages, FormatReach::AsSelected, [](FormatItem &page) {
                // A page that now inherits a colour is left alone and counts as done. If a picture
                // still shows through from the layout or master, the page gets a plain Background1
                // fill to cover it.
                return page.fill().type() != FillPicture || page.setFill(Fill(Color(Color::Background1)));
            });
        });
    }
};

class KxImageSetBackgroundCommand : public BackgroundCommand {
public:
    using BackgroundCommand::BackgroundCommand;
    // Reads the selection anew at each update, as does the click below. If the picture is no
    // longer selected by then, usePicture() gets an empty Blip and returns.
    void update() override { setEnabled(selection::mayChange() && pictureOfShape().blipAtom()); }
    void onTriggered() override { usePicture(kFromShape, pictureOfShape()); }

private:
    static Blip pictureOfShape()
    {
        const AbstractShape *shape = selection::singleShape();
        // The shape's own picture is meant here; a form that is merely filled with one does not
        // count.
        return shape && shape->isPicture() ? shape->picture().blip() : Blip();
    }
};

const KCommandRegistration<KxChangeBackgroundPictureCommand, KxMainWindow> s_change(u"KxChangeBackgroundPictureCommand");
const KCommandRegistration<KxDeleteBackgroundPictureCommand, KxMainWindow> s_delete(u"KxDeleteBackgroundPictureCommand");
const KCommandRegistration<KxImageSetBackgroundCommand, KxMainWindow> s_fromShape(u"KxImageSetBackgroundCommand");

}
