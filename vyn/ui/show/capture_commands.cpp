// A show becomes a film while it is given, or gets the voice of its speaker.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/show/show.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/show/video/show_capture.h"

#include <QUrl>

namespace {

/// From 1; 0 without a slide.
int currentSlide()
{
    // A master counts as no slide. The index stays at -1 then, so the result is 0; a slide with
    // index 2 gives 3.
    const auto slide = selection::slide();
    int index = -1;
    if (slide && !slide->isMasterKind())
        slide->getIndex(&index);
    return index + 1;
}

/// Starts a show that is recorded.
template <class Base> class CaptureCommand : public Base {
public:
    using Base::Base;
    void update() override
    {
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        // The order matters: the presentation is dereferenced only after canCapture has accepted
        // it. An open show window makes the count nonzero and disables the command, so a recording
        // can't be started over a running show.
        this->setEnabled(KxVynPlayerCaptureCtrl::instance().canCapture(presentation) && !presentation->showWindows()->GetCount());
    }
    // The start is left to firstSlide, so a derived command changes where the film begins without
    // touching this method or update.
    void onTriggered() override { KxVynPlayerCaptureCtrl::instance().start(KVApplication::getInstance()->activePresentation(), firstSlide()); }

protected:
    // With 0, no particular slide is asked for; numbers of slides count from 1.
    virtual int firstSlide() const { return 0; }
};

using KxVynPlayerCaptureListCommand = CaptureCommand<KListCommand>;
using KxVynStatusPlayerCaptureSettingCommand = CaptureCommand<KTriggerCommand>;

// Unlike the two aliases above, which start with 0, this one passes the selected slide.
class KxVynPlayerCaptureSettingCommand : public CaptureCommand<KTriggerCommand> {
public:
    using CaptureCommand::CaptureCommand;

private:
    // With the third slide selected the recording gets 3. On a master it gets 0, the same as the
    // base class passes.
    int firstSlide() const override { return currentSlide(); }
};

/// For those who misspoke on one slide.
class KxVynNarrationFromCurrentCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    // The number must be above 0, which rules out masters and an empty selection, as the recording
    // is started with it.
    void update() override { setEnabled(currentSlide() > 0 && selection::mayChange()); }
    void onTriggered() override
    {
        // The presentation is looked up again because update doesn't check it and keeps nothing
        // for this call.
        if (KVPresentation *presentation = KVApplication::getInstance()->activePresentation())
            recordNarration(presentation, currentSlide());
    }
};

class KxVynPlayerCaptureOpenDirCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void onTriggered() override { Gate::openOwn(QUrl::fromLocalFile(KxVynPlayerCaptureCtrl::folder())); }
};

// These are static objects, so constructing them is all that happens here; no function in the file
// refers to them. The text is the name under which a command is registered and is independent of
// the class name, so renaming one doesn't rename the other.
const KCommandRegistration<KxVynNarrationFromCurrentCommand, KxMainWindow> s_narration(u"KxVynNarrationFromCurrentCommand");
const KCommandRegistration<KxVynPlayerCaptureSettingCommand, KxMainWindow> s_record(u"KxVynPlayerCaptureSettingCommand");
const KCommandRegistration<KxVynStatusPlayerCaptureSettingCommand, KxMainWindow> s_status(u"KxVynStatusPlayerCaptureSettingCommand");
const KCommandRegistration<KxVynPlayerCaptureListCommand, KxMainWindow> s_list(u"KxVynPlayerCaptureListCommand");
const KCommandRegistration<KxVynPlayerCaptureOpenDirCommand, KxMainWindow> s_folder(u"KxVynPlayerCaptureOpenDirCommand");

}
